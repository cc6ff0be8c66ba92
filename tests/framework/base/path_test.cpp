/*
 * Checks that paths are split, rebuilt, made absolute and compared, and that network paths and
 * URLs are recognised. The first cases work on text alone, while those with a TestFolder create
 * real files and links, because the right answer there depends on what the file system holds.
 */
#include "framework/base/path.h"

#include <filesystem>

#include "support/folder.h"

using namespace vr;
namespace fs = std::filesystem;

TEST_CASE("Paths are split and put together again") {
  struct {
    const char *path, *drive, *directory, *name, *extension;
    bool hasWildcard = false;
  } cases[] = {
      {"C:\\dir\\name.ext", "C:", "\\dir\\", "name", ".ext"},
      {"C:name", "C:", "", "name", ""},
      {".cfg", "", "", "", ".cfg"},
      {"/a.b/c.tar.gz", "", "/a.b/", "c.tar", ".gz"},
      {"/what?/", "", "/what?/", "", ""},
      {"a\\b/*.rpt", "", "a\\b/", "*", ".rpt", true},
      {"", "", "", "", ""},
  };
  for (auto& c : cases) {
    CAPTURE(c.path);
    PathParts parts = QMSplitPath(c.path);
    CHECK(parts.drive == c.drive);
    CHECK(parts.directory == c.directory);
    CHECK(parts.name == c.name);
    CHECK(parts.extension == c.extension);
    CHECK(parts.hasWildcard == c.hasWildcard);
    // Joining the parts must give back the exact input, whichever kind of slash it used.
    CHECK(QMMakePath(parts) == c.path);
  }
  // Missing punctuation is added: the colon after the drive, a slash after the directory and the
  // dot before the extension.
  CHECK(QMMakePath({"C", "dir", "name", "ext"}) == "C:dir/name.ext");
}

TEST_CASE("Full paths keep their letter case") {
  // Behind a leading slash a backslash separates too, so "x" is cancelled by the dots. Paths with
  // a drive letter or a server name come back as they are.
  CHECK(QMFullPath("/Data/./x/..\\A.rpt") == "/Data/A.rpt");
  CHECK(QMFullPath("A.rpt") == (fs::current_path() / "A.rpt").string());
  CHECK(QMFullPath("C:\\A.rpt") == "C:\\A.rpt");
  CHECK(QMFullPath("\\\\srv\\data\\A.rpt") == "\\\\srv\\data\\A.rpt");
}

TEST_CASE("Full paths name the file that the system means") {
  TestFolder folder;
  fs::create_directories(folder / "there/within");
  // The target is relative to the folder that holds the link, so "link/.." means "there" and not
  // the folder itself.
  fs::create_directory_symlink("there/within", folder / "link");
  const std::pair<const char*, const char*> cases[] = {
      {"link/a", "link/a"},
      {"link/../a", "there/a"},
      {"link/./../../a", "a"},
      {"there/../a", "a"},
      {"missing/../a", "a"},
      {"there/within/../../link/a", "link/a"},
      {"there//within/", "there/within/"},
  };
  for (auto& [path, full] : cases) {
    CAPTURE(path);
    // Dots behind a link follow its target: "link/./../../a" goes from there/within up twice and
    // ends at "a". A link without dots behind it keeps its name, and a missing directory is simply
    // cancelled.
    CHECK(QMFullPath(folder / path) == folder / full);
  }
}

TEST_CASE("Paths are equal when they lead to one file") {
  TestFolder folder;
  writeFile(folder / "a.rpt", "one");
  // Needs a file system that tells letter case apart; otherwise this would overwrite the first
  // file.
  writeFile(folder / "A.rpt", "another");
  fs::create_hard_link(folder / "a.rpt", folder / "same.rpt");
  fs::create_directory_symlink(folder.path, folder / "here");
  struct {
    const char *a, *b;
    bool equal;
  } cases[] = {
      {"a.rpt", "A.rpt", false},     {"a.rpt", "same.rpt", true},       {"a.rpt", "here/./a.rpt", true},
      {"a.rpt", "new.rpt", false},   {"new.rpt", "here/new.rpt", true},  // or would, once it is there
      {"new.rpt", "NEW.rpt", false},
  };
  for (auto& c : cases) {
    CAPTURE(c.b);
    // A file that does not exist yet can still be equal through its directory: "here" leads back
    // to the folder, so both names would create the same file.
    CHECK(QMComparePaths(folder / c.a, folder / c.b) == c.equal);
  }
  CHECK_FALSE(QMComparePaths("", ""));
}

TEST_CASE("Places on other machines") {
  CHECK(IsUNCPath("\\\\srv\\data"));
  CHECK_FALSE(IsUNCPath("\\data"));
  CHECK(ToUNC("/data/a.rpt") == "/data/a.rpt");
  CHECK(QMIsURL("http://srv/a.rpt"));
  CHECK_FALSE(QMIsURL("HTTP://srv/a.rpt"));
}
