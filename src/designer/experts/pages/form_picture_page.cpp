/*
 * Gives each section of the report a picture of its own. The combo box picks a section, and the
 * buttons load or remove the picture of that section. Both act directly on the settings that the
 * caller owns, so nothing has to be copied back. The preview is decoded anew from the settings
 * whenever the controls are updated.
 */
#include "designer/experts/expert_pages.h"
#include "designer/experts/pages/preview_button.h"
#include "designer/experts/pages/section_contents.h"
#include "dialogs/form-letter.h"

namespace vr {
namespace {

// The step "Form": a picture for each section.
class VFormLetterPicturePage : public VWizardPageDialog {
 public:
  VFormLetterPicturePage(CWnd* expert, ReportExpertInfo& settings)
      : VWizardPageDialog(kTemplate, expert), settings_(settings) {}

 private:
  using enum formLetterPicturePage::Id;

  bool OnInitDialog() override {
    // Fills the list and selects its first row before the base class takes over, so that content()
    // has something to index.
    contents_ = ListSectionContents(control<CComboBox>(kSection), settings_);
    preview_.Setup();
    return VWizardPageDialog::OnInitDialog();
  }
  void UpdateControls() override {
    const Block& picture = content().picture;
    preview_.SetBitmap(picture ? readDib(bytesOf(picture)) : std::nullopt);
    enable(kDelete, bool(picture));
    SendWizardCommand(GetParent(), settings_.IsComplete());
  }
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kAdd): AskForPicture(this, content().picture); return 0;
      case command(kDelete): content().picture = nullptr; return 0;
    }
    return VWizardPageDialog::OnMessage(m);
  }

  // Row n of the list belongs to contents_[n], so a row has to be selected whenever this is
  // called.
  ExpertSectionContent& content() const { return *contents_[size_t(selectedRow(kSection))]; }

  ReportExpertInfo& settings_;
  std::vector<ExpertSectionContent*> contents_;
  StylePreviewButton preview_{this, kPicture};
};

}  // namespace

VWizardPageDialog* makeExpertFormPage(CWnd* expert, ReportExpertInfo& settings) {
  return new VFormLetterPicturePage(expert, settings);
}

}  // namespace vr
