// Where a format's bytes go: into a file of the engine, or into one that the library names itself. They leave
// in blocks of 64 KB.
#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "output/export/export_api.h"

namespace vr {

class FormatOutput {
 public:
  virtual ~FormatOutput() = default;

  void write(std::string_view bytes) {
    if (buffer_.size() + bytes.size() > kBlock) flush();
    if (bytes.size() >= kBlock) return put(bytes);
    buffer_ += bytes;
  }
  void write(char byte) { write({&byte, 1}); }
  void writeFile(const std::string& path);  // all that this other file holds
  // Writes over what has been written before. Only for files of the engine.
  virtual void writeAt(uint64_t place, std::string_view) = 0;
  // Everything is written, and a file of our own stands under its name. Without it, such a file never
  // appears.
  virtual void finish() { flush(); }

 protected:
  static constexpr size_t kBlock = 64 << 10;

  FormatOutput() { buffer_.reserve(kBlock); }
  void flush() {
    if (!buffer_.empty()) put(buffer_);
    buffer_.clear();
  }
  virtual void put(std::string_view) = 0;

 private:
  std::string buffer_;
};

using ExportOutput = FormatOutput;  // as destinations call it

// All of them throw ExportFailure when the disk is full or the file cannot be written.
std::unique_ptr<FormatOutput> engineOutput(const ExportJobInfo&, uint32_t file);
std::unique_ptr<FormatOutput> ownOutput(const std::string& path);

}  // namespace vr
