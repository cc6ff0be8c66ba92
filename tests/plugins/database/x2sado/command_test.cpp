/*
 * Opens commands, plain SQL as well as nested SHAPE texts, on sample databases of both back ends
 * and compares their columns and rows with one flat text. openCommand turns a text into a single
 * query and the titles of its columns, and opened() runs that query inside another SELECT, as a
 * caller would. What can't be understood or run comes back as sql::Failure, whose message the
 * later tests look into.
 */
#include "plugins/database/x2sado/command.h"

#include <doctest/doctest.h>

#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/session.h"
#include "support/sample_database.h"

using namespace vr;

namespace {

// The gaps are on purpose: Bo has no order, order 8 has no lines and order 9 has two. They show
// that a parent without children keeps its row and that one with several is repeated.
constexpr char kShop[] = R"(
  CREATE TABLE customers(id int, name varchar(10), country varchar(10));
  INSERT INTO customers VALUES (1, 'Ana', 'ES'), (2, 'Bo', 'SE'), (3, 'Cleo', 'ES');
  CREATE TABLE orders(id int, customer int, total int);
  INSERT INTO orders VALUES (7, 3, 70), (8, 1, 80), (9, 1, 90);
  CREATE TABLE lines(orderid int, item varchar(10));
  INSERT INTO lines VALUES (9, 'tea'), (7, 'milk'), (9, 'bread');
  CREATE TABLE titled(id int);
  INSERT INTO titled VALUES (5);)";

std::string cellText(const sql::Cell& cell) {
  if (cell.kind == sql::CellKind::Null) return "-";
  // The scale of a decimal is left out, which does for the whole numbers of these tests.
  return cell.kind == sql::CellKind::Decimal ? std::to_string(cell.integer) : std::string(cell.bytes);
}

// The names of the columns, then each row behind "|".
std::string opened(const SampleDatabase& database, const std::string& text) {
  const auto session = std::make_shared<sql::Session>(sql::resolveDataSource(
      {.server = database.server(), .user = kPostgresUser, .password = kPostgresPassword}));
  // The rows are streamed from this transaction, so it must last until the final one is read.
  const sql::Transaction transaction(session);
  const sql::Command command = sql::openCommand(*transaction, text);
  std::string result;
  for (const sql::Column& column : command.columns) result += column.name + ' ';
  // The query has to work in brackets, and its rows must keep their order although the outer
  // SELECT asks for none.
  const auto rows = transaction->stream("SELECT * FROM (" + command.query + ") AS t");
  while (const sql::Cell* cells = rows->next()) {
    result += "| ";
    for (size_t i = 0; i < command.columns.size(); ++i) result += cellText(cells[i]) + ' ';
  }
  return result;
}

}  // namespace

TEST_CASE("A command is one table, in the order of its tree") {
  // Each query sorts its own level. The tree keeps this: Cleo, Bo, Ana, and below Ana order 9
  // before order 8.
  const std::string customers = "{SELECT id, name FROM customers ORDER BY name DESC}",
                    orders = "{SELECT id, customer FROM orders ORDER BY id DESC}",
                    lines = "{SELECT orderid, item FROM lines}";
  // Repeated names get a number, also when they differ only in case: id, id_2, ID_3. A child's
  // columns carry its alias in front, as in "o-id", and COMPUTE puts the grouping columns before
  // the rows of the group. Quotes and braces inside comments must not end a query.
  const struct {
    std::string text, result;
  } cases[] = {
      {"SELECT name FROM customers ORDER BY 1; ", "name | Ana | Bo | Cleo "},
      {"SELECT name FROM customers ORDER BY 1; -- all;\n/* of them; */ ; ", "name | Ana | Bo | Cleo "},
      {"SELECT c.id, o.id, o.total AS \"ID\" FROM customers c JOIN orders o ON o.customer = c.id -- both\n"
       "ORDER BY 2",
       "id id_2 ID_3 | 3 7 70 | 1 8 80 | 1 9 90 "},
      {"SELECT id, id FROM Titled",
       "id id_2 | 5 5 "},  // The columns get their titles by a query of that name.
      {"SHAPE " + customers + " APPEND (" + orders + " AS o RELATE id TO customer)",
       "id name o-id o-customer | 3 Cleo 7 3 | 2 Bo - - | 1 Ana 9 1 | 1 Ana 8 1 "},
      {"(c) shape " + customers + " AS [a b] APPEND ((SHAPE " + orders + " AS o APPEND (" + lines +
           " AS l RELATE 'id' TO 'orderid') AS \"the lines\") AS o RELATE id TO customer) AS o",
       "id name o-id o-customer o-the lines-orderid o-the lines-item "
       "| 3 Cleo 7 3 7 milk | 2 Bo - - - - | 1 Ana 9 1 9 tea | 1 Ana 9 1 9 bread | 1 Ana 8 1 - - "},
      {"SHAPE {SELECT name, country FROM customers -- Ana's }\n; /* } */} AS c COMPUTE c BY country",
       "country c-name c-country | ES Ana ES | ES Cleo ES | SE Bo SE "},
      {"SHAPE (SHAPE {SELECT id, country FROM customers} AS c APPEND ({SELECT customer, total FROM orders} "
       "AS o "
       "COMPUTE o BY total RELATE id TO customer) AS o) AS c COMPUTE c BY country, id",
       "country id c-id c-country c-o-customer c-o-total "
       "| ES 1 1 ES 1 80 | ES 1 1 ES 1 90 | ES 3 3 ES 3 70 | SE 2 2 SE - - "},
  };
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase shop(backEnd, kShop);
    for (const auto& one : cases) {
      CAPTURE(one.text);
      CHECK(opened(shop, one.text) == one.result);
    }
  }
}

TEST_CASE("A text that is no command says from where on") {
  // The message is only a part to look for. An empty one is found in every message, so there it
  // counts only that the text is refused, as the back ends word such errors differently.
  const struct {
    std::string text, message;
  } cases[] = {
      {"SHAPE {SELECT 1 AS a} AS c COMPUTE d BY a", "understood from \"BY a\""},
      {"SHAPE {SELECT 1 AS a} AS c COMPUTE c, SUM(c.a) BY a", "understood from \", SUM(c.a) BY a\""},
      {"SHAPE {SELECT 1 AS a} APPEND ({SELECT 1 AS b} AS c RELATE a TO b), ({SELECT 2 AS b} AS d RELATE a TO "
       "b)",
       "understood from \", ({SELECT 2"},
      {"SHAPE {SELECT 1 AS a} APPEND ({SELECT 1 AS b} AS c)", "understood from \")\""},
      {"SHAPE {SELECT 1 AS a} APPEND ({SELECT 1 AS b} AS c RELATE a TO x)", "\"c\" has no column \"x\""},
      {"SHAPE {SELECT '}", "understood from \"{SELECT '}\""},
      {"SHAPE " + std::string(1000, '('), "understood from \"((("},
      {"SELECT 1) AS x; DROP TABLE customers; --", ""},
      {"SELECT 1; SELECT 2", ""},
      {"SELECT name FROM customers WHERE id = $1", "The parameter \"$1\" has no value."},
      {"SELECT name FROM customers WHERE id = ?", ""},
      {"SELECT \"nmae\" FROM customers", "nmae"},
      {"SHAPE {SELECT 1) AS x, (SELECT 2}", ""},
      {"", ""},
  };
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase shop(backEnd, kShop);
    for (const auto& one : cases) {
      CAPTURE(one.text);
      // This word stays when nothing is thrown, and the first check then fails.
      std::string message = "taken";
      try {
        opened(shop, one.text);
      } catch (const sql::Failure& failure) {
        message = failure.what();
      }
      CHECK(message != "taken");
      CHECK(message.find(one.message) != message.npos);
    }
  }
}

// A view keeps its texts in double quotes, which SQLite stored with it.
TEST_CASE("What a query itself writes in double quotes is a name, also on SQLite") {
  // SQLite takes a name in double quotes for a text when no column is called so. The view needs
  // that for "open", while the same spelling in a query must be an error, or a mistyped column
  // would quietly become a text.
  const SampleDatabase database(BackEnd::Sqlite, R"(
    CREATE TABLE t("a""b`c" INT, state TEXT, day TEXT);
    INSERT INTO t VALUES (1, 'open', '2024-01-31'), (2, 'done', '2023-01-31');
    CREATE VIEW jobs AS SELECT * FROM t WHERE state = "open";)");
  // The first query reads through the view, so the view's own quotes must go on working. Quotes
  // inside a text, a comment or square brackets are no names, and the alias "S" is one although no
  // column has it.
  const std::pair<const char*, const char*> taken[] = {
      {R"(SELECT "a""b`c", 'say "x"' AS [n "1"] FROM /* "y */ jobs)", "a\"b`c n \"1\" | 1 say \"x\" "},
      {R"(SELECT "State", max("day") FROM "t" GROUP BY "state" ORDER BY 1 DESC)",
       "state max(\"day\") | open 2024-01-31 | done 2023-01-31 "},
      {R"(SELECT "t"."state" AS "S" FROM t WHERE "state" = 'open' ORDER BY "S")", "S | open "},
  };
  for (const auto& [query, result] : taken) CHECK(opened(database, query) == result);

  // The unknown name stands in each kind of place in turn: among the columns, in an aggregate, in
  // a condition, in an inner query, as an argument and in the order.
  for (const char* refused :
       {R"(SELECT day, "stat" FROM t)", R"(SELECT sum("stat") FROM t)",
        R"(SELECT * FROM t WHERE state = "stat")",
        R"(SELECT * FROM t WHERE day BETWEEN (SELECT min(day) FROM t WHERE 1 = 1 AND "stat" = 'x') AND 'z')",
        R"(SELECT strftime("stat", day) FROM t)", R"(SELECT * FROM jobs ORDER BY "stat")"}) {
    CAPTURE(refused);
    CHECK_THROWS_WITH_AS(opened(database, refused),
                         "no such column: stat. Names stand in double quotes, and texts in single quotes.",
                         sql::Failure);
  }
  // Without quotes the name can't have been meant as a text, so the message has no advice about
  // them.
  CHECK_THROWS_WITH_AS(opened(database, "SELECT stat FROM t"), "no such column: stat", sql::Failure);
}
