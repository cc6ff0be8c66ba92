#include "support/hex.h"

std::string hexOf(std::string_view bytes) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text;
  for (unsigned char byte : bytes) text += {' ', kDigits[byte >> 4], kDigits[byte & 15]};
  return text.erase(0, 1);
}

std::string bytesOfHex(std::string_view text) {
  std::string bytes;
  for (size_t at = 0; (at = text.find_first_not_of(' ', at)) != text.npos; at += 2)
    bytes += char(std::stoi(std::string(text.substr(at, 2)), nullptr, 16));
  return bytes;
}
