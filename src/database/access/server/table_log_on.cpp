/*
 * Finds the session and the driver behind one table, document source or session handle. The
 * constructors only look a session up in the registry; Refresh is what logs on, and Ask calls it
 * when the driver cannot answer otherwise. A table and a source are never set together, and the
 * methods choose their way by which of them is there. The session is shared with the registry,
 * which can drop it while this object still holds it.
 */
#include "database/access/server/table_log_on.h"

#include "database/access/registry/driver_registry.h"
#include "database/access/registry/silent_log_on.h"
#include "database/access/table_driver.h"
#include "database/dictionary/document.h"
#include "database/sources/server_source.h"

namespace vr {

// The object stays empty when there is no table, or when a document's first table is no server
// source. UsesServer then answers false.
DBTableLogOnInfo::DBTableLogOnInfo(DBOpenedDatabase& database) {
  if (!DBDefHasTables(database)) return;
  if (!database.HasDocument()) {
    *this = DBTableLogOnInfo(database.Connection(), *database.Connection().Tables().front());
  } else if (auto* source = dynamic_cast<DBServerTableSource*>(database.document->CollectTables().front())) {
    *this = DBTableLogOnInfo(*source);
  }
}

DBTableLogOnInfo::DBTableLogOnInfo(DBServerTableSource& source) : DBTableLogOnInfo(source.GetSession()) {
  source_ = &source;
}

DBTableLogOnInfo::DBTableLogOnInfo(DBConnectionRecord& connection, DBTableRecord& table)
    : DBTableLogOnInfo(table.isServerTable ? DBSessionHandle(table.session) : kNoSession) {
  connection_ = &connection;
  if (table.isServerTable) table_ = &table;
}

// A session of another thread is let go at once, and the object then behaves as if nobody had
// logged on.
DBTableLogOnInfo::DBTableLogOnInfo(DBSessionHandle handle) : session_(DBRegistry().LookupSession(handle)) {
  if (session_ && session_->threadId != currentThreadId()) session_.reset();
}

// Holding the session is not enough, since it outlives its removal from the registry. The handle
// must still lead to the very same object.
bool DBTableLogOnInfo::IsLoggedOn() const {
  return session_ && DBRegistry().LookupSession(session_->handle) == session_;
}

DBLogOnTexts DBTableLogOnInfo::GetTexts() const {
  return session_ ? session_->logOn : DBLogOnTexts();
}

// The pointer is borrowed. For a table, driver_ keeps the driver alive, and for a bare session the
// session does, so it must not be used after this object has gone.
ErrorCode DBTableLogOnInfo::GetDriver(PhysSQLDriver*& driver) {
  if (!UsesServer()) return QMSetError(error::notImplemented);
  if (table_)
    if (auto e = DBGetTableServerDriver(*table_, driver_)) return e;
  driver = source_ ? &source_->GetDriver() : table_ ? driver_.get() : session_->driver.get();
  return 0;
}

ErrorCode DBTableLogOnInfo::Refresh() {
  if (IsLoggedOn()) return 0;
  if (source_) {
    const DBSilentLogOn withoutPrompts;
    if (auto e = source_->LogOnSession(DBServerTableSource::Share::Everyone)) return e;
    session_ = DBRegistry().LookupSession(source_->GetSession());
    return 0;
  }
  // A bare handle does not tell how to log on again, so a session that was closed stays closed.
  if (!table_) return QMSetError(session_ ? error::serverNotOpened : error::notImplemented);
  // The flag is off just for this log-on and is put back after success and failure alike.
  const bool mayPrompt = std::exchange(connection_->prepareDone, false);
  const ErrorCode result = DBReadyTableSession(*connection_, *table_, session_);
  connection_->prepareDone = mayPrompt;
  return result;
}

// The driver is first asked whether it can answer without a log-on. An error there counts like a
// no: the answer stays Unknown, and Ask then logs on.
ErrorCode DBTableLogOnInfo::askWithoutSession(SQLCapability capability, SQLAnswer& answer) {
  answer = SQLAnswer::Unknown;
  if (!table_ && !source_) return 0;
  PhysSQLDriver* driver = nullptr;
  if (auto e = GetDriver(driver)) return e;
  SQLAnswer answers = SQLAnswer::Unknown;
  if (driver->SQLGetCapability(nullptr, 0, SQLCapability::AnswersWithoutLogOn, answers) ||
      answers != SQLAnswer::Yes)
    return 0;
  return source_ ? source_->GetCapability(capability, answer)
                 : DBGetServerCapability(*connection_, *table_, capability, answer, DBOpenServer::Never);
}

// With a live session the server is asked directly. Otherwise a Yes or No from askWithoutSession
// settles it, and only Unknown leads to Refresh and a second question.
ErrorCode DBTableLogOnInfo::Ask(SQLCapability capability, bool& can) {
  can = false;
  SQLAnswer answer = SQLAnswer::Unknown;
  const bool wasLoggedOn = IsLoggedOn();
  ErrorCode result = wasLoggedOn ? ErrorCode() : askWithoutSession(capability, answer);
  if (!result && answer == SQLAnswer::Unknown) {
    if (!wasLoggedOn)
      if (auto e = Refresh()) return e;
    result =
        session_->driver->GetServerCapability(&session_->state, session_->connection, capability, answer);
  }
  // A driver that does not support the question has answered it: the capability is missing, and
  // that is no error.
  if (result && result != error::sqlFeatureNotSupported) return result;
  can = answer == SQLAnswer::Yes;
  return 0;
}

bool DBDefHasTables(const DBOpenedDatabase& database) {
  return !(database.HasDocument() ? database.document->CollectTables().empty()
                                  : database.Connection().Tables().empty());
}

}  // namespace vr
