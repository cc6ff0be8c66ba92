// What a design host shows of a report's servers, queries and stored procedures.
#include "client/Application.h"
#include "client/DDatabaseFieldDefinition.h"
#include "client/DReport.h"
#include "client/Database.h"
#include "client/DatabaseFieldDefinitions.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/PrintingStatus.h"
#include "client/Report.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/TableLinks.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/log_on.h"
#include "database/access/tables/choose_tables.h"
#include "designer/host/database/hosted_shop.h"
#include "dialogs/data-explorer.h"
#include "dialogs/database-location.h"
#include "dialogs/list-choice.h"
#include "dialogs/parameters.h"
#include "dialogs/sql-log-on.h"
#include "dialogs/sql-servers.h"
#include "dialogs/visual-linking.h"
#include "framework/options/options_store.h"
#include "platform/window/controls.h"
#include "support/dialog_look.h"
#include "support/hosted_report.h"
#include "support/linked_tables.h"
#include "support/report_over_table.h"
#include "support/sample_database.h"
#include "support/xbase_tables.h"

namespace vr {
namespace {

// The data explorer lists the server's procedures from now on.
void offerProcedures(const SampleDatabase& server) {
  // The option is global, so it stays on for what follows. The log-on below opens the session
  // under which the data explorer then finds the server; it may not prompt, as no script is queued
  // for a log-on dialog.
  GetDatabaseOptions().IncludeStoredProcedure = true;
  DBServerLogOn logOn = postgresLogOn(server.server());
  DBSessionAnswer answer;
  must(DBRegistryLogOnSession(kSqlDriver, logOn, {.mayPrompt = false}, answer));
}

// The user will add the procedure in the data explorer.
void queueAdding(const std::string& procedure, const SampleDatabase& server) {
  // Queues the explorer's script and nothing more. Dialogs that adding the procedure brings up,
  // such as the one for its values, must be queued after this call, and all of them before the
  // command runs.
  DialogScript(dataExplorer::kTemplate)
      .expand(dataExplorer::kTree, "Current Connections")
      .expand(dataExplorer::kTree, server.server())
      .select(dataExplorer::kTree, "public." + procedure)
      .press(dataExplorer::kAdd)
      .press(dataExplorer::kClose)
      .queue();
}

}  // namespace

TEST_CASE("The user may change the query of a report") {
  using enum showQueryDialog::Id;
  HostedShop shop(HostedShop::OrdersAndCustomers);
  CHECK(shop.design.canShowSQLQuery());
  // A report without tables has no query to show.
  CHECK_FALSE(handleOf<client::DReport>(*emptyReport()).canShowSQLQuery());
  shop.report.Sections()["D"].AddFieldObject("{Customers.name}", 0, 0);
  // The number of lines before any edit, against which the later prints are measured.
  const size_t all = shop.print(*shop.document).size();

  // Appends to the query shown, leaves the dialog by the given button and returns the error text,
  // or "" when the command succeeds. It expects a single dialog, so it does not fit a query that
  // the server refuses; that takes the scripts further below.
  const auto edit = [&](const char* addition, int button) {
    DialogScript(kTemplate)
        .step("edit",
              [&](CDialog& dialog) {
                CWnd& query = *dialog.GetDlgItem(kText);
                query.SetWindowText(query.GetWindowText() + addition);
                return true;
              })
        .press(uint16_t(button))
        .queue();
    const std::string failure = failureOf([&] { shop.design.showSQLQuery(shop.parent); });
    CHECK(DialogScript::failures() == "");
    return failure;
  };
  const char* const kSome = " WHERE Customers.id = 1";
  CHECK(edit(kSome, IDCANCEL) == "");
  CHECK(shop.print(*shop.document).size() == all);

  // What the server refuses is there again, to be given up or mended.
  const std::string faulty = " WHERE Customers.id = = 1";
  for (const int button : {IDCANCEL, IDOK}) {
    // Builds a step that replaces one text by another. An empty first text means appending, which
    // needs its own branch because searching for "" would find position 0. The step gives false
    // when the text is missing, so a dialog that did not keep the faulty query is noticed. The
    // inner function copies both texts, as it runs after this one has returned.
    const auto change = [](std::string from, std::string to) {
      return [=](CDialog& dialog) {
        CWnd& query = *dialog.GetDlgItem(kText);
        std::string text = query.GetWindowText();
        const size_t at = from.empty() ? text.size() : text.find(from);
        if (at == std::string::npos) return false;
        query.SetWindowText(text.replace(at, from.size(), to));
        return true;
      };
    };
    // The dialog opens twice: once to take the mistake, and again after the server's message. The
    // mending step looks for the faulty condition, which proves that the second dialog shows what
    // the user typed and not the former query.
    DialogScript(kTemplate).step("mistype", change("", faulty)).press(IDOK).queue();
    DialogScript::answer("syntax error", IDOK);
    DialogScript(kTemplate).step("mend", change(faulty, kSome)).press(uint16_t(button)).queue();
    shop.design.showSQLQuery(shop.parent);
    CHECK(DialogScript::failures() == "");
    // Giving up after the message must leave the former query in force, with all the records. The
    // round with OK is measured after the loop.
    if (button == IDCANCEL) CHECK(shop.print(*shop.document).size() == all);
  }
  const size_t some = shop.print(*shop.document).size();
  CHECK(some < all);

  // No server is asked for this selection, and so the user cannot have replaced it.
  const std::string selection = "Length (Trim ({Customers.name})) > 99";
  // No customer of the shop need match this. It has to be a condition that leaves the query's text
  // as the place where the user may still add something.
  shop.report.setRecordSelectionFormula(selection);
  CHECK(edit(" OR Customers.id = 2", IDOK) == "");
  CHECK(shop.report.RecordSelectionFormula() == selection);
  // More alternatives in the query can only let more records through. Fewer lines than before show
  // that the selection is still applied to what the server sends.
  CHECK(shop.print(*shop.document).size() < some);
}

TEST_CASE("The user may limit the records of a report whose server formed its groups, but not the groups") {
  using enum showQueryDialog::Id;
  // The sums by shop are 10 + 20 = 30 for shop 1, 30 for shop 2 and 40 for shop 3, hence "30 30
  // 40" below.
  const SampleDatabase file(BackEnd::Sqlite,
                            "CREATE TABLE sales(shop integer, amount integer);"
                            "INSERT INTO sales VALUES (1, 10), (1, 20), (2, 30), (3, 40)");
  const client::Report report = client::Application::create().NewReport();
  report.Database().Tables().Add("sales", {}, {}, {}, "XQSODBC.DLL", file.server());
  const client::DatabaseFieldDefinitions fields = report.Database().Tables()[1].Fields();
  report.AddGroup(0, fields.GetItemByName("shop"), vrGCAnyValue, vrAscendingOrder);
  report.Sections()["GF1"].AddSummaryFieldObject(fields.GetItemByName("amount"), vrSTSum, 0, 0);
  // The server sends one row for a group, so the report shows sums and no single records.
  report.Sections()["D"].setSuppress(true);
  report.setPerformGroupingOnServer(true);
  CHECK(pagesOf(documentOf(report.get())) == "30 30 40");

  // With true, the step appends LIMIT 3 behind the GROUP BY and so limits the groups. With false,
  // it first cuts the text from GROUP BY on, and the limit falls on the records. It gives false if
  // there was no GROUP BY, since then the server did not form the groups and the test would show
  // nothing.
  const auto limit = [](bool groups) {
    return [=](CDialog& dialog) {
      CWnd& query = *dialog.GetDlgItem(kText);
      const std::string text = query.GetWindowText();
      const size_t group = text.find(" GROUP BY");
      query.SetWindowText((groups ? text : text.substr(0, group)) + " LIMIT 3");
      return group != std::string::npos;
    };
  };
  DialogScript::answer("cannot be understood from \"LIMIT 3\" on", IDOK);
  // OK is refused with the message above and the dialog stays open, so the same script goes on to
  // press Cancel. This differs from an error of the server, after which the dialog opens anew.
  DialogScript(kTemplate).step("groups", limit(true)).press(IDOK).press(IDCANCEL).queue();
  report.as<client::DReport>().showSQLQuery(0);
  CHECK(pagesOf(documentOf(report.get())) == "30 30 40");
  DialogScript(kTemplate).step("records", limit(false)).press(IDOK).queue();
  report.as<client::DReport>().showSQLQuery(0);
  CHECK(DialogScript::failures() == "");
  // The first three records remain: 10 and 20 make 30 for shop 1, and 30 is left for shop 2. Shop
  // 3 has gone with the fourth record.
  CHECK(pagesOf(documentOf(report.get())) == "30 30");
}

TEST_CASE("Where a file drives the read, a report prints again once its edited query has been reset") {
  const SampleDatabase server(BackEnd::Sqlite,
                              "CREATE TABLE orders(id integer, buyer integer);"
                              "INSERT INTO orders VALUES (10, 1), (11, 2), (12, 1)");
  const TestFolder folder;
  writeXBaseTable(folder / "buyers.dbf", {"ID N(6,0)", {"1", "2"}});
  writeXBaseTable(folder / "orders.dbf", {"ID N(6,0); BUYER N(6,0)", {"20|1", "21|2"}});
  // The file comes to drive the read in two ways: the server's table is replaced by a file of the
  // same columns, or a second table from a file is linked in front of it.
  for (const bool converted : {false, true}) {
    CAPTURE(converted);
    const client::Report report = newReportOver(server, "orders");
    const client::DReport design = report.as<client::DReport>();
    report.Sections()["D"].AddFieldObject("{orders.id}", 0, 0);
    // The user's own condition, which chooses orders 10 and 12 and leaves out 11. Whether 11 comes
    // back later tells whether the edit has gone.
    report.setSQLQueryString(report.SQLQueryString() + " WHERE buyer = 1");
    CHECK(pagesOf(documentOf(report.get())) == "10 12");

    const client::DatabaseTables tables = report.Database().Tables();
    if (converted) {
      report.Database().ConvertDatabaseDriver("XQBXBSE.DLL", true);
      tables[1].setLocation(folder / "orders.dbf");
    } else {
      tables.Add(folder / "buyers.dbf");
      // Links that came with the new table are removed first, so that the one added below is the
      // only one.
      const client::TableLinks links = report.Database().Links();
      while (links.Count()) links.Delete(1);
      // The link runs from buyers, the second table, to orders, the first. That makes the file the
      // start of the read, and the server is asked for the orders of a buyer.
      links.Add(tables[2], tables[1], "{buyers.ID}", "{orders.buyer}", vrJTEqual, vrLTLookupParallel, false,
                -1);
      report.Sections()["D"].AddFieldObject("{buyers.ID}", 3000, 0);
    }
    // The edited query no longer fits how the tables are read, and the report refuses to read
    // rather than drop the user's edit silently.
    CHECK_THROWS_WITH(report.ReadRecords(),
                      doctest::Contains("changes that have been made to the SQL query"));
    CHECK(design.canShowSQLQuery());
    DialogScript(showQueryDialog::kTemplate).press(showQueryDialog::kReset).queue();
    design.showSQLQuery(0);
    // Converted, the report prints the file's own orders 20 and 21. Linked, it goes by buyer: 1
    // has the orders 10 and 12, and 2 has 11, which the condition had kept out before the reset.
    CHECK(pagesOf(documentOf(report.get())) == (converted ? "20 21" : "10 1 12 1 11 2"));
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("Who looks at a report's query or values is asked for the password of its server") {
  const SampleDatabase server(BackEnd::Postgres,
                              "CREATE TABLE orders(id integer); INSERT INTO orders VALUES (77)");
  const TestFolder folder;
  const client::Application application = client::Application::create();
  {
    // The block ends the use of this report before the log-off below, because a server that a
    // report still uses cannot be logged off from.
    const client::Report report = application.NewReport();
    report.Database().Tables().Add("orders", {}, {}, {}, "XQSODBC.DLL", server.server(), {}, {},
                                   kPostgresUser, kPostgresPassword);
    report.Sections()["D"].AddFieldObject("{orders.id}", 0, 0);
    report.Save(folder / "orders.rpt");
  }
  // Without this, the session would still be open and the report could be read without a question.
  application.LogOffServer("XQSODBC.DLL", server.server(), {}, kPostgresUser);
  const client::Report report = application.OpenReport(folder / "orders.rpt");
  // Queued before either subcase, since both have to pass the log-on before their own dialog
  // opens. Only the password is typed.
  DialogScript(logOnDialog::kTemplate).setText(logOnDialog::kPassword, kPostgresPassword).press(IDOK).queue();
  SUBCASE("the query") {
    DialogScript(showQueryDialog::kTemplate).press(IDCANCEL).queue();
    report.as<client::DReport>().showSQLQuery(0);
  }
  SUBCASE("the values") {
    DialogScript(fieldDataList::kTemplate).press(IDOK).queue();
    const auto table = report.Database().Tables()[1].as<client::DatabaseTable>();
    table.Fields()[1].as<client::DDatabaseFieldDefinition>().browseData(0);
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The user logs off from a server that no report uses") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  CHECK(shop.design.canEnableLogOffServer());
  DialogScript(listChoice::kTemplate).step("look", looksRight("log-off")).press(IDCANCEL).queue();
  shop.design.LogOffServer();
  DialogScript(listChoice::kTemplate).select(listChoice::kList, 0).press(IDOK).queue();
  // The chosen server belongs to the shop's open report, so the log-off is refused. With Cancel
  // above, the command ended without an error.
  CHECK(failureOf([&] { shop.design.LogOffServer(); }) ==
        "Unable to log off.  This server is still in use by some reports.");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The user logs off from what they choose, also where only connect texts tell log-ons apart") {
  const SampleDatabase server(BackEnd::Postgres, "SELECT 1"), other(BackEnd::Postgres, "SELECT 1");
  const client::Application application = client::Application::create();
  // Logs on and returns the handle of the session at the end of the registry's list, which is
  // taken to be the one just opened.
  const auto logOn = [&](const client::Value& database, const std::string& connectText) {
    application.LogOnServerEx("XQSODBC.DLL", server.server(), database, kPostgresUser, kPostgresPassword, {},
                              connectText);
    return DBRegistry().ListSessions().back().handle;
  };
  // Three sessions on one server: the first two differ in their connect text alone, and the third
  // names another database there. The order matters, because the list below is checked and chosen
  // from by position.
  logOn({}, "");
  const DBSessionHandle chosen = logOn({}, "Server=localhost");
  logOn({}, "Database=" + other.postgres().name());
  const std::string shown = kPostgresUser + ("(" + server.server() + ")");
  // The first two rows look alike, as connect texts are not shown. The third has the name of its
  // database behind it.
  const std::vector<std::string> rows = {shown, shown, shown + " " + other.postgres().name()};
  DialogScript(listChoice::kTemplate)
      .expect([&](CDialog& dialog) {
        // The step compares the rows one by one and fails at the first difference, before anything
        // is chosen.
        const auto& list = static_cast<const CListBox&>(*dialog.GetDlgItem(listChoice::kList));
        for (int i = 0; i < int(rows.size()); ++i)
          if (list.GetText(i) != rows[i]) return false;
        return true;
      })
      .select(listChoice::kList, 1)
      .press(IDOK)
      .queue();
  application.NewReport().as<client::DReport>().LogOffServer();
  CHECK(DialogScript::failures() == "");
  // Row 1 is the second session. As its text equals that of row 0, only the handle can show that
  // the right one was closed; the count then shows that the other two were left open.
  CHECK(!DBRegistry().LookupSession(chosen));
  CHECK(DBRegistry().ListSessions().size() == 2);
}

TEST_CASE("The values of a stored procedure are asked for anew") {
  using enum enterValuesDialog::Id;
  const SampleDatabase server(BackEnd::Postgres,
                              "CREATE FUNCTION upTo(last integer) RETURNS TABLE(n integer) LANGUAGE sql AS "
                              "$$ SELECT generate_series(1, last) $$");
  HostedShop shop;
  // A report without a stored procedure offers no values to enter, and the command says so when it
  // is called all the same.
  CHECK_FALSE(shop.design.canStoreProcParam());
  CHECK(failureOf([&] { shop.design.storeProcParam(shop.parent); }) == "No stored procedure is found.");

  DBServerLogOn logOn = postgresLogOn(server.server());
  DBSessionAnswer answer;
  must(DBRegistryLogOnSession(kSqlDriver, logOn, {.mayPrompt = false}, answer));
  // The table's description takes a pointer to its values, so the empty list needs a name and must
  // live until the call returns.
  const DBParamList noValues;
  // The location is in lower case because PostgreSQL folds unquoted names: the function created as
  // upTo is stored as upto.
  must(shop.definition().AddTable({.session = answer.session->handle,
                                   .location = "upto",
                                   .kind = TableKind::StoredProcedure,
                                   .alias = "numbers",
                                   .parameterValues = &noValues}));
  CHECK(shop.design.canStoreProcParam());
  // Answers the dialog and returns the value that the report then holds for the parameter "last".
  // The stored number is divided by kNumberScale to get back what was typed. A parameter without a
  // value gives 0, which is why the tests enter other numbers.
  const auto enter = [&](const char* last, int button) {
    DialogScript(kTemplate).check(kIsNull, false).setText(kDiscrete, last).press(uint16_t(button)).queue();
    shop.design.storeProcParam(shop.parent);
    CHECK(DialogScript::failures() == "");
    const auto values = shop.definition().GetParameterValues("last");
    return values && !values->empty() ? valueAs<double>(values->front().value.data()) / kNumberScale : 0;
  };
  CHECK(enter("7", IDCANCEL) == 0);
  CHECK_FALSE(shop.document->IsModified());
  CHECK(enter("7", IDOK) == 7);
  CHECK(shop.document->IsModified());
  // A run takes them in place of those that an earlier one was given.
  shop.report.Sections()["D"].AddFieldObject("{numbers.n}", 0, 0);
  // Counts the records of a fresh read. The function yields the numbers from 1 to its argument, so
  // the count is the value that reached the server.
  const auto rowsRead = [&] {
    shop.report.ReadRecords();
    return shop.report.PrintingStatus().NumberOfRecordSelected();
  };
  // This first read asks for the value itself, so an answer has to be waiting for it.
  DialogScript(kTemplate).check(kIsNull, false).setText(kDiscrete, "7").press(IDOK).queue();
  CHECK(rowsRead() == 7);
  CHECK(enter("8", IDOK) == 8);
  // No script is queued for this read: the 8 just entered is used without another question.
  CHECK(rowsRead() == 8);
}

TEST_CASE("What the user answers for a further procedure counts for all that have the parameter") {
  using namespace enterValuesDialog;
  const SampleDatabase server(BackEnd::Postgres,
                              "CREATE FUNCTION one(n integer) RETURNS TABLE(id integer) LANGUAGE sql AS "
                              "$$ SELECT n $$");
  HostedShop shop;
  offerProcedures(server);
  // The value starts as null, and that mark is cleared before the number is typed.
  const auto queueValue = [](const char* n) {
    DialogScript(kTemplate).check(kIsNull, false).setText(kDiscrete, n).press(IDOK).queue();
  };
  // The explorer's script comes first, since adding the procedure is what brings up the dialog for
  // its value.
  const auto queueProcedure = [&](const char* n) {
    queueAdding("one", server);
    queueValue(n);
  };
  // Joins the digits of all printed lines, so that the layout does not matter. Two fields that
  // both show 5 give "55".
  const auto digitsOf = [&](RDReportDocument& report) {
    std::string digits;
    for (const std::string& line : shop.print(report))
      std::ranges::copy_if(line, std::back_inserter(digits), [](char c) { return c >= '0' && c <= '9'; });
    return digits;
  };
  queueProcedure("3");
  shop.design.addDatabase(shop.parent, {});
  shop.report.Sections()["D"].AddFieldObject("{one.id}", 0, 0);
  // Printing asks once more, apart from the question when the procedure was added.
  queueValue("3");
  CHECK(digitsOf(*shop.document) == "3");

  // A procedure that gets no name is not added, and its value counts for nothing.
  for (const int button : {IDCANCEL, IDOK}) {
    // The same procedure is added a second time. Its name is taken, so a dialog for another alias
    // follows the value.
    queueProcedure("5");
    DialogScript(aliasNameDialog::kTemplate).press(uint16_t(button)).queue();
    // Linking comes up only when the alias was confirmed, as only then are there two tables.
    if (button == IDOK) DialogScript(linkingExpert::kTemplate).press(IDCANCEL).queue();
    shop.design.addDatabase(shop.parent, {});
    // The 5 was entered before the alias was refused, and the first procedure must not have picked
    // it up.
    if (button == IDCANCEL) CHECK(digitsOf(*shop.document) == "3");
    CHECK(DialogScript::failures() == "");
  }
  shop.report.Sections()["D"].AddFieldObject("{one_1.id}", 3000, 0);
  // The first table was given 3 and now shows 5 as well: the last answer counts for both, as they
  // share the parameter.
  CHECK(digitsOf(*shop.document) == "55");
  const std::string path = shop.folder / "two.rpt";
  shop.report.Save(path);
  // The file is opened by another application object and no script is queued, so both values must
  // have been saved with the report.
  CHECK(digitsOf(documentOf(client::Application::create().OpenReport(path).get())) == "55");
  CHECK(DialogScript::failures() == "");
}

// Both answers count for the report's one field. What stands in the dialog already is what the user leaves.
TEST_CASE("Procedures that share a parameter have the user's last answer for it") {
  using namespace enterValuesDialog;
  const SampleDatabase server(
      BackEnd::Postgres,
      "CREATE FUNCTION one(n integer) RETURNS TABLE(id integer) LANGUAGE sql AS $$ SELECT n $$;"
      "CREATE FUNCTION two(n integer, m integer) RETURNS TABLE(id integer) LANGUAGE sql AS $$ SELECT n $$;");
  HostedShop shop;
  offerProcedures(server);
  // A null text leaves the dialog as it stands and just presses the button, which shows what was
  // filled in already.
  const auto queueAnswer = [](const char* n, int button = IDOK) {
    DialogScript script(kTemplate);
    if (n) script.check(kIsNull, false).setText(kDiscrete, n);
    script.press(uint16_t(button)).queue();
  };
  // The second procedure is confirmed without typing. It can only get its 3 from the answer given
  // for the first. The null text also marks the round that adds a second table, and with it the
  // linking expert.
  for (const auto& [procedure, n] : {std::pair("one", "3"), {"two", nullptr}}) {
    queueAdding(procedure, server);
    queueAnswer(n);
    if (!n) DialogScript(linkingExpert::kTemplate).press(IDCANCEL).queue();
    shop.design.addDatabase(shop.parent, {});
    shop.report.Sections()["D"].AddFieldObject(std::string("{") + procedure + ".id}", n ? 0 : 3000, 0);
  }
  CHECK(pagesOf(*shop.document) == "3 3");

  // What is typed in the first and the second dialog, the button that closes the second, and what
  // both fields then print. The rows build on one another, since the report is kept between them.
  const struct {
    const char *one, *two;
    int lastButton;
    const char* shown;
  } cases[] = {{"5", nullptr, IDOK, "5 5"},
               {nullptr, "6", IDOK, "6 6"},
               {"7", "8", IDOK, "8 8"},
               {"9", nullptr, IDCANCEL, "8 8"}};
  // With "5" and no text, the second dialog already has the 5. With "7" and "8", the later answer
  // wins. In the last row, Cancel in the second dialog also drops the 9 typed in the first, and
  // the 8 from the row before stays.
  for (const auto& [one, two, lastButton, shown] : cases) {
    queueAnswer(one);
    queueAnswer(two, lastButton);
    shop.design.storeProcParam(shop.parent);
    // Otherwise the pages would be made from the records that were read with the former values.
    shop.report.DiscardSavedData();
    CHECK(pagesOf(*shop.document) == shown);
  }

  // A verification that finds something new asks for all values again.
  server.execute(
      "DROP FUNCTION one; CREATE FUNCTION one(n integer) RETURNS TABLE(id integer, more integer) "
      "LANGUAGE sql AS $$ SELECT n, 0 $$;");
  // One answer for each procedure, the second left as it stands. Both are queued ahead of the two
  // messages of the verification.
  queueAnswer("5");
  queueAnswer(nullptr);
  DialogScript::answer("\"one\" has changed", IDOK);
  DialogScript::answer("is now up to date", IDOK);
  shop.design.verifyDatabase(shop.parent, {});
  shop.report.DiscardSavedData();
  // The 5 given during the verification has replaced the 8, for the changed procedure as well as
  // for the one that stayed as it was.
  CHECK(pagesOf(*shop.document) == "5 5");
  CHECK(DialogScript::failures() == "");
}

}  // namespace vr
