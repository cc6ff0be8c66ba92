#include "plugins/database/common/sql/postgres_log_on.h"

#include <poll.h>

#include <cerrno>

#include "plugins/database/common/cells/failure.h"

namespace vr::sql {
namespace {

using namespace cells;

constexpr int kMillisecondsToWaitForServer = 20'000;

// The message reads "connection to ... failed: FATAL:  28P01: password authentication failed ...", and goes
// on in further lines. The severity is a word of the user's language.
Failure refusalOf(PGconn* handle) {
  constexpr uint32_t kPasswordWanted = 50328;  // a text in res/strings
  constexpr std::string_view kBeforeCode = ":  ", kInvalidPassword = "28P01: ";
  if (PQconnectionNeedsPassword(handle)) return {DriverCode::IncorrectPassword, kPasswordWanted};
  std::string message = PQerrorMessage(handle);
  message.resize(std::min(message.find('\n'), message.size()));
  const size_t severityEnd = message.find(kBeforeCode), code = severityEnd + kBeforeCode.size();
  if (severityEnd == message.npos || message.size() < code + kInvalidPassword.size())
    return {DriverCode::SessionNotOpened, message};
  if (message.compare(code, kInvalidPassword.size(), kInvalidPassword) == 0)
    return {DriverCode::IncorrectPassword, message.substr(code + kInvalidPassword.size())};
  const size_t severity = message.rfind(' ', severityEnd) + 1;
  return {DriverCode::SessionNotOpened, message.erase(severity, code + kInvalidPassword.size() - severity)};
}

void completeLogOn(PGconn* handle) {
  // Before its first call, PQconnectPoll counts as having answered this.
  PostgresPollingStatusType status = PGRES_POLLING_WRITING;
  while (PQstatus(handle) != CONNECTION_BAD && status != PGRES_POLLING_FAILED) {
    pollfd socket{PQsocket(handle), short(status == PGRES_POLLING_READING ? POLLIN : POLLOUT)};
    const int ready = poll(&socket, 1, kMillisecondsToWaitForServer);
    if (ready < 0 && errno == EINTR) continue;
    if (ready <= 0) throw Failure(DriverCode::SessionNotOpened, textId::sqlServerSilent);
    status = PQconnectPoll(handle);
    if (status == PGRES_POLLING_OK) return;
  }
  throw refusalOf(handle);
}

}  // namespace

PostgresHandle logOnToPostgres(const DataSource& source) {
  // Each value is given apart, and the database's name is not expanded: none can bring another key along.
  const char* const keys[] = {"host", "port",     "sslmode",         "dbname",
                              "user", "password", "client_encoding", nullptr};
  const char* const values[] = {source.server.c_str(),
                                source.port.c_str(),
                                source.sslMode.c_str(),
                                source.database.c_str(),
                                source.user.c_str(),
                                source.password.c_str(),
                                "UTF8",
                                nullptr};
  PostgresHandle connection(PQconnectStartParams(keys, values, /*expand_dbname=*/0), PQfinish);
  PGconn* const handle = connection.get();
  if (!handle) throw std::bad_alloc();
  // Otherwise libpq writes the server's notices to the standard error of the host.
  PQsetNoticeProcessor(
      handle, [](void*, const char*) {}, nullptr);
  // Only this form of a refusal holds its code, which is the same in every language.
  PQsetErrorVerbosity(handle, PQERRORS_VERBOSE);
  completeLogOn(handle);
  PQsetErrorVerbosity(handle, PQERRORS_TERSE);
  return connection;
}

}  // namespace vr::sql
