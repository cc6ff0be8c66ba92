// The steps that make the expert's cross-tab or its OLAP grids, or change those that the report has.
#include "charts/data/analysis_object.h"
#include "designer/experts/build/build_steps.h"
#include "designer/olap/expert/expert_data.h"
#include "engine/grids/commands/format_cross_tab.h"
#include "engine/grids/commands/insert_cross_tab.h"
#include "engine/grids/object/cross_tab_object.h"
#include "olap/commands/grid_commands.h"
#include "olap/component_api.h"
#include "olap/cubes/cube_info.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "platform/com/bstr.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/commands/objects/guided_move.h"
#include "report/commands/sections/merge_sections.h"
#include "report/definition/report_definition.h"

namespace vr {
namespace {

ErrorCode moveTo(ExpertBuild& build, const RDReportObject& object, const RDSection& section, Point position) {
  if (object.GetSection() == &section && object.GetPosition() == position) return 0;
  return ReportExpertInfo::RunCommand(std::make_unique<MoveResizeGuidedCommand>(
      build.document, object, GuidedMoveRequest{section, position}));
}

}  // namespace

// ---- Cross-tab

ErrorCode BuildCrossTab(ExpertBuild& build) {
  // Below the expert's chart, which is 3 inches high, a centimetre stays free. The indent is a centimetre.
  constexpr int32_t kBelowChart = 4887, kIndentInGroup = 567;
  ReportExpertInfo& settings = build.settings;
  const uint16_t groups = build.report.GetNumberOfGroups();
  const bool inGroup = settings.crossTabInLastGroup && groups > 0;
  if (settings.crossTabInLastGroup && !groups) return QMSetError(error::notSupported);
  const RDSection* reportHeader = build.report.GetReportAreaPair()->GetHeaderArea().GetLastSection();
  const RDSection* target =
      inGroup ? build.report.GetGroupAreaPair(uint16_t(groups - 1))->GetHeaderArea().GetLastSection()
              : reportHeader;
  if (!target) return QMSetError(error::notSupported);

  if (settings.snapshot && settings.snapshot->crossTabObject) {
    const auto& crossTab = static_cast<RDCrossTabObject&>(*settings.snapshot->crossTabObject);
    if (const Point at = crossTab.GetPosition(); crossTab.GetSection() == reportHeader) {
      ErrorCode failure = 0;
      if (inGroup)  // Any height will do, as the group's header grows with the cross-tab.
        failure = moveTo(build, crossTab, *target, {at.x, LowestObjectBottom(*reportHeader) / 2});
      else if (const int32_t below = BelowTitle(*target) + kBelowChart;
               settings.chart.IsWanted() && at.y < below)
        failure = moveTo(build, crossTab, *target, {at.x, below});
      if (failure) return failure;
    }
    return ReportExpertInfo::RunCommand(
        std::make_unique<FormatCrossTabCommand>(build.document, crossTab, settings.crossTab));
  }

  if (auto e = ShowSection(build, *target)) return e;
  const Point at = inGroup ? Point{kIndentInGroup, kIndentInGroup}
                           : Point{0, BelowTitle(*target) + (settings.chart.IsWanted() ? kBelowChart : 0)};
  // Only the corner counts: the cross-tab gets the size that it needs.
  const Rect wanted = FindFreePlace(*target, Rect{at.x, at.y, at.x + 1, at.y + 1});
  if (auto e = ReportExpertInfo::RunCommand(
          std::make_unique<InsertCrossTabCommand>(build.document, settings.crossTab, *target, wanted)))
    return e;
  // The records are in the cross-tab.
  if (RDArea& details = build.report.GetDetailArea()->GetHeaderArea(); details.IsDrillDownVisible())
    ToggleAreaHideForDrillDown(build.report, details);
  return 0;
}

// ---- OLAP grids. A slice may take its member from groups: each of them has a grid then.

namespace {

int16_t generationOf(IOlapDimension& dimension, const RDFieldDefinition& field) {
  int16_t generation = 0, isLevel = 0;
  return failed(dimension.ParseGenerationName(Bstr(field.GetName()).get(), &generation, &isLevel))
             ? int16_t(0)
             : generation;
}

// The grids of wider groups know nothing of this group's member: the slice loses the field, and selects the
// member above. Without any field left, it shows the top member of its selection, or else the default one.
ErrorCode leaveGroup(RDOlapGridQualifyDimCondition& slice, const RDFieldDefinition& field) {
  std::vector<RDFieldDefinition*> others = slice.GetFields();
  std::erase(others, &field);
  ComPtr<IOlapDimension> dimension;
  if (auto e = slice.GetDimensionField()->GetDimension(dimension)) return e;
  if (!dimension) return QMSetError(error::notSupported);
  if (others.empty()) {
    const RDOlapDimensionSelection* selection = slice.GetSelection();
    std::string top =
        selection && !selection->members.empty() ? selection->members[0].uniqueName : std::string();
    top = top.substr(0, top.find("\\\\", 2));  // A unique name is a path: \\Region\\Germany.
    ComPtr<IOlapMember> member;
    if (top.size() > 2 && !failed(dimension->GetMember(Bstr(top).get(), member.out())) && member)
      return slice.SetMemberFromObject(*member);
    return slice.SetDefaultMember(*dimension);
  }
  // Members of generation n lie n - 1 below the top. Those of the generations that only this field has go.
  int16_t highest = 0;
  for (const RDFieldDefinition* other : others) highest = std::max(highest, generationOf(*dimension, *other));
  for (int16_t level = generationOf(*dimension, field);
       level > highest && slice.GetSelection() && slice.GetSelection()->members.size() > 1; --level)
    if (auto e = slice.RefreshSelection(size_t(level - 1))) return e;
  Ref<RDOlapDimensionSelection> selection(slice.GetSelection());
  slice.SetFields(others);
  slice.SetSelection(std::move(selection));
  return 0;
}

ErrorCode mergeSections(ExpertBuild& build, const RDArea& area) {
  while (area.GetSections().GetSize() > 1)
    if (auto e = ReportExpertInfo::RunCommand(
            std::make_unique<MergeSectionsCommand>(build.document, *area.GetSections()[0], SectionMerging{})))
      return e;
  return 0;
}

// The grid of the area, or else the one that the expert has read.
RDOlapGridObject* takeEarlierGrid(ReportExpertInfo& settings, const RDArea& area) {
  if (!settings.snapshot) return nullptr;
  std::vector<RDReportObject*>& earlier = settings.snapshot->olapGridObjects;
  RDOlapGridObject* grid = FindGridOfExpert(settings, area);
  if (!grid) grid = settings.olapGrid->gridObject;
  return std::erase(earlier, grid) ? grid : nullptr;
}

ErrorCode insertOlapGrid(ExpertBuild& build, const RDAreaPair& pair) {
  constexpr Size kSmallest{1460, 220};
  ReportExpertInfo& settings = build.settings;
  ExpertOlapGrid& wanted = *settings.olapGrid;
  const RDArea& area = pair.GetHeaderArea();
  // The chart of a grid has a section of its own.
  if (!settings.chart.IsWanted() || settings.chart.choice.place > pair.GetGroupNumber())
    if (auto e = mergeSections(build, area)) return e;
  const RDSection* section = area.GetLastSection();
  if (!section) return QMSetError(error::notSupported);

  RDOlapGridObject* const grid = takeEarlierGrid(settings, area);
  if (!grid || grid->GetSection() != section)  // The user may have hidden the section of a grid.
    if (auto e = ShowSection(build, *section)) return e;
  if (grid) {
    if (grid->GetSection() != section) {
      if (auto e = moveTo(build, *grid, *section, {})) return e;
      // The grid's chart comes with it.
      const RDAnalysisObject* chart = settings.chart.IsWanted() ? settings.chart.chartObject : nullptr;
      if (chart && chart->GetSection() == section)
        if (auto e = moveTo(build, *grid, *section, {0, chart->GetFullRect().bottom + ExpertBuild::kGap}))
          return e;
    }
    if (auto e = grid->ChangeCube(*wanted.cube)) return e;
    wanted.gridObject = grid;
    if (SameOlapChoices(wanted.choice, ReadOlapGridChoices(*grid))) return 0;
    return ReportExpertInfo::RunCommand(
        std::make_unique<RDOlapGridFormatCommand>(build.document, *grid, wanted.choice));
  }
  const int32_t top = LowestObjectBottom(*section) + ExpertBuild::kGap;
  RDReportObject* made = nullptr;
  if (auto e = InsertObject(build,
                            RDOlapGridEditCommand(build.document, *wanted.cube, wanted.choice, *section,
                                                  {0, top, kSmallest.cx, top + kSmallest.cy}),
                            made))
    return e;
  wanted.gridObject = static_cast<RDOlapGridObject*>(made);
  return 0;
}

}  // namespace

ErrorCode BuildOlapGrid(ExpertBuild& build) {
  ReportExpertInfo& settings = build.settings;
  if (!settings.olapGrid || !settings.olapGrid->cube) return QMSetError(error::notSupported);
  RDOlapGridQualifyDimConditionList& slices = settings.olapGrid->choice.slices;
  RDOlapGridQualifyDimConditionList kept = CopySlices(slices);
  RDOlapGridObject* innermost = nullptr;
  // From the innermost group outwards. Each group takes its field out of the slices, which are put back at
  // the end.
  const auto place = [&]() -> ErrorCode {
    for (int32_t i = settings.groups.GetSize(); i--;) {
      GroupWizardInfo& group = *settings.groups[i];
      const RDFieldDefinition* field = group.options.GetConditionField();
      if (!field) continue;
      for (auto& slice : slices) {
        if (!std::ranges::count(slice->GetFields(), field)) continue;
        group.shown = true;
        if (auto e = insertOlapGrid(build, FindGroupAreaPair(build.report, *field))) return e;
        if (!innermost) innermost = settings.olapGrid->gridObject;
        if (auto e = leaveGroup(*slice, *field)) return e;
        break;
      }
    }
    return innermost ? ErrorCode(0) : insertOlapGrid(build, *build.report.GetReportAreaPair());
  };
  const ErrorCode failure = place();
  std::swap(slices, kept);
  if (innermost) settings.olapGrid->gridObject = innermost;  // The chart shows it.
  settings.detailShown = false;
  return failure;
}

}  // namespace vr
