// Groups of regions that a report forms by name: {Customers.Country} in ["Chile", "Peru"]. The map shows each
// as one region.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "charts/values/analysis_grid.h"

namespace vr {

class RDGroupOptions;

struct RegionGroup {
  std::string name;
  std::vector<std::string> members;  // regions
};

// True if all named groups are lists of regions.
bool UsesMembershipGroups(const RDGroupOptions&);
// The regions that such a condition names; nothing for one of another kind.
std::optional<std::vector<std::string>> ParseGroupMembers(std::string_view condition);
// The groups of a grid with the regions of each. One that no named group made is a region by itself.
std::vector<RegionGroup> groupsOfRegions(const DSAnalysisGrid&, const RDGroupOptions&);
// The grid with its regions in place of the groups. A region has the sum of all groups that name it.
Ref<DSAnalysisGrid> ExpandGroupedGrid(const DSAnalysisGrid&, const std::vector<RegionGroup>&);

}  // namespace vr
