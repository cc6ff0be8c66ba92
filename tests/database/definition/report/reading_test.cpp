/*
 * Reads records through a database definition and checks what arrives, which calls are refused and
 * how soon a wait ends. A read names its columns first, then goes through PrepareRead, one call
 * for each record, and EndRead. A subset read may run beside it with a position of its own, and
 * browsing passes the values of one column to a callback that can stop it. The tests that cancel
 * or wait compare times with generous limits, as the work on the server would take a minute.
 */
#include <chrono>
#include <thread>

#include "database/access/server/query_text.h"
#include "database/definition/read_cancel.h"
#include "database/definition/read_request.h"
#include "shop.h"

using namespace vr;

namespace {

DBFieldHandle columnOf(DBDatabaseDefinition& database, std::string_view name) {
  DBFieldHandle handle = kNoFieldHandle;
  must(database.FindQualifiedField(name, handle));
  return handle;
}

}  // namespace

TEST_CASE("A definition without tables reads no record, and its server can do nothing") {
  DBDatabaseDefinition database;
  // Both start as true, so the checks below prove that the calls set them to false.
  bool got = true, possible = true;
  CHECK(database.DescribeRead({}) == 0);
  CHECK(database.PrepareRead() == 0);
  CHECK((database.ReadNextRecord({}, got) == 0 && !got));
  database.EndRead();
  CHECK((database.CanGroupOnServer(possible) == 0 && !possible));
  CHECK(!database.HasChanged());
}

TEST_CASE("The test database delivers its joined rows") {
  const auto database = TestDatabase::NewDefinition();
  TestDatabase(*database).linkTables();
  CHECK(recordsOf(*database, "Orders.Id Orders.Discount Orders.Notes Customers.Name") ==
        Texts{"1|0.1|rush|Ana", "2|0||Ana", "3|||Björn"});
}

TEST_CASE_FIXTURE(Shop, "A subset is read beside the report's own read") {
  useSqlite();
  LinkedTables own(database());
  own.use("orders.id");
  must(database().PrepareRead());
  // Only one read of each kind can be open; a second start is refused and leaves the first as it
  // was.
  CHECK(database().PrepareRead() == error::databaseAlreadyRead);

  const DBFieldHandle columns[] = {columnOf(database(), "customers.name"),
                                   columnOf(database(), "orders.note")};
  CHECK(database().BeginSubsetRead(columns) == 0);
  CHECK(database().BeginSubsetRead(columns) == error::databaseAlreadyRead);
  Texts subset, ids;
  ValueBytes name, note;
  // Each turn takes one record from the subset and one from the report's own read. Both calls
  // write to the same flag, but the subset sets it again before it is tested, so the subset alone
  // ends the loop.
  for (bool got = false; !database().ReadNextSubsetRecord(got) && got;) {
    must(database().GetSubsetValue(0, name));
    must(database().GetSubsetValue(1, note));
    subset.push_back(std::string(valueText(name.data())) + "|" +
                     std::string(note.IsNull() ? "null" : valueText(note.data())));
    must(own.next(ids.emplace_back(), got));
  }
  // Neither read has a fixed order of rows, so both lists are sorted. Order 11 has no note, which
  // arrives as null and not as an empty text.
  CHECK(sorted(subset) == Texts{"O'Brien|gift", "O'Brien|rush", "Zoë|null"});
  CHECK(sorted(ids) == Texts{"10", "11", "12"});
  // The subset has two columns, numbered 0 and 1, so 2 is past the end.
  CHECK(database().GetSubsetValue(2, name) == error::notSupported);
  database().EndSubsetRead();
  // Ending the subset leaves the report's own read open.
  CHECK((!database().HasSubsetRead() && database().IsReading()));
}

TEST_CASE_FIXTURE(Shop, "Browsing gives the first values of a column") {
  useSqlite();
  // The customer column holds 2, 1, 2: three values, or two when distinct. A limit of two records
  // cuts it to two, and a callback that stops after one leaves one.
  const struct {
    const char* column;
    bool distinct;
    uint32_t mostRecords;
    size_t stopAfter, values;
  } cases[] = {
      {"orders.customer", false, 9, 9, 3}, {"orders.customer", true, 9, 9, 2},
      {"orders.customer", false, 2, 9, 2}, {"orders.customer", false, 9, 1, 1},
      {"orders.note", true, 9, 9, 2},  // One is null.
  };
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    database().options().browseDistinct = c.distinct;
    size_t values = 0;
    CHECK(
        database().BrowseValues(columnOf(database(), c.column), c.mostRecords, [&](const ValueBytes& value) {
          // Nulls reach the callback but are not counted: the distinct notes are rush, gift and
          // null, which gives 2. Returning false ends the browsing.
          values += !value.IsNull();
          return values < c.stopAfter;
        }) == 0);
    CHECK(values == c.values);
  }
}

TEST_CASE_FIXTURE(Shop, "Browsing can be stopped while the server works on a value") {
  const PostgresDatabase server;
  // The view "late" gives 98 rows at once and sleeps for a minute before the last; "never" sleeps
  // before its only row.
  server.execute(
      "CREATE VIEW late AS SELECT n FROM generate_series(1, 99) n WHERE n < 99 OR pg_sleep(60) IS NOT NULL;"
      "CREATE VIEW never AS SELECT 1 AS n FROM pg_sleep(60)");
  server.registerDataSource(server.name());
  database().options().browseDistinct = false;
  for (const char* view : {"late", "never"}) {
    CAPTURE(view);
    addServerTable(postgresLogOn(server.name()), view, view);
    const auto begun = std::chrono::steady_clock::now();
    // The answer depends on the time alone. No value arrives during the sleep, so browsing has to
    // ask again while it waits, or it would last the full minute.
    const auto isEarly = [&](const ValueBytes&) {
      return std::chrono::steady_clock::now() - begun < std::chrono::milliseconds(300);
    };
    // The result is left open, since only the time that it takes matters here.
    static_cast<void>(database().BrowseValues(columnOf(database(), view + std::string(".n")), 99, isEarly));
    CHECK(std::chrono::steady_clock::now() - begun < std::chrono::seconds(20));  // The machine may be busy.
  }
}

TEST_CASE_FIXTURE(Shop, "An edited WHERE survives saving and a further table") {
  useSqlite();
  // Only a field of orders is shown, so the query text that is edited below reads that table
  // alone.
  showField(*definition().GetSection(AreaKind::Detail), fieldOf(definition(), "orders.id"));
  std::string text;
  SQLQueryChange change;
  must(database().GetQueryText(text));
  CHECK(database().SetQueryText(text + " WHERE amount > 1", change) == 0);
  // A second statement after the semicolon is refused, and the text that was accepted before stays
  // in force.
  CHECK(database().SetQueryText(text + " WHERE 1 = 1; DELETE FROM orders", change) != 0);
  reopen();
  // Reading customers.name brings in the second table. The condition still holds: order 11 has the
  // amount 0.25 and is left out.
  CHECK(recordsOf(database(), "orders.id customers.name") == Texts{"10|O'Brien", "12|O'Brien"});
}

TEST_CASE_FIXTURE(Shop, "A function is read with its arguments, also after saving, and can be cancelled") {
  const PostgresDatabase server;
  // It sleeps for the given seconds and then returns that number plus one, so the result shows
  // which argument was used.
  server.execute(
      "CREATE FUNCTION slowly(seconds integer) RETURNS TABLE(n integer) LANGUAGE sql AS "
      "'SELECT seconds + 1 FROM pg_sleep(seconds)'");
  server.registerDataSource(server.name());
  DBServerLogOn logOn = postgresLogOn(server.name());
  DBSessionAnswer answer;
  must(DBRegistryLogOnSession(kSqlDriver, logOn, {.mayPrompt = false}, answer));
  const DBParamList noValues;
  must(database().AddTable({.session = std::exchange(answer.session, nullptr)->handle,
                            .location = "slowly",
                            .kind = TableKind::StoredProcedure,
                            .alias = "slowly",
                            .parameterValues = &noValues}));
  must(definition().GetFieldManager().SyncDatabaseParameterFields());
  const auto waitFor = [&](double seconds) {
    const double hundredths = seconds * kNumberScale;
    // The value is passed as the raw bytes of a scaled double. These may include zeros, so the
    // length is given as well.
    const PhysDbParamValue value{std::string(reinterpret_cast<const char*>(&hundredths), sizeof hundredths)};
    bool changed = false;
    must(database().SetParameterValues("seconds", {&value, 1}, changed));
    return changed;
  };
  CHECK(waitFor(60));
  database().options().asyncQuery = true;
  reopen();
  // The saved report holds no password, so it has to be given again after opening.
  givePassword();
  CHECK(definition().GetFieldManager().FindParameterFieldByName("seconds"));

  LinkedTables(database()).use("slowly.n");
  std::chrono::steady_clock::time_point requested;
  // PrepareRead blocks this thread, so another one must cancel it. It polls until the query is
  // under way; the stop token ends the polling if the query never gets that far.
  std::jthread user([&](std::stop_token stop) {
    while (!database().IsWaitingForQuery() && !stop.stop_requested())
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    requested = std::chrono::steady_clock::now();
    database().RequestCancel();
  });
  CHECK(database().PrepareRead() == error::userCancelled);
  // Assigning an empty thread asks the old one to stop and joins it. Only after that may its time
  // in "requested" be read here.
  user = {};
  CHECK(std::chrono::steady_clock::now() - requested < std::chrono::seconds(2));

  CHECK(waitFor(0));
  // After a cancelled read the same definition can be read again; 0 seconds give 0 + 1.
  CHECK(recordsOf(database(), "slowly.n") == Texts{"1"});
}

TEST_CASE("A query that is ready soon does not wait long for the windows") {
  DBReadCancel progress;
  auto shortest = std::chrono::steady_clock::duration::max();
  // One quick try out of twenty is enough, so only the shortest counts. It starts at the largest
  // duration, which the first try replaces.
  for (int tries = 0; tries < 20; ++tries) {  // The machine may be busy.
    progress.SetWaiting(true);
    const auto begun = std::chrono::steady_clock::now();
    CHECK(!progress.WaitForCancel());
    shortest = std::min(shortest, std::chrono::steady_clock::now() - begun);
  }
  CHECK(shortest < std::chrono::milliseconds(25));
}
