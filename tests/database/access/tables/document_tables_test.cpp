#include "database/access/tables/index_files.h"
#include "database/access/tables/table_log_ons.h"
#include "database/access/tables/table_parameters.h"
#include "database/access/tables/table_places.h"
#include "database/access/tables/table_questions.h"
#include "support/dictionary_maker.h"
#include "tables_fixture.h"

using namespace vr;

TEST_CASE_FIXTURE(AccessTest,
                  "With a document, places, log-ons and indexes are those of its physical tables") {
  const TestFolder folder;
  writeXBaseTable(folder / "orders.dbf", {"ID N(4,0); ITEM C(9)"});
  const SampleDatabase first(BackEnd::Sqlite, "CREATE TABLE a(n integer); CREATE TABLE b(n integer)"),
      second(BackEnd::Sqlite, "CREATE TABLE a(n integer)");
  DictionaryMaker file;
  file.addFile("orders", folder / "orders.dbf");
  file.addServerTable("a", sqliteLogOn(first.server()));
  file.addServerTable("b", sqliteLogOn(first.server()));
  file.addViewOfAll();
  const auto catalog = file.writeAndOpen();
  DictDocument& document = *catalog->GetDocument();
  DBOpenedDatabase database;
  REQUIRE(database.SetDocument(&document) == 0);
  CHECK(DBDefCountSessionTables(database) == 3);
  CHECK(DBDefCountTablesOrQuery(database) == 3);
  CHECK_FALSE(DBDefQueryFlag(database));
  CHECK(DBDefFirstTableWithParams(database) == std::nullopt);

  DBFieldHandle item = kNoFieldHandle;
  REQUIRE(DBDefFindQualifiedField(database, "orders.item", item) == 0);
  REQUIRE(database.fields.AddUse(item) == 0);
  CHECK(DBDefCountUsedTableFields(database, document.GetTable(0)) == 1);
  CHECK(DBDefFindFieldIndexPosition(database, item, DBWithoutIndexes::NoFieldIsKey) == DBIndexPosition{1, 0});

  // Both tables move to the second database, which has only one of them.
  CHECK(DBDefSetTableLogOnAll(database, 1, {{.serverName = second.server()}}, {.propagate = true}) == 0);
  CHECK(DBDefLogOnTableServer(database, 1) == 0);
  CHECK(DBDefLogOnTableServer(database, 2) == error::databaseFileNotFound);
  CHECK(DBDefSetTableFileLocation(database, 2, {"main.a"}) == 0);
  CHECK(DBDefLogOnTableServer(database, 2) == 0);

  DBTableLocation location;
  CHECK(DBDefSetTableFileLocation(database, 0, {" /data/moved.dbf "}) == 0);
  CHECK(DBDefTableFilePath(database, 0, location) == 0);
  CHECK(location.location == "/data/moved.dbf");
  CHECK(DBDefSetTableFileLocation(database, 3, {"x"}) == error::notSupported);
}

TEST_CASE_FIXTURE(TablesTest, "An index is added to a document's table as to a report's own") {
  DictionaryMaker file;
  file.addFile("people", writeFileTable("people.dbf"));
  file.addViewOfAll();
  const auto catalog = file.writeAndOpen();
  DictDocument& document = *catalog->GetDocument();
  DBOpenedDatabase shown;
  REQUIRE(shown.SetDocument(&document) == 0);
  bool lacks = false;
  CHECK(DBTableLacksIndexInfo(shown, "people", lacks) == 0);
  CHECK(lacks);

  const auto countIndexes = [&] {
    return document.CollectTables().front()->BuildIndexInfo().indexes.size();
  };
  const size_t before = countIndexes();
  CHECK(DBAttachIndexWithMessage(nullptr, shown, "people") == 0);  // The user cancels.
  CHECK(countIndexes() == before);
  // The file has its fields in another order by now.
  writeXBaseIndex(folder / "both.ndx", "NAME+ID");
  writeFileTable("people.dbf", "BORN D; SIZE N(4,0); NAME C(20); ID N(4,0)");
  user.answers = {folder / "both.ndx"};
  CHECK(DBAttachIndexWithMessage(nullptr, shown, "people") == 0);
  CHECK(countIndexes() == before + 1);
  CHECK(document.CollectTables().front()->BuildIndexInfo().indexes.back().keyFields ==
        std::vector<uint16_t>{1, 0});

  CHECK(DBTableLacksIndexInfo(shown, "nobody", lacks) == 0);
  CHECK_FALSE(lacks);
}

TEST_CASE_FIXTURE(AccessTest, "A document's stored procedure takes its values as texts") {
  const SampleDatabase shop(BackEnd::Postgres,
                            "CREATE FUNCTION twice(n integer) RETURNS TABLE(doubled integer) LANGUAGE sql "
                            "AS 'SELECT 2 * n'");
  DictionaryMaker file;
  file.addServerTable("twice", postgresLogOn(shop.server()));
  file.addViewOfAll();
  const auto catalog = file.writeAndOpen();
  DBOpenedDatabase database;
  REQUIRE(database.SetDocument(catalog->GetDocument()) == 0);
  CHECK(DBDefFirstTableWithParams(database) == 0);
  size_t count = 0;
  CHECK(DBDefParamCountAt(database, {}, count) == 0);
  CHECK(count == 1);
  std::string name;
  SQLDataType type{};
  CHECK(DBDefParamNameAndType(database, {}, 0, name, type) == 0);
  CHECK(name == "n");
  CHECK(type == SQLDataType::Integer);
  CHECK(DBDefParamNameAndType(database, {}, 1, name, type) == error::invalidParameterValues);
  // The stored form tells no null from a missing value.
  for (const auto& [given, kept] : {std::pair("21", "21"), {"VRWNull", ""}}) {
    std::string text;
    CHECK(DBDefSetParamValueText(database, {}, 0, given) == 0);
    CHECK(DBDefParamValueText(database, {}, 0, text) == 0);
    CHECK(text == kept);
  }
}

TEST_CASE_FIXTURE(TablesTest,
                  "A report with a dictionary gets no tables of its own, nor the other way round") {
  DictionaryMaker file;
  file.addFile("people", writeFileTable("people.dbf"));
  file.addViewOfAll();
  file.write();
  const SampleDatabase shop(BackEnd::Sqlite, "CREATE TABLE orders(n integer)");
  const DBServerTableRequest onServer = {.session = logOn(shop), .location = "orders"};
  DBOpenedDatabase shown;
  REQUIRE(DBChooseTableForAlias(shown, {.path = file.path}) == 0);
  CHECK(DBChooseTableForAlias(shown, {.path = folder / "people.dbf"}) == error::notSupported);
  CHECK(DBChooseTableEx(shown, onServer) == error::notSupported);
  CHECK(shown.Connection().Tables().empty());

  REQUIRE(DBChooseTableEx(database, onServer) == 0);
  CHECK(DBChooseTableForAlias(database, {.path = file.path}) == error::notSupported);
  CHECK(!database.HasDocument());
}
