#include "pdf_pages.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/special_fields.h"
#include "report/objects/field_object.h"
#include "report/sources/data_source_manager.h"
#include "support/customer_report.h"
#include "support/orders_database.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

TEST_CASE("Linked subreports print the orders of each customer, as SQLite has them") {
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 900);
  database.execute(
      "DELETE FROM orders WHERE customer = 2; DELETE FROM orders WHERE customer = 3 AND id > "
      "(SELECT min(id) FROM orders WHERE customer = 3); UPDATE orders SET customer = 4 WHERE customer > 20");
  saveCustomerReport({folder / "orders.db"}, OrdersOfCustomer::InSubreport, folder / "customers.rpt");
  OpenReport report(folder / "customers.rpt");
  report.printTo(folder / "customers.pdf");

  std::vector<std::string> lines, expected;
  const auto pages = linesOfPdf(folder / "customers.pdf");
  for (auto& page : pages) lines.insert(lines.end(), page.begin(), page.end());
  for (auto& row : database.query(
           "SELECT line FROM (SELECT id AS customer, 0 AS id, printf('%d.00 ', id) || name AS line FROM "
           "customers "
           "UNION ALL SELECT customer, id, printf('%d.00 ', id) || product || ' ' || quantity FROM orders) "
           "ORDER BY customer, id"))
    expected.push_back(row[0]);
  CHECK(pages.size() > 10);
  REQUIRE(lines.size() == expected.size());
  for (size_t i = 0; i < lines.size(); ++i) REQUIRE(lines[i] == expected[i]);
}

TEST_CASE("The records of subreports go with their pages, unless they are to be saved") {
  constexpr int kCustomers = 40, kMostHeld = 20;
  TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, kCustomers * 30);
  saveCustomerReport({folder / "orders.db"}, OrdersOfCustomer::InSubreport, folder / "customers.rpt");
  std::vector<std::vector<std::string>> first;
  for (const bool saves : {false, true}) {
    CAPTURE(saves);
    OpenReport report(folder / "customers.rpt");
    report.document().SetSaveDataWithReport(saves);
    report.printTo(folder / "first.pdf");
    const DSDataSourceManager& sources = *report.document().GetSubreport(0)->GetDataSourceManager();
    int held = 0;
    while (sources.GetDataSourceAt(held)) ++held;
    if (saves)
      CHECK(held >= kCustomers);
    else
      CHECK(held <= kMostHeld);

    report.printTo(folder / "again.pdf");
    if (first.empty()) first = linesOfPdf(folder / "first.pdf");
    CHECK(linesOfPdf(folder / "first.pdf") == first);
    CHECK(linesOfPdf(folder / "again.pdf") == first);
  }
}

// Beside each order its subreport shows how many pieces all customers have bought up to it. The total of
// them stands at the report's end.
TEST_CASE("Subreports add up a total, and print again without their database") {
  TestFolder folder;
  const std::string file = folder / "orders.db", kept = folder / "kept.rpt";
  std::string total;
  {
    SqliteDatabase database(file);
    generateOrders(database, 900);
    total = database.query("SELECT sum(quantity) FROM orders")[0][0];
  }
  saveCustomerReport({file}, OrdersOfCustomer::InSubreport, folder / "customers.rpt");
  OpenReport report(folder / "customers.rpt");
  report.document().SetSaveDataWithReport(true);
  RDReportDefinition& main = *report.document().GetReportDefinition();
  RDReportDefinition& lines = *report.document().GetSubreport(0)->GetReportDefinition();
  const auto show = [](RDSection& in, RDFieldDefinition& field, int32_t left) {
    RDReportDefinition& design = *in.GetReportDefinition();
    in.GetDesignOptions().edit().suppress = false;
    design.SetSectionHeight(in, 240, true);
    design.InsertObject(
        std::make_unique<RDFieldObject>(
            &in, &field, design.GetFontManager()->GetFont({.face = "Arial", .size = 180}), Color{}, nullptr),
        in, {left, 0, left + 2000, 240});
  };
  const auto formula = [](RDReportDefinition& design, const std::string& step) -> RDFieldDefinition& {
    RDFormulaFieldDefinition* made = nullptr;
    checkOrders(design.GetFieldManager().AddFormulaField("Total", {}, made));
    made->SetFormulaText("WhilePrintingRecords; Shared NumberVar total; " + step + "ToText(total, 0, '')");
    return *made;
  };
  RDSection& footer = *main.GetSection(AreaKind::Report, 0, 0, false);
  footer.GetDesignOptions().edit().newPageBefore = false;
  RDSpecialVarFieldDefinition* pageOfPages = nullptr;
  checkOrders(main.GetFieldManager().GetSpecialVarField(vrSVTPageNofM, pageOfPages));
  show(*lines.GetSection(AreaKind::Detail), formula(lines, "total := total + {Orders.Quantity}; "), 7200);
  show(footer, formula(main, ""), 0);
  show(footer, *pageOfPages, 2400);

  report.printTo(folder / "before.pdf");
  const auto before = linesOfPdf(folder / "before.pdf");
  const std::string count = std::to_string(before.size());
  CHECK(before.size() > 10);
  CHECK(before.back().back() == total + " Page " + count + " of " + count);
  checkOrders(report.document().SaveToFile(kept, true));
  must(QMRemoveFile(file));
  OpenReport(kept).printTo(folder / "after.pdf");
  CHECK(linesOfPdf(folder / "after.pdf") == before);
}
