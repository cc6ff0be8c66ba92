#include <QAbstractScrollArea>
#include <QCoreApplication>
#include <QDrag>
#include <QDragEnterEvent>
#include <QMimeData>

#include "platform/ole/ole.h"
#include "platform/ole/toolkit_data.h"
#include "platform/window/internal.h"
#include "platform/window/qt.h"

namespace vr {
namespace {

std::exception_ptr failure;  // of a target; it goes on in the caller, not through the toolkit

uint32_t keysOf(const QDropEvent& e) {
  uint32_t keys = 0;
  if (e.modifiers() & Qt::ShiftModifier) keys |= MK_SHIFT;
  if (e.modifiers() & Qt::ControlModifier) keys |= MK_CONTROL;
  if (e.buttons() & Qt::LeftButton) keys |= MK_LBUTTON;
  if (e.buttons() & Qt::RightButton) keys |= MK_RBUTTON;
  return keys;
}
Qt::KeyboardModifiers modifiersOf(uint32_t keys) {
  Qt::KeyboardModifiers m;
  if (keys & MK_SHIFT) m |= Qt::ShiftModifier;
  if (keys & MK_CONTROL) m |= Qt::ControlModifier;
  return m;
}

// Lies before the widget: it sees the drag first.
struct DropFilter : QObject {
  DropTarget* target;
  DropEffect effect = DropNone;
  DropFilter(QWidget* widget, DropTarget* t) : QObject(widget), target(t) {
    widget->installEventFilter(this);
  }

  void answer(QDropEvent& e, DropEffect wanted) {
    effect = DropEffect(wanted & uint32_t(e.possibleActions()));
    e.setDropAction(Qt::DropAction(int(effect)));
    e.setAccepted(effect != DropNone);
  }
  void handle(QEvent& event) {
    if (event.type() == QEvent::DragLeave) return target->OnDragLeave();
    auto& e = static_cast<QDropEvent&>(event);
    auto data = dataFrom(e.mimeData());
    QPoint at = e.position().toPoint();
    Point point{at.x(), at.y()};
    if (event.type() == QEvent::DragEnter) return answer(e, target->OnDragEnter(*data, keysOf(e), point));
    if (event.type() == QEvent::DragMove) return answer(e, target->OnDragOver(*data, keysOf(e), point));
    bool taken = target->OnDrop(*data, effect, point);
    answer(e, taken ? effect : DropNone);
  }
  bool eventFilter(QObject*, QEvent* e) override {
    switch (e->type()) {
      case QEvent::DragEnter:
      case QEvent::DragMove:
      case QEvent::DragLeave:
      case QEvent::Drop:
        break;
      default:
        return false;
    }
    try {
      handle(*e);
    } catch (...) {
      failure = std::current_exception();
      e->ignore();
    }
    return true;
  }
};

QWidget* contentOf(const CWnd& window) {  // a scrolled window's drags arrive at its content
  QWidget* widget = widgetOf(window);
  auto* area = qobject_cast<QAbstractScrollArea*>(widget);
  return area ? area->viewport() : widget;
}
void rethrowFailure() {
  if (auto f = std::exchange(failure, nullptr)) std::rethrow_exception(f);
}

}  // namespace

void registerDropTarget(CWnd& window, DropTarget* target) {
  QWidget* widget = contentOf(window);
  if (!widget) return;
  for (QObject* child : widget->children())
    if (auto* old = dynamic_cast<DropFilter*>(child)) {
      delete old;
      break;
    }
  if (target) new DropFilter(widget, target);
  widget->setAcceptDrops(target != nullptr);
}

DropEffect DoDragDrop(CWnd& from, std::shared_ptr<DataObject> data, uint32_t allowed) {
  QWidget* widget = widgetOf(from);
  if (!widget) return DropNone;
  auto* drag = new QDrag(widget);  // the toolkit deletes it
  drag->setMimeData(toolkitData(std::move(data)));
  Qt::DropAction done = drag->exec(Qt::DropActions::fromInt(int(allowed)));
  rethrowFailure();
  return DropEffect(int(done));
}

DropEffect dropOn(CWnd& window, std::shared_ptr<DataObject> data, uint32_t allowed, Point point,
                  uint32_t keys) {
  QWidget* widget = contentOf(window);
  if (!widget || !widget->acceptDrops()) return DropNone;
  std::unique_ptr<QMimeData> mime(toolkitData(std::move(data)));
  auto actions = Qt::DropActions::fromInt(int(allowed));
  QPoint at(point.x, point.y);
  QDragEnterEvent enter(at, actions, mime.get(), Qt::LeftButton, modifiersOf(keys));
  QCoreApplication::sendEvent(widget, &enter);
  QDragMoveEvent move(at, actions, mime.get(), Qt::LeftButton, modifiersOf(keys));
  if (enter.isAccepted()) QCoreApplication::sendEvent(widget, &move);
  DropEffect effect = DropNone;
  if (enter.isAccepted() && move.isAccepted()) {
    QDropEvent drop(at, actions, mime.get(), Qt::NoButton, modifiersOf(keys));
    QCoreApplication::sendEvent(widget, &drop);
    if (drop.isAccepted()) effect = DropEffect(int(drop.dropAction()));
  } else {
    QDragLeaveEvent leave;
    QCoreApplication::sendEvent(widget, &leave);
  }
  rethrowFailure();
  return effect;
}

}  // namespace vr
