/*
 * Exports a report in which the orders of each customer lie in a subreport, once to the end and
 * once with a cancel from inside. The fixture gives each test a new database and a saved report,
 * which the test then opens by its path. A subreport runs when the library asks for it during a
 * record of the main report, so its record calls come nested in that one.
 */
#include "output/export/job/walked_report.h"
#include "support/customer_report.h"
#include "support/orders_database.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

struct CustomerExport {
  // The folder stands first because the initializers of database and path use it.
  TestFolder folder;
  SqliteDatabase database{folder / "orders.db"};
  const std::string path = folder / "customers.rpt";
  CustomerExport() {
    generateOrders(database, 200);
    saveCustomerReport({folder / "orders.db"}, OrdersOfCustomer::InSubreport, path);
  }
};

}  // namespace

TEST_CASE_FIXTURE(CustomerExport, "The orders of each customer come as a subreport, as SQLite has them") {
  OpenReport report(path);
  WalkedReport exported;
  exported.describe = [&](const ExportReportObjectInfo& object) {
    return object.kind == ExportObjectKind::Subreport ? exported.walkSubreport(object)
                                                      : exported.textOf(object);
  };
  must(exported.run(report.document()));
  std::vector<std::string> expected;
  // The column a puts the orders of a customer (0) before the customer's own line (1), as
  // walkSubreport does. The customer's line ends in " | " because a subreport that succeeds adds
  // an empty text.
  for (auto& row : database.query(
           "SELECT line FROM (SELECT customer, 0 AS a, id, printf('%d.00 | %s | %d', id, product, quantity) "
           "AS line "
           "FROM orders UNION ALL SELECT id, 1, 0, printf('%d.00 | %s | ', id, name) FROM customers) "
           "ORDER BY customer, a, id"))
    expected.push_back(row[0]);
  CHECK(exported.lines == expected);
}

TEST_CASE_FIXTURE(CustomerExport, "A cancel within a subreport cancels the export") {
  OpenReport report(path);
  WalkedReport exported;
  int32_t answer = 0;
  exported.recorder.onSubreportRecord = [&](const ExportRecordInfo&) {
    // The callback itself still answers 0, so the failure can come from the cancel alone.
    exported.session->Cancel(true);
    return 0;
  };
  // This replaces the walk that WalkedReport has set up. The answer of ExportSubreport is passed
  // on as the record's own, and kept for the check below.
  exported.recorder.onRecord = [&](const ExportRecordInfo&) -> int32_t {
    for (const ExportAreaInfo* area : exported.recorder.report->areas)
      for (const ExportSectionInfo* section : area->sections)
        for (const ExportReportObjectInfo* object : section->objects)
          if (object->kind == ExportObjectKind::Subreport)
            answer = exported.job().ExportSubreport(exported.job().context, object,
                                                    &exported.recorder.subreportJob);
    return answer;
  };
  const ErrorCode failure = exported.run(report.document());
  CHECK(answer != kExportDone);
  CHECK(QMMakeCurrentError(failure)->HasCode(error::userCancelled));
}
