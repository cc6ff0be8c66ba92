#include "plugins/database/common/sql/distinct_rows.h"

#include <cmath>

namespace vr::sql {
namespace {

template <class Value>
void appendBytes(std::string& bytes, const Value& value) {
  bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// The bytes are the same for two cells that SQLite takes for equal: 1 and 1.0 are. Texts come with their
// sizes, so that two different rows never give the same bytes.
void appendCell(std::string& bytes, Cell cell) {
  if (cell.kind == CellKind::Real && std::abs(cell.real) < 0x1p63 && cell.real == std::trunc(cell.real))
    cell = Cell::decimal(int64_t(cell.real));
  bytes += char(cell.kind);
  switch (cell.kind) {
    case CellKind::Null: break;
    case CellKind::Decimal: appendBytes(bytes, cell.integer); break;
    case CellKind::Real: appendBytes(bytes, cell.real); break;
    default: appendBytes(bytes, cell.bytes.size()); bytes += cell.bytes;
  }
}

}  // namespace

const Cell* DistinctRows::next() {
  while (const Cell* row = rows_->next()) {
    bytes_.clear();
    for (const Cell& cell : std::span(row, rows_->cellCount())) appendCell(bytes_, cell);
    if (delivered_.add(bytes_)) return row;
  }
  return nullptr;
}

}  // namespace vr::sql
