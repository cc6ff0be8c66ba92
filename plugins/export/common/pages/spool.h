// Bytes that wait until what stands before them is known: the fonts and colours of all pages. More than a few
// lie in a temporary file.
#pragma once
#include <optional>

#include "framework/files/temp_file.h"
#include "plugins/export/common/output.h"

namespace vr {

class Spool {
 public:
  void write(std::string_view bytes) {
    waiting_ += bytes;
    if (waiting_.size() >= kMostInMemory) flush();
  }
  uint64_t size() const { return written_ + waiting_.size(); }
  void copyTo(FormatOutput&, uint64_t from, uint64_t to);

 private:
  static constexpr size_t kMostInMemory = 1 << 20;
  void flush();

  std::optional<RDTempFile> file_;
  uint64_t written_ = 0;
  std::string waiting_;
};

}  // namespace vr
