// The back end for PostgreSQL servers.
#pragma once
#include "plugins/database/common/sql/connection.h"
#include "plugins/database/common/sql/data_source.h"

namespace vr::sql {

// Logs on. Throws Failure, with the code for a wrong password when the server refuses the user or password.
std::unique_ptr<Connection> openPostgres(const DataSource&);

}  // namespace vr::sql
