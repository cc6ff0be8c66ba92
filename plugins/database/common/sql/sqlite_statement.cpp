#include "plugins/database/common/sql/sqlite_statement.h"

#include <algorithm>

#include "database/drivers/description_api.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/declared_column.h"
#include "plugins/database/common/sql/shared_query.h"
#include "plugins/database/common/sql/strict_names.h"

namespace vr::sql {
namespace {

constexpr uint32_t kTextInDoubleQuotes = 50325;  // a text in res/strings
constexpr size_t kMostKeptStatements = 16;

}  // namespace

StatementHandle compileSqlite(sqlite3* database, const char*& text) {
  sqlite3_stmt* statement = nullptr;
  checkSqlite(database, sqlite3_prepare_v2(database, text, -1, &statement, &text));
  return {statement, sqlite3_finalize};
}

SqliteStatement::SqliteStatement(sqlite3* database, const std::string& query) : database_(database) {
  const std::string strict = withStrictNames(query);
  const char* rest = strict.c_str();
  try {
    statement_ = compileSqlite(database, rest);
  } catch (const Failure& failure) {
    if (strict == query || sqlite3_errcode(database) != SQLITE_ERROR) throw;  // It may be locked.
    const char* asWritten = query.c_str();
    compileSqlite(database, asWritten);  // It throws too, unless only a text in double quotes is wrong.
    throw Failure(failure.code, kTextInDoubleQuotes, {failure.what()});
  }
  // It must be a query, write nothing, and have no other statement behind it.
  if (!statement_ || !sqlite3_stmt_readonly(statement_.get()) || !sqlite3_column_count(statement_.get()) ||
      compileSqlite(database, rest))
    throw Failure(DriverCode::ServerError, textId::sqlNotOneQuery);
  cells_.resize(size_t(sqlite3_column_count(statement_.get())));
}

void SqliteStatement::run(std::span<const Cell> parameters) {
  reset();
  int number = 0;
  for (const Cell& parameter : parameters)
    checkSqlite(database_, bindSqliteValue(statement_.get(), ++number, parameter));
  requireValues(parameters.size());
}

void SqliteStatement::reset() {
  sqlite3_reset(statement_.get());
}

const Cell* SqliteStatement::next() {
  const int result = sqlite3_step(statement_.get());
  if (result == SQLITE_DONE) return nullptr;
  if (result != SQLITE_ROW) checkSqlite(database_, result);
  // SQLite prepares a query again when its tables have changed, and "*" may then stand for more columns.
  cells_.resize(std::max(cells_.size(), size_t(sqlite3_data_count(statement_.get()))));
  int column = 0;
  for (Cell& cell : cells_) readSqliteValue(sqlite3_column_value(statement_.get(), column++), cell);
  return cells_.data();
}

bool SqliteStatement::wasPreparedAgain() {
  return sqlite3_stmt_status(statement_.get(), SQLITE_STMTSTATUS_REPREPARE, /*resetFlg=*/1) > 0;
}

// SQLite would take a parameter without a value for null.
void SqliteStatement::requireValues(size_t count) const {
  if (size_t(sqlite3_bind_parameter_count(statement_.get())) <= count) return;
  const char* name = sqlite3_bind_parameter_name(statement_.get(), int(count) + 1);
  throw Failure(DriverCode::ServerError, textId::parameterWithoutValue, {name ? name : "?"});
}

// A column without a name is called by its text, as it stands in the query.
std::vector<Column> SqliteStatement::columns(const std::string& query) const {
  const char* rest = query.c_str();
  const StatementHandle asWritten = compileSqlite(database_, rest);
  std::vector<Column> columns;
  for (int i = 0; i < int(cells_.size()); ++i)
    columns.push_back(declaredColumn(driverText(sqlite3_column_name(asWritten.get(), i)),
                                     valueText(sqlite3_column_decltype(asWritten.get(), i))));
  return columns;
}

// ---- Kept statements

// A kept statement that is in use. It goes back to the others afterwards.
class KeptStatements::Lent final : public CountedRows {
 public:
  Lent(Statements& others, Statements::node_type statement)
      : others_(others), statement_(std::move(statement)) {}
  ~Lent() override {
    statement_.mapped().reset();
    others_.insert(std::move(statement_));
  }
  const Cell* next() override { return statement_.mapped().next(); }
  size_t cellCount() const override { return statement_.mapped().cellCount(); }

 private:
  Statements& others_;
  Statements::node_type statement_;
};

std::unique_ptr<CountedRows> KeptStatements::run(sqlite3* database, const std::string& query) {
  const SharedQuery shared(query);
  if (statements_.size() >= kMostKeptStatements) statements_.clear();
  const auto kept = statements_.try_emplace(shared.text, database, shared.text).first;
  kept->second.run(shared.values);
  return std::make_unique<Lent>(statements_, statements_.extract(kept));
}

}  // namespace vr::sql
