/*
 * Drives a directory driver from opening to walking its entries and asking for the links between
 * files. The puppet keeps a position that its Next entry advances and its file entry reads, so the
 * loop must call them in the order first, fetch, next. Blocks handed out by the driver are copied
 * and given back right after each fetch. Where a driver is too old to have an entry, the engine
 * answers itself and makes no call.
 */
#include "database/drivers/directory_driver.h"

#include "database/drivers/puppet_fixture.h"

using namespace vr;

TEST_CASE_FIXTURE(DriverTest, "A directory is opened through the newest entry that its driver has") {
  const char* const entries[] = {"OpenDirectoryIfRecognizedEx", "OpenDirectoryIfRecognizedVer8",
                                 "OpenDirectoryIfRecognized"};
  // Each round omits the first so many names: none, then the first, then the first two. The
  // version stays 1.0 throughout, so it is the presence of an entry that decides, not the version.
  for (size_t missing = 0; missing < std::size(entries); ++missing) {
    PuppetDriver puppet("x2irtest", {1, 0});
    // The trailing pack lets one body serve three entries whose later parameters differ.
    auto recognize = [](const char*, DriverFlag* recognized, DriverHandle* cell, const char* password,
                        auto...) {
      *recognized = password == std::string("secret");
      *cell += 100;
    };
    DEFINE_ENTRY(puppet, directory_entry, OpenDirectoryIfRecognizedEx, recognize);
    DEFINE_ENTRY(puppet, directory_entry, OpenDirectoryIfRecognizedVer8, recognize);
    DEFINE_ENTRY(puppet, directory_entry, OpenDirectoryIfRecognized, recognize);
    for (const char* entry : std::span(entries, missing)) puppet.omit(entry);
    const auto driver = openPuppet<PhysDirDriver>(puppet, "XQIRTEST.DLL");

    // This option adds 1 to the cell and opening without a prompt adds 16, so the handle ends as
    // 100 + 17 = 117.
    GetDatabaseOptions().IncludeSystemTable = true;
    bool recognized = false;
    DriverHandle directory = 0;
    CHECK(driver->OpenDirectoryIfRecognized("a.mdb", {.password = "secret", .withoutPrompt = true},
                                            recognized, directory) == 0);
    CHECK(recognized);
    CHECK(directory == 100 + 1 + 16);
    CHECK(puppet.calls() == entries[missing]);
  }
}

TEST_CASE_FIXTURE(DriverTest, "The engine answers for a directory driver of version 1.0") {
  PuppetDriver puppet("x2irtest", {1, 0});
  const auto driver = openPuppet<PhysDirDriver>(puppet, "XQIRTEST.DLL");
  // Both outputs start with values that differ from the defaults, so the checks show that the
  // engine wrote them.
  DefaultLookupType lookup{2, false};
  bool found = true;
  CHECK(driver->DefaultFileLinkLookupType(lookup) == 0);
  CHECK(lookup.type == 0);
  CHECK(lookup.userMayChange);
  CHECK(driver->SeekDirectoryEntry(1, "Orders", found) == 0);
  CHECK_FALSE(found);
  CHECK(puppet.calls() == "");
}

TEST_CASE_FIXTURE(DriverTest, "The entries of a directory are walked, with their files and links") {
  PuppetDriver puppet("x2irtest", {1, 2});
  const char *const paths[] = {"orders", "customers"}, *const drivers[] = {"XQBA.DLL", "XQBB.DLL"};
  // The position is shared by the two entries below. It goes from 0 to 1, where an entry is found,
  // and then to 2, where the walk ends.
  size_t current = 0;
  DEFINE_ENTRY(puppet, directory_entry, FirstDirectoryEntry,
               [&](DriverHandle, DriverFlag* found, DriverMessage) { *found = 1; });
  DEFINE_ENTRY(puppet, directory_entry, NextDirectoryEntry,
               [&](DriverHandle, DriverFlag* found, DriverMessage) { *found = ++current < 2; });
  // The user is filled in for both entries, but only the second sets hasLogOn. The first must come
  // out without a log-on in spite of its user text.
  DEFINE_ENTRY(puppet, directory_entry, FetchDirectoryEntryFileInfo,
               [&](DriverHandle, DirEntryFileInfo* info, DriverMessage) {
                 *info = {.path = paths[current],
                          .driverCount = 2,
                          .driverNames = drivers,
                          .hasLogOn = current == 1,
                          .user = "ann"};
               });
  const char* const fromFields[] = {"ID"};
  DirFileLink link{.fromFieldCount = 1, .fromFields = fromFields, .toIndex = 1};
  DirFileLinks handedOut{1, &link};
  // The request describes the first table in Layout2, which cannot hold all of the sample. The
  // second table was given without a description, and arrives as null but still counts.
  DEFINE_ENTRY(puppet, directory_entry, FetchDirectoryEntryFileLinks,
               [&](DriverHandle, const FileLinksRequest* request, DirFileLinks** links, DriverMessage) {
                 CHECK(describeTable(*request->tables[0], FieldLayout::Layout2) == sampleOrdersInLayout2());
                 CHECK(request->tables[1] == nullptr);
                 CHECK(describeIndexes(*request->indexes) == sampleOrdersIndexes());
                 // The link borrows its file names from the request. The engine has to copy them
                 // before it releases the request, and the checks after the call read those
                 // copies.
                 link.fromFile = request->path;
                 link.toFile = request->paths[request->tableCount - 1];
                 *links = &handedOut;
               });
  const auto driver = openPuppet<PhysDirDriver>(puppet, "XQIRTEST.DLL");

  std::vector<DirectoryFile> files;
  bool found = false;
  REQUIRE(driver->FirstDirectoryEntry(1, found) == 0);
  while (found) {
    REQUIRE(driver->FetchDirectoryEntryFileInfo(1, files.emplace_back()) == 0);
    // Earlier steps of the walk are also in the list, so only its end is compared: the block goes
    // back before anything else is called.
    CHECK(puppet.calls().ends_with("FetchDirectoryEntryFileInfo FreeDirectoryEntryFileInfo"));
    REQUIRE(driver->NextDirectoryEntry(1, found) == 0);
  }
  REQUIRE(files.size() == 2);
  CHECK(files[0].driverNames == std::vector<std::string>{"XQBA.DLL", "XQBB.DLL"});
  CHECK_FALSE(files[0].logOn);
  CHECK(files[1].path == "customers");
  CHECK(files[1].logOn == FileLogOn{.user = "ann"});

  const TableDescription orders = sampleOrdersTable();
  const TableIndexes indexes = sampleOrdersIndexes();
  // The table whose links are sought is itself the first of this list, and the indexes passed
  // along belong to it.
  const DirectoryTable tables[] = {{"orders", &orders}, {"customers"}};
  std::vector<DirectoryLink> links;
  CHECK(driver->FetchDirectoryEntryFileLinks(1, tables, tables[0], &indexes, links) == 0);
  CHECK(puppet.calls().ends_with("FetchDirectoryEntryFileLinks FreeDirectoryEntryFileLinks"));
  REQUIRE(links.size() == 1);
  CHECK(links[0].fromFile + "." + links[0].fromFields.at(0) + " " + links[0].toFile == "orders.ID customers");
  CHECK(links[0].toIndex == 1);
}
