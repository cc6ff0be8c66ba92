// What charts and maps show, and what is special about their drawings. A chart loses both when the group or
// the grid that it shows goes, or when it moves to another group. Bringing back the group, the grid or the
// chart's place does not bring them back, so commands keep them here.
#pragma once
#include <functional>
#include <vector>

#include "report/commands/snapshot.h"
#include "report/objects/report_object.h"

namespace vr {

class AnalysisContents;

class KeptChart {
 public:
  ErrorCode keep(const RDReportDefinition&, const AnalysisContents&);
  ErrorCode restore(const RDReportDefinition&, AnalysisContents&) const;

 private:
  Snapshot data_, instances_;
};

class KeptCharts {
 public:
  ErrorCode keep(const RDReportDefinition&);    // charts that follow the report's groups
  ErrorCode keepOfGrid(const RDReportObject&);  // charts that show the grid's values
  // A chart that has lost a field is left out.
  ErrorCode keepIf(const RDReportDefinition&, const std::function<bool(const AnalysisContents&)>&);
  // Answers error::notSupported if one of them is gone.
  ErrorCode restore(const RDReportDefinition&) const;

 private:
  std::vector<std::pair<ObjectLocation, KeptChart>> kept_;
};

}  // namespace vr
