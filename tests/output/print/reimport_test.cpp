// A subreport that was made from a file prints that file's new design.
#include "report/document/reimport.h"

#include <filesystem>

#include "database/definition/database_definition.h"
#include "model/IReport.h"
#include "pdf_pages.h"
#include "platform/window/script.h"
#include "report/bands/layout_edits.h"
#include "report/bands/placed_objects.h"
#include "report/definition/report_definition.h"
#include "report/document/report_template.h"
#include "report/fields/field_manager.h"
#include "report/objects/field_object.h"
#include "report/objects/subreport_object.h"
#include "support/customer_report.h"
#include "support/orders_database.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Builds a report over the orders table that prints just the product of each order, and writes it
// to the path. A file already there gives way to it, which the test uses to replace its damaged
// file.
void saveAmounts(const std::string& database, const std::string& path) {
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  REQUIRE(document->OnNewDocument());
  RDReportDefinition& report = *document->GetReportDefinition();
  addOrdersTables(report.GetDatabaseDefinition(), {database}, {"Orders"});
  // All sections lose their height first, so that no header or footer adds room. The details get
  // theirs back below, which is why this loop has to come before.
  for (RDSection* section : report.GetSections()) SetSectionHeight(report, *section, 0, true);
  RDFieldDefinition* product = nullptr;
  checkOrders(report.GetFieldManager().FindFieldByName("Orders.Product", product));
  RDSection& details = *report.GetSection(AreaKind::Detail);
  SetSectionHeight(report, details, 240, true);
  InsertObject(report,
               std::make_unique<RDFieldObject>(
                   &details, product, report.GetFontManager()->GetFont({.face = "Arial", .size = 180}),
                   Color{}, nullptr),
               details, {0, 0, 2000, 240});
  checkOrders(document->SaveToFile(path, false));
}

}  // namespace

TEST_CASE("A subreport that is imported again prints its new design, beside the same customers") {
  TestFolder folder;
  const std::string database = folder / "orders.db", file = folder / "amounts.rpt";
  SqliteDatabase orders(database);
  generateOrders(orders, 50);
  saveCustomerReport({database}, OrdersOfCustomer::InSubreport, folder / "customers.rpt");
  OpenReport report(folder / "customers.rpt");
  report.printTo(folder / "old.pdf");
  const auto old = linesOfPdf(folder / "old.pdf");
  // Renders page 1 afresh on each call, so a page kept from before the import would show up as a
  // failure. The path is filled in by the call, and the file is removed once read.
  const auto showsNumbers = [&] {  // to a viewer
    std::string path;
    REQUIRE(report.job().RenderPageToFile({}, 1, path, IReport::iid) == S_OK);
    const std::string page = readFile(path);
    std::filesystem::remove(path);
    return page.find("50.00") != page.npos;
  };
  CHECK(showsNumbers());

  RDReportDocument& subreport = *report.document().GetSubreport(0);
  // Ties the subreport to a path where no file exists yet. Both imports below read whatever has
  // been written there by then.
  subreport.importInfo = SubreportImportInfo(file, {}, false, FILETIME{});
  RDSubreportObject& object =
      *FindSubreportObjectForDocument(*report.document().GetReportDefinition(), subreport);
  ReimportResult result;
  writeFile(file, "damaged");
  // The answer must be ready before the import, as the message comes up during that call.
  DialogScript::answer("The file is damaged, or no report.", IDOK);
  // A result that tests true is an error. The import has to fail here and leave the old design
  // whole, which the equal lines of the second PDF show.
  CHECK(ReimportSubreport(object, ReimportMode::OnRequest, result));
  CHECK(DialogScript::failures() == "");
  report.printTo(folder / "same.pdf");
  CHECK(linesOfPdf(folder / "same.pdf") == old);

  saveAmounts(database, file);
  checkOrders(ReimportSubreport(object, ReimportMode::OnRequest, result));
  CHECK(result.done);
  CHECK_FALSE(showsNumbers());
  report.printTo(folder / "new.pdf");
  std::vector<std::string> lines, expected;
  // Pages are joined into one list, since the shorter subreport may move the page breaks and only
  // the order of lines counts.
  for (auto& page : linesOfPdf(folder / "new.pdf")) lines.insert(lines.end(), page.begin(), page.end());
  // A customer's own line gets id 0 and so sorts before the orders of that customer. Customer 7
  // gives "7.00 " and the name, then the products by order id.
  for (auto& row : orders.query(
           "SELECT line FROM (SELECT id AS customer, 0 AS id, printf('%d.00 ', id) || name AS line FROM "
           "customers UNION ALL SELECT customer, id, product FROM orders) ORDER BY customer, id"))
    expected.push_back(row[0]);
  CHECK(lines == expected);
}
