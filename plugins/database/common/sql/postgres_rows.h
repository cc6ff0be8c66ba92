// Statements on a connection of libpq, and their rows. Every call throws Failure: with the code for a lost
// connection when the server is gone, else with that for an error of the server.
#pragma once
#include <libpq-fe.h>

#include "plugins/database/common/sql/connection.h"

namespace vr::sql {

void executeOnPostgres(PGconn*, const char* statement);  // For a statement that gives no rows.
// Fetches the whole result in one exchange with the server.
std::unique_ptr<Rows> askPostgres(PGconn*, const std::string& query, std::span<const Cell> parameters);

// Reads through a cursor, in batches: the server works on the next one while this one is used.
std::unique_ptr<Rows> streamFromPostgres(PGconn*, const std::string& query, std::span<const Cell> parameters);
// Reads row by row, as they come. Without a cursor, the server may share the work among several processes.
std::unique_ptr<Rows> receiveFromPostgres(PGconn*, const std::string& query);
// The statement takes the place of the one that was prepared on this connection before.
std::unique_ptr<PreparedStatement> prepareOnPostgres(PGconn*, const std::string& query);
// Prepares the query in the same way, and tells the columns of its result; see Connection::resultColumns.
std::vector<Column> describeOnPostgres(PGconn*, const std::string& query, size_t parameterCount);

}  // namespace vr::sql
