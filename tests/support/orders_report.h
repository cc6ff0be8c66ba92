// Orders by country and customer, with the count, average and sum of each. What fails here throws.
#pragma once
#include "output/print/print_export_job.h"
#include "report/document/report_document.h"

namespace vr {

class DBDatabaseDefinition;

struct OrdersServer {
  std::string name;  // a SQLite file, or a data source
  std::string user = {}, password = {};
};

// Designs the report over the tables of generateOrders.
void saveOrdersReport(const OrdersServer&, const std::string& path);

void checkOrders(ErrorCode);  // throws what the code means
// Logs on and adds them. The first of two, which is Orders, is linked to Customers.
void addOrdersTables(DBDatabaseDefinition&, const OrdersServer&, const std::vector<const char*>& tables);

std::string recordsOf(RDReportDefinition&);  // as they are stored

class OpenReport {
 public:
  explicit OpenReport(const std::string& path);

  RDReportDocument& document() const { return *document_; }
  PrintExportJob& job() const;
  void printTo(const std::string& pdf);  // all pages, once

 private:
  Kept<RDReportDocument> document_;
};

void choosePdf(RDReportDefinition&, const std::string& path);  // as its printer, on the paper that it has

}  // namespace vr
