/*
 * Calls the message pump under a temporary filter on the application that swallows key, mouse
 * button, wheel and context menu events, and notes whether a swallowed key press was Escape.
 */
#include "platform/window/user_break.h"

#include <QApplication>
#include <QKeyEvent>
#include <QThread>

#include "platform/window/application.h"
#include "platform/window/event_filter.h"

namespace vr {

bool escapeWasPressed() {
  if (!qobject_cast<QApplication*>(QCoreApplication::instance()) ||
      QThread::currentThread() != qApp->thread())
    return false;
  bool escape = false;
  // The filter writes to a local variable; declared after it, the filter is destroyed first.
  const std::unique_ptr<QObject> filter(filterEvents(qApp, [&escape](QEvent* e) {
    switch (e->type()) {
      case QEvent::KeyPress: escape |= static_cast<QKeyEvent*>(e)->key() == Qt::Key_Escape; return true;
      case QEvent::KeyRelease:
      case QEvent::ShortcutOverride:
      case QEvent::Shortcut:
      case QEvent::MouseButtonPress:
      case QEvent::MouseButtonRelease:
      case QEvent::MouseButtonDblClick:
      case QEvent::Wheel:
      case QEvent::ContextMenu: return true;
      default: return false;
    }
  }));
  PumpMessages();
  return escape;
}

}  // namespace vr
