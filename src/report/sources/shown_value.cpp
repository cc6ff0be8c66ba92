#include "report/sources/shown_value.h"

#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_data_value.h"
#include "report/fields/special_fields.h"
#include "report/objects/group_naming.h"
#include "report/saved/record_store.h"
#include "report/sources/group_at_end.h"

namespace vr {
namespace {

// Its group, if the field is the name of one that is formed on something else than texts.
const RDGroupAreaPair* groupNamedBy(const RDReportDefinition& report, const RDFieldDefinition& field) {
  if (!field.IsGroupNameField() || IsStringOrMemoType(field.GetValueType())) return nullptr;
  const auto& name = static_cast<const RDGroupNameFieldDefinition&>(field);
  return name.GetGroupKind() == GroupOwner::Report ? report.GetGroupAreaPair(name.GetGroupNumber()) : nullptr;
}

}  // namespace

ErrorCode ReadShownValue(DSRecordReader& reader, RDFieldDefinition& field, Ref<DSDataValue>& value,
                         RecordSlot slot) {
  if (auto e = reader.GetValue(field, slot, value)) return e;
  const RDGroupAreaPair* group = groupNamedBy(reader.GetReportDefinition(), field);
  const DSRecordStore* record = reader.GetRecord(slot);
  DSDataSourceBase* source = reader.GetDataSource();
  if (!group || !record || !source) return 0;
  if (value && !NamingFormulaOf(group->GetGroupOptions())) return 0;
  const auto level = uint16_t(group->GetGroupLevel());
  const std::optional<uint32_t> number = RecordInGroup(*record, level);
  if (!number) return 0;

  GroupPath path;
  std::string name;
  if (!source->GetGroupPathOfRecord(level, *number, path, &name))
    return path.count ? QMSetError(error::fieldValueNotRead, QMGetCurrentError().code()) : 0;
  const void* bytes = nullptr;
  if (auto e = value ? value->GetValuePtr(bytes) : ErrorCode()) return e;
  // A page keeps it for longer than the record.
  value = makeRef<GroupNameText>(name, bytes ? makeRef<DSCachedDataValue>(&field, bytes) : nullptr);
  return 0;
}

ErrorCode RepeatsShownValue(DSRecordReader& reader, RDFieldDefinition& field, const DSDataValue& shown,
                            bool& repeats) {
  if (shown.GetField()) return reader.IsSameAsPrevious(field, repeats);
  repeats = false;
  if (reader.IsFirstRecord()) return 0;
  Ref<DSDataValue> before;
  const void *text = nullptr, *textBefore = nullptr;
  ErrorCode failure = ReadShownValue(reader, field, before, RecordSlot::Previous);
  if (!failure && before && !before->GetField()) failure = before->GetValuePtr(textBefore);
  if (!failure) failure = shown.GetValuePtr(text);
  if (failure) return QMSetError(error::previousValueNotCompared, failure);
  repeats = textBefore && valueText(text) == valueText(textBefore);
  return 0;
}

DSDataValue* ValueForFormats(DSDataValue* shown) {
  if (!shown || shown->GetField()) return shown;
  const auto* name = dynamic_cast<const GroupNameText*>(shown);
  return name ? name->GetNamed() : nullptr;
}

}  // namespace vr
