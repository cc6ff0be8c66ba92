/*
 * Runs the Chart Expert, a property sheet through which a chart is made or changed. The pages work
 * on one shared subject, which holds the source, the choice and a style of its own, and they
 * report back through OnTypeChanged and OnDataChanged, so that the set of pages and the OK button
 * follow what was chosen. On OK the sheet saves the pages, sets automatic options, settles data
 * that do not fit the type and only then makes the titles. InsertChartWithExpert wraps this: it
 * prepares the subject, runs the sheet, and builds the data definition and the finished style from
 * the result.
 */
#include "designer/experts/chart/chart_sheet.h"

#include <algorithm>

#include "charts/chart/chart_object.h"
#include "charts/data/default_titles.h"
#include "charts/interface/chart_interface.h"
#include "designer/experts/chart/chart_pages.h"
#include "designer/experts/chart/data_page.h"
#include "designer/experts/chart/data_type_dialog.h"
#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"
#include "platform/window/style.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {

// ---- What it edits

ChartExpertSubject::ChartExpertSubject(RDReportDefinition& report, ChartSource source)
    : report(report),
      source(std::move(source)),
      choice(proposeChart(this->source)),
      style(makeRef<RDChartStyle>(report)),
      isNew(true) {
  style->settings.setsOptionsByItself = true;
}

// The choice is read from the member source, as the parameter of the same name has been moved from
// by then. The style is a copy, so the chart's own one stays available for comparison.
ChartExpertSubject::ChartExpertSubject(RDReportDefinition& report, ChartSource source,
                                       const RDAnalysisObject& chart, const RDChartStyle& shown)
    : report(report),
      source(std::move(source)),
      choice(chartChoiceOf(chart, this->source)),
      style(makeRef<RDChartStyle>(shown)),
      isNew(false) {
  style->DetachGraph();
}

VChartExpertSheet::VChartExpertSheet(CWnd* parent, ChartExpertSubject& subject)
    : QMPropertySheet(uint16_t(textId::chartExpert), parent),
      subject_(subject),
      initialTypes_(settings().types),
      initialColours_(settings().colorMode),
      dataShown_(!subject.isNew) {
  // The initial types were taken before this default is set. A style without a type therefore
  // counts as changed in kind, even if the user keeps the bars.
  if (settings().types.type == ChartType::None) {
    settings().types = {ChartType::Bar, ChartSubtype::Bars};
    settings().ResetAxisOptions();
  }
  data_ = std::make_unique<VChartExpertDataPage>(*this);
  type_ = makeChartTypePage(*this);
  axes_ = makeChartAxesPage(*this);
  options_ = makeChartOptionsPage(*this);
  text_ = makeChartTextPage(*this);
  arrangePages();
}

VChartExpertSheet::~VChartExpertSheet() = default;

// ---- What the pages ask and tell

bool VChartExpertSheet::Offers(ValueGridKind layout) const {
  // Types that show points can only draw records, so they rule out groups, cross-tabs and OLAP
  // grids whatever the source has.
  const ChartTypeRow* type = findChartType(settings().types.type);
  const bool showsPoints = type && type->points != ChartPoints::None;
  return layout == ValueGridKind::Detail || (!showsPoints && source().Offers(layout, choice().place));
}

bool VChartExpertSheet::IsComplete() const {
  return Offers(choice().layout) && choice().IsComplete(source());
}

// A new chart's data must have been seen.
bool VChartExpertSheet::CanFinish() const {
  return dataShown_ && IsComplete();
}

// A direct choice forgets the layout that OnTypeChanged put aside. A grid's chart has to stand
// where the grid does, so the source must have the grid of that layout.
void VChartExpertSheet::ChooseLayout(ValueGridKind layout) {
  choice().layout = layout;
  layoutToReturnTo_.reset();
  if (layout == ValueGridKind::CrossTab) choice().place = source().crossTab->place;
  if (layout == ValueGridKind::Olap) choice().place = source().olapGrid->place;
}

// Example: a chart of a cross-tab becomes one of points. The layout falls back to Detail and
// CrossTab is remembered. When the type is bars again, CrossTab returns, but only if the user has
// not completed the details in the meantime.
void VChartExpertSheet::OnTypeChanged() {
  if (const ValueGridKind layout = choice().layout; !Offers(layout)) {
    choice().layout = ValueGridKind::Detail;
    layoutToReturnTo_ = layout;
  } else if (layoutToReturnTo_ && !IsComplete() && Offers(*layoutToReturnTo_)) {
    ChooseLayout(*layoutToReturnTo_);
  }
  arrangePages();
  UpdateControls();
}

void VChartExpertSheet::OnDataChanged() {
  dataShown_ = true;
  UpdateControls();
}

void VChartExpertSheet::UpdateControls() {
  if (CWnd* ok = GetDlgItem(IDOK)) ok->EnableWindow(CanFinish());
}

// Titles for data that were chosen before would be wrong while the choice is not complete.
void VChartExpertSheet::UpdateTitles() {
  if (!CanFinish()) {
    for (ChartTitle& title : settings().titles)
      if (title.isDefault) title.text.clear();
    return;
  }
  std::unique_ptr<RDValueGridDefinitionBase> data;
  // Build answers zero on success; after an error the titles stay as they are.
  if (!choice().Build(report(), source(), data)) updateDefaultTitles(settings(), *data);
}

// ---- Which pages there are

// Axes and options are only shown to those who set them, and pies have no axes.
void VChartExpertSheet::arrangePages() {
  const bool manual = !settings().setsOptionsByItself;
  std::vector<QMPropertyPage*> wanted = {type_.get(), data_.get()};
  if (manual && !settings().types.IsPie()) wanted.push_back(axes_.get());
  if (manual) wanted.push_back(options_.get());
  wanted.push_back(text_.get());
  std::erase(wanted, nullptr);

  // Pages that both lists begin with stay in place, so the page being used is not taken away under
  // the user. From type, data, text to type, data, axes, options, text, two stay; the text page is
  // removed and added again behind the new ones.
  int same = 0;
  while (same < GetPageCount() && size_t(same) < wanted.size() && GetPage(same) == wanted[size_t(same)])
    ++same;
  while (GetPageCount() > same) RemovePage(GetPageCount() - 1);
  for (size_t i = size_t(same); i < wanted.size(); ++i) AddPage(*wanted[i]);
}

bool VChartExpertSheet::OnInitDialog() {
  const bool focusFree = QMPropertySheet::OnInitDialog();
  OnTypeChanged();
  return focusFree;
}

// ---- The end

bool VChartExpertSheet::isEmbedded() const {
  return GetStyle() & WS_CHILD;
}

// A page that was never shown has no window, and nothing to save.
bool VChartExpertSheet::savePages() {
  for (int i = 0; i < GetPageCount(); ++i)
    if (CPropertyPage* page = GetPage(i); *page && !page->UpdateData(true)) return false;
  return true;
}

// A line chart of several series needs its legend.
void VChartExpertSheet::applyAutomaticOptions() {
  // The reset comes first, or it could undo the legend. One condition with two values is enough
  // for several series.
  ChartStyleSettings& style = settings();
  if (!style.setsOptionsByItself) return;
  style.ResetAxisOptions();
  const ChartSubtypeRow* row = findChartSubtype(style.types);
  if (row && row->has(LegendOfSeveralTrait) && (choice().CountConditions() > 1 || choice().CountValues() > 1))
    style.showLegend = true;
}

bool VChartExpertSheet::IsKindChanged() const {
  return settings().types != initialTypes_ || settings().colorMode != initialColours_;
}

// Unlike OnOK, this asks nothing about data that do not fit the type. CanFinish is tested after
// saving, since the pages may change the choice.
bool VChartExpertSheet::Finish() {
  if (!savePages()) return false;
  applyAutomaticOptions();
  if (!CanFinish()) return false;
  UpdateTitles();
  return true;
}

bool VChartExpertSheet::makeDataFit() {
  ChartStyleSettings::DataNeeds needed;
  const size_t conditions = choice().CountConditions();
  size_t values = choice().CountValues();
  if (settings().CheckDataFit(conditions, values, needed)) return true;
  const auto answer = askAboutUnfitData(this, needed);
  if (!answer || *answer == UnfitDataAnswer::ReturnToExpert) return false;
  if (*answer == UnfitDataAnswer::Continue) return true;

  // If the number of values went down from 3 to 1, the third and then the second are removed, each
  // with the sorts by it.
  settings().AdaptTypeToData(conditions, values);
  while (choice().details.values.size() > values)
    choice().details.RemoveValue(choice().details.values.size() - 1);
  applyAutomaticOptions();
  OnTypeChanged();
  return true;
}

void VChartExpertSheet::OnOK() {
  // An embedded sheet does not end itself; its parent gets the command and decides.
  if (isEmbedded()) {
    GetParent()->SendMessage(WM_COMMAND, IDOK);
    return;
  }
  if (!CanFinish() || !savePages()) return;
  applyAutomaticOptions();
  if (!makeDataFit()) return;
  // Titles come after makeDataFit, which may have changed the type and removed values.
  UpdateTitles();
  // The pages are asked once more, and must not bring back what they showed.
  for (int i = 0; i < GetPageCount(); ++i)
    if (CPropertyPage* page = GetPage(i); *page) page->UpdateData(false);
  QMPropertySheet::OnOK();
}

void VChartExpertSheet::PressOk() {
  if (CanFinish()) OnOK();
}

void VChartExpertSheet::PressCancel() {
  OnCancel();
}

// ---- Running it

std::string DescribeChartData(const ChartExpertSubject& subject, const ChartChoice& choice) {
  // The stored bytes serve to compare two choices. An empty string means that the data could not
  // be built or stored.
  std::unique_ptr<RDValueGridDefinitionBase> data;
  if (choice.Build(subject.report, subject.source, data)) return {};
  QMMemFile file;
  QMArchive archive(file, QMArchive::store, subject.report.GetDocument(), /*textInMemory=*/true);
  // The bytes are read only after the archive is closed, and it is closed here only if storing
  // succeeded.
  return data->StoreToArchive(archive) || archive.Close() ? std::string() : file.GetBytes();
}

namespace {

// The template of a type brings markers of its own. If the expert sets the options by itself, the style takes
// them over; otherwise they give way to the markers that the user has seen on the page "Options".
void settleMarkers(RDChartStyle& style, const RDChartStyle* before, bool hasTemplate) {
  constexpr VRMarkerShape kNoShape{};  // of charts without markers
  DSChartInterface* chart = style.SelectGraph();
  if (!chart || !style.GetGraph()) return;
  ChartLook& look = style.settings;
  if (hasTemplate && style.settings.setsOptionsByItself) {
    if (const VRMarkerShape shape = chart->GetMarkerShape(); shape != kNoShape) look.markerShape = shape;
    look.markerWidth = chart->GetMarkerSize();
    return;
  }
  // Without a new template, only what differs from the earlier style is written to the graph. A
  // new chart, or one with a fresh template, gets both size and shape.
  const bool all = hasTemplate || !before;
  if (all || look.markerWidth != before->settings.markerWidth) chart->SetMarkerSize(look.markerWidth);
  if (look.markerShape != kNoShape && (all || look.markerShape != before->settings.markerShape))
    chart->SetMarkerShape(look.markerShape);
}

}  // namespace

void FinishChartStyle(RDChartStyle& style, const RDValueGridDefinitionBase& data, const RDChartStyle* before,
                      bool kindChanged) {
  // The markers come last, because settleMarkers has to see what the template brought.
  if (kindChanged) style.LoadTemplateForType();
  style.ApplyDataLayout(data);
  settleMarkers(style, before, kindChanged);
}

namespace {

ErrorCode finishChart(const ChartExpertSubject& subject, const RDChartStyle* before, bool kindChanged,
                      ChartExpertResult& result) {
  result.section = subject.choice.FindSection(subject.report);
  if (!result.section) return QMSetError(error::notSupported);
  if (auto e = subject.choice.Build(subject.report, subject.source, result.data)) return e;
  // The result shares the subject's style, so what is finished here also shows in the caller's
  // later comparison of settings.
  result.style = subject.style;
  FinishChartStyle(*result.style, *result.data, before, kindChanged);
  return 0;
}

}  // namespace

// Answers nothing if the user cancels, the chart has no style, finishing fails, or an existing
// chart comes out unchanged.
std::optional<ChartExpertResult> InsertChartWithExpert(CWnd* parent, RDReportDefinition& report,
                                                       const RDReportObject* chartOrGrid) {
  const auto* chart = dynamic_cast<const RDChartObject*>(chartOrGrid);
  if (chart && !chart->GetChartStyle()) return {};
  const RDValueGridDefinitionBase* shown = chart ? chart->GetValueGridDefinition() : nullptr;
  // An object that is no chart is passed on as a possible grid; a chart passes the grid it shows,
  // if any.
  ChartSource source(report, !chart ? chartOrGrid : shown ? shown->GetShownGrid() : nullptr);
  ChartExpertSubject subject =
      chart ? ChartExpertSubject(report, std::move(source), *chart, *chart->GetChartStyle())
            : ChartExpertSubject(report, std::move(source));
  // Both snapshots must precede the sheet, whose constructor may already set a type.
  const ChartStyleSettings settingsBefore = subject.style->settings;
  const std::string dataBefore = chart ? DescribeChartData(subject, subject.choice) : "";
  VChartExpertSheet sheet(parent, subject);
  if (sheet.DoModal() != IDOK) return {};

  ChartExpertResult result;
  if (auto e =
          finishChart(subject, chart ? chart->GetChartStyle() : nullptr, sheet.IsKindChanged(), result)) {
    QMReportError(e, parent);
    return {};
  }
  // An area can have several sections, and FindSection names just one of them.
  if (!chart) return result;
  // A chart stays in its own section, unless another area was chosen.
  if (chart->GetSection()->GetArea() == result.section->GetArea()) result.section = chart->GetSection();
  const bool same = result.section == chart->GetSection() && subject.style->settings == settingsBefore &&
                    DescribeChartData(subject, subject.choice) == dataBefore;
  return same ? std::nullopt : std::optional(std::move(result));
}

}  // namespace vr
