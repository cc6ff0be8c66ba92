/*
 * Lists a server's tables through DBListServerTables, with a wait cursor until that call returns,
 * whether it succeeds or fails.
 */
#include "designer/database/choosers/table_names.h"

#include "database/access/registry/server_tables.h"
#include "platform/window/wait_cursor.h"

namespace vr {

ErrorCode ListServerTables(const DBSession& session, std::vector<SQLTableName>& tables) {
  const CWaitCursor waiting;
  return DBListServerTables(session, tables);
}

}  // namespace vr
