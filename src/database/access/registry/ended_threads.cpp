#include "database/access/registry/ended_threads.h"

#include <mutex>

#include "database/access/registry/physical_manager.h"
#include "platform/system/thread.h"

namespace vr {
namespace {

struct EndedThreads {
  std::mutex lock;
  std::vector<uint32_t> ids;
};

// The list of ended threads is never destroyed, because threads may end as late as the process does.
EndedThreads& endedThreads() {
  static auto* threads = new EndedThreads;
  return *threads;
}

struct ThreadInUse {
  const uint32_t id = currentThreadId();
  ~ThreadInUse() {
    const std::lock_guard guard(endedThreads().lock);
    endedThreads().ids.push_back(id);
  }
};

}  // namespace

void DBNoteThreadEnd() {
  static auto& ofThreads = *new PerThread<ThreadInUse>;
  if (!ofThreads.get()) ofThreads.set(std::make_shared<ThreadInUse>());
}

void DBClearUpAfterThreads() {
  std::vector<uint32_t> ended;
  {
    const std::lock_guard guard(endedThreads().lock);
    ended.swap(endedThreads().ids);
  }
  if (ended.empty()) return;
  const QMErrorInfoPtr current = QMGetCurrentError();
  for (uint32_t id : ended)
    if (DBPhysicalManager::ThreadEnd(id)) static_cast<void>(QMSetCurrentError(current));
}

}  // namespace vr
