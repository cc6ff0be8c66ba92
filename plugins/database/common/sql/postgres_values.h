// PostgreSQL's types: what kind of column each gives, and how its binary values become cells.
#pragma once
#include "plugins/database/common/sql/connection.h"

namespace vr::sql {

// A database in SQL_ASCII has no encoding: each program writes its own. What is not UTF-8 is in code page 1252.
enum class TextBytes { Utf8, Any };

// Reads one value that is not null. A value that no cell can hold becomes a text, which then lies in `spare`.
using PostgresDecoder = Cell (*)(std::string_view bytes, std::string& spare);

// Null for a type that has to be selected as another one.
PostgresDecoder postgresDecoder(uint32_t typeId, TextBytes);

// Sets the kind, the length and the cast of a column from its type and that type's modifier.
void setPostgresType(Column&, uint32_t typeId, int32_t modifier);

}  // namespace vr::sql
