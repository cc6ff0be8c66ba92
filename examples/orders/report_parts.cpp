/*
 * Sets up what the demo's reports share: the page, the linked tables with their {@Amount}, and
 * bands shown at a given height.
 */
#include "orders/report_parts.h"

namespace vr {

using namespace client;

Report newReport(const Application& application, const std::string& title) {
  const Report report = application.NewReport();
  report.setReportTitle(title);
  report.setPaperSize(vrPaperA4);
  report.setLeftMargin(kMargin);
  report.setRightMargin(kMargin);
  report.setTopMargin(kMargin);
  report.setBottomMargin(kMargin);
  return report;
}

void addTables(const Report& report, const std::string& database) {
  const DatabaseTables tables = report.Database().Tables();
  // The order has to follow the enum Table, whose values 1 to 3 pick these tables below and in
  // fieldOf.
  for (const char* name : {"Orders", "Customers", "Products"})
    tables.Add(name, {}, {}, {}, "XQSODBC.DLL", database);  // the driver, and a SQLite file
  const TableLinks links = report.Database().Links();
  // The last two arguments: whole values must match, and no index is named.
  auto link = [&](Table table, const char* from, const char* to) {
    links.Add(tables[kOrders], tables[table], from, to, vrJTEqual, vrLTLookupParallel, false, -1);
  };
  link(kCustomers, "{Orders.customer}", "{Customers.id}");
  link(kProducts, "{Orders.product}", "{Products.name}");
  // Three pieces at 12.90 give 38.70. The totals, the charts and the alert refer to the formula by
  // this name.
  report.FormulaFields().Add("Amount", "{Orders.quantity} * {Orders.price}");
}

Object fieldOf(const Report& report, Table table, const char* name) {
  return report.Database().Tables()[table].Fields().GetItemByName(name);
}

Section band(const Report& report, const char* name, int32_t height) {
  const Section section = report.Sections()[name];
  // Some callers hide every section first and rely on this to bring theirs back.
  section.setSuppress(false);
  section.setHeight(height);
  return section;
}

}  // namespace vr
