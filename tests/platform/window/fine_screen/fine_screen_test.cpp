// Windows on a screen with three pixels for two units.
#include <cstdlib>

#include "platform/draw/dc.h"
#include "platform/window/client_dc.h"
#include "platform/window/controls.h"
#include "platform/window/picture.h"
#include "platform/window/screen_pixels.h"
#include "platform/window/scroll.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

constexpr double kScale = 1.5;
constexpr Color kRed = rgb(255, 0, 0), kBlue = rgb(0, 0, 255);
// Initialised before main runs, because Qt reads this variable when its application starts. The
// last argument replaces a value that the environment already has.
[[maybe_unused]] const int kScaled = setenv("QT_SCALE_FACTOR", "1.5", 1);  // before the first window

// Stripes of one unit reveal any scaling of a finished picture: blending neighbours would give a
// colour that is neither red nor blue.
struct Striped : CWnd {  // each unit of another colour than its neighbours
  void OnPaint(CDC& dc) override {
    const Rect all = GetClientRect();
    for (int x = 0; x < all.right; ++x) dc.FillSolidRect({x, 0, x + 1, all.bottom}, x % 2 ? kRed : kBlue);
  }
};

uint32_t pixelOf(Color c) {
  return 0xFF000000 | uint32_t(redOf(c)) << 16 | uint32_t(greenOf(c)) << 8 | blueOf(c);
}

// Where the rows of a picture are of these two colours alone; empty if others lie between them.
Rect stripesIn(const Bitmap& picture) {
  // The first pass finds the smallest box around all red and blue pixels, the second looks for any
  // other colour inside it. One blurred pixel within the box is enough for an empty result.
  Rect stripes;
  for (int y = 0; y < picture.height(); ++y)
    for (int x = 0; x < picture.width(); ++x) {
      // Filling in the alpha byte leaves just the colour to be compared.
      const uint32_t c = picture.row(y)[x] | 0xFF000000;
      if (c != pixelOf(kRed) && c != pixelOf(kBlue)) continue;
      // The first hit sets the box; merging it with the empty one would stretch it to the origin.
      if (stripes.empty()) stripes = {x, y, x + 1, y + 1};
      stripes = {std::min(stripes.left, x), std::min(stripes.top, y), std::max(stripes.right, x + 1),
                 std::max(stripes.bottom, y + 1)};
    }
  for (int y = stripes.top; y < stripes.bottom; ++y)
    for (int x = stripes.left; x < stripes.right; ++x)
      if (const uint32_t c = picture.row(y)[x] | 0xFF000000; c != pixelOf(kRed) && c != pixelOf(kBlue))
        return {};
  return stripes;
}

}  // namespace

TEST_CASE("what a window draws has the screen's own pixels, wherever it begins") {
  CWnd frame;
  REQUIRE(frame.CreateEx(0, "", "", WS_POPUP | WS_CAPTION, {0, 0, 200, 100}, nullptr, 0));
  // Every edge is multiplied by 1.5 and a half is rounded up: 11 gives 16.5 and so 17, 31 gives
  // 46.5 and so 47, 52 gives 78. Edges are rounded, not sizes.
  struct {
    Rect place, pixels;
  } cases[] = {{{10, 10, 50, 30}, {15, 15, 75, 45}},
               {{11, 10, 50, 30}, {17, 15, 75, 45}},  // begins within a pixel
               {{11, 11, 52, 31}, {17, 17, 78, 47}}};
  for (const auto& each : cases) {
    CAPTURE(each.place.left);
    Striped stripes;
    REQUIRE(stripes.CreateEx(0, "", "", WS_CHILD | WS_VISIBLE, each.place, &frame, 0));
    frame.ShowWindow();
    CHECK(PixelsPerUnit(stripes) == kScale);
    CHECK(stripesIn(pictureOf(frame)) == each.pixels);
    // GetPixel counts in units from the window's own corner, so 8 is an even, blue stripe and 9 a
    // red one wherever the window begins.
    CHECK(CClientDC(stripes).GetPixel({8, 5}) == kBlue);
    CHECK(CClientDC(stripes).GetPixel({9, 5}) == kRed);
  }
}

TEST_CASE("a window that scrolls by parts of pixels is as sharp as before") {
  struct Scrolled : Striped {
    int from = 0;
    void OnPaint(CDC& dc) override {
      dc.SetViewportOrg({0, -from});
      for (int y = 0; y < 100; ++y) dc.FillSolidRect({0, y, 200, y + 1}, y % 2 ? kRed : kBlue);
    }
  } window;
  REQUIRE(window.CreateEx(0, "", "", WS_POPUP | WS_CAPTION, {0, 0, 60, 40}, nullptr, 0));
  window.ShowWindow();
  // The offsets add up to 1, 3 and 6 units, which are 1.5, 4.5 and 9 pixels, so two of three
  // positions fall within a pixel.
  for (int by : {1, 2, 3}) {
    CAPTURE(by);
    window.from += by;
    window.ScrollWindow(0, -by);
    const Bitmap scrolled = pictureOf(window);
    window.Invalidate();
    const Bitmap anew = pictureOf(window);
    CHECK(stripesIn(scrolled) == Rect{0, 0, 90, 60});
    // All 60 rows are compared at once, from row 0 up to where row 60 would begin: moved pixels
    // must equal freshly painted ones.
    CHECK(std::equal(scrolled.row(0), scrolled.row(60), anew.row(0)));
  }
}

TEST_CASE("an item that its owner draws is as sharp") {
  struct Drawn : CButton {
    bool DrawItem(DRAWITEMSTRUCT& item) override {
      for (int x = item.box.left; x < item.box.right; ++x)
        item.dc->FillSolidRect({x, item.box.top, x + 1, item.box.bottom}, x % 2 ? kRed : kBlue);
      return true;
    }
  } button;
  CWnd frame;
  REQUIRE(frame.CreateEx(0, "", "", WS_POPUP | WS_CAPTION, {0, 0, 200, 100}, nullptr, 0));
  REQUIRE(
      button.CreateEx(0, "BUTTON", "", WS_CHILD | WS_VISIBLE | BS_OWNERDRAW, {11, 11, 52, 31}, &frame, 0));
  frame.ShowWindow();
  // The same place as the third case of the first test, hence the same pixels.
  CHECK(stripesIn(pictureOf(frame)) == Rect{17, 17, 78, 47});
}
