/*
 * Checks the state of a context rather than its pixels: the conversion between logical and device
 * points, saving and restoring, handles and capabilities. Most contexts here are made for
 * measuring only and need no bitmap. Within a test the calls build on each other, so their order
 * matters.
 */
#include "drawing.h"

using namespace vr;

// Apart from MM_TEXT these modes have y pointing up, which turns the sign. Results are rounded to
// the nearest pixel: of 15 twips to a pixel, 7 give 0 and 8 give 1.
TEST_CASE("mapping modes bring logical units to pixels of 1/96 inch") {
  struct {
    int mode;
    Point logical, device;
  } cases[] = {
      {MM_TEXT, {7, -3}, {7, -3}},
      {MM_TWIPS, {15, -15}, {1, 1}},
      {MM_TWIPS, {7, 7}, {0, 0}},
      {MM_TWIPS, {8, -8}, {1, 1}},
      {MM_TWIPS, {1440, 1440}, {96, -96}},
      {MM_LOMETRIC, {254, -254}, {96, 96}},
      {MM_HIMETRIC, {2540, -1270}, {96, 48}},
      {MM_LOENGLISH, {100, -50}, {96, 48}},
      {MM_HIENGLISH, {1000, -250}, {96, 24}},
  };
  CDC dc = CDC::forMeasuring();
  for (auto& c : cases) {
    CAPTURE(c.mode);
    dc.SetMapMode(c.mode);
    CHECK(dc.LPtoDP(c.logical) == c.device);
  }
  dc.SetMapMode(MM_TWIPS);
  // The way back multiplies by 15 and turns y again, so pixel 3 gives -45.
  CHECK(dc.DPtoLP({1, 3}) == Point{15, -45});
}

TEST_CASE("windows and viewports move and scale; the isotropic mode keeps squares square") {
  CDC dc = CDC::forMeasuring();
  // The mode has to come before the extents, as the fixed modes do not take them.
  dc.SetMapMode(MM_ANISOTROPIC);
  dc.SetWindowExt({1440, 1440});
  dc.SetViewportExt({192, 96});
  dc.SetWindowOrg({1440, 0});
  CHECK(dc.SetViewportOrg({10, 20}) == Point{});
  // For x, (2160 - 1440) * 192 / 1440 is 96, and for y, 720 * 96 / 1440 is 48; the viewport's
  // origin is added last.
  CHECK(dc.LPtoDP({2160, 720}) == Point{10 + 96, 20 + 48});
  CHECK(dc.DPtoLP({106, 68}) == Point{2160, 720});

  CDC square = CDC::forMeasuring();
  square.SetMapMode(MM_ISOTROPIC);
  square.SetWindowExt({100, 100});
  square.SetViewportExt({400, 200});
  // The extents ask for factors of 4 and 2; the smaller one is used for both directions.
  CHECK(square.LPtoDP({100, 100}) == Point{200, 200});

  CDC text = CDC::forMeasuring();
  text.SetWindowExt({100, 100});  // fixed modes keep their scale
  CHECK(text.LPtoDP({5, 5}) == Point{5, 5});
}

TEST_CASE("what is saved comes back, one level or several") {
  CDC dc = CDC::forMeasuring();
  Pen red{PenStyle::Solid, 3, kRed};
  // SaveDC returns the number of levels now saved, counting from 1.
  CHECK(dc.SaveDC() == 1);
  CHECK(dc.SelectPen(red) == Pen{});
  dc.SetMapMode(MM_TWIPS);
  CHECK(dc.SaveDC() == 2);
  dc.SelectFont(fontOf("Arial", -20));
  CHECK(dc.SaveDC() == 3);
  // Of three levels, -2 goes back to the state saved second: the pen is already red, the font not
  // yet chosen. Only the first level remains.
  CHECK(dc.RestoreDC(-2));
  CHECK(dc.GetFont() == LOGFONT{});
  CHECK(dc.GetPen() == red);
  // A level that does not exist is refused and leaves the state as it is.
  CHECK(!dc.RestoreDC(5));
  CHECK(dc.RestoreDC(1));
  CHECK(dc.GetMapMode() == MM_TEXT);
  // Restoring level 1 used it up, so nothing is left to restore.
  CHECK(!dc.RestoreDC());
}

TEST_CASE("a handle leads to its context as long as that lives") {
  HDC first, second;
  {
    CDC a = CDC::forMeasuring(), b = CDC::forMeasuring();
    first = a.handle();
    second = b.handle();
    CHECK(first != second);
    CHECK(CDC::from(first) == &a);
    CDC moved = std::move(a);
    // Moving takes the handle along, and the lookup must follow to the new address.
    CHECK(CDC::from(first) == &moved);
  }
  CHECK(!CDC::from(first));
  // Numbers keep rising and are not given out again, so an old handle cannot lead to a newer
  // context.
  CHECK(CDC::forMeasuring().handle() > second);
}

TEST_CASE("capabilities follow the device") {
  auto bitmap = std::make_shared<Bitmap>(400, 200);
  bitmap->dpiX = bitmap->dpiY = 200;
  CDC dc = CDC::onBitmap(bitmap);
  CHECK(dc.GetDeviceCaps(LOGPIXELSX) == 200);
  CHECK(dc.GetDeviceCaps(HORZRES) == 400);
  // 200 pixels at 200 to the inch are 25.4 millimetres, reported as 25.
  CHECK(dc.GetDeviceCaps(VERTSIZE) == 25);
  CHECK(dc.GetDeviceCaps(NUMCOLORS) == -1);
}
