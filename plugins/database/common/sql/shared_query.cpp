#include "plugins/database/common/sql/shared_query.h"

#include <algorithm>
#include <charconv>
#include <string_view>

#include "database/drivers/sql_text_api.h"

namespace vr::sql {

using namespace cells;

namespace {

bool isOneOf(char sign, std::string_view signs) {
  return std::ranges::find(signs, sign) != signs.end();
}

// The length of the text or whole number that begins here; 0 where none does, or something else follows it,
// such as the rest of 'it''s'.
size_t readComparedValue(std::string_view rest, Cell& value) {
  size_t length = 0;
  int64_t number = 0;
  if (const size_t end = rest.find('\'', 1); rest[0] == '\'' && end != rest.npos) {
    length = end + 1;
    value = Cell::text(rest.substr(1, end - 1));
  } else if (const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), number);
             error == std::errc()) {
    length = size_t(end - rest.data());
    value = Cell::decimal(number);
  }
  return length == rest.size() || isOneOf(rest[length], " ),") ? length : 0;
}

bool beginsQuery(std::string_view rest) {
  return std::ranges::equal(rest.substr(0, 6), std::string_view("select"), {},
                            [](char letter) { return char(letter | ' '); });
}

}  // namespace

SharedQuery::SharedQuery(const std::string& query) {
  constexpr size_t kMostValues = 100;  // A longer list hardly comes again.
  const std::vector<SQLTextRole> roles = SQLRolesOf(query);
  char before = 0;  // The last sign of the code, but for blanks.
  for (size_t at = 0; at < query.size();) {
    const bool isCode = roles[at] == SQLTextRole::Code;
    const bool hasParameters = isCode && isOneOf(query[at], "?:@$");
    // A column without a name is called by its text, as in (SELECT n = 'x' FROM t).
    const bool hasInnerQuery = isCode && at > 0 && beginsQuery(std::string_view(query).substr(at));
    if (hasParameters || hasInnerQuery || values.size() == kMostValues) {
      text = query;  // Such a query stays as it is.
      values.clear();
      return;
    }
    Cell value;
    if (const size_t length =
            isOneOf(before, "=<>") ? readComparedValue(std::string_view(query).substr(at), value) : 0) {
      text += '?';
      values.push_back(value);
      before = 0;
      at += length;
      continue;
    }
    if (!isCode)
      before = 0;
    else if (query[at] != ' ')
      before = query[at];
    text += query[at++];
  }
}

}  // namespace vr::sql
