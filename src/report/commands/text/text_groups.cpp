/*
 * Makes several edits to one text object and keeps them as steps that are undone and redone
 * together. The base class finds the object and lets a derived Edit work through the editor, which
 * hands over each edit by keep. Only then is the text read back, the size fitted and the report
 * told. One derived class restyles the selection, the other replaces it with the paragraphs of
 * another object. Undo takes back the size first and the edits after it.
 */
#include "report/commands/text/text_groups.h"

#include <algorithm>

#include "framework/draw/font_manager.h"
#include "report/commands/formats/look_commands.h"
#include "report/commands/text/text_room.h"
#include "report/definition/report_definition.h"
#include "report/objects/object_format.h"
#include "report/text/editor_units.h"
#include "report/text/text_object.h"
#include "text_ids.h"

namespace vr {

static constexpr int32_t kMostStored = UINT16_MAX;  // paragraphs; a report with more could not be saved

TextObjectGroupCommand::TextObjectGroupCommand(RDReportDocument& report, const RDTextObject& text,
                                               int32_t nameId)
    : ObjectCommand(report, nameId, text), edits_(document), resize_(document) {}

ErrorCode TextObjectGroupCommand::Do() {
  RDTextObject* text = nullptr;
  if (auto e = findObject(text)) return e;
  if (auto e = text->EnsureEngineDocument()) return e;
  // Kept before the first edit, since Undo puts it back.
  simpleText_ = text->simpleText;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = Edit(*text, editorOf(*text))) return e;
    // Counted after the edits, when the final number is known: 65535 paragraphs pass, 65536 make
    // the whole group fail and be taken back.
    if (editorOf(*text).GetNumPars() > kMostStored) return QMSetError(error::notSupported);
    if (auto e = ReadTextBack(*text)) return e;
    return fit(*text);
  });
  if (failure) return recoverFrom(failure, document, [this] { return Undo(); });
  tell(*text);
  return 0;
}

// An object that cannot grow got its width with each edit.
ErrorCode TextObjectGroupCommand::fit(RDTextObject& text) {
  // A growing object keeps its width and takes the measured height, so it may also shrink. Any
  // other only gets what is missing: lines of 600 twips in a room of 480 add 120.
  const Size size = text.MayGrow() ? Size{text.GetWidth(), text.MeasureText()} : SizeForLines(text);
  // Compared before the resizing runs, as the sizes would agree afterwards. What single edits have
  // reported stays set.
  hasResized_ |= size != text.GetSize();
  return resize_.run(ResizeForText(GetDocument(), text, size));
}

ErrorCode TextObjectGroupCommand::Undo() {
  if (auto e = resize_.undo()) return e;
  if (auto e = edits_.undo()) return e;
  RDTextObject* text = nullptr;
  if (auto e = findObject(text)) return e;
  if (auto e = ReadTextBack(*text)) return e;
  text->simpleText = simpleText_;
  tell(*text);
  return 0;
}

// Repeats the kept steps and does not call Edit, whose source may be gone by now.
ErrorCode TextObjectGroupCommand::Redo() {
  if (auto e = edits_.redo()) return e;
  RDTextObject* text = nullptr;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    if (auto e = findObject(text)) return e;
    if (auto e = ReadTextBack(*text)) return e;
    return resize_.redo();
  });
  if (failure) return recoverFrom(failure, document, [this] { return Undo(); });
  tell(*text);
  return 0;
}

// The edit must know that it belongs to a group before it runs, or it would handle the text by
// itself. Equal names are noted once: three runs and a field pasted together give one notice.
ErrorCode TextObjectGroupCommand::keep(std::unique_ptr<TextObjectCommand> edit) {
  edit->LeaveTextToGroup();
  if (std::ranges::find(notices_, edit->nameId) == notices_.end()) notices_.push_back(edit->nameId);
  // Only the pointer is moved, so this reference still reaches the command after the run, when it
  // knows whether it has resized the object.
  const TextObjectCommand& kept = *edit;
  if (auto e = edits_.run(std::move(edit))) return e;
  hasResized_ |= kept.HasResized();
  return 0;
}

ErrorCode TextObjectGroupCommand::insertField(RDTextObject& text, RDFieldElement& field, int32_t nameId) {
  // Must be taken before the field goes in, which may change what it records.
  const TextBeforeEdit before(text);
  RDRichTextEditor::UndoState undo;
  if (auto e = text.InsertFieldIntoEngine(field, &undo)) return e;
  return keep(
      std::make_unique<InsertFieldInTextCommand>(GetDocument(), nameId, text, std::move(undo), before));
}

void TextObjectGroupCommand::tell(RDTextObject& text) const {
  for (int32_t nameId : notices_) TellTextEdited(GetReportDefinition(), text, nameId);
}

// ---- Looks

TextChangeGroupCommand::TextChangeGroupCommand(RDReportDocument& report, const RDTextObject& text,
                                               TextLook look, int32_t nameId)
    : TextObjectGroupCommand(report, text, nameId), look_(std::move(look)) {}

ErrorCode TextChangeGroupCommand::Edit(RDTextObject& text, RDRichTextEditor& editor) {
  // The name picks the notice: ChangeTextEdited while the text is edited in place, otherwise
  // ChangeTextFormat.
  const int32_t name = text.IsInEditHighlight() ? textId::editText : kNoName;
  const TextBeforeEdit before(text);
  RDRichTextEditor::UndoState undo;
  if (auto e = editor.PrepareUndoForFormat(undo)) return e;
  auto edit = std::make_unique<EditTextCommand>(GetDocument(), name, text, std::move(undo), before);

  TextRange selected = editor.GetSelection();
  if (!editor.HasSelection()) {
    // If this fails, `edit` is dropped without being done, and so takes the change back.
    if (auto e = editor.Insert(" ")) return e;
    // With the cursor at 5, the blank takes 5 to 6 and is selected. `selected` itself is widened
    // too, because the loop below selects it again.
    editor.SetSelection({selected.begin, ++selected.end});
  }
  editor.ApplyFontDescription(look_.font);
  if (look_.colour) editor.SetTextColor(*look_.colour);
  if (look_.characterSpacing) editor.SetCharSpacing(EditorUnits::characterSpacing(*look_.characterSpacing));
  if (auto e = keep(std::move(edit))) return e;

  // Fields count from 1 within the selection. Each pass narrows the selection to one field and
  // replaces it, so the whole range is selected again before the next is looked up.
  for (int32_t number = 1; number <= editor.GetSelectedEmbedCount(); ++number) {
    editor.SelectEmbedAt(number);
    if (auto e = changeSelectedField(text, editor)) return e;
    editor.SetSelection(selected);
  }
  return 0;
}

// The editor measures a field when it is inserted, so a changed copy takes its place.
ErrorCode TextChangeGroupCommand::changeSelectedField(RDTextObject& text, const RDRichTextEditor& editor) {
  const RDFieldElement* old = editor.GetSelectedEmbedAt(1);
  if (!old) return 0;
  const Ref<RDFieldElement> field = old->Duplicate();
  if (const LogicalFont* before = old->GetFontColour().GetFont()) {
    // The new look is laid over the field's own font, so what the mask does not name stays as it
    // was.
    LogicalFont* font = GetReportDefinition().GetFontManager()->GetFontForCharFormat(look_.font, *before);
    if (!font) return QMSetError(error::memoryFull);
    field->SetFont(font);
  }
  if (look_.colour) field->SetColour(*look_.colour);
  if (look_.characterSpacing) field->SetCharacterSpacing(*look_.characterSpacing);
  return insertField(text, *field, text.IsInEditHighlight() ? textId::insertFieldInText : kNoName);
}

// ---- Paragraphs

static constexpr int32_t kMostUndone = 500;  // paragraphs

// `canUndo_` reads the member, as the parameter is empty once moved from; `source_` must therefore
// be declared first. 500 paragraphs can be undone, 501 cannot.
TextParagraphCommand::TextParagraphCommand(RDReportDocument& report, const RDTextObject& text,
                                           std::unique_ptr<RDTextObject> source, PastedFields fields)
    : TextObjectGroupCommand(report, text, textId::insertText),
      source_(std::move(source)),
      fields_(std::move(fields)),
      canUndo_(source_->GetParagraphs().GetSize() <= kMostUndone) {}

// Do drops the source whether it succeeds or fails, so one that is left means that Do never ran. A
// destructor cannot return the failure.
TextParagraphCommand::~TextParagraphCommand() {
  if (std::exchange(source_, nullptr))  // The user did not want it.
    static_cast<void>(guarded([this] { return fields_.takeOut(GetReportDefinition()); }));
}

ErrorCode TextParagraphCommand::Do() {
  const ErrorCode failure = TextObjectGroupCommand::Do();
  // Must come after the base's Do: its recovery calls the Undo of this class, which leaves the
  // fields alone while the source exists. They are then taken out once, below.
  source_ = nullptr;
  if (failure)
    return recoverFrom(failure, document, [this] { return fields_.takeOut(GetReportDefinition()); });
  showTop();
  return 0;
}

ErrorCode TextParagraphCommand::Undo() {
  if (auto e = TextObjectGroupCommand::Undo()) return e;
  // While Do runs, the source is still there. If Do fails, it takes the fields out by itself.
  return source_ ? 0 : fields_.takeOut(GetReportDefinition());
}

ErrorCode TextParagraphCommand::Redo() {
  // The fields come back first, because the repeated edits put them into the text. Undo goes the
  // other way round.
  if (auto e = fields_.putBack(GetReportDefinition())) return e;
  if (auto e = TextObjectGroupCommand::Redo()) return e;
  showTop();
  return 0;
}

void TextParagraphCommand::showTop() const {
  if (const auto* text = dynamic_cast<RDTextObject*>(GetObject()); text && hasResized_)
    editorOf(*text).ScrollToTop();
}

ErrorCode TextParagraphCommand::Edit(RDTextObject& text, RDRichTextEditor& editor) {
  const RDParagraphArray& paragraphs = source_->GetParagraphs();
  if (auto e = source_->HasFieldElements() ? letGrow(text) : 0) return e;
  std::unique_ptr<TextObjectCommand> all;
  // A text too long to undo gets one command for all its characters, prepared before the first
  // insertion. Otherwise each element becomes an edit of its own.
  if (!canUndo_)
    if (auto e = prepare(text, source_->GetCharacterCount(), all)) return e;
  for (auto& paragraph : paragraphs)
    for (auto& element : paragraph->GetElements())
      if (auto e = all ? text.InsertElementIntoEngine(*element) : insert(text, *element)) return e;
  if (all)
    if (auto e = keep(std::move(all))) return e;
  editor.ScrollToView();
  return 0;
}

// Runs as a step of the group, so Undo also takes the permission to grow back. It bypasses keep
// because it is no text edit and adds no name to the notices.
ErrorCode TextParagraphCommand::letGrow(const RDTextObject& text) {
  RDReportObjectFormat format = *text.GetObjectFormat();
  if (format->canGrow || format->rotation) return 0;
  format.edit().canGrow = true;
  const TextRange selected = editorOf(text).GetSelection();
  if (auto e = edits_.run(std::make_unique<ChangeObjectFormatCommand>(GetDocument(), text, format))) return e;
  editorOf(text).SetSelection(selected);  // Who heard of it may have selected something else.
  return 0;
}

ErrorCode TextParagraphCommand::insert(RDTextObject& text, RDParagraphElement& element) {
  if (element.IsFieldElement())
    return insertField(text, static_cast<RDFieldElement&>(element), textId::insertFieldInText);
  std::unique_ptr<TextObjectCommand> edit;
  if (auto e = prepare(text, element.GetTextLength(), edit)) return e;
  if (auto e = text.InsertElementIntoEngine(element)) return e;
  return keep(std::move(edit));
}

// The command exists before its edit is made, and takes it back if something fails in between. For plain text
// too it has the name of an inserted field: by that, the report hears ChangeTextSelection.
ErrorCode TextParagraphCommand::prepare(RDTextObject& text, int32_t length,
                                        std::unique_ptr<TextObjectCommand>& edit) {
  const TextBeforeEdit before(text);
  RDRichTextEditor::UndoState undo;
  if (auto e = editorOf(text).PrepareUndoForInsert(length, undo)) return e;
  // The length also decides how much wider an object with a single full line becomes: a little for
  // 1 character, as wide as the line for 12.
  edit = std::make_unique<TextObjectCommand>(GetDocument(), textId::insertFieldInText, text, std::move(undo),
                                             before, length);
  return 0;
}

}  // namespace vr
