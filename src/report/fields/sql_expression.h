// Checks the text of an SQL expression field against the report's database.
#pragma once
#include <span>
#include <string>
#include <vector>

#include "framework/base/error.h"
#include "report/fields/field_reference.h"
#include "values/field_type.h"

namespace vr {

class RDFieldManager;
class RDReportDefinition;
class RDSQLExpressionFieldDefinition;

struct DBTableInfo;

struct SQLExpressionResult {
  bool accepted = false;
  FieldType type = FieldType::String;
  uint16_t length = 255;
  std::vector<std::string> fieldNames;  // "table.field"; none when the server had to be asked
  bool isPostponed = false;             // Only the server can tell, and it was not to be asked.
  uint32_t understood = 0;              // Bytes; what follows is wrong, or known only to the server.
  std::string refusal;                  // the server's reason, in its words
};

// Keeps nothing between two texts, so it always knows the tables as they are.
class SQLExpressionTextBuilder {
 public:
  explicit SQLExpressionTextBuilder(RDReportDefinition& owner) : owner_(owner) {}
  ErrorCode Build(std::string_view text, SQLExpressionResult&);  // a wrong text is no error

  bool asksServer = true;

 private:
  RDReportDefinition& owner_;
};

bool hasColumnElsewhere(std::span<const DBTableInfo>, std::string_view table, std::string_view column);
// Uses the columns of expressions that only the server understands. While the answer lives, a verification
// maps them like those of other fields.
std::vector<FieldReference> useColumnsOfSQLExpressions(RDReportDefinition&);

// An error for the editor of SQL expressions.
class SQLExpressionErrorInfo : public QMErrorInfo {
 public:
  static constexpr uint32_t kNoPlace = UINT32_MAX;

  const uint32_t expression;  // its RDSQLExpressionFieldDefinition::GetSerial
  const uint32_t begin, end;  // The part of the text that is wrong, in bytes, or kNoPlace.

 private:
  friend ErrorCode RaiseSQLExpressionError(ErrorCode, uint32_t, uint32_t, uint32_t, QMErrorInfoPtr,
                                           std::string);
  SQLExpressionErrorInfo(ErrorCode code, uint32_t expression, uint32_t begin, uint32_t end,
                         QMErrorInfoPtr cause, std::string text)
      : QMErrorInfo(code, std::move(cause), std::move(text)),
        expression(expression),
        begin(begin),
        end(end) {}
};

// Makes an error the thread's current one, and answers the code.
ErrorCode RaiseSQLExpressionError(ErrorCode, uint32_t expression, uint32_t begin, uint32_t end,
                                  QMErrorInfoPtr cause = {}, std::string text = {});
// Shows those errors of the chain that are about the expression, and clears the current error.
void ShowSQLExpressionErrors(QMErrorInfoPtr chain, CWnd* parent, uint32_t expression);
// The answer lives as long as the chain.
const SQLExpressionErrorInfo* FindSQLExpressionError(const QMErrorInfoPtr& chain);
// The report's expression that an error is about; null if it is about none, or about one that is gone.
RDSQLExpressionFieldDefinition* findFailedSQLExpression(const RDFieldManager&, const QMErrorInfoPtr&);

}  // namespace vr
