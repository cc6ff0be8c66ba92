// Plain records back to back, as databases and older reports are stored. All numbers are little-endian.
//
//   tag      2 bytes   never 0
//   length   2 bytes   of the data, at most 65520
//   data
//
// What is no record, and one that is cut short, answers error::invalidTlvRecord; after the last one comes
// error::endOfFile. A read that fails leaves the position where it was.
#pragma once
#include "framework/files/file.h"

namespace vr {

class QMTLVFile : public CObject {  // Also called QMTLVStream.
 public:
  static constexpr size_t kMostData = 65520;

  virtual ErrorCode Close() { return 0; }
  ErrorCode ReadRecord(uint16_t& tag, std::string& data);
  ErrorCode WriteRecord(uint16_t tag, std::string_view data);
  ErrorCode PeekRecordHeader(uint16_t& tag, uint16_t& length);  // the position stays
  ErrorCode SkipRecord();
  ErrorCode SkipToTag(uint16_t);  // to the next record with this tag; error::endOfFile when there is none

  // The next record must have the tag, and at least as many bytes as there is room for; others are dropped.
  ErrorCode ReadFixedRecord(uint16_t tag, void* to, size_t size);
  // `length` gets that of the record.
  ErrorCode ReadVarRecord(uint16_t tag, void* to, size_t room, size_t& length);

  virtual ErrorCode Seek(int64_t offset, int origin, uint64_t& position) = 0;
  virtual ErrorCode Read(void*, size_t count, size_t& got) = 0;
  virtual ErrorCode Write(const void*, size_t count) = 0;

 private:
  ErrorCode readInto(uint16_t tag, size_t least, void* to, size_t room, size_t& length);
};

// Records in any file: on disk, a stream of a compound file, or bytes in memory.
class QMTLVDiskFile : public QMTLVFile {
 public:
  explicit QMTLVDiskFile(std::unique_ptr<QMFileBase>);
  ErrorCode Close() override;
  ErrorCode Seek(int64_t offset, int origin, uint64_t& position) override;
  ErrorCode Read(void*, size_t count, size_t& got) override;
  ErrorCode Write(const void*, size_t count) override;

 private:
  std::unique_ptr<QMFileBase> file_;
};

ErrorCode QMOpenDiskFile(const std::string& path, uint32_t openFlags, std::unique_ptr<QMTLVFile>& out);
// Makes a stream to write, replacing one of that name. Also called QMCreateStorageStream.
ErrorCode QMCreateStreamTLVFile(IStorage&, std::string_view name, std::unique_ptr<QMTLVFile>& out);
// Opens a stream to read. Also called QMOpenStorageStream.
ErrorCode QMOpenStreamTLVFile(IStorage&, std::string_view name, std::unique_ptr<QMTLVFile>& out);
ErrorCode QMOpenMemoryTLVFile(std::string bytes, std::unique_ptr<QMTLVFile>& out);  // read only
ErrorCode QMCloseAndDelete(std::unique_ptr<QMTLVFile>);

}  // namespace vr
