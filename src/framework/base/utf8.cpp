/*
 * Decodes UTF-8 to UTF-16 one character at a time, and moves both positions on only when there is
 * room for the whole result. A caller can therefore go on after TargetFull or
 * SourceEndsInCharacter with more room or more bytes.
 */
#include "framework/base/utf8.h"

#include <algorithm>
#include <bit>
#include <cstdint>

namespace vr {
namespace {

// What the marker bits of a well-formed character add up to, by the number of its trailing bytes.
constexpr uint32_t kMarkers[] = {0, 0x3080, 0xE2080, 0x3C82080, 0xFA082080, 0x82082080};
constexpr uint32_t kFirstOfPairs = 0x10000, kLastCharacter = 0x10FFFF, kReplacement = 0xFFFD;
constexpr uint32_t kHighSurrogate = 0xD800, kLowSurrogate = 0xDC00;

int trailingBytes(uint8_t lead) {
  return std::clamp(std::countl_one(lead) - 1, 0, 5);
}

bool continuesCharacter(char byte) {
  return std::countl_one(uint8_t(byte)) == 1;
}

}  // namespace

Utf8Result Utf8ToUtf16(const char*& source, const char* sourceEnd, char16_t*& target, char16_t* targetEnd) {
  while (source < sourceEnd) {
    const int trailing = trailingBytes(uint8_t(*source));
    const ptrdiff_t following = std::min<ptrdiff_t>(trailing, sourceEnd - source - 1);
    // Tested before the check for missing bytes: E2 41 gives U+FFFD and then "A", while E2 82 at
    // the end asks for more.
    if (!std::all_of(source + 1, source + 1 + following, continuesCharacter)) {
      if (target == targetEnd) return Utf8Result::TargetFull;
      *target++ = char16_t(kReplacement);
      ++source;
      continue;
    }
    if (following < trailing) return Utf8Result::SourceEndsInCharacter;
    uint32_t value = 0;
    for (int i = 0; i <= trailing; ++i) value = (value << 6) + uint8_t(source[i]);
    // The bytes were added with their marker bits, which go in one step: C3 A9 adds up to 0x3169,
    // and less 0x3080 that is 0xE9.
    value -= kMarkers[trailing];
    if (value > kLastCharacter) value = kReplacement;

    const bool isPair = value >= kFirstOfPairs;
    if (targetEnd - target < (isPair ? 2 : 1)) return Utf8Result::TargetFull;
    if (isPair) {
      // U+1F600 leaves 0xF600, which becomes D83D and DE00.
      value -= kFirstOfPairs;
      *target++ = char16_t(kHighSurrogate + (value >> 10));
      value = kLowSurrogate + (value & 0x3FF);
    }
    *target++ = char16_t(value);
    source += trailing + 1;
  }
  return Utf8Result::Converted;
}

}  // namespace vr
