// What a report asks of a query besides joining its tables, and the parts of the statement that do it.
#pragma once
#include <map>

#include "database/drivers/sql_text_api.h"
#include "plugins/database/common/sql/dialect.h"
#include "plugins/database/common/sql/select.h"
#include "plugins/database/common/sql/session.h"

namespace vr::sql {

// The parts of one request by the engine. The members point into the engine's blocks, and are good only
// during that call.
struct ServerWork {
  std::span<const SQLQueryTableRecord* const> ranges;
  const SQLSelectionNode* selection = nullptr;  // Without it, all ranges must hold.
  std::span<const SQLSortField> sorts, groups;
  std::span<const SQLWantedField> wanted;
  std::span<const SQLExpression> expressions;
  bool isGrouped = false;
  bool isDistinct = false;
  bool startsAtOnce = false;  // The query runs in the transaction in which its statement was written.
  LetterCase letterCase = LetterCase::Counts;
  SQLUserParts userParts;
};

// An SQL expression in brackets, without comments, and with the escapes {d '...'}, {t '...'}, {ts '...'} and
// {fn ...} spelled out. Throws Failure for a text that would reach out of its brackets.
std::string enclosedExpression(std::string_view text);

struct SortKey {
  std::string sql;
  bool descending = false;
};

// Writes the engine's work as SQL. What cannot be said with the meaning that it has in the report is left
// out, and noted in `omitted`. Every call throws Failure. All that it is given outlives it.
class WorkWriter {
 public:
  WorkWriter(std::shared_ptr<Session>, const Select&, const ServerWork&);

  // What is selected for a field, and for a summary or an expression.
  std::string fieldValue(size_t table, uint16_t field);
  std::string computedValue(const SQLWantedField&);
  bool mustTextFit(const SQLWantedField&);  // see Select

  // The statement around the values that have been selected.
  SQLGeneratedParts parts(std::vector<std::string> values);

  // The keys by which the statement sorts, once `parts` has written it. Nulls are the least.
  const std::vector<SortKey>& sortKeys() const { return sortKeys_; }

  Connection& connection();  // in the transaction that it needs
  // Hands over the transaction that it has needed, if any. It is of no use afterwards.
  std::optional<Transaction> takeTransaction() { return std::move(transaction_); }

 private:
  using Name = std::pair<std::string, std::string>;  // The alias, and the field. An expression has no alias.
  static Name nameOf(const char* table, const char* field) { return {driverText(table), driverText(field)}; }

  const Column& columnOf(size_t table, uint16_t field);
  std::optional<ReportValue> findValue(const Name&);
  std::optional<ReportValue> findExpression(const std::string& name);
  const ValueForms& formsOf(const Name&);  // All are empty when the query has no such value.
  std::string selected(const Name&, const std::string& asItIs);
  std::string summary(const SQLWantedField&);
  std::optional<std::string> condition(const SQLSelectionNode&, int depth = 0);
  std::string whereClause();
  std::string groupClause();
  std::string orderClause(std::vector<std::string>& values);

  std::shared_ptr<Session> session_;
  const Select& select_;
  const ServerWork& work_;
  std::optional<Transaction> transaction_;  // A query that only joins other values than texts needs none.
  std::unique_ptr<Dialect> dialect_;
  std::map<size_t, std::vector<Column>> describedColumns_;  // of the tables that are grouped or sorted by
  std::map<Name, std::optional<ReportValue>> values_;
  std::map<Name, ValueForms> forms_;
  std::vector<SortKey> sortKeys_;
  SQLOmissions omitted_;
};

}  // namespace vr::sql
