/*
 * Holds the table of the expert's steps, the functions that make their pages, and the checks for
 * what a step needs first. The dialog keeps the rows whose kinds include its own, asks a row's
 * check before it shows the step, and only then has the page made. The pages share one
 * ReportExpertInfo, through which the choices on one page reach the next. A row's place in the
 * table is its tab's place in the dialog.
 */
#include "designer/experts/dialog/steps.h"

#include <algorithm>

#include "charts/data/analysis_object.h"
#include "database/definition/database_definition.h"
#include "designer/experts/chart_step.h"
#include "designer/experts/crosstab/fields_page.h"
#include "designer/experts/crosstab/style_page.h"
#include "designer/experts/dialog/data_page.h"
#include "designer/experts/expert_pages.h"
#include "designer/experts/pages/group_changes.h"
#include "designer/experts/subreport/insert_sheet.h"
#include "designer/olap/members/top_n.h"
#include "designer/selection/selection_page.h"
#include "designer/sorting/group_sort_expert.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "text_ids.h"

namespace vr {
namespace {

using enum ExpertKind;

// ---- Pages that are shared with dialogs

template <VWizardPageDialog* (*make)(CWnd*, ReportExpertInfo&)>
CNSFlexDialog* makeWith(CWnd* expert, ReportExpertInfo& settings) {
  // A pointer to a function that returns the derived page does not convert to one that returns
  // CNSFlexDialog, so this wraps it and converts the result instead.
  return make(expert, settings);
}

CNSFlexDialog* makeDataPage(CWnd* expert, ReportExpertInfo& settings) {
  // This is the one page that is made without a check for a report and its tables, so it may be
  // given settings that have no document yet.
  return new VReportExpertDataPage(expert, settings);
}

CNSFlexDialog* makeCrossTabPage(CWnd* expert, ReportExpertInfo& settings) {
  // The report can be used here without a test, since the dialog shows no step but Data until
  // there is a document with a table.
  return new VCrossTabPage(expert, settings.GetReportDefinition(), settings.crossTab);
}

CNSFlexDialog* makeGridStylePage(CWnd* expert, ReportExpertInfo& settings) {
  auto* gallery = new VCrossTabGridFmtPage(expert, settings.gridStyle);
  // The gallery gets its report and its cross-tab before it is returned, because the dialog
  // creates the window right after that.
  gallery->SetReportFromObject(&settings.GetReportDefinition());
  gallery->SetCrossTabDescription(settings.crossTab);
  gallery->SetExpertMode(true);
  return gallery;
}

CNSFlexDialog* makeCustomizeStylePage(CWnd* expert, ReportExpertInfo& settings) {
  return new VCrossTabLayoutPage(expert, settings.crossTab, settings.gridStyle);
}

struct TopNPage : GroupSortExpert {
  TopNPage(CWnd* expert, ReportExpertInfo& settings)
      : GroupSortExpert(expert, AsPage, settings.groups), places(settings) {}
  // The dialog only destroys the window and forgets the pointer, so the page has to delete itself
  // here. That also ends `places`.
  void PostNcDestroy() override { delete this; }

  // The page moves sorted summaries to the front. Percentages and the chart follow them when this ends.
  const GroupPlaces places;
};
// The page for the first N: groups, or for a cube its members.
CNSFlexDialog* makeTopNPage(CWnd* expert, ReportExpertInfo& settings) {
  if (settings.olapSource) return makeExpertTopNPage(expert, settings);
  return new TopNPage(expert, settings);
}

CNSFlexDialog* makeChartPage(CWnd* expert, ReportExpertInfo& settings) {
  return makeExpertChartPage(expert, settings, chartSourceOf);
}

CNSFlexDialog* makeSelectPage(CWnd* expert, ReportExpertInfo& settings) {
  RDReportDefinition& report = settings.GetReportDefinition();
  // Made on the first visit and then kept, so that coming back finds the same editor. While it is
  // null, finishing the expert leaves the report's selections alone.
  if (!settings.selection) settings.selection = std::make_unique<SelectionEditor>(report);
  return new SelectionFieldsExpertPage(expert, report, *settings.selection);
}

CNSFlexDialog* makeSubreportPage(CWnd* expert, ReportExpertInfo& settings) {
  // Made once, like the selection. While it is null, finishing the expert has no placed subreport
  // to change.
  if (!settings.subreport)
    settings.subreport = std::make_unique<SubreportChoice>(*settings.document, settings.host);
  return new VInsertSubreportPage(expert, settings);
}

// ---- What must be there first

std::optional<MissingStep> needGroups(const ReportExpertInfo& settings) {
  // The dialog's Back and Next pass over a step that lacks groups or totals. In a standard report
  // without groups, Next goes from Group past Total and TopN to Chart; only a click on their tabs
  // gives the message.
  if (!settings.groups.IsEmpty()) return {};
  return MissingStep{ExpertStepId::Group, textId::groupsNeededFirst};
}

std::optional<MissingStep> needTotals(const ReportExpertInfo& settings) {
  if (settings.olapSource) {  // The field of the values is always there.
    // One field is thus only the values, which leaves nothing to rank; from two on there is a
    // member field as well.
    if (settings.fields.size() > 1) return {};
    return MissingStep{ExpertStepId::Fields, textId::membersNeededFirst};
  }
  if (std::ranges::any_of(settings.groups, [](auto& group) { return !group->summaries.IsEmpty(); }))
    return {};
  // Without groups the user is led to Group, not to Total, since Total would be refused in its
  // turn and give a second message. With groups but no summaries, Total is the right place.
  return MissingStep{settings.groups.IsEmpty() ? ExpertStepId::Group : ExpertStepId::Total,
                     textId::groupsAndTotalsNeededFirst};
}

// ---- The table

constexpr ExpertKinds kAll = ~ExpertKinds{}, kCrossTab = {CrossTab},
                      kGrouped = ~ExpertKinds{Listing, CrossTab, MailingLabels},
                      kWithTopN = {Standard, TopN, Graph, DrillDown, ExpertKind::Subreport, ContainSubreport};

// Links has to stay second, because the dialog inserts its tab at index 1 when it is added later.
// A row without a last entry needs nothing beyond a table. A cross-tab report, for example, gets
// Data, Links, CrossTab, GridStyle, CustomizeStyle, Chart and Select, with Links left out while
// there is nothing to link.
constexpr ExpertStep kSteps[] = {
    {ExpertStepId::Data, textId::dataTab, kAll, makeDataPage},
    {ExpertStepId::Links, textId::linksTab, kAll, makeWith<makeExpertLinksPage>},
    {ExpertStepId::Fields, textId::fieldsTab, ~kCrossTab, makeWith<makeExpertFieldsPage>},
    {ExpertStepId::CrossTab, textId::crossTabTab, kCrossTab, makeCrossTabPage},
    {ExpertStepId::GridStyle, textId::crossTabStyleTab, kCrossTab, makeGridStylePage},
    {ExpertStepId::CustomizeStyle, textId::customizeStyleTab, kCrossTab, makeCustomizeStylePage},
    {ExpertStepId::Group, textId::groupTab, kGrouped, makeWith<makeExpertGroupPage>},
    {ExpertStepId::Total, textId::totalTab, kGrouped, makeWith<makeExpertTotalPage>, needGroups},
    {ExpertStepId::TopN, textId::topNTab, kWithTopN, makeTopNPage, needTotals},
    {ExpertStepId::Drill, textId::drillTab, {TopN, DrillDown}, makeWith<makeExpertDrillPage>},
    {ExpertStepId::Label, textId::labelTab, {MailingLabels}, makeWith<makeExpertLabelPage>},
    {ExpertStepId::Chart,
     textId::chartTab,
     {Standard, CrossTab, TopN, Graph, DrillDown, ExpertKind::Subreport, ContainSubreport},
     makeChartPage},
    {ExpertStepId::Select,
     textId::selectTab,
     {Standard, CrossTab, MailingLabels, TopN, Graph, DrillDown, FormLetter, Form, ExpertKind::Subreport,
      ContainSubreport},
     makeSelectPage},
    {ExpertStepId::Subreport, textId::subreportTab, {ContainSubreport}, makeSubreportPage},
    {ExpertStepId::Style, textId::styleTab, ~ExpertKinds{Listing, CrossTab, MailingLabels, FormLetter, Form},
     makeWith<makeExpertStylePage>},
    {ExpertStepId::FormLetter, textId::formLetterTab, {FormLetter}, makeWith<makeExpertFormLetterPage>},
    {ExpertStepId::Form, textId::formTab, {Form}, makeWith<makeExpertFormPage>},
};

}  // namespace

// The dialog keeps pointers to single rows, which stay valid because the table is static.
std::span<const ExpertStep> GetExpertSteps() {
  return kSteps;
}

bool CanLinkTables(const ReportExpertInfo& settings) {
  // A new report has no document until its first table is added. The dialog then starts without
  // the tab for links and adds it when a page asks for it.
  if (!settings.document) return false;
  const DBDatabaseDefinition& database = settings.GetReportDefinition().GetDatabaseDefinition();
  return database.GetTableCount() > 1 && !database.UsesDictionary();
}

ChartSource chartSourceOf(const ReportExpertInfo& settings) {
  // Each link of this chain may be missing: without a chart, its data or a shown grid, `grid` is
  // null and the source comes from the report alone, or from the expert's cross-tab.
  const RDAnalysisObject* chart = settings.chart.chartObject;
  const RDValueGridDefinitionBase* data = chart ? chart->GetValueGridDefinition() : nullptr;
  const RDReportObject* grid = data ? data->GetShownGrid() : nullptr;
  // The chart may show a cross-tab that the user has inserted, not the one that the expert has made.
  const bool isOfUser = grid && settings.snapshot && grid != settings.snapshot->crossTabObject;
  ChartSource source = settings.expertKind == CrossTab && !isOfUser
                           ? ChartSource(settings.crossTab)
                           : ChartSource(settings.GetReportDefinition(), grid);
  // Whichever source was taken, its groups are replaced by those chosen in the expert, since the
  // report does not have these before it is built.
  source.groups = ChartSource(settings.groups).groups;
  return source;
}

}  // namespace vr
