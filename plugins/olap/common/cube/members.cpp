/*
 * Turns the rows of a dimension into a tree, kept as a list in outline order, and names the
 * members of all dimensions. DimensionBuilder gathers the rows as numbered nodes, and MemberKeys
 * holds these node numbers until finish() has sorted the tree and swaps them for places in the
 * list. So all rows must be added before finish(), which moves the dimension out and leaves the
 * builder used up. nameMembers() takes the dimensions together, because they share one map of
 * names.
 */
#include "plugins/olap/common/cube/members.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <unordered_set>

#include "framework/app/message.h"
#include "framework/base/text.h"
#include "plugins/olap/common/cube/definition.h"
#include "text_ids.h"

namespace vr::cube {

using cells::Cell;
using cells::CellKind;

namespace {

constexpr std::string_view kPathSeparator = "\\\\";
constexpr uint64_t kPlacesForKey = 4;  // Keys are packed when at least one place of so many is taken.
// 2 to the power of 53.
constexpr double kMostExactInteger = 9007199254740992.0;

// The whole number that a key stands for, or nothing. A decimal loses its zeros behind the point:
// 1200 with scale 2 gives 12, but 1250 with scale 2 stops at 125 and stays a text key.
std::optional<int64_t> integerOf(const Cell& key) {
  int64_t number = key.integer;
  switch (key.kind) {
    case CellKind::Boolean: return number;
    case CellKind::Decimal:
      for (int scale = key.scale; scale > 0; --scale, number /= 10)
        if (number % 10 != 0) return {};
      return number;
    case CellKind::Real:
      // Beyond this limit a double can't tell neighbouring integers apart. NaN fails the second
      // test, as it equals nothing.
      if (std::abs(key.real) > kMostExactInteger || key.real != std::floor(key.real)) return {};
      return int64_t(key.real);
    case CellKind::Text: {
      const auto [end, fault] =
          std::from_chars(key.bytes.data(), key.bytes.data() + key.bytes.size(), number);
      // Only the plain spelling counts as a number: "7" does, while "007" and "7a" give another
      // text when written back and remain texts.
      if (fault != std::errc() || std::to_string(number) != key.bytes) return {};
      return number;
    }
    default: return {};
  }
}

std::string textOfCell(const Cell& cell) {
  cells::CellTextRoom room;
  return std::string(cells::textOf(cell, room));
}

// The same text for all that is equal where columns of different types are joined: 1.5 and 1.50, or a date
// and its midnight.
std::string textOfKey(Cell key) {
  // `sizeof` counts the closing zero, so only texts of 12 characters or more are parsed. A bare
  // date of 10 stays as it is.
  if (key.kind == CellKind::Text && key.bytes.size() > sizeof "2024-02-29" && key.bytes[4] == '-')
    key = cells::parseMoment(key.bytes).value_or(key);
  if (key.kind == CellKind::Timestamp && key.integer == 0) key = Cell::date(key.day);
  for (; key.kind == CellKind::Decimal && key.scale > 0 && key.integer % 10 == 0; --key.scale)
    key.integer /= 10;
  return textOfCell(key);
}

// The first text of "Name", "Name 2", "Name 3" and so on that the function takes.
template <class Take>
void numberUntil(std::string& text, Take take) {
  const std::string base = text;
  // The bare text is tried first. `take` both tests and claims, so it must not be called again for
  // the text it has accepted.
  for (int n = 2; !take(text); ++n) text = base + ' ' + std::to_string(n);
}

}  // namespace

// ---- Keys

bool MemberKeys::add(const Cell& key, MemberIndex member) {
  if (key.kind == CellKind::Null) return true;  // No fact can have it.
  // A known key keeps its first member, as emplace() replaces nothing.
  if (const auto number = integerOf(key)) return numbers_.emplace(*number, member).second;
  return texts_.emplace(textOfKey(key), member).second;
}

// Until this call the members are node numbers, which index `places`. Calling it twice would
// translate them twice.
void MemberKeys::finish(const std::vector<MemberIndex>& places) {
  for (auto& [text, member] : texts_) member = places[member];
  if (numbers_.empty()) return;
  int64_t first = INT64_MAX, last = INT64_MIN;
  for (auto& [number, member] : numbers_) {
    member = places[member];
    first = std::min(first, number);
    last = std::max(last, number);
  }
  // Unsigned, because the distance between two int64_t values may not fit into an int64_t.
  const uint64_t span = uint64_t(last) - uint64_t(first);
  // Keys 10, 11 and 17 have a span of 7, and 7 / 4 = 1 is less than 3, so they are packed into 8
  // places. Keys 10, 20 and 30 have a span of 20, and 5 is not less than 3, so they stay in the
  // map alone.
  if (span / kPlacesForKey >= numbers_.size()) return;
  first_ = first;
  packed_.assign(span + 1, kNoMember);
  for (const auto& [number, member] : numbers_) packed_[uint64_t(number) - uint64_t(first)] = member;
}

// Serves what find() can't answer from the packed list, such as a text "7" or a real 7.0. That is
// why `numbers_` stays filled after packing.
MemberIndex MemberKeys::search(const Cell& key) const {
  if (key.kind == CellKind::Null) return kNoMember;
  if (const auto number = integerOf(key)) {
    const auto found = numbers_.find(*number);
    return found == numbers_.end() ? kNoMember : found->second;
  }
  const auto found = texts_.find(textOfKey(key));
  return found == texts_.end() ? kNoMember : found->second;
}

// ---- The tree

std::string Dimension::uniqueName(MemberIndex i) const {
  std::string path;
  for (; i != kNoMember; i = members[i].parent)
    path.insert(0, std::string(kPathSeparator) + members[i].label);
  return path;
}

// The map is made from the labels at the first search, so later changes to labels or members would
// not show in it.
MemberIndex Dimension::findByUniqueName(std::string_view path) const {
  if (byUniqueName_.empty()) {
    decltype(byUniqueName_) all;  // There may be no memory for some. A part would count as the whole.
    for (MemberIndex i = 0; i < size(); ++i) all.emplace(lowerText(uniqueName(i)), i);
    byUniqueName_ = std::move(all);
  }
  const auto found = byUniqueName_.find(lowerText(path));
  return found == byUniqueName_.end() ? kNoMember : found->second;
}

DimensionBuilder::DimensionBuilder(std::string name, bool isTime, std::vector<Level> levels)
    : levels_(std::move(levels)) {
  dimension_.name = std::move(name);
  dimension_.isTime = isTime;
  dimension_.generationNames.push_back(dimension_.name);
  for (const Level& level : levels_) dimension_.generationNames.push_back(nameOf(level.name));
  // Node 0 is the total, from which leafOf() starts each row. Its generation is 1, so generation g
  // has its name at g - 1 in `generationNames`.
  nodes_.push_back({.label = dimension_.name});
}

// The kinds are declared in the order in which they sort: numbers, then texts, then nulls.
DimensionBuilder::Rank DimensionBuilder::rankOf(const Cell& cell) {
  if (cell.kind == CellKind::Null) return {};
  if (cell.kind != CellKind::Text)
    if (const auto number = cells::movePoint(cell, 0)) return {.kind = Rank::Number, .number = *number};
  std::string text = textOfCell(cell);
  return {.kind = Rank::Text, .prefix = QMStrSortPrefix(text), .text = std::move(text)};
}

// "2024-03" stays before "2024-04", whatever the months are called.
bool DimensionBuilder::sortsByAlias(size_t level, const Node& node) const {
  // Numbers and nulls are left out, so an alias can't move a member without a value away from the
  // end.
  return !levels_[level].isOrdered && !dimension_.isTime && node.rank.kind == Rank::Text;
}

void DimensionBuilder::sortChildren(Node& parent, bool byAlias) {
  const auto rankOfNode = [&](uint32_t node) -> const Rank& {
    return byAlias && nodes_[node].aliasRank ? *nodes_[node].aliasRank : nodes_[node].rank;
  };
  // Fields that a kind doesn't use are equal on both sides, so each step decides only where it
  // applies. The prefix spares most full comparisons of texts, and the label settles ties.
  std::ranges::sort(parent.children, [&](uint32_t first, uint32_t second) {
    const Rank &a = rankOfNode(first), &b = rankOfNode(second);
    if (a.kind != b.kind) return a.kind < b.kind;
    if (a.number != b.number) return a.number < b.number;
    if (a.prefix != b.prefix) return a.prefix < b.prefix;
    if (const int order = QMStrCmp(a.text, b.text)) return order < 0;
    return nodes_[first].label < nodes_[second].label;
  });
}

// Counts from the leaves up: a total with the leaves A and B gives A 0, B 1 and the total 2. It
// must run before place(), which copies the numbers and sorts the children anew.
void DimensionBuilder::numberByAlias(uint32_t node, uint32_t& next) {
  sortChildren(nodes_[node], /*byAlias=*/true);
  for (const uint32_t child : nodes_[node].children) numberByAlias(child, next);
  nodes_[node].placeByAlias = next++;
}

// Walks from the total down one level per cell, and makes the nodes that are missing. An empty row
// ends at the total itself.
uint32_t DimensionBuilder::leafOf(std::span<const LevelCells> row, bool isForStrays) {
  uint32_t node = 0;
  for (size_t level = 0; level < row.size(); ++level) {
    const auto& [value, alias, order] = row[level];
    const bool isNull = value.kind == CellKind::Null;
    std::string text = isNull ? std::string() : textOfCell(value);
    // The sign tells a null from an empty text.
    const auto [known, isNew] =
        children_.emplace(std::to_string(node) + (isNull ? '-' : '=') + text, uint32_t(nodes_.size()));
    if (isNew) {
      nodes_[node].children.push_back(known->second);
      nodes_.push_back({.label = nameOf(text.empty() ? resourceText(cubeText::noValue) : text),
                        .rank = rankOf(levels_[level].isOrdered ? order : value),
                        .generation = uint16_t(level + 2),  // The total has generation 1.
                        .isForStrays = isForStrays});
    }
    node = known->second;
    // The first alias that isn't empty stays; those of later rows are ignored.
    if (!nodes_[node].alias.empty() || alias.kind == CellKind::Null) continue;
    nodes_[node].alias = nameOf(textOfCell(alias));
    if (!sortsByAlias(level, nodes_[node])) continue;
    nodes_[node].aliasRank = rankOf(alias);
    hasAliasOrder_ = true;
  }
  return node;
}

bool DimensionBuilder::addRow(const Cell& key, std::span<const LevelCells> row) {
  // The leaf is made before the key is checked, so a row whose key is known already still adds its
  // members.
  return dimension_.keys.add(key, leafOf(row, /*isForStrays=*/false));
}

// Writes a node and then its subtree to the list. If the total has A with two leaves, and then B,
// the places are 0 for the total, 1 for A, 2 and 3 for the leaves and 4 for B; A ends at 4, the
// total at 5.
void DimensionBuilder::place(uint32_t node, MemberIndex parent, std::vector<MemberIndex>& places) {
  const MemberIndex own = places[node] = dimension_.size();
  Node& made = nodes_[node];
  dimension_.members.push_back({.label = std::move(made.label),
                                .alias = std::move(made.alias),
                                .parent = parent,
                                .placeByAlias = made.placeByAlias,
                                .generation = made.generation,
                                .isForStrays = made.isForStrays});
  sortChildren(made, /*byAlias=*/false);
  std::unordered_set<std::string> labels;
  for (const uint32_t child : made.children) {
    // Nodes are told apart by letter case, but labels must not be: of "Bonn" and "BONN" under one
    // parent, the later in order gets " 2" behind it.
    numberUntil(nodes_[child].label,
                [&](const std::string& label) { return labels.insert(lowerText(label)).second; });
    place(child, own, places);
  }
  dimension_.members[own].end = dimension_.size();
}

Dimension DimensionBuilder::finish() {
  // Comes after all rows, so only nodes that no row has made are marked as strays. If a row had
  // nulls in all levels, its leaf is shared and stays unmarked.
  const uint32_t strays = leafOf(std::vector<LevelCells>(levels_.size()), /*isForStrays=*/true);
  if (uint32_t next = 0; hasAliasOrder_) numberByAlias(0, next);
  std::vector<MemberIndex> places(nodes_.size());
  place(0, kNoMember, places);
  dimension_.strays = places[strays];
  dimension_.keys.finish(places);
  return std::move(dimension_);
}

// ---- Names

namespace {

// Makes the names, or the aliases, of all members unique. A name is made of the label, an alias of itself.
class MemberNaming {
 public:
  MemberNaming(std::vector<Dimension>& dimensions, MemberNames& names)
      : dimensions_(dimensions), names_(names) {}

  void giveNames() { give(&Member::label, &Member::name); }
  void giveAliases() { give(&Member::alias, &Member::alias); }

 private:
  struct Use {
    uint16_t generation = 0;
    uint32_t count = 0;  // In that generation, which is the uppermost.
  };

  // Counts the uses of each text first, then hands texts out. With "Q1" under both 2023 and 2024
  // the count is 2, so neither keeps it, and they become "2023 Q1" and "2024 Q1".
  void give(std::string Member::*wanted, std::string Member::*given) {
    std::unordered_map<std::string, Use> uses;
    forEach([&](MemberPlace, Member& member) {
      Use& use = uses[lowerText(member.*wanted)];
      // A use in a higher generation starts the count again, so uses further down don't keep the
      // upper member from having the text.
      if (use.count == 0 || member.generation < use.generation) use = {member.generation, 0};
      if (member.generation == use.generation) ++use.count;
    });
    // These wait until all plain texts are claimed. Otherwise a composed name could take a text
    // that a later member would keep.
    std::vector<MemberPlace> others;
    forEach([&](MemberPlace place, Member& member) {
      const std::string& text = member.*wanted;
      if (text.empty()) return;
      const Use& use = uses[lowerText(text)];
      if (use.count == 1 && use.generation == member.generation && claim(text, place))
        member.*given = text;
      else
        others.push_back(place);
    });
    for (const MemberPlace place : others) {  // A parent comes before its children.
      Dimension& dimension = dimensions_[place.dimension];
      Member& member = dimension.members[place.member];
      std::string text = dimension.name;
      if (member.parent != kNoMember) {
        const Member& parent = dimension[member.parent];
        // A parent without an alias lends its name, which is there because names are given before
        // aliases.
        text = (parent.*given).empty() ? parent.name : parent.*given;
      }
      text += ' ' + member.*wanted;
      numberUntil(text, [&](const std::string& name) { return claim(name, place); });
      member.*given = std::move(text);
    }
  }

  template <class Act>
  void forEach(Act act) {
    for (uint32_t d = 0; d < dimensions_.size(); ++d)
      for (MemberIndex i = 0; i < dimensions_[d].size(); ++i)
        act(MemberPlace{d, i}, dimensions_[d].members[i]);
  }
  bool claim(const std::string& name, MemberPlace place) {
    // Also true if the member itself holds the text already, so an alias may equal its own name.
    return names_.emplace(lowerText(name), place).first->second == place;
  }

  std::vector<Dimension>& dimensions_;
  MemberNames& names_;
};

}  // namespace

MemberNames nameMembers(std::vector<Dimension>& dimensions) {
  MemberNames names;
  MemberNaming naming(dimensions, names);
  naming.giveNames();
  naming.giveAliases();
  return names;
}

}  // namespace vr::cube
