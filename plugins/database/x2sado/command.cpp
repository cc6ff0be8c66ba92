#include "plugins/database/x2sado/command.h"

#include <algorithm>
#include <set>

#include "database/drivers/sql_text_api.h"
#include "framework/base/text.h"
#include "platform/system/names.h"
#include "plugins/database/common/cells/failure.h"
#include "plugins/database/common/sql/catalog.h"
#include "plugins/database/common/sql/select.h"

namespace vr::sql {
namespace {

constexpr std::string_view kBlanks = " \t\r\n", kEndsOfNames = " \t\r\n,(){}";
constexpr int kDeepestShape = 32;

// ---- Queries whose columns are called c1, c2 ... and whose rows follow o1, o2 ...

struct ShapeRows {
  std::string sql;
  std::vector<Column> columns;
  size_t orders = 0;
  std::string name;
};

// "p.c1 AS c4, p.c2 AS c5"
std::string renumbered(const std::string& from, char letter, size_t count, size_t first = 1) {
  std::vector<std::string> items;
  for (size_t i = 0; i < count; ++i)
    items.push_back(from + '.' + letter + std::to_string(i + 1) + " AS " + letter +
                    std::to_string(first + i));
  return joined(items, ", ");
}

std::string numbered(char letter, size_t count) {
  std::vector<std::string> items;
  for (size_t i = 1; i <= count; ++i) items.push_back(letter + std::to_string(i));
  return joined(items, ", ");
}

std::string columnOf(const ShapeRows& rows, const std::string& alias, const std::string& name) {
  const Column* column = findColumn(rows.columns, name);
  if (!column) throw Failure(DriverCode::Failed, textId::sqlNoSuchColumn, {rows.name, name});
  return alias + ".c" + std::to_string(column - rows.columns.data() + 1);
}

// By itself the text must be one query: one that only fits into the brackets around it is refused here.
ShapeRows queried(Connection& connection, const std::string& sql) {
  ShapeRows rows{.columns = connection.resultColumns(sql), .orders = 1};
  const std::string columns = numbered('c', rows.columns.size());
  // o1 keeps the order in which the query gives its rows.
  rows.sql = "WITH shape_source(" + columns + ") AS (" + sql + "\n) SELECT " + columns +
             ", row_number() OVER () AS o1 FROM shape_source";
  return rows;
}

struct RelatedFields {
  std::string parent, child;
};

ShapeRows appended(const ShapeRows& parent, const ShapeRows& child,
                   const std::vector<RelatedFields>& relation) {
  ShapeRows rows{.columns = parent.columns, .orders = parent.orders + child.orders, .name = parent.name};
  for (Column column : child.columns) {
    column.name.insert(0, child.name + '-');
    rows.columns.push_back(std::move(column));
  }
  std::vector<std::string> conditions;
  for (const RelatedFields& pair : relation)
    conditions.push_back(columnOf(parent, "p", pair.parent) + " = " + columnOf(child, "c", pair.child));
  rows.sql = "SELECT " + renumbered("p", 'c', parent.columns.size()) + ", " +
             renumbered("c", 'c', child.columns.size(), parent.columns.size() + 1) + ", " +
             renumbered("p", 'o', parent.orders) + ", " +
             renumbered("c", 'o', child.orders, parent.orders + 1) + " FROM (" + parent.sql +
             ") AS p LEFT JOIN (" + child.sql + ") AS c ON " + joined(conditions, " AND ");
  return rows;
}

// With `named`, the fields of the groups become columns of their own.
ShapeRows grouped(const ShapeRows& details, const std::vector<std::string>& fields, bool named) {
  ShapeRows rows{.orders = fields.size() + details.orders, .name = details.name};
  std::vector<std::string> selected;
  for (const std::string& field : fields) {
    const std::string column = columnOf(details, "d", field), number = std::to_string(selected.size() + 1);
    selected.push_back(column + " AS o" + number);
    if (named) {
      selected.back() += ", " + column + " AS c" + number;
      rows.columns.push_back(*findColumn(details.columns, field));
    }
  }
  selected.push_back(renumbered("d", 'c', details.columns.size(), rows.columns.size() + 1));
  selected.push_back(renumbered("d", 'o', details.orders, fields.size() + 1));
  for (Column column : details.columns) {
    if (named) column.name.insert(0, details.name + '-');
    rows.columns.push_back(std::move(column));
  }
  rows.sql = "SELECT " + joined(selected, ", ") + " FROM (" + details.sql + ") AS d";
  return rows;
}

// A column that repeats the name of an earlier one gets its number behind it. Answers whether there was none.
bool makeNamesUnique(std::vector<Column>& columns) {
  std::set<std::string> taken;
  bool wereUnique = true;
  for (Column& column : columns) {
    while (!taken.insert(lowerName(column.name)).second) {
      column.name += '_' + std::to_string(&column - columns.data() + 1);
      wereUnique = false;
    }
  }
  return wereUnique;
}

// ---- The text

class ShapeReader {
 public:
  ShapeReader(Connection& connection, std::string_view text) : connection_(connection), rest_(text) {
    skipBlanks();
  }

  ShapeRows Read() {
    ShapeRows rows = readShape(/*isChild=*/false);
    if (!rest_.empty()) fail();
    return rows;
  }

  // Passes the word if it comes next, in any letter case. Where nobody heeds the answer, it may be missing.
  bool TakeWord(std::string_view word) {
    if (!equalNames(rest_.substr(0, word.size()), word)) return false;
    if (rest_.size() > word.size() && kEndsOfNames.find(rest_[word.size()]) == kEndsOfNames.npos)
      return false;
    skip(word.size());
    return true;
  }

 private:
  [[noreturn]] void fail() const {
    throw Failure(DriverCode::Failed, textId::sqlBadCommand, {std::string(cutText(rest_, 40))});
  }
  void skipBlanks() { rest_.remove_prefix(std::min(rest_.find_first_not_of(kBlanks), rest_.size())); }
  void skip(size_t count) {
    rest_.remove_prefix(count);
    skipBlanks();
  }
  bool take(char c) {
    if (!rest_.starts_with(c)) return false;
    skip(1);
    return true;
  }
  void expect(bool wasTaken) const {
    if (!wasTaken) fail();
  }

  std::string takeName() {
    constexpr std::string_view kOpening = "\"'`[", kClosing = "\"'`]";
    const size_t kind = rest_.empty() ? kOpening.npos : kOpening.find(rest_[0]);
    if (kind == kOpening.npos) {
      const std::string name(rest_.substr(0, rest_.find_first_of(kEndsOfNames)));
      expect(!name.empty());
      skip(name.size());
      return name;
    }
    std::string name;
    for (size_t i = 1; i < rest_.size(); ++i) {
      if (rest_[i] == kClosing[kind] && (++i == rest_.size() || rest_[i] != kClosing[kind])) {
        skip(i);
        return name;
      }
      name += rest_[i];
    }
    fail();
  }

  std::vector<std::string> takeNames() {
    std::vector<std::string> names;
    do names.push_back(takeName());
    while (take(','));
    return names;
  }

  // What stands in braces. Those within it belong to the query.
  std::string takeQuery() {
    const std::vector<SQLTextRole> roles = SQLRolesOf(rest_);
    int depth = 0;
    for (size_t i = 0; i < rest_.size(); ++i) {
      if (roles[i] != SQLTextRole::Code) continue;
      if (rest_[i] == '{') ++depth;
      if (rest_[i] != '}' || --depth) continue;
      const std::string query(rest_.substr(1, i - 1));
      skip(i + 1);
      return query;
    }
    fail();
  }

  ShapeRows readSource(bool isChild) {
    if (rest_.starts_with('{')) return queried(connection_, withoutEndMark(takeQuery()));
    expect(take('('));
    TakeWord("SHAPE");
    ShapeRows rows = readShape(isChild);
    expect(take(')'));
    return rows;
  }

  ShapeRows readShape(bool isChild) {
    if (++depth_ > kDeepestShape) fail();
    ShapeRows rows = readSource(isChild);
    if (TakeWord("AS")) rows.name = takeName();
    if (TakeWord("APPEND")) rows = readChild(rows);
    if (TakeWord("COMPUTE")) {
      expect(takeName() == rows.name && TakeWord("BY"));
      rows = grouped(rows, takeNames(), !isChild);
    }
    --depth_;
    return rows;
  }

  ShapeRows readChild(const ShapeRows& parent) {
    expect(take('('));
    TakeWord("SHAPE");
    ShapeRows child = readShape(/*isChild=*/true);
    expect(TakeWord("RELATE"));
    std::vector<RelatedFields> relation;
    do {
      relation.push_back({takeName(), {}});
      expect(TakeWord("TO"));
      relation.back().child = takeName();
    } while (take(','));
    expect(take(')'));
    if (TakeWord("AS")) child.name = takeName();
    return appended(parent, child, relation);
  }

  Connection& connection_;
  std::string_view rest_;
  int depth_ = 0;
};

std::string_view withoutMark(std::string_view text) {
  for (const std::string_view mark : {"(C)", "(O)"})
    if (equalNames(text.substr(0, mark.size()), mark)) return text.substr(mark.size());
  return text;
}

Command openShape(ShapeRows rows) {
  makeNamesUnique(rows.columns);
  std::vector<std::string> selected;
  for (const Column& column : rows.columns)
    selected.push_back('c' + std::to_string(selected.size() + 1) + " AS " + quoteName(column.name));
  return {"SELECT " + joined(selected, ", ") + " FROM (" + rows.sql + ") AS shape ORDER BY " +
              numbered('o', rows.orders),
          std::move(rows.columns)};
}

}  // namespace

Command openCommand(Connection& connection, std::string_view text) {
  text = withoutMark(text);
  ShapeReader shape(connection, text);
  if (shape.TakeWord("SHAPE")) return openShape(shape.Read());

  std::string sql = withoutEndMark(text);
  std::vector<Column> columns = connection.resultColumns(sql);
  // SQLite calls a column without a name by its text, in which it gets other quotes than were written.
  const bool haveQuotes = std::ranges::any_of(
      columns, [](const Column& column) { return column.name.find('"') != column.name.npos; });
  if (!makeNamesUnique(columns) || haveQuotes) {
    std::vector<std::string> names;
    for (const Column& column : columns) names.push_back(quoteName(column.name));
    // SQLite would look for a table of the same name in the command itself.
    std::string titled = "titled";
    while (lowerText(sql).find(titled) != sql.npos) titled += '_';
    sql = "WITH " + titled + "(" + joined(names, ", ") + ") AS (" + sql + "\n) SELECT * FROM " + titled;
  }
  return {std::move(sql), std::move(columns)};
}

}  // namespace vr::sql
