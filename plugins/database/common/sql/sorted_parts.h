// Divides a query that sorts a large table, so that several connections can each sort a part of its rows at
// the same time.
#pragma once
#include <map>
#include <optional>

#include "plugins/database/common/sql/sqlite_plans.h"

namespace vr::sql {

class SortedParts {
 public:
  SortedParts(Connection& connection, SqlitePlans& plans) : connection_(connection), plans_(plans) {}

  // A condition for each part, by the numbers of its rows. None where one connection does as well.
  std::vector<std::string> conditionsFor(const SortedQuery&);

 private:
  struct RowNumbers {
    int64_t first = 0, last = 0;
    std::optional<bool> isLarge = {};  // the table, once that was asked
  };
  RowNumbers& numbersOf(const SortedQuery::RowNumber&);
  bool canBeLarge(const SortedQuery::RowNumber&);
  bool isLarge(const SortedQuery::RowNumber&);

  Connection& connection_;
  SqlitePlans& plans_;
  std::map<std::string, RowNumbers> rowNumbers_;  // by table
};

}  // namespace vr::sql
