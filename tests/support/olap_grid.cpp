#include "support/olap_grid.h"

#include "charts/commands/chart_commands.h"
#include "charts/data/olap_value_grid.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_definition.h"
#include "olap/grid/section_heading.h"
#include "report/bands/layout_edits.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/objects/object_format.h"
#include "support/orders_report.h"

namespace vr {

RDOlapCubeInfo starCube(const Star& star) {
  return RDOlapCubeInfo(
      OlapCubeTexts{.driverPath = kOlapManagerLibrary, .databaseName = star.definition, .cubeName = "Sales"});
}

void showInHeading(RDOlapGridObject& grid, const std::vector<std::string>& dimensions,
                   OLAPItemEntry::Placement placement) {
  OLAPItemEntry settings;
  settings.placement = placement;
  for (const std::string& dimension : dimensions)
    settings.dimensions.emplace_back(
        nullptr, FindSlice(grid.GetDefinition().GetSlices(), dimension)->GetDimensionField());
  checkOrders(grid.SetHeadingSettings(settings));
}

void hideBehindChart(RDOlapGridObject& grid) {
  RDSection& section = *grid.GetSection();
  RDReportDefinition& report = *section.GetReportDefinition();
  auto data = std::make_unique<RDOlapValueGridDefinition>(report, grid, GridLayout::Rows, false,
                                                          RDOlapValueGridDefinition::Levels{});
  checkOrders(data->BuildDimensionConditions());
  const auto style = makeRef<RDChartStyle>(report);
  style->settings.types = {ChartType::Bar, ChartSubtype::Bars};
  style->LoadTemplateForType();
  style->ApplyToGraph();
  style->ApplyDataLayout(*data);
  checkOrders(report.GetDocument()->SubmitCommand(std::make_unique<InsertChartCommand>(
      *report.GetDocument(), std::move(data), style, section, Rect{0, 0, 5000, 3000})));
  RDReportObjectFormat format(*grid.GetObjectFormat());
  format.edit().shown = false;
  checkOrders(grid.SetObjectFormat(format));
}

RDOlapGridObject& addOlapGrid(RDSection& section, const Star& star, const OlapGridShape& shape, Point at) {
  return addOlapGrid(section, starCube(star), shape, at);
}

RDOlapGridObject& addOlapGrid(RDSection& section, const RDOlapCubeInfo& shown, const OlapGridShape& shape,
                              Point at) {
  RDReportDefinition& report = *section.GetReportDefinition();
  std::unique_ptr<RDOlapGridObject> made =
      RDOlapGridObject::CreateNew(section, shown, std::make_unique<RDOlapGridStyle>());
  if (!made) throw std::runtime_error("no OLAP grid");
  RDOlapCubeInfo& cube = *made->GetDefinition().GetCubeInfo();

  PerAxis<RDOlapSelectionList> dimensions;
  std::vector<std::string> sliced;
  checkOrders(cube.GetDimensionNames(sliced));
  for (Axis axis : kAxes)
    for (const OlapGridSide& side : axis == Axis::Rows ? shape.rows : shape.columns) {
      auto selection = makeRef<RDOlapDimensionSelection>(side.dimension);
      selection->firstGeneration = side.firstGeneration;
      selection->lastGeneration = side.lastGeneration;
      selection->members = side.members;
      if (!side.members.empty()) selection->mode = RDOlapDimensionSelection::ListedMembers;
      dimensions[axis].push_back(std::move(selection));
      std::erase(sliced, side.dimension);
    }
  RDOlapGridQualifyDimConditionList slices;
  for (const std::string& dimension : sliced)
    checkOrders(RDOlapGridQualifyDimCondition::CreateForDimensionName(report.GetFieldManager(), cube,
                                                                      dimension, slices.emplace_back()));
  for (auto& [dimension, member] : shape.slices) FindSlice(slices, dimension)->SetMemberName(member);
  checkOrders(made->GetDefinition().SetRowsAndColumns(dimensions, slices));
  showInHeading(*made, shape.heading, shape.placement);

  const Rect rect = Rect{0, 0, made->GetWidth(), made->GetHeight()}.moved(at);
  SetSectionHeight(report, section, std::max(section.GetHeight(), rect.bottom), false);
  return static_cast<RDOlapGridObject&>(InsertObject(report, std::move(made), section, rect, -1));
}

}  // namespace vr
