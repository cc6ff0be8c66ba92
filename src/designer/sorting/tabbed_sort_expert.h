// What the Top N/Sort experts have in common: a tab for each group, on which the user chooses whether all
// groups are shown, or only the first or last ones by a summary. They are dialogs, or pages of another expert
// (CreateChild), which calls UpdateData before it reads what they edit.
#pragma once
#include "designer/controls/dialog_with_help.h"
#include "dialogs/sort-order.h"
#include "report/objects/group_options.h"

namespace vr {

// The derived class stores TopN as descending order by a summary, and BottomN as ascending order.
enum class GroupSortType { TopN, BottomN, All };

class TabbedSortExpert : public DialogWithHelp {
 protected:
  using enum groupSortExpert::Id;

  // There is at least one tab.
  TabbedSortExpert(CWnd* parent, uint16_t templateId, size_t firstTab)
      : DialogWithHelp(parent, templateId), tab_(firstTab) {}

  virtual size_t getTabCount() const = 0;
  virtual RDGroupOptions& getOptions(size_t tab) const = 0;
  virtual GroupSortType getType(size_t tab) const = 0;
  // Lists the summaries by which the groups can be ordered, and selects those in use.
  virtual void showSummaries(size_t tab, GroupSortType) = 0;
  // Takes over by what the groups are ordered. False: by no summary, so that all are shown.
  virtual bool saveSummaries(size_t tab, GroupSortType) = 0;
  virtual void dropSummaries(size_t tab) {}  // The user has chosen another type.

  size_t getTab() const { return tab_; }
  GroupSortType getChosenType() const;

  void SetupDialog() override;
  void UpdateControls() override;
  void DoDataExchange(CDataExchange&) override;
  intptr_t OnMessage(const Msg&) override;

 private:
  void showType(GroupSortType);
  void saveTab(CDataExchange&);
  void changeTab();

  size_t tab_;
  GroupSortType shownType_ = GroupSortType::All;
};

}  // namespace vr
