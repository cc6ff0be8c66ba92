/*
 * Cuts a text between whole characters; one with no more bytes than the limit is kept without
 * counting.
 */
#include "values/characters.h"

#include "platform/base/text.h"

namespace vr {

size_t LimitTextLength(std::string_view text, size_t mostCharacters) {
  if (text.size() <= mostCharacters) return text.size();
  size_t end = 0;
  for (; mostCharacters && end < text.size(); --mostCharacters) nextCharacter(text, end);
  return end;
}

}  // namespace vr
