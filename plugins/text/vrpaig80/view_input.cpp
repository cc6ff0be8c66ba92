// What the mouse and the keys do that depends on where lines stand, and scrolling.
#include <algorithm>

#include "platform/base/units.h"
#include "plugins/text/vrpaig80/view.h"

namespace vr::textEngine {

void Document::dragSelect(const EnginePoint& seen, EngineDrag verb, int32_t modifiers) {
  const TextView view(*this);
  const TextPoint point = view.textPoint(seen);
  const int32_t offset = view.offsetOn(view.lineAtHeight(point.y), point.x);
  // Where the button was pressed stays selected as a whole, in whichever direction the mouse moves.
  const Range under = modifiers & kEngineWords ? text.wordAt(offset) : Range{offset, offset};
  if (verb == EngineDrag::Press) {
    const int32_t anchor = text.selection.anchor;
    pressed = modifiers & kEngineExtend ? Range{anchor, anchor} : under;
  }
  if (!pressed) return;
  if (under.begin < pressed->begin)
    text.select(pressed->end, under.begin);
  else
    text.select(pressed->begin, std::max(pressed->end, under.end));
  if (verb == EngineDrag::Move) scrollToView(text.selection.caret);
  if (verb == EngineDrag::Release) pressed.reset();
}

void Document::moveToLine(int32_t lines, bool extend) {
  const TextView view(*this);
  const Selection before = text.selection;
  const Range selected = before.range();
  const int32_t from = extend ? before.caret : lines < 0 ? selected.begin : selected.end;
  const int64_t column = before.column >= 0 ? before.column : view.caretX(from);
  const int32_t number = view.lineAt(from).number + lines;
  const TextView::LinePlace target = view.lineByNumber(number);
  // Above the first line and below the last one, the caret stays.
  const int32_t caret = target.number == number ? view.offsetOn(target, column) : from;
  text.select(extend ? before.anchor : caret, caret);
  text.selection.column = int32_t(std::clamp<int64_t>(column, 0, INT32_MAX));
}

// ---- Scrolling. Boxes are asked for in pixels with {scrolled, zoomed}.

void Document::scrollTo(int64_t x, int64_t y) {
  const TextView view(*this);
  const int32_t width = visibleArea.right - visibleArea.left, height = visibleArea.bottom - visibleArea.top;
  const EngineRect whole = view.pixelsOf({0, 0, view.width(), view.height()}, {false, false});
  const auto within = [](int64_t scrolled, int64_t text, int32_t shown) {
    const int64_t hidden = text - shown;  // A pixel may be due to rounding.
    return int32_t(std::clamp<int64_t>(scrolled, 0, hidden > 1 ? hidden : 0));
  };
  scrolledX = within(x, int64_t(whole.right) - whole.left, width);
  scrolledY = within(y, int64_t(whole.bottom) - whole.top, height);
}

void Document::scroll(EngineScroll verb) {
  const TextView view(*this);
  const int32_t page = visibleArea.bottom - visibleArea.top;
  const auto bottomOf = [&](const TextView::LinePlace& line) {
    return int64_t(view.pixelsOf(view.boxOf(line), {false, false}).bottom) - visibleArea.top;
  };
  const auto lineBelow = [&] {
    const TextView::LinePlace top =
        view.lineAtHeight(int64_t(scrolledY) * kTwipsPerInch / verticalResolution());
    // Pixels are rounded, so the line at this height may already have gone.
    return bottomOf(bottomOf(top) > scrolledY ? top : view.lineByNumber(top.number + 1));
  };
  switch (verb) {
    case EngineScroll::Top: return scrollTo(0, 0);
    case EngineScroll::End: return scrollTo(scrolledX, INT32_MAX);
    case EngineScroll::PageBack: return scrollTo(scrolledX, int64_t(scrolledY) - page);
    case EngineScroll::PageOn: return scrollTo(scrolledX, int64_t(scrolledY) + page);
    case EngineScroll::LineOn: return scrollTo(scrolledX, lineBelow());
  }
}

bool Document::scrollToView(int32_t offset) {
  const TextView view(*this);
  const int64_t x = view.caretX(offset);
  const Box line = view.boxOf(view.lineAt(offset));
  const EngineRect caret = view.pixelsOf({x, line.top, x, line.bottom}, {true, false});
  // What is higher or wider than the area shows its beginning.
  const auto distance = [](int32_t from, int32_t to, int32_t first, int32_t last) {
    return from < first || to - from > last - first ? from - first : std::max(to - last, 0);
  };
  const int32_t beforeX = scrolledX, beforeY = scrolledY;
  const int32_t right = caret.right + 1;  // the caret has a width
  scrollTo(int64_t(scrolledX) + distance(caret.left, right, visibleArea.left, visibleArea.right),
           int64_t(scrolledY) + distance(caret.top, caret.bottom, visibleArea.top, visibleArea.bottom));
  return scrolledX != beforeX || scrolledY != beforeY;
}

}  // namespace vr::textEngine
