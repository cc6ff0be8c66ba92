// A text that is edited has the lines that the page will have, at any width.
#include "framework/draw/draw_context.h"
#include "platform/draw/bitmap.h"
#include "platform/window/window.h"
#include "report/text/editor/rich_text_editor.h"
#include "report/text/text_tools.h"
#include "support/dialog_look.h"

using namespace vr;
using namespace vr::textTest;
using enum TabAlignment;

namespace {

using Begins = std::vector<int32_t>;  // of lines, in characters

// Breaks the text for the width of its text area and answers where its lines begin, as character
// offsets through the whole text, so that they can be compared with the offsets that linesInEditor
// finds.
Begins linesOnPage(RDTextObject& text) {
  REQUIRE(text.BreakAllParagraphs({text.GetTextRoom().cx}));
  Begins begins;
  int32_t begin = 0;
  for (const auto& paragraph : text.GetParagraphs()) {
    // Entry i is the offset, in the whole text, of the first character of element i. A line start
    // names an element and an offset inside it, so the place of the line is this entry plus the
    // characters before it in the element.
    std::vector<int32_t> elements;
    bool ended = false;
    for (const auto& element : paragraph->GetElements()) {
      elements.push_back(begin);
      begin += element->GetTextLength();
      ended = element->GetText().ends_with('\r');
    }
    for (uint32_t line = 0; line < paragraph->GetLineCount(); ++line) {
      const TextPlace start = paragraph->GetLineStart(line).start;
      const RDParagraphElement& element = paragraph->GetElement(start.element);
      const auto before = element.IsFieldElement()
                              ? start.offset ? RDFieldElement::kCharacters : 0
                              : int32_t(characterCount(element.GetText().substr(0, start.offset)));
      begins.push_back(elements[start.element] + before);
    }
    // A paragraph takes one character for its end. If its last element closes with '\r' that
    // character has been counted already; otherwise it is added here, so a paragraph of "ab" at 0
    // puts the next one at 3.
    begin += !ended;
  }
  return begins;
}

// Asks for the line of each character in turn and notes the offset where the number first exceeds
// the lines found so far. Numbers count from 1, so offset 0 begins the first line. The end of the
// text is not asked for, so an empty last line would not be listed.
Begins linesInEditor(RDTextObject& text) {
  must(text.EnsureEngineDocument());
  const auto& editor = static_cast<const RDRichTextEditor&>(*text.GetEngineDocument());
  Begins begins;
  for (int32_t offset = 0; offset < editor.GetTextSize(); ++offset)
    if (editor.OffsetToLineNum(offset, true) > int32_t(begins.size())) begins.push_back(offset);
  return begins;
}

}  // namespace

// Four texts in eight formats at 61 widths, from 1001 to 5981. One text object goes through all
// the widths, so the editor has to follow a new rectangle with the document it already has.
TEST_CASE("The editor begins its lines at the characters at which the page does") {
  constexpr const char* kTexts[] = {
      "Four score and seven years ago our fathers brought forth on this continent a new nation¶Zażółć gęślą "
      "jaźń",
      "Dear |{Customers.Name}|, your order |{Orders.Id}| of |{Orders.Date}| has left our house",
      "name\tvalue\t12.50\tand more of it¶total\t1234.5678",
      "Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft",
  };
  // Indents and stops shift where a line's room begins and ends. In the hanging format the first
  // line begins at 721 - 721 = 0 and the following ones at 721.
  const std::pair<const char*, ParagraphFormat> formats[] = {
      {"plain", {}},
      {"indents", {.leftIndent = 307, .rightIndent = 151, .firstLineIndent = 443}},
      {"hanging", {.leftIndent = 721, .firstLineIndent = -721}},
      {"right", {.rightIndent = 8, .alignment = vrRightAlign}},
      {"centre", {.leftIndent = 157, .alignment = vrHorCenterAlign}},
      {"justified", {.firstLineIndent = 11, .alignment = vrJustified}},
      {"tabs", {.tabStops = {{607, Left}, {1504, Right}, {2399, Decimal}}}},
      {"centre tabs", {.leftIndent = 292, .tabStops = {{908, Centre}, {1787, Decimal}, {3001, Centre}}}},
  };
  TextReport report;
  for (const char* words : kTexts)
    for (const auto& [name, format] : formats) {
      CAPTURE(std::string(words));
      CAPTURE(std::string(name));
      RDTextObject& text = report.addText(words, format, 0);
      for (int32_t width = 1001; width < 6000; width += 83) {
        CAPTURE(width);
        text.SetRect({0, 0, width, 5000});
        CHECK(linesInEditor(text) == linesOnPage(text));
      }
    }
}

TEST_CASE("A pasted word that names one font with several families is one run, as on the page") {
  TextReport report;
  RDTextObject& text = report.addText("", {}, 0);
  must(text.EnsureEngineDocument());
  // Both entries of the font table name Arial, one as swiss and one as roman, and the word changes
  // between them twice. If that difference made separate runs, lines could end elsewhere, because
  // a run that ends at the limit fits where a part of one does not.
  must(text.GetEngineDocument()->PasteRtf(
      "{\\rtf1{\\fonttbl{\\f0\\fswiss Arial;}{\\f1\\froman Arial;}}\\f0 Donaudampfschifffahrts"
      "{\\f1 elektrizit\\'e4tenhauptbetriebs}werkbauunterbeamtengesellschaft}"));
  for (int32_t width = 1001; width < 6000; width += 83) {
    CAPTURE(width);
    text.SetRect({0, 0, width, 5000});
    const Begins edited = linesInEditor(text);
    // The editor's lines are taken before this call, which writes the pasted text into the
    // paragraphs that the page breaks. Telling the text afterwards that its paragraphs have
    // changed must lead back to the same lines.
    must(text.SyncParagraphsFromEngine());
    CHECK(edited == linesOnPage(text));
    must(text.OnParagraphsChanged());
    CHECK(linesInEditor(text) == edited);
  }
}

TEST_CASE("A text that is edited keeps its lines at any zoom, and breaks them anew for another width") {
  TextReport report;
  RDTextObject& text = report.addText(
      "Dear |{Customers.Name}|, your order of some things has left our house¶Zażółć gęślą jaźń",
      {.leftIndent = 157, .alignment = vrHorCenterAlign}, 0);
  text.SetRect({0, 0, 3007, 1200});
  // Taken from the page before the edit begins, so drawing at a zoom cannot influence what is
  // expected.
  const Begins expected = linesOnPage(text);
  CWnd window;
  must(text.BeginInPlaceEdit(window));
  text.GetEngineDocument()->SetSelection({5, 12});
  for (const auto& [name, numerator, denominator] :
       {std::tuple{"50", 1, 2}, {"100", 1, 1}, {"150", 3, 2}, {"200", 2, 1}}) {
    CAPTURE(std::string(name));
    // The bitmap grows with the zoom: 110 by 45 at 50 percent, 330 by 135 at 150. The context gets
    // the same zoom as a fraction.
    const auto picture =
        std::make_shared<Bitmap>(220 * numerator / denominator, 90 * numerator / denominator);
    CDC dc = CDC::onBitmap(picture);
    QMDrawContext context(dc, uint16_t(numerator), uint16_t(denominator));
    CHECK(text.DrawContent(context, {}, {}));
    writeLook(*picture, "editor-" + std::string(name));
    CHECK(linesInEditor(text) == expected);
  }
  // The edit is still open here, so the lines are compared with a new break of the page and no
  // longer with the expected ones.
  text.SetRect({0, 0, 2003, 1200});
  CHECK(linesInEditor(text) == linesOnPage(text));
  text.EndInPlaceEdit();
}
