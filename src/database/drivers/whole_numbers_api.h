// A column may hold nothing but whole numbers although the driver reads it as numbers with decimals. Our
// drivers say so by this value of the field's driverWord2. Other drivers use that word for purposes of their
// own, and hardly ever with this value.
#pragma once
#include "database/drivers/driver_api.h"

namespace vr {

inline constexpr uint16_t kColumnOfWholeNumbers = 0x574E;  // the letters "WN"

namespace info_lib_entry {

// Says the same of a field of an info library's saved data. `field` is its place in their description.
// Outside libraries lack the entry.
using IsFieldOfWholeNumbers = DriverCode(DriverHandle data, uint16_t field, DriverFlag* isWhole,
                                         DriverMessage);

}  // namespace info_lib_entry

}  // namespace vr
