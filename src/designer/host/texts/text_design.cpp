// Editing in place: its beginning and end, keys and the mouse. Points and rectangles are pixels of the host's
// window.
#include "designer/host/texts/text_design.h"

#include "framework/draw/draw_context.h"
#include "report/commands/text/text_commands.h"
#include "text_ids.h"

namespace vr {
namespace {

// What must have a window, where dialogs go without a parent.
CWnd& required(HostWindow window) {
  if (CWnd* const given = window) return *given;
  throw COleException(E_INVALIDARG);
}

EngineScale checkedZoom(int16_t numerator, int16_t denominator) {
  if (numerator <= 0 || denominator <= 0) throw COleException(E_INVALIDARG);
  return {numerator, denominator};
}

constexpr bool isHighSurrogate(char16_t unit) {
  return unit >= 0xD800 && unit < 0xDC00;
}
constexpr bool isLowSurrogate(char16_t unit) {
  return unit >= 0xDC00 && unit < 0xE000;
}

}  // namespace

RDRichTextEditor& TextDesign::editor() const {
  if (!object().GetEngineDocument()) throw COleException(E_UNEXPECTED);
  return editorOf(object());
}

// ---- Beginning and end

One TextDesign::isCurrentEditing() const {
  return object().IsInEditHighlight();
}

Status TextDesign::startEditing(Ready, HostWindow window, int32_t left, int32_t top, int32_t right,
                                int32_t bottom) {
  const Rect client{left, top, right, bottom};
  highSurrogate_ = 0;
  return object().BeginInPlaceEdit(required(window), client == Rect() ? nullptr : &client);
}

Status TextDesign::endEditing() {
  object().EndInPlaceEdit();
  return {};
}

// The host shows where a field would go.
Status TextDesign::startInsertingEmbeddedField(Ready ready, HostWindow window, HostDevice device, int16_t num,
                                               int16_t den, int32_t left, int32_t top, int32_t right,
                                               int32_t bottom) {
  const EngineScale zoom = checkedZoom(num, den);
  if (auto failure = startEditing(ready, window, left, top, right, bottom)) return failure;
  object().SetEngineBackColour(/*editing=*/true, /*selected=*/true);
  QMDrawContext context(device, uint16_t(zoom.numerator), uint16_t(zoom.denominator));
  editor().DrawScaled({left, top, right, bottom}, context);
  context.DetachDC();
  return {};
}

Status TextDesign::endInsertingEmbeddedField() {
  return endEditing();
}

Status TextDesign::activateTextObject(Ready, HostWindow window) {
  CWnd& shown = required(window);
  if (auto e = object().EnsureEngineDocumentForEditing()) return e;
  editor().SetEditMode();
  object().StartHighlight(&shown);
  return {};
}

// What was typed since the text was activated stands only in the editor.
Status TextDesign::deactivateTextObject() {
  object().StopHighlight();
  if (!object().GetEngineDocument()) return {};
  editor().SetDisplayMode();
  return editor().changed ? object().SyncParagraphsFromEngine() : ErrorCode();
}

// ---- Keys

Status TextDesign::runEdit(const Edit& edit) {
  RDRichTextEditor& edited = editor();
  const TextBeforeEdit before(object());
  RDRichTextEditor::UndoState undo;
  if (auto e = edit(edited, undo)) return e;
  if (!undo) return {};
  return submit<TextObjectCommand>(textId::editText, object(), std::move(undo), before);
}

// Characters beyond the first 65536 come in two halves. One without the other is dropped.
Status TextDesign::handleOnChar(Ready, int16_t nChar) {
  const auto unit = char16_t(nChar);
  const char16_t high = std::exchange(highSurrogate_, isHighSurrogate(unit) ? unit : u'\0');
  if (isHighSurrogate(unit) || (isLowSurrogate(unit) && !high)) return {};
  const char32_t character =
      isLowSurrogate(unit) ? 0x10000 + ((high - 0xD800) << 10) + (unit - 0xDC00) : char32_t(unit);
  // In an object that grows, the view always follows what is typed. In any other it stays while the text has
  // only one line, which KeyInsert finds out.
  const std::optional<bool> scroll = object().MayGrow() ? std::optional(true) : std::nullopt;
  return runEdit([&](RDRichTextEditor& editor, RDRichTextEditor::UndoState& undo) {
    return editor.KeyInsert(character, {}, undo, scroll);
  });
}

Status TextDesign::handleOnKeyDown(Ready, int16_t nChar, bool shiftDown, bool controlDown, bool altDown) {
  const KeyModifiers held{.shift = shiftDown, .ctrl = controlDown, .alt = altDown};
  return runEdit([&](RDRichTextEditor& editor, RDRichTextEditor::UndoState& undo) {
    return editor.HandleKey(uint16_t(nChar), held, undo);
  });
}

// ---- The mouse

Status TextDesign::handleLButtonDown(HostWindow window, int16_t nFlags, int32_t x, int32_t y) {
  editor().OnLButtonDown(uint16_t(nFlags), {x, y}, required(window));
  return {};
}
Status TextDesign::handleLButtonUp(int16_t nFlags, int32_t x, int32_t y) {
  editor().OnLButtonUp(uint16_t(nFlags), {x, y});
  return {};
}
Status TextDesign::handleMouseMove(int16_t nFlags, int32_t x, int32_t y) {
  editor().OnMouseMove(uint16_t(nFlags), {x, y});
  return {};
}
Status TextDesign::handleDoubleClick(int16_t nFlags, int32_t x, int32_t y) {
  editor().OnLButtonDblClk(uint16_t(nFlags), {x, y});
  return {};
}

Status TextDesign::setSelectionByPoint(int32_t x, int32_t y) {
  editor().SetSelectionFromPoint({x, y});
  return {};
}

// ---- The view and the selection

Status TextDesign::handleOnScroll(int16_t num, int16_t den, int32_t left, int32_t top, int32_t right,
                                  int32_t bottom) {
  const EngineScale zoom = checkedZoom(num, den);
  const Rect area{left, top, right, bottom};
  const TextRange selected = editor().GetSelection();
  object().SetWindowArea(num == den ? area : RDRichTextEditor::UnscaleRect(zoom, area));
  editor().SetScaling(zoom);  // The mouse's points are those of the zoom, too.
  editor().SetHiliteStates(true);
  editor().SetSelection(selected);  // Our text engine keeps the selection by itself; another one might not.
  return {};
}

Status TextDesign::getSelection(int32_t& start, int32_t& end) const {
  const TextRange selected = editor().GetSelection();
  start = selected.begin;
  end = selected.end;
  return {};
}

Status TextDesign::getCurrentSelectionOffset(int32_t& xOffset, int32_t& yOffset) const {
  const Point corner = editor().GetCaretPoint(/*scrolled=*/false, /*bottomRight=*/true);
  xOffset = corner.x;
  yOffset = corner.y;
  return {};
}

}  // namespace vr
