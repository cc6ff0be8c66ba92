#include "framework/app/library.h"

#include <map>
#include <mutex>

#include "framework/app/module_app.h"
#include "framework/app/server_thread.h"
#include "platform/system/thread.h"

namespace vr {

// ---- loading

QMLibrary::~QMLibrary() {
  if (library_) release();
}

ErrorCode QMLibrary::Load() {
  if (unusable_) return QMSetError(error::libraryUnusable, 0, fileName_);
  if (library_) return 0;
  library_ = Library(fileName_);
  if (!library_) {
    unusable_ = true;
    return QMSetError(error::libraryLoadFailed, 0, fileName_);
  }
  for (auto* f : functions_) f->address_ = FindEntry(f->name_);
  if (auto e = guarded([this] { return BindEntries(); })) {
    release();
    unusable_ = true;
    // That BindEntries answers this code says enough; any other becomes the cause of a failed binding.
    bool isFinal = e == error::libraryUnusable;
    return QMSetError(isFinal ? e : error::libraryBindFailed, isFinal ? 0 : e, fileName_);
  }
  ReadThreadEntryPoints();
  loaded_ = true;
  if (auto* app = QMGetModuleApp()) app->AddLibrary(*this);
  return 0;
}

ErrorCode QMLibrary::Unload() {
  if (!library_) return 0;
  loaded_ = false;
  auto e = guarded([this] { return UnbindEntries(); });
  release();
  return e;
}

void QMLibrary::release() {
  loaded_ = false;
  for (auto* f : functions_) f->address_ = nullptr;
  library_ = {};
  if (auto* app = QMGetModuleApp()) app->RemoveLibrary(*this);
}

std::string QMLibrary::GetBaseName() const {
  return libraryTitle(fileName_);
}

void* QMLibrary::FindEntry(const char* name) const {
  return library_.entry<void>(name);
}

const char* QMLibrary::FindMissingEntry() const {
  for (auto* f : functions_)
    if (f->isRequired_ && !f->address_) return f->name_;
  return nullptr;
}

LibraryFunction::LibraryFunction(QMLibrary& library, const char* name, bool isRequired)
    : library_(library), name_(name), isRequired_(isRequired), address_(library.FindEntry(name)) {
  library.functions_.push_back(this);
}

LibraryFunction::~LibraryFunction() {
  std::erase(library_.functions_, this);
}

// ---- calling

struct LibraryThreadEntries {
  Library library;  // stays while a thread is leaving it
  int (*init)();
  void (*uninit)();
};

namespace {

using Entries = std::shared_ptr<const LibraryThreadEntries>;

// The libraries that were told of a thread. This belongs to the thread itself, not to QMThreadData, which the
// server thread borrows from others.
class ToldLibraries {
 public:
  ~ToldLibraries() { leaveAll(); }
  bool contains(const Entries& e) const { return find(e) != told_.end(); }
  void add(const Entries& e) {
    std::erase_if(told_, [](auto& t) { return t.expired(); });
    told_.push_back(e);
  }
  bool remove(const Entries& e) {
    auto i = find(e);
    if (i == told_.end()) return false;
    told_.erase(i);
    return true;
  }
  void leaveAll() {
    while (!told_.empty()) {
      Entries last = told_.back().lock();  // none: the library is not loaded any more
      told_.pop_back();
      if (last) last->uninit();
    }
  }

 private:
  using List = std::vector<std::weak_ptr<const LibraryThreadEntries>>;
  // Compares owners, since an entry whose library is gone has no address any more.
  List::const_iterator find(const Entries& e) const {
    return std::find_if(told_.begin(), told_.end(),
                        [&](auto& t) { return !t.owner_before(e) && !e.owner_before(t); });
  }
  List told_;
};

ToldLibraries* toldLibraries() {  // null for a thread that is nearly gone
  static auto& ofThreads = *new PerThread<ToldLibraries>;
  if (!ofThreads.get()) ofThreads.set(std::make_shared<ToldLibraries>());
  return ofThreads.get();
}

template <class F>
ErrorCode onServerThread(F&& f) {
  ErrorCode result = 0;
  if (auto e = CallOnDLLServerThread([&] { result = f(); })) return e;
  return result;
}

bool mustCallServerThread() {
  return IsDLLServerThreadEnabled() && !IsDLLServerThread();
}

// One thread loads a library, and may come again meanwhile, since binding calls the library. Whoever else
// needs it waits until that is done. Their windows go on working, for binding may show a message.
class LoadingTurn {
 public:
  explicit LoadingTurn(const QMLibrary& library) : library_(&library) {
    std::unique_lock lock(turns().mutex);
    auto& taken = turns().taken;
    for (auto i = taken.find(library_); i != taken.end(); i = taken.find(library_)) {
      const std::shared_ptr<Turn> other = i->second;
      if (other->thread == currentThreadId()) return;
      lock.unlock();
      waitServingWindows({&other->isOver});
      lock.lock();
    }
    taken[library_] = own_ = std::make_shared<Turn>();
  }
  ~LoadingTurn() {
    if (!own_) return;
    std::lock_guard lock(turns().mutex);
    turns().taken.erase(library_);
    own_->isOver.SetEvent();
  }
  LoadingTurn(const LoadingTurn&) = delete;

  static bool IsOwn(const QMLibrary& library) {  // of the calling thread
    std::lock_guard lock(turns().mutex);
    const auto turn = turns().taken.find(&library);
    return turn != turns().taken.end() && turn->second->thread == currentThreadId();
  }

 private:
  struct Turn {
    const uint32_t thread = currentThreadId();
    CEvent isOver{/*manualReset=*/true};  // so that it ends the wait of all who wait
  };
  struct Turns {
    std::mutex mutex;
    std::map<const QMLibrary*, std::shared_ptr<Turn>> taken;
  };
  static Turns& turns() {
    static auto& only = *new Turns;  // threads may outlive static objects
    return only;
  }
  const QMLibrary* const library_;
  std::shared_ptr<Turn> own_;
};

}  // namespace

QMDLLModule::~QMDLLModule() {
  if (IsLoaded()) static_cast<void>(QMDLLModule::Unload());
}

ErrorCode QMDLLModule::Load() {
  if (IsLoaded()) return 0;
  // The server thread would wait for a thread that is loading the library, and has come again.
  if (!IsUnusable() && mustCallServerThread() && !LoadingTurn::IsOwn(*this))
    return onServerThread([this] { return Load(); });
  const LoadingTurn turn(*this);
  return QMLibrary::Load();
}

void QMDLLModule::ReadThreadEntryPoints() {
  if (!IsDLLServerThreadEnabled()) return;  // Then no library is told of threads.
  auto* isThreadSafe = reinterpret_cast<int (*)()>(FindEntry("IsThreadSafe"));
  auto* init = reinterpret_cast<int (*)()>(FindEntry("InitPerThread"));
  auto* uninit = reinterpret_cast<void (*)()>(FindEntry("UninitPerThread"));
  if (!isThreadSafe || !isThreadSafe() || !init || !uninit) return;
  threadEntries_ = std::make_shared<LibraryThreadEntries>(LibraryThreadEntries{library(), init, uninit});
  threadSafe_ = true;
}

ErrorCode QMDLLModule::Unload() {
  if (mustCallServerThread()) return onServerThread([this] { return Unload(); });
  auto e = QMLibrary::Unload();
  threadSafe_ = false;
  threadEntries_.reset();
  return e;
}

ErrorCode QMDLLModule::Run(const std::function<void()>& call) {
  if (auto e = Load()) return e;
  // Otherwise the library is being bound, or any thread may enter it.
  if (IsLoaded() && IsDLLServerThreadEnabled()) {
    if (IsThreadSafe()) {
      if (auto e = EnsureThreadInit()) return e;
    } else if (!IsDLLServerThread()) {
      return onServerThread([&] { return Run(call); });
    }
  }
  call();
  return 0;
}

ErrorCode QMDLLModule::EnsureThreadInit() {
  if (!threadSafe_) return 0;
  auto* told = toldLibraries();
  if (told && told->contains(threadEntries_)) return 0;
  if (told) {
    told->add(threadEntries_);  // first, since it may call the engine, which calls it again
    if (threadEntries_->init()) return 0;
    told->remove(threadEntries_);
  }
  return QMSetError(error::libraryBindFailed, 0, GetFileName());
}

void QMDLLModule::ThreadUninit() {
  auto* told = threadSafe_ ? toldLibraries() : nullptr;
  if (told && told->remove(threadEntries_)) threadEntries_->uninit();
}

void ShutdownDLLModules() {
  if (auto* told = toldLibraries()) told->leaveAll();
}

}  // namespace vr
