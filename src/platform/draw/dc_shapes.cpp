// Lines, areas and pictures.
#include <cmath>
#include <numbers>

#include "platform/base/enum_size.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/dc_state.h"

namespace vr {
namespace {

// Turns shapes, lines and pictures in logical units into device units and hands them to the target
// with a Fill, a Stroke or a placing Transform. State holds the shared steps: device() converts,
// fill() and stroke() drop what would draw nothing and translate brush and pen. Where a shape has
// both an area and a line, the area is filled first so that the line lies on top. Much of the
// arithmetic places edges on whole units and lines in the middle of them; displays, recordings and
// other targets differ in this.
constexpr int kDotsPerInch = 96;  // in which patterns and dashes are thought

// The patterns of hatched brushes, as Brush::hatch counts them.
constexpr uint8_t kHatches[6][8] = {
    {0, 0, 0, 0xFF, 0, 0, 0, 0},
    {0x08, 0x08, 0x08, 0x08, 0x08, 0x08, 0x08, 0x08},
    {0x80, 0x40, 0x20, 0x10, 0x08, 0x04, 0x02, 0x01},
    {0x01, 0x02, 0x04, 0x08, 0x10, 0x20, 0x40, 0x80},
    {0x08, 0x08, 0x08, 0xFF, 0x08, 0x08, 0x08, 0x08},
    {0x81, 0x42, 0x24, 0x18, 0x18, 0x24, 0x42, 0x81},
};

// Every other pixel: what follows the mouse or shows the focus.
constexpr uint8_t kHalf[8] = {0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA};

struct DashStyle {
  PenStyle style;
  int count;
  double lengths[6];  // line, gap, ... in cells of a pattern, or in thirds of a thick line's width
};
// Pen styles without a row here are stroked without dashes. A Dash paints 18 and leaves 6, so it
// repeats after 24.
constexpr DashStyle kDashStyles[] = {
    {PenStyle::Dash, 2, {18, 6}},
    {PenStyle::Dot, 2, {3, 3}},
    {PenStyle::DashDot, 4, {9, 6, 3, 6}},
    {PenStyle::DashDotDot, 6, {9, 3, 3, 3, 3, 3}},
};

// A raster operation of three inputs without the picture, as one of two: of pen or brush and what is there.
int withoutPicture(uint32_t operation) {
  uint32_t table = operation >> 16 & 0xFF;            // a bit for each brush * 4 + picture * 2 + present
  // Bits 0 and 1 stay and bits 4 and 5 move to 2 and 3. PATINVERT has the table 0x5A: 2 + 4 + 1 is
  // 7, R2_XORPEN.
  return int(1 + ((table & 3) | (table >> 2 & 12)));  // the rows without a picture; R2 codes begin with 1
}

Path rectPath(const RectF& r) {
  Path path;
  path.addRect(r);
  return path;
}

}  // namespace

double CDC::State::unit() const {
  // Rounded to a whole number and at least 1: a factor of 1.5 gives 2, one of 1.25 gives 1.
  return std::max(1.0, std::floor(info.toPixels.a + 0.5));
}

double CDC::State::cell() const {
  // At 192 dots per inch a cell is two units; below 96 it stays one.
  return unit() * std::max(1.0, info.dpiX / double(kDotsPerInch));
}

Fill CDC::State::fillOf(const Brush& brush) const {
  Fill f;
  f.color = brush.color;
  f.evenOdd = !v.winding;
  if (brush.style == BrushStyle::Solid) return f;
  f.solid = false;
  f.back = v.backColor;
  f.origin = {double(v.brushOrg.x), double(v.brushOrg.y)};
  f.cell = cell();
  if (brush.style == BrushStyle::Hatched) {
    // Larger numbers count as 5, which keeps the index inside kHatches.
    f.hatch = std::min<int>(brush.hatch, 5);
    f.opaque = v.opaque;
    std::copy_n(kHatches[f.hatch], 8, f.pattern);
  } else {
    f.color = v.textColor;
    // A Fill paints 1 bits in its colour, while a Brush gives the text colour to 0 bits, so each
    // row is inverted: 0x0F becomes 0xF0.
    std::transform(brush.pattern, brush.pattern + 8, f.pattern, [](uint8_t row) { return uint8_t(~row); });
  }
  return f;
}

Path CDC::State::device(const Path& logical) const {
  Path result;
  result.add(logical, toDevice);
  // Only an upright path is moved to whole units; others keep their fractions.
  if (result.isUpright())
    for (PointF& p : result.points) p = onUnit(p);
  return result;
}

void CDC::State::fill(const Path& area, const Brush& brush, int rop2) {
  if (brush.style == BrushStyle::Null || rop2 == R2_NOP || area.empty()) return;
  Fill f = fillOf(brush);
  f.operation = rop2;
  out().fill(area, f);
}

void CDC::State::fill(const RectF& r, const Fill& f) {
  if (r.right <= r.left || r.bottom <= r.top) return;
  // This overwrites the path member, which strokeLine also builds its line in. Don't call it while
  // that line is still needed.
  path.clear();
  path.addRect(r);
  out().fill(path, f);
}

double CDC::State::penWidth() const {
  constexpr double kWidest = 1e6;
  // A pen of 3 at a scale of 1.5 is 4.5 wide, and 5 on a display. Width 0 becomes one unit, except
  // in a recording, where it stays 0.
  double width = std::clamp(std::abs(double(v.pen.width)) * scaleX, 0.0, kWidest);
  if (info.technology == DeviceInfo::Recording) return width;
  return std::max(unit(), info.technology == DeviceInfo::Display ? std::floor(width + 0.5) : width);
}

PointF CDC::State::middle() const {
  if (info.technology == DeviceInfo::Recording) return {};
  // A display's lines cover whole pixels: one that is wider than a unit by an odd number moves half a pixel.
  const double half = unit() / 2;
  const bool between = info.technology == DeviceInfo::Display && int64_t(penWidth() - unit()) % 2 != 0;
  return between ? PointF{half - 0.5, half - 0.5} : PointF{half, half};
}

// In a recording a unit may become many; there the box counts.
double CDC::State::lastUnit() const {
  return info.technology == DeviceInfo::Recording ? 0 : unit();
}
RectF CDC::State::lineIn(const RectF& box) const {
  PointF m = middle();
  // A box from 10 to 20 with a pen and unit of 1 gives 10.5 to 19.5 on a display, so the line's
  // outer edges meet the box.
  return {box.left + m.x, box.top + m.y, box.right - lastUnit() + m.x, box.bottom - lastUnit() + m.y};
}

void CDC::State::stroke(const Path& line) {
  if (v.pen.style == PenStyle::Null || v.rop2 == R2_NOP || line.empty()) return;
  constexpr Stroke::End kEnds[] = {Stroke::Round, Stroke::Square, Stroke::Flat};
  constexpr Stroke::Join kJoins[] = {Stroke::Rounded, Stroke::Bevel, Stroke::Miter};
  // The pen's enums index these tables, so a new value needs an entry at the same place.
  static_assert(std::size(kEnds) == enumSize<PenEnd>() && std::size(kJoins) == enumSize<PenJoin>());
  Stroke s;
  s.color = v.pen.color;
  s.width = penWidth();
  s.operation = v.rop2;
  if (s.width > unit() || info.technology == DeviceInfo::Recording) {
    s.end = kEnds[int(v.pen.end)];
    s.join = v.pen.style == PenStyle::InsideFrame ? Stroke::Miter : kJoins[int(v.pen.join)];
  } else {
    s.miterLimit = 2;  // a square corner is whole, a sharp one does not grow a thorn
  }
  double lengths[6];
  for (auto& row : kDashStyles) {
    if (row.style != v.pen.style) continue;
    // The gaps get the background colour from an undashed line below. It must come before s.dashes
    // is set.
    if (v.opaque) {
      s.color = v.backColor;
      out().stroke(line, s);
      s.color = v.pen.color;
    }
    double unit = std::max(cell(), s.width / 3);
    std::transform(row.lengths, row.lengths + row.count, lengths, [unit](double l) { return l * unit; });
    // The dashes refer to lengths, which is declared outside the loop to last until the final
    // stroke.
    s.dashes = {lengths, size_t(row.count)};
    s.style = row.style;
    s.end = Stroke::Flat;
  }
  out().stroke(line, s);
}

// Lines

Point CDC::MoveTo(Point p) {
  return std::exchange(s_->v.position, p);
}
Point CDC::GetCurrentPosition() const {
  return s_->v.position;
}

// A thin line covers its first unit but not its last, so that the next one can begin there: its middle line
// moves half a unit back along its longer axis.
static void strokeLine(CDC::State& s, const Point* points, size_t count) {
  bool upright = s.info.technology == DeviceInfo::Display;
  // One slanted piece is enough to leave the whole line off the whole units.
  for (size_t i = 1; upright && i < count; ++i)
    upright = points[i].x == points[i - 1].x || points[i].y == points[i - 1].y;
  auto at = [&](size_t i) {
    PointF p = s.device(points[i]);
    return (upright ? s.onUnit(p) : p) + s.middle();
  };
  auto half = [&](PointF from, PointF to) {
    PointF way = to - from;
    double longer = std::max(std::abs(way.x), std::abs(way.y));
    // A line without length has no direction; answering zero avoids a division by zero.
    return longer ? way * (s.unit() / 2 / longer) : PointF{};
  };
  bool thin = s.penWidth() <= s.unit() && s.info.technology != DeviceInfo::Recording;
  Path& path = s.path;
  path.clear();
  // From 0 to 10 with a unit of 1, the middle line runs from 0.5 to 10.5 and is moved back to 0 to
  // 10: units 0 to 9 are covered.
  path.moveTo(at(0) - (thin ? half(at(0), at(1)) : PointF{}));
  for (size_t i = 1; i + 1 < count; ++i) path.lineTo(at(i));
  PointF last = at(count - 1), before = at(count - 2);
  // A thin line to its own start draws nothing; a wide one is still passed on. Callers must give
  // at least two points, as count - 2 is read above.
  if (thin && last == before && count == 2) return;
  path.lineTo(last - (thin ? half(before, last) : PointF{}));
  s.stroke(path);
}

void CDC::LineTo(Point p) {
  Point points[] = {s_->v.position, p};
  strokeLine(*s_, points, 2);
  s_->v.position = p;
}

void CDC::Polyline(const std::vector<Point>& points) {
  if (points.size() > 1) strokeLine(*s_, points.data(), points.size());
}

// Areas

void CDC::Polygon(const std::vector<Point>& points) {
  if (points.size() < 2) return;
  Path path;
  path.moveTo({double(points[0].x), double(points[0].y)});
  for (size_t i = 1; i < points.size(); ++i) path.lineTo({double(points[i].x), double(points[i].y)});
  path.close();
  DrawPath(path, true);
}

void CDC::DrawPath(const Path& logical, bool fill, bool stroke) {
  Path area = s_->device(logical);
  if (fill) s_->fill(area, s_->v.brush, s_->v.rop2);
  if (!stroke) return;
  // The points move to the middle of their units only after filling, so the area keeps its edges
  // on the unmoved points.
  for (PointF& p : area.points) p = p + s_->middle();
  s_->stroke(area);
}

// Shapes in a box. The line runs inside it: right and bottom lie outside. Without a line the area is a unit
// smaller.
template <class Build>
static void drawInBox(CDC::State& s, Rect r, Build build) {
  RectF box =
      s.isUpright() ? s.device(r) : RectF{double(r.left), double(r.top), double(r.right), double(r.bottom)};
  if (box.right <= box.left || box.bottom <= box.top) return;
  const Pen& pen = s.v.pen;
  Path area, line;
  // A turned box stays in logical units until the shape is built, and only then is the path
  // transformed. The corrections by units below don't apply to it.
  if (!s.isUpright()) {
    Path logical;
    build(logical, box);
    area.add(logical, s.toDevice);
    s.fill(area, s.v.brush, s.v.rop2);
    return s.stroke(area);
  }
  if (pen.style == PenStyle::Null) {
    box.right -= s.lastUnit();
    box.bottom -= s.lastUnit();
    if (box.right <= box.left || box.bottom <= box.top) return;
    build(area, box);
    return s.fill(area, s.v.brush, s.v.rop2);
  }
  double width = s.penWidth();
  RectF at = s.lineIn(box);
  if (pen.style == PenStyle::InsideFrame && width > 1) {
    // A pen of 4 in a box from 0 to 10 is centred on 2 and 8, so it stays inside. A pen wider than
    // the box is held to half its smaller side.
    double half = std::min({width, box.width(), box.height()}) / 2;
    at = {box.left + half, box.top + half, box.right - half, box.bottom - half};
  }
  build(line, at);
  // Where the line covers what is below it, the area may reach under it. Elsewhere the two must not meet.
  RectF ignored, inner = line.isRect(ignored) ? box : at;
  // Other operations depend on what is there, so a unit drawn twice would show. For a line from
  // 10.5 to 19.5 that is 1 wide, the area shrinks to 11 to 19.
  if (s.v.rop2 != R2_COPYPEN)
    inner = {at.left + width / 2, at.top + width / 2, at.right - width / 2, at.bottom - width / 2};
  if (inner.right > inner.left && inner.bottom > inner.top) {
    build(area, inner);
    s.fill(area, s.v.brush, s.v.rop2);
  }
  s.stroke(line);
}

void CDC::Rectangle(Rect r) {
  drawInBox(*s_, r, [](Path& path, const RectF& box) { path.addRect(box); });
}
void CDC::RoundRect(Rect r, Size corner) {
  double w = std::abs(corner.cx), h = std::abs(corner.cy);
  // drawInBox passes a box in device units when upright, otherwise in logical ones; the corner
  // must be in the same units.
  if (s_->isUpright()) {
    w *= s_->scaleX;
    h *= s_->scaleY;
  }
  drawInBox(*s_, r, [=](Path& path, const RectF& box) { path.addRoundRect(box, w, h); });
}
void CDC::Ellipse(Rect r) {
  drawInBox(*s_, r, [](Path& path, const RectF& box) { path.addEllipse(box); });
}

enum class ArcKind { Open, Chord, Pie };
static void drawArc(CDC::State& s, Rect r, Point start, Point end, ArcKind kind) {
  RectF box = s.device(r);
  if (box.right <= box.left || box.bottom <= box.top) return;
  box = s.lineIn(box);
  PointF centre{(box.left + box.right) / 2, (box.top + box.bottom) / 2};
  auto angle = [&](Point p) {  // as if the ellipse were stretched to a circle
    PointF d = s.device(p) - centre;
    // Device y grows downwards, so it is negated and angles run counterclockwise. In a box of 200
    // x 100 the upper right corner is 100 right and 50 up of the centre, which gives 45 degrees.
    return std::atan2(-d.y * std::max(box.width(), 1.0), d.x * std::max(box.height(), 1.0));
  };
  double from = angle(start), sweep = angle(end) - from;
  // The same start and end gives the whole ellipse; from 90 to 0 degrees the sweep is 270.
  if (sweep <= 0) sweep += 2 * std::numbers::pi;
  Path path;
  // The centre must come before the arc; close() then adds the side that leads back to it.
  if (kind == ArcKind::Pie) path.moveTo(centre);
  path.addArc(box, from, sweep);
  if (kind != ArcKind::Open) {
    path.close();
    s.fill(path, s.v.brush, s.v.rop2);
  }
  s.stroke(path);
}
void CDC::Arc(Rect r, Point start, Point end) {
  drawArc(*s_, r, start, end, ArcKind::Open);
}
void CDC::Chord(Rect r, Point start, Point end) {
  drawArc(*s_, r, start, end, ArcKind::Chord);
}
void CDC::Pie(Rect r, Point start, Point end) {
  drawArc(*s_, r, start, end, ArcKind::Pie);
}

void CDC::FillRect(Rect r, const Brush& brush) {
  if (brush.style == BrushStyle::Null) return;
  if (s_->isUpright()) return s_->fill(s_->device(r), s_->fillOf(brush));
  Path area;
  area.add(rectPath({double(r.left), double(r.top), double(r.right), double(r.bottom)}), s_->toDevice);
  // Filling a rectangle ignores the context's raster operation and draws no line.
  s_->fill(area, brush, R2_COPYPEN);
}
void CDC::FillSolidRect(Rect r, Color color) {
  FillRect(r, {BrushStyle::Solid, color});
}

void CDC::FrameRect(Rect r, const Brush& brush) {
  if (brush.style == BrushStyle::Null) return;
  RectF b = s_->device(r);
  double line = s_->cell();
  Fill f = s_->fillOf(brush);
  // Where opposite sides would meet, the whole box is filled instead.
  if (b.width() <= 2 * line || b.height() <= 2 * line) return s_->fill(b, f);
  s_->fill({b.left, b.top, b.right, b.top + line}, f);
  s_->fill({b.left, b.bottom - line, b.right, b.bottom}, f);
  // The sides leave out the corners, which the strips above and below already cover.
  s_->fill({b.left, b.top + line, b.left + line, b.bottom - line}, f);
  s_->fill({b.right - line, b.top + line, b.right, b.bottom - line}, f);
}

void CDC::PatBlt(Rect r, uint32_t operation) {
  int rop2 = withoutPicture(operation);
  // These three results don't depend on the brush, so a Null brush doesn't stop them.
  bool needsBrush = rop2 != R2_BLACK && rop2 != R2_WHITE && rop2 != R2_NOT;
  if (rop2 == R2_NOP || (needsBrush && s_->v.brush.style == BrushStyle::Null)) return;
  Fill f = needsBrush ? s_->fillOf(s_->v.brush) : Fill{};
  f.operation = rop2;
  s_->fill(s_->device(r), f);
}
void CDC::InvertRect(Rect r) {
  PatBlt(r, DSTINVERT);
}

static void invertFrame(CDC::State& s, const RectF& outer, Size frame) {
  Fill f;
  f.solid = f.opaque = false;
  // Inverting only the pattern's pixels lets a second call with the same box and frame restore
  // what was there.
  f.operation = R2_NOT;
  f.cell = s.cell();
  std::copy_n(kHalf, 8, f.pattern);
  // Limited to half the box, so that the inner edges can't cross: 8 in a box 10 wide becomes 5.
  double x = std::min(frame.cx * f.cell, outer.width() / 2),
         y = std::min(frame.cy * f.cell, outer.height() / 2);
  RectF inner{outer.left + x, outer.top + y, outer.right - x, outer.bottom - y};
  // The four strips must not overlap, as a pixel inverted twice would be back to its old colour.
  s.fill({outer.left, outer.top, outer.right, inner.top}, f);
  s.fill({outer.left, inner.bottom, outer.right, outer.bottom}, f);
  s.fill({outer.left, inner.top, inner.left, inner.bottom}, f);
  s.fill({inner.right, inner.top, outer.right, inner.bottom}, f);
}
void CDC::DrawFocusRect(Rect r) {
  invertFrame(*s_, s_->device(r), {1, 1});
}
void CDC::DrawDragRect(const Rect* box, Size frame, const Rect* lastBox, Size lastFrame) {
  // lastBox and lastFrame must repeat the previous call exactly, or parts of the old frame remain.
  // Without box the frame is only taken away.
  if (lastBox) invertFrame(*s_, s_->device(*lastBox), lastFrame);
  if (box) invertFrame(*s_, s_->device(*box), frame);
}

// Pixels

static std::optional<Color> pixelAt(const CDC::State& s, Point p) {
  const PointF at = CDC::State::wholeUnits(s.device(p));
  // Clamped because converting a double beyond the range of int32_t is undefined.
  return s.target->pixel({int32_t(std::clamp(at.x, -1e9, 1e9)), int32_t(std::clamp(at.y, -1e9, 1e9))});
}

Color CDC::SetPixel(Point p, Color color) {
  // Read before the fill below overwrites it; if the target has no answer, the new colour is
  // returned.
  const Color previous = pixelAt(*s_, p).value_or(color);
  const Transform& toPixels = s_->info.toPixels;
  const PointF at = s_->device(p), from = s_->onUnit(at),
               to = s_->onUnit(at + PointF{toPixels.a, toPixels.d});
  Fill f;
  f.color = color;
  s_->fill({from.x, from.y, to.x, to.y}, f);
  return previous;
}
Color CDC::GetPixel(Point p) const {
  constexpr Color kNone{0xFFFFFFFF};
  return pixelAt(*s_, p).value_or(kNone);
}

void CDC::DrawBitmap(const Bitmap& bitmap, Rect to, Rect from, uint32_t operation) {
  Rect part = from.intersected({0, 0, bitmap.width(), bitmap.height()});
  if (part.empty() || !to.width() || !to.height()) return;
  if (part != from) {  // only what is there, where it belongs
    double x = double(to.width()) / from.width(), y = double(to.height()) / from.height();
    // A bitmap 100 wide, asked for 50 to 150 and drawn to 0 to 200, has a scale of 2. Only 50 to
    // 100 exists, so the right edge moves from 200 to 100.
    to = {int32_t(to.left + (part.left - from.left) * x), int32_t(to.top + (part.top - from.top) * y),
          int32_t(to.right - (from.right - part.right) * x),
          int32_t(to.bottom - (from.bottom - part.bottom) * y)};
  }
  // Maps the unit square to the target box. Negative widths or heights stay and mirror the
  // picture.
  Transform place{double(to.width()), 0, 0, double(to.height()), double(to.left), double(to.top)};
  place = place.then(s_->toDevice);
  if (s_->isUpright()) {
    // Both corners are rounded, rather than a corner and a size, so pictures that share an edge
    // also meet on the target.
    PointF a = s_->onUnit(place({0, 0})), b = s_->onUnit(place({1, 1}));
    place = {b.x - a.x, 0, 0, b.y - a.y, a.x, a.y};
    // A picture that was made for a fine screen keeps its pixels, wherever its edges are rounded to.
    const Transform own{double(part.width()), 0, 0, double(part.height()), a.x, a.y};
    const bool isFine = !(s_->info.toPixels == Transform{});
    // A picture 200 wide that would be stretched to 201 is placed at 200, provided its height is
    // as close.
    if (isFine && std::abs(place.a - own.a) <= 1 && std::abs(place.d - own.d) <= 1) place = own;
  }
  if (place.determinant()) s_->out().picture(bitmap, part, place, operation);
}

}  // namespace vr
