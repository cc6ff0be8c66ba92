// How the engine and a server driver, or its info library, take turns while a record is on its way, so that
// windows go on working.
#pragma once
#include "database/drivers/sql_api.h"

namespace vr::sql_entry {

// Whether the driving table's next record, or the end, has come within this time. Otherwise the read may be
// ended, or the same be asked again. Without this entry, to read a record takes as long as it does.
using SQLIsNextRecordThere = Entry<SQLDataFile, uint32_t /*milliseconds*/, DriverFlag* /*isThere*/>;

}  // namespace vr::sql_entry

namespace vr::info_lib_entry {

// Whether the next row of a query has come within this time, as SQLIsNextRecordThere answers it for a table.
using IsNextDynaSetRecordThere = DriverCode(DriverHandle query, uint32_t milliseconds, DriverFlag* isThere,
                                            DriverMessage);

}  // namespace vr::info_lib_entry
