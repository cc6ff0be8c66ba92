// Cross-tabs over a cube that is read as a table. Amounts are in cents, as the database has them.
#include "engine/grids/commands/grid_layout.h"
#include "engine/value_grids/cross_tab_grid.h"
#include "olap/outline/star_report.h"
#include "platform/window/script.h"
#include "report/definition/change.h"
#include "support/cross_tab.h"
#include "support/grid_text.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// A line that is expected in the cross-tab: the label of its row, and which facts its number has
// to cover.
struct FactsOfMember {
  std::string member, facts;  // a condition on the tables
};

// The condition goes into the query as it stands. A sum without GROUP BY gives exactly one row,
// even when no fact matches, so there is always a first field to return.
std::string cents(const Star& star, const std::string& facts) {
  return const_cast<SqliteDatabase&>(star.database)
      .query("SELECT CAST(round(100 * sum(amount)) AS integer) FROM " + std::string(kStarFacts) + " WHERE " +
             facts)[0][0];
}

// Reads the report again at each call, so a change made between two calls is taken in. The source
// belongs to the report object and not to this function, so it is still there when the caller
// looks at the grid. The grid is checked for null as well, since success alone does not say that
// there is one.
Ref<DSValueGrid> valuesOf(StarReport& report, RDCrossTabObject& crossTab) {
  must(readReport(report.document(), report.source));
  const auto reader = makeRef<DSRecordReader>(*report.source);
  must(reader->Open({}));
  Ref<DSValueGrid> grid;
  must(GetCrossTabGrid(*reader, crossTab, grid));
  REQUIRE(grid);
  return grid;
}

}  // namespace

TEST_CASE("A cross-tab over a cube follows the outline, and counts nothing twice") {
  // The conditions for the quarter name its year too, because each year has a Q1.
  const FactsOfMember january{"2024 Q1 January", "day_id = 202401"},
      february{"2024 Q1 February", "day_id = 202402"}, march{"2024 Q1 March", "day_id = 202403"},
      quarter{"2024 Q1", "year = 2024 AND quarter = 'Q1'"}, year2023{"2023", "year = 2023"},
      year2024{"2024", "year = 2024"};
  // A quarter and its months together would add up to twice the quarter, so the total is expected
  // to have the facts of the quarter once. It is hidden where the row of the quarter already shows
  // that number, and visible where only the months are listed. The last case selects 2024 before
  // 2023, but the outline puts 2023 first and a quarter before its year, and the total counts the
  // two years without adding Q1 again.
  const struct {
    std::vector<OlapMember> selection;
    VRSortDirection order;
    std::vector<FactsOfMember> lines;  // the last one is the total
    bool hidesTotal;
  } cases[] = {
      {{{"2024 Q1", olapCode::MemberAndChildren}},
       vrOriginalOrder,
       {january, february, march, quarter, {"Total", quarter.facts}},
       true},
      {{{"2024 Q1", olapCode::MemberAndChildren}},
       vrAscendingOrder,
       {february, january, march, quarter, {"Total", quarter.facts}},
       true},
      {{{"2024 Q1", olapCode::Children}},
       vrOriginalOrder,
       {january, february, march, {"Total", quarter.facts}},
       false},
      {{{"2024"}, {"2023"}, {"2024 Q1"}},
       vrOriginalOrder,
       {year2023, quarter, year2024, {"Total", "year IN (2023, 2024)"}},
       false},
  };
  const Star star;
  for (const auto& [selection, order, lines, hidesTotal] : cases)
    for (const bool storesOutline : {true, false}) {
      CAPTURE(&selection - &cases[0].selection);
      CAPTURE(storesOutline);
      StarReport report(star);
      // Set before valuesOf reads the report, so that the option already holds when the outline is
      // read.
      report.definition().GetDatabaseDefinition().GetOpenedDatabase().options.olapStoreOutline =
          storesOutline;
      report.column("Date").SetMemberLists(selection);
      RDCrossTabObject& crossTab =
          addCrossTab(report.footer(0), {{{"Sales.Date", 0, order}}, {}, {"Sales.Value"}});
      const Ref<DSValueGrid> grid = valuesOf(report, crossTab);

      // The text begins with the heading of the one column, as there are no column groups. Then
      // comes a comma, a label and a number for each row. Hidden rows are in the text too, so the
      // total is compared in all cases.
      std::string expected = "Total";
      for (const FactsOfMember& line : lines) expected += ", " + line.member + ' ' + cents(star, line.facts);
      CHECK(textOf(*grid) == expected);
      // The total is the last row. The heading is no row, so 4 rows and a total have the total at
      // index 4.
      CHECK(grid->GetNode(Axis::Rows, uint32_t(lines.size() - 1)).hidden == hidesTotal);
    }
}

TEST_CASE(
    "A cross-tab over a cube counts nothing twice when members have got other names since the last read") {
  const Star star;
  StarReport report(star);
  report.column("Region").SetMemberLists({{"Germany", olapCode::MemberAndChildren}});
  RDCrossTabObject& crossTab =
      addCrossTab(report.footer(0), {{{"Sales.Region", 0, vrOriginalOrder}}, {}, {"Sales.Value"}});
  // The first round renames the city to the name it has, so it is a plain first read. That also
  // leaves the condition on the old name true for the second round, which really changes it.
  for (const std::string city : {"Köln", "Bonn"}) {
    const_cast<SqliteDatabase&>(star.database)
        .execute("UPDATE city SET name = '" + city + "' WHERE name = 'Köln'");
    // The second read has to go to the database, while what the first one learned of the outline
    // still has the old name.
    report.document().GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/false);
    std::string text = textOf(*valuesOf(report, crossTab));
    // Shows that the new name has arrived. Otherwise the second round could pass with the old
    // data.
    CHECK(text.find(city) != text.npos);
    const std::string germany = cents(star, "country = 'Germany'");
    // The end of the text is enough: if a city were counted beside its country, the total would be
    // larger than the number of Germany.
    CHECK(text.ends_with(", Germany " + germany + ", Total " + germany));
  }
}

TEST_CASE("The others of a cube's top groups are shown, and count nothing twice") {
  const std::string quarter = "year = 2024 AND quarter = 'Q1'";
  // The others of February and March are January and the quarter itself. As the quarter already
  // contains January, their number is that of the whole quarter, the same as the total.
  const FactsOfMember february{"2024 Q1 February", "day_id = 202402"},
      march{"2024 Q1 March", "day_id = 202403"}, others{"Others", quarter}, total{"Total", quarter};
  // The total is hidden when a shown row has the same number, be it the others or the quarter.
  // When the others are discarded beside two months, no row repeats it, so it stays visible and
  // still covers the whole quarter.
  const struct {
    uint16_t count;
    VRSortDirection order;
    bool discardsOthers;
    std::vector<FactsOfMember> lines;
    bool hidesTotal;
  } cases[] = {
      {2, vrAscendingOrder, false, {february, march, others, total}, true},
      {2, vrAscendingOrder, true, {february, march, total}, false},
      {1, vrDescendingOrder, false, {{"2024 Q1", quarter}, total}, true},  // The others are its months.
      {1, vrDescendingOrder, true, {{"2024 Q1", quarter}, total}, true},
  };
  const Star star;
  // Changes a copy of the group's options and sets it whole, so that the rest of them stay.
  // Descending order with a count of 1 keeps the quarter, whose amount includes those of its
  // months.
  const auto showTop = [](RDCrossTabObject& crossTab, uint16_t count, VRSortDirection order,
                          bool discardsOthers) {
    auto& group = static_cast<RDCrossTabGroup&>(*crossTab.GetDefinition().GetGroup(Axis::Rows, 0));
    RDGroupOptions options(group.GetGroupOptions());
    options.SetSortDirection(order);
    options.SetTopOrBottomN(count, discardsOthers);
    group.SetGroupOptions(options);
  };
  for (const auto& [count, order, discardsOthers, lines, hidesTotal] : cases) {
    CAPTURE(&count - &cases[0].count);
    StarReport report(star);
    report.column("Date").SetMemberLists({{"2024 Q1", olapCode::MemberAndChildren}});
    RDCrossTabObject& crossTab = addCrossTab(report.footer(0), {{{"Sales.Date"}}, {}, {"Sales.Value"}});
    showTop(crossTab, count, order, discardsOthers);
    const Ref<DSValueGrid> grid = valuesOf(report, crossTab);
    std::string expected = "Total";
    for (const FactsOfMember& line : lines) expected += ", " + line.member + ' ' + cents(star, line.facts);
    CHECK(textOf(*grid) == expected);
    CHECK(grid->GetNode(Axis::Rows, uint32_t(lines.size() - 1)).hidden == hidesTotal);
  }

  // Countries whose totals repeat their quarter, and are hidden.
  StarReport report(star);
  report.column("Region").SetMemberLists({{"France"}, {"USA"}, {"Germany"}});
  report.column("Date").SetMemberLists({{"2024 Q1", olapCode::MemberAndChildren}});
  RDCrossTabObject& crossTab =
      addCrossTab(report.footer(0), {{{"Sales.Region"}, {"Sales.Date"}}, {}, {"Sales.Value"}});
  showTop(crossTab, 1, vrDescendingOrder, false);
  const Ref<DSValueGrid> grid = valuesOf(report, crossTab);
  // The very last row is the grand total, so the others of the countries stand one before it.
  const uint32_t last = grid->GetCount(Axis::Rows) - 2;
  CHECK(labelOf(grid->GetNode(Axis::Rows, last)) == "Others");
  // Germany is the top country, so the others are France and USA. Their row has to count the
  // quarter once for each country, without the months again.
  CHECK(valueOf(grid->GetCell(last, 0)) == cents(star, quarter + " AND country IN ('France', 'USA')"));
  // The row of the others is the only one that shows this sum, so it must not be hidden as the
  // totals of single countries are.
  CHECK_FALSE(grid->GetNode(Axis::Rows, last).hidden);
}

TEST_CASE("Each member has one row, though the cube repeats it for those of another dimension") {
  const Star star;
  StarReport report(star);
  report.column("Date").SetMemberLists({{"2024 Q1"}, {"2024 Q2"}});
  report.column("Region").SetMemberLists({{"France"}, {"USA"}});
  // Read as a table, the cube gives each quarter once for France and once for USA. The cross-tab
  // has to bring these together in one row with a number in each column.
  RDCrossTabObject& crossTab = addCrossTab(
      report.footer(0), {{{"Sales.Date", 0, vrOriginalOrder}}, {{"Sales.Region"}}, {"Sales.Value"}});
  std::string expected = "France USA Total";
  for (const std::string name : {"2024 Q1", "2024 Q2", "Total"}) {
    expected += ", " + name;
    // Cuts the year and the blank off the label: "2024 Q1" becomes "Q1". The year is added to all
    // conditions below, so the total needs only the two quarters.
    const std::string quarters =
        name == "Total" ? "quarter IN ('Q1', 'Q2')" : "quarter = '" + name.substr(5) + "'";
    // The conditions are in the order of the headings: France, USA, and both for the total.
    for (const char* countries : {"= 'France'", "= 'USA'", "IN ('France', 'USA')"})
      expected += ' ' + cents(star, "year = 2024 AND " + quarters + " AND country " + countries);
  }
  CHECK(textOf(*valuesOf(report, crossTab)) == expected);
}

TEST_CASE("Groups of generations follow the outline within each other") {
  const Star star;
  StarReport report(star);
  // Only the members of generation 4, the months, are selected. The quarters come in through the
  // group on generation 3.
  report.column("Date").SetMemberLists({{"Gen4,Date", olapCode::Generation, 4}});
  RDCrossTabObject& crossTab =
      addCrossTab(report.footer(0),
                  {{{"Sales.Date, Gen 3", 0, vrOriginalOrder}, {"Sales.Date, Gen 4", 0, vrOriginalOrder}},
                   {},
                   {"Sales.Value"}});
  const Ref<DSValueGrid> grid = valuesOf(report, crossTab);
  std::string members;
  // The first five rows show both rules at once: months in the order of the calendar and not of
  // the alphabet, and each quarter after its months.
  for (uint32_t i = 0; i < 5; ++i) members += labelOf(grid->GetNode(Axis::Rows, i)) + ", ";
  // Two years have 24 months and 8 quarters, and with the total that makes 33 rows.
  CHECK(grid->GetCount(Axis::Rows) == 33);
  CHECK(members == "2023 Q1 January, 2023 Q1 February, 2023 Q1 March, 2023 Q1, 2023 Q2 April, ");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Without its server, a cross-tab follows what reading has learned of the cube") {
  const Star star;
  StarReport report(star);
  report.column("Date").SetMemberLists({{"2024 Q1", olapCode::MemberAndChildren}});
  RDCrossTabObject& crossTab =
      addCrossTab(report.footer(0), {{{"Sales.Date", 0, vrOriginalOrder}}, {}, {"Sales.Value"}});
  // The values are not needed here. This read is for what it learns of the cube, which the second
  // one has to make do with.
  valuesOf(report, crossTab);
  // Takes the session from each table, as if nobody had logged on. The saved data is not
  // discarded, so the next read can still use it.
  for (const auto& table :
       report.definition().GetDatabaseDefinition().GetOpenedDatabase().Connection().Tables())
    table->session = kNoSession;
  auto& group = static_cast<RDCrossTabGroup&>(*crossTab.GetDefinition().GetGroup(Axis::Rows, 0));
  RDGroupOptions options(group.GetGroupOptions());
  options.SetSortDirection(vrDescendingOrder);
  group.SetGroupOptions(options);
  // The options were set on the group itself, so the cross-tab has to be told, or it could go on
  // with the grid of the first read.
  TellObjectChanged(crossTab, ChangeObjectContent);

  const Ref<DSValueGrid> grid = valuesOf(report, crossTab);
  std::string members;
  for (uint32_t i = 0; i < grid->GetCount(Axis::Rows); ++i)
    members += labelOf(grid->GetNode(Axis::Rows, i)) + ", ";
  // Descending order turns the months round by name, but the quarter still comes after them. That
  // place can only come from the outline, since by name alone the quarter would be last in any
  // descending list of these labels.
  CHECK(members == "2024 Q1 March, 2024 Q1 January, 2024 Q1 February, 2024 Q1, Total, ");
  // Had the second read logged on again, a table would have a session now, and the order above
  // would prove nothing.
  for (const auto& table :
       report.definition().GetDatabaseDefinition().GetOpenedDatabase().Connection().Tables())
    CHECK(table->session == kNoSession);
}
