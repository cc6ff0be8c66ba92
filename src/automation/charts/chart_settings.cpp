/*
 * Carries a change of a chart's data, settings or titles through to the graph that draws it. A
 * setter alters the settings and then calls changed(), which brings the graph up to date as far as
 * the given part asks, records the change and tells the report. A change of the data goes through
 * followData(), which renews the style from the data before the graph takes it over.
 */
#include "automation/charts/chart_settings.h"

#include "charts/interface/chart_interface.h"
#include "report/definition/change.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {

void followData(RDChartObject& chart) {
  // This has to come before ApplyToGraph(), or the graph would be drawn from the style of the
  // former data.
  chart.UpdateStyleFromData();
  if (RDChartStyle* style = chart.GetChartStyle()) {
    style->ApplyDataLayout(*chart.GetValueGridDefinition());
    style->ApplyToGraph();
  }
  QMThrowError(chart.DiscardValues());
}

void chartDataChanged(const ServedBody& caller, RDChartObject& chart) {
  followData(chart);
  caller.RecordChange();
  TellObjectChanged(chart, ChangeObjectContent);
}

RDChartStyle& ChartStyleProxy::style() const {
  RDChartStyle* style = object().GetChartStyle();
  if (!style) throw COleException(E_POINTER);
  return *style;
}

void ChartStyleProxy::changed(GraphPart part) {
  if (part == GraphPart::Everything) loadTemplate();
  if (part == GraphPart::Everything || part == GraphPart::Look) style().ApplyToGraph();
  if (DSChartInterface* chart = style().SelectGraph()) {
    // Marker size and shape go straight to the chart interface, without applying the whole style.
    // GraphPart::None touches nothing in the graph, but the change is still recorded and told.
    if (part == GraphPart::MarkerSize) chart->SetMarkerSize(settings().markerWidth);
    if (part == GraphPart::MarkerShape) chart->SetMarkerShape(settings().markerShape);
  }
  RecordChange();
  TellObjectChanged(object(), ChangeObjectContent);
}

// The template has markers of its own, which give way to those that the chart's properties name.
void ChartStyleProxy::loadTemplate() const {
  style().LoadTemplateForType();
  if (const RDValueGridDefinitionBase* data = object().GetValueGridDefinition())
    style().ApplyDataLayout(*data);
  constexpr VRMarkerShape kNoShape{};  // of lines without markers
  DSChartInterface* chart = style().SelectGraph();
  if (!chart) return;
  chart->SetMarkerSize(settings().markerWidth);
  // A template whose lines have no markers keeps them so, since putting a shape here would give
  // them some.
  if (chart->GetMarkerShape() != kNoShape) chart->SetMarkerShape(settings().markerShape);
}

Status ChartTitleLine::put(ChartStyleProxy& chart, const std::string& text) const {
  ChartTitle& title = chart.settings().title(which);
  // The text alone is compared, so a default title that is put with its present text stays a
  // default one.
  if (title.text == text) return {};
  title = {text, /*isDefault=*/false};
  chart.changed();
  return {};
}

Status DefaultTitleLine::put(ChartStyleProxy& chart, bool isDefault) const {
  bool& present = chart.settings().title(which).isDefault;
  if (present == isDefault) return {};
  present = isDefault;
  // The flag is set before this call, so that the update finds the title among those to be made
  // from the data. A put of false keeps the present text, and the graph has nothing to follow.
  if (isDefault) chart.object().UpdateStyleFromData();
  chart.changed(isDefault ? GraphPart::Look : GraphPart::None);
  return {};
}

}  // namespace vr
