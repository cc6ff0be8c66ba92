#include "values/characters.h"

#include <algorithm>

#include "framework/base/text.h"
#include "platform/base/text.h"

namespace vr {
namespace {

struct CharacterRange {
  char32_t first, last;
};
constexpr CharacterRange kWideCharacters[] = {
    {0x1100, 0x115F}, {0x2E80, 0x303E}, {0x3041, 0xA4CF},   {0xA960, 0xA97F},
    {0xAC00, 0xD7A3}, {0xF900, 0xFAFF}, {0xFE10, 0xFE19},   {0xFE30, 0xFE6F},
    {0xFF01, 0xFF60}, {0xFFE0, 0xFFE6}, {0x20000, 0x3FFFD},
};

}  // namespace

bool IsTextSpace(char32_t c) {
  return QMIsWhiteSpace(c);
}

bool BreaksAnywhere(char32_t c) {
  return c >= kWideCharacters[0].first &&
         std::ranges::any_of(kWideCharacters, [c](CharacterRange r) { return c >= r.first && c <= r.last; });
}

size_t LineBreakLength(std::string_view text, size_t at) {
  return QMLineBreakLength(text.substr(at));
}

size_t LimitTextLength(std::string_view text, size_t mostCharacters) {
  if (text.size() <= mostCharacters) return text.size();
  size_t end = 0;
  for (; mostCharacters && end < text.size(); --mostCharacters) nextCharacter(text, end);
  return end;
}

}  // namespace vr
