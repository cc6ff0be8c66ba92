/*
 * Designs a report made of charts and a cross-tab, without a list of the records.
 * designSalesReport adds the formulas and groups that these refer to, hides all sections, and
 * brings back three: the report header with two charts, each country's header with a chart of its
 * months, and the report footer with the cross-tab. The cross-tab is built first although it
 * prints last, because the chart of countries takes its data from it. namedGroups serves both the
 * months of the cross-tab and the chart of order sizes.
 */
#include "orders/sales_report.h"

#include <span>

#include "client/CrossTabGroup.h"
#include "client/CrossTabGroups.h"
#include "client/CrossTabObject.h"
#include "client/FieldDefinitions.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/GraphObject.h"
#include "client/ObjectSummaryFieldDefinitions.h"
#include "client/Section.h"
#include "client/TextObject.h"
#include "orders/report_parts.h"
#include "platform/com/safe_array.h"

namespace vr {

using namespace client;

namespace {

constexpr char kSalesTitle[] = "Sales by country, customer and month";
constexpr int32_t kTitleHeight = 600, kHeadingHeight = 400, kChartHeight = 4300;
constexpr Style kTitleStyle{20, true, kBlue}, kHeadingStyle{14, true, kBlue};

// ---- Named groups

struct NamedGroup {
  const char *name, *condition;
};

// Names and conditions, as an array of two rows.
Value namedGroups(std::span<const NamedGroup> groups) {
  // Two names and conditions by as many places as there are groups, both counted from 0.
  const SAFEARRAYBOUND bounds[] = {{2, 0}, {uint32_t(groups.size()), 0}};
  Variant array;
  array.parray = SafeArrayCreate(VT_BSTR, 2, bounds);
  array.vt = VT_ARRAY | VT_BSTR;
  int32_t place[] = {0, 0};  // the row, 0 for names and 1 for conditions; and the group
  for (const NamedGroup& group : groups) {
    for (const char* text : {group.name, group.condition}) {
      // SafeArrayPutElement copies the string, so the temporary Bstr can go after the call.
      client::check(SafeArrayPutElement(array.parray, place, Bstr(text).get()));
      // Flips 0 to 1 and back, so each group begins at row 0 again: January goes to (0, 0) and its
      // condition to (1, 0), then February to (0, 1).
      place[0] = !place[0];
    }
    ++place[1];
  }
  return array;
}

constexpr NamedGroup kMonths[] = {
    {"January", "{@Month} = 1"},  {"February", "{@Month} = 2"},  {"March", "{@Month} = 3"},
    {"April", "{@Month} = 4"},    {"May", "{@Month} = 5"},       {"June", "{@Month} = 6"},
    {"July", "{@Month} = 7"},     {"August", "{@Month} = 8"},    {"September", "{@Month} = 9"},
    {"October", "{@Month} = 10"}, {"November", "{@Month} = 11"}, {"December", "{@Month} = 12"},
};
// The generated quantities run from 1 to 9, and each falls into exactly one of these.
constexpr NamedGroup kSizesOfOrders[] = {
    {"Single pieces", "{Orders.quantity} = 1"},
    {"Two to four", "{Orders.quantity} in 2 to 4"},
    {"Five and more", "{Orders.quantity} >= 5"},
};

// ---- The cross-tab

// Countries and their customers by years and months, with the sum and the count of their orders.
CrossTabObject addCrossTab(const Section& section) {
  const CrossTabObject sales = section.AddCrossTabObject(0, 0);
  for (const char* field : {"{Customers.country}", "{Customers.name}"}) sales.RowGroups().Add(field);
  const CrossTabGroup year = sales.ColumnGroups().Add("{@Year}"),
                      month = sales.ColumnGroups().Add("{@Month}");
  year.setBackColor(kPale);
  year.setEnableSuppressSubtotal(true);
  // Specified order makes the columns follow kMonths and bear its names instead of the numbers of
  // {@Month}.
  month.setSortDirection(vrSpecifiedOrder);
  month.setSpecifiedGroups(namedGroups(kMonths));
  for (const char* field : {"{@Amount}", "{Orders.id}"}) sales.SummaryFields().Add(field);
  // Summaries count from 1, so this is {Orders.id}: the orders are counted, as a sum of their
  // numbers would mean nothing.
  sales.SummaryFields()[2].setSummaryType(vrSTCount);
  sales.RowGroups()[1].setBackColor(kPale);
  sales.setColumnGrandTotalColor(kPale);
  sales.setEnableRepeatRowLabels(true);
  return sales;
}

// ---- Charts

// Adds a chart below `top`, with room for a heading between.
GraphObject addChart(const Section& section, int32_t top, VRGraphDataType data, const Value& crossTab = {}) {
  const GraphObject chart = section.AddGraphObject(data, 0, top + kHeadingHeight, crossTab);
  chart.setWidth(kWidth);
  chart.setHeight(kChartHeight);
  return chart;
}

// The data of a chart bring titles, so it gets its looks after them.
void showValues(const GraphObject& chart) {
  chart.setDataAxisGridline(vrMajorGridlines);
  chart.setEnableShowLegend(false);
  chart.setDataPoint(vrShowValue);
  chart.setDataValueNumberFormat(vrCurrencyNoDecimal);
  chart.setTitle("");
  chart.setSubTitle("");
  chart.setXAxisTitle("");
  chart.setYAxisTitle("Sales in dollars");
}

// The months of one country: groups of the report, with their totals.
void addChartOfMonths(const Section& country) {
  const GraphObject chart = addChart(country, 0, vrGroupGraph);
  // The field is that of the report's second group, by month, so the chart needs that group
  // although its sections stay hidden.
  chart.ConditionFields().Add("{Orders.day}");
  chart.SummaryFields().Add("Sum ({@Amount})");
  showValues(chart);
}

// Records in groups that the report does not have.
void addChartOfSizes(const Section& header, int32_t top) {
  const GraphObject chart = addChart(header, top, vrDetailGraph);
  chart.ConditionFields().Add("{Orders.quantity}");
  // The plain amount, not a Sum as in addChartOfMonths: this chart groups the records itself.
  chart.SummaryFields().Add("{@Amount}");
  chart.setConditionFieldSortOrder(1, vrSpecifiedOrder);
  chart.setSpecifiedGroups(1, namedGroups(kSizesOfOrders));
  showValues(chart);
}

}  // namespace

Report designSalesReport(const Application& application, const std::string& database) {
  const Report report = newReport(application, kSalesTitle);
  addTables(report, database);
  // No decimals and no separator, so that the year reads 2023 and not 2,023.
  report.FormulaFields().Add("Year", "ToText (Year ({Orders.day}), 0, \"\")");
  report.FormulaFields().Add("Month", "Month ({Orders.day})");
  report.AddGroup(0, fieldOf(report, kCustomers, "country"), vrGCAnyValue, vrAscendingOrder);
  report.AddGroup(1, fieldOf(report, kOrders, "day"), vrGCMonthly, vrAscendingOrder);
  for (const Section& section : report.Sections()) section.setSuppress(true);

  const Section table = band(report, "RF", 0);  // It grows with the cross-tab.
  table.setNewPageBefore(true);
  const CrossTabObject sales = addCrossTab(table);

  // Offsets from the top of the section: kPart is 400 + 4300 = 4700, so the charts' headings stand
  // at 600 and 5300, and the section is 10000 high.
  constexpr int32_t kPart = kHeadingHeight + kChartHeight, kCountries = kTitleHeight,
                    kSizes = kCountries + kPart;
  const Section overview = band(report, "RH", kSizes + kPart);
  overview.setNewPageAfter(true);
  styled(overview.AddTextObject(kSalesTitle, 0, 0), kWidth, kTitleStyle);
  styled(overview.AddTextObject("Sales by country", 0, kCountries), kWidth, kHeadingStyle);
  showValues(addChart(overview, kCountries, vrCrossTabGraph, sales));
  styled(overview.AddTextObject("Sales by size of order", 0, kSizes), kWidth, kHeadingStyle);
  addChartOfSizes(overview, kSizes);

  const Section country = band(report, "GH1", kPart);
  styled(country.AddFieldObject(report.GroupNameFields()[1], 0, 0), kWidth, kHeadingStyle);
  addChartOfMonths(country);
  return report;
}

}  // namespace vr
