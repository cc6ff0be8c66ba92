#include "designer/experts/expert_pages.h"
#include "designer/experts/pages/group_changes.h"
#include "designer/fields/field_list_item.h"
#include "dialogs/report-expert.h"
#include "framework/app/message.h"
#include "platform/window/controls.h"
#include "report/fields/field_definition.h"
#include "text_ids.h"

namespace vr {
namespace {

// The step "Drill": which groups and whether the details are shown before somebody drills down.
class VReportExpertDrillPage : public VWizardPageDialog {
 public:
  VReportExpertDrillPage(CWnd* expert, ReportExpertInfo& settings)
      : VWizardPageDialog(kTemplate, expert), settings_(settings) {}

 private:
  using enum expertDrillPage::Id;

  bool OnInitDialog() override {
    FollowFields(settings_);
    listSections();
    return VWizardPageDialog::OnInitDialog();
  }
  intptr_t OnMessage(const Msg& m) override {
    if (m.key() != command(kSections, LBN_SELCHANGE)) return VWizardPageDialog::OnMessage(m);
    toggle(selectedRow(kSections));
    listSections();
    return 0;
  }

  // How many groups have sections. From the first one on that only sorts the records, none has.
  int32_t countGroups() const {
    const auto onlySorts = [](auto& group) {
      return group->summaries.IsEmpty() && !group->existing;
    };
    return int32_t(std::ranges::find_if(settings_.groups, onlySorts) - settings_.groups.begin());
  }
  bool& shown(int32_t row) {
    return row < countGroups() ? settings_.groups[row]->shown : settings_.detailShown;
  }

  void listSections() {
    auto& list = control<CListBox>(kSections);
    list.ResetContent();
    const auto add = [&](bool isShown, const std::string& name) {
      list.AddString(QMFormatMessage(isShown ? textId::showItem : textId::hideItem, name).value_or(""));
    };
    for (int32_t row = 0; row < countGroups(); ++row)
      add(shown(row), FieldDisplayName(*settings_.groups[row]->options.GetConditionField(), true));
    // The fourth of the sections' names is "Details".
    add(settings_.detailShown, QMFormatMessage(textId::sectionNames + 3, "").value_or(""));
  }

  // What lies around something that is shown is shown too.
  void toggle(int32_t chosen) {
    if (chosen < 0) return;
    const bool show = !shown(chosen);
    shown(chosen) = show;
    const int32_t first = show ? 0 : chosen, end = show ? chosen : countGroups() + 1;
    for (int32_t row = first; row < end; ++row) shown(row) = show;
  }

  ReportExpertInfo& settings_;
};

}  // namespace

VWizardPageDialog* makeExpertDrillPage(CWnd* expert, ReportExpertInfo& settings) {
  return new VReportExpertDrillPage(expert, settings);
}

}  // namespace vr
