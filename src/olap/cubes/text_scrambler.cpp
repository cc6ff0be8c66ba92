#include "olap/cubes/text_scrambler.h"

#include <array>
#include <cstdint>
#include <stdexcept>

namespace vr {
namespace {

// ---- The key. Its numbers are arbitrary, but every copy of the system needs the same to read these texts.

constexpr size_t kPeriod = 53, kStep = 11, kOffset = 29, kNewerShift = 71;
constexpr auto kKey = [] {
  std::array<uint8_t, 128> key{};
  uint32_t state = 0x5EED17;
  for (uint8_t& byte : key) {
    state = state * 1103515245 + 12345;
    byte = uint8_t(state >> 16);
  }
  return key;
}();

uint8_t keyAt(size_t position, ScrambleVariant variant) {
  const size_t shift = variant == ScrambleVariant::Newer ? kNewerShift : 0;
  return kKey[((position + 1) % kPeriod + position / kPeriod * kStep + kOffset + shift) % kKey.size()];
}

// ---- Groups

constexpr size_t kGroupBytes = 3, kGroupCharacters = 4;
constexpr uint32_t kMostBytes = 0xFFFFFF;

void appendGroup(std::string& text, uint32_t bits) {
  for (int shift = 18; shift >= 0; shift -= 6) text += char('0' + (bits >> shift & 63));
}

std::optional<uint32_t> groupAt(std::string_view text, size_t start) {
  uint32_t bits = 0;
  for (const char c : text.substr(start, kGroupCharacters)) {
    if (c < '0' || c > 'o') return {};
    bits = bits << 6 | uint32_t(c - '0');
  }
  return bits;
}

}  // namespace

std::string ScrambleBytes(std::string_view bytes, ScrambleVariant variant) {
  std::string scrambled(bytes);
  for (size_t i = 0; i < scrambled.size(); ++i)
    scrambled[i] = char(uint8_t(scrambled[i]) ^ keyAt(i, variant));
  return scrambled;
}

std::string ScrambleTextEncode(std::string_view bytes) {
  if (bytes.size() > kMostBytes) throw std::length_error("too long to be scrambled");
  std::string text;
  appendGroup(text, uint32_t(bytes.size()));
  for (size_t start = 0; start < bytes.size(); start += kGroupBytes) {
    uint32_t bits = 0;
    for (size_t i = start; i < start + kGroupBytes; ++i)
      bits = bits << 8 | (i < bytes.size() ? uint8_t(bytes[i]) : 0);
    appendGroup(text, bits);
  }
  return text;
}

std::optional<std::string> ScrambleTextDecode(std::string_view text) {
  if (text.size() < kGroupCharacters) return {};
  const std::optional<uint32_t> count = groupAt(text, 0);
  if (!count || text.size() != (*count + kGroupBytes - 1) / kGroupBytes * kGroupCharacters + kGroupCharacters)
    return {};
  std::string bytes;
  for (size_t start = kGroupCharacters; start < text.size(); start += kGroupCharacters) {
    const std::optional<uint32_t> bits = groupAt(text, start);
    if (!bits) return {};
    for (int shift = 16; shift >= 0; shift -= 8) bytes += char(uint8_t(*bits >> shift));
  }
  bytes.resize(*count);
  return bytes;
}

std::string ScrambleToText(std::string_view bytes) {
  if (bytes.empty()) return {};
  return "z" + ScrambleTextEncode(ScrambleBytes(bytes, ScrambleVariant::Newer));
}

std::string UnscrambleText(std::string_view text) {
  if (text.starts_with('z'))
    if (const auto bytes = ScrambleTextDecode(text.substr(1)))
      return ScrambleBytes(*bytes, ScrambleVariant::Newer);
  return ScrambleBytes(ScrambleTextDecode(text).value_or(std::string(text)), ScrambleVariant::Older);
}

}  // namespace vr
