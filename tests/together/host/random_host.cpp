/*
 * Plays a program that keeps three reports in slots and runs random actions on them. While an
 * action runs, the timer, the reports' events and the dialogs come back through meanwhile, which
 * may start further actions inside the first. Both ways go through make, which counts the depth
 * and catches failures, so that a refusal with a reason is merely told and the rest is collected
 * for the caller. The depth and a budget for each run keep the nesting finite. Since an inner
 * action may empty or refill a slot, an outer one must hold its own references to what it uses.
 */
#include "random_host.h"

#include <typeinfo>

#include "client/DReport.h"
#include "client/Database.h"
#include "client/ExportOptions.h"
#include "client/Page.h"
#include "client/PageEngine.h"
#include "client/PageGenerator.h"
#include "client/Pages.h"
#include "client/ReportObject.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "framework/objects/com_object.h"
#include "host_reports.h"
#include "model/IReportChangeSink.h"
#include "platform/com/connection.h"
#include "platform/com/safe_array.h"
#include "platform/window/script.h"

namespace vr {

using namespace client;

constexpr const char* kCountries[] = {"All", "Brasil"};

// The long actions, during which others can come. Export stands twice and so gets two draws in
// twelve. Adding or moving a row, here or in kMoments, changes what a given seed does.
const RandomHost::Action RandomHost::kRuns[] = {
    {"print", &RandomHost::print},          {"export", &RandomHost::exportFile},
    {"export", &RandomHost::exportFile},    {"save", &RandomHost::save},
    {"save older", &RandomHost::saveOlder}, {"read", &RandomHost::read},
    {"page", &RandomHost::showPage},        {"last page", &RandomHost::showLastPage},
    {"groups", &RandomHost::showGroups},    {"find", &RandomHost::findText},
    {"refresh", &RandomHost::refresh},      {"HTML", &RandomHost::renderHtml},
};
// The short actions, which take away or alter what a long one may be using. Inside another action
// they are drawn more often than the long ones.
const RandomHost::Action RandomHost::kMoments[] = {
    {"open", &RandomHost::open},
    {"close", &RandomHost::close},
    {"close pages", &RandomHost::closePages},
    {"discard", &RandomHost::discard},
    {"cancel", &RandomHost::cancel},
    {"log off", &RandomHost::logOff},
    {"remove group", &RandomHost::removeGroup},
    {"remove section", &RandomHost::removeSection},
    {"remove object", &RandomHost::removeObject},
    {"select", &RandomHost::select},
    {"answer", &RandomHost::answerParameters},
    {"undo", &RandomHost::undo},
};

// ---- When

RandomHost::Timer::Timer(RandomHost& host) : host_(host) {
  Create(nullptr, {}, 0);
  // With no wait asked for, a tick can come whenever messages are handled. The timer is the host's
  // last member, so it is created after the others and destroyed before them.
  SetTimer(1, 0);
}
intptr_t RandomHost::Timer::OnMessage(const Msg& m) {
  if (m.id != WM_TIMER) return CWnd::OnMessage(m);
  host_.meanwhile("timer", host_.pace_);
  return 0;
}

// Hears of each change of a report, as a design host does.
class RandomHost::ChangeSink : public Parts<CCmdTarget, IReportChangeSink> {
 public:
  static void Connect(RandomHost& host, const Report& report) {
    const auto points = ComPtr<IUnknown>(report.get()).as<IConnectionPointContainer>();
    ComPtr<IConnectionPoint> point;
    uint32_t cookie = 0;
    check(points->FindConnectionPoint(IReportChangeSink::iid, point.out()));
    // The connection point holds its own reference, which keeps the sink alive after this
    // temporary one is gone.
    check(point->Advise(makeKept<ChangeSink>(host).get(), &cookie));
  }
  explicit ChangeSink(RandomHost& host) : host_(host) {}
  // Inner actions report their failures through make, so the report hears S_OK whatever happened
  // in between.
  HRESULT ReportChanged(int32_t code, IUnknown*) override {
    host_.meanwhile(("change " + std::to_string(code)).c_str(), 12);
    return S_OK;
  }

 private:
  RandomHost& host_;
};

// The seed also decides whether changes are heard: 10000139 is above the limit of 10000000,
// 6000667 is below it.
RandomHost::RandomHost(Application application, uint32_t seed, bool tells)
    : application_(std::move(application)),
      hearsChanges_(seed >= kFirstWithChanges),
      chance_(seed),
      tells_(tells) {
  DialogScript::whenUnexpected([this](CDialog& dialog) { answer(dialog); });
}
RandomHost::~RandomHost() {
  // Done here and not left to the members, because closing a report may still call the handlers.
  // The depth, the texts and the timer are declared after the slots and would be gone by then.
  for (Shown& shown : shown_) shown = {};
  static_cast<void>(DialogScript::failures());  // Message boxes were cancelled, too.
}

void RandomHost::Run(int runs) {
  // The budget is still 0 here, so nothing interrupts these first openings.
  for (Shown& shown : shown_) make("open", [&] { open(shown); });
  constexpr uint32_t kPaces[] = {1, 3, 10, 40};  // Some wait until the run is well on its way.
  while (runs--) {
    left_ = int(1 + chance_.below(14));
    pace_ = chance_.any(kPaces);
    // With changes heard, half of the runs call any member, a quarter are short actions and a
    // quarter long ones. Without them it is one short action to four long ones, and the first test
    // stops before it spends a draw.
    if (hearsChanges_ && chance_.oneIn(2))
      make("call", [this] { callAnything(); });
    else
      make(chance_.oneIn(hearsChanges_ ? 2 : 5) ? chance_.any(kMoments) : chance_.any(kRuns));
  }
}

void RandomHost::meanwhile(const char* from, uint32_t chance) {
  constexpr int kDeepest = 3;
  // At depth 0 no action is running, so there is nothing to interrupt. The chance is drawn last,
  // so a call that is ruled out anyway does not use up a random number and shift the later ones.
  if (!depth_ || depth_ > kDeepest || left_ <= 0 || !chance_.oneIn(chance)) return;
  // Taken off before the call, so that whatever nests inside it sees the smaller budget.
  --left_;
  tell(from + std::string(":"));
  if (chance_.oneIn(2)) return make("call", [this] { callAnything(); });
  // A long action may nest at depths 1 and 2, one time in four. At depth 3 just the short ones
  // remain, and what they set off at depth 4 is stopped above.
  make(depth_ < kDeepest && chance_.oneIn(4) ? chance_.any(kRuns) : chance_.any(kMoments));
}

void RandomHost::answer(CDialog& dialog) {
  tell("dialog " + std::to_string(dialog.templateId()));
  // Comes while the dialog still waits, so its report may be changed or closed before the answer.
  meanwhile("dialog", 3);
  if (chance_.oneIn(2)) DialogScript(dialog.templateId()).press(IDOK).run(dialog);
}

// ---- What

void RandomHost::tell(const std::string& what) const {
  // Indented by depth: two spaces for a run, four for what it calls. As stderr is not buffered,
  // the last line names the call under way if the process dies.
  if (tells_) fprintf(stderr, "%*s%s\n", 2 + 2 * depth_, "", what.c_str());
}

void RandomHost::make(const Action& action) {
  make(action.name, [&] { (this->*action.run)(); });
}
void RandomHost::make(const std::string& name, const std::function<void()>& run) {
  tell(name);
  ++depth_;
  try {
    run();
  } catch (const Failure& failure) {
    // "= " marks a refusal. One with words is as good as success here; an empty one or a bare
    // "error 0x..." goes into unclear_.
    const std::string reason = failure.what();
    tell("= " + reason);
    // A report's rows answer E_FAIL whatever fails, and the words say what.
    if (reason.empty() || reason.starts_with("error 0x"))
      unclear_ += name + ": " + std::to_string(uint32_t(failure.status)) + " " + reason + "\n";
  } catch (const std::exception& other) {
    // Something other than a Failure is always unclear, so the type's name is noted with its
    // words.
    unclear_ += name + ": " + typeid(other).name() + " " + other.what() + "\n";
  }
  --depth_;
}

// One time in five the first subreport found, if there is one. The report is null if the slot was
// closed, and the caller's action then works on that.
Report RandomHost::anyReport() {
  const Report main = any().report;
  if (!main || !chance_.oneIn(5)) return main;
  for (const Section& section : main.Sections())
    for (const Object& object : section.ReportObjects())
      if (const SubreportObject subreport = object.as<SubreportObject>()) return subreport.OpenSubreport();
  return main;
}
// Gives a shared pointer and not the slot's own, so that closePages or close in the middle of a
// call cannot destroy the pages it runs on. A closed slot is opened first, since pages need a
// report.
std::shared_ptr<PageSource> RandomHost::anyPages() {
  Shown& shown = any();
  if (!shown.report) open(shown);
  if (!shown.pages) shown.pages = std::make_shared<PageSource>(shown.report.get());
  return shown.pages;
}
ReportViewName RandomHost::anyView() {
  return {chance_.oneIn(4) ? std::to_string(chance_.below(4)) : ""};
}

void RandomHost::print() {
  anyReport().PrintOut(false);
}
void RandomHost::exportFile() {
  constexpr VRExportFormatType kFormats[] = {vrEFTVantrelReport,
                                             vrEFTVantrelReport70,
                                             vrEFTDataInterchange,
                                             vrEFTRecordStyle,
                                             vrEFTRichText,
                                             vrEFTExactRichText,
                                             vrEFTWordForWindows,
                                             vrEFTPortableDocFormat,
                                             vrEFTText,
                                             vrEFTPaginatedText,
                                             vrEFTExcel80,
                                             vrEFTExcel80Tabular,
                                             vrEFTHTML40,
                                             vrEFTXML,
                                             vrEFTHTML32Standard,
                                             vrEFTReportDefinition,
                                             vrEFTCommaSeparatedValues};
  const Report report = anyReport();
  const ExportOptions options = report.ExportOptions();
  const VRExportFormatType format = chance_.any(kFormats);
  tell("format " + std::to_string(format));
  // Clears what an earlier export or a random call left in the options. The file names for all
  // kinds are then set, whatever the format.
  options.Reset();
  options.setFormatType(format);
  options.setDestinationType(vrEDTDiskFile);
  options.setDiskFileName("exported");
  options.setHTMLFileName("exported.html");
  options.setXMLFileName("exported.xml");
  report.Export(false);
}
void RandomHost::save() {
  // Three names in all, so saves overwrite each other. saved1.rpt and saved2.rpt are also among
  // the texts that random calls use as paths.
  anyReport().Save("saved" + std::to_string(chance_.below(3)) + ".rpt");
}
void RandomHost::saveOlder() {
  anyReport().SaveAs("older.rpt", vr70FileFormat);
}
void RandomHost::read() {
  anyReport().ReadRecords();
}
void RandomHost::showPage() {
  // Asks for pages 1 to 20 without looking how many there are, so a page past the end is a normal
  // request.
  anyPages()->GetPage(anyView(), int32_t(1 + chance_.below(20)));
}
void RandomHost::showLastPage() {
  anyPages()->GetLastPageNumber(anyView());
}
void RandomHost::showGroups() {
  anyPages()->GetGroupTree(anyView());
}
void RandomHost::findText() {
  anyPages()->FindText(anyView(), "Brasil", int32_t(1 + chance_.below(3)));
}
void RandomHost::refresh() {
  anyPages()->Refresh();
}
void RandomHost::renderHtml() {
  // An array without elements stands for the whole report, not for one group of it.
  const SAFEARRAYBOUND none{0, 0};
  Variant wholeReport;
  wholeReport.parray = SafeArrayCreate(VT_I4, 1, &none);
  wholeReport.vt = VT_ARRAY | VT_I4;
  const PageGenerator pages = anyReport().PageEngine().CreatePageGenerator(wholeReport);
  pages.Pages()[int32_t(1 + chance_.below(3))].RenderHTML(true, vrFramePageStyle, vrToolbarRefreshButton, "",
                                                          vrUISafeArrayType);
}

void RandomHost::open(Shown& shown) {
  constexpr const char* kFiles[] = {"plain", "mixed", "mixed"};
  // Two of three are the mixed report, and one of three comes with its data, so
  // "../mixed_data.rpt" comes up two times in nine.
  const std::string file =
      std::string("../") + chance_.any(kFiles) + (chance_.oneIn(3) ? "_data" : "") + ".rpt";
  tell(file);
  // Prepared in a local and put into the slot last. If a step here throws, the slot keeps its
  // former report.
  Shown opened{application_.OpenReport(file)};
  const Report& report = opened.report;
  report.setDisplayProgressDialog(!chance_.oneIn(3));
  report.setEnableParameterPrompting(chance_.oneIn(4));
  report.setMorePrintEngineErrorMessages(chance_.oneIn(2));
  setHostParameters(report, chance_.any(kCountries), int32_t(chance_.below(5)));
  report.SelectPrinter("PDF", "PDF", "printed.pdf");
  // The listeners are kept in the slot beside the report, so they last as long as it is shown
  // there.
  opened.heard.push_back(report.onBeforeFormatPage([this](int32_t) { meanwhile("before page", 12); }));
  opened.heard.push_back(report.onAfterFormatPage([this](int32_t) { meanwhile("after page", 12); }));
  opened.heard.push_back(report.onNoData([this](bool&) { meanwhile("no data", 2); }));
  // This event comes far more often than those of pages, hence one call in 400 and not one in 12.
  if (chance_.oneIn(3))
    opened.heard.push_back(
        report.Sections()["D"].onFormat([this](const Object&) { meanwhile("section", 400); }));
  if (hearsChanges_) ChangeSink::Connect(*this, report);
  // The slot holds the new report before the old one ends, so a call that comes from that end
  // finds a complete slot.
  const Shown before = std::exchange(shown, std::move(opened));  // whose end may call out, too
}
void RandomHost::open() {
  open(any());
}
void RandomHost::close() {
  // The pool may hold objects of this report, which would keep it open after the slot lets go. It
  // is cleared for the other slots' reports as well.
  call_.Forget();
  const Shown before = std::exchange(any(), {});
}
void RandomHost::closePages() {
  any().pages.reset();
}
void RandomHost::discard() {
  anyReport().DiscardSavedData();
}
void RandomHost::cancel() {
  anyReport().CancelPrinting();
}
void RandomHost::logOff() {
  // Concerns the application and not a slot, so it can take the connection from whichever report
  // is reading at that moment.
  application_.LogOffServer("XQSODBC.DLL", "../orders.db");
}
void RandomHost::removeGroup() {
  // The reports are designed with a single group, so number 2 is refused unless a random call has
  // added another.
  anyReport().DeleteGroup(int16_t(1 + chance_.below(2)));
}
void RandomHost::removeSection() {
  const Sections sections = anyReport().Sections();
  // Sections count from 1: with a count of 7, the draw of 0 to 6 becomes 1 to 7.
  sections.Delete(int32_t(1 + chance_.below(size_t(sections.Count()))));
}
void RandomHost::removeObject() {
  const Sections sections = anyReport().Sections();
  const Section section = sections[int32_t(1 + chance_.below(size_t(sections.Count())))];
  // An empty section is left alone, as there is no number to draw from a count of 0.
  if (const int32_t count = section.ReportObjects().Count())
    section.DeleteObject(section.ReportObjects()[int32_t(1 + chance_.below(size_t(count)))]);
}
void RandomHost::select() {
  constexpr const char* kSelections[] = {"", "{Orders.quantity} > 3", "{Customers.country} = \"Brasil\"",
                                         "{Orders.quantity} > 1000"};
  // When a selection leaves no records, the handler set by onNoData comes in, which calls out one
  // time in two.
  anyReport().setRecordSelectionFormula(chance_.any(kSelections));
}
void RandomHost::answerParameters() {
  // May come while the report runs, from a dialog or an event, and so change a parameter that its
  // selection is using.
  setHostParameters(anyReport(), chance_.any(kCountries), int32_t(chance_.below(6)));
}
void RandomHost::undo() {
  const DReport designed = any().report.as<DReport>();
  if (chance_.oneIn(3))
    designed.performRedo();
  else
    designed.performUndo();
}
void RandomHost::callAnything() {
  // Held here for the whole walk, so the report outlives a close that comes in the middle of it.
  const Report report = any().report;
  // One time in eight, or if the slot is empty, the walk starts from the application.
  IUnknown* const from =
      report && !chance_.oneIn(8) ? static_cast<IUnknown*>(report.get()) : application_.get();
  call_.Make(from, [this](const std::string& member) { tell(member); });
}

}  // namespace vr
