// Which data charts and maps show. They lose what a group or a grid had for them when that goes, and do not
// get it back with the group or the grid alone.
#pragma once
#include <functional>
#include <vector>

#include "report/commands/snapshot.h"
#include "report/objects/report_object.h"

namespace vr {

class AnalysisContents;

class KeptChartData {
 public:
  ErrorCode keep(const RDReportDefinition&);    // of those that follow the report's groups
  ErrorCode keepOfGrid(const RDReportObject&);  // of those that show the grid's values
  // Answers error::notSupported if one of them is gone.
  ErrorCode restore(const RDReportDefinition&) const;

 private:
  ErrorCode keepIf(const RDReportDefinition&, const std::function<bool(const AnalysisContents&)>&);

  struct Kept {
    ObjectLocation location;
    Snapshot data;
  };
  std::vector<Kept> kept_;
};

}  // namespace vr
