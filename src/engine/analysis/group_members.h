// Which records the groups take that discard the others. It tells whether those that were read for some
// groups are all that others take, so that the database need not be asked.
#pragma once
#include <span>
#include <string>
#include <vector>

namespace vr {

class RDGroupAreaPair;

// For each such group the conditions of its named groups, in alphabetical order. Each says all that it rests
// on.
using GroupMembers = std::vector<std::vector<std::string>>;

GroupMembers DescribeMembers(std::span<RDGroupAreaPair* const> groupsWithoutOthers);

// False also where only the records can tell.
bool Includes(const GroupMembers& read, const GroupMembers& wanted);

}  // namespace vr
