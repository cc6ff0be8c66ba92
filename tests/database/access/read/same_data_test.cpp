// What the drivers deliver arrives in the records of a read, whatever the place and the names.
#include <filesystem>

#include "database/access/read/shop.h"
#include "platform/window/script.h"
#include "support/sample_database.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// For SQLite server() is the path of the file, which a later test renames and deletes; otherwise
// it is what postgresLogOn takes.
DBServerLogOn logOnToSample(const SampleDatabase& database) {
  return database.isSqlite() ? sqliteLogOn(database.server()) : postgresLogOn(database.server());
}

// Puts a name in double quotes and doubles each quote inside it, so that a"b becomes "a""b".
// Backslashes and other signs stay as they are, for SQL gives them no meaning there.
std::string asSqlName(std::string_view name) {
  std::string quoted = "\"";
  for (const char c : name) quoted.append(c == '"' ? 2 : 1, c);
  return quoted + '"';
}

}  // namespace

TEST_CASE("the same data gives the same records in all three places") {
  // 601 characters but 602 bytes in UTF-8, since the last letter takes two. A text cut short or
  // counted in the wrong unit would lose its end.
  const std::string story = std::string(600, 's') + "é";
  // One text serves twice: as the beginning of the expected row and, further down, as the input
  // for the xBase table. It ends with a bar, so the picture can be put behind it.
  const std::string values = "1|Zoë Müller|0.29|12.9|true|2024-02-29|2024-02-29 13:05:09|" + story + '|';
  // The length of 3 is given because the picture begins with a zero byte, at which a plain literal
  // would end. In the second row only the id and the price have a value, and the others come out
  // empty.
  const Rows expected = {values + std::string("\0\x1A\xFF", 3), "2|||-0.01|||||"};
  const auto rowsOf = [](LinkedTables& tables) {
    tables.use("t.id t.name t.amount t.price t.paid t.day t.at t.story t.picture");
    return sorted(tables.rows());
  };

  for (const BackEnd backEnd : kBackEnds) {
    const bool isSqlite = backEnd == BackEnd::Sqlite;
    // Row 2 is inserted first and names only two columns, so the rest are null. The two statements
    // differ in the type of the picture and in how its three bytes are written.
    const SampleDatabase database(
        backEnd,
        "CREATE TABLE t(id int, name varchar(12), amount numeric, price money, paid boolean, day date,"
        " at timestamp, story text, picture " +
            std::string(isSqlite ? "blob" : "bytea") +
            ");"
            "INSERT INTO t(id, price) VALUES (2, -0.01);"
            "INSERT INTO t VALUES (1, 'Zoë Müller', 0.29, 12.9, true, '2024-02-29', '2024-02-29 13:05:09', "
            "'" +
            story + "', " + (isSqlite ? "x'001AFF')" : "'\\x001AFF')"));
    LinkedTables tables;
    tables.addServerTable("t", logOnToSample(database));
    CHECK(rowsOf(tables) == expected);
  }

  const TestFolder folder;
  // The same values in a file: the picture is written in hexadecimal and missing values as NULL.
  // The expected rows are those of the servers.
  writeXBaseTable(folder / "t.dbf",
                  {"ID I; NAME C(12); AMOUNT N(8,2); PRICE Y; PAID L; DAY D; AT T; STORY M; PICTURE G",
                   {values + "001AFF", "2|NULL|NULL|-0.01|NULL|NULL|NULL|NULL|NULL"},
                   "vfp"});
  LinkedTables tables;
  tables.addFile("t", folder / "t.dbf");
  CHECK(rowsOf(tables) == expected);
}

TEST_CASE("tables and columns with hostile names are joined and looked up") {
  // The names hold a quote with a statement behind it, path separators of two kinds, a dot and
  // wildcards. If the first broke out of its quotes, it would drop the very table that is read.
  const std::string names[] = {"x\"; DROP TABLE t; --", "dir/a.b", "c:\\d", "what?*"};
  std::string statements = "CREATE TABLE t(n int); INSERT INTO t VALUES (1), (2);";
  for (const std::string& name : names)
    statements += "CREATE TABLE " + asSqlName(name) + R"(("a.b" int, "it's""so""" text); INSERT INTO )" +
                  asSqlName(name) + " VALUES (1, 'one'), (2, 'two');";
  const SampleDatabase sqlite(BackEnd::Sqlite, statements), postgres(BackEnd::Postgres, statements);

  for (const std::string& name : names) {
    // Each server is paired with itself and with the other, which makes four ways for each name
    // and sixteen reads in all.
    for (const SampleDatabase* first : {&sqlite, &postgres}) {
      for (const SampleDatabase* second : {&sqlite, &postgres}) {
        INFO(name, ": ", first->server(), " to ", second->server());
        LinkedTables tables;
        tables.addServerTable("t", logOnToSample(*first));
        // The table's alias is as awkward as its name at the server, which is the third argument.
        tables.addServerTable("\";--", logOnToSample(*second), name);
        // The column is called a.b, so what follows the alias has to be taken whole and not split
        // at its second dot.
        tables.link({"t.n", "\";--.a.b"});
        tables.use("t.n \";--.it's\"so\" \";--.a.b");
        CHECK(sorted(tables.rows()) == Rows{"1|one|1", "2|two|2"});
      }
    }
  }
}

TEST_CASE("the blanks behind PostgreSQL's texts of fixed length are no part of a key") {
  const char* const statements =
      "CREATE TABLE t(code char(9), name varchar(4)); INSERT INTO t VALUES ('ab', 'ab'), ('a b', 'a b')";
  const SampleDatabase sqlite(BackEnd::Sqlite, statements), postgres(BackEnd::Postgres, statements);
  // The padded key from PostgreSQL is sought in both columns of the SQLite table, where the texts
  // are stored without padding.
  for (const char* column : {"code", "name"}) {
    LinkedTables tables;
    tables.addServerTable("t", logOnToSample(postgres));
    tables.addServerTable("other", logOnToSample(sqlite), "t");
    tables.link({"t.code", std::string("other.") + column});
    tables.use("t.code other.name");
    // The blanks are dropped for the comparison only. The record still has all nine characters, so
    // ab comes with seven blanks behind it, and the blank inside a b counts in both.
    CHECK(sorted(tables.rows()) == Rows{"a b      |a b", "ab       |ab"});
  }
}

TEST_CASE("a link reaches a column behind the 255th, by a key of more than 255 bytes") {
  std::string columns;
  // Columns c0 to c299 put name in the 301st place.
  for (int i = 0; i < 300; ++i) columns += 'c' + std::to_string(i) + " int, ";
  std::string key;
  // 200 letters of two bytes each, then one more letter: 401 bytes, but only 201 characters, which
  // fit in varchar(255). The two keys differ in their last byte alone, so a shortened key would
  // match both rows.
  for (int i = 0; i < 200; ++i) key += "é";
  const std::string statements = "CREATE TABLE t(" + columns + "name varchar(255));" +
                                 "INSERT INTO t(c299, name) VALUES (1, '" + key + "a'), (2, '" + key + "b')";
  const SampleDatabase sqlite(BackEnd::Sqlite, statements), postgres(BackEnd::Postgres, statements);
  LinkedTables tables;
  tables.addServerTable("t", logOnToSample(sqlite));
  tables.addServerTable("other", logOnToSample(postgres), "t");
  tables.link({"t.name", "other.name"});
  tables.use("t.c299 other.c299");
  // Makes the read ask for all 301 columns, not just for the two that are used and the key.
  tables.database.readsAllFields = true;
  CHECK(sorted(tables.rows()) == Rows{"1|1", "2|2"});
}

TEST_CASE("a look-up finds all records of a key that has ceased to be unique") {
  const SampleDatabase orders(BackEnd::Sqlite, "CREATE TABLE t(n int); INSERT INTO t VALUES (1), (2)");
  const SampleDatabase people(
      BackEnd::Sqlite, "CREATE TABLE t(n int PRIMARY KEY, name varchar(9)); INSERT INTO t VALUES (1, 'a')");
  LinkedTables tables;
  tables.addServerTable("t", logOnToSample(orders));
  tables.addServerTable("other", logOnToSample(people), "t");
  tables.link({"t.n", "other.n"});
  tables.use("t.n other.name");
  // This happens after the tables and the link were set up, when n was still a primary key. A
  // look-up that stopped at the first match for that reason would lose the row with b.
  people.execute(
      "DROP TABLE t; CREATE TABLE t(n int, name varchar(9)); INSERT INTO t VALUES (1, 'a'), (1, 'b')");
  // The link names no join type, and 2 still comes, with an empty name.
  CHECK(tables.rows() == Rows{"1|a", "1|b", "2|"});
}

TEST_CASE("a look-up compares whole texts, though their columns have been widened since") {
  const auto tableOf = [](const std::string& name, int length) {
    return "DROP TABLE IF EXISTS " + name + "; CREATE TABLE " + name + "(n int, code varchar(" +
           std::to_string(length) + "));";
  };
  // The first two texts have 23 bytes and differ only in the last, and the third is the beginning
  // of both. Compared by the first 3 bytes, all would be twe, and nine pairs would come instead of
  // three.
  const char* const rows =
      " VALUES (1, 'twenty-three letters: a'), (2, 'twenty-three letters: b'), (3, 'twenty-three')";
  const SampleDatabase sqlite(BackEnd::Sqlite, tableOf("t", 3)),
      postgres(BackEnd::Postgres, tableOf("other", 3));
  LinkedTables plain;
  plain.addServerTable("t", logOnToSample(sqlite));
  plain.addServerTable("other", logOnToSample(postgres));
  plain.link({"t.code", "other.code"});
  plain.use("t.n other.n");
  DocumentShop document;
  document.add("t", logOnToSample(sqlite));
  document.add("other", logOnToSample(postgres));
  document.link({"t.code", "other.code"});
  document.use("t.n other.n");
  // Both tables are made anew with 30 characters only after the definitions were taken at 3. The
  // stored lengths are out of date on both sides when the reads begin.
  sqlite.execute(tableOf("t", 30) + "INSERT INTO t" + rows);
  postgres.execute(tableOf("other", 30) + "INSERT INTO other" + rows);
  for (LinkedTables* tables : {&plain, static_cast<LinkedTables*>(&document)})
    CHECK(sorted(tables->rows()) == Rows{"1|1", "2|2", "3|3"});
}

TEST_CASE("a look-up compares one of more texts than a record has room for") {
  std::string text, columns, values, names = "wide.n other.n";
  // 255 letters of two bytes make 510 bytes. The 150 columns together come to 76500, more than the
  // 65535 that 16 bits can count.
  for (int i = 0; i < 255; ++i) text += "é";
  for (int i = 0; i < 150; ++i) {
    const std::string name = 'c' + std::to_string(i);
    columns += ", " + name + " varchar(255)";
    values += ", '" + text + '\'';
    names += " wide." + name;
  }
  const SampleDatabase sqlite(BackEnd::Sqlite, "CREATE TABLE wide(n int" + columns +
                                                   "); INSERT INTO wide VALUES (1" + values + ')');
  const SampleDatabase postgres(
      BackEnd::Postgres,
      "CREATE TABLE other(n int, k varchar(255)); INSERT INTO other VALUES (7, '" + text + "')");
  // The link is tried in both directions, so the long text is once the key that is sought and once
  // the value that is searched.
  for (const TestLink& link : {TestLink{"wide.c3", "other.k"}, TestLink{"other.k", "wide.c3"}}) {
    CAPTURE(link.from);
    LinkedTables plain;
    plain.addServerTable("wide", logOnToSample(sqlite));
    plain.addServerTable("other", logOnToSample(postgres));
    plain.link(link);
    plain.use(names);
    DocumentShop document;
    document.add("wide", logOnToSample(sqlite));
    document.add("other", logOnToSample(postgres));
    document.link(link);
    document.use(names);
    for (LinkedTables* tables : {&plain, static_cast<LinkedTables*>(&document)}) {
      const Rows rows = tables->rows();
      REQUIRE(rows.size() == 1);
      // The 1 comes from wide and the 7 from other, so the match was found, and the first of the
      // texts has arrived with its beginning.
      CHECK(rows[0].starts_with("1|7|é"));
    }
  }
}

TEST_CASE("a look-up in a file tells of keys that have outgrown their field, and does not miss them") {
  const SampleDatabase sqlite(
      BackEnd::Sqlite,
      "CREATE TABLE t(n int, code varchar(30)); INSERT INTO t VALUES (1, 'twenty-three letters: a')");
  const TestFolder folder;
  const std::string file = folder / "other.dbf";
  writeXBaseTable(file, {"N N(3,0); CODE C(3)", {"1|a"}});
  LinkedTables tables;
  tables.addServerTable("t", logOnToSample(sqlite));
  tables.addFile("other", file);
  tables.link({"t.code", "other.CODE"});
  tables.use("t.n other.N");
  // The file is replaced after the table was added, so the definition still gives CODE 3
  // characters while the file has 30. The key of 23 bytes is in the file but does not fit the
  // stored length.
  std::filesystem::remove(file);
  writeXBaseTable(file, {"N N(3,0); CODE C(30)", {"1|twenty-three letters: a"}});
  DialogScript::answer("has a text of 23 bytes", IDOK);
  // The read must end with an error. A row with an empty other.N would look like a key that is not
  // there.
  CHECK(guarded([&] { tables.rows(); }) != 0);
}

TEST_CASE("the next read sees that a SQLite file has been replaced, or deleted") {
  const SampleDatabase before(BackEnd::Sqlite, "CREATE TABLE t(n int); INSERT INTO t VALUES (1)");
  const SampleDatabase after(BackEnd::Sqlite, "CREATE TABLE t(n int); INSERT INTO t VALUES (2)");
  LinkedTables tables;
  tables.addServerTable("t", logOnToSample(before));
  tables.use("t.n");
  CHECK(tables.rows() == Rows{"1"});
  // Puts another file under the same path. A connection kept open on the old file would go on
  // giving 1.
  std::filesystem::rename(after.server(), before.server());
  CHECK(tables.rows() == Rows{"2"});
  std::filesystem::remove(before.server());
  REQUIRE(DBDefPrepareRead(tables.database) != 0);
  CHECK(QMGetCurrentError()->HasCode(error::databaseFileNotFound));
}
