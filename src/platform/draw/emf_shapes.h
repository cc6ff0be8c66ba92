// The lines and shapes of enhanced metafiles: drawn at once, or collected into a path that is drawn later.
#pragma once
#include <cmath>
#include <numbers>

#include "platform/draw/dc_state.h"
#include "platform/draw/emf_records.h"
#include "platform/draw/metafile_stage.h"

namespace vr {

// Each handler turns the bytes of one record into a Path or a call to dc_. Shapes that stand alone
// go through outline(), lines that start at the current position through continueTo(), which also
// moves that position. Between beginPath() and endPath() both add to path_ instead of drawing;
// drawPath() or selectClipPath() then uses path_ up and empties it.
class EmfShapes : protected MetafileStage {
 protected:
  EmfShapes(CDC& dc, CDC::State& state) : MetafileStage(dc), s_(state), outerClip_(state.v.clip) {}

  static Point pointAt(const Bytes& r, size_t at) { return {limited(r.i32(at)), limited(r.i32(at + 4))}; }
  // Right and bottom of shapes lie inside.
  static Rect shapeAt(const Bytes& r) {
    // The corners are put in order before 1 is added. A record from 10 to 4 gives 4 to 11; adding
    // first would give 5 to 10.
    Rect b = rectAt(r, 8).normalized();
    return {b.left, b.top, b.right + 1, b.bottom + 1};
  }
  static Color colorAt(const Bytes& r, size_t at) { return Color(r.u32(at) & 0xFFFFFF); }

  // Draws at once, or adds the path to the one that is collected.
  template <class Draw>
  void outline(const Path& path, Draw draw) {
    if (collecting_)
      path_.add(path, {});
    else
      draw();
  }
  static PointF exact(Point p) { return {double(p.x), double(p.y)}; }
  static RectF exact(const Rect& r) {
    return {double(r.left), double(r.top), double(r.right), double(r.bottom)};
  }

  // A line that goes on from where the last one ended.
  void continueTo(const Path& path, Point end) {
    // The given path must begin with a move to the current position, because its first verb and
    // point are dropped here. If path_ is empty or its last figure is closed, there is nothing to
    // go on from, so a new figure is started at that position first.
    if (collecting_) {
      if (path_.empty() || path_.verbs.back() == Path::Close) path_.moveTo(exact(dc_.GetCurrentPosition()));
      // The first point, to which the path moves, is where path_ stands.
      path_.verbs.insert(path_.verbs.end(), path.verbs.begin() + 1, path.verbs.end());
      path_.points.insert(path_.points.end(), path.points.begin() + 1, path.points.end());
    } else {
      dc_.DrawPath(path, false);
    }
    // Moved in both modes, since the next record reads its start from dc_, and not before the
    // lines above, which still need the old position.
    dc_.MoveTo(end);
  }

  // A record of a line, polygon or curve has the number of its points at 24, and the points from 28 on. One
  // of several has their number at 24, that of all points at 28, each one's from 32 on, and then the points.
  // Coordinates take 4 bytes each, in "small" records 2.
  std::vector<Point> pointsAt(const Bytes& r, size_t at, size_t count, bool small) const {
    size_t size = small ? 4 : 8;
    // The division keeps a huge count from overflowing, and the first test keeps the subtraction
    // from wrapping. With 44 bytes, points from 28 on and 8 bytes each, 2 points fit; a count of 3
    // gives an empty list, just as a count of 0 does.
    if (at > r.size() || count > (r.size() - at) / size) return {};
    std::vector<Point> points(count);
    for (Point& p : points) {
      p = small ? Point{r.i16(at), r.i16(at + 2)} : pointAt(r, at);
      at += size;
    }
    return points;
  }
  // Bits that are combined into the Kind of poly() and polyPoly(). Closed also decides whether the
  // path is filled.
  enum PolyKind { Closed = 1, Curves = 2, Continues = 4, Small = 8 };
  static Path pathOf(const std::vector<Point>& points, int kind) {
    Path path;
    if (points.empty()) return path;
    path.moveTo(exact(points[0]));
    // After the first point each curve takes three more, and one or two left over are ignored: 7
    // points make two curves, 6 make one.
    if (kind & Curves)
      for (size_t i = 1; i + 2 < points.size(); i += 3)
        path.curveTo(exact(points[i]), exact(points[i + 1]), exact(points[i + 2]));
    else
      for (size_t i = 1; i < points.size(); ++i) path.lineTo(exact(points[i]));
    if (kind & Closed) path.close();
    return path;
  }

  template <int Kind>
  void poly(const Bytes& r) {
    std::vector<Point> points = pointsAt(r, 28, r.u32(24), Kind & Small);
    if (points.empty()) return;
    // Such a record leaves out its starting point, so the current position is put in front. Three
    // points with Curves thus make one whole curve.
    if (Kind & Continues) {
      Point end = points.back();
      points.insert(points.begin(), dc_.GetCurrentPosition());
      return continueTo(pathOf(points, Kind), end);
    }
    Path path = pathOf(points, Kind);
    outline(path, [&] {
      if (!(Kind & (Closed | Curves))) return dc_.Polyline(points);
      dc_.DrawPath(path, Kind & Closed);
    });
  }
  template <int Kind>
  void polyPoly(const Bytes& r) {
    uint32_t count = r.u32(24);
    if (count > (r.size() - 32) / 4) return;
    // The points begin behind the table of lengths: with 3 figures at 32 + 3 * 4 = 44.
    size_t at = 32 + size_t(count) * 4;
    Path all;
    for (uint32_t i = 0; i < count; ++i) {
      uint32_t length = r.u32(32 + 4 * i);
      std::vector<Point> points = pointsAt(r, at, length, Kind & Small);
      // A length that does not fit into the record comes back as an empty list. Nothing has been
      // drawn by then, as the figures are drawn together at the end. A length of 0 passes and adds
      // nothing.
      if (points.size() != length) return;
      all.add(pathOf(points, Kind), {});
      at += size_t(length) * (Kind & Small ? 4 : 8);
    }
    outline(all, [&] { dc_.DrawPath(all, Kind & Closed); });
  }
  template <bool Small16>
  void polyDraw(const Bytes& r) {
    enum { CloseIt = 1, LineTo = 2, CurveTo = 4, Start = 6 };
    std::vector<Point> points = pointsAt(r, 28, r.u32(24), Small16);
    // One byte for each point follows the points: for 3 small ones from 28 + 3 * 4 = 40 on.
    size_t types = 28 + points.size() * (Small16 ? 4 : 8);
    Path path;
    path.moveTo(exact(dc_.GetCurrentPosition()));
    for (size_t i = 0; i < points.size(); ++i) {
      int type = r.u8(types + i) & ~CloseIt;
      if (type == Start) {
        path.moveTo(exact(points[i]));
      } else if (type == CurveTo && i + 2 < points.size()) {
        path.curveTo(exact(points[i]), exact(points[i + 1]), exact(points[i + 2]));
        // Now i stands at the last of the curve's three points, whose byte tells below whether the
        // figure closes. If fewer than three points are left, they become lines.
        i += 2;
      } else {
        path.lineTo(exact(points[i]));
      }
      if (r.u8(types + i) & CloseIt) path.close();
    }
    if (points.empty()) return;
    outline(path, [&] { dc_.DrawPath(path, false); });
    dc_.MoveTo(points.back());
  }

  void moveTo(const Bytes& r) {
    // The position of dc_ and the path must move together, because continueTo() takes the start of
    // a new figure from dc_.
    dc_.MoveTo(pointAt(r, 8));
    if (collecting_) path_.moveTo(exact(pointAt(r, 8)));
  }
  void lineTo(const Bytes& r) {
    Point to = pointAt(r, 8);
    if (collecting_) return continueTo(pathOf({dc_.GetCurrentPosition(), to}, 0), to);
    dc_.LineTo(to);
  }
  void rectangle(const Bytes& r) {
    Path path;
    path.addRect(exact(shapeAt(r)));
    outline(path, [&] { dc_.Rectangle(shapeAt(r)); });
  }
  void roundRect(const Bytes& r) {
    Path path;
    Size corner{limited(r.i32(24)), limited(r.i32(28))};
    path.addRoundRect(exact(shapeAt(r)), std::abs(corner.cx), std::abs(corner.cy));
    outline(path, [&] { dc_.RoundRect(shapeAt(r), corner); });
  }
  void ellipse(const Bytes& r) {
    Path path;
    path.addEllipse(exact(shapeAt(r)));
    outline(path, [&] { dc_.Ellipse(shapeAt(r)); });
  }

  // Arcs run counter-clockwise as they are seen, unless the metafile turns them.
  enum ArcKind { OpenArc, ArcFromLine, ChordArc, PieArc };
  template <ArcKind Kind>
  void arc(const Bytes& r) {
    RectF b = exact(rectAt(r, 8).normalized());
    PointF centre{(b.left + b.right) / 2, (b.top + b.bottom) / 2};
    auto angle = [&](size_t at) {
      PointF d = exact(pointAt(r, at)) - centre;
      // Each distance is multiplied by the other side of the box, which undoes the stretching of
      // the ellipse; y is negated because it grows downwards. In a box of 200 by 100 the corner at
      // the upper right gives atan2(50 * 200, 100 * 100), which is 45 degrees. The minimum of 1
      // keeps a flat box from losing a direction.
      return std::atan2(-d.y * std::max(b.width(), 1.0), d.x * std::max(b.height(), 1.0));
    };
    constexpr double kTurn = 2 * std::numbers::pi;
    double from = angle(24), sweep = angle(32) - from;
    bool mirrored = s_.toDevice.determinant() < 0;
    // The difference of two angles may have the wrong sign for the direction, and a full turn
    // mends it: from 90 to 0 degrees is -90, which counter-clockwise becomes 270. Equal angles
    // give the whole ellipse. A mirroring transform swaps the directions.
    if (clockwise_ == mirrored && sweep <= 0) sweep += kTurn;
    if (clockwise_ != mirrored && sweep >= 0) sweep -= kTurn;
    Path path;
    if (Kind == PieArc) path.moveTo(centre);
    if (Kind == ArcFromLine) path.moveTo(exact(dc_.GetCurrentPosition()));
    path.addArc(b, from, sweep);
    PointF end = path.points.back();
    if (Kind == PieArc || Kind == ChordArc) path.close();
    if (Kind == ArcFromLine)
      return continueTo(path, {limited(std::llround(end.x)), limited(std::llround(end.y))});
    outline(path, [&] { dc_.DrawPath(path, Kind != OpenArc); });
  }
  void angleArc(const Bytes& r) {
    Point c = pointAt(r, 8);
    double radius = limited(r.u32(16)), start = r.f32(20), sweep = r.f32(24);
    // Written as a negated test so that NaN is turned away too, since it fails every comparison.
    if (!(std::abs(start) <= 3600 && std::abs(sweep) <= 3600)) return;
    Path path;
    path.moveTo(exact(dc_.GetCurrentPosition()));
    path.addArc({c.x - radius, c.y - radius, c.x + radius, c.y + radius}, start * std::numbers::pi / 180,
                sweep * std::numbers::pi / 180);
    PointF end = path.points.back();
    continueTo(path, {limited(std::llround(end.x)), limited(std::llround(end.y))});
  }

  void beginPath(const Bytes&) {
    collecting_ = true;
    path_.clear();
  }
  // path_ stays as it is, for the drawPath() or selectClipPath() that follows.
  void endPath(const Bytes&) { collecting_ = false; }
  void closeFigure(const Bytes&) {
    if (collecting_ && !path_.empty()) path_.close();
  }
  template <bool Fill, bool Line>
  void drawPath(const Bytes&) {
    dc_.DrawPath(path_, Fill, Line);
    path_.clear();
  }
  // Modes other than these two leave the clip as it is.
  void selectClipPath(const Bytes& r) {
    // Copy first goes back to the clip from the time of construction, so the new one replaces
    // earlier clips but cannot reach beyond that one. And narrows the clip that is set now.
    if (r.u32(8) == emf::Copy) s_.v.clip = outerClip_;
    if (r.u32(8) == emf::Copy || r.u32(8) == emf::And) dc_.IntersectClipPath(path_);
    path_.clear();
  }

  CDC::State& s_;
  std::shared_ptr<const Clip> outerClip_;  // what the picture may draw on at all
  bool collecting_ = false, clockwise_ = false;
  Path path_;
};

}  // namespace vr
