// A map in a report's header, as wide as the world, of an amount by country.
#pragma once
#include "charts/maps/map_object.h"
#include "support/test_report.h"

namespace vr {

inline constexpr Size kWorldMapSize{12000, 4500};

RDMapObject& addWorldMap(TestReport&, const char* country = "Customers.Country",
                         const char* amount = "Orders.Amount");

}  // namespace vr
