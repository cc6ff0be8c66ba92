/*
 * Compares what was chosen in the OLAP expert with what the report holds, and turns a difference
 * that concerns the grid alone into one undoable command. ChangesMoreThanGrid is asked first: it
 * compares cube, pages, groups and chart, and answers true when formatting the grid is not enough.
 * Only after it says false may MakeOlapGridChange be called, since that uses the grid object
 * without testing it. Both read the present state afresh from the grid object and leave the
 * settings as they are.
 */
#include "designer/olap/expert/grid_change.h"

#include <algorithm>

#include "charts/chart/chart_object.h"
#include "designer/experts/chart/chart_sheet.h"
#include "designer/olap/expert/expert_data.h"
#include "designer/olap/expert/expert_page.h"
#include "olap/commands/grid_commands.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "report/bands/areas.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

// The fields in whose groups the members of the slices are found.
std::vector<std::pair<std::string, std::vector<RDFieldDefinition*>>> pagesOf(const OlapGridChoice& choice) {
  std::vector<std::pair<std::string, std::vector<RDFieldDefinition*>>> pages;
  for (const auto& slice : choice.slices)
    if (slice->IsFieldDriven()) pages.emplace_back(slice->GetDimensionName(), slice->GetFields());
  // Sorted by dimension name, so that slices in another order don't count as a change. The order
  // of the fields within a slice does count, since it decides how the groups nest.
  std::ranges::sort(pages);
  return pages;
}

bool isSameGroup(const std::unique_ptr<GroupWizardInfo>& one, const std::unique_ptr<GroupWizardInfo>& other) {
  const RDGroupOptions &a = one->options, &b = other->options;
  const RDValueRangeList *named = a.GetSpecifiedGroups(), *otherNamed = b.GetSpecifiedGroups();
  // Named groups are compared by content if both sides have them. Otherwise the pointers are
  // compared, which are equal only if both are null: a list against none is a difference.
  return a.GetConditionField() == b.GetConditionField() && a.GetCondition() == b.GetCondition() &&
         a.GetSortDirection() == b.GetSortDirection() &&
         (named && otherNamed ? *named == *otherNamed : named == otherNamed);
}

bool keepsChart(const ReportExpertInfo& settings) {
  const ExpertChartInfo& chosen = settings.chart;
  const auto* chart = dynamic_cast<const RDChartObject*>(chosen.chartObject);
  // Without a chart in the report, nothing changes only if none is wanted. A chart that is no
  // longer wanted, or one that is wanted and not there yet, gives false.
  if (!chart || !chosen.IsWanted()) return !chart && !chosen.IsWanted();
  const RDValueGridDefinitionBase* data = chart->GetValueGridDefinition();
  RDReportDefinition& report = settings.GetReportDefinition();
  // Describes the chart as it stands in the report, with the groups of the snapshot and not those
  // chosen since.
  ChartExpertSubject subject(
      report, ChartSource(report, data ? data->GetShownGrid() : nullptr, settings.snapshot->groups), *chart,
      *chart->GetChartStyle());
  if (chosen.typeChanged || !(subject.style->settings == chosen.style->settings)) return false;
  const ChartChoice& present = subject.choice;
  if (std::tuple(present.place, present.inFooter, present.layout) !=
      std::tuple(chosen.choice.place, chosen.choice.inFooter, chosen.choice.layout))
    return false;
  // A chart of this layout takes its data from the groups, so the grid needs no comparison.
  if (present.layout == ValueGridKind::Group) return present.groups == chosen.choice.groups;
  // A chart follows its grid by itself.
  fitTo(*olapChartSourceOf(settings).olapGrid, subject.choice.olap.split);
  // Both choices are described against the same subject, so a difference can come only from the
  // choices themselves. The split was fitted to the future grid before, or a changed grid would
  // look like a changed chart.
  return DescribeChartData(subject, subject.choice) == DescribeChartData(subject, chosen.choice);
}

// In a wider group, the grid has members of its own for the pages.
OlapGridChoice choiceForPage(const RDOlapGridObject& grid, const OlapGridChoice& chosen) {
  const OlapGridChoice present = ReadOlapGridChoices(grid);
  // Built part by part, with slices of its own, because the loop below replaces some of them and
  // the user's choice must stay as it is.
  OlapGridChoice choice{.dimensions = chosen.dimensions,
                        .slices = CopySlices(chosen.slices),
                        .options = chosen.options,
                        .heading = {.placement = chosen.heading.placement,
                                    .verticalSpacing = chosen.heading.verticalSpacing,
                                    .horizontalSpacing = chosen.heading.horizontalSpacing}};
  for (const FieldReference& field : chosen.heading.dimensions)
    choice.heading.dimensions.emplace_back(nullptr, field.get());
  // Field-driven slices keep the members that this grid has already; slices with a single member
  // follow the user. If Region makes the pages and Year is set to another member, the outer grid
  // keeps its regions and takes the new year.
  for (auto& slice : choice.slices)
    if (const auto* own = FindSlice(present.slices, slice->GetDimensionName()); own && slice->IsFieldDriven())
      slice = RDOlapGridQualifyDimCondition::CreateCopy(*own);
  return choice;
}

}  // namespace

bool ChangesPages(const ExpertOlapGrid& edited) {
  // A new grid gives false here; ChangesMoreThanGrid catches that case before it asks.
  return edited.gridObject && pagesOf(edited.choice) != pagesOf(ReadOlapGridChoices(*edited.gridObject));
}

bool ChangesMoreThanGrid(const ReportExpertInfo& settings) {
  const ExpertOlapGrid* edited = settings.olapGrid.get();
  // Must stay the first test, as the following ones dereference the grid.
  if (settings.expertKind != ExpertKind::Olap || !edited || !edited->gridObject) return true;
  if (edited->gridObject->GetDefinition().GetCubeInfo() != edited->cube.get()) return true;
  if (ChangesPages(*edited)) return true;
  // Groups count only while they make pages. Finish empties them for a grid without pages, so
  // comparing them then would force a rebuild of every report that has groups of its own.
  if (!pagesOf(edited->choice).empty() &&
      !std::ranges::equal(settings.groups, settings.snapshot->groups, isSameGroup))
    return true;
  return !keepsChart(settings);
}

std::unique_ptr<QMCommand> MakeOlapGridChange(const ReportExpertInfo& settings) {
  const ExpertOlapGrid& edited = *settings.olapGrid;
  const OlapGridChoice& chosen = edited.choice;
  // Null also when the grids of wider groups differ: the edited grid alone decides.
  if (SameOlapChoices(chosen, ReadOlapGridChoices(*edited.gridObject))) return nullptr;
  auto change = std::make_unique<QMUndoGroupCommand>(*settings.document, textId::formatOlapGrid);
  const auto format = [&](const RDOlapGridObject& grid, const OlapGridChoice& choice) {
    change->Add(std::make_unique<RDOlapGridFormatCommand>(*settings.document, grid, choice));
  };
  format(*edited.gridObject, chosen);

  // Only groups by a field of some slice are considered. Grids in the headers of other groups are
  // left alone.
  const auto makesPages = [&](const RDGroupAreaPair& group) {
    return std::ranges::any_of(chosen.slices, [&](auto& slice) {
      return std::ranges::count(slice->GetFields(), group.GetGroupOptions().GetConditionField()) > 0;
    });
  };
  for (uint16_t n = 0; const RDGroupAreaPair* group = settings.GetReportDefinition().GetGroupAreaPair(n);
       ++n) {
    const RDOlapGridObject* grid =
        makesPages(*group) ? FindGridOfExpert(settings, group->GetHeaderArea()) : nullptr;
    // The edited grid may itself stand in one of these headers and has its command already. If
    // fields A and B make the pages and it stands in the group by B, this adds one command, for
    // the grid in the group by A.
    if (grid && grid != edited.gridObject) format(*grid, choiceForPage(*grid, chosen));
  }
  return change;
}

}  // namespace vr
