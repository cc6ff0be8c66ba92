/*
 * Reads the look and the paragraph format of the editor's selection into a sample, lets three
 * pages change a copy of it, and gives the selection only the differences between the two.
 * ApplyToTextObject wraps the change in a command that can be undone, while ApplyToSelection makes
 * it at once. Both share the steps for look and paragraphs. Fields in the selection need a path of
 * their own for the look, since the edit of the surrounding text doesn't cover them.
 */
#include "designer/format/text/selected_text_sheet.h"

#include "framework/app/message.h"
#include "framework/draw/font_manager.h"
#include "report/commands/command_groups.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/text/editor_units.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {

FormatSample VTextFormatSheet::sampleOf(const RDTextObject& text) {
  FormatSample sample = MakeObjectSample(text);
  const RDRichTextEditor& editor = editorOf(text);
  sample.fontColour = RDFontColour(
      text.GetReportDefinition()->GetFontManager()->GetFont(editor.GetFontAndStyle()), editor.GetTextColor());
  sample.characterSpacing = EditorUnits::characterSpacingInTwips(editor.GetCharSpacing());
  if (auto e = editor.GetParagraphFormat(editor.GetSelectedParagraph(), sample.paragraph)) QMReportError(e);
  // Must follow GetParagraphFormat, which is handed the same paragraph and could overwrite the
  // alignment.
  sample.paragraph.alignment = editor.GetAlignment();
  return sample;
}

// The members depend on their order of declaration: sample_ is copied from before_, and tabs_
// keeps a reference to the tab stops inside sample_. The pages are given sample_ too, so all of
// them edit the same copy while before_ stays as it was. The empty formula owner means that there
// are no formulas here.
VTextFormatSheet::VTextFormatSheet(CWnd* parent, RDTextObject& text)
    : QMPropertySheet(uint16_t(textId::textFormat), parent),
      text_(text),
      before_(sampleOf(text)),
      sample_(before_),
      font_(*text.GetReportDefinition()->GetFontManager()),
      paragraph_(LineWidthOf(text)),
      tabs_(sample_.paragraph.tabStops) {
  ShowApplyButton(false);
  paragraph_.ShowAlignment();
  font_.Init(sample_, {});
  paragraph_.Init(sample_, {});
  AddPage(font_);
  AddPage(paragraph_);
  AddPage(tabs_);
}

bool VTextFormatSheet::GetResult() const {
  return !isSameLook(GetChangedLook(before_, sample_)) || AreParagraphsMeant(before_, sample_);
}

// ---- The selection

void VTextFormatSheet::applyLook() {
  // Each part is passed on only if it was changed, so a selection with several fonts or colours
  // keeps its variety in whatever the user left alone.
  const TextLook look = GetChangedLook(before_, sample_);
  RDRichTextEditor& editor = editorOf(text_);
  if (look.font.mask) editor.ApplyFontDescription(look.font);
  if (look.colour) editor.SetTextColor(*look.colour);
  if (look.characterSpacing) editor.SetCharSpacing(EditorUnits::characterSpacing(*look.characterSpacing));
}

void VTextFormatSheet::applyParagraph() {
  const ParagraphFormat &before = before_.paragraph, &now = sample_.paragraph;
  RDRichTextEditor& editor = editorOf(text_);
  // Tab stops are replaced as one set, whereas each indent is decided on its own: a new left
  // indent leaves the right one of the selected paragraphs untouched.
  if (now.tabStops != before.tabStops) editor.ReplaceTabs(now.tabStops);
  for (const Indent which : kIndents)
    if (IsIndentMeant(before_, sample_, which)) editor.SetIndent(which, now.indent(which));
  if (IsAlignmentMeant(before_, sample_)) editor.SetAlignment(now.alignment);
  if (IsLineSpacingMeant(before_, sample_)) editor.SetLineSpacing(now.lineSpacing, now.lineSpacingType);
}

// ---- With a command

std::unique_ptr<QMCommand> VTextFormatSheet::ApplyToTextObject() {
  // Stays null if makeCommand fails, because that sets it only on success.
  std::unique_ptr<QMCommand> command;
  if (auto e = makeCommand(command)) QMReportError(e, this);
  return command;
}

// Without fields in the selection, one edit of the editor changes look and paragraphs. With fields it changes
// only the paragraphs, and TextChangeGroupCommand gives the look to the fields and to the text around them.
ErrorCode VTextFormatSheet::makeCommand(std::unique_ptr<QMCommand>& command) {
  RDReportDocument& document = *text_.GetReportDefinition()->GetDocument();
  const TextLook look = GetChangedLook(before_, sample_);
  RDRichTextEditor& editor = editorOf(text_);
  // Decides between the two ways. A changed look with at least one field in the selection needs
  // the group; changed paragraphs alone never do.
  const bool changesFields = !isSameLook(look) && editor.GetSelectedEmbedCount();

  std::unique_ptr<QMCommand> edit;
  if (!changesFields || AreParagraphsMeant(before_, sample_)) {
    // The state of the text and the undo data must both be taken before the first change to the
    // editor, or undoing would lead back to a text already changed.
    const TextBeforeEdit before(text_);
    RDRichTextEditor::UndoState undo;
    if (auto e = editor.PrepareUndoForFormat(undo)) return e;
    applyParagraph();
    if (!changesFields) applyLook();
    // Without undo data there is no edit, and if no field is involved the caller gets a null
    // command.
    if (undo)
      edit = std::make_unique<EditTextCommand>(document, textId::editText, text_, std::move(undo), before);
  }
  if (!changesFields) {
    command = std::move(edit);
    return 0;
  }
  // The paragraph edit goes in ahead of the look, in the order in which the steps belong.
  auto group = std::make_unique<QMStepwiseGroupCommand>(document, textId::editText);
  group->Add(std::move(edit));
  group->Add(std::make_unique<TextChangeGroupCommand>(document, text_, look, textId::editText));
  command = std::move(group);
  return 0;
}

// ---- Without one

ErrorCode VTextFormatSheet::ApplyToSelection() {
  return guarded([this]() -> ErrorCode {
    applyLook();
    applyParagraph();
    return applyLookToFields();
  });
}

ErrorCode VTextFormatSheet::applyLookToFields() {
  const TextLook look = GetChangedLook(before_, sample_);
  RDRichTextEditor& editor = editorOf(text_);
  if (isSameLook(look)) return 0;
  // ApplyCharFormatToSelectedFields gives all fields the same colour. So each one's own is kept, and given
  // back afterwards unless the user has chosen one. The editor counts the fields from 1.
  std::vector<Color> colours;
  // Every field adds an entry, even one that can't be had, so that colours[i] keeps belonging to
  // field i + 1 in the second loop.
  for (int32_t number = 1; number <= editor.GetSelectedEmbedCount(); ++number) {
    RDFieldElement* field = editor.GetSelectedEmbedAt(number);
    colours.push_back(look.colour ? *look.colour : field ? field->GetFontColour().GetColour() : Color{});
    // The spacing is set here because the call below takes only font and colour. A field takes it
    // in twips, while applyLook converts it to the editor's units.
    if (field && look.characterSpacing) field->SetCharacterSpacing(*look.characterSpacing);
  }
  if (!text_.ApplyCharFormatToSelectedFields(look.font, sample_.fontColour.GetColour()))
    return QMSetError(error::memoryFull);
  for (size_t i = 0; i < colours.size(); ++i)
    if (RDFieldElement* field = editor.GetSelectedEmbedAt(int32_t(i) + 1)) field->SetColour(colours[i]);
  return 0;
}

}  // namespace vr
