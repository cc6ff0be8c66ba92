// A report over the tables of a real database, which a client has chosen. What fails here fails the test.
#pragma once
#include "framework/base/variant.h"
#include "model/IReport.h"
#include "output/print/print_export_job.h"
#include "platform/com/safe_array.h"
#include "support/client.h"
#include "support/sample_database.h"
#include "support/test_report.h"

namespace vr {

// The values of these fields in the records that the report selects.
inline TextRows rowsOf(RDReportDocument& report, const std::vector<std::string>& names) {
  std::vector<RDFieldDefinition*> fields;
  std::vector<FieldReference> uses;
  for (const std::string& name : names) {
    // The fields are looked up by name one at a time, and an unknown name throws here, before any
    // record is read.
    RDFieldDefinition* field = nullptr;
    must(report.GetReportDefinition()->GetFieldManager().FindFieldByName(name, field));
    uses.emplace_back(nullptr, fields.emplace_back(field));
  }
  PrintExportJob* job = nullptr;
  must(report.GetPrintExportJob(job));
  // At most 1000 rows are asked for. Afterwards count is taken as the number of rows that came.
  int32_t count = 1000;
  Variant all;
  CHECK(job->GetNextRows(1, count, &all, fields, IReport::iid) == S_OK);
  // Without an array there are no rows, whatever count says, so the loops below never touch
  // parray.
  TextRows texts(size_t(all.vt & VT_ARRAY ? count : 0));
  for (int32_t row = 0; row < int32_t(texts.size()); ++row)
    for (int32_t column = 0; column < int32_t(fields.size()); ++column) {
      const int32_t place[] = {row, column};
      Variant value;
      REQUIRE(SafeArrayGetElement(all.parray, place, &value) == S_OK);
      texts[size_t(row)].push_back(value.text());
    }
  return texts;
}

// Starts from an empty list: the constructor deletes the table at position 1 until Count is 0. It
// keeps a reference to the report, which must outlive it. The order of the members matters, since
// tables is got from database.
struct ClientTables {
  explicit ClientTables(RDReportDocument& report)
      : report(report),
        database(report.GetReportDefinition()->GetDatabaseDefinition()),
        tables(database("Tables")) {
    while (tables("Count").lVal) REQUIRE(tables.call("Delete", {1}) == S_OK);
  }

  HRESULT add(const char* table, const SampleDatabase& from) const {
    const Variant none = Variant::missing();
    // Arguments go by position, so the missing ones hold their places. SQLite needs no more than
    // the server, while the other call adds a user and a password. The result goes back unchecked,
    // for the caller to judge.
    if (from.isSqlite()) return tables.call("Add", {table, none, none, none, "x2sodbc.dll", from.server()});
    return tables.call("Add", {table, none, none, none, "x2sodbc.dll", from.server(), none, none,
                               kPostgresUser, kPostgresPassword});
  }
  // Without `values`, the user is asked for them.
  HRESULT addProcedure(const char* name, const SampleDatabase& from,
                       const Variant& values = Variant::missing()) const {
    const Variant none = Variant::missing();
    // The values are the eleventh argument, after the PostgreSQL log-on.
    return tables.call("AddStoredProcedure", {name, none, none, 2, "x2sodbc.dll", from.server(), none, none,
                                              kPostgresUser, kPostgresPassword, values});
  }
  // Positions count from 1.
  NamedClient table(int32_t position) const { return NamedClient(tables("Item", {position})); }

  TextRows rows(const std::vector<std::string>& names) const { return rowsOf(report, names); }

  RDReportDocument& report;
  const NamedClient database, tables;
};

}  // namespace vr
