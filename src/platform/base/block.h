// Bytes that are handed on without being copied: a picture, the value of a BLOB field. Null: there are none.
#pragma once
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

namespace vr {

using Block = std::shared_ptr<std::vector<uint8_t>>;  // copy before writing when it is shared

inline Block makeBlock(std::string_view bytes) {
  auto* first = reinterpret_cast<const uint8_t*>(bytes.data());
  return std::make_shared<std::vector<uint8_t>>(first, first + bytes.size());
}
inline std::string_view bytesOf(const Block& block) {
  if (!block) return {};
  return {reinterpret_cast<const char*>(block->data()), block->size()};
}

}  // namespace vr
