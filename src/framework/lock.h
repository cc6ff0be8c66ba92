// Locks that are taken only in thread-safe mode: outside it, one thread at a time uses the engine.
#pragma once
#include <mutex>

#include "framework/thread_data.h"
#include "platform/system/thread.h"

namespace vr {

using QMCriticalSection = std::recursive_mutex;
using QMEvent = CEvent;
using QMReadWriteLock = ReadWriteLock;  // never taken twice by one thread

class QMConditionalLock {
 public:
  explicit QMConditionalLock(QMCriticalSection& mutex, bool lockNow = true) : lock_(mutex, std::defer_lock) {
    if (lockNow) Lock();
  }
  void Lock() {
    if (engineThreadSafe && !lock_.owns_lock()) lock_.lock();
  }
  void Unlock() {
    if (lock_.owns_lock()) lock_.unlock();
  }

 private:
  std::unique_lock<QMCriticalSection> lock_;
};

// Takes the lock until its end. When the thread holds it already, it goes on and gives nothing back. Also:
// DBLockGuard.
class DBReadWriteLockGuard {
 public:
  explicit DBReadWriteLockGuard(QMReadWriteLock& lock) : lock_(lock), enabled_(engineThreadSafe) {}
  ~DBReadWriteLockGuard() { Unlock(); }
  DBReadWriteLockGuard(const DBReadWriteLockGuard&) = delete;
  bool LockShared() { return !enabled_ || IsHeldByThread() || (taken_ = lock_.LockRead()); }
  bool LockExclusive() { return !enabled_ || IsHeldByThread() || (taken_ = lock_.LockWrite()); }
  bool IsHeldByThread() const { return lock_.held() != QMReadWriteLock::None; }
  void Unlock() {
    if (std::exchange(taken_, false)) lock_.Unlock();
  }

 private:
  QMReadWriteLock& lock_;
  const bool enabled_;
  bool taken_ = false;
};

}  // namespace vr
