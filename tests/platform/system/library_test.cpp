/*
 * Checks how a library's name becomes a title and in which folders that title is looked up. The
 * second case lists one folder for the machine and another for the user, and expects libraries
 * from the machine's alone. Registry files and working directory belong to the whole process, so
 * both are set back at the end.
 */
#include "platform/system/library.h"

#include <filesystem>

#include "platform/system/registry.h"
#include "support/folder.h"

using namespace vr;
namespace fs = std::filesystem;

TEST_CASE("old names stand for shared objects") {
  // Folder, ending and letter case are dropped, with either kind of slash. "lib" goes from
  // "libk7nexcel.so" but stays in "libra.dll", and in "lib.so", where nothing would be left.
  struct {
    const char *name, *title;
  } cases[] = {{"K7NEXCEL.DLL", "k7nexcel"},
               {"/x/libk7nexcel.so", "k7nexcel"},
               {"C:\\Lib\\Implode.dll", "implode"},
               {"lib.so", "lib"},
               {"libra.dll", "libra"},
               {"plain", "plain"}};
  for (auto& c : cases) CHECK(libraryTitle(c.name) == c.title);
}

TEST_CASE("libraries come only from folders that the machine's owner allows") {
  TestFolder folder;
  std::string allowed = folder / "allowed", other = folder / "other";
  fs::create_directory(allowed);
  fs::create_directory(other);
  fs::copy(modulePath("sample"), allowed + "/libk7nsample.so");
  fs::copy(modulePath("sample"), other + "/k7nother.so");
  writeFile(allowed + "/k7nbroken.so", "no library");
  useRegistryFiles(folder / "user.txt", folder / "machine.txt");
  setRegistryValue(HKEY_LOCAL_MACHINE, "SOFTWARE\\Vantrel Reports", "LibraryFolders",
                   std::vector<std::string>{"relative", allowed});
  setRegistryValue(HKEY_CURRENT_USER, "SOFTWARE\\Vantrel Reports", "LibraryFolders",
                   std::vector<std::string>{other});
  // The loader's path, the program path and the working directory all lead to the other folder, so
  // a search by any of them would find k7nother.so.
  setenv("LD_LIBRARY_PATH", other.c_str(), 1);
  setenv("PATH", (other + ":" + getenv("PATH")).c_str(), 1);
  fs::path before = fs::current_path();
  fs::current_path(other);

  struct {
    std::string name;
    bool loads;
  } cases[] = {
      {"K7NSAMPLE.DLL", true},         {allowed + "/k7nsample.dll", true}, {other + "/k7nsample.dll", false},
      {"k7nother.dll", false},         {"./k7nother.so", false},           {other + "/k7nother.so", false},
      {"../other/k7nother.so", false}, {"k7nbroken.dll", false},           {"", false}};
  for (auto& c : cases) {
    CAPTURE(c.name);
    Library library(c.name);
    CHECK(bool(library) == c.loads);
    CHECK(library.error().empty() == c.loads);
  }
  Library library("k7nsample.dll");
  auto* twice = library.entry<int(int)>("twice");
  REQUIRE(bool(twice));
  CHECK(twice(21) == 42);
  CHECK_FALSE(bool(library.entry<int(int)>("thrice")));
  // The broken file is listed too, so being found does not mean that it can be loaded.
  CHECK(findLibraries("K7N*.DLL") ==
        std::vector<std::string>{allowed + "/k7nbroken.so", allowed + "/libk7nsample.so"});
  CHECK(fs::path(vr::modulePath()).filename() == "libvrdsgnrt.so");
  CHECK(findLibrary("vrdsgnrt.dll") == vr::modulePath());

  // A library that cannot be loaded does not hide a good one behind it.
  writeFile(allowed + "/k7nsample.so", "no library");
  CHECK(Library("k7nsample.dll").path() == allowed + "/libk7nsample.so");
  for (const uint64_t copied : {100, 5'000, 20'000}) {  // of some 35 KB that the loader needs
    CAPTURE(copied);
    // The previous round left a shortened copy under this name, so it must be overwritten before
    // it is cut anew.
    fs::copy_file(modulePath("test_driver"), allowed + "/k7nsample.so", fs::copy_options::overwrite_existing);
    fs::resize_file(allowed + "/k7nsample.so", copied);
    CHECK(Library("k7nsample.dll").path() == allowed + "/libk7nsample.so");
  }

  fs::current_path(before);
  useRegistryFiles({}, {});
}
