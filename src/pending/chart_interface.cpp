// The way to the chart engine is not built yet: reports have none, and nothing of this is ever called.
#include "charts/interface/chart_interface.h"

#include "charts/chart/chart_style.h"
#include "report/needs/charts.h"

namespace vr {

// A shared_ptr cannot carry an ErrorCode, so the failure goes two ways: QMSetError records it, its
// return value is dropped on purpose, and the caller gets null. Test the pointer before use.
std::shared_ptr<DSChartInterface> createChartInterface() {
  static_cast<void>(QMSetError(error::notImplemented));
  return nullptr;
}

// Null means that there is no graph. CloneGraph answers the same whatever graph it is given.
ChartGraph* DSChartInterface::NewGraph() {
  return nullptr;
}
ChartGraph* DSChartInterface::CloneGraph(ChartGraph*) {
  return nullptr;
}
// Has nothing to release, since NewGraph and CloneGraph hand out only null.
void DSChartInterface::FreeGraph(ChartGraph*) {}
ErrorCode DSChartInterface::SaveStoredGraph(QMDocBase&, uint32_t, bool) {
  return QMSetError(error::notImplemented);
}
// Reports failure by false alone and sets no error, unlike SaveStoredGraph, which returns an
// ErrorCode.
bool DSChartInterface::LoadStoredGraph(QMDocBase&, uint32_t, bool) {
  return false;
}
// The string is left as the caller passed it, so only the returned error tells that nothing was
// written.
ErrorCode DSChartInterface::WriteGraph(std::string&, bool) {
  return QMSetError(error::notImplemented);
}
bool DSChartInterface::ReadGraph(std::string_view) {
  return false;
}
bool DSChartInterface::LoadTemplate(ChartTypes, VRGraphColor) {
  return false;
}
ErrorCode DSChartInterface::SetData(DSChartInstance*) {
  return QMSetError(error::notImplemented);
}
ErrorCode DSChartInterface::SetDataFromChartObject(const RDChartObject&) {
  return QMSetError(error::notImplemented);
}
bool DSChartInterface::IsSingleBreakdown(const RDValueGridDefinitionBase&) {
  return false;
}
void DSChartInterface::ApplyChartStyle(const ChartStyleSettings&) {}
// The settings keep the values they came with; a caller that needs defined values must set them
// first.
void DSChartInterface::ReadChartStyle(ChartStyleSettings&) {}
// The empty braces give a value-initialised ChartTypes, not a type read from a chart.
ChartTypes DSChartInterface::GetChartType() {
  return {};
}
void DSChartInterface::ApplyElementFonts(const ChartStyleSettings&) {}
void DSChartInterface::ReadElementFonts(ChartStyleSettings&) {}
void DSChartInterface::ApplyDataLayout(bool) {}
void DSChartInterface::ApplyLegendSettings() {}
void DSChartInterface::SetShowLegend(bool) {}
void DSChartInterface::Draw(QMDrawContext&, const Rect&) {}
void DSChartInterface::Measure(QMDrawContext&, const Rect&, bool) {}
void DSChartInterface::PlaceDefaultElements(QMDrawContext&, const Rect&, ChartLegendPosition) {}
void DSChartInterface::FixAxisTitle(QMDrawContext&, const Rect&, const ChartStyleSettings&) {}
// An empty optional stands for no cell under the point, so callers must test it before they read a
// cell.
std::optional<DSChartInterface::Cell> DSChartInterface::HitTestTooltip(QMDrawContext&, Point, const Rect&) {
  return {};
}
bool DSChartInterface::GetTooltipText(QMDrawContext&, Point, const Rect&, std::string&) {
  return false;
}

}  // namespace vr
