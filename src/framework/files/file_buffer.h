// Keeps one block of a file in memory, for those who read or write little at a time. What is written reaches
// the file with Flush, Close or when the block moves on; whoever wants to know whether it did calls one of
// them.
#pragma once
#include "framework/files/file.h"

namespace vr {

class QMFileBuffer : public QMFileBase {
 public:
  static constexpr size_t kUsualSize = 64512;
  using QMFileBase::Seek;

  QMFileBuffer() = default;
  // Begins at the file's position. The file must outlive it, or be detached.
  explicit QMFileBuffer(QMFileBase& file, size_t size = kUsualSize);
  ~QMFileBuffer() override;         // flushes; its errors are lost
  ErrorCode Attach(QMFileBase*);    // Flushes the old file and leaves it in any case. Null only detaches.
  ErrorCode SetBufferSize(size_t);  // With size 0 it works without a block.
  ErrorCode Flush();
  ErrorCode CopyTo(QMFileBase& target,
                   uint64_t count);  // from the position; error::endOfFile when there are fewer

  // What fails can be tried again: nothing is lost, and the position is where it was, or behind what was
  // read.
  // At the end it answers no bytes and, unlike other files, no error. ReadAll allows for both.
  ErrorCode Read(void*, size_t count, size_t& got) override;
  ErrorCode Write(const void*, size_t count) override;
  ErrorCode Close() override;  // the file below stays open
  void Abort() override;       // still writes what it holds
  ErrorCode Seek(int64_t offset, int origin, uint64_t& position) override;
  ErrorCode GetPosition(uint64_t&) override;
  ErrorCode GetLength(uint64_t&) override;  // Includes what is not written yet.
  ErrorCode SetLength(uint64_t) override;   // Answers error::notImplemented.
  void Lock() override;                     // Locks the file below.
  void Unlock() override;

 private:
  ErrorCode restart(uint64_t position);
  ErrorCode readFile(void*, size_t count, size_t& got);
  void forget();
  uint64_t position() const { return base_ + offset_; }

  QMFileBase* file_ = nullptr;
  std::unique_ptr<uint8_t[]> buffer_;
  size_t size_ = 0;
  size_t offset_ = 0, valid_ = 0;           // offset_ <= valid_ <= size_
  size_t changedFrom_ = 0, changedTo_ = 0;  // The range of valid bytes that are newer than the file's.
  uint64_t base_ = 0;                       // where the buffer's first byte stands in the file
};

}  // namespace vr
