// The room that a border takes, and its lines. On the device there are three rectangles: the content with its
// gap, the one along which the inner of two lines runs, and the one of all other lines.
#include "framework/draw/draw_context.h"
#include "platform/base/enum_size.h"
#include "report/formats/border.h"
#include "report/formats/line_pen.h"

namespace vr {
namespace {

using V = RDAdornmentTypeInstance;

constexpr int32_t kThinLine = 20;  // twips; a square frame draws wider lines unbroken
// Files may hold it; it takes room on the device and draws nothing.
constexpr auto kUnknownLine = VRLineStyle(5);

// The sequence matters twice: stylesOf fills its array by it, and the opposite of a side is two
// places on, modulo four, which grown uses to mirror.
enum Side { Left, Top, Right, Bottom };
using Styles = std::array<VRLineStyle, 4>;

// A side that a page break cuts gets kOpenSide in place of its own style. hasLine rejects that
// value, so the side draws no line and asks for no room for one, without a change to the format.
Styles stylesOf(const V& v, const BorderDrawing& how = {}) {
  return {v.leftLineStyle, how.openTop ? kOpenSide : v.topLineStyle, v.rightLineStyle,
          how.openBottom ? kOpenSide : v.bottomLineStyle};
}

bool hasLine(VRLineStyle style) {
  return style != vrLSNoLine && style != kOpenSide;
}

bool hasLines(const V& v) {
  return hasLine(v.leftLineStyle) || hasLine(v.topLineStyle) || hasLine(v.rightLineStyle) ||
         hasLine(v.bottomLineStyle);
}

// Four sides without a line count as equal too, so a background alone can have round corners. A
// side cut by a page break differs from a visible style at the left, and such a piece is drawn
// square.
bool isRounded(const Styles& styles, Size corner) {
  return std::ranges::count(styles, styles[Left]) == 4 && styles[Left] != kUnknownLine && corner.cx &&
         corner.cy;
}

// Moves a side outwards by what `amount` returns for it, or inwards if that is negative. A left
// line of 20 turns a box from 100 to 200 into 80 to 200; mirrored, it gives 100 to 220.
template <class Amount>
Rect grown(Rect box, Amount amount, bool mirrored = false) {
  auto at = [&](Side side) -> int32_t {
    return amount(mirrored ? Side((side + 2) % 4) : side);
  };
  return {box.left - at(Left), box.top - at(Top), box.right + at(Right), box.bottom + at(Bottom)};
}

Rect withGap(const V& v, const Styles& styles, const Rect& content) {
  if (!v.keepsGap || (v.placement != BorderPlacement::Outside && v.placement != BorderPlacement::Inside))
    return content;
  // Inside, the frame shrinks into the content: with a line width of 40, a left edge at 1000 moves
  // to 1040; outside, it moves to 960.
  const int32_t gap = v.placement == BorderPlacement::Inside ? -v.GetGap() : v.GetGap();
  // A shadow lies on the right and below, and keeps the gap there even without a line.
  return grown(content,
               [&](Side side) { return hasLine(styles[side]) || (v.dropShadow && side >= Right) ? gap : 0; });
}

// Turns a border into device rectangles in one place, so that GetOuterDeviceRect and Draw agree to
// the pixel. A square background fills `gapped`, and the shadow begins at `outer`. The gap is
// added in twips before the conversion, the lines in pixels after it.
struct DeviceFrame {
  DeviceFrame(const V& v, const Rect& content, QMDrawContext& context, const BorderDrawing& how)
      : styles(stylesOf(v, how)),
        gapped(context.TwipsRectToDevice(withGap(v, styles, content))),
        inner(gapped),
        shadow(context.TwipsSizeToDevice({kShadowWidth, kShadowWidth})) {
    auto onDevice = [&](VRLineStyle style) {
      const Size size = context.TwipsSizeToDevice({v.GetExtent(style), v.GetExtent(style)});
      // A line narrower than a pixel would vanish, so it gets one; so does a line width of 0.
      return Size{std::max(size.cx, 1), std::max(size.cy, 1)};
    };
    const Size single = onDevice(vrLSSingleLine), twice = onDevice(vrLSDoubleLine);
    auto along = [](Side side, Size size) {
      return side == Left || side == Right ? size.cx : size.cy;
    };
    // Asks hasLine and not GetExtent, so kUnknownLine takes the room of one line here, while in
    // twips it takes none.
    auto oneLine = [&](Side side) {
      return hasLine(styles[side]) ? along(side, single) : 0;
    };
    auto allLines = [&](Side side) {
      return styles[side] == vrLSDoubleLine ? along(side, twice) : oneLine(side);
    };
    pen = single.cx;
    if (v.placement == BorderPlacement::Inside) {
      // If a line and its gap are 20 wide, a double line takes 60. `inner` then runs along the
      // gapped edge and `lines` lies 20 - 60 = -40 from it, so 40 further in. For a single line
      // the difference is 0. Outside, `inner` lies 20 beyond the gap and `lines` 60.
      lines = grown(gapped, [&](Side side) { return oneLine(side) - allLines(side); });
      outer = gapped;
    } else {
      if (v.placement == BorderPlacement::Outside) inner = grown(gapped, oneLine);
      outer = lines = grown(gapped, allLines, v.placement == BorderPlacement::OutsideMirrored);
    }
  }

  Styles styles;
  Rect gapped, inner, lines, outer;
  Size shadow;
  int32_t pen;
};

Brush backgroundBrush(FillStyle style, Color colour) {
  static constexpr uint8_t kHatches[] = {0, 1, 4, 3, 2, 5};  // Brush::hatch, by FillStyle from Horizontal on
  static_assert(size_t(FillStyle::Horizontal) + std::size(kHatches) == enumSize<FillStyle>());
  // None lies before Horizontal, so the subtraction wraps to a huge index; it and unknown values
  // beyond the table thus get a null brush. Cross becomes index 2 and hatch 4.
  const size_t hatch = size_t(style) - size_t(FillStyle::Horizontal);
  if (colour == kNoColour || (style != FillStyle::Solid && hatch >= std::size(kHatches)))
    return {BrushStyle::Null};
  return style == FillStyle::Solid ? Brush{BrushStyle::Solid, colour}
                                   : Brush{BrushStyle::Hatched, colour, kHatches[hatch]};
}

Rect band(Rect box, Side side, int32_t thickness) {
  if (side == Left) box.right = box.left + thickness;
  if (side == Top) box.bottom = box.top + thickness;
  if (side == Right) box.left = box.right - thickness;
  if (side == Bottom) box.top = box.bottom - thickness;
  return box;
}

void drawBrokenLine(CDC& dc, const Rect& r, Side side, const Pen& pen) {
  // LineTo leaves out its end point, and right and bottom are exclusive. The left line therefore
  // starts at bottom - 1 and stops short of the corner where the top line begins; going round this
  // way, adjoining sides meet without a hole.
  const Point ends[][2] = {{{r.left, r.bottom - 1}, {r.left, r.top}},
                           {{r.left, r.top}, {r.right, r.top}},
                           {{r.right - 1, r.top}, {r.right - 1, r.bottom}},
                           {{r.right - 1, r.bottom - 1}, {r.left, r.bottom - 1}}};
  const Pen before = dc.SelectPen(pen);
  const bool opaque = dc.SetBkOpaque(false);
  dc.MoveTo(ends[side][0]);
  dc.LineTo(ends[side][1]);
  dc.SetBkOpaque(opaque);
  dc.SelectPen(before);
}

void drawSquareFrame(CDC& dc, const DeviceFrame& frame, Color colour, bool thin) {
  auto fill = [&](const Rect& box, Side side) {
    if (const Rect strip = band(box, side, frame.pen); !strip.empty())
      dc.FillRect(strip, {BrushStyle::Solid, colour});
  };
  for (Side side : {Top, Right, Bottom, Left}) {
    const VRLineStyle style = frame.styles[side];
    if (style < vrLSSingleLine || style > vrLSDotLine) continue;
    if (thin && PenStyleFromLineStyle(style) != PenStyle::Solid)
      drawBrokenLine(dc, frame.lines, side, {PenStyleFromLineStyle(style), 0, colour});
    else
      fill(frame.lines, side);
    if (style == vrLSDoubleLine) fill(frame.inner, side);
  }
}

void drawRoundedFrame(CDC& dc, const DeviceFrame& frame, Size corner, Color colour, const Brush& background) {
  const VRLineStyle style = frame.styles[Left];
  if (!hasLine(style) && background.style == BrushStyle::Null) return;
  const Brush brushBefore = dc.SelectBrush(background);
  const Pen penBefore = dc.SelectPen(hasLine(style) ? Pen{PenStyleFromLineStyle(style), frame.pen, colour}
                                                    : Pen{PenStyle::Solid, 0, background.color});
  // With a pen of 4 pixels the outline moves 2 inwards, so the stroke stays within frame.lines.
  const int32_t half = (frame.pen + 1) / 2;  // The pen draws on both sides of the outline.
  dc.RoundRect(frame.lines.inflated(-half, -half), corner);
  dc.SelectPen(penBefore);
  dc.SelectBrush(brushBefore);
}

void drawShadow(CDC& dc, const DeviceFrame& frame, Color colour) {
  const Rect& r = frame.outer;
  const Size depth = frame.shadow;
  const bool openTop = frame.styles[Top] == kOpenSide, openBottom = frame.styles[Bottom] == kOpenSide;
  const Brush brush{BrushStyle::Solid, colour};
  // For an outer rectangle of 0, 0, 100, 50 and a depth of 4, the strips are 100, 4, 104, 54 and
  // 4, 50, 104, 54. At a page break the side strip runs right up to the cut, so that the pieces
  // join.
  dc.FillRect(
      {r.right, r.top + (openTop ? 0 : depth.cy), r.right + depth.cx, r.bottom + (openBottom ? 0 : depth.cy)},
      brush);
  if (!openBottom) dc.FillRect({r.left + depth.cx, r.bottom, r.right + depth.cx, r.bottom + depth.cy}, brush);
}

}  // namespace

int32_t V::GetExtent(VRLineStyle style) const {
  const int32_t line = std::clamp(lineWidth, 0, kWidestLine);
  if (style == vrLSDoubleLine) return GetGap() + 2 * line;
  return style == vrLSSingleLine || style == vrLSDashLine || style == vrLSDotLine ? line : 0;
}

bool V::IsRounded() const {
  return isRounded(stylesOf(*this), corner);
}

Rect V::GetOuterRect(const Rect& content, const BorderDrawing& how) const {
  if (!dropShadow && !hasLines(*this)) return content;  // Most objects have no border.
  const Styles styles = stylesOf(*this, how);
  Rect outer = content;
  // Inside, the lines cost no room, and just a shadow adds to the content. Outside, with single
  // lines of 20 and their gap, 0 to 100 becomes -40 to 140, or -40 to 200 with a shadow.
  if (placement != BorderPlacement::Inside)
    outer = grown(
        withGap(*this, styles, content), [&](Side side) { return GetExtent(styles[side]); },
        placement == BorderPlacement::OutsideMirrored);
  if (dropShadow) {
    outer.right += kShadowWidth;
    outer.bottom += kShadowWidth;
  }
  return outer;
}

Rect V::GetOuterDeviceRect(const Rect& content, QMDrawContext& context, const BorderDrawing& how) const {
  const DeviceFrame frame(*this, content, context, how);
  Rect outer = frame.outer;
  if (dropShadow) {
    outer.right += frame.shadow.cx;
    outer.bottom += frame.shadow.cy;
  }
  return outer;
}

void V::Draw(const Rect& content, QMDrawContext& context, const BorderDrawing& how) const {
  const bool replaced = how.borderColour != kNoColour;
  const Color line = replaced ? how.borderColour : borderColour,
              back = replaced ? how.backColour : backColour;
  if (back == kNoColour && !dropShadow && !hasLines(*this)) return;

  CDC& dc = *context.GetDC();
  const DeviceFrame frame(*this, content, context, how);
  const bool rounded = isRounded(frame.styles, corner);
  // A rounded frame is filled only if the format itself has a background; `how` just replaces its colour.
  const Brush background = backgroundBrush(fillStyle, rounded && backColour == kNoColour ? kNoColour : back);
  // The square background comes first, since inside lines lie on its edge; RoundRect fills the
  // rounded one itself.
  if (!rounded && background.style != BrushStyle::Null) dc.FillRect(frame.gapped, background);

  // In a box thinner than one line the strips of a square frame would stick out at the opposite
  // side, so the box is filled as a whole.
  if (placement == BorderPlacement::Inside &&
      std::min(frame.gapped.width(), frame.gapped.height()) < frame.pen)
    dc.FillRect(frame.gapped, {BrushStyle::Solid, line});
  else if (rounded)
    drawRoundedFrame(dc, frame, context.TwipsSizeToDevice(corner), line, background);
  else
    drawSquareFrame(dc, frame, line, lineWidth <= kThinLine);
  if (dropShadow) drawShadow(dc, frame, line);
}

}  // namespace vr
