/*
 * Builds the definition of a value grid that sums one field by the group at a given level. The
 * grid takes its condition from the options of that group.
 */
#include "support/sums_by_group.h"

#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/fields/summary_field.h"
#include "support/orders_report.h"

namespace vr {

std::unique_ptr<RDValueGridDefinitionBase> sumsByGroup(RDReportDefinition& report, uint16_t level,
                                                       const char* field) {
  RDGroupAreaPair& group = *report.GetGroupAreaPair(level);
  RDFieldDefinition* summed = nullptr;
  RDSummaryFieldDefinition* sum = nullptr;
  // The order matters: the field found here is part of the key for the group's summary field,
  // which the grid then receives by reference.
  checkOrders(report.GetFieldManager().FindFieldByName(field, summed));
  checkOrders(report.GetFieldManager().GetGroupSummaryField(&group, {summed, vrSTSum}, sum));
  auto data = std::make_unique<RDGroupValueGridDefinition>(report);
  data->AddConditionOptions(group.GetGroupOptions());
  data->AddSummaryField(*sum);
  return data;
}

}  // namespace vr
