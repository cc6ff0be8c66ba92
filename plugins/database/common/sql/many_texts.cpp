#include "plugins/database/common/sql/many_texts.h"

#include "plugins/database/common/sql/sqlite_values.h"

namespace vr::sql {

bool ManyTexts::add(std::string_view text) {
  if (inMemory_.find(text)) return false;
  if (!file_) {
    if (inMemory_.add(text)) return true;
    openFile();
  }
  checkSqlite(file_.get(), bindSqliteValue(insertion_.get(), 1, Cell::blob(text)));
  sqlite3_step(insertion_.get());
  checkSqlite(file_.get(), sqlite3_reset(insertion_.get()));  // It answers how the step has ended.
  return sqlite3_changes(file_.get()) > 0;
}

// SQLite deletes a database without a name when it is closed.
void ManyTexts::openFile() {
  sqlite3* database = nullptr;
  const int opened = sqlite3_open_v2(
      "", &database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX, nullptr);
  file_ = {database, sqlite3_close_v2};
  checkSqlite(database, opened);
  // A negative size of the cache counts KB. The file needs no journal, since nobody reads it after a failure.
  constexpr char kPreparation[] =
      "PRAGMA journal_mode = OFF; PRAGMA cache_size = -8192; BEGIN;"
      "CREATE TABLE texts(text BLOB PRIMARY KEY) WITHOUT ROWID";
  checkSqlite(database, sqlite3_exec(database, kPreparation, nullptr, nullptr, nullptr));
  sqlite3_stmt* insertion = nullptr;
  checkSqlite(database, sqlite3_prepare_v2(database, "INSERT INTO texts VALUES (?) ON CONFLICT DO NOTHING",
                                           -1, &insertion, nullptr));
  insertion_ = {insertion, sqlite3_finalize};
}

}  // namespace vr::sql
