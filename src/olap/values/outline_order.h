// Cross-tabs whose groups are members of a cube show them in the order of the cube's outline.
//
//   Jan  Feb  Mar  Quarter 1  Apr  ...  Total
//
// A member stands behind those below it. Where a group holds both, their sum would count the same data twice:
// so its total adds up only the highest members. If there is one, the total repeats it, and is hidden unless
// it names indented rows.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/grids/axis.h"

namespace vr {

// The members of a dimension, under the names that the cross-tab shows.
class MemberOutline {
 public:
  static constexpr uint32_t kNone = UINT32_MAX;
  struct Member {
    std::string name;
    uint32_t parent;  // its place; kNone for a top member
  };

  // Siblings are added in their order, and after their parent. Answers the new member's place.
  uint32_t Add(std::string name, uint32_t parent);
  const Member& At(uint32_t place) const { return members_[place]; }
  std::optional<uint32_t> Find(std::string_view name) const;  // the first of that name

 private:
  std::vector<Member> members_;
  std::unordered_map<std::string, uint32_t> places_;
};

class OutlineOfGroups {
 public:
  // Null for groups that keep their order.
  virtual const MemberOutline* Find(Axis, size_t group) = 0;

 protected:
  ~OutlineOfGroups() = default;
};

}  // namespace vr
