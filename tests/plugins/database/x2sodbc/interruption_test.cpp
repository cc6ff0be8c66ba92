/*
 * Checks against a live PostgreSQL server how waits end: when the caller stops or drops a query,
 * when the server's own time limits strike, and when one read of the program holds up another. A
 * case creates its own database and opens connections to it through sourceOf. Where it calls
 * end(), the rows of that connection are gone first. Durations within a case depend on each other,
 * as a rest has to outlast the limit under test.
 */
#include "plugins/database/common/sql/interruption.h"

#include <arpa/inet.h>
#include <doctest/doctest.h>
#include <poll.h>
#include <unistd.h>

#include <atomic>
#include <thread>

#include "plugins/database/common/sql/own_reads.h"
#include "plugins/database/common/sql/postgres_connection.h"
#include "support/postgres_server.h"

using namespace vr;

namespace {

// Passes the first connection on to PostgreSQL until it falls silent, like a server whose network is gone.
class Tunnel {
 public:
  // Port 0 lets the system pick a free port, which getsockname reads back. The same address then
  // serves, with the port of PostgreSQL, for the way to the server. The thread starts last, when
  // both sockets are ready. A client may connect before it reaches accept, as the door is
  // listening already.
  Tunnel() {
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    auto* any = reinterpret_cast<sockaddr*>(&address);
    REQUIRE((bind(door_, any, size) == 0 && listen(door_, 8) == 0 && getsockname(door_, any, &size) == 0));
    port = ntohs(address.sin_port);
    address.sin_port = htons(postgresPort());
    REQUIRE(connect(server_, any, size) == 0);
    thread_ = std::thread([this] { run(); });
  }
  // accept waits without a limit, so a client has to have connected before the tunnel goes, or
  // join would not return. The sockets are closed after the join because run() uses them and sets
  // client_.
  ~Tunnel() {
    isSilent = true;
    thread_.join();
    for (const int end : {door_, server_, client_}) close(end);
  }

  uint16_t port = 0;
  std::atomic<bool> isSilent = false;

 private:
  void run() {
    client_ = accept(door_, nullptr, nullptr);
    while (!isSilent) {
      pollfd ends[] = {{client_, POLLIN, 0}, {server_, POLLIN, 0}};
      poll(ends, 2, 10);
      for (const int i : {0, 1}) {
        char bytes[4096];
        const ssize_t count = ends[i].revents ? read(ends[i].fd, bytes, sizeof bytes) : 0;
        // 1 - i is the other end. After a partial write the rest of the bytes would be missing
        // from the stream, so the tunnel falls silent instead.
        if (count > 0 && write(ends[1 - i].fd, bytes, size_t(count)) != count) isSilent = true;
      }
    }
  }

  const int door_ = socket(AF_INET, SOCK_STREAM, 0), server_ = socket(AF_INET, SOCK_STREAM, 0);
  int client_ = -1;
  std::thread thread_;
};

sql::DataSource sourceOf(const PostgresDatabase& database, int port = postgresPort()) {
  return {.driver = sql::kPostgresDriver,
          .database = database.name(),
          .server = kPostgresHost,
          .port = std::to_string(port),
          .user = kPostgresUser,
          .password = kPostgresPassword};
}

}  // namespace

TEST_CASE("a cancel ends soon, even if the server has fallen silent") {
  const PostgresDatabase database;
  Tunnel tunnel;
  const auto connection = sql::openPostgres(sourceOf(database, tunnel.port));
  // Silences the tunnel and, as an assignment yields its value, answers true. A second connection
  // to the tunnel, such as one that carries a cancel request, enters the queue of the door but is
  // never accepted, so it gets no answer either.
  const auto stop = [&] {
    return tunnel.isSilent = true;
  };
  const auto work = [&] {
    return connection->streamReduced("SELECT pg_sleep(3600)")->next();
  };
  CHECK_THROWS_AS(sql::runUnlessStopped(*connection, stop, work), cells::Failure);
}

TEST_CASE("who asks for a slow row can leave the query, and the server ends it within a second") {
  const PostgresDatabase database;
  // 600 rows at 0.1 s each keep the view busy for about a minute. The term 0 * i ties the sleep to
  // the row without changing its length, and no row is left out, as the result of pg_sleep is not
  // NULL.
  database.execute(
      "CREATE VIEW slowly AS SELECT i FROM generate_series(1, 600) i WHERE pg_sleep(0.1 + 0 * i) IS NOT "
      "NULL");
  const sql::DataSource source = sourceOf(database);
  for (const bool isReduced : {false, true}) {
    const auto connection = sql::openPostgres(source);
    connection->begin(sql::Access::ReadOnly);
    {
      const std::string query = "SELECT i FROM slowly";
      const auto rows = isReduced ? connection->streamReduced(query) : connection->stream(query);
      for (int turn = 0; turn < 30; ++turn)
        if (rows->isThereWithin(std::chrono::milliseconds(10))) rows->next();
    }
    CHECK_FALSE(connection->end());
    const std::string sleepers =
        "SELECT pid FROM pg_stat_activity WHERE wait_event = 'PgSleep' AND datname = current_database()";
    const auto dropped = std::chrono::steady_clock::now();
    // Left alone, the query would go on for about a minute, so 20 s tell a cancelled one from one
    // that runs on, even on a slow machine.
    while (!database.query(sleepers).empty())
      REQUIRE(std::chrono::steady_clock::now() - dropped < std::chrono::seconds(20));
  }
}

TEST_CASE("a time limit of the server ends slow work, but no read whose rows are taken slowly") {
  const PostgresDatabase database;
  database.execute(
      "CREATE TABLE t AS SELECT generate_series(1, 100000) i; ANALYZE t;"
      "CREATE FUNCTION process() RETURNS int PARALLEL SAFE LANGUAGE plpgsql AS 'BEGIN RETURN "
      "pg_backend_pid(); "
      "END'");
  // Settings of a database hold for sessions that start later, so the connection is opened after
  // them. With the leader kept out and the start of workers priced at nothing, the rows of a
  // parallel plan come from other processes than the connection's own.
  for (const char* setting : {"statement_timeout = '500ms'", "parallel_leader_participation = off",
                              "parallel_setup_cost = 0", "min_parallel_table_scan_size = 0"})
    database.execute("ALTER DATABASE " + database.name() + " SET " + setting);
  const auto connection = sql::openPostgres(sourceOf(database));
  connection->begin(sql::Access::ReadOnly);
  {
    constexpr int kRows = 3000;  // More than the connection holds.
    const auto rows = connection->streamReduced("SELECT repeat('x', 10000) FROM generate_series(1, " +
                                                std::to_string(kRows) + ") i WHERE i > 0");
    REQUIRE(rows->next());
    std::this_thread::sleep_for(std::chrono::seconds(1));
    int count = 1;
    while (rows->next()) ++count;
    CHECK(count == kRows);
  }
  CHECK(connection->end());
  connection->begin(sql::Access::ReadOnly);
  {  // Several processes still share the work where they leave few rows.
    const auto own = connection->prepare("SELECT pg_backend_pid()");
    own->run({});
    const int64_t ownProcess = own->next()->integer;
    const auto rows = connection->streamReduced("SELECT process() FROM t WHERE i % 20 = 0");
    // process() gives the number of the server process that computed the row. A number other than
    // the connection's own shows that a worker did it.
    CHECK(rows->next()->integer != ownProcess);
    std::this_thread::sleep_for(std::chrono::seconds(1));
    int count = 1;
    while (rows->next()) ++count;
    CHECK(count == 5000);
  }
  CHECK(connection->end());
  connection->begin(sql::Access::ReadOnly);
  CHECK_THROWS_WITH_AS(connection->streamReduced("SELECT pg_sleep(60)")->next(),
                       "canceling statement due to statement timeout", cells::Failure);
}

TEST_CASE("a read with a selection rests longer than the server lets a transaction rest") {
  const PostgresDatabase database;
  // A minute keeps the statement limit out of play, while the rest of 1 s below is more than three
  // times the 300 ms for an idle transaction.
  for (const char* setting : {"statement_timeout = '1min'", "idle_in_transaction_session_timeout = '300ms'"})
    database.execute("ALTER DATABASE " + database.name() + " SET " + setting);
  const auto connection = sql::openPostgres(sourceOf(database));
  connection->begin(sql::Access::ReadOnly);
  const auto rows = connection->streamReduced("SELECT repeat('x', 10000) FROM generate_series(1, 3000)");
  REQUIRE(rows->next());
  std::this_thread::sleep_for(std::chrono::seconds(1));
  int count = 1;
  while (rows->next()) ++count;
  CHECK(count == 3000);
}

TEST_CASE("a read fails that keeps itself waiting by another one of the program, and others wait on") {
  const PostgresDatabase database;
  database.execute("CREATE TABLE t AS SELECT generate_series(1, 5000) i; CREATE TABLE apart AS SELECT 1 i");
  const sql::DataSource source = sourceOf(database);
  // Lowers a limit that the whole program shares, and puts it back also when a REQUIRE leaves the
  // case early. The initializer of before runs ahead of the constructor's body, so it saves the
  // old value.
  struct Impatience {
    Impatience() { sql::longestRest = std::chrono::milliseconds(300); }
    ~Impatience() { sql::longestRest = before; }
    const std::chrono::milliseconds before = sql::longestRest;
  } impatience;
  const auto isAwaited = [&](const char* table) {
    return !database
                .query("SELECT 1 FROM pg_locks WHERE NOT granted AND relation = '" + std::string(table) +
                       "'::regclass")
                .empty();
  };
  const std::function<void(sql::Connection&, const std::string&)> reads[] = {
      [](sql::Connection& c, const std::string& query) { c.stream(query)->next(); },
      [](sql::Connection& c, const std::string& query) { c.streamReduced(query)->next(); },
      [](sql::Connection& c, const std::string& query) { c.prepare(query); },
  };
  // A batch with large values waits until somebody takes it from the connection.
  const std::string half[] = {"SELECT i FROM t",
                              "SELECT CASE WHEN i > 32 THEN repeat('x', 20000000) END FROM t"};
  // The half-read query keeps its lock on t, the ALTER TABLE queues behind it, and a further read
  // queues behind the ALTER TABLE. The server sees no deadlock, as it cannot know that the first
  // and the last reader are one program. So the failure has to come from this side.
  for (const std::string& query : half) {
    CAPTURE(query);
    auto halfRead = sql::openPostgres(source);
    halfRead->begin(sql::Access::ReadOnly);
    auto rows = halfRead->stream(query);
    REQUIRE(rows->next());
    std::thread changing([&] { database.execute("ALTER TABLE t ALTER i SET NOT NULL"); });
    while (!isAwaited("t")) std::this_thread::yield();
    // With the large values only stream, the first of reads, is tried.
    for (const auto& read : std::span(reads).first(query == half[0] ? std::size(reads) : 1)) {
      const auto next = sql::openPostgres(source);
      next->begin(sql::Access::ReadOnly);
      CHECK_THROWS_WITH_AS(read(*next, "SELECT i FROM t"), doctest::Contains("Somebody waits"),
                           cells::Failure);
      next->end();
    }
    rows.reset();
    halfRead->end();
    halfRead.reset();
    changing.join();
  }
  {
    // The server sends this one all the time, but somebody takes its rows.
    auto busy = sql::openPostgres(source);
    busy->begin(sql::Access::ReadOnly);
    // 5000 * 100 rows of 10000 letters are about 5 GB, so they do not run out while the others
    // wait.
    auto rows = busy->streamReduced("SELECT repeat('x', 10000) FROM t, generate_series(1, 100)");
    REQUIRE(rows->next());
    std::thread changing([&] { database.execute("ALTER TABLE t ALTER i DROP NOT NULL"); });
    std::atomic<bool> isWaiting = false;
    std::thread taking([&] {
      while (!isWaiting) rows->next();
      // Taking rows for another 4 * 300 ms makes the patient read wait well beyond longestRest. It
      // must not fail, because the rows that hold it up keep moving.
      for (const auto end = std::chrono::steady_clock::now() + 4 * sql::longestRest;
           std::chrono::steady_clock::now() < end; std::this_thread::sleep_for(std::chrono::milliseconds(1)))
        rows->next();
      rows.reset();
      busy->end();
      busy.reset();
    });
    while (!isAwaited("t")) std::this_thread::yield();
    isWaiting = true;
    const auto patient = sql::openPostgres(source);
    patient->begin(sql::Access::ReadOnly);
    CHECK_NOTHROW(reads[0](*patient, "SELECT i FROM t"));
    taking.join();
    changing.join();
  }
  // Here the lock belongs to a session that leaves no rows lying, so the reads have to wait it
  // out, although its 0.8 s exceed the 300 ms.
  for (const auto& read : reads) {
    std::atomic<bool> isFree = false;  // A busy machine may see the lock too late.
    std::thread locking([&] {
      database.execute("BEGIN; LOCK TABLE apart; SELECT pg_sleep(0.8); COMMIT");
      isFree = true;
    });
    while (!isFree &&
           database
               .query("SELECT 1 FROM pg_locks WHERE mode = 'AccessExclusiveLock' AND granted AND relation = "
                      "'apart'::regclass")
               .empty())
      std::this_thread::yield();
    const auto patient = sql::openPostgres(source);
    patient->begin(sql::Access::ReadOnly);
    CHECK_NOTHROW(read(*patient, "SELECT i FROM apart"));
    locking.join();
  }
}
