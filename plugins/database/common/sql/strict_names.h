// SQLite takes a name in double quotes that it does not know for a text. A misspelt column would then show
// its own name in every record.
#pragma once
#include <string>

namespace vr::sql {

// The query with backticks around these names, which SQLite never takes for texts. A view may still have such
// texts.
std::string withStrictNames(const std::string& query);

}  // namespace vr::sql
