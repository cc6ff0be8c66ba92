/*
 * Gets sessions for the tables whose log-on has a user name, so that a later read finds them
 * ready. The tables come from the database's document if it has one, else from its connection.
 * Only a cancelled log-on ends the loop; after other failures it goes on with the next table, and
 * the answer is still 0.
 */
#include "designer/common/log_on.h"

#include "database/access/registry/driver_registry.h"
#include "database/access/table_driver.h"
#include "database/dictionary/document.h"
#include "database/sources/server_source.h"

namespace vr {

ErrorCode LogOnToRead(DBOpenedDatabase& database, const DBTableRecord* only) {
  const DBOptionsScope options(database.options);
  if (database.HasDocument()) {
    for (DBTableSource* source : database.document->CollectTables()) {
      auto* const table = dynamic_cast<DBServerTableSource*>(source);
      // A table is passed over if it is not from a server, has no user name, or has a session that
      // the registry already knows.
      if (!table || table->GetLogOn().userId.empty() || DBRegistry().LookupSession(table->GetSession()))
        continue;
      if (auto e = table->LogOnSession(DBServerTableSource::Share::Everyone); QMIsUserCancelled(e)) return e;
    }
    return 0;
  }
  for (const auto& table : database.Connection().Tables()) {
    if ((only && table.get() != only) || !table->logOn || table->logOn->userId.empty()) continue;
    std::shared_ptr<DBSession> session;
    const ErrorCode result = table->session == kNoSession
                                 ? DBOpenTableSession(database.Connection(), *table, {.propagate = true})
                                 : DBReadyTableSession(database.Connection(), *table, session);
    if (QMIsUserCancelled(result)) return result;
  }
  return 0;
}

}  // namespace vr
