// Whom a file belongs to, and who may do what with it.
#pragma once
#include <cstdint>
#include <optional>
#include <string>

struct stat;  // the system's

namespace vr {

class FileRights {
 public:
  // Reads the rights of a file, which may be open or not. After a failure errno tells why. A file system
  // without access lists is no failure.
  static std::optional<FileRights> of(int descriptor);
  static std::optional<FileRights> of(const std::string& path);
  // Gives owner and group as far as this process may. Nobody gets to do more than before.
  [[nodiscard]] bool giveTo(int descriptor) const;
  bool operator==(const FileRights&) const = default;

 private:
  template <class ReadList>
  static std::optional<FileRights> with(const struct ::stat&, ReadList);

  uint32_t mode_ = 0, owner_ = 0, group_ = 0;
  std::string accessList_;  // empty: none
};

}  // namespace vr
