/*
 * Turns a group's key or value into its name, as a text or as a typed value. A null value gives an
 * empty text, a named group takes its name from the options, and other groups get their formatted
 * value, in which a date stands for its whole period. For a grid node, NodeGroup reads the node's
 * values first and then chooses between these sources, so Read has to come before its other
 * methods.
 */
#include "engine/totals/group_name.h"

#include "engine/totals/totaller_info.h"
#include "report/definition/formula_interface.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_data_value.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/fields/whole_numbers.h"
#include "report/formats/default_formats.h"
#include "report/formats/value_formatting.h"
#include "report/objects/group_options.h"
#include "values/format.h"
#include "values/literal.h"

namespace vr {
namespace {

ErrorCode format(FieldType type, const void* value, const RDFieldFormatInstance& with, std::string& text) {
  FLValueFormat formatted;
  FLValueBox nowhere;
  if (auto e = FLValue::FormatShownValue(formatted, type, value, with, nowhere)) return e;
  // The text is set only once formatting has succeeded, so on an error it stays as this function
  // got it.
  text = formatted.GetKeyText();
  return 0;
}

// Writes an amount in the report's currency, wherever the report is read.
ErrorCode formatCurrency(const RDFieldDefinition& field, const void* value, std::string& text) {
  // Where the report, its document, the interface or its currency format is absent, the type's
  // default format serves instead.
  const RDReportDefinition* report = field.GetReportDefinition();
  RDReportDocument* document = report ? report->GetDocument() : nullptr;
  RDReportFormulaInterface* host = document ? document->GetFormulaInterface() : nullptr;
  RDFieldFormatInstance with = defaultFormatFor(FieldType::Currency);
  if (const RDNumericFieldFormatInstance* own = host ? host->GetCurrencyFormat() : nullptr)
    with.currency = std::make_shared<RDNumericFieldFormatInstance>(*own);
  return format(FieldType::Currency, value, with, text);
}

// The keys of n named groups are -(n + 1) to -2, in their order.
std::string nameForKey(const RDGroupOptions& options, double key) {
  if (key == DSGroupSubtotalInfo::kTopNOthersKey) return options.GetTopNOthersName();
  if (key == DSGroupSubtotalInfo::kOthersKey) return options.GetSpecifiedOthersName();
  const RDValueRangeList* named = options.GetSpecifiedGroups();
  // Keys are multiplied by kNumberScale, which is divided out here. With three ranges, -4 gives -4
  // + 3 + 1 = 0, the first, and -2 gives 2, the last. A key of -1 would give 3, which is out of
  // range, and so an empty name.
  const double count = named ? double(named->ranges.size()) : 0, index = key / kNumberScale + count + 1;
  return index >= 0 && index < count ? named->ranges[size_t(index)].name : "";
}

bool isCalledByLastDate(const RDGroupOptions& options) {
  const GroupOwner owner = options.GetOwnerKind();
  return (owner == GroupOwner::Row || owner == GroupOwner::Column) && options.groupFlags[kLastDateFlag];
}

}  // namespace

ErrorCode FormatGroupValue(FieldType type, const void* value, std::optional<int32_t> condition,
                           std::string& text, bool byLast) {
  text.clear();
  if (!value) return 0;
  if (IsStringOrMemoType(type)) {
    text = valueText(value);
    return 0;
  }
  if (!condition || !IsMomentType(type)) return format(type, value, defaultFormatFor(type), text);

  // GroupValueForCondition gets a pointer to this format, so it is handed a copy and the shared
  // default stays as it is.
  RDFieldFormat ofPeriod;
  RDDefaultFieldFormats::GetInstance().CopyDefaultInto(ofPeriod, type);
  const ValueBytes named = FLValue::GroupValueForCondition(value, type, *condition, byLast, &ofPeriod);
  return format(type, named.data(), *ofPeriod.values(), text);
}

ErrorCode MakeGroupNameText(const RDGroupOptions& options, std::optional<double> key, const void* value,
                            std::string& text) {
  // The key kOwnGroupKey leaves the name to the group's own value, just as no key does.
  if (key && *key != DSGroupSubtotalInfo::kOwnGroupKey) {
    text = nameForKey(options, *key);
    return 0;
  }
  const RDFieldDefinition* field = options.GetConditionField();
  if (!field) {
    text.clear();
    return 0;
  }
  const FieldType type = field->GetValueType();
  // A null value passes over this case and the next, and becomes an empty text in
  // FormatGroupValue.
  if (type == FieldType::Number && value)
    return format(type, value, defaultFormatFor(formatTypeOf(*field)), text);
  if (type == FieldType::Currency && value) return formatCurrency(*field, value, text);
  return FormatGroupValue(type, value, options.GetCondition(), text, isCalledByLastDate(options));
}

namespace {

// What a node of a grid says of its group.
struct NodeGroup {
  std::array<const void*, 3> bytes{};  // the last is what the name's formula says
  std::optional<double> key;           // what the ordering formula says, where that decides on the name
  bool isOthers;

  // Where there is a key, the first place holds what the key was read from and the second the
  // group's value. Without a key, the first place holds the value itself.
  const void* value() const { return bytes[key ? 1 : 0]; }
  bool isNamed() const {
    return (bytes[2] && !isOthers) || (key && *key != DSGroupSubtotalInfo::kOwnGroupKey);
  }

  ErrorCode Read(const RDGroupOptions& options, const GridNodeValues& values) {
    // An absent value leaves its place null. The pointers are got from the values, which have to
    // outlive their use here.
    for (size_t i = 0; i < values.size(); ++i)
      if (auto e = values[i] ? values[i]->GetValuePtr(bytes[i]) : ErrorCode()) return e;
    // The others group gets its key whatever its formulas say. A null ordering value sets no key,
    // so value() stays with the first place, which is null.
    if (isOthers)
      key = DSGroupSubtotalInfo::kTopNOthersKey;
    else if (options.GetSortDirection() == vrSpecifiedOrder && bytes[0])
      key = DSDataValue::ToDouble(values[0]->GetField()->GetValueType(), bytes[0]);
    return 0;
  }
  ErrorCode MakeText(const RDGroupOptions& options, const GridNodeValues& values, std::string& text) const {
    if (bytes[2] && !isOthers)
      return FormatGroupValue(values[2]->GetField()->GetValueType(), bytes[2], {}, text);
    return MakeGroupNameText(options, key, value(), text);
  }
};

}  // namespace

ErrorCode GetGroupNameText(const RDGroupOptions& options, const GridNodeValues& values, bool isOthers,
                           std::string& text) {
  NodeGroup group{.isOthers = isOthers};
  if (auto e = group.Read(options, values)) return e;
  return group.MakeText(options, values, text);
}

ErrorCode GetGroupNameValue(const RDGroupOptions& options, const GridNodeValues& values, bool isOthers,
                            Ref<DSDataValue>& name) {
  name = nullptr;
  NodeGroup group{.isOthers = isOthers};
  if (auto e = group.Read(options, values)) return e;
  RDFieldDefinition* field = options.GetGroupNameField();
  // A null value gives no name, unless a formula or a key names the group all the same.
  if (!field || (!group.isNamed() && !group.value())) return 0;

  // The name's field would look for this group in the report to tell the same.
  const RDFieldDefinition* grouped = options.GetConditionField();
  const FieldType type = (grouped ? grouped : field)->GetValueType();
  const bool isText = IsStringOrMemoType(type);
  // Only an unnamed group of another type than text keeps a typed value. A date in a group by
  // month becomes a moment of that month, while a named group of dates goes on to the text below.
  if (!isText && !group.isNamed()) {
    const ValueBytes moment = FLValue::GroupValueForCondition(group.value(), type, options.GetCondition(),
                                                              isCalledByLastDate(options));
    name = makeRef<DSCachedDataValue>(field, moment);
    return 0;
  }
  std::string text;
  if (auto e = group.MakeText(options, values, text)) return e;
  name = makeRef<DSCachedDataValue>(isText ? field : nullptr, ValueBytes::OfText(text));
  return 0;
}

}  // namespace vr
