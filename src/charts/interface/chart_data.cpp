// The values that a graph shows.
#include <algorithm>

#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/detail_value_grid.h"
#include "charts/interface/chart_interface.h"
#include "charts/interface/graph_look.h"
#include "charts/values/object_instance.h"
#include "framework/app/message.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

namespace attribute = chartAttribute;

constexpr size_t kMostCounted = INT16_MAX;  // The engine's counts are no larger.

// What "For USA" says under the title of a group's chart. None if the style's subtitle stays.
std::optional<std::string> groupTitleOf(const DSChartInstance& drawing,
                                        const RDValueGridDefinitionBase& data) {
  // Levels count from one, and 0 gives no group. With level 2 and the values "USA" and "Texas",
  // the title ends in "Texas".
  const uint16_t level = data.GetShownLevel();
  const RDGroupAreaPair* group = level ? data.GetReportDefinition().GetGroupAreaPair(level - 1) : nullptr;
  if (!group) return {};
  const RDGroupOptions& options = group->GetGroupOptions();
  const RDFieldDefinition* field = options.GetConditionField();
  if (options.GetSortDirection() == vrSpecifiedOrder || !field || field->GetValueType() != FieldType::String)
    return {};
  const std::vector<std::string>& values = drawing.groupValues;
  // An empty string is an answer too, unlike none: the group has no value to name.
  if (level > values.size() || values[level - 1].empty()) return std::string();
  return resourceText(textId::forGroup) + values[level - 1];
}

struct DataSize {
  size_t series, groups;
};

// A 3-D chart of more would show nothing.
DataSize limitThreeD(DataSize size) {
  constexpr size_t kMostEach = 700, kMostTogether = 5000, kMostOfMany = 100;
  // The second limit applies to the already clipped counts, and only when they are too many
  // together: 700 x 3 is 2100 and stays, 200 x 30 is 6000 and becomes 100 x 30.
  size = {std::min(size.series, kMostEach), std::min(size.groups, kMostEach)};
  if (size.series * size.groups <= kMostTogether) return size;
  return {std::min(size.series, kMostOfMany), std::min(size.groups, kMostOfMany)};
}

// A sample has a single group where data are split once. These have a single series, and of one group a pie
// shows no slices and a line no line.
Ref<const DSAnalysisGrid> asOneSeries(const DSAnalysisGrid& sample) {
  auto turned = makeRef<DSAnalysisGrid>(sample.GetObject());
  turned->AddSeries(sample.GetGroupName(0));
  // Each series of group 0 becomes a group: series A = 3 and B = 5 of one group turn into groups A
  // and B of one series. A missing value becomes 0.
  for (size_t group = 0; group < sample.GetSeriesCount(); ++group) {
    turned->AddGroup(sample.GetSeriesName(group));
    turned->AddNumber(group, 0, sample.GetValue(0, group).value_or(0));
  }
  return turned;
}

}  // namespace

// Tells whether the values are split in one way only, so that a pie's slices are groups and not
// series. Several summaries of a standard grid count as a second split: one condition with two
// summaries gives false. Kinds that are neither a cross-tab nor a standard grid go by their
// conditions alone.
bool DSChartInterface::IsSingleBreakdown(const RDValueGridDefinitionBase& data) {
  if (const auto* crossTab = dynamic_cast<const RDCrossTabValueGridDefinition*>(&data))
    return !crossTab->IsSubdivided();
  const auto* standard = dynamic_cast<const RDStandardValueGridDefinition*>(&data);
  if (!standard) return data.GetConditionCount() < 2;
  const auto* details = dynamic_cast<const RDDetailValueGridDefinition*>(&data);
  return standard->GetSummaryCount() == 1 &&
         (standard->GetConditionCount() == 1 || (details && details->IsForEachRecord()));
}

ErrorCode DSChartInterface::SetData(DSChartInstance* drawing) {
  // Cleared first, so that a null drawing or a failure leaves no old grid for the tooltips to
  // read.
  bound_ = {};
  if (!drawing) return 0;
  const DSAnalysisGrid* grid = drawing->GetValueGrid();
  const RDValueGridDefinitionBase* data = drawing->GetObject().GetValueGridDefinition();
  const RDChartStyle* style = drawing->GetChartStyle();
  if (!grid || !data || !style) return QMSetError(error::notSupported);
  bound_.grid = Ref<const DSAnalysisGrid>(grid);
  bound_.style = style->GetId();
  bound_.groupTitle = groupTitleOf(*drawing, *data);
  // Four zeros stand for no range, and cellOf() tests for just that. This must be set before
  // load(), which passes it on to the engine.
  bound_.dataRange = drawing->dataRange.value_or(std::array<int16_t, 4>{});
  bound_.findsCells = data->GetKind() == ValueGridKind::Group;
  bound_.splitsSeries = data->GetConditionCount() != 1;
  load(*grid, style->settings, false);
  return 0;
}

ErrorCode DSChartInterface::SetDataFromChartObject(const RDChartObject& chart) {
  const DSAnalysisGrid* grid = chart.GetSampleValues();
  const RDChartStyle* style = chart.GetChartStyle();
  if (!grid || !style) return QMSetError(error::notSupported);
  const bool isSplitOnce = IsSingleBreakdown(*chart.GetValueGridDefinition());
  // The turned grid is a temporary that lives until load() returns, so load() must keep no
  // reference to it.
  load(isSplitOnce ? *asOneSeries(*grid) : *grid, style->settings, true);
  return 0;
}

// Fills the graph in a fixed order: the counts are settled first, told to the engine, and then
// used for the labels and values, so that nothing is written beyond them. A sample gets no risers,
// detached slice or range.
void DSChartInterface::load(const DSAnalysisGrid& grid, const ChartStyleSettings& style, bool isSample) {
  constexpr size_t kLeastRisers = 20, kSamplesOfPoint = 3;
  const RDValueGridDefinitionBase* data = grid.GetObject().GetValueGridDefinition();
  if (!graph_ || !data) return;
  const GraphLook graph(graph_);
  SetElementFont(ChartObject::LegendText, style.font(ChartText::Legend));

  DataSize size{std::min(grid.GetSeriesCount(), kMostCounted), std::min(grid.GetGroupCount(), kMostCounted)};
  // Of data that are split twice, a single pie shows the first group.
  if (style.types.IsSinglePie() && !IsSingleBreakdown(*data)) size.groups = std::min<size_t>(size.groups, 1);
  if (style.types.IsThreeD()) size = limitThreeD(size);
  // At least 20 risers are asked for: 5 series of 12 groups give 20, and 5 of 30 give 30.
  if (!isSample)
    chartBridge::CreateRisers(graph_, int32_t(std::max({size.series, size.groups, kLeastRisers})));
  else if (HasPoints(graph.type()))
    size.series = std::min(size.series, kSamplesOfPoint);
  setDataSize(size.series, size.groups);
  // A copy that a dialog edits has its titles set by ShowOptionsDialog(), with the subtitle kept
  // for it.
  if (graph_ != edited_) setTitles(style, makeSubtitle(style));

  auto labelOf = [](const std::string& name) {
    return name.empty() ? " " : name.c_str();
  };
  for (size_t s = 0; s < size.series; ++s)
    chartBridge::SetGraphSeriesLabel(graph_, int32_t(s), labelOf(grid.GetSeriesName(s)));
  for (size_t g = 0; g < size.groups; ++g)
    chartBridge::SetGraphGroupsLabel(graph_, int32_t(g), labelOf(grid.GetGroupName(g)));
  // A single value of all records has no group, and is labelled with its own name.
  if (size.groups == 1 && size.series == 1 && grid.GetGroupName(0).empty())
    chartBridge::SetGraphGroupsLabel(graph_, 0, labelOf(grid.GetSeriesName(0)));
  for (size_t s = 0; s < size.series; ++s)
    for (size_t g = 0; g < size.groups; ++g) {
      // The grid is asked by group and series, the engine by series and group. A missing value
      // goes over as null, which keeps it apart from 0.
      const std::optional<double> value = grid.GetValue(g, s);
      chartBridge::_SetGraphRowColData(graph_, int32_t(s), int32_t(g), value ? &*value : nullptr);
    }
  if (isSample) return;

  if (IsPie(graph.type()) && !style.types.IsMultiplePie() && style.types.type != ChartType::Unlisted)
    detachSlice(grid, style.detachedSlice);
  // Drawings share graphs: the last one may have had a range.
  SetDataRange(bound_.dataRange);
}

// Pulls out the pie's largest or smallest slice. Drawings share graphs, so a slice that was pulled out for an
// earlier one is pushed back first, also where the style wants none.
void DSChartInterface::detachSlice(const DSAnalysisGrid& grid, VRSliceDetachment which) {
  constexpr size_t kMostSlices = 100;
  constexpr int16_t kDistance = 50;
  constexpr ChartElement kSlices{ChartObject::Slice};
  const GraphLook graph(graph_);
  // Without the mark, the offsets were not made for a style, and a style that wants none leaves
  // them alone.
  if (which == vrNoSlice && !graph.get(attribute::DetachedByStyle)) return;
  for (int16_t slice = 0; slice < int16_t(kMostSlices); ++slice)
    if (graph.getIndexed(attribute::SliceOffset, slice, kSlices))
      graph.set(attribute::SliceOffset, {slice, 0}, kSlices);
  graph.set(attribute::DetachedByStyle, which != vrNoSlice);
  if (which == vrNoSlice) return;

  // Otherwise the pie shows the first group, and its slices are that group's series.
  const bool slicesAreGroups = IsSingleBreakdown(*grid.GetObject().GetValueGridDefinition());
  const size_t slices = std::min(slicesAreGroups ? grid.GetGroupCount() : grid.GetSeriesCount(), kMostSlices);
  std::optional<size_t> found;
  double best = 0;
  for (size_t slice = 0; slice < slices; ++slice) {
    const double value = (slicesAreGroups ? grid.GetValue(slice, 0) : grid.GetValue(0, slice)).value_or(0);
    // Values that are missing, zero or negative are passed over, and of equal ones the first
    // stays. Of 5, 0, 8, 8, 3 the largest is slice 2 and the smallest slice 4.
    if (value <= 0 || (found && (which == vrLargestSlice ? value <= best : value >= best))) continue;
    found = slice;
    best = value;
  }
  if (found) graph.set(attribute::SliceOffset, {int16_t(*found), kDistance}, kSlices);
}

void DSChartInterface::setDataSize(size_t series, size_t groups) {
  ChartDataInfo info{};
  // Read before it is written, so that the fields not set here keep their values. The counts must
  // fit 16 bits, which load() sees to.
  chartBridge::GetGraphDataInfo(graph_, &info);
  info.one = 1;
  info.groups = int16_t(groups);
  info.series = int16_t(series);
  info.owner = number_;
  chartBridge::SetGraphDataInfo(graph_, &info);
}

void DSChartInterface::SetDataRange(const std::array<int16_t, 4>& range) {
  if (graph_) chartBridge::SetDataRange(graph_, range[0], range[1], range[2], range[3]);
}

std::array<int16_t, 4> DSChartInterface::GetDataRange() {
  std::array<int16_t, 4> range{};
  // Without a graph or the engine's entry, the answer stays four zeros, the same as no range.
  if (graph_) chartBridge::GetDataRange(graph_, &range[0], &range[1], &range[2], &range[3]);
  return range;
}

}  // namespace vr
