/*
 * Decides once per field whether its bytes can be taken straight from a record, and prepares the
 * feeders that pass such values to summaries. Without a usable place `leastRecordSize_` stays at
 * SIZE_MAX, so `Read` sends every record to `ask`.
 */
#include "engine/totals/record_field.h"

#include "report/sources/data_source_base.h"

namespace vr {

RecordField::RecordField(RDFieldDefinition* field, DSDataSourceBase* source) : field_(field) {
  if (!field) return;
  const FieldType type = field->GetValueType();
  ValueDescription description;
  const bool placed = source && !source->DescribeValue(*field, description) &&
                      description.origin == ValueDescription::Origin::Record &&
                      description.place.type == type && (type == FieldType::String || FixedSizeOf(type));
  place_.type = type;
  if (!placed) return;
  place_ = description.place;
  const size_t length = std::max({FixedSizeOf(type), place_.length, uint16_t(1)});
  // The record must hold both the value and its presence bit: offset 10 with 4 bytes and bit 90
  // needs max(14, 12) = 14.
  leastRecordSize_ = std::max<size_t>(place_.offset + length, place_.presenceBit / 8u + 1);
  nullStaysNull_ = !source->ConvertsNullToDefault();
}

ErrorCode RecordField::ask(DSRecordStore& record, RecordValue& value) const {
  value = {};
  const RecordBytes& bytes = place_.inFormulaRecord ? record.formulas : record.record;
  // If a default may replace null, the record itself must be asked.
  if (!field_ || (nullStaysNull_ && bytes.size() >= leastRecordSize_ && !place_.isPresent(bytes.data())))
    return 0;
  if (auto e = record.GetValue(*field_, value.holder); e || !value.holder) return e;
  return value.holder->GetValuePtr(value.bytes);
}

SummaryFeeder::SummaryFeeder(const DSSummaryInfoList& infos, uint16_t index, DSDataSourceBase* source)
    : index_(index),
      firstRecordOnly_(infos[index].firstRecordOnly),
      hasSecond_(infos[index].GetKind().hasSecondField()) {
  const DSSummaryInfo& info = infos[index];
  // For a percentage `value_` reads null, so `Feed` adds nothing.
  if (!info.IsPercentage()) value_ = {info.GetValueField(), source};
  if (hasSecond_) second_ = {info.GetSecondField(), source};
}

}  // namespace vr
