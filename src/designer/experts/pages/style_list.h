// The list of the ten report styles in a dialog, beside a picture of the selected one.
#pragma once
#include "designer/experts/pages/preview_button.h"
#include "dialogs/report-expert.h"
#include "framework/dialogs/dialog_items.h"

namespace vr {

class ReportStyleList : public TDialogListBox {
 public:
  explicit ReportStyleList(CWnd* dialog) : TDialogListBox(dialog, kStyles), preview_(dialog, kPreview) {}

  void ShowStyle(int32_t style);  // lists them, when the dialog has got its window
  void ShowPreview();             // after another one was selected

 private:
  using enum expertStylePage::Id;

  StylePreviewButton preview_;
};

}  // namespace vr
