// Orders by country and customer, with the count, average and sum of each. What fails here throws.
#pragma once
#include "output/print/print_export_job.h"
#include "report/document/report_document.h"
#include "support/memory_rows.h"

namespace vr {

// Designs the report over the columns of orderRows.
void saveOrdersReport(const MemoryRows&, const std::string& path);

// A report file that is opened and has read its rows.
class OpenReport {
 public:
  OpenReport(const std::string& path, const MemoryRows&);

  RDReportDocument& document() const { return *document_; }
  PrintExportJob& job() const;
  void printTo(const std::string& pdf);  // all pages, once

 private:
  Kept<RDReportDocument> document_;
  DataSourceUse source_;
};

void choosePdf(RDReportDefinition&, const std::string& path);  // as its printer, on the paper that it has

}  // namespace vr
