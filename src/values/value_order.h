// The order in which the engine sorts and groups values. Null comes before every other value.
#pragma once
#include "values/field_type.h"

namespace vr {

using StringCompare = int (*)(std::string_view, std::string_view);  // QMStrCmp or QMStrCmpI

// The conditions of groups on a boolean field. Under these, an answer of -1 marks a boundary between the two
// values.
enum BooleanCondition : uint16_t {
  OnAnyChange,
  OnChangeToYes,
  OnChangeToNo,
  OnEveryYes,
  OnEveryNo,
  OnNextIsYes,
  OnNextIsNo,
};
inline constexpr uint16_t kDateTimeBySecond = 8;  // the condition under which date-times compare exactly

struct ValueOrder {
  FieldType type;
  // BooleanCondition, DatePeriod, TimePeriod, or that of QMCompareDateTimesByCondition.
  uint16_t condition = 0;
  bool descending = false;
  StringCompare text = nullptr;  // needed for strings and memos

  // Ascending, and no two different values fall together.
  static constexpr ValueOrder Exact(FieldType type, StringCompare text) {
    return {type, type == FieldType::DateTime ? kDateTimeBySecond : uint16_t(0), false, text};
  }
  int operator()(const void* a, const void* b) const;  // Answers below 0, 0 or above 0. Blobs are all equal.
};

}  // namespace vr
