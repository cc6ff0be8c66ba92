// What SQL expressions and parameter fields need of a report's server.
#pragma once
#include "database/access/opened_database.h"

namespace vr {

// ---- These ask the driver of the first table, logging on if necessary. When that is no server table they
// answer error::notImplemented, and without tables error::databaseFileNotFound.

// Checks an expression over the tables of that server, and answers the type and length of its value.
ErrorCode DBDefParseSQLExpressionOnServer(DBOpenedDatabase&, const std::string& text, FieldType&,
                                          uint16_t& length);
struct DBQuoteChars {
  std::string opening, closing;
};
ErrorCode DBDefGetQuoteChars(DBOpenedDatabase&, DBQuoteChars&);

// ---- The same for a report's SQL expressions, which show no messages.

// Appends the server's functions. It does not log on, for expressions are compiled when a report is opened:
// without a session there are those that the driver knows all its servers to have. Also:
// DBDefGetFunctionInfo.
ErrorCode DBDefGetScalarFunctions(DBOpenedDatabase&, std::vector<DBScalarFunction>&);
bool DBDefCheckSQLExpression(DBOpenedDatabase&, std::string_view text, FieldType&, uint16_t& length);
// The names of the tables of which an expression takes a column. Those of a dictionary have the names that
// its server knows, and not those that it shows.
std::vector<std::string> DBTablesOfExpression(const DBOpenedDatabase&, std::string_view text);

// The parameters of all stored procedures, each name once. remembered_parameters.h holds their values. With a
// document they are the parameter fields of that.
std::vector<DBParameterInfo> DBDefGetParameters(const DBOpenedDatabase&);

}  // namespace vr
