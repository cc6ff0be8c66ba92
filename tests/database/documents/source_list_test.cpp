/*
 * Checks how a catalog's list of table sources grows and how its sources are moved to other
 * places. Requests go through one prompt-and-open call, which takes a data file, a table of a
 * server session, a directory or a dictionary, and reports the new sources and links in a shared
 * result. The file and server cases use real xBase and SQLite files, while directories and
 * dictionaries are played by puppet libraries whose entries read the test's local variables.
 * Several checks refer to sources by position, so the order of adding matters.
 */
#include "database/access/access_fixture.h"
#include "database/access/registry/log_on.h"
#include "database/drivers/dictionary_driver.h"
#include "database/drivers/directory_driver.h"
#include "database/sources/file_source.h"
#include "database/sources/server_source.h"
#include "support/sqlite_rows.h"
#include "support/test_catalog.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// The list belongs to the catalog, so the catalog is declared first. Each call of add reports into
// added, which a test reads right after the call.
struct SourceListTest : AccessTest {
  TestFolder folder;
  const std::shared_ptr<DictStoredCatalog> catalog = emptyCatalog();
  DBTableSourceList& list = catalog->GetPhysicalTables();
  DBAddedSources added;

  std::string writePeople(const std::string& name) {
    writeXBaseTable(folder / name, {"ID N(4,0); NAME C(10)", {"1|Ann"}});
    return folder / name;
  }
  ErrorCode add(DBDataFileRequest request) { return list.DBPromptAndOpenDataFile(request, added); }
};

}  // namespace

TEST_CASE_FIXTURE(SourceListTest, "A data file that the user picks becomes a source with its fields") {
  // An empty request asks the user for a file. Without a prepared answer the dialog counts as
  // cancelled.
  CHECK(add({}) == error::userCancelled);
  dialogs.answers = {writePeople("people.dbf")};
  REQUIRE(add({}) == 0);
  DBTableSource& people = list.GetAt(0);
  CHECK(added.tables == std::vector{&people});
  // The fields and indexes are known at once, and the file is closed again after they have been
  // read.
  CHECK((people.GetFieldCount() == 2 && people.GetIndexCount() == 2 && !people.IsOpen()));
  CHECK(list.FindTable("people", DBTableSourceList::By::Alias) == &people);
  CHECK(list.FindTable("people.dbf", DBTableSourceList::By::FileName) == &people);
  // This search compares the bare file name, so the full path of the same file does not match.
  CHECK(list.FindTable(folder / "people.dbf", DBTableSourceList::By::FileName) == nullptr);
  CHECK(list.FindTableByID(people.GetID()) == &people);
  CHECK(list.FindFieldByID(people.GetField(1).GetID()) == &people.GetField(1));

  // Only the first of the two failures shows a message, as the second request switches it off.
  // Neither leaves a source in the list.
  expectBox("is not a known database type");
  CHECK(add({folder / "letter.txt"}) == error::unknownDatabaseType);
  CHECK(add({.path = folder / "missing.dbf", .showNotRecognized = false}) == error::unknownDatabaseType);
  CHECK(list.GetCount() == 1);

  // Only what a driver opens is offered, and all of it first.
  const std::vector<DBFileFilter> filters = DBDatabaseFileFilters();
  CHECK(filters == std::vector<DBFileFilter>{{"Database Files", "*.dbf;*.ddf"},
                                             {"xBase Files (*.dbf)", "*.dbf"},
                                             {"Catalogs of xBase Files (*.ddf)", "*.ddf"},
                                             {"All Files", "*.*"}});
}

TEST_CASE_FIXTURE(SourceListTest, "Files move by their folder, and tables of a server by their session") {
  std::vector<DBSessionHandle> sessions;
  for (const char* name : {"a.db", "b.db"}) {
    SqliteDatabase(folder / name).execute("CREATE TABLE t(id INTEGER)");
    DBServerLogOn logOn = sqliteLogOn(folder / name);
    DBSessionAnswer answer;
    REQUIRE(DBRegistryLogOnSession(kSqlDriver, logOn, {}, answer) == 0);
    sessions.push_back(answer.session->handle);
  }
  // Sources 0 and 1 come from a.db and source 2 from b.db. The missing table adds nothing, so
  // people.dbf becomes source 3.
  for (const DBSessionHandle session : {sessions[0], sessions[0], sessions[1]})
    REQUIRE(add({"t", session}) == 0);
  CHECK(add({"missing", sessions[0]}) != 0);
  REQUIRE(add({writePeople("people.dbf")}) == 0);
  auto& first = dynamic_cast<DBServerTableSource&>(list.GetAt(0));
  CHECK(list.CountTablesSharingSource(first) == 2);
  CHECK(list.CountTablesSharingSource(list.GetAt(3)) == 1);

  CHECK_FALSE(list.SetSessionOfSQLTables(kNoSession, nullptr));
  // The log-on limits the move to tables that have the same one as the first. Both tables of a.db
  // go over to b.db, whose own table makes three.
  CHECK(list.SetSessionOfSQLTables(sessions[1], &first.GetLogOn()));
  CHECK(list.CountTablesSharingSource(first) == 3);

  // With a second folder only the tables in that folder move, and none is in /other/. Without it,
  // as below, the file moves whatever its folder, while the server's table keeps its empty one.
  list.SetFolderOfTables("/elsewhere/", "/other/");
  CHECK(list.GetAt(3).GetFullPath() == folder / "people.dbf");
  list.SetFolderOfTables("/data/2026");
  CHECK(list.GetAt(3).GetFullPath() == "/data/2026/people.dbf");
  CHECK(first.GetLocation().folder == "");
  catalog->SetLocation(DBFileLocation::FromPath("/data/dictionaries/shop.dc5"));
  // The table's place is now kept relative to the catalog: from /data/dictionaries/ it is one
  // folder up and then 2026. Seen from /moved/dictionaries/ that gives /moved/2026/people.dbf.
  list.RebaseTables();
  CHECK(list.GetAt(3).GetLocation().GetPathFromBase("/moved/dictionaries/") == "/moved/2026/people.dbf");
}

TEST_CASE_FIXTURE(SourceListTest, "A directory adds its entries, and the links whose fields it knows") {
  const std::string paths[] = {writePeople("orders.dbf"), writePeople("people.dbf")};
  const char *const drivers[] = {kXBaseDriver}, *const known[] = {"NAME"}, *const unknown[] = {"GONE"};
  // Both tables have the fields ID and NAME. The first link can therefore be resolved, while the
  // second names a field that neither table has and is dropped.
  const DirFileLink given[] = {{paths[0].c_str(), paths[1].c_str(), 1, known, 1},
                               {paths[1].c_str(), paths[0].c_str(), 1, unknown, 0}};
  DirFileLinks links = {2, given};
  // The entries below share these two as a cursor: the first-entry call resets current, the
  // next-entry call advances it, and entryCount ends the walk.
  size_t current = 0, entryCount = 2;
  ListedPuppet puppet("x2irtest", {1, 3});
  DEFINE_ENTRY(puppet, directory_entry, OpenDirectoryIfRecognizedEx,
               [](const char*, DriverFlag* recognized, auto...) { *recognized = 1; });
  DEFINE_ENTRY(puppet, directory_entry, DefaultFileLinkLookupType,
               [](uint16_t* type, auto...) { *type = 2; });
  DEFINE_ENTRY(puppet, directory_entry, FirstDirectoryEntry,
               [&](DriverHandle, DriverFlag* found, DriverMessage) {
                 current = 0;
                 *found = entryCount > 0;
               });
  DEFINE_ENTRY(puppet, directory_entry, NextDirectoryEntry,
               [&](DriverHandle, DriverFlag* found, DriverMessage) { *found = ++current < entryCount; });
  DEFINE_ENTRY(puppet, directory_entry, FetchDirectoryEntryFileInfo,
               [&](DriverHandle, DirEntryFileInfo* info, DriverMessage) {
                 *info = {paths[current].c_str(), 1, drivers};
               });
  DEFINE_ENTRY(puppet, directory_entry, FetchDirectoryEntryFileLinks,
               [&](DriverHandle, const FileLinksRequest* request, DirFileLinks** out, DriverMessage) {
                 // The links are asked for when the table's two fields are already known, since
                 // the names in a link are looked up among them.
                 CHECK((request->path == paths[current] && request->tables[0]->fieldCount == 2));
                 *out = &links;
               });

  // The file driver would take this path too.
  REQUIRE(add({paths[0]}) == 0);
  REQUIRE(added.tables.size() == 2);
  CHECK(added.links ==
        std::vector<DBFileLinkRecord>{{added.tables[0], added.tables[1], {1}, 1, DBLookupType::Series}});
  const auto& people = dynamic_cast<DBDirectoryTableSource&>(*added.tables[1]);
  // The second argument picks the sources to move, namely those whose directory is at that
  // location. They are changed in place, so the reference to people stays valid.
  list.SetDirectoryLocation(DBFileLocation::FromPath("/new/shop.dir"), people.GetDirLocation());
  CHECK(people.GetDirLocation().GetFullPath() == "/new/shop.dir");

  // The library still recognizes the path, but a directory without entries is reported like a file
  // of unknown type.
  entryCount = 0;
  CHECK(add({.path = paths[0], .showNotRecognized = false}) == error::unknownDatabaseType);
}

TEST_CASE_FIXTURE(SourceListTest, "A dictionary file describes its tables, but only with their driver") {
  const TableBlock table({.name = "People", .fields = {{.name = "NAME", .length = 31}}},
                         FieldLayout::Layout1);
  // The info points at this entry, so changing its driver name later is enough to change what the
  // library reports.
  DictFileEntry entry = {"people.dbf", "XQBGONE.DLL", &table};
  DictionaryInfo info = {1, &entry};
  ListedPuppet puppet("x2cttest", {1, 7});
  DEFINE_ENTRY(puppet, dictionary_entry, OpenDictionaryIfRecognizedVer16,
               [](const char*, DriverFlag* recognized, auto...) { *recognized = 1; });
  DEFINE_ENTRY(puppet, dictionary_entry, FetchDictionaryInfo2,
               [&](DriverHandle, DictionaryInfo** out, auto...) { *out = &info; });

  // The dictionary itself is recognized, but its table names a driver that cannot be found, so the
  // whole request fails.
  CHECK(add({folder / "shop.ddf"}) == error::dictionaryIntegrityError);
  entry.driverName = kXBaseDriver;
  REQUIRE(add({folder / "shop.ddf"}) == 0);
  const auto& people = dynamic_cast<DBDictionaryTableSource&>(list.GetAt(0));
  // No people.dbf is written in this test, so the table's name and its single field can only come
  // from the dictionary.
  CHECK((people.GetTableName() == "People" && people.GetFieldCount() == 1));
  // The dictionary gives a bare file name, which is taken to lie in the dictionary's own folder.
  CHECK(people.GetFullPath() == folder / "people.dbf");
  list.SetDictionaryFolder("/new/", folder / "");
  CHECK(people.GetDictLocation().GetFullPath() == "/new/shop.ddf");
}
