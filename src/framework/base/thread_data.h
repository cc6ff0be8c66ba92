// What the engine keeps for each thread: its current error, and whatever engineLocal() hands out. The server
// thread works on the data of the thread that it serves, so nothing of the engine is thread_local.
#pragma once
#include <atomic>
#include <memory>
#include <vector>

#include "framework/base/error.h"

namespace vr {

class QMThreadData {
 public:
  QMThreadData();
  ~QMThreadData();  // The data that were made last go first.
  QMThreadData(const QMThreadData&) = delete;

  const uint32_t threadId;  // The thread that the data were made for.
  QMErrorInfoPtr currentError;
  std::vector<const void*> heldLocks;  // The locks that its guards hold (lock.h).

  template <class T>
  T& local() {  // made on first use
    static const size_t place = nextPlace();
    if (place < locals_.size() && locals_[place]) return *static_cast<T*>(locals_[place]);
    return *static_cast<T*>(keep(place, std::make_shared<T>()));
  }

 private:
  static size_t nextPlace();
  void* keep(size_t place, std::shared_ptr<void>);
  std::vector<void*> locals_;
  std::vector<std::shared_ptr<void>> order_;
};

QMThreadData& QMGetThreadData();  // the calling thread's, made on first use
std::shared_ptr<QMThreadData> QMShareThreadData();
// Lets the calling thread work on another one's data, while that one waits. Answers what it had before.
std::shared_ptr<QMThreadData> SetCurrentThreadData(std::shared_ptr<QMThreadData>);

// Set once, before other threads use the engine (QMModuleApp::SetThreadSafe).
inline std::atomic<bool> engineThreadSafe{false};

QMThreadData& processData();  // what all threads share outside thread-safe mode; lives until the process ends

// The thread's T in thread-safe mode, else the process's.
template <class T>
T& engineLocal() {
  return (engineThreadSafe.load(std::memory_order_relaxed) ? QMGetThreadData() : processData()).local<T>();
}

}  // namespace vr
