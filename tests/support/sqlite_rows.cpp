/*
 * Opens a SQLite database and turns the results of queries into texts or into typed values that a
 * visitor reads in place. Statements are finalized by their smart pointer, also when an error
 * throws halfway. The connection is shared with the row sources made from it, so these may outlive
 * the object.
 */
#include "support/sqlite_rows.h"

#include <sqlite3.h>

#include <charconv>
#include <stdexcept>

#include "framework/base/date.h"
#include "orders/orders_database.h"

namespace vr {
namespace {

using Statement = std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)>;

// Stepping answers with ROW or DONE on success, so these count as much as OK. The message is the
// connection's latest, so it has to be read before another call on it.
void check(sqlite3* connection, int code) {
  if (code != SQLITE_OK && code != SQLITE_ROW && code != SQLITE_DONE)
    throw std::runtime_error(std::string("SQLite: ") + sqlite3_errmsg(connection));
}

Statement prepare(sqlite3* connection, const std::string& text) {
  sqlite3_stmt* statement = nullptr;
  check(connection, sqlite3_prepare_v2(connection, text.c_str(), -1, &statement, nullptr));
  return {statement, sqlite3_finalize};
}

bool step(const Statement& statement) {
  const int code = sqlite3_step(statement.get());
  check(sqlite3_db_handle(statement.get()), code);
  return code == SQLITE_ROW;
}

std::string_view textAt(sqlite3_stmt* row, int column) {
  return valueText(sqlite3_column_text(row, column));
}

// The numbers in a text, whatever stands between them.
std::array<int, 6> numbersIn(std::string_view text) {
  // Numbers that the text lacks stay 0: "2001-02-28" gives 2001, 2, 28, 0, 0, 0.
  std::array<int, 6> numbers{};
  const char *at = text.data(), *end = at + text.size();
  // One separator is skipped after each number. Without that, the "-" before "02" would be read as
  // a sign and give -2.
  for (int& number : numbers)
    if (at = std::from_chars(at, end, number).ptr; at != end) ++at;
  return numbers;
}

// Values of a fixed size are written to `room`.
const void* valueAt(sqlite3_stmt* row, int column, FieldType type, uint64_t& room) {
  // The result points into `room`, so it holds only until the next value is written there.
  auto put = [&](auto value) -> const void* {
    return std::memcpy(&room, &value, sizeof value);
  };
  // Binary columns are always passed on as null, whatever they contain.
  if (sqlite3_column_type(row, column) == SQLITE_NULL || IsBinaryType(type)) return nullptr;
  // This text belongs to SQLite and is gone after the next step of the statement.
  if (IsStringOrMemoType(type)) return sqlite3_column_text(row, column);
  if (type == FieldType::Currency) return put(sqlite3_column_double(row, column));
  if (type == FieldType::Number) return put(sqlite3_column_double(row, column) * kNumberScale);
  if (type == FieldType::Boolean) return put(int16_t(sqlite3_column_int64(row, column) != 0));
  if (IsIntegerType(type)) return put(sqlite3_column_int64(row, column));  // the low bytes come first

  const auto n = numbersIn(textAt(row, column));
  if (type == FieldType::Time) return put(QMTimeToSeconds(n[0], n[1], n[2]));
  return put(DateTime{QMDateToDayNumber(n[0], n[1], n[2]), QMTimeToSeconds(n[3], n[4], n[5])});
}

}  // namespace

SqliteDatabase::SqliteDatabase(const std::string& path) {
  sqlite3* connection = nullptr;
  const int code = sqlite3_open(path.c_str(), &connection);
  // The handle is stored before the check because SQLite usually gives one even when opening
  // fails. It must then still be closed, and the error text comes from it.
  connection_.reset(connection, sqlite3_close);
  check(connection, code);
}

void SqliteDatabase::execute(const std::string& statements) {
  executeSql(*handle(), statements);
}

std::vector<std::vector<std::string>> SqliteDatabase::query(const std::string& select) {
  std::vector<std::vector<std::string>> rows;
  for (const Statement statement = prepare(handle(), select); step(statement);) {
    std::vector<std::string>& row = rows.emplace_back();
    for (int i = 0; i < sqlite3_column_count(statement.get()); ++i)
      row.emplace_back(textAt(statement.get(), i));
  }
  return rows;
}

// The column count is compared right away, so a wrong description throws here and not during a
// later walk. The walk has its own copies of the connection, query and columns, which is why the
// columns can be moved into the result at the end.
MemoryRows SqliteDatabase::rows(std::string select, std::vector<DBColumnInfo> columns) {
  if (sqlite3_column_count(prepare(handle(), select).get()) != int(columns.size()))
    throw std::invalid_argument("not as many columns as described: " + select);
  auto forEachRow = [connection = connection_, select, columns](const MemoryRows::Visit& visit) {
    // Sized once, so the pointers into it stay valid. Each row overwrites the one before: a
    // visitor must copy what it wants to keep.
    std::vector<uint64_t> room(columns.size());
    std::vector<const void*> values(columns.size());
    for (const Statement statement = prepare(connection.get(), select); step(statement);) {
      for (size_t i = 0; i < columns.size(); ++i)
        values[i] = valueAt(statement.get(), int(i), columns[i].type, room[i]);
      // An error from the visitor ends the walk early and becomes its result.
      if (auto e = visit(values)) return e;
    }
    return ErrorCode();
  };
  return {std::move(columns), std::move(forEachRow)};
}

// The function pointer travels as SQLite's user data and is cast back for each comparison. SQLite
// passes lengths, as the texts need not end in a zero.
void SqliteDatabase::setReportCollation(StringCompare compare) {
  auto collate = [](void* compare, int sizeA, const void* a, int sizeB, const void* b) {
    return reinterpret_cast<StringCompare>(compare)({static_cast<const char*>(a), size_t(sizeA)},
                                                    {static_cast<const char*>(b), size_t(sizeB)});
  };
  check(handle(),
        sqlite3_create_collation(handle(), "report", SQLITE_UTF8, reinterpret_cast<void*>(compare), collate));
}

}  // namespace vr
