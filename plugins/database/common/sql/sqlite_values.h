// Cells as SQLite's values, and its result codes as failures.
#pragma once
#include <sqlite3.h>

#include "plugins/database/common/cells/cell.h"
#include "plugins/database/common/cells/failure.h"

namespace vr::sql {

using namespace cells;

// Another program writes to the file. The text names it.
struct LockedFile : Failure {
  using Failure::Failure;
};

void checkSqlite(sqlite3*, int result);                       // Throws Failure unless the call has succeeded.
int bindSqliteValue(sqlite3_stmt*, int number, const Cell&);  // Answers SQLite's code. The value is copied.

// The cell's bytes hold as long as the value's.
inline void readSqliteValue(sqlite3_value* value, Cell& cell) {
  const auto bytesAt = [&](const void* start) {
    const auto size = size_t(sqlite3_value_bytes(value));
    if (size > 0 && !start) throw std::bad_alloc();
    return std::string_view(static_cast<const char*>(start), size);
  };
  switch (sqlite3_value_type(value)) {
    case SQLITE_INTEGER: cell = Cell::decimal(sqlite3_value_int64(value)); break;
    case SQLITE_FLOAT: cell = Cell::fromReal(sqlite3_value_double(value)); break;
    case SQLITE_TEXT: cell = Cell::text(bytesAt(sqlite3_value_text(value))); break;
    case SQLITE_BLOB: cell = Cell::blob(bytesAt(sqlite3_value_blob(value))); break;
    default: cell.kind = CellKind::Null;
  }
}

}  // namespace vr::sql
