// Outlines in device units, with fractions.
#pragma once
#include <cstdint>
#include <vector>

#include "platform/base/types.h"

namespace vr {

struct PointF {
  double x = 0, y = 0;
  constexpr bool operator==(const PointF&) const = default;
  constexpr PointF operator+(PointF o) const { return {x + o.x, y + o.y}; }
  constexpr PointF operator-(PointF o) const { return {x - o.x, y - o.y}; }
  constexpr PointF operator*(double f) const { return {x * f, y * f}; }
};
struct RectF {
  double left = 0, top = 0, right = 0, bottom = 0;
  constexpr bool operator==(const RectF&) const = default;
  constexpr double width() const { return right - left; }
  constexpr double height() const { return bottom - top; }
};

// x' = a x + c y + e, y' = b x + d y + f: the six numbers in the order in which a PDF and a metafile name
// them.
struct Transform {
  double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;
  constexpr bool operator==(const Transform&) const = default;
  constexpr PointF operator()(PointF p) const { return {a * p.x + c * p.y + e, b * p.x + d * p.y + f}; }
  constexpr double determinant() const { return a * d - b * c; }
  constexpr Transform inverse() const {  // The determinant must not be 0.
    double n = determinant();
    return {d / n, -b / n, -c / n, a / n, (c * f - d * e) / n, (b * e - a * f) / n};
  }
  constexpr Transform then(const Transform& o) const {  // Applies this transform first, then the other.
    return {o.a * a + o.c * b, o.b * a + o.d * b,       o.a * c + o.c * d,
            o.b * c + o.d * d, o.a * e + o.c * f + o.e, o.b * e + o.d * f + o.f};
  }
};

struct Path {
  enum Verb : uint8_t { Move, Line, Curve, Close };  // take 1, 1, 3 and 0 points; a curve is a cubic one
  std::vector<Verb> verbs;
  std::vector<PointF> points;

  bool empty() const { return verbs.empty(); }
  void clear() {
    verbs.clear();
    points.clear();
  }
  void moveTo(PointF p) {
    verbs.push_back(Move);
    points.push_back(p);
  }
  void lineTo(PointF p) {
    verbs.push_back(Line);
    points.push_back(p);
  }
  void curveTo(PointF control1, PointF control2, PointF end) {
    verbs.push_back(Curve);
    points.insert(points.end(), {control1, control2, end});
  }
  void close() { verbs.push_back(Close); }
  void addRect(const RectF&);
  // A part of the ellipse in the box, from an angle over a sweep: radians, counter-clockwise as seen, 0 to
  // the right. Joins a path that is open already with a line.
  void addArc(const RectF& box, double start, double sweep);
  void addEllipse(const RectF& box);
  void addRoundRect(const RectF& box, double cornerWidth, double cornerHeight);
  void add(const Path&, const Transform&);
  bool isRect(RectF& box) const;  // one rectangle with upright sides: most areas are
  bool isUpright() const;         // every side runs along an axis
  RectF bounds() const;           // Surrounds all points, also those that steer curves.
};

// Receives a path as straight lines.
struct LineSink {
  virtual void moveTo(PointF) = 0;
  virtual void lineTo(PointF) = 0;
  virtual void close() = 0;

 protected:
  ~LineSink() = default;
};
// Curves become lines that leave them by no more than the tolerance, measured after the transform.
void flatten(const Path&, const Transform&, LineSink&, double tolerance = 0.1);

}  // namespace vr
