// One member, or several that belong together, of a cube's dimension, as reports store it.
#pragma once
#include <cstdint>
#include <string>

namespace vr {

// What a selection means by the member that it names.
namespace olapCode {
enum : uint16_t {
  Member = 0,
  Children = 4,  // without the member itself
  MemberAndChildren,
  Descendants,
  MemberAndDescendants,
  FirstOtherCode = 1024,  // Codes from here on are no single member.
  Generation = 1026,      // the name is the generation's
  Level,                  // the name is the level's
  TimeSeries,             // the name is that of the series, and of a member in brackets
  FirstRelation = 2048,
  ChildrenAtGeneration,  // the member's descendants in the generation below it
  DescendantsAtGeneration,
  AncestorAtGeneration,
};
}  // namespace olapCode

struct OlapMember {
  std::string name;
  uint16_t code = olapCode::Member;
  uint16_t level = 0;  // the generation in which it lies, from 1
  bool operator==(const OlapMember&) const = default;
};

}  // namespace vr
