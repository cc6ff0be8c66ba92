#include "database/access/access_fixture.h"
#include "database/access/registry/log_on.h"
#include "database/access/table_comparison.h"
#include "database/access/table_driver.h"
#include "database/access/table_locations.h"

using namespace vr;

namespace {

using Numbers = std::vector<uint16_t>;

DBTableRecord onServer(DBTableRecord table, const DBServerLogOn& logOn) {
  const DBTableRecord server = serverTableOf(table.name, logOn);
  table.isServerTable = true;
  table.driverName = server.driverName;
  table.logOn = server.logOn;
  return table;
}

struct LinkedTablesTest : AccessTest {
  DBConnectionRecord report;
  DBTableRecord& orders = report.Append(fileTableOf("Orders", {"ID", "City", "Zip"}));
  DBTableRecord& places = report.Append(fileTableOf("Places", {"Zip", "City", "Size"}, {{0}, {1}, {1, 0}}));
};

}  // namespace

TEST_CASE_FIXTURE(LinkedTablesTest, "A table is found by its exact name first, and else loosely") {
  DBTableRecord& shouted = report.Append(fileTableOf("ORDERS", {"ID"}));
  CHECK(DBFindTableRecord(report, "ORDERS") == &shouted);
  CHECK(DBFindTableRecord(report, " ORDERS ") == &orders);
  CHECK(DBFindTableRecord(report, "Order") == nullptr);
}

TEST_CASE_FIXTURE(LinkedTablesTest, "A new table gets a name that no other has") {
  report.Append(fileTableOf("Orders_1", {"ID"}));
  const struct {
    bool defaultAlias;
    std::string proposal;
    std::deque<std::string> answers;
    std::vector<std::string> shown;
    std::string name;  // Empty: cancelled.
  } cases[] = {
      {true, "Items", {}, {}, "Items"},
      {false, "Lines", {"Rows"}, {"Lines"}, "Rows"},
      {true, "orders", {"", ""}, {"orders_1", "orders_1_1"}, "orders_1_1"},
      {true, "Places", {}, {"Places_1"}, ""},
  };
  for (const auto& c : cases) {
    GetDatabaseOptions().Aliases = c.defaultAlias;
    dialogs.answers = c.answers;
    dialogs.shown.clear();
    DBTableRecord* made = nullptr;
    const ErrorCode result =
        DBMakeTableRecord(report, fileTableOf(c.proposal, {"ID"}), DBTableNaming::Choose, made);
    CHECK(result == (c.name.empty() ? error::userCancelled : ErrorCode{}));
    CHECK((made ? made->name : "") == c.name);
    CHECK(dialogs.shown == c.shown);
  }
  CHECK(report.Tables().size() == 6);
}

TEST_CASE_FIXTURE(LinkedTablesTest, "A table whose index names a missing field is not added") {
  DBTableRecord* made = nullptr;
  CHECK(DBMakeTableRecord(report, fileTableOf("Bad", {"ID"}, {{1}}), DBTableNaming::Keep, made) ==
        error::dictionaryIntegrityError);
  CHECK(report.Tables().size() == 2);
}

TEST_CASE_FIXTURE(LinkedTablesTest, "A table can be renamed, also to its own name in capitals") {
  std::string heard;
  auto listen = [&](std::string_view from, std::string_view to) {
    heard = std::string(from) + ">" + std::string(to);
  };
  CHECK(DBRenameTableRecord(report, orders, "ORDERS", listen) == 0);
  CHECK(heard == "Orders>ORDERS");
  CHECK(DBQualifiedFieldName(orders, 1) == "ORDERS.City");
  CHECK(DBRenameTableRecord(report, orders, "Places", listen) == error::userCancelled);
  CHECK(orders.name == "ORDERS");
}

TEST_CASE_FIXTURE(LinkedTablesTest, "Removing a table removes the links to it") {
  report.links = {{&orders, {2}, &places}, {&orders, {0}, &orders}};
  CHECK(report.Remove(places) == 0);
  CHECK(report.links == DBLinkList{{&orders, {0}, &orders}});
  CHECK(report.Remove(fileTableOf("Orders", {})) == error::dictionaryIntegrityError);
}

TEST_CASE_FIXTURE(LinkedTablesTest, "A link reaches its to-fields through indexes") {
  DBLinkRecord link = {&orders, {1}, &places};
  CHECK(link.ToFields().empty());
  CHECK(link.SetIndexChoice(2));
  CHECK_FALSE(link.SetIndexChoice(2));
  CHECK(link.ToFields() == Numbers{1});

  link.fromFields = {1, 2};
  link.FindIndexes(std::vector<std::string>{"Zip", "City"});
  CHECK(link.indexes == Numbers{0, 1});
  CHECK(link.ToFields() == Numbers{0, 1});
  CHECK(link.FromLength() == 20);
  CHECK(DBLinkFindFieldUse({link}, places, 1));
  CHECK_FALSE(DBLinkFindFieldUse({link}, places, 2));
  link.FindIndexes(std::vector<std::string>{"zip"});
  CHECK_FALSE(link.hasIndex);
}

TEST_CASE_FIXTURE(LinkedTablesTest, "A join type is that of all links from one table to the other") {
  report.links = {{&orders, {1}, &places}, {&orders, {2}, &places}, {&places, {0}, &orders}};
  DBLinkSetJoinType(report.links, orders, places, SQLJoinType::LeftOuter);
  CHECK(report.links[0].joinType == SQLJoinType::LeftOuter);
  CHECK(report.links[1].joinType == SQLJoinType::LeftOuter);
  CHECK(report.links[2].joinType != SQLJoinType::LeftOuter);
}

TEST_CASE_FIXTURE(LinkedTablesTest, "Indexes know their fields by number") {
  const DBIndexRecord* index = nullptr;
  REQUIRE(DBTableGetIndex(places, 2, index) == 0);
  CHECK((DBIndexHasField(*index, 0) && !DBIndexHasField(*index, 2)));
  CHECK(DBTableGetIndex(places, 3, index) == error::dictionaryIntegrityError);
  DBTableRenumberField(places, 0, 2);
  CHECK(places.indexes[0].keyFields == Numbers{2});
  CHECK(index->keyFields == Numbers{1, 2});
  CHECK((DBTableIndexesUseField(places, 2) && !DBTableIndexesUseField(places, 0)));
}

TEST_CASE_FIXTURE(LinkedTablesTest, "Only generated indexes can be removed") {
  places.generatedIndexCount = 2;
  CHECK(DBIndexKeyNamesText(places, places.indexes[2]) == "City, Zip");
  CHECK(DBIndexKeyLength(places, places.indexes[2]) == 20);
  CHECK(DBTableRemoveIndex(places, 0) == error::notSupported);
  CHECK(DBTableRemoveIndex(places, 1) == 0);
  CHECK(places.generatedIndexCount == 1);
  CHECK(places.indexes.back().keyFields == Numbers{1, 0});
}

TEST_CASE_FIXTURE(LinkedTablesTest,
                  "A comparison tells what has changed, and whether fields must be mapped") {
  namespace change = table_change;
  using Table = DBTableRecord&;
  const struct {
    void (*edit)(Table);
    uint32_t mask;
    bool needsMapping;
  } cases[] = {
      {[](Table) {}, 0, false},
      {[](Table t) { t.name = "PLACES"; }, change::kName, true},
      {[](Table t) { t.fields.pop_back(); }, change::kFieldCount, true},
      {[](Table t) { t.fields[1].name = "CITY"; }, change::kFieldName, true},
      {[](Table t) { t.fields[2].length = 11; }, change::kFieldLength, true},
      {[](Table t) { t.fields[0].secondName = "zip"; }, change::kFieldSecondName, false},
      // A harmless change does not hide one behind it.
      {[](Table t) {
         t.fields[0].typeWord1 = 1;
         t.fields[2].type = FieldType::Date;
       },
       change::kFieldTypeWord1 | change::kFieldType, true},
      {[](Table t) { t.indexes[0].unique = true; }, change::kIndexes, false},
      {[](Table t) {
         t.indexes[2].keyFields = {0, 1};
       },
       change::kIndexes, true},
      {[](Table t) { t.indexes.resize(3 + ++t.generatedIndexCount); }, 0, false},
      {[](Table t) { t.parameters = DBParamList(1); }, change::kParameters, true},
      {[](Table t) { t.fileName = "places.dbf"; }, change::kLocation, false},
      {[](Table t) { t.dictionaryFile = "file.ddf"; }, change::kDictionaryFile, false},
  };
  for (const auto& c : cases) {
    CAPTURE(&c - cases);
    DBTableRecord current = places;
    c.edit(current);
    const DBTableDifference difference = DBCompareTableRecords(places, current, {});
    CHECK(difference.mask == c.mask);
    CHECK(difference.needsMapping == c.needsMapping);
  }
}

TEST_CASE_FIXTURE(LinkedTablesTest,
                  "Links survive a new form of their tables, or are discarded with a message") {
  report.links = {
      {&orders, {1, 2}, &places, true, 2}, {&orders, {2}, &places, true, 0}, {&places, {2}, &orders}};

  SUBCASE("fields and indexes have moved") {
    DBReplaceTableRecord(report, places, fileTableOf("Places", {"Size", "City", "Zip"}, {{1, 2}, {2}}));
    CHECK(report.links == DBLinkList{{&orders, {1, 2}, &places, true, 0},
                                     {&orders, {2}, &places, true, 1},
                                     {&places, {0}, &orders}});
  }
  SUBCASE("a field has been mapped to one of another name") {
    DBReplaceTableRecord(report, places, fileTableOf("Places", {"Code", "City", "Size"}, {{1, 0}, {0}}),
                         {{"Zip", 0}});
    REQUIRE(report.links.size() == 3);
    CHECK(report.links[0].ToFields() == Numbers{1, 0});
  }
  SUBCASE("one index has become an expression, and the other is gone") {
    DBTableRecord current = fileTableOf("Places", {"Zip", "City", "Size"}, {{1}});
    current.indexes.push_back({.expression = "CITY+ZIP"});
    expectBox("A link to \"Places\" cannot be used");
    DBReplaceTableRecord(report, places, current);
    CHECK(report.links == DBLinkList{{&orders, {1, 2}, &places, true, 1}, {&places, {2}, &orders}});
  }
  SUBCASE("a link has used only the first key of an index that is gone") {
    report.links = {{&orders, {1}, &places, true, 2}};
    DBReplaceTableRecord(report, places, fileTableOf("Places", {"City", "Size"}, {{1}, {0}}));
    CHECK(report.links == DBLinkList{{&orders, {1}, &places, true, 1}});
  }
  SUBCASE("an index has the fields of the one that is gone in another order") {
    places.indexes = fileTableOf("Places", {"Zip", "City", "Size"}, {{1, 2}}).indexes;
    report.links = {{&orders, {1, 2}, &places, true, 0}};
    DBReplaceTableRecord(report, places, fileTableOf("Places", {"Zip", "City", "Size"}, {{1}, {2, 1}}));
    CHECK(report.links == DBLinkList{{&orders, {2, 1}, &places, true, 1}});
  }
  SUBCASE("the table lies on a server now, which needs no index for all fields of a link") {
    const DBServerLogOn shop = logOnOf("Shop", "Ann");
    report.links = {{&orders, {1, 2}, &places, true, 2}};
    DBTableRecord current = onServer(fileTableOf("Places", {"Size", "City", "Zip"}, {{0}, {1}, {2}}), shop);
    SUBCASE("as the other one does") {
      DBReplaceTableRecord(report, orders, onServer(orders, shop));
    }
    SUBCASE("before the other one") {}
    DBReplaceTableRecord(report, places, current);
    CHECK(report.links == DBLinkList{{&orders, {1, 2}, &places, true, 1, {1, 2}}});
  }
  SUBCASE("generated indexes are carried over") {
    places.generatedIndexCount = 1;
    DBReplaceTableRecord(report, places, fileTableOf("Places", {"Size", "City", "Zip"}, {{2}, {1}}));
    CHECK(places.generatedIndexCount == 1);
    CHECK(report.links[0].ToFields() == Numbers{1, 2});
  }
  SUBCASE("the report keeps its own spelling of a database file, but not another file") {
    places.databaseFile = {"C:\\Shop\\Sales.mdb", "Places"};
    for (const std::string path : {"c:/shop/sales.mdb", "C:\\Shop\\Stock.mdb"}) {
      DBTableRecord current = places;
      current.databaseFile->path = path;
      DBReplaceTableRecord(report, places, current);
      CHECK(places.databaseFile->path == (path.starts_with('c') ? "C:\\Shop\\Sales.mdb" : path));
    }
  }
}

TEST_CASE_FIXTURE(LinkedTablesTest,
                  "Tables move to other files, alone or with those that shared the old one") {
  DBTableRecord& again = report.Append(orders);
  DBSetTableLocation(report, orders, DBSplitLocation("/new/Sales.dbf"), DBPropagate::ToTablesWithSameFile);
  CHECK(orders.GetFullPath() == "/new/Sales.dbf");
  CHECK(again.GetFullPath() == "/data/Sales.dbf");
  CHECK(DBCountTablesWithFileName(report, orders) == 2);

  std::vector<DBFileLocation> locations = DBCollectLocations(report);
  DBMarkTablesAtLocations(report, std::span(locations).last(1));
  CHECK_FALSE(orders.markedForRelocation);
  CHECK(places.markedForRelocation);
  locations[0].folder.clear();
  locations[1].folder = "/other/";
  DBSetLocations(report, locations);
  CHECK(orders.GetFullPath() == "/new/Sales.dbf");
  CHECK(places.GetFullPath() == "/other/Places.dbf");
  CHECK(DBSamePath(report, places, "/other/Places.dbf"));
  CHECK_FALSE(DBSamePath(report, places, "/data/Places.dbf"));
}

TEST_CASE_FIXTURE(LinkedTablesTest, "Tables are sought by the folder or the name of their database's file") {
  orders.databaseFile = {"/shop/sales.mdb", "Orders"};
  places.databaseFile = {"/shop/sales.mdb", "Places"};
  const struct {
    DBFileLocation location;
    bool matches;
  } cases[] = {
      {{.fileName = "SALES.mdb", .folder = "/old/"}, true},
      {{.fileName = "stock.mdb", .folder = "/shop/"}, true},
      {{.fileName = "stock.mdb", .folder = "/old/"}, false},
  };
  for (const auto& c : cases) CHECK(DBSecondLocationMatches(report, std::span(&c.location, 1)) == c.matches);

  places.databaseFile->path = "/shop/stock.mdb";
  DBSetDatabaseTexts(report, "/shop/sales.mdb", "UID=ann", "/copy/sales.mdb");
  CHECK(orders.connectText + " " + orders.secondLocation == "UID=ann /copy/sales.mdb");
  CHECK(places.connectText == "");
}

TEST_CASE_FIXTURE(LinkedTablesTest,
                  "The user chooses another database file for one table or for all that share it") {
  orders.databaseFile = {"C:\\Shop.mdb", "Orders"};
  places.databaseFile = {"C:\\SHOP.MDB", "Places"};
  CHECK(DBChooseDatabaseFile(nullptr, report, orders) == error::userCancelled);

  dialogs.answers = {"/new/shop.mdb", "other.mdb"};
  DialogScript::answer("all other tables", IDYES);
  CHECK(DBChooseDatabaseFile(nullptr, report, orders) == 0);
  CHECK(places.databaseFile == DBDatabaseFile{"/new/shop.mdb", "Places"});
  DialogScript::answer("all other tables", IDNO);
  CHECK(DBChooseDatabaseFile(nullptr, report, orders) == 0);
  CHECK(DBGetDatabaseFilePath(orders, "/reports/") == "/reports/other.mdb");
  CHECK(DBGetDatabaseFilePath(places, "/reports/") == "/new/shop.mdb");
}

TEST_CASE_FIXTURE(LinkedTablesTest, "A password in a file's connect text goes into the log-on only") {
  ListedPuppet puppet("x2btest", {1, 52});
  DEFINE_ENTRY(puppet, file_entry, ParseLogOnInfo, [](const char*, uint16_t, LogOnInfo* info, DriverMessage) {
    *info = {.user = "ann", .password = "secret"};
  });
  DEFINE_ENTRY(puppet, file_entry, RebuildConnectBuf,
               [](const LogOnInfo* info, char* text, uint16_t size, DriverMessage) {
                 putDriverText(text, size, std::string("UID=") + info->user + ";PWD=" + info->password);
               });
  orders.driverName = "XQBTEST.DLL";
  CHECK(DBSetTableLocationRecord(orders, {DBDatabaseFile{"shop.mdb"}, "uid=ann;pwd=secret"}) == 0);
  CHECK(orders.connectText == "UID=ann;PWD=");
  CHECK(orders.logOn->password == "secret");

  orders.logOn.reset();  // So it comes out of a stored report.
  CHECK(DBGetTableFileLogOn(orders).user == "ann");
}

TEST_CASE_FIXTURE(
    AccessTest,
    "A table that moves takes along no password to another host, and no private data to another driver") {
  ServerPuppet puppet;
  DBClientLogOn client = {ServerPuppet::kName, logOnOf("shop", "ann"), "Server=there"};
  DBSessionHandle session = kNoSession;
  REQUIRE(DBLogOnAnew(client, session) == 0);
  const struct {
    const char *connectText, *driver, *password, *privateData;
  } cases[] = {
      {"Server=there", ServerPuppet::kName, "secret", "data"},
      {"Server=here", ServerPuppet::kName, "", "data"},
      {"Server=here", "XQSOTHER.DLL", "", ""},
  };
  for (const auto& c : cases) {
    DBTableRecord table = serverTableOf("t", logOnOf("shop", "ann"));
    table.driverName = c.driver;
    table.connectBuffer = std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText(c.connectText));
    table.privateData = {3, "data"};
    REQUIRE(DBMoveTableToSession(table, "t", table.kind, session) == 0);
    CHECK(table.logOn->password == c.password);
    CHECK(table.privateData.bytes == c.privateData);
  }
}
