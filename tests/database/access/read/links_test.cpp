// Linked tables through our real drivers, against statements that were written by hand.
#include "database/access/read/shop.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"

using namespace vr;

namespace {

// One set of linked tables, with the statement that must give the same rows. The columns of the
// statement stand in the same order as those in columns. A table entry such as "boss=customers"
// adds the table customers under the name boss, which links and columns then use.
struct LinkCase {
  const char* name;
  std::vector<std::string> tables;
  std::vector<TestLink> links;
  const char* columns;
  std::string select;
};

// The first table lies in one place, and all others in the second.
template <class Route>
Rows rowsOfLinkCase(const LinkCase& c, Place first, Place others) {
  Route shop;
  // Tables are told apart by their whole entry, so a second use of the first table needs a name of
  // its own to lie in the other place.
  for (const std::string& table : c.tables) shop.add(table, table == c.tables[0] ? first : others);
  for (const TestLink& link : c.links) shop.link(link);
  shop.use(c.columns);
  return shop.rows();
}

// A document over the same tables reads the same rows, in the same order.
void checkLinkCase(const LinkCase& c, Place first, Place others) {
  INFO(doctest::String(c.name), ": ", doctest::String(placeName(first)), " to ",
       doctest::String(placeName(others)));
  const Rows plain = rowsOfLinkCase<Shop>(c, first, others);
  // The statements do not ask for an order, so both sides are sorted before they are compared. The
  // comparison with the document below is not sorted, because there the order counts.
  CHECK(sorted(plain) == sorted(shopQuery(c.select)));
  CHECK(rowsOfLinkCase<DocumentShop>(c, first, others) == plain);
}

// Links each order to its customer. The words in join and comparison go only into the expected
// statement, so a caller can state that an Equal link, once it is looked up, keeps orders without
// a customer as a LEFT JOIN does.
LinkCase joinOfType(const char* name, SQLJoinType type, const std::string& join,
                    const std::string& comparison) {
  return {name,
          {"orders", "customers"},
          {{"orders.customer", "customers.id", type}},
          "orders.id customers.name",
          "SELECT o.id, c.name FROM orders o " + join + " customers c ON o.customer " + comparison + " c.id"};
}

// Hangs two tables on the same field of customers. Neither depends on the other, so the lookup
// type alone decides how the orders of a customer are combined with the calls of that customer.
LinkCase lookupOfType(const char* name, DBLookupType type, const char* select) {
  return {name,
          {"customers", "orders", "calls"},
          {{.from = "customers.id", .to = "orders.customer", .lookup = type},
           {.from = "customers.id", .to = "calls.customer", .lookup = type}},
          "customers.name orders.id calls.topic",
          select};
}

}  // namespace

TEST_CASE("tables on one server are joined by their query") {
  using enum SQLJoinType;
  // A table of which nothing is shown is joined only if it lies on the way between tables that are
  // shown. In the chain, orders leads to items and is kept, while calls would only multiply the
  // rows and is left out. Where calls stands above an unused customers, the query begins at
  // customers, which still has to connect orders with boss.
  const LinkCase cases[] = {
      joinOfType("equal", Equal, "JOIN", "="),
      joinOfType("left outer", LeftOuter, "LEFT JOIN", "="),
      joinOfType("right outer", RightOuter, "RIGHT JOIN", "="),
      joinOfType("full outer", FullOuter, "FULL JOIN", "="),
      joinOfType("greater", Greater, "JOIN", ">"),
      joinOfType("less", Less, "JOIN", "<"),
      joinOfType("greater or equal", GreaterOrEqual, "JOIN", ">="),
      joinOfType("less or equal", LessOrEqual, "JOIN", "<="),
      joinOfType("not equal", NotEqual, "JOIN", "<>"),
      {"a key of two fields",
       {"orders", "customers"},
       {{"orders.customer,region", "customers.id,region"}},
       "orders.id customers.name",
       "SELECT o.id, c.name FROM orders o JOIN customers c ON o.customer = c.id AND o.region = c.region"},
      {"two links between the same tables",
       {"orders", "customers"},
       {{"orders.customer", "customers.id"}, {"orders.region", "customers.region"}},
       "orders.id customers.name",
       "SELECT o.id, c.name FROM orders o JOIN customers c ON o.customer = c.id AND o.region = c.region"},
      {"a self-join",
       {"customers", "boss=customers"},
       {{"customers.boss", "boss.id", LeftOuter}},
       "boss.name customers.name",
       "SELECT b.name, c.name FROM customers c LEFT JOIN customers b ON c.boss = b.id"},
      {"a chain through an unused table, beside one that leads nowhere",
       {"customers", "orders", "items", "calls"},
       {{"customers.id", "calls.customer"},
        {"customers.id", "orders.customer"},
        {"orders.item", "items.code"}},
       "items.price items.story customers.name",
       "SELECT price, story, name FROM customers c JOIN orders o ON c.id = o.customer JOIN items ON item = "
       "code"},
      {"two tables below an unused one, and another above that",
       {"calls", "customers", "orders", "boss=customers"},
       {{"calls.customer", "customers.id"},
        {"customers.id", "orders.customer"},
        {"customers.boss", "boss.id"}},
       "orders.id boss.name",
       "SELECT o.id, b.name FROM customers c JOIN orders o ON c.id = o.customer"
       " JOIN customers b ON c.boss = b.id"},
      {"a partial match",
       {"prefixes", "customers"},
       {{.from = "prefixes.start", .to = "customers.name", .partialMatch = true}},
       "prefixes.start customers.name",
       "SELECT start, name FROM prefixes JOIN customers ON instr(name, start) = 1"},
  };
  // Both places are the same, so that one query on one server can hold all the tables.
  for (const LinkCase& c : cases)
    for (const Place server : {Place::Sqlite, Place::Postgres}) checkLinkCase(c, server, server);
}

TEST_CASE("files, and tables of another connection, are looked up") {
  using enum Place;
  const LinkCase cases[] = {
      joinOfType("one match or none", SQLJoinType::Equal, "LEFT JOIN", "="),
      {"a key of two fields",
       {"orders", "customers"},
       {{"orders.customer,region", "customers.id,region"}},
       "orders.id customers.name",
       "SELECT o.id, c.name FROM orders o LEFT JOIN customers c ON o.customer = c.id AND o.region = "
       "c.region"},
      {"a self-join",
       {"customers", "boss=customers"},
       {{"customers.boss", "boss.id"}},
       "boss.name customers.name",
       "SELECT b.name, c.name FROM customers c LEFT JOIN customers b ON c.boss = b.id"},
      {"a chain through an unused table, beside a circle that leads nowhere",
       {"customers", "orders", "items", "calls", "again=calls"},
       {{"customers.id", "calls.customer"},
        {"calls.topic", "again.topic"},
        {"again.topic", "calls.topic"},
        {"customers.id", "orders.customer"},
        {"orders.item", "items.code"}},
       "items.price items.story customers.name",
       "SELECT price, story, name FROM customers c LEFT JOIN orders o ON c.id = o.customer"
       " LEFT JOIN items ON item = code"},
      {"two tables below an unused one, and another above that",
       {"calls", "customers", "orders", "boss=customers"},
       {{.from = "calls.customer", .to = "customers.id"},
        {.from = "customers.id",
         .to = "orders.customer",
         .join = SQLJoinType::LeftOuter,
         .lookup = DBLookupType::Product},
        {.from = "customers.boss",
         .to = "boss.id",
         .join = SQLJoinType::LeftOuter,
         .lookup = DBLookupType::Product}},
       "orders.id boss.name",
       "SELECT o.id, b.name FROM customers c LEFT JOIN orders o ON c.id = o.customer"
       " LEFT JOIN customers b ON c.boss = b.id"},
      {"a partial match",
       {"prefixes", "customers"},
       {{.from = "prefixes.start", .to = "customers.name", .partialMatch = true}},
       "prefixes.start customers.name",
       "SELECT start, name FROM prefixes LEFT JOIN customers ON instr(name, start) = 1"},
      {"a single match keeps its memo beside the other table's rows",
       {"orders", "items", "calls"},
       {{"orders.item", "items.code"}, {"orders.customer", "calls.customer"}},
       "orders.id items.story calls.topic",
       "SELECT id, story, topic FROM orders o LEFT JOIN items ON item = code"
       " LEFT JOIN calls c ON c.customer = o.customer"},
      lookupOfType("parallel", DBLookupType::Parallel, R"(
        WITH line(n) AS (VALUES (1), (2), (3)),
          o AS (SELECT *, row_number() OVER w AS n, count(*) OVER (PARTITION BY customer) AS matches
                FROM orders WINDOW w AS (PARTITION BY customer ORDER BY id)),
          k AS (SELECT *, row_number() OVER w AS n, count(*) OVER (PARTITION BY customer) AS matches
                FROM calls WINDOW w AS (PARTITION BY customer ORDER BY topic))
        SELECT name, o.id, topic FROM customers c JOIN line
          LEFT JOIN o ON o.customer = c.id AND (o.n = line.n OR o.matches = 1)
          LEFT JOIN k ON k.customer = c.id AND (k.n = line.n OR k.matches = 1)
        WHERE line.n IN (1, o.n, k.n))"),
      lookupOfType("product", DBLookupType::Product, R"(
        SELECT name, o.id, topic FROM customers c LEFT JOIN orders o ON o.customer = c.id
          LEFT JOIN calls k ON k.customer = c.id)"),
      lookupOfType("series", DBLookupType::Series, R"(
        SELECT name, o.id, NULL FROM customers c JOIN orders o ON o.customer = c.id
        UNION ALL SELECT name, NULL, topic FROM customers c JOIN calls k ON k.customer = c.id
        UNION ALL SELECT name, NULL, NULL FROM customers
          WHERE id NOT IN (SELECT customer FROM orders WHERE customer NOTNULL UNION SELECT customer FROM calls))"),
  };
  // No pair has both sides on the same server, where a query could join them. Two files count as
  // separate tables even in the same place, so each of these pairs needs lookups, from files to
  // servers, back, and between two servers.
  const std::pair<Place, Place> places[] = {{XBase, XBase},  {XBase, Postgres},  {Postgres, XBase},
                                            {XBase, Sqlite}, {Sqlite, Postgres}, {Postgres, Sqlite}};
  for (const LinkCase& c : cases)
    for (const auto& [first, others] : places) checkLinkCase(c, first, others);
}

// The link to items starts from a field of the file, whose value is known only after the file's
// record has been read. The query on the server that drives therefore can join customers to calls
// but not items, although all three lie there. The statement shows this as a JOIN for customers
// and a LEFT JOIN for the other two.
TEST_CASE_TEMPLATE("a table behind a file is looked up, though it lies on the server that drives", Route,
                   Shop, DocumentShop) {
  Route shop;
  shop.add("calls", Place::Postgres);
  shop.add("orders", Place::XBase);
  shop.add("customers", Place::Postgres);
  shop.add("items", Place::Postgres);
  shop.link({"calls.customer", "orders.customer"});
  shop.link({"calls.customer", "customers.id"});
  shop.link({"orders.item", "items.code"});
  shop.use("calls.topic customers.name items.price");
  CHECK(sorted(shop.rows()) ==
        sorted(shopQuery("SELECT topic, name, price FROM calls k JOIN customers c ON k.customer = c.id"
                         " LEFT JOIN orders o ON o.customer = k.customer LEFT JOIN items ON item = code")));
}

// Three tables without links: customers drives, settings has one record, whose title stands in
// every row, and prefixes has several, so its column stays null and a message tells that it cannot
// be linked.
TEST_CASE_TEMPLATE("an unlinked table is read once, and only if it has one record", Route, Shop,
                   DocumentShop) {
  for (const Place place : {Place::XBase, Place::Sqlite, Place::Postgres}) {
    INFO(doctest::String(placeName(place)));
    Route shop;
    shop.database.options.morePrintEngineErrorMessages = true;
    for (const char* table : {"customers", "settings", "prefixes"}) shop.add(table, place);
    shop.use("customers.id settings.title prefixes.start");
    // The answer must be in place before the read, which brings up the message while it runs.
    DialogScript::answer("from the file \"prefixes\" cannot be linked", IDOK);
    CHECK(sorted(shop.rows()) == shopQuery("SELECT id, title, NULL FROM customers, settings ORDER BY id"));
    CHECK(DialogScript::failures() == "");
  }
}

// The file with one record is added first on purpose. If it drove, customers would be an unlinked
// table with several records, of which the test above shows that nothing is read, and the result
// would be a single row without an id.
TEST_CASE_TEMPLATE("a file with one record does not drive when another could", Route, Shop, DocumentShop) {
  Route shop;
  shop.add("settings", Place::XBase);
  shop.add("customers", Place::XBase);
  shop.use("settings.title customers.id");
  // Not sorted here: the rows must come in the order of the records in customers.
  CHECK(shop.rows() == shopQuery("SELECT title, id FROM customers, settings ORDER BY id"));
}

// The option multiplies only what has no link: orders and customers stay joined, and each of their
// rows comes with each prefix and each item. That items lies on another connection makes no
// difference to the result.
TEST_CASE("unlinked server tables make a cross product when the report asks for one") {
  Shop shop;
  shop.database.options.cartesianProduct = true;
  for (const char* table : {"orders", "customers", "prefixes"}) shop.add(table, Place::Postgres);
  shop.add("items", Place::Sqlite);
  shop.link({"orders.customer", "customers.id"});
  shop.use("orders.id customers.name prefixes.start items.code");
  CHECK(sorted(shop.rows()) == sorted(shopQuery("SELECT o.id, name, start, code FROM orders o"
                                                " JOIN customers c ON c.id = o.customer, prefixes, items")));

  // Remembers the size of the full product, to be compared after a file has come and gone.
  const size_t whole = shop.rows().size();
  shop.add("calls", Place::XBase);  // A file cannot be rewound.
  CHECK(shop.rows().size() == 4);
  // Removing the file must bring the product back, so the decision follows the tables that are
  // there at each read and is not kept from an earlier one.
  REQUIRE(!DBDefRemoveTable(shop.database, "calls"));
  CHECK(shop.rows().size() == whole);
}

// They are looked up, which delivers records without a match too.
TEST_CASE("in a cross product, tables keep to their links also where the driving table is not among them") {
  // In each statement the part before the comma is the group of the driving table, joined by JOIN.
  // The part in parentheses is the second group, in which a LEFT JOIN keeps records without a
  // match: a customer without calls still appears beside every order. The last case uses the same
  // three tables twice under different names, so both ways of joining can be seen on the same
  // data.
  const LinkCase cases[] = {
      {"two pairs",
       {"orders", "items", "customers", "calls"},
       {{"orders.item", "items.code"}, {"customers.id", "calls.customer"}},
       "orders.id items.price customers.name calls.topic",
       "SELECT o.id, price, name, topic FROM orders o JOIN items ON item = code, "
       "(SELECT name, topic FROM customers LEFT JOIN calls ON id = customer)"},
      {"a table between others, of which nothing is shown",
       {"calls", "callers=customers", "customers", "orders", "items"},
       {{"calls.customer", "callers.id"}, {"customers.id", "orders.customer"}, {"orders.item", "items.code"}},
       "calls.topic callers.name customers.name items.price",
       "SELECT topic, a.name, b.name, price FROM calls JOIN customers a ON a.id = customer, "
       "(SELECT name, price FROM customers c LEFT JOIN orders o ON c.id = customer LEFT JOIN items ON item = "
       "code) b"},
      {"two tables below an unused one",
       {"customers", "orders", "calls", "others=customers", "bought=orders", "called=calls"},
       {{"customers.id", "orders.customer"},
        {"customers.id", "calls.customer"},
        {"others.id", "bought.customer"},
        {"others.id", "called.customer"}},
       "orders.id calls.topic bought.id called.topic",
       "SELECT o.id, c.topic, b.id, b.topic FROM customers a JOIN orders o ON a.id = o.customer JOIN calls c "
       "ON a.id = c.customer, (SELECT o.id, c.topic FROM customers a LEFT JOIN orders o ON a.id = o.customer "
       "LEFT JOIN calls c ON a.id = c.customer) b"},
  };
  // Only servers take part, since a single file would switch the cross product off, as the test
  // above shows.
  for (const LinkCase& c : cases)
    for (const Place place : {Place::Sqlite, Place::Postgres}) {
      CAPTURE(c.name);
      Shop shop;
      shop.database.options.cartesianProduct = true;
      for (const std::string& table : c.tables) shop.add(table, place);
      for (const TestLink& link : c.links) shop.link(link);
      shop.use(c.columns);
      CHECK(sorted(shop.rows()) == sorted(shopQuery(c.select)));
    }
}

// Starts from a link that works and breaks it in one way for each subcase. The test framework runs
// the body anew for every subcase, so each one gets a fresh shop and no damage carries over to the
// next.
TEST_CASE("a link that cannot be followed fails the read") {
  Shop shop;
  shop.add("orders", Place::XBase);
  shop.add("items", Place::XBase);
  shop.link({"orders.item", "items.code"});
  shop.use("orders.id items.price");
  // Refers to the link inside the database, so the changes below reach the read itself.
  DBLinkRecord& link = shop.database.Connection().links[0];
  ErrorCode expected = 0;
  SUBCASE("no index") {
    // Both the chosen index and the list go, so there is neither an old choice to use nor an index
    // to choose from.
    link.ClearIndexChoice();
    link.indexes.clear();
    expected = error::linkIndexMissing;
  }
  SUBCASE("more fields than keys") {
    // The link then has two fields on its own side, but still a single one to compare them with in
    // items.
    link.fromFields.push_back(0);
    expected = error::sqlLinkFieldCount;
  }
  SUBCASE("a field that the table lacks") {
    // The number of fields still fits here; only the field number 99 does not exist in orders.
    link.fromFields = {99};
    expected = error::dictionaryIntegrityError;
  }
  // The failure must come while the read is prepared, before any record is delivered.
  CHECK(DBDefPrepareRead(shop.database) == expected);
}
