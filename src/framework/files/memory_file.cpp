#include "framework/files/memory_file.h"

namespace vr {

void QMMemFile::Attach(std::string bytes) {
  file_.data = std::move(bytes);
  file_.Seek(0, CFile::begin);
}

std::string QMMemFile::Detach() {
  std::string bytes = std::move(file_.data);
  if (bytes.capacity() / 2 > bytes.size()) bytes.shrink_to_fit();  // it may be kept for long
  Attach({});
  return bytes;
}

}  // namespace vr
