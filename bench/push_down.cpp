// What a server does for a report: a selection of 1% of the orders through an index, and the sums by country
// and customer. Describing, asking and preparing count. The peers run hand-written SQL in a bare loop of
// sqlite3 or libpq, and fetch every value.
//
//   bench_push_down [ORDERS]     1,000,000 unless given
#include "database/access/server/push_down.h"

#include <libpq-fe.h>
#include <sqlite3.h>

#include "database/access/server/capabilities.h"
#include "framework/base/date.h"
#include "shop_orders.h"
#include "support/folder.h"
#include "support/linked_tables.h"
#include "support/postgres_server.h"
#include "support/sqlite_rows.h"

using namespace vr;

namespace {

// Fills the same shop tables in a SQLite file and in a PostgreSQL database, then runs three tasks
// on each server. A task asks for the same rows twice, as a ReadRequest for our reader and as a
// statement for the peer, so the two must be changed together. Both sides read every record and
// return the sum of the amounts in cents, which gives compareSums two like results.
constexpr char kIndex[] = "CREATE INDEX by_day ON orders(placed); ANALYZE;";
const ReadRequest::Field kAmount{"orders", "amount"};

// The last column of each statement is the amount.
struct Task {
  const char* name;
  std::string statement;
  ReadRequest request;
  // When false, data is read without regard to case, and the statement has to group in the same
  // way.
  bool caseCounts = true;
};

// `groupsIgnoringCase` is how one would write that by hand for the server.
std::vector<Task> tasks(const std::string& groupsIgnoringCase) {
  const ReadRequest::Field country{"customers", "country"}, name{"customers", "name"};
  const RangeElement thirtyDays{ValueBytes::Of(QMDateToDayNumber(2000, 6, 1)),
                                ValueBytes::Of(QMDateToDayNumber(2000, 6, 30)), true, true};
  // The last statement groups by expressions that ignore case, so the plain columns can't be
  // selected beside them. min() picks one spelling for each group: Oslo and OSLO make one row.
  return {
      {"selection",
       "SELECT o.id, o.placed, c.name, o.amount FROM orders o JOIN customers c ON o.customer = c.id"
       " WHERE o.placed BETWEEN '2000-06-01' AND '2000-06-30'",
       {.fields = {{"orders", "id"}, {"orders", "placed"}, name, kAmount},
        .ranges =
            {{.table = "orders", .field = "placed", .type = FieldType::Date, .entries = {thirtyDays}}}}},
      {"sums",
       "SELECT c.country, c.name, sum(o.amount) FROM orders o JOIN customers c ON o.customer = c.id"
       " GROUP BY c.country, c.name",
       {.groups = {country, name}, .summaries = {{kAmount, vrSTSum}}}},
      {"sums_any_case",
       "SELECT min(c.country), min(c.name), sum(o.amount) FROM orders o JOIN customers c ON o.customer = c.id"
       " GROUP BY " +
           groupsIgnoringCase,
       {.groups = {country, name}, .summaries = {{kAmount, vrSTSum}}},
       false},
  };
}

double sumOfOurRead(DBOpenedDatabase& database, const ReadRequest& request) {
  QMThrowError(DBDefDescribeRead(database, request));
  QMThrowError(DBDefPrepareRead(database));
  bool isExact = false;
  // The measurement only makes sense if the server does the whole selection, so anything less than
  // an exact yes must stop it.
  QMThrowError(DBDefServerCan(database, SQLCapability::Selects, isExact));
  must(isExact);

  DBFieldPosition amount;
  // With groups the amount exists only as the request's first summary, without them as a plain
  // field.
  QMThrowError(request.groups.empty() ? DBDefFindReadField(database, kAmount, amount)
                                      : DBDefFindReadSummary(database, 0, amount));
  // One buffer serves all records: each read overwrites it, and the amount stays at the same
  // offset.
  std::vector<std::byte> record(DBDefGetRecordSize(database));
  double cents = 0;
  for (bool got = true; got;) {
    if (auto e = DBDefReadNextRecord(database, record, got)) QMThrowError(e);
    // Added without the peers' factor of 100, because the record already holds hundredths: 12.50
    // arrives as 1250.
    if (got) cents += valueAs<double>(&record[amount.offset]);
  }
  DBDefEndRead(database);
  return cents;
}

volatile size_t fetched;  // It keeps the peers' values from being optimised away.

double sumOfSqlite(sqlite3* database, const char* text) {
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(database, text, -1, &statement, nullptr);
  // The columns before the last are only fetched, and the last is summed.
  const int last = sqlite3_column_count(statement) - 1;
  double cents = 0;
  while (sqlite3_step(statement) == SQLITE_ROW) {
    for (int column = 0; column < last; column++) {
      const bool isText = sqlite3_column_type(statement, column) == SQLITE_TEXT;
      fetched = isText ? sqlite3_column_text(statement, column)[0] : sqlite3_column_int64(statement, column);
    }
    cents += sqlite3_column_double(statement, last) * 100;
  }
  sqlite3_finalize(statement);
  return cents;
}

// PQexec returns once the whole result is in memory. The values come as text, so the amount needs
// strtod, and strlen walks through each of the others.
double sumOfPostgres(PGconn* connection, const char* text) {
  PGresult* result = PQexec(connection, text);
  const int last = PQnfields(result) - 1;
  double cents = 0;
  for (int row = 0; row < PQntuples(result); row++) {
    for (int column = 0; column < last; column++) fetched = std::strlen(PQgetvalue(result, row, column));
    cents += std::strtod(PQgetvalue(result, row, last), nullptr) * 100;
  }
  // Frees the texts that PQgetvalue pointed to as well, so it comes after the last use of them.
  PQclear(result);
  return cents;
}

// Links the two tables by the same columns as the JOIN in the statements, and uses that one set of
// tables for all tasks.
template <class Peer>
void measure(const std::string& server, const DBServerLogOn& logOn, const std::vector<Task>& tasks,
             const char* peerName, Peer peer) {
  LinkedTables ours;
  ours.addServerTable("orders", logOn);
  ours.addServerTable("customers", logOn);
  ours.link({"orders.customer", "customers.id"});
  for (const Task& task : tasks) {
    // Set for each task, since the database is shared and the value of the task before would
    // otherwise stay.
    ours.database.options.sqlDataCaseSensitive = task.caseCounts;
    compareSums(("push_down_" + server + '_' + task.name).c_str(), peerName,
                [&] { return sumOfOurRead(ours.database, task.request); },
                [&] { return peer(task.statement.c_str()); });
  }
}

}  // namespace

int main(int argc, char** argv) {
  const int orders = argc > 1 ? std::atoi(argv[1]) : 1'000'000;
  return measureInFolder("push_down", [&](const TestFolder& folder) {
    SqliteDatabase file(folder / "shop.db");
    file.execute(shopTables(orders, kSqliteDay) + kIndex);
    measure("sqlite", sqliteLogOn(folder / "shop.db"),
            tasks("c.country COLLATE NOCASE, c.name COLLATE NOCASE"), "sqlite3",
            [&](const char* text) { return sumOfSqlite(file.handle(), text); });

    const PostgresDatabase shop;
    shop.execute(shopTables(orders, kPostgresDay) + kIndex);
    // The name must be registered before the log-on below refers to it.
    shop.registerDataSource("Shop");
    // Declared after shop, so the connection is closed before shop is destroyed.
    const std::unique_ptr<PGconn, decltype(&PQfinish)> connection(PQconnectdb(shop.connectionText().c_str()),
                                                                  PQfinish);
    measure("postgres", postgresLogOn("Shop"), tasks("lower(c.country), lower(c.name)"), "libpq",
            [&](const char* text) { return sumOfPostgres(connection.get(), text); });
  });
}
