// Which data the charts and maps of a report show that follow its groups. They lose what a group had for them
// when that goes, and do not get it back with the group alone.
#pragma once
#include <vector>

#include "report/commands/snapshot.h"
#include "report/objects/report_object.h"

namespace vr {

class KeptChartData {
 public:
  ErrorCode keep(const RDReportDefinition&);
  // Answers error::notSupported if one of them is gone.
  ErrorCode restore(const RDReportDefinition&) const;

 private:
  struct Kept {
    ObjectLocation location;
    Snapshot data;
  };
  std::vector<Kept> kept_;
};

}  // namespace vr
