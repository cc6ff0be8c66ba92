/*
 * Makes the table and fills it within one transaction, by two prepared INSERT statements. Values
 * gather until a block of rows is full, which `endRow` sends in one call. `commit` sends the rest
 * and ends the transaction. Every reply of the server goes through `check`, which throws unless
 * the command succeeded.
 */
#include <algorithm>

#include "plugins/database/common/sql/connection.h"
#include "plugins/database/common/sql/postgres_log_on.h"
#include "plugins/export/k7modbc/new_table.h"

namespace vr {
namespace {

constexpr size_t kRowsAtOnce = 100;         // each statement is a journey to the server
constexpr size_t kMostParameters = 65'000;  // of one statement, which counts them in 16 bits
constexpr size_t kLongestName = 63;         // bytes; the server cuts longer ones, which may make two alike

constexpr ColumnTypes kPostgresTypes{.whole = "bigint",
                                     .number = "double precision",
                                     .currency = "numeric",
                                     .boolean = "boolean",
                                     .date = "date",
                                     .time = "time",
                                     .dateTime = "timestamp",
                                     .text = "text",
                                     .bytes = "bytea"};

// Otherwise CREATE TABLE would fail for a column called "xmin", or for two long names that are
// alike in their first 63 bytes.
std::vector<NewColumn> withNamesForServer(std::vector<NewColumn> columns) {
  // The server gives each table columns of these names.
  std::set<std::string> taken{"tableoid", "xmin", "cmin", "xmax", "cmax", "ctid"};
  for (NewColumn& column : columns) column.name = uniqueColumnName(column.name, taken, kLongestName);
  return columns;
}

class PostgresTable final : public NewTable {
 public:
  PostgresTable(const sql::DataSource& source, const std::string& name, const std::vector<NewColumn>& columns)
      : name_(sql::quoteName(name)),
        columns_(withNamesForServer(columns)),
        connection_(sql::logOnToPostgres(source)) {
    // Comes before the table is made, since PostgreSQL can take back a CREATE TABLE too.
    execute("BEGIN");
    execute(tableDefinition(name, columns_, kPostgresTypes));
    // With 20 columns, 3250 rows would fit and 100 are taken; with 1000 columns it is 65. There
    // must be at least one column, or this divides by zero. The job checks that before it asks for
    // a table.
    rowsAtOnce_ = std::clamp<size_t>(kMostParameters / columns_.size(), 1, kRowsAtOnce);
    // Rows go to the server in full blocks; those that are left at the end go one by one.
    prepare("row", 1);
    prepare("rows", rowsAtOnce_);
  }

  void endRow() override {
    // Each row must have added one value for every column, or the count never meets the block's
    // size. With 3 columns, 100 rows make 300 values. `used` is back at zero when the sending
    // starts, but the values themselves stay in place.
    if (used == rowsAtOnce_ * columns_.size()) send("rows", 0, std::exchange(used, 0));
  }
  void commit() override {
    // After 250 rows of 3 columns, 200 have gone in blocks and 150 values are left: 50 calls, with
    // `first` at 0, 3 and so on to 147.
    for (size_t first = 0; first < used; first += columns_.size()) send("row", first, columns_.size());
    execute("COMMIT");
  }

 private:
  using Result = std::unique_ptr<PGresult, decltype(&PQclear)>;

  void check(PGresult* result) const {
    // Owns the result before anything can throw. A null result, as when memory runs out, counts as
    // a failure, and the reason then comes from the connection.
    const Result owned(result, PQclear);
    if (PQresultStatus(result) == PGRES_COMMAND_OK) return;
    const char* reason = PQresultErrorField(result, PG_DIAG_MESSAGE_PRIMARY);
    throw ExportFailure(reason ? reason : PQerrorMessage(connection_.get()));
  }
  void execute(const std::string& statement) { check(PQexec(connection_.get(), statement.c_str())); }

  // Two rows of two columns give "VALUES ($1::bigint, $2::text), ($3::bigint, $4::text)". The
  // casts tell the server each parameter's type, as none is given when the statement is prepared.
  void prepare(const char* statement, size_t rows) {
    std::string insert = "INSERT INTO " + name_ + " VALUES ";
    for (size_t row = 0, parameter = 0; row < rows; ++row) {
      insert += row ? ", (" : "(";
      for (size_t i = 0; i < columns_.size(); ++i)
        insert += (i ? ", $" : "$") + std::to_string(++parameter) + "::" + kPostgresTypes.of(columns_[i]);
      insert += ')';
    }
    check(PQprepare(connection_.get(), statement, insert.c_str(), 0, nullptr));
  }

  void send(const char* statement, size_t first, size_t count) {
    texts_.clear();
    lengths_.clear();
    areBytes_.clear();
    for (size_t i = first; i < first + count; ++i) {
      const Value& value = values[i];
      // A null pointer stands for NULL. The pointers lead into `values`, which must not change
      // until the call below returns.
      texts_.push_back(value.isNull ? nullptr : value.text.c_str());
      // Counts only for bytes; libpq reads a parameter in text format up to its closing zero.
      lengths_.push_back(int(value.text.size()));
      areBytes_.push_back(value.isBytes);
    }
    check(PQexecPrepared(connection_.get(), statement, int(count), texts_.data(), lengths_.data(),
                         areBytes_.data(), /*resultFormat=*/0));
  }

  const std::string name_;
  const std::vector<NewColumn> columns_;
  size_t rowsAtOnce_ = 1;
  std::vector<const char*> texts_;
  std::vector<int> lengths_, areBytes_;
  // Closing it without a commit takes all back.
  sql::PostgresHandle connection_;
};

}  // namespace

std::unique_ptr<NewTable> newPostgresTable(const sql::DataSource& source, const std::string& name,
                                           const std::vector<NewColumn>& columns) {
  return std::make_unique<PostgresTable>(source, name, columns);
}

}  // namespace vr
