// SQLite takes a name in double quotes that it does not know for a text. A misspelt column would then show
// its own name in every record.
#pragma once
#include <string>

namespace vr::sql {

// The query with backticks, which SQLite never puts around texts, where a column or a condition begins with
// such a name. Elsewhere, and in views, people do write texts in double quotes: state = "open".
std::string withStrictNames(const std::string& query);

}  // namespace vr::sql
