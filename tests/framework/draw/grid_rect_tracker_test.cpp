/*
 * Builds trackers over small rectangles and checks their handle masks, then draws some onto a
 * fresh bitmap and samples pixels. The colours come from the system unless the caller gives its
 * own. Draw must hand the device context back with its text colour and origin unchanged.
 */
#include "framework/draw/grid_rect_tracker.h"

#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "platform/window/application.h"

using namespace vr;

TEST_CASE("A grid's tracker has handles at its corners when there is room") {
  struct {
    Rect rect;
    uint32_t mask;
  } cases[] = {
      {{0, 0, 19, 50}, 0xF0}, {{0, 0, 50, 19}, 0xF0}, {{0, 0, 20, 20}, 0xFF}, {{20, 20, 0, 0}, 0xFF}};
  // Twenty units are enough: 20 by 20 gives 0xFF, while 19 in either direction clears the low four
  // bits. An empty rectangle gives 0xFF too.
  for (auto& c : cases) CHECK(GridRectTracker(c.rect, 0).GetHandleMask() == c.mask);
}

TEST_CASE("A grid's tracker is drawn in the system's colours or in given ones, in device units") {
  const Color red = rgb(255, 0, 0), green = rgb(0, 255, 0), white = rgb(255, 255, 255);
  const Color highlight = GetSysColor(COLOR_HIGHLIGHT);
  struct {
    std::optional<Color> givenHandles, givenHatch;
    Color handles, hatch;
  } cases[] = {{{}, {}, highlight, GetSysColor(COLOR_WINDOW)},
               {{}, white, highlight, white},
               {red, green, red, green}};
  for (auto& c : cases) {
    CDC dc = CDC::onBitmap(std::make_shared<Bitmap>(60, 60));
    dc.SetViewportOrg({7, 7});
    dc.SetTextColor(red);
    GridRectTracker({10, 10, 50, 50}, CRectTracker::hatchedBorder | CRectTracker::resizeOutside,
                    c.givenHandles, c.givenHatch)
        .Draw(dc);
    CHECK(dc.GetTextColor() == red);
    // Setting the origin to zero answers the old one and lets GetPixel below count in device
    // units; otherwise the samples would lie 7 off.
    CHECK(dc.SetViewportOrg({}) == Point{7, 7});

    auto pixelsOf = [&](Color colour, Point from) {  // of four in a row
      int count = 0;
      for (int x = 0; x < 4; ++x) count += dc.GetPixel(from + Point{x, 0}) == colour;
      return count;
    };
    CHECK(pixelsOf(c.handles, {5, 5}) == 4);
    CHECK(pixelsOf(c.handles, {15, 7}) == 1);
    CHECK(pixelsOf(c.hatch, {15, 7}) == 3);
    CHECK(pixelsOf(white, {10, 20}) == 4);
  }
}
