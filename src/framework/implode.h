// The compression of saved data and pictures in reports: literals and copies from a window of 4 KB, each file
// as one piece. Data that other versions deflated are recognised by their first byte and read too.
#pragma once
#include <functional>

#include "framework/file.h"
#include "framework/progress_listener.h"

namespace vr {

// The format itself. read fills a buffer and answers how many bytes there were, 0 at the end; write answers
// whether it could. Damaged data answer error::memoryFull, as they always have.
using ByteSource = std::function<size_t(void*, size_t)>;
using ByteSink = std::function<bool(const void*, size_t)>;
enum class ImplodeLiterals : uint8_t { Plain, Coded };
ErrorCode implode(const ByteSource&, const ByteSink&, ImplodeLiterals = ImplodeLiterals::Plain,
                  int windowSize = 4096);
ErrorCode explode(const ByteSource&, const ByteSink&);

class QMCompressedStream : public QMObject {
 public:
  explicit QMCompressedStream(QMFileBase* source = nullptr, QMFileBase* target = nullptr,
                              DSReadProgressListener* listener = nullptr, int32_t listenerArgument = 0)
      : source_(source), target_(target), listener_(listener), listenerArgument_(listenerArgument) {}
  // From the source's position to its end; files given here replace those of the constructor. Also:
  // BeginWrite.
  virtual ErrorCode Compress(QMFileBase* source = nullptr, QMFileBase* target = nullptr);
  // Appends, and stops with a failure past mostBytes: forged data cannot fill the disk. Also: BeginRead.
  virtual ErrorCode Decompress(QMFileBase* source = nullptr, QMFileBase* target = nullptr,
                               bool growAhead = false, uint64_t firstReservation = 0,
                               uint64_t mostBytes = UINT64_MAX);

 private:
  QMFileBase *source_, *target_;
  DSReadProgressListener* listener_;
  int32_t listenerArgument_;
};

}  // namespace vr
