// Pies and doughnuts: their slices, their labels, and pages to look at.
#include <algorithm>
#include <map>

#include "charts.h"
#include "plugins/chart/qztsdk80/layout.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::chartEngine;
namespace attribute = vr::chartAttribute;

namespace {

// One pie: a series for each slice.
ChartGraph pieOf(const char* type, const Row& slices, std::vector<std::string> names = {}) {
  // Each value becomes a row of its own with a single group, so {3, 7} turns into {{3}, {7}}. The
  // names therefore belong to the series, and a slice is found again by its series number.
  std::vector<Row> rows;
  for (const auto& slice : slices) rows.push_back({slice});
  ChartGraph graph = graphOf(typeNamed(type).code, rows, {}, std::move(names));
  useType(graph, typeNamed(type));
  return graph;
}

// Chooses what the labels say and where they stand. The kinds are flags and can be joined, as in
// kLabelName | kLabelPercent. Name and value have separate places, so both are set to keep the
// label together.
void label(ChartGraph& graph, int kinds, bool areBeside) {
  graph.set(attribute::SliceLabel, {.value = int16_t(kinds)}, {ChartObject::SliceLabel});
  graph.set(attribute::SliceNamePlace, areBeside ? kLabelsOutside : 0);
  graph.set(attribute::SliceValuePlace, areBeside ? kLabelsOutside : 0);
}

// Sixteen slices that add up to 119.3. The last, .2, takes about 0.6 degrees of the circle, so the
// labels of the small slices would meet if each stood right beside its slice.
const Row kMany = {31, 24, 18, 12, 9, 7, 5, 4, 3, 2, 1.5, 1, .8, .5, .3, .2};

}  // namespace

TEST_CASE("pies to look at") {
  ChartPages pages(2, 4);
  // Adding a chart gives back a text, which must be empty; each chart shown is so also a check.
  auto show = [&](const ChartGraph& graph) {
    CHECK(pages.add(graph) == "");
  };
  for (const char* type : {"pie", "tilted pie", "doughnut"})
    for (int16_t pulled : {0, 1, 2, 3, 4}) {
      ChartGraph graph = pieOf(type, {9, 4, 2, 7, 5});
      graph.set(attribute::SliceOffset, {pulled, 50}, {ChartObject::Slice, pulled});
      label(graph, kLabelPercent, pulled % 2);
      graph.set(attribute::PieLegend, int16_t(kPieNames + pulled % 4));
      show(graph);
    }
  for (const char* type : {"pie", "tilted pie", "doughnut"}) {
    ChartGraph graph = pieOf(type, kMany);
    label(graph, kLabelName | kLabelPercent, true);
    graph.set(attribute::ShowLegend, 0);
    show(graph);
    // A single slice is the full circle, where its two edges fall together.
    show(pieOf(type, {7}));
    graph = pieOf(type, {7, 5, 3, 8});
    // Pulls out each of the four slices, so that none is left in the middle; the same graph is
    // then shown once more, tilted and thick.
    for (int16_t s : {0, 1, 2, 3}) graph.set(attribute::SliceOffset, {s, 50}, {ChartObject::Slice, s});
    show(graph);
    graph.set(attribute::PieTilt, 65);
    graph.set(attribute::PieThickness, 60);
    show(graph);
  }
  for (const char* type : {"pies", "proportional pies"})
    for (int groups : {2, 5, 12, 60}) {
      std::vector<Row> rows(3);
      // Fills three series by group. Group 1 gets 7, 1 and 6, while groups 0, 4, 8 and so on are
      // multiplied by 0, which leaves pies without any size among the others.
      for (int g = 0; g < groups; ++g)
        for (int s = 0; s < 3; ++s) rows[size_t(s)].push_back((g * 7 + s * 5) % 11 * (g % 4));
      ChartGraph graph = graphOf(typeNamed(type).code, rows);
      useType(graph, typeNamed(type));
      label(graph, kLabelPercent, true);
      show(graph);
    }
  pages.writeTo("pies");
}

namespace {

// The size of each slice's upper side, as a part of all of them.
std::map<int, double> partsOf(const Layout& layout) {
  // Measures by sampling: it asks which shape lies at each point of a grid and counts the hits by
  // series. A slice that is never hit gets no entry, which the caller relies on for values that
  // have no slice.
  std::map<int, double> parts;
  double whole = 0;
  // A step of 3 puts 100 by 100 points on a chart of 300 by 300, enough for the tolerance of the
  // test.
  constexpr double kStep = 3;
  for (double x = 0; x < layout.width; x += kStep)
    for (double y = 0; y < layout.height; y += kStep)
      if (const Shape* shape = layout.find({x, y}); shape && shape->element.object == ChartObject::Slice) {
        ++parts[shape->element.series];
        ++whole;
      }
  // Without any hit the map is empty, so nothing is divided by a whole of 0.
  for (auto& [series, part] : parts) part /= whole;
  return parts;
}

}  // namespace

// Compares the sampled areas with the shares of the values, for full pies and for rings.
TEST_CASE("slices are as large as their values") {
  struct Case {
    Row values;
    std::map<int, double> parts;
  };
  // In the second case 5 and 15 of 20 give .25 and .75, and the missing value and the 0 have no
  // slice. In the last case nothing has a size, so no slice at all may be found.
  const Case cases[] = {
      {{1, 1, 2}, {{0, .25}, {1, .25}, {2, .5}}},
      {{5, {}, 0, 15}, {{0, .25}, {3, .75}}},
      {{-30, 10}, {{0, .75}, {1, .25}}},  // A negative value has a size too.
      {{4}, {{0, 1}}},
      {{0, {}}, {}},
  };
  for (const Case& c : cases)
    for (const char* type : {"pie", "doughnut"}) {
      ChartGraph graph = pieOf(type, c.values);
      // Without a tilt the area on the page can be compared directly with the share of the value.
      graph.set(attribute::PieTilt, 0);
      const auto parts = partsOf(*layOut(graph, 300, 300));
      // Finds slices that should not be there, which the loop below would miss as it visits only
      // the expected ones. That loop's epsilon is relative to 1 plus the larger value, so .25 may
      // be off by nearly .04.
      CHECK(parts.size() == c.parts.size());
      for (const auto& [series, part] : c.parts)
        CHECK(parts.at(series) == doctest::Approx(part).epsilon(.03));
    }
}

TEST_CASE("each slice has its label, and none of the lines crosses the pie") {
  for (const char* type : {"pie", "tilted pie", "doughnut"}) {
    ChartGraph graph = pieOf(type, kMany);
    label(graph, kLabelName, true);
    const auto layout = layOut(graph, 420, 280);
    size_t labels = 0;
    for (const Shape& shape : layout->shapes) {
      // The comparison counts as 0 or 1. The sum must reach sixteen, so the slice of .2 needs its
      // label too.
      labels += shape.element.object == ChartObject::SliceLabel;
      if (shape.element.object != ChartObject::LeaderLine) continue;
      // A leader line starts at the edge of its slice and goes on to a second point. The middle of
      // that first part must lie on no slice; finding no shape there is fine.
      const PointF edge = shape.path.points[0], tick = shape.path.points[1];
      const Shape* under = layout->find((edge + tick) * .5, 0);
      CHECK((!under || under->element.object != ChartObject::Slice));
    }
    CHECK(labels == kMany.size());
  }
}

// Gives the same two slices less and less width, and reads the legend's texts in the order of the
// shapes, with a bar after each.
TEST_CASE("a small pie's legend keeps the names, and drops the numbers first") {
  struct Case {
    double width;
    const char* legend;
  };
  // At 300 there is room for names and percentages; at 200 the numbers go and both names stay
  // whole; from 130 down the long name is cut, while "USA" still fits.
  for (auto [width, legend] : {Case{300, "USA  30.0%|United Kingdom  70.0%|"},
                               {200, "USA|United Kingdom|"},
                               {130, "USA|United…|"},
                               {110, "USA|United…|"}})
    for (const char* type : {"pie", "doughnut"}) {
      ChartGraph graph = pieOf(type, {3, 7}, {"USA", "United Kingdom"});
      // Percentages are asked for at each width, so their absence is the layout's own choice.
      graph.set(attribute::PieLegend, kPieNamesAndPercents);
      std::string shown;
      const auto layout = layOut(graph, width, 100);
      for (const Shape& shape : layout->shapes)
        if (shape.element.object == ChartObject::LegendText) shown += shape.text->text + "|";
      CHECK(shown == legend);
    }
}

TEST_CASE("the amounts in a pie's legend have the same decimals") {
  struct Case {
    Row amounts;
    const char* legend;
  };
  // The decimals are chosen for both amounts together: 64199.9 is written with .90 because
  // 25689.11 needs two. Whole numbers get none, and amounts as small as .0125 get four.
  for (const auto& [amounts, legend] : {Case{{25689.11, 64199.9}, "A  25,689.11|B  64,199.90|"},
                                        {{771.5580925, 802.7846875}, "A  771.56|B  802.78|"},
                                        {{306, 85}, "A  306|B  85|"},
                                        {{.0125, .00333333}, "A  0.0125|B  0.0033|"}}) {
    ChartGraph graph = pieOf("pie", amounts, {"A", "B"});
    graph.set(attribute::PieLegend, kPieNamesAndAmounts);
    std::string shown;
    const auto layout = layOut(graph, 400, 200);
    for (const Shape& shape : layout->shapes)
      if (shape.element.object == ChartObject::LegendText) shown += shape.text->text + "|";
    CHECK(shown == legend);
  }
}

TEST_CASE("pies in proportion are as large as their sums, and stand in rows") {
  // Two series in four groups make four pies, with the sums 20, 80, 50 and 40.
  ChartGraph graph = graphOf(typeNamed("proportional pies").code, {{10, 40, 20, 30}, {10, 40, 30, 10}});
  graph.set(attribute::PiesInRow, 2);
  const auto layout = layOut(graph, 400, 300);
  // One box for each pie, by its group, around all of its slices.
  std::map<int, RectF> boxes;
  for (const Shape& shape : layout->shapes) {
    if (shape.element.object != ChartObject::Slice) continue;
    const RectF box = shape.path.bounds();
    // insert keeps a box that is already there, and known points to it either way. The next line
    // widens it by the new slice; for the first slice it joins the box with itself, which changes
    // nothing.
    const auto [known, isNew] = boxes.insert({shape.element.group, box});
    known->second = around(known->second, box);
  }
  // Stops the test if a pie is missing, since boxes[] would otherwise add an empty box and compare
  // with that.
  REQUIRE(boxes.size() == 4);
  CHECK(boxes[1].height() == doctest::Approx(2 * boxes[0].height()));  // four times the area
  // With two pies in a row, pies 0 and 1 stand side by side, and 2 and 3 follow below them.
  CHECK(boxes[1].left > boxes[0].right);
  CHECK(boxes[2].top > boxes[1].bottom);
  CHECK(boxes[3].left > boxes[2].right);
}
