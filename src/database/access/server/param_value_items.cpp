/*
 * Turns the variants of a client into the typed parameter list that a table read is given. An
 * IParameterValue is read into an item of start, end and range flags, each value going through
 * DBConvertParamVariant. DBParamListFrom then makes one parameter of each set, in the order of the
 * sets, and a single set that fails leaves no list.
 */
#include "database/access/server/param_value_items.h"

#include <algorithm>

#include "framework/base/date.h"
#include "framework/base/decimal.h"
#include "model/IParameterValue.h"
#include "model/enums.h"
#include "platform/system/time.h"

namespace vr {
namespace {

// VT_EMPTY belongs here because its change to VT_R8 gives 0. A missing argument takes the same way
// once it has been replaced by an empty Variant.
constexpr VarType kNumberVariants[] = {VT_EMPTY, VT_I1,  VT_I2,   VT_I4, VT_I8, VT_INT, VT_UI1,    VT_UI2,
                                       VT_UI4,   VT_UI8, VT_UINT, VT_R4, VT_R8, VT_CY,  VT_DECIMAL};

std::optional<DBConvertedValue> convertedMoment(DATE date) {
  const auto moment = systemTime(date);
  if (!moment) return {};
  // 0.75 is 18:00 without a date, so its day becomes 0, while 1.25 keeps its day.
  DateTime value = dateTimeOf(*moment);
  // The date counts days, and the time is its fraction.
  if (const bool hasDay = date <= -1 || date >= 1; !hasDay) value.day = 0;
  return DBConvertedValue{FieldType::DateTime, ValueBytes::Of(value)};
}

SQLDataType sqlTypeFor(FieldType type) {
  switch (type) {
    case FieldType::Number: return SQLDataType::Double;
    case FieldType::DateTime: return SQLDataType::Timestamp;
    case FieldType::Boolean: return SQLDataType::Bit;
    default: return SQLDataType::LongVarChar;
  }
}

std::optional<DBParamDesc> paramOf(const DBParamValueItemSet& set) {
  std::vector<FieldType> types;
  // Notes the type of a value that is there. Absent values so have no say in whether the types
  // agree.
  const auto bytesOf = [&](const std::optional<DBConvertedValue>& value) {
    if (!value) return std::string();
    types.push_back(value->type);
    return std::string(static_cast<const char*>(value->bytes.data()), value->bytes.size());
  };
  std::vector<PhysDbParamValue> values;
  for (const DBParamValueItem& item : set.items) {
    // A bound that the flags declare open is passed as empty text, even if the item holds a value
    // for it.
    const bool hasStart = !(item.rangeInfo & vrRangeNoLowerBound),
               hasEnd = !(item.rangeInfo & vrRangeNoUpperBound);
    if (item.start || item.end)
      values.push_back({hasStart ? bytesOf(item.start) : "", hasEnd ? bytesOf(item.end) : "", item.isRange,
                        item.rangeInfo});
  }
  // The first value decides the type. A set without values passes the check below with 0 == 0 and
  // goes on as a String.
  const FieldType type = types.empty() ? FieldType::String : types[0];
  DBParamDesc param{.sqlType = sqlTypeFor(type), .name = set.name, .valueKind = type, .nullAllowed = true};
  if (size_t(std::ranges::count(types, type)) != types.size() || !param.SetValuesFromList(values, type))
    return {};
  return param;
}

}  // namespace

std::optional<DBConvertedValue> DBConvertParamVariant(const VARIANT& given) {
  Variant value;
  // The copy follows a VT_BYREF variant, so the types tested below are those of the value itself.
  if (failed(VariantCopyInd(&value, &given))) return {};
  if (value.vt == VT_ERROR && value.scode == Variant::missing().scode) value = Variant();
  if (std::ranges::count(kNumberVariants, value.vt)) {
    if (failed(value.changeType(VT_R8))) return {};
    return DBConvertedValue{FieldType::Number, ValueBytes::Of(toHundredths(value.dblVal))};
  }
  switch (value.vt) {
    case VT_BSTR: return DBConvertedValue{FieldType::String, ValueBytes::OfText(value.text())};
    case VT_DATE: return convertedMoment(static_cast<const VARIANT&>(value).date);
    // VARIANT_TRUE is -1, so the comparison is needed to store 1 and not 0xFFFF.
    case VT_BOOL: return DBConvertedValue{FieldType::Boolean, ValueBytes::Of(uint16_t(value.boolVal != 0))};
    default: return {};
  }
}

DBParamValueItem::DBParamValueItem(IParameterValue& object) {
  Variant value;
  if (succeeded(object.get_StartValue(value.out()))) start = DBConvertParamVariant(value);
  VARIANT_BOOL range = 0;
  isRange = succeeded(object.get_RangeValue(&range)) && range;
  // A single value keeps rangeInfo 0 and has no end.
  if (!isRange) return;
  if (VRRangeInfo info{}; succeeded(object.get_rangeInfo(&info))) rangeInfo = uint8_t(info);
  if (succeeded(object.get_EndValue(value.out()))) end = DBConvertParamVariant(value);
}

std::optional<DBParamList> DBParamListFrom(std::span<const DBParamValueItemSet> sets) {
  DBParamList params;
  for (const DBParamValueItemSet& set : sets) {
    auto param = paramOf(set);
    if (!param) return {};
    params.push_back(std::move(*param));
  }
  return params;
}

}  // namespace vr
