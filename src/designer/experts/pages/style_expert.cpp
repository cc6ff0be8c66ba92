/*
 * Runs the dialog in which the user picks a report style. The dialog works on its own copy of the
 * style number, which follows the selection in the list. The caller's number is overwritten only
 * after OK.
 */
#include "designer/experts/pages/style_expert.h"

#include "designer/controls/dialog_with_help.h"
#include "designer/experts/pages/style_list.h"
#include "dialogs/report-style.h"
#include "report/commands/fields/experts.h"

namespace vr {
namespace {

class ReportStyleExpertDialog : public DialogWithHelp {
 public:
  ReportStyleExpertDialog(CWnd* parent, int32_t style) : DialogWithHelp(parent, kTemplate), style(style) {}

  int32_t style;

 private:
  using enum styleExpert::Id;

  void SetupDialog() override {
    DialogWithHelp::SetupDialog();
    styles_.ShowStyle(style);
  }
  void UpdateControls() override {
    // No selection keeps the last style, and an unchanged one needs no new preview.
    if (styles_.GetCurSel() < 0 || styles_.GetCurSel() == style) return;
    style = styles_.GetCurSel();
    styles_.ShowPreview();
  }

  ReportStyleList styles_{this};
};

}  // namespace

bool RunReportStyleExpert(CWnd* parent, int32_t& style) {
  ReportStyleExpertDialog dialog(parent, style);
  if (dialog.DoModal() != IDOK) return false;
  style = dialog.style;
  return true;
}

// Cancelling is no error: the code is 0 in either case, and accepted tells the difference.
ErrorCode runStyleExpert(CWnd* parent, int32_t& style, bool& accepted) {
  accepted = RunReportStyleExpert(parent, style);
  return 0;
}

}  // namespace vr
