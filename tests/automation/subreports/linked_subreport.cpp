/*
 * Builds reports with subreports through client handles over SQLite files and compares the lines
 * on their pages with what the data should give. Links, parameters, queries and options are set by
 * clients, or by the designer's link items submitted as a command. Several cases look at a report,
 * change it and look again, so nothing kept from the first look may show in the second. The lines
 * come from a new page source for each look, and in one case also from a printed PDF.
 */
#include "client/FieldObject.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/Report.h"
#include "client/viewer/page_source.h"
#include "designer/experts/subreport/link_items.h"
#include "framework/print/printer.h"
#include "output/print/pdf_pages.h"
#include "report/document/report_document.h"
#include "report/document/report_template.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/orders_database.h"
#include "support/report_over_table.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// Walks a page from top to bottom of its structure: for each object first its own lines, then the
// sheets of the subreport it holds. The rows of a subreport thus follow directly after the objects
// that stand before it, which is the order the expected lists are written in.
void addLines(const PageSheet& sheet, std::vector<std::string>& lines) {
  for (const PageSection& section : sheet.sections)
    for (const PageObject& object : section.objects) {
      // Just the first text of a line counts, so a line made of several pieces would be compared
      // by its beginning.
      for (const PageLine& line : object.lines) lines.push_back(line.texts.at(0).text);
      for (const PageSheet& subreport : object.subreport) addLines(subreport, lines);
    }
}

// Makes a page source for each call, so the pages are formed from the report as it is now. The
// number of the last page is asked once, before the first page is fetched.
std::vector<std::string> linesFor(const client::Report& report) {
  client::PageSource viewer(report.get());
  std::vector<std::string> lines;
  for (int32_t page = 1, last = viewer.GetLastPageNumber({}); page <= last; ++page)
    addLines(viewer.GetPage({}, page), lines);
  return lines;
}

}  // namespace

TEST_CASE("A linked subreport that clients have made shows the rows of each record") {
  const TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 70);
  const Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  // The document has to be set up as a new one before a client handle uses its sections and
  // tables.
  REQUIRE(document->OnNewDocument());

  const auto addTable = [&](const client::Report& to, const char* table) {
    to.Database().Tables().Add(table, {}, {}, {}, "x2sodbc.dll", folder / "orders.db");
  };
  const auto report = handleOf<client::Report>(*document);
  addTable(report, "Customers");
  // Sorts by the first field of the first table, the id. This gives the rows the same order as the
  // ORDER BY id in the expected lines.
  const auto sortById = [](const client::Report& of) {
    of.RecordSortFields().Add(of.Database().Tables()[1].Fields()[1], vrAscendingOrder);
  };
  sortById(report);
  const client::Section details = report.Sections()["D"];
  details.AddFieldObject("{Customers.Name}", 0, 0);
  const client::SubreportObject shown = details.AddSubreportObject("Orders", 0, 300);
  const client::Report orders = shown.OpenSubreport();
  addTable(orders, "Orders");
  orders.Sections()["D"].AddFieldObject("{Orders.Product}", 0, 0);
  sortById(orders);
  // With Least at 3 the selection keeps quantities of 1 and from 3 up, which for whole numbers
  // means all but 2. The query for the expected lines says the same as quantity <> 2.
  orders.ParameterFields().Add("Least", vrNumberField).SetCurrentValue(3);
  orders.setRecordSelectionFormula("{Orders.Quantity} = 1 or {Orders.Quantity} >= {?Least}");
  // For each customer the subreport now shows just the orders whose customer is that record's id,
  // in addition to its own selection.
  shown.Links().Add("{Customers.Id}", "{Orders.Customer}");

  report.setDisplayProgressDialog(false);
  // Prints to the same PDF file, reads it back and joins the lines of all pages, so that page
  // breaks do not matter for the comparison.
  const auto printed = [&] {
    report.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", folder / "orders.pdf");
    report.PrintOut(false);
    std::vector<std::string> lines;
    for (const auto& page : linesOfPdf(folder / "orders.pdf"))
      lines.insert(lines.end(), page.begin(), page.end());
    return lines;
  };
  // The link is the left part of a condition, and the id of the customer is put behind it. For
  // customer 7, "customer = " becomes customer = 7, the orders of that customer. "0 < " becomes 0
  // < 7, which is true for each positive id and so lists the orders of all customers under each
  // name.
  const auto expected = [&](const std::string& link) {
    std::vector<std::string> lines;
    for (const auto& customer : database.query("SELECT id, name FROM customers ORDER BY id")) {
      lines.push_back(customer[1]);
      for (const auto& order : database.query("SELECT product FROM orders WHERE quantity <> 2 AND " + link +
                                              customer[0] + " ORDER BY id"))
        lines.push_back(order[0]);
    }
    return lines;
  };
  CHECK(printed() == expected("customer = "));
  // A viewer keeps the orders that were read for the link. They are not all that there are.
  CHECK(linesFor(report) == expected("customer = "));
  RDSubreportObject* const object = *document->GetReportDefinition()->GetSubreportObjects().begin();
  LinkItems links;
  BuildLinkItemsFromSubreport(*object, links);
  // A link without a field of the subreport still exists but selects nothing. Each customer then
  // shows all orders, including those that were not read while the link still selected.
  links.at(0)->SetSubreportField(nullptr);
  must(document->ConfirmAndSubmitCommand(
      MakeSubreportLinksCommand(*document, {&object, 1}, std::move(links))));
  CHECK(linesFor(report) == expected("0 < "));
}

TEST_CASE("Who looks at a report after a program has given its subreport another query sees its records") {
  const TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  database.execute("CREATE TABLE t(k varchar(9)); INSERT INTO t VALUES ('one'), ('two')");
  const Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  REQUIRE(document->OnNewDocument());
  const auto report = handleOf<client::Report>(*document);
  const client::Report inner = report.Sections()["RF"].AddSubreportObject("Inner", 0, 0).OpenSubreport();
  // The report and its subreport show the same table, the report in its details and the subreport
  // in the report footer. So the rows of the report come first, followed by those of the
  // subreport.
  for (const client::Report& each : {report, inner}) {
    each.Database().Tables().Add("t", {}, {}, {}, "x2sodbc.dll", folder / "orders.db");
    each.Sections()["D"].AddFieldObject("{t.k}", 0, 0);
  }
  CHECK(linesFor(report) == std::vector<std::string>{"one", "two", "one", "two"});
  // The condition is added to the query of the subreport alone. The first two lines must stay, and
  // the subreport must read again instead of showing the rows it had before.
  inner.setSQLQueryString(inner.SQLQueryString() + " WHERE \"t\".\"k\" = 'two'");
  CHECK(linesFor(report) == std::vector<std::string>{"one", "two", "two"});
}

TEST_CASE("A subreport's own parameter for several values or ranges can be linked to one for fewer") {
  const TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  // B is the beginning of Bo. A selection that matched a part of the value would let it through as
  // well, and the expected single line would not come out.
  database.execute("CREATE TABLE t(k varchar(9)); INSERT INTO t VALUES ('B'), ('Bo'), ('Cy')");
  const struct {
    bool takesSeveral;
    VRDiscreteOrRangeKind kind;
    const char* selection;
    // Stays false in the rows that leave it out, so there the outer parameter takes one value.
    bool isGivenSeveral = false;
  } rows[] = {
      {true, vrDiscreteValue, "{t.k} in {?Own} and Join ({?Own}) = \"Bo\""},
      {false, vrRangeValue, "{t.k} in {?Own}"},
      {true, vrRangeValue, "{t.k} in {?Own}"},
      {true, vrDiscreteAndRangeValue, "{t.k} in {?Own} [1]", /*isGivenSeveral=*/true},
  };
  // In each row the outer parameter gives Bo, and the subreport's parameter receives it in its own
  // form. Join needs a list, so the single value must arrive as a list of one; a parameter for
  // ranges must get a range that holds just Bo; and [1] takes the first of several.
  for (const auto& row : rows) {
    CAPTURE(std::string(row.selection));
    const client::Report report = client::Application::create().NewReport();
    const client::SubreportObject shown = report.Sections()["RF"].AddSubreportObject("Inner", 0, 0);
    const client::Report inner = shown.OpenSubreport();
    for (const client::Report& each : {report, inner})
      each.Database().Tables().Add("t", {}, {}, {}, "x2sodbc.dll", folder / "orders.db");
    inner.Sections()["D"].AddFieldObject("{t.k}", 0, 0);
    const client::ParameterFieldDefinition given = report.ParameterFields().Add("Given", vrStringField),
                                           own = inner.ParameterFields().Add("Own", vrStringField);
    given.setEnableMultipleValues(row.isGivenSeveral);
    given.AddCurrentValue("Bo");
    own.setEnableMultipleValues(row.takesSeveral);
    own.setDiscreteOrRangeKind(row.kind);
    inner.setRecordSelectionFormula(row.selection);
    // The link goes from parameter to parameter. It adds no condition on a field, so what is
    // selected depends on the formula of the subreport alone.
    shown.Links().Add("{?Given}", "{?Own}");
    report.setDisplayProgressDialog(false);
    CHECK(linesFor(report) == std::vector<std::string>{"Bo"});
    // What it takes for a while, it gives up again. Some of the formulas have a fault meanwhile.
    given.setEnableMultipleValues(true);
    given.setDiscreteOrRangeKind(vrRangeValue);
    // A range from Bo to Bo with both bounds included, which holds the single value Bo.
    given.AddCurrentRange("Bo", "Bo", VRRangeInfo(vrRangeIncludeLowerBound | vrRangeIncludeUpperBound));
    // Whether this look fails depends on the row, so its outcome is not checked. It matters that
    // the report has been formed once with the changed parameter.
    static_cast<void>(failureOf([&] { linesFor(report); }));
    // Puts the outer parameter back to the settings of the row and gives it its value again.
    given.setEnableMultipleValues(row.isGivenSeveral);
    given.setDiscreteOrRangeKind(vrDiscreteValue);
    given.AddCurrentValue("Bo");
    CHECK(linesFor(report) == std::vector<std::string>{"Bo"});
    // The subreport's parameter must still have the settings of the row, whatever it had to take
    // from the outer one in between.
    CHECK(own.EnableMultipleValues() == row.takesSeveral);
    CHECK(own.DiscreteOrRangeKind() == row.kind);
  }
}

TEST_CASE("A report prints again once its linked parameter takes a single value, as its subreport needs") {
  const TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  database.execute("CREATE TABLE t(k varchar(9)); INSERT INTO t VALUES ('Bo'), ('Cy')");
  const client::Report report = client::Application::create().NewReport();
  const client::SubreportObject shown = report.Sections()["RF"].AddSubreportObject("Inner", 0, 0);
  const client::Report inner = shown.OpenSubreport();
  for (const client::Report& each : {report, inner})
    each.Database().Tables().Add("t", {}, {}, {}, "x2sodbc.dll", folder / "orders.db");
  const client::ParameterFieldDefinition given = report.ParameterFields().Add("Given", vrStringField);
  // This link goes from a parameter to a field, and the subreport gets a parameter of its own to
  // carry the value. The formula below uses that parameter.
  shown.Links().Add("{?Given}", "{t.k}");
  // Name() gives the name with its braces, as in {?X}. substr(2) cuts off {? and leaves X}, so the
  // formula ends in a complete {?X}.
  inner.FormulaFields().Add("Title", "\"Of \" + {?" + inner.ParameterFields()[1].Name().substr(2));
  inner.Sections()["D"].AddFieldObject("{@Title}", 0, 0);
  report.setDisplayProgressDialog(false);
  // One value, several, and one again. The title adds the parameter to a text, which works for a
  // single value but not for a list, so the second round has to fail. The third shows that the
  // failure leaves nothing behind.
  for (const bool takesSeveral : {false, true, false}) {
    given.setEnableMultipleValues(takesSeveral);
    given.AddCurrentValue("Bo");
    // New in each round, so a look that fails leaves the list empty and does not show the lines of
    // the round before.
    std::vector<std::string> lines;
    const std::string failure = failureOf([&] { lines = linesFor(report); });
    CHECK(failure.empty() == !takesSeveral);
    CHECK((lines == std::vector<std::string>{"Of Bo"}) == !takesSeveral);
  }
}

TEST_CASE("A link that selects no more does not seem to after the report was opened again") {
  const TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  database.execute("CREATE TABLE t(k int, n int)");
  const auto application = client::Application::create();
  const client::Report report = application.NewReport();
  const client::SubreportObject shown = report.Sections()["RF"].AddSubreportObject("Inner", 0, 0);
  for (const client::Report& each : {report, shown.OpenSubreport()})
    each.Database().Tables().Add("t", {}, {}, {}, "x2sodbc.dll", folder / "orders.db");
  // The links cross over: k of the report selects by n of the subreport, and n selects by k. That
  // is why the first link gives t.n and the second t.k.
  for (const char* field : {"{t.k}", "{t.n}"})
    shown.Links().Add(field, field == std::string("{t.k}") ? "{t.n}" : "{t.k}");
  // Lists the field by which each link selects, in the order of the links. It starts from the
  // report it is given, so it works for the open one and for those that are read back from a file.
  const auto selectingFields = [](const client::Report& of) {
    std::string fields;
    const RDSubreportObject& object =
        **documentOf(of.get()).GetReportDefinition()->GetSubreportObjects().begin();
    for (const auto& link : object.GetPromptingVarLinks()->GetLinks())
      fields += link->GetSubreportField() ? link->GetSubreportField()->GetFormulaName() + " " : "none ";
    return fields;
  };
  CHECK(selectingFields(report) == "t.n t.k ");
  RDReportDocument& document = documentOf(report.get());
  RDSubreportObject* const object = *document.GetReportDefinition()->GetSubreportObjects().begin();

  // The oldest reports do not say by which field a link selects. Only its condition does.
  RDPromptingVarLinkItem& link = *object->GetPromptingVarLinks()->GetLinks()[0];
  RDFieldDefinition* const selected = link.GetSubreportField();
  // The field is taken away for the time of saving and then put back, while the condition of the
  // link stays. On opening, the field has to be found again from that condition.
  link.SetSubreportField(nullptr);
  report.Save(folder / "old.rpt");
  link.SetSubreportField(selected);
  CHECK(selectingFields(application.OpenReport(folder / "old.rpt")) == "t.n t.k ");

  LinkItems links;
  BuildLinkItemsFromSubreport(*object, links);
  // Here the field is removed by a command, as a user would do it, and not just on the link item.
  // The link then selects nothing, and after saving and opening it must not get a field back.
  links.at(0)->SetSubreportField(nullptr);
  must(document.ConfirmAndSubmitCommand(MakeSubreportLinksCommand(document, {&object, 1}, std::move(links))));
  CHECK(selectingFields(report) == "none t.k ");
  report.Save(folder / "linked.rpt");
  CHECK(selectingFields(application.OpenReport(folder / "linked.rpt")) == "none t.k ");
}

TEST_CASE("A subreport stays linked by a column that the options of both reports convert") {
  const TestFolder folder;
  SqliteDatabase database(folder / "visits.db");
  database.execute(
      "CREATE TABLE visits(id int, at timestamp);"
      "INSERT INTO visits VALUES (1, '2024-05-01 09:00:00'), (2, '2024-05-01 17:30:00'),"
      "                          (3, '2024-05-02 09:00:00')");
  const Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  REQUIRE(document->OnNewDocument());
  const auto report = handleOf<client::Report>(*document);
  const client::SubreportObject shown = report.Sections()["D"].AddSubreportObject("Same moment", 0, 300);
  const client::Report inner = shown.OpenSubreport();
  // Both reports read the same table and sort it by id. The subreport stands in the details, so it
  // is shown once for each visit.
  for (const client::Report& one : {report, inner}) {
    one.Database().Tables().Add("visits", {}, {}, {}, "x2sodbc.dll", folder / "visits.db");
    one.RecordSortFields().Add(one.Database().Tables()[1].Fields()[1], vrAscendingOrder);
  }
  inner.Sections()["D"].AddFieldObject("{visits.id}", 0, 0);
  shown.Links().Add("{visits.at}", "{visits.at}");

  report.setDisplayProgressDialog(false);
  using Lines = std::vector<std::string>;
  // As moments or as texts the three visits all differ, and each finds itself. As dates visits 1
  // and 2 fall on the same day, so both show 1 and 2, and visit 3 shows itself: 1 2 1 2 3. The
  // last row goes back to the first option.
  for (const auto& [type, expected] : {std::pair{vrKeepDateTimeType, Lines{"1", "2", "3"}},
                                       {vrConvertDateTimeToDate, {"1", "2", "1", "2", "3"}},
                                       {vrConvertDateTimeToString, {"1", "2", "3"}},
                                       {vrKeepDateTimeType, {"1", "2", "3"}}}) {
    CAPTURE(type);
    // Both options change before the next look, because the link compares a value of the report
    // with a column of the subreport and both must be converted alike.
    report.setConvertDateTimeType(type);
    inner.setConvertDateTimeType(type);
    CHECK(linesFor(report) == expected);
  }
}

TEST_CASE("A subreport without its total shows at once what the total's table has kept out") {
  const TestFolder folder;
  SqliteDatabase database(folder / "shop.db");
  database.execute(
      "CREATE TABLE goods(id int); INSERT INTO goods VALUES (1), (2), (3);"
      "CREATE TABLE sales(good int, amount int); INSERT INTO sales VALUES (2, 5)");
  const Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  REQUIRE(document->OnNewDocument());
  const auto report = handleOf<client::Report>(*document);
  const client::Report inner = report.Sections()["RF"].AddSubreportObject("Sold", 0, 0).OpenSubreport();
  const auto addTable = [&](const client::Report& to, const char* table) {
    to.Database().Tables().Add(table, {}, {}, {}, "x2sodbc.dll", folder / "shop.db");
  };
  addTable(report, "goods");
  addTable(inner, "goods");
  addTable(inner, "sales");
  const client::DatabaseTables tables = inner.Database().Tables();
  // An equal join keeps a good only if it has a sale. With the one sale of good 2, goods 1 and 3
  // drop out as long as the table of sales is read.
  inner.Database().Links().Add(tables[1], tables[2], "{goods.id}", "{sales.good}", vrJTEqual,
                               vrLTLookupParallel, false, -1);
  for (const client::Report& one : {report, inner}) one.Sections()["D"].AddFieldObject("{goods.id}", 0, 0);
  const client::Section footer = inner.Sections()["RF"];
  // The total is the only object in the subreport that uses the sales, so the join depends on it.
  const client::FieldObject sold = footer.AddSummaryFieldObject("{sales.amount}", vrSTSum, 0, 0);

  report.setDisplayProgressDialog(false);
  using Lines = std::vector<std::string>;
  // The report's own goods 1, 2, 3 come first, then the subreport with good 2 and the total 5.
  CHECK(linesFor(report) == Lines{"1", "2", "3", "2", "5"});
  footer.DeleteObject(sold);
  // Without the total nothing needs the sales, so the join falls away and the subreport shows all
  // three goods. The rows read for the first look do not suffice for that.
  CHECK(linesFor(report) == Lines{"1", "2", "3", "1", "2", "3"});
}

TEST_CASE("A subreport that sorts by its title follows its new name") {
  const SampleDatabase shop(BackEnd::Sqlite, "CREATE TABLE t(k varchar(5)); INSERT INTO t VALUES ('a'), ('b')");
  const client::Report report = newReportOver(shop, "t");
  report.setDisplayProgressDialog(false);
  const client::SubreportObject shown = report.Sections()["RF"].AddSubreportObject("a", 0, 0);
  const client::Report inner = shown.OpenSubreport();
  inner.Database().Tables().Add("t", {}, {}, {}, kSqlDriver, shop.server());
  inner.Sections()["D"].AddFieldObject("{t.k}", 0, 0);
  // False sorts before true, so the row that equals the title comes first. With the title a the
  // order is a, b; with the title b it is b, a.
  inner.FormulaFields().Add("Other", "{t.k} <> ReportTitle");
  inner.RecordSortFields().Add(inner.FormulaFields()[1], vrAscendingOrder);
  for (const auto& [name, lines] : {std::pair("a", std::vector<std::string>{"a", "b"}), {"b", {"b", "a"}}}) {
    // The name of the subreport is also its title. The new name therefore has to lead to a new
    // sorting, though neither the data nor the formula has changed.
    shown.setSubreportName(name);
    CHECK(linesFor(report) == lines);
  }
}
