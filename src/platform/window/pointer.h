// What lies under the mouse, and the pictures that its pointer takes from the resources.
#pragma once
#include <optional>
#include <string_view>

#include "platform/window/window.h"

namespace vr {

// The innermost window at a point of the screen, which is shown and enabled. Null: none of the program's is
// there.
CWnd* windowFromPoint(Point onScreen);

// The pointer over the window, or wherever it is while the window has the capture. It points with the first
// pixel from the top that is not transparent. An empty name, or one that the resources lack, gives it the
// pointer of the window around it.
void setPointer(CWnd&, std::string_view idOrName);
std::string pointerOf(const CWnd&);  // the name that was set last; empty: none

// A frame over a part of the client area, which shows where a drop would go. Nothing: none.
void showDropMark(CWnd&, std::optional<Rect>);
std::optional<Rect> dropMarkOf(const CWnd&);

}  // namespace vr
