/*
 * Moves single values between memory and either a tagged record or an archive, in the direction
 * that storing_ sets. Each call picks the stream's matching writer or reader, so one description
 * of a class serves both directions and both kinds of stream. Begin and End enclose the fields: a
 * record gets its frame, an archive just a version word. Begin also sets `version`, by which later
 * steps decide whether a field is there.
 */
#include "framework/objects/record_form.h"

namespace vr {
namespace {

// One number through a writer and a reader that both records and archives have.
template <class Stream, class Written, class Read, class Value>
[[gnu::always_inline]] inline ErrorCode pass(bool storing, Stream& stream,
                                             ErrorCode (Stream::*write)(Written),
                                             ErrorCode (Stream::*read)(Read&), Value& v) {
  if (storing) return (stream.*write)(Written(v));
  // Reads into the reader's own type first, so v keeps its value when reading fails.
  Read stored{};
  if (auto e = (stream.*read)(stored)) return e;
  v = stored;
  return 0;
}

template <class Stream>
[[gnu::always_inline]] inline ErrorCode passFixed(bool storing, Stream& stream, As as, int64_t& v) {
  switch (as) {
    case As::Byte: return pass(storing, stream, &Stream::WriteByte, &Stream::ReadByte, v);
    case As::Short: return pass(storing, stream, &Stream::WriteShort, &Stream::ReadShort, v);
    case As::Word: return pass(storing, stream, &Stream::WriteWord, &Stream::ReadWord, v);
    case As::Long: return pass(storing, stream, &Stream::WriteLong, &Stream::ReadLong, v);
    case As::DWord: return pass(storing, stream, &Stream::WriteDWord, &Stream::ReadDWord, v);
    // Double and the compact forms are dealt with by Number before it comes here; Text ends here
    // as an error.
    default: return QMSetError(error::notSupported);
  }
}

constexpr int64_t largestCount(As as) {
  switch (as) {
    case As::Byte: return UINT8_MAX;
    case As::Compact:
    case As::Short: return INT16_MAX;
    case As::Word: return UINT16_MAX;
    // Counts stored as DWord stop at INT32_MAX as well, though the form is unsigned.
    default: return INT32_MAX;
  }
}

}  // namespace

uint64_t FieldSink::BytesLeft() {
  // Only the present record counts, not what follows it in the stream.
  if (records_) return records_->BytesLeftInRecord();
  uint64_t left = 0;
  // When the file cannot tell, the reader must not take that for the end: it goes on, and learns why.
  return guarded([&] { left = archive_->BytesLeft(); }) ? 1 : left;
}

ErrorCode FieldSink::Begin(uint16_t tag, uint16_t newestVersion, int lengthSize, uint16_t oldestVersion) {
  // A writer stores this version; for a reader it is replaced by the one that is found.
  version = newestVersion;
  if (storing_)
    return records_ ? records_->BeginRecord(tag, version, lengthSize) : archive_->WriteWord(version);
  uint32_t length;
  if (records_) return records_->FindRecord(tag, version, stopTag, length);
  if (auto e = archive_->ReadWord(version)) return e;
  // The bounds are checked here for archives only. For records oldestVersion has no effect.
  return version < oldestVersion || version > newestVersion ? QMSetError(error::unsupportedVersion) : 0;
}

ErrorCode FieldSink::End() {
  if (!records_) return 0;
  return storing_ ? records_->EndRecord() : records_->EndReadRecord();
}

ErrorCode FieldSink::Number(As as, int64_t& v) {
  using Records = QMTSLVStream;
  if (as == As::Double) {
    double real = double(v);
    if (auto e = Real(real)) return e;
    // Converting a double outside the range of int64_t is undefined, so such values become 0, and
    // NaN too, as it fails both comparisons. 2.9 is read as 2.
    if (!storing_) v = real > -0x1p63 && real < 0x1p63 ? int64_t(real) : 0;
    return 0;
  }
  if (archive_)
    return passFixed(storing_, *archive_,
                     as == As::Compact       ? As::Short
                     : as == As::CompactLong ? As::Long
                                             : as,
                     v);
  if (as == As::Compact)
    return pass(storing_, *records_, &Records::WriteCompactWord, &Records::ReadCompactWord, v);
  if (as == As::CompactLong)
    return pass(storing_, *records_, &Records::WriteCompactLong, &Records::ReadCompactLong, v);
  return passFixed(storing_, *records_, as, v);
}

ErrorCode FieldSink::Count(As as, int64_t& count) {
  // A cut count would no longer match the items written after it: 300 items counted in a Byte are
  // refused. A count that is read is not checked here.
  if (storing_ && count > largestCount(as)) return QMSetError(error::notSupported);
  return Number(as, count);
}

ErrorCode FieldSink::Real(double& v) {
  return records_ ? pass(storing_, *records_, &QMTSLVStream::WriteDouble, &QMTSLVStream::ReadDouble, v)
                  : pass(storing_, *archive_, &QMArchive::WriteDouble, &QMArchive::ReadDouble, v);
}

ErrorCode FieldSink::Text(std::string& text) {
  if (storing_) return records_ ? records_->WriteStringInCharset(text) : archive_->WriteString(text);
  return records_ ? records_->ReadString(text) : archive_->ReadString(text);
}

ErrorCode FieldSink::OptionalText(std::optional<std::string>& text) {
  if (storing_)
    return records_ ? records_->WriteStringOrNull(text ? &*text : nullptr)
                    : archive_->WriteOptionalString(text);
  // Clears the former text first, so that it is gone even if reading fails.
  text.reset();
  return records_ ? records_->ReadOptionalString(text) : archive_->ReadOptionalString(text);
}

}  // namespace vr
