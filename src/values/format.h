// A value as a report shows it. Signs and currency symbols are kept apart from the digits, each as it is
// shown and as the room that any value of the format may need, so that columns line up:
//
//   |$      1,234.50 |      LeadingFixed ... Leading Text Trailing ... TrailingFixed
//   |$        (78.00)|
//
// Lengths are twips. Values lie in memory as values/field_type.h says.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "errors.h"
#include "platform/base/types.h"
#include "values/field_type.h"

namespace vr {

class DSDataValueBase;
class QMDrawContext;
struct RDBooleanFieldFormatInstance;
struct RDFieldFormatInstance;
struct RDFontColourInstance;
struct RDNumericFieldFormatInstance;
struct RDReportObjectFormatInstance;
struct TextMatch;

// One line of a wrapped text.
struct FLValueText {
  uint32_t offset = 0, length = 0;  // bytes of the whole text
  bool hardEnd = false;             // at a line break, or at the end of the text
};

struct FLInkDirections {
  bool horizontal = false;
  bool vertical = false;
};

class FLValueFormat {
 public:
  void Reset();                    // Call it before the value is filled again. It keeps its memory.
  std::string GetKeyText() const;  // the text with the decorations that are shown
  const std::string& GetString();  // The text without the decorations; the first line if there are lines.
  std::string_view GetLine(size_t index) const;
  void TruncateLines(size_t count);
  void SetFontColour(std::shared_ptr<const RDFontColourInstance> with) { FontColour = std::move(with); }

  // ---- Numbers: a whole one, and the three steps that follow the digits of any
  ErrorCode FormatNumber(int64_t value, bool isSigned, const RDNumericFieldFormatInstance&);
  // With `suppress` the symbol only keeps its room.
  void AddCurrencySymbol(const RDNumericFieldFormatInstance&, bool suppress);
  void AddSign(const RDNumericFieldFormatInstance&, bool negative);
  void Merge();  // the floating decoration that has no edge to keep to becomes part of the text

  // ---- Where it will be drawn
  // What FLValue::DrawText covers of the box, in the directions that are asked for. Nothing without a font.
  std::optional<Rect> GetInkRect(QMDrawContext&, const Rect& box, FLInkDirections) const;
  int32_t GetTextWidth() const;  // The width of the text, or of the widest line.
  // The position counts characters: where to begin, then where the match is.
  bool FindText(std::string_view sought, int32_t& position, TextMatch) const;

  std::string ReserveLeadingFixed, LeadingFixed;  // at the left edge
  std::string ReserveLeading, Leading;            // right before the text
  std::string Text;
  std::string ReserveTrailing, Trailing;
  std::string ReserveTrailingFixed, TrailingFixed;
  bool LeadingFixedInside = true, TrailingFixedInside = true;  // the symbol's position is an "inside" one
  bool ShowSymbol = true;          // Shows the symbol even where the format wants only one on a page.
  bool AllowFieldClipping = true;  // If false, a number that does not fit is drawn as "#".
  bool HasValue = true, CanGrow = true;
  int32_t Alignment = 0;
  uint16_t Rotation = 0;  // 0, 90 or 270 degrees
  std::shared_ptr<const RDFontColourInstance> FontColour;

  std::vector<FLValueText> Lines;
  std::string LinesText;  // a copy from the first line to the last, with blanks for tabs
  int32_t FirstLineIndent = 0, LeftIndent = 0, RightIndent = 0;
  // A text that goes on in a later piece. Formatting moves StartOffset behind the lines that it made; whoever
  // begins the next piece hands it on, and adds this piece's lines and height to the other two.
  bool Continues = false;
  uint32_t StartOffset = 0, LinesBefore = 0;
  int32_t HeightBefore = 0;
};

std::optional<std::string> FLBooleanWord(bool, const RDBooleanFieldFormatInstance&);  // "True", "N", "1"

// Where a value is to be shown. Without a context or a width, a text stays in one piece.
struct FLValueBox {
  QMDrawContext* context = nullptr;
  std::shared_ptr<const RDFontColourInstance> fontColour = nullptr;
  int32_t alignment = 0;  // a VRAlignment; 0: numbers right, all else left
  bool canGrow = true;
  bool showSymbol = true;
  int32_t availableHeight = INT32_MAX;  // on the page
  Size size = {};                       // formatting leaves here the height that this piece takes
};

// All fill a formatted value that is new or was reset. A null value gives one without HasValue. Failures
// answer error::fieldValueNotFormatted.
namespace FLValue {

ErrorCode FormatValue(FLValueFormat&, FieldType, const void* data, const RDFieldFormatInstance&, FLValueBox&);
ErrorCode FormatValue(FLValueFormat&, FieldType, const DSDataValueBase&, const RDFieldFormatInstance&,
                      FLValueBox&);
// Without a place: a text stays in one piece.
ErrorCode FormatPlain(FLValueFormat&, FieldType, const void* data, const RDFieldFormatInstance&);
// Formats a value that stands for all of its type. The length is a field's: its characters, and one for the
// end.
ErrorCode FormatSample(FLValueFormat&, FieldType, uint32_t length, const RDFieldFormatInstance&, FLValueBox&);

// ---- In an object. Its format gives the rotation, can-grow, and the alignment where the box has none.
void PlaceInObject(FLValueFormat&, const RDReportObjectFormatInstance&, FLValueBox&);
// For the design view, which shows a text in place of the value.
ErrorCode FormatForField(FLValueFormat&, const std::string& designText, const RDReportObjectFormatInstance&,
                         const RDFieldFormatInstance&, FLValueBox&);
ErrorCode FormatSampleForField(FLValueFormat&, FieldType, uint32_t length,
                               const RDReportObjectFormatInstance&, const RDFieldFormatInstance&,
                               FLValueBox&);

// The shown text in the default format; empty for no value. Answers nothing on failure.
std::optional<std::string> FormatWithDefaults(FieldType, const void* data);

// `ink` becomes the part of the box that the value covers. It stays as it is when nothing is drawn.
void DrawText(const FLValueFormat&, QMDrawContext&, const Rect& box, Rect* ink = nullptr);

}  // namespace FLValue
}  // namespace vr
