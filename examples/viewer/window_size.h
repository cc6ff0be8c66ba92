// The size that a program's window begins with.
#pragma once
#include <algorithm>

#include "platform/window/application.h"
#include "platform/window/screen_pixels.h"

// Opens a window in the middle of the screen, and no larger than that: what lies outside cannot be reached.
// The frame is not there yet; its caption will move the window down.
inline void openCentered(vr::CWnd& window, vr::Size wanted) {
  using namespace vr;
  const Size frame{2 * GetSystemMetrics(SM_CXFRAME),
                   2 * (GetSystemMetrics(SM_CYCAPTION) + GetSystemMetrics(SM_CYFRAME))};
  const Rect room = RoomOnPrimaryScreen();
  window.MoveWindow({room.left, room.top, room.left + std::min(wanted.cx, room.width() - frame.cx),
                     room.top + std::min(wanted.cy, room.height() - frame.cy)});
  window.CenterWindow();
}
