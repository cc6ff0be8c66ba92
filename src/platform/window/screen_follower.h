// For the .cpp files of this folder.
#pragma once
#include <functional>

class QSize;
class QWidget;

namespace vr {

// A window that is moved to a screen of another scale keeps its pixels, and so has more room or less than its
// contents need. When it rests there, it gets the size in units that it had before, or `resize` gets that.
// Then it is moved so that all of it can be seen, as far as the screen has room. So is a window that opens
// where no screen is.
void followScreens(QWidget& window, std::function<void(QSize before)> resize = {});

}  // namespace vr
