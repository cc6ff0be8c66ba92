/*
 * Checks that FileAccessKeeper carries mode, owner, group and access list from one file to
 * another. makeFile prepares real files in a temporary folder, Capture reads the first, Restore
 * applies the result to the second, and rightsOf reads back what the disk holds. The last test
 * needs root, and gives it up in a child process so that the test program keeps it.
 */
#include "framework/files/file_access.h"

#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>

#include "support/access_list.h"
#include "support/accidents.h"
#include "support/folder.h"

using namespace vr;

namespace {

struct Rights {
  uint32_t mode, owner, group;
  std::string list;
  bool operator==(const Rights&) const = default;
};
Rights rightsOf(const std::string& path) {
  struct stat status;
  REQUIRE(stat(path.c_str(), &status) == 0);
  char list[256];
  // The size is -1 where the file has no list; it is raised to 0 below, so that such files compare
  // as having an empty list.
  ssize_t size = getxattr(path.c_str(), kAccessList, list, sizeof list);
  // The mask drops the file type and keeps the permission, set-id and sticky bits.
  return {status.st_mode & 07777, status.st_uid, status.st_gid,
          std::string(list, size_t(std::max<ssize_t>(size, 0)))};
}
void makeFile(const std::string& path, const Rights& rights) {  // as far as this process and disk can
  writeFile(path, "");
  std::ignore = chown(path.c_str(), rights.owner, rights.group);
  if (!rights.list.empty()) setxattr(path.c_str(), kAccessList, rights.list.data(), rights.list.size(), 0);
  // Comes last, because chown can clear the set-id bits and a new access list can change the group
  // bits.
  REQUIRE(chmod(path.c_str(), rights.mode) == 0);
}

}  // namespace

TEST_CASE("A file gets the rights of the one that it replaces") {
  const struct {
    Rights old, fresh;
  } cases[] = {
      {{0600, 5, 6}, {0666, 0, 0}},
      {{0640, 5, 6, kListWithReader}, {0644, 0, 0}},
      {{0640, 5, 6}, {0640, 0, 0, kListWithReader}},  // a list from its folder would let another one in
  };
  for (auto& c : cases) {
    TestFolder folder;
    makeFile(folder / "old", c.old);
    makeFile(folder / "new", c.fresh);
    FileAccessKeeper keeper;
    REQUIRE(!keeper.Capture(folder / "old"));
    CHECK(!keeper.Restore(folder / "new"));
    // Compared with what the old file really got, not with the table, since chown may have been
    // refused.
    CHECK(rightsOf(folder / "new") == rightsOf(folder / "old"));
  }
}

TEST_CASE("Rights of missing files") {
  TestFolder folder;
  FileAccessKeeper keeper;
  CHECK(keeper.Capture(folder / "none") == error::fileNotFound);
  CHECK(!keeper.Restore(folder / "none"));  // nothing to put back
  // Now there are rights to put back, so the missing target becomes an error.
  REQUIRE(!keeper.Capture(folder.path));
  CHECK(keeper.Restore(folder / "none") == error::fileNotFound);
}

TEST_CASE("Who may not give a file away restores the rest" * doctest::skip(geteuid() != 0)) {
  TestFolder folder;
  // Lets the child, running as user 9, reach the files in the folder.
  REQUIRE(chmod(folder.path.c_str(), 0755) == 0);
  makeFile(folder / "old", {0644, 5, 6});
  makeFile(folder / "new", {0666, 9, 9});
  makeFile(folder / "theirs", {0600, 5, 6});
  // Starts as a failure, so a waitpid that does not succeed cannot pass for a good result.
  int status = 1;
  waitpid(inChild([&] {
            FileAccessKeeper keeper;
            // The group must change first: once the user is no longer root, setgid would be
            // refused.
            if (setgid(6) || setuid(9) || keeper.Capture(folder / "old") || keeper.Restore(folder / "new") ||
                keeper.Restore(folder / "theirs") != error::accessDenied)
              _exit(1);
          }),
          &status, 0);
  CHECK(status == 0);
  // User 9 cannot give the file to user 5, but may hand it to its own group 6, and the mode
  // follows.
  CHECK(rightsOf(folder / "new") == Rights{0644, 9, 6});
}
