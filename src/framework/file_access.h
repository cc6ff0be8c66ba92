// Carries a file's rights over to the one that replaces it.
#pragma once
#include <map>
#include <string>

#include "errors.h"

namespace vr {

class FileAccessKeeper {
 public:
  ErrorCode Capture(const std::string& path);        // mode, owner, group, access-control lists
  ErrorCode Restore(const std::string& path) const;  // what this process may not give stays as it is

 private:
  bool captured_ = false;
  uint32_t mode_ = 0, owner_ = 0, group_ = 0;
  std::map<std::string, std::string> lists_;
};

}  // namespace vr
