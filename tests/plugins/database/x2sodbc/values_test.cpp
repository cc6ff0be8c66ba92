/*
 * Checks how database columns are described and read, by making small databases, reading them
 * through the driver and comparing the rows with known texts. The usual path is a SampleDatabase
 * made from SQL, a DriverSession on it, storedTable for the description, and a DriverRead that
 * takes this description and gives the rows. The description comes first and decides the
 * conversion, so a test can also hand in one that is older than the data or written by hand.
 * Numbers and currencies come back in hundredths, which is why hundredthsText rewrites what the
 * database shows before the two are compared.
 */
#include <doctest/doctest.h>

#include <charconv>

#include "driver_session.h"
#include "framework/options/options_store.h"

using namespace vr;

namespace {

// A column, what it must be described as, and some of its values.
struct TypeCase {
  // Pasted into CREATE TABLE as it is; an empty text makes a column without a type.
  std::string declaration;
  FieldType type;
  // In bytes. For a string it counts the zero at the end and four bytes for each declared
  // character, so varchar(4) gives 4 * 4 + 1 = 17.
  uint16_t length;
  // SQL literals, so a text brings its own quotes.
  std::vector<std::string> values;
  std::string witness = "@";  // How the database's own program shows such a value; "@" is the column.
};

// 302 bytes in UTF-8, as "é" takes two. That is more than the 255 that a text column of length 256
// can hold, so the column becomes a memo.
const std::string kLongText = "'" + std::string(300, 'x') + "é'";

std::vector<TypeCase> typeCases(BackEnd backEnd) {
  using enum FieldType;
  // These hold for both back ends. The two "text" rows differ only in their values: 255 bytes and
  // the final zero just fill 256, while kLongText makes the same declaration a memo.
  std::vector<TypeCase> cases = {
      {"smallint", Int16s, 2, {"-32768", "32767", "0"}},
      {"int", Int32s, 4, {"-2147483648", "2147483647"}},
      {"bigint", Number, 8, {"9007199254740993", "-9223372036854775807", "123456789012"}},
      {"numeric(12,2)", Number, 8, {"0.29", "-1234567.89", "0", "10000"}},
      {"numeric", Number, 8, {"1.005", "0.00000007", "-57.0001"}},
      {"double precision", Number, 8, {"0.29", "1.1", "-1e-7", "1.5e20"}},
      {"real", Number, 8, {"0.29", "1024.5"}},
      {"boolean", Boolean, 2, {"true", "false"}, "CAST(@ AS int)"},
      {"date", Date, 4, {"'2024-02-29'", "'1899-12-30'", "'1500-03-01'", "'9999-12-31'"}},
      {"time", Time, 4, {"'00:00:00'", "'23:59:59.75'"}, "substr(CAST(@ AS text), 1, 8)"},
      {"timestamp",
       DateTime,
       8,
       {"'2024-02-29 13:05:09'", "'1999-12-31 23:59:59.5'"},
       "substr(CAST(@ AS text), 1, 19)"},
      {"varchar(4)", String, 17, {"'𝄞𝄞𝄞𝄞'", "'Åsa'", "'a'"}},
      {"char(3)", String, 13, {"'abc'", "'é'"}},
      {"varchar(255)", String, 1021, {"'O''Brien'"}},
      {"varchar(256)", PersistentMemo, 4, {"'short'"}},
      {"text", String, 256, {"'" + std::string(255, 'x') + "'", "'two\nlines'"}},
      {"text", PersistentMemo, 4, {"'first'", kLongText, "'Müller'"}},
  };
  // The column without a type appears three times, as its values decide: after a NULL, 7 makes it
  // a number, whereas 'seven' makes it a string and the 7 below it is then read as text.
  const std::vector<TypeCase> ofSqlite = {
      {"INTEGER", Number, 8, {"5000000000", "-1"}},
      {"MONEY", Currency, 8, {"12.9", "0.29", "-3"}},
      {"DATETIME", DateTime, 8, {"'2024-02-29T13:05'", "'2024-03-01'"}, "datetime(@)"},
      {"BLOB", Blob, 4, {"x'00FF0010'", "x'41'"}, "hex(@)"},
      {"", Number, 8, {"NULL", "7", "0.29"}},  // Without a type the first value decides.
      {"", String, 256, {"'seven'", "7"}},
      {"", Blob, 4, {"x'0001'"}, "hex(@)"},
      {"ENUM", String, 256, {"'red'"}},
      {"POINT", String, 256, {"'(1,2)'"}},
  };
  // Some witnesses cast the value, because psql would otherwise show a currency sign or a time
  // zone that the driver's text does not have.
  const std::vector<TypeCase> ofPostgres = {
      {"money", Currency, 8, {"12.9", "0.29", "-3"}, "@::numeric"},
      {"numeric", Number, 8, {"123456789012345678901234567890.123", "-0.000000000000000000000125", "1e30"}},
      {"timestamptz", DateTime, 8, {"'2024-02-29 23:30+02'"}, "@::timestamp"},
      {"timetz", Time, 4, {"'13:05:09+02'"}, "@::time"},
      {"bytea", Blob, 4, {"'\\x00ff0010'", "'A'"}, "upper(encode(@, 'hex'))"},
      {"short_code", String, 21, {"'abcde'"}},  // It is a domain over a domain.
      {"uuid", String, 256, {"'a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11'"}},
      {"jsonb", String, 256, {"'{\"a\": [1, 2]}'"}},
      {"int[]", String, 256, {"'{1,2}'"}},
      {"interval", String, 256, {"'1 day 2 hours'"}},
  };
  std::ranges::copy(backEnd == BackEnd::Sqlite ? ofSqlite : ofPostgres, std::back_inserter(cases));
  return cases;
}

// Makes a table with a column c0, c1 and so on for each case. Its last row holds only nulls.
std::string tableOfCases(const std::vector<TypeCase>& cases) {
  // Must stay above the longest list of values, which now has four. With five values the last row
  // would no longer be all nulls, and a sixth would not be inserted at all.
  constexpr size_t kRows = 5;
  std::string sql = "CREATE TABLE t(n smallint";
  for (size_t i = 0; i < cases.size(); ++i) sql += ", c" + std::to_string(i) + ' ' + cases[i].declaration;
  sql += ");";
  for (size_t row = 0; row < kRows; ++row) {
    sql += "INSERT INTO t VALUES (" + std::to_string(row);
    for (const TypeCase& c : cases) sql += ", " + (row < c.values.size() ? c.values[row] : "NULL");
    sql += ");";
  }
  return sql;
}

// The point of a decimal text is moved by two places.
std::string hundredthsText(const std::string& amount) {
  // Without an exponent find gives npos, which is cut to the length, so that the whole text counts
  // as the mantissa.
  const size_t mark = std::min(amount.find('e'), amount.size());
  const int exponent = mark < amount.size() ? std::stoi(amount.substr(mark + 1)) : 0;
  // The exponent is raised in the text, before anything is rounded: "0.29" becomes "0.29e2" and is
  // read as 29, whereas 0.29 * 100 in doubles gives 28.999999999999996. "1.5e20" becomes "1.5e22".
  const std::string moved = amount.substr(0, mark) + 'e' + std::to_string(exponent + 2);
  double value = 0;
  std::from_chars(moved.data(), moved.data() + moved.size(), value);
  // The largest double has 309 digits in fixed notation, so there is room for it and a sign.
  char digits[400];
  return {digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed).ptr};
}

}  // namespace

TEST_CASE("every type is described, and gives the values that sqlite3 and psql show") {
  for (const BackEnd backEnd : kBackEnds) {
    const std::vector<TypeCase> cases = typeCases(backEnd);
    // The domains have to exist before the table, which has a column of type short_code.
    const std::string domains = "CREATE DOMAIN code AS varchar(5); CREATE DOMAIN short_code AS code;";
    const SampleDatabase database(backEnd,
                                  (backEnd == BackEnd::Postgres ? domains : "") + tableOfCases(cases));
    DriverSession session(database);
    const StoredTable table = storedTable(session, "t");
    DriverRead read(session, {table});
    const TextRows rows = read.rest();
    REQUIRE_MESSAGE(read.result == 0, sqlDriverMessage());

    // Puts each column's name into its witness: for c7, "CAST(@ AS int)" becomes "CAST(c7 AS
    // int)". Only the first "@" is replaced.
    std::string select = "SELECT n";
    for (size_t i = 0; i < cases.size(); ++i)
      select += ", " +
                std::string(cases[i].witness).replace(cases[i].witness.find('@'), 1, 'c' + std::to_string(i));
    const TextRows expected = database.query(select + " FROM t");
    // The loops below index both lists by the same row, so a different count has to end the test
    // here.
    REQUIRE(rows.size() == expected.size());

    for (size_t i = 0; i < cases.size(); ++i) {
      INFO(database.server(), ": ", cases[i].declaration);
      // Field 0 is the row number n, so case i is found at i + 1, here and in the rows.
      const FieldDescription& field = table.description.fields[i + 1];
      CHECK(field.type == cases[i].type);
      CHECK(field.length == cases[i].length);
      for (size_t row = 0; row < rows.size(); ++row) {
        const std::string& shown = expected[row][i + 1];
        // A null is shown as an empty text and must be compared as such; hundredthsText would find
        // no number in it and return "0".
        const bool isAmount =
            (field.type == FieldType::Number || field.type == FieldType::Currency) && !shown.empty();
        CHECK(rows[row][i + 1] == (isAmount ? hundredthsText(shown) : shown));
      }
    }
  }
}

TEST_CASE("a column is converted to the type and length that the report has stored") {
  using enum FieldType;
  // The length matters for strings, where it includes the final zero: "aéé" has five bytes, so it
  // fits a length of 6 but not of 5.
  const struct {
    const char* value;
    FieldType type;
    uint16_t length;
    const char* expected;  // Null when the value does not fit.
  } cases[] = {
      {"7", Number, 0, "700"},
      {"7.0", Int16s, 0, "7"},
      {"7.5", Int32s, 0, nullptr},
      {"32768", Int16s, 0, nullptr},
      {"' 0.29 '", Currency, 0, "29"},
      {"'1e3'", Number, 0, "100000"},
      {"'12 apples'", Number, 0, nullptr},
      {"'NaN'", Number, 0, nullptr},
      {"''", Number, 0, ""},  // An empty text is null.
      {"''", Date, 0, ""},
      {"'Yes'", Boolean, 0, "1"},
      {"0", Boolean, 0, "0"},
      {"'perhaps'", Boolean, 0, nullptr},
      {"'2024-02-29 13:05:09.5+01:00'", Date, 0, "2024-02-29"},
      {"'2024-02-29 13:05:09'", Time, 0, "13:05:09"},
      {"'2024-02-29'", DateTime, 0, "2024-02-29 00:00:00"},
      {"'2023-02-29'", Date, 0, nullptr},
      {"'25:00'", Time, 0, nullptr},
      {"20240229", Date, 0, nullptr},
      {"-0.05", String, 9, "-0.05"},
      {"100000", String, 9, "100000"},
      {"'aéé'", String, 6, "aéé"},
      {"'aéé'", String, 5, nullptr},
      {"'aéé   '", String, 6, "aéé"},  // Nothing is lost but blanks at the end.
      {"12", PersistentMemo, 4, "12"},
      {"'AB'", Blob, 4, "4142"},
  };
  // The view has a single row with one column for each case, so one database serves them all.
  std::string view = "CREATE VIEW v AS SELECT 0 AS n";
  for (size_t i = 0; i < std::size(cases); ++i)
    view += std::string(", ") + cases[i].value + " AS c" + std::to_string(i);

  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, view);
    DriverSession session(database);
    for (size_t i = 0; i < std::size(cases); ++i) {
      INFO(database.server(), ": ", cases[i].value);
      const std::string column = 'C' + std::to_string(i);  // The letter case need not be the column's.
      // The description is written by hand instead of taken from storedTable, so that its type can
      // differ from the column's. Each read asks for one field only, and a value that does not fit
      // cannot disturb another case.
      DriverRead read(
          session, {{"v", {.name = "V", .fields = {storedField(column, cases[i].type, cases[i].length)}}}});
      const TextRows rows = read.rest();
      if (cases[i].expected) {
        CHECK(rows == TextRows{{cases[i].expected}});
      } else {
        CHECK(read.result == error::databaseDllError);
        // The message names the column as the report does, for example "V.C2", and not as the view
        // does.
        CHECK(sqlDriverMessage().find("V." + column) != std::string::npos);
      }
    }
  }
}

TEST_CASE("timestamps are described as the date-time option says") {
  using enum FieldType;
  const struct {
    int16_t option;
    FieldType type;
    const char* value;
  } cases[] = {
      {0, String, "2024-02-29 13:05:09.25"}, {1, Date, "2024-02-29"}, {2, DateTime, "2024-02-29 13:05:09"}};
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(
        backEnd, "CREATE TABLE t(at timestamp); INSERT INTO t VALUES ('2024-02-29 13:05:09.25')");
    DriverSession session(database);
    for (const auto& c : cases) {
      // Set before storedTable is called, because the option shapes the description. With 0 the
      // value stays a text and keeps its fraction of .25; with 2 it loses the fraction.
      GetDatabaseOptions().ConvertDateTimeOption = c.option;
      const StoredTable table = storedTable(session, "t");
      CHECK(table.description.fields[0].type == c.type);
      CHECK(DriverRead(session, {table}).rest() == TextRows{{c.value}});
    }
  }
}

TEST_CASE(
    "a long text behind the first 10,000 rows is read whole, or else the read fails if a string could hold "
    "it") {
  using enum FieldType;
  // In bytes these are 255, 256 and 1021. The last is one more than a string of length 1021 can
  // hold, since the final zero takes a byte.
  const std::string fitting(255, 'x'), longer = std::string(254, 'x') + "é", longest(1021, 'x');
  const struct {
    const char* declaration;
    std::string text;
    FieldType type;
    uint16_t length;
    bool isForSqlite = false;  // Servers refuse what is longer than declared.
  } cases[] = {
      {"text", fitting, String, 256},
      {"text", longer, String, 1021},
      {"text", longest, PersistentMemo, 4},
      {"varchar(255)", longer, String, 1021, true},
      {"varchar(10)", fitting, String, 1021, true},
      {"varchar(10)", longest, PersistentMemo, 4, true},
  };
  for (const BackEnd backEnd : kBackEnds) {
    for (const auto& c : cases) {
      if (c.isForSqlite && backEnd != BackEnd::Sqlite) continue;
      CAPTURE(c.declaration);
      // The numbered rows fill the indexes 0 to 9,999, the text under test comes at 10,000 and "z"
      // at 10,001.
      const SampleDatabase database(backEnd, std::string("CREATE TABLE t(words ") + c.declaration + R"();
        WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 10000)
          INSERT INTO t SELECT 'row ' || i FROM n;
        INSERT INTO t VALUES (')" + c.text + "'), ('z')");
      DriverSession session(database);
      const StoredTable table = storedTable(session, "t");
      CHECK(table.description.fields[0].type == c.type);
      CHECK(table.description.fields[0].length == c.length);
      DriverRead read(session, {table});
      const TextRows rows = read.rest();
      REQUIRE(rows.size() == 10'002);
      CHECK(rows[9'999][0] == "row 10000");
      CHECK(rows[10'000][0] == c.text);
      if (c.type != String) continue;
      // The bytes are those of the last row, where "z" takes one and the rest must be zero. With a
      // length of 256 that makes 255 zeros; remains of the longer text before it would lower the
      // count.
      CHECK(std::ranges::count(read.bytes(), std::byte(0)) == c.length - 1);  // Nothing is left behind "z".

      // Comes after the table was described, and the next read uses that older description, as a
      // saved report would.
      database.execute("INSERT INTO t VALUES ('" + std::string(1021, 'y') + "')");
      DriverRead later(session, {table});
      const TextRows laterRows = later.rest();
      if (c.length == 1021) {  // No string has more room.
        CHECK(laterRows.back()[0] == std::string(1020, 'y'));
        continue;
      }
      // The rows before the new one are still delivered, and the read fails only when it gets
      // there.
      CHECK(laterRows.size() == 10'002);
      CHECK(later.result == error::databaseDllError);
      CHECK(sqlDriverMessage() ==
            "The column \"t.words\" has a text of 1021 bytes, and the report keeps only " +
                std::to_string(c.length - 1) +
                ". Verify the database: the field then gets room for up to 1020 bytes.");
    }
  }
}

TEST_CASE("a memo's slot differs from row to row, even when the texts are the same") {
  // With more than 255 characters declared, the column is a memo although its texts are short.
  const SampleDatabase database(BackEnd::Sqlite,
                                "CREATE TABLE t(m varchar(999)); INSERT INTO t VALUES ('a'), ('a')");
  DriverSession session(database);
  DriverRead read(session, {storedTable(session, "t")});
  REQUIRE(read.next());
  const std::vector<std::byte> first = read.bytes();
  REQUIRE(read.next());
  CHECK(read.bytes() != first);
}
