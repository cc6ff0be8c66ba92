// The log-on of a table, for somebody who has a question to its driver. A DBTableLogOnInfo belongs to the
// thread that made it, and holds the session for as long as it lives. Also: AcquireSession, ReleaseSession.
#pragma once
#include "database/access/opened_database.h"
#include "database/access/registry/session.h"

namespace vr {

class DBServerTableSource;

class DBTableLogOnInfo {
 public:
  // No constructor logs on. Of a database, the first table is taken, or the first one of its document.
  explicit DBTableLogOnInfo(DBOpenedDatabase&);
  DBTableLogOnInfo(DBConnectionRecord&, DBTableRecord&);
  explicit DBTableLogOnInfo(DBServerTableSource&);
  explicit DBTableLogOnInfo(DBSessionHandle);

  bool UsesServer() const { return table_ || source_ || session_; }
  bool HasLogOn() const { return session_ != nullptr; }
  bool IsLoggedOn() const;  // Whether the registry still has the session.
  const DBSession* GetSessionRecord() const { return session_.get(); }
  DBLogOnTexts GetTexts() const;  // The texts are empty without a log-on. Also: GetServerName.

  // The driver, also without a log-on. Without a server it answers error::notImplemented.
  ErrorCode GetDriver(PhysSQLDriver*&);

  // Looks again, and logs on when there is no session; it never prompts. Without a server
  // it answers error::notImplemented; otherwise it fails as DBReadyTableSession does.
  ErrorCode Refresh();
  // Logs on only when the driver cannot answer without. What it does not know then is no.
  ErrorCode Ask(SQLCapability, bool& can);

 private:
  // The answer is Unknown when the driver wants a session.
  ErrorCode askWithoutSession(SQLCapability, SQLAnswer&);

  DBConnectionRecord* connection_ = nullptr;
  DBTableRecord* table_ = nullptr;  // It is null unless it is a server table.
  DBServerTableSource* source_ = nullptr;
  std::shared_ptr<DBSession> session_;
  std::shared_ptr<PhysSQLDriver> driver_;
};

// Whether the database has a table, or its document has one that is read.
bool DBDefHasTables(const DBOpenedDatabase&);

}  // namespace vr
