// The orders and customers of the benchmarks that read databases.
#pragma once
#include <cmath>
#include <string>

#include "compare.h"
#include "framework/base/error.h"
#include "support/folder.h"

inline constexpr int kCustomers = 30'000;

// They make a date of the number i: one of 3,000 days.
inline constexpr char kSqliteDay[] = "date('2000-01-01', '+' || (i % 3000) || ' days')";
inline constexpr char kPostgresDay[] = "DATE '2000-01-01' + i % 3000";

// The statements that make and fill both tables, on either server.
inline std::string shopTables(int orders, const std::string& day) {
  const auto counting = [](int last) {
    return "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < " +
           std::to_string(last) + ") ";
  };
  return "CREATE TABLE customers(id integer PRIMARY KEY, name varchar(30), country varchar(20));"
         "CREATE TABLE orders(id integer PRIMARY KEY, customer integer, placed date, amount numeric(10, 2),"
         " quantity smallint, shipped boolean, status varchar(10));" +
         counting(kCustomers) +
         "INSERT INTO customers SELECT i, 'Customer ' || i, 'Country ' || i % 50 FROM n;" + counting(orders) +
         "INSERT INTO orders SELECT i, CAST(i AS bigint) * 7919 % " + std::to_string(kCustomers) + " + 1, " +
         day + ", i % 100000 / 100.0, i % 20, i % 3 = 0, 'open' FROM n; ANALYZE;";
}

// Calls `measure` with a new folder, and answers the program's exit code.
template <class Measure>
int measureInFolder(const char* program, Measure measure) {
  const TestFolder folder;
  setenv("XDG_CONFIG_HOME", folder.path.c_str(), 1);  // A data source must not enter the user's registry.
  if (!vr::guarded([&] { measure(folder); })) return 0;
  std::fprintf(stderr, "%s: %s\n", program, vr::QMGetCurrentError()->GetRootMessage().c_str());
  return 1;
}

// Both loops answer the sum of the amounts, so that a wrong read cannot pass for a fast one.
template <class Ours, class Peer>
void compareSums(const char* bench, const char* peerName, Ours ours, Peer peer) {
  double ourCents = 0, peerCents = 0;
  compare(
      bench, peerName, [&] { ourCents = ours(); }, [&] { peerCents = peer(); });
  must(peerCents > 0 && std::abs(ourCents - peerCents) < 1e-9 * peerCents);
}
