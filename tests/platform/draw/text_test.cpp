/*
 * Checks which font stands in for a name, how wide and high text is measured, and where it is
 * drawn. Measuring goes through CDC::forMeasuring; drawing goes to a Notes object that records
 * runs, fills and clips, so the checks compare coordinates instead of pixels. A font is selected
 * into the device before anything is measured or drawn. Several tests ask for an em of 2048 units,
 * at which the expected figures come out as whole numbers that can be added up by hand.
 */
#include <cmath>
#include <thread>

#include "drawing.h"
#include "platform/draw/font_catalog.h"

using namespace vr;

TEST_CASE("the names that reports use have fonts of our own, whatever is installed") {
  // family is the font that does the work and shown is the face name that the device reports. A
  // known name keeps itself, in its usual spelling (arial gives Arial); an unknown or empty one is
  // reported as Arial.
  struct {
    const char *name, *family, *shown;
  } cases[] = {
      {"Arial", "Liberation Sans", "Arial"},
      {"arial", "Liberation Sans", "Arial"},
      {"Helv", "Liberation Sans", "Helv"},
      {"MS Sans Serif", "Liberation Sans", "MS Sans Serif"},
      {"Tahoma", "Liberation Sans", "Tahoma"},
      {"Times New Roman", "Liberation Serif", "Times New Roman"},
      {"Courier New", "Liberation Mono", "Courier New"},
      {"Arial Narrow", "Liberation Sans Narrow", "Arial Narrow"},
      {"Calibri", "Carlito", "Calibri"},
      {"Cambria", "Caladea", "Cambria"},
      {"Carlito", "Carlito", "Carlito"},
      {"No Such Font", "Liberation Sans", "Arial"},
      {"", "Liberation Sans", "Arial"},
  };
  CDC dc = CDC::forMeasuring();
  for (auto& c : cases) {
    CAPTURE(c.name);
    CHECK(substituteFor(c.name) == c.family);
    dc.SelectFont(fontOf(c.name, -12));
    CHECK(dc.GetTextFace() == c.shown);
  }
  LOGFONT unknown = fontOf("No Such Font", -12);
  unknown.pitchAndFamily = 0x11;  // serif, fixed pitch: the pitch counts more
  dc.SelectFont(unknown);
  CHECK(dc.GetTextFace() == "Courier New");
}

TEST_CASE("the list of fonts holds the usual names in order, with their character sets") {
  auto families = fontFamilies();
  auto find = [&](std::string_view name) {
    return std::find_if(families.begin(), families.end(), [&](auto& f) { return f.name == name; });
  };
  // Only first letters are compared, without regard to case, so names that share a letter may
  // stand in any order.
  CHECK(std::is_sorted(families.begin(), families.end(),
                       [](auto& a, auto& b) { return toupper(a.name[0]) < toupper(b.name[0]); }));
  for (const char* name : {"Arial", "Times New Roman", "Courier New", "Liberation Sans"}) {
    auto family = find(name);
    REQUIRE(family != families.end());
    // Exactly one, so a character set listed twice for a family fails as well.
    CHECK(std::count(family->charSets.begin(), family->charSets.end(), 161) == 1);  // Greek
  }
  // The loop above has required these three names, so find cannot return the end here.
  CHECK(find("Courier New")->pitchAndFamily == 0x31);
  CHECK(find("Arial")->pitchAndFamily == 0x22);
  CHECK(find("Times New Roman")->pitchAndFamily == 0x12);
  CHECK(scriptName(161) == "Greek");
  CHECK(codePageOf(204) == 1251);
}

TEST_CASE("a family's regular and bold styles are found, also where its files give both the same weight") {
  for (const FontFamily& family : fontFamilies())
    for (const auto& [weight, style] : {std::pair(400, "Regular"), {700, "Bold"}}) {
      const std::vector<const FontFace*> faces = facesOf(family.name);
      // Families without a face of this style name are passed over. The rest must give exactly
      // that style, even when the weight alone cannot tell two faces apart.
      if (!std::ranges::count(faces, style, &FontFace::styleName)) continue;
      CAPTURE(family.name);
      CHECK(chooseFace({.weight = weight, .faceName = family.name}).face->styleName == style);
    }
}

TEST_CASE("East Asian letters that a font lacks come from one that has all of the word") {
  for (const char32_t* word : {U"한국어", U"日本のカナ、"})
    for (int32_t weight : {400, 700}) {
      const FontFace& arial = *chooseFace({.weight = weight, .faceName = "Arial"}).face;
      // The font found for the first letter is the one expected for the whole word; a choice made
      // letter by letter could mix two designs.
      const FontFace* first = fallbackFace(word[0], arial);
      REQUIRE(first);
      for (const char32_t* c = word; *c; ++c) {
        CHECK(fallbackFace(*c, arial) == first);
        // Glyph 0 is a font's sign for a missing character.
        CHECK(first->letter(*c).glyph);
      }
    }
}

TEST_CASE("widths are the font's own, without kerning") {
  struct {
    const char *face, *text;
    // Five letters of 1366 make 6830 for AVAVA; kerning would pull A and V together and give less.
    // The euro sign has three bytes in UTF-8 but counts as one character of 1139.
    int32_t width;  // of 2048 an em
  } cases[] = {{"Arial", "", 0},
               {"Arial", " ", 569},
               {"Arial", "A", 1366},
               {"Arial", "AVAVA", 6830},
               {"Arial", "W", 1933},
               {"Times New Roman", "i", 569},
               {"Courier New", "i", 1229},
               {"Courier New", "iWi", 3687},
               {"Arial", "€ä", 1139 + 1139},
               {"Arial", "a\r\nb", 1139 * 2}};  // what steers takes no room
  CDC dc = CDC::forMeasuring();
  for (auto& c : cases) {
    CAPTURE(c.text);
    // The negative height asks for an em of 2048 units, so a width is the font's own figure
    // without scaling.
    dc.SelectFont(fontOf(c.face, -2048));
    CHECK(dc.GetTextExtent(c.text).cx == c.width);
  }
}

TEST_CASE("every device measures alike") {
  auto width = [](int dpi, const char* text) {
    CDC dc = CDC::forMeasuring(dpi);
    // A twip is 1/1440 inch, so an em of 200 is 10 points: 10 pixels at 72 dpi but 200 at 1440.
    // Widths rounded to whole pixels would differ between the two.
    dc.SetMapMode(MM_TWIPS);
    dc.SelectFont(fontOf("Arial", -200));
    // The whole extent is returned, so heights have to agree too.
    return dc.GetTextExtent(text);
  };
  for (const char* text : {"Total of all orders", "Größe €", "Ελλάδα", "1,234.56"})
    for (int dpi : {72, 96, 120, 300, 600, 1440}) CHECK(width(dpi, text) == width(96, text));
}

TEST_CASE("ends are given for each byte, and threads agree on them") {
  CDC dc = CDC::forMeasuring();
  dc.SelectFont(fontOf("Courier New", -2048));
  std::vector<int32_t> ends;
  CHECK(dc.GetTextExtentEx("aö€", ends).cx == 3 * 1229);
  // The letters take one, two and three bytes, and each byte carries the end of its letter. A
  // caller can look up a byte offset directly, without decoding the text.
  CHECK(ends == std::vector<int32_t>{1229, 2458, 2458, 3687, 3687, 3687});

  // Sized before the threads start, so each thread appends to its own element and no reference
  // moves.
  std::vector<std::vector<int32_t>> results(8);
  std::vector<std::thread> threads;
  for (auto& result : results)
    threads.emplace_back([&result] {
      // The selected font is state of the device context, so each thread needs one of its own.
      CDC own = CDC::forMeasuring();
      for (const char* face : {"Arial", "Cambria", "Times New Roman"})
        for (const char* text : {"Sphinx of black quartz", "Größe €", "Кириллица ✓"}) {
          own.SelectFont(fontOf(face, -1000));
          result.push_back(own.GetTextExtent(text).cx);
        }
    });
  for (auto& thread : threads) thread.join();
  for (auto& result : results) CHECK(result == results[0]);
}

TEST_CASE("heights name the em or the cell") {
  struct {
    // A negative height gives the em, a positive one the whole cell of ascent and descent. For
    // -13, 13 * 1854 / 2048 = 11.8 makes an ascent of 12 and 13 * 434 / 2048 = 2.8 a descent of 3;
    // the cell is 15 and the internal leading 15 - 13 = 2.
    int32_t wanted, height, ascent, descent, internalLeading;
  } cases[] = {
      {-2048, 2288, 1854, 434, 240}, {2288, 2288, 1854, 434, 240}, {-13, 15, 12, 3, 2}, {16, 16, 13, 3, 2}};
  CDC dc = CDC::forMeasuring();
  for (auto& c : cases) {
    CAPTURE(c.wanted);
    dc.SelectFont(fontOf("Arial", c.wanted));
    TEXTMETRIC m = dc.GetTextMetrics();
    CHECK(m.height == c.height);
    CHECK(m.ascent == c.ascent);
    CHECK(m.descent == c.descent);
    CHECK(m.internalLeading == c.internalLeading);
    // A line's height does not depend on its letters: a low x still has the full cell.
    CHECK(dc.GetTextExtent("x").cy == c.height);
  }
  dc.SelectFont(fontOf("Arial", -2048));
  CHECK(dc.GetTextMetrics().externalLeading == 67);
  // In a text metric the lowest bit is set for variable pitch, the reverse of its use in a
  // LOGFONT: Arial has it here and Courier New does not.
  CHECK(dc.GetTextMetrics().pitchAndFamily == 0x27);
  dc.SelectFont(fontOf("Courier New", -2048));
  CHECK(dc.GetTextMetrics().pitchAndFamily == 0x36);
  CHECK(dc.GetTextMetrics().aveCharWidth == 1229);
}

TEST_CASE("text stands where its alignment puts it") {
  // Courier New has an ascent of 1705 and a descent of 615 at this size, so a point at the top has
  // its baseline 1705 lower. Half the width is 1843.5 and is not rounded.
  struct {
    uint32_t align;
    // In tenths of a degree, counted anticlockwise: 900 runs upwards and 2700 downwards.
    int escapement;
    PointF origin;  // Where the baseline begins. The point is (1000, 1000), an em is 2048, "iii" in Courier
                    // 3687 wide
  } cases[] = {
      {TA_BASELINE, 0, {1000, 1000}},
      {TA_TOP, 0, {1000, 1000 + 1705}},
      {TA_BOTTOM, 0, {1000, 1000 - 615}},
      {TA_BASELINE | TA_RIGHT, 0, {1000 - 3687, 1000}},
      {TA_BASELINE | TA_CENTER, 0, {1000 - 1843.5, 1000}},
      {TA_BASELINE, 900, {1000, 1000}},
      {TA_TOP, 900, {1000 + 1705, 1000}},  // it runs upwards: its top points to the left
      {TA_BASELINE | TA_RIGHT, 900, {1000, 1000 + 3687}},
      {TA_TOP, 2700, {1000 - 1705, 1000}},
  };
  for (auto& c : cases) {
    CAPTURE(c.align);
    CAPTURE(c.escapement);
    auto notes = std::make_shared<Notes>();
    CDC dc(notes);
    dc.SetBkOpaque(false);
    LOGFONT font = fontOf("Courier New", -2048);
    font.escapement = c.escapement;
    dc.SelectFont(font);
    dc.SetTextAlign(c.align);
    dc.TextOut({1000, 1000}, "iii");
    REQUIRE(notes->runs.size() == 1);
    CHECK(notes->runs[0].origin.x == doctest::Approx(c.origin.x));
    CHECK(notes->runs[0].origin.y == doctest::Approx(c.origin.y));
    // y grows downwards, so text that runs upwards has -sin(90°) = -1 here.
    CHECK(notes->runs[0].direction.y == doctest::Approx(-std::sin(c.escapement * M_PI / 1800)).epsilon(1e-6));
  }
}

TEST_CASE("advances place characters; those that a font lacks come from another") {
  auto notes = std::make_shared<Notes>();
  CDC dc(notes);
  dc.SetBkOpaque(false);
  dc.SelectFont(fontOf("Cambria", -100));
  // One advance for each byte: ö and Я have two bytes, and the second gets 0. So a, ö and b begin
  // at 0, 10 and 30 and end at 60, where Я starts in the other font.
  const int32_t advances[] = {10, 20, 0, 30, 40, 0};
  dc.ExtTextOut({0, 0}, 0, nullptr, "aöbЯ", advances);
  REQUIRE(notes->runs.size() == 2);
  CHECK(notes->runs[0].face == "Caladea");
  CHECK(notes->runs[0].positions == std::vector<double>{0, 10, 30});
  CHECK(notes->runs[0].width == 60);
  CHECK(notes->runs[1].face == "Liberation Sans");
  CHECK(notes->runs[1].text == U"Я");
  CHECK(notes->runs[1].origin.x == 60);
  CHECK(notes->runs[1].width == 40);
}

TEST_CASE("an underline keeps clear of the letters above it") {
  for (const char* face : {"Arial", "Times New Roman", "Courier New"})
    for (int weight : {400, 700}) {
      CAPTURE(face);
      CAPTURE(weight);
      const auto seen = std::make_shared<Notes>();
      CDC dc(seen);
      LOGFONT font = fontOf(face, -100);
      font.weight = weight;
      font.underline = true;
      dc.SelectFont(font);
      // An opaque background would be a further fill beside the underline that is counted below.
      dc.SetBkOpaque(false);
      dc.TextOut({}, "x");
      REQUIRE(seen->fills.size() == 1);
      // The origin lies on the baseline, so with an em of 100 the gap must exceed 2 units.
      CHECK(seen->fills[0].top > seen->runs.at(0).origin.y + 2);
    }
}

TEST_CASE("a clip is only set for text that reaches beyond its box") {
  auto notes = std::make_shared<Notes>();
  CDC dc(notes);
  dc.SetBkOpaque(false);
  dc.SelectFont(fontOf("Arial", -10));
  // From x = 5 the word has 495 units of room in the wide box and only 15 in the narrow one.
  Rect wide{0, 0, 500, 50}, narrow{0, 0, 20, 50};
  dc.ExtTextOut({5, 5}, ETO_CLIPPED, &wide, "Customer");
  CHECK(notes->clips == 0);
  dc.ExtTextOut({5, 5}, ETO_CLIPPED, &narrow, "Customer");
  CHECK(notes->clips == 1);

  // A line of this font is 111.7 units high.
  dc.SelectFont(fontOf("Arial", -100));
  // A box rounded down to 111 leaves 0.7 of a unit outside, which is let pass; with 109 it is 2.7
  // and the text is clipped.
  Rect rounded{0, 0, 1000, 111}, tooLow{0, 0, 1000, 109};
  dc.ExtTextOut({5, 0}, ETO_CLIPPED, &rounded, "Customer");
  CHECK(notes->clips == 1);
  dc.ExtTextOut({5, 0}, ETO_CLIPPED, &tooLow, "Customer");
  CHECK(notes->clips == 2);

  dc.ExtTextOut({5, 5}, ETO_OPAQUE, &narrow, "");
  // The list is compared as a whole: an empty text still fills its box, and none of the calls
  // before it has filled anything.
  CHECK(notes->fills == std::vector<RectF>{{0, 0, 20, 50}});
}

TEST_CASE("text in a box: lines, tabs, marks and dots") {
  struct {
    const char* text;
    uint32_t format;
    // Each run is one entry. A space at which a line breaks is dropped, a word longer than the box
    // sticks out unless DT_EDITCONTROL cuts it, and the dots count towards the room: "far too..."
    // has exactly ten characters.
    std::vector<std::u32string> lines;
  } cases[] = {
      // ten characters find room
      {"one two three", DT_WORDBREAK, {U"one two", U"three"}},
      {"one two three", 0, {U"one two three"}},
      {"one\r\ntwo\nthree", 0, {U"one", U"two", U"three"}},
      {"one\ntwo", DT_SINGLELINE, {U"onetwo"}},
      {"wordswithoutend", DT_WORDBREAK, {U"wordswithoutend"}},
      {"so wordswithoutend", DT_WORDBREAK, {U"so", U"wordswithoutend"}},
      {"wordswithoutend", DT_WORDBREAK | DT_EDITCONTROL, {U"wordswitho", U"utend"}},
      {"far too long", DT_SINGLELINE | DT_END_ELLIPSIS, {U"far too..."}},
      {"/home/reports/a.rpt", DT_SINGLELINE | DT_PATH_ELLIPSIS, {U"/.../a.rpt"}},
      {"short", DT_SINGLELINE | DT_END_ELLIPSIS, {U"short"}},
      {"&Save && go", 0, {U"Save & go"}},
      {"&Save && go", DT_NOPREFIX, {U"&Save && go"}},
      {"a\tb", DT_EXPANDTABS, {U"a", U"b"}},
  };
  for (auto& c : cases) {
    CAPTURE(c.text);
    auto notes = std::make_shared<Notes>();
    CDC dc(notes);
    dc.SetBkOpaque(false);
    dc.SelectFont(fontOf("Courier New", -2048));
    Rect box{0, 0, 12290, 50000};
    dc.DrawText(c.text, box, c.format);
    std::vector<std::u32string> lines;
    for (auto& run : notes->runs) lines.push_back(run.text);
    CHECK(lines == c.lines);
    // Tab stops are eight characters apart, so b stands at 9832 and not right behind the a.
    if (c.format == DT_EXPANDTABS) CHECK(notes->runs[1].origin.x == 8 * 1229);
    if (c.lines[0] == U"Save & go") CHECK(notes->fills.size() == 1);  // the line below the S
  }
}

TEST_CASE("a box is measured without drawing, and text stands in its middle") {
  CDC dc = CDC::forMeasuring();
  dc.SelectFont(fontOf("Courier New", -2048));
  Rect box{100, 200, 100 + 12290, 200};
  CHECK(dc.DrawText("one two three", box, DT_CALCRECT | DT_WORDBREAK) == 2 * 2320);
  // The corner stays, the width shrinks to the longest line, "one two" with 7 characters, and the
  // height grows to two lines of 2320.
  CHECK(box == Rect{100, 200, 100 + 7 * 1229, 200 + 2 * 2320});

  auto notes = std::make_shared<Notes>();
  CDC drawing(notes);
  drawing.SetBkOpaque(false);
  drawing.SelectFont(fontOf("Courier New", -2048));
  Rect field{0, 0, 5000, 4320};
  // The answer runs from the top of the box to the foot of the text: (4320 - 2320) / 2 = 1000
  // units of space, then the line itself.
  CHECK(drawing.DrawText("ab", field, DT_SINGLELINE | DT_VCENTER | DT_CENTER) == 1000 + 2320);
  CHECK(notes->runs[0].origin == PointF{(5000 - 2458) / 2, 1000 + 1705});
}
