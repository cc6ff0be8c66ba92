// The tables that a server offers.
#pragma once
#include <vector>

#include "database/access/registry/session.h"

namespace vr {

// The tables that the user's options ask for, with their descriptions. A connection that is lost leaves the
// registry, and answers error::serverNotOpened.
ErrorCode ListServerTables(const DBSession&, std::vector<SQLTableName>&);

}  // namespace vr
