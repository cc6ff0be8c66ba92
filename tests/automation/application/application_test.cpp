// How clients get their reports, and how long the engine works for them.
#include "client/Application.h"

#include <filesystem>
#include <thread>

#include "automation/exports.h"
#include "client/Database.h"
#include "client/DatabaseTables.h"
#include "client/FieldObject.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/viewer/page_source.h"
#include "framework/options/options_store.h"
#include "platform/com/error_info.h"
#include "report/document/report_document.h"
#include "report/fields/special_fields.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/kept_report.h"
#include "support/report_over_table.h"
#include "support/sample_database.h"

using namespace vr;
using client::Application;
using client::Report;

// Each row holds a path, an optional open method and the exact failure text. The last two rows
// pass a bad method with a file that is no report, and expect the complaint about the method, so
// the method is judged before the content.
TEST_CASE("what is no report is refused with a description") {
  TestFolder folder;
  const std::string text = folder / "letter.txt";
  writeFile(text, "Dear reader,");
  const struct {
    std::string path;
    client::Value method;
    std::string failure;
  } kCases[] = {
      {folder / "missing.rpt", {}, "missing.rpt cannot be opened. File not found."},
      {"", {}, "File not found."},
      {text, {}, "letter.txt cannot be opened. The file is damaged, or no report."},
      {text, 2, "E_INVALIDARG"},
      {text, "copy", "A value has the wrong type."},
  };
  const Application application = Application::create();
  for (auto& c : kCases) {
    CAPTURE(c.path);
    CHECK(failureOf([&] { application.OpenReport(c.path, c.method); }) == c.failure);
  }
  // A refused opening must leave the file as it was.
  CHECK(readFile(text) == "Dear reader,");

  ComPtr<IReport> none;
  // The raw interface is called here because the error info is read directly: its iid has to name
  // IApplication as the source of the failure.
  CHECK(failed(application.get()->OpenReport(Bstr(text).get(), Variant::missing(), none.out())));
  CHECK(takeErrorInfo().iid == IApplication::iid);
}

TEST_CASE("a report opens in its place or as a copy, and a new one is empty") {
  KeptReport designed;
  const std::string path = designed.save(), pages = designed.pages();
  const Application application = Application::create();
  {
    // The copy lives only in this block, so it is closed before the report is saved under the same
    // path again.
    const Report copy = application.OpenReport(path, vrOpenReportByTempCopy);
    std::filesystem::remove(path);  // A copy needs its file no more.
    CHECK(pagesOf(documentOf(copy.get())) == pages);
  }
  // The file was removed above, so it has to be written anew before it can be opened in its place.
  designed.save();
  CHECK(pagesOf(documentOf(application.OpenReport(path).get())) == pages);

  const Report made = application.NewReport();
  CHECK(made.Application() == application);
  CHECK(made.NumberOfGroup() == 0);
}

TEST_CASE("the engine works until everybody has let go, and starts again") {
  // True while the value false, set below, is in force. Once the engine has ended, the option
  // reads true again.
  const auto optionsHold = [] {
    return !GetDatabaseOptions().morePrintEngineErrorMessages;
  };
  for (int round = 1; round <= 2; ++round) {
    CAPTURE(round);
    // A reference left over from the first round would make the second fail here.
    REQUIRE(DllCanUnloadNow() == S_OK);
    Application application = Application::create();
    CHECK(application.GetVersion() == 2128);
    application.SetMorePrintEngineErrorMessages(false);

    // The optional lets the report be destroyed in mid-test, while a field of it is still held.
    std::optional<HostedReport> report(std::in_place);
    REQUIRE(report->stream->InitNew() == S_OK);
    application = {};
    CHECK(optionsHold());  // The report has an application of its own.

    RDFieldManager& fields = report->document().GetReportDefinition()->GetFieldManager();
    ComPtr<IDispatch> field(fields.FindSpecialVarField(vrSVTPrintDate)->GetIDispatch(false));
    REQUIRE(field);
    // From here on the field's dispatch interface alone keeps the engine and its options alive.
    report.reset();
    CHECK(optionsHold());
    CHECK(DllCanUnloadNow() == S_FALSE);

    field = nullptr;
    CHECK_FALSE(optionsHold());
    CHECK(DllCanUnloadNow() == S_OK);
  }
}

TEST_CASE("several threads run reports at once") {
  const TestFolder folder;
  const std::string path = folder / "items.rpt";
  const SampleDatabase items(BackEnd::Sqlite,
                             "CREATE TABLE items(id INT, name VARCHAR(20));"
                             "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 2000) "
                             "INSERT INTO items SELECT i, 'item ' || i FROM n");
  const Application application = Application::create();
  {
    // The design goes out of scope before the threads open the saved file.
    const Report design = newReportOver(items, "items", application);
    design.Sections()["D"].AddFieldObject("{items.id}", 0, 0);
    design.Sections()["D"].AddFieldObject("{items.name}", 2000, 0);
    design.Save(path);
  }
  // Every call opens a report of its own from the same path, and the threads share just the
  // application.
  const auto print = [&] {
    const Report report = application.OpenReport(path);
    report.setDisplayProgressDialog(false);
    client::PageSource source(report.get());
    size_t records = 0;
    PageContent page;
    for (int32_t number = 1; !page.isLast; ++number) {
      page = source.GetPage({}, number);
      // A section counts when it has exactly two objects, as a detail section has with its id and
      // name. The 2000 rows therefore give 2000, however they fall on pages.
      for (const PageSection& section : page.sections) records += section.objects.size() == 2;
    }
    return records;
  };
  size_t printed[4] = {};
  {
    // The threads join at the end of this block, so the counts are complete when they are checked.
    // Each thread writes to its own element, so no lock is needed.
    std::vector<std::jthread> threads;
    for (size_t& records : printed) threads.emplace_back([&] { records = print(); });
  }
  for (const size_t records : printed) CHECK(records == 2000);
}
