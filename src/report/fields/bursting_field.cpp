/*
 * Keeps a reference to one field with a condition for comparing its values, and carries the field
 * through record streams and archives. Both ways of reading end in SetField, because the condition
 * is worked out from the field's value type. The static loaders hand their new object over only
 * once reading has succeeded, so on an error the caller's pointer stays as it was.
 */
#include "report/fields/bursting_field.h"

#include "framework/objects/record_form.h"
#include "report/fields/field_manager.h"
#include "values/value_order.h"

namespace vr {
namespace {

// No record of a report has the stop tag, so only the stream's end stops a search.
constexpr uint16_t kBurstingTag = 332, kBurstingVersion = 0x701, kStopTag = 2;
constexpr size_t kLongestShortName = 240;  // with it a reference still fits a length of one byte

}  // namespace

void RDBurstingField::SetField(RDFieldDefinition* field) {
  field_.Set(field);
  if (field) condition_ = field->GetValueType() == FieldType::DateTime ? kDateTimeBySecond : 0;
}

bool RDBurstingField::IsEqual(const QMObject* other) const {
  auto* bursting = dynamic_cast<const RDBurstingField*>(other);
  return bursting && bursting->GetField() == GetField();
}

void RDBurstingField::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  // The reference is cleared before the dependents hear of it, so one that asks GetField meanwhile
  // gets null.
  if (hint != HintDeleted || !field_.Is(source)) return;
  SetField(nullptr);
  NotifyDependents(HintDeleted);
}

ErrorCode RDBurstingField::SaveTSLV(QMTSLVStream& stream) {
  // A name of 240 bytes still gets a one-byte length, one of 241 gets two. Without a field one
  // byte is enough.
  const int lengthSize = field_ && field_->GetFormulaName().size() > kLongestShortName ? 2 : 1;
  if (auto e = stream.BeginRecord(kBurstingTag, kBurstingVersion, lengthSize)) return e;
  if (auto e = field_.Save(stream)) return e;
  return stream.EndRecord();
}

ErrorCode RDBurstingField::ReadTSLV(QMTSLVStream& stream) {
  uint16_t version = kBurstingVersion;
  uint32_t length;
  if (auto e = stream.FindRecord(kBurstingTag, version, kStopTag, length)) return e;
  if (auto e = field_.Load(stream)) return e;
  SetField(field_.get());  // This works out the condition, which is not stored.
  return stream.EndReadRecord();
}

ErrorCode RDBurstingField::LoadTSLV(QMTSLVStream& stream, std::unique_ptr<RDBurstingField>& bursting) {
  auto made = std::make_unique<RDBurstingField>();
  if (auto e = made->ReadTSLV(stream)) return e;
  bursting = std::move(made);
  return 0;
}

ErrorCode RDBurstingField::WriteArchive(QMArchive& archive) const {
  // The flag says that there is no field; a description follows only when it is false. ReadArchive
  // takes it the same way round.
  if (auto e = archive.WriteBool(!field_)) return e;
  return field_ ? field_->WriteEmbeddedDescription(archive) : 0;
}

ErrorCode RDBurstingField::ReadArchive(QMArchive& archive, RDFieldManager& manager,
                                       std::unique_ptr<RDBurstingField>& bursting) {
  int16_t empty = 0;
  if (auto e = archive.ReadShort(empty)) return e;
  RDFieldDefinition* field = nullptr;
  if (!empty)
    if (auto e = manager.ReadEmbeddedField(archive, field)) return e;
  bursting = std::make_unique<RDBurstingField>();
  bursting->SetField(field);
  return 0;
}

}  // namespace vr
