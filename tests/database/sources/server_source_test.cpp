/*
 * Checks how server table sources log on, share sessions, read rows and are saved. sourceOf opens
 * a session first and builds the source on it; startQuery opens the table and begins reading what
 * the catalog has selected. SQLite and Postgres serve where rows must come back, and ServerPuppet
 * where the log-on alone counts. Sessions are held in a registry and shared between sources, so a
 * test that wants a fresh log-on first ends, releases or kills those that are open.
 */
#include "database/access/registry/log_on.h"
#include "database/access/registry/silent_log_on.h"
#include "database/sources/source_fixture.h"
#include "support/postgres_server.h"
#include "support/sqlite_rows.h"

using namespace vr;

namespace {

constexpr char kSourceOrders[] =
    "CREATE TABLE orders(id INT, city VARCHAR(10)); INSERT INTO orders VALUES (1, 'Köln'), (2, NULL)";

struct ServerSourceTest : SourceTest {
  std::unique_ptr<DBServerTableSource> sourceOf(DBServerLogOn logOn, std::string_view location,
                                                std::string_view driver = kSqlDriver,
                                                TableKind kind = TableKind::Recurring) {
    DBSessionAnswer answer;
    // The session has to be there before the source, whose constructor takes it. The log-on is set
    // afterwards, so that the source can log on again should that session go.
    REQUIRE(DBRegistryLogOnSession(driver, logOn, {}, answer) == 0);
    auto source = std::make_unique<DBServerTableSource>(tables(), location, kind, *answer.session);
    source->SetLogOn(logOn);
    return source;
  }

  static ErrorCode startQuery(DBTableSource& source) {
    // The table is opened first because the query needs its handle. The query holds a mere pointer
    // to the description, which therefore has to live until InitQueryForReading returns.
    if (auto e = source.OpenDataFile()) return e;
    const TableDescription table = source.BuildDataFileInfo();
    const DictReadSelection& selection = source.GetCatalog().selection;
    SQLQueryArguments query{.tables = {{source.GetOpenHandle(), &table}},
                            .wantedFields = selection.fields,
                            .expressions = selection.expressions};
    SQLGeneratedParts generated;
    return source.InitQueryForReading(query, generated);
  }
};

}  // namespace

TEST_CASE_FIXTURE(ServerSourceTest,
                  "A server source is saved without its password, and read under an alias") {
  SqliteDatabase(folder / "shop.db").execute(kSourceOrders);
  const PostgresDatabase server;
  server.execute(kSourceOrders);
  server.registerDataSource("SourceShop");

  for (const DBServerLogOn& logOn : {sqliteLogOn(folder / "shop.db"), postgresLogOn("SourceShop")}) {
    CAPTURE(logOn.serverName);
    const auto orders = sourceOf(logOn, "orders");
    describeByDriver(*orders);
    CHECK(orders->GetFullPath() == logOn.serverName + ".orders");
    CHECK(orders->HasJoinOptions());
    // This changes the alias alone: the copy still finds orders on the server.
    orders->SetTableName("Sales");
    CHECK(storedBytesOf(*orders).find(kPostgresPassword) == std::string::npos);
    const std::unique_ptr<DBTableSource> copy = savedAndRead(*orders);
    // With the sessions gone the copy must log on by itself, and since the password was not saved
    // it is given again below.
    REQUIRE(DBPhysicalManager::ThreadEnd() == 0);

    REQUIRE(copy->SetLogOnInfo({.password = logOn.password}) == 0);
    selectAll(*copy);
    REQUIRE(startQuery(*copy) == 0);
    CHECK(remainingRows(*copy) == "1|Köln| 2|-| ");
    CHECK(copy->CloseDataFile() == 0);
    CHECK(valuesOf(copy->GetField(1)) == "Köln - ");
    CHECK(sourceOf(logOn, "nothing")->OpenDataFile() == error::databaseFileNotFound);
  }
}

TEST_CASE_FIXTURE(ServerSourceTest, "What the server computes lies behind the fields") {
  SqliteDatabase(folder / "shop.db").execute(kSourceOrders);
  const auto orders = sourceOf(sqliteLogOn(folder / "shop.db"), "orders");
  describeByDriver(*orders);
  catalog->selection.expressions = {{"tenfold", "id * 10"}, {"loud", "upper(city)"}};
  catalog->selection.fields = {
      {"orders", "id"},
      {.field = "tenfold", .isExpression = true, .type = FieldType::Number, .length = 8},
      {.field = "loud", .isExpression = true, .length = 20}};
  orders->SelectFlatField(orders->GetField(0));
  REQUIRE(orders->LayoutFlatRecordWithExpressions() == 0);
  REQUIRE(startQuery(*orders) == 0);

  std::byte number[8], text[20];
  uint16_t length = 0;
  // Row 1 gives 10 and a city. In row 2 the city is null, so upper(city) is null too and its
  // length is 0, while a text that is there counts with the full 20 bytes of its field.
  for (const auto& [tenfold, textLength] : {std::pair(10, 20), std::pair(20, 0)}) {
    bool got = false;
    REQUIRE(orders->ReadNextRecord(got) == 0);
    // The offset counts from the start of the computed part and not of the whole record: tenfold
    // takes the bytes 0 to 7, so loud begins at 8.
    CHECK(orders->CopyRecurringValue(number, 0, 0, length) == 0);
    CHECK(valueAs<double>(number) == tenfold * kNumberScale);
    CHECK(orders->CopyRecurringValue(text, 1, 8, length) == 0);
    CHECK(length == textLength);
  }
  CHECK(orders->CopyRecurringValue(text, 2, 8, length) == error::notSupported);
}

TEST_CASE_FIXTURE(ServerSourceTest, "A stored procedure is called with the values that were saved with it") {
  const PostgresDatabase server;
  server.execute(
      "CREATE FUNCTION upto(most integer) RETURNS TABLE(n integer) LANGUAGE sql AS 'SELECT "
      "generate_series(1, most)'");
  server.registerDataSource("SourceShop");
  const auto upTo =
      sourceOf(postgresLogOn("SourceShop"), "public.upto", kSqlDriver, TableKind::StoredProcedure);
  describeByDriver(*upTo);
  REQUIRE(upTo->GetParameterCount() == 1);
  // The text is turned into stored bytes by way of the parameter's description, and those bytes
  // are what the source saves and hands to the procedure.
  DBParamDesc most = upTo->GetParameter(0)->MakeParamDesc();
  REQUIRE(most.ParseValueText("3"));
  upTo->GetParameter(0)->value = most.values.at(0).value;
  CHECK(valuesOf(savedAndRead(*upTo)->GetField(0)) == "1 2 3 ");
}

TEST_CASE_FIXTURE(ServerSourceTest, "After a lost connection a source logs on again") {
  const PostgresDatabase server;
  server.execute(kSourceOrders);
  server.registerDataSource("SourceShop");
  const auto orders = sourceOf(postgresLogOn("SourceShop"), "public.orders");
  describeByDriver(*orders);
  server.killConnections();
  CHECK(valuesOf(orders->GetField(0)) == "1 2 ");
}

TEST_CASE_FIXTURE(ServerSourceTest, "The relative path of a database file counts from the catalog's folder") {
  SqliteDatabase(folder / "shop.db").execute(kSourceOrders);
  const auto orders = sourceOf(sqliteLogOn(folder / "shop.db"), "orders");
  describeByDriver(*orders);
  orders->SetLogOn(sqliteLogOn("shop.db"));
  const std::unique_ptr<DBTableSource> sibling = orders->Clone(0);
  // Cleared after SetLogOn, so that the later check concerns just the reading and the refreshing:
  // neither the full path in use nor the session may mark the catalog as changed.
  catalog->ClearModified();
  CHECK(valuesOf(orders->GetField(0)) == "1 2 ");
  CHECK(dynamic_cast<DBServerTableSource&>(*sibling).RefreshSession(orders->GetSession()));
  CHECK_FALSE(catalog->IsModified());
  CHECK(savedAndRead(*orders)->GetLogOnInfo().serverName == "shop.db");
  CHECK(savedAndRead(*sibling)->GetLogOnInfo().serverName == "shop.db");

  // From elsewhere/ the bare name would lead to another file, so the full path is stored instead.
  moveCatalogTo(folder / "elsewhere/");
  CHECK(savedAndRead(*orders)->GetLogOnInfo().serverName == folder / "shop.db");
}

TEST_CASE_FIXTURE(ServerSourceTest, "Trying a source leaves no session behind that it has made") {
  SqliteDatabase(folder / "shop.db").execute(kSourceOrders);
  const auto orders = sourceOf(sqliteLogOn(folder / "shop.db"), "orders");
  // The clone shares the session, which existed before the trial and must outlast it.
  tables().Add(orders->Clone(0));
  const auto& sibling = dynamic_cast<DBServerTableSource&>(tables().GetAt(0));
  CHECK(orders->TestOpen() == 0);
  CHECK(DBHasOpenSessions());
  CHECK(sibling.GetSession() == orders->GetSession());

  // Without a session TestOpen logs on for itself, and afterwards gives that session back.
  REQUIRE(DBRegistry().ReleaseSession(orders->GetSession()) == 0);
  CHECK(orders->TestOpen() == 0);
  CHECK_FALSE(DBHasOpenSessions());
  CHECK(orders->GetSession() == kNoSession);
}

TEST_CASE_FIXTURE(ServerSourceTest, "The tables of one server need its password only once") {
  const PostgresDatabase server;
  server.execute(kSourceOrders);
  server.registerDataSource("SharedShop");
  const auto orders = sourceOf(postgresLogOn("SharedShop"), "orders");
  tables().Add(orders->Clone(0));
  auto& sibling = dynamic_cast<DBServerTableSource&>(tables().GetAt(0));
  DBServerLogOn stored = orders->GetLogOn();
  stored.password.clear();
  sibling.SetLogOn(stored);
  // No session is left to join, and sibling has an empty password. Its trial can succeed just
  // through what the log-on of orders has left behind.
  REQUIRE(DBPhysicalManager::ThreadEnd() == 0);
  CHECK(orders->TestOpen() == 0);
  CHECK_FALSE(DBHasOpenSessions());
  CHECK(sibling.TestOpen() == 0);
}

TEST_CASE_FIXTURE(ServerSourceTest,
                  "A source that has a password is not read by the rights of its neighbour's session") {
  ServerPuppet puppet;
  const auto orders = sourceOf(logOnOf("shop", "ann"), "orders", ServerPuppet::kName);
  tables().Add(orders->Clone(0));
  auto& wages = dynamic_cast<DBServerTableSource&>(tables().GetAt(0));
  REQUIRE(DBPhysicalManager::ThreadEnd() == 0);
  // A session of bob is the one that is open. orders, which loses its password below, joins it and
  // takes bob as its user; wages keeps its password and so gets a session for ann.
  DBServerLogOn other = logOnOf("shop", "bob");
  DBSessionAnswer answer;
  REQUIRE(DBRegistryLogOnSession(ServerPuppet::kName, other, {}, answer) == 0);

  orders->SetLogOn({{.serverName = "Main", .database = "shop", .userId = "ann"}});
  REQUIRE(orders->LogOnSession(DBServerTableSource::Share::Everyone) == 0);
  CHECK(orders->GetLogOn().userId == "bob");
  CHECK(wages.GetLogOn().userId == "ann");
  REQUIRE(wages.LogOnSession() == 0);
  CHECK(wages.GetSession() != orders->GetSession());
}

TEST_CASE_FIXTURE(ServerSourceTest,
                  "A log-on that the user corrects is right for the sources that had the same password") {
  ServerPuppet puppet;
  DEFINE_ENTRY(puppet, sql_entry, SQLLogOnSQLServerWithExtendableOptions,
               [&](SQLServerLogOnBlock* block, SQLSession* session, char* password, DriverFlag,
                   SQLLogOnOptions* options, DriverMessage) {
                 // The one password that is not accepted as it stands. Where a prompt is allowed,
                 // the puppet plays the user who corrects name and password in place; where it is
                 // not, the log-on fails. Other passwords are let in at once.
                 if (password == std::string("guess")) {
                   if (!options->mayPrompt) return DriverCode::IncorrectPassword;
                   putDriverText(block->user, sizeof block->user, "bob");
                   putDriverText(password, kSQLLogOnTextSize, "typed");
                 }
                 *session = ++puppet.connections;
                 return DriverCode::Ok;
               });
  const auto orders = sourceOf(logOnOf("shop", "ann"), "orders", ServerPuppet::kName);
  // The first has the same wrong password and the second has none, so both take over the corrected
  // log-on; the third has another password and keeps it along with its user.
  const struct {
    const char *password, *userNow, *passwordNow;
  } neighbours[] = {{"guess", "bob", "typed"}, {"", "bob", "typed"}, {"secret", "ann", "secret"}};
  for (const auto& neighbour : neighbours) {
    const size_t place = tables().Add(orders->Clone(0));
    dynamic_cast<DBServerTableSource&>(tables().GetAt(place))
        .SetLogOn(logOnOf("shop", "ann", neighbour.password));
  }
  orders->SetLogOn(logOnOf("shop", "ann", "guess"));
  REQUIRE(orders->LogOnSession(DBServerTableSource::Share::Everyone) == 0);
  for (size_t i = 0; i < std::size(neighbours); ++i) {
    const DBServerLogOn now = tables().GetAt(i).GetLogOnInfo();
    CHECK(now.userId == neighbours[i].userNow);
    CHECK(now.password == neighbours[i].passwordNow);
  }

  // So it is for the dictionary of a subreport, whose read asks nobody.
  const DBSilentLogOn reading;
  // The same guess is set again while no prompt is allowed. It would be refused as it stands, so
  // bob must come from the earlier correction.
  orders->SetLogOn(logOnOf("shop", "ann", "guess"));
  CHECK(orders->LogOnSession() == 0);
  CHECK(orders->GetLogOn().userId == "bob");
}

TEST_CASE_FIXTURE(ServerSourceTest,
                  "A changed log-on leads to another session, and takes no password along") {
  ServerPuppet puppet;
  const auto orders = sourceOf(logOnOf("shop", "ann"), "orders", ServerPuppet::kName);
  const auto stock = sourceOf(logOnOf("store", "ann"), "stock", ServerPuppet::kName);
  REQUIRE(orders->LogOnSession() == 0);
  REQUIRE(stock->LogOnSession() == 0);
  CHECK_FALSE(catalog->IsModified());
  CHECK_FALSE(orders->MatchesSource(*stock));
  const auto clone = orders->Clone(0);
  auto& copied = dynamic_cast<DBServerTableSource&>(*clone);
  CHECK(orders->MatchesSource(copied));
  // The names of database and user are compared with their case.
  for (const DBServerLogOn& other : {logOnOf("Shop", "ann"), logOnOf("shop", "Ann")}) {
    copied.SetLogOn(other);
    CHECK_FALSE(orders->MatchesSource(copied));
  }

  // A new database name drops the session and the password but keeps the user. Without a password,
  // the log-on below joins the session that stock has on that database.
  REQUIRE(orders->SetLogOnInfo({{.database = "store"}}) == 0);
  CHECK(orders->GetSession() == kNoSession);
  CHECK(orders->GetLogOn().userId == "ann");
  CHECK(orders->GetLogOn().password == "");
  REQUIRE(orders->SetLogOnInfo({}, DBLogOnTime::Now) == 0);
  CHECK(orders->GetSession() == stock->GetSession());
  CHECK(orders->SetLogOnInfo(logOnOf("other", "ann", "wrong"), DBLogOnTime::Now) == error::serverNotOpened);

  // No session is nothing to refresh from. With that of stock the source takes over its log-on
  // too, so the database named in the failed attempt above gives way to store.
  CHECK_FALSE(orders->RefreshSession(kNoSession));
  CHECK(orders->RefreshSession(stock->GetSession()));
  CHECK(orders->GetLogOn().database == "store");
  CHECK(catalog->IsModified());
}
