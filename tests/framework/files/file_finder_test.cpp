/*
 * Searches lists of folders for patterns and checks the names, their order and the end of the
 * search. A finder is started once and then asked until it answers noMoreFiles, which also becomes
 * the current error.
 */
#include "framework/files/file_finder.h"

#include "framework/base/error.h"
#include "platform/system/library.h"
#include "support/folder.h"

using namespace vr;

TEST_CASE("Files are found folder by folder") {
  TestFolder one, two;
  for (const char* name : {"b.rpt", "A.RPT", "libx2odbc.so", "x2.txt"}) writeFile(one / name, "");
  for (const char* name : {"b.rpt", "x2dao.so"}) writeFile(two / name, "");
  struct {
    std::string pattern, folders;
    bool standard, fullPath;
    // Empty and missing folders are passed over, and a name found in two folders comes twice.
    // Patterns ignore case, and .DLL also matches .so files, with or without "lib" in front.
    std::vector<std::string> found;
  } cases[] = {
      {"*.rpt", ";;" + one.path + ";;/missing;" + two.path + ";", false, false, {"A.RPT", "b.rpt", "b.rpt"}},
      {"b.rpt", two.path + "/;" + one.path, false, true, {two / "b.rpt", one / "b.rpt"}},
      {"X2*.DLL", one.path + ";" + two.path, false, false, {"libx2odbc.so", "x2dao.so"}},
      {"VRDSGNRT.DLL", "", true, true, {moduleFolder() + "/libvrdsgnrt.so"}},
      {"VRDSGNRT.DLL", QMGetDllSearchPath(), false, false, {"libvrdsgnrt.so"}},
      {"VRDSGNRT.DLL", "", false, true, {}},
      {"sh", "", true, true, {}},  // never along PATH
  };
  for (auto& c : cases) {
    CAPTURE(c.pattern);
    QMFileFinder finder;
    finder.Start(c.pattern, c.folders, c.standard);
    std::vector<std::string> found;
    std::string name;
    while (!finder.FindNext(name, c.fullPath)) found.push_back(name);
    CHECK(found == c.found);
    // Holds after the end as well, since a failed FindNext leaves the last name.
    CHECK(name.ends_with(finder.GetFoundName()));
    CHECK(finder.FindNext(name, c.fullPath) == error::noMoreFiles);
    CHECK(QMGetCurrentError().code() == error::noMoreFiles);
  }
  // The searches leave an error behind that later tests could take for their own.
  QMClearError();
}
