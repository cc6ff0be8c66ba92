#include "plugins/database/common/sql/server_work.h"

#include <algorithm>

#include "framework/base/text.h"
#include "platform/base/enum_size.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/range_condition.h"

namespace vr::sql {
namespace {

struct SummaryForm {
  const char* opening;
  std::string ValueForms::*argument;
  bool needsNumbers;
  bool isZeroForOne = false;  // SQL has no such result for one value.
};
// clang-format off
constexpr SummaryForm kSummaryForms[] = {  // by SQLSummary
    {"sum(",            &ValueForms::addend, true},
    {"avg(",            &ValueForms::addend, true},
    {.opening = "var_samp(",    .argument = &ValueForms::exact, .needsNumbers = true, .isZeroForOne = true},
    {.opening = "stddev_samp(", .argument = &ValueForms::exact, .needsNumbers = true, .isZeroForOne = true},
    {"max(",            &ValueForms::ranked, false},
    {"min(",            &ValueForms::ranked, false},
    {"count(",          &ValueForms::exact,  false},
    {"var_pop(",        &ValueForms::exact,  true},
    {"stddev_pop(",     &ValueForms::exact,  true},
    {"count(DISTINCT ", &ValueForms::key,    false},
};
// clang-format on
static_assert(std::size(kSummaryForms) == enumSize<SQLSummary>());

constexpr char kNoValue[] = "NULL";

// SQLite's parser has room for some thirty alternations of AND and OR, less those of long lists within.
constexpr int kDeepestCondition = 12;

// What stands for the beginning of an escape; "ts" comes before "t", with which it begins. Both databases
// take date('...'); the others are plain texts there, which PostgreSQL gives the type of what they meet.
constexpr std::pair<std::string_view, std::string_view> kEscapes[] = {
    {"fn", "("}, {"ts", "("}, {"t", "("}, {"d", "date("}};

bool hasOrderClause(const std::string& query) {
  const std::string text = lowerText(query);
  constexpr std::string_view kOrder = "order", kBy = "by";
  for (size_t at = 0; (at = text.find(kOrder, at)) != text.npos;) {
    at += kOrder.size();
    const size_t next = text.find_first_not_of(" \t\r\n", at);
    if (next != text.npos && next > at && text.compare(next, kBy.size(), kBy) == 0) return true;
  }
  return false;
}

bool mayHaveOwnOrder(const Table& table) {
  return table.isProcedure() || hasOrderClause(table.query);
}

}  // namespace

std::string enclosedExpression(std::string_view text) {
  // The line break ends a comment with which the text may end. The result does not get it.
  const std::string whole = '(' + std::string(text) + "\n)";
  const std::vector<SQLTextRole> roles = SQLRolesOf(whole);
  std::string sql;
  int depth = 0;
  for (size_t i = 0; i < whole.size(); ++i) {
    if (roles[i] != SQLTextRole::Code) {
      sql += roles[i] == SQLTextRole::Quoted ? whole[i] : ' ';
    } else if (whole[i] == '{') {
      const size_t word = whole.find_first_not_of(' ', i + 1);
      const auto* escape = std::ranges::find_if(kEscapes, [&](const auto& one) {
        return lowerText(whole.substr(word, one.first.size())) == one.first;
      });
      if (escape == std::end(kEscapes)) throw Failure(DriverCode::ServerError, textId::sqlBadText);
      sql += escape->second;
      i = word + escape->first.size() - 1;
      ++depth;
    } else if (whole[i] != '\n' || i + 2 != whole.size()) {
      sql += whole[i] == '}' ? ')' : whole[i];
      depth += (sql.back() == '(') - (sql.back() == ')');
    }
    // The first bracket must be closed by the last one, and not before.
    if ((depth == 0) != (i + 1 == whole.size()))
      throw Failure(DriverCode::ServerError, textId::sqlNotOneQuery);
  }
  return sql;
}

WorkWriter::WorkWriter(std::shared_ptr<Session> session, const Select& select, const ServerWork& work)
    : session_(std::move(session)), select_(select), work_(work) {}

Connection& WorkWriter::connection() {
  if (!transaction_) transaction_.emplace(session_);
  return **transaction_;
}

// ---- Values

const Column& WorkWriter::columnOf(size_t table, uint16_t field) {
  const Column& column = select_.column(table, field);
  if (!work_.isGrouped && work_.sorts.empty()) return column;
  const QueryTable& one = select_.tables()[table];
  const auto [described, isNew] = describedColumns_.try_emplace(table, one.columns);
  if (isNew) connection().describeColumns(one.table, described->second);
  return *findColumn(described->second, column.name);
}

std::optional<ReportValue> WorkWriter::findValue(const Name& name) {
  if (const auto known = values_.find(name); known != values_.end()) return known->second;
  if (name.first.empty()) return values_[name] = findExpression(name.second);
  for (size_t table = 0; table < select_.tables().size(); ++table) {
    const TableDescription& description = select_.tables()[table].description;
    const auto field = std::ranges::find(description.fields, name.second, &FieldDescription::name);
    if (description.name != name.first || field == description.fields.end()) continue;
    const auto position = uint16_t(field - description.fields.begin());
    return values_[name] = ReportValue{select_.name(table, position), columnOf(table, position), field->type,
                                       select_.mustTextFit(table, position) ? uint16_t() : field->length};
  }
  return {};
}

// The report tells the type in which it reads an expression by wanting it, or else by its ranges.
std::optional<ReportValue> WorkWriter::findExpression(const std::string& name) {
  const auto expression = std::ranges::find(work_.expressions, name,
                                            [](const SQLExpression& one) { return valueText(one.name); });
  if (expression == work_.expressions.end()) return {};
  ReportValue value{.sql = enclosedExpression(valueText(expression->text)), .type = FieldType::Unknown};
  const std::string from = work_.userParts.from.before +
                           (work_.userParts.from.replaced ? "" : select_.from()) + work_.userParts.from.after;
  const size_t parameterCount = work_.userParts.from.replaced ? 0 : select_.arguments().size();
  value.column = connection().resultColumns("SELECT " + value.sql + " FROM " + from, parameterCount).at(0);

  for (const SQLQueryTableRecord* record : work_.ranges)
    if (nameOf(record->table, record->range.fieldName) == Name({}, name))
      std::tie(value.type, value.length) = std::pair(FieldType(record->range.type), record->range.length);
  for (const SQLWantedField& wanted : work_.wanted)
    if (!wanted.isSummary && nameOf(wanted.table, wanted.field) == Name({}, name))
      std::tie(value.type, value.length) = std::pair(wanted.type, wanted.length);
  return value;
}

const ValueForms& WorkWriter::formsOf(const Name& name) {
  if (const auto known = forms_.find(name); known != forms_.end()) return known->second;
  if (!dialect_) dialect_ = connection().dialect(work_.letterCase);
  const auto value = findValue(name);
  return forms_[name] = (value ? dialect_->formsOf(*value) : std::nullopt).value_or(ValueForms());
}

static const std::string& distinctValue(const ValueForms& forms) {
  return forms.held.empty() ? forms.exact : forms.held;
}

// Rows that the report reads alike are not distinct.
std::string WorkWriter::selected(const Name& name, const std::string& asItIs) {
  if (work_.isGrouped) {
    const bool isGroup = std::ranges::count(
        work_.groups, name, [](const SQLSortField& one) { return nameOf(one.table, one.field); });
    return isGroup && !formsOf(name).groupName.empty() ? formsOf(name).groupName : kNoValue;
  }
  return work_.isDistinct && !formsOf(name).exact.empty() ? distinctValue(formsOf(name)) : asItIs;
}

std::string WorkWriter::fieldValue(size_t table, uint16_t field) {
  return selected({select_.tables()[table].description.name, select_.field(table, field).name},
                  select_.value(table, field));
}

std::string WorkWriter::computedValue(const SQLWantedField& wanted) {
  if (wanted.isSummary) return summary(wanted);
  const Name name = nameOf(nullptr, wanted.field);
  const auto value = findValue(name);
  if (!value) throw Failure(DriverCode::Failed, textId::sqlBadField, {name.second});
  return selected(name, readableValue(value->column, value->sql));
}

bool WorkWriter::mustTextFit(const SQLWantedField& wanted) {
  if (!wanted.isSummary) return false;
  const auto value = findValue(nameOf(wanted.table, wanted.field));
  return value && value->length == 0;
}

std::string WorkWriter::summary(const SQLWantedField& wanted) {
  const Name name = nameOf(wanted.table, wanted.field);
  if (work_.isGrouped && size_t(wanted.summary) < std::size(kSummaryForms)) {
    const SummaryForm& form = kSummaryForms[size_t(wanted.summary)];
    const std::string& argument = formsOf(name).*form.argument;
    if (!argument.empty() && (!form.needsNumbers || IsNumericType(findValue(name)->type))) {
      const std::string call = form.opening + argument + ')';
      if (form.argument == &ValueForms::addend) return call + formsOf(name).addendScale;
      return form.isZeroForOne ? "CASE count(" + argument + ") WHEN 1 THEN 0 ELSE " + call + " END" : call;
    }
  }
  omitted_.groups = true;
  return kNoValue;
}

// ---- Clauses

// Nothing stands for true.
std::optional<std::string> WorkWriter::condition(const SQLSelectionNode& node, int depth) {
  if (node.kind == SQLSelectionNode::Range) {
    std::optional<std::string> said;
    if (node.range < work_.ranges.size()) {
      const SQLQueryTableRecord& record = *work_.ranges[node.range];
      const Name name = nameOf(record.table, record.range.fieldName);
      if (const ValueForms& forms = formsOf(name); !forms.exact.empty())
        said = rangeCondition(*dialect_, forms, findValue(name)->type, describeRange(record.range));
    }
    omitted_.ranges |= !said;
    return said;
  }
  if (depth == kDeepestCondition) {
    omitted_.ranges = true;
    return {};
  }
  std::vector<std::string> conditions;
  for (const SQLSelectionNode& child : driverArray(node.children, node.childCount)) {
    if (const auto said = condition(child, depth + 1))
      conditions.push_back(*said);
    else if (node.kind == SQLSelectionNode::Or)
      return {};
  }
  if (conditions.empty()) return {};
  return node.kind == SQLSelectionNode::Or ? anyOf(conditions) : allOf(conditions);
}

std::string WorkWriter::whereClause() {
  std::vector<SQLSelectionNode> leaves;
  for (size_t i = 0; i < work_.ranges.size(); ++i)
    leaves.push_back({.kind = SQLSelectionNode::Range, .range = uint16_t(i)});
  const SQLSelectionNode all{SQLSelectionNode::And, uint16_t(leaves.size()), leaves.data()};
  return condition(work_.selection ? *work_.selection : all).value_or("");
}

std::string WorkWriter::groupClause() {
  if (!work_.isGrouped) return {};
  std::vector<std::string> keys;
  for (const SQLSortField& group : work_.groups)
    keys.push_back(formsOf(nameOf(group.table, group.field)).key);
  omitted_.groups |= std::ranges::count(keys, "") > 0;
  return joined(keys, ", ");
}

// The engine sorts nulls before all values. PostgreSQL's indexes have them last, so they are not mentioned
// where there are none. Of several tables, one may lack a partner.
std::string WorkWriter::orderClause(std::vector<std::string>& values) {
  const bool isOneTable = select_.tables().size() == 1 && !work_.userParts.from.IsEdited();
  std::vector<std::string> items;
  sortKeys_.clear();
  // Rows that are alike to the report's order keep that of their procedure or command, which a database
  // mixes.
  if (!work_.sorts.empty() && !work_.isGrouped && !work_.isDistinct && select_.tables().size() == 1 &&
      mayHaveOwnOrder(select_.tables()[0].table)) {
    omitted_.sorts = true;
    return {};
  }
  for (const SQLSortField& sort : work_.sorts) {
    const Name name = nameOf(sort.table, sort.field);
    const ValueForms& forms = formsOf(name);
    if (forms.ranked.empty()) {
      omitted_.sorts = true;
      sortKeys_.clear();
      return {};
    }
    sortKeys_.push_back({forms.key, sort.descending != 0});
    items.push_back(forms.key + (sort.descending ? " DESC" : ""));
    if (!isOneTable || !findValue(name)->column.isNeverNull)
      items.back() += sort.descending ? " NULLS LAST" : " NULLS FIRST";
    // Distinct rows can be sorted only by what is selected.
    if (work_.isDistinct)
      for (const std::string& value : {distinctValue(forms), forms.key})
        if (!std::ranges::count(values, value)) values.push_back(value);
  }
  return joined(items, ", ");
}

SQLGeneratedParts WorkWriter::parts(std::vector<std::string> values) {
  SQLGeneratedParts parts{.structured = true,
                          .from = {" FROM ", select_.from()},
                          .where = {" WHERE ", whereClause()},
                          .groupBy = {" GROUP BY ", groupClause()},
                          .orderBy = {" ORDER BY ", orderClause(values)}};
  // Not before orderClause, which may add values. Rows count even when the report uses none of their columns.
  parts.select =
      (work_.isDistinct ? "SELECT DISTINCT " : "SELECT ") + (values.empty() ? "1" : joined(values, ", "));
  // All rows are one group. Unlike a query without groups, this gives nothing where there are no rows.
  if (work_.isGrouped && work_.groups.empty()) parts.groupBy.body = "1 = 1";
  parts.omitted = omitted_;
  // With rows that the selection does not admit, the summaries of groups would be wrong.
  parts.omitted.groups |= work_.isGrouped && omitted_.ranges;
  return parts;
}

}  // namespace vr::sql
