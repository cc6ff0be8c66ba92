// The toolkit's events as messages.
//
// What has happened already (a new size, the focus) is told after the widget has seen to it. Mouse, keys and
// painting are offered first: the widget acts when the object hands the message to the default processing.
#include <QApplication>
#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QPalette>
#include <QWidget>

#include "platform/base/text.h"
#include "platform/window/controls.h"
#include "platform/window/internal.h"
#include "platform/window/keys.h"

namespace vr {

// Two numbers in one lParam, 16 bits each.
static intptr_t pair(int low, int high) {
  return intptr_t(uint16_t(low) | uint32_t(uint16_t(high)) << 16);
}
static uintptr_t mouseKeys(Qt::MouseButtons b, Qt::KeyboardModifiers k) {
  return (b & Qt::LeftButton ? MK_LBUTTON : 0) | (b & Qt::RightButton ? MK_RBUTTON : 0) |
         (b & Qt::MiddleButton ? MK_MBUTTON : 0) | (k & Qt::ShiftModifier ? MK_SHIFT : 0) |
         (k & Qt::ControlModifier ? MK_CONTROL : 0);
}

bool belongsToContent(QEvent* e) {
  switch (e->type()) {
    case QEvent::Paint:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::Wheel: return true;
    case QEvent::ContextMenu:
      return static_cast<QContextMenuEvent*>(e)->reason() != QContextMenuEvent::Keyboard;
    default: return false;
  }
}

bool Peer::deliver(QEvent* e) {
  if (!object) return host_->handle(e);
  auto keep = shared_from_this();
  switch (e->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::Wheel:  // The toolkit brings these to a disabled widget too, which lets them pass.
      return widget->isEnabled() ? mouse(e) : host_->handle(e);
    case QEvent::KeyPress:
    case QEvent::KeyRelease: return key(e);
    case QEvent::InputMethod:
      return className == "EDIT" ? composed(static_cast<QInputMethodEvent&>(*e)) : host_->handle(e);
    case QEvent::Shortcut: {
      const auto& shortcut = static_cast<const QShortcutEvent&>(*e);
      return (shortcut.isAmbiguous() && focusNextNamed(*widget->window(), shortcut.key())) ||
             host_->handle(e);
    }

    case QEvent::Paint: takeColors(); return offer(e, {WM_PAINT});
    case QEvent::ContextMenu: {
      if (!widget->isEnabled()) return host_->handle(e);
      auto* c = static_cast<QContextMenuEvent*>(e);
      bool byKey = c->reason() == QContextMenuEvent::Keyboard;  // which has no place
      return offer(e, {WM_CONTEXTMENU, handle, byKey ? -1 : pair(c->globalX(), c->globalY())});
    }
    case QEvent::Close:  // the close box; the window decides
      e->ignore();
      send(WM_SYSCOMMAND, SC_CLOSE);
      return true;

    case QEvent::Resize: {
      bool result = host_->handle(e);
      if (client && !widget->isMinimized())
        send(WM_SIZE, widget->isMaximized() ? SIZE_MAXIMIZED : SIZE_RESTORED,
             pair(client->width(), client->height()));
      return result;
    }
    case QEvent::WindowStateChange:
      return widget->isMinimized() ? fact(e, {WM_SIZE, SIZE_MINIMIZED}) : host_->handle(e);
    case QEvent::Move: return fact(e, {WM_MOVE, 0, pair(widget->x(), widget->y())});
    case QEvent::Show:
      if (isWindow()) limitSize();
      return fact(e, {WM_SHOWWINDOW, 1});
    case QEvent::Hide: return fact(e, {WM_SHOWWINDOW, 0});
    case QEvent::WindowActivate: return isWindow() ? fact(e, {WM_ACTIVATE, 1}) : host_->handle(e);
    case QEvent::WindowDeactivate: return isWindow() ? fact(e, {WM_ACTIVATE, 0}) : host_->handle(e);
    case QEvent::FocusIn:
    case QEvent::FocusOut: return focus(static_cast<QFocusEvent&>(*e));
    case QEvent::Leave: return fact(e, {WM_MOUSELEAVE});
    default: return host_->handle(e);
  }
}

void Peer::limitSize() {
  QSize frame = widget->frameGeometry().size() - widget->size();
  auto withFrame = [&](QSize s) {
    return Size{s.width() + frame.width(), s.height() + frame.height()};
  };
  const MINMAXINFO before{withFrame(widget->minimumSize()), withFrame(widget->maximumSize())};
  MINMAXINFO limits = before;
  send(WM_GETMINMAXINFO, 0, intptr_t(&limits));
  auto inside = [&](Size s) {
    return QSize(s.cx, s.cy) - frame;
  };
  if (!(limits.minTrackSize == before.minTrackSize)) widget->setMinimumSize(inside(limits.minTrackSize));
  if (!(limits.maxTrackSize == before.maxTrackSize)) widget->setMaximumSize(inside(limits.maxTrackSize));
}

bool Peer::fact(QEvent* e, const Msg& m) {
  bool result = host_->handle(e);
  send(m);
  return result;
}
bool Peer::focus(QFocusEvent& e) {
  bool result = host_->handle(&e);
  // A menu or drop-down list leaves the focus where it is, and the toolkit tells some changes twice.
  static HWND holder;
  bool popup = e.lostFocus() && (e.reason() == Qt::PopupFocusReason || QApplication::activePopupWidget());
  if (keyboardOf() != this || popup || (holder == handle) == e.gotFocus()) return result;
  holder = e.gotFocus() ? handle : 0;
  send(e.gotFocus() ? WM_SETFOCUS : WM_KILLFOCUS);
  return result;
}
bool Peer::offer(QEvent* e, const Msg& m) {
  Event event{e, host_};
  Msg offered = m;
  offered.event = &event;
  send(offered);
  return event.result;
}

// Asks the window first, then those around it. True: one of them has taken the message, or the window is
// gone.
bool Peer::preTranslate(Msg m) {
  m.window = handle;
  for (Peer* p = this; p && p->object; p = p->isWindow() ? nullptr : p->parent_) {
    auto keep = p->shared_from_this();
    bool taken = false;
    p->guarded([&]() -> intptr_t { return taken = p->object->PreTranslateMessage(m); });
    if (taken || !object) return true;
  }
  return false;
}

bool Peer::mouse(QEvent* e) {
  Event event{e, host_};
  auto* p = static_cast<QSinglePointEvent*>(e);
  QPoint at = p->position().toPoint();
  uintptr_t keys = mouseKeys(p->buttons(), p->modifiers());
  Msg m{0, keys, pair(at.x(), at.y()), &event};
  switch (e->type()) {
    case QEvent::Wheel: {
      auto* w = static_cast<QWheelEvent*>(e);
      m = {WM_MOUSEWHEEL, keys | uintptr_t(uint16_t(w->angleDelta().y())) << 16,
           pair(int(w->globalPosition().x()), int(w->globalPosition().y())), &event};
      break;
    }
    case QEvent::MouseMove: m.id = WM_MOUSEMOVE; break;
    default: {
      // Each button has three messages in a row: pressed, released, double-clicked.
      int kind = e->type() == QEvent::MouseButtonPress ? 0 : e->type() == QEvent::MouseButtonRelease ? 1 : 2;
      uint32_t first = p->button() == Qt::LeftButton     ? WM_LBUTTONDOWN
                       : p->button() == Qt::RightButton  ? WM_RBUTTONDOWN
                       : p->button() == Qt::MiddleButton ? WM_MBUTTONDOWN
                                                         : 0;
      if (!first) return host_->handle(e);
      m.id = first + kind;
    }
  }
  if (preTranslate(m)) return true;
  // The 1 says that the mouse is over the client area.
  if (m.id == WM_MOUSEMOVE && !p->buttons()) send(WM_SETCURSOR, handle, pair(1, WM_MOUSEMOVE));
  send(m);
  // The toolkit offers what a widget ignores to the widget around it; a window keeps what it got.
  if (m.id != WM_MOUSEWHEEL && !letsMouseThrough) e->accept();
  return event.result || !letsMouseThrough;
}

// The toolkit itself does this for the Menu key only.
static bool openMenuByKey(QWidget& focused) {
  const QPoint at = focused.inputMethodQuery(Qt::ImCursorRectangle).toRect().center();
  QContextMenuEvent e(QContextMenuEvent::Keyboard, at, focused.mapToGlobal(at), Qt::NoModifier);
  return QApplication::sendEvent(&focused, &e);
}

// One key of the toolkit is up to two messages: the key, and the character that it types. The widget acts
// once.
bool Peer::key(QEvent* e) {
  // The toolkit also hands on what a control within has ignored.
  if (QApplication::focusWidget() != widget) return host_->handle(e);
  return keyboardOf()->key(*static_cast<QKeyEvent*>(e), *host_);
}
bool Peer::key(QKeyEvent& e, Host& host) {
  bool down = e.type() == QEvent::KeyPress;
  uint16_t code = keyCode(e);
  // Alt with Ctrl is AltGr, which types characters.
  bool system = (e.modifiers() & Qt::AltModifier && !(e.modifiers() & Qt::ControlModifier)) || code == VK_F10;
  // The toolkit gives Delete a character, too, but it types none.
  std::string typed = down && code != VK_DELETE ? fromQt(e.text()) : "";
  Event event{&e, &host};
  // lParam: 1 key press; 0x40000000: it was down already; 0x20000000: it is a system key.
  Msg m{down     ? system ? WM_SYSKEYDOWN : WM_KEYDOWN
        : system ? WM_SYSKEYUP
                 : WM_KEYUP,
        code, 1 | (e.isAutoRepeat() ? 0x40000000 : 0) | (system ? 0x20000000 : 0), &event};
  if (preTranslate(m)) return true;
  if (down && code == VK_F10 && e.modifiers() == Qt::ShiftModifier) return openMenuByKey(*widget);
  if (!wantsKey(code)) {
    bool arrow = code >= VK_LEFT && code <= VK_DOWN, forward = code == VK_RIGHT || code == VK_DOWN;
    return (arrow && (!down || dialog()->moveFrom(*this, forward))) || host.handle(&e);
  }
  // `used` keeps the widget from acting at both messages (actsOnCharacters).
  event.used = !typed.empty() && actsOnCharacters;
  send(m);
  event.used = !actsOnCharacters;
  for (size_t at = 0; object && at < typed.size();)
    send({system ? WM_SYSCHAR : WM_CHAR, nextCharacter(typed, at), 1, &event});
  if (isDialogKey(code)) e.accept();  // it was not for the dialog
  return event.result;
}

// What dead keys and input methods compose comes without a key. It is typed like all else, for the edit's
// object may filter characters, or have a mask for them.
bool Peer::composed(QInputMethodEvent& e) {
  const QString text = e.commitString();
  const auto countSelected = [this] {
    int start = 0, end = 0;
    answer({EM_GETSEL, uintptr_t(&start), intptr_t(&end)});
    return end - start;
  };
  // A full edit may have an input mask, whose caret is a selected place. The mask keeps its places only if
  // Backspace takes out the characters that are replaced.
  const int replaced = e.replacementLength();
  if (replaced && e.replacementStart() == -replaced && isFull() && countSelected() <= 1) {
    for (int i = 0; object && i < replaced; ++i) {
      QKeyEvent erases(QEvent::KeyPress, Qt::Key_Backspace, Qt::NoModifier, "\b");
      keyboardOf()->key(erases, *host_);
    }
    if (!object) return true;
    e.setCommitString(text);
  }
  // An unfinished text is shown in place of the selected characters. A mask would lose places by that, so a
  // full edit shows none.
  const bool hasRoom = !isFull() || e.replacementLength();
  if (text.isEmpty()) return !hasRoom || host_->handle(&e);
  if (!countSelected()) {
    QInputMethodEvent before;  // The widget forgets what it has shown of the text. It would also unselect.
    before.setCommitString({}, e.replacementStart(), e.replacementLength());
    host_->handle(&before);
  }
  for (const char32_t character : text.toUcs4()) {
    if (!object) return true;
    if (character == '\n' && style & ES_MULTILINE) {
      typeKey({WM_CHAR, '\r'});
      continue;
    }
    QKeyEvent typed(QEvent::KeyPress, 0, Qt::NoModifier, QString::fromUcs4(&character, 1));
    keyboardOf()->key(typed, *host_);
  }
  e.setCommitString({});
  return !host_ || e.preeditString().isEmpty() || isFull() || host_->handle(&e);
}

// A key that a program sends works like one of the user's.
intptr_t Peer::typeKey(const Msg& m) {
  if (!host_) return 0;
  std::string typed;
  if (m.id == WM_CHAR) appendCharacter(typed, char32_t(m.wParam));
  int key = m.id == WM_CHAR ? (typed == "\r"   ? Qt::Key_Return
                               : typed == "\b" ? Qt::Key_Backspace
                                               : 0)
                            : toolkitKey(uint16_t(m.wParam));
  QKeyEvent e(m.id == WM_KEYUP ? QEvent::KeyRelease : QEvent::KeyPress, key, Qt::NoModifier, qt(typed));
  host_->handle(&e);
  return 0;
}

// Like typeKey, for the mouse.
intptr_t Peer::moveMouse(const Msg& m) {
  if (!host_) return 0;
  // Each button has three messages, in this order.
  static constexpr QEvent::Type kTypes[] = {QEvent::MouseButtonPress, QEvent::MouseButtonRelease,
                                            QEvent::MouseButtonDblClick};
  bool moves = m.id == WM_MOUSEMOVE, right = m.id >= WM_RBUTTONDOWN;
  Qt::MouseButtons down;
  down.setFlag(Qt::LeftButton, m.wParam & MK_LBUTTON);
  down.setFlag(Qt::RightButton, m.wParam & MK_RBUTTON);
  Qt::KeyboardModifiers with;
  with.setFlag(Qt::ShiftModifier, m.wParam & MK_SHIFT);
  with.setFlag(Qt::ControlModifier, m.wParam & MK_CONTROL);
  QPoint at(m.point().x, m.point().y);
  QMouseEvent e(moves ? QEvent::MouseMove : kTypes[(m.id - WM_LBUTTONDOWN) % 3], at, client->mapToGlobal(at),
                moves   ? Qt::NoButton
                : right ? Qt::RightButton
                        : Qt::LeftButton,
                down, with);
  host_->handle(&e);
  return 0;
}

Peer* Peer::dialog() const {
  for (const Peer* p = this; !p->isWindow() && p->parent_; p = p->parent_)
    if (p->parent_->isDialog) return p->parent_;
  return nullptr;
}

// A dialog keeps the keys that move within it, unless the control says that it wants them.
bool Peer::wantsKey(uint16_t key) {
  if (!isDialogKey(key) || !dialog()) return true;
  intptr_t wants = send(WM_GETDLGCODE, key);
  if (wants & DLGC_WANTALLKEYS) return true;
  if (key == VK_TAB) return wants & DLGC_WANTTAB;
  if (key == VK_RETURN || key == VK_ESCAPE) return false;
  return wants & DLGC_WANTARROWS;
}

// Asks for the colours before the control is painted. What nobody changes is the system's.
void Peer::takeColors() {
  uint32_t kind = colorKind();
  if (!kind || !parent_) return;
  bool field = kind == CTLCOLOR_EDIT || kind == CTLCOLOR_LISTBOX || className == "EDIT";
  auto text = field ? QPalette::Text : QPalette::WindowText, back = field ? QPalette::Base : QPalette::Window;
  QPalette normal = QApplication::palette(widget), now = widget->palette();
  if (field && kind == CTLCOLOR_STATIC) normal.setColor(back, normal.color(QPalette::Window));  // read only
  const ControlColors standard{handle, kind, fromQt(normal.color(QPalette::Active, text)),
                               fromQt(normal.color(QPalette::Active, back))};
  ControlColors c = standard;
  sendParent({WM_CTLCOLOR, kind, intptr_t(&c)});
  auto has = [&](QPalette::ColorRole role, Color wanted) {
    return fromQt(now.color(QPalette::Active, role)) == wanted;
  };
  if (!widget || (has(text, c.text) && has(back, c.background))) return;
  for (auto group : {QPalette::Active, QPalette::Inactive}) {
    now.setColor(group, text, qt(c.text));
    now.setColor(group, back, qt(c.background));
  }
  if (!field) widget->setAutoFillBackground(c.background != standard.background);
  widget->setPalette(now);
}

}  // namespace vr
