/*
 * Shows how a print run advances in a modeless window and hands the user's cancel to the output
 * target. The window and its listener share one lifetime, held by whoever keeps the returned
 * pointer.
 */
#include "output/print/print_progress_dialog.h"

#include "dialogs/print-progress.h"
#include "output/print/output_target.h"
#include "platform/window/application.h"

namespace vr {
namespace {

struct ShownPrinting {
  ShownPrinting(CWnd* parent, OutputTarget& target) : dialog(parent, target) {}
  // Runs after a failed Create too, when there may be no window.
  ~ShownPrinting() { dialog.DestroyWindow(); }
  PrintProgressDialog dialog;
  PrintProgressListener listener{&dialog};
};

}  // namespace

PrintProgressDialog::PrintProgressDialog(CWnd* parent, OutputTarget& target)
    : QMModelessDialog(printProgressDialog::kTemplate, parent), target_(target) {}

void PrintProgressDialog::SetStatusText(const std::string& text) {
  if (CWnd* item = GetDlgItem(printProgressDialog::kStatusText)) item->SetWindowText(text);
}

void PrintProgressDialog::SetCopyText(const std::string& text) {
  if (CWnd* item = GetDlgItem(printProgressDialog::kCopyText)) item->SetWindowText(text);
}

void PrintProgressDialog::SetLine(Line line, const std::string& text) {
  if (line == Line::Status) SetStatusText(text);
  if (line == Line::Copy) SetCopyText(text);
}

void PrintProgressDialog::OnCancel() {
  // Only the target is told; the window stays until the last holder lets go.
  target_.Cancel(true);
}

ProgressListener showPrintProgress(CWnd* parent, OutputTarget& target) {
  if (!hasDisplay()) return nullptr;
  auto shown = std::make_shared<ShownPrinting>(parent, target);
  if (!shown->dialog.Create()) return nullptr;
  shown->dialog.ShowWindow();
  // Points at the listener but shares ownership of the whole ShownPrinting, so dropping the last
  // copy destroys the window.
  return {shown, &shown->listener};
}

}  // namespace vr
