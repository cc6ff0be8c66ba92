// Which records the groups take that discard the others. It tells whether those that were read for some
// groups are all that others take, so that the database need not be asked.
#pragma once
#include <string>
#include <vector>

namespace vr {

class RDGroupOptions;
class RDReportDefinition;

// For each such group the conditions of its named groups, in alphabetical order. Each says all that it rests
// on.
using GroupMembers = std::vector<std::vector<std::string>>;

// Adds nothing for a group that keeps the others.
void AddMembers(const RDGroupOptions&, const RDReportDefinition&, GroupMembers&);

// False also where only the records can tell.
bool Includes(const GroupMembers& read, const GroupMembers& wanted);

}  // namespace vr
