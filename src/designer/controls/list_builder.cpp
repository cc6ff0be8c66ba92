/*
 * Moves texts between the field of a combo box and its list, and keeps the Add and Remove buttons
 * enabled to match. Clicks arrive through the listeners that the buttons get here, and changes of
 * the list through OnListNotify() and OnListMessage(). Additions from the field and from the
 * drop-down list all end in AddText(), removals in RemoveCurrent(). The derived classes add a row
 * as soon as the drop-down list closes on it, and make Add the default button while the field has
 * the focus.
 */
#include "designer/controls/list_builder.h"

#include "platform/window/notifications.h"

namespace vr {

// ---- The buttons

VButtonEx& VListBuilderComboBox::CreateAddButton(uint16_t id) {
  // make() gives the new object no listener yet, so whatever happens to it in there goes unheard;
  // updateButtons() in SetAddButton() makes up for that.
  SetAddButton(&addButton_.make(GetOwnerDialog(), id));
  return *addButton_.get();
}

VButtonEx& VListBuilderComboBox::CreateRemoveButton(uint16_t id) {
  SetRemoveButton(&removeButton_.make(GetOwnerDialog(), id));
  return *removeButton_.get();
}

void VListBuilderComboBox::SetAddButton(VButtonEx* button) {
  addButton_.set(button, listenerFor([this] { AddEditText(); }));
  updateButtons();
}

void VListBuilderComboBox::SetRemoveButton(VButtonEx* button) {
  // The option is read at each click, so SetOptions() may also be called after the button is set.
  removeButton_.set(button, listenerFor([this] { RemoveCurrent(options_ & kRemovesIntoField); }));
  updateButtons();
}

ButtonListener VListBuilderComboBox::listenerFor(std::function<void()> onClick) {
  auto onCommand = [onClick](CWnd&, uint16_t code) {
    if (code == BN_CLICKED) onClick();
    // Lets VButtonEx pass the click on, by which the dialog hears of it.
    return false;
  };
  return {.OnButtonCommand = onCommand, .OnButtonAttached = [this](CWnd&) {
            updateButtons();
          }};
}

void VListBuilderComboBox::UpdateAddButton() {
  // Does nothing before the combo box has its window; SetupWindow() catches up then.
  if (*this && addButton_.get()) addButton_.get()->EnableWindow(GetList() && !GetWindowText().empty());
}

void VListBuilderComboBox::UpdateRemoveButton() {
  // Without a list ListGetCurSel() answers LB_ERR, which is negative, so the button is disabled.
  if (*this && removeButton_.get()) removeButton_.get()->EnableWindow(ListGetCurSel() >= 0);
}

void VListBuilderComboBox::updateButtons() {
  UpdateAddButton();
  UpdateRemoveButton();
}

// ---- Adding and removing

void VListBuilderComboBox::AddText(std::string_view text) {
  if (text.empty() || !list_.window()) return;
  const int found = list_.window()->FindStringExact(-1, text);
  // Inserting answers the new row, so both cases end with the text selected. Unlike adding, it
  // puts the text at row 0 even in a sorted list.
  ListSetCurSel(found >= 0 ? found : ListInsertString(0, text));
  SetWindowText("");
}

void VListBuilderComboBox::AddEditText() {
  AddText(GetWindowText());
}

void VListBuilderComboBox::AddComboItem(int index) {
  AddText(GetItemText(index));
}

void VListBuilderComboBox::RemoveCurrent(bool toEdit) {
  const int row = ListGetCurSel();
  if (row < 0) return;
  if (toEdit) {
    SetWindowText(GetListItemText(row));
    SetFocus();  // before the Remove button is disabled, which would pass the focus on
  }
  // Deleting answers how many rows are left. Of three rows, removing row 2 leaves 2 and selects
  // row 1; removing the only row gives -1, which selects nothing.
  const int left = ListDeleteString(row);
  ListSetCurSel(toEdit ? -1 : std::min(row, left - 1));
}

// ---- Events

void VListBuilderComboBox::SetupWindow() {
  VComboBoxEx::SetupWindow();
  updateButtons();
}

intptr_t VListBuilderComboBox::OnMessage(const Msg& m) {
  switch (m.id) {
    case WM_SETTEXT:
    case CB_ADDSTRING:
    case CB_DELETESTRING:
    case CB_DIR:
    case CB_INSERTSTRING:
    case CB_RESETCONTENT:
    case CB_SELECTSTRING:
    case CB_SETCURSEL: {
      // The base goes first, since the button depends on the text that the message leaves behind.
      const intptr_t answer = VComboBoxEx::OnMessage(m);
      UpdateAddButton();
      return answer;
    }
  }
  return VComboBoxEx::OnMessage(m);
}

bool VListBuilderComboBox::OnChildNotify(const Msg& m, intptr_t& answer) {
  // Typing is reported by this notification and does not come as one of the messages in
  // OnMessage().
  if (m.id == WM_COMMAND && m.code() == CBN_EDITCHANGE) UpdateAddButton();
  return VComboBoxEx::OnChildNotify(m, answer);
}

bool VListBuilderComboBox::OnListNotify(uint16_t code) {
  if (code == LBN_SELCHANGE) UpdateRemoveButton();
  if (code == LBN_DBLCLK && options_ & kDoubleClickEdits) RemoveCurrent(true);
  return false;
}

void VListBuilderComboBox::OnListMessage(const Msg& m) {
  // Changes made by the program send no LBN_SELCHANGE, so they are noticed by their messages,
  // after the list has carried them out.
  if (changesRowsOrSelection(m.id)) UpdateRemoveButton();
  if (m.id == WM_KEYDOWN && m.wParam == VK_DELETE && options_ & kDeleteKeyRemoves) OnDeleteKey();
}

void VListBuilderComboBox::OnDeleteKey() {
  // Leaves before the notification too: without a selection nothing changes that the dialog should
  // hear of.
  if (ListGetCurSel() < 0) return;
  RemoveCurrent(options_ & kRemovesIntoField);
  NotifyParent(*GetList(), LBN_SELCHANGE);  // The dialog would not hear of this change otherwise.
}

// ---- Adding what is chosen

// A click drops the list down with nothing chosen, so that closing it adds nothing; the text stays. This is
// done when the button is pressed, because its release goes to the dropped list.
intptr_t VEditComboBox::OnMessage(const Msg& m) {
  if (m.id != WM_LBUTTONDOWN) return VListBuilderComboBox::OnMessage(m);
  const intptr_t answer = VListBuilderComboBox::OnMessage(m);
  if (GetDroppedState() && GetCurSel() >= 0) {
    // Kept because choosing no row also clears the field.
    const std::string text = GetWindowText();
    SetCurSel(-1);
    SetWindowText(text);
  }
  return answer;
}

bool VEditComboBox::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id == WM_COMMAND && m.code() == CBN_CLOSEUP && GetList()) OnCloseUp();
  return VListBuilderComboBox::OnChildNotify(m, answer);
}

void VEditComboBox::OnCloseUp() {
  const int chosen = GetCurSel();
  if (chosen < 0) return;
  AddComboItem(chosen);
  const bool keepsText = GetOptions() & kKeepsChosenText;
  if (!keepsText) SetCurSel(-1);
  // This comes after AddComboItem(), which empties the field and thereby drops any text posted
  // earlier, such as the one posted for CBN_SELCHANGE.
  PostSetText(keepsText ? GetItemText(chosen) : "");
}

// ---- Add as the default button

bool VFieldComboBox::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id == WM_COMMAND && m.code() == CBN_SETFOCUS) takeDefault();
  if (m.id == WM_COMMAND && m.code() == CBN_KILLFOCUS) giveDefaultBack();
  return VEditComboBox::OnChildNotify(m, answer);
}

void VFieldComboBox::takeDefault() {
  auto* dialog = dynamic_cast<CDialog*>(GetOwnerDialog());
  // While an ID is saved it must not be overwritten: a second call would save the Add button as
  // the default to return to.
  if (!dialog || !addButton_.get() || savedDefault_) return;
  savedDefault_ = dialog->GetDefID();
  dialog->SetDefID(addButton_.get()->GetControlId());
}

void VFieldComboBox::giveDefaultBack() {
  // The exchange forgets the saved ID, so that it is given back once and the next focus can save
  // anew.
  if (auto id = std::exchange(savedDefault_, std::nullopt)) GetOwnerDialog()->SendMessage(DM_SETDEFID, *id);
}

}  // namespace vr
