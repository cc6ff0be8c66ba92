// Charts of a report over orders: O.Amount by O.Country, O.City and whatever else it has. What fails here
// throws.
//
//   report.addGroup(report.field("O.Country"));
//   insertChart(report.definition(), 0, ofGroups(report.definition(), 0, 1));
//   CHECK(valuesOf(*reader) == "Chile|Sum of Amount|24.00\n");
#pragma once
#include <doctest/doctest.h>

#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/detail_value_grid.h"
#include "charts/data/group_value_grid.h"
#include "charts/values/drawings.h"
#include "support/test_report.h"

namespace vr {

// ---- What a chart shows
using ChartData = std::unique_ptr<RDValueGridDefinitionBase>;
ChartData ofGroups(RDReportDefinition&, uint16_t level, uint16_t groups);  // those below the level
std::unique_ptr<RDDetailValueGridDefinition> ofDetails(RDReportDefinition&, RDFieldDefinition& value,
                                                       VRSummaryType operation = vrSTSum);
void addCondition(RDReportDefinition&, RDDetailValueGridDefinition&, std::string_view name,
                  VRSortDirection order);
// Of countries and what was shipped, or of countries and cities on the same side.
ChartData ofCrossTab(RDReportDefinition&, GridLayout, bool subdivided);

// In the header or the footer of the level.
RDChartObject& insertChart(RDReportDefinition&, uint16_t level, ChartData, bool inHeader = true);

// A line for each value of each drawing, from where the reader stands to the end.
std::string valuesOf(DSRecordReader&);
std::string amountOfCents(double cents);

}  // namespace vr
