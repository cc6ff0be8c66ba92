/*
 * Checks what a client may do to the tables and links of a report through automation, and which
 * status a refused call returns. Chosen sets up a SQLite database, a report and named access to
 * its collections; the cases call members by name, change rows directly in the database and
 * compare what the report then reads. Positions count from 1, and the tables behind a deleted one
 * move down, so the order of calls decides which table a number means. Several cases read rows
 * before the change under test, since a report that already holds records must notice it too.
 */
#include "automation/database/database_proxy.h"
#include "automation/fields/field_collections.h"
#include "client_shop.h"
#include "formula/field_names.h"
#include "framework/objects/automation_error.h"
#include "framework/options/options_store.h"
#include "platform/com/live_objects.h"
#include "platform/window/script.h"
#include "report/bands/layout_edits.h"
#include "report/definition/change.h"
#include "report/fields/bursting_field.h"
#include "support/saved_report.h"

using namespace vr;

namespace {

constexpr char kTables[] =
    "CREATE TABLE customers(id integer PRIMARY KEY, name varchar(20));"
    "CREATE TABLE orders(id integer PRIMARY KEY, customer integer, amount numeric(8, 2));";

struct Chosen {
  // The order of these members matters: shop takes its document from report, and links comes from
  // shop. Destruction runs backwards, so the report goes before the database file that it reads.
  SampleDatabase file{BackEnd::Sqlite, kTables};
  TestReport report;
  ClientTables shop{report.document()};
  NamedClient links{shop.database("Links")};
  NamedClient client{static_cast<IDispatch*>(report.document().GetInterface(IDispatch::iid, false))};

  Chosen() {
    // This order makes orders table 1 and customers table 2, the numbers on which the cases rely.
    for (const char* table : {"orders", "customers"}) REQUIRE(shop.add(table, file) == S_OK);
  }
  // Links a table to the one right after it, so fromTable must not be the last. With the default,
  // link(2, 1) joins orders.customer to customers.id. The outer join keeps an order that has no
  // customer.
  HRESULT link(const Variant& from, const Variant& to, int32_t fromTable = 1) const {
    return links.call("Add", {shop.table(fromTable).get(), shop.table(fromTable + 1).get(), from, to,
                              int32_t(vrJTLeftOuter), int32_t(vrLTLookupParallel), false, int16_t(-1)});
  }
};

// Packs the items into a one-dimensional array of variants with lower bound 1, the form in which
// several fields are handed over in one argument.
Variant listOf(std::initializer_list<Variant> items) {
  const SAFEARRAYBOUND bounds = {uint32_t(items.size()), 1};
  Variant list;
  list.parray = SafeArrayCreate(VT_VARIANT, 1, &bounds);
  list.vt = VT_ARRAY | VT_VARIANT;
  int32_t place = 0;
  // The index is raised before use because the array starts at 1: two items go to 1 and 2.
  // SafeArrayPutElement copies each item, so the list does not depend on the initializer.
  for (const Variant& item : items) REQUIRE(SafeArrayPutElement(list.parray, &++place, &item) == S_OK);
  return list;
}

// Joins the names with single blanks in the order of the collection, so a comparison with its
// result checks order and number as well. An empty collection gives an empty text.
std::string namesOf(const Variant& fields) {
  const NamedClient list(fields);
  std::string names;
  for (int32_t i = 1; i <= list("Count").lVal; ++i)
    names += (i > 1 ? " " : "") + NamedClient(list("Item", {i}))("Name").text();
  return names;
}

}  // namespace

TEST_CASE("A client names tables, and removes those that nothing needs") {
  const Chosen chosen;
  const NamedClient& tables = chosen.shop.tables;
  const NamedClient orders = chosen.shop.table(1);
  CHECK(namesOf(orders("Fields")) == "{orders.id} {orders.customer} {orders.amount}");
  CHECK(orders("DatabaseType").lVal == vrSQLDatabase);
  CHECK(orders("LogOnServerName").text() == chosen.file.server());
  // Table 2 is called customers; a name that differs from it only in letter case counts as taken.
  CHECK(orders.put("Name", "Customers") == automationStatus(error::aliasExists));
  // The limit holds for table name, dot and column name together. The longest column is customer,
  // so 9 characters are set aside for \".customer\"; one more letter in the table's name exceeds
  // the limit.
  const std::string longest(kMostReferenceCharacters - strlen(".customer"), 'a');
  const std::string tooLong = longest + "a";
  // A closing brace or a line break would end a reference early, and signs such as % and ? begin
  // references of other kinds, as in {%Up}.
  for (const char* unreadable :
       {"a}b", "two\nlines", "@a", "#a", "?a", "%a", tooLong.c_str()})  // in a formula
    CHECK(orders.put("Name", unreadable) == automationStatus(error::invalidName));
  CHECK(orders.put("Name", longest) == S_OK);
  CHECK(orders.put("Location", "") == E_INVALIDARG);
  CHECK(orders.put("Name", "sales") == S_OK);
  CHECK(chosen.report.sent(ChangeTableName));
  CHECK(namesOf(orders("Fields")) == "{sales.id} {sales.customer} {sales.amount}");

  const NamedClient fields(orders("Fields"));
  CHECK(NamedClient(fields("GetItemByName", {"amount"}))("Name").text() == "{sales.amount}");
  // Unlike the names of tables above, the name of a column is compared with its letter case.
  CHECK(fields.call("GetItemByName", {"Amount"}) == automationStatus(error::invalidName));
  CHECK(tables.call("Item", {3}) == DISP_E_BADINDEX);
  {
    // While this reference lives the field counts as used, which is enough to block the deletion.
    // The block ends it, so the same call succeeds right after.
    const FieldReference shown(nullptr, &chosen.report.field("sales.amount"));
    CHECK(tables.call("Delete", {1}) == automationStatus(error::tableInUse));
  }
  CHECK(tables.call("Delete", {1}) == S_OK);
  CHECK(orders("Name").text() == "customers");  // It stands for a position.
}

TEST_CASE("No table gets a name by which one of its columns is called like another table's") {
  const SampleDatabase file{BackEnd::Sqlite, "CREATE TABLE a(\"b.c\" integer); CREATE TABLE z(C integer);"};
  TestReport report;
  const ClientTables shop{report.document()};
  for (const char* table : {"a", "z"}) REQUIRE(shop.add(table, file) == S_OK);
  // Table a has a column b.c, referred to as {a.b.c}. With the name a.b, column C of the second
  // table would be {a.b.C}, the same but for letter case.
  CHECK(shop.table(2).put("Name", "a.b") == automationStatus(error::aliasExists));
  CHECK(shop.table(2).put("Name", "a.d") == S_OK);
  // A dot in the name is no obstacle by itself: {a.d.b.b.c} and {a.d.C} remain different.
  CHECK(shop.table(1).put("Name", "a.d.b") == S_OK);
}

// Each subcase makes the report need customers in its own way, runs it, sees the deletion refused
// and then takes the need away. The shared deletion at the end fails if some use is left behind.
TEST_CASE("A table can go after a run that has read it, but not while the report needs it") {
  Chosen chosen;
  RDReportDefinition& report = chosen.report.definition();
  chosen.file.execute("INSERT INTO customers VALUES (1, 'Ana')");
  // With orders gone, customers moves up to position 1, which is the table that the later
  // deletions mean.
  REQUIRE(chosen.shop.tables.call("Delete", {1}) == S_OK);
  SUBCASE("for a group") {
    chosen.report.addGroup(chosen.report.field("customers.name"));
    CHECK(chosen.shop.rows({"customers.id"}) == TextRows{{"1"}});
    CHECK(chosen.shop.tables.call("Delete", {1}) == automationStatus(error::tableInUse));
    report.DeleteGroupAreaPair(*report.GetGroupAreaPair(0), true);
  }
  SUBCASE("for a field that it shows") {
    RDReportObject& shown = showField(chosen.report.details(), chosen.report.field("customers.name"));
    CHECK(chosen.shop.rows({"customers.name"}) == TextRows{{"Ana"}});
    // Changes the row behind the report's back: a new query would give Eva, so Ana below shows
    // that the refusal did not cost the report its records.
    chosen.file.execute("UPDATE customers SET name = 'Eva'");
    CHECK(chosen.shop.tables.call("Delete", {1}) == automationStatus(error::tableInUse));
    CHECK(chosen.shop.rows({"customers.name"}) == TextRows{{"Ana"}});  // The data are still there.
    must(RemoveObject(report, shown));
  }
  SUBCASE("for what only an older report has") {
    auto made = std::make_unique<RDBurstingField>();
    // Taken before the pointer is moved into the report, because made no longer leads to the
    // object afterwards.
    RDBurstingField& bursting = *made;
    report.AddBurstingField(std::move(made));
    RDFormulaFieldDefinition& search = *report.GetRecordSearchFormula();
    // Shared by both nested subcases; it expects that the use of customers.name has been set up
    // and leaves it to the caller to end that use.
    auto isRefused = [&] {
      CHECK(chosen.shop.rows({"customers.name"}) == TextRows{{"Ana"}});
      chosen.file.execute("UPDATE customers SET name = 'Eva'");
      CHECK(chosen.shop.tables.call("Delete", {1}) == automationStatus(error::tableInUse));
      CHECK(chosen.shop.rows({"customers.name"}) == TextRows{{"Ana"}});
    };
    SUBCASE("a bursting field") {
      bursting.SetField(&chosen.report.field("customers.name"));
      isRefused();
      bursting.SetField(nullptr);
    }
    SUBCASE("a search") {
      must(report.SetSelectionFormula(search, "{customers.name} = 'Ana'", FLSyntax::Vantrel));
      isRefused();
      must(report.SetSelectionFormula(search, "", FLSyntax::Vantrel));
    }
  }
  CHECK(chosen.shop.tables.call("Delete", {1}) == S_OK);
}

TEST_CASE("A report that has been run selects distinct records as soon as a client says so") {
  const Chosen chosen;
  // The orders differ only in id, which is not read. Distinct selection therefore turns the two
  // rows with 7 into one.
  chosen.file.execute("INSERT INTO orders VALUES (1, 7, 5), (2, 7, 5)");
  CHECK(chosen.shop.rows({"orders.customer"}) == TextRows{{"7"}, {"7"}});
  CHECK(chosen.client.put("EnableSelectDistinctRecords", true) == S_OK);
  CHECK(chosen.report.sent(ChangeDatabaseOptions));
  CHECK(chosen.shop.rows({"orders.customer"}) == TextRows{{"7"}});
}

TEST_CASE("A report that has been run joins its tables anew when a client links them otherwise") {
  const Chosen chosen;
  chosen.file.execute(
      "INSERT INTO orders VALUES (1, 2, 5); INSERT INTO customers VALUES (1, 'Ana'), (2, 'Bo')");
  // Order 1 has customer 2. Linked by its customer it finds Bo, linked by its id it finds Ana, so
  // the name tells which link the query used.
  const auto names = [&] {
    return chosen.shop.rows({"orders.id", "customers.name"});
  };
  REQUIRE(chosen.link(2, 1) == S_OK);
  CHECK(names() == TextRows{{"1", "Bo"}});
  CHECK(chosen.links.call("Delete", {1}) == S_OK);
  CHECK(chosen.link(1, 1) == S_OK);
  CHECK(names() == TextRows{{"1", "Ana"}});
}

TEST_CASE("A report that has been run reads anew when the table goes through which others were linked") {
  const Chosen chosen;
  chosen.file.execute(
      "CREATE TABLE towns(id integer PRIMARY KEY, name varchar(20));"
      "INSERT INTO towns VALUES (1, 'Bonn'), (2, 'Ulm');"
      "INSERT INTO customers VALUES (2, 'Bo'); INSERT INTO orders VALUES (1, 2, 5)");
  REQUIRE(chosen.shop.add("towns", chosen.file) == S_OK);
  REQUIRE(chosen.link(2, 1) == S_OK);
  // Goes on from table 2: order 1 leads to customer 2 and that id to town 2, which is Ulm.
  REQUIRE(chosen.link(1, 1, 2) == S_OK);
  const auto towns = [&] {
    return chosen.shop.rows({"orders.id", "towns.name"});
  };
  CHECK(towns() == TextRows{{"1", "Ulm"}});
  CHECK(chosen.shop.tables.call("Delete", {2}) == S_OK);
  // Queued beforehand because the message appears while the rows are read. Without customers
  // nothing ties the towns to the orders, so the order stays and its town is empty.
  DialogScript::answer("Fields in the report from the file \"towns\" cannot be linked.", IDOK);
  CHECK(towns() == TextRows{{"1", ""}});
}

TEST_CASE("Columns that a client links one by one are one key; one that is linked again is the whole key") {
  const Chosen chosen;
  chosen.file.execute(
      "CREATE TABLE wanted(town int, item int); INSERT INTO wanted VALUES (1, 1), (1, 2), (2, 1);"
      "CREATE TABLE stock(town int, item int, pieces int);"
      "INSERT INTO stock VALUES (1, 1, 11), (1, 2, 12), (2, 1, 21)");
  while (chosen.shop.tables("Count").lVal) REQUIRE(chosen.shop.tables.call("Delete", {1}) == S_OK);
  for (const char* table : {"wanted", "stock"}) REQUIRE(chosen.shop.add(table, chosen.file) == S_OK);
  // By town alone, town 1 gives 2 x 2 rows and town 2 one, so 5. By both columns each wanted row
  // finds one partner, so 3. By item alone, item 1 gives 2 x 2 and item 2 one, again 5.
  const struct {
    int32_t column;  // of both tables
    VRLinkJoinType type;
    HRESULT status;
    const char* linked;
    size_t rows;
  } kSteps[] = {
      {1, vrJTEqual, S_OK, "{wanted.town} = {stock.town}", 5},
      {2, vrJTEqual, S_OK, "{wanted.town} {wanted.item} = {stock.town} {stock.item}", 3},
      {2, vrJTLeftOuter, S_OK, "{wanted.item} = {stock.item}", 5},
      // A link has one type for all of its columns.
      {1, vrJTEqual, automationStatus(error::fieldsNotLinked), "{wanted.item} = {stock.item}", 5},
  };
  // The steps build on one another in the same report, so their order cannot change: step 3 needs
  // the key of two columns that step 2 made, and step 4 the outer join of step 3.
  for (const auto& step : kSteps) {
    CAPTURE(&step - kSteps);
    CHECK(chosen.links.call(
              "Add", {chosen.shop.table(1).get(), chosen.shop.table(2).get(), step.column, step.column,
                      int32_t(step.type), int32_t(vrLTLookupParallel), false, int16_t(-1)}) == step.status);
    // A further column joins the existing link instead of making a second one, and a refused call
    // leaves that link as it was.
    REQUIRE(chosen.links("Count").lVal == 1);
    const NamedClient link(chosen.links("Item", {1}));
    CHECK(namesOf(link("SourceFields")) + " = " + namesOf(link("DestinationFields")) == step.linked);
    CHECK(chosen.shop.rows({"wanted.item", "stock.pieces"}).size() == step.rows);
  }
}

TEST_CASE("A total of an SQL expression that nothing shows is no hindrance") {
  const Chosen chosen;
  chosen.file.execute("INSERT INTO customers VALUES (1, 'Ana')");
  REQUIRE(chosen.shop.tables.call("Delete", {1}) == S_OK);
  const auto expressions = makeKept<CMSQLExpressionFieldDefinitions>(chosen.report.document());
  const auto summaries = makeKept<CMSummaryFieldDefinitions>(chosen.report.document());
  // The expression must exist before the summary, which refers to it as {%Up}.
  REQUIRE(NamedClient(*expressions).call("Add", {"Up", "UPPER(name)"}) == S_OK);
  REQUIRE(NamedClient(*summaries).call("Add", {0, "{%Up}", int32_t(vrSTMaximum)}) == S_OK);
  CHECK(chosen.shop.rows({"customers.name"}) == TextRows{{"Ana"}});
}

TEST_CASE("Nobody is asked how the tables of a program are called") {
  // Stands before Chosen, whose constructor already adds tables. The second orders then gets a
  // number added to its name instead of a question.
  const SwitchScope asksPeople(GetDatabaseOptions().Aliases, false);
  const Chosen chosen;
  REQUIRE(chosen.shop.add("orders", chosen.file) == S_OK);
  CHECK(chosen.shop.table(3)("Name").text() == "orders_1");
}

TEST_CASE("What a client gives for a new table must fit") {
  const Chosen chosen;
  const Variant none = Variant::missing();
  const struct {
    // The lists may be kept here because kCases is initialized in place, which lets their arrays
    // live as long as it does. A copy that outlives kCases would dangle.
    std::initializer_list<Variant> arguments;
    HRESULT status;
  } kCases[] = {
      {{"orders", none, none, 3, "x2sodbc.dll", "nowhere"}, E_INVALIDARG},
      {{"orders", none, none, "1"}, DISP_E_TYPEMISMATCH},
      {{"orders", 5}, DISP_E_TYPEMISMATCH},
      {{"orders", none, none, none, "XQSADO.DLL", "s"}, DISP_E_TYPEMISMATCH},  // It wants a record set.
      {{"orders", none, none, none, none, "a server without a driver"}, E_INVALIDARG},
  };
  for (auto& c : kCases) {
    CAPTURE(&c - kCases);
    CHECK(chosen.shop.tables.call("Add", c.arguments) == c.status);
  }
  const NamedClient& database = chosen.shop.database;
  // Table 3 is asked for where there are two. The calls after it pass a number and an object as
  // the source, and neither is taken.
  CHECK(database.call("SetDataSource", {"data", none, 3}) == DISP_E_BADINDEX);
  CHECK(database.call("SetDataSource", {5}) == E_NOTIMPL);
  CHECK(
      failed(database.call("SetDataSource", {database.get()})));  // an address that the driver could not know
  CHECK(database.put("DictionaryLocation", "shop.dc5") == automationStatus(error::noDictionary));
  // None of the refused calls may have left a half-made table or removed one.
  CHECK(chosen.shop.tables("Count").lVal == 2);
}

TEST_CASE("Links name their fields by position, by name or as objects") {
  const Variant key = "{customers.id}", other = "{customers.name}";
  // Orders has three columns, so 0 and 4 lie just outside. An unknown name gets another status
  // inside a list than alone, and lists of unequal length cannot be paired.
  const struct {
    Variant from, to;
    HRESULT status;
    const char* linked;
  } kCases[] = {
      {2, 1, S_OK, "{orders.customer} = {customers.id}"},
      {"{orders.customer}", key, S_OK, "{orders.customer} = {customers.id}"},
      {listOf({2, "{orders.id}"}), listOf({key, 1}), S_OK,
       "{orders.customer} {orders.id} = {customers.id} {customers.id}"},
      {0, 1, E_INVALIDARG, ""},
      {4, 1, E_INVALIDARG, ""},
      {"{orders.none}", key, E_INVALIDARG, ""},
      {listOf({"{orders.none}"}), key, DISP_E_PARAMNOTFOUND, ""},
      {2, listOf({true}), E_INVALIDARG, ""},
      {listOf({1, 2}), 1, automationStatus(error::fieldsNotLinked), ""},
  };
  for (auto& c : kCases) {
    CAPTURE(&c - kCases);
    // Made anew for each case, because pairs that are linked one after another would grow into one
    // key.
    const Chosen chosen;
    CHECK(chosen.link(c.from, c.to) == c.status);
    // The comparison counts as 1 or 0: one link after success, none after a refusal.
    REQUIRE(chosen.links("Count").lVal == (c.status == S_OK));
    if (c.status != S_OK) continue;
    const NamedClient link(chosen.links("Item", {1}));
    CHECK(namesOf(link("SourceFields")) + " = " + namesOf(link("DestinationFields")) == c.linked);
    CHECK(chosen.links.call("Delete", {2}) == DISP_E_BADINDEX);
    CHECK(chosen.links.call("Delete", {1}) == S_OK);
    CHECK(link("JoinType").lVal == vrJTLeftOuter);  // It stays what it was.
  }
}

TEST_CASE("During a run tables and links stay as they are") {
  const Chosen chosen;
  REQUIRE(chosen.link(2, 1) == S_OK);
  // From here to EndPrintFormatting the document counts as running. Changes are refused, while
  // reading such as Count still works, so the link has to be made before.
  chosen.report.document().BeginPrintFormatting();
  CHECK(chosen.links.call("Delete", {1}) == E_ACCESSDENIED);
  CHECK(chosen.shop.tables.call("Delete", {1}) == E_ACCESSDENIED);
  CHECK(chosen.shop.table(1).put("Location", "customers") == E_ACCESSDENIED);
  CHECK(chosen.links("Count").lVal == 1);
  chosen.report.document().EndPrintFormatting();
}

TEST_CASE("A client tries whether a table can be opened") {
  const TestReport report;
  const NamedClient tables(NamedClient(report.definition().GetDatabaseDefinition())("Tables"));
  const NamedClient table(tables("Item", {1}));
  // There is one message, with the reason.
  const std::string notOpened =
      "nobody answered \"Error opening file.\r\rFile could not be opened: \"Orders\", at file location: "
      "\"Orders\"\r\rNot implemented.\"\n";
  // A table that merely fails to open is an answer, S_OK with false, not an error of the call.
  // Only the other two codes come back as failed statuses.
  const struct {
    DriverCode answer;
    HRESULT status;
    std::string told;
  } kCases[] = {{DriverCode::Ok, S_OK, ""},
                {DriverCode::Failed, S_OK, "nobody answered \"Error detected by database DLL.\"\n"},
                {DriverCode::NotImplemented, E_NOTIMPL, notOpened},
                {DriverCode::MemoryFull, E_OUTOFMEMORY, "nobody answered \"Memory full.\"\n"}};
  for (auto& c : kCases) {
    CAPTURE(int32_t(c.answer));
    report.database().server().openAnswer = c.answer;
    Variant opens;
    CHECK(table.call("TestConnectivity", {}, &opens) == c.status);
    // The result is looked at only after success; with a failed status nothing is said about it.
    if (c.status == S_OK) CHECK(bool(opens.boolVal) == (c.answer == DriverCode::Ok));
    CHECK(DialogScript::failures() == c.told);
  }
}

// The name is valid for one holding only. Holding the same object again gives a new name, so an
// old text cannot reach it by chance.
TEST_CASE("A text finds a client's object only while it is held") {
  const TestReport report;
  IUnknown& object = *report.definition().GetDatabaseDefinition().GetIDispatch(false);
  std::string name;
  {
    const LiveObject held(object);
    name = held.GetName();
    CHECK(LiveObject::Find(name).get() == &object);
    CHECK(!LiveObject::Find(name + "0"));
    CHECK(!LiveObject::Find("table"));
  }
  CHECK(!LiveObject::Find(name));
  CHECK(LiveObject(object).GetName() != name);
}
