#include "drawing.h"

using namespace vr;

namespace {
const Brush kNoBrush{BrushStyle::Null};
const Pen kNoPen{PenStyle::Null};
}  // namespace

TEST_CASE("lines leave out their end, boxes their right and bottom") {
  struct {
    const char* what;
    std::function<void(CDC&)> draw;
    const char* picture;
  } cases[] = {
      {"a line to the right", [](CDC& dc) { dc.MoveTo({1, 1}); dc.LineTo({5, 1}); },
       "........\n"
       ".####...\n"
       "........\n"
       "........\n"
       "........\n"},
      {"a line back does not reach the start of the first", [](CDC& dc) { dc.MoveTo({5, 1}); dc.LineTo({1, 1}); },
       "........\n"
       "..####..\n"
       "........\n"
       "........\n"
       "........\n"},
      {"lines that follow each other meet", [](CDC& dc) { dc.MoveTo({1, 0}); dc.LineTo({5, 0}); dc.LineTo({5, 4}); },
       ".#####..\n"
       ".....#..\n"
       ".....#..\n"
       ".....#..\n"
       "........\n"},
      {"a rectangle", [](CDC& dc) { dc.SelectBrush({BrushStyle::Solid, kYellow}); dc.Rectangle({1, 0, 6, 4}); },
       ".#####..\n"
       ".#yyy#..\n"
       ".#yyy#..\n"
       ".#####..\n"
       "........\n"},
      {"without a pen it is smaller", [](CDC& dc) { dc.SelectPen(kNoPen); dc.SelectBrush({BrushStyle::Solid, kRed}); dc.Rectangle({1, 0, 6, 4}); },
       ".rrrr...\n"
       ".rrrr...\n"
       ".rrrr...\n"
       "........\n"
       "........\n"},
      {"a wide line around a frame, and one inside it", [](CDC& dc) { dc.SelectBrush(kNoBrush); dc.SelectPen({PenStyle::InsideFrame, 2, kBlue}); dc.Rectangle({0, 0, 8, 5}); },
       "bbbbbbbb\n"
       "bbbbbbbb\n"
       "bb....bb\n"
       "bbbbbbbb\n"
       "bbbbbbbb\n"},
      {"a filled box", [](CDC& dc) { dc.FillSolidRect({2, 1, 4, 3}, kGreen); },
       "........\n"
       "..gg....\n"
       "..gg....\n"
       "........\n"
       "........\n"},
      {"a polygon", [](CDC& dc) { dc.SelectPen(kNoPen); dc.SelectBrush({BrushStyle::Solid, kBlack}); dc.Polygon({{1, 1}, {5, 1}, {5, 3}, {1, 3}}); },
       "........\n"
       ".####...\n"
       ".####...\n"
       "........\n"
       "........\n"},
      {"dots", [](CDC& dc) { dc.SetBkOpaque(false); dc.SelectPen({PenStyle::Dot, 1}); dc.MoveTo({0, 2}); dc.LineTo({8, 2}); },
       "........\n"
       "........\n"
       "###...##\n"
       "........\n"
       "........\n"},
      {"between opaque dots lies the background", [](CDC& dc) { dc.SetBkColor(kGreen); dc.SelectPen({PenStyle::Dot, 1}); dc.MoveTo({0, 2}); dc.LineTo({8, 2}); },
       "........\n"
       "........\n"
       "###ggg##\n"
       "........\n"
       "........\n"},
      {"a frame", [](CDC& dc) { dc.FrameRect({0, 0, 5, 4}, {BrushStyle::Solid, kRed}); },
       "rrrrr...\n"
       "r...r...\n"
       "r...r...\n"
       "rrrrr...\n"
       "........\n"},
      {"a focus rectangle", [](CDC& dc) { dc.DrawFocusRect({0, 0, 7, 5}); },
       ".#.#.#..\n"
       "#.....#.\n"
       "........\n"
       "#.....#.\n"
       ".#.#.#..\n"},
      {"drawn twice it is gone", [](CDC& dc) { dc.DrawFocusRect({0, 0, 7, 5}); dc.DrawFocusRect({0, 0, 7, 5}); },
       "........\n"
       "........\n"
       "........\n"
       "........\n"
       "........\n"},
  };
  for (auto& c : cases) {
    INFO(c.what);
    CHECK(drawn({8, 5}, c.draw) == c.picture);
  }
}

TEST_CASE("patterns repeat from the brush's origin") {
  Brush stripes{BrushStyle::Pattern};
  for (uint8_t& row : stripes.pattern) row = 0x0F;  // 0: the text's colour, 1: the background's
  Brush falling{BrushStyle::Hatched, kBlue};
  falling.hatch = 2;
  CHECK(drawn({10, 2}, [&](CDC& dc) {
          dc.SetTextColor(kRed);
          dc.SetBkColor(kGreen);
          dc.FillRect({0, 0, 10, 1}, stripes);
          dc.SetBrushOrg({1, 0});
          dc.FillRect({0, 1, 10, 2}, stripes);
        }) == "rrrrggggrr\n"
              "grrrrggggr\n");
  CHECK(drawn({9, 3}, [&](CDC& dc) {
          dc.SetBkOpaque(false);
          dc.FillRect({0, 0, 9, 3}, falling);
        }) == "b.......b\n"
              ".b.......\n"
              "..b......\n");
}

TEST_CASE("raster operations combine what is drawn with what is there") {
  struct {
    int pen;
    const char* onBlackAndWhite;  // of red: a pixel that was black, one that was white
  } pens[] = {{R2_BLACK, "##"},       {R2_NOTMERGEPEN, "+#"}, {R2_MASKNOTPEN, "#+"}, {R2_NOTCOPYPEN, "++"},
              {R2_MASKPENNOT, "r#"},  {R2_NOT, ".#"},         {R2_XORPEN, "r+"},     {R2_NOTMASKPEN, ".+"},
              {R2_MASKPEN, "#r"},     {R2_NOTXORPEN, "+r"},   {R2_NOP, "#."},        {R2_MERGENOTPEN, "+."},
              {R2_COPYPEN, "rr"},     {R2_MERGEPENNOT, ".r"}, {R2_MERGEPEN, "r."},   {R2_WHITE, ".."}};
  for (auto& c : pens) {  // + is cyan, what red lacks
    CAPTURE(c.pen);
    CHECK(drawn({2, 1}, [&](CDC& dc) {
            dc.SetPixel({0, 0}, kBlack);
            dc.SetROP2(c.pen);
            dc.SelectPen({PenStyle::Solid, 1, kRed});
            dc.MoveTo({0, 0});
            dc.LineTo({2, 0});
          }) == std::string(c.onBlackAndWhite) + "\n");
  }
  Bitmap red(2, 1);
  red.row(0)[0] = red.row(0)[1] = 0xFFFF0000;
  struct {
    uint32_t operation;
    const char* onBlackAndWhite;
  } pictures[] = {{SRCCOPY, "rr"}, {SRCPAINT, "r."}, {SRCAND, "#r"}, {SRCINVERT, "r+"}, {NOTSRCCOPY, "++"}, {DSTINVERT, ".#"}};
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
          dc.PatBlt({2, 0, 3, 1}, PATINVERT);
        }) == "b#y\n");
}

TEST_CASE("pictures stretch, turn over, and let the ground through where they are transparent") {
  Bitmap picture(2, 2);
  const uint32_t colors[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0};
  for (int i = 0; i < 4; ++i) picture.row(i / 2)[i % 2] = colors[i];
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
  for (auto& c : cases) CHECK(drawn({4, 4}, [&](CDC& dc) { dc.DrawBitmap(picture, c.to, c.from); }) == c.result);
}

TEST_CASE("nothing is drawn outside the clip region") {
  auto paint = [](CDC& dc) { dc.FillSolidRect({0, 0, 9, 9}, kBlack); };
  struct {
    const char* what;
    std::function<void(CDC&)> clip;
    const char* result;
  } cases[] = {
      {"a box", [](CDC& dc) { dc.IntersectClipRect({1, 1, 3, 3}); }, "....\n.##.\n.##.\n....\n"},
      {"two boxes share little", [](CDC& dc) { dc.IntersectClipRect({0, 0, 2, 2}); dc.IntersectClipRect({1, 1, 4, 4}); },
       "....\n.#..\n....\n....\n"},
      {"a hole", [](CDC& dc) { dc.ExcludeClipRect({1, 1, 3, 3}); }, "####\n#..#\n#..#\n####\n"},
      {"a region", [](CDC& dc) { dc.SelectClipRects({{0, 0, 1, 4}, {3, 0, 4, 4}}); }, "#..#\n#..#\n#..#\n#..#\n"},
      {"everything again", [](CDC& dc) { dc.SelectClipRects({{0, 0, 1, 1}}); dc.SelectClipRects({}); }, "####\n####\n####\n####\n"},
      {"restored", [](CDC& dc) { dc.SaveDC(); dc.IntersectClipRect({0, 0, 1, 1}); dc.RestoreDC(); }, "####\n####\n####\n####\n"},
      {"a path", [](CDC& dc) { Path p; p.addRect({0, 0, 4, 1}); dc.IntersectClipPath(p); }, "####\n....\n....\n....\n"},
  };
  for (auto& c : cases) {
    INFO(c.what);
    CHECK(drawn({4, 4}, [&](CDC& dc) { c.clip(dc); paint(dc); }) == c.result);
  }
  CDC dc = CDC::onBitmap(std::make_shared<Bitmap>(20, 20));
  dc.SelectClipRects({{2, 2, 5, 5}, {8, 8, 30, 30}});
  CHECK(dc.GetClipBox() == Rect{2, 2, 20, 20});
  CHECK(dc.RectVisible({4, 4, 6, 6}));
  CHECK(!dc.RectVisible({5, 5, 8, 8}));
}
