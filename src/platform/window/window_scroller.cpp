#include "platform/window/window_scroller.h"

#include <algorithm>

#include "platform/draw/dc.h"
#include "platform/window/scroll.h"
#include "platform/window/style.h"

namespace vr {

WindowScroller::WindowScroller(CWnd& window, Size unit, Size range)
    : x{unit.cx, range.cx}, y{unit.cy, range.cy}, window_(window) {}

// ---- The bars

bool WindowScroller::UpdateBarFlags() {
  x.hasBar = window_.GetStyle() & WS_HSCROLL;
  y.hasBar = window_.GetStyle() & WS_VSCROLL;
  return bool(window_);
}

void WindowScroller::SetPageSize() {
  auto fit = [](Axis& axis, int pixels) {
    // A page is a unit less than what can be seen, so that something of it stays in sight. With the 1, units
    // of a single pixel make it all that can be seen.
    if (pixels && axis.unit > 0) axis.page = std::max(1, (pixels + 1) / axis.unit - 1);
  };
  fit(x, window_.GetClientRect().width());
  fit(y, window_.GetClientRect().height());
}

// The thumb shows how much of the whole is seen.
void WindowScroller::SetBarRange() {
  const auto infoOf = [](const Axis& axis) {
    return SCROLLINFO{
        .max = std::max(axis.range, 0) + axis.page - 1, .page = axis.page, .pos = axis.position};
  };
  if (x.hasBar) window_.SetScrollInfo(SB_HORZ, infoOf(x));
  if (y.hasBar) window_.SetScrollInfo(SB_VERT, infoOf(y));
}

void WindowScroller::moveThumb(int bar, const Axis& axis, int position) {
  SCROLLINFO info = window_.GetScrollInfo(bar);
  if (!axis.hasBar || info.pos == position) return;
  info.pos = position;
  window_.SetScrollInfo(bar, info);
}

// ---- Painting

void WindowScroller::BeginView(CDC& dc, Rect) {
  if (autoOrigin) dc.SetViewportOrg({-x.position * x.unit, -y.position * y.unit});
}

void WindowScroller::EndView() {
  moveThumb(SB_HORZ, x, x.position);
  moveThumb(SB_VERT, y, y.position);
}

// ---- Scrolling

void WindowScroller::ScrollTo(int xPosition, int yPosition) {
  const int dx = x.position - std::max(0, std::min(xPosition, x.range));
  const int dy = y.position - std::max(0, std::min(yPosition, y.range));
  if (!window_ || (!dx && !dy)) return;
  x.position -= dx;
  y.position -= dy;
  // A window that finds its places by itself is painted anew after a long way.
  if (autoOrigin || (std::abs(dx) < x.page && std::abs(dy) < y.page))
    shift(dx * x.unit, dy * y.unit);
  else
    window_.Invalidate();
  window_.UpdateWindow();
}

// The headings move with the rest, and are painted anew.
void WindowScroller::shift(int dx, int dy) {
  window_.ScrollWindow(dx, dy);
  const Rect client = window_.GetClientRect();
  if (heading.cx && dx) window_.InvalidateRect({0, 0, heading.cx + std::max(dx, 0), client.bottom});
  if (heading.cy && dy) window_.InvalidateRect({0, 0, client.right, heading.cy + std::max(dy, 0)});
}

int WindowScroller::goalOf(const Axis& axis, uint16_t code, int thumb) const {
  switch (code) {
    case SB_LINEUP: return axis.position - axis.line;
    case SB_LINEDOWN: return axis.position + axis.line;
    case SB_PAGEUP: return axis.position - axis.page;
    case SB_PAGEDOWN: return axis.position + axis.page;
    case SB_THUMBPOSITION: return thumb;
    case SB_THUMBTRACK: return trackMode ? thumb : axis.position;
    case SB_TOP: return 0;
    case SB_BOTTOM: return axis.range;
  }
  return axis.position;
}

void WindowScroller::HScroll(uint16_t code, int thumb) {
  ScrollTo(goalOf(x, code, thumb), y.position);
  if (code == SB_THUMBTRACK) moveThumb(SB_HORZ, x, thumb);
}

void WindowScroller::VScroll(uint16_t code, int thumb) {
  ScrollTo(x.position, goalOf(y, code, thumb));
  if (code == SB_THUMBTRACK) moveThumb(SB_VERT, y, thumb);
}

static int stepTowards(const WindowScroller::Axis& axis, int mouse, int clientEnd) {
  constexpr int kPixelsForALine = 10;
  const int outside = mouse < 0 ? -mouse : mouse - clientEnd;
  if (outside <= 0) return 0;
  const int step = std::max(axis.line, std::min(axis.page, outside / kPixelsForALine * axis.line));
  return mouse < 0 ? -step : step;
}

void WindowScroller::AutoScroll(Point mouse) {
  const Rect client = window_.GetClientRect();
  if (autoMode) ScrollBy(stepTowards(x, mouse.x, client.right), stepTowards(y, mouse.y, client.bottom));
}

}  // namespace vr
