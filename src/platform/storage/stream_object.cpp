/*
 * Builds positioned reading, writing, seeking and copying on three primitives, size, readAt and
 * writeAt, and supplies these for a stream inside a storage. PositionedStream holds just the
 * position and moves it by the amount that a primitive reports, even beside a failing status.
 * StreamObject holds no bytes itself: it asks parent_ for the content under id_ within inTurn on
 * each access. Clones therefore work on the same bytes, each with a position of its own.
 */
#include "platform/storage/stream_object.h"

#include "platform/storage/storage_object.h"

namespace vr {

HRESULT PositionedStream::Read(void* to, uint32_t size, uint32_t* got) {
  Amount read = readAt(position_, to, size);
  position_ += read.value;
  if (got) *got = uint32_t(read.value);
  return read.status;
}

HRESULT PositionedStream::Write(const void* from, uint32_t size, uint32_t* done) {
  Amount written = writeAt(position_, from, size);
  position_ += written.value;
  if (done) *done = uint32_t(written.value);
  return written.status;
}

// A target past the end is accepted; a negative or overflowing one is refused and leaves the
// position as it was. With 100 bytes, a move of -30 from the end gives 70.
HRESULT PositionedStream::Seek(int64_t move, int origin, uint64_t* position) {
  Amount end = size();
  if (failed(end.status)) return end.status;
  uint64_t from = 0;
  switch (origin) {
    case STREAM_SEEK_SET: break;
    case STREAM_SEEK_CUR: from = position_; break;
    case STREAM_SEEK_END: from = end.value; break;
    default: return STG_E_INVALIDFUNCTION;
  }
  int64_t target;
  if (__builtin_add_overflow(int64_t(from), move, &target) || target < 0) return STG_E_INVALIDFUNCTION;
  position_ = uint64_t(target);
  if (position) *position = position_;
  return S_OK;
}

HRESULT PositionedStream::CopyTo(IStream& to, uint64_t count, uint64_t* read, uint64_t* written) {
  uint64_t ignored;
  uint64_t& in = read ? *read : ignored;
  uint64_t& out = written ? *written : ignored;
  in = out = 0;
  Amount end = size();
  if (failed(end.status)) return end.status;
  // The target may be this stream's clone, which makes the stream grow while it is read.
  count = std::min(count, end.value - std::min(end.value, position_));
  char buffer[0x8000];
  // With 100 bytes and the position at 30, a count of 1000 has become 70 here; a position past the
  // end leaves 0.
  while (in < count) {
    uint32_t got = 0, done = 0;
    HRESULT status = Read(buffer, uint32_t(std::min<uint64_t>(sizeof buffer, count - in)), &got);
    if (failed(status) || !got) return status;
    in += got;
    status = to.Write(buffer, got, &done);
    out += done;
    if (failed(status)) return status;
    // This stream has already moved past all that it read, so after a short write the two counts
    // differ.
    if (done < got) return STG_E_MEDIUMFULL;
  }
  return S_OK;
}

StreamObject::~StreamObject() {
  std::lock_guard turn(volume_->turn);
  leave();
}

PositionedStream::Amount StreamObject::size() {
  uint64_t size = 0;
  HRESULT status = inTurn([&] {
    size = parent_->content(id_).size();
    return S_OK;
  });
  return {status, size};
}

PositionedStream::Amount StreamObject::readAt(uint64_t at, void* to, size_t size) {
  HRESULT status = inTurn([&] {
    const Content& content = parent_->content(id_);
    // The inner minimum keeps the subtraction from wrapping: at 120 in 100 bytes it gives 100 -
    // 100, a successful read of nothing.
    size = size_t(std::min<uint64_t>(size, content.size() - std::min(content.size(), at)));
    content.read(at, to, size);
    return S_OK;
  });
  return {status, failed(status) ? 0 : size};
}

PositionedStream::Amount StreamObject::writeAt(uint64_t at, const void* from, size_t size) {
  // Kept outside the lambda, so that the bytes already written are reported beside a failing
  // status too.
  size_t done = 0;
  HRESULT status = inTurn([&] {
    if (!wantsToWrite()) return STG_E_ACCESSDENIED;
    parent_->changeContent(id_)->write(at, from, size, done);
    return S_OK;
  });
  return {status, done};
}

HRESULT StreamObject::SetSize(uint64_t size) {
  return inTurn([&] {
    if (!wantsToWrite()) return STG_E_ACCESSDENIED;
    parent_->changeContent(id_)->resize(size);
    return S_OK;
  });
}

HRESULT StreamObject::Stat(StorageStat& stat) {
  return inTurn([&] {
    stat = parent_->statOf(id_);
    stat.mode = mode_;
    return S_OK;
  });
}

HRESULT StreamObject::Clone(ComPtr<IStream>& out) {
  ComPtr<IStream> self(this);  // out may hold the last reference to this stream
  // Emptied before the turn begins: the stream let go here may be destroyed, and its destructor
  // locks the volume's turn itself.
  out = nullptr;
  StreamObject* clone = nullptr;
  HRESULT status = inTurn([&] {
    clone = new StreamObject(*parent_, id_, mode_);
    clone->position_ = position_;
    return S_OK;
  });
  out = ComPtr<IStream>(clone);
  return status;
}

// Only the pointer is replaced, so both owners share the bytes until changeContent is next asked
// for a content that is shared with nobody.
bool StreamObject::adopt(const Volume& volume, const std::shared_ptr<Content>& content) {
  return &volume == volume_.get() && succeeded(inTurn([&] {
    parent_->changeContent(id_) = content;
    return S_OK;
  }));
}

}  // namespace vr
