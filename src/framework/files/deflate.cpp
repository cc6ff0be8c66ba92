/*
 * Runs zlib between a source and a sink, and builds on that a copier from file to file. One loop,
 * pump, serves both directions; deflateAll and inflateAll differ in the zlib state they set up and
 * the step they pass. QMDeflateCopier supplies the source through readChunk, which takes its limit
 * from the progress counter, so begin on that counter must come before the first read. Derived
 * copiers can replace where the bytes come from and when the work is cancelled.
 */
#include "framework/files/deflate.h"

#include <zlib.h>

#include "framework/base/error.h"

namespace vr {
namespace {

constexpr int kLevel = 3;
constexpr size_t kDeflateChunk = QMDeflateCopier::kChunk;

// Feeds a stream chunk by chunk until it ends. `step` deflates or inflates once, and is told whether the
// input is at its end. A stream that is cut short lets it fail.
ErrorCode pump(z_stream& stream, const ByteSource& read, const ByteSink& write,
               int (*step)(z_stream&, bool)) {
  auto input = std::make_unique_for_overwrite<uint8_t[]>(kDeflateChunk);
  auto output = std::make_unique_for_overwrite<uint8_t[]>(kDeflateChunk);
  bool inputEnded = false;
  for (int status = Z_OK; status != Z_STREAM_END;) {
    // Input is fetched when zlib has used up the last chunk. A read of 0 bytes marks the end, and
    // the source is not asked again.
    if (!stream.avail_in && !inputEnded) {
      size_t got;
      if (auto e = read(input.get(), kDeflateChunk, got)) return e;
      stream.next_in = input.get();
      stream.avail_in = uInt(got);
      inputEnded = !got;
    }
    // The zeroed stream has no room at first, so this also sets up the buffer on the first pass.
    if (!stream.avail_out) {
      stream.next_out = output.get();
      stream.avail_out = kDeflateChunk;
    }
    status = step(stream, inputEnded);
    // When the input has ended before the stream has, inflate can make no progress and answers
    // Z_BUF_ERROR, which ends the loop here.
    if (status != Z_OK && status != Z_STREAM_END) return damagedCompressedData();
    // The sink gets full chunks, except for the last piece, which holds what is left at the end of
    // the stream.
    if (!stream.avail_out || status == Z_STREAM_END)
      if (auto e = write(output.get(), kDeflateChunk - stream.avail_out)) return e;
  }
  return 0;
}

using StreamEnd = std::unique_ptr<z_stream, int (*)(z_stream*)>;

}  // namespace

ErrorCode deflateAll(const ByteSource& read, const ByteSink& write) {
  z_stream stream{};
  if (deflateInit(&stream, kLevel) != Z_OK) return QMSetError(error::memoryFull);
  // Made only after the initialisation has succeeded; it frees zlib's state on every way out,
  // including a failing source or sink.
  StreamEnd end(&stream, deflateEnd);
  auto step = [](z_stream& s, bool last) {
    // Z_FINISH may take several calls: deflate answers Z_OK while output is still pending, and
    // pump goes on with fresh room until Z_STREAM_END.
    return deflate(&s, last ? Z_FINISH : Z_NO_FLUSH);
  };
  return guarded([&] { return pump(stream, read, write, step); });
}

ErrorCode inflateAll(const ByteSource& read, const ByteSink& write) {
  z_stream stream{};
  if (inflateInit(&stream) != Z_OK) return QMSetError(error::memoryFull);
  StreamEnd end(&stream, inflateEnd);
  auto step = [](z_stream& s, bool) {
    return inflate(&s, Z_NO_FLUSH);
  };
  return guarded([&] { return pump(stream, read, write, step); });
}

ErrorCode QMDeflateCopier::Compress(QMFileBase* source, uint64_t offset, uint64_t length, QMFileBase& target,
                                    uint64_t& compressedLength, int32_t readArgument) {
  compressedLength = 0;
  if (auto e = begin(source, offset)) return e;
  // Without a source the length argument is ignored, and a derived copier tells the length by
  // GetSourceLength.
  progress_.begin(source ? length : GetSourceLength());
  return deflateAll(
      [&](void* to, size_t room, size_t& got) { return readChunk(to, room, got, readArgument); },
      [&](const void* bytes, size_t count) {
        // Raised before the write, so the length is to be relied on only when the result is 0.
        compressedLength += count;
        return target.Write(bytes, count);
      });
}

ErrorCode QMDeflateCopier::Decompress(QMFileBase* source, uint64_t offset, uint64_t compressedLength,
                                      QMFileBase& target, uint64_t dataLength, bool growAhead,
                                      uint64_t firstReservation) {
  constexpr int32_t kReadArgument = 1;  // By it a derived copier knows that compressed data are read.
  expanded_ = 0;
  if (auto e = target.SeekToEnd()) return e;
  if (auto e = begin(source, offset)) return e;
  progress_.begin(compressedLength);
  auto cancelled = [&] {
    return IsCancelled() ? QMSetError(error::userCancelled) : 0;
  };
  auto read = [&](void* to, size_t room, size_t& got) {
    if (auto e = cancelled()) return e;
    return readChunk(to, room, got, kReadArgument);
  };
  ExpandedOutput output(target, dataLength, growAhead, firstReservation);
  ErrorCode e = output.take([&](const ByteSink& write) {
    return inflateAll(read, [&](const void* bytes, size_t count) {  // one chunk of input may give a thousand
      if (auto e = cancelled()) return e;
      return write(bytes, count);
    });
  });
  // Also set after a failure, so that the caller can tell how much was appended to the target.
  expanded_ = output.length();
  return e;
}

ErrorCode QMDeflateCopier::begin(QMFileBase* source, uint64_t offset) {
  source_ = source;
  return source ? source->Seek(int64_t(offset)) : 0;
}

ErrorCode QMDeflateCopier::readChunk(void* to, size_t room, size_t& got, int32_t readArgument) {
  // With a total of 100000, successive calls ask for 64512, then 35488, then 0 bytes; the 0 is
  // what tells pump that the input has ended.
  got = size_t(std::min<uint64_t>(room, GetTotal() - GetDone()));
  if (!got) return 0;
  if (ReadSource(to, got, readArgument) != got) return QMSetError(error::memoryFull);
  progress_.advance(got);
  return 0;
}

uint64_t QMDeflateCopier::GetSourceLength() {
  uint64_t length;
  // A length that cannot be had counts as 0, so the job then takes no input.
  return source_ && !source_->GetLength(length) ? length : 0;
}

size_t QMDeflateCopier::ReadSource(void* to, size_t count, int32_t) {
  // All or nothing: after a failed ReadAll the answer is 0, even if some bytes have arrived.
  return source_ && !source_->ReadAll(to, count) ? count : 0;
}

}  // namespace vr
