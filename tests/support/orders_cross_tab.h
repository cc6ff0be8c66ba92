// The demo's orders as a cross-tab: countries and their customers by years and their months, with the sum and
// the count of each cell. It goes over several sheets across and down. What fails here throws.
#pragma once
#include <functional>

#include "support/cross_tab.h"
#include "support/orders_report.h"

namespace vr {

extern const CrossTabShape kOrdersCrossTab;

// Designs the report over the tables of generateOrders. `change` may alter the cross-tab before it is saved.
void saveOrdersCrossTab(const OrdersServer&, const std::string& path,
                        const std::function<void(RDCrossTabObject&)>& change = {},
                        const CrossTabShape& = kOrdersCrossTab);

}  // namespace vr
