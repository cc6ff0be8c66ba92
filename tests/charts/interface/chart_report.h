// A report with a chart, and what the chart engine makes of it.
#pragma once
#include "charts/chart/chart_object.h"
#include "charts/data/detail_value_grid.h"
#include "charts/interface/chart_interface.h"
#include "charts/values/object_instance.h"
#include "support/test_report.h"

namespace vr {

// With the type that it belongs to.
constexpr ChartTypes typesOf(ChartSubtype subtype) {
  return {ChartType(int32_t(subtype) / 10), subtype};
}

struct ChartReport : TestReport {
  DSChartInterface& engine = *document().GetChartInterface();
  RDChartObject* chart;  // of the sum of amounts by country, and by name if it is subdivided
  RDChartStyle& style;

  explicit ChartReport(ChartTypes = typesOf(ChartSubtype::Bars), bool subdivided = false);

  // Gives the style's graph the look of a new chart of that type.
  void begin(ChartTypes);
  // The numbers of one drawing: a row for each group, with a value for each series.
  using Rows = std::vector<std::vector<std::optional<double>>>;
  Ref<DSChartInstance> drawingOf(const Rows&) const;

  // What is drawn of the graph as it is, in a square of four inches.
  static constexpr Rect kPlace{0, 0, 4 * 1440, 4 * 1440};
  std::string picture();
  std::string stored();  // the graph's file
};

}  // namespace vr
