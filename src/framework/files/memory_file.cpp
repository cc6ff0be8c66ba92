#include "framework/files/memory_file.h"

namespace vr {

void QMMemFile::Attach(std::string bytes) {
  file_.data = std::move(bytes);
  file_.Seek(0, CFile::begin);
}

std::string QMMemFile::Detach() {
  std::string bytes = std::move(file_.data);
  Attach({});
  return bytes;
}

}  // namespace vr
