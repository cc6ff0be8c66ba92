// The "Cross-Tab Top N/Sort Expert": the first or last rows of a cross-tab by one of its summaries.
#pragma once
#include <span>

#include "designer/sorting/tabbed_sort_expert.h"
#include "dialogs/sort-order.h"
#include "framework/base/array.h"
#include "report/fields/summary_field.h"

namespace vr {

// Edits the options of the groups as the user goes along.
class CrossTabTopNExpert : public TabbedSortExpert {
 public:
  enum Template : uint16_t {
    AsDialog = crossTabSortExpert::kTemplate,
    AsPage = crossTabSortPage::kTemplate  // a page of another expert
  };
  // There is at least one group. Groups and summaries stay the caller's.
  CrossTabTopNExpert(CWnd* parent, Template as, QMOwnerArray<RDGroupOptions>& groups,
                     std::span<const SummaryOperands> summaries)
      : TabbedSortExpert(parent, as, 0), groups_(groups), summaries_(summaries) {}

 private:
  using enum crossTabSortExpert::Id;

  size_t getTabCount() const override { return size_t(groups_.GetSize()); }
  RDGroupOptions& getOptions(size_t tab) const override { return *groups_[int32_t(tab)]; }
  GroupSortType getType(size_t tab) const override;
  void showSummaries(size_t tab, GroupSortType) override;
  bool saveSummaries(size_t tab, GroupSortType) override;

  QMOwnerArray<RDGroupOptions>& groups_;
  std::span<const SummaryOperands> summaries_;
};

// False: there are no groups, or they are as they were.
bool RunCrossTabTopNExpert(CWnd* parent, QMOwnerArray<RDGroupOptions>& groups,
                           std::span<const SummaryOperands> summaries);

}  // namespace vr
