/*
 * Turns what the user does with a slider into WM_HSCROLL or WM_VSCROLL messages, and turns such
 * messages and SCROLLINFO values back into slider positions. A step or page action is undone on
 * the slider and only reported; the program answers by moving it, for instance through scrollBy.
 * The two SCROLLINFO functions translate between a range that includes the last page and the
 * slider's range of first positions.
 */
#include "platform/window/scroll.h"

#include <QAbstractSlider>
#include <QSignalBlocker>

#include "platform/window/internal.h"

namespace vr {

void sendScrolling(QAbstractSlider* s, Peer& p, bool toParent) {
  auto tell = [s, &p, toParent](uint16_t code, int position) {
    // The low word holds the code and the high word the low 16 bits of the position, so 300 with
    // SB_THUMBTRACK becomes 300 << 16 | 5.
    Msg m{s->orientation() == Qt::Horizontal ? WM_HSCROLL : WM_VSCROLL,
          code | uintptr_t(uint16_t(position)) << 16, toParent ? intptr_t(p.handle) : 0};
    toParent ? p.sendParent(m) : p.send(m);
  };
  QObject::connect(s, &QAbstractSlider::actionTriggered, s, [s, tell](int action) {
    // By the number of the toolkit's action; 0 is none.
    static constexpr int kCodes[] = {-1,        SB_LINEDOWN, SB_LINEUP, SB_PAGEDOWN,
                                     SB_PAGEUP, SB_TOP,      SB_BOTTOM, SB_THUMBTRACK};
    // Must be read before the slider is put back below, or the message would carry the old
    // position.
    int to = s->sliderPosition();
    if (action <= 0 || action >= int(std::size(kCodes))) return;
    // The toolkit has moved the slider already: it goes back until the program moves it.
    if (action != QAbstractSlider::SliderMove) s->setSliderPosition(s->value());
    tell(uint16_t(kCodes[action]), to);
    // The wheel moves the slider without a button that is released later.
    if (action == QAbstractSlider::SliderMove && !s->isSliderDown()) {
      tell(SB_THUMBPOSITION, to);
      tell(SB_ENDSCROLL, 0);
    }
  });
  QObject::connect(s, &QAbstractSlider::sliderReleased, s, [s, tell] {
    tell(SB_THUMBPOSITION, s->sliderPosition());
    tell(SB_ENDSCROLL, 0);
  });
}

void setScrollInfo(QAbstractSlider* s, const SCROLLINFO& i) {
  QSignalBlocker quiet(s);
  s->setPageStep(std::max(1, i.page));
  // The slider's maximum is the last position that still shows a full page: 0 to 100 with a page
  // of 10 ends at 91, and scrollInfo returns 91 + 10 - 1 = 100.
  s->setRange(i.min, std::max(i.min, i.max - std::max(0, i.page - 1)));
  s->setValue(i.pos);
}
SCROLLINFO scrollInfo(const QAbstractSlider* s) {
  return {s->minimum(), s->maximum() + s->pageStep() - 1, s->pageStep(), s->value(), s->sliderPosition()};
}

void scrollBy(QAbstractSlider* s, uintptr_t wParam) {
  int to = s->value(), thumb = int(uint16_t(wParam >> 16));
  switch (uint16_t(wParam)) {
    case SB_LINEUP: to -= s->singleStep(); break;
    case SB_LINEDOWN: to += s->singleStep(); break;
    case SB_PAGEUP: to -= s->pageStep(); break;
    case SB_PAGEDOWN: to += s->pageStep(); break;
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK: to = thumb; break;
    case SB_TOP: to = s->minimum(); break;
    case SB_BOTTOM: to = s->maximum(); break;
  }
  // The slider clamps to its range, so stepping past an end stops there. SB_ENDSCROLL matches no
  // case and leaves the value as it is. Setting the value triggers no action, so sendScrolling
  // does not report it again.
  s->setValue(to);
}

}  // namespace vr
