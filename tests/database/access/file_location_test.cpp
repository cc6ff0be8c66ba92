/*
 * Checks how the location of a table's file is split, stored relative to a base folder and
 * resolved again, and how a file is sought once it or the report has moved. The first three tests
 * compare plain strings, with drive paths and "/" paths side by side, and make no files. The last
 * two build real folders under a TestFolder, because findStoredFile and findMovedFiles depend on
 * what is there. Several of them differ in letter case only, so these tests need a file system
 * that tells case apart.
 */
#include "database/access/file_location.h"

#include <filesystem>

#include "support/folder.h"

using namespace vr;

TEST_CASE("A relative folder is taken from a base") {
  const struct {
    const char *base, *relative, *result;
  } cases[] = {
      {"C:\\A\\B\\", "..\\C\\", "C:\\A\\C\\"},
      {"/a/b/", "..\\..\\c\\d\\", "/c/d/"},
      {"/a/b/", "Data\\", "/a/b/Data/"},
      {"/a/b/", "", "/a/b/"},
      {"/a/b/", "./c/", "/a/b/c/"},        // Only ".." climbs.
      {"/a/b/", ".data/", "/a/b/.data/"},  // A hidden folder keeps its point.
      {"/a/b/", "../.data/", "/a/.data/"},
      {"/a/", "../../c/", "none"},
      {"", "c/", "none"},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.relative));
    // "none" stands for no result. From "/a/" the first ".." of "../../c/" leads to "/", and the
    // second has nothing left to climb; an empty base gives no result either. The separators come
    // out as the base has them, so "Data\\" under "/a/b/" ends in "Data/".
    CHECK(DBFileLocation{.relativeFolder = c.relative}.ResolveRelativeFolder(c.base).value_or("none") ==
          c.result);
  }
}

// Drive paths are compared without regard to case, while "/a/data/" and "/a/Data/" are two
// folders. Only whole folder names count as common, so "data" is no beginning of "database". Each
// step up is written as "..\\", and the rest keeps its own separators: from "/a/b/" to "/c/" it is
// two steps up and then "c/".
TEST_CASE("The way from a base to a folder is computed") {
  const struct {
    const char *base, *folder, *relative;
  } cases[] = {
      {"C:\\A\\B\\", "c:\\a\\C\\", "..\\C\\"},
      {"C:\\A\\", "D:\\A\\", "unchanged"},
      {"/a/b/", "/a/b/", ""},
      {"/a/b/", "/a/b/c/", "c/"},
      {"/a/data/", "/a/Data/", "..\\Data/"},
      {"/a/data/", "/a/database/", "..\\database/"},
      {"/a/b/", "/c/", "..\\..\\c/"},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.folder));
    // The preset text shows whether the call wrote anything. Between two drives there is no
    // relative way, so it must stay.
    DBFileLocation location = {"t.dbf", "unchanged", c.folder};
    location.ComputeRelativeFolder(c.base);
    CHECK(location.relativeFolder == c.relative);
    // The way back is checked for "/" bases only. From "C:\\A\\B\\" the way "..\\C\\" leads to
    // "C:\\A\\C\\", which is spelled unlike the folder "c:\\a\\C\\" it came from.
    if (*c.base == '/') CHECK(location.GetPathFromBase(c.base) == location.GetFullPath());
  }
}

// An absolute path is split even if its last part has no extension. The relative "v1.2/orders"
// stays whole, since its point belongs to the first part, and so does a location that begins with
// a server in angle brackets.
TEST_CASE("A location is split into folder and file name") {
  const struct {
    const char *location, *folder, *fileName;
  } cases[] = {
      {"C:\\Data\\Orders.dbf", "C:\\Data\\", "Orders.dbf"},
      {"/data/orders", "/data/", "orders"},
      {"data/orders.dbf", "data/", "orders.dbf"},
      {"v1.2/orders", "", "v1.2/orders"},
      {"<server>/a.b", "", "<server>/a.b"},
  };
  for (const auto& c : cases) {
    CHECK(DBSplitLocation(c.location).folder == c.folder);
    CHECK(DBSplitLocation(c.location).fileName == c.fileName);
  }
}

TEST_CASE("A stored file is sought as stored, ignoring case, then beside the report") {
  const TestFolder root;
  for (const char* folder : {"Data", "report"}) std::filesystem::create_directory(root / folder);
  // "a.dbf" and "A.dbf" lie side by side, so an exact match must win over one that ignores case.
  // "Bär.dbf" needs a comparison that also folds letters outside ASCII.
  for (const char* file : {"Data/a.dbf", "Data/A.dbf", "Data/Bär.dbf", "report/a.dbf", "report/c.dbf"})
    writeFile(root / file, "");
  const struct {
    std::string stored, found;
  } cases[] = {
      {root / "Data/a.dbf", root / "Data/a.dbf"},
      {root / "Data/A.dbf", root / "Data/A.dbf"},
      {root / "DATA\\BÄR.DBF", root / "Data/Bär.dbf"},
      {root / "gone/c.dbf", root / "report/c.dbf"},
      {"C:\\DATA\\C.DBF", root / "report/c.dbf"},
      {"a.dbf", root / "report/a.dbf"},
      {"..\\data\\bär.dbf", root / "report/../Data/Bär.dbf"},
      {root / "Data/missing.dbf", root / "Data/missing.dbf"},
  };
  // A bare name is taken from the report's folder, although Data has an "a.dbf" too. A file that
  // is found nowhere comes back as it was stored.
  for (const auto& c : cases) CHECK(findStoredFile(c.stored, root / "report/") == c.found);
}

TEST_CASE("Files that have moved with a report tell where it was") {
  const TestFolder root;
  for (const std::string year : {"2022", "2023", "2024"}) {
    std::filesystem::create_directory(root / year);
    writeFile(root / (year + "/t.dbf"), "");
  }
  const auto formerFolderOf = [](const std::vector<std::string>& stored, const std::string& folder) {
    std::string former;
    // Only the folder is of interest here. former stays empty if the files do not tell where the
    // report was.
    findMovedFiles(stored, folder, former);
    return former;
  };
  // The report is now in "2024", with "2022" and "2023" beside it. If "/gone/2022/t.dbf" and
  // "/gone/2023/t.dbf" are both found there, "/gone" stands for root, and the report's present
  // folder name is added: "/gone/2024/". Paths on two different drives have no common parent, so
  // they give nothing.
  const struct {
    std::vector<std::string> stored;
    const char* former;
  } cases[] = {
      {{"/gone/2023/t.dbf", "/gone/2024/t.dbf"}, "/gone/2024/"},
      {{"/gone/2022/t.dbf", "/gone/2023/t.dbf"}, "/gone/2024/"},  // It used none of those beside it.
      {{"/gone/2022/t.dbf", "/gone/now/t.dbf"}, "/gone/now/"},    // Its own folder was renamed.
      {{"C:\\Shop\\2022\\T.DBF", "C:\\SHOP\\2023\\T.DBF"}, "C:\\SHOP\\2024/"},
      {{"\\\\srv\\Shop\\2022\\T.DBF", "\\\\srv\\Shop\\2023\\T.DBF"}, "\\\\srv\\Shop\\2024/"},
      // The third lay elsewhere, and is gone.
      {{"/gone/2022/t.dbf", "/gone/2023/t.dbf", "/other/t.dbf"}, "/gone/2024/"},
      {{"C:\\Shop\\2022\\T.DBF", "C:\\Shop\\2023\\T.DBF", "D:\\Archive\\T.DBF"}, "C:\\Shop\\2024/"},
      {{"C:\\Shop\\2022\\T.DBF", "D:\\Shop\\2023\\T.DBF"}, ""},
      {{"/gone/old/t.dbf", "/gone/older/t.dbf"}, ""},  // At most one of them can be that beside the report.
  };
  for (const auto& c : cases) {
    CAPTURE(c.stored[1]);
    CHECK(formerFolderOf(c.stored, root / "2024/") == c.former);
  }
  // A folder that was copied into another of its name is read where it is now.
  for (const std::string place : {"docs", "docs/2023", "docs/new", "docs/new/2023"}) {
    // Makes one level at a time, so each folder is listed after its parent.
    std::filesystem::create_directory(root / place);
    writeFile(root / (place + "/t.dbf"), "");
  }
  const std::vector<std::string> copied = {"/gone/docs/2023/t.dbf", "/gone/docs/t.dbf"};
  // "docs/2023" and "docs" hold matching files as well, but those below the report's own folder
  // win: "docs/new" stands for "/gone/docs".
  CHECK(formerFolderOf(copied, root / "docs/new/") == "/gone/docs/");
  // Nor does an earlier copy beside its folder count.
  for (const std::string place : {"Shop/2022", "Shop/2023", "Shop (1)/2022", "Shop (1)/2023"}) {
    std::filesystem::create_directories(root / place);
    writeFile(root / (place + "/t.dbf"), "");
  }
  // "Shop" has the very name that was stored, yet "Shop (1)" is where the report is now. Had
  // "Shop" counted, root would stand for "/gone" and the result would be "/gone/Shop (1)/lists/".
  CHECK(formerFolderOf({"/gone/Shop/2022/t.dbf", "/gone/Shop/2023/t.dbf"}, root / "Shop (1)/lists/") ==
        "/gone/Shop/lists/");
}
