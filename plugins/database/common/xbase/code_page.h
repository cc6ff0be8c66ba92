// The code pages in which xBase files hold their texts.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vr::xbase {

// The code page that the language byte of a table's header names; nothing when it names none.
std::optional<uint32_t> codePageOfLanguage(uint8_t language);

// No byte of any of these code pages takes more bytes in UTF-8.
inline constexpr size_t kMostBytesPerCodePageByte = 3;

class TextDecoder {
 public:
  explicit TextDecoder(uint32_t codePage);

  // The text in UTF-8, where soft returns are usual ones. It lies where the bytes lie, or in `room`.
  std::string_view decode(std::string_view bytes, std::string& room) const;

 private:
  uint32_t codePage_;
  bool hasDoubleBytes_;
  std::array<std::string, 128> upperHalf_;  // What the bytes from 128 on stand for, if each is a character.
};

}  // namespace vr::xbase
