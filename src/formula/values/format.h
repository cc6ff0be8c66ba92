// A value as a report shows it. Signs and currency symbols are kept apart from the digits, each as it is
// shown and as the room that any value of the format may need, so that columns line up.
#pragma once
#include <string>
#include <vector>

#include "engine/field_type.h"
#include "errors.h"

namespace vr {

struct RDFieldFormatInstance;

// One line of a wrapped text.
struct FLValueText {
  uint32_t offset = 0, length = 0;  // bytes of the whole text
  bool hardEnd = false;             // at a line break, or at the end of the text
};

class FLValueFormat {
 public:
  void Reset() { *this = {}; }
  std::string GetKeyText() const;  // all that is shown
  const std::string& GetString();  // without the decorations; of lines, the first
  void TruncateLines(size_t count);

  std::string ReserveLeadingFixed, LeadingFixed;  // at the left edge
  std::string ReserveLeading, Leading;            // right before the text
  std::string Text;
  std::string ReserveTrailing, Trailing;
  std::string ReserveTrailingFixed, TrailingFixed;
  bool LeadingFixedInside = true, TrailingFixedInside = true;  // the symbol stands inside the sign
  bool ShowSymbol = true;          // even where the format wants one symbol on a page
  bool AllowFieldClipping = true;  // else a number that does not fit is drawn as "#"
  bool HasValue = true, CanGrow = true;
  int32_t Alignment = 0;
  uint16_t Rotation = 0;  // 0, 90 or 270 degrees

  std::vector<FLValueText> Lines;
  int32_t FirstLineIndent = 0, LeftIndent = 0, RightIndent = 0;
  // A text that goes on in a later piece, and what earlier pieces took.
  bool Continues = false;
  uint32_t StartOffset = 0, LinesBefore = 0;
  int32_t HeightBefore = 0;
};

namespace FLValue {
// Without fonts and without a size: a text stays in one piece.
ErrorCode FormatPlain(FLValueFormat&, FieldType, const void* data, const RDFieldFormatInstance&);
}  // namespace FLValue

}  // namespace vr
