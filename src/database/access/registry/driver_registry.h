// Which database drivers are installed, which are loaded and by which threads they are used, and the open
// server sessions. Any thread may call it. Drivers are found only by name in the library's own folders.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "database/access/registry/driver_names.h"
#include "database/access/registry/session.h"
#include "framework/app/lock.h"

namespace vr {

class InfoLibDriver;
class OlapDriver;
class PhysDbDriver;
class PhysDictDriver;
class PhysDirDriver;

// What any thread may know of a session.
struct DBSessionEntry {
  DBSessionHandle handle = kNoSession;
  uint32_t threadId = 0;
  std::string driverName;
  DBLogOnTexts logOn;
};

class DBDriverRegistry {
 public:
  // ---- Drivers

  // The logical names of the installed drivers. The folders are searched once. Server drivers that could not
  // be loaded are tried again after this call. Also: DBRegistryEnsureDrivers, DBGetDriverNames.
  std::vector<std::string> ListDrivers();
  // The drivers to offer a data file, a dictionary or a directory to, in order: the loaded ones of that
  // family, then the installed ones that may take this path. Also: NextDriverForFile, PickNextFileDriver,
  // DBRegistryFindDictionaryDriver, DBRegistryFindDirectoryDriver.
  std::vector<std::string> DriversForPath(DBDriverFamily, std::string_view path);

  // Finds a driver, or loads and starts it, and notes that the calling thread uses it. A driver that is
  // missing, too new or incomplete answers error::notSupported with the cause; one that does not start, its
  // own code. Also: GetDriverNoLoad, LoadDriverOfKind, DBRegistryOpenDriver, DBRegistryFindInfoLibDriver,
  // AttachThread.
  ErrorCode GetDriver(std::string_view name, std::shared_ptr<PhysDbDriver>&);
  ErrorCode GetDriver(std::string_view name, std::shared_ptr<PhysDictDriver>&);
  ErrorCode GetDriver(std::string_view name, std::shared_ptr<PhysDirDriver>&);
  ErrorCode GetDriver(std::string_view name, std::shared_ptr<InfoLibDriver>&);
  ErrorCode GetDriver(std::string_view name, std::shared_ptr<PhysSQLDriver>&);
  ErrorCode GetDriver(std::string_view name, std::shared_ptr<OlapDriver>&);

  // Ends a thread's use of every driver, and answers the first failure.
  ErrorCode DetachThread(uint32_t threadId = currentThreadId());
  // Logs every session off, ends and unloads the drivers and forgets which are installed. It goes on after a
  // failure, and answers the first. No other thread may work with a database meanwhile.
  ErrorCode CloseAll();

  // ---- Sessions

  // Enters a session that is logged on, and gives it its handle.
  DBSessionHandle AddSession(std::shared_ptr<DBSession>);
  // Enters it in the place of an open one, with that one's handle. Reads that have begun end with the former.
  void ReplaceSession(const std::shared_ptr<DBSession>& former, std::shared_ptr<DBSession>);
  // Null for a handle that is not open. Also: GetSessionValue, LookupSessionDriver,
  // LookupSessionServerDriver, LookupSessionDriverHandle.
  std::shared_ptr<DBSession> LookupSession(DBSessionHandle);
  // In the order of their handles. Also: SessionAt, GetSessionCount.
  std::vector<DBSessionEntry> ListSessions();

  // The first session of the calling thread and this driver that the texts describe; null when there is none.
  // A session whose connect buffer asks for it is found only with the same connect text.
  std::shared_ptr<DBSession> FindSession(std::string_view driverName, const DBLogOnTexts&, DBLogOnMatch,
                                         const DBGlobalBuffer* connectBuffer = nullptr);
  // A session of the calling thread with this driver, server, database and user: one whose connect text leads
  // elsewhere only if there is no other.
  std::shared_ptr<DBSession> FindSessionByLogOn(std::string_view driverName, const DBLogOnTexts&);

  // Logs the session off and removes it; when the driver refuses, it stays. A handle that is not open answers
  // error::notSupported.
  ErrorCode ReleaseSession(DBSessionHandle);
  // Removes the session whatever its driver says.
  void RemoveSession(DBSessionHandle);
  // The same for one whose server cannot be reached. One that somebody relies on is only set aside: nobody
  // else knows its password.
  void DropLostSession(DBSessionHandle);
  // Finds a session that was set aside, as FindSession does, and enters it again. Its driver connects anew.
  std::shared_ptr<DBSession> TakeUpLostSession(std::string_view driverName, const DBLogOnTexts&, DBLogOnMatch,
                                               const DBGlobalBuffer* connectBuffer = nullptr);
  // The same for one that FindSessionByLogOn would find. Without any, it answers an outdated session, as who
  // logs off means that too.
  std::shared_ptr<DBSession> TakeUpLostSessionByLogOn(std::string_view driverName, const DBLogOnTexts&);
  // Whether TakeUpLostSession would find one.
  bool HasLostSession(std::string_view driverName, const DBLogOnTexts&, DBLogOnMatch,
                      const DBGlobalBuffer* connectBuffer);
  // Forgets those of a thread that were set aside, but for the needed ones.
  void ForgetLostSessions(uint32_t threadId, const std::function<bool(const DBSession&)>& isNeeded);

 private:
  struct LoadedDriver {
    std::shared_ptr<DriverDLL> driver;
    std::set<uint32_t> threads;
  };
  using Sessions = std::map<DBSessionHandle, std::shared_ptr<DBSession>>;

  template <class Driver>
  ErrorCode getDriver(std::string_view name, std::shared_ptr<Driver>&);
  template <class Driver>
  ErrorCode loadDriver(const std::string& name);
  const std::vector<std::string>& knownDrivers();

  QMReadWriteLock lock_;
  std::optional<std::vector<std::string>> known_;
  std::vector<LoadedDriver> loaded_;
  std::map<std::string, QMErrorInfoPtr> failedServerDrivers_;  // by name, with the reason
  Sessions sessions_, lost_;                                   // The lost ones are those that were set aside.
  DBSessionHandle nextSession_ = 0;
};

// The registry of this process. It is there from its first use until the process ends.
DBDriverRegistry& DBRegistry();

// Whether a driver of that name can be loaded, as the kind that its name tells.
bool DBKnownDriverIsAvailable(std::string_view name);
bool DBIsDAODriverPresent();

// The text of a value below a key of the user, or else of the machine; nothing when neither has it.
std::optional<std::string> DBReadRegistryValue(std::string_view key, std::string_view name);

}  // namespace vr
