// Carries a file's rights over to the one that replaces it. Saved documents and QMReplaceFile need no help.
#pragma once
#include "errors.h"
#include "platform/system/file_rights.h"

namespace vr {

class FileAccessKeeper {  // both answer error::fileNotFound or error::accessDenied
 public:
  ErrorCode Capture(const std::string& path);  // mode, owner, group, access-control list
  // What this process may not give stays as it is. Without a Capture it does nothing, and succeeds.
  ErrorCode Restore(const std::string& path) const;

 private:
  std::optional<FileRights> rights_;
};

}  // namespace vr
