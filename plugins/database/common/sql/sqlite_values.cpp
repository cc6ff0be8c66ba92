/*
 * Turns SQLite's result codes into exceptions, and cells into bound parameters. Binding only
 * returns its code, which the caller has to hand to checkSqlite, as SqliteStatement::run does.
 */
#include "plugins/database/common/sql/sqlite_values.h"

namespace vr::sql {

void checkSqlite(sqlite3* database, int result) {
  constexpr uint32_t kFileIsLocked = 50327;  // a text in res/strings
  if (result == SQLITE_BUSY)
    throw LockedFile(DriverCode::ServerError, kFileIsLocked, {sqlite3_db_filename(database, "main")});
  const auto codeOf = [&] {
    switch (result) {
      case SQLITE_NOMEM: return DriverCode::MemoryFull;
      case SQLITE_PERM:
      case SQLITE_CANTOPEN: return DriverCode::FilePermission;
      case SQLITE_CORRUPT:
      case SQLITE_NOTADB: return DriverCode::FileIntegrity;
      default: return DriverCode::ServerError;
    }
  };
  // sqlite3_errmsg tells of the latest call on this connection, so check a result before making
  // another one.
  if (result != SQLITE_OK) throw Failure(codeOf(), sqlite3_errmsg(database));
}

int bindSqliteValue(sqlite3_stmt* statement, int number, const Cell& cell) {
  CellTextRoom room;
  switch (cell.kind) {
    case CellKind::Null: return sqlite3_bind_null(statement, number);
    case CellKind::Boolean:
    case CellKind::Decimal:
      // A whole number goes as an integer, because a double is exact only up to 2^53.
      if (cell.scale == 0) return sqlite3_bind_int64(statement, number, cell.integer);
      return sqlite3_bind_double(statement, number, *movePoint(cell, 0));
    case CellKind::Real: return sqlite3_bind_double(statement, number, cell.real);
    case CellKind::Bytes:
      return sqlite3_bind_blob64(statement, number, cell.bytes.data(), cell.bytes.size(), SQLITE_TRANSIENT);
    default:
      const std::string_view text = textOf(cell, room);
      // SQLite binds null for a null pointer, which an empty view may have, so "" keeps an empty
      // text a text.
      return sqlite3_bind_text64(statement, number, text.empty() ? "" : text.data(), text.size(),
                                 SQLITE_TRANSIENT, SQLITE_UTF8);
  }
}

}  // namespace vr::sql
