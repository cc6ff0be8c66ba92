#include "database/access/registry/driver_registry.h"

#include <algorithm>

#include "database/access/registry/ended_threads.h"
#include "database/access/registry/first_failure.h"
#include "database/drivers/dictionary_driver.h"
#include "database/drivers/directory_driver.h"
#include "database/drivers/info_lib_driver.h"
#include "database/drivers/olap_driver.h"
#include "framework/app/message.h"
#include "platform/system/library.h"
#include "platform/system/names.h"
#include "platform/system/registry.h"
#include "text_ids.h"

namespace vr {
namespace {

bool isOwnSessionOf(const DBSession& session, std::string_view driverName) {
  return session.threadId == currentThreadId() &&
         DBDriverNamesMatch(session.driver->GetDriverName(), driverName);
}

bool namesOlapType(std::string_view driverName, const DBLogOnTexts& logOn) {
  return DBDriverFamilyOf(driverName) == DBDriverFamily::Olap && !logOn.serverType.empty();
}

// The list of servers has one entry for all that an OLAP driver reaches. A table knows the real type.
void replaceGeneralOlapType(DBSession& session, const std::string& type) {
  if (session.logOn.serverType != resourceText(textId::essbaseServer)) return;
  session.logOn.serverType = type;
  putDriverText(session.state.serverType, sizeof session.state.serverType, type);
}

// The caller holds the registry's lock: exclusively where the texts name the type of an OLAP server.
std::shared_ptr<DBSession> findAmong(const std::map<DBSessionHandle, std::shared_ptr<DBSession>>& sessions,
                                     std::string_view driverName, const DBConnectionTexts& wanted,
                                     DBLogOnMatch match) {
  // This driver reaches servers of several types, and cannot change the user or the database of a session.
  const bool isOlapServer = DBDriverNamesMatch(driverName, kOlapServerDriver);
  if (isOlapServer) match = DBServesFromAnyHost(match) ? DBLogOnMatch::UserOnAnyHost : DBLogOnMatch::User;
  const std::string& type = wanted.logOn.serverType;
  std::shared_ptr<DBSession> similar;  // The user's name differs, perhaps only in letter case.
  for (const auto& [handle, session] : sessions) {
    const DBGlobalBuffer* own = session->connectBuffer.get();
    if (!isOwnSessionOf(*session, driverName)) continue;
    if (!DBConnectionServes({session->logOn, own}, wanted, match)) continue;
    if (namesOlapType(driverName, wanted.logOn)) replaceGeneralOlapType(*session, type);
    if (isOlapServer && !type.empty() && !equalNames(type, session->logOn.serverType)) continue;
    if (own && own->compareText && !DBSameConnectText(own, wanted.connectBuffer)) continue;
    if (session->IsOutdated()) continue;
    if (session->logOn.userId == wanted.logOn.userId) return session;
    if (!similar) similar = session;
  }
  return similar;
}

// The name of a similar user differs in letter case. A connect text may lead to another database. One that is
// outdated is only found if there is no other.
std::shared_ptr<DBSession> findByLogOn(const std::map<DBSessionHandle, std::shared_ptr<DBSession>>& sessions,
                                       std::string_view driverName, const DBLogOnTexts& logOn) {
  const auto fitness = [&](const DBSession& session) {
    const DBConnectionTexts own = {session.logOn, session.connectBuffer.get()};
    return 1 + 4 * !session.IsOutdated() + 2 * (session.logOn.userId == logOn.userId) +
           DBConnectionServes(own, {logOn, nullptr}, DBLogOnMatch::Database);
  };
  std::shared_ptr<DBSession> best;
  for (const auto& [handle, session] : sessions)
    if (isOwnSessionOf(*session, driverName) && logOn.Matches(session->logOn, DBLogOnMatch::User) &&
        (!best || fitness(*session) > fitness(*best)))
      best = session;
  return best;
}

// Who relied on the former session relies on this one now, even if a report has logged on. Tables know it by
// its number.
void takePlace(const DBSession& former, DBSession& session) {
  session.keep = former.keep;
  session.lent = former.lent;
  session.handle = former.handle;
}

template <class Driver>
bool driverLoadsAs(std::string_view name) {
  std::shared_ptr<Driver> driver;
  return !DBRegistry().GetDriver(name, driver);
}

}  // namespace

// ---- Drivers

const std::vector<std::string>& DBDriverRegistry::knownDrivers() {
  if (!known_ || known_->empty()) known_ = DBOrderKnownDrivers(findLibraries("x2*.dll"));
  return *known_;
}

std::vector<std::string> DBDriverRegistry::ListDrivers() {
  DBReadWriteLockGuard guard(lock_);
  guard.LockExclusive();
  failedServerDrivers_.clear();
  return knownDrivers();
}

std::vector<std::string> DBDriverRegistry::DriversForPath(DBDriverFamily family, std::string_view path) {
  DBReadWriteLockGuard guard(lock_);
  guard.LockExclusive();
  std::vector<std::string> names;
  for (const LoadedDriver& loaded : loaded_)
    if (DBDriverFamilyOf(loaded.driver->GetDriverName()) == family)
      names.push_back(loaded.driver->GetDriverName());
  for (std::string& name : DBDriversForPath(knownDrivers(), family, path))
    if (std::ranges::find(names, name) == names.end()) names.push_back(std::move(name));
  return names;
}

template <class Driver>
ErrorCode DBDriverRegistry::loadDriver(const std::string& name) {
  // All server drivers are loaded as this class.
  constexpr bool isServer = std::is_same_v<Driver, OlapDriver>;
  if (auto failed = failedServerDrivers_.find(name); isServer && failed != failedServerDrivers_.end())
    return QMSetCurrentError(failed->second);
  std::unique_ptr<Driver> opened;
  if (auto e = DBOpenDriver(name, opened)) {
    // Only what the driver itself has answered is kept. Its library may be there the next time, as when the
    // process could open no more files.
    if (isServer && e != error::notSupported) failedServerDrivers_[name] = QMMakeCurrentError(e);
    return e;
  }
  loaded_.push_back({std::move(opened)});
  return 0;
}

template <class Driver>
ErrorCode DBDriverRegistry::getDriver(std::string_view name, std::shared_ptr<Driver>& driver) {
  if (name.find_first_of("/\\:") != name.npos) return QMSetError(error::notSupported);
  const std::string logicalName = DBLogicalDriverName(name);
  DBClearUpAfterThreads();
  DBNoteThreadEnd();
  DBReadWriteLockGuard guard(lock_);
  guard.LockExclusive();
  auto entry = std::ranges::find_if(loaded_, [&](const LoadedDriver& loaded) {
    return DBDriverNamesMatch(loaded.driver->GetDriverName(), logicalName) &&
           dynamic_cast<Driver*>(loaded.driver.get());
  });
  if (entry == loaded_.end()) {
    if (auto e = loadDriver<Driver>(logicalName)) return e;
    entry = loaded_.end() - 1;
  }
  auto found = std::static_pointer_cast<Driver>(entry->driver);
  if constexpr (std::is_same_v<Driver, PhysDbDriver>)
    if (!entry->threads.contains(currentThreadId()))
      if (auto e = found->OpenSession()) return e;
  entry->threads.insert(currentThreadId());
  driver = std::move(found);
  return 0;
}

ErrorCode DBDriverRegistry::GetDriver(std::string_view name, std::shared_ptr<PhysDbDriver>& driver) {
  return getDriver(name, driver);
}

ErrorCode DBDriverRegistry::GetDriver(std::string_view name, std::shared_ptr<PhysDictDriver>& driver) {
  return getDriver(name, driver);
}

ErrorCode DBDriverRegistry::GetDriver(std::string_view name, std::shared_ptr<PhysDirDriver>& driver) {
  return getDriver(name, driver);
}

ErrorCode DBDriverRegistry::GetDriver(std::string_view name, std::shared_ptr<InfoLibDriver>& driver) {
  return getDriver(name, driver);
}

ErrorCode DBDriverRegistry::GetDriver(std::string_view name, std::shared_ptr<OlapDriver>& driver) {
  return getDriver(name, driver);
}

// Every server driver is bound with the OLAP entries, which are optional.
ErrorCode DBDriverRegistry::GetDriver(std::string_view name, std::shared_ptr<PhysSQLDriver>& driver) {
  std::shared_ptr<OlapDriver> withOlap;
  if (auto e = getDriver(name, withOlap)) return e;
  driver = std::move(withOlap);
  return 0;
}

ErrorCode DBDriverRegistry::DetachThread(uint32_t threadId) {
  const bool isOwn = threadId == currentThreadId();
  DBReadWriteLockGuard guard(lock_);
  guard.LockExclusive();
  FirstFailure failure;
  for (LoadedDriver& loaded : loaded_) {
    if (!loaded.threads.erase(threadId)) continue;
    // A library that keeps something for each thread has heard of the end of another one by itself.
    if (!isOwn && loaded.driver->IsThreadSafe()) continue;
    if (auto* fileDriver = dynamic_cast<PhysDbDriver*>(loaded.driver.get()))
      failure.Note(fileDriver->TermSession());
    loaded.driver->ThreadUninit();
  }
  return failure.Raise();
}

ErrorCode DBDriverRegistry::CloseAll() {
  DBReadWriteLockGuard guard(lock_);
  guard.LockExclusive();
  FirstFailure failure;
  for (const auto& [handle, session] : sessions_) failure.Note(session->LogOff());
  sessions_.clear();
  lost_.clear();
  failure.Note(DetachThread());  // Its guard finds the lock held by this thread, and does not wait for it.
  for (; !loaded_.empty(); loaded_.pop_back()) {
    failure.Note(loaded_.back().driver->End());
    failure.Note(loaded_.back().driver->Unload());
  }
  known_.reset();
  failedServerDrivers_.clear();
  return failure.Raise();
}

// ---- Sessions

DBSessionHandle DBDriverRegistry::AddSession(std::shared_ptr<DBSession> session) {
  // The session takes the place of a lost one. That is declared before the guard, so that its driver logs off
  // after the lock has been given back.
  std::shared_ptr<DBSession> lost;
  DBReadWriteLockGuard guard(lock_);
  guard.LockExclusive();
  const DBConnectionTexts own = {session->logOn, session->connectBuffer.get()};
  lost = findAmong(lost_, session->driver->GetDriverName(), own, DBLogOnMatch::User);
  if (lost && DBSameConnection(own, {lost->logOn, lost->connectBuffer.get()}, DBLogOnMatch::User)) {
    takePlace(*lost, *session);
    lost_.erase(lost->handle);
  } else {
    session->handle = nextSession_++;
  }
  const DBSessionHandle handle = session->handle;
  sessions_.emplace(handle, std::move(session));
  return handle;
}

void DBDriverRegistry::ReplaceSession(const std::shared_ptr<DBSession>& former,
                                      std::shared_ptr<DBSession> session) {
  DBReadWriteLockGuard guard(lock_);
  guard.LockExclusive();
  takePlace(*former, *session);
  sessions_[former->handle] = std::move(session);
}

std::shared_ptr<DBSession> DBDriverRegistry::LookupSession(DBSessionHandle handle) {
  DBReadWriteLockGuard guard(lock_);
  guard.LockShared();
  const auto found = sessions_.find(handle);
  return found == sessions_.end() ? nullptr : found->second;
}

std::vector<DBSessionEntry> DBDriverRegistry::ListSessions() {
  DBReadWriteLockGuard guard(lock_);
  guard.LockShared();
  std::vector<DBSessionEntry> entries;
  for (const auto& [handle, session] : sessions_)
    entries.push_back({handle, session->threadId, session->driver->GetDriverName(), session->logOn});
  return entries;
}

std::shared_ptr<DBSession> DBDriverRegistry::FindSession(std::string_view driverName,
                                                         const DBLogOnTexts& logOn, DBLogOnMatch match,
                                                         const DBGlobalBuffer* connectBuffer) {
  DBReadWriteLockGuard guard(lock_);
  if (namesOlapType(driverName, logOn))
    guard.LockExclusive();
  else
    guard.LockShared();
  return findAmong(sessions_, driverName, {logOn, connectBuffer}, match);
}

std::shared_ptr<DBSession> DBDriverRegistry::FindSessionByLogOn(std::string_view driverName,
                                                                const DBLogOnTexts& logOn) {
  DBReadWriteLockGuard guard(lock_);
  guard.LockShared();
  const std::shared_ptr<DBSession> found = findByLogOn(sessions_, driverName, logOn);
  return found && !found->IsOutdated() ? found : nullptr;
}

std::shared_ptr<DBSession> DBDriverRegistry::TakeUpLostSessionByLogOn(std::string_view driverName,
                                                                      const DBLogOnTexts& logOn) {
  DBReadWriteLockGuard guard(lock_);
  guard.LockExclusive();
  const std::shared_ptr<DBSession> found = findByLogOn(lost_, driverName, logOn);
  if (!found) return findByLogOn(sessions_, driverName, logOn);
  sessions_.insert(lost_.extract(found->handle));
  return found;
}

ErrorCode DBDriverRegistry::ReleaseSession(DBSessionHandle handle) {
  const std::shared_ptr<DBSession> session = LookupSession(handle);
  if (!session) return QMSetError(error::notSupported);
  // The map and this call hold it. Any further holder is a read that still needs the connection.
  const bool isBeingRead = session.use_count() > 2;
  if (!isBeingRead)
    if (auto e = session->LogOff()) return e;
  RemoveSession(handle);
  return 0;
}

void DBDriverRegistry::DropLostSession(DBSessionHandle handle) {
  const std::shared_ptr<DBSession> session = LookupSession(handle);
  if (!session || !session->IsReliedOn()) return RemoveSession(handle);
  DBReadWriteLockGuard guard(lock_);
  guard.LockExclusive();
  lost_.insert(sessions_.extract(handle));
}

std::shared_ptr<DBSession> DBDriverRegistry::TakeUpLostSession(std::string_view driverName,
                                                               const DBLogOnTexts& logOn, DBLogOnMatch match,
                                                               const DBGlobalBuffer* connectBuffer) {
  DBReadWriteLockGuard guard(lock_);
  guard.LockExclusive();
  const std::shared_ptr<DBSession> found = findAmong(lost_, driverName, {logOn, connectBuffer}, match);
  if (found) sessions_.insert(lost_.extract(found->handle));
  return found;
}

bool DBDriverRegistry::HasLostSession(std::string_view driverName, const DBLogOnTexts& logOn,
                                      DBLogOnMatch match, const DBGlobalBuffer* connectBuffer) {
  DBReadWriteLockGuard guard(lock_);
  guard.LockExclusive();
  return findAmong(lost_, driverName, {logOn, connectBuffer}, match) != nullptr;
}

void DBDriverRegistry::ForgetLostSessions(uint32_t threadId,
                                          const std::function<bool(const DBSession&)>& isNeeded) {
  std::vector<Sessions::node_type> forgotten;  // declared before the guard, as in RemoveSession
  DBReadWriteLockGuard guard(lock_);
  guard.LockExclusive();
  for (auto next = lost_.begin(); next != lost_.end();) {
    const auto lost = next++;
    if (lost->second->threadId == threadId && !isNeeded(*lost->second))
      forgotten.push_back(lost_.extract(lost));
  }
}

void DBDriverRegistry::RemoveSession(DBSessionHandle handle) {
  // The session is declared before the guard, so that the driver logs off after the lock has been given back.
  Sessions::node_type removed;
  DBReadWriteLockGuard guard(lock_);
  guard.LockExclusive();
  removed = sessions_.extract(handle);
}

// The registry is never destroyed: when the process ends, the drivers' libraries may be gone before it.
DBDriverRegistry& DBRegistry() {
  static auto* registry = new DBDriverRegistry;
  return *registry;
}

bool DBKnownDriverIsAvailable(std::string_view name) {
  switch (DBDriverFamilyOf(name)) {
    case DBDriverFamily::File: return driverLoadsAs<PhysDbDriver>(name);
    case DBDriverFamily::Server:
    case DBDriverFamily::Olap: return driverLoadsAs<PhysSQLDriver>(name);
    case DBDriverFamily::Directory: return driverLoadsAs<PhysDirDriver>(name);
    case DBDriverFamily::Dictionary: return driverLoadsAs<PhysDictDriver>(name);
    default: return false;
  }
}

bool DBIsDAODriverPresent() {
  return DBKnownDriverIsAvailable("XQBDAO.DLL");
}

std::optional<std::string> DBReadRegistryValue(std::string_view key, std::string_view name) {
  std::optional<std::string> text = registryText(HKEY_CURRENT_USER, key, name);
  return text ? text : registryText(HKEY_LOCAL_MACHINE, key, name);
}

}  // namespace vr
