#include "plugins/export/common/new_files.h"

#include <stdlib.h>

#include <filesystem>

#include "plugins/export/common/failure.h"
#include "plugins/export/common/output.h"

namespace vr {

NewFiles::NewFiles(const std::string& firstFile)
    : folder_(std::filesystem::absolute(firstFile).parent_path().string()),
      staging_(folder_ + "/.export-XXXXXX") {
  if (!mkdtemp(staging_.data())) {
    staging_.clear();
    throw ExportFailure(textId::exportCannotWrite, {firstFile, std::generic_category().message(errno)});
  }
}

NewFiles::~NewFiles() {
  std::error_code ignored;
  if (!staging_.empty()) std::filesystem::remove_all(staging_, ignored);
}

std::string NewFiles::Add(const std::string& name) {
  ownOutput(folder_ + '/' + name);  // Fails where this file could not take its place, while none has changed.
  names_.push_back(name);
  return staging_ + '/' + name;
}

void NewFiles::Publish() {
  for (const std::string& name : names_) std::filesystem::rename(staging_ + '/' + name, folder_ + '/' + name);
}

}  // namespace vr
