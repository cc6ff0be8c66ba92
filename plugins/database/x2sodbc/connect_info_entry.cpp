// The entry that lends a session to the info library.
#include "plugins/database/common/sql/lent_session.h"
#include "plugins/database/common/sql_driver/handles.h"

namespace vr::sql {

static std::unique_ptr<Transaction> beginForLibrary(std::shared_ptr<Session> session) {
  return std::make_unique<Transaction>(std::move(session));
}

VR_DRIVER_ENTRY(sql_entry, SQLFetchConnectInfo)(SQLSession session, SQLConnectInfo* info, DriverMessage) {
  LentSession::Lend(sessionOf(session), beginForLibrary, *info);
  return DriverCode::Ok;
}

}  // namespace vr::sql
