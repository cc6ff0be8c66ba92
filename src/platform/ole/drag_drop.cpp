// Drag and drop through the toolkit, whose actions have the same numbers as DropEffect.
#include <QCoreApplication>
#include <QDrag>
#include <QDragEnterEvent>
#include <QMimeData>
#include <QPointer>
#include <QWidget>

#include "platform/ole/ole.h"
#include "platform/ole/toolkit_data.h"
#include "platform/window/internal.h"

namespace vr {
namespace {

uint32_t keysOf(const QDropEvent& e) {
  uint32_t keys = 0;
  if (e.modifiers() & Qt::ShiftModifier) keys |= MK_SHIFT;
  if (e.modifiers() & Qt::ControlModifier) keys |= MK_CONTROL;
  if (e.buttons() & Qt::LeftButton) keys |= MK_LBUTTON;
  if (e.buttons() & Qt::RightButton) keys |= MK_RBUTTON;
  return keys;
}
// The way back from keysOf() for Shift and Control only: dropOn() hands the mouse buttons to the
// events separately.
Qt::KeyboardModifiers modifiersOf(uint32_t keys) {
  Qt::KeyboardModifiers m;
  if (keys & MK_SHIFT) m |= Qt::ShiftModifier;
  if (keys & MK_CONTROL) m |= Qt::ControlModifier;
  return m;
}

// Cuts the target's wish down to what the source allows. If the target wants a move (2) and only a
// copy (1) is possible, 2 & 1 is 0: the event is refused and the result is DropNone.
DropEffect answer(QDropEvent& e, DropEffect wanted) {
  auto effect = DropEffect(wanted & uint32_t(e.possibleActions()));
  e.setDropAction(Qt::DropAction(int(effect)));
  e.setAccepted(effect != DropNone);
  return effect;
}

// Lies before the widget: it sees the drag first. The target may end this very object while it is asked.
struct DropFilter : QObject {
  // Not owned: it must live until the registration is replaced or ended, or the widget is gone.
  DropTarget* target;
  // The answer to the last enter or move, which OnDrop is then given as the effect to carry out.
  DropEffect effect = DropNone;
  DropFilter(QWidget* widget, DropTarget* t) : QObject(widget), target(t) {
    widget->installEventFilter(this);
  }

  void handle(QEvent& event) {
    // This must come before the cast, as a leave event is no QDropEvent and carries neither data
    // nor position.
    if (event.type() == QEvent::DragLeave) return target->OnDragLeave();
    auto& e = static_cast<QDropEvent&>(event);
    auto data = dataFrom(e.mimeData());
    QPoint at = e.position().toPoint();
    Point point{at.x(), at.y()};
    if (event.type() == QEvent::Drop) {
      // Copied because OnDrop may delete this filter; after the call no member is read.
      DropEffect wanted = effect;
      answer(e, target->OnDrop(*data, wanted, point) ? wanted : DropNone);
      return;
    }
    // Becomes null if the target deletes this filter during the call, and then `effect` must not
    // be written.
    QPointer<DropFilter> self(this);
    bool enters = event.type() == QEvent::DragEnter;
    DropEffect now = answer(e, enters ? target->OnDragEnter(*data, keysOf(e), point)
                                      : target->OnDragOver(*data, keysOf(e), point));
    if (self) effect = now;
  }
  bool eventFilter(QObject*, QEvent* e) override {
    switch (e->type()) {
      case QEvent::DragEnter:
      case QEvent::DragMove:
      case QEvent::DragLeave:
      case QEvent::Drop: break;
      default: return false;
    }
    e->ignore();  // unless the target says something better
    messageFromToolkit([&] {
      handle(*e);
      return 0;
    });
    // The widget itself does not get to see these four kinds of event.
    return true;
  }
};

QWidget* contentOf(const CWnd& window) {  // a scrolled window's drags arrive at its content
  Peer* peer = Peer::of(&window);
  return peer ? peer->client : nullptr;
}

}  // namespace

void registerDropTarget(CWnd& window, DropTarget* target) {
  QWidget* widget = contentOf(window);
  if (!widget) return;
  for (QObject* child : widget->children())
    if (auto* old = dynamic_cast<DropFilter*>(child)) {
      // A widget has at most one filter. Deleting it changes the list of children being walked, so
      // the loop has to end here.
      delete old;
      break;
    }
  if (target) new DropFilter(widget, target);
  widget->setAcceptDrops(target != nullptr);
}

DropEffect DoDragDrop(CWnd& from, std::shared_ptr<DataObject> data, uint32_t allowed) {
  QWidget* widget = contentOf(from);
  if (!widget) return DropNone;
  auto* drag = new QDrag(widget);  // the toolkit deletes it
  drag->setMimeData(toolkitData(std::move(data)));
  return DropEffect(int(throughToolkit([&] { return drag->exec(Qt::DropActions::fromInt(int(allowed))); })));
}

// Plays a whole drag to the window by sending the events itself: enter, move, then drop. If the
// move is refused, a leave follows instead of the drop, so that the target can end what it began;
// if the enter is refused, nothing follows.
DropEffect dropOn(CWnd& window, std::shared_ptr<DataObject> data, uint32_t allowed, Point point,
                  uint32_t keys) {
  // The target may destroy the widget while it handles an event, so each send checks this pointer
  // first.
  QPointer<QWidget> widget = contentOf(window);
  if (!widget || !widget->acceptDrops()) return DropNone;
  // The events only point to the data, which therefore have to outlive all of them.
  std::unique_ptr<QMimeData> mime(toolkitData(std::move(data)));
  auto actions = Qt::DropActions::fromInt(int(allowed));
  QPoint at(point.x, point.y);
  auto accepts = [&](QDropEvent&& e) {
    if (widget) QCoreApplication::sendEvent(widget, &e);
    return e.isAccepted() ? DropEffect(int(e.dropAction())) : DropNone;
  };
  return throughToolkit([&] {
    if (!accepts(QDragEnterEvent(at, actions, mime.get(), Qt::LeftButton, modifiersOf(keys))))
      return DropNone;
    if (accepts(QDragMoveEvent(at, actions, mime.get(), Qt::LeftButton, modifiersOf(keys))))
      return accepts(QDropEvent(at, actions, mime.get(), Qt::NoButton, modifiersOf(keys)));
    QDragLeaveEvent leave;
    if (widget) QCoreApplication::sendEvent(widget, &leave);
    return DropNone;
  });
}

}  // namespace vr
