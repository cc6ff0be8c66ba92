/*
 * Fills SQLite tables in memory within one transaction, which other connections of the process
 * then read by name. The constructor begins the transaction, addTable creates a table and prepares
 * its insertion, addRow runs that insertion, and finish commits. The order matters, since addRow
 * uses the one statement that the last addTable left.
 */
#include "plugins/database/common/sql/memory_database.h"

#include <atomic>

#include "plugins/database/common/sql/connection.h"
#include "plugins/database/common/sql/sqlite_values.h"

namespace vr::sql {
namespace {

// SQLite shares such a database among the process's connections because its name begins with "/".
std::string newMemoryName() {
  static std::atomic<uint64_t> count;
  static const auto library = reinterpret_cast<uintptr_t>(&count);  // Each library has a count of its own.
  // The first database of a library gets number 1. The count is atomic, so threads that ask at
  // once get different numbers.
  return "file:/vantrel-" + std::to_string(library) + '-' + std::to_string(++count) + "?vfs=memdb";
}

}  // namespace

MemoryDatabase::MemoryDatabase()
    : name_(newMemoryName()), database_(nullptr, sqlite3_close_v2), insertion_(nullptr, sqlite3_finalize) {
  sqlite3* database = nullptr;
  const int result = sqlite3_open_v2(
      name_.c_str(), &database,
      SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX | SQLITE_OPEN_URI, nullptr);
  // SQLite can give a handle even when opening fails. It is owned before the check, so that a
  // throw still closes it.
  database_.reset(database);
  checkSqlite(database, result);
  checkSqlite(database,
              sqlite3_exec(database, "PRAGMA journal_mode = OFF; BEGIN", nullptr, nullptr, nullptr));
}

MemoryDatabase::~MemoryDatabase() = default;

void MemoryDatabase::addTable(const std::string& name, const Columns& columns) {
  std::string definitions, parameters;
  for (const auto& [column, type] : columns) {
    definitions += (definitions.empty() ? "" : ", ") + quoteName(column) + ' ' + type;
    parameters += parameters.empty() ? "?" : ", ?";
  }
  const std::string creation = "CREATE TABLE " + quoteName(name) + " (" + definitions + ')';
  const std::string insertion = "INSERT INTO " + quoteName(name) + " VALUES (" + parameters + ')';
  checkSqlite(database_.get(), sqlite3_exec(database_.get(), creation.c_str(), nullptr, nullptr, nullptr));
  sqlite3_stmt* statement = nullptr;
  checkSqlite(database_.get(),
              sqlite3_prepare_v2(database_.get(), insertion.c_str(), -1, &statement, nullptr));
  insertion_.reset(statement);
}

void MemoryDatabase::addRow(const std::vector<cells::Cell>& row) {
  // A statement that has been stepped takes no new values before a reset. The reset keeps the old
  // ones, so a row needs a cell for each column, or it repeats values of the row before.
  sqlite3_reset(insertion_.get());
  int number = 0;
  for (const Cell& cell : row)
    checkSqlite(database_.get(), bindSqliteValue(insertion_.get(), ++number, cell));
  // An insertion that succeeds ends with SQLITE_DONE, not SQLITE_OK.
  if (const int result = sqlite3_step(insertion_.get()); result != SQLITE_DONE)
    checkSqlite(database_.get(), result);
}

void MemoryDatabase::finish() {
  insertion_.reset();
  checkSqlite(database_.get(), sqlite3_exec(database_.get(), "COMMIT", nullptr, nullptr, nullptr));
}

}  // namespace vr::sql
