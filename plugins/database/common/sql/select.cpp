#include "plugins/database/common/sql/select.h"

#include <algorithm>

#include "plugins/database/common/cells/failure.h"

namespace vr::sql {
namespace {

struct JoinForm {
  SQLJoinType type;
  const char* comparison;
  bool keepsFrom = false;  // Rows of the from-table stay when they have no partner.
  bool keepsTo = false;
};
constexpr JoinForm kJoinForms[] = {
    {SQLJoinType::Equal, " = "},
    {.type = SQLJoinType::LeftOuter, .comparison = " = ", .keepsFrom = true},
    {.type = SQLJoinType::RightOuter, .comparison = " = ", .keepsTo = true},
    {.type = SQLJoinType::FullOuter, .comparison = " = ", .keepsFrom = true, .keepsTo = true},
    {SQLJoinType::Greater, " > "},
    {SQLJoinType::Less, " < "},
    {SQLJoinType::GreaterOrEqual, " >= "},
    {SQLJoinType::LessOrEqual, " <= "},
    {SQLJoinType::NotEqual, " <> "},
};

Failure badRequest(const QueryTable& table) {
  return {DriverCode::Failed, textId::sqlBadRequest, {table.description.name}};
}

const JoinForm& joinFormOf(const QueryLink& link, const QueryTable& to) {
  const auto* form = std::ranges::find(kJoinForms, link.join, &JoinForm::type);
  if (form == std::end(kJoinForms)) throw badRequest(to);
  return *form;
}

std::string aliasOf(const QueryTable& table) {
  return quoteName(table.description.name.empty() ? table.table.name : table.description.name);
}

std::string tableWithAlias(const QueryTable& table) {
  return quoteTable(table.table) + " AS " + aliasOf(table);
}

}  // namespace

std::string Clauses::text() const {
  return "SELECT " + values + " FROM " + from + (where.empty() ? "" : " WHERE " + where);
}

Select::Select(std::vector<QueryTable> tables, const std::vector<QueryLink>& links)
    : tables_(std::move(tables)) {
  from_ = tableWithAlias(tables_.at(0));
  for (size_t table = 1; table < tables_.size(); ++table) from_ += join(table, links);
}

const FieldDescription& Select::field(size_t table, uint16_t field) const {
  const auto& fields = tables_[table].description.fields;
  if (field >= fields.size()) throw badRequest(tables_[table]);
  return fields[field];
}

const Column& Select::column(size_t table, uint16_t field) const {
  const std::string& name = this->field(table, field).name;
  const Column* column = findColumn(tables_[table].columns, name);
  if (!column) throw Failure(DriverCode::Failed, textId::sqlNoSuchColumn, {tables_[table].table.name, name});
  return *column;
}

std::string Select::name(size_t table, uint16_t field) const {
  return aliasOf(tables_[table]) + '.' + quoteName(column(table, field).name);
}

std::string Select::value(size_t table, uint16_t field) const {
  return readableValue(column(table, field), name(table, field));
}

size_t Select::addValue(const std::string& expression) {
  values_.push_back(expression);
  return values_.size() - 1;
}

Clauses Select::clauses() const {
  // Rows count even when the report uses none of their columns.
  return {.values = values_.empty() ? "1" : joined(values_, ", "), .from = from_};
}

std::string Select::join(size_t table, const std::vector<QueryLink>& links) const {
  std::vector<std::string> conditions;
  bool keepsEarlier = false, keepsThis = false;
  for (const QueryLink& link : links) {
    if (std::max(link.fromTable, link.toTable) != table || link.fields.empty()) continue;
    const JoinForm& form = joinFormOf(link, tables_[table]);
    keepsEarlier |= link.toTable == table ? form.keepsFrom : form.keepsTo;
    keepsThis |= link.toTable == table ? form.keepsTo : form.keepsFrom;
    conditions.push_back(linkCondition(link));
  }
  if (conditions.empty()) return " CROSS JOIN " + tableWithAlias(tables_[table]);

  constexpr const char* kKeywords[2][2] = {{" INNER JOIN ", " RIGHT JOIN "}, {" LEFT JOIN ", " FULL JOIN "}};
  return kKeywords[keepsEarlier][keepsThis] + tableWithAlias(tables_[table]) + " ON " +
         joined(conditions, " AND ");
}

std::string Select::linkCondition(const QueryLink& link) const {
  const std::string_view comparison = joinFormOf(link, tables_[link.toTable]).comparison;
  std::vector<std::string> conditions;
  for (const auto& [fromField, toField] : link.fields) {
    const std::string from = name(link.fromTable, fromField), to = name(link.toTable, toField);
    const bool isPartial = link.partialMatch && comparison == " = " &&
                           conditions.size() + 1 == link.fields.size() &&
                           IsStringOrMemoType(field(link.toTable, toField).type);
    conditions.push_back(isPartial ? beginsWith(to, from) : from + std::string(comparison) + to);
  }
  return joined(conditions, " AND ");
}

std::string beginsWith(const std::string& value, const std::string& start) {
  const std::string text = "CAST(" + start + " AS text)";
  return "substr(CAST(" + value + " AS text), 1, length(" + text + ")) = " + text;
}

std::string joined(const std::vector<std::string>& parts, std::string_view separator) {
  std::string text;
  for (const std::string& part : parts) text.append(text.empty() ? "" : separator).append(part);
  return text;
}

}  // namespace vr::sql
