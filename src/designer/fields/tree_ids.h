// The ids of trees of fields that a dialog makes over a place of its template, and which no template can
// name.
#pragma once
#include <cstdint>

namespace vr {

inline constexpr uint16_t kFieldTreeId = 16407;
inline constexpr uint16_t kChartFieldTreeId = 17435;  // in the Chart Expert

}  // namespace vr
