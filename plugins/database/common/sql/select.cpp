/*
 * Turns tables and the links between them into the text of a FROM clause. fromWith takes the
 * tables in their order, join gathers the links whose later table is the current one, and
 * linkCondition writes the conditions for their pairs of fields. Both the methods that write
 * column names and the clause itself take aliases from aliasOf, so a name fits only a clause of
 * the same Select. After construction only chooseCollations changes the shared tables and links,
 * so it has to run before the clause is written.
 */
#include "plugins/database/common/sql/select.h"

#include <algorithm>

#include "database/drivers/key_room_api.h"
#include "platform/base/enum_size.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/catalog.h"

namespace vr::sql {
namespace {

struct JoinForm {
  SQLJoinType type;
  const char* comparison;
  bool keepsFrom = false;  // Rows of the from-table stay when they have no partner.
  bool keepsTo = false;
};
// joinFormOf searches by type, so the order of the rows does not matter. The spaces do:
// compareMoments and linkCondition recognise an equality by the exact text " = ", which the outer
// joins have too.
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
static_assert(size_t(SQLJoinType::Equal) + std::size(kJoinForms) ==
              enumSize<SQLJoinType, size_t(SQLJoinType::Equal)>());

Failure badRequest(const QueryTable& table) {
  return {DriverCode::Failed, textId::sqlBadRequest, {table.description.name}};
}

const JoinForm& joinFormOf(const QueryLink& link, const QueryTable& to) {
  const auto* form = std::ranges::find(kJoinForms, link.join, &JoinForm::type);
  if (form == std::end(kJoinForms)) throw badRequest(to);
  return *form;
}

// The two sides of a link between columns of different types match as in a look-up. PostgreSQL does not
// compare a number and a text, for instance: there "7" is 7, and a text that is no number equals none.
std::string strictlyLinked(const Column& column, const std::string& name, const Column& other) {
  // PostgreSQL casts true to 1 and false to 0, which a number on the other side can meet.
  if (column.kind == ColumnKind::Boolean) return "CAST(" + name + " AS integer)";
  if (column.isSingle) return numberOfSingle(name);
  if (column.kind != ColumnKind::Text && column.kind != ColumnKind::Money) return name;
  const std::string value = readableValue(column, name);
  if (column.kind == ColumnKind::Money || other.kind > ColumnKind::Boolean) return value;
  // CASE keeps the cast away from texts that are no numbers, since PostgreSQL would end the whole
  // statement at the first of them. They become NULL, which no comparison admits. " 7", "-7." and
  // ".5" pass the pattern, "1e3" and "" do not.
  return "(CASE WHEN " + value + " COLLATE \"C\" ~ '^ *[-+]?([0-9]+[.]?[0-9]*|[.][0-9]+) *$' THEN CAST(" +
         value + " AS numeric) END)";
}

bool isMoment(const Column& column) {
  return column.kind == ColumnKind::Date || column.kind == ColumnKind::Timestamp;
}

// In SQLite both are texts, which can be written in several ways. A date equals its midnight.
std::string compareMoments(const Column& fromColumn, const std::string& from, std::string_view comparison,
                           const Column& toColumn, const std::string& to) {
  // A date keeps 10 characters and a timestamp 19, which drops fractions of a second and a zone.
  // datetime then gives both one form: "2024-05-01" and "2024-05-01T00:00:00" each become
  // "2024-05-01 00:00:00".
  const auto moment = [](const Column& column, const std::string& name) {
    return "datetime(substr(" + name + (column.kind == ColumnKind::Date ? ", 1, 10))" : ", 1, 19))");
  };
  const auto isOnDayOf = [](const std::string& name, const std::string& other) {
    // A tilde sorts behind digits, the space and "T", so every text that begins with the day lies
    // below it. For "2024-05-01T08:30:00" the range goes from "2024-05-01" up to "2024-05-01~".
    // The bare column on the left is what an index can serve.
    const std::string day = "substr(" + other + ", 1, 10)";
    return name + " >= " + day + " AND " + name + " < " + day + " || '~' AND ";
  };
  // These ranges only let an index of either column serve.
  const std::string ranges = comparison == " = " ? isOnDayOf(from, to) + isOnDayOf(to, from) : "";
  return ranges + moment(fromColumn, from) + std::string(comparison) + moment(toColumn, to);
}

std::string compareColumns(const Column& fromColumn, const std::string& from, std::string_view comparison,
                           const Column& toColumn, const std::string& to) {
  std::string left = from, right = to;
  // Both sides are converted together, each with regard to the other column. Columns that need no
  // conversion stay bare names, because an expression around them would keep an ordinary index
  // from being used.
  if (fromColumn.strictType != toColumn.strictType || fromColumn.comparesAsText) {
    left = strictlyLinked(fromColumn, from, toColumn);
    right = strictlyLinked(toColumn, to, fromColumn);
  } else if (fromColumn.kind != toColumn.kind && isMoment(fromColumn) && isMoment(toColumn)) {
    return compareMoments(fromColumn, from, comparison, toColumn, to);
  }
  return left.append(comparison).append(right);
}

const std::string& reportNameOf(const QueryTable& table) {
  return table.description.name.empty() ? table.table.name : table.description.name;
}

std::string aliasOf(const QueryTable& table) {
  return quoteName(table.alias.empty() ? reportNameOf(table) : table.alias);
}

}  // namespace

Select::Select(std::vector<QueryTable> tables, std::vector<QueryLink> links)
    : tables_(std::move(tables)), links_(std::move(links)) {}

// Call this once at most: a second call would add its entries behind the first ones, which
// linkCondition would go on reading.
void Select::chooseCollations(const CollationOf& collationOf) {
  const auto isPlainText = [](const Column& one) {
    return one.strictType && one.kind == ColumnKind::Text && one.castTo.empty();
  };
  for (QueryLink& link : links_)
    for (const auto& [fromField, toField] : link.fields) {
      // Each pair of fields gets an entry, even an empty one, before anything can skip the rest of
      // the loop. linkCondition finds the entries by the position of the pair.
      std::string& chosen = link.collations.emplace_back();
      const Column &from = column(link.fromTable, fromField), &to = column(link.toTable, toField);
      chosen = from.standInCollation.empty() ? to.standInCollation : from.standInCollation;
      if (!isPlainText(from) || !isPlainText(to)) continue;
      const std::string own = collationOf(tables_[link.fromTable].table, from.name);
      if (own.empty()) continue;
      std::string other = collationOf(tables_[link.toTable].table, to.name);
      if (other != own) chosen = std::move(other);
    }
}

const FieldDescription& Select::field(size_t table, uint16_t field) const {
  const auto& fields = tables_[table].description.fields;
  if (field >= fields.size()) throw badRequest(tables_[table]);
  return fields[field];
}

// Letter case may have changed since the table was described, unless that tells two of its fields apart.
const Column& Select::column(size_t table, uint16_t field) const {
  const std::string& name = this->field(table, field).name;
  const Column* column = findColumn(tables_[table].columns, name);
  // If the description has the fields "Name" and "NAME" and the table has kept only "NAME", a
  // search for "Name" that ignores case finds the other field's column. That counts as missing, so
  // that no field silently reads another's values.
  const bool isOther =
      column && column->name != name &&
      std::ranges::count(tables_[table].description.fields, column->name, &FieldDescription::name);
  if (!column || isOther)
    throw Failure(DriverCode::Failed, textId::sqlNoSuchColumn, {tables_[table].table.name, name});
  return *column;
}

// These texts are cut instead, and nobody is told:
//   those of a procedure, whose fields got their lengths before anybody had seen them
//   a moment as a text, which loses only the zone behind it
//   those in a field of the greatest length, to which a verification could give no more room
//   those in a field that is shorter than when it was described, because the record had not room for all texts
bool Select::mustTextFit(size_t table, uint16_t position) const {
  const FieldDescription& field = this->field(table, position);
  const bool isLinked = field.keyLength > kLengthOfLongestString;
  // A key length above the longest string includes added room, which is taken off before the
  // comparison. Otherwise a field that has kept its length would look shortened.
  const bool sharesRoom = field.length < field.keyLength - (isLinked ? kRoomForGrownKey : 0);
  return !tables_[table].table.isProcedure() && field.length < kLengthOfLongestString && !sharesRoom &&
         column(table, position).kind >= ColumnKind::Text;
}

std::string Select::name(size_t table, uint16_t field) const {
  return aliasOf(tables_[table]) + '.' + quoteName(column(table, field).name);
}

std::string Select::value(size_t table, uint16_t field) const {
  return readableValue(column(table, field), name(table, field));
}

std::vector<Cell> Select::arguments() const {
  std::vector<Cell> cells;
  for (const QueryTable& table : tables_)
    for (const Argument& argument : table.arguments)
      cells.push_back(argument ? Cell::text(*argument) : Cell());
  return cells;
}

std::string Select::from() const {
  std::vector<std::string> parameters(arguments().size());
  // Numbers run on across the tables: procedures with two arguments and one get $1, $2 and then
  // $3. This is the order in which arguments() lists the values.
  for (size_t i = 0; i < parameters.size(); ++i) parameters[i] = '$' + std::to_string(i + 1);
  return fromWith(parameters);
}

std::string Select::fromWithLiterals(Connection& connection) const {
  std::vector<std::string> literals;
  for (const Cell& cell : arguments())
    literals.push_back(cell.kind == CellKind::Null ? "NULL" : connection.quoteValue(cell.bytes));
  return fromWith(literals);
}

std::string Select::fromWith(std::span<const std::string> arguments) const {
  std::string from;
  for (size_t table = 0; table < tables_.size(); ++table) {
    const QueryTable& one = tables_[table];
    const std::string source =
        sourceOf(one.table, arguments.first(one.arguments.size())) + " AS " + aliasOf(one);
    // What is left always begins with the next table's arguments. The caller must pass exactly as
    // many as arguments() returns, since first and subspan do not check the length.
    arguments = arguments.subspan(one.arguments.size());
    from += table == 0 ? source : join(table, source);
  }
  return from;
}

std::string Select::join(size_t table, const std::string& source) const {
  std::vector<std::string> conditions;
  bool keepsEarlier = false, keepsThis = false;
  for (const QueryLink& link : links_) {
    if (std::max(link.fromTable, link.toTable) != table || link.fields.empty()) continue;
    const JoinForm& form = joinFormOf(link, tables_[table]);
    // A link may point either way, so its sides are first turned into earlier and current. A left
    // outer link from table 2 to table 0 keeps the rows of table 2, which is the current one, and
    // gives a RIGHT JOIN. With several links, one outer link makes the whole join outer.
    keepsEarlier |= link.toTable == table ? form.keepsFrom : form.keepsTo;
    keepsThis |= link.toTable == table ? form.keepsTo : form.keepsFrom;
    conditions.push_back(linkCondition(link));
  }
  if (conditions.empty()) return " CROSS JOIN " + source;

  constexpr const char* kKeywords[2][2] = {{" INNER JOIN ", " RIGHT JOIN "}, {" LEFT JOIN ", " FULL JOIN "}};
  return kKeywords[keepsEarlier][keepsThis] + source + " ON " + joined(conditions, " AND ");
}

std::vector<SortedQuery::RowNumber> Select::rowNumbers() const {
  if (!std::ranges::all_of(tables_, [](const QueryTable& one) { return one.table.isStored(); })) return {};
  for (const QueryLink& link : links_) {
    const JoinForm& form = joinFormOf(link, tables_[link.toTable]);
    // This is the side that join calls keepsThis. A left outer link from table 0 to table 1
    // passes, a right outer one does not.
    if (link.fromTable < link.toTable ? form.keepsTo : form.keepsFrom) return {};
  }
  std::vector<SortedQuery::RowNumber> found;
  for (const QueryTable& one : tables_)
    for (const Column& column : one.columns)
      if (column.isRowNumber)
        found.push_back(
            {reportNameOf(one), quoteTable(one.table), aliasOf(one) + '.' + quoteName(column.name)});
  return found;
}

std::string Select::linkCondition(const QueryLink& link) const {
  const std::string_view comparison = joinFormOf(link, tables_[link.toTable]).comparison;
  std::vector<std::string> conditions;
  for (const auto& [fromField, toField] : link.fields) {
    std::string from = name(link.fromTable, fromField);
    const std::string to = name(link.toTable, toField);
    // The number of conditions written so far is the position of the current pair. A collation
    // named on one side governs the whole comparison.
    if (conditions.size() < link.collations.size() && !link.collations[conditions.size()].empty())
      from += " COLLATE " + link.collations[conditions.size()];
    const bool isPartial = link.partialMatch && comparison == " = " &&
                           conditions.size() + 1 == link.fields.size() &&
                           IsStringOrMemoType(field(link.toTable, toField).type);
    conditions.push_back(isPartial ? beginsWith(to, from)
                                   : compareColumns(column(link.fromTable, fromField), from, comparison,
                                                    column(link.toTable, toField), to));
  }
  return joined(conditions, " AND ");
}

std::vector<std::string> distinctWhenCut(std::vector<std::string> names) {
  // The 7 bytes between the two limits hold the tilde and a number of up to six digits. Two names
  // of 70 bytes that differ only at their end both get a number, as do two equal short ones. A
  // long name that stays distinct is returned uncut.
  constexpr size_t kMostBytes = 63, kMostBytesBeforeNumber = 56;
  std::vector<std::string> cut;
  for (const std::string& name : names) cut.emplace_back(cutText(name, kMostBytes));
  for (size_t i = 0; i < names.size(); ++i)
    if (std::ranges::count(cut, cut[i]) > 1)
      names[i] = std::string(cutText(names[i], kMostBytesBeforeNumber)) + '~' + std::to_string(i + 1);
  return names;
}

// Has to run before the tables go into a Select, which keeps its own vector. Aliases that are
// already there are replaced.
void giveDistinctAliases(std::vector<QueryTable>& tables) {
  std::vector<std::string> names;
  for (const QueryTable& table : tables) names.push_back(reportNameOf(table));
  names = distinctWhenCut(std::move(names));
  for (size_t i = 0; i < tables.size(); ++i) tables[i].alias = std::move(names[i]);
}

std::string beginsWith(const std::string& value, const std::string& start) {
  // Comparing a piece of equal length, unlike LIKE, gives % and _ in the start no special meaning.
  // For the value 12345 and the start 12, the first 2 characters are "12" and match. An empty
  // start matches every value but NULL.
  const std::string text = "CAST(" + start + " AS text)";
  return "substr(CAST(" + value + " AS text), 1, length(" + text + ")) = " + text;
}

std::string joined(const std::vector<std::string>& parts, std::string_view separator) {
  std::string text;
  // The separator depends on the text so far, not on the position, so empty parts at the front
  // leave none behind, while later ones do.
  for (const std::string& part : parts) text.append(text.empty() ? "" : separator).append(part);
  return text;
}

}  // namespace vr::sql
