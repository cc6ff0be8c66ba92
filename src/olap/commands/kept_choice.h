// What was chosen for an OLAP grid, as a command keeps it between its runs: no field counts as used by it.
#pragma once
#include "olap/grid_choice.h"
#include "report/commands/snapshot.h"

namespace vr {

class KeptOlapChoice {
 public:
  // Answers error::notSupported when the heading shows what is no dimension.
  ErrorCode Keep(const RDReportDefinition&, const OlapGridChoice&);
  // Finds the fields in the report again, or makes them.
  ErrorCode Restore(const RDReportDefinition&, OlapGridChoice&) const;

  const OLAPGridOptions& GetOptions() const { return options_; }

 private:
  PerAxis<RDOlapSelectionList> dimensions_;
  size_t sliceCount_ = 0;
  Snapshot slices_;
  OLAPGridOptions options_;
  OLAPItemEntry heading_;                    // without its fields:
  std::vector<std::string> shownInHeading_;  // the names of the dimensions
};

}  // namespace vr
