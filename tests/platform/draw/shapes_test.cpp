/*
 * Draws basic shapes on tiny bitmaps and compares every pixel with a picture in letters. The
 * tables pair a drawing with its expected rows, and small helpers return drawings as functions, so
 * that pens and brushes can be wrapped around them. Together the tests fix which border pixels
 * belong to a shape, how patterns are aligned, how colours combine and what a clip keeps out.
 */
#include "drawing.h"

using namespace vr;

namespace {

using Draw = std::function<void(CDC&)>;
const Brush kNoBrush{BrushStyle::Null}, kYellowBrush{BrushStyle::Solid, kYellow};
const Pen kNoPen{PenStyle::Null};

// Needs at least one point. Each LineTo starts at the former end, so the pixel one segment leaves
// out is drawn by the next; only the very last point stays empty.
Draw lines(Pen pen, std::vector<Point> points) {
  // Captures by value, as the function is called after the arguments are gone.
  return [=](CDC& dc) {
    dc.SelectPen(pen);
    dc.MoveTo(points[0]);
    for (size_t i = 1; i < points.size(); ++i) dc.LineTo(points[i]);
  };
}
// Selects before it calls draw, so a drawing that chooses its own pen, as lines does, overrides
// this one.
Draw with(Pen pen, Brush brush, Draw draw) {
  return [=](CDC& dc) {
    dc.SelectPen(pen);
    dc.SelectBrush(brush);
    draw(dc);
  };
}
Draw rectangle(Rect r) {
  return [=](CDC& dc) {
    dc.Rectangle(r);
  };
}
// The focus is drawn by inverting, so a second time restores what was there.
Draw focus(int times) {
  return [=](CDC& dc) {
    for (int i = 0; i < times; ++i) dc.DrawFocusRect({0, 0, 7, 5});
  };
}

}  // namespace

TEST_CASE("lines leave out their end, boxes their right and bottom") {
  const Pen dots{PenStyle::Dot}, wideInside{PenStyle::InsideFrame, 2, kBlue};
  const std::vector<Point> corners{{1, 1}, {5, 1}, {5, 3}, {1, 3}};
  // The box {1, 0, 6, 4} with a pen covers columns 1 to 5 and rows 0 to 3; without one it is a
  // column and a row smaller. Dots are three pixels on and three off, the gaps taking the
  // background colour. The focus sets the border pixels whose x + y is odd, hence the empty middle
  // row.
  struct {
    const char* what;
    Draw draw;
    std::vector<std::string> rows;
  } cases[] = {
      {"a line to the right", lines({}, {{1, 1}, {5, 1}}), {"", ".####", "", "", ""}},
      {"a line back is not the same", lines({}, {{5, 1}, {1, 1}}), {"", "..####", "", "", ""}},
      {"lines meet", lines({}, {{1, 0}, {5, 0}, {5, 4}}), {".#####", ".....#", ".....#", ".....#", ""}},
      {"a rectangle",
       with({}, kYellowBrush, rectangle({1, 0, 6, 4})),
       {".#####", ".#yyy#", ".#yyy#", ".#####", ""}},
      {"a smaller one without a pen",
       with(kNoPen, kYellowBrush, rectangle({1, 0, 6, 4})),
       {".yyyy", ".yyyy", ".yyyy", "", ""}},
      {"a wide line inside its frame",
       with(wideInside, kNoBrush, rectangle({0, 0, 8, 5})),
       {"bbbbbbbb", "bbbbbbbb", "bb....bb", "bbbbbbbb", "bbbbbbbb"}},
      {"a filled box",
       [](CDC& dc) {
         dc.FillSolidRect({2, 1, 4, 3}, kGreen);
       },
       {"", "..gg", "..gg", "", ""}},
      {"a frame",
       [](CDC& dc) {
         dc.FrameRect({0, 0, 5, 4}, kYellowBrush);
       },
       {"yyyyy", "y...y", "y...y", "yyyyy", ""}},
      {"a polygon",
       with(kNoPen, kYellowBrush, [=](CDC& dc) { dc.Polygon(corners); }),
       {"", ".yyyy", ".yyyy", "", ""}},
      {"dots on an opaque ground", with({}, {}, lines(dots, {{0, 2}, {8, 2}})), {"", "", "###yyy##", "", ""}},
      {"a focus rectangle", focus(1), {".#.#.#", "#.....#", "", "#.....#", ".#.#.#"}},
      {"drawn twice it is gone", focus(2), {"", "", "", "", ""}},
  };
  for (auto& c : cases) {
    INFO(c.what);
    std::string expected;
    for (std::string row : c.rows) {
      // Lets the table leave out white at the end of a row; the row is a copy, so the table stays
      // as it is.
      row.resize(8, '.');
      expected += row + "\n";
    }
    CHECK(drawn({8, 5}, [&](CDC& dc) {
            // Makes an opaque background visible: on white, the filled gaps of the dotted line
            // could not be told from untouched pixels.
            dc.SetBkColor(kYellow);
            c.draw(dc);
          }) == expected);
  }
}

TEST_CASE("patterns repeat from the brush's origin") {
  Brush stripes{BrushStyle::Pattern};
  // The highest bit is the leftmost pixel, so 0x0F gives four pixels of the text's colour, then
  // four of the background's.
  for (uint8_t& row : stripes.pattern) row = 0x0F;  // 0: the text's colour, 1: the background's
  Brush falling{BrushStyle::Hatched, kBlue};
  falling.hatch = 2;
  CHECK(drawn({10, 2},
              [&](CDC& dc) {
                dc.SetTextColor(kRed);
                dc.SetBkColor(kGreen);
                dc.FillRect({0, 0, 10, 1}, stripes);
                // Shifts the pattern one pixel to the right, so the second row starts with the
                // last pixel of the repeat, a green one.
                dc.SetBrushOrg({1, 0});
                dc.FillRect({0, 1, 10, 2}, stripes);
              }) ==
        "rrrrggggrr\n"
        "grrrrggggr\n");
  CHECK(drawn({9, 3},
              [&](CDC& dc) {
                // Keeps the ground white between the stripes, which return every 8 pixels.
                dc.SetBkOpaque(false);
                dc.FillRect({0, 0, 9, 3}, falling);
              }) ==
        "b.......b\n"
        ".b.......\n"
        "..b......\n");
}

TEST_CASE("raster operations combine what is drawn with what is there") {
  struct {
    int pen;
    // Exclusive or, for example, leaves red on black as red and turns white into cyan, thus "r+".
    const char* onBlackAndWhite;  // of red: a pixel that was black, one that was white
  } pens[] = {{R2_BLACK, "##"},      {R2_NOTMERGEPEN, "+#"}, {R2_MASKNOTPEN, "#+"}, {R2_NOTCOPYPEN, "++"},
              {R2_MASKPENNOT, "r#"}, {R2_NOT, ".#"},         {R2_XORPEN, "r+"},     {R2_NOTMASKPEN, ".+"},
              {R2_MASKPEN, "#r"},    {R2_NOTXORPEN, "+r"},   {R2_NOP, "#."},        {R2_MERGENOTPEN, "+."},
              {R2_COPYPEN, "rr"},    {R2_MERGEPENNOT, ".r"}, {R2_MERGEPEN, "r."},   {R2_WHITE, ".."}};
  for (auto& c : pens) {  // + is cyan, what red lacks
    CAPTURE(c.pen);
    CHECK(drawn({2, 1}, [&](CDC& dc) {
            // The second pixel needs no call, as the ground is white. The black one has to be set
            // before the operation is chosen.
            dc.SetPixel({0, 0}, kBlack);
            dc.SetROP2(c.pen);
            dc.SelectPen({PenStyle::Solid, 1, kRed});
            dc.MoveTo({0, 0});
            // Ends one beyond the bitmap, because the last point of a line is left out.
            dc.LineTo({2, 0});
          }) == std::string(c.onBlackAndWhite) + "\n");
  }
  Bitmap red(2, 1);
  // The top byte is full, so the picture is opaque and the operation alone decides the result.
  red.row(0)[0] = red.row(0)[1] = 0xFFFF0000;
  struct {
    uint32_t operation;
    const char* onBlackAndWhite;
  } pictures[] = {{SRCCOPY, "rr"},   {SRCPAINT, "r."},   {SRCAND, "#r"},
                  {SRCINVERT, "r+"}, {NOTSRCCOPY, "++"}, {DSTINVERT, ".#"}};
  for (auto& c : pictures) {
    CAPTURE(c.operation);
    CHECK(drawn({2, 1}, [&](CDC& dc) {
            dc.SetPixel({0, 0}, kBlack);
            dc.DrawBitmap(red, {0, 0, 2, 1}, {0, 0, 2, 1}, c.operation);
          }) == std::string(c.onBlackAndWhite) + "\n");
  }
  CHECK(drawn({3, 1}, [](CDC& dc) {
          dc.SelectBrush({BrushStyle::Solid, kBlue});
          dc.PatBlt({0, 0, 1, 1}, PATCOPY);
          dc.PatBlt({1, 0, 2, 1}, BLACKNESS);
          // Blue inverted into white leaves yellow. The operation before it uses no brush at all,
          // and the first copies the brush as it is.
          dc.PatBlt({2, 0, 3, 1}, PATINVERT);
        }) == "b#y\n");
}

TEST_CASE("pictures stretch, turn over, and let the ground through where they are transparent") {
  Bitmap picture(2, 2);
  // In rows of two: red and green, then blue and a transparent pixel.
  const uint32_t colors[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0};
  for (int i = 0; i < 4; ++i) picture.row(i / 2)[i % 2] = colors[i];
  // A target whose left exceeds its right is mirrored, and one whose top exceeds its bottom is
  // turned upside down. The pixels stay within the same edges either way.
  struct {
    Rect to, from;
    const char* result;
  } cases[] = {
      {{0, 0, 4, 4}, {0, 0, 2, 2}, "rrgg\nrrgg\nbb..\nbb..\n"},
      {{4, 0, 0, 4}, {0, 0, 2, 2}, "ggrr\nggrr\n..bb\n..bb\n"},
      {{0, 4, 4, 0}, {0, 0, 2, 2}, "bb..\nbb..\nrrgg\nrrgg\n"},
      {{1, 1, 3, 3}, {0, 0, 1, 1}, "....\n.rr.\n.rr.\n....\n"},
      {{0, 0, 4, 4}, {0, 0, 4, 4}, "rg..\nb...\n....\n....\n"},  // beyond the picture there is nothing
  };
  for (auto& c : cases)
    CHECK(drawn({4, 4}, [&](CDC& dc) { dc.DrawBitmap(picture, c.to, c.from); }) == c.result);
}

TEST_CASE("nothing is drawn outside the clip region") {
  // Larger than the bitmap on purpose, so that only the clip and the bitmap's edges decide what
  // turns black.
  auto paint = [](CDC& dc) {
    dc.FillSolidRect({0, 0, 9, 9}, kBlack);
  };
  struct {
    const char* what;
    std::function<void(CDC&)> clip;
    const char* result;
  } cases[] = {
      {"a box",
       [](CDC& dc) {
         dc.IntersectClipRect({1, 1, 3, 3});
       },
       "....\n.##.\n.##.\n....\n"},
      {"two boxes share little",
       [](CDC& dc) {
         dc.IntersectClipRect({0, 0, 2, 2});
         // A further box only narrows the clip: just the pixel (1, 1) lies in both.
         dc.IntersectClipRect({1, 1, 4, 4});
       },
       "....\n.#..\n....\n....\n"},
      {"a hole",
       [](CDC& dc) {
         dc.ExcludeClipRect({1, 1, 3, 3});
       },
       "####\n#..#\n#..#\n####\n"},
      {"a region",
       [](CDC& dc) {
         dc.SelectClipRects({{0, 0, 1, 4}, {3, 0, 4, 4}});
       },
       "#..#\n#..#\n#..#\n#..#\n"},
      {"everything again",
       [](CDC& dc) {
         dc.SelectClipRects({{0, 0, 1, 1}});
         // An empty list takes the clip away; it does not mean that nothing may be drawn.
         dc.SelectClipRects({});
       },
       "####\n####\n####\n####\n"},
      {"restored",
       [](CDC& dc) {
         dc.SaveDC();
         dc.IntersectClipRect({0, 0, 1, 1});
         // The clip belongs to the saved state, so the box of one pixel is gone again.
         dc.RestoreDC();
       },
       "####\n####\n####\n####\n"},
      {"a path",
       [](CDC& dc) {
         Path p;
         p.addRect({0, 0, 4, 1});
         dc.IntersectClipPath(p);
       },
       "####\n....\n....\n....\n"},
  };
  for (auto& c : cases) {
    INFO(c.what);
    CHECK(drawn({4, 4}, [&](CDC& dc) {
            c.clip(dc);
            paint(dc);
          }) == c.result);
  }
  CDC dc = CDC::onBitmap(std::make_shared<Bitmap>(20, 20));
  dc.SelectClipRects({{2, 2, 5, 5}, {8, 8, 30, 30}});
  // The second box reaches to 30 but the bitmap ends at 20, which limits the box around both.
  CHECK(dc.GetClipBox() == Rect{2, 2, 20, 20});
  CHECK(dc.RectVisible({4, 4, 6, 6}));
  // This square lies inside the clip box but between the two regions: the first ends before 5 and
  // the second begins at 8. The answer must come from the region itself.
  CHECK(!dc.RectVisible({5, 5, 8, 8}));
}
