#include "database/drivers/sql_text_api.h"

#include <algorithm>
#include <array>

#include "platform/base/ascii.h"

namespace vr {
namespace {

struct TextSpan {
  std::string_view open, close;
  SQLTextRole role;
};
// A doubled closing sign needs no rule: it ends one span and begins the next.
constexpr TextSpan kTextSpans[] = {
    {"'", "'", SQLTextRole::Quoted}, {"\"", "\"", SQLTextRole::Quoted},  {"`", "`", SQLTextRole::Quoted},
    {"[", "]", SQLTextRole::Quoted}, {"--", "\n", SQLTextRole::Comment}, {"/*", "*/", SQLTextRole::Comment},
};

// The first signs of all spans, and of texts with escapes or a tag. All other bytes are code, and passed over
// quickly.
constexpr auto kFirstSigns = [] {
  std::array<bool, 256> begins{};
  for (const char c : {'E', 'e', '$'}) begins[uint8_t(c)] = true;
  for (const TextSpan& span : kTextSpans) begins[uint8_t(span.open[0])] = true;
  return begins;
}();

// In E'...' a backslash takes the next sign with it, and a doubled quote does not end that rule.
size_t lengthOfEscapedText(std::string_view rest) {
  if (!rest.starts_with("E'") && !rest.starts_with("e'")) return 0;
  for (size_t at = 2; at < rest.size(); ++at) {
    if (rest[at] == '\\' || rest.substr(at).starts_with("''"))
      ++at;
    else if (rest[at] == '\'')
      return at + 1;
  }
  return rest.size();
}

// $tag$...$tag$, where the tag may be empty.
size_t lengthOfTaggedText(std::string_view rest) {
  if (!rest.starts_with('$') || rest.size() < 2 || isAsciiDigit(rest[1])) return 0;
  const size_t last = size_t(std::find_if_not(rest.begin() + 1, rest.end(), SQLContinuesName) - rest.begin());
  if (last == rest.size() || rest[last] != '$') return 0;
  const std::string_view tag = rest.substr(0, last + 1);
  const size_t close = rest.find(tag, tag.size());
  return close == rest.npos ? rest.size() : close + tag.size();
}

// Whether a bracket holds values, as in ARRAY[1, 2] and tags[1]. That of a name follows a blank or a sign.
bool opensValues(std::string_view text, size_t at) {
  constexpr std::string_view kEndsOfValues = ")]\"[";
  return text[at] == '[' && at > 0 &&
         (SQLContinuesName(text[at - 1]) || kEndsOfValues.find(text[at - 1]) != text.npos);
}

// The role and the length of what begins here.
std::pair<SQLTextRole, size_t> spanAt(std::string_view text, size_t at) {
  const std::string_view rest = text.substr(at);
  if (at == 0 || !SQLContinuesName(text[at - 1]))
    if (const size_t length = std::max(lengthOfEscapedText(rest), lengthOfTaggedText(rest)))
      return {SQLTextRole::Quoted, length};
  const auto* span =
      std::ranges::find_if(kTextSpans, [&](const TextSpan& one) { return rest.starts_with(one.open); });
  if (span == std::end(kTextSpans) || opensValues(text, at)) return {SQLTextRole::Code, 1};
  const size_t close = rest.find(span->close, span->open.size());
  return {span->role, close == rest.npos ? rest.size() : close + span->close.size()};
}

std::string aroundBody(const SQLGeneratedParts::Clause& generated, const SQLUserParts::Clause& user) {
  return user.before + (user.replaced ? "" : generated.body) + user.after;
}

bool hasLostItsBody(const SQLGeneratedParts::Clause& generated, const SQLUserParts::Clause& user) {
  return generated.body.empty() && !user.replaced && user.IsEdited();
}

// A condition that always holds takes the place of the lost body, so that the user's "AND ..." stays valid.
std::string conditionText(const SQLGeneratedParts::Clause& generated, const SQLUserParts::Clause& user) {
  return hasLostItsBody(generated, user) ? user.before + "1 = 1" + user.after : aroundBody(generated, user);
}

std::string listText(const SQLGeneratedParts::Clause& generated, const SQLUserParts::Clause& user) {
  if (!hasLostItsBody(generated, user)) return aroundBody(generated, user);
  const std::string before = user.before.substr(0, user.before.find_last_not_of(", ") + 1);
  // What stands before the first comma belonged to the last generated item.
  const std::string after = user.after.substr(std::min(user.after.find(','), user.after.size()));
  return before.empty() && !after.empty() ? after.substr(1) : before + after;
}

}  // namespace

std::string SQLComposeText(const SQLGeneratedParts& generated, const SQLUserParts& user) {
  if (!generated.fullText.empty()) return generated.fullText;
  std::string text = generated.select + generated.afterSelect + generated.from.keyword +
                     aroundBody(generated.from, user.from);
  const auto append = [&](const std::string& keyword, const std::string& clause) {
    if (!clause.empty()) text += keyword + clause;
  };
  append(generated.where.keyword, conditionText(generated.where, user.where));
  append(generated.groupBy.keyword, listText(generated.groupBy, user.groupBy));
  append(generated.orderBy.keyword, listText(generated.orderBy, user.orderBy));
  return text;
}

bool SQLContinuesName(char c) {
  return isAsciiLetter(c) || isAsciiDigit(c) || c == '_' || uint8_t(c) >= 0x80;
}

std::vector<SQLTextRole> SQLRolesOf(std::string_view text) {
  std::vector<SQLTextRole> roles(text.size(), SQLTextRole::Code);
  for (size_t at = 0; at < text.size();) {
    if (!kFirstSigns[uint8_t(text[at])]) {
      ++at;
      continue;
    }
    const auto [role, length] = spanAt(text, at);
    std::fill_n(roles.begin() + at, length, role);
    at += length;
  }
  return roles;
}

}  // namespace vr
