// The record selection of a random report, with parameters.
#pragma once
#include "chance.h"
#include "client/Report.h"

namespace vr {

std::string selectRandomly(const client::Report&, Chance&);  // answers the condition in SQL
void setParameters(const client::Report&);                   // the values that files do not keep

}  // namespace vr
