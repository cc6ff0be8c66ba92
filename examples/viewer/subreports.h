#pragma once
#include <vector>

#include "client/Report.h"
#include "client/SubreportObject.h"

// The subreport objects in the report's own sections, not those within its subreports.
std::vector<vr::client::SubreportObject> subreportsOf(const vr::client::Report&);
