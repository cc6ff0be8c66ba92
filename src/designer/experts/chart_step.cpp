/*
 * Embeds the chart expert's sheet as a child window in a page of another expert. The page takes
 * the choice out of settings.chart when it is built, the sheet edits it in subject_, and the
 * destructor hands it back. When the sheet updates its controls, the page refits it and tells the
 * parent whether the step is complete. Style and change of type reach the settings on saving.
 */
#include "designer/experts/chart_step.h"

#include <functional>

#include "designer/experts/chart/chart_sheet.h"
#include "dialogs/olap-grid-expert.h"
#include "platform/window/tab.h"

namespace vr {
namespace {

class VExpertChartPage : public VWizardPageDialog {
 public:
  VExpertChartPage(CWnd* expert, ReportExpertInfo& settings, ChartSource source)
      : VWizardPageDialog(kTemplate, expert),
        settings_(settings),
        subject_(settings.GetReportDefinition(), std::move(source)) {
    if (!settings.chart.IsWanted()) return;
    // Moved, not copied: until the page is destroyed, subject_ holds the choice and
    // settings.chart.choice is in a moved-from state.
    subject_.choice = std::move(settings.chart.choice);
    subject_.style = settings.chart.style;
    subject_.isNew = false;
  }
  // Gives the choice back, which the page has edited.
  ~VExpertChartPage() override { settings_.chart.choice = std::move(subject_.choice); }

 private:
  using enum expertChartPage::Id;

  struct Sheet : VChartExpertSheet {
    using VChartExpertSheet::VChartExpertSheet;
    std::function<void()> onChange;
    void UpdateControls() override { onChange(); }
  };

  bool OnInitDialog() override {
    sheet_ = std::make_unique<Sheet>(this, subject_);
    // Set before CreateChild, as UpdateControls calls it without a test and an empty std::function
    // throws.
    sheet_->onChange = [this] {
      fitSheet();  // A page that needs more room has made it grow.
      SendWizardCommand(GetParent(), settings_.IsPageComplete(ReportExpertInfo::Chart, sheet_->CanFinish()));
    };
    sheet_->CreateChild(this);
    PlaceOver(kPlace, *sheet_);
    sheet_->ShowWindow();
    return VWizardPageDialog::OnInitDialog();
  }

  intptr_t OnMessage(const Msg& m) override {
    const intptr_t answer = VWizardPageDialog::OnMessage(m);
    // WM_SIZE can come before the sheet or its window exists.
    if (m.id == WM_SIZE && sheet_ && *sheet_) fitSheet();
    return answer;
  }

  // The sheet has margins itself, and its tabs do not follow its size by themselves.
  void fitSheet() {
    const Rect room = GetClientRect();
    sheet_->MoveWindow(room);
    CTabCtrl& tabs = *sheet_->GetTabControl();
    const Point margin = tabs.GetWindowRectInParent().topLeft();
    // The left and top gaps serve for right and bottom too: with tabs at (7, 7) in a room of 400
    // by 300, they reach to (393, 293).
    Rect place = room.inflated(-margin.x, -margin.y);
    tabs.MoveWindow(place);
    tabs.AdjustRect(false, place);
    if (CPropertyPage* shown = sheet_->GetActivePage(); shown && *shown) shown->MoveWindow(place);
  }

  // An incomplete chart is none, but one of its pages may refuse a value.
  bool OnMayLeave() override { return sheet_->Finish() || !sheet_->CanFinish(); }

  void DoDataExchange(CDataExchange& x) override {
    if (!x.save) return;
    const bool isWanted = sheet_->Finish();
    // A chart that is not finished leaves no style behind. Below, typeChanged keeps a true from an
    // earlier save.
    settings_.chart.style = isWanted ? subject_.style : nullptr;
    settings_.chart.typeChanged |= isWanted && sheet_->IsKindChanged();
  }

  ReportExpertInfo& settings_;
  ChartExpertSubject subject_;
  std::unique_ptr<Sheet> sheet_;
};

}  // namespace

VWizardPageDialog* makeExpertChartPage(CWnd* expert, ReportExpertInfo& settings,
                                       ChartSource (*sourceOf)(const ReportExpertInfo&)) {
  return new VExpertChartPage(expert, settings, sourceOf(settings));
}

}  // namespace vr
