/*
 * Lets the user edit a text object's document through the rich text editor that belongs to that
 * object. attach() borrows the editor and points it at this window, and detach() gives it back and
 * has the object read its paragraphs anew if anything was changed. In between, messages go to the
 * editor, and edits end in textChanged(), which marks the document, redraws it and tells the
 * expert. text_ and editor_ are set and cleared together, so a check of either one covers both.
 */
#include "designer/text/text_edit_window.h"

#include <algorithm>

#include "framework/dialogs/private_messages.h"
#include "framework/draw/draw_context.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "platform/window/application.h"
#include "report/commands/fields/pasted_fields.h"
#include "report/definition/report_definition.h"
#include "report/text/field_element.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

constexpr uint32_t kBlinkTimer = 1, kBlinkMilliseconds = 500;

// The held modifiers must match exactly: Ctrl+Shift+C is not in the table and goes to the editor
// as an ordinary key.
constexpr struct {
  uint16_t key;
  KeyModifiers with;
  ErrorCode (RDTextEditWnd::*run)();
} kShortcuts[] = {
    {'A', {.ctrl = true}, &RDTextEditWnd::SelectAll},
    {'C', {.ctrl = true}, &RDTextEditWnd::CopyToClipboard},
    {VK_INSERT, {.ctrl = true}, &RDTextEditWnd::CopyToClipboard},
    {'X', {.ctrl = true}, &RDTextEditWnd::Cut},
    {VK_DELETE, {.shift = true}, &RDTextEditWnd::Cut},
    {'V', {.ctrl = true}, &RDTextEditWnd::PasteFromClipboard},
    {VK_INSERT, {.shift = true}, &RDTextEditWnd::PasteFromClipboard},
};

}  // namespace

// ---- The text object

RDTextEditWnd::~RDTextEditWnd() {
  // The text object must still be alive here, as its changes are read back now. A failure has
  // nobody to go to.
  static_cast<void>(detach());
}

ErrorCode RDTextEditWnd::SetTextObject(RDTextObject* text) {
  // The old text is let go first, and a failure in that does not keep the new one from being
  // attached. If both steps fail, the error of attach() is returned.
  const ErrorCode failure = detach();
  if (auto e = text ? attach(*text) : 0) return e;
  return failure;
}

ErrorCode RDTextEditWnd::attach(RDTextObject& text) {
  // This comes before the members are set, so a failure leaves the window with no text object.
  if (auto e = text.EnsureEngineDocumentForEditing()) return e;
  text_ = &text;
  editor_ = Ref(static_cast<RDRichTextEditor*>(text.GetEngineDocument()));
  // The text is measured with the report's context while it is in this window; detach() returns it
  // to the object's own.
  editor_->UseMeasuringContext(report_.GetPaigeManager());
  editor_->SetDeviceWindow(this);
  editor_->SetEditMode();
  editor_->SetAreaBounds(GetClientRect());
  // Setting up is not an edit. Without this, detach() might read back a text that nobody has
  // touched.
  editor_->changed = false;
  // A window that already has the focus gets no WM_SETFOCUS, which would otherwise show the caret.
  if (GetFocus() == this) showCaret();
  Invalidate();
  UpdateWindow();
  return 0;
}

ErrorCode RDTextEditWnd::detach() {
  if (!editor_) return 0;
  // Needs editor_, so it comes before the pointers are cleared. It also stops the blink timer.
  hideCaret();
  editor_->SetDeviceWindow(nullptr);
  editor_->SetDisplayDevice();
  editor_->SetDisplayMode();
  editor_->UseMeasuringContext(text_->GetPaigeManager());
  text_->SetEditArea(text_->GetContentRect());
  RDTextObject& text = *std::exchange(text_, nullptr);
  // Both members are null before the object reads its text back, so the window has let go even if
  // that fails. The temporary reference keeps the editor alive until the end of the statement.
  return std::exchange(editor_, nullptr)->changed ? text.SyncParagraphsFromEngine() : 0;
}

// ---- Selection and clipboard

ErrorCode RDTextEditWnd::SelectAll() {
  if (!text_) return QMSetError(error::memoryFull);
  editor_->SelectAll();
  return 0;
}

std::array<ClipFormat, 2> RDTextEditWnd::GetClipboardFormats() {
  return {RDTextObject::GetOwnClipboardFormat(), CF_TEXT};
}

bool RDTextEditWnd::CanPaste(const DataObject& data) {
  return std::ranges::any_of(GetClipboardFormats(), [&](ClipFormat format) { return data.has(format); });
}

ErrorCode RDTextEditWnd::CopyToClipboard() {
  if (!text_) return QMSetError(error::memoryFull);
  if (!editor_->HasSelection()) return 0;
  const auto copy = std::make_shared<COleDataSource>();
  if (auto e = text_->CopyToDataSource(*copy)) return e;
  copy->SetClipboard(copy);
  return 0;
}

ErrorCode RDTextEditWnd::Cut() {
  // The selection is deleted only after it was copied, so a failed copy loses no text.
  if (auto e = CopyToClipboard()) return e;
  DeleteSelection();
  return 0;
}

ErrorCode RDTextEditWnd::PasteFromClipboard() {
  if (!text_) return QMSetError(error::memoryFull);
  const std::shared_ptr<DataObject> data = clipboard();
  // Only the first format that the clipboard has is tried. If reading it fails, the error is
  // returned and the next format is not used.
  for (const ClipFormat format : GetClipboardFormats()) {
    if (!data->has(format)) continue;
    // The data is read into a temporary object first, so a failure to read leaves the edited text
    // as it was.
    const std::unique_ptr<RDTextObject> pasted = RDTextObject::makeTemporary(text_->GetSection());
    const auto read = [&] {
      return pasted->PasteFromDataObject(*data, format);
    };
    if (auto e = PastedFields().gather(report_, *data, read)) return e;
    return InsertParagraphs(*pasted);
  }
  return 0;
}

// ---- Edits

void RDTextEditWnd::DeleteSelection() {
  if (!editor_ || !editor_->HasSelection()) return;
  editor_->DeleteSelection();
  textChanged();
}

ErrorCode RDTextEditWnd::InsertParagraphs(const RDTextObject& source) {
  if (!text_) return QMSetError(error::memoryFull);
  ErrorCode failure = 0;
  for (const auto& paragraph : source.GetParagraphs())
    for (const auto& element : paragraph->GetElements())
      if (!failure) failure = text_->InsertElementIntoEngine(*element);
  // Called even after a failure, since the elements before the one that failed are already in the
  // text.
  textChanged();
  return failure;
}

ErrorCode RDTextEditWnd::InsertEmbeddedField(RDFieldDefinition& field) {
  LogicalFont* font = text_ ? GetNewObjectFont(*report_.GetFontManager(), NewObjectFontSlot::Field) : nullptr;
  // A missing text object and a missing font give the same error.
  if (!font) return QMSetError(error::memoryFull);
  if (auto e = text_->InsertFieldAtSelection(*makeRef<RDFieldElement>(field, font))) return e;
  textChanged();
  return 0;
}

void RDTextEditWnd::textChanged() {
  editor_->BeginUpdate();                   // Marks the text as changed, so that detach() reads it back.
  editor_->SetAreaBounds(GetClientRect());  // The text object may have set its own.
  editor_->ScrollToView();
  Invalidate();
  tellExpert();
}

void RDTextEditWnd::tellExpert() {
  if (expert_.textChanged) expert_.textChanged();
}

// ---- Input

intptr_t RDTextEditWnd::OnMessage(const Msg& m) {
  // Everything below relies on this check: the handlers use editor_ without testing it again.
  if (!editor_) return CWnd::OnMessage(m);
  const auto keys = uint32_t(m.wParam);
  switch (m.key()) {
    // Otherwise a dialog would take Tab, Enter and the arrow keys for itself.
    case WM_GETDLGCODE: return DLGC_WANTCHARS | DLGC_WANTALLKEYS | DLGC_WANTTAB;
    case WM_SETCURSOR: return true;  // The editor's OnMouseMove sets the pointer.
    case WM_SETFOCUS: showCaret(); return 0;
    case WM_KILLFOCUS: hideCaret(); return 0;
    case WM_TIMER: blink(); return 0;
    case WM_KEYDOWN: onKeyDown(uint16_t(m.wParam)); return 0;
    case WM_CHAR: onCharacter(char32_t(m.wParam)); return 0;
    case WM_LBUTTONDOWN:
      SetFocus();
      editor_->OnLButtonDown(keys, m.point(), *this);
      restartCaret();
      return 0;
    case WM_LBUTTONDBLCLK:
      SetFocus();
      editor_->OnLButtonDblClk(keys, m.point());
      tellExpert();
      return 0;
    case WM_LBUTTONUP:
      editor_->OnLButtonUp(keys, m.point());
      tellExpert();
      return 0;
    case WM_MOUSEMOVE: editor_->OnMouseMove(keys, m.point()); return 0;
    case QM_QUERY_DROP: return onDragOver(*reinterpret_cast<Point*>(m.lParam));
    case QM_DROP: return onDrop(m.lParam);
  }
  return CWnd::OnMessage(m);
}

void RDTextEditWnd::onKeyDown(uint16_t key) {
  const KeyModifiers pressed = GetHeldModifiers();
  // A shortcut ends the handling, so the editor does not see the key too. Its error is dropped, as
  // a key press has no caller to tell.
  for (const auto& shortcut : kShortcuts)
    if (shortcut.key == key && shortcut.with == pressed) return static_cast<void>((this->*shortcut.run)());
  RDRichTextEditor::UndoState undo;  // only tells whether the text has changed: this window has no undo
  static_cast<void>(editor_->HandleKey(key, pressed, undo));
  restartCaret();
  if (undo) textChanged();
}

void RDTextEditWnd::onCharacter(char32_t character) {
  RDRichTextEditor::UndoState undo;
  static_cast<void>(editor_->KeyInsert(character, GetHeldModifiers(), undo, /*scroll=*/true));
  restartCaret();
  if (undo) textChanged();
}

// The caret shows where the fields would go. The focus stays where they come from, since Escape ends the drag
// there. Whoever drags them takes a moved point for a yes.
bool RDTextEditWnd::onDragOver(Point& screen) {
  editor_->SetAreaBounds(GetClientRect());
  editor_->SetSelectionFromPoint(ScreenToClient(screen));
  showCaret();
  ++screen.x;
  return true;
}

bool RDTextEditWnd::onDrop(intptr_t dropped) {
  const auto fields =
      dropped && expert_.fieldsOf ? expert_.fieldsOf(dropped) : std::vector<RDFieldDefinition*>();
  // A field that cannot be inserted does not stop the others. The answer says only whether there
  // were fields, not whether they went in.
  for (RDFieldDefinition* field : fields) static_cast<void>(InsertEmbeddedField(*field));
  SetFocus();
  return !fields.empty();
}

// ---- What is seen

void RDTextEditWnd::OnPaint(CDC& dc) {
  if (!editor_) return;
  QMDrawContext context(dc);
  editor_->DrawScaled(GetClientRect(), context);
}

void RDTextEditWnd::showCaret() {
  // Must come first, because restartCaret() does nothing while the highlight is off.
  editor_->SetHiliteStates(true);
  restartCaret();
}

void RDTextEditWnd::hideCaret() {
  editor_->SetHiliteStates(false);
  KillTimer(kBlinkTimer);
}

// The caret stands still for a moment after each key and click.
void RDTextEditWnd::restartCaret() {
  if (!editor_->IsHighlightActive()) return;
  // Setting a running timer again starts its interval anew. A key pressed 400 ms into it puts the
  // next blink 500 ms after the key, not 100.
  SetTimer(kBlinkTimer, kBlinkMilliseconds);
  editor_->ShowCaret(caretShown_ = true);
}

void RDTextEditWnd::blink() {
  if (GetFocus() != this && !GetCapture()) return hideCaret();  // A drag has ended without a drop.
  // While text is selected the timer runs on, but the caret is not toggled.
  if (!editor_->HasSelection()) editor_->ShowCaret(caretShown_ = !caretShown_);
}

}  // namespace vr
