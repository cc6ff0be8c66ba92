#include "framework/controls/combo_boxes.h"

#include "framework/dialogs/private_messages.h"
#include "platform/base/text.h"
#include "platform/window/application.h"
#include "platform/window/picture.h"

namespace vr {

void QMToolTipComboBox::OnDropDown() {
  if (!list_ && !(GetStyle() & (CBS_OWNERDRAWFIXED | CBS_OWNERDRAWVARIABLE)))
    list_.SubclassWindow(*dropDownList());
}

// ---- The extent

int QMComboBox::MeasureText(std::string_view text) const {
  return rowWidthIn(*this, text);
}

void QMComboBox::RecalcExtent() {
  widths_.clear();
  for (int row = 0, count = GetCount(); row < count; ++row) widths_.add(GetItemTextWidth(row));
  SetHorizontalExtent(widths_.widest());
}

void QMComboBox::OnDropDown() {
  if (autoExtent_ && remeasure_) RecalcExtent();
  if (autoExtent_) SetHorizontalExtent(widths_.widest());
  QMToolTipComboBox::OnDropDown();
}

intptr_t QMComboBox::OnMessage(const Msg& m) {
  switch (m.id) {
    case CB_ADDSTRING:
    case CB_INSERTSTRING: return OnAddString(m);
    case CB_DELETESTRING: return OnDeleteString(m);
    case CB_RESETCONTENT: return OnResetContent(m);
  }
  return QMToolTipComboBox::OnMessage(m);
}

intptr_t QMComboBox::OnAddString(const Msg& m) {
  intptr_t row = QMToolTipComboBox::OnMessage(m);
  if (row != CB_ERR && !remeasure_) widths_.add(MeasureText(reinterpret_cast<const char*>(m.lParam)));
  return row;
}

intptr_t QMComboBox::OnDeleteString(const Msg& m) {
  int row = int(m.wParam);
  if (row < 0 || row >= GetCount()) return CB_ERR;
  int width = remeasure_ ? GetItemTextWidth(row) : MeasureText(GetLBText(row));
  bool wasWidest = width == widths_.widest();
  widths_.remove(width);
  if (wasWidest) SetHorizontalExtent(widths_.widest());
  return QMToolTipComboBox::OnMessage(m);
}

intptr_t QMComboBox::OnResetContent(const Msg& m) {
  widths_.clear();
  SetHorizontalExtent(0);
  return QMToolTipComboBox::OnMessage(m);
}

// ---- Completing

bool QMAutoCompleteComboBox::PreTranslateMessage(const Msg& m) {
  if (m.id != WM_KEYDOWN) return QMComboBox::PreTranslateMessage(m);
  completing_ = m.wParam != VK_DELETE && m.wParam != VK_BACK;
  if (m.wParam == VK_RETURN) {
    tellOfEnter();
    return true;
  }
  if (m.wParam == VK_DOWN && GetKeyState(VK_CONTROL) >= 0 && !GetDroppedState()) {
    ShowDropDown();
    return true;
  }
  return QMComboBox::PreTranslateMessage(m);
}

void QMAutoCompleteComboBox::tellOfEnter() {
  const uint16_t id = GetDlgCtrlID();
  for (CWnd* owner = GetParent(); owner;) {
    HWND window = owner->handle();
    if (owner->SendMessage(QM_COMBO_ENTER, id) || !windowFrom(window)) return;  // Enter may have closed it.
    owner = owner->GetParent();
  }
}

bool QMAutoCompleteComboBox::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id == WM_COMMAND && m.code() == CBN_EDITUPDATE && completing_) OnEditUpdate();
  return QMComboBox::OnChildNotify(m, answer);
}

void QMAutoCompleteComboBox::OnEditUpdate() {
  std::string typed = GetWindowText();
  if (typed.empty() || SelectString(-1, typed) == CB_ERR) {
    SetCurSel(-1);  // empties the edit
    SetWindowText(typed);
  }
  SetEditSel(int(characterCount(typed)), -1);
}

}  // namespace vr
