// Cross-tabs as clients make and change them.
#include "automation/structure/specified_groups.h"
#include "client/Application.h"
#include "client/CrossTabGroup.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/Database.h"
#include "client/DatabaseTables.h"
#include "client/FieldDefinition.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/Report.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SummaryFieldDefinition.h"
#include "engine/grids/object/cross_tab_object.h"
#include "output/print/pdf_pages.h"
#include "platform/com/safe_array.h"
#include "platform/window/application.h"
#include "report/definition/change.h"
#include "support/handles.h"
#include "support/kept_report.h"
#include "support/sqlite_rows.h"

using namespace vr;
using namespace vr::client;

namespace {

// Orders of a country, a city, an amount and a memo, in a report that shows nothing else.
struct ClientCrossTab {
  // Members are initialised in the order they are declared, and each needs those before it: the
  // document gives the report, the report its footer, and the footer makes the cross-tab. The
  // engine reference comes last because it takes object 0 of the section, which is there only once
  // AddCrossTabObject has run. Tests change the cross-tab through the client handle and look at
  // the same object from inside through the engine reference.
  KeptReport test;
  const client::Report report = handleOf<client::Report>(test.document());
  const client::Section footer = report.Sections()["RF"];
  const CrossTabObject crossTab = footer.AddCrossTabObject(0, 0);
  RDCrossTabObject& engine = static_cast<RDCrossTabObject&>(
      *test.definition().GetSection(AreaKind::Report, 0, 0, false)->GetObjects()[0]);

  // How far it has come: "Country City / Id : Amount", rows, columns and summaries.
  std::string shape() const {
    // Row names end with a space and the later names begin with one, so an empty part leaves no
    // gap: one row and one summary give "{O.Country} / : {O.Amount}", and a cross-tab without any
    // gives "/ :".
    std::string text;
    for (const CrossTabGroup& row : crossTab.RowGroups()) text += row.Field().Name() + " ";
    text += "/";
    for (const CrossTabGroup& column : crossTab.ColumnGroups()) text += " " + column.Field().Name();
    text += " :";
    for (const SummaryFieldDefinition& summary : crossTab.SummaryFields())
      text += " " + summary.SummarizedField().as<FieldDefinition>().Name();
    return text;
  }
  // The codes of which hosts hear, but for those that count the uses of fields.
  std::string changes(const std::function<void()>& change) {
    // Codes from the set-up or an earlier call are dropped first, so that the result holds only
    // what this change sends.
    test.changes.clear();
    change();
    std::string codes;
    // Order and repeats are kept, so a change that is told twice gives "1004 1004" and does not
    // pass for "1004". An empty string means that hosts heard of nothing but uses of fields.
    for (int32_t code : test.changes)
      if (code != ChangeFieldUsed && code != ChangeFieldUnused)
        codes += (codes.empty() ? "" : " ") + std::to_string(code);
    return codes;
  }
};

}  // namespace

TEST_CASE_FIXTURE(ClientCrossTab,
                  "A cross-tab makes room for a frame that a client gives one of its objects") {
  crossTab.SummaryFields().Add("{O.Amount}");
  RDReportObject& cell = *engine.GetDefinition().GetCellAt(0)->GetObjectAt(0);
  // The size is copied before the shadow is set, as the cross-tab is expected to grow in both
  // directions from a change to an object inside one of its cells.
  const Size before = engine.GetSize();
  handleOf<client::ReportObject>(*cell.GetProxy()).setHasDropShadow(true);
  CHECK(engine.GetWidth() > before.cx);
  CHECK(engine.GetHeight() > before.cy);
}

TEST_CASE("A client designs a cross-tab, whose printed cells are what SQL counts") {
  const TestFolder folder;
  const std::string data = folder / "sales.db", design = folder / "sales.rpt", pdf = folder / "sales.pdf";
  SqliteDatabase database(data);
  // The remainder of i by 3 picks the country and that of i / 3 the size: i = 1 gives "Peru " and
  // A, i = 3 gives "Chile" and B. The pairs repeat after 9 records, so 90 records put ten in each
  // of the nine cells and none is empty.
  database.execute(
      "CREATE TABLE sales(country VARCHAR(20), size VARCHAR(5), pieces INTEGER);"
      "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 90)"
      "INSERT INTO sales SELECT substr('ChilePeru Cuba ', i % 3 * 5 + 1, 5), char(65 + i / 3 % 3), i * i % "
      "11 "
      "FROM n");
  const Application application = Application::create();
  {
    // The report is designed and saved in a scope of its own, so the checks after it work on a
    // report opened from the file and not on this handle.
    const client::Report report = application.NewReport();
    report.Database().Tables().Add("sales", {}, {}, {}, "XQSODBC.DLL", data);
    // All sections are hidden and only the report footer is shown again, which leaves the
    // cross-tab as the only source of text on the printed page.
    for (const client::Section& section : report.Sections()) section.setSuppress(true);
    const client::Section footer = report.Sections()["RF"];
    footer.setSuppress(false);
    const CrossTabObject sales = footer.AddCrossTabObject(500, 300);
    sales.setName("Sales");
    sales.RowGroups().Add("{sales.country}");
    // The descending order makes the columns run C, B, A, which tells a kept sort direction from
    // the ascending one.
    sales.ColumnGroups().Add("{sales.size}").setSortDirection(vrDescendingOrder);
    sales.SummaryFields().Add("{sales.pieces}");
    // The high bit marks a system colour and the low bits hold its index. COLOR_WINDOW is 5, so
    // the value is 0x80000005.
    sales.setRowGrandTotalColor(0x80000000 | COLOR_WINDOW);
    // The cross-tab starts 300 below the top of the footer and grows with its groups, so the
    // footer has to reach at least to its lower edge.
    CHECK(footer.Height() >= sales.Top() + sales.Height());
    report.Save(design);
  }
  const client::Report report = application.OpenReport(design);
  const CrossTabObject sales = report.Sections()["RF"].ReportObjects()["Sales"].as<CrossTabObject>();
  CHECK(sales.Left() == 500);
  // Client collections count from 1, so this is the first column group. The engine's own group
  // options count from 0.
  CHECK(sales.ColumnGroups()[1].SortDirection() == vrDescendingOrder);
  // After saving and opening, the colour reads as the RGB value that the system has for the index,
  // no longer as the index with its high bit.
  CHECK(sales.RowGrandTotalColor() == uint32_t(GetSysColor(COLOR_WINDOW)));
  report.setDisplayProgressDialog(false);
  // The printer and its output file are chosen before PrintOut, since the text of that file is
  // what the test compares.
  report.SelectPrinter("PDF", "PDF", pdf);
  report.PrintOut(false);

  std::vector<std::string> expected{"C B A Total"};
  // The query takes every record twice, once under its country and once under 'Total', so one
  // GROUP BY yields the country rows and the grand total. The ordering term c = 'Total' is 0 for
  // countries and 1 for the total, which puts the total last. trim removes the padding of "Peru "
  // and "Cuba ". The first row comes to "Chile 35 41 44 120", for sizes C, B and A and their sum.
  for (auto& row : database.query(
           "WITH sums AS (SELECT trim(country) AS c, size AS s, pieces AS p FROM sales UNION ALL "
           "SELECT 'Total', size, pieces FROM sales)"
           "SELECT c, printf('%d', sum(p) FILTER (WHERE s = 'C')), printf('%d', sum(p) FILTER (WHERE s = "
           "'B')), printf('%d', sum(p) FILTER (WHERE s = 'A')), printf('%d', sum(p)) "
           "FROM sums GROUP BY c ORDER BY c = 'Total', c"))
    expected.push_back(row[0] + " " + row[1] + " " + row[2] + " " + row[3] + " " + row[4]);
  const std::vector<std::vector<std::string>> pages = linesOfPdf(pdf);
  // The page count must hold before pages[0] is read, so a failure here ends the test.
  REQUIRE(pages.size() == 1);
  CHECK(pages[0] == expected);
}

TEST_CASE("Groups that get another field of numbers are named with the decimals of that") {
  const TestFolder folder;
  const std::string data = folder / "goods.db", pdf = folder / "goods.pdf";
  SqliteDatabase(data).execute(
      "CREATE TABLE goods(pieces INTEGER, weight NUMERIC(8, 2)); INSERT INTO goods VALUES (5, 7)");
  const client::Report report = Application::create().NewReport();
  report.Database().Tables().Add("goods", {}, {}, {}, "XQSODBC.DLL", data);
  for (const client::Section& section : report.Sections()) section.setSuppress(true);
  const client::Section footer = report.Sections()["RF"];
  footer.setSuppress(false);
  const CrossTabObject table = footer.AddCrossTabObject(0, 0);
  // The groups start with the fields the other way round and swap them below. A name that kept the
  // format of its first field would then show decimals on the wrong axis.
  const CrossTabGroup row = table.RowGroups().Add("{goods.weight}"),
                      column = table.ColumnGroups().Add("{goods.pieces}");
  table.SummaryFields().Add("{goods.pieces}");
  row.setField("{goods.pieces}");
  column.setField("{goods.weight}");
  report.setDisplayProgressDialog(false);
  report.SelectPrinter("PDF", "PDF", pdf);
  report.PrintOut(false);
  // The column is now headed by the weight, 7.00 with two decimals, and the row by the pieces, 5
  // with none. The other fives are the cell and its totals, all from the single record.
  CHECK(linesOfPdf(pdf)[0] == std::vector<std::string>{"7.00 Total", "5 5 5", "Total 5 5"});
}

TEST_CASE("A cross-tab shows the whole of its dates and times") {
  const TestFolder folder;
  const std::string data = folder / "sent.db", pdf = folder / "sent.pdf";
  SqliteDatabase(data).execute(
      "CREATE TABLE sent(country VARCHAR(20), at TIMESTAMP);"
      "INSERT INTO sent VALUES ('Chile', '2024-12-10 10:30:00'), ('Peru', '2024-12-11 11:45:00')");
  const client::Report report = Application::create().NewReport();
  report.Database().Tables().Add("sent", {}, {}, {}, "XQSODBC.DLL", data);
  for (const client::Section& section : report.Sections()) section.setSuppress(true);
  const client::Section footer = report.Sections()["RF"];
  footer.setSuppress(false);
  const CrossTabObject last = footer.AddCrossTabObject(0, 0);
  last.RowGroups().Add("{sent.country}");
  last.SummaryFields().Add("{sent.at}");
  // A maximum of timestamps is itself a timestamp, so each cell has a full date and time to show.
  // Without column groups there is just the Total column, and the grand total is the later of the
  // two, that of Peru.
  last.SummaryFields()[1].setSummaryType(vrSTMaximum);
  report.setDisplayProgressDialog(false);
  report.SelectPrinter("PDF", "PDF", pdf);
  report.PrintOut(false);
  CHECK(linesOfPdf(pdf)[0] == std::vector<std::string>{"Total", "Chile 12/10/2024 10:30:00AM",
                                                       "Peru 12/11/2024 11:45:00AM",
                                                       "Total 12/11/2024 11:45:00AM"});
}

TEST_CASE_FIXTURE(ClientCrossTab, "Groups and summaries come and go by position") {
  crossTab.RowGroups().Add("{O.Country}");
  crossTab.RowGroups().Add("{O.City}");
  crossTab.RowGroups().Add("{O.Id}");
  crossTab.ColumnGroups().Add("{O.Id}");
  crossTab.SummaryFields().Add("{O.Amount}");
  crossTab.SummaryFields().Add("{O.City}");
  // Field O.Id stands in the rows and the columns at once. The kind of summary follows the type of
  // the field: the number is summed and the text is counted.
  CHECK(shape() == "{O.Country} {O.City} {O.Id} / {O.Id} : {O.Amount} {O.City}");
  CHECK(crossTab.SummaryFields()[1].SummaryType() == vrSTSum);
  CHECK(crossTab.SummaryFields()[2].SummaryType() == vrSTCount);

  // These handles hold a position and not a group. When group 1 is deleted, O.Id moves from
  // position 3 to 2, so the second handle now names O.Id, and the third has no group left and
  // fails when it is read or set.
  const CrossTabGroup second = crossTab.RowGroups()[2], third = crossTab.RowGroups()[3];
  crossTab.RowGroups().Delete(1);
  CHECK(second.Field().Name() == "{O.Id}");
  CHECK(failureOf([&] { third.SortDirection(); }) == "DISP_E_BADINDEX");
  CHECK(failureOf([&] { third.setBackColor(1); }) == "DISP_E_BADINDEX");
  crossTab.SummaryFields().Delete(1);
  // Deletion has left O.City as row group 1, and only that position takes the new field.
  crossTab.RowGroups()[1].setField("{O.Country}");
  CHECK(shape() == "{O.Country} {O.Id} / {O.Id} : {O.City}");
}

TEST_CASE("A cross-tab loses only what it shows of a column that has gone") {
  const struct {
    const char *column, *left;  // Without groups, or without summaries, it shows nothing.
  } cases[] = {{"O.Country", "{O.City} / {O.Id} : {O.Amount}"},
               {"O.Id", "{O.Country} {O.City} / : {O.Amount} {O.Country}"},
               {"O.Amount", "{O.Country} {O.City} / {O.Id} : {O.Country}"}};
  for (const auto& c : cases) {
    CAPTURE(c.column);
    // Dropping a column changes the report for good, so each case makes a new one. O.Country is
    // both a row group and a summary, and its loss takes both away.
    const ClientCrossTab made;
    for (const char* row : {"{O.Country}", "{O.City}"}) made.crossTab.RowGroups().Add(row);
    made.crossTab.ColumnGroups().Add("{O.Id}");
    for (const char* summed : {"{O.Amount}", "{O.Country}"}) made.crossTab.SummaryFields().Add(summed);
    made.test.database().dropColumn(c.column);
    // The object must still be there before its shape is read through the handle. Losing O.Id
    // empties the columns, yet rows and summaries are enough for the cross-tab to stay.
    REQUIRE(made.footer.ReportObjects().Count() == 1);
    CHECK(made.shape() == c.left);
  }
  const ClientCrossTab small;
  small.crossTab.RowGroups().Add("{O.City}");
  small.crossTab.SummaryFields().Add("{O.Amount}");
  // The only summary goes with this column. The row group on O.City remains but has nothing to
  // show, so the whole object leaves the footer.
  small.test.database().dropColumn("O.Amount");
  CHECK(small.footer.ReportObjects().Count() == 0);
}

TEST_CASE_FIXTURE(ClientCrossTab, "Two summaries of one field have types of their own") {
  for (int i = 0; i < 3; ++i) crossTab.SummaryFields().Add("{O.Amount}");
  // Types are set by position while all three summaries share a field. The first must stay a sum,
  // and the second must still be an average after the third becomes a count.
  crossTab.SummaryFields()[2].setSummaryType(vrSTAverage);
  crossTab.SummaryFields()[3].setSummaryType(vrSTCount);
  CHECK(crossTab.SummaryFields()[1].SummaryType() == vrSTSum);
  CHECK(crossTab.SummaryFields()[2].SummaryType() == vrSTAverage);
}

TEST_CASE_FIXTURE(ClientCrossTab, "What does not fit is refused, and changes nothing") {
  const CrossTabGroup group = crossTab.RowGroups().Add("{O.Country}");
  crossTab.SummaryFields().Add("{O.Amount}");
  const CrossTabGroups rows = crossTab.RowGroups();
  const ObjectSummaryFieldDefinitions summaries = crossTab.SummaryFields();
  const client::Section details = report.Sections()["D"];
  // A one-dimensional array of four strings, counted from 0. It is a valid array of strings but
  // not in the form that named groups take, so it can be refused for two reasons, depending on the
  // sort direction.
  Variant flat;
  const SAFEARRAYBOUND four{4, 0};
  flat.parray = SafeArrayCreate(VT_BSTR, 1, &four);
  flat.vt = VT_ARRAY | VT_BSTR;
  const std::string before = shape();

  // The calls capture the locals above by reference. There is one row group and one summary, so
  // position 2 is just past the end in both collections, and position 0 comes before the first.
  const struct {
    const char* what;
    std::function<void()> call;
    const char* failure;
  } cases[] = {
      {"a cross-tab in the details", [&] { details.AddCrossTabObject(0, 0); }, "Invalid section."},
      {"a group of memos", [&] { rows.Add("{O.Note}"); }, "E_INVALIDARG"},
      {"a group of nothing", [&] { rows.Add("{O.Nothing}"); }, "E_INVALIDARG"},
      {"its field becomes a memo", [&] { group.setField("{O.Note}"); }, "E_INVALIDARG"},
      {"group 0", [&] { rows.Item(0); }, "DISP_E_BADINDEX"},
      {"the grand total", [&] { rows.Delete(2); }, "DISP_E_BADINDEX"},
      {"the order of the records", [&] { group.setSortDirection(vrOriginalOrder); }, "E_INVALIDARG"},
      {"no order", [&] { group.setSortDirection(VRSortDirection(4)); }, "E_INVALIDARG"},
      {"named groups in ascending order", [&] { group.setSpecifiedGroups(Value(flat)); },
       "vrSpecified is not set for sortDirection"},
      {"a sum of memos", [&] { summaries.Add("{O.Note}"); }, "Invalid field name."},
      {"summary 2", [&] { summaries.Delete(2); }, "DISP_E_BADINDEX"},
  };
  for (auto& row : cases) {
    INFO(row.what);
    // The inner check compares the failure and the outer one the codes, so a call that fails only
    // after telling hosts of a change does not pass.
    CHECK(changes([&] { CHECK(failureOf(row.call) == row.failure); }) == "");
  }
  CHECK(shape() == before);

  // With the specified order set, the first reason to refuse the array is gone, and the same call
  // now fails for the form of the array itself.
  group.setSortDirection(vrSpecifiedOrder);
  CHECK(failureOf([&] { group.setSpecifiedGroups(Value(flat)); }) == "E_INVALIDARG");
}

TEST_CASE_FIXTURE(ClientCrossTab, "Conditions are those of the field's type") {
  test.addFormula("Day", "Date(2000, 1, 1) + {O.Id}");
  test.addFormula("Hour", "Time(1, {O.Id}, 0)");
  const CrossTabGroup group = crossTab.RowGroups().Add("{@Day}");
  group.setCondition(vrGCQuarterly);
  CHECK(group.Condition() == vrGCQuarterly);
  // The type of the field limits the conditions: a date has no hours. The refused call leaves the
  // quarterly condition as it was.
  CHECK(failureOf([&] { group.setCondition(vrGCByHour); }) == "E_INVALIDARG");
  CHECK(group.Condition() == vrGCQuarterly);
  group.setField("{@Hour}");
  CHECK(group.Condition() == vrGCBySecond);  // A time has no quarters.
  CHECK(failureOf([&] { group.setCondition(vrGCMonthly); }) == "E_INVALIDARG");
  group.setCondition(vrGCByHour);
  // Going back to a date does not bring back the quarters set earlier. A change of field type
  // starts again from the finest condition of the new type, days for a date as seconds for a time.
  group.setField("{@Day}");
  CHECK(group.Condition() == vrGCDaily);
  group.setField("{O.City}");
  group.setCondition(vrGCMonthly);
  CHECK(group.Condition() == vrGCDaily);  // 0 stands for a field without conditions
}

TEST_CASE_FIXTURE(ClientCrossTab, "A condition on true and false is saved, and ends with another order") {
  test.addFormula("Even", "{O.Id} mod 2 = 0");
  const CrossTabGroup group = crossTab.RowGroups().Add("{@Even}");
  group.setCondition(vrGCToYes);
  // The condition is read from the saved report through the engine, whose groups count from 0, so
  // it is known to survive the file and not just the open document. The reread report must outlive
  // the reference into it.
  const auto saved = test.reread();
  const auto& object = static_cast<RDCrossTabObject&>(
      *saved->definition().GetSection(AreaKind::Report, 0, 0, false)->GetObjects()[0]);
  CHECK(object.GetDefinition().GetGroupOptions(Axis::Rows, 0)->GetCondition() == 1);
  group.setSortDirection(group.SortDirection());  // as a client does that copies a group's settings
  CHECK(group.Condition() == vrGCToYes);
  // Only a different direction ends the condition. Setting the direction that the group already
  // has, as above, must leave it alone.
  group.setSortDirection(vrDescendingOrder);
  CHECK(group.Condition() == vrGCAnyValue);
}

TEST_CASE_FIXTURE(ClientCrossTab, "The order of the records ends with the condition that needed it") {
  test.addFormula("Even", "{O.Id} mod 2 = 0");
  const CrossTabGroup group = crossTab.RowGroups().Add("{@Even}");
  group.setCondition(vrGCToYes);
  // The test runs once for each subcase, each time with a new cross-tab, so both ways of ending
  // the condition must lead to the same ascending order by themselves.
  SUBCASE("for any value") {
    group.setCondition(vrGCAnyValue);
  }
  SUBCASE("for a field without it") {
    group.setField("{O.City}");
  }
  CHECK(group.SortDirection() == vrAscendingOrder);
}

TEST_CASE_FIXTURE(ClientCrossTab, "Hosts hear of each change once, and of none that changes nothing") {
  const CrossTabGroup group = crossTab.RowGroups().Add("{O.Country}");
  // A footer with height to spare need not grow with the cross-tab, so no code for the section
  // mixes with those expected below.
  footer.setHeight(10'000);
  const struct {
    const char* what;
    std::function<void()> change;
    std::string codes;
  } rows[] = {
      {"the grid", [&] { crossTab.setEnableShowGrid(false); }, "1035"},
      {"margins", [&] { crossTab.setEnableShowCellMargins(false); }, "1035"},
      {"empty rows", [&] { crossTab.setEnableSuppressEmptyRows(true); }, "1004"},
      {"grand totals", [&] { crossTab.setEnableSuppressRowGrandTotals(true); }, "1004"},
      {"row labels", [&] { crossTab.setEnableRepeatRowLabels(true); }, "1020"},
      {"a colour", [&] { crossTab.setRowGrandTotalColor(0x80000005); }, "1020"},
      {"a group's colour", [&] { group.setBackColor(0xFF); }, "1004"},
      {"a group's order", [&] { group.setSortDirection(vrDescendingOrder); }, "1004"},
      {"a group's label", [&] { group.setEnableSuppressLabel(true); }, "1004"},
  };
  for (auto& row : rows) {
    INFO(row.what);
    CHECK(changes(row.change) == row.codes);
    // The same change is made a second time. The value is then already set, so hosts must hear
    // nothing.
    CHECK(changes(row.change) == "");
  }
  // In the open report the system colour keeps its index form, unlike after a save.
  CHECK(crossTab.RowGrandTotalColor() == 0x80000005);
  const RDValueRangeList south{{{"South", "{O.Country} = 'Chile'"}}};
  // Named groups are taken only in the specified order. It is set outside the call to changes, so
  // its own code is not counted with theirs.
  group.setSortDirection(vrSpecifiedOrder);
  CHECK(changes([&] { group.setSpecifiedGroups(Value(arrayOfGroups(&south))); }) == "1004");
  CHECK(*engine.GetDefinition().GetGroupOptions(Axis::Rows, 0)->GetSpecifiedGroups() == south);
  // The grand totals were switched off in the loop above. What the client calls row grand totals,
  // the engine's style keeps under the column axis.
  CHECK(engine.GetStyle().HidesGrandTotal(Axis::Columns));
  CHECK(changes([&] { crossTab.RowGroups().Add("{O.City}"); }) == "1004");
  CHECK(changes([&] { crossTab.SummaryFields().Add("{O.Amount}"); }) == "1004");
  CHECK(changes([&] { crossTab.RowGroups().Delete(1); }) == "1004");

  // Now the footer has no height to spare, so a further row makes it grow and hosts hear of that
  // first. The cross-tab stands at the top, so both end up equally high.
  footer.setHeight(0);
  CHECK(changes([&] { crossTab.RowGroups().Add("{O.City}"); }).starts_with("1000"));
  CHECK(footer.Height() == crossTab.Height());
}

TEST_CASE_FIXTURE(ClientCrossTab, "Named groups that a client gives head their rows") {
  const CrossTabGroup group = crossTab.RowGroups().Add("{O.Country}");
  crossTab.SummaryFields().Add("{O.Id}");
  group.setSortDirection(vrSpecifiedOrder);
  // Countries C and D meet neither condition and keep rows under their own names beside First and
  // Last. The four sums 38, 92, 34 and 46 make the total of 210.
  const RDValueRangeList names{{{"Last", "{O.Country} = 'E'"}, {"First", "{O.Country} < 'C'"}}};
  group.setSpecifiedGroups(Value(arrayOfGroups(&names)));
  report.Sections()["D"].setSuppress(true);
  CHECK(test.pages() == "38.00 92.00 34.00 46.00 210.00 Total D C First Last Total");
}

TEST_CASE_FIXTURE(ClientCrossTab, "A host that reads the pages at each notice has those of the last change") {
  crossTab.RowGroups().Add("{O.Country}");
  crossTab.SummaryFields().Add("{O.Id}");
  report.Sections()["D"].setSuppress(true);
  const std::string before = test.pages();
  crossTab.ColumnGroups().Add("{O.City}");
  crossTab.SummaryFields().Add("{O.Amount}");
  std::string read;
  // The listener is set after the additions, so it hears only the deletions. Each notice
  // overwrites the text, and the last one must find the pages as they were before the additions. A
  // notice sent ahead of its change, or pages kept from before it, would leave the deleted column
  // in the text.
  test.onChange = [&](int32_t code, QMChangeData*) {
    if (code == ChangeObjectContent) read = test.pages();
  };
  crossTab.SummaryFields().Delete(2);
  crossTab.ColumnGroups().Delete(1);
  CHECK(read == before);
}

TEST_CASE_FIXTURE(ClientCrossTab,
                  "In the format event of its section, only what all objects share can change") {
  const CrossTabGroup group = crossTab.RowGroups().Add("{O.Country}");
  crossTab.SummaryFields().Add("{O.Amount}");
  const std::function<void()> refused[] = {
      [&] { crossTab.setEnableShowGrid(false); },
      [&] { crossTab.setEnableSuppressEmptyRows(true); },
      [&] { crossTab.setRowGrandTotalColor(1); },
      [&] { crossTab.RowGroups().Add("{O.City}"); },
      [&] { crossTab.RowGroups().Delete(1); },
      [&] { crossTab.SummaryFields().Delete(1); },
      [&] { group.setBackColor(1); },
      [&] { group.setEnableSuppressLabel(true); },
  };
  RDSection& section = *engine.GetSection();
  // Formatting is entered before the event scope opens, and the scope closes before formatting is
  // left, so the two are nested as they are taken.
  section.EnterFormatting();
  {
    const RDSection::FormatEventScope event(section);
    for (auto& change : refused) CHECK(failureOf(change) == "E_ACCESSDENIED");
    // The position is something that all objects have, so it can be set even here, while the
    // cross-tab's own settings, groups and summaries are refused.
    crossTab.setTop(200);
    CHECK(crossTab.Top() == 200);
    CHECK(crossTab.Kind() == vrCrossTabObject);
  }
  section.LeaveFormatting();
  // The refused calls have left no trace: the grid is still shown, and neither the groups nor the
  // summary have changed.
  CHECK(crossTab.EnableShowGrid());
  CHECK(shape() == "{O.Country} / : {O.Amount}");
}
