// Insert Subreport, over a real database: the subreport prints what belongs to each customer.
#include <filesystem>

#include "designer/database/environment/host_object.h"
#include "designer/experts/subreport/insert_sheet.h"
#include "linked_report.h"
#include "output/print/pdf_pages.h"
#include "platform/com/safe_array.h"
#include "report/document/report_template.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"
#include "support/orders_database.h"

using namespace vr;

namespace {

// clang-format off
enum : uint16_t { kSheet = 16593, kSourcePage = 16587, kTabs = 17183, kFromFile = 17121, kCreate = 17122, kName = 17123,
                  kFile = 17124, kExpert = 17126, kFromDesigner = 17165, kDesigners = 17166, kOnDemand = 17273 };
// clang-format on

Kept<RDReportDocument> reportOver(const std::string& database, const char* table,
                                  std::initializer_list<const char*> shown) {
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  REQUIRE(document->OnNewDocument());
  RDReportDefinition& report = *document->GetReportDefinition();
  addOrdersTables(report.GetDatabaseDefinition(), {database}, {table});
  RDSection& details = *report.GetSection(AreaKind::Detail);
  LogicalFont* font = report.GetFontManager()->GetFont({.face = "Arial", .size = 180});
  report.SetSectionHeight(details, 240, true);
  for (int32_t left = 0; const char* name : shown) {
    RDFieldDefinition* field = nullptr;
    checkOrders(report.GetFieldManager().FindFieldByName(name, field));
    report.InsertObject(std::make_unique<RDFieldObject>(&details, field, font, Color{}, nullptr), details,
                        {left, 0, left + 2000, 240});
    left += 2100;
  }
  return document;
}

void addText(RDSection& section, const char* text) {
  RDReportDefinition& report = *section.GetReportDefinition();
  report.SetSectionHeight(section, 240, true);
  report.InsertObject(RDTextObject::CreateWithText(
                          &section, text, report.GetFontManager()->GetFont({.face = "Arial", .size = 180})),
                      section, {0, 0, 2000, 240});
}

struct Customers : TestFolder {
  const std::string database = *this / "orders.db", file = *this / "orders.rpt";
  SqliteDatabase rows{database};
  Kept<RDReportDocument> document;

  Customers() {
    generateOrders(rows, 60);
    document = reportOver(database, "Customers", {"Customers.Name"});
    document->SetModified(false);
  }
  RDReportDefinition& report() const { return *document->GetReportDefinition(); }
  RDSection& details() const { return *report().GetSection(AreaKind::Detail); }

  void writeOrders(const std::string& selection = "") const {
    Kept<RDReportDocument> orders = reportOver(database, "Orders", {"Orders.Id"});
    RDReportDefinition& design = *orders->GetReportDefinition();
    addText(*design.GetPageAreaPair()->GetArea(true).GetSections()[0], "Begin");
    addText(*design.GetPageAreaPair()->GetArea(false).GetSections()[0], "End");
    checkOrders(
        design.SetSelectionFormula(*design.GetRecordSelectionFormula(), selection, FLSyntax::Vantrel));
    checkOrders(orders->SaveToFile(file, false));
  }
  void insert(const DialogScript& script, const HostDesigners& host = {}) const {
    DialogScript(script).queue();
    checkOrders(InsertSubreport(nullptr, details(), {0, 240}, host));
    CHECK(DialogScript::failures() == "");
  }
  std::string everything() const {
    return recordsOf(report()) + usesOf(report().GetFieldManager()) +
           std::to_string(document->GetSubreportCount()) + std::to_string(document->IsModified());
  }
};

std::function<bool(CDialog&)> onSource(const DialogScript& script) {
  return onPage(script);
}
DialogScript sourcePage() {
  return DialogScript(kSourcePage);
}

}  // namespace

TEST_CASE("A subreport from a file prints the orders of each customer, also when its file has gone") {
  Customers customers;
  const std::string selection = "{Orders.Quantity} < 5 or {Orders.Id} > 50";
  customers.writeOrders(selection);
  customers.insert(DialogScript(kSheet)
                       .step("file", onSource(sourcePage()
                                                  .press(kFromFile)
                                                  .setText(kFile, customers.file)
                                                  .step("look", looksRight("insert-subreport"))))
                       .select(kTabs, "Link")
                       .step("links", onPage(DialogScript(kLinksTab)
                                                 .expand(kFields, "Customers")
                                                 .select(kFields, "id")
                                                 .press(kAdd)
                                                 .select(kSubreportField, "customer")))
                       .step("look", looksRight("insert-subreport-links"))
                       .press(IDOK));
  REQUIRE(customers.report().GetSubreportObjects().size() == 1);
  CHECK(LinkedReport::describe(*customers.report().GetSubreportObjects()[0]) ==
        "Customers.id > ?Pm-Customers.id = Orders.customer | (" + selection +
            ")\r\nand\r\n{Orders.customer} = {?Pm-Customers.id} |  | Pm-Customers.id");
  CHECK(customers.document->GetSubreport(0)->GetReportName() == "orders.rpt");
  std::string undone;
  CHECK_FALSE(customers.document->GetUndoName(undone));

  std::filesystem::remove(customers.file);
  checkOrders(customers.document->SaveToFile(customers / "customers.rpt", false));
  OpenReport(customers / "customers.rpt").printTo(customers / "customers.pdf");
  std::vector<std::string> lines, expected;
  for (auto& page : linesOfPdf(customers / "customers.pdf"))
    lines.insert(lines.end(), page.begin(), page.end());
  for (auto& row : customers.rows.query(
           "SELECT line FROM (SELECT id AS customer, 0 AS id, name AS line FROM customers UNION ALL "
           "SELECT id, 1, 'Begin' FROM customers UNION ALL SELECT id, 1000, 'End' FROM customers UNION ALL "
           "SELECT customer, id + 1, id || '.00' FROM orders WHERE quantity < 5 OR id > 50) ORDER BY "
           "customer, id"))
    expected.push_back(row[0]);
  const auto joined = [](auto& all) {
    std::string text;
    for (auto& line : all) text += line + ", ";
    return text;
  };
  CHECK(joined(lines) == joined(expected));
}
