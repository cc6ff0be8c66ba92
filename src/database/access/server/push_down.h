// Handing a report's selection, order, groups and SQL expressions to the drivers of the next read. Afterwards
// DBDefServerCan (capabilities.h) tells which of its own work the report can skip.
#pragma once
#include "database/access/read/read.h"
#include "database/definition/read_request.h"

namespace vr {

// Takes the place of the last request; the user's parts of the query stay. A server is logged on to when
// there is something to ask of it. What cannot be handed over with the same result is left to the report.
//
// Groups come only when the server also selects exactly; see DBDefDeliversGroups. Otherwise the records are
// details, with the fields of the groups and of the summaries.
//
// A field that the tables lack, and an SQL expression in a read that no server drives, answer
// error::notSupported; a call during a read, error::databaseAlreadyRead. After a failure nothing is asked of
// the drivers.
ErrorCode DBDefDescribeRead(DBOpenedDatabase&, const ReadRequest&);

// Whether the next read has one record for each group. In these, all fields but the groups' are null.
inline bool DBDefDeliversGroups(const DBOpenedDatabase& database) {
  return database.serverRequest.groupOnServer;
}

// Lets details come in place of the groups of the last request.
void DBDefWithdrawGroups(DBOpenedDatabase&);

// What the driver leaves out of the last request. Without a read, it is asked for the query's text.
ErrorCode DBDefGetOmissions(DBOpenedDatabase&, SQLOmissions&);

// How a request names a column or an SQL expression, and for a summary what it sums up. Nothing for a field
// of another kind. Whoever looks for DBFieldObjectKindTest finds it as
// RDFieldDefinition::IsSQLExpressionField.
std::optional<ReadRequest::Field> DBGetFieldObjectNames(const RDFieldDefinition&);
// The same for a field of this request, to which an SQL expression brings its text.
std::optional<ReadRequest::Field> DBNameInRequest(const RDFieldDefinition&, ReadRequest&);

// ---- Where a value lies in the records of a prepared read. What is not read answers error::notSupported.
// Also: FindReadField.

ErrorCode DBDefFindReadField(DBOpenedDatabase&, const ReadRequest::Field&, DBFieldPosition&);
// The summary is named by its place in the request.
ErrorCode DBDefFindReadSummary(const DBOpenedDatabase&, size_t summary, DBFieldPosition&);

}  // namespace vr
