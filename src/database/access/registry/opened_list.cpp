#include "database/access/registry/opened_list.h"

#include <set>
#include <unordered_set>

#include "database/access/connection_record.h"
#include "database/access/registry/driver_registry.h"
#include "database/access/registry/first_failure.h"

namespace vr {
namespace {

struct OpenedConnections {
  QMReadWriteLock lock;
  std::vector<DBConnectionRecord*> all;
  std::unordered_set<DBSessionSlot*> slots;  // those that list themselves
};

// The list of open connections is never destroyed, because a report may end as late as the process does.
OpenedConnections& openedConnections() {
  static auto* list = new OpenedConnections;
  return *list;
}

void forEachSessionSlot(const std::function<void(DBSessionSlot&)>& visit) {
  OpenedDatabaseList::ForEach([&](DBConnectionRecord& connection) {
    for (const auto& table : connection.Tables()) visit(table->session);
  });
  DBReadWriteLockGuard guard(openedConnections().lock);
  guard.LockShared();
  for (DBSessionSlot* slot : openedConnections().slots) visit(*slot);
}

std::vector<DBSessionHandle> sessionsOfThread(DBSessionRelease release) {
  std::vector<DBSessionHandle> handles;
  for (const DBSessionEntry& entry : DBRegistry().ListSessions())
    if (entry.threadId == release.threadId &&
        (release.kept || !DBRegistry().LookupSession(entry.handle)->keep))
      handles.push_back(entry.handle);
  return handles;
}

}  // namespace

void OpenedDatabaseList::Add(DBConnectionRecord& connection) {
  Change([&] { openedConnections().all.push_back(&connection); });
}

void OpenedDatabaseList::Remove(DBConnectionRecord& connection) {
  Change([&] { std::erase(openedConnections().all, &connection); });
}

void OpenedDatabaseList::Change(const std::function<void()>& change) {
  DBReadWriteLockGuard guard(openedConnections().lock);
  guard.LockExclusive();
  change();
}

void OpenedDatabaseList::ForEach(const std::function<void(DBConnectionRecord&)>& visit) {
  DBReadWriteLockGuard guard(openedConnections().lock);
  guard.LockShared();
  for (DBConnectionRecord* connection : openedConnections().all) visit(*connection);
}

DBListedSessionSlot::DBListedSessionSlot(DBSessionHandle handle) : DBSessionSlot(handle) {
  OpenedDatabaseList::Change([this] { openedConnections().slots.insert(this); });
}

DBListedSessionSlot::~DBListedSessionSlot() {
  OpenedDatabaseList::Change([this] { openedConnections().slots.erase(this); });
}

bool DBIsSessionUsed(DBSessionHandle session) {
  bool used = false;
  forEachSessionSlot([&](const DBSessionSlot& slot) { used = used || slot == session; });
  return used && session != kNoSession;
}

void DBForgetSession(DBSessionHandle session) {
  forEachSessionSlot([&](DBSessionSlot& slot) { slot.Forget(session); });
}

void DBDropLostSession(DBSessionHandle session) {
  DBForgetSession(session);
  DBRegistry().DropLostSession(session);
}

std::shared_ptr<DBSession> DBSessionToGoOnWith(DBSessionHandle handle) {
  const std::shared_ptr<DBSession> session = DBRegistry().LookupSession(handle);
  if (!session || session->threadId != currentThreadId()) return nullptr;
  if (!session->IsOutdated()) return session;
  DBDropLostSession(handle);
  return nullptr;
}

// A table also needs a session that was set aside, until it has another one.
static bool isSessionNeeded(DBSessionHandle session) {
  bool needed = false;
  forEachSessionSlot([&](const DBSessionSlot& slot) { needed = needed || slot.Needs(session); });
  return needed;
}

ErrorCode DBReleaseDefinitionSessions(DBConnectionRecord& connection) {
  std::set<DBSessionHandle> own;
  for (const auto& table : connection.Tables()) own.insert(std::exchange(table->session, kNoSession));
  FirstFailure failure;
  for (DBSessionHandle handle : sessionsOfThread({}))
    if (own.contains(handle) && !isSessionNeeded(handle)) failure.Note(DBRegistry().ReleaseSession(handle));
  return failure.Raise();
}

ErrorCode DBReleaseThreadSessions(DBSessionRelease release) {
  const auto isNeeded = [&](const DBSession& session) {
    return !release.kept && (session.keep || isSessionNeeded(session.handle));
  };
  DBRegistry().ForgetLostSessions(release.threadId, isNeeded);
  FirstFailure failure;
  for (DBSessionHandle handle : sessionsOfThread(release)) {
    if (release.used) DBForgetSession(handle);
    if (release.used || !isSessionNeeded(handle)) failure.Note(DBRegistry().ReleaseSession(handle));
  }
  return failure.Raise();
}

}  // namespace vr
