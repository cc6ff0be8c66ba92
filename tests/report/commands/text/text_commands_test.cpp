/*
 * Edits text objects by typing, pasting and changing their look, and checks that Undo and Redo
 * bring back text, fields, runs and size. A text has two forms here, its stored paragraphs and the
 * document in its editor; SyncParagraphsFromEngine carries the editor's state to the paragraphs,
 * and OnParagraphsChanged follows changes made directly to them. Typing changes the editor first
 * and submits its command afterwards, while pastes and formats are carried out by the command
 * itself. EditedText wraps these steps around one text.
 */
#include "platform/window/window.h"
#include "report/commands/formats/font_commands.h"
#include "report/commands/objects/clear_objects.h"
#include "report/commands/objects/insert_text.h"
#include "report/commands/objects/reset_indents.h"
#include "report/commands/text/text_groups.h"
#include "report/fields/constant_fields.h"
#include "report/text/text_tools.h"
#include "text_ids.h"

using namespace vr;
using namespace vr::textTest;

namespace {

using UndoState = RDRichTextEditor::UndoState;

// Holds one text in a report of its own, ready for editing. In the text handed in, | separates
// runs, braces hold a field and ¶ becomes a return. A field reads back as [] and takes two
// positions in the editor, so "one |{Orders.Id}|" has a size of 6. The methods are const and can
// still edit, because the text is held by reference.
struct EditedText {
  explicit EditedText(std::string_view written, Size size = {5000, 2000})
      : text(report.addText(written, {}, 0)) {
    text.SetRect({100, 0, 100 + size.cx, size.cy});
    must(text.EnsureEngineDocument());
  }
  RDRichTextEditor& editor() const { return editorOf(text); }
  ErrorCode submit(std::unique_ptr<QMCommand> command) const {
    return report.document().SubmitCommand(std::move(command));
  }
  // Types at the end.
  ErrorCode type(char32_t c) const {
    const int32_t end = editor().GetTextSize();
    editor().SetSelection({end, end});
    // Has to be taken ahead of KeyInsert, because the command is made only when the editor already
    // holds the new character.
    const TextBeforeEdit before(text);
    UndoState undo;
    must(editor().KeyInsert(c, {}, undo));
    return submit(std::make_unique<TextObjectCommand>(report.document(), textId::editText, text,
                                                      std::move(undo), before));
  }
  ErrorCode paste(std::vector<std::string> paragraphs) const {
    auto source = std::make_unique<RDTextObject>();
    for (std::string& one : paragraphs) source->AddParagraph(report.paragraph(one, {}, 0));
    return submit(std::make_unique<TextParagraphCommand>(report.document(), text, std::move(source)));
  }
  size_t undoCount() const {
    QMStringArray names;
    return size_t(report.document().GetUndoNames(names));
  }

  // Must stay ahead of text: members are initialised in the order of their declaration, and text
  // refers to an object that this report creates.
  TextReport report;
  RDTextObject& text;
};

}  // namespace

// A single line that may not grow gets wider; one that may grow keeps its width and wraps, so it
// gets higher. A text with several lines, before or after the typing, gets higher even if it may
// not grow. Three narrow letters fit into 600 and change nothing.
TEST_CASE("Typing gives the text the room that it needs") {
  const int32_t line = TextReport().lineHeight();
  const struct {
    std::string_view text, typed;
    bool canGrow;
    Size before;
    bool wider, higher;
  } cases[] = {
      {"", "iii", false, {600, 300}, false, false},
      {"W", "WWWWW", false, {600, 300}, true, false},
      {"W", "WWWWW", true, {600, line}, false, true},
      {"W\rW", "WWWWW", false, {600, 300}, false, true},  // It had several lines before.
      {"Dear Luis,", "\r\rThank you!", false, {2000, line}, false, true},
  };
  for (const auto& c : cases) {
    CAPTURE(c.text);
    EditedText edited(c.text, c.before);
    edited.text.SetCanGrow(c.canGrow);
    for (const char letter : c.typed) must(edited.type(char32_t(letter)));
    const Size after = edited.text.GetSize();
    CHECK((after.cx > c.before.cx) == c.wider);
    CHECK((after.cy > c.before.cy) == c.higher);
    CHECK(edited.report.sent(ChangeTextEdited));
    // Each letter is a command of its own, so five typed letters take five steps back.
    for (size_t i = 0; i < c.typed.size(); ++i) must(edited.report.document().Undo());
    CHECK((edited.text.GetText() == c.text && edited.text.GetSize() == c.before));
    for (size_t i = 0; i < c.typed.size(); ++i) must(edited.report.document().Redo());
    CHECK((edited.text.GetText() == std::string(c.text).append(c.typed) && edited.text.GetSize() == after));
  }
}

TEST_CASE("A text never becomes wider than the page") {
  EditedText edited("a", {300, 300});
  const int32_t width = edited.report.details().GetWidth();
  // About a thousand characters go in, far more than one line holds. The right edge must stop
  // exactly at the width of the section, which leaves the text 100 narrower, as it begins at 100.
  for (int i = 0; i < 30; ++i) must(edited.paste({"Some more words for the same line "}));
  CHECK(edited.text.GetContentRect().right == width);
}

TEST_CASE("A new, empty text object is typed into where it stands") {
  const TextReport report;
  const Rect rect{1440, 720, 3440, 1020};
  must(report.document().SubmitCommand(
      std::make_unique<InsertTextObjectCommand>(report.document(), report.details(), rect)));
  // Fetched anew at each use: Undo takes the object out of the section, and a reference from
  // before need not fit what Redo puts back.
  const auto text = [&]() -> RDTextObject& {
    return dynamic_cast<RDTextObject&>(*report.details().GetObjects()[0]);
  };
  must(text().EnsureEngineDocument());
  RDRichTextEditor& editor = editorOf(text());
  CHECK(editor.GetAreaBounds() == editor.GetDisplayDC().TwipsRectToDevice(rect));
  const TextBeforeEdit before(text());
  UndoState undo;
  must(editor.KeyInsert('a', {}, undo));
  must(report.document().SubmitCommand(std::make_unique<TextObjectCommand>(
      report.document(), textId::editText, text(), std::move(undo), before)));
  // There are two steps, the insertion and the letter. Redo has to put the letter into the text
  // that it has just brought back.
  for (int i = 0; i < 2; ++i) must(report.document().Undo());
  CHECK(report.details().GetObjects().IsEmpty());
  for (int i = 0; i < 2; ++i) must(report.document().Redo());
  CHECK(text().GetText() == "a");
}

TEST_CASE("An edit whose command is not done is taken back") {
  const EditedText edited("one |{Orders.Id}|");
  const TextBeforeEdit before(edited.text);
  UndoState undo;
  edited.editor().SelectAll();
  must(edited.editor().KeyInsert('x', {}, undo));
  CHECK(edited.editor().GetTextSize() == 1);
  {
    // The command takes over the undo state but is not submitted. When it is destroyed at the end
    // of the block, it has to put back the six positions that the x replaced.
    const TextObjectCommand dropped(edited.report.document(), textId::editText, edited.text, std::move(undo),
                                    before);
  }
  CHECK(edited.editor().GetTextSize() == 6);
  must(edited.text.SyncParagraphsFromEngine());
  CHECK(edited.text.GetText() == "one []");
}

TEST_CASE("Pasted text loses its line feeds, and only short texts can be taken out again") {
  const struct {
    std::vector<std::string> pasted;
    std::string text;
    size_t undone;
  } cases[] = {
      {{"one\r\ntwo\nsix"}, "one\rtwo\rsix", 2},
      {{"one\r", "two |{Orders.Id}| six"}, "one\rtwo [] six", 2},
      {std::vector<std::string>(500, "a\r"), "", 2},
      {std::vector<std::string>(501, "a\r"), "", 0},
  };
  // A return with a line feed, and a line feed alone, each become one return. 500 pieces of two
  // characters can still be undone, which makes two entries with the typed y. At 501 the history
  // is emptied, so the y cannot be undone either.
  for (const auto& c : cases) {
    EditedText edited("x");
    must(edited.type('y'));
    edited.editor().SelectAll();
    must(edited.paste(c.pasted));
    CHECK(edited.undoCount() == c.undone);
    const std::string pasted = edited.text.GetText();
    // The long cases give no text to compare; only their returns are counted, one for each piece.
    CHECK((c.text.empty() ? std::ranges::count(pasted, '\r') == std::ssize(c.pasted) : pasted == c.text));
    if (!c.undone) continue;
    must(edited.report.document().Undo());
    CHECK(edited.text.GetText() == "xy");
    must(edited.report.document().Redo());
    CHECK(edited.text.GetText() == pasted);
  }
}

TEST_CASE("Pasted text keeps its look, whatever it replaces") {
  // "one" is bold and the return is at position 3. The paste goes behind the bold letters, over
  // the last of them, over the return, or over the return and "tw", and must not become bold in
  // any of these cases.
  for (const TextRange replaced : {TextRange{3, 3}, {2, 3}, {3, 4}, {3, 6}}) {
    CAPTURE(replaced.end);
    EditedText edited("one\rtwo");
    RDRichTextEditor& editor = edited.editor();
    editor.SetSelection({0, 3});
    editor.ApplyFontDescription({.mask = CFM_BOLD, .weight = kBoldFontWeight});
    editor.SetSelection(replaced);
    must(edited.paste({"six"}));
    editor.SetSelection({replaced.begin, replaced.begin + 3});
    CHECK(editor.GetFontAndStyle().weight == kNormalFontWeight);
  }
}

// Pasting a field lets the text grow, except when it is turned by 90 degrees, and Undo takes that
// back.
TEST_CASE("A text that got fields by a paste may grow") {
  for (const bool turned : {false, true}) {
    EditedText edited("x");
    RDReportObjectFormat format = *edited.text.GetObjectFormat();
    format.edit().rotation = turned ? 90 : 0;
    must(edited.text.SetObjectFormat(format));
    must(edited.paste({"|{Orders.Id}|"}));
    CHECK(edited.text.MayGrow() == !turned);
    must(edited.report.document().Undo());
    CHECK_FALSE(edited.text.MayGrow());
  }
}

// Positions 2 to 8 of "one [] two" cover the e, a blank, the two positions of the field, a blank
// and the t. An empty selection at 3 has nothing to change, so a blank is inserted there and only
// that gets the look.
TEST_CASE("A look is given to what is selected, with its fields, or to a new blank") {
  const struct {
    TextRange selected;
    std::string_view text, bold;
  } cases[] = {
      {{0, 3}, "one [] two", "one"},
      {{2, 8}, "one [] two", "e [] t"},
      {{3, 3}, "one  [] two", " "},
  };
  for (const auto& c : cases) {
    CAPTURE(c.selected.begin);
    EditedText edited("one |{Orders.Id}| two");
    edited.editor().SetSelection(c.selected);
    const TextLook look{.font = {.mask = CFM_BOLD, .weight = kBoldFontWeight}, .colour = Color(0xFF)};
    // Collects what is bold, with [] for a field, and checks on the way that bold and the colour
    // are found on the same elements.
    const auto changed = [&] {
      std::string bold;
      for (auto& element : edited.text.GetParagraphs()[0]->GetElements()) {
        const RDFontColour& own = element->GetFontColour();
        const bool isBold = own.GetFont()->GetKey().weight == kBoldFontWeight;
        CHECK(isBold == (own.GetColour() == look.colour));
        if (isBold) bold += element->IsFieldElement() ? "[]" : element->GetText();
      }
      return bold;
    };
    must(edited.submit(std::make_unique<TextChangeGroupCommand>(edited.report.document(), edited.text, look,
                                                                textId::changeFont)));
    CHECK((edited.text.GetText() == c.text && changed() == c.bold));
    must(edited.report.document().Undo());
    CHECK((edited.text.GetText() == "one [] two" && changed() == ""));
    must(edited.report.document().Redo());
    CHECK((edited.text.GetText() == c.text && changed() == c.bold));
    // What is kept for Undo and Redo must not leave a second use of the field behind.
    CHECK(edited.report.field("Orders.Id").GetUseCount() == 1);
  }
}

TEST_CASE("A paste that fails in its middle leaves nothing behind") {
  const EditedText edited("word |{Orders.Id}|");
  edited.editor().SelectAll();
  auto source = std::make_unique<RDTextObject>();
  // Only the field behind the runs "one" and "two" lacks a font, so there is good text ahead of
  // the point of failure.
  source->AddParagraph(edited.report.paragraph("one|two", {}, 0))
      .AddElement(makeRef<RDFieldElement>(edited.report.field("Orders.Date"), nullptr));  // has no font
  CHECK(edited.submit(std::make_unique<TextParagraphCommand>(
            edited.report.document(), edited.text, std::move(source))) == error::systemResourcesLow);
  CHECK((edited.text.GetText() == "word []" && edited.editor().GetTextSize() == 7));
  // A pasted field would let the text grow, so that must not remain after the failure either.
  CHECK_FALSE(edited.text.MayGrow());
  CHECK(edited.undoCount() == 0);
}

TEST_CASE("Runs that a font made equal get their own fonts back, though an edit has joined them") {
  EditedText edited("Tot|al ¶|ones");
  edited.text.GetParagraphs()[0]->GetElement(0).SetFont(edited.report.font(400));
  must(edited.text.OnParagraphsChanged());
  const auto looks = [&] {
    std::string all;
    for (auto& paragraph : edited.text.GetParagraphs())
      for (auto& element : paragraph->GetElements())
        all += std::to_string(element->GetFontColour().GetFont()->GetSize()) + element->GetText() + "/";
    return all;
  };
  // At 600 "Tot" and "al " look alike, and after the typed x they are one run. The old runs can
  // then no longer be matched one to one, yet the last Undo must give 400 back to the first three
  // letters and 200 to the rest.
  must(edited.submit(std::make_unique<ChangeTextFontCommand>(edited.report.document(), edited.text,
                                                             FontCharFormat{.mask = CFM_SIZE, .size = 600})));
  must(edited.type('x'));
  must(edited.report.document().Undo());
  CHECK(looks() == "600Total \r/600ones/");
  must(edited.report.document().Undo());
  CHECK(looks() == "400Tot/200al \r/200ones/");
}

TEST_CASE("A text stays as it is stored when an edit is undone, whatever has changed its looks") {
  const std::pair<const char*, std::function<void(const EditedText&)>> changes[] = {
      {"font",
       [](auto& edited) {
         edited.text.ApplyCharFormat({.mask = CFM_SIZE, .size = 600});
       }},
      {"colour",
       [](auto& edited) {
         edited.text.SetTextColour(Color{0xFF});
       }},
      {"field between",
       [](auto& edited) {
         edited.text.DeleteFieldElement(0);
       }},
      {"break",
       [](auto& edited) {
         edited.editor().SetSelection({3, 4});
         edited.editor().ApplyFontDescription({.mask = CFM_SIZE, .size = 600});
         must(edited.text.SyncParagraphsFromEngine());
       }},
  };
  for (const auto& [name, change] : changes) {
    CAPTURE(std::string(name));
    const EditedText edited("o|ne¶t|{Orders.Id}|wo|");
    edited.text.GetParagraphs()[0]->GetElement(0).SetFont(edited.report.font(400));
    edited.text.GetParagraphs()[0]->GetElement(1).SetColour(Color{0xFF00});
    must(edited.text.OnParagraphsChanged());
    must(edited.text.SyncParagraphsFromEngine());
    // The change is made without a command, so it is not in the history. Undo takes back just the
    // x, and the saved report must equal the one saved after the change.
    change(edited);
    const std::string stored = edited.report.save();
    must(edited.type('x'));
    must(edited.report.document().Undo());
    CHECK(edited.report.save() == stored);
  }
}

TEST_CASE("Formats that change while a window shows the text keep what was typed, and its selection") {
  EditedText edited("on");
  CWnd window;
  must(edited.text.BeginInPlaceEdit(window));
  must(edited.type('e'));
  edited.editor().SetSelection({1, 2});
  RDReportDocument& report = edited.report.document();
  const auto bold = [&] {
    return edited.editor().GetFontAndStyle().weight == kBoldFontWeight;
  };
  const FontCharFormat font{.mask = CFM_BOLD, .weight = kBoldFontWeight};
  must(edited.submit(std::make_unique<ChangeTextFontCommand>(report, edited.text, font)));
  must(edited.submit(std::make_unique<ChangeTextFormatCommand>(report, edited.text, vrRightAlign)));
  CHECK((bold() && edited.editor().GetAlignment() == vrRightAlign));
  CHECK(edited.editor().GetSelection() == TextRange{1, 2});
  // Set without a command, so the history gets four entries in all: typing, font, alignment and
  // the reset of the indents. The calls of Undo below take them back in reverse, and the first
  // returns the indent.
  edited.text.SetParagraphIndent(Indent::Left, 600);
  must(edited.submit(std::make_unique<ResetIndentsCommand>(report, edited.text)));
  CHECK(edited.editor().GetIndent(Indent::Left) == 0);
  must(report.Undo());
  CHECK(edited.editor().GetIndent(Indent::Left) > 0);
  must(report.Undo());
  must(report.Undo());
  CHECK((!bold() && edited.editor().GetAlignment() == vrLeftAlign));
  must(report.Undo());
  edited.text.EndInPlaceEdit();
  CHECK(edited.text.GetText() == "on");
}

TEST_CASE("The edits of a text can still be undone when it was deleted and has come back") {
  const EditedText edited("one |{Orders.Id}| two |{Orders.Amount}|");
  must(edited.text.SyncParagraphsFromEngine());
  RDReportDocument& report = edited.report.document();
  std::vector<std::string> stored;
  // Saves the report ahead of each step, so stored[i] is what undoing step i must give back.
  const auto step = [&](auto edit) {
    stored.push_back(edited.report.save());
    must(edit());
  };
  step([&] { return edited.type('x'); });
  step([&] {
    edited.editor().SetSelection({2, 7});
    const TextLook bold{.font = {.mask = CFM_BOLD, .weight = kBoldFontWeight}};
    return edited.submit(
        std::make_unique<TextChangeGroupCommand>(report, edited.text, bold, textId::changeFont));
  });
  step([&] {  // over a field
    edited.editor().SetSelection({3, 7});
    return edited.type('y');
  });
  step([&] { return edited.paste({"new |{Orders.Date}| field"}); });
  step([&] { return edited.submit(std::make_unique<ClearObjectCommand>(report, edited.text)); });
  const std::string cleared = edited.report.save();
  // The first round ends with the deletion done again, so the second one undoes commands that have
  // already been redone, on a text that comes back once more.
  for (int round = 0; round < 2; ++round) {
    for (size_t i = stored.size(); i--;) {
      must(report.Undo());
      CHECK(edited.report.save() == stored[i]);
    }
    for (size_t i = 0; i < stored.size(); ++i) must(report.Redo());
    CHECK(edited.report.save() == cleared);
  }
}

TEST_CASE("A total that comes back into a text is still that of its group") {
  EditedText edited("Sum: ");
  edited.report.addGroup(edited.report.field("Customers.Country"));
  for (uint16_t level : {0, 1})
    edited.text.GetParagraphs()[0]->AddElement(makeRef<RDFieldElement>(
        edited.report.summary(edited.report.field("Orders.Amount"), level), edited.report.font()));
  must(edited.text.OnParagraphsChanged());
  const std::string stored = edited.report.save();
  edited.editor().SetSelection({0, edited.editor().GetTextSize()});
  const TextBeforeEdit before(edited.text);
  UndoState undo;
  // Goes straight to the editor, since EditedText::type would first move the selection to the end
  // and replace nothing.
  must(edited.editor().KeyInsert('x', {}, undo));
  must(edited.submit(std::make_unique<TextObjectCommand>(edited.report.document(), textId::editText,
                                                         edited.text, std::move(undo), before)));
  CHECK(edited.text.GetFieldElements().empty());
  // With the last use gone, the totals themselves have left the report. Undo has to bring them
  // back with their group levels 0 and 1, not just show two fields.
  CHECK(edited.report.fields().CountSummariesWithoutCrossTab() == 0);
  must(edited.report.document().Undo());
  REQUIRE(edited.text.GetFieldElements().size() == 2);
  for (int32_t i = 0; i < 2; ++i)
    CHECK(groupLevelOf(*edited.text.GetFieldElement(i)->GetFieldDefinition()) == i);
  CHECK(edited.report.save() == stored);
}
