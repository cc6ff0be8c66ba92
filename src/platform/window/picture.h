#pragma once
#include "platform/draw/bitmap.h"
#include "platform/window/window.h"

namespace vr {

// What a person sees of the window, with its controls, also without a screen. Tests and tools look at it:
//   writeFile("dialog.png", writePng(pictureOf(dialog)));
Bitmap pictureOf(const CWnd&);

}  // namespace vr
