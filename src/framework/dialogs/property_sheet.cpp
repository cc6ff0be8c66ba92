#include "framework/dialogs/property_sheet.h"

#include "framework/app/message.h"
#include "platform/window/application.h"
#include "platform/window/style.h"
#include "text_ids.h"

namespace vr {

QMPropertySheet::QMPropertySheet(uint16_t caption, CWnd* parent, int selectPage)
    : DialogBase(caption, parent, selectPage) {
  ShowApplyButton(false);
}
QMPropertySheet::QMPropertySheet(std::string_view caption, CWnd* parent, int selectPage)
    : DialogBase(caption, parent, selectPage) {
  ShowApplyButton(false);
}

void QMPropertySheet::ShowApplyButton(bool show) {
  flags = show ? flags & ~PSH_NOAPPLYNOW : flags | PSH_NOAPPLYNOW;
}

int QMPropertySheet::indexOfStartPage() const {
  for (int i = 0; i < GetPageCount(); ++i)
    if (GetPage(i)->templateId() == startPage_) return i;
  return 0;
}

int QMPropertySheet::DoModal() {
  if (startPage_) SetActivePage(indexOfStartPage());
  return DialogBase::DoModal();
}

bool QMPropertySheet::OnInitDialog() {
  bool focusFree = DialogBase::OnInitDialog();
  if (auto help = QMLoadString(textId::helpButton)) setText(IDHELP, *help);
  ArrangeButtons();
  return focusFree;
}

// Only a modal sheet shows buttons.
void QMPropertySheet::ArrangeButtons() {
  CWnd* ok = GetDlgItem(IDOK);
  if (!ok || !(ok->GetStyle() & WS_VISIBLE)) return;
  if (arrangement_ == ButtonArrangement::Standard) return;

  const Rect page = placeOfPages();
  // On the left, the row begins one frame's width before the pages.
  const int leftOfOk = ok->GetWindowRectInParent().left - page.left;
  const int shift = arrangement_ == ButtonArrangement::Left
                        ? GetSystemMetrics(SM_CXDLGFRAME) + leftOfOk
                        : (leftOfOk + control(IDHELP).GetWindowRectInParent().right - page.right) / 2;
  for (uint16_t id : {IDOK, IDCANCEL, ID_APPLY_NOW, IDHELP})
    control(id).MoveWindow(control(id).GetWindowRectInParent().moved({-shift, 0}));
}

intptr_t QMPropertySheet::OnMessage(const Msg& m) {
  switch (m.key()) {
    case WM_SIZE: ArrangeButtons(); break;  // A page may have needed more room.
    case WM_CONTEXTMENU: {  // Those of the pages end here. Only those of the sheet's buttons go on.
      CWnd* window = windowFrom(HWND(m.wParam));
      uint16_t id = window && window->GetParent() == this ? window->GetDlgCtrlID() : 0;
      if (id != IDOK && id != IDCANCEL && id != IDHELP) return 0;
      break;
    }
  }
  return DialogBase::OnMessage(m);
}

}  // namespace vr
