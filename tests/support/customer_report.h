// Each customer with its orders, over the tables of generateOrders. What fails here throws.
#pragma once
#include "support/orders_report.h"

namespace vr {

enum class OrdersOfCustomer {
  InSubreport,  // linked by the customer's number, with a query for each customer
  Grouped,      // the same lines from one query
};

void saveCustomerReport(const OrdersServer&, OrdersOfCustomer, const std::string& path);

}  // namespace vr
