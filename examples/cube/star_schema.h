// A small star schema, and the definition of its cube. Its members have equal month names in two years, equal
// city names in two countries, a city with two keys, an umlaut, quotes, brackets, a name that looks like SQL,
// and nulls. Some facts have no key, or one without a row, and many cells are empty.
//
// The cube "Sales" has the dimensions Region (country, city), Date (year, quarter, month) and Product
// (family, name), and a measure of each kind.
#pragma once
#include <string>
#include <string_view>

namespace vr {

std::string starTables();                               // SQL that SQLite and PostgreSQL take
// The text of the cube's definition. `database` is the name of a SQLite file in the definition's folder, or
// of a data source.
std::string starDefinition(std::string_view database);

}  // namespace vr
