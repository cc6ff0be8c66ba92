/*
 * Runs a query over 12,000 rows of SQLite whose column types show only far into the result, and
 * saves its rows in a table. The fields must be known before the table is made from them, and each
 * newly added record is read back to see that no row is lost or moved.
 */
#include <doctest/doctest.h>

#include "plugins/database/x2lodbc/query.h"
#include "support/folder.h"
#include "support/sqlite_rows.h"

using namespace vr;
using namespace vr::info;

TEST_CASE("The first thousands of rows tell the types of columns, and none of them is lost") {
  const TestFolder folder;
  SqliteDatabase file(folder / "rows.db");
  file.execute(R"(
    CREATE TABLE t(i int, number, note text);
    WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 12000)
      INSERT INTO t SELECT i, iif(i > 6000, 0.5, NULL), iif(i = 9000, hex(zeroblob(200)), 'n' || i) FROM n)");
  // The number is null up to row 6000, and row 9000 alone has a text of 400 characters, which
  // makes the column a memo.
  const auto session = std::make_shared<sql::Session>(
      sql::DataSource{.driver = sql::kSqliteDriver, .database = folder / "rows.db"});
  RunningQuery query(std::make_unique<sql::Transaction>(session), {"SELECT i, number, note FROM t"});

  REQUIRE(query.fields().size() == 3);
  CHECK(query.fields()[1].type == FieldType::Number);
  CHECK(query.fields()[2].type == FieldType::PersistentMemo);

  SavedTable table(folder / "rows.dbf", query.fields());
  while (query.appendNext(table)) {
    std::vector<std::byte> record(table.recordLength());
    std::vector<DriverFlag> nulls(table.fields().size());
    REQUIRE(table.read(table.count(), record.data(), nulls.data()));
    int32_t i = 0;
    // The table's own row number is field 0, so i is field 1 and the number is field 2.
    memcpy(&i, &record[table.fields()[1].offset], sizeof i);
    if (i != int32_t(table.count()) || nulls[2] != (i <= 6000)) FAIL("row ", table.count(), ": ", i);
  }
  CHECK(table.count() == 12'000);
}
