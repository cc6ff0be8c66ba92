// SQLite takes a name in double quotes that it does not know for a text. A misspelt column would then show
// its own name in every record, or a condition on it would silently choose the wrong ones. No look at the
// query can tell a text from such a mistake: state = "open" and state = "stat" are alike. So what a query
// itself writes in double quotes is always a name, as in standard SQL and on PostgreSQL, and an author who
// means a text is told to write it in single quotes. An exception for places where "people do write texts"
// brings the silent mistakes back, and refuses good queries elsewhere.
#pragma once
#include <string>

namespace vr::sql {

// The query with backticks around these names, which SQLite never takes for texts. Views, whose text is
// stored in the database, may go on having texts in double quotes.
std::string withStrictNames(const std::string& query);

}  // namespace vr::sql
