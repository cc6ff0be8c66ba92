// Pictures that follow the colours of buttons. They are drawn in black (the text), 0x808080 (the shadow),
// 0xC0C0C0 (the face) and white (the highlight); other colours stay as they are.
#pragma once
#include "platform/draw/bitmap.h"

namespace vr {

class CDC;

Bitmap withButtonColours(Bitmap);
Bitmap withTransparentCorner(Bitmap);  // All pixels like the top left one become transparent.

// Draw a part of a picture, whose top left pixel has the transparent colour, in the system's colours.
void DrawSysColourBitmap(const Bitmap&, Rect part, CDC&, Point to);
void DrawShadowBitmap(const Bitmap&, Rect part, CDC&, Point to);  // embossed, as what is disabled

}  // namespace vr
