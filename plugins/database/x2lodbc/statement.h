// The SQL statement for the query that a document describes (dictionary/query/query_block_api.h).
#pragma once
#include "database/dictionary/query/query_block_api.h"
#include "plugins/database/common/sql/lent_session.h"

namespace vr::sql {

struct Statement {
  std::string text;
  std::vector<std::optional<std::string>>
      values;  // Values of the parameters, $1 and so on. Nothing is a null.

  std::vector<Cell> Parameters() const;  // The cells point to the values.
};

// How the values of filters stand in the text.
enum class FilterValues { AsParameters, AsLiterals };

// Throws Failure for a table or column that the database does not have, and for a word without a meaning.
Statement buildStatement(Connection&, bool isSqlite, const DictQueryBlock&, FilterValues);

// The user's own text. Its escapes, such as {d '2001-03-15'}, are spelled out.
Statement statementOfText(std::string_view text);

}  // namespace vr::sql
