// A report moves between databases, as a client does it.
#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/FieldMappingData.h"
#include "client/FieldObject.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/PrintingStatus.h"
#include "client/Report.h"
#include "client/SQLExpressionFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SortFields.h"
#include "client/SubreportLinks.h"
#include "client/SubreportObject.h"
#include "client/TableLinks.h"
#include "client/viewer/page_source.h"
#include "client_shop.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/tables/choose_tables.h"
#include "database/dictionary/query/query_block_api.h"
#include "database/dictionary/query/stored_query.h"
#include "database/documents/info_lib_query.h"
#include "dialogs/map-fields.h"
#include "framework/base/text.h"
#include "platform/com/error_info.h"
#include "platform/system/file.h"
#include "platform/window/application.h"
#include "platform/window/script.h"
#include "support/dictionary_maker.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/query_maker.h"
#include "support/report_over_table.h"
#include "support/shown_words.h"
#include "support/without_display.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// Later cases count on these rows: order 11 with 0.25 belongs to customer 1, orders 10 and 12 with
// 12.75 and 99.95 to customer 2, and the sum is 112.95. The doubled quote is SQL for a single one.
constexpr char kShop[] =
    "CREATE TABLE customers(id integer PRIMARY KEY, name varchar(20));"
    "CREATE TABLE orders(id integer PRIMARY KEY, customer integer, amount numeric(8, 2));"
    "INSERT INTO customers VALUES (1, 'Zoë'), (2, 'O''Brien');"
    "INSERT INTO orders VALUES (10, 2, 12.75), (11, 1, 0.25), (12, 2, 99.95);";
// Asks the database directly for what the report should read. Its columns must stand in the same
// order as those passed to rows.
constexpr char kSelect[] =
    "SELECT name, amount FROM orders JOIN customers ON customers.id = customer ORDER BY orders.id";

// Takes a copy, so the caller's rows keep their order. Used on both sides of a comparison where
// the order of the records is not what matters.
TextRows sorted(TextRows rows) {
  std::ranges::sort(rows);
  return rows;
}

// A report over SQLite uses the amounts of orders, itself or in a subreport.
struct UsedAmounts {
  // Members are initialized in the order of their declaration, not in that of this list: file and
  // report exist before owner is chosen, and shop works on that owner, be it the report or its new
  // subreport.
  explicit UsedAmounts(bool inSubreport)
      : owner(inSubreport ? *addSubreport(report.document()).GetDocument() : report.document()), shop(owner) {
    REQUIRE(shop.add("orders", file) == S_OK);
    // The field can be found only after the table has been added, which is why amount starts as
    // null.
    must(owner.GetReportDefinition()->GetFieldManager().FindFieldByName("orders.amount", amount));
    // Makes the column count as used although no object shows it, so losing it matters to a
    // verification.
    use.emplace(nullptr, amount);
  }
  const SampleDatabase file{BackEnd::Sqlite, kShop};
  const TestReport report;
  RDReportDocument& owner;
  const ClientTables shop;
  RDFieldDefinition* amount = nullptr;
  // Optional because its field is known only in the body of the constructor. Declared last, it
  // lets go of the field before the report is destroyed.
  std::optional<FieldReference> use;
};

}  // namespace

TEST_CASE("Whole numbers that get decimals show them after a verification") {
  const SampleDatabase file(BackEnd::Sqlite,
                            "CREATE TABLE goods(weight INTEGER); INSERT INTO goods VALUES (7), (9)");
  const client::Report report = newReportOver(file, "goods");
  report.Sections()["D"].AddFieldObject("{goods.weight}", 0, 0);
  CHECK(pagesOf(documentOf(report.get())) == "7 9");
  // SQLite cannot change the type of a column in place, so the table is dropped and made anew
  // under the same name.
  file.execute(
      "DROP TABLE goods; CREATE TABLE goods(weight NUMERIC(8, 2)); INSERT INTO goods VALUES (7), (9.25)");
  report.Database().Verify();
  // This second field is made for the new type. Each record prints it beside the old one, so 7.00
  // 7.00 shows that the old field has taken up the same decimals.
  report.Sections()["D"].AddFieldObject("{goods.weight}", 3000, 0);
  CHECK(pagesOf(documentOf(report.get())) == "7.00 7.00 9.25 9.25");
}

TEST_CASE("A field keeps its chosen format when its column gets a related type") {
  // Each case sets a format on the old type, changes the column and expects the format to survive.
  // The last value, \"7), (7\", closes its bracket and opens another, which inserts two equal
  // rows; with duplicates suppressed only one 7 prints.
  const struct {
    const char *before, *after, *value;
    void (*choose)(const client::FieldObject&);
    std::string_view shown;
  } cases[] = {
      {"int", "bigint", "7", [](auto& field) { field.setDisplayReverseSign(true); }, "-7"},
      {"int", "numeric(8, 2)", "7.25", [](auto& field) { field.setDisplayReverseSign(true); }, "-7.25"},
      {"bigint", "numeric(8, 2)", "7.25", [](auto& field) { field.setDisplayReverseSign(true); }, "-7.25"},
      {"numeric(8, 2)", "int", "7", [](auto& field) { field.setDecimalPlaces(1); }, "7.0"},
      {"date", "timestamp", "'2024-05-11'", [](auto& field) { field.setDateOrder(vrYearMonthDay); },
       "2024/5/1112:00:00AM"},
      {"timestamp", "date", "'2024-05-11'", [](auto& field) { field.setDateOrder(vrYearMonthDay); },
       "2024/5/11"},
      {"int", "varchar(9)", "7), (7", [](auto& field) { field.setSuppressIfDuplicated(true); }, "7"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.before);
    CAPTURE(c.after);
    const SampleDatabase file(BackEnd::Sqlite, std::string("CREATE TABLE goods(a ") + c.before + ")");
    const client::Report report = newReportOver(file, "goods");
    const client::FieldObject field = report.Sections()["D"].AddFieldObject("{goods.a}", 0, 0);
    field.setWidth(4000);
    // Has to come before the column changes: what is tested is whether the verification carries
    // the choice over.
    c.choose(field);
    file.execute(std::string("DROP TABLE goods; CREATE TABLE goods(a ") + c.after +
                 "); INSERT INTO goods VALUES (" + c.value + ")");
    report.Database().Verify();
    CHECK(pagesOf(documentOf(report.get())) == c.shown);
  }
}

TEST_CASE("A report selects and sorts the records of a query that ends in a limit") {
  const SampleDatabase file(BackEnd::Sqlite,
                            "CREATE TABLE goods(id int); INSERT INTO goods VALUES (1), (2), (3), (4)");
  // Kept in a variable because the same application opens the saved report again below.
  const client::Application application = client::Application::create();
  const client::Report report = newReportOver(file, "goods", application);
  report.Sections()["D"].AddFieldObject("{goods.id}", 0, 0);
  const std::string all = report.SQLQueryString();
  // The refusal names the place from which the text was not understood, and the valid query can
  // still be set afterwards.
  CHECK(failureOf([&] { report.setSQLQueryString(all + " GROUP BY id HAVING id > 3"); }) ==
        "The command cannot be understood from \"HAVING id > 3\" on.");
  // The limit applies before the report's own condition and order: 1, 2, 3 remain, then 2 is left
  // out and the rest is turned round to 3 1. A condition put in front of the limit would let 4 in.
  report.setSQLQueryString(all + " LIMIT 3");
  report.setRecordSelectionFormula("{goods.id} <> 2");
  report.RecordSortFields().Add(report.Database().Tables()[1].Fields().GetItemByName("id"),
                                vrDescendingOrder);
  CHECK(pagesOf(documentOf(report.get())) == "3 1");
  const TestFolder folder;
  // The edited query, the selection and the order must all come back from the file, hence the same
  // 3 1 after opening.
  report.Save(folder / "limited.rpt");
  const client::Report opened = application.OpenReport(folder / "limited.rpt");
  CHECK(pagesOf(documentOf(opened.get())) == "3 1");
}

TEST_CASE("A report moves to PostgreSQL, and its file holds no password") {
  const SampleDatabase file(BackEnd::Sqlite, kShop), server(BackEnd::Postgres, kShop);
  // Raises the amounts on the server, so the rows tell which of the two databases was read.
  server.execute("UPDATE orders SET amount = amount + 1");
  const TestReport report;
  const ClientTables shop(report.document());
  for (const char* table : {"orders", "customers"}) REQUIRE(shop.add(table, file) == S_OK);
  // Column 2 of orders is customer and column 1 of customers is id; kSelect joins the tables the
  // same way.
  REQUIRE(NamedClient(shop.database("Links"))
              .call("Add", {shop.table(1).get(), shop.table(2).get(), 2, 1, int32_t(vrJTEqual),
                            int32_t(vrLTLookupParallel), false, int16_t(-1)}) == S_OK);
  CHECK(sorted(shop.rows({"customers.name", "orders.amount"})) == sorted(file.query(kSelect)));

  // Gives both tables the new log-on and then sets each location to the table's own name. S_OK is
  // expected even for a wrong password, since that shows only when somebody connects.
  const auto move = [&](const char* password) {
    for (int32_t i : {1, 2}) {
      const NamedClient table = shop.table(i);
      CHECK(table.call("SetLogOnInfo", {server.server(), Variant::missing(), kPostgresUser, password}) ==
            S_OK);
      CHECK(table.put("Location", table("Name")) == S_OK);
    }
  };
  move("guess");
  // Puts orders.amount to use, so the run below has a column to fetch from the server.
  const FieldReference shown(nullptr, &report.field("orders.amount"));
  CHECK(!shop.table(1)("TestConnectivity").boolVal);
  PrintExportJob* job = nullptr;
  must(report.document().GetPrintExportJob(job));
  CHECK(failed(job->ReadRecords(IReport::iid)));
  // The status says only that reading failed; the server's own words come through the error
  // information, fetched before another call can replace it.
  const std::string why = takeErrorInfo().description;
  CAPTURE(why);
  CHECK(why.find("password authentication failed") != std::string::npos);

  move(kPostgresPassword);
  CHECK(shop.table(1)("TestConnectivity").boolVal);
  // The amounts are one higher than in the file, so equality with the server's rows proves that
  // the move took effect after the failed attempt.
  CHECK(sorted(shop.rows({"customers.name", "orders.amount"})) == sorted(server.query(kSelect)));

  const TestFolder folder;
  must(report.document().DoSave(folder / "moved.rpt", true));
  // Looks through the raw bytes of the saved file for the password with which the report has just
  // logged on.
  CHECK(readFile(folder / "moved.rpt").find(kPostgresPassword) == std::string::npos);
}

TEST_CASE("A client logs its report on as somebody else, whoever was logged on before") {
  const SampleDatabase server(BackEnd::Postgres, kShop);
  // Roles belong to the whole PostgreSQL server and not to one database, so one left by an earlier
  // run must go first. This role gets no rights on the tables.
  server.execute("DROP ROLE IF EXISTS poor; CREATE ROLE poor LOGIN PASSWORD 'poor'");
  const TestReport report;
  const ClientTables shop(report.document());
  for (const char* table : {"orders", "customers"}) REQUIRE(shop.add(table, server) == S_OK);
  PrintExportJob* job = nullptr;
  must(report.document().GetPrintExportJob(job));
  // The order is the test: a wrong password must fail right before and right after the correct one
  // for the same user, and poor must be refused again after another user has read the tables.
  const struct {
    const char *user, *password, *refusal;
  } cases[] = {
      {"poor", "poor", "permission denied"},  {kPostgresUser, "guess", "password authentication failed"},
      {kPostgresUser, kPostgresPassword, ""}, {kPostgresUser, "guess", "password authentication failed"},
      {"poor", "poor", "permission denied"},
  };
  const FieldReference shown(nullptr, &report.field("orders.amount"));
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    for (int32_t i : {1, 2})
      CHECK(shop.table(i).call("SetLogOnInfo", {server.server(), Variant::missing(), c.user, c.password}) ==
            S_OK);
    // Without this, the records of an earlier successful round would do and no log-on would be
    // tried.
    job->DiscardSavedData();
    // Only the refusal of the query itself brings a message box here, and its answer must be
    // waiting before the run. The cast compares the texts; two char pointers would compare
    // addresses.
    if (c.user == std::string_view("poor")) DialogScript::answer(c.refusal, IDOK);
    // An empty refusal stands for success: its first character is zero, so the expression becomes
    // false and reading must not fail.
    CHECK(failed(job->ReadRecords(IReport::iid)) == !!*c.refusal);
    // An empty text is found in any description at position 0, so the case without a refusal
    // passes here as well.
    CHECK(takeErrorInfo().description.find(c.refusal) != std::string::npos);
  }
}

TEST_CASE("A table is found at its new location whatever the letter case, as when it was added") {
  // The two tables hold 1 and 2, so the row shows which was read. The second name is quoted and
  // keeps its capital; the location old.orders must find it nevertheless.
  const SampleDatabase server(BackEnd::Postgres,
                              "CREATE TABLE orders(id integer); INSERT INTO orders VALUES (1);"
                              "CREATE SCHEMA old; CREATE TABLE old.\"Orders\"(id integer);"
                              "INSERT INTO old.\"Orders\" VALUES (2)");
  const client::Report report = client::Application::create().NewReport();
  // PostgreSQL folds unquoted names to lower case, so public.orders exists only in small letters.
  // It is added here with capitals.
  report.Database().Tables().Add("PUBLIC.Orders", {}, {}, {}, "x2sodbc.dll", server.server(), {}, {},
                                 kPostgresUser, kPostgresPassword);
  const client::DatabaseTable table = report.Database().Tables()[1];
  for (const auto& [location, id] : {std::pair("public.orders", "1"), {"old.orders", "2"}}) {
    table.setLocation(location);
    CHECK(rowsOf(documentOf(report.get()), {table.Name() + ".id"}) == TextRows{{id}});
    // Otherwise the second location would show the 1 that was read from the first.
    report.DiscardSavedData();
  }
}

TEST_CASE("A program hears that a connect text leads no server's table elsewhere") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase here(backEnd, kShop), there(backEnd, kShop);
    const client::Report report = client::Application::create().NewReport();
    // What a text calls the database differs: for SQLite it is the file itself, for PostgreSQL the
    // name of the database on its server.
    const auto databaseOf = [](const SampleDatabase& one) {
      return "Database=" + (one.isSqlite() ? one.server() : one.postgres().name());
    };
    // The table is added once without a connect text and once with one that names its own
    // database. Both must judge the later texts alike.
    for (const std::string& own : {std::string(), databaseOf(here)}) {
      CAPTURE(own);
      report.Database().Tables().Add("orders", {}, own, {}, "x2sodbc.dll", here.server(), {}, {},
                                     kPostgresUser, kPostgresPassword);
      // The second round adds another table to the same report, so the newest one is always the
      // last.
      const client::DatabaseTable table = report.Database().Tables()[report.Database().Tables().Count()];
      // The leading semicolon lets it follow another entry. Used alone, it names no place at all
      // and therefore leaves the table where it is.
      const std::string logOn = ";UID=" + std::string(kPostgresUser) + ";PWD=" + kPostgresPassword;
      // The flag says whether the text means the present database. One that names the other
      // database must be refused, whichever key it uses for that.
      const std::pair<std::string, bool> cases[] = {{table.ConnectBufferString(), true},
                                                    {"Data Source=" + here.server(), true},
                                                    {"DSN=" + here.server() + logOn, true},
                                                    {databaseOf(here) + logOn, true},
                                                    {logOn, true},
                                                    {"Data Source=" + there.server(), false},
                                                    {databaseOf(there) + logOn, false}};
      for (const auto& [text, leadsHere] : cases) {
        CAPTURE(text);
        // Starts every text from orders, so that customers left over from an accepted text cannot
        // pass for a new success.
        table.SetTableLocation("orders", {}, {});
        CHECK(failureOf([&] { table.SetTableLocation("customers", {}, text); }) ==
              (leadsHere ? "" : "Not supported."));
        // A refusal must be complete: the new table name is not taken over either when the text is
        // rejected.
        CHECK(table.Location() == (leadsHere ? "customers" : "orders"));
      }
    }
  }
}

TEST_CASE("A connect text may name the database file as it lies beside the report") {
  const SampleDatabase shop(BackEnd::Sqlite, kShop);
  const TestFolder folder;
  // Both copies have the same content, so only the file name in the text can tell them apart.
  for (const char* file : {"shop.db", "other.db"}) copyFile(shop.server(), folder / file);
  const client::Application application = client::Application::create();
  {
    // Closed at the end of the block, so the report used below is the one from the file, which
    // lies in the same folder as shop.db.
    const client::Report report = application.NewReport();
    report.Database().Tables().Add("orders", {}, {}, {}, "x2sodbc.dll", folder / "shop.db");
    report.Save(folder / "orders.rpt");
  }
  const client::Report report = application.OpenReport(folder / "orders.rpt");
  const client::DatabaseTable table = report.Database().Tables()[1];
  for (const std::string key : {"Data Source=", "DSN=", "Database="}) {
    CAPTURE(key);
    // The bare file name is understood relative to the folder of the opened report; the table
    // itself was added with the full path.
    CHECK(failureOf([&] { table.SetTableLocation("customers", {}, key + "shop.db"); }) == "");
    // The tables in other.db would fit, but it is another file. The refusal leaves customers from
    // the call before, which the next line checks.
    CHECK(failureOf([&] { table.SetTableLocation("orders", {}, key + "other.db"); }) == "Not supported.");
    CHECK(table.Location() == "customers");
  }
}

TEST_CASE("A table that comes from a file to a server takes a connect text before its log-on") {
  const SampleDatabase shop(BackEnd::Sqlite, kShop);
  const TestFolder folder;
  // The file has one record with ID 1 and the database has orders 10 to 12, so the rows show which
  // of them was read.
  writeXBaseTable(folder / "orders.dbf", {"ID N(8,0)", {"1"}});
  const client::Report report = client::Application::create().NewReport();
  report.Database().Tables().Add(folder / "orders.dbf");
  // From here on the table belongs to the SQL driver but has no server yet. There is no place that
  // the connect text could contradict, so it is accepted.
  report.Database().ConvertDatabaseDriver("x2sodbc.dll", true);
  const client::DatabaseTable table = report.Database().Tables()[1];
  CHECK(failureOf([&] { table.SetTableLocation("orders", {}, "Data Source=" + shop.server()); }) == "");
  table.SetLogOnInfo(shop.server());
  // The field keeps the capitals that it had in the file, while the column in the database is
  // called id.
  CHECK(rowsOf(documentOf(report.get()), {"orders.ID"}) == TextRows{{"10"}, {"11"}, {"12"}});
}

TEST_CASE("A table moves to a database or a user whose name differs in letter case only") {
  // PostgreSQL keeps quoted names apart by letter case, so seller and \"Seller\" are two users.
  // They share a password, hence a mix-up would not fail to log on; only the view, which tells
  // user and database, reveals it.
  const SampleDatabase server(
      BackEnd::Postgres,
      "DROP ROLE IF EXISTS seller, \"Seller\"; CREATE ROLE seller LOGIN PASSWORD 'sells';"
      "CREATE ROLE \"Seller\" LOGIN PASSWORD 'sells';"
      "CREATE VIEW here AS SELECT (current_user || '@' || current_database())::varchar(40) AS who;"
      "GRANT SELECT ON here TO PUBLIC");
  const std::string lower = server.postgres().name(), upper = upperText(lower);
  // The copy takes over the view and its grant. PostgreSQL copies a database only while no other
  // session uses it, so this has to happen before the report logs on.
  server.execute("CREATE DATABASE \"" + upper + "\" TEMPLATE " + lower);
  const client::Report report = client::Application::create().NewReport();
  report.Database().Tables().Add("here", {}, {}, {}, "x2sodbc.dll", server.server(), {}, lower, "seller",
                                 "sells");
  // The first step repeats the log-on with which the table was added. Each later one changes just
  // one part, first the database, then the user, then the database back.
  for (const auto& [user, database] :
       {std::pair("seller", lower), {"seller", upper}, {"Seller", upper}, {"Seller", lower}}) {
    report.Database().Tables()[1].SetLogOnInfo(server.server(), database, user, "sells");
    CHECK(rowsOf(documentOf(report.get()), {"here.who"}) == TextRows{{user + ("@" + database)}});
    // Makes the next step ask the server again instead of showing the former answer.
    report.DiscardSavedData();
  }
}

TEST_CASE("Each table is read with the rights of its own user, also beside one of another user") {
  // current_user in a view gives the user who runs the query, so each view reports under whose
  // name its table was read.
  const SampleDatabase server(
      BackEnd::Postgres,
      "DROP ROLE IF EXISTS seller, buyer, \"Seller\"; CREATE ROLE seller LOGIN PASSWORD 'sells';"
      "CREATE ROLE buyer LOGIN PASSWORD 'buys'; CREATE ROLE \"Seller\" LOGIN PASSWORD 'SELLS';"
      "CREATE VIEW asked AS SELECT 1 AS id, current_user::varchar(20) AS who;"
      "CREATE VIEW offered AS SELECT * FROM asked; GRANT SELECT ON asked, offered TO PUBLIC");
  // The second pair differs from seller and its password in letter case only; comparing either
  // without case would mix up the two connections.
  for (const auto& [other, othersPassword] : {std::pair("buyer", "buys"), {"Seller", "SELLS"}}) {
    const TestReport report;
    const ClientTables shop(report.document());
    const Variant none = Variant::missing();
    const auto add = [&](const char* table, const char* user, const char* password) {
      return shop.tables.call(
          "Add", {table, none, none, none, "x2sodbc.dll", server.server(), none, none, user, password});
    };
    REQUIRE(add("asked", other, othersPassword) == S_OK);
    REQUIRE(add("offered", "seller", "sells") == S_OK);
    const auto client = handleOf<client::Report>(report.document());
    const client::DatabaseTables tables = client.Database().Tables();
    // Skipped if the tables are linked already, so that the ids are not linked a second time.
    if (!client.Database().Links().Count())
      client.Database().Links().Add(tables[1], tables[2], "{asked.id}", "{offered.id}", vrJTEqual,
                                    vrLTLookupParallel, false, -1);
    // A single row with two different users: the records come from two log-ons and are joined by
    // id 1.
    CHECK(shop.rows({"asked.who", "offered.who"}) == TextRows{{other, "seller"}});
  }
}

TEST_CASE("A command that moves to another data source leaves the database of its connect text") {
  const SampleDatabase here(BackEnd::Postgres, "CREATE TABLE t(k text); INSERT INTO t VALUES ('here')"),
      there(BackEnd::Postgres, "CREATE TABLE t(k text); INSERT INTO t VALUES ('there')");
  // Ends with a semicolon because each case appends its own entry for the database.
  const std::string logOn =
      "Data Source=" + here.server() + ";User ID=" + kPostgresUser + ";Password=" + kPostgresPassword + ";";
  // With no database given, that of the connect text is dropped together with its server, under
  // either key. One that the call names itself counts, so the last case still reads here.
  const struct {
    const char* key;
    client::Value database;
    const char* shown;
  } cases[] = {{"Database", {}, "there"}, {"DBQ", {}, "there"}, {"Database", here.postgres().name(), "here"}};
  for (const auto& [key, database, shown] : cases) {
    const std::string connectText = logOn + key + "=" + here.postgres().name();
    const client::Report report = client::Application::create().NewReport();
    report.Database().AddADOCommand(connectText, "SELECT k FROM t");
    const client::DatabaseTable table = report.Database().Tables()[1];
    table.SetLogOnInfo(there.server(), database, kPostgresUser, kPostgresPassword);
    CHECK(rowsOf(documentOf(report.get()), {table.Name() + ".k"}) == TextRows{{shown}});
  }
}

TEST_CASE("A table that moves to the database which its log-on named leaves that of its connect text") {
  // Each database has a table t with its own word, so the row tells which one was read.
  const SampleDatabase one(BackEnd::Postgres, "CREATE TABLE t(k text); INSERT INTO t VALUES ('one')"),
      two(BackEnd::Postgres, "CREATE TABLE t(k text); INSERT INTO t VALUES ('two')");
  const std::string first = one.postgres().name(), second = two.postgres().name();
  // The table starts with second in its connect text and first in its log-on. Naming no database
  // leaves the connect text in force; naming first leads there, although the log-on had that name
  // before.
  const struct {
    client::Value database;
    const char* shown;
  } cases[] = {{{}, "two"}, {first, "one"}, {second, "two"}};
  for (const auto& c : cases) {
    const client::Report report = client::Application::create().NewReport();
    const client::DatabaseTables tables = report.Database().Tables();
    tables.Add("t", {}, "Database=" + second, {}, "x2sodbc.dll", one.server(), {}, first, kPostgresUser,
               kPostgresPassword);
    tables[1].SetLogOnInfo(one.server(), c.database, kPostgresUser, kPostgresPassword);
    CHECK(rowsOf(documentOf(report.get()), {"t.k"}) == TextRows{{c.shown}});
  }
}

// As programs do that only bring the password.
TEST_CASE("A table that is given its own log-on anew stays in the database of its connect text") {
  const SampleDatabase one(BackEnd::Postgres, "CREATE TABLE t(k text); INSERT INTO t VALUES ('one')"),
      two(BackEnd::Postgres, "CREATE TABLE t(k text); INSERT INTO t VALUES ('two')");
  const TestFolder folder;
  const client::Application application = client::Application::create();
  {
    const client::Report report = application.NewReport();
    // The two names disagree on purpose: the connect text says two, the log-on says one, and the
    // rows must come from two.
    report.Database().Tables().Add("t", {}, "Database=" + two.postgres().name(), {}, "x2sodbc.dll",
                                   one.server(), {}, one.postgres().name(), kPostgresUser, kPostgresPassword);
    report.Save(folder / "t.rpt");
  }
  const client::Report opened = application.OpenReport(folder / "t.rpt");
  // Twice, because the first call could change what the table remembers and so let the second one
  // lead it away.
  for (int attempt = 0; attempt < 2; ++attempt) {
    const client::DatabaseTable table = opened.Database().Tables()[1];
    // Hands the table's own values back and adds the password alone. This must not count as a move
    // to the database that the log-on names.
    table.SetLogOnInfo(table.LogOnServerName(), table.LogOnDatabaseName(), table.LogOnUserID(),
                       kPostgresPassword);
    CHECK(rowsOf(documentOf(opened.get()), {"t.k"}) == TextRows{{"two"}});
  }
}

TEST_CASE(
    "A report from a file that names two users is read as both, or as the one who has logged on for them") {
  // Id 1 has no partner in offered. Whether it appears in the result shows if the server joined
  // the views in one query or the report joined two separate ones.
  const SampleDatabase server(
      BackEnd::Postgres,
      "DROP ROLE IF EXISTS seller, buyer, \"Seller\"; CREATE ROLE seller LOGIN PASSWORD 'sells';"
      "CREATE ROLE buyer LOGIN PASSWORD 'buys'; CREATE ROLE \"Seller\" LOGIN PASSWORD 'SELLS';"
      "CREATE VIEW asked AS SELECT id, current_user::varchar(20) AS who FROM generate_series(1, 2) id;"
      "CREATE VIEW offered AS SELECT * FROM asked WHERE id = 2; GRANT SELECT ON asked, offered TO PUBLIC");
  const TestFolder folder;
  const std::string path = folder / "two.rpt";
  const client::Application application = client::Application::create();
  for (const auto& [other, othersPassword] : {std::pair("buyer", "buys"), {"Seller", "SELLS"}}) {
    {
      const client::Report report = application.NewReport();
      const client::DatabaseTables tables = report.Database().Tables();
      tables.Add("asked", {}, {}, {}, "x2sodbc.dll", server.server(), {}, {}, other, othersPassword);
      tables.Add("offered", {}, {}, {}, "x2sodbc.dll", server.server(), {}, {}, "seller", "sells");
      report.Database().Links().Add(tables[1], tables[2], "{asked.id}", "{offered.id}", vrJTEqual,
                                    vrLTLookupParallel, false, -1);
      report.Save(path);
    }
    // Adding a table with a password leaves a log-on behind that outlives its report. Both must
    // end here, or the cases below would not start without any.
    for (const auto& [user, password] : {std::pair(other, othersPassword), {"seller", "sells"}})
      application.LogOffServer("x2sodbc.dll", server.server(), {}, user);
    using Users = std::vector<std::pair<const char*, const char*>>;
    // Only a single query leaves out the record without a partner.
    const std::pair<Users, TextRows> cases[] = {
        {{{kPostgresUser, kPostgresPassword}}, {{kPostgresUser, kPostgresUser}}},
        {{{other, othersPassword}, {"seller", "sells"}}, {{other, ""}, {other, "seller"}}}};
    // When one user has logged on for both, a single inner join leaves id 1 out and one row
    // remains. With two users each view is read by its own query, so id 1 stays with an empty
    // partner.
    for (const auto& [users, rows] : cases) {
      for (const auto& [user, password] : users)
        application.LogOnServer("x2sodbc.dll", server.server(), {}, user, password);
      {
        const client::Report report = application.OpenReport(path);
        // The second run has to log on and join in the same way after the records of the first
        // have been thrown away.
        for (int run = 0; run < 2; ++run) {
          CHECK(rowsOf(documentOf(report.get()), {"asked.who", "offered.who"}) == rows);
          report.DiscardSavedData();
        }
      }
      // Ends the log-ons of this case, so the next one finds only the users that it names itself.
      for (const auto& [user, password] : users)
        application.LogOffServer("x2sodbc.dll", server.server(), {}, user);
    }
  }
}

TEST_CASE("Who may read some columns of a table reports on these, and verifies it") {
  // The grant covers one column of three. A query that touched salary or the column closed would
  // be refused, and the table closed may not be read by the clerk at all.
  const SampleDatabase server(
      BackEnd::Postgres,
      "DROP ROLE IF EXISTS clerk; CREATE ROLE clerk LOGIN PASSWORD 'files';"
      "CREATE TABLE people(name text, salary text, closed text); INSERT INTO people VALUES ('Ana', '9');"
      "CREATE TABLE closed(name text);"
      "GRANT SELECT (name) ON people TO clerk");
  const TestFolder folder;
  const client::Application application = client::Application::create();
  const std::pair<const char*, const char*> clerk("clerk", "files"), owner(kPostgresUser, kPostgresPassword);
  // Makes a report with one table added as the given user. A table that this user may not read
  // fails right here in Add.
  const auto addAs = [&](const auto& user, const char* table) {
    const client::Report report = application.NewReport();
    report.setMorePrintEngineErrorMessages(false);
    report.Database().Tables().Add(table, {}, {}, {}, "x2sodbc.dll", server.server(), {}, {}, user.first,
                                   user.second);
    return report;
  };
  // The file is designed once by the clerk and once by the owner, who sees every column, but the
  // clerk is the one who opens it.
  for (const auto& designer : {clerk, owner}) {
    CAPTURE(designer.first);
    const client::Report made = addAs(designer, "people");
    made.Sections()["D"].AddFieldObject("{people.name}", 0, 0);
    // Saved with the report, so reading the rows below verifies the table once more with the
    // clerk's rights.
    made.setVerifyOnEveryPrint(true);
    made.Save(folder / "people.rpt");
    const client::Report report = application.OpenReport(folder / "people.rpt");
    report.Database().Tables()[1].SetLogOnInfo(server.server(), {}, clerk.first, clerk.second);
    CHECK(failureOf([&] { report.Database().Verify(); }) == "");
    CHECK(rowsOf(documentOf(report.get()), {"people.name"}) == TextRows{{"Ana"}});
    // The table keeps its three columns in the report, including the two that the clerk may not
    // read.
    CHECK(report.Database().Tables()[1].Fields().Count() == 3);
  }
  CHECK(failureOf([&] { addAs(clerk, "closed"); }) == "permission denied for table closed");
}

TEST_CASE("A table that names no user has the rights of the system's, also beside one of another user") {
  const SampleDatabase server(
      BackEnd::Postgres,
      "DROP ROLE IF EXISTS seller; CREATE ROLE seller LOGIN PASSWORD 'sells';"
      "CREATE VIEW asked AS SELECT 1 AS id, current_user::varchar(20) AS who;"
      "CREATE VIEW offered AS SELECT * FROM asked; GRANT SELECT ON asked, offered TO PUBLIC");
  const TestFolder folder;
  const std::string path = folder / "two.rpt";
  // The PostgreSQL client library takes user and password from these variables when a connection
  // names none. They have to be set before the first table is added.
  setenv("PGUSER", kPostgresUser, 1);
  setenv("PGPASSWORD", kPostgresPassword, 1);
  const client::Application application = client::Application::create();
  {
    const client::Report report = application.NewReport();
    const client::DatabaseTables tables = report.Database().Tables();
    tables.Add("asked", {}, {}, {}, "x2sodbc.dll", server.server());
    tables.Add("offered", {}, {}, {}, "x2sodbc.dll", server.server(), {}, {}, "seller", "sells");
    report.Database().Links().Add(tables[1], tables[2], "{asked.id}", "{offered.id}", vrJTEqual,
                                  vrLTLookupParallel, false, -1);
    report.Save(path);
  }
  const client::Report report = application.OpenReport(path);
  // The first view was read as the user from the environment, the second as seller, so the
  // nameless table did not borrow its neighbour's log-on.
  CHECK(rowsOf(documentOf(report.get()), {"asked.who", "offered.who"}) ==
        TextRows{{kPostgresUser, "seller"}});
  // The environment belongs to the whole process; left set, it would let later cases log on where
  // they expect a refusal.
  unsetenv("PGUSER");
  unsetenv("PGPASSWORD");
}

TEST_CASE("The server selects from the first run on, also where only one of two tables names its user") {
  const SampleDatabase server(BackEnd::Postgres, kShop);
  const TestFolder folder;
  const client::Application application = client::Application::create();
  // Counts which table gets a user after opening, so both positions are tried.
  for (const int32_t named : {1, 2}) {
    CAPTURE(named);
    {
      const client::Report report = application.NewReport();
      const client::DatabaseTables tables = report.Database().Tables();
      for (const char* table : {"customers", "orders"})
        tables.Add(table, {}, {}, {}, "x2sodbc.dll", server.server(), {}, {}, kPostgresUser,
                   kPostgresPassword);
      report.Database().Links().Add(tables[1], tables[2], "{customers.id}", "{orders.customer}", vrJTEqual,
                                    vrLTLookupParallel, false, -1);
      report.Sections()["D"].AddFieldObject("{customers.name}", 0, 0);
      report.setRecordSelectionFormula("{orders.amount} > 50");
      // 3 - named is the other table, 2 for 1 and 1 for 2. It goes into the file without a proper
      // user.
      tables[3 - named].SetLogOnInfo(server.server(), {}, "VRWNull", "");
      report.Save(folder / "one.rpt");
    }
    const client::Report report = application.OpenReport(folder / "one.rpt");
    report.Database().Tables()[named].SetLogOnInfo(server.server(), {}, kPostgresUser, kPostgresPassword);
    // Asked before anything has been read: the condition must already be part of the server's
    // query and not be left for the report to apply.
    CHECK(report.SQLQueryString().ends_with("WHERE \"orders\".\"amount\" > 50"));
    // Only order 12 with 99.95 is above 50, and it belongs to customer 2.
    CHECK(pagesOf(documentOf(report.get())) == "O'Brien");
  }
}

// Formulas have a table of their own.
TEST_CASE("A client logs on the tables that a dictionary shows, in whatever order it reads them") {
  const SampleDatabase here(BackEnd::Postgres, kShop), there(BackEnd::Postgres, kShop);
  // Marks the names on the second server, so the rows show where Buyers was read.
  there.execute("UPDATE customers SET name = name || '!'");
  DictionaryMaker dictionary;
  for (const char* table : {"orders", "customers"})
    dictionary.addServerTable(table, postgresLogOn(here.server()));
  dictionary.addFormula("Twice", "{orders.amount} * 2");
  // The report sees the three folders as its tables, in this order and under these names. The link
  // between orders and customers comes with the view.
  dictionary.addView("Shop",
                     {{"Buyers", {"name=customers.name"}},
                      {"Formulas", {"Twice=@Twice"}},
                      {"Sales", {"amount=orders.amount"}}},
                     {{"orders.customer", "customers.id"}});
  dictionary.write();
  const TestReport report;
  const ClientTables shop(report.document());
  must(
      DBAttachDocumentFile(report.definition().GetDatabaseDefinition().GetOpenedDatabase(), dictionary.path));
  const auto client = handleOf<client::Report>(report.document());
  // A dictionary is attached, so adding a table directly from the server is refused even with a
  // valid log-on.
  CHECK(failureOf([&] {
          client.Database().Tables().Add("orders", {}, {}, {}, "x2sodbc.dll", here.server(), {}, {},
                                         kPostgresUser, kPostgresPassword);
        }) == "Not supported.");  // A report has only the dictionary's tables.
  // Buyers goes to the second server and the others stay on the first. The folder of formulas
  // takes a log-on like the rest and must pass the test too.
  for (const client::DatabaseTable& table : client.Database().Tables()) {
    table.SetLogOnInfo((table.Name() == "Buyers" ? there : here).server(), {}, kPostgresUser,
                       kPostgresPassword);
    CHECK(table.TestConnectivity());
  }
  CHECK(client.Database().Tables()[1].LogOnServerName() == there.server());
  // Names from one server are joined with amounts from the other. The expected rows are written in
  // the order of their texts, since the left side is sorted.
  CHECK(sorted(shop.rows({"Buyers.name", "Sales.amount"})) ==
        TextRows{{"O'Brien!", "12.75"}, {"O'Brien!", "99.95"}, {"Zoë!", "0.25"}});
}

TEST_CASE("Where no user can log on, a program does so for a report over a query file") {
  // With a display a question could be shown, so the case starts itself again by its name without
  // one and stops here. The pattern has to match the name of the case.
  if (hasDisplay()) {
    CHECK_NOTHROW(runWithoutDisplay("Where no user can log on*"));
    return;
  }
  const SampleDatabase here(BackEnd::Postgres, kShop), there(BackEnd::Postgres, kShop);
  // Only customer 2 changes, the one whom both forms of the query select, so the printed name
  // tells the server.
  there.execute("UPDATE customers SET name = name || '!' WHERE id = 2");
  // An empty statement leaves the query to its columns and filters; the other is the user's own
  // SQL. Both ask for customer 2.
  for (const char* statement : {"", "SELECT name FROM customers WHERE id = 2"}) {
    CAPTURE(statement);
    QueryMaker query;
    query.addTable("customers", postgresLogOn(here.server()));
    query.columns = {{"customers.name"}};
    query.filters = {{"customers.id", uint16_t(DictCondition::Equal), {"2"}}};
    query.sqlText = statement;
    query.write();
    const std::string path = query.folder / "one.rpt";
    {
      const client::Application application = client::Application::create();
      const client::Report report = application.NewReport();
      // Has to come before the query file is added: the file needs its server, and there is nobody
      // to type in a password.
      report.Database().LogOnServer("XQSODBC.DLL", here.server(), {}, kPostgresUser, kPostgresPassword);
      report.Database().Tables().Add(query.path);
      report.Sections()["D"].AddFieldObject("{Query.name}", 0, 0);
      report.Save(path);
    }
    // A second application opens the file. It finds the name of the server there but no usable
    // log-on, as the failed connection test shows.
    const client::Application application = client::Application::create();
    const client::Report report = application.OpenReport(path);
    const client::DatabaseTable table = report.Database().Tables()[1];
    CHECK(table.LogOnServerName() == here.server());
    CHECK_FALSE(table.TestConnectivity());
    // First the server named in the query file, then another one. Both must work through the
    // log-on of the table alone.
    for (const SampleDatabase* database : {&here, &there}) {
      table.SetLogOnInfo(database->server(), {}, kPostgresUser, kPostgresPassword);
      CHECK(table.TestConnectivity());
      CHECK(failureOf([&] { report.Database().Verify(); }) == "");
      // Verifying does not have to read the records anew, so the old ones go before the pages are
      // compared.
      report.DiscardSavedData();
      CHECK(pagesOf(documentOf(report.get())) == (database == &here ? "O'Brien" : "O'Brien!"));
    }
    // Another server may be given, but the table of a query file cannot be turned into a different
    // table.
    CHECK(failureOf([&] { table.setLocation("orders"); }) == "Not supported.");
  }
}

TEST_CASE("Nobody need log on for a query file that keeps its rows") {
  QueryMaker query;
  {
    // The database lives in this block only. The report below is made after it has gone and has to
    // get by with the rows in the query file.
    const SampleDatabase shop(BackEnd::Sqlite, kShop);
    query.addTable("orders", sqliteLogOn(shop.server()));
    query.sqlText = "SELECT amount FROM orders WHERE id = 10";
    query.write();
    const auto catalog = query.open();
    auto& document = dynamic_cast<DictStoredQuery&>(*catalog->GetDocument());
    must(document.Run(true));
    bool found = true;
    // Reads one row after the other until none is found, so that the query holds its whole result
    // before it is saved.
    for (uint32_t row = 0; found; ++row) must(document.GetQuery()->ReadRecord(row, found));
    document.SetUsesSavedData(true);
    // Overwrites the query file with a version that contains the rows. It is closed at the end of
    // the block, before the report opens it.
    std::unique_ptr<QMTLVFile> file;
    must(QMOpenDiskFile(query.path, CFile::modeCreate | CFile::modeReadWrite, file));
    must(catalog->SaveToStream(*file, /*withData=*/true));
    must(file->Close());
  }
  const client::Report report = client::Application::create().NewReport();
  report.Database().Tables().Add(query.path);
  report.Sections()["D"].AddFieldObject("{Query.amount}", 0, 0);
  CHECK(report.Database().Tables()[1].TestConnectivity());
  CHECK(pagesOf(documentOf(report.get())) == "12.75");
}

TEST_CASE("A report over a query file with the user's own SQL prints without that file") {
  const SampleDatabase shop(BackEnd::Sqlite, kShop);
  QueryMaker query;
  query.addTable("orders", sqliteLogOn(shop.server()));
  query.sqlText = "SELECT sum(amount) AS total FROM orders";  // No column of the table is shown.
  query.write();
  const client::Application application = client::Application::create();
  {
    const client::Report report = application.NewReport();
    report.Database().Tables().Add(query.path);
    report.Sections()["D"].AddFieldObject("{Query.total}", 0, 0);
    report.Save(query.folder / "total.rpt");
  }
  // The order matters, since the file is not made again: the first round shows the total with it,
  // the second without.
  for (const bool isThere : {true, false}) {
    CAPTURE(isThere);
    if (!isThere) removeFile(query.path);
    // 12.75 + 0.25 + 99.95 is 112.95. The report is opened anew each time and asks the database
    // with the SQL that it saved itself.
    CHECK(pagesOf(documentOf(application.OpenReport(query.folder / "total.rpt").get())) == "112.95");
  }
}

TEST_CASE("A report over a query file that a program has led back is verified as before") {
  const SampleDatabase here(BackEnd::Sqlite, kShop), there(BackEnd::Sqlite, kShop);
  QueryMaker query, moved;
  // The two query files are alike except for the database that they name, so each can take the
  // other's place later.
  for (const auto& [maker, database] : {std::pair{&query, &here}, {&moved, &there}}) {
    maker->addTable("orders", sqliteLogOn(database->server()));
    maker->sqlText = "SELECT amount FROM orders WHERE id = 10";
    maker->write();
  }
  const client::Report report = client::Application::create().NewReport();
  report.Database().Tables().Add(query.path);
  // Leads the report away and back again. After the second turn it is at the database that its
  // query file names, and a verification has nothing to object to.
  for (const SampleDatabase* database : {&there, &here}) {
    report.Database().Tables()[1].SetLogOnInfo(database->server());
    CHECK(failureOf([&] { report.Database().Verify(); }) == "");
  }
  // The report would still read the former place.
  copyFile(moved.path, query.path);
  // The query file now names the other database, while the report was last led to the first.
  // Verifying must fail here instead of accepting the file.
  CHECK(failureOf([&] { report.Database().Verify(); }) != "");
  CHECK(DialogScript::failures().find("Database file not found") != std::string::npos);
}

TEST_CASE("A report that a program leads to another query file asks for what that one needs") {
  const SampleDatabase shop(BackEnd::Sqlite, kShop);
  // One report for both rounds: the second round leads it from the first query file to the next,
  // and its field Query.amount has to go on working.
  const client::Report report = client::Application::create().NewReport();
  for (const char* parameter : {"Buyer", "Order"}) {
    CAPTURE(parameter);
    // Compares with a std::string, since two char pointers would be compared by address.
    const bool byBuyer = parameter == std::string("Buyer");
    QueryMaker query;
    query.addTable("orders", sqliteLogOn(shop.server()));
    query.sqlText = byBuyer ? "SELECT amount FROM orders WHERE customer = {?Buyer}"
                            : "SELECT amount FROM orders WHERE id = {?Order}";
    // The default lets the first print go through without a question: buyer 1 has the amount 0.25,
    // order 10 has 12.75.
    query.parameters = {{parameter, FieldType::String, byBuyer ? "1" : "10"}};
    query.write();
    if (byBuyer) {
      report.Database().Tables().Add(query.path);
      report.Sections()["D"].AddFieldObject("{Query.amount}", 0, 0);
    } else {
      report.Database().setDictionaryLocation(query.path);
    }
    const client::ParameterFieldDefinitions asked = report.ParameterFields();
    // In the second round this also proves that the parameter of the former query has gone.
    REQUIRE(asked.Count() == 1);
    CHECK(asked[1].ParameterFieldName() == parameter);
    CHECK(pagesOf(documentOf(report.get())) == (byBuyer ? "0.25" : "12.75"));
    // The new value has to reach the server: buyer 2 has two orders, and order 11 is the one with
    // 0.25.
    asked[1].SetCurrentValue(byBuyer ? "2" : "11");
    CHECK(pagesOf(documentOf(report.get())) == (byBuyer ? "12.75 99.95" : "0.25"));
  }
}

TEST_CASE("A program may change the tables of a report of which somebody has seen the first page") {
  // Adds the orders 20 to 9000, numbered so that they do not collide with 10 to 12. That is enough
  // for the first page to be ready long before the query has ended.
  const SampleDatabase file(
      BackEnd::Sqlite, std::string(kShop) +
                           "WITH RECURSIVE n(i) AS (SELECT 20 UNION ALL SELECT i + 1 FROM n WHERE i < 9000)"
                           "INSERT INTO orders SELECT i, 1, i FROM n");
  const client::Report report = client::Application::create().NewReport();
  report.setDisplayProgressDialog(false);
  const client::DatabaseTables tables = report.Database().Tables();
  const client::TableLinks links = report.Database().Links();
  const auto add = [&](const char* table) {
    tables.Add(table, {}, {}, {}, "x2sodbc.dll", file.server());
  };
  add("orders");
  report.Sections()["D"].AddFieldObject("{orders.id}", 0, 0);
  // Each change relies on the one before: customers is added as table 2, linked, unlinked, renamed
  // and deleted. At the end orders stands alone again.
  const std::function<void()> changes[] = {
      [&] { add("customers"); },
      [&] {
        links.Add(tables[1], tables[2], "{orders.customer}", "{customers.id}", vrJTEqual, vrLTLookupParallel,
                  false, -1);
      },
      [&] { links.Delete(1); },
      [&] { tables[2].setName("Buyers"); },
      [&] { tables.Delete(2); },
  };
  const DBDatabaseDefinition& database =
      documentOf(report.get()).GetReportDefinition()->GetDatabaseDefinition();
  for (const auto& change : changes) {
    CAPTURE(&change - changes);
    // Asks for the first page only, so the query behind it stays open in the middle of its
    // records.
    client::PageSource(report.get()).GetPage({}, 1);
    // Makes sure that the change really meets an open query; without that the case would prove
    // nothing.
    REQUIRE(database.IsReading());
    CHECK(failureOf(change) == "");
    // Lets the next round begin a new query of its own.
    report.DiscardSavedData();
  }
  report.ReadRecords();
  // 8981 new orders and the 3 from the start.
  CHECK(report.PrintingStatus().NumberOfRecordSelected() == 8984);
}

// Its customers lie in another database, which is away for a while.
TEST_CASE("A verification that fails in one table leaves a report its records") {
  // Orders and customers lie in two files, so they are read by separate queries, and one can be
  // missing while the other is fine.
  const SampleDatabase here(
      BackEnd::Sqlite, std::string(kShop) +
                           "WITH RECURSIVE n(i) AS (SELECT 20 UNION ALL SELECT i + 1 FROM n WHERE i < 9000)"
                           "INSERT INTO orders SELECT i, 1, i FROM n"),
      there(BackEnd::Sqlite, kShop);
  // So that the tables can change while the report reads them.
  for (const SampleDatabase* file : {&here, &there}) file->execute("PRAGMA journal_mode = WAL");
  const client::Report report = client::Application::create().NewReport();
  report.setDisplayProgressDialog(false);
  const client::DatabaseTables tables = report.Database().Tables();
  tables.Add("orders", {}, {}, {}, "x2sodbc.dll", here.server());
  tables.Add("customers", {}, {}, {}, "x2sodbc.dll", there.server());
  report.Database().Links().Add(tables[1], tables[2], "{orders.customer}", "{customers.id}", vrJTEqual,
                                vrLTLookupParallel, false, -1);
  for (const char* field : {"{orders.id}", "{customers.name}"})
    report.Sections()["D"].AddFieldObject(field, 0, 0);
  // Takes customers away and also gives orders a new column, so the verification finds a change in
  // one table and a failure in the other. Each call needs a new column name and expects customers
  // to be in its place.
  const auto failToVerify = [&](const char* newColumn) {
    there.execute("ALTER TABLE customers RENAME TO away");
    here.execute("ALTER TABLE orders ADD " + std::string(newColumn));
    CHECK(failureOf([&] { report.Database().Verify(); }) == "The table \"customers\" does not exist.");
    DialogScript::failures();  // Message boxes tell it too.
  };
  const auto countRecords = [&] {
    // Checks that reading succeeds before it counts; the expected number is the 3 first orders and
    // 8981 more.
    CHECK(failureOf([&] { report.ReadRecords(); }) == "");
    return report.PrintingStatus().NumberOfRecordSelected();
  };
  // Leaves the query unfinished, so the first failure strikes while the report has only part of
  // its records.
  client::PageSource(report.get()).GetPage({}, 1);
  failToVerify("day date");
  // The missing records have to be fetched by a new query, which needs the table back in its
  // place.
  there.execute("ALTER TABLE away RENAME TO customers");
  CHECK(countRecords() == 8984);  // The first page had come from a query that has ended.
  failToVerify("note varchar(9)");
  // This time customers is still away. The number can only come from the records that were read
  // completely before.
  CHECK(countRecords() == 8984);
}

TEST_CASE("A program says what has become of the columns that a report shows") {
  // Maps names the new column, DropsIt leaves the field without one, and KnowsNothing hands the
  // question back to the report's own dialog.
  enum class Answer { Maps, DropsIt, KnowsNothing };
  for (const bool inSubreport : {false, true})
    for (const Answer answer : {Answer::Maps, Answer::DropsIt, Answer::KnowsNothing}) {
      CAPTURE(inSubreport);
      CAPTURE(int(answer));
      const UsedAmounts amounts(inSubreport);
      const auto& [file, report, owner, shop, amount, use] = amounts;
      // The field in use loses its column. The new name holds the same values, which is what a
      // correct mapping has to bring back.
      file.execute("ALTER TABLE orders RENAME amount TO total");

      const auto client = handleOf<client::Report>(report.document());
      // Sends the question to the handler below instead of asking the user at once.
      client.setFieldMappingType(vrEventFieldMapping);
      std::string asked, refused;
      // Held until the verification is over, as the handler has to be connected while it runs. The
      // locals that it captures by reference are declared before it.
      const client::Listening listening = client.onFieldMapping(
          [&](const client::Value& fields, const client::Value& columns, bool& useDefault) {
            for (const client::Object& object : fields.objects()) {
              const auto field = object.as<client::FieldMappingData>();
              // Collects each field that is asked about. The later comparison also proves that the
              // question comes just once and only for the lost column.
              asked += field.TableName() + "." + field.FieldName() + " ";
              // Looks for total among the new columns and passes its index to the old field. With
              // the other answers nothing is set.
              for (const client::Object& other : columns.objects())
                if (const auto column = other.as<client::FieldMappingData>();
                    column.FieldName() == "total" && answer == Answer::Maps)
                  field.setMappingToFieldIndex(column.MappingToFieldIndex());
            }
            // True lets the report go on with its default way of asking, for which a dialog must
            // have been prepared.
            useDefault = answer == Answer::KnowsNothing;
            // Tries to delete the table from within the handler. The verification is still working
            // with it, so this has to be refused.
            refused = failureOf([&] { client.Database().Tables().Delete(1); });
          });
      // Queued before Verify, which does not return until the dialog is closed. With the other
      // answers no dialog may appear, as the empty list of failures shows.
      if (answer == Answer::KnowsNothing) DialogScript(mapFieldsDialog::kTemplate).press(IDOK).queue();
      CHECK(failureOf([&] { client.Database().Verify(); }) == "");
      CHECK(DialogScript::failures() == "");
      CHECK(asked == "orders.amount ");
      CHECK(refused == "E_ACCESSDENIED");
      // Only after a mapping does the report still need the column, now under its new name and
      // with the old amounts.
      if (answer == Answer::Maps)
        CHECK(shop.rows({"orders.total"}) == TextRows{{"12.75"}, {"0.25"}, {"99.95"}});
    }
}

TEST_CASE("A report that verifies its tables begins with that when it has been opened") {
  const UsedAmounts amounts(false);
  const TestFolder folder;
  const auto made = handleOf<client::Report>(amounts.report.document());
  // Shows the column, so that its loss concerns the report when it is verified.
  made.Sections()["D"].AddFieldObject("{orders.amount}", 0, 0);
  made.setVerifyOnEveryPrint(true);
  made.Save(folder / "amounts.rpt");
  amounts.file.execute("ALTER TABLE orders RENAME amount TO total");

  const client::Report opened = client::Application::create().OpenReport(folder / "amounts.rpt");
  opened.setFieldMappingType(vrEventFieldMapping);
  const client::Listening listening =
      opened.onFieldMapping([](const client::Value& fields, const client::Value& columns, bool&) {
        // amount was the last column of orders, and renaming leaves it in its place, so the last
        // of the new columns is total.
        const auto now = columns.objects().back().as<client::FieldMappingData>();
        for (const client::Object& field : fields.objects())
          field.as<client::FieldMappingData>().setMappingToFieldIndex(now.MappingToFieldIndex());
      });
  // Nobody has called Verify: the stored setting makes the first reading begin with it, and the
  // handler supplies the new column on the way.
  CHECK(failureOf([&] { opened.ReadRecords(); }) == "");
  CHECK(opened.PrintingStatus().NumberOfRecordSelected() == 3);
}

TEST_CASE("Verifying the tables gives an SQL expression that only the server understands its new type") {
  const SampleDatabase file(BackEnd::Sqlite, kShop);
  const TestReport report;
  const ClientTables shop(report.document());
  REQUIRE(shop.add("orders", file) == S_OK);
  const auto client = handleOf<client::Report>(report.document());
  // Order 10 does not fulfil id > 10 and gives no value, which shows as an empty text; 11 and 12
  // give their amounts.
  client.SQLExpressionFields().Add("Paid", "CASE WHEN id > 10 THEN amount END");
  client.Sections()["D"].AddFieldObject("{%Paid}", 0, 0);
  CHECK(shop.rows({"%Paid"}) == TextRows{{""}, {"0.25"}, {"99.95"}});

  // Replaces the number by a text column of the same name. The rows that exist take the default,
  // so the expression gives much wherever it gave an amount.
  file.execute("ALTER TABLE orders DROP amount; ALTER TABLE orders ADD amount varchar(9) DEFAULT 'much'");
  CHECK(failureOf([&] { client.Database().Verify(); }) == "");
  CHECK(shop.rows({"%Paid"}) == TextRows{{""}, {"much"}, {"much"}});
}

TEST_CASE("An SQL expression that only the server understands can stand on a command") {
  // Ends in a line comment, which would swallow whatever the report appended on the same line when
  // it puts the command into a larger query.
  constexpr char kOrders[] = "SELECT id, customer, amount FROM orders -- all";
  // A shaped command: its rows come grouped by customer, and its columns are addressed with the
  // prefix o-, as in o-amount.
  constexpr char kGroups[] = "SHAPE {SELECT id, customer, amount FROM orders} AS o COMPUTE o BY customer";
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase server(backEnd, kShop);
    const std::string logOn =
        "Data Source=" + server.server() + ";User ID=" + kPostgresUser + ";Password=" + kPostgresPassword;
    // The second case lists order 11 first, because customer 1 comes before customer 2 in the
    // groups. The first keeps the order of the table.
    const struct {
      const char *command, *expression;
      TextRows rows;
    } cases[] = {
        {kOrders, "CASE WHEN \"t\".id > 10 THEN \"t\".amount END", {{""}, {"0.25"}, {"99.95"}}},
        {kGroups, "CASE WHEN \"t\".\"o-id\" > 10 THEN \"t\".\"o-amount\" END", {{"0.25"}, {""}, {"99.95"}}}};
    for (const auto& [command, expression, rows] : cases) {
      CAPTURE(command);
      const client::Report report = client::Application::create().NewReport();
      report.Database().AddADOCommand(logOn, command);
      // The expressions refer to the command by this name, so it must be set before they are
      // added.
      report.Database().Tables()[1].setName("t");
      // The added command has two names. Three rows are still expected, so the expression is read
      // from its own command and not multiplied by this one.
      report.Database().AddADOCommand(logOn, "SELECT name FROM customers");
      report.SQLExpressionFields().Add("Paid", expression);
      CHECK(rowsOf(documentOf(report.get()), {"%Paid"}) == rows);
    }
  }
}

// The report stays whole, and prints again as soon as its column is back.
TEST_CASE("Where nobody can be asked, a client hears which column its report has lost") {
  if (hasDisplay()) {
    // The pattern matches every case whose name begins this way, so the two below with the same
    // beginning run in there as well.
    CHECK_NOTHROW(runWithoutDisplay("Where nobody can be asked*"));
    return;
  }
  const std::string lost = "The field orders.amount does not exist in the database of this report.";
  for (const bool inSubreport : {false, true}) {
    CAPTURE(inSubreport);
    const UsedAmounts amounts(inSubreport);
    const auto& [file, report, owner, shop, amount, use] = amounts;
    // Stays with the main report even when orders belongs to the subreport, so verifying the main
    // one must reach the tables of the other.
    const NamedClient main(report.definition().GetDatabaseDefinition());
    CHECK(main.call("Verify") == S_OK);
    PrintExportJob* job = nullptr;
    must(owner.GetPrintExportJob(job));
    CHECK(shop.rows({"orders.amount"}) == TextRows{{"12.75"}, {"0.25"}, {"99.95"}});
    // The amounts were read before the column went. Without them the next run has to turn to the
    // database.
    job->DiscardSavedData();

    file.execute("ALTER TABLE orders RENAME amount TO total");
    CHECK(failed(main.call("Verify")));
    CHECK(takeErrorInfo().description == lost);
    // The failed verification must not have replaced or removed the field: the reference still
    // leads to the same object.
    CHECK(use->get() == amount);
    if (!inSubreport) {
      // Now each run verifies by itself. The second has to fail like the first and not pass
      // because the question was asked before.
      owner.GetReportDefinition()->GetDatabaseDefinition().SetVerifyOnEveryPrint(true);
      for (int print = 0; print < 2; ++print) {
        CHECK(failed(job->ReadRecords(IReport::iid)));
        CHECK(takeErrorInfo().description == lost);
      }
    }

    // The added column keeps the database different from what the report knows, so the
    // verification has a real change to take over and not just the old state to confirm.
    file.execute("ALTER TABLE orders RENAME total TO amount; ALTER TABLE orders ADD day date");
    CHECK(main.call("Verify") == S_OK);
    CHECK(shop.rows({"orders.amount"}) == TextRows{{"12.75"}, {"0.25"}, {"99.95"}});
  }
}

// The records of the last run still have the column.
TEST_CASE("Where nobody can be asked, a report that has lost a column which it no longer shows prints") {
  // With a display the case ends here; it is run by the case above, which starts those with this
  // beginning of the name without one. Under a name that begins otherwise it would no longer be
  // part of that run.
  if (hasDisplay()) return;
  for (const bool asGroup : {false, true}) {
    CAPTURE(asGroup);
    const SampleDatabase file(BackEnd::Sqlite, kShop);
    const TestReport report;
    REQUIRE(ClientTables(report.document()).add("orders", file) == S_OK);
    const auto client = handleOf<client::Report>(report.document());
    const client::Section details = client.Sections()["D"];
    details.AddFieldObject("{orders.id}", 0, 0);
    if (asGroup)
      client.AddGroup(0, client.Database().Tables()[1].Fields().GetItemByName("amount"), vrGCAnyValue,
                      vrAscendingOrder);
    else
      details.AddFieldObject("{orders.amount}", 3000, 0).setName("Amount");
    // Reads while the column is still in use, so the records at hand contain it.
    client.ReadRecords();
    // Takes away the only use of amount. What remains are the old records, and they must not make
    // the verification miss the column.
    if (asGroup)
      client.DeleteGroup(1);
    else
      details.DeleteObject("Amount");

    file.execute("ALTER TABLE orders DROP amount");
    CHECK(failureOf([&] { client.Database().Verify(); }) == "");
    CHECK(failureOf([&] { client.ReadRecords(); }) == "");
    // The three orders are read without amount, which no longer exists in the table.
    CHECK(client.PrintingStatus().NumberOfRecordSelected() == 3);
  }
}

TEST_CASE("Where nobody can be asked, a report prints without the values that a parameter offered") {
  // Runs only without a display, started through the common beginning of its name.
  if (hasDisplay()) return;
  const SampleDatabase file(BackEnd::Sqlite, kShop);
  TestReport report;
  const ClientTables shop(report.document());
  for (const char* table : {"orders", "customers"}) REQUIRE(shop.add(table, file) == S_OK);
  // The parameter takes the values that it offers from customers.name; no object of the report
  // shows that column.
  const RDPromptingVarFieldDefinition& who =
      report.addParameter("Who", FieldType::String, {.linkedFieldName = "customers.name"});
  must(report.fields().SyncDatabaseParameters(true));
  const TextRows amounts = shop.rows({"orders.amount"});
  PrintExportJob* job = nullptr;
  must(report.document().GetPrintExportJob(job));
  // Otherwise the comparison at the end would be met by the records from before the change.
  job->DiscardSavedData();

  file.execute("ALTER TABLE customers RENAME name TO title");
  // An explicit verification has to report the loss, although it concerns only a list of values.
  CHECK(failed(shop.database.call("Verify")));
  CHECK(takeErrorInfo().description ==
        "The field customers.name does not exist in the database of this report.");
  // The parameter keeps the name of its column, so the failed verification has not cut the
  // connection.
  CHECK(who.settings().linkedFieldName == "customers.name");
  report.definition().GetDatabaseDefinition().SetVerifyOnEveryPrint(true);
  // Verification now precedes the run, and the lost list must not stop it: the amounts come from
  // orders, which is unchanged.
  CHECK(shop.rows({"orders.amount"}) == amounts);
}

TEST_CASE("A report prints without the table of a subreport that nobody opens") {
  // The subreport has its own database, so its table can vanish without touching the orders of the
  // main report.
  const SampleDatabase file(BackEnd::Sqlite, kShop),
      other(BackEnd::Sqlite, "CREATE TABLE notes(remark text)");
  const TestReport report;
  RDReportDocument& subreport = *addSubreport(report.document()).GetDocument();
  const ClientTables shop(report.document()), notes(subreport);
  REQUIRE(shop.add("orders", file) == S_OK);
  REQUIRE(notes.add("notes", other) == S_OK);
  const TextRows amounts = shop.rows({"orders.amount"});
  PrintExportJob* job = nullptr;
  must(report.document().GetPrintExportJob(job));
  job->DiscardSavedData();
  other.execute("DROP TABLE notes");
  report.definition().GetDatabaseDefinition().SetVerifyOnEveryPrint(true);
  // The loss is still told in a message box that mentions the table, and the answer must be ready
  // before the run verifies.
  DialogScript::answer("notes", IDOK);
  CHECK(shop.rows({"orders.amount"}) == amounts);
  // Shows that no other message came up than the one that was prepared.
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A client logs on by itself") {
  const SampleDatabase server(BackEnd::Postgres, kShop);
  const TestReport report;
  const NamedClient database(report.definition().GetDatabaseDefinition());
  const Variant none = Variant::missing();
  // Unlike SetLogOnInfo on a table, this connects at once, so a wrong password is refused here.
  CHECK(failed(database.call("LogOnServer", {"x2sodbc.dll", server.server(), none, kPostgresUser, "guess"})));
  CHECK(takeErrorInfo().description.find("password authentication failed") != std::string::npos);
  // The database is given as a number. That is reported as a wrong type, not as the refused
  // password that stands beside it.
  CHECK(database.call("LogOnServer", {"x2sodbc.dll", server.server(), 5, kPostgresUser, "guess"}) ==
        DISP_E_TYPEMISMATCH);
  CHECK(database.call("LogOnServer", {"", server.server()}) == E_INVALIDARG);
  CHECK(database.call("LogOnServer",
                      {"x2sodbc.dll", server.server(), none, kPostgresUser, kPostgresPassword}) == S_OK);
  CHECK(database.call("LogOffServer", {"x2sodbc.dll", server.server(), none, kPostgresUser}) == S_OK);
  // The log-on ended with the call before, so there is nothing left to end.
  CHECK(failed(database.call("LogOffServer", {"x2sodbc.dll", server.server(), none, kPostgresUser})));

  // The log-on of a table in a file may have ended with its report.
  const SampleDatabase file(BackEnd::Sqlite, kShop);
  // For a database in a file no open log-on is needed, but the file must be known: the name with
  // an added x is refused.
  CHECK(database.call("LogOffServer", {"x2sodbc.dll", file.server()}) == S_OK);
  CHECK(failed(database.call("LogOffServer", {"x2sodbc.dll", file.server() + "x"})));
  // An open log-on on a file does belong to a user, so the attempt with another name fails and
  // only the right one ends it.
  REQUIRE(database.call("LogOnServer", {"x2sodbc.dll", file.server(), none, "ann"}) == S_OK);
  CHECK(failed(database.call("LogOffServer", {"x2sodbc.dll", file.server(), none, "bob"})));
  CHECK(database.call("LogOffServer", {"x2sodbc.dll", file.server(), none, "ann"}) == S_OK);
  REQUIRE(ClientTables(report.document()).add("orders", file) == S_OK);  // Its log-on ends by itself.
  // The temporary client has gone, but the table stays in the report. Logging off succeeds whether
  // or not the file's log-on is still open.
  CHECK(database.call("LogOffServer", {"x2sodbc.dll", file.server(), none, "ann"}) == S_OK);
}

TEST_CASE("A log-on ends with the last report that uses it, unless a program relies on it") {
  const SampleDatabase file(BackEnd::Sqlite, kShop), server(BackEnd::Postgres, kShop);
  const TestFolder folder;
  const client::Application application = client::Application::create();
  const auto add = [](const client::Report& report, const SampleDatabase& from, const char* user = "",
                      const char* password = "") {
    report.Database().Tables().Add("orders", {}, {}, {}, kSqlDriver, from.server(), {}, {}, user, password);
  };
  const auto logOff = [&] {
    application.LogOffServer(kSqlDriver, server.server(), {}, kPostgresUser);
  };
  {
    const client::Report report = application.NewReport();
    add(report, server, kPostgresUser, kPostgresPassword);
    report.Save(folder / "orders.rpt");
  }
  // The table was added with a password, which leaves its log-on open after the report has closed.
  // It would spoil the counts below.
  logOff();
  // Gives the opened table its log-on through SetLogOnInfo. Unlike adding a table with a password,
  // this leaves nothing behind when the report closes.
  const auto openAs = [&](const char* user, const char* password) {
    const client::Report report = application.OpenReport(folder / "orders.rpt");
    report.Database().Tables()[1].SetLogOnInfo(server.server(), {}, user, password);
    return report;
  };
  // stays tells whether the session is expected to survive its report. That is so only for a table
  // added with a password and for a log-on that the program made itself.
  const struct {
    const char* name;
    std::function<client::Report()> open;
    bool stays;
  } cases[] = {
      {"a table of a file",
       [&] {
         const client::Report report = application.NewReport();
         add(report, file);
         return report;
       },
       false},
      {"a table of a file, with a password",
       [&] {
         const client::Report report = application.NewReport();
         add(report, file, "ann", "secret");
         return report;
       },
       false},
      {"a command on a file",
       [&] {
         const client::Report report = application.NewReport();
         report.Database().AddADOCommand("Driver=SQLite;Database=" + file.server(), "SELECT * FROM orders");
         return report;
       },
       false},
      {"a report that is logged on", [&] { return openAs(kPostgresUser, kPostgresPassword); }, false},
      {"a table that shares its log-on",
       [&] {
         const client::Report report = openAs(kPostgresUser, kPostgresPassword);
         // The log-on must be in use before the second table comes, because that one brings no
         // password and relies on what is open.
         CHECK(report.Database().Tables()[1].TestConnectivity());
         report.ReadRecords();
         add(report, server, kPostgresUser);
         return report;
       },
       false},
      {"a table with a password",
       [&] {
         const client::Report report = application.NewReport();
         add(report, server, kPostgresUser, kPostgresPassword);
         return report;
       },
       true},
      {"a program's own log-on",
       [&] {
         // Made before the report, whose table names only the user. The report borrows this log-on
         // and so must not end it.
         application.LogOnServer(kSqlDriver, server.server(), {}, kPostgresUser, kPostgresPassword);
         const client::Report report = application.NewReport();
         add(report, server, kPostgresUser);
         return report;
       },
       true},
  };
  for (const auto& [name, open, stays] : cases) {
    INFO(std::string(name));
    // Taken anew for each case, so sessions that exist for other reasons do not matter.
    const size_t before = DBRegistry().ListSessions().size();
    {
      const client::Report report = open();
      const client::DatabaseTable table = report.Database().Tables()[1];
      report.Sections()["D"].AddFieldObject("{" + table.Name() + ".amount}", 0, 0);
      // Opens the first page, so the report has really connected when its session is counted.
      client::PageSource(report.get()).GetPage({}, 1);
      CHECK(DBRegistry().ListSessions().size() == before + 1);
    }
    // stays counts as 1 or 0 here: one session more if it is to survive, otherwise the number from
    // before the report.
    CHECK(DBRegistry().ListSessions().size() == before + stays);
    // Removes the survivor; otherwise the next case could log on with its help.
    if (stays) logOff();
  }
}

TEST_CASE("A subreport that is imported again goes on with the log-on that only it has used") {
  // PostgreSQL refuses to drop a role that still holds privileges. The right goes to PUBLIC
  // instead, so this text can run for both databases.
  constexpr char kAsked[] =
      "DROP ROLE IF EXISTS seller, buyer; CREATE ROLE seller LOGIN PASSWORD 'sells';"
      "CREATE ROLE buyer LOGIN PASSWORD 'buys';"
      "CREATE VIEW asked AS SELECT 1 AS id, current_user::varchar(20) AS who; GRANT SELECT ON asked TO "
      "PUBLIC";
  const SampleDatabase server(BackEnd::Postgres, kAsked), elsewhere(BackEnd::Postgres, kAsked);
  const TestFolder folder;
  const std::string path = folder / "asked.rpt";
  const client::Application application = client::Application::create();
  const auto add = [&](const client::Report& report) {
    report.Database().Tables().Add("asked", {}, {}, {}, kSqlDriver, server.server(), {}, {}, "seller",
                                   "sells");
    report.Sections()["D"].AddFieldObject("{asked.who}", 0, 0);
  };
  const auto logOff = [&] {
    application.LogOffServer(kSqlDriver, server.server(), {}, "seller");
  };
  {
    const client::Report report = application.NewReport();
    add(report);
    report.Save(path);
  }
  // Ends the log-on that adding the table left behind, so the cases start with a file that names a
  // user but has no open session.
  logOff();

  // isRead says whether the report is printed before the second import, besideSeller whether the
  // main report has the same table as seller. after holds the words expected once the subreport
  // has been imported again.
  const struct {
    const char *user, *password;
    bool isRead, besideSeller;
    std::string after;
  } cases[] = {
      {"seller", "sells", true, false, "seller / "},
      {"buyer", "buys", true, false, "buyer / "},
      {"seller", "sells", false, false, "seller / "},
      {"buyer", "buys", false, false, "buyer / "},
      // The file names the seller, who has logged on.
      {"buyer", "buys", true, true, "seller seller / "},
      {"buyer", "buys", false, true, "seller seller / "},
  };
  for (const auto& [user, password, isRead, besideSeller, after] : cases) {
    INFO(std::string(user) << isRead << besideSeller);
    {
      const client::Report report = application.NewReport();
      if (besideSeller) add(report);
      const client::SubreportObject object = report.Sections()["RF"].ImportSubreport(path, 0, 0);
      documentOf(object.OpenSubreport().get()).importInfo.path = path;  // as the designer does
      object.OpenSubreport().Database().Tables()[1].SetLogOnInfo(server.server(), {}, user, password);
      const auto words = [&] {
        client::PageSource pages(report.get());
        // Asks the server again, so the words always show the present user and not stored records.
        pages.Refresh();
        return wordsOnPages(pages);
      };
      if (isRead) CHECK(words() == (besideSeller ? "seller " : "") + std::string(user) + " / ");
      // Brings back the table as the file has it, under the name seller. The log-on given since
      // then must be kept, except where seller has logged on beside it.
      CHECK(object.ReimportSubreport());
      CHECK(words() == after);
      // With the server away the words cannot be had, which proves that they are read from it.
      // Afterwards the report must connect again without a new password.
      server.postgres().setAway(true);
      CHECK_THROWS(words());
      server.postgres().setAway(false);
      CHECK(words() == after);

      if (!besideSeller) {  // What was given for one server is not sent to another.
        // The subreport now belongs to another server. The next import leads it back to the one in
        // the file, for which the password given here must not be used.
        object.OpenSubreport().Database().Tables()[1].SetLogOnInfo(elsewhere.server(), {}, "buyer", "buys");
        CHECK(words() == "buyer / ");
        CHECK(object.ReimportSubreport());
        CHECK(failureOf(words) == "The server asks for a password.");
      }
    }
    // The main report added its table with a password, so its log-on would last into the next
    // case.
    if (besideSeller) logOff();
  }
}

TEST_CASE("A table that was added without a password is read again when its server was away") {
  const SampleDatabase server(BackEnd::Postgres, kShop);
  const TestFolder folder;
  const client::Application application = client::Application::create();
  // Without a password the table can only share a log-on that is already open for this user.
  const auto add = [&](const client::Report& report, const std::string& table, const char* password = "") {
    report.Database().Tables().Add(table, {}, {}, {}, kSqlDriver, server.server(), {}, {}, kPostgresUser,
                                   password);
    report.Sections()["D"].AddFieldObject("{" + table + ".id}", 0, 0);
  };
  // Drops the records first, so each call has to reach the server. An empty text means that
  // reading succeeded.
  const auto read = [](const client::Report& report) {
    report.DiscardSavedData();
    return failureOf([&] { report.ReadRecords(); });
  };
  {
    const client::Report report = application.NewReport();
    add(report, "orders", kPostgresPassword);
    report.Save(folder / "orders.rpt");
  }
  application.LogOffServer(kSqlDriver, server.server(), {}, kPostgresUser);

  // Tells what happens to the report that brought the password: it is the tested report itself, it
  // stays open, it closes before the server goes away, or it logs on again and then closes.
  enum class First { IsTheSame, StaysOpen, Closes, LogsOnAnewAndCloses };
  for (const First first : {First::IsTheSame, First::StaysOpen, First::Closes, First::LogsOnAnewAndCloses}) {
    CAPTURE(int(first));
    const size_t before = DBRegistry().ListSessions().size();
    {
      // Not const, because some rounds put a fresh report in its place and so close this one.
      client::Report withPassword = application.OpenReport(folder / "orders.rpt");
      withPassword.Database().Tables()[1].SetLogOnInfo(server.server(), {}, kPostgresUser, kPostgresPassword);
      CHECK(read(withPassword) == "");
      // With IsTheSame both variables stand for one report, to which customers is then added and
      // linked; otherwise the new table goes into a report of its own.
      const client::Report report = first == First::IsTheSame ? withPassword : application.NewReport();
      const client::DatabaseTables tables = report.Database().Tables();
      add(report, first == First::IsTheSame ? "customers" : "orders");
      if (first == First::IsTheSame)
        report.Database().Links().Add(tables[1], tables[2], "{orders.customer}", "{customers.id}", vrJTEqual,
                                      vrLTLookupParallel, false, -1);
      // The one that brought the password is gone before the failure, so the other report has to
      // keep what it needs by itself.
      if (first == First::Closes) withPassword = application.NewReport();
      server.postgres().setAway(true);
      // The server itself is unreachable here. This must not be taken for a wrong password, or the
      // report would forget a log-on that is still good.
      CHECK(read(report).find("not currently accepting connections") != std::string::npos);
      server.postgres().setAway(false);
      // The first report takes up the connection again and then closes. Its end must not take away
      // what the second needs to do the same.
      if (first == First::LogsOnAnewAndCloses) {
        CHECK(read(withPassword) == "");
        withPassword = application.NewReport();
      }
      CHECK(read(report) == "");
      CHECK(report.PrintingStatus().NumberOfRecordSelected() == 3);

      // Lets the report close right after a failed reading, when no connection is open. Even then
      // nothing may remain in the list of sessions.
      server.postgres().setAway(true);
      CHECK(read(report) != "");
      server.postgres().setAway(false);
    }
    // Counts after both reports have gone, and compares with the number from before this round.
    CHECK(DBRegistry().ListSessions().size() == before);
    // Nobody else gets what was set aside.
    CHECK(failureOf([&] { add(application.NewReport(), "orders"); }) == "The server asks for a password.");
  }
}

TEST_CASE("A report lets go of its tables when its server fails in a subreport") {
  // The view divides by id - 3, so it fails for part 3 only. By then the query over the 20000
  // parts is still under way.
  const SampleDatabase server(BackEnd::Postgres,
                              "CREATE TABLE parts AS SELECT id FROM generate_series(1, 20000) id;"
                              "CREATE VIEW shares AS SELECT id, 1 / (id - 3) share FROM parts");
  const TestFolder folder;
  const client::Report report = client::Application::create().NewReport();
  const auto addField = [&](const client::Report& to, const std::string& table, const std::string& field) {
    to.Database().Tables().Add(table, {}, {}, {}, "XQSODBC.DLL", server.server(), {}, {}, kPostgresUser,
                               kPostgresPassword);
    to.Sections()["D"].AddFieldObject("{" + table + "." + field + "}", 0, 0);
  };
  addField(report, "parts", "id");
  const client::SubreportObject shares = report.Sections()["D"].AddSubreportObject("Shares", 2000, 0);
  addField(shares.OpenSubreport(), "shares", "share");
  // Each part prints the subreport with its own id, so the error comes from the third subreport
  // and not from the main query.
  shares.Links().Add("{parts.id}", "{shares.id}");
  report.SelectPrinter("PDF", "PDF", folder / "parts.pdf");
  // The server's reason has to pass from the subreport through the main report to the caller.
  CHECK_THROWS_WITH(report.PrintOut(false), doctest::Contains("division by zero"));
  CHECK(DialogScript::failures().find("division by zero") != std::string::npos);  // The user is told.
  // ALTER TABLE needs the table for itself and would wait as long as the report held a query open
  // on it. The timeout turns such waiting into a failure after five seconds.
  CHECK_NOTHROW(server.execute("SET lock_timeout = '5s'; ALTER TABLE parts ADD COLUMN size integer"));
}
