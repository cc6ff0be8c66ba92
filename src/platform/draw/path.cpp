/*
 * Builds outlines out of rectangles, arcs and ellipses, tests their shape, and breaks them into
 * straight lines for a LineSink. Verbs and points are parallel lists: a walk over the verbs takes
 * as many points as each needs, so both lists must grow together. Ellipses and round corners go
 * through the arc code, which adds cubic curves. Flattening transforms points before it cuts
 * curves, so that the tolerance holds in the units of the result.
 */
#include "platform/draw/path.h"

#include <cmath>
#include <numbers>

namespace vr {
namespace {

constexpr int kMostPieces = 200;  // One curve is cut into no more.

void flattenCurve(const PointF p[4], LineSink& to, double tolerance) {
  // A cubic in n equal steps of its parameter strays from its chords by at most bend / n^2.
  PointF first = p[0] - p[1] * 2 + p[2], second = p[1] - p[2] * 2 + p[3];
  // A chord strays by at most an eighth of the second derivative times the step squared, and that
  // derivative is at most 6 times the larger difference: 6 / 8 = 0.75.
  double bend = std::max(std::hypot(first.x, first.y), std::hypot(second.x, second.y)) * 0.75;
  double wanted = std::sqrt(bend / tolerance);
  // A bend of 10 and a tolerance of 0.1 give 11 pieces. Comparing before the cast sends infinity
  // and NaN to the limit, as neither fits an int.
  int pieces = wanted < kMostPieces ? 1 + int(wanted) : kMostPieces;
  for (int i = 1; i < pieces; ++i) {
    double t = double(i) / pieces, u = 1 - t;
    to.lineTo(p[0] * (u * u * u) + p[1] * (3 * u * u * t) + p[2] * (3 * u * t * t) + p[3] * (t * t * t));
  }
  to.lineTo(p[3]);
}

}  // namespace

void Path::addRect(const RectF& r) {
  moveTo({r.left, r.top});
  lineTo({r.right, r.top});
  lineTo({r.right, r.bottom});
  lineTo({r.left, r.bottom});
  close();
}

void Path::addArc(const RectF& box, double start, double sweep) {
  constexpr double kQuarter = std::numbers::pi / 2;
  PointF centre{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
  double rx = box.width() / 2, ry = box.height() / 2;
  auto at = [&](double angle) {
    return PointF{centre.x + rx * std::cos(angle), centre.y - ry * std::sin(angle)};
  };
  auto along = [&](double angle) {
    return PointF{-rx * std::sin(angle), -ry * std::cos(angle)};
  };
  if (verbs.empty() || verbs.back() == Close)
    moveTo(at(start));
  else
    lineTo(at(start));
  // A quarter is one curve, also if it is larger by a rounding error.
  int pieces = std::max(1, int(std::ceil(std::abs(sweep) / kQuarter - 1e-9)));
  // For a quarter this is 4/3 * tan(22.5 degrees), about 0.552 of the radius. A negative sweep
  // makes it negative too, so the control points still lie ahead on a clockwise arc.
  double step = sweep / pieces, reach = 4.0 / 3 * std::tan(step / 4);  // how far control points lie ahead
  for (int i = 0; i < pieces; ++i) {
    double from = start + i * step, to = from + step;
    curveTo(at(from) + along(from) * reach, at(to) - along(to) * reach, at(to));
  }
}

void Path::addEllipse(const RectF& box) {
  // Otherwise the arc would join the open figure with a line.
  if (!verbs.empty() && verbs.back() != Close) close();
  addArc(box, 0, 2 * std::numbers::pi);
  close();
}

void Path::addRoundRect(const RectF& r, double cornerWidth, double cornerHeight) {
  constexpr double kQuarter = std::numbers::pi / 2;
  // These are the sizes of the whole ellipse of which a corner is a quarter, so a corner takes up
  // half of them along each side.
  double w = std::min(cornerWidth, r.width()), h = std::min(cornerHeight, r.height());
  // Clockwise from the top side. The straight sides are the lines by which each arc joins the one
  // before, and closing adds the top one.
  addArc({r.right - w, r.top, r.right, r.top + h}, kQuarter, -kQuarter);
  addArc({r.right - w, r.bottom - h, r.right, r.bottom}, 0, -kQuarter);
  addArc({r.left, r.bottom - h, r.left + w, r.bottom}, -kQuarter, -kQuarter);
  addArc({r.left, r.top, r.left + w, r.top + h}, -2 * kQuarter, -kQuarter);
  close();
}

void Path::add(const Path& other, const Transform& transform) {
  verbs.insert(verbs.end(), other.verbs.begin(), other.verbs.end());
  points.reserve(points.size() + other.points.size());
  for (PointF p : other.points) points.push_back(transform(p));
}

bool Path::isRect(RectF& box) const {
  constexpr Verb kRect[] = {Move, Line, Line, Line, Close};
  // Equal verbs also prove that there are four points to read. The box stays untouched on failure.
  if (!std::equal(verbs.begin(), verbs.end(), std::begin(kRect), std::end(kRect))) return false;
  const PointF *p = points.data(), a = p[0], b = p[1], c = p[2], d = p[3];
  bool acrossFirst = a.y == b.y && b.x == c.x && c.y == d.y && d.x == a.x;
  bool downFirst = a.x == b.x && b.y == c.y && c.x == d.x && d.y == a.y;
  if (!acrossFirst && !downFirst) return false;
  box = {std::min(a.x, c.x), std::min(a.y, c.y), std::max(a.x, c.x), std::max(a.y, c.y)};
  return true;
}

bool Path::isUpright() const {
  // The point of the present verb; next[-1] is the one before it, so a path has to begin with
  // Move.
  const PointF *next = points.data(), *start = next;
  auto alongAxis = [](PointF a, PointF b) {
    return a.x == b.x || a.y == b.y;
  };
  for (Verb verb : verbs) {
    if (verb == Curve || (verb == Line && !alongAxis(next[-1], *next)) ||
        (verb == Close && !alongAxis(next[-1], *start)))
      return false;
    if (verb == Move) start = next;
    next += verb != Close;
  }
  return true;
}

RectF Path::bounds() const {
  if (points.empty()) return {};
  RectF r{points[0].x, points[0].y, points[0].x, points[0].y};
  for (PointF p : points)
    r = {std::min(r.left, p.x), std::min(r.top, p.y), std::max(r.right, p.x), std::max(r.bottom, p.y)};
  return r;
}

void flatten(const Path& path, const Transform& transform, LineSink& to, double tolerance) {
  const PointF* next = path.points.data();
  PointF p[4], start;  // p[3]: where the path stands
  for (Path::Verb verb : path.verbs) {
    switch (verb) {
      case Path::Move: to.moveTo(start = p[3] = transform(*next++)); break;
      case Path::Line: to.lineTo(p[3] = transform(*next++)); break;
      case Path::Curve:
        p[0] = p[3];
        for (int i = 1; i < 4; ++i) p[i] = transform(*next++);
        flattenCurve(p, to, tolerance);
        break;
      case Path::Close:
        to.close();
        // A line or curve that follows without a Move sets out from here.
        p[3] = start;
        break;
    }
  }
}

}  // namespace vr
