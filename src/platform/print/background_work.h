// Work that one thread does in order, while the caller goes on. When a piece of work throws, those that wait
// are dropped, and every later call throws the same again. All calls come from one thread.
#pragma once
#include <condition_variable>
#include <exception>
#include <functional>
#include <mutex>
#include <queue>
#include <thread>

namespace vr {

class BackgroundWork {
 public:
  static constexpr size_t kMostWaiting = 4;  // pieces of work, the one being done included

  BackgroundWork() = default;
  ~BackgroundWork();  // waits only for the work that has begun

  void Add(std::function<void()>);  // Waits while kMostWaiting are waiting already.
  void Finish();                    // Waits until all is done.

 private:
  void run();
  void doHere(const std::function<void()>&);
  void rethrow();

  std::thread thread_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::queue<std::function<void()>> waiting_;  // The first is being done.
  bool ending_ = false;
  std::exception_ptr failure_;
};

}  // namespace vr
