// 200 tables of 30 columns, each of which refers to the one before it: from their log-on until they are
// linked by their foreign keys and arranged. The peer reads all columns and foreign keys with SQLite's
// pragmas.
#include <sqlite3.h>

#include "designer/linking/link_set.h"
#include "framework/options/options_store.h"
#include "shop_orders.h"
#include "support/linked_tables.h"
#include "support/sqlite_rows.h"

using namespace vr;

namespace {

// The checks below follow from these: 200 tables have 6,000 columns and, since the first refers to
// none, 199 foreign keys.
constexpr int kTables = 200, kColumns = 30;

std::string tableName(int number) {
  return "table" + std::to_string(number);
}

std::string statements() {
  std::string text = "BEGIN;";
  for (int table = 0; table < kTables; ++table) {
    text += "CREATE TABLE " + tableName(table) + "(id integer PRIMARY KEY";
    // Counts from 1, because `id` is the first of the 30 columns.
    for (int column = 1; column < kColumns; ++column) text += ", column" + std::to_string(column) + " int";
    // Names no column of the other table, so the key refers to its primary key, `id`.
    if (table) text += ", FOREIGN KEY (column7) REFERENCES " + tableName(table - 1);
    text += ");";
  }
  return text + "COMMIT";
}

// Sessions are released first, so that the measured time includes the log-on. The link set is new
// in each call and starts without links; the 199 it must end with are one for each foreign key.
void link(LinkedTables& tables) {
  must(tables.definition.ReleaseSessions());
  LinkSet set(std::make_unique<ReportLinkContext>(tables.database));
  for (DBTableItemBase* table : set.CollectTables(LinkSet::AllTables)) set.AddBox(*table);
  set.SmartLinkAll(LinkSet::OtherWay::Never);
  must(set.GetLinks().size() == kTables - 1);
}

// Fetches each value as text, so that the peer really reads the rows. A query that cannot be
// prepared counts as no rows, which the check in `readPragmas` then catches.
int countRows(sqlite3* database, const std::string& query) {
  sqlite3_stmt* rows = nullptr;
  sqlite3_prepare_v2(database, query.c_str(), -1, &rows, nullptr);
  int count = 0;
  for (; sqlite3_step(rows) == SQLITE_ROW; ++count)
    for (int column = 0; column < sqlite3_column_count(rows); ++column) sqlite3_column_text(rows, column);
  sqlite3_finalize(rows);
  return count;
}

void readPragmas(const std::string& path) {
  sqlite3* database = nullptr;
  sqlite3_open_v2(path.c_str(), &database, SQLITE_OPEN_READONLY, nullptr);
  int columns = 0, keys = 0;
  for (int table = 0; table < kTables; ++table) {
    columns += countRows(database, "PRAGMA table_info(" + tableName(table) + ")");
    keys += countRows(database, "PRAGMA foreign_key_list(" + tableName(table) + ")");
  }
  sqlite3_close(database);
  must(columns == kTables * kColumns && keys == kTables - 1);
}

}  // namespace

int main() {
  keepFreedMemory();
  return measureInFolder("bench_smart_link", [](const TestFolder& folder) {
    const std::string path = folder / "many.db";
    // The temporary database object ends with this statement, before the tables log on to the
    // file.
    SqliteDatabase(path).execute(statements());
    LinkedTables tables;
    for (int table = 0; table < kTables; ++table) tables.addServerTable(tableName(table), sqliteLogOn(path));
    // Set before `link` is first called, so that the tables are linked by their foreign keys.
    GetDatabaseOptions().LinkMethod = 1;  // by key
    compare(
        "smart_link", "SQLite", [&] { link(tables); }, [&] { readPragmas(path); });
  });
}
