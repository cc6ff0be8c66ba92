// Rows from a real SQLite database. What fails here throws.
//
//   SqliteDatabase db("orders.db");
//   MemoryRows rows = db.rows("SELECT country, cents FROM orders",
//                             {{"Orders", "Country", FieldType::String, 41},
//                              {"Orders", "Amount", FieldType::Currency}});
//
// Integers and booleans are integers there. Currency is a whole number of cents, a number is itself; dates
// and times are texts: "2001-02-28", "23:59:59", "2001-02-28 23:59:59".
#pragma once
#include "support/memory_rows.h"
#include "values/value_order.h"

struct sqlite3;

namespace vr {

class SqliteDatabase {
 public:
  explicit SqliteDatabase(const std::string& path = ":memory:");  // makes the file if need be
  sqlite3* handle() const { return connection_.get(); }

  void execute(const std::string& statements);
  std::vector<std::vector<std::string>> query(const std::string& select);  // null is an empty text
  // Each walk over the rows runs the query. They keep the database open.
  MemoryRows rows(std::string select, std::vector<DBColumnInfo> columns);
  void setReportCollation(StringCompare);  // for "COLLATE report"

 private:
  std::shared_ptr<sqlite3> connection_;
};

}  // namespace vr
