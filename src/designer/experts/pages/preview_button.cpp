/*
 * Keeps an optional bitmap and paints it over the whole button, asking for a repaint whenever the
 * bitmap changes.
 */
#include "designer/experts/pages/preview_button.h"

#include "platform/draw/dc.h"
#include "platform/window/application.h"

namespace vr {

void StylePreviewButton::SetBitmap(std::optional<Bitmap> bitmap) {
  bitmap_ = std::move(bitmap);
  Invalidate();
}

bool StylePreviewButton::DrawItem(DRAWITEMSTRUCT& draw) {
  if (bitmap_) draw.dc->DrawBitmap(*bitmap_, draw.box, {0, 0, bitmap_->width(), bitmap_->height()});
  // Drawn last, since the picture fills the same box and would cover the frame.
  draw.dc->FrameRect(draw.box, Brush{.color = GetSysColor(COLOR_BTNSHADOW)});
  return true;
}

}  // namespace vr
