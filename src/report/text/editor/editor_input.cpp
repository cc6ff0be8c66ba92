// Keys and the mouse. What a window passes on arrives here; the engine moves the caret and changes the text.
// Plain numbers in calls of the engine are explained beside its entries in engine_api.h.
#include "platform/base/text.h"
#include "platform/window/window.h"
#include "report/text/editor/engine_formats.h"
#include "report/text/editor/rich_text_editor.h"
#include "report/text/field_element.h"

namespace vr {
namespace {

constexpr bool isKey(char32_t c) {
  return c >= kEngineKeys.backspace;
}
constexpr bool isArrow(char32_t c) {
  return c >= kEngineKeys.left && c <= kEngineKeys.down;
}

// What the engine does for a character. Answers 0 for control characters that no text has.
constexpr char32_t inputOf(char32_t c) {
  if (c == '\b') return kEngineKeys.backspace;
  const bool isControl = c < ' ' || (c >= 0x7F && c < 0xA0);
  return isControl && c != '\t' && c != kEngineKeys.paragraphBreak ? 0 : c;
}

EnginePoint enginePointOf(Point point) {
  return {point.y, point.x};
}

}  // namespace

// ---- Keys

ErrorCode RDRichTextEditor::HandleKey(uint32_t key, KeyModifiers modifiers, UndoState& undo) {
  const EngineLock lock;
  undo = nullptr;
  scrolled_ = false;
  if (!GetEngineGlobals()) return QMSetError(error::memoryFull);
  clicked_ = nullptr;
  const auto move = [&](auto caretTo, auto extendTo) {
    (this->*(modifiers.shift ? extendTo : caretTo))();
    return 0;
  };
  const auto insert = [&](char32_t code) {
    return KeyInsert(code, modifiers, undo);
  };
  using Editor = RDRichTextEditor;
  switch (key) {
    case VK_HOME:
      return modifiers.ctrl ? move(&Editor::CaretToTextStart, &Editor::ExtendToTextStart)
                            : move(&Editor::CaretToLineStart, &Editor::ExtendToLineStart);
    case VK_END:
      return modifiers.ctrl ? move(&Editor::CaretToTextEnd, &Editor::ExtendToTextEnd)
                            : move(&Editor::CaretToLineEnd, &Editor::ExtendToLineEnd);
    case VK_PRIOR: movePage(EngineScroll::PageBack); return 0;
    case VK_NEXT: movePage(EngineScroll::PageOn); return 0;
    case VK_LEFT: return insert(kEngineKeys.left);
    case VK_UP: return insert(kEngineKeys.up);
    case VK_RIGHT: return insert(kEngineKeys.right);
    case VK_DOWN: return insert(kEngineKeys.down);
    case VK_DELETE: return insert(kEngineKeys.forwardDelete);
  }
  return 0;
}

// The caret stays where it is in the window, and the text moves below it.
void RDRichTextEditor::movePage(EngineScroll verb) {
  const int32_t caret = GetSelection().end;
  const auto letterAtCaret = [&] {
    EngineRect letter{};
    pgCharacterRect(document_, caret, 1, 1, &letter);
    return letter;
  };
  const EngineRect before = letterAtCaret();
  pgScroll(document_, 0, verb, 1);
  scrolled_ = letterAtCaret().top != before.top;
  if (scrolled_)
    SetSelectionFromPoint({before.left, (before.top + before.bottom) / 2});
  else
    select({caret, caret}, true);
}

// There is nothing to take back where a key deletes nothing.
ErrorCode RDRichTextEditor::prepareUndoForKey(char32_t key, UndoState& undo) {
  const TextRange selected = GetSelection();
  if (isArrow(key)) return 0;
  if (key == kEngineKeys.backspace)
    return selected.end ? PrepareUndoForDelete(EngineUndoVerb::Backspace, undo) : 0;
  if (key == kEngineKeys.forwardDelete)
    return selected.begin < GetTextSize() ? PrepareUndoForDelete(EngineUndoVerb::ForwardDelete, undo) : 0;
  return PrepareUndoForTyping(undo);
}

ErrorCode RDRichTextEditor::KeyInsert(char32_t given, KeyModifiers modifiers, UndoState& undo,
                                      std::optional<bool> scroll) {
  const EngineLock lock;
  undo = nullptr;
  scrolled_ = false;
  if (!GetEngineGlobals()) return QMSetError(error::memoryFull);
  const char32_t input = inputOf(given);
  if (!input) return 0;
  if (auto e = prepareUndoForKey(input, undo)) return QMSetError(error::keyUndoFailed, e);

  const bool extends = isArrow(input) && modifiers.shift;
  anchor_ = fixedEnd();
  const bool wasMultiLine = IsMultiLine();
  std::string text;
  if (isKey(input))
    text = char(uint8_t(input));  // see EngineKeys
  else
    appendCharacter(text, input);
  if (!pgInsert(document_, text.data(), int32_t(text.size()), -1, EngineInsertMode::Keystroke,
                extends ? kEngineExtend : 0, 1)) {
    undo = nullptr;
    return 0;
  }
  if (!scroll) scroll = wasMultiLine || input == kEngineKeys.paragraphBreak || GetNumPars() > 1;
  if (isKey(input) || *scroll) scrolled_ = ScrollToView();
  selection_ = GetSelection();
  return 0;
}

// ---- The mouse

void RDRichTextEditor::OnLButtonDown(uint32_t, Point point, CWnd& window) {
  const EngineLock lock;
  const EnginePoint at = enginePointOf(point);
  int32_t offset = 0;
  clicked_ = pgPtInEmbed(document_, &at, &offset, 0, 0);
  if (clicked_) {
    select({offset, offset + RDFieldElement::kCharacters}, true);
  } else {
    window.SetCapture();
    pgDragSelect(document_, &at, EngineDrag::Press, 0, 0, 1);
    selection_ = GetSelection();
    anchor_ = selection_.begin;
  }
}

void RDRichTextEditor::OnLButtonUp(uint32_t, Point point) {
  const EngineLock lock;
  const EnginePoint at = enginePointOf(point);
  pgDragSelect(document_, &at, EngineDrag::Release, selectsWords_ ? kEngineWords : 0, 0, 0);
  selectsWords_ = false;
  pointerReady_ = true;
  CWnd::ReleaseCapture();
  selection_ = GetSelection();
  if (selection_.begin != anchor_) anchor_ = selection_.end;  // It was dragged backwards.
}

void RDRichTextEditor::OnMouseMove(uint32_t keyFlags, Point point) {
  const EngineLock lock;
  const EnginePoint at = enginePointOf(point);
  if (!pointerReady_ || pgPtInEmbed(document_, &at, nullptr, 0, 0)) return;
  if (keyFlags & MK_LBUTTON) {
    pgDragSelect(document_, &at, EngineDrag::Move, selectsWords_ ? kEngineWords : 0, 0, 1);
    selection_ = GetSelection();
    return;
  }
  const bool overText = pgPtInView(document_, &at, 0) & kEngineOverText;
  if (overText && GetClickedEmbedElement() && GetEmbedBounds().contains(point)) return;
  if (CWnd* window = windowFrom(window_)) window->SetCursor(overText ? CursorKind::Text : CursorKind::Arrow);
}

void RDRichTextEditor::OnLButtonDblClk(uint32_t, Point point) {
  const EngineLock lock;
  const EnginePoint at = enginePointOf(point);
  selectsWords_ = true;
  if (pgPtInEmbed(document_, &at, nullptr, 0, 0)) return;
  pgDragSelect(document_, &at, EngineDrag::Press, kEngineWords, 0, 1);
  selection_ = GetSelection();
  anchor_ = selection_.begin;
}

}  // namespace vr
