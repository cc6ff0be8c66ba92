/*
 * Shows a small label near the mouse once it has been over a registered tool for a while. Mouse
 * events come from a filter on the tool's window or are relayed as messages, and both ways end in
 * over() or leave(), which keep track of the one tool under the mouse and run the timers. When the
 * first timer fires, pop() takes the tool's text, or asks its window for one, and shows the label
 * until the second timer hides it. The methods of CToolTipCtrl pack their arguments into messages,
 * which the peer takes apart in answer().
 */
#include "platform/window/tool_tips.h"

#include <QCursor>
#include <QLabel>
#include <QMouseEvent>
#include <QScreen>
#include <QTimer>
#include <QToolTip>
#include <optional>

#include "platform/window/event_filter.h"
#include "platform/window/internal.h"
#include "platform/window/style.h"

namespace vr {

namespace {
struct TipPeer : Peer {
  struct Tool : TOOLINFO {
    // Null unless the tool has TTF_SUBCLASS. It goes with the tool, so a dropped tool no longer
    // watches its window.
    std::unique_ptr<QObject> watcher;
  };
  Hosted<QLabel>* label;
  std::vector<Tool> tools;
  HWND overWindow = 0;  // the tool under the mouse
  uint16_t overId = 0;
  QTimer *showSoon, *hideSoon;
  QPoint mouse;
  // Once set, it is used in place of the position by the mouse.
  std::optional<QPoint> track;
  bool active = true;
  int rests = 500, stays = 5000;  // milliseconds: how long the mouse must rest, and the tip stays

  explicit TipPeer(const Creation& c) : Peer(c) {
    label = attach<QLabel>(c);
    label->setWindowFlags(Qt::ToolTip | Qt::WindowTransparentForInput);
    label->setAttribute(Qt::WA_ShowWithoutActivating);
    label->setPalette(QToolTip::palette());
    label->setFont(QToolTip::font());
    label->setForegroundRole(QPalette::ToolTipText);
    label->setBackgroundRole(QPalette::ToolTipBase);
    label->setFrameStyle(QFrame::Box | QFrame::Plain);
    label->setTextFormat(Qt::PlainText);
    label->setMargin(2);
    for (auto** t : {&showSoon, &hideSoon}) {
      *t = new QTimer(label);
      (*t)->setSingleShot(true);
    }
    QObject::connect(showSoon, &QTimer::timeout, label, [this] {
      // The tool is looked up anew, since a pointer into the vector would not outlive an add() in
      // the meantime.
      if (Tool* t = find(overWindow, overId)) pop(*t);
    });
    QObject::connect(hideSoon, &QTimer::timeout, label, [this] { hide(); });
  }

  Tool* find(HWND window, uint16_t id) {
    for (auto& t : tools)
      if (t.window == window && t.id == id) return &t;
    return nullptr;
  }
  void add(const TOOLINFO& info) {
    // A window and id stand in the list at most once: adding them again replaces the tool, and
    // takes its tip away if the mouse is over it.
    drop(info.window, info.id);
    tools.push_back({info, nullptr});
    Peer* of = Peer::of(info.window);
    if (!of || !(info.flags & TTF_SUBCLASS)) return;
    tools.back().watcher.reset(filterEvents(of->client, [this, window = info.window](QEvent* e) {
      watch(window, *e);
      return false;
    }));
    tools.back().watcher->setParent(nullptr);  // The tool owns it now, and not the window.
  }
  void drop(HWND window, uint16_t id) {
    std::erase_if(tools, [&](auto& t) { return t.window == window && t.id == id; });
    if (overWindow == window && overId == id) leave();
  }

  // ---- the mouse

  void watch(HWND window, QEvent& e) {
    if (e.type() == QEvent::MouseMove)
      over(window, static_cast<QMouseEvent&>(e).position().toPoint());
    else if (e.type() == QEvent::Leave || e.type() == QEvent::MouseButtonPress ||
             e.type() == QEvent::KeyPress)
      leave();
  }
  void relay(const Msg& m) {
    // Releases of a button change nothing, for the press has already hidden the tip. Other
    // messages count as leaving.
    if (m.id == WM_MOUSEMOVE)
      over(m.window, {m.point().x, m.point().y});
    else if (m.id != WM_LBUTTONUP && m.id != WM_RBUTTONUP && m.id != WM_MBUTTONUP)
      leave();
  }
  void over(HWND window, QPoint at) {
    Peer* of = Peer::of(window);
    if (!of) return leave();
    // Noted on moves within the same tool as well, so that the tip comes up where the mouse is
    // when the time is over.
    mouse = of->client->mapToGlobal(at);
    for (auto& t : tools) {
      if (t.window != window || (!(t.flags & TTF_IDISHWND) && !t.box.contains({at.x(), at.y()}))) continue;
      // The timer is not started again, so the delay counts from entering the tool. A tip that has
      // timed out stays away until the mouse has left.
      if (overWindow == window && overId == t.id) return;  // it shows, or will
      leave();
      overWindow = window;
      overId = t.id;
      if (active) showSoon->start(rests);
      return;
    }
    leave();
  }
  void leave() {
    overWindow = 0;
    hide();
  }
  void hide() {
    showSoon->stop();
    hideSoon->stop();
    label->hide();
  }

  // ---- the tip

  void pop(const Tool& t) {
    NMTTDISPINFO n{{handle, t.id, TTN_NEEDTEXTA}, t.text};
    // Compared after the handler has run, to see whether it moved the label.
    QPoint before = label->pos();
    if (Peer* of = Peer::of(t.window); n.text.empty() && of) of->send(WM_NOTIFY, t.id, intptr_t(&n));
    // The handler may have added or dropped tools, so t is not used from here on, just the copy in
    // n.
    if (!object || n.text.empty()) return;
    label->setText(qt(n.text));
    // The size must be right before placeFor() uses it.
    label->adjustSize();
    // The handler may have moved the tip.
    if (label->pos() == before) label->move(track.value_or(placeFor(label->size())));
    label->show();
    hideSoon->start(stays);
  }
  QPoint placeFor(QSize s) const {  // below the mouse, and on the screen
    QRect screen = label->screen()->availableGeometry();
    QPoint at = mouse + QPoint(2, 20);
    // No room below puts it above: with the mouse at y 990, a tip 20 high and a screen ending at
    // 999, 1010 + 20 is too far, so it goes to 990 - 20 - 4 = 966.
    if (at.y() + s.height() > screen.bottom()) at.setY(mouse.y() - s.height() - 4);
    return {std::clamp(at.x(), screen.left(), std::max(screen.left(), screen.right() - s.width())), at.y()};
  }

  std::string text() const override { return fromQt(label->text()); }
  void setText(std::string_view t) override { label->setText(qt(t)); }

  intptr_t answer(const Msg& m) override {
    // Not every message carries a TOOLINFO, so this may be read just in the cases that do.
    auto* info = reinterpret_cast<const TOOLINFO*>(m.lParam);
    switch (m.id) {
      case TTM_ACTIVATE:
        active = m.wParam;
        if (!active) leave();
        return 0;
      case TTM_ADDTOOL: add(*info); return 1;
      case TTM_DELTOOL: drop(info->window, info->id); return 0;
      case TTM_RELAYEVENT: relay(*reinterpret_cast<const Msg*>(m.lParam)); return 0;
      case TTM_TRACKACTIVATE:
        // Window and id pick the tool that was added before; its stored text counts, not the one
        // in the message. An unknown tool hides the tip.
        if (Tool* t = find(info->window, info->id); t && m.wParam)
          pop(*t);
        else
          hide();
        return 0;
      case TTM_TRACKPOSITION: {
        auto& p = *reinterpret_cast<const Point*>(m.lParam);
        track = QPoint(p.x, p.y);
        label->move(*track);
        return 0;
      }
      case TTM_SETDELAYTIME: (m.wParam == TTDT_INITIAL ? rests : stays) = int(m.lParam); return 0;
      case TTM_POP: hide(); return 0;
    }
    return Peer::answer(m);
  }
};
}  // namespace

// Without extern a const object would be private to this file.
extern const ControlClass kToolTipClass{"tooltips_class32", makePeer<TipPeer>, makeObject<CToolTipCtrl>};

bool CToolTipCtrl::Create(CWnd* owner) {
  return CreateEx(0, windowClass(), {}, WS_POPUP, {}, owner, 0);
}
void CToolTipCtrl::AddTool(CWnd& whole, std::string_view text) {
  AddTool({TTF_IDISHWND | TTF_SUBCLASS, whole.handle(), 0, {}, std::string(text)});
}
void CToolTipCtrl::DelTool(HWND window, uint16_t id) {
  TOOLINFO t{0, window, id, {}, {}};
  SendMessage(TTM_DELTOOL, 0, intptr_t(&t));
}

}  // namespace vr
