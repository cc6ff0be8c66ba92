// What the database of a report can do for it.
#pragma once
#include "database/access/opened_database.h"

namespace vr {

// Asks the driver of the first table, logging on if necessary; a failure to do so is error::serverNotOpened.
// Without tables, and when the driver does not know, the answer is no. A data file's driver can only be
// loaded, read ranges, sort and select. Sorts, Selects, NullTests, OrConditions and Distinct are no when the
// read needs local processing. Besides:
//
//   Sorts      Yes says that the records come in the order of the last request.
//   Selects    Yes says that exactly the records of its selection come, and as groups if it had any.
//   NullTests  It is no when the report turns nulls into default values.
//   Distinct   It is no when a memo or a blob is read.
//
// Also: DBTableSupportsCapability2, 7, 9 to 14, DBTableGetCapability8Text.
ErrorCode DBDefServerCan(DBOpenedDatabase&, SQLCapability, bool& can);
// Whether it has both Groups and Selects.
ErrorCode DBDefCanGroupOnServer(DBOpenedDatabase&, bool& can);
// Whether it could group another request, whatever the last one lacked. So the report may ask for it.
ErrorCode DBDefMayGroupOnServer(DBOpenedDatabase&, bool& can);

// Asks a driver for SQLCapability::OfLibrary, without logging on. One that cannot be loaded says no.
ErrorCode DBServerDriverSupportsCapability15(std::string_view driverName, bool& can);

enum class DBProcedures { Count, Skip };
// Whether the tables lie in more than one place, or one is a stored procedure. A yes is noted in
// `localProcessing`.
bool DBDefNeedsLocalProcessing(DBOpenedDatabase&, DBProcedures = DBProcedures::Count);

}  // namespace vr
