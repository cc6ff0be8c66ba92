// Lists whose first pages are shown before all of their records have been read.
#pragma once
#include <string>

#include "client/Report.h"
#include "support/sample_database.h"

namespace vr {

std::string longShop(BackEnd);  // the tables of random reports, with seven times as many sales

// A report over them, in the order in which they are read. The changes of random reports fit it too.
client::Report longList(const client::Application&, const SampleDatabase& longShop, uint32_t seed);

}  // namespace vr
