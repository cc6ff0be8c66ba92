// Customers and their orders in each kind of database, and reports over them. What fails here throws.
#pragma once
#include <doctest/doctest.h>

#include <filesystem>

#include "database/access/registry/log_on.h"
#include "database/access/tables/choose_tables.h"
#include "database/definition/link_info.h"
#include "platform/system/registry.h"
#include "platform/window/script.h"
#include "support/folder.h"
#include "support/linked_tables.h"
#include "support/postgres_server.h"
#include "support/saved_report.h"
#include "support/sqlite_rows.h"
#include "support/xbase_tables.h"

namespace doctest {
// Lets doctest print a list of texts when a check fails.
template <>
struct StringMaker<std::vector<std::string>> {
  static String convert(const std::vector<std::string>& texts) {
    std::string all;
    // The brackets show where each text begins and ends, so empty ones can be seen.
    for (const std::string& text : texts) all += "[" + text + "]";
    return all.c_str();
  }
};
}  // namespace doctest

namespace vr {

using Texts = std::vector<std::string>;

// Customer 2 has two orders and order 11 has no note. The names hold a quote and a letter outside
// ASCII, which must survive queries and files.
inline constexpr char kShopTables[] =
    "CREATE TABLE customers(id integer PRIMARY KEY, name varchar(20));"
    "CREATE TABLE orders(id integer PRIMARY KEY, customer integer, amount numeric(8, 2), note text);"
    "INSERT INTO customers VALUES (1, 'Zoë'), (2, 'O''Brien');"
    "INSERT INTO orders VALUES (10, 2, 12.75, 'rush'), (11, 1, 0.25, NULL), (12, 2, 99.95, 'gift');";
inline constexpr char kShopColumns[] = "orders.id orders.amount customers.name";
// It joins the columns with bars in the order of kShopColumns, so a server's own rows can be
// compared with those of recordsOf.
inline constexpr char kShopSelect[] =
    "SELECT orders.id || '|' || amount || '|' || name FROM orders JOIN customers ON customers.id = customer";
inline constexpr uint16_t kOrders = 0, kCustomers = 1;
// Field 1 of orders is the customer and field 0 of customers is the id, counted from 0. The table
// numbers hold only if orders is added first.
inline const DBLinkInfo kOrdersToCustomers = {kOrders, kCustomers, {1}, {0}};

// Takes a copy, so the caller's list keeps its order. Queries without ORDER BY promise none, so
// results are compared sorted.
inline Texts sorted(Texts texts) {
  std::ranges::sort(texts);
  return texts;
}

inline Texts firstColumnOf(const std::vector<Texts>& rows) {
  Texts column;
  for (const Texts& row : rows) column.push_back(row.at(0));
  return sorted(column);
}

inline DBDatabaseDefinition& tablesOf(RDReportDocument& report) {
  return report.GetReportDefinition()->GetDatabaseDefinition();
}

// The records of these columns, as LinkedTables gives them, through the definition's own read.
inline Texts recordsOf(DBDatabaseDefinition& database, std::string_view columns) {
  LinkedTables reader(database);
  // The columns must be named before PrepareRead, which prepares the read for them.
  reader.use(columns);
  QMThrowError(database.PrepareRead());
  Texts rows;
  std::string row;
  for (bool got = true; got;) {
    QMThrowError(reader.next(row, got));
    if (got) rows.push_back(row);
  }
  // Without this the read would stay open, and the next PrepareRead would answer
  // databaseAlreadyRead.
  database.EndRead();
  return sorted(rows);
}

// A new report without tables, in a folder with a registry of its own.
struct Shop {
  Shop() {
    // From here on the registry is read from and written to files in the test's own folder.
    useRegistryFiles(folder / "user.txt", folder / "machine.txt");
    std::filesystem::create_directory(folder / "here");
    while (database().GetTableCount() > 0) must(database().RemoveTable(0));
    // Saving gives the report a path, from which the places of its tables are counted.
    must(report->DoSave(folder / "here/shop.rpt", true));
  }
  // This runs before the members are destroyed, so the registry leaves the files while their
  // folder still exists.
  ~Shop() { useRegistryFiles({}, {}); }

  // It is looked up at each call because reopen replaces the report. A reference that was kept
  // from before is then no longer valid.
  DBDatabaseDefinition& database() const { return tablesOf(*report); }
  RDReportDefinition& definition() const { return report->definition(); }

  void addServerTable(const DBServerLogOn& logOn, const std::string& location,
                      const std::string& alias = {}) {
    // The log-on gets a copy to work on, and may not ask anyone for what is missing. The table
    // takes its password from the original.
    DBServerLogOn tried = logOn;
    DBSessionAnswer answer;
    QMThrowError(DBRegistryLogOnSession(kSqlDriver, tried, {.mayPrompt = false}, answer));
    QMThrowError(database().AddTable({.session = answer.session->handle,
                                      .location = location,
                                      .alias = alias,
                                      .password = logOn.password}));
  }
  void addServerTables(const DBServerLogOn& logOn) {
    // The order makes orders table 0 and customers table 1, as the link expects; the link comes
    // last, since it refers to both.
    for (const char* table : {"orders", "customers"}) addServerTable(logOn, table, table);
    QMThrowError(database().AddLink(kOrdersToCustomers));
  }

  // Each makes its database, and adds the two tables with their link.
  SqliteDatabase useSqlite() {
    SqliteDatabase file(folder / "here/shop.db");
    file.execute(kShopTables);
    addServerTables(sqliteLogOn(folder / "here/shop.db"));
    return file;
  }
  PostgresDatabase usePostgres() {
    PostgresDatabase server;
    server.execute(kShopTables);
    // The data source must be registered before a log-on can name it.
    server.registerDataSource(server.name());
    addServerTables(postgresLogOn(server.name()));
    return server;
  }
  void useXBase() {
    // There is no column for notes here, but customer and id stay at positions 1 and 0, so the
    // same link fits.
    writeXBaseTable(folder / "here/orders.dbf",
                    {"ID N(4,0); CUSTOMER N(4,0); AMOUNT N(8,2)", {"10|2|12.75", "11|1|0.25", "12|2|99.95"}});
    writeXBaseTable(folder / "here/customers.dbf", {"ID N(4,0); NAME C(20)", {"1|Zoë", "2|O'Brien"}});
    for (const char* file : {"here/orders.dbf", "here/customers.dbf"})
      QMThrowError(database().AddTableAtLocation({folder / file}));
    QMThrowError(database().AddLink(kOrdersToCustomers));
  }

  // Saves the report, closes it and opens it again.
  void reopen(const std::string& path = "here/shop.rpt") {
    must(report->DoSave(folder / path, true));
    // The old report goes first, so that the file is not open twice.
    report = nullptr;
    report = FiledReport::open(folder / path, QMDoc::OpenToEdit);
  }
  // Gives the opened report's tables the password of the tests' server.
  void givePassword() { must(database().SetTableLogOnInfo(0, {.password = kPostgresPassword}, true)); }

  // The folder is declared before the report, so it is made first and outlives the report that is
  // filed in it.
  const TestFolder folder;
  Kept<FiledReport> report = FiledReport::empty();
};

}  // namespace vr
