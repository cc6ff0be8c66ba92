#include "plugins/database/common/sql/sqlite_connection.h"

#include <sqlite3.h>
#include <sys/stat.h>

#include <filesystem>
#include <map>
#include <mutex>
#include <optional>

#include "database/drivers/description_api.h"
#include "framework/base/text.h"
#include "platform/base/percent.h"
#include "platform/system/thread.h"
#include "platform/system/thread_lock.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/declared_column.h"
#include "plugins/database/common/sql/distinct_rows.h"
#include "plugins/database/common/sql/memory_database.h"
#include "plugins/database/common/sql/merged_rows.h"
#include "plugins/database/common/sql/sorted_parts.h"
#include "plugins/database/common/sql/sqlite_dialect.h"
#include "plugins/database/common/sql/sqlite_statement.h"

namespace vr::sql {
namespace {

struct ConnectionUse {
  int millisecondsToWaitForWriter;
  const char* resources;
  bool sharesLocks;  // with the other reads of the thread
};

// In 4 MB of pages the inner tables of most joins stay in memory. Rows are sorted in runs of that size too,
// by helper threads, while the next run is gathered.
constexpr ConnectionUse kForReads = {10'000, "PRAGMA cache_size = -4096; PRAGMA threads = 3", true};

// A large table can be sorted in parts, each of them by a connection of its own. These must not wait for a
// writer, who waits for the end of the read.
constexpr ConnectionUse kForParts = {0, "PRAGMA cache_size = -2048", false};

// The reads of subreports follow each other on one connection. They sort little, but come back to the same
// pages again and again.
constexpr char kResourcesForManyReads[] = "PRAGMA cache_size = -32768";
constexpr int kFewReads = 100;

constexpr char kSqliteTables[] = R"(
  SELECT 'main', name, '', type = 'view', type = 'shadow' OR name LIKE 'sqlite\_%' ESCAPE '\', 0, 0
  FROM pragma_table_list WHERE schema = 'main' ORDER BY name)";

// The hidden columns of virtual tables are left out; generated columns are not. A primary key of the type
// INTEGER is the row's number, unless it has an index.
constexpr char kSqliteColumns[] = R"(
  SELECT name, type, pk AND type = 'INTEGER' COLLATE NOCASE
    AND (SELECT sum(pk) FROM pragma_table_info(?1)) = 1
    AND NOT EXISTS (SELECT 1 FROM pragma_index_list(?1) WHERE origin = 'pk')
  FROM pragma_table_xinfo(?1) WHERE hidden <> 1 ORDER BY cid)";

// Nothing for a table whose rows have no numbers, or hide them behind a column of that name.
constexpr char kSqliteRowNumbers[] = R"(
  SELECT 1 FROM pragma_table_list(?1) WHERE schema = 'main' AND type = 'table' AND NOT wr
    AND NOT EXISTS (SELECT 1 FROM pragma_table_xinfo(?1) WHERE name = '_rowid_' COLLATE NOCASE))";

// A primary key is not always among the indexes: it may be the row's number.
constexpr char kSqliteIndexes[] = R"(
  SELECT * FROM (
    SELECT '' AS id, name, 1, 0, pk AS position FROM pragma_table_info(?1) WHERE pk > 0
    UNION ALL
    SELECT i.name, c.name, i."unique", c."desc", c.seqno
    FROM pragma_index_list(?1) i, pragma_index_xinfo(i.name) c
    WHERE c.key AND i.origin <> 'pk' AND NOT i.partial
      AND NOT EXISTS (SELECT 1 FROM pragma_index_info(i.name) WHERE cid < 0))
  ORDER BY id, position)";

// A foreign key that names no columns of its parent means the parent's primary key.
constexpr char kSqliteForeignKeys[] = R"(
  SELECT f.rowid || '.' || k.id, f.name, k."from", k."table", c.name
  FROM sqlite_schema f, pragma_foreign_key_list(f.name) k, pragma_table_info(k."table") c
  WHERE f.type = 'table' AND (?1 = '' OR f.name = ?1) AND (?2 = '' OR k."table" = ?2 COLLATE NOCASE)
    AND iif(k."to" IS NULL, c.pk = k.seq + 1, c.name = k."to" COLLATE NOCASE)
  ORDER BY f.rowid, k.id, k.seq)";

// This query takes the lock of a reader, and finds out whether the schema has changed. A pragma would be
// compiled each time that it runs.
constexpr char kSchemaProbe[] = "SELECT 1 FROM sqlite_schema LIMIT 1";
constexpr int kMostLooksAtJournal = 5;

// The file to which a path leads now.
std::optional<FileNumbers> fileAt(const std::string& path) {
  struct stat status;
  if (stat(path.c_str(), &status)) return {};
  return FileNumbers(status.st_dev, status.st_ino);
}

// What changes with the file: which one it is, its size, and when it was written.
using FileState = std::tuple<dev_t, ino_t, off_t, time_t, long>;

std::optional<FileState> stateOf(const std::string& path) {
  struct stat file;
  if (stat(path.c_str(), &file)) return {};
  return FileState(file.st_dev, file.st_ino, file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec);
}

// Nothing while somebody else writes, or has left something half-written: then not all is in the file itself.
// SQLite writes that beside the file, not beside a link to it.
std::optional<FileState> stateOfUnusedFile(const std::string& link) {
  std::error_code error;
  const std::string path = std::filesystem::canonical(link, error);
  for (const char* log : {"-wal", "-journal"})
    if (struct stat file; stat((path + log).c_str(), &file) == 0 && file.st_size > 0) return {};
  return stateOf(path);
}

// A transaction has it from its first statement that could read, and loses it only when reading fails.
bool holdsReadLock(sqlite3* database) {
  return sqlite3_txn_state(database, "main") != SQLITE_TXN_NONE;
}

class SqliteConnection final : public Connection {
 public:
  explicit SqliteConnection(const MemoryDatabase& database) : use_(kForReads) {
    open(database.name(), SQLITE_OPEN_URI);
  }
  // The path is absolute. Only a look at the schema tells whether the file is a database.
  explicit SqliteConnection(const std::string& path, const ConnectionUse& use = kForReads)
      : use_(use), path_(path) {
    openFile();
    try {
      readSchema();
    } catch (const LockedFile&) {
      throw;
    } catch (const Failure&) {
      if (!openUnused()) throw;
    }
    if (!lender_) return;
    lender_ = nullptr;  // Only a transaction keeps the lock of another.
    openFile();
  }

  // A file that was copied over the former may look to SQLite as if nobody had written, and what it remembers
  // would be mixed with it.
  bool isOutdated() const override { return isResting_ ? isCopiedOver() : stateOf(path_) != opened_; }
  void checkRows() override {
    refuseIfUsed();
    if (isCopiedOver() && keepsWritersOut()) checkSqlite(database_.get(), SQLITE_BUSY);
  }

  // A file that has been deleted or replaced stays readable through its old connections.
  void begin(Access) override {
    if (hasMoved()) throw Failure(DriverCode::FileNotFound, textId::sqlNoSuchSource, {path_});
    refuseIfUsed();
    if (++reads_ == kFewReads) execute(kResourcesForManyReads);
    threadId_ = currentThreadId();
    if (!isResting_) checkSqlite(database_.get(), run(begin_));
    isResting_ = false;
  }
  void commit() override {}  // It only reads.
  void interrupt() noexcept override {
    const std::lock_guard lock(partsMutex_);
    sqlite3_interrupt(database_.get());
    for (const auto& part : parts_) part->interrupt();
  }
  bool end() noexcept override {
    clearParts();
    isResting_ = false;
    keepsWritersOut_.reset();
    hasLock_ = false;
    sharedLock_.reset();
    // Where another connection shares the lock, it is given back with that one.
    return !lender_ && database_.use_count() == 1 && run(rollback_) == SQLITE_OK;
  }
  bool rest() noexcept override {
    try {
      isResting_ = file_ && !hasLetWritersIn_ && holdsReadLock(database_.get()) && keepsWritersOut();
    } catch (const Failure&) {
      // The transaction ends instead of resting, and the next one tells what is wrong.
    }
    if (isResting_) clearParts();
    return isResting_;
  }

  std::unique_ptr<Rows> stream(const std::string& query, std::span<const Cell> parameters) override {
    if (parameters.empty()) return std::make_unique<RowsAhead>(*this, start(query));
    return std::make_unique<CheckedRows>(*this, ask(query, parameters));
  }
  std::unique_ptr<Rows> streamDistinct(const std::string& query, const std::string& all) override {
    if (!plans_.of(query).seeksRepeatedRows()) return nullptr;
    return std::make_unique<RowsAhead>(*this, std::make_unique<DistinctRows>(start(all)));
  }
  std::unique_ptr<Rows> streamSorted(const SortedQuery& query) override {
    if (!file_) return nullptr;
    const std::vector<std::string> conditions = sortedParts_.conditionsFor(query);
    if (conditions.empty() || !keepsWritersOut()) return nullptr;
    std::vector<std::unique_ptr<Rows>> rows;
    try {
      for (const std::string& condition : conditions) {
        SqliteConnection& part = addPart();
        auto sorted = std::make_unique<RowsAhead>(part, part.start(query.part(condition)));
        sorted->beginAtOnce();
        rows.push_back(std::move(sorted));
      }
      if (!hasMoved()) return std::make_unique<MergedRows>(std::move(rows), query.descending);
    } catch (const Failure&) {
      // Somebody waits to write, or the program has too many open files. One connection still does it.
    }
    rows.clear();
    clearParts();
    return nullptr;
  }
  std::string inTableOrder(const std::string& query, const Table& table, RowsOf rows) override {
    if (catalogRows(kSqliteRowNumbers, 1, {table.name}).empty()) return query;
    if (rows == RowsOf::Sorting) return query + ", _rowid_";
    const std::string ordered = query + " ORDER BY _rowid_";
    // For this order SQLite may read the whole table where an index would do. That pays only for many rows;
    // few are sorted soon.
    const bool losesIndex = !plans_.of(query).readsAllRows() && plans_.of(ordered).readsAllRows();
    return losesIndex && !findsMany(query, table) ? query + " ORDER BY +_rowid_" : ordered;
  }
  std::vector<Column> resultColumns(const std::string& query, size_t parameterCount) override {
    takeLock();
    const SqliteStatement statement(database_.get(), query);
    statement.requireValues(parameterCount);
    return statement.columns(query);
  }
  std::unique_ptr<PreparedStatement> prepare(const std::string& query) override {
    takeLock();
    auto statement = std::make_unique<SqliteStatement>(database_.get(), query);
    if (unused_) return std::make_unique<UntilUsed>(*this, std::move(statement));
    return statement;
  }

  bool hasSchemas() const override { return false; }
  bool isSchema(const std::string&) override { return false; }
  std::vector<Table> tables(const std::string&) override { return readTables(kSqliteTables, {}); }
  std::vector<Table> procedures(const std::string&) override { return {}; }

  std::vector<Column> columns(const Table& table) override {
    takeLock();
    if (const auto known = columns_.find(table.name); known != columns_.end()) return known->second;
    std::vector<Column> columns;
    for (const auto& row : Connection::catalogRows(kSqliteColumns, 3, {table.name}))
      columns.emplace_back(declaredColumn(row[0], row[1])).isRowNumber = row[2] == "1";
    for (Column& column : columns)
      if (!knowsCollationOf(table, column)) column.standInCollation = "BINARY";
    return columns_[table.name] = std::move(columns);
  }

  std::vector<IndexColumn> indexColumns(const Table& table) override {
    return readIndexColumns(kSqliteIndexes, {table.name});
  }

  std::vector<ForeignKeyColumn> foreignKeyColumns(const Table* from, const Table* to) override {
    return readForeignKeyColumns(kSqliteForeignKeys, {from ? from->name : "", to ? to->name : ""});
  }

  std::string quoteValue(std::string_view text) override {
    if (text.find('\0') != text.npos) throw Failure(DriverCode::Failed, textId::sqlBadText);
    const std::unique_ptr<char, decltype(&sqlite3_free)> quoted(
        sqlite3_mprintf("%Q", std::string(text).c_str()), sqlite3_free);
    if (!quoted) throw std::bad_alloc();
    return quoted.get();
  }

  // Dates and times are texts here, and truths can be words. "~" sorts behind all that can follow a date.
  std::string_view keyCondition(ColumnKind kind) const override {
    switch (kind) {
      case ColumnKind::Boolean: return "as_boolean(@) = $#";
      case ColumnKind::Date: return "@ >= $# AND @ < $# || '~'";
      case ColumnKind::Time: return "time(substr(@, 1, 8)) = $#";
      case ColumnKind::Timestamp:
        return "@ >= date($#) AND @ < date($#) || '~' AND datetime(substr(@, 1, 19)) = $#";
      // Such a column may hold 3 in one row and '3' in the next, which a report shows alike.
      case ColumnKind::Untyped:
        return "@ IN ($#, CASE typeof($#) WHEN 'blob' THEN $# WHEN 'text' THEN"
               " iif(CAST(CAST($# AS numeric) AS text) = $#, CAST($# AS numeric), $#)"
               " ELSE printf('%.15g', $#) END)";
      default: return "@ = $#";
    }
  }

  std::unique_ptr<Dialect> dialect(LetterCase letterCase) override {
    return sqliteDialect(*this, letterCase);
  }

 private:
  bool knowsCollationOf(const Table& table, const Column& column) const {
    constexpr std::string_view kOfSqlite[] = {"binary", "nocase", "rtrim"};
    const char* collation = nullptr;  // A view has none.
    return sqlite3_table_column_metadata(database_.get(), "main", table.name.c_str(), column.name.c_str(),
                                         nullptr, &collation, nullptr, nullptr, nullptr) != SQLITE_OK ||
           !collation || std::ranges::count(kOfSqlite, lowerText(collation));
  }

  std::unique_ptr<Rows> ask(const std::string& query, std::span<const Cell> parameters) override {
    auto statement = prepare(query);
    statement->run(parameters);
    return statement;
  }

  // More than a twentieth of the table's rows.
  bool findsMany(const std::string& query, const Table& table) {
    const std::string twentieth = "(SELECT coalesce(max(_rowid_), 0) / 20 FROM " + quoteTable(table) + ')';
    return ask("SELECT 1 FROM (" + query + ") LIMIT 1 OFFSET " + twentieth, {})->next();
  }

  void open(const std::string& name, int flags = 0) {
    sqlite3* opened = nullptr;
    const int result =
        sqlite3_open_v2(name.c_str(), &opened, SQLITE_OPEN_READONLY | SQLITE_OPEN_NOMUTEX | flags, nullptr);
    std::shared_ptr<sqlite3> database(opened, sqlite3_close_v2);
    checkSqlite(opened, result);
    sqlite3_busy_timeout(opened, use_.millisecondsToWaitForWriter);
    // A query of a report must neither open other files nor load code.
    sqlite3_limit(opened, SQLITE_LIMIT_ATTACHED, 0);
    for (const int feature : {SQLITE_DBCONFIG_ENABLE_LOAD_EXTENSION, SQLITE_DBCONFIG_ENABLE_FTS3_TOKENIZER})
      checkSqlite(opened, sqlite3_db_config(opened, feature, 0, nullptr));
    checkSqlite(opened, addReportFunctions(opened));
    statements_.clear();
    schemaProbe_.reset();
    forgetCatalog();
    {
      const std::lock_guard lock(partsMutex_);
      database_.swap(database);
    }
    begin_ = compileCommand("BEGIN");
    rollback_ = compileCommand("ROLLBACK");
  }

  void openFile() {
    opened_ = stateOf(path_);  // before anything is read
    open(path_);
    file_ = fileAt(path_);
    int isOther = 0;
    sqlite3_file_control(database_.get(), "main", SQLITE_FCNTL_HAS_MOVED, &isOther);
    if (isOther || hasMoved()) file_.reset();
  }

  // ---- A file in WAL mode, in a folder where this user may not write

  // SQLite cannot make its two files beside it. So it reads it as one that never changes: without locks, and
  // without a look whether that is true.
  bool openUnused() {
    if (!(unused_ = stateOfUnusedFile(path_))) return false;
    try {
      open("file:" + percentEncoded(path_) + "?immutable=1", SQLITE_OPEN_URI);
      probeSchema();
      lender_ = nullptr;
      return true;
    } catch (const Failure&) {
      return false;
    }
  }
  // A new connection can read what others write.
  void refuseIfUsed() const {
    if (unused_ && stateOfUnusedFile(path_) != unused_) checkSqlite(database_.get(), SQLITE_BUSY);
  }
  struct CheckedRows final : Rows {
    CheckedRows(SqliteConnection& owner, std::unique_ptr<Rows> rows) : owner(owner), rows(std::move(rows)) {}
    const Cell* next() override {
      const Cell* const row = rows->next();
      if (!row) owner.checkRows();
      return row;
    }
    SqliteConnection& owner;
    const std::unique_ptr<Rows> rows;
  };
  // What was read while somebody wrote may be wrong. The end tells it.
  struct UntilUsed final : PreparedStatement {
    UntilUsed(const SqliteConnection& owner, std::unique_ptr<PreparedStatement> rows)
        : owner(owner), rows(std::move(rows)) {}
    void run(std::span<const Cell> parameters) override {
      owner.refuseIfUsed();  // A look-up may have left rows.
      rows->run(parameters);
    }
    const Cell* next() override {
      const Cell* const row = rows->next();
      if (!row) owner.refuseIfUsed();
      return row;
    }
    const SqliteConnection& owner;
    const std::unique_ptr<PreparedStatement> rows;
  };

  void forgetCatalog() {
    catalog_.clear();
    columns_.clear();
  }

  // ---- The lock of a reader

  // The transaction keeps it from now on, and so the schema stays as it is. Reports open the same tables
  // again and again: what the catalog has answered before holds if the schema is the same.
  void takeLock() {
    if (hasLock_) return;
    readSchema();
    hasLock_ = true;
    locked_ = stateOf(path_);
    if (file_ && use_.sharesLocks && !unused_)
      sharedLock_.emplace(threadId_, *file_, lender_ ? lender_ : database_);
    if (schemaProbe_->wasPreparedAgain()) forgetCatalog();
  }

  // While a thread of the program waits to write, nobody here can begin to read, and it waits for those who
  // have begun. So a read beside another one of the same thread does not wait for this writer, or none of
  // them would ever go on. It needs no lock either: while the other read has its own, nobody can write.
  void readSchema() {
    const std::shared_ptr<sqlite3> other = lockOfThread();
    if (!other) return probeSchema();
    if (probeWithoutWaiting()) return;
    const bool isInTransaction = !sqlite3_get_autocommit(database_.get());
    if (openWithoutLocks(isInTransaction)) {
      lender_ = other;
      return;
    }
    openFile();
    beginAnew(isInTransaction);
  }

  // Answers false when somebody waits to write. Then the file has to be opened again.
  bool probeWithoutWaiting() {
    try {
      sqlite3_busy_timeout(database_.get(), 0);
      probeSchema();
      sqlite3_busy_timeout(database_.get(), use_.millisecondsToWaitForWriter);
      return true;
    } catch (const Failure&) {
      return false;
    }
  }

  // Answers false in WAL mode, where nobody reads without locks, and when the path leads to another file now.
  bool openWithoutLocks(bool isInTransaction) {
    try {
      open("file:" + percentEncoded(path_) + "?nolock=1", SQLITE_OPEN_URI);
      if (fileAt(path_) != file_) return false;
      beginAnew(isInTransaction);
      return true;
    } catch (const Failure&) {
      return false;
    }
  }

  void beginAnew(bool isInTransaction) {
    if (isInTransaction) checkSqlite(database_.get(), run(begin_));
    probeSchema();
  }

  std::shared_ptr<sqlite3> lockOfThread() const {
    if (!file_ || !use_.sharesLocks || lender_) return nullptr;
    const auto lock = std::static_pointer_cast<sqlite3>(ThreadLock::Find(threadId_, *file_));
    return lock && holdsReadLock(lock.get()) ? lock : nullptr;
  }

  void probeSchema() {
    const bool isFirst = !schemaProbe_;
    for (int looks = 1;; ++looks) {
      try {
        if (!schemaProbe_) schemaProbe_ = std::make_unique<SqliteStatement>(database_.get(), kSchemaProbe);
        schemaProbe_->run({});
        schemaProbe_->next();
        break;
      } catch (const Failure&) {
        // A journal that its writer removes just now looks like one that a crash has left.
        const bool findsJournal = sqlite3_extended_errcode(database_.get()) == SQLITE_READONLY_ROLLBACK;
        if (!findsJournal || looks > kMostLooksAtJournal) throw;
        if (looks == kMostLooksAtJournal) undoCrashedWrite();
      }
    }
    schemaProbe_->reset();
    if (isFirst) execute(use_.resources);  // These pragmas need the schema, which has just been read.
  }

  // What a program had half written when it crashed, SQLite takes back for the next connection that may
  // write.
  void undoCrashedWrite() const {
    sqlite3* writer = nullptr;
    if (sqlite3_open_v2(path_.c_str(), &writer, SQLITE_OPEN_READWRITE, nullptr) == SQLITE_OK) {
      sqlite3_busy_timeout(writer, use_.millisecondsToWaitForWriter);
      sqlite3_exec(writer, kSchemaProbe, nullptr, nullptr, nullptr);
    }
    sqlite3_close(writer);
  }

  CatalogRows catalogRows(const std::string& query, size_t columns,
                          const std::vector<std::string>& parameters) override {
    takeLock();
    const auto key = std::pair(query, parameters);
    if (const auto known = catalog_.find(key); known != catalog_.end()) return known->second;
    return catalog_[key] = Connection::catalogRows(query, columns, parameters);
  }

  std::unique_ptr<CountedRows> start(const std::string& query) {
    takeLock();
    return statements_.run(database_.get(), query);
  }

  // Whether nobody can change the file before this transaction ends. Then all connections read the same.
  bool keepsWritersOut() {
    if (unused_) return false;
    if (!keepsWritersOut_) {
      takeLock();
      const StatementHandle mode = compileCommand("PRAGMA journal_mode");
      keepsWritersOut_ =
          sqlite3_step(mode.get()) == SQLITE_ROW &&
          valueText(reinterpret_cast<const char*>(sqlite3_column_text(mode.get(), 0))) != "wal";
      hasLetWritersIn_ = !*keepsWritersOut_;
    }
    return *keepsWritersOut_;
  }

  // The lock keeps writers out, but not who copies another file over this one. In WAL mode a writer may also
  // have changed it.
  bool isCopiedOver() const {
    return hasLock_ && file_ && stateOf(path_) != locked_ && fileAt(path_) == file_;
  }

  // Each read of a subreport asks, so it looks at the file only once. Where links have led SQLite to the
  // file, it goes by that other path.
  bool hasMoved() const {
    if (path_.empty()) return false;
    const std::string opened = sqlite3_db_filename(database_.get(), "main");
    return !file_ || fileAt(path_) != file_ || (opened != path_ && fileAt(opened) != file_);
  }

  SqliteConnection& addPart() {
    auto part = std::make_unique<SqliteConnection>(path_, kForParts);
    part->begin(Access::ReadOnly);
    part->takeLock();
    const std::lock_guard lock(partsMutex_);
    return *parts_.emplace_back(std::move(part));
  }
  void clearParts() {
    const std::lock_guard lock(partsMutex_);
    parts_.clear();
  }

  StatementHandle compileCommand(const char* command) { return compileSqlite(database_.get(), command); }

  static int run(const StatementHandle& command) {
    sqlite3_step(command.get());
    return sqlite3_reset(command.get());  // It answers how the step has ended.
  }

  void execute(const char* statement) {
    checkSqlite(database_.get(), sqlite3_exec(database_.get(), statement, nullptr, nullptr, nullptr));
  }

  const ConnectionUse use_;
  const std::string path_;           // empty for a database in memory
  std::optional<FileNumbers> file_;  // nothing for one in memory, or if the path leads to another file
  std::optional<FileState> opened_;  // as it was then
  std::optional<FileState> unused_;  // only of a file that is read as one that never changes
  std::shared_ptr<sqlite3> lender_;  // has the lock under which this one reads, if that is not its own
  std::shared_ptr<sqlite3> database_;
  StatementHandle begin_{nullptr, sqlite3_finalize}, rollback_{nullptr, sqlite3_finalize};
  std::unique_ptr<SqliteStatement> schemaProbe_;
  KeptStatements statements_;
  SqlitePlans plans_{*this};
  SortedParts sortedParts_{*this, plans_};
  std::map<std::pair<std::string, std::vector<std::string>>, CatalogRows> catalog_;
  std::map<std::string, std::vector<Column>> columns_;  // by table
  int reads_ = 0;
  bool hasLetWritersIn_ = false;  // when that was asked last; then rest() need not ask again

  // ---- The present transaction
  uint32_t threadId_ = currentThreadId();  // whose it is
  bool isResting_ = false;
  bool hasLock_ = false;                  // its own, or that of `lender_`
  std::optional<FileState> locked_;       // the file as it was then
  std::optional<ThreadLock> sharedLock_;  // the same lock, for the other reads of the thread
  std::optional<bool> keepsWritersOut_;   // once that was asked

  std::mutex partsMutex_;                                 // also for who interrupts the database
  std::vector<std::unique_ptr<SqliteConnection>> parts_;  // sort for this one
};

}  // namespace

std::unique_ptr<Connection> openSqlite(const MemoryDatabase& database) {
  return std::make_unique<SqliteConnection>(database);
}

std::unique_ptr<Connection> openSqlite(const std::string& path) {
  // What begins with "/" is neither a URI nor ":memory:".
  std::error_code error;
  const std::filesystem::path file = std::filesystem::absolute(path, error);
  if (!std::filesystem::is_regular_file(file, error) && error != std::errc::permission_denied)
    throw Failure(DriverCode::FileNotFound, textId::sqlNoSuchSource, {path});
  try {
    return std::make_unique<SqliteConnection>(file);
  } catch (const LockedFile&) {  // It names the file.
    throw;
  } catch (const Failure& failure) {
    throw Failure(failure.code, textId::sqlCannotOpenFile, {path, failure.what()});
  }
}

}  // namespace vr::sql
