// One of the files of an xBase table, open for reading. Like all of this folder, it throws Failure.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/system/file.h"
#include "plugins/database/common/cells/failure.h"

namespace vr::xbase {

using cells::Failure;

class SourceFile {
 public:
  // Other programs may go on reading and writing the file.
  explicit SourceFile(const std::string& path);
  // Reads these bytes as if they were a file of that name.
  SourceFile(std::string name, std::string bytes);

  // The file beside the table that has its name and this extension, in any letter case.
  static std::optional<SourceFile> beside(const std::string& tablePath, std::string_view extension);

  const std::string& path() const { return path_; }
  uint64_t size() const;  // as it is now: other programs may have added to the file

  // Reads exactly these bytes. A file that does not have them is damaged.
  void read(uint64_t offset, char* to, size_t count);
  std::string read(uint64_t offset, size_t count);
  // Reads as many of them as the file has.
  std::string readUpTo(uint64_t offset, size_t count);

  // Reads the whole file into memory if it has no more bytes, and goes on with these.
  void keep(uint64_t mostBytes);

  [[noreturn]] void failAsDamaged() const;

 private:
  std::string path_;
  std::unique_ptr<CFile> file_;
};

// The unsigned number at a position of the bytes, which must be there.
template <class T>
T littleEndianAt(std::string_view bytes, size_t position) {
  T number = 0;
  for (size_t i = sizeof(T); i-- > 0;) number = T(uint64_t(number) << 8 | uint8_t(bytes[position + i]));
  return number;
}
template <class T>
T bigEndianAt(std::string_view bytes, size_t position) {
  T number = 0;
  for (size_t i = 0; i < sizeof(T); ++i) number = T(uint64_t(number) << 8 | uint8_t(bytes[position + i]));
  return number;
}

// The text in a field of that size, which ends at its first zero.
inline std::string_view textAt(std::string_view bytes, size_t position, size_t size) {
  const std::string_view field = bytes.substr(position, size);
  return field.substr(0, field.find('\0'));
}

}  // namespace vr::xbase
