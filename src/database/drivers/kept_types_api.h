// A report keeps the types and lengths that the columns of its query had when it was designed. What the query
// gives later may have others: a column was altered, or a text has become longer than all before.
#pragma once
#include "database/drivers/info_lib_api.h"

namespace vr::info_lib_entry {

// Comes between a query and the saved data that are made of its rows. Their fields get these types and
// lengths, where a name is the same but for its letter case, which stays as it was. `differ` tells whether
// there may be values that do not fit. Fields that may change get new types and lengths instead, but a string
// becomes no memo, and no memo a string. Outside libraries lack the entry.
using KeepFieldTypes = DriverCode(DriverHandle query, const SavedDataFieldRecord* const* fields,
                                  uint16_t fieldCount, DriverFlag mayChange, DriverFlag* differ,
                                  DriverMessage);

// In a record, this flag of a field stands for a value that does not fit. It only matters to a report that
// uses the field.
inline constexpr DriverFlag kMisfit = 2;
// Fails with a message about the first such value of the field.
using RefuseMisfit = DriverCode(DriverHandle data, uint16_t field, DriverMessage);

}  // namespace vr::info_lib_entry
