// Inputs that hold compressed records expanded, with marked tags, so that damage gets beyond the compression.
#pragma once
#include "framework/compressed_records.h"
#include "framework/files/memory_file.h"

namespace vr {

inline constexpr uint16_t kExpandedMark = 0x8000;

// What stands behind the last whole record stays as it is.
inline std::string withCompressedRecords(std::string_view bytes) {
  auto* written = new QMMemFile;
  QMTLVDiskFile records{std::unique_ptr<QMFileBase>(written)};
  QMTLVDiskFile input(std::make_unique<QMMemFile>(std::string(bytes)));
  uint16_t tag = 0;
  std::string data;
  size_t read = 0;
  for (; !input.ReadRecord(tag, data); read += 4 + data.size()) {
    QMMemFile expanded(data);
    if (tag > kExpandedMark)
      static_cast<void>(CompressToRecords(records, tag - kExpandedMark, expanded));
    else
      static_cast<void>(records.WriteRecord(tag, data));
  }
  return written->GetBytes() + std::string(bytes.substr(read));
}

}  // namespace vr
