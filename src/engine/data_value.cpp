/*
 * Holds the values of fields and moves them to and from streams and archives. One routine serves
 * both directions: the sink knows whether it stores or loads, so the layout is written down once
 * and the order of the transfers is the format. The classes differ in where their bytes lie:
 * borrowed through a pointer, copied into the value, or read from a store at the first request.
 * Comparison asks for them through GetValuePtr, where null bytes stand for a null value.
 */
#include "engine/data_value.h"

#include "framework/date.h"
#include "framework/text.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

// The stored length has 16 bits and counts one more than the text has bytes. 65534 + 1 still fits;
// one byte more would wrap to 0, which means null.
constexpr size_t kLongestTypedText = UINT16_MAX - 1;

template <class T>
ErrorCode transferNumber(FieldSink& sink, As as, const void* from, ValueBytes& to) {
  // When loading, `from` is null, so the value starts as zero and the transfer fills it.
  T value = from ? valueAs<T>(from) : T{};
  if (auto e = TransferValue(sink, value, as)) return e;
  to = ValueBytes::Of(value);
  return 0;
}

// Writes `from`, or reads into `to`.
ErrorCode transferTyped(FieldSink sink, FieldType type, const void* from, ValueBytes& to) {
  std::string text(type == FieldType::String ? cutText(valueText(from), kLongestTypedText) : "");
  // Length 0 is kept for null, so an empty text has length 1 and "abc" has 4. When loading, this
  // is 0 at first and is replaced by the stored length.
  auto length = uint16_t(!from ? 0 : type == FieldType::String ? text.size() + 1 : FixedSizeOf(type));
  // After length 0 nothing follows, and `to` is left as it was.
  if (auto e = TransferValue(sink, length, As::Word); e || !length) return e;
  switch (type) {
    // Signed and unsigned types share a transfer, since the bits are moved unchanged.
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
  // Emptied first, because a stored null leaves the bytes untouched.
  bytes = {};
  return transferTyped(sink, type, nullptr, bytes);
}

// Of values that have bytes of their own: length, 0, type, the typed value, a null one.
ErrorCode transferOwnBytes(QMArchive& archive, const RDFieldDefinition* field, uint32_t& length,
                           ValueBytes& own) {
  FieldSink sink(archive);
  const FieldType expected = field ? field->GetValueType() : FieldType::Unknown;
  FieldType type = expected;
  uint32_t reserved = 0;
  ValueBytes second;
  if (auto e = archive.TransferVersion(kArchiveVersion)) return e;
  if (auto e = TransferValue(sink, length, As::DWord)) return e;
  if (auto e = TransferValue(sink, reserved, As::DWord)) return e;
  if (auto e = TransferValue(sink, type, As::Word)) return e;
  // Loading goes by the type in the archive, not by the field's, so that the right number of bytes
  // is consumed even where the two differ.
  if (auto e = sink.IsStoring() ? writeTyped(sink, type, own.data()) : readTyped(sink, type, own)) return e;
  if (!sink.IsStoring() && field && type != expected)
    own = {};  // its users would take the bytes for the field's
  // Storing writes a null here, which is just a length of 0. When loading, whatever stands in this
  // place is read past and dropped.
  return transferTyped(sink, type, nullptr, second);
}

}  // namespace

ErrorCode DSDataValueBase::SerializeEx(QMArchive& archive) {
  return archive.TransferVersion(kArchiveVersion);
}

// ---- Any value

ErrorCode DSDataValue::GetValuePtr(const void*& bytes) const {
  bytes = nullptr;
  return 0;
}

uint32_t DSDataValue::Release() const {
  // The count is copied, as the member is gone after the delete.
  const uint32_t left = --references_;
  if (!left) delete this;
  return left;
}

ErrorCode DSDataValue::SerializeEx(QMArchive& archive) {
  // Each class transfers its base's part first, then its own version. Loading relies on the same
  // order.
  if (auto e = DSDataValueBase::SerializeEx(archive)) return e;
  return archive.TransferVersion(kArchiveVersion);
}

double DSDataValue::ToDouble(FieldType type, const void* bytes) {
  // Null bytes are treated as type Unknown and give 0, as do types without a number, such as
  // String. A caller cannot tell this from a real zero. Integers are multiplied by kNumberScale,
  // while Number and Currency are returned as they are stored.
  switch (bytes ? type : FieldType::Unknown) {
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

ValueBytes DSDataValue::CopyBytes(const void* bytes, const RDFieldDefinition& field) {
  return ValueBytes::Copy(field.GetValueType(), bytes, field.GetLength());
}

ErrorCode DSDataValue::WriteTyped(FieldType type, const void* bytes, QMTSLVStream& stream) {
  // The flag sets the direction, true for storing. An archive brings its own.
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

// ---- The value of a field

bool DSFieldDataValue::IsEqual(const QMObject* other) const {
  auto* value = dynamic_cast<const DSDataValue*>(other);
  // Values are equal here if they belong to the same field, whatever their bytes are. CompareValue
  // looks at the contents.
  return value && value->GetField() == field_;
}

bool DSFieldDataValue::IsLess(const DSDataValueBase* other) const {
  auto* value = dynamic_cast<const DSDataValue*>(other);
  // std::less gives a total order even for pointers to unrelated objects, which a plain < does not
  // promise.
  return value && std::less()(field_, value->GetField());
}

ErrorCode DSFieldDataValue::GetValuePtr(const void*& bytes) const {
  bytes = bytes_;
  return 0;
}

int DSFieldDataValue::CompareValue(const DSDataValue& other) const {
  // The result 0 does not prove equality: it is also the answer without a field, or when bytes
  // cannot be fetched.
  if (!field_) return 0;
  RDReportDefinition* report = field_->GetReportDefinition();
  const void *a = nullptr, *b = nullptr;
  ErrorCode failure = GetValuePtr(a);
  if (!failure) failure = other.GetValuePtr(b);
  if (!failure)
    return ValueOrder::Exact(field_->GetValueType(), report ? report->GetStringCompare() : QMStrCmp)(a, b);
  if (report) report->ReportError(failure);
  return 0;
}

ErrorCode DSFieldDataValue::SerializeEx(QMArchive& archive) {
  if (auto e = DSDataValue::SerializeEx(archive)) return e;
  if (auto e = archive.TransferVersion(kArchiveVersion)) return e;
  FieldSink sink(archive);
  // The reference starts with the present field for storing; after loading it holds the one found,
  // which is taken over below. The bytes are left to derived classes.
  FieldReference field(nullptr, field_, CountedAs::Nothing);
  if (auto e = transferFieldReference(sink, field)) return e;
  field_ = field.get();
  return 0;
}

DSCachedDataValue::DSCachedDataValue(RDFieldDefinition* field, const void* bytes) : DSFieldDataValue(field) {
  SetValue(bytes);
}

void DSCachedDataValue::SetValue(const void* bytes) {
  // The field supplies the type and length for the copy. Without one, the former bytes stay.
  if (GetField()) own_ = CopyBytes(bytes, *GetField());
}

ErrorCode DSCachedDataValue::GetValuePtr(const void*& bytes) const {
  bytes = own_.data();
  return 0;
}

ErrorCode DSCachedDataValue::SerializeEx(QMArchive& archive) {
  if (auto e = DSFieldDataValue::SerializeEx(archive)) return e;
  // Needed for storing. When loading, the number read into it is dropped, as own_ is filled from
  // the typed value.
  auto length = uint32_t(own_.size());
  return transferOwnBytes(archive, GetField(), length, own_);
}

ErrorCode DSSpilledDataValue::GetValuePtr(const void*& bytes) const {
  bytes = nullptr;
  // The text is read at the first request and kept, so later calls return the same bytes. After a
  // failure loaded_ stays null, and the next call tries again.
  if (loaded_.IsNull() && store_) {
    const ErrorCode failure = guarded([&]() -> ErrorCode {
      std::string read(length_, '\0');
      if (auto e = store_->ReadSpilled(position_, read.data(), length_)) return e;
      loaded_ = ValueBytes::OfText(read);
      return 0;
    });
    if (failure) return QMSetError(error::storedValueNotRead, failure);
  }
  bytes = loaded_.data();
  return 0;
}

bool DSSpilledDataValue::IsEqualValue(const DSDataValue& other) const {
  const FieldType type = GetField() ? GetField()->GetValueType() : FieldType::Unknown;
  // The type is checked first, so a value without a field, for which CompareValue gives 0, does
  // not pass as equal.
  return (type == FieldType::String || type == FieldType::PersistentMemo) && CompareValue(other) == 0;
}

ErrorCode DSSpilledDataValue::SerializeEx(QMArchive& archive) {
  if (auto e = DSFieldDataValue::SerializeEx(archive)) return e;
  // The archive gets the length and a null in place of the text, which is not fetched from the
  // store for this.
  ValueBytes none;
  return transferOwnBytes(archive, GetField(), length_, none);
}

}  // namespace vr
