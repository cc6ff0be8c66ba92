/*
 * Keeps the user's edits of a query apart from what the drivers generate, so that both can be
 * joined again when the request changes. For an edit, DBDefSetQueryText reduces the text to one
 * statement, obtains the generated parts without the user's, lets SQLQueryText::ApplyText split
 * the text against them, and then runs the read with the result. If that read fails, the earlier
 * request comes back. DBDefGetQueryText goes the other way and joins the parts into a text.
 */
#include "database/access/server/query_text.h"

#include "database/access/read/read.h"
#include "database/access/server/clause_text.h"
#include "database/access/server/push_down.h"
#include "framework/app/message.h"
#include "text_ids.h"

namespace vr {
namespace {

bool isSameClause(const SQLUserParts::Clause& a, const SQLUserParts::Clause& b) {
  return a.replaced == b.replaced && SQLStrEqualI(a.before, b.before) && SQLStrEqualI(a.after, b.after);
}

// The replaced flag does not count: a clause that was merely taken out has no text of the user's.
bool hasText(const SQLUserParts::Clause& user) {
  return !user.before.empty() || !user.after.empty();
}

// Whether the user has written something that no condition and no order of the report can follow. The
// generated body may stand in brackets of his.
bool endsStatement(const SQLUserParts::Clause& user) {
  // The 0 stands in for the generated body. With "(" before and ")" after, the search sees "( 0 )"
  // and not two halves of a bracket.
  return SQLFindStatementEnd(user.before + " 0 " + user.after).has_value();
}

}  // namespace

// Text in ORDER BY counts only if it ends the statement, as sorting alone does not change which
// records come.
bool SQLChoosesRecords(const SQLUserParts& user) {
  return hasText(user.from) || hasText(user.where) || endsStatement(user.orderBy);
}

// The refusal is filled in at the start, so it has a text after success too; it means something
// only when nothing is returned.
std::optional<std::string> SQLOnlyStatementOf(std::string_view text, std::string& refusal) {
  refusal = resourceText(textId::sqlNotOneQuery);
  std::string normal = SQLNormalizeWhiteSpace(text);
  // The roles are taken from the normalized text, so that they share its indexes. A semicolon
  // inside a literal is not Code and does not end the statement.
  const std::vector<SQLTextRole> roles = SQLRolesOf(normal);
  size_t end = 0;
  while (end < normal.size() && (normal[end] != ';' || roles[end] != SQLTextRole::Code)) end++;
  // Only spaces and further semicolons may follow the first one. "SELECT a FROM t;" is cut at 15,
  // while "SELECT a FROM t; SELECT b FROM t" is refused.
  if (normal.find_first_not_of("; ", end) != normal.npos) return {};
  normal.resize(end);
  if (!SQLFindClauseKeyword(normal, "FROM")) return {};
  const auto groups = SQLFindClauseKeyword(normal, "GROUP BY"), last = SQLFindStatementEnd(normal);
  // What ends the statement may not come after GROUP BY; the refusal then quotes the text from
  // there on.
  if (groups && last && last->start > groups->start) {
    refusal = QMFormatMessage(textId::sqlBadCommand, normal.substr(last->start)).value_or("");
    return {};
  }
  return normal;
}

SQLQueryChange SQLQueryText::ApplyText(std::string_view text) {
  // The splitting below writes into user_, so the old parts are needed to tell what the edit
  // changed.
  const SQLUserParts before = user_;
  if (generated_.fullText.empty() && SQLNormalizeWhiteSpace(text) != SQLNormalizeWhiteSpace(GetText())) {
    SQLQuery query(text, user_, generated_);
    if (orderBy_ == OrderBy::TakenBack) query.SplitOrderByClause();
    query.SplitWhereClause();
    // A selection that did not stand in the text has not been edited, though the user's condition may contain
    // the same words. It would lose them with the next selection.
    if (SQLUserParts::Clause& where = user_.where;
        before.where.replaced && !where.replaced && where.IsEdited())
      where = {true, where.before + SQLNormalizeWhiteSpace(generated_.where.body) + where.after};
    query.SplitFromClause();
  }
  // Read before keepEnd, which may set the same flag without the user having removed the
  // selection.
  const bool whereReplaced = user_.where.replaced;
  // Without an edit keepEnd must not run, or it could mark clauses as replaced and report a
  // change.
  if (user_ != before) keepEnd(text);
  const bool isSame = isSameClause(user_.from, before.from) && isSameClause(user_.where, before.where) &&
                      isSameClause(user_.orderBy, before.orderBy);
  // A selection that the statement did not hold before the edit is applied to the records as they come.
  const bool heldSelection = !generated_.where.body.empty() && !before.where.replaced;
  return {.changed = !isSame, .whereReplaced = whereReplaced && heldSelection};
}

// The report then selects and sorts for itself, among the records that the statement brings.
void SQLQueryText::keepEnd(std::string_view text) {
  const bool endsInFrom = endsStatement(user_.from);
  if (endsInFrom && !SQLFindClauseKeyword(text, "WHERE")) user_.where = {.replaced = true};
  if ((endsInFrom || endsStatement(user_.where)) && !SQLFindClauseKeyword(text, "ORDER BY"))
    user_.orderBy = {.replaced = true};
  // The generated order becomes part of the user's text, and the flag keeps it from being put in a
  // second time.
  if (SQLUserParts::Clause& order = user_.orderBy; !order.replaced && endsStatement(order))
    order = {true, order.before + SQLNormalizeWhiteSpace(generated_.orderBy.body) + order.after};
}

// The user's parts are taken out while the driver writes its query, and put back even when that
// fails.
ErrorCode DBDefGetGeneratedQuery(DBOpenedDatabase& database, SQLGeneratedParts& generated) {
  SQLUserParts user = std::exchange(database.serverRequest.userParts, {});
  const ErrorCode result = DBDefRunRead(database, generated);
  database.serverRequest.userParts = std::move(user);
  return result;
}

ErrorCode DBDefGetQueryText(DBOpenedDatabase& database, std::string& text) {
  SQLGeneratedParts generated;
  if (auto e = DBDefGetGeneratedQuery(database, generated)) return e;
  text = SQLQueryText(generated, database.serverRequest.userParts).GetText();
  return 0;
}

ErrorCode DBDefSetQueryText(DBOpenedDatabase& database, std::string_view text, SQLQueryChange& change) {
  change = {};
  std::string refusal;
  const auto statement = SQLOnlyStatementOf(text, refusal);
  if (!statement) return MapDriverReturnCode(DriverCode::ServerError, refusal, /*show=*/false);
  SQLGeneratedParts generated;
  if (auto e = DBDefGetGeneratedQuery(database, generated)) return e;
  // Without separate generated parts there is nothing to split the edited text against.
  if (generated.select.empty() || !generated.fullText.empty()) return QMSetError(error::notSupported);

  // Both copies must be made before ApplyText, which edits the request in place through user, and
  // before DBDefWithdrawGroups.
  const SQLQueryArguments requestBefore = database.serverRequest;
  const DBPushDown pushedBefore = database.pushDown;
  SQLUserParts& user = database.serverRequest.userParts;
  const SQLQueryChange applied = SQLQueryText(generated, user).ApplyText(*statement);
  // This comes before the read, so that the edited statement is already tried with details in
  // place of groups.
  if (user.where.IsEdited() || user.orderBy.IsEdited()) DBDefWithdrawGroups(database);
  if (auto e = DBDefRunRead(database, generated)) {
    database.serverRequest = requestBefore;
    database.pushDown = pushedBefore;
    return e;
  }
  // Set after the read has succeeded; on every failure the caller sees no change.
  change = applied;
  return 0;
}

}  // namespace vr
