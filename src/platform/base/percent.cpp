/*
 * Codes bytes as a percent sign with two hexadecimal digits, and turns such triples back into
 * bytes.
 */
#include "platform/base/percent.h"

#include <cstdint>

#include "platform/base/ascii.h"

namespace vr {
namespace {

int hexDigit(char c) {
  // Setting bit 32 makes capitals small: "A" (0x41) becomes 0x61, which gives 10.
  return c >= '0' && c <= '9' ? c - '0' : (c | 32) >= 'a' && (c | 32) <= 'f' ? (c | 32) - 'a' + 10 : -1;
}

}  // namespace

std::string percentDecoded(std::string_view text) {
  std::string out;
  for (size_t i = 0; i < text.size(); ++i) {
    // The length is tested before the digits are read, so "%4" at the end stays as it is.
    bool coded =
        text[i] == '%' && i + 2 < text.size() && hexDigit(text[i + 1]) >= 0 && hexDigit(text[i + 2]) >= 0;
    out += coded ? char(hexDigit(text[i + 1]) * 16 + hexDigit(text[i + 2])) : text[i];
    if (coded) i += 2;
  }
  return out;
}

std::string percentEncoded(std::string_view text) {
  std::string out;
  for (char c : text) {
    bool plain = isAsciiDigit(c) || isAsciiLetter(c) || c == '-' || c == '.';
    if (plain) {
      out += c;
    } else {
      out += '%';
      // The high half comes first: a space, 0x20, becomes "%20".
      for (int shift : {4, 0}) out += "0123456789ABCDEF"[uint8_t(c) >> shift & 15];
    }
  }
  return out;
}

}  // namespace vr
