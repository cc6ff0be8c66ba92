// Spin controls: two arrows that step the number in the edit beside them.
#include <QBoxLayout>
#include <QKeyEvent>
#include <QToolButton>
#include <charconv>

#include "platform/window/controls.h"
#include "platform/window/event_filter.h"
#include "platform/window/internal.h"
#include "platform/window/range_controls.h"
#include "platform/window/script_run.h"

namespace vr {

namespace {
// Both the arrows and the buddy's arrow keys end in step(), which asks the parent, stores the
// number through put() and then reports it. With UDS_SETBUDDYINT the buddy's text is the number
// that counts, and position is what remains when that text holds none.
struct SpinPeer : Peer {
  Range range;
  int position = 0;
  // Kept as a handle and looked up at each use, so nothing here holds a pointer to the edit.
  HWND buddy = 0;

  explicit SpinPeer(const Creation& c) : Peer(c) {
    auto* frame = attach<QWidget>(c);
    auto* column = new QVBoxLayout(frame);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    for (int by : {1, -1}) {
      auto* arrow = new QToolButton(frame);
      arrow->setArrowType(by > 0 ? Qt::UpArrow : Qt::DownArrow);
      arrow->setAutoRepeat(true);
      arrow->setFocusPolicy(Qt::NoFocus);
      // With both size policies ignored the arrows share the height equally, which choose() relies
      // on when it clicks on the upper or lower half.
      arrow->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
      column->addWidget(arrow);
      QObject::connect(arrow, &QToolButton::clicked, frame, [this, by] { step(by); });
    }
  }
  void made() override {
    if (!(style & UDS_AUTOBUDDY) || !parent()) return;
    Peer* before = nullptr;  // The buddy is the control that stands before this one.
    // A first child has nothing before it, and then there is no buddy.
    for (Peer* c : parent()->children()) {
      if (c == this && before) setBuddy(before->handle);
      before = c;
    }
  }
  void setBuddy(HWND to) {
    buddy = to;
    Peer* b = Peer::of(to);
    if (!b || !(style & UDS_ARROWKEYS)) return;
    // The filter can outlive this peer or a change of buddy. The weak pointer and the comparison
    // with `to` make it let all keys through then.
    filterEvents(b->widget, [this, to, keep = weak_from_this()](QEvent* e) {
      auto alive = keep.lock();
      if (!alive || !object || buddy != to || e->type() != QEvent::KeyPress) return false;
      int key = static_cast<QKeyEvent*>(e)->key();
      if (key != Qt::Key_Up && key != Qt::Key_Down) return false;
      step(key == Qt::Key_Up ? 1 : -1);
      return true;
    });
  }

  bool choose(int arrow) override {
    int half = client->height() / 2;
    return (arrow == 0 || arrow == 1) &&
           clickOn(*this, {0, arrow * half, client->width(), (arrow + 1) * half});
  }

  int current() const {  // what was typed counts
    CWnd* edit = style & UDS_SETBUDDYINT ? windowFrom(buddy) : nullptr;
    std::string text = edit ? edit->GetWindowText() : "";
    int value = position;
    // Without a leading number the value stays at position: "12 pt" gives 12, "abc" gives
    // position.
    std::from_chars(text.data(), text.data() + text.size(), value);
    return std::clamp(value, range.min, range.max);
  }
  void put(int to) {
    position = std::clamp(to, range.min, range.max);
    if (CWnd* edit = style & UDS_SETBUDDYINT ? windowFrom(buddy) : nullptr)
      edit->SetWindowText(std::to_string(position));
  }
  void step(int by) {
    NMUPDOWN n{{}, current(), by};
    // A nonzero answer refuses the step. The program may also have destroyed this window while
    // answering, so object is checked before anything else is touched.
    if (notifyParent(n, UDN_DELTAPOS) || !object) return;
    int to = n.pos + n.delta;
    // With a range of 0 to 10, a step up from 10 gives 11 and wraps to 0. Without UDS_WRAP put()
    // clamps it to 10.
    if (style & UDS_WRAP && (to < range.min || to > range.max)) to = to < range.min ? range.max : range.min;
    put(to);
    // Setting the buddy's text can run the program's code too, hence the second check of object.
    if (object) sendParent({WM_VSCROLL, SB_THUMBPOSITION | uintptr_t(uint16_t(position)) << 16, handle});
  }

  intptr_t answer(const Msg& m) override {
    switch (m.id) {
      case WM_GETDLGCODE: return DLGC_STATIC;
      case UDM_GETPOS: return current();
      case UDM_SETPOS: {
        // Read before put() overwrites the buddy's text, so the answer is the number that was
        // typed.
        int before = current();
        put(int(m.lParam));
        return before;
      }
      // The position is not adjusted here; current() and put() clamp it to the new range when they
      // next run.
      case UDM_SETRANGE32: range = {int(m.wParam), int(m.lParam)}; return 0;
      case UDM_GETRANGE32: *reinterpret_cast<Range*>(m.lParam) = range; return 0;
      case UDM_GETBUDDY: return buddy;
    }
    return Peer::answer(m);
  }
};
}  // namespace

extern const ControlClass kSpinClass{"msctls_updown32", makePeer<SpinPeer>, makeObject<CSpinButtonCtrl>};

Range CSpinButtonCtrl::GetRange() const {
  Range r;
  ask(UDM_GETRANGE32, 0, intptr_t(&r));
  return r;
}

}  // namespace vr
