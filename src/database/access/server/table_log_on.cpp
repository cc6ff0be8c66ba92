#include "database/access/server/table_log_on.h"

#include "database/access/registry/driver_registry.h"
#include "database/access/table_driver.h"

namespace vr {

DBTableLogOnInfo::DBTableLogOnInfo(DBOpenedDatabase& database) {
  const auto& tables = database.Connection().Tables();
  if (!tables.empty()) *this = DBTableLogOnInfo(database.Connection(), *tables.front());
}

DBTableLogOnInfo::DBTableLogOnInfo(DBConnectionRecord& connection, DBTableRecord& table)
    : DBTableLogOnInfo(table.isServerTable ? DBSessionHandle(table.session) : kNoSession) {
  connection_ = &connection;
  if (table.isServerTable) table_ = &table;
}

DBTableLogOnInfo::DBTableLogOnInfo(DBSessionHandle handle) : session_(DBRegistry().LookupSession(handle)) {
  if (session_ && session_->threadId != currentThreadId()) session_.reset();
}

bool DBTableLogOnInfo::IsLoggedOn() const {
  return session_ && DBRegistry().LookupSession(session_->handle) == session_;
}

DBLogOnTexts DBTableLogOnInfo::GetTexts() const {
  return session_ ? session_->logOn : DBLogOnTexts();
}

ErrorCode DBTableLogOnInfo::Refresh() {
  if (IsLoggedOn()) return 0;
  if (!table_) return QMSetError(session_ ? error::serverNotOpened : error::notImplemented);
  const bool mayPrompt = std::exchange(connection_->prepareDone, false);
  const ErrorCode result = DBReadyTableSession(*connection_, *table_, session_);
  connection_->prepareDone = mayPrompt;
  return result;
}

ErrorCode DBTableLogOnInfo::Ask(SQLCapability capability, bool& can) {
  can = false;
  if (auto e = Refresh()) return e;
  SQLAnswer answer = SQLAnswer::Unknown;
  const ErrorCode result =
      session_->driver->GetServerCapability(&session_->state, session_->connection, capability, answer);
  if (result && result != error::sqlFeatureNotSupported) return result;
  can = answer == SQLAnswer::Yes;
  return 0;
}

}  // namespace vr
