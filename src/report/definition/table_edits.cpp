/*
 * Passes each change of a table on to the report's database definition, and marks the report as
 * modified once that has succeeded. A failed change returns its error and leaves the mark as it
 * was.
 */
#include "report/definition/table_edits.h"

#include "database/definition/database_definition.h"
#include "report/definition/report_definition.h"

namespace vr {

ErrorCode SetTableSessionInfo(RDReportDefinition& report, uint16_t table, const DBSessionInfo& info,
                              bool allTables) {
  // The early return keeps a refused change from making the report look edited.
  if (auto e = report.GetDatabaseDefinition().SetTableSessionInfo(table, info, allTables)) return e;
  report.MarkModified();
  return 0;
}

ErrorCode SetTableLogOnInfo(RDReportDefinition& report, uint16_t table, const TableLogOn& info,
                            bool allTables) {
  if (auto e = report.GetDatabaseDefinition().SetTableLogOnInfo(table, info, allTables)) return e;
  report.MarkModified();
  return 0;
}

ErrorCode SetTableLocation(RDReportDefinition& report, uint16_t table, const DBTableLocation& location) {
  if (auto e = report.GetDatabaseDefinition().SetTableLocation(table, location)) return e;
  report.MarkModified();
  return 0;
}

}  // namespace vr
