// Solid charts: pages to look at, from every angle.
#include <cmath>
#include <map>

#include "charts.h"
#include "plugins/chart/qztsdk80/layout.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::chartEngine;
namespace attribute = vr::chartAttribute;

namespace {

// Values stay between -5 and 85, since the sine adds at most 25 and the cosine at most 20 to
// either side of 40. The steps divide by the number of groups and series, so a grid of 12 by 16
// shows the same hills as one of 4 by 5, only finer.
ChartGraph waves(const char* type, int series, int groups) {
  std::vector<Row> rows(static_cast<size_t>(series));
  for (int s = 0; s < series; ++s)
    for (int g = 0; g < groups; ++g)
      rows[size_t(s)].push_back(40 + 25 * std::sin(g * 5. / groups) + 20 * std::cos(s * 6. / series));
  ChartGraph graph = graphOf(typeNamed(type).code, rows);
  useType(graph, typeNamed(type));
  graph.titles = {"", "", "", "Series", "Groups", "Left", "Right"};
  graph.set(attribute::ShowLegend, 0);
  return graph;
}

}  // namespace

TEST_CASE("solid charts to look at") {
  ChartPages pages(2, 4);
  auto show = [&](const ChartGraph& graph) {
    // The text that add returns is empty when the page is in order, so a failure prints what is
    // wrong with it.
    CHECK(pages.add(graph) == "");
  };
  // Angles count from 1, and kViewingAngles itself is the last one.
  for (int16_t angle = 1; angle <= kViewingAngles; ++angle) {
    ChartGraph graph = waves("3-D bars", 4, 5);
    graph.set(attribute::ViewingAngle, angle);
    show(graph);
  }
  for (const char* type : {"surface", "surface with sides", "honeycomb", "octagons"}) {
    show(waves(type, 12, 16));
    // One series, and then one group, leaves a grid without neighbours in one direction.
    show(waves(type, 1, 6));
    show(waves(type, 6, 1));
    ChartGraph graph = waves(type, 4, 5);
    // A gap inside the grid and two values below zero on its edges are the awkward places for
    // bodies that join their neighbours.
    graph.values.set(1, 1, {});
    graph.values.set(0, 3, -40);
    graph.values.set(3, 4, -20);
    for (const auto& lines : {attribute::FloorLines3D, attribute::LeftLines3D, attribute::RightLines3D})
      for (int16_t axis : {0, 1, 2}) graph.set(lines, {axis, -1});
    show(graph);
  }
  pages.writeTo("solid");
}

// All 20 bodies have the value 10, so no upper side can be covered. The middle of each is looked
// up, and the shape found there must be that side itself; a wrong drawing order at one of the
// angles would give a side of another body.
TEST_CASE("what is nearer stands before what is farther away") {
  // Nothing hides the upper side of a body that is as high as all others.
  for (const char* type : {"3-D bars", "octagons", "cut corners", "honeycomb"})
    for (int16_t angle = 1; angle <= kViewingAngles; ++angle) {
      CAPTURE(std::string(type));
      CAPTURE(angle);
      ChartGraph graph = graphOf(typeNamed(type).code, std::vector<Row>(4, Row(5, 10)));
      graph.set(attribute::ViewingAngle, angle);
      const auto layout = layOut(graph, 400, 300);
      // Later shapes overwrite earlier ones under the same key, so this relies on the order in
      // which the sides are drawn. The pointers lead into the layout, which must stay unchanged
      // while they are used.
      std::map<std::pair<int, int>, const Shape*> tops;  // The last side of each body is the upper one.
      for (const Shape& shape : layout->shapes)
        if (shape.element.object == ChartObject::Riser3D)
          tops[{shape.element.series, shape.element.group}] = &shape;
      CHECK(tops.size() == 20);
      for (const auto& [value, top] : tops) {
        const RectF box = top->path.bounds();
        const Shape* seen = layout->find({(box.left + box.right) / 2, (box.top + box.bottom) / 2}, 0);
        CHECK(seen == top);
      }
    }
}

TEST_CASE("a solid bar is as high as its value") {
  // The range is fixed, so that bars from separate layouts share one scale. With 10 at its top, a
  // value of 5 gives half the height.
  auto heightOf = [](double value) {
    ChartGraph graph = graphOf(typeNamed("3-D bars").code, {{value}});
    graph.set(attribute::DataRange3D, {1, 10, 0});
    const auto layout = layOut(graph, 400, 300);
    const Path& front = layout->find(ChartElement{ChartObject::Riser3D, 0, 0})->path;
    // Coordinates grow downwards, so the lower end of the edge comes first in the subtraction. The
    // numbers 0 and 3 depend on the order in which the front's corners are added to its path.
    return front.points[0].y - front.points[3].y;  // of its left edge
  };
  const double whole = heightOf(10);
  CHECK(whole > 100);
  CHECK(heightOf(5) / whole == doctest::Approx(.5).epsilon(.05));
  CHECK(heightOf(2) / whole == doctest::Approx(.2).epsilon(.05));
  // A value beyond the range ends exactly where 10 does.
  CHECK(heightOf(200) == whole);
}

TEST_CASE("the titles of a small solid chart are whole, and stand beside the names") {
  ChartGraph graph = graphOf(typeNamed("3-D bars").code, {{25, 23, 15, 17}, {13, 15, 17, 19}, {1, 2, 1, 2}},
                             {"Q1", "Q2", "Q3", "Q4"}, {"Frames and wheels", "Parts", "Small parts"});
  graph.titles = {"", "", "", "Kind", "Quarter", "Sum of amounts", ""};
  graph.set(attribute::ShowLegend, 0);
  const auto layout = layOut(graph, 250, 140);
  // The texts are keys here, so a title is found only if it was neither shortened nor wrapped.
  std::map<std::string, PointF> texts;
  for (const Shape& shape : layout->shapes)
    if (shape.text) texts[shape.text->text] = shape.text->at;
  CHECK(texts.contains("Sum of amounts"));
  // Without this stop, the brackets below would add a missing text at the origin and compare that.
  REQUIRE((texts.contains("Kind") && texts.contains("Frames and wheels")));
  const PointF away = texts["Kind"] - texts["Frames and wheels"];
  CHECK((away.y > 0 && away.y < 20));
}
