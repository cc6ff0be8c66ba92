/*
 * Turns the description of a query into one SELECT and the values of its parameters. The tables,
 * links and columns are looked up in the catalog first and put into an order that suits outer
 * joins; a name that is not found ends in a Failure. Then the clauses are written, each as a text
 * of its own, and those that are empty are left out. Values of conditions pass through one method,
 * which either quotes them or adds them as parameters, so the order in which conditions are
 * written decides their numbers. SQLite and PostgreSQL compare values differently, and the
 * conditions allow for that.
 */
#include "plugins/database/x2lodbc/statement.h"

#include <algorithm>
#include <charconv>

#include "framework/base/date.h"
#include "framework/base/text.h"
#include "platform/base/enum_size.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/cells/field_values.h"
#include "plugins/database/common/sql/catalog.h"
#include "plugins/database/common/sql/select.h"
#include "plugins/database/common/sql/server_work.h"

namespace vr::sql {
namespace {

// The beginnings of summaries, by DictAggregate.
constexpr const char* kSummaries[] = {"", "sum(", "avg(", "max(", "min(", "count("};
// Positions in kSummaries, which must change along with it.
constexpr uint16_t kAverage = 2, kCount = 5;

// The comparison is empty where condition() writes the form itself. The two counts are the least
// and the most values that a filter may bring.
struct ConditionForm {
  DictCondition condition;
  const char* comparison;
  uint16_t leastValues = 1, mostValues = 1;
};
constexpr ConditionForm kConditionForms[] = {
    {DictCondition::Equal, " = "},
    {DictCondition::NotEqual, " <> "},
    {DictCondition::Less, " < "},
    {DictCondition::LessOrEqual, " <= "},
    {DictCondition::Greater, " > "},
    {DictCondition::GreaterOrEqual, " >= "},
    {DictCondition::Between, "", 2, 2},
    {DictCondition::OneOf, " = ", 1, UINT16_MAX},
    {DictCondition::StartsWith, ""},
    {DictCondition::Contains, ""},
    {DictCondition::IsNull, " IS NULL", 0, 0},
    {DictCondition::IsNotNull, " IS NOT NULL", 0, 0},
};
// A condition that is added to the enumeration without a form here stops the build.
static_assert(std::size(kConditionForms) == enumSize<DictCondition>());

[[noreturn]] void refuse(const char* table) {
  throw Failure(DriverCode::Failed, textId::sqlBadRequest, {driverText(table)});
}

// Servers with schemas tell names apart that differ in letter case only.
bool isSpelledOtherwise(const Connection& connection, const Table& table, const std::string& location) {
  // The table has been found, so only the spelling is in question. With the table "orders", the
  // location "public.Orders" is spelled otherwise and "public.orders" is not.
  return connection.hasSchemas() && !location.ends_with('.' + table.name) &&
         lowerText(location).ends_with('.' + lowerText(table.name));
}

bool isSameName(const char* a, std::string_view b) {
  return upperText(driverText(a)) == upperText(b);
}

// "Date (2001, 03, 15)", which documents write, as a day; nothing for any other text.
std::optional<int32_t> dayOfText(std::string_view text) {
  constexpr std::string_view kOpening = "Date (";
  if (!text.starts_with(kOpening) || !text.ends_with(')')) return {};
  int parts[3] = {};
  // The three numbers stand between the opening and the last bracket, so end points at that
  // bracket.
  const char* at = text.data() + kOpening.size();
  const char* const end = text.data() + text.size() - 1;
  for (int& part : parts) {
    while (at < end && (*at == ' ' || *at == ',')) ++at;
    // from_chars skips no blanks, which is why the loop above does. With nothing left to read it
    // fails, so "Date (2001, 03)" is no day.
    const auto [next, failure] = std::from_chars(at, end, part);
    if (failure != std::errc()) return {};
    at = next;
  }
  // Anything behind the third number makes it an ordinary text.
  if (at != end) return {};
  return QMDateToDayNumber(parts[0], parts[1], parts[2]);
}

// The value as the database writes one of that type. The date of no day is a null, which equals nothing.
std::optional<std::string> databaseText(std::string text, FieldType type) {
  // A text that is neither true nor false goes on and is passed as it stands.
  if (type == FieldType::Boolean)
    if (const auto truth = truthOf(Cell::text(text))) return *truth ? "1" : "0";
  // Must come before the search for a day: in a text field, "Date (2001, 03, 15)" is just a text.
  if (type == FieldType::String) return text;
  const std::optional<int32_t> day = dayOfText(text);
  if (!day) return text;
  if (*day == kNoDate) return {};
  CellTextRoom room;
  // For a date-time the day is taken at its beginning, with time 0.
  return std::string(textOf(type == FieldType::DateTime ? Cell::timestamp(*day, 0) : Cell::date(*day), room));
}

// A number parameter has six decimals. A database takes only a text without any for a whole number.
std::string withoutZeroDecimals(std::string text) {
  constexpr std::string_view kZeroDecimals = ".000000";
  // Only digits and a sign may stand before the zeros. "5.000000" becomes "5", while "5.250000"
  // and "a5.000000" stay as they are.
  if (text.ends_with(kZeroDecimals) &&
      text.find_first_not_of("-0123456789") == text.size() - kZeroDecimals.size())
    text.resize(text.size() - kZeroDecimals.size());
  return text;
}

// An outer join keeps the right rows only when a table follows those whose links lead to it, and when no
// table comes before those that connect it to the others.
std::vector<size_t> joinOrder(size_t tableCount, std::span<const QueryLink> links) {
  // Places one table after the other, each time the one with the highest rank. With links from 1
  // to 0 and from 1 to 2, table 1 comes first because the others wait for it; then 0 and 2 have
  // equal ranks and the lower position wins. The order is 1, 0, 2.
  std::vector<size_t> order;
  std::vector<bool> isPlaced(tableCount);
  const auto rank = [&](size_t table) {
    bool isConnected = false, mustWait = false;
    for (const QueryLink& link : links) {
      isConnected |= (link.toTable == table && isPlaced[link.fromTable]) ||
                     (link.fromTable == table && isPlaced[link.toTable]);
      // A table that is linked to itself does not wait, since it could not come before itself.
      mustWait |= link.toTable == table && link.fromTable != table && !isPlaced[link.fromTable];
    }
    // It counts more that a table is connected than that it need not wait.
    return 2 * int(isConnected) + int(!mustWait);
  };
  while (order.size() < tableCount) {
    // A table that is not placed has at least rank 0, which beats -1. So one is found in every
    // round, even where links form a circle and all tables wait.
    size_t best = tableCount;
    int bestRank = -1;
    for (size_t table = 0; table < tableCount; ++table)
      if (const int own = isPlaced[table] ? -1 : rank(table); own > bestRank) {
        best = table;
        bestRank = own;
      }
    isPlaced[best] = true;
    order.push_back(best);
  }
  return order;
}

// Good for one statement, because Write() moves the result out. The connection and the block are
// kept by reference and must outlive it.
class StatementWriter {
 public:
  // Tables and links are looked up here already, so their failures come from the constructor.
  StatementWriter(Connection& connection, bool isSqlite, const DictQueryBlock& block, FilterValues values)
      : connection_(connection),
        isSqlite_(isSqlite),
        block_(block),
        filterValues_(values),
        select_(selectOf(connection, block)) {}

  Statement Write() {
    // DistinctRows is taken as the last option, and a query must select something.
    if (block_.option > DictQueryOption::DistinctRows || block_.resultCount == 0) refuse(nullptr);
    std::vector<std::string> results, groups;
    bool isGrouped = false;
    for (const DictQueryResult& result : std::span(block_.results, block_.resultCount)) {
      const std::string value = valueOf(result, result.table, Read::Result);
      const std::string name = driverText(result.alias && *result.alias ? result.alias : result.name);
      results.push_back(value + " AS " + quoteName(name));
      // One summary among the results is enough to group the query. Every result that is no
      // summary must then stand in GROUP BY, in the same form as in the selection.
      isGrouped |= result.aggregate != 0;
      if (result.aggregate == 0) groups.push_back(value);
    }
    // Parameters are numbered in the order in which they stand.
    const std::string where = conditions(/*onSummaries=*/false), having = conditions(/*onSummaries=*/true);
    // A condition on a summary groups the query too, even if no summary is selected.
    isGrouped |= !having.empty();
    // Groups and distinct rows can only be sorted by what is selected, in the same form.
    const bool sortsResults = isGrouped || block_.option == DictQueryOption::DistinctRows;
    std::vector<std::string> order;
    for (const DictQuerySort& sort : std::span(block_.sorts, block_.sortCount)) {
      // Directions behind Descending are unknown and refused.
      if (sort.direction > DictSortDirection::Descending || sort.secondWord != 0) refuse(sort.table);
      // As the report sorts, nulls come before all values.
      order.push_back(
          valueOf(sort.field, sort.table, sortsResults ? Read::Result : Read::Comparison) +
          (sort.direction == DictSortDirection::Descending ? " DESC NULLS LAST" : " NULLS FIRST"));
    }

    const char* const opening =
        block_.option == DictQueryOption::DistinctRows ? "SELECT DISTINCT " : "SELECT ";
    statement_.text = opening + joined(results, ", ") + " FROM " + select_.from();
    append(" WHERE ", where);
    // When all results are summaries there is nothing to group by. append() then leaves the clause
    // out, and the whole table is one group.
    if (isGrouped) append(" GROUP BY ", joined(groups, ", "));
    append(" HAVING ", having);
    append(" ORDER BY ", joined(order, ", "));
    return std::move(statement_);
  }

 private:
  // A result comes in a form that the driver can read, but for money, which would become a plain number: it
  // is converted around the query. A comparison needs the bare column, if the database compares such values.
  enum class Read { Result, Comparison };

  // Reads the columns of each table in the order of the block. The fields of the description are
  // in the order of the columns, so one position serves for both.
  static std::vector<QueryTable> tablesOf(Connection& connection, const DictQueryBlock& block) {
    std::vector<QueryTable> tables;
    for (const DictQueryTable& one : std::span(block.tables, block.tableCount)) {
      const std::string location = driverText(one.path);
      const auto table = findTable(connection, location);
      // Procedures have no rows to select from without a call, so they are refused like a table
      // that is not there.
      if (!table || table->isProcedure() || isSpelledOtherwise(connection, *table, location))
        throw Failure(DriverCode::Failed, textId::sqlNoSuchTable, {location});
      QueryTable& added = tables.emplace_back();
      added.table = *table;
      added.columns = connection.columns(*table);
      added.description.name = driverText(one.alias);
      for (const Column& column : added.columns) added.description.fields.push_back({.name = column.name});
    }
    if (tables.empty()) refuse(nullptr);
    if (connection.hasSchemas()) giveDistinctAliases(tables);
    return tables;
  }

  // Finds a table by its alias, whatever the letter case. If two have the same, the first is
  // taken.
  static size_t positionOf(const std::vector<QueryTable>& tables, const char* alias) {
    const auto found = std::ranges::find_if(
        tables, [&](const QueryTable& table) { return isSameName(alias, table.description.name); });
    if (found == tables.end()) refuse(alias);
    return size_t(found - tables.begin());
  }

  // findColumn points into the table's own columns, so the difference of the pointers is the
  // position.
  static uint16_t fieldOf(const QueryTable& table, const char* name) {
    const Column* column = findColumn(table.columns, driverText(name));
    if (!column)
      throw Failure(DriverCode::Failed, textId::sqlNoSuchColumn, {table.table.name, driverText(name)});
    return uint16_t(column - table.columns.data());
  }

  // Links hold positions of tables, first those of the block. When the tables have been put in
  // order, the links are changed to the new positions.
  static Select selectOf(Connection& connection, const DictQueryBlock& block) {
    std::vector<QueryTable> tables = tablesOf(connection, block);
    std::vector<QueryLink> links;
    for (const DictQueryLink& link : std::span(block.links, block.linkCount)) {
      QueryLink& added = links.emplace_back();
      added.fromTable = positionOf(tables, link.from.alias);
      added.toTable = positionOf(tables, link.to.alias);
      added.join = link.joinType;
      // The columns are looked up before the tables are moved away below. Their positions within a
      // table do not change with the order.
      for (uint16_t i = 0; i < link.fieldCount; ++i)
        added.fields.emplace_back(fieldOf(tables[added.fromTable], link.fromFields[i].name),
                                  fieldOf(tables[added.toTable], link.toFields[i].name));
    }
    std::vector<QueryTable> ordered;
    // places leads from the old position to the new one. For the order 1, 0, 2 it holds 1, 0, 2 as
    // well: table 0 is now at 1, and table 1 at 0.
    std::vector<size_t> places(tables.size());
    for (const size_t table : joinOrder(tables.size(), links)) {
      places[table] = ordered.size();
      ordered.push_back(std::move(tables[table]));
    }
    for (QueryLink& link : links) {
      link.fromTable = places[link.fromTable];
      link.toTable = places[link.toTable];
    }
    Select select(std::move(ordered), std::move(links));
    select.chooseCollations(
        [&](const Table& table, const std::string& column) { return connection.collationOf(table, column); });
    return select;
  }

  // Writes a field, or the summary of it, for any of the block's kinds of reference. Results,
  // sorts and filters all come through here, so a grouped query repeats its results in exactly the
  // same words.
  template <class Reference>
  std::string valueOf(const Reference& field, const char* tableName, Read read) const {
    // The number of the summary is used as a position below, so it must be checked first.
    if (field.aggregate >= std::size(kSummaries) || field.optionWord != 0) refuse(tableName);
    std::string value;
    if (field.isExpression) {
      // The brackets keep the operators of the expression apart from what is written around it.
      value = enclosedExpression(driverText(field.name));
    } else {
      const size_t table = positionOf(select_.tables(), tableName);
      const uint16_t position = fieldOf(select_.tables()[table], field.name);
      const Column& column = select_.column(table, position);
      // PostgreSQL adds money up, but has no average of it.
      const bool isReadable = column.comparesAsText || (column.kind == ColumnKind::Money
                                                            ? field.aggregate == kAverage
                                                            : read == Read::Result && field.aggregate == 0);
      // The converted form is used for a column that compares as text, for money that is averaged,
      // and for other columns only as plain results. Otherwise the bare name stands, so that the
      // database works on its own values.
      value = isReadable ? select_.value(table, position) : select_.name(table, position);
      if (read == Read::Comparison && !column.standInCollation.empty())
        value += " COLLATE " + column.standInCollation;
    }
    return field.aggregate == 0 ? value : kSummaries[field.aggregate] + value + ')';
  }

  // ---- Conditions

  std::string conditions(bool onSummaries) {
    // Filters on summaries belong into HAVING and the others into WHERE, so each call takes only
    // its own kind. The brackets are needed because a condition can contain OR, which binds less
    // than AND.
    std::vector<std::string> all;
    for (const DictQueryFilter& filter : std::span(block_.filters, block_.filterCount))
      if ((filter.field.aggregate != 0) == onSummaries) all.push_back('(' + condition(filter) + ')');
    return joined(all, " AND ");
  }

  std::string condition(const DictQueryFilter& filter) {
    // The number of values is checked before any is read: two for Between, at least one for OneOf,
    // none for the tests of null.
    const auto* form = std::ranges::find(kConditionForms, filter.condition, &ConditionForm::condition);
    if (form == std::end(kConditionForms) || filter.valueCount < form->leastValues ||
        filter.valueCount > form->mostValues)
      refuse(filter.table);
    const std::string value = valueOf(filter.field, filter.table, Read::Comparison);
    switch (filter.condition) {
      case DictCondition::IsNull:
      case DictCondition::IsNotNull: return value + form->comparison;
      case DictCondition::StartsWith: return beginsWith(value, given(driverText(filter.values[0].text)));
      case DictCondition::Contains: return contains(value, driverText(filter.values[0].text));
      default: break;
    }
    // Both ends belong to a range. Between gives "x >= $1 AND x <= $2", and OneOf with two values
    // gives "x = $1 OR x = $2".
    const bool isRange = filter.condition == DictCondition::Between;
    std::vector<std::string> parts;
    for (size_t i = 0; i < filter.valueCount; ++i)
      parts.push_back(
          comparedWith(filter, value, isRange ? (i == 0 ? " >= " : " <= ") : form->comparison, i));
    return joined(parts, isRange ? " AND " : " OR ");
  }

  // LIKE takes no notice of letter case in SQLite, and PostgreSQL seeks no parts where a column takes none.
  std::string contains(const std::string& value, const std::string& part) {
    // Removing the part changes the text only if the part is in it: "invoice" without "voi" is
    // "ince", which differs. An empty part would change nothing and find no row, though it is in
    // every text; so it asks only that there is a value.
    const std::string text = "CAST(" + value + " AS text)" + (isSqlite_ ? "" : " COLLATE \"C\"");
    return part.empty() ? value + " IS NOT NULL"
                        : "replace(" + text + ", CAST(" + given(part) + " AS text), '') <> " + text;
  }

  // SQLite compares a number with a text as a number only where a column tells it to, and moments and words
  // as the texts that they are. PostgreSQL takes the type from what the parameter is compared with.
  std::string comparedWith(const DictQueryFilter& filter, const std::string& value, const char* comparison,
                           size_t position) {
    const auto type = FieldType(filter.field.type);
    std::string text = driverText(filter.values[position].text);
    // An expression has no column to tell its type, so its values lose their zero decimals too.
    if (type != FieldType::String || filter.field.isExpression) text = withoutZeroDecimals(std::move(text));
    // given() is called once, and its result may stand twice in the condition below without a
    // second parameter. For an expression the type is Unknown: days are still recognized, but
    // truth values are not converted.
    const std::string other =
        given(databaseText(text, filter.field.isExpression ? FieldType::Unknown : type));
    // The cast lets a value with decimals be compared with whole numbers. Against an integer
    // column PostgreSQL would take "2.5" for an integer and refuse it.
    const std::string number = "CAST(" + other + " AS numeric)";
    if (!isSqlite_)
      return value + comparison + (isWhole(filter) && text.find('.') != text.npos ? number : other);
    // Both sides go through the same function, as in "as_date(x) = as_date($1)", so the form in
    // which the column keeps its values does not matter.
    if (const std::string function = conversionOf(filter.field); !function.empty())
      return function + '(' + value + ')' + comparison + function + '(' + other + ')';
    // The type of a computed value is known only when the query runs, so SQLite decides for each
    // row: texts are compared as texts, all else with the number.
    if (filter.field.isExpression || filter.field.aggregate != 0)
      return "CASE typeof(" + value + ") WHEN 'text' THEN " + value + comparison + other + " ELSE " + value +
             comparison + number + " END";
    return value + comparison + (IsNumericType(type) ? number : other);
  }

  // The driver's function that gives a value the same form, whichever the column has. None for other types.
  static std::string conversionOf(const DictQueryFieldRef& field) {
    // A count is a number whatever its field is, so it must not be converted like the field.
    if (field.isExpression || field.aggregate == kCount) return {};
    switch (FieldType(field.type)) {
      case FieldType::Boolean: return "as_boolean";
      case FieldType::Date: return "as_date";
      case FieldType::Time: return "as_time";
      case FieldType::DateTime: return "as_datetime";
      default: return {};
    }
  }

  // Whether it compares whole numbers, or what is computed from them.
  bool isWhole(const DictQueryFilter& filter) const {
    // An expression names no column whose kind could be looked up.
    if (filter.field.isExpression) return false;
    if (filter.field.aggregate == kCount) return true;
    const size_t table = positionOf(select_.tables(), filter.table);
    // This relies on the order of ColumnKind, where the kinds of whole numbers come first and end
    // with Int64.
    return select_.column(table, fieldOf(select_.tables()[table], filter.field.name)).kind <=
           ColumnKind::Int64;
  }

  // Each call with parameters adds one value, and the size after that is its number: the first is
  // $1. Calls must therefore come in the order of the text. A missing value becomes NULL, or a
  // parameter without a value.
  std::string given(std::optional<std::string> value) {
    if (filterValues_ == FilterValues::AsLiterals) return value ? connection_.quoteValue(*value) : "NULL";
    statement_.values.push_back(std::move(value));
    return '$' + std::to_string(statement_.values.size());
  }

  // The keywords bring their own blanks, so a clause that is left out leaves no gap.
  void append(const char* keyword, const std::string& clause) {
    if (!clause.empty()) statement_.text += keyword + clause;
  }

  Connection& connection_;
  const bool isSqlite_;
  const DictQueryBlock& block_;
  const FilterValues filterValues_;
  Select select_;
  Statement statement_;
};

}  // namespace

// All parameters are passed as texts, in the order of their numbers. One without a value becomes a
// null cell.
std::vector<Cell> Statement::Parameters() const {
  std::vector<Cell> cells;
  for (const auto& value : values) cells.push_back(value ? Cell::text(*value) : Cell());
  return cells;
}

// The block need only last for this call, since the statement holds texts of its own.
Statement buildStatement(Connection& connection, bool isSqlite, const DictQueryBlock& block,
                         FilterValues values) {
  return StatementWriter(connection, isSqlite, block, values).Write();
}

// enclosedExpression() puts one bracket at each end, and these are cut off again. The statement
// has no parameters.
Statement statementOfText(std::string_view text) {
  const std::string enclosed = enclosedExpression(text);  // without its brackets
  return {.text = enclosed.substr(1, enclosed.size() - 2)};
}

}  // namespace vr::sql
