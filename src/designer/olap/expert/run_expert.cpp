/*
 * Runs a modal dialog with tabs in which the user makes or changes an OLAP grid, while one
 * OLAPGridExpertData carries the choices from page to page. RunOLAPGridExpert starts that data,
 * passes on to the report expert if the settings ask for another kind, and otherwise shows the
 * dialog. A change of tab saves the old page, checks what the new tab needs, opens the new page
 * and then destroys the old one. Before closing, the data is checked once more and a wanted chart
 * is fitted to the grid. The data is finished and the report kept after OK alone.
 */
#include "designer/olap/expert/run_expert.h"

#include <algorithm>

#include "designer/controls/dialog_with_help.h"
#include "designer/experts/chart_step.h"
#include "designer/experts/dialog/run_expert.h"
#include "designer/olap/expert/expert_page.h"
#include "designer/olap/expert/grid_change.h"
#include "dialogs/olap-cube.h"
#include "dialogs/olap-expert.h"
#include "dialogs/olap-grid-expert.h"
#include "framework/app/message.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "platform/res/resource.h"
#include "platform/window/tab.h"
#include "platform/window/wait_cursor.h"
#include "report/definition/report_definition.h"
#include "report/document/without_undo.h"
#include "text_ids.h"

namespace vr {

// ---- Pages that others have made

VWizardPageDialog* makeOlapStylePage(CWnd* expert, OLAPGridExpertData& data) {
  auto* gallery = new VOLAPGridFmtPage(expert, data.style());
  gallery->SetReportFromObject(&data.report());
  gallery->SetExpertMode(true);
  gallery->SetGridOptions(data.choice().options);
  return gallery;
}

// The number of the innermost group that gives the grid its pages, from 1: the edited grid stands there.
// Answers 0 when it has no pages.
static uint16_t placeOfGrid(const ReportExpertInfo& settings) {
  // Searches from the innermost group outwards. With three groups, where a slice uses the field of
  // the second, place 3 fails, place 2 matches and 2 is the answer.
  int32_t place = settings.groups.GetSize();
  const auto makesPages = [&](const RDFieldDefinition* field) {
    return std::ranges::any_of(settings.olapGrid->choice.slices, [&](auto& slice) {
      return std::ranges::count(slice->GetFields(), field) > 0;
    });
  };
  while (place > 0 && !makesPages(settings.groups[place - 1]->options.GetConditionField())) --place;
  return uint16_t(place);
}

// Describes the grid as it is chosen now, so the answer must be fetched again once dimensions or
// slices change; followGrid does so before the dialog closes.
ChartSource olapChartSourceOf(const ReportExpertInfo& settings) {
  const ExpertOlapGrid& made = *settings.olapGrid;
  ChartSource source(settings.groups);
  source.olapGrid.emplace().place = placeOfGrid(settings);
  // Starts true if there is a grid object to compare with. One dimension that is missing or
  // differs turns it false, and it stays false for the remaining ones on both axes.
  bool isSame = made.gridObject;
  for (Axis axis : kAxes)
    for (size_t i = 0; i < made.choice.dimensions[axis].size(); ++i) {
      const RDOlapDimensionSelection& chosen = *made.choice.dimensions[axis][i];
      source.olapGrid->groups[axis].push_back(chosen.dimension);
      const auto* shown = isSame ? made.gridObject->GetDefinition().GetDimension(axis, i) : nullptr;
      isSame = shown && shown->Equals(chosen);
    }
  // The existing grid object is named as the source just when the chosen dimensions equal its own.
  // Otherwise the chart has the chosen dimensions in groups to go by.
  if (isSame) source.olapGridObject = made.gridObject;
  return source;
}

VWizardPageDialog* makeOlapChartPage(CWnd* expert, OLAPGridExpertData& data) {
  return makeExpertChartPage(expert, data.settings(), olapChartSourceOf);
}

// ---- The expert

namespace {

// The order counts: mayEnter compares these values, so each one includes the needs of those before
// it.
enum class Needs { Nothing, Cube, RowsAndColumns };
struct OlapExpertTab {
  uint32_t name;  // a text, or a template with this caption
  Needs needs;
  OlapPageMaker make;
};
// The row number is also the number of the tab and the value of shown_, so a row that moves must
// take kCubeTab and kRowsColumnsTab along.
constexpr OlapExpertTab kOlapTabs[] = {
    {cubePage::kTemplate, Needs::Nothing, makeOlapCubePage},
    {rowsColumnsPage::kTemplate, Needs::Cube, makeOlapRowsColumnsPage},
    {textId::olapSliceTab, Needs::RowsAndColumns, makeOlapSlicePage},
    {textId::crossTabStyleTab, Needs::RowsAndColumns, makeOlapStylePage},
    {textId::customizeStyleTab, Needs::RowsAndColumns, makeOlapCustomizeStylePage},
    {textId::olapLabelsTab, Needs::RowsAndColumns, makeOlapLabelsPage},
    {textId::chartTab, Needs::RowsAndColumns, makeOlapChartPage},
};
// Tries the number as a dialog template first, and takes it as a text if there is no such template
// or its caption is empty.
std::string nameOf(const OlapExpertTab& tab) {
  const auto* page = resources().dialog(uint16_t(tab.name));
  return page && !page->caption.empty() ? page->caption : resourceText(tab.name);
}

constexpr int kCubeTab = 0, kRowsColumnsTab = 1, kLastOlapTab = int(std::size(kOlapTabs)) - 1;

class VOLAPExpertTabDialog : public DialogWithHelp {
 public:
  VOLAPExpertTabDialog(CWnd* parent, OLAPGridExpertData& data)
      : DialogWithHelp(parent, kTemplate), data_(data) {}

 private:
  using enum olapExpert::Id;

  bool OnInitDialog() override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  bool CanClose() override;

  bool savePage();
  bool mayEnter(int tab);
  VWizardPageDialog* openPage(int tab);  // null, and the user was told
  void showTab(int tab);
  void followGrid(ExpertChartInfo&) const;

  OLAPGridExpertData& data_;
  // Starts at -1, which is no tab, so that the first showTab(kCubeTab) is not taken for a change
  // to the tab already shown.
  int shown_ = -1;
  VWizardPageDialog* page_ = nullptr;  // goes with its window
  // Set afresh by showTab from the data, and between changes of tab by a page that sends
  // EXPERT_MSG_ENABLE_FINISH.
  bool canFinish_ = false;
};

bool VOLAPExpertTabDialog::OnInitDialog() {
  SetCaption(resourceText(textId::olapExpert));
  auto& tabs = control<CTabCtrl>(kTabs);
  for (const OlapExpertTab& tab : kOlapTabs) tabs.InsertItem(tabs.GetItemCount(), nameOf(tab));
  DialogWithHelp::OnInitDialog();
  canFinish_ = data_.GetCube() && data_.HasRowsAndColumns();
  showTab(kCubeTab);
  return false;
}

void VOLAPExpertTabDialog::UpdateControls() {
  enable(kBack, shown_ > 0);
  // A page of another class gives null here and does not hold back Next.
  const auto* page = dynamic_cast<const VOLAPExpertPage*>(page_);
  enable(kNext, shown_ < kLastOlapTab && (!page || page->IsReady()));
  enable({IDOK, kFinish}, canFinish_);
}

intptr_t VOLAPExpertTabDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    // The tab control has already moved its selection when this arrives; showTab sets it back if
    // the change is refused.
    case notify(kTabs, TCN_SELCHANGE): showTab(control<CTabCtrl>(kTabs).GetCurSel()); return 0;
    case command(kBack): showTab(shown_ - 1); return 0;
    case command(kNext): showTab(shown_ + 1); return 0;
    case command(kFinish):
    case OLAP_EXPERT_FINISH_NOW:
    case OLAP_EXPERT_FINISH: OnOK(); return 0;
    case EXPERT_MSG_ENABLE_FINISH:
      canFinish_ = m.wParam;
      UpdateControls();
      return 0;
  }
  return DialogWithHelp::OnMessage(m);
}

// False: the page refuses, and the user knows why.
bool VOLAPExpertTabDialog::savePage() {
  // The page is asked first, and its controls are read into the data after it has agreed. Without
  // a page, as at the start, there is nothing to refuse.
  return !page_ || (page_->SendMessage(EXPERT_MSG_MAY_LEAVE) && page_->UpdateData(true));
}

bool VOLAPExpertTabDialog::mayEnter(int tab) {
  const Needs needs = kOlapTabs[tab].needs;
  if (needs >= Needs::Cube && !data_.CheckCube(this)) return false;
  return needs < Needs::RowsAndColumns || data_.CheckRowsAndColumns(this);
}

VWizardPageDialog* VOLAPExpertTabDialog::openPage(int tab) {
  VWizardPageDialog* page = kOlapTabs[tab].make(this, data_);
  if (!page) {
    QMReportError(QMSetCurrentError(QMGetCurrentError()), this);  // answers the code that the maker has left
    return nullptr;
  }
  page->CreateChild(this);
  PlaceOver(kTabs, *page);
  // Pages made elsewhere have no RefreshPage and count as filled once their window exists.
  auto* own = dynamic_cast<VOLAPExpertPage*>(page);
  const ErrorCode failure = own ? own->RefreshPage() : 0;
  if (!failure) return page;
  QMReportError(failure, this);
  // Destroying the window also disposes of the page object, so it must not be deleted or used
  // afterwards.
  page->DestroyWindow();
  return nullptr;
}

// The page that is shown stays until the new one is ready.
void VOLAPExpertTabDialog::showTab(int tab) {
  if (tab == shown_) return;
  const CWaitCursor wait;
  // Saving comes before mayEnter, which judges the data and would otherwise miss what was just
  // entered on the old page.
  if (VWizardPageDialog* opened = savePage() && mayEnter(tab) ? openPage(tab) : nullptr) {
    if (page_) page_->DestroyWindow();
    page_ = opened;
    shown_ = tab;
    page_->ShowWindow();
  }
  // Runs after a refusal too: if tab 3 was clicked but page 1 stays, the selection returns to 1.
  control<CTabCtrl>(kTabs).SetCurSel(shown_);
  canFinish_ = data_.GetCube() && data_.HasRowsAndColumns();
  UpdateControls();
}

// The grid may have other dimensions and pages since the chart was chosen. A new chart stands where the grid
// does, and so does one that stood there before the pages changed.
void VOLAPExpertTabDialog::followGrid(ExpertChartInfo& chart) const {
  const ChartSource source = olapChartSourceOf(data_.settings());
  // The chart's split was chosen for earlier dimensions and is fitted to the present ones before
  // its place is settled.
  fitTo(*source.olapGrid, chart.choice.olap.split);
  const ExpertOlapGrid& edited = *data_.settings().olapGrid;
  // A chart in group 2 goes along if the grid stood in group 2 and its pages change. The grid
  // object is read here, so ChangesPages must not be true for a grid that has none.
  const bool goesWithGrid = ChangesPages(edited) && chart.choice.place == edited.gridObject->GetGroupNumber();
  // An existing chart keeps its place while that many groups remain: place 2 of two groups is
  // kept, place 3 is not.
  const bool hasPlace = chart.chartObject && !goesWithGrid && chart.choice.place <= source.groups.size();
  if (chart.choice.layout == ValueGridKind::Olap && !hasPlace) chart.choice.place = source.olapGrid->place;
}

bool VOLAPExpertTabDialog::CanClose() {
  if (!savePage()) return false;
  // Finish can be pressed on an early tab, so both needs are checked here again, the cube first.
  // The user is led to the tab where the gap can be filled.
  const int incomplete = !data_.CheckCube(this)             ? kCubeTab
                         : !data_.CheckRowsAndColumns(this) ? kRowsColumnsTab
                                                            : -1;
  if (incomplete >= 0) {
    showTab(incomplete);
    return false;
  }
  if (data_.settings().chart.IsWanted()) followGrid(data_.settings().chart);
  // The question about undo is put when an existing grid is edited and more than the grid changes.
  return data_.IsNewGrid() || !ChangesMoreThanGrid(data_.settings()) || ConfirmsWithoutUndo();
}

}  // namespace

bool RunOLAPGridExpert(CWnd* parent, ReportExpertInfo& settings, const OlapExpertStart& start) {
  if (start.makesGrid) settings.EnterReport();  // Another cube brings other tables.
  OLAPGridExpertData data(settings, start);
  if (auto e = data.Start()) {
    QMReportUnlessCancelled(e, parent);
    return false;
  }
  // From here the other expert does all the work, and neither Finish nor KeepReport is called for
  // this data.
  if (settings.expertKind != ExpertKind::Olap) return RunReportExpert(parent, settings.expertKind, settings);
  if (VOLAPExpertTabDialog(parent, data).DoModal() != IDOK) return false;
  data.Finish();
  settings.KeepReport();
  return true;
}

}  // namespace vr
