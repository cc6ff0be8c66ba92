#pragma once
#include <vector>

#include "database/access/registry/session.h"

namespace vr {

// Asks the server for its tables. A session whose connection is lost is dropped, and answers
// error::serverNotOpened.
ErrorCode DBListServerTables(const DBSession&, std::vector<SQLTableName>&);

}  // namespace vr
