// The library registers itself, and clients find its classes by what the registry says.
#include <signal.h>
#include <sys/resource.h>

#include "platform/base/guid.h"
#include "platform/com/class_factory.h"
#include "platform/com/error_info.h"
#include "platform/system/library.h"
#include "platform/system/registry.h"
#include "support/folder.h"

using namespace vr;

namespace {

// The registry lives in two files of the test's own folder as long as this object does. TestFolder
// is the base, so the folder object exists before the constructor names the files in it and
// outlasts the destructor, which turns the registry away from them first.
struct TestRegistry : TestFolder {
  std::string file = *this / "registry.txt";
  TestRegistry() { useRegistryFiles(file, *this / "machine.txt"); }
  ~TestRegistry() { useRegistryFiles({}, {}); }
};

// The function is looked up by name in the library's file, so a missing export shows here as well.
// The temporary Library lasts until the end of the full expression, hence through the call itself.
HRESULT entryPoint(const char* name) {  // as an installer calls it
  return Library(vr::modulePath()).entry<HRESULT()>(name)();
}

// The tests take kClasses[0] for Report, so that entry has to stay first.
struct {
  const char *name, *clsid;
} const kClasses[] = {
    {"Report", "{846B7490-93DE-11D4-8C9F-00A0C9B7E1C1}"},
    {"Application", "{846B74B8-93DE-11D4-8C9F-00A0C9B7E1C1}"},
    {"ParameterValue", "{846B74C6-93DE-11D4-8C9F-00A0C9B7E1C1}"},
    {"ParameterValues", "{846B74C7-93DE-11D4-8C9F-00A0C9B7E1C1}"},
    {"ParameterValueInfo", "{846B74C8-93DE-11D4-8C9F-00A0C9B7E1C1}"},
    {"ParameterValueInfos", "{846B74C9-93DE-11D4-8C9F-00A0C9B7E1C1}"},
    {"ProjectFolder", "{EB940FA9-3BC9-52ED-B509-6E83EA84B463}"},
};

// A missing key or value gives "(none)", which equals none of the expected texts, so the check
// fails and shows what was missing. An empty name reads the default value of the key.
std::string textAt(const std::string& key, const char* name = "") {
  return registryText(HKEY_CLASSES_ROOT, key, name).value_or("(none)");
}

}  // namespace

TEST_CASE("every class is registered with its names, its file and its type library") {
  TestRegistry registry;
  CHECK(entryPoint("DllRegisterServer") == S_OK);
  for (auto& c : kClasses) {
    CAPTURE(c.name);
    // For Report these are "VantrelZidavaDuvIrez.Report", the same with ".8.5" behind it, and the
    // title "Report Object". The checks follow the links both ways: from the class to its two
    // names, and from each name back to the class.
    std::string name = std::string("VantrelZidavaDuvIrez.") + c.name, version = name + ".8.5",
                key = std::string("CLSID\\") + c.clsid, title = std::string(c.name) + " Object";
    CHECK(textAt(key) == title);
    CHECK(textAt(key + "\\InprocServer32") == vr::modulePath());
    CHECK(textAt(key + "\\InprocServer32", "ThreadingModel") == "Apartment");
    CHECK(textAt(key + "\\VersionIndependentProgID") == name);
    CHECK(textAt(key + "\\ProgID") == version);
    CHECK(textAt(key + "\\TypeLib") == "{846B7590-93DE-11D4-8C9F-00A0C9B7E1C1}");
    CHECK(textAt(name) == title);
    CHECK(textAt(name + "\\CLSID") == c.clsid);
    CHECK(textAt(name + "\\CurVer") == version);
    CHECK(textAt(version) == title);
    CHECK(textAt(version + "\\CLSID") == c.clsid);
  }
  // Under the version of a type library stand the language, 0 for neutral, and the platform, whose
  // value is the file.
  std::string types = "TypeLib\\{846B7590-93DE-11D4-8C9F-00A0C9B7E1C1}\\8.5";
  CHECK(textAt(types) == "VRDSGNRT");
  CHECK(textAt(types + "\\0\\linux") == vr::modulePath());
}

TEST_CASE("registering twice changes nothing; unregistering leaves nothing, also the second time") {
  TestRegistry registry;
  CHECK(entryPoint("DllRegisterServer") == S_OK);
  std::string once = readFile(registry.file);
  // Registration never writes this subkey. The comparison with the first file holds only if
  // registering again removes it, so a class key is replaced and not merely added to.
  setRegistryValue(HKEY_CLASSES_ROOT, std::string("CLSID\\") + kClasses[0].clsid + "\\Old", "", "left over");
  CHECK(entryPoint("DllRegisterServer") == S_OK);
  CHECK(readFile(registry.file) == once);
  // The second round finds nothing left to remove and must still succeed. CLSID and TypeLib
  // themselves stay as empty keys, while the names of the classes, which stood beside them, are
  // gone.
  for (int i = 0; i < 2; ++i) {
    CHECK(entryPoint("DllUnregisterServer") == S_OK);
    CHECK(registryKeys(HKEY_CLASSES_ROOT, "") == std::vector<std::string>{"CLSID", "TypeLib"});
    CHECK(registryKeys(HKEY_CLASSES_ROOT, "CLSID").empty());
    CHECK(registryKeys(HKEY_CLASSES_ROOT, "TypeLib").empty());
  }
}

TEST_CASE("a 16-bit server of a class, and another version of the type library, keep their entries") {
  TestRegistry registry;
  std::string report = std::string("CLSID\\") + kClasses[0].clsid,
              types = "TypeLib\\{846B7590-93DE-11D4-8C9F-00A0C9B7E1C1}";
  // InprocServer is the 16-bit neighbour of InprocServer32 under the same class key. Unlike the
  // "Old" subkey in the test above, it has to survive the registration too, not just the removal.
  setRegistryValue(HKEY_CLASSES_ROOT, report + "\\InprocServer", "", "OLD16.DLL");
  setRegistryValue(HKEY_CLASSES_ROOT, types + "\\7.0", "", "older");
  CHECK(entryPoint("DllRegisterServer") == S_OK);
  CHECK(entryPoint("DllUnregisterServer") == S_OK);
  CHECK(textAt(report + "\\InprocServer") == "OLD16.DLL");
  CHECK_FALSE(registryKeyExists(HKEY_CLASSES_ROOT, report + "\\InprocServer32"));
  // The names stay because the class still has a server they can lead to. The other six classes go
  // entirely.
  CHECK(textAt("VantrelZidavaDuvIrez.Report\\CLSID") == kClasses[0].clsid);
  CHECK(textAt("VantrelZidavaDuvIrez.Report.8.5\\CLSID") == kClasses[0].clsid);
  CHECK(registryKeys(HKEY_CLASSES_ROOT, "CLSID") == std::vector<std::string>{kClasses[0].clsid});
  CHECK(registryKeys(HKEY_CLASSES_ROOT, types) == std::vector<std::string>{"7.0"});
}

TEST_CASE("a registry that cannot be written gives a failure and keeps what it had") {
  TestRegistry registry;
  CHECK(entryPoint("DllRegisterServer") == S_OK);
  const std::string whole = readFile(registry.file);
  // A write beyond RLIMIT_FSIZE raises SIGXFSZ, which by default ends the process. Once the signal
  // is ignored, the write fails with an error that the library can report.
  signal(SIGXFSZ, SIG_IGN);
  struct rlimit usual;
  REQUIRE(getrlimit(RLIMIT_FSIZE, &usual) == 0);
  // Only the soft limit is lowered. The hard one stays, because an ordinary process could not
  // raise it again afterwards. The usual limit is back before the status is returned, so the
  // checks that follow are not limited.
  auto limited = [&](const char* entry, size_t size) {  // the disk is full after so many bytes
    struct rlimit small = {size, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    HRESULT status = entryPoint(entry);
    setrlimit(RLIMIT_FSIZE, &usual);
    return status;
  };
  // The old file must remain byte for byte, not cut off after 100 bytes.
  CHECK(failed(limited("DllUnregisterServer", 100)));
  CHECK(readFile(registry.file) == whole);

  // When the room ends midway, the classes that found some are complete, the others absent.
  CHECK(entryPoint("DllUnregisterServer") == S_OK);
  // Half the size of the full file has room for some of the seven classes but not for all.
  CHECK(failed(limited("DllRegisterServer", whole.size() / 2)));
  size_t complete = 0;
  for (auto& c : kClasses) {
    // The class key decides whether a class counts as present, and its names must agree. For an
    // absent class textAt gives "(none)", so both comparisons are false, as "there" is.
    bool there = registryKeyExists(HKEY_CLASSES_ROOT, std::string("CLSID\\") + c.clsid);
    std::string name = std::string("VantrelZidavaDuvIrez.") + c.name;
    CHECK((textAt(name + ".8.5\\CLSID") == c.clsid) == there);
    CHECK((textAt(name + "\\CurVer") == name + ".8.5") == there);
    complete += there;
  }
  // With none or all of the classes present, the loop would have shown nothing about an end
  // midway.
  CHECK(complete > 0);
  CHECK(complete < std::size(kClasses));
}

TEST_CASE("both names of a class lead to its factory, in any letter case") {
  TestRegistry registry;
  CHECK(entryPoint("DllRegisterServer") == S_OK);
  // Nothing of the library is in use yet. Inside the loop a held factory turns the answer into
  // S_FALSE, and the smart pointers of each round let go at its end, so the answer after the loop
  // is S_OK again.
  CHECK(entryPoint("DllCanUnloadNow") == S_OK);
  // The prefixes differ in the case of one letter. With two prefixes and two endings, each class
  // is looked up four times.
  for (auto& c : kClasses)
    for (std::string prefix : {"VantrelZidavaDuvIrez.", "VantrelZidavaDuvirez."})
      for (const char* version : {"", ".8.5"}) {
        std::string name = prefix + c.name + version;
        CAPTURE(name);
        GUID clsid;
        CHECK(CLSIDFromProgID(name, &clsid) == S_OK);
        CHECK(guidText(clsid) == c.clsid);
        ComPtr<IClassFactory> factory;
        REQUIRE(CoGetClassObject(clsid, IClassFactory::iid, factory.outVoid()) == S_OK);
        CHECK(entryPoint("DllCanUnloadNow") == S_FALSE);
        ComPtr<IDispatch> object;
        HRESULT status = factory->CreateInstance(nullptr, IDispatch::iid, object.outVoid());
        // Not every class can be created through its factory. One that refuses must also leave a
        // description for the client.
        if (status == E_NOTIMPL)
          CHECK(takeErrorInfo().description == "Not implemented.");
        else
          CHECK(status == S_OK);
      }
  CHECK(entryPoint("DllCanUnloadNow") == S_OK);
  ComPtr<IClassFactory> factory;
  // A new GUID belongs to no registered class.
  CHECK(CoGetClassObject(newGuid(), IClassFactory::iid, factory.outVoid()) == REGDB_E_CLASSNOTREG);
}
