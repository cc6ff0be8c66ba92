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
  QMModuleApp();  // The new object becomes the one that QMGetModuleApp answers.
  virtual ~QMModuleApp();
  QMModuleApp(const QMModuleApp&) = delete;

  virtual bool InitInstance();  // Called when the library starts. Answers false if it cannot be used.
  virtual int ExitInstance();   // unloads what is still loaded
  virtual const TypeLibrary* GetTypeLib() const { return nullptr; }  // the generated tables

  std::string applicationName;  // in captions, and the source of automation errors
  std::string registryKey, profileName;

  void SetThreadSafe(bool);  // Call it once, when the engine starts.
  bool IsThreadSafe() const { return engineThreadSafe; }

  // A thread's data (thread_data.h) are made on first use. These two are for a thread that goes on using the
  // engine, or stops.
  void CreateThreadData();   // Keeps the data that exist, but clears the current error.
  void DestroyThreadData();  // Also called DeleteThreadData.

  void AddLibrary(QMLibrary&);  // The library must be loaded.
  void RemoveLibrary(QMLibrary&);

  ErrorCode LoadResourceLibrary(std::string_view baseName, uint32_t expectedVersion, uint16_t language = 0);
  ErrorCode RegisterResourceModule(std::string_view baseName, uint32_t expectedVersion, uint16_t language,
                                   uint16_t module);
  // A text of a module. Without the module, the usual texts are taken. Only tests register one.
  std::optional<std::string> LoadModuleString(uint32_t id, uint16_t module);

  // What parts of the system keep for the whole process, by keys of theirs; nothing here does. Also:
  // SetProcessItem and so on.
  void SetProcessValue(uint16_t key, void*);
  void* GetProcessValue(uint16_t key) const;  // Answers null if none is set.
  bool RemoveProcessValue(uint16_t key);

  virtual bool PreTranslateMessage(const Msg&) {
    return false;
  }                                                     // also gets what is posted to the thread itself
  virtual bool OnIdle(int32_t count) { return false; }  // Answers whether there is more to do.
  // Serves windows until something is posted to the thread. Answers false if the thread shall quit.
  bool PumpMessage();
  void PumpMessages();  // Serves all messages that wait, except the one to quit.
  void RunIdle();

 protected:
  virtual bool InitModule() { return true; }  // A step of InitInstance; false ends it. Nothing overrides it.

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
// A step of a long operation: serves the windows and one message, or idles until one comes. Answers whether
// more messages wait.
bool QMRunIdleUntilMessage();

}  // namespace vr
