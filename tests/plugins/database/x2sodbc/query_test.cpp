/*
 * Runs a report driver's reads against small sample databases in SQLite, PostgreSQL or both, and
 * compares the rows with what is expected. Each test fills a SampleDatabase, opens a DriverSession
 * on it and then makes DriverReads from table descriptions, links between tables and options such
 * as sorts or key fields. Rows come back as texts through next, rest or lookUp, and the statement
 * that was built can be inspected as well. Read, session and database depend on that order of
 * declaration, so that they go away in reverse.
 */
#include <doctest/doctest.h>

#include <algorithm>

#include "driver_session.h"
#include "framework/base/date.h"

using namespace vr;

namespace {

// The rows leave partners missing on both sides: nobody has id 9, one mayor is null, and person 4
// has neither land nor town. With a.id = mayor, person 2 matches Lund and Luleå, so the inner join
// has 2 rows, the left one 5, the right one 4 and the full one 7. The town 'L' is there for
// partial matches, and the pair 'no', 'Lund' agrees with a town by name but not by land.
constexpr char kPeopleAndTowns[] = R"(
  CREATE TABLE people(id int, boss int, land varchar(2), town varchar(9));
  INSERT INTO people VALUES (1, NULL, 'se', 'Lund'), (2, 1, 'no', 'Lund'), (3, 1, 'se', 'L'), (4, 3, NULL, NULL);
  CREATE TABLE towns(land varchar(2), name varchar(9), mayor int);
  INSERT INTO towns VALUES ('se', 'Lund', 2), ('se', 'Luleå', 2), ('fi', 'Lahti', 9), ('no', 'Oslo', NULL))";

// A join without ORDER BY promises no order, so both sides are sorted before they are compared.
// Duplicates stay, which means that a row too many or too few still shows.
TextRows inOrder(TextRows rows) {
  std::ranges::sort(rows);
  return rows;
}

}  // namespace

TEST_CASE("a group of tables gives the rows of the join that a person would write") {
  using enum SQLJoinType;
  // A link names the two tables by their place in the read, then the columns by their place in
  // each table: {0, 1, {0}, {2}, Equal} is people.id = towns.mayor. Several columns or several
  // links between the same tables must all hold. The last flag asks for a partial match, which
  // loosens only the last pair of columns: land must still be equal, while the town 'L' finds both
  // Lund and Luleå. No link at all gives every combination.
  const struct {
    const char* second;
    std::vector<SQLQueryLink> links;
    const char* join;
  } cases[] = {
      {"towns", {{0, 1, {0}, {2}, Equal}}, "JOIN towns b ON a.id = mayor"},
      {"towns", {{0, 1, {0}, {2}, LeftOuter}}, "LEFT JOIN towns b ON a.id = mayor"},
      {"towns", {{0, 1, {0}, {2}, RightOuter}}, "RIGHT JOIN towns b ON a.id = mayor"},
      {"towns", {{0, 1, {0}, {2}, FullOuter}}, "FULL JOIN towns b ON a.id = mayor"},
      {"towns", {{0, 1, {0}, {2}, Greater}}, "JOIN towns b ON a.id > mayor"},
      {"towns", {{0, 1, {0}, {2}, Less}}, "JOIN towns b ON a.id < mayor"},
      {"towns", {{0, 1, {0}, {2}, GreaterOrEqual}}, "JOIN towns b ON a.id >= mayor"},
      {"towns", {{0, 1, {0}, {2}, LessOrEqual}}, "JOIN towns b ON a.id <= mayor"},
      {"towns", {{0, 1, {0}, {2}, NotEqual}}, "JOIN towns b ON a.id <> mayor"},
      {"towns", {{1, 0, {2}, {0}, LeftOuter}}, "RIGHT JOIN towns b ON a.id = mayor"},  // The link leads back.
      {"towns", {{0, 1, {2, 3}, {0, 1}, Equal}}, "JOIN towns b ON a.land = b.land AND town = name"},
      {"towns",
       {{0, 1, {2}, {0}, Equal}, {0, 1, {0}, {2}, Less}},
       "JOIN towns b ON a.land = b.land AND a.id < mayor"},
      {"towns",
       {{0, 1, {2, 3}, {0, 1}, Equal, true}},
       "JOIN towns b ON a.land = b.land AND name LIKE town || '%'"},
      {"towns", {}, "CROSS JOIN towns b"},
      {"people", {{0, 1, {1}, {0}, LeftOuter}}, "LEFT JOIN people b ON a.boss = b.id"},
  };
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, kPeopleAndTowns);
    DriverSession session(database);
    for (const auto& c : cases) {
      INFO(database.server(), ": ", std::string(c.join));
      // The second table gets a name of its own, since the last case joins people to itself and
      // its columns would otherwise be ambiguous.
      DriverRead read(session, {storedTable(session, "people"), storedTable(session, c.second, "Second")},
                      {c.links});
      // The database itself works out the expected rows from the handwritten join, so a change to
      // the sample data needs no change here.
      const TextRows expected = inOrder(database.query(std::string("SELECT * FROM people a ") + c.join));
      CHECK(inOrder(read.rest()) == expected);
      CHECK(read.result == 0);
      const SQLGeneratedParts& parts = read.statement;
      // The generated text must also stand on its own: run directly, outside the driver, its
      // SELECT and FROM give the same rows.
      CHECK(inOrder(database.query(parts.select + parts.from.keyword + parts.from.body)) == expected);
    }
  }
}

TEST_CASE("rows of SQLite come as they lie in their table, whether they have numbers there or not") {
  // The rows go in as 2, 3, 1. In the first case the index holds both columns, and a scan of it
  // alone would give 1 2 3. A table WITHOUT ROWID lies in the order of its primary key and has no
  // row number to sort by. In the last case a column takes the name _rowid_ and hides the number:
  // sorting by it would follow 8, 7, 9 and give 3 2 1.
  const struct {
    const char *table, *rows;
  } cases[] = {
      {"CREATE TABLE t(a int, b int); CREATE INDEX i ON t(a, b)", "2 3 1 "},
      {"CREATE TABLE t(a int PRIMARY KEY, b int) WITHOUT ROWID", "1 2 3 "},
      {"CREATE TABLE t(a int, _rowid_ int)", "2 3 1 "},
  };
  for (const auto& c : cases) {
    const SampleDatabase database(BackEnd::Sqlite,
                                  std::string(c.table) + "; INSERT INTO t VALUES (2, 8), (3, 7), (1, 9)");
    DriverSession session(database);
    std::string rows;
    for (const TextRow& row : DriverRead(session, {storedTable(session, "t")}).rest()) rows += row[0] + " ";
    INFO(std::string(c.table));
    CHECK(rows == c.rows);
  }
}

// PostgreSQL lets sequential scans of a large table share their position, so a new scan may begin
// in the middle, where an earlier one was. The 20000 rows of about 1900 bytes make some 38 MB,
// enough to pass the limit. Each row stays just below the 2 KB or so from which PostgreSQL would
// compress the filler and shrink the table.
TEST_CASE("a read of a large PostgreSQL table begins with its first row, wherever another one has stopped") {
  // The server takes a table for large from a quarter of its memory on: 32 MB.
  const SampleDatabase database(BackEnd::Postgres,
                                "CREATE TABLE t AS SELECT n, repeat('x', 1900)::varchar(1900) AS filler FROM "
                                "generate_series(1, 20000) AS n");
  DriverSession session(database);
  // The first pass leaves its scan after 4999 rows, about a quarter of the table. The second would
  // show a row from around there if it took up that position.
  for (int i = 0; i < 2; ++i) {
    DriverRead read(session, {storedTable(session, "t")});
    CHECK(read.next().value()[0] == "1");
    for (int row = 2; row < 5000; ++row) read.next();
  }
}

// The values go in from 5000 down to 1, so the table begins with 5000 and the index with 1. The
// low fillfactor spreads the rows over many pages, which makes the small index the cheaper thing
// to scan for a query that needs only n.
TEST_CASE("rows of PostgreSQL come as they lie in their table, also where an index has all that is read") {
  const SampleDatabase database(BackEnd::Postgres,
                                "CREATE TABLE t(n int) WITH (fillfactor = 10); CREATE INDEX i ON t(n);"
                                "INSERT INTO t SELECT 5000 - n FROM generate_series(0, 4999) AS n");
  database.execute("VACUUM ANALYZE t");  // The server reads the index alone only then.
  DriverSession session(database);
  CHECK(DriverRead(session, {storedTable(session, "t")}).next().value()[0] == "5000");
}

// PostgreSQL puts nulls last in an ascending order, and so does a plain index. NULLS FIRST
// therefore rules such an index out, and the clause is left off where no null can occur. A table
// with heirs keeps it even if its own column is NOT NULL, because a read of the parent brings the
// rows of its heirs along.
TEST_CASE("PostgreSQL can sort by an index where a column allows no nulls") {
  const struct {
    const char *table, *order;
  } cases[] = {
      {"CREATE TABLE t(n int NOT NULL)", R"("t"."n")"},
      {"CREATE TABLE t(n int)", R"("t"."n" NULLS FIRST)"},
      {"CREATE TABLE t(n int NOT NULL); CREATE TABLE heir() INHERITS (t)", R"("t"."n" NULLS FIRST)"},
  };
  for (const auto& c : cases) {
    const SampleDatabase database(BackEnd::Postgres, c.table);
    DriverSession session(database);
    // Only the text of the ORDER BY matters here; the table is empty and no row is fetched.
    const DriverRead read(session, {storedTable(session, "t")}, {.sorts = {{"t", "n"}}});
    CHECK(read.statement.orderBy.body == c.order);
  }
}

TEST_CASE("a join matches columns of different types as a look-up does") {
  constexpr const char* kColumns[] = {"number", "word", "amount", "cash", "done",
                                      "day",    "at",   "weight", "share"};
  // Each pair is an id in a and an id in b. "1=3 2=2" for amount to word means that 1.5 finds the
  // text '1.5' of row 3, and 7 finds ' 7' despite its space. The text 'x1' is no number and must
  // drop out without making the statement fail. A day equals only a moment at midnight, so row 2,
  // at 12:00, has no partner.
  const struct {
    const char *from, *to, *matches;  // the rows of the first table and their partners
  } cases[] = {
      {"number", "word", "1=1 2=2"}, {"word", "number", "1=1 2=2"}, {"amount", "word", "1=3 2=2"},
      {"cash", "amount", "1=1 2=2"}, {"done", "number", "1=1"},     {"word", "done", "1=1"},
      {"day", "at", "1=1"},          {"at", "day", "1=1"},          {"number", "amount", "2=2"},
      {"weight", "share", "1=1"},    {"share", "weight", "1=1"},  // 0.29 is another number in 32 bits
  };
  for (const BackEnd backEnd : kBackEnds) {
    std::string statements;
    // Both tables have the same columns and rows, so that a pair of types can be linked in either
    // direction.
    for (const char* table : {"a", "b"})
      statements += std::string("CREATE TABLE ") + table +
                    "(number int, word varchar(9), amount numeric(8, 2), cash money, done boolean, day date, "
                    "at timestamp, weight real, share numeric(8, 2), id int); INSERT INTO " +
                    table +
                    " VALUES (1, '1', 1.5, 1.5, true, '2024-02-29', '2024-02-29 00:00:00', 0.29, 0.29, 1), "
                    "(7, ' 7', 7, 7, NULL, '2024-03-01', '2024-03-01 12:00:00', NULL, NULL, 2), "
                    "(NULL, '1.5', NULL, NULL, NULL, NULL, NULL, NULL, NULL, 3), "
                    "(NULL, 'x1', NULL, NULL, NULL, NULL, NULL, NULL, NULL, 4);";
    const SampleDatabase database(backEnd, statements);
    DriverSession session(database);
    for (const auto& c : cases) {
      INFO(database.server(), ": ", std::string(c.from), " to ", std::string(c.to));
      // Turns a column name into its place in the table, which is what a link takes. The name must
      // be in kColumns, or the result is one past the last of them, the place of id.
      const auto place = [&](std::string_view name) {
        return uint16_t(std::ranges::find(kColumns, name) - kColumns);
      };
      DriverRead read(session, {storedTable(session, "a"), storedTable(session, "b")},
                      {{{0, 1, {place(c.from)}, {place(c.to)}, SQLJoinType::Equal}}});
      std::string matches;
      // A row holds the ten columns of a and then those of b. The id comes last in each, so it
      // stands at place 9 for a and at the very end for b.
      for (const TextRow& row : inOrder(read.rest()))
        matches += (matches.empty() ? "" : " ") + row[std::size(kColumns)] + "=" + row.back();
      CHECK(matches == c.matches);
      CHECK(read.result == 0);
    }
  }
}

// PostgreSQL has no equality between uuid and text, or between an enum and varchar, so these
// columns must be compared as texts. Casting the other way would fail on the second row of b, as
// 'x' is no uuid and 'y' no label of mood. The last pair links uuid to uuid.
TEST_CASE("PostgreSQL joins a text with what only the report takes for one") {
  const SampleDatabase database(BackEnd::Postgres, R"(
      CREATE TYPE mood AS ENUM ('sad', 'glad');
      CREATE TABLE a(key uuid, mood mood);
      INSERT INTO a VALUES ('00000000-0000-0000-0000-000000000007', 'glad');
      CREATE TABLE b(key text, mood varchar(9), own uuid);
      INSERT INTO b SELECT key, mood, key FROM a; INSERT INTO b VALUES ('x', 'y'))");
  DriverSession session(database);
  for (const auto& [from, to] : {std::pair<uint16_t, uint16_t>{0, 0}, {1, 1}, {0, 2}}) {
    DriverRead read(session, {storedTable(session, "a"), storedTable(session, "b")},
                    {{{0, 1, {from}, {to}, SQLJoinType::Equal}}});
    CHECK(read.rest().size() == 1);
    CHECK(read.result == 0);
  }
}

TEST_CASE("PostgreSQL joins texts whose columns have rules of their own for comparing") {
  // PostgreSQL refuses to compare two columns with different collations of their own unless the
  // statement names one. The collation anycase takes 'Ab' and 'aB' for equal, the others do not.
  // CREATE TABLE AS hands the collations on to b.
  const SampleDatabase database(BackEnd::Postgres, R"(
      CREATE COLLATION anycase (provider = icu, locale = 'und-u-ks-level2', deterministic = false);
      CREATE TABLE a(plain text, bytes varchar(9) COLLATE "C", german text COLLATE "de-x-icu",
                     either text COLLATE anycase, number int);
      INSERT INTO a VALUES ('7', '7', '7', '7', 7), ('Ab', 'Ab', 'Ab', 'Ab', 8);
      CREATE TABLE b AS SELECT * FROM a; INSERT INTO b VALUES ('aB', 'aB', 'aB', 'aB', 9);
      CREATE FUNCTION rows_of_b() RETURNS SETOF b LANGUAGE sql AS 'SELECT * FROM b')");
  DriverSession session(database);
  const StoredTable a = storedTable(session, "a"), b = storedTable(session, "b"),
                    rowsOfB = storedTable(session, "rows_of_b");
  // These are places in the tables; 1 and 2 are bytes and german, which both tell upper from lower
  // case.
  constexpr uint16_t kPlain = 0, kEither = 3, kNumber = 4;
  for (uint16_t from = 0; from <= kNumber; ++from)
    for (uint16_t to = 0; to <= kNumber; ++to)
      for (const bool partialMatch : {false, true}) {
        CAPTURE(from);
        CAPTURE(to);
        DriverRead read(session, {a, b}, {{{0, 1, {from}, {to}, SQLJoinType::Equal, partialMatch}}});
        // Of two rules, those of the second table hold. Plain columns have none.
        const bool isEither = from == kEither ? to == kEither || to == kPlain : to == kEither;
        // A number against a text matches only 7 with '7', as 'Ab' is no number. Otherwise 7 and
        // 'Ab', or 7 and 8 among numbers, find one partner each, which makes 2. Where anycase
        // decides, 'Ab' also finds 'aB', which makes 3. From either to german gives 2, because the
        // rule of the second table wins.
        const size_t expected = (from == kNumber) != (to == kNumber) ? 1 : isEither ? 3 : 2;
        CHECK(read.rest().size() == expected);
        CHECK(read.result == 0);
        // A function that returns the rows of b has to behave in a join just as the table does.
        DriverRead call(session, {a, rowsOfB}, {{{0, 1, {from}, {to}, SQLJoinType::Equal, partialMatch}}});
        CHECK(call.rest().size() == expected);
      }
}

TEST_CASE("SQLite joins and finds texts whose columns have the collation of another program") {
  // SQLite does not create a table with a collation it does not know, so the table is made with
  // NOCASE and the name is then replaced in the stored schema. After that, a comparison that
  // relied on the column's own collation would fail for want of LOCALIZED.
  const SampleDatabase database(BackEnd::Sqlite, R"(
      CREATE TABLE a(name text COLLATE NOCASE); INSERT INTO a VALUES ('Lund'), ('Oslo');
      CREATE TABLE b(name text); INSERT INTO b VALUES ('Oslo'), ('OSLO');
      PRAGMA writable_schema = on; UPDATE sqlite_schema SET sql = replace(sql, 'NOCASE', 'LOCALIZED'))");
  DriverSession session(database);
  const StoredTable a = storedTable(session, "a"), b = storedTable(session, "b");
  for (const auto& tables : {std::vector{a, b}, {b, a}}) {
    DriverRead read(session, tables, {{{0, 1, {0}, {0}, SQLJoinType::Equal}}});
    // 'OSLO' finds no partner, so letter case counts. The result is the same whichever table the
    // link starts from.
    CHECK(read.rest() == TextRows{{"Oslo", "Oslo"}});
    CHECK(read.result == 0);
  }
  // A look-up compares the column with a key instead of another column, and has to get around the
  // unknown collation too.
  DriverRead found(session, {a}, {.drivesRead = false, .keyFields = {0}});
  CHECK(found.lookUp(textKeyPart("Oslo", 5)) == TextRows{{"Oslo"}});
}

// PostgreSQL has no equals operator for json, xml or point. For box it has one, but that compares
// areas: both boxes have an area of 1, so a plain = would give 4 rows instead of 2.
TEST_CASE("PostgreSQL joins values that it does not compare by the texts that a report shows") {
  const SampleDatabase database(BackEnd::Postgres, R"(
      CREATE TABLE a(data json, tree xml, place point, area box);
      INSERT INTO a VALUES ('[1]', '<b/>', '(1,2)', '(1,1),(0,0)'), ('[2]', '<c/>', '(3,4)', '(2,2),(1,1)');
      CREATE TABLE b AS SELECT * FROM a)");
  DriverSession session(database);
  const StoredTable a = storedTable(session, "a"), b = storedTable(session, "b");
  for (uint16_t field = 0; field < 4; ++field) {
    CAPTURE(field);
    DriverRead read(session, {a, b}, {{{0, 1, {field}, {field}, SQLJoinType::Equal}}});
    const TextRows rows = read.rest();
    CHECK(rows.size() == 2);
    // The count alone could hide wrong pairs, so each row must show the same text on both sides;
    // the columns of b start at place 4.
    for (const TextRow& row : rows) CHECK(row[field] == row[4 + field]);
  }
}

TEST_CASE("a date links to the date-times of its midnight, and comes before later ones") {
  using enum SQLJoinType;
  using Pairs = std::vector<std::string>;  // the ids of a day and a moment
  // The day's id comes first in either direction: "12" is day 1 with moment 2. A single digit is a
  // row of the outer table without a partner, so "2" is a day in the first list and a moment in
  // the second. Nulls appear only in the outer joins. Turning the link around turns the comparison
  // around as well, which is why Greater gives different pairs.
  const struct {
    SQLJoinType join;
    Pairs fromDays, fromMoments;
  } cases[] = {
      {Equal, {"11", "13"}, {"11", "13"}},
      {LeftOuter, {"11", "13", "2", "3"}, {"11", "13", "2", "4", "5"}},
      {Greater, {"21", "22", "23"}, {"12", "14", "24"}},
      {LessOrEqual, {"11", "12", "13", "14", "24"}, {"11", "13", "21", "22", "23"}},
      {NotEqual, {"12", "14", "21", "22", "23", "24"}, {"12", "14", "21", "22", "23", "24"}},
  };
  for (const BackEnd backEnd : kBackEnds) {
    // SQLite keeps these moments as the texts they were given. The three ways of writing them must
    // still compare as times: '2024-02-28' and '2024-02-28 00:00:00' are the same midnight, though
    // not the same text.
    const SampleDatabase database(backEnd, R"(
      CREATE TABLE days(id int, day date);
      INSERT INTO days VALUES (1, '2024-02-28'), (2, '2024-02-29'), (3, NULL);
      CREATE TABLE moments(id int, at timestamp);
      INSERT INTO moments VALUES (1, '2024-02-28 00:00:00'), (2, '2024-02-28T13:05:00'), (3, '2024-02-28'),
                                 (4, '2024-03-01 00:00:00'), (5, NULL))");
    DriverSession session(database);
    const StoredTable days = storedTable(session, "days"), moments = storedTable(session, "moments");
    const auto linked = [&](const StoredTable& from, const StoredTable& to, SQLJoinType join, bool fromDays) {
      Pairs pairs;
      DriverRead read(session, {from, to}, {.links = {{0, 1, {1}, {1}, join}}});
      // Each table has two columns, so row[0] is the id from the first table and row[2] the one
      // from the second.
      for (const TextRow& row : read.rest()) pairs.push_back(fromDays ? row[0] + row[2] : row[2] + row[0]);
      std::ranges::sort(pairs);
      return pairs;
    };
    for (const auto& c : cases) {
      INFO(database.server(), ": case ", &c - cases);
      CHECK(linked(days, moments, c.join, true) == c.fromDays);
      CHECK(linked(moments, days, c.join, false) == c.fromMoments);
    }
  }
}

TEST_CASE("a look-up finds the rows whose fields a report would see as equal to the key") {
  using enum FieldType;
  const int32_t leapDay = QMDateToDayNumber(2024, 2, 29), lunch = QMTimeToSeconds(13, 5, 0);
  // The field type is the report's and may differ from the column's. Numbers and currency come in
  // hundredths: 29.0 finds 0.29, and 150.0 means 1.5, which must not be rounded to a whole number
  // in big. A key that the column cannot hold, such as 70'000 or "one", finds nothing instead of
  // failing. Fractions of a second are cut off, not rounded: 13:05:00.9 is found as 13:05:00. In a
  // partial match % stands for itself and letter case counts, so "Lu%" finds row 2 alone.
  const struct {
    FieldDescription field;
    std::string key;
    const char* found;
    bool partialMatch = false;
  } cases[] = {
      {storedField("small", Int16s), keyPart<int16_t>(7), "12"},
      {storedField("small", Int32s), keyPart<int32_t>(70'000), ""},
      {storedField("big", Number), keyPart(5e11), "1"},
      {storedField("big", Number), keyPart(150.0), ""},
      {storedField("big", String, 12), textKeyPart("1", 12), "2"},
      {storedField("big", String, 12), textKeyPart("one", 12), ""},
      {storedField("amount", Number), keyPart(29.0), "1"},
      {storedField("cash", Currency), keyPart(1290.0), "2"},
      {storedField("ratio", Number), keyPart(110.0), "1"},
      {storedField("done", Boolean), keyPart<int16_t>(1), "2"},
      {storedField("day", Date), keyPart(leapDay), "1"},
      {storedField("hour", Time), keyPart(lunch), "1"},
      {storedField("hour", Time), keyPart(kSecondsPerDay - 1), "2"},
      {storedField("at", DateTime), keyPart(vr::DateTime{leapDay, lunch}), "1"},
      {storedField("at", Date), keyPart(leapDay), "12"},
      {storedField("name", String, 9), textKeyPart("Lu%", 9), "2"},
      {storedField("name", String, 9), textKeyPart("Lu", 9), ""},
      {storedField("name", String, 9), textKeyPart("Lu", 9), "12", true},
      {storedField("name", String, 9), textKeyPart("Lu%", 9), "2", true},
      {storedField("name", String, 9), textKeyPart("lu", 9), "", true},
      {storedField("name", String, 9), textKeyPart("\xFF", 9), ""},
  };
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, R"(
      CREATE TABLE t(id int, small smallint, big bigint, amount numeric, cash money, ratio real, done boolean,
                     day date, hour time, at timestamp, name text);
      INSERT INTO t VALUES (1, 7, 5000000000, 0.29, 1, 1.1, 'no', '2024-02-29', '13:05', '2024-02-29T13:05:00.9', 'Luleå');
      INSERT INTO t VALUES (2, 7, 1, 2.9, 12.9, 2, 'yes', '2024-03-01', '23:59:59.9', '2024-02-29 13:05:01', 'Lu%'))");
    DriverSession session(database);
    for (const auto& c : cases) {
      INFO(database.server(), ": case ", &c - cases);
      DriverRead read(session, {{"t", {.fields = {storedField("id", Int32s), c.field}}}},
                      {.keyFields = {1}, .partialMatch = c.partialMatch});
      std::string found;
      // The ids are strung together in order: "12" means rows 1 and 2, and an empty text means no
      // row.
      for (const TextRow& row : inOrder(read.lookUp(c.key))) found += row[0];
      CHECK(found == c.found);
    }
  }
}

// SQLite keeps numbers and texts beside each other in a column without a type.
TEST_CASE("a look-up finds the numbers and texts that a report shows alike in one column") {
  using enum FieldType;
  const SampleDatabase database(BackEnd::Sqlite,
                                "CREATE TABLE t(id int, x); INSERT INTO t VALUES (1, 2), (2, '2'), (3, 2.5), "
                                "(4, '2.5'), (5, 0), (6, 'a'), (7, '02'), (8, NULL)");
  DriverSession session(database);
  // The key 200.0 is the number 2 in hundredths and finds both 2 and '2'. It does not find '02',
  // although that has the same value, because a text counts by the way it is written.
  const struct {
    FieldDescription field;
    std::string key;
    const char* found;
  } cases[] = {
      {storedField("x", Number), keyPart(200.0), "12"},
      {storedField("x", Number), keyPart(250.0), "34"},
      {storedField("x", String, 9), textKeyPart("2", 9), "12"},
      {storedField("x", String, 9), textKeyPart("2.5", 9), "34"},
      {storedField("x", String, 9), textKeyPart("a", 9), "6"},
      {storedField("x", String, 9), textKeyPart("02", 9), "7"},
      {storedField("x", String, 9), textKeyPart("b", 9), ""},
  };
  for (const auto& c : cases) {
    INFO("case ", &c - cases);
    DriverRead read(session, {{"t", {.fields = {storedField("id", Int32s), c.field}}}}, {.keyFields = {1}});
    std::string found;
    for (const TextRow& row : inOrder(read.lookUp(c.key))) found += row[0];
    CHECK(found == c.found);
  }
}

TEST_CASE("a look-up that finds nothing leaves the last record, with its memo") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(
        backEnd, "CREATE TABLE t(id int, note varchar(999)); INSERT INTO t VALUES (1, 'one'), (2, 'two')");
    DriverSession session(database);
    DriverRead read(session, {storedTable(session, "t")}, {.keyFields = {0}});
    CHECK(read.lookUp(keyPart(2)) == TextRows{{"2", "two"}});
    CHECK(read.lookUp(keyPart(3)).empty());
    // The second argument marks the key part as null. Without it, the key 1 would find the row
    // 'one'.
    CHECK(read.lookUp(keyPart(1), {1}).empty());  // A null equals nothing.
    // Neither of the two failed look-ups may touch the record, so the row found before them is
    // still there in full.
    CHECK(read.presentRow() == TextRow{"2", "two"});
    CHECK(read.lookUp(keyPart(1)) == TextRows{{"1", "one"}});
  }
}

TEST_CASE("only a table that does not drive the read is counted, and it can be read again") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, kPeopleAndTowns);
    DriverSession session(database);
    const StoredTable towns = storedTable(session, "towns");
    DriverRead driving(session, {towns}), other(session, {towns}, {.drivesRead = false});
    // It starts at a value that is no right answer, so the check for 0 proves that the driver has
    // set it.
    uint32_t count = 99;
    CHECK(sqlDriver().SQLNRecurringRecordsToRead(driving.file(), count) == 0);
    CHECK(count == 0);
    CHECK(sqlDriver().SQLNRecurringRecordsToRead(other.file(), count) == 0);
    CHECK(count == 4);

    const TextRows rows = other.rest();
    // These rows are compared unsorted: the table must come in the same order whether or not it
    // drives the read.
    CHECK(rows == driving.rest());
    CHECK(!other.next());
    // Once the rows are used up, next gives nothing more until this call takes the read back to
    // the first row.
    CHECK(sqlDriver().SQLResetRecurringRecord(session.handle, other.file()) == 0);
    CHECK(other.rest() == rows);
  }
}

TEST_CASE("a report that was made on one back end reads the other") {
  const SampleDatabase sqlite(BackEnd::Sqlite, R"(
    CREATE TABLE Orders(Id INTEGER, Day DATE, Price MONEY, Paid BOOLEAN, Note TEXT);
    INSERT INTO Orders VALUES (1, '2024-02-29', 0.29, 1, 'Çà'))");
  // The table differs in the letter case of its names, the order and types of its columns, and an
  // extra column. The description made on SQLite must still fit, so columns have to be found by
  // name and values turned into the types the report knows.
  const SampleDatabase postgres(BackEnd::Postgres, R"(
    CREATE TABLE orders(extra int, note varchar(500), paid boolean, price numeric(9,2), day timestamp, id int);
    INSERT INTO orders VALUES (0, 'Çà', true, 0.29, '2024-02-29 10:00', 1))");
  DriverSession onSqlite(sqlite), onPostgres(postgres);
  const StoredTable table = storedTable(onSqlite, "Orders");
  // Id and Price come in hundredths, so 1 is shown as 100 and 0.29 as 29. Day is a date in the
  // report, which drops the 10:00 that PostgreSQL has stored.
  const TextRows expected = {{"100", "2024-02-29", "29", "1", "Çà"}};
  CHECK(DriverRead(onSqlite, {table}).rest() == expected);
  CHECK(DriverRead(onPostgres, {table}).rest() == expected);
}
