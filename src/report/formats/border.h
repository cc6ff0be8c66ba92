// The frame and the background of a report object. Lengths are twips.
//
//   237 { 236 { values } eleven formulas }
#pragma once
#include "report/formats/format.h"
#include "report/formats/highlighting.h"

namespace vr {

class QMDrawContext;

inline constexpr int32_t kShadowWidth = 60;               // twips, to the right and below
inline constexpr VRLineStyle kOpenSide = VRLineStyle(6);  // where a page break cuts the object

enum class FillStyle : int32_t {
  None,
  Solid,
  Horizontal,
  Vertical,
  Cross,
  BackwardDiagonal,
  ForwardDiagonal,
  DiagonalCross
};
enum class BorderPlacement : int32_t {
  Outside,
  Inside,
  OutsideMirrored,  // each side takes the room of the opposite one
};

struct BorderDrawing {
  // If a border colour is given, both replace those of the format.
  Color borderColour = kNoColour, backColour = kNoColour;
  bool openTop = false, openBottom = false;
};

struct RDAdornmentTypeInstance {
  // Half an inch. A border that took nearly all of a page would stretch its object over countless pages.
  static constexpr int32_t kWidestLine = 720;

  VRLineStyle leftLineStyle = vrLSNoLine, rightLineStyle = vrLSNoLine;
  VRLineStyle topLineStyle = vrLSNoLine, bottomLineStyle = vrLSNoLine;
  // tightHorizontal: a field's frame is as narrow as its text. tightVertical is only stored.
  bool tightHorizontal = false, tightVertical = false, dropShadow = false;
  Color borderColour{}, backColour = kNoColour;
  int32_t lineWidth = 20;
  FillStyle fillStyle = FillStyle::Solid;
  bool keepsGap = true;  // between the content and the lines
  BorderPlacement placement = BorderPlacement::Outside;
  Size corner;  // the ellipse of a rounded frame
  bool operator==(const RDAdornmentTypeInstance&) const = default;

  void SetLineStyles(VRLineStyle all) {
    leftLineStyle = rightLineStyle = topLineStyle = bottomLineStyle = all;
  }
  // The gap between the content and a line is as wide as the line; beside one without a width, 20 twips.
  int32_t GetGap() const { return lineWidth < 1 ? 20 : std::min(lineWidth, kWidestLine); }
  int32_t GetExtent(VRLineStyle) const;  // the room that a side's line takes
  bool IsRounded() const;

  Rect GetOuterRect(const Rect& content, const BorderDrawing& = {}) const;
  Rect GetOuterDeviceRect(const Rect& content, QMDrawContext&, const BorderDrawing& = {}) const;
  void Draw(const Rect& content, QMDrawContext&, const BorderDrawing& = {}) const;
};
using BorderValues = RDAdornmentTypeInstance;

// clang-format off
enum class BorderAttribute : uint8_t {
  LeftLineStyle, RightLineStyle, TopLineStyle, BottomLineStyle, TightHorizontal, DropShadow, BorderColour,
  BackColour, LineWidth, FillStyle,
};
template <> const FormatTable<RDAdornmentTypeInstance>& formatTable();
// clang-format on

class RDAdornmentType : public RDFormat<RDAdornmentTypeInstance, BorderAttribute> {
 public:
  using RDFormat::RDFormat;
  // Copies values and formulas. A rounded frame loses its shadow. Also called CopyFormulasFrom.
  void Assign(const RDAdornmentType&);
  void Reset();
  bool HasLayoutFormulas() const;  // Whether formulas may change how high an object is with its border.
  ErrorCode BuildHighlightFormulas(RDFieldManager&, std::span<const HighlightRule>, RDFieldDefinition* shown);
  static ErrorCode LoadTSLV(QMTSLVStream&, std::unique_ptr<RDAdornmentType>&);
};

}  // namespace vr
