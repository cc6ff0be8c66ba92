/*
 * Draws a pie or ring, flat or tilted, as ellipses with upright sides below them. Angles are turns
 * clockwise from the top, and distances are parts of the radius until the conversion to points,
 * which also moves a slice outwards by its offset. The visible sides of all slices are collected
 * first and drawn from the back to the front, then the upper faces cover what lies behind them.
 */
#include "plugins/chart/qztsdk80/types/pie_body.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vr::chartEngine {
namespace {

constexpr double kTop = std::numbers::pi / 2;  // for Path::addArc, whose angles begin on the right
constexpr double kQuarter = kTop, kHalf = 2 * kQuarter, kWhole = 4 * kQuarter;
constexpr double kCutLight = .62, kInnerLight = .55;
constexpr double kNarrow = 1.5, kLeastSide = .2, kEdgeWidth = .4;  // points
constexpr double kRounding = 1e-9;

// How near a part of a pie stands: from 0 at the back to a half turn at the front.
double nearnessOf(double turn) {
  return kHalf - std::abs(kHalf - turn);
}
// A stretch across the front counts as nearest; any other is as near as its nearer end. From a
// quarter to three quarters gives a half turn, though each end alone gives a quarter.
double nearnessOf(double from, double to) {
  return from <= kHalf && to >= kHalf ? kHalf : std::max(nearnessOf(from), nearnessOf(to));
}

// Turns run clockwise but the path's angles the other way, hence the negative sweep: from 0 to a
// quarter starts at the top and ends on the right. With `from` and `to` swapped the arc runs back.
void addArc(Path& path, const RectF& ring, double from, double to) {
  path.addArc(ring, kTop - from, from - to);
}

}  // namespace

// Summed shares may miss a full turn by a rounding error.
bool PieSlice::isWhole() const {
  return to - from >= kWhole - kRounding;
}

// For a radius of 1, and in step with the constructor: twice the flattened radius, and the side
// below it. Without a tilt this is 2, a plain circle.
double PieBody::Form::height() const {
  return 2 * std::cos(tilt) + thickness * std::sin(tilt);
}

PieBody::PieBody(const Form& form, PointF middle, double radius)
    : form_(form),
      hub_(middle),
      rx_(radius),
      ry_(radius * std::cos(form.tilt)),
      side_(radius * form.thickness * std::sin(form.tilt)) {
  // The side hangs below the upper face, so this centres both together on `middle`: a side of 10
  // points raises the hub by 5.
  hub_.y -= side_ / 2;
}

PointF PieBody::at(const PieSlice& slice, double turn, double distance) const {
  const double x = std::sin(turn) * distance + std::sin(slice.middle()) * slice.offset,
               y = std::cos(turn) * distance + std::cos(slice.middle()) * slice.offset;
  return {hub_.x + x * rx_, hub_.y - y * ry_};
}

// Tests the upper face only. It undoes the offset and the tilt, so that the outer edge is a circle
// of radius 1.
bool PieBody::covers(const PieSlice& slice, PointF point) const {
  const PointF centre = at(slice, 0, 0);
  const double x = (point.x - centre.x) / rx_, y = (centre.y - point.y) / ry_, distance = std::hypot(x, y);
  double turn = std::atan2(x, y);
  // The left half comes out negative: a point straight to the left gives minus a quarter, which
  // becomes three quarters, as the slices count.
  if (turn < 0) turn += kWhole;
  return distance >= form_.hole && distance <= 1 && turn >= slice.from && turn <= slice.to;
}

RectF PieBody::ring(const PieSlice& slice, double distance, double down) const {
  const PointF centre = at(slice, 0, 0) + PointF{0, down};
  return {centre.x - rx_ * distance, centre.y - ry_ * distance, centre.x + rx_ * distance,
          centre.y + ry_ * distance};
}

Path PieBody::wall(const PieSlice& slice, double from, double to, double distance) const {
  Path path;
  addArc(path, ring(slice, distance), from, to);
  addArc(path, ring(slice, distance, side_), to, from);
  path.close();
  return path;
}

Path PieBody::cut(const PieSlice& slice, double turn) const {
  const PointF inner = at(slice, turn, form_.hole), outer = at(slice, turn, 1), down{0, side_};
  return polygonPath({inner, outer, outer + down, inner + down});
}

Path PieBody::top(const PieSlice& slice) const {
  Path path;
  // The general way below would leave a visible seam from the edge inwards.
  if (slice.isWhole()) {
    path.addEllipse(ring(slice, 1));
    if (form_.hole > 0) {
      path.addArc(ring(slice, form_.hole), 0, -kWhole);
      path.close();
    }
    return path;
  }
  addArc(path, ring(slice, 1), slice.from, slice.to);
  if (form_.hole > 0)
    addArc(path, ring(slice, form_.hole), slice.to, slice.from);
  else
    path.lineTo(at(slice, 0, 0));
  path.close();
  return path;
}

// Adds the upright sides that can be seen: of the outside the front half, of a hole the back half, and a
// slice's cut if it looks to the front.
void PieBody::addSides(std::vector<Side>& sides, const PieSlice& slice, bool hasCuts) const {
  auto addWall = [&](double begin, double end, double distance, double light) {
    const double from = std::max(slice.from, begin), to = std::min(slice.to, end);
    if (from < to) sides.push_back({nearnessOf(from, to), &slice, wall(slice, from, to, distance), light});
  };
  // In one piece, as two would show an edge between them at the top. It is the farthest side, so
  // it goes first.
  if (form_.hole > 0 && slice.isWhole()) {
    sides.push_back({0, &slice, wall(slice, -kQuarter, kQuarter, form_.hole), kInnerLight});
  } else if (form_.hole > 0) {
    // The back half runs across turn 0, where slices begin and end, so it takes two ranges.
    addWall(0, kQuarter, form_.hole, kInnerLight);
    addWall(3 * kQuarter, kWhole, form_.hole, kInnerLight);
  }
  // The cut at `from` looks to the front only on the left half, the one at `to` only on the right
  // half. A slice that ends at a quarter shows its end, one that begins there hides its beginning.
  if (hasCuts && std::sin(slice.from) < 0)
    sides.push_back({nearnessOf(slice.from), &slice, cut(slice, slice.from), kCutLight});
  if (hasCuts && std::sin(slice.to) > 0)
    sides.push_back({nearnessOf(slice.to), &slice, cut(slice, slice.to), kCutLight});
  addWall(kQuarter, 3 * kQuarter, 1, kSideLight);
}

// Nothing stands before an upper side, so all of them come last.
void PieBody::draw(Plot& plot, int group, const std::vector<PieSlice>& slices) const {
  const bool hasCuts =
      std::any_of(slices.begin(), slices.end(), [](const PieSlice& slice) { return slice.offset > 0; });
  auto add = [&](const PieSlice& slice, Path path, double light) {
    const Area area = shaded(plot.lookOf(slice.series).area, light);
    // The width is that of the outer arc: at a radius of 100 points, a slice of .01 radians is 1
    // point wide, and an edge in another colour would hide it.
    const bool isNarrow = (slice.to - slice.from) * rx_ < kNarrow && area.hatch < 0;
    plot.add({.element = {ChartObject::Slice, int16_t(slice.series), int16_t(group)},
              .path = std::move(path),
              .area = area,
              .line = Line{isNarrow ? area.colour : edgeOf(area), kEdgeWidth}});
  };
  std::vector<Side> sides;
  if (side_ > kLeastSide)
    for (const PieSlice& slice : slices) addSides(sides, slice, hasCuts);
  // Sides that are equally near keep their order, so a slice's outer wall still covers its own
  // cuts.
  std::stable_sort(sides.begin(), sides.end(),
                   [](const Side& a, const Side& b) { return a.nearness < b.nearness; });
  for (Side& side : sides) add(*side.slice, std::move(side.path), side.light);
  for (const PieSlice& slice : slices) add(slice, top(slice), 1);
}

void PieBody::drawEmpty(Plot& plot) const {
  const PieSlice all{0, 0, kWhole};
  plot.addLine({ChartObject::PlotFrame}, top(all), {kGridColour, kEdgeWidth});
}

}  // namespace vr::chartEngine
