// Outside libraries, and how their functions are called.
//
//   struct ImageLibrary : QMDLLModule {
//     ImageLibrary() : QMDLLModule("k7image.dll") {}
//     LibraryEntry<int(const char*)> open{*this, "ImageOpen", kFailed};             // must be there
//     LibraryEntry<int(int)> rotate{*this, "ImageRotate", kFailed, kCannotRotate};  // may be missing
//     ErrorCode BindEntries() override { return FindMissingEntry() ? error::notSupported : 0; }
//   };
//   if (int status = library.open(path)) ...
//
// The first call loads the library. Ours bear several threads; an outside library that does not must be used
// by one thread only, or through the server thread (EnableDLLServerThread). While there is one, it enters all
// but those that declare themselves thread-safe, and only then are these told of each thread:
//
//   int IsThreadSafe()       the library's word for it; without the other two it does not count
//   int InitPerThread()      0: it failed, and so does the call
//   void UninitPerThread()   when the thread ends, or stops using the engine
#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "framework/base/object.h"
#include "platform/system/library.h"

namespace vr {

class LibraryFunction;

class QMLibrary : public QMObject {  // Also called QMLoadableLibrary and QMLibraryModule.
 public:
  explicit QMLibrary(std::string fileName) : fileName_(std::move(fileName)) {}
  ~QMLibrary() override;
  // A library that failed once is never tried again: it answers error::libraryUnusable.
  virtual ErrorCode Load();
  virtual ErrorCode Unload();  // Nobody may be in the library meanwhile.
  bool IsLoaded() const { return loaded_; }
  bool IsUnusable() const { return unusable_; }
  const std::string& GetFileName() const { return fileName_; }
  std::string GetBaseName() const;  // "k7image"
  void* FindEntry(const char* name) const;
  // The first required entry that the library lacks; null if it has all.
  const char* FindMissingEntry() const;

 protected:
  // BindEntries is called right after loading, UnbindEntries before the library goes. What they call goes
  // straight to the library: this is the place for its own functions that begin and end its work. A failure
  // to bind refuses the library.
  virtual ErrorCode BindEntries() { return 0; }
  // This class's destructor does not call it: a derived class that needs it unloads in its own.
  virtual ErrorCode UnbindEntries() { return 0; }
  virtual void ReadThreadEntryPoints() {}  // Called once the library is bound.
  const Library& library() const { return library_; }

 private:
  friend class LibraryFunction;
  void release();
  std::string fileName_;
  Library library_;
  std::atomic<bool> loaded_{false}, unusable_{false};
  std::vector<LibraryFunction*> functions_;  // have their addresses for as long as it is loaded
};

struct LibraryThreadEntries;

class QMDLLModule : public QMLibrary {
 public:
  explicit QMDLLModule(std::string fileName) : QMLibrary(std::move(fileName)) {}
  ~QMDLLModule() override;
  ErrorCode Load() override;
  ErrorCode Unload() override;
  bool IsThreadSafe() const { return threadSafe_; }
  // Runs the call where this library may be entered, once it is loaded. An error means that it did not run.
  // Also called Dispatch and RunServerCall.
  ErrorCode Run(const std::function<void()>& call);
  ErrorCode EnsureThreadInit();
  void ThreadUninit();  // Tells the library that the calling thread is done with it.

 protected:
  void ReadThreadEntryPoints() override;

 private:
  std::atomic<bool> threadSafe_{false};
  std::shared_ptr<const LibraryThreadEntries> threadEntries_;  // Only a thread-safe library has them.
};
void ShutdownDLLModules();  // ThreadUninit for every library; happens by itself when a thread ends

class LibraryFunction {
 public:
  LibraryFunction(QMLibrary&, const char* name, bool isRequired = false);
  ~LibraryFunction();
  LibraryFunction(const LibraryFunction&) = delete;
  void* Find() const { return address_; }  // null when the library is not loaded or has no such function

 private:
  friend class QMLibrary;
  QMLibrary& library_;
  const char* const name_;
  const bool isRequired_;
  std::atomic<void*> address_{nullptr};
};

template <class Signature>
class LibraryEntry;
template <class R, class... A>
class LibraryEntry<R(A...)> {
 public:
  LibraryEntry(QMDLLModule& m, const char* name, R notLoaded)
      : module_(m), function_(m, name, true), notLoaded_(notLoaded), noEntry_(notLoaded) {}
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
  explicit operator bool() const { return function_.Find() != nullptr; }

 private:
  QMDLLModule& module_;
  LibraryFunction function_;
  const R notLoaded_, noEntry_;
};
template <class... A>
class LibraryEntry<void(A...)> {
 public:
  LibraryEntry(QMDLLModule& m, const char* name, bool isRequired = true)
      : module_(m), function_(m, name, isRequired) {}
  bool operator()(A... arguments) {  // Answers whether the call ran.
    bool ran = false;
    auto call = [&] {
      if (auto* f = reinterpret_cast<void (*)(A...)>(function_.Find())) {
        f(arguments...);
        ran = true;
      }
    };
    return !module_.Run(std::ref(call)) && ran;
  }
  explicit operator bool() const { return function_.Find() != nullptr; }

 private:
  QMDLLModule& module_;
  LibraryFunction function_;
};

}  // namespace vr
