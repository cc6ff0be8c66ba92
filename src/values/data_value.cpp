/*
 * Passes values through records and archives in one typed form, and counts the references to a
 * value. The typed readers and writers all end in transferTyped, whose one switch serves both
 * directions: the sink decides which, and a reader hands in no source. The bytes read land in a
 * ValueBytes, while a writer gives its own away unused.
 */
#include "values/data_value.h"

#include "framework/base/date.h"
#include "framework/base/text.h"
#include "framework/objects/record_form.h"

namespace vr {
namespace {

constexpr uint16_t kValueArchiveVersion = 0x500;
// The stored length counts the closing 0 as well, so 65534 bytes give 65535, the most that 16 bits
// hold.
constexpr size_t kLongestTypedText = UINT16_MAX - 1;
constexpr ErrorCode kTextTooLong{29955};  // the id of its text in res/strings

template <class T>
ErrorCode transferNumber(FieldSink& sink, As as, const void* from, ValueBytes& to) {
  // Signed and unsigned types share a T of their width, since only bits are moved. A reader starts
  // from 0, which the sink overwrites.
  T value = from ? valueAs<T>(from) : T{};
  if (auto e = TransferValue(sink, value, as)) return e;
  to = ValueBytes::Of(value);
  return 0;
}

// Writes `from`, or reads into `to`.
ErrorCode transferTyped(FieldSink sink, FieldType type, const void* from, ValueBytes& to) {
  std::string text(type == FieldType::String ? valueText(from) : "");
  // Archives, which serve undo and the clipboard, tell the length of a text once more.
  if (sink.Records() && text.size() > kLongestTypedText) return QMSetError(kTextTooLong);
  const size_t textLength = std::min(text.size(), kLongestTypedText) + 1;
  // An empty text gives 1 and so stays apart from a null, which gives 0. On reading, the value set
  // here is overwritten.
  auto length = uint16_t(!from ? 0 : type == FieldType::String ? textLength : FixedSizeOf(type));
  if (auto e = TransferValue(sink, length, As::Word); e || !length) return e;
  switch (type) {
    case FieldType::Int8s:
    case FieldType::Int8u: return transferNumber<uint8_t>(sink, As::Byte, from, to);
    case FieldType::Int16s:
    case FieldType::Int16u:
    case FieldType::Boolean: return transferNumber<uint16_t>(sink, As::Word, from, to);
    case FieldType::Int32s:
    case FieldType::Int32u:
    case FieldType::Date:
    case FieldType::Time: return transferNumber<uint32_t>(sink, As::DWord, from, to);
    case FieldType::Number:
    case FieldType::Currency: return transferNumber<double>(sink, As::Double, from, to);
    case FieldType::DateTime:
      return transferNumber<Point>(sink, As::Long, from, to);  // two such numbers as well
    case FieldType::String:
      if (auto e = sink.Text(text)) return e;
      to = ValueBytes::OfText(text);
      return 0;
    default: return 0;
  }
}

ErrorCode writeTyped(FieldSink sink, FieldType type, const void* bytes) {
  ValueBytes unused;
  return transferTyped(sink, type, bytes, unused);
}

ErrorCode readTyped(FieldSink sink, FieldType type, ValueBytes& bytes) {
  // A length of 0 leaves `bytes` alone, so without this a null would keep the former value.
  bytes = {};
  return transferTyped(sink, type, nullptr, bytes);
}

}  // namespace

ErrorCode DSDataValueBase::SerializeEx(QMArchive& archive) {
  return archive.TransferVersion(kValueArchiveVersion);
}

ErrorCode DSDataValue::GetValuePtr(const void*& bytes) const {
  bytes = nullptr;
  return 0;
}

uint32_t DSDataValue::Release() const {
  const uint32_t left = --references_;
  // The count is kept in a local, since the member is gone after the delete.
  if (!left) delete this;
  return left;
}

ErrorCode DSDataValue::SerializeEx(QMArchive& archive) {
  // Base and class each transfer a version, so an archive holds two.
  if (auto e = DSDataValueBase::SerializeEx(archive)) return e;
  return archive.TransferVersion(kValueArchiveVersion);
}

double DSDataValue::ToDouble(FieldType type, const void* bytes) {
  // Null bytes go to the default as Unknown, so that no case reads through a null pointer.
  switch (bytes ? type : FieldType::Unknown) {
    // Numbers lie in memory at 100 times their amount, integers do not: an integer 12 gives 1200,
    // and a Number that holds 1200 is answered as it is.
    case FieldType::Int8s: return valueAs<int8_t>(bytes) * kNumberScale;
    case FieldType::Int8u: return valueAs<uint8_t>(bytes) * kNumberScale;
    case FieldType::Int16s: return valueAs<int16_t>(bytes) * kNumberScale;
    case FieldType::Int16u: return valueAs<uint16_t>(bytes) * kNumberScale;
    case FieldType::Int32s: return valueAs<int32_t>(bytes) * kNumberScale;
    case FieldType::Int32u: return valueAs<uint32_t>(bytes) * kNumberScale;
    case FieldType::Number:
    case FieldType::Currency: return valueAs<double>(bytes);
    default: return 0;
  }
}

ErrorCode DSDataValue::WriteTyped(FieldType type, const void* bytes, QMTSLVStream& stream) {
  return writeTyped(FieldSink(stream, true), type, bytes);
}
ErrorCode DSDataValue::ReadTyped(FieldType type, ValueBytes& bytes, QMTSLVStream& stream) {
  return readTyped(FieldSink(stream, false), type, bytes);
}
ErrorCode DSDataValue::WriteTypedArchive(FieldType type, const void* bytes, QMArchive& archive) {
  return writeTyped(FieldSink(archive), type, bytes);
}
ErrorCode DSDataValue::ReadTypedArchive(FieldType type, ValueBytes& bytes, QMArchive& archive) {
  return readTyped(FieldSink(archive), type, bytes);
}
ErrorCode DSDataValue::TransferTyped(FieldSink& sink, FieldType type, ValueBytes& bytes) {
  return sink.IsStoring() ? writeTyped(sink, type, bytes.data()) : readTyped(sink, type, bytes);
}

}  // namespace vr
