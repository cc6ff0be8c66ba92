// What our drivers say of a column that holds nothing but whole numbers, though they read it as numbers: in
// the field's driverWord2. In that of other drivers it is unlikely.
#pragma once
#include "database/drivers/driver_api.h"

namespace vr {

inline constexpr uint16_t kColumnOfWholeNumbers = 0x574E;

namespace info_lib_entry {

// The same of a field of saved data, by its place in their description. Outside libraries lack the entry.
using IsFieldOfWholeNumbers = DriverCode(DriverHandle data, uint16_t field, DriverFlag* isWhole,
                                         DriverMessage);

}  // namespace info_lib_entry

}  // namespace vr
