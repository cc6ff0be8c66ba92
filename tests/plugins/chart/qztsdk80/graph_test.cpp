/*
 * Checks how a graph stores its attributes and how its look is written as text and read again.
 * Attributes belong to an element, a series, a kind of object or the whole chart, and a lookup
 * goes from the nearest owner to the farthest. Reading replaces the look but not the data, and a
 * text that is refused must leave the graph as it was. The templates among the resources go
 * through the same reader.
 */
#include "charts.h"
#include "platform/res/resource.h"
#include "plugins/chart/qztsdk80/exports.h"
#include "plugins/chart/qztsdk80/graph_file.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::chartEngine;
namespace attribute = vr::chartAttribute;

TEST_CASE("an element has the attribute of the nearest that has one") {
  ChartGraph graph;
  const ChartElement bar{ChartObject::Riser, 2, 5};
  // From the farthest owner to the nearest. They get 41 to 45 in turn, and each new value must
  // hide the one before when the bar is asked.
  auto steps = {ChartElement{}, {ChartObject::None, 2}, {ChartObject::Riser}, {ChartObject::Riser, 2}, bar};
  int16_t value = 40;
  for (const ChartElement& owner : steps) {
    graph.set(attribute::BarGap, ++value, owner);
    CHECK(graph.get(attribute::BarGap, bar) == value);
  }
  // Riser series 3 has no value of its own and 42 belongs to series 2, so it gets the 43 of all
  // risers. The title finds only the 41 of the whole chart.
  CHECK(graph.get(attribute::BarGap, {ChartObject::Riser, 3}) == 43);
  CHECK(graph.get(attribute::BarGap, {ChartObject::Title}) == 41);
}

TEST_CASE("the index of a value says whose it is") {
  ChartGraph graph;
  graph.set(attribute::SliceOffset, {kAllChartSeries, 0}, {ChartObject::Slice, kAllChartSeries});
  graph.set(attribute::SliceOffset, {3, 50}, {ChartObject::Slice, 3});
  // Slice 4 was never set, so it has the 0 written for all.
  const std::pair<int16_t, int16_t> slices[] = {{0, 0}, {3, 50}, {4, 0}};
  for (auto [slice, percent] : slices) {
    CHECK(graph.get(attribute::SliceOffset, {ChartObject::Slice, slice}).value == percent);
    // The index goes in as the question and must come back unchanged; 99 is there to be
    // overwritten.
    ChartIndexedValue asked{slice, 99};
    graph.read(attribute::SliceOffset.number, {ChartObject::Slice}, &asked);
    CHECK(asked.index == slice);
    CHECK(asked.value == percent);
  }
  // What is written for all replaces what single ones had.
  graph.set(attribute::SliceOffset, {kAllChartSeries, 20}, {ChartObject::Slice, kAllChartSeries});
  CHECK(graph.get(attribute::SliceOffset, {ChartObject::Slice, 3}).value == 20);
}

TEST_CASE("a graph's look survives being written") {
  ChartGraph graph = salesGraph({ChartKind::Pie, int16_t(PieChart::Pies)});
  // A quote, a backslash, a line break and letters beyond ASCII: each could break a text format of
  // lines and quoted strings.
  graph.titles[0] = "Sales \"North\"\\South\n2001 – größer";
  graph.set(attribute::Font, {.face = "Courier New", .pitchAndFamily = 49, .charSet = 238},
            {ChartObject::Title});
  // Both numbers come back equal only if they are written with enough digits.
  graph.set(attribute::DataRange, {1, 1e300, -0.1});
  graph.set(attribute::Colour, rgb(1, 2, 255), {ChartObject::Riser, 3, 4});
  ChartNumberFormat format;
  InitAdvFormat(&format);
  format.divisor = 1000;
  std::strcpy(format.suffix, "K");
  graph.set(attribute::ValueFormat, format);
  const int16_t unknown = 4711;
  // An attribute known by its number alone must survive as well.
  graph.write(700, {}, &unknown);

  // The target starts with another type, a BarGap and one value. The attributes can be equal
  // afterwards only if reading also removes the BarGap, which the written graph does not have.
  ChartGraph read = graphOf({ChartKind::Bar, 8}, {{7}});
  read.set(attribute::BarGap, 1);
  REQUIRE(readGraph(writeGraph(graph), read));
  CHECK(read.titles == graph.titles);
  CHECK(read.attributes == graph.attributes);
  CHECK(read.values.at(0, 0) == 7);  // Data are no part of it.
}

TEST_CASE("what is no graph changes nothing") {
  // Several of these begin with valid lines and fail later, so nothing may be applied before the
  // whole text is understood. For example, 99999 does not fit into an int16_t.
  for (const char* text :
       {"", "chart", "chart 0", "chart 1x", "Type 2 8", "chart 1\nType 2", "chart 1\nType 2 99999",
        "chart 1\ntitle Chart \"open", "chart 1\nDataRange 1 inf 0"}) {
    CAPTURE(text);
    ChartGraph graph = salesGraph({ChartKind::Line, 0});
    const auto before = graph.attributes;
    CHECK_FALSE(readGraph(text, graph));
    CHECK(graph.attributes == before);
    CHECK(graph.titles[0] == "Sales by Region");
  }
  ChartGraph graph;
  // Unlike the texts above, a higher version number, an unknown name and words after a value are
  // passed over, and BarGap still gets its 7.
  CHECK(readGraph("chart 2\nNewThing.Title 1 2 3\nBarGap 7 and more", graph));  // a later version's
  CHECK(graph.get(attribute::BarGap) == 7);
}

TEST_CASE("every template is a graph") {
  struct Template {
    std::string name;
    ChartKind kind;
    int16_t isBlackAndWhite;
  };
  for (auto [name, kind, isBlackAndWhite] : {
           // Naming the type once lets the compiler deduce the list for the braces that follow.
           Template{"DefaultChart", ChartKind::Bar, 0},
           {"DefaultBarChart", ChartKind::Bar, 0},
           {"DefaultPieChart", ChartKind::Pie, 0},
           {"DefaultThreeDChart", ChartKind::ThreeD, 0},
           {"DefaultScatterChart", ChartKind::Special, 0},
           {"DefaultRadarChart", ChartKind::Special, 0},
           {"DefaultStockChart", ChartKind::Special, 0},
           {"BlackAndWhiteBarChart", ChartKind::Bar, 1},
           {"BlackAndWhiteLineChart", ChartKind::Line, 1},
           {"BlackAndWhitePieChart", ChartKind::Pie, 1},
           {"BlackAndWhiteThreeDChart", ChartKind::ThreeD, 1},
           {"BlackAndWhiteScatterChart", ChartKind::Special, 1},
           {"BlackAndWhiteRadarChart", ChartKind::Special, 1},
           {"BlackAndWhiteStockChart", ChartKind::Special, 1},
       }) {
    CAPTURE(name);
    const std::string* text = resources().file(FileKind::Data, name);
    // Stops at a missing resource, whose null pointer would be read below.
    REQUIRE(text);
    ChartGraph graph;
    CHECK(readGraph(*text, graph));
    CHECK(graph.get(attribute::Type).kind == kind);
    CHECK(graph.get(attribute::BlackAndWhite) == isBlackAndWhite);
  }
}
