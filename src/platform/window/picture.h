#pragma once
#include "platform/draw/bitmap.h"
#include "platform/window/window.h"

namespace vr {

// What a person sees of the window, with its controls, also without a screen. Tests and tools look at it:
//   writeFile("dialog.png", writePng(pictureOf(dialog)));
Bitmap pictureOf(const CWnd&);

// Whether a part of the text of a label, button, frame or drop-down list finds no room. Fields and lists,
// which scroll, answer false.
bool isTextCut(const CWnd&);
int textWidthIn(const CWnd&, std::string_view);  // pixels, in the font of the window; 0 when there is none
// For rows of lists: the same with the room of an average character around it.
int rowWidthIn(const CWnd&, std::string_view);

}  // namespace vr
