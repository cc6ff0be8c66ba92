/*
 * Draws the same things at several pixel scales and checks that a program working in units notices
 * nothing but finer output. The drawings go through drawnAt, which puts a scaling target between
 * the context and a larger bitmap. At the whole scale 2 the outcome is compared with the plain one
 * enlarged by repeated. At broken scales the tests look for blended colours and gaps, for equal
 * measurements, and for pictures copied pixel by pixel.
 */
#include "drawing.h"

using namespace vr;

namespace {

using Draw = std::function<void(CDC&)>;

constexpr Size kRoom{24, 16};  // units

// The target is told the size in units and a transform that only scales, so draw uses the same
// coordinates at every scale.
std::shared_ptr<Bitmap> drawnAt(double scale, const Draw& draw) {
  auto pixels = std::make_shared<Bitmap>(int(kRoom.cx * scale), int(kRoom.cy * scale));
  CDC dc(bitmapTarget(pixels, kRoom, {scale, 0, 0, scale, 0, 0}));
  draw(dc);
  return pixels;
}

// Each character stands for a square of so many.
std::string repeated(const std::string& rows, size_t times) {
  // With times 2, "ab\n" becomes "aabb\naabb\n". Each row must end in a line break: without one,
  // end would be npos, from would wrap to 0 and the loop would start over.
  std::string result;
  for (size_t from = 0; from < rows.size();) {
    const size_t end = rows.find('\n', from);
    std::string row;
    for (char c : rows.substr(from, end - from)) row.append(times, c);
    for (size_t i = 0; i < times; ++i) result += row + '\n';
    from = end + 1;
  }
  return result;
}

struct Drawing {
  const char* what;
  Draw draw;
};
// Each drawing has upright edges or none that slant in units, and stays within kRoom.
const Drawing kUpright[] = {
    {"a filled box",
     [](CDC& dc) {
       dc.FillSolidRect({3, 2, 9, 7}, kGreen);
     }},
    {"a rectangle with its line",
     [](CDC& dc) {
       dc.Rectangle({1, 1, 12, 9});
     }},
    {"lines, which leave out their end",
     [](CDC& dc) {
       dc.Polyline({{2, 3}, {15, 3}, {15, 10}});
     }},
    {"a frame",
     [](CDC& dc) {
       dc.FrameRect({2, 2, 11, 8}, {BrushStyle::Solid, kBlue});
     }},
    {"the mark of the focus",
     [](CDC& dc) {
       dc.DrawFocusRect({2, 2, 11, 8});
     }},
    {"a hatched box",
     [](CDC& dc) {
       dc.FillRect({0, 0, 16, 16}, {BrushStyle::Hatched, kRed, 4});
     }},
    {"a hatched box whose pattern begins elsewhere",
     [](CDC& dc) {
       // The origin is given in units too, so at scale 2 the pattern has to begin 6 and 10 pixels
       // in.
       dc.SetBrushOrg({3, 5});
       dc.FillRect({0, 0, 16, 16}, {BrushStyle::Hatched, kRed, 2});
     }},
    {"a single point",
     [](CDC& dc) {
       dc.SetPixel({5, 6}, kRed);
     }},
    {"what the clip leaves",
     [](CDC& dc) {
       // Two boxes apart from each other, so the clip cannot be replaced by the one box around
       // them.
       dc.SelectClipRects({{2, 2, 6, 6}, {10, 4, 14, 9}});
       dc.FillSolidRect({0, 0, 24, 16}, kBlue);
     }},
    {"a small picture",
     [](CDC& dc) {
       Bitmap picture(2, 2);
       picture.row(0)[0] = picture.row(1)[1] = 0xFF000000;
       dc.DrawBitmap(picture, {4, 4, 6, 6}, {0, 0, 2, 2});
     }},
    {"in another mapping",
     [](CDC& dc) {
       // 15 twips make a unit and y points up, so this box runs from (2, 2) to (10, 8).
       dc.SetMapMode(MM_TWIPS);
       dc.FillSolidRect({30, -30, 150, -120}, kGreen);
     }},
};

}  // namespace

TEST_CASE("a screen with two pixels a unit shows what is upright as one with one pixel, only larger") {
  for (const Drawing& each : kUpright) {
    CAPTURE(each.what);
    CHECK(asText(*drawnAt(2, each.draw)) == repeated(asText(*drawnAt(1, each.draw)), 2));
  }
}

TEST_CASE("boxes have sharp edges and meet their neighbours at every scale") {
  for (double scale : {1.25, 1.5, 1.75, 2.0, 3.0}) {
    CAPTURE(scale);
    const std::string all = asText(*drawnAt(scale, [](CDC& dc) {
      // Each stripe ends where the next begins. At scale 1.25 the first shared edge lies at 1.25
      // pixels, and both stripes must round it to the same pixel.
      for (int x = 0; x < kRoom.cx; ++x) dc.FillSolidRect({x, 0, x + 1, kRoom.cy}, x % 2 ? kRed : kBlue);
      dc.Rectangle({3, 3, 11, 9});
      dc.MoveTo({2, 12});
      dc.LineTo({20, 12});
    }));
    CHECK(all.find('+') == all.npos);  // no mixed colour
    // The stripes alone reach the top row, so a white pixel there would be a gap between two of
    // them.
    CHECK(all.substr(0, all.find('\n')).find('.') == all.npos);
  }
}

TEST_CASE("programs measure and place in units, whatever the screen") {
  // Gathers widths, capabilities, clip sides and converted points in one list, so that a single
  // comparison covers them all.
  const auto measure = [](CDC& dc) {
    dc.SelectFont(fontOf("Arial", -13));
    std::vector<int32_t> ends;
    dc.GetTextExtentEx("Sharp on every screen", ends);
    ends.push_back(dc.GetTextMetrics().height);
    for (int caps : {HORZRES, VERTRES, LOGPIXELSX, LOGPIXELSY}) ends.push_back(dc.GetDeviceCaps(caps));
    dc.SelectClipRects({{3, 4, 17, 11}});
    for (const Rect& r : dc.GetClipRects())
      for (int32_t side : {r.left, r.top, r.right, r.bottom}) ends.push_back(side);
    // From here on logical and device points differ: (5, 7) becomes (7, 8) one way and (3, 6) the
    // other.
    dc.SetViewportOrg({2, 1});
    for (Point p : {dc.LPtoDP({5, 7}), dc.DPtoLP({5, 7}), dc.GetClipBox().topLeft()})
      for (int32_t side : {p.x, p.y}) ends.push_back(side);
    return ends;
  };
  std::vector<int32_t> plain;
  // The values at scale 1 are the measure for all the others; the bitmap itself is dropped.
  drawnAt(1, [&](CDC& dc) { plain = measure(dc); });
  for (double scale : {1.25, 1.5, 2.0}) {
    CAPTURE(scale);
    drawnAt(scale, [&](CDC& dc) { CHECK(measure(dc) == plain); });
  }
}

TEST_CASE("a picture that was made for the screen keeps its pixels") {
  for (double scale : {1.25, 1.5, 2.0}) {
    CAPTURE(scale);
    // Adding 0.5 rounds to the nearest pixel: at scale 1.25 the sides 12.5 and 8.75 become 13 and
    // 9.
    Bitmap fine(int(10 * scale + 0.5), int(7 * scale + 0.5));
    // A chequered pattern of single pixels changes visibly if it is stretched or smoothed even
    // slightly.
    for (int y = 0; y < fine.height(); ++y)
      for (int x = 0; x < fine.width(); ++x) fine.row(y)[x] = (x + y) % 2 ? 0xFF0000FF : 0xFFFF0000;
    const auto shown = drawnAt(scale, [&](CDC& dc) {
      // At 1.25 the box is 12.5 pixels wide and the picture 13, yet it has to be copied and not
      // squeezed.
      dc.DrawBitmap(fine, {3, 3, 13, 10}, {0, 0, fine.width(), fine.height()});
    });
    // Serves for both directions, as the box begins at (3, 3): at 1.25 that is 3.75, rounded to
    // pixel 4.
    const int left = int(3 * scale + 0.5);
    CHECK(asText(partOf(*shown, {left, left, left + fine.width(), left + fine.height()})) == asText(fine));
  }
}
