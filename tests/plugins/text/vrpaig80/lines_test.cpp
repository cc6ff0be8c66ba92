// The editor breaks its lines where the page will.
#include "engine.h"
#include "framework/draw/font_manager.h"
#include "framework/print/printer.h"
#include "platform/base/text.h"
#include "plugins/text/vrpaig80/layout.h"
#include "report/text/paragraph.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::textEngine;

namespace {

constexpr int32_t kSizes[] = {10, 14};  // points, in turn

// The printer is declared first because the font manager is built from its pointer, and members
// are destroyed in reverse order, so the fonts go before the printer.
struct PageStyles {
  std::unique_ptr<Printer> printer = CreateDefaultPrinter();
  FontManager fonts{printer.get()};
};

// What a line has in common on both sides, in twips.
struct MeasuredLine {
  // Lines are compared field by field without tolerance, so a difference of one twip fails. begin
  // counts characters from the start of the text, not bytes.
  int32_t begin, top, ascent, right, gapExtra;
  bool operator==(const MeasuredLine&) const = default;
};
std::vector<std::string> partsOf(std::string_view text) {
  // Starting with one empty part means that an empty text still gives one part, and so one element
  // on the page.
  std::vector<std::string> parts(1);
  for (char c : text)
    if (c == '|')
      parts.emplace_back();
    else
      parts.back() += c;
  return parts;
}

// Builds one paragraph with an element for each part. begins holds the offset of each element's
// first character, which turns a place within an element into an offset in the whole text: "The
// word unbe|liev|able" gives 0, 13 and 17.
std::vector<MeasuredLine> linesOnPage(PageStyles& styles, std::string_view text,
                                      const ParagraphFormat& format, int32_t spacing, int32_t width) {
  RDParagraph paragraph(nullptr, format);
  std::vector<int32_t> begins;
  int32_t begin = 0;
  for (const std::string& part : partsOf(text)) {
    // The number of parts so far picks the size, so the font must be fetched before begins grows.
    // Parts alternate between 10 and 14 points, as they do in the editor.
    LogicalFont* font =
        styles.fonts.GetFont({.face = "Arial", .size = kSizes[begins.size() % 2] * kTwipsPerPoint});
    auto element = makeRef<RDTextElement>(part, font, Color{});
    element->SetCharacterSpacing(spacing);
    paragraph.AddElement(element);
    begins.push_back(begin);
    begin += int32_t(characterCount(part));
  }
  CHECK(paragraph.BreakIntoLines({.width = width}));
  std::vector<MeasuredLine> lines;
  for (uint32_t i = 0; i < paragraph.GetLineCount(); ++i) {
    // The extra space counts only in justified lines for which GetLineSplit answers false; for the
    // others 0 is recorded.
    const bool isWidened = format.alignment == vrJustified && !paragraph.GetLineSplit(i);
    const TextPlace start = paragraph.GetLineStart(i).start;
    const std::string& element = paragraph.GetElement(start.element).GetText();
    // The place within an element is in bytes, so the text before it is cut out and its characters
    // are counted: a "ż" takes two bytes but adds one.
    lines.push_back({begins[start.element] + int32_t(characterCount(element.substr(0, start.offset))),
                     paragraph.GetLineTop(i), paragraph.GetLineAscent(i), paragraph.GetSpacedLineExtent(i).cx,
                     isWidened ? paragraph.GetSpaceExtra(i) : 0});
  }
  return lines;
}

void setFormat(TestDocument& document, const ParagraphFormat& format) {
  // The page's alignments are numbered one higher than the engine's, with zero for none given,
  // which becomes Left.
  const EngineJustification justification =
      format.alignment ? EngineJustification(format.alignment - 1) : EngineJustification::Left;
  // The one number on the page side goes into one of two fields and the other gets zero: 300 with
  // exact spacing becomes 0 and 300, while 0x18000, one and a half lines, becomes 0x18000 and 0.
  const bool exact = format.lineSpacingType == vrExactSpacing;
  const EngineParagraph record{justification,
                               format.leftIndent,
                               format.rightIndent,
                               format.firstLineIndent,
                               exact ? 0 : format.lineSpacing,
                               exact ? format.lineSpacing : 0};
  const auto every = everyEngineField<EngineParagraph>();
  pgSetParInfo(document, nullptr, &record, &every, 0);
  for (const RDTabStop& stop : format.tabStops) {
    // Decimal is matched by name because its number is not relied on; the other kinds are cast, so
    // their numbers have to agree in both enumerations.
    const auto kind =
        stop.alignment == TabAlignment::Decimal ? EngineTabKind::Decimal : EngineTabKind(stop.alignment);
    const EngineTab tab{kind, stop.position};
    pgSetTab(document, nullptr, &tab, 0);
  }
}

// Sizes and spacing are points with 16 fractional bits. A spacing of 160 twips becomes 8 << 16,
// that is 8 points; shifting before the division keeps fractions of a point.
void setStyle(TestDocument& document, int32_t points, int32_t spacing) {
  EngineStyle style{}, mask{};
  style.size = points << 16;
  style.characterSpacing = (spacing << 16) / kTwipsPerPoint;
  // Setting all bits marks these two fields as the ones to apply; the zeros elsewhere in the mask
  // leave the rest of the style alone.
  mask.size = mask.characterSpacing = -1;
  const EngineFont font{.face = "Arial"};
  const auto every = everyEngineField<EngineFont>();
  pgSetFontInfo(document, nullptr, &font, &every, 0);
  pgSetStyleInfo(document, nullptr, &style, &mask, 0);
}

// The bounds come first, because the lines are then asked for at the width the document holds.
std::vector<MeasuredLine> linesInEditor(TestDocument& document, int32_t width) {
  const EngineRect room{0, 0, 0, width};
  pgSetAreaBounds(document, &room, &room);
  std::vector<MeasuredLine> lines;
  const Document& held = Document::from(document.reference);
  for (const Line& line : held.text.linesOf(0, held.lineWidth()).lines)
    lines.push_back({line.begin, line.top, line.ascent, line.right, line.gapExtra});
  // The public call must agree with the layout on where each line begins. It counts lines from 1,
  // hence the added one.
  for (size_t i = 0; i < lines.size(); ++i) {
    int32_t begin = 0, end = 0;
    pgLineNumToOffset(document, int32_t(i + 1), &begin, &end);
    CHECK(begin == lines[i].begin);
  }
  return lines;
}

}  // namespace

TEST_CASE("Lines begin in the editor where they begin on the page") {
  using enum TabAlignment;
  constexpr const char* kTexts[] = {
      // "|" changes the font
      "",
      "one",
      "Four score and seven years ago our fathers brought forth on this continent a new nation",
      "The word unbe|liev|able goes on in |another| font, and    several   blanks ",
      "Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft",
      "Anna-Lena Fernández-Kowalski-Wiśniewska/Müller-|Lüdenscheidt",
      "name\tvalue\t12.50\tand more of it",
      "\t\tindented\t",
      "total\t1234.5678 and |9.5",
      "北京市朝阳区 and 東京都千代田区, Zażółć gęślą jaźń",
      "हिन्दी में लिखा हुआ एक वाक्य",
      "שלום עולם, this is |mixed שלום text",
      "no\u00A0break e\u0301te\u0301 👩\u200D🚀👩\u200D🚀👩\u200D🚀👩\u200D🚀",
  };
  // Many indents and tab stops are no multiple of 20 twips, so they fall between whole points and
  // can show where the two sides round differently.
  const std::pair<const char*, ParagraphFormat> formats[] = {
      {"plain", {}},
      {"indents", {.leftIndent = 301, .rightIndent = 152, .firstLineIndent = 449}},
      {"hanging", {.leftIndent = 720, .firstLineIndent = -720}},
      {"right", {.alignment = vrRightAlign, .lineSpacing = 0x18000}},
      {"centre", {.leftIndent = 151, .alignment = vrHorCenterAlign}},
      {"justified",
       {.rightIndent = 300, .alignment = vrJustified, .lineSpacing = 300, .lineSpacingType = vrExactSpacing}},
      {"tabs", {.tabStops = {{601, Left}, {1502, Right}, {2396, Decimal}}}},
      {"centre tabs", {.leftIndent = 300, .tabStops = {{900, Centre}, {1800, Decimal}, {3000, Centre}}}},
  };
  PageStyles styles;
  for (const char* text : kTexts)
    for (const auto& [name, format] : formats)
      for (const int32_t spacing : {0, 160}) {
        CAPTURE(std::string(text));
        CAPTURE(std::string(name));
        CAPTURE(spacing);
        TestDocument document;
        int part = 0;
        for (const std::string& piece : partsOf(text)) {
          // The style is set before the insertion so that the new part takes it.
          setStyle(document, kSizes[part++ % 2], spacing);
          document.insert(piece);
        }
        setFormat(document, format);
        // One document is broken anew at 27 widths, from 300 to 6982 twips, so lines left over
        // from the previous width would show as well.
        for (int32_t width = 300; width < 7000; width += 257) {
          CAPTURE(width);
          CHECK(linesInEditor(document, width) == linesOnPage(styles, text, format, spacing, width));
        }
      }
}

TEST_CASE("A word of many lines, and lines of many letters, end where they do on the page") {
  PageStyles styles;
  // Without blanks, every break falls inside the word. The last letter is two characters, so its
  // text has 6000 offsets, and a line must not begin between the "e" and its accent.
  for (const std::string letter : {"a", "ż", "日", "e\u0301"}) {
    CAPTURE(letter);
    std::string text;
    for (int i = 0; i < 3000; ++i) text += letter;
    TestDocument document;
    setStyle(document, kSizes[0], 0);
    document.insert(text);
    // The narrow width gives very many short lines, the wide ones a few lines with hundreds of
    // letters each.
    for (const int32_t width : {1500, 60'000, 150'000}) {
      CAPTURE(width);
      CHECK(linesInEditor(document, width) == linesOnPage(styles, text, {}, 0, width));
    }
  }
}
