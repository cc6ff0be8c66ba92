/*
 * Puts events, semaphores, thread messages, a window pump, per-thread data and a read-write lock
 * to the test with real threads. Where an order matters, it is forced by events, atomics or
 * probing instead of by luck; the short sleeps only give a wrong implementation time to show
 * itself. The threads work on locals of the test by reference, so they have to end before these go
 * out of scope.
 */
#include "platform/system/thread.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

using namespace vr;

TEST_CASE("events and semaphores let through as many waits as they should") {
  // The manual event lets every wait through until it is reset; the other falls back after a
  // single one.
  CEvent manual(true), once;
  CHECK_FALSE(manual.Lock(0));
  manual.SetEvent();
  CHECK((manual.Lock(0) && manual.Lock(0)));
  manual.ResetEvent();
  CHECK_FALSE(manual.Lock(1));
  once.SetEvent();
  CHECK((once.Lock(0) && !once.Lock(0)));

  // Two of at most two are free at the start, so after giving two back a third Unlock must fail.
  CSemaphore two(2, 2);
  CHECK((two.Lock(0) && two.Lock(0) && !two.Lock(0)));
  CHECK(two.Unlock(2));
  CHECK_FALSE(two.Unlock());

  once.SetEvent();
  manual.SetEvent();
  // The answer is the index of the first one that is set, and only that one is taken; -1 means
  // that the time ran out.
  CHECK(waitServingWindows({&manual, &once}) == 0);
  CHECK(once.Lock(0));  // was not taken
  manual.ResetEvent();
  CHECK(waitServingWindows({&manual, &once}, 1) == -1);
}

TEST_CASE("no signal is lost between threads") {
  CSemaphore items(0, 100'000);
  CEvent stop(true);
  std::atomic<int> taken{0};
  {
    std::vector<std::unique_ptr<Thread>> workers;
    for (int i = 0; i < 4; ++i) {
      // A worker sees the stop only when no item is left, because the items come first in the
      // list. With the order reversed it could leave while items remain.
      workers.push_back(std::make_unique<Thread>("worker", [&] {
        while (waitServingWindows({&items, &stop}) == 0) ++taken;  // the items first
      }));
    }
    for (int i = 0; i < 20'000; ++i) items.Unlock();
    stop.SetEvent();
    for (auto& worker : workers) CHECK(worker->ended().Lock());
  }
  CHECK(taken == 20'000);
}

TEST_CASE("messages arrive in order, and quitting ends the loop") {
  std::vector<uint32_t> got;
  uintptr_t exitCode = 0;
  Thread server("server", [&] {
    Msg m;
    while (GetMessage(m)) got.push_back(m.id);
    exitCode = m.wParam;
  });
  // Must succeed at once, even if the server has not yet reached its first GetMessage.
  for (uint32_t id = WM_USER; id < WM_USER + 1000; ++id) REQUIRE(PostThreadMessage(server.id(), id));
  PostThreadMessage(server.id(), WM_QUIT, 7);
  server.ended().Lock();
  REQUIRE(got.size() == 1000);
  CHECK(std::is_sorted(got.begin(), got.end()));
  CHECK(exitCode == 7);
  CHECK_FALSE(PostThreadMessage(server.id(), WM_USER));
  CHECK(server.id() != currentThreadId());
  Msg m;
  CHECK_FALSE(PeekMessage(m));
  PostThreadMessage(currentThreadId(), WM_APP);
  // With false the message is only looked at, so the second call finds it again and takes it.
  CHECK((PeekMessage(m, false) && PeekMessage(m) && m.id == WM_APP));
  CHECK_FALSE(PeekMessage(m));
}

TEST_CASE("windows are served while their thread waits") {
  struct : WindowPump {
    std::mutex mutex;
    std::condition_variable changed;
    bool woken = false;
    std::atomic<int> painted{0};
    void serve(uint32_t milliseconds) override {
      ++painted;
      std::unique_lock lock(mutex);
      // The flag is kept under the mutex, so a wake that comes before the wait is not lost. The
      // wait lasts at most 5 ms, which keeps painted counting.
      changed.wait_for(lock, std::chrono::milliseconds(std::min(milliseconds, 5u)), [&] { return woken; });
      woken = false;
    }
    void wake() override {
      std::lock_guard lock(mutex);
      woken = true;
      changed.notify_one();
    }
  } pump;
  CEvent done;
  setWindowPump(&pump);
  Thread worker("worker", [&] {
    while (pump.painted < 3) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    done.SetEvent();
  });
  CHECK(waitServingWindows({&done}) == 0);
  CHECK(waitServingWindows({&done}, 10) == -1);
  // The pump is a local, so it must be unregistered before the function returns.
  setWindowPump(nullptr);
}

TEST_CASE("a thread's own data go when it ends, or when nobody needs them") {
  static std::atomic<int> alive{0};
  struct Data {
    Data() { ++alive; }
    ~Data() { --alive; }
  };
  {
    PerThread<Data> slot;
    CHECK(slot.get() == nullptr);
    Thread("short",
           [&] {
             slot.set(std::make_shared<Data>());
             CHECK(slot.get() != nullptr);
             // The second set lets go of the first object at once, so one is alive and not two.
             slot.set(std::make_shared<Data>());
             CHECK(alive == 1);
           })
        .ended()
        .Lock();
    CHECK(alive == 0);
    slot.set(std::make_shared<Data>());
    CEvent ready, end;
    Thread longer("long", [&] {
      slot.set(std::make_shared<Data>());
      ready.SetEvent();
      end.Lock();
    });
    ready.Lock();
    // One belongs to this thread, one to "long". The first goes with the slot at the end of the
    // block, although its thread lives on.
    CHECK(alive == 2);
    end.SetEvent();
  }
  CHECK(alive == 0);
}

TEST_CASE("readers share, a writer is alone, and readers wait behind a writer") {
  ReadWriteLock lock;
  CHECK_FALSE(lock.Unlock());
  CHECK(lock.LockRead());
  CHECK_FALSE(lock.LockRead(0));
  CHECK_FALSE(lock.LockWrite(0));  // no change from reading to writing
  CHECK(lock.held() == ReadWriteLock::Reading);
  std::atomic<int> reads{0};
  std::atomic<bool> hasGivenUp{false};
  {
    Thread writer("writer", [&] {
      CHECK_FALSE(lock.LockWrite(1));  // gives up: readers get in again
      hasGivenUp = true;
      CHECK(lock.LockWrite());
      CHECK(reads == 1);
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
      CHECK(reads == 1);
      lock.Unlock();
    });
    auto read = [&] {
      if (!lock.LockRead(5000)) return;
      ++reads;
      lock.Unlock();
    };
    // Probes from a thread of its own, since this one already holds the lock and would be refused
    // anyway. A refusal shows that the writer is waiting.
    const auto readersGetIn = [&] {
      bool getIn = false;
      Thread("reader", [&] {
        getIn = lock.LockRead(0);
        if (getIn) lock.Unlock();
      });
      return getIn;
    };
    while (!hasGivenUp || readersGetIn()) std::this_thread::yield();  // until the writer waits again
    // Counts this thread's own reading. The writer must find exactly 1 before and after its sleep:
    // it came after this reader, and the late one is still kept out.
    ++reads;
    Thread late("late", read);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    CHECK(reads == 1);
    lock.Unlock();
  }
  CHECK(reads == 2);
}
