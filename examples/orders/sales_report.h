// The demo's sales: charts of all countries, of the sizes of orders and of each country, and all as a
// cross-tab.
#pragma once
#include "client/Report.h"

namespace vr {

client::Report designSalesReport(const client::Application&, const std::string& database);

}  // namespace vr
