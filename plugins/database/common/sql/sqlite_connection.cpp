#include "plugins/database/common/sql/sqlite_connection.h"

#include <sqlite3.h>
#include <sys/stat.h>

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <thread>

#include "database/drivers/description_api.h"
#include "framework/base/text.h"
#include "platform/base/percent.h"
#include "platform/system/thread.h"
#include "platform/system/thread_lock.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/distinct_rows.h"
#include "plugins/database/common/sql/memory_database.h"
#include "plugins/database/common/sql/merged_rows.h"
#include "plugins/database/common/sql/shared_query.h"
#include "plugins/database/common/sql/sqlite_dialect.h"
#include "plugins/database/common/sql/strict_names.h"

namespace vr::sql {
namespace {

constexpr uint32_t kTextInDoubleQuotes = 50325;  // a text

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
constexpr unsigned kParts = 4;
constexpr uint64_t kRowsWorthParts = 100'000;

// The reads of subreports follow each other on one connection. They sort little, but come back to the same
// pages again and again.
constexpr char kResourcesForManyReads[] = "PRAGMA cache_size = -32768";
constexpr int kFewReads = 100;
constexpr size_t kMostKeptStatements = 16;

// A declared type has the kind of the first row whose word it contains. A type with none of them, like no
// type at all, leaves it to the values.
struct DeclaredType {
  std::string_view word;
  ColumnKind kind;
};
constexpr DeclaredType kDeclaredTypes[] = {
    {"POINT", ColumnKind::Untyped},  // These three only look like numbers.
    {"ENUM", ColumnKind::Untyped},       {"INTERVAL", ColumnKind::Untyped},
    {"INTEGER", ColumnKind::Int64},      {"BIG", ColumnKind::Int64},
    {"INT8", ColumnKind::Int64},         {"INT64", ColumnKind::Int64},
    {"UNSIGNED", ColumnKind::Int64},     {"SMALLINT", ColumnKind::Int16},
    {"TINYINT", ColumnKind::Int16},      {"INT2", ColumnKind::Int16},
    {"INT", ColumnKind::Int32},          {"CHAR", ColumnKind::Text},
    {"CLOB", ColumnKind::Text},          {"TEXT", ColumnKind::Text},
    {"BLOB", ColumnKind::Bytes},         {"REAL", ColumnKind::Real},
    {"FLOA", ColumnKind::Real},          {"DOUB", ColumnKind::Real},
    {"NUM", ColumnKind::Decimal},        {"DEC", ColumnKind::Decimal},
    {"MONEY", ColumnKind::Money},        {"BOOL", ColumnKind::Boolean},
    {"DATETIME", ColumnKind::Timestamp}, {"TIMESTAMP", ColumnKind::Timestamp},
    {"DATE", ColumnKind::Date},          {"TIME", ColumnKind::Time},
};

Column declaredColumn(std::string name, std::string_view declaration) {
  const std::string type = upperText(declaration);
  const auto* row = std::ranges::find_if(
      kDeclaredTypes, [&](const DeclaredType& row) { return type.find(row.word) != type.npos; });
  Column column{.name = std::move(name),
                .kind = row == std::end(kDeclaredTypes) ? ColumnKind::Untyped : row->kind};
  if (const size_t open = type.find('('); column.kind == ColumnKind::Text && open != type.npos) {
    const std::string_view length = withoutBlanks(std::string_view(type).substr(open + 1));
    std::from_chars(length.begin(), length.end(), column.characters);
    column.mayBeLonger = true;
  }
  return column;
}

constexpr char kSqliteTables[] = R"(
  SELECT 'main', name, '', type = 'view', type = 'shadow' OR name LIKE 'sqlite\_%' ESCAPE '\', 0
  FROM pragma_table_list WHERE schema = 'main' ORDER BY name)";

// The hidden columns of virtual tables are left out; generated columns are not. A primary key of the type
// INTEGER is the row's number, unless it has an index.
constexpr char kSqliteColumns[] = R"(
  SELECT name, type, pk AND type = 'INTEGER' COLLATE NOCASE
    AND (SELECT sum(pk) FROM pragma_table_info(?1)) = 1
    AND NOT EXISTS (SELECT 1 FROM pragma_index_list(?1) WHERE origin = 'pk')
  FROM pragma_table_xinfo(?1) WHERE hidden <> 1 ORDER BY cid)";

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

// It takes the lock of a reader, and finds out whether the schema has changed. A pragma would be compiled
// each time that it runs.
constexpr char kSchemaProbe[] = "SELECT 1 FROM sqlite_schema LIMIT 1";

using StatementHandle = std::unique_ptr<sqlite3_stmt, decltype(&sqlite3_finalize)>;

// Compiles the first statement of the text and moves past it. Null when there is none.
StatementHandle compile(sqlite3* database, const char*& text) {
  sqlite3_stmt* statement = nullptr;
  checkSqlite(database, sqlite3_prepare_v2(database, text, -1, &statement, &text));
  return {statement, sqlite3_finalize};
}

class SqliteStatement final : public PreparedStatement {
 public:
  SqliteStatement(sqlite3* database, const std::string& query) : database_(database) {
    const std::string strict = withStrictNames(query);
    const char* rest = strict.c_str();
    try {
      statement_ = compile(database, rest);
    } catch (const Failure& failure) {
      const char* asWritten = query.c_str();
      compile(database, asWritten);  // It throws too, unless only a text in double quotes is wrong.
      throw Failure(failure.code, kTextInDoubleQuotes, {failure.what()});
    }
    if (!statement_ || !sqlite3_stmt_readonly(statement_.get()) || !sqlite3_column_count(statement_.get()) ||
        compile(database, rest))
      throw Failure(DriverCode::ServerError, textId::sqlNotOneQuery);
    cells_.resize(size_t(sqlite3_column_count(statement_.get())));
  }

  void run(std::span<const Cell> parameters) override {
    reset();
    int number = 0;
    for (const Cell& parameter : parameters)
      checkSqlite(database_, bindSqliteValue(statement_.get(), ++number, parameter));
    requireValues(parameters.size());
  }
  // A statement in the middle of its rows would keep the transaction open.
  void reset() { sqlite3_reset(statement_.get()); }

  const Cell* next() override {
    const int result = sqlite3_step(statement_.get());
    if (result == SQLITE_DONE) return nullptr;
    if (result != SQLITE_ROW) checkSqlite(database_, result);
    // SQLite prepares a query again when its tables have changed, and "*" may then stand for more columns.
    cells_.resize(std::max(cells_.size(), size_t(sqlite3_data_count(statement_.get()))));
    int column = 0;
    for (Cell& cell : cells_) readSqliteValue(sqlite3_column_value(statement_.get(), column++), cell);
    return cells_.data();
  }

  size_t cellCount() const { return cells_.size(); }

  // Since this was asked last. SQLite does that when the schema has changed.
  bool wasPreparedAgain() {
    return sqlite3_stmt_status(statement_.get(), SQLITE_STMTSTATUS_REPREPARE, /*resetFlg=*/1) > 0;
  }

  // SQLite would take a parameter without a value for null.
  void requireValues(size_t count) const {
    if (size_t(sqlite3_bind_parameter_count(statement_.get())) <= count) return;
    const char* name = sqlite3_bind_parameter_name(statement_.get(), int(count) + 1);
    throw Failure(DriverCode::ServerError, textId::parameterWithoutValue, {name ? name : "?"});
  }

  // A column without a name is called by its text, as it stands in the query.
  std::vector<Column> columns(const std::string& query) const {
    const char* rest = query.c_str();
    const StatementHandle asWritten = compile(database_, rest);
    std::vector<Column> columns;
    for (int i = 0; i < int(cells_.size()); ++i)
      columns.push_back(declaredColumn(driverText(sqlite3_column_name(asWritten.get(), i)),
                                       valueText(sqlite3_column_decltype(asWritten.get(), i))));
    return columns;
  }

 private:
  sqlite3* database_;
  StatementHandle statement_{nullptr, sqlite3_finalize};
  std::vector<Cell> cells_;
};

using KeptStatements = std::map<std::string, SqliteStatement>;

// A kept statement in use. It goes back to the others afterwards.
class LentStatement final : public CountedRows {
 public:
  LentStatement(KeptStatements& others, KeptStatements::node_type statement)
      : others_(others), statement_(std::move(statement)) {}
  ~LentStatement() override {
    statement_.mapped().reset();
    others_.insert(std::move(statement_));
  }
  const Cell* next() override { return statement_.mapped().next(); }
  size_t cellCount() const override { return statement_.mapped().cellCount(); }

 private:
  KeptStatements& others_;
  KeptStatements::node_type statement_;
};

// The file to which a path leads now.
std::optional<FileNumbers> fileAt(const std::string& path) {
  struct stat status;
  if (stat(path.c_str(), &status)) return {};
  return FileNumbers(status.st_dev, status.st_ino);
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
    readSchema();
    if (std::exchange(lender_, nullptr)) openFile();  // Only a transaction keeps the lock of another.
  }

  // A file that has been deleted or replaced stays readable through its old connections.
  void begin(Access) override {
    if (hasMoved()) throw Failure(DriverCode::FileNotFound, textId::sqlNoSuchSource, {path_});
    if (++reads_ == kFewReads) execute(kResourcesForManyReads);
    threadId_ = currentThreadId();
    if (!std::exchange(isResting_, false)) checkSqlite(database_.get(), run(begin_));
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
      isResting_ = file_ && !letsWritersIn_ && holdsReadLock(database_.get()) && keepsWritersOut();
    } catch (const Failure&) {
      // Then it ends, and the next transaction tells what is wrong.
    }
    if (isResting_) clearParts();
    return isResting_;
  }

  std::unique_ptr<Rows> stream(const std::string& query, std::span<const Cell> parameters) override {
    if (!parameters.empty()) return ask(query, parameters);
    return std::make_unique<RowsAhead>(*this, start(query));
  }
  std::unique_ptr<Rows> streamDistinct(const std::string& query, const std::string& all) override {
    if (planOf(query).last != "USE TEMP B-TREE FOR DISTINCT") return nullptr;
    return std::make_unique<RowsAhead>(*this, std::make_unique<DistinctRows>(start(all)));
  }
  std::unique_ptr<Rows> streamSorted(const SortedQuery& query) override {
    const std::vector<std::string> conditions = conditionsOfParts(query);
    if (conditions.empty()) return nullptr;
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
  std::vector<Column> resultColumns(const std::string& query, size_t parameterCount) override {
    takeLock();
    const SqliteStatement statement(database_.get(), query);
    statement.requireValues(parameterCount);
    return statement.columns(query);
  }
  std::unique_ptr<PreparedStatement> prepare(const std::string& query) override {
    takeLock();
    return std::make_unique<SqliteStatement>(database_.get(), query);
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
      default: return "@ = $#";
    }
  }

  std::unique_ptr<Dialect> dialect(LetterCase letterCase) override {
    return sqliteDialect(*this, letterCase);
  }

 private:
  std::unique_ptr<Rows> ask(const std::string& query, std::span<const Cell> parameters) override {
    auto statement = prepare(query);
    statement->run(parameters);
    return statement;
  }

  void open(const std::string& name, int flags = 0) {
    sqlite3* opened = nullptr;
    const int result =
        sqlite3_open_v2(name.c_str(), &opened, SQLITE_OPEN_READONLY | SQLITE_OPEN_NOMUTEX | flags, nullptr);
    std::shared_ptr<sqlite3> database(opened, sqlite3_close_v2);
    checkSqlite(opened, result);
    sqlite3_busy_timeout(opened, use_.millisecondsToWaitForWriter);
    sqlite3_limit(opened, SQLITE_LIMIT_ATTACHED, 0);
    for (const int feature : {SQLITE_DBCONFIG_ENABLE_LOAD_EXTENSION, SQLITE_DBCONFIG_ENABLE_FTS3_TOKENIZER})
      checkSqlite(opened, sqlite3_db_config(opened, feature, 0, nullptr));
    checkSqlite(opened, addReportFunctions(opened));
    statements_.clear();
    schemaProbe_.reset();
    catalog_.clear();
    columns_.clear();
    {
      const std::lock_guard lock(partsMutex_);
      database_.swap(database);
    }
    begin_ = compileCommand("BEGIN");
    rollback_ = compileCommand("ROLLBACK");
  }

  void openFile() {
    open(path_);
    file_ = fileAt(path_);
    if (hasMoved()) file_.reset();
  }

  // The transaction keeps the lock of a reader from now on, and so the schema stays as it is. Reports open
  // the same tables again and again: what the catalog has answered before holds if the schema is the same.
  void takeLock() {
    if (hasLock_) return;
    readSchema();
    hasLock_ = true;
    if (file_ && use_.sharesLocks) sharedLock_.emplace(threadId_, *file_, lender_ ? lender_ : database_);
    if (!schemaProbe_->wasPreparedAgain()) return;
    catalog_.clear();
    columns_.clear();
  }

  // A thread of the program that waits to write lets nobody here begin to read, and waits for those who have
  // begun. So beside another read of its thread, this one does not wait for him. It needs no lock either:
  // while the other has its own, nobody can write.
  void readSchema() {
    const std::shared_ptr<sqlite3> other = lockOfThread();
    if (!other) return probeSchema();
    try {
      sqlite3_busy_timeout(database_.get(), 0);
      probeSchema();
      sqlite3_busy_timeout(database_.get(), use_.millisecondsToWaitForWriter);
      return;
    } catch (const Failure&) {
      // Somebody waits to write.
    }
    const bool isInTransaction = !sqlite3_get_autocommit(database_.get());
    const auto goOn = [&] {
      if (isInTransaction) checkSqlite(database_.get(), run(begin_));
      probeSchema();
    };
    try {
      open("file:" + percentEncoded(path_) + "?nolock=1", SQLITE_OPEN_URI);
      if (fileAt(path_) == file_) {
        goOn();
        lender_ = other;
        return;
      }
    } catch (const Failure&) {
      // In WAL mode nobody reads without locks.
    }
    openFile();
    goOn();
  }

  std::shared_ptr<sqlite3> lockOfThread() const {
    if (!file_ || !use_.sharesLocks || lender_) return nullptr;
    const auto lock = std::static_pointer_cast<sqlite3>(ThreadLock::Find(threadId_, *file_));
    return lock && holdsReadLock(lock.get()) ? lock : nullptr;
  }

  void probeSchema() {
    const bool isFirst = !schemaProbe_;
    if (isFirst) schemaProbe_ = std::make_unique<SqliteStatement>(database_.get(), kSchemaProbe);
    schemaProbe_->run({});
    schemaProbe_->next();
    schemaProbe_->reset();
    if (isFirst) execute(use_.resources);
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
    const SharedQuery shared(query);
    if (statements_.size() >= kMostKeptStatements) statements_.clear();
    auto kept = statements_.try_emplace(shared.text, database_.get(), shared.text).first;
    kept->second.run(shared.values);
    return std::make_unique<LentStatement>(statements_, statements_.extract(kept));
  }

  // What SQLite does first and last for a query, in its words.
  struct Plan {
    std::string first, last;
  };
  const Plan& planOf(const std::string& query) {
    const SharedQuery shared(query);
    if (const auto known = plans_.find(shared.text); known != plans_.end()) return known->second;
    constexpr size_t kWords = 3;  // the column that has them
    const auto steps = ask("EXPLAIN QUERY PLAN " + shared.text, shared.values);
    Plan plan;
    while (const Cell* cells = steps->next()) {
      plan.last = cells[kWords].bytes;
      if (plan.first.empty()) plan.first = plan.last;
    }
    if (plans_.size() >= kMostKeptStatements) plans_.clear();
    return plans_[shared.text] = plan;
  }

  // ---- Sorting in parts

  // Conditions that divide the rows of the query. None when it would not gain by that.
  std::vector<std::string> conditionsOfParts(const SortedQuery& query) {
    // Asked once, since the system reads a file to answer.
    static const bool hasProcessors = std::thread::hardware_concurrency() >= kParts;
    if (!file_ || !hasProcessors) return {};
    const auto canBeLarge = [&](const SortedQuery::RowNumber& one) {
      const RowNumbers& numbers = numbersOf(one);
      return uint64_t(numbers.last) - uint64_t(numbers.first) >= kRowsWorthParts;
    };
    if (std::ranges::none_of(query.rowNumbers, canBeLarge)) return {};
    const Plan& plan = planOf(query.text);
    if (plan.last != "USE TEMP B-TREE FOR ORDER BY") return {};  // An index gives the order.
    // SQLite says only this of a table that it reads from its first row to its last.
    const auto scanned = std::ranges::find_if(query.rowNumbers, [&](const SortedQuery::RowNumber& one) {
      return plan.first == "SCAN " + one.alias;
    });
    if (scanned == query.rowNumbers.end() || !canBeLarge(*scanned) || !isLarge(*scanned) ||
        !keepsWritersOut())
      return {};

    const int64_t first = numbersOf(*scanned).first, last = numbersOf(*scanned).last;
    const auto start = [&](unsigned part) {
      return std::to_string(int64_t(uint64_t(first) + (uint64_t(last) - uint64_t(first)) / kParts * part));
    };
    std::vector<std::string> conditions = {scanned->column + " < " + start(1)};
    for (unsigned part = 1; part + 1 < kParts; ++part)
      conditions.push_back(scanned->column + " >= " + start(part) + " AND " + scanned->column + " < " +
                           start(part + 1));
    conditions.push_back(scanned->column + " >= " + start(kParts - 1));
    return conditions;
  }

  static std::string fromTableOf(const SortedQuery::RowNumber& one) {
    return " FROM " + one.table + " AS " + quoteName(one.alias);
  }

  struct RowNumbers {
    int64_t first = 0, last = 0;
    std::optional<bool> isLarge = {};  // once it was asked
  };
  // Out of date they do no harm: the conditions reach beyond them, and a table that has grown large is only
  // sorted more slowly.
  RowNumbers& numbersOf(const SortedQuery::RowNumber& one) {
    if (const auto known = rowNumbers_.find(one.table); known != rowNumbers_.end()) return known->second;
    const auto end = [&](const char* function) {
      return "(SELECT " + (function + ('(' + one.column)) + ')' + fromTableOf(one) + ')';
    };
    const auto answer = ask("SELECT " + end("min") + ", " + end("max"), {});
    const Cell* cells = answer->next();
    return rowNumbers_[one.table] = {cells[0].integer, cells[1].integer};
  }

  // The numbers alone do not tell that: they can have wide gaps.
  bool isLarge(const SortedQuery::RowNumber& one) {
    std::optional<bool>& known = numbersOf(one).isLarge;
    if (!known) {
      const std::string lastNeeded = std::to_string(kRowsWorthParts - 1);
      known = ask("SELECT 1" + fromTableOf(one) + " LIMIT 1 OFFSET " + lastNeeded, {})->next() != nullptr;
    }
    return *known;
  }

  // Whether nobody can change the file before this transaction ends. Then all connections read the same.
  bool keepsWritersOut() {
    if (!keepsWritersOut_) {
      takeLock();
      const StatementHandle mode = compileCommand("PRAGMA journal_mode");
      keepsWritersOut_ =
          sqlite3_step(mode.get()) == SQLITE_ROW &&
          valueText(reinterpret_cast<const char*>(sqlite3_column_text(mode.get(), 0))) != "wal";
      letsWritersIn_ = !*keepsWritersOut_;
    }
    return *keepsWritersOut_;
  }

  bool hasMoved() {
    int hasMoved = 0;
    sqlite3_file_control(database_.get(), "main", SQLITE_FCNTL_HAS_MOVED, &hasMoved);
    return hasMoved != 0;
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

  StatementHandle compileCommand(const char* command) { return compile(database_.get(), command); }

  static int run(const StatementHandle& command) {
    sqlite3_step(command.get());
    return sqlite3_reset(command.get());  // It answers how the step has ended.
  }

  void execute(const char* statement) {
    checkSqlite(database_.get(), sqlite3_exec(database_.get(), statement, nullptr, nullptr, nullptr));
  }

  const ConnectionUse use_;
  const std::string path_;  // empty for a database in memory
  std::optional<FileNumbers> file_;
  uint32_t threadId_ = currentThreadId();  // The present transaction belongs to it.
  std::shared_ptr<sqlite3> lender_;        // has the lock under which this one reads, if that is not its own
  std::shared_ptr<sqlite3> database_;
  StatementHandle begin_{nullptr, sqlite3_finalize}, rollback_{nullptr, sqlite3_finalize};
  KeptStatements statements_;
  int reads_ = 0;
  bool isResting_ = false;
  bool letsWritersIn_ = false;           // when that was asked last
  std::optional<bool> keepsWritersOut_;  // the present transaction, once that was asked
  bool hasLock_ = false;                 // also the present transaction
  std::optional<ThreadLock> sharedLock_;
  std::map<std::string, RowNumbers> rowNumbers_;  // by table
  std::map<std::string, Plan> plans_;             // by query
  std::mutex partsMutex_;                         // also for who interrupts the database
  std::vector<std::unique_ptr<SqliteConnection>> parts_;
  std::unique_ptr<SqliteStatement> schemaProbe_;
  std::map<std::pair<std::string, std::vector<std::string>>, CatalogRows> catalog_;
  std::map<std::string, std::vector<Column>> columns_;  // by table
};

}  // namespace

void checkSqlite(sqlite3* database, int result) {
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
  if (result != SQLITE_OK) throw Failure(codeOf(), sqlite3_errmsg(database));
}

int bindSqliteValue(sqlite3_stmt* statement, int number, const Cell& cell) {
  CellTextRoom room;
  switch (cell.kind) {
    case CellKind::Null: return sqlite3_bind_null(statement, number);
    case CellKind::Boolean:
    case CellKind::Decimal:
      if (cell.scale == 0) return sqlite3_bind_int64(statement, number, cell.integer);
      return sqlite3_bind_double(statement, number, *movePoint(cell, 0));
    case CellKind::Real: return sqlite3_bind_double(statement, number, cell.real);
    case CellKind::Bytes:
      return sqlite3_bind_blob64(statement, number, cell.bytes.data(), cell.bytes.size(), SQLITE_TRANSIENT);
    default:
      const std::string_view text = textOf(cell, room);
      return sqlite3_bind_text64(statement, number, text.empty() ? "" : text.data(), text.size(),
                                 SQLITE_TRANSIENT, SQLITE_UTF8);
  }
}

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
  } catch (const Failure& failure) {
    throw Failure(failure.code, textId::sqlCannotOpenFile, {path, failure.what()});
  }
}

}  // namespace vr::sql
