// How each kind of line of a grid looks.
//
//   323 { kinds }   325 { width, style, colour, drawn } for each kind   324
#pragma once
#include <array>
#include <optional>
#include <span>
#include <vector>

#include "engine/grids/object/grid_line_kinds.h"
#include "framework/base/error.h"
#include "model/enums.h"

namespace vr {

class QMArchive;
class QMDrawContext;
class QMTSLVStream;

class RDGridLineFormat {
 public:
  static constexpr int32_t kWidest = 360;  // twips

  int32_t GetWidth() const { return width_; }  // twips; 0 is the thinnest line that the device has
  VRLineStyle GetStyle() const { return style_; }
  void SetWidth(int32_t);      // Clamps it. A line that has a width is a single one.
  bool SetStyle(VRLineStyle);  // Answers true if the line thereby lost its width.
  Color colour{};
  bool drawn = true;
  bool operator==(const RDGridLineFormat&) const = default;

  ErrorCode SaveTSLV(QMTSLVStream&) const;
  ErrorCode LoadTSLV(QMTSLVStream&);

 private:
  friend class RDGridLines;
  struct Stored;
  int32_t width_ = 0;
  VRLineStyle style_ = vrLSSingleLine;
};

class RDGridLines {
 public:
  RDGridLines();  // All are drawn but those of the grand total only.

  const RDGridLineFormat& GetLine(GridLineKind kind) const { return lines_[size_t(kind)]; }
  int32_t GetLineWidth(GridLineKind) const;  // 0 unless the kind or a partner is drawn
  int32_t GetStoredWidth(GridLineKind kind) const { return GetLine(kind).GetWidth(); }
  VRLineStyle GetLineStyle(GridLineKind kind) const { return GetLine(kind).GetStyle(); }
  Color GetLineColour(GridLineKind kind) const { return GetLine(kind).colour; }
  bool IsLineDrawn(GridLineKind kind) const { return GetLine(kind).drawn; }

  void SetLineWidth(GridLineKind, int32_t);  // also the partners'
  void SetLineStyle(GridLineKind, VRLineStyle);
  void SetLineColour(GridLineKind, Color);
  void SetDrawLine(GridLineKind, bool);  // also that of the kind that is drawn together with it
  void SetLineFormat(GridLineKind, const RDGridLineFormat&);
  void Transpose();
  bool operator==(const RDGridLines&) const = default;

  ErrorCode SaveTSLV(QMTSLVStream&) const;
  // Answers error::recordNotFound if there is no table before the stop tag.
  ErrorCode LoadTSLV(QMTSLVStream&, uint16_t stopTag);
  ErrorCode StoreToArchive(QMArchive&) const;
  ErrorCode LoadFromArchive(QMArchive&);

  // Not stored: an OLAP grid has no lines that stand for the grand total's only.
  bool withoutGrandTotal = false;

 private:
  std::array<RDGridLineFormat, kGridLineKindCount> lines_;
};

// One line to be drawn or saved.
struct GridLine {
  GridLineKind kind;
  Rect rect;  // twips; without height or width for the thinnest line that the device has
  // Where it begins or ends with the near side of a line that crosses it: the width of that line. Both then
  // hit the same pixel.
  int32_t start = 0, stop = 0;
};

// The design view shows lines that are not drawn in a colour of their own, and sometimes all lines.
struct GridLineColours {
  std::optional<Color> all, notDrawn;
};
// Lines that stand for the grand total's only cover what was drawn before them.
void drawGridLines(QMDrawContext&, std::span<const GridLine>, const RDGridLines&, Point offset,
                   const GridLineColours& = {});

// Fills a part of a grid up to the pixels where the lines on its right and below it begin: `linesBeyond` are
// their widths. What is suppressed is hatched. Without a colour nothing is drawn.
void fillGridBackground(QMDrawContext&, const Rect&, Size linesBeyond, Color, bool hatched = false);

// ---- The sample in the editor of lines
struct GridLineSample {
  Rect rect;                                          // where it stands, in twips
  std::optional<GridLineKind> selected;               // has a frame around it
  PerAxis<bool> totalOnlyInCells, totalOnlyInLabels;  // where only the grand total's line is drawn
};
void drawGridLineSample(QMDrawContext&, const RDGridLines&, const GridLineSample&);
// Allows for a few pixels beside a line.
std::optional<GridLineKind> findGridLineAt(const QMDrawContext&, const RDGridLines&, const GridLineSample&,
                                           Point);

}  // namespace vr
