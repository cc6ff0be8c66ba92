/*
 * Reads and writes tagged records through three virtual calls, Seek, Read and Write, which the
 * kinds of files below supply. Reading rests on ReadRecord, which takes header and data in one go;
 * peeking, skipping and reading into a caller's buffer are built on it and so check the whole
 * record. Reads run inside orBack, which restores the position on failure, so a caller can try
 * again with another tag. The functions at the end open a file, wrap it and hand over the owner.
 */
#include "framework/files/tlv_file.h"

#include <filesystem>

#include "framework/base/error.h"
#include "framework/files/memory_file.h"

namespace vr {
namespace {

constexpr size_t kHeader = 4;

// Runs the work. When that fails, the file's position is where it was before.
template <class Work>
ErrorCode orBack(QMTLVFile& file, Work work) {
  uint64_t start;
  if (auto e = file.Seek(0, CFile::current, start)) return e;
  ErrorCode e = guarded(work);
  // The first failure is the one reported; that of going back is ignored.
  if (e) static_cast<void>(file.Seek(int64_t(start), CFile::begin, start));
  return e;
}

}  // namespace

// The header 0C 10 03 00 means tag 0x100C and 3 bytes of data. On failure `tag` and `data` may
// have changed already.
ErrorCode QMTLVFile::ReadRecord(uint16_t& tag, std::string& data) {
  return orBack(*this, [&]() -> ErrorCode {
    uint8_t header[kHeader];
    size_t got;
    if (auto e = Read(header, kHeader, got)) return e;
    if (got < kHeader) return QMSetError(error::endOfFile);  // no record fits there
    tag = uint16_t(header[0] | header[1] << 8);
    size_t length = size_t(header[2] | header[3] << 8);
    if (!tag || length > kMostData) return QMSetError(error::invalidTlvRecord);
    data.resize(length);
    // Without data nothing is read, so an empty record at the very end is not taken for a cut one.
    if (!length) return 0;
    ErrorCode e = Read(data.data(), length, got);
    // A cut record shows as endOfFile or as too few bytes. Both become invalidTlvRecord, because
    // endOfFile tells callers that the records are over.
    bool isCut = e ? e == error::endOfFile : got < length;
    return isCut ? QMSetError(error::invalidTlvRecord) : e;
  });
}

ErrorCode QMTLVFile::WriteRecord(uint16_t tag, std::string_view data) {
  if (!tag || data.size() > kMostData) return QMSetError(error::invalidTlvRecord);
  // Header and data go out in a single Write. Unlike a failed read, a failed write does not
  // restore the position.
  return guarded([&] {
    std::string record;
    record.reserve(kHeader + data.size());
    for (size_t number : {size_t(tag), data.size()}) record += {char(number), char(number >> 8)};
    record += data;
    return Write(record.data(), record.size());
  });
}

ErrorCode QMTLVFile::PeekRecordHeader(uint16_t& tag, uint16_t& length) {
  uint64_t start;
  std::string data;
  if (auto e = Seek(0, CFile::current, start)) return e;
  // No way back is needed here, as ReadRecord has restored the position itself.
  if (auto e = ReadRecord(tag, data)) return e;
  length = uint16_t(data.size());
  return Seek(int64_t(start), CFile::begin, start);
}

ErrorCode QMTLVFile::SkipRecord() {
  uint16_t tag;
  std::string data;
  return ReadRecord(tag, data);
}

// Stops before the record found, so that the next read gets it. Without one, the position stays
// behind the records passed over.
ErrorCode QMTLVFile::SkipToTag(uint16_t wanted) {
  for (uint16_t tag = 0;;) {
    uint64_t start;
    std::string data;
    if (auto e = Seek(0, CFile::current, start)) return e;
    if (auto e = ReadRecord(tag, data)) return e;
    if (tag == wanted) return Seek(int64_t(start), CFile::begin, start);
  }
}

ErrorCode QMTLVFile::readInto(uint16_t tag, size_t least, void* to, size_t room, size_t& length) {
  // ReadRecord restores the position for its own failures; this outer orBack does so for a sound
  // record that has the wrong tag or is too short.
  return orBack(*this, [&]() -> ErrorCode {
    uint16_t found;
    std::string data;
    if (auto e = ReadRecord(found, data)) return e;
    if (found != tag || data.size() < least) return QMSetError(error::invalidTlvRecord);
    // May exceed `room`, which tells the caller that data were dropped: a record of 12 bytes with
    // room for 8 gives 12 and copies 8.
    length = data.size();
    std::copy_n(data.data(), std::min(room, length), static_cast<char*>(to));
    return 0;
  });
}
ErrorCode QMTLVFile::ReadFixedRecord(uint16_t tag, void* to, size_t size) {
  size_t length;
  return readInto(tag, size, to, size, length);
}
ErrorCode QMTLVFile::ReadVarRecord(uint16_t tag, void* to, size_t room, size_t& length) {
  return readInto(tag, 0, to, room, length);
}

// ---- Kinds of files

QMTLVDiskFile::QMTLVDiskFile(std::unique_ptr<QMFileBase> file) : file_(std::move(file)) {}
ErrorCode QMTLVDiskFile::Close() {
  return file_->Close();
}
ErrorCode QMTLVDiskFile::Seek(int64_t offset, int origin, uint64_t& position) {
  return file_->Seek(offset, origin, position);
}
ErrorCode QMTLVDiskFile::Read(void* to, size_t count, size_t& got) {
  return file_->Read(to, count, got);
}
ErrorCode QMTLVDiskFile::Write(const void* from, size_t count) {
  return file_->Write(from, count);
}

namespace {

class MemoryRecords : public QMTLVDiskFile {
 public:
  using QMTLVDiskFile::QMTLVDiskFile;
  // Fails before ReadRecord can take a partial header for the end of the file.
  ErrorCode Read(void* to, size_t count, size_t& got) override {
    if (auto e = QMTLVDiskFile::Read(to, count, got)) return e;
    // Memory that ends within a header is damaged.
    return got < count ? QMSetError(error::invalidTlvRecord) : 0;
  }
  ErrorCode Write(const void*, size_t) override { return QMSetError(error::notImplemented); }
};

template <class Records, class File>
ErrorCode open(std::unique_ptr<QMTLVFile>& out, auto openFile) {
  // Releases a file still held there before the new one is opened; after a failure `out` stays
  // null.
  out = nullptr;
  return guarded([&]() -> ErrorCode {
    auto file = std::make_unique<File>();
    if (auto e = openFile(*file)) return e;
    out = std::make_unique<Records>(std::move(file));
    return 0;
  });
}

}  // namespace

ErrorCode QMOpenDiskFile(const std::string& path, uint32_t openFlags, std::unique_ptr<QMTLVFile>& out) {
  return open<QMTLVDiskFile, QMFile>(out, [&](QMFile& file) {
    // A path that cannot be examined, such as that of a file yet to be made, does not count as
    // other, so Open decides about it.
    std::error_code unreadable;
    if (std::filesystem::is_other(path, unreadable))  // Opening a pipe might wait for ever.
      throw CFileException(CFileException::accessDenied, path);
    return file.Open(path, openFlags);
  });
}
ErrorCode QMCreateStreamTLVFile(IStorage& storage, std::string_view name, std::unique_ptr<QMTLVFile>& out) {
  constexpr uint32_t kFlags = CFile::modeReadWrite | CFile::modeCreate | CFile::shareExclusive;
  return open<QMTLVDiskFile, QMOleStreamFile>(
      out, [&](QMOleStreamFile& file) { return file.CreateStream(storage, name, kFlags); });
}
ErrorCode QMOpenStreamTLVFile(IStorage& storage, std::string_view name, std::unique_ptr<QMTLVFile>& out) {
  constexpr uint32_t kFlags = CFile::modeRead | CFile::shareExclusive;
  return open<QMTLVDiskFile, QMOleStreamFile>(
      out, [&](QMOleStreamFile& file) { return file.OpenStream(storage, name, kFlags); });
}
ErrorCode QMOpenMemoryTLVFile(std::string bytes, std::unique_ptr<QMTLVFile>& out) {
  return open<MemoryRecords, QMMemFile>(out, [&](QMMemFile& file) -> ErrorCode {
    file.Attach(std::move(bytes));
    return 0;
  });
}

// The file is destroyed on return even if Close fails, and the caller gets that failure. Null is
// accepted.
ErrorCode QMCloseAndDelete(std::unique_ptr<QMTLVFile> file) {
  return file ? file->Close() : 0;
}

}  // namespace vr
