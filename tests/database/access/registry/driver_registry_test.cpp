/*
 * Checks how database drivers are named, ordered, started and ended. The first tests work on names
 * and paths alone, the others on the shared registry with puppet drivers that record their calls.
 * Reading that record also empties it, so each comparison covers what has happened since the one
 * before. Failures to start and missing libraries are followed by a second request, which shows
 * what the registry remembers.
 */
#include "database/access/access_fixture.h"
#include "database/drivers/file_driver.h"
#include "support/library_folders.h"

using namespace vr;

TEST_CASE("A driver's name tells its family, and whether it is offered") {
  // A logical name is in upper case, begins with XQ and ends in .DLL, so "x2bxbse.so.1" becomes
  // "XQBXBSE.DLL". The third letter does not settle the family by itself: x2ixbse begins like a
  // directory driver but belongs to Other. A driver can also be known without being listed, as
  // XQBDAO.DLL is.
  const struct {
    const char *name, *logical;
    DBDriverFamily family;
    bool listed;
  } cases[] = {
      {"xqsodbc", "XQSODBC.DLL", DBDriverFamily::Server, true},
      {"x2bxbse.so.1", "XQBXBSE.DLL", DBDriverFamily::File, true},
      {"XQBDAO.DLL", "XQBDAO.DLL", DBDriverFamily::File, false},
      {"xqirdao.dll", "XQIRDAO.DLL", DBDriverFamily::Directory, true},
      {"xqctbtrv.dll", "XQCTBTRV.DLL", DBDriverFamily::Dictionary, true},
      {"x2ixbse", "XQIXBSE.DLL", DBDriverFamily::Other, false},
      {"x", "X.DLL", DBDriverFamily::Other, false},
  };
  for (const auto& c : cases) {
    CAPTURE(std::string(c.name));
    CHECK(DBLogicalDriverName(c.name) == c.logical);
    CHECK(DBDriverNamesMatch(c.name, c.logical));
    CHECK(DBDriverFamilyOf(c.name) == c.family);
    CHECK(DBKnownDriverIsListed(c.name) == c.listed);
  }
  CHECK(DBKnownDriverTypeName("xqbxbse.dll") == " [XBASE]");
  CHECK_FALSE(DBKnownDriverTypeName("XQSTEST.DLL"));
}

TEST_CASE("A path is offered to the drivers that may take it, in their order") {
  // The xBase driver is given twice, from two folders, yet each expected list has it once.
  const std::vector<std::string> known = DBOrderKnownDrivers(
      {"/a/x2bjet.so", "/a/x2bxbse.so", "/b/libx2bxbse.so", "/a/x2bbde.so", "/a/x2bdao.so", "/a/x2ctown.so",
       "/a/x2ctbtrv.so", "/a/x2iryu.so", "/a/x2irjet.so"});
  // The ending decides in any letter case, and a dot in a folder name such as "v1.2" is no ending.
  // A .dbf file goes to the xBase driver first, a .db file to XQBBDE.DLL.
  const struct {
    DBDriverFamily family;
    const char* path;
    std::vector<std::string> drivers;
  } cases[] = {
      {DBDriverFamily::File, "v1.2/a.Dbf", {"XQBXBSE.DLL", "XQBBDE.DLL", "XQBDAO.DLL", "XQBJET.DLL"}},
      {DBDriverFamily::File, "a.db", {"XQBBDE.DLL", "XQBXBSE.DLL", "XQBDAO.DLL", "XQBJET.DLL"}},
      {DBDriverFamily::Dictionary, "a.ddf", {"XQCTBTRV.DLL", "XQCTOWN.DLL"}},
      {DBDriverFamily::Dictionary, "a.dat", {"XQCTBTRV.DLL"}},
      {DBDriverFamily::Directory, "a.ovd", {"XQIRYU.DLL"}},
      {DBDriverFamily::Directory, "a.mdb", {"XQIRJET.DLL"}},
  };
  for (const auto& c : cases) CHECK(DBDriversForPath(known, c.family, c.path) == c.drivers);
}

TEST_CASE_FIXTURE(AccessTest,
                  "A driver is started once, hears of each thread once, and is ended with the layer") {
  ListedPuppet puppet("x2btest", {1, 52});
  CHECK(std::ranges::count(DBRegistry().ListDrivers(), "XQBTEST.DLL") == 1);
  std::shared_ptr<PhysDbDriver> first, second;
  CHECK(DBRegistry().GetDriver("xqbtest.dll", first) == 0);
  // Another spelling of the name has to lead to the same driver object, without a second start.
  CHECK(DBRegistry().GetDriver("X2BTEST", second) == 0);
  CHECK(first == second);
  CHECK(puppet.calls() == "InitPhysicalDatabase OpenSession");
  CHECK(DBRegistry().DriversForPath(DBDriverFamily::File, "a.dbf").front() == "XQBTEST.DLL");

  // The thread's session ends before the driver itself does. The pointer held here keeps the
  // object alive, but not loaded.
  CHECK(DBPhysicalManager::ThreadEnd() == 0);
  CHECK(puppet.calls() == "TermSession");
  CHECK(DBPhysicalManager::Stop() == 0);
  CHECK(puppet.calls() == "TermPhysicalDatabase");
  CHECK_FALSE(first->IsLoaded());
}

TEST_CASE_FIXTURE(AccessTest, "A driver's name is never a path") {
  CHECK(DBKnownDriverIsAvailable("XQSODBC.DLL"));
  std::shared_ptr<PhysSQLDriver> driver;
  // The driver is available under its plain name, so it is the folder in front that gets this
  // refused.
  CHECK(DBRegistry().GetDriver("/tmp/XQSODBC.DLL", driver) == error::notSupported);
  CHECK_FALSE(DBKnownDriverIsAvailable("XQSGONE.DLL"));
}

TEST_CASE_FIXTURE(AccessTest,
                  "A server driver that does not start is tried again only after the next listing") {
  ListedPuppet puppet("x2stest", {1, 55});
  DEFINE_ENTRY(puppet, sql_entry, SQLInitPhysicalDatabase2,
               [](auto...) { return DriverCode::FilePermission; });
  std::shared_ptr<PhysSQLDriver> driver;
  // Both attempts fail alike, but the driver records one start. The second answer comes from
  // memory.
  for (int attempt = 0; attempt < 2; ++attempt)
    CHECK(DBRegistry().GetDriver("XQSTEST.DLL", driver) == error::filePermissionError);
  CHECK(puppet.calls() == "SQLInitPhysicalDatabase2");
  // A listing clears that memory, so the next question starts the driver once more.
  DBRegistry().ListDrivers();
  CHECK_FALSE(DBKnownDriverIsAvailable("XQSTEST.DLL"));
  CHECK(puppet.calls() == "SQLInitPhysicalDatabase2");
}

TEST_CASE_FIXTURE(AccessTest, "Drivers whose libraries were missing for a while are found again") {
  std::shared_ptr<PhysSQLDriver> server;
  const auto ofFiles = [] {
    return DBRegistry().DriversForPath(DBDriverFamily::File, "a.dbf");
  };
  {
    // The libraries are away until the end of this block. Neither the failed request nor the empty
    // list may be remembered after that.
    const WithoutOwnLibraries away;
    CHECK(DBRegistry().GetDriver("XQSODBC.DLL", server) == error::notSupported);
    CHECK(ofFiles().empty());
  }
  CHECK(DBRegistry().GetDriver("XQSODBC.DLL", server) == 0);
  CHECK(ofFiles() == std::vector<std::string>{"XQBXBSE.DLL"});
}
