/*
 * Creates the OLAP component and opens databases through it. GetDatabaseTypes and Connect both
 * begin with GetInterfaces, which makes a new component for the call in thread-safe mode and
 * otherwise hands out one shared set guarded by a mutex. Failures of the component become error
 * codes through setComponentError. ReleaseInterfaces empties the shared set, and the next
 * GetInterfaces fills it again. MapDriverName works on text alone, but splits a driver path by the
 * same rule as Connect.
 */
#include "olap/cubes/database_manager.h"

#include <mutex>

#include "database/access/registry/driver_names.h"
#include "framework/app/module_app.h"
#include "olap/cubes/component_error.h"
#include "olap/cubes/cube_info.h"
#include "platform/com/bstr.h"
#include "platform/com/class_factory.h"
#include "platform/com/error_info.h"
#include "platform/com/interfaces.h"
#include "platform/system/library.h"
#include "platform/window/wait_cursor.h"

namespace vr {
namespace {

// Nothing is released when the process ends, as the component may be gone by then.
struct SharedComponent {
  // Held while the component is being created as well, so two threads cannot each make one.
  std::mutex mutex;
  OLAPDatabaseManager::Interfaces interfaces;
};
SharedComponent& sharedComponent() {
  static SharedComponent& shared = *new SharedComponent;
  return shared;
}

// The library that serves where no class is registered. It stays loaded.
HRESULT createFromLibrary(ComPtr<IOlapDatabaseManager>& manager) {
  static Library& loaded = *new Library;
  static std::mutex loading;
  // A copy is taken under the lock, and the calls into the library then run without it. If loading
  // fails, the static stays empty and the next call tries again.
  Library library;
  {
    const std::lock_guard lock(loading);
    if (!loaded) loaded = Library(kOlapManagerLibrary);
    library = loaded;
  }
  auto* entry = library.entry<HRESULT(const GUID&, const GUID&, void**)>("DllGetClassObject");
  if (!entry) return raiseError(CO_E_DLLNOTFOUND, {IOlapDatabaseManager::iid, library.error()});
  ComPtr<IClassFactory> factory;
  // The library's own entry gives the class factory, which makes the object without any
  // registration.
  const HRESULT h = entry(kOlapManagerClass, IClassFactory::iid, factory.outVoid());
  return failed(h) ? h : factory->CreateInstance(nullptr, IOlapDatabaseManager::iid, manager.outVoid());
}

ErrorCode createComponent(OLAPDatabaseManager::Interfaces& made) {
  const CWaitCursor wait;
  HRESULT h = createInstance(kOlapManagerClass, made.manager);
  // Only an unregistered class leads to the library. Any other failure is reported as it came.
  if (h == REGDB_E_CLASSNOTREG) h = createFromLibrary(made.manager);
  if (failed(h)) return setComponentError(error::olapManagerNotLoaded, h);
  made.setup = made.manager.as<IOlapManagerSetup>();
  if (!made.setup) return setComponentError(error::olapManagerNotLoaded, E_NOINTERFACE);
  h = made.setup->SetMode(0);  // A component may give its opener only after this.
  if (failed(h)) return setComponentError(error::olapManagerInitFailed, h);
  made.opener = made.manager.as<IOlapDatabaseOpener>();
  return made.opener ? ErrorCode() : setComponentError(error::olapManagerNotLoaded, E_NOINTERFACE);
}

// The two parts of Request::driverPath, which the component wants as separate arguments.
struct DriverPath {
  std::string library, databaseType;
};
DriverPath splitDriverPath(const std::string& path) {
  // The last pair of backslashes divides: "a.dll", the pair and "Sales" give the library "a.dll"
  // and the type "Sales". Without a pair the whole path is the library and the type is empty.
  const size_t mark = path.rfind("\\\\");
  if (mark == path.npos) return {path, ""};
  return {path.substr(0, mark), path.substr(mark + 2)};
}

}  // namespace

ErrorCode OLAPDatabaseManager::GetInterfaces(Interfaces& interfaces) {
  // Cleared first, so that a failure leaves the caller with no interfaces instead of older ones.
  interfaces = {};
  const QMModuleApp* app = QMGetModuleApp();
  Interfaces made;
  if (app && app->IsThreadSafe()) {
    if (auto e = createComponent(made)) return e;
    interfaces = std::move(made);
    return 0;
  }
  SharedComponent& shared = sharedComponent();
  const std::lock_guard lock(shared.mutex);
  // The manager alone tells whether the set is filled, because a set is stored only when
  // createComponent has succeeded. After a failure it stays empty and the next call tries again.
  if (!shared.interfaces.manager) {
    if (auto e = createComponent(made)) return e;
    shared.interfaces = std::move(made);
  }
  // The copy holds references of its own, so the caller can go on using it after
  // ReleaseInterfaces.
  interfaces = shared.interfaces;
  return 0;
}

ErrorCode OLAPDatabaseManager::GetDatabaseTypes(ComPtr<IOlapDatabaseTypes>& types) {
  Interfaces component;
  if (auto e = GetInterfaces(component)) return e;
  const HRESULT h = component.manager->GetDatabaseTypes(types.out());
  return failed(h) ? setComponentError(error::olapTypesFailed, h) : 0;
}

ErrorCode OLAPDatabaseManager::Connect(const Request& request, Opened& opened) {
  opened = {};
  Interfaces component;
  if (auto e = GetInterfaces(component)) return e;
  const DriverPath driver = splitDriverPath(request.driverPath);
  Bstr databaseName, connectionString;
  const HRESULT h = component.opener->OpenDatabase(
      Bstr(request.databaseName).get(), Bstr(driver.library).get(), Bstr(driver.databaseType).get(),
      Bstr(request.connectionString).get(), Bstr(request.credentials).get(), request.flags | kOlapOpenAlways,
      databaseName.out(), connectionString.out(), opened.connection.out());
  // Cancelling has its own answer and is told apart before the general test for failure. What the
  // component left as error information is dropped.
  if (h == kOlapCancelled) {
    clearErrorInfo();
    return QMSetError(error::userCancelled);
  }
  if (failed(h))
    return request.databaseName.empty()
               ? setComponentError(error::olapOpenFailed, h)
               : setComponentError(error::olapDatabaseNotOpened, h, request.databaseName);
  opened.databaseName = databaseName.text();
  opened.connectionString = connectionString.text();
  return 0;
}

std::string OLAPDatabaseManager::MapDriverName(std::string path) {
  static constexpr std::string_view kNames[][2] = {{"XQMTARNIS.DLL", "XQMOLAP.DLL"},
                                                   {"XQSTARNIS.DLL", kOlapServerDriver}};
  // The library is the beginning of the path, so replacing that many characters keeps the type:
  // "XQMTARNIS.DLL", two backslashes and "Sales" become "XQMOLAP.DLL" with the same ending.
  const std::string library = splitDriverPath(path).library;
  for (const auto& [older, present] : kNames)
    if (RDOlapCubeInfo::SameDriverName(library, older)) return path.replace(0, library.size(), present);
  return path;
}

void OLAPDatabaseManager::ReleaseInterfaces() {
  SharedComponent& shared = sharedComponent();
  // Declared before the lock and therefore destroyed after it. Swapping the two lines would
  // release the component while the mutex is held.
  Interfaces released;  // The component is called without the lock.
  const std::lock_guard lock(shared.mutex);
  released = std::exchange(shared.interfaces, {});
}

}  // namespace vr
