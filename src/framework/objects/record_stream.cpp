/*
 * Stores and loads a tree of tagged records through one buffer, which serves either writing or
 * reading at a time. BeginRecord puts a header with a blank length, the fields follow, and
 * EndRecord fills the length in, be it in the buffer or already in the file. For reading,
 * ReadRecordHeader or FindRecord enters a record, fields are taken up to its end, and
 * EndReadRecord leaves it. Both directions share the position and the XOR mask to which open
 * records add, so records must be closed innermost first. Access beyond the bytes at hand goes
 * through makeRoom or fetchField, which switch the buffer's use.
 */
#include "framework/objects/record_stream.h"

#include "framework/base/utf8.h"
#include "platform/base/text.h"

namespace vr {
namespace {

// next_ may stand at the end of a full buffer, and takeHeader may load eight bytes from two behind
// it: 2 + 8 = 10.
constexpr size_t kBufferSize = 64512;
// Behind the buffer is room for one, so that none is read past the end.
constexpr ptrdiff_t kLongestHeader = 10;

// The header word.
constexpr int kLengthCodeShift = 14;
constexpr uint16_t kHasVersion = 0x2000, kCountedTexts = 0x1000, kMasked = 0x800, kTagFollows = 0x400,
                   kShortTag = 0x3FF;
// Indexed by the top two bits of the header word. Code 3 means 4 bytes, the reverse of
// min(lengthSize, 3) in BeginRecord.
constexpr uint8_t kLengthSizes[] = {0, 1, 2, 4};

constexpr uint64_t kEveryByte = 0x0101010101010101;  // times a byte: that byte eight times

constexpr char32_t kSymbolPage = 0xF000;

using SixteenBytes = int8_t __attribute__((vector_size(16)));
using EightBytes = int8_t __attribute__((vector_size(8)));
using FourBytes = int8_t __attribute__((vector_size(4)));
using OneByte = int8_t __attribute__((vector_size(1)));
using TwoNumbers = int64_t __attribute__((vector_size(16)));

// Calls visit(piece, offset) until all bytes have been in a piece. The last one overlaps the one before it,
// so that few bytes are visited alone.
template <class F>
[[gnu::always_inline]] inline void forEachPiece(const void* bytes, size_t count, F&& visit) {
  auto visitAll = [&]<class Piece>(Piece piece) {
    auto visitAt = [&](size_t at) {
      memcpy(&piece, static_cast<const char*>(bytes) + at, sizeof piece);
      visit(piece, at);
    };
    // With 20 bytes in pieces of 16, last is 4: the pieces start at 0 and 4, and bytes 4 to 15 are
    // seen twice. With 16 bytes, last is 0, the loop does not run, and one piece is seen.
    const size_t last = count - sizeof piece;
    for (size_t at = 0; at < last; at += sizeof piece) visitAt(at);
    visitAt(last);
  };
  if (count >= sizeof(SixteenBytes))
    visitAll(SixteenBytes());
  else if (count >= sizeof(EightBytes))
    visitAll(EightBytes());
  else if (count >= sizeof(FourBytes))
    visitAll(FourBytes());
  else if (count)
    visitAll(OneByte());
}

// Copies bytes with the mask on them, and shows them to `watch` as they are written.
template <class F>
[[gnu::always_inline]] inline void copyMasked(void* to, const void* from, size_t count, uint8_t mask,
                                              F&& watch) {
  // Source and target must be different memory. Overlapping pieces read some source bytes twice,
  // and in place these would get the mask twice, which takes it off again.
  const SixteenBytes pattern = SixteenBytes{} + int8_t(mask);
  forEachPiece(from, count, [&]<class Piece>(Piece piece, size_t at) {
    Piece masked;
    memcpy(&masked, &pattern, sizeof masked);
    masked ^= piece;
    watch(masked);
    memcpy(static_cast<char*>(to) + at, &masked, sizeof masked);
  });
}

void copyMasked(void* to, const void* from, size_t count, uint8_t mask) {
  copyMasked(to, from, count, mask, [](auto) {});
}

// Most texts need neither cutting nor repair: they are ASCII without a 0.
class PlainCheck {
 public:
  template <class Piece>
  void add(Piece piece) {
    // The bytes are signed, so those from 0x80 on are negative and fail like 0 does. A byte that
    // passes becomes -1, with all bits set.
    const Piece plain = piece > 0;
    // A piece shorter than 16 bytes fills only the front. The rest stays all ones, so that it
    // changes nothing in the AND.
    SixteenBytes widened = kAll;
    memcpy(&widened, &plain, sizeof plain);
    plain_ &= widened;
  }
  bool isPlain() const {
    const auto halves = std::bit_cast<TwoNumbers>(plain_);
    return (halves[0] & halves[1]) == -1;
  }

 private:
  static constexpr SixteenBytes kAll = SixteenBytes{} - 1;
  SixteenBytes plain_ = kAll;
};

bool isPlain(std::string_view text) {
  // An empty text has no pieces and counts as plain.
  PlainCheck check;
  forEachPiece(text.data(), text.size(), [&](auto piece, size_t) { check.add(piece); });
  return check.isPlain();
}

// A character that the end cuts off is left out.
std::string repaired(std::string_view text) {
  // UTF-8 never has fewer bytes than the same text has UTF-16 units, so this is room enough.
  std::u16string units(text.size(), 0);
  const char* from = text.data();
  char16_t* to = units.data();
  Utf8ToUtf16(from, from + text.size(), to, to + units.size());
  return fromUtf16({units.data(), to});
}

}  // namespace

// ---- The file and the buffer

QMTSLVStream::QMTSLVStream(QMFileBase* file, uint16_t defaultVersion, uint16_t saveFormat)
    : DefaultVersion(defaultVersion),
      SaveFormat(saveFormat),
      buffer_(std::make_unique_for_overwrite<uint8_t[]>(kBufferSize + kLongestHeader)) {
  emptyBuffer(0);
  static_cast<void>(AttachFile(file));  // a file that does not tell its position refuses everything else too
}

QMTSLVStream::~QMTSLVStream() {
  // Runs before own_ is destroyed, so an owned file still takes the bytes. A file that is not
  // owned must outlive the stream or be detached first.
  static_cast<void>(writeOut());
}

ErrorCode QMTSLVStream::AttachFile(QMFileBase* file) {
  // Must come before own_ and file_ change, because the waiting bytes belong to the old file. If
  // this fails, they are dropped below, and its error is returned in preference to that of the new
  // file.
  ErrorCode lost = Flush();
  if (file != own_.get()) own_ = nullptr;
  file_ = file;
  uint64_t start = 0;
  ErrorCode e = file ? file->GetPosition(start) : 0;
  forgetRecords();
  emptyBuffer(start);
  fileLength_ = 0;
  return lost ? lost : e;
}

ErrorCode QMTSLVStream::TakeFile(std::unique_ptr<QMFileBase> file) {
  ErrorCode e = AttachFile(file.get());
  // Only after AttachFile, which still writes to the file owned before. The stream owns the new
  // file even when an error is returned.
  own_ = std::move(file);
  return e;
}

ErrorCode QMTSLVStream::Flush() {
  if (!file_) return 0;
  if (auto e = writeOut()) return e;
  // Also drops bytes that were read ahead. Because of these the file may stand further on than the
  // stream, hence the Seek.
  emptyBuffer(GetPosition());
  return file_->Seek(int64_t(base_));
}

ErrorCode QMTSLVStream::Rewind() {
  if (auto e = writeOut()) return e;
  forgetRecords();
  emptyBuffer(0);
  fileLength_ = 0;
  return Flush();
}

void QMTSLVStream::forgetRecords() {
  // The outermost frame keeps the setting from when that record began, the same value to which
  // EndRecord would have returned in the end.
  if (!writing_.empty()) PrefixStrings = writing_.front().prefixStrings;
  writing_.clear();
  reading_.clear();
  mask_ = 0;
}

void QMTSLVStream::emptyBuffer(uint64_t position) {
  base_ = position;
  // With the ends at the beginning, the next put or take finds neither room nor bytes and must go
  // through makeRoom or fetchField. writeEnd_ at the beginning is also what isWriting takes for
  // "not writing".
  next_ = writeEnd_ = filled_ = readEnd_ = buffer_.get();
}

// Ends writing, if the buffer is used for that.
ErrorCode QMTSLVStream::writeOut() {
  if (!isWriting()) return 0;
  // The file may stand elsewhere, for example after patchLength wrote a length further back. On an
  // error the buffer keeps its bytes.
  if (auto e = file_->Seek(int64_t(base_))) return e;
  if (auto e = file_->Write(buffer_.get(), size_t(next_ - buffer_.get()))) return e;
  emptyBuffer(GetPosition());
  return 0;
}

// Afterwards the whole buffer is free for writing.
ErrorCode QMTSLVStream::makeRoom() {
  if (!file_) return QMSetError(error::invalidFileHandle);
  if (auto e = writeOut()) return e;
  // After reading, this gives up what was read ahead, and writing goes on at the stream's
  // position, not at the file's.
  emptyBuffer(GetPosition());
  writeEnd_ = next_ + kBufferSize;
  return 0;
}

// Reads on until so many bytes lie ready, or the file ends.
ErrorCode QMTSLVStream::fill(size_t wanted) {
  if (filled_ - next_ >= ptrdiff_t(wanted)) return 0;
  if (!file_) return QMSetError(error::invalidFileHandle);
  if (auto e = writeOut()) return e;
  // Asked again at each refill, as the file may have grown. It follows writeOut, so that the bytes
  // just written count.
  if (auto e = file_->GetLength(fileLength_)) return e;
  const uint8_t* unread = next_;
  const size_t kept = size_t(filled_ - next_);
  emptyBuffer(GetPosition());
  // Unread bytes move to the front and reading goes on behind them. With 6 bytes left at position
  // 1000, base_ becomes 1000 and the file is read from 1006. The places can overlap, hence
  // memmove. If the file ends early, the answer is still 0, so callers must compare filled_ or
  // readEnd_ themselves.
  memmove(next_, unread, kept);
  filled_ += kept;
  if (const uint64_t from = base_ + kept; from < fileLength_) {
    size_t count = size_t(std::min<uint64_t>(kBufferSize - kept, fileLength_ - from));
    if (auto e = file_->Seek(int64_t(from))) return e;
    if (auto e = file_->ReadAll(filled_, count)) return e;
    filled_ += count;
  }
  boundReading();
  return 0;
}

ErrorCode QMTSLVStream::checkFileReaches(uint64_t position) {
  // The length last asked for is enough while it covers the position. Otherwise waiting bytes are
  // written first, since they may lengthen the file.
  if (position <= fileLength_) return 0;
  if (!file_) return QMSetError(error::invalidFileHandle);
  if (auto e = writeOut()) return e;
  if (auto e = file_->GetLength(fileLength_)) return e;
  return position <= fileLength_ ? 0 : QMSetError(error::endOfFile);
}

ErrorCode QMTSLVStream::moveTo(uint64_t position) {
  if (auto e = writeOut()) return e;
  // Bytes before next_ are still there, so going back a little costs no reading. readEnd_ stays
  // right, as it depends on base_ and not on next_; it may then lie before next_, which the
  // readers' comparisons allow for.
  if (position >= base_ && position - base_ <= uint64_t(filled_ - buffer_.get())) {
    next_ = &buffer_[position - base_];
    return 0;
  }
  if (auto e = checkFileReaches(position)) return e;
  emptyBuffer(position);
  return 0;
}

// ---- Writing records

ErrorCode QMTSLVStream::BeginRecord(uint16_t tag, uint16_t version, int lengthSize) {
  if (lengthSize < 0 || lengthSize == 3 || lengthSize > 4) return QMSetError(error::notSupported);
  if (lengthSize && !AllowShortLengths) lengthSize = 4;
  const bool hasVersion = ForceVersion || version != DefaultVersion, tagFollows = tag > kShortTag;
  // Room for the longest header is made at once, so a header is never split between file and
  // buffer. patchLength relies on that.
  if (writeEnd_ - next_ < kLongestHeader)
    if (auto e = makeRoom()) return e;
  const uint64_t header = GetPosition();
  // Tag 5 with the default version, a length of 4 bytes and no options gives 0xC005. Tag 0x500
  // gives 0xC400, followed by 0x0500.
  putUnchecked(uint16_t(std::min(lengthSize, 3) << kLengthCodeShift | (hasVersion ? kHasVersion : 0) |
                        (PrefixStrings ? kCountedTexts : 0) | (MaskRecords ? kMasked : 0) |
                        (tagFollows ? kTagFollows : tag)));
  if (tagFollows) putUnchecked(tag);
  if (hasVersion) putUnchecked(version);
  // Clears four bytes whatever the length size, which the room made above allows. Those not used
  // for the length are overwritten by the value.
  memset(next_, 0, sizeof(uint32_t));  // the length is known at the end
  next_ += lengthSize;
  const uint8_t mask = MaskRecords ? uint8_t(tag) : 0;
  // Until the value has its end, that holds the header's place.
  writing_.push(GetPosition(), header, uint8_t(lengthSize), mask, PrefixStrings);
  // Only now, because the header itself is masked by the records around it alone. XOR adds the
  // mask and takes it off again: 0x23 within 0x41 gives 0x62, and another 0x23 leaves 0x41.
  mask_ ^= mask * kEveryByte;
  return 0;
}

// Gives a record four bytes for its length, and moves its value on. A long name of a field can outgrow one
// byte.
static ErrorCode lengthen(QMFileBase& file, uint64_t header, uint64_t start, uint8_t lengthSize,
                          uint32_t length, uint32_t stored) {
  constexpr int kCodeInFirstByte = kLengthCodeShift - 8, kFourBytes = 3;
  uint8_t first;
  // The whole value is read before anything is written, since its new place overlaps the old one.
  // It is moved as stored: the mask is the same for each byte, wherever it stands. Nothing may
  // follow the value in the file, or it would be overwritten.
  std::string value(length, 0);
  if (auto e = file.Seek(int64_t(header))) return e;
  if (auto e = file.ReadAll(&first, 1)) return e;
  // The codes of 1 and 2 bytes are 1 and 2. XOR replaces them in a byte that may be masked.
  first ^= uint8_t((lengthSize ^ kFourBytes) << kCodeInFirstByte);
  if (auto e = file.Seek(int64_t(start))) return e;
  if (auto e = file.ReadAll(value.data(), length)) return e;

  if (auto e = file.Seek(int64_t(header))) return e;
  if (auto e = file.Write(&first, 1)) return e;
  if (auto e = file.Seek(int64_t(start - lengthSize))) return e;
  if (auto e = file.Write(&stored, sizeof stored)) return e;
  return file.Write(value.data(), length);
}

ErrorCode QMTSLVStream::EndRecord() {
  if (writing_.empty()) return QMSetError(error::notSupported);
  // A copy, as the frame is popped before its length is stored. It is gone even when an error is
  // returned.
  const Frame frame = writing_.back();
  writing_.pop();
  mask_ ^= frame.mask * kEveryByte;
  PrefixStrings = frame.prefixStrings;
  const uint64_t length = GetPosition() - frame.start;
  // Without room for its length, a record must be empty.
  if (length >> 8 * (frame.lengthSize ? sizeof(uint32_t) : 0)) return QMSetError(error::notSupported);
  return frame.lengthSize ? patchLength(frame, uint32_t(length)) : 0;
}

// A header is written out whole, so the length lies either in the buffer or in the file. The mask on it is
// that of the records around, to which EndRecord has returned.
ErrorCode QMTSLVStream::patchLength(const Frame& frame, uint32_t length) {
  // A length of 300 does not fit one byte: 300 >> 8 is 1. For a size of 4 the shift leaves 0, so
  // such a record is never widened.
  if (uint64_t(length) >> 8 * frame.lengthSize) {
    // lengthen works on the file alone, so header and value must be there first.
    if (auto e = Flush()) return e;
    if (auto e = lengthen(*file_, frame.end, frame.start, frame.lengthSize, length, converted(length)))
      return e;
    // The value now starts behind four bytes of length. With start 105, size 1 and length 300, the
    // length lies at 104, the value at 108, and the stream goes on at 408. Records around it need
    // no change, as they began earlier and take their lengths from the position.
    emptyBuffer(frame.start - frame.lengthSize + sizeof length + length);
    return 0;
  }
  // Moves the length to the top, so that its bytes come first in big-endian order: 300 in two
  // bytes becomes 0x012C0000, stored as 01 2C before masking.
  const uint32_t stored = converted(length << 8 * (sizeof length - frame.lengthSize));  // in its first bytes
  const uint64_t at = frame.start - frame.lengthSize;
  if (at < base_ || !isWriting()) {
    if (auto e = file_->Seek(int64_t(at))) return e;
    return file_->Write(&stored, frame.lengthSize);
  }
  if (frame.lengthSize == sizeof stored)  // the usual case needs no call
    memcpy(&buffer_[at - base_], &stored, sizeof stored);
  else
    memcpy(&buffer_[at - base_], &stored, frame.lengthSize);
  return 0;
}

// ---- Writing values

ErrorCode QMTSLVStream::WriteCompactPoint(Point point) {
  if (auto e = WriteCompactLong(point.x)) return e;
  return WriteCompactLong(point.y);
}

ErrorCode QMTSLVStream::WriteCompactSize(Size size) {
  return WriteCompactPoint({size.cx, size.cy});
}

ErrorCode QMTSLVStream::WriteCompactRect(const Rect& rect) {
  if (auto e = WriteCompactPoint(rect.topLeft())) return e;
  return WriteCompactPoint({rect.right, rect.bottom});
}

ErrorCode QMTSLVStream::WriteBytes(const void* bytes, size_t count) {
  for (auto* from = static_cast<const uint8_t*>(bytes); count;) {
    // Also true after reading, when writeEnd_ lies at the beginning; makeRoom then switches to
    // writing. Bytes beyond the buffer's size go out in several rounds.
    if (writeEnd_ <= next_)
      if (auto e = makeRoom()) return e;
    const size_t part = std::min(count, size_t(writeEnd_ - next_));
    copyMasked(std::exchange(next_, next_ + part), from, part, mask_);
    from += part;
    count -= part;
  }
  return 0;
}

ErrorCode QMTSLVStream::WriteStringInCharset(std::string_view text, uint8_t charset) {
  if (text.empty() && !PrefixStrings) return WriteByte(0);
  // The second call checks and counts the moved text, which is longer: "A" takes three bytes as
  // U+F041.
  if (charset == kSymbolCharset) return WriteStringInCharset(toSymbolText(text));
  // The cheap test comes first and spares plain texts the others. A 0 inside must go, because
  // readers end the text there.
  if (!isPlain(text) && (text.find('\0') != text.npos || !isValidText(text))) {
    std::string whole = repairText(text);
    std::replace(whole.begin(), whole.end(), '\0', '_');
    return WriteStringInCharset(whole);
  }
  // The count includes the final 0. At UINT32_MAX it would wrap to 0, which means "no text".
  if (text.size() >= UINT32_MAX) return QMSetError(error::notSupported);
  if (PrefixStrings)
    if (auto e = WriteDWord(uint32_t(text.size() + 1))) return e;
  if (auto e = WriteBytes(text.data(), text.size())) return e;
  return WriteByte(0);
}

// ---- Reading records

// Headers are read without regard to the end of the record around them. All that follows the tag fits into
// eight bytes, of which the first are always the next to be read.
[[gnu::always_inline]] inline ErrorCode QMTSLVStream::takeHeader(Header& header) {
  // Near the end of the file fewer bytes may lie ready. What is then decoded from beyond them is
  // refused below, before next_ moves.
  if (filled_ - next_ < kLongestHeader)
    if (auto e = fill(kLongestHeader)) return e;
  uint8_t* at = next_;
  uint64_t bytes = numberAt<uint64_t>(at);
  const uint16_t word = uint16_t(bytes >> 48);
  header.tag = word & kShortTag;
  if (word & kTagFollows) {
    // Loads again from the tag on, so that tag, version and a length of 4 bytes fit into the eight
    // bytes: 2 + 2 + 4.
    at += 2;
    bytes = numberAt<uint64_t>(at);
    header.tag = uint16_t(bytes >> 48);
  }
  at += 2;
  bytes <<= 16;
  header.version = DefaultVersion;
  if (word & kHasVersion) {
    header.version = uint16_t(bytes >> 48);
    at += 2;
    bytes <<= 16;
  }
  header.lengthSize = kLengthSizes[word >> kLengthCodeShift];
  header.length = uint32_t(bytes >> 32 >> (32 - 8 * header.lengthSize));  // One shift by 64 is undefined.
  header.masked = word & kMasked;
  header.countedTexts = word & kCountedTexts;
  at += header.lengthSize;
  if (at > filled_) return QMSetError(error::endOfFile);
  next_ = at;
  header.end = GetPosition() + header.length;
  return header.end <= fileLength_ ? 0 : checkFileReaches(header.end);
}

[[gnu::always_inline]] inline void QMTSLVStream::enter(const Header& header) {
  const uint8_t mask = header.masked ? uint8_t(header.tag) : 0;
  reading_.push(GetPosition(), header.end, header.lengthSize, mask, header.countedTexts);
  // The header was read under the mask of the records around; from here on the value adds its own,
  // as in BeginRecord.
  mask_ ^= mask * kEveryByte;
  boundReading(header.end);
}

inline void QMTSLVStream::boundReading() {
  // Outside of all records the end is 0, which leaves no bytes ready. Each take then reaches
  // checkRecordHolds and gets its error.
  boundReading(reading_.empty() ? 0 : reading_.back().end);
}

inline void QMTSLVStream::boundReading(uint64_t end) {
  // Counts from base_ and stops at 0 if the record ended before the buffer. With base_ 1000, end
  // 1300 and 200 bytes filled, 200 lie ready; with end 900, none.
  readEnd_ = buffer_.get() + std::min(end - std::min(end, base_), uint64_t(filled_ - buffer_.get()));
}

ErrorCode QMTSLVStream::ReadRecordHeader(uint16_t& tag, uint16_t& version, uint32_t& length) {
  Header header{};
  if (auto e = takeHeader(header)) return e;
  enter(header);
  tag = header.tag;
  version = header.version;
  length = header.length;
  return 0;
}

ErrorCode QMTSLVStream::FindRecord(uint16_t tag, uint16_t& version, uint16_t stopTag, uint32_t& length) {
  length = 0;
  const bool bounded = !reading_.empty() && reading_.back().lengthSize == 4;  // shorter ones may have wrapped
  const uint64_t end = bounded ? reading_.back().end : UINT64_MAX;
  while (GetPosition() < end) {
    const uint64_t before = GetPosition();
    Header header{};
    if (auto e = takeHeader(header)) return e;
    if (header.tag == tag) {
      // A record that is too new is entered as well, so the caller can still leave it with
      // EndReadRecord.
      enter(header);
      if (header.version > version) return QMSetError(error::unsupportedVersion);
      version = header.version;
      length = header.length;
      return 0;
    }
    // `before` is still in the buffer, since a refill in takeHeader starts at that very position.
    if (auto e = moveTo(header.tag == stopTag ? before : header.end)) return e;
    if (header.tag == stopTag) break;
  }
  return QMSetError(error::recordNotFound);
}

ErrorCode QMTSLVStream::EndReadRecord() {
  if (reading_.empty()) return QMSetError(error::notSupported);
  const uint64_t end = reading_.back().end;
  mask_ ^= reading_.back().mask * kEveryByte;
  reading_.pop();
  boundReading();
  // Records within it that reach beyond its end are taken for those of a newer version.
  if (GetPosition() == end) return 0;
  return GetPosition() < end ? moveTo(end) : QMSetError(error::unsupportedVersion);
}

uint32_t QMTSLVStream::BytesLeftInRecord() const {
  if (reading_.empty()) return 0;
  const uint64_t end = reading_.back().end;
  // Reading may have gone beyond the end, as headers are not bounded by it; that counts as nothing
  // left.
  return uint32_t(end - std::min(GetPosition(), end));
}

// Passes over records that were read before, if the buffer holds all of them.
std::shared_ptr<const void> QMTSLVStream::skipKnownRecords(const RecentRecords::Reading& reading) {
  if (filled_ <= next_) return nullptr;
  // Compares the bytes as stored, still masked. That is why the mask is part of `reading`: equal
  // bytes under another mask mean something else.
  const auto* known = recent_.Find(reading, {reinterpret_cast<const char*>(next_), size_t(filled_ - next_)});
  if (!known) return nullptr;
  next_ += known->bytes.size();
  return known->made;
}

void QMTSLVStream::rememberRecords(uint64_t start, const RecentRecords::Reading& reading,
                                   std::shared_ptr<const void> made) {
  // A refill may have moved the first bytes out of the buffer. Then nothing is remembered, and the
  // records are merely read again next time.
  if (start < base_ || start >= GetPosition()) return;
  const uint8_t* first = &buffer_[start - base_];
  recent_.Add(reading, {reinterpret_cast<const char*>(first), size_t(next_ - first)}, std::move(made));
}

ErrorCode QMTSLVStream::SkipBytes(uint32_t count) {
  // Heeds the end of the file, not that of the record; skipCounted checks the latter first.
  return moveTo(GetPosition() + count);
}

// ---- Reading values

ErrorCode QMTSLVStream::checkRecordHolds(uint64_t count) {
  if (!count) return 0;
  if (reading_.empty()) return QMSetError(error::readPastEndOfRecord);
  Frame& frame = reading_.back();
  const uint64_t needed = GetPosition() + count;
  if (needed <= frame.end) return 0;
  if (frame.lengthSize == 0 || frame.lengthSize == 4) return QMSetError(error::readPastEndOfRecord);
  const uint64_t wrap = uint64_t(1) << 8 * frame.lengthSize;
  if (auto e = checkFileReaches(needed)) return e;
  // Grows by as many whole wraps as are needed. A value of 300 bytes with a one-byte length stores
  // 44: from 100 it seems to end at 144. Reading up to 148 adds one wrap of 256, and the end
  // becomes 400, where it really is.
  frame.end += (needed - frame.end + wrap - 1) / wrap * wrap;
  boundReading();
  return 0;
}

// Makes a number, or the next byte of something longer, lie ready.
ErrorCode QMTSLVStream::fetchField(size_t size) {
  if (auto e = checkRecordHolds(size)) return e;
  if (auto e = fill(size)) return e;
  // fill returns early when enough bytes are there, and then does not set readEnd_, though the
  // record's end may have grown.
  boundReading();
  return readEnd_ - next_ < ptrdiff_t(size) ? QMSetError(error::endOfFile) : 0;
}

// `v` comes as the first byte.
ErrorCode QMTSLVStream::takeSecondByte(uint16_t& v) {
  uint8_t second;
  if (auto e = take(second)) return e;
  // 0x81 and 0x2C give 0x012C, or 300.
  v = uint16_t((v & 0x7F) << 8 | second);
  return 0;
}

ErrorCode QMTSLVStream::ReadCompactWordValue(int32_t& v) {
  uint16_t word;
  if (auto e = ReadCompactWord(word)) return e;
  v = word;
  return 0;
}

ErrorCode QMTSLVStream::ReadCompactLong(int32_t& v) {
  uint16_t first, second;
  if (auto e = take(first)) return e;
  v = first;
  if (first < 0x8000) return 0;
  if (auto e = take(second)) return e;
  // 100000 is stored as 0x800186A0: first is 0x8001, second 0x86A0, together 0x186A0. The top bit
  // is dropped, so the result is never negative.
  v = (first & 0x7FFF) << 16 | second;
  return 0;
}

ErrorCode QMTSLVStream::ReadCompactPoint(Point& point) {
  if (auto e = ReadCompactLong(point.x)) return e;
  return ReadCompactLong(point.y);
}

ErrorCode QMTSLVStream::ReadCompactSize(Size& size) {
  if (auto e = ReadCompactLong(size.cx)) return e;
  return ReadCompactLong(size.cy);
}

ErrorCode QMTSLVStream::ReadCompactRect(Rect& rect) {
  for (int32_t* side : {&rect.left, &rect.top, &rect.right, &rect.bottom})
    if (auto e = ReadCompactLong(*side)) return e;
  return 0;
}

ErrorCode QMTSLVStream::ReadBytes(void* bytes, size_t count) {
  // The whole count is checked before a byte is copied. readEnd_ before next_ must be tested
  // first, as the difference would become huge as a size_t.
  if (readEnd_ < next_ || size_t(readEnd_ - next_) < count)
    if (auto e = checkRecordHolds(count)) return e;
  for (auto* to = static_cast<uint8_t*>(bytes); count;) {
    if (readEnd_ <= next_)
      if (auto e = fetchField(1)) return e;
    const size_t part = std::min(count, size_t(readEnd_ - next_));
    copyMasked(to, std::exchange(next_, next_ + part), part, mask_);
    to += part;
    count -= part;
  }
  return 0;
}

// ---- Reading texts

ErrorCode QMTSLVStream::takeUntilZero(std::string& text) {
  text.clear();
  // A 0 is stored as the mask itself, so the bytes can be searched without unmasking them.
  if (next_ < readEnd_ && *next_ == uint8_t(mask_)) {  // Most texts of a page are empty.
    ++next_;
    return 0;
  }
  for (;;) {
    if (readEnd_ <= next_)
      if (auto e = fetchField(1)) return e;
    auto* zero = static_cast<uint8_t*>(memchr(next_, uint8_t(mask_), size_t(readEnd_ - next_)));
    if (const size_t part = size_t((zero ? zero : readEnd_) - next_)) {
      const size_t had = text.size();
      text.resize(had + part);
      if (auto e = ReadBytes(text.data() + had, part)) return e;
    }
    // The text goes on beyond what lay ready. fetchField brings more or, at the end of the record,
    // the error that ends the loop.
    if (!zero) continue;
    ++next_;
    return 0;
  }
}

[[gnu::always_inline]] inline ErrorCode QMTSLVStream::takeText(std::string& text, bool& present) {
  present = true;
  bool plain = false;  // also when nobody has looked
  if (!hasCountedTexts()) {
    if (auto e = takeUntilZero(text)) return e;
  } else {
    uint32_t count;
    if (auto e = take(count)) return e;
    present = count != 0;
    if (!present) {
      text.clear();
      return 0;
    }
    uint8_t last;
    // When the whole text lies ready, it is unmasked and checked in one pass.
    if (readEnd_ - next_ >= count) {
      PlainCheck check;
      text.resize(count - 1);
      copyMasked(text.data(), next_, count - 1, mask_, [&](auto piece) { check.add(piece); });
      plain = check.isPlain();
      last = numberAt<uint8_t>(next_ + count - 1);
      next_ += count;
    } else {
      // Before the resize, so that a wrong count cannot ask for more memory than the record, or a
      // wrapped one the file, could fill.
      if (auto e = checkRecordHolds(count)) return e;
      text.resize(count - 1);
      if (auto e = ReadBytes(text.data(), text.size())) return e;
      if (auto e = take(last)) return e;
    }
    // The count should include a final 0. If another byte stands there, it is taken as part of the
    // text, which must then be checked again.
    if (last) {
      text += char(last);
      plain = false;
    }
  }
  if (plain || text.empty() || isPlain(text)) return 0;
  if (!isValidText(text)) text = repaired(text);
  // Cuts at the first 0, so counted texts end where uncounted ones would.
  text.resize(strlen(text.c_str()));
  return 0;
}

ErrorCode QMTSLVStream::ReadString(std::string& text) {
  bool present;
  ErrorCode e = takeText(text, present);
  if (e) text.clear();  // half a text may end within a character
  return e;
}

ErrorCode QMTSLVStream::skipCounted(uint32_t count) {
  if (readEnd_ - next_ < count)
    if (auto e = checkRecordHolds(count)) return e;
  return SkipBytes(count);
}

ErrorCode QMTSLVStream::skipUntilZero() {
  std::string text;
  return takeUntilZero(text);
}

ErrorCode QMTSLVStream::ReadOptionalString(std::optional<std::string>& text) {
  bool present;
  ErrorCode e = takeText(text.emplace(), present);
  // Without counts `present` stays true, and an empty text is read as "". With counts, 0 gives no
  // value and 1 gives "".
  if (e || !present) text.reset();
  return e;
}

// ---- Symbols

std::string toSymbolText(std::string_view text) {
  std::string stored;
  for (size_t at = 0; at < text.size();) {
    const size_t start = at;
    const char32_t c = nextCharacter(text, at);
    const auto byte = uint8_t(toCodePage(text.substr(start, at - start))[0]);
    // "?" also stands for a character that the code page lacks, which stays.
    const bool moves = byte >= ' ' && (byte != '?' || c == '?');
    appendCharacter(stored, moves ? kSymbolPage + byte : c);
  }
  return stored;
}

std::string fromSymbolText(std::string_view stored) {
  std::string text;
  for (size_t at = 0; at < stored.size();) {
    const char32_t c = nextCharacter(stored, at);
    // Undoes toSymbolText from U+F020 to U+F0FF: U+F041 becomes "A". Characters outside that range
    // were not moved and are copied.
    if (c >= kSymbolPage + ' ' && c <= kSymbolPage + 0xFF)
      text += fromCodePage(std::string(1, char(c - kSymbolPage)));
    else
      appendCharacter(text, c);
  }
  return text;
}

}  // namespace vr
