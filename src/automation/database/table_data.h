// What a client hands to a table's driver at run time.
#pragma once
#include "automation/database/database_proxy.h"

namespace vr {

// The data are a client's record set. Other tags are the drivers' own.
inline constexpr uint32_t kRecordSetTag = 3;

// A text goes to the driver with its terminator. An object is taken only as the record set of a table of the
// driver for record sets, which holds it: any other driver would be given, and the report would store, a mere
// address. What is neither answers E_NOTIMPL.
Status SetTableData(DBDatabaseDefinitionProxy&, uint16_t table, uint32_t tag, const VARIANT& data);

}  // namespace vr
