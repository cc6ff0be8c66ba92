#pragma once
#include <cstdint>

namespace vr {

// What a group belongs to: the report, a column or row of a cross-tab, or the values of a chart or map.
enum class GroupOwner : int32_t { None = -1, Report, Column, Row, DetailValueGrid };

}  // namespace vr
