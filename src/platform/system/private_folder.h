// A new folder in the one for temporary files, which only this user can enter. It goes with all that is in
// it.
#pragma once
#include <string>

namespace vr {

class PrivateFolder {
 public:
  PrivateFolder();  // throws CFileException
  ~PrivateFolder();
  PrivateFolder(const PrivateFolder&) = delete;
  std::string operator/(const std::string& name) const { return path + "/" + name; }

  const std::string path;
};

}  // namespace vr
