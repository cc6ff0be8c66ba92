// Laying out and drawing. Every character of the font here is one cell wide, so places are counted in cells.
#include <cmath>
#include <iterator>
#include <random>
#include <sstream>

#include "framework/base/text.h"
#include "framework/draw/font_manager.h"
#include "framework/print/printer.h"
#include "platform/base/text.h"
#include "platform/draw/target.h"
#include "report/formats/font_colour.h"
#include "support/folder.h"
#include "support/test_pch.h"
#include "values/format.h"
#include "values/format_values.h"
#include "values/layout.h"
#include "values/moments.h"

using namespace vr;

namespace {

using NumberFormat = RDNumericFieldFormatInstance;
using StringFormat = RDStringFieldFormatInstance;

// In twips. Courier New is 0.6 of its size wide, and the Sheet uses it at size 200, which gives
// 120.
constexpr int32_t kCell = 120;

// A device in twips that remembers the characters that it shows.
struct Witness : DrawTarget {
  struct Letter {
    char32_t code;
    Point middle;  // of its baseline
  };
  const DeviceInfo& device() const override { return info; }
  // No clip means no limit, and a clip without boxes hides everything, as an empty rectangle
  // contains no point. Of several boxes the first one counts.
  void setClip(const Clip* to) override {
    clip = !to ? Rect{0, 0, 99999, 99999} : to->boxes.empty() ? Rect{} : to->boxes[0];
  }
  void fill(const Path&, const Fill&) override {}
  void stroke(const Path&, const Stroke&) override {}
  void picture(const Bitmap&, Rect, const Transform&, uint32_t) override {}
  void text(const GlyphRun& run) override {
    for (size_t i = 0; i < run.characters.size(); ++i) {
      // Half a cell is added so that the point lies well inside the character's cell and not on
      // its border, where a twip of rounding could move it to the neighbour. The step follows the
      // direction of the run, so turned text works too.
      const double along = run.positions[i] + kCell / 2;
      const Point middle{int32_t(run.origin.x + along * run.direction.x),
                         int32_t(run.origin.y + along * run.direction.y)};
      // A character counts as seen if its middle is inside the clip, even when its edge is cut.
      if (clip.contains(middle)) letters.push_back({run.characters[i], middle});
    }
  }
  static DeviceInfo twips() {
    DeviceInfo info{.size = {20000, 20000}};
    // At this resolution a device unit is one twip, so places in the tests need no conversion.
    info.dpiX = info.dpiY = kTwipsPerInch;
    return info;
  }
  DeviceInfo info = twips();
  Rect clip{0, 0, 99999, 99999};
  std::vector<Letter> letters;
};

// The order of the members is also the order in which they are made: the path needs the folder,
// the printer the path, the fonts the printer, the font the fonts, and the line height the font.
// They are destroyed the other way round, so the printer outlives the fonts made from it. Drawing
// on the screen context ends up in seen.
struct Sheet {
  TestFolder folder;
  const std::string path = folder / "sheet.pdf";
  const DEVMODE letter{.fields = DM_PAPERSIZE, .paperSize = DMPAPER_LETTER};
  std::unique_ptr<Printer> printer = CreatePrinterForReport("PDF", "PDF", path, &letter, false);
  FontManager fonts{printer.get()};
  std::shared_ptr<const RDFontColourInstance> font = fontOf("Courier New");
  const int32_t line = FLLineHeight(*font->font);
  std::shared_ptr<Witness> seen = std::make_shared<Witness>();
  CDC dc{seen};
  QMDrawContext screen{dc};

  Sheet() { screen.SetReferenceContext(&printer->GetDrawContext()); }
  std::shared_ptr<const RDFontColourInstance> fontOf(const char* face, uint8_t charSet = 0) {
    return std::make_shared<RDFontColourInstance>(
        fonts.GetFont({.face = face, .charSet = charSet, .size = 200}));
  }
  FLValueBox boxOf(int cells, double lines, bool canGrow) {
    // A little more than the cells, which are not quite whole twips.
    return {.context = &screen,
            .fontColour = font,
            .canGrow = canGrow,
            .size = {cells * kCell + 5, int32_t(lines * line)}};
  }

  // The lines, with "|" behind those that end hard and "/" behind the others.
  static std::string layOut(FLValueFormat& out, const std::string& text, FLValueBox& box,
                            const StringFormat& format = {}) {
    // FormatValue returns an error, so false means that it worked.
    REQUIRE_FALSE(FLValue::FormatValue(out, FieldType::PersistentMemo, text.c_str(),
                                       {.string = std::make_shared<StringFormat>(format)}, box));
    // Starts with Text, which holds the value when it was not broken into lines. A box without
    // height shows this: "one\ttwo\n" comes back untouched and without marks.
    std::string lines = out.Text;
    for (size_t i = 0; i < out.Lines.size(); ++i)
      lines.append(out.GetLine(i)).append(out.Lines[i].hardEnd ? "|" : "/");
    return lines;
  }

  // The box has no size, so nothing is cut or replaced here. Whether the amount fits is decided by
  // DrawText, and one formatted value can be drawn into boxes of several widths.
  FLValueFormat formatted(double value, const NumberFormat& format, VRAlignment alignment) {
    FLValueFormat out;
    FLValueBox box{.fontColour = font, .alignment = alignment};
    REQUIRE_FALSE(FLValue::FormatValue(out, FieldType::Currency, amount(value).data(),
                                       {.currency = std::make_shared<NumberFormat>(format)}, box));
    return out;
  }

  // The left edge is ten cells in, and the same 1200 is taken off again when places are turned
  // back into cells.
  Rect rectOf(int cells, int lines) const { return {1200, 0, 1200 + cells * kCell + 5, lines * line}; }
  // What can be seen of the value in a box, with "|" behind each row.
  std::string drawn(const FLValueFormat& value, int cells, int lines = 1, Rect* ink = nullptr) {
    // Letters pile up from one drawing to the next, so the earlier ones have to go first.
    seen->letters.clear();
    FLValue::DrawText(value, screen, rectOf(cells, lines), ink);
    std::string rows;
    for (int i = 0; i < lines; ++i) rows += std::string(size_t(cells), ' ') + "|";
    // A row takes cells + 1 characters because of its "|". With 11 cells, a letter in cell 3 of
    // the second line goes to 1 * 12 + 3 = 15. The cast to char limits this to ASCII texts.
    for (auto [code, middle] : seen->letters)
      rows.at(size_t(middle.y / line * (cells + 1) + (middle.x - 1200) / kCell)) = char(code);
    return rows;
  }
};

// Negative amounts get brackets, and an amount that does not fit is shown as "#" rather than with
// digits missing.
NumberFormat accounts(VRCurrencySymbolType symbol, VRCurrencyPositionType position) {
  return {.negativeType = vrBracketed,
          .currencySymbolType = symbol,
          .currencyPositionType = position,
          .allowFieldClipping = false};
}

}  // namespace

TEST_CASE_FIXTURE(Sheet, "texts break into lines") {
  // In 7 cells "one two" fits exactly and "three" wraps, so the box grows to 2 lines; a box of 5
  // lines does not shrink for one. A word wider than the line is split. The first line's indent
  // replaces the left indent and is not added to it: in 6 cells, indents of 2 and 1 leave 4 cells
  // for "abcd" and 5 for "ef gh".
  const struct {
    std::string text;
    int cells;
    double lines;
    bool canGrow;
    std::string broken;
    double linesAfter;
    StringFormat format = {};
  } cases[] = {
      {"one two three", 7, 1, true, "one two/three|", 2},
      {"one two", 7, 5, true, "one two|", 5},
      {"one     two", 5, 1, true, "one/two|", 2},              // blanks go at a wrap
      {" one\n  two  \nx", 9, 1, true, " one|  two  |x|", 3},  // and stay at a line break
      {"a\r\nb\n\rc\n\nd\r", 9, 1, true, "a|b|c||d|", 5},
      {"a\tb", 9, 1, true, "a b|", 1},
      {"a größenwahn b", 4, 1, true, "a/größ/enwa/hn b|", 4},
      {"ab", 0, 1, true, "a/b|", 2},                // a character that fits nowhere
      {"หน้ำहिन्दी", 0, 1, true, "ห/น้ำ/हि/न्दी|", 4},  // clusters stay whole
      {"a be\u0323\u0302ce\u0301d", 2, 1, true, "a/be\u0323\u0302/ce\u0301/d|", 4},
      {"אב גד הו", 5, 1, true, "אב גד/הו|", 2},
      {"", 9, 1, true, "", 1},
      {"abcdef gh ij", 6, 1, true, "abcd/ef gh/ij|", 3, {.firstLineIndent = 2 * kCell, .leftIndent = kCell}},
      {"ab cd", 6, 1, true, "ab/cd|", 2, {.rightIndent = 2 * kCell}},
      {"a\nb\nc", 9, 1, true, "a|b|", 2, {.maxNumberOfLines = 2}},
      {"one\ttwo three\nfour", 5, 1.5, false, "one two three|", 1.5},
      {"one two three four", 9, 2, false, "one two/three fou/", 2},      // the last line is filled
      {"one two three four", 9, 1.9, false, "one two/three fou/", 1.9},  // and may be cut by the edge
      {"a\nb\nc\nd", 9, 2.1, false, "a|b|c|", 2.1},
      {"one\ttwo\n", 5, 0, false, "one\ttwo\n", 0},  // no room: one piece
  };
  for (auto& c : cases) {
    FLValueFormat out;
    FLValueBox box = boxOf(c.cells, c.lines, c.canGrow);
    CHECK(layOut(out, c.text, box, c.format) == c.broken);
    // Rounded in the same way as in boxOf, so heights such as 1.5 lines match to the twip.
    CHECK_MESSAGE(box.size.cy == int32_t(c.linesAfter * line), c.text);
    // No height of a page was given, so even a text that its box cuts off has nothing left for a
    // next page.
    CHECK_FALSE(out.Continues);
  }
}

TEST_CASE_FIXTURE(Sheet, "in an East Asian font a line may end at any wide character") {
  // 128 is the Japanese character set of Windows. With it the line may end between two wide
  // characters; without it "日本語" moves down as one word.
  for (auto [charSet, broken] : {std::pair<uint8_t, std::string>{128, "ab 日/本語|"}, {0, "ab/日本語|"}}) {
    FLValueFormat out;
    FLValueBox box{.context = &screen, .fontColour = fontOf("Courier New", charSet)};
    box.size = {box.fontColour->font->GetAdvances().width("ab 日") + 50, line};
    // The box must also hold "日本語" in one line, or the second row would have to split it for want
    // of room.
    box.size.cx = std::max(box.size.cx, box.fontColour->font->GetAdvances().width("日本語"));
    CHECK(layOut(out, "ab 日本語", box) == broken);
    FLValueFormat other;
    // The comma and the closing bracket may not begin a line and the opening bracket may not end
    // one, so they stay with their neighbours.
    CHECK(layOut(other, "日本語、「日」本", box) == "日本/語、/「日」/本|");
  }
}

TEST_CASE_FIXTURE(Sheet, "the lines of a paragraph from the right keep its direction, also when justified") {
  FLValueFormat out;
  FLValueBox box = boxOf(7, 3, true);
  box.alignment = vrJustified;
  // The lines keep the order of reading. The second begins with a Latin word but belongs to a
  // paragraph that runs from the right; the third begins a paragraph of its own, which runs from
  // the left.
  REQUIRE(layOut(out, "א 12 ב one ג\none ד", box) == "א 12 ב/one ג|one ד|");
  FLValue::DrawText(out, screen, rectOf(7, 3));
  // The letters in the order in which they are drawn, line after line, each from left to right.
  std::u32string fromLeft;
  for (auto [code, middle] : seen->letters) {
    fromLeft += code;
    // The first letter of the paragraph stands in the last of the 7 cells.
    if (code == U'א') CHECK((middle.x - 1200) / kCell == 6);
  }
  CHECK((fromLeft == U"ב 12 אג oneone ד"));
}

TEST_CASE_FIXTURE(Sheet, "a text continues where the page ended") {
  // With 2.5 lines on a page, two whole lines are taken and the rest waits. With half a line, one
  // is still taken, or the text would not move on.
  const struct {
    std::string text;
    double lines;
    bool canGrow;
    double linesOnPage;
    std::string pieces;  // each with its height in lines
    StringFormat format = {};
  } cases[] = {
      {"aaa bbb ccc\n d", 1, true, 2.5, "aaa/bbb/2 ccc| d|2 "},
      {"aaa bbb", 1, true, 2, "aaa/bbb|2 "},
      {"aaa bbb", 1, true, 0.5, "aaa/1 bbb|1 "},  // every page gets a line
      {"a\n b\nc", 6, true, 1, "a|1  b|1 c|4 "},
      {"a\nb\nc\nd\ne", 1, true, 2, "a|b|2 c|1 ", {.maxNumberOfLines = 3}},
      {"a\nb\nc\nd\ne", 3, false, 2, "a|b|2 c|1 "},
      {"aa bbb c", 1, true, 1, "aa/1 bbb/1 c|1 ", {.firstLineIndent = 2 * kCell}},  // only the very first
  };
  for (auto& c : cases) {
    std::string pieces;
    // The same piece goes into each call, as it carries the place where the text goes on. The
    // limit of 100 characters ends the loop should Continues stay true.
    for (FLValueFormat piece; pieces.size() < 100;) {
      // Made anew for each page, because FormatValue writes the height of the piece into it.
      FLValueBox box = boxOf(4, c.lines, c.canGrow);
      box.availableHeight = int32_t(c.linesOnPage * line);
      pieces += layOut(piece, c.text, box, c.format);
      pieces += std::to_string(box.size.cy / line) + " ";
      if (!piece.Continues) break;
      // The caller adds up what earlier pages took, since limits hold for the whole text: three
      // lines at most come out as 2 and 1, and a box of six lines with one line on a page as 1, 1
      // and 4.
      piece.LinesBefore += uint32_t(piece.Lines.size());
      piece.HeightBefore += box.size.cy;
    }
    CHECK(pieces == c.pieces);
  }
}

TEST_CASE_FIXTURE(Sheet, "lines outlive their source, and can be cut") {
  FLValueFormat out;
  FLValueBox box = boxOf(5, 1, true);
  // The string made from this literal is gone after the statement, so the checks below work on
  // what the lines hold themselves.
  layOut(out, "first second third", box);
  out.TruncateLines(2);
  int32_t position = 0;
  CHECK(out.Lines.size() == 2);
  // In 5 cells "second" breaks after "secon", which is the second and last line left after the
  // cut.
  CHECK(out.FindText("secon", position, {.caseSensitive = true}));
  CHECK_FALSE(out.FindText("third", position, {.caseSensitive = true}));
  CHECK(out.GetString() == "first");
}

TEST_CASE_FIXTURE(Sheet, "measuring needs a font, which also makes a number's box high enough") {
  FLValueFormat out;
  FLValueBox box = boxOf(5, 0.5, true);
  REQUIRE_FALSE(FLValue::FormatValue(out, FieldType::Number, amount(1).data(), {}, box));
  // Half a line was too low, so the box grows to the font's own height, even for a number that is
  // not broken into lines.
  CHECK(box.size.cy == font->font->GetMetrics().height);
  box.fontColour = nullptr;
  // The returned error says that the value was not formatted; the reason is kept as its cause.
  CHECK(FLValue::FormatValue(out, FieldType::String, "text", {}, box) == error::fieldValueNotFormatted);
  CHECK(QMGetCurrentError()->cause().code() == error::systemResourcesLow);
}

TEST_CASE_FIXTURE(Sheet, "decorations keep their room") {
  const NumberFormat fixed = accounts(vrCSTFixedSymbol, vrLeadingCurrencyInsideNegative);
  const NumberFormat floating = accounts(vrCSTFloatingSymbol, vrLeadingCurrencyOutsideNegative);
  const NumberFormat fixedOutside = accounts(vrCSTFixedSymbol, vrLeadingCurrencyOutsideNegative);
  const NumberFormat behind = accounts(vrCSTFixedSymbol, vrTrailingCurrencyInsideNegative);
  const NumberFormat behindOutside = accounts(vrCSTFixedSymbol, vrTrailingCurrencyOutsideNegative);
  const NumberFormat trailing = accounts(vrCSTFloatingSymbol, vrTrailingCurrencyInsideNegative);
  const NumberFormat unclipped{.allowFieldClipping = false}, clipped;
  // A fixed symbol stays at the edge of the box and a floating one beside the digits. A positive
  // amount keeps a blank where the bracket would be, so 1.50 and (1.50) line up. 1234567 is
  // written with 12 characters: in 11 cells it becomes "#", or loses its first digit if clipping
  // is allowed. Symbol and bracket survive where they can: "$#########)".
  const struct {
    double value;
    const NumberFormat& format;
    VRAlignment alignment;
    std::string row;
    // The first cell of the ink and the one behind its last. The ink includes the blank room of
    // brackets: "1.50$" with both outside reaches from 4 to 11.
    int inkFrom, inkTo;
  } cases[] = {
      {-1.5, fixed, vrRightAlign, "$    (1.50)|", 0, 11},
      {1.5, fixed, vrRightAlign, "$     1.50 |", 0, 11},
      {-1.5, fixed, vrLeftAlign, "$(1.50)    |", 0, 7},
      {1.5, fixed, vrLeftAlign, "$ 1.50     |", 0, 7},
      {-1.5, floating, vrRightAlign, "    ($1.50)|", 4, 11},
      {-1.5, floating, vrHorCenterAlign, "  ($1.50)  |", 2, 9},
      {-1.5, fixedOutside, vrRightAlign, "($    1.50)|", 0, 11},
      {1.5, fixedOutside, vrRightAlign, " $    1.50 |", 0, 11},
      {-1.5, behind, vrLeftAlign, "(1.50)    $|", 0, 11},
      {1.5, behindOutside, vrRightAlign, "     1.50$ |", 4, 11},
      {1234567, unclipped, vrRightAlign, "###########|", 0, 11},
      {1234567, unclipped, vrLeftAlign, " ##########|", 0, 11},
      {123456789, unclipped, vrHorCenterAlign, "###########|", 0, 11},
      {-123456, fixed, vrRightAlign, "$#########)|", 0, 11},
      {-1234567, trailing, vrHorCenterAlign, "###########|", 0, 11},  // the first digit would be cut
      {1234567, clipped, vrRightAlign, ",234,567.00|", 0, 11},
  };
  for (auto& c : cases) {
    const FLValueFormat value = formatted(c.value, c.format, c.alignment);
    Rect ink;
    CHECK(drawn(value, 11, 1, &ink) == c.row);
    // The box is up to 5 twips wider than its cells, so edges are rounded to the nearest cell.
    CHECK_MESSAGE(std::lround((ink.left - 1200.0) / kCell) == c.inkFrom, c.row);
    CHECK_MESSAGE(std::lround((ink.right - 1200.0) / kCell) == c.inkTo, c.row);
    // Asking for the ink without drawing must give the same rectangle, or an area worked out
    // beforehand would not match what is drawn.
    CHECK(value.GetInkRect(screen, rectOf(11, 1), {.horizontal = true}) == ink);
  }

  FLValueFormat wide = formatted(1, unclipped, vrRightAlign);
  // Far longer than an amount would be, so that the filling with "#" is tried on a long row too.
  wide.Text.assign(70, '1');
  CHECK(drawn(wide, 60) == std::string(60, '#') + "|");
  const FLValueFormat amount = formatted(1234, fixed, vrRightAlign);
  // The symbol and the blank of the bracket keep their cells, and "#" gets what is left: two of
  // four, one of three, none of two.
  for (const auto& [cells, row] : {std::pair{4, "$## |"}, {3, "$# |"}, {2, "$ |"}})
    CHECK(drawn(amount, cells) == std::string(row));
  wide.HasValue = false;
  Rect ink{1, 2, 3, 4};
  CHECK(drawn(wide, 3, 1, &ink) == "   |");
  // Without a value nothing is drawn and the caller's rectangle is left as it was.
  CHECK(ink == Rect{1, 2, 3, 4});
}

TEST_CASE_FIXTURE(Sheet, "an amount that must not be cut shows all its digits or none, within its ink") {
  // The fixed seed lets a failing amount turn up again in the next run.
  std::minstd_rand random(1);
  const auto below = [&](int limit) {
    return int(random() % uint32_t(limit));
  };
  for (int i = 0; i < 5000; ++i) {
    NumberFormat format = accounts(VRCurrencySymbolType(below(3)), VRCurrencyPositionType(below(4)));
    format.negativeType = VRNegativeType(below(4));
    // Either a positive amount with hundredths, up to 99,999.99, or a whole one with its sign
    // turned, down to -9,999,999.
    const double number = below(10'000'000) / (below(2) ? 100.0 : -1.0);
    const FLValueFormat value = formatted(number, format, VRAlignment(1 + below(4)));
    const int cells = 1 + below(24);
    Rect ink;
    const std::string row = drawn(value, cells, 1, &ink);
    CAPTURE(value.Text);
    // The text must stand in the row in one piece, or the row must have no digit. A part of the
    // digits would look like another amount.
    CHECK_MESSAGE((row.find(value.Text) != row.npos || row.find_first_of("0123456789") == row.npos), row);
    // Twice the distance between the middle of the cell and the middle of the ink may not exceed
    // the ink's width, which means that the middle of the cell is inside. Everything is doubled to
    // avoid halves: with ink from 1200 to 1800, cell 0 gives |2520 - 3000| = 480, within 600.
    for (int cell = 0; cell < cells; ++cell)
      if (row[size_t(cell)] != ' ')
        CHECK(std::abs(2 * (1200 + cell * kCell) + kCell - ink.left - ink.right) <= ink.width());
  }
}

TEST_CASE_FIXTURE(
    Sheet, "an amount that has just the room of its text shows its digits, whatever stands beside them") {
  font = fontOf("Times New Roman");
  // Goes -1, -10, -73, -514 and so on, so amounts of growing length are tried with varied digits.
  for (double number = -1; number > -1e7; number = number * 7 - 3)
    for (const auto position : {vrLeadingCurrencyInsideNegative, vrLeadingCurrencyOutsideNegative}) {
      const FLValueFormat value = formatted(number, accounts(vrCSTFloatingSymbol, position), vrRightAlign);
      seen->letters.clear();
      // Exactly the width of the text with its symbol and brackets, not a twip more. In a
      // proportional font these differ in width, so room that is set aside too generously would
      // turn the digits into "#".
      const int32_t width = font->font->GetAdvances().width(value.GetKeyText());
      FLValue::DrawText(value, screen, {1200, 0, 1200 + width, line});
      CHECK_MESSAGE(!std::ranges::count(seen->letters, U'#', &Witness::Letter::code), value.GetKeyText());
    }
}

TEST_CASE_FIXTURE(Sheet, "lines are aligned") {
  // Justified, the first line has 11 - 2 - 2 = 7 cells for the 5 characters of "a b c", so each of
  // its two blanks gets one more. "dddd e" ends hard and is not stretched.
  const struct {
    VRAlignment alignment;
    std::string rows;
  } cases[] = {
      {vrLeftAlign, "  a b c    | dddd e    | fffff     |"},
      {vrRightAlign, "     a b c |    dddd e |     fffff |"},
      {vrJustified, "  a  b  c  | dddd e    | fffff     |"},
  };
  for (auto& c : cases) {
    FLValueFormat out;
    FLValueBox box = boxOf(11, 1, true);
    box.alignment = c.alignment;
    // With an indent of one cell there would be three spare cells for two blanks, and the letters
    // would fall between cells.
    const int32_t rightIndent = c.alignment == vrJustified ? 2 * kCell : kCell;
    layOut(out, "a b c dddd e\nfffff", box,
           {.firstLineIndent = 2 * kCell, .leftIndent = kCell, .rightIndent = rightIndent});
    CHECK(drawn(out, 11, 3) == c.rows);
    // The rectangle is one line high, but the vertical ink covers the three lines of the text.
    CHECK(out.GetInkRect(screen, rectOf(11, 1), {.vertical = true}) == rectOf(11, 3));
  }

  FLValueFormat out;
  FLValueBox box = boxOf(7, 1, true);
  // The lines are centred in the full 7 cells, at (7 - 3) / 2 = 2 and (7 - 1) / 2 = 3; the left
  // indent moves neither.
  box.alignment = vrHorCenterAlign;
  layOut(out, "abc\nd", box, {.leftIndent = 3 * kCell});
  CHECK(drawn(out, 7, 2) == "  abc  |   d   |");
}

TEST_CASE_FIXTURE(Sheet, "turned text begins in its corner") {
  FLValueFormat value = formatted(1, {.negativeType = vrNotNegative, .decimalPlaces = 1}, vrLeftAlign);
  // Two lines wide and ten cells high, so a mix-up of width and height would show.
  const Rect box{1000, 2000, 1000 + 2 * line, 2000 + 10 * kCell};
  // At 90 the text runs up from the bottom left corner, at 270 down from the top right one. The
  // ink is three cells long, for "1.0", and takes the whole width of the box.
  const struct {
    uint16_t rotation;
    Rect firstLetter, ink;
  } cases[] = {
      {90,
       {box.left, box.bottom - kCell, box.left + line, box.bottom},
       {box.left, box.bottom - 3 * kCell, box.right, box.bottom}},
      {270,
       {box.right - line, box.top, box.right, box.top + kCell},
       {box.left, box.top, box.right, box.top + 3 * kCell}},
  };
  for (auto& c : cases) {
    value.Rotation = c.rotation;
    seen->letters.clear();
    Rect ink;
    FLValue::DrawText(value, screen, box, &ink);
    REQUIRE(seen->letters.size() == 3);
    CHECK(c.firstLetter.contains(seen->letters[0].middle));
    CHECK(ink == c.ink);
  }
}

TEST_CASE_FIXTURE(Sheet, "a PDF with columns of amounts and a memo of 100,000 characters reads back whole") {
  std::string memo;
  std::vector<std::string> words;
  // The number makes each word unique, so one that is lost, doubled or moved at a page's end is
  // noticed. Blanks, tabs, line breaks and letters beyond ASCII are mixed in.
  for (int i = 0; characterCount(memo) < 100'000; ++i) {
    words.push_back((i % 7 ? "word" : "Größe") + std::to_string(i));
    memo += words.back() + (i % 90 == 89 ? "\r\n" : i % 31 ? " " : "\t");
  }

  font = fontOf("Arial");
  const std::unique_ptr<CDC> job = printer->MakeDC();
  QMDrawContext page(*job);
  page.SetReferenceContext(&printer->GetDrawContext());
  REQUIRE(page.StartDoc("Amounts"));
  REQUIRE(page.StartPage());
  int32_t top = 1440;
  // Each value goes into a wide column and one of 700 twips, which is too narrow for 1,234,567.50
  // but holds the other two.
  for (double value : {1234567.5, -78.0, 0.25}) {
    const NumberFormat format = accounts(vrCSTFixedSymbol, vrLeadingCurrencyInsideNegative);
    FLValue::DrawText(formatted(value, format, vrRightAlign), page, {1440, top, 4000, top + 300});
    FLValue::DrawText(formatted(value, {.allowFieldClipping = false}, vrRightAlign), page,
                      {9000, top, 9700, top + 300});
    top += 300;
  }
  REQUIRE(page.EndPage());

  int pages = 0;
  // Continues is false before the first call, so the check of pages lets the loop begin. The loop
  // then makes one page for each piece.
  for (FLValueFormat piece; !pages || piece.Continues; ++pages) {
    // Measured with the printer's context, as the page is printed. A piece may be 12960 twips
    // high, which with the top margin of 1440 leaves another 1440 on a Letter page of 15840.
    FLValueBox box{&printer->GetDrawContext(), font, vrJustified, true, true, 12960, {9360, 300}};
    REQUIRE_FALSE(FLValue::FormatValue(piece, FieldType::PersistentMemo, memo.c_str(), {}, box));
    REQUIRE(box.size.cy <= box.availableHeight);
    REQUIRE(page.StartPage());
    FLValue::DrawText(piece, page, {1440, 1440, 1440 + box.size.cx, 1440 + box.size.cy});
    REQUIRE(page.EndPage());
    piece.HeightBefore += box.size.cy;
  }
  // The file is read by another program below, so the document has to be ended first.
  REQUIRE(page.EndDoc());
  CHECK(pages > 10);

  // Splitting at white space makes wraps, tabs and line breaks alike, so words and their order are
  // what is compared.
  auto wordsOn = [&](int first, int last) {
    std::istringstream text(outputOf(
        {"pdftotext", "-layout", "-f", std::to_string(first), "-l", std::to_string(last), path, "-"}));
    return std::vector<std::string>(std::istream_iterator<std::string>(text), {});
  };
  // The fixed symbol stands so far from its digits that it is read as a word of its own.
  CHECK(wordsOn(1, 1) == std::vector<std::string>{"$", "1,234,567.50", "######", "$", "(78.00)", "-78.00",
                                                  "$", "0.25", "0.25"});
  // The amounts fill page 1, so the memo runs from page 2 to pages + 1.
  CHECK((wordsOn(2, pages + 1) == words));

  // The last digits of the column stand below each other, with a bracket behind them or without.
  const std::string places = outputOf({"pdftotext", "-bbox", "-l", "1", path, "-"});
  // Finds the word between its tags, goes back to the nearest xMax before it, and skips the 6
  // characters of xMax=" to reach the number. 0.25 stands on the page twice, and the first one is
  // taken.
  auto rightEdgeOf = [&](const std::string& word) {
    return std::stod(places.substr(places.rfind("xMax=\"", places.find(">" + word + "<")) + 6)) *
           kTwipsPerPoint;
  };
  // The tolerance is relative, about 4 twips at 4000.
  CHECK(rightEdgeOf("(78.00)") == doctest::Approx(4000).epsilon(0.001));
  // A positive amount ends the width of a bracket before the edge, which keeps its digits under
  // those of (78.00).
  for (const char* positive : {"1,234,567.50", "0.25"})
    CHECK(rightEdgeOf(positive) ==
          doctest::Approx(4000 - font->font->GetAdvances().width(")")).epsilon(0.001));
}
