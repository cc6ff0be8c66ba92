/*
 * Collects what a chart can show, proposes or reads back a choice from it, and turns the choice
 * into the chart's data definition. A ChartSource is filled from a report, from a wizard's groups
 * or from a cross-tab's description; proposeChart and chartChoiceOf make a ChartChoice that fits
 * it, and Build makes the definition. Choices hold positions in the source's lists, not fields, so
 * they have a meaning only together with a source that lists the same things in the same order.
 * The source in turn points to options, fields and grid objects that it does not own, and these
 * must outlive it.
 */
#include "designer/experts/chart/chart_choice.h"

#include <algorithm>

#include "charts/data/analysis_object.h"
#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/detail_value_grid.h"
#include "charts/data/group_value_grid.h"
#include "charts/data/olap_value_grid.h"
#include "designer/sorting/summary_choices.h"
#include "engine/grids/cross_tab_description.h"
#include "engine/grids/object/cross_tab_object.h"
#include "olap/grid/olap_grid_object.h"
#include "report/bands/areas.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_kinds.h"

namespace vr {
namespace {

// A group whose condition field is missing gets an empty name instead of an error.
std::string groupNameOf(const RDGroupOptions& options) {
  const RDFieldDefinition* field = options.GetConditionField();
  return field ? field->GetFormulaName() : std::string();
}

// The options and the summaries stay the report's; the group merely points to them.
ChartGroup groupOf(const RDGroupAreaPair& pair) {
  ChartGroup group{groupNameOf(pair.GetGroupOptions()), &pair.GetGroupOptions(), {}};
  std::vector<RDFieldDefinition*> fields;
  pair.CollectSummaries(fields, /*fromSections=*/false);
  // The index counts all collected summaries, also those left out. If the second of three is
  // unused, the list holds the indices 0 and 2.
  for (size_t i = 0; i < fields.size(); ++i) {
    // The cast is unchecked and relies on CollectSummaries giving nothing but summary fields.
    auto& summary = static_cast<RDSummaryFieldDefinition&>(*fields[i]);
    if (summary.IsUsed() && summary.IsNumeric())
      group.summaries.push_back({summary.GetFormulaName(), i, summary.GetOperands(), &summary});
  }
  return group;
}

// The type depends on the operation as well as on the field, so the field's own type would not
// answer this. Operands without a field are refused before their type is asked for.
bool givesNumber(const SummaryOperands& summary) {
  return summary.field && IsNumericType(summaryTypeOf(summary.operation, *summary.field));
}

// The wizard's summaries are operands without a field of the report, hence the null pointer.
// buildGroups makes a field for such a summary when the chart needs it.
ChartGroup groupOf(const GroupWizardInfo& info) {
  ChartGroup group{groupNameOf(info.options), &info.options, {}};
  for (int32_t i = 0; i < info.summaries.GetSize(); ++i) {
    const SummaryOperands operands = info.summaries[i]->GetSummary();
    if (givesNumber(operands))
      group.summaries.push_back({DescribeSummary(operands), size_t(i), operands, nullptr});
  }
  // The charted summary is a real field and comes last. With three wizard summaries it gets index
  // 3, which none of them can have.
  if (RDSummaryFieldDefinition* shown = info.chartedSummary.get())
    group.summaries.push_back(
        {shown->GetFormulaName(), size_t(info.summaries.GetSize()), shown->GetOperands(), shown});
  return group;
}

// The index is the summary's position in the cross-tab's definition, which the value grid asks
// for. Leaving out summaries that are not numeric makes it differ from the position in this list.
ChartedGrid chartedGridOf(const RDCrossTabObject& crossTab) {
  const RDCrossTabDefinition& definition = crossTab.GetDefinition();
  ChartedGrid grid{.place = uint16_t(crossTab.GetGroupNumber())};
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition.GetGroupCount(axis); ++i)
      grid.groups[axis].push_back(groupNameOf(*definition.GetGroupOptions(axis, i)));
  for (size_t i = 0; i < definition.GetSummaryCount(); ++i)
    if (const RDFieldDefinition* field = definition.GetSummaryField(i); field && field->IsNumeric())
      grid.summaries.push_back({field->GetFormulaName(), i, {}, nullptr});
  return grid;
}

// No summaries are listed for an OLAP grid, so Offers must not ask for them as it does for a
// cross-tab.
ChartedGrid chartedGridOf(const RDOlapGridObject& olapGrid) {
  const RDOlapGridDefinition& definition = olapGrid.GetDefinition();
  ChartedGrid grid{.place = uint16_t(olapGrid.GetGroupNumber())};
  for (Axis axis : kAxes)
    for (size_t i = 0; i < definition.GetDimensionCount(axis); ++i)
      grid.groups[axis].push_back(definition.GetDimension(axis, i)->dimension);
  return grid;
}

}  // namespace

// ---- What there is to choose from

ChartSource::ChartSource(const RDReportDefinition& report, const RDReportObject* grid) {
  // The group numbers run without gaps; the first one without an area pair ends the loop. A
  // group's position in the list is therefore its number.
  for (uint16_t n = 0; const RDGroupAreaPair* pair = report.GetGroupAreaPair(n); ++n)
    groups.push_back(groupOf(*pair));
  // The chart binds itself to the grid, which it does not change.
  auto* object = const_cast<RDReportObject*>(grid);
  // The casts tell which kind of grid was passed. A null grid, or an object of another class,
  // gives null twice and leaves the source with groups alone.
  crossTabObject = dynamic_cast<RDCrossTabObject*>(object);
  olapGridObject = dynamic_cast<RDOlapGridObject*>(object);
  if (crossTabObject) crossTab = chartedGridOf(*crossTabObject);
  if (olapGridObject) olapGrid = chartedGridOf(*olapGridObject);
}

// The groups point to the options inside these infos, so the infos must be kept while the source
// is in use.
ChartSource::ChartSource(const QMOwnerArray<GroupWizardInfo>& infos) {
  for (auto& info : infos) groups.push_back(groupOf(*info));
}

ChartSource::ChartSource(const RDReportDefinition& report, const RDReportObject* grid,
                         const QMOwnerArray<GroupWizardInfo>& infos)
    : ChartSource(report, grid) {
  // The report's groups give way to the wizard's, while the grid found by the first constructor
  // stays.
  groups = ChartSource(infos).groups;
}

// For a cross-tab that exists as a description so far. It supplies names and summaries to choose
// from but no grid object, without which Build refuses a cross-tab chart.
ChartSource::ChartSource(const VCrossTabDescription& description) {
  ChartedGrid& grid = crossTab.emplace();
  for (const Axis axis : kAxes)
    for (const VCrossTabGroupDescription& group : description.groups[axis])
      grid.groups[axis].push_back(groupNameOf(group.options));
  for (size_t i = 0; i < description.summaries.size(); ++i) {
    const VCrossTabSummarizedField& summary = description.summaries[i];
    const SummaryOperands operands{summary.field.get(), summary.operation, summary.secondField.get(),
                                   summary.parameter};
    // The index again counts the summaries left out, as it does for a finished cross-tab.
    if (givesNumber(operands)) grid.summaries.push_back({DescribeSummary(operands), i, {}, nullptr});
  }
}

// A group chart spans the group at its place, or that one and the next. With three groups, place 0
// can give 0 and 1, but place 2 at most 2, because there is no group 3.
std::vector<size_t> ChartSource::GetInnermostGroups(size_t place) const {
  std::vector<size_t> innermost;
  for (size_t group : {place, place + 1})
    if (group < groups.size() && groups[group].IsUsable()) innermost.push_back(group);
  return innermost;
}

// Tells whether a layout has anything to show at this place. The place matters for groups alone; a
// grid brings its own.
bool ChartSource::Offers(ValueGridKind kind, size_t place) const {
  switch (kind) {
    case ValueGridKind::Detail: return true;
    case ValueGridKind::Group: return !GetInnermostGroups(place).empty();
    case ValueGridKind::CrossTab: return crossTab && !crossTab->summaries.empty();
    case ValueGridKind::Olap: return olapGrid.has_value();
  }
  // Reached if the kind is none of the listed ones.
  return false;
}

// ---- Groups

void GroupChoice::FitTo(const ChartSource& source, size_t place) {
  // Where no group is offered, the choice is left as it is. IsComplete rejects it later if the
  // group layout is chosen.
  const std::vector<size_t> offered = source.GetInnermostGroups(place);
  if (offered.empty()) return;
  // If the innermost group is not among those offered, the last offered one is taken. At place 0
  // with group 0 alone on offer, a choice of two groups falls back to one; with group 1 alone it
  // becomes two.
  if (!std::ranges::count(offered, GetInnermostGroup(place))) twoGroups = offered.back() != place;
  // The group may have changed, so a position past its summaries is cut to the last one: 4 becomes
  // 2 where there are three.
  summary = std::min(summary, source.groups[GetInnermostGroup(place)].summaries.size() - 1);
}

// ---- Grids

namespace {

// Both directions of the translation between a split and a stored layout use this table. A layout
// may stand in two rows, which then differ in the last value, so layout and subdivision together
// still name one row.
constexpr GridSplitRow kGridSplits[] = {
    {{Axis::Columns, GridSplit::None}, GridLayout::Columns, false},
    {{Axis::Columns, GridSplit::ByOtherSide}, GridLayout::ColumnsByRows, true},
    {{Axis::Columns, GridSplit::BySameSide}, GridLayout::Columns, true},
    {{Axis::Rows, GridSplit::None}, GridLayout::Rows, false},
    {{Axis::Rows, GridSplit::ByOtherSide}, GridLayout::RowsByColumns, true},
    {{Axis::Rows, GridSplit::BySameSide}, GridLayout::Rows, true},
};

// Division by the other side needs a group there. Division by the same side needs a second group,
// since the first one is already used.
bool offersDivision(const ChartedGrid& grid, const GridSplit& split) {
  switch (split.division) {
    case GridSplit::None: return true;
    case GridSplit::ByOtherSide: return !grid.groups[other(split.groups)].empty();
    case GridSplit::BySameSide: return grid.groups[split.groups].size() > 1;
  }
  return false;
}

}  // namespace

// The result of the search is not checked, so the table must hold a row for each side with each
// division.
const GridSplitRow& rowOf(const GridSplit& split) {
  return *std::ranges::find(kGridSplits, split, &GridSplitRow::split);
}

// The reverse of rowOf, for layouts read from an existing chart. These may be combinations the
// table lacks, so here the search can fail and has a fallback.
GridSplit splitOf(GridLayout layout, bool subdivided) {
  for (const GridSplitRow& row : kGridSplits)
    if (row.layout == layout && row.subdivided == subdivided) return row.split;
  // A stored layout over both sides without a division, or an unknown one.
  return {layout == GridLayout::ColumnsByRows ? Axis::Columns : Axis::Rows};
}

// Columns come first, and fitTo takes the first side when it has to change one.
std::vector<Axis> offeredSides(const ChartedGrid& grid) {
  std::vector<Axis> sides;
  for (Axis axis : {Axis::Columns, Axis::Rows})
    if (!grid.groups[axis].empty()) sides.push_back(axis);
  return sides;
}

// The order is that of the table, so no division comes first; it is offered whatever groups the
// grid has.
std::vector<GridSplit::Division> offeredDivisions(const ChartedGrid& grid, Axis groups) {
  std::vector<GridSplit::Division> divisions;
  for (const GridSplitRow& row : kGridSplits)
    if (row.split.groups == groups && offersDivision(grid, row.split))
      divisions.push_back(row.split.division);
  return divisions;
}

// The side is settled before the division, because what can be divided depends on the side. A
// split by columns on a grid that has groups in its rows alone moves to the rows and loses its old
// division. Without groups on either side the side stays and the division goes.
void fitTo(const ChartedGrid& grid, GridSplit& split) {
  const std::vector<Axis> sides = offeredSides(grid);
  if (!sides.empty() && !std::ranges::count(sides, split.groups)) split = {sides.front()};
  if (!offersDivision(grid, split)) split.division = GridSplit::None;
}

// ---- The choice as a whole

ChartChoice::ChartChoice() = default;
// References to fields cannot be copied, so the values follow one by one. Conditions aside are left behind.
ChartChoice::ChartChoice(const ChartChoice& other)
    : place(other.place),
      inFooter(other.inFooter),
      layout(other.layout),
      details{other.details.mode, other.details.conditions, {}},
      groups(other.groups),
      crossTab(other.crossTab),
      olap{other.olap.split, CopySlices(other.olap.members), other.olap.levels, other.olap.secondMode} {
  for (const ChartValue& value : other.details.values) {
    // Each copy refers to the same summary field through a reference of its own.
    ChartValue& copy = details.values.emplace_back();
    copy.summary.Set(value.summary.get());
    copy.summarized = value.summarized;
  }
}
ChartChoice::ChartChoice(ChartChoice&&) noexcept = default;
ChartChoice& ChartChoice::operator=(ChartChoice&&) noexcept = default;
ChartChoice::~ChartChoice() = default;

// A place equal to the number of groups is valid and means below the last one. With two groups,
// place 2 can hold a detail chart but not a group chart, as there is no group 2 to show.
bool ChartChoice::IsComplete(const ChartSource& source) const {
  if (place > source.groups.size()) return false;
  return layout == ValueGridKind::Detail ? details.IsComplete() : source.Offers(layout, place);
}

// The chart goes into the first section of the area. Null means that the report has no such level
// or that its area has no sections.
RDSection* ChartChoice::FindSection(const RDReportDefinition& report) const {
  const RDAreaPair* pair = report.GetAreaPairForLevel(place);
  if (!pair) return nullptr;
  const auto& sections = (inFooter ? pair->GetFooterArea() : pair->GetHeaderArea()).GetSections();
  return sections.IsEmpty() ? nullptr : sections[0];
}

size_t ChartChoice::CountConditions() const {
  switch (layout) {
    case ValueGridKind::Detail:
      // A chart for each record counts as having one condition although its list may be empty.
      return details.mode == DetailChoice::Mode::EachRecord ? 1 : details.conditions.size();
    case ValueGridKind::Group: return groups.twoGroups ? 2 : 1;
    case ValueGridKind::CrossTab: return crossTab.split.division == GridSplit::None ? 1 : 2;
    case ValueGridKind::Olap: return olap.split.division == GridSplit::None ? 1 : 2;
  }
  return 0;
}

namespace {

using ChartData = std::unique_ptr<RDValueGridDefinitionBase>;

// ---- Making the data

ErrorCode buildDetails(const DetailChoice& choice, RDDetailValueGridDefinition& data) {
  // The three modes are stored as two flags: OnChange is the case in which neither is set, and
  // takeDetails reads them back in that sense.
  if (choice.mode == DetailChoice::Mode::EachRecord) data.SetForEachRecord(true);
  for (const ChartCondition& condition : choice.conditions) data.AddConditionOptions(condition.options);
  data.SetForAllRecords(choice.mode == DetailChoice::Mode::AllRecords);
  for (const ChartValue& value : choice.values) {
    // Returning halfway is harmless to the caller, since Build has not handed out the unfinished
    // data.
    if (!value.summary) return QMSetError(error::notSupported);  // The summarized field has gone.
    // A value that is shown as it is cannot be a percentage: the chart gets the summary that is the part.
    RDSummaryFieldDefinition* shown = value.summary.get();
    // If the summarized field is not itself a summary, the cast gives null and the chosen field is
    // shown after all.
    if (auto* part = dynamic_cast<RDSummaryFieldDefinition*>(shown->GetSummarizedField());
        part && shown->IsPercentage() && !value.summarized)
      shown = part;
    data.AddSummaryField(*shown);
    data.SetSummarized(data.GetSummaryCount() - 1, value.summarized);
  }
  // This has to follow the values, because a sort names its value by position and the field is
  // fetched from the data. Conditions past kSortedConditions are not sorted, and their sorts are
  // left out.
  for (size_t i = 0; i < std::min(choice.conditions.size(), data.kSortedConditions); ++i)
    for (const ChartCondition::Sort& sort : choice.conditions[i].sorts)
      data.AddSortField(i, std::make_unique<RDSortField>(data.GetSummaryField(sort.value), sort.direction));
  return 0;
}

ErrorCode buildGroups(const GroupChoice& choice, size_t place, const ChartSource& source,
                      RDGroupValueGridDefinition& data) {
  const size_t innermost = choice.GetInnermostGroup(place);
  // FitTo keeps these positions in range, but the choice may have been made for another source, so
  // they are checked again before they are used.
  if (innermost >= source.groups.size() || choice.summary >= source.groups[innermost].summaries.size())
    return QMSetError(error::notSupported);
  // From the outer group to the inner one. At place 1 with two groups these are groups 1 and 2;
  // with one group the loop runs once.
  for (size_t i = place; i <= innermost; ++i) data.AddConditionOptions(*source.groups[i].options);
  const ChartSummary& shown = source.groups[innermost].summaries[choice.summary];
  FieldReferenceTo<RDSummaryFieldDefinition> summary(nullptr, shown.field);
  // A summary from the wizard may have no field yet, so one is made from its operands. A field
  // that exists is used as it is.
  if (!summary)
    if (auto e = makeChartSummary(data.GetReportDefinition(), shown.operands, false, summary)) return e;
  data.AddSummaryField(*summary);
  return 0;
}

ErrorCode buildOlap(const OlapChoice& choice, RDOlapValueGridDefinition& data) {
  data.SetSecondMode(choice.secondMode);
  // Without chosen levels the definition was made with empty ones and picks its own here, before
  // the conditions on the members are built.
  if (!choice.levels)
    if (auto e = data.ChooseLevels()) return e;
  return data.BuildDimensionConditions(choice.members);
}

}  // namespace

// The result is cleared first and set after a part has been built without error, so after a
// failure the caller holds null and never a half-made definition.
ErrorCode ChartChoice::Build(RDReportDefinition& report, const ChartSource& source, ChartData& data) const {
  data.reset();
  if (!IsComplete(source)) return QMSetError(error::notSupported);
  // A group's data look for their groups below their place, so that comes first.
  auto placed = [&](auto made) {
    if (const RDAreaPair* pair = report.GetAreaPairForLevel(place)) made->SetPlacement(pair);
    return made;
  };
  switch (layout) {
    case ValueGridKind::Detail: {
      auto made = placed(std::make_unique<RDDetailValueGridDefinition>(report));
      if (auto e = buildDetails(details, *made)) return e;
      data = std::move(made);
      return 0;
    }
    case ValueGridKind::Group: {
      auto made = placed(std::make_unique<RDGroupValueGridDefinition>(report));
      if (auto e = buildGroups(groups, place, source, *made)) return e;
      data = std::move(made);
      return 0;
    }
    case ValueGridKind::CrossTab: {
      // IsComplete has made sure that the source lists a cross-tab, but not that the object is
      // there. The chosen position is translated into the definition's index: if the first summary
      // is a text and the second a number, choice 0 gives index 1.
      if (!source.crossTabObject || crossTab.summary >= source.crossTab->summaries.size()) break;
      const GridSplitRow& row = rowOf(crossTab.split);
      data = placed(std::make_unique<RDCrossTabValueGridDefinition>(
          report, *source.crossTabObject, source.crossTab->summaries[crossTab.summary].index, row.layout,
          row.subdivided));
      return 0;
    }
    case ValueGridKind::Olap: {
      // The source may list a grid without having its object, and the definition cannot be made
      // without one.
      if (!source.olapGridObject) break;
      const GridSplitRow& row = rowOf(olap.split);
      auto made = placed(std::make_unique<RDOlapValueGridDefinition>(
          report, *source.olapGridObject, row.layout, row.subdivided,
          olap.levels.value_or(RDOlapValueGridDefinition::Levels{})));
      if (auto e = buildOlap(olap, *made)) return e;
      data = std::move(made);
      return 0;
    }
  }
  // Reached when a grid's object or the chosen summary is missing, or when the layout is unknown.
  return QMSetError(error::notSupported);
}

// ---- Where the expert begins

ChartChoice proposeChart(const ChartSource& source) {
  // Later sources override earlier ones: a cross-tab wins over groups, and an OLAP grid over both.
  // A grid also sets the place, because its chart belongs where the grid stands.
  ChartChoice choice;
  if (source.Offers(ValueGridKind::Group, 0)) choice.layout = ValueGridKind::Group;
  if (source.crossTab) {
    choice.layout = ValueGridKind::CrossTab;
    choice.place = source.crossTab->place;
    fitTo(*source.crossTab, choice.crossTab.split);
  }
  if (source.olapGrid) {
    choice.layout = ValueGridKind::Olap;
    choice.place = source.olapGrid->place;
    fitTo(*source.olapGrid, choice.olap.split);
  }
  // The groups are fitted last, since what they offer depends on the place just set.
  choice.groups.FitTo(source, choice.place);
  return choice;
}

namespace {

// The reverse of buildDetails. It appends to the lists, so it expects them empty, as proposeChart
// leaves them.
void takeDetails(const RDDetailValueGridDefinition& data, DetailChoice& choice) {
  using Mode = DetailChoice::Mode;
  choice.mode = data.IsForAllRecords()   ? Mode::AllRecords
                : data.IsForEachRecord() ? Mode::EachRecord
                                         : Mode::OnChange;
  for (size_t i = 0; i < data.GetSummaryCount(); ++i) {
    ChartValue& value = choice.values.emplace_back();
    value.summary.Set(data.GetSummaryField(i));
    value.summarized = data.IsSummarized(i);
  }
  for (size_t i = 0; i < data.GetConditionCount(); ++i) {
    ChartCondition& condition = choice.conditions.emplace_back();
    condition.options = *data.GetConditionOptions(i);
    // Further conditions have no sort fields to ask for, so they are taken with their options
    // alone.
    if (i >= data.kSortedConditions) continue;
    // The position found in the data is also the position in the choice's values, which were taken
    // in the same order. A sort by a field that the chart does not show is dropped.
    for (const auto& key : data.GetSortFields(i))
      if (key->GetField())
        if (const auto value = data.FindSummaryField(*key->GetField()))
          condition.sorts.push_back({*value, key->GetDirection()});
  }
}

void takeGroups(const RDGroupValueGridDefinition& data, size_t place, const ChartSource& source,
                GroupChoice& choice) {
  // Two conditions mean two groups, and that decides in which group's list the summary is sought.
  choice.twoGroups = data.GetConditionCount() > 1;
  const size_t innermost = choice.GetInnermostGroup(place);
  if (innermost >= source.groups.size()) return;
  const auto& offered = source.groups[innermost].summaries;
  auto shown = std::ranges::find(offered, data.GetSummaryField(0), &ChartSummary::field);
  // The same summary may be listed without its field, as the wizard's are. Then equal operands
  // identify it.
  if (shown == offered.end() && data.GetSummaryField(0))
    shown = std::ranges::find(offered, data.GetSummaryField(0)->GetOperands(), &ChartSummary::operands);
  if (shown != offered.end()) choice.summary = size_t(shown - offered.begin());
}

void takeCrossTab(const RDCrossTabValueGridDefinition& data, const ChartSource& source,
                  CrossTabChoice& choice) {
  if (!source.crossTab) return;
  choice.split = splitOf(data.GetLayoutMode(), data.IsSubdivided());
  // The cross-tab may have fewer groups than the stored layout needs, so the split is fitted to
  // what it has now.
  fitTo(*source.crossTab, choice.split);
  const auto& offered = source.crossTab->summaries;
  // Compared by the definition's index, not by the position in the list. With the indices 0 and 2
  // on offer, a chart of summary 2 gives choice 1.
  const auto shown = std::ranges::find(offered, data.GetSummaryIndex(), &ChartSummary::index);
  if (shown != offered.end()) choice.summary = size_t(shown - offered.begin());
}

void takeOlap(const RDOlapValueGridDefinition& data, const ChartSource& source, OlapChoice& choice) {
  if (!source.olapGrid) return;
  // Here the number of conditions tells whether the chart is subdivided, as more than one means a
  // division.
  choice.split = splitOf(data.GetLayoutMode(), data.GetConditionCount() > 1);
  fitTo(*source.olapGrid, choice.split);
  // The choice gets its own copies of the slices, so changing them does not touch the existing
  // chart.
  choice.members = CopySlices(data.GetDimensionConditions());
  choice.levels = data.GetLevels();
  choice.secondMode = data.GetSecondMode();
}

}  // namespace

ChartChoice chartChoiceOf(const RDAnalysisObject& chart, const ChartSource& source) {
  // The proposal fills the parts for the other layouts, so that a user who changes the layout
  // finds a fitting choice there. What the chart itself holds then replaces its own part. A chart
  // without data keeps the proposal.
  ChartChoice choice = proposeChart(source);
  const RDValueGridDefinitionBase* data = chart.GetValueGridDefinition();
  if (!data) return choice;
  choice.layout = data->GetKind();
  // A chart without a placement level counts as standing at level 0, and one without a section as
  // standing in a header.
  choice.place = chart.GetPlacementLevel().value_or(0);
  choice.inFooter = chart.GetSection() && !chart.GetSection()->IsHeader();
  switch (choice.layout) {
    case ValueGridKind::Detail:
      // The casts in this switch are unchecked and rely on GetKind naming the true class of the
      // data.
      takeDetails(static_cast<const RDDetailValueGridDefinition&>(*data), choice.details);
      break;
    case ValueGridKind::Group:
      takeGroups(static_cast<const RDGroupValueGridDefinition&>(*data), choice.place, source, choice.groups);
      break;
    case ValueGridKind::CrossTab:
      takeCrossTab(static_cast<const RDCrossTabValueGridDefinition&>(*data), source, choice.crossTab);
      break;
    case ValueGridKind::Olap:
      takeOlap(static_cast<const RDOlapValueGridDefinition&>(*data), source, choice.olap);
      break;
  }
  // Needed a second time, because the place and the number of groups may differ from the
  // proposal's.
  choice.groups.FitTo(source, choice.place);
  return choice;
}

}  // namespace vr
