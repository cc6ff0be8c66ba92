/*
 * Collects small writes in a buffer and appends them behind the file's old end, lengthening the
 * file in steps before the data arrives. Nothing touches the file until the first write that has
 * bytes. Finish writes the rest and cuts off the unused reserve.
 */
#include "framework/files/growing_writer.h"

#include "framework/base/error.h"

namespace vr {

constexpr uint64_t kSmallestStep = 4096;

QMGrowingFileWriter::QMGrowingFileWriter(QMFileBase& file, size_t bufferSize, Growth growth)
    : file_(file), bufferSize_(bufferSize), growth_(growth) {
  if (growth_.step) growth_.step = std::max(growth_.step, kSmallestStep);
  // The cap is never below the step, so limiting a step cannot shrink it.
  growth_.cap = std::max(growth_.cap, growth_.step);
}

QMGrowingFileWriter::~QMGrowingFileWriter() {
  static_cast<void>(Finish());
}

ErrorCode QMGrowingFileWriter::Write(const void* bytes, size_t count) {
  if (!count) return 0;
  if (!started_)
    if (auto e = start()) return e;
  const bool large = count >= bufferSize_;
  // The buffer goes out first, also before a large write, to keep the bytes in order.
  if (large || count > bufferSize_ - used_)
    if (auto e = writeBuffer()) return e;
  if (large) return writeOut(bytes, count);
  memcpy(&buffer_[used_], bytes, count);
  used_ += count;
  return 0;
}

ErrorCode QMGrowingFileWriter::Finish() {
  ErrorCode lost = writeBuffer();
  const uint64_t end = start_ + written_;
  // The reserve is forgotten here, so the destructor does not cut again after an explicit Finish.
  ErrorCode cut = std::exchange(reservedEnd_, end) > end ? file_.SetLength(end) : 0;
  return lost ? lost : cut;
}

ErrorCode QMGrowingFileWriter::start() {
  if (bufferSize_)
    if (auto e = guarded([&] { buffer_ = std::make_unique_for_overwrite<uint8_t[]>(bufferSize_); })) return e;
  if (auto e = file_.SeekToEnd(start_)) return e;
  started_ = true;
  reservedEnd_ = start_;
  return growth_.first ? reserve(start_ + std::min(growth_.first, INT64_MAX - start_)) : 0;
}

ErrorCode QMGrowingFileWriter::reserve(uint64_t end) {
  if (auto e = file_.SetLength(end)) return e;
  reservedEnd_ = end;
  // Brings the position back behind the data, wherever SetLength left it.
  return file_.Seek(int64_t(start_ + written_));
}

ErrorCode QMGrowingFileWriter::writeOut(const void* bytes, size_t count) {
  uint64_t end = reservedEnd_;
  // From an empty file with step 4096, a write of 10000 adds 4096 and 6144, so one SetLength to
  // 10240 is enough; the next step is 9216.
  while (growth_.step && start_ + written_ + count > end) {
    end += growth_.step;
    if (growth_.growing) growth_.step = std::min(growth_.step / 2 * 3, growth_.cap);
  }
  if (end > reservedEnd_)
    if (auto e = reserve(end)) return e;
  if (auto e = file_.Write(bytes, count)) return e;
  written_ += count;
  return 0;
}

// What cannot be written is not tried again.
ErrorCode QMGrowingFileWriter::writeBuffer() {
  return used_ ? writeOut(buffer_.get(), std::exchange(used_, 0)) : 0;
}

}  // namespace vr
