#include <doctest/doctest.h>

#include <filesystem>
#include <thread>

#include "driver_session.h"
#include "platform/system/processes.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/session.h"

using namespace vr;

namespace {

constexpr size_t kManyRows = 30'000;

// The view `broken` fails in its 5,000th row.
std::string manyRows(BackEnd backEnd) {
  const std::string smallest = backEnd == BackEnd::Sqlite ? "-9223372036854775807" : "-2147483647";
  return R"(
    CREATE TABLE t(n int);
    WITH RECURSIVE s(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM s WHERE i < 30000) INSERT INTO t SELECT i FROM s;
    CREATE VIEW broken AS SELECT n FROM t WHERE abs()" +
         smallest + " - n / 5000) > 0";
}

bool driverSaid(const std::string& part) {
  return sqlDriverMessage().find(part) != std::string::npos;
}

}  // namespace

TEST_CASE("a stored field that the table cannot serve is named") {
  const struct {
    std::vector<FieldDescription> fields;
    const char* message;
  } cases[] = {
      {{storedField("gone", FieldType::Number)}, "The table \"t\" has no column \"gone\"."},
      {{storedField("n", FieldType::Number), storedField("N", FieldType::Number)},
       "The table \"t\" has no column \"N\"."},
      {{storedField("n", FieldType::Number, 4)},
       "The field \"t.n\" cannot be read"},  // It would overrun its slot.
      {{storedField("n", FieldType::Blob, 2)}, "The field \"t.n\" cannot be read"},
      {{storedField("n", FieldType(99), 8)}, "The field \"t.n\" cannot be read"},
  };
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, "CREATE TABLE t(n int)");
    DriverSession session(database);
    for (const auto& c : cases) {
      const DriverRead read(session, {{"t", {.name = "t", .fields = c.fields}}});
      CHECK(read.result == error::databaseDllError);
      CHECK_MESSAGE(driverSaid(c.message), sqlDriverMessage());
    }
  }
}

TEST_CASE("a read that fails never ends like the data, and the others of its session go on") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, manyRows(backEnd));
    DriverSession session(database);
    DriverRead outer(session, {storedTable(session, "t")});
    REQUIRE(outer.next());
    {
      DriverRead inner(session, {storedTable(session, "broken")});
      CHECK(inner.rest().size() < 5'000);
      CHECK(inner.result == error::sqlServerError);
      CHECK(driverSaid(database.isSqlite() ? "integer overflow" : "integer out of range"));
      CHECK(!inner.next());
      CHECK(inner.result == error::sqlServerError);
    }
    CHECK(DriverRead(session, {storedTable(session, "t")}).next());  // This one is given up half way.
    CHECK(DriverRead(session, {storedTable(session, "t")}).rest().size() == kManyRows);
    session.logOff();
    CHECK(outer.rest().size() == kManyRows - 1);
    CHECK(outer.result == 0);
  }
}

TEST_CASE("a connection that is killed in mid-read is lost; one that was idle is replaced") {
  const SampleDatabase database(BackEnd::Postgres, manyRows(BackEnd::Postgres));
  DriverSession session(database);
  const StoredTable table = storedTable(session, "t");
  DriverRead read(session, {table});
  REQUIRE(read.next());
  session.describe("t");
  database.postgres().killConnections();

  CHECK(read.rest().size() < kManyRows - 1);
  CHECK(read.result == error::serverNotOpened);
  CHECK(sqlDriverMessage() != "");
  CHECK(DriverRead(session, {table}).rest().size() == kManyRows);

  database.execute("CREATE USER leaving PASSWORD 'secret'");
  DriverSession ofLeaving({.server = database.server(), .user = "leaving", .password = "secret"});
  database.execute("ALTER USER leaving NOLOGIN");
  database.postgres().killConnections();
  std::vector<SQLTableName> tables;
  CHECK(sqlDriver().SQLFetchTableNameList(ofLeaving.handle, ofLeaving.block, tables) ==
        error::serverNotOpened);
}

TEST_CASE("a forked process logs on for itself, and its parent reads on") {
  const SampleDatabase database(
      BackEnd::Postgres,
      manyRows(BackEnd::Postgres) + "; CREATE VIEW connection AS SELECT pg_backend_pid() AS n");
  DriverSession session(database);
  const StoredTable table = storedTable(session, "t"), connection = storedTable(session, "connection");
  const auto usedConnection = [&] {
    return DriverRead(session, {connection}).rest();
  };
  std::optional<DriverRead> read(std::in_place, session, std::vector{table});
  REQUIRE(read->next());
  const TextRows before = usedConnection();
  CHECK(inAnotherProcess([&] {
          read.reset();
          const TextRows own = usedConnection();
          session.logOff();
          return own.size() == 1 && own != before ? 0 : 1;
        }) == 0);
  CHECK(usedConnection() == before);
  CHECK(read->rest().size() == kManyRows - 1);
}

TEST_CASE("a SQLite file that is damaged behind its first pages fails the read") {
  const SampleDatabase database(BackEnd::Sqlite, manyRows(BackEnd::Sqlite));
  std::string bytes = readFile(database.server());
  writeFile(database.server(), bytes.replace(bytes.size() / 2, 16'384, 16'384, 'x'));
  DriverSession session(database);
  DriverRead read(session, {storedTable(session, "t")});
  CHECK(read.rest().size() < kManyRows);
  CHECK(read.result == error::fileIntegrityError);
}

TEST_CASE("a connection runs one query at a time, and changes nothing") {
  const TestFolder folder;
  const std::string statements[] = {
      "SELECT 1; DELETE FROM t",
      "SELECT 1; COMMIT; DELETE FROM t",
      "DELETE FROM t",
      "DELETE FROM t RETURNING n",
      "WITH gone AS (DELETE FROM t RETURNING n) SELECT * FROM gone",
      "SELECT nextval('numbers')",
      "ATTACH '" + folder / "other.db" + "' AS other",
      "VACUUM INTO '" + folder / "copy.db" + "'",
      "SELECT load_extension('libm.so.6')",
  };
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, "CREATE TABLE t(n int); INSERT INTO t VALUES (1)");
    if (!database.isSqlite()) database.execute("CREATE SEQUENCE numbers");
    const auto session = std::make_shared<sql::Session>(sql::resolveDataSource(
        {.server = database.server(), .user = kPostgresUser, .password = kPostgresPassword}));
    for (const std::string& statement : statements) {
      INFO(database.server(), ": ", statement);
      CHECK_THROWS_AS(sql::Transaction(session)->stream(statement)->next(), cells::Failure);
      const sql::Transaction transaction(session);
      auto runPrepared = [&] {
        const auto prepared = transaction->prepare(statement);
        prepared->run({});
        prepared->next();
      };
      CHECK_THROWS_AS(runPrepared(), cells::Failure);
    }
    CHECK(database.query("SELECT n FROM t") == TextRows{{"1"}});
  }
  CHECK(std::filesystem::is_empty(folder.path));
}

// A connection keeps the compiled statement of such queries.
TEST_CASE("queries that differ only in what they compare with answer each for itself") {
  const struct {
    const char *condition, *found;
  } cases[] = {
      {"n = 1", "1"},
      {"n = 2", "2"},
      {"n = -3", "-3"},
      {"n = 1.5", ""},
      {"n > 1 AND n < 4", "2 3"},
      {"n >= 2 AND n <= 2 + 1", "2 3"},
      {"name = 'one'", "1"},
      {"name = 'it''s'", "2"},
      {"name = 'n = 1'", "3"},
      {"\"n = 1\" = 7", "-3"},
      {"n = 99999999999999999999", ""},
      {"n IN (1, 3)", "1 3"},
      {"(n = 1 OR n = 2) AND name <> 'one'", "2"},
  };
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, R"(CREATE TABLE t(n int, name varchar(9), "n = 1" int);
      INSERT INTO t VALUES (-3, '', 7), (1, 'one', 0), (2, 'it''s', 0), (3, 'n = 1', 0))");
    const auto session = std::make_shared<sql::Session>(sql::resolveDataSource(
        {.server = database.server(), .user = kPostgresUser, .password = kPostgresPassword}));
    for (int round = 0; round < 2; ++round) {
      for (const auto& c : cases) {
        INFO(database.server(), ": ", std::string(c.condition));
        const sql::Transaction transaction(session);
        const auto rows =
            transaction->stream(std::string("SELECT n FROM t WHERE ") + c.condition + " ORDER BY n");
        std::string found;
        cells::CellTextRoom room;
        while (const cells::Cell* cell = rows->next())
          found.append(found.empty() ? "" : " ").append(cells::textOf(*cell, room));
        CHECK(found == c.found);
      }
    }
  }
}

// Only then does the order of its values follow from that of the rows.
TEST_CASE("a SQLite column is known to hold the row's number") {
  const struct {
    const char* definition;
    bool isRowNumber;
  } cases[] = {
      {"id integer PRIMARY KEY", true},
      {"id INTEGER, PRIMARY KEY (id)", true},
      {"id int PRIMARY KEY", false},
      {"id integer PRIMARY KEY DESC", false},  // It can hold texts.
      {"id integer, part integer, PRIMARY KEY (id, part)", false},
      {"id integer", false},
  };
  for (const auto& c : cases) {
    INFO(std::string(c.definition));
    const SampleDatabase database(BackEnd::Sqlite, std::string("CREATE TABLE t(") + c.definition + ")");
    const auto session =
        std::make_shared<sql::Session>(sql::resolveDataSource({.server = database.server()}));
    CHECK(sql::Transaction(session)->columns({.name = "t"}).at(0).isRowNumber == c.isRowNumber);
  }
}

TEST_CASE("a column without a name is found by the text that its database calls it") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, "CREATE TABLE t(s varchar(9)); INSERT INTO t VALUES ('open')");
    const auto session = std::make_shared<sql::Session>(sql::resolveDataSource(
        {.server = database.server(), .user = kPostgresUser, .password = kPostgresPassword}));
    const sql::Transaction transaction(session);
    const std::string query = "SELECT CASE WHEN s = 'open' THEN 'yes' ELSE 'no' END FROM t";
    const std::string name = transaction->resultColumns(query)[0].name;
    const auto rows = transaction->stream("SELECT \"q\".\"" + name + "\" FROM (" + query + ") AS \"q\"");
    CHECK(rows->next()[0].bytes == "yes");
  }
}

TEST_CASE("a query for all columns has those that its table got since it ran last") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, "CREATE TABLE t(a int); INSERT INTO t VALUES (1)");
    const auto session = std::make_shared<sql::Session>(sql::resolveDataSource(
        {.server = database.server(), .user = kPostgresUser, .password = kPostgresPassword}));
    std::string lastRow;
    for (const char* change : {"", "ALTER TABLE t ADD b int DEFAULT 2", ""}) {
      database.execute(change);
      const sql::Transaction transaction(session);
      const size_t columns = transaction->resultColumns("SELECT * FROM t").size();
      const auto rows = transaction->stream("SELECT * FROM t");
      const cells::Cell* row = rows->next();
      lastRow.clear();
      cells::CellTextRoom room;
      for (size_t i = 0; i < columns; ++i) lastRow.append(cells::textOf(row[i], room)).append(" ");
    }
    CHECK(lastRow == "1 2 ");
  }
}

TEST_CASE("PostgreSQL tells how a column compares also after it has failed to") {
  const SampleDatabase database(BackEnd::Postgres, "CREATE TABLE t(s text COLLATE \"C\")");
  const auto session = std::make_shared<sql::Session>(sql::resolveDataSource(
      {.server = database.server(), .user = kPostgresUser, .password = kPostgresPassword}));
  const auto collation = [&] {
    return sql::Transaction(session)->collationOf({.schema = "public", .name = "t"}, "s");
  };
  database.execute("ALTER TABLE t RENAME TO away");
  CHECK_THROWS_AS(collation(), cells::Failure);
  database.execute("ALTER TABLE away RENAME TO t");
  CHECK(collation() == "\"C\"");
}

TEST_CASE("four threads read through one session at once") {
  for (const BackEnd backEnd : kBackEnds) {
    const SampleDatabase database(backEnd, manyRows(backEnd));
    DriverSession session(database);
    const StoredTable table = storedTable(session, "t");
    const TextRows expected = database.query("SELECT n FROM t");
    std::vector<std::unique_ptr<DriverRead>> reads;
    for (int i = 0; i < 4; ++i)
      reads.push_back(
          std::make_unique<DriverRead>(session, std::vector{table}, DriverReadOptions{.drivesRead = false}));
    std::vector<std::jthread> threads;
    for (const auto& read : reads) threads.emplace_back([&] { CHECK((read->rest() == expected)); });
  }
}
