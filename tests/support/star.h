// A small star schema with a definition of its cube. Its members have equal month names in two years, equal
// city names in two countries, an umlaut, quotes, brackets, a name that looks like SQL, and nulls. Some facts
// have no key, or one without a row, and many cells are empty.
//
//   Star star;                     // shop.db and shop.cube in a folder of its own
//   cube::Database database(star.definition);
//   star.database.query("SELECT ...");
//
// The cube "Sales" has the dimensions Region (country, city), Date (year, quarter, month) and Product
// (family, name), and a measure of each kind. kStarFacts joins the facts with their dimensions.
#pragma once
#include <string>

#include "support/folder.h"
#include "support/sqlite_rows.h"

namespace vr {

std::string starTables();                               // SQL that SQLite and PostgreSQL take
std::string starDefinition(std::string_view database);  // a file beside it, or a data source

inline constexpr char kStarFacts[] =
    "sales LEFT JOIN city ON city.id = city_id LEFT JOIN day ON day.id = day_id "
    "LEFT JOIN product ON product.code = product_code";

struct Star {
  Star();
  TestFolder folder;
  SqliteDatabase database;
  std::string definition;  // its path
};

}  // namespace vr
