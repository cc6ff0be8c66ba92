// Every cell of a cube equals what the database says.
#include "plugins/olap/common/cube/cube.h"

#include <doctest/doctest.h>

#include <map>

#include "framework/base/text.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/olap/common/cube/to_date.h"
#include "support/postgres_server.h"
#include "support/star.h"

using namespace vr;
using namespace vr::cube;

namespace {

using Rows = std::vector<std::vector<std::string>>;

// Members are known by their index, which follows outline order; index 0 is the whole dimension.
std::vector<MemberIndex> allMembers(const Dimension& dimension) {
  std::vector<MemberIndex> members;
  for (MemberIndex i = 0; i < dimension.size(); ++i) members.push_back(i);
  return members;
}

// Generations count from 1, so the top stands at the margin and generation 3 gets four blanks. An
// alias follows its name after a slash.
std::string names(const Dimension& dimension) {
  std::string text;
  for (const Member& member : dimension.members)
    text += std::string(2 * (member.generation - 1u), ' ') + member.name +
            (member.alias.empty() ? "" : " / " + member.alias) + "\n";
  return text;
}

// The columns run from the top level down; the first k of them lead to a member of generation k +
// 1, and none to the whole dimension.
struct Levels {
  const char* dimension;
  std::vector<std::string> columns;
};
const Levels kRegions{"Region", {"country", "city.name"}}, kDates{"Date", {"year", "quarter", "month"}};

// The cells of two dimensions, as SQL computes them: for each pair of generations one query. A cell's key is
// made of the unique names of its members.
template <class Query>
std::map<std::string, std::vector<std::string>> cellsOfSql(const Levels& a, const Levels& b,
                                                           const std::string& condition, Query query) {
  std::map<std::string, std::vector<std::string>> cells;
  // Both loops include the full number of columns and start with none, the total. Two levels of
  // regions and three of dates make 3 * 4 = 12 queries.
  for (size_t i = 0; i <= a.columns.size(); ++i)
    for (size_t j = 0; j <= b.columns.size(); ++j) {
      std::string columns, groups;
      // Builds the unique name as an SQL expression and groups by the same columns. With two
      // columns for dates it yields a text such as \\Date\\2024\\Q1.
      const auto add = [&](const Levels& levels, size_t count) {
        columns += "'\\\\" + std::string(levels.dimension) + "'";
        for (size_t k = 0; k < count; ++k) {
          // A null would make the whole joined text null, so it gets the name that the cube gives
          // to members for such facts.
          columns += " || '\\\\' || coalesce(CAST(" + levels.columns[k] + " AS text), 'Unassigned')";
          groups += (groups.empty() ? " GROUP BY " : ", ") + levels.columns[k];
        }
      };
      add(a, i);
      columns += " || '|' || ";
      add(b, j);
      // Without GROUP BY, SQL returns a row even when no fact fits. The HAVING drops it, so that a
      // cell without facts is missing here as it is in the cube.
      const Rows rows =
          query("SELECT " + columns + ", sum(amount), count(*), min(amount), max(amount), avg(amount) FROM " +
                kStarFacts + " WHERE " + condition + groups + (groups.empty() ? " HAVING count(*) > 0" : ""));
      // The first column is the key; the five others stand in the order of the cube's measures:
      // Amount, Orders, Least, Most, Mean.
      for (const std::vector<std::string>& row : rows) cells[row[0]] = {row.begin() + 1, row.end()};
    }
  return cells;
}

// Needs values that were read with the request of regionsByDates, because the coordinates below
// follow its order. It walks through all pairs of members, so cells that must be empty are checked
// too.
void checkCells(const Cube& cube, const CellValues& values,
                const std::map<std::string, std::vector<std::string>>& expected) {
  const Dimension &regions = cube.dimensions()[0], &dates = cube.dimensions()[1];
  // Counts the SQL cells that some pair of members has reached. A cell whose member the cube lacks
  // would otherwise go unnoticed.
  size_t found = 0;
  for (MemberIndex r = 0; r < regions.size(); ++r)
    for (MemberIndex d = 0; d < dates.size(); ++d) {
      const std::string key = regions.uniqueName(r) + "|" + dates.uniqueName(d);
      const auto cells = expected.find(key);
      found += cells != expected.end();
      for (MemberIndex m = 0; m < 5; ++m) {
        CAPTURE(key);
        CAPTURE(m);
        const std::optional<double> value = values.find(std::vector{r, m, d});
        // An empty text stands both for a cell that SQL does not have and for an empty result; in
        // either case the cube must have no value.
        const std::string wanted = cells == expected.end() ? "" : cells->second[m];
        REQUIRE(value.has_value() == !wanted.empty());
        // The two sides may add in a different order, so the last digits can differ.
        if (value) REQUIRE(*value == doctest::Approx(std::stod(wanted)).epsilon(1e-12));
      }
    }
  CHECK(found == expected.size());
}

// The measures are dimension 3 but are shown second, so a cell is found by region, measure, date.
// Products are not shown, and each cell covers all of them unless a slice is set.
CellRequest regionsByDates(const Cube& cube) {
  return {.shown = {{0, allMembers(cube.dimensions()[0])},
                    {3, {0, 1, 2, 3, 4}},
                    {1, allMembers(cube.dimensions()[1])}}};
}

}  // namespace

TEST_CASE("Members stand in outline order, and each has a name of its own") {
  const Star star;
  const auto sales = Database(star.definition).openCube("SALES");
  // A name that occurs more than once gets its parent's in front: there is a Paris in France and
  // one in the USA, and Luxembourg is both country and city. Köln needs none. Members for facts
  // without a row stand last.
  CHECK(names(sales->dimensions()[0]) ==
        "Region\n"
        "  France / Frankreich\n    France Paris\n    France Unassigned\n"
        "  Germany / Deutschland\n    Halle (Saale)\n    Köln\n"
        "  Luxembourg / Luxemburg\n    Luxembourg Luxembourg\n"
        "  USA\n    USA Paris\n    Say \"Hi\"\n"
        "  Region Unassigned\n    Atlantis\n    Region Unassigned Unassigned\n");
  CHECK(names(sales->dimensions()[3]) == "Amount\nOrders\nLeast\nMost\nMean\n");

  const Dimension& dates = *sales->findDimension("date");
  CHECK(dates.isTime);
  const auto march = sales->findMember("2024 Q1 march");
  // The checks below read through march, so the test must stop here if it was not found.
  REQUIRE(march);
  CHECK(dates.uniqueName(march->member) == "\\\\Date\\\\2024\\\\Q1\\\\March");
  CHECK(dates.findByUniqueName("\\\\DATE\\\\2024\\\\q1\\\\March") == march->member);
  CHECK(dates[dates.nextSibling(march->member - 1)].label == "March");  // after February, as its number says
  // March ends its quarter, and siblings do not go on into the next one.
  CHECK(dates.nextSibling(march->member) == kNoMember);
  CHECK(dates[dates.firstChild(0)].name == "2023");
  // An alias leads to the same member as the name, while the mere beginning of a name, below,
  // leads to none.
  CHECK(sales->findMember("frankreich") == sales->findMember("France"));
  CHECK(!sales->findMember("Frank"));
  CHECK(sales->findMember("Halle\\(Saale)") == sales->findMember("Halle (Saale)"));
}

TEST_CASE("Every cell equals SQL") {
  const Star star;
  const auto sales = Database(star.definition).openCube("Sales");
  const auto query = [&](const std::string& sql) {
    return const_cast<Star&>(star).database.query(sql);
  };

  CellRequest request = regionsByDates(*sales);
  // The condition always follows WHERE, so "1 = 1" stands for all facts.
  checkCells(*sales, sales->read(request), cellsOfSql(kRegions, kDates, "1 = 1", query));

  // A slice by a member whose name looks like SQL.
  request.sliced = {{2, {sales->findMember("x\"; drop table sales --")->member}}};
  // SQL selects the same product by its code, so the odd name has to be handled by the cube alone.
  // The shown members are still those of the first request.
  checkCells(*sales, sales->read(request), cellsOfSql(kRegions, kDates, "product_code = 'a1'", query));
}

TEST_CASE("Every cell equals PostgreSQL") {
  const PostgresDatabase server;
  server.execute(starTables());
  const TestFolder folder;
  writeFile(folder / "star.cube", starDefinition("Star of cubes"));
  // The name must be the one written into the definition, since the cube finds the server by it.
  server.registerDataSource("Star of cubes");
  // The connection is made when the Database is constructed, so a wrong password shows before any
  // cube is opened.
  CHECK_THROWS_WITH(Database(folder / "star.cube", {kPostgresUser, "wrong"}), doctest::Contains("password"));
  const auto sales = Database(folder / "star.cube", {kPostgresUser, kPostgresPassword}).openCube("Sales");
  checkCells(
      *sales, sales->read(regionsByDates(*sales)),
      cellsOfSql(kRegions, kDates, "1 = 1", [&](const std::string& sql) { return server.query(sql); }));
}

TEST_CASE("Chosen members count by themselves, whatever else is chosen") {
  const Star star;
  const auto sales = Database(star.definition).openCube("Sales");
  const auto member = [&](const char* name) {
    return sales->findMember(name)->member;
  };
  // The three overlap and come from different generations: the whole, a country and a city of
  // another country. None may take facts away from another.
  const CellValues few = sales->read({.shown = {{0, {member("Köln"), member("Region"), member("France")}}}});
  const CellValues all = sales->read({.shown = {{0, allMembers(sales->dimensions()[0])}}});
  for (const char* name : {"Köln", "Region", "France"})
    CHECK(few.find(std::vector{member(name)}) == all.find(std::vector{member(name)}));
  // Köln lies below Germany, but a parent that was not asked for gets no cell.
  CHECK(!few.find(std::vector{member("Germany")}));
  CHECK(all.find(std::vector{member("Germany")}));
}

TEST_CASE("A series to date adds up the periods since a year or a quarter began") {
  Star star;
  const auto sales = Database(star.definition).openCube("Sales");
  const Dimension& dates = sales->dimensions()[1];
  const std::vector<ToDateSeries> series = toDateSeries(dates);
  // One series runs from the start of the year and one from the start of the quarter. Regions are
  // no time dimension and have none.
  REQUIRE(series.size() == 2);
  CHECK(toDateSeries(sales->dimensions()[0]).empty());

  const MemberIndex may = sales->findMember("2024 Q2 May")->member;
  const CellValues values = sales->read({.shown = {{1, allMembers(dates)}, {3, {0, 1, 2, 3, 4}}}});
  // May is month 5: the year to date covers months 1 to 5, and its quarter, which begins in April,
  // months 4 and 5.
  for (const auto& [which, months] : {std::pair(0, "1 AND 5"), std::pair(1, "4 AND 5")}) {
    CHECK(series[which].name == (which == 0 ? "Y-T-D" : "Q-T-D"));
    const std::vector<MemberIndex> members = membersToDate(dates, series[which], may);
    const auto expected = star.database.query(
        "SELECT sum(amount), count(*), min(amount), max(amount), avg(amount) FROM " +
        std::string(kStarFacts) + " WHERE year = 2024 AND month_number BETWEEN " + months);
    // The members take the place of coordinate 0, the date. SQL averages over all the facts, so a
    // mean of the monthly means would fail where the months have different numbers of facts.
    for (MemberIndex measure = 0; measure < 5; ++measure)
      CHECK(*values.findTogether(std::vector{may, measure}, 0, members) ==
            doctest::Approx(std::stod(expected[0][measure])).epsilon(1e-12));
  }
  // A whole year lies in no single quarter, so there is nothing to add up.
  CHECK(membersToDate(dates, series[1], sales->findMember("2024")->member).empty());
}

TEST_CASE("Members for facts without a row are there only while there are such facts") {
  Star star;
  // Without these cities, what remains under "Region Unassigned" are facts that have no city row.
  // The cube is opened afterwards, so it never sees the deleted cities.
  star.database.execute("DELETE FROM city WHERE country IS NULL");
  const auto sales = Database(star.definition).openCube("Sales");
  const CellRequest request = regionsByDates(*sales);
  const MemberPlace unassigned = *sales->findMember("Region Unassigned");
  CHECK(sales->isShown(unassigned));  // Nobody knows yet.
  // Asks for measure 1, the number of orders, over all dates, which is date member 0.
  CHECK(sales->read(request).find(std::vector{unassigned.member, 1u, 0u}));
  CHECK(sales->isShown(unassigned));
  star.database.execute("DELETE FROM sales WHERE city_id IS NULL OR city_id NOT IN (SELECT id FROM city)");
  // The same cube reads the changed data. It is this read that tells it there are no such facts
  // left, and only then does isShown change.
  CHECK(!sales->read(request).find(std::vector{unassigned.member, 1u, 0u}));
  CHECK(!sales->isShown(unassigned));
  CHECK(sales->isShown(*sales->findMember("France")));
}

TEST_CASE("Keys match as columns of different types are joined") {
  Star star;
  // City keys become text and day keys get a fraction, so that 202301 turns into 202301.0, while
  // the tables they refer to keep their types. The copy takes the old name, so the definition
  // still fits.
  star.database.execute(
      "CREATE TABLE copy AS SELECT CAST(city_id AS text) city_id, day_id * 1.0 day_id, product_code, amount "
      "FROM sales;"
      "DROP TABLE sales; ALTER TABLE copy RENAME TO sales");
  const auto sales = Database(star.definition).openCube("Sales");
  checkCells(*sales, sales->read(regionsByDates(*sales)),
             cellsOfSql(kRegions, kDates, "1 = 1",
                        [&](const std::string& sql) { return star.database.query(sql); }));
}

namespace {

// A cube with one dimension: the names of its members, and the measures of the whole.
std::string cubeOfKeys(const std::string& dataSource) {
  // The measures stand in the order sum, count, min, max, average, which the queries below repeat.
  // With a single dimension, they are dimension 1.
  return "database \"" + dataSource +
         "\"\ncube C from f\n measure S sum v\n measure N count v\n measure L min v\n measure M max v\n"
         " measure A average v\n dimension D from d key id by k\n  level name\n";
}

}  // namespace

TEST_CASE(
    "Keys match as PostgreSQL joins them, whatever their types, and names lose the blanks behind them") {
  // In each pair the two keys are equal to PostgreSQL although their texts or types differ, such
  // as 1.5 and 1.500, or a char(5) filled up with blanks and a varchar that is not.
  const struct {
    const char *dimension, *facts, *key, *keyOfFacts;
  } cases[] = {
      {"char(5)", "varchar(9)", "b c", "b c"},
      {"varchar(9)", "char(5)", "b c", "b c"},
      {"char(5)", "char(8)", "b c", "b c"},
      {"date", "timestamp", "2024-02-29", "2024-02-29 00:00"},
      {"timestamptz", "date", "2024-02-29 00:00", "2024-02-29"},
      {"numeric(4, 1)", "numeric(6, 3)", "1.5", "1.500"},
      {"double precision", "numeric(6, 3)", "1.5", "1.500"},
  };
  const PostgresDatabase server;
  server.registerDataSource("Cube of keys");
  const TestFolder folder;
  writeFile(folder / "keys.cube", cubeOfKeys("Cube of keys"));
  for (const auto& test : cases) {
    CAPTURE(std::string(test.dimension) + " by " + test.facts);
    // The column char(9) fills "Member" up with three blanks, so the search below succeeds only if
    // the cube drops them.
    server.execute("DROP TABLE IF EXISTS d, f; CREATE TABLE d(id " + std::string(test.dimension) +
                   ", name char(9)); CREATE TABLE f(k " + test.facts +
                   ", v integer); INSERT INTO d VALUES ('" + test.key +
                   "', 'Member'); INSERT INTO f VALUES ('" + test.keyOfFacts + "', 7)");
    // Opened anew for each case, because the tables have been replaced by ones with other column
    // types.
    const auto cube = Database(folder / "keys.cube", {kPostgresUser, kPostgresPassword}).openCube("C");
    const auto member = cube->findMember("Member");
    REQUIRE(member);
    // A missing cell fails here too, since an empty optional does not equal 7.
    CHECK(cube->read({.shown = {{0, {member->member}}}}).find(std::vector{member->member}) == 7);
  }
}

TEST_CASE("In SQLite, a date is the key of its midnight") {
  Star star;
  // SQLite has no date type and keeps both values as text, and the two texts differ. The cube has
  // to see the same day in them.
  star.database.execute(
      "CREATE TABLE d(id date, name text); INSERT INTO d VALUES ('2024-02-29', 'Member');"
      "CREATE TABLE f(k datetime, v integer); INSERT INTO f VALUES ('2024-02-29 00:00:00', 7)");
  writeFile(star.definition, cubeOfKeys("shop.db"));
  const auto cube = Database(star.definition).openCube("C");
  const MemberIndex member = cube->findMember("Member")->member;
  CHECK(cube->read({.shown = {{0, {member}}}}).find(std::vector{member}) == 7);
}

TEST_CASE("Measures of all types add up on PostgreSQL as their numbers do") {
  // The second column turns v into a number for the expected results. A real goes through text
  // because a direct cast to numeric keeps only six digits and would spoil 1234567.5. Compared as
  // text, "9.5" would be greater than "100.25".
  const struct {
    const char *type, *number;
    std::vector<std::string> values;
  } cases[] = {
      {"real", "v::text::numeric", {"1234567.5", "1234567.5", "0.25", "0.1", "-3.3"}},
      {"double precision", "v::numeric", {"0.1", "0.2", "-0.3"}},
      {"money", "v::numeric", {"9.5", "10", "100.25"}},
      {"text", "v::numeric", {"9.5", "10", "100.25"}},
      {"char(9)", "v::numeric", {"9.5", "10", "100.25"}},
      {"boolean", "v::integer", {"true", "false", "true"}},
  };
  const PostgresDatabase server;
  server.registerDataSource("Cube of measures");
  const TestFolder folder;
  writeFile(folder / "keys.cube", cubeOfKeys("Cube of measures"));
  for (const auto& test : cases) {
    CAPTURE(std::string(test.type));
    // The INSERT must stay last, because the loop appends its rows to it. It begins with a null,
    // which count(v) and avg(v) pass over. Table d stays empty: the facts match no member and must
    // still be in the total.
    std::string tables =
        "DROP TABLE IF EXISTS d, f; CREATE TABLE d(id integer, name text);"
        "CREATE TABLE f(k integer, v " +
        std::string(test.type) + "); INSERT INTO f VALUES (1, NULL)";
    for (const std::string& value : test.values) tables += ", (1, '" + value + "')";
    server.execute(tables);
    const std::string v = test.number;
    const std::vector<std::string> expected = server.query("SELECT sum(" + v + "), count(v), min(" + v +
                                                           "), max(" + v + "), avg(" + v + ") FROM f")[0];
    const auto cube = Database(folder / "keys.cube", {kPostgresUser, kPostgresPassword}).openCube("C");
    for (MemberIndex measure = 0; measure < 5; ++measure) {
      CAPTURE(measure);
      // Each measure is read alone, so none can depend on another having been asked for.
      const auto value = cube->read({.shown = {{1, {measure}}}}).find(std::vector{measure});
      REQUIRE(value);
      CHECK(*value == doctest::Approx(std::stod(expected[measure])).epsilon(1e-12));
    }
  }
}

TEST_CASE("A measure's value that is no number is never left out of a total") {
  Star star;
  const auto sales = Database(star.definition).openCube("Sales");
  star.database.execute("UPDATE sales SET amount = ' ' WHERE rowid = 3");
  // The cube opened before the change is read again, so this tests reading and not opening.
  CHECK_NOTHROW(sales->read(regionsByDates(*sales)));  // It counts as nothing, as in other reports.
  star.database.execute("UPDATE sales SET amount = '12 EUR' WHERE rowid = 5");
  // The text begins with a number, yet the read must fail as a whole rather than give a total from
  // a part of it.
  CHECK_THROWS_WITH(sales->read(regionsByDates(*sales)),
                    "The value \"12 EUR\" does not fit the type of the column \"amount\".");
}

TEST_CASE("What a definition names must be there") {
  // Each message names the line of the definition that asks for what is gone. Two rows with one
  // key are refused as well: a join would count the facts of that key twice.
  const std::pair<std::string, const char*> cases[] = {
      {"DROP TABLE product", "shop.cube, line 15: The table \"product\" does not exist."},
      {"ALTER TABLE city RENAME COLUMN country_de TO c",
       "shop.cube, line 9: The table \"city\" has no column \"country_de\"."},
      {"ALTER TABLE sales RENAME COLUMN city_id TO c",
       "shop.cube, line 8: The table \"sales\" has no column \"city_id\"."},
      {"UPDATE day SET id = 202301",
       "shop.cube, line 11: The table \"day\" has two rows with the key \"202301\"."},
  };
  for (const auto& [change, message] : cases) {
    // A new Star for each case keeps one change from reaching the next.
    Star star;
    star.database.execute(change);
    CAPTURE(change);
    CHECK_THROWS_WITH(Database(star.definition).openCube("Sales"), message);
  }
  const Star star;
  CHECK_THROWS_WITH(Database(star.definition).openCube("Costs"), "There is no cube \"Costs\".");
  // Here the database itself is missing, so the constructor throws and no cube is asked for.
  writeFile(star.definition, starDefinition("gone.db"));
  CHECK_THROWS_AS(Database{star.definition}, cells::Failure);
}
