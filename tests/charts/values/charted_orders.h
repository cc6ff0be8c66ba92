// Seven orders in a SQLite database, and the values that charts of them show, as SQL tells them. What fails
// here throws.
//
//   ChartedOrders report;
//   report.addGroup(report.field("O.Country"));
//   report.insertChart(0, report.ofGroups(0, 1));
//   CHECK(report.values() == report.sql("SELECT country, 'Sum of Amount', sum(cents) ..."));
#pragma once
#include <doctest/doctest.h>

#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/detail_value_grid.h"
#include "charts/data/group_value_grid.h"
#include "charts/values/drawings.h"
#include "engine/datasources/orders.h"

namespace vr {

class ChartedOrders : public Orders {
 public:
  using Data = std::unique_ptr<RDValueGridDefinitionBase>;

  ChartedOrders() { db.setReportCollation(definition().GetStringCompare()); }

  // ---- What a chart shows
  // The sum of the amounts by the groups below that level.
  Data ofGroups(uint16_t level, uint16_t groups);
  std::unique_ptr<RDDetailValueGridDefinition> ofDetails(RDFieldDefinition& value,
                                                         VRSummaryType operation = vrSTSum);
  void addCondition(RDDetailValueGridDefinition& data, std::string_view name,
                    VRSortDirection order = vrAscendingOrder);

  // Of the sums by country and city in rows, and by what was shipped in columns.
  Data ofCrossTab(GridLayout layout, bool subdivided);

  RDChartObject& insertChart(uint16_t level, Data data, bool inHeader = true);

  // A line for each value of each drawing: "Chile|Sum of Amount|24.00".
  std::string values();
  std::string sql(const std::string& select);  // the same of rows, whose last column counts cents
};

}  // namespace vr
