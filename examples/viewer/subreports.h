#pragma once
#include <vector>

#include "client/Report.h"
#include "client/SubreportObject.h"

std::vector<vr::client::SubreportObject> subreportsOf(const vr::client::Report&);  // in its own sections
