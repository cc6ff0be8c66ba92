// Finding the clauses of a statement that the user may have edited. What is quoted, and a comment, never
// counts as a keyword, a bracket or white space.
#pragma once
#include <functional>
#include <optional>
#include <span>

#include "database/drivers/sql_text_api.h"

namespace vr {

struct SQLNormalizing {
  bool skipLeading = true;
  bool dropTrailing = true;  // Only the last blank goes.
  bool keepCase = true;      // Otherwise all that is not quoted becomes upper case.
};
// Each white space character, and each comment, becomes one blank.
std::string SQLNormalizeWhiteSpace(std::string_view, SQLNormalizing = {});
// Whether they are the same once they are normalised in upper case.
bool SQLStrEqualI(std::string_view, std::string_view);

struct SQLKeywordPlace {
  size_t start, end;
};
// Where the keyword, as "ORDER BY", first stands outside all brackets with something behind it. Its letter
// case does not matter, nor do the blanks in it; beside it may be brackets or quotes instead.
std::optional<SQLKeywordPlace> SQLFindClauseKeyword(std::string_view text, std::string_view keyword);
// The first keyword that no condition and no order of the statement can follow, as LIMIT or UNION.
std::optional<SQLKeywordPlace> SQLFindStatementEnd(std::string_view text);

struct SQLSplitText {
  std::string before, after;
  bool found = false;  // Otherwise `before` is the whole text.
};
enum class SQLOccurrence { First, Last };
// The key counts with its letter case, and not as a piece of a longer word or number. An empty one is
// nowhere.
SQLSplitText SQLSplitAround(std::string_view text, std::string_view key, SQLOccurrence);

// Fills the user's part of a clause with what a statement has around the generated body. Where that body is
// missing it counts as replaced; where the whole clause is, the part is emptied. Also: SQLClauseRef.
class SQLQuery {
 public:
  // The user's and the generated parts must outlive the query.
  SQLQuery(std::string_view text, SQLUserParts&, const SQLGeneratedParts&);

  void SplitFromClause();
  void SplitWhereClause();
  void SplitOrderByClause();

 private:
  SQLUserParts::Clause split(size_t keyword, const SQLGeneratedParts::Clause&) const;

  const std::string text_;
  SQLUserParts& user_;
  const SQLGeneratedParts& generated_;
};

// The expression with a table's new alias wherever the old one stands before a column, as in sales.id and
// "sales"."id", and where the table gets it behind FROM.
std::string SQLWithTableRenamed(std::string_view expression, std::string_view before, std::string_view now);
void SQLRenameTable(SQLUserParts&, std::string_view before, std::string_view now);  // The same for these.

struct SQLColumn {
  std::string table, name;
  bool isOnlyOne = false;  // No other table has a column of this name, which may so stand alone.
};
bool SQLNamesColumn(std::string_view expression, const SQLColumn&);

struct SQLRenamedColumn {
  SQLColumn before;
  std::string now;
};
// The expression with the new names. Columns may take each other's.
std::string SQLWithColumnsRenamed(std::string_view expression, std::span<const SQLRenamedColumn>);
void SQLRenameColumns(SQLUserParts&, std::span<const SQLRenamedColumn>);  // The same for these.

struct SQLNamedTable {
  std::string name;      // as it stands before a column
  std::string location;  // Its last part is the name behind FROM.
  std::function<bool(std::string_view)> hasColumn;
};
// The names of those tables of which an SQL expression takes a column. See DBTablesOfExpression.
std::vector<std::string> SQLTablesNamedIn(std::string_view expression, std::span<const SQLNamedTable>);

}  // namespace vr
