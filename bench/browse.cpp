// The 50,000 different names in 1,000,000 rows, sorted and written out for a list, without the limits of
// browsing. The peer runs SELECT DISTINCT ... ORDER BY in a bare sqlite3_step loop, and fetches each name.
//
//   bench_browse [ROWS]
#include <sqlite3.h>

#include "designer/common/field_values.h"
#include "framework/options/options_store.h"
#include "report/definition/report_definition.h"
#include "report/document/report_template.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "shop_orders.h"
#include "support/orders_report.h"
#include "support/sqlite_rows.h"

using namespace vr;

// 7919 shares no factor with 50,000, so any 50,000 successive rows hold each name once. The
// default million rows repeat each name 20 times; with fewer than 50,000 rows both size checks
// abort.
static constexpr size_t kNames = 50'000;

static size_t namesOfSqlite(sqlite3* database) {
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(database, "SELECT DISTINCT name FROM visits ORDER BY name", -1, &statement, nullptr);
  std::vector<std::string> names;
  // SQLite's text pointer is good only until the next step, so each name is copied into a string
  // before the loop goes on.
  while (sqlite3_step(statement) == SQLITE_ROW)
    names.emplace_back(reinterpret_cast<const char*>(sqlite3_column_text(statement, 0)));
  sqlite3_finalize(statement);
  return names.size();
}

int main(int count, char** arguments) {
  // Goes into the SQL as it stands, so the argument must be a plain number.
  const std::string rows = count > 1 ? arguments[1] : "1000000";
  return measureInFolder("bench_browse", [&](const TestFolder& folder) {
    const std::string path = folder / "visits.db";
    SqliteDatabase file(path);
    // The recursive query counts from 1 to the number of rows. Row 1 gets "Visitor 7919", and row
    // 7 gets "Visitor 5433", as 55,433 wraps at 50,000.
    file.execute(
        "CREATE TABLE visits(id integer PRIMARY KEY, name varchar(30));"
        "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < " +
        rows + ") INSERT INTO visits SELECT i, 'Visitor ' || (i * 7919 % " + std::to_string(kNames) +
        ") FROM n");

    const Kept<RDReportDocument> report = RDReportDocTemplate::GetInstance().CreateNewDocument();
    must(report->OnNewDocument());
    RDReportDefinition& definition = *report->GetReportDefinition();
    addOrdersTables(definition.GetDatabaseDefinition(), {path}, {"visits"});
    RDDatabaseFieldDefinition* name = nullptr;
    checkOrders(definition.GetFieldManager().GetDatabaseField("name", "visits", name));
    // Set before the first timed run: a limit that cut the list short would fail the count below.
    GetDatabaseOptions().MaxNBrowseValues = GetDatabaseOptions().BrowseTimeout = 0;

    // Each side checks its count within the timed run, so a read that ends early aborts and never
    // counts as a fast one.
    compare(
        "browse", "SELECT DISTINCT",
        [&] {
          BrowsedValues values;
          checkOrders(ReadFieldValues(*name, {}, values));
          must(values.size() == kNames);
        },
        [&] { must(namesOfSqlite(file.handle()) == kNames); });
  });
}
