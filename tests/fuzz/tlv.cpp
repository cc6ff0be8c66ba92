// Any bytes are read as records without harm. Those that were read are the bytes up to where reading stopped.
#include <cstdlib>

#include "framework/base/error.h"
#include "framework/files/memory_file.h"
#include "framework/files/tlv_file.h"

using namespace vr;

static void must(bool holds) {
  if (!holds) abort();
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::string bytes(reinterpret_cast<const char*>(data), size);
  // The copy owns this file; the plain pointer stays only to look at the bytes written so far.
  auto* written = new QMMemFile;
  QMTLVDiskFile copy{std::unique_ptr<QMFileBase>(written)};
  std::unique_ptr<QMTLVFile> file;
  must(!QMOpenMemoryTLVFile(bytes, file));
  for (;;) {
    uint64_t start, end;
    uint16_t tag, peeked, length;
    std::string value;
    ErrorCode header = file->PeekRecordHeader(peeked, length);
    // Moving by 0 from the current place just tells the position.
    must(!file->Seek(0, CFile::current, start));
    ErrorCode e = file->ReadRecord(tag, value);
    must(!file->Seek(0, CFile::current, end));
    must(e == header);
    if (e) {
      // A failed read must not move the file, and the end of the file may be reported only where
      // the input really ends.
      must(start == end && (e == error::invalidTlvRecord || (e == error::endOfFile && end == size)));
      must(written->GetBytes() == bytes.substr(0, end));
      return 0;
    }
    // Tag and length take two bytes each, so a value of 3 bytes makes a record of 7.
    must(tag == peeked && value.size() == length && end == start + 4 + length);
    must(!copy.WriteRecord(tag, value));
  }
}
