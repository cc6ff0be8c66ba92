#include "mxlib/text/string_conv.h"

#include <charconv>

namespace vr {

template <class... Arguments>
static std::string charsOf(Arguments... arguments) {
  char digits[32];
  return {digits, std::to_chars(digits, std::end(digits), arguments...).ptr};
}

SString SStringConv::ToString(double number) {
  return charsOf(number, std::chars_format::general, 6);
}

SString SStringConv::ToString(const void* pointer) {
  return "0x" + charsOf(reinterpret_cast<uintptr_t>(pointer), 16);
}

}  // namespace vr
