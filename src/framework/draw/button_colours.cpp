/*
 * Recolours pictures pixel by pixel and draws them, either in the system's button colours or
 * embossed in shadow and highlight. The work is done on copies, so the caller's picture stays as
 * it was, and pixels set to kNoPixel are the transparent ones. Both drawing functions first clip
 * the part to the picture and draw nothing if none of it is left.
 */
#include "framework/draw/button_colours.h"

#include <algorithm>

#include "platform/draw/dc.h"
#include "platform/draw/pixel.h"
#include "platform/window/application.h"

namespace vr {

// Black differs from kNoPixel only in its top byte, so comparisons must take in all 32 bits.
static constexpr uint32_t kTextPixel = 0xFF000000, kShadowPixel = 0xFF808080, kFacePixel = 0xFFC0C0C0,
                          kPalePixel = 0xFFDFDFDF, kHighlightPixel = 0xFFFFFFFF, kPaperPixel = 0xFFFBFBFB,
                          kNoPixel = 0;

// Takes the rows as one block, from the first to the end of the last, which needs them to follow
// each other without gaps.
static std::span<uint32_t> allPixels(Bitmap& picture) {
  return {picture.row(0), picture.row(picture.height())};
}

static void drawUnscaled(const Bitmap& picture, CDC& dc, Point to) {
  Rect whole{0, 0, picture.width(), picture.height()};
  dc.DrawBitmap(picture, whole.moved(to), whole);
}

Bitmap withButtonColours(Bitmap picture) {
  const struct {
    uint32_t drawn, shown;
  } colours[] = {{kTextPixel, pixelOf(GetSysColor(COLOR_BTNTEXT))},
                 {kShadowPixel, pixelOf(GetSysColor(COLOR_BTNSHADOW))},
                 {kFacePixel, pixelOf(GetSysColor(COLOR_BTNFACE))},
                 {kHighlightPixel, pixelOf(GetSysColor(COLOR_BTNHIGHLIGHT))}};
  picture.jpeg = nullptr;  // The file that the picture came from does not show the new colours.
  // Each pixel is looked up once, by its drawn colour. Replacing one colour after the other could
  // change a pixel twice, when a system colour equals another drawn one.
  for (uint32_t& pixel : allPixels(picture)) {
    auto colour = std::ranges::find_if(colours, [&](auto& c) { return c.drawn == pixel; });
    if (colour != std::end(colours)) pixel = colour->shown;
  }
  return picture;
}

Bitmap withTransparentCorner(Bitmap picture) {
  // A copy, because the replacing overwrites this very pixel.
  const uint32_t corner = picture.row(0)[0];
  std::ranges::replace(allPixels(picture), corner, kNoPixel);
  return picture;
}

void DrawSysColourBitmap(const Bitmap& picture, Rect part, CDC& dc, Point to) {
  part = part.intersected({0, 0, picture.width(), picture.height()});
  if (part.empty()) return;
  const uint32_t transparent = picture.row(part.top)[part.left];
  Bitmap shown = withButtonColours(partOf(picture, part));
  std::ranges::replace(allPixels(shown), transparent, kNoPixel);
  drawUnscaled(shown, dc, to);
}

void DrawShadowBitmap(const Bitmap& picture, Rect part, CDC& dc, Point to) {
  part = part.intersected({0, 0, picture.width(), picture.height()});
  if (part.empty()) return;
  // The ground and all light colours stay transparent.
  const uint32_t unseen[] = {picture.row(part.top)[part.left], kFacePixel, kPalePixel, kHighlightPixel,
                             kPaperPixel};
  const uint32_t shadow = pixelOf(GetSysColor(COLOR_BTNSHADOW));
  const uint32_t highlight = pixelOf(GetSysColor(COLOR_BTNHIGHLIGHT));
  // One pixel wider and higher, for the highlight that falls to the lower right of the last row
  // and column.
  Bitmap shown(part.width() + 1, part.height() + 1);
  std::ranges::fill(allPixels(shown), kNoPixel);
  for (int y = 0; y < part.height(); ++y)
    for (int x = 0; x < part.width(); ++x) {
      if (std::ranges::count(unseen, picture.row(part.top + y)[part.left + x])) continue;
      shown.row(y)[x] = shadow;
      // The loops reach that pixel later, so a shadow of its own replaces this highlight: pixels
      // at (0,0) and (1,1) end as shadows there and one highlight at (2,2).
      shown.row(y + 1)[x + 1] = highlight;
    }
  drawUnscaled(shown, dc, to);
}

}  // namespace vr
