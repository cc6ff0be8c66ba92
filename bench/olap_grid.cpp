// A grid of 300 regions by 40 periods, three generations each, over a million facts: from connecting to the
// cube to the filled value grid. The peer is one GROUP BY with its joins, for the finest cells only, over the
// same file. Also the memory that the grid takes.
#include "support/olap_grid.h"

#include <sqlite3.h>
#include <sys/resource.h>

#include <random>

#include "compare.h"
#include "olap/values/olap_value_grid.h"
#include "support/folder.h"
#include "support/sqlite_rows.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// main fills a SQLite file with random sales, writes the cube definition beside it and lets
// SalesReport read the grid, first once for memory and then against the peer. The constants fix
// the size of the grid: 285 cities, 14 countries and 1 total make 300 rows, while 36 months, 3
// years and 1 total make 40 columns. main checks for 300 * 40 cells, so a change here needs a
// change there.
constexpr int kFacts = 1'000'000, kCountries = 14, kCities = 285, kYears = 3;

// Its names must match the tables below and the file that main creates. Months are ordered by
// number, since as text Month 10 would come before Month 2.
constexpr char kDefinition[] = R"(database shop.db
cube Sales from sales
  measure Amount sum amount
  dimension Region from city key id by city_id
    level country
    level name
  time Date from day key id by day_id
    level year
    level month order month_number
)";

// The closing BEGIN puts the inserts of fill() into one transaction, which its COMMIT ends.
constexpr char kTables[] = R"(
PRAGMA journal_mode = OFF;
CREATE TABLE city(id integer PRIMARY KEY, country text, name text);
CREATE TABLE day(id integer PRIMARY KEY, year integer, month text, month_number integer);
CREATE TABLE sales(city_id integer, day_id integer, product_id integer, pieces integer, amount real);
BEGIN)";

constexpr char kFinestCells[] =
    "SELECT country, name, year, month, sum(amount) FROM sales JOIN city ON city.id = city_id "
    "JOIN day ON day.id = day_id GROUP BY country, name, year, month";

void fill(SqliteDatabase& database) {
  database.execute(kTables);
  for (int i = 0; i < kCities; ++i)
    database.execute("INSERT INTO city VALUES (" + std::to_string(i) + ", 'Country " +
                     std::to_string(i % kCountries) + "', 'City " + std::to_string(i) + "')");
  for (int day = 0; day < kYears * 365; ++day) {
    // Twelve nearly equal months of a 365-day year: day 30 gives 360 / 365 + 1 = 1, day 31 gives
    // 372 / 365 + 1 = 2, and day 364 gives 12.
    const int month = day % 365 * 12 / 365 + 1;
    database.execute("INSERT INTO day VALUES (" + std::to_string(day) + ", " +
                     std::to_string(2022 + day / 365) + ", 'Month " + std::to_string(month) + "', " +
                     std::to_string(month) + ")");
  }
  sqlite3_stmt* insert = nullptr;
  sqlite3_prepare_v2(database.handle(), "INSERT INTO sales VALUES (?, ?, ?, ?, ?)", -1, &insert, nullptr);
  // The fixed seed gives the same facts in each run. About 97 of them fall on each of the 285 * 36
  // = 10,260 finest cells, so none should stay empty, as the checks in main require.
  std::minstd_rand random(1);
  for (int i = 0; i < kFacts; ++i) {
    sqlite3_bind_int(insert, 1, int(random() % kCities));
    sqlite3_bind_int(insert, 2, int(random() % (kYears * 365)));
    sqlite3_bind_int(insert, 3, int(random() % 1000));
    sqlite3_bind_int(insert, 4, int(random() % 20));
    sqlite3_bind_double(insert, 5, double(random() % 100'000) / 100);
    sqlite3_step(insert);
    sqlite3_reset(insert);
  }
  sqlite3_finalize(insert);
  database.execute("COMMIT");
}

struct SalesReport : TestReport {
  explicit SalesReport(const std::string& definitionPath)
      : texts({.driverPath = kOlapManagerLibrary, .databaseName = definitionPath, .cubeName = "Sales"}),
        grid(addOlapGrid(details(), RDOlapCubeInfo(texts),
                         {.rows = {{"Region", 1, 3}}, .columns = {{"Date", 1, 3}}})) {}

  // Answers how many cells have a value.
  size_t readGrid() {
    RDOlapCubeInfo& cube = *grid.GetDefinition().GetCubeInfo();
    cube.Clear();
    cube.SetTexts(texts);
    Ref<DSOLAPGrid> values;
    vr::must(ReadOlapGrid(*reader(), grid, values));
    size_t count = 0;
    for (uint32_t row = 0; row < values->GetCount(Axis::Rows); ++row)
      count += values->GetNode(Axis::Rows, row).GetCells().size();
    return count;
  }

  const OlapCubeTexts texts;
  RDOlapGridObject& grid;
};

// The peak never falls, so main must take the grid's memory before the timed rounds. Linux counts
// it in kilobytes.
long peakMegabytes() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss / 1024;
}

}  // namespace

int main() {
  const TestFolder folder;
  {
    SqliteDatabase database(folder / "shop.db");
    fill(database);
  }
  writeFile(folder / "shop.cube", kDefinition);
  SalesReport report(folder / "shop.cube");
  const long before = peakMegabytes();
  must(report.readGrid() == 300 * 40);
  // At least 1, so the ratio never divides by zero.
  const long more = std::max(peakMegabytes() - before, 1L);
  printf("bench olap_grid_memory ratio %.2f (ours %ld MB, limit 100 MB)\n", 100. / double(more), more);
  compare(
      "olap_grid", "SQLite", [&] { report.readGrid(); },
      [&] {
        SqliteDatabase database(folder / "shop.db");
        must(database.query(kFinestCells).size() == kCities * kYears * 12);
      });
}
