// A client's new report over one table of a real database.
#pragma once
#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "support/linked_tables.h"
#include "support/sample_database.h"

namespace vr {

inline client::Report newReportOver(const SampleDatabase& database, const char* table,
                                    const client::Application& application = client::Application::create()) {
  const client::Report report = application.NewReport();
  report.Database().Tables().Add(table, {}, {}, {}, kSqlDriver, database.server());
  return report;
}

}  // namespace vr
