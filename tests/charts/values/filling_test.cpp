#include "charts/values/charted_orders.h"
#include "support/cross_tab.h"

using namespace vr;

namespace {

struct Case {
  const char* name;
  std::function<void(ChartedOrders&)> design;
  const char* sql;  // group, series, cents
};

const Case kCases[] = {
    {"one group of the report", [](auto& r) { r.insertChart(0, r.ofGroups(0, 1)); },
     "SELECT country, 'Sum of Amount', sum(cents) FROM o GROUP BY 1 ORDER BY 1 COLLATE report"},
    {"two groups", [](auto& r) { r.insertChart(0, r.ofGroups(0, 2)); },
     "SELECT country, city, sum(cents) FROM o GROUP BY 1, 2 ORDER BY 1 COLLATE report, 2 COLLATE report"},
    {"the cities of each country", [](auto& r) { r.insertChart(1, r.ofGroups(1, 1)); },
     "SELECT city, 'Sum of Amount', sum(cents) FROM o GROUP BY country, city "
     "ORDER BY country COLLATE report, 1 COLLATE report"},
    {"each record",
     [](auto& r) {
       auto data = r.ofDetails(r.field("O.Amount"));
       data->SetForEachRecord(true);
       r.insertChart(0, std::move(data));
     },
     "SELECT row_number() OVER (ORDER BY country COLLATE report, city COLLATE report, id), 'Amount', cents "
     "FROM o"},
    {"all records of each country",
     [](auto& r) {
       auto data = r.ofDetails(r.field("O.Amount"), vrSTAverage);
       data->SetForAllRecords(true);
       r.insertChart(1, std::move(data), false);
     },
     "SELECT '', 'Avg of Amount', avg(cents) FROM o GROUP BY country ORDER BY country COLLATE report"},
    {"conditions of its own",
     [](auto& r) {
       auto data = r.ofDetails(r.field("O.Amount"));
       r.addCondition(*data, "O.City", vrDescendingOrder);
       r.addCondition(*data, "O.Country");
       r.insertChart(0, std::move(data));
     },
     "SELECT city, country, sum(cents) FROM o GROUP BY 1, 2 ORDER BY 1 COLLATE report DESC"},
    {"groups in the order of the records",
     [](auto& r) {
       auto data = r.ofDetails(r.field("O.Amount"), vrSTMaximum);
       r.addCondition(*data, "O.Shipped", vrOriginalOrder);
       r.insertChart(0, std::move(data));
     },
     "SELECT iif(shipped, 'True', 'False'), 'Max of Amount', max(cents) FROM o GROUP BY 1 ORDER BY 1 "
     "DESC"},
    {"the best groups, and the others together",
     [](auto& r) {
       auto data = r.ofDetails(r.field("O.Amount"));
       RDGroupOptions options(&r.field("O.City"), 0, vrAscendingOrder);
       options.SetTopOrBottomN(2, false);
       options.SetTopNOthersName("Rest");
       data->AddConditionOptions(options);
       data->AddSortField(0, std::make_unique<RDSortField>(data->GetSummaryField(0), vrDescendingOrder));
       r.insertChart(0, std::move(data));
     },
     "WITH c AS (SELECT city, sum(cents) s, row_number() OVER (ORDER BY sum(cents) DESC) n FROM o GROUP BY "
     "1) "
     "SELECT iif(n < 3, city, 'Rest'), 'Sum of Amount', sum(s) FROM c GROUP BY 1 ORDER BY min(n)"},
    {"a running total, also where its group ends",
     [](auto& r) {
       RDRunningTotalFieldDefinition* total = nullptr;
       must(r.fields().GetRunningTotalField({&r.field("O.Amount"), vrSTSum}, "Run",
                                            makeRef<RDRunningTotalCondition>(),
                                            makeRef<RDRunningTotalCondition>(), total));
       r.show(*total);
       auto data = r.ofDetails(*total, vrSTMaximum);
       data->SetForAllRecords(true);
       r.insertChart(1, std::move(data), false);
     },
     "WITH t AS (SELECT country, sum(cents) OVER (ORDER BY country COLLATE report, city, id) s FROM o) "
     "SELECT '', 'Max of #Run', max(s) FROM t GROUP BY country ORDER BY country COLLATE report"},
    {"the rows of a cross-tab", [](auto& r) { r.insertChart(0, r.ofCrossTab(GridLayout::Rows, false)); },
     "SELECT country, 'Sum of Amount', sum(cents) FROM o GROUP BY 1 ORDER BY 1 COLLATE report"},
    {"its columns, divided", [](auto& r) { r.insertChart(0, r.ofCrossTab(GridLayout::Columns, true)); },
     "SELECT country, city, sum(cents) FROM o GROUP BY 1, 2 ORDER BY 1 COLLATE report, 2 COLLATE report"},
    {"its rows by its columns",
     [](auto& r) { r.insertChart(0, r.ofCrossTab(GridLayout::RowsByColumns, true)); },
     "SELECT country, iif(shipped, 'True', 'False'), sum(cents) FROM o GROUP BY 1, 2 "
     "ORDER BY 1 COLLATE report, 2"},
    {"its columns by its rows",
     [](auto& r) { r.insertChart(0, r.ofCrossTab(GridLayout::ColumnsByRows, true)); },
     "SELECT iif(shipped, 'True', 'False'), country, sum(cents) FROM o GROUP BY 1, 2 "
     "ORDER BY 1, 2 COLLATE report"},
};

}  // namespace

TEST_CASE("Charts show the groups and the records of their place") {
  for (const Case& c : kCases) {
    CAPTURE(c.name);
    ChartedOrders report;
    report.groupByCountryAndCity();
    c.design(report);
    CHECK(report.values() == report.sql(c.sql));
  }
}
