// A cross-tab in a section of any report, by the names of its fields. What fails here throws.
//
//   TestReport report;
//   RDCrossTabObject& sales = addCrossTab(report.details(), {.rows = {"Customers.Country", "Customers.Name"},
//                                                            .columns = {{"Orders.Ordered", kMonthly}},
//                                                            .summaries = {{"Orders.Amount", vrSTAverage}}});
//   sales.GetStyle().options.indentRowLabels = true;
//   sales.Layout();
#pragma once
#include "engine/grids/object/cross_tab_object.h"

namespace vr {

struct CrossTabGroup {
  CrossTabGroup(const char* field, int32_t condition = 0, VRSortDirection order = vrAscendingOrder)
      : field(field), condition(condition), order(order) {}
  std::string field;
  int32_t condition;
  VRSortDirection order;
};

struct CrossTabSummary {
  CrossTabSummary(const char* field, VRSummaryType operation = vrSTSum, uint16_t parameter = 0,
                  const char* second = nullptr)
      : field(field), operation(operation), parameter(parameter), second(second ? second : "") {}
  std::string field;
  VRSummaryType operation;
  uint16_t parameter;
  std::string second;
};

struct CrossTabShape {
  std::vector<CrossTabGroup> rows, columns;  // outermost first
  std::vector<CrossTabSummary> summaries;
};

RDCrossTabObject& addCrossTab(RDSection&, const CrossTabShape&, Point at = {});

}  // namespace vr
