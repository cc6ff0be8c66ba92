/*
 * Builds cross-tabs over small sets of SQL rows and compares the grids that come out with written
 * text, with SQL's own GROUP BY, or with a plain report over the records of one cell. A case
 * typically makes a CrossTabbed report, adds the cross-tab with show, alters its groups with
 * change, and only then has the records totalled, through whereverKept or keep. Grids are read
 * with gridOf after that, because they come from the totaller and not from the definition.
 */
#include <set>

#include "cross_tabbed.h"
#include "engine/totals/group_name.h"

using namespace vr;
using enum FieldType;

namespace {

constexpr auto kMonthly = int32_t(DatePeriod::Month), kAnnually = int32_t(DatePeriod::Year);

//   Chile: Bo 4 and Ana 1 in May 2000, Ana 2 in February 2001    Peru: Cy 8 in February 2001
//   no country: Di 16 in December 2000
struct DatedSales : CrossTabbed {
  // The amounts are different powers of two, so a sum tells exactly which records are in it: 21
  // can only be 16 + 4 + 1, the three of 2000. Chile's records do not all stand together in
  // reading order, which the case in original order needs in order to show that country twice.
  DatedSales()
      : CrossTabbed(
            "VALUES ('Peru', 'Cy', '2001-02-03', 8), ('Chile', 'Bo', '2000-05-01', 4), "
            "('Chile', 'Ana', '2001-02-10', 2), (NULL, 'Di', '2000-12-31', 16), "
            "('Chile', 'Ana', '2000-05-20', 1)",
            {{"Country", String}, {"Name", String}, {"Day", Date}, {"Amount", Currency}}) {}
};

using GroupChange = std::function<void(RDGroupOptions&)>;

// Sets no direction, so the group's own sort order decides which end is kept: descending keeps the
// largest sums, ascending the smallest. With discard the remaining groups get no line at all, and
// the name "Rest" then shows nowhere.
GroupChange keepTop(uint16_t count, bool discard = false) {
  return [=](RDGroupOptions& options) {
    options.SetTopOrBottomN(count, discard);
    options.SetTopNOthersName("Rest");
  };
}

GroupChange onlyPeruIsNamed(OthersMode others) {
  return [=](RDGroupOptions& options) {
    // No record is from Cuba, and no expected grid has a line "None": a named group without
    // records must not appear.
    const RDValueRangeList named{{{"Inca", "{T.Country} = 'Peru'"}, {"None", "{T.Country} = 'Cuba'"}},
                                 others};
    options.SetSpecifiedGroups(&named);
    options.SetSpecifiedOthersName("Others");
    // The named groups go together with this direction. The name "Others" set above shows only
    // where the mode puts the others together.
    options.SetSortDirection(vrSpecifiedOrder);
  };
}

}  // namespace

TEST_CASE("A cross-tab has a total for each group of its rows and of its columns, and for both") {
  struct Case {
    const char* name;
    std::vector<CrossTabGroup> rows, columns;
    // The first line has the column headings and the last one the totals. A group's own line or
    // column comes after those of the groups within it, and "-" stands where a row and a column
    // have no record in common.
    Texts lines;
    GroupChange changeLastRow = {}, changeFirstRow = {};
  };
  const CrossTabGroup country("T.Country"), name("T.Name"), year("T.Day", kAnnually),
      month("T.Day", kMonthly);
  // In the first case Chile has 4 + 1 = 5 in 2000 and 2 in 2001, so 7 in all. Where the top two
  // countries stay, Chile's 5 2 7 becomes "Rest", which has no lines for the names within it.
  // Where each country keeps its bottom name, Bo's 4 loses its line but still counts in Chile's 7
  // and in the total of 31. Others discarded from named groups are different: they leave the total
  // too, which is then 8.
  const Case cases[] = {
      {"one group on each side",
       {country},
       {year},
       {"1/1/2000 1/1/2001 Total", "none 16 - 16", "Chile 5 2 7", "Peru - 8 8", "Total 21 10 31"}},
      {"only rows", {name}, {}, {"Total", "Ana 3", "Bo 4", "Cy 8", "Di 16", "Total 31"}},
      {"only columns", {}, {country}, {"none Chile Peru Total", "Total 16 7 8 31"}},
      {"two levels on each side",
       {country, name},
       {year, month},
       {"5/1/2000 12/1/2000 1/1/2000 2/1/2001 1/1/2001 Total", "Di - 16 16 - - 16", "none - 16 16 - - 16",
        "Ana 1 - 1 2 2 3", "Bo 4 - 4 - - 4", "Chile 5 - 5 2 2 7", "Cy - - - 8 8 8", "Peru - - - 8 8 8",
        "Total 5 16 21 10 10 31"}},
      {"three levels of rows",
       {country, name, month},
       {},
       {"Total", "12/1/2000 16", "Di 16", "none 16", "5/1/2000 1", "2/1/2001 2", "Ana 3", "5/1/2000 4",
        "Bo 4", "Chile 7", "2/1/2001 8", "Cy 8", "Peru 8", "Total 31"}},
      {"no groups at all", {}, {}, {"Total", "Total 31"}},
      {"descending",
       {{"T.Country", 0, vrDescendingOrder}},
       {},
       {"Total", "Peru 8", "Chile 7", "none 16", "Total 31"}},
      {"in original order, where a country may come again",
       {{"T.Country", 0, vrOriginalOrder}},
       {},
       {"Total", "Peru 8", "Chile 6", "none 16", "Chile 1", "Total 31"}},
      {"others together",
       {country},
       {},
       {"Total", "Inca 8", "Others 23", "Total 31"},
       onlyPeruIsNamed(OthersMode::Together)},
      {"others discarded",
       {country},
       {year},
       {"1/1/2001 Total", "Inca 8 8", "Total 8 8"},
       onlyPeruIsNamed(OthersMode::Discarded)},
      {"others with groups of their own",
       {country},
       {},
       {"Total", "Inca 8", "none 16", "Chile 7", "Total 31"},
       onlyPeruIsNamed(OthersMode::OwnGroups)},
      {"the top two, and the rest",
       {{"T.Country", 0, vrDescendingOrder}, name},
       {year},
       {"1/1/2000 1/1/2001 Total", "Di 16 - 16", "none 16 - 16", "Cy - 8 8", "Peru - 8 8", "Rest 5 2 7",
        "Total 21 10 31"},
       {},
       keepTop(2)},
      {"the bottom one of each country",
       {country, name},
       {},
       {"Total", "Di 16", "none 16", "Ana 3", "Chile 7", "Cy 8", "Peru 8", "Total 31"},
       keepTop(1, true)},
  };
  for (const Case& test : cases) {
    INFO(std::string(test.name));
    DatedSales report;
    RDCrossTabObject& crossTab = report.show({test.rows, test.columns, {"T.Amount"}});
    // A case that sets changeLastRow must have a group of rows, because size() - 1 would wrap
    // round for an empty list.
    if (test.changeLastRow) report.change(crossTab, Axis::Rows, test.rows.size() - 1, test.changeLastRow);
    if (test.changeFirstRow) report.change(crossTab, Axis::Rows, 0, test.changeFirstRow);
    report.whereverKept([&] {
      const Ref<DSCrossTabGrid> grid = report.gridOf(report.group(), crossTab);
      // gridOf gives null if the totaller knows nothing of this cross-tab, so this has to stop the
      // case before the grid is dereferenced.
      REQUIRE(grid);
      CHECK(textOf(*grid, "\n") == joined(test.lines, "\n"));
    });
  }
}

TEST_CASE("Rows on dates have the names that their author gave them") {
  DatedSales report;
  RDCrossTabObject& crossTab = report.show({{{"T.Day", kAnnually}}, {}, {"T.Amount"}});
  report.change(crossTab, Axis::Rows, 0, [&](RDGroupOptions& options) {
    // Only the heading comes from the formula. The groups are still whole years, with 16 + 4 + 1 =
    // 21 and 8 + 2 = 10.
    options.SetGroupNameFormula(
        &report.use(report.addFormula("Named", "\"In \" + ToText(Year({T.Day}), 0, \"\")")));
    options.groupNameSource = RDGroupOptions::kNameFromFormula;
  });
  report.whereverKept([&] {
    CHECK(textOf(*report.gridOf(report.group(), crossTab)) == "Total, In 2000 21, In 2001 10, Total 31");
  });
}

TEST_CASE("Cells and totals are those of SQL's GROUP BY, on each pair of levels") {
  // Multiplying by a number that has no common factor with the modulus scatters the values without
  // any randomness. The 700 amounts all differ, every fourth record has no country, and the days
  // run over 500 days from the start of 2000, so they reach into a second year.
  const char* orders =
      "WITH RECURSIVE n(i) AS (VALUES (1) UNION ALL SELECT i + 1 FROM n WHERE i < 700) "
      "SELECT CASE i * 7 % 4 WHEN 0 THEN NULL ELSE 'c' || (i * 7 % 4) END AS country, "
      "'n' || (i * 31 % 23) AS name, 'p' || (i * 13 % 3) AS product, "
      "date('2000-01-01', (i * 17 % 500) || ' days') AS day, i * 7919 % 1000 AS amount FROM n";
  // Pairs a group of the cross-tab with an SQL expression that must give, letter for letter, the
  // heading the grid shows for it. The comparison below is one of texts, so any difference in
  // format makes it fail.
  struct Level {
    CrossTabGroup group;
    const char* label;  // in SQL
  };
  // Adding 0 turns the month into a number and so drops its leading zero: a day in May 2000 gives
  // '05', then 5, then 5/1/2000. A missing country has to become 'none', because a null would make
  // the whole concatenated path null.
  const Level country{"T.Country", "ifnull(country, 'none')"}, name{"T.Name", "name"},
      product{{"T.Product", 0, vrDescendingOrder}, "product"},
      year{{"T.Day", kAnnually}, "strftime('1/1/%Y', day)"},
      month{{"T.Day", kMonthly}, "(0 + strftime('%m', day)) || strftime('/1/%Y', day)"};
  const PerAxis<std::vector<Level>> cases[] = {
      {{}, {country}},
      {{product}, {}},
      {{country, name}, {year, month}},
      {{year, month, product}, {country}},
      {{name}, {country, product, year}},
  };
  // Walks from a line's own group outwards and puts each label in front, so the outermost comes
  // first, as in "c1 n5 ". The grand total has level 0 and gives no label.
  auto pathOf = [](const DSGridNode& line) {
    std::string path;
    for (const DSGridNode* node = &line; node && node->GetLevel(); node = node->GetParent())
      path.insert(0, labelOf(*node) + " ");
    return path;
  };
  for (const auto& levels : cases) {
    CrossTabbed report(
        orders,
        {{"Country", String}, {"Name", String}, {"Product", String}, {"Day", Date}, {"Amount", Currency}});
    CrossTabShape shape{{}, {}, {"T.Amount"}};
    // The sum comes first, from the summary that names no operation. The order here must be that
    // of the aggregates in the query below: sum, count, average, minimum, maximum.
    for (VRSummaryType operation : {vrSTCount, vrSTAverage, vrSTMinimum, vrSTMaximum})
      shape.summaries.emplace_back("T.Amount", operation);
    for (const Level& level : levels.rows) shape.rows.push_back(level.group);
    for (const Level& level : levels.columns) shape.columns.push_back(level.group);
    RDCrossTabObject& crossTab = report.show(shape);

    std::set<std::string> expected;
    // Takes every depth of the rows with every depth of the columns, zero included, as the grid
    // has totals for each such pair. Two levels on both sides make 3 * 3 = 9 queries, and depth 0
    // on both sides is the grand total.
    for (size_t rows = 0; rows <= levels.rows.size(); ++rows)
      for (size_t columns = 0; columns <= levels.columns.size(); ++columns) {
        std::string path = "''";
        for (size_t i = 0; i < rows; ++i) path += std::string(" || ") + levels.rows[i].label + " || ' '";
        path += " || '|'";
        for (size_t i = 0; i < columns; ++i) path += std::string(" || ' ' || ") + levels.columns[i].label;
        // Grouping by the path itself gives one text for each cell that has records, such as "c1
        // n5 | 1/1/2000: " and its five values. The average is rounded to a whole number to match
        // what the grid gives for Currency.
        for (const auto& found : SqliteDatabase().query("SELECT " + path +
                                                        " || ': ' || sum(amount) || ' ' || count(*) || ' ' "
                                                        "|| CAST(round(avg(amount)) AS integer) || "
                                                        "' ' || min(amount) || ' ' || max(amount) FROM (" +
                                                        orders + ") GROUP BY " + path))
          expected.insert(found[0]);
      }
    report.whereverKept([&] {
      const Ref<DSCrossTabGrid> grid = report.gridOf(report.group(), crossTab);
      std::set<std::string> cells;
      for (uint32_t row = 0; row < grid->GetCount(Axis::Rows); ++row)
        for (const auto& cell : grid->GetNode(Axis::Rows, row).GetCells()) {
          // In the SQL each column label has a space before it, while pathOf puts one after it.
          // One space is added in front here and the last one cut off below, so " 1/1/2000 "
          // becomes " 1/1/2000", and a total column leaves nothing.
          const std::string columns = " " + pathOf(cell->GetColumnNode());
          std::string shown = pathOf(cell->GetRowNode()) + "|" + columns.substr(0, columns.size() - 1) + ":";
          for (size_t i = 0; i < shape.summaries.size(); ++i) shown += " " + valueOf(*cell, i);
          cells.insert(shown);
        }
      // Sets leave the order of the lines out of the comparison. A cell missing from the grid
      // fails, and so does one for a pair without records, since GROUP BY gives no row for it.
      CHECK(cells == expected);
    });
  }
}

TEST_CASE("Each cell and each total has what a report over its records alone has") {
  // Ends in WHERE so that a condition can be appended: "1" takes all the records, and a cell's own
  // condition only those of that cell. The null value is the only record of its row and column, so
  // one cell has nothing but a null to work on.
  const std::string values =
      "SELECT * FROM (VALUES ('a', 'x', 1, 3), ('a', 'x', 7, 1), ('a', 'y', 7, 2), ('b', 'x', 2, 5), "
      "('b', 'y', 9, 1), ('b', 'y', 2, 4), ('b', 'y', 2, 2), ('c', 'y', NULL, 1), ('c', 'x', 5, 6), "
      "('a', 'y', 4, 2), ('c', 'x', 5, 1), ('a', 'x', 1, 8)) WHERE ";
  const std::vector<std::pair<std::string, FieldType>> columns{
      {"Row", String}, {"Column", String}, {"Value", Number}, {"Weight", Number}};
  CrossTabbed report(values + "1", columns);
  CrossTabShape shape{{"T.Row"}, {"T.Column"}, {}};
  // Each operation gets the number 2 and the weights, whether or not it uses them. The plain
  // report below must get the same arguments, though there the field of weights comes before the
  // number.
  for (size_t i = 0; i < enumSize<VRSummaryType>(); ++i)
    if (VRSummaryType(i) != vrSTDPercentage)
      shape.summaries.emplace_back("T.Value", VRSummaryType(i), 2, "T.Weight");
  RDCrossTabObject& crossTab = report.show(shape);

  // A total has no group to filter by, so its condition is true for every record. Row a with the
  // total column gives "column1 = 'a' AND 1", which takes five records. SQLite itself names the
  // columns of VALUES column1, column2 and so on.
  auto onlyIn = [&](const char* column, const DSGridNode& node) {
    return node.GetLevel() ? std::string(column) + " = '" + labelOf(node) + "'" : "1";
  };
  report.whereverKept([&] {
    const Ref<DSCrossTabGrid> grid = report.gridOf(report.group(), crossTab);
    REQUIRE(grid);
    for (uint32_t row = 0; row < grid->GetCount(Axis::Rows); ++row)
      for (const auto& cell : grid->GetNode(Axis::Rows, row).GetCells()) {
        const std::string where =
            onlyIn("column1", cell->GetRowNode()) + " AND " + onlyIn("column2", cell->GetColumnNode());
        INFO(where);
        Totalled alone(values + where, columns);
        std::vector<RDSummaryFieldDefinition*> totals;
        for (const CrossTabSummary& summary : shape.summaries)
          totals.push_back(
              &alone.total(0, {&alone.column("Value"), summary.operation, &alone.column("Weight"), 2}));
        // The totals have to be in the report before this, since here its records are totalled.
        // Their order is that of the cell's summaries, so one index serves both below.
        alone.keep(TotalsIn::Memory);
        for (size_t i = 0; i < totals.size(); ++i) {
          INFO("operation ", i);
          CHECK(valueOf(*cell, i) == alone.shown(alone.group(), *totals[i]));
        }
      }
  });
}

TEST_CASE("Each group of the report has a cross-tab of its own, also the others of a top N") {
  for (bool ranked : {false, true}) {
    INFO("ranked ", ranked);
    DatedSales report;
    RDGroupOptions& countries = report.groupBy("Country");
    // Level 1 places the cross-tab in the footer of the country groups, so each of them has a grid
    // over its own records.
    RDCrossTabObject& crossTab = report.show({{"T.Name"}, {{"T.Day", kAnnually}}, {"T.Amount"}}, 1);
    if (ranked) {
      // Keeps the one country with the largest sum, the nameless one with 16. Chile and Peru merge
      // into "Rest", whose grid must be totalled over both: 7 + 8 = 15.
      report.rankBy(report.total(1, {&report.column("Amount")}), vrDescendingOrder, 1);
      countries.SetTopNOthersName("Rest");
    }
    report.whereverKept([&] {
      Texts grids;
      for (const SubtotalHandle& group : report.children(*report.group())) {
        const Ref<DSCrossTabGrid> grid = report.gridOf(group, crossTab);
        REQUIRE(grid);
        grids.push_back(report.name(group) + ": " + textOf(*grid));
      }
      // The group without a country has an empty name, so its line begins with the colon. A year
      // in which a group has no records gets no column in its grid, as 2000 for Peru.
      CHECK(joined(grids, "\n") ==
            (ranked ? ": 1/1/2000 Total, Di 16 16, Total 16 16\n"
                      "Rest: 1/1/2000 1/1/2001 Total, Ana 1 2 3, Bo 4 - 4, Cy - 8 8, Total 5 10 15"
                    : ": 1/1/2000 Total, Di 16 16, Total 16 16\n"
                      "Chile: 1/1/2000 1/1/2001 Total, Ana 1 2 3, Bo 4 - 4, Total 5 2 7\n"
                      "Peru: 1/1/2001 Total, Cy 8 8, Total 8 8"));
    });
  }
}

TEST_CASE("A cross-tab holds as many rows as can be numbered") {
  for (uint32_t rows : {65534, 65535}) {
    CrossTabbed report("WITH RECURSIVE n(i) AS (VALUES (1) UNION ALL SELECT i + 1 FROM n WHERE i < " +
                           std::to_string(rows) + ") SELECT i, i FROM n",
                       {{"Row", Number}, {"Value", Number}});
    report.show({{"T.Row"}, {}, {"T.Value"}});
    // The constant itself decides which outcome is expected: below it the report must run, and
    // from it on source() throws with gridTooLarge as the root of the current error.
    if (rows < DSCrossTabGrid::kMostLines) {
      CHECK_NOTHROW(report.source());
    } else {
      CHECK_THROWS(report.source());
      CHECK(QMGetCurrentError()->GetRootCode() == error::gridTooLarge);
    }
  }
}

TEST_CASE("Formulas in a cell know each group around it by its alias, by values of one type") {
  const CrossTabGroup country("T.Country"), name("T.Name"), day("T.Day", kMonthly), amount("T.Amount");
  const struct {
    const char* what;
    std::vector<CrossTabGroup> rows;
    GroupChange changeFirst;
    const char* values;  // of each row, from its own group outwards
  } cases[] = {
      {"values as they are",
       {country, name},
       {},
       "Di, none | none | Ana, Chile | Bo, Chile | Chile | Cy, Peru | Peru | "},
      {"the first day of a month, whichever record was read first",
       {day},
       {},
       "5/1/2000 | 12/1/2000 | 2/1/2001 | "},
      {"the last day where the heading shows it",
       {day},
       [](RDGroupOptions& options) { options.groupFlags[kLastDateFlag] = true; },
       "5/31/2000 | 12/31/2000 | 2/28/2001 | "},
      {"names where groups have some",
       {country},
       onlyPeruIsNamed(OthersMode::OwnGroups),
       "Inca | none | Chile | "},
      {"the name of the rest", {country}, keepTop(2), "Chile | Peru | Rest | "},
      {"nothing of a group that shares its name with one of another type",
       {day, day},
       [](RDGroupOptions& options) {
         // The outer group has the text "Old" and the inner one has dates, yet both go by T.Day.
         // The inner value is left out, so May, December and Old's own line each give only "Old".
         const RDValueRangeList named{{{"Old", "{T.Day} < Date (2001, 1, 1)"}}, OthersMode::Discarded};
         options.SetSpecifiedGroups(&named);
         options.SetSortDirection(vrSpecifiedOrder);
       },
       "Old | Old | Old | "},
      {"no name for the rest of numbers", {amount}, keepTop(4), "$0.01 | $0.02 | $0.04 | $0.08 | none | "},
  };
  for (auto& test : cases) {
    CAPTURE(std::string(test.what));
    DatedSales report;
    RDCrossTabObject& crossTab = report.show({test.rows, {}, {"T.Amount"}});
    if (test.changeFirst) report.change(crossTab, Axis::Rows, 0, test.changeFirst);
    report.keep(TotalsIn::Memory);
    const Ref<DSCrossTabGrid> grid = report.gridOf(report.group(), crossTab);
    std::string values;
    for (uint32_t row = 0; row < grid->GetCount(Axis::Rows); ++row) {
      GroupValueList known;
      must(DSValueGrid::AddGroupValues(grid->GetNode(Axis::Rows, row), known));
      Texts shown;
      for (const FLNamedValue& value : known.values) shown.push_back(textOf(value.value));
      values += joined(shown, ", ") + " | ";
    }
    // The last row is the grand total. It has no group around it, so it adds nothing but its
    // separator, which is appended to the expected text here.
    CHECK(values == std::string(test.values) + " | ");
  }
}

TEST_CASE("Formulas in a cell know the moment at which its day begins") {
  CrossTabbed report("VALUES ('2001-02-03 10:30:00', 8)",
                     {{"Sent", FieldType::DateTime}, {"Amount", Currency}});
  RDCrossTabObject& crossTab = report.show({{"T.Sent"}, {}, {"T.Amount"}});
  report.keep(TotalsIn::Memory);
  const Ref<DSCrossTabGrid> grid = report.gridOf(report.group(), crossTab);
  GroupValueList known;
  must(DSValueGrid::AddGroupValues(grid->GetNode(Axis::Rows, 0), known));
  const void* moment = nullptr;
  must(known.values.at(0).value->GetValuePtr(moment));
  // The record is of 10:30, but the group's value must be a DateTime at 0, the start of that day,
  // and not a plain date.
  CHECK(valueAs<vr::DateTime>(moment) == vr::DateTime{QMDateToDayNumber(2001, 2, 3), 0});
}

TEST_CASE("A cancel while totalling leaves no grid and no error, and the next run works") {
  DatedSales report;
  RDCrossTabObject& crossTab = report.show({{"T.Name"}, {}, {"T.Amount"}});
  DSTotallerBase& totaller = report.feedOwn(*report.info(), false);
  // The stop comes after the records were fed and before the totals are finished, so it falls into
  // FinishTotals, which must still return success. The grid is then absent rather than half
  // filled.
  report.source().SetStopRequested(true);
  must(totaller.FinishTotals());
  CHECK_FALSE(report.gridOf(report.group(), crossTab));
  // The request is taken back by hand before the same report is totalled again with full results.
  report.source().SetStopRequested(false);
  report.keep(TotalsIn::Memory);
  CHECK(textOf(*report.gridOf(report.group(), crossTab)) == "Total, Ana 3, Bo 4, Cy 8, Di 16, Total 31");
}
