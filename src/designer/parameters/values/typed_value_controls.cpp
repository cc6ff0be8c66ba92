/*
 * Keeps an edit field's text in the shape of its mask while keys, the mouse and the program change
 * it. Without a mask, OnMessage leaves everything to CEdit. With one, keys, characters and mouse
 * releases go through editMasked, which lends the window's text and selection to a MaskedField and
 * writes back what differs. Text from the program goes through showText, which the combo box's
 * edit overrides to choose a list entry with that text.
 */
#include "designer/parameters/values/typed_value_controls.h"

#include "designer/parameters/values/value_text.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "platform/ole/ole.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {

// ---- The text

void TypedValueEdit::SetEditMask(std::string_view newMask) {
  const bool wasPassword = IsPassword();
  const EditMask old = mask();
  ValueTextValidator::SetEditMask(newMask);
  // A password leaves the mask empty, just as having no mask does, so the mask's text alone would
  // not show a change between the two.
  if (IsPassword() == wasPassword && mask().text() == old.text()) return;

  std::string text = wasPassword || IsPassword() ? "" : GetWindowText();
  // The old mask takes out its own literals first, or the new one would receive them as if they
  // had been typed.
  if (old) text = old.StripLiterals(text);
  SendMessage(EM_SETPASSWORDCHAR, IsPassword() ? '*' : 0);
  LimitText(mask().GetPositionCount());
  showText(mask() ? mask().FormatText(text, kMaskPlaceholder) : text);
  revertText_ = GetWindowText();
  if (mask() && GetFocus() == this) SetSel(0, 1);
}

std::string TypedValueEdit::GetText() const {
  // Empty positions show '_' in the window. Taking the literals out and formatting anew with ' '
  // leaves blanks there instead.
  const std::string text = GetWindowText();
  return mask() ? mask().FormatText(mask().StripLiterals(text), ' ') : text;
}

void TypedValueEdit::SetText(std::string_view text) {
  const std::string shown = mask() ? mask().AlignToMask(text, kMaskPlaceholder) : std::string(text);
  if (shown == GetWindowText()) return;
  showText(shown);
  if (mask()) fixCaret();
}

std::string TypedValueEdit::GetValueText() const {
  std::string text = GetText();
  if (mask()) QMString::TrimRightSpaces(text);
  return text;
}

bool TypedValueEdit::IsEmpty() const {
  const std::string text = GetWindowText();
  return (mask() ? mask().StripLiterals(text) : text).empty();
}

void TypedValueEdit::ShowDescription(const std::string& text) {
  if (text != GetWindowText()) showText(text);
}

bool TypedValueEdit::ValidateControlText() {
  const auto fault = ValidateText(GetWindowText());
  if (!fault) return true;
  MessageBeep();
  QMMessageBox(this, fault->message, resourceText(textId::enterPromptingParameter), MB_ICONEXCLAMATION);
  SetFocus();
  SetSel(fault->position, fault->position + 1);
  return false;
}

// ---- The mask's keys

void TypedValueEdit::editMasked(const std::function<void(MaskedField&)>& change) {
  const std::string text = GetWindowText();
  int start = 0, end = 0;
  GetSel(start, end);
  MaskedField field{mask(), text, start, end, anchor_, (GetStyle() & ES_READONLY) != 0, passed_};
  // An entry of a list need not follow the mask. Typing over it begins anew.
  if (text != mask().AlignToMask(text, ' ')) {
    field.text = mask().FormatText({}, kMaskPlaceholder);
    field.start = 0;
    field.end = mask().GetPositionCount();
  }
  // Taken after the swap above: a key that moves the caret but types nothing leaves the list's
  // entry in the window, though the field was given an empty mask.
  const std::string before = field.text;
  change(field);

  anchor_ = field.anchor;
  passed_ = field.passed;
  if (field.text != before) {
    // Replacing the selected text marks the field as modified, which Escape depends on in
    // onKeyDown. Setting the window's text would clear that mark.
    SetSel(0, -1, true);
    ReplaceSel(field.text);
  } else if (field.start == start && field.end == end) {
    return;
  }
  SetSel(field.start, field.end);
}

void TypedValueEdit::fixCaret() {
  editMasked([](MaskedField& field) { field.FixCaret(); });
}

intptr_t TypedValueEdit::onKeyDown(const Msg& m) {
  KeyEffect effect = KeyEffect::Done;
  editMasked([&](MaskedField& field) {
    effect = field.Press(uint16_t(m.wParam), GetHeldModifiers());
    // Copy takes the window's selection, which is still untouched here: editMasked writes the
    // field back after this function returns.
    if (effect == KeyEffect::Copy || effect == KeyEffect::Cut) Copy();
    if (effect == KeyEffect::Cut) field.Clear();
    if (effect == KeyEffect::Paste)
      if (const auto pasted = clipboard()->data(CF_UNICODETEXT)) field.Insert(*pasted);
  });
  if (effect == KeyEffect::Revert && GetModify()) {
    showText(revertText_);
    fixCaret();
    // Cleared, so that a second Escape reaches the dialog (WM_GETDLGCODE in OnMessage).
    SetModify(false);
  }
  if (effect != KeyEffect::Default) return 0;
  const intptr_t answer = CEdit::OnMessage(m);
  fixCaret();
  return answer;
}

// Control characters were keys before. What else they do to a plain field, as to erase a line, does not fit
// the mask; only Ctrl+A selects.
intptr_t TypedValueEdit::onCharacter(const Msg& m) {
  constexpr char32_t kSelectAll = 1;
  const char32_t c = char32_t(m.wParam);
  if (c == kSelectAll) return CEdit::OnMessage(m);
  if (!QMIsPrintable(c)) return 0;
  editMasked([&](MaskedField& field) {
    if (field.Type(c) == KeyEffect::Refused) MessageBeep();
  });
  return 0;
}

// Whoever selects towards the beginning goes on from there.
intptr_t TypedValueEdit::onButtonUp(const Msg& m) {
  const intptr_t answer = CEdit::OnMessage(m);
  editMasked([&](MaskedField& field) {
    // Dragging left from 5 to 2 selects 2 to 5 and makes the anchor 4, the last selected position.
    // Dragging right from 2 makes it 2.
    field.anchor = m.point().x < pressX_ ? field.end - 1 : field.start;
    field.FixCaret();
  });
  return answer;
}

intptr_t TypedValueEdit::OnMessage(const Msg& m) {
  if (!mask()) return CEdit::OnMessage(m);
  switch (m.id) {
    case WM_KEYDOWN: return onKeyDown(m);
    case WM_CHAR: return onCharacter(m);
    case WM_LBUTTONDOWN: pressX_ = m.point().x; break;
    case WM_LBUTTONUP: return onButtonUp(m);
    case WM_SETFOCUS:
      revertText_ = GetWindowText();
      SetModify(false);
      break;
    case WM_GETDLGCODE:  // Escape closes the dialog only while there is nothing to bring back.
      if (m.wParam == VK_ESCAPE && GetModify()) return CEdit::OnMessage(m) | DLGC_WANTALLKEYS;
  }
  return CEdit::OnMessage(m);
}

// ---- The combo box

void TypedValueCombo::SetupWindow() {
  // Keys reach the mask through the subclassed inner edit, which a combo box of the drop-down list
  // style does not have.
  if (!edit() || !field_.SubclassWindow(*edit())) status_ = 1;  // makes Setup fail
}

void TypedValueCombo::TypedValueComboEdit::showText(const std::string& text) {
  for (int row = 0; row < owner_.GetCount(); ++row)
    if (owner_.GetLBText(row) == text) {
      owner_.SetCurSel(row);
      return;
    }
  owner_.SetWindowText(text);
}

}  // namespace vr
