/*
 * Tests the rich text editor both by itself and as the engine document of a text object. With a
 * text object, EnsureEngineDocument provides an editor for its paragraphs and
 * SyncParagraphsFromEngine carries edits back, so the paragraphs show an edit only after a sync.
 * An undo state is filled before or during an edit, and undoing it a second time redoes the edit.
 * The engine itself is shared by the editors, so the tests that unload it need the editors of
 * earlier tests to be gone.
 */
#include "report/text/editor/rich_text_editor.h"

#include "framework/draw/char_format.h"
#include "framework/draw/draw_context.h"
#include "framework/options/designer_options.h"
#include "platform/draw/bitmap.h"
#include "platform/system/library.h"
#include "platform/window/window.h"
#include "report/text/text_tools.h"

using namespace vr;
using namespace vr::textTest;

namespace {

// Gives an editor that belongs to no text object, with its area set before the text goes in. A
// '\r' in the text ends a paragraph.
Ref<RDRichTextEditor> editorWith(std::string_view text) {
  Ref<RDRichTextEditor> editor;
  must(RDRichTextEditor::Create(editor));
  editor->SetAreaBounds({0, 0, 500, 200});
  must(editor->Insert(text));
  return editor;
}

std::string textOf(const RDRichTextEditor& editor) {
  std::string text;
  // ReadRun moves the offset on to the end of what it has read, which is why the loop has no step
  // of its own.
  for (int32_t offset = 0; offset < editor.GetTextSize();)
    text += editor.ReadRun(offset, editor.GetTextSize()).text;
  return text;
}

}  // namespace

TEST_CASE("Home and End move the caret, and extend a selection from where it began") {
  using Move = void (RDRichTextEditor::*)();
  constexpr auto home = &RDRichTextEditor::CaretToLineStart, end = &RDRichTextEditor::CaretToLineEnd,
                 extendHome = &RDRichTextEditor::ExtendToLineStart,
                 extendEnd = &RDRichTextEditor::ExtendToLineEnd,
                 extendTop = &RDRichTextEditor::ExtendToTextStart,
                 extendBottom = &RDRichTextEditor::ExtendToTextEnd;
  // The lines of "one\rtwo\rsix" begin at 0, 4 and 8, and the text ends at 11. The end of the
  // second line is 7, in front of its '\r'. The place where an extension began stays fixed: from
  // 5, going to the line start selects {4, 5}, and then going to the line end selects {5, 7}, not
  // {4, 7}.
  const struct {
    std::string_view text;
    int32_t caret;
    std::vector<Move> moves;
    TextRange selected;
  } cases[] = {
      {"one\rtwo\rsix", 5, {home}, {4, 4}},
      {"one\rtwo\rsix", 5, {end}, {7, 7}},
      {"one\rtwo\rsix", 11, {home}, {8, 8}},
      {"one\r", 4, {home}, {4, 4}},  // the empty last line
      {"one\rtwo\rsix", 5, {&RDRichTextEditor::CaretToTextStart}, {0, 0}},
      {"one\rtwo\rsix", 5, {&RDRichTextEditor::CaretToTextEnd}, {11, 11}},
      {"one\rtwo\rsix", 5, {extendHome}, {4, 5}},
      {"one\rtwo\rsix", 5, {extendHome, extendEnd}, {5, 7}},
      {"one\rtwo\rsix", 5, {extendEnd, extendHome}, {4, 5}},
      {"one\rtwo\rsix", 5, {extendTop}, {0, 5}},
      {"one\rtwo\rsix", 5, {extendTop, extendBottom}, {5, 11}},
  };
  for (const auto& c : cases) {
    const auto editor = editorWith(c.text);
    editor->SetSelection({c.caret, c.caret});
    for (Move move : c.moves) (*editor.*move)();
    const TextRange selected = editor->GetSelection();
    CAPTURE(c.text);
    CAPTURE(selected.begin);
    CAPTURE(selected.end);
    CHECK(selected == c.selected);
  }
}

// Sizes are cut down to a multiple of 10, so 205 comes back as 200 and 215 as 210. Only a weight
// of 700 comes back as bold; 600 and 800 both come back as 400.
TEST_CASE("Fonts come back in half points, and bold or not") {
  const struct {
    FontKey given;
    int32_t size;
    uint16_t weight;
  } cases[] = {
      {{.face = "Arial", .size = 205, .weight = 400}, 200, 400},
      {{.face = "Arial", .size = 215, .weight = 600}, 210, 400},
      {{.face = "Arial", .size = 210, .weight = 700}, 210, 700},
      {{.face = "Arial", .size = 210, .weight = 800}, 210, 400},
  };
  const auto editor = editorWith("text");
  // One editor takes the cases in turn, so the last one also shows that a weight of 800 removes
  // the bold that the case before it set.
  for (const auto& c : cases) {
    editor->ApplyFontDescriptionToAll(c.given.toCharFormat());
    FontKey expected = c.given;
    expected.size = c.size;
    expected.weight = c.weight;
    CHECK(editor->GetFontAndStyle() == expected);
  }
  // The mask says which properties a description changes. The size goes over all four letters
  // without touching the italic of the first two, so both halves have the new size but only the
  // first is italic.
  editor->SetSelection({0, 2});
  editor->ApplyFontDescription({.mask = CFM_ITALIC, .effects = CFE_ITALIC});
  editor->SetSelection({0, 4});
  editor->ApplyFontDescription({.mask = CFM_SIZE, .size = 300});
  for (const bool italic : {true, false}) {
    editor->SetSelection({italic ? 0 : 2, italic ? 2 : 4});
    CHECK(editor->GetFontAndStyle().italic == italic);
    CHECK(editor->GetFontAndStyle().size == 300);
  }
}

TEST_CASE("Alignments and tabs that there are not change nothing, or remove the tab") {
  const auto editor = editorWith("one\rtwo");
  editor->SelectAll();
  // The order counts: 5 and -1 are answered with 2 only because 2 was set before them. 0 does not
  // keep the 4 before it but becomes 1.
  for (const auto& [given, answered] : {std::pair(2, 2), {5, 2}, {-1, 2}, {4, 4}, {0, 1}}) {
    editor->SetAlignment(given);
    CHECK(editor->GetAlignment() == answered);
  }
  const std::vector<RDTabStop> stops{{40, TabAlignment::Right}, {90, TabAlignment::Decimal}};
  // This stop at 70 must be gone after the replacement, which leaves just the two in the list.
  editor->SetTab({70, TabAlignment::Left});
  editor->ReplaceTabs(stops);
  ParagraphFormat format;
  // Paragraphs are counted from 1 here, and both were selected, so both have the stops.
  for (int32_t paragraph : {1, 2}) {
    must(editor->GetParagraphFormat(paragraph, format));
    CHECK(format.tabStops == stops);
  }
  // The position is that of the first stop, and an alignment of 4 removes it, so only the stop at
  // 90 is left.
  editor->SetTab({40, TabAlignment(4)});
  must(editor->GetParagraphFormat(2, format));
  CHECK(format.tabStops == std::vector{stops[1]});
}

TEST_CASE("A long run is read in pieces that cut no letter") {
  constexpr std::string_view kLetter = "e\u0323\u0302";  // one to a reader, five bytes
  std::string text;
  // 20000 letters of five bytes are 100000 bytes, so pieces shorter than 32767 bytes have to be at
  // least four. A piece that ended inside a letter would have a size that is not a multiple of 5.
  for (int i = 0; i < 20000; ++i) text += kLetter;
  const auto editor = editorWith(text);
  size_t read = 0;
  for (int32_t offset = 0; offset < editor->GetTextSize();) {
    const std::string piece = editor->ReadRun(offset, editor->GetTextSize()).text;
    CHECK((piece.size() < 32767 && piece.size() % kLetter.size() == 0));
    read += piece.size();
    // An empty piece would mean that the offset may no longer move, so the test stops here instead
    // of looping on.
    REQUIRE(!piece.empty());
  }
  CHECK(read == text.size());
}

// Everything is selected, so an import that removed the selection before it opened the file would
// leave nothing of the text.
TEST_CASE("A file that cannot be read leaves the text as it was") {
  const auto editor = editorWith("text");
  editor->SelectAll();
  CHECK(editor->ImportFile(moduleFolder() + "/none.rtf", {}) == error::fileNotFound);
  CHECK(textOf(*editor) == "text");
}

TEST_CASE("The text shares its fields, and gives them back") {
  TextReport report;
  const auto field = makeRef<RDFieldElement>(report.field("Orders.Id"), report.font());
  {
    // The inner block ends the editor and the copy before the last check, where the test's own
    // reference has to be the only one left.
    const auto editor = editorWith("ab");
    editor->SetSelection({1, 1});
    must(editor->InsertFieldWithUndo(*field, {30, 12}, 3, nullptr, true));
    // The field takes two characters: "ab" with the field between its letters has a size of 4, and
    // the field lies from 1 to 3.
    CHECK((editor->GetTextSize() == 4 && field->IsShared()));
    CHECK(editor->GetEmbedAt(1).offset == 1);
    // Only 2 lies inside the field, and it moves on to the field's end at 3. Both borders of the
    // field stay where they are.
    for (const auto& [offset, snapped] : {std::pair(0, 0), {1, 1}, {2, 3}, {3, 3}}) {
      int32_t moved = offset;
      editor->SnapOutOfEmbed(moved);
      CHECK(moved == snapped);
    }
    editor->SelectAll();
    CHECK(editor->GetSelectedFieldName() == field->GetFieldDefinition()->GetFormulaName());
    // The copy holds the field by a reference of its own, so the field is still shared after the
    // editor has deleted it.
    const Ref<RDRichTextDocument> copy = editor->CopySelection();
    editor->DeleteField(*field);
    CHECK(textOf(*editor) == "ab");
    CHECK((copy->GetEmbedCount() == 1 && field->IsShared()));
  }
  CHECK_FALSE(field->IsShared());
}

TEST_CASE("Undo brings fields back, and redo takes them out again, also in another editor") {
  TextReport report;
  RDTextObject& text = report.addText("a |{Orders.Id}| z");
  // Syncs first, then answers the text with "[]" for a field, followed by the names of the fields
  // in their order.
  const auto fields = [&] {
    must(text.SyncParagraphsFromEngine());
    std::string names;
    for (RDFieldElement* field : text.GetFieldElements())
      names += field->GetFieldDefinition()->GetName() + " ";
    return text.GetText() + ": " + names;
  };
  // Asked for anew each time, since a text whose document was set to null gets another editor here
  // and a kept reference would dangle.
  const auto editor = [&]() -> RDRichTextEditor& {
    must(text.EnsureEngineDocument());
    return static_cast<RDRichTextEditor&>(*text.GetEngineDocument());
  };
  const std::string before = fields();
  REQUIRE(before == "a [] z: Id ");

  // A field is dropped onto the word and the field, then the rest is deleted.
  std::vector<RDRichTextEditor::UndoState> states(2);
  // In "a [] z" the field is at 2 and 3, so the range takes the letter, the blank and the field,
  // and leaves " z".
  editor().SetSelection({0, 4});
  must(text.InsertFieldAtSelection(*makeRef<RDFieldElement>(report.field("Orders.Date"), report.font()),
                                   &states[0]));
  const std::string inserted = fields();
  CHECK(inserted == "[] z: Date ");
  editor().SetSelection({2, 2});
  // The state is prepared while the text still has what will be deleted. The caret stands behind
  // the field at 2, as it does for a backspace, and the deletion then takes 0 to 2.
  must(editor().PrepareUndoForDelete(EngineUndoVerb::Backspace, states[1]));
  editor().SetSelection({0, 2});
  editor().DeleteSelection();
  const std::string deleted = fields();
  CHECK(deleted == " z: ");

  for (const bool anew : {false, true}) {
    CAPTURE(anew);
    // Undoes or redoes one state. For a new editor the old one is dropped first; its text is not
    // lost, because the last call of fields() has synced it into the paragraphs.
    const auto step = [&](size_t state) {
      if (anew) {
        text.SetEngineDocument(nullptr);
        editor();
      }
      must(editor().Undo(*states[state], text, false));
      return fields();
    };
    // Steps are undone from the last to the first and redone from the first to the last. After the
    // four calls the text is as it was before them, so the second pass can expect the same.
    CHECK(step(1) == inserted);
    CHECK(step(0) == before);
    // With both steps undone, the field that an undo state may still hold for the redo does not
    // count as a use.
    CHECK(report.field("Orders.Date").GetUseCount() == 0);
    CHECK(step(0) == inserted);
    CHECK(step(1) == deleted);
  }
}

TEST_CASE("Undo of a format leaves the fields where they are, also in another editor") {
  TextReport report;
  RDTextObject& text = report.addText("one |{Orders.Id}| two");
  const auto editor = [&]() -> RDRichTextEditor& {
    must(text.EnsureEngineDocument());
    return static_cast<RDRichTextEditor&>(*text.GetEngineDocument());
  };
  RDRichTextEditor::UndoState state;
  editor().SelectAll();
  must(editor().PrepareUndoForFormat(state));
  editor().ApplyFontDescription({.mask = CFM_BOLD, .weight = kBoldFontWeight});
  // The undo and the redo alternate, so the text is first not bold and then bold, and the same
  // twice more with a new editor for each step.
  for (const bool anew : {false, true})
    for (const bool bold : {false, true}) {
      CAPTURE(anew);
      CAPTURE(bold);
      must(text.SyncParagraphsFromEngine());
      if (anew) text.SetEngineDocument(nullptr);
      must(editor().Undo(*state, text, false));
      must(text.SyncParagraphsFromEngine());
      CHECK(text.GetText() == "one [] two");
      REQUIRE(text.GetFieldElement(0));
      CHECK(text.GetFieldElement(0)->GetFieldDefinition() == &report.field("Orders.Id"));
      CHECK(text.GetFontAt(0)->GetKey().weight == (bold ? kBoldFontWeight : kNormalFontWeight));
    }
  // Neither the undo states nor the editors made on the way add a use of the field.
  CHECK(report.field("Orders.Id").GetUseCount() == 1);
}

TEST_CASE("A deleted paragraph comes back with its format") {
  const TextReport report;
  const ParagraphFormat odd{101, 52, -37, vrRightAlign, 333, vrExactSpacing, {{1001, TabAlignment::Decimal}}};
  RDTextObject& text = report.addText("one\r¶two");
  text.GetParagraphs()[1]->EditFormat() = odd;
  must(text.EnsureEngineDocument());
  RDRichTextEditor& editor = editorOf(text);
  RDRichTextEditor::UndoState undo;
  // "one\rtwo" has 7 characters, so this leaves only "o" and takes the second paragraph away with
  // its format. The key call does the deletion and fills the undo state itself.
  editor.SetSelection({1, 7});
  must(editor.KeyInsert(kEngineKeys.forwardDelete, {}, undo));
  must(text.SyncParagraphsFromEngine());
  REQUIRE(text.GetText() == "o");
  must(editor.Undo(*undo, text, false));
  must(text.SyncParagraphsFromEngine());
  CHECK((text.GetText() == "one\rtwo" && text.GetParagraphs()[1]->GetFormat() == odd));
}

TEST_CASE("Fields are drawn as large as the text around them") {
  TextReport report;
  RDTextObject& text = report.addText("{Customers.Name}", {}, 0);
  CWnd window;
  must(text.BeginInPlaceEdit(window));
  // Draws the edited text at a whole zoom and counts the pixels whose lowest byte is in the darker
  // half, below 0x80.
  const auto inkAt = [&](uint16_t zoom) {
    const auto bitmap = std::make_shared<Bitmap>(300, 100);
    CDC dc = CDC::onBitmap(bitmap);
    QMDrawContext context(dc, zoom, 1);
    text.DrawContent(context, {}, {});
    int dark = 0;
    for (int y = 0; y < bitmap->height(); ++y)
      for (int x = 0; x < bitmap->width(); ++x) dark += (bitmap->row(y)[x] & 0xFF) < 0x80;
    return dark;
  };
  const int once = inkAt(1);
  CHECK(once > 30);
  // Twice the zoom gives roughly four times the area of ink. A field that kept its size would give
  // about the same count as before and fail.
  CHECK(inkAt(2) > 2 * once);
  text.EndInPlaceEdit();
}

TEST_CASE("A clone has the text and its area, and a copy replaces what was there") {
  const auto editor = editorWith("one\rtwo");
  Ref<RDRichTextEditor> clone;
  must(editor->CloneForDevice(clone, nullptr));
  CHECK((textOf(*clone) == "one\rtwo" && clone->GetAreaBounds() == editor->GetAreaBounds()));
  // The source is a temporary that ends with this statement, so what the clone shows next is text
  // of its own.
  must(editorWith("new")->CopyTextInto(*clone, true));
  CHECK(textOf(*clone) == "new");
}

TEST_CASE("The engine stays as long as a text needs it, and starts again") {
  auto editor = editorWith("text");
  // A request to shut down has no effect while an editor lives. It works once the last reference
  // is gone, and the next editor loads the engine again.
  ShutdownEngine();
  CHECK(IsEngineLoaded());
  CHECK(textOf(*editor) == "text");
  editor = nullptr;
  ShutdownEngine();
  CHECK_FALSE(IsEngineLoaded());
  CHECK(textOf(*editorWith("again")) == "again");
}

TEST_CASE("An engine that an edit has started gives imports the font of new texts") {
  // The engine has to be unloaded here, so that it is the edit below that starts it.
  ShutdownEngine();
  REQUIRE_FALSE(IsEngineLoaded());
  const TextReport report;
  RDTextObject& text = report.addText("a");
  CWnd window;
  must(text.BeginInPlaceEdit(window));
  text.GetEngineDocument()->SelectAll();
  // This RTF names no font, so the pasted letter shows which one the engine falls back on. The
  // text is selected again afterwards, because the font is read from the selection.
  must(text.GetEngineDocument()->PasteRtf("{\\rtf1 b}"));
  text.GetEngineDocument()->SelectAll();
  const LogicalFont* font = GetNewObjectFont(*report.definition().GetFontManager(), NewObjectFontSlot::Text);
  CHECK(text.GetEngineDocument()->GetFontAndStyle() == font->GetKey());
  text.EndInPlaceEdit();
}
