// The step that makes the expert's chart, or changes or removes the one that the report has.
#include "charts/chart/chart_object.h"
#include "charts/commands/chart_commands.h"
#include "designer/experts/build/build_steps.h"
#include "designer/experts/chart/chart_sheet.h"
#include "engine/grids/object/cross_tab_object.h"
#include "olap/grid/olap_grid_object.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/commands/objects/move_resize.h"
#include "report/commands/sections/section_order.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"

namespace vr {
namespace {

// The grid of the chart as it was, or else the grid that the expert has made.
const RDReportObject* findChartedGrid(const ExpertBuild& build) {
  const RDAnalysisObject* chart = build.settings.chart.chartObject;
  const RDValueGridDefinitionBase* data = chart ? chart->GetValueGridDefinition() : nullptr;
  if (data && data->GetShownGrid()) return data->GetShownGrid();
  if (build.settings.chart.choice.layout == ValueGridKind::Olap)
    return build.settings.olapGrid ? build.settings.olapGrid->gridObject : nullptr;
  if (build.settings.chart.choice.layout != ValueGridKind::CrossTab) return nullptr;
  for (const RDSection* section : build.report.GetSections())
    for (auto& object : section->GetObjects())
      if (object->IsCrossTabObject()) return object.get();
  return nullptr;
}

// What the user has chosen from: the groups of the settings, by now with summaries of the report.
ErrorCode findSource(ExpertBuild& build, ChartSource& source) {
  source = ChartSource(build.report, findChartedGrid(build), build.settings.groups);
  for (uint16_t i = 0; i < source.groups.size(); ++i) {
    RDGroupAreaPair* pair = build.report.GetGroupAreaPair(i);
    if (!pair) break;
    source.groups[i].options = &pair->GetGroupOptions();
    for (ChartSummary& summary : source.groups[i].summaries)
      if (!summary.field)
        if (auto e =
                build.report.GetFieldManager().GetGroupSummaryField(pair, summary.operands, summary.field))
          return e;
  }
  return 0;
}

// The grid that the chart showed may have gone with its group. Then it shows another cross-tab, or nothing.
bool hasGrid(ChartChoice& choice, const ChartSource& source) {
  if (choice.layout != ValueGridKind::CrossTab && choice.layout != ValueGridKind::Olap) return true;
  if (!source.Offers(choice.layout, choice.place)) return false;
  if (choice.layout == ValueGridKind::CrossTab) {
    fitTo(*source.crossTab, choice.crossTab.split);
    choice.crossTab.summary = std::min(choice.crossTab.summary, source.crossTab->summaries.size() - 1);
  }
  return true;
}

ErrorCode removeEarlierChart(ExpertBuild& build) {
  RDAnalysisObject* earlier = std::exchange(build.settings.chart.chartObject, nullptr);
  return earlier ? RemoveObject(build.report, *earlier) : ErrorCode(0);
}

}  // namespace

ErrorCode BuildExpertCharts(ExpertBuild& build) {
  constexpr Rect kPlace{60, 40, 7260, 4360};  // 5 x 3 inches
  ExpertChartInfo& chart = build.settings.chart;
  if (!chart.IsWanted()) return removeEarlierChart(build);
  ChartSource source;
  std::unique_ptr<RDValueGridDefinitionBase> data;
  if (auto e = findSource(build, source)) return e;
  if (!hasGrid(chart.choice, source)) return removeEarlierChart(build);
  if (auto e = chart.choice.Build(build.report, source, data)) return e;
  const RDSection* section = chart.choice.FindSection(build.report);
  if (!section) return QMSetError(error::notSupported);
  auto* present = dynamic_cast<RDChartObject*>(chart.chartObject);
  FinishChartStyle(*chart.style, *data, present ? present->GetChartStyle() : nullptr, chart.typeChanged);

  if (present) {
    const RDSection* before = present->GetSection();
    if (before->GetArea() == section->GetArea()) section = before;
    if (auto e = ReportExpertInfo::RunCommand(
            std::make_unique<ChartExpertCommand>(build.document, *present, std::move(data), chart.style,
                                                 *section, ChartExpertCommand::OwnSection::Stays)))
      return e;
    // In its new section the name of a group may stand where the chart stood in the old one.
    const Rect rect = present->GetContentRect(), place = FindFreePlace(*section, rect, present);
    if (section == before || place == rect) return 0;
    return ReportExpertInfo::RunCommand(
        std::make_unique<MoveResizeCommand>(build.document, *present, MoveResizeRequest{.rect = place}));
  }
  // A chart of an OLAP grid gets a section of its own above it.
  if (const RDArea& area = *section->GetArea(); chart.choice.layout == ValueGridKind::Olap &&
                                                section->IsHeader() && area.GetSections().GetSize() == 1) {
    if (auto e =
            ReportExpertInfo::RunCommand(std::make_unique<InsertSectionCommand>(build.document, area, 0)))
      return e;
    section = area.GetSections()[0];
  }
  const Rect place = kPlace.moved({0, BelowTitle(*section)});
  return ReportExpertInfo::RunCommand(std::make_unique<InsertChartCommand>(
      build.document, std::move(data), chart.style, *section, FindFreePlace(*section, place)));
}

}  // namespace vr
