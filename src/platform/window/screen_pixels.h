// The pixels of a screen. One unit in which windows are counted may be several of them, or one and a half.
//
// What OnPaint or an item's owner draws comes out in these pixels by itself. Who keeps a picture of its own
// to show it later makes it as fine as PixelsPerUnit says, and draws it in its size in units.
#pragma once
#include "platform/window/window.h"

namespace vr {

double PixelsPerUnit(const CWnd&);  // of the screen on which the window is now

Rect RoomOnPrimaryScreen();  // in units, without bars of the desktop

// For tests. Takes a window to the screen of that number as somebody who drags it does: with the pixels that
// it has.
void DragToScreen(CWnd&, size_t screen);

}  // namespace vr
