// Files in memory.
#pragma once
#include "framework/files/file.h"

namespace vr {

class QMMemFile : public QMFileImpl {
 public:
  QMMemFile() = default;
  explicit QMMemFile(std::string bytes) : file_(std::move(bytes)) {}
  void Attach(std::string bytes);  // The position is then at the beginning.
  std::string Detach();            // the file is empty afterwards
  const std::string& GetBytes() const { return file_.data; }

 protected:
  CFile& GetCFile() override { return file_; }

 private:
  CMemFile file_;
};

// For data that go to the clipboard or come from there, which are bytes like all others here.
using QMSharedMemFile = QMMemFile;

}  // namespace vr
