// Selections of members, as fields and cross-tabs hold them.
#pragma once
#include <vector>

#include "report/needs/olap_member_api.h"

namespace vr {

// The generations of which a cross-tab needs a group, so that it can show the selection: first those that it
// names, then those above them, up to 1. `deepest` is the last one that the dimension has.
std::vector<uint16_t> coveredGenerations(const OlapMember&, uint16_t deepest);

}  // namespace vr
