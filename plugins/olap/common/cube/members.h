// The members of one dimension, as a tree in a list: in outline order, each right before its descendants.
#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "plugins/database/common/cells/cell.h"

namespace vr::cube {

using MemberIndex = uint32_t;
inline constexpr MemberIndex kNoMember = UINT32_MAX;

struct Member {
  std::string label;  // What the database has. No sibling has the same, in any letter case.
  std::string name;   // No other member of the cube has it, in any letter case, as name or alias.
  std::string alias;  // The same; it may equal the member's own name. Empty when there is none.
  MemberIndex parent = kNoMember;
  MemberIndex end = 0;  // Behind its last descendant.
  // The member's number in another order: siblings by their aliases, and each member behind its descendants.
  // 0 for all members of a dimension where aliases change no order.
  uint32_t placeByAlias = 0;
  uint16_t generation = 1;
  bool isForStrays = false;  // Only facts without a dimension's row are under it, if there are any.
};

// Finds the member of a key. Numbers and texts that look like them are the same, as columns of both kinds are
// joined.
class MemberKeys {
 public:
  bool add(const cells::Cell&, MemberIndex);  // Answers false when the key is known already.
  // Called once, when all are there: replaces each member by the one that the list has at its place.
  void finish(const std::vector<MemberIndex>& places);
  // kNoMember when the key is unknown.
  MemberIndex find(const cells::Cell& key) const {
    const auto number = uint64_t(key.integer) - uint64_t(first_);
    const bool isPacked = key.kind == cells::CellKind::Decimal && key.scale == 0 && number < packed_.size();
    return isPacked ? packed_[number] : search(key);
  }

 private:
  MemberIndex search(const cells::Cell&) const;

  std::vector<MemberIndex> packed_;  // By number, from `first_` on, where few are missing.
  int64_t first_ = 0;
  std::unordered_map<int64_t, MemberIndex> numbers_;
  std::unordered_map<std::string, MemberIndex> texts_;
};

class Dimension {
 public:
  const Member& operator[](MemberIndex i) const { return members[i]; }
  MemberIndex size() const { return MemberIndex(members.size()); }
  std::string uniqueName(MemberIndex) const;             // \\Region\\Germany\\Köln
  MemberIndex findByUniqueName(std::string_view) const;  // In any letter case; kNoMember when there is none.
  MemberIndex firstChild(MemberIndex i) const { return i + 1 < members[i].end ? i + 1 : kNoMember; }
  MemberIndex nextSibling(MemberIndex i) const {
    const MemberIndex next = members[i].end;
    return next < size() && members[next].parent == members[i].parent ? next : kNoMember;
  }

  std::string name;
  bool isTime = false;
  std::vector<std::string> generationNames;  // "Region", "country", "name"
  std::vector<Member> members;               // The first is the total; but measures are all of generation 1.
  MemberKeys keys;
  MemberIndex strays = kNoMember;  // The leaf for facts whose key is null or has no row.

 private:
  mutable std::unordered_map<std::string, MemberIndex>
      byUniqueName_;  // In lower case; made when first needed.
};

// One level of a dimension's row. What the level does not define is null.
struct LevelCells {
  cells::Cell value, alias, order;
};

// Gathers a dimension's rows, then makes the tree.
class DimensionBuilder {
 public:
  // A level with an order is sorted by that, else by its values; where aliases are shown, by these, unless
  // they belong to numbers or periods. What has no value comes last.
  struct Level {
    std::string name;
    bool isOrdered = false;
  };

  DimensionBuilder(std::string name, bool isTime, std::vector<Level>);
  bool addRow(const cells::Cell& key,
              std::span<const LevelCells>);  // Answers false when another has the key.
  Dimension finish();

 private:
  struct Rank {
    enum Kind : uint8_t { Number, Text, Null } kind = Null;
    double number = 0;
    uint64_t prefix = 0;  // Of the text, as it sorts.
    std::string text;
  };
  struct Node {
    std::string label, alias;
    Rank rank;
    std::optional<Rank> aliasRank;  // Takes its place where aliases are shown.
    uint32_t placeByAlias = 0;
    uint16_t generation = 1;
    bool isForStrays = false;
    std::vector<uint32_t> children;
  };
  static Rank rankOf(const cells::Cell&);
  bool sortsByAlias(size_t level, const Node&) const;
  void sortChildren(Node&, bool byAlias);
  void numberByAlias(uint32_t node, uint32_t& next);
  uint32_t leafOf(std::span<const LevelCells>, bool isForStrays);
  void place(uint32_t node, MemberIndex parent, std::vector<MemberIndex>& places);

  Dimension dimension_;
  std::vector<Level> levels_;
  std::vector<Node> nodes_;
  bool hasAliasOrder_ = false;
  std::unordered_map<std::string, uint32_t> children_;  // By the parent's number and the value.
};

// ---- Names

struct MemberPlace {
  uint32_t dimension = 0;
  MemberIndex member = kNoMember;
  bool operator==(const MemberPlace&) const = default;
};
using MemberNames = std::unordered_map<std::string, MemberPlace>;  // In lower case.

// Gives all members their names and aliases, and answers who has which. A text that several have gets the
// name of the member's parent in front; only one that is alone in the uppermost of their generations keeps it
// as it is.
MemberNames nameMembers(std::vector<Dimension>&);

}  // namespace vr::cube
