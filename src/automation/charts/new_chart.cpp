/*
 * Builds a chart for a section from the kind of data that a client asks for. The section and the
 * kind are checked first; then the definition of the data is made, then a style of bars fitted to
 * it, and the two are joined in the chart's definition. The caller owns the result, and a call
 * that throws on the way leaves nothing behind that it would have to free.
 */
#include "automation/charts/new_chart.h"

#include "automation/charts/chart_numbers.h"
#include "automation/served/arguments.h"
#include "charts/data/cross_tab_value_grid.h"
#include "engine/grids/object/cross_tab_object.h"
#include "report/bands/section.h"
#include "report/document/report_document.h"

namespace vr {

std::unique_ptr<RDChartObject> makeChart(const ServedBody& caller, RDSection& section, VRGraphDataType type,
                                         const VARIANT& crossTab) {
  const auto kind = engineNumber(kGraphDataNumbers, type);
  const bool hasData = section.GetAreaKind() == AreaKind::Report || section.GetAreaKind() == AreaKind::Group;
  if (!hasData || !kind || *kind == ValueGridKind::Olap) throw COleException(E_INVALIDARG);
  RDReportDefinition& report = *section.GetReportDefinition();
  std::unique_ptr<RDValueGridDefinitionBase> data;
  if (*kind == ValueGridKind::CrossTab) {
    // The cast also turns away an object that is there but is no cross-tab.
    auto* shown = dynamic_cast<RDCrossTabObject*>(engineObject(caller.document(), crossTab));
    if (!shown) throw COleException(E_INVALIDARG);
    data = std::make_unique<RDCrossTabValueGridDefinition>(report, *shown, /*summary=*/0, GridLayout::Rows,
                                                           /*subdivided=*/false);
  } else {
    refuse(RDValueGridDefinitionBase::CreateOfKind(*kind, report, data));
  }

  // Without the interface to the chart engine, the call answers E_OUTOFMEMORY.
  if (!caller.document()->GetChartInterface()) throw std::bad_alloc();
  auto style = makeRef<RDChartStyle>(report);
  // The type has to be set before LoadTemplateForType(), which chooses the template by it.
  style->settings.types = {ChartType::Bar, ChartSubtype::Bars};
  style->LoadTemplateForType();
  // The layout is applied while data is still held here; further down it moves into the chart's
  // definition.
  style->ApplyDataLayout(*data);
  style->ApplyToGraph();
  return std::make_unique<RDChartObject>(
      section, makeRef<RDChartDefinition>(report, std::move(data), std::move(style)));
}

}  // namespace vr
