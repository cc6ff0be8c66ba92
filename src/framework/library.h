// Outside libraries, and how their functions are called.
//
//   struct ImageLibrary : QMDLLModule {
//     ImageLibrary() : QMDLLModule("k7image.dll") {}
//     LibraryEntry<int(const char*)> open{*this, "ImageOpen", kNotLoaded, kNoEntry};
//   };
//   if (int status = library.open(path)) ...
//
// The first call loads the library. In thread-safe mode a library that does not declare itself thread-safe is
// entered only by the server thread, while the caller waits; one that does is told of each thread before its
// first call.
#pragma once
#include <atomic>
#include <functional>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "framework/object.h"
#include "platform/system/library.h"

namespace vr {

class LibraryFunction;

class QMLibrary : public QMObject {  // also: QMLoadableLibrary, QMLibraryModule
 public:
  explicit QMLibrary(std::string fileName) : fileName_(std::move(fileName)) {}
  ~QMLibrary() override;
  virtual ErrorCode Load();  // one that failed once is never tried again: error::libraryUnusable
  virtual ErrorCode Unload();
  bool IsLoaded() const { return loaded_; }
  bool IsUnusable() const { return unusable_; }
  const std::string& GetFileName() const { return fileName_; }
  std::string GetBaseName() const;  // "k7image"
  void* FindEntry(const char* name) const;

 protected:
  virtual ErrorCode BindEntries() { return 0; }    // right after loading; a failure refuses the library
  virtual ErrorCode UnbindEntries() { return 0; }  // before it goes

 private:
  friend class LibraryFunction;
  std::string fileName_;
  Library library_;
  std::atomic<bool> loaded_{false}, unusable_{false};
  std::vector<LibraryFunction*> functions_;  // forget their addresses with the library
};

class QMDLLModule : public QMLibrary {
 public:
  explicit QMDLLModule(std::string fileName) : QMLibrary(std::move(fileName)) {}
  ~QMDLLModule() override;
  ErrorCode Load() override;
  ErrorCode Unload() override;
  bool IsThreadSafe() const { return threadSafe_; }
  // Runs the call where this library may be entered, once it is loaded. A failure: it did not run.
  ErrorCode Run(const std::function<void()>& call);
  ErrorCode EnsureThreadInit();
  void ThreadUninit();  // of the calling thread, when it ends or stops using the engine

 private:
  std::atomic<bool> threadSafe_{false};
  int (*initPerThread_)() = nullptr;
  void (*uninitPerThread_)() = nullptr;
  std::mutex threadsMutex_;
  std::set<uint32_t> threads_;  // those that were initialised
};
void ShutdownDLLModules();  // ThreadUninit for every library

// A function's address, looked up once for as long as its library is loaded.
class LibraryFunction {
 public:
  LibraryFunction(QMLibrary&, const char* name);
  ~LibraryFunction();
  LibraryFunction(const LibraryFunction&) = delete;
  void* Find();  // null when the library is not loaded or has no such function

 private:
  friend class QMLibrary;
  QMLibrary& library_;
  const char* name_;
  std::atomic<void*> address_{nullptr};
};

template <class Signature>
class LibraryEntry;
template <class R, class... A>
class LibraryEntry<R(A...)> {
 public:
  LibraryEntry(QMDLLModule& m, const char* name, R notLoaded, R noEntry)
      : module_(m), function_(m, name), notLoaded_(notLoaded), noEntry_(noEntry) {}
  R operator()(A... arguments) {
    R result = notLoaded_;
    auto call = [&] {
      auto* f = reinterpret_cast<R (*)(A...)>(function_.Find());
      result = f ? f(arguments...) : noEntry_;
    };
    return module_.Run(std::ref(call)) ? notLoaded_ : result;
  }
  explicit operator bool() { return function_.Find() != nullptr; }

 private:
  QMDLLModule& module_;
  LibraryFunction function_;
  R notLoaded_, noEntry_;
};
template <class... A>
class LibraryEntry<void(A...)> {
 public:
  LibraryEntry(QMDLLModule& m, const char* name) : module_(m), function_(m, name) {}
  bool operator()(A... arguments) {  // whether it ran
    bool ran = false;
    auto call = [&] {
      if (auto* f = reinterpret_cast<void (*)(A...)>(function_.Find())) f(arguments...), ran = true;
    };
    return !module_.Run(std::ref(call)) && ran;
  }
  explicit operator bool() { return function_.Find() != nullptr; }

 private:
  QMDLLModule& module_;
  LibraryFunction function_;
};

}  // namespace vr
