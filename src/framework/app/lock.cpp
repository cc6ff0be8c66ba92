/*
 * Takes a mutex or a read-write lock for a scope and notes each one taken in heldLocks of the
 * current thread data. Before a guard would wait, it looks in that list: a lock noted there counts
 * as held, so a thread that works with another's data gets past what that other one holds. Only
 * the guard that took a lock removes the note and gives the lock back.
 */
#include "framework/app/lock.h"

#include "framework/app/module_app.h"

namespace vr {

bool engineUsesLocks() {
  return engineThreadSafe || !QMGetModuleApp();
}

static bool isHeldForThread(const void* lock) {
  auto& held = QMGetThreadData().heldLocks;
  return std::find(held.begin(), held.end(), lock) != held.end();
}
// Searches from the end and drops one entry: nested guards of one recursive mutex list it twice,
// and the outer guard's entry must outlive the inner one.
static void release(const void* lock) {
  auto& held = QMGetThreadData().heldLocks;
  auto last = std::find(held.rbegin(), held.rend(), lock);
  if (last != held.rend()) held.erase(std::next(last).base());
}

QMConditionalLock::QMConditionalLock(QMCriticalSection& mutex, bool lockNow) : lock_(mutex, std::defer_lock) {
  if (lockNow) Lock();
}

void QMConditionalLock::Lock() {
  if (!enabled_ || lock_.owns_lock()) return;
  if (!lock_.try_lock()) {
    if (isHeldForThread(lock_.mutex())) return;  // this is the server thread, and its caller has the lock
    lock_.lock();
  }
  QMGetThreadData().heldLocks.push_back(lock_.mutex());
}

void QMConditionalLock::Unlock() {
  if (!lock_.owns_lock()) return;
  release(lock_.mutex());
  lock_.unlock();
}

bool DBReadWriteLockGuard::IsHeldByThread() const {
  return lock_.held() != QMReadWriteLock::None || isHeldForThread(&lock_);
}

bool DBReadWriteLockGuard::lock(bool (QMReadWriteLock::*take)(uint32_t)) {
  if (!enabled_ || IsHeldByThread()) return true;
  taken_ = (lock_.*take)(kForever);
  if (taken_) QMGetThreadData().heldLocks.push_back(&lock_);
  return taken_;
}

void DBReadWriteLockGuard::Unlock() {
  if (!std::exchange(taken_, false)) return;
  release(&lock_);
  lock_.Unlock();
}

}  // namespace vr
