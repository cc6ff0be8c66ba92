// The reports of random_host.h, and a copy of each with its data: plain.rpt and plain_data.rpt, mixed.rpt and
// mixed_data.rpt.
#pragma once
#include "client/Report.h"

namespace vr {

void designHostReports(const client::Application&, const std::string& folder);
void setHostParameters(const client::Report&, const char* country, int32_t least);

}  // namespace vr
