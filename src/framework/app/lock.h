// Guards that lock only in thread-safe mode, or while there is no application: else one thread at a time uses
// the engine. The server thread (server_thread.h) may enter what the thread that it works for holds by them.
#pragma once
#include <mutex>

#include "platform/system/thread.h"

namespace vr {

using QMCriticalSection = std::recursive_mutex;
using QMEvent = CEvent;
using QMReadWriteLock = ReadWriteLock;  // never taken twice by one thread. Also: GetHolderMode, for held

bool engineUsesLocks();

class QMConditionalLock {
 public:
  explicit QMConditionalLock(QMCriticalSection&, bool lockNow = true);
  ~QMConditionalLock() { Unlock(); }
  QMConditionalLock(const QMConditionalLock&) = delete;
  void Lock();
  void Unlock();

 private:
  std::unique_lock<QMCriticalSection> lock_;
  const bool enabled_ = engineUsesLocks();
};

// Takes the lock until its end. When the thread holds it already, in whatever mode, it goes on and gives
// nothing back. Also: DBLockGuard.
class DBReadWriteLockGuard {
 public:
  explicit DBReadWriteLockGuard(QMReadWriteLock& lock) : lock_(lock) {}
  ~DBReadWriteLockGuard() { Unlock(); }
  DBReadWriteLockGuard(const DBReadWriteLockGuard&) = delete;
  bool LockShared() { return lock(&QMReadWriteLock::LockRead); }
  bool LockExclusive() { return lock(&QMReadWriteLock::LockWrite); }
  bool IsHeldByThread() const;
  void Unlock();

 private:
  bool lock(bool (QMReadWriteLock::*take)(uint32_t milliseconds));
  QMReadWriteLock& lock_;
  const bool enabled_ = engineUsesLocks();
  bool taken_ = false;
};

}  // namespace vr
