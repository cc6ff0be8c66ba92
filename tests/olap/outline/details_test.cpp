// Details that come from a cube. Amounts are in cents, as the database has them.
#include <filesystem>
#include <thread>

#include "database/access/registry/physical_manager.h"
#include "formula/variables/user_function_state.h"
#include "framework/app/module_app.h"
#include "framework/app/server_thread.h"
#include "framework/base/text.h"
#include "olap/cubes/database_manager.h"
#include "platform/window/application.h"
#include "star_report.h"
#include "support/kept_report.h"

using namespace vr;

namespace {

// "-" where there are no facts.
std::string cents(Star& star, const std::string& condition, const std::string& value = "sum(amount)") {
  // An aggregate without GROUP BY returns one row even if no fact matches, so [0][0] exists. Its
  // NULL arrives as empty text, which keeps missing facts apart from a sum of 0. An amount of
  // 12.34 becomes 1234.
  const std::string amount = star.database.query("SELECT CAST(round(100 * " + value + ") AS integer) FROM " +
                                                 kStarFacts + " WHERE " + condition)[0][0];
  return amount.empty() ? "-" : amount;
}

// The text of a row's members as the report gives it, and the SQL condition that picks the facts
// behind it.
struct Row {
  std::string members, facts;
};
// Puts together the text that reading a report has to return: members, a space, the cents and
// another space for each row. The trailing space counts in the comparison, and no rows give an
// empty string.
std::string expected(Star& star, const std::vector<Row>& rows) {
  std::string text;
  for (const Row& row : rows) text += row.members + ' ' + cents(star, row.facts) + ' ';
  return text;
}

// The condition "1" holds for each fact, so kAll stands for the grand total.
const Row kAll = {"Date", "1"}, k2023 = {"2023", "year = 2023"}, k2024 = {"2024", "year = 2024"};
// quarter(2024, 1) is named "2024 Q1", with the year in the name because a bare "Q1" would fit
// both years.
Row quarter(int year, int number) {
  const std::string of = std::to_string(year), name = "Q" + std::to_string(number);
  return {of + ' ' + name, "year = " + of + " AND quarter = '" + name + "'"};
}
// Integer division finds the quarter: month 3 gives (3 + 2) / 3 = 1 and month 4 gives 2. A day_id
// is the year times 100 plus the month, 202403 for March 2024. The number must lie between 1 and
// 12, as it indexes the names.
Row month(int number, int year = 2024) {
  constexpr const char* kNames[] = {"January", "February", "March",     "April",   "May",      "June",
                                    "July",    "August",   "September", "October", "November", "December"};
  return {quarter(year, (number + 2) / 3).members + ' ' + kNames[number - 1],
          "day_id = " + std::to_string(year * 100 + number)};
}

// What a report shows that reads only these generations of the dates.
std::string generationsOf(const Star& star, std::vector<OlapMember> selection,
                          const std::vector<int>& generations) {
  StarReport report(star);
  // The selection is set on the column without showing it, so the records are laid out by the
  // generations alone.
  report.column("Date").SetMemberLists(std::move(selection));
  std::vector<RDFieldDefinition*> columns;
  for (const int generation : generations) {
    RDFieldDefinition& column = report.column("Date, Gen " + std::to_string(generation));
    // The cast reaches the show of LinkedReport that takes a field, as StarReport has a show of
    // its own that takes a name and a selection.
    columns.push_back(&static_cast<LinkedReport&>(report).show(column));
  }
  // The amount comes last, because expected() writes it behind the members.
  columns.push_back(&report.values());
  return report.read(columns);
}

}  // namespace

TEST_CASE("Every code of a selection gives its members, in outline order and each once") {
  Star star;
  // An empty selection stands for the top member, and the children of a month give no rows. The
  // name "2024 q1" finds its member in spite of the small letter. A time series stays one row
  // under its own name with the facts up to the named period: Q-T-D for February adds January and
  // February.
  const struct {
    std::vector<OlapMember> selection;
    std::vector<Row> rows;
  } cases[] = {
      {{}, {kAll}},
      {{{"2024"}, {"2023"}, {"2024"}}, {k2023, k2024}},
      {{{"2024 Q1", olapCode::Children}}, {month(1), month(2), month(3)}},
      {{{"2024 Q1 March", olapCode::Children}}, {}},
      {{{"2024 q1", olapCode::MemberAndChildren}}, {quarter(2024, 1), month(1), month(2), month(3)}},
      {{{"2024 Q1", olapCode::Descendants}, {"2024 Q1 March"}}, {month(1), month(2), month(3)}},
      {{{"2024 Q1", olapCode::Children}, {"2024 Q1"}}, {quarter(2024, 1), month(1), month(2), month(3)}},
      {{{"2024 Q1", olapCode::MemberAndDescendants}}, {quarter(2024, 1), month(1), month(2), month(3)}},
      {{{"Gen2,Date", olapCode::Generation}, {"Date"}}, {kAll, k2023, k2024}},
      {{{"Lev2,Date", olapCode::Level}}, {k2023, k2024}},
      {{{"Y-T-D(2024 Q2)", olapCode::TimeSeries}},
       {{"Y-T-D(2024 Q2)", "year = 2024 AND quarter IN ('Q1', 'Q2')"}}},
      {{{"Q-T-D(2024 Q1 February)", olapCode::TimeSeries}},
       {{"Q-T-D(2024 Q1 February)", "day_id IN (202401, 202402)"}}},
  };
  for (const auto& [selection, rows] : cases) {
    CAPTURE(&selection - &cases[0].selection);
    StarReport report(star);
    RDFieldDefinition &date = report.show("Date", selection), &value = report.values();
    CHECK(report.read({&date, &value}) == expected(star, rows));
  }
}

TEST_CASE("A row is one combination of the selected members") {
  Star star;
  // Gives the two rows of one region, the sum and the average, both narrowed to the fourth quarter
  // because the report selects that date.
  const auto rows = [&](const std::string& region, const std::string& facts) {
    const std::string condition = facts + " AND " + quarter(2024, 4).facts;
    return region + " Amount " + cents(star, condition) + ' ' + region + " Mean " +
           cents(star, condition, "avg(amount)") + ' ';
  };
  // The parent comes before its children. Amount comes before Mean although the selection below
  // names Mean first, so the measures too follow the cube and not the selection.
  const std::string germany = rows("Germany", "country = 'Germany'") +
                              rows("Halle (Saale)", "city.name = 'Halle (Saale)'") +
                              rows("Köln", "city.name = 'Köln'");
  for (const bool suppressMissing : {false, true}) {
    StarReport report(star);
    // Luxembourg has no facts in this quarter. Its two rows show "-" when missing values are kept
    // and vanish when they are suppressed; the rows of Germany are the same either way.
    report.database().options().olapSuppressMissing = suppressMissing;
    const std::vector<RDFieldDefinition*> columns = {
        &report.show("Region", {{"Germany", olapCode::MemberAndChildren}, {"Luxembourg"}}),
        &report.show("Measures", {{"Mean"}, {"Amount"}}), &report.values()};
    // The date is shown but not among the columns that are read, so it narrows the facts without
    // adding text.
    report.show("Date", {{"2024 Q4"}});
    CHECK(report.read(columns) ==
          germany + (suppressMissing ? "" : "Luxembourg Amount - Luxembourg Mean - "));
  }
}

TEST_CASE("A column that leaves a report takes its members out of the records") {
  Star star;
  StarReport report(star);
  RDFieldDefinition &date = report.show("Date", {{"2024 Q1", olapCode::Member, 3}}), &value = report.values();
  report.show("Region", {{"Gen2,Region", olapCode::Generation}});
  // With the countries shown as well, the quarter is split among them, so the text cannot equal
  // the single row with its total.
  CHECK(report.read({&date, &value}) != expected(star, {quarter(2024, 1)}));
  // Objects are indexed in the order in which they were shown: date 0, value 1, region 2. A
  // removal moves the later ones down, so each index below counts from what is left at that point.
  must(RemoveObject(report.definition(), *report.details().GetObjects()[2]));
  CHECK(report.read({&date, &value}) == expected(star, {quarter(2024, 1)}));

  // A dimension was read for its generation before, but showed no members then.
  RDFieldDefinition& years = static_cast<LinkedReport&>(report).show("Sales.Date, Gen 2");
  // The years were shown last and stand at index 2; removing the date at 0 leaves the value at 0
  // and the years at 1.
  must(RemoveObject(report.definition(), *report.details().GetObjects()[0]));
  // The selected quarter still decides which year shows: 2024 comes with the amount of the whole
  // year, and 2023 stays out.
  CHECK(report.read({&years, &value}) == expected(star, {k2024}));
  must(RemoveObject(report.definition(), *report.details().GetObjects()[1]));
  // The date is added again behind the value, which puts it at index 1 for the removal below. It
  // is shown without a new selection, so the quarter chosen at the start has to be still in force.
  report.LinkedReport::show(date);
  CHECK(report.read({&date, &value}) == expected(star, {quarter(2024, 1)}));
  must(RemoveObject(report.definition(), *report.details().GetObjects()[1]));
  // Without any date the amount is the total of all facts, and the text is just that number and a
  // space.
  CHECK(report.read({&value}) == cents(star, kAll.facts) + ' ');
}

TEST_CASE("Cubes of one definition may have dimensions of the same name") {
  Star star;
  std::string cubes = readFile(star.definition);
  // The added cube stands before Sales and its Date stops at the years, so a search by dimension
  // name alone could end in the wrong cube. If "cube Sales" is not found, insert gets npos and
  // throws, so the test cannot go on with an unchanged definition.
  cubes.insert(cubes.find("cube Sales"),
               "cube Plans from sales\n  measure Amount sum amount\n"
               "  time Date from day key id by day_id\n    level year\n");
  writeFile(star.definition, cubes);
  StarReport report(star);
  RDFieldDefinition &date = report.show("Date", {{"2024 Q1", olapCode::Children}}), &value = report.values();
  RDFieldDefinition& level = static_cast<LinkedReport&>(report).show(
      report.addFormula("F", "EssbaseLevel ({Sales.Date}) + EssbaseGeneration ({Sales.Date})"));
  std::string rows;
  // A month has level 0 and generation 4. Their sum, 4, is read in hundredths like the amounts,
  // hence 400.
  for (int i = 1; i <= 3; ++i) rows += month(i).members + ' ' + cents(star, month(i).facts) + " 400 ";
  CHECK(report.read({&date, &value, &level}) == rows);
}

TEST_CASE("The best or the worst members are chosen by their values, and aliases stand in for names") {
  Star star;
  // Sorted by falling amount, so the first country is the expected best one and the last the
  // expected worst.
  const auto countries = star.database.query(
      "SELECT country_de, country FROM " + std::string(kStarFacts) +
      " WHERE year = 2024 AND country IS NOT NULL GROUP BY country ORDER BY sum(amount) DESC");
  // The first column is the alias, the second the name. A country without an alias appears under
  // its name even when an alias table is set.
  const auto nameOf = [](const std::vector<std::string>& country) {
    return (country[0].empty() ? country[1] : country[0]) + ' ';
  };
  const struct {
    OLAPDatabase::TopN options;
    std::string members;
  } cases[] = {{{.top = 1}, nameOf(countries.front())}, {{.bottom = 1}, nameOf(countries.back())}};
  for (const auto& [options, members] : cases) {
    StarReport report(star);
    RDFieldDefinition& region = report.show("Region", {{"Gen2,Region", olapCode::Generation}});
    // Limits the ranking to 2024, as the WHERE clause of the query does.
    report.show("Date", {{"2024"}});
    report.values();
    DBOpenedDatabase& database = report.tables.database;
    const DBFieldHandle handle = report.tables.field("Sales.Region");
    must(OLAPDatabase::SetOptions(database, handle, options));
    must(OLAPDatabase::SetAliasTable(database, handle, "Default"));
    CHECK(report.read({&region}) == members);
  }
}

TEST_CASE("Generations show the members above, and count nothing twice") {
  Star star;
  // The quarter is selected along with its months but gets no row of its own, since its facts are
  // already in theirs. Nothing below 2023 is selected, so that year keeps one row with "-" for the
  // two deeper generations. January reads "2024", "2024 Q1", "2024 Q1 January", one text for each
  // generation.
  const std::string rows = generationsOf(
      star, {{"2024 Q1", olapCode::MemberAndChildren, 3}, {"2023", olapCode::Member, 2}}, {2, 3, 4});
  CHECK(rows == expected(star, {{"2023 - -", k2023.facts},
                                {"2024 2024 Q1 " + month(1).members, month(1).facts},
                                {"2024 2024 Q1 " + month(2).members, month(2).facts},
                                {"2024 2024 Q1 " + month(3).members, month(3).facts}}));
}

TEST_CASE(
    "What is selected outside of the generations that are read shows there as what lies above or below") {
  Star star;
  const Row first = quarter(2024, 1), last = quarter(2023, 4);
  const OlapMember quarterOne{"2024 Q1", olapCode::Member, 3}, march{"2024 Q1 March", olapCode::Member, 4};
  // The twelve months of 2023, each behind its quarter: the fifth row reads "2023 Q2 2023 Q2 May".
  std::vector<Row> of2023;
  for (int i = 1; i <= 12; ++i)
    of2023.push_back(
        {quarter(2023, (i + 2) / 3).members + ' ' + month(i, 2023).members, month(i, 2023).facts});
  // A month that is read at generation 3 becomes its quarter, with the quarter's whole amount and
  // not the month's. A quarter read at generation 4 becomes its three months, and three selected
  // months of one quarter fold into one row. When some selected member lies in the generations
  // that are read, it stays as it is: 2023 Q4 beside March keeps one row with "-", while 2023
  // alone is opened down to its months.
  const struct {
    std::vector<OlapMember> selection;
    std::vector<int> generations;
    std::vector<Row> rows;
  } cases[] = {
      {{march}, {3}, {first}},
      {{march, {"2023 Q4", olapCode::Member, 3}}, {3}, {last, first}},
      {{march}, {2, 3}, {{"2024 " + first.members, first.facts}}},
      {{{"2024 Q1", olapCode::Children, 3}}, {3}, {first}},
      {{quarterOne}, {4}, {month(1), month(2), month(3)}},
      {{{"2023", olapCode::Member, 2}}, {3, 4}, of2023},
      {{{"2023 Q4", olapCode::Member, 3}, march},
       {3, 4},
       {{last.members + " -", last.facts}, {first.members + ' ' + month(3).members, month(3).facts}}},
      {{{"Gen3,Date", olapCode::Generation, 3}}, {2}, {k2023, k2024}},
  };
  for (const auto& [selection, generations, rows] : cases) {
    CAPTURE(&selection - &cases[0].selection);
    CHECK(generationsOf(star, selection, generations) == expected(star, rows));
  }
}

TEST_CASE("A generation above a selected one shows the members there") {
  Star star;
  std::vector<Row> rows;
  // Eight rows, from "2023 2023 Q1" to "2024 2024 Q4". Each has the amount of its quarter,
  // although the year stands beside it.
  for (int year = 2023; year <= 2024; ++year)
    for (int i = 1; i <= 4; ++i)
      rows.push_back({std::to_string(year) + ' ' + quarter(year, i).members, quarter(year, i).facts});
  CHECK(generationsOf(star, {{"Gen3,Date", olapCode::Generation, 3}}, {2, 3}) == expected(star, rows));
}

TEST_CASE("What is selected of a cube stays in a report that is saved before it has read anything") {
  Star star;
  const std::string path = star.folder / "selected.rpt";
  {
    // The report lives in this block only, so it is closed before its file is opened again.
    StarReport report(star);
    report.column("Date").SetMemberLists({{"2024 Q1", olapCode::Member, 3}});
    static_cast<LinkedReport&>(report).show("Sales.Date, Gen 3");
    report.values();
    must(report.document().SaveToFile(path, true, FileFormat::Current));
  }
  // The first opening saves the file again before it reads. The second one therefore finds a
  // selection that has been through a load and a save without any records.
  for (int opening = 0; opening < 2; ++opening) {
    LinkedReport report(path);
    must(report.document().SaveToFile(path, true, FileFormat::Current));
    CHECK(report.read({&report.field("Sales.Date, Gen 3"), &report.field("Sales.Value")}) ==
          expected(star, {quarter(2024, 1)}));
  }
}

TEST_CASE("Formulas tell about the members that are read") {
  Star star;
  // The results hold one text for Germany and then one for Köln, each followed by a space. Numbers
  // are in hundredths, so "200 300 " means generations 2 and 3. Köln has no alias, which leaves
  // just its space behind "Deutschland ". At generation 3 Germany has no member of its own, and
  // "Germany aggregate" stands in.
  const struct {
    const char *formula, *results;
  } cases[] = {
      {"EssbaseGeneration ({Sales.Region})", "200 300 "},
      {"EssbaseLevel ({Sales.Region})", "100 0 "},
      {"EssbaseAncestor ({Sales.Region}, 1)", "Region Region "},
      {"EssbaseAncestor ({Sales.Region}, 2)", "Germany Germany "},
      {"EssbaseAncestor ({Sales.Region}, 3)", "Germany aggregate Köln "},
      {"EssbaseConsolidationType ({Sales.Region})", "0 0 "},
      {"EssbaseAlias ({Sales.Region}, \"\")", "Deutschland  "},
      {"EssbaseNativeName (\"deutschland\")", "Germany Germany "},
      {"EssbaseTag ({Sales.Date})", "Time Time "},
      {"EssbaseFormula ({Sales.Region})", "  "},
      {"EssbaseUDA ({Sales.Region})", "  "},
      {"if EssbaseExpenseReporting ({Sales.Region}) then \"yes\" else \"no\"", "no no "},
      {"if EssbaseSharedMember ({Sales.Region}) then \"yes\" else \"no\"", "no no "},
  };
  // Each formula gets a fresh report, so no case relies on members that an earlier one made known.
  const auto results = [&](const char* formula) {
    StarReport report(star);
    report.show("Region", {{"Germany"}, {"Köln"}});
    report.show("Date", {{"2024"}});
    RDFieldDefinition& result = static_cast<LinkedReport&>(report).show(report.addFormula("F", formula));
    return report.read({&result});
  };
  // Within this loop the name expected means the text of the case and hides the function above.
  for (const auto& [formula, expected] : cases) {
    CAPTURE(formula);
    CHECK(results(formula) == expected);
  }
  // A name that the cube does not have is an error, not an empty result.
  CHECK_THROWS(results("EssbaseLevel (\"Atlantis\")"));
}

TEST_CASE("Formulas know members in any script") {
  Star star;
  // Runs before any report reads the cube. Polish and Cyrillic letters share no single-byte
  // Windows code page, so text that went through one would lose letters of the name or of the
  // alias.
  star.database.execute(
      "UPDATE city SET country = 'Polska', country_de = 'Польша', name = 'Łódź' WHERE id = 4");
  // The third case feeds the result of one function to another: the ancestor of Łódź at generation
  // 2 is Polska, whose alias is Польша. The fourth goes back from the alias to the name.
  const struct {
    const char *formula, *result;
  } cases[] = {
      {"EssbaseLevel ({Sales.Region})", "0 "},
      {"EssbaseAncestor ({Sales.Region}, 3)", "Łódź "},
      {"EssbaseAlias (EssbaseAncestor ({Sales.Region}, 2), \"\")", "Польша "},
      {"EssbaseNativeName (\"Польша\")", "Polska "},
  };
  for (const auto& [formula, expected] : cases) {
    CAPTURE(formula);
    StarReport report(star);
    report.show("Region", {{"Łódź"}});
    RDFieldDefinition& result = static_cast<LinkedReport&>(report).show(report.addFormula("F", formula));
    CHECK(report.read({&result}) == expected);
  }
}

TEST_CASE("Pages and edited formulas tell about members too, and need no cube once the report is saved") {
  Star star;
  const auto pagesWith = [](KeptReport& report, std::string formula) {
    report.setFormula("@F", std::move(formula));
    return report.pages();
  };
  // Runs twice, first with the cube at hand and then on the reopened report after its definition
  // is gone. It leaves F set to the generation formula, on which the pages checked after it
  // depend.
  const auto checkFormulas = [&](KeptReport& report) {
    // WhilePrintingRecords puts the evaluation off until the records are printed; the formula
    // after it does without, so both ways are covered.
    CHECK(pagesWith(report, "WhilePrintingRecords; EssbaseLevel ({Sales.Region})") == "1.00 0.00");
    CHECK(pagesWith(report, "EssbaseGeneration ({Sales.Region})") == "2.00 3.00");
  };
  KeptReport report{KeptReport::Bare()};
  LinkedTables(report.definition().GetDatabaseDefinition())
      .addServerTable("Sales", sqliteLogOn(star.definition), "shop.Sales", kOutlineDriver);
  // The cast to a reference throws if the field does not come from a cube.
  dynamic_cast<RDOLAPDatabaseFieldDefinition&>(report.field("Sales.Region"))
      .SetMemberLists({{"Germany"}, {"Köln"}});
  // The "1" only holds the place until checkFormulas puts in the real formulas.
  report.show(report.details(), report.addFormula("F", "1"));
  checkFormulas(report);
  const auto selectGroups = [](KeptReport& report, const char* condition) {
    RDFormulaFieldDefinition& groups = *report.definition().GetGroupSelectionFormula();
    must(report.definition().SetSelectionFormula(groups, condition, FLSyntax::Vantrel));
  };
  // Level 1 fits Germany and not Köln, so one value remains: the 2.00 of the generation formula
  // that checkFormulas left behind.
  selectGroups(report, "EssbaseLevel ({Sales.Region}) = 1");
  CHECK(report.pages() == "2.00");
  const std::string path = report.save();
  // From here on nothing can be read from the cube again, so the opened report has to answer from
  // what it saved.
  std::filesystem::remove(star.definition);
  KeptReport opened(path);
  CHECK(opened.pages() == "2.00");
  // An empty condition lifts the group selection. Köln comes back, so it must have been saved
  // although the condition hid it.
  selectGroups(opened, "");
  checkFormulas(opened);
}

TEST_CASE("A report that is saved with a generation's members needs no cube") {
  Star star;
  // Declared outside the block below, so that the copied file outlives the report it was made
  // from.
  const TestFolder folder;
  const std::string saved = folder / "years.rpt";
  std::string pages;
  {
    KeptReport report{KeptReport::Bare()};
    LinkedTables tables(report.definition().GetDatabaseDefinition());
    tables.addServerTable("Sales", sqliteLogOn(star.definition), "shop.Sales", kOutlineDriver);
    for (const char* column : {"Sales.Date, Gen 2", "Sales.Value"}) report.show(column);
    pages = report.pages();
    std::filesystem::copy(report.save(), saved);
  }
  // Takes the cube away before the copy is opened, so equal pages can come from the saved records
  // alone.
  std::filesystem::remove(star.definition);
  CHECK(KeptReport(saved).pages() == pages);
}

TEST_CASE("Formulas know members that the cube has got since the last read") {
  Star star;
  StarReport report(star);
  report.show("Region", {{"Germany", olapCode::Children}});
  RDFieldDefinition& result =
      static_cast<LinkedReport&>(report).show(report.addFormula("F", "EssbaseAncestor ({Sales.Region}, 2)"));
  CHECK(report.read({&result}) == "Germany Germany ");
  // Bonn gets the sales of city 9, because a new city without facts would not show that its record
  // is read.
  star.database.execute(
      "INSERT INTO city VALUES (10, 'Germany', 'Deutschland', 'Bonn');"
      "UPDATE sales SET city_id = 10 WHERE city_id = 9");
  // Without this the next read could answer from the records it already has.
  report.document().GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/false);
  // One ancestor for each of three cities now, where there were two.
  CHECK(report.read({&result}) == "Germany Germany Germany ");

  // What was selected once may go.
  report.column("Region").SetMemberLists({{"France", olapCode::Children}});
  report.document().GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/false);
  CHECK(report.read({&result}) == "France France ");
  // Germany was selected at first and is now gone from the cube. The current selection names
  // France alone, so the read must succeed without it.
  star.database.execute("UPDATE city SET country = 'Prussia' WHERE country = 'Germany'");
  report.document().GetDataSourceManager()->DiscardSavedData(/*withSubreports=*/false);
  CHECK(report.read({&result}) == "France France ");
}

TEST_CASE("Two threads read cubes at the same time") {
  const auto read = [](const std::string& year, std::string& result) {
    // Each thread has a star of its own, so what they share is the state of the process and not a
    // database.
    Star star;
    // Repeated to give the two threads more chances to overlap; the result of the last round is
    // the one that is kept.
    for (int i = 0; i < 5; ++i) {
      StarReport report(star);
      report.show("Date", {{year, olapCode::Children}});
      RDFieldDefinition& formula = report.addFormula("F", "EssbaseAncestor ({Sales.Date}, 2)");
      result = report.read({&static_cast<LinkedReport&>(report).show(formula)});
    }
  };
  // Lets go of what this thread may still hold before the mode for several threads is switched on.
  // A failed REQUIRE ends the test before any thread has started.
  FLUserFunctionLibraries::UnloadAll();
  OLAPDatabaseManager::ReleaseInterfaces();
  REQUIRE(DBPhysicalManager::Stop() == 0);
  PumpMessages();  // Windows belong to the thread that needs them first, and that must not end.
  QMModuleApp app;
  REQUIRE(EnableDLLServerThread() == 0);
  app.SetThreadSafe(true);
  std::string first, second;
  {
    const auto start = [&](const char* year, std::string& result) {
      // The year is copied, while the result refers to the string outside of start and so stays
      // valid after start has returned.
      return std::jthread([&read, &result, year] {
        // An exception that left the thread's function would end the whole program; guarded turns
        // it into a code that can be checked.
        const ErrorCode e = guarded([&] { read(year, result); });
        CHECK(e.value == 0);
        // Called by each thread for itself, after its reports are closed and before it ends.
        CHECK(DBPhysicalManager::ThreadEnd() == 0);
      });
    };
    // A jthread joins when it is destroyed, so the end of this block waits for both. Only then are
    // the two strings read and the manager stopped.
    const std::jthread one = start("2023", first), other = start("2024", second);
  }
  CHECK(DBPhysicalManager::Stop() == 0);
  DisableDLLServerThread();
  app.SetThreadSafe(false);
  // The year has four quarters as children, and the ancestor of each at generation 2 is the year
  // itself.
  CHECK(first == "2023 2023 2023 2023 ");
  CHECK(second == "2024 2024 2024 2024 ");
}
