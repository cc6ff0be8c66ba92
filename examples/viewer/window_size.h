// The size that a program's window begins with.
#pragma once
#include <algorithm>

#include "platform/window/application.h"

// In the middle of the screen, and no larger than that: what lies outside cannot be reached. The frame is not
// there yet; its caption will move the window down.
inline void openCentered(vr::CWnd& window, vr::Size wanted) {
  using namespace vr;
  const Size frame{2 * GetSystemMetrics(SM_CXFRAME),
                   2 * (GetSystemMetrics(SM_CYCAPTION) + GetSystemMetrics(SM_CYFRAME))};
  window.MoveWindow({0, 0, std::min(wanted.cx, GetSystemMetrics(SM_CXFULLSCREEN) - frame.cx),
                     std::min(wanted.cy, GetSystemMetrics(SM_CYFULLSCREEN) - frame.cy)});
  window.CenterWindow();
}
