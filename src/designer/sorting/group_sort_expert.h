// The "Top N/Sort Group Expert": groups by their summaries, all of them in an order, or the first or last
// ones.
#pragma once
#include "designer/controls/drop_down_picks.h"
#include "designer/experts/group_wizard.h"
#include "designer/sorting/tabbed_sort_expert.h"
#include "dialogs/sort-order.h"

namespace vr {

// Edits the groups as the user goes along.
class GroupSortExpert : public TabbedSortExpert {
 public:
  enum Template : uint16_t {
    AsDialog = groupSortExpert::kTemplate,
    AsPage = groupSortPage::kTemplate  // a page of another expert
  };
  // There is at least one group. The groups stay the caller's.
  GroupSortExpert(CWnd* parent, Template as, QMOwnerArray<GroupWizardInfo>& groups, size_t firstTab = 0)
      : TabbedSortExpert(parent, as, firstTab), groups_(groups) {}
  bool PreTranslateMessage(const Msg&) override;

 private:
  using enum groupSortExpert::Id;

  size_t getTabCount() const override { return size_t(groups_.GetSize()); }
  RDGroupOptions& getOptions(size_t tab) const override { return groups_[int32_t(tab)]->options; }
  GroupSortType getType(size_t tab) const override;
  void showSummaries(size_t tab, GroupSortType) override;
  bool saveSummaries(size_t tab, GroupSortType) override;
  void dropSummaries(size_t tab) override;

  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  QMOwnerArray<GroupWizardSortItem>& summaries() const { return groups_[int32_t(getTab())]->summaries; }
  GroupWizardSortItem* sortedAt(int row) const;  // null: there is no such row
  void addSorted(GroupWizardSortItem&);
  void addChosen();
  void remove();

  QMOwnerArray<GroupWizardInfo>& groups_;
  DropDownPicks picks_{kSummary};
};

// Has the user sort the report's groups by their summaries; the summary that is given, if any, is sorted by
// at first. False: the user has cancelled or changed nothing, or no group has a summary.
bool RunGroupSortExpert(CWnd* parent, RDReportDefinition&, const RDFieldDefinition* summary = nullptr);

// The same for groups of the caller's. False: there are none, or they are as they were.
bool RunTopNSortDialog(CWnd* parent, QMOwnerArray<GroupWizardInfo>&);

}  // namespace vr
