// A report over orders with charts, which goes through its file. What fails here throws.
#pragma once
#include "charts/chart/chart_object.h"
#include "support/kept_report.h"

namespace vr {

inline constexpr ChartTypes kBars{ChartType::Bar, ChartSubtype::Bars};

struct ChartedReport : KeptReport {
  ChartedReport();  // in groups of countries and cities
  explicit ChartedReport(const std::string& path) : KeptReport(path) {}
  explicit ChartedReport(ComPtr<IStorage> ofHost) : KeptReport(std::move(ofHost)) {}
  std::unique_ptr<ChartedReport> reopened();  // as it was saved, without data

  RDSection& section(AreaKind kind, bool header = true) const {
    return *definition().GetSection(kind, 0, 0, header);
  }
  std::unique_ptr<RDValueGridDefinitionBase> amounts(uint16_t conditions = 1);  // of the outermost groups
  Ref<RDChartStyle> style(ChartTypes = kBars) const;
  // Inserts a chart of the amounts by a command.
  RDChartObject& addChart(RDSection&, Ref<RDChartStyle>, uint16_t conditions = 1);
  std::vector<RDChartObject*> charts() const;

  std::string record(RDChartStyle&) const;  // the style's own
  Ref<RDChartStyle> readStyle(std::string record) const;
};

}  // namespace vr
