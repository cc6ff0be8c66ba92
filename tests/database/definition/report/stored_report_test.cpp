// What the stored tables mean for a report that has moved, has a password or is very wide.
#include <ctime>

#include "database/access/opened_database.h"
#include "database/definition/stored.h"
#include "shop.h"

using namespace vr;

namespace {

// The gsf command reads the stream here, so the bytes that the cases compare do not pass through
// the report's own reader.
std::string databaseStreamIn(const std::string& path) {
  return outputOf({"gsf", "cat", path, std::string(kDatabaseStreamName)});
}

// The processor's time to open a report that shows every column of so many tables.
double secondsToOpen(size_t tables, size_t columns) {
  Shop shop;
  DBTableRecord table;
  // One record serves as the pattern for each table and only its name changes, so all tables have
  // equal column names and a column is found by "table3.column7" and the like.
  for (size_t i = 0; i < columns; ++i)
    table.fields.push_back({.name = "column" + std::to_string(i), .length = 10});
  DBConnectionRecord& connection = shop.database().GetOpenedDatabase().Connection();
  for (size_t i = 0; i < tables; ++i) {
    table.name = "table" + std::to_string(i);
    connection.Append(table);
    // Each column goes on the detail section, so that it counts among the used fields that are
    // checked after opening.
    for (const DBFieldRecord& field : table.fields)
      showField(*shop.definition().GetSection(AreaKind::Detail),
                fieldOf(shop.definition(), table.name + "." + field.name));
  }
  must(shop.report->DoSave(shop.folder / "wide.rpt", false));

  // Building and saving stay outside the measured span. std::clock counts the processor time of
  // this process, so waiting for other programs adds nothing.
  const std::clock_t start = std::clock();
  const Kept<FiledReport> opened = FiledReport::open(shop.folder / "wide.rpt");
  const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;
  CHECK(tablesOf(*opened).GetOpenedDatabase().fields.UsedFields().size() == tables * columns);
  return seconds;
}

}  // namespace

TEST_CASE_FIXTURE(Shop, "A moved report finds its SQLite file, and keeps the path that it was given") {
  useSqlite();
  // Doctest runs the whole case once for each SUBCASE, each time on a new Shop. This empty one
  // keeps the path as useSqlite set it.
  SUBCASE("the whole path") {}
  SUBCASE("a path from the report's folder") {
    must(database().SetTableLogOnInfo(kOrders, {.server = "shop.db"}, true));
  }
  SUBCASE("such a path in a connect text") {
    for (const auto& table : database().GetOpenedDatabase().Connection().Tables()) {
      // The server name is no path here, so the file can be found by the Database entry of the
      // connect text alone.
      table->logOn->serverName = "The shop";
      table->connectBuffer =
          std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText("Database=shop.db;Driver=SQLite"));
    }
  }
  must(database().SetTableAlias(kCustomers, "клиенты"));  // Code page 1252 lacks these letters.
  must(report->DoSave(folder / "here/shop.rpt", true));
  // The open report is let go before its folder is renamed, and the next one starts from the
  // stored file alone.
  report = nullptr;
  // The report and shop.db move together, so the path that was valid when the report was saved
  // leads nowhere now.
  std::filesystem::rename(folder / "here", folder / "there");

  report = FiledReport::open(folder / "there/shop.rpt");
  CHECK(recordsOf(database(), "orders.id orders.amount клиенты.name") ==
        firstColumnOf(splitRows(outputOf({"sqlite3", "-ascii", folder / "there/shop.db", kShopSelect}))));
  // Reading has already found the moved file by this point. Equal streams show that the place
  // found did not replace the stored path.
  must(report->DoSave(folder / "there/again.rpt", false));
  CHECK(databaseStreamIn(folder / "there/again.rpt") == databaseStreamIn(folder / "there/shop.rpt"));
}

TEST_CASE_FIXTURE(Shop,
                  "A connect text is stored without its password, and still finds the client's session") {
  PostgresDatabase server;
  server.execute(kShopTables);
  server.registerDataSource("Shop");
  DBClientLogOn client = {kSqlDriver, postgresLogOn("Shop"),
                          "SSLMode=disable;PWD=" + std::string(kPostgresPassword), false};
  DBSessionHandle session = kNoSession;
  must(DBLogOnServerByName(client, session));
  // The tables are added on the client's session, so the report itself is never handed the
  // password.
  for (const char* table : {"orders", "customers"})
    must(database().AddTable({.session = session, .location = table, .alias = table}));
  must(database().AddLink(kOrdersToCustomers));
  reopen();

  const std::string stream = databaseStreamIn(folder / "here/shop.rpt");
  CHECK(stream.find("SSLMode=disable") != stream.npos);
  CHECK(stream.find(kPostgresPassword) == stream.npos);
  // The stream has no password, so these rows can come only through the session that the client
  // still holds open.
  CHECK(recordsOf(database(), kShopColumns) == firstColumnOf(server.query(kShopSelect)));

  // The report gives up its sessions first and then the client logs off. With neither left, the
  // read below must fail for lack of a server.
  must(database().ReleaseSessions());
  must(DBLogOffServerByName(kSqlDriver, client.logOn));
  database().options().morePrintEngineErrorMessages = false;
  LinkedTables(database()).use("orders.id");
  CHECK(database().PrepareRead() == error::serverNotOpened);
}

// The reports have 50 * 200 = 10000 and 10 * 100 = 1000 columns. Linear growth gives a ratio near
// 10, and the bound of 30 leaves room for the scatter of short measurements.
TEST_CASE("The time to open a report grows no faster than its columns") {
  // Were it quadratic, ten times the columns would take a hundred times as long.
  CHECK(secondsToOpen(50, 200) < 30 * secondsToOpen(10, 100));
}
