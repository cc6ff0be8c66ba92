// Changes of a report's tables, which mark it as modified.
#pragma once
#include <cstdint>

#include "platform/base/error.h"

namespace vr {

class RDReportDefinition;
struct DBSessionInfo;
struct DBTableLocation;
struct TableLogOn;

// With `allTables` a change also goes to the tables that agree with this one in what is changed.
ErrorCode SetTableSessionInfo(RDReportDefinition&, uint16_t table, const DBSessionInfo&,
                              bool allTables = false);
ErrorCode SetTableLogOnInfo(RDReportDefinition&, uint16_t table, const TableLogOn&, bool allTables = false);
ErrorCode SetTableLocation(RDReportDefinition&, uint16_t table, const DBTableLocation&);

// The parameters of stored procedures are bound by DBDatabaseDefinition::BindParameter, which is also called
// BindDatabaseParameter and SetDatabaseString3.

}  // namespace vr
