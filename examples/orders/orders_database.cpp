#include "orders/orders_database.h"

#include <sqlite3.h>

#include <filesystem>
#include <memory>
#include <stdexcept>

namespace vr {
namespace {

constexpr int kOrdersOfCustomer = 30;

// Some names begin with an accent or a small letter: their bytes sort otherwise than a report does.
constexpr char kWords[] = R"(
  CREATE TEMP TABLE countries(name);
  INSERT INTO countries VALUES ('Argentina'), ('Brasil'), ('Canada'), ('Côte d''Ivoire'), ('Danmark'),
    ('Deutschland'), ('Éire'), ('España'), ('France'), ('Ísland'), ('Italia'), ('México'), ('Norge'),
    ('Österreich'), ('Perú'), ('Portugal'), ('Sverige');
  CREATE TEMP TABLE families(name);
  INSERT INTO families VALUES ('Åberg'), ('Abbott'), ('de Vries'), ('Dubois'), ('Eriksen'), ('García'),
    ('Keller'), ('Müller'), ('Moreau'), ('Okafor'), ('Ødegaard'), ('Rossi'), ('van Dam');
  CREATE TEMP TABLE trades(name);
  INSERT INTO trades VALUES ('Cycles'), ('Sports'), ('Outdoor'), ('Trading'), ('& Sons'), ('Wheels'),
    ('Supplies');
  CREATE TEMP TABLE products(name, cents);
  INSERT INTO products VALUES ('Brake pads', 1290), ('Chain', 2495), ('Child seat', 8900), ('Helmet', 5429),
    ('Inner tube', 629), ('Lamp set', 3350), ('Lock', 4199), ('Pannier', 7615), ('Saddle', 4780),
    ('Touring frame', 28999), ('Wheel set', 19990);
)";

// Remainders stand in for random numbers, so that the same size gives the same database. Each row of the
// lists above is chosen by its rowid: 13 families, 7 trades, 17 countries, 11 products. Where one number
// chooses several things, it is divided first (r / 7, r / 13, r / 101), so that they do not depend on each
// other.
constexpr char kTables[] = R"(
  CREATE TABLE customers(id INTEGER PRIMARY KEY, name VARCHAR(40), country VARCHAR(20));
  CREATE TABLE orders(id INTEGER PRIMARY KEY, customer INTEGER REFERENCES customers, day DATE,
                      product VARCHAR(20), quantity SMALLINT, price MONEY);
  WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers, size WHERE n < size.customers)
  INSERT INTO customers
    SELECT n, f.name || ' ' || t.name || ' ' || n, c.name FROM numbers
    JOIN families f ON f.rowid = 1 + n % 13 JOIN trades t ON t.rowid = 1 + n % 7
    JOIN countries c ON c.rowid = 1 + n * n % 1009 * n % 1009 % 17;
  WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers, size WHERE n < size.orders),
    drawn(n, r) AS (SELECT n, (n + 7919) * (n + 7919) % 15485867 * (n + 7919) % 15485867 FROM numbers)
  INSERT INTO orders
    SELECT n, 1 + r % size.customers, date('2023-07-01', '+' || (r / 7 % 366) || ' days'), p.name,
           1 + r / 13 % 9, p.cents / 100.0
    FROM drawn, size JOIN products p ON p.rowid = 1 + r / 101 % 11;
)";

}  // namespace

void makeDatabase(const std::string& path, const std::function<void(sqlite3&)>& fill) {
  std::filesystem::remove(path);
  sqlite3* opened = nullptr;
  const int failure = sqlite3_open(path.c_str(), &opened);
  const std::unique_ptr<sqlite3, int (*)(sqlite3*)> database(opened, sqlite3_close);
  if (failure) throw std::runtime_error("no database at " + path);
  fill(*database);
}

void executeSql(sqlite3& database, const std::string& statements) {
  if (sqlite3_exec(&database, statements.c_str(), nullptr, nullptr, nullptr) != SQLITE_OK)
    throw std::runtime_error(std::string("SQLite: ") + sqlite3_errmsg(&database));
}

void generateOrders(sqlite3& database, int orders) {
  executeSql(database, "CREATE TEMP TABLE size AS SELECT " + std::to_string(orders) + " AS orders, " +
                           std::to_string(1 + orders / kOrdersOfCustomer) + " AS customers");
  for (const char* statements : {"BEGIN", kWords, kTables, "COMMIT"}) executeSql(database, statements);
}

}  // namespace vr
