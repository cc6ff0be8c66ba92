#include "designer/database/import/data_report_import.h"

#include "data_report.h"
#include "database/definition/database_definition.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/document/report_template.h"
#include "support/orders_report.h"
#include "support/page_words.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

Kept<RDReportDocument> newReport() {
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  REQUIRE(document->OnNewDocument());
  return document;
}

}  // namespace

TEST_CASE("A DataReport becomes a report with the same rows and totals") {
  const DataReportFolder files;
  const Kept<RDReportDocument> document = newReport();
  REQUIRE(ImportDataReportDesigner(*document, nullptr, files.report) == 0);
  CHECK(readFile(files.folder / "Sales.log").empty());

  // Each customer's orders, his sum, that of the country and that of all.
  const std::string words =
      "Salesof2026 "
      "ES Ana 80 95 175.00 Cleo 70 70.00 245.00 "
      "SE Bo 5 5.00 Dag 15 15.00 20.00 "
      "265.00";
  CHECK(PageWords().ofReport(*document) == words);

  const std::string saved = files.folder / "sales.rpt";
  checkOrders(document->SaveToFile(saved, false));
  CHECK(readFile(saved).find("hidden") == std::string::npos);
  CHECK(PageWords().ofReport(OpenReport(saved).document()) == words);
}
