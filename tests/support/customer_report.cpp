/*
 * Builds a report of customers with their orders and saves it, in one of two forms. Grouped reads
 * both tables in the main report and prints the customer in a group header; the other form prints
 * customers in the details and puts a linked subreport below them. Both place their fields with
 * show() and end with hideOthers(), which must come after the last object is placed.
 */
#include "support/customer_report.h"

#include "database/definition/database_definition.h"
#include "framework/draw/font_manager.h"
#include "framework/print/printer.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_template.h"
#include "report/fields/field_manager.h"
#include "report/fields/parameter_field.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"

namespace vr {
namespace {

// There are 1440 twips to an inch, so the margin is half an inch and a line a sixth of one.
constexpr int32_t kMargin = 720, kLine = 240, kColumn = 2400;  // twips

RDFieldDefinition& fieldOf(RDReportDefinition& report, std::string_view name) {
  RDFieldDefinition* found = nullptr;
  checkOrders(report.GetFieldManager().FindFieldByName(name, found));
  // The lookup may succeed without a field, so that case throws here and callers can use the
  // reference unchecked.
  if (!found) throw std::runtime_error("there is no field " + std::string(name));
  return *found;
}

// Puts the fields side by side on one line from the left edge of the section, a column for each
// name.
void show(RDSection& section, std::initializer_list<const char*> fields) {
  RDReportDefinition& report = *section.GetReportDefinition();
  LogicalFont* font = report.GetFontManager()->GetFont({.face = "Arial", .size = 180});
  SetSectionHeight(report, section, kLine, true);
  // Fields start 2400 twips apart and are 2300 wide, which leaves a gap of 100: the second one
  // runs from 2400 to 4700.
  for (int32_t left = 0; const char* name : fields) {
    InsertObject(report,
                 std::make_unique<RDFieldObject>(&section, &fieldOf(report, name), font, Color{}, nullptr),
                 section, {left, 0, left + kColumn - 100, kLine});
    left += kColumn;
  }
}

// Suppresses the sections without objects, so they take no room in print. A section filled after
// this call would stay suppressed.
void hideOthers(RDReportDefinition& report) {
  for (RDSection* section : report.GetSections())
    if (section->GetObjects().IsEmpty()) section->GetDesignOptions().edit().suppress = true;
}

}  // namespace

// Makes the subreport's document and definition first, then its content, then the link, and last
// the object that shows it in the main report's details. The main report must already have the
// Customers table, since the link looks up Customers.Id there.
RDSubreportObject& addOrdersOfCustomer(RDReportDefinition& report, const OrdersServer& server, int32_t left) {
  RDReportDocument* document = report.GetDocument()->CreateSubreport();
  if (!document) throw std::runtime_error("no subreport");
  document->SetReportName("Orders");
  // The new document gets its definition here; the next line already works on it.
  document->SetReportDefinition(std::make_unique<RDReportDefinition>(document));
  RDReportDefinition& lines = *document->GetReportDefinition();
  checkOrders(lines.Initialize(nullptr, nullptr, false));
  // Orders is enough, because the customer's number arrives through the parameter and not through
  // a join.
  addOrdersTables(lines.GetDatabaseDefinition(), server, {"Orders"});
  show(*lines.GetSection(AreaKind::Detail), {"Orders.Id", "Orders.Product", "Orders.Quantity"});
  lines.SetRecordSortField(0, std::make_unique<RDSortField>(&fieldOf(lines, "Orders.Id")));
  hideOthers(lines);

  RDPromptingVarFieldDefinition* parameter = nullptr;
  // The parameter has to exist before the selection formula below can name it.
  checkOrders(lines.GetFieldManager().AddParameterField("Customer", FieldType::Number, {}, parameter));
  checkOrders(lines.SetSelectionFormula(*lines.GetRecordSelectionFormula(), "{Orders.Customer} = {?Customer}",
                                        FLSyntax::Vantrel));
  auto links = std::make_unique<RDSubreportPromptingVarLinkObject>();
  // Ties three fields together: the parameter, the field of the main report that fills it, and the
  // field of the subreport that it is compared with.
  links->AddLink(parameter, &fieldOf(report, "Customers.Id"), &fieldOf(lines, "Orders.Customer"));

  RDSection& details = *report.GetSection(AreaKind::Detail);
  // Two lines: the customer's fields keep the first, from 0 to 240, and the subreport gets the
  // second, from 240 to 480.
  SetSectionHeight(report, details, 2 * kLine, true);
  // The object refers to its document by the subdocument number, so the document has to be made
  // before it.
  auto made = std::make_unique<RDSubreportObject>(
      &details, report.GetFontManager()->GetFont({.face = "Arial", .size = 180}), Color{},
      document->GetSubdocumentNumber());
  made->SetPromptingVarLinks(std::move(links));
  // InsertObject takes ownership, so from here on the object is reached through the returned
  // reference. Its width of three columns matches the three fields shown in the subreport.
  auto& object = static_cast<RDSubreportObject&>(
      InsertObject(report, std::move(made), details, {left, kLine, left + 3 * kColumn, 2 * kLine}));
  // Edited as a copy and set again as a whole, so that SetObjectFormat can refuse it. Without
  // keepTogether, a long list of orders may run on to the next page.
  RDReportObjectFormat format = *object.GetObjectFormat();
  format.edit().keepTogether = false;
  checkOrders(object.SetObjectFormat(format));
  return object;
}

void saveCustomerReport(const OrdersServer& server, OrdersOfCustomer kind, const std::string& path) {
  Kept<RDReportDocument> document = RDReportDocTemplate::GetInstance().CreateNewDocument();
  if (!document->OnNewDocument()) throw std::runtime_error("no new report");
  RDReportDefinition& report = *document->GetReportDefinition();
  // The fields member says which settings count; here it is the paper size and nothing else.
  const DEVMODE a4{.fields = DM_PAPERSIZE, .paperSize = DMPAPER_A4};
  report.SetPrinter(CreateDefaultPrinterWithDevMode(&a4), true);
  report.SetPageMargins({kMargin, kMargin, kMargin, kMargin});
  if (kind == OrdersOfCustomer::Grouped) {
    addOrdersTables(report.GetDatabaseDefinition(), server, {"Orders", "Customers"});
    // The report owns the pair from here on; the condition is set through the returned reference.
    RDGroupAreaPair& group =
        report.InsertGroupAreaPair(std::make_unique<RDGroupAreaPair>(uint16_t(0), &report));
    group.SetGroupCondition(RDGroupOptions(&fieldOf(report, "Customers.Id"), 0, vrAscendingOrder));
    // The header carries the customer once for its group, so the details need to show the orders
    // alone.
    show(*group.GetHeaderArea().GetSections()[0], {"Customers.Id", "Customers.Name"});
    show(*report.GetSection(AreaKind::Detail), {"Orders.Id", "Orders.Product", "Orders.Quantity"});
    report.SetRecordSortField(0, std::make_unique<RDSortField>(&fieldOf(report, "Orders.Id")));
  } else {
    addOrdersTables(report.GetDatabaseDefinition(), server, {"Customers"});
    show(*report.GetSection(AreaKind::Detail), {"Customers.Id", "Customers.Name"});
    addOrdersOfCustomer(report, server);
  }
  // Lets the details break across pages in both forms, as the subreport in them may be longer than
  // a page.
  report.GetSection(AreaKind::Detail)->GetDesignOptions().edit().keepTogether = false;
  hideOthers(report);
  checkOrders(document->SaveToFile(path, false));
}

}  // namespace vr
