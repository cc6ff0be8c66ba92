/*
 * Rearranges a dialog's anchored controls when its size changes, and saves and validates its
 * values on OK and Apply. OnInitDialog records the starting sizes for the later size messages; OK
 * ends the dialog after success, while Apply leaves it open and unmodified.
 */
#include "framework/dialogs/dialog.h"

#include "platform/window/property_sheet.h"

namespace vr {

void CNSFlexDialog::AddLayoutControl(uint16_t id, QMHorzAnchor across, QMVertAnchor down, bool atEnd) {
  layout_.Add({id, across, down}, atEnd);
}

void CNSFlexDialog::SetModified(bool modified) {
  modified_ = modified;
  if (CWnd* apply = GetDlgItem(ID_APPLY_NOW)) apply->EnableWindow(modified);
}

bool CNSFlexDialog::OnInitDialog() {
  DialogBase::OnInitDialog();  // always answers true
  if (layout_.IsEmpty()) return true;
  // The whole window is measured here, as minTrackSize includes the frame; the layout gets the
  // client size, which is what WM_SIZE reports.
  minimumSize_ = GetWindowRect().size();
  layout_.SetInitialSize(GetClientRect().size());
  SetModified(false);  // Without anchored controls, the Apply button begins as its template says.
  return true;
}

void CNSFlexDialog::OnOK() {
  if (UpdateData(true) && ValidateChanges(applyContext_)) EndDialog(IDOK);
}

void CNSFlexDialog::OnApplyNow() {
  if (UpdateData(true) && ValidateChanges(applyContext_)) SetModified(false);
}

intptr_t CNSFlexDialog::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(ID_APPLY_NOW): OnApplyNow(); return 0;
    case WM_SIZE:
      if (m.wParam != SIZE_MINIMIZED) layout_.Resize({m.point().x, m.point().y});
      break;
    case WM_GETMINMAXINFO:
      if (!layout_.IsEmpty()) reinterpret_cast<MINMAXINFO*>(m.lParam)->minTrackSize = minimumSize_;
      break;
  }
  return DialogBase::OnMessage(m);
}

}  // namespace vr
