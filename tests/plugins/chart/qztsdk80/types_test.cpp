// What each type of chart makes of its data, and a page of it to look at.
#include <algorithm>
#include <cmath>
#include <set>

#include "charts.h"
#include "charts/chart/chart_types_api.h"
#include "plugins/chart/qztsdk80/layout.h"
#include "plugins/chart/qztsdk80/types/chart_type.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::chartEngine;
namespace attribute = vr::chartAttribute;

namespace {

// The type is applied after the graph is made, because it changes the graph that it is given.
ChartGraph chartOf(std::string_view type, const std::vector<Row>& rows) {
  ChartGraph graph = graphOf(typeNamed(type).code, rows);
  useType(graph, typeNamed(type));
  return graph;
}

ChartElement riser(int series, int group) {
  return {ChartObject::Riser, int16_t(series), int16_t(group)};
}

// Stops the test if the element was not drawn, as the next line needs its shape.
PointF middleOf(const Layout& layout, const ChartElement& element) {
  const Shape* shape = layout.find(element);
  REQUIRE(shape);
  const RectF box = shape->path.bounds();
  return {(box.left + box.right) / 2, (box.top + box.bottom) / 2};
}

// A point that the shape covers: the middle of its first piece.
PointF pointOn(const Shape& shape) {
  // Assumes that all pieces have equally many points: 8 points with 2 closings give pieces of 4,
  // and the first 4 are averaged. The least count of 1 keeps a path without a closing from
  // dividing by zero. The average lies inside the piece as long as that is convex. A mere line has
  // no inside, so the middle of its first side is taken.
  const auto& [verbs, points] = shape.path;
  if (!shape.area) return (points[0] + points[1]) * .5;
  const auto pieces = std::max<ptrdiff_t>(std::count(verbs.begin(), verbs.end(), Path::Close), 1);
  const size_t end = points.size() / size_t(pieces);
  PointF sum;
  for (size_t i = 0; i < end; ++i) sum = sum + points[i];
  return sum * (1. / double(end));
}

// A line begins anew with each move.
int piecesOf(const Layout& layout, int series) {
  // A series without a line counts as no pieces, which is what single values between gaps lead to.
  const Shape* line = layout.find(ChartElement{ChartObject::RiserLine, int16_t(series)});
  return line ? int(std::count(line->path.verbs.begin(), line->path.verbs.end(), Path::Move)) : 0;
}

// Data as a person would choose them for the type.
ChartGraph exampleOf(const KnownType& type) {
  // The subtype is read as a special chart only for that kind; other kinds number their subtypes
  // for themselves.
  const auto special = SpecialChart(type.code.kind == ChartKind::Special ? type.code.subtype : 0);
  ChartGraph graph = salesGraph(type.code);
  if (special == SpecialChart::Stock) {
    // On each day the first row is the highest and the second the lowest, with open and close
    // between them, as on Monday with 52, 44, 46 and 49. Changed numbers should keep to that.
    graph = graphOf(type.code,
                    {{52, 55, 58, 57, 61, 64},
                     {44, 47, 50, 49, 52, 57},
                     {46, 48, 56, 51, 53, 60},
                     {49, 54, 51, 55, 59, 58}},
                    {"Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"},
                    {"High", "Low", "Open", "Close"});
    graph.titles = {"Price of a Share", "", "", "", "Day", "Price", ""};
  }
  if (special == SpecialChart::Scatter || special == SpecialChart::Bubble) {
    graph = graphOf(
        type.code, {{120, 260, 310, 420, 530, 610}, {14, 22, 19, 31, 27, 38}, {5, 9, 30, 12, 18, 7}},
        {"Austria", "Belgium", "Denmark", "Finland", "Greece", "Hungary"}, {"Orders", "Profit", "Staff"});
    // Each row is one measure and each column one country. Swapped, the countries become the
    // series, so that the legend can name them.
    graph.set(attribute::SwapSeriesAndGroups, 1);
    graph.titles = {"Orders and Profit", "", "", "", "Orders", "Profit", ""};
  }
  if (type.code.kind == ChartKind::ThreeD) {  // The names stand beside the series.
    graph.set(attribute::ShowLegend, 0);
    graph.titles[size_t(Title::SecondData)] = graph.titles[size_t(Title::Data)];
  }
  // Comes last, because the branches above may replace the whole graph and would drop the settings
  // of the type.
  useType(graph, type);
  return graph;
}

}  // namespace

TEST_CASE("No type that reports know is drawn as bars for want of a row") {
  // Types are told apart by address. The graph is gone when this returns, so the type must be an
  // object that outlives it.
  const auto drawn = [](ChartTypeCode code) {
    return &typeOf(graphOf(code, {{1}}));
  };
  const ChartTypeCode bars = chartSubtypes()[0].code;
  // The first row is the bars themselves, so codes equal to it are let through; any other must
  // lead to another type.
  for (const ChartSubtypeRow& row : chartSubtypes())
    CHECK_MESSAGE((row.code == bars || drawn(row.code) != drawn(bars)), int(row.subtype));
}

TEST_CASE("Each type that reports know is among those to look at") {
  for (const ChartSubtypeRow& row : chartSubtypes())
    CHECK_MESSAGE(std::ranges::count(knownTypes(), row.code, &KnownType::code), int(row.subtype));
}

TEST_CASE("every type to look at, in colour and in black and white") {
  ChartPages pages(2, 4), labelled(2, 4);
  // Each type is laid out four times, plain and labelled, both in colour and in black and white.
  // The plain page must be added first, since the labels are then set on the same graph.
  for (const KnownType& type : knownTypes())
    for (int16_t isBlackAndWhite : {0, 1}) {
      ChartGraph graph = exampleOf(type);
      graph.set(attribute::BlackAndWhite, isBlackAndWhite);
      pages.add(*layOut(graph, pages.width(), pages.height()));
      // With values, and with the groups from above to below.
      graph.set(attribute::ShowValueLabels, {.value = 1});
      graph.set(attribute::ValueLabel, kLabelValue | kLabelSize);
      graph.set(attribute::SliceLabel, {.value = kLabelName | kLabelPercent});
      if (!isBlackAndWhite) graph.set(attribute::SliceNamePlace, kLabelsOutside);
      // Direction changes along with colour, so two rounds show both directions without doubling
      // the pages.
      graph.set(attribute::IsVertical, !isBlackAndWhite);
      const auto layout = layOut(graph, pages.width(), pages.height());
      // Only the labelled layout is examined here; the name tells which type failed.
      CHECK_MESSAGE(faultOf(*layout) == "", std::string(type.name));
      labelled.add(*layout);
    }
  pages.writeTo("types");
  labelled.writeTo("types-labelled");
}

TEST_CASE("each value is found where it is drawn") {
  struct Case {
    const char* type;
    // Two series of three groups make 6 values. For scatter and bubbles the first row gives the
    // places across, which leaves 3 points.
    size_t values;
  };
  for (auto [type, values] : {Case{"lines", 6},
                              {"lines with markers", 6},
                              {"stacked areas", 6},
                              {"solid percent areas", 6},
                              {"radar", 6},
                              {"stacked radar", 6},
                              {"scatter", 3},
                              {"bubbles", 3},
                              {"high and low", 6}}) {
    CAPTURE(std::string(type));
    const auto layout = layOut(chartOf(type, {{9, 14, 11}, {4, 6, 3}}), 400, 300);
    std::set<std::pair<int, int>> found;
    for (const Shape& shape : layout->shapes) {
      const auto& [object, series, group] = shape.element;
      // Parts that belong to no single value have a negative series or group.
      if (object != ChartObject::Riser || series < 0 || group < 0) continue;
      // A point that the shape surely covers must lead back to the same element. Elements are
      // compared rather than shapes, since another shape of the same value would be as good an
      // answer.
      const Shape* hit = layout->find(pointOn(shape));
      REQUIRE(hit);
      CHECK(hit->element == shape.element);
      found.insert({series, group});
    }
    CHECK(found.size() == values);
  }
}

TEST_CASE("a line is found on each of its sides, and on the last one if it is closed") {
  for (const bool isClosed : {true, false}) {
    Path path;
    path.moveTo({10, 10});
    path.lineTo({90, 10});
    path.lineTo({90, 90});
    if (isClosed) path.close();
    Layout layout;
    layout.shapes.push_back({.element = {ChartObject::RiserLine, 0}, .path = path, .line = Line{}});
    CHECK(layout.find(PointF{50, 10}));
    // The side that closes the path runs from (90, 90) back to (10, 10) and so through (50, 50).
    // No other side comes near that point, so it is hit only when the path is closed.
    CHECK((layout.find(PointF{50, 50}) != nullptr) == isClosed);
  }
}

TEST_CASE("each value of a pie or solid can be pointed at") {
  constexpr int16_t kBirdsEye = 15;
  struct Case {
    const char* type;
    size_t values;
  };
  // A single pie shows 2 of the six values, while several pies and the solids show them all.
  for (auto [type, values] : {Case{"pie", 2},
                              {"tilted pie", 2},
                              {"doughnut", 2},
                              {"pies", 6},
                              {"proportional doughnuts", 6},
                              {"3-D bars", 6},
                              {"pyramids", 6},
                              {"honeycomb", 6},
                              {"surface", 6},
                              {"surface with sides", 6}}) {
    CAPTURE(std::string(type));
    ChartGraph graph = chartOf(type, {{9, 14, 11}, {4, 6, 3}});
    graph.set(attribute::ViewingAngle, kBirdsEye);
    const auto layout = layOut(graph, 400, 300);
    std::set<std::pair<int, int>> found;
    // Probes the whole page every 5 points, 80 by 60 places. A value whose visible part is
    // narrower than that could be missed, so the data should keep the parts large.
    for (double x = 0; x < 400; x += 5)
      for (double y = 0; y < 300; y += 5)
        if (const Shape* shape = layout->find({x, y});
            shape && shape->element.object != ChartObject::LegendKey)
          found.insert({shape->element.series, shape->element.group});
    // Drops what was hit but is no value, such as a part of the chart without a series or group.
    std::erase_if(found, [](const auto& value) { return value.first < 0 || value.second < 0; });
    CHECK(found.size() == values);
  }
}

TEST_CASE("a missing value is a gap") {
  // A value that is not a number is to be treated like one that is absent.
  const double none = std::nan("");
  struct Case {
    Row values;
    int pieces;
    std::set<int> dots;  // Values without neighbours are seen too.
  };
  // With the second of five values missing, the first is alone and becomes a dot, while the other
  // three form one line. With the second and fourth missing no two neighbours remain, so there are
  // three dots and no line at all.
  const Case cases[] = {
      {{1, 2, 3, 4, 5}, 1, {}},      {{1, 2, {}, 4, 5}, 2, {}},
      {{1, {}, 3, 4, 5}, 1, {0}},    {{1, none, 3, {}, 5}, 0, {0, 2, 4}},
      {{{}, {}, {}, {}, 5}, 0, {4}}, {{7}, 0, {0}},
  };
  for (const Case& c : cases) {
    const auto layout = layOut(chartOf("lines", {c.values}), 400, 300);
    CHECK(piecesOf(*layout, 0) == c.pieces);
    std::set<int> dots;
    // Values on a line have shapes that can be pointed at without being drawn; only the drawn ones
    // are dots.
    for (const Shape& shape : layout->shapes)
      if (shape.element.object == ChartObject::Riser && shape.isDrawn) dots.insert(shape.element.group);
    CHECK(dots == c.dots);
  }
  // Around a circle the last value is joined to the first.
  CHECK(piecesOf(*layOut(chartOf("radar", {{1, 2, 3, 4, 5}}), 400, 300), 0) == 1);
  // The 2 has gaps on both sides, and the 5 finds no first value to join, so the line from 4 to 5
  // is the only piece.
  CHECK(piecesOf(*layOut(chartOf("radar", {{{}, 2, {}, 4, 5}}), 400, 300), 0) == 1);
}

TEST_CASE("what lies beyond a manual range is cut off") {
  for (const char* type :
       {"lines with markers", "stacked areas", "solid stacked areas", "radar", "stacked radar", "scatter",
        "bubbles", "high and low", "high, low, open and close"}) {
    CAPTURE(std::string(type));
    // The range goes from 4 to 10, so 5, 7 and 8 lie within it and the others do not. The two huge
    // values would give coordinates far off any page if they were passed on as they are.
    ChartGraph graph = chartOf(type, {{5, 900, 12, -1e200}, {7, 3, 1e250, 8}});
    graph.set(attribute::DataRange, {1, 10, 4});
    const auto layout = layOut(graph, 400, 300);
    CHECK(faultOf(*layout) == "");
    constexpr double kAround = 11;  // points: half a marker, or the depth
    for (const Shape& shape : layout->shapes) {
      if (shape.element.object != ChartObject::Riser && shape.element.object != ChartObject::RiserLine)
        continue;
      const RectF box = shape.path.bounds(), frame = layout->frame;
      // A shape may also reach outside, if it is marked to be clipped when it is drawn.
      const bool isWithin = box.left >= frame.left - kAround && box.right <= frame.right + kAround &&
                            box.top >= frame.top - kAround && box.bottom <= frame.bottom + kAround;
      CHECK((isWithin || shape.isClipped));
    }
  }
}

TEST_CASE("stacked charts add up") {
  const auto lines = layOut(chartOf("stacked lines with markers", {{1, 4}, {2, 3}, {3, 3}}), 400, 300);
  // These rows are the running sums of those above: 1, 1 + 2, 1 + 2 + 3 in the first group and 4,
  // 7, 10 in the second. Both charts have 10 as their highest point, so they share a scale and the
  // places can be compared exactly.
  const auto sums = layOut(chartOf("lines with markers", {{1, 4}, {3, 7}, {6, 10}}), 400, 300);
  for (int s = 0; s < 3; ++s)
    for (int g = 0; g < 2; ++g) CHECK(middleOf(*lines, riser(s, g)) == middleOf(*sums, riser(s, g)));
  // Negative values go down from there.
  const auto down = layOut(chartOf("stacked lines with markers", {{6, 10}, {-5, -6}}), 400, 300);
  // 6 - 5 is 1, the height of the very first value above. The 10 in the second group keeps the
  // scale the same.
  CHECK(middleOf(*down, riser(1, 0)).y == doctest::Approx(middleOf(*lines, riser(0, 0)).y));
}

TEST_CASE("points stand where their first two numbers say, and bubbles are as large as the third") {
  for (int16_t swapped : {0, 1}) {
    // The rows are the places across, the places upwards and the sizes. The third point, at 5 and
    // 10, lies halfway between the other two.
    ChartGraph graph = chartOf("bubbles", {{0, 10, 5}, {0, 20, 10}, {4, 1, -1}});
    graph.set(attribute::SwapSeriesAndGroups, swapped);
    const auto layout = layOut(graph, 400, 300);
    // Swapping changes only how a point is addressed: it is a group of series 1, or a series with
    // group 1. The places must come out the same.
    auto bubble = [&](int point) {
      return swapped ? riser(point, 1) : riser(1, point);
    };
    const PointF low = middleOf(*layout, bubble(0)), high = middleOf(*layout, bubble(1)),
                 between = middleOf(*layout, bubble(2));
    CHECK(high.x > low.x);
    CHECK(high.y < low.y);
    CHECK(between.x == doctest::Approx((low.x + high.x) / 2));
    CHECK(between.y == doctest::Approx((low.y + high.y) / 2));
    auto width = [&](int point) {
      return layout->find(bubble(point))->path.bounds().width();
    };
    // Sizes 4 and 1 are areas, so the widths are as 2 to 1.
    CHECK(width(0) == doctest::Approx(2 * width(1)));  // four times the area
    // A size of -1 is drawn as large as one of 1.
    CHECK(width(2) == doctest::Approx(width(1)));
  }
}

TEST_CASE("the legend names what can be told apart") {
  struct Case {
    const char* type;
    std::vector<std::string> names;
    bool isSwapped = false, listsGroups = false;
  };
  // The legend leaves out rows that have no mark of their own: the first row of a scatter chart
  // only gives the places across. Swapped, each point is a series and is named by its group.
  const Case cases[] = {
      {"bars", {"Series 1", "Series 2", "Series 3"}},
      {"bars", {"Group 1", "Group 2"}, false, true},
      {"stacked areas", {"Series 1", "Series 2", "Series 3"}, false, true},  // An area has but one colour.
      {"scatter", {"Series 2"}},
      {"scatter", {"Group 1", "Group 2"}, true},
      {"high and low", {"Series 1", "Series 2"}},
      {"high, low, open and close", {"Series 1", "Series 2", "Series 3"}},
  };
  for (const Case& c : cases) {
    ChartGraph graph = chartOf(c.type, {{1, 2}, {3, 4}, {5, 6}});
    graph.set(attribute::SwapSeriesAndGroups, c.isSwapped);
    // This lets the groups of bars have colours of their own, and the legend then names the
    // groups.
    if (c.listsGroups) useSingleSeries(graph);
    std::vector<std::string> names;
    const auto layout = layOut(graph, 400, 300);
    for (const Shape& shape : layout->shapes)
      if (shape.element.object == ChartObject::LegendText) names.push_back(shape.text->text);
    // Compares the order of the names as well as the names.
    CHECK(names == c.names);
  }
}
