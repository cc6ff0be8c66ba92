// What is put into a text that is edited, and taken out of it: fields, the clipboard, files.
#include "designer/format/field_sheets.h"
#include "designer/host/texts/text_design.h"
#include "framework/app/message.h"
#include "framework/choosers/preview_file_dialog.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "platform/ole/ole.h"
#include "platform/window/wait_cursor.h"
#include "report/bands/design_limits.h"
#include "report/commands/text/text_groups.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/special_fields.h"
#include "text_ids.h"

namespace vr {
namespace {

// Whoever needs a selected field and has none ends the call.
RDFieldElement& required(RDFieldElement* field) {
  if (!field) throw COleException(E_UNEXPECTED);
  return *field;
}

RDFieldElement* selectedField(const RDRichTextEditor& editor) {
  return editor.IsEmbedSelected() ? editor.GetSelectedEmbedAt(1) : nullptr;  // They count from 1.
}

}  // namespace

// ---- Fields

// A field can be dropped on a text that nobody edits.
Status TextDesign::insertEmbeddedField(Ready, HostWindow window, RDFieldDefinition& field) {
  RDTextObject& text = object();
  LogicalFont* font = GetNewObjectFont(*report().GetFontManager(), NewObjectFontSlot::Field);
  if (!font) return E_OUTOFMEMORY;
  const bool isEdited = text.IsInEditHighlight();
  if (!isEdited) {
    CWnd* const shown = window;
    if (!shown) return E_INVALIDARG;
    if (auto e = text.BeginInPlaceEdit(*shown)) return e;
  }
  const TextBeforeEdit before(text);
  RDRichTextEditor::UndoState undo;
  const ErrorCode failure =
      guarded([&] { return text.InsertFieldAtSelection(*makeRef<RDFieldElement>(field, font), &undo); });
  if (!isEdited) text.EndInPlaceEdit();
  if (failure) return failure;
  // As with what is typed, the only line gets room: a field that is wrapped out of its box would seem lost.
  return submit<TextObjectCommand>(textId::insertFieldInText, text, std::move(undo), before,
                                   RDFieldElement::kCharacters);
}

Status TextDesign::insertSpecialVarField(Ready ready, HostWindow window, VRSpecialVarType type) {
  RDSpecialVarFieldDefinition* field = nullptr;
  if (auto e = report().GetFieldManager().GetSpecialVarField(type, field)) return e;
  return insertEmbeddedField(ready, window, *field);
}

Status TextDesign::getSelectedEmbeddedField(VARIANT_BOOL& selected, BSTR& fieldName) const {
  selected = 0;
  fieldName = nullptr;
  if (!object().GetEngineDocument() || !editor().IsEmbedSelected()) return {};
  selected = 1;
  return hand(editor().GetSelectedFieldName(), &fieldName);
}

One TextDesign::hasEmbeddedFieldSelected() const {
  return object().GetEngineDocument() && editor().GetClickedEmbedElement();
}

Status TextDesign::getSelectedEmbededFieldRect(int32_t& left, int32_t& top, int32_t& right,
                                               int32_t& bottom) const {
  required(selectedField(editor()));
  const Rect bounds = editor().GetEmbedBounds();
  std::tie(left, top, right, bottom) = std::tie(bounds.left, bounds.top, bounds.right, bounds.bottom);
  return {};
}

Status TextDesign::formatEmbededField(Ready, HostWindow parent) {
  VEmbeddedFieldPropertySheet sheet(parent, object(), required(selectedField(editor())));
  if (sheet.DoModal() != IDOK) return {};
  requireReady();
  return submit(sheet.AddChangeCommands());
}

// The width is in the editor's units; 0 is that of what the field shows. It stays selected.
Status TextDesign::changeEmbeddedFieldSize(Ready, int32_t width) {
  if (width != limitedLength(width) || width < 0) return E_INVALIDARG;
  RDTextObject& text = object();
  RDFieldElement& old = required(editor().GetClickedEmbedElement());
  if (&old != selectedField(editor())) return E_UNEXPECTED;
  const Ref<RDFieldElement> changed = old.Duplicate();
  changed->width = width;
  const TextBeforeEdit before(text);
  RDRichTextEditor::UndoState undo;
  if (auto e = text.InsertFieldIntoEngine(*changed, &undo)) return e;
  editor().SelectEmbedBeforeCaret();
  return submit<InsertFieldInTextCommand>(textId::insertFieldInText, text, std::move(undo), before);
}

One TextDesign::isTextObjectInCrossTab() const {
  return object().IsTextObjectInCrossTab();
}

RDReportObject* TextDesign::getTextObjectInCrossTabParent() const {
  if (RDReportObject* const grid = object().GetOwningGridObject()) return grid;
  throw COleException(E_UNEXPECTED);
}

// ---- The clipboard

Result<std::string> TextDesign::getSelectedText() const {
  editor();  // ends the call if the text has none
  const std::unique_ptr<RDTextObject> selection = object().CopySelectionObject();
  if (!selection) return E_OUTOFMEMORY;
  if (auto e = selection->SyncParagraphsFromEngine()) return e;
  return selection->GetText(/*lineFeeds=*/true);
}

Status TextDesign::copyTextToClipboard() {
  const auto copy = std::make_shared<COleDataSource>();
  if (auto e = object().CopyToDataSource(*copy)) return e;
  copy->SetClipboard(copy);  // The clipboard keeps it alive from now on.
  return {};
}

std::unique_ptr<RDTextObject> TextDesign::copiedText(const std::string& text, PastedFields& fields) const {
  const std::shared_ptr<DataObject> data = clipboard();
  const ClipFormat own = RDTextObject::GetOwnClipboardFormat();
  if (!data->has(own) || data->data(CF_UNICODETEXT) != text) return nullptr;
  std::unique_ptr<RDTextObject> copied = RDTextObject::makeTemporary(object().GetSection());
  const ErrorCode failure =
      fields.gather(report(), *data, [&] { return copied->PasteFromDataObject(*data, own); });
  return failure ? nullptr : std::move(copied);
}

// A host knows only the characters. The fields among them, and their looks, are still on the clipboard.
Status TextDesign::performPaste(Ready, const std::string& text) {
  RDRichTextEditor& edited = editor();
  PastedFields fields;
  if (std::unique_ptr<RDTextObject> copied = copiedText(text, fields))
    return submit<TextParagraphCommand>(object(), std::move(copied), std::move(fields));
  LogicalFont* const font = report().GetFontManager()->GetFont(edited.GetFontAndStyle());
  std::unique_ptr<RDTextObject> pasted = RDTextObject::makeTemporary(object().GetSection());
  pasted->simpleText = true;
  if (auto e = pasted->SetText(text)) return e;
  if (font) pasted->SetFirstFontColour(RDFontColour(font, edited.GetTextColor()));
  return insertParagraphs(std::move(pasted));
}

Status TextDesign::insertParagraphs(std::unique_ptr<RDTextObject> pasted) {
  return submit<TextParagraphCommand>(object(), std::move(pasted));
}

// ---- Files

Status TextDesign::insertFromFile(Ready, HostWindow parent) {
  editor();  // ends the call if the text has none
  QMPreviewFileDialog dialog(/*open=*/true, "", "", OFN_FILEMUSTEXIST | OFN_HIDEREADONLY,
                             resourceText(textId::textImportFilter), parent);
  if (dialog.DoModal() != IDOK) return {};
  const CWaitCursor wait;
  std::unique_ptr<RDTextObject> imported = RDTextObject::makeTemporary(object().GetSection());
  if (auto e = imported->ImportFromGlobal(dialog.GetPathName(), {}, /*position=*/-1)) return e;
  return insertParagraphs(std::move(imported));
}

}  // namespace vr
