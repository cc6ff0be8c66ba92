/*
 * Tests the window in which a text object is edited, by playing keys, mouse messages, drops and
 * timer ticks to it. Letter puts the window on a stage and gives it the text of a small report.
 * What is typed goes to the text's editor first, and reaches the text object when its paragraphs
 * are synchronized. The tests therefore read the text through written(), or detach it from the
 * window before they look at it.
 */
#include "designer/text/text_edit_window.h"

#include "framework/dialogs/private_messages.h"
#include "platform/draw/bitmap.h"
#include "platform/window/application.h"
#include "platform/window/client_dc.h"
#include "platform/window/style.h"
#include "report/text/text_tools.h"
#include "support/dialog_look.h"
#include "support/stage.h"

using namespace vr;
using namespace vr::textTest;

namespace {

// The id of the button in the stage's description below, which serves as another place for the
// focus.
constexpr uint16_t kOther = 99;

// An expert's page with a text that is being written.
struct Letter {
  explicit Letter(std::string_view words = "") : text(report.addText(words, {}, 0)) {
    stage.open();
    REQUIRE(window.CreateEx(WS_EX_CLIENTEDGE, "", "", WS_CHILD | WS_VISIBLE | WS_TABSTOP, {}, &stage, 0));
    REQUIRE(stage.PlaceOver(kTested, window));
    // Both callbacks work on data of this fixture: one counts in told through the captured
    // pointer, so a Letter must stay where it was made; the other turns the number sent by drop()
    // back into its list of fields.
    window.SetExpertInfo({
        .textChanged = [this] { ++told; },
        .fieldsOf =
            [](intptr_t dropped) { return *reinterpret_cast<std::vector<RDFieldDefinition*>*>(dropped); },
    });
    must(window.SetTextObject(&text));
    window.SetFocus();
    // The focus takes effect in the editor only while messages are handled, so keys must wait for
    // this.
    REQUIRE(pumpUntil([&] { return editor().IsHighlightActive(); }));
  }

  RDRichTextEditor& editor() const { return static_cast<RDRichTextEditor&>(*text.GetEngineDocument()); }
  // Without the synchronization GetText would not show what was typed since.
  std::string written() const {
    must(text.SyncParagraphsFromEngine());
    return text.GetText();
  }
  void type(std::string_view keys) { stage.play(DialogScript(kStage).keys(keys)); }
  // Gives a point just inside the character after the offset, halfway down the line: a caret from
  // (10, 4) to (10, 20) gives (11, 12). The caret has to be moved there to be measured, so the
  // selection is put back afterwards.
  Point placeOf(int32_t offset) const {
    const TextRange selected = editor().GetSelection();
    editor().SetSelection({offset, offset});
    const Point from = editor().GetCaretPoint(true, false), to = editor().GetCaretPoint(true, true);
    editor().SetSelection(selected);
    return {from.x + 1, (from.y + to.y) / 2};
  }
  void clickTwice(int32_t offset) {
    const Point at = placeOf(offset);
    // Mouse messages carry x in the low 16 bits and y above them, so both must be positive and
    // small.
    const intptr_t place = intptr_t(at.x) | intptr_t(at.y) << 16;
    // Windows reports the second press of a double click as its own message in place of another
    // button-down. Releases carry no pressed button.
    for (const uint32_t message : {WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK, WM_LBUTTONUP})
      window.SendMessage(message, message == WM_LBUTTONUP ? 0 : MK_LBUTTON, place);
  }
  // Answers whether the window took them.
  bool drop(std::vector<RDFieldDefinition*> fields, int32_t offset) {
    const Point over = window.ClientToScreen(placeOf(offset));
    Point point = over;
    // The window answers by moving the point, so acceptance and a changed point must go together.
    // The drop below carries no position; the fields go where this query pointed.
    const bool accepted = window.SendMessage(QM_QUERY_DROP, 0, intptr_t(&point));
    CHECK(accepted == (point != over));
    // Passes the address of a local list, which is sound because SendMessage returns only after
    // the window has handled it.
    return window.SendMessage(QM_DROP, 0, intptr_t(&fields));
  }

  // The order of these members matters: the text comes from the report and the window is built on
  // its definition, so both need the report first. Destruction runs backwards, so the window goes
  // before the stage that is its parent.
  Stage stage{"text \"&Text:\"\n  edit 100 multiline 220x90\n  right  button 99 \"&Other\""};
  TextReport report;
  RDTextObject& text;
  RDTextEditWnd window{report.definition()};
  int told = 0;
};

void copyText(std::string text) {
  const auto source = std::make_shared<COleDataSource>();
  source->CacheGlobalData(CF_UNICODETEXT, std::move(text));
  source->SetClipboard(source);
}

}  // namespace

TEST_CASE("A letter is written, formatted and given a field") {
  Letter letter;
  letter.type("Zażółć gęślą jaźń{Enter}Second paragraph");
  CHECK(letter.written() == "Zażółć gęślą jaźń\rSecond paragraph");
  writeLook(letter.stage, "letter-caret");

  letter.clickTwice(9);
  // Offsets count characters and not bytes: six letters and a blank precede the second word, which
  // fills 7 to 12.
  CHECK(letter.editor().GetSelection() == TextRange{7, 12});
  letter.editor().ApplyFontDescription({.mask = CFM_BOLD, .weight = kBoldFontWeight});
  letter.window.Invalidate();
  writeLook(letter.stage, "letter-selection");

  // Takes the focus away, so that the check after the drop shows that the window fetches it back.
  letter.stage.GetDlgItem(kOther)->SetFocus();
  // The first paragraph has 17 characters and its break one, so 25 is the start of "paragraph".
  CHECK(letter.drop({&letter.report.field("Customers.Name")}, 25));
  CHECK(CWnd::GetFocus() == &letter.window);
  CHECK(letter.written() == "Zażółć gęślą jaźń\rSecond []paragraph");
  letter.clickTwice(9);
  letter.type("{Ctrl+X}{Ctrl+End}{Ctrl+V}");
  CHECK(letter.written() == "Zażółć  jaźń\rSecond []paragraphgęślą");
  writeLook(letter.stage, "letter-pasted");

  // Once it is detached, the text object itself has to hold the edits. Its last character comes
  // from the pasted word, which shows that bold type survives cutting and pasting.
  must(letter.window.SetTextObject(nullptr));
  CHECK(letter.text.GetFontAt(letter.editor().GetTextSize() - 1)->GetKey().weight == kBoldFontWeight);
  CHECK(letter.text.GetFontAt(0)->GetKey().weight == kNormalFontWeight);
  CHECK(letter.text.GetFieldElement(0)->GetOwner() == &letter.text);
}

TEST_CASE("A field or a pasted text leaves the letter in view, however small its text object is") {
  Letter letter("Dear ");
  letter.text.SetRect({0, 0, 20, 20});
  // The beginning would move if the window scrolled, so the same point after each insertion proves
  // that it did not.
  const Point begin = letter.placeOf(0);
  letter.type("{Ctrl+End}");
  must(letter.window.InsertEmbeddedField(letter.report.field("Customers.Name")));
  CHECK(letter.placeOf(0) == begin);
  copyText("and friends");
  letter.type("{Ctrl+V}");
  CHECK(letter.placeOf(0) == begin);
}

TEST_CASE("Keys reach the clipboard, the text or nobody") {
  const struct {
    const char* keys;
    const char* text;  // of "one two", whose first word is selected
    // The defaults suit keys that change the text but not the clipboard, which then still holds
    // what copyText put there.
    const char* clipboard = "clip";
    bool tells = true;
  } cases[] = {
      {"{Ctrl+C}", "one two", "one", false},
      {"{Ctrl+Insert}", "one two", "one", false},
      {"{Shift+Ctrl+C}", "one two", "clip", false},
      {"{Right}{Ctrl+C}", "one two", "clip", false},  // Nothing is selected.
      {"{Ctrl+A}{Ctrl+C}", "one two", "one two", false},
      {"{Ctrl+X}", " two", "one"},
      {"{Shift+Delete}", " two", "one"},
      {"{Ctrl+V}", "clip two"},
      {"{Shift+Insert}", "clip two"},
      {"{Delete}", " two"},
      {"{Backspace}", " two"},
      {"{Escape}", "one two", "clip", false},
      {"{Tab}", "\t two"},
      {"ż", "ż two"},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.keys));
    // Each case gets a fresh clipboard and a fresh letter, so none depends on the one before.
    copyText("clip");
    Letter letter("one two");
    letter.editor().SetSelection({0, 3});
    letter.type(c.keys);
    CHECK(letter.written() == c.text);
    CHECK(clipboard()->data(CF_UNICODETEXT) == c.clipboard);
    // Only whether the change was told counts, not how often.
    CHECK((letter.told > 0) == c.tells);
  }
}

TEST_CASE("Pasted text keeps its lines and fields") {
  Letter letter("Dear |{Customers.Name}|\r¶Bye");
  // Selects all that follows "Dear ": the field, the paragraph break and "Bye". Pasted at the end,
  // they appear a second time.
  letter.editor().SetSelection({5, letter.editor().GetTextSize()});
  letter.type("{Ctrl+C}{Ctrl+End}{Ctrl+V}");
  CHECK(letter.written() == "Dear []\rBye[]\rBye");
  REQUIRE(letter.text.GetFieldElementCount() == 2);
  // The pasted field has to belong to this text like one that was inserted.
  CHECK(letter.text.GetFieldElement(1)->GetOwner() == &letter.text);

  copyText("two\r\nlines");
  letter.type("{Ctrl+V}");
  // The carriage return and line feed of the clipboard become a single paragraph break.
  CHECK(letter.written() == "Dear []\rBye[]\rByetwo\rlines");
}

TEST_CASE("The caret blinks where the focus is") {
  Letter letter("one");
  // Paints what is pending, then looks at one pixel at the top of the caret, where no part of a
  // letter can be mistaken for it.
  const auto hasCaret = [&] {
    letter.window.UpdateWindow();
    const Point top = letter.editor().GetCaretPoint(true, false);  // above the letter
    return CClientDC(letter.window).GetPixel({top.x, top.y + 1}) == Color{};
  };
  // Sends the tick directly, so the test neither waits nor depends on the timer's interval.
  const auto blink = [&] {
    letter.window.SendMessage(WM_TIMER, 1);
  };
  letter.type("{Home}");
  CHECK(hasCaret());
  blink();
  CHECK_FALSE(hasCaret());
  blink();
  CHECK(hasCaret());
  // Hides the caret first, to show that a key makes it visible at once instead of at the next
  // tick.
  blink();
  letter.type("{Home}");
  CHECK(hasCaret());
  letter.stage.GetDlgItem(kOther)->SetFocus();
  REQUIRE(pumpUntil([&] { return !letter.editor().IsHighlightActive(); }));
  CHECK_FALSE(hasCaret());
  blink();
  CHECK_FALSE(hasCaret());

  // While fields are dragged over it, it shows where they would go. The drag ends by keys in its own window.
  CWnd& other = *letter.stage.GetDlgItem(kOther);
  other.SetCapture();
  Point over = letter.window.ClientToScreen(letter.placeOf(0));
  // The other control has the capture, as during a drag. The caret shows the target although the
  // focus stays where it was, and it goes with the first tick after the capture has ended.
  CHECK(letter.window.SendMessage(QM_QUERY_DROP, 0, intptr_t(&over)));
  CHECK(hasCaret());
  CHECK(CWnd::GetFocus() == &other);
  CWnd::ReleaseCapture();
  blink();
  CHECK_FALSE(hasCaret());
}

TEST_CASE("Without a text, or fields, nothing is taken") {
  Letter letter("one");
  // An empty list and a missing one are both refused.
  CHECK_FALSE(letter.drop({}, 0));
  CHECK_FALSE(letter.window.SendMessage(QM_DROP, 0, 0));
  must(letter.window.SetTextObject(nullptr));
  Point point;
  // Without a text there is no target, so the point must also stay as it was.
  CHECK_FALSE(letter.window.SendMessage(QM_QUERY_DROP, 0, intptr_t(&point)));
  CHECK(point == Point{});
  CHECK(letter.window.CopyToClipboard() == error::memoryFull);
  CHECK(letter.window.PasteFromClipboard() == error::memoryFull);
  CHECK(letter.window.InsertEmbeddedField(letter.report.field("Orders.Id")) == error::memoryFull);
  // Has no result to check; it must simply leave the detached text alone.
  letter.window.DeleteSelection();
  CHECK(letter.text.GetText() == "one");
}
