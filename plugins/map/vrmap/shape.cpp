/*
 * Builds map shapes from outlines and answers geometric questions about them. addOutline gives
 * outer outlines and holes opposite directions, and the rest relies on that: contains adds up
 * windings, middle picks the outline with the largest signed area, and combined lets holes cancel
 * in a union. The union's outlines go back through addOutline, so its result keeps the same rules.
 */
#include "plugins/map/vrmap/shape.h"

#include <algorithm>
#include <clipper.hpp>
#include <cmath>

namespace vr::maps {
namespace {

// Sums cross products of neighbouring points, starting with the edge from the last to the first.
// The square (0,0), (1,0), (1,1), (0,1) gives 2 / 2 = 1.
double areaOf(const PointF* points, size_t count) {  // positive when they run counter-clockwise
  double twice = 0;
  for (size_t i = 0, last = count - 1; i < count; last = i++)
    twice += points[last].x * points[i].y - points[i].x * points[last].y;
  return twice / 2;
}

// Where a horizontal line meets an outline, from left to right.
std::vector<double> crossings(const PointF* points, size_t count, double y) {
  std::vector<double> found;
  for (size_t i = 0, last = count - 1; i < count; last = i++) {
    const PointF a = points[last], b = points[i];
    // A point on the line counts as below it. So a corner isn't counted twice, the crossings come
    // in pairs, and a level edge never gets to the division by zero.
    if ((a.y <= y) != (b.y <= y)) found.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
  }
  std::sort(found.begin(), found.end());
  return found;
}

}  // namespace

void include(RectF& bounds, const RectF& more) {
  bounds = {std::min(bounds.left, more.left), std::min(bounds.top, more.top),
            std::max(bounds.right, more.right), std::max(bounds.bottom, more.bottom)};
}

void Shape::addPoint(PointF p) {
  if (points.empty()) bounds = kNowhere;
  points.push_back(p);
  include(bounds, {p.x, p.y, p.x, p.y});
}

void Shape::addOutline(std::vector<PointF> outline, bool isHole) {
  // Outlines are closed implicitly, so a repeated first point would only add an edge without
  // length.
  if (outline.size() > 1 && outline.front() == outline.back()) outline.pop_back();
  if (outline.size() < 3) return;
  // Outer outlines end up with a positive area and holes with a negative one.
  if ((areaOf(outline.data(), outline.size()) < 0) != isHole) std::reverse(outline.begin(), outline.end());
  for (PointF p : outline) addPoint(p);
  ends.push_back(points.size());
}

bool Shape::contains(PointF p) const {
  if (p.x < bounds.left || p.x > bounds.right || p.y < bounds.top || p.y > bounds.bottom) return false;
  int windings = 0;
  eachOutline([&](const PointF* outline, size_t count) {
    for (size_t i = 0, last = count - 1; i < count; last = i++) {
      const PointF a = outline[last], b = outline[i];
      if ((a.y <= p.y) == (b.y <= p.y)) continue;
      // Positive when the point lies left of the edge from a to b. Upward edges then add one and
      // downward edges take one away, so within a hole +1 and -1 give 0.
      const double side = (b.x - a.x) * (p.y - a.y) - (p.x - a.x) * (b.y - a.y);
      if (b.y > a.y && side > 0) ++windings;
      if (b.y < a.y && side < 0) --windings;
    }
  });
  return windings != 0;
}

PointF Shape::middle() const {
  if (!isArea()) return points.empty() ? PointF{} : points.front();
  const PointF* largest = nullptr;
  size_t size = 0;
  double most = -1;
  eachOutline([&](const PointF* outline, size_t count) {
    if (const double area = areaOf(outline, count); area > most) {
      most = area;
      largest = outline;
      size = count;
    }
  });
  RectF box = kNowhere;
  for (size_t i = 0; i < size; ++i) include(box, {largest[i].x, largest[i].y, largest[i].x, largest[i].y});
  // Of a few lines across the outline, the one with the most room: what counts is the distance to its ends
  // and to the outline's top and bottom.
  PointF best{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
  double mostRoom = -1;
  for (int line = 1; line < 16; ++line) {
    const double y = box.top + box.height() * line / 16;
    const double above = std::min(y - box.top, box.bottom - y);
    const std::vector<double> ends = crossings(largest, size, y);
    for (size_t i = 0; i + 1 < ends.size(); i += 2) {
      const double room = std::min((ends[i + 1] - ends[i]) / 2, above);
      if (room <= mostRoom) continue;
      mostRoom = room;
      best = {(ends[i] + ends[i + 1]) / 2, y};
    }
  }
  return best;
}

Shape combined(const std::vector<const Shape*>& shapes) {
  namespace clip = ClipperLib;
  // Clipper calculates with integers, so coordinates are rounded to tenths: 1.26 becomes 13 and
  // returns as 1.3.
  constexpr double kSteps = 10;  // a metre
  Shape all;
  clip::Clipper clipper;
  for (const Shape* shape : shapes) {
    if (!shape->isArea())
      for (PointF p : shape->points) all.addPoint(p);
    shape->eachOutline([&](const PointF* points, size_t count) {
      clip::Path path;
      for (size_t i = 0; i < count; ++i)
        path.emplace_back(std::llround(points[i].x * kSteps), std::llround(points[i].y * kSteps));
      clipper.AddPath(path, clip::ptSubject, /*Closed=*/true);
    });
  }
  clip::Paths united;
  clipper.Execute(clip::ctUnion, united, clip::pftNonZero, clip::pftNonZero);
  if (!united.empty()) all = {};  // A shape has either areas or points, and areas go first.
  for (const clip::Path& path : united) {
    std::vector<PointF> outline;
    for (const clip::IntPoint& p : path) outline.push_back({double(p.X) / kSteps, double(p.Y) / kSteps});
    // Clipper's Orientation is true for outer outlines, so a false answer marks a hole.
    all.addOutline(std::move(outline), !clip::Orientation(path));
  }
  return all;
}

}  // namespace vr::maps
