// Cross-tabs keep the summary that ranks their groups by its place.
#pragma once
#include "report/objects/group_options.h"

namespace vr {

// If the summary that has gone ranked the groups, the first one does from then on.
inline void followRemovedSummary(RDGroupOptions& options, size_t removed) {
  if (options.rankingSummary == removed)
    options.rankingSummary = 0;
  else if (options.rankingSummary > removed)
    --options.rankingSummary;
}

}  // namespace vr
