// The compression of saved data and pictures in reports: literals and copies from a window of 4 KB, each file
// as one piece. Data that other versions deflated are recognised by their first byte and read too.
#pragma once
#include "framework/files/compression.h"

namespace vr {

// The format itself. Damaged data answer error::memoryFull; what follows their end is ignored.
enum class ImplodeLiterals : uint8_t { Plain, Coded };
ErrorCode implode(const ByteSource&, const ByteSink&, ImplodeLiterals = ImplodeLiterals::Plain,
                  int windowSize = 4096);  // or 1024, 2048
ErrorCode explode(const ByteSource&, const ByteSink&);

class QMCompressedStream : public QMObject {
 public:
  explicit QMCompressedStream(QMFileBase* source = nullptr, QMFileBase* target = nullptr,
                              DSReadProgressListener* listener = nullptr, int32_t listenerArgument = 0)
      : source_(source), target_(target), progress_(listener, listenerArgument) {}
  // From the source's position to its end; files given here replace those of the constructor. Also:
  // BeginWrite.
  virtual ErrorCode Compress(QMFileBase* source = nullptr, QMFileBase* target = nullptr);
  // Appends, and stops with a failure past mostBytes: forged data cannot fill the disk. The last three
  // arguments are those of ExpandedOutput. Also: BeginRead.
  virtual ErrorCode Decompress(QMFileBase* source = nullptr, QMFileBase* target = nullptr,
                               bool growAhead = false, uint64_t firstReservation = 0,
                               uint64_t mostBytes = UINT64_MAX);

 private:
  ErrorCode begin(QMFileBase* source, QMFileBase* target);
  ErrorCode readSource(void*, size_t room, size_t& got);

  QMFileBase *source_, *target_;
  InputProgress progress_;
};

}  // namespace vr
