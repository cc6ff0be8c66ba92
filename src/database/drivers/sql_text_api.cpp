#include "database/drivers/sql_text_api.h"

#include <algorithm>

namespace vr {
namespace {

struct TextSpan {
  std::string_view open, close;
  SQLTextRole role;
};
// A doubled closing sign needs no rule: it ends one span and begins the next.
constexpr TextSpan kTextSpans[] = {
    {"'", "'", SQLTextRole::Quoted},    {"\"", "\"", SQLTextRole::Quoted}, {"`", "`", SQLTextRole::Quoted},
    {"[", "]", SQLTextRole::Quoted},    {"$$", "$$", SQLTextRole::Quoted}, {"--", "\n", SQLTextRole::Comment},
    {"/*", "*/", SQLTextRole::Comment},
};

std::string aroundBody(const SQLGeneratedParts::Clause& generated, const SQLUserParts::Clause& user) {
  return user.before + (user.replaced ? "" : generated.body) + user.after;
}

bool hasLostItsBody(const SQLGeneratedParts::Clause& generated, const SQLUserParts::Clause& user) {
  return generated.body.empty() && !user.replaced && user.IsEdited();
}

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

std::vector<SQLTextRole> SQLRolesOf(std::string_view text) {
  std::vector<SQLTextRole> roles(text.size(), SQLTextRole::Code);
  for (size_t at = 0; at < text.size();) {
    const auto* span = std::ranges::find_if(
        kTextSpans, [&](const TextSpan& one) { return text.substr(at).starts_with(one.open); });
    if (span == std::end(kTextSpans)) {
      ++at;
      continue;
    }
    const size_t close = text.find(span->close, at + span->open.size());
    const size_t end = close == text.npos ? text.size() : close + span->close.size();
    std::fill(roles.begin() + at, roles.begin() + end, span->role);
    at = end;
  }
  return roles;
}

}  // namespace vr
