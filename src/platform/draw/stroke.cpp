// Lines as areas: a box for each straight piece, with corners and ends. All go around the same way, so that
// the winding number covers where they overlap.
#include <cmath>
#include <numbers>

#include "platform/draw/raster.h"

namespace vr {
namespace {

PointF unit(PointF p) {
  double length = std::hypot(p.x, p.y);
  return length > 0 ? p * (1 / length) : PointF{};
}
// With y pointing down, {1, 0} becomes {0, -1}, which is left for somebody who moves along the
// line.
constexpr PointF turnedLeft(PointF p) {
  return {p.y, -p.x};
}
constexpr double cross(PointF a, PointF b) {
  return a.x * b.y - a.y * b.x;
}
constexpr double dot(PointF a, PointF b) {
  return a.x * b.x + a.y * b.y;
}

// Gathers the points of one line and turns them into polygons in to_ when that line ends: at the
// next moveTo, at close, or in the destructor. It holds references to the stroke and the path, so
// both must outlive it.
class Stroker : public LineSink {
 public:
  Stroker(const Stroke& stroke, const Rect& bounds, Path& to)
      : stroke_(stroke), half_(stroke.width / 2), to_(to) {
    // A miter tip lies at most half the width times the limit from its corner, so dashes beyond
    // this margin cannot reach into the bounds.
    double margin = stroke.width * std::max(1.0, stroke.miterLimit) + 1;
    near_ = {bounds.left - margin, bounds.top - margin, bounds.right + margin, bounds.bottom + margin};
    for (double length : stroke.dashes) period_ += length;
  }
  ~Stroker() { finish(false); }
  void moveTo(PointF p) override {
    finish(false);
    line_ = {p};
  }
  void lineTo(PointF p) override {
    // A repeated point would make a piece without a direction, and the corners beside it need one.
    if (line_.empty() || line_.back() != p) line_.push_back(p);
  }
  void close() override {
    if (line_.empty()) return;
    PointF start = line_[0];
    lineTo(start);
    finish(true);
    // Lines that follow without a moveTo go on from the start. If none follow, closed_ keeps this
    // lone point from being drawn as a dot.
    line_ = {start};
    closed_ = true;
  }

 private:
  void finish(bool closed) {
    bool afterClosing = std::exchange(closed_, false);  // the line holds the start of what was just closed
    if (line_.size() < (afterClosing ? 2 : 1)) return;
    if (period_ > 0)
      dash();
    else
      draw(line_, closed);
    line_.clear();
  }

  void polygon(std::initializer_list<PointF> points) { polygon(std::data(points), points.size()); }
  // The sum of the cross products is twice the signed area. If it is negative, the points are
  // taken from last to first; otherwise overlapping pieces could count +1 and -1 and leave a hole.
  void polygon(const PointF* p, size_t count) {
    double area = 0;
    for (size_t i = 0; i < count; ++i) area += cross(p[i], p[(i + 1) % count]);
    to_.moveTo(area < 0 ? p[count - 1] : p[0]);
    for (size_t i = 1; i < count; ++i) to_.lineTo(area < 0 ? p[count - 1 - i] : p[i]);
    to_.close();
  }

  // The part of a disc between two directions from its centre.
  void sector(PointF centre, PointF from, double sweep) {
    // Each step leaves the circle by a tenth of a unit at most.
    double step = std::clamp(2 * std::acos(1 - 0.1 / std::max(half_, 0.2)), 0.1, 1.0);
    // With half_ = 5 the step is 2 * acos(0.98), about 0.4, so half a circle takes 8 pieces. The
    // lower limit of 0.1 keeps a full circle to 63 pieces however wide the line is.
    int pieces = 1 + int(std::abs(sweep) / step);
    std::vector<PointF> points{centre};
    for (int i = 0; i <= pieces; ++i) {
      double angle = sweep * i / pieces, c = std::cos(angle), s = std::sin(angle);
      points.push_back(centre + PointF{from.x * c - from.y * s, from.x * s + from.y * c} * half_);
    }
    polygon(points.data(), points.size());
  }

  // `in` and `out` have length 1, so `turn` and `ahead` are the sine and cosine of the angle
  // between them. Where the line goes straight on, the two boxes already meet and nothing is
  // added.
  void corner(PointF at, PointF in, PointF out) {
    double turn = cross(in, out), ahead = dot(in, out);
    if (std::abs(turn) < 1e-9 && ahead > 0) return;
    double side = turn > 0 ? 1 : -1;  // The side on which the outer corner lies.
    PointF a = turnedLeft(in) * (half_ * side), b = turnedLeft(out) * (half_ * side);
    if (stroke_.join == Stroke::Rounded) return sector(at, a * (1 / half_), std::atan2(turn, ahead));
    // The cosine of half the angle, squared: the tip lies width / cosine away.
    double reach = (1 + ahead) / 2;
    // At a right angle `ahead` is 0 and `reach` 0.5, so the tip is at + a + b, 1.41 times half the
    // width away. A limit of 1.4 gives 0.5 * 1.96 = 0.98 and cuts it off. A `reach` of 0 fails the
    // test, so it is not divided by.
    if (stroke_.join == Stroke::Miter && reach * stroke_.miterLimit * stroke_.miterLimit >= 1)
      polygon({at, at + a, at + (a + b) * (0.5 / reach), at + b});
    else
      polygon({at, at + a, at + b});
  }

  void end(PointF at, PointF outwards) {
    if (stroke_.end == Stroke::Round) sector(at, turnedLeft(outwards), std::numbers::pi);
    if (stroke_.end != Stroke::Square) return;
    PointF side = turnedLeft(outwards) * half_, further = outwards * half_;
    polygon({at + side, at + side + further, at - side + further, at - side});
  }

  void draw(const std::vector<PointF>& line, bool closed) {
    if (line.size() < 2) {
      // A single point has no direction: round ends make it a full disc, other ends show nothing.
      if (stroke_.end == Stroke::Round) sector(line[0], {1, 0}, 2 * std::numbers::pi);
      return;
    }
    size_t last = line.size() - 1;
    PointF first, before;
    for (size_t i = 0; i < last; ++i) {
      PointF way = unit(line[i + 1] - line[i]), side = turnedLeft(way) * half_;
      polygon({line[i] + side, line[i + 1] + side, line[i + 1] - side, line[i] - side});
      if (i)
        corner(line[i], before, way);
      else
        first = way;
      before = way;
    }
    // The last point of a closed line equals the first, so the last and the first piece meet here
    // and no ends are drawn.
    if (closed) return corner(line[0], before, first);
    end(line[0], first * -1);
    end(line[last], before);
  }

  // Cuts the line into dashes. Far outside it only counts on.
  void dash() {
    // How far the line has come within one period of the pattern. It carries over from piece to
    // piece, so that dashes run on around corners.
    double phase = 0;
    std::vector<PointF> piece;
    auto lift = [&] {
      if (piece.size() > 1) draw(piece, false);
      piece.clear();
    };
    for (size_t i = 0; i + 1 < line_.size(); ++i) {
      PointF a = line_[i], way = line_[i + 1] - a;
      double length = std::hypot(way.x, way.y), from = 0, to = 1;
      // A piece out of sight is skipped whole: its length goes into the phase without cutting a
      // single dash. An infinite length makes the phase NaN, which is set back to 0 below.
      if (!std::isfinite(length) || !visible(a, way, from, to)) from = to = 1;
      if (from > 0) lift();
      phase = std::fmod(phase + from * length, period_);
      PointF start = a + way * from, along = unit(way);
      for (double at = 0, end = (to - from) * length; at < end;) {
        size_t index = 0;
        double rest = phase;
        while (index + 1 < stroke_.dashes.size() && rest >= stroke_.dashes[index])
          rest -= stroke_.dashes[index++];
        // With dashes 4, 2 and phase 5, `index` is 1 and `rest` 1, so the gap goes on for 1. The
        // minimum of 0.001 keeps the loop moving when rounding leaves next to nothing of a dash.
        double step = std::min(std::max(stroke_.dashes[index] - rest, 1e-3), end - at);
        if (index % 2) {
          lift();
        } else {
          if (piece.empty()) piece.push_back(start + along * at);
          piece.push_back(start + along * (at + step));
        }
        at += step;
        phase = std::fmod(phase + step, period_);
      }
      if (to < 1) lift();
      phase = std::fmod(phase + (1 - to) * length, period_);
      if (!std::isfinite(phase)) phase = 0;
    }
    lift();
  }

  // The part of a + t * way that lies near the bounds.
  bool visible(PointF a, PointF way, double& from, double& to) const {
    // Narrows from..to to the stretch in which one coordinate lies between `low` and `high`; a
    // coordinate that stands still is either inside throughout or not at all.
    auto cut = [&](double start, double speed, double low, double high) {
      if (speed == 0) return start >= low && start <= high;
      double enter = (low - start) / speed, leave = (high - start) / speed;
      if (enter > leave) std::swap(enter, leave);
      from = std::max(from, enter);
      to = std::min(to, leave);
      return from < to;
    };
    return cut(a.x, way.x, near_.left, near_.right) && cut(a.y, way.y, near_.top, near_.bottom);
  }

  const Stroke& stroke_;
  double half_, period_ = 0;
  RectF near_;
  Path& to_;
  std::vector<PointF> line_;
  bool closed_ = false;
};

}  // namespace

void Raster::addStroke(const Path& path, const Stroke& stroke) {
  Path area;
  {
    // The inner block must end before `area` is used, since the destructor adds the last open
    // line.
    Stroker stroker(stroke, bounds_, area);
    flatten(path, {}, stroker);
  }
  add(area);
}

}  // namespace vr
