/*
 * Finds the shape at a point of the finished layout. Layout::find goes through the shapes from the
 * last drawn to the first and asks `covers`, which feeds the flattened outline, or a text's four
 * corners, to a PointTest. That collects in one pass whether the point is inside and how near the
 * drawn lines are.
 */
#include "plugins/chart/qztsdk80/shapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vr::chartEngine {
namespace {

// Tells whether a point lies inside a path, and how far from its lines. Each part of the path has an inside;
// where the path leaves it open, no line is drawn there.
struct PointTest : LineSink {
  explicit PointTest(PointF point) : point_(point) {}
  void moveTo(PointF p) override {
    endPart();
    start_ = last_ = p;
  }
  void lineTo(PointF p) override {
    side(last_, p, true);
    last_ = p;
  }
  void close() override { lineTo(start_); }
  // Closes an open part for the inside only. moveTo does this for the part before, so the last
  // part needs a call of its own after `flatten`.
  void endPart() {
    side(last_, start_, false);
    last_ = start_;
  }
  bool isInside = false;
  double distance = 1e9;  // to the nearest line that is drawn

 private:
  void side(PointF a, PointF b, bool isDrawn) {
    // Counts the lines that cross a ray to the right; an odd number means inside. The uneven
    // comparison counts a corner shared by two lines once and leaves out level lines, which would
    // divide by zero.
    if ((a.y > point_.y) != (b.y > point_.y) && point_.x < (b.x - a.x) * (point_.y - a.y) / (b.y - a.y) + a.x)
      isInside = !isInside;
    if (!isDrawn) return;
    const PointF way = b - a, to = point_ - a;
    const double length = way.x * way.x + way.y * way.y;
    // The nearest point of the line, from 0 at `a` to 1 at `b`; a line without length is just its
    // point `a`.
    const double part = length ? std::clamp((to.x * way.x + to.y * way.y) / length, 0., 1.) : 0;
    distance = std::min(distance, std::hypot(to.x - way.x * part, to.y - way.y * part));
  }
  const PointF point_;
  PointF start_, last_;
};

bool isIn(const RectF& box, PointF p, double margin = 0) {
  return p.x >= box.left - margin && p.x <= box.right + margin && p.y >= box.top - margin &&
         p.y <= box.bottom + margin;
}

bool covers(const Shape& shape, PointF p, double tolerance) {
  Path textPath;
  if (shape.text) {
    const auto corners = shape.text->corners();
    textPath.moveTo(corners[0]);
    for (size_t i = 1; i < corners.size(); ++i) textPath.lineTo(corners[i]);
    textPath.close();
  }
  const Path& path = shape.text ? textPath : shape.path;
  // The tolerance helps lines only. Areas and texts without a line must be hit exactly.
  const double margin = shape.line ? tolerance + shape.line->width / 2 : 0;
  if (path.empty() || !isIn(path.bounds(), p, margin)) return false;
  PointTest test(p);
  flatten(path, {}, test);
  test.endPart();
  return ((shape.area || shape.text) && test.isInside) || (shape.line && test.distance <= margin);
}

}  // namespace

RectF around(const RectF& a, const RectF& b) {
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
          std::max(a.bottom, b.bottom)};
}

std::array<PointF, 4> Text::corners() const {
  const double turn = angle * std::numbers::pi / 180;
  // y grows downwards, hence the minus for a counter-clockwise angle. At 90 degrees the text runs
  // up and its ascent points left.
  const PointF along{std::cos(turn), -std::sin(turn)}, up{along.y, -along.x};
  const PointF end = at + along * width;
  return {at + up * ascent, end + up * ascent, end - up * descent, at - up * descent};
}

const Shape* Layout::find(PointF point, double tolerance) const {
  const Shape* topmost = nullptr;
  for (auto shape = shapes.rbegin(); shape != shapes.rend(); ++shape) {
    // Clipped shapes are not found outside the frame, where they cannot be seen. isDrawn is not
    // asked, so targets that are not drawn count too.
    if (shape->element.object == ChartObject::None || (shape->isClipped && !isIn(frame, point, tolerance)) ||
        !covers(*shape, point, tolerance))
      continue;
    if (shape->element.series != kNoChartElement || shape->element.group != kNoChartElement) return &*shape;
    if (!topmost) topmost = &*shape;
  }
  return topmost;
}

const Shape* Layout::find(const ChartElement& element) const {
  for (const Shape& shape : shapes)
    if (shape.element == element) return &shape;
  return nullptr;
}

}  // namespace vr::chartEngine
