#include "database/access/registry/physical_manager.h"

#include "database/access/registry/driver_registry.h"
#include "database/access/registry/first_failure.h"
#include "database/access/registry/opened_list.h"
#include "database/dictionary/catalog.h"

namespace vr {
namespace {

template <class Work>
ErrorCode inDatabaseLayer(const Work& work) {
  const ErrorCode result = guarded(work);
  return result ? QMSetError(error::physicalDatabaseNotFound, result) : result;
}

}  // namespace

ErrorCode DBPhysicalManager::LogOnServer(DBClientLogOn client, DBSessionHandle& session) {
  client.mayPrompt = false;
  return inDatabaseLayer([&] { return DBLogOnServerByName(client, session); });
}

ErrorCode DBPhysicalManager::LogOffServer(std::string_view driverName, const DBLogOnTexts& logOn) {
  return inDatabaseLayer([&] { return DBLogOffServerByName(driverName, logOn); });
}

ErrorCode DBPhysicalManager::ThreadEnd() {
  return inDatabaseLayer([] {
    FirstFailure failure;
    DictStoredCatalog::CloseThreadCatalogs();
    failure.Note(DBReleaseThreadSessions({.kept = true, .used = true}));
    failure.Note(DBRegistry().DetachThread());
    return failure.Raise();
  });
}

ErrorCode DBPhysicalManager::Stop() {
  DBSetMatchLogOnInfo(false);
  return inDatabaseLayer([] {
    for (const DBSessionEntry& session : DBRegistry().ListSessions()) DBForgetSession(session.handle);
    DictStoredCatalog::CloseAll();
    return DBRegistry().CloseAll();
  });
}

}  // namespace vr
