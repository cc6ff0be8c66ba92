#include "database/access/registry/server_tables.h"

#include "database/access/registry/opened_list.h"

namespace vr {

ErrorCode DBListServerTables(const DBSession& session, std::vector<SQLTableName>& tables) {
  SQLServerLogOnBlock state = session.state;  // The driver may change it.
  const ErrorCode result =
      session.driver->SQLFetchTableNameListWithDescriptions(session.connection, state, tables);
  if (result == error::serverNotOpened) DBDropLostSession(session.handle);
  return result;
}

}  // namespace vr
