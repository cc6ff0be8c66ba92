#include "framework/app/server_thread.h"

#include <deque>
#include <mutex>

#include "framework/app/library.h"
#include "framework/base/thread_data.h"
#include "platform/system/thread.h"
#include "platform/window/window_thread.h"

namespace vr {

namespace {

// Lies on the stack of its caller, who waits. Each has an event of its own, since the caller's windows may
// make further calls meanwhile.
struct Request {
  const std::function<void()>& call;
  std::shared_ptr<QMThreadData> data;  // the caller's
  std::exception_ptr thrown;
  CEvent done{/*manualReset=*/true};
  const WindowLoan windows = {};

  void run() {
    const WindowLoan::Use asCaller(windows);
    auto own = SetCurrentThreadData(data);
    try {
      call();
    } catch (...) {
      thrown = std::current_exception();
    }
    SetCurrentThreadData(std::move(own));
    done.SetEvent();  // the request may be gone now
  }
};

class Server {
 public:
  ErrorCode start() {
    if (thread_) return 0;
    auto e = guarded([&] { thread_ = std::make_unique<Thread>("DLL server", [this] { serve(); }); });
    if (e) return QMSetError(error::systemResourcesLow, e);
    id = thread_->id();
    std::lock_guard lock(mutex_);
    isOpen_ = true;
    return 0;
  }
  bool post(Request* request) {  // null: the last one
    std::lock_guard lock(mutex_);
    if (!isOpen_) return false;
    requests_.push_back(request);
    isOpen_ = request != nullptr;
    posted_.Unlock();
    return true;
  }
  CSyncObject& ended() { return thread_->ended(); }
  void forget() {
    thread_.reset();
    id = 0;
  }

  std::atomic<uint32_t> id{0};  // The server thread's id; 0 while there is none.

 private:
  void serve() {
    while (Request* request = next()) request->run();
    ShutdownDLLModules();  // while the libraries' own data of this thread are there
  }
  Request* next() {
    waitServingWindows({&posted_});
    std::lock_guard lock(mutex_);
    Request* first = requests_.front();
    requests_.pop_front();
    return first;
  }

  std::mutex mutex_;
  bool isOpen_ = false;
  std::deque<Request*> requests_;
  CSemaphore posted_{0, UINT32_MAX};
  std::unique_ptr<Thread> thread_;
};

Server& server() {
  static auto& only = *new Server;  // threads may outlive static objects
  return only;
}

// Answers what a window's message threw meanwhile: it has to wait too, for the server thread still works with
// what lies on this stack.
std::exception_ptr waitFor(CSyncObject& object) {
  std::exception_ptr thrown;
  for (;;) {
    try {
      waitServingWindows({&object});
      return thrown;
    } catch (...) {
      thrown = std::current_exception();
    }
  }
}

}  // namespace

ErrorCode EnableDLLServerThread() {
  return server().start();
}

void DisableDLLServerThread() {
  if (IsDLLServerThread() || !server().post(nullptr)) return;
  auto thrown = waitFor(server().ended());
  server().forget();
  if (thrown) std::rethrow_exception(thrown);
}

bool IsDLLServerThreadEnabled() {
  return server().id != 0;
}

bool IsDLLServerThread() {
  return IsDLLServerThreadEnabled() && server().id == currentThreadId();
}

ErrorCode CallOnDLLServerThread(const std::function<void()>& call) {
  if (IsDLLServerThread()) {
    call();
    return 0;
  }
  Request request{call, QMShareThreadData(), nullptr};
  if (!server().post(&request)) return QMSetError(error::systemResourcesLow);
  auto own = SetCurrentThreadData(nullptr);  // the server thread has it now
  auto thrown = waitFor(request.done);
  SetCurrentThreadData(std::move(own));
  if (request.thrown) thrown = request.thrown;
  if (thrown) std::rethrow_exception(thrown);
  return 0;
}

}  // namespace vr
