#include "database/access/server/clause_text.h"

#include <algorithm>
#include <functional>
#include <map>

#include "database/access/table_record.h"
#include "platform/base/ascii.h"

namespace vr {
namespace {

enum ClauseKeyword : size_t { FromKeyword, WhereKeyword, GroupByKeyword, OrderByKeyword };
constexpr std::string_view kClauseKeywords[] = {"FROM", "WHERE", "GROUP BY", "ORDER BY"};
constexpr std::string_view kSQLWhiteSpace = " \r\n\t\v\b\f";

// Whether the bytes before and at this place belong to one word, number or quoted text.
bool cutsAWord(std::string_view text, const std::vector<SQLTextRole>& roles, size_t at) {
  if (at == 0 || at == text.size()) return false;
  if (roles[at - 1] != SQLTextRole::Code) return roles[at] == roles[at - 1];
  const auto continues = [](char c) {
    return SQLContinuesName(c) || c == '.';
  };
  return continues(text[at - 1]) && continues(text[at]);
}

// Where the keyword ends that starts here, with any white space between its words; npos when none does.
size_t endOfKeyword(std::string_view text, size_t at, std::string_view keyword) {
  for (const char c : keyword) {
    const size_t next = c == ' ' ? text.find_first_not_of(kSQLWhiteSpace, at) : at + 1;
    if (next == at || next > text.size() || (c != ' ' && upperLetter(text[at]) != c)) return text.npos;
    at = next;
  }
  return at;
}

// Follows brackets and keywords, to tell where a table is wanted: behind FROM, JOIN and APPLY, and behind
// commas there. LATERAL and ONLY may stand before it.
class TablePlaces {
 public:
  struct Place {
    // The place is among tables (behind FROM or JOIN); the next name is a table's; and the place is behind
    // SELECT, for only there does FROM begin the tables.
    bool amongTables = false, wantsTable = false, selects = false;
    size_t subselect = 0;  // the number of the one that begins in this bracket
  };
  explicit TablePlaces(Place start) : open_{start} {}

  void passSign(char sign) {
    if (sign == '(' || sign == '[') {
      const bool wanted = std::exchange(open_.back().wantsTable, false);
      open_.push_back({.amongTables = wanted, .wantsTable = wanted});
    } else if ((sign == ')' || sign == ']') && open_.size() > 1) {
      open_.pop_back();
    } else if (sign == ',') {
      open_.back().wantsTable = open_.back().amongTables;
    }
  }
  // Answers whether the name is wanted as a table's, or as that of its schema.
  bool passName(std::string_view name, bool isQuoted) {
    std::string word;
    if (!isQuoted) std::ranges::transform(name, std::back_inserter(word), upperLetter);
    const std::string last = std::exchange(lastWord_, word);
    Place& here = open_.back();
    // The word also stands before values: IS DISTINCT FROM x, EXTRACT(year FROM x).
    const bool beginsTables = word == "FROM" && here.selects && last != "DISTINCT";
    const bool joins = word == "JOIN" || (word == "APPLY" && (last == "CROSS" || last == "OUTER"));
    if (word == "LATERAL" || word == "ONLY") return false;
    if (word == "SELECT")
      here = {.selects = true, .subselect = ++subselects_};
    else if (joins || beginsTables)
      here.amongTables = here.wantsTable = true;
    else if (word == "WHERE" || word == "GROUP" || word == "HAVING" || word == "ORDER")
      here.amongTables = here.wantsTable = false;
    else
      return std::exchange(here.wantsTable, false);
    return false;
  }
  bool isAmongTables() const { return open_.back().amongTables; }
  size_t depth() const { return open_.size() - 1; }
  std::vector<size_t> subselects() const {
    std::vector<size_t> around;
    for (const Place& place : open_)
      if (place.subselect) around.push_back(place.subselect);
    return around;
  }

 private:
  std::vector<Place> open_;  // one for each open bracket
  size_t subselects_ = 0;
  std::string lastWord_;
};

struct NameInText {
  std::string name;
  size_t start, end;
  bool isQuoted;
  bool isTable;                    // as it stands behind FROM
  bool isAmongTables;              // It may also be an alias there, or belong to a condition.
  size_t depth;                    // the brackets around it
  std::vector<size_t> subselects;  // those around it, the innermost last
  char before = 0, after = 0;      // The signs beside it; ' for a text.
  bool isArgument = false;         // as in f(days => 1)

  bool isCalled(std::string_view other) const {
    return DBCompareNames(name, other, DBNameMatch::IgnoringCase);
  }
  bool isWord(std::string_view word) const { return !isQuoted && isCalled(word); }
};

// Words and quoted names, without their quotes.
std::vector<NameInText> namesIn(std::string_view text, TablePlaces::Place start = {}) {
  const std::vector<SQLTextRole> roles = SQLRolesOf(text);
  TablePlaces places(start);
  std::vector<NameInText> names;
  char sign = 0;  // the last sign since the last name; 0 when there was none
  for (size_t at = 0, end = 1; at < text.size(); at = end++) {
    if (roles[at] == SQLTextRole::Comment) continue;
    if (roles[at] == SQLTextRole::Code && !SQLContinuesName(text[at])) {
      if (kSQLWhiteSpace.find(text[at]) != text.npos) continue;
      if (!names.empty() && !sign) {
        names.back().after = text[at];
        names.back().isArgument = text.substr(at, 2) == "=>" || text.substr(at, 2) == ":=";
      }
      sign = text[at];
      places.passSign(sign);
      continue;
    }
    const bool isQuoted = roles[at] == SQLTextRole::Quoted;
    while (end < text.size() && roles[end] == roles[at] && (isQuoted || SQLContinuesName(text[end]))) end++;
    if (isQuoted && std::string_view("\"`[").find(text[at]) == text.npos) {
      if (!names.empty() && !sign) names.back().after = '\'';
      sign = '\'';
      continue;
    }
    // The quotes at both ends are left out, and of two closing quotes within the name the second.
    std::string name;
    for (size_t i = at + isQuoted; i + isQuoted < end; i += isQuoted && text[i] == text[end - 1] ? 2 : 1)
      name += text[i];
    const bool isTable = places.passName(name, isQuoted);
    names.push_back({std::move(name), at, end, isQuoted, isTable, places.isAmongTables(), places.depth(),
                     places.subselects(), std::exchange(sign, 0)});
  }
  return names;
}

// Without quotes a server may take a new name in another letter case, or for a keyword.
std::string quoted(std::string_view name) {
  std::string text = "\"";
  for (const char c : name) text.append(c == '"' ? 2 : 1, c);
  return text += '"';
}

// New texts for parts of a text, by where they start.
struct Replacement {
  size_t end;
  std::string text;
};
using Replacements = std::map<size_t, Replacement>;

std::string withReplaced(std::string_view text, const Replacements& replacements) {
  std::string result;
  size_t done = 0;
  for (const auto& [start, replacement] : replacements) {
    result.append(text, done, start - done).append(replacement.text);
    done = replacement.end;
  }
  return result.append(text, done);
}

// The alias that begins with this name, or with AS before it; null when the name belongs to what follows.
const NameInText* aliasAt(const std::vector<NameInText>& names, size_t at) {
  constexpr std::string_view kWordsBehindTables[] = {
      "ON",      "USING",  "JOIN",  "INNER", "LEFT",   "RIGHT", "FULL",  "CROSS",
      "NATURAL", "WHERE",  "GROUP", "ORDER", "HAVING", "LIMIT", "UNION", "INTERSECT",
      "EXCEPT",  "OFFSET", "FETCH", "FOR",   "WINDOW", "FROM"};
  if (at < names.size() && names[at].isWord("AS") && !names[at].after) at++;
  if (at >= names.size()) return nullptr;
  const auto isThis = [&](std::string_view word) {
    return names[at].isWord(word);
  };
  return std::ranges::any_of(kWordsBehindTables, isThis) ? nullptr : &names[at];
}

bool isOneOf(const NameInText& name, std::span<const std::string_view> words) {
  return std::ranges::any_of(words, [&](std::string_view word) { return name.isWord(word); });
}

bool hasSubselect(const std::vector<NameInText>& names) {
  return std::ranges::any_of(names, [](const NameInText& one) { return one.isWord("SELECT"); });
}

// Whether a name that stands like a value may be a type or a unit of time. These are arguments, as in
// CONVERT(int, x) and DATEADD(day, 1, x), and no operator follows them.
bool mayBeTypeOrUnit(const std::vector<NameInText>& names, size_t at) {
  constexpr std::string_view kTypesAndUnits[] = {
      "BIGINT", "BIT", "CHAR", "DATE", "DATETIME", "DECIMAL", "FLOAT", "INT", "INTEGER", "MONEY", "NUMERIC",
      "REAL", "SMALLINT", "TEXT", "TIME", "TIMESTAMP", "VARCHAR",
      // units
      "CENTURY", "DECADE", "YEAR", "QUARTER", "MONTH", "WEEK", "DAY", "HOUR", "MINUTE", "SECOND",
      "MILLISECOND", "MICROSECOND", "NANOSECOND", "EPOCH", "DOW", "DOY", "DAYOFYEAR", "WEEKDAY"};
  constexpr std::string_view kOperators = "=<>!+-*/%|&^";
  constexpr std::string_view kWordOperators[] = {"BETWEEN", "ILIKE", "IN", "IS", "LIKE", "NOT"};
  const NameInText& one = names[at];
  if (!isOneOf(one, kTypesAndUnits)) return false;
  if (one.after) return one.depth && kOperators.find(one.after) == std::string_view::npos;
  if (at + 1 == names.size()) return one.depth;
  const NameInText& next = names[at + 1];  // as in TIMESTAMP WITH TIME ZONE '2024-01-01 12:00+01'
  return one.depth ? !isOneOf(next, kWordOperators) : next.isWord("WITH") || next.isWord("WITHOUT");
}

bool standsAsValue(const std::vector<NameInText>& names, size_t at) {
  constexpr std::string_view kWordsBeforeValues[] = {"AND",  "OR",       "NOT",     "CASE", "WHEN",
                                                     "THEN", "ELSE",     "BETWEEN", "LIKE", "ILIKE",
                                                     "FROM", "DISTINCT", "BY"};
  constexpr std::string_view kSignsBeforeValues = "([,=<>+-*/%|&^~";
  if (names[at].before) return kSignsBeforeValues.find(names[at].before) != std::string_view::npos;
  return at == 0 || isOneOf(names[at - 1], kWordsBeforeValues);
}

// Whether a name without a table before it can be nothing but a column. In a subselect it may belong to a
// table that the report does not know; elsewhere it may be a keyword, a type, a unit of time or a variable.
bool isColumnAlone(const std::vector<NameInText>& names, size_t at) {
  constexpr std::string_view kWordsOfSQL[] = {
      "ALL", "AND", "ANY", "ASC", "AT", "BETWEEN", "BOTH", "CASE", "COLLATE", "CURRENT", "DESC", "DISTINCT",
      "ELSE", "END", "EXISTS", "FALSE", "IN", "IS", "LEADING", "LIKE", "NOT", "NULL", "NULLS", "OR", "ORDER",
      "PARTITION", "SOME", "THEN", "TRAILING", "TRUE", "UNKNOWN", "WHEN",
      // values
      "CURRENT_DATE", "CURRENT_TIME", "CURRENT_TIMESTAMP", "CURRENT_USER", "LOCALTIME", "LOCALTIMESTAMP",
      "SESSION_USER", "SYSDATE", "USER",
      // This word may stand before a signed number.
      "INTERVAL"};
  const NameInText& one = names[at];
  if (one.after == '.' || one.after == '(' || one.after == '\'' || one.isArgument || hasSubselect(names))
    return false;
  return standsAsValue(names, at) && !isOneOf(one, kWordsOfSQL) && !mayBeTypeOrUnit(names, at);
}

bool isColumn(const std::vector<NameInText>& names, size_t at, const SQLColumn& column) {
  const NameInText& one = names[at];
  if (!one.isCalled(column.name)) return false;
  if (at == 0 || one.before != '.') return column.isOnlyOne && isColumnAlone(names, at);
  const NameInText& table = names[at - 1];
  return !table.isTable && one.after != '.' && table.isCalled(column.table);
}

std::string withColumnsRenamed(std::string_view text, std::span<const SQLRenamedColumn> columns,
                               TablePlaces::Place start) {
  const std::vector<NameInText> names = namesIn(text, start);
  Replacements replacements;
  for (size_t i = 0; i < names.size(); ++i) {
    const auto renamed = std::ranges::find_if(
        columns, [&](const SQLRenamedColumn& column) { return isColumn(names, i, column.before); });
    if (renamed != columns.end()) replacements[names[i].start] = {names[i].end, quoted(renamed->now)};
  }
  return withReplaced(text, replacements);
}

// Calls `rewrite` with each text and with what is wanted where it starts.
void rewriteParts(SQLUserParts& user, const std::function<void(std::string&, TablePlaces::Place)>& rewrite) {
  rewrite(user.from.before, {.amongTables = true, .wantsTable = true});
  rewrite(user.from.after, {.amongTables = true});
  for (SQLUserParts::Clause* clause : {&user.where, &user.groupBy, &user.orderBy}) {
    rewrite(clause->before, {});
    rewrite(clause->after, {});
  }
}

// Whether a name without a table before it may be a column, and not a word of SQL, a type or a unit of time.
bool mayBeColumnAlone(const std::vector<NameInText>& names, size_t at) {
  constexpr std::string_view kWordsOfSQL[] = {"CASE", "DISTINCT", "FALSE", "NOT", "NULL", "SELECT", "TRUE"};
  constexpr std::string_view kOtherWordsBeforeValues[] = {
      "ALL",    "ARRAY",  "ASYMMETRIC", "BOTH",  "ESCAPE",   "FOR",    "GLOB", "HAVING",
      "IN",     "IS",     "LEADING",    "LIMIT", "MATCH",    "OFFSET", "ON",   "PLACING",
      "REGEXP", "SELECT", "SYMMETRIC",  "TO",    "TRAILING", "WHERE",  "ZONE"};
  constexpr std::string_view kOtherSignsBeforeValues = "#?@";
  const NameInText& one = names[at];
  if (one.after == '(' || one.after == '\'' || one.isArgument) return false;
  const bool isUnit = at > 0 && one.before == '(' && names[at - 1].isWord("EXTRACT");
  const bool isBehindWord = at > 0 && !one.before && isOneOf(names[at - 1], kOtherWordsBeforeValues);
  const bool isBehindSign = one.before && kOtherSignsBeforeValues.find(one.before) != std::string_view::npos;
  return !isUnit && !isOneOf(one, kWordsOfSQL) && (isBehindWord || isBehindSign || standsAsValue(names, at));
}

// A table that a subselect has behind FROM.
struct TableOfSubselect {
  size_t subselect;
  const NameInText* called;  // its alias, if it has one
  const NameInText* table;   // null for a function or another subselect
  bool hasAlias;
  size_t from, end;  // where that word stands, and the last name before the next table

  // What stands between FROM and the table's end, as the query of a subselect or a function's arguments, does
  // not see it.
  bool isSeenBy(const NameInText& name) const {
    return std::ranges::count(name.subselects, subselect) > 0 && (name.start < from || name.start > end);
  }
};

std::vector<TableOfSubselect> tablesOfSubselects(const std::vector<NameInText>& names) {
  std::vector<TableOfSubselect> tables;
  std::map<size_t, size_t> from;  // by subselect
  for (size_t i = 0; i < names.size(); ++i) {
    const NameInText& one = names[i];
    if (one.subselects.empty()) continue;
    const size_t subselect = one.subselects.back();
    if (one.isAmongTables && one.isWord("FROM")) from.emplace(subselect, one.start);
    if (one.isTable && !one.isWord("VALUES")) {
      while (i + 1 < names.size() && names[i].after == '.' && names[i + 1].before == '.') i++;
      const NameInText& table = names[i];
      const bool isFunction = table.after == '(';
      size_t next = i + 1;
      while (isFunction && next < names.size() && names[next].depth > table.depth) next++;
      const bool mayHaveAlias = isFunction ? next < names.size() && names[next].before == ')' : !table.after;
      const NameInText* alias = mayHaveAlias ? aliasAt(names, next) : nullptr;
      tables.push_back({subselect, alias ? alias : &table, isFunction ? nullptr : &table, alias != nullptr,
                        from[subselect], alias ? alias->start : names[next - 1].start});
    } else if (one.isAmongTables && one.before == ')') {
      const NameInText* alias = aliasAt(names, i);
      if (alias && alias->after != '.' && !std::ranges::count(tables, alias, &TableOfSubselect::called))
        tables.push_back({subselect, alias, nullptr, true, from[subselect], alias->start});
    }
  }
  return tables;
}

// Only of the report's own tables are the columns known.
bool mayHaveColumn(const TableOfSubselect& inner, std::string_view column,
                   std::span<const SQLNamedTable> known) {
  if (!inner.table) return true;
  bool isKnown = false;
  for (const SQLNamedTable& table : known) {
    if (!inner.table->isCalled(table.location.substr(table.location.rfind('.') + 1))) continue;
    if (table.hasColumn(column)) return true;
    isKnown = true;
  }
  return !isKnown;
}

// Where the name of a table before its column begins, with its schema, for an alias has none. Nothing for
// other names, as that of a schema which is called like the table.
std::optional<size_t> startOfTableBeforeColumn(const std::vector<NameInText>& names, size_t at) {
  const bool isSchema = at + 1 < names.size() && names[at + 1].before == '.' && names[at + 1].after == '.';
  if (names[at].after != '.' || isSchema) return {};
  while (at > 0 && names[at].before == '.') at--;
  return names[at].isTable ? std::nullopt : std::optional(names[at].start);
}

// A subselect's own table of this name would hide the one that gets it now, and takes the other name instead.
void freeName(const std::vector<NameInText>& names, std::string_view wanted, std::string_view other,
              Replacements& replacements) {
  for (const TableOfSubselect& table : tablesOfSubselects(names)) {
    if (!table.called->isCalled(wanted) || (!table.hasAlias && !table.table)) continue;
    replacements.try_emplace(table.hasAlias ? table.called->start : table.called->end,
                             Replacement{table.called->end, (table.hasAlias ? "" : " ") + quoted(other)});
    for (size_t i = 0; i < names.size(); ++i)
      if (names[i].isCalled(wanted) && table.isSeenBy(names[i]))
        if (const auto start = startOfTableBeforeColumn(names, i))
          replacements.try_emplace(*start, Replacement{names[i].end, quoted(other)});
  }
}

// A table that stands behind FROM under its own name gets the new one as its alias.
std::string withTableRenamed(std::string_view text, std::string_view before, std::string_view now,
                             TablePlaces::Place start) {
  const std::vector<NameInText> names = namesIn(text, start);
  Replacements replacements;
  const auto replace = [&](const NameInText& one) {
    replacements[one.start] = {one.end, quoted(now)};
  };
  for (size_t i = 0; i < names.size(); ++i) {
    const NameInText& one = names[i];
    if (one.isTable) {
      while (i + 1 < names.size() && names[i].after == '.' && names[i + 1].before == '.') i++;
      const NameInText& table = names[i];
      const NameInText* alias = table.after ? nullptr : aliasAt(names, i + 1);
      if (alias && alias->isCalled(before)) replace(*alias);
      if (!alias && table.after != '(' && table.isCalled(before))
        replacements[table.end] = {table.end, " " + quoted(now)};
    } else if (one.isAmongTables && one.before == ')' && !one.isWord("FROM")) {
      const NameInText* alias = aliasAt(names, i);  // of a subselect, which has ended
      if (alias && alias->after != '.' && alias->isCalled(before)) replace(*alias);
    } else if (const auto start = startOfTableBeforeColumn(names, i); start && one.isCalled(before)) {
      replacements[*start] = {one.end, quoted(now)};
    }
  }
  if (!replacements.empty()) freeName(names, now, before, replacements);
  return withReplaced(text, replacements);
}

}  // namespace

std::string SQLNormalizeWhiteSpace(std::string_view text, SQLNormalizing how) {
  const std::vector<SQLTextRole> roles = SQLRolesOf(text);
  std::string normal;
  for (size_t i = 0; i < text.size(); i++) {
    const bool isComment = roles[i] == SQLTextRole::Comment;
    if (isComment && i > 0 && roles[i - 1] == SQLTextRole::Comment) continue;
    if (roles[i] == SQLTextRole::Quoted)
      normal += text[i];
    else if (!isComment && kSQLWhiteSpace.find(text[i]) == kSQLWhiteSpace.npos)
      normal += how.keepCase ? text[i] : upperLetter(text[i]);
    else if (!how.skipLeading || !normal.empty())
      normal += ' ';
  }
  if (how.dropTrailing && normal.ends_with(' ')) normal.pop_back();
  return normal;
}

bool SQLStrEqualI(std::string_view a, std::string_view b) {
  return SQLNormalizeWhiteSpace(a, {.keepCase = false}) == SQLNormalizeWhiteSpace(b, {.keepCase = false});
}

std::optional<SQLKeywordPlace> SQLFindClauseKeyword(std::string_view text, std::string_view keyword) {
  const std::vector<SQLTextRole> roles = SQLRolesOf(text);
  int depth = 0;
  for (size_t i = 0; i < text.size(); i++) {
    if (roles[i] != SQLTextRole::Code) continue;
    const size_t end = depth == 0 ? endOfKeyword(text, i, keyword) : text.npos;
    if (end < text.size() && !cutsAWord(text, roles, i) && !cutsAWord(text, roles, end))
      return SQLKeywordPlace{i, end};
    depth += (text[i] == '(') - (text[i] == ')');
  }
  return {};
}

std::optional<SQLKeywordPlace> SQLFindStatementEnd(std::string_view text) {
  std::optional<SQLKeywordPlace> first;
  for (const std::string_view word :
       {"LIMIT", "OFFSET", "FETCH", "FOR", "UNION", "EXCEPT", "INTERSECT", "HAVING", "WINDOW"})
    if (const auto place = SQLFindClauseKeyword(text, word); place && (!first || place->start < first->start))
      first = place;
  return first;
}

SQLSplitText SQLSplitAround(std::string_view text, std::string_view key, SQLOccurrence occurrence) {
  const std::vector<SQLTextRole> roles = SQLRolesOf(text);
  SQLSplitText split{.before = std::string(text)};
  for (size_t at = text.find(key); !key.empty() && at != text.npos; at = text.find(key, at + 1)) {
    if (cutsAWord(text, roles, at) || cutsAWord(text, roles, at + key.size())) continue;
    split = {std::string(text.substr(0, at)), std::string(text.substr(at + key.size())), true};
    if (occurrence == SQLOccurrence::First) break;
  }
  return split;
}

SQLQuery::SQLQuery(std::string_view text, SQLUserParts& user, const SQLGeneratedParts& generated)
    : text_(SQLNormalizeWhiteSpace(text)), user_(user), generated_(generated) {}

void SQLQuery::SplitFromClause() {
  user_.from = generated_.from.body.empty() ? SQLUserParts::Clause() : split(FromKeyword, generated_.from);
}

void SQLQuery::SplitWhereClause() {
  user_.where = split(WhereKeyword, generated_.where);
}

void SQLQuery::SplitOrderByClause() {
  user_.orderBy = split(OrderByKeyword, generated_.orderBy);
}

SQLUserParts::Clause SQLQuery::split(size_t keyword, const SQLGeneratedParts::Clause& generated) const {
  std::string_view clause = text_;
  for (size_t later = OrderByKeyword; later > keyword; later--) {
    const auto place = SQLFindClauseKeyword(clause, kClauseKeywords[later]);
    // The groups of a query behind UNION are the user's.
    if (!place || (later == GroupByKeyword && SQLFindStatementEnd(clause.substr(0, place->start)))) continue;
    clause = clause.substr(0, place->start);  // The blank before the keyword stays.
  }
  const auto place = SQLFindClauseKeyword(clause, kClauseKeywords[keyword]);
  if (!place) return {};
  clause.remove_prefix(place->end);
  while (clause.starts_with(' ')) clause.remove_prefix(1);

  SQLSplitText around = SQLSplitAround(clause, SQLNormalizeWhiteSpace(generated.body), SQLOccurrence::Last);
  if (around.after.find_first_not_of(' ') == std::string::npos) around.after.clear();
  return {!around.found, std::move(around.before), std::move(around.after)};
}

std::string SQLWithTableRenamed(std::string_view expression, std::string_view before, std::string_view now) {
  return withTableRenamed(expression, before, now, {});
}

void SQLRenameTable(SQLUserParts& user, std::string_view before, std::string_view now) {
  rewriteParts(user, [&](std::string& text, TablePlaces::Place start) {
    text = withTableRenamed(text, before, now, start);
  });
}

bool SQLNamesColumn(std::string_view expression, const SQLColumn& column) {
  const std::vector<NameInText> names = namesIn(expression);
  for (size_t i = 0; i < names.size(); ++i)
    if (isColumn(names, i, column)) return true;
  return false;
}

std::string SQLWithColumnsRenamed(std::string_view expression, std::span<const SQLRenamedColumn> columns) {
  return withColumnsRenamed(expression, columns, {});
}

void SQLRenameColumns(SQLUserParts& user, std::span<const SQLRenamedColumn> columns) {
  // Tables that the user has added may have such a column too, and a subselect may end in a later part.
  bool mayHaveOtherTables = user.from.IsEdited();
  rewriteParts(user, [&](std::string& text, TablePlaces::Place start) {
    mayHaveOtherTables = mayHaveOtherTables || hasSubselect(namesIn(text, start));
  });
  std::vector<SQLRenamedColumn> renamed(columns.begin(), columns.end());
  for (SQLRenamedColumn& column : renamed)
    column.before.isOnlyOne = column.before.isOnlyOne && !mayHaveOtherTables;
  rewriteParts(user, [&](std::string& text, TablePlaces::Place start) {
    text = withColumnsRenamed(text, renamed, start);
  });
}

std::vector<std::string> SQLTablesNamedIn(std::string_view expression, std::span<const SQLNamedTable> known) {
  const std::vector<NameInText> names = namesIn(expression);
  const std::vector<TableOfSubselect> inner = tablesOfSubselects(names);
  std::vector<std::string> tables;
  for (size_t i = 0; i < names.size(); ++i) {
    const NameInText& one = names[i];
    const bool isTable = startOfTableBeforeColumn(names, i).has_value();
    if (!isTable && (one.before == '.' || one.after == '.' || one.isTable || !mayBeColumnAlone(names, i)))
      continue;
    const auto isMeant = [&](const TableOfSubselect& other) {
      return other.isSeenBy(one) &&
             (isTable ? one.isCalled(other.called->name) : mayHaveColumn(other, one.name, known));
    };
    if (std::ranges::any_of(inner, isMeant)) continue;
    const auto table = std::ranges::find_if(known, [&](const SQLNamedTable& other) {
      return isTable ? one.isCalled(other.name) : other.hasColumn(one.name);
    });
    if (table != known.end() && !std::ranges::count(tables, table->name)) tables.push_back(table->name);
  }
  return tables;
}

}  // namespace vr
