/*
 * Appended bytes gather in `last_`, and each full block moves to the file that is shared with
 * other totals. Since others may append in between, the offset of each block is kept in `blocks_`.
 * Reads find the block by division and take it from the file's buffer or from `last_`. A view that
 * is handed out points into one of these strings.
 */
#include "engine/totals/spill/spill_bytes.h"

#include "framework/files/file.h"

namespace vr {

// ---- The file

SpillFile::~SpillFile() {
  // The last user of a file destroys it, unless the document is closing.
  if (store_) files_->Release(*store_, !files_->IsDocumentClosing());
}

ErrorCode SpillFile::Append(std::string_view bytes, uint64_t& offset) {
  uint64_t end;  // not needed: the store appends by itself
  // Taken by the first append, so `Read` needs an earlier `Append`.
  if (!store_ && files_) store_ = files_->Acquire(StoreKind::Totals, end);
  if (!store_) return QMSetError(error::temporaryTotalsInitFailed);
  return store_->append(std::as_bytes(std::span(bytes)), offset);
}

ErrorCode SpillFile::Read(uint64_t offset, std::string& bytes) const {
  return store_->readAt(offset, std::as_writable_bytes(std::span(bytes)));
}

// ---- The bytes

ErrorCode SpillBytes::Append(std::string_view bytes) {
  // Offsets have 32 bits, so the total length must fit in them.
  if (bytes.size() > UINT32_MAX - GetLength()) return QMSetError(error::notSupported);
  last_ += bytes;
  size_t written = 0;
  ErrorCode failure;
  // With 10000 bytes waiting, 30000 more make 40000: two blocks go out and 7232 bytes stay. After
  // a failure the blocks not written stay in `last_`.
  for (; !failure && last_.size() - written >= kBlockSize; written += kBlockSize) {
    uint64_t offset;
    failure = file_.Append(std::string_view(last_).substr(written, kBlockSize), offset);
    if (!failure) blocks_.push_back(offset);
  }
  last_.erase(0, written);
  return failure;
}

ErrorCode SpillBytes::readBlock(uint32_t index, std::string_view& bytes) {
  if (index < blocks_.size() && index != bufferedBlock_) {
    // Unset before reading, so that a failed read can't leave a half-filled buffer that passes for
    // the block.
    bufferedBlock_ = ~0u;
    buffer_.resize(kBlockSize);
    if (auto e = file_.Read(blocks_[index], buffer_)) return e;
    bufferedBlock_ = index;
  }
  bytes = index < blocks_.size() ? buffer_ : last_;
  return 0;
}

ErrorCode SpillBytes::Read(uint32_t offset, uint32_t length, std::string_view& bytes) {
  if (offset > GetLength() || length > GetLength() - offset) return QMSetError(error::endOfFile);
  uint32_t block = offset / kBlockSize;
  std::string_view piece;
  if (auto e = readBlock(block, piece)) return e;
  bytes = piece.substr(offset % kBlockSize, length);
  if (bytes.size() == length) return 0;
  // The first piece is copied before the next block overwrites the buffer. Ten bytes from offset
  // 16380 are 4 of block 0 and 6 of block 1.
  for (joined_ = bytes; joined_.size() < length; joined_ += piece.substr(0, length - joined_.size()))
    if (auto e = readBlock(++block, piece)) return e;
  bytes = joined_;
  return 0;
}

void SpillBytes::FreeBuffer() {
  bufferedBlock_ = ~0u;
  buffer_ = {};
  joined_ = {};
}

// ---- Saved data

ErrorCode SpillBytes::WriteTo(QMFileBase& file) {
  for (uint32_t block = 0; block <= blocks_.size(); ++block) {  // The last one is that which is not full yet.
    std::string_view bytes;
    if (auto e = readBlock(block, bytes)) return e;
    if (auto e = file.Write(bytes.data(), bytes.size())) return e;
  }
  return 0;
}

ErrorCode SpillBytes::ReadFrom(QMFileBase& file, uint32_t length) {
  std::string bytes;
  for (; length; length -= uint32_t(bytes.size())) {
    bytes.resize(std::min(length, kBlockSize));
    if (auto e = file.ReadAll(bytes.data(), bytes.size())) return e;
    if (auto e = Append(bytes)) return e;
  }
  Trim();
  return 0;
}

}  // namespace vr
