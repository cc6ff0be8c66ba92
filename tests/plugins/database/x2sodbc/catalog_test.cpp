/*
 * Tests the catalog side of the SQL driver: how it lists tables, finds one by its location, and
 * describes its columns, indexes and foreign keys. A DriverSession holds the handles for the
 * calls, and a SampleDatabase changes the tables from outside the session. Many tests run the same
 * steps on SQLite and PostgreSQL and expect equal answers, except where schemas or the case of
 * names make them differ. What is opened through the driver is closed again through it.
 */
#include <doctest/doctest.h>

#include "driver_session.h"
#include "framework/options/options_store.h"
#include "plugins/database/common/sql/session.h"

using namespace vr;

namespace {

std::string listedTables(DriverSession& session) {
  std::vector<SQLTableName> tables;
  CHECK(sqlDriver().SQLFetchTableNameListWithDescriptions(session.handle, session.block, tables) == 0);
  std::string text;
  for (const SQLTableName& table : tables)
    text += (text.empty() ? "" : " ") + table.location +
            (table.description.empty() ? "" : '(' + table.description + ')');
  return text;
}

// The one value of the table at the location, or "none" when the driver does not recognise it.
std::string markAt(DriverSession& session, const std::string& location) {
  OpenedDataFile opened;
  // A location that leads to no table is not an error: the call returns 0 and only the flag tells.
  REQUIRE(sqlDriver().SQLOpenDataFileIfRecognized(session.handle, session.block, {location}, opened) == 0);
  if (!opened.recognized) return "none";
  // This handle served only to ask, since the read below works from the location again.
  CHECK(sqlDriver().SQLCloseDataFile(session.handle, opened.handle) == 0);
  return DriverRead(session, {storedTable(session, location)}).rest().at(0).at(0);
}

}  // namespace

TEST_CASE("the driver binds as version 1.55 at level 4, and offers all nine joins") {
  CHECK(sqlDriver().GetVersion().reaches(55));
  CHECK(sqlDriver().GetDataFileInfoLevel() == 4);
  std::vector<SQLJoinChoice> joins;
  CHECK(sqlDriver().SQLFetchJoinOptionInfo(joins) == 0);
  REQUIRE(joins.size() == 9);
  CHECK(joins.back() == SQLJoinChoice{SQLJoinType::NotEqual, "Not equal join"});
}

TEST_CASE("tables and views are listed by the fetch options") {
  const std::string tables =
      "CREATE TABLE orders(n int); CREATE TABLE order_lines(n int); CREATE VIEW late AS SELECT 1 AS n;";
  const SampleDatabase sqlite(BackEnd::Sqlite, tables), postgres(BackEnd::Postgres, tables + R"(
    CREATE SCHEMA old; CREATE TABLE old.orders(n int);
    COMMENT ON TABLE old.orders IS 'Before 2020'; COMMENT ON COLUMN old.orders.n IS 'Number')");
  DriverSession onSqlite(sqlite), onPostgres(postgres);

  using Options = DatabaseOptionsGroup;
  // The lists are sorted, by schema first, so "old.orders" comes before all of "public". The
  // patterns ignore case, and an underscore stands for one character unless a backslash is before
  // it: "ORDER\_%" finds order_lines but not orders. The limit counts after sorting.
  const struct {
    Options options;
    const char *ofSqlite, *ofPostgres;
  } cases[] = {
      {{}, "late order_lines orders", "old.orders(Before 2020) public.late public.order_lines public.orders"},
      {{.IncludeBaseTable = false}, "late", "public.late"},
      {{.IncludeView = false, .OwnerNameLike = "pub%"},
       "order_lines orders",
       "public.order_lines public.orders"},
      {{.TableNameLike = "ORDER\\_%"}, "order_lines", "public.order_lines"},
      {{.TableNameLike = "l_te"}, "late", "public.late"},
      {{.TableNameLike = "%_schema"}, "", ""},
      {{.IncludeSystemTable = true, .TableNameLike = "%e\\_schema"}, "sqlite_schema", ""},
      {{.IncludeSystemTable = true, .TableNameLike = "pg_class"}, "", "pg_catalog.pg_class"},
      {{.NTablesMax = 1}, "late", "old.orders(Before 2020)"},
  };
  // The options are shared by the whole program, so they are put back for the tests that follow.
  const Options before = GetDatabaseOptions();
  for (const auto& c : cases) {
    GetDatabaseOptions() = c.options;
    CHECK(listedTables(onSqlite) == c.ofSqlite);
    CHECK(listedTables(onPostgres) == c.ofPostgres);
  }
  GetDatabaseOptions() = before;

  // PostgreSQL keeps the comments of a table and of its columns apart, and each has its own call
  // here.
  CHECK(onPostgres.describe("old.orders").fields.at(0).description == "Number");
  SQLDataFile file = onPostgres.open("old.orders");
  SQLTableComment comment;
  CHECK(sqlDriver().SQLFetchDataFileExtendedInfo(file, comment) == 0);
  CHECK(comment.text == "Before 2020");
  CHECK(sqlDriver().SQLCloseDataFile(onPostgres.handle, file) == 0);
}

TEST_CASE("a location is looked up in the catalog") {
  // Each view has its own name as its only value, so the value read tells which of them was
  // opened.
  const std::string tables = R"(
    CREATE VIEW orders AS SELECT 'orders' AS mark; CREATE VIEW "a.b" AS SELECT 'a.b' AS mark;
    CREATE VIEW "Élan" AS SELECT 'Élan' AS mark;)";
  const SampleDatabase sqlite(BackEnd::Sqlite, tables), postgres(BackEnd::Postgres, tables + R"(
    CREATE SCHEMA old; CREATE VIEW old.orders AS SELECT 'old orders' AS mark;
    CREATE VIEW old.notes AS SELECT 'notes' AS mark; CREATE VIEW "Orders" AS SELECT 'Orders' AS mark)");
  DriverSession onSqlite(sqlite), onPostgres(postgres);
  // A name in the exact case wins, as "Orders" does on PostgreSQL; otherwise case doesn't matter,
  // not even for "Élan". Leading parts that name no schema are dropped: "shop.old.orders" becomes
  // old.orders on PostgreSQL and just orders on SQLite, which has neither part. A dot may also
  // belong to the name itself, as in "a.b".
  const struct {
    const char *location, *onSqlite, *onPostgres;
  } cases[] = {
      {"orders", "orders", "orders"},
      {"Orders", "orders", "Orders"},
      {"élan", "Élan", "Élan"},
      {"main.orders", "orders", "orders"},
      {"public.orders", "orders", "orders"},
      {"shop.old.orders", "orders", "old orders"},
      {"notes", "none", "notes"},    // It is the only table of that name.
      {"old.Élan", "Élan", "none"},  // A schema that exists is never dropped.
      {"a.b", "a.b", "a.b"},
      {"shop.public.a.b", "a.b", "a.b"},
      {"b", "none", "none"},
      {"", "none", "none"},
      {"orders WHERE 1 = 1", "none", "none"},
  };
  for (const auto& c : cases) {
    INFO(std::string(c.location));
    CHECK(markAt(onSqlite, c.location) == c.onSqlite);
    CHECK(markAt(onPostgres, c.location) == c.onPostgres);
  }
}

// Both lie at the location "a.b.c".
TEST_CASE("a table's own name tells it from another one of the same dotted location") {
  // One is the view "b.c" in the schema a, the other the view c in the schema "a.b".
  const SampleDatabase database(BackEnd::Postgres, R"(
    CREATE SCHEMA a; CREATE SCHEMA "a.b";
    CREATE VIEW a."b.c" AS SELECT 'b.c' AS mark; CREATE VIEW "a.b".c AS SELECT 'c' AS mark)");
  DriverSession session(database);
  for (const std::string name : {"b.c", "c"}) {
    OpenedDataFile opened;
    REQUIRE(sqlDriver().SQLOpenDataFileIfRecognized(session.handle, session.block, {"a.b.c", name}, opened) ==
            0);
    REQUIRE(opened.recognized);
    TableDescription description;
    CHECK(sqlDriver().SQLFetchDataFileInfo(opened.handle, description, nullptr) == 0);
    CHECK(description.name == name);
    CHECK(sqlDriver().SQLCloseDataFile(session.handle, opened.handle) == 0);
  }
  OpenedDataFile opened;
  // Without the name the location fits both, and that is an error rather than a guess or an
  // unrecognised table.
  CHECK(sqlDriver().SQLOpenDataFileIfRecognized(session.handle, session.block, {"a.b.c"}, opened) != 0);
}

TEST_CASE("long names of a report's tables are told apart by their ends, which PostgreSQL cuts") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, "CREATE TABLE t(n int); INSERT INTO t VALUES (7)");
    DriverSession session(database);
    // The first letter takes two bytes in UTF-8, so 2 + 61 = 63, the most that PostgreSQL keeps of
    // a name. With "_1" behind it the name would be cut back to the same 63 bytes, and two tables
    // of one query would share it.
    const std::string name = "\u00e4" + std::string(61, 'x');  // 63 bytes
    CHECK(DriverRead(session, {storedTable(session, "t", name), storedTable(session, "t", name + "_1"),
                               storedTable(session, "t", "y" + name + "_1")})
              .rest() == TextRows{{"7", "7", "7"}});
  }
}

TEST_CASE("a table is opened as it is now") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, "CREATE TABLE t(a int)");
    DriverSession session(database);
    CHECK(session.describe("t").fields.size() == 1);
    // The change comes from outside the session, which must not answer from what it learned
    // before.
    database.execute("ALTER TABLE t ADD b int");
    CHECK(session.describe("t").fields.size() == 2);
    database.execute("DROP TABLE t");
    CHECK(markAt(session, "t") == "none");
  }
}

TEST_CASE("each column has an index, and the table's own composite ones follow") {
  for (const BackEnd backEnd : kBackEnds) {
    // The last two indexes must not be listed: one covers only some of the rows, and the other has
    // a key that is no column.
    const SampleDatabase database(backEnd, R"(
      CREATE TABLE t(id integer PRIMARY KEY, a int, b varchar(9), at timestamp UNIQUE);
      CREATE UNIQUE INDEX both_of_them ON t(b DESC, a);
      CREATE UNIQUE INDEX of_some_rows ON t(a) WHERE a > 0;
      CREATE UNIQUE INDEX of_a_function ON t(b, abs(a)))");
    DriverSession session(database);
    // The numbers are places of columns, counted from 0, so {2, 1} is b and then a, in the order
    // of the index and not of the table.
    const std::vector<IndexDescription> expected = {
        {.unique = true, .keyFields = {0}},
        {.keyFields = {1}},
        {.keyFields = {2}},
        {.keyFields = {3}},  // Two of its values may lie in one second.
        {.unique = true, .keyFields = {2, 1}, .ascending = false},
    };
    CHECK(session.indexes("t").indexes == expected);
    // The length of varchar(9) is handed on with the field.
    CHECK(session.describe("t").fields[2].driverWord1 == 9);
  }
}

TEST_CASE("foreign keys are the paths for links") {
  for (const BackEnd backEnd : kBackEnds) {
    // The reference to orders names no columns, so it means the primary key, whose order is year,
    // number although the table has them the other way round.
    const SampleDatabase database(backEnd, R"(
      CREATE TABLE orders(number int, year int, PRIMARY KEY (year, number));
      CREATE TABLE lines(id int PRIMARY KEY, n int, y int, FOREIGN KEY (y, n) REFERENCES orders);
      CREATE TABLE notes(line int REFERENCES lines))");
    DriverSession session(database);
    std::vector<SQLForeignKey> keys, backwards;
    CHECK(sqlDriver().SQLGetTableLinkPathInfo(session.handle, "public.lines", "orders", keys) == 0);
    // The answer repeats the two locations as they were asked for, one with its schema and one
    // without.
    CHECK(keys == std::vector<SQLForeignKey>{{"public.lines", "orders", {"y", "n"}, {"year", "number"}}});
    // A path leads only from the table that has the foreign key to the one it refers to.
    CHECK(sqlDriver().SQLGetTableLinkPathInfo(session.handle, "orders", "lines", backwards) == 0);
    CHECK(backwards.empty());

    // Without names they are all that there are.
    CHECK(sqlDriver().SQLGetTableLinkPathInfo(session.handle, "", "", keys) == 0);
    const std::string schema = database.isSqlite() ? "" : "public.";
    // The vector still held the key from the first call, so the driver must replace its content
    // and not add to it.
    CHECK(keys ==
          std::vector<SQLForeignKey>{{schema + "lines", schema + "orders", {"y", "n"}, {"year", "number"}},
                                     {schema + "notes", schema + "lines", {"line"}, {"id"}}});
  }
}

TEST_CASE("hostile names and values are only names and values") {
  // If either text got into a statement without its quotes doubled, it would end the name or value
  // there and drop the table t.
  const std::string hostile = "x\"; DROP TABLE t; --", value = "'); DROP TABLE t; -- \\";
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, R"sql(
      CREATE TABLE t(n int);
      CREATE TABLE "x""; DROP TABLE t; --"("a.b" varchar(30) PRIMARY KEY, "it's ""so""" text, "$1 @ #" smallint);
      INSERT INTO "x""; DROP TABLE t; --" VALUES ('''); DROP TABLE t; -- \', 'so', 1), ('other', 'not', 2))sql");
    DriverSession session(database);
    // The name that the report gives the table is hostile as well, as it becomes an alias in the
    // query.
    const StoredTable table = storedTable(session, hostile, "\" CROSS JOIN t --");
    const TextRow first = {value, "so", "1"};
    CHECK(session.indexes(hostile).indexes.at(0).unique);
    CHECK(DriverRead(session, {table}).rest() == TextRows{first, {"other", "not", "2"}});
    // The hostile value now goes in as part of a key, together with the number from the column "$1
    // @ #", and must find just its own row.
    CHECK(DriverRead(session, {table}, {.keyFields = {0, 2}})
              .lookUp(textKeyPart(value, 121) + keyPart<int16_t>(1), {0, 0}) == TextRows{first});

    const sql::Transaction transaction(std::make_shared<sql::Session>(sql::resolveDataSource(
        {.server = database.server(), .user = kPostgresUser, .password = kPostgresPassword})));
    // The count also shows that t still exists, as the query would fail without it.
    CHECK(database.query("SELECT " + transaction->quoteValue(value) + ", count(*) FROM t") ==
          TextRows{{value, "0"}});
  }
}

TEST_CASE("a table that is changed during a session is found and described as it is now") {
  const SampleDatabase database(BackEnd::Sqlite, "CREATE TABLE orders(n int); INSERT INTO orders VALUES (7)");
  DriverSession session(database);
  CHECK(session.describe("orders").fields.size() == 1);
  // This looks for the table before it exists, so that a remembered "none" would show in the later
  // check.
  CHECK(markAt(session, "lines") == "none");

  database.execute(
      "ALTER TABLE orders ADD city text; CREATE TABLE lines(n int); INSERT INTO lines VALUES (8)");
  CHECK(session.describe("orders").fields.size() == 2);
  CHECK(markAt(session, "lines") == "8");

  database.execute("DROP TABLE orders");
  // A table that the session has already described must be gone for it too.
  CHECK(markAt(session, "orders") == "none");
}
