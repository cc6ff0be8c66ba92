// The step "Total": the summaries of each group, and which of them stand at the end of the report too.
#pragma once
#include "designer/experts/pages/field_list_page.h"
#include "designer/fields/field_combo_box.h"
#include "dialogs/report-expert.h"
#include "platform/window/tab.h"

namespace vr {

class ChooseTotalPageDialog : public FieldListPage {
 public:
  ChooseTotalPageDialog(CWnd* expert, ReportExpertInfo&);  // There is at least one group.

 private:
  using enum expertTotalPage::Id;

  std::vector<RDFieldDefinition*> GetListedFields() const override;
  bool CanAdd(const RDFieldDefinition&) const override;
  int AddEntry(RDFieldDefinition&, int place) override;
  void RemoveEntry(int row) override;
  void MoveEntry(int from, int to) override;

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  bool OnMayLeave() override { return UpdateData(true); }

  QMOwnerArray<GroupWizardSortItem>& summaries() const { return settings_.groups[group_]->summaries; }
  GroupWizardSortItem* selectedSummary() const;
  void showSummary();
  void listPercentages();
  void chooseGroup();
  void chooseOperation();
  void chooseSecond();
  void choosePercentage();
  void replaceShown(const SummaryOperands&);

  int32_t group_ = 0;
  GroupWizardSortItem* shown_ = nullptr;  // what the controls show
  ControlObject<CTabCtrl> tabs_{this, kTabs};
  VFieldTreeFiller fields_{FieldListing::RecordFields, {.cubeFields = true}};
  FieldComboBox second_{this, kSecond};
};

}  // namespace vr
