/*
 * A wizard page that writes into the expert's settings as the user acts, so it has nothing left to
 * store when it is left. UpdateControls notices a newly selected style, the title is taken at each
 * change of its box, and the picture comes from a dialog of its own.
 */
#include "designer/experts/expert_pages.h"
#include "designer/experts/pages/section_contents.h"
#include "designer/experts/pages/style_list.h"
#include "dialogs/report-expert.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

// The step "Style": the look of the report, its title and a logo.
class ChooseStylePageDialog : public VWizardPageDialog {
 public:
  ChooseStylePageDialog(CWnd* expert, ReportExpertInfo& settings)
      : VWizardPageDialog(kTemplate, expert), settings_(settings) {}

 private:
  using enum expertStylePage::Id;
  static constexpr int kLongestTitle = 80;

  bool OnInitDialog() override {
    styles_.Setup();
    styles_.ShowStyle(settings_.styleIndex);
    return VWizardPageDialog::OnInitDialog();
  }
  // A longer title stays as it is until somebody changes it.
  void DoDataExchange(CDataExchange& x) override {
    VWizardPageDialog::DoDataExchange(x);
    if (x.save) return;
    control<CEdit>(kTitle).LimitText(kLongestTitle);
    // Until a title is chosen, the box shows the one from the document's summary.
    std::string title = settings_.title ? *settings_.title : settings_.document->GetSummaryTitle();
    DDX_Text(x, kTitle, title);
  }
  void UpdateControls() override {
    // Only a real change of row goes on. Without a selection, -1, the style stays as it was.
    if (styles_.GetCurSel() < 0 || styles_.GetCurSel() == settings_.styleIndex) return;
    settings_.styleIndex = styles_.GetCurSel();
    styles_.ShowPreview();
  }
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kTitle, EN_CHANGE): takeTitle(); return 0;
      case command(kPicture): AskForPicture(this, settings_.logoPicture); return 0;
    }
    return VWizardPageDialog::OnMessage(m);
  }

  // Filling the box is no choice of a title.
  void takeTitle() {
    const std::string title = text(kTitle);
    // While no title is chosen, a text equal to the summary's is ignored. Once there is one, each
    // change counts, even back to the summary's title or to an empty text.
    if (settings_.title || title != settings_.document->GetSummaryTitle()) settings_.title = title;
  }

  ReportExpertInfo& settings_;
  ReportStyleList styles_{this};
};

}  // namespace

VWizardPageDialog* makeExpertStylePage(CWnd* expert, ReportExpertInfo& settings) {
  return new ChooseStylePageDialog(expert, settings);
}

}  // namespace vr
