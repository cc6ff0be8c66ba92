#include "designer/database/choosers/table_names.h"

#include "database/access/registry/opened_list.h"
#include "platform/window/wait_cursor.h"

namespace vr {

ErrorCode ListServerTables(const DBSession& session, std::vector<SQLTableName>& tables) {
  const CWaitCursor waiting;
  SQLServerLogOnBlock state = session.state;  // The driver may change it.
  const ErrorCode result =
      session.driver->SQLFetchTableNameListWithDescriptions(session.connection, state, tables);
  if (result == error::serverNotOpened) DBDropLostSession(session.handle);
  return result;
}

}  // namespace vr
