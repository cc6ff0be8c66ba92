// "Vantrel Report Gallery": how a new report begins.
#pragma once
#include "designer/experts/pages/preview_button.h"
#include "designer/experts/report_expert_info.h"
#include "dialogs/report-gallery.h"
#include "framework/dialogs/control_dialog.h"

namespace vr {

class CListCtrl;

class VReportGalleryDialog : public TDialog {
 public:
  explicit VReportGalleryDialog(CWnd* parent) : TDialog(parent, kTemplate) {}

  static constexpr ExpertKind kBlankReport = ExpertKind::Custom, kExistingReport = ExpertKind::AnotherReport;
  // What was chosen, after OK: the expert that is to make the report, or one of the two constants above.
  ExpertKind GetResult() const { return result_; }

 private:
  using enum reportGallery::Id;
  enum class Start { Expert, Blank, Existing };
  static constexpr ChoiceOf<Start> kStarts[] = {
      {kByExpert, Start::Expert}, {kBlank, Start::Blank}, {kExisting, Start::Existing}};

  void SetupDialog() override;
  void DoDataExchange(CDataExchange&) override;
  intptr_t OnMessage(const Msg&) override;

  CListCtrl& experts() const;
  void chooseStart();
  void chooseExpert();
  void showExpert();

  Start start_ = Start::Expert;
  int expert_ = 0;  // the row of the one that was chosen last
  ExpertKind result_ = kBlankReport;
  StylePreviewButton preview_{this, kPreview};
};

}  // namespace vr
