// What others do to a report while it works and lets them act.
#include <set>

#include "automation/database/client_shop.h"
#include "automation/notices/host.h"
#include "client/Application.h"
#include "client/Report.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/viewer/page_source.h"
#include "framework/app/module_app.h"
#include "output/print/pdf_pages.h"
#include "platform/window/window.h"
#include "support/damaged_report.h"
#include "support/handles.h"
#include "support/hosted_report.h"
#include "support/kept_report.h"

using namespace vr;
using client::Report;

namespace {

// Acts as soon as somebody serves messages.
class Meanwhile : public CWnd {
 public:
  // The message waits in the queue until somebody serves it. The act therefore runs in the midst
  // of the work under way, on the same thread. The window has to be created first, as the message
  // is posted to it.
  explicit Meanwhile(std::function<void()> act) : act_(std::move(act)) {
    Create(nullptr, {}, 0);
    PostMessage(WM_USER);
  }
  intptr_t OnMessage(const Msg& m) override {
    if (m.id != WM_USER) return CWnd::OnMessage(m);
    act_();
    return 0;
  }

 private:
  const std::function<void()> act_;
};

// Something that another client does to the report, with the failure text that it must get while
// the report works. An empty text means that it is allowed.
struct Act {
  std::string_view name;
  void (*run)(const Report&);
  std::string_view answer;
};
constexpr std::string_view kRefused = "E_ACCESSDENIED";
// What would change the report, its records or its files, or start other work, is refused. Only
// the last act, which merely looks, goes through.
const Act kActs[] = {
    {"discards its data", [](auto& r) { r.DiscardSavedData(); }, kRefused},
    {"reads", [](auto& r) { r.ReadRecords(); }, kRefused},
    {"prints", [](auto& r) { r.PrintOut(false); }, kRefused},
    {"saves", [](auto& r) { r.Save("/tmp/never.rpt"); }, kRefused},
    {"selects others", [](auto& r) { r.setRecordSelectionFormula("{O.Id} > 3"); }, kRefused},
    {"deletes an object",
     [](auto& r) {
       const auto section = r.Sections()["D"];
       section.DeleteObject(section.ReportObjects()[1]);
     },
     kRefused},
    {"refreshes it in a viewer", [](auto& r) { client::PageSource(r.get()).Refresh(); }, kRefused},
    {"looks", [](auto& r) { r.HasSavedData(); }, ""},
};

struct Work {
  std::string_view name;
  void (*run)(const Report&, const TestFolder&);
};
// Saving has to stay the first entry: the test with the host recognises it by its address at the
// start of this table.
const Work kWorks[] = {
    {"is saved with its data",
     [](auto& r, auto& folder) {
       r.Save(folder / "saved.rpt");
     }},
    {"reads",
     [](auto& r, auto&) {
       r.ReadRecords();
     }},
    {"prints",
     [](auto& r, auto&) {
       r.PrintOut(false);
     }},
    {"is refreshed in a viewer",
     [](auto& r, auto&) {
       client::PageSource(r.get()).Refresh();
     }},
};

// How the act ends while the report works, which does its work all the same.
std::string answerDuring(const Work& work, const std::function<void(const Report&)>& act) {
  const QMModuleApp serving;
  KeptReport kept;
  kept.document().SetSaveDataWithReport(true);
  // The pages from before the new field are kept, to show at the end that the work has read and
  // shown it.
  const std::string pages = kept.pages();
  kept.show("O.Country");  // so it has to read again
  const Report report = handleOf<Report>(kept.document());
  report.setDisplayProgressDialog(false);
  report.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", kept.folder / "printed.pdf");
  // This text stays if the work never serves messages. The caller's comparison then fails, so an
  // act that did not run cannot pass for one that was answered.
  std::string answer = "never served";
  // Made last, right before the work, so that its message is still waiting when the work begins.
  // It refers to the answer and the report and is destroyed before them.
  const Meanwhile other([&] { answer = failureOf([&] { act(report); }); });
  work.run(report, kept.folder);
  // Whatever the act was told, the report must end up with its records and with pages that show
  // the new field.
  CHECK(report.HasSavedData());
  CHECK(kept.pages() != pages);
  return answer;
}

}  // namespace

// Tries every act during every work, 32 pairs in all. Each pair gets a report of its own, so no
// act can spoil the next.
TEST_CASE("While a report works, others that are served meanwhile take nothing away") {
  for (const Work& work : kWorks)
    for (const Act& act : kActs) {
      CAPTURE(work.name);
      CAPTURE(act.name);
      CHECK(answerDuring(work, act.run) == act.answer);
    }
}

TEST_CASE("A host saves a report while it works, unless that is a save") {
  // Saves as a host of an embedded report does, through IPersistStorage into a storage of its own
  // and not into the report's file. SaveCompleted ends the save that Save began.
  const auto save = [](const Report& report) {
    const auto embedded = ComPtr<IUnknown>(report.get()).as<IPersistStorage>();
    client::check(embedded->Save(newStorage().get(), false));
    client::check(embedded->SaveCompleted(nullptr));
  };
  for (const Work& work : kWorks) {
    CAPTURE(work.name);
    // Compares addresses: only the first entry of the table, the save, keeps the host out.
    CHECK(answerDuring(work, save) == (&work == kWorks ? "The file is in use by another application." : ""));
  }
}

TEST_CASE("Who hears of what a save does to the records cannot discard them") {
  const TestFolder folder;
  const SampleDatabase shop(BackEnd::Sqlite,
                            "CREATE TABLE sales (pieces INTEGER); INSERT INTO sales VALUES (3), (5);");
  const Report report = client::Application::create().NewReport();
  RDReportDocument& document = documentOf(report.get());
  REQUIRE(ClientTables(document).add("sales", shop) == S_OK);
  report.Sections()["D"].AddFieldObject("{sales.pieces}", 0, 0);
  report.ReadRecords();
  document.SetSaveDataWithReport(true);
  Host host(document);
  std::set<std::string> answers;
  // Tries to discard the records at every notice. The set keeps each different answer once, so a
  // single entry means that at least one notice came and that none of the attempts got through.
  host.hear = [&](int32_t, IUnknown*) {
    answers.insert(failureOf([&] { report.DiscardSavedData(); }));
  };
  report.SaveAs(folder / "saved.rpt", vr70FileFormat);  // reads them again, as they have no view there
  // Stops listening once the save is over, so that later notices add no answers.
  host.hear = nullptr;
  CHECK(answers == std::set<std::string>{"E_ACCESSDENIED"});
  CHECK(client::Application::create().OpenReport(folder / "saved.rpt").HasSavedData());
}

TEST_CASE("A report whose last client lets go while it is saved is saved all the same") {
  const QMModuleApp serving;
  KeptReport kept;
  kept.document().SetSaveDataWithReport(true);
  kept.pages();
  kept.show("O.Country");
  const std::string pages = kept.pages(), path = kept.folder / "saved.rpt";
  // Without its records the report has to read again during the save, and that gives the waiting
  // message its chance.
  kept.document().GetDataSourceManager()->DiscardSavedData(true);
  Report report = handleOf<Report>(kept.document());
  // Empties the very handle through which Save was called, while that call is still running. The
  // save must not depend on the client's hold on the report.
  const Meanwhile other([&] { report = {}; });
  report.Save(path);
  // Shows that the message was served during the save; otherwise the handle would still be set.
  CHECK(!report);
  CHECK(KeptReport(path).pages() == pages);
}
