// Threads, what they wait for, the messages they send each other, and what each keeps for itself.
#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

#include "platform/window/message.h"

namespace vr {

constexpr uint32_t kForever = UINT32_MAX;  // as a limit in milliseconds

// The calling thread's number. Never 0, and no thread gets it again.
uint32_t currentThreadId();

// What a thread can wait for. It must outlive every wait.
class CSyncObject {
 public:
  CSyncObject(const CSyncObject&) = delete;
  CSyncObject& operator=(const CSyncObject&) = delete;
  virtual ~CSyncObject();
  bool Lock(uint32_t milliseconds = kForever);  // Answers false if the time ran out.

 protected:
  CSyncObject(uint32_t count, bool taken) : count_(count), taken_(taken) {}
  void signal(uint32_t count);   // under the lock of all waits
  std::atomic<uint32_t> count_;  // above 0: waits end

 private:
  friend struct Wait;
  const bool taken_;  // whether a wait that ends takes 1 from the count
  std::vector<struct Wait*> waits_;
};

class CEvent : public CSyncObject {
 public:
  explicit CEvent(bool manualReset = false, bool set = false) : CSyncObject(set, !manualReset) {}
  void SetEvent();  // without manual reset, one wait ends
  void ResetEvent();
};

class CSemaphore : public CSyncObject {
 public:
  CSemaphore(uint32_t count, uint32_t most) : CSyncObject(count, true), most_(most) {}
  bool Unlock(uint32_t count = 1);  // false when that would be more than the most

 private:
  const uint32_t most_;
};

// Answers the place of the first object that is ready, which alone is taken, or -1 when the time is over.
// Meanwhile the thread's windows go on working.
int waitServingWindows(std::initializer_list<CSyncObject*> objects, uint32_t milliseconds = kForever);

// How a thread's windows are served while it waits. The window module gives one to each thread that has
// windows.
class WindowPump {
 public:
  virtual void serve(
      uint32_t milliseconds) = 0;  // handles what has come; waits for more until then, or until wake()
  virtual void
  wake() = 0;  // from any thread; counts also when it comes before serve(). Must not wait or lock.

 protected:
  ~WindowPump() = default;
};
void setWindowPump(WindowPump*);  // Sets the calling thread's pump; null removes it.

// A thread that runs from its construction. An exception that leaves the body ends the process.
class Thread {
 public:
  Thread(const std::string& name, std::function<void()> body);  // throws std::bad_alloc when none can be made
  ~Thread();                                                    // waits for the end
  Thread(const Thread&) = delete;
  uint32_t id() const { return id_; }
  CSyncObject& ended() { return ended_; }

 private:
  struct Running;
  CEvent ended_{true};
  std::unique_ptr<Running> running_;
  uint32_t id_ = 0;
};

// Each thread has a queue, from the moment it has a number. Messages are in the order of posting.
// Answers false if the thread is gone.
bool PostThreadMessage(uint32_t thread, uint32_t id, uintptr_t wParam = 0, intptr_t lParam = 0);
void PostQuitMessage(int exitCode);          // to the calling thread
bool PeekMessage(Msg&, bool remove = true);  // Answers false if no message waits.
bool GetMessage(Msg&);  // Waits, serving windows. Answers false for WM_QUIT, with the exit code in wParam.

// One T for each thread. It is destroyed when its thread ends, or with this object, whichever comes first.
class ThreadSlot {
 protected:
  ThreadSlot();
  ~ThreadSlot();
  void* get() const;
  std::shared_ptr<void> exchange(std::shared_ptr<void>) const;  // Answers the one from before.

 private:
  struct Store;
  const size_t place_;
  std::shared_ptr<Store> store_;
};
template <class T>
class PerThread : ThreadSlot {
 public:
  T* get() const { return static_cast<T*>(ThreadSlot::get()); }  // null: none yet
  // Several threads may hold one T, as a server thread does while it works for a caller that waits.
  std::shared_ptr<T> set(std::shared_ptr<T> data) const {
    return std::static_pointer_cast<T>(exchange(std::move(data)));
  }
};

// Many read or one writes. A thread holds it once: no second lock, no change from reading to writing. Readers
// that come while a writer waits come after it.
class ReadWriteLock {
 public:
  enum Mode : uint8_t { None, Reading, Writing };
  ReadWriteLock();
  ~ReadWriteLock();
  bool LockRead(uint32_t milliseconds = kForever);
  bool LockWrite(uint32_t milliseconds = kForever);
  bool Unlock();      // Answers false if the calling thread holds nothing.
  Mode held() const;  // How the calling thread holds it.

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace vr
