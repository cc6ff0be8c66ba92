#include "plugins/database/common/sql/strict_names.h"

#include "database/drivers/sql_text_api.h"

namespace vr::sql {

// A name that gets backticks keeps its meaning: a backtick in it is doubled, and a doubled quote becomes one.
std::string withStrictNames(const std::string& query) {
  const std::vector<SQLTextRole> roles = SQLRolesOf(query);
  std::string strict;
  char end = 0;  // The sign that ends the text or name that has begun.
  for (size_t at = 0; at < query.size(); ++at) {
    const char sign = query[at];
    if (roles[at] != SQLTextRole::Quoted) {
      end = 0;
      strict += sign;
    } else if (!end) {
      end = sign == '[' ? ']' : sign;
      strict += sign == '"' ? '`' : sign;
    } else if (end != '"') {
      if (sign == end) end = 0;
      strict += sign;
    } else if (sign != '"') {
      strict.append(sign == '`' ? 2 : 1, sign);
    } else if (query[at + 1] == '"') {
      strict += query[++at];
    } else {
      end = 0;
      strict += '`';
    }
  }
  return strict;
}

}  // namespace vr::sql
