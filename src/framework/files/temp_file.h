// A file that print and export jobs fill and then drop.
#pragma once
#include <string>
#include <string_view>

#include "platform/system/file.h"

namespace vr {

// Failures throw CFileException, as those of its base do.
class RDTempFile : public CFile {
 public:
  explicit RDTempFile(bool deleteOnClose = true) : deleteOnClose_(deleteOnClose) {}
  ~RDTempFile() override;

  // A new file in the folder for temporary files, made and opened in one step, which only its user can read.
  void CreateTempFile(std::string_view prefix);
  void Open(const std::string& path, uint32_t flags) override;
  const std::string& GetFilePath() const { return path_; }  // Also valid after the file is closed.
  void SetFilePath(std::string path) { path_ = std::move(path); }
  void RemoveFile();  // closes it first

 private:
  std::string path_;
  bool deleteOnClose_;
};

}  // namespace vr
