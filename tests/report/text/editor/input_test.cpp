/*
 * Sends keys, characters and mouse events to the text editor and checks the text, the selection,
 * the scrolling and what can be undone. Typing holds a report, a text and a window, and keeps an
 * edit open for as long as it lives. Its states get one slot for each key, character or dropped
 * field, and a slot stays empty if nothing was changed. The random test compares the editor with
 * PlainText after each step and then runs the states backwards and forwards, while the other tests
 * check single rules at fixed places. Places are offsets in which a field counts as two.
 */
#include <random>

#include "platform/window/window.h"
#include "report/text/editor/rich_text_editor.h"
#include "report/text/text_tools.h"
#include "support/plain_text.h"
#include "support/seeds.h"

using namespace vr;
using namespace vr::textTest;

namespace {

// A text object that is edited in a window.
struct Typing {
  // The text belongs to the report, so the report must be declared, and thus made, before the
  // reference to it. The area is the size of what is seen, not of the text.
  explicit Typing(std::string_view written = "", Size area = {2000, 400}) : text(report.addText(written)) {
    text.SetRect({0, 0, 20000, 2000});  // No paragraph needs a second line.
    window.Create(nullptr, {0, 0, area.cx, area.cy}, 0);
    const Rect client{0, 0, area.cx, area.cy};
    must(text.BeginInPlaceEdit(window, &client));
  }
  // Runs while the window and the report still exist, since members are destroyed after this body.
  ~Typing() { text.EndInPlaceEdit(); }
  RDRichTextEditor& editor() { return static_cast<RDRichTextEditor&>(*text.GetEngineDocument()); }

  void press(uint32_t key, KeyModifiers modifiers = {}) {
    // The new slot is filled during the call. Its reference must not be kept, because the next
    // slot may move the whole vector.
    must(editor().HandleKey(key, modifiers, states.emplace_back()));
  }
  void type(char32_t c) { must(editor().KeyInsert(c, {}, states.emplace_back())); }
  void drop(const char* field) {
    must(text.InsertFieldAtSelection(*makeRef<RDFieldElement>(report.field(field), report.font()),
                                     &states.emplace_back()));
  }
  void select(int32_t begin, int32_t end) { editor().SetSelection({begin, end}); }

  // Within the letter, nearer to its beginning.
  Point pointOf(int32_t offset) {
    // Moves the caret as a side effect. Tests that need a certain selection have to set it after
    // they have asked for their points.
    select(offset, offset);
    const Point top = editor().GetCaretPoint(true, false), bottom = editor().GetCaretPoint(true, true);
    return {top.x + 1, (top.y + bottom.y) / 2};
  }
  void click(Point at) {
    editor().OnLButtonDown(MK_LBUTTON, at, window);
    editor().OnLButtonUp(0, at);
  }
  void drag(Point from, Point to) {
    editor().OnLButtonDown(MK_LBUTTON, from, window);
    editor().OnMouseMove(MK_LBUTTON, to);
    editor().OnLButtonUp(0, to);
  }

  std::string shown() {
    std::string all;
    // ReadRun moves offset past what it has read, which is why the loop has no step of its own.
    for (int32_t offset = 0; offset < editor().GetTextSize();)
      all += editor().ReadRun(offset, editor().GetTextSize()).text;
    return all;
  }

  TextReport report;
  RDTextObject& text;
  CWnd window;
  std::vector<RDRichTextEditor::UndoState> states;
};

constexpr KeyModifiers kShift{.shift = true}, kCtrl{.ctrl = true};

}  // namespace

TEST_CASE("Random keys and clicks give the text and the selection that a plain text has, and are undone") {
  constexpr std::string_view kLetters[] = {"a", "ż", "e\u0301", " ", "\r", "日", PlainText::kField};
  forEachSeed(seedsUpTo(12), [&](uint32_t seed) {
    std::mt19937 random(seed);
    const auto below = [&](size_t end) {
      return random() % end;
    };
    Typing typing;
    PlainText plain;
    // Puts text, size and selection into one string, so that a failing comparison shows all three
    // at once.
    const auto told = [](const std::string& text, int32_t size, TextRange selected) {
      return text + " " + std::to_string(size) + ": " + std::to_string(selected.begin) + " to " +
             std::to_string(selected.end);
    };
    const auto edited = [&] {
      return told(typing.shown(), typing.editor().GetTextSize(), typing.editor().GetSelection());
    };
    const auto expected = [&] {
      return told(plain.text(), plain.offsetOf(plain.letters.size()),
                  {plain.offsetOf(plain.first()), plain.offsetOf(plain.last())});
    };
    for (int step = 0; step < 150; ++step) {
      CAPTURE(step);
      // Out of ten steps, on average five type, one is a backspace, two are arrows or Delete, one
      // is Home or End, and one is a drag.
      const size_t what = below(10);
      CAPTURE(what);
      const bool shift = below(2);
      const KeyModifiers modifiers{.shift = shift, .ctrl = below(4) == 0};
      if (what < 5) {
        const std::string letter(kLetters[below(std::size(kLetters))]);
        if (letter == PlainText::kField) typing.drop("Orders.Id");
        for (size_t at = 0; letter != PlainText::kField && at < letter.size();)
          typing.type(nextCharacter(letter, at));
        plain.type(letter);
      } else if (what < 6) {
        typing.type('\b');
        plain.press(kEngineKeys.backspace, false);
      } else if (what < 8) {
        const auto [key, does] =
            std::array<std::pair<uint16_t, char32_t>, 3>{{{VK_LEFT, kEngineKeys.left},
                                                          {VK_RIGHT, kEngineKeys.right},
                                                          {VK_DELETE, kEngineKeys.forwardDelete}}}[below(3)];
        // Only Shift is passed on, since the plain text is given no word for Ctrl with these keys.
        typing.press(key, {.shift = shift});
        plain.press(does, shift);
      } else if (what < 9) {
        const bool home = below(2);
        typing.press(home ? VK_HOME : VK_END, modifiers);
        // Home without Shift starts from the end of the selection, wherever the caret is. In
        // "ab\rcd" with 1 to 4 selected, it goes to 3, the beginning of the second paragraph, and
        // not to 0.
        const size_t from = shift || !home ? plain.caret : plain.last();
        plain.moveTo(modifiers.ctrl ? (home ? 0 : plain.letters.size())
                     : home         ? plain.paragraphBegin(from)
                                    : plain.paragraphEnd(from),
                     shift);
      } else {
        // One more than the number of letters, so that the place behind the last letter is drawn
        // too.
        const size_t from = below(plain.letters.size() + 1), to = below(plain.letters.size() + 1);
        const auto isField = [&](size_t place) {
          return place < plain.letters.size() && plain.letters[place] == PlainText::kField;
        };
        // Finding the points moves the editor's caret, which does no harm because the press that
        // follows sets the selection anew.
        const Point start = typing.pointOf(plain.offsetOf(from)), end = typing.pointOf(plain.offsetOf(to));
        typing.drag(start, end);
        plain.moveTo(from, false);
        plain.moveTo(isField(from) ? from + 1 : to, true);  // A click on a field selects it.
      }
      REQUIRE(edited() == expected());
    }
    // Undoes from the last change to the first, past the empty slots, and must arrive at the empty
    // text that the test began with.
    for (auto state = typing.states.rbegin(); state != typing.states.rend(); ++state)
      if (*state) must(typing.editor().Undo(**state, typing.text, false));
    CHECK(typing.editor().GetTextSize() == 0);
    // Each used state now holds the way forward again, so the same call in the order of typing
    // redoes everything.
    for (const auto& state : typing.states)
      if (state) must(typing.editor().Undo(*state, typing.text, false));
    CHECK(typing.shown() == plain.text());
    CHECK(typing.editor().GetTextSize() == plain.offsetOf(plain.letters.size()));
  });
}

TEST_CASE("Keys that delete nothing, and characters that no text has, leave nothing to undo") {
  // A slot is filled only if the text changed. Backspace at 0 and Delete at 2 find nothing to
  // delete in "ab", the arrow only moves, and the control characters at the end of the table are
  // swallowed without an error.
  const struct {
    char32_t key;
    int32_t caret;
    std::string_view text;
    bool undone;
  } cases[] = {
      {'\b', 0, "ab", false},
      {'\b', 1, "b", true},
      {kEngineKeys.forwardDelete, 2, "ab", false},
      {kEngineKeys.forwardDelete, 1, "a", true},
      {kEngineKeys.left, 1, "ab", false},
      {'\t', 1, "a\tb", true},
      {'\r', 1, "a\rb", true},
      {0x10D, 1, "ačb", true},  // The low byte is that of a return.
      {0x1B, 1, "ab", false},
      {0x16, 1, "ab", false},
      {0x7F, 1, "ab", false},
  };
  for (const auto& c : cases) {
    CAPTURE(uint32_t(c.key));
    Typing typing("ab");
    typing.select(c.caret, c.caret);
    typing.type(c.key);
    CHECK(typing.shown() == c.text);
    CHECK(bool(typing.states[0]) == c.undone);
  }
}

TEST_CASE("The view follows the caret when the text has several lines, or as the caller says") {
  // Without a wish of the caller, the number of lines after the key decides: a return makes two
  // lines of one and so scrolls, and an x does not. The caller's false holds for typed characters,
  // but the arrow scrolls in spite of it.
  const struct {
    std::string_view text;
    char32_t key;
    std::optional<bool> scroll;
    bool scrolled;
  } cases[] = {
      {"one long line", 'x', {}, false},  {"one long line", '\r', {}, true},
      {"one long line", 'x', true, true}, {"one long line", kEngineKeys.left, false, true},
      {"one\rtwo\rsix", 'x', {}, true},   {"one\rtwo\rsix", 'x', false, false},
  };
  for (const auto& c : cases) {
    CAPTURE(c.text);
    CAPTURE(uint32_t(c.key));
    Typing typing(c.text, {30, 12});  // The caret lies below or beside what is seen.
    const int32_t end = typing.editor().GetTextSize();
    typing.select(end, end);
    must(typing.editor().KeyInsert(c.key, {}, typing.states.emplace_back(), c.scroll));
    CHECK(typing.editor().HasScrolled() == c.scrolled);
  }
}

TEST_CASE("Page Down and Page Up keep the caret's place in the window") {
  std::string lines;
  // Each line takes five places with its return, so a caret with remainder 2 is in the same column
  // as at place 2.
  for (int i = 0; i < 40; ++i) lines += "line\r";
  Typing typing(lines, {200, 100});
  for (const int16_t zoom : {100, 50}) {
    typing.editor().SetScaling({zoom, 100});
    // The round before left the view at the end of the text, so this one has to begin from the top
    // again.
    typing.editor().CaretToTextStart();
    typing.select(2, 2);
    const Point before = typing.editor().GetCaretPoint(true, false);
    typing.press(VK_NEXT);
    CHECK(typing.editor().HasScrolled());
    const int32_t caret = typing.editor().GetSelection().end;
    CHECK((caret > 2 && caret % 5 == 2));
    // The height may differ by less than 16 pixels, as a page need not be a whole number of lines.
    CHECK(std::abs(typing.editor().GetCaretPoint(true, false).y - before.y) < 16);
    typing.press(VK_PRIOR);
    CHECK(typing.editor().GetSelection() == TextRange{2, 2});
    // On the first page there is nothing to scroll, and the caret stays where it is instead of
    // going to the first place.
    typing.press(VK_PRIOR);
    CHECK_FALSE(typing.editor().HasScrolled());
    CHECK(typing.editor().GetSelection() == TextRange{2, 2});
    // More pages than the text has. HasScrolled speaks of the last key alone, and that one found
    // the view at the end.
    for (int i = 0; i < 20; ++i) typing.press(VK_NEXT);
    CHECK_FALSE(typing.editor().HasScrolled());
  }
}

TEST_CASE("The arrows reach each line at every zoom") {
  Typing typing("one\rtwo\rsix\rten", {200, 100});
  for (const int16_t zoom : {25, 50, 75, 100, 200}) {
    CAPTURE(zoom);
    typing.editor().SetScaling({zoom, 100});
    typing.select(1, 1);
    // A line has four places with its return, so each step adds 4 to the caret: 1, 5, 9, 13. On
    // the last line a further step stays at 13.
    for (const int32_t caret : {5, 9, 13, 13}) {
      typing.press(VK_DOWN);
      CHECK(typing.editor().GetSelection() == TextRange{caret, caret});
    }
    typing.press(VK_UP, kShift);
    CHECK(typing.editor().GetSelection() == TextRange{9, 13});
  }
}

TEST_CASE("A click on a field selects it, and a key forgets that") {
  Typing typing("ab |{Orders.Id}| z");
  RDRichTextEditor& editor = typing.editor();
  const Point field = typing.pointOf(3), text = typing.pointOf(1);
  // Two pixels further to the right, to be well inside the field and not at its edge.
  const Point inField{field.x + 2, field.y};
  typing.click(inField);
  CHECK(editor.GetSelection() == TextRange{3, 5});
  REQUIRE(editor.GetClickedEmbedElement() == typing.text.GetFieldElement(0));
  CHECK(editor.GetEmbedBounds().contains(inField));
  editor.SetScaling({200, 100});
  // The bounds are in pixels of the window, so at double size the same spot of the field has
  // doubled coordinates.
  CHECK(editor.GetEmbedBounds().contains({2 * inField.x, 2 * inField.y}));
  editor.SetScaling({1, 1});

  typing.press(VK_LEFT);
  CHECK_FALSE(editor.GetClickedEmbedElement());
  typing.click(inField);
  typing.click(text);
  CHECK_FALSE(editor.GetClickedEmbedElement());
  // The caret is put behind the field without a click, and selecting the field from there must be
  // remembered just as a click is.
  typing.select(5, 5);
  editor.SelectEmbedBeforeCaret();
  CHECK(editor.GetSelection() == TextRange{3, 5});
  CHECK(editor.GetClickedEmbedElement() == typing.text.GetFieldElement(0));
  editor.DeleteSelection();  // It is gone, and so is what was remembered.
  CHECK_FALSE(editor.GetClickedEmbedElement());
}

TEST_CASE("A double click selects a word, and a drag behind it more words, until the button is released") {
  // "two" has places 4 to 6 and "six" 8 to 10. A drag to the right keeps 4 as the fixed end, and
  // Shift with Home then selects 0 to 4. A drag to the left keeps 7, so the moving end is at 0
  // already and Home changes nothing.
  const struct {
    int32_t pressed, released;
    TextRange selected, afterHome;  // Shift and Home go on from the end that moved.
  } cases[] = {
      {5, 5, {4, 7}, {0, 4}},
      {5, 9, {4, 11}, {0, 4}},
      {5, 1, {0, 7}, {0, 7}},
  };
  for (const auto& c : cases) {
    CAPTURE(c.released);
    Typing typing("one two six ten");
    RDRichTextEditor& editor = typing.editor();
    const Point from = typing.pointOf(c.pressed), to = typing.pointOf(c.released);
    // A double click comes after an ordinary click at the same point, as Windows sends it.
    typing.click(from);
    editor.OnLButtonDblClk(MK_LBUTTON, from);
    editor.OnMouseMove(MK_LBUTTON, to);
    editor.OnLButtonUp(0, to);
    CHECK(editor.GetSelection() == c.selected);
    typing.press(VK_HOME, kShift);
    CHECK(editor.GetSelection() == c.afterHome);
    // After the release a drag goes by letters again: 5 to 6, not the whole word.
    typing.drag(from, typing.pointOf(6));
    CHECK(editor.GetSelection() == TextRange{5, 6});
  }
}

TEST_CASE("The mouse does nothing until the button that began the editing is released") {
  Typing typing("one two");
  const Point from = typing.pointOf(1), to = typing.pointOf(5);
  typing.select(3, 3);
  // No press came before these two, so they belong to the press that opened the editor and must
  // not touch the selection.
  typing.editor().OnMouseMove(MK_LBUTTON, from);
  typing.editor().OnLButtonUp(0, from);
  CHECK(typing.editor().GetSelection() == TextRange{3, 3});
  typing.drag(from, to);
  CHECK(typing.editor().GetSelection() == TextRange{1, 5});
  // The drag must give back the mouse when it ends, or other windows would get no mouse events.
  CHECK(CWnd::GetCapture() == nullptr);
}

TEST_CASE("Home and End with Ctrl reach the ends of the text") {
  Typing typing("one\rtwo");
  typing.press(VK_END, kCtrl);
  CHECK(typing.editor().GetSelection() == TextRange{7, 7});
  // Shift keeps the fixed end at 7, so the whole text is selected across both paragraphs.
  typing.press(VK_HOME, {.shift = true, .ctrl = true});
  CHECK(typing.editor().GetSelection() == TextRange{0, 7});
}
