#include "report/sources/shown_value.h"

#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_data_value.h"
#include "report/fields/special_fields.h"
#include "report/saved/record_store.h"
#include "report/sources/data_source_base.h"

namespace vr {
namespace {

// Its group, if the field is the name of one that is formed on something else than texts.
const RDGroupAreaPair* groupNamedBy(const RDReportDefinition& report, const RDFieldDefinition& field) {
  if (!field.IsGroupNameField() || IsStringOrMemoType(field.GetValueType())) return nullptr;
  const auto& name = static_cast<const RDGroupNameFieldDefinition&>(field);
  return name.GetGroupKind() == GroupOwner::Report ? report.GetGroupAreaPair(name.GetGroupNumber()) : nullptr;
}

}  // namespace

ErrorCode ReadShownValue(DSRecordReader& reader, RDFieldDefinition& field, Ref<DSDataValue>& value) {
  if (auto e = reader.GetValue(field, RecordSlot::Current, value)) return e;
  const RDGroupAreaPair* group = groupNamedBy(reader.GetReportDefinition(), field);
  const DSRecordStore* record = reader.GetRecord();
  DSDataSourceBase* source = reader.GetDataSource();
  if (!group || !record || !source || (value && !group->GetGroupOptions().GetGroupNameFormula())) return 0;

  // Behind the last record it is the name of the last group.
  const uint32_t number = record->number - (record->endOfData && record->number);
  GroupPath path;
  std::string text;
  if (source->GetGroupPathOfRecord(uint16_t(group->GetGroupLevel()), number, path, &text))
    value = makeRef<DSCachedDataValue>(nullptr, ValueBytes::OfText(text));
  return 0;
}

}  // namespace vr
