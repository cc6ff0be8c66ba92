// What our drivers say of a column that holds nothing but whole numbers, though they read it as numbers: in
// the field's driverWord2. In that of other drivers it is unlikely.
#pragma once
#include <cstdint>

namespace vr {

inline constexpr uint16_t kColumnOfWholeNumbers = 0x574E;

}  // namespace vr
