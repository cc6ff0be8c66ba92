/*
 * Walks a list of folders and hands out matching names one by one. Start only prepares the list;
 * FindNext searches a folder when its turn comes and keeps that folder's names until they are used
 * up. A name that is in two folders is found twice.
 */
#include "framework/files/file_finder.h"

#include <algorithm>

#include "framework/base/error.h"
#include "platform/system/file.h"
#include "platform/system/library.h"
#include "platform/system/names.h"

namespace vr {

void QMFileFinder::Start(std::string_view pattern, std::string_view folders, bool addStandardFolders) {
  *this = {};
  pattern_ = pattern;
  // "a;;b" gives a and b: empty entries are skipped.
  for (size_t start = 0, end; start < folders.size(); start = end + 1) {
    end = std::min(folders.find(';', start), folders.size());
    if (end > start) folders_.emplace_back(folders.substr(start, end - start));
  }
  if (addStandardFolders)
    for (std::string& folder : libraryFolders()) folders_.push_back(std::move(folder));
  // Reversed, so that taking from the back yields the given order.
  std::ranges::reverse(folders_);
}

ErrorCode QMFileFinder::FindNext(std::string& name, bool fullPath) {
  // Loops because a folder may have no match.
  while (names_.empty()) {
    if (folders_.empty()) return QMSetError(error::noMoreFiles);
    folder_ = std::move(folders_.back());
    folders_.pop_back();
    names_ =
        lowerName(pattern_).ends_with(".dll") ? librariesIn(folder_, pattern_) : filesIn(folder_, pattern_);
    std::ranges::reverse(names_);
  }
  found_ = std::move(names_.back());
  names_.pop_back();
  name = fullPath ? folder_ : "";
  QMAppendPathPart(name, found_);
  return 0;
}

std::string QMGetDllSearchPath() {
  std::string list;
  for (const std::string& folder : libraryFolders()) list += (list.empty() ? "" : ";") + folder;
  return list;
}

}  // namespace vr
