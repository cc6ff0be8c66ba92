// Names one view of a report: all of it, a group of it, or an object on a page of another view.
#pragma once
#include <optional>
#include <string>

#include "values/record_position.h"

namespace vr {

struct ViewContext {
  GroupPath groupPath;  // empty for the whole report
  std::string groupName;
  int16_t drillDownLevel = 1;  // one more than the group path has steps
  std::string reportName;      // of a subreport that opens in a view of its own

  // ---- Where the object that was drilled into stands
  int32_t containingPage = 0;
  GroupPath containingGroupPath;
  std::string containingGroupName;
  std::optional<int32_t> x, y;  // twips, as places on a formatted page

  bool IsObjectOnPage() const { return containingPage > 0 && x && y; }
};

}  // namespace vr
