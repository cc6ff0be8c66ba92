// The tables of all reports that are open in the process, and which sessions they use.
#pragma once
#include <functional>
#include <memory>

#include "database/access/registry/session_handle.h"
#include "framework/base/error.h"
#include "platform/system/thread.h"

namespace vr {

class DBConnectionRecord;
struct DBSession;

// A DBConnectionRecord enters and leaves the list by itself. The list owns none of them.
namespace OpenedDatabaseList {

void Add(DBConnectionRecord&);
void Remove(DBConnectionRecord&);
// Runs a change to the list of tables of one of them, while no other thread walks.
void Change(const std::function<void()>&);
// Visits each in the order of entry. Another thread may be working on the one that is visited: only the list
// of its tables and their sessions may be touched. Also: LockShared, GetCount, GetAt, UnlockShared.
void ForEach(const std::function<void(DBConnectionRecord&)>&);

}  // namespace OpenedDatabaseList

// Where the tables of dictionaries and queries keep their sessions. They stand in no report's list, but count
// like its tables.
class DBListedSessionSlot : public DBSessionSlot {
 public:
  DBListedSessionSlot(DBSessionHandle = kNoSession);
  DBListedSessionSlot(const DBListedSessionSlot& other) : DBListedSessionSlot(DBSessionHandle(other)) {}
  ~DBListedSessionSlot();
  DBListedSessionSlot& operator=(const DBListedSessionSlot&) = default;
};

// Whether a table of any report uses the session.
bool DBIsSessionUsed(DBSessionHandle);
// Leaves every table that uses the session without one.
void DBForgetSession(DBSessionHandle);
// For a connection that is lost: its tables forget it and it leaves the registry, so that the next read logs
// on again. The current error stays.
void DBDropLostSession(DBSessionHandle);
// The session with which a table of the calling thread goes on; null when it has to log on. One whose data
// source leads elsewhere by now is dropped like a lost one.
std::shared_ptr<DBSession> DBSessionToGoOnWith(DBSessionHandle);

// The report's tables forget their sessions. Those of the calling thread are logged off, unless another
// report uses them or they are to be kept. It goes on after a failure, and answers the first.
ErrorCode DBReleaseDefinitionSessions(DBConnectionRecord&);

struct DBSessionRelease {
  bool kept = false;  // Sessions that are to be kept go too.
  bool used = false;  // Sessions that tables use go too, and the tables forget them.
  uint32_t threadId = currentThreadId();
};
// Logs off the sessions of a thread. It goes on after a failure, and answers the first.
ErrorCode DBReleaseThreadSessions(DBSessionRelease = {});

}  // namespace vr
