/*
 * Builds charts over a report of orders and reads back what they show. Data from ofGroups,
 * ofDetails or ofCrossTab goes to insertChart, which hands it to a new chart in the first section
 * of an area. Afterwards valuesOf takes a reader through the records and looks for charts in those
 * same first sections.
 */
#include "charts/values/charted.h"

#include "report/bands/layout_edits.h"
#include "report/sources/data_source_manager.h"
#include "support/cross_tab.h"

namespace vr {

namespace {

RDFieldDefinition& fieldNamed(RDReportDefinition& report, std::string_view name) {
  RDFieldDefinition* found = nullptr;
  must(report.GetFieldManager().FindFieldByName(name, found));
  REQUIRE(found);
  return *found;
}

}  // namespace

std::string amountOfCents(double cents) {
  char text[40];
  std::snprintf(text, sizeof text, "%.2f", cents / 100);
  return text;
}

// With level 0 and two groups, the conditions are those of the group area pairs 0 and 1, and the
// sum is that of level 2, the innermost of them.
ChartData ofGroups(RDReportDefinition& report, uint16_t level, uint16_t groups) {
  auto data = std::make_unique<RDGroupValueGridDefinition>(report);
  for (uint16_t i = 0; i < groups; ++i)
    data->AddConditionOptions(report.GetGroupAreaPair(uint16_t(level + i))->GetGroupOptions());
  RDSummaryFieldDefinition* sum = nullptr;
  must(report.GetFieldManager().GetGroupSummaryField(report.GetAreaPairForLevel(uint16_t(level + groups)),
                                                     {&fieldNamed(report, "O.Amount")}, sum));
  data->AddSummaryField(*sum);
  return data;
}

std::unique_ptr<RDDetailValueGridDefinition> ofDetails(RDReportDefinition& report, RDFieldDefinition& value,
                                                       VRSummaryType operation) {
  auto data = std::make_unique<RDDetailValueGridDefinition>(report);
  auto made =
      std::make_unique<RDSummaryFieldDefinition>(&report.GetFieldManager(), SummaryLocation::AnalysisObject,
                                                 nullptr, SummaryOperands{&value, operation});
  must(made->UpdateValueType());
  // The field manager takes over the summary field, and the data refers to it from there. Its
  // value type is settled before that.
  data->AddSummaryField(
      static_cast<RDSummaryFieldDefinition&>(report.GetFieldManager().AdoptUnlisted(std::move(made))));
  return data;
}

void addCondition(RDReportDefinition& report, RDDetailValueGridDefinition& data, std::string_view name,
                  VRSortDirection order) {
  data.AddConditionOptions(RDGroupOptions(&fieldNamed(report, name), 0, order));
}

ChartData ofCrossTab(RDReportDefinition& report, GridLayout layout, bool subdivided) {
  const bool bothSides = layout == GridLayout::RowsByColumns || layout == GridLayout::ColumnsByRows;
  CrossTabShape shape{{{"O.Country"}}, {{"O.Shipped"}}, {{"O.Amount"}}};
  // A layout with one side has both fields there, the country outside and the city inside. The
  // swap below moves them to the columns, and has to come before the cross-tab is made.
  if (!bothSides) shape = {{{"O.Country"}, {"O.City"}}, {}, {{"O.Amount"}}};
  if (layout == GridLayout::Columns) std::swap(shape.rows, shape.columns);
  RDSection& footer = *report.GetAreaPairForLevel(0)->GetFooterArea().GetSections()[0];
  return std::make_unique<RDCrossTabValueGridDefinition>(report, addCrossTab(footer, shape), 0, layout,
                                                         subdivided);
}

RDChartObject& insertChart(RDReportDefinition& report, uint16_t level, ChartData data, bool inHeader) {
  RDSection& section = *report.GetAreaPairForLevel(level)->GetArea(inHeader).GetSections()[0];
  auto chart = std::make_unique<RDChartObject>(
      section, makeRef<RDChartDefinition>(report, std::move(data), makeRef<RDChartStyle>(report)));
  return static_cast<RDChartObject&>(InsertObject(report, std::move(chart), section, {0, 0, 1440, 1440}, -1));
}

std::string valuesOf(DSRecordReader& reader) {
  std::string all;
  RDReportDefinition& definition = reader.GetReportDefinition();
  auto& grids =
      static_cast<DSGridManager&>(definition.GetDocument()->GetDataSourceManager()->GetGridManager());
  auto add = [&](uint16_t level, bool header) {
    for (auto& object :
         definition.GetAreaPairForLevel(level)->GetArea(header).GetSections()[0]->GetObjects()) {
      Ref<DSAnalysisGrid> grid;
      if (!object->IsChartObject()) continue;
      must(grids.GetGrid(reader, static_cast<RDAnalysisObject&>(*object), grid));
      // The grid can be null, in which case the chart adds no line. Cells without a value add none
      // either.
      for (size_t group = 0; grid && group < grid->GetGroupCount(); ++group)
        for (size_t series = 0; series < grid->GetSeriesCount(); ++series)
          if (const auto value = grid->GetValue(group, series))
            all += grid->GetGroupName(group) + "|" + grid->GetSeriesName(series) + "|" +
                   amountOfCents(*value * 100) + "\n";
    }
  };
  for (; !reader.IsEndOfData(); must(reader.ReadNextForPage())) {
    // Headers go from the outer level to the inner. If a record starts level 1 of two, those of
    // levels 1 and 2 are read and that of level 0 is not.
    for (uint16_t level = 0; level <= definition.GetNumberOfGroups(); ++level)
      if (reader.StartsGroup() && level >= reader.GetStartLevel()) add(level, true);
    // Footers go the other way. The condition tests the level before it is lowered, so the body
    // runs down to level 0 and then stops.
    for (uint16_t level = definition.GetNumberOfGroups() + 1; level--;)
      if (reader.EndsGroup() && level >= reader.GetEndLevel()) add(level, false);
  }
  return all;
}

}  // namespace vr
