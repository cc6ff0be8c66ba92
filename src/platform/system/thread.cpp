/*
 * Builds waits, messages and per-thread data on one table of threads and one mutex, allWaits(). A
 * wait enters itself in the list of each object it waits for; signal() sets an object's count and
 * wakes the waits in its list, and a woken thread looks for itself whether it can take something.
 * A message queue is such an object too, so GetMessage() waits like the others. A thread gets its
 * ThreadState on first use or from the Thread constructor, and ThreadEnd takes it out of the
 * table. ReadWriteLock stands apart, with its own mutex and list of holders.
 */
#include "platform/system/thread.h"

#include <pthread.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace vr {
namespace {

using Clock = std::chrono::steady_clock;

std::mutex& allWaits() {  // guards every count that changes, every list of waits and every message queue
  static auto* mutex = new std::mutex;  // never destroyed: threads may outlive the library's static objects
  return *mutex;
}

struct Limit {
  bool none;
  Clock::time_point end;
  explicit Limit(uint32_t milliseconds)
      : none(milliseconds == kForever),
        end(none ? Clock::time_point() : Clock::now() + std::chrono::milliseconds(milliseconds)) {}
  bool over() const { return !none && Clock::now() >= end; }
  uint32_t left() const {
    if (none) return kForever;
    // Rounds up: 0.4 ms left must not become 0, or the pump would be asked again and again without
    // waiting.
    auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
    return uint32_t(std::max<int64_t>(left, 0));
  }
};

// Waits until test() holds, or the limit is over; answers which.
template <class Test>
bool waitUntil(std::condition_variable& changed, std::unique_lock<std::mutex>& lock, const Limit& limit,
               Test test) {
  if (!limit.none) return changed.wait_until(lock, limit.end, test);
  changed.wait(lock, test);
  return true;
}

struct Queue : CSyncObject {  // ready while it holds messages
  Queue() : CSyncObject(0, false) {}
  std::deque<Msg> messages;
  // The count is the number of messages. A wait takes nothing from it; it falls when PeekMessage()
  // removes one.
  void changed() { signal(uint32_t(messages.size())); }
};

struct ThreadState {
  Queue queue;
  WindowPump* pump = nullptr;
  std::vector<void*> slots;                  // by ThreadSlot; each slot's store owns them
  std::vector<std::function<void()>> atEnd;  // empty the slots
  CEvent* ended = nullptr;
};

std::atomic<uint32_t> lastId{0};
using Threads = std::unordered_map<uint32_t, std::unique_ptr<ThreadState>>;
Threads& threads() {
  static auto* all = new Threads;
  return *all;
}

uint32_t addThread(std::unique_ptr<ThreadState> state) {
  // Begins with 1, so that an ownId of 0 can mean that the thread has no number yet.
  uint32_t id = ++lastId;
  std::lock_guard lock(allWaits());
  threads().emplace(id, std::move(state));
  return id;
}

// Plain values, so that they can still be read while the thread's other data go.
thread_local uint32_t ownId = 0;
thread_local ThreadState* ownState = nullptr;

struct ThreadEnd {
  ~ThreadEnd() {
    // The list is moved out first, since the functions may add to it while they run. The limit of
    // four rounds keeps data that go on making new data from holding up the end.
    for (int round = 0; round < 4 && !ownState->atEnd.empty(); ++round)  // data may make new data as they go
      for (auto& empty : std::exchange(ownState->atEnd, {})) empty();
    CEvent* ended = ownState->ended;
    ownState = nullptr;
    Threads::node_type gone;
    {
      // From here on PostThreadMessage() answers false. The event is set only afterwards, so
      // whoever sees it finds the thread gone from the table. The state itself is destroyed last,
      // outside the lock.
      std::lock_guard lock(allWaits());
      gone = threads().extract(ownId);
    }
    if (ended) ended->SetEvent();
  }
};

void become(uint32_t id, ThreadState* state) {
  ownId = id;
  ownState = state;
  static thread_local ThreadEnd end;
  static_cast<void>(&end);  // makes it for this thread; its destructor runs when the thread ends
}

ThreadState* thisThread() {  // null while the thread's last data go
  // A number without a state means that the thread is ending; a new state would enter the table
  // after the clean-up has run.
  if (ownId) return ownState;
  auto state = std::make_unique<ThreadState>();
  ThreadState* plain = state.get();
  become(addThread(std::move(state)), plain);
  return plain;
}

}  // namespace

uint32_t currentThreadId() {
  thisThread();
  return ownId;
}

// One thread that waits for some objects.
struct Wait {
  std::initializer_list<CSyncObject*> objects;
  WindowPump* pump;
  std::condition_variable changed = {};

  void enter() {
    for (auto* object : objects) object->waits_.push_back(this);
  }
  void leave() {
    for (auto* object : objects) std::erase(object->waits_, this);
  }
  // Takes from the first ready object in order and from no other. With {a, b}, a at 0 and b a
  // semaphore at 3, it answers 1 and b falls to 2.
  int take() {
    int place = 0;
    for (auto* object : objects) {
      if (object->count_) {
        if (object->taken_) --object->count_;
        return place;
      }
      ++place;
    }
    return -1;
  }
  int run(const Limit& limit) {
    std::unique_lock lock(allWaits());
    enter();
    int taken = take();
    while (taken < 0 && !limit.over()) {
      if (pump) {
        // serve() may run code that sets events or posts messages, which needs this mutex.
        lock.unlock();
        try {
          pump->serve(limit.left());
        } catch (...) {
          // The objects' lists still point at this Wait, which goes with the stack, so it must
          // leave them, under the lock, before the exception goes on.
          lock.lock();
          leave();
          throw;
        }
        lock.lock();
      } else if (limit.none) {
        changed.wait(lock);
      } else {
        changed.wait_until(lock, limit.end);
      }
      taken = take();
    }
    leave();
    return taken;
  }
};

static int waitFor(std::initializer_list<CSyncObject*> objects, uint32_t milliseconds, WindowPump* pump) {
  return Wait{objects, pump}.run(Limit(milliseconds));
}

CSyncObject::~CSyncObject() = default;

bool CSyncObject::Lock(uint32_t milliseconds) {
  if (!milliseconds && !count_) return false;  // long operations ask for their cancel event all the time
  return waitFor({this}, milliseconds, nullptr) == 0;
}

void CSyncObject::signal(uint32_t count) {
  count_ = count;
  if (!count) return;
  // All waits are woken even when the count is 1: the first to get the lock may take it, and the
  // others then find 0 and wait on. A thread with a pump sleeps in serve() and not on the
  // condition, so it needs wake().
  for (auto* wait : waits_) {
    wait->changed.notify_one();
    if (wait->pump) wait->pump->wake();
  }
}

void CEvent::SetEvent() {
  std::lock_guard lock(allWaits());
  signal(1);
}
void CEvent::ResetEvent() {
  std::lock_guard lock(allWaits());
  signal(0);
}

bool CSemaphore::Unlock(uint32_t count) {
  std::lock_guard lock(allWaits());
  // Subtracts instead of adding, so that a large count cannot overflow: with a most of 5 and a
  // count of 4, Unlock(2) compares 2 > 1 and is refused. This needs a first count no higher than
  // the most.
  if (count > most_ - count_) return false;
  signal(count_ + count);
  return true;
}

int waitServingWindows(std::initializer_list<CSyncObject*> objects, uint32_t milliseconds) {
  ThreadState* state = thisThread();
  return waitFor(objects, milliseconds, state ? state->pump : nullptr);
}

void setWindowPump(WindowPump* pump) {
  if (ThreadState* state = thisThread()) state->pump = pump;
}

struct Thread::Running {
  std::thread thread;
};

Thread::Thread(const std::string& name, std::function<void()> body) : running_(std::make_unique<Running>()) {
  auto state = std::make_unique<ThreadState>();
  state->ended = &ended_;
  ThreadState* plain = state.get();
  // Entered before the thread starts, so messages posted to id() wait in its queue even if the
  // body has not begun.
  id_ = addThread(std::move(state));
  try {
    running_->thread = std::thread([this, plain, name, body = std::move(body)] {
      become(id_, plain);
      pthread_setname_np(pthread_self(), name.substr(0, 15).c_str());  // longer names are refused
      body();
    });
  } catch (const std::system_error&) {
    std::lock_guard lock(allWaits());
    threads().erase(id_);
    throw std::bad_alloc();
  }
}

Thread::~Thread() {
  running_->thread.join();
}

bool PostThreadMessage(uint32_t thread, uint32_t id, uintptr_t wParam, intptr_t lParam) {
  std::lock_guard lock(allWaits());
  auto found = threads().find(thread);
  if (found == threads().end()) return false;
  Queue& queue = found->second->queue;
  queue.messages.push_back({id, wParam, lParam});
  queue.changed();
  return true;
}

void PostQuitMessage(int exitCode) {
  PostThreadMessage(currentThreadId(), WM_QUIT, uintptr_t(exitCode));
}

bool PeekMessage(Msg& message, bool remove) {
  ThreadState* state = thisThread();
  if (!state) return false;
  std::lock_guard lock(allWaits());
  auto& messages = state->queue.messages;
  if (messages.empty()) return false;
  message = messages.front();
  if (!remove) return true;
  messages.pop_front();
  state->queue.changed();
  return true;
}

bool GetMessage(Msg& message) {
  while (!PeekMessage(message)) {
    ThreadState* state = thisThread();
    if (!state) return false;
    waitServingWindows({&state->queue});
  }
  return message.id != WM_QUIT;
}

// Owns the values. The threads' slots hold plain pointers to them, which get() reads without a
// lock because a thread reads only its own slots.
struct ThreadSlot::Store {
  std::mutex mutex;
  std::unordered_map<uint32_t, std::shared_ptr<void>> values;  // by thread
};

static size_t nextPlace() {
  // A place is not given twice, so a pointer that a destroyed ThreadSlot leaves in a thread's
  // slots is not read through a later one.
  static std::atomic<size_t> next{0};
  return next++;
}

ThreadSlot::ThreadSlot() : place_(nextPlace()), store_(std::make_shared<Store>()) {}
ThreadSlot::~ThreadSlot() {
  std::unique_lock lock(store_->mutex);
  auto values = std::exchange(store_->values, {});
  lock.unlock();  // before they are destroyed
}

void* ThreadSlot::get() const {
  return ownState && place_ < ownState->slots.size() ? ownState->slots[place_] : nullptr;
}

std::shared_ptr<void> ThreadSlot::exchange(std::shared_ptr<void> value) const {
  ThreadState* state = thisThread();
  if (!state) return value;
  if (place_ >= state->slots.size()) state->slots.resize(place_ + 1);
  state->slots[place_] = value.get();
  std::lock_guard lock(store_->mutex);
  auto [entry, isNew] = store_->values.try_emplace(ownId);
  if (isNew) {
    state->atEnd.push_back([weak = std::weak_ptr(store_), state, place = place_] {
      auto store = weak.lock();
      if (!store) return;
      std::unique_lock lock(store->mutex);
      auto last = store->values.extract(ownId);
      lock.unlock();
      // Cleared before the value goes, so that get() answers null while it is being destroyed.
      state->slots[place] = nullptr;
    });
  }
  return std::exchange(entry->second, std::move(value));
}

struct ReadWriteLock::State {
  std::mutex mutex;
  std::condition_variable changed;
  struct Holder {
    uint32_t thread;
    Mode mode;
  };
  std::vector<Holder> holders;  // readers, or one writer
  int waitingWriters = 0;
  bool writing = false;

  auto findThisThread() { return std::ranges::find(holders, currentThreadId(), &Holder::thread); }
  bool isHeldByThisThread() { return findThisThread() != holders.end(); }
};

ReadWriteLock::ReadWriteLock() : state_(std::make_unique<State>()) {}
ReadWriteLock::~ReadWriteLock() = default;

bool ReadWriteLock::LockRead(uint32_t milliseconds) {
  State& s = *state_;
  std::unique_lock lock(s.mutex);
  if (s.isHeldByThisThread()) return false;
  if (!waitUntil(s.changed, lock, Limit(milliseconds), [&] { return !s.writing && !s.waitingWriters; }))
    return false;
  s.holders.push_back({currentThreadId(), Reading});
  return true;
}

bool ReadWriteLock::LockWrite(uint32_t milliseconds) {
  State& s = *state_;
  std::unique_lock lock(s.mutex);
  // False at once, even with kForever: a reader that waited here to write would wait for itself.
  if (s.isHeldByThisThread()) return false;
  ++s.waitingWriters;
  bool free = waitUntil(s.changed, lock, Limit(milliseconds), [&] { return s.holders.empty(); });
  --s.waitingWriters;
  if (!free) {
    s.changed.notify_all();  // for the readers that stood behind
    return false;
  }
  s.writing = true;
  s.holders.push_back({currentThreadId(), Writing});
  return true;
}

bool ReadWriteLock::Unlock() {
  State& s = *state_;
  std::lock_guard lock(s.mutex);
  const auto own = s.findThisThread();
  if (own == s.holders.end()) return false;
  s.holders.erase(own);
  s.writing = false;
  // While a reader is left no writer can go on, so only the last one wakes the others. All are
  // woken, because readers and writers wait on the same condition.
  if (s.holders.empty()) s.changed.notify_all();
  return true;
}

ReadWriteLock::Mode ReadWriteLock::held() const {
  std::lock_guard lock(state_->mutex);
  const auto own = state_->findThisThread();
  return own == state_->holders.end() ? None : own->mode;
}

}  // namespace vr
