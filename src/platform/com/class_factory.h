// Classes that clients create by their GUID or name, and whether the library is in use.
//
//   constexpr ClassEntry kClasses[] = {creatable<CMApplication>("Vantrel.Application", {"..."}), ...};
//   registerClasses(kClasses);
#pragma once
#include <span>
#include <string_view>

#include "platform/com/object.h"

namespace vr {

struct ClassEntry {
  std::string_view name;
  GUID clsid;
  HRESULT (*create)(const GUID& iid, void** out);  // a new object
};
template <class T>
HRESULT createObject(const GUID& iid, void** out) {
  T* object = new T;
  object->ExternalAddRef();
  HRESULT h = object->ExternalQueryInterface(iid, out);
  object->ExternalRelease();  // deletes it when it lacks the interface
  return h;
}
template <class T>
constexpr ClassEntry creatable(std::string_view name, const GUID& clsid) {
  return {name, clsid, createObject<T>};
}

void registerClasses(
    std::span<const ClassEntry>);  // constant tables; a later entry for a class replaces the earlier
void revokeClasses(std::span<const ClassEntry>);

// Classes of this process come first, then those of libraries that the registry names:
// HKEY_CLASSES_ROOT "CLSID\{...}\InprocServer32".
HRESULT CoGetClassObject(const GUID& clsid, const GUID& iid, void** out);
// `outer` must be null: no class here can be a part of another object.
HRESULT CoCreateInstance(const GUID& clsid, IUnknown* outer, const GUID& iid, void** out);
HRESULT CLSIDFromProgID(std::string_view name, GUID* clsid);  // in any letter case
template <class I>
HRESULT createInstance(const GUID& clsid, ComPtr<I>& out) {
  return CoCreateInstance(clsid, nullptr, iidOf<I>, out.outVoid());
}
// For the library's entry points: only classes of this process; S_FALSE while something is in use.
HRESULT getClassObject(const GUID& clsid, const GUID& iid, void** out);
HRESULT canUnloadNow();

// Keeps the library in use: a member of objects that must not outlive it. Class objects have one.
class ModuleLock {
 public:
  ModuleLock();
  ModuleLock(const ModuleLock&) : ModuleLock() {}
  ModuleLock& operator=(const ModuleLock&) = default;
  ~ModuleLock();
};

}  // namespace vr
