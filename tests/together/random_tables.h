// Changes of the tables that lie below random reports.
#pragma once
#include "chance.h"
#include "support/sample_database.h"

namespace vr {

// Gives the sales other columns, types or places, and keeps their values. Answers what it has done.
std::string rebuildTables(const SampleDatabase& shop, Chance&);

}  // namespace vr
