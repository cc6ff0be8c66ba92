// How the engine and a server driver, or its info library, take turns while a record is on its way, so that
// windows go on working.
#pragma once
#include "database/drivers/sql_api.h"

namespace vr::sql_entry {

// Whether the driving table's next record, or the end, has come within this time. If not, the engine asks
// again or ends the read. With a driver that lacks this entry, the read of a record itself waits.
using SQLIsNextRecordThere = Entry<SQLDataFile, uint32_t /*milliseconds*/, DriverFlag* /*isThere*/>;

}  // namespace vr::sql_entry

namespace vr::info_lib_entry {

// Whether the next row of a query has come within this time, as SQLIsNextRecordThere answers it for a table.
using IsNextDynaSetRecordThere = DriverCode(DriverHandle query, uint32_t milliseconds, DriverFlag* isThere,
                                            DriverMessage);

}  // namespace vr::info_lib_entry
