// For the .cpp files of this folder.
#pragma once
#include <QApplication>
#include <QWheelEvent>

namespace vr {

// A control whose value the wheel changes, but only where the keyboard is: who scrolls past it changes
// nothing.
template <class Control>
class TurnedWithKeyboard : public Control {
 public:
  template <class... Arguments>
  explicit TurnedWithKeyboard(Arguments... arguments) : Control(arguments...) {
    this->setFocusPolicy(Qt::StrongFocus);  // The wheel does not bring the keyboard.
  }

 protected:
  void wheelEvent(QWheelEvent* e) override {
    const QWidget* const keyboard = QApplication::focusWidget();
    if (keyboard == this || (keyboard && this->isAncestorOf(keyboard))) return Control::wheelEvent(e);
    e->ignore();
  }
};

}  // namespace vr
