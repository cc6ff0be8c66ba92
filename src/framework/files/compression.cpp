/*
 * Reports the progress of a compression job and writes expanded data under a limit on its length.
 * ExpandedOutput hands the expansion a sink that passes bytes to the growing writer, and finishes
 * the file whatever the outcome.
 */
#include "framework/files/compression.h"

#include "framework/base/error.h"
#include "platform/system/time.h"

namespace vr {

constexpr uint32_t kMillisecondsBetweenReports = 500;
constexpr uint64_t kFirstGrowthStep = 131072;

ErrorCode damagedCompressedData() {
  return QMSetError(error::memoryFull);
}

void InputProgress::begin(uint64_t total) {
  total_ = total;
  done_ = 0;
}

void InputProgress::advance(size_t count) {
  // Counted even without a listener, because QMDeflateCopier works out from it how much input is
  // left.
  done_ += count;
  if (!listener_ || !total_) return;
  const uint32_t now = GetTickCount();
  // The unsigned difference stays right when the tick count wraps round to 0.
  if (lastReport_ && now - *lastReport_ <= kMillisecondsBetweenReports) return;
  lastReport_ = now;
  listener_->OnProgress(done_, total_, argument_, /*more=*/0);
}

// Both compressions deliver large pieces, so the writer needs no buffer.
ExpandedOutput::ExpandedOutput(QMFileBase& target, uint64_t mostBytes, bool growAhead,
                               uint64_t firstReservation)
    : writer_(target, 0,
              {.first = std::min(firstReservation, mostBytes), .step = growAhead ? kFirstGrowthStep : 0}),
      mostBytes_(mostBytes) {}

ErrorCode ExpandedOutput::take(const std::function<ErrorCode(const ByteSink&)>& expand) {
  ErrorCode failure = expand([&](const void* bytes, size_t count) -> ErrorCode {
    // The part that still fits is written before the failure is raised, so length() cannot pass
    // mostBytes_ and the subtraction cannot wrap.
    const size_t allowed = size_t(std::min<uint64_t>(count, mostBytes_ - length()));
    if (auto e = writer_.Write(bytes, allowed)) return e;
    return allowed < count ? damagedCompressedData() : 0;
  });
  ErrorCode finished = writer_.Finish();
  return failure ? failure : finished;
}

}  // namespace vr
