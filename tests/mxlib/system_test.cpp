#include <filesystem>
#include <thread>

#include "mxlib/system/delay_load.h"
#include "mxlib/system/helpers.h"
#include "mxlib/system/registry_key.h"
#include "mxlib/system/res_manager.h"
#include "mxlib/system/shared_library.h"
#include "platform/com/error_info.h"
#include "support/region.h"
#include "test_machine.h"

using namespace vr;

TEST_CASE("the hook finds a library by its registered path, and logs what stays missing") {
  TestMachine machine;
  machine.listen();
  machine.install("sample", "tree-2.so");
  InstallDelayLoadFailureHook();
  DelayedImport tree("QZTREE32.dll");
  const LogLines notLoaded = {"Error2 1 1 33000 The library QZTREE32.dll cannot be found or loaded."};
  std::string path = "old";
  CHECK(FindSharedToolPath("QZTREE32.dll", path) == 2);
  CHECK(path.empty());
  CHECK_FALSE(tree.GetEntry("twice"));
  CHECK(machine.journal() == notLoaded);

  const char* key = "SOFTWARE\\Brenlow Software\\Shared Tools\\QZTREE32.dll";
  setRegistryValue(HKEY_LOCAL_MACHINE, key, "Path", ::modulePath("sample"));  // not in an allowed folder
  CHECK_FALSE(tree.GetEntry("twice"));
  CHECK(machine.journal() == notLoaded);

  setenv("VR_TEST_TOOLS", machine.folder.path.c_str(), 1);
  setRegistryValue(HKEY_LOCAL_MACHINE, key, "Path", ExpandableText{"%VR_TEST_TOOLS%/tree-2.so"});
  auto* twice = reinterpret_cast<int (*)(int)>(tree.GetEntry("twice"));
  REQUIRE(bool(twice));
  CHECK(twice(21) == 42);
  CHECK_FALSE(bool(DelayLoadFailureHook(1, {"QZTREE32.dll"})));
  CHECK(machine.journal().empty());

  CHECK_FALSE(tree.GetEntry("thrice"));
  DelayLoadFailureHook(kDelayEntryNotFound, {"QZTREE32.dll", 57u});
  CHECK(machine.journal() ==
        LogLines{"Error2 1 1 33000 The entry point thrice cannot be found in the library QZTREE32.dll.",
                 "Error2 1 1 33000 The entry point 57 cannot be found in the library QZTREE32.dll."});
}

TEST_CASE("several threads may be the first to call a library") {
  TestMachine machine;
  machine.install("sample", "tree.so");
  for (int i = 0; i < 300; ++i) {
    DelayedImport tree("tree.dll");
    std::atomic<int> found = 0;
    {
      std::vector<std::jthread> threads;
      for (int t = 0; t < 4; ++t) threads.emplace_back([&] { found += tree.GetEntry("twice") != nullptr; });
    }
    REQUIRE(found == 4);
  }
}

TEST_CASE("a shared library stays until one of its copies frees it") {
  TestMachine machine;
  machine.install("sample", "sample.so");
  CSharedLibrary library = CSharedLibrary(CSharedLibrary::MakeLibraryName("sample")), copy = library;
  CHECK(reinterpret_cast<int (*)(int)>(copy.GetFunction("twice"))(4) == 8);
  auto failureOf = [](auto action) -> std::string {
    try {
      action();
    } catch (const CSharedLibraryException& failure) {
      return std::to_string(failure.kind) + " " + failure.what();
    }
    return {};
  };
  CHECK(failureOf([] { CSharedLibrary("none.dll"); }).starts_with("0 detail=DLLNAME: none.dll error: "));
  CHECK(
      failureOf([&] { copy.GetFunction("thrice"); }).starts_with("1 detail=GETFUNCTION: sample.dll error: "));
  CHECK(copy.FreeLibrary());
  CHECK_FALSE(library.IsLoaded());
  CHECK(failureOf([&] { library.FreeLibrary(); }).starts_with("2 detail=FREELIBRARY:sample.dllerror:"));
}

TEST_CASE("registry keys read texts and numbers, and store defaults") {
  TestMachine machine;
  machine.listen();
  SRegistryKey key("Tool", "Software\\");
  CHECK_FALSE(key.Exists());
  CHECK(key.GetString("Text", "").isEmpty());
  CHECK_FALSE(key.Exists());
  CHECK(key.GetString("Count", 22) == "22");
  CHECK(key.GetString("COUNT", 31) == "22");
  setRegistryValue(HKEY_LOCAL_MACHINE, "Software\\Tool", "Text", ExpandableText{"%HOME%"});
  CHECK(key.GetString("Text").isEmpty());
  CHECK(key.GetString("Text", "plain") == "plain");

  LogLines values;
  for (SRegistryValueIterator i(key); !i.IsAtEnd(); i.Next())
    values.push_back((i.GetName() + "=" + i.GetData()).native());
  CHECK(values == LogLines{"Count=", "Text=plain"});
  SRegistrySubkeyIterator none(key);
  CHECK(none.IsAtEnd());
  CHECK_FALSE(none.Next());
  CHECK(machine.assertions().empty());
  SRegistryKey("Tool\\", "Software\\").Exists();
  CHECK(machine.assertions().size() == 1);

  useRegistryFiles(machine.folder / "user.txt", machine.folder / "journal/no folder/machine.txt");
  CHECK_FALSE(key.SetString("Text", "x"));
  CHECK(key.GetString("Count", 22).isEmpty());
}

TEST_CASE("a strings library is sought in the user's language and then in English") {
  TestMachine machine;
  machine.listen();
  TestFolder second, forbidden;
  setRegistryValue(HKEY_LOCAL_MACHINE, "SOFTWARE\\Vantrel Reports", "LibraryFolders",
                   std::vector<std::string>{machine.folder.path, second.path});
  auto put = [](const std::string& folder) {
    std::filesystem::create_directory(folder);
    writeFile(folder + "/texts.res", "strings\n  1 \"one\"\n");
    return folder;
  };
  auto found = [](const char* baseName) {
    auto module = SResManager::LoadLibrary(baseName);
    return module ? module->path.native() : "";
  };
  UserRegion german("de_DE");
  SRegistryKey registration("Shared Tools\\Strings", kMakerKey);
  CHECK(found("stringres").ends_with("/res-mxlib"));

  put(forbidden / "words_de");
  registration.SetString("Path", forbidden.path);
  CHECK(found("words").empty());
  CHECK(found("words").empty());
  CHECK(machine.assertions() ==
        LogLines{"resHandle Could not find string resource DLL. Some strings may not appear."});

  registration.SetString("Path", second.path);
  for (auto better :
       {machine.folder / "words_en", second / "words_en", machine.folder / "words_de", second / "words_de"}) {
    put(better);
    CHECK(found("words") == better);
  }
}

TEST_CASE("pages and pictures come from a module") {
  TestFolder folder;
  writeFile(folder / "page.html", "<p>Hello");
  std::filesystem::copy(sourceFolder() + "/res/pictures/move-up.xpm", folder / "up.xpm");
  writeFile(folder / "all.res",
            "files\n  7 \"page.html\"\npictures\n  UP \"up.xpm\"\ncursors\n  9 \"up.xpm\"\n");
  Resources module = loadResources(folder.path).value();
  CHECK(SResManager::LoadHTML(module, 7) == "<p>Hello");
  CHECK(SResManager::LoadHTML(module, 8).isEmpty());
  CHECK(SResManager::LoadImage(module, "UP").has_value());
  CHECK(SResManager::LoadCursor(module, "9").has_value());
  CHECK_FALSE(SResManager::LoadIcon(module, "9").has_value());
}

TEST_CASE("errors have texts, and paths have parts") {
  errno = ENOENT;
  CHECK(GetSystemErrorText(kLastSystemError) == "No such file or directory");
  static_cast<void>(raiseError(E_FAIL, {.description = "Out of paper"}));
  CHECK(GetComErrorText(EACCES) == "Out of paper");
  CHECK(GetComErrorText(EACCES) == "Permission denied");

  SPathParts parts = SplitPath("/opt/a.b/viewer.2.bin");
  CHECK(parts.folder == "/opt/a.b/");
  CHECK(parts.name == "viewer.2");
  CHECK(MakePath(parts) == "/opt/a.b/viewer.2.bin");
  CHECK(MakePath({"/opt", "viewer", "bin"}) == "/opt/viewer.bin");
  CHECK(MakePath({.name = "viewer"}) == "viewer");
}
