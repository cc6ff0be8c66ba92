// The order of the values that a parameter offers.
#pragma once
#include "framework/base/text.h"
#include "report/fields/parameter_field.h"
#include "values/value_order.h"

namespace vr {

// Two orders that the object model lacks, but that files and dialogs have.
inline constexpr auto kEarliestFirst = VRParameterPicklistSortMethod(5),
                      kLatestFirst = VRParameterPicklistSortMethod(6);

// How a value is shown and typed, whole: a currency amount as a number, a text of any length.
std::string ParameterValueText(FieldType, const ValueBytes&);

struct PickListOrder {
  FieldType type = FieldType::String;
  VRParameterPicklistSortMethod method = vrNoSort;
  bool onDescription = false;
  StringCompare compare = QMStrCmp;

  // Adds values as if one came after the other: each goes before the first that must follow it, and replaces
  // one with the same text. Those that are there keep their places. What cannot be compared, as a description
  // that is no number, stays behind the value that was last when it came.
  void Merge(std::vector<ParameterDefault>& list, std::vector<ParameterDefault> added) const;

 private:
  bool appliesToType() const;
};

}  // namespace vr
