// Every character is 100 twips wide here, unless a case says otherwise.
#include "text_tools.h"

using namespace vr;
using namespace vr::textTest;
using enum TabAlignment;

// In the table a slash stands between lines, and a bar in the text begins a new element.
TEST_CASE("Where lines end") {
  // "one two" is 700 wide: at 700 it fits whole, at 699 it breaks. In "one two six" the same seven
  // characters are only a part of the run and need 701; the blank behind them does not count.
  // Indents take from the width: 900 less 200 on both sides leaves 500, so each word has its own
  // line. With no width, or a negative one, a line still takes one cluster.
  const struct {
    const char* text;
    int32_t width;
    const char* lines;
    ParagraphFormat format = {};
  } cases[] = {
      {"", 1000, ""},
      {"one two", 700, "one two"},  // a whole run may reach the limit
      {"one two", 699, "one /two"},
      {"one two six", 700, "one /two six"},  // a part of a run may not
      {"one two six", 701, "one two /six"},
      {"one    two", 400, "one    /two"},
      {"abcdefgh", 300, "abc/def/gh"},
      {"a bcdefgh i", 450, "a /bcde/fgh /i"},
      {"ab-cdefg-h", 450, "ab-/cdef/g-h"},  // a word that must be cut
      {"-abcd", 300, "-ab/cd"},
      {"abc", 0, "a/b/c"},
      {"abc", -500, "a/b/c"},
      {"a\r\nb", 1000, "a/b"},
      {"a\n\rb", 1000, "a/b"},
      {"a\r\rb", 1000, "a//b"},
      {"a\u008D\nb", 100, "a\u008D/b"},
      {"a\r", 1000, "a"},
      {"abc \rd", 300, "abc /d"},            // the space does not make a line of its own
      {"Í\nb", 1000, "Í/b"},                 // its second byte is 8D
      {"voilà voilà", 800, "voilà /voilà"},  // its second byte is A0
      {"ééééé", 200, "éé/éé/é"},
      {"one\u00A0two", 500, "one\u00A0/two"},
      {"a 北京市朝阳区", 450, "a 北京/市朝阳区"},
      {"日本語、日本", 350, "日本/語、日/本"},  // no line begins with a comma
      {"日本|、語", 250, "日/本、/語"},
      {"日「|{Customers.Name}", 550, "日/「Name"},
      {"हिन्दीหน้า", 200, "हिन्दी/หน้/า"},  // a cluster has one cell, and stays whole
      {"e\u0323\u0302e\u0301", 0, "e\u0323\u0302/e\u0301"},
      {"か\u3099き", 100, "か\u3099/き"},
      {"ab \u0301c", 200, "ab/ \u0301c"},  // a blank that carries a mark
      {"one tw|o", 650, "one /two"},       // a word goes on in another font
      {"one |t||w|o", 650, "one /two"},
      {"abc|def", 400, "abc/def"},  // it began with the line
      {"one |two", 500, "one /two"},
      {"abcd \tefgh", 800, "abcd /\tefgh"},  // a tab goes with its text
      {"\tabcdefg", 700, "\t/abcdefg"},
      {"one two six", 900, "one /two six", {.firstLineIndent = 300}},
      {"one two six", 900, "one /two /six", {.leftIndent = 200, .rightIndent = 200}},
      {"a\rbcdef", 600, "a//bcdef", {.firstLineIndent = 200}},  // only the very first line cuts a word
      {"abcdef", 600, "abcd/ef", {.firstLineIndent = 200}},
      {"ab |{Customers.Name}| c", 200, "ab /Name /c"},  // the design view never cuts a field
  };
  TextReport report;
  for (const auto& c : cases) {
    CAPTURE(std::string(c.text));
    auto paragraph = report.paragraph(c.text, c.format);
    CHECK(paragraph->BreakIntoLines({c.width}));
    CHECK(linesOf(*paragraph) == c.lines);
    // Empty lines count for the height too: "a//b" is three lines high.
    CHECK(paragraph->GetHeight() == int32_t(split(c.lines, "/").size()) * report.lineHeight());
  }
}

TEST_CASE("A word of thousands of lines is cut as one of three") {
  constexpr uint32_t kInLine = 10;
  // Ten letters are 1000 wide and the width is 1050, so an eleventh does not fit. The first two
  // words have 400,000 letters each, and the third has 4000 letters of five bytes.
  const struct {
    std::string_view letter;
    uint32_t lines;
  } cases[] = {{"x", 40'000}, {"é", 40'000}, {"e\u0323\u0302", 400}};
  TextReport report;
  for (const auto& c : cases) {
    CAPTURE(std::string(c.letter));
    std::string word;
    for (uint32_t i = 0; i < c.lines * kInLine; ++i) word += c.letter;
    auto paragraph = report.paragraph(word);
    CHECK(paragraph->BreakIntoLines({kInLine * 100 + 50}));
    REQUIRE(paragraph->GetLineCount() == c.lines);
    // Offsets count bytes: the third line of "é", two bytes each, begins at 2 * 10 * 2 = 40.
    for (uint32_t line : {1u, 2u, c.lines - 1})
      CHECK(paragraph->GetLineStart(line).start.offset == line * kInLine * c.letter.size());
  }
}

TEST_CASE("Where the text goes on behind a tab") {
  // The tabs are the places where the text behind each tab begins. Without stops they are
  // multiples of 360: "a" ends at 100, so "b" is at 360 and "c" at 720. Before a right stop at
  // 1000, "bcd" begins at 1000 - 300 = 700; at a centre stop "bcde" begins at 1000 - 200 = 800; at
  // a decimal stop "123.45" puts its point at 1000 and begins at 700. Text with no room before its
  // stop follows the tab directly, as "bcdef" does at 100.
  const struct {
    const char* text;
    ParagraphFormat format;
    std::vector<int32_t> tabs;
    int32_t rightEdge;
  } cases[] = {
      {"a\tb\tc", {}, {360, 720}, 820},
      {"a\tb", {.tabStops = {{1000, Left}}}, {1000}, 1100},
      {"a\tb", {.tabStops = {{2000, Left}}}, {360}, 460},  // at the right limit it does not count
      {"a\tbcd", {.tabStops = {{1000, Right}}}, {700}, 1000},
      {"a\tb|cd", {.tabStops = {{1000, Right}}}, {700}, 1000},
      {"a\tbcd\te", {.tabStops = {{1000, Right}}}, {700, 1080}, 1180},
      {"a\tbcdef", {.tabStops = {{400, Right}}}, {100}, 600},  // no room before the stop
      {"a\tbcde", {.tabStops = {{1000, Centre}}}, {800}, 1200},
      {"a\tbcdefg", {.tabStops = {{1800, Centre}}}, {100}, 700},  // half of it would pass the limit
      {"a\t123.45", {.tabStops = {{1000, Decimal}}}, {700}, 1300},
      {"a\t1|23.45", {.tabStops = {{1000, Decimal}}}, {700}, 1300},
      {"a\t12345", {.tabStops = {{1000, Decimal}}}, {500}, 1000},
      {"a\t12.3456", {.tabStops = {{1800, Decimal}}}, {1600}, 1800},  // the line ends at the point
      {"\ta", {.leftIndent = 720, .firstLineIndent = -720}, {720}, 820},
      {"\ta", {.leftIndent = 720, .firstLineIndent = -720, .tabStops = {{1500, Right}}}, {720}, 820},
      {"\ta", {.leftIndent = 720, .firstLineIndent = -720, .tabStops = {{500, Left}}}, {500}, 600},
      {"ab \t", {}, {}, 200},
  };
  TextReport report;
  for (const auto& c : cases) {
    CAPTURE(std::string(c.text));
    auto paragraph = report.paragraph(c.text, c.format);
    paragraph->BreakIntoLines({2000});
    CHECK(paragraph->GetLines()->tabs == c.tabs);
    CHECK(paragraph->GetSpacedLineExtent(0).cx == c.rightEdge);
  }
}

TEST_CASE("Only wrapped lines are justified, by their gaps behind the last tab") {
  TextReport report;
  auto paragraph = report.paragraph("a b c d longword e\rf g\th i longword j");
  paragraph->BreakIntoLines({1150});
  REQUIRE(linesOf(*paragraph) == "a b c d /longword e/f g\th i /longword j");
  for (auto [line, extra] : {std::pair{0u, (1150 - 700) / 3}, {1, 0}, {2, 1150 - 660}, {3, 0}})
    CHECK(paragraph->GetSpaceExtra(line) == extra);
  // The widest lines are the two with "longword" and a letter, ten characters each. The space
  // added by justifying is not part of the width.
  CHECK(paragraph->GetMaxLineWidth() == 1000);
}

// The height of one line and 10 leaves no room for a second line, so the text is cut instead of
// wrapped. Aligned right it keeps its end: 650 has room for six characters, "wo six". Even a width
// of 50 keeps one character.
TEST_CASE("A box of one line keeps what fits, and a higher one breaks the text again") {
  const struct {
    int32_t alignment, width;
    const char* line;
    bool whole;
  } cases[] = {
      {vrLeftAlign, 1100, "one two six", true}, {vrLeftAlign, 650, "one tw", false},
      {vrHorCenterAlign, 650, "one tw", false}, {vrRightAlign, 650, "wo six", false},
      {vrRightAlign, 300, "six", false},        {vrLeftAlign, 50, "o", false},
  };
  TextReport report;
  for (const auto& c : cases) {
    CAPTURE(std::string(c.line));
    auto paragraph = report.paragraph("one two six", {.alignment = c.alignment});
    CHECK(paragraph->BreakIntoLines({c.width, report.lineHeight() + 10, false}) == c.whole);
    CHECK(linesOf(*paragraph) == c.line);
    // A line split of 0 says that nothing was cut off.
    CHECK((paragraph->GetLineSplit(0) == 0) == c.whole);
    // The same paragraph is broken again without a height, and has to have its whole text back
    // from the first letter to the last.
    CHECK(paragraph->BreakIntoLines({c.width}));
    CHECK(linesOf(*paragraph).starts_with("o"));
    CHECK(linesOf(*paragraph).ends_with("x"));
  }
}

TEST_CASE("A box of one line keeps whole clusters") {
  TextReport report;
  // The word has three clusters of one cell each, and 250 has room for two: the first two aligned
  // left, the last two aligned right.
  for (auto [alignment, line] : {std::pair{vrLeftAlign, "ที่นี่"}, {vrRightAlign, "นี่ดี"}}) {
    auto paragraph = report.paragraph("ที่นี่ดี", {.alignment = alignment});
    paragraph->BreakIntoLines({250, report.lineHeight() + 10, false});
    CHECK(linesOf(*paragraph) == line);
  }
}

TEST_CASE("Breaking stops at a height and goes on from there") {
  TextReport report;
  const char* text = "one\rtwo abcdefghijkl |six\r\rten";
  auto atOnce = report.paragraph(text), inSteps = report.paragraph(text);
  atOnce->BreakIntoLines({500});
  uint32_t lines = 1;
  // Each call allows one line more and answers false while text is left. Going on must add exactly
  // one line, and the lines must come out as if broken at once, also across the change of run and
  // the empty line.
  for (; !inSteps->BreakIntoLines({500, int32_t(lines) * report.lineHeight(), false}); ++lines)
    REQUIRE(inSteps->GetLineCount() == lines);
  CHECK(linesOf(*inSteps) == linesOf(*atOnce));
  CHECK(lines == atOnce->GetLineCount());
}

TEST_CASE("Line spacing") {
  TextReport report;
  const int32_t height = report.lineHeight(), ascent = report.font()->GetMetrics().ascent;
  // Multiple spacing is a fixed-point number with 0x10000 for one line: 0x18000 is one and a half,
  // so three lines are 9/2 heights. 0 counts as single. Exact spacing sets the height itself, and
  // the ascent is then four fifths of it, 240 of 300.
  const struct {
    VRLineSpacingType type;
    int32_t spacing, bottomOfThird, ascent;
  } cases[] = {
      {vrMultipleSpacing, 0x10000, 3 * height, ascent},
      {vrMultipleSpacing, 0, 3 * height, ascent},
      {vrMultipleSpacing, 0x18000, 9 * height / 2, ascent},
      {vrExactSpacing, 300, 900, 240},
  };
  for (const auto& c : cases) {
    auto paragraph = report.paragraph("a\rb\rc", {.lineSpacing = c.spacing, .lineSpacingType = c.type});
    paragraph->BreakIntoLines({1000});
    CHECK(paragraph->GetSpacedLineExtent(2).cy == c.bottomOfThird);
    CHECK(paragraph->GetLineAscent(2) == c.ascent);
  }
}

TEST_CASE("A line is as high as its largest font, and as wide as the printer measures its segments") {
  TextReport report;
  auto paragraph = report.paragraph("Größe Ωμέγα |Big| small\rnext", {}, 0);
  paragraph->GetElement(1).SetFont(report.font(400));
  paragraph->BreakIntoLines({9000});
  QMDrawContext& printer = report.definition().GetPrinter()->GetDrawContext();
  int32_t width = 0;
  // Words, blanks and the run in the larger font are measured one by one, as the sum of rounded
  // widths can differ from the width of the whole string.
  for (const char* segment : {"Größe", " ", "Ωμέγα", " ", "Big", " ", "small"}) {
    printer.SelectFont(report.font(*segment == 'B' ? 400 : 200));
    width += printer.GetTextExtent(segment).cx;
  }
  printer.SelectFont(nullptr);
  CHECK(paragraph->GetSpacedLineExtent(0).cx == width);
  CHECK(paragraph->GetLineAscent(0) == report.font(400)->GetMetrics().ascent);
  // What lies below the top of the second line is only "next", in the small font, so the large
  // font must not raise it.
  CHECK(paragraph->GetHeight() - paragraph->GetLineTop(1) == report.lineHeight());
}

TEST_CASE("Lines through several paragraphs") {
  TextReport report;
  RDTextObject& text =
      report.addText("a\rb\r¶c\rd\re\r¶f", {.lineSpacing = 100, .lineSpacingType = vrExactSpacing});
  REQUIRE(text.BreakAllParagraphs({1000}));
  // The '\r' that closes a paragraph adds no empty line: the six letters make six lines.
  CHECK(text.GetTotalLineCount() == 6);
  text.SetMaxNumberOfLines(3);
  // The flag applies the maximum of three lines, and without it all six count. A range with an end
  // of its own goes past the maximum: {1, 5} is four lines, 400 high.
  CHECK(text.GetLinesHeight(nullptr, true, {}) == 300);
  CHECK(text.GetLinesHeight(nullptr, false, {}) == 600);
  CHECK(text.GetLinesHeight(nullptr, true, {1, 5}) == 400);

  // Only whole lines fit, so 350 holds three of 100. The end of a range limits the result, but the
  // maximum of three set above does not: 9000 takes all six.
  const struct {
    int32_t available;
    LineRange range;
    LinesThatFit fit;
  } cases[] = {
      {99, {}, {0, 0}},
      {350, {}, {3, 300}},
      {9000, {}, {6, 600}},
      {250, {3}, {2, 200}},
      {9000, {0, 1}, {1, 100}},  // the limit counts although the whole paragraph
                                 // fits
      {9000, {1, 2}, {1, 100}},
      {9000, {6}, {0, 0}},
  };
  // The last argument is the height of the lines before the range, 100 for each here.
  for (const auto& c : cases)
    CHECK(text.GetLinesThatFit(c.available, c.range, int32_t(c.range.first) * 100) == c.fit);
}

TEST_CASE("A turned text is measured against the height of its object, inside the insets") {
  TextReport report;
  RDTextObject& text = report.addText("one two six");
  text.SetRect({0, 0, 1300, 600});
  text.contentInsets = {100, 50, 100, 50};
  // Between the insets 1300 - 200 = 1100 is left, exactly the eleven characters in one line.
  CHECK(text.MeasureText() == report.lineHeight());
  RDReportObjectFormat turned;
  turned.edit().rotation = 90;
  REQUIRE_FALSE(text.SetObjectFormat(turned));
  // Turned by 90 degrees the text runs along the height, where 600 - 100 = 500 is left, room for
  // one word in each line.
  CHECK(text.MeasureText() == 3 * report.lineHeight());
}
