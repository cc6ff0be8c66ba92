/*
 * Loads small test modules and checks how they are bound, unloaded and called, and what errors
 * remain. With a thread-safe application and a server thread, calls to a library that is not
 * thread-safe go to that one thread, while a thread-safe library is called on the caller's own
 * thread and told when threads come and go. The module folder must be allowed in the settings
 * before anything is loaded, which the fixtures do. Tests pass lambdas through the library's
 * `Visit` entry, and so observe thread, order and errors from inside a call.
 */
#include "framework/app/library.h"

#include <filesystem>
#include <thread>

#include "framework/app/module_app.h"
#include "framework/app/server_thread.h"
#include "platform/system/registry.h"
#include "platform/system/thread.h"
#include "platform/window/application.h"
#include "support/folder.h"

using namespace vr;

namespace {

// These come back in place of an answer, so the lambdas in the tests return nothing negative.
constexpr int kNotLoaded = -1, kNoEntry = -2;

struct Visited : QMDLLModule {
  explicit Visited(std::string fileName, ErrorCode binding = 0)
      : QMDLLModule(std::move(fileName)), binding_(binding) {}
  LibraryEntry<int(int (*)(void*), void*)> visit{*this, "Visit", kNotLoaded};
  // The extra fallback is for a library that is loaded but lacks this entry: the call then gives
  // kNoEntry, and `FindMissingEntry` does not report it.
  LibraryEntry<int()> close{*this, "Close", kNotLoaded, kNoEntry};
  LibraryEntry<void(int)> refuseThreads{*this, "RefuseThreads", false};

  // A lambda without captures converts to the plain function pointer that `Visit` takes, and `f`
  // travels as the context. `f` lives on this stack frame, so the call must have finished when
  // `visit` returns.
  template <class F>
  int within(F f) {
    return visit([](void* context) { return int((*static_cast<F*>(context))()); }, &f);
  }

 protected:
  // Lets a test choose the result of binding, so that a failure needs no broken module.
  ErrorCode BindEntries() override { return binding_; }
  const ErrorCode binding_;
};

// Calls the entry directly, on the current thread and without telling the library of that thread.
// The pointer is not checked, so the library must be loaded and have the entry.
int number(const QMLibrary& library, const char* name) {
  return reinterpret_cast<int (*)()>(library.FindEntry(name))();
}

// The test modules may be loaded.
struct AllowedFolder {
  TestFolder settings;
  // Keeps the registry in files and names the folder of the test modules as one to load libraries
  // from.
  AllowedFolder() {
    useRegistryFiles(settings / "user.txt", settings / "machine.txt");
    setRegistryValue(HKEY_LOCAL_MACHINE, "SOFTWARE\\Vantrel Reports", "LibraryFolders",
                     std::vector{std::filesystem::path(modulePath("visited")).parent_path().string()});
  }
  // The body runs before `settings` is destroyed, so the registry has left the files by then.
  ~AllowedFolder() { useRegistryFiles({}, {}); }
};
// Declare this before the libraries of a test: they are then destroyed first, while the server
// thread still runs and can take their last calls.
struct ThreadSafeEngine : AllowedFolder {
  QMModuleApp app;
  ThreadSafeEngine() {
    REQUIRE(EnableDLLServerThread() == 0);
    app.SetThreadSafe(true);
  }
  ~ThreadSafeEngine() {
    DisableDLLServerThread();
    app.SetThreadSafe(false);
    QMClearError();
  }
};

// The threads hold `f` by reference and the tests read their counters right after this returns, so
// destroying the vector has to wait for the threads to end.
template <class F>
void inThreads(int count, F f) {
  std::vector<std::unique_ptr<Thread>> threads;
  for (int i = 0; i < count; ++i) threads.push_back(std::make_unique<Thread>("caller", [&f, i] { f(i); }));
}

}  // namespace

TEST_CASE("Loading fails with the library's name, and is tried once") {
  AllowedFolder allowed;
  // `first` is what the first load returns, `cause` the root of its error chain. A binding error
  // is wrapped in libraryBindFailed, except libraryUnusable, which comes through as it is.
  struct {
    const char* file;
    ErrorCode binding, first, cause;
  } cases[] = {{"visited.dll", 0, 0, 0},
               {"missing.dll", 0, error::libraryLoadFailed, error::libraryLoadFailed},
               {"visited.dll", error::notSupported, error::libraryBindFailed, error::notSupported},
               {"visited.dll", error::libraryUnusable, error::libraryUnusable, error::libraryUnusable}};
  for (auto& c : cases) {
    CAPTURE(c.file);
    CAPTURE(c.first.value);
    QMClearError();
    Visited library(c.file, c.binding);
    CHECK(library.Load() == c.first);
    CHECK(library.IsLoaded() == !c.first);
    if (!c.first) continue;
    CHECK(QMGetCurrentError()->text() == c.file);
    CHECK(QMGetCurrentError()->GetRootCode() == c.cause);
    // The call does not try the load again: the error is now libraryUnusable, whatever the first
    // one was.
    CHECK(library.within([] { return 5; }) == kNotLoaded);
    CHECK(QMGetCurrentError().code() == error::libraryUnusable);
    CHECK(QMGetCurrentError()->text() == c.file);
  }
  QMClearError();
}

TEST_CASE("Functions are there while their library is loaded, and a call loads it again") {
  AllowedFolder allowed;
  // The base name drops the folder and the extension and is in lower case.
  Visited library("/somewhere/else/VISITED.DLL");
  CHECK(library.GetBaseName() == "visited");
  CHECK(library.Load() == error::libraryLoadFailed);  // only from allowed folders

  Visited visited("VISITED.DLL");
  CHECK_FALSE(bool(visited.visit));
  // The entry is empty until this call loads the library; from inside, it is already set, which
  // gives 1.
  CHECK(visited.within([&] { return bool(visited.visit); }) == 1);
  CHECK(visited.close() == kNoEntry);
  CHECK_FALSE(visited.refuseThreads(1));
  CHECK(visited.FindMissingEntry() == nullptr);
  CHECK(visited.Unload() == 0);
  CHECK_FALSE(bool(visited.visit));
  CHECK(std::string(visited.FindMissingEntry()) == "Visit");
  CHECK(visited.within([] { return 5; }) == 5);
  QMClearError();
}

TEST_CASE("What a library needs to begin and end goes straight to it") {
  // Member functions of a local class cannot use automatic variables of the enclosing function, so
  // the log is static.
  static std::string calls;
  struct Opened : Visited {
    using Visited::Visited;
    // Must happen here: once this destructor is over, a virtual call from the base would no longer
    // reach `UnbindEntries` below.
    ~Opened() override { static_cast<void>(Unload()); }
    void call(const char* name) {
      within([&] {
        calls += name;
        // The plus marks a call that ran on the server thread.
        calls += IsDLLServerThread() ? "+ " : " ";
        return 0;
      });
    }
    ErrorCode BindEntries() override {
      call("begin");
      return 0;
    }
    ErrorCode UnbindEntries() override {
      call("end");
      return 0;
    }
  };
  AllowedFolder allowed;
  // The temporary is destroyed at the end of this statement, so "end" is logged before the check.
  Opened("visited.dll").call("direct");
  CHECK(calls == "begin direct end ");
  calls.clear();
  ThreadSafeEngine engine;
  Opened("visited.dll").call("routed");
  CHECK(calls == "begin+ routed+ end+ ");
}

TEST_CASE("Threads that need a library at once load it once, and wait until it is bound") {
  struct SlowToBind : Visited {
    using Visited::Visited;
    std::atomic<int> bound{0};
    ErrorCode BindEntries() override {
      // Gives the other threads time to arrive while the library is loaded but not yet bound.
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
      ++bound;
      return within([] { return 0; });  // straight to the library, though it is not yet loaded
    }
  };
  AllowedFolder allowed;
  QMModuleApp app;
  app.SetThreadSafe(true);
  SlowToBind library("visited.dll");
  std::atomic<int> wrong{0};
  inThreads(8, [&](int) {
    // 0 would mean that the call ran before binding, 2 that the library was bound twice.
    if (library.within([&] { return int(library.bound); }) != 1) ++wrong;
  });
  CHECK(wrong == 0);
  app.SetThreadSafe(false);
}

TEST_CASE("A library that is being bound is called straight, though there is a server thread by now") {
  struct Enabling : Visited {
    using Visited::Visited;
    ErrorCode BindEntries() override {
      if (auto e = EnableDLLServerThread()) return e;
      // The answer serves as the error code: 0 for a call on the binding thread lets the load
      // succeed, while 1 from the server thread would make it fail.
      return within([] { return int(IsDLLServerThread()); });
    }
  };
  AllowedFolder allowed;
  QMModuleApp app;
  app.SetThreadSafe(true);
  Enabling library("visited.dll");
  CHECK(library.within([] { return 5; }) == 5);
  DisableDLLServerThread();
  app.SetThreadSafe(false);
}

TEST_CASE("Eight threads call two libraries, each as it allows") {
  ThreadSafeEngine engine;
  Visited plain("visited.dll"), safe("visited_by_threads.dll");
  QMLibrary counts("visited_by_threads.dll");  // keeps it, while the threads load it for themselves
  REQUIRE(counts.Load() == 0);
  // The counters belong to the module, so the test compares differences and not totals.
  int inits = number(counts, "Inits"), uninits = number(counts, "Uninits");
  std::atomic<int> inside{0}, togetherInside{0}, wrongThread{0}, wrongError{0}, wrongAnswer{0};
  inThreads(8, [&](int i) {
    uint32_t self = currentThreadId();
    for (int n = 0; n < 200; ++n) {
      // Differs for each thread and step and is never 0: thread 3 at step 5 has 3006. An error
      // that reached the wrong caller would show.
      ErrorCode error = uint32_t(1000 * i + n + 1);
      int answer = plain.within([&] {
        // `fetch_add` gives the count before this call, so anything but 0 means that another
        // thread is inside the library too.
        if (inside.fetch_add(1)) ++togetherInside;
        if (!IsDLLServerThread()) ++wrongThread;
        // Set on the server thread, but expected below as the current error of the calling thread.
        static_cast<void>(QMSetError(error));
        --inside;
        return n;
      });
      if (answer != n) ++wrongAnswer;
      if (QMGetCurrentError().code() != error) ++wrongError;
      answer = safe.within([&] {
        if (currentThreadId() != self) ++wrongThread;
        return n;
      });
      if (answer != n) ++wrongAnswer;
    }
  });
  CHECK(togetherInside == 0);
  CHECK(wrongThread == 0);
  CHECK(wrongError == 0);
  CHECK(wrongAnswer == 0);
  CHECK(safe.IsThreadSafe());
  // One initialization for each of the 8 threads, not for each of its 200 calls.
  CHECK(number(counts, "Inits") == inits + 8);
  CHECK(number(counts, "Uninits") == uninits + 8);  // as the threads ended
}

TEST_CASE("A library calls the engine, which calls another library") {
  ThreadSafeEngine engine;
  Visited plain("visited.dll"), safe("visited_by_threads.dll"), half("half_thread_safe.dll");
  for (Visited* outer : {&plain, &safe, &half}) {
    for (Visited* inner : {&plain, &safe, &half}) {
      CAPTURE(outer->GetBaseName());
      CAPTURE(inner->GetBaseName());
      // A call that is already on the server thread stays there, even into the thread-safe
      // library. So the caller's own thread is used just for safe within safe; safe within plain,
      // for example, runs on the server.
      bool onServer = outer != &safe || inner != &safe;
      CHECK(outer->within([&] { return inner->within(IsDLLServerThread); }) == onServer);
    }
  }
  // The module says that it is thread-safe but has no entry for the end of a thread, so it is
  // treated as not thread-safe.
  CHECK_FALSE(half.IsThreadSafe());
}

TEST_CASE("A thread is told to a library again after it has left it, or was refused") {
  ThreadSafeEngine engine;
  Visited safe("visited_by_threads.dll");
  auto visit = [&] {
    return safe.within([] { return 5; });
  };
  CHECK(visit() == 5);
  int inits = number(safe, "Inits"), uninits = number(safe, "Uninits");
  ShutdownDLLModules();
  // The thread has already left, so the second call must not tell the library again.
  ShutdownDLLModules();
  CHECK(number(safe, "Uninits") == uninits + 1);
  // Goes past the entry object, which would first announce this thread to the library. For that
  // reason `refuseThreads(0)` below cannot lift the refusal and gives false.
  reinterpret_cast<void (*)(int)>(safe.FindEntry("RefuseThreads"))(1);
  CHECK(visit() == kNotLoaded);
  CHECK(QMGetCurrentError().code() == error::libraryBindFailed);
  CHECK(safe.refuseThreads(0) == false);
  reinterpret_cast<void (*)(int)>(safe.FindEntry("RefuseThreads"))(0);
  CHECK(visit() == 5);
  safe.ThreadUninit();
  // The refused attempt does not count, so the one new initialization is that of the last visit.
  // The two ends come from the shutdown and from `ThreadUninit`.
  CHECK(number(safe, "Inits") == inits + 1);
  CHECK(number(safe, "Uninits") == uninits + 2);
}

TEST_CASE("A call either ran or says that it did not") {
  CHECK(CallOnDLLServerThread([] { FAIL("there is no server thread"); }) == error::systemResourcesLow);
  CHECK(QMGetCurrentError().code() == error::systemResourcesLow);
  ThreadSafeEngine engine;
  std::atomic<int> calls{0}, wrong{0};
  // Stops the server while the callers are busy, after at least 100 calls have run. Stopping it
  // twice must do no harm.
  Thread stopper("stopper", [&] {
    while (calls < 100) std::this_thread::yield();
    DisableDLLServerThread();
    DisableDLLServerThread();
  });
  inThreads(8, [&](int) {
    for (bool refused = false; !refused;) {
      int ran = 0;
      refused = bool(CallOnDLLServerThread([&] {
        ++ran;
        ++calls;
      }));
      // An accepted call must have run exactly once, a refused one not at all.
      if (ran != !refused) ++wrong;
    }
  });
  CHECK(wrong == 0);
}

TEST_CASE("An exception within a library comes out at its caller") {
  ThreadSafeEngine engine;
  Visited plain("visited.dll");
  CHECK_THROWS_AS(plain.within([]() -> int { throw CFileException(CFileException::diskFull); }),
                  CFileException);
  // The server thread has survived the exception and still takes calls.
  CHECK(plain.within([] { return 5; }) == 5);
}

TEST_CASE("A caller's window works while the caller waits, and may call the library itself") {
  ThreadSafeEngine engine;
  Visited plain("visited.dll");
  std::string order;
  CEvent entered;
  struct Window : CWnd {
    std::function<void()> handle;
    intptr_t OnMessage(const Msg& m) override {
      if (m.id == WM_APP) handle();
      return CWnd::OnMessage(m);
    }
  } window;
  REQUIRE(window.Create(nullptr, {0, 0, 100, 100}, 0));
  window.handle = [&] {
    order += "window ";
    static_cast<void>(QMSetError(error::userCancelled));
    PostQuitMessage(7);
    // Set after "window " is written and before the second call, so the two threads append to
    // `order` in turn, without a lock.
    entered.SetEvent();
    // The server thread is still in the first call, so this one waits for it: "first-end" comes
    // before "second".
    CHECK(plain.within([&] {
      order += "second ";
      return 2;
    }) == 2);
    order += "window-end ";
  };
  int answer = plain.within([&] {
    order += "first ";
    window.PostMessage(WM_APP);
    // Holds the call open until the window has handled its message, which proves that the waiting
    // caller serves its window. The time limit turns a caller that does not into a failed check
    // instead of a hang.
    CHECK(entered.Lock(10'000));
    static_cast<void>(QMSetError(error::notSupported));
    order += "first-end ";
    return 1;
  });
  CHECK(answer == 1);
  CHECK(order == "first window first-end second window-end ");
  CHECK(QMGetCurrentError().code() == error::notSupported);  // that of the call, not of the window
  Msg m;
  CHECK_FALSE(GetMessage(m));  // the message to quit is still there
  CHECK(m.wParam == 7);
}

TEST_CASE("What a window throws waits for the call") {
  ThreadSafeEngine engine;
  struct : WindowPump {
    std::atomic<int> served{0};
    void serve(uint32_t) override {
      // The first round throws, and the later ones count on, so the call can see that waiting
      // continued.
      if (!served++) throw CUserException();
      std::this_thread::yield();
    }
    void wake() override {}
  } pump;
  Thread("caller",
         [&] {
           setWindowPump(&pump);
           bool ended = false;
           auto call = [&] {
             while (pump.served < 10) std::this_thread::yield();
             ended = true;
           };
           // `call` uses locals of this thread by reference and ends only after ten rounds. The
           // exception from round one must therefore be held back until `ended` is set.
           CHECK_THROWS_AS(static_cast<void>(CallOnDLLServerThread(call)), CUserException);
           CHECK(ended);
         })
      .ended()
      .Lock();
}
