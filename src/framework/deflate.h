// Deflates a stretch of one file into another, and inflates it back. What is written is a plain zlib stream
// of level 3; its owner keeps where it starts, its length and that of the data.
#pragma once
#include "framework/file.h"
#include "framework/progress_listener.h"

namespace vr {

class QMDeflateCopier : public QMObject {  // also: QMZlibCodec
 public:
  static constexpr size_t kChunk = 64512;
  explicit QMDeflateCopier(DSReadProgressListener* listener = nullptr, int32_t listenerArgument = 0)
      : listener_(listener), listenerArgument_(listenerArgument) {}

  // Without a source, derived copiers give the data.
  virtual ErrorCode Compress(QMFileBase* source, uint64_t offset, uint64_t length, QMFileBase& target,
                             uint64_t& compressedLength, int32_t readArgument = 0);
  // Appends to the target, and never more than dataLength: forged data cannot fill the disk.
  virtual ErrorCode Decompress(QMFileBase* source, uint64_t offset, uint64_t compressedLength,
                               QMFileBase& target, uint64_t dataLength, bool growAhead = false,
                               uint64_t firstReservation = 0);
  uint64_t GetTotal() const { return total_; }
  uint64_t GetDone() const { return done_; }

 protected:
  virtual uint64_t GetSourceLength();
  virtual bool HasSource() const { return source_ != nullptr; }
  virtual size_t ReadSource(void*, size_t count, int32_t readArgument);  // fewer bytes: a failure
  virtual bool IsCancelled() { return false; }

 private:
  QMFileBase* source_ = nullptr;
  uint64_t total_ = 0, done_ = 0;
  DSReadProgressListener* listener_;
  int32_t listenerArgument_;
};

}  // namespace vr
