#include "database/dictionary/link.h"

#include "database/definition/link_info.h"
#include "framework/files/memory_file.h"
#include "support/dictionary_maker.h"
#include "support/linked_tables.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

struct LinkedDictionary : ShopDictionary {
  std::shared_ptr<DictStoredCatalog> catalog = writeAndOpen();
  DictView& master = catalog->GetMasterView();
  DictDocument& view = catalog->GetView(0).AsDocument();
  DictStoredTable *orders = master.FindTableByName("orders"), *clients = master.FindTableByName("clients");
};

void openView(LinkedTables& report, const std::shared_ptr<DictStoredCatalog>& catalog, const char* view) {
  REQUIRE(report.database.SetDocument(&catalog->FindViewByName(view)->AsDocument()) == 0);
  report.database.catalog = catalog;
}

}  // namespace

TEST_CASE("A link says why a view cannot have it") {
  LinkedDictionary file;
  REQUIRE(file.orders->Open());
  REQUIRE(file.clients->Open());
  DictField *id = file.orders->FindFieldByName("ID"), *client = file.orders->FindFieldByName("CLIENT");
  DictField* name = file.clients->FindFieldByName("NAME");
  DBTableIndex& orderId = file.orders->GetPhysicalTable()->GetIndex(0);
  DBTableIndex& clientId = file.clients->GetPhysicalTable()->GetIndex(0);
  REQUIRE(orderId.GetDescription() == "ID");

  const struct {
    const char* what;
    DictLinkDescription made;
    ErrorCode result;
    const char* warning = "";
  } cases[] = {
      {"no table", {nullptr, file.clients, {client}, {&clientId}}, error::linkFileMissing},
      {"the same table", {file.orders, file.orders, {id}, {&orderId}}, error::linkToItself},
      {"no field", {file.clients, file.orders, {}, {&orderId}}, error::linkExists},
      {"a second one", {file.orders, file.clients, {client}, {&clientId}}, error::linkExists},
      {"no index", {file.clients, file.orders, {name}, {}}, error::linkIndexMissing},
      {"a name for a number",
       {file.clients, file.orders, {name}, {&orderId}},
       0,
       "File link warning.  The specified fields may not link successfully due to different lengths (37 and "
       "8 "
       "respectively)."},
  };
  for (const auto& [what, made, result, warning] : cases) {
    INFO(what);
    DictStoredLink link(*file.catalog, file.view, made);
    std::string told;
    CHECK(link.Validate(file.view, told) == result);
    CHECK(told == warning);
  }
  const auto& own = dynamic_cast<DictStoredLink&>(file.view.GetLink(0));
  std::string told;
  REQUIRE(file.view.GetLink(0).Open());
  CHECK(own.Validate(file.view, told) == 0);
  CHECK(own.BuildName() == "orders--->clients");
  CHECK(own.GetDescription() == "orders, field CLIENT, to clients, index ID");
  file.view.GetLink(0).Close();
}

TEST_CASE("A link that lacks a field or an index does not join on the others") {
  for (const auto& [table, cell] :
       {std::pair<DictFile, DictionaryMaker::Cell>{DictFile::LinkFields, {"PFieldID", 99}},
        {DictFile::LinkIndexes, {"PIndexID", 99}},
        {DictFile::Links, {"NFromFld", 2}},
        {DictFile::Links, {"NIndexes", 40000}},
        {DictFile::Links, {"ToPTblID", 99}}}) {
    CAPTURE(cell.field);
    ShopDictionary file;
    file.set(table, 0, cell);
    file.write();
    const auto catalog = file.open();
    DictLink& link = catalog->GetDocument()->GetLink(0);
    CHECK_FALSE(link.Open());
    CHECK(link.GetFromFieldArray().empty());
    CHECK(link.GetToIndexArray().empty());
    CHECK(catalog->GetMasterView().FindTableByName("clients")->Open());
  }
}

TEST_CASE("A link may start from a formula") {
  ShopDictionary file;
  file.addFormula("Key", "{orders.CLIENT} + 1");
  file.set(DictFile::Links, 0, {"FromPTblID", "0"});
  file.set(DictFile::LinkFields, 0, {"PFieldID", "0"});
  file.set(DictFile::LinkFields, 0, {"FormName", "Key"});
  const auto catalog = file.writeAndOpen();
  CHECK(rowsOf(catalog, *catalog->GetDocument(), "Bookings.Number Kunden.Name") ==
        std::vector<std::string>{"10|Cruz", "11|Dürr", "12|Cruz", "13|"});

  // The view does not show the formula, but the table that this rests on.
  LinkedTables report;
  REQUIRE(report.database.SetDocument(catalog->GetDocument()) == 0);
  report.database.catalog = catalog;
  DBLinkInfo link;
  REQUIRE(report.definition.GetLinkCount() == 1);
  REQUIRE(report.definition.GetLinkInfo(0, link) == 0);
  CHECK(link == DBLinkInfo{.fromTable = 1, .toTable = 0, .index = 0});
}

TEST_CASE("A link's record has room for ten fields, and may name formulas") {
  LinkedDictionary file;
  DictStoredLink& link = file.master.GetOwnLink(0);
  const auto saved = [&](std::string& bytes) {
    auto memory = std::make_unique<QMMemFile>();
    QMMemFile& written = *memory;
    QMTLVDiskFile records(std::move(memory));
    const ErrorCode result = link.SaveToStream(records);
    bytes = written.Detach();
    return result;
  };
  const auto isResolved = [&](const std::string& bytes) {
    QMTLVDiskFile records(std::make_unique<QMMemFile>(bytes));
    DictStoredLink loaded(*file.catalog, file.view);
    bool resolved = false;
    CHECK(loaded.LoadFromStream(records, resolved) == 0);
    CHECK(loaded.GetID() == link.GetID());
    return resolved;
  };
  std::string bytes;
  REQUIRE(saved(bytes) == 0);
  CHECK(bytes.size() == 4 + 102 + 4 + 1);
  CHECK(isResolved(bytes));

  REQUIRE(link.Open());
  DictField* const field = link.GetFromFieldArray()[0];
  link.SetFromFields({field, &file.catalog->GetFieldManager().GetFormulaTable().GetField(0)});
  REQUIRE(saved(bytes) == 0);
  CHECK(isResolved(bytes));
  bytes.resize(bytes.size() - sizeof "Gross");
  bytes[4 + 102 + 2] = 1;  // Other programs write the help text alone.
  CHECK_FALSE(isResolved(bytes));
  link.SetFromFields(std::vector(11, field));
  CHECK(saved(bytes) == error::notSupported);
  link.Close();
}

TEST_CASE("Of several links between two shown tables the one that is meant goes") {
  ShopDictionary file;
  file.addView(
      "Twice",
      {{"People", {"Name=clients.NAME", "Key=clients.ID"}}, {"Sales", {"Nr=orders.ID", "Of=orders.CLIENT"}}},
      {{"orders.CLIENT", "clients.ID"}, {"orders.ID", "clients.ID"}});
  const auto catalog = file.writeAndOpen();
  LinkedTables report;
  openView(report, catalog, "Twice");
  REQUIRE(report.definition.GetLinkCount() == 2);
  CHECK(report.definition.RemoveLink(1, 0) == error::notSupported);
  CHECK(DBRemoveLinkAt(report.definition, 2) == error::notSupported);
  CHECK(DBRemoveLinkAt(report.definition, 0) == 0);
  DBLinkInfo left;
  REQUIRE(report.definition.GetLinkCount() == 1);
  REQUIRE(report.definition.GetLinkInfo(0, left) == 0);
  CHECK(left.fromFields == std::vector<uint16_t>{0});
}

TEST_CASE("A report lists, removes and makes the links of its view by the tables that the view shows") {
  ShopDictionary file;
  file.addView(
      "Keys",
      {{"People", {"Name=clients.NAME", "Key=clients.ID"}}, {"Sales", {"Nr=orders.ID", "Of=orders.CLIENT"}}},
      {{"orders.CLIENT", "clients.ID"}});
  const auto catalog = file.writeAndOpen();
  DBLinkInfo link;
  {
    LinkedTables report;
    openView(report, catalog, "Sales");
    REQUIRE(report.definition.GetLinkCount() == 1);
    REQUIRE(report.definition.GetLinkInfo(0, link) == 0);
    // The view does not show the client's number among the orders.
    CHECK(link == DBLinkInfo{.fromTable = 1, .toTable = 0, .index = 0});
  }
  LinkedTables report;
  openView(report, catalog, "Keys");
  REQUIRE(report.definition.GetLinkCount() == 1);
  REQUIRE(report.definition.GetLinkInfo(0, link) == 0);
  CHECK(link == DBLinkInfo{.fromTable = 1, .toTable = 0, .fromFields = {1}, .toFields = {1}, .index = 0});

  CHECK(report.definition.RemoveLink(0, 1) == 0);
  CHECK(report.definition.GetLinkCount() == 1);
  CHECK(report.definition.RemoveLink(1, 0) == 0);
  CHECK(report.definition.GetLinkCount() == 0);

  DBLinkInfo wrong = link;
  wrong.toFields = {9};
  CHECK(report.definition.AddLink(wrong) == error::fieldsNotLinked);
  for (const bool isThere : {false, true}) {
    CAPTURE(isThere);
    REQUIRE(report.definition.AddLink(link) == 0);
    REQUIRE(report.definition.GetLinkCount() == 1);
    DBLinkInfo made;
    REQUIRE(report.definition.GetLinkInfo(0, made) == 0);
    CHECK(made == link);
  }
  report.use("Sales.Nr People.Name");
  CHECK(report.rows() == std::vector<std::string>{"10|Dürr", "11|Abel", "12|Dürr", "13|"});
}

TEST_CASE(
    "Where a dictionary's file drives the read, conditions that were written into the query are refused") {
  ShopDictionary file;
  const auto catalog = file.writeAndOpen();
  LinkedTables report;
  openView(report, catalog, "Sales");
  report.use("Bookings.Number");
  report.database.serverRequest.userParts.where = {true, "id = 10"};
  CHECK_THROWS_WITH(report.rows(), doctest::Contains("changes that have been made to the SQL query"));
  report.database.serverRequest.userParts.where = {.replaced = true};  // Without a text, that is none.
  CHECK(report.rows().size() == kShownRows.size());
}

TEST_CASE("A link through a table that the view does not show joins, but has no place in the list") {
  ShopDictionary file;
  writeXBaseTable(file.folder / "bills.dbf", {"NR N(4,0); ORDER N(4,0)", {"1|11", "2|10"}});
  file.addFile("bills", file.folder / "bills.dbf");
  file.addView("Other", {{"Bills", {"Nr=bills.NR"}}, {"Clients", {"Name=clients.NAME"}}},
               {{"bills.ORDER", "orders.ID"}, {"orders.CLIENT", "clients.ID"}});
  const auto catalog = file.writeAndOpen();
  LinkedTables report;
  openView(report, catalog, "Other");
  CHECK(report.definition.GetLinkCount() == 0);
  report.use("Bills.Nr Clients.Name");
  CHECK(report.rows() == std::vector<std::string>{"1|Abel", "2|Dürr"});
}
