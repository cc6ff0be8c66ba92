// What the members of a report do beyond keeping a value.
#include "automation/report/report.h"

#include "automation/database/client_shop.h"
#include "client/Application.h"
#include "client/ExportOptions.h"
#include "client/FieldObject.h"
#include "client/Report.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SortFields.h"
#include "client/SummaryFieldDefinition.h"
#include "client/SummaryFieldDefinitions.h"
#include "dialogs/print.h"
#include "output/formatting/book.h"
#include "platform/com/safe_array.h"
#include "platform/window/application.h"
#include "platform/window/script.h"
#include "report/definition/change.h"
#include "support/accidents.h"
#include "support/exported_file.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/kept_report.h"
#include "support/saved_report.h"
#include "support/test_report.h"
#include "support/without_display.h"

using namespace vr;
using client::Report;

namespace {

// One row of a table of calls: a label for the test's output, the call itself and the failure text
// that it has to end with. An empty text means that the call must succeed.
struct Call {
  const char* what;
  std::function<void()> call;
  std::string failure;
};

// The rows run in order on whatever the calls capture, so a later row meets what earlier rows have
// changed. CHECK goes on after a mismatch, and INFO names the row at fault.
void checkCalls(std::initializer_list<Call> rows) {
  for (const Call& row : rows) {
    INFO(row.what);
    CHECK(failureOf(row.call) == row.failure);
  }
}

// Sales by name, whose groups a server can form.
struct GroupedSales {
  // The table has to be in the report before the group is, because the group's field is looked up
  // as a column of that table.
  GroupedSales() {
    REQUIRE(ClientTables(test.document()).add("sales", shop) == S_OK);
    report.AddGroup(-1, client::Object(ComPtr<IDispatch>(test.field("sales.name").GetIDispatch(false))),
                    vrGCAnyValue, vrAscendingOrder);
  }
  // Hides the details and turns the use of indexes on before it asks for grouping on the server.
  // The setter stays silent when such grouping is impossible, so the property is read back;
  // without that, a test could go on with groups formed locally and prove nothing.
  void letServerGroup() {
    test.details().GetArea()->GetOptions().edit().hideForDrillDown = true;
    report.setUseIndexForSpeed(true);
    report.setPerformGroupingOnServer(true);
    REQUIRE(report.PerformGroupingOnServer());
  }

  // The order of these members matters: the handle is made from the document of the test report,
  // so that one comes first. They are destroyed in reverse, the handle before the document.
  TestReport test;
  // The rows make two groups, Bo with 3 and 1 and Li with 5. The maxima of the groups are 3 and 5,
  // and the maximum of the whole report, 5, can be had from those two alone.
  const SampleDatabase shop{BackEnd::Sqlite,
                            "CREATE TABLE sales (name VARCHAR(9), pieces INTEGER);"
                            "INSERT INTO sales VALUES ('Bo', 3), ('Li', 5), ('Bo', 1);"};
  const Report report = handleOf<Report>(test.document());
};

}  // namespace

// ---- Options and properties

TEST_CASE("Options that stand for one another, or do nothing in vain") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  // Written under one name and read under another: both stand for one setting.
  report.setEnableAsyncQuery(true);
  CHECK(report.EnablePerformQueriesAsynchronously());
  // The client's property is the reverse of the stored flag, so true has to clear
  // sqlDataCaseSensitive. The definition's own comparisons follow the same setting.
  report.setCaseInsensitiveSQLData(true);
  CHECK(!test.definition().GetDatabaseOptions().sqlDataCaseSensitive);
  CHECK(test.definition().IsCaseInsensitiveCompare());

  const VRConvertDateTimeType before = report.ConvertDateTimeType();
  // A value outside the enumeration is refused, and the type from before stays in force.
  CHECK(failureOf([&] { report.setConvertDateTimeType(VRConvertDateTimeType(3)); }) == "E_INVALIDARG");
  CHECK(report.ConvertDateTimeType() == before);

  // Grouping on the server depends on the use of indexes. Without it the request below raises no
  // error and simply has no effect, which a client can notice only by reading the property back.
  report.setUseIndexForSpeed(false);
  CHECK(!report.CanPerformGroupingOnServer());
  report.setPerformGroupingOnServer(true);
  CHECK(!report.PerformGroupingOnServer());

  // The list holds the notices sent so far, so it is emptied first. Both options already have the
  // values written here, and writing them again must not announce a change.
  test.changes.clear();
  report.setUseIndexForSpeed(false);
  report.setEnableAsyncQuery(true);
  CHECK(test.changes.empty());
}

TEST_CASE("Grouping on the server gives up records whose nulls were converted") {
  TestReport test;
  const SampleDatabase shop(BackEnd::Sqlite,
                            "CREATE TABLE sales (pieces INTEGER); INSERT INTO sales VALUES (NULL), (5);");
  REQUIRE(ClientTables(test.document()).add("sales", shop) == S_OK);
  const FieldReference pieces(nullptr, &test.field("sales.pieces"));
  const Report report = handleOf<Report>(test.document());
  report.setUseIndexForSpeed(true);
  report.setConvertNullFieldToDefault(true);
  report.setRecordSelectionFormula("{sales.pieces} < 9");  // The server cannot apply it to converted nulls.
  report.ReadRecords();
  CHECK(report.HasSavedData());
  CHECK(report.CanPerformGroupingOnServer());
  // The request wins over the conversion of nulls: it switches the conversion off. The records
  // read so far go as well, because the row with NULL was read under the old setting.
  report.setPerformGroupingOnServer(true);
  CHECK(!report.ConvertNullFieldToDefault());
  CHECK(!report.HasSavedData());
}

// With groups formed on the server, the run gets the maximum of the report from the maxima of the
// groups, and so needs a summary for each group that nobody asked for. The count of 1 shows that
// clients do not see that helper.
TEST_CASE("Clients see the totals of a report, not those of groups from which a run adds them up") {
  GroupedSales sales;
  const Report& report = sales.report;
  report.Sections()["RF"].AddSummaryFieldObject("{sales.pieces}", vrSTMaximum, 0, 0);
  sales.letServerGroup();
  report.ReadRecords();
  CHECK(report.SummaryFields().Count() == 1);
  // This is the same summary that the run needs for itself. Once a client places it in the group
  // footer it counts as the report's own, and the number rises from 1 to 2.
  report.Sections()["GF"].AddSummaryFieldObject("{sales.pieces}", vrSTMaximum, 0, 0);
  CHECK(report.SummaryFields().Count() == 2);
}

// Both orders are tried. Either the program's summary exists before the run looks for one, or the
// run has made its helper first and the program then asks for an equal one.
TEST_CASE("A summary that a program has added is the report's, also while a run needs it for outer totals") {
  const TestFolder folder;
  for (const bool addedBefore : {true, false}) {
    CAPTURE(addedBefore);
    GroupedSales sales;
    const Report& report = sales.report;
    // Asks for the maximum of group 1, counted from 1, which is what the run needs for the maximum
    // in the report footer.
    const auto add = [&] {
      return report.SummaryFields().Add(1, "{sales.pieces}", vrSTMaximum);
    };
    report.Sections()["RF"].AddSummaryFieldObject("{sales.pieces}", vrSTMaximum, 0, 0);
    sales.letServerGroup();
    if (addedBefore) add();
    report.ReadRecords();
    // If the summary was added before the run, this is the second request for it. The count is 2
    // either way, one summary for the footer and one for the group, so equal requests do not pile
    // up.
    const auto added = add();
    CHECK(report.SummaryFields().Count() == 2);

    // Grouping returns to the report and the details show a field again, so the outer maximum no
    // longer has to come from the maxima of the groups.
    report.setPerformGroupingOnServer(false);
    report.Sections()["D"].AddFieldObject("{sales.pieces}", 0, 0);
    report.ReadRecords();  // The run needs it no more.
    CHECK(report.SummaryFields().Count() == 2);
    CHECK(added.Name() == "Maximum ({sales.pieces}, {sales.name})");
    // The file has to carry the program's summary as well, so a second application opens it and
    // counts again.
    report.SaveAs(folder / "added.rpt", vr80FileFormat);
    CHECK(client::Application::create().OpenReport(folder / "added.rpt").SummaryFields().Count() == 2);
  }
}

TEST_CASE("A program can delete the summary that it has added while a run needs it") {
  GroupedSales sales;
  const Report& report = sales.report;
  report.Sections()["RF"].AddSummaryFieldObject("{sales.pieces}", vrSTMaximum, 0, 0);
  sales.letServerGroup();
  // The added summary is deleted once by its position and once by its name. It is number 2 because
  // the one in the report footer comes first.
  for (const client::Value& index :
       {client::Value(2), client::Value("Maximum ({sales.pieces}, {sales.name})")}) {
    // The pass before has deleted the summary, so each pass adds it anew and lets a run make use
    // of it before the deletion.
    report.SummaryFields().Add(1, "{sales.pieces}", vrSTMaximum);
    report.ReadRecords();
    report.SummaryFields().Delete(index);
    CHECK(report.SummaryFields().Count() == 1);
    // This run needs the maxima of the groups again. What it makes for itself must not bring the
    // deleted summary back into the clients' list.
    report.ReadRecords();
    CHECK(report.SummaryFields().Count() == 1);
  }
}

TEST_CASE(
    "A summary that a program has added stays when the report is opened anew, and goes with its group") {
  const TestFolder folder;
  GroupedSales sales;
  sales.report.Sections()["RF"].AddSummaryFieldObject("{sales.pieces}", vrSTMaximum, 0, 0);
  // No object shows this summary; it exists only because the program asked for it. That makes it
  // the case in which it could be mistaken for a helper of the run.
  sales.report.SummaryFields().Add(1, "{sales.pieces}", vrSTMaximum);
  sales.letServerGroup();
  sales.report.SaveAs(folder / "added.rpt", vr80FileFormat);
  // The same steps run on the report that is still open and on the copy read from its file, since
  // both have to know that the summary is the program's.
  for (const Report& report :
       {sales.report, client::Application::create().OpenReport(folder / "added.rpt")}) {
    report.ReadRecords();
    CHECK(report.SummaryFields().Count() == 2);
    report.setPerformGroupingOnServer(false);
    report.ReadRecords();  // The run needs it no more.
    CHECK(report.SummaryFields().Count() == 2);
    // The added summary belongs to the group and goes with it. The one in the report footer is
    // left, hence 1.
    report.DeleteGroup(1);
    CHECK(report.SummaryFields().Count() == 1);
  }
}

TEST_CASE("A report whose groups the server forms can be exported as a report file") {
  const TestFolder folder;
  GroupedSales sales;
  const Report& report = sales.report;
  report.FormulaFields().Add("Twice", "{sales.pieces} * 2");
  report.Sections()["D"].AddFieldObject("{@Twice}", 0, 0);  // No record has its value.
  sales.letServerGroup();
  report.setDisplayProgressDialog(false);
  exportTo(report, vrEFTVantrelReport, folder / "exported.rpt");
  // The exported file must open and bring its records along, although the formula in the details
  // has no value in them.
  CHECK(client::Application::create().OpenReport(folder / "exported.rpt").HasSavedData());
}

TEST_CASE("A type of dates holds, and is refused aloud, when the tables cannot be verified") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  report.setConvertDateTimeType(vrKeepDateTimeType);
  test.database().options().morePrintEngineErrorMessages = false;
  // The column's length no longer fits what the report knows, and the server is made to answer
  // that opening is not supported, so the check of the tables has to fail.
  test.database().column("Customers.Name").length = 60;
  test.database().server().openAnswer = DriverCode::NotSupported;
  // Unlike a value outside the enumeration, this one is kept although the call fails: the setter
  // reports the trouble with the tables and does not go back to the former type.
  CHECK(failureOf([&] { report.setConvertDateTimeType(vrConvertDateTimeToDate); }) != "");
  CHECK(report.ConvertDateTimeType() == vrConvertDateTimeToDate);
}

TEST_CASE("A subreport shares what belongs to its main report") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  RDReportDocument& inner = *addSubreport(test.document()).GetDocument();
  inner.SetReportName("Lines");
  // The name must match in case: "Lines" opens the subreport, while "lines" below is refused.
  const Report subreport = report.OpenSubreport("Lines");
  CHECK(failureOf([&] { report.OpenSubreport("lines"); }) == "Invalid subreport name.");
  CHECK(subreport.Parent() == report);
  CHECK(!report.Parent());

  // What is written through the subreport has to be readable at the main report, as there is one
  // title and one date of printing for both.
  subreport.setReportTitle("Orders of 2001");
  CHECK(report.ReportTitle() == "Orders of 2001");
  // Automation dates count days from 30 December 1899, so 36526 is 1 January 2000.
  subreport.setPrintDate(36526);
  CHECK(report.PrintDate() == 36526);

  // The subreport can read this setting but not change it: its write raises no error and has no
  // effect. The same write at the main report changes what both see.
  const bool messages = subreport.MorePrintEngineErrorMessages();
  subreport.setMorePrintEngineErrorMessages(!messages);
  CHECK(subreport.MorePrintEngineErrorMessages() == messages);
  report.setMorePrintEngineErrorMessages(!messages);
  CHECK(subreport.MorePrintEngineErrorMessages() == !messages);
  // A subreport cannot be saved on its own. The message names the file without its folder.
  CHECK(failureOf([&] { subreport.Save("/tmp/never.rpt"); }) == "never.rpt cannot be saved. Not supported.");
}

TEST_CASE("The date of printing is today's until it is set") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  CHECK(report.PrintDate() == client::Value(DateToVariant(QMGetToday())).date());
  // The fraction .75 stands for 18:00. The time of day is dropped and only the whole day, 36526,
  // is kept.
  report.setPrintDate(36526.75);
  CHECK(report.PrintDate() == 36526);
  // A billion days in either direction lies far outside the years that an automation date can
  // hold, and NAN is no number at all. After each refusal the date set above still stands.
  for (double none : {1e9, -1e9, double(NAN)})
    CHECK(failureOf([&] { report.setPrintDate(none); }) == "E_INVALIDARG");
  CHECK(report.PrintDate() == 36526);
}

TEST_CASE("Records are sorted and selected by the report's texts as they are now") {
  // Pairs the name by which a formula reads a text with the setter that changes it. The names need
  // not agree: FileAuthor is written through setReportAuthor.
  const struct {
    std::string field;
    void (Report::*write)(const std::string&) const;
  } texts[] = {{"ReportTitle", &Report::setReportTitle},
               {"ReportComments", &Report::setReportComments},
               {"FileAuthor", &Report::setReportAuthor}};
  for (const auto& [field, write] : texts) {
    CAPTURE(field);
    KeptReport test(6);
    const Report report = handleOf<Report>(test.document());
    (report.*write)("r");
    test.addFormula("Named", "{O.City} = " + field);
    // The formula is true for records whose city equals the text, and descending order puts true
    // before false. With "r" the records 3 and 7 come first and the others follow by number; with
    // "s" it is 2 and 6.
    test.sortBy("@Named", vrDescendingOrder);
    CHECK(test.pages() == "r 3.00 r 7.00 s 2.00 q 4.00 p 5.00 s 6.00");
    KeptReport opened(test.save());
    // With the database empty, the opened report has only the records in its file. A new order can
    // then come only from sorting those again.
    opened.emptyDatabase();
    // The text is changed after records were read and sorted for "r", both in the report from the
    // file and in the one still open. Neither may keep the old order.
    for (KeptReport* each : {&opened, &test}) {
      (handleOf<Report>(each->document()).*write)("s");
      CHECK(each->pages() == "s 2.00 s 6.00 r 3.00 q 4.00 p 5.00 r 7.00");
    }
  }
}

// Title "r" selects records 3 and 7, title "s" records 2 and 6. None of the second pair is among
// the first, so filtering the records at hand would give nothing; the report has to read again.
TEST_CASE("A selection that names the report's title reads what another title wants") {
  KeptReport test(6);
  const Report report = handleOf<Report>(test.document());
  test.select("{O.City} = ReportTitle");
  for (const auto& [title, pages] : {std::pair("r", "r 3.00 r 7.00"), {"s", "s 2.00 s 6.00"}}) {
    report.setReportTitle(title);
    CHECK(test.pages() == pages);
  }
}

TEST_CASE("A report that has been moved with its data is sorted by its new name") {
  KeptReport test(4);
  // InStr gives a position above 0 once the file's name contains "moved". The numbers are then
  // negated, so that ascending order runs from -5 to -2 and turns the pages around.
  test.addFormula("Place", "if InStr (Filename, \"moved\") > 0 then -{O.Id} else {O.Id}");
  test.sortBy("@Place");
  CHECK(test.pages() == "s 2.00 r 3.00 q 4.00 p 5.00");
  const std::string moved = test.folder / "moved.rpt";
  // The bytes are copied as they are, so nothing in the file tells of the new name. The other
  // order has to arise when the report is opened under it.
  writeFile(moved, readFile(test.save()));
  KeptReport opened(moved);
  opened.emptyDatabase();
  CHECK(opened.pages() == "p 5.00 q 4.00 r 3.00 s 2.00");
}

TEST_CASE("While a report prints it takes only what concerns no page") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  // Puts the report into the state of printing by itself, without a print job, until
  // EndPrintFormatting.
  test.document().BeginPrintFormatting();
  // The title is refused but the subject is not, and a format for exports can be chosen but not
  // asked for. Reading can be refused as well: the paper size is, while the orientation is
  // answered. Cancelling has to work here, since this is when it is needed.
  checkCalls({
      {"title", [&] { report.setReportTitle("A"); }, "E_ACCESSDENIED"},
      {"subject", [&] { report.setReportSubject("B"); }, ""},
      {"orientation", [&] { report.PaperOrientation(); }, ""},
      {"paper size", [&] { report.PaperSize(); }, "E_ACCESSDENIED"},
      {"printing", [&] { report.PrintOut(false); }, "E_ACCESSDENIED"},
      {"cancelling", [&] { report.CancelPrinting(); }, ""},
      {"a format", [&] { report.ExportOptions().setFormatType(vrEFTPortableDocFormat); }, ""},
      {"asking for a format", [&] { report.ExportOptions().PromptForExportOptions(); }, "E_ACCESSDENIED"},
      {"a variable outside events", [&] { report.GetReportVariableValue("x"); }, "E_ACCESSDENIED"},
  });
  test.document().EndPrintFormatting();
}

TEST_CASE("A report that is neither new nor opened has hardly anything") {
  // The document is merely constructed. Calls that need a report's contents end with E_POINTER,
  // whereas the formula syntax can be kept without any and is still checked for its range.
  const Kept<RDReportDocument> empty = makeKept<RDReportDocument>();
  const Report report = handleOf<Report>(*empty);
  checkCalls({
      {"title", [&] { report.ReportTitle(); }, "E_POINTER"},
      {"printing", [&] { report.PrintOut(); }, "E_POINTER"},
      {"syntax", [&] { report.setFormulaSyntax(vrBasicSyntaxFormula); }, ""},
      {"no such syntax", [&] { report.setFormulaSyntax(VRFormulaSyntax(2)); }, "E_INVALIDARG"},
  });
  CHECK(report.FormulaSyntax() == vrBasicSyntaxFormula);
  CHECK(report.NeedUpdatePages());
}

// ---- Printer and margins

TEST_CASE(
    "The paper changes by itself and stays with another printer, and one that is not there changes nothing") {
  TestReport test;
  const TestFolder folder;
  const Report report = handleOf<Report>(test.document());
  report.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", folder / "book.pdf");
  // The accepted settings come first so that the refused ones after them could do harm. The checks
  // at the end find the paper, the sides and the printer as the accepted calls left them.
  checkCalls({
      {"A4", [&] { report.setPaperSize(vrPaperA4); }, ""},
      {"landscape", [&] { report.setPaperOrientation(vrLandscape); }, ""},
      {"sides", [&] { report.setPrinterDuplex(vrPRDPVertical); }, ""},
      {"no such paper", [&] { report.setPaperSize(VRPaperSize(300)); }, "E_INVALIDARG"},
      {"no such orientation", [&] { report.setPaperOrientation(VRPaperOrientation(3)); }, "E_INVALIDARG"},
      {"no such sides", [&] { report.setPrinterDuplex(VRPrinterDuplexType(4)); }, "E_INVALIDARG"},
      {"no such printer", [&] { report.SelectPrinter("d", "Nobody's", "p"); }, "Invalid printer specified."},
      {"no such window", [&] { report.PrinterSetup(-5); }, "Invalid parent window."},
  });
  // The same printer is chosen with another port. Paper, orientation and sides have to carry over,
  // while the port becomes the new path.
  report.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", folder / "second.pdf");
  // Sizes are in twips, 1440 to the inch. 297 mm are about 16838 and 210 mm about 11906, so
  // dividing by 100 gives 168 and 119 and leaves room for rounding. The longer side is the width
  // because the paper lies in landscape.
  const Size paper = test.definition().GetPrinter()->GetPaperSize();
  CHECK(paper.cx / 100 == 168);  // 297 by 210 mm
  CHECK(paper.cy / 100 == 119);
  CHECK(report.PaperSize() == vrPaperA4);
  CHECK(report.PrinterDuplex() == vrPRDPVertical);
  CHECK(report.PrinterName() == "PDF");
  CHECK(report.PortName() == folder / "second.pdf");
}

TEST_CASE("A report keeps the name of a printer that is missing here until another one is chosen") {
  TestReport test;
  test.definition().SetPrinter(std::make_unique<SpecificPrinter>("spool", "Laser", "LPT1:", nullptr), false);
  auto opened = test.reread();
  // Applies a change, has the report written and read again, and gives the printer's name found
  // afterwards. The report that was read replaces the former one, so every step builds on those
  // before it.
  const auto printerAfter = [&](const std::function<void(const Report&)>& change) {
    change(handleOf<Report>(opened->document()));
    opened = opened->reread();
    // The missing printer still has to offer a device context, as the report needs one to measure
    // its pages.
    CHECK(opened->definition().GetPrinter()->HasDC());
    return handleOf<Report>(opened->document()).PrinterName();
  };
  // With no change at all, the name must survive being read and written once more.
  CHECK(printerAfter([](const Report&) {}) == "Laser");
  CHECK(printerAfter([](const Report& report) { report.setPaperOrientation(vrLandscape); }) == "Laser");
  CHECK(handleOf<Report>(opened->document()).PaperOrientation() == vrLandscape);
  if (hasDisplay()) {
    // The script is queued before the call because PrinterSetup comes back only after the dialog
    // has closed. The user turns the paper and presses OK without choosing a printer, so the name
    // stays.
    DialogScript(printSetupDialog::kTemplate).press(printSetupDialog::kLandscape).press(IDOK).queue();
    CHECK(printerAfter([](const Report& report) { report.PrinterSetup(0); }) == "Laser");
    CHECK(DialogScript::failures() == "");
  }
  CHECK(printerAfter([](const Report& report) { report.SelectPrinter("PDF", "PDF", "orders.pdf"); }) ==
        "PDF");
}

TEST_CASE("The user sets up the printer, or cancels") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  report.SelectPrinter("", "", "");
  report.setPaperOrientation(vrPortrait);
  // Cancelling comes first: it must drop the landscape chosen in the dialog and leave portrait.
  // After OK the report is in landscape, so in the other order the check for portrait would fail.
  for (const auto& [button, orientation] : {std::pair(IDCANCEL, vrPortrait), {IDOK, vrLandscape}}) {
    DialogScript(printSetupDialog::kTemplate).press(printSetupDialog::kLandscape).press(button).queue();
    report.PrinterSetup(0);
    CHECK(DialogScript::failures() == "");
    CHECK(report.PaperOrientation() == orientation);
  }
}

TEST_CASE("Where nobody can be asked, a program hears that no printer is set up") {
  // On a machine with a display the test runs itself again without one and stops here. The pattern
  // finds the test by the start of its title, so the two have to change together.
  if (hasDisplay()) {
    CHECK_NOTHROW(runWithoutDisplay("Where nobody can be asked*"));
    return;
  }
  TestReport test;
  CHECK(failureOf([&] { handleOf<Report>(test.document()).PrinterSetup(0); }) ==
        "There is no display to ask the user on.");
}

TEST_CASE("Margins leave an eighth of an inch") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  const Size paper = test.definition().GetPrinter()->GetPaperSize();
  // An eighth of an inch is 180 twips. On paper 12240 wide, a left margin of 1440 allows a right
  // one of 10620, while 10621 would leave only 179 and is refused.
  checkCalls({
      {"left", [&] { report.setLeftMargin(1440); }, ""},
      {"right, as wide as can be", [&] { report.setRightMargin(paper.cx - 1440 - 180); }, ""},
      {"right, wider", [&] { report.setRightMargin(paper.cx - 1440 - 179); }, "E_INVALIDARG"},
      {"below nothing", [&] { report.setTopMargin(-1); }, "E_INVALIDARG"},
      {"top", [&] { report.setTopMargin(paper.cy); }, "E_INVALIDARG"},
  });
  CHECK(report.RightMargin() == paper.cx - 1440 - 180);
  report.setLeftMargin(paper.cx - 180);  // It counts from the paper's other edge, so the margins may meet.
  report.setDisplayProgressDialog(false);
  const TestFolder folder;
  // The left margin is now within 180 twips of the far edge, and the right one is still wide. Each
  // setter took its value, so the lack of room comes to light only when pages are laid out.
  CHECK(failureOf([&] { exportTo(report, vrEFTPortableDocFormat, folder / "pages.pdf"); }) ==
        "The page header, footer and margins leave no room for the body of the report.");
  // Taking the setting back makes the margin read as 360 twips, a quarter of an inch.
  report.setLeftMargin(PageMargins::kNotSet);
  CHECK(report.LeftMargin() == 360);
}

// ---- Contents

TEST_CASE("Selections are written in the Vantrel syntax") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  report.setRecordSelectionFormula("{Orders.Amount} > 5");
  // Under Basic syntax the text that is already there may be written again, but a different one is
  // refused, even if it would be valid Basic.
  report.setFormulaSyntax(vrBasicSyntaxFormula);
  checkCalls({
      {"the same text", [&] { report.setRecordSelectionFormula("{Orders.Amount} > 5"); }, ""},
      {"another", [&] { report.setRecordSelectionFormula("formula = true"); },
       "Basic syntax is not supported in group/record selection formula."},
  });
  report.setFormulaSyntax(vrVantrelSyntaxFormula);
  // A formula that does not parse is refused and replaces nothing: the group selection stays
  // empty, and the record selection keeps its earlier text.
  CHECK(failureOf([&] { report.setGroupSelectionFormula("Sum("); }) != "");
  CHECK(report.GroupSelectionFormula() == "");
  CHECK(failureOf([&] { report.setRecordSelectionFormula("{Orders.Amount} >"); }) != "");
  CHECK(report.RecordSelectionFormula() == "{Orders.Amount} > 5");
}

TEST_CASE("Groups are added at a place counted from 0, and deleted by one counted from 1") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  const client::Object country(ComPtr<IDispatch>(test.field("Customers.Country").GetIDispatch(false)));
  const client::Object amount(ComPtr<IDispatch>(test.field("Orders.Amount").GetIDispatch(false)));
  // Gives back a call for a row of the table. The inner function copies what it uses, because the
  // parameters of add are gone by the time the row runs.
  const auto add = [&](int16_t place, const client::Object& field, VRGroupCondition condition = vrGCAnyValue,
                       VRSortDirection order = vrAscendingOrder) {
    return [=] {
      report.AddGroup(place, field, condition, order);
    };
  };
  // Only the first two rows add a group: the country, and then the amount at place 0, which moves
  // the country inwards. With two groups there is no place 3. The list of sort fields is an
  // object, but not a field, and is refused like no object at all.
  checkCalls({
      {"the first", add(-1, country), ""},
      {"outside the first", add(0, amount), ""},
      {"beyond the end", add(3, amount), "Invalid group number."},
      {"an order of groups", add(0, amount, vrGCAnyValue, vrSpecifiedOrder), "Invalid sort direction."},
      {"days of a text", add(0, country, vrGCDaily), "Invalid group condition."},
      {"no field", add(0, {}), "E_INVALIDARG"},
      {"the list of sort fields", add(0, report.RecordSortFields()), "E_INVALIDARG"},
  });
  REQUIRE(report.NumberOfGroup() == 2);
  CHECK(test.definition().GetGroupAreaPair(0)->GetGroupOptions().GetConditionField() ==
        &test.field("Orders.Amount"));

  // Deleting counts from 1, so 0 names nothing and 1 is the outermost group, the amount. One group
  // is left after that, which makes 2 one too many.
  checkCalls({{"0", [&] { report.DeleteGroup(0); }, "E_INVALIDARG"},
              {"the outermost", [&] { report.DeleteGroup(1); }, ""},
              {"one more than there are", [&] { report.DeleteGroup(2); }, "E_INVALIDARG"}});
  CHECK(test.definition().GetGroupAreaPair(0)->GetGroupOptions().GetConditionField() ==
        &test.field("Customers.Country"));
}

TEST_CASE("In a new style, totals and names of groups stand below the fields that they are for") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  const client::Object country(ComPtr<IDispatch>(test.field("Customers.Country").GetIDispatch(false)));
  report.AddGroup(-1, country, vrGCAnyValue, vrAscendingOrder);
  const client::Sections sections = report.Sections();
  const client::FieldObject name = sections["D"].AddFieldObject("{Customers.Country}", 0, 0);
  const client::FieldObject amount = sections["D"].AddFieldObject("{Orders.Amount}", 6000, 0);
  // Placed at 900, far from the amount at 6000, so that the style has to move the total to get it
  // below its field.
  const client::FieldObject total = sections["GF"].AddSummaryFieldObject("{Orders.Amount}", vrSTSum, 900, 0);
  test.changes.clear();
  report.setReportFormatStyle(vrRFShadingStyle);
  CHECK(test.sent(ChangeReportProperties));
  CHECK(report.ReportFormatStyle() == vrRFShadingStyle);
  // The second pair of parentheses is needed because CHECK cannot take an expression with &&
  // apart.
  CHECK((total.Left() == amount.Left() && total.Width() == amount.Width()));
  // The test has put nothing into the group header; the name of the group came with AddGroup.
  const client::FieldObject group = sections["GH"].ReportObjects()[1].as<client::FieldObject>();
  CHECK((group.Left() == name.Left() && group.Width() == name.Width()));

  for (int32_t style : {-1, 10})
    CHECK(failureOf([&] { report.setReportFormatStyle(VRReportFormatStyle(style)); }) == "E_INVALIDARG");
  CHECK(report.ReportFormatStyle() == vrRFShadingStyle);
}

TEST_CASE("In a new style, two totals of the same field stay side by side") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  const client::Sections sections = report.Sections();
  sections["D"].AddFieldObject("{Customers.Country}", 0, 0);
  sections["D"].AddFieldObject("{Orders.Amount}", 6000, 0);
  // Both totals are of the amount, so both would belong at its left edge and would cover each
  // other. The sum starts there, and the maximum has to end before the sum begins.
  const client::FieldObject sum = sections["RF"].AddSummaryFieldObject("{Orders.Amount}", vrSTSum, 6000, 0);
  const client::FieldObject most = sections["RF"].AddSummaryFieldObject("{Orders.Amount}", vrSTMaximum, 0, 0);
  report.setReportFormatStyle(vrRFTableStyle);
  CHECK(most.Left() + most.Width() <= sum.Left());
}

TEST_CASE("Unbound fields find the columns of their names") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  // The formula is called "Of" and the name, and only the object that shows it bears the name
  // itself. A match with a column therefore comes from the object's name, not from the formula's.
  const auto show = [&](const char* name, const char* text) -> RDFormulaFieldDefinition& {
    RDFormulaFieldDefinition& formula = test.addFormula(std::string("Of") + name, text);
    showField(test.details(), formula).SetName(name);
    return formula;
  };
  const auto& quantity = show("Quantity", "WhileReadingRecords; 0.0");
  // The formula gives a number while the column holds text, so this field fits by name but not by
  // type.
  const auto& country = show("Country", "WhileReadingRecords; 0.0");
  // This formula and the next refer to columns of their own, one of them with a faulty text. They
  // do not count as unbound, and both modes have to leave them as they are.
  const auto& computed = show("Name", "{Customers.Name} + '!'");
  const auto& faulty = show("Discount", "{Orders.Discount} +");
  // No formula can name these columns.
  test.database().add("Orders", "Net\n", FieldType::Number, {});
  const auto& net = show("Net", "WhileReadingRecords; 0.0");
  const auto& photo = show("Photo", "WhileReadingRecords; 0.0");

  // Name and type have to agree here: Quantity is a number on both sides and gets its column,
  // while Country keeps its constant.
  report.AutoSetUnboundFieldSource(vrBMTNameAndValue);
  CHECK(quantity.GetFormulaText() == "{Orders.Quantity}");
  CHECK(country.GetFormulaText() == "WhileReadingRecords; 0.0");
  // The second argument is refused, yet the fields have been bound by then. As the type no longer
  // counts, Country now gets its column.
  CHECK(failureOf([&] { report.AutoSetUnboundFieldSource(vrBMTName, "all"); }) == "E_INVALIDARG");
  CHECK(country.GetFormulaText() == "{Customers.Country}");
  CHECK(computed.GetFormulaText() == "{Customers.Name} + '!'");
  CHECK(faulty.GetFormulaText() == "{Orders.Discount} +");
  CHECK(net.GetFormulaText() == "WhileReadingRecords; 0.0");
  CHECK(photo.GetFormulaText() == "WhileReadingRecords; 0.0");
}

// ---- Records, exports and files

TEST_CASE("Rows hold the columns that the report uses, in their order, and then its formulas") {
  Book book;
  book.fillTables();
  const Report report = handleOf<Report>(book.report.document());
  // The number goes in as the rows wanted and comes back as the rows read.
  int32_t rows = 2;
  const client::Value read = report.GetNextRows(3, rows);
  REQUIRE(rows == 2);
  // The first index of the array is the row and the second the column, both counted from 0.
  const auto at = [&](int32_t row, int32_t column) {
    const int32_t place[] = {row, column};
    Variant item;
    REQUIRE(SafeArrayGetElement(read.parray, place, &item) == S_OK);
    return VariantToString(item);
  };
  CHECK(at(0, 0) + at(0, 1) + at(1, 0) + at(1, 1) == "Aa3Bb1");
}

TEST_CASE("Rows lack the columns of totals and groups that have left the report") {
  Book book;
  book.fillTables();
  const Report report = handleOf<Report>(book.report.document());
  // Counts the columns of one row: the upper bound of the array's second dimension plus 1, as its
  // indexes start at 0.
  const auto columns = [&] {
    int32_t rows = 1, last = 0;
    const client::Value read = report.GetNextRows(1, rows);
    REQUIRE(SafeArrayGetUBound(read.parray, 2, &last) == S_OK);
    return last + 1;
  };
  RDSummaryFieldDefinition& total = book.report.summary(book.report.field("T.Amount"), 1);
  // This reference keeps the total in being without counting as a use of it. Only the one named
  // shown makes the report use it, so releasing that takes the column out of the rows although the
  // total still exists.
  const FieldReference held(nullptr, &total, CountedAs::Hold);  // as the data of the last run do
  FieldReference shown(nullptr, &total);
  const int32_t withTotal = columns();
  shown.Set(nullptr);
  CHECK(columns() == withTotal - 1);

  // The field by which the report is now grouped takes one more column, which has to go again with
  // the group.
  book.report.addGroup(book.report.field("T.Amount"));
  CHECK(columns() == withTotal);
  // Groups are counted from 1 here, so their number is also the place of the last one.
  report.DeleteGroup(report.NumberOfGroup());
  CHECK(columns() == withTotal - 1);
}

TEST_CASE("All export options of a report are the same") {
  TestReport test;
  const Report report = handleOf<Report>(test.document());
  // The two handles are different objects, as the next check confirms, but they work on the same
  // options. What one writes, the other reads.
  const client::ExportOptions options = report.ExportOptions(), same = report.ExportOptions();
  CHECK(!(options == same));
  // Written under the name for Excel and read under the one for Exchange: both stand for one
  // value.
  options.setExcelTabHasColumnHeadings(true);
  CHECK(same.ExchangeTabHasColumnHeadings());
  options.setFormatType(vrEFTPortableDocFormat);
  CHECK(same.FormatDllName() != "");
  // The report has no groups, so even number 1 is refused.
  checkCalls({
      {"no such format", [&] { options.setFormatType(VRExportFormatType(37)); }, "E_INVALIDARG"},
      {"no such group", [&] { options.setExcelAreaGroupNumber(1); }, "Invalid group number."},
  });
  options.Reset();
  CHECK(same.FormatType() == vrEFTNoFormat);
  CHECK(options.Parent() == report);
}

TEST_CASE("A save that fails leaves the file from before") {
  TestReport test;
  const TestFolder folder;
  const Report report = handleOf<Report>(test.document());
  const std::string path = folder / "report.rpt";
  report.Save(path);
  const std::string before = readFile(path);
  report.setReportTitle("Changed");
  {
    // The disk is full only while this object lives. The block ends it before the file is read and
    // saved again below.
    const FullDisk disk(0);
    CHECK(failureOf([&] { report.Save(path); }) == "report.rpt cannot be saved. Disk full.");
  }
  // The title was changed after the first save, so a file that had been written even in part would
  // differ from the bytes kept.
  CHECK(readFile(path) == before);
  CHECK(failureOf([&] { report.Save(folder / "missing/report.rpt"); }) != "");
  CHECK(failureOf([&] { report.SaveAs(path, VRReportFileFormat(0)); }) == "E_INVALIDARG");
  // A save that succeeds does replace the file, which shows that the comparison above can tell the
  // difference.
  report.SaveAs(path, vr70FileFormat);
  CHECK(readFile(path) != before);
}
