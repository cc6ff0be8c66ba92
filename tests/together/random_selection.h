// The record selection of a random report, with parameters.
#pragma once
#include "chance.h"
#include "client/Report.h"

namespace vr {

// Answers the condition in SQL. With depth 0, most servers take it whole.
std::string selectRandomly(const client::Report&, Chance&, int depth = 3);
// Another selection for a report that has one, and perhaps another date of printing. Answers the formula.
std::string selectOtherwise(const client::Report&, Chance&);
// The parameters that the formula names, unless they are there. Their values differ from their defaults.
void addParametersOf(const client::Report&, const std::string& formula);
void setParameters(const client::Report&);  // the values that files do not keep

}  // namespace vr
