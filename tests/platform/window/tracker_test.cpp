/*
 * Checks the tracker that lets the mouse move and resize a rectangle: where a drag leaves it,
 * which handle a point hits, and where it draws. The windows here hand a press of the left button
 * to Track, which follows the mouse until the drag is over and returns whether the rectangle
 * changed. A derived tracker shows how a program can bend the rectangle as it is dragged and hear
 * of the change.
 */
#include "platform/window/tracker.h"

#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "platform/window/script_steps.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
using T = CRectTracker;
struct Tracked : CWnd {
  Tracked() { REQUIRE(Create(nullptr, {0, 0, 400, 300}, 0)); }
  CRectTracker tracker{{100, 100, 200, 150}, T::resizeOutside};
  bool invert = false, changed = false;
  intptr_t OnMessage(const Msg& m) override {
    if (m.id != WM_LBUTTONDOWN) return CWnd::OnMessage(m);
    changed = tracker.Track(*this, m.point(), invert);
    return 0;
  }
};
struct InSteps : CRectTracker {  // of 10 pixels
  using CRectTracker::CRectTracker;
  std::string log;
  // Whole-number division drops the remainder, so an edge at 89 goes to 80, not to the nearer 90.
  void AdjustRect(int, Rect& r) const override {
    r = {r.left / 10 * 10, r.top / 10 * 10, r.right / 10 * 10, r.bottom / 10 * 10};
  }
  // When this is called rect already holds the new place, and the old one comes as the argument.
  void OnChangedRect(Rect before) override {
    log += std::to_string(before.left) + ">" + std::to_string(rect.left) + " ";
  }
};
}  // namespace

TEST_CASE("a rectangle is moved and resized by the mouse") {
  struct Case {
    const char* what;
    std::vector<Point> path;
    bool invert;
    Rect after;
  };
  const Rect before{100, 100, 200, 150};
  // Only the way from the first point to the last counts: 150, 120 to 160, 140 moves by 10 and 20
  // whatever lies between. A side ignores movement along itself. The left edge dragged by 203
  // stops at 195, five short of the right one; with invert, dragged by 200 it lands at 300 and the
  // edges change places, giving 200 to 300.
  for (auto& c : {
           Case{"the middle moves it", {{150, 120}, {20, 30}, {160, 140}}, false, {110, 120, 210, 170}},
           Case{"a corner resizes it", {{97, 97}, {87, 107}}, false, {90, 110, 200, 150}},
           Case{"a side moves one edge", {{202, 125}, {222, 300}}, false, {100, 100, 220, 150}},
           Case{
               "an edge stops before the opposite one", {{97, 125}, {300, 125}}, false, {195, 100, 200, 150}},
           Case{"or passes it", {{97, 125}, {297, 125}}, true, {200, 100, 300, 150}},
           Case{"outside there is nothing to move", {{50, 50}, {60, 60}}, false, before},
           Case{"a click changes nothing", {{150, 120}}, false, before},
       }) {
    CAPTURE(c.what);
    Tracked w;
    w.invert = c.invert;
    dragMouse(w, c.path);
    CHECK(w.tracker.rect == c.after);
    // Track must return true exactly when the rectangle is another than before.
    CHECK(w.changed == !(c.after == before));
  }
}

TEST_CASE("handles and borders") {
  struct Case {
    uint32_t style;
    Point at;
    int hit;
  };
  // Handles lie outside or inside the rectangle by style, so 97, 97 hits the one and misses the
  // other. A solid line is one pixel wide: 99 is on it, 98 is not. A hatched border is wider and
  // still holds 97; both kinds of border count as the middle, by which the rectangle is moved.
  for (auto& c : {
           Case{T::resizeOutside, {97, 97}, T::hitTopLeft},
           Case{T::resizeInside, {97, 97}, T::hitNothing},
           Case{T::resizeInside, {102, 102}, T::hitTopLeft},
           Case{T::resizeInside, {150, 102}, T::hitTop},
           Case{T::resizeInside, {198, 148}, T::hitBottomRight},
           Case{T::hatchedBorder, {97, 97}, T::hitMiddle},
           Case{T::solidLine, {99, 120}, T::hitMiddle},
           Case{T::solidLine, {98, 120}, T::hitNothing},
       })
    CHECK(CRectTracker({100, 100, 200, 150}, c.style).HitTest(c.at) == c.hit);

  auto pixels = std::make_shared<Bitmap>(60, 60);
  CDC dc = CDC::onBitmap(pixels);
  // The tracker's rectangle is in pixels of the device, while GetPixel takes logical points. With
  // the origin at 7, 7 the pixel 20, 20 is therefore asked for as 27, 27.
  dc.SetWindowOrg({7, 7});
  CRectTracker({20, 20, 40, 40}, T::solidLine | T::resizeInside).Draw(dc);
  CHECK(dc.GetPixel({7 + 20, 7 + 20}) == rgb(0, 0, 0));        // a handle
  CHECK(dc.GetPixel({7 + 19, 7 + 27}) == rgb(0, 0, 0));        // the line
  CHECK(dc.GetPixel({7 + 27, 7 + 27}) == rgb(255, 255, 255));  // what it frames
}

TEST_CASE("a program keeps a tracked rectangle to its steps") {
  struct Stepped : CWnd {
    InSteps tracker{{100, 100, 200, 150}, T::resizeOutside};
    intptr_t OnMessage(const Msg& m) override {
      return m.id == WM_LBUTTONDOWN ? tracker.Track(*this, m.point()) : CWnd::OnMessage(m);
    }
  } w;
  REQUIRE(w.Create(nullptr, {0, 0, 400, 300}, 0));
  // The drag moves by -11 and 7, to 89, 107, 189, 157, and rounding down gives 80, 100, 180, 150.
  dragMouse(w, {{150, 120}, {139, 127}});
  CHECK(w.tracker.rect == Rect{80, 100, 180, 150});
  CHECK(w.tracker.log == "100>80 ");
}
