// A report over some rows, with cross-tabs.
#pragma once
#include "support/cross_tab.h"
#include "support/grid_text.h"
#include "totalled.h"

namespace vr {

class CrossTabbed : public Totalled {
 public:
  using Totalled::Totalled;

  // In the footer of the report, or of a group.
  RDCrossTabObject& show(const CrossTabShape& shape, uint16_t level = 0) {
    return addCrossTab(*definition().GetAreaPairForLevel(level)->GetArea(false).GetSections()[0], shape);
  }
  static void change(RDCrossTabObject& crossTab, Axis axis, size_t group,
                     const std::function<void(RDGroupOptions&)>& change) {
    auto& changed = static_cast<RDCrossTabGroup&>(*crossTab.GetDefinition().GetGroup(axis, group));
    RDGroupOptions options(changed.GetGroupOptions());
    change(options);
    changed.SetGroupOptions(options);
  }

  // The values of a group's cross-tab; null if it has none.
  Ref<DSCrossTabGrid> gridOf(const SubtotalHandle& group, const RDCrossTabObject& crossTab) {
    Ref<DSCrossTabGrid> grid;
    const DSCrossTabTotallerInfo* info = totaller().GetInfo().FindCrossTabTotallerInfo(crossTab);
    if (info) must(group->GetCrossTab(*info, grid));
    return grid;
  }
};

}  // namespace vr
