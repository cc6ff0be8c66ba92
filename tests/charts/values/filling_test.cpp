/*
 * Compares the values that charts show with rows of SQL or with lines written out by hand. For the
 * table, a design puts its chart into a fresh, grouped report, valuesOf walks a reader over the
 * records and turns the chart's grids into lines, and rowsOf makes such lines from the database,
 * so order counts as well as amounts. Later tests change a report that has already shown its
 * chart; they load it again before they open another reader, and some first invalidate the node
 * lists of the data source manager.
 */
#include "charts/values/charted.h"
#include "engine/datasources/orders.h"
#include "engine/totals/group_name.h"
#include "output/formatting/book.h"
#include "output/formatting/subreport/customers.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/subreport_source.h"
#include "support/cross_tab.h"

using namespace vr;

namespace {

// The design finds the report already grouped by country and city. The SQL must give three columns
// and sort its rows as the chart is read: by the place of the chart, then by group, then by
// series.
struct Case {
  const char* name;
  std::function<void(Orders&)> design;
  const char* sql;  // group, series, cents
};

const Case kCases[] = {
    {"one group of the report",
     [](auto& r) { insertChart(r.definition(), 0, ofGroups(r.definition(), 0, 1)); },
     "SELECT country, 'Sum of Amount', sum(cents) FROM o GROUP BY 1 ORDER BY 1 COLLATE report"},
    {"two groups", [](auto& r) { insertChart(r.definition(), 0, ofGroups(r.definition(), 0, 2)); },
     "SELECT country, city, sum(cents) FROM o GROUP BY 1, 2 ORDER BY 1 COLLATE report, 2"},
    {"two groups, of which the inner ones come again in the order of the records",
     [](auto& r) {
       // The orders of Chile alternate between Arica and Talca, with 10, 3, 4 and 7. In the order
       // of the records each of them therefore begins a new group, which the SQL gets by grouping
       // by id. Those of Peru stay together, hence the constant 0.
       r.definition().GetGroupAreaPair(1)->SetGroupCondition(
           RDGroupOptions(&r.field("O.City"), 0, vrOriginalOrder));
       insertChart(r.definition(), 0, ofGroups(r.definition(), 0, 2));
     },
     "SELECT country, city, sum(cents) FROM o GROUP BY country, iif(country = 'Peru', 0, id) "
     "ORDER BY country COLLATE report, min(id)"},
    {"the cities of each country",
     [](auto& r) { insertChart(r.definition(), 1, ofGroups(r.definition(), 1, 1)); },
     "SELECT city, 'Sum of Amount', sum(cents) FROM o GROUP BY country, city "
     "ORDER BY country COLLATE report, 1 COLLATE report"},
    {"each record",
     [](auto& r) {
       // With a group for each record, the groups are called by their number in the order of the
       // report, and the series by the field itself, without "Sum of".
       auto data = ofDetails(r.definition(), r.field("O.Amount"));
       data->SetForEachRecord(true);
       insertChart(r.definition(), 0, std::move(data));
     },
     "SELECT row_number() OVER (ORDER BY country COLLATE report, city COLLATE report, id), 'Amount', cents "
     "FROM o"},
    {"all records of each country",
     [](auto& r) {
       // All records make a single group without a name. The chart stands in the footer of each
       // country, so there is one line for each.
       auto data = ofDetails(r.definition(), r.field("O.Amount"), vrSTAverage);
       data->SetForAllRecords(true);
       insertChart(r.definition(), 1, std::move(data), false);
     },
     "SELECT '', 'Avg of Amount', avg(cents) FROM o GROUP BY country ORDER BY country COLLATE report"},
    {"all records of each country, also those of cities that a top N cuts off",
     [](auto& r) {
       // The cities are ranked by their own sum, that of level 2, and the first alone is kept; the
       // flag true discards the others. The SQL has no such limit, because the chart still counts
       // the records of the discarded cities.
       r.definition().SetGroupSortField(
           0, std::make_unique<RDSortField>(&r.summary(r.field("O.Amount"), 2), vrDescendingOrder));
       r.definition().GetGroupAreaPair(1)->GetGroupOptions().SetTopOrBottomN(1, true);
       auto data = ofDetails(r.definition(), r.field("O.Amount"));
       addCondition(r.definition(), *data, "O.Shipped", vrAscendingOrder);
       insertChart(r.definition(), 1, std::move(data), false);
     },
     "SELECT iif(shipped, 'True', 'False'), 'Sum of Amount', sum(cents) FROM o GROUP BY country, shipped "
     "ORDER BY country COLLATE report, 1"},
    {"conditions of its own",
     [](auto& r) {
       // The first condition gives the groups and the second the series. A city lies in one
       // country here, so most cells are empty and add no line.
       auto data = ofDetails(r.definition(), r.field("O.Amount"));
       addCondition(r.definition(), *data, "O.City", vrDescendingOrder);
       addCondition(r.definition(), *data, "O.Country", vrAscendingOrder);
       insertChart(r.definition(), 0, std::move(data));
     },
     "SELECT city, country, sum(cents) FROM o GROUP BY 1, 2 ORDER BY 1 COLLATE report DESC"},
    {"a formula that uses a total, which is known by then",
     [](auto& r) {
       // The count covers the whole report, so each amount can be weighted only after all records
       // have been read. The SQL takes that count from a query of its own.
       auto data = ofDetails(r.definition(), r.addFormula("Weighted", "{O.Amount} * Count ({O.Id})"));
       addCondition(r.definition(), *data, "O.City", vrAscendingOrder);
       insertChart(r.definition(), 0, std::move(data));
     },
     "SELECT city, 'Sum of @Weighted', sum(cents) * (SELECT count(*) FROM o) FROM o GROUP BY 1 "
     "ORDER BY 1 COLLATE report"},
    {"groups of which letter case makes no other ones",
     [](auto& r) {
       r.definition().SetCaseInsensitiveCompare(true);
       // One order has its city in capitals. That would make another group if letter case counted;
       // here it falls in with the rest, under the name in its usual spelling.
       r.addFormula("Mixed", "If {O.Id} = 5 Then UpperCase ({O.City}) Else {O.City}");
       auto data = ofDetails(r.definition(), r.field("O.Amount"));
       addCondition(r.definition(), *data, "@Mixed", vrAscendingOrder);
       insertChart(r.definition(), 0, std::move(data));
     },
     "SELECT city, 'Sum of Amount', sum(cents) FROM o GROUP BY 1 ORDER BY 1"},
    {"groups in the order of the records",
     [](auto& r) {
       auto data = ofDetails(r.definition(), r.field("O.Amount"), vrSTMaximum);
       // The groups come as the records first bring them, which is True before False. In the SQL,
       // DESC stands for that.
       addCondition(r.definition(), *data, "O.Shipped", vrOriginalOrder);
       insertChart(r.definition(), 0, std::move(data));
     },
     "SELECT iif(shipped, 'True', 'False'), 'Max of Amount', max(cents) FROM o GROUP BY 1 ORDER BY 1 "
     "DESC"},
    {"the best groups, and the others together",
     [](auto& r) {
       auto data = ofDetails(r.definition(), r.field("O.Amount"));
       RDGroupOptions options(&r.field("O.City"), 0, vrAscendingOrder);
       // The sums are Jomala 50, Arica 14, Talca 10 and Lima 2. Two stay, and the others are added
       // up as "Rest" with 12.00.
       options.SetTopOrBottomN(2, false);
       options.SetTopNOthersName("Rest");
       data->AddConditionOptions(options);
       // The ranking uses the chart's own summary, which ofDetails has already added at index 0.
       data->AddSortField(0, std::make_unique<RDSortField>(data->GetSummaryField(0), vrDescendingOrder));
       insertChart(r.definition(), 0, std::move(data));
     },
     "WITH c AS (SELECT city, sum(cents) s, row_number() OVER (ORDER BY sum(cents) DESC) n FROM o GROUP BY "
     "1) "
     "SELECT iif(n < 3, city, 'Rest'), 'Sum of Amount', sum(s) FROM c GROUP BY 1 ORDER BY min(n)"},
    {"groups that the report ranks",
     [](auto& r) {
       r.definition().SetGroupSortField(
           0, std::make_unique<RDSortField>(&r.summary(r.field("O.Amount"), 1), vrDescendingOrder));
       insertChart(r.definition(), 0, ofGroups(r.definition(), 0, 1));
     },
     "SELECT country, 'Sum of Amount', sum(cents) FROM o GROUP BY 1 ORDER BY 3 DESC"},
    {"a running total, also where its group ends",
     [](auto& r) {
       // The total runs on through the countries and doesn't fall, so its maximum within a country
       // is its value at the last record there: 50, then 74, then 76.
       RDRunningTotalFieldDefinition* total = nullptr;
       must(r.fields().GetRunningTotalField({&r.field("O.Amount"), vrSTSum}, "Run",
                                            makeRef<RDRunningTotalCondition>(),
                                            makeRef<RDRunningTotalCondition>(), total));
       r.show(*total);
       auto data = ofDetails(r.definition(), *total, vrSTMaximum);
       data->SetForAllRecords(true);
       insertChart(r.definition(), 1, std::move(data), false);
     },
     "WITH t AS (SELECT country, sum(cents) OVER (ORDER BY country COLLATE report, city, id) s FROM o) "
     "SELECT '', 'Max of #Run', max(s) FROM t GROUP BY country ORDER BY country COLLATE report"},
    {"the rows of a cross-tab",
     [](auto& r) { insertChart(r.definition(), 0, ofCrossTab(r.definition(), GridLayout::Rows, false)); },
     "SELECT country, 'Sum of Amount', sum(cents) FROM o GROUP BY 1 ORDER BY 1 COLLATE report"},
    {"its columns, divided",
     [](auto& r) { insertChart(r.definition(), 0, ofCrossTab(r.definition(), GridLayout::Columns, true)); },
     "SELECT country, city, sum(cents) FROM o GROUP BY 1, 2 ORDER BY 1 COLLATE report, 2"},
    {"its rows, divided by groups that come again in the order of the records",
     [](auto& r) {
       // The inner groups keep the order of the records, so a city comes again after another one.
       // As each such group holds one amount, its maximum is that amount, and the SQL needs no
       // grouping.
       const CrossTabShape shape{
           {"O.Country", {"O.City", 0, vrOriginalOrder}}, {}, {{"O.Amount", vrSTMaximum}}};
       insertChart(r.definition(), 0,
                   std::make_unique<RDCrossTabValueGridDefinition>(
                       r.definition(), addCrossTab(r.footer(0), shape), 0, GridLayout::Rows, true));
     },
     "SELECT country, city, cents FROM o WHERE cents ORDER BY country COLLATE report, id"},
    {"its rows, divided, of which a top N leaves some over as one",
     [](auto& r) {
       // The cross-tab is made by hand because its outer group needs other options before the
       // chart uses it.
       RDCrossTabObject& crossTab = addCrossTab(r.footer(0), {{"O.Country", "O.City"}, {}, {{"O.Amount"}}});
       auto& countries = dynamic_cast<RDCrossTabGroup&>(*crossTab.GetDefinition().GetGroup(Axis::Rows, 0));
       RDGroupOptions options(&r.field("O.Country"), 0, vrDescendingOrder);
       // One country stays, Åland with 50. Those left over become a single group, and their cities
       // a single series of the same name, with 24 + 2 = 26.00.
       options.SetTopOrBottomN(1, /*discardOthers=*/false);
       options.SetTopNOthersName("Rest");
       countries.SetGroupOptions(options);
       insertChart(r.definition(), 0,
                   std::make_unique<RDCrossTabValueGridDefinition>(r.definition(), crossTab, 0,
                                                                   GridLayout::Rows, true));
     },
     "SELECT country, city, sum(cents) FROM o WHERE country = 'Åland' GROUP BY 1, 2 "
     "UNION ALL SELECT 'Rest', 'Rest', sum(cents) FROM o WHERE country <> 'Åland'"},
    {"its rows by its columns",
     [](auto& r) {
       insertChart(r.definition(), 0, ofCrossTab(r.definition(), GridLayout::RowsByColumns, true));
     },
     "SELECT country, iif(shipped, 'True', 'False'), sum(cents) FROM o GROUP BY 1, 2 "
     "ORDER BY 1 COLLATE report, 2"},
    {"its columns by its rows",
     [](auto& r) {
       insertChart(r.definition(), 0, ofCrossTab(r.definition(), GridLayout::ColumnsByRows, true));
     },
     "SELECT iif(shipped, 'True', 'False'), country, sum(cents) FROM o GROUP BY 1, 2 "
     "ORDER BY 1, 2 COLLATE report"},
};

// Rows of a group, a series and cents.
std::string rowsOf(Orders& report, const char* select) {
  std::string all;
  // SQL gives an empty text where there is no amount. Such rows are skipped, as valuesOf skips
  // cells without a value.
  for (const std::vector<std::string>& row : report.db.query(select))
    if (!row[2].empty()) all += row[0] + "|" + row[1] + "|" + amountOfCents(std::stod(row[2])) + "\n";
  return all;
}

}  // namespace

TEST_CASE("Charts show the groups and the records of their place") {
  for (const Case& c : kCases) {
    CAPTURE(std::string(c.name));
    // Each case has a report of its own, since a design changes it for good.
    Orders report;
    // The queries sort with COLLATE report, so the database needs the report's way of comparing
    // strings before any of them runs.
    report.db.setReportCollation(report.definition().GetStringCompare());
    report.groupByCountryAndCity();
    c.design(report);
    CHECK(valuesOf(*report.open()) == rowsOf(report, c.sql));
  }
}

TEST_CASE("A chart of a cross-tab shows all that stands in its area, or what the cross-tab shows around it") {
  // The cities of the whole report by name. Their sums add up to 76.00, the total of all amounts.
  const std::string all =
      "Arica|Sum of Amount|14.00\nJomala|Sum of Amount|50.00\nLima|Sum of Amount|2.00\n"
      "Talca|Sum of Amount|10.00\n";
  const struct {
    // When both stand in the areas of the countries, each chart has the cities of its own country,
    // and Åland comes first. A chart of the report covers everything, wherever the cross-tab is. A
    // chart in each country of a cross-tab of the report shows the full list, once for each of the
    // three countries.
    uint16_t crossTab, chart;  // 0: in the report's area; 1: in that of each country
    std::string values;
  } cases[] = {
      {0, 0, all},
      {1, 1,
       "Jomala|Sum of Amount|50.00\nArica|Sum of Amount|14.00\nTalca|Sum of Amount|10.00\n"
       "Lima|Sum of Amount|2.00\n"},
      {1, 0, all},
      {0, 1, all + all + all},
  };
  for (const auto& one : cases) {
    CAPTURE(one.crossTab);
    CAPTURE(one.chart);
    Orders report;
    report.addGroup(report.field("O.Country"));
    RDCrossTabObject& crossTab = addCrossTab(report.footer(one.crossTab), {{"O.City"}, {}, {"O.Amount"}});
    insertChart(report.definition(), one.chart,
                std::make_unique<RDCrossTabValueGridDefinition>(report.definition(), crossTab, 0,
                                                                GridLayout::Rows, false));
    CHECK(valuesOf(*report.open()) == one.values);
  }
}

TEST_CASE("A chart of a cross-tab calls its weeks as that does, by their first dates or their last") {
  Orders report;
  // Adding the id times 0 makes the formula depend on the record, yet leaves the same day for
  // every order. So there is one week, and it has the full sum of 76.00.
  report.addFormula("Day", "Date (2024, 1, 3 + {O.Id} * 0)");
  constexpr int32_t kWeekly = 1;
  RDCrossTabObject& crossTab = addCrossTab(report.footer(0), {{{"@Day", kWeekly}}, {}, {"O.Amount"}});
  insertChart(report.definition(), 0,
              std::make_unique<RDCrossTabValueGridDefinition>(report.definition(), crossTab, 0,
                                                              GridLayout::Rows, false));
  auto& week = dynamic_cast<RDCrossTabGroup&>(*crossTab.GetDefinition().GetLast(Axis::Rows));
  // 3 January 2024 lies in the week from Sunday, 12/31/2023, to Saturday, 1/6/2024. The third step
  // returns to the first setting, so a name kept from the second would show.
  for (const auto& [last, name] :
       {std::pair{false, "12/31/2023"}, {true, "1/6/2024"}, {false, "12/31/2023"}}) {
    // Starts from a copy of the present options, so that the flag is the one thing that changes.
    RDGroupOptions options(week.GetGroupOptions());
    options.groupFlags[kLastDateFlag] = last;
    week.SetGroupOptions(options);
    report.document().GetDataSourceManager()->InvalidateNodeLists();  // as every change of the report does
    must(report.load());
    CHECK(valuesOf(*report.open()) == name + std::string("|Sum of Amount|76.00\n"));
  }
}

// The outer groups, shipped or not, need not have the same inner ones. The series are compared by
// themselves, so an order that depended on which group came first would fail.
TEST_CASE("The series of a cross-tab's inner groups have one order, whichever group has them first") {
  const struct {
    CrossTabGroup inner;
    const char* series;
  } rows[] = {
      {"O.City", "Arica|Jomala|Lima|Talca"},
      {{"O.City", 0, vrDescendingOrder}, "Talca|Lima|Jomala|Arica"},
      {"O.Country", "Chile|Peru|Åland"},  // by their bytes
      {"O.Day", "1/2/2001|1/15/2001|1/31/2001|2/1/2001|2/20/2001|3/1/2001|3/9/2001"},
  };
  for (const auto& [inner, series] : rows) {
    CAPTURE(inner.field);
    Orders report;
    RDCrossTabObject& crossTab = addCrossTab(report.footer(0), {{"O.Shipped", inner}, {}, {"O.Amount"}});
    RDChartObject& chart = insertChart(report.definition(), 0,
                                       std::make_unique<RDCrossTabValueGridDefinition>(
                                           report.definition(), crossTab, 0, GridLayout::Rows, true));
    // Asks for the grid directly, since valuesOf goes cell by cell and leaves out empty ones,
    // which would hide the order of the series.
    Ref<DSAnalysisGrid> grid;
    must(static_cast<DSGridManager&>(report.document().GetDataSourceManager()->GetGridManager())
             .GetGrid(*report.open(), chart, grid));
    std::string names;
    for (size_t i = 0; i < grid->GetSeriesCount(); ++i) names += (i ? "|" : "") + grid->GetSeriesName(i);
    CHECK(names == series);
  }
}

TEST_CASE("A chart of a subreport shows the records of each of its instances") {
  // Cy has no lines, so the subreport brings no value for that customer, and two lines are
  // expected for three customers.
  Customers customers({{"Ana", 3}, {"Bo", 1}, {"Cy", 0}});
  RDReportDefinition& lines = *customers.subreport->GetSubreportDefinition();
  auto data = ofDetails(lines, customers.field(lines, "O.Item"), vrSTCount);
  data->SetForAllRecords(true);
  insertChart(lines, 0, std::move(data));
  customers.fillTables();

  DataSourceUse source;
  Ref<DSReportParameters> parameters;
  std::string values;
  must(DSReportParameters::Create(customers.report.document(), parameters, false));
  must(readReport(customers.report.document(), source));
  auto reader = makeRef<DSRecordReader>(*source);
  // The outer reader goes through the customers. For each, a source is built from the record where
  // it stands, and a second reader goes through that source from its beginning.
  for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNextForPage())) {
    DSDataSourceBase* ofLines = nullptr;
    must(BuildSubreportSource(*customers.subreport, *parameters, *reader, {}, ofLines));
    auto line = makeRef<DSRecordReader>(*ofLines);
    must(line->Open({}));
    values += valuesOf(*line);
  }
  CHECK(values == "|Count of Item|3.00\n|Count of Item|1.00\n");
}

TEST_CASE("A chart follows the records when these are ordered or selected otherwise") {
  Orders report;
  auto data = ofDetails(report.definition(), report.field("O.Amount"));
  data->SetForEachRecord(true);
  insertChart(report.definition(), 0, std::move(data));
  // Without groups or sorting, the records come in the order of the database.
  CHECK(valuesOf(*report.open()).starts_with("1|Amount|10.00\n2|Amount|2.00\n"));
  report.definition().SetRecordSortField(
      0, std::make_unique<RDSortField>(&report.field("O.Amount"), vrDescendingOrder));
  must(report.load());
  // The numbers belong to the places and not to the orders: 50.00 is now the first, and the 10.00
  // that was first is second.
  CHECK(valuesOf(*report.open()).starts_with("1|Amount|50.00\n2|Amount|10.00\n"));
  report.selectRecords("{O.Country} = 'Peru'");
  must(report.load());
  // The sort is still set, but one record with an amount is left, and counting starts from 1
  // again.
  CHECK(valuesOf(*report.open()) == "1|Amount|2.00\n");
}

TEST_CASE("A chart follows what it is to show") {
  Orders report;
  RDReportDefinition& definition = report.definition();
  auto data = ofDetails(definition, report.field("O.Amount"));
  // Moving the pointer into the chart leaves the object where it is, so the reference still
  // reaches the data and can change it later.
  RDDetailValueGridDefinition& shown = *data;
  addCondition(definition, shown, "O.Country", vrAscendingOrder);
  insertChart(definition, 0, std::move(data));
  const std::string byCountry = valuesOf(*report.open());
  CHECK(byCountry.ends_with("Chile|Sum of Amount|24.00\nPeru|Sum of Amount|2.00\n"));
  // The changes build on each other: the second still has the cities, and the third still shows a
  // value as it is.
  const struct {
    const char* change;
    std::function<void()> make;
    const char* end;
  } changes[] = {
      {"another condition",
       [&] {
         shown.ReplaceConditionOptions(0, RDGroupOptions(&report.field("O.City"), 0, vrAscendingOrder));
       },
       "Lima|Sum of Amount|2.00\nTalca|Sum of Amount|10.00\n"},
      {"a value as it is", [&] { shown.SetSummarized(0, false); }, "Lima|Amount|2.00\nTalca|Amount|3.00\n"},
      {"all records", [&] { shown.SetForEachRecord(false), shown.SetForAllRecords(true); },
       "|Amount|10.00\n"},
  };
  for (const auto& [change, make, end] : changes) {
    CAPTURE(std::string(change));
    make();
    report.document().GetDataSourceManager()->InvalidateNodeLists();  // as every change of the report does
    must(report.load());
    const std::string values = valuesOf(*report.open());
    CAPTURE(values);
    CHECK(values.ends_with(end));
  }
}

TEST_CASE("A chart follows whether letter case counts") {
  Orders report;
  RDReportDefinition& definition = report.definition();
  // The first order, which was shipped, gets "chile" in small letters. With letter case, the
  // shipped ones have four different countries, and without it three.
  RDFormulaFieldDefinition& mixed =
      report.addFormula("Mixed", "If {O.Id} = 1 Then LowerCase ({O.Country}) Else {O.Country}");
  // The same order tests comparison within a formula: "chile" equals 'Chile' only when case is
  // ignored, so the sum of the shipped ones goes from 1 to 2. The others have no such order and
  // stay as they are.
  RDFormulaFieldDefinition& inChile = report.addFormula("InChile", "If {@Mixed} = 'Chile' Then 1 Else 0");
  auto chart = [&](RDFieldDefinition& value, VRSummaryType operation) {
    auto data = ofDetails(definition, value, operation);
    addCondition(definition, *data, "O.Shipped", vrAscendingOrder);
    insertChart(definition, 0, std::move(data));
  };
  // Both charts stand in the same section, so their lines follow each other in this order.
  chart(mixed, vrSTDistinctCount);
  chart(inChile, vrSTSum);
  auto values = [&](bool ignored) {
    definition.SetCaseInsensitiveCompare(ignored);
    report.document().GetDataSourceManager()->InvalidateNodeLists();  // as every change of the report does
    must(report.load());
    return valuesOf(*report.open());
  };
  CHECK(values(false) ==
        "False|DistinctCount of @Mixed|2.00\nTrue|DistinctCount of @Mixed|4.00\n"
        "False|Sum of @InChile|2.00\nTrue|Sum of @InChile|1.00\n");
  CHECK(values(true) ==
        "False|DistinctCount of @Mixed|2.00\nTrue|DistinctCount of @Mixed|3.00\n"
        "False|Sum of @InChile|2.00\nTrue|Sum of @InChile|2.00\n");
}

TEST_CASE("A chart of values that pages evaluate follows the formulas and the selected groups") {
  Orders report;
  // WhilePrintingRecords puts off the formula until pages are made, so the chart can't take its
  // values from the first reading of the records.
  RDFormulaFieldDefinition& value = report.addFormula("Printed", "WhilePrintingRecords; {O.Amount}");
  auto data = ofDetails(report.definition(), value);
  data->SetForEachRecord(true);
  insertChart(report.definition(), 0, std::move(data), false);
  CHECK(valuesOf(*report.open()).starts_with("1|@Printed|10.00\n2|@Printed|2.00\n"));
  // The doubled formula stays for the second change. Order 3 has 3.00, so it shows 6.00, and its
  // number is 1 because it is the first that remains.
  const struct {
    const char* change;
    std::function<void()> make;
    const char* values;
  } changes[] = {
      {"another formula", [&] { value.SetFormulaText("WhilePrintingRecords; {O.Amount} * 2"); },
       "1|@Printed|20.00\n2|@Printed|4.00\n"},
      {"other groups", [&] { report.selectGroups("{O.Id} = 3"); }, "1|@Printed|6.00\n"},
  };
  for (const auto& [change, make, values] : changes) {
    CAPTURE(std::string(change));
    make();
    report.document().GetDataSourceManager()->InvalidateNodeLists();  // as every change of the report does
    must(report.load());
    const std::string shown = valuesOf(*report.open());
    CAPTURE(shown);
    CHECK(shown.starts_with(values));
  }
}

TEST_CASE("A chart of values that pages evaluate has all records of its group, also where pages show none") {
  Orders report;
  report.addGroup(report.field("O.Country"));
  auto data =
      ofDetails(report.definition(), report.addFormula("Printed", "WhilePrintingRecords; {O.Amount}"));
  data->SetForEachRecord(true);
  insertChart(report.definition(), 1, std::move(data));
  must(report.load());
  // This reader opens with a skip and must still give the same lines as one that starts at the
  // beginning.
  auto passesOver = makeRef<DSRecordReader>(*report.use);
  must(passesOver->Open({}, nullptr, nullptr, /*skip=*/1));
  CHECK(valuesOf(*passesOver) == valuesOf(*report.open()));
}

TEST_CASE("In a drill-down, charts show the groups that it has") {
  Orders report;
  RDReportDefinition& definition = report.definition();
  report.groupByCountryAndCity();
  insertChart(definition, 1, ofGroups(definition, 1, 1));
  auto records = ofDetails(definition, report.field("O.Amount"));
  records->SetForEachRecord(true);
  insertChart(definition, 2, std::move(records));
  // The cross-tab stands with the cities and its chart with the country, so the chart gathers what
  // the cities hold: 14 + 10 = 24.00 for Chile.
  RDCrossTabObject& ofCity = addCrossTab(report.footer(2), {{"O.Country"}, {}, {"O.Amount"}});
  insertChart(
      definition, 1,
      std::make_unique<RDCrossTabValueGridDefinition>(definition, ofCity, 0, GridLayout::Rows, false));
  must(report.load());
  DSDataSource::DrillDown group;
  // The path counts from 0, and the countries come as Åland, Chile, Peru.
  must(report.use->AskGroupNodeByPath({1, {1}}, group));  // Chile
  const DSDataSourceParameters parameters(&report.document(), std::move(group));
  DSDataSourceBase* drillDown = nullptr;
  must(report.document().GetDataSourceManager()->GetDataSource(parameters, drillDown));
  const DataSourceUse use(drillDown);
  auto reader = makeRef<DSRecordReader>(*drillDown);
  must(reader->Open({}));
  const std::string ofChile = valuesOf(*reader);
  // The charts of the country come first, in the order in which they were inserted, then those of
  // Arica and Talca. The record numbers begin at 1 again in each city.
  CHECK(ofChile ==
        "Arica|Sum of Amount|14.00\nTalca|Sum of Amount|10.00\nChile|Sum of Amount|24.00\n"
        "1|Amount|10.00\n2|Amount|4.00\n1|Amount|3.00\n2|Amount|7.00\n");
  // The whole report must have these lines in one piece, so the drill-down agrees with its part of
  // the report.
  CHECK(valuesOf(*report.open()).find(ofChile) != std::string::npos);
}

TEST_CASE("A running total begins anew in a drill-down, and so does a chart of it") {
  // Each reading gets fresh running totals. The reader takes them before it opens, and matches
  // them to its place once it is open.
  const auto valuesIn = [](DSDataSourceBase& source) {
    auto reader = makeRef<DSRecordReader>(source);
    std::shared_ptr<SharedValueArray> totals;
    must(source.CreateRunningTotals(totals));
    reader->SetSharedValues(totals);
    must(reader->Open({}));
    must(reader->MatchSharedValues());
    return valuesOf(*reader);
  };
  // Runs with the drill-down read first and with the whole report read first, so that neither can
  // hand its totals on to the other.
  for (const bool isFirst : {false, true}) {
    CAPTURE(isFirst);  // before anybody has seen the page of the whole report
    Orders report;
    report.addGroup(report.field("O.Country"));
    RDRunningTotalFieldDefinition* total = nullptr;
    must(report.fields().GetRunningTotalField({&report.field("O.Amount"), vrSTSum}, "Run",
                                              makeRef<RDRunningTotalCondition>(),
                                              makeRef<RDRunningTotalCondition>(), total));
    report.show(*total);
    auto data = ofDetails(report.definition(), *total);
    data->SetForEachRecord(true);
    insertChart(report.definition(), 1, std::move(data));
    must(report.load());
    DSDataSource::DrillDown group;
    must(report.use->AskGroupNodeByPath({1, {1}}, group));  // Chile
    const DSDataSourceParameters parameters(&report.document(), std::move(group));
    DSDataSourceBase* drillDown = nullptr;
    must(report.document().GetDataSourceManager()->GetDataSource(parameters, drillDown));
    const DataSourceUse use(drillDown);
    // Alone, the total starts with Chile's first amount, 10. Among all records it already holds
    // the 50 of Åland, so each figure is higher by 50.
    constexpr const char *kAlone = "1|#Run|10.00\n2|#Run|13.00\n3|#Run|17.00\n4|#Run|24.00\n",
                         *kAmongAll = "1|#Run|60.00\n2|#Run|63.00\n3|#Run|67.00\n4|#Run|74.00\n";
    if (isFirst) CHECK(valuesIn(*drillDown) == kAlone);
    CHECK(valuesIn(*report.use).find(kAmongAll) != std::string::npos);
    CHECK(valuesIn(*drillDown) == kAlone);
  }
}

TEST_CASE("A chart of what pages count begins where its group began, also when it is filled again") {
  for (const bool hidesDetails : {false, true}) {
    CAPTURE(hidesDetails);
    // Groups of three, four and two records, as kValues below shows.
    Book book({"a1", "a2", "a3", "b1", "b2", "b3", "b4", "c1", "c2"});
    RDReportDefinition& definition = book.report.definition();
    // The global variable goes up by one with each evaluation, so the figures tell which records
    // were counted, how often and in which order.
    RDFormulaFieldDefinition& count =
        book.report.addFormula("Count", "WhilePrintingRecords; Global NumberVar n; n := n + 1; n");
    book.show(book.details(), count);
    auto data = ofDetails(definition, count);
    data->SetForEachRecord(true);
    const RDChartObject& chart = insertChart(definition, 1, std::move(data), false);
    book.footer().SetHeight(1500);
    // With the details hidden, the chart must still get the same counts.
    book.details().GetArea()->GetOptions().edit().hideForDrillDown = hidesDetails;
    book.paper.cy = 1800;  // Groups go over several pages.

    auto& grids =
        static_cast<DSGridManager&>(book.report.document().GetDataSourceManager()->GetGridManager());
    // Reads the chart where a group ends, as it stands in the group's footer. The bar closes each
    // group.
    const auto values = [&] {
      std::string all;
      auto reader = makeRef<DSRecordReader>(*book.source);
      for (must(reader->Open({})); !reader->IsEndOfData(); must(reader->ReadNextForPage())) {
        Ref<DSAnalysisGrid> grid;
        if (!reader->EndsGroup()) continue;
        must(grids.GetGrid(*reader, chart, grid));
        for (size_t i = 0; i < grid->GetGroupCount(); ++i)
          all += std::to_string(int(*grid->GetValue(i, 0))) + " ";
        all += "| ";
      }
      return all;
    };
    constexpr const char* kValues = "1 2 3 | 4 5 6 7 | 8 9 | ";
    book.read();
    CHECK(values() == kValues);
    const uint32_t last = book.formatter().GetLastPageNumber();
    // With a single page, the backward pass below would prove nothing.
    CHECK(last > 1);
    // The grid and the pages are dropped, and the pages are then made from the last to the first.
    // The count must start where each group began, for instance at 4 for the second, and not at
    // what the page before has left in the variable.
    grids.Refresh(chart);
    book.formatter().DropCachedPages();
    for (uint32_t page = last; page; --page) book.page(page);
    CHECK(values() == kValues);
  }
}
