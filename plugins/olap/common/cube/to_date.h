// Series of a time dimension: what has come together since a year, a quarter or another period began.
#pragma once
#include <string>
#include <vector>

#include "plugins/olap/common/cube/members.h"

namespace vr::cube {

struct ToDateSeries {
  std::string name;         // "Y-T-D" for periods that are named "year"
  uint16_t generation = 0;  // that of the periods in which it begins anew
};

// One for each level that has others below it; none for a dimension that is not of time.
std::vector<ToDateSeries> toDateSeries(const Dimension&);

// The members of the last one's generation, from the first in the same period. Empty when that lies above the
// periods.
std::vector<MemberIndex> membersToDate(const Dimension&, const ToDateSeries&, MemberIndex last);

}  // namespace vr::cube
