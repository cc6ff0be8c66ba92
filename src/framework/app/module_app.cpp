/*
 * Holds the process-wide application object and runs its start, its end and its message loop. The
 * constructor publishes the object through an atomic pointer, by which the free functions find it.
 * One mutex guards the loaded libraries, the resource modules and the process values. The message
 * functions share one test for waiting messages, which lets them stop before the message to quit.
 */
#include "framework/app/module_app.h"

#include "framework/app/message.h"
#include "framework/app/resource_library.h"
#include "platform/system/thread.h"
#include "platform/window/application.h"

namespace vr {

static std::atomic<QMModuleApp*> theApp{nullptr};

QMModuleApp* QMGetModuleApp() {
  return theApp;
}

QMModuleApp::QMModuleApp() {
  theApp = this;
}
// Clears the pointer only if it still names this object, so destroying an older one leaves a newer
// one published.
QMModuleApp::~QMModuleApp() {
  QMModuleApp* expected = this;
  theApp.compare_exchange_strong(expected, nullptr);
}

bool QMModuleApp::InitInstance() {
  // The low-memory texts are read first, and a failure in either step returns before any thread
  // data are touched.
  if (!QMPreloadLowMemoryMessage() || !InitModule()) return false;
  CreateThreadData();
  return true;
}

// Unloads the libraries in reverse order of their adding. Each is taken off the list under the
// mutex but unloaded after its release, as RemoveLibrary locks the same mutex, which is not
// recursive. The thread data go last, so they are still there for the unloading.
int QMModuleApp::ExitInstance() {
  while (QMLibrary* last = takeLastLibrary()) static_cast<void>(last->Unload());
  DestroyThreadData();
  return 0;
}

void QMModuleApp::SetThreadSafe(bool on) {
  engineThreadSafe = on;
}

void QMModuleApp::CreateThreadData() {
  QMClearError();
}
void QMModuleApp::DestroyThreadData() {
  SetCurrentThreadData(nullptr);
}

void QMModuleApp::AddLibrary(QMLibrary& library) {
  std::lock_guard lock(mutex_);
  if (!libraries_.Contains(&library)) libraries_.Add(&library);
}
void QMModuleApp::RemoveLibrary(QMLibrary& library) {
  std::lock_guard lock(mutex_);
  libraries_.Remove(&library);
}
QMLibrary* QMModuleApp::takeLastLibrary() {
  std::lock_guard lock(mutex_);
  if (libraries_.IsEmpty()) return nullptr;
  QMLibrary* last = libraries_[libraries_.GetSize() - 1];
  libraries_.RemoveAt(libraries_.GetSize() - 1);
  return last;
}

// ---- texts

ErrorCode QMModuleApp::LoadResourceLibrary(std::string_view baseName, uint32_t expectedVersion,
                                           uint16_t language) {
  Resources loaded;
  if (auto e = LoadResourceDll(loaded, baseName, expectedVersion, language)) return e;
  useResources(std::move(loaded));
  return 0;
}

ErrorCode QMModuleApp::RegisterResourceModule(std::string_view baseName, uint32_t expectedVersion,
                                              uint16_t language, uint16_t module) {
  Resources loaded;
  if (auto e = LoadResourceDll(loaded, baseName, expectedVersion, language)) return e;
  // The mutex is taken only after loading, so reading files does not hold up other threads. A
  // module that was registered before is replaced.
  std::lock_guard lock(mutex_);
  resourceModules_.insert_or_assign(module, std::move(loaded));
  return 0;
}

std::optional<std::string> QMModuleApp::LoadModuleString(uint32_t id, uint16_t module) {
  std::lock_guard lock(mutex_);
  auto found = resourceModules_.find(module);
  // Only an unregistered module falls back to the usual texts. If a registered one lacks the id,
  // its own answer stands.
  return found == resourceModules_.end() ? LoadString(id) : found->second.text(id);
}

// ---- values of the process

void QMModuleApp::SetProcessValue(uint16_t key, void* value) {
  std::lock_guard lock(mutex_);
  processValues_[key] = value;
}
void* QMModuleApp::GetProcessValue(uint16_t key) const {
  std::lock_guard lock(mutex_);
  auto found = processValues_.find(key);
  return found == processValues_.end() ? nullptr : found->second;
}
bool QMModuleApp::RemoveProcessValue(uint16_t key) {
  std::lock_guard lock(mutex_);
  return processValues_.erase(key) != 0;
}

// ---- messages. Those of windows are served while one asks for the thread's own. Only a program's main loop
// takes the message to quit; long operations leave it there.

static bool messageWaits() {
  // A message to quit at the front counts as nothing waiting, which ends the loops that ask here.
  Msg m;
  return PeekMessage(m, false) && m.id != WM_QUIT;
}

bool QMModuleApp::PumpMessage() {
  Msg m;
  if (!GetMessage(m)) return false;
  if (m.id != WM_KICKIDLE) PreTranslateMessage(m);  // it only says that there is nothing else to do
  return true;
}

void QMModuleApp::PumpMessages() {
  // Idle work comes first and stops as soon as a message is there. After that the windows are
  // served, and then the thread's own messages until none waits.
  idleUntilMessage();
  vr::PumpMessages();
  while (messageWaits()) PumpMessage();
}

void QMModuleApp::idleUntilMessage() {
  for (int32_t count = 0; !messageWaits() && OnIdle(count);) ++count;
}

// Unlike idleUntilMessage, this does not look for messages: it ends only when OnIdle answers
// false.
void QMModuleApp::RunIdle() {
  for (int32_t count = 0; OnIdle(count);) ++count;
}

bool QMRunIdleUntilMessage() {
  QMModuleApp* app = QMGetModuleApp();
  if (!app) return false;
  vr::PumpMessages();
  // PumpMessage is called only when a message waits, because it would otherwise block until one
  // comes.
  if (messageWaits())
    app->PumpMessage();
  else
    app->idleUntilMessage();
  return messageWaits();
}

}  // namespace vr
