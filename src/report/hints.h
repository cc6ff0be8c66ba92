// What fields, groups and alerts tell their dependents, beyond the hints of framework/base/object.h.
#pragma once
#include <cstdint>

namespace vr {

enum ReportHint : int32_t {
  HintGroupNumberChanged = 11,  // value: the old number
  HintGroupConditionChanged = 12,
  HintEvaluationLevelChanged = 14,  // value: the old level
  HintSearchEnded = 15,             // search formulas lose their text
  HintParameterOptionsChanged = 1065,
  HintNameChanged = 1066,  // also follows a new value type
  HintAlertRenamed = 2006,
  HintStale = 65535,  // it changed, and cannot say how yet
};

}  // namespace vr
