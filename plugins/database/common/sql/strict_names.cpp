#include "plugins/database/common/sql/strict_names.h"

#include <algorithm>
#include <cstdint>
#include <string_view>
#include <utility>
#include <vector>

#include "database/drivers/sql_text_api.h"
#include "platform/base/ascii.h"

namespace vr::sql {
namespace {

// Follows a query up to a name in double quotes, to tell whether a text would make no sense there.
class Place {
 public:
  void pass(char sign) {
    const bool continuesWord = std::exchange(isInWord_, SQLContinuesName(sign)) && isInWord_;
    if (!continuesWord) endWord();
    if (uint8_t(sign) <= ' ') return;
    if (sign == '(') isOfCall_.push_back(!beginsValue());
    if (sign == ')' && !isOfCall_.empty()) isOfCall_.pop_back();
    if (!continuesWord && last_ != "IS") last_.clear();  // IS NOT counts as one word.
    last_ += upperLetter(sign);
  }
  void passQuoted() {
    last_.clear();
    isInWord_ = false;
  }
  // A function, a comparison or a list may well have a text.
  bool wantsColumn() {
    endWord();
    return beginsValue() && (isOfCall_.empty() || !isOfCall_.back());
  }

 private:
  void endWord() {
    if (last_ == "SELECT" && !isOfCall_.empty()) isOfCall_.back() = false;
    if (last_ == "BETWEEN") isInRange_ = true;
    if (last_ == "AND" && std::exchange(isInRange_, false)) last_.clear();
  }
  bool beginsValue() const {
    constexpr std::string_view kBefore[] = {"SELECT", "DISTINCT", "ALL", "WHERE", "AND", "OR", "NOT", "ON",
                                            "BY",     "HAVING",   "(",   ",",     "+",   "-",  "*",   "/"};
    return std::ranges::count(kBefore, last_) > 0;
  }

  std::string last_;            // word or sign, in capitals
  bool isInWord_ = false;       // that is not over yet
  bool isInRange_ = false;      // The next AND leads to the range's end, not to another condition.
  std::vector<bool> isOfCall_;  // Each open bracket: whether it holds arguments, or the list behind IN.
};

}  // namespace

std::string withStrictNames(const std::string& query) {
  const std::vector<SQLTextRole> roles = SQLRolesOf(query);
  std::string strict;
  Place place;
  char end = 0;  // The sign that ends the text or name that has begun.
  bool isColumn = false;
  for (size_t at = 0; at < query.size(); ++at) {
    const char sign = query[at];
    if (roles[at] != SQLTextRole::Quoted) {
      end = 0;
      place.pass(roles[at] == SQLTextRole::Code ? sign : ' ');
      strict += sign;
    } else if (!end) {
      end = sign == '[' ? ']' : sign;
      const char first = query[at + 1];  // "%Y" and "2024-01-31" are texts
      isColumn = sign == '"' && place.wantsColumn() && SQLContinuesName(first) && !isAsciiDigit(first);
      place.passQuoted();
      strict += isColumn ? '`' : sign;
    } else if (!isColumn) {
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
