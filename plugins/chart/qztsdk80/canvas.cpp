/*
 * Collects the shapes of a chart in drawing order and hands them over as a finished layout. Areas,
 * lines and markers are appended as they come, whereas a text is added only if its place is still
 * free, and then occupies it. Callers should therefore add the more important texts first, and
 * call finish() last, as it empties the canvas.
 */
#include "plugins/chart/qztsdk80/canvas.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "plugins/chart/qztsdk80/texts.h"

namespace vr::chartEngine {
namespace {

// Points: from a point to the text beside it, of an area's edge, by which paper reaches beyond its text at
// both ends, and the width below which an area's edge has the area's own colour.
constexpr double kTextGap = 2, kEdgeWidth = .4, kPaperEdge = 1, kNarrow = 1.5;

}  // namespace

void Canvas::addArea(ChartElement element, Path path, const Area& area, Clipped clipped) {
  const RectF box = path.bounds();
  // A dark edge would cover most of so thin an area. Paper, and areas with a hatch of 0 or more,
  // keep their usual edge.
  const bool isNarrow =
      std::min(box.width(), box.height()) < kNarrow && area.hatch < 0 && area.colour != kPaper;
  add({.element = element,
       .path = std::move(path),
       .area = area,
       .line = Line{isNarrow ? area.colour : edgeOf(area), kEdgeWidth},
       .isClipped = clipped == Clipped::ToFrame});
}
void Canvas::addLine(ChartElement element, Path path, const Line& line, Clipped clipped) {
  add({.element = element, .path = std::move(path), .line = line, .isClipped = clipped == Clipped::ToFrame});
}
void Canvas::addLine(ChartElement element, PointF from, PointF to, const Line& line, Clipped clipped) {
  addLine(element, linePath({from, to}), line, clipped);
}
Clipped Canvas::clippedIfOutside(const RectF& box) const {
  // A box that just touches the chart's border still fits.
  const bool fits = box.left >= 0 && box.top >= 0 && box.right <= width() && box.bottom <= height();
  return fits ? Clipped::No : Clipped::ToFrame;
}
void Canvas::addMarker(ChartElement element, PointF at, const Look& look, double size) {
  if (look.marker == kNoMarker) return;
  Path path = markerPath(look.marker, at, size);
  const RectF box = path.bounds();
  markers_.push_back(box);
  addArea(element, std::move(path), look.area, clippedIfOutside(box));
}

bool Canvas::addText(ChartElement element, std::string_view text, const FontSpec& font, PointF point,
                     PointF side, double angle) {
  return addText(element, placedText(text, font, point, side, angle));
}
bool Canvas::addText(ChartElement element, Text text) {
  // Empty texts and those of blanks alone are refused before they can occupy a place.
  if (text.text.find_first_not_of(' ') == text.text.npos || !places_.isFree(text)) return false;
  // The place must be taken before the next line moves the text away.
  places_.take(text);
  add({.element = element, .text = std::move(text)});
  return true;
}

bool Canvas::addTextOnPaper(ChartElement element, Text text) {
  auto corners = text.corners();  // 0 and 3 where the text begins, 1 and 2 where it ends
  // One point along the text's direction: for a text 20 wide, (20, 0) / 20 gives (1, 0), and the
  // paper becomes 22 wide. The lower bound avoids a division by zero.
  const PointF edge = (corners[1] - corners[0]) * (kPaperEdge / std::max(text.width, kPaperEdge));
  for (size_t i = 0; i < corners.size(); ++i) corners[i] = corners[i] + edge * (i == 0 || i == 3 ? -1 : 1);
  // The index at which the text will land. The paper is inserted there once the text has been
  // accepted, which pushes the text one place to the front; a refused text leaves no paper behind.
  const size_t behind = layout_.shapes.size();
  if (!addText(element, std::move(text))) return false;
  Shape paper{.element = element, .path = polygonPath({corners[0], corners[1], corners[2], corners[3]})};
  paper.area = Area{kPaper};
  layout_.shapes.insert(layout_.shapes.begin() + ptrdiff_t(behind), std::move(paper));
  return true;
}

// Moves the shapes out, so the canvas must not be used for drawing afterwards.
std::shared_ptr<const Layout> Canvas::finish(const RectF& frame) {
  layout_.frame = frame;
  return std::make_shared<const Layout>(std::move(layout_));
}

Text textOf(std::string_view text, const FontSpec& font, double angle) {
  const TextSize size = measure(text, font);
  return {std::string(text), font, {}, angle, size.width, size.ascent, size.descent};
}

Text placedText(std::string_view text, const FontSpec& font, PointF point, PointF side, double angle) {
  Text placed = textOf(text, font, angle);
  const double turn = angle * std::numbers::pi / 180, c = std::cos(turn), s = std::sin(turn),
               height = placed.ascent + placed.descent;
  // Half the size of the upright box round the turned text. At 90 degrees, a text 40 wide and 10
  // high has {5, 20}.
  const PointF half{(std::abs(c) * placed.width + std::abs(s) * height) / 2,
                    (std::abs(s) * placed.width + std::abs(c) * height) / 2};
  // A side of 0 drops both the half and the gap, which centres the text on the point in that
  // direction.
  const PointF middle{point.x + side.x * (half.x + kTextGap), point.y + side.y * (half.y + kTextGap)};
  // y grows downwards, so a counter-clockwise turn needs the minus.
  const PointF along{c, -s}, down{s, c};
  // Goes from the middle to the start of the baseline. In the example above, with side {1, 0},
  // ascent 8 and descent 2, the middle is 7 to the right of the point and the start is 10 to the
  // right and 20 below.
  placed.at = middle - along * (placed.width / 2) + down * ((placed.ascent - placed.descent) / 2);
  return placed;
}

Path rectPath(const RectF& box) {
  Path path;
  path.addRect(box);
  return path;
}
Path linePath(std::initializer_list<PointF> points) {
  Path path;
  // Only the first point finds the path empty and starts it; the others draw on from there.
  for (const PointF& p : points) path.empty() ? path.moveTo(p) : path.lineTo(p);
  return path;
}
Path polygonPath(std::initializer_list<PointF> points) {
  Path path = linePath(points);
  path.close();
  return path;
}

}  // namespace vr::chartEngine
