// Lines on paper, as another program reads them; on the screen; and as the records of a page.
#include "framework/options/options_store.h"
#include "pdf.h"
#include "platform/draw/bitmap.h"

using namespace vr;
using namespace vr::textTest;

namespace {

// A difference of exactly 10 still counts as near: 1310 is near 1300, and 1311 is not.
bool near(int32_t a, int32_t b) {
  return std::abs(a - b) <= 10;  // gaps get whole twips
}

// Serves the writers twice, as the stream they write to and as the font table they ask for an
// index. The fixed index 7 spares a real table, and pageRecords reads it without showing it.
struct PageStream : QMTSLVStream, PageFontTable {
  explicit PageStream(QMFileBase& file) : QMTSLVStream(&file, kPageRecordVersion) {}
  int16_t LookupObjectIndex(const RDFontColourInstance&) override { return 7; }
};

// "30 32@240 35:text 33 31"
template <class Write>
std::string pageRecords(Write write) {
  // The writer fills a file in memory, and the same stream is then rewound and read back. An
  // apostrophe behind a 30 marks a record whose length is not 16.
  QMMemFile file;
  PageStream stream(file);
  must(write(stream));
  must(stream.Rewind());
  std::string all, text;
  uint16_t tag, version, font;
  int32_t y;
  // A failing header read ends the loop. EndReadRecord closes each record before the next header
  // is read, also those whose content was not looked at.
  for (uint32_t length; !stream.ReadRecordHeader(tag, version, length); must(stream.EndReadRecord())) {
    all += " " + std::to_string(tag);
    if (tag == 32 && !stream.ReadCompactLong(y)) all += "@" + std::to_string(y);
    // The font index comes before the text in the record, so it has to be read first even though
    // it is not shown.
    if (tag == 35 && !stream.ReadCompactWord(font) && !stream.ReadString(text)) all += ":" + text;
    if (tag == 30) all += length == 16 ? "" : "'";  // the second form is shorter
  }
  // Drops the space before the first tag. At least one record must have been written, since
  // substr(1) of an empty string throws.
  return all.substr(1);
}

}  // namespace

TEST_CASE("Where words stand in a box from 1000 to 6000") {
  // Marks a side whose place is not checked.
  constexpr int32_t kAny = -1;
  // Two cases cut their text out of this. From place 21 on, "Edge" is the last word that fits its
  // line, so justifying pushes it to the right side. From "unb" on, with "Edge" put before it,
  // "Edge" is alone on its line and stays at the left.
  const std::string filler =
      "Some words of filling that make this line as long as it can be Edge "
      "unbreakablyandneedlesslylongword Last";
  const struct {
    std::string text;
    ParagraphFormat format;
    const char* word;
    int32_t left, right;
    std::optional<int32_t> alignment = {};
  } cases[] = {
      {"Word", {.leftIndent = 200, .firstLineIndent = 100}, "Word", 1300, kAny},
      {"Word  ", {.rightIndent = 100, .alignment = vrRightAlign}, "Word", kAny, 5900},
      {"Word", {}, "Word", kAny, 6000, vrRightAlign},
      {"Edge " + filler.substr(filler.find("unb")), {.alignment = vrJustified}, "Edge", 1000, kAny},
      {filler.substr(21), {.alignment = vrJustified}, "Edge", kAny, 6000},
      {"a\tWord", {.tabStops = {{2000, TabAlignment::Left}}}, "Word", 3000, kAny},
      {"\tWord", {.tabStops = {{2000, TabAlignment::Right}}}, "Word", kAny, 3000},
  };
  // The expected places are twips on the page, counted from the box: 1000 + 200 + 100 = 1300 for
  // the indents, 6000 - 100 = 5900 for the right one, and 1000 + 2000 = 3000 for a tab stop. An
  // alignment given with the drawing outranks that of the paragraph.
  for (const auto& c : cases) {
    CAPTURE(c.text);
    TextReport report;
    Pdf pdf;
    report.addText(c.text, c.format, 0)
        .DrawParagraphs(pdf.context, {1000, 1000, 6000, 3000}, {.alignment = c.alignment});
    const Rect box = pdf.words().at(c.word);
    CAPTURE(box.left);
    CAPTURE(box.right);
    CHECK((c.left == kAny || near(box.left, c.left)));
    CHECK((c.right == kAny || near(box.right, c.right)));
  }
}

TEST_CASE("A line from the right is ordered across its elements") {
  const std::string tooLong(60, 'w');
  // The texts are in reading order and fromLeft is in the order seen on paper. In the first case
  // the word read first stands last, while the digits of 12 keep their order. In the last one the
  // cells of 600 twips are so wide that each letter is read back as a word.
  const struct {
    std::string text;
    std::vector<std::string> fromLeft;  // The letters of each word are from the left too.
    ParagraphFormat format = {};
    // Sides that are checked have a value. The right-aligned case empties left, because where its
    // line begins depends on the widths of the letters.
    std::optional<int32_t> left = 1000, right = {};
    int32_t pitch = 0;
  } cases[] = {
      {"אב |12 |גד", {"דג", "12", "בא"}},
      {"to |אב |גד| end", {"to", "דג", "בא", "end"}},
      {"אב גד\tהו זח", {"דג", "בא", "חז", "וה"}},
      {"אב\rone גד", {"one", "דג"}},                          // a line break begins anew
      {"א" + tooLong.substr(26) + " one גד", {"דג", "one"}},  // a wrapped line does not
      {"אב גד   ", {"דג", "בא"}, {.alignment = vrRightAlign}, {}, 6000},
      {"אב |12 גד " + tooLong, {"דג", "12", "בא"}, {.alignment = vrJustified}, 1000, 6000},
      {"אב12", {"1", "2", "ב", "א"}, {}, {}, {}, 600},
  };
  for (const auto& c : cases) {
    CAPTURE(c.text);
    TextReport report;
    Pdf pdf;
    report.addText(c.text, c.format, c.pitch).DrawParagraphs(pdf.context, {1000, 1000, 6000, 3000});
    const auto words = pdf.words();
    // Each word has to end before the next begins, so two words that overlap fail as well as two
    // that are swapped.
    for (size_t i = 1; i < c.fromLeft.size(); ++i)
      CHECK(words.at(c.fromLeft[i - 1]).right < words.at(c.fromLeft[i]).left);
    if (c.left) CHECK(near(words.at(c.fromLeft.front()).left, *c.left));
    if (c.right) CHECK(near(words.at(c.fromLeft.back()).right, *c.right));
  }
}

TEST_CASE("A character stands in the middle of its cell, and a turned text begins in its corner") {
  TextReport report;
  Pdf pdf;
  report.addText("iW", {}, 600).DrawParagraphs(pdf.context, {1000, 1000, 6000, 2000});
  // The box is 1000 wide and 3000 high. Turned by 90, the text starts at the bottom and keeps to
  // the left side; turned by 270, it starts at the top and keeps to the right side.
  for (auto [text, angle] : {std::pair{"Upwards", 90}, {"Downwards", 270}}) {
    RDReportObjectFormat turned;
    turned.edit().rotation = uint16_t(angle);
    RDTextObject& object = report.addText(text, {}, 0);
    REQUIRE_FALSE(object.SetObjectFormat(turned));
    object.DrawParagraphs(pdf.context, {1000, 3000, 2000, 6000});
  }
  const auto words = pdf.words();
  // The first cell reaches from 1000 to 1600 and the second to 2200, so their middles are 1300 and
  // 1900, however narrow the i or wide the W.
  CHECK(near((words.at("i").left + words.at("i").right) / 2, 1300));
  CHECK(near((words.at("W").left + words.at("W").right) / 2, 1900));
  CHECK(near(words.at("Upwards").bottom, 6000));
  CHECK(words.at("Upwards").right < 1300);
  CHECK(near(words.at("Downwards").top, 3000));
  CHECK(words.at("Downwards").left > 1700);
}

TEST_CASE("A range of lines is drawn, no more and no less") {
  // Lines count from 0 through all paragraphs, and the end of a range is not part of it: {1, 4}
  // gives B, C and D. Without an end the box decides, and it has room for three lines. A range
  // that begins behind the last line draws nothing.
  const struct {
    LineRange range;
    const char* shown;
  } cases[] = {{{}, "ABC"}, {{0, 2}, "AB"}, {{1, 4}, "BCD"}, {{3}, "DEF"}, {{5}, "F"}, {{6}, ""}};
  for (const auto& c : cases) {
    TextReport report;
    Pdf pdf;
    report.addText("A\rB\r¶C\rD\rE\r¶F")
        .DrawParagraphs(pdf.context, {0, 0, 900, 3 * report.lineHeight()}, {c.range});
    CHECK(withoutSpace(pdf.read("-raw")) == c.shown);
  }
}

TEST_CASE("The design view marks the corners of a field that lie inside the box") {
  constexpr Color kRed = rgb(255, 0, 0), kWhite = rgb(255, 255, 255);
  // The field's last pixel is 79. The wider box takes it in, and the narrower one ends before it,
  // so there the right corners must stay unmarked.
  for (const bool cut : {false, true}) {
    TextReport report;
    CDC screen = CDC::onBitmap(std::make_shared<Bitmap>(100, 40));
    QMDrawContext context(screen);
    RDTextObject& text = report.addText("{Customers.Name}", {}, 300);  // 80 pixels
    text.SetRect({0, 0, cut ? 900 : 1500, 600});
    text.DrawContent(context, {}, kRed);
    // A mark is an angle with arms of three pixels: 0 to 2 are red, while 3 and the pixel inside
    // the angle stay white.
    for (Point p : {Point{0, 0}, {2, 0}, {0, 2}}) CHECK(screen.GetPixel(p) == kRed);
    for (Point p : {Point{3, 0}, {1, 1}}) CHECK(screen.GetPixel(p) == kWhite);
    for (Point p : {Point{79, 0}, {77, 0}, {79, 2}}) CHECK(screen.GetPixel(p) == (cut ? kWhite : kRed));
  }
}

TEST_CASE("The editor greys a field only in a text that is suppressed for good") {
  const struct {
    bool shown, formula, edited, grey;
  } cases[] = {{true, false, false, false},
               {false, false, false, true},
               {false, true, false, false},
               {false, false, true, false}};
  for (const auto& c : cases) {
    TextReport report;
    RDTextObject& text = report.addText("{Customers.Name}");
    RDReportObjectFormat format;
    format.edit().shown = c.shown;
    // The formula yields true, and still the field is not greyed, because a formula can decide
    // otherwise for another record.
    if (c.formula) format.SetFormula(ObjectAttribute::Suppress, report.conditional(kFlagAttribute, "true"));
    REQUIRE_FALSE(text.SetObjectFormat(format));
    text.SetEditHighlight(c.edited);
    CDC screen = CDC::onBitmap(std::make_shared<Bitmap>(100, 40));
    REQUIRE_FALSE(text.GetFieldElement(0)->DrawInEditor(screen, {10, 10, 90, 30}));
    // This is the last pixel inside the rectangle, whose right and bottom sides do not belong to
    // it.
    CHECK(screen.GetPixel({89, 29}) == (c.grey ? GetNewReportOptions().SuppressedFieldTextColour : Color{}));
  }
}

TEST_CASE("Lines as the records of a page") {
  // Heights count from the first line that is written: with {1, 3} the line b stands at 80, and c
  // one spacing of 100 below, at 180. The shorter 30 comes with the second line of the value of
  // {@Two}, but not with b, which also continues a paragraph but is written first.
  const struct {
    const char* text;
    LineRange range;
    const char* records;
  } cases[] = {
      {"a\tb", {}, "30 34 32@80 35:a 36 35:b 33 31"},
      {"a\t", {}, "30 34 32@80 35:a 36 33 31"},
      {"", {}, "30 34 32@80 37 33 31"},
      {"à\u00A0b", {}, "30 34 32@80 35:à b 33 31"},
      {"a\rb\r¶c\rd", {1, 3}, "30 34 32@80 35:b 33 31 30 34 32@180 35:c 33 31"},
      {"{@Two}", {}, "30 34 32@80 35:x 33 31 30' 34 32@180 35:y 33 31"},
  };
  for (const auto& c : cases) {
    TextReport report;
    report.addFormula("Two", "'x' + Chr(13) + 'y'");
    RDTextObject& text =
        report.addText(c.text, {.lineSpacing = 100, .lineSpacingType = vrExactSpacing, .tabStops = {{500}}});
    CHECK(pageRecords([&](auto& stream) {
            return report.formatted(text)->SaveFormattedLines(stream, c.range);
          }) == c.records);
  }
}

TEST_CASE("Only a text without fields has its lines with its bounds") {
  TextReport report;
  const ParagraphFormat exact{.lineSpacing = 100, .lineSpacingType = vrExactSpacing};
  // The records of the line are the same as without bounds, with 28 before and 29 behind them. A
  // text with a field gives a single 27 and no lines.
  CHECK(pageRecords([&](auto& stream) { return report.addText("a", exact).WriteBounds(stream); }) ==
        "28 30 32@80 35:a 33 31 29");
  CHECK(pageRecords([&](auto& stream) { return report.addText("{Orders.Id}").WriteBounds(stream); }) == "27");
}
