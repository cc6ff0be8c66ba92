#include "plugins/database/x2lodbc/query.h"

#include <algorithm>

#include "plugins/database/common/sql/catalog.h"

namespace vr::info {
namespace {

constexpr size_t kRowsOfSample = 10'000, kMostBytesOfSample = 16 << 20;
constexpr uint32_t kMostCharactersOfString = 255;

}  // namespace

RunningQuery::RunningQuery(std::unique_ptr<sql::Transaction> transaction, sql::Statement statement)
    : transaction_(std::move(transaction)), statement_(std::move(statement)) {
  sql::Connection& connection = **transaction_;
  const std::vector<sql::Column> columns = connection.resultColumns(statement_.text);
  if (columns.empty()) throw Failure(DriverCode::ServerError, textId::sqlNotOneQuery);
  rows_ = connection.stream(statement_.text, statement_.Parameters());
  const auto tellsTooLittle = [](const sql::Column& column) {
    return column.kind == sql::ColumnKind::Untyped ||
           (column.kind == sql::ColumnKind::Text && column.characters == 0);
  };
  if (std::ranges::any_of(columns, tellsTooLittle)) readAhead(columns.size());
  for (size_t i = 0; i < columns.size(); ++i) fields_.push_back(describe(columns[i], i));
}

void RunningQuery::readAhead(size_t columnCount) {
  size_t bytes = 0;
  while (ahead_.size() < kRowsOfSample && bytes < kMostBytesOfSample) {
    const Cell* cells = rows_->next();
    if (!cells) {
      rows_.reset();
      return;
    }
    KeptRow& row = ahead_.emplace_back();
    row.cells.assign(cells, cells + columnCount);
    for (Cell& cell : row.cells) {
      row.bytes.emplace_back(cell.bytes);
      bytes += cell.bytes.size();
    }
    for (size_t i = 0; i < columnCount; ++i) row.cells[i].bytes = row.bytes[i];
  }
}

SavedField RunningQuery::describe(sql::Column column, size_t position) const {
  if (column.kind == sql::ColumnKind::Untyped) {
    column.kind = sql::ColumnKind::Text;
    for (const KeptRow& row : ahead_) {
      const CellKind kind = row.cells[position].kind;
      if (kind == CellKind::Null) continue;
      if (kind == CellKind::Decimal || kind == CellKind::Real) column.kind = sql::ColumnKind::Real;
      if (kind == CellKind::Bytes) column.kind = sql::ColumnKind::Bytes;
      break;
    }
  }
  if (column.kind == sql::ColumnKind::Text && column.characters == 0 &&
      std::ranges::any_of(ahead_, [&](const KeptRow& row) {
        return row.cells[position].bytes.size() > kMostCharactersOfString;
      }))
    column.characters = kMostCharactersOfString + 1;  // It is a memo.
  const FieldDescription field = sql::describeResult(**transaction_, statement_.text, column);
  return {field.name, field.type, field.length};
}

const Cell* RunningQuery::next() {
  if (!ahead_.empty()) {
    current_ = std::move(ahead_.front());
    ahead_.pop_front();
    return current_.cells.data();
  }
  const Cell* const cells = rows_ ? rows_->next() : nullptr;
  if (!cells) rows_.reset();
  return cells;
}

bool RunningQuery::appendNext(SavedTable& table) {
  if (failure_) std::rethrow_exception(failure_);
  try {
    const Cell* const row = next();
    if (row) table.append(row);
    return row != nullptr;
  } catch (...) {
    failure_ = std::current_exception();
    throw;
  }
}

}  // namespace vr::info
