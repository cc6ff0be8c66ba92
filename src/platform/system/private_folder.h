// A new folder in the one for temporary files, which only this user can enter. It goes with all that is in
// it.
#pragma once
#include <string>

namespace vr {

// The folder for temporary files. While hardly any room is left there, it is /var/tmp, or else the other one.
std::string temporaryFolderOr(const std::string& otherFolder);

class PrivateFolder {
 public:
  explicit PrivateFolder(const std::string& otherFolder = {});  // throws CFileException
  ~PrivateFolder();
  PrivateFolder(const PrivateFolder&) = delete;
  std::string operator/(const std::string& name) const { return path + "/" + name; }

  const std::string path;
};

}  // namespace vr
