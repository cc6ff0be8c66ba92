// The statement of a report's query as one text, and the user's changes to it.
#pragma once
#include "database/access/opened_database.h"

namespace vr {

struct SQLQueryChange {
  bool changed = false;        // The user's parts differ in more than their letter case.
  bool whereReplaced = false;  // The report's selection no longer reaches the server.
};

// The statement without the ";" that may end it. Nothing, and why, when something follows that, or when it
// has no FROM: of such a text no clause could be taken, and the user's earlier changes would go. Nor can a
// HAVING or LIMIT behind GROUP BY hold, since the report then groups for itself.
std::optional<std::string> SQLOnlyStatementOf(std::string_view text, std::string& refusal);

// Whether the user has written conditions, tables or a limit, and so wants other records than the report.
bool SQLChoosesRecords(const SQLUserParts&);

// The text of a query as the user sees and edits it. The generated and the user's parts must outlive it.
class SQLQueryText {
 public:
  // Whether ApplyText takes over what the text has in ORDER BY, or leaves the user's part as it was. Only
  // tests leave it.
  enum class OrderBy { TakenBack, Kept };
  SQLQueryText(const SQLGeneratedParts& generated, SQLUserParts& user, OrderBy orderBy = OrderBy::TakenBack)
      : generated_(generated), user_(user), orderBy_(orderBy) {}

  std::string GetText() const { return SQLComposeText(generated_, user_); }  // Also: BuildText.
  // Takes what an edited text has in FROM, WHERE and ORDER BY besides the generated bodies into the user's
  // parts. A statement that has only its full text cannot be edited.
  SQLQueryChange ApplyText(std::string_view text);

 private:
  // No clause that the report would add later comes behind a LIMIT or a UNION, say.
  void keepEnd(std::string_view text);

  const SQLGeneratedParts& generated_;
  SQLUserParts& user_;
  const OrderBy orderBy_;
};

// ---- The query of the next read. Nothing is executed. During a read these answer
// error::databaseAlreadyRead.

// What the user's parts go around. The driver is not shown those, so that a text that it refuses can still be
// mended.
ErrorCode DBDefGetGeneratedQuery(DBOpenedDatabase&, SQLGeneratedParts&);
// The text is empty when no server drives the read.
ErrorCode DBDefGetQueryText(DBOpenedDatabase&, std::string& text);
// A text with a second statement, and one that the server refuses, answer error::sqlServerError; a read
// without an editable query, error::notSupported. After a failure nothing has changed. With an edited WHERE
// or ORDER BY the report has to group for itself, and so details come.
ErrorCode DBDefSetQueryText(DBOpenedDatabase&, std::string_view text, SQLQueryChange&);

}  // namespace vr
