// The steps of a read, its records, and what goes wrong with it.
#include "database/access/read/read.h"

#include <filesystem>
#include <latch>
#include <thread>

#include "database/access/database_dialogs.h"
#include "database/access/driver_change.h"
#include "database/access/read/shop.h"
#include "database/access/registry/log_on.h"
#include "database/access/registry/opened_list.h"
#include "database/access/registry/physical_manager.h"
#include "framework/app/module_app.h"
#include "framework/options/options_store.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "support/postgres_server.h"
#include "support/puppet_driver.h"

using namespace vr;

namespace {

// Left join of two tables that may lie in different places. The join type keeps the orders without
// a customer, so a full read gives six rows, two of them with no name.
struct OrdersWithCustomers : Shop {
  explicit OrdersWithCustomers(Place orders = Place::Sqlite, Place customers = Place::Sqlite) {
    add("orders", orders);
    add("customers", customers);
    link({"orders.customer", "customers.id", SQLJoinType::LeftOuter});
    use("orders.id customers.name");
  }
  // The columns stand in the order of use() in the constructor and the rows are ordered by id.
  // Tests wrap their own rows in sorted() wherever the order of delivery is not what they check.
  static Rows expected() {
    return shopQuery("SELECT o.id, name FROM orders o LEFT JOIN customers c ON c.id = o.customer ORDER BY 1");
  }
};

// The texts of the current error's chain.
std::string errorChainText() {
  std::string text;
  // Goes from the current error inwards through cause(), one message to a line. The outermost
  // message therefore comes first, which a test relies on when it checks how the text begins.
  for (QMErrorInfoPtr error = QMGetCurrentError(); error; error = error->cause())
    text += error->GetMessage() + "\n";
  return text;
}

// Prepares a read that must fail, then looks for the code and for the text in the error that the
// failure has left as the current one. Call it before anything else that could set an error.
void checkPrepareFails(LinkedTables& tables, ErrorCode code, const std::string& partOfText) {
  REQUIRE(DBDefPrepareRead(tables.database) != 0);
  INFO(errorChainText());
  CHECK(QMGetCurrentError()->HasCode(code));
  CHECK(errorChainText().find(partOfText) != std::string::npos);
  // A failed prepare must leave no read behind, since a prepare over an open read is refused with
  // databaseAlreadyRead and the same tables could not be tried again.
  CHECK(!tables.database.read);
}

}  // namespace

TEST_CASE("a record is a bit map and the used fields, and what has no value is zero") {
  OrdersWithCustomers shop(Place::Postgres, Place::XBase);
  const uint16_t nameLength = shop.database.fields.Resolve(shop.field("customers.name"))->record().length;
  REQUIRE(DBDefPrepareRead(shop.database) == 0);
  // The refusal must leave the first read as it was, for the rest of the test goes on with it.
  CHECK(DBDefPrepareRead(shop.database) == error::databaseAlreadyRead);
  DBFieldPosition position;
  REQUIRE(DBDefGetFieldPosition(shop.database, shop.field("customers.name"), position) == 0);
  // One byte of bit map, 4 bytes for orders.id and one byte behind them put the name at offset 6.
  // Fields are numbered from 0 in the order of use, so the name is number 1.
  CHECK(position == DBFieldPosition{.number = 1, .offset = 1 + 4 + 1});
  CHECK(DBDefGetRecordSize(shop.database) == position.offset + nameLength + 1);
  // The link needs orders.customer, but use() does not name it, so it has no place in the record.
  CHECK(DBDefGetFieldPosition(shop.database, shop.field("orders.customer"), position) == error::notSupported);

  // The names are Abel, Abel, Abelson, none, none and Cruz.
  std::string row;
  // The end of the data is a result of 0 with got false. An error would end the loop as well, and
  // the count of six after it would then not be reached.
  for (bool got = false; shop.next(row, got) == 0 && got;) {
    std::string name = row.substr(row.find('|') + 1);
    // Bit 0 stands for orders.id and bit 1 for the name: 3 when both have a value, 1 when the name
    // has none.
    CHECK(shop.record[0] == std::byte(name.empty() ? 1 : 3));
    // Growing the string fills it with zero bytes, so the comparison covers the whole field: the
    // text, the rest behind it and the closing byte. For an order without a customer all of them
    // must be zero.
    name.resize(nameLength + 1);
    CHECK(std::memcmp(&shop.record[6], name.data(), name.size()) == 0);
  }
  CHECK(DBDefGetRecordCounter(shop.database) == 6);
}

TEST_CASE("columns have the same places, whichever was used first") {
  DBFieldPosition places[2];
  for (const bool reversed : {false, true}) {
    Shop shop;
    for (const char* table : {"orders", "customers"}) shop.add(table, Place::Sqlite);
    shop.link({"orders.customer", "customers.id", SQLJoinType::LeftOuter});
    // The index reversed is 0 for the first pass and 1 for the second. Each pass builds its own
    // shop, so nothing of the first order of use can linger.
    shop.use(reversed ? "customers.name orders.id" : "orders.id customers.name");
    REQUIRE(DBDefPrepareRead(shop.database) == 0);
    REQUIRE(DBDefGetFieldPosition(shop.database, shop.field("customers.name"), places[reversed]) == 0);
  }
  CHECK(places[0] == places[1]);
}

TEST_CASE("links in a circle lead from the first table, whichever field was used first") {
  for (const auto& [fields, columns] :
       {std::pair{"orders.id customers.name", "o.id, name"}, {"customers.name orders.id", "name, o.id"}})
    for (const Place place : {Place::Sqlite, Place::XBase}) {
      CAPTURE(columns);
      CAPTURE(int(place));
      Shop shop;
      for (const char* table : {"orders", "customers"}) shop.add(table, place);
      shop.link({"orders.customer", "customers.id", SQLJoinType::LeftOuter});
      // This second link closes the circle: orders leads to customers and customers back to
      // orders. Were customers taken as the start, the orders without a customer would be lost.
      shop.link({"customers.id", "orders.customer", SQLJoinType::LeftOuter});
      shop.use(fields);
      // The rows are not sorted here, so the order of the ids counts too. The columns follow the
      // order of use, while the order of the rows stays that of orders.
      CHECK(shop.rows() ==
            shopQuery(std::string("SELECT ") + columns +
                      " FROM orders o LEFT JOIN customers c ON c.id = o.customer ORDER BY o.id"));
    }
}

TEST_CASE("a row of a query counts once, and a file knows how many are to come") {
  for (const auto& [place, expectedCount] : {std::pair{Place::Sqlite, 0u}, {Place::XBase, 6u}}) {
    OrdersWithCustomers shop(place, place);
    REQUIRE(DBDefPrepareRead(shop.database) == 0);
    // 99 is neither of the expected counts, so the check shows that the call has written its
    // answer: 0 for the SQLite query, whose count is not known beforehand, and 6 for the xBase
    // file.
    uint32_t count = 99;
    CHECK(DBDefGetRecordCount(shop.database, count) == 0);
    CHECK(count == expectedCount);
    std::string row;
    for (bool got = true; got;) REQUIRE(shop.next(row, got) == 0);
    // Fetching the end of the data does not raise the counter, and a row joined from two tables
    // adds one, not two.
    CHECK(DBDefGetRecordCounter(shop.database) == 6);
  }
}

TEST_CASE("a report that uses no field reads nothing, and a planned read opens nothing") {
  Shop shop;
  // The file does not exist. An attempt to open it would fail, so the empty result shows that none
  // was made.
  shop.add("orders", Place::XBase).fileName = "missing.dbf";
  CHECK(shop.rows() == Rows{});

  shop.use("orders.id");
  // The size of the record comes from the stored definition alone, which is why this succeeds with
  // the file missing. A size above 1 means that there is more in it than the byte of the bit map.
  REQUIRE(DBDefPrepareRead(shop.database, {.readRequired = false}) == 0);
  CHECK(DBDefGetRecordSize(shop.database) > 1);
  std::string row;
  bool got = false;
  // With readRequired false there is a plan but no data behind it, so fetching is refused instead
  // of being reported as the end of the data.
  CHECK(shop.next(row, got) == error::notSupported);
}

TEST_CASE("stored lengths that no record can hold are refused") {
  Shop shop;
  DBTableRecord& customers = shop.add("customers", Place::Sqlite);
  shop.use("customers.id customers.name customers.region");
  // A length of 40000 fits in 16 bits, but two of them make 80000, more than the 65535 that 16
  // bits can count. It is the sum that has to be refused.
  for (int i : {1, 2}) {
    customers.fields[i].type = FieldType::Number;
    customers.fields[i].length = 40000;
  }
  CHECK(DBDefPrepareRead(shop.database) == error::fieldNotInRecord);
  // The two long fields are still in place, yet the code is another one: a wrong length of a
  // single field is found before the lengths are added up.
  customers.fields[0].length = 2;
  CHECK(DBDefPrepareRead(shop.database) == error::fileIntegrityError);
}

TEST_CASE("reads may overlap, and leave the user's options as they were") {
  const DatabaseOptionsGroup before = GetDatabaseOptions();
  OrdersWithCustomers first(Place::Postgres, Place::Postgres), second(Place::Postgres, Place::Postgres);
  // The first report wants the opposite of the user's setting, whatever that is. If the read left
  // its own setting behind, the comparison at the end would show it.
  first.database.options.translateDosStrings = !before.DOSString;
  REQUIRE(DBDefPrepareRead(first.database) == 0);
  REQUIRE(DBDefPrepareRead(second.database) == 0);
  std::string row;
  bool got = false;
  REQUIRE(first.next(row, got) == 0);
  Rows rows;
  // The first row of the second read is fetched while the first read is still open, and goes
  // straight into rows. The loop below adds the others.
  REQUIRE(second.next(rows.emplace_back(), got) == 0);
  // Ending the first read in the middle of the second must not take away anything that the second
  // still needs.
  DBDefEndRead(first.database);
  while (second.next(row, got) == 0 && got) rows.push_back(row);
  DBDefEndRead(second.database);
  CHECK(sorted(rows) == OrdersWithCustomers::expected());
  CHECK((GetDatabaseOptions() == before));
}

TEST_CASE("the statement can be had without reading, and shown to the user") {
  struct Dialogs : DatabaseDialogs {
    std::string extraCondition;
    // Takes the place of the user: whatever extraCondition holds at the time becomes the text
    // behind the condition, and the answer is success either way.
    ErrorCode ShowSQLQuery(const SQLGeneratedParts&, SQLUserParts& parts) override {
      parts.where.after = extraCondition;
      return 0;
    }
  } dialogs;
  OrdersWithCustomers shop;
  SQLGeneratedParts statement;
  REQUIRE(DBDefRunRead(shop.database, statement) == 0);
  // The parts are joined by hand and run as a query of their own. They must therefore form a whole
  // statement, with the blanks between the parts included.
  CHECK(shopQuery(statement.select + statement.afterSelect + statement.from.keyword + statement.from.body)
            .size() == 6);

  DatabaseDialogs* before = SetDatabaseDialogs(&dialogs);
  // The dialog returns 0 but leaves the parts as they were, and showing a statement without a
  // change counts as cancelled.
  CHECK(DBDefRunRead(shop.database, statement, true) == error::userCancelled);
  dialogs.extraCondition = "1 = 1";
  CHECK(DBDefRunRead(shop.database, statement, true) == 0);
  // The user's text is kept in the database's request, not only in the statement that was handed
  // out.
  CHECK(shop.database.serverRequest.userParts.where.after == "1 = 1");
  // The dialogs are a local object, so the former ones have to be put back before it goes out of
  // scope.
  SetDatabaseDialogs(before);
}

// Runs once with Shop and once with DocumentShop, so both ways to a read must take up the changed
// statement.
TEST_CASE_TEMPLATE("a read goes on with the statement as the user has changed it", Route, Shop,
                   DocumentShop) {
  struct Dialogs : DatabaseDialogs {
    ErrorCode ShowSQLQuery(const SQLGeneratedParts&, SQLUserParts& parts) override {
      // The text opens with AND although the test sets up no condition for it to follow. Only
      // order 12 of the six may come.
      parts.where.after = " AND id = 12";
      return 0;
    }
  } dialogs;
  Route shop;
  shop.add("orders", Place::Sqlite);
  shop.use("orders.id");
  DatabaseDialogs* before = SetDatabaseDialogs(&dialogs);
  CHECK(shop.rows({.showQuery = true}) == Rows{"12"});
  SetDatabaseDialogs(before);
}

TEST_CASE("a file that has moved with its report is found beside it") {
  Shop shop;
  DBTableRecord& settings = shop.add("settings", Place::XBase);
  // This path leads nowhere, and its name is in capitals while the file's is not. Only the file
  // name can help, looked up in reportFolder without regard to case.
  settings.SetFullPath("C:\\DATA\\SETTINGS.DBF");
  shop.database.Connection().reportFolder = shopFolder() / "";
  shop.use("settings.title");
  CHECK(shop.rows() == Rows{"Spring"});
  // The path that was found is written back to the table, so the record no longer holds the old
  // one.
  CHECK(settings.GetFullPath() == shopFolder() / "settings.dbf");
}

TEST_CASE("tables of a driver that is not installed are read after their conversion") {
  OrdersWithCustomers shop(Place::XBase, Place::XBase);
  // Only orders gets the unknown driver. Customers keeps the xBase one, so the choices below list
  // two names in use.
  shop.table("orders").driverName = "XQBGONE.DLL";
  CHECK(DBDefPrepareRead(shop.database) == error::physicalDatabaseNotFound);

  // A driver that is not installed cannot be chosen: the request is dropped and no change is
  // pending. The next one is accepted although its name is in small letters.
  DBOptionsSetNamedValue(shop.database, true, "XQBNONE.DLL");
  CHECK(!shop.database.driverChangePending);
  DBOptionsSetNamedValue(shop.database, true, "xqbxbse.dll");
  const DBDriverChoices choices = DBDefListDriverChoices(shop.database);
  CHECK(choices.usedNames == " XQBGONE.DLL XQBXBSE.DLL");
  REQUIRE(choices.selected);
  CHECK(choices.offers[*choices.selected].name == kXBaseDriver);
  CHECK(DBOptionsApply(shop.database));
  // The first call carried out the pending change and used it up, so the second has nothing to do
  // and says so.
  CHECK(!DBOptionsApply(shop.database));
  CHECK(shop.rows() == OrdersWithCustomers::expected());

  DBOptionsSetNamedValue(shop.database, true, kSqlDriver);
  CHECK(DBOptionsApply(shop.database));
  for (const auto& table : shop.database.Connection().Tables()) {
    // After the change from files to the SQL driver the tables have a log-on with no server in it.
    // Where the data lies cannot be derived from a file name, so the test fills it in before
    // reading.
    REQUIRE((table->isServerTable && table->logOn && table->logOn->serverName.empty()));
    table->logOn = sqliteLogOn(shopFolder() / "shop.db");
  }
  CHECK(sorted(shop.rows()) == OrdersWithCustomers::expected());
}

TEST_CASE("a database that cannot be opened gives its code and text, and the next read tries again") {
  const TestFolder folder;
  // Both files have 2000 bytes, longer than the header of either format, so they are refused for
  // what they contain and not for being short.
  writeFile(folder / "text.db", std::string(2000, 'x'));
  writeFile(folder / "text.dbf", std::string(2000, 'x'));
  using Spoil = std::function<void(DBTableRecord&)>;
  const struct {
    const char* name;
    Place place;
    Spoil spoil;
    ErrorCode code;
    const char* text;
  } cases[] = {
      {"a wrong password", Place::Postgres, [](auto& t) { t.logOn->password = "guess"; },
       error::incorrectPassword, "Incorrect password."},
      {"a missing SQLite file", Place::Sqlite, [&](auto& t) { t.logOn->serverName = folder / "none.db"; },
       error::databaseFileNotFound, "none.db"},
      {"no SQLite database", Place::Sqlite, [&](auto& t) { t.logOn->serverName = folder / "text.db"; },
       error::fileIntegrityError, "not a database"},
      {"a missing table", Place::Postgres, [](auto& t) { t.location = "public.none"; },
       error::databaseFileNotFound, "\"public.none\""},
      {"a missing column", Place::Sqlite, [](auto& t) { t.fields[0].name = "ID_"; }, error::databaseDllError,
       "\"ID_\""},
      {"a missing xBase file", Place::XBase, [&](auto& t) { t.SetFullPath(folder / "none.dbf"); },
       error::databaseFileNotFound, "none.dbf"},
      {"no xBase file", Place::XBase, [&](auto& t) { t.SetFullPath(folder / "text.dbf"); },
       error::databaseFileNotFound, "text.dbf\" cannot be opened"},
  };
  for (const auto& c : cases) {
    INFO(doctest::String(c.name));
    Shop shop;
    DBTableRecord& orders = shop.add("orders", c.place);
    // Gives up the sessions that served the definitions, so that the read has to open its own from
    // the data that the case is about to spoil.
    REQUIRE(DBReleaseDefinitionSessions(shop.database.Connection()) == 0);
    // The report uses only orders.item. Reading all fields is what makes the statement ask for the
    // renamed column ID_ too.
    shop.database.readsAllFields = true;
    shop.use("orders.item");
    // A copy of the whole record, taken before it is spoilt. Since orders refers to the table
    // inside the shop, assigning the copy back repairs it in place.
    const DBTableRecord sound = orders;
    c.spoil(orders);
    checkPrepareFails(shop, c.code, c.text);
    orders = sound;
    // The same shop is read again after its failure, so neither the error nor a half-opened source
    // may be remembered.
    CHECK(shop.rows().size() == 6);
  }
  // SQLite creates a missing file by default when it opens one. A failed read must not leave such
  // an empty file where the data was sought.
  CHECK(!std::filesystem::exists(folder / "none.db"));
  CHECK(!std::filesystem::exists(folder / "none.dbf"));
}

TEST_CASE(
    "the user is asked for a data file that is missing, and the others that lay beside it are found too") {
  const TestFolder now;
  OrdersWithCustomers shop(Place::XBase, Place::XBase);
  shop.add("orders", Place::XBase);  // a second table over the same file
  shop.database.options.morePrintEngineErrorMessages = true;
  const auto& tables = shop.database.Connection().Tables();
  // Orders moves under a new name, customers keeps its name in the new folder, and the third table
  // shares the first one's file.
  const std::string places[] = {now / "renamed.dbf", now / tables[1]->fileName, now / "renamed.dbf"};
  for (size_t i = 0; i < std::size(places); ++i) {
    // The third pass copies to the place of the first, which would throw without skip_existing.
    // The copy must come before the next line, which overwrites the path that it reads from.
    std::filesystem::copy(tables[i]->GetFullPath(), places[i], std::filesystem::copy_options::skip_existing);
    tables[i]->SetFullPath("/gone/" + tables[i]->fileName);
  }
  // One question and one choice of file are prepared for three missing paths. Customers must be
  // found by its name in the chosen folder, and the second orders table through the path it had in
  // common with the first.
  DialogScript::answer("File could not be found: \"orders\"", IDYES);
  DialogScript(kFileDialog).setText(CFileDialog::kName, places[0]).press(IDOK).queue();
  CHECK(sorted(shop.rows()) == OrdersWithCustomers::expected());
  for (size_t i = 0; i < std::size(places); ++i) CHECK(tables[i]->GetFullPath() == places[i]);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a driver that lacks an entry, or is too new, gives its code and text") {
  const struct {
    DriverVersion version;
    const char* omitted;
    ErrorCode code;
    const char* text;
  } cases[] = {
      {{1, 52}, "CloseDataFile", error::missingDriverFunction, "CloseDataFile"},
      {{1, 53}, "", error::driverVersionTooNew, "Configuration Error."},
  };
  for (const auto& c : cases) {
    Shop shop;
    shop.add("orders", Place::XBase).driverName = "XQBODD.DLL";
    shop.use("orders.id");
    PuppetDriver puppet("x2bodd", c.version);
    puppet.omit(c.omitted);
    checkPrepareFails(shop, c.code, c.text);
    // The driver is let go while its puppet still exists, so the next case, which uses the same
    // name, loads its own.
    CHECK(DBPhysicalManager::Stop() == 0);
  }
}

TEST_CASE("a connection that is lost is never the end of the data, and the next read logs on again") {
  // Enough rows that many are still to come when the connection is cut after the first one.
  constexpr size_t kRows = 300'000;
  const PostgresDatabase server;
  server.execute("CREATE TABLE many AS SELECT generate_series(1, " + std::to_string(kRows) + ") AS n");
  server.registerDataSource("Many");
  DBServerLogOn logOn = postgresLogOn("Many");
  bool isOfClient = false;  // A client has logged on, and its tables know no password.
  // doctest runs the whole test once for each subcase. This one changes nothing, so the table logs
  // on with its own password.
  SUBCASE("of the table") {}
  SUBCASE("of a client") {
    isOfClient = true;
    DBClientLogOn client{.driverName = kSqlDriver, .logOn = logOn, .mayPrompt = false};
    DBSessionHandle session = kNoSession;
    REQUIRE(DBLogOnServerByName(client, session) == 0);
    // From here on the table can only be read through the client's session, as it has no password
    // to log on with.
    logOn.password.clear();
  }
  LinkedTables tables;
  const DBTableRecord& many = tables.addServerTable("many", logOn);
  tables.use("many.n");

  REQUIRE(DBDefPrepareRead(tables.database) == 0);
  std::vector<std::byte> record(DBDefGetRecordSize(tables.database));
  bool got = false;
  REQUIRE(DBDefReadNextRecord(tables.database, record, got) == 0);
  server.killConnections();
  // Records that had already arrived may still be delivered. If the loss were taken for the end,
  // the loop would stop with result 0 and the next check would fail.
  ErrorCode result = 0;
  while (!result && got) result = DBDefReadNextRecord(tables.database, record, got);
  CHECK(result == error::serverNotOpened);
  CHECK(errorChainText().starts_with("Server has not yet been opened."));
  // The error stays: asking once more must not turn it into an end of the data.
  CHECK(DBDefReadNextRecord(tables.database, record, got) == error::serverNotOpened);
  // A session that the read opened for itself is dropped with the connection, while one that
  // belongs to the client stays with the table.
  CHECK((many.session != kNoSession) == isOfClient);
  DBDefEndRead(tables.database);

  server.execute("DELETE FROM many WHERE n > 2");
  CHECK(tables.rows() == Rows{"1", "2"});
  server.killConnections();  // Between two reads, nobody need notice.
  CHECK(tables.rows() == Rows{"1", "2"});

  // Tries twice while the server is away, so that the first failure does not change what the
  // second try reports.
  const auto readWhileAway = [&] {
    server.setAway(true);
    for (int i = 0; i < 2; ++i) CHECK(DBDefPrepareRead(tables.database) == error::serverNotOpened);
    server.setAway(false);
  };
  readWhileAway();
  CHECK(tables.rows() == Rows{"1", "2"});
  if (!isOfClient) return;
  readWhileAway();
  {
    // A report with a password of its own reads the same source. Releasing the sessions of reports
    // afterwards must not touch the client's, which the next read of tables still needs.
    LinkedTables ofReport;
    ofReport.addServerTable("many", postgresLogOn("Many"));
    ofReport.use("many.n");
    CHECK(ofReport.rows() == Rows{"1", "2"});
  }
  CHECK(DBReleaseThreadSessions({}) == 0);  // of reports
  CHECK(tables.rows() == Rows{"1", "2"});
  readWhileAway();
  // Logging off works although the connection has just been lost. After it there is neither a
  // session nor a password, so the last prepare cannot log on by itself.
  CHECK(DBLogOffServerByName(kSqlDriver, logOn) == 0);
  CHECK(DBDefPrepareRead(tables.database) == error::serverNotOpened);
}

TEST_CASE("four threads read at once") {
  constexpr int kThreads = 4, kReads = 10;
  const Rows expected = OrdersWithCustomers::expected();
  OrdersWithCustomers(Place::Postgres)
      .rows();  // The server is started by this thread, which outlives the others.
  REQUIRE(DBPhysicalManager::Stop() == 0);
  QMModuleApp app;
  REQUIRE(EnableDLLServerThread() == 0);
  app.SetThreadSafe(true);

  std::atomic<int> rightReads = 0;
  // Holds each thread until all four have arrived, so that their first reads, which load the
  // drivers, fall together.
  std::latch start(kThreads);
  const auto readEverywhere = [&] {
    using enum Place;
    start.arrive_and_wait();
    for (const auto& [orders, customers] :
         {std::pair{Postgres, Postgres}, {Sqlite, XBase}, {XBase, Postgres}}) {
      // An exception that left a thread's function would end the whole program, so it is turned
      // into a code here and reported by the check below.
      const ErrorCode result = guarded([&] {
        OrdersWithCustomers shop(orders, customers);
        // The comparison adds 1 for a right result and 0 for a wrong one, so a single bad read
        // shows in the total.
        for (int read = 0; read < kReads; read++) rightReads += sorted(shop.rows()) == expected;
      });
      CHECK_MESSAGE(result == 0, errorChainText());
    }
    CHECK(DBPhysicalManager::ThreadEnd() == 0);
  };
  {
    // The jthreads join at the end of this block. Only then are the total and the objects that the
    // lambda refers to free of other users.
    std::vector<std::jthread> threads;
    for (int i = 0; i < kThreads; i++) threads.emplace_back(readEverywhere);
  }
  // Four threads, three pairs of places and ten reads each make 120.
  CHECK(rightReads == kThreads * 3 * kReads);

  CHECK(DBPhysicalManager::Stop() == 0);
  DisableDLLServerThread();
  app.SetThreadSafe(false);
}
