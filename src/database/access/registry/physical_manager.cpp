#include "database/access/registry/physical_manager.h"

#include "database/access/registry/driver_registry.h"
#include "database/access/registry/first_failure.h"
#include "database/access/registry/opened_list.h"
#include "database/dictionary/catalog.h"

namespace vr {
namespace {

template <class Work>
ErrorCode inDatabaseLayer(const Work& work) {
  return withCause(error::physicalDatabaseNotFound, guarded(work));
}

}  // namespace

ErrorCode DBPhysicalManager::LogOnServer(DBClientLogOn client, DBSessionHandle& session) {
  client.mayPrompt = false;
  return inDatabaseLayer([&] { return DBLogOnServerByName(client, session); });
}

ErrorCode DBPhysicalManager::LogOffServer(std::string_view driverName, const DBLogOnTexts& logOn) {
  return inDatabaseLayer([&] { return DBLogOffServerByName(driverName, logOn); });
}

ErrorCode DBPhysicalManager::ThreadEnd(uint32_t threadId) {
  return inDatabaseLayer([threadId] {
    FirstFailure failure;
    DictStoredCatalog::CloseThreadCatalogs(threadId);
    failure.Note(DBReleaseThreadSessions({.kept = true, .used = true, .threadId = threadId}));
    failure.Note(DBRegistry().DetachThread(threadId));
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
