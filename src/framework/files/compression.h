// What the two compressions, deflate.h and implode.h, have in common.
#pragma once
#include <functional>
#include <optional>

#include "framework/base/progress_listener.h"
#include "framework/files/growing_writer.h"

namespace vr {

// Where compression reads from and writes to. Failures end the work, and are passed on. A source gives no
// bytes only at its end.
using ByteSource = std::function<ErrorCode(void*, size_t room, size_t& got)>;
using ByteSink = std::function<ErrorCode(const void*, size_t count)>;

ErrorCode damagedCompressedData();  // raises error::memoryFull, the code that clients know for it

// Counts the input of a job, and tells a listener at most twice a second. The listener gets the argument
// back.
class InputProgress {
 public:
  InputProgress(DSReadProgressListener* listener, int32_t argument)
      : listener_(listener), argument_(argument) {}
  void begin(uint64_t total);
  void advance(size_t count);
  uint64_t total() const { return total_; }
  uint64_t done() const { return done_; }

 private:
  DSReadProgressListener* listener_;
  int32_t argument_;
  uint64_t total_ = 0, done_ = 0;
  std::optional<uint32_t> lastReport_;
};

// Appends expanded data to a file. More than mostBytes of them count as damage. The file gets room for
// `firstReservation` bytes at once; with `growAhead` it is extended ahead of the data (growing_writer.h).
class ExpandedOutput {
 public:
  ExpandedOutput(QMFileBase& target, uint64_t mostBytes, bool growAhead, uint64_t firstReservation);
  // Runs the expansion. Also after its failure the file ends with what was written.
  ErrorCode take(const std::function<ErrorCode(const ByteSink&)>& expand);
  uint64_t length() const { return writer_.GetWritten(); }

 private:
  QMGrowingFileWriter writer_;
  uint64_t mostBytes_;
};

}  // namespace vr
