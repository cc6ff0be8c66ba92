// What only the read through a dictionary has. Its links are tested beside the plain ones, in links_test.cpp.
#include "database/access/driver_change.h"
#include "database/access/read/driver_ranges.h"
#include "database/access/read/field_services.h"
#include "database/access/read/shop.h"
#include "database/access/registry/opened_list.h"
#include "database/access/server/capabilities.h"
#include "database/access/server/push_down.h"
#include "database/definition/link_info.h"
#include "database/definition/subset_read.h"
#include "database/documents/document_fields.h"
#include "database/sources/server_source.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"
#include "support/sample_database.h"

using namespace vr;

namespace {

// Notes "old name>new name" for each change.
struct NotedChanges final : DBChangeListener {
  // Either side may be null and then leaves its half of the note empty, so a call with neither
  // column notes just ">". Calls without a handle are not noted.
  bool OnColumnChanged(DBFieldHandle handle, const DBColumnInfo* before, const DBColumnInfo* now) override {
    if (handle != kNoFieldHandle)
      notes.push_back((before ? before->name : "") + ">" + (now ? now->name : ""));
    return true;
  }
  void OnTableRenamed(std::string_view, std::string_view) override {}
  Rows notes;
};

// A bound has to be in the field's own type: for a Number it is multiplied by kNumberScale,
// otherwise it is a plain 32-bit integer. So one test can write 11 whichever type the place gave
// the field.
ValueBytes wholeValueFor(const DictField& field, int32_t number) {
  return field.GetValueType() == FieldType::Number ? ValueBytes::Of(number * kNumberScale)
                                                   : ValueBytes::Of(number);
}

// The answer comes through the out parameter and the error through the result. A failed call ends
// the test here, so a false that is returned means "cannot" and not "could not ask".
bool documentServerCan(DocumentShop& shop, SQLCapability capability) {
  bool can = false;
  REQUIRE(shop.definition.ServerCan(capability, can) == 0);
  return can;
}

}  // namespace

// An order of customer 2 has @next 3, so it is linked to the customer whose id is 3 and its label
// is that name with "/3". An order whose next number belongs to no customer still gives a row, as
// the LEFT JOIN of the expected query does.
TEST_CASE("a document's formulas are columns, keys of links, and constants in the flat record") {
  for (const Place place : {Place::XBase, Place::Sqlite}) {
    DocumentShop shop;
    shop.add("orders", place);
    shop.add("customers", place);
    shop.addFormula("next", "{orders.customer} + 1");
    shop.addFormula("label", "{customers.name} + '/' + ToText({@next}, 0)");
    shop.addFormula("year", "2000 + 26");
    shop.link({"@next", "customers.id"});
    shop.use("orders.id Formulas.label Formulas.year");
    CHECK(shop.rows() == shopQuery("SELECT o.id, name || '/' || (customer + 1), 2026 FROM orders o"
                                   " LEFT JOIN customers c ON c.id = o.customer + 1 ORDER BY o.id"));

    // Without a read being required, preparing is enough to learn where a field will be. The table
    // stays closed, which the last check of the loop relies on.
    REQUIRE(DBDefPrepareRead(shop.database, {.readRequired = false}) == 0);
    DBFieldPosition position;
    REQUIRE(DBDefGetFieldPosition(shop.database, shop.field("Formulas.year"), position) == 0);
    CHECK(position == DBFieldPosition{.number = 0, .offset = 1, .flat = true});
    CHECK_FALSE(shop.physical("orders").IsOpen());
  }
}

// The region is used second in the first pass and first in the second. The bool serves as the
// index, so its position lands in places[0] and then in places[1], and the two have to be equal.
TEST_CASE("a document's columns have the same places, whichever was used first") {
  DBFieldPosition places[2];
  for (const bool reversed : {false, true}) {
    DocumentShop shop;
    shop.add("orders", Place::Sqlite);
    shop.use(reversed ? "orders.region orders.id" : "orders.id orders.region");
    REQUIRE(DBDefPrepareRead(shop.database) == 0);
    REQUIRE(DBDefGetFieldPosition(shop.database, shop.field("orders.region"), places[reversed]) == 0);
  }
  CHECK(places[0] == places[1]);
}

TEST_CASE("a key may be as long as its field") {
  const TestFolder folder;
  // With the digit appended a key has 251 characters, and the two keys of b differ in the last one
  // alone. A comparison that stopped after 250 would join the row of a to both rows of b and give
  // a second row, "1|...".
  const std::string name(250, 'x');
  SqliteDatabase(folder / "a.db")
      .execute("CREATE TABLE a(k varchar(255)); INSERT INTO a VALUES ('" + name + "2')");
  SqliteDatabase(folder / "b.db")
      .execute("CREATE TABLE b(k varchar(255), n smallint); INSERT INTO b VALUES ('" + name + "1', 1), ('" +
               name + "2', 2)");
  DocumentShop shop;
  shop.add("a", sqliteLogOn(folder / "a.db"));
  shop.add("b", sqliteLogOn(folder / "b.db"));
  shop.link({"a.k", "b.k"});
  shop.use("b.n a.k");
  CHECK(shop.rows() == Rows{"2|" + name + "2"});
}

// Both long texts begin with "The k", which is as much as the varchar(5) of the first description
// holds. Comparing at that width would find row 1 as well as row 2.
TEST_CASE("a link compares whole texts where a column has been widened since a document described it") {
  const TestFolder folder;
  SqliteDatabase(folder / "a.db")
      .execute("CREATE TABLE a(k varchar(60)); INSERT INTO a VALUES ('The kingdom of Holland and Friesland 2')");
  SqliteDatabase(folder / "b.db").execute("CREATE TABLE b(k varchar(5), n smallint)");
  DocumentShop shop;
  shop.add("a", sqliteLogOn(folder / "a.db"));
  shop.add("b", sqliteLogOn(folder / "b.db"));
  shop.link({"a.k", "b.k"});
  shop.use("b.n a.k");
  // The table is replaced after the link and the fields have been set up, so the document still
  // has the old width of k when the read starts. Creating the wide table at once would test
  // nothing.
  SqliteDatabase(folder / "b.db")
      .execute("DROP TABLE b; CREATE TABLE b(k varchar(60), n smallint);"
               "INSERT INTO b VALUES ('The kingdom of Holland and Friesland 1', 1),"
               " ('The kingdom of Holland and Friesland 2', 2)");
  CHECK(shop.rows() == Rows{"2|The kingdom of Holland and Friesland 2"});
}

// The document shows the table orders as "Sales". The request is made once with the shown names
// and once with the physical ones, and both must narrow the read to the same rows.
TEST_CASE(
    "a request narrows what drives a document's read, under the document's names or the physical ones") {
  for (const Place place : {Place::XBase, Place::Sqlite}) {
    for (const char* table : {"Sales", "orders"}) {
      DocumentShop shop;
      shop.add("orders", place, "Sales");
      shop.use("Sales.id");
      const DictField& id = shop.shown("Sales.id");
      // The table's name and the field's name have to come from the same side, shown or physical.
      // The std::string makes this a comparison of texts; two const char* would be compared as
      // pointers.
      const std::string name = table == std::string("Sales") ? "id" : id.GetPhysicalField()->GetName();
      // The lower end is included and the upper one is not, so 11 to 13 leaves the ids 11 and 12.
      const RangeElement range = {wholeValueFor(id, 11), wholeValueFor(id, 13), true, false};
      REQUIRE(DBDefDescribeRead(
                  shop.database,
                  {.ranges = {{table, name, id.GetValueType(), id.GetLength(), true, {range}}}}) == 0);
      CHECK(shop.rows() == Rows{"11", "12"});
    }
  }
}

TEST_CASE("an index of a document's driving file serves the order, but not one that spans two tables") {
  DocumentShop shop;
  shop.add("calls", Place::XBase);
  shop.add("customers", Place::XBase);
  shop.link({"calls.customer", "customers.id"});
  shop.use("calls.topic customers.name");
  const DBSortField topic = {shop.field("calls.topic")}, name = {shop.field("customers.name")};
  // Starts as true, so that a call that succeeds without writing its answer fails the first check
  // below.
  bool served = true;
  // None of the three can be served: the first spans both tables, the second sorts by the table
  // that is looked up, and the third wants the topics descending.
  for (const auto& order : {std::vector{topic, name}, {name}, {{topic.field, true}}}) {
    DBDefSetTableOrder(shop.database, order, true);
    CHECK(DBDefCheckIndexUse(shop.database, DBSortDemand::AllFields, served) == 0);
    CHECK_FALSE(served);
  }
  // The topic alone, ascending, belongs to the driving file. The rows are then compared without
  // sorting either side, so their order is tested too.
  DBDefSetTableOrder(shop.database, {topic}, true);
  CHECK(DBDefCheckIndexUse(shop.database, DBSortDemand::AllFields, served) == 0);
  CHECK(served);
  CHECK(shop.rows() ==
        shopQuery("SELECT topic, name FROM calls JOIN customers ON id = customer ORDER BY topic"));
}

TEST_CASE("a request is sorted by what drives a document's read, but never by one of its formulas") {
  for (const Place place : {Place::XBase, Place::Sqlite, Place::Postgres}) {
    DocumentShop shop;
    shop.add("customers", place, "Clients");
    shop.addFormula("minus", "-{customers.id}");
    // The dictionary's name for the field now differs from the column's, which stays "id" in the
    // expected query. The sort below is asked for under the new name.
    shop.shown("Clients.id").SetName("number");
    shop.use("Clients.number");
    const bool descending = place != Place::XBase;  // The file's index ascends.
    REQUIRE(shop.definition.DescribeRead({.sorts = {{{"Clients", "number"}, descending}}}) == 0);
    CHECK(documentServerCan(shop, SQLCapability::Sorts));
    // Neither side is sorted here, since the order of the rows is what is being tested.
    CHECK(shop.rows() ==
          shopQuery(std::string("SELECT id FROM customers ORDER BY id") + (descending ? " DESC" : "")));

    // The same sort turned round, but written as a formula over the id. The server is then no
    // longer said to sort.
    REQUIRE(shop.definition.DescribeRead({.sorts = {{{"Formulas", "minus"}}}}) == 0);
    CHECK_FALSE(documentServerCan(shop, SQLCapability::Sorts));
  }
}

TEST_CASE("the server selects by a document's texts, and sums its groups up") {
  for (const Place place : {Place::Sqlite, Place::Postgres}) {
    DocumentShop shop;
    shop.add("orders", place, "Sales");
    shop.addFormula("next", "{orders.customer} + 1");
    shop.shown("Sales.region").SetName("area");
    shop.use("Sales.customer");
    // Takes a region from the data instead of fixing one. Used as both ends of a range with both
    // ends included, it selects exactly that text.
    const std::string region = shopQuery("SELECT min(region) FROM orders").at(0);
    const RangeElement only = {ValueBytes::OfText(region), ValueBytes::OfText(region), true, true};
    ReadRequest request = {.groups = {{"Sales", "customer"}},
                           .summaries = {{{"Sales", "id"}, vrSTSum}},
                           .ranges = {{"Sales", "area", FieldType::String, 21, true, {only}}}};
    REQUIRE(shop.definition.DescribeRead(request) == 0);
    CHECK(documentServerCan(shop, SQLCapability::Selects));
    REQUIRE(shop.definition.PrepareRead() == 0);
    // From here a row of the read stands for one customer and not for one order. Without this the
    // sums read below would have no meaning.
    REQUIRE(shop.definition.DeliversGroups());
    DBFieldPosition sum;
    REQUIRE(shop.definition.FindReadSummary(0, sum) == 0);
    Rows rows;
    std::string row;
    // The row's text has the customer; the sum is taken from the record at the offset found above
    // and divided by kNumberScale to get the plain number. An error ends the loop like the last
    // row does, and then shows up as missing rows in the comparison.
    for (bool got = true; shop.next(row, got) == 0 && got;)
      rows.push_back(row + "|" +
                     std::to_string(int(valueAs<double>(&shop.record[sum.offset]) / kNumberScale)));
    // No order was asked for, so the groups may come in any sequence and both sides are sorted.
    CHECK(sorted(rows) == sorted(shopQuery("SELECT customer, sum(id) FROM orders WHERE region = '" + region +
                                           "' GROUP BY customer")));
    shop.definition.EndRead();

    // Summing up a formula takes the grouping away from the server. The read then gives one row
    // for each order of the region, so a customer with several orders is repeated, but the range
    // still holds.
    request.summaries[0].of = {"Formulas", "next"};
    REQUIRE(shop.definition.DescribeRead(request) == 0);
    CHECK_FALSE(documentServerCan(shop, SQLCapability::Selects));
    CHECK(sorted(shop.rows()) ==
          sorted(shopQuery("SELECT customer FROM orders WHERE region = '" + region + "'")));
  }
}

TEST_CASE("a document's read outlasts a lost connection, and asks nobody for a password") {
  const SampleDatabase sample(BackEnd::Postgres, "CREATE TABLE t(n int); INSERT INTO t VALUES (7)");
  DocumentShop shop;
  DBServerLogOn logOn = postgresLogOn(sample.server());
  shop.add("t", logOn);
  auto& table = dynamic_cast<DBServerTableSource&>(shop.physical("t"));
  shop.use("t.n");
  CHECK(shop.rows() == Rows{"7"});
  // This cuts the connection that the first read used, so the second can deliver its row only by
  // connecting again without help from the test.
  sample.postgres().killConnections();
  CHECK(shop.rows() == Rows{"7"});

  // The session goes first, so that the next read has to log on and meets the wrong password. An
  // open session could hide it.
  DBDropLostSession(table.GetSession());
  logOn.password = "wrong";
  table.SetLogOn(logOn);
  CHECK(shop.definition.PrepareRead() == error::serverNotOpened);
  // The test has scripted no dialog, so a prompt for the password would be reported here.
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("who reads through a dictionary can serve windows while its server is busy with a row") {
  // Each of the three rows sleeps for 0.2 seconds, so the read takes at least 0.6. The 0 * i adds
  // no time but ties the sleep to the row, and the test for null lets the row through.
  const SampleDatabase sample(
      BackEnd::Postgres,
      "CREATE VIEW t AS SELECT i AS n FROM generate_series(1, 3) i WHERE pg_sleep(0.2 + 0 * i) IS NOT NULL");
  DocumentShop shop;
  shop.add("t", postgresLogOn(sample.server()));
  shop.use("t.n");
  CHECK(shop.rows() == Rows{"1", "2", "3"});
  // More turns than there are rows: some must have been given while a row was still awaited.
  CHECK(shop.turns > 3);
}

TEST_CASE("the definition lists, replaces and removes a document's links") {
  DocumentShop shop;
  shop.add("orders", Place::XBase);
  shop.add("customers", Place::XBase);
  shop.link({"orders.customer", "customers.id"});
  const DictDocument& document = shop.document();
  DBLinkInfo link;
  REQUIRE(shop.definition.GetLinkCount() == 1);
  REQUIRE(shop.definition.GetLinkInfo(0, link) == 0);
  // Tables and fields are given by their positions, counted from 0: field 1 of orders is customer,
  // and field 0 of customers is id.
  CHECK(link == DBLinkInfo{.fromTable = 0, .toTable = 1, .fromFields = {1}, .toFields = {0}, .index = 0});

  DBLinkInfo changed = link;
  // There is no field 99 in customers. The refused link must not disturb the present one, which is
  // still the single link after the next call.
  changed.toFields = {99};
  CHECK(shop.definition.AddLink(changed) == error::fieldsNotLinked);
  changed.toFields = link.toFields;
  // A link between the same tables and fields replaces the one that is there, so the count stays
  // at 1 and only the kind of look-up differs.
  changed.lookupType = DBLookupType::Series;
  REQUIRE(shop.definition.AddLink(changed) == 0);
  REQUIRE(shop.definition.GetLinkCount() == 1);
  REQUIRE(shop.definition.GetLinkInfo(0, link) == 0);
  CHECK(link == changed);

  shop.use("orders.id customers.name");
  REQUIRE(shop.definition.PrepareRead() == 0);
  // Links are fixed while a read is prepared. The same call succeeds as soon as the read has
  // ended.
  CHECK(shop.definition.RemoveLink(0, 1) == error::databaseAlreadyRead);
  shop.definition.EndRead();
  CHECK(shop.definition.RemoveLink(0, 1) == 0);
  CHECK(document.GetLinkCount() == 0);
}

TEST_CASE("the server computes expressions behind a document's fields") {
  DocumentShop shop;
  shop.add("orders", Place::Sqlite);
  shop.add("customers", Place::Sqlite);
  shop.link({"orders.customer", "customers.id", SQLJoinType::LeftOuter});
  shop.use("orders.id customers.name");
  REQUIRE(DBDefDescribeRead(shop.database,
                            {.expressions = {{"region", "customers.region", FieldType::String, 9},
                                             {"twice", "orders.id * 2", FieldType::Int32s, 4}}}) == 0);
  REQUIRE(DBDefPrepareRead(shop.database) == 0);
  DBFieldPosition region, twice;
  // An expression belongs to no table, so it is found with an empty table name and the name it was
  // given in the request.
  REQUIRE(DBDefFindReadField(shop.database, {"", "region"}, region) == 0);
  REQUIRE(DBDefFindReadField(shop.database, {"", "twice"}, twice) == 0);
  Rows rows;
  std::string row;
  // HasValueIn prints as 1 or 0, which is what NOTNULL gives in the expected query; it is 0 for an
  // order without a customer. Twice was asked for as a 32-bit integer and is read as one, so order
  // 11 gives 22.
  for (bool got = true; shop.next(row, got) == 0 && got;)
    rows.push_back(row + "|" + std::to_string(region.HasValueIn(shop.record)) + "|" +
                   std::to_string(valueAs<int32_t>(&shop.record[twice.offset])));
  CHECK(DBDefGetRecordCounter(shop.database) == 6);
  CHECK(sorted(rows) == sorted(shopQuery("SELECT o.id, name, c.region NOTNULL, o.id * 2 FROM orders o"
                                         " LEFT JOIN customers c ON c.id = o.customer")));
}

// The driving file can be opened and the looked-up one cannot, so the failure comes with something
// already open that has to be closed again.
TEST_CASE("a document's read that fails leaves nothing open, and a second one leaves the first alone") {
  DocumentShop shop;
  shop.add("orders", Place::XBase);
  shop.add("customers", Place::XBase);
  shop.link({"orders.customer", "customers.id"});
  shop.use("orders.id customers.name");
  DBTableSource &orders = shop.physical("orders"), &customers = shop.physical("customers");
  // The load is paired with a release, so that asking leaves the count as it was and results from
  // before and after the failure can be compared.
  const auto countLoads = [&] {
    REQUIRE(customers.LoadFieldsAndIndexes() == 0);
    return customers.ReleaseFieldsAndIndexes();
  };
  const Rows all = shop.rows();
  const uint32_t loads = countLoads();

  customers.SetLocation("missing.dbf", shopFolder().path);
  CHECK(DBDefPrepareRead(shop.database) != 0);
  CHECK_FALSE(orders.IsOpen());
  CHECK_FALSE(orders.GetField(0).flat.selected);
  CHECK(countLoads() == loads);  // The link is closed too.
  customers.SetLocation("customers.dbf", shopFolder().path);

  // This second database shares the document, and with it the state of the running read. It is
  // refused, and the first must still deliver its first row.
  LinkedTables other;
  REQUIRE(other.database.SetDocument(&shop.document()) == 0);
  other.use("orders.region");
  REQUIRE(DBDefPrepareRead(shop.database) == 0);
  CHECK(DBDefPrepareRead(other.database) == error::databaseAlreadyRead);
  std::string row;
  bool got = false;
  CHECK(shop.next(row, got) == 0);
  CHECK(row == all[0]);
  DBDefEndRead(shop.database);

  // With no index on its far side the link cannot look anything up, and preparing fails before a
  // row is read.
  dynamic_cast<DictStoredLink&>(shop.document().GetLink(0)).SetToIndexes({});
  CHECK(DBDefPrepareRead(shop.database) == error::linkIndexMissing);
}

TEST_CASE("values are looked for while a report reads through a dictionary") {
  for (const Place place : {Place::Sqlite, Place::Postgres, Place::XBase}) {
    CAPTURE(placeName(place));
    DocumentShop shop;
    shop.add("orders", place);
    shop.add("customers", place);
    shop.addFormula("label", "{customers.name} + '!'");
    shop.link({"orders.customer", "customers.id"});
    shop.use("orders.id customers.name Formulas.label");
    const Rows all = shop.rows();
    REQUIRE(DBDefPrepareRead(shop.database) == 0);
    // One empty row is there for the first call of next to fill; the loop further down appends the
    // others.
    Rows rows(1), names;
    bool got = false, sawAll = false;
    REQUIRE(shop.next(rows[0], got) == 0);
    const auto note = [&](const ValueBytes& name) {
      if (!name.IsNull()) names.emplace_back(valueText(name.data()));
      return true;
    };
    // The values are looked for between the first row and the second. Had this moved the report's
    // own position in customers or ended its read, the rows gathered afterwards would differ from
    // those of the undisturbed read.
    CHECK(DBBrowseValues(shop.database, shop.field("customers.name"), 99, note, sawAll) == 0);
    // A missing name may come as null or as an empty text. The note skips the one and this line
    // the other, just as name <> '' drops both in the query.
    std::erase(names, "");
    CHECK(sorted(names) == sorted(shopQuery("SELECT name FROM customers WHERE name <> ''")));
    for (std::string row; !shop.next(row, got) && got;) rows.push_back(row);
    CHECK(rows == all);
  }
}

TEST_CASE("a document's field is stored by its ids, and is remembered when the dictionary is gone") {
  DocumentShop shop;
  shop.add("orders", Place::Sqlite, "Sales");
  DictField& region = shop.shown("Sales.region");
  const DBFieldHandle handle = shop.field("Sales.region");
  CHECK(shop.field("Sales:region") == handle);
  DBColumnInfo column;
  REQUIRE(DBDefDescribeField(shop.database, handle, column) == 0);
  CHECK(column.tableAlias + " " + column.serverTable + " " + column.serverName == "Sales orders region");
  // A host object supplies the values to browse, so the query below answers "N" alone whatever
  // regions the table has.
  TestHostObject described;
  described.add("browseValues", {{"text", "N"}});
  REQUIRE(dynamic_cast<DictStoredField&>(region).LoadBrowseValuesFromHost(described) == 0);
  CHECK(DBDefGetQueryFieldValues(shop.database, handle) == std::vector{ValueBytes::OfText("N")});
  CHECK_FALSE(region.IsInUse());
  shop.use(handle);
  CHECK(region.IsInUse());
  CHECK(DBDefAnyServerFieldUsed(shop.database));

  DBObjectKey key;
  REQUIRE(DBDefGetObjectKindAndDescriptor(shop.database, handle, key) == 0);
  CHECK(key.kind == DBObjectKind(0x102C));
  std::string descriptor;
  // The expected descriptor is the table's id, the field's id and the shown name, filled up to 136
  // characters with zero characters by resize.
  appendNumber(descriptor, region.GetTable()->GetID());
  appendNumber(descriptor, region.GetID());
  descriptor += "Sales.region";
  descriptor.resize(136);
  CHECK(key.descriptor == descriptor);
  // Renamed after the key was made, so the name in the key no longer fits. The field can be found
  // only by its ids.
  region.SetName("area");
  DBFieldHandle found = kNoFieldHandle;
  REQUIRE(DBDefResolveObject(shop.database, key, found) == 0);
  CHECK(DBDocumentFieldOf(shop.database, found) == &region);
  CHECK(DBDefResolveObject(shop.database, {key.kind, "short"}, found) == error::notSupported);

  // This database has no document, just a remembered reference with the same ids. The key resolves
  // to it and the field can be described from it, but a read finds no table behind it.
  DBOpenedDatabase without;
  without.infoFieldRefs = {
      {"Sales.region", region.GetTable()->GetID(), region.GetID(), FieldType::String, 21}};
  REQUIRE(DBDefResolveObject(without, key, found) == 0);
  REQUIRE(DBDefDescribeField(without, found, column) == 0);
  CHECK(column.tableAlias + " " + column.name + " " + std::to_string(column.length) == "Sales region 21");
  CHECK(DBDefPrepareRead(without) == error::databaseFileNotFound);
}

TEST_CASE("handles move to another document with their uses, and the listener hears what it lacks") {
  // The new dictionary has orders but no items, and calls one field "article" that the old one
  // calls "item". So the three handles meet the same name, a changed name and no field.
  DictionaryMaker next;
  next.addFile("orders", shopFolder() / "orders.dbf");
  next.addView("Next", {next.allOf("orders")});
  const auto catalog = next.writeAndOpen();
  DictDocument& document = *catalog->GetDocument();
  document.FindFieldByQualifiedName("orders.item")->SetName("article");
  DocumentShop shop;
  shop.add("orders", Place::XBase);
  shop.add("items", Place::XBase);
  shop.use("orders.id orders.item");
  const DBFieldHandle price = shop.field("items.price");
  const Rows before = shop.rows();

  NotedChanges changes;
  shop.database.listener = &changes;
  shop.database.options.morePrintEngineErrorMessages = true;
  shop.database.location = "shop.dct";
  REQUIRE(shop.database.SetDocument(&document) == 0);
  // The answer has to be scripted before the check, which puts up the message about the missing
  // field.
  DialogScript::answer("not found in dictionary \"shop.dct\"", IDOK);
  CHECK(shop.database.CheckDocumentFields() == 0);
  CHECK(DialogScript::failures() == "");
  // Only items.price is noted, with both halves empty. The exchange empties the notes, so that the
  // next comparison sees those of the remapping alone.
  CHECK(std::exchange(changes.notes, {}) == Rows{">"});

  CHECK(shop.database.RemapDocumentFields() == 0);
  CHECK(changes.notes == Rows{"id>id", "item>article", ">"});
  // The use has moved with the handle: the old document's field is free, the new one's is in use,
  // and the rows are the same as before.
  CHECK_FALSE(shop.shown("orders.item").IsInUse());
  CHECK(document.FindFieldByQualifiedName("orders.article")->IsInUse());
  CHECK(shop.rows() == before);

  // The price found no counterpart in the new document, and now its old table goes as well. A read
  // that needs it is refused.
  shop.catalog->GetView(0).RemoveTable(*shop.shown("items.price").GetTable());
  shop.use(price);
  CHECK(DBDefPrepareRead(shop.database) == error::dictionaryFieldNotFound);
}

TEST_CASE("a document's links come as working forms, which make the same links again") {
  DocumentShop shop;
  shop.add("customers", Place::XBase);
  shop.add("orders", Place::XBase);
  shop.link({.from = "orders.customer", .to = "customers.id", .lookup = DBLookupType::Series});
  DictDocument& document = shop.document();
  // The caller owns the working forms, so they outlast the links that are cleared next and can
  // make them again.
  std::vector<std::unique_ptr<DBTableLink>> links;
  REQUIRE(DBDefBuildQueryLinks(shop.database, links) == 0);
  DBDefClearQueryLinks(shop.database);
  CHECK(document.GetLinkCount() == 0);
  REQUIRE(links.size() == 1);
  CHECK(links[0]->fromFields.at(0)->GetName() == "CUSTOMER");
  CHECK(links[0]->toFields.at(0)->GetName() == "ID");
  REQUIRE(links[0]->Apply());
  REQUIRE(document.GetLinkCount() == 1);
  const DictLink& now = document.GetLink(0);
  // The same field object and not just an equal name: the link made again points at what the
  // working form holds.
  CHECK(now.GetFromFieldArray()[0] == links[0]->fromFields[0]);
  CHECK(now.GetToIndexArray()[0]->GetDescription() == "ID");
  CHECK(now.GetLookupType() == DBLookupType::Series);
}

TEST_CASE("a database with a document is not converted to another driver") {
  DocumentShop shop;
  // Called for its effect alone: the database must have its document before another driver is
  // asked for.
  shop.document();
  shop.addFile("orders", shopFolder() / "orders.dbf");
  // The request for the SQL driver is dropped at each stage: nothing is pending, no choices are
  // offered, applying reports false, and the table keeps its driver.
  DBOptionsSetNamedValue(shop.database, true, kSqlDriver);
  CHECK_FALSE(DBDefIsDriverChangePending(shop.database));
  CHECK(DBDefListDriverChoices(shop.database).offers.empty());
  CHECK_FALSE(DBOptionsApply(shop.database));
  CHECK(shop.table("orders").driverName == kXBaseDriver);
}
