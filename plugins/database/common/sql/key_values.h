// The keys of look-ups, as the values that a column is compared with.
#pragma once
#include "plugins/database/common/sql/connection.h"
#include "values/field_type.h"

namespace vr::sql {

// The kind of value as which a column is compared with keys of this type.
ColumnKind comparedKind(ColumnKind, FieldType key);

// A key as a value of that kind; a text may lie in `room`. Answers nothing when no such value can equal it.
std::optional<Cell> keyAs(ColumnKind, const Cell& key, CellTextRoom& room);

}  // namespace vr::sql
