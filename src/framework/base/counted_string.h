// Bytes whose count stands right before them, so that one pointer tells both: the form in which database
// drivers hold texts and blocks. All others use std::string.
//
//   length   2 bytes
//   bytes    without an end mark; one more when their count is odd      <- GetData
#pragma once
#include <cstdint>
#include <memory>

namespace vr {

class QMCountedString {
 public:
  static constexpr size_t kLongest = 65532;  // length and bytes then take less than 64 KB

  // New bytes are 0. Answers false if the length is too great or the memory is full: Alloc then leaves no
  // bytes, Resize the old ones.
  bool Alloc(size_t length);
  bool Resize(size_t length);
  void Free() { words_ = nullptr; }
  uint16_t GetLength() const { return words_ ? words_[0] : 0; }
  char* GetData() const { return words_ ? reinterpret_cast<char*>(words_.get() + 1) : nullptr; }

 private:
  std::unique_ptr<uint16_t[]> words_;
};

}  // namespace vr
