#include "engine/totals/group_name.h"

#include "engine/totals/totaller_info.h"
#include "report/formats/default_formats.h"
#include "report/formats/value_formatting.h"
#include "values/format.h"
#include "values/literal.h"

namespace vr {
namespace {

ErrorCode format(FieldType type, const void* value, const RDFieldFormatInstance& with, std::string& text) {
  FLValueFormat formatted;
  if (auto e = FLValue::FormatPlain(formatted, type, value, with)) return e;
  text = formatted.GetKeyText();
  return 0;
}

std::string nameForKey(const RDGroupOptions& options, double key) {
  if (key == DSGroupSubtotalInfo::kTopNOthersKey) return options.GetTopNOthersName();
  if (key == DSGroupSubtotalInfo::kOthersKey) return options.GetSpecifiedOthersName();
  const RDValueRangeList* named = options.GetSpecifiedGroups();
  const double count = named ? double(named->ranges.size()) : 0, index = key / kNumberScale + count + 1;
  return index >= 0 && index < count ? named->ranges[size_t(index)].name : "";
}

}  // namespace

ErrorCode FormatGroupValue(FieldType type, const void* value, std::optional<int32_t> condition,
                           std::string& text) {
  text.clear();
  if (!value) return 0;
  if (IsStringOrMemoType(type)) {
    text = valueText(value);
    return 0;
  }
  const bool hasPeriods = type == FieldType::Date || type == FieldType::Time || type == FieldType::DateTime;
  if (!condition || !hasPeriods) return format(type, value, defaultFormatFor(type), text);

  RDFieldFormat ofPeriod;
  RDDefaultFieldFormats::GetInstance().CopyDefaultInto(ofPeriod, type);
  const ValueBytes start = FLValue::GroupValueForCondition(value, type, *condition, false, &ofPeriod);
  return format(type, start.data(), *ofPeriod.values(), text);
}

ErrorCode MakeGroupNameText(const RDGroupOptions& options, std::optional<double> key, const void* value,
                            std::string& text) {
  if (key && *key != DSGroupSubtotalInfo::kOwnGroupKey) {
    text = nameForKey(options, *key);
    return 0;
  }
  const RDFieldDefinition* field = options.GetConditionField();
  if (!field) {
    text.clear();
    return 0;
  }
  return FormatGroupValue(field->GetValueType(), value, options.GetCondition(), text);
}

}  // namespace vr
