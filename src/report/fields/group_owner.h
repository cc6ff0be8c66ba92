#pragma once
#include <cstdint>

namespace vr {

// Whose group it is.
enum class GroupOwner : int32_t { None = -1, Report, Column, Row, DetailValueGrid };

}  // namespace vr
