/*
 * Checks styles, fonts, paragraph formats, tabs and copying through the engine's entries. A format
 * is written by a record of values with a mask that says which of them count, and is then read
 * back. Where no range is passed, the call works on the selection, so the order of pgSetSelection
 * and the format calls matters. After a TestDocument is made, the caret stands at the end of its
 * text.
 */
#include <cstring>

#include "engine.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::textEngine;

namespace {

// Returns the tabs at the selection. The engine fills a memory block whose size counts whole
// EngineTab records, so it serves as the end of the range; they are copied out because the block
// is disposed of before the return.
std::vector<EngineTab> tabsOf(const TestDocument& document) {
  EngineMemory* list = pgAllocateNewRef(nullptr, sizeof(EngineTab), 0, 2, 0);
  pgGetTabList(document, nullptr, list, 0, 0);
  const auto* tabs = static_cast<const EngineTab*>(UseMemory(list));
  std::vector<EngineTab> copied(tabs, tabs + GetMemorySize(list));
  DisposeMemory(list);
  return copied;
}

}  // namespace

TEST_CASE("A mask chooses what a style changes, and sizes are cut to half points") {
  TestDocument document("text");
  pgSetSelection(document, 1, 3, 0, 0);
  EngineStyle style{}, mask{};
  style.bold = style.italic = -1;
  style.size = 10 << 16 | 0x4CCC;  // 10.3 points
  // Italic is set in the style but not in the mask, so it must stay off.
  mask.bold = -1;
  mask.size = -1;
  pgSetStyleInfo(document, nullptr, &style, &mask, 0);
  pgGetStyleInfo(document, 0, 0, &style, &mask);
  CHECK(style.bold == -1);
  CHECK(style.italic == 0);
  // 10.3 is cut down to the half point below it, which is 10.0.
  CHECK(style.size == 10 << 16);
  CHECK(style.ascent > 5);

  EngineFont font{}, fontMask = everyEngineField<EngineFont>();
  // The first letter takes two bytes in UTF-8, so the 64 bytes that are kept hold it and 62 times
  // x.
  const std::string longFace = "Ż" + std::string(80, 'x');
  longFace.copy(font.face, sizeof font.face);
  pgSetFontInfo(document, nullptr, &font, &fontMask, 0);
  pgGetFontInfo(document, 0, 0, &font, &fontMask);
  CHECK(std::string(font.face) == longFace.substr(0, 64));  // 63 characters
}

TEST_CASE("A walk through the styles ends runs where they change, and takes breaks along") {
  TestDocument document("ab\rcd");
  // Covers b, the paragraph break and c.
  const EngineRange middle{1, 4};
  EngineStyle bold{}, mask{};
  bold.bold = mask.bold = -1;
  pgSetStyleInfo(document, &middle, &bold, &mask, 0);
  auto* record = static_cast<EngineDocRecord*>(UseMemory(document));
  // The run from 1 ends at 3, right after the break, although bold goes on to 4. At the end of the
  // text the next run is the offset itself.
  for (const auto& [offset, next, isBold] :
       {std::tuple{0, 1, false}, {1, 3, true}, {3, 4, true}, {4, 5, false}, {5, 5, false}}) {
    CAPTURE(offset);
    EngineStyleWalk walk{};
    pgPrepareStyleWalk(record, offset, &walk, 0);
    CHECK(walk.nextRun == next);
    CHECK(bool(walk.style->bold) == isBold);
    // Each walk is followed by this call without a walk before the next one is prepared.
    pgPrepareStyleWalk(record, 0, nullptr, 0);
  }
}

TEST_CASE("Paragraphs keep their lengths, and their tabs in order") {
  TestDocument document("one\rtwo");
  EngineParagraph format{}, mask = everyEngineField<EngineParagraph>();
  format.justification = EngineJustification::Justified;
  format.leftIndent = 13;
  format.firstLineIndent = -7;
  format.exactSpacing = 12;
  pgSetParInfo(document, nullptr, &format, &mask, 0);
  // The second tab at 50 replaces the first, and the kind None removes the one at 70. What is left
  // is 20 and 50, in order of position and not of setting.
  for (const EngineTab tab : {EngineTab{EngineTabKind::Left, 50},
                              {EngineTabKind::Decimal, 20},
                              {EngineTabKind::Right, 50},
                              {EngineTabKind::Left, 70},
                              {EngineTabKind::None, 70}})
    pgSetTab(document, nullptr, &tab, 0);

  document.insert("\r");  // The next paragraph goes on with the same format.
  pgGetParInfo(document, 0, 0, &format, &mask);
  CHECK(format.justification == EngineJustification::Justified);
  CHECK(format.leftIndent == 13);
  CHECK(format.firstLineIndent == -7);
  CHECK(format.exactSpacing == 12);
  const std::vector<EngineTab> tabs = tabsOf(document);
  REQUIRE(tabs.size() == 2);
  CHECK(tabs[0].position == 20);
  CHECK(tabs[1].position == 50);
  CHECK(tabs[1].kind == EngineTabKind::Right);

  // The caret was in the second paragraph when the tabs were set, so the first has none.
  pgSetSelection(document, 0, 0, 0, 0);
  CHECK(tabsOf(document).empty());
}

TEST_CASE("An empty last paragraph counts only in an empty text") {
  // A closing break opens no further paragraph in the count: "a\r" has one, and "a\r\r" has two.
  for (const auto& [text, paragraphs] :
       {std::pair{"", 1}, {"a", 1}, {"a\r", 1}, {"\r", 1}, {"a\rb", 2}, {"a\r\r", 2}}) {
    CAPTURE(text);
    CHECK(pgNumPars(TestDocument(text)) == paragraphs);
  }
}

TEST_CASE("A style chosen for typing survives a look elsewhere, but no edit") {
  TestDocument document("abc");
  const auto isBold = [&] {
    EngineStyle style, mask;
    pgGetStyleInfo(document, 0, 0, &style, &mask);
    return bool(style.bold);
  };
  EngineStyle bold{}, mask{};
  bold.bold = mask.bold = -1;
  // Nothing is selected, so no letter changes; the style waits at the caret for what is typed
  // next.
  pgSetStyleInfo(document, nullptr, &bold, &mask, 0);
  pgSetSelection(document, 0, 2, 0, 0);
  // The letters selected here are plain, and the waiting style must not show through.
  CHECK_FALSE(isBold());
  pgSetSelection(document, 3, 3, 0, 0);
  CHECK(isBold());
  pgSetSelection(document, 0, 0, 0, 0);
  // An edit drops the waiting style, even though it happens elsewhere.
  document.insert("x");
  pgSetSelection(document, 3, 3, 0, 0);
  CHECK_FALSE(isBold());
}

TEST_CASE("A copy brings its text and formats into another document") {
  TestDocument source("one two\rthree"), target("[]");
  // From offset 4 up to but not including 10, which is "two", the break and "th".
  const EngineRange range{4, 10};
  EngineDocument* copy = pgCopy(source, &range);
  pgSetSelection(target, 1, 1, 0, 0);
  pgPaste(target, copy, -1, 0, 0);
  // The copy is a document of its own, and the caller has to dispose of it after pasting.
  pgDispose(copy);
  CHECK(target.text() == "[two\rth]");
  // The caret ends behind the pasted text: 1 plus 6 characters.
  CHECK(target.selection().begin == 7);
}
