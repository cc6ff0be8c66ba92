#include "database/access/table_driver.h"
#include "database/access/tables/index_files.h"
#include "database/access/tables/table_log_ons.h"
#include "database/access/tables/table_places.h"
#include "database/access/tables/table_questions.h"
#include "database/definition/table_item.h"
#include "platform/com/basics.h"
#include "tables_fixture.h"

using namespace vr;

namespace {

std::string onePersonNamed(const std::string& name) {
  return "CREATE TABLE people(name varchar(9)); INSERT INTO people VALUES ('" + name + "')";
}

struct CountedRecordSet final : IUnknown {
  uint32_t references = 0;
  HRESULT QueryInterface(const GUID&, void**) override { return S_FALSE; }
  uint32_t AddRef() override { return ++references; }
  uint32_t Release() override { return --references; }
};

}  // namespace

TEST_CASE_FIXTURE(TablesTest,
                  "A table whose log-on changes reads the new database, and its neighbours may follow") {
  const SampleDatabase first(BackEnd::Sqlite, onePersonNamed("Ann")),
      second(BackEnd::Sqlite, onePersonNamed("Bob")), other(BackEnd::Sqlite, onePersonNamed("Cy"));
  addTable(first, "people");
  addTable(first, "people", "again");
  addTable(other, "people", "apart");
  const DBFieldHandle name = use("people.name");
  CHECK(readTexts(name) == "Ann;");

  CHECK(DBDefSetTableLogOnAll(database, 0, {{.serverName = " " + second.server() + " "}, " pass "},
                              {.propagate = true}) == 0);
  CHECK(readTexts(name) == "Bob;");
  DBServerLogOn logOn;
  CHECK(DBDefTableLogOnInfo(database, 1, logOn) == 0);
  CHECK(logOn.serverName == second.server());
  CHECK(logOn.serverType == "ODBC - " + second.server());
  CHECK(logOn.password == " pass ");
  CHECK(table(2).logOn->serverName == other.server());
  CHECK(DBDefSetTableLogOnAll(database, 3, {}, {.propagate = true}) == error::notSupported);
}

TEST_CASE_FIXTURE(TablesTest, "A table takes an open session only when there is one") {
  const SampleDatabase first(BackEnd::Sqlite, onePersonNamed("Ann")),
      second(BackEnd::Sqlite, onePersonNamed("Bob"));
  addTable(first, "people");
  const DBFieldHandle name = use("people.name");
  CHECK(DBDefSetTableLogOnAll(database, 0, {{.serverName = second.server()}}, {.reuse = true}) == 0);
  CHECK(readTexts(name) == "Ann;");
  const DBSessionHandle session = logOn(second);
  CHECK(DBDefSetTableLogOnAll(database, 0, {{.serverName = second.server()}}, {.reuse = true}) == 0);
  CHECK(table(0).session == session);
  CHECK(readTexts(name) == "Bob;");
}

TEST_CASE_FIXTURE(TablesTest, "A connect text does not lead a table back to its old database") {
  const SampleDatabase first(BackEnd::Postgres, onePersonNamed("Ann")),
      second(BackEnd::Postgres, onePersonNamed("Bob"));
  addTable(first, "people");
  table(0).connectBuffer = std::make_shared<DBGlobalBuffer>(
      DBGlobalBuffer::OfText("SSLMode=disable; Database = " + first.postgres().name()));
  CHECK(DBDefSetTableLogOnAll(database, 0, {{.database = second.postgres().name()}, kPostgresPassword}) == 0);
  CHECK(DBDefLogOnTableServer(database, 0) == 0);
  CHECK(readTexts(use("people.name")) == "Bob;");
  CHECK(table(0).connectBuffer->Text() == "SSLMode=disable");
}

TEST_CASE_FIXTURE(TablesTest, "A plain file takes a password and a user of its database, but no server") {
  REQUIRE(DBChooseTableForAlias(database, {.path = writeFileTable("people.dbf")}) == 0);
  CHECK(DBDefSetTableLogOnAll(database, 0, {{.serverName = "Main"}}) == error::databaseFileNotFound);
  CHECK(DBDefSetTableLogOnAll(database, 0, {.password = "secret"}) == 0);
  CHECK(DBDefSetTableLocationAll(database, 0, {.user = " Ann "}, DBWhichTables::All) == 0);
  CHECK(DBGetTableFileLogOn(table(0)) == FileLogOn{.user = "Ann", .password = "secret"});
  CHECK(DBDefApplyTableLogOnValues(database, 0, "Type", {}, DBWhichTables::OnlyThis) ==
        error::notImplemented);

  DBTableDriverNames names;
  CHECK(DBDefGetTableDriverNames(database, 0, names) == 0);
  CHECK(names.driver == "XQBXBSE.DLL");
  CHECK(names.database == table(0).logOn->serverType);
}

TEST_CASE("Tables that share a database file move together only with the first") {
  const struct {
    std::string secondFile;
    size_t table;
    DBTableLocation given;
    std::string files;
  } cases[] = {
      {"old", 0, {" new "}, "new new new"},
      {"old", 1, {"new"}, "old new old"},
      {"OLD", 0, {"new"}, "new OLD old"},
      {"old", 0, {"new", "other name"}, "new old old"},
  };
  for (const auto& c : cases) {
    DBOpenedDatabase database;
    for (const std::string& file : {std::string("old"), c.secondFile, std::string("old")})
      database.Connection().Append(fileTableOf("t", {"a"})).databaseFile = {file, "t"};
    CHECK(DBDefSetTableFileLocation(database, c.table, c.given) == 0);
    std::string files;
    for (size_t place = 0; place < 3; ++place) {
      DBTableLocation location;
      CHECK(DBDefTableFilePath(database, place, location) == 0);
      files += (place ? " " : "") + location.location;
    }
    CHECK(files == c.files);
  }
}

TEST_CASE("A table holds the host's record set for as long as it has its address") {
  CountedRecordSet recordSet;
  const IUnknown* address = &recordSet;
  const DBTablePrivateData data = {3, std::string(reinterpret_cast<const char*>(&address), sizeof address)};
  DBOpenedDatabase database;
  DBTableRecord& table = database.Connection().Append(serverTableOf("ado", {}));
  CHECK(DBDefSetTableDataSource(database, 0, data) == 0);
  CHECK(recordSet.references == 0);  // For another driver these are just bytes.

  table.driverName = "XQSADO.DLL";
  CHECK(DBDefSetTableDataSource(database, 0, data) == 0);
  CHECK(DBDefSetTableDataSource(database, 0, data) == 0);
  CHECK(recordSet.references == 1);
  CHECK(DBDefRemoveTable(database, "ado") == 0);
  CHECK(recordSet.references == 0);
}

TEST_CASE_FIXTURE(TablesTest, "An index beside the table is attached, and stays through verification") {
  REQUIRE(DBChooseTableForAlias(database, {.path = writeFileTable("people.dbf")}) == 0);
  writeXBaseIndex(folder / "both.ndx", "NAME+ID");
  writeFile(folder / "letter.txt", "Dear Ann");

  CHECK(DBAttachIndexWithMessage(nullptr, database, "nobody") == error::databaseFileNotFound);
  CHECK(DBAttachIndexWithMessage(nullptr, database, "people") == error::userCancelled);
  CHECK(user.shown.front() == folder / "people.");
  writeXBaseIndex(folder / "upper.ndx", "UPPER(NAME)");
  for (const char* unusable : {"letter.txt", "upper.ndx"}) {
    user.answers = {folder / unusable};
    expectBox("The chosen index of the table");
    CHECK(DBAttachIndexWithMessage(nullptr, database, "people") == error::databaseDllError);
  }

  user.answers = {"/elsewhere/both.ndx", folder / "both.ndx"};
  expectBox("The index must be in the same directory");
  expectBox("Successfully attached the index.");
  CHECK(DBAttachIndexWithMessage(nullptr, database, "people") == 0);
  CHECK(table(0).indexes.size() == 3);
  CHECK(!DBDefHasChanged(database));

  writeFileTable("people.dbf", "BORN D; ID N(4,0); NAME C(20)");
  CHECK(verify() == 0);
  CHECK(table(0).indexes.back().keyFields == std::vector<uint16_t>{2, 1});
}

TEST_CASE_FIXTURE(TablesTest,
                  "A field is found among the keys, and counts as used through a handle or a link") {
  DBConnectionRecord& connection = database.Connection();
  DBTableRecord& keyed = connection.Append(fileTableOf("keyed", {"a", "b", "c", "d"}, {{0, 1}, {1, 2}, {1}}));
  DBTableRecord& bare = connection.Append(fileTableOf("bare", {"a"}));
  connection.links.push_back({.from = &bare, .fromFields = {0}, .to = &keyed, .hasIndex = true});
  CHECK(DBDefCountUsedTableFields(database, connection.ItemOf(keyed)) == 1);

  const std::pair<std::string, std::optional<DBIndexPosition>> cases[] = {
      {"keyed.b", {{1, 0}}}, {"keyed.c", {{1, 1}}}, {"keyed.d", {}}, {"bare.a", {{0, 0}}}};
  for (const auto& [name, position] : cases)
    CHECK(DBDefFindFieldIndexPosition(database, use(name), DBWithoutIndexes::PlainFieldsAreKeys) == position);
  CHECK(DBDefCountUsedTableFields(database, connection.ItemOf(keyed)) == 4);

  keyed.fields[1].trailingWords[0] = 1;
  CHECK(DBDefIsKeyField(database, "keyed.b"));
  CHECK_FALSE(DBDefIsKeyField(database, "keyed.a"));
  keyed.fields[1].values = {{"1", "one"}};
  CHECK_FALSE(DBDefIsKeyField(database, "keyed.b"));

  DBDefRemoveLinkBetween(database, keyed, bare);
  CHECK(connection.links.size() == 1);
  DBDefRemoveLinkBetween(database, bare, keyed);
  CHECK(connection.links.empty());

  std::string path;
  REQUIRE(DBDefSetTableNameFromHandle(database, 1, "/new/bare.dbf") == 0);
  REQUIRE(DBDefGetTableNameHandle(database, 1, path) == 0);
  CHECK(path == "/new/bare.dbf");
  CHECK(DBDefGetTableNameHandle(database, 2, path) == error::databaseFileNotFound);
}
