// "Show SQL Query": the statement of a report's query, in which the user may change FROM, WHERE and ORDER BY.
#pragma once
#include <optional>

#include "database/access/server/query_text.h"

namespace vr {

class CWnd;

struct SQLQueryEditing {
  bool allowed = true;
  SQLQueryText::OrderBy orderBy = SQLQueryText::OrderBy::TakenBack;
};
// Takes the user's changes into his parts, and answers what has changed. Reset removes all of them and counts
// as a change if there were any. Nothing: the user has cancelled.
std::optional<SQLQueryChange> EditSQLQuery(CWnd* parent, const SQLGeneratedParts&, SQLUserParts&,
                                           SQLQueryEditing = {});

}  // namespace vr
