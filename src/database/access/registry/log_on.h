// Logging on to servers and off again. A driver's name may come in any letter case, with any extension or
// none.
//
// A report's tables share the sessions that are open, but a table that brings a password gets only one that
// was opened with it. A client that logs on by itself makes a session that is kept until it logs off. When it
// brings a password or a connect text the driver is always asked, so that an open session never stands in for
// a refusal. Of two sessions for the same log-on only the first stays.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "database/access/registry/session.h"

namespace vr {

// ---- For a report

struct DBSessionRequest {
  bool strict = false;  // Only a session of the same database and user is shared.
  bool mayPrompt = true;
  bool mayCorrect = true;  // What the user has corrected elsewhere counts (corrected_log_on.h).
  std::shared_ptr<DBGlobalBuffer> connectBuffer;  // may be null
};
struct DBSessionAnswer {
  std::shared_ptr<DBSession> session;
  // Whether the session was open already, and then whether it may be another user's than the one wanted.
  bool reused = false, looselyMatched = false;
};
// Finds the calling thread's session for the log-on, or logs on. A password that the user gives the driver
// goes into `logOn`. Cancelling answers error::userCancelled, and any other failure error::serverNotOpened
// with the reason as its cause. Also: DBLogOnForQuery, DBRegistryLogOnSessionDefault.
ErrorCode DBRegistryLogOnSession(std::string_view driverName, DBServerLogOn& logOn, const DBSessionRequest&,
                                 DBSessionAnswer&);
// Whether all of these requests are strict. The layer starts without. Answers what held before.
bool DBSetMatchLogOnInfo(bool);

// ---- For a client. A refusal answers the driver's code, and a driver that cannot be loaded
// error::driverLibraryNotFound. After a failure the handle is kNoSession.

struct DBClientLogOn {
  std::string driverName;
  DBServerLogOn logOn;      // Without a server type, the driver is asked for that of the server.
  std::string connectText;  // The driver may complete it.
  bool mayPrompt = true;
  // A table is to be added. It keeps no SQLite file open, and without a password no session of a report.
  bool isForTable = false;
};
// Asks the driver, whichever sessions are open.
ErrorCode DBLogOnAnew(DBClientLogOn&, DBSessionHandle&);
// Without a password or a connect text, an open session of the same log-on serves. The driver for the host's
// record sets never prompts. Also: DBLogOnServerSimple.
ErrorCode DBLogOnServerByName(DBClientLogOn&, DBSessionHandle&);
// Logs on with what only the driver understands. The session's server is called like the first server type
// that the driver offers.
ErrorCode DBLogOnServerWithPrivateInfo(std::string_view driverName, void* privateInfo, DBSessionHandle&);
// Answers error::serverNotOpened for kNoSession, and error::serverInUse while a report's table uses it.
ErrorCode DBLogOffSession(DBSessionHandle);
// The same for the calling thread's session with these texts. Others may have them too, where connect texts
// lead elsewhere. From a database file, it also succeeds where no client is logged on.
ErrorCode DBLogOffServerByName(std::string_view driverName, const DBLogOnTexts&);

// The server types that a driver offers, or with a server name the type of that server.
ErrorCode DBFetchServerDatabaseName(std::string_view driverName, const std::string& server,
                                    std::vector<std::string>& names);

// The log-on of a file driver, which the driver itself keeps.
ErrorCode DBLogOnFileServer(std::string_view driverName, const FileLogOn&);
ErrorCode DBLogOffFileServer(std::string_view driverName);

bool DBHasOpenSessions();
// The labelled texts of a session; error::notSupported for one that is not open.
ErrorCode DBDescribeSession(DBSessionHandle, std::array<DBLabelledText, 4>&);
// Whether the session is open and the texts describe it, whichever thread it belongs to. Also:
// MatchesSession.
bool DBLogOnMatchesSession(const DBLogOnTexts&, DBSessionHandle, DBLogOnMatch);

}  // namespace vr
