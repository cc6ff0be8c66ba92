/*
 * Decides whether the text of an SQL expression is acceptable and what type and length it gives.
 * Build() first tries the parser on the database's tables and functions, and turns to the server
 * only for a text that the parser does not accept. The rest ties failures to expressions: an error
 * record carries the expression's serial number, travels in a chain of causes, and is looked up
 * there from the outermost record inwards.
 */
#include "report/fields/sql_expression.h"

#include <algorithm>

#include "database/access/server/clause_text.h"
#include "database/definition/database_definition.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/special_fields.h"
#include "report/fields/sql_parser.h"

namespace vr {

ErrorCode SQLExpressionTextBuilder::Build(std::string_view text, SQLExpressionResult& result) {
  result = {};
  DBDatabaseDefinition& database = owner_.GetDatabaseDefinition();
  std::vector<DBTableInfo> tables;
  std::vector<DBScalarFunction> functions;
  if (auto e = database.GetTables(tables)) return QMSetError(error::sqlParserNotInitialized, e);
  if (auto e = database.GetScalarFunctions(functions)) return QMSetError(error::sqlParserNotInitialized, e);
  if (auto e = guarded([&] { result = parseSQLExpression(text, tables, functions); }))
    return QMSetError(error::sqlExpressionNotParsed, e);
  // An empty text ends here as not accepted, and the server is not asked about it.
  if (result.accepted || text.empty()) return 0;
  result.isPostponed = !asksServer;
  if (result.isPostponed) return 0;

  FieldType type = FieldType::Unknown;
  uint16_t length = 0;
  // The server's reason is read from the current error below, so an earlier error must not be left
  // there.
  QMClearError();
  if (!database.CheckSQLExpression(text, type, length)) {
    const ErrorCode reason = QMGetCurrentError().GetDescribedMessage(result.refusal);
    if (reason != error::driverMessage) result.refusal.clear();  // Other messages are no words of the server.
  } else if (!IsMemoType(type) && type != FieldType::Blob) {
    // This replaces what the parser found, so understood is 0 again. A text that gives a memo or a
    // blob skips this and stays refused, with refusal empty.
    result = {true, type, length};
  }
  return 0;
}

bool hasColumnElsewhere(std::span<const DBTableInfo> tables, std::string_view table,
                        std::string_view column) {
  // Tables are told apart by alias, so one table under two aliases counts as two.
  return std::ranges::any_of(tables, [&](const DBTableInfo& other) {
    return !sameFieldName(other.alias, table) &&
           std::ranges::any_of(other.columns,
                               [&](const DBColumnInfo& one) { return sameFieldName(one.name, column); });
  });
}

std::vector<FieldReference> useColumnsOfSQLExpressions(RDReportDefinition& report) {
  std::vector<std::string_view> texts;
  for (const RDFieldDefinition* field : report.GetFieldManager().GetFields(FieldKind::SQLExpression))
    if (auto& expression = static_cast<const RDSQLExpressionFieldDefinition&>(*field);
        expression.IsUsed() && expression.GetReferencedFields().empty())
      texts.push_back(expression.GetExpressionText());
  std::vector<FieldReference> uses;
  std::vector<DBTableInfo> tables;
  // When the tables cannot be had, the answer is empty and the caller gets no error code.
  if (texts.empty() || report.GetDatabaseDefinition().GetTables(tables)) return uses;
  for (const DBTableInfo& table : tables)
    for (const DBColumnInfo& one : table.columns) {
      // The last member tells whether the name is unique: with ID in both Orders and Customers, it
      // is false for both columns.
      const SQLColumn column{table.alias, one.name, !hasColumnElsewhere(tables, table.alias, one.name)};
      RDDatabaseFieldDefinition* field = nullptr;
      if (std::ranges::any_of(texts, [&](std::string_view text) { return SQLNamesColumn(text, column); }) &&
          !report.GetFieldManager().GetDatabaseField(one.name, table.alias, field))
        uses.emplace_back(nullptr, field);
    }
  return uses;
}

ErrorCode RaiseSQLExpressionError(ErrorCode code, uint32_t expression, uint32_t begin, uint32_t end,
                                  QMErrorInfoPtr cause, std::string text) {
  if (!code) return 0;
  // The cause is copied, not moved, because it takes the record's place if there is no memory for
  // one.
  QMErrorInfoPtr record(new (std::nothrow)
                            SQLExpressionErrorInfo(code, expression, begin, end, cause, std::move(text)));
  if (!record) record = cause ? cause : QMErrorInfo::Create(error::memoryFull);
  static_cast<void>(QMSetCurrentError(std::move(record)));
  return code;
}

void ShowSQLExpressionErrors(QMErrorInfoPtr chain, CWnd* parent, uint32_t expression) {
  // Each search resumes at the cause of the record just found. An expression of 0 shows nothing,
  // yet the current error is still cleared.
  for (auto* record = FindSQLExpressionError(chain); expression && record;
       record = FindSQLExpressionError(record->cause()))
    if (record->expression == expression) record->Show(parent);
  QMClearError();
}

const SQLExpressionErrorInfo* FindSQLExpressionError(const QMErrorInfoPtr& chain) {
  for (const QMErrorInfo* record = chain.get(); record; record = record->cause().get())
    if (auto* found = dynamic_cast<const SQLExpressionErrorInfo*>(record)) return found;
  return nullptr;
}

RDSQLExpressionFieldDefinition* findFailedSQLExpression(const RDFieldManager& fields,
                                                        const QMErrorInfoPtr& failure) {
  // Only the outermost record counts. If its expression is gone, deeper records are not tried.
  if (const SQLExpressionErrorInfo* record = FindSQLExpressionError(failure))
    for (RDFieldDefinition* field : fields.GetFields(FieldKind::SQLExpression))
      if (auto& expression = static_cast<RDSQLExpressionFieldDefinition&>(*field);
          expression.GetSerial() == record->expression)
        return &expression;
  return nullptr;
}

}  // namespace vr
