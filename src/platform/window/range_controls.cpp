/*
 * Puts toolkit widgets behind the messages of scroll bars, sliders and progress bars. A control's
 * peer makes the widget in its constructor, then turns messages into calls on it in answer(),
 * leaving those it does not know to Peer. Scroll bars and sliders also pass what the user does to
 * sendScrolling, and share drag() for choosing a position by program. The table near the end ties
 * the window class names to peers and window objects, whose methods reach the widget through
 * messages alone.
 */
#include "platform/window/range_controls.h"

#include <QMouseEvent>
#include <QProgressBar>
#include <QScrollBar>
#include <QSlider>
#include <QStyleOptionSlider>
#include <QStylePainter>

#include "platform/window/internal.h"
#include "platform/window/style.h"
#include "platform/window/wheel.h"

namespace vr {

namespace {
// Moves a slider as the user does who drags it there.
bool drag(QAbstractSlider* s, int to) {
  // The toolkit would pull a position outside the range back to its nearest end. Refusing it first
  // lets the caller know: with 0 to 100, a wish for 120 answers false and moves nothing.
  if (to < s->minimum() || to > s->maximum()) return false;
  // The toolkit reports a move as dragging only while the slider is held down, and letting go
  // reports the release. Without this pair, listeners would miss both signals.
  s->setSliderDown(true);
  s->setSliderPosition(to);
  s->setSliderDown(false);
  return true;
}

// ---- scroll bars

class Bar : public QScrollBar {
 public:
  using QScrollBar::QScrollBar;
  // A bit that is set disables one arrow: 1 is left or up, 2 is right or down, 3 is both. The
  // toolkit can only disable a bar as a whole, so blocks(), paintEvent() and the peer's act() all
  // consult this.
  uint32_t disabled = 0;  // ESB_

  bool blocks(QPoint at) const {
    QStyleOptionSlider o;
    initStyleOption(&o);
    // The style decides where the arrows lie, so it is asked instead of reckoning with fixed
    // places.
    auto part = style()->hitTestComplexControl(QStyle::CC_ScrollBar, &o, at, this);
    return (disabled & ESB_DISABLE_LTUP && part == QStyle::SC_ScrollBarSubLine) ||
           (disabled & ESB_DISABLE_RTDN && part == QStyle::SC_ScrollBarAddLine);
  }

 protected:
  void paintEvent(QPaintEvent* e) override {
    // The whole bar is painted as usual first; disabled arrows are then drawn over it, so this
    // order matters.
    QScrollBar::paintEvent(e);
    QStylePainter p(this);
    for (auto [arrow, part] : {std::pair{ESB_DISABLE_LTUP, QStyle::SC_ScrollBarSubLine},
                               {ESB_DISABLE_RTDN, QStyle::SC_ScrollBarAddLine}}) {
      if (!(disabled & arrow)) continue;
      QStyleOptionSlider o;
      initStyleOption(&o);
      o.subControls = part;
      o.activeSubControls = QStyle::SC_None;
      // The style looks at the state as well as at the palette. Without clearing these flags the
      // arrow could still look live, or light up under the mouse.
      o.state &= ~(QStyle::State_Enabled | QStyle::State_MouseOver);
      o.palette.setCurrentColorGroup(QPalette::Disabled);
      p.drawComplexControl(QStyle::CC_ScrollBar, o);
    }
  }
};

struct ScrollPeer : Peer {
  Hosted<Bar>* bar;
  explicit ScrollPeer(const Creation& c) : Peer(c) {
    bar = attach<Bar>(c, c.style & SBS_VERT ? Qt::Vertical : Qt::Horizontal);
    bar->setFocusPolicy(style & WS_TABSTOP ? Qt::StrongFocus : Qt::ClickFocus);
    bar->setContextMenuPolicy(Qt::NoContextMenu);
    bar->setPageStep(1);  // Until the program gives it a page, the thumb reaches the end of the range.
    sendScrolling(bar, *this, true);
  }
  bool choose(int position) override { return drag(bar, position); }

  void act(const Msg& m, Event& e) override {
    // The second press of a quick pair comes as a double click, so it has to be held back as well.
    bool press = m.id == WM_LBUTTONDOWN || m.id == WM_LBUTTONDBLCLK;
    if (press && bar->blocks({m.point().x, m.point().y})) return;
    bool back = m.id == WM_KEYDOWN && (m.wParam == VK_LEFT || m.wParam == VK_UP);
    bool on = m.id == WM_KEYDOWN && (m.wParam == VK_RIGHT || m.wParam == VK_DOWN);
    // A key for a disabled arrow ends here and does nothing, just like a click on that arrow.
    if ((back && bar->disabled & ESB_DISABLE_LTUP) || (on && bar->disabled & ESB_DISABLE_RTDN)) return;
    // The toolkit's horizontal bars take the arrow keys the wrong way round.
    if (back || on)
      return bar->triggerAction(back ? QScrollBar::SliderSingleStepSub : QScrollBar::SliderSingleStepAdd);
    Peer::act(m, e);
  }

  intptr_t answer(const Msg& m) override {
    // Taken before anything changes, so SBM_SETPOS can answer the former position, and
    // SBM_SETRANGE can hand back the page and position it does not mean to change.
    SCROLLINFO now = scrollInfo(bar);
    switch (m.id) {
      case WM_GETDLGCODE: return DLGC_WANTARROWS;
      case SBM_GETPOS: return now.pos;
      case SBM_SETPOS: quietly(*this, [&] { bar->setValue(int(m.wParam)); }); return now.pos;
      case SBM_GETRANGE: *reinterpret_cast<Range*>(m.lParam) = {now.min, now.max}; return 0;
      case SBM_SETRANGE:
        now.min = int(m.wParam);
        now.max = int(m.lParam);
        setScrollInfo(bar, now);
        return 0;
      case SBM_GETSCROLLINFO: *reinterpret_cast<SCROLLINFO*>(m.lParam) = now; return 1;
      case SBM_SETSCROLLINFO:
        setScrollInfo(bar, *reinterpret_cast<const SCROLLINFO*>(m.lParam));
        // Read back from the bar after the change, so the answer is the position it really took,
        // not the one asked for.
        return bar->value();
      case SBM_ENABLE_ARROWS: {
        // The new mask replaces the old one entirely: going from 1 to 2 enables the left arrow
        // again and disables the right one. The answer tells whether anything changed.
        uint32_t before = std::exchange(bar->disabled, uint32_t(m.wParam));
        bar->update();
        return before != bar->disabled;
      }
    }
    return Peer::answer(m);
  }
};

// ---- sliders and progress bars

struct SliderPeer : Peer {
  Hosted<QSlider>* slider;
  explicit SliderPeer(const Creation& c) : Peer(c) {
    slider = attach<QSlider>(c, c.style & TBS_VERT ? Qt::Vertical : Qt::Horizontal);
    turnWithKeyboardOnly(*slider);
    slider->setInvertedAppearance(c.style & TBS_VERT);  // the lowest is at the top
    slider->setInvertedControls(c.style & TBS_VERT);
    slider->setRange(0, 100);
    slider->setPageStep(20);
    if (!(c.style & TBS_NOTICKS)) slider->setTickPosition(QSlider::TicksBelow);
    // This comes before sendScrolling, which leaves the position to the program: a slider moves by itself.
    QObject::connect(slider, &QSlider::actionTriggered, slider,
                     [s = slider] { s->setValue(s->sliderPosition()); });
    sendScrolling(slider, *this, true);
  }
  bool choose(int position) override { return drag(slider, position); }
  intptr_t answer(const Msg& m) override {
    int value = int(m.lParam);
    switch (m.id) {
      case WM_GETDLGCODE: return DLGC_WANTARROWS;
      case TBM_GETPOS: return slider->value();
      case TBM_GETRANGEMIN: return slider->minimum();
      case TBM_GETRANGEMAX: return slider->maximum();
      case TBM_SETPOS: return quietly(*this, [&] { slider->setValue(value); });
      // Raising the minimum above the maximum takes the maximum along. Going from 0 to 100 over to
      // 200 to 300 thus passes through 200 to 200 before TBM_SETRANGEMAX arrives.
      case TBM_SETRANGEMIN: return quietly(*this, [&] { slider->setMinimum(value); });
      case TBM_SETRANGEMAX: return quietly(*this, [&] { slider->setMaximum(value); });
      case TBM_SETPAGESIZE: slider->setPageStep(value); return 0;
    }
    return Peer::answer(m);
  }
};

struct ProgressPeer : Peer {
  Hosted<QProgressBar>* bar;
  explicit ProgressPeer(const Creation& c) : Peer(c) {
    bar = attach<QProgressBar>(c);
    bar->setTextVisible(false);
    bar->setRange(0, 100);
    // A new progress bar has no position yet and would answer a value below its minimum.
    bar->setValue(0);
  }
  // The toolkit ignores a value outside the range, so it is clamped first: 150 within 0 to 100
  // fills the bar. Answers the position from before, as PBM_SETPOS requires.
  int move(int to) {
    int before = bar->value();
    bar->setValue(std::clamp(to, bar->minimum(), bar->maximum()));
    return before;
  }
  intptr_t answer(const Msg& m) override {
    switch (m.id) {
      case WM_GETDLGCODE: return DLGC_STATIC;
      case PBM_GETPOS: return bar->value();
      case PBM_SETPOS: return move(int(m.wParam));
      case PBM_SETRANGE32:
        bar->setRange(int(m.wParam), int(m.lParam));
        // If the old position lies outside the new range, setRange resets the bar to below its
        // minimum. Moving it to its own value brings it back inside: a bar at 80 that gets the
        // range 0 to 50 ends at 0.
        move(bar->value());
        return 0;
    }
    return Peer::answer(m);
  }
};
}  // namespace

// Constants of a namespace are private to their source file unless they are declared extern, so
// the word is needed for others to find these.
extern const ControlClass kScrollBarClass{"SCROLLBAR", makePeer<ScrollPeer>, makeObject<CScrollBar>},
    kSliderClass{"msctls_trackbar32", makePeer<SliderPeer>, makeObject<CSliderCtrl>},
    kProgressClass{"msctls_progress32", makePeer<ProgressPeer>, makeObject<CProgressCtrl>};

// The message carries the address of the local range, which the peer fills before SendMessage
// returns. The peer casts it back blindly, so both sides must agree on the type.
Range CScrollBar::GetScrollRange() const {
  Range r;
  ask(SBM_GETRANGE, 0, intptr_t(&r));
  return r;
}
SCROLLINFO CScrollBar::GetScrollInfo() const {
  SCROLLINFO i;
  ask(SBM_GETSCROLLINFO, 0, intptr_t(&i));
  return i;
}

}  // namespace vr
