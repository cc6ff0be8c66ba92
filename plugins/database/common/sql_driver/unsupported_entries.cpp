// Every SQL driver must have these entries, whether or not its databases have what they are for.
#include "database/drivers/sql_api.h"

namespace vr::sql {

// A connection that the host has opened belongs to a library that this driver does not know.
VR_DRIVER_ENTRY(sql_entry, SQLLogOnSQLServerWithPrivateInfo)
(SQLServerLogOnBlock*, SQLSession*, void*, DriverMessage) {
  return DriverCode::NotSupported;
}

// The engine has its own dialog for this.
VR_DRIVER_ENTRY(sql_entry, SQLChooseSQLTable)(SQLSession, SQLServerLogOnBlock*, char*, DriverMessage) {
  return DriverCode::NotSupported;
}

// Indexes are no files of their own.
VR_DRIVER_ENTRY(sql_entry, SQLOpenDataAndIndexFileIfRecog)
(SQLSession, SQLServerLogOnBlock*, const char*, const char*, DriverFlag*, SQLDataFile*, const char**,
 DriverMessage) {
  return DriverCode::NotSupported;
}

// SQLCanUseRecordLocking and SQLCanUseFileLocking say no.
VR_DRIVER_ENTRY(sql_entry, SQLUseRecordLocking)(SQLDataFile, DriverMessage) {
  return DriverCode::NotSupported;
}

VR_DRIVER_ENTRY(sql_entry, SQLUseFileLocking)(SQLDataFile, DriverMessage) {
  return DriverCode::NotSupported;
}

// All memos of this driver are persistent ones.
VR_DRIVER_ENTRY(sql_entry, SQLFetchMemoField)(const std::byte*, char**, DriverMessage) {
  return DriverCode::NotSupported;
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeMemoField)(char**, DriverMessage) {
  return DriverCode::NotSupported;
}

// The entries below belong to the description levels below 4, which the engine does not use with this driver.
VR_DRIVER_ENTRY(sql_entry, SQLFetchTableParamInfo)(SQLDataFile, SQLParamList**, DriverMessage) {
  return DriverCode::NotSupported;
}

VR_DRIVER_ENTRY(sql_entry, SQLPromptForTableParams)(const SQLParamList*, SQLParamList**, DriverMessage) {
  return DriverCode::NotSupported;
}

VR_DRIVER_ENTRY(sql_entry, SQLFreeTableParamInfo)(SQLParamList**, DriverMessage) {
  return DriverCode::NotSupported;
}

VR_DRIVER_ENTRY(sql_entry, SQLBuildAndExecSQLQueryVer20)
(SQLSession, SQLServerLogOnBlock*, const SQLDataFile*, const DataFileInfo* const*, SQLParamList* const*,
 const SQLSortFields*, const IndexInfo* const*, const LookupOptions* const*, uint16_t,
 const SQLQueryTableRecord* const*, uint16_t, const SQLLink* const*, uint16_t, DriverFlag, DriverFlag,
 const SQLUserClauses*, SQLGeneratedClauses*, DriverMessage) {
  return DriverCode::NotSupported;
}

}  // namespace vr::sql
