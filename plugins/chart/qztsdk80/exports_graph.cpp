// Entries for graphs: their attributes, titles, labels and values.
#include <algorithm>

#include "plugins/chart/qztsdk80/data.h"
#include "plugins/chart/qztsdk80/exports.h"
#include "plugins/chart/qztsdk80/numbers.h"

namespace vr {

using chartEngine::ShownData;
using chartEngine::Title;

// The engine needs no start and no end.
ChartStatus InitTDGLIB() {
  return kChartDone;
}
ChartStatus FiniTDGLIB() {
  return kChartDone;
}

// The caller owns the graph and gives it back to FreeGraphPtr. Null means that it could not be
// made.
ChartGraph* AllocGraphPtr() {
  return answer<ChartGraph*>(nullptr, [] { return new ChartGraph; });
}
ChartGraph* Clone_TIFFGraph(ChartGraph* graph) {
  return answer<ChartGraph*>(nullptr, [&]() -> ChartGraph* {
    if (!graph) return nullptr;
    auto copy = std::make_unique<ChartGraph>(*graph);
    // The copy has to be laid out itself before elements can be found in it, since the old layout
    // belongs to the graph it was made for.
    copy->layout = nullptr;
    return copy.release();
  });
}
void FreeGraphPtr(ChartGraph* graph) {
  delete graph;
}

void GetGraphDataInfo(ChartGraph* graph, ChartDataInfo* info) {
  *info = graph ? graph->info : ChartDataInfo{};
}
// Counts larger than the stored values do no harm, because ShownData cuts them: 5 series announced
// and 3 stored show 3.
ChartStatus SetGraphDataInfo(ChartGraph* graph, const ChartDataInfo* info) {
  if (!graph) return kChartFailed;
  graph->info = *info;
  graph->values.keepFirst(info->series, info->groups);
  return kChartDone;
}
void GetGraphDocSize(ChartGraph*, int32_t* width, int32_t* height) {
  *width = *height = kChartDocument;
}

// ---- Attributes

ChartStatus GetGraphAttrSI(ChartGraph* graph, int32_t, int16_t number, void* value) {
  return GetGraphAttr(graph, kChartElements, ChartObject::None, kNoChartElement, kNoChartElement, number,
                      value);
}
ChartStatus SetGraphAttrSI(ChartGraph* graph, int32_t, int16_t number, const void* value) {
  return SetGraphAttr(graph, kChartElements, ChartObject::None, kNoChartElement, kNoChartElement, number,
                      value);
}
// The number decides which attribute is read, and nothing here checks the type behind `value`, so
// the caller must pass room for that attribute's type. An exception on the way becomes
// kChartFailed.
ChartStatus GetGraphAttr(ChartGraph* graph, int32_t, ChartObject object, int16_t series, int16_t group,
                         int16_t number, void* value) {
  if (!graph) return kChartFailed;
  return attempt([&] { graph->read(number, {object, series, group}, value); });
}
ChartStatus SetGraphAttr(ChartGraph* graph, int32_t, ChartObject object, int16_t series, int16_t group,
                         int16_t number, const void* value) {
  if (!graph) return kChartFailed;
  return attempt([&] { graph->write(number, {object, series, group}, value); });
}
// There is no status to answer with, so a failure is dropped here instead of leaving the C entry
// as an exception.
void InitAdvFormat(ChartNumberFormat* format) {
  attempt([&] { chartEngine::initNumberFormat(*format); });
}

// ---- Titles

#define VR_TITLE_ENTRIES(name, title)                                                \
  ChartStatus SetGraph##name(ChartGraph* graph, const char* text) {                  \
    if (!graph) return kChartFailed;                                                 \
    return attempt([&] { graph->titles[size_t(Title::title)] = text ? text : ""; }); \
  }                                                                                  \
  ChartStatus GetGraph##name(ChartGraph* graph, const char** text) {                 \
    *text = graph ? graph->titles[size_t(Title::title)].c_str() : "";                \
    return graph ? kChartDone : kChartFailed;                                        \
  }
// Each line makes a pair of entries, here SetGraphTitle and GetGraphTitle for Title::Chart.
// Setting null clears the title. The text that is got lies in the graph, and stays good until that
// title is set again or the graph is freed.
VR_TITLE_ENTRIES(Title, Chart)
VR_TITLE_ENTRIES(SubTitle, Subtitle)
VR_TITLE_ENTRIES(FootNote, Footnote)
VR_TITLE_ENTRIES(SeriesTitle, Series)
VR_TITLE_ENTRIES(GroupsTitle, Groups)
VR_TITLE_ENTRIES(Y1AxisTitle, Data)
VR_TITLE_ENTRIES(Y2AxisTitle, SecondData)
#undef VR_TITLE_ENTRIES

// ---- Data

namespace {

// The largest index is 32766, so counts and indexes fit the int16_t of ChartElement and
// GetSGCount.
constexpr int32_t kMostLabels = INT16_MAX;

ChartStatus setLabel(std::vector<std::string>& labels, int32_t index, const char* text) {
  if (index < 0 || index >= kMostLabels) return kChartFailed;
  return attempt([&] {
    // Labels may come in any order: with 2 of them, setting index 4 makes 5, and those at 2 and 3
    // are empty until they are set.
    if (size_t(index) >= labels.size()) labels.resize(size_t(index) + 1);
    labels[size_t(index)] = text ? text : "";
  });
}

// The text lies in the graph, so it stays good although `data` goes.
ChartStatus getLabel(const ChartGraph* graph, int32_t index, int (ShownData::*count)() const,
                     const std::string& (ShownData::*label)(int) const, const char** text) {
  *text = "";
  if (!graph) return kChartFailed;
  return answer(kChartFailed, [&] {
    const ShownData data(*graph);
    // The index is checked against what is shown, not against the labels that are stored, so a
    // shown series without a label succeeds with an empty text.
    if (index < 0 || index >= (data.*count)()) return kChartFailed;
    *text = (data.*label)(index).c_str();
    return kChartDone;
  });
}

}  // namespace

ChartStatus CreateRisers(ChartGraph* graph, int32_t) {  // Room is made when values come.
  return graph ? kChartDone : kChartFailed;
}
// Labels are set by their place in the data, but got by their place in the chart. With A and B set
// at 0 and 1 and the series reversed, getting 0 answers B; with a swap it answers a group's label.
ChartStatus SetGraphSeriesLabel(ChartGraph* graph, int32_t series, const char* text) {
  return graph ? setLabel(graph->seriesLabels, series, text) : kChartFailed;
}
ChartStatus SetGraphGroupsLabel(ChartGraph* graph, int32_t group, const char* text) {
  return graph ? setLabel(graph->groupLabels, group, text) : kChartFailed;
}
ChartStatus GetGraphSeriesLabel(ChartGraph* graph, int32_t series, const char** text) {
  return getLabel(graph, series, &ShownData::series, &ShownData::seriesLabel, text);
}
ChartStatus GetGraphGroupsLabel(ChartGraph* graph, int32_t group, const char** text) {
  return getLabel(graph, group, &ShownData::groups, &ShownData::groupLabel, text);
}
ChartStatus SetGraphRowColData(ChartGraph* graph, int32_t series, int32_t group, double value) {
  return _SetGraphRowColData(graph, series, group, &value);
}
// A null pointer stores that there is no value, which is not the same as 0: Stacks::at answers
// none for such a cell. SetGraphRowColData has no way to say this, as it passes the address of a
// number.
ChartStatus _SetGraphRowColData(ChartGraph* graph, int32_t series, int32_t group, const double* value) {
  if (!graph || std::max(series, group) >= kMostLabels) return kChartFailed;
  return answer(kChartFailed, [&] {
    const auto given = value ? std::optional(*value) : std::nullopt;
    return graph->values.set(series, group, given) ? kChartDone : kChartFailed;
  });
}

ChartStatus GetDataRange(ChartGraph* graph, int16_t* firstSeries, int16_t* firstGroup, int16_t* lastSeries,
                         int16_t* lastGroup) {
  if (!graph) return kChartFailed;
  // The order is that of dataRange, which the ShownData constructor relies on: entries 0 and 2
  // bound the series, 1 and 3 the groups.
  int16_t* const to[] = {firstSeries, firstGroup, lastSeries, lastGroup};
  for (size_t i = 0; i < std::size(to); ++i) *to[i] = graph->dataRange[i];
  return kChartDone;
}
// Only stores the range; it is cut to the data when a ShownData is made. Setting four zeros takes
// the range away, so the whole data is shown again.
ChartStatus SetDataRange(ChartGraph* graph, int32_t firstSeries, int32_t firstGroup, int32_t lastSeries,
                         int32_t lastGroup) {
  if (!graph) return kChartFailed;
  graph->dataRange = {int16_t(firstSeries), int16_t(firstGroup), int16_t(lastSeries), int16_t(lastGroup)};
  return kChartDone;
}
// Counts what the chart shows, after the range and the swap: 3 series of 5 groups answer 5 and 3
// when they are swapped. Both are 0 if it fails before they are counted.
ChartStatus GetSGCount(ChartGraph* graph, int16_t* series, int16_t* groups, int32_t) {
  *series = *groups = 0;
  if (!graph) return kChartFailed;
  return attempt([&] {
    const ShownData data(*graph);
    *series = int16_t(data.series());
    *groups = int16_t(data.groups());
  });
}

}  // namespace vr
