/*
 * Lets the user reorder the rows of a list with buttons and a scroll bar, and shows the selected
 * position and the count in two texts. Whatever is attached calls refresh() once it has its
 * window, and so does each setter, so the order of creation does not matter. refresh() derives the
 * state of all these controls from the list, and runs again after changes to its rows or
 * selection.
 */
#include "designer/controls/ordered_list_box.h"

namespace vr {

void VOrderedListBox::SetSpinBar(VSpinScrollBar* bar) {
  spin_.set(bar, {.OnSpinAttached = [this] { refresh(); },
                  .OnSpinChanged =
                      [this] {
                        OnSpinChanged();
                      }});
  refresh();
}

void VOrderedListBox::attachText(Attachment<VCounterText>& attachment, VCounterText* text) {
  attachment.set(text, {.OnCounterTextAttached = [this](CWnd&) {
                   refresh();
                 }});
  refresh();
}

void VOrderedListBox::attachButton(Attachment<VOrderedListButton>& attachment, VOrderedListButton* button,
                                   void (VOrderedListBox::*move)()) {
  auto onCommand = [this, move](CWnd&, uint16_t code) {
    if (code == BN_CLICKED) (this->*move)();
    return false;
  };
  attachment.set(button, {.OnButtonCommand = onCommand, .OnButtonAttached = [this](CWnd&) {
                            refresh();
                          }});
  refresh();
}

void VOrderedListBox::MoveItem(int from, int to) {
  if (std::min(from, to) < 0 || std::max(from, to) >= GetCount()) return;
  if (from != to) {
    // Keeps OnMessage() from refreshing in the middle of the move, when the row is missing from
    // the list.
    moving_ = true;
    const std::string text = GetText(from);
    const uintptr_t data = GetItemData(from);
    SetItemData(from, 0);  // Otherwise its owner would be told to free them.
    DeleteString(from);
    // `to` is the row's place in the finished list, so it needs no correction after the deletion:
    // moving 0 to 2 in A B C D leaves B C D, and then gives B C A D.
    SetItemData(InsertString(to, text), data);
    moving_ = false;
  }
  // With moving_ off again, this selection message brings the refresh for the whole move.
  SetCurSel(to);
}

void VOrderedListBox::OnSpinChanged() {
  MoveSelectedTo(spin_.get()->GetScrollPos());
  refresh();  // Without a selection the thumb goes back.
}

void VOrderedListBox::refresh() {
  if (!*this) return;
  const int count = GetCount(), selected = GetCurSel();
  const bool canGoUp = selected >= 1, canGoDown = selected >= 0 && selected < count - 1;
  if (VSpinScrollBar* spin = spin_.window()) {
    constexpr int kPages = 10;  // so many clicks beside the thumb lead through the list
    spin->EnableWindow(count > 0);
    spin->SetScrollRange(0, std::max(count - 1, 0));
    spin->lineStep = 1;
    // 25 rows give a page of 3. The added 1 keeps it from being 0 in lists of fewer than 10.
    spin->pageStep = count / kPages + 1;
    spin->EnableScrollBar((canGoUp ? 0 : ESB_DISABLE_LTUP) | (canGoDown ? 0 : ESB_DISABLE_RTDN));
    spin->ScrollBarSetPos(selected);
  }
  if (CWnd* up = up_.window()) up->EnableWindow(canGoUp);
  if (CWnd* down = down_.window()) down->EnableWindow(canGoDown);
  // Rows count from 0, but the user sees the first as 1.
  if (CWnd* text = position_.window()) text->SetWindowText(selected >= 0 ? std::to_string(selected + 1) : "");
  if (CWnd* text = count_.window()) text->SetWindowText(std::to_string(count));
}

void VOrderedListBox::SetupWindow() {
  VListBoxEx::SetupWindow();
  refresh();
}

intptr_t VOrderedListBox::OnMessage(const Msg& m) {
  if (moving_ || !changesRowsOrSelection(m.id)) return VListBoxEx::OnMessage(m);
  const intptr_t answer = VListBoxEx::OnMessage(m);
  refresh();
  return answer;
}

bool VOrderedListBox::OnChildNotify(const Msg& m, intptr_t& answer) {
  // A selection made by the user comes as this notification, not as one of the messages that
  // OnMessage() looks for. The controls are up to date before a listener or the dialog hears of
  // it.
  if (m.id == WM_COMMAND && m.code() == LBN_SELCHANGE) refresh();
  return VListBoxEx::OnChildNotify(m, answer);
}

}  // namespace vr
