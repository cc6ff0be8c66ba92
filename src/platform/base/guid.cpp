/*
 * Writes GUIDs as braced text, reads them back, draws new random ones and hashes them.
 */
#include "platform/base/guid.h"

#include <sys/random.h>

#include <cstdio>

namespace vr {

std::string guidText(const GUID& g) {
  char text[39];
  snprintf(text, sizeof text, "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", g.a, g.b, g.c, g.d[0],
           g.d[1], g.d[2], g.d[3], g.d[4], g.d[5], g.d[6], g.d[7]);
  return text;
}

std::optional<GUID> guidFromText(std::string_view text) {
  // Braces count only as a pair: a text with just one has 37 characters and is refused below.
  if (text.size() == 38 && text.front() == '{' && text.back() == '}') text = text.substr(1, 36);
  if (text.size() != 36) return {};
  // The GUID constructor takes exactly 37 characters and does not check its digits, so the loop
  // must refuse bad ones first.
  char plain[37] = {};
  for (size_t i = 0; i < 36; ++i) {
    bool dash = i == 8 || i == 13 || i == 18 || i == 23;
    if (dash ? text[i] != '-' : !isxdigit(uint8_t(text[i]))) return {};
    plain[i] = text[i];
  }
  return GUID(plain);
}

GUID newGuid() {
  GUID g;
  uint8_t bytes[16];
  // A failed call adds nothing to got and is simply repeated.
  for (size_t got = 0; got < sizeof bytes;)  // a signal may interrupt the call
    if (ssize_t n = getrandom(bytes + got, sizeof bytes - got, 0); n > 0) got += size_t(n);
  memcpy(&g, bytes, sizeof g);
  // These bits say that the others are random.
  g.c = uint16_t((g.c & 0x0FFF) | 0x4000);
  g.d[0] = uint8_t((g.d[0] & 0x3F) | 0x80);
  return g;
}

size_t GuidHash::operator()(const GUID& g) const {
  uint64_t half[2];
  // A GUID is 16 bytes without padding, so it fills both halves.
  memcpy(half, &g, sizeof half);
  return (half[0] ^ half[1]) * 0x9E3779B97F4A7C15;  // an odd number that spreads the bits
}

}  // namespace vr
