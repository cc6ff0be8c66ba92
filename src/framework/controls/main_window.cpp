/*
 * Keeps one window handle per thread and looks up the object at each call.
 */
#include "framework/controls/main_window.h"

#include "platform/window/window.h"

namespace vr {

static thread_local HWND mainWindowOfThread = 0;

CWnd* GetMainWindow() {
  return windowFrom(mainWindowOfThread);
}

void SetMainWindow(CWnd* window) {
  mainWindowOfThread = window ? window->handle() : 0;
}

}  // namespace vr
