/*
 * Serves small reads and writes from one block in memory, which stands at base_ in the file below;
 * the caller's position is base_ + offset_. Read fills the block through readFile, Write changes
 * it in memory and widens the changed range, and Flush puts that range into the file. When the
 * position leaves the block, restart flushes before it moves base_, because the changed range is
 * counted from the old base_.
 */
#include "framework/files/file_buffer.h"

#include "framework/base/error.h"

namespace vr {

QMFileBuffer::QMFileBuffer(QMFileBase& file, size_t size)
    : file_(&file), buffer_(std::make_unique_for_overwrite<uint8_t[]>(size)), size_(size) {
  if (file.GetPosition(base_)) base_ = 0;  // a closed file refuses everything else too
}

QMFileBuffer::~QMFileBuffer() {
  Abort();
}

ErrorCode QMFileBuffer::Attach(QMFileBase* file) {
  ErrorCode lost = Flush();
  forget();
  file_ = file;
  if (!file) {
    size_ = 0;
    buffer_ = nullptr;
    return lost;
  }
  // Size 0 counts as not set, so a buffer that worked without a block gets the usual one here.
  if (!size_)
    if (auto e = SetBufferSize(kUsualSize)) return e;
  ErrorCode e = file->GetPosition(base_);
  return lost ? lost : e;
}

ErrorCode QMFileBuffer::SetBufferSize(size_t size) {
  if (auto e = Flush()) return e;
  // The position moves into base_ before the block goes. size_ stays 0 until the new block exists,
  // so a failed allocation leaves a buffer that works without one.
  base_ = position();
  offset_ = valid_ = size_ = 0;
  return guarded([&] {
    buffer_ = nullptr;
    if (size) buffer_ = std::make_unique_for_overwrite<uint8_t[]>(size);
    size_ = size;
  });
}

ErrorCode QMFileBuffer::Flush() {
  if (!changedTo_) return 0;
  if (auto e = file_->Seek(int64_t(base_ + changedFrom_))) return e;
  if (auto e = file_->Write(&buffer_[changedFrom_], changedTo_ - changedFrom_)) return e;
  // Reached only when the write succeeded; a failed flush keeps the range and can be repeated.
  changedFrom_ = changedTo_ = 0;
  return 0;
}

void QMFileBuffer::forget() {
  offset_ = valid_ = changedFrom_ = changedTo_ = 0;
  base_ = 0;
}

// Writes what is new and empties the buffer, which then begins at the position.
ErrorCode QMFileBuffer::restart(uint64_t position) {
  if (!file_) return QMSetError(error::invalidFileHandle);
  if (auto e = Flush()) return e;
  base_ = position;
  offset_ = valid_ = 0;
  return 0;
}

// From the buffer's beginning. There is nothing to read behind the end, and that is no error.
ErrorCode QMFileBuffer::readFile(void* to, size_t count, size_t& got) {
  got = 0;
  uint64_t length;
  if (auto e = file_->GetLength(length)) return e;
  if (base_ >= length) return 0;
  if (auto e = file_->Seek(int64_t(base_))) return e;
  return file_->Read(to, count, got);
}

ErrorCode QMFileBuffer::Read(void* to, size_t count, size_t& got) {
  for (got = 0; got < count;) {
    uint8_t* next = static_cast<uint8_t*>(to) + got;
    size_t left = count - got;
    if (offset_ < valid_) {
      size_t held = std::min(left, valid_ - offset_);
      memcpy(next, &buffer_[offset_], held);
      offset_ += held;
      got += held;
      continue;
    }
    if (auto e = restart(position())) return e;
    // With an empty block of 64512, a read of 150000 takes 129024 bytes straight from the file,
    // then fills the block for the remaining 20976.
    if (left < size_) {
      if (auto e = readFile(buffer_.get(), size_, valid_)) return e;
      if (!valid_) return 0;
      continue;
    }
    size_t straight;  // whole blocks need no buffer
    ErrorCode e = readFile(next, size_ ? left - left % size_ : left, straight);
    base_ += straight;
    got += straight;
    if (e || !straight) return e;
  }
  return 0;
}

ErrorCode QMFileBuffer::Write(const void* from, size_t count) {
  if (count > size_ - offset_) {
    if (auto e = restart(position())) return e;
    if (count > size_) {
      if (auto e = file_->Seek(int64_t(base_))) return e;
      if (auto e = file_->Write(from, count)) return e;
      base_ += count;
      return 0;
    }
  }
  if (!count) return 0;
  memcpy(&buffer_[offset_], from, count);
  // Changes at 40 to 50 and then at 10 to 20 give the range 10 to 50. The bytes between are valid,
  // since offset_ never passes valid_, so writing them again does no harm.
  changedFrom_ = changedTo_ ? std::min(changedFrom_, offset_) : offset_;
  offset_ += count;
  changedTo_ = std::max(changedTo_, offset_);
  valid_ = std::max(valid_, offset_);
  return 0;
}

ErrorCode QMFileBuffer::Close() {
  if (auto e = Flush()) return e;
  forget();
  return 0;
}

void QMFileBuffer::Abort() {
  static_cast<void>(Flush());
  forget();
}

ErrorCode QMFileBuffer::Seek(int64_t offset, int origin, uint64_t& position) {
  uint64_t from = 0;
  if (origin == CFile::current) from = this->position();
  if (origin == CFile::end)
    if (auto e = GetLength(from)) return e;
  int64_t target;
  if (__builtin_add_overflow(int64_t(from), offset, &target) || target < 0)
    return QMSetError(error::invalidSeek);
  position = uint64_t(target);
  // With base_ 1000 and valid_ 500, positions 1000 to 1500 stay in the block without a flush; at
  // 1500 the next write appends.
  if (position < base_ || position > base_ + valid_) return restart(position);
  offset_ = size_t(position - base_);
  return 0;
}

ErrorCode QMFileBuffer::GetPosition(uint64_t& position) {
  position = this->position();
  return 0;
}

ErrorCode QMFileBuffer::GetLength(uint64_t& length) {
  if (!file_) return QMSetError(error::invalidFileHandle);
  if (auto e = file_->GetLength(length)) return e;
  // A file of 100 bytes with a block at 90, changed up to 30, answers 120.
  if (changedTo_) length = std::max(length, base_ + changedTo_);
  return 0;
}

ErrorCode QMFileBuffer::SetLength(uint64_t) {
  return QMSetError(error::notImplemented);
}

ErrorCode QMFileBuffer::CopyTo(QMFileBase& target, uint64_t count) {
  uint64_t copied;
  return QMCopyFileRange(*this, position(), count, target, copied);
}

void QMFileBuffer::Lock() {
  // Attach must not come between Lock and Unlock, or Unlock reaches another mutex.
  file_ ? file_->Lock() : QMFileBase::Lock();
}
void QMFileBuffer::Unlock() {
  file_ ? file_->Unlock() : QMFileBase::Unlock();
}

}  // namespace vr
