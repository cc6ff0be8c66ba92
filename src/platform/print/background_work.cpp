/*
 * Hands work to one thread, which does it in the order of the Add() calls; if no thread can be
 * had, Add() does it itself. One mutex guards what the thread shares with its callers, and one
 * condition wakes both sides. Work that throws on the thread empties the queue, and every later
 * Add() or Finish() throws the same again.
 */
#include "platform/print/background_work.h"

#include "platform/system/start_thread.h"

namespace vr {

BackgroundWork::~BackgroundWork() {
  // The thread ends after the work it is at. What still waits is dropped, so call Finish() first
  // to have it done.
  if (!thread_.joinable()) return;
  {
    std::lock_guard lock(mutex_);
    ending_ = true;
  }
  changed_.notify_all();
  thread_.join();
}

void BackgroundWork::Add(std::function<void()> work) {
  if (!startThread(thread_, &BackgroundWork::run, this)) return doHere(work);
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [&] { return waiting_.size() < kMostWaiting; });
  rethrow();
  waiting_.push(std::move(work));
  lock.unlock();  // Otherwise the thread would wake only to wait for the lock.
  changed_.notify_all();
}

// The system has no thread left.
void BackgroundWork::doHere(const std::function<void()>& work) {
  rethrow();
  try {
    work();
  } catch (...) {
    failure_ = std::current_exception();
    throw;
  }
}

void BackgroundWork::Finish() {
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [&] { return waiting_.empty(); });
  rethrow();
}

void BackgroundWork::run() {
  std::unique_lock lock(mutex_);
  for (;;) {
    changed_.wait(lock, [&] { return ending_ || !waiting_.empty(); });
    if (ending_) return;
    const std::function<void()>& work = waiting_.front();  // stays where it is while others are added
    lock.unlock();
    std::exception_ptr failure;
    try {
      work();
    } catch (...) {
      failure = std::current_exception();
    }
    lock.lock();
    if (failure) {
      failure_ = failure;
      waiting_ = {};
    } else {
      // Popped only when done: an empty queue tells Finish() that nothing is running any more.
      waiting_.pop();
    }
    changed_.notify_all();
  }
}

void BackgroundWork::rethrow() {
  if (failure_) std::rethrow_exception(failure_);
}

}  // namespace vr
