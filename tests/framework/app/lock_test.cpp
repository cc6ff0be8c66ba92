/*
 * Checks when the lock guards really lock, how they nest within a thread, and how a call on the
 * server thread shares the locks of its waiting caller. Whether a lock is free is asked from
 * another thread, since the holder itself could enter again. The tests hold a guard, probe from
 * outside, and probe again once the guard is gone.
 */
#include "framework/app/lock.h"

#include "framework/app/module_app.h"
#include "framework/app/server_thread.h"

using namespace vr;

namespace {

// Waits for the thread to end before reading `result`, so the plain bool needs no further
// synchronization.
template <class F>
bool inAnotherThread(F f) {
  bool result = false;
  Thread("other", [&] { result = f(); }).ended().Lock();
  return result;
}
bool isFree(QMCriticalSection& mutex) {
  return inAnotherThread([&] { return std::unique_lock(mutex, std::try_to_lock).owns_lock(); });
}
bool canRead(QMReadWriteLock& lock) {
  return inAnotherThread([&] { return lock.LockRead(0) && lock.Unlock(); });
}

}  // namespace

TEST_CASE("Guards lock in thread-safe mode, and while there is no application") {
  struct {
    bool application, threadSafe, locks;
  } cases[] = {{false, false, true}, {true, false, false}, {true, true, true}};
  for (auto& c : cases) {
    CAPTURE(c.application);
    CAPTURE(c.threadSafe);
    std::optional<QMModuleApp> app;
    if (c.application) app.emplace().SetThreadSafe(c.threadSafe);
    QMCriticalSection mutex;
    QMReadWriteLock lock;
    {
      // With `false` the second guard starts without the lock and takes it at `Lock()`.
      QMConditionalLock held(mutex), later(mutex, false);
      CHECK(isFree(mutex) == !c.locks);
      held.Unlock();
      CHECK(isFree(mutex));
      later.Lock();
      CHECK(isFree(mutex) == !c.locks);
      DBReadWriteLockGuard guard(lock);
      // Succeeds even when locking is off; `IsHeldByThread` tells whether the lock was really
      // taken.
      CHECK(guard.LockExclusive());
      CHECK(guard.IsHeldByThread() == c.locks);
      CHECK(canRead(lock) == !c.locks);
    }
    CHECK(isFree(mutex));
    CHECK(canRead(lock));
    if (app) app->SetThreadSafe(false);
  }
}

TEST_CASE("A guard goes on with what the thread holds, and leaves it held") {
  QMReadWriteLock lock;
  DBReadWriteLockGuard outer(lock);
  CHECK(outer.LockShared());
  {
    DBReadWriteLockGuard inner(lock);
    // Succeeds although the thread only reads: the inner guard neither upgrades the lock nor
    // releases it at its end.
    CHECK(inner.LockExclusive());
  }
  CHECK(outer.LockShared());  // a second time
  CHECK(lock.held() == QMReadWriteLock::Reading);
  // One unlock is enough, though `LockShared` was called twice.
  outer.Unlock();
  CHECK(lock.held() == QMReadWriteLock::None);
}

TEST_CASE("A call on the server thread enters what its caller holds") {
  QMCriticalSection mutex;
  QMReadWriteLock lock;
  REQUIRE(EnableDLLServerThread() == 0);
  // Runs on the server thread while the caller waits for it. If it did not count as the holder,
  // each would wait for the other forever.
  auto enter = [&] {
    QMConditionalLock inner(mutex);
    DBReadWriteLockGuard guard(lock);
    CHECK(guard.LockShared());
  };
  {
    QMConditionalLock outer(mutex);
    DBReadWriteLockGuard guard(lock);
    CHECK(guard.LockExclusive());
    CHECK(CallOnDLLServerThread(enter) == 0);
    // The inner guards have ended by now and must not have released what the caller holds.
    CHECK_FALSE(isFree(mutex));
    CHECK_FALSE(canRead(lock));
  }
  CHECK(isFree(mutex));
  CHECK(canRead(lock));
  // With nothing held by the caller, the same guards take the locks themselves and free them
  // again.
  CHECK(CallOnDLLServerThread(enter) == 0);
  CHECK(isFree(mutex));
  CHECK(canRead(lock));
  DisableDLLServerThread();
}
