/*
 * Connects a combo box with the list it feeds, and puts texts into its field so that they end up
 * selected. The list operations go to the attached list and answer LB_ERR while it has no window.
 * A text can be set at once, or kept in postedText_ until a posted message fetches it; setting one
 * at once discards the one that waits.
 */
#include "designer/controls/list_combo_box.h"

#include "framework/dialogs/private_messages.h"

namespace vr {

VListBoxEx& VComboBoxEx::CreateList(uint16_t id) {
  SetList(&list_.make(GetOwnerDialog(), id));
  return *list_.get();
}

void VComboBoxEx::SetList(VListBoxEx* list) {
  list_.set(list, {.OnListNotify = [this](uint16_t code) { return OnListNotify(code); },
                   .OnListMessage = [this](const Msg& m, intptr_t) { OnListMessage(m); },
                   .OnListAttached =
                       [this] {
                         OnListAttached();
                       }});
  // The list may have had its window before it was attached, and then its own OnListAttached does
  // not come any more.
  OnListAttached();
}

// ---- The list

int VComboBoxEx::sendToList(uint32_t message, int row, intptr_t argument) const {
  VListBoxEx* list = list_.window();
  return list ? int(list->SendMessage(message, uintptr_t(row), argument)) : LB_ERR;
}

std::string VComboBoxEx::GetListItemText(int index) const {
  std::string text;
  ListGetText(index, text);
  return text;
}

int VComboBoxEx::ListAddString(std::string_view text) {
  return list_.window() ? list_.window()->AddString(text) : LB_ERR;
}

int VComboBoxEx::ListInsertString(int index, std::string_view text) {
  return list_.window() ? list_.window()->InsertString(index, text) : LB_ERR;
}

int VComboBoxEx::ListSelectString(int after, std::string_view start) {
  return list_.window() ? list_.window()->SelectString(after, start) : LB_ERR;
}

int VComboBoxEx::ListFindString(int after, std::string_view start) const {
  return list_.window() ? list_.window()->FindString(after, start) : LB_ERR;
}

int VComboBoxEx::ListShowWindow(bool show) {
  if (!list_.window()) return LB_ERR;
  list_.window()->ShowWindow(show);
  return 0;
}

// ---- The text

void VComboBoxEx::PostSetText(std::string_view text) {
  // A second call before the message arrives replaces the text. The first message then sets the
  // newer text, and the second finds none and does nothing.
  postedText_ = text;
  PostMessage(QM_COMBO_SET_TEXT);
}

// Whoever posts the message may have it posted again `repeats` times first. PostSetText asks for none.
void VComboBoxEx::setPostedText(uintptr_t repeats) {
  if (repeats > 0) return PostMessage(QM_COMBO_SET_TEXT, repeats - 1);
  // The text is taken out first, because SetWindowText() leads back to OnMessage(), which resets
  // postedText_.
  if (auto text = std::exchange(postedText_, std::nullopt)) SetWindowText(*text);
}

intptr_t VComboBoxEx::OnMessage(const Msg& m) {
  switch (m.id) {
    case QM_COMBO_SET_TEXT: setPostedText(m.wParam); return 0;
    case WM_SETTEXT: {
      postedText_.reset();
      const intptr_t answer = TDialogComboBox::OnMessage(m);
      // From 0 to -1 is the whole text.
      SetEditSel(0, -1);
      return answer;
    }
  }
  return TDialogComboBox::OnMessage(m);
}

bool VComboBoxEx::OnChildNotify(const Msg& m, intptr_t& answer) {
  // At this notification the combo box has yet to put the chosen text into its field, so text and
  // selection are set by a later message.
  if (m.id == WM_COMMAND && m.code() == CBN_SELCHANGE && GetCurSel() >= 0)
    PostSetText(GetItemText(GetCurSel()));
  return TDialogComboBox::OnChildNotify(m, answer);
}

}  // namespace vr
