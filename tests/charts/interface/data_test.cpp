// The values of a chart, and where they are found again in its picture.
#include <set>

#include "charts/data/group_value_grid.h"
#include "charts/interface/chart_report.h"
#include "charts/interface/graph_look.h"
#include "framework/draw/draw_context.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

using Rows = ChartReport::Rows;

// The values start at 1 and grow with group and series, so no cell is empty or zero.
Rows table(size_t groups, size_t series) {
  Rows rows(groups, std::vector<std::optional<double>>(series));
  for (size_t g = 0; g < groups; ++g)
    for (size_t s = 0; s < series; ++s) rows[g][s] = double(1 + g + s);
  return rows;
}

std::string sizeIn(ChartGraph* graph) {
  ChartDataInfo info{};
  chartBridge::GetGraphDataInfo(graph, &info);
  return std::to_string(info.groups) + " x " + std::to_string(info.series);
}

// Points of a chart that lie a tenth of an inch apart.
template <class F>
void eachPoint(F&& visit) {
  // 1440 units make an inch. The square of 5760 gives 40 steps each way, or 1600 points.
  constexpr int32_t kStep = 144;
  for (int32_t y = 0; y < ChartReport::kPlace.bottom; y += kStep)
    for (int32_t x = 0; x < ChartReport::kPlace.right; x += kStep) visit(Point{x, y});
}

// The context is built on the device context, so dc has to be declared first.
struct Measuring {
  CDC dc = CDC::forMeasuring();
  QMDrawContext context{dc};
};

// What the tool tips say, from the left to the right.
std::vector<std::string> toolTips(ChartReport& report) {
  // Points are visited row by row, and try_emplace keeps the first text for each x, the topmost
  // one there. The map then sorts by x, and a text found at several x is listed once. Where no
  // value is hit, the tip has to say "Chart".
  Measuring measuring;
  std::map<int32_t, std::string> found;
  eachPoint([&](Point point) {
    std::string text;
    if (report.engine.GetTooltipText(measuring.context, point, report.kPlace, text))
      found.try_emplace(point.x, text);
    else
      CHECK(text == "Chart");
  });
  std::vector<std::string> texts;
  for (const auto& [x, text] : found)
    if (!std::ranges::count(texts, text)) texts.push_back(text);
  return texts;
}

}  // namespace

TEST_CASE("a graph gets as much as its type can show") {
  // The table's size goes in and the graph's size comes out. Bars take 120 x 60 whole; risers with
  // 60 groups stop at 100 series, but with 5 groups they take 700. Lines stop at 32767 groups, the
  // largest signed 16-bit number.
  struct {
    ChartSubtype subtype;
    bool subdivided;
    size_t groups, series;
    const char* shown;
  } const kCases[] = {
      {ChartSubtype::Bars, true, 120, 60, "120 x 60"},
      {ChartSubtype::Risers, true, 80, 80, "80 x 80"},
      {ChartSubtype::Risers, true, 60, 120, "60 x 100"},
      {ChartSubtype::Risers, true, 5, 800, "5 x 700"},
      {ChartSubtype::Pie, true, 4, 3, "1 x 3"},  // One pie has one group of slices.
      {ChartSubtype::Pie, false, 4, 1, "4 x 1"},
      {ChartSubtype::Pies, true, 4, 3, "4 x 3"},
      {ChartSubtype::Lines, false, 40'000, 1, "32767 x 1"},
  };
  for (const auto& row : kCases) {
    ChartReport report(typesOf(row.subtype), row.subdivided);
    // A new graph has this size before it gets data, so the next check shows that SetData changed
    // it.
    CHECK(sizeIn(report.style.GetGraph()) == "20 x 20");
    must(report.engine.SetData(report.drawingOf(table(row.groups, row.series)).get()));
    CHECK(sizeIn(report.style.GetGraph()) == row.shown);
  }
  ChartReport report;
  const auto empty = makeRef<DSChartInstance>(*report.chart);
  // A drawing without a value grid is refused, while no drawing at all is accepted.
  CHECK(report.engine.SetData(empty.get()) == error::notSupported);
  CHECK(report.engine.SetData(nullptr) == 0);
}

TEST_CASE("while there are no data, a graph is laid out as they will be") {
  struct {
    ChartSubtype subtype;
    bool subdivided;
    const char* shown;
  } const kCases[] = {
      {ChartSubtype::Lines, false, "3 x 1"},  // a line, not three points above each other
      {ChartSubtype::Pie, false, "3 x 1"},
      {ChartSubtype::Pie, true, "1 x 3"},
      {ChartSubtype::Bars, true, "4 x 3"},
  };
  for (const auto& row : kCases) {
    ChartReport report(typesOf(row.subtype), row.subdivided);
    // No values are given here: the engine derives the layout from the chart's type and its
    // conditions. A subdivided pie gets one group of three series, the other pie three groups of
    // one.
    must(report.engine.SetDataFromChartObject(*report.chart));
    CHECK(sizeIn(report.style.GetGraph()) == row.shown);
  }
}

TEST_CASE("the largest or the smallest slice of a pie is pulled out") {
  ChartReport report(typesOf(ChartSubtype::Pie));
  const GraphLook graph(report.style.GetGraph());
  // Gives the numbers of the slices whose offset is not zero. One graph serves all calls, so each
  // also shows whether the slice of the call before was pushed back.
  auto pulledOut = [&](VRSliceDetachment which, const Rows& rows) {
    report.style.settings.detachedSlice = which;
    must(report.engine.SetData(report.drawingOf(rows).get()));
    std::string slices;
    for (int16_t slice = 0; slice < 4; ++slice)
      if (graph.getIndexed(chartAttribute::SliceOffset, slice, {ChartObject::Slice}))
        slices += std::to_string(slice);
    return slices;
  };
  // Of the two nines the first is pulled out, slice 2. The smallest is slice 0 with 5, since the
  // -3 does not count.
  const Rows rows{{5}, {-3}, {9}, {9}};
  CHECK(pulledOut(vrLargestSlice, rows) == "2");
  CHECK(pulledOut(vrSmallestSlice, rows) == "0");
  CHECK(pulledOut(vrLargestSlice, {{9}, {5}, {5}, {}}) == "0");
  // Negative, missing and zero values give no slice to pull out, so the one from the call before
  // goes back too.
  CHECK(pulledOut(vrLargestSlice, {{-1}, {}, {0}, {-2}}) == "");
  CHECK(pulledOut(vrLargestSlice, rows) == "2");
  CHECK(pulledOut(vrNoSlice, rows) == "");
  // The engine takes back only a slice that it pulled out itself. None is out at this point, so
  // the offset set here on slice 1 outlasts the next SetData.
  graph.set(chartAttribute::SliceOffset, {1, 20}, {ChartObject::Slice});  // by hand, in a dialog
  CHECK(pulledOut(vrNoSlice, rows) == "1");
}

TEST_CASE("the subtitle names the group of the chart") {
  TestReport names;
  // A text value gives "For" and the value, and an empty one gives an empty subtitle. "Others"
  // comes from a group limited to its top 3. For a group on a number the style's own text stays.
  struct {
    const char* field;
    std::string value, subtitle;
    uint16_t topN;
  } const kCases[] = {
      {"Customers.Country", "USA", "For USA", 0},
      {"Customers.Country", "", "", 0},
      {"Customers.Country", "Others", "For Others", 3},
      {"Orders.Amount", "12.00", "Own", 0},
  };
  for (const auto& row : kCases) {
    ChartReport report;
    RDGroupAreaPair& group = report.addGroup(report.field(row.field));
    if (row.topN) group.GetGroupOptions().SetTopOrBottomN(row.topN, false);
    // The chart is moved into the new group, whose value the drawing carries in groupValues.
    report.chart->GetValueGridDefinition()->SetPlacement(&group);
    report.style.settings.title(ChartText::Subtitle) = {"Own", true};
    const auto drawing = report.drawingOf({{1}, {2}});
    drawing->groupValues = {row.value};
    // The data are set anew each time, because that is when the subtitle reaches the graph.
    auto subtitle = [&] {
      must(report.engine.SetData(drawing.get()));
      const char* text = nullptr;
      chartBridge::GetGraphSubTitle(report.style.GetGraph(), &text);
      return std::string(text);
    };
    CHECK(subtitle() == row.subtitle);
    // Once the title is no longer the default, its own text wins over the group's value in all
    // four cases.
    report.style.settings.title(ChartText::Subtitle).isDefault = false;
    CHECK(subtitle() == "Own");
  }
}

TEST_CASE("tool tips tell the values") {
  ChartReport report(typesOf(ChartSubtype::Bars), true);
  using Texts = std::vector<std::string>;
  // Group 2 has no second value, so five tips are possible instead of six.
  must(report.engine.SetData(report.drawingOf({{1.5, 2}, {1.25, std::nullopt}, {100, 3}}).get()));
  const Texts all{"Group 1: Series 1 : 1.5", "Group 1: Series 2 : 2", "Group 2: Series 1 : 1.25",
                  "Group 3: Series 1 : 100", "Group 3: Series 2 : 3"};
  const Texts found = toolTips(report);
  REQUIRE_FALSE(found.empty());
  // Not all five can be expected: beside 100, a bar of 1.25 is about a twentieth of an inch high,
  // and the points lie a tenth apart. The tall bar and the last one are sure to be hit.
  CHECK(found.back() == all.back());
  CHECK(std::ranges::count(found, all[3]) == 1);

  const GraphLook graph(report.style.GetGraph());
  // Values from 10 to 60 make each bar tall enough to be hit, so all six tips are there and can be
  // compared by position.
  const auto even = report.drawingOf({{10, 20}, {30, 40}, {50, 60}});
  must(report.engine.SetData(even.get()));
  const Texts usual = toolTips(report);
  REQUIRE(usual.size() == 6);
  CHECK(usual[1] == "Group 1: Series 2 : 20");
  // Swapped, the bars of one series stand together, so the second bar is Group 2 of Series 1 with
  // 30. The tip still names group and series as in the data.
  graph.set(chartAttribute::SwapSeriesAndGroups, 1);
  CHECK(toolTips(report)[1] == "Group 2: Series 1 : 30");
  graph.set(chartAttribute::SwapSeriesAndGroups, 0);
  graph.set(chartAttribute::ReverseGroups, 1);
  CHECK(toolTips(report)[0] == "Group 3: Series 1 : 50");
  // The attributes stay on the graph, so each is put back before the next check.
  graph.set(chartAttribute::ReverseGroups, 0);

  // The range is first series, first group, last series, last group, counted from zero: series 1
  // with groups 1 to 2. The tips show 40 and 60 under their numbers in the full data, Series 2 of
  // Groups 2 and 3.
  even->dataRange = {kRangeSeriesBase + 1, kRangeGroupBase + 1, kRangeSeriesBase + 1, kRangeGroupBase + 2};
  must(report.engine.SetData(even.get()));
  CHECK(toolTips(report) == Texts{"Group 2: Series 2 : 40", "Group 3: Series 2 : 60"});
  even->dataRange = {};  // The next drawing with the same graph shows all.
  must(report.engine.SetData(even.get()));
  CHECK(toolTips(report) == usual);
}

TEST_CASE("a point leads to the group that it shows, and to the series if there are two conditions") {
  const Rows one{{10}, {30}}, two{{10, 20}, {30, 40}};
  struct {
    std::optional<size_t> groupConditions;  // none: the chart shows details
    Rows rows;
    std::string cells;
  } const kCases[] = {
      {1, one, "0 1 "},
      {1, two, ""},  // Nothing tells the groups of a single value.
      {2, two, "0/0 0/1 1/0 1/1 "},
      {{}, one, ""},
  };
  for (const auto& row : kCases) {
    ChartReport report;
    report.addGroup(report.field("Customers.Country"));
    report.addGroup(report.field("Customers.Name"));
    // Without a number of conditions the chart keeps the grid of details that ChartReport gave it,
    // and no point may lead to a group.
    if (row.groupConditions) {
      auto grid = std::make_unique<RDGroupValueGridDefinition>(report.definition());
      grid->SetPlacement(report.definition().GetReportAreaPair());
      for (uint16_t n = 0; n < *row.groupConditions; ++n)
        grid->AddConditionOptions(report.definition().GetGroupAreaPair(n)->GetGroupOptions());
      // The summary belongs to the innermost condition: level 1 for one condition, level 2 for
      // two.
      grid->AddSummaryField(report.summary(report.field("Orders.Amount"), uint16_t(*row.groupConditions)));
      report.chart->GetDefinition()->SetValueGridDefinition(std::move(grid));
    }
    must(report.engine.SetData(report.drawingOf(row.rows).get()));
    Measuring measuring;
    std::set<std::string> cells;
    eachPoint([&](Point point) {
      const auto cell = report.engine.HitTestTooltip(measuring.context, point, report.kPlace);
      // Cells are counted from zero, and the series is present only when there are two conditions.
      // The set drops repeats from neighbouring points and puts the cells in order.
      if (cell)
        cells.insert(std::to_string(cell->group) + (cell->series ? "/" + std::to_string(*cell->series) : ""));
    });
    std::string found;
    for (const std::string& cell : cells) found += cell + " ";
    CHECK(found == row.cells);
  }
}

TEST_CASE("a selected element keeps its handles") {
  ChartReport report;
  must(report.engine.SetData(report.drawingOf({{1}, {2}}).get()));
  static_cast<void>(report.picture());
  // Two groups of one series: series 0 with group 1 is the second bar, while 7 and 7 lie outside
  // the data.
  ChartElement bar{ChartObject::Riser, 0, 1}, none{ChartObject::Riser, 7, 7};
  report.engine.SelectElement(bar);
  CHECK(bar.object == ChartObject::Riser);
  report.engine.SelectElement(none);
  // SelectElement changes the element it is given: one that is not in the graph comes back empty,
  // so the caller can tell that nothing was selected.
  CHECK(none == ChartElement{});
  report.engine.ClearSelection();
}
