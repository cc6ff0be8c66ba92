/*
 * Moves anchored controls by their share of the dialog's growth. SetInitialSize sets the size to
 * compare with, and the first Resize after it captures the controls' places.
 */
#include "framework/dialogs/dialog_layout.h"

#include <algorithm>

namespace vr {

void QMDialogLayout::Add(const QMLayoutItem& item, bool atEnd) {
  items_.insert(atEnd ? items_.end() : items_.begin(), item);
}

void QMDialogLayout::SetInitialSize(Size client) {
  initial_ = client;
  captured_ = false;
}

bool QMDialogLayout::CaptureControls() {
  for (auto& item : items_) {
    CWnd* control = dialog_.GetDlgItem(item.id);
    // Places noted so far do no harm: captured_ stays false, and the next Resize starts again from
    // the first item.
    if (!control) return false;
    item.captured = control->GetWindowRectInParent();
  }
  return true;
}

void QMDialogLayout::Resize(Size client) {
  if (initial_ == Size{}) return;
  if (!captured_) captured_ = CaptureControls();
  if (!captured_) return;
  const double wider = std::max(0, client.cx - initial_.cx), higher = std::max(0, client.cy - initial_.cy);
  // Each place is reckoned from the captured one, so rounding does not add up over many resizes.
  // If the dialog grows from 300 to 400, Stretch moves the right edge by 100 and Move both edges.
  for (auto& [id, across, down, from] : items_)
    if (CWnd* control = dialog_.GetDlgItem(id))
      control->MoveWindow({from.left + int(across.leading * wider), from.top + int(down.leading * higher),
                           from.right + int(across.trailing * wider),
                           from.bottom + int(down.trailing * higher)});
}

}  // namespace vr
