#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/Report.h"
#include "framework/print/printer.h"
#include "output/print/pdf_pages.h"
#include "report/document/report_document.h"
#include "report/document/report_template.h"
#include "support/handles.h"
#include "support/orders_database.h"

using namespace vr;

TEST_CASE("A linked subreport that clients have made shows the rows of each record") {
  const TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 70);
  const Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  REQUIRE(document->OnNewDocument());

  const auto addTable = [&](const client::Report& to, const char* table) {
    to.Database().Tables().Add(table, {}, {}, {}, "x2sodbc.dll", folder / "orders.db");
  };
  const auto report = handleOf<client::Report>(*document);
  addTable(report, "Customers");
  const auto sortById = [](const client::Report& of) {
    of.RecordSortFields().Add(of.Database().Tables()[1].Fields()[1], vrAscendingOrder);
  };
  sortById(report);
  const client::Section details = report.Sections()["D"];
  details.AddFieldObject("{Customers.Name}", 0, 0);
  const client::SubreportObject shown = details.AddSubreportObject("Orders", 0, 300);
  const client::Report orders = shown.OpenSubreport();
  addTable(orders, "Orders");
  orders.Sections()["D"].AddFieldObject("{Orders.Product}", 0, 0);
  sortById(orders);
  orders.ParameterFields().Add("Least", vrNumberField).SetCurrentValue(3);
  orders.setRecordSelectionFormula("{Orders.Quantity} = 1 or {Orders.Quantity} >= {?Least}");
  shown.Links().Add("{Customers.Id}", "{Orders.Customer}");

  report.SelectPrinter(FindInstalledPrinter("PDF")->driver, "PDF", folder / "orders.pdf");
  report.setDisplayProgressDialog(false);
  report.PrintOut(false);

  std::vector<std::string> printed, expected;
  for (const auto& page : linesOfPdf(folder / "orders.pdf"))
    printed.insert(printed.end(), page.begin(), page.end());
  for (const auto& customer : database.query("SELECT id, name FROM customers ORDER BY id")) {
    expected.push_back(customer[1]);
    for (const auto& order : database.query(
             "SELECT product FROM orders WHERE quantity <> 2 AND customer = " + customer[0] + " ORDER BY id"))
      expected.push_back(order[0]);
  }
  CHECK(printed == expected);
}
