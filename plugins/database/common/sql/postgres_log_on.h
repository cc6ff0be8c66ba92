#pragma once
#include <libpq-fe.h>

#include <memory>

#include "plugins/database/common/sql/data_source.h"

namespace vr::sql {

using PostgresHandle = std::unique_ptr<PGconn, decltype(&PQfinish)>;

// Never null. Texts are UTF-8. Throws Failure, with the code for a wrong password when the server refuses the
// user or password; no message has the password.
PostgresHandle logOnToPostgres(const DataSource&);

}  // namespace vr::sql
