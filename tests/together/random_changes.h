// What somebody may change in a random report once it has its data.
#pragma once
#include "chance.h"
#include "client/Report.h"

namespace vr {

// Two changes that follow from the seed, and their names. What a report cannot have is left out.
std::string changeRandomly(const client::Report&, uint32_t seed);
// Some objects go, or a group, a sort or a selection. Answers what they were.
std::string removeRandomly(const client::Report&, Chance&);
// One of the groups, if there are any, is named by a formula.
void renameGroups(const client::Report&, Chance&);

}  // namespace vr
