// Random reports that show groups only, mostly such as a database server can form. Each rule by which it may
// (report/sources/grouping_levels.cpp) is just kept in many of them, and just broken in some.
#pragma once
#include "client/Report.h"
#include "support/sample_database.h"

namespace vr {

client::Report groupedReport(const client::Application&, const SampleDatabase& shop, uint32_t seed);
// Whether the server has formed the groups that the report shows.
bool showsGroupsOfServer(const client::Report&);

}  // namespace vr
