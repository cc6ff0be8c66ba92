/*
 * Puts questions about SQL expressions and parameter fields to the driver of a report's first
 * table. The expression check and the quote characters go through askFirstServer, which logs on
 * and then passes driver and connection to a callback. The function list goes round it, because it
 * must not log on, while the tables of an expression and the list of parameters are read from what
 * is already loaded. Prompting for parameters is the one task here that rewrites the tables' own
 * values, and it puts them back when it fails.
 */
#include "database/access/server/server_services.h"

#include <algorithm>
#include <set>

#include "database/access/remembered_parameters.h"
#include "database/access/server/clause_text.h"
#include "database/access/server/table_log_on.h"
#include "database/dictionary/document.h"
#include "database/documents/field_manager.h"
#include "database/sources/server_source.h"
#include "framework/base/text.h"

namespace vr {
namespace {

// The question runs only after Refresh has succeeded, so it may rely on a session record. The
// local log-on object holds that session until the answer is there; a question must therefore not
// keep the driver or the connection for later.
template <class Question>
ErrorCode askFirstServer(DBOpenedDatabase& database, Question question) {
  if (!DBDefHasTables(database)) return QMSetError(error::databaseFileNotFound);
  DBTableLogOnInfo server(database);
  if (auto e = server.Refresh()) return e;
  return question(*server.GetSessionRecord()->driver, server.GetSessionRecord()->connection);
}

// An SQL command is known by its statement, not by a path: the mark goes before the text, and the
// two stand where the path would be.
SQLExpressionTable forExpression(const DBTableRecord& table) {
  if (table.privateData.kind != kSQLCommandTextData) return {table.GetFullPath(), table.name};
  return {kSQLCommandMark + table.privateData.bytes, table.name};
}

// An expression is evaluated by one server, so tables that lie elsewhere are left out. The first
// table is compared with itself too and so gets into the list like the others.
std::vector<SQLExpressionTable> tablesOfFirstServer(const DBOpenedDatabase& database) {
  const auto& all = database.Connection().Tables();
  std::vector<SQLExpressionTable> tables;
  if (database.HasDocument()) {
    const std::vector<DBTableSource*> sources = database.document->CollectTables();
    // askFirstServer calls this only when the first table lies on a server.
    const auto& first = static_cast<const DBServerTableSource&>(*sources.front());
    for (const DBTableSource* source : sources)
      if (const auto* other = dynamic_cast<const DBServerTableSource*>(source);
          other && first.MatchesSource(*other))
        tables.push_back({source->GetFullPath(), source->GetTableName()});
    return tables;
  }
  // Without tables the body never runs, and so front() is not reached on an empty list.
  for (const auto& table : all)
    if (DBTablesOnSameServer(*all.front(), *table)) tables.push_back(forExpression(*table));
  return tables;
}

// Each parameter field gives one entry, in the order of the field manager. Whatever is not a
// stored procedure's parameter counts as a query parameter.
std::vector<DBParameterInfo> parametersOfDocument(DictDocument& document) {
  const DictFieldManager& manager = document.GetFieldManager();
  std::vector<DBParameterInfo> infos;
  for (size_t i = 0; i < manager.GetParameterFieldCount(); i++) {
    const RDPromptingVarFieldDefinition& field = *manager.GetParameterField(i);
    const ParameterSettings& settings = field.settings();
    infos.push_back({.name = field.GetName(),
                     .kind = settings.parameterType == vrStoreProcedureParameter ? vrStoreProcedureParameter
                                                                                 : vrQueryParameter,
                     .type = field.GetValueType(),
                     .prompt = settings.prompt,
                     .nullAllowed = settings.nullAllowed,
                     .optionWord = settings.optionWord});
    for (const auto& [value, description] : settings.defaults)
      infos.back().pickList.emplace_back(value, description);
  }
  return infos;
}

// The options come by value, so the caller's own keep their setting.
DBReportOptions withoutMessages(DBReportOptions options) {
  options.morePrintEngineErrorMessages = false;
  return options;
}

// Stops at the first failure and leaves the tables before it changed; DBDefPromptTableParams
// undoes that.
ErrorCode askForEachProcedure(DBConnectionRecord& connection) {
  // Tables of one procedure share its values. Another one can have its name, and is told by its parameters.
  std::set<std::vector<std::string>> asked;
  for (const auto& table : connection.Tables()) {
    if (!table->parameters) continue;
    // The key is the name followed by the parameter names. Two procedures "P", one with "a" and
    // one with "b", give {"P", "a"} and {"P", "b"}, and so both may prompt.
    std::vector<std::string> procedure = {table->physicalName};
    for (const DBParamDesc& param : *table->parameters) procedure.push_back(param.name);
    const bool isFirst = asked.insert(std::move(procedure)).second;
    // Later tables of a procedure are synchronized as well, but without a prompt, so that the user
    // is asked once.
    if (auto e =
            SyncStoredProcParams(connection, table->physicalName, *table->parameters, {.mayPrompt = isFirst}))
      return e;
    if (!isFirst) continue;
    if (auto e = ShareParamValues(connection, *table, /*given=*/nullptr)) return e;
  }
  return 0;
}

}  // namespace

// The tables are collected inside the callback, after the log-on. Only then is it certain that the
// first one lies on a server, as the cast in tablesOfFirstServer needs.
ErrorCode DBDefParseSQLExpressionOnServer(DBOpenedDatabase& database, const std::string& text,
                                          FieldType& type, uint16_t& length) {
  return askFirstServer(database, [&](PhysSQLDriver& driver, SQLSession session) {
    return driver.SQLParseSQLExpressionOnServer(session, text, tablesOfFirstServer(database), type, length);
  });
}

ErrorCode DBDefGetQuoteChars(DBOpenedDatabase& database, DBQuoteChars& quotes) {
  // Cleared first, so that after a failure the caller does not read the characters of an earlier
  // answer.
  quotes = {};
  return askFirstServer(database, [&](PhysSQLDriver& driver, SQLSession session) -> ErrorCode {
    std::string both;
    if (auto e = driver.SQLGetQuoteCharInfoFromServer(session, both)) return e;
    // The first character opens a quoted name, and the rest closes it.
    quotes = {QMString::Left(both, 1), QMString::MidToEnd(both, 1)};
    return 0;
  });
}

// Fails only when memory is full. Other errors answer 0, and without a server the list stays as it
// was.
ErrorCode DBDefGetScalarFunctions(DBOpenedDatabase& database, std::vector<DBScalarFunction>& functions) {
  DBTableLogOnInfo server(database);
  if (!server.UsesServer()) return 0;
  const DBOptionsScope options(withoutMessages(database.options));
  // Fetched into a list of its own, so that the caller's functions stay and the new ones are put
  // behind them.
  std::vector<DBScalarFunction> fetched;
  PhysSQLDriver* driver = nullptr;
  ErrorCode result = server.GetDriver(driver);
  // Without a session record the connection passed is 0; the record may be read only behind
  // HasLogOn.
  if (!result)
    result = driver->SQLGetFunctionInfoFromServer(
        server.HasLogOn() ? server.GetSessionRecord()->connection : 0, fetched);
  // An expression that calls no function can be compiled without the list.
  if (result == error::memoryFull) return result;
  std::ranges::move(fetched, std::back_inserter(functions));
  return 0;
}

// True means that the server accepted the text. False can also come from a failed log-on or from a
// first table without a server, so it does not prove that the expression is wrong.
bool DBDefCheckSQLExpression(DBOpenedDatabase& database, std::string_view text, FieldType& type,
                             uint16_t& length) {
  const DBOptionsScope options(withoutMessages(database.options));
  return !DBDefParseSQLExpressionOnServer(database, std::string(text), type, length);
}

// Works on names alone and asks no server. Each table brings a callback that tells whether it has
// a column, ignoring case for a document's tables.
std::vector<std::string> DBTablesOfExpression(const DBOpenedDatabase& database, std::string_view text) {
  std::vector<SQLNamedTable> tables;
  if (database.HasDocument())
    for (const DBTableSource* source : database.document->CollectTables())
      tables.push_back(
          {source->GetTableName(), source->GetFullPath(), [source](std::string_view column) {
             for (size_t i = 0; i < source->GetFieldCount(); ++i)
               if (DBCompareNames(source->GetField(i).GetName(), column, DBNameMatch::IgnoringCase))
                 return true;
             return false;
           }});
  else
    for (const auto& table : database.Connection().Tables())
      tables.push_back({table->name, table->GetFullPath(), [&table = *table](std::string_view column) {
                          return DBFindField(table, column).has_value();
                        }});
  return SQLTablesNamedIn(text, tables);
}

// Without a document the first usable parameter of a name wins, and its name serves as the prompt.
// One of an unusable type is passed over without taking the name, so a later one of that name can
// still be listed.
std::vector<DBParameterInfo> DBDefGetParameters(const DBOpenedDatabase& database) {
  if (database.HasDocument()) return parametersOfDocument(*database.document);
  std::vector<DBParameterInfo> infos;
  for (const auto& table : database.Connection().Tables()) {
    if (!table->parameters) continue;
    for (const DBParamDesc& param : *table->parameters) {
      const FieldType type = DBParameterFieldType(param);
      const bool canBeAskedFor = type != FieldType::Unknown && type != kUnsupportedValueKind;
      if (canBeAskedFor && !std::ranges::count(infos, param.name, &DBParameterInfo::name))
        infos.push_back(
            {.name = param.name, .type = type, .prompt = param.name, .nullAllowed = param.nullAllowed});
    }
  }
  return infos;
}

// All or nothing: when one procedure fails, the tables get back the parameter lists that they had
// before the first prompt.
ErrorCode DBDefPromptTableParams(DBOpenedDatabase& database) {
  DBConnectionRecord& connection = database.Connection();
  std::vector<std::optional<DBParamList>> before;
  for (const auto& table : connection.Tables()) before.push_back(table->parameters);
  const ErrorCode result = askForEachProcedure(connection);
  if (!result) return 0;
  // The error is kept before anything is restored, since the calls below could replace the current
  // one. It is set again at the end.
  const QMErrorInfoPtr failure = QMMakeCurrentError(result);
  // Lists and tables are matched by position, so the prompting must not add, remove or reorder
  // tables.
  for (size_t i = 0; i < before.size(); ++i) connection.Tables()[i]->parameters = std::move(before[i]);
  for (const auto& table : connection.Tables())
    if (table->parameters) RestoreStoredProcParams(connection, table->physicalName);
  return QMSetCurrentError(failure);
}

}  // namespace vr
