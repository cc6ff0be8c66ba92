// What all dialogs and controls draw with, and twips on the screen.
#pragma once
#include "platform/draw/dc.h"

namespace vr {

// Each pen, brush and font is made when it is first asked for, and stays as it is when the system's colours
// change.
Brush GetSharedWindowBrush();
Pen GetSharedHighlightPen();
Pen GetSharedShadowPen();
Pen GetSharedButtonTextPen();
LOGFONT GetSharedDialogFont();
TEXTMETRIC GetSharedDialogFontMetrics();
void FreeSharedGdiResources();  // Frees all of the above.

// A picture of the resources, counted; null when there is none. Whoever asks first decides about its colours.
const Bitmap* GetSharedBitmap(uint16_t resourceId, bool systemColours = false);
bool ReleaseSharedBitmap(const Bitmap*);  // Answers false if it is none of the shared ones.

// Device contexts that take twips themselves: a QMDrawContext on one would scale twice.
CDC CreateDisplayIC();
void SetTwipsMapping(CDC&, int32_t zoomPercent = 100);

Point TwipsToPixels(Point);
Point PixelsToTwipsPoint(Point);  // never below 0
int32_t PixelsToTwipsWidth(uint16_t pixels);
int32_t PixelsToTwipsHeight(uint16_t pixels);

}  // namespace vr
