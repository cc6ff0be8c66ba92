// The demo's report: orders by country and customer with their totals, and what each country buys most. It
// asks for a country; "All" shows every one.
#pragma once
#include "client/Report.h"

namespace vr {

inline constexpr char kEveryCountry[] = "All";

// A new report over the tables of a SQLite file.
client::Report designOrdersReport(const client::Application&, const std::string& database,
                                  const std::string& logo);

// Shows large amounts in red, in all that is printed and exported for as long as the answer lives.
client::Listening markLargeAmounts(const client::Report&);

}  // namespace vr
