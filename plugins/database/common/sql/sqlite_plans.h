// What SQLite is going to do for a query, as EXPLAIN QUERY PLAN tells it.
#pragma once
#include <map>

#include "plugins/database/common/sql/connection.h"

namespace vr::sql {

struct SqlitePlan {
  std::string firstStep, lastStep;  // in SQLite's words

  bool sortsRows() const { return lastStep == "USE TEMP B-TREE FOR ORDER BY"; }  // No index gives the order.
  bool seeksRepeatedRows() const { return lastStep == "USE TEMP B-TREE FOR DISTINCT"; }
  bool readsAllRows() const { return firstStep.starts_with("SCAN "); }  // of the table that it reads first
  // Reads this table first, and from its first row to its last.
  bool beginsWithAllRowsOf(const std::string& alias) const { return firstStep == "SCAN " + alias; }
};

// Asks once for each query.
class SqlitePlans {
 public:
  explicit SqlitePlans(Connection& connection) : connection_(connection) {}
  const SqlitePlan& of(const std::string& query);  // good until the next call

 private:
  Connection& connection_;
  std::map<std::string, SqlitePlan> known_;
};

}  // namespace vr::sql
