#pragma once
#include <cstdint>

namespace vr {

// The ReportSettings::dataKind of a report that is made of a cube.
inline constexpr int32_t kOlapData = 16;

}  // namespace vr
