// Groups of regions, each of which the map shows as one: those that a report forms by name,
// {Customers.Country} in ["Chile", "Peru"], and members of a cube that lie above the regions.
#pragma once
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "charts/values/analysis_grid.h"

namespace vr {

class DSRecordReader;
class RDGroupOptions;
class RDValueGridDefinitionBase;

using RegionsByGroup = std::unordered_map<std::string, std::vector<std::string>>;
struct RegionGroup {
  std::string name;
  std::vector<std::string> members;  // regions
};

// True if all named groups are lists of regions.
bool UsesMembershipGroups(const RDGroupOptions&);
// The regions that such a condition names; nothing for one of another kind.
std::optional<std::vector<std::string>> ParseGroupMembers(std::string_view condition);
RegionsByGroup regionsOfNamedGroups(const RDGroupOptions&);
// For each generation that an OLAP grid shows below the groups of a map: the members there. Nothing for a map
// of other data.
ErrorCode CollectMemberNames(DSRecordReader&, const RDValueGridDefinitionBase&, std::vector<RegionsByGroup>&);
// The groups of a grid with the regions of each. One that has none is a region by itself.
std::vector<RegionGroup> groupsOfRegions(const DSAnalysisGrid&, const RegionsByGroup&);
// The grid with its regions in place of the groups. A region has the sum of all groups that name it.
Ref<DSAnalysisGrid> ExpandGroupedGrid(const DSAnalysisGrid&, const std::vector<RegionGroup>&);

}  // namespace vr
