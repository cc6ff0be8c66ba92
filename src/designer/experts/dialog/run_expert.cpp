#include "designer/experts/dialog/run_expert.h"

#include <algorithm>
#include <array>

#include "charts/chart/chart_style.h"
#include "database/access/report_options.h"
#include "database/definition/database_definition.h"
#include "designer/experts/build/build_report.h"
#include "designer/experts/dialog/expert_choices.h"
#include "designer/experts/dialog/steps.h"
#include "designer/experts/entered_report.h"
#include "designer/olap/expert/grid_change.h"
#include "designer/olap/expert/run_expert.h"
#include "designer/selection/edit_selection.h"
#include "dialogs/report-expert.h"
#include "framework/app/message.h"
#include "framework/document/summary_info.h"
#include "framework/options/options_store.h"
#include "olap/grid/olap_grid_object.h"
#include "platform/window/message_box.h"
#include "platform/window/tab.h"
#include "report/bands/placed_objects.h"
#include "report/commands/fields/experts.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {
namespace {

class ReportExpertDialog : public QMDialog {
 public:
  ReportExpertDialog(CWnd* parent, ReportExpertInfo& settings)
      : QMDialog(kTemplate, parent), settings_(settings) {}

 private:
  using enum reportExpert::Id;
  static constexpr uint32_t kAskLeave = 16808;  // its text

  bool OnInitDialog() override;
  intptr_t OnMessage(const Msg&) override;
  void OnOK() override;
  void OnCancel() override;

  // ---- Tabs
  size_t getTab(ExpertStepId) const;  // past the last one: the expert has no such step
  void addLinksTab();
  void changeTab(int tab);  // asks the page that is shown
  void goOn(int by);        // to the next step, or back
  void goToTab(size_t tab);
  void showStep(size_t tab);

  // ---- The page that is shown
  bool mayLeave() const { return !page_ || page_->SendMessage(EXPERT_MSG_MAY_LEAVE); }
  bool savePage() const { return !page_ || page_->UpdateData(true); }
  std::optional<MissingStep> findMissing(const ExpertStep&) const;
  void openDataSource();

  ReportExpertInfo& settings_;
  const ExpertChoices before_{settings_};
  std::vector<const ExpertStep*> steps_;  // one for each tab
  size_t shown_ = 0;
  CNSFlexDialog* page_ = nullptr;  // goes with its window; null: the step has none
};

// ---- Tabs

bool ReportExpertDialog::OnInitDialog() {
  auto& tabs = control<CTabCtrl>(kTabs);
  tabs.DeleteAllItems();
  for (const ExpertStep& step : GetExpertSteps()) {
    if (!step.kinds.Has(settings_.expertKind)) continue;
    if (step.id == ExpertStepId::Links && !CanLinkTables(settings_)) continue;
    tabs.InsertItem(tabs.GetItemCount(), resourceText(step.tab));
    steps_.push_back(&step);
  }
  SetWindowText(resourceText(textId::reportExperts + uint32_t(settings_.expertKind)));
  if (settings_.snapshot) setText(IDCANCEL, resourceText(textId::cancelButton));
  QMDialog::OnInitDialog();
  showStep(0);
  enable(IDOK, settings_.snapshot != nullptr);  // A new report cannot be finished at once.
  openDataSource();
  return false;
}

size_t ReportExpertDialog::getTab(ExpertStepId id) const {
  return size_t(std::ranges::find(steps_, id, &ExpertStep::id) - steps_.begin());
}

void ReportExpertDialog::addLinksTab() {
  if (getTab(ExpertStepId::Links) < steps_.size()) return;
  const auto& links = *std::ranges::find(GetExpertSteps(), ExpertStepId::Links, &ExpertStep::id);
  steps_.insert(steps_.begin() + 1, &links);
  control<CTabCtrl>(kTabs).InsertItem(1, resourceText(links.tab));
  if (shown_ > 0) ++shown_;
  enable(kNext, shown_ + 1 < steps_.size());
}

void ReportExpertDialog::changeTab(int tab) {
  if (tab < 0 || size_t(tab) >= steps_.size() || size_t(tab) == shown_) return;
  if (mayLeave()) return goToTab(size_t(tab));
  control<CTabCtrl>(kTabs).SetCurSel(int(shown_));
}

// Groups and totals are optional: who has none is not sent back to them by the steps that they serve.
void ReportExpertDialog::goOn(int by) {
  if (!mayLeave() || !savePage()) return;
  const auto isForOthers = [&](size_t tab) {
    const auto missing = findMissing(*steps_[tab]);
    return missing && (missing->step == ExpertStepId::Group || missing->step == ExpertStepId::Total);
  };
  size_t tab = shown_ + size_t(by);  // A step before the first wraps round to a number past the last.
  while (tab < steps_.size() && isForOthers(tab)) tab += size_t(by);
  if (tab < steps_.size()) showStep(tab);
}

void ReportExpertDialog::goToTab(size_t tab) {
  if (tab < steps_.size() && savePage()) return showStep(tab);
  control<CTabCtrl>(kTabs).SetCurSel(int(shown_));
}

// A step that lacks another one leads there.
void ReportExpertDialog::showStep(size_t tab) {
  if (page_) std::exchange(page_, nullptr)->DestroyWindow();
  if (const auto missing = findMissing(*steps_[tab])) {
    QMMessageBoxFmt(this, textId::reportExpertWarning, missing->message, MB_OK | MB_ICONEXCLAMATION);
    return showStep(getTab(missing->step));
  }
  shown_ = tab;
  control<CTabCtrl>(kTabs).SetCurSel(int(tab));
  enable(kBack, tab > 0);
  const bool wasNext = CWnd::GetFocus() == GetDlgItem(kNext);
  enable(kNext, tab + 1 < steps_.size());
  const bool isChart = steps_[tab]->id == ExpertStepId::Chart;
  show(kChartHint, isChart);
  enable(IDOK, settings_.snapshot || settings_.IsComplete());  // Some pages know better.
  // The keyboard would go on to the button that leaves the expert.
  if (wasNext && tab + 1 == steps_.size()) GetDlgItem(IDOK)->SetFocus();
  page_ = steps_[tab]->makePage(this, settings_);
  if (!page_) return QMReportError(QMGetCurrentError()->GetRootCode(), this);
  page_->CreateChild(this);
  PlaceOver(isChart ? kBelowHint : kTabs, *page_);
  page_->ShowWindow();
}

std::optional<MissingStep> ReportExpertDialog::findMissing(const ExpertStep& step) const {
  if (step.id == ExpertStepId::Data) return {};
  if (!settings_.document || !settings_.GetReportDefinition().GetDatabaseDefinition().GetTableCount())
    return MissingStep{ExpertStepId::Data, textId::tableNeededFirst};
  return step.findMissing ? step.findMissing(settings_) : std::nullopt;
}

// Who names a data source is asked for tables at once. The name stays for later experts of this thread; what
// it says does not matter.
void ReportExpertDialog::openDataSource() {
  std::string& proposed = GetDatabaseOptions().defaultDataSource;
  if (!settings_.dataSourceText.empty()) proposed = settings_.dataSourceText;
  if (!proposed.empty() && page_) page_->PostMessage(WM_COMMAND, expertDataPage::kOther);
}

// ---- What the user does

intptr_t ReportExpertDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case notify(kTabs, TCN_SELCHANGE): changeTab(control<CTabCtrl>(kTabs).GetCurSel()); return 0;
    case command(kBack): goOn(-1); return 0;
    case command(kNext): goOn(1); return 0;
    case EXPERT_MSG_SHOW_LINKS_TAB: addLinksTab(); return 0;
    case EXPERT_MSG_ENABLE_FINISH: enable(IDOK, m.wParam); return 0;
    case EXPERT_MSG_ENABLE_NEXT: enable(kNext, m.wParam && shown_ + 1 < steps_.size()); return 0;
    case EXPERT_MSG_GO_TO_TAB: goToTab(m.wParam); return 0;
    case EXPERT_MSG_SUBREPORT_CHOICE: return page_ ? page_->SendMessage(m.id, m.wParam, m.lParam) : 0;
  }
  return QMDialog::OnMessage(m);
}

void ReportExpertDialog::OnOK() {
  if (!mayLeave() || !savePage()) return;
  settings_.finished = true;
  QMDialog::OnOK();
}

// Also for Escape and the close box.
void ReportExpertDialog::OnCancel() {
  // Some pages take over what was changed on them only when they are left, so the shown one is saved here.
  using enum ExpertStepId;
  if (std::ranges::count(std::array{Links, Fields, Label, FormLetter}, steps_[shown_]->id))
    static_cast<void>(savePage());
  const bool mayGo = (!settings_.HasChangedReport() && ExpertChoices(settings_) == before_) ||
                     QMMessageBox(this, resourceText(kAskLeave), GetWindowText(),
                                  MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES;
  if (mayGo) QMDialog::OnCancel();
}

// ---- After it

// What the chart shows may have gone since its page was left.
void fitChart(ReportExpertInfo& settings) {
  if (!settings.chart.IsWanted()) return;
  const ChartSource source = chartSourceOf(settings);
  settings.chart.choice.groups.FitTo(source, settings.chart.choice.place);
  if (!settings.chart.choice.IsComplete(source)) settings.chart.style = nullptr;
}

ErrorCode writeChoices(ReportExpertInfo& settings) {
  fitChart(settings);
  if (SummaryInfo* summary = settings.title ? settings.document->GetSummaryInfo() : nullptr) {
    summary->SetTitle(*settings.title);
    settings.document->SetModified(true);
  }
  return settings.selection ? WriteSelections(settings.GetReportDefinition(), *settings.selection)
                            : ErrorCode{};
}

// The report keeps what the pages have changed at once, and gets its title and its selections. The rest is
// built later.
void takeOver(CWnd* parent, ReportExpertInfo& settings) {
  settings.KeepReport();
  if (auto e = writeChoices(settings)) QMReportError(e, parent);
}

ErrorCode changePlacedSubreport(CWnd* parent, SubreportChoice& choice) {
  choice.NamePlaced();
  const std::unique_ptr<ReportExpertInfo> changes = std::move(choice.changes);
  if (!changes) return 0;
  takeOver(parent, *changes);
  if (auto e = BuildExpertReport(*changes->document, *changes)) return e;
  return changes->GetReportDefinition().ConvertPageAreasToReportAreas();
}

bool runDialog(CWnd* parent, ExpertKind kind, ReportExpertInfo& settings) {
  settings.expertKind = kind;
  settings.finished = false;
  settings.EnterReport();
  ReportExpertDialog(parent, settings).DoModal();
  return settings.finished;
}

}  // namespace

bool RunReportExpert(CWnd* parent, ExpertKind kind, ReportExpertInfo& settings) {
  if (!runDialog(parent, kind, settings)) return false;
  takeOver(parent, settings);
  if (SubreportChoice* subreport = settings.subreport.get()) {
    // The report and its subreport were given the same title, and only the report takes it.
    if (settings.title && subreport->changes) subreport->changes->title.reset();
    if (auto e = changePlacedSubreport(parent, *subreport)) QMReportError(e, parent);
  }
  return true;
}

ErrorCode ReenterReportExpert(CWnd* parent, RDReportDocument& document, std::unique_ptr<QMCommand>& change,
                              HostDesigners host, RDOlapGridObject* grid) {
  change = nullptr;
  ReportExpertInfo settings(&document);
  settings.host = std::move(host);
  if (grid || ExpertKind(document.GetReportDefinition()->settings.dataKind) == ExpertKind::Olap) {
    if (!RunOLAPGridExpert(parent, settings, {.grid = grid})) return QMSetError(error::userCancelled);
    if (!ChangesMoreThanGrid(settings)) {
      change = MakeOlapGridChange(settings);
      return change ? ErrorCode(0) : QMSetError(error::userCancelled);
    }
  } else {
    if (auto e = settings.InitFromReport()) return e;
    if (!RunReportExpert(parent, settings.expertKind, settings)) return QMSetError(error::userCancelled);
  }
  return BuildExpertReport(document, settings);
}

// ---- For the command, and for new subreports

// The expert of a grid asks by itself, when the user has chosen more than one step can undo.
static bool mayReplaceReport(CWnd* parent, const RDReportDefinition& report, const RDReportObject* cubeGrid) {
  const bool isForGrid =
      cubeGrid || (ExpertKind(report.settings.dataKind) == ExpertKind::Olap && FindOlapGrid(report));
  return isForGrid || QMMessageBoxFmt(parent, textId::confirmCommand, textId::askReplaceReport,
                                      MB_YESNO | MB_DEFBUTTON2 | MB_ICONEXCLAMATION) == IDYES;
}

ErrorCode runReportExpert(CWnd* parent, RDReportDocument& document, IDispatch* hostData,
                          RDReportObject* cubeGrid, std::unique_ptr<QMCommand>& change) {
  if (!mayReplaceReport(parent, *document.GetReportDefinition(), cubeGrid))
    return QMSetError(error::userCancelled);
  HostDesigners host;
  host.components = ComPtr<IDispatch>(hostData);
  return ReenterReportExpert(parent, document, change, std::move(host),
                             dynamic_cast<RDOlapGridObject*>(cubeGrid));
}

static ErrorCode askForChanges(CWnd* parent, SubreportChoice& choice) {
  auto settings = std::make_unique<ReportExpertInfo>(choice.GetSubreportDocument());
  settings->host = choice.host;
  if (auto e = settings->InitFromReport()) return e;
  if (choice.changes) settings->CopyChoices(*choice.changes);
  if (!runDialog(parent, ExpertKind::Subreport, *settings)) return 0;
  if (choice.changes) settings->TakeEntered(*choice.changes);
  choice.changes = std::move(settings);
  return 0;
}

ErrorCode runSubreportExpert(CWnd* parent, SubreportChoice& choice) {
  if (choice.IsPlaced()) return askForChanges(parent, choice);
  ReportExpertInfo settings(choice.source == SubreportSource::Created ? choice.GetSubreportDocument()
                                                                      : nullptr);
  settings.ownerDocument = &choice.container;
  settings.host = choice.host;
  if (settings.document)
    if (auto e = settings.InitFromReport()) return e;
  if (!RunReportExpert(parent, ExpertKind::Subreport, settings)) return 0;
  if (auto e = BuildExpertReport(*settings.document, settings)) return e;
  if (settings.newSubreport) settings.newSubreport->Release();
  return choice.TakeCreated(*settings.document);
}

}  // namespace vr
