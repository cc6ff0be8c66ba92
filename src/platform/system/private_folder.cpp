#include "platform/system/private_folder.h"

#include <stdlib.h>

#include <cerrno>
#include <filesystem>

#include "platform/system/file.h"

namespace vr {

static std::string makePrivateFolder() {
  std::string path = temporaryFolder() + "/~vrXXXXXX";
  if (!mkdtemp(path.data())) throwFileError(path, errno);
  return path;
}

PrivateFolder::PrivateFolder() : path(makePrivateFolder()) {}

PrivateFolder::~PrivateFolder() {
  std::error_code ignored;
  std::filesystem::remove_all(path, ignored);
}

}  // namespace vr
