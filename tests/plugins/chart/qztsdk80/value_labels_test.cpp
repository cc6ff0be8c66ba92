// Where the labels of values stand, and which of them there are.
#include <algorithm>
#include <cmath>

#include "charts.h"
#include "plugins/chart/qztsdk80/layout.h"
#include "plugins/chart/qztsdk80/texts.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::chartEngine;
namespace attribute = vr::chartAttribute;

namespace {

// The texts are copied, so callers may pass a layout that lives only until the end of the
// expression.
std::vector<Text> textsOf(const Layout& layout, ChartObject object) {
  std::vector<Text> texts;
  for (const Shape& shape : layout.shapes)
    if (shape.element.object == object && shape.text) texts.push_back(*shape.text);
  return texts;
}

ChartGraph labelled(std::string_view type, const std::vector<Row>& rows) {
  ChartGraph graph = graphOf(typeNamed(type).code, rows);
  useType(graph, typeNamed(type));
  // The title takes room above the plot, which the labels of the highest values must not enter.
  graph.titles[size_t(Title::Chart)] = "Title";
  graph.set(attribute::ShowValueLabels, {.value = 1});
  graph.set(attribute::ValueLabel, kLabelValue);
  return graph;
}

}  // namespace

TEST_CASE("the highest values have their labels between the plot and the title") {
  for (const char* type : {"bars", "lines", "lines with markers", "percent lines",
                           "percent lines with markers", "scatter", "high and low"}) {
    CAPTURE(std::string(type));
    // The highest value occurs in both series and at neighbouring groups, where the labels are
    // most pressed for room.
    const auto layout = layOut(labelled(type, {{10000, 20000, 20000}, {5000, 20000, 8000}}), 400, 300);
    const Text title = textsOf(*layout, ChartObject::Title).at(0);
    const auto labels = textsOf(*layout, ChartObject::RiserLabel);
    CHECK(labels.size() >= 3);
    // Corners are used because a label may be turned. Coordinates grow downwards, and the title
    // reaches down to its baseline plus its descent, so every corner has to lie below that.
    for (const Text& label : labels)
      for (const PointF& corner : label.corners()) CHECK(corner.y > title.at.y + title.descent);
  }
}

TEST_CASE("labels of bars stand all the same way, and lie where they have room") {
  struct Case {
    const char* type;
    std::vector<Row> rows;
    double width, angle;
  };
  // The same rows, apart, lie flat in 700 points and are turned in 280. In oneWide the long 10000
  // stands between the low bars of 61 and 8, so it can reach over them and lie flat even in 180
  // points. In wideAtEdge it is the first bar, with neighbours on one side only, and all labels
  // are turned.
  const std::vector<Row> apart{{18100, 25, 9200, 600}, {12000, 1800, 7, 900}},
      alike{{90.22, 91.61, 98.12, 92.29}, {99.57, 90.35, 90.36, 92.99}, {99.72, 91.02, 94.58, 95.26}},
      oneWide{{7, 60, 61, 10000, 8}}, wideAtEdge{{10000, 60, 5000, 700}};
  for (const auto& [type, rows, width, angle] : {Case{"bars", apart, 700, 0},
                                                 {"bars", apart, 280, 90},
                                                 {"solid bars", alike, 350, 0},
                                                 {"bars", oneWide, 180, 0},
                                                 {"bars", wideAtEdge, 155, 90}}) {
    const auto labels = textsOf(*layOut(labelled(type, rows), width, 300), ChartObject::RiserLabel);
    CAPTURE(rows[0][0].value());
    CAPTURE(width);
    // No label may be dropped to make room.
    CHECK(labels.size() == rows.size() * rows[0].size());
    CHECK(std::ranges::all_of(labels, [&](const Text& label) { return label.angle == angle; }));
  }
}

TEST_CASE("bars that end alike have labels that all stand the same way, however wide the chart is") {
  const std::vector<std::vector<Row>> sales{{{61671, 60993, 60407, 58763, 416293}},
                                            {{37254, 45520, 35736, 40471, 44270, 46675, 53292, 59898}},
                                            {{52100, 51800, 49900}, {50700, 53400, 48200}}};
  for (const char* type : {"bars", "solid bars"})
    for (const std::vector<Row>& rows : sales)
      for (double width = 150; width < 600; width += 3) {
        const auto labels = textsOf(*layOut(labelled(type, rows), width, 165), ChartObject::RiserLabel);
        CAPTURE(std::string(type));
        CAPTURE(rows[0][0].value());
        CAPTURE(width);
        CHECK(labels.size() == rows.size() * rows[0].size());
        // The first label sets the angle for its chart. Which angle that is may change from one
        // width to the next, but not within one chart.
        CHECK(std::ranges::all_of(labels, [&](const Text& label) { return label.angle == labels[0].angle; }));
      }
}

TEST_CASE("gains and losses have their labels in a small chart too") {
  const std::vector<std::vector<Row>> results{
      {{-2416, -2214, -633, -4759, -2897, 3102, 3888, 1184, -1434, -4655}},
      {{-45701, -52282, -61671, -60407, -46921, -48475, -51167, -57553}},
      {{-589, 2109, -842, 373}, {3364, -1982, -4689, 2656}, {-2584, -222, -10175, 3091}}};
  // Bars below zero have their labels at the other end, so both directions are tried. The three
  // sets need 10, 8 and 12 labels.
  for (const char* type : {"bars", "solid bars"})
    for (const int16_t isVertical : {1, 0})
      for (const std::vector<Row>& rows : results) {
        ChartGraph graph = labelled(type, rows);
        graph.set(attribute::IsVertical, isVertical);
        CAPTURE(std::string(type));
        CAPTURE(isVertical);
        CAPTURE(rows[0][0].value());
        CHECK(textsOf(*layOut(graph, 250, 165), ChartObject::RiserLabel).size() ==
              rows.size() * rows[0].size());
      }
}

TEST_CASE("labels cover no line, and none stands among the numbers of an axis") {
  constexpr double kStep = .5, kInside = .1;  // points
  std::vector<Row> rows(5, Row(12));
  // Gives a fixed jumble of whole thousands from 0 to 16000, the same on every run. For series 1
  // and group 2 it is 7 + 26 + 2 = 35, which leaves 1 and so makes 1000. The lines cross often and
  // leave little free room.
  for (size_t s = 0; s < rows.size(); ++s)
    for (size_t g = 0; g < rows[s].size(); ++g) rows[s][g] = 1000. * double((s * 7 + g * 13 + s * g) % 17);
  for (const char* type : {"lines", "lines with markers", "percent lines", "radar"})
    for (int16_t isVertical : {0, 1}) {
      CAPTURE(std::string(type));
      ChartGraph graph = labelled(type, rows);
      graph.set(attribute::IsVertical, isVertical);
      const auto layout = layOut(graph, 500, 350);
      const auto labels = textsOf(*layout, ChartObject::RiserLabel);
      // Labels without a free place may be left out, so only a part of the 60 is asked for. The
      // number keeps the checks below from passing on an empty list.
      CHECK(labels.size() >= 10);
      std::vector<PointF> points;  // of all lines
      // The object is tested in the loop's condition, so other shapes are passed over at once.
      for (const Shape& shape : layout->shapes)
        for (size_t i = 1; shape.element.object == ChartObject::RiserLine && i < shape.path.points.size();
             ++i) {
          // A move begins a new piece, and no line leads to it from the point before.
          if (shape.path.verbs[i] == Path::Verb::Move) continue;
          const PointF from = shape.path.points[i - 1], way = shape.path.points[i] - from;
          // Puts points less than half a point apart along the side: a length of 99 gives steps of
          // .005, or .495 points. The added 1 avoids a division by zero when both ends coincide.
          for (double part = 0; part < 1; part += kStep / (1 + std::hypot(way.x, way.y)))
            points.push_back(from + way * part);
        }
      for (const Text& label : labels) {
        // The box is made slightly smaller on each side, so a line may touch a label but not run
        // through it.
        const RectF box{label.at.x + kInside, label.at.y - label.ascent + kInside,
                        label.at.x + label.width - kInside, label.at.y + label.descent - kInside};
        CHECK(std::none_of(points.begin(), points.end(), [&](PointF p) {
          return p.x > box.left && p.x < box.right && p.y > box.top && p.y < box.bottom;
        }));
        // The numbers of the axis stand to the left of the frame. A radar chart is not held to
        // this.
        if (std::string_view(type) != "radar") CHECK(box.left >= layout->frame.left);
      }
    }
}

TEST_CASE("small pies show the numbers without the names") {
  ChartGraph graph = salesGraph(typeNamed("pies").code);
  useType(graph, typeNamed("pies"));
  // Names and percentages are both asked for, so a label without its name shows that the layout
  // gave it up for want of room.
  graph.set(attribute::SliceLabel, {.value = kLabelName | kLabelPercent}, {ChartObject::SliceLabel});
  graph.set(attribute::SliceValuePlace, kLabelsOutside);
  int numbers = 0;
  for (const Text& label : textsOf(*layOut(graph, 400, 300), ChartObject::SliceLabel)) {
    // Adds 1 for each label that still ends with its percentage.
    numbers += label.text.ends_with('%');
    CHECK(label.text.find("North") == std::string::npos);
  }
  CHECK(numbers >= 12);  // Six pies have two large slices each.
}

TEST_CASE("the numbers of both data axes have one font, unless the second has its own") {
  ChartGraph graph;
  graph.set(attribute::FontSize, 480, {ChartObject::DataLabels});
  // 480 units are 12 points, so 40 units make one. The second axis takes the size of the first
  // until a size is set for itself, as happens next.
  CHECK(fontOf(graph, ChartObject::SecondDataLabels).size == 12);
  graph.set(attribute::FontSize, 400, {ChartObject::SecondDataLabels});
  CHECK(fontOf(graph, ChartObject::SecondDataLabels).size == 10);
}
