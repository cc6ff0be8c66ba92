// Where a text may be broken into lines. Pages and the text editor go by the same segments.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace vr {

bool isTextSpace(char32_t);     // blank, tab, no-break space, ideographic space
bool breaksAnywhere(char32_t);  // East Asian wide characters
// The bytes of the line break with which the text begins; 0 if it begins with none.
size_t lineBreakLength(std::string_view);

// Words and spaces are as long as they can be; of the others each is one letter, tab or break.
enum class SegmentKind : uint8_t { Word, Wide, Space, Tab, LineBreak };

struct TextSegment {
  SegmentKind kind = SegmentKind::Word;
  size_t end = 0;  // bytes
};

class TextSegments {
 public:
  explicit TextSegments(std::string_view);  // The text must outlive it.
  TextSegment from(size_t start) const;     // The start must lie before the end of the text.

 private:
  TextSegment letterAt(size_t) const;
  std::string_view text_;
  bool shaped_;
};

}  // namespace vr
