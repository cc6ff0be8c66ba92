#include "platform/window/wheel.h"

#include <QApplication>
#include <QEvent>
#include <QWidget>

#include "platform/window/event_filter.h"

namespace vr {

void turnWithKeyboardOnly(QWidget& control) {
  control.setFocusPolicy(Qt::StrongFocus);  // The wheel does not bring the keyboard.
  filterEvents(&control, [&control](QEvent* e) {
    if (e->type() != QEvent::Wheel) return false;
    const QWidget* const keyboard = QApplication::focusWidget();
    if (keyboard == &control || (keyboard && control.isAncestorOf(keyboard))) return false;
    e->ignore();  // It goes on to the window around the control.
    return true;
  });
}

}  // namespace vr
