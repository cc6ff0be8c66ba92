/*
 * Prepares the keys of a look-up for comparison with a column. comparedKind first settles the
 * kind, where the type of the key matters only for timestamp and untyped columns; keyAs then
 * converts each key to it. A conversion that fails leaves the switch and ends in the empty answer.
 */
#include "plugins/database/common/sql/key_values.h"

#include "platform/base/text.h"
#include "plugins/database/common/cells/field_values.h"

namespace vr::sql {

ColumnKind comparedKind(ColumnKind column, FieldType key) {
  if (column != ColumnKind::Timestamp && column != ColumnKind::Untyped) return column;
  if (key == FieldType::Date) return ColumnKind::Date;
  if (key == FieldType::DateTime) return ColumnKind::Timestamp;
  return column;
}

std::optional<Cell> keyAs(ColumnKind kind, const Cell& key, CellTextRoom& room) {
  // In SQL nothing equals null, so such a key finds no row.
  if (key.kind == CellKind::Null) return {};
  switch (kind) {
    case ColumnKind::Int16:
    case ColumnKind::Int32:
    case ColumnKind::Int64:
      if (const auto integer = integerOf(key)) return Cell::decimal(*integer);
      break;
    case ColumnKind::Decimal:
    case ColumnKind::Real:
    case ColumnKind::Money:
      if (const auto number = movePoint(key, 0)) return Cell::fromReal(*number);
      break;
    case ColumnKind::Boolean:
      if (const auto truth = truthOf(key)) return Cell::boolean(*truth);
      break;
    case ColumnKind::Date:
      // No date equals a moment within the day.
      if (const auto moment = dateTimeOf(key); moment && moment->seconds == 0) return Cell::date(moment->day);
      break;
    case ColumnKind::Time:
      if (const auto seconds = secondsOf(key)) return Cell::time(*seconds * kMicrosPerSecond);
      break;
    case ColumnKind::Timestamp:
      if (const auto moment = dateTimeOf(key))
        return Cell::timestamp(moment->day, moment->seconds * kMicrosPerSecond);
      break;
    case ColumnKind::Text:
      // The cell may point into `room`, which must then outlive it.
      if (const std::string_view text = textOf(key, room); isValidText(text)) return Cell::text(text);
      break;
    case ColumnKind::Bytes: return Cell::blob(textOf(key, room));
    case ColumnKind::Untyped: return key;
  }
  return {};
}

}  // namespace vr::sql
