// Every printed cell of a grid equals what the tables of its cube add up to.
#include "engine/value_grids/value_grid.h"
#include "olap/commands/grid_commands.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_definition.h"
#include "olap/values/grid_values.h"
#include "pdf_pages.h"
#include "platform/ole/ole.h"
#include "report/bands/layout_edits.h"
#include "report/objects/object_clipboard.h"
#include "report/objects/object_format.h"
#include "support/kept_report.h"
#include "support/olap_grid.h"
#include "support/postgres_server.h"

using namespace vr;

namespace {

using Conditions = std::vector<std::string>;  // of the facts that a row or column counts

// Each entry is an SQL condition for one printed row or column. Their order counts, because the
// printed lines are compared in sequence.
const Conditions kFactsOfYears = {"year = 2023", "year = 2024"},
                 kFactsOfFamilies = {"family = 'Tools'", "family = 'Toys'"},
                 // As their aliases sort them: Deutschland, Frankreich ...
    kFactsOfCountries = {"country = 'Germany'", "country = 'France'", "country = 'Luxembourg'",
                         "country = 'USA'", "country IS NULL"};

// Joins each outer condition with each inner one, the inner ones changing fastest, as nested rows
// are printed. Two years and five countries give ten conditions: all countries of 2023 first, then
// those of 2024.
Conditions within(const Conditions& outer, const Conditions& inner) {
  Conditions both;
  for (const std::string& first : outer)
    for (const std::string& second : inner) both.push_back(first + " AND " + second);
  return both;
}

constexpr auto kChildren = int32_t(OlapRelation::Children), kDescendants = int32_t(OlapRelation::Descendants);
constexpr char kSum[] = "sum(amount)";

// One grid and the SQL that gives its cells. Each entry of rows becomes a SELECT, with one
// aggregate for each pair of column and value, the values changing fastest. The first grid thus
// expects up to ten lines, each with up to four numbers: amount and orders for Tools, then for
// Toys.
const struct PrintedGrid {
  const char* what;
  OlapGridShape shape;
  Conditions rows, columns;
  Conditions values = {kSum};  // within each column
  const char* names;           // some of the line above the cells
  // With Swap, the shape describes the grid before the swap, but rows and columns describe what is
  // printed after it. So the last grid has Region as its rows in the shape and years in its row
  // conditions.
  OlapGridSides sides = OlapGridSides::Stay;
} kGrids[] = {
    {"nested dimensions on both sides",
     {.rows = {{"Date", 2, 2}, {"Region", 2, 2}},
      .columns = {{"Product", 2, 2}, {"Measures", 1, 1, {{"\\\\Amount"}, {"\\\\Orders"}}}}},
     within(kFactsOfYears, kFactsOfCountries),
     kFactsOfFamilies,
     {kSum, "sum(1)"},
     "Amount Orders Amount Orders"},
    {"all measures",
     {.rows = {{"Region", 1, 2}}, .columns = {{"Measures", 1, 1}}},
     {"country = 'Germany'", "country = 'France'", "country = 'Luxembourg'", "country = 'USA'",
      "country IS NULL", "1 = 1"},
     {"1 = 1"},
     {kSum, "sum(1)", "min(amount)", "max(amount)", "avg(amount)"},
     "Amount Orders Least Most Mean"},
    {"children and descendants",
     {.rows = {{"Date", 3, 4, {{"\\\\Date\\\\2024", kDescendants}}}},
      .columns = {{"Region", 3, 3, {{"\\\\Region\\\\Germany", kChildren}}}}},
     {"day_id = 202401", "day_id = 202402", "day_id = 202403", "day_id / 10 = 20240 AND quarter = 'Q1'",
      "day_id = 202404", "day_id = 202405", "day_id = 202406", "year = 2024 AND quarter = 'Q2'",
      "day_id = 202407", "day_id = 202408", "day_id = 202409", "year = 2024 AND quarter = 'Q3'",
      "day_id = 202410", "day_id = 202411", "day_id = 202412", "year = 2024 AND quarter = 'Q4'"},
     {"city.name = 'Halle (Saale)'", "city.name = 'Köln'"},
     {kSum},
     "Köln"},
    {"single members",
     {.rows = {{"Product", 3, 3, {{"\\\\Product\\\\Tools\\\\x\"; drop table sales --"}}}},
      .columns = {{"Region", 2, 2, {{"\\\\Region\\\\USA"}, {"\\\\Region\\\\France"}}}}},
     {"product.code = 'a1'"},
     {"country = 'France'", "country = 'USA'"},
     {kSum},
     "Frankreich USA"},
    {"members of several generations",
     {.rows = {{"Region", 2, 2}},
      .columns = {{"Date", 2, 3, {{"\\\\Date\\\\2023\\\\Q4"}, {"\\\\Date\\\\2024"}}}}},
     kFactsOfCountries,
     {"year = 2023 AND quarter = 'Q4'", "year = 2024"},
     {kSum},
     "2023 Q4"},
    {"a slice",
     {.rows = {{"Region", 2, 2}},
      .columns = {{"Date", 2, 2}},
      .slices = {{"Product", "\\\\Product\\\\Toys"}, {"Measures", "\\\\Most"}}},
     within(kFactsOfCountries, {"family = 'Toys'"}),
     kFactsOfYears,
     {"max(amount)"},
     "2023 2024"},
    {"swapped",
     {.rows = {{"Region", 2, 2}}, .columns = {{"Date", 1, 2}}},
     {"year = 2023", "year = 2024", "1 = 1"},
     kFactsOfCountries,
     {kSum},
     "Frankreich",
     OlapGridSides::Swap},
};

// As printed; cells without a value leave nothing.
std::string lineOf(const std::vector<std::string>& values) {
  // Gives the same form as numbersOf: two decimals, no thousands separators and a space after each
  // number. The values "12.5", "" and "3" become "12.50 3.00 ".
  std::string line;
  for (const std::string& value : values) {
    if (value.empty()) continue;
    char text[40];
    snprintf(text, sizeof text, "%.2f ", std::stod(value));
    line += text;
  }
  return line;
}

std::string numbersOf(const std::string& line) {
  std::string numbers;
  std::istringstream words(line);
  for (std::string word; words >> word;) {
    // Printed numbers can have thousands separators, which the expected ones lack: 1,234.50
    // becomes 1234.50.
    std::erase(word, ',');
    // The decimal point tells cells from headings: 2023 is dropped, 7.00 is kept. A word with any
    // other character, a minus sign included, does not count as a number, so negative cells would
    // need a change here.
    if (word.find_first_not_of("0123456789.") == word.npos && word.find('.') != word.npos)
      numbers += word + ' ';
  }
  return numbers;
}

// Prints each grid in a new report and compares its numbers, line by line, with those that the
// query function fetches straight from the tables. The function takes a SELECT and returns rows of
// texts, so the same checks serve both databases.
template <class Query>
void checkPrintedGrids(const RDOlapCubeInfo& cube, const Query& query) {
  for (const PrintedGrid& expected : kGrids) {
    INFO(std::string(expected.what));
    KeptReport report(KeptReport::Bare{});
    RDOlapGridObject& grid =
        addOlapGrid(*report.definition().GetSection(AreaKind::Report, 0), cube, expected.shape);
    // The choices are handed back just as they were read, so the swap of the sides is the only
    // change that the command makes.
    if (expected.sides == OlapGridSides::Swap)
      must(report.document().SubmitCommand(std::make_unique<RDOlapGridChangeCommand>(
          report.document(), grid, ReadOlapGridChoices(grid), expected.sides)));

    std::vector<std::string> printed, wanted;
    std::string all;
    for (const auto& page : printedLines(report))
      for (const std::string& line : page) {
        all += line + '\n';
        // Lines with headings alone give no numbers and are left out.
        if (std::string numbers = numbersOf(line); !numbers.empty()) printed.push_back(std::move(numbers));
      }
    for (const std::string& row : expected.rows) {
      std::string columns;
      for (const std::string& column : expected.columns)
        for (const std::string& value : expected.values)
          columns += (columns.empty() ? "" : ", ") + value + " FILTER (WHERE " + column + ")";
      // Aggregates without GROUP BY return exactly one row, even if no fact meets the condition,
      // so the first row is there to be read.
      std::string line = lineOf(query("SELECT " + columns + " FROM " + kStarFacts + " WHERE " + row)[0]);
      // A row whose values are all empty has no numbers in print either, and such printed lines
      // were left out above. Both lists must skip it to stay in step.
      if (!line.empty()) wanted.push_back(std::move(line));
    }
    INFO(all);
    const auto joined = [](const std::vector<std::string>& lines) {
      std::string text;
      for (const std::string& line : lines) text += line + '\n';
      return text;
    };
    CHECK(joined(printed) == joined(wanted));
    // The numbers alone would not show whether the right headings are printed, or in which order.
    CHECK(all.find(expected.names) != all.npos);
  }
}

}  // namespace

TEST_CASE("Printed cells hold what SQLite adds up") {
  Star star;
  checkPrintedGrids(starCube(star), [&](const std::string& select) { return star.database.query(select); });
}

TEST_CASE("Printed cells hold what PostgreSQL adds up") {
  const PostgresDatabase server;
  server.execute(starTables());
  // The cube definition written below refers to the data source by this name, so the two texts
  // must agree.
  server.registerDataSource("Printed star");
  const TestFolder folder;
  writeFile(folder / "star.cube", starDefinition("Printed star"));
  const RDOlapCubeInfo cube(OlapCubeTexts{
      .driverPath = kOlapManagerLibrary,
      .databaseName = folder / "star.cube",
      .cubeName = "Sales",
      .connectionString = std::string("USR=\"") + kPostgresUser + "\";PWD=\"" + kPostgresPassword + '"'});
  checkPrintedGrids(cube, [&](const std::string& select) { return server.query(select); });
}

TEST_CASE("All cells are printed, also of a grid whose design is wider than the paper") {
  const Star star;
  KeptReport report(KeptReport::Bare{});
  RDOlapGridObject& grid =
      addOlapGrid(*report.definition().GetSection(AreaKind::Report, 0), star,
                  {.rows = {{"Date", 1, 2}, {"Product", 1, 3}}, .columns = {{"Region", 1, 3}}});
  // One space follows each number in the result of numbersOf, so counting spaces counts the
  // printed cells.
  size_t printed = 0, cells = 0;
  for (const auto& page : printedLines(report))
    for (const std::string& line : page) printed += size_t(std::ranges::count(numbersOf(line), ' '));
  Ref<DSValueGrid> values;
  must(GetOlapGridValues(*report.reader(), grid, values));
  // Adds up the cells that the row nodes hold in the grid's values, which do not depend on the
  // page layout. A cell lost at a page break would make the printed count smaller.
  for (uint32_t row = 0; row < values->GetCount(Axis::Rows); ++row)
    cells += values->GetNode(Axis::Rows, row).GetCells().size();
  CHECK(printed == cells);
  // Two empty results would be equal as well; this makes sure that there was much to print.
  CHECK(cells > 250);

  // A hidden grid must not leave behind the further pages that it needed while it was shown.
  RDReportObjectFormat suppressed = *grid.GetObjectFormat();
  suppressed.edit().shown = false;
  must(grid.SetObjectFormat(suppressed));
  CHECK(printedLines(report).size() == 1);
}

TEST_CASE("A grid prints the cells of its slice, after a change, its undo and a copy into another report") {
  Star star;
  KeptReport report(KeptReport::Bare{}), other(KeptReport::Bare{});
  const auto headerOf = [](KeptReport& of) -> RDSection& {
    return *of.definition().GetSection(AreaKind::Report, 0);
  };
  RDOlapGridObject& grid = addOlapGrid(headerOf(report), star,
                                       {.rows = {{"Region", 1, 1}},
                                        .columns = {{"Date", 2, 2}},
                                        .slices = {{"Product", "\\\\Product\\\\Toys"}},
                                        .heading = {"Product"}});
  // The three lines expected for one family: the heading with the slice's member, the years, and
  // the single row of level 1. The query sorts by year, so its first sum belongs under 2023 and
  // its second under 2024.
  const auto linesOf = [&](const std::string& family) {
    const auto years = star.database.query("SELECT sum(amount) FROM " + std::string(kStarFacts) +
                                           " WHERE family = '" + family + "' GROUP BY year ORDER BY year");
    return std::vector<std::string>{family, "2023 2024", "Region " + lineOf({years[0][0], years[1][0]})};
  };
  // A printed line ends without a space, but lineOf puts one after its last number, so the last
  // line gets one before the comparison.
  const auto printed = [](KeptReport& of) {
    std::vector<std::string> lines = printedLines(of).at(0);
    lines.back() += ' ';
    return lines;
  };
  CHECK(printed(report) == linesOf("Toys"));

  OlapGridChoice choice = ReadOlapGridChoices(grid);
  FindSlice(choice.slices, "Product")->SetMemberName("\\\\Product\\\\Tools");
  must(report.document().SubmitCommand(
      std::make_unique<RDOlapGridChangeCommand>(report.document(), grid, choice)));
  // Emptied before printing, so that the changed grid has to manage without the caller's choice.
  choice = {};
  CHECK(printed(report) == linesOf("Tools"));

  COleDataSource copied, pasted;
  must(grid.CopyToClipboard(copied, {}));
  // Only the bytes of this one format pass to the second data source, so the copy has to be made
  // from them and not from the grid itself.
  pasted.CacheGlobalData(objectClipboardFormat(), *copied.data(objectClipboardFormat()));
  std::unique_ptr<RDReportObject> copy;
  must(RDReportObject::CreateFromDataObject(pasted, &headerOf(other), copy));
  const Rect place = copy->GetContentRect();
  // The header is given the height that reaches the bottom of the copy before the copy is put into
  // it.
  SetSectionHeight(other.definition(), headerOf(other), place.bottom, false);
  InsertObject(other.definition(), std::move(copy), headerOf(other), place, -1);
  CHECK(printed(other) == linesOf("Tools"));

  // The copy was inserted into the other report, so the change of the slice is what this document
  // takes back.
  must(report.document().Undo());
  CHECK(printed(report) == linesOf("Toys"));
}
