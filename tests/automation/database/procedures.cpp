/*
 * Tests how a report adds PostgreSQL functions as tables, runs them, and finds, shares, keeps or
 * refuses the values of their parameters. Each test creates a sample database with its functions,
 * adds them to a report through the automation interface, and compares the rows read with literals
 * or with a direct query. A value can come from the list given when the procedure is added, from
 * the parameter field of the report, or from a dialog whose answers are queued beforehand. Several
 * tests then save and reopen the report, drop or change the function, or discard the saved
 * records, to tell what the file remembers from what the server returns.
 */
#include "automation/exports.h"
#include "client/Application.h"
#include "client/Database.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/Report.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "client/viewer/page_source.h"
#include "client_shop.h"
#include "dialogs/parameters.h"
#include "framework/objects/automation_error.h"
#include "output/print/viewed.h"
#include "platform/window/application.h"
#include "platform/window/script.h"
#include "report/sources/data_source_manager.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/without_display.h"

using namespace vr;

namespace {

// The amounts make each pair of values recognisable by its order numbers. With lowest 0, buyer 2
// gets 10 and 12, buyer 1 gets 11 and buyer 3 gets 13; with lowest 20, buyer 2 gets 12 only, as
// 12.75 is too small. Many expected rows below rest on this, so a change to an order affects them
// too.
constexpr char kProcedure[] =
    "CREATE TABLE orders(id integer, customer integer, amount numeric);"
    "INSERT INTO orders VALUES (10, 2, 12.75), (11, 1, 0.25), (12, 2, 99.95), (13, 3, 1234567890123458);"
    "CREATE FUNCTION above(lowest numeric, buyer integer) RETURNS SETOF orders LANGUAGE sql AS "
    "$$ SELECT * FROM orders WHERE amount > $1 AND customer = $2 $$;";

// Works for the exported create functions passed to it because they share one signature: interface
// ID in, object out. A failed creation ends the test at once, so callers go on without a check.
NamedClient made(HRESULT (*create)(const GUID&, void**)) {
  ComPtr<IDispatch> object;
  REQUIRE(create(IDispatch::iid, object.outVoid()) == S_OK);
  return NamedClient(object.get());
}

// With a highest value, it is a range.
void give(const NamedClient& infos, const char* name, const Variant& given, const Variant& highest = {}) {
  // The objects nest: the value goes into a collection of values, that into the info which carries
  // the parameter's name, and the info into the list that the caller passes on. Each name
  // therefore takes one more call with the same list.
  const NamedClient info = made(createParameterValueInfo), values = made(createParameterValues),
                    value = made(createParameterValue);
  REQUIRE(value.put("StartValue", given) == S_OK);
  // An empty variant stands for "no upper end", so a range can't be given with an empty highest
  // value.
  if (highest.vt != VT_EMPTY) {
    REQUIRE(value.put("RangeValue", true) == S_OK);
    REQUIRE(value.put("EndValue", highest) == S_OK);
  }
  REQUIRE(values.call("Add", {value.get()}) == S_OK);
  REQUIRE(info.put("parameterName", name) == S_OK);
  REQUIRE(info.put("ParameterValues", values.get()) == S_OK);
  REQUIRE(infos.call("Add", {info.get()}) == S_OK);
}

// For procedures that must be accepted: a refusal ends the test here. Tests that expect a refusal
// call addProcedure themselves and look at its status.
void addWithValues(const ClientTables& tables, const SampleDatabase& server, const char* procedure,
                   const std::vector<std::pair<const char*, Variant>>& values) {
  const NamedClient infos = made(createParameterValueInfos);
  for (const auto& [name, value] : values) give(infos, name, value);
  REQUIRE(tables.addProcedure(procedure, server, infos.get()) == S_OK);
}

}  // namespace

TEST_CASE("A stored procedure runs with the values that its client has put together") {
  const SampleDatabase server(BackEnd::Postgres, kProcedure);
  const std::string invalid = "DB Error: Invalid parameter values";
  // An empty failure means that the procedure must be accepted; the condition then selects the
  // expected orders straight from the table. For 10.5 and buyer 2 these are 10 and 12, with 12.75
  // and 99.95. The large number needs all its 16 digits: rounded to 15 it would become
  // 1234567890123460, which is more than the amount of order 13, and no row would come.
  const struct {
    Variant lowest, buyer;
    std::string condition, failure = "";
    Variant highest = {};  // makes a range of the lowest
  } cases[] = {
      {10.5, 2, "amount > 10.5 AND customer = 2"},
      {"10.5", " 2 ", "amount > 10.5 AND customer = 2"},
      {0.00005, 1, "amount > 0.00005 AND customer = 1"},
      {1'234'567'890'123'457.0, 3, "id = 13"},  // only 1234567890123458 is more
      {"much", 2, "", invalid},
      {0.1, 2, "", invalid, 20},
  };
  for (const auto& test : cases) {
    CAPTURE(test.lowest.text());
    const NamedClient infos = made(createParameterValueInfos);
    // The highest value is empty in all cases but the last, which thus gives a range from 0.1 to
    // 20 to a parameter that takes a single value.
    give(infos, "lowest", test.lowest, test.highest);
    give(infos, "buyer", test.buyer);
    const TestReport report;
    const ClientTables shop(report.document());
    const HRESULT status = shop.addProcedure("above", server, infos.get());
    // The description is taken only after a failure, so success compares as an empty text with the
    // empty failure of the case.
    CHECK((status == S_OK ? "" : TakeDescription(status)) == test.failure);
    if (!test.failure.empty()) continue;
    CHECK(shop.add("orders", server) == S_OK);  // Nobody is asked for the values because of that.
    CHECK(shop.rows({"above.id"}) == server.query("SELECT id FROM orders WHERE " + test.condition));
  }
  const TestReport report;
  // Fills the places of arguments that the call leaves out. The last place then gets the number 5,
  // which is no list of values, and the call must report a wrong argument.
  const Variant none = Variant::missing();
  CHECK(ClientTables(report.document())
            .tables.call("AddStoredProcedure",
                         {"above", none, none, 2, none, none, none, none, none, none, 5}) == E_INVALIDARG);
}

// A refusal takes two things together: a parameter without a value, and a given name that fits no
// parameter. "lowest" alone is accepted although buyer lacks a value, and a surplus "day" is
// accepted because both parameters have theirs. "Buyer" doesn't fit buyer, so letter case counts.
TEST_CASE("A value for a misspelt parameter is refused, and not taken for none") {
  const SampleDatabase server(BackEnd::Postgres, kProcedure);
  const struct {
    std::vector<const char*> names;
    std::string failure = "";
  } cases[] = {
      {{"lowest", "Buyer"}, "The parameter \"buyer\" has no value."},
      {{"lowset", "buyer"}, "The parameter \"lowest\" has no value."},
      {{"lowest", "buyer", "day"}},  // A program may give all its procedures the same list.
      {{"lowest"}},
  };
  for (const auto& [names, failure] : cases) {
    // The last name differs in all four cases, so it is enough to identify the one that failed.
    CAPTURE(names.back());
    const NamedClient infos = made(createParameterValueInfos);
    for (const char* name : names) give(infos, name, 1);
    const TestReport report;
    const ClientTables shop(report.document());
    const HRESULT status = shop.addProcedure("above", server, infos.get());
    CHECK((status == S_OK ? "" : TakeDescription(status)) == failure);
    // A refused procedure must not stay behind as a table of the report.
    CHECK(shop.tables("Count").lVal == (failure.empty() ? 1 : 0));
  }
}

TEST_CASE("Where nobody is asked for forgotten values, formulas get those with which the procedure runs") {
  const SampleDatabase server(BackEnd::Postgres, kProcedure);
  const TestReport report;
  const ClientTables shop(report.document());
  addWithValues(shop, server, "above", {{"lowest", 0}, {"buyer", 2}});
  const client::Report client = handleOf<client::Report>(report.document());
  client.setEnableParameterPrompting(false);
  // The empty selection shows the value as a column only; the other one also filters with it. If
  // the formula had no value for buyer, or another than the procedure ran with, orders 10 and 12
  // would not both pass the filter and show a 2.
  for (const char* selection : {"", "{above.customer} = {?buyer}"}) {
    CAPTURE(selection);
    client.setRecordSelectionFormula(selection);
    // Drops the records and the report's own value for the parameter, so that the next read has to
    // take the value from the procedure.
    client.DiscardSavedData();
    CHECK(shop.rows({"above.id", "?buyer"}) == TextRows{{"10", "2"}, {"12", "2"}});
  }
}

// It keeps the records of each value that it was shown with.
TEST_CASE("A saved subreport goes on with the value whose records it showed, not with another one's") {
  const SampleDatabase server(BackEnd::Postgres, kProcedure);
  const TestFolder folder;
  const client::Application application = client::Application::create();
  client::Report report = application.NewReport();
  report.setEnableParameterPrompting(false);
  report.setDisplayProgressDialog(false);
  const client::Report inner = report.Sections()["RF"].AddSubreportObject("Inner", 0, 0).OpenSubreport();
  // Buyer 3 is the value that the procedure is added with, but no page is shown for it. Should the
  // reopened report fall back to it, order 13 would give that away.
  addWithValues(ClientTables(documentOf(inner.get())), server, "above", {{"lowest", 0}, {"buyer", 3}});
  inner.Sections()["D"].AddFieldObject("{above.id}", 0, 0);
  const auto shown = [&] {
    return wordsOn(client::PageSource(report.get()).GetPage({}, 1).sections);
  };
  // Ends with 2 after a run for 1, so the value shown last is neither the one from adding the
  // procedure nor the only other one with records.
  for (const auto& [buyer, words] : {std::pair(2, "10 12"), std::pair(1, "11"), std::pair(2, "10 12")}) {
    inner.ParameterFields().GetItemByName("buyer").SetCurrentValue(buyer);
    CHECK(shown() == words);
  }
  report.Save(folder / "orders.rpt");
  report = application.OpenReport(folder / "orders.rpt");
  // The variable now holds another report object, so prompting and the progress dialog are
  // switched off once more. The lambda refers to the variable and from here on shows the reopened
  // report.
  report.setEnableParameterPrompting(false);
  report.setDisplayProgressDialog(false);
  report.OpenSubreport("Inner").Database().Tables()[1].SetLogOnInfo(server.server(), {}, kPostgresUser,
                                                                    kPostgresPassword);
  report.DiscardSavedData();
  // The three candidates can be told apart by their orders: 2 gives 10 and 12, 1 would give 11,
  // and 3 would give 13.
  CHECK(shown() == "10 12");
}

TEST_CASE("Records that a procedure has given for its own value stay with that after a run with another") {
  SampleDatabase server(BackEnd::Postgres, kProcedure);
  const TestFolder folder;
  {
    // This report lives only within the block. What follows can build on nothing but the file that
    // it leaves.
    const TestReport report;
    const ClientTables shop(report.document());
    addWithValues(shop, server, "above", {{"lowest", 0}, {"buyer", 2}});
    const client::Report client = handleOf<client::Report>(report.document());
    client.setEnableParameterPrompting(false);
    client.Sections()["D"].AddFieldObject("{above.id}", 0, 0);
    client.Sections()["D"].AddFieldObject("{?buyer}", 3000, 0);
    // The outer group is by customer, the second field, and the inner one by id, the first. The
    // path "0-0" further down thus means order 10 within customer 2.
    for (const int16_t level : {0, 1})
      client.AddGroup(level, client.Database().Tables()[1].Fields()[level ? 1 : 2], vrGCAnyValue,
                      vrAscendingOrder);
    client.DiscardSavedData();
    // The rows are not compared here; the call is made to read records for buyer 2 before the
    // report is saved.
    shop.rows({"above.id", "?buyer"});
    must(report.document().SaveToFile(folder / "orders.rpt", true, FileFormat::Current));
  }
  const client::Application application = client::Application::create();
  const auto shown = [](const client::Report& report) {
    report.setEnableParameterPrompting(false);
    return rowsOf(documentOf(report.get()), {"above.id", "?buyer"});
  };
  const TextRows records = {{"10", "2"}, {"12", "2"}};
  // Opens the file afresh, tries a run for another value, clears that value and expects the stored
  // records for 2 again. With a log-on the run has to succeed, without one it has to fail, and
  // neither may cost the report its records. Showing the records before the run checks the same
  // for a report that has already loaded them.
  const auto checkAfterRunFor = [&](int32_t value, bool isShownBefore, bool canLogOn) {
    CAPTURE(isShownBefore);
    CAPTURE(canLogOn);
    const client::Report opened = application.OpenReport(folder / "orders.rpt");
    opened.setEnableParameterPrompting(false);
    if (isShownBefore) CHECK(shown(opened) == records);
    const client::ParameterFieldDefinition buyer = opened.ParameterFields().GetItemByName("buyer");
    if (canLogOn)
      opened.Database().Tables()[1].SetLogOnInfo(server.server(), {}, kPostgresUser, kPostgresPassword);
    buyer.SetCurrentValue(value);
    CHECK((failureOf([&] { opened.ReadRecords(); }) == "") == canLogOn);
    // Without this the parameter would still hold the other value, and the records for 2 would not
    // be the ones to show.
    buyer.ClearCurrentValueAndRange();
    CHECK(shown(opened) == records);
    // A viewer opens a group within a group.
    CHECK(wordsOn(client::PageSource(opened.get()).GetPage({"0-0"}, 1).sections) == "10 2");
    // After a failed run the report is also saved and opened once more, to see that the records
    // and their value get into the new file too.
    if (canLogOn) return;
    opened.Save(folder / "again.rpt");
    CHECK(shown(application.OpenReport(folder / "again.rpt")) == records);
  };
  checkAfterRunFor(1, /*isShownBefore=*/false, /*canLogOn=*/true);
  // Has to come after the run that can log on, which needs the function. From here on only the
  // records in the file can supply the rows.
  server.execute("DROP FUNCTION above(numeric, integer)");
  for (const bool isShownBefore : {false, true}) checkAfterRunFor(1, isShownBefore, /*canLogOn=*/false);
}

TEST_CASE("Records that a procedure has given for different own values each keep theirs in a file") {
  SampleDatabase server(BackEnd::Postgres, kProcedure);
  const TestFolder folder;
  const client::Application application = client::Application::create();
  client::Report report = application.NewReport();
  // Saves the report with its records and puts the reopened one into the same variable. The
  // lambdas below hold a reference to that variable, so they follow along.
  const auto reopen = [&](const char* name) {
    documentOf(report.get()).SetSaveDataWithReport(true);
    report.Save(folder / name);
    report = application.OpenReport(folder / name);
    report.setEnableParameterPrompting(false);
  };
  // Hides the function of the same name for the rest of this test: it sets the current value of a
  // field in the report and builds no list for a new procedure.
  const auto give = [&](const char* parameter, int32_t value) {
    report.ParameterFields().GetItemByName(parameter).SetCurrentValue(value);
  };
  const auto shown = [&] {
    return rowsOf(documentOf(report.get()), {"above.id", "?buyer"});
  };
  report.setEnableParameterPrompting(false);
  addWithValues(ClientTables(documentOf(report.get())), server, "above", {{"lowest", 0}, {"buyer", 2}});
  report.Sections()["D"].AddFieldObject("{above.id}", 0, 0);
  report.AddGroup(0, report.Database().Tables()[1].Fields().GetItemByName("customer"), vrGCAnyValue,
                  vrAscendingOrder);
  report.ParameterFields().Add("Other", vrNumberField);
  // The order numbers run from 10 to 13, so neither 1 nor 2 for "Other" leaves out a row. The
  // parameter only serves to tell one set of saved records from the other.
  report.setRecordSelectionFormula("{above.id} <> {?Other}");
  report.DiscardSavedData();
  give("Other", 1);
  const TextRows first = {{"10", "2"}, {"12", "2"}}, second = {{"11", "1"}};
  CHECK(shown() == first);
  reopen("first.rpt");
  report.Database().Tables()[1].SetLogOnInfo(server.server(), {}, kPostgresUser, kPostgresPassword);
  // The run for buyer 1 still has "Other" at 1. The value of buyer is then cleared before "Other"
  // becomes 2, so the second run gets no current value for buyer from the report.
  give("buyer", 1);
  report.ReadRecords();
  report.ParameterFields().GetItemByName("buyer").ClearCurrentValueAndRange();
  give("Other", 2);
  report.ReadRecords();
  {
    // Its block ends the viewer before reopen puts another report into the variable that it was
    // made from.
    client::PageSource viewer(report.get());
    viewer.GetPage(client::ViewOf(viewer.GetGroupTree({}).groups[0]).name, 1);  // also goes into the file
  }
  give("Other", 1);
  reopen("both.rpt");
  // No run can succeed any more, so both checks depend on the records in the file. "Other" at 1
  // has to bring orders 10 and 12 with buyer 2, and "Other" at 2 with buyer 1 has to bring order
  // 11 with buyer 1.
  server.execute("DROP FUNCTION above(numeric, integer)");
  CHECK(shown() == first);
  give("Other", 2);
  give("buyer", 1);
  CHECK(shown() == second);
}

// The report has one field for both parameters.
TEST_CASE("A value for a further procedure takes the place of that from an earlier run") {
  const SampleDatabase server(
      BackEnd::Postgres, kProcedure + std::string("CREATE FUNCTION of_buyer(buyer integer) RETURNS SETOF "
                                                  "orders LANGUAGE sql AS "
                                                  "$$ SELECT * FROM orders WHERE customer = $1 $$;"));
  const TestReport report;
  const ClientTables shop(report.document());
  addWithValues(shop, server, "above", {{"lowest", 0}, {"buyer", 2}});
  CHECK(shop.rows({"above.id"}) == TextRows{{"10"}, {"12"}});
  // Both functions call their parameter buyer. If the 2 from the first run stayed in force, orders
  // 10 and 12 would come instead of 11.
  addWithValues(shop, server, "of_buyer", {{"buyer", 1}});
  CHECK(shop.rows({"of_buyer.id"}) == TextRows{{"11"}});
}

// The report has one field for all parameters of that name.
TEST_CASE("The newest value of a parameter counts for all its procedures, also after saving") {
  // In each case the last value that is accepted is 1, so all tables have to end with order 11,
  // whatever they were added with. A smallint ends at 32767: 70000 is refused even for the integer
  // parameter of of_buyer once of_early shares the field, and the refusal leaves the 1 in force.
  const SampleDatabase server(BackEnd::Postgres, kProcedure + std::string(R"(
      CREATE FUNCTION of_buyer(buyer integer) RETURNS SETOF orders LANGUAGE sql AS
        $$ SELECT * FROM orders WHERE customer = $1 $$;
      CREATE FUNCTION of_early(buyer smallint) RETURNS SETOF orders LANGUAGE sql AS
        $$ SELECT * FROM orders WHERE customer = $1 $$;)"));
  constexpr int32_t kAsked = -1;  // The user answers 1.
  // The list is passed but lacks buyer, so the value has to come from the procedures added before.
  // This differs from kAsked, where no list is passed at all and the dialog appears.
  constexpr int32_t kNotGiven = 0;
  const std::string refused = "DB Error: Invalid parameter values";
  struct Added {
    const char* procedure;
    int32_t buyer;
    std::string failure = "";
  };
  // Each buyer has one order, so that the tables need no links.
  const std::vector<Added> cases[] = {
      {{"above", 3}, {"above", 1}},
      {{"above", 3}, {"of_buyer", 1}},
      {{"of_buyer", 3}, {"above", 3}, {"of_buyer", 1}},
      {{"above", 1}, {"above", kNotGiven}, {"of_early", kNotGiven}},
      {{"of_buyer", 3}, {"of_buyer", kAsked}},
      {{"of_buyer", 3}, {"of_early", kAsked}},
      {{"of_early", 1}, {"of_buyer", 70000, refused}},  // too large for the first
      {{"of_buyer", 3}, {"of_early", 1}, {"of_buyer", 70000, refused}},
      {{"of_buyer", 1}, {"of_early", 70000, refused}},
  };
  const TestFolder folder;
  for (const auto& added : cases)
    for (const bool readsBetween : {false, true}) {
      std::string what = readsBetween ? "read between:" : "";
      for (const Added& one : added)
        what += std::string(" ") + one.procedure + " " + std::to_string(one.buyer);
      CAPTURE(what);
      const TestReport report;
      const ClientTables shop(report.document());
      std::vector<std::string> columns;
      for (const auto& [procedure, buyer, failure] : added) {
        const NamedClient infos = made(createParameterValueInfos);
        if (buyer == kAsked) {
          using enum enterValuesDialog::Id;
          // The answers have to be queued before the procedure is added, because the dialog opens
          // during that call.
          DialogScript(kTemplate).check(kIsNull, false).setText(kDiscrete, "1").press(IDOK).queue();
        } else {
          if (buyer != kNotGiven) give(infos, "buyer", buyer);
          if (procedure == std::string("above")) give(infos, "lowest", 0);
        }
        const HRESULT status =
            shop.addProcedure(procedure, server, buyer == kAsked ? Variant::missing() : Variant(infos.get()));
        CHECK((status == S_OK ? "" : TakeDescription(status)) == failure);
        CHECK(DialogScript::failures() == "");
        // A refused procedure adds no table, so it has no column to read either.
        if (status != S_OK) continue;
        // The name is read from the newest table, as one procedure can be added twice and the
        // second table then needs a name of its own.
        columns.push_back(shop.table(shop.tables("Count").lVal)("Name").text() + ".id");
        // Reading here leaves records that belong to an older value. The value of the next
        // procedure has to displace them.
        if (readsBetween) shop.rows(columns);
      }
      // One row with an 11 for each accepted procedure: two tables give {"11", "11"}.
      const TextRows expected = {TextRow(columns.size(), "11")};
      CHECK(shop.rows(columns) == expected);
      const std::string path = folder / "orders.rpt";
      must(report.document().SaveToFile(path, true, FileFormat::Current));
      const client::Report opened = client::Application::create().OpenReport(path);
      // Both the report that was saved and the one opened from the file are read twice, first as
      // they are and then without their saved records, so the value itself has to have survived
      // and not just the rows.
      for (RDReportDocument* document : {&report.document(), &documentOf(opened.get())}) {
        CHECK(rowsOf(*document, columns) == expected);
        document->GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/true);
        CHECK(rowsOf(*document, columns) == expected);
      }
      CHECK(DialogScript::failures() == "");
    }
}

// The functions differ in the order, number and types of their parameters, and each returns its
// arguments as text, so a value that lands in the wrong place shows in the row.
TEST_CASE("Two procedures that share a name in two schemas each keep their own parameters") {
  const SampleDatabase server(BackEnd::Postgres, R"(
    CREATE SCHEMA old;
    CREATE FUNCTION pick(buyer integer, low numeric) RETURNS TABLE(id text) LANGUAGE sql AS
      $$ SELECT concat($1, ' ', $2) $$;
    CREATE FUNCTION old.pick(day text, buyer integer, low text) RETURNS TABLE(id text) LANGUAGE sql AS
      $$ SELECT concat($1, ' ', $2, ' ', $3) $$;)");
  const TestReport report;
  const ClientTables shop(report.document());
  addWithValues(shop, server, "public.pick", {{"buyer", 3}, {"low", 0.5}});
  addWithValues(shop, server, "old.pick", {{"day", "Monday"}, {"buyer", 2}, {"low", "least"}});
  // Buyer is an integer in both, so the newer 2 counts for both and replaces the 3. Low is a
  // number in one and a text in the other, and each keeps its own: 0.5 and "least".
  CHECK(shop.rows({"pick.id", "pick_1.id"}) == TextRows{{"2 0.5", "Monday 2 least"}});

  RDFieldDefinition* low = nullptr;  // that of the first: the report has one field for the name
  must(report.fields().FindFieldByName("?low", low));
  // Only the numeric low may change; the second procedure has to go on with "least".
  REQUIRE(NamedClient(*low).call("SetCurrentValue", {0.25}) == S_OK);
  CHECK(shop.rows({"pick.id", "pick_1.id"}) == TextRows{{"2 0.25", "Monday 2 least"}});
  // The first procedure has to keep the 0.25 and the shared buyer 2 when the table that shares a
  // name with it goes.
  REQUIRE(shop.tables.call("Delete", {2}) == S_OK);
  CHECK(shop.rows({"pick.id"}) == TextRows{{"2 0.25"}});
}

TEST_CASE("Parameters whose names differ in letter case only each have a value of their own") {
  // PostgreSQL keeps the case of a quoted name and folds an unquoted one to lower case, so these
  // are three different names: Buyer, buyer and BUYER.
  const SampleDatabase server(BackEnd::Postgres, R"(
    CREATE FUNCTION one("Buyer" integer) RETURNS TABLE(id text) LANGUAGE sql AS $$ SELECT 'one ' || $1 $$;
    CREATE FUNCTION two(buyer integer) RETURNS TABLE(id text) LANGUAGE sql AS $$ SELECT 'two ' || $1 $$;
    CREATE FUNCTION words("BUYER" text) RETURNS TABLE(id text) LANGUAGE sql AS $$ SELECT 'words ' || $1 $$;)");
  const TestFolder folder;
  const std::string path = folder / "orders.rpt";
  const TestReport report;
  const ClientTables shop(report.document());
  for (const auto& [procedure, parameter] : {std::pair("one", "Buyer"), {"two", "buyer"}, {"words", "BUYER"}})
    addWithValues(shop, server, procedure, {{parameter, 1}});
  CHECK(shop.rows({"one.id", "two.id", "words.id"}) == TextRows{{"one 1", "two 1", "words 1"}});
  int32_t value = 2;
  // The fields come in the order in which their procedures were added, so "one" gets 2, "two" gets
  // 3 and "words" gets 4. If two of them shared a value, two numbers in the row would be equal.
  // The text parameter takes its number as a string.
  for (RDFieldDefinition* parameter : report.fields().GetFields(FieldKind::Parameter)) {
    const bool isText = parameter->GetValueType() == FieldType::String;
    REQUIRE(NamedClient(*parameter)
                .call("SetCurrentValue", {isText ? Variant(std::to_string(value)) : Variant(value)}) == S_OK);
    ++value;
  }
  const TextRows expected = {{"one 2", "two 3", "words 4"}};
  CHECK(shop.rows({"one.id", "two.id", "words.id"}) == expected);
  must(report.document().SaveToFile(path, true, FileFormat::Current));
  const client::Report opened = client::Application::create().OpenReport(path);
  CHECK(rowsOf(documentOf(opened.get()), {"one.id", "two.id", "words.id"}) == expected);
}

// Such a report has the other value with its procedure only.
TEST_CASE("A report that was stored with one field for two letter cases goes on without a question") {
  const SampleDatabase server(BackEnd::Postgres, R"(
    CREATE FUNCTION one("Buyer" integer) RETURNS TABLE(id text) LANGUAGE sql AS $$ SELECT 'one ' || $1 $$;
    CREATE FUNCTION two(buyer integer) RETURNS TABLE(id text) LANGUAGE sql AS $$ SELECT 'two ' || $1 $$;)");
  const TestFolder folder;
  const std::string path = folder / "orders.rpt";
  const TestReport report;
  const ClientTables shop(report.document());
  addWithValues(shop, server, "one", {{"Buyer", 4}});
  addWithValues(shop, server, "two", {{"buyer", 5}});
  const std::vector<RDFieldDefinition*> parameters = report.fields().GetFields(FieldKind::Parameter);
  REQUIRE(parameters.size() == 2);
  // The dependents are told while the field still exists; only then is it removed. This leaves a
  // report in which buyer has no field and "Buyer" is the only one left.
  parameters[1]->NotifyDependents(HintDeleted);
  report.fields().RemoveField(*parameters[1]);
  must(report.document().SaveToFile(path, true, FileFormat::Current));
  const client::Report opened = client::Application::create().OpenReport(path);
  // The 5 has no field in the report any more, so it has to come from what was stored with the
  // procedure. Taking the value of the remaining field would give "two 4".
  CHECK(rowsOf(documentOf(opened.get()), {"one.id", "two.id"}) == TextRows{{"one 4", "two 5"}});
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A value that a program gives counts before and after it verifies a changed procedure") {
  struct Procedure {
    std::string head, result;
  };
  // The changes are, in turn, a further result column, another type for the parameter, and a
  // parameter name that differs only in letter case.
  const Procedure cases[] = {
      {"one(buyer integer) RETURNS TABLE(id text, note text)", "$1, 'new'"},
      {"one(buyer numeric) RETURNS TABLE(id text)", "$1"},
      {"one(\"Buyer\" integer) RETURNS TABLE(id text)", "$1"},
  };
  // Puts the parts together: the second case becomes CREATE FUNCTION one(buyer numeric) RETURNS
  // TABLE(id text) LANGUAGE sql AS $$ SELECT 'one ' || $1 $$;
  const auto statementFor = [](const Procedure& procedure) {
    return "CREATE FUNCTION " + procedure.head + " LANGUAGE sql AS $$ SELECT 'one ' || " + procedure.result +
           " $$;";
  };
  for (const Procedure& changed : cases)
    for (const bool givesFirst : {false, true}) {
      CAPTURE(changed.head);
      CAPTURE(givesFirst);
      const SampleDatabase server(BackEnd::Postgres,
                                  statementFor({"one(buyer integer) RETURNS TABLE(id text)", "$1"}));
      const TestReport report;
      const ClientTables shop(report.document());
      addWithValues(shop, server, "one", {{"buyer", 1}});
      CHECK(shop.rows({"one.id"}) == TextRows{{"one 1"}});
      // The function is dropped first because PostgreSQL can't replace one whose result columns or
      // parameter names change, and with another parameter type a second function would arise
      // beside the old one.
      server.execute("DROP FUNCTION one;" + statementFor(changed));
      const auto verify = [&] {
        REQUIRE(shop.database.call("Verify") == S_OK);
      };
      if (!givesFirst) verify();
      const std::vector<RDFieldDefinition*> parameters = report.fields().GetFields(FieldKind::Parameter);
      // There has to be one field still, also where the report has been verified already: a
      // changed type or letter case must not leave a second one.
      REQUIRE(parameters.size() == 1);
      REQUIRE(NamedClient(*parameters.front()).call("SetCurrentValue", {2}) == S_OK);
      if (givesFirst) verify();
      CHECK(shop.rows({"one.id"}) == TextRows{{"one 2"}});
    }
}

TEST_CASE("A report that a program leads to another procedure goes on with its values") {
  const SampleDatabase server(BackEnd::Postgres, std::string(kProcedure) +
                                                     "CREATE FUNCTION of(buyer integer) RETURNS SETOF orders "
                                                     "LANGUAGE sql AS $$ SELECT * FROM above(0, $1) $$;");
  const TestReport report;
  const ClientTables shop(report.document());
  const client::Report client = handleOf<client::Report>(report.document());
  client.setEnableParameterPrompting(false);
  addWithValues(shop, server, "above", {{"lowest", 20}, {"buyer", 2}});
  CHECK(shop.rows({"above.id"}) == TextRows{{"12"}});
  // The table keeps its name "above" although it now runs "of", so the field {above.id} stays
  // valid.
  client.Database().Tables()[1].setLocation("of");
  client.Database().Verify();
  client.DiscardSavedData();  // forgets what the report has for the parameters, not what the procedure has
  // Order 10 is back because "of" calls above with 0 in place of the 20 given before. Buyer is
  // still 2, or other orders would come, and with prompting off nobody could have been asked for
  // it.
  CHECK(shop.rows({"above.id"}) == TextRows{{"10"}, {"12"}});
}

// To give a function another parameter is to make a further one of that name.
TEST_CASE("A report goes on with its procedure when others get the same name, and when they go") {
  const char kOfOne[] =
      "CREATE FUNCTION pick(buyer integer) RETURNS TABLE(id text) LANGUAGE sql AS "
      "$$ SELECT 'one ' || $1 $$;",
             kOfTwo[] =
                 "CREATE FUNCTION pick(buyer integer, low text) RETURNS TABLE(id text) LANGUAGE sql AS "
                 "$$ SELECT concat('two ', $1, $2) $$;";
  const SampleDatabase server(BackEnd::Postgres, kOfOne);
  const auto add = [&](const ClientTables& tables, const char* name, bool hasLow) {
    const NamedClient infos = made(createParameterValueInfos);
    give(infos, "buyer", 3);
    if (hasLow) give(infos, "low", "x");
    return tables.addProcedure(name, server, infos.get());
  };
  // Sets a new value for buyer before reading, so rows from an earlier run can't pass for the
  // answer.
  const auto rowsFor = [](const ClientTables& tables, int32_t buyer, const char* field) {
    RDFieldDefinition* parameter = nullptr;
    must(tables.report.GetReportDefinition()->GetFieldManager().FindFieldByName("?buyer", parameter));
    REQUIRE(NamedClient(*parameter).call("SetCurrentValue", {buyer}) == S_OK);
    return tables.rows({field});
  };
  // One report adds the procedure while the name is unique, one adds the second function by its
  // full signature, and one tries the bare name when it fits both.
  const TestReport reports[3];
  const ClientTables alone(reports[0].document()), among(reports[1].document()),
      refused(reports[2].document());
  REQUIRE(add(alone, "public.pick", false) == S_OK);
  CHECK(alone.rows({"pick.id"}) == TextRows{{"one 3"}});
  server.execute(kOfTwo);
  // The name "pick" now fits two functions, yet this report has to stay with the one that takes an
  // integer only: "one 4", not a row that starts with "two".
  CHECK(rowsFor(alone, 4, "pick.id") == TextRows{{"one 4"}});
  CHECK(add(refused, "public.pick", false) != S_OK);  // It could mean either.
  REQUIRE(add(among, "public.pick(integer, text)", true) == S_OK);
  // The signature that picks the function also becomes part of the table's name, so the field has
  // to be written with it.
  CHECK(among.rows({"pick(integer, text).id"}) == TextRows{{"two 3x"}});
  server.execute("DROP FUNCTION pick(integer)");
  // The remaining function still gets the "x" for low from when it was added; only buyer is new.
  CHECK(rowsFor(among, 6, "pick(integer, text).id") == TextRows{{"two 6x"}});
}

TEST_CASE("A run asks only for the values of the procedure that came without any") {
  const SampleDatabase server(
      BackEnd::Postgres, kProcedure + std::string("CREATE FUNCTION order_of(number integer) RETURNS SETOF "
                                                  "orders LANGUAGE sql AS "
                                                  "$$ SELECT * FROM orders WHERE id = $1 $$;"));
  const TestReport report;
  const ClientTables shop(report.document());
  addWithValues(shop, server, "above", {{"lowest", 0}, {"buyer", 2}});
  for (int times = 0; times < 2; ++times) {  // when the next one is added, and for the first run
    using enum enterValuesDialog::Id;
    DialogScript(kTemplate).check(kIsNull, false).setText(kDiscrete, "12").press(IDOK).queue();
  }
  // No list is passed, so number is asked for, while lowest and buyer already have values. Only
  // two answers are queued, both for number.
  REQUIRE(shop.addProcedure("order_of", server) == S_OK);
  CHECK(shop.rows({"above.id"}) == TextRows{{"10"}, {"12"}});
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A bigint parameter refuses a fraction") {
  const SampleDatabase server(
      BackEnd::Postgres,
      "CREATE FUNCTION same(big bigint) RETURNS TABLE(id bigint) LANGUAGE sql AS 'SELECT $1'");
  const struct {
    Variant given;
    const char* id;  // null: refused
  } cases[] = {{5'000'000'000.0, "5000000000"}, {"-7", "-7"}, {1.5, nullptr}, {"1.5", nullptr}};
  for (const auto& [given, id] : cases) {
    CAPTURE(given.text());
    const NamedClient infos = made(createParameterValueInfos);
    give(infos, "big", given);
    const TestReport report;
    const ClientTables shop(report.document());
    const HRESULT status = shop.addProcedure("same", server, infos.get());
    CHECK((status == S_OK) == (id != nullptr));
    if (id)
      CHECK(shop.rows({"same.id"}) == TextRows{{id}});
    else
      CHECK(TakeDescription(status) == "DB Error: Invalid parameter values");
  }
}

// On its way there it is a date-time without a day.
TEST_CASE("A time alone reaches the time of a stored procedure") {
  const SampleDatabase server(
      BackEnd::Postgres,
      "CREATE FUNCTION at(moment time) RETURNS TABLE(id text) LANGUAGE sql AS 'SELECT $1::text'");
  const TestReport report;
  const ClientTables shop(report.document());
  // An automation date counts in days, so 0.5 is half a day: noon, or 12:00:00.
  addWithValues(shop, server, "at", {{"moment", Variant::date(0.5)}});
  CHECK(shop.rows({"at.id"}) == TextRows{{"12:00:00"}});
}

TEST_CASE("The texts of a stored procedure keep 255 letters of any script") {
  // 254 letters and a different last one make 255. In UTF-8 each of them takes two bytes, 510 in
  // all, so a limit that counted bytes would cut the text, and the loss of even the last letter
  // would show.
  const SampleDatabase server(BackEnd::Postgres,
                              "CREATE FUNCTION words() RETURNS TABLE(long text) LANGUAGE sql AS "
                              "$$ SELECT repeat('Ж', 254) || 'ß' $$;");
  const TestReport report;
  const ClientTables shop(report.document());
  REQUIRE(shop.addProcedure("words", server) == S_OK);
  CHECK(shop.rows({"words.long"}) == server.query("SELECT * FROM words()"));
}

TEST_CASE("A stored procedure without values names the parameter that lacks one where nobody can be asked") {
  // With a display, the test starts itself again in surroundings without one and leaves the checks
  // to that run. The pattern has to match the start of this test's own title, so the two must be
  // changed together.
  if (hasDisplay()) {
    CHECK_NOTHROW(runWithoutDisplay("A stored procedure without values*"));
    return;
  }
  const SampleDatabase server(BackEnd::Postgres, kProcedure);
  const TestReport report;
  const ClientTables shop(report.document());
  const HRESULT status = shop.addProcedure("above", server);
  // Both parameters lack a value; the message names the first of them.
  CHECK(TakeDescription(status) == "The parameter \"lowest\" has no value.");
}
