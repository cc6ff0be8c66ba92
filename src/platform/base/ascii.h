// Letters and digits of plain ASCII, whatever the locale. A small letter is its capital with the bit 0x20.
#pragma once

namespace vr {

constexpr bool isAsciiDigit(char32_t c) {
  return c >= '0' && c <= '9';
}
constexpr bool isAsciiLetter(char32_t c) {
  return (c | 0x20) >= 'a' && (c | 0x20) <= 'z';
}
constexpr char lowerLetter(char c) {
  return c >= 'A' && c <= 'Z' ? char(c | 0x20) : c;
}
constexpr char upperLetter(char c) {
  return c >= 'a' && c <= 'z' ? char(c & ~0x20) : c;
}

}  // namespace vr
