/*
 * Gathers what one cross-tab totals: the summaries that belong to it and are in use, and its row
 * and column groups from the outermost inwards. The constructor does all the work. It keeps a
 * reference to the cross-tab, which must therefore outlive it.
 */
#include "engine/totals/cross_tab_info.h"

#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/needs/grids.h"
#include "report/objects/report_object.h"

namespace vr {

DSCrossTabTotallerInfo::DSCrossTabTotallerInfo(const DSTotallerInfo& totaller, uint16_t level,
                                               RDReportObject& crossTab)
    : crossTab_(crossTab), level_(level) {
  const auto& fields = crossTab.GetReportDefinition()->GetFieldManager().GetFields(FieldKind::Summary);
  for (RDFieldDefinition* field : fields) {
    auto& summary = static_cast<RDSummaryFieldDefinition&>(*field);
    if (summary.GetCrossTab() != &crossTab || !summary.IsUsed()) continue;
    DSSummaryInfo& info = summaries_->Add(summary, totaller.GetStringCompare());
    if (info.IsPercentage()) info.SetFeed(SummaryFeed::None);  // It takes no values from records.
  }
  auto& contents = dynamic_cast<CrossTabContents&>(crossTab);
  for (Axis axis : kAxes) {
    const GroupOwner owner = axis == Axis::Rows ? GroupOwner::Row : GroupOwner::Column;
    // The first null from FindGroup ends the side. Levels count from 1, so index 0 becomes level
    // 1.
    for (uint8_t i = 0; const RDGroupOptions* options = contents.FindGroup(owner, i); ++i)
      groups_[axis].push_back(std::make_unique<DSGroupSubtotalInfo>(totaller, uint16_t(i + 1), *options));
  }
}

}  // namespace vr
