// Little-endian numbers in stored pictures. Reading beyond the end gives 0.
#pragma once
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace vr {

// A view and not a copy: the bytes must outlive it.
class Bytes {
 public:
  Bytes() = default;
  explicit Bytes(std::string_view bytes) : bytes_(bytes) {}
  uint32_t u(size_t at, int size) const {
    uint32_t result = 0;
    // Each byte is tested by itself, so a number cut off by the end keeps its lower bytes: if only
    // 34 12 are left, u32 gives 0x1234. The cast to uint8_t keeps bytes from 0x80 on from
    // spreading their sign. `size` is at most 4.
    for (int i = 0; i < size; ++i)
      if (at + size_t(i) < bytes_.size()) result |= uint32_t(uint8_t(bytes_[at + size_t(i)])) << (8 * i);
    return result;
  }
  uint8_t u8(size_t at) const { return uint8_t(u(at, 1)); }
  uint16_t u16(size_t at) const { return uint16_t(u(at, 2)); }
  int16_t i16(size_t at) const { return int16_t(u(at, 2)); }
  uint32_t u32(size_t at) const { return u(at, 4); }
  int32_t i32(size_t at) const { return int32_t(u(at, 4)); }
  float f32(size_t at) const { return std::bit_cast<float>(u(at, 4)); }
  size_t size() const { return bytes_.size(); }
  std::string_view all() const { return bytes_; }
  // Empty when it does not lie within.
  std::string_view part(size_t at, size_t size) const {
    // Subtracting after the first test cannot wrap around, whereas at + size could for forged
    // numbers.
    return at <= bytes_.size() && size <= bytes_.size() - at ? bytes_.substr(at, size) : std::string_view();
  }
  std::string_view from(size_t at) const { return bytes_.substr(std::min(at, bytes_.size())); }

 private:
  std::string_view bytes_;
};

inline void append(std::string& to, uint32_t value, int size) {
  for (int i = 0; i < size; ++i) to += char(value >> (8 * i));
}
// Overwrites bytes that must already be there; it does not lengthen the string.
inline void put(std::string& to, size_t at, uint32_t value, int size) {
  for (int i = 0; i < size; ++i) to[at + size_t(i)] = char(value >> (8 * i));
}

// Forged coordinates stay small enough to reckon with.
inline int32_t limited(int64_t coordinate) {
  // 2^28 on either side leaves differences of at most 2^29, so widths and heights fit int32_t.
  constexpr int64_t kFarthest = 1 << 28;
  return int32_t(std::clamp(coordinate, -kFarthest, kFarthest));
}
inline Rect limitedRect(int64_t left, int64_t top, int64_t right, int64_t bottom) {
  return {limited(left), limited(top), limited(right), limited(bottom)};
}
// Reads 16 bytes: left, top, right, bottom.
inline Rect rectAt(const Bytes& record, size_t at) {
  return limitedRect(record.i32(at), record.i32(at + 4), record.i32(at + 8), record.i32(at + 12));
}

}  // namespace vr
