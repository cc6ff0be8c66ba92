// The OLAP database manager, and the library's entry that makes it.
#include <algorithm>
#include <filesystem>

#include "framework/base/text.h"
#include "framework/dialogs/quoted_string.h"
#include "platform/com/class_factory.h"
#include "plugins/olap/common/cube/log_on.h"
#include "plugins/olap/x2molap/cubes.h"

namespace vr::molap {

using cells::Failure;

namespace {

// Compared with names already in lower case, so these must stay in lower case.
constexpr std::string_view kPasswordKeys[] = {"password", "pwd"};

// What connection strings and credentials tell: pairs like USR="anna", separated by semicolons.
struct ConnectionText {
  std::string file;
  cube::Credentials credentials;
  std::string others;  // The pairs that need not be known here.

  // Can run several times over one object: a later FILE, USR or password replaces an earlier one,
  // while other pairs add up in `others`. Names match in any case, and a value that can't be
  // unquoted counts as empty. From FILE="a";Usr="anna";X="1" come the file a, the user anna and
  // the others X="1"; with the semicolon kept.
  void take(std::string_view text) {
    const QuotedStringCodec codec;
    for (auto pair = codec.ParseQuotedAssignment(text); pair;
         pair = codec.ParseQuotedAssignment(pair->next)) {
      const std::string key = lowerText(pair->name), value = codec.UnquoteString(pair->value).value_or("");
      if (key == "file")
        file = value;
      else if (key == "usr")
        credentials.user = value;
      else if (std::ranges::find(kPasswordKeys, key) != std::end(kPasswordKeys))
        credentials.password = value;
      else
        others += std::string(pair->name) + '=' + std::string(pair->value) + ';';
    }
  }
  // Never holds a password.
  std::string withUser(const std::string& user) const {
    // The subtracted bool is 1 only if there are pairs, so empty `others` doesn't wrap below zero.
    if (user.empty()) return others.substr(0, others.size() - !others.empty());  // without the last semicolon
    return others + "USR=" + QuotedStringCodec().QuoteString(user);
  }
};

// Empty where the user is to choose. A log-on without a saved database passes the name of the database's
// type.
std::string findDefinition(const std::string& databaseName, const std::string& file) {
  // The type's display text counts as no name, so FILE or the user decides instead.
  const bool isNamed = !databaseName.empty() && databaseName != resourceText(textId::olapCube);
  // An existing file of the given name goes before FILE. A name that is no file is still returned
  // if FILE is empty.
  if (isNamed && std::filesystem::is_regular_file(databaseName)) return databaseName;
  if (!file.empty()) return file;
  return isNamed ? databaseName : "";
}

// There is one type, so index 0 is the only valid one in the methods below.
class TypesObject final : public Served<IOlapDatabaseTypes> {
 public:
  HRESULT GetCount(int16_t* out) override { return answer(1, out); }
  HRESULT GetTypeName(int32_t index, BSTR* out) override {
    return index == 0 ? giveText(kOlapManagerLibrary, out) : E_INVALIDARG;
  }
  HRESULT GetDisplayText(int32_t index, BSTR* out) override {
    return index == 0 ? giveText(resourceText(cubeText::typeName), out) : E_INVALIDARG;
  }
  HRESULT GetPicture(int32_t index, uint32_t* out) override {
    // The type's picture has the same number in res/pictures.res as this text has among the texts.
    return index == 0 ? answer(cubeText::caption, out) : E_INVALIDARG;
  }
  HRESULT ReleasePicture(int16_t, uint32_t) override { return S_OK; }
};

class ManagerObject final : public Served<IOlapDatabaseManager, IOlapManagerSetup, IOlapDatabaseOpener> {
 public:
  HRESULT GetDatabaseTypes(IOlapDatabaseTypes** out) override {
    return guarded(IOlapDatabaseManager::iid, [&] { return give<TypesObject>(out); });
  }
  HRESULT SetMode(int32_t) override { return S_OK; }

  HRESULT OpenDatabase(const char16_t* databaseName, const char16_t*, const char16_t*,
                       const char16_t* connectionString, const char16_t* credentials, int32_t,
                       BSTR* newDatabaseName, BSTR* newConnectionString, IOlapConnection** out) override {
    // All three results are checked and cleared before any work, so a failure leaves nulls and no
    // stale pointers.
    if (!newDatabaseName || !newConnectionString || !out) return E_POINTER;
    *newDatabaseName = *newConnectionString = nullptr;
    *out = nullptr;
    return guarded(IOlapDatabaseOpener::iid, [&] {
      ConnectionText given;
      // The credentials are read second, so their user and password win over those in the
      // connection string.
      given.take(textOf(connectionString));
      given.take(textOf(credentials));
      std::string path = findDefinition(textOf(databaseName), given.file);
      const auto database = std::make_shared<const cube::Database>(openOrAsk(path, given.credentials));

      // Built after openOrAsk, from the path and user as they stand then, and before anything is
      // handed out: an exception here leaves all three results null.
      Bstr name(path), text(given.withUser(given.credentials.user));
      const HRESULT h = give<ConnectionObject>(out, database, given.credentials);
      *newDatabaseName = name.detach();
      *newConnectionString = text.detach();
      return h;
    });
  }
};

class ManagerFactory final : public Parts<CCmdTarget, IClassFactory> {
 public:
  HRESULT CreateInstance(IUnknown* outer, const GUID& iid, void** out) override {
    if (!out) return E_POINTER;
    *out = nullptr;
    // The manager can't become part of an outer object.
    if (outer) return CLASS_E_NOAGGREGATION;
    return guarded(IClassFactory::iid, [&] { return createObject<ManagerObject>(iid, out); });
  }
  HRESULT LockServer(int32_t) override { return S_OK; }  // The library stays loaded in any case.
};

}  // namespace
}  // namespace vr::molap

// COM's way in: this gives the factory, whose CreateInstance makes the ManagerObject, whose
// OpenDatabase makes the ConnectionObject. No exception may leave it, hence `guarded` around the
// creation.
extern "C" __attribute__((visibility("default"))) vr::HRESULT DllGetClassObject(const vr::GUID& objectClass,
                                                                                const vr::GUID& iid,
                                                                                void** out) {
  using namespace vr;
  if (!out) return E_POINTER;
  *out = nullptr;
  if (objectClass != kOlapManagerClass) return CLASS_E_CLASSNOTAVAILABLE;
  return molap::guarded(iid, [&] { return createObject<molap::ManagerFactory>(iid, out); });
}
