// Queries that run on their server, and rows that are kept.
#include <doctest/doctest.h>

#include <filesystem>

#include "database/access/read/field_services.h"
#include "database/access/registry/log_on.h"
#include "database/access/registry/opened_list.h"
#include "database/access/registry/physical_manager.h"
#include "database/access/registry/silent_log_on.h"
#include "database/access/tables/choose_tables.h"
#include "database/access/tables/table_log_ons.h"
#include "database/access/tables/verify.h"
#include "database/definition/handle_services.h"
#include "database/definition/stored_document.h"
#include "database/definition/stored_samples.h"
#include "database/dictionary/query/query_block_api.h"
#include "database/dictionary/query/stored_query.h"
#include "database/sources/server_source.h"
#include "framework/base/date.h"
#include "framework/base/path.h"
#include "framework/files/memory_file.h"
#include "platform/window/script.h"
#include "support/dictionary_maker.h"
#include "support/linked_tables.h"
#include "support/makers/makers.h"
#include "support/query_maker.h"
#include "support/sample_database.h"
#include "support/sqlite_rows.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

using Lines = std::vector<std::string>;

// Codes of the summaries in a query's column. The results are then called name(SUM), name(AVG) and
// name(COUNT).
constexpr uint16_t kSum = 1, kAverage = 2, kCount = 5;
// The rows hold the edge cases: order 14 has a customer that does not exist, the notes of 11 and
// 12 are NULL and empty, and that of 10 ends in a blank. Stock has two equal prices and a NULL.
// The note of order 14 has quotes that would change a statement if they were pasted into it
// unescaped.
constexpr char kShop[] = R"(
  CREATE TABLE customers(id integer PRIMARY KEY, name varchar(12), born date);
  CREATE TABLE orders(id integer PRIMARY KEY, customer integer, amount numeric(8,2), note varchar(20));
  CREATE TABLE stock(id bigint PRIMARY KEY, price money, place varchar(5));
  INSERT INTO stock VALUES (1, 2.5, 'a'), (2, 2.5, 'b'), (10, 4, 'c'), (12, NULL, 'd');
  INSERT INTO customers VALUES (1, 'Dürr', '1990-05-17'), (2, 'Abel', '1985-01-02'), (3, 'Łuk', NULL);
  INSERT INTO orders VALUES (10, 1, 5.5, 'a b '), (11, 2, 20, NULL), (12, 1, 0.25, ''), (13, 3, 7, 'c'),
                            (14, 9, 100, 'x'' or ''1''=''1'))";

// Makes a query file over tables of a real server and reads its result as a report does. A test
// fills the inherited lists, then rows() writes the file, opens it, runs it and joins the cells of
// each row with bars. The sample server also answers plain SQL, which expected() brings into the
// same form for comparison.
struct RunQuery : QueryMaker {
  SampleDatabase server;
  explicit RunQuery(const Lines& tables = {"orders", "customers"}, BackEnd backEnd = BackEnd::Sqlite)
      : server(backEnd, kShop) {
    // The password must be in the environment before a run logs on to PostgreSQL.
    setenv("PGPASSWORD", kPostgresPassword, 1);  // A query file has none.
    for (const std::string& table : tables) addTable(table, logOn());
  }
  // Stop() returns zero when the log-ons could be ended. The body runs before the members are
  // destroyed, so the server is still there for it.
  ~RunQuery() { CHECK(DBPhysicalManager::Stop() == 0); }

  DBServerLogOn logOn() const {
    return server.isSqlite() ? sqliteLogOn(server.server()) : postgresLogOn(server.server());
  }

  // Has the report read the query's file, with SQL of its own over the table "goods".
  void attachGoods(LinkedTables& report, const char* sql) {
    // The file must be complete before it is attached. The table gives the query its log-on, while
    // sqlText decides what is read.
    addTable("goods", logOn());
    sqlText = sql;
    write();
    REQUIRE(DBAttachDocumentFile(report.database, path) == 0);
  }

  // What a report reads of the columns, whose names blanks separate. A failed run gives its message.
  Lines rows(std::string_view names) {
    // Written anew at each call, so changes to columns, filters or sorts since the last call take
    // effect.
    write();
    const auto catalog = open();
    return rowsOf(catalog, names);
  }
  static Lines rowsOf(const std::shared_ptr<DictStoredCatalog>& catalog, std::string_view names) {
    LinkedTables report;
    // Whatever the error, the answer is the single line "failed", which tests can compare like
    // rows. The reason goes to a dialog, if there is one.
    if (!runFor(report, catalog)) return {"failed"};
    report.use(names);
    return report.rows();
  }
  static bool runFor(LinkedTables& report, const std::shared_ptr<DictStoredCatalog>& catalog) {
    DictQueryDocument& query = *catalog->GetDocument()->AsQuery();
    if (query.Run(true)) return false;
    // SetDocument gets a plain pointer into the catalog. Storing the shared pointer beside it
    // keeps the document alive as long as the report's database.
    QMThrowError(report.database.SetDocument(&query));
    report.database.catalog = catalog;
    return true;
  }
  FieldType typeOf(std::string_view name) {
    write();
    LinkedTables report;
    REQUIRE(runFor(report, open()));
    DBColumnInfo column;
    QMThrowError(DBDefDescribeField(report.database, report.field(name), column));
    return column.type;
  }
  Lines expected(const std::string& select) {
    Lines lines;
    for (const auto& row : server.query(select)) {
      std::string& line = lines.emplace_back();
      // The first cell is known by its address and not by an empty line, so a NULL in front still
      // gets its bar: a NULL and 1 give "|1".
      for (const std::string& cell : row) line += (&cell == row.data() ? "" : "|") + cell;
    }
    return lines;
  }
};

// The file stores conditions as bare numbers. Filters take the number too, so that a test can also
// give one that no condition has.
constexpr auto condition = [](DictCondition condition) {
  return uint16_t(condition);
};

}  // namespace

// The filter drops order 12 with 0.25, and the join drops order 14, whose customer does not exist.
// That leaves one group each for Dürr, Abel and Łuk.
TEST_CASE("A query joins, filters, sums and sorts as its server does") {
  for (const BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    RunQuery query({"orders", "customers"}, backEnd);
    query.columns = {{"customers.name"}, {"orders.amount", kSum}, {"orders.id", kCount}};
    query.links = {{"orders.customer", "customers.id"}};
    query.filters = {{"orders.amount", condition(DictCondition::Greater), {"{?Least}"}}};
    query.sorts = {{"customers.name", 1}};
    // The length is given because the text starts with zero bytes; without it the string would be
    // empty.
    query.parameters = {{"Least", FieldType::Number, std::string("\0\0\0\0\0\0\x49\x40", 8)}};  // 0.5
    const Lines rows = query.rows("Query.name Query.amount(SUM) Query.id(COUNT)");
    // The servers write a whole sum differently, as 20.0 or 20. The expected text loses the ".0"
    // so that it fits both.
    CHECK(rows ==
          query.expected("SELECT name, replace(CAST(CAST(sum(amount) AS real) AS text), '.0', ''), "
                         "count(orders.id) FROM orders JOIN customers "
                         "ON customer = customers.id WHERE amount > 0.5 GROUP BY name ORDER BY name DESC"));
    CHECK(rows.size() == 3);
  }
}

TEST_CASE("Each condition means the same to the server as its word says") {
  for (const BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    RunQuery query({"orders"}, backEnd);
    query.expressions = {{"Double", "amount * 2"}, {"First", "substr(note, 1, 1)"}};
    query.parameters = {{"Text", FieldType::String, "x' or '1'='1"}};
    query.columns = {{"orders.id"}};
    query.sorts = {{"orders.id", 0}};
    using enum DictCondition;
    // The last member is the SQL that selects the same orders. Contains must heed letter case, so
    // "B" finds nothing where "b" finds "a b ". OneOf lists 9, which no order has. Double above 14
    // leaves out order 13, whose 7 * 2 is exactly 14.
    const struct {
      std::string field;
      DictCondition word;
      Lines values;
      const char* where;
    } cases[] = {
        {"orders.amount", Equal, {"5.500000"}, "amount = 5.5"},
        {"orders.amount", NotEqual, {"7"}, "amount <> 7"},
        {"orders.amount", Less, {"7"}, "amount < 7"},
        {"orders.amount", GreaterOrEqual, {"7"}, "amount >= 7"},
        {"orders.id", Between, {"11", "13"}, "orders.id BETWEEN 11 AND 13"},
        {"orders.id", OneOf, {"9", "10", "14"}, "orders.id IN (10, 14)"},
        {"orders.note", StartsWith, {"a"}, "orders.id = 10"},
        {"orders.note", Contains, {"B"}, "1 = 0"},
        {"orders.note", Contains, {"b"}, "orders.id = 10"},
        {"orders.note", IsNull, {}, "note IS NULL"},
        {"orders.note", Equal, {"{?Text}"}, "orders.id = 14"},
        {"orders.note", Equal, {"x' or '1'='1"}, "orders.id = 14"},
        {"Double", Greater, {"14"}, "amount > 7"},
        {"First", Equal, {"c"}, "orders.id = 13"},
    };
    for (const auto& c : cases) {
      CAPTURE(std::string(c.where));
      query.filters = {{c.field, condition(c.word), c.values}};
      CHECK(query.rows("Query.id") ==
            query.expected("SELECT id FROM orders WHERE " + std::string(c.where) + " ORDER BY id"));
    }

    // Dürr was born later in 1990 and Łuk has no date. A NULL is not less than any date, so Abel
    // alone remains.
    RunQuery people({"customers"}, backEnd);
    people.columns = {{"customers.id"}};
    people.filters = {{"customers.born", condition(Less), {"Date (1990, 01, 01)"}}};
    CHECK(people.rows("Query.id") == Lines{"2"});
  }
}

// SQLite keeps them as texts, in any of the forms that a report reads.
TEST_CASE("A filter compares moments and truths as the report shows them") {
  using enum DictCondition;
  // Row 2 has its day as "2001-03-15 00:00:00", which as a text is greater than "2001-03-15". So
  // Equal must find it and Greater must not. In the same way "13:05" is the hour 13:05:00, and
  // both "yes" and "1" are true.
  const struct {
    std::string field;
    DictCondition word;
    Lines values;
    Lines ids;
  } cases[] = {
      {"events.day", Equal, {"Date (2001, 03, 15)"}, {"1", "2"}},
      {"events.day", Between, {"Date (2001, 03, 15)", "Date (2001, 03, 16)"}, {"1", "2", "3"}},
      {"events.day", Greater, {"Date (2001, 03, 15)"}, {"3"}},
      {"events.at", Equal, {"2001-03-15 13:05:00"}, {"1", "2"}},
      {"events.at", GreaterOrEqual, {"Date (2001, 03, 16)"}, {"3"}},
      {"events.open", Equal, {"1"}, {"1", "2"}},
      {"events.hour", OneOf, {"13:05:00", "14:00:00"}, {"1", "2"}},
  };
  for (const BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    RunQuery query({}, backEnd);
    // The query starts without tables, because this one must exist on the server before it can be
    // added.
    query.server.execute(R"(
      CREATE TABLE events(id integer PRIMARY KEY, day date, at timestamp, hour time, open boolean);
      INSERT INTO events VALUES (1, '2001-03-15', '2001-03-15 13:05:00', '13:05:00', 'yes'),
        (2, '2001-03-15 00:00:00', '2001-03-15T13:05', '13:05', '1'), (3, '2001-03-16', '2001-03-16', '13:06:00', 'no'))");
    query.addTable("events", query.logOn());
    query.columns = {{"events.id"}};
    query.sorts = {{"events.id", 0}};
    for (const auto& c : cases) {
      CAPTURE(c.field);
      CAPTURE(int(c.word));
      query.filters = {{c.field, condition(c.word), c.values}};
      CHECK(query.rows("Query.id") == c.ids);
    }
  }
}

TEST_CASE("A word without a meaning, and a filter without its field, end the run") {
  RunQuery query;
  query.columns = {{"orders.id"}};
  // An empty message stands for a run that fails without a dialog, so no answer is set up for it.
  const struct {
    QueryMaker::Filter filter;
    const char* message = "";
  } cases[] = {
      {{"orders.id", 77, {"1"}}},                                // No such condition.
      {{"orders.id", condition(DictCondition::Between), {"1"}},  // One value is missing.
       "The request does not fit the table \"orders\"."},
      {{"", condition(DictCondition::Equal), {"1"}}},  // No field.
      {{"orders.id", condition(DictCondition::Equal), {"{?Nobody}"}},
       "The parameter \"{?Nobody}\" has no value."},
  };
  for (const auto& c : cases) {
    CAPTURE(c.message);
    if (*c.message) DialogScript::answer(c.message, IDOK);
    query.filters = {c.filter};
    CHECK(query.rows("Query.id") == Lines{"failed"});
    CHECK(DialogScript::failures() == "");
  }
  // The filter is taken out again so that the failure can come only from the sort, whose direction
  // is 0 or 1 elsewhere. The sort is removed in turn before the option is tried.
  query.filters = {};
  query.sorts = {{"orders.id", 5}};
  CHECK(query.rows("Query.id") == Lines{"failed"});
  query.sorts = {};
  query.option = 9;
  CHECK(query.rows("Query.id") == Lines{"failed"});
}

TEST_CASE(
    "A query does not take a table whose name differs in letter case only for the one that was dropped") {
  // PostgreSQL folds unquoted names to lower case, so t and "T" are two tables. Their rows 1 and 2
  // tell which of them was read.
  const SampleDatabase server(BackEnd::Postgres, R"(
    CREATE TABLE t(a int); INSERT INTO t VALUES (1); CREATE TABLE "T"(a int); INSERT INTO "T" VALUES (2))");
  QueryMaker query;
  query.addTable("T", postgresLogOn(server.server()), "public.T");
  query.columns = {{"T.a"}};
  query.write();
  CHECK(RunQuery::rowsOf(query.open(), "Query.a") == Lines{"2"});
  // The same query file is opened again, now with only t on the server. A search that ignores case
  // would answer 1 here; the run must fail instead.
  server.execute(R"(DROP TABLE "T")");
  CHECK(RunQuery::rowsOf(query.open(), "Query.a") == Lines{"failed"});
  DialogScript::failures();  // The driver's own message.
}

TEST_CASE("A table takes part only when the result needs it") {
  using enum DictCondition;
  // The tables are orders and customers, in this order. Showing customers.name alone keeps the
  // join, since orders takes part as well. Showing orders.id alone drops customers in spite of the
  // link, until a filter needs a column of it.
  const struct {
    std::vector<QueryMaker::Column> columns;
    std::vector<TestLink> links;
    std::vector<QueryMaker::Filter> filters;
    const char* from;
  } cases[] = {
      {{{"customers.name"}}, {{"orders.customer", "customers.id"}}, {}, "both"},
      {{{"orders.id"}}, {{"orders.customer", "customers.id"}}, {}, "orders"},
      {{{"orders.id"}},
       {{"orders.customer", "customers.id"}},
       {{"customers.name", condition(IsNotNull), {}}},
       "both"},
      {{{"orders.id"}}, {}, {}, "orders"},
  };
  for (const auto& c : cases) {
    RunQuery query;
    query.columns = c.columns;
    query.links = c.links;
    query.filters = c.filters;
    query.write();
    const auto catalog = query.open();
    auto& document = dynamic_cast<DictStoredQuery&>(*catalog->GetDocument());
    // Asks for one field of the result, as a report does that uses no more. The text is only built
    // here and not run.
    std::vector<DictStoredField*> fields{&document.GetOwnTable(0).GetStoredField(0)};
    std::string text;
    REQUIRE(document.BuildSQLText(fields, DictParameters::Fill, text) == 0);
    CAPTURE(text);
    CHECK((text.find("JOIN") != text.npos) == (std::string(c.from) == "both"));
  }
}

TEST_CASE("Links lead to the same rows in whatever order the file names the tables") {
  for (const BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    // Both links start at orders, which the file names last, so the joins cannot simply follow the
    // order of the tables.
    RunQuery query({"customers", "stock", "orders"}, backEnd);
    query.columns = {{"orders.id"}, {"customers.name"}, {"stock.place"}};
    query.links = {{.from = "orders.customer", .to = "customers.id", .join = SQLJoinType::LeftOuter},
                   {.from = "orders.id", .to = "stock.id", .join = SQLJoinType::LeftOuter}};
    query.sorts = {{"orders.id", 0}};
    // The outer joins keep each order: 10 and 12 find their stock, 11 and 13 have none, and 14 has
    // neither customer nor stock.
    CHECK(query.rows("Query.id Query.name Query.place") ==
          Lines{"10|Dürr|c", "11|Abel|", "12|Dürr|d", "13|Łuk|", "14||"});
  }
}

TEST_CASE("A table that is not shown neither multiplies the rows nor parts what it connects") {
  const Lines rows{"10|Dürr", "11|Abel", "12|Dürr"};
  RunQuery query({"orders", "customers", "stock"});
  query.columns = {{"orders.id"}, {"customers.name"}};
  query.sorts = {{"orders.id", 0}};
  // The only way from orders to customers leads through stock, which shows no column. It must stay
  // in the statement, or each order would meet each customer. Orders 13 and 14 fall out, as stock
  // has no id 3 or 9.
  query.links = {{"orders.customer", "stock.id"}, {"customers.id", "stock.id"}};
  CHECK(query.rows("Query.id Query.name") == rows);

  // A second view of orders without a link. Joined without a condition it would repeat each row
  // five times, so it must be left out.
  query.addTable("again", query.logOn(), "orders");
  CHECK(query.rows("Query.id Query.name") == rows);
}

TEST_CASE("Whole numbers and money can be compared, grouped and sorted on each server") {
  for (const BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    RunQuery query({"stock"}, backEnd);
    query.parameters = {{"Two", FieldType::Number, std::string("\0\0\0\0\0\0\x69\x40", 8)}};  // 2.0
    query.expressions = {{"Half", "id / 2"}};
    query.columns = {{"stock.id"}};
    query.sorts = {{"stock.id", 0}};
    const struct {
      const char* field;
      const char* value;
      // The ids are 1, 2, 10 and 12. Compared as texts, "10" would be less than "2". Half is a
      // whole division that gives 0, 1, 5 and 6, so 10 and 12 exceed 2. The price of 12 is NULL
      // and never passes.
      Lines rows;
    } cases[] = {{"stock.id", "{?Two}", {"10", "12"}},
                 {"stock.id", "1.5", {"2", "10", "12"}},
                 {"Half", "{?Two}", {"10", "12"}},
                 {"stock.price", "{?Two}", {"1", "2", "10"}}};
    for (const auto& c : cases) {
      CAPTURE(std::string(c.field) + c.value);
      query.filters = {{c.field, condition(DictCondition::Greater), {c.value}}};
      CHECK(query.rows("Query.id") == c.rows);
    }

    query.filters.clear();
    query.columns = {{"stock.price"}, {"stock.id", kCount}};
    query.sorts = {{"stock.price", 1}};
    // NULL forms a group of its own and comes last in descending order on both servers, although
    // PostgreSQL by itself would put it first.
    CHECK(query.rows("Query.price Query.id(COUNT)") == Lines{"4|1", "2.5|2", "|1"});
    query.columns = {{"stock.price"}};
    // The two prices of 2.5 become one row. The NULL stays as a row with an empty cell.
    query.option = uint16_t(DictQueryOption::DistinctRows);
    CHECK(query.rows("Query.price") == Lines{"4", "2.5", ""});
  }
}

TEST_CASE("A user's statement runs with the values of its parameters") {
  RunQuery query;
  // The parameter stands once bare and once in quotes, and both must become the same text. If its
  // own quotes took effect, the condition would hold for further orders than 14.
  query.sqlText = "SELECT id, {d '2001-03-15'} AS day FROM orders WHERE note = {?Text} OR note = '{?Text}'";
  query.parameters = {{"Text", FieldType::String, "x' or '1'='1"}};
  CHECK(query.rows("Query.id Query.day") == Lines{"14|2001-03-15"});
  const char* const notOneQuery = "Only one statement can be run, and it must be a query.";
  // The last text never closes its bracket and is refused like two statements. The third is a
  // single query, so the message comes from the server.
  const struct {
    const char *text, *message;
  } refused[] = {
      {"DELETE FROM orders", notOneQuery},
      {"SELECT 1; SELECT 2", notOneQuery},
      {"SELECT nothing", "near \"nothing\": syntax error"},
      {"SELECT (1", notOneQuery},
  };
  for (const auto& c : refused) {
    CAPTURE(c.text);
    DialogScript::answer(c.message, IDOK);
    query.sqlText = c.text;
    CHECK(query.rows("Query.id") == Lines{"failed"});
    CHECK(DialogScript::failures() == "");
  }
  // All five orders are still there, so the refused DELETE had no effect.
  CHECK(query.expected("SELECT count(*) FROM orders") == Lines{"5"});
}

TEST_CASE("A query may have more texts than a record has room for: the last ones are memos") {
  // Builds SELECT 'x1' AS t1, 'x2' AS t2 and so on. The first and the last columns must read
  // alike, although t1 is held in the record as a string and t300 as a memo.
  constexpr int kTexts = 300;
  RunQuery query;
  for (int i = 1; i <= kTexts; ++i)
    query.sqlText += (i == 1 ? "SELECT 'x" : ", 'x") + std::to_string(i) + "' AS t" + std::to_string(i);
  CHECK(query.rows("Query.t1 Query.t299 Query.t300") == Lines{"x1|x299|x300"});
  CHECK(query.typeOf("Query.t1") == FieldType::String);
  CHECK(query.typeOf("Query.t300") == FieldType::PersistentMemo);
}

TEST_CASE("A query gives the values that PostgreSQL has to convert for it") {
  RunQuery query({"stock"}, BackEnd::Postgres);
  // The prices are 2.5, 2.5, 4 and a NULL. The sum is 9, and the average divides by the three that
  // have a value, which gives 3.
  query.columns = {{"stock.price", kSum}};
  CHECK(query.rows("Query.price(SUM)") == Lines{"9"});
  query.columns = {{"stock.price", kAverage}};
  CHECK(query.rows("Query.price(AVG)") == Lines{"3"});

  // sqlText takes precedence over the columns set above. It selects id twice and ends in a
  // semicolon and a comment, which must not make it count as two statements.
  query.sqlText =
      "SELECT id, price, id, timestamptz '2001-02-03 04:05:06' AS made, interval '3 days' AS kept "
      "FROM stock ORDER BY stock.id DESC; -- all";
  CHECK(query.rows("Query.id Query.price Query.made Query.kept") ==
        Lines{"12||2001-02-03 04:05:06|3 days", "10|4|2001-02-03 04:05:06|3 days",
              "2|2.5|2001-02-03 04:05:06|3 days", "1|2.5|2001-02-03 04:05:06|3 days"});
}

TEST_CASE(
    "A query's money stays money, and it selects and sorts by values that PostgreSQL does not compare") {
  RunQuery query({}, BackEnd::Postgres);
  // PostgreSQL's json type has no order and no equality. Stock 1 gets no note, so that a NULL is
  // sorted as well.
  query.server.execute(
      "ALTER TABLE stock ADD note json; UPDATE stock SET note = CAST('[' || id || ']' AS json) WHERE id > 1");
  query.addTable("stock", query.logOn());
  query.columns = {{"stock.id"}, {"stock.price"}, {"stock.note"}};
  CHECK(query.typeOf("Query.price") == FieldType::Currency);
  query.sorts = {{"stock.note", 1}};
  // The notes sort as texts in descending order: "[2]", "[12]", "[10]", and the NULL of stock 1
  // last.
  CHECK(query.rows("Query.id Query.price") == Lines{"2|2.5", "12|", "10|4", "1|2.5"});
  query.filters = {{"stock.note", condition(DictCondition::Equal), {"[10]"}}};
  CHECK(query.rows("Query.id Query.price") == Lines{"10|4"});
}

TEST_CASE("A query links and searches texts whose columns have rules of their own in PostgreSQL") {
  RunQuery query({}, BackEnd::Postgres);
  // One column compares byte by byte, the other ignores letter case. The two rules meet in the
  // link, which must follow the second: 'Oslo' finds 'OSLO', so both trips come out.
  query.server.execute(R"(
      CREATE COLLATION anycase (provider = icu, locale = 'und-u-ks-level2', deterministic = false);
      CREATE TABLE towns(name text COLLATE "C"); INSERT INTO towns VALUES ('Lund'), ('Oslo');
      CREATE TABLE trips(town text COLLATE anycase, id int); INSERT INTO trips VALUES ('Lund', 1), ('OSLO', 2))");
  for (const char* table : {"towns", "trips"}) query.addTable(table, query.logOn());
  query.columns = {{"trips.id"}};
  query.sorts = {{"trips.id", 0}};
  query.links = {{"towns.name", "trips.town"}};
  CHECK(query.rows("Query.id") == Lines{"1", "2"});
  query.filters = {{"trips.town", condition(DictCondition::Contains), {"SL"}}};
  CHECK(query.rows("Query.id") == Lines{"2"});
}

TEST_CASE("A query links, sorts and searches texts that have the collation of another program in SQLite") {
  RunQuery query({}, BackEnd::Sqlite);
  // The schema's text is changed by hand, so the column ends up with a collation named LOCALIZED
  // that this SQLite does not know. Statements that compare by it would be refused.
  query.server.execute(R"(
      CREATE TABLE towns(name text COLLATE NOCASE); INSERT INTO towns VALUES ('Lund'), ('Oslo'), ('Bergen');
      CREATE TABLE trips(town text, id int); INSERT INTO trips VALUES ('Oslo', 1), ('Lund', 2), ('Bergen', 3);
      PRAGMA writable_schema = on; UPDATE sqlite_schema SET sql = replace(sql, 'NOCASE', 'LOCALIZED'))");
  for (const char* table : {"towns", "trips"}) query.addTable(table, query.logOn());
  query.columns = {{"trips.id"}};
  query.links = {{"towns.name", "trips.town"}};
  query.sorts = {{"towns.name", 0}};
  query.filters = {{"towns.name", condition(DictCondition::Greater), {"D"}}};
  // The filter drops Bergen, and Lund comes before Oslo, which are the trips 2 and 1.
  CHECK(query.rows("Query.id") == Lines{"2", "1"});
}

TEST_CASE("Who reads a query can serve windows while its server is busy with a row") {
  RunQuery query({"orders"}, BackEnd::Postgres);
  // The server sleeps 0.2 seconds for each of three rows. The condition holds for each, and the
  // part with i ties the pause to the row.
  query.sqlText = "SELECT i FROM generate_series(1, 3) i WHERE pg_sleep(0.2 + 0 * i) IS NOT NULL";
  query.write();
  const auto catalog = query.open();
  DictQueryDocument& document = *catalog->GetDocument()->AsQuery();
  REQUIRE(document.Run(true) == 0);
  LinkedTables report;
  REQUIRE(report.database.SetDocument(&document) == 0);
  report.database.catalog = catalog;
  report.use("Query.i");
  CHECK(report.rows() == Lines{"1", "2", "3"});
  // More turns than rows means that windows were served during the waiting, not just between two
  // rows.
  CHECK(report.turns > 3);
}

TEST_CASE("A statement is saved when it differs from the query's own, if only in the case of its letters") {
  RunQuery query;
  query.columns = {{"orders.id"}};
  query.filters = {{"orders.note", condition(DictCondition::Equal), {"abc"}}};
  query.write();
  const auto catalog = query.open();
  auto& document = dynamic_cast<DictStoredQuery&>(*catalog->GetDocument());
  REQUIRE(document.Run(true) == 0);
  std::vector<DictStoredField*> fields{&document.GetOwnTable(0).GetStoredField(0)};
  std::string own;
  // Built with its parameters kept, as the text would be stored. It must be taken after the run,
  // before SetSQLText replaces it.
  REQUIRE(document.BuildSQLText(fields, DictParameters::Keep, own) == 0);
  std::string other = own;
  // Changes a value of the filter, "abc", and nothing else. A comparison that ignored case would
  // take the two statements for equal and lose this one.
  other.replace(other.find("abc"), 3, "ABC");
  for (const std::string& text : {own, other}) {
    document.SetSQLText(text);
    std::unique_ptr<QMTLVFile> file;
    REQUIRE(QMOpenDiskFile(query.path, CFile::modeCreate | CFile::modeReadWrite, file) == 0);
    REQUIRE(catalog->SaveToStream(*file, /*withData=*/false) == 0);
    REQUIRE(file->Close() == 0);
    // The query's own text is stored as an empty one, so the statement is built again from columns
    // and filters after opening. Only a different text is kept.
    CHECK(query.open()->GetDocument()->AsQuery()->GetSQLText() == (text == own ? "" : text));
  }
}

TEST_CASE("A value that is given once the query has run changes its rows") {
  // Runs once with a statement that is built from the filter and once with one that is typed. A
  // new value must reach both.
  for (const char* statement : {"", "SELECT id FROM orders WHERE amount > {?Least} ORDER BY id"}) {
    RunQuery query({"orders"});
    query.columns = {{"orders.id"}};
    query.filters = {{"orders.amount", condition(DictCondition::Greater), {"{?Least}"}}};
    query.sorts = {{"orders.id", 0}};
    query.sqlText = statement;
    query.parameters = {{"Least", FieldType::Number, std::string(8, '\0')}};
    query.write();
    const auto catalog = query.open();
    DictQueryDocument& document = *catalog->GetDocument()->AsQuery();
    REQUIRE(document.Run(true) == 0);
    LinkedTables report;
    QMThrowError(report.database.SetDocument(&document));
    report.database.catalog = catalog;
    report.use("Query.id");
    // Gives the value the way a report does. It is scaled first, because numbers are held in units
    // of kNumberScale.
    const auto giveLeast = [&](double amount) {
      const double value = amount * kNumberScale;
      const DSPromptingVarValue least(*document.GetFieldManager().FindParameterField("Least"), &value);
      bool changed = false;
      CHECK(report.definition.SetParameterValues("Least", least.BuildDriverValues(), changed) == 0);
    };
    giveLeast(10);
    CHECK(report.rows() == Lines{"11", "14"});

    // A read that goes on keeps its rows: first those of the last run, then those of an open query.
    dynamic_cast<DictStoredQuery&>(document).SetUsesSavedData(true);
    // Begins with 10 in force, so the rows are 11 and 14. After the first row 6 is given, yet 14
    // must follow and then the end. The next read has 11, 13 and 14; giving 10 in the middle must
    // still bring 13 and then a third row.
    for (const double amount : {6.0, 10.0}) {
      REQUIRE(DBDefPrepareRead(report.database) == 0);
      std::string row;
      bool got = false;
      CHECK(report.next(row, got) == 0);
      giveLeast(amount);
      CHECK(report.next(row, got) == 0);
      CHECK(row == (amount == 6 ? "14" : "13"));
      CHECK(report.next(row, got) == 0);
      CHECK(got == (amount == 10));
      DBDefEndRead(report.database);
    }
    // A read that starts afresh uses the value given last, which is 10.
    CHECK(report.rows() == Lines{"11", "14"});
  }
}

TEST_CASE("A query with a statement of its own is saved without a log-on") {
  static_cast<void>(DialogScript::failures());  // those of other cases
  for (const bool hasColumns : {true, false})
    for (const bool isServerThere : {true, false}) {
      CAPTURE(hasColumns);
      CAPTURE(isServerThere);
      RunQuery query({"orders"});
      if (hasColumns) query.columns = {{"orders.id"}};
      query.sqlText = "SELECT id FROM orders";
      query.write();
      const auto catalog = query.open();
      REQUIRE(catalog->GetDocument()->AsQuery()->Run(true) == 0);
      auto& table = dynamic_cast<DBServerTableSource&>(catalog->GetPhysicalTables().GetAt(0));
      // Leads the table to a file that does not exist. An attempt to log on during saving would
      // fail or show a dialog, and the checks below would notice.
      if (!isServerThere) table.SetLogOn(sqliteLogOn("/nowhere/shop.db"));
      std::unique_ptr<QMTLVFile> file;
      REQUIRE(QMOpenDiskFile(query.path, CFile::modeCreate | CFile::modeReadWrite, file) == 0);
      REQUIRE(catalog->SaveToStream(*file, /*withData=*/false) == 0);
      REQUIRE(file->Close() == 0);
      CHECK(DialogScript::failures() == "");
      CHECK(query.open()->GetDocument()->AsQuery()->GetSQLText() == query.sqlText);
    }
}

TEST_CASE("A query that is saved with its rows opens without its server") {
  RunQuery query;
  // Holds values that are hard to keep: a text of 600 letters with a ß at its end, a price with a
  // fraction of cents, a very large negative one, and NULLs. The blob stays out of the statement.
  query.server.execute(
      "CREATE TABLE odd(id integer PRIMARY KEY, long text, price money, made datetime, raw blob,"
      " yes boolean); INSERT INTO odd VALUES (1, '" +
      std::string(600, 'z') +
      "ß', 0.29, '2001-02-03 04:05:06', x'1A00', 1), (2, NULL, -1e20, NULL, NULL, 0)");
  // odd.id = orders.id - 9 gives the orders 10 and 11 a row of odd and the others NULLs. The outer
  // joins keep all five orders.
  query.sqlText =
      "SELECT orders.id, note, name, long, price, made, yes FROM orders LEFT JOIN customers ON customer = "
      "customers.id LEFT JOIN odd ON odd.id = orders.id - 9 ORDER BY orders.id";
  query.write();
  const std::string columns = "Query.id Query.note Query.name Query.long Query.price Query.made Query.yes";
  Lines rows;
  {
    const auto catalog = query.open();
    rows = RunQuery::rowsOf(catalog, columns);
    REQUIRE(rows.size() == 5);
    CHECK(rows[0].starts_with("10|a b |Dürr|zzz"));
    CHECK(rows[3].starts_with("13|c|Łuk|"));
    auto& document = dynamic_cast<DictStoredQuery&>(*catalog->GetDocument());
    // Must be set before saving, along with withData, for the rows to go into the query file. The
    // catalog is closed at the end of this block, so the later opening depends on the file alone.
    document.SetUsesSavedData(true);
    std::unique_ptr<QMTLVFile> file;
    REQUIRE(QMOpenDiskFile(query.path, CFile::modeCreate | CFile::modeReadWrite, file) == 0);
    REQUIRE(catalog->SaveToStream(*file, /*withData=*/true) == 0);
    REQUIRE(file->Close() == 0);
    // The copy is taken while the document is open and has its data file. It is read below as an
    // ordinary dbf table.
    copyFile(document.GetDataFilePath(), query.folder / "kept.dbf");
  }
  LinkedTables plain;
  plain.addFile("kept", query.folder / "kept.dbf");
  plain.use("kept.ID kept.NAME");
  CHECK(plain.rows()[1] == "11|Abel");
  // With the database gone, equal rows can come only from the query file.
  removeFile(query.server.server());
  const auto kept = query.open();
  CHECK(RunQuery::rowsOf(kept, columns) == rows);
  const auto holdsWholeNumbers = [&](const char* column) {
    const DictField* field = kept->GetDocument()->FindFieldByQualifiedName(column);
    return dynamic_cast<const DictResultField&>(*field).GetColumn().isWhole;
  };
  CHECK(holdsWholeNumbers("Query.id"));  // They are read as numbers, and shown without decimals.
  CHECK_FALSE(holdsWholeNumbers("Query.price"));
}

TEST_CASE("Other programs read the rows that a query keeps") {
  RunQuery query;
  query.sqlText = "SELECT id, name, born FROM customers WHERE id < 3 ORDER BY id";
  query.write();
  const auto catalog = query.open();
  REQUIRE(RunQuery::rowsOf(catalog, "Query.id Query.name").size() == 2);
  const std::string path = dynamic_cast<DictStoredQuery&>(*catalog->GetDocument()).GetDataFilePath();
  // The catalog stays open until here, as the data file is its document's. The expected text has
  // the name with its umlaut and the dates in ISO form.
  CHECK(xbaseRowsOf(path) == "1|Dürr|1990-05-17\n2|Abel|1985-01-02\n");
}

TEST_CASE("A report that is based on a query file opens without it") {
  RunQuery query;
  query.columns = {{"customers.name"}, {"orders.amount", kSum}};
  query.links = {{"orders.customer", "customers.id"}};
  query.filters = {{"orders.id", condition(DictCondition::Less), {"13"}}};
  query.sorts = {{"customers.name", 0}};
  constexpr char kColumns[] = "Query.name Query.amount(SUM)";
  const Lines rows = query.rows(kColumns);
  REQUIRE(rows.size() == 2);
  std::string stored;
  {
    const auto catalog = query.open();
    REQUIRE(catalog->GetDocument()->AsQuery()->Run(true) == 0);
    LinkedTables report;
    QMThrowError(report.database.SetDocument(catalog->GetDocument()));
    report.database.catalog = catalog;
    // The report keeps where the query file lies, which the recheck and the test for changes use
    // below. Its definition is written into a string that both rounds read.
    report.database.location = query.path;
    report.use(kColumns);
    REQUIRE(sample::writeDefinition(report.database, stored) == 0);
    CHECK(DBRecheckQueryFile(report.database) == 0);
  }
  // The order matters: the file is removed in the second round and does not come back. Without it
  // the report counts as changed, but its own copy of the query still runs on the server.
  for (const bool isThere : {true, false}) {
    CAPTURE(isThere);
    if (!isThere) removeFile(query.path);
    std::unique_ptr<DBOpenedDatabase> database;
    REQUIRE(sample::readDefinition(stored, database) == 0);
    REQUIRE(database->HasDocument());
    CHECK(DBDefHasChanged(*database) == !isThere);
    CHECK(RunQuery::rowsOf(std::dynamic_pointer_cast<DictStoredCatalog>(database->catalog), kColumns) ==
          rows);
  }
}

TEST_CASE("A query can be verified where a user has led its tables") {
  RunQuery query({"orders"});
  query.columns = {{"orders.id"}};
  query.write();
  LinkedTables report;
  REQUIRE(DBAttachDocumentFile(report.database, query.path) == 0);
  const std::string copy = query.folder / "copy.db";
  copyFile(query.server.server(), copy);
  DBServerLogOn logOn = sqliteLogOn(copy);
  DBSessionAnswer answer;
  REQUIRE(DBRegistryLogOnSession(kSqlDriver, logOn, {}, answer) == 0);
  auto& orders = dynamic_cast<DBServerTableSource&>(*report.database.document->CollectTables()[0]);
  // Leads the table to the session on the copied database, whose log-on differs from that in the
  // query file. The recheck must accept this.
  REQUIRE(orders.RefreshSession(answer.session->handle));
  CHECK(DBRecheckQueryFile(report.database) == 0);
}

TEST_CASE("A report that is based on a query file opens while its table or its server is away") {
  for (const bool isServerAway : {false, true}) {
    CAPTURE(isServerAway);
    RunQuery query({"orders"});
    query.columns = {{"orders.id"}};
    query.write();
    std::string stored;
    {
      LinkedTables report;
      REQUIRE(DBAttachDocumentFile(report.database, query.path) == 0);
      report.use("Query.id");
      REQUIRE(sample::writeDefinition(report.database, stored) == 0);
    }
    const std::string server = query.server.server(), away = query.folder / "away.db";
    // Takes the table or the whole database file away, or brings it back. The file goes by a
    // rename, so its content stays as it is.
    const auto move = [&](bool back) {
      if (isServerAway)
        std::filesystem::rename(back ? away : server, back ? server : away);
      else
        query.server.execute(back ? "ALTER TABLE gone RENAME TO orders"
                                  : "ALTER TABLE orders RENAME TO gone");
    };
    move(false);
    std::unique_ptr<DBOpenedDatabase> database;
    REQUIRE(sample::readDefinition(stored, database) == 0);
    REQUIRE(database->HasDocument());
    const auto catalog = std::dynamic_pointer_cast<DictStoredCatalog>(database->catalog);
    CHECK(RunQuery::rowsOf(catalog, "Query.id") == Lines{"failed"});
    move(true);
    // The same catalog runs again without being opened anew, so the earlier failure must not have
    // left it unusable.
    CHECK(RunQuery::rowsOf(catalog, "Query.id") == Lines{"10", "11", "12", "13", "14"});
    DialogScript::failures();  // The driver's own messages.
  }
}

TEST_CASE("A query that has moved with its database is up to date, and hinders no writer before it is read") {
  RunQuery query({"orders"});
  query.columns = {{"orders.id"}};
  query.write();
  const TestFolder there;
  // The query file still names the old folder. Its database lies next to it now under the same
  // name, and that is how it has to be found.
  const std::string server = there / fileNameOf(query.server.server()), path = there / "shop.qry";
  std::filesystem::rename(query.server.server(), server);
  std::filesystem::rename(query.path, path);

  LinkedTables report;
  REQUIRE(DBAttachDocumentFile(report.database, path) == 0);
  // Another connection writes after the report has been attached. An attached report must
  // therefore hold no lock, and the read that follows sees just order 10.
  SqliteDatabase(server).execute("DELETE FROM orders WHERE id > 10");
  report.use("Query.id");
  CHECK(report.rows() == Lines{"10"});
  CHECK_FALSE(DBDefHasChanged(report.database));
}

// The report keeps the type that each column had when it was designed.
TEST_CASE("A report finds the columns of its query by their names when the query gives others") {
  const Lines rows{"1|5.5|a", "2|6.5|b"};
  const std::string longText(400, 'z');
  // Each case gives the table new columns while the report is open. In turn they change the order,
  // the case of a name and the types, bring an unknown column, and drop one. A case with a failure
  // but no rows cannot be repaired; the text of 400 letters can, by verifying.
  const struct {
    std::string columns, values;
    Lines expected;
    std::string failure = "";
  } cases[] = {
      {"note varchar(9), id integer, amount numeric", "('a', 1, 5.5), ('b', 2, 6.5)", rows},
      {"\"Note\" varchar(9), id integer, amount numeric", "('a', 1, 5.5), ('b', 2, 6.5)", rows},
      {"more integer, amount varchar(9), id numeric, note text", "(7, '5.5', 1, 'a'), (8, '6.5', 2, 'b')",
       rows},
      {"id integer, note text, amount integer", "(1, 'a', 5), (2, NULL, NULL)", {"1|5|a", "2||"}},
      {"id integer, note varchar(9)", "(1, 'a')", {}, "Query.amount"},
      {"id integer, amount numeric, note text",
       "(1, 5.5, 'a'), (2, 6.5, '" + longText + "')",
       {"1|5.5|a", "2|6.5|" + longText},
       "400 bytes"},
  };
  for (const BackEnd backEnd : kBackEnds)
    for (const auto& test : cases) {
      CAPTURE(int(backEnd));
      CAPTURE(test.columns);
      RunQuery query({}, backEnd);
      const auto makeTable = [&](const std::string& columns, const std::string& values) {
        query.server.execute("DROP TABLE IF EXISTS goods; CREATE TABLE goods(" + columns +
                             "); INSERT INTO goods VALUES " + values);
      };
      makeTable("id integer, amount numeric, note varchar(9)", "(1, 5.5, 'a'), (2, 6.5, 'b')");
      LinkedTables report;
      query.attachGoods(report, "SELECT * FROM goods ORDER BY id");
      report.use("Query.id Query.amount Query.note");
      CHECK(report.rows() == rows);

      // The statement is SELECT *, so the result follows the new table at once while the report
      // still expects the old columns.
      makeTable(test.columns, test.values);
      if (!test.failure.empty()) {
        const ErrorCode failure = guarded([&] { report.rows(); });
        REQUIRE(failure);
        // The error that arrives wraps others. The innermost one tells the column or the length,
        // so the chain is followed to its end.
        QMErrorInfoPtr reason = QMGetCurrentError();
        while (reason->cause()) reason = reason->cause();
        CHECK(reason->text().find(test.failure) != std::string::npos);
        if (test.expected.empty()) continue;
        // The text no longer fits the width that the report had noted. Verifying takes over the
        // new one, after which the report counts as unchanged and can read.
        CHECK(report.definition.HasChanged());
        CHECK(report.definition.Verify({.silently = true}) == 0);
        CHECK_FALSE(report.definition.HasChanged());
      }
      CHECK(report.rows() == test.expected);
    }
}

TEST_CASE("A report prints whatever becomes of the columns of its query that it does not use") {
  const std::string longText(400, 'z');
  for (const BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    RunQuery query({}, backEnd);
    query.server.execute(
        "CREATE TABLE goods(id integer, amount integer, note varchar(9)); INSERT INTO goods VALUES (1, 5, "
        "'a')");
    LinkedTables report;
    query.attachGoods(report, "SELECT * FROM goods ORDER BY id");
    report.use("Query.id");
    query.server.execute(
        "DROP TABLE goods; CREATE TABLE goods(id integer, amount text, note text);"
        "INSERT INTO goods VALUES (1, '5', 'a'), (2, 'many', '" +
        longText + "'), (3, '7', 'b')");
    // The amount "many" is no number and a note has outgrown its column. Neither is used, so the
    // rows still print, although the definition already counts as changed.
    CHECK(report.rows() == Lines{"1", "2", "3"});
    CHECK(report.definition.HasChanged());
    report.use("Query.note");
    // As soon as the note is shown, its old width matters and the read fails until the report has
    // been verified.
    CHECK(guarded([&] { report.rows(); }));
    CHECK(report.definition.Verify({.silently = true}) == 0);
    CHECK(report.rows() == Lines{"1|a", "2|" + longText, "3|b"});
  }
}

TEST_CASE("A verified query keeps numbers that have no values now, and strings whose texts have grown") {
  RunQuery query(Lines{});
  query.server.execute("CREATE TABLE goods(amount numeric, note text); INSERT INTO goods VALUES (2, 'a')");
  LinkedTables report;
  query.attachGoods(report, "SELECT amount * 2 AS twice, note FROM goods");
  report.use("Query.twice Query.note");
  const std::string longText(400, 'z');
  // In the first round the table is empty, so nothing fails or has changed. In the second its one
  // row has a NULL and a text of 400 letters, which does not fit until it is verified.
  for (const std::string& note : {std::string(), longText}) {
    query.server.execute("DELETE FROM goods");
    if (!note.empty()) query.server.execute("INSERT INTO goods VALUES (NULL, '" + note + "')");
    CHECK(bool(guarded([&] { report.rows(); })) == !note.empty());
    CHECK(report.definition.HasChanged() == !note.empty());
    CHECK(report.definition.Verify({.silently = true}) == 0);
    // A computed column has no declared type in SQLite, and here it has no value either from which
    // one could be told. Verifying must therefore keep the type that the report knows.
    for (const auto& [name, type] :
         {std::pair("Query.twice", FieldType::Number), {"Query.note", FieldType::String}}) {
      DBColumnInfo column;
      QMThrowError(DBDefDescribeField(report.database, report.field(name), column));
      CHECK(column.type == type);
    }
  }
  CHECK(report.rows() == Lines{"|" + longText});
}

TEST_CASE("A query can be verified as soon as its texts have grown, before a read fails") {
  RunQuery query(Lines{});
  query.server.execute("CREATE TABLE goods(note text); INSERT INTO goods VALUES ('a')");
  LinkedTables report;
  query.attachGoods(report, "SELECT note FROM goods");
  report.use("Query.note");
  CHECK_FALSE(report.definition.HasChanged());
  const std::string longText(400, 'z');
  query.server.execute("UPDATE goods SET note = '" + longText + "'");
  // No row has been read since the update, so the change is noticed by a look at the query's
  // result and not by a failed read.
  CHECK(report.definition.HasChanged());
  CHECK(report.definition.Verify({.silently = true}) == 0);
  CHECK_FALSE(report.definition.HasChanged());
  CHECK(report.rows() == Lines{longText});
}

TEST_CASE(
    "A report that is opened while a column of its query is missing keeps the query, and names the column") {
  RunQuery query({"orders"});
  query.sqlText = "SELECT * FROM orders";
  query.write();
  std::string stored;
  {
    LinkedTables report;
    REQUIRE(DBAttachDocumentFile(report.database, query.path) == 0);
    report.use("Query.amount Query.id");
    REQUIRE(sample::writeDefinition(report.database, stored) == 0);
  }
  query.server.execute("ALTER TABLE orders RENAME COLUMN amount TO sum");
  std::unique_ptr<DBOpenedDatabase> database;
  REQUIRE(sample::readDefinition(stored, database) == 0);
  // The definition is read while the server calls the column sum. The report must keep its field
  // under the old name, so that it works again once the column is back.
  CHECK(database->document->FindFieldByQualifiedName("Query.amount"));
  query.server.execute("ALTER TABLE orders RENAME COLUMN sum TO amount");
  CHECK(RunQuery::rowsOf(std::dynamic_pointer_cast<DictStoredCatalog>(database->catalog),
                         "Query.id Query.amount")[0] == "10|5.5");
}

TEST_CASE("A query gives a text whole that is longer than the thousands before it") {
  const std::string longText(1000, 'z');
  for (const BackEnd backEnd : kBackEnds) {
    CAPTURE(int(backEnd));
    RunQuery query({}, backEnd);
    // Row 10050 is the only long one among 10100, far behind the start. A width taken from the
    // first thousands of rows would cut it.
    query.server.execute(
        "CREATE TABLE goods(id integer, note text); INSERT INTO goods WITH RECURSIVE n(i) AS "
        "(SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 10100) SELECT i, 'a' FROM n;"
        "UPDATE goods SET note = '" +
        longText + "' WHERE id = 10050");
    query.addTable("goods", query.logOn());
    // Once as a plain column, and once as an expression, for which the server has no declared
    // length. Row 10050 has the index 9 + 10040 = 10049.
    for (const char* value : {"note", "lower(note) AS note"}) {
      CAPTURE(value);
      query.sqlText = "SELECT " + std::string(value) + " FROM goods ORDER BY id";
      CHECK(query.rows("Query.note")[10049] == longText);
    }
  }
}

TEST_CASE("A query without tables runs on a server of its own") {
  RunQuery query(Lines{});
  query.sqlText = "SELECT name FROM customers WHERE born < {?Day}";
  // There is no table that could bring a log-on, so the query carries one itself. Of the customers
  // Abel, born in 1985, is before 1988; Łuk has no date and does not count.
  query.ownLogOn = sqliteLogOn(query.server.server());
  std::string day;
  appendNumber(day, QMDateToDayNumber(1988, 1, 1));
  query.parameters = {{"Day", FieldType::Date, day}};
  CHECK(query.rows("Query.name") == Lines{"Abel"});
}

namespace {

// One table of a server, as a query that is built, one that is typed, and a dictionary show it.
struct OrdersByDocument {
  OrdersByDocument() {
    built.addTable("orders", postgresLogOn(shop.server()));
    built.columns = {{"orders.id"}};
    typed.sqlText = "SELECT id FROM orders";
    typed.ownLogOn = postgresLogOn(shop.server());
    dictionary.addServerTable("orders", postgresLogOn(shop.server()));
    dictionary.addViewOfAll();
    built.write();
    typed.write();
    dictionary.write();
  }

  // Each is open in a report while a program is logged on, which may log off afterwards.
  template <class Check>
  void whileLoggedOn(const Check& check) {
    // Takes the three files in turn. The program's log-on comes first, then a report opens the
    // file and is closed again at the end of the block. Only then can the log-off succeed.
    for (const std::string& path : {built.path, typed.path, dictionary.path}) {
      CAPTURE(path);
      client = {kSqlDriver, postgresLogOn(shop.server())};
      REQUIRE(DBLogOnServerByName(client, session) == 0);
      {
        LinkedTables report;
        REQUIRE(DBAttachDocumentFile(report.database, path) == 0);
        check(report, path == dictionary.path ? "orders.id" : "Query.id");
      }
      CHECK(DBLogOffServerByName(kSqlDriver, client.logOn) == 0);
    }
    CHECK(DBPhysicalManager::Stop() == 0);
  }

  // Declared first, so that it exists before the makers that log on to it and is destroyed after
  // them.
  const SampleDatabase shop{BackEnd::Postgres, kShop};
  QueryMaker built, typed;
  DictionaryMaker dictionary;
  // Kept as members so that a check can use the program's log-on and its session while the report
  // is open.
  DBClientLogOn client;
  DBSessionHandle session = kNoSession;
};

}  // namespace

TEST_CASE("A server is in use while a report reads a query or a dictionary on it") {
  OrdersByDocument orders;
  orders.whileLoggedOn([&](LinkedTables& report, const char* column) {
    report.use(column);
    CHECK(report.rows().size() == 5);
    // The report has read its rows, yet it still counts as a user of the server. The refused
    // log-off must also leave it able to read again.
    CHECK(DBLogOffServerByName(kSqlDriver, orders.client.logOn) == error::serverInUse);
    CHECK(report.rows().size() == 5);
  });
}

TEST_CASE("A log-on that goes on when its server is back outlasts the trial of a query or a dictionary") {
  OrdersByDocument orders;
  orders.whileLoggedOn([&](LinkedTables& report, const char*) {
    // The session is treated as lost, as if the server had gone for a while. The trial must bring
    // it back without a prompt, and the log-off in whileLoggedOn then shows that the log-on still
    // exists.
    DBDropLostSession(orders.session);
    const DBSilentLogOn withoutPrompts;
    CHECK(DBDefLogOnTableServer(report.database, 0) == 0);
  });
}

TEST_CASE("The trial of a query without tables notices that its server has gone") {
  const SampleDatabase shop(BackEnd::Postgres, kShop);
  DBClientLogOn client{kSqlDriver, postgresLogOn(shop.server())};
  DBSessionHandle session = kNoSession;
  REQUIRE(DBLogOnServerByName(client, session) == 0);
  // Who brings no password shares the log-on, whoever he is.
  for (const char* user : {kPostgresUser, "somebody"}) {
    CAPTURE(user);
    QueryMaker typed;
    typed.sqlText = "SELECT id FROM orders";
    typed.ownLogOn = DBServerLogOn{{.serverName = shop.server(), .userId = user}};
    typed.write();
    LinkedTables report;
    REQUIRE(DBAttachDocumentFile(report.database, typed.path) == 0);
    // The server is there, goes away and returns. The trial must really ask it each time: a
    // session that was open before is no proof that it still answers.
    for (const bool isAway : {false, true, false}) {
      shop.postgres().setAway(isAway);
      CHECK(DBDefLogOnTableServer(report.database, 0) == (isAway ? error::serverNotOpened : ErrorCode()));
    }
  }
  CHECK(DBPhysicalManager::Stop() == 0);
}

TEST_CASE("A query that is based on a dictionary runs without it") {
  RunQuery query({"orders"});
  // A dictionary that does not exist. The query has its own tables with their log-ons, so it can
  // run without asking for it.
  query.dictionary = "/nowhere/shop.dc5";
  query.columns = {{"orders.id"}, {"orders.amount", kSum}};
  query.filters = {{"orders.id", condition(DictCondition::Less), {"12"}}};
  query.sorts = {{"orders.id", 1}};
  CHECK(query.rows("Query.id Query.amount(SUM)") == Lines{"11|20", "10|5.5"});
}

TEST_CASE("A query that another program has written gives the rows of its server") {
  RunQuery file;
  const std::string equal = std::to_string(condition(DictCondition::Equal));
  // The file comes from a script and not from this class's lists; only the path and the server are
  // borrowed. It shows the tables under other names than they have on the server.
  makeFile("query", "query Bestellungen\nserver " + file.server.server() + R"(
table customers
column id number
column name text 12
table orders
column id number
column customer number
shown Orders
field orders.id
shown Kunden
field customers.name
link orders.customer = customers.id
sort 0 0 orders.id
filter )" + equal + " 1 1 customers.name = Dürr\n",
           file.path);
  const auto catalog = file.open();
  CHECK(catalog->GetName() == "Bestellungen");
  // The filter leaves the orders 10 and 12 of Dürr. The result is read under the table name Query,
  // whatever name the query itself has.
  CHECK(RunQuery::rowsOf(catalog, "Query.id Query.name") ==
        file.expected("SELECT o.id, name FROM orders o, customers c WHERE c.id = customer AND name = 'Dürr' "
                      "ORDER BY o.id"));
}
