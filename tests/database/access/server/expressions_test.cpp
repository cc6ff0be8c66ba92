// SQL expressions, and the user's changes to the statement, on both back ends.
#include "database/access/server/pushed_read.h"
#include "database/access/server/query_text.h"
#include "database/access/server/server_services.h"
#include "database/access/server/table_log_on.h"
#include "support/xbase_tables.h"

namespace vr::pushed {
namespace {

// The records carry the hard cases: the note of 1 holds the words ORDER BY inside a literal, which
// a search for clauses must not take for a clause, and 4 has neither an amount nor a day.
constexpr char kSales[] = R"(
  CREATE TABLE sales(id int PRIMARY KEY, shop int, amount numeric(8, 2), note varchar(20), sold date);
  INSERT INTO sales VALUES (1, 1, 10, 'a ORDER BY b', '2024-01-01'), (2, 1, 20, 'x', '2024-02-01'),
                           (3, 2, 30, 'x', '2024-03-01'), (4, 2, NULL, 'y', NULL);
  CREATE TABLE shops(id int PRIMARY KEY, town varchar(10));
  INSERT INTO shops VALUES (1, 'Bonn'), (2, 'Cork');)";

}  // namespace

// The same four expressions serve two requests in turn, first for details and then for groups, so
// each must work in the select list, in WHERE, in ORDER BY and in GROUP BY.
TEST_CASE("An expression is read, selected by, sorted by, grouped by and summed up") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, kSales);
    Report report;
    report.add(database, "sales");
    report.add(database, "shops");
    report.link({"sales.shop", "shops.id"});
    // The first text ends in a line comment, which would swallow whatever followed it on its line
    // of the statement. The braces are ODBC escapes, which have to be turned into the back end's
    // own SQL before it sees them.
    ReadRequest request{.expressions = {{"twice", "amount * 2 -- of the price", FieldType::Number, 8},
                                        {"place", R"({fn upper("shops"."town")})", FieldType::String, 41},
                                        {"one", "1", FieldType::Number, 8},
                                        {"early", "sold < {d '2024-02-15'}", FieldType::Boolean, 2}}};
    report.request = request;
    // Twice the amount is 20, 40, 60 and null, so this range leaves the records 2 and 3.
    request.ranges = {rangesOn(report, "twice", {"30.."})};
    // The constant 1 is a trap, since a bare integer in ORDER BY or GROUP BY names a column by its
    // position. It must stay a value that ties all records, so that the second key decides and 60
    // comes before 40.
    request.sorts = {{field("one")}, {field("twice"), true}};
    report.describe(request);
    CHECK(report.can(SQLCapability::Selects));
    CHECK(report.can(SQLCapability::Sorts));
    // Record 3 gives 60, Cork and a day after 15 February, record 2 gives 40, Bonn and a day
    // before it.
    CHECK(report.readTexts(fields("twice place early")) ==
          TextRows{{"60", "CORK", "false"}, {"40", "BONN", "true"}});

    // The expression yields "BONN", and the range in small letters still has to find it.
    request.ranges = {rangesOn(report, "place", {"bonn"})};
    request.sorts.clear();
    request.groups = fields("place one");
    // Both sales of Bonn fall into one group, 20 + 40 = 60. The rows hold the fields asked for and
    // then the summaries, and "twice" itself is null there because the query groups by other
    // fields.
    request.summaries = {{field("twice"), vrSTSum}};
    report.describe(request);
    CHECK(report.readTexts(fields("place twice")) == TextRows{{"BONN", "NULL", "60"}});
  }
}

// The tables have no link, so putting both into the FROM clause would give 2 * 4 = 8 rows. The two
// rows expected are the shops, each with the count of the four sales.
TEST_CASE("Expressions that name no column are computed for each record of the first table") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, kSales);
    Report report;
    report.add(database, "shops");
    report.add(database, "sales");
    report.describe({.expressions = {{"one", "1", FieldType::Number, 8},
                                     {"count", "(SELECT count(*) FROM sales)", FieldType::Number, 8}}});
    CHECK(report.readTexts(fields("one count")) == TextRows{{"1", "4"}, {"1", "4"}});
  }
}

// Whether orders was joined shows in the names alone. Customer 1 has two orders, 2 has one and 3
// has none, so a join gives A, A, B and a read without it gives A, B, C.
TEST_CASE("An expression joins only the tables of which it takes a column") {
  // Columns called date, end, case and x look like a type, keywords and an alias, so a name can be
  // judged only by where it stands in the expression.
  constexpr char kTables[] = R"(
    CREATE TABLE customers(id int, name varchar(9), born varchar(10));
    INSERT INTO customers VALUES (1, 'A', '2001-01-01'), (2, 'B', NULL), (3, 'C', NULL);
    CREATE TABLE orders(customer int, amount int, date int, "end" int, x int, "case" int);
    INSERT INTO orders(customer, amount) VALUES (1, 5), (1, 6), (2, 7);
    CREATE TABLE payments(customer int, amount int);
    INSERT INTO payments VALUES (3, 8);)";
  // A name counts for orders only if it reaches out of every subquery around it. In "(SELECT
  // sum(amount) FROM orders WHERE customer = id)" the inner FROM supplies amount, and nothing is
  // joined. In "(SELECT max(o.amount) FROM orders o WHERE o.customer = orders.customer)" the alias
  // hides the inner table's name, so orders.customer means the outer one, and the join is needed.
  // The last flag marks syntax that SQLite does not have.
  const struct {
    const char* expression;
    bool joinsOrders = false, isForPostgres = false;
  } cases[] = {
      {"CAST(customers.born AS date)"},
      {"CASE WHEN customers.id > 1 THEN 1 ELSE 0 END"},
      {"(SELECT sum(orders.amount) FROM orders WHERE orders.customer = customers.id)"},
      {"(SELECT sum(amount) FROM orders WHERE customer = id)"},
      {"(SELECT sum(x.amount) FROM orders x WHERE x.customer = customers.id)"},
      {"(SELECT sum(amount) FROM payments WHERE customer = customers.id)"},
      {"(SELECT max(x) FROM (SELECT amount AS x FROM orders) o)"},
      {"amount", true},
      {"coalesce(date, amount)", true},
      {"CASE WHEN \"end\" IS NULL THEN 1 END", true},
      {"CASE WHEN 5 IN (customers.id, amount) THEN 1 END", true},
      {"(SELECT count(*) FROM payments WHERE payments.amount > orders.amount)", true},
      {"(SELECT max(o.amount) FROM orders o WHERE o.customer = orders.customer)", true},
      {"(SELECT max(name) FROM customers) || amount", true},
      {"(SELECT max(c.id) FROM customers c WHERE c.id < amount)", true},
      {"(SELECT max(v) FROM (SELECT amount AS v UNION SELECT 3) larger)", true},
      {"(SELECT max(v) FROM (VALUES (amount), (3)) larger(v))", true, true},
      {"1 # amount", true, true},
      {"@ amount", true, true},
      {"(ARRAY[7, amount])[1]", true, true},
      {"(ARRAY[(ARRAY[7, 8])[customers.id], 9])[1]", false, true},
      {"(SELECT max(day) FROM generate_series(amount, 9) day)", true, true},
      {"(SELECT sum(amount) FROM generate_series(1, customers.id) amount)", false, true},
  };
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, kTables);
    Report report;
    report.add(database, "customers");
    report.add(database, "orders");
    report.link({"customers.id", "orders.customer"});
    // The report itself uses only this column of customers, so orders can enter the statement
    // through the expression alone.
    report.use("customers.name");
    for (const auto& [expression, joinsOrders, isForPostgres] : cases) {
      if (isForPostgres && backEnd == BackEnd::Sqlite) continue;
      CAPTURE(std::string(expression));
      report.describe({.expressions = {{"e", expression, FieldType::String, 41}}});
      const TextRows expected = joinsOrders ? TextRows{{"A"}, {"A"}, {"B"}} : TextRows{{"A"}, {"B"}, {"C"}};
      CHECK(report.readTexts(fields("customers.name")) == expected);
    }
  }
}

TEST_CASE("The server checks an expression and tells its type") {
  // The unknown type doubles as the mark of a text that must be refused, which lets one column of
  // the table state both the result and the type.
  constexpr FieldType kRefused = FieldType::Unknown;
  // Some of the refused texts would be valid once pasted into a statement: one closes a
  // parenthesis and brings its own FROM, another appends a second statement. An aggregate is
  // refused because an expression is computed for each record. SQLite may read an unknown name in
  // double quotes as a text, so its own parser cannot be relied on to reject "nothing" in quotes.
  const std::pair<const char*, FieldType> cases[] = {
      {"CASE WHEN amount > 10 THEN amount / 2.0 ELSE 0.5 END", FieldType::Number},
      {"note || '!'", FieldType::String},
      {"\"sales\".\"sold\"", FieldType::Date},
      {"nothing + 1", kRefused},
      {"sum(amount)", kRefused},
      {"1) AS value FROM shops WHERE (1", kRefused},
      {"1; DROP TABLE shops", kRefused},
      {"'open", kRefused},
      {"\"nothing\"", kRefused},
      {"amount + $1", kRefused},
  };
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, kSales);
    Report report;
    report.add(database, "sales");
    for (const auto& [text, expected] : cases) {
      INFO(std::string(text));
      FieldType type = kRefused;
      uint16_t length = 0;
      // The check has to succeed exactly for the texts with a type, and the type must still be
      // unknown after a refusal.
      CHECK(DBDefCheckSQLExpression(report.database, text, type, length) == (expected != kRefused));
      CHECK(type == expected);
    }
    DBQuoteChars quotes;
    REQUIRE(DBDefGetQuoteChars(report.database, quotes) == 0);
    CHECK(quotes.opening + '|' + quotes.closing == "\"|\"");
  }
}

// Each function listed with a session is called once on the server with arguments of the types it
// declares. Then the session is taken away and the list is asked for again.
TEST_CASE("The server has each function that the driver lists, and the list needs no log-on") {
  // Gives an SQL text of about the right type for an argument: a column for texts, the current
  // moment for timestamps and the integer id for the rest.
  const auto argumentOf = [](FieldType type) {
    return type == FieldType::String ? "note" : type == FieldType::DateTime ? "current_timestamp" : "id";
  };
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, kSales);
    Report report;
    report.add(database, "sales");
    std::vector<DBScalarFunction> all, common;
    REQUIRE(DBDefGetScalarFunctions(report.database, all) == 0);
    for (const DBScalarFunction& function : all) {
      std::string call;
      for (const FieldType type : function.arguments)
        call += (call.empty() ? "" : ", ") + std::string(argumentOf(type));
      // A function that takes no parentheses is written as its bare name, and adding them would be
      // a syntax error. One with a text and a number as arguments becomes name(note, id).
      call = function.name + (function.withoutParentheses ? "" : '(' + call + ')');
      FieldType type{};
      uint16_t length = 0;
      // The call stands in a subquery with its own FROM, where the columns used as arguments are
      // found. The message names the call, since one loop runs through them all.
      CHECK_MESSAGE(
          DBDefCheckSQLExpression(report.database, "(SELECT " + call + " FROM sales)", type, length), call);
    }

    // With the session gone, a list that needed the server would have to log on again, and the
    // check on HasLogOn would show it.
    report.table("sales").session = kNoSession;
    REQUIRE(DBDefGetScalarFunctions(report.database, common) == 0);
    CHECK_FALSE(DBTableLogOnInfo(report.database).HasLogOn());
    // The list without a log-on is shorter, yet it still has the common functions, each name such
    // as "upper" just once here.
    CHECK(std::ranges::count(common, "upper", &DBScalarFunction::name) == 1);
    CHECK(common.size() < all.size());
  }
}

TEST_CASE("A data file has no server to ask") {
  const TestFolder folder;
  writeXBaseTable(folder / "t.dbf", {"ID N(4,0)", {"1"}});
  Report report;
  DBQuoteChars quotes;
  // A report without tables fails in another way than one with a data file: here there is nothing
  // to ask, below there is a table but no SQL behind it.
  CHECK(DBDefGetQuoteChars(report.database, quotes) == error::databaseFileNotFound);
  report.addFile("t", folder / "t.dbf");
  report.use("t.ID");
  CHECK(DBDefGetQuoteChars(report.database, quotes) == error::notImplemented);
  CHECK(report.statement().empty());
  SQLQueryChange change;
  CHECK(DBDefSetQueryText(report.database, "SELECT 1 FROM t", change) == error::notSupported);
}

// The user's addition to WHERE is kept apart from the condition that the report makes of its
// ranges. So the ranges can change afterwards, and the addition goes on applying to each new
// statement.
TEST_CASE("An edited WHERE survives saving, a further table and another selection") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, kSales);
    Report report;
    report.add(database, "sales");
    ReadRequest request{.fields = fields("sales.id"), .ranges = {rangesOn(report, "sales.id", {"..2"})}};
    report.describe(request);
    SQLQueryChange change;
    // The addition starts on a new line, has ORDER BY within a literal and ends with a semicolon.
    // None of these may end the WHERE clause early or make the text be refused.
    REQUIRE(DBDefSetQueryText(report.database, report.statement() + "\nAND note <> 'a ORDER BY b';",
                              change) == 0);
    CHECK(change.changed);
    // The report's own condition still stands in the text, so it is not replaced. The server can
    // no longer claim to select just what the report asks for, as the next check shows.
    CHECK_FALSE(change.whereReplaced);
    CHECK_FALSE(report.can(SQLCapability::Selects));
    // The range lets 1 and 2 through, and the user's condition drops 1 for its note.
    CHECK(report.readTexts(request.fields) == TextRows{{"2"}});

    report.saveAndOpenAgain();
    report.add(database, "shops");
    report.link({"sales.shop", "shops.id"});
    request.fields = fields("sales.id shops.town");
    request.sorts = {{field("sales.id")}};
    request.ranges = {rangesOn(report, "sales.id", {"..3"})};
    report.describe(request);
    // The range now reaches to 3, and record 1 is still absent, so the addition has outlived the
    // saved file, the join and the new range.
    CHECK(report.readTexts(request.fields) == TextRows{{"2", "Bonn"}, {"3", "Cork"}});

    // Without ranges the user's condition stands alone and leaves 2, 3 and 4.
    request.ranges.clear();
    report.describe(request);
    CHECK(report.read(request.fields).size() == 3);
  }
}

TEST_CASE("Once its selection is edited away, a grouped query delivers details") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, kSales);
    Report report;
    report.add(database, "sales");
    const auto shop = fields("sales.shop");
    report.describe({.groups = shop, .summaries = {{field("sales.amount"), vrSTSum}}});
    std::string text = report.statement();
    SQLQueryChange change;
    // A refused text must leave the report as it was, still delivering the two groups by shop.
    CHECK(DBDefSetQueryText(report.database, text + " ORDER BY nothing", change) == error::sqlServerError);
    CHECK(report.can(SQLCapability::Selects));
    CHECK(report.read(shop).size() == 2);

    // The condition goes in before GROUP BY and drops sale 1. The server's groups would then be
    // made of records that the report did not choose, so the query turns to details: sales 2, 3
    // and 4.
    REQUIRE(DBDefSetQueryText(report.database, text.insert(text.find(" GROUP BY"), " WHERE id > 1"),
                              change) == 0);
    CHECK_FALSE(DBDefDeliversGroups(report.database));
    CHECK(report.read(shop).size() == 3);
  }
}

TEST_CASE("A text with a second statement, or one that the server refuses, changes nothing") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, kSales);
    Report report;
    report.add(database, "sales");
    report.describe({.fields = fields("sales.id")});
    const std::string statement = report.statement();
    // Two of the additions carry a second statement, two name a column that does not exist, and
    // one has a parameter for which there is no value. The name in double quotes matters on
    // SQLite, which could take it for a text and run the query.
    for (const char* addition : {" WHERE id = 1; DROP TABLE shops", "; DELETE FROM shops",
                                 " WHERE nothing = 1", " WHERE \"nothing\" = 'a'", " WHERE id = $1"}) {
      SQLQueryChange change;
      CHECK(DBDefSetQueryText(report.database, statement + addition, change) == error::sqlServerError);
      CHECK_FALSE(change.changed);
      CHECK(report.statement() == statement);
    }
    SQLQueryChange change;
    // A condition alone is no statement and is refused like the rest.
    CHECK(DBDefSetQueryText(report.database, "WHERE id = 1", change) == error::sqlServerError);
    CHECK(report.statement() == statement);
    // A report's file may hold what nobody has checked. Its text can still be seen.
    report.database.serverRequest.userParts.where = {true, "id = 1; DROP TABLE shops"};
    // The check is repeated before reading, because this condition never went through
    // DBDefSetQueryText. The two shops counted below prove that the second statement did not run.
    CHECK(DBDefPrepareRead(report.database) == error::sqlServerError);
    CHECK(report.statement() == statement + " WHERE id = 1; DROP TABLE shops");
    CHECK(database.query("SELECT count(*) FROM shops") == TextRows{{"2"}});
    for (const char* condition : {"id = $1", "\"nothing\" = 'a'"}) {
      report.database.serverRequest.userParts.where = {true, condition};
      CHECK(DBDefPrepareRead(report.database) == error::sqlServerError);
    }
  }
}

}  // namespace vr::pushed
