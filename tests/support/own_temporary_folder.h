#pragma once
#include <cstdlib>
#include <filesystem>

#include "support/folder.h"

namespace vr {

// While it lives, temporary files lie in a folder where nobody else puts any.
struct OwnTemporaryFolder : TestFolder {
  OwnTemporaryFolder() { setenv("TMPDIR", path.c_str(), 1); }
  ~OwnTemporaryFolder() { unsetenv("TMPDIR"); }
  bool isEmpty() const { return std::filesystem::is_empty(path); }
};

}  // namespace vr
