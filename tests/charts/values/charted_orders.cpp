/*
 * Charts the amounts of orders and offers the same figures from SQL, so that a test can compare
 * two strings. The data made by ofGroups, ofDetails or ofCrossTab moves into a chart through
 * insertChart; values then opens a reader of its own and writes a line for each value it finds,
 * while sql writes its rows in the same form.
 */
#include "charts/values/charted_orders.h"

#include "report/sources/data_source_manager.h"
#include "support/cross_tab.h"

namespace vr {
namespace {

// Takes cents and gives units with two decimals: 2400 becomes "24.00".
std::string amount(double cents) {
  char text[40];
  std::snprintf(text, sizeof text, "%.2f", cents / 100);
  return text;
}

}  // namespace

ChartedOrders::Data ChartedOrders::ofGroups(uint16_t level, uint16_t groups) {
  auto data = std::make_unique<RDGroupValueGridDefinition>(definition());
  for (uint16_t i = 0; i < groups; ++i)
    data->AddConditionOptions(definition().GetGroupAreaPair(uint16_t(level + i))->GetGroupOptions());
  data->AddSummaryField(summary(field("O.Amount"), uint16_t(level + groups)));
  return data;
}

// The new summary field belongs to the field manager once it is adopted. The data only gets a
// reference to it.
std::unique_ptr<RDDetailValueGridDefinition> ChartedOrders::ofDetails(RDFieldDefinition& value,
                                                                      VRSummaryType operation) {
  auto data = std::make_unique<RDDetailValueGridDefinition>(definition());
  auto made = std::make_unique<RDSummaryFieldDefinition>(&fields(), SummaryLocation::AnalysisObject, nullptr,
                                                         SummaryOperands{&value, operation});
  must(made->UpdateValueType());
  data->AddSummaryField(static_cast<RDSummaryFieldDefinition&>(fields().AdoptUnlisted(std::move(made))));
  return data;
}

void ChartedOrders::addCondition(RDDetailValueGridDefinition& data, std::string_view name,
                                 VRSortDirection order) {
  data.AddConditionOptions(RDGroupOptions(&field(name), 0, order));
}

ChartedOrders::Data ChartedOrders::ofCrossTab(GridLayout layout, bool subdivided) {
  const bool both = layout == GridLayout::RowsByColumns || layout == GridLayout::ColumnsByRows;
  CrossTabShape shape{{{"O.Country"}}, {{"O.Shipped"}}, {{"O.Amount"}}};
  if (!both) shape.rows.push_back({"O.City"});
  if (layout == GridLayout::Columns) std::swap(shape.rows, shape.columns);
  // Every call adds another cross-tab to the report's footer, as the chart's data needs one to
  // refer to.
  RDCrossTabObject& crossTab = addCrossTab(footer(0), shape);
  return std::make_unique<RDCrossTabValueGridDefinition>(definition(), crossTab, 0, layout, subdivided);
}

RDChartObject& ChartedOrders::insertChart(uint16_t level, Data data, bool inHeader) {
  RDSection& section = *definition().GetAreaPairForLevel(level)->GetArea(inHeader).GetSections()[0];
  auto chart = std::make_unique<RDChartObject>(
      section,
      makeRef<RDChartDefinition>(definition(), std::move(data), makeRef<RDChartStyle>(definition())));
  return static_cast<RDChartObject&>(
      definition().InsertObject(std::move(chart), section, {0, 0, 1440, 1440}, -1));
}

std::string ChartedOrders::values() {
  std::string all;
  auto& grids = static_cast<DSGridManager&>(document().GetDataSourceManager()->GetGridManager());
  // Looks in the first section of the area alone, which is where insertChart puts charts. Other
  // objects there, such as a cross-tab, are passed over.
  auto add = [&](DSRecordReader& reader, uint16_t level, bool header) {
    for (auto& object :
         definition().GetAreaPairForLevel(level)->GetArea(header).GetSections()[0]->GetObjects()) {
      Ref<DSAnalysisGrid> grid;
      if (!object->IsChartObject()) continue;
      must(grids.GetGrid(reader, static_cast<RDAnalysisObject&>(*object), grid));
      for (size_t group = 0; grid && group < grid->GetGroupCount(); ++group)
        for (size_t series = 0; series < grid->GetSeriesCount(); ++series)
          if (const auto value = grid->GetValue(group, series))
            all += grid->GetGroupName(group) + "|" + grid->GetSeriesName(series) + "|" +
                   amount(*value * 100) + "\n";
    }
  };
  const uint16_t groups = definition().GetNumberOfGroups();
  for (auto reader = open(); !reader->IsEndOfData(); must(reader->ReadNextForPage())) {
    for (uint16_t level = 0; level <= groups; ++level)
      if (reader->StartsGroup() && level >= reader->GetStartLevel()) add(*reader, level, true);
    // Inner footers come before outer ones, as on the page. The loop lowers the level after
    // testing it, so level 0 is still read.
    for (uint16_t level = groups + 1; level--;)
      if (reader->EndsGroup() && level >= reader->GetEndLevel()) add(*reader, level, false);
  }
  return all;
}

std::string ChartedOrders::sql(const std::string& select) {
  std::string all;
  // The last column is the amount and those before it are names: Chile, Sum of Amount, 2400 gives
  // "Chile|Sum of Amount|24.00". A row without an amount is left out, just as values leaves out
  // empty cells.
  for (const std::vector<std::string>& row : db.query(select)) {
    if (row.back().empty()) continue;
    for (size_t i = 0; i + 1 < row.size(); ++i) all += row[i] + "|";
    all += amount(std::stod(row.back())) + "\n";
  }
  return all;
}

}  // namespace vr
