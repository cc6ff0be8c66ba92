/*
 * Builds value grids of groups, details, cross-tabs and OLAP grids and checks the default titles
 * that updateDefaultTitles writes into a chart style for them. titlesOf starts from a fresh style
 * that has nothing but the chart types set, runs the update and collects the texts in the order of
 * the style. The expected lists are compared whole, so an empty string states that a title stays
 * blank.
 */
#include "charts/data/default_titles.h"

#include "charts/chart/chart_style_settings.h"
#include "charts/data/cross_tab_value_grid.h"
#include "charts/data/grids_report.h"
#include "charts/data/olap_value_grid.h"
#include "support/cross_tab.h"
#include "support/olap_grid.h"

using namespace vr;

namespace {

// Title, subtitle, footnote, and those of groups, data and series.
using Titles = std::vector<std::string>;

Titles titlesOf(ChartTypes types, const RDValueGridDefinitionBase& grid) {
  ChartStyleSettings style{.types = types};
  updateDefaultTitles(style, grid);
  Titles titles;
  for (const ChartTitle& title : style.titles) titles.push_back(title.text);
  return titles;
}

constexpr ChartTypes kBars{ChartType::Bar, ChartSubtype::Bars}, kPie{ChartType::Pie, ChartSubtype::Pie},
    kRisers{ChartType::Riser, ChartSubtype::Risers}, kScatter{ChartType::Scatter, ChartSubtype::Scatter},
    kBubbles{ChartType::Bubble, ChartSubtype::Bubbles}, kStock{ChartType::Stock, ChartSubtype::HighLow};

}  // namespace

TEST_CASE("The titles of charts of groups") {
  GridsReport report;
  // The chart stands at the given level and takes that many groups from there on. Level 1 with one
  // condition shows Name, and the subtitle tells which Country it belongs to. Risers have an axis
  // for the second condition, so Name moves from the groups title to the series title, while bars
  // join both as "Country & Name". A pie has no axis for its values and leaves the data title
  // blank.
  const struct {
    uint16_t level, conditions;
    ChartTypes types;
    Titles titles;
  } cases[] = {
      {0, 1, kBars, {"Sum of Amount / Country", "", "", "Country", "Sum of Amount", ""}},
      {0, 2, kBars, {"Sum of Amount / Country & Name", "", "", "Country & Name", "Sum of Amount", ""}},
      {0, 2, kRisers, {"Sum of Amount / Country & Name", "", "", "Country", "Sum of Amount", "Name"}},
      {0, 1, kPie, {"Sum of Amount / Country", "", "", "Country", "", ""}},
      {1, 1, kBars, {"Sum of Amount / Name", "For @Country", "", "Name", "Sum of Amount", ""}},
  };
  for (const auto& c : cases) {
    RDGroupValueGridDefinition grid(report.definition());
    grid.SetPlacement(report.level(c.level));
    for (uint16_t n = c.level; n < c.level + c.conditions; ++n)
      grid.AddConditionOptions(report.definition().GetGroupAreaPair(n)->GetGroupOptions());
    // The sum belongs to the innermost group shown: level 1 with one condition gives 2.
    grid.AddSummaryField(report.at(uint16_t(c.level + c.conditions), {&report.amount}));
    CHECK(titlesOf(c.types, grid) == c.titles);
  }
}

TEST_CASE("The titles of charts of details") {
  // A star before a value means that it is shown as it is and not summarized. Two values leave
  // bars without titles, as no single name fits. Scatter charts name the first two values on their
  // axes instead, and bubble charts put the third into the footnote.
  const struct {
    std::vector<const char*> values;
    std::vector<const char*> conditions;
    char mode;  // each record, all records, change
    ChartTypes types;
    Titles titles;
  } cases[] = {
      {{"Amount"},
       {"Customers.Country"},
       'c',
       kBars,
       {"Sum of Amount / Country", "", "", "Country", "Sum of Amount", ""}},
      {{"*Amount"}, {"Customers.Country"}, 'c', kBars, {"Amount", "", "", "Country", "Amount", ""}},
      {{"Amount"},
       {"Customers.Country", "Customers.Name"},
       'c',
       kRisers,
       {"Sum of Amount / Country & Name", "", "", "Country", "Sum of Amount", "Name"}},
      {{"Amount", "Quantity"}, {"Customers.Country"}, 'c', kBars, {"", "", "", "", "", ""}},
      {{"Amount", "Quantity"},
       {"Customers.Country"},
       'c',
       kScatter,
       {"Scatter chart", "", "", "Sum of Amount", "Sum of Quantity", ""}},
      {{"Amount", "Quantity", "*Discount"},
       {"Customers.Country"},
       'c',
       kBubbles,
       {"Bubble chart", "", "Bubble size based on Discount", "Sum of Amount", "Sum of Quantity", ""}},
      {{"Amount", "Quantity"}, {"Customers.Country"}, 'c', kStock, {"Stock chart", "", "", "", "", ""}},
      {{"Amount"}, {}, 'e', kBars, {"Amount / records", "", "", "records", "Amount", ""}},
      {{"Amount", "Quantity"}, {}, 'e', kBars, {"", "", "", "", "", ""}},
      {{"Amount"}, {}, 'a', kPie, {"Showing Grand Totals", "", "", "", "", ""}},
  };
  GridsReport report;
  for (const auto& c : cases) {
    RDDetailValueGridDefinition grid(report.definition());
    // Mode c sets neither flag and leaves the grid to its conditions.
    if (c.mode == 'e') grid.SetForEachRecord(true);
    if (c.mode == 'a') grid.SetForAllRecords(true);
    for (std::string value : c.values) {
      const bool summarized = value[0] != '*';
      // The flag serves as the start of the substring: "*Amount" is cut at 1 and gives "Amount",
      // while "Amount" is cut at 0 and stays whole.
      grid.AddSummaryField(report.ownSummary({&report.field("Orders." + value.substr(!summarized))}));
      // The value just added is the last one, hence the count less one.
      grid.SetSummarized(grid.GetSummaryCount() - 1, summarized);
    }
    for (const char* condition : c.conditions)
      grid.AddConditionOptions(RDGroupOptions(&report.field(condition)));
    CAPTURE(c.titles[0]);
    CHECK(titlesOf(c.types, grid) == c.titles);
  }
  RDDetailValueGridDefinition ofGroup(report.definition());
  ofGroup.SetForAllRecords(true);
  // Level 3 lies inside the innermost group, so the totals are subtotals and no longer grand
  // totals.
  ofGroup.SetPlacement(report.level(3));
  CHECK(titlesOf(kBars, ofGroup)[0] == "Showing Subtotals");
  CHECK(titlesOf(kBars, ofGroup)[1] == "");  // the group is one of dates
}

TEST_CASE("The titles of charts of cross-tabs") {
  using enum GridLayout;
  // The cross-tab has two row groups and one column group. Subdivided Rows therefore joins Country
  // and Name, both from the rows, whereas subdivided Columns has no second column and goes on with
  // the first row group, Country. RowsByColumns takes the first group of each side.
  const struct {
    GridLayout layout;
    bool subdivided;
    ChartTypes types;
    Titles titles;
  } cases[] = {
      {Rows, false, kBars, {"Sum of Amount / Country", "", "", "Country", "Sum of Amount", ""}},
      {Rows, true, kBars, {"Sum of Amount / Country & Name", "", "", "Country & Name", "Sum of Amount", ""}},
      {Columns,
       true,
       kRisers,
       {"Sum of Amount / Date & Country", "", "", "Date", "Sum of Amount", "Country"}},
      {RowsByColumns,
       true,
       kBars,
       {"Sum of Amount / Country & Date", "", "", "Country & Date", "Sum of Amount", ""}},
  };
  TestReport report;
  RDCrossTabObject& crossTab = addCrossTab(report.details(), {.rows = {"Customers.Country", "Customers.Name"},
                                                              .columns = {"Orders.Date"},
                                                              .summaries = {{"Orders.Amount"}}});
  for (const auto& c : cases) {
    const RDCrossTabValueGridDefinition grid(report.definition(), crossTab, 0, c.layout, c.subdivided);
    CHECK(titlesOf(c.types, grid) == c.titles);
  }
}

TEST_CASE("Only default titles of complete grids change") {
  GridsReport report;
  ChartStyleSettings style{.types = kBars};
  // The false marks the title as no longer a default one, which protects it from the update.
  style.title(ChartText::Title) = {"Mine", false};
  // Sets the text alone and leaves the title a default one, so it may still be replaced.
  style.title(ChartText::GroupsTitle).text = "Before";
  RDDetailValueGridDefinition grid(report.definition());
  grid.AddSummaryField(report.ownSummary({&report.amount}));
  // A condition without a field keeps the grid incomplete, and the first update must then leave
  // the titles as they are.
  grid.AddConditionOptions(RDGroupOptions());
  updateDefaultTitles(style, grid);
  CHECK(style.title(ChartText::GroupsTitle).text == "Before");
  grid.ReplaceConditionOptions(0, RDGroupOptions(&report.field("Customers.Country")));
  updateDefaultTitles(style, grid);
  CHECK(style.title(ChartText::Title).text == "Mine");
  CHECK(style.title(ChartText::GroupsTitle).text == "Country");
}

TEST_CASE("The titles of charts of OLAP grids say what is shown, and by what") {
  const Star star;
  TestReport report;
  // The title names the measure and then the member of any further slice, without its path:
  // "Orders, Toys". Undivided Rows leaves the Date of the columns out of the titles.
  const struct {
    std::vector<std::pair<std::string, std::string>> slices;
    GridLayout layout;
    bool divided;
    Titles titles;
  } cases[] = {
      {{{"Measures", "\\\\Orders"}},
       GridLayout::Rows,
       false,
       {"Orders / Region", "", "", "Region", "Orders", ""}},
      {{{"Measures", "\\\\Orders"}, {"Product", "\\\\Product\\\\Toys"}},
       GridLayout::RowsByColumns,
       true,
       {"Orders, Toys / Region & Date", "", "", "Region & Date", "Orders, Toys", ""}},
  };
  for (const auto& c : cases) {
    RDOlapGridObject& grid =
        addOlapGrid(report.details(), star,
                    {.rows = {{"Region", 2, 2}}, .columns = {{"Date", 2, 2}}, .slices = c.slices});
    RDOlapValueGridDefinition shown(report.definition(), grid, c.layout, c.divided);
    // The conditions are built before the titles, which name the dimensions after the slash.
    must(shown.BuildDimensionConditions());
    CHECK(titlesOf(kBars, shown) == c.titles);
  }
}
