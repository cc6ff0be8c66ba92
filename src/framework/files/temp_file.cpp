/*
 * Keeps a file's path beside the open file, so that it can still be removed after closing, by the
 * destructor at the latest unless deleteOnClose_ is false.
 */
#include "framework/files/temp_file.h"

#include <utility>

namespace vr {

RDTempFile::~RDTempFile() {
  if (!deleteOnClose_) return;
  try {
    RemoveFile();
  } catch (const CFileException&) {  // somebody else has removed it, or has it open
  }
}

void RDTempFile::CreateTempFile(std::string_view prefix) {
  OpenTemporary(temporaryFolder(), prefix, modeReadWrite | shareExclusive);
  path_ = CFile::GetFilePath();
}

void RDTempFile::Open(const std::string& path, uint32_t flags) {
  CFile::Open(path, flags);
  path_ = path;
}

void RDTempFile::RemoveFile() {
  Abort();
  // The path is emptied first, so a second call removes nothing.
  if (!path_.empty()) removeFile(std::exchange(path_, {}));
}

}  // namespace vr
