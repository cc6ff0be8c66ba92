// Finds files by name or pattern in a list of folders, one at a time.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "errors.h"
#include "framework/base/path.h"

namespace vr {

class QMFileFinder {
 public:
  // Folders are separated by ";". With the standard ones, this library's and those that the machine's owner
  // named follow; the folders of PATH never do. A pattern for ".dll" finds the libraries that stand for
  // such files here.
  void Start(std::string_view pattern, std::string_view folders, bool addStandardFolders = false);
  ErrorCode FindNext(std::string& name,
                     bool fullPath);  // error::noMoreFiles after the last, and from then on
  const std::string& GetFoundName() const { return found_; }

 private:
  std::string pattern_, found_;
  std::vector<std::string> folders_, names_;  // What is still to come; the next stands last.
  std::string folder_;
};

std::string QMGetDllSearchPath();  // the standard folders

}  // namespace vr
