/*
 * Checks the conversion between twips and pixels, and the drawing resources that are shared by the
 * whole process. Fonts, brushes and pens are made when asked for and freed together, while bitmaps
 * are counted by user. The bitmap case swaps the process's resources for its own and must put them
 * back at its end.
 */
#include "framework/draw/shared_gdi.h"

#include "platform/draw/bitmap.h"
#include "platform/res/resource.h"
#include "platform/window/application.h"
#include "support/folder.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("a pixel of the screen is 15 twips") {
  CHECK(TwipsToPixels({0, 180}) == Point{0, 12});
  // A negative coordinate becomes 0 instead of a negative number of twips.
  CHECK(PixelsToTwipsPoint({-3, 4}) == Point{0, 60});
  // 40000 pixels are 600000 twips, which shows that the result is wider than its 16-bit argument.
  for (uint16_t pixels : {0, 1, 3, 6, 40000}) {
    CHECK(PixelsToTwipsWidth(pixels) == pixels * 15);
    CHECK(PixelsToTwipsHeight(pixels) == pixels * 15);
  }
  CDC dc = CreateDisplayIC();
  SetTwipsMapping(dc, 33);
  // 33 percent of 96 dots is 31.68, cut to 31 an inch. Ten inches are therefore 310 dots and not
  // 317.
  CHECK(dc.LPtoDP({1440, 14400}) == Point{31, 310});  // whole dots an inch
}

TEST_CASE("the shared tools have the system's colours, and come again after they were freed") {
  // The second round runs after everything was freed, so the getters must build their objects
  // anew.
  for (int round = 0; round < 2; ++round) {
    CHECK(GetSharedDialogFontMetrics().height == 12);
    CHECK(GetSharedDialogFont().faceName == "MS Sans Serif");
    CHECK(GetSharedWindowBrush().color == GetSysColor(COLOR_WINDOW));
    CHECK(GetSharedHighlightPen().color == GetSysColor(COLOR_BTNHIGHLIGHT));
    CHECK(GetSharedShadowPen().color == GetSysColor(COLOR_BTNSHADOW));
    CHECK(GetSharedButtonTextPen().color == GetSysColor(COLOR_BTNTEXT));
    FreeSharedGdiResources();
  }
}

TEST_CASE("a shared bitmap stays until its last user lets go") {
  TestFolder folder;
  writeFile(folder / "seven.png", writePng(Bitmap(7, 3)));
  writeFile(folder / "test.res", "pictures\n  7 \"seven.png\"");
  useResources(loadResources(folder.path).value());

  const Bitmap* bitmap = GetSharedBitmap(7);
  REQUIRE(bitmap);
  // This second request raises the count to two, so the bitmap outlives the first release and goes
  // with the second.
  CHECK(GetSharedBitmap(7, true) == bitmap);
  CHECK(ReleaseSharedBitmap(bitmap));
  CHECK(bitmap->width() == 7);
  CHECK(ReleaseSharedBitmap(bitmap));
  CHECK_FALSE(ReleaseSharedBitmap(bitmap));
  CHECK(ReleaseSharedBitmap(nullptr));
  CHECK_FALSE(GetSharedBitmap(8));
  useResources(loadResources(resourceFolder()).value());
}
