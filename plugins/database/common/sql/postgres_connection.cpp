#include "plugins/database/common/sql/postgres_connection.h"

#include <fcntl.h>
#include <iconv.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>
#include <tuple>

#include "framework/base/text.h"
#include "platform/base/text.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/own_reads.h"
#include "plugins/database/common/sql/postgres_dialect.h"
#include "plugins/database/common/sql/postgres_log_on.h"
#include "plugins/database/common/sql/postgres_rows.h"
#include "plugins/database/common/sql/postgres_values.h"

namespace vr::sql {
namespace {

// Each read asks for its tables, so the server must plan this quickly: subqueries cost it less than joins and
// functions like obj_description, and `tables` does the rest. Of the relkinds, 'r', 'p' and 'f' are tables,
// 'v' and 'm' views.
constexpr char kPostgresTables[] = R"(
  SELECT (SELECT nspname FROM pg_namespace WHERE oid = relnamespace), relname,
         (SELECT description FROM pg_description
          WHERE objoid = c.oid AND classoid = 'pg_class'::regclass AND objsubid = 0),
         (relkind IN ('v', 'm'))::int, 0, (NOT pg_table_is_visible(oid))::int,
         (relkind = 'r' AND has_table_privilege(oid, 'SELECT'))::int
  FROM pg_class c WHERE relkind IN ('r', 'p', 'f', 'v', 'm') AND relpersistence <> 't'
    AND ($1 = '' OR right(lower($1), length(relname)) = lower(relname::text COLLATE "default")))";

// A row for each parameter of each function whose result and parameters have known types. Of the typtypes,
// 'p' is a pseudo-type, 'c' the type of a row and 'd' a domain. A location that names the types still finds
// the function when no other one shares its name any more. It may have been written for another search path:
// `types` has schemas where they are needed now, `qualified` always, `bare` never.
constexpr char kPostgresProcedures[] = R"(
  SELECT nspname,
         proname || CASE WHEN right($1, length(types)) = types THEN types
                         WHEN right($1, length(qualified)) = qualified THEN qualified
                         WHEN right($1, length(bare)) = bare AND alike = 1 THEN bare
                         WHEN namesakes > 1 THEN types ELSE '' END,
         obj_description(f.id, 'pg_proc'), (nspname IN ('pg_catalog', 'information_schema'))::int,
         (NOT pg_function_is_visible(f.id))::int, proname, (provolatile = 'v')::int,
         a.name, format_type(a.type, -1), (CASE t.typtype WHEN 'd' THEN t.typbasetype ELSE t.oid END)::bigint,
         (namesakes > 1 AND f.id::bigint = oldest)::int
  FROM (
    SELECT p.oid AS id, nspname, proname, provolatile, proargtypes, proallargtypes, proargmodes, proargnames,
           '(' || oidvectortypes(proargtypes) || ')' AS types,
           count(*) OVER (PARTITION BY pronamespace, proname) AS namesakes,
           min(p.oid::bigint) OVER (PARTITION BY pronamespace, proname) AS oldest,
           qualified, bare, count(*) OVER (PARTITION BY pronamespace, proname, bare) AS alike
    FROM pg_proc p JOIN pg_namespace n ON n.oid = pronamespace JOIN pg_type r ON r.oid = prorettype
      CROSS JOIN LATERAL (
        SELECT '(' || replace(array_to_string(object_args, ', '), 'pg_catalog.', '') || ')' AS qualified
        FROM pg_identify_object_as_address('pg_proc'::regclass, p.oid, 0)) q
      CROSS JOIN LATERAL regexp_replace(qualified, '("[^"]*"|[^ ,("]+)[.]', '', 'g') AS bare
    WHERE prokind = 'f' AND provariadic = 0 AND (proretset OR r.typtype = 'c' OR proallargtypes IS NOT NULL)
      AND (r.typtype <> 'p' OR (r.typname = 'record' AND proallargtypes IS NOT NULL))
      AND NOT EXISTS (SELECT 1 FROM pg_type WHERE oid = ANY (proargtypes) AND typtype = 'p')
      AND ($1 = '' OR strpos(lower($1), lower(proname::text COLLATE "default")) > 0)) f
    LEFT JOIN LATERAL (
      SELECT * FROM unnest(coalesce(proallargtypes, proargtypes::oid[]), proargmodes, proargnames)
        WITH ORDINALITY AS a(type, mode, name, position)
      WHERE coalesce(mode, 'i') IN ('i', 'b')) a ON true
    LEFT JOIN pg_type t ON t.oid = a.type
  ORDER BY 1, 2, a.position)";

// In the order in which they are liked: the first two change letters one by one, as the engine does, and are
// faster.
constexpr char kLikedCollations[] = "'pg_c_utf8', 'C.utf8', 'und-x-icu'";
constexpr char kTurkishCollation[] = "'tr-x-icu'";  // "i" and "I" are two letters, each with its own capital.

std::string firstCollationOf(const std::string& names) {
  return "SELECT collname FROM unnest(ARRAY[" + names + R"(]) WITH ORDINALITY AS liked(name, position)
    JOIN pg_collation ON collname = name::name AND collnamespace = 'pg_catalog'::regnamespace
  WHERE getdatabaseencoding() = 'UTF8' AND to_regproc('pg_catalog.normalize') IS NOT NULL ORDER BY position)";
}

// What the description of a result does not tell of its columns. Foreign tables, and those that inherit, can
// have nulls where the table itself allows none.
constexpr char kPostgresColumns[] = R"(
  SELECT attname,
         (SELECT description FROM pg_description
          WHERE objoid = attrelid AND classoid = 'pg_class'::regclass AND objsubid = attnum),
         (SELECT collisdeterministic::int FROM pg_collation WHERE oid = attcollation),
         (attnotnull AND (SELECT relkind = 'r' AND NOT relhassubclass FROM pg_class WHERE oid = attrelid))::int,
         has_column_privilege(attrelid, attnum, 'SELECT')::int
  FROM pg_attribute WHERE attrelid = $1::regclass AND attnum > 0 AND NOT attisdropped)";

// The lowest bit of an indoption says that the column descends.
constexpr char kPostgresIndexes[] = R"(
  SELECT relname, attname, indisunique::int, indoption[position] & 1
  FROM pg_index JOIN pg_class i ON i.oid = indexrelid
    CROSS JOIN generate_series(0, indnkeyatts - 1) AS position
    JOIN pg_attribute ON attrelid = indrelid AND attnum = indkey[position]
  WHERE indrelid = $1::regclass AND indisvalid AND indexprs IS NULL AND indpred IS NULL
  ORDER BY NOT indisprimary, relname, position)";

constexpr char kPostgresForeignKeys[] = R"(
  SELECT k.oid::text, fs.nspname || '.' || ft.relname, f.attname, ts.nspname || '.' || tt.relname, t.attname
  FROM pg_constraint k CROSS JOIN generate_subscripts(conkey, 1) AS position
    JOIN pg_attribute f ON f.attrelid = conrelid AND f.attnum = conkey[position]
    JOIN pg_attribute t ON t.attrelid = confrelid AND t.attnum = confkey[position]
    JOIN pg_class ft ON ft.oid = conrelid JOIN pg_namespace fs ON fs.oid = ft.relnamespace
    JOIN pg_class tt ON tt.oid = confrelid JOIN pg_namespace ts ON ts.oid = tt.relnamespace
  WHERE contype = 'f' AND ($1 = '' OR conrelid = to_regclass($1)) AND ($2 = '' OR confrelid = to_regclass($2))
  ORDER BY conname, k.oid, position)";

// Characters that the system converts to an Asian encoding, some of them to others that look alike.
// PostgreSQL refuses them, and with them the whole read.
constexpr std::pair<std::string_view, std::u32string_view> kLackingInAsian[] = {
    {"EUC_JP", U"¢£¥¬—‖‾−〜"}, {"EUC_KR", U"₩"}, {"EUC_TW", U"亠冫勹"}, {"EUC_CN", U""}};

// The encoding of a database, by PostgreSQL's name for it.
class Encoding {
 public:
  explicit Encoding(std::string name)
      : holdsAnyBytes_(name == "SQL_ASCII"), isConverted_(name != "UTF8" && !holdsAnyBytes_) {
    if (!isConverted_) return;
    for (const auto& [asian, lacking] : kLackingInAsian)
      if (name == asian) lackingInAsian_ = lacking;
    if (name.starts_with("WIN")) name.replace(0, 3, "CP");
    std::ranges::replace(name, '_', '-');
    if (name == "EUC-JP") name = "EUC-JP-MS";  // PostgreSQL's has "㈱" and "－" too.
    converter_ = iconv_open(name.c_str(), "UTF-8");
  }
  Encoding(const Encoding&) = delete;
  ~Encoding() {
    if (isKnown()) iconv_close(converter_);
  }

  bool holdsAnyBytes() const { return holdsAnyBytes_; }
  bool isConverted() const { return isConverted_; }  // when the server sends a text
  // Of an encoding that the system does not know, only the server can tell.
  bool canHold(std::string_view text) {
    if (!isKnown()) return true;
    if (lackingInAsian_)
      for (size_t at = 0; at < text.size();)
        if (isLackingInAsian(nextCharacter(text, at))) return false;
    std::string from(text), to(4 * text.size() + 16, '\0');
    char *next = from.data(), *end = to.data();
    size_t left = from.size(), room = to.size();
    iconv(converter_, nullptr, nullptr, nullptr, nullptr);
    if (iconv(converter_, &next, &left, &end, &room) == size_t(-1)) return false;
    // The system writes a letter that Vietnamese or Hebrew encodings lack as one with an accent behind it.
    return lackingInAsian_ || size_t(end - to.data()) == characterCount(text);
  }

 private:
  // None of them has control characters behind ASCII, or private ones.
  bool isLackingInAsian(char32_t c) const {
    return (c >= 0x80 && c < 0xA0) || (c >= 0xE000 && c < 0xF900) ||
           lackingInAsian_->find(c) != lackingInAsian_->npos;
  }
  bool isKnown() const { return converter_ != iconv_t(-1); }
  bool holdsAnyBytes_, isConverted_;
  std::optional<std::u32string_view> lackingInAsian_;  // null for encodings with a byte for each character
  iconv_t converter_ = iconv_t(-1);
};

// Asks the server to end a statement. Else it would work on for a program that is gone.
class CancelRequest {
 public:
  explicit CancelRequest(PGconn* of) : request_(PQgetCancel(of), PQfreeCancel) {}

  // Does nothing while an earlier call is under way. The request takes a connection of its own, for which
  // libpq has no time limit. So nobody waits for its end.
  static void send(const std::shared_ptr<CancelRequest>& request) noexcept {
    if (request->isUnderWay_.exchange(true)) return;
    try {
      std::thread([request] {
        char ignoredReason[256];
        PQcancel(request->request_.get(), ignoredReason, sizeof ignoredReason);
        request->noteEnd();
      }).detach();
    } catch (const std::exception&) {
      request->noteEnd();
    }
  }

  // Gives the request time to reach the server: the program may end next, and its threads with it.
  void waitAWhile() {
    constexpr std::chrono::milliseconds kLongest(500);
    std::unique_lock lock(mutex_);
    ended_.wait_for(lock, kLongest, [this] { return !isUnderWay_; });
  }

 private:
  void noteEnd() {
    const std::lock_guard lock(mutex_);
    isUnderWay_ = false;
    ended_.notify_all();
  }

  const std::unique_ptr<PGcancel, decltype(&PQfreeCancel)> request_;
  std::atomic<bool> isUnderWay_ = false;
  std::mutex mutex_;
  std::condition_variable ended_;
};

class PostgresConnection final : public Connection {
 public:
  explicit PostgresConnection(const DataSource& source)
      : connection_(logOnToPostgres(source)), own_(handle(), source), encoding_(encodingOf(handle())) {
    // Else the server refuses all that is not UTF-8.
    if (encoding_.holdsAnyBytes()) executeOnPostgres(handle(), "SET client_encoding = SQL_ASCII");
    // Reports read all rows, so the plan need not hurry with the first ones.
    executeOnPostgres(handle(), "SET cursor_tuple_fraction = 1");
    // Else a read of a large table begins where another one is, or was when it stopped.
    executeOnPostgres(handle(), "SET synchronize_seqscans = off");
    // The dialect takes a binary number by its text. A database may ask for one that is cut to 15 digits;
    // servers before version 12 have no exact and short one.
    constexpr int kVersionWithShortestTexts = 120'000;
    if (PQserverVersion(handle()) >= kVersionWithShortestTexts)
      executeOnPostgres(handle(), "SET extra_float_digits = 1");
    cancel_ = std::make_shared<CancelRequest>(handle());
    socket_ = fcntl(PQsocket(handle()), F_DUPFD_CLOEXEC, 0);
  }
  ~PostgresConnection() override {
    if (isOutdated()) leaveToParent();
    close(socket_);
  }

  // A forked child has a copy of each connection of its parent, who goes on using them.
  bool isOutdated() const override { return process_ != getpid(); }

  // Where the server allows the user no writing, a plain transaction cannot write either.
  void begin(Access access) override {
    while (PGresult* answer = PQgetResult(handle())) PQclear(answer);  // to `end`
    executeOnPostgres(handle(), access == Access::ReadOnly ? "BEGIN READ ONLY" : "BEGIN");
  }
  void commit() override { executeOnPostgres(handle(), "COMMIT"); }

  void interrupt() noexcept override {
    wasInterrupted_ = true;
    CancelRequest::send(cancel_);
  }
  void hangUp() noexcept override { shutdown(socket_, SHUT_RDWR); }

  bool end() noexcept override {
    if (isOutdated()) return false;
    // To wait for a batch that nobody wants can take longer than to log on again.
    if (!wasInterrupted_ && !takeWhatHasCome()) interrupt();
    if (wasInterrupted_) {
      cancel_->waitAWhile();
      return false;  // The request may still be on its way, and hit the next statement.
    }
    return PQsendQuery(handle(), "ROLLBACK");  // Nobody need wait for the answer.
  }

  std::unique_ptr<Rows> stream(const std::string& query, std::span<const Cell> parameters) override {
    return streamFromPostgres(handle(), query, parameters);
  }
  // Such a statement lasts until its last row is taken. So a time limit for statements would end the report
  // of somebody who reads its pages, or prints it slowly. A cursor has that time for each batch, but one
  // process does all its work, which may then take too long.
  std::unique_ptr<Rows> streamReduced(const std::string& query) override {
    return hasTimeLimit() && !findsFewTogether(query) ? stream(query, {})
                                                      : receiveFromPostgres(handle(), query);
  }
  // Indexes, several processes and the sorting mix the rows. The whole table comes in order, unless the
  // server reads an index that has all columns instead. None has the rows' places, and no row is at (0,0).
  std::string inTableOrder(const std::string& query, const Table& table, RowsOf rows) override {
    if (!table.tellsPlaces) return query;
    if (rows == RowsOf::WholeTable) return query + " WHERE ctid <> '(0,0)'";
    if (rows == RowsOf::Selection && readsFromEndToEnd(query)) return query;
    return query + (rows == RowsOf::Sorting ? ", " : " ORDER BY ") + "tableoid, ctid";
  }
  std::vector<Column> resultColumns(const std::string& query, size_t parameterCount) override {
    return describeOnPostgres(handle(), query, parameterCount);
  }
  std::unique_ptr<PreparedStatement> prepare(const std::string& query) override {
    return prepareOnPostgres(handle(), query);
  }

  bool hasSchemas() const override { return true; }
  bool isSchema(const std::string& name) override {
    return !catalogRows("SELECT 1 FROM pg_namespace WHERE lower(nspname) = lower($1::name)", 1, {name})
                .empty();
  }
  std::vector<Table> tables(const std::string& location) override {
    std::vector<Table> found = readTables(kPostgresTables, {location});
    for (Table& table : found)
      table.isSystem = table.schema == "pg_catalog" || table.schema == "information_schema";
    std::ranges::sort(found, {}, [](const Table& table) { return std::tie(table.schema, table.name); });
    return found;
  }

  std::vector<Table> procedures(const std::string& location) override {
    std::vector<Table> found;
    for (const auto& row : catalogRows(kPostgresProcedures, 11, {location})) {
      if (found.empty() || found.back().schema != row[0] || found.back().name != row[1])
        found.push_back({.schema = row[0],
                         .name = row[1],
                         .comment = row[2],
                         .isSystem = row[3] == "1",
                         .needsSchema = row[4] == "1",
                         .function = row[5],
                         .mayWrite = row[6] == "1",
                         .isOldestNamesake = row[10] == "1"});
      // A function without parameters has one row, which names no type.
      if (row[8].empty()) continue;
      std::vector<Parameter>& parameters = found.back().parameters;
      Column typed;
      setPostgresType(typed, uint32_t(std::stoul(row[9])), /*modifier=*/-1);
      parameters.push_back(
          {row[7].empty() ? '$' + std::to_string(parameters.size() + 1) : row[7], row[8], typed.kind});
    }
    return found;
  }

  // The description of a result names the type that a domain is based on.
  std::vector<Column> columns(const Table& table) override {
    return resultColumns("SELECT * FROM " + sourceOf(table) + " AS result", 0);
  }
  void describeColumns(const Table& table, std::vector<Column>& columns) override {
    if (table.isProcedure() || table.isQuery()) return;
    for (const auto& row : catalogRows(kPostgresColumns, 5, {quoteTable(table)}))
      if (const auto column = std::ranges::find(columns, row[0], &Column::name); column != columns.end()) {
        column->comment = row[1];
        column->equalsByBytes = row[2] == "1";
        column->isNeverNull = row[3] == "1";
        column->mayBeRead = row[4] == "1";
      }
  }

  // Of no row, the server tells the rules but reads nothing. With LIMIT 0 it would still compile the work of
  // a view, for some 0.4 seconds, and with constants for arguments it might run a procedure.
  std::string collationOf(const Table& table, const std::string& column) override {
    const std::vector<std::string> arguments(table.parameters.size(), "current_setting('', true)");
    const std::string one =
        "SELECT " + quoteName(column) + " FROM " + sourceOf(table, arguments) + " AS result WHERE false";
    auto known = collationsOfColumns_.find(one);
    if (known == collationsOfColumns_.end()) {
      const std::string collation = catalogRows("SELECT pg_collation_for((" + one + "))", 1)[0][0];
      known = collationsOfColumns_.emplace(one, collation == "\"default\"" ? "" : collation).first;
    }
    return known->second;
  }

  std::vector<IndexColumn> indexColumns(const Table& table) override {
    return readIndexColumns(kPostgresIndexes, {quoteTable(table)});
  }

  std::vector<ForeignKeyColumn> foreignKeyColumns(const Table* from, const Table* to) override {
    return readForeignKeyColumns(kPostgresForeignKeys,
                                 {from ? quoteTable(*from) : "", to ? quoteTable(*to) : ""});
  }

  std::string quoteValue(std::string_view text) override {
    const std::unique_ptr<char, decltype(&PQfreemem)> quoted(
        PQescapeLiteral(handle(), std::string(text).c_str(), text.size()), PQfreemem);
    if (!quoted || text.find('\0') != text.npos) throw Failure(DriverCode::Failed, textId::sqlBadText);
    return quoted.get();
  }

  std::string bytesOf(const std::string& text) const override {
    // The database takes each byte for a character. In UTF-8 those of code page 1252 get two or three.
    // Where it is older than its server, it may take "\" in plain quotes for the beginning of an escape.
    if (encoding_.holdsAnyBytes())
      return Connection::bytesOf(
          "CASE WHEN " + text +
          R"( ~ E'^([\\u0001-\\u007f]|[\\u00c2-\\u00df][\\u0080-\\u00bf]|)"
          R"([\\u00e0-\\u00ef][\\u0080-\\u00bf]{2}|[\\u00f0-\\u00f4][\\u0080-\\u00bf]{3})*$' THEN )" +
          text + " ELSE regexp_replace(regexp_replace(" + text +
          R"(, E'[\\u0080-\\u009f]', '...', 'g'), E'[\\u00a0-\\u00ff]', '..', 'g') END)");
    return Connection::bytesOf(encoding_.isConverted() ? "convert_to(" + text + ", 'UTF8')" : text);
  }
  bool canHold(std::string_view text) override { return encoding_.canHold(text); }

  std::string_view keyCondition(ColumnKind kind) const override {
    switch (kind) {
      case ColumnKind::Int16:
      case ColumnKind::Int32: return "@ = $#::bigint";
      case ColumnKind::Date: return "@ >= $#::date AND @ < $#::date + 1";
      case ColumnKind::Time: return "@ BETWEEN $#::time AND $#::time + interval '0.999999 seconds'";
      case ColumnKind::Timestamp: return "@ >= $#::timestamp AND @ < $#::timestamp + interval '1 second'";
      default: return "@ = $#";
    }
  }

  std::unique_ptr<Dialect> dialect(LetterCase letterCase) override {
    const std::string& usual = collationOf(Usual);
    const bool isTurkish = QMStrCmpI("i", "I") != 0;  // by the rules of the user's region
    return postgresDialect(*this, letterCase, isTurkish ? collationOf(Turkish) : usual, usual);
  }

 private:
  enum LetterPairs { Usual, Turkish };

  // Whether a statement may last for a limited time only, and a transaction rest for as long between two. The
  // view of all settings is slow, and most servers have no limit.
  bool hasTimeLimit() {
    constexpr char kMayRestAsLong[] = R"(
      SELECT min((rest.setting::int = 0 OR rest.setting::int >= statement.setting::int)::int)
      FROM pg_settings statement, pg_settings rest
      WHERE statement.name = 'statement_timeout' AND rest.name = 'idle_in_transaction_session_timeout')";
    if (!hasTimeLimit_)
      hasTimeLimit_ = catalogRows("SHOW statement_timeout", 1)[0][0] != "0" &&
                      catalogRows(kMayRestAsLong, 1)[0][0] != "0";
    return *hasTimeLimit_;
  }

  // Whether the server has ended its statement.
  bool takeWhatHasCome() {
    PQconsumeInput(handle());
    while (PQtransactionStatus(handle()) == PQTRANS_ACTIVE) {
      if (PQisBusy(handle())) return false;
      PQclear(PQgetResult(handle()));
    }
    return true;
  }

  CatalogRows planOf(const std::string& query) { return catalogRows("EXPLAIN " + query, 1); }
  // Then the rows come in order, and the first one at once. To sort many takes a while.
  bool readsFromEndToEnd(const std::string& query) { return planOf(query)[0][0].starts_with("Seq Scan"); }
  // Whether several processes share the work, and the connection can hold all rows until somebody takes them.
  bool findsFewTogether(const std::string& query) {
    constexpr long kBytesOnTheWay = 1 << 17;
    const CatalogRows plan = planOf(query);
    long rows = 0, width = 0;
    const size_t size = std::min(plan[0][0].rfind("rows="), plan[0][0].size());
    return std::sscanf(plan[0][0].c_str() + size, "rows=%ld width=%ld", &rows, &width) == 2 &&
           rows < kBytesOnTheWay / std::max(width, 1L) && std::ranges::any_of(plan, [](const auto& line) {
             return line[0].find("Workers Planned: ") != std::string::npos;
           });
  }

  // Else libpq would tell the server that the session ends.
  void leaveToParent() const {
    const int unconnected = socket(AF_UNIX, SOCK_STREAM, 0);
    dup2(unconnected, PQsocket(handle()));
    close(unconnected);
  }

  PGconn* handle() const { return connection_.get(); }
  static std::string encodingOf(PGconn* connection) {
    const char* const name = PQparameterStatus(connection, "server_encoding");
    return name ? name : "UTF8";
  }

  const std::string& collationOf(LetterPairs pairs) {
    std::optional<std::string>& collation = unicodeCollations_[pairs];
    if (!collation) {
      const auto rows =
          catalogRows(firstCollationOf(pairs == Turkish ? kTurkishCollation : kLikedCollations), 1);
      collation = rows.empty() ? "" : rows[0][0];
    }
    return *collation;
  }

  std::unique_ptr<Rows> ask(const std::string& query, std::span<const Cell> parameters) override {
    return askPostgres(handle(), query, parameters);
  }

  const pid_t process_ = getpid();
  PostgresHandle connection_;
  OwnConnection own_;
  Encoding encoding_;
  std::shared_ptr<CancelRequest> cancel_;
  int socket_ = -1;  // A duplicate. libpq may close its own at any time, and another file gets the number.
  std::atomic<bool> wasInterrupted_ = false;
  std::optional<bool> hasTimeLimit_;  // once that was asked
  std::optional<std::string> unicodeCollations_[2];
  std::map<std::string, std::string> collationsOfColumns_;  // by the query of such a column
};

}  // namespace

std::unique_ptr<Connection> openPostgres(const DataSource& source) {
  return std::make_unique<PostgresConnection>(source);
}

}  // namespace vr::sql
