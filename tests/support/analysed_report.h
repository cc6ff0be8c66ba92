// A report with its analysis, as the data sources of all its levels share it. What fails here throws.
#pragma once
#include "engine/analysis/report_analysis.h"
#include "report/definition/formatted_report.h"
#include "support/test_report.h"

namespace vr {

class AnalysedReport {
 public:
  explicit AnalysedReport(const TestReport& report);
  DSReportAnalysis* operator->() const { return analysis_.get(); }
  Changes run();  // what has changed since the last one
  std::string save(uint16_t format = CurrentFormat) const;
  ErrorCode load(std::string bytes);

 private:
  void prepare();

  const TestReport& report_;
  Ref<RDFormattedReport> view_;
  Ref<DSReportAnalysis> analysis_;
};

}  // namespace vr
