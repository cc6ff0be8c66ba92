/*
 * Lends the connections of a session to its transactions and decides what becomes of each one
 * afterwards. A transaction takes a waiting connection or opens a new one, begins on it, and
 * reports that to the session. Its destructor hands the connection back, to rest, to be ended and
 * kept as idle, or to be closed. The lists behind this are shared between threads under one mutex.
 */
#include "plugins/database/common/sql/session.h"

#include <filesystem>
#include <set>

#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/postgres_connection.h"
#include "plugins/database/common/sql/select.h"
#include "plugins/database/common/sql/sqlite_connection.h"
#include "plugins/database/common/sql/sqlite_values.h"

namespace vr::sql {
namespace {

struct TablesWithLongTexts {
  std::mutex mutex;
  std::set<std::string> names;
};

TablesWithLongTexts& tablesWithLongTexts() {
  static TablesWithLongTexts tables;
  return tables;
}

}  // namespace

Session::Session(DataSource source) : source_(std::move(source)) {
  // The first log-on is kept for the first transaction. It also comes before the path is made
  // absolute, so that an empty path is refused by connect.
  keep(connect());
  // Later connections must reach the same file, wherever the program goes meanwhile.
  if (isSqlite()) source_.database = std::filesystem::absolute(source_.database);
}

Session::Session(std::shared_ptr<const MemoryDatabase> memory)
    : source_{.driver = kSqliteDriver}, memory_(std::move(memory)) {}

bool Session::isSqlite() const {
  return source_.hasDriver(kSqliteDriver);
}

std::string Session::nameOfTexts(const Table& table) const {
  // The line breaks keep neighbouring parts apart: server "a1" with port "2" must not give the
  // same name as "a" with "12".
  return joined(std::vector{source_.server, source_.port, source_.database, sourceOf(table)}, "\n");
}

void Session::noteLongText(const Table& table) const {
  const std::lock_guard lock(tablesWithLongTexts().mutex);
  tablesWithLongTexts().names.insert(nameOfTexts(table));
}

bool Session::hasMetLongText(const Table& table) const {
  const std::lock_guard lock(tablesWithLongTexts().mutex);
  return tablesWithLongTexts().names.contains(nameOfTexts(table));
}

std::unique_ptr<Connection> Session::connect() const {
  // This must come first: such a session has the SQLite driver but no path, and would be refused
  // below.
  if (memory_) return openSqlite(*memory_);
  if (source_.hasDriver(kPostgresDriver)) return openPostgres(source_);
  if (!isSqlite()) throw Failure(DriverCode::SessionNotOpened, textId::sqlUnknownBackEnd, {source_.driver});
  if (source_.database.empty()) throw Failure(DriverCode::SessionNotOpened, textId::sqlNoDataSource);
  return openSqlite(source_.database);
}

std::unique_ptr<Connection> Session::takeIdle() {
  const std::lock_guard lock(mutex_);
  auto& connections = resting_.empty() ? idle_ : resting_;
  if (connections.empty()) return nullptr;
  auto connection = std::move(connections.back());
  connections.pop_back();
  return connection;
}

void Session::keep(std::unique_ptr<Connection> connection) {
  const std::lock_guard lock(mutex_);
  idle_.push_back(std::move(connection));
}

void Session::noteBegin(const Connection& connection) {
  const std::lock_guard lock(mutex_);
  inUse_.push_back(&connection);
}

void Session::end(std::unique_ptr<Connection> connection) {
  std::vector<std::unique_ptr<Connection>> ending;
  {
    const std::lock_guard lock(mutex_);
    // Compared before the erasure, which would bring the next one to the front. If A begins, then
    // B, and B ends first, B may rest; when A ends, both end.
    const bool beganFirst = inUse_.front() == connection.get();
    std::erase(inUse_, connection.get());
    // Asked under the lock, or the first read could end meanwhile, and nobody would be left to end
    // this one.
    if (!beganFirst && connection->rest()) {
      resting_.push_back(std::move(connection));
      return;
    }
    // Swapped out, since keep locks the same mutex, which cannot be locked twice by one thread.
    if (beganFirst) ending.swap(resting_);
  }
  // The last is taken first. Those that have rested know the pages and statements of the reads to come.
  ending.insert(ending.begin(), std::move(connection));
  for (auto& one : ending)
    if (one->end()) keep(std::move(one));
}

Transaction::Transaction(std::shared_ptr<Session> session, Access access) : session_(std::move(session)) {
  // Each new assignment destroys the connection that was just rejected. A null one ends the loop,
  // and leads to a new log-on.
  while ((connection_ = session_->takeIdle())) {
    if (connection_->isOutdated()) continue;
    try {
      connection_->begin(access);
      break;
    } catch (const Failure&) {
      // This connection lost its server or its file while it was idle, which has harmed no read.
    }
  }
  if (!connection_) {
    try {
      connection_ = session_->connect();
      connection_->begin(access);
    } catch (const LockedFile&) {  // It is there, and another log-on would only wait once more.
      throw;
    } catch (const Failure& failure) {
      throw Failure(DriverCode::ServerNotOpened, failure.what());
    }
  }
  // Noted only after a successful begin: when the constructor throws, no destructor runs to take
  // the entry out again.
  session_->noteBegin(*connection_);
}

Transaction::~Transaction() {
  // A transaction that was moved from has no connection to give back.
  if (!connection_) return;
  try {
    session_->end(std::move(connection_));
  } catch (const std::bad_alloc&) {
    // It is closed instead of kept.
  }
}

}  // namespace vr::sql
