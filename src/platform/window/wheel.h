// For the .cpp files of this folder.
#pragma once

class QWidget;

namespace vr {

// The wheel then changes the control's value only where the keyboard is: who scrolls past it changes nothing.
void turnWithKeyboardOnly(QWidget& control);

}  // namespace vr
