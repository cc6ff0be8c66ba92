#include <sqlite3.h>

#include <filesystem>

#include "plugins/database/common/sql/connection.h"
#include "plugins/export/k7modbc/new_table.h"

namespace vr {
namespace {

constexpr int kMillisecondsToWaitForLock = 10'000;

// A column of numbers keeps whole ones whole.
constexpr ColumnTypes kSqliteTypes{.whole = "INTEGER",
                                   .number = "NUMERIC",
                                   .currency = "NUMERIC",
                                   .boolean = "BOOLEAN",
                                   .date = "DATE",
                                   .time = "TIME",
                                   .dateTime = "TIMESTAMP",
                                   .text = "TEXT",
                                   .bytes = "BLOB"};

// Goes again unless its path is emptied.
struct NewFile {
  ~NewFile() {
    std::error_code ignored;
    if (!path.empty()) std::filesystem::remove(path, ignored);
  }
  std::string path;
};

// The report may read the same file until its last row, by its subreports. A transaction that outgrows its
// cache would lock them out, so the rows wait in a temporary table.
class SqliteTable final : public NewTable {
 public:
  SqliteTable(const std::string& file, const std::string& name, const std::vector<NewColumn>& columns)
      : name_(sql::quoteName(name)) {
    // What begins with "/" is neither a URI nor a special name. A new file needs a path: a name alone is more
    // likely that of a data source, with a slip.
    const std::string path = std::filesystem::absolute(file);
    const bool mayBeNew = file.find('/') != std::string::npos;
    if (mayBeNew && !std::filesystem::exists(path)) newFile_.path = path;
    sqlite3* database = nullptr;
    const int result = sqlite3_open_v2(path.c_str(), &database,
                                       SQLITE_OPEN_READWRITE | (mayBeNew ? SQLITE_OPEN_CREATE : 0), nullptr);
    database_.reset(database);
    check(result);
    sqlite3_busy_timeout(database, kMillisecondsToWaitForLock);
    execute("BEGIN IMMEDIATE");
    execute(tableDefinition(name, columns, kSqliteTypes));
    execute("CREATE TEMP TABLE waiting AS SELECT * FROM main." + name_);

    std::string insert = "INSERT INTO temp.waiting VALUES (";
    for (size_t i = 0; i < columns.size(); ++i) insert += i ? ", ?" : "?";
    sqlite3_stmt* statement = nullptr;
    check(sqlite3_prepare_v2(database, (insert + ')').c_str(), -1, &statement, nullptr));
    insert_.reset(statement);
  }

  void endRow() override {
    for (size_t i = 0; i < used; ++i) check(bind(int(i) + 1, values[i]));
    used = 0;
    const int result = sqlite3_step(insert_.get());
    if (result != SQLITE_DONE) check(result);
    check(sqlite3_reset(insert_.get()));
  }
  void commit() override {
    execute("INSERT INTO main." + name_ + " SELECT * FROM temp.waiting");
    execute("COMMIT");
    newFile_.path.clear();
  }

 private:
  void execute(const std::string& statement) {
    check(sqlite3_exec(database_.get(), statement.c_str(), nullptr, nullptr, nullptr));
  }
  void check(int result) const {
    if (result == SQLITE_FULL) throw ExportFailure(kExportDiskFull);
    if (result != SQLITE_OK) throw ExportFailure(sqlite3_errmsg(database_.get()));
  }
  // Texts become numbers where the column's type asks for them.
  int bind(int position, const Value& value) {
    const std::string& text = value.text;
    if (value.isNull) return sqlite3_bind_null(insert_.get(), position);
    if (value.isBytes)
      return sqlite3_bind_blob64(insert_.get(), position, text.data(), text.size(), SQLITE_STATIC);
    return sqlite3_bind_text64(insert_.get(), position, text.data(), text.size(), SQLITE_STATIC, SQLITE_UTF8);
  }

  const std::string name_;
  // The file, if it is new, until its table is complete. Declared before the connection, which closes first.
  NewFile newFile_;
  // Closing it without a commit takes all back.
  std::unique_ptr<sqlite3, decltype(&sqlite3_close_v2)> database_{nullptr, sqlite3_close_v2};
  std::unique_ptr<sqlite3_stmt, decltype(&sqlite3_finalize)> insert_{nullptr, sqlite3_finalize};
};

}  // namespace

std::unique_ptr<NewTable> newSqliteTable(const std::string& file, const std::string& name,
                                         const std::vector<NewColumn>& columns) {
  return std::make_unique<SqliteTable>(file, name, columns);
}

}  // namespace vr
