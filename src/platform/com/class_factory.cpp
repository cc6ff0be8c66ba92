/*
 * Finds COM classes by id or by name and makes their objects. Tables of classes registered in this
 * process are searched first; only then does the registry name a library, whose DllGetClassObject
 * is asked. CoCreateInstance gets a class object this way and lets it create the instance. One
 * counter, shared by ModuleLock and LockServer, decides what canUnloadNow answers.
 */
#include "platform/com/class_factory.h"

#include <mutex>
#include <shared_mutex>

#include "platform/base/guid.h"
#include "platform/system/library.h"
#include "platform/system/names.h"
#include "platform/system/registry.h"

namespace vr {
namespace {

std::atomic<int32_t> locks{0};

// Holds views of the tables, not copies. find gives out a pointer that is used after the lock is
// released, and class objects keep a reference to their entry, so a table's entries must outlive
// both.
struct Classes {
  std::shared_mutex changing;
  std::vector<std::span<const ClassEntry>> tables;

  template <class Test>
  const ClassEntry* find(Test test) {
    // Searches may run side by side, while registering and revoking take the lock alone. The test
    // runs under the lock and so must not register or revoke classes.
    std::shared_lock lock(changing);
    // The latest table comes first, so a class registered again hides the earlier entry with the
    // same id or name.
    for (auto table = tables.rbegin(); table != tables.rend(); ++table)
      for (auto& entry : *table)
        if (test(entry)) return &entry;
    return nullptr;
  }
};
Classes& classes() {
  static Classes* all = new Classes;  // clients may let go while the process ends
  return *all;
}

Library loadedForever(const std::string& path) {  // nobody knows how long its objects live
  static std::mutex changing;
  static auto* libraries = new std::map<std::string, Library>;
  // The lock covers both search and loading, so two threads that want the same path do not load it
  // twice.
  std::lock_guard lock(changing);
  Library& library = (*libraries)[path];
  // An entry that still tests as empty after an earlier attempt is tried again.
  if (!library) library = Library(path);
  return library;
}

// The factory for one table entry. Its ModuleLock member makes canUnloadNow answer S_FALSE for as
// long as a client holds the factory.
class ClassObject : public Parts<CCmdTarget, IClassFactory> {
 public:
  explicit ClassObject(const ClassEntry& entry) : entry_(entry) {}
  HRESULT CreateInstance(IUnknown* outer, const GUID& iid, void** out) override try {
    if (!out) return E_POINTER;
    *out = nullptr;
    // An outer object is refused; otherwise the entry's own function makes the object and answers
    // for the interface.
    return outer ? CLASS_E_NOAGGREGATION : entry_.create(iid, out);
  } catch (const std::bad_alloc&) {
    // Exceptions must not cross a COM interface, so they become codes here. This case stands first
    // because std::bad_alloc is itself a std::exception.
    return E_OUTOFMEMORY;
  } catch (const std::exception&) {
    return E_FAIL;
  }
  HRESULT LockServer(int32_t lock) override {
    // Each locking call needs one unlocking call, as the calls are counted.
    locks += lock ? 1 : -1;
    return S_OK;
  }

 private:
  const ClassEntry& entry_;
  ModuleLock inUse_;
};

}  // namespace

ModuleLock::ModuleLock() {
  ++locks;
}
ModuleLock::~ModuleLock() {
  --locks;
}
HRESULT canUnloadNow() {
  return locks > 0 ? S_FALSE : S_OK;
}

void registerClasses(std::span<const ClassEntry> table) {
  std::unique_lock lock(classes().changing);
  classes().tables.push_back(table);
}

void revokeClasses(std::span<const ClassEntry> table) {
  std::unique_lock lock(classes().changing);
  // Tables are told apart by their address, so the caller must pass the same table that it
  // registered, not an equal copy.
  std::erase_if(classes().tables, [=](auto& t) { return t.data() == table.data(); });
}

HRESULT getClassObject(const GUID& clsid, const GUID& iid, void** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  const ClassEntry* entry = classes().find([&](auto& e) { return e.clsid == clsid; });
  if (!entry) return CLASS_E_CLASSNOTAVAILABLE;
  return ComPtr<IClassFactory>(new ClassObject(*entry))->QueryInterface(iid, out);
}

HRESULT CoGetClassObject(const GUID& clsid, const GUID& iid, void** out) {
  // Only an unknown class leads on to the registry. Any other failure, such as a null out or an
  // interface that the factory lacks, is final.
  if (HRESULT h = getClassObject(clsid, iid, out); h != CLASS_E_CLASSNOTAVAILABLE) return h;
  auto path = registryText(HKEY_CLASSES_ROOT, "CLSID\\" + guidText(clsid) + "\\InprocServer32", "");
  if (!path) return REGDB_E_CLASSNOTREG;
  auto entry = loadedForever(*path).entry<HRESULT(const GUID&, const GUID&, void**)>("DllGetClassObject");
  return entry ? entry(clsid, iid, out) : CO_E_DLLNOTFOUND;
}

HRESULT CoCreateInstance(const GUID& clsid, IUnknown* outer, const GUID& iid, void** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  ComPtr<IClassFactory> factory;
  // The factory is asked for by its own interface; iid belongs to the object that it creates.
  if (HRESULT h = CoGetClassObject(clsid, IClassFactory::iid, factory.outVoid()); failed(h)) return h;
  return factory->CreateInstance(outer, iid, out);
}

HRESULT CLSIDFromProgID(std::string_view name, GUID* clsid) {
  if (!clsid) return E_POINTER;
  // As with ids, registered classes go before the registry.
  if (const ClassEntry* entry = classes().find([&](auto& e) { return equalNames(e.name, name); })) {
    *clsid = entry->clsid;
    return S_OK;
  }
  auto id = guidFromText(registryText(HKEY_CLASSES_ROOT, std::string(name) + "\\CLSID", "").value_or(""));
  // A text that is no GUID counts as a class that is not registered, and clsid keeps its old
  // value.
  if (!id) return REGDB_E_CLASSNOTREG;
  *clsid = *id;
  return S_OK;
}

}  // namespace vr
