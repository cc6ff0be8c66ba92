// What others do to a report while it works and lets them act.
#include "client/Report.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/viewer/page_source.h"
#include "framework/app/module_app.h"
#include "output/print/pdf_pages.h"
#include "platform/window/window.h"
#include "support/handles.h"
#include "support/kept_report.h"

using namespace vr;
using client::Report;

namespace {

// Acts as soon as somebody serves messages.
class Meanwhile : public CWnd {
 public:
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

struct Act {
  std::string_view name;
  void (*run)(const Report&);
  std::string_view answer;
};
constexpr std::string_view kRefused = "E_ACCESSDENIED";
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

}  // namespace

TEST_CASE("While a report works, others that are served meanwhile take nothing away") {
  const QMModuleApp serving;
  for (const Work& work : kWorks)
    for (const Act& act : kActs) {
      CAPTURE(work.name);
      CAPTURE(act.name);
      KeptReport kept;
      kept.document().SetSaveDataWithReport(true);
      const std::string pages = kept.pages();
      kept.show("O.Country");  // so it has to read again
      const Report report = handleOf<Report>(kept.document());
      report.setDisplayProgressDialog(false);
      report.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", kept.folder / "printed.pdf");
      std::string answer = "never served";
      const Meanwhile other([&] { answer = failureOf([&] { act.run(report); }); });
      work.run(report, kept.folder);
      CHECK(answer == act.answer);
      CHECK(report.HasSavedData());
      CHECK(kept.pages() != pages);
    }
}

TEST_CASE("A report whose last client lets go while it is saved is saved all the same") {
  const QMModuleApp serving;
  KeptReport kept;
  kept.document().SetSaveDataWithReport(true);
  kept.pages();
  kept.show("O.Country");
  const std::string pages = kept.pages(), path = kept.folder / "saved.rpt";
  kept.document().GetDataSourceManager()->DiscardSavedData(true);
  Report report = handleOf<Report>(kept.document());
  const Meanwhile other([&] { report = {}; });
  report.Save(path);
  CHECK(!report);
  CHECK(KeptReport(path).pages() == pages);
}
