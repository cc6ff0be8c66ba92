/*
 * Builds two texts that belong together: SQL that creates and fills the tables, and the definition
 * of a cube over them. The SQL starts with fixed rows, then adds one day for each month of two
 * years and up to 300 generated sales. The definition refers to these tables and columns by name,
 * so a name changed in one text must change in the other.
 */
#include "cube/star_schema.h"

#include <random>

namespace vr {
namespace {

// The sales pick cities 1 to 9 and the four product codes by number, so a row added here is sold
// only if those picks change too. Two single quotes inside a SQL string stand for one.
constexpr char kDimensionTables[] = R"(
CREATE TABLE city(id integer, country text, country_de text, name text);
INSERT INTO city VALUES
  (1, 'Germany', 'Deutschland', 'Köln'),
  (2, 'Germany', 'Deutschland', 'Halle (Saale)'),
  (3, 'France', 'Frankreich', 'Paris'),
  (4, 'USA', NULL, 'Paris'),
  (5, 'USA', NULL, 'Say "Hi"'),
  (6, 'Luxembourg', 'Luxemburg', 'Luxembourg'),
  (7, NULL, NULL, 'Atlantis'),
  (8, 'France', 'Frankreich', NULL),
  (9, 'Germany', 'Deutschland', 'Köln');
CREATE TABLE product(code text, family text, name text);
INSERT INTO product VALUES
  ('a1', 'Tools', 'x"; drop table sales --'),
  ('a2', 'Tools', 'Hammer'),
  ('b1', 'Toys', 'Ball'),
  ('b2', 'Toys', 'O''Neill''s kite');
CREATE TABLE day(id integer, year integer, quarter text, month text, month_number integer);
CREATE TABLE sales(city_id integer, day_id integer, product_code text, amount numeric(12, 2), pieces integer);
)";

constexpr const char* kMonths[] = {"January", "February", "March",     "April",   "May",      "June",
                                   "July",    "August",   "September", "October", "November", "December"};

}  // namespace

std::string starTables() {
  std::string sql = kDimensionTables;
  // March 2024 gets the id 202403 and the quarter (3 + 2) / 3 = 1; April gets 6 / 3 = 2. The sales
  // build their day_id by the same formula.
  for (int year = 2023; year <= 2024; ++year)
    for (int month = 1; month <= 12; ++month)
      sql += "INSERT INTO day VALUES (" + std::to_string(year * 100 + month) + ", " + std::to_string(year) +
             ", 'Q" + std::to_string((month + 2) / 3) + "', '" + kMonths[month - 1] + "', " +
             std::to_string(month) + ");\n";
  std::minstd_rand random(7);  // A fixed seed: all runs make the same sales.
  // Gives 0 to count - 1, hence the 1 + where numbers start at 1.
  const auto pick = [&](int count) {
    return int(random() % uint32_t(count));
  };
  for (int i = 0; i < 300; ++i) {
    const int city = 1 + pick(9), month = 1 + pick(12);
    if (city == 6 && month > 3) continue;  // Luxembourg buys in the first quarters only.
    // Some sales have no city, and some have the city 99, which the table of cities lacks.
    const std::string key = i % 40 == 5 ? "NULL" : i % 60 == 7 ? "99" : std::to_string(city);
    const char* products[] = {"'a1'", "'a2'", "'b1'", "'b2'"};
    // 100 to 999, so there are three digits to split: 457 becomes 4.57.
    const std::string cents = std::to_string(100 + pick(900));
    sql += "INSERT INTO sales VALUES (" + key + ", " + std::to_string((2023 + pick(2)) * 100 + month) + ", " +
           products[pick(4)] + ", " + (i % 25 == 3 ? "NULL" : cents.substr(0, 1) + "." + cents.substr(1)) +
           ", " + std::to_string(1 + pick(20)) + ");\n";
  }
  return sql;
}

std::string starDefinition(std::string_view database) {
  // The raw text begins with the quote that closes the database name.
  return "database \"" + std::string(database) + R"("  # beside this file, or a data source
cube Sales from sales
  measure Amount sum amount
  measure Orders count
  measure Least min amount
  measure Most max amount
  measure Mean average amount
  dimension Region from city key id by city_id
    level country alias country_de
    level name
  time Date from day key id by day_id
    level year
    level quarter
    level month order month_number
  dimension Product from product key code by product_code
    level family
    level name
  variable Latest "2024 March"
)";
}

}  // namespace vr
