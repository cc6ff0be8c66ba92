// The values that a client hands over for the parameters of a stored procedure, as plain objects.
#pragma once
#include <optional>
#include <span>

#include "database/drivers/sql_params.h"
#include "framework/base/object.h"
#include "platform/com/variant.h"
#include "values/value_bytes.h"

namespace vr {

struct IParameterValue;

struct DBConvertedValue {
  FieldType type = FieldType::Number;  // Or String, DateTime or Boolean.
  ValueBytes bytes;
};
// An empty variant and a missing argument are the number 0. A time without a date has day 0. Nothing for a
// variant of any other type than those four.
std::optional<DBConvertedValue> DBConvertParamVariant(const VARIANT&);

// One value, or one range. Nobody looks these items up by what they refer to, so RefersTo says yes to all.
struct DBParamValueItem : QMAssociationItem {
  explicit DBParamValueItem(IParameterValue&);  // What the object fails to give is left out.
  bool RefersTo(const void*) const override { return true; }

  std::optional<DBConvertedValue> start, end;
  bool isRange = false;
  uint8_t rangeInfo = 0;  // VRRangeInfo
};

// The values of one parameter.
struct DBParamValueItemSet : QMAssociationItem {
  explicit DBParamValueItemSet(std::string parameterName) : name(std::move(parameterName)) {}
  void SetItems(std::vector<DBParamValueItem> given) { items = std::move(given); }
  bool RefersTo(const void*) const override { return true; }

  std::vector<DBParamValueItem> items;
  std::string name;
};

// The sets in the form in which a table is given its caller's values. A set without any value is null.
// Nothing when the values of a set differ in their types.
std::optional<DBParamList> DBParamListFrom(std::span<const DBParamValueItemSet>);

}  // namespace vr
