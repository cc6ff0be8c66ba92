// Edits in the texts themselves. Making such a command also makes the edit, as a window does before it
// submits one.
#include "olap/grid/section_heading.h"
#include "platform/window/window.h"
#include "report/commands/text/text_groups.h"
#include "report/text/text_object.h"
#include "support/edits/edits.h"
#include "text_ids.h"

namespace vr {
namespace {

using TextCommand = std::unique_ptr<QMCommand>;
using UndoState = RDRichTextEditor::UndoState;

constexpr const char* kColumns[] = {"Orders.Id", "Orders.Amount", "Customers.Name"};

// A column, or now and then a total, whichever group the text stands in. The texts of an OLAP grid's heading
// show no fields on pages, and forget of which group a total was.
RDFieldDefinition& anyShown(EditedReport& report, Choices& choices, const RDTextObject& text) {
  if (!choices.oneIn(3) || dynamic_cast<const RDSectHeadText*>(&text))
    return report.field(choices.from(kColumns));
  // Both bounds can be drawn, so there is one level more than there are groups: with two groups it
  // is 0, 1 or 2.
  const auto level = uint16_t(choices.between(0, report.definition().GetNumberOfGroups()));
  return report.summary(report.field("Orders.Amount"), level);
}

// Now and then a window begins to edit the text, or ends that. Where a text still counts as simple, that
// alone would change how it is stored.
void openOrClose(RDTextObject& text) {
  // One window serves all texts and lives as long as the program, so a text left in edit by one
  // call still has its window when a later call ends the edit.
  static CWnd window;
  if (text.IsInEditHighlight())
    text.EndInPlaceEdit();
  else if (!text.simpleText)
    must(text.BeginInPlaceEdit(window));
}

// With something selected in its editor.
template <auto make>
TextCommand inText(EditedReport& report, Choices& choices) {
  // Picks one of the report's texts, selects something in it and lets make do the edit. A null
  // result means that no command came about, because there is no text, its engine document could
  // not be had, or make gave none.
  std::vector<RDTextObject*> texts;
  for (RDReportObject* object : report.objectsAndCells())
    if (auto* text = dynamic_cast<RDTextObject*>(object)) texts.push_back(text);
  if (texts.empty()) return nullptr;
  RDTextObject& text = *choices.from(texts);
  if (text.EnsureEngineDocument()) return nullptr;
  // Done before the text size is asked for, so that the range is drawn for the text as it then
  // stands.
  if (choices.oneIn(4)) openOrClose(text);
  RDRichTextEditor& editor = editorOf(text);
  // The two ends are drawn independently and may be the wrong way round: 7 and 3 become 3 to 7.
  // Half of the time the range then shrinks to a caret at its beginning, here 3.
  TextRange range{choices.between(0, editor.GetTextSize()), choices.between(0, editor.GetTextSize())};
  if (range.begin > range.end) std::swap(range.begin, range.end);
  if (choices.oneIn(2)) range.end = range.begin;
  editor.SetSelection(range);
  return make(report, choices, text);
}

// An edit that left no undo state yields no command. Otherwise the state moves into the command,
// so the caller's is spent.
template <class Command = TextObjectCommand>
TextCommand commandFor(EditedReport& report, int32_t name, const RDTextObject& text, UndoState undo,
                       const TextBeforeEdit& before) {
  return undo ? std::make_unique<Command>(report.document(), name, text, std::move(undo), before) : nullptr;
}

// The state before the edit is taken first, as KeyInsert changes the text at once and fills undo.
// A nonzero result is an error and ends without a command.
TextCommand type(EditedReport& report, Choices& choices, RDTextObject& text) {
  static constexpr char32_t kKeys[] = {U'a', U'ż', U' ', U'\t', U'\r', U'\b', kEngineKeys.forwardDelete};
  const TextBeforeEdit before(text);
  UndoState undo;
  if (editorOf(text).KeyInsert(choices.from(kKeys), {}, undo)) return nullptr;
  return commandFor(report, textId::editText, text, std::move(undo), before);
}

// Follows the same order as type: note the old state, edit, then wrap the undo state, here in the
// command class for inserted fields.
TextCommand dropField(EditedReport& report, Choices& choices, RDTextObject& text) {
  const TextBeforeEdit before(text);
  UndoState undo;
  const auto field = makeRef<RDFieldElement>(anyShown(report, choices, text), report.font());
  if (text.InsertFieldAtSelection(*field, &undo)) return nullptr;
  return commandFor<InsertFieldInTextCommand>(report, textId::insertFieldInText, text, std::move(undo),
                                              before);
}

TextCommand changeParagraphs(EditedReport& report, Choices& choices, RDTextObject& text) {
  const TextBeforeEdit before(text);
  RDRichTextEditor& editor = editorOf(text);
  UndoState undo;
  // Must precede the setters below, which take no undo state of their own. The indents drawn run
  // from 0 to 500 in steps of 50, the tabs from 100 to 1000 in steps of 100.
  if (editor.PrepareUndoForFormat(undo)) return nullptr;
  editor.SetAlignment(choices.between(vrLeftAlign, vrJustified));
  editor.SetIndent(Indent::Left, choices.between(0, 10) * 50);
  if (choices.oneIn(2)) editor.SetTab({choices.between(1, 10) * 100, TabAlignment::Right});
  return commandFor<EditTextCommand>(report, textId::changeFormat, text, std::move(undo), before);
}

TextCommand changeLook(EditedReport& report, Choices& choices, RDTextObject& text) {
  // The mask names either the weight or the size, so only one of the two is meant to change though
  // both are filled in. Colour and spacing stay unset unless drawn. No editor is called here; the
  // command gets the text and the look.
  TextLook look{.font = {.mask = choices.oneIn(2) ? CFM_BOLD : CFM_SIZE,
                         .size = uint32_t(choices.between(4, 40) * 20),
                         .weight = kBoldFontWeight}};
  if (choices.oneIn(2)) look.colour = Color(choices.between(0, 0xFFFFFF));
  if (choices.oneIn(4)) look.characterSpacing = choices.between(0, 5) * 20;
  return std::make_unique<TextChangeGroupCommand>(report.document(), text, look, textId::changeFont);
}

TextCommand pasteText(EditedReport& report, Choices& choices, RDTextObject& text) {
  static constexpr const char* kTexts[] = {"word", "two\r\nlines", "one\ntwo\nsix\n", ""};
  const bool many = choices.oneIn(30);  // That ends the history.
  auto source = std::make_unique<RDTextObject>(text.GetSection());
  // Without many, the bound is drawn anew on each pass. The first paragraph always goes in, the
  // second needs a 2 or 3, the third a 3, so one to three come out. With many there are 501, and
  // none of them gets a field.
  for (int32_t i = 0; i < (many ? 501 : choices.between(1, 3)); ++i) {
    RDParagraph& paragraph = source->AddParagraph(std::make_unique<RDParagraph>());
    paragraph.AddElement(makeRef<RDTextElement>(choices.from(kTexts), report.font(), Color{}));
    if (!many && choices.oneIn(3))
      paragraph.AddElement(makeRef<RDFieldElement>(anyShown(report, choices, text), report.font()));
  }
  return std::make_unique<TextParagraphCommand>(report.document(), text, std::move(source));
}

constexpr EditRow kRows[] = {
    {"type in a text", inText<type>},
    {"type in the same texts", inText<type>},
    {"drop a field into a text", inText<dropField>},
    {"change paragraphs", inText<changeParagraphs>},
    {"change a look in a text", inText<changeLook>},
    {"paste into a text", inText<pasteText>},
};

}  // namespace

// The table is static, so the span stays valid for the whole run.
std::span<const EditRow> textEdits() {
  return kRows;
}

}  // namespace vr
