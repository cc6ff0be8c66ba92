// Every statement is sent by the extended protocol, in which the server refuses a text that holds two.
#include "plugins/database/common/sql/postgres_rows.h"

#include <poll.h>

#include <algorithm>

#include "platform/base/text.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/own_reads.h"
#include "plugins/database/common/sql/postgres_values.h"

namespace vr::sql {
namespace {

// Answers are asked for in binary, which is what the decoders read. Parameters go as text, apart
// from bytes.
constexpr int kTextFormat = 0, kBinaryFormat = 1;

using Clock = std::chrono::steady_clock;

// A batch begins small, for rows may be huge. It grows until it takes about this much memory, or time where
// the server is slow: whoever waits sees how far it is.
constexpr size_t kRowsOfFirstBatch = 32, kBatchGrowth = 8, kBytesOfBatch = 1 << 20;
constexpr std::chrono::milliseconds kTimeOfBatch(250);

using PostgresResult = std::unique_ptr<PGresult, decltype(&PQclear)>;

// The result may be null, as when a statement could not even be sent. Its fields are then empty,
// and the text comes from the connection. Both texts are copied before the throw, so the caller
// may free the result while the Failure is on its way.
[[noreturn]] void failOnPostgres(PGconn* connection, const PGresult* result) {
  auto field = [&](int which) -> std::string_view {
    const char* text = PQresultErrorField(result, which);
    return text ? text : "";
  };
  const std::string_view severity = field(PG_DIAG_SEVERITY_NONLOCALIZED);
  // FATAL and PANIC end the session, though PQstatus may still call the connection good until
  // libpq reads its end. The severity that isn't localized is compared, as the other one is a word
  // of the server's language.
  const bool isLost = PQstatus(connection) != CONNECTION_OK || severity == "FATAL" || severity == "PANIC";
  std::string text(field(PG_DIAG_MESSAGE_PRIMARY));
  if (text.empty()) text = PQerrorMessage(connection);
  throw Failure(isLost ? DriverCode::ServerNotOpened : DriverCode::ServerError,
                repairText(text.substr(0, text.find('\n'))));
}

// Owns the answer from the first line, so it is freed even when this throws. A null answer counts
// as a failure, since PQresultStatus gives PGRES_FATAL_ERROR for it.
PostgresResult checkedResult(PGconn* connection, PGresult* answer) {
  PostgresResult result(answer, PQclear);
  const ExecStatusType status = PQresultStatus(answer);
  if (status != PGRES_COMMAND_OK && status != PGRES_TUPLES_OK) failOnPostgres(connection, answer);
  return result;
}

// The same for the answer to a statement that was only sent. The connection is then free for the next.
PostgresResult lastResult(PGconn* connection, PGresult* answer) {
  while (PGresult* surplus = PQgetResult(connection)) PQclear(surplus);
  // Checked only after the loop, so that the connection is free even when this throws.
  return checkedResult(connection, answer);
}

// Whether PQgetResult need not wait any more, be it for a failure.
bool hasAnswerWithin(PGconn* connection, std::chrono::milliseconds time) {
  // The end is fixed once. Parts of an answer can wake the poll many times without making the wait
  // longer.
  const auto end = Clock::now() + time;
  while (PQisBusy(connection)) {
    // Rounded up: with 0.4 ms left, rounding down would give 0, and the wait would end early.
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
    pollfd socket{PQsocket(connection), POLLIN, 0};
    // A negative time would let poll wait forever. With 0 it still looks once, so input that has
    // already arrived is read even when no time is given. A poll broken off by a signal goes round
    // again while time is left.
    if (poll(&socket, 1, int(std::max<int64_t>(left, 0))) > 0) {
      // After this failure PQgetResult has the error ready and does not block, so the caller meets
      // it there.
      if (!PQconsumeInput(connection)) return true;
    } else if (left <= 0) {
      return false;
    }
  }
  return true;
}

// Sends a statement that may have to wait for a lock, and answers its result.
template <class Send>
PostgresResult resultOf(PGconn* connection, Send send) {
  while (PGresult* surplus = PQgetResult(connection)) PQclear(surplus);  // of an earlier statement
  // Without a result, the reason is in the connection's own message.
  if (!send()) failOnPostgres(connection, nullptr);
  while (!hasAnswerWithin(connection, longestRest)) refuseToWaitForOwnRead(connection);
  return lastResult(connection, PQgetResult(connection));
}

// Under SQL_ASCII the server converts nothing and checks no encoding, so texts come in whatever
// bytes were stored.
TextBytes textBytesOf(const PGconn* connection) {
  const char* const encoding = PQparameterStatus(connection, "client_encoding");
  return encoding && encoding == std::string_view("SQL_ASCII") ? TextBytes::Any : TextBytes::Utf8;
}

// The rows of one result after the other. All results have the same columns.
class ResultRows final : public Rows {
 public:
  explicit ResultRows(const PGconn* connection) : texts_(textBytesOf(connection)) {}

  // Frees the result before it. Decoders are chosen with the first result and kept for later ones,
  // as the loop starts at the columns already known. A type without a decoder fails here, before a
  // row is read.
  void take(PostgresResult result) {
    result_ = std::move(result);
    row_ = 0;
    count_ = PQntuples(result_.get());
    for (int column = int(cells_.size()); column < PQnfields(result_.get()); ++column) {
      const PostgresDecoder decode = postgresDecoder(PQftype(result_.get(), column), texts_);
      if (!decode) throw Failure(DriverCode::Failed, textId::sqlUnreadableType);
      columns_.push_back({decode});
      cells_.emplace_back();
    }
  }

  bool hasMore() const { return row_ < count_; }
  // The answered cells are the same memory for each row, and the next call overwrites them.
  const Cell* next() override {
    if (!hasMore()) return nullptr;
    const PGresult* result = result_.get();
    for (int i = 0; i < int(columns_.size()); ++i) {
      // Null and an empty text both have length 0, so only then is it worth asking which of them
      // it is.
      const auto size = size_t(PQgetlength(result, row_, i));
      if (size == 0 && PQgetisnull(result, row_, i))
        cells_[i].kind = CellKind::Null;
      else  // The cell is made in its place, as to copy a new one is slow.
        new (&cells_[i]) Cell(columns_[i].decode({PQgetvalue(result, row_, i), size}, columns_[i].spare));
    }
    ++row_;
    return cells_.data();
  }

 private:
  struct ResultColumn {
    PostgresDecoder decode;
    std::string spare;
  };
  const TextBytes texts_;
  PostgresResult result_{nullptr, PQclear};
  int row_ = 0, count_ = 0;
  std::vector<ResultColumn> columns_;
  std::vector<Cell> cells_;
};

// Values as libpq takes them. When they are set again, their memory is used again.
struct PostgresParameters {
  void set(std::span<const Cell> cells) {
    // Resized before the loop, as values points into these strings. Were they to move later, the
    // pointers to short texts would be left behind.
    texts.resize(cells.size());
    values.clear();
    lengths.clear();
    formats.clear();
    CellTextRoom room;
    for (size_t i = 0; i < cells.size(); ++i) {
      texts[i] = textOf(cells[i], room);
      values.push_back(cells[i].kind == CellKind::Null ? nullptr : texts[i].c_str());
      lengths.push_back(int(texts[i].size()));
      // libpq reads a text parameter up to its first zero byte and ignores its length. Bytes may
      // hold zeros, so they go in binary, where the length counts.
      formats.push_back(cells[i].kind == CellKind::Bytes ? kBinaryFormat : kTextFormat);
    }
  }

  // Answers false where the code page has the same bytes for them, or lacks a character.
  bool turnToCodePage() {
    bool hasTurned = false;
    for (size_t i = 0; i < texts.size(); ++i) {
      if (!values[i] || formats[i] != kTextFormat) continue;
      std::string bytes = toCodePage(texts[i]);
      if (bytes == texts[i]) continue;
      // A character that the code page lacks does not survive the way back. Texts before this one
      // may have been turned by then, so after false the values are not to be sent until set() has
      // filled them anew.
      if (fromCodePage(bytes) != texts[i]) return false;
      texts[i] = std::move(bytes);
      // The move may have replaced the memory that the old pointer led to.
      values[i] = texts[i].c_str();
      lengths[i] = int(texts[i].size());
      hasTurned = true;
    }
    return hasTurned;
  }

  PostgresResult execute(PGconn* connection, const std::string& statement) const {
    return resultOf(connection, [&] {
      return PQsendQueryParams(connection, statement.c_str(), int(values.size()), nullptr, values.data(),
                               lengths.data(), formats.data(), kBinaryFormat);
    });
  }

  std::vector<std::string> texts;
  std::vector<const char*> values;
  std::vector<int> lengths, formats;
};

// Reads ahead: while the caller goes through one batch, the server already works on the next
// FETCH. The cursor lives only within a transaction, and its fixed name allows one at a time on a
// connection. Another statement sent through resultOf meanwhile would throw away the batch under
// way.
class PostgresCursor final : public Rows {
 public:
  PostgresCursor(PGconn* connection, const std::string& query, std::span<const Cell> cells)
      : connection_(connection) {
    PostgresParameters parameters;
    parameters.set(cells);
    parameters.execute(connection, "DECLARE report_rows NO SCROLL CURSOR FOR " + query);
    askForBatch(kRowsOfFirstBatch);
  }

  const Cell* next() override {
    if (const Cell* cells = batch_.next()) return cells;
    if (rowsAskedFor_ == 0) return nullptr;
    receiveBatch();
    return batch_.next();
  }
  // At the end this is true as well, for next() then answers null without waiting.
  bool isThereWithin(std::chrono::milliseconds time) override {
    return batch_.hasMore() || rowsAskedFor_ == 0 || hasAnswerWithin(connection_, time);
  }

 private:
  void askForBatch(size_t rows) {
    const std::string fetch = "FETCH " + std::to_string(rows) + " FROM report_rows";
    if (!PQsendQueryParams(connection_, fetch.c_str(), 0, nullptr, nullptr, nullptr, nullptr, kBinaryFormat))
      failOnPostgres(connection_, nullptr);
    rowsAskedFor_ = rows;
    askedAt_ = Clock::now();
  }

  void receiveBatch() {
    PGresult* answer = PQgetResult(connection_);
    PostgresResult result = lastResult(connection_, answer);

    const auto rows = size_t(PQntuples(answer));
    // Fewer rows than asked for means the end. If exactly 32 of 32 come, one more FETCH finds out.
    // Otherwise 32 rows in 512 KiB lead to 64 by memory, and 32 rows in 64 KiB to 512, cut to 256
    // by the growth limit. At least one row is asked for, as 0 would mean the end.
    if (rows < rowsAskedFor_)
      rowsAskedFor_ = 0;
    else
      askForBatch(
          std::clamp<size_t>(std::min(rows * kBytesOfBatch / PQresultMemorySize(answer), rowsInTime(rows)), 1,
                             rows * kBatchGrowth));
    batch_.take(std::move(result));
  }

  // Time in which the caller was busy counts too. Then a smaller batch holds nobody up.
  size_t rowsInTime(size_t rows) const {
    // 256 rows in 500 ms give 128. A very short time gives a huge ratio, which the growth limit
    // cuts to 8.
    const std::chrono::duration<double> taken = Clock::now() - askedAt_, wanted = kTimeOfBatch;
    return size_t(double(rows) * std::min(wanted / taken, double(kBatchGrowth)));
  }

  PGconn* connection_;
  size_t rowsAskedFor_ = 0;  // It is 0 once the last batch has come.
  Clock::time_point askedAt_;
  ResultRows batch_{connection_};
};

// Takes rows one by one as the server sends them, without a cursor or a transaction. The
// connection must be free at the start, and stays busy until the last row is read.
class PostgresSingleRows final : public Rows {
 public:
  PostgresSingleRows(PGconn* connection, const std::string& query) : connection_(connection) {
    if (!PQsendQueryParams(connection, query.c_str(), 0, nullptr, nullptr, nullptr, nullptr, kBinaryFormat))
      failOnPostgres(connection, nullptr);
    // libpq accepts this only right after sending, before the first PQgetResult.
    PQsetSingleRowMode(connection);
  }

  const Cell* next() override {
    if (!std::exchange(hasBegun_, true))
      while (!hasAnswerWithin(connection_, longestRest)) refuseToWaitForOwnRead(connection_);
    PGresult* answer = PQgetResult(connection_);
    // To note each row would take longer than to read it.
    if (const auto now = Clock::now(); now - noted_ > longestRest / 8) {
      noteTakenRow(connection_);
      noted_ = now;
    }
    // After the last row comes a result without rows, or an error that broke the query off. Both
    // go through lastResult, which frees the connection and throws on the error. Once next() has
    // answered null it must not be called again, as a null result counts as a failure.
    if (PQresultStatus(answer) == PGRES_SINGLE_TUPLE)
      rows_.take({answer, PQclear});
    else
      rows_.take(lastResult(connection_, answer));
    return rows_.next();
  }
  bool isThereWithin(std::chrono::milliseconds time) override { return hasAnswerWithin(connection_, time); }

 private:
  PGconn* connection_;
  bool hasBegun_ = false;
  Clock::time_point noted_;  // when it last told that its rows are taken
  ResultRows rows_{connection_};
};

// Uses the server's unnamed statement, which PQexecParams and PQsendQueryParams replace too. No
// other query may go over the connection between preparing and the last run.
class PostgresStatement final : public PreparedStatement {
 public:
  PostgresStatement(PGconn* connection, const std::string& query) : connection_(connection) {
    resultOf(connection, [&] { return PQsendPrepare(connection, "", query.c_str(), 0, nullptr); });
  }

  void run(std::span<const Cell> parameters) override {
    parameters_.set(parameters);
    mayBeInCodePage_ = textBytesOf(connection_) == TextBytes::Any;
    run();
  }

  const Cell* next() override {
    if (const Cell* cells = rows_.next()) return cells;
    // Other rows may have the same texts in other bytes.
    if (!std::exchange(mayBeInCodePage_, false) || !parameters_.turnToCodePage()) return nullptr;
    // The rows of the second run follow those of the first. The flag is already cleared, so there
    // is no third.
    run();
    return rows_.next();
  }

 private:
  void run() {
    rows_.take(checkedResult(
        connection_,
        PQexecPrepared(connection_, "", int(parameters_.values.size()), parameters_.values.data(),
                       parameters_.lengths.data(), parameters_.formats.data(), kBinaryFormat)));
  }

  PGconn* connection_;
  bool mayBeInCodePage_ = false;
  ResultRows rows_{connection_};
  PostgresParameters parameters_;
};

}  // namespace

void executeOnPostgres(PGconn* connection, const char* statement) {
  checkedResult(connection,
                PQexecParams(connection, statement, 0, nullptr, nullptr, nullptr, nullptr, kTextFormat));
}

// The whole result is in memory on return, so the connection is free while the rows are read.
std::unique_ptr<Rows> askPostgres(PGconn* connection, const std::string& query, std::span<const Cell> cells) {
  PostgresParameters parameters;
  parameters.set(cells);
  auto rows = std::make_unique<ResultRows>(connection);
  rows->take(parameters.execute(connection, query));
  return rows;
}

std::unique_ptr<Rows> streamFromPostgres(PGconn* connection, const std::string& query,
                                         std::span<const Cell> parameters) {
  return std::make_unique<PostgresCursor>(connection, query, parameters);
}

std::unique_ptr<Rows> receiveFromPostgres(PGconn* connection, const std::string& query) {
  return std::make_unique<PostgresSingleRows>(connection, query);
}

std::unique_ptr<PreparedStatement> prepareOnPostgres(PGconn* connection, const std::string& query) {
  return std::make_unique<PostgresStatement>(connection, query);
}

// Prepares the query without running it. With two values and a query that goes up to $4, the
// failure names $3, the first without a value. Values that the query doesn't use are accepted.
std::vector<Column> describeOnPostgres(PGconn* connection, const std::string& query, size_t parameterCount) {
  const PostgresStatement statement(connection, query);
  const PostgresResult result = checkedResult(connection, PQdescribePrepared(connection, ""));
  if (size_t(PQnparams(result.get())) > parameterCount)
    throw Failure(DriverCode::ServerError, textId::parameterWithoutValue,
                  {'$' + std::to_string(parameterCount + 1)});
  std::vector<Column> columns;
  for (int i = 0; i < PQnfields(result.get()); ++i) {
    columns.push_back({.name = PQfname(result.get(), i)});
    setPostgresType(columns.back(), PQftype(result.get(), i), PQfmod(result.get(), i));
  }
  return columns;
}

}  // namespace vr::sql
