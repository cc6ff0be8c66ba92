/*
 * Writes the progress texts into the items of the window and passes a cancel on to the export.
 * BeginBusy and EndBusy come in pairs around the work.
 */
#include "output/export/job/progress_dialog.h"

#include "output/print/output_target.h"

namespace vr {

ExportProgressDialog::ExportProgressDialog(CWnd* parent, OutputTarget& exported)
    : QMModelessDialog(kTemplate, parent), exported_(exported) {}

void ExportProgressDialog::setLine(uint16_t id, const std::string& text) {
  if (CWnd* item = GetDlgItem(id)) item->SetWindowText(text);
}

void ExportProgressDialog::SetLine(Line line, const std::string& text) {
  switch (line) {
    case Line::Status: return SetStatusText(text);
    case Line::Current: return SetCurrentText(text);
    case Line::Total: return SetTotalText(text);
    case Line::Percent: return SetPercentText(text);
    case Line::Copy: return;
  }
}

void ExportProgressDialog::BeginBusy() {
  isBusy_ = true;
  EnableOwner(false);
  SetCursor(CursorKind::Wait);
}

void ExportProgressDialog::EndBusy() {
  // A second call, or one without a BeginBusy before it, must not touch the cursor or the owner.
  if (!std::exchange(isBusy_, false)) return;
  SetCursor(CursorKind::Arrow);
  GiveOwnerBack();
}

void ExportProgressDialog::OnCancel() {
  exported_.Cancel(true);
}

}  // namespace vr
