/*
 * Passes on what happens to a list, a button or a scroll bar to its listener. Commands go to the
 * listener first, which can end them there; messages of a list and scroll steps go to the control
 * first, so that the listener finds its new state.
 */
#include "designer/controls/listened_controls.h"

namespace vr {

int VListBoxEx::FindStringExact(int after, std::string_view text) const {
  if (!caseSensitive) return CListBox::FindStringExact(after, text);
  for (int count = GetCount(), tried = 0; tried < count; ++tried) {
    // With three rows and `after` 1 the order is 2, 0, 1; with -1 it is 0, 1, 2. An empty list
    // does not get here, so nothing is divided by 0.
    const int row = (std::max(after, -1) + 1 + tried) % count;
    if (GetText(row) == text) return row;
  }
  return LB_ERR;
}

intptr_t VListBoxEx::OnMessage(const Msg& m) {
  const HWND window = handle();
  const intptr_t answer = WithListener::OnMessage(m);  // This object may be gone afterwards.
  // Compares addresses without touching the object; tell() would read its listener_.
  if (windowFrom(window) == this) tell(&Listener::OnListMessage, m, answer);
  return answer;
}

bool VListBoxEx::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id == WM_COMMAND && tell(&Listener::OnListNotify, uint16_t(m.code()))) return true;
  return WithListener::OnChildNotify(m, answer);
}

bool changesRowsOrSelection(uint32_t message) {
  switch (message) {
    case LB_ADDSTRING:
    case LB_INSERTSTRING:
    case LB_DELETESTRING:
    case LB_RESETCONTENT:
    case LB_SETCURSEL:
    case LB_SELECTSTRING:
    case LB_DIR: return true;
  }
  return false;
}

bool VButtonEx::OnChildNotify(const Msg& m, intptr_t& answer) {
  if (m.id == WM_COMMAND && tell(&Listener::OnButtonCommand, *this, uint16_t(m.code()))) return true;
  return WithListener::OnChildNotify(m, answer);
}

bool VSpinScrollBar::OnChildNotify(const Msg& m, intptr_t& answer) {
  const bool taken = WithListener::OnChildNotify(m, answer);
  const uint16_t step = uint16_t(m.wParam);
  if ((m.id == WM_HSCROLL || m.id == WM_VSCROLL) && step != SB_THUMBTRACK && step != SB_ENDSCROLL)
    tell(&Listener::OnSpinChanged);
  return taken;
}

}  // namespace vr
