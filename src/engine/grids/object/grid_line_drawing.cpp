#include "engine/grids/object/grid_lines.h"
#include "framework/draw/draw_context.h"
#include "report/formats/highlighting.h"
#include "report/formats/line_pen.h"

namespace vr {
namespace {

constexpr Color kWhite = rgb(255, 255, 255);

// A line lies before the edge that it marks: it ends on that edge's pixel, and has the same thickness
// wherever it stands. That is why a line that meets it must know its width.
int32_t pixelBefore(Axis axis, const QMDrawContext& context, int32_t edge, int32_t width) {
  const Point at = context.TwipsToDevice(pointOf(axis, edge, 0));
  if (!width) return along(axis, at);
  const Size size = context.TwipsSizeToDevice({width, width});
  return along(axis, at) - std::max(along(axis, size), 1);
}

}  // namespace

void drawGridLines(QMDrawContext& context, std::span<const GridLine> lines, const RDGridLines& looks,
                   Point offset, const GridLineColours& colours) {
  CDC& dc = *context.GetDC();
  const bool opaque = dc.SetBkOpaque(false);  // between dashes
  for (const GridLine& line : lines) {
    const RDGridLineFormat& look = looks.GetLine(line.kind);
    const Color colour = colours.all                       ? *colours.all
                         : !look.drawn && colours.notDrawn ? *colours.notDrawn
                                                           : look.colour;
    if (colour == kNoColour) continue;
    const Rect at = line.rect.moved(offset);
    const Axis parted = partedBy(line.kind), way = other(parted);
    const auto sides = along(parted, at), ends = along(way, at);
    Rect r;
    along(parted, r).begin = pixelBefore(parted, context, sides.end, sides.length());
    along(parted, r).end = pixelBefore(parted, context, sides.end, 0);
    along(way, r).begin = pixelBefore(way, context, ends.begin + line.start, line.start);
    along(way, r).end = pixelBefore(way, context, ends.end + line.stop, line.stop);
    if (sides.length()) {
      dc.FillRect(r, {BrushStyle::Solid, colour});
      continue;
    }
    if (!line.stop) ++along(way, r).end;  // also the pixel of the line that it meets
    auto draw = [&](const Pen& pen) {
      const Pen before = dc.SelectPen(pen);
      dc.MoveTo({r.left, r.top});
      dc.LineTo({r.right, r.bottom});
      dc.SelectPen(before);
    };
    // White hides what was drawn here before, which else would show between the dashes.
    if (rowOf(line.kind).totalOnly) draw({PenStyle::Solid, 0, kWhite});
    draw({PenStyleFromLineStyle(look.GetStyle()), 0, colour});
  }
  dc.SetBkOpaque(opaque);
}

void fillGridBackground(QMDrawContext& context, const Rect& area, Size linesBeyond, Color colour,
                        bool hatched) {
  if (colour == kNoColour) return;
  constexpr uint8_t kRising = 3;  // a value of Brush::hatch
  const Point begin = context.TwipsToDevice(area.topLeft());
  const Rect r{begin.x, begin.y,
               pixelBefore(Axis::Columns, context, area.right + linesBeyond.cx, linesBeyond.cx),
               pixelBefore(Axis::Rows, context, area.bottom + linesBeyond.cy, linesBeyond.cy)};
  const Brush brush =
      hatched ? Brush{BrushStyle::Hatched, colour, kRising} : Brush{BrushStyle::Solid, colour};
  if (!r.empty()) context.GetDC()->FillRect(r, brush);
}

}  // namespace vr
