// PostgreSQL's types: what kind of column each gives, and how its binary values become cells.
#pragma once
#include "plugins/database/common/sql/connection.h"

namespace vr::sql {

// Reads one value that is not null. A value that no cell can hold becomes a text, which then lies in `spare`.
using PostgresDecoder = Cell (*)(std::string_view bytes, std::string& spare);

// Null for a type that has to be selected as another one.
PostgresDecoder postgresDecoder(uint32_t typeId);

// Sets the kind, the length and the cast of a column from its type and that type's modifier.
void setPostgresType(Column&, uint32_t typeId, int32_t modifier);

}  // namespace vr::sql
