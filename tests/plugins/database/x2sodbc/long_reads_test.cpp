// Reads that are long enough to be fetched ahead, to leave out repeated rows by a table of their own, or to
// be sorted in parts.
#include <doctest/doctest.h>
#include <sqlite3.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <optional>
#include <thread>

#include "driver_session.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/cells/field_values.h"
#include "plugins/database/common/sql/interruption.h"
#include "plugins/database/common/sql/rows_ahead.h"
#include "plugins/database/common/sql/session.h"
#include "plugins/database/common/sql/sqlite_connection.h"
#include "support/folder.h"
#include "support/sqlite_rows.h"

using namespace vr;
using namespace vr::sql;

namespace {

using Texts = std::vector<std::string>;

// The rows, with a blank between their cells.
Texts restOf(Rows& rows, size_t cellCount) {
  Texts texts;
  CellTextRoom room;
  while (const Cell* row = rows.next()) {
    std::string& text = texts.emplace_back();
    // The blank depends on the text so far, not on the position of the cell. An empty first cell
    // therefore leaves no blank: "" and "a" give "a".
    for (const Cell& cell : std::span(row, cellCount))
      text.append(text.empty() ? "" : " ").append(textOf(cell, room));
  }
  return texts;
}

// Holds a file with two ways into it: file runs statements on a connection of its own, and
// connection is the one under test, already in a read-only transaction. The order of the members
// matters, as they go in reverse: first the connections, then the folder with the file.
struct ReadFile {
  explicit ReadFile(const std::string& statements) : file(folder / "long.db") {
    file.execute(statements);
    connection = openSqlite(folder / "long.db");
    connection->begin(Access::ReadOnly);
  }
  Texts read(const std::string& query, size_t cellCount) {
    return restOf(*connection->stream(query), cellCount);
  }

  TestFolder folder;
  SqliteDatabase file;
  std::unique_ptr<Connection> connection;
};

// Begins a statement with a table n of the numbers from 1 to last; the blank at the end lets an
// INSERT or SELECT follow. At least the row 1 is there, even for a last of 0.
std::string numbers(int last) {
  return "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < " + std::to_string(last) +
         ") ";
}

}  // namespace

TEST_CASE("a long result comes whole, whatever its texts are") {
  constexpr int kRows = 5000;
  // Row 4 holds NULL, row 5 the number 2.5 and row 6 six zeros followed by 6. Text lengths rise to
  // about 2000 and fall again, and row 3000 has 600000 letters, so neighbouring rows need very
  // different room.
  ReadFile read("CREATE TABLE t(i int, text); " + numbers(kRows) +
                "INSERT INTO t SELECT i, CASE i % 4 WHEN 0 THEN NULL WHEN 1 THEN i / 2.0"
                " ELSE substr(hex(zeroblob(1000)), 1, i % 2000) || i END FROM n;"
                "UPDATE t SET text = hex(zeroblob(300000)) WHERE i = 3000");
  const Texts rows = read.read("SELECT i, text FROM t", 2);
  REQUIRE(rows.size() == kRows);
  const auto expected = read.file.query("SELECT i, text FROM t");
  // Compares row by row and shows 50 letters at most, as a failed comparison of the whole lists
  // would print megabytes.
  for (size_t i = 0; i < rows.size(); ++i)
    if (rows[i] != expected[i][0] + ' ' + expected[i][1]) FAIL("row ", i, ": ", rows[i].substr(0, 50));
}

TEST_CASE("values of every kind stay as they are when a thread fetches them ahead") {
  // Repeats its 12 values up to 70000 rows. As 12 does not divide the row count, the last round
  // stops after the fourth value, and from then on next() keeps returning null.
  struct ValuesInTurn final : CountedRows {
    const Cell* next() override { return count == 70'000 ? nullptr : &values[count++ % values.size()]; }
    size_t cellCount() const override { return 1; }
    // What one of them uses, the next one has to set back.
    const std::vector<Cell> values = {Cell::decimal(-1234, 2),
                                      Cell::boolean(true),
                                      Cell::timestamp(2451545, 5 * kMicrosPerSecond),
                                      Cell::date(2451544),
                                      Cell::time(45'296'250'000),
                                      Cell::fromReal(-0.29),
                                      Cell::text("Zo\u00eb"),
                                      Cell(),
                                      Cell::text(""),
                                      Cell::blob({"\0x", 2}),
                                      Cell::blob({}),
                                      Cell::decimal(INT64_MIN)};
    size_t count = 0;
  };
  // Compares what a cell means when it is read as text, as a number and as a time, not the bytes
  // it consists of. The text is copied because room ends with the call.
  const auto meaningOf = [](const Cell& cell) {
    CellTextRoom room;
    return std::tuple(cell.kind, std::string(textOf(cell, room)), movePoint(cell, 0), dateTimeOf(cell));
  };
  ReadFile read("");
  RowsAhead rows(*read.connection, std::make_unique<ValuesInTurn>());
  rows.beginAtOnce();
  // A second, independent run of the same sequence serves as the yardstick, so a lost, doubled or
  // swapped row shows at its place.
  ValuesInTurn expected;
  while (const Cell* value = expected.next()) {
    const Cell* found = rows.next();
    REQUIRE(found);
    if (meaningOf(*found) != meaningOf(*value)) FAIL("row ", expected.count);
  }
  CHECK(!rows.next());
}

TEST_CASE("a long read can end or fail at any row, and its connection goes on") {
  ReadFile read("CREATE TABLE t(i int, day); " + numbers(9000) +
                "INSERT INTO t SELECT i, iif(i = 7000, 'never', '2024-02-29') FROM n");
  // Each round drops its rows with thousands still unread, at 0 before the first was even asked
  // for. The next stream on the same connection then has to start again at 1.
  for (const int rowsRead : {0, 1, 1000, 1001, 4000}) {
    const auto rows = read.connection->stream("SELECT i FROM t");
    for (int i = 0; i < rowsRead; ++i) REQUIRE(rows->next()->integer == i + 1);
  }
  const auto rows = read.connection->stream("SELECT i, as_date(day) FROM t");
  // Row 7000 cannot become a date. These 1999 rows come first, so the failure has to reach the
  // reader in the middle of a read that went well so far.
  for (int i = 1; i < 2000; ++i) rows->next();
  CHECK_THROWS_AS(restOf(*rows, 2), Failure);
  // Neither the dropped reads nor the failed one may have ended the transaction that ReadFile
  // began.
  CHECK(read.read("SELECT count(*) FROM t", 1) == Texts{"9000"});
}

TEST_CASE("a long query that nobody waits for any more ends soon") {
  ReadFile read("CREATE TABLE t(i int); " + numbers(3000) + "INSERT INTO t SELECT i FROM n");
  // After the first rows it would go on for hours.
  const auto rows = read.connection->stream(
      "SELECT a.i FROM t a WHERE a.i < 2000 OR (SELECT count(*) FROM t b, t c, t d WHERE b.i + c.i + d.i > "
      "a.i)");
  // The first 1999 rows pass the cheap condition. For the next one SQLite has to count over 3000 *
  // 3000 * 3000 combinations, which may already be under way when rows is destroyed here. Its
  // destruction has to stop that work, or the case would hang.
  for (int i = 0; i < 1001; ++i) REQUIRE(rows->next());
}

TEST_CASE("repeated rows are left out as SQLite does it") {
  // In the first case 1 and 1.0 are equal and the two NULLs count as one. The text '1', the byte
  // x'31', 1.5 and the empty text stay apart, which makes 6. The column has no type, so SQLite
  // converts none of them. In the last case 24000 rows of more than 1000 letters hold 12000
  // different texts, each twice.
  const struct {
    const char* what;
    std::string values;
    size_t count;
  } cases[] = {
      {"numbers, texts and bytes are different",
       "VALUES (1), (1.0), ('1'), (x'31'), (1.5), (NULL), (NULL), ('')", 6},
      {"many repetitions", numbers(20'000) + "SELECT i % 70 FROM n", 70},
      // They fill the table, and then come again.
      {"many long texts", numbers(24'000) + "SELECT (i % 12000) || hex(zeroblob(500)) FROM n", 12'000},
  };
  for (const auto& c : cases) {
    INFO(c.what);
    ReadFile read("CREATE TABLE t(v); INSERT INTO t " + c.values);
    const auto rows = read.connection->streamDistinct("SELECT DISTINCT v FROM t", "SELECT v FROM t");
    // The lists are compared unsorted, so the rows also have to come in the order in which
    // SQLite's own DISTINCT gives them.
    Texts found = restOf(*rows, 1), expected = read.read("SELECT DISTINCT v FROM t", 1);
    CHECK(found.size() == c.count);
    CHECK(found == expected);
  }
}

TEST_CASE("SQLite leaves out repeated rows itself where it needs no tree for that") {
  ReadFile read("CREATE TABLE t(id INTEGER PRIMARY KEY)");
  // A primary key has no repetitions to leave out. The null pointer says that there is no special
  // read, and the caller has to use the plain DISTINCT.
  CHECK(!read.connection->streamDistinct("SELECT DISTINCT id FROM t", "SELECT id FROM t"));
}

TEST_CASE("long texts are distinct by their letters, whatever collation their column has") {
  // By NOCASE 'a' equals 'A', and a plain DISTINCT on the column would leave one row. Compared by
  // letters, the repeated 'a' goes and two rows remain.
  const SampleDatabase database(BackEnd::Sqlite,
                                "CREATE TABLE t(id int, note varchar(999) COLLATE NOCASE);"
                                "INSERT INTO t VALUES (1, 'a'), (1, 'A'), (1, 'a')");
  DriverSession session(database);
  const std::vector<SQLQuerySort> orders[] = {{}, {{"t", "id"}}};  // SQLite itself serves the second.
  for (const auto& sorts : orders) {
    TextRows rows =
        DriverRead(session, {storedTable(session, "t")}, {.sorts = sorts, .distinct = true}).rest();
    // Without a sort, and between equal ids, the order of the rows is open, so it is fixed here
    // before the comparison.
    std::ranges::sort(rows);
    CHECK(rows == TextRows{{"1", "A"}, {"1", "a"}});
  }
}

// ---- Short reads beside a long one, as those of subreports

TEST_CASE("short reads beside a long one see the file as it is, and keep no writer out after it") {
  // With a rollback journal a reader's shared lock stops the writer at his commit. In WAL mode he
  // appends to the log, and readers go on beside him.
  const struct {
    std::string journal;
    bool writesMeanwhile;  // Otherwise the long read keeps writers out.
  } cases[] = {{"delete", false}, {"wal", true}};
  for (const auto& c : cases) {
    INFO(c.journal);
    const SampleDatabase database(
        BackEnd::Sqlite, "PRAGMA journal_mode = " + c.journal +
                             "; CREATE TABLE long(i int); CREATE TABLE short(i int); " + numbers(30'000) +
                             "INSERT INTO long SELECT i FROM n");
    SqliteDatabase writer(database.server());
    DriverSession session(database);
    const StoredTable table = storedTable(session, "short");
    const auto countShort = [&] {
      return DriverRead(session, {table}).rest().size();
    };
    {
      DriverRead read(session, {storedTable(session, "long")});
      // One row of 30000 is taken, so the long read stays open during the short ones.
      REQUIRE(read.next());
      CHECK(countShort() == 0);
      CHECK(countShort() == 0);
      const char insert[] = "INSERT INTO short VALUES (1)";
      if (c.writesMeanwhile)
        writer.execute(insert);
      else
        CHECK_THROWS(writer.execute(insert));
      // The bool counts as 0 or 1: the new row is there in WAL mode, and with a rollback journal
      // the insert has failed.
      CHECK(countShort() == c.writesMeanwhile);
    }
    // The long read is gone with its block. If a connection of the short reads still held a lock,
    // this statement would fail.
    writer.execute("INSERT INTO short VALUES (2); ALTER TABLE short RENAME COLUMN i TO other");
    CHECK(countShort() == 0);  // It has no column of the old name.
    CHECK(storedTable(session, "short").description.fields[0].name == "other");
    writer.execute("ALTER TABLE short RENAME COLUMN other TO i");
    CHECK(countShort() == 1 + c.writesMeanwhile);
  }
}

TEST_CASE("a file in WAL mode is read also by those who may write nothing beside it") {
  const SampleDatabase database(BackEnd::Sqlite,
                                "PRAGMA journal_mode = wal; CREATE TABLE long(i int); CREATE TABLE short(i "
                                "int); " +
                                    numbers(30'000) + "INSERT INTO long SELECT i FROM n");
  // SQLite cannot make a file that leads nowhere. A read-only folder would not keep root from it.
  const std::string sharedMemory = database.server() + "-shm";
  std::filesystem::create_symlink("/nowhere/at/all", sharedMemory);
  // Takes the link away so that SQLite can work in WAL mode as usual. Closing the last ordinary
  // connection folds the log into the file and removes both files beside it, which makes room for
  // the link again; create_symlink would throw if something stood there.
  const auto writeAsOwner = [&] {
    std::filesystem::remove(sharedMemory);
    SqliteDatabase(database.server()).execute("INSERT INTO short VALUES (1)");
    std::filesystem::create_symlink("/nowhere/at/all", sharedMemory);
  };
  DriverSession session(database);
  REQUIRE(session.result == 0);
  const StoredTable longTable = storedTable(session, "long"), shortTable = storedTable(session, "short");
  const auto countShort = [&] {
    return DriverRead(session, {shortTable}).rest().size();
  };
  {
    DriverRead read(session, {longTable});
    REQUIRE(read.next());
    CHECK(countShort() == 0);
    CHECK(read.rest().size() == 29'999);
    CHECK(read.result == 0);
  }
  // Nobody reads at this moment, so the change does no harm, and the next read has to show the new
  // row.
  writeAsOwner();
  CHECK(countShort() == 1);

  DriverRead read(session, {longTable});
  REQUIRE(read.next());
  writeAsOwner();
  read.rest();
  CHECK(read.result != 0);  // Its rows may come from before and after.
  CHECK(countShort() == 2);

  const auto connection = sql::openSqlite(database.server());
  connection->begin(sql::Access::ReadOnly);
  const auto lookup = connection->prepare("SELECT i FROM short WHERE i = 1");
  const auto countMatches = [&] {
    // The prepared lookup is run again within the same transaction. After the file has changed, it
    // has to fail, as its rows would belong to another state than those found before.
    lookup->run({});
    int count = 0;
    while (lookup->next()) ++count;
    return count;
  };
  CHECK(countMatches() == 2);
  writeAsOwner();
  CHECK_THROWS_AS(countMatches(), cells::Failure);
}

TEST_CASE("a file is not read without the log that somebody has left beside it, nor by a link to the file") {
  const TestFolder folder, links;
  const std::string file = folder / "t.db", link = links / "t.db";
  // The temporary closes at once, which folds the log into the file. So at first no log lies
  // beside it, and opening succeeds even without shared memory.
  SqliteDatabase(file).execute("PRAGMA journal_mode = wal; CREATE TABLE t(i int)");
  std::filesystem::create_symlink("/nowhere/at/all", file + "-shm");
  std::filesystem::create_symlink(file, link);
  CHECK_NOTHROW(openSqlite(link));
  std::ofstream(file + "-wal") << "the newest rows";
  // The log lies beside the file, not beside the link in the other folder. Refusing the link as
  // well requires following it to the file first.
  for (const std::string& path : {file, link}) CHECK_THROWS_AS(openSqlite(path), cells::Failure);
}

TEST_CASE("a short read beside a long one finds the file that has taken the place of theirs") {
  const std::string tables = "CREATE TABLE long(i int); CREATE TABLE short(i int); " + numbers(30'000) +
                             "INSERT INTO long SELECT i FROM n; ";
  const SampleDatabase database(BackEnd::Sqlite, tables),
      other(BackEnd::Sqlite, tables + "INSERT INTO short VALUES (7)");
  DriverSession session(database);
  const StoredTable table = storedTable(session, "short");
  DriverRead read(session, {storedTable(session, "long")});
  REQUIRE(read.next());
  CHECK(DriverRead(session, {table}).rest() == TextRows{});
  // A rename puts another file under the name, while connections that have the old one open keep
  // it. So the long read goes on to its 29999 remaining rows, and the short read has to notice
  // that its connection belongs to the old file. The short read just before makes sure that there
  // is such a connection.
  std::filesystem::rename(other.server(), database.server());
  CHECK(DriverRead(session, {table}).rest() == TextRows{{"7"}});
  CHECK(read.rest().size() == 29'999);
}

TEST_CASE("short reads go on with their connection after the long one beside them, as it knows their pages") {
  const SampleDatabase database(BackEnd::Sqlite, "CREATE TABLE t(i int); INSERT INTO t VALUES (1)");
  const auto session = std::make_shared<Session>(resolveDataSource({.server = database.server()}));
  // Returns the address of the connection that the transaction uses. It serves for comparison
  // alone, as the transaction may be over by then.
  const auto read = [](const Transaction& transaction) {
    CHECK(transaction->stream("SELECT i FROM t")->next());
    return &*transaction;
  };
  std::optional<Transaction> beside(session);
  const Connection* const ofLongRead = read(*beside);
  // This transaction is a temporary and ends with the statement, while beside still occupies the
  // other connection.
  const Connection* const ofShortReads = read(Transaction(session));
  CHECK(ofShortReads != ofLongRead);
  beside.reset();
  // Both connections are free now, and the one that served the short read has to be chosen, not
  // the one given back last.
  CHECK(read(Transaction(session)) == ofShortReads);
}

// SQLite knows by numbers in its first page whether a file was written, and all files of one script have the
// same ones. Their tables begin at other pages, though.
TEST_CASE("an open session reads a file that was copied over the former, or to which a link leads now") {
  const TestFolder folder;
  const std::string file = folder / "shop.db", link = folder / "link.db";
  // The rows of the first table push t to a later page, so somebody who trusts remembered pages
  // finds "wrong" instead of the mark. The table named after the mark shows whether the
  // description of the tables is fresh too.
  const auto make = [](const std::string& path, int rows, const std::string& mark) {
    SqliteDatabase(path).execute(
        "CREATE TABLE before(mark text); " + numbers(rows) +
        "INSERT INTO before SELECT 'wrong' FROM n; CREATE TABLE t(mark text); INSERT INTO t VALUES ('" +
        mark + "'); CREATE TABLE only_" + mark + "(i int)");
  };
  make(file, 10, "first");
  std::filesystem::create_symlink(file, link);
  DriverSession session(DriverLogOn{.server = link});
  const StoredTable table = storedTable(session, "t");
  const auto marks = [&] {
    return DriverRead(session, {table}).rest();
  };
  CHECK(marks() == TextRows{{"first"}});
  // The replacements are as large as the file before, much larger and then smaller again, so a
  // change of size cannot be the only sign.
  for (const auto& [rows, mark] : {std::pair(10, "second"), {5'000, "third"}, {20, "fourth"}}) {
    const std::string next = folder / mark;
    make(next, rows, mark);
    // This session logs on to the former file but reads only after the copy, so nothing it learned
    // at log-on may outlive the change.
    DriverSession unread(DriverLogOn{.server = link});
    // copy_file writes into the existing file, unlike a rename, so connections that have it open
    // get the new bytes.
    std::filesystem::copy_file(next, file, std::filesystem::copy_options::overwrite_existing);
    CHECK(marks() == TextRows{{mark}});
    CHECK(storedTable(unread, std::string("only_") + mark).description.fields.size() == 1);
  }
  std::filesystem::remove(link);
  // The file "second" is left from the loop. Only the link changes here, and the file it led to
  // before stays as it is.
  std::filesystem::create_symlink(folder / "second", link);
  CHECK(marks() == TextRows{{"second"}});
}

TEST_CASE("a read that another file is copied over ends with a failure, not with the rows of both") {
  // With about 1000 letters in a row, the file has some 300 KB or 20 MB. So the copy meets both a
  // read with little left and one with much still to fetch.
  for (const int rows : {300, 20'000}) {
    CAPTURE(rows);
    const TestFolder folder;
    const std::string file = folder / "shop.db", next = folder / "next.db";
    for (const auto& [path, mark] : {std::pair(file, "first"), {next, "second"}})
      SqliteDatabase(path).execute("CREATE TABLE t(mark text, more text); " + numbers(rows) +
                                   "INSERT INTO t SELECT '" + mark + "', hex(zeroblob(500)) FROM n");
    DriverSession session(DriverLogOn{.server = file});
    const StoredTable table = storedTable(session, "t");
    DriverRead read(session, {table});
    for (int i = 0; i < 50; ++i) CHECK((*read.next())[0] == "first");
    std::filesystem::copy_file(next, file, std::filesystem::copy_options::overwrite_existing);
    read.rest();
    CHECK(read.result);
    const TextRows later = DriverRead(session, {table}).rest();
    // Counts the rows by their first cell. All of them have to be of the new file, as a page
    // remembered from the old one would bring back "first".
    CHECK(std::ranges::count(later, "second", [](const TextRow& row) { return row[0]; }) == rows);
  }
}

TEST_CASE("a read with a parameter fails too when another file is copied over its own") {
  const TestFolder folder;
  const std::string file = folder / "shop.db", next = folder / "next.db";
  // Both files have the same contents, so no row can betray the copy. The failure has to come from
  // noticing that the file was written.
  for (const std::string& path : {file, next})
    SqliteDatabase(path).execute("CREATE TABLE t(i int); " + numbers(3'000) +
                                 "INSERT INTO t SELECT i FROM n");
  const Transaction transaction(std::make_shared<Session>(resolveDataSource({.server = file})));
  const Cell least = Cell::decimal(1);
  const auto rows = transaction->stream("SELECT i FROM t WHERE i >= ?", std::span(&least, 1));
  CHECK(rows->next());
  std::filesystem::copy_file(next, file, std::filesystem::copy_options::overwrite_existing);
  CHECK_THROWS_AS(while (rows->next()){}, Failure);
}

TEST_CASE("a file that was written since the last read, and is locked now, is not taken for a lost server") {
  // SQLite counts how long it has slept, and need not sleep for that.
  struct SleeplessSqlite {
    // SQLite adds up the answers of xSleep to learn how long it has waited for a lock. Answering
    // the full time at once lets its limit pass without delay. The table of functions belongs to
    // the whole process, so the destructor puts the old one back.
    SleeplessSqlite() {
      files->xSleep = [](sqlite3_vfs*, int microseconds) {
        return microseconds;
      };
    }
    ~SleeplessSqlite() { files->xSleep = sleep; }
    sqlite3_vfs* const files = sqlite3_vfs_find(nullptr);
    // Initialized after files, which it reads, and before the constructor's body replaces the
    // function.
    decltype(sqlite3_vfs::xSleep) const sleep = files->xSleep;
  } sleepless;
  const SampleDatabase database(BackEnd::Sqlite, "CREATE TABLE t(i int)");
  const auto session = std::make_shared<Session>(resolveDataSource({.server = database.server()}));
  const auto codeOfRead = [&] {
    try {
      // An empty result counts as Failed, so Ok also means that the row was there.
      return Transaction(session)->stream("SELECT i FROM t")->next() ? DriverCode::Ok : DriverCode::Failed;
    } catch (const Failure& failure) {
      return failure.code;
    }
  };
  SqliteDatabase writer(database.server());
  writer.execute("INSERT INTO t VALUES (1)");
  CHECK(codeOfRead() == DriverCode::Ok);
  // The insert commits by itself before the lock is taken. So the next read finds a changed file
  // and cannot look into it, and this has to give ServerError rather than a code for a lost
  // connection.
  writer.execute("INSERT INTO t VALUES (2); BEGIN EXCLUSIVE");
  CHECK(codeOfRead() == DriverCode::ServerError);
  writer.execute("COMMIT");
  CHECK(codeOfRead() == DriverCode::Ok);
}

TEST_CASE("a read begins also while a writer removes his journal") {
  // SQLite still hears of the journal, and then cannot open it.
  static sqlite3_vfs* const files = sqlite3_vfs_find(nullptr);
  // SQLite takes a plain function, and a lambda becomes one only without captures. So what it uses
  // has to be static.
  static const auto access = files->xAccess;
  static int journalsHeardOf = 0;
  const SampleDatabase database(BackEnd::Sqlite, "CREATE TABLE t(i int); INSERT INTO t VALUES (1)");
  const auto session = std::make_shared<Session>(resolveDataSource({.server = database.server()}));
  files->xAccess = [](sqlite3_vfs* given, const char* path, int flags, int* answer) {
    const int result = access(given, path, flags, answer);
    // Claims once that a journal exists: the answer is 1, and the counter falls to 0, so a second
    // look gets the truth.
    if (journalsHeardOf > 0 && std::string_view(path).ends_with("-journal")) *answer = journalsHeardOf--;
    return result;
  };
  // The second round finds a connection that has read before, the first one a new session.
  for (int i = 0; i < 2; ++i) {
    journalsHeardOf = 1;
    CHECK_NOTHROW(CHECK(Transaction(session)->stream("SELECT i FROM t")->next()));
    // Zero proves that SQLite did ask for the journal, and so that the case met the situation it
    // is about.
    CHECK(journalsHeardOf == 0);
  }
  files->xAccess = access;
}

TEST_CASE("a file that a program had half written when it crashed is read as it was before") {
  const TestFolder folder;
  const std::string file = folder / "shop.db", crashed = folder / "crashed.db";
  SqliteDatabase writer(file);
  writer.execute("CREATE TABLE t(i int); " + numbers(5'000) + "INSERT INTO t SELECT 1 FROM n");
  // With room for two pages SQLite has to write changed pages into the file before the commit,
  // after saving the old ones in the journal. Copying both files at this moment gives what a crash
  // would leave behind.
  writer.execute("PRAGMA cache_size = 2; BEGIN; UPDATE t SET i = 2");
  for (const char* part : {"", "-journal"}) std::filesystem::copy_file(file + part, crashed + part);
  DriverSession session(DriverLogOn{.server = crashed});
  const TextRows rows = DriverRead(session, {storedTable(session, "t")}).rest();
  // Any 2 among the rows would be a page of the unfinished change that the journal did not set
  // back.
  CHECK(rows == TextRows(5'000, {"1"}));
}

TEST_CASE("a transaction that ends beside another one neither keeps a writer out nor waits for him") {
  const SampleDatabase database(BackEnd::Sqlite, "CREATE TABLE t(i int)");
  SqliteDatabase writer(database.server());
  const auto session = std::make_shared<Session>(resolveDataSource({.server = database.server()}));
  // All three are open on one session, but only the first has read when the writer comes.
  auto first = std::make_optional<Transaction>(session), second = std::make_optional<Transaction>(session);
  const Transaction third(session);
  (*first)->stream("SELECT i FROM t")->next();
  writer.execute("BEGIN; INSERT INTO t VALUES (1)");
  CHECK_THROWS(writer.execute("COMMIT"));  // From now on nobody else can begin to read.

  const auto start = std::chrono::steady_clock::now();
  second.reset();
  // Waiting for the writer here would be pointless, as he himself waits for the first. The 5 s
  // tell an immediate end from one that sits out a wait for the lock.
  CHECK(std::chrono::steady_clock::now() - start < std::chrono::seconds(5));
  first.reset();
  // The third transaction is still open. As it has not read yet, it may not hinder the commit, and
  // its first read then finds the new row.
  writer.execute("COMMIT");
  CHECK(third->stream("SELECT i FROM t")->next());
}

TEST_CASE("a read beside another one does not wait for a writer who waits for that one") {
  const SampleDatabase database(BackEnd::Sqlite, "CREATE TABLE t(i int); INSERT INTO t VALUES (1)");
  SqliteDatabase writer(database.server());
  const auto logOn = [&] {
    return std::make_shared<Session>(resolveDataSource({.server = database.server()}));
  };
  const auto rowsOf = [](const Transaction& transaction) {
    return restOf(*transaction->stream("SELECT i FROM t"), 1);
  };
  const std::shared_ptr<Session> session = logOn();
  // Stays empty in the last subcase, so that the log-on is made after the writer has begun to
  // wait.
  std::shared_ptr<Session> others;
  SUBCASE("on the same log-on") {
    others = session;
  }
  SUBCASE("on the same log-on, which has connections left") {
    others = session;
    // Three transactions at once make the session open connections, which it has to spare once
    // they end with this block.
    const Transaction one(session), two(session), three(session);
  }
  SUBCASE("on another log-on") {
    others = logOn();
  }
  SUBCASE("on a log-on that is made meanwhile") {}
  DriverSession driver(database);  // The driver's library has connections of its own.
  const StoredTable table = storedTable(driver, "t");

  auto first = std::make_optional<Transaction>(session);
  CHECK(rowsOf(*first) == Texts{"1"});
  writer.execute("BEGIN; INSERT INTO t VALUES (2)");
  // The commit fails because of the first reader, but the writer keeps his claim, and SQLite then
  // lets no new reader in. A second read that simply tried for its own lock would wait for him,
  // and he for the first.
  CHECK_THROWS(writer.execute("COMMIT"));
  const auto start = std::chrono::steady_clock::now();
  if (!others) others = logOn();
  auto second = std::make_optional<Transaction>(others);
  CHECK(rowsOf(*second) == Texts{"1"});
  CHECK(DriverRead(driver, {table}).rest() == TextRows{{"1"}});
  first.reset();
  CHECK_THROWS(writer.execute("COMMIT"));  // The second still reads.
  auto third = std::make_optional<Transaction>(session);
  // The third begins while the second reads, as the second began beside the first. Whoever is left
  // has to keep the old state readable, although the reader who began it has gone.
  CHECK(rowsOf(*third) == Texts{"1"});
  second.reset();
  CHECK_THROWS(writer.execute("COMMIT"));
  CHECK(rowsOf(*third) == Texts{"1"});
  third.reset();
  CHECK(std::chrono::steady_clock::now() - start < std::chrono::seconds(5));

  // Succeeds only if the last transaction has left no lock behind, wherever the connections are
  // kept. Then both log-ons have to see the new row.
  writer.execute("COMMIT");
  CHECK(rowsOf(Transaction(session)) == Texts{"1", "2"});
  CHECK(DriverRead(driver, {table}).rest().size() == 2);
}

// ---- Sorting in parts

namespace {

// The column a takes few values, so many rows tie: i = 1 gives 7919 % 13 = 2, and i = 9 gives 5,
// which becomes NULL.
constexpr char kLargeTable[] = "INSERT INTO t SELECT i, nullif(i * 7919 % 13, 5), 'x' || i * 31 % 97 FROM n";

// Sorts by one column downwards and by another upwards.
struct SortedRead : ReadFile {
  explicit SortedRead(int rows)
      : ReadFile("CREATE TABLE t(id INTEGER PRIMARY KEY, a, b); " + numbers(rows) + kLargeTable) {}

  // Asks for the sorted read and returns null where the connection declines to sort in parts. The
  // whole query selects id alone, while a part also selects a and b, by which its rows can be
  // merged with those of others. The flags in descending have to match the directions in kOrder,
  // column by column.
  std::unique_ptr<Rows> inParts(const std::string& condition = "1", const std::string& order = kOrder) {
    // Captures by copy, as the function for the parts may be called after inParts has returned.
    const auto select = [=](const std::string& values, const std::string& where) {
      return "SELECT " + values + " FROM t WHERE " + where + " ORDER BY " + order;
    };
    return connection->streamSorted(
        {.text = select("id", condition),
         .part = [=](const std::string& part) { return select("a, b, id", condition + " AND " + part); },
         .descending = {true, false},
         .rowNumbers = {{"t", "t", "t.id"}}});
  }
  static constexpr char kOrder[] = "a DESC NULLS LAST, b NULLS FIRST";
};

// An unknown number of processors is reported as 0, which counts as too few here.
bool hasProcessorsForParts() {
  return std::thread::hardware_concurrency() >= 4;
}

}  // namespace

TEST_CASE("a large table is sorted in parts, as one connection sorts it" *
          doctest::skip(!hasProcessorsForParts())) {
  SortedRead read(150'000);
  // Unlike <>, IS NOT keeps the rows whose a is NULL, so the place of the NULLs is tested as well.
  auto rows = read.inParts("a IS NOT 7");
  REQUIRE(rows);
  // The yardstick adds id to the order. So rows with equal a and b have to come by their row
  // number, however the parts were cut.
  CHECK(restOf(*rows, 1) ==
        read.read("SELECT id FROM t WHERE a IS NOT 7 ORDER BY a DESC NULLS LAST, b NULLS FIRST, id", 1));

  // The read can be given up, and the next one has connections again.
  rows = read.inParts();
  for (int i = 0; i < 10; ++i) REQUIRE(rows->next());
  rows.reset();
  CHECK(read.connection->end());
  read.connection->begin(Access::ReadOnly);
  CHECK(restOf(*read.inParts(), 1).size() == 150'000);
}

TEST_CASE("a sorted read whose parts fail or are given up leaves its connection usable" *
          doctest::skip(!hasProcessorsForParts())) {
  SortedRead read(110'000);
  SUBCASE("a row of one part cannot be read") {
    // Just one row fails, so one part breaks off while the others are still at work and have to be
    // ended too.
    const auto rows = read.inParts("as_date(iif(id = 80000, 'never', '2024-02-29')) IS NOT NULL");
    REQUIRE(rows);
    CHECK_THROWS_AS(restOf(*rows, 1), Failure);
  }
  SUBCASE("nobody waits for the first row any more") {
    // The temporary is destroyed as soon as the check has seen that it is not null, while its
    // parts are still counting.
    CHECK(read.inParts("(SELECT count(*) FROM t x, t y WHERE x.id + y.id > t.id)"));  // It would take days.
  }
  SUBCASE("it is cancelled while it waits for the first row") {
    auto first = std::async(std::launch::async, [&] {
      return read.inParts("(SELECT count(*) FROM t x, t y WHERE x.id + y.id > t.id)")->next() != nullptr;
    });
    // The timeout shows that the read is really waiting when the interruption comes.
    CHECK(first.wait_for(std::chrono::milliseconds(300)) == std::future_status::timeout);
    interrupt(*read.connection, first);
  }
  // Runs after every subcase: the transaction has to end properly, and a full sorted read has to
  // find its connections free again.
  CHECK(read.connection->end());
  read.connection->begin(Access::ReadOnly);
  CHECK(restOf(*read.inParts(), 1).size() == 110'000);
}

TEST_CASE("a table is not sorted in parts where that gains nothing, or the parts could differ") {
  SUBCASE("it is small") {
    CHECK(!SortedRead(50'000).inParts());
  }
  SortedRead read(110'000);
  SUBCASE("its rows lie in that order") {
    // id is the row number itself, so the table is stored in this order and nothing needs sorting.
    CHECK(!read.inParts("1", "id"));
  }
  SUBCASE("an index finds the rows") {
    read.file.execute("CREATE INDEX i ON t(b)");
    CHECK(!read.inParts("b = 'x1'"));
  }
  SUBCASE("others can write meanwhile") {
    // In WAL mode a writer can commit between the starts of two parts, and their connections would
    // then read different states.
    read.file.execute("PRAGMA journal_mode = wal");
    CHECK(!read.inParts());
  }
  SUBCASE("its row numbers have wide gaps") {
    // Leaves 110 rows, with the numbers 1, 1001 and so on up to 109001. Ranges of row numbers then
    // say little about how many rows they hold.
    read.file.execute("DELETE FROM t WHERE id % 1000 <> 1");
    CHECK(!read.inParts());
  }
  SUBCASE("somebody waits to write") {
    // This read makes the connection hold its lock, so the commit below fails and leaves the
    // writer waiting. Further connections could not begin to read then, but the one that already
    // reads still can, as the last check shows.
    CHECK(read.read("SELECT count(*) FROM t", 1) == Texts{"110000"});
    read.file.execute("BEGIN; UPDATE t SET a = 1 WHERE id = 5");
    CHECK_THROWS(read.file.execute("COMMIT"));
    CHECK(!read.inParts());
    CHECK(read.read("SELECT count(*) FROM t", 1) == Texts{"110000"});
  }
}

TEST_CASE("all rows of a view come sorted, also beside the large table that it reads") {
  // Bosses are 1 for odd numbers and NULL for even ones. By the outer join each row of the view
  // finds the one person with id 1 or stays without a partner, so exactly 110000 rows come out.
  // Fewer or more would mean that rows were lost or read twice.
  const SampleDatabase database(BackEnd::Sqlite, "CREATE TABLE people(id INTEGER PRIMARY KEY, boss int);" +
                                                     numbers(110'000) +
                                                     "INSERT INTO people SELECT i, nullif(i % 2, 0) FROM n;"
                                                     "CREATE VIEW staff AS SELECT boss FROM people");
  DriverSession session(database);
  DriverRead read(session, {storedTable(session, "staff"), storedTable(session, "people")},
                  {.links = {{0, 1, {0}, {0}, SQLJoinType::LeftOuter}}, .sorts = {{"staff", "boss"}}});
  CHECK(read.rest().size() == 110'000);
}
