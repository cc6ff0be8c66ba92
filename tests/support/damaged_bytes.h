// What fuzzers make of a sound file: some of its bytes are changed.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string>

namespace vr {

// The changes have 3 bytes each: 2 tell where, 1 is the new byte.
inline std::string withChanges(std::string bytes, const uint8_t* changes, size_t size) {
  for (size_t i = 0; i + 3 <= size; i += 3)
    bytes[size_t(changes[i] << 8 | changes[i + 1]) % bytes.size()] = char(changes[i + 2]);
  return bytes;
}

}  // namespace vr
