/*
 * Checks how a drawing context converts between twips and device units, chooses fonts, measures
 * and places text, and clips. Text cases use a screen that records what it is told to draw and
 * that refers to a printer for its measurements, so the printer's widths decide where characters
 * stand at each zoom. Shape cases draw on a small bitmap and look at its pixels. A twip is 1/1440
 * inch, so at 96 dpi and no zoom a pixel has 15 twips, which is the basis of most numbers below.
 */
#include "framework/draw/draw_context.h"

#include <numeric>

#include "framework/draw/font_manager.h"
#include "framework/print/printer.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/target.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// A screen that remembers the last text.
struct Witness : DrawTarget {
  const DeviceInfo& device() const override { return info; }
  void setClip(const Clip*) override {}
  void fill(const Path&, const Fill&) override {}
  void stroke(const Path&, const Stroke&) override {}
  void picture(const Bitmap&, Rect, const Transform&, uint32_t) override {}
  void text(const GlyphRun& run) override {
    // Origins arrive with fractions and are rounded here, so that they compare with whole device
    // points.
    origin = {int32_t(std::lround(run.origin.x)), int32_t(std::lround(run.origin.y))};
    places.assign(run.positions.begin(), run.positions.end());
    places.push_back(int32_t(run.width));
  }
  DeviceInfo info{.size = {2000, 2000}};
  Point origin;
  std::vector<int32_t> places;  // of each character, and the end
};

// The order of the members matters: each is built from earlier ones, and they are destroyed from
// the last to the first, so the screen goes before the device and printer it points to.
struct Report {
  std::unique_ptr<Printer> printer = CreateDefaultPrinter();
  FontManager fonts{printer.get()};
  LogicalFont* arial = fonts.GetFont({.face = "Arial", .size = 200});
  std::shared_ptr<Witness> seen = std::make_shared<Witness>();
  CDC dc{seen};
  QMDrawContext screen{dc};
  Report() { screen.SetReferenceContext(&printer->GetDrawContext()); }
};

constexpr uint32_t kWhite = 0xFFFFFFFF, kBlack = 0xFF000000;

}  // namespace

TEST_CASE("twips become the nearest unit of the device") {
  const struct {
    int dpi;
    uint16_t numerator, denominator;
    // Half a pixel decides: 7 twips are 0.47 and give 0, 8 are 0.53 and give 1, and negative
    // values mirror this. kNoCoordinate is a mark and passes through unscaled.
    int32_t twips, units;
  } cases[] = {
      {96, 1, 1, 15, 1},
      {96, 1, 1, 7, 0},
      {96, 1, 1, 8, 1},
      {96, 1, 1, -8, -1},
      {300, 1, 1, 1440, 300},
      {96, 3, 2, 1440, 144},
      {96, 3, 2, kNoCoordinate, kNoCoordinate},
  };
  for (auto& c : cases) {
    CAPTURE(c.twips);
    CDC dc = CDC::forMeasuring(c.dpi);
    QMDrawContext context(dc, c.numerator, c.denominator);
    CHECK(context.TwipsToDevice({c.twips, c.twips}) == Point{c.units, c.units});
    CHECK(context.TwipsSizeToDevice({c.twips, c.twips}) == Size{c.units, c.units});
  }
}

TEST_CASE("the origin moves positions until the next attachment, and the device's mapping only on request") {
  CDC dc = CDC::forMeasuring();
  dc.SetViewportOrg({100, 200});
  QMDrawContext context(dc);
  // In twips, so positions move by 10 and -20 pixels, while the viewport origin above is in
  // pixels.
  context.SetOrigin({150, -300});
  const Rect twips{0, 0, 1440, 720};
  CHECK(context.TwipsRectToDevice(twips) == Rect{10, -20, 106, 28});
  // With true the viewport origin of (100, 200) is added to the result, or taken off again on the
  // way back. Sizes are moved by neither.
  CHECK(context.TwipsRectToDevice(twips, true) == Rect{110, 180, 206, 228});
  CHECK(context.DeviceRectToTwips({110, 180, 206, 228}, true) == twips);
  CHECK(context.DeviceSizeToTwips({96, 48}) == twips.size());
  context.AttachDC(dc);
  CHECK(context.TwipsToDevice({}) == Point{});
}

TEST_CASE("without a device the page is a square inch") {
  QMDrawContext context;
  CHECK(context.GetPhysicalPageSize() == Size{1440, 1440});
  CHECK(context.GetPrintableSize() == Size{1440, 1440});
  CHECK(context.GetPrintableOffset() == Point{});
}

TEST_CASE_FIXTURE(Report, "fonts are selected once, in the size of the zoom") {
  REQUIRE(screen.SelectFont(arial));
  CHECK(dc.GetFont().height == 15);  // a cell of 223 twips
  // Changes the device's font without the context knowing. If SelectFont reached the device again
  // for the same font and angle, 99 would be gone.
  dc.SelectFont({.height = 99});
  CHECK(screen.SelectFont(arial));
  CHECK(dc.GetFont().height == 99);  // nothing was selected
  CHECK(screen.SelectFont(arial, 90));
  // The device counts tenths of a degree.
  CHECK(dc.GetFont().escapement == 900);
  screen.AttachDCZoom(dc, 2, 1);
  // Attaching selects the current font anew for the zoom: 223 twips doubled are 29.7 pixels.
  CHECK(dc.GetFont().height == 30);
  screen.AttachDCZoom(dc, 1, 100);
  CHECK(dc.GetFont().height == 1);  // not 0, the system's size
  CHECK(screen.DetachDC() == &dc);
  // Detaching gives the device back the font it had at first, and drops the reference context too.
  CHECK(dc.GetFont() == LOGFONT{});
  CHECK_FALSE(screen.GetReferenceContext());
}

TEST_CASE_FIXTURE(Report, "a printer takes only fonts that were realised") {
  QMDrawContext& context = printer->GetDrawContext();
  CHECK(context.SelectFont(arial, 270));
  // A negative height asks for the size of the characters, a positive one, as on the screen, for
  // that of the whole cell.
  CHECK(context.GetDC()->GetFont().height == -200);
  FontManager withoutPrinter;
  CHECK_FALSE(context.SelectFont(withoutPrinter.GetFont({.face = "Arial", .size = 200}), 90));
  // A failed selection leaves no font and angle 0, not the ones selected before.
  CHECK(context.GetFont() == nullptr);
  CHECK(context.GetAngle() == 0);
}

TEST_CASE_FIXTURE(Report, "screens at any zoom place characters where the printer measured them") {
  const std::string text = "Million Willows, 1.111 illicit lilies";
  std::vector<int32_t> measured;
  printer->GetDrawContext().SelectFont(arial);
  const Size extent = printer->GetDrawContext().GetTextExtentEx(text, measured);
  for (uint16_t percent : {25, 100, 333}) {
    CAPTURE(percent);
    screen.AttachDCZoom(dc, percent, 100);
    screen.SelectFont(arial);
    // In twips, and from the printer, so the zoom has no influence on it.
    CHECK(screen.GetTextExtent(text) == extent);
    REQUIRE(screen.PlacedTextOut({{0, 0}, text}));
    std::vector<int32_t> expected;
    // Each place is scaled from its distance to the start, so rounding errors do not add up along
    // the line. The last entry is the end of the text.
    for (int32_t twips : measured) expected.push_back(MulDiv(twips, percent * 96, 100 * 1440));
    CHECK(seen->places == expected);
  }
}

TEST_CASE_FIXTURE(Report, "given advances are rounded where they end, along the way of the text") {
  const struct {
    // In twips. From 0, advances of 100 end at 6.67 and 13.33 pixels, hence 7 and 13. At 90 and
    // 270 degrees y takes the part of x.
    Point at;
    uint16_t angle;
    std::vector<int32_t> places;
  } cases[] = {
      {{10, 0}, 0, {0, 6, 13}},  // 10, 110 and 210 twips are pixels 1, 7 and 14
      {{0, 10}, 0, {0, 7, 13}},
      {{0, 10}, 90, {0, 6, 13}},
      {{10, 0}, 270, {0, 7, 13}},
  };
  for (auto& c : cases) {
    screen.SelectFont(arial, c.angle);
    // One advance per byte, while the places seen are one per character plus the end.
    const int32_t advances[] = {100, 0, 100};  // the first character has two bytes
    REQUIRE(screen.PlacedTextOut({c.at, "äb"}, advances));
    CHECK(seen->places == c.places);
  }
  const int32_t tooFew[] = {100};
  CHECK_FALSE(screen.PlacedTextOut({{}, "ab"}, tooFew));
}

TEST_CASE_FIXTURE(Report, "a frame turns the place of a text, and the alignment holds only for it") {
  QMRotation frame;
  frame.Set({1500, 1500, 4500, 3000}, 90);
  const Point at{1800, 1650};
  screen.SelectFont(arial, 90);
  REQUIRE(screen.TextOut({.at = at, .text = "a", .align = TA_BASELINE, .frame = &frame}));
  CHECK(seen->origin == screen.TwipsToDevice(frame.RotatePoint(at)));
  // SetTextAlign returns the previous setting, so 0 shows that TA_BASELINE was taken back after
  // the text.
  CHECK(dc.SetTextAlign(0) == 0);
}

TEST_CASE_FIXTURE(Report, "the first byte of a character carries its advance, in texts of any length") {
  screen.SelectFont(arial);
  std::vector<int32_t> advances;
  // The last entry is the total. Ends are rounded, not widths, so the i gets 45, which is 267 less
  // the 222 before it.
  CHECK(screen.GetTextExtentEx("a€i", advances, true).cx == 267);
  CHECK(advances == std::vector<int32_t>{111, 111, 0, 0, 45, 267});

  const std::string miles(300'000, 'm');
  const Size extent = screen.GetTextExtentEx(miles, advances, true);
  // An m is about 166.6 twips wide. Rounding each to 167 would give 50,100,000.
  CHECK(extent.cx == 49'980'469);
  CHECK(std::accumulate(advances.begin(), advances.end() - 1, 0) == extent.cx);
  CHECK(screen.PlacedTextOut({{}, miles}));
}

TEST_CASE_FIXTURE(Report, "references form a chain, which ends where one of them goes") {
  CDC coarse = CDC::forMeasuring(30);
  QMDrawContext thumbnail(coarse);
  REQUIRE(thumbnail.SetReferenceContext(&screen));
  // Would close a circle, as the printer is already reached from the thumbnail through the screen.
  CHECK_FALSE(printer->GetDrawContext().SetReferenceContext(&thumbnail));
  thumbnail.SelectFont(arial);
  CHECK(thumbnail.GetTextExtent("iiiii") == Size{222, 223});
  printer.reset();
  CHECK_FALSE(screen.GetReferenceContext());
  // Without the printer the screen measures: 15 pixels of 15 twips each way. The thumbnail's own
  // pixels have 48 twips, of which 225 is no multiple.
  CHECK(thumbnail.GetTextExtent("iiiii") == Size{225, 225});  // whole pixels of the screen
}

TEST_CASE_FIXTURE(Report, "DrawText answers twips and takes '&' as it is") {
  screen.SelectFont(arial);
  Rect box{150, 150, 150, 150};
  // Two lines of 15 pixels are 450 twips. DT_CALCRECT only sets the right and bottom edges of the
  // box, and the width shows that no '&' was swallowed.
  CHECK(screen.DrawText("R&D\nR&D", box, DT_CALCRECT) == 450);
  CHECK(box == Rect{150, 150, 150 + screen.GetOutputTextExtent("R&D").cx, 600});
}

TEST_CASE_FIXTURE(Report, "a line that fits its box is drawn whole wherever the box stands") {
  // Adds up the darkness of one color channel over the bitmap, where white counts 0. A row cut off
  // by the box would lower the sum.
  const auto inkOf = [&](int32_t top, const Rect* box) {
    const auto pixels = std::make_shared<Bitmap>(40, 40);
    CDC paper = CDC::onBitmap(pixels);
    QMDrawContext context(paper);
    context.SetReferenceContext(&printer->GetDrawContext());
    context.SelectFont(arial);
    context.PlacedTextOut({.at = {0, top}, .text = "gy", .options = ETO_CLIPPED, .box = box});
    int64_t ink = 0;
    for (int y = 0; y < 40; ++y)
      for (int x = 0; x < 40; ++x) ink += 0xFF - (pixels->row(y)[x] & 0xFF);
    return ink;
  };
  // Covers every position within a pixel. At 8 the edges, 8 and 231 twips, round to pixels 1 and
  // 15, one row less than the 15 pixels of the font, so clipping to the rounded box would cut the
  // descenders.
  for (int32_t top = 0; top < 15; ++top) {  // a pixel
    CAPTURE(top);
    const Rect box{0, top, 600, top + arial->GetMetrics().height};
    CHECK(inkOf(top, &box) == inkOf(top, nullptr));
  }
}

TEST_CASE("shapes and clipping on pixels") {
  auto pixels = std::make_shared<Bitmap>(40, 40);
  CDC dc = CDC::onBitmap(pixels);
  QMDrawContext context(dc);
  const Brush black;
  auto at = [&](int x, int y) {
    return pixels->row(y)[x];
  };

  SUBCASE("a saved region comes back") {
    context.IntersectClipRect({0, 0, 300, 300});
    std::vector<Rect> region;
    REQUIRE(context.GetClipRegion(region));
    context.IntersectClipRect({150, 150, 600, 600});
    Rect box;
    CHECK((context.GetClipBoxTwips(box) && box == Rect{150, 150, 300, 300}));
    CHECK_FALSE(context.RectVisible({0, 0, 150, 150}));
    // Replaces the narrower clip instead of intersecting with it, so pixels 0 to 19 can be painted
    // again.
    context.SelectClipRgn(region);
    context.FillRect({0, 0, 600, 600}, &black);
    CHECK((at(0, 0) == kBlack && at(19, 19) == kBlack && at(20, 20) == kWhite));
  }
  SUBCASE("also one in which nothing can be seen") {
    context.IntersectClipRect({});
    std::vector<Rect> region;
    context.GetClipRegion(region);
    // An empty region has to come back as nothing visible and must not be taken for no clipping.
    context.SelectClipRgn(region);
    CHECK_FALSE(context.RectVisible({0, 0, 600, 600}));
  }
  SUBCASE("lines") {
    context.MoveTo({30, 150});
    context.LineTo({300, 150});
    // MoveTo returns the position before it, which LineTo had left at the end of the line. That
    // end, pixel 20, is itself not drawn.
    CHECK(context.MoveTo({}) == Point{300, 150});
    CHECK((at(1, 10) == kWhite && at(2, 10) == kBlack && at(19, 10) == kBlack && at(20, 10) == kWhite));
  }
  SUBCASE("a dragged frame lies around its box, and leaves nothing") {
    dc.SetViewportOrg({5, 5});
    const Rect box{150, 150, 300, 300};
    auto marked = [&] {
      Rect around;
      for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 40; ++x)
          if (at(x, y) != kWhite) around = around.united({x, y, x + 1, y + 1});
      return around;
    };
    context.DrawDragRect(&box, nullptr);
    // The viewport origin moves the box to pixels 15 to 25, and the frame reaches 4 further on
    // each side.
    CHECK(marked() == Rect{11, 11, 29, 29});
    // The same box, now passed as the one to take away.
    context.DrawDragRect(nullptr, &box);
    CHECK(marked().empty());
  }
}
