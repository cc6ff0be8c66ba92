// The library's one application object: its names and settings, its type library and resources, and the mode
// in which threads use the engine.
#pragma once
#include <mutex>
#include <string>
#include <unordered_map>

#include "framework/app/library.h"
#include "framework/base/thread_data.h"
#include "platform/res/resource.h"

namespace vr {

struct Msg;
struct TypeLibrary;

class QMModuleApp {
 public:
  QMModuleApp();  // from now on it is the one
  virtual ~QMModuleApp();
  QMModuleApp(const QMModuleApp&) = delete;

  virtual bool InitInstance();  // when the library starts; false: it cannot be used
  virtual int ExitInstance();   // unloads what is still loaded
  virtual const TypeLibrary* GetTypeLib() const { return nullptr; }  // the generated tables

  std::string applicationName;  // in captions, and the source of automation errors
  std::string registryKey, profileName;

  void SetThreadSafe(bool);  // once, at engine start
  bool IsThreadSafe() const { return engineThreadSafe; }

  // The calling thread's data (thread_data.h) come by themselves; for a thread that goes on or stops using
  // the engine.
  void CreateThreadData();   // keeps what there is, but for the current error
  void DestroyThreadData();  // also: DeleteThreadData

  void AddLibrary(QMLibrary&);  // a loaded one
  void RemoveLibrary(QMLibrary&);

  ErrorCode LoadResourceLibrary(std::string_view baseName, uint32_t expectedVersion, uint16_t language = 0);
  ErrorCode RegisterResourceModule(std::string_view baseName, uint32_t expectedVersion, uint16_t language,
                                   uint16_t module);
  std::optional<std::string> LoadModuleString(uint32_t id,
                                              uint16_t module);  // without the module: the usual texts

  // What parts of the system keep for the whole process, by keys of theirs. Also: SetProcessItem and so on.
  void SetProcessValue(uint16_t key, void*);
  void* GetProcessValue(uint16_t key) const;  // null: none
  bool RemoveProcessValue(uint16_t key);

  virtual bool PreTranslateMessage(const Msg&) {
    return false;
  }                                                     // also gets what is posted to the thread itself
  virtual bool OnIdle(int32_t count) { return false; }  // true: there is more to do
  bool PumpMessage();   // serves windows until something is posted to the thread; false: it shall quit
  void PumpMessages();  // all that wait, but for the message to quit
  void RunIdle();

 protected:
  virtual bool InitModule() { return true; }

 private:
  friend bool QMRunIdleUntilMessage();
  void idleUntilMessage();
  QMLibrary* takeLastLibrary();  // null: there is none left
  mutable std::mutex mutex_;
  QMPtrArray<QMLibrary> libraries_;
  std::unordered_map<uint16_t, Resources> resourceModules_;
  std::unordered_map<uint16_t, void*> processValues_;
};

QMModuleApp* QMGetModuleApp();  // null before the library has started
// A step of a long operation: serves the windows and one message, or idles until one comes. Whether more
// wait.
bool QMRunIdleUntilMessage();

}  // namespace vr
