// The step "Group": the fields by which the records are grouped, and the order of each group.
#pragma once
#include "designer/dragging/field_drag_list_box.h"
#include "designer/experts/pages/field_list_page.h"
#include "designer/grouping/group_choices.h"
#include "designer/grouping/named_group_controls.h"
#include "dialogs/report-expert.h"

namespace vr {

class ChooseGroupPageDialog : public FieldListPage {
 public:
  ChooseGroupPageDialog(CWnd* expert, ReportExpertInfo&);

 private:
  using enum expertGroupPage::Id;

  std::vector<RDFieldDefinition*> GetListedFields() const override;
  int AddEntry(RDFieldDefinition&, int place) override;
  void RemoveEntry(int row) override;
  void MoveEntry(int from, int to) override;

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  GroupWizardInfo* selectedGroup() const;
  FieldType fieldType() const;  // of the selected group
  void proposeSummaries(GroupWizardInfo&);
  void showGroup();
  void chooseForming(GroupForming);
  GroupForming chosenForming() const;
  void changeOthers();
  intptr_t dragNamedGroup(const VFieldDrag&, bool dropped);

  const GroupWizardInfo* shown_ = nullptr;  // whose options the controls show
  NamedGroupControls named_{this, kValue, kNamed};
  ControlObject<VFieldDragListBox> namedList_{this, kNamed};
};

}  // namespace vr
