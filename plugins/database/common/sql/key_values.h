// The keys of look-ups, as the values that a column is compared with.
#pragma once
#include "plugins/database/common/sql/connection.h"
#include "values/field_type.h"

namespace vr::sql {

// As which kind of value a column is compared with keys of this type. With a date key a timestamp counts as a
// date, so that its time does not matter.
ColumnKind comparedKind(ColumnKind, FieldType key);

// A key as a value of that kind; a text may lie in `room`. Answers nothing when no such value can equal it.
std::optional<Cell> keyAs(ColumnKind, const Cell& key, CellTextRoom& room);

}  // namespace vr::sql
