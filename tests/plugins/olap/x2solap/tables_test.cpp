// The tables of a cube's dimensions, by which a report repeats its grids.
#include <filesystem>

#include "support/linked_tables.h"
#include "support/star.h"

using namespace vr;

// Reads tables as a report does: a server table is added, fields are put to use, and rows()
// returns each row with its values joined by "|". A row is one leaf together with its ancestors.
// Names holding quotes, an apostrophe or a semicolon must come back letter for letter.
TEST_CASE("Each dimension is a table of its leaves, with the names and aliases of all generations") {
  using Rows = std::vector<std::string>;
  Star star;
  const struct {
    const char* table;
    std::vector<const char*> columns;
    Rows rows;
  } cases[] = {
      {"Product",
       {"Product, Level 0", "Product, Level 1", "Product, Level 2"},
       {"Product|Tools|Hammer", "Product|Tools|x\"; drop table sales --", "Product|Toys|Ball",
        "Product|Toys|O'Neill's kite"}},
      {"Measures", {"Measures, Level 0"}, {"Amount", "Orders", "Least", "Most", "Mean"}},
  };
  for (const auto& [table, columns, rows] : cases) {
    LinkedTables tables;
    tables.addServerTable(table, {{.serverName = star.definition, .database = "Sales"}}, table,
                          "XQSOLAP.DLL");
    for (const char* column : columns) tables.use(tables.field(table + std::string(".") + column));
    CHECK(tables.rows() == rows);
  }
  LinkedTables tables;
  tables.addServerTable("Region", {{.serverName = star.definition, .database = "Sales"}}, "Region",
                        "XQSOLAP.DLL");
  // Level 1 and Gen 2 are the same generation; the first field gives its name, the second its
  // alias.
  for (const char* column : {"Region.Region, Level 1", "Region.Region, Gen 2"})
    tables.use(tables.field(column));
  const Rows rows = tables.rows();
  // There is one row for each city, not for each country, so Germany appears twice.
  CHECK(std::ranges::count(rows, "Germany|Deutschland") == 2);
  CHECK(std::ranges::count(rows, "USA|USA") == 2);

  // Asking the same tables again has to query the database again, and so find the new city.
  star.database.execute("INSERT INTO city VALUES (77, 'Spain', 'Spanien', 'Madrid')");
  CHECK(std::ranges::count(tables.rows(), "Spain|Spanien") == 1);
}

TEST_CASE("Who changes the definition of a cube finds its new dimensions without another log-on") {
  const Star star;
  const auto products = [&](LinkedTables& tables, const std::string& dimension) {
    tables.addServerTable(dimension, {{.serverName = star.definition, .database = "Sales"}}, dimension,
                          "XQSOLAP.DLL");
    tables.use(tables.field(dimension + '.' + dimension + ", Level 1"));
    return tables.rows();
  };
  LinkedTables before, after;  // Both use the session that is open.
  CHECK(products(before, "Product").size() == 4);
  std::string cubes = readFile(star.definition);
  // 17 is the length of "dimension Product", so only the declared name changes and the levels
  // below it stay.
  cubes.replace(cubes.find("dimension Product"), 17, "dimension Goods");
  writeFile(star.definition, cubes);
  // Puts the file's time clearly apart from the earlier one, even where file times are coarse and
  // the test is quick.
  std::filesystem::last_write_time(star.definition,
                                   std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
  CHECK(products(after, "Goods").size() == 4);
}
