/*
 * Writes and removes the registry entries by which other programs find the library's classes and
 * its type library. Each function collects its removals and settings in a RegistryChange and
 * applies them with one commit at the end, so an early failure leaves before anything is
 * committed. Registering and unregistering a class share UnregisterCoClass, which decides how much
 * of the class key may go.
 */
#include "framework/app/registration.h"

#include "framework/base/error.h"
#include "platform/base/guid.h"
#include "platform/com/type.h"
#include "platform/system/library.h"
#include "platform/system/names.h"
#include "platform/system/registry.h"

namespace vr {
namespace {

struct ProgID {
  std::string versioned, plain, name;
  // "A.B.1.2" gives the plain form "A.B" and the name "B": the cut is at the second dot, and later
  // dots belong to the version. Without a second dot the plain form equals the whole text, and
  // without any dot the name does too.
  explicit ProgID(std::string_view text) : versioned(text) {  // the version has dots of its own
    size_t dot = text.find('.');
    plain = text.substr(0, text.find('.', dot + 1));
    name = plain.substr(dot + 1);
  }
};

std::string classKey(const GUID& clsid) {
  return "CLSID\\" + guidText(clsid);
}

// A 16-bit server of the same class keeps its entries, and the names that lead to it. Answers whether there
// is none.
bool UnregisterCoClass(RegistryChange& change, const GUID& clsid) {
  std::string key = classKey(clsid);
  bool alone = !registryKeyExists(HKEY_CLASSES_ROOT, key + "\\InprocServer");
  // With an InprocServer key present only the InprocServer32 part is removed, so the rest of the
  // class key stays for the other server.
  change.removeKey(alone ? key : key + "\\InprocServer32");
  return alone;
}

std::string versionOf(const TypeLibrary& library) {
  return std::to_string(library.major) + "." + std::to_string(library.minor);
}

}  // namespace

ErrorCode RegisterProgID(std::string_view progId, const GUID& clsid, const GUID& typeLibrary) {
  return guarded([&] {
    ProgID id(progId);
    std::string key = classKey(clsid), title = id.name + " Object";
    struct {
      std::string key, name, text;
    } entries[] = {
        {key, "", title},
        {key + "\\InprocServer32", "", modulePath()},
        {key + "\\InprocServer32", "ThreadingModel", "Apartment"},
        {key + "\\VersionIndependentProgID", "", id.plain},
        {key + "\\ProgID", "", id.versioned},
        {key + "\\TypeLib", "", guidText(typeLibrary)},
        {id.plain, "", title},
        {id.plain + "\\CLSID", "", guidText(clsid)},
        {id.plain + "\\CurVer", "", id.versioned},
        {id.versioned, "", title},
        {id.versioned + "\\CLSID", "", guidText(clsid)},
    };
    RegistryChange change(HKEY_CLASSES_ROOT);
    // The removal is queued before the new values, so that nothing of an earlier registration is
    // left among them. In the other order it would take the new entries away. The answer does not
    // matter here, as the names are written in either case.
    UnregisterCoClass(change, clsid);
    for (auto& e : entries) change.set(e.key, e.name, e.text);
    change.commit();
  });
}

ErrorCode UnregisterProgID(std::string_view progId, const GUID& clsid) {
  return guarded([&] {
    RegistryChange change(HKEY_CLASSES_ROOT);
    // If another server shares the class, the ProgID keys stay, because they lead to that server
    // as well.
    if (UnregisterCoClass(change, clsid)) {
      ProgID id(progId);
      change.removeKey(id.plain);
      change.removeKey(id.versioned);
    }
    change.commit();
  });
}

ErrorCode RegisterTypeLib(const TypeLibrary& library) {
  return guarded([&] {
    std::string key = "TypeLib\\" + guidText(library.id) + "\\" + versionOf(library);
    RegistryChange change(HKEY_CLASSES_ROOT);
    change.set(key, "", library.texts + library.name);
    change.set(key + "\\0\\linux", "", modulePath());
    change.commit();
  });
}

ErrorCode UnregisterTypeLib(const TypeLibrary& library) {
  return guarded([&] {
    std::string key = "TypeLib\\" + guidText(library.id), version = versionOf(library);
    RegistryChange change(HKEY_CLASSES_ROOT);
    auto versions = registryKeys(HKEY_CLASSES_ROOT, key);
    // The whole key goes only if no other version is below it. With 1.0 and 2.0 registered,
    // removing 2.0 takes just its subkey; removing 1.0 afterwards takes the key itself. An empty
    // list also counts as alone.
    bool alone = std::all_of(versions.begin(), versions.end(), [&](auto& v) { return v == version; });
    change.removeKey(alone ? key : key + "\\" + version);
    change.commit();
  });
}

}  // namespace vr
