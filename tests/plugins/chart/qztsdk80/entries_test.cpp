// The engine as its callers see it: by its entries.
#include <cmath>
#include <numbers>

#include "charts.h"
#include "platform/draw/bitmap.h"
#include "plugins/chart/qztsdk80/data.h"
#include "plugins/chart/qztsdk80/exports.h"
#include "support/test_pch.h"

using namespace vr;
namespace attribute = vr::chartAttribute;

namespace {

// Owns the three things an entry needs: a graph, a drawing and a selection. The destructor frees
// them in the reverse order of their making, also when a failed REQUIRE leaves the test early.
struct Chart {
  ChartGraph* graph = AllocGraphPtr();
  ChartDrawing* drawing = AllocDrawEnvPtr(0, 0);
  ChartSelection* selection = Select_AllocList();
  ~Chart() {
    Select_FreeList(selection);
    FreeDrawEnvPtr(drawing);
    FreeGraphPtr(graph);
  }
  // Needs at least one row, and no row may be shorter than the first, whose length is the number
  // of groups. The info is read before it is written, so its other fields keep their values.
  void fill(const std::vector<std::vector<double>>& rows) {
    ChartDataInfo info;
    GetGraphDataInfo(graph, &info);
    info.series = int16_t(rows.size());
    info.groups = int16_t(rows[0].size());
    SetGraphDataInfo(graph, &info);
    for (int s = 0; s < info.series; ++s) {
      SetGraphSeriesLabel(graph, s, ("S" + std::to_string(s)).c_str());
      for (int g = 0; g < info.groups; ++g) {
        SetGraphGroupsLabel(graph, g, ("G" + std::to_string(g)).c_str());
        _SetGraphRowColData(graph, s, g, &rows[size_t(s)][size_t(g)]);
      }
    }
  }
  // The destination must be set first, as the layout and the later search by place refer to it.
  // The dry run gives the graph its layout without painting, so no port is needed.
  ChartStatus layOut(Rect to) {
    DESetDestRect(drawing, &to);
    return DryRunTheGraph(drawing, graph, 1, 1, 1);
  }
  // The element at a place of the destination.
  ChartElement at(Point point) const {
    // Changes the local copy of the point from a pixel of the destination to the engine's own
    // coordinates, which FindDetNode expects.
    dvPoint(drawing, &point);
    const ChartElement* found = nullptr;
    return FindDetNode(graph, &point, &found) ? *LockDetNodeRef(found) : ChartElement{};
  }
};

// The middle of the element's shape, in a destination at (100, 50).
Point middleOf(const ChartGraph& graph, const ChartElement& element) {
  // The graph must have been laid out and must contain the element, as the result of find() is
  // used unchecked.
  const RectF box = graph.layout->find(element)->path.bounds();
  // The layout is in points and the destination in pixels at 96 to the inch: a middle at (150, 75)
  // points lies at pixel (100 + 200, 50 + 100) = (300, 150).
  return {int32_t(100 + (box.left + box.right) / 2 * 96 / 72),
          int32_t(50 + (box.top + box.bottom) / 2 * 96 / 72)};
}

constexpr Rect kPlace{100, 50, 500, 350};

}  // namespace

TEST_CASE("each bar is found where it stands, whatever the chart does with its data") {
  Chart chart;
  chart.fill({{4, 7, 2}, {3, 5, 6}});
  struct Case {
    int16_t vertical, swapped, reversed;
    int16_t series, groups;
  };
  // The graph is kept from case to case, so each sets all three attributes. Swapping turns the 2
  // series of 3 groups into 3 series of 2, while the direction and reversing leave the counts
  // alone.
  for (auto [vertical, swapped, reversed, series, groups] :
       {Case{1, 0, 0, 2, 3}, {0, 0, 1, 2, 3}, {1, 1, 0, 3, 2}, {0, 1, 1, 3, 2}}) {
    SetGraphAttrSI(chart.graph, kWholeChart, attribute::IsVertical.number, &vertical);
    SetGraphAttrSI(chart.graph, kWholeChart, attribute::SwapSeriesAndGroups.number, &swapped);
    SetGraphAttrSI(chart.graph, kWholeChart, attribute::ReverseGroups.number, &reversed);
    REQUIRE(chart.layOut(kPlace) == kChartDone);
    int16_t counts[2];
    GetSGCount(chart.graph, &counts[0], &counts[1], 0);
    CHECK(counts[0] == series);
    CHECK(counts[1] == groups);
    for (int16_t s = 0; s < series; ++s)
      for (int16_t g = 0; g < groups; ++g) {
        // A round trip: from the element to its shape and a pixel, then from that pixel back to
        // the element.
        const ChartElement bar{ChartObject::Riser, s, g};
        CHECK(chart.at(middleOf(*chart.graph, bar)) == bar);
      }
  }
  // The destination starts at (100, 50), so there is nothing at the origin.
  CHECK(chart.at({0, 0}) == ChartElement{});
}

TEST_CASE("a data range shows a part of the data") {
  Chart chart;
  chart.fill({{4, 7, 2}, {3, 5, 6}, {1, 2, 3}});
  // Both ends are included: series 1 to 2 and groups 0 to 1. Shown data count from 0 again, so
  // value(0, 1) is the 5 of the second row, and label 1 is "S2".
  SetDataRange(chart.graph, 1 + kRangeSeriesBase, 0 + kRangeGroupBase, 2 + kRangeSeriesBase,
               1 + kRangeGroupBase);
  const chartEngine::ShownData data(*chart.graph);
  CHECK(data.series() == 2);
  CHECK(data.groups() == 2);
  CHECK(data.value(0, 1) == 5);
  CHECK(data.seriesLabel(1) == "S2");
}

TEST_CASE("a graph draws itself within its rectangle") {
  auto bitmap = std::make_shared<Bitmap>(600, 400);
  CDC dc = CDC::onBitmap(bitmap);
  const Color blue = rgb(10, 20, 230);
  Chart chart;
  chart.fill({{4, 7}});
  chart.graph->set(attribute::Colour, rgb(255, 255, 255), {ChartObject::Page});
  chart.graph->set(attribute::Colour, blue, {ChartObject::Riser, 0});
  // A colour that neither the page nor the bar has, so each pixel the graph touches can be told
  // from the rest.
  dc.FillSolidRect({0, 0, 600, 400}, rgb(1, 1, 1));
  const ChartPort port{dc.handle(), {}};
  DESetPortInfo(chart.drawing, &port, ChartPortMode::Device);
  DESetDestRect(chart.drawing, &kPlace);
  CHECK(DrawTheGraph(chart.drawing, chart.graph, 1, 1, 1) == kChartDone);
  CHECK(dc.GetPixel(middleOf(*chart.graph, {ChartObject::Riser, 0, 1})) == blue);
  // Just inside the corner, where only the page is painted.
  CHECK(dc.GetPixel({102, 52}) == rgb(255, 255, 255));
  // Two pixels beyond the left, right, top and bottom edges of kPlace.
  for (Point outside : {Point{98, 60}, {502, 60}, {300, 48}, {300, 352}})
    CHECK(dc.GetPixel(outside) == rgb(1, 1, 1));
}

TEST_CASE("a graph has its true size and fonts at any zoom") {
  Chart chart;
  chart.fill({{4, 7}});
  SetGraphTitle(chart.graph, "Title");
  const int32_t size = 4 * 200;  // 20 points
  SetGraphAttr(chart.graph, kChartElements, ChartObject::Title, kAllChartSeries, kNoChartElement,
               attribute::FontSize.number, &size);
  for (int zoom : {1, 2, 5}) {
    // The size of the port, not the destination, decides the layout: at zoom 5 the destination is
    // 2000 pixels wide, yet the layout stays at 6007 / 20 = 300.35 points and the font at 20.
    const ChartPort port{0, {6007, 4493}};  // 400.5 by 299.5 pixels of a screen
    DESetPortInfo(chart.drawing, &port, ChartPortMode::Device);
    REQUIRE(chart.layOut({0, 0, 400 * zoom, 300 * zoom}) == kChartDone);
    CHECK(chart.graph->layout->width == 6007 / 20.);
    CHECK(chart.graph->layout->find(ChartElement{ChartObject::Title})->text->font.size == 20);
  }
}

TEST_CASE("Readers of a PDF take slanted names as lying, also where the chart is a hair higher") {
  Chart chart;
  chart.fill({{4, 7, 5, 6}});
  for (int group = 0; group < 4; ++group) SetGraphGroupsLabel(chart.graph, group, "10/11/2024 and later");
  REQUIRE(chart.layOut({0, 0, 200, 200}) == kChartDone);
  const double angle =
      chart.graph->layout->find(ChartElement{ChartObject::GroupLabels, kNoChartElement, 1})->text->angle;
  // Makes sure that the long names are slanted at all; level ones would pass the next check for
  // nothing.
  CHECK(angle > 30);
  // The tangent must stay below 1 even after the height grows by a thousandth, so the angle must
  // be under about 44.97 degrees and not just under 45.
  CHECK(std::tan(angle * std::numbers::pi / 180) < 1 / 1.001);
}

TEST_CASE("handles of selected elements answer to the mouse") {
  Chart chart;
  chart.fill({{4, 7}});
  chart.layOut(kPlace);
  const ChartElement bar{ChartObject::Riser, 0, 1};
  const ChartElement* found = nullptr;
  REQUIRE(GetDetNode(chart.graph, bar.object, bar.series, bar.group, kNoChartElement, &found));
  Select_AddItem(chart.selection, chart.graph, found);
  // The original is cleared after copying, so the hits below show that the copy has items of its
  // own.
  ChartSelection* copy = Select_DuplicateList(chart.selection);
  Select_ClearList(chart.selection);
  const RectF box = chart.graph->layout->find(bar)->path.bounds();
  // The top left corner of the bar, in pixels of the destination, where a handle is expected.
  const Point corner{int32_t(100 + box.left * 96 / 72), int32_t(50 + box.top * 96 / 72)};
  ChartElement hit;
  CHECK_FALSE(Select_HandleHitTest(chart.drawing, chart.selection, &corner, &hit, 0));
  CHECK(Select_HandleHitTest(chart.drawing, copy, &corner, &hit, 0));
  CHECK(hit == bar);
  CHECK(Select_GetFirstItem(copy, &hit));
  CHECK_FALSE(Select_GetNextItem(copy, &hit));
  Select_FreeList(copy);
  // A chart of bars has no slices, so the lookup must fail.
  CHECK_FALSE(GetDetNode(chart.graph, ChartObject::Slice, 0, 0, kNoChartElement, &found));
}

TEST_CASE("a RAM file carries a graph to another one") {
  Chart chart, other;
  SetGraphTitle(chart.graph, "Sales");
  ChartRamFile* file = AllocRamFile(0);
  ChartFilePath path;
  // An existing file on the disk must be refused; the name of a RAM file is accepted next.
  CHECK(IOopen(&path, "/etc/passwd", 0, 1) == kChartFailed);
  REQUIRE(IOopen(&path, GetRamFileName(file), 0, 1) == kChartDone);
  CHECK(Save_TIFFGraphPath(chart.graph, &path, kGraphFileFlags, 1, 0) == 0);
  const int32_t size = IOseek(&path, 0, kFromEnd);
  CHECK(std::string(GetRamFileBuffer(file), size_t(size)).find("Sales") != std::string::npos);
  // Saving and seeking left the position at the end, so it must go back before a graph can be
  // read.
  IOseek(&path, 0, kFromStart);
  CHECK(Load_TIFFGraphPath(other.graph, &path, kGraphFileFlags) == 0);
  const char* title = nullptr;
  GetGraphTitle(other.graph, &title);
  CHECK(title == std::string("Sales"));
  // No seek stands between the two loads, so the first must leave the position where the graph can
  // be read once more.
  CHECK(Load_TIFFGraphPath(other.graph, &path, kGraphFileFlags) == 0);
  IOseek(&path, size, kFromStart);
  CHECK(Load_TIFFGraphPath(other.graph, &path, kGraphFileFlags) != 0);  // nothing is left
  IOclose(&path);
  FreeRamFile(file);
}

// The first fill has one series of 30000 groups, the second 100 series of 2. Room kept for 30000
// groups in each series would come to 3 million values. The check reads the very last value of the
// second fill.
TEST_CASE("a chart takes all of its data after one that had many more groups") {
  Chart chart;
  chart.fill({std::vector<double>(30000, 1)});
  chart.fill(std::vector<std::vector<double>>(100, {2, 3}));
  CHECK(chartEngine::ShownData(*chart.graph).value(99, 1) == 3);
}
