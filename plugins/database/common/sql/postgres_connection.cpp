#include "plugins/database/common/sql/postgres_connection.h"

#include <poll.h>

#include <cerrno>

#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/postgres_rows.h"
#include "plugins/database/common/sql/postgres_values.h"

namespace vr::sql {
namespace {

constexpr int kMillisecondsToWaitForServer = 20'000;

constexpr char kPostgresTables[] = R"(
  SELECT nspname, relname, obj_description(c.oid, 'pg_class'), (relkind IN ('v', 'm'))::int,
         (nspname IN ('pg_catalog', 'information_schema'))::int, (NOT pg_table_is_visible(c.oid))::int
  FROM pg_class c JOIN pg_namespace n ON n.oid = relnamespace
  WHERE relkind IN ('r', 'p', 'f', 'v', 'm') AND relpersistence <> 't'
    AND ($1 = '' OR right(lower($1), length(relname)) = lower(relname::text COLLATE "default"))
  ORDER BY nspname, relname)";

// A domain counts as the type that it is based on.
constexpr char kPostgresColumns[] = R"(
  WITH RECURSIVE c(number, name, type, modifier) AS (
    SELECT attnum, attname, atttypid, atttypmod FROM pg_attribute
    WHERE attrelid = $1::regclass AND attnum > 0 AND NOT attisdropped
    UNION ALL
    SELECT number, name, typbasetype, typtypmod FROM c JOIN pg_type t ON t.oid = type WHERE typtype = 'd')
  SELECT name, col_description($1::regclass, number), type::bigint, modifier FROM c
  WHERE (SELECT typtype FROM pg_type t WHERE t.oid = type) <> 'd' ORDER BY number)";

constexpr char kPostgresIndexes[] = R"(
  SELECT relname, attname, indisunique::int, indoption[position] & 1
  FROM pg_index JOIN pg_class i ON i.oid = indexrelid
    CROSS JOIN generate_series(0, indnkeyatts - 1) AS position
    JOIN pg_attribute ON attrelid = indrelid AND attnum = indkey[position]
  WHERE indrelid = $1::regclass AND indisvalid AND indexprs IS NULL AND indpred IS NULL
  ORDER BY NOT indisprimary, relname, position)";

constexpr char kPostgresForeignKeys[] = R"(
  SELECT conname, f.attname, t.attname
  FROM pg_constraint CROSS JOIN generate_subscripts(conkey, 1) AS position
    JOIN pg_attribute f ON f.attrelid = conrelid AND f.attnum = conkey[position]
    JOIN pg_attribute t ON t.attrelid = confrelid AND t.attnum = confkey[position]
  WHERE contype = 'f' AND conrelid = $1::regclass AND confrelid = $2::regclass
  ORDER BY conname, position)";

class PostgresConnection final : public Connection {
 public:
  explicit PostgresConnection(const DataSource& source) {
    // Each value is given apart, and the database's name is not expanded: none can bring another key along.
    const char* const keys[] = {"host", "port",     "sslmode",         "dbname",
                                "user", "password", "client_encoding", nullptr};
    const char* const values[] = {source.server.c_str(),
                                  source.port.c_str(),
                                  source.sslMode.c_str(),
                                  source.database.c_str(),
                                  source.user.c_str(),
                                  source.password.c_str(),
                                  "UTF8",
                                  nullptr};
    connection_.reset(PQconnectStartParams(keys, values, /*expand_dbname=*/0));
    if (!connection_) throw std::bad_alloc();
    PQsetNoticeProcessor(
        handle(), [](void*, const char*) {}, nullptr);
    // Only this form of a refusal holds its code, which is the same in every language.
    PQsetErrorVerbosity(handle(), PQERRORS_VERBOSE);
    completeLogOn();
    PQsetErrorVerbosity(handle(), PQERRORS_TERSE);
    // Reports read all rows, so the plan need not hurry with the first ones.
    executeOnPostgres(handle(), "SET cursor_tuple_fraction = 1");
  }

  void begin() override { executeOnPostgres(handle(), "BEGIN READ ONLY"); }

  bool end() noexcept override {
    // To wait for a batch that nobody wants can take longer than to log on again.
    if (PQtransactionStatus(handle()) == PQTRANS_ACTIVE) return false;
    PQclear(PQexec(handle(), "ROLLBACK"));
    return PQtransactionStatus(handle()) == PQTRANS_IDLE;
  }

  std::unique_ptr<Rows> stream(const std::string& query) override {
    return streamFromPostgres(handle(), query);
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
    return readTables(kPostgresTables, {location});
  }

  std::vector<Column> columns(const Table& table) override {
    std::vector<Column> columns;
    for (const auto& row : catalogRows(kPostgresColumns, 4, {quoteTable(table)})) {
      columns.push_back({.name = row[0], .comment = row[1]});
      setPostgresType(columns.back(), uint32_t(std::stoul(row[2])), std::stoi(row[3]));
    }
    return columns;
  }

  std::vector<IndexColumn> indexColumns(const Table& table) override {
    return readIndexColumns(kPostgresIndexes, {quoteTable(table)});
  }

  std::vector<ForeignKeyColumn> foreignKeyColumns(const Table& from, const Table& to) override {
    return readForeignKeyColumns(kPostgresForeignKeys, {quoteTable(from), quoteTable(to)});
  }

  std::string quoteValue(std::string_view text) override {
    const std::unique_ptr<char, decltype(&PQfreemem)> quoted(
        PQescapeLiteral(handle(), std::string(text).c_str(), text.size()), PQfreemem);
    if (!quoted || text.find('\0') != text.npos) throw Failure(DriverCode::Failed, textId::sqlBadText);
    return quoted.get();
  }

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

 private:
  PGconn* handle() const { return connection_.get(); }

  void completeLogOn() {
    PostgresPollingStatusType status = PGRES_POLLING_WRITING;
    while (PQstatus(handle()) != CONNECTION_BAD && status != PGRES_POLLING_FAILED) {
      pollfd socket{PQsocket(handle()), short(status == PGRES_POLLING_READING ? POLLIN : POLLOUT)};
      const int ready = poll(&socket, 1, kMillisecondsToWaitForServer);
      if (ready < 0 && errno == EINTR) continue;
      if (ready <= 0) throw Failure(DriverCode::SessionNotOpened, textId::sqlServerSilent);
      status = PQconnectPoll(handle());
      if (status == PGRES_POLLING_OK) return;
    }
    throw refusal();
  }

  // The message reads "connection to ... failed: FATAL:  28P01: password authentication failed ...", and goes
  // on in further lines.
  Failure refusal() const {
    constexpr std::string_view kInvalidPassword = ":  28P01: ";
    std::string message = PQerrorMessage(handle());
    const size_t code = message.find(kInvalidPassword);
    if (code != message.npos) message.erase(0, code + kInvalidPassword.size());
    const bool isPasswordWrong = code != message.npos || PQconnectionNeedsPassword(handle());
    return {isPasswordWrong ? DriverCode::IncorrectPassword : DriverCode::SessionNotOpened,
            message.substr(0, message.find('\n'))};
  }

  std::unique_ptr<PGconn, decltype(&PQfinish)> connection_{nullptr, PQfinish};
};

}  // namespace

std::unique_ptr<Connection> openPostgres(const DataSource& source) {
  return std::make_unique<PostgresConnection>(source);
}

}  // namespace vr::sql
