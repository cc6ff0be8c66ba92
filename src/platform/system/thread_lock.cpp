/*
 * Lists the live ThreadLock objects of the whole process, so that Find can give a thread the lock
 * it already holds on a file. Constructor, destructor and Find all take the one mutex.
 */
#include "platform/system/thread_lock.h"

#include <algorithm>
#include <mutex>
#include <vector>

namespace vr {
namespace {

// Libraries may let their locks go after the statics of this one have ended.
struct SharedLocks {
  std::mutex mutex;
  std::vector<const ThreadLock*> locks;
};
SharedLocks& sharedLocks() {
  static auto& shared = *new SharedLocks;
  return shared;
}

}  // namespace

ThreadLock::ThreadLock(uint32_t threadId, FileNumbers file, std::shared_ptr<void> lock)
    : threadId_(threadId), file_(file), lock_(std::move(lock)) {
  const std::lock_guard guard(sharedLocks().mutex);
  sharedLocks().locks.push_back(this);
}

ThreadLock::~ThreadLock() {
  const std::lock_guard guard(sharedLocks().mutex);
  std::erase(sharedLocks().locks, this);
}

std::shared_ptr<void> ThreadLock::Find(uint32_t threadId, FileNumbers file) {
  const std::lock_guard guard(sharedLocks().mutex);
  const auto& locks = sharedLocks().locks;
  const auto found = std::ranges::find_if(
      locks, [&](const ThreadLock* one) { return one->threadId_ == threadId && one->file_ == file; });
  // The shared_ptr is copied before the mutex is let go, so the lock stays held even if its
  // ThreadLock ends right after.
  return found == locks.end() ? nullptr : (*found)->lock_;
}

}  // namespace vr
