// A cube as an OLAP server shows it: each dimension is one tree, whose top member has its name. So the
// measures, which the cube has side by side, stand below a member of generation 1 here. All leaves of a
// dimension lie equally deep, on level 0.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "plugins/olap/common/cube/cube.h"

namespace vr::olap_server {

using cube::kNoMember;
using cube::MemberIndex;
using cube::MemberPlace;  // With kNoMember, the member above all measures.

// What a column shows in one row: a member, or several whose values are taken together.
struct ShownMember {
  std::string name, alias;           // The alias is never empty.
  std::vector<MemberIndex> members;  // None for the member above the measures.
  MemberIndex last = kNoMember;      // The last one of them,
  uint16_t generation = 1;           // and the deepest generation that is the same for all of them.
};

class Outline {
 public:
  explicit Outline(std::shared_ptr<cube::Cube> cube) : cube_(std::move(cube)) {}
  cube::Cube& cube() const { return *cube_; }

  // By name or alias, in any letter case. A variable of the cube stands for its member.
  std::optional<MemberPlace> find(std::string_view name) const;
  std::optional<uint32_t> findDimension(std::string_view name) const;

  const std::string& name(MemberPlace) const;
  const std::string& alias(MemberPlace) const;  // The name where it has none.
  uint16_t generation(MemberPlace) const;
  uint16_t level(MemberPlace place) const {
    return uint16_t(generationCount(place.dimension) - generation(place));
  }
  uint16_t generationCount(uint32_t dimension) const;
  // The member above; a top member has none.
  std::optional<MemberPlace> parent(MemberPlace) const;
  std::optional<MemberPlace> ancestor(MemberPlace, uint16_t generation) const;
  bool hasChildren(MemberPlace place) const { return level(place) > 0; }
  std::vector<MemberPlace> children(MemberPlace) const;
  // A member and its descendants in outline order, each before its own descendants.
  std::vector<MemberPlace> withDescendants(MemberPlace) const;
  std::vector<MemberPlace> members(uint32_t dimension) const {
    return withDescendants({dimension, isFlat(dimension) ? kNoMember : 0});
  }

  // "Gen2,Region" and "Lev0,Region". Levels are listed from the leaves up.
  std::vector<std::string> generationNames(uint32_t dimension) const;
  std::vector<std::string> levelNames(uint32_t dimension) const;
  // The members of a generation or a level, by its name. Throws Failure when there is none.
  std::vector<MemberPlace> membersNamed(uint32_t dimension, std::string_view generationOrLevel) const;

  // What a selection of the report means (olap_member_api.h), in outline order. Relations lead into
  // `generation`. Throws Failure for a name that the dimension does not have.
  std::vector<MemberPlace> selected(uint32_t dimension, std::string_view name, uint16_t code,
                                    uint16_t generation) const;
  ShownMember shown(MemberPlace) const;
  // The members of a series up to one of them: "Y-T-D(2024 March)".
  ShownMember seriesToDate(uint32_t dimension, std::string_view text) const;

 private:
  const cube::Dimension& dimension(uint32_t i) const { return cube_->dimensions()[i]; }
  bool isFlat(uint32_t dimension) const { return dimension == cube_->measures(); }
  [[noreturn]] void failOnMember(uint32_t dimension, std::string_view name) const;

  std::shared_ptr<cube::Cube> cube_;
};

}  // namespace vr::olap_server
