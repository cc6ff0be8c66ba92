#include "database/dictionary/query/stored_query.h"

#include <doctest/doctest.h>

#include "database/access/registry/physical_manager.h"
#include "framework/base/path.h"
#include "framework/files/memory_file.h"
#include "support/own_temporary_folder.h"
#include "support/query_maker.h"
#include "support/sqlite_rows.h"

using namespace vr;

namespace {

struct ShopQuery : QueryMaker {
  ShopQuery() {
    SqliteDatabase(folder / "shop.db").execute(R"(
      CREATE TABLE orders(id integer PRIMARY KEY, customer integer, amount numeric(8,2));
      CREATE TABLE customers(id integer PRIMARY KEY, name varchar(12)))");
    addTable("orders", sqliteLogOn(folder / "shop.db"));
    addTable("customers", sqliteLogOn(folder / "shop.db"));
    columns = {{"customers.name"}, {"orders.amount", 1}};
    links = {{"orders.customer", "customers.id"}};
    sorts = {{"customers.name", 1}};
    filters = {{"orders.id", 2, {"1", "Größe", "3"}}, {"Twice", 1, {"5"}}};
    expressions = {{"Twice", "amount * 2"}};
    parameters = {{"Who", FieldType::String, "Dürr"},
                  {"Since", FieldType::Int32s, std::string("\1\2\0\0", 4)}};
  }
  ~ShopQuery() { CHECK(DBPhysicalManager::Stop() == 0); }
};

std::string recordsOf(DictStoredCatalog& catalog, bool withData = false) {
  auto memory = std::make_unique<QMMemFile>();
  QMMemFile& bytes = *memory;
  QMTLVDiskFile records(std::move(memory));
  QMThrowError(catalog.SaveToStream(records, withData));
  return bytes.Detach();
}

ErrorCode load(std::string bytes, std::shared_ptr<DictCatalog>& catalog) {
  QMTLVDiskFile records(std::make_unique<QMMemFile>(std::move(bytes)));
  return DictStoredCatalog::Create(records, "/nowhere/shop.qry", DictSharing::OpenAnew, catalog);
}

DictStoredQuery& queryOf(DictCatalog& catalog) {
  return dynamic_cast<DictStoredQuery&>(*catalog.GetDocument());
}

}  // namespace

TEST_CASE("A query file opens, and is written as it was") {
  ShopQuery file;
  file.sqlText = "SELECT name FROM customers";
  file.ownLogOn = DBServerLogOn{{.serverName = "s", .userId = "u"}};
  file.write();
  const auto catalog = file.open();
  DictStoredQuery& query = queryOf(*catalog);
  CHECK(query.GetID() == QueryMaker::kQueryId);
  CHECK(query.GetHelpText() == "What was sold");
  REQUIRE(query.filterItems.size() == 2);
  CHECK(query.filterItems[0].values == std::vector<std::string>{"1", "Größe", "3"});
  CHECK(query.FindQueryField(query.filterItems[0].fieldId)->GetQualifiedName() == "orders.id");
  CHECK(query.FindQueryField(query.filterItems[1].fieldId)->GetReferenceName() == "@Twice");
  CHECK(query.GetLinkCount() == 1);
  CHECK(query.GetSQLText() == file.sqlText);
  CHECK(query.GetConnectInfo()->logOn.userId == "u");
  CHECK_FALSE(query.UsesSavedData());
  CHECK_FALSE(query.GetTableCount());
  const auto* since = query.GetFieldManager().FindParameterField("since");
  REQUIRE(since);
  CHECK(*since->GetNthDefaultValue(0) == ValueBytes::Of<int32_t>(0x201));
  CHECK(recordsOf(*catalog) == readFile(file.path));
}

TEST_CASE("The rows of a query's last run lie in a private folder, as long as the query is open") {
  ShopQuery file;
  file.dataFiles = {{0x5033, std::string(70000, 'd')}, {0x5034, "index"}, {0x5035, "memos"}};
  file.write();
  const OwnTemporaryFolder temporary;
  {
    const auto catalog = file.open();
    DictStoredQuery& query = queryOf(*catalog);
    CHECK(query.UsesSavedData());
    const std::string path = query.GetDataFilePath();
    REQUIRE(path.ends_with(".dbf"));
    CHECK(readFile(path) == file.dataFiles[0x5033]);
    CHECK(readFile(path.substr(0, path.size() - 3) + "dbt") == "memos");
    CHECK(fileStatus(folderOf(path))->isFolder);
    CHECK(recordsOf(*catalog, /*withData=*/true) == readFile(file.path));
  }
  CHECK(temporary.isEmpty());
}

TEST_CASE("A query file that is cut short or damaged does not open, and leaves nothing behind") {
  ShopQuery file;
  file.sqlText = "SELECT 1";
  file.dataFiles = {{0x5033, "data"}, {0x5034, "index"}};
  const std::string whole = file.records();
  const OwnTemporaryFolder temporary;
  std::shared_ptr<DictCatalog> catalog;
  REQUIRE(load(whole, catalog) == 0);
  catalog.reset();
  const size_t query = whole.find("What was sold");
  for (size_t at = query; at < whole.size(); at += 7) {
    CAPTURE(at);
    // What follows the query's connection may be missing.
    const ErrorCode result = load(whole.substr(0, at), catalog);
    if (at < whole.find("amount * 2")) CHECK(result);
    catalog.reset();
    std::string damaged = whole;
    damaged[at] ^= char(0xA5);
    static_cast<void>(load(damaged, catalog));
    catalog.reset();
  }
  CHECK(temporary.isEmpty());
}

TEST_CASE("A query that is based on a dictionary looks for nothing but a dictionary") {
  ShopQuery file;
  file.write();
  ShopQuery second;
  second.dictionary = file.path;  // Another query file.
  second.write();
  const auto catalog = second.open();
  DictStoredQuery& query = queryOf(*catalog);
  CHECK(query.IsBasedOnDictionary());
  CHECK(query.GetDictionaryPath() == file.path);
}

TEST_CASE("The parts of a query can move into another one") {
  ShopQuery file;
  file.write();
  const auto from = file.open(), to = file.open();
  DictStoredQuery &query = queryOf(*from), &other = queryOf(*to);
  other.filterItems.clear();
  query.TransferTo(other);
  CHECK(query.GetLinkCount() + query.sortItems.size() + query.filterItems.size() +
            query.expressionFields.size() ==
        0);
  CHECK(other.GetLinkCount() == 2);
  REQUIRE(other.filterItems.size() == 2);
  CHECK(other.filterItems[1].values == std::vector<std::string>{"5"});
  CHECK(query.GetOwnTableCount() == 2);
  other.RemoveAllLinks();
}
