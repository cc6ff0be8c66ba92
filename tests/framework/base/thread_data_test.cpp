/*
 * Checks the data the engine keeps by type through engineLocal: shared by all threads in the plain
 * mode, separate in thread-safe mode, destroyed when the thread ends, and lent to another thread
 * on request. ThreadSafeMode switches the mode for the rest of a test.
 */
#include "framework/base/thread_data.h"

#include <thread>

#include "platform/system/thread.h"

using namespace vr;

namespace {
struct Counter {
  int value = 0;
};
struct Noted {
  std::string* ends = nullptr;
  char name = 0;
  ~Noted() {
    if (ends) *ends += name;
  }
};
// engineLocal is asked by type, so two types that add nothing still get an object each.
struct First : Noted {};
struct Second : Noted {};
struct ThreadSafeMode {
  ThreadSafeMode() { engineThreadSafe = true; }
  ~ThreadSafeMode() { engineThreadSafe = false; }
};
int countedElsewhere() {
  int value;
  // Joining first makes sure that value has been written before it is read.
  std::thread([&] { value = ++engineLocal<Counter>().value; }).join();
  return value;
}
}  // namespace

TEST_CASE("Each thread has its own in thread-safe mode, else all share one") {
  engineLocal<Counter>().value = 10;
  CHECK(countedElsewhere() == 11);
  CHECK(engineLocal<Counter>().value == 11);
  ThreadSafeMode mode;
  engineLocal<Counter>().value = 20;
  // The new thread starts from a fresh 0 and counts to 1, while the 20 stays untouched.
  CHECK(countedElsewhere() == 1);
  CHECK(engineLocal<Counter>().value == 20);
}

TEST_CASE("What a thread keeps ends with it, the last first") {
  ThreadSafeMode mode;
  std::string ends;
  std::thread([&] {
    auto& first = engineLocal<First>();
    first.ends = &ends;
    first.name = '1';
    auto& second = engineLocal<Second>();
    second.ends = &ends;
    second.name = '2';
    static_cast<void>(QMSetError(5));
  }).join();
  CHECK(ends == "21");
}

TEST_CASE("A thread that serves another one works on its data") {
  ThreadSafeMode mode;
  static_cast<void>(QMSetError(100));
  engineLocal<Counter>().value = 1;
  auto caller = QMShareThreadData();
  std::thread([&] {
    static_cast<void>(QMSetError(7));
    // The call returns the data used so far, which must be put back later. In between, the counter
    // goes from 1 to 2 and error 101 lands with the caller, while the thread's own error 7 waits
    // unchanged.
    auto own = SetCurrentThreadData(caller);
    ++engineLocal<Counter>().value;
    static_cast<void>(QMSetError(101, 100));
    SetCurrentThreadData(own);
    CHECK(QMGetCurrentError().code() == ErrorCode(7));
  }).join();
  CHECK(engineLocal<Counter>().value == 2);
  CHECK(QMGetCurrentError().code() == ErrorCode(101));
  CHECK(QMGetCurrentError()->GetRootCode() == ErrorCode(100));
  // The main thread goes on to other tests, which should not find this error.
  QMClearError();
}
