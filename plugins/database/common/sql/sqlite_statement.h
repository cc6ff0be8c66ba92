// Compiled queries of a SQLite database. All calls throw Failure.
#pragma once
#include <map>

#include "plugins/database/common/sql/connection.h"
#include "plugins/database/common/sql/sqlite_values.h"

namespace vr::sql {

using StatementHandle = std::unique_ptr<sqlite3_stmt, decltype(&sqlite3_finalize)>;

// Compiles the first statement of the text and moves past it. Null when there is none.
StatementHandle compileSqlite(sqlite3*, const char*& text);

// Exactly one query, which only reads.
class SqliteStatement final : public PreparedStatement {
 public:
  SqliteStatement(sqlite3*, const std::string& query);

  void run(std::span<const Cell> parameters) override;
  const Cell* next() override;
  size_t cellCount() const { return cells_.size(); }
  void reset();  // A statement in the middle of its rows would keep the transaction open.

  // Whether SQLite has prepared the statement again since this was asked last, as it does when the schema has
  // changed.
  bool wasPreparedAgain();

  void requireValues(size_t count) const;  // Refuses a query that has more parameters.
  std::vector<Column> columns(const std::string& query) const;

 private:
  sqlite3* database_;
  StatementHandle statement_{nullptr, sqlite3_finalize};
  std::vector<Cell> cells_;
};

// The statements that a connection has run last, for queries that come again and again.
class KeptStatements {
 public:
  // The rows must go before this does.
  std::unique_ptr<CountedRows> run(sqlite3*, const std::string& query);
  void clear() { statements_.clear(); }

 private:
  using Statements = std::map<std::string, SqliteStatement>;
  class Lent;

  Statements statements_;
};

}  // namespace vr::sql
