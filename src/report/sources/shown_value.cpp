/*
 * Gets what a page shows for a field, which need not be the field's own value. ReadShownValue
 * reads the plain value first, then may replace it with a RangesValue for a parameter of ranges or
 * a TextOfValue for a named group. The functions after it tell these apart by GetField: a
 * TextOfValue has no field, while a RangesValue keeps its parameter and passes for an ordinary
 * value. Errors travel as codes, with 0 for success.
 */
#include "report/sources/shown_value.h"

#include <algorithm>

#include "formula/variables/value_set.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_data_value.h"
#include "report/fields/special_fields.h"
#include "report/formats/value_formatting.h"
#include "report/objects/group_naming.h"
#include "report/saved/record_store.h"
#include "report/sources/group_at_end.h"

namespace vr {
namespace {

// The field's group, if it is the name of one that is formed on something else than texts.
const RDGroupAreaPair* groupNamedBy(const RDReportDefinition& report, const RDFieldDefinition& field) {
  // Null makes ReadShownValue keep the value as read. The cast below relies on the
  // IsGroupNameField test made here.
  if (!field.IsGroupNameField() || IsStringOrMemoType(field.GetValueType())) return nullptr;
  const auto& name = static_cast<const RDGroupNameFieldDefinition&>(field);
  return name.GetGroupKind() == GroupOwner::Report ? report.GetGroupAreaPair(name.GetGroupNumber()) : nullptr;
}

// A missing end and one whose GetValuePtr fails both give null, so such a failure is not reported
// but counts as no end.
const void* bytesOfEnd(const Ref<DSDataValue>& end) {
  const void* bytes = nullptr;
  return end && !end->GetValuePtr(bytes) ? bytes : nullptr;
}

// What is open at both ends has no value for a page to format, and is a text.
ErrorCode readRanges(DSRecordReader& reader, RDFieldDefinition& parameter, RecordSlot slot,
                     Ref<DSDataValue>& value) {
  std::vector<Ref<DSDataValue>> ends;
  std::vector<uint8_t> infos;
  if (auto e = reader.GetValues(parameter, slot, ends, infos)) return e;
  // Without ranges, value stays what the caller has already read.
  if (infos.empty()) return 0;
  // One end with bytes is enough for a RangesValue. The plain text has neither a field nor a value
  // behind it, so ValueForFormats answers null for it.
  if (std::ranges::any_of(ends, bytesOfEnd))
    value = makeRef<RangesValue>(parameter, std::move(ends), std::move(infos));
  else
    value = makeRef<TextOfValue>("... - ...", nullptr);
  return 0;
}

}  // namespace

// ---- Ranges

RangesValue::RangesValue(RDFieldDefinition& parameter, std::vector<Ref<DSDataValue>> ends,
                         std::vector<uint8_t> infos)
    : DSCachedDataValue(&parameter), ends_(std::move(ends)), infos_(std::move(infos)) {
  // endOf reads both vectors, so this has to wait until the members are set. For the ranges "... -
  // 5, 7 - 9" the loop passes the open start and the value becomes 5.
  const void* first = nullptr;
  for (size_t i = 0; i < ends_.size() && !first; ++i) first = endOf(i);
  SetValue(first);
}

// Ends lie in pairs, the lower at an even index and the upper at an odd one. Index 5 is thus the
// upper end of range 2, and infos_[2] tells whether it is open. An end marked open is null even if
// it has bytes.
const void* RangesValue::endOf(size_t index) const {
  const uint8_t open = index % 2 ? vrRangeNoUpperBound : vrRangeNoLowerBound;
  return infos_[index / 2] & open ? nullptr : bytesOfEnd(ends_[index]);
}

// Every range is written in order with ", " between them. After a failure, text holds what was
// written up to then.
ErrorCode RangesValue::Write(const RDFieldFormatInstance& format, std::string& text) const {
  const FieldType type = GetField()->GetValueType();
  text.clear();
  const auto append = [&](const void* end) -> ErrorCode {
    FLValueFormat shown;
    FLValueBox nowhere;  // So nothing is cut or broken into lines.
    if (end)
      if (auto e = FLValue::FormatShownValue(shown, type, end, format, nowhere)) return e;
    text += end ? shown.GetKeyText() : "...";
    return 0;
  };
  for (size_t i = 0; i < infos_.size(); ++i) {
    const void *start = endOf(2 * i), *end = endOf(2 * i + 1);
    if (i) text += ", ";
    if (auto e = append(start)) return e;
    // A range whose ends are equal is a single value: 5 to 5 is written as "5", not "5 - 5". The
    // values are compared, not the pointers. An open end never gets this far, so a range open at
    // both ends still becomes "... - ...".
    if (start && end && ValueBytes::Copy(type, start) == ValueBytes::Copy(type, end)) continue;
    text += " - ";
    if (auto e = append(end)) return e;
  }
  return 0;
}

// ---- Reading

ErrorCode ReadShownValue(DSRecordReader& reader, RDFieldDefinition& field, Ref<DSDataValue>& value,
                         RecordSlot slot) {
  // This value is also the result wherever a later step finds nothing to replace it with.
  if (auto e = reader.GetValue(field, slot, value)) return e;
  if (field.AllowsRangeValues()) return readRanges(reader, field, slot, value);
  const RDGroupAreaPair* group = groupNamedBy(reader.GetReportDefinition(), field);
  const DSRecordStore* record = reader.GetRecord(slot);
  DSDataSourceBase* source = reader.GetDataSource();
  if (!group || !record || !source) return 0;
  // A value that no formula names is left to ordinary formatting. A null value goes on, because
  // its group may still have a name.
  if (value && !NamingFormulaOf(group->GetGroupOptions())) return 0;
  const auto level = uint16_t(group->GetGroupLevel());
  const std::optional<uint32_t> number = RecordInGroup(*record, level);
  if (!number) return 0;

  GroupPath path;
  std::string name;
  // With a path the group was found, but not its name.
  if (!source->GetGroupPathOfRecord(level, *number, path, &name))
    return path.count ? QMSetError(error::fieldValueNotRead, QMGetCurrentError().code()) : 0;
  const void* bytes = nullptr;
  if (auto e = value ? value->GetValuePtr(bytes) : ErrorCode()) return e;
  // A page keeps the value for longer than the record, so its bytes are copied.
  value = makeRef<TextOfValue>(name, bytes ? makeRef<DSCachedDataValue>(&field, bytes) : nullptr);
  return 0;
}

ErrorCode PeekValue(DSRecordReader& reader, RDFieldDefinition& field, RecordSlot slot,
                    Ref<DSDataValue>& value) {
  // The variables are captured before the read and put back after it, even if the read fails, so
  // that peeking leaves no trace in them. If both the read and the restoring fail, the error of
  // the read is returned.
  Ref<FLVariableValueSet> variables;
  if (field.IsFormulaField() && field.IsEvaluatedWhilePrintingRecords() && reader.GetVariableValues())
    if (auto e = reader.EvaluateVariables(variables, FLValueSetKind::Printing)) return e;
  const ErrorCode failure = reader.GetValue(field, slot, value);
  if (variables)
    if (auto e = reader.RestoreVariables(variables.get()); e && !failure) return e;
  return failure;
}

ErrorCode RepeatsShownValue(DSRecordReader& reader, RDFieldDefinition& field, const DSDataValue& shown,
                            bool& repeats) {
  // A value with a field can be compared by the reader. A text without one may differ from the
  // field's value, so below the previous record's text is read and compared instead.
  if (shown.GetField()) return reader.IsSameAsPrevious(field, repeats);
  repeats = false;
  if (reader.IsFirstRecord()) return 0;
  Ref<DSDataValue> before;
  const void *text = nullptr, *textBefore = nullptr;
  ErrorCode failure = ReadShownValue(reader, field, before, RecordSlot::Previous);
  // If the previous record shows a value with a field, textBefore stays null and the answer is
  // that nothing repeats.
  if (!failure && before && !before->GetField()) failure = before->GetValuePtr(textBefore);
  if (!failure) failure = shown.GetValuePtr(text);
  if (failure) return QMSetError(error::previousValueNotCompared, failure);
  repeats = textBefore && valueText(text) == valueText(textBefore);
  return 0;
}

// A RangesValue has a field and is passed on as it is, so formulas see its first end.
DSDataValue* ValueForFormats(DSDataValue* shown) {
  if (!shown || shown->GetField()) return shown;
  const auto* text = dynamic_cast<const TextOfValue*>(shown);
  return text ? text->GetValue() : nullptr;
}

}  // namespace vr
