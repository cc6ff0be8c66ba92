// From the Format Editor to paper, through the report's file.
#include "designer/format/field_sheets.h"
#include "output/print/pdf_pages.h"
#include "platform/window/script_steps.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_manager.h"
#include "report/objects/field_object.h"
#include "support/orders_database.h"
#include "support/test_pch.h"
#include "text_ids.h"

namespace vr::printed_styles {
namespace {

void chooseStyle(RDReportDocument& document, std::string_view name, uint16_t page, const char* style) {
  RDReportDefinition& report = *document.GetReportDefinition();
  RDFieldDefinition* field = nullptr;
  must(report.GetFieldManager().FindFieldByName(name, field));
  for (const auto& object : report.GetSection(AreaKind::Detail)->GetObjects()) {
    if (object->GetFieldDefinition() != field) continue;
    VFieldObjectPropertySheet sheet(nullptr, static_cast<RDFieldObject&>(*object), FormatTab::Value);
    DialogScript(uint16_t(textId::formatEditor))
        .step("style", onPage(DialogScript(page).select(1000, style)))
        .press(IDOK)
        .queue();
    CHECK(sheet.DoModal() == IDOK);
    must(document.ConfirmAndSubmitCommand(sheet.AddChangeCommands()));
  }
  CHECK(DialogScript::failures() == "");
}

}  // namespace

TEST_CASE("a page prints dates and amounts in the styles that were chosen") {
  const TestFolder folder;
  const std::string styled = folder / "styled.rpt", pdf = folder / "orders.pdf";
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 12);
  database.execute("UPDATE orders SET price = -1000 - id, quantity = 1 WHERE id % 3 = 0");
  saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
  {
    const OpenReport report(folder / "orders.rpt");
    chooseStyle(report.document(), "Orders.Day", 101, "03/01/1999");
    chooseStyle(report.document(), "@Amount", 16840, "$(1,123.00)");
    must(report.document().SaveToFile(styled, true));
  }
  OpenReport(styled).printTo(pdf);

  std::vector<std::string> printed;
  for (const auto& page : linesOfPdf(pdf)) printed.insert(printed.end(), page.begin(), page.end());
  for (const auto& row : database.query(R"(
      SELECT printf('%d %s %s 1 ($%,d.00) $(%,d.00)', id, strftime('%m/%d/%Y', day), product, -price, -price)
      FROM orders WHERE price < 0)"))
    CHECK(std::ranges::count(printed, row[0]) == 1);
}

}  // namespace vr::printed_styles
