// Deflates a stretch of one file into another, and inflates it back. What is written is a plain zlib stream
// of level 3; its owner keeps where it starts, its length and that of the data.
#pragma once
#include "framework/files/compression.h"

namespace vr {

// Deflates and inflates from any source into any sink. Damaged data answer error::memoryFull; what follows
// the end of the stream is ignored.
ErrorCode deflateAll(const ByteSource&, const ByteSink&);
ErrorCode inflateAll(const ByteSource&, const ByteSink&);

class QMDeflateCopier : public QMObject {  // Also called QMZlibCodec.
 public:
  static constexpr size_t kChunk = 64512;
  explicit QMDeflateCopier(DSReadProgressListener* listener = nullptr, int32_t listenerArgument = 0)
      : progress_(listener, listenerArgument) {}

  // Without a source, derived copiers give the data. Too few of them answer error::memoryFull.
  virtual ErrorCode Compress(QMFileBase* source, uint64_t offset, uint64_t length, QMFileBase& target,
                             uint64_t& compressedLength, int32_t readArgument = 0);
  // Appends to the target, and fails past dataLength: forged data cannot fill the disk. The last two
  // arguments are those of ExpandedOutput.
  virtual ErrorCode Decompress(QMFileBase* source, uint64_t offset, uint64_t compressedLength,
                               QMFileBase& target, uint64_t dataLength, bool growAhead = false,
                               uint64_t firstReservation = 0);
  uint64_t GetExpandedLength() const { return expanded_; }  // what the last Decompress appended
  uint64_t GetTotal() const { return progress_.total(); }   // bytes of input
  uint64_t GetDone() const { return progress_.done(); }

 protected:
  virtual uint64_t GetSourceLength();
  virtual bool HasSource() const { return source_ != nullptr; }
  // Fewer bytes than asked for mean a failure. The argument is that of Compress, or 1 in Decompress; only
  // derived copiers may need it.
  virtual size_t ReadSource(void*, size_t count, int32_t readArgument);
  virtual bool IsCancelled() { return false; }

 private:
  ErrorCode begin(QMFileBase* source, uint64_t offset);
  ErrorCode readChunk(void*, size_t room, size_t& got, int32_t readArgument);

  QMFileBase* source_ = nullptr;
  InputProgress progress_;
  uint64_t expanded_ = 0;
};

}  // namespace vr
