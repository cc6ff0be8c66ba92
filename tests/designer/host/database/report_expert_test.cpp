// How a new report begins: the gallery, its experts, and a report that is there already.
#include "designer/experts/report_expert_info.h"
#include "designer/host/database/hosted_shop.h"
#include "dialogs/olap-cube.h"
#include "dialogs/olap-expert.h"
#include "dialogs/olap-grid-expert.h"
#include "dialogs/report-expert.h"
#include "dialogs/report-fields.h"
#include "dialogs/report-gallery.h"
#include "dialogs/report-style.h"
#include "framework/options/options_store.h"
#include "platform/window/file_dialog.h"
#include "platform/window/standard_dialogs.h"
#include "report/commands/fields/formula_commands.h"
#include "support/older_file.h"
#include "support/page_words.h"
#include "support/star.h"

namespace vr {
namespace {

// Runs the gallery with the scripts that were queued before, so a test queues first and calls this
// after. The result is the expert's own: true where the report is left to the host, which holds
// for a blank report as well as for Cancel. The scripts are checked here too, so that a dialog
// which strayed from them fails the test even when the result is right.
bool begin(RDReportDocument& document) {
  const bool cancelled = handleOf<client::DReport>(document).reportExpert(0, {}, {});
  CHECK(DialogScript::failures() == "");
  return cancelled;
}

// Queues two scripts and runs nothing; they are used when the gallery next opens. Their order is
// that of the dialogs, as OK in the gallery brings up the file dialog.
void chooseExisting(const std::string& path) {
  DialogScript(reportGallery::kTemplate).check(reportGallery::kExisting).press(IDOK).queue();
  DialogScript(kFileDialog).setText(CFileDialog::kName, path).press(IDOK).queue();
}

// Walks the sections and their objects in order and skips what is no text object. A short list
// therefore says nothing about other objects; a test that cares counts those separately.
std::vector<std::string> textsOf(const client::Report& report) {
  std::vector<std::string> texts;
  for (const client::Section& section : report.Sections())
    for (const client::Object& object : section.ReportObjects())
      if (const auto text = object.as<client::TextObject>()) texts.push_back(text.Text());
  return texts;
}

// A report that shows this text, in a file of that name.
void saveWithText(const std::string& path, const char* text) {
  const auto document = emptyReport();
  handleOf<client::Report>(*document).Sections()["D"].AddTextObject(text, 0, 0, {});
  must(document->SaveToFile(path, false));
}

}  // namespace

TEST_CASE("A blank report, and Cancel, leave the report to the host") {
  const auto document = emptyReport();
  DialogScript(reportGallery::kTemplate).check(reportGallery::kBlank).press(IDOK).queue();
  // OK on a blank report gives true as well, since no expert has made anything and the host goes
  // on with the document it has.
  CHECK(begin(*document));
  DialogScript(reportGallery::kTemplate).keys("{Escape}").queue();
  CHECK(begin(*document));
  CHECK(handleOf<client::Report>(*document).Sections().Count() == 5);
  CHECK_FALSE(document->IsModified());
}

TEST_CASE("An expert of the gallery makes the report") {
  OrdersShop shop;
  const Kept<RDReportDocument> document = shop.newReport();
  // The option is shared by the whole process. With 1 here, the test can tell the user's choice
  // from what ends up in the report. It is set anew for both subcases, because doctest runs the
  // body once for each.
  GetNewReportOptions().DefaultDataType = 1;
  SUBCASE("finished") {
    DialogScript(reportGallery::kTemplate).select(reportGallery::kExperts, "Form").press(IDOK).queue();
    DialogScript(reportExpert::kTemplate)
        .select(reportExpert::kTabs, "Fields")
        .step("fields", onPage(DialogScript(expertFieldsPage::kTemplate)
                                   .expand(report_expert::kFieldTree, "Customers")
                                   .click(report_expert::kFieldTree, "name")
                                   .press(expertFieldsPage::kAdd)))
        .press(IDOK)
        .queue();
    CHECK_FALSE(begin(*document));
    std::string printed;
    // The line break keeps a name from being found across the end of one line and the start of the
    // next.
    for (const std::string& line : shop.print(*document)) printed += line + '\n';
    // The join leaves out customers without an order, so the test does not insist on their names.
    for (const std::string& name :
         shop.column("SELECT DISTINCT c.name FROM orders o JOIN customers c ON c.id = o.customer"))
      CHECK(printed.find(name) != std::string::npos);
  }
  SUBCASE("cancelled") {
    DialogScript(reportGallery::kTemplate).press(IDOK).queue();
    DialogScript(reportExpert::kTemplate).press(IDCANCEL).queue();
    CHECK(begin(*document));
    // The option says 1 while the report still has 0, so nothing of the option has stayed in the
    // cancelled report.
    CHECK(document->GetReportDefinition()->settings.dataKind == 0);
  }
  CHECK(GetNewReportOptions().DefaultDataType == 1);  // the user's own
  // Cases that run later in this process would otherwise start with the 1.
  GetNewReportOptions().DefaultDataType = 0;
}

TEST_CASE(
    "The expert for grids of cubes shows each part of a total, and takes its tables away when cancelled") {
  using enum rowsColumnsPage::Id;
  const Star star;
  // Both rounds follow the same steps on a document of their own and differ in the last button, so
  // whatever differs afterwards is the work of that button.
  for (const uint16_t button : {IDCANCEL, IDOK}) {
    const auto document = emptyReport();
    const RDReportDefinition& report = *document->GetReportDefinition();
    DialogScript(reportGallery::kTemplate).select(reportGallery::kExperts, "OLAP Grid").press(IDOK).queue();
    DialogScript(olapExpert::kTemplate)
        .step("log on", onPage(DialogScript(cubePage::kTemplate).press(cubePage::kLogOn)))
        .press(olapExpert::kNext)
        .step("dimensions", onPage(DialogScript(kTemplate)
                                       .select(kSlices, "Region")
                                       .press(kAddToRows)
                                       .select(kSlices, "Date")
                                       .press(kAddToColumns)))
        .press(button)
        .queue();
    // The log-on step opens these two while the expert is still running, which is why they are
    // queued behind it.
    DialogScript(cubeTypeDialog::kTemplate).press(IDOK).queue();
    DialogScript(kFileDialog).setText(CFileDialog::kName, star.definition).press(IDOK).queue();
    const bool isCancelled = begin(*document);
    CHECK(isCancelled == (button == IDCANCEL));
    // After Cancel both sides are true, and there is no table; after OK both are false, and there
    // is at least one. The next line does the same for grids.
    CHECK((report.GetDatabaseDefinition().GetTableCount() == 0) == isCancelled);
    CHECK(report.GetOlapGrids().empty() == isCancelled);
    if (isCancelled) continue;
    const std::string words = PageWords().ofReport(*document);
    // The countries come from the rows and the years from the columns, so both parts of the grid
    // must have been printed.
    for (const char* word : {"Deutschland", "Frankreich", "USA", "2023", "2024"})
      CHECK_MESSAGE(words.find(word) != words.npos, words);
  }
}

TEST_CASE("A new report may begin as a copy of a file") {
  const TestFolder folder;
  saveWithText(folder / "Sales.dsr 2001.rpt", "From the file");  // only its end tells the kind of a file
  const auto document = emptyReport();
  const auto report = handleOf<client::Report>(*document);

  // Without a file, the gallery shows again.
  DialogScript(reportGallery::kTemplate).check(reportGallery::kExisting).press(IDOK).queue();
  DialogScript(kFileDialog).press(IDCANCEL).queue();
  chooseExisting(folder / "Sales.dsr 2001.rpt");
  CHECK_FALSE(begin(*document));
  CHECK(textsOf(report) == std::vector<std::string>{"From the file"});
  // The copy has no path of its own yet, so saving cannot land on the file it came from. It counts
  // as modified for the same reason: it exists nowhere else.
  CHECK(document->GetPathName() == "");
  CHECK(document->IsModified());
  must(document->SaveToFile(folder / "new.rpt", false));
  const auto saved = makeKept<RDReportDocument>();
  must(saved->OpenDocumentFile(folder / "new.rpt", QMDoc::OpenToRead));
  CHECK(textsOf(handleOf<client::Report>(*saved)) == std::vector<std::string>{"From the file"});
}

TEST_CASE("A file that cannot be read leaves the report as it was") {
  const TestFolder folder;
  saveWithText(folder / "whole.rpt", "Never seen");
  const std::string whole = readFile(folder / "whole.rpt");
  // The first half of a real report starts like one and breaks off later, whereas the next two
  // files are wrong from their first byte.
  writeFile(folder / "half.rpt", whole.substr(0, whole.size() / 2));
  writeFile(folder / "none.rpt", "This is no report.");
  writeFile(folder / "none.DSR", "This is no report either.");

  saveWithText(folder / "own.rpt", "First");
  const auto document = makeKept<RDReportDocument>();
  must(document->OpenDocumentFile(folder / "own.rpt", QMDoc::OpenToEdit));
  const auto report = handleOf<client::Report>(*document);
  const auto design = report.as<client::DReport>();
  // Taken before the failures and used again after them, so the section itself must survive, not
  // just an equal one.
  const client::Section details = report.Sections()["D"];
  for (const char* file : {"half.rpt", "none.rpt", "none.DSR"}) {
    CAPTURE(file);
    if (file == std::string_view("none.DSR")) DialogScript::answer("DSR Import found problems", IDOK);
    chooseExisting(folder / file);
    // Called directly and not through begin(), since an exception would leave begin() before it
    // checks the scripts.
    CHECK(failureOf([&] { design.reportExpert(0, {}, {}); }) != "");
    CHECK(DialogScript::failures() == "");  // The host shows why.
    CHECK(textsOf(report) == std::vector<std::string>{"First"});
    CHECK(details.ReportObjects().Count() == 1);
    CHECK_FALSE(document->IsModified());
  }
  // The report must still be usable after three failures: it takes a new object and saves to its
  // own file.
  details.AddTextObject("Second", 0, 600, {});
  must(document->DoFileSave());
  CHECK(document->GetPathName() == folder / "own.rpt");
}

TEST_CASE("Reports of earlier versions can be copied too") {
  for (const char* form : {"", "compound\n"}) {
    CAPTURE(form);
    const OlderFile older(form);
    const auto document = emptyReport();
    // Gives the report a fixed print date that the copy has to replace; below it must no longer be
    // fixed.
    handleOf<client::Report>(*document).setPrintDate(36000);
    chooseExisting(older.file);
    CHECK_FALSE(begin(*document));
    CHECK(document->GetReportDefinition()->GetNumberOfGroups() == 1);
    CHECK_FALSE(document->IsPrintDateFixed());
    must(document->SaveToFile(older / "new.rpt", false));
  }
}

TEST_CASE("Cancelling an expert of the whole report leaves that, and what can be undone") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  RDFormulaFieldDefinition& selection = *shop.document->GetReportDefinition()->GetRecordSelectionFormula();
  // Submitted as a command so that there is something to undo at the end.
  must(shop.document->SubmitCommand(std::make_unique<EditFormulaCommand>(
      *shop.document, selection, FormulaText{"{Orders.id} > 3", FLSyntax::Vantrel})));
  // The command has modified the report. Without this, the check after the two experts could not
  // tell whose change it sees.
  shop.document->SetModified(false);

  DialogScript::answer("not possible to undo", IDYES);
  DialogScript(styleExpert::kTemplate).press(IDCANCEL).queue();
  shop.design.styleExpert(shop.parent);
  DialogScript::answer("expert", IDYES);
  DialogScript(reportExpert::kTemplate).press(IDCANCEL).queue();
  shop.design.reenterReportExpert(shop.parent, {}, {});
  CHECK(DialogScript::failures() == "");
  CHECK_FALSE(shop.document->IsModified());
  // Takes back the formula command from the start. Had an expert dropped the history, the text
  // would still be "{Orders.id} > 3".
  shop.design.performUndo();
  CHECK(selection.GetFormulaText() == "");
}

}  // namespace vr
