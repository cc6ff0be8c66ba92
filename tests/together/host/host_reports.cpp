/*
 * Builds an orders database, then designs two reports on it, one plain and one with much to
 * compute, and saves each twice: as designed, and again after its records were read. Each design
 * function adds tables first, then groups and parameters, then the fields and formulas that refer
 * to them by name, so the order of these calls matters. The parameter setter at the end finds
 * parameters by name and suits either report.
 */
#include "host_reports.h"

#include "client/Application.h"
#include "client/Area.h"
#include "client/Areas.h"
#include "client/CrossTabGroup.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/FieldDefinitions.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/GraphObject.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/Sections.h"
#include "client/SortFields.h"
#include "client/SubreportLinks.h"
#include "client/SubreportObject.h"
#include "orders/orders_database.h"
#include "orders/report_parts.h"

namespace vr {
namespace {

using namespace client;

// Needs a report that has its first group already, since the subreport goes into a new section of
// that group's footer area. The inner report gets tables of its own from the same database and is
// grouped by product.
void addSubreport(const Report& report, const std::string& database) {
  const SubreportObject shown = report.Areas()["GF1"].Sections().Add().AddSubreportObject("Products", 0, 0);
  const Report inner = shown.OpenSubreport();
  addTables(inner, database);
  inner.AddGroup(0, fieldOf(inner, kOrders, "product"), vrGCAnyValue, vrAscendingOrder);
  for (const Section& section : inner.Sections()) section.setSuppress(true);
  band(inner, "GF1", kLine).AddSummaryFieldObject("{@Amount}", vrSTSum, 0, 0);
  const GraphObject chart = band(inner, "RF", 3000).AddGraphObject(vrGroupGraph, 0, 0);
  chart.ConditionFields().Add("{Orders.product}");
  // The chart takes its values from a summary that it names by its formula, so the sum in the
  // group footer is added before it.
  chart.SummaryFields().Add("Sum ({@Amount})");
  // Ties the subreport to the country that the outer report groups by.
  shown.Links().Add("{Customers.country}", "{Customers.country}");
}

Report designPlainReport(const Application& application, const std::string& database) {
  const Report report = newReport(application, "Plain");
  addTables(report, database);
  report.ParameterFields().Add("Country", vrStringField).SetCurrentValue("All");
  // With "All" the list holds the parameter's own value, so every record passes. With "Brasil" the
  // list is "All" and the record's country, so just the customers from Brasil pass. The parameter
  // must exist before this formula names it.
  report.setRecordSelectionFormula("{?Country} in [\"All\", {Customers.country}]");
  report.AddGroup(0, fieldOf(report, kOrders, "day"), vrGCMonthly, vrAscendingOrder);
  report.RecordSortFields().Add(fieldOf(report, kOrders, "price"), vrDescendingOrder);
  // The index counts from 1, and this entry exists only because the group was added above.
  band(report, "GH1", kLine).AddFieldObject(report.GroupNameFields()[1], 0, 0);
  band(report, "D", kLine).AddFieldObject("{Customers.name}", 0, 0);
  report.Sections()["D"].AddFieldObject("{@Amount}", 3000, 0);
  band(report, "GF1", kLine).AddSummaryFieldObject("{@Amount}", vrSTSum, 3000, 0);
  return report;
}

// Something of all that takes its time: large cross-tabs, totals that others need, a subreport, the number of
// pages.
Report designMixedReport(const Application& application, const std::string& database) {
  const Report report = newReport(application, "Mixed");
  addTables(report, database);
  report.AddGroup(0, fieldOf(report, kCustomers, "country"), vrGCAnyValue, vrAscendingOrder);
  report.ParameterFields().Add("Least", vrNumberField).SetCurrentValue(2);
  // With Least at 2, an order of quantity 1 is dropped unless its id leaves 1 when divided by 7,
  // as 8 or 15 do. The second half thus keeps some orders however high Least is set.
  report.setRecordSelectionFormula("{Orders.quantity} >= {?Least} or {Orders.id} mod 7 = 1");

  const CrossTabObject byMonth = band(report, "RF", 400).AddCrossTabObject(0, 0);
  byMonth.RowGroups().Add("{Customers.name}");
  byMonth.ColumnGroups().Add("{Orders.day}").setCondition(vrGCMonthly);
  byMonth.SummaryFields().Add("{@Amount}");
  byMonth.SummaryFields().Add("{Orders.id}");
  // This one stands in the group's header, so its totals must be ready before the details of the
  // group are laid out.
  const CrossTabObject ofGroup = band(report, "GH1", 400).AddCrossTabObject(0, 0);
  ofGroup.RowGroups().Add("{Orders.product}");
  ofGroup.ColumnGroups().Add("{Orders.quantity}");
  ofGroup.SummaryFields().Add("{@Amount}");

  const Section details = band(report, "D", kLine);
  // Each pass places a field at the old value and moves on: 0, 1500, 3000. That leaves 4500 for
  // the running total below.
  int32_t left = 0;
  for (const char* field : {"{Orders.id}", "{Orders.product}", "{Customers.name}"})
    details.AddFieldObject(field, std::exchange(left, left + 1500), 0);
  const RunningTotalFieldDefinition soFar = report.RunningTotalFields().Add("So far");
  soFar.SetSummarizedField("{Orders.quantity}");
  soFar.setSummaryType(vrSTSum);
  details.AddFieldObject(soFar, left, 0);

  const Section footer = report.Sections()["GF1"];
  footer.AddSummaryFieldObject("{@Amount}", vrSTSum, 6000, 0);
  // Summarizes a summary: the text names the sum added by the line before, which therefore has to
  // come first.
  footer.AddSummaryFieldObject("Sum ({@Amount})", vrSTDPercentage, 8000, 0, 0);
  report.Areas()["GH1"].setTopOrBottomNGroupSortOrder(vrAllGroupsSorted);
  // The M of "N of M" is known only when the last page has been laid out, so even the first footer
  // depends on the whole report.
  band(report, "PF", 300).AddSpecialVarFieldObject(vrSVTPageNofM, 0, 0);
  addSubreport(report, database);
  return report;
}

}  // namespace

void setHostParameters(const Report& report, const char* country, int32_t least) {
  // Goes through what the report has, not through what is asked for. The plain report has just
  // Country and the mixed one just Least, so the value for the other is passed over without an
  // error.
  for (const ParameterFieldDefinition& parameter : report.ParameterFields()) {
    if (parameter.ParameterFieldName() == "Country") parameter.SetCurrentValue(country);
    if (parameter.ParameterFieldName() == "Least") parameter.SetCurrentValue(least);
  }
}

void designHostReports(const Application& application, const std::string& folder) {
  constexpr int kOrderCount = 200;
  const std::string database = folder + "/orders.db";
  makeDatabase(database, [](sqlite3& shop) {
    generateOrders(shop, kOrderCount);
    // Runs after the orders are generated, because it derives one row for each distinct product
    // from them. The pictures stay NULL.
    executeSql(shop,
               "CREATE TABLE products (name VARCHAR(20), picture BLOB);"
               "INSERT INTO main.products SELECT DISTINCT product, NULL FROM orders");
  });
  const std::pair<const char*, Report> reports[] = {{"plain", designPlainReport(application, database)},
                                                    {"mixed", designMixedReport(application, database)}};
  for (const auto& [name, report] : reports) {
    // Saved before the parameters change, so mixed.rpt keeps Least at 2 as designed, while the
    // records in mixed_data.rpt are read with 3.
    report.Save(folder + "/" + name + ".rpt");
    setHostParameters(report, "All", 3);
    report.setDisplayProgressDialog(false);
    // Must come between the two saves: it fetches the records that the second file carries.
    report.ReadRecords();
    report.Save(folder + "/" + name + "_data.rpt");
  }
}

}  // namespace vr
