// Each customer with its orders, over the tables of generateOrders. What fails here throws.
#pragma once
#include "support/orders_report.h"

namespace vr {

class RDReportDefinition;
class RDSubreportObject;

enum class OrdersOfCustomer {
  InSubreport,  // linked by the customer's number, with a query for each customer
  Grouped,      // the same lines from one query
};

// Stands in the details, below the customer. One subreport is as wide as the page.
RDSubreportObject& addOrdersOfCustomer(RDReportDefinition& customers, const OrdersServer&, int32_t left = 0);

void saveCustomerReport(const OrdersServer&, OrdersOfCustomer, const std::string& path);

}  // namespace vr
