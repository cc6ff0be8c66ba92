#include "support/orders_cross_tab.h"

#include "database/definition/database_definition.h"
#include "framework/document/summary_info.h"
#include "framework/print/printer.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/definition/report_definition.h"
#include "report/document/report_template.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"

namespace vr {
namespace {

constexpr char kTitle[] = "Sales by customer and month";
constexpr int32_t kMargin = 720;
constexpr Color kPale = rgb(225, 235, 245), kPaler = rgb(242, 246, 250);

}  // namespace

const CrossTabShape kOrdersCrossTab{.rows = {"Customers.Country", "Customers.Name"},
                                    .columns = {{"Orders.Day", vrGCAnnually}, {"Orders.Day", vrGCMonthly}},
                                    .summaries = {{"@Amount", vrSTSum}, {"Orders.Id", vrSTCount}}};

void saveOrdersCrossTab(const OrdersServer& server, const std::string& path,
                        const std::function<void(RDCrossTabObject&)>& change, const CrossTabShape& shape) {
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  if (!document->OnNewDocument()) throw std::runtime_error("no new report");
  RDReportDefinition& report = *document->GetReportDefinition();
  addOrdersTables(report.GetDatabaseDefinition(), server, {"Orders", "Customers"});
  document->GetSummaryInfo()->SetTitle(kTitle);
  const DEVMODE a4{.fields = DM_PAPERSIZE, .paperSize = DMPAPER_A4};
  report.SetPrinter(CreateDefaultPrinterWithDevMode(&a4), true);
  report.SetPageMargins({kMargin, kMargin, kMargin, kMargin});
  RDFormulaFieldDefinition* amount = nullptr;
  checkOrders(report.GetFieldManager().AddFormulaField("Amount", {}, amount));
  amount->SetFormulaText("{Orders.Quantity} * {Orders.Price}");

  for (AreaKind kind : {AreaKind::Detail, AreaKind::Page})
    for (bool isHeader : {true, false})
      if (RDSection* section = report.GetSection(kind, 0, 0, isHeader))
        section->GetDesignOptions().edit().suppress = true;

  RDSection& header = *report.GetReportAreaPair()->GetArea(true).GetSections()[0];
  RDCrossTabObject& sales = addCrossTab(header, shape);
  RDCrossTabDefinition& definition = sales.GetDefinition();
  for (Axis axis : kAxes) {
    definition.GetAt(axis, 0)->colour = kPale;
    definition.GetAt(axis, 1)->colour = kPaler;
  }
  if (change) change(sales);
  sales.Layout();
  SetSectionHeight(report, header, sales.GetFullRect().bottom, true);
  checkOrders(document->SaveToFile(path, false));
}

}  // namespace vr
