// The back end for SQLite.
#pragma once
#include "plugins/database/common/sql/connection.h"

namespace vr::sql {

class MemoryDatabase;

// Opens an existing file for reading; the path is never taken for a URI or a special name. Throws Failure
// when the file is missing, may not be read or is no database.
std::unique_ptr<Connection> openSqlite(const std::string& path);
std::unique_ptr<Connection> openSqlite(const MemoryDatabase&);

}  // namespace vr::sql
