// The bodies of solid bar charts: bars, pyramids and the like, each in its cell of the floor.
#include <algorithm>
#include <cmath>

#include "platform/base/enum_size.h"
#include "plugins/chart/qztsdk80/types/solid.h"

namespace vr::chartEngine {
namespace {

constexpr double kLeastHeight = 1e-6;  // of the box, below which a body is flat
constexpr double kMostGap = .95;

struct RiserForm {
  std::vector<PointF> outline;  // of the body on the floor, from its middle, in halves of its cell
  double end;                   // how wide the body is where it ends: 1 as on the floor, 0 a point
  bool fillsFloor;              // a honeycomb: there are no gaps between the bodies
};

const RiserForm& formOf(Risers::Shape shape) {
  // Where a cut corner begins, half a side of a regular octagon, and how far a honeycomb's cell reaches into
  // the next rows.
  constexpr double kCut = .72, kEighth = .41421, kTip = 4 / 3.;
  static const RiserForm forms[] = {
      // in the order of Risers::Shape
      {{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}, 1, false},
      {{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}, 0, false},
      {{{-kEighth, -1},
        {kEighth, -1},
        {1, -kEighth},
        {1, kEighth},
        {kEighth, 1},
        {-kEighth, 1},
        {-1, kEighth},
        {-1, -kEighth}},
       1,
       false},
      {{{-kCut, -1}, {kCut, -1}, {1, -kCut}, {1, kCut}, {kCut, 1}, {-kCut, 1}, {-1, kCut}, {-1, -kCut}},
       1,
       false},
      {{{0, -kTip}, {1, -kTip / 2}, {1, kTip / 2}, {0, kTip}, {-1, kTip / 2}, {-1, -kTip / 2}}, 1, true},
  };
  static_assert(std::size(forms) == enumSize<Risers::Shape>());
  return forms[shape];
}

struct Cell {
  int series, group;
  PointF middle;  // on the floor
  double distance;
};

}  // namespace

void Risers::drawValues(Plot& plot, const View& view) const {
  const RiserForm& form = formOf(shape_);
  const ShownData& data = plot.data;
  const int groups = data.groups(), series = data.series();
  // Rows of a honeycomb are shifted by half a cell, and reach into each other.
  const double shift = form.fillsFloor && series > 1 ? .25 : 0;
  const PointF cell{1 / (groups + 2 * shift), form.fillsFloor ? 1 / (series + 1 / 3.) : 1. / series};
  const double rowDistance = form.fillsFloor ? std::sqrt(3) / 2 : 1;  // in the widths of a regular cell
  std::vector<Cell> cells;
  for (int s = 0; s < series; ++s)
    for (int g = 0; g < groups; ++g) {
      if (!data.value(s, g)) continue;
      const PointF middle{(g + .5 + shift + (s % 2 ? shift : -shift)) * cell.x,
                          form.fillsFloor ? (s + 2 / 3.) * cell.y : (s + .5) * cell.y};
      cells.push_back({s, g, middle, view.distance(middle, {cell.x, cell.y / rowDistance})});
    }
  std::stable_sort(cells.begin(), cells.end(),
                   [](const Cell& a, const Cell& b) { return a.distance > b.distance; });

  const double gap = std::clamp(plot.graph.get(chartAttribute::BarGap) / 100., 0., kMostGap);
  const PointF half = cell * (form.fillsFloor ? .5 : (1 - gap) / 2);
  const Scale& scale = plot.scales[0];
  const double foot = scale.part(scale.clamp(0));
  for (const Cell& c : cells) {
    const double end = scale.part(scale.clamp(*data.value(c.series, c.group)));
    Face base, top;
    for (const PointF& corner : form.outline) {
      const PointF way{corner.x * half.x, corner.y * half.y};
      base.push_back({c.middle.x + way.x, foot, c.middle.y + way.y});
      top.push_back({c.middle.x + way.x * form.end, end, c.middle.y + way.y * form.end});
    }
    auto add = [&](const Face& face, double light) {
      addFace(plot, view, c.series, c.group, face, light);
    };
    const Place3 inside{c.middle.x, (foot + end) / 2, c.middle.y};
    const bool isFlat = std::abs(end - foot) < kLeastHeight;
    for (size_t i = 0; i < base.size() && !isFlat; ++i) {
      const size_t next = (i + 1) % base.size();
      Face side{base[i], base[next], top[next], top[i]};
      if (!form.end) side.pop_back();
      if (view.sees(side, inside)) add(side, view.light(side, inside));
    }
    // A pyramid has no face where it ends in a point, and a flat body is only its base.
    const bool isUp = end >= foot;
    const Face &upper = isUp && !isFlat ? top : base, &lower = isUp ? base : top;
    const Place3 below = inside - Place3{0, 1, 0}, above = inside + Place3{0, 1, 0};
    const bool hasUpper = form.end || !isUp || isFlat, hasLower = (form.end || isUp) && !isFlat;
    if (hasUpper && view.looksDownOn(upper[0].y)) add(upper, view.light(upper, below));
    if (hasLower && !view.looksDownOn(lower[0].y)) add(lower, view.light(lower, above));
  }
  std::vector<Top> tops;  // The nearest come first, and so find room for their labels.
  for (auto c = cells.rbegin(); c != cells.rend(); ++c) {
    const double end = scale.part(scale.clamp(*data.value(c->series, c->group)));
    tops.push_back({c->series, c->group, {c->middle.x, std::max(foot, end), c->middle.y}});
  }
  addLabels(plot, view, tops);
}

}  // namespace vr::chartEngine
