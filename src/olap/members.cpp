#include "olap/members.h"

#include <algorithm>

namespace vr {
namespace {

constexpr int kAll = 0xFFFF;

// The generations that a selection with this code needs besides the member's own.
struct CodeCover {
  uint16_t code;   // an olapCode
  bool selfFirst;  // before those below the member, else after them
  int below;       // how many generations
  bool above;      // all generations above the member
};
constexpr CodeCover kCodeCovers[] = {
    {olapCode::Member, true, 0, true},
    {olapCode::Children, false, 1, true},
    {olapCode::MemberAndChildren, true, 1, true},
    {olapCode::Descendants, false, kAll, true},
    {olapCode::MemberAndDescendants, true, kAll, true},
    {olapCode::Generation, true, 0, true},
    {olapCode::Level, true, 0, true},
    {olapCode::TimeSeries, true, 0, false},  // It sums up members up to one of them, and lies below none.
};

}  // namespace

std::vector<uint16_t> coveredGenerations(const OlapMember& member, uint16_t deepest) {
  std::vector<uint16_t> generations;
  const auto cover = std::ranges::find(kCodeCovers, member.code, &CodeCover::code);
  if (cover == std::end(kCodeCovers)) return generations;
  const auto add = [&](int generation) {
    if (generation > 0 && generation <= deepest) generations.push_back(uint16_t(generation));
  };
  const int own = member.level;
  if (cover->selfFirst) add(own);
  for (int g = own + 1; g <= std::min<int>(own + cover->below, deepest); ++g) add(g);
  if (!cover->selfFirst) add(own);
  if (cover->above)
    for (int g = std::min<int>(own - 1, deepest); g > 0; --g) add(g);
  return generations;
}

}  // namespace vr
