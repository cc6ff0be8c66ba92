// New names for what a report has, under which it must show the same.
#pragma once
#include "client/Report.h"

namespace vr {

// Renames some of its fields, alerts and tables, and answers what it did. Names that are refused are left
// out.
std::string renameRandomly(const client::Report&, uint32_t seed);

}  // namespace vr
