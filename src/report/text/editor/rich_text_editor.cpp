// The document, its text and its selection. Plain numbers in calls of the engine are explained beside its
// entries in engine_api.h.
#include "report/text/editor/rich_text_editor.h"

#include "framework/base/text.h"
#include "framework/draw/font_manager.h"
#include "framework/files/file.h"
#include "framework/options/designer_options.h"
#include "platform/base/text.h"
#include "platform/system/file.h"
#include "report/text/editor/display_context.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

struct Disposal {
  void operator()(EngineShape* shape) const { pgDisposeShape(shape); }
  void operator()(EngineMemory* memory) const { DisposeMemory(memory); }
  void operator()(EngineDocument* document) const { pgDispose(document); }
};
template <class Reference>
using Owned = std::unique_ptr<Reference, Disposal>;

// The font that new texts have counts only for the start.
EngineGlobals* startedEngine() {
  if (IsEngineLoaded()) return GetEngineGlobals();
  FontManager fonts;
  const LogicalFont* font = GetNewObjectFont(fonts, NewObjectFontSlot::Text);
  if (!font) return GetEngineGlobals();
  const FontKey key = font->GetKey();
  return GetEngineGlobals(&key);
}

constexpr size_t kLongestText = INT32_MAX;  // bytes that cross at once

ErrorCode pasteBlock(EngineDocument* document, std::string_view block, EngineImport kind) {
  const EngineLock lock;
  if (block.size() > kLongestText) return QMSetError(error::memoryFull);
  const EngineBytes bytes{block.data(), int32_t(block.size())};
  const Owned<EngineMemory> memory(HandleToMemory(&GetEngineGlobals()->memory, &bytes, 1));
  if (!memory) return QMSetError(error::memoryFull);
  pgXpaste(document, kEngineImportFlags, memory.get(), kind);
  return 0;
}

}  // namespace

// ---- Life

ErrorCode createEditorDocument(Ref<RDRichTextDocument>& created) {
  Ref<RDRichTextEditor> editor;
  if (auto e = RDRichTextEditor::Create(editor)) return e;
  created = std::move(editor);
  return 0;
}

ErrorCode RDRichTextEditor::Create(Ref<RDRichTextEditor>& created) {
  created = nullptr;
  const EngineLock lock;
  EngineGlobals* globals = startedEngine();
  if (!globals) return QMSetError(error::textEngineFailed);
  auto editor = Ref<RDRichTextEditor>::adopt(new RDRichTextEditor);
  const EngineRect nothing{};
  const Owned<EngineShape> area(pgRectToShape(&globals->memory, &nothing));
  if (area) editor->document_ = pgNew(globals, -1, area.get(), area.get(), 0, kEngineNewAttributes);
  if (!editor->document_) return QMSetError(error::textEngineFailed);
  editor->SetDisplayDevice();
  editor->ResetTabBase();
  editor->SetHiliteStates(false);
  editor->SetDisplayMode();
  created = std::move(editor);
  return 0;
}

RDRichTextEditor& editorOf(const RDTextObject& text) {
  return static_cast<RDRichTextEditor&>(*text.GetEngineDocument());
}

RDRichTextEditor::~RDRichTextEditor() {
  const EngineLock lock;
  if (document_) pgDispose(document_);
}

ErrorCode RDRichTextEditor::paste(EngineDocument* target, TextRange copied) const {
  const EngineRange range{copied.begin, copied.end};
  const Owned<EngineDocument> copy(pgCopy(document_, &range));
  if (!copy) return QMSetError(error::textNotCopied, error::memoryFull);
  pgPaste(target, copy.get(), -1, 0, 0);
  return 0;
}

ErrorCode RDRichTextEditor::CloneForDevice(Ref<RDRichTextEditor>& clone, CDC* printer) const {
  const EngineLock lock;
  Ref<RDRichTextEditor> made;
  if (auto e = Create(made)) return e;
  EngineRect seen{}, lines{};
  pgAreaBounds(document_, &seen, &lines);
  pgSetAreaBounds(made->document_, &seen, &lines);
  made->SetPrintDevice(printer);
  if (auto e = CopyTextInto(*made, false)) return e;
  clone = std::move(made);
  return 0;
}

ErrorCode RDRichTextEditor::CopyTextInto(RDRichTextEditor& target, bool replaceAll) const {
  const EngineLock lock;
  const int32_t size = GetTextSize();
  if (!size) return 0;
  if (replaceAll) target.SelectAll();
  return paste(target.document_, {0, size});
}

Ref<RDRichTextDocument> RDRichTextEditor::CopySelection() const {
  const EngineLock lock;
  Ref<RDRichTextEditor> copy;
  if (Create(copy) || paste(copy->document_, GetSelection())) return nullptr;
  return copy;
}

// ---- Text

int32_t RDRichTextEditor::GetTextSize() const {
  const EngineLock lock;
  return pgTextSize(document_);
}

ErrorCode RDRichTextEditor::Insert(std::string_view text) {
  const EngineLock lock;
  const bool inserted = text.size() <= kLongestText && pgInsert(document_, text.data(), int32_t(text.size()),
                                                                -1, EngineInsertMode::Data, 0, 0);
  return inserted ? 0 : QMSetError(error::insertTextFailed);
}

void RDRichTextEditor::DeleteSelection() {
  const EngineLock lock;
  pgDelete(document_, 0, 0);
}

ErrorCode RDRichTextEditor::PasteRtf(std::string_view block) {
  return pasteBlock(document_, block, EngineImport::Rtf);
}
ErrorCode RDRichTextEditor::PasteHtml(std::string_view block) {
  return pasteBlock(document_, block, EngineImport::Html);
}

ErrorCode RDRichTextEditor::ImportFile(const std::string& path, std::optional<std::string_view> block) {
  if (block) return pasteBlock(document_, *block, EngineImport(QMDetectTextFormat(*block)));
  return guarded([&]() -> ErrorCode {
    CFile file(path, CFile::modeRead | CFile::shareDenyNone);
    const EngineLock lock;
    const int32_t cause = pgXimportFile(document_, kEngineImportFlags, &file);
    return cause ? QMSetError(QMErrorFromFileCause(cause), 0, path) : 0;
  });
}

// ---- Selection

void RDRichTextEditor::select(TextRange range, bool draw) {
  const EngineLock lock;
  pgSetSelection(document_, range.begin, range.end, 0, draw);
  if (draw) anchor_ = range.begin;
  selection_ = GetSelection();
}

void RDRichTextEditor::SetSelection(TextRange range) {
  select(range, false);
}

TextRange RDRichTextEditor::GetSelection() const {
  const EngineLock lock;
  TextRange selected;
  pgGetSelection(document_, &selected.begin, &selected.end);
  return selected;
}

bool RDRichTextEditor::HasSelection() const {
  const TextRange selected = GetSelection();
  return selected.begin != selected.end;
}

int32_t RDRichTextEditor::GetSelectedParagraph() const {
  const EngineLock lock;
  return pgOffsetToParNum(document_, GetSelection().begin);
}

void RDRichTextEditor::SetSelectionFromPoint(Point point) {
  const EngineLock lock;
  const EnginePoint at{point.y, point.x};
  const int32_t offset = pgPtToChar(document_, &at, 0);
  select({offset, offset}, true);
}

void RDRichTextEditor::SetHiliteStates(bool on) {
  const EngineLock lock;
  if (on) wasMultiLine_ = IsMultiLine();
  const EngineHilite state = on ? EngineHilite::Shown : EngineHilite::Hidden;
  pgSetHiliteStates(document_, state, state, 1);
}

bool RDRichTextEditor::IsHighlightActive() const {
  const EngineLock lock;
  EngineHilite hilite{}, caret{};
  pgGetHiliteStates(document_, &hilite, &caret);
  return hilite == EngineHilite::Shown;
}

void RDRichTextEditor::ShowCaret(bool on) {
  const EngineLock lock;
  if (IsHighlightActive())
    pgSetHiliteStates(document_, EngineHilite::Shown, on ? EngineHilite::Shown : EngineHilite::Hidden, 1);
}

bool RDRichTextEditor::IsMultiLine() const {
  const EngineLock lock;
  return IsHighlightActive() ? wasMultiLine_ : GetNumLines() > 1 || GetNumPars() > 1;
}

// ---- Modes

static void setMode(EngineDocument* document, uint32_t mode) {
  const EngineLock lock;
  EngineDocInfo info{};
  pgGetDocInfo(document, &info);
  info.attributes &= ~kEngineDisplayMode;
  info.attributes |= kEngineEditMode | mode;
  pgSetDocInfo(document, &info, 0, 0);
}

void RDRichTextEditor::SetEditMode() {
  setMode(document_, 0);
  pointerReady_ = false;
}
void RDRichTextEditor::SetDisplayMode() {
  setMode(document_, kEngineDisplayMode);
}

void RDRichTextEditor::BeginUpdate() {
  changed = true;
}

}  // namespace vr
