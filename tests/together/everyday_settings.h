// What programs set in loops over the sections and objects of a report.
#pragma once
#include "chance.h"
#include "client/Report.h"

namespace vr {

// One property of all or some objects of a kind; or something is added or removed. Answers what it was.
std::string setInLoop(const client::Report&, Chance&);

}  // namespace vr
