/*
 * Keeps a list of the program's connections, with the time when each last had a row taken, and
 * uses it to find a statement that waits for a resting read of the same program. OwnConnection
 * adds and removes the entries, noteTakenRow renews the time, and refuseToWaitForOwnRead picks the
 * resting ones and asks the server whether they block the statement. One mutex guards the list.
 */
#include "plugins/database/common/sql/own_reads.h"

#include <map>
#include <mutex>
#include <optional>

#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/postgres_log_on.h"
#include "plugins/database/common/sql/postgres_rows.h"

namespace vr::sql {
namespace {

constexpr uint32_t kWaitsForOwnRead = 50329;  // a text in res/strings

using Clock = std::chrono::steady_clock;

struct Reached {
  DataSource source;
  std::optional<Clock::time_point> rowTaken;  // the last that was noted
};

struct OwnConnections {
  std::mutex mutex;
  std::map<const PGconn*, Reached> all;
};

// It is never destroyed, since connections may outlive whatever is.
OwnConnections& ownConnections() {
  static OwnConnections& connections = *new OwnConnections;
  return connections;
}

}  // namespace

OwnConnection::OwnConnection(const PGconn* connection, DataSource source) : connection_(connection) {
  const std::lock_guard lock(ownConnections().mutex);
  ownConnections().all.insert_or_assign(connection, Reached{std::move(source), {}});
}

// The entry must go before the connection is freed, because refuseToWaitForOwnRead asks each
// listed one for its process number under this lock.
OwnConnection::~OwnConnection() {
  const std::lock_guard lock(ownConnections().mutex);
  ownConnections().all.erase(connection_);
}

void noteTakenRow(const PGconn* connection) {
  const std::lock_guard lock(ownConnections().mutex);
  if (const auto own = ownConnections().all.find(connection); own != ownConnections().all.end())
    own->second.rowTaken = Clock::now();
}

void refuseToWaitForOwnRead(const PGconn* waiting) {
  // Copied out under the lock, so that the log-on and the query below do not hold up other
  // threads.
  DataSource source;
  std::string others;
  {
    const std::lock_guard lock(ownConnections().mutex);
    for (const auto& [connection, reached] : ownConnections().all) {
      // A connection with no noted row counts as resting. With a limit of one minute, a row taken
      // 20 seconds ago keeps it off the list, one taken 70 seconds ago does not.
      if (connection == waiting)
        source = reached.source;
      else if (!reached.rowTaken || Clock::now() - *reached.rowTaken >= longestRest)
        others += (others.empty() ? "" : ", ") + std::to_string(PQbackendPID(connection));
    }
  }
  if (source.driver.empty() || others.empty()) return;
  // A read that rests may also have a batch with large values, which the server cannot deliver yet.
  bool waitsForEver = false;
  try {
    // The waiting connection is busy with its statement, so another one has to ask.
    const PostgresHandle witness = logOnToPostgres(source);
    // If 30 waits for 20 and 20 for 10, `ahead` holds 20 and 10, and 10 is found even when 20
    // belongs to another program. UNION drops repeated numbers, so the recursion ends even in a
    // circle.
    const std::string query = "WITH RECURSIVE ahead(pid) AS (SELECT unnest(pg_blocking_pids(" +
                              std::to_string(PQbackendPID(waiting)) +
                              ")) UNION SELECT unnest(pg_blocking_pids(pid)) FROM ahead)"
                              " SELECT pid FROM ahead JOIN pg_stat_activity USING (pid) WHERE pid IN (" +
                              others +
                              ") AND (state = 'idle in transaction' OR wait_event = 'ClientWrite')"
                              " AND state_change < now() - " +
                              std::to_string(longestRest.count()) + " * interval '1 millisecond'";
    waitsForEver = askPostgres(witness.get(), query, {})->next();
  } catch (const Failure&) {
    // Nobody can tell now. The statement goes on waiting, and will ask again.
  }
  // Thrown out here because the handler above would swallow it.
  if (waitsForEver) throw Failure(DriverCode::ServerError, kWaitsForOwnRead);
}

}  // namespace vr::sql
