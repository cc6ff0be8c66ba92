#include "viewer/bar_with_boxes.h"

using namespace vr;

// A separator with the box's id keeps the room between the buttons, and placeBoxes moves the box there.
void BarWithBoxes::AddBox(CWnd& box, uint16_t id, int width, uint32_t style) {
  AddButton({.command = id, .style = TBSTYLE_SEP, .width = width});
  box.CreateEx(0, box.windowClass(), "", WS_CHILD | WS_VISIBLE | WS_TABSTOP | style, {}, this, id);
}

void BarWithBoxes::placeBoxes() {
  TBBUTTON button;
  Rect place;
  for (int i = 0; GetButton(i, button); ++i) {
    // Only the separators of boxes have a width of their own.
    CWnd* const box = button.width ? GetDlgItem(button.command) : nullptr;
    if (box && GetItemRect(i, place) && box->GetWindowRectInParent() != place) box->MoveWindow(place);
  }
}

intptr_t BarWithBoxes::OnMessage(const Msg& m) {
  const intptr_t answer = CToolBarCtrl::OnMessage(m);
  if (m.id == WM_SIZE) placeBoxes();
  return answer;
}
