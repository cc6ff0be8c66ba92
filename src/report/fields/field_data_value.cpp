/*
 * Hands out, compares and archives the bytes of a field's value, whether they are borrowed, owned
 * or read from a spill store on demand. Comparisons get both sides through the virtual
 * GetValuePtr, so the kinds can be compared with one another, and a spilled value is loaded on the
 * way. In an archive the base's part comes first, and owned and spilled values add their length
 * and typed bytes after it. Reading and writing share one path, so the order of the transfers is
 * the stored layout.
 */
#include "report/fields/field_data_value.h"

#include "framework/base/text.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

// A value that has bytes of its own is archived as: length, 0, type, the typed value, a null value.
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
  if (auto e = DSDataValue::TransferTyped(sink, type, own)) return e;
  if (!sink.IsStoring() && field && type != expected)
    own = {};  // its users would take the bytes for the field's
  // This goes by the archived type even if the field's differs, so that the archive is left at the
  // right place for what follows.
  return DSDataValue::TransferTyped(sink, type, second);
}

}  // namespace

ValueBytes DSFieldDataValue::CopyBytes(const void* bytes, const RDFieldDefinition& field) {
  return ValueBytes::Copy(field.GetValueType(), bytes, field.GetLength());
}

bool DSFieldDataValue::IsEqual(const QMObject* other) const {
  auto* value = dynamic_cast<const DSDataValue*>(other);
  return value && value->GetField() == field_;
}

// std::less orders unrelated pointers consistently, which a plain < does not promise.
bool DSFieldDataValue::IsLess(const DSDataValueBase* other) const {
  auto* value = dynamic_cast<const DSDataValue*>(other);
  return value && std::less()(field_, value->GetField());
}

ErrorCode DSFieldDataValue::GetValuePtr(const void*& bytes) const {
  bytes = bytes_;
  return 0;
}

// The order is chosen by this value's type alone, so the other value must be of the same type.
// Without a field the answer is 0, which counts as equal.
int DSFieldDataValue::CompareValue(const DSDataValue& other) const {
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
  // The reference is temporary and counts as nothing, so the field's uses and holds are the same
  // after it is gone. The value keeps a bare pointer and does not own the field.
  FieldReference field(nullptr, field_, CountedAs::Nothing);
  if (auto e = transferFieldReference(sink, field)) return e;
  field_ = field.get();
  return 0;
}

DSCachedDataValue::DSCachedDataValue(RDFieldDefinition* field, const void* bytes) : DSFieldDataValue(field) {
  SetValue(bytes);
}

void DSCachedDataValue::SetValue(const void* bytes) {
  // The field gives the type and length to copy by; without one the old bytes stay.
  if (GetField()) own_ = CopyBytes(bytes, *GetField());
}

ErrorCode DSCachedDataValue::GetValuePtr(const void*& bytes) const {
  bytes = own_.data();
  return 0;
}

ErrorCode DSCachedDataValue::SerializeEx(QMArchive& archive) {
  if (auto e = DSFieldDataValue::SerializeEx(archive)) return e;
  auto length = uint32_t(own_.size());
  return transferOwnBytes(archive, GetField(), length, own_);
}

// The pointer handed out is good only until Unload or SetLoaded replaces the loaded bytes.
ErrorCode DSSpilledDataValue::GetValuePtr(const void*& bytes) const {
  bytes = nullptr;
  if (loaded_.IsNull() && store_) {
    const ErrorCode failure = guarded([&]() -> ErrorCode {
      std::string read(length_, '\0');
      if (auto e = store_->ReadSpilled(position_, read.data(), length_)) return e;
      // This is set only after a complete read, so a failed one leaves it null and the next call
      // tries again.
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
  // The type is tested first, so values of other types are not loaded just to be found unequal. A
  // value without a field is unequal too, although CompareValue would answer 0.
  return (type == FieldType::String || type == FieldType::PersistentMemo) && CompareValue(other) == 0;
}

ErrorCode DSSpilledDataValue::SerializeEx(QMArchive& archive) {
  if (auto e = DSFieldDataValue::SerializeEx(archive)) return e;
  ValueBytes none;  // The bytes stay in the store; only their length is archived.
  return transferOwnBytes(archive, GetField(), length_, none);
}

}  // namespace vr
