/*
 * Opens databases by path, through dialogs and by server log-on, and checks what a report gets
 * from them. Opening fills a DBLogOnInfo, DBAddChosenTables turns that into tables of the report,
 * and later calls test whether those can be found and opened again. Data files, SQLite and
 * PostgreSQL are real, while puppets play the dictionary and directory drivers by replacing single
 * entries. Many entries capture local variables by reference, so a test changes a driver's answer
 * by assigning to them.
 */
#include <sys/stat.h>

#include <filesystem>

#include "database/access/access_fixture.h"
#include "database/access/opened_tables.h"
#include "database/access/registry/opened_list.h"
#include "database/access/table_driver.h"
#include "platform/system/registry.h"
#include "support/postgres_server.h"
#include "support/sqlite_rows.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// The report and the folder are members of the derived class, so they are destroyed before
// AccessTest stops the registry.
struct OpeningTest : AccessTest {
  TestFolder folder;
  DBConnectionRecord report;

  // Writes one row with the fields ID and NAME, and returns the full path. If name contains a
  // folder, the test has made it before.
  std::string writeTable(const std::string& name) {
    writeXBaseTable(folder / name, {"ID N(4,0); NAME C(20)", {"1|Ann"}});
    return folder / name;
  }
  // Goes the whole way from log-on to a table in the report, and ends the test if a step fails.
  // The report holds its tables by pointer, so the reference stays good when more are added.
  DBTableRecord& addServerTable(DBClientLogOn client, const std::string& location) {
    DBSessionHandle session = kNoSession;
    REQUIRE(DBPhysicalManager::LogOnServer(client, session) == 0);
    DBLogOnInfo opened;
    REQUIRE(DBOpenServerByName(DBRegistry().LookupSession(session), {location}, opened) == 0);
    REQUIRE(DBAddChosenTables(report, opened) == 0);
    return *report.Tables().back();
  }
};

}  // namespace

TEST_CASE_FIXTURE(OpeningTest, "A path is opened as what it is, or says why not") {
  writeFile(folder / "letter.txt", "Dear Ann, this is no table, however long it may be.");
  std::filesystem::create_directory(folder / "v1.dct");
  // An ordinary open for reading would wait for a writer, and the test would hang.
  REQUIRE(mkfifo((folder / "pipe.dbf").c_str(), 0600) == 0);  // Nobody will write into it.
  // Neither "shop.DCT" nor "shop.2024.qry" exists: their extensions alone decide the kind, in any
  // letter case. The other paths depend on what is there, and a failure leaves the kind at
  // Nothing.
  const struct {
    std::string path;
    ErrorCode result;
    DBOpenedKind kind;
  } cases[] = {
      {writeTable("v1.dct/people.dbf"), 0, DBOpenedKind::DataFile},  // Only the file's extension counts.
      {folder / "shop.DCT", 0, DBOpenedKind::DictionaryDocument},
      {folder / "shop.2024.qry", 0, DBOpenedKind::QueryFile},
      {folder / "letter.txt", error::unknownDatabaseType, DBOpenedKind::Nothing},
      {folder / "pipe.dbf", error::fileNotOpened, DBOpenedKind::Nothing},
      {folder / "missing.dbf", error::fileNotOpened, DBOpenedKind::Nothing},
  };
  for (const auto& c : cases) {
    CAPTURE(c.path);
    DBLogOnInfo opened;
    CHECK(DBOpenDatabasePath(c.path, {}, opened) == c.result);
    CHECK(opened.kind == c.kind);
  }
  // Belongs to the last case, "missing.dbf", so that one must stay last. The result says only that
  // the file was not opened; the current error also holds the closer reason.
  CHECK(QMGetCurrentError()->HasCode(error::databaseFileNotFound));
}

TEST_CASE_FIXTURE(OpeningTest, "A data file becomes a table, which is found again beside a moved report") {
  DBLogOnInfo opened;
  REQUIRE(DBOpenDatabasePath(writeTable("people.2024.dbf"), {}, opened) == 0);
  REQUIRE(DBAddChosenTables(report, opened) == 0);
  DBTableRecord& table = *report.Tables().at(0);
  // The extension is dropped, and the point that remains becomes "_".
  CHECK(table.name == "people_2024");
  CHECK(table.driverName == "XQBXBSE.DLL");
  // Positions count from 0 and letter case is ignored, so the second field, NAME, is at 1.
  CHECK(DBFindField(table, "name") == 1);
  CHECK(table.indexes.size() == 2);

  // This path does not exist here, and its name is in capitals. While reportFolder is empty the
  // table is lost; once it is set, "people.2024.dbf" is found there without regard to case.
  table.SetFullPath("C:\\DATA\\PEOPLE.2024.DBF");
  expectBox("File could not be found: \"people_2024\"");
  CHECK(DBCanOpenFileTable(report, table) == error::databaseFileNotFound);
  report.reportFolder = folder / "";
  CHECK(DBCanOpenFileTable(report, table) == 0);

  // The file can still be found at this point, so the failure comes from the driver's name alone.
  table.driverName = "XQBGONE.DLL";
  expectBox("File could not be opened");
  CHECK(DBCanOpenFileTable(report, table) == error::physicalDatabaseNotFound);
}

TEST_CASE_FIXTURE(OpeningTest,
                  "The named driver is asked first, and only one answer keeps the others from the file") {
  ListedPuppet puppet("x2btest", {1, 52});
  // After FilePermission the search goes on, and the xBase driver opens the file. TableNotOpened
  // ends it, although that driver could still read the same file.
  DriverCode answer = DriverCode::FilePermission;
  DEFINE_ENTRY(puppet, file_entry, OpenDataFileIfRecognizedVer113, [&](auto...) { return answer; });
  const std::string path = writeTable("people.dbf");
  DBLogOnInfo opened;
  CHECK(DBOpenDatabasePath(path, {.driverName = "xqbtest"}, opened) == 0);
  CHECK(opened.fileDriver->GetDriverName() == "XQBXBSE.DLL");
  answer = DriverCode::TableNotOpened;
  CHECK(DBOpenDatabasePath(path, {.driverName = "xqbtest"}, opened) == error::tableNotOpened);
}

TEST_CASE_FIXTURE(OpeningTest, "The user is asked for a database until one opens") {
  writeFile(folder / "letter.txt", "Dear Ann, this is no table, however long it may be.");
  // The first call uses two answers: "letter.txt" is refused with a box, and the dialog comes
  // again for "people.dbf". The second call gets "shop.qry", whose notSupported is returned
  // without asking again. The third finds no answer left, which is a cancel.
  dialogs.answers = {folder / "letter.txt", writeTable("people.dbf"), folder / "shop.qry"};
  expectBox("is not a known database type");
  DBLogOnInfo opened;
  CHECK(DBOpenChosenDatabase(nullptr, {}, opened) == 0);
  CHECK(opened.kind == DBOpenedKind::DataFile);
  CHECK(DBOpenChosenDatabase(nullptr, {}, opened) == error::notSupported);
  CHECK(DBOpenChosenDatabase(nullptr, {}, opened) == error::userCancelled);
}

TEST_CASE_FIXTURE(OpeningTest, "A dictionary adds its files, and locates a table that has lost its own") {
  const TableBlock orders(sampleOrdersTable(), FieldLayout::Layout1);
  // No driver "XQBGONE.DLL" exists, so the first entry is passed over and only "orders.dbf"
  // becomes a table.
  DictFileEntry files[] = {{"old.dat", "XQBGONE.DLL", &orders}, {"orders.dbf", "XQBXBSE.DLL", &orders}};
  DictionaryInfo info = {2, files};
  ListedPuppet puppet("x2cttest", {1, 7});
  DEFINE_ENTRY(puppet, dictionary_entry, OpenDictionaryIfRecognizedVer16,
               [](const char*, DriverFlag* recognized, auto...) { *recognized = 1; });
  DEFINE_ENTRY(puppet, dictionary_entry, FetchDictionaryInfo2,
               [&](DriverHandle, DictionaryInfo** out, auto...) { *out = &info; });
  // Gives the entry of "orders.dbf" whatever name is asked for.
  DEFINE_ENTRY(puppet, dictionary_entry, FetchDictFileInfoVer16,
               [&](DriverHandle, const char*, DictFileEntry** out, auto...) { *out = &files[1]; });

  DBLogOnInfo opened;
  REQUIRE(DBOpenDatabasePath(folder / "file.ddf", {}, opened) == 0);
  REQUIRE(DBAddChosenTables(report, opened) == 0);
  REQUIRE(report.Tables().size() == 1);
  DBTableRecord& table = *report.Tables()[0];
  CHECK(table.dictionaryFile == folder / "file.ddf");

  // Takes away both path and fields, so locating the table must restore both from the dictionary.
  table.SetFullPath("");
  table.fields.clear();
  CHECK(DBLocateTableByName(report, "Orders") == 0);
  CHECK(table.GetFullPath() == folder / "orders.dbf");
  CHECK(table.fields == DBTableRecordFrom(sampleOrdersTable(), {}).fields);

  // Leaves only "old.dat", whose driver is missing, so no table can be added. A dictionary with no
  // files at all, as set next, is a different error and shows a box.
  info.fileCount = 1;
  CHECK(DBAddChosenTables(report, opened) == error::dictionaryIntegrityError);
  info.fileCount = 0;
  expectBox("There are no files in the dictionary");
  CHECK(DBAddChosenTables(report, opened) == error::fileIntegrityError);
  // Discards the calls noted so far, so the check below sees only what closing does.
  puppet.calls();
  CHECK(DBCloseOpened(opened) == 0);
  CHECK(puppet.calls() == "CloseDictionary");
}

TEST_CASE_FIXTURE(OpeningTest, "A directory adds its entries and their links") {
  std::string paths[] = {writeTable("orders.dbf"), writeTable("people.dbf")};
  const char* const drivers[] = {"XQBGONE.DLL", "XQBXBSE.DLL"};
  const char* fromFields[] = {"NAME"};
  DirFileLink link = {.fromFieldCount = 1, .fromFields = fromFields, .toIndex = 1};
  DirFileLinks links = {1, &link};
  // The entry at which the puppet stands, shared by the lambdas below. FirstDirectoryEntry sets it
  // to 0 and NextDirectoryEntry moves it on.
  size_t current = 0;
  ListedPuppet puppet("x2irtest", {1, 3});
  DEFINE_ENTRY(puppet, directory_entry, OpenDirectoryIfRecognizedEx,
               [](const char*, DriverFlag* recognized, auto...) { *recognized = 1; });
  DEFINE_ENTRY(puppet, directory_entry, DefaultFileLinkLookupType,
               [](uint16_t* type, auto...) { *type = 2; });
  DEFINE_ENTRY(puppet, directory_entry, FirstDirectoryEntry,
               [&](DriverHandle, DriverFlag* found, DriverMessage) {
                 current = 0;
                 *found = 1;
               });
  // Raises current before comparing: after entry 0 it is 1 and found, then 2 and not found, so the
  // walk yields two entries.
  DEFINE_ENTRY(puppet, directory_entry, NextDirectoryEntry,
               [&](DriverHandle, DriverFlag* found, DriverMessage) { *found = ++current < 2; });
  // Offers two drivers for each file. The first does not exist, so the second must be tried.
  DEFINE_ENTRY(puppet, directory_entry, FetchDirectoryEntryFileInfo,
               [&](DriverHandle, DirEntryFileInfo* info, DriverMessage) {
                 *info = {paths[current].c_str(), 2, drivers};
               });
  DEFINE_ENTRY(puppet, directory_entry, FetchDirectoryEntryFileLinks,
               [&](DriverHandle, const FileLinksRequest* request, DirFileLinks** out, DriverMessage) {
                 // Set anew at each call, because assigning to a path may invalidate an earlier
                 // c_str().
                 link.fromFile = paths[0].c_str();
                 link.toFile = paths[1].c_str();
                 CHECK(request->path == paths[current]);
                 *out = &links;
               });

  DBLogOnInfo opened, entry;
  REQUIRE(DBOpenDatabasePath(folder / "shop.dir", {}, opened) == 0);
  REQUIRE(DBAddChosenTables(report, opened) == 0);
  REQUIRE(report.Tables().size() == 2);
  CHECK(report.Tables()[1]->databaseFile->path == folder / "shop.dir");
  CHECK(DBAddDirectoryLinks(report, opened, 0) == 0);
  // The driver's field name "NAME" has become position 1, and its paths have become pointers to
  // the report's own tables.
  CHECK(report.links == DBLinkList{{.from = report.Tables()[0].get(),
                                    .fromFields = {1},
                                    .to = report.Tables()[1].get(),
                                    .hasIndex = true,
                                    .index = 1,
                                    .lookupType = DBLookupType::Series}});
  fromFields[0] = "GONE";
  CHECK(DBAddDirectoryLinks(report, opened, 0) == error::notSupported);

  // The call below reads the current entry, so this goes back to the first, whose path then leads
  // to no file.
  current = 0;
  paths[0] = folder / "missing.dbf";
  expectBox("Please check its location");
  CHECK(DBFetchDirEntryInfo(opened, entry) == error::databaseFileNotFound);
}

TEST_CASE_FIXTURE(OpeningTest, "SQLite files whose names differ in letter case are different servers") {
  SqliteDatabase(folder / "shop.db").execute("CREATE TABLE small(id INTEGER)");
  SqliteDatabase(folder / "Shop.db").execute("CREATE TABLE big(id INTEGER, name VARCHAR(9))");
  DBTableRecord& small = addServerTable({"xqsodbc", {{.serverName = folder / "shop.db"}}}, "small");
  DBTableRecord& big = addServerTable({"xqsodbc", {{.serverName = folder / "Shop.db"}}}, "big");
  CHECK(big.name == "big");
  CHECK(big.fields.size() == 2);
  CHECK(big.indexes.size() == 2);
  CHECK_FALSE(DBTablesOnSameServer(small, big));

  // Only "main" is taken from the new location. KeepTableName keeps "big" instead of "other",
  // which gives "main.big".
  CHECK(DBMoveTableToSession(big, "main.other", big.kind, small.session, DBLocationChange::KeepTableName) ==
        0);
  CHECK(big.location == "main.big");
  CHECK(DBTablesOnSameServer(small, big));
  GetDatabaseOptions().morePrintEngineErrorMessages = false;
  // The table now uses the session of "shop.db", which has no table "big", so it cannot be opened.
  // The move itself did not check that.
  CHECK(DBCanOpenServerTable(report, big) != 0);
  CHECK(DBCanOpenServerTable(report, small) == 0);
}

TEST_CASE_FIXTURE(OpeningTest, "Tables of one SQLite file are joined, whatever users they name") {
  SqliteDatabase(folder / "shop.db").execute("CREATE TABLE small(id INTEGER); CREATE TABLE big(id INTEGER)");
  const DBTableRecord& small = addServerTable({"xqsodbc", {{.serverName = folder / "shop.db"}}}, "small");
  const DBTableRecord& big =
      addServerTable({"xqsodbc", {{.serverName = folder / "shop.db", .userId = "ann"}}}, "big");
  // The two users lead to two sessions, so equal sessions cannot be the test for the same server;
  // the file is.
  CHECK(small.session != big.session);
  CHECK(DBTablesOnSameServer(small, big));
}

TEST_CASE_FIXTURE(OpeningTest,
                  "A PostgreSQL table keeps its comment, and its session never stands in for a password") {
  // Comes before the data source is registered and looked up.
  useRegistryFiles(folder / "user.txt", folder / "machine.txt");
  const PostgresDatabase shop;
  shop.execute("CREATE TABLE orders(id integer); COMMENT ON TABLE orders IS 'What was sold'");
  shop.registerDataSource("Shop");
  DBClientLogOn client = {"XQSODBC.DLL",
                          {{.serverName = "Shop", .userId = kPostgresUser}, kPostgresPassword}};
  DBTableRecord& table = addServerTable(client, "public.orders");
  CHECK(table.name == "orders");
  CHECK(table.description == "What was sold");

  DBSessionHandle session = 0;
  // The first session of this user is still open. It must not be handed out for a wrong password,
  // so the log-on has to fail and leave kNoSession. incorrectPassword is found in the current
  // error, not in the result.
  client.logOn.password = "guess";
  CHECK(DBPhysicalManager::LogOnServer(client, session) == error::physicalDatabaseNotFound);
  CHECK(QMGetCurrentError()->HasCode(error::incorrectPassword));
  CHECK(session == kNoSession);
  useRegistryFiles({}, {});
}

TEST_CASE_FIXTURE(OpeningTest, "Some data sources ask for parameter values themselves") {
  useRegistryFiles(folder / "user.txt", folder / "machine.txt");
  for (const auto& [source, driver] : {std::pair{"A", "C:\\psqodb32.dll"}, {"B", "own.dll"}, {"C", "SQLite"}})
    setRegistryValue(HKEY_CURRENT_USER, std::string("Software\\ODBC\\ODBC.INI\\") + source, "Driver", driver);
  // A list parted by ";". "Own" stands for "own.dll", without extension and in another letter
  // case.
  setRegistryValue(HKEY_CURRENT_USER, "Software\\Brenlow Software\\DBDriverOptions", "NameOfDllHasPrompt",
                   "X;Own");
  // The driver of "A" is recognised though the list does not name it, while "B" depends on the
  // list. "C" has a driver that is in neither, and "D" is not registered at all.
  CHECK(DBHasOwnODBCPrompt("A"));
  CHECK(DBHasOwnODBCPrompt("B"));
  CHECK_FALSE(DBHasOwnODBCPrompt("C"));
  CHECK_FALSE(DBHasOwnODBCPrompt("D"));
  useRegistryFiles({}, {});
}

TEST_CASE("A new table has a name that formulas can say") {
  // Spaces stay, while a point and a brace become "_". "#" is replaced at the start of a name but
  // kept later on, so "a}b#" becomes "a_b#".
  const std::pair<const char*, const char*> kNames[] = {
      {"Orders 2024", "Orders 2024"}, {"shop.orders", "shop_orders"}, {"#sales", "_sales"}, {"a}b#", "a_b#"}};
  for (const auto& [driversName, name] : kNames) CHECK(DBProposeTableName(driversName, {}, {}) == name);
}
