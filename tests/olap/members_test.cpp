/*
 * Checks, case by case, the ordered list of generations that coveredGenerations derives from a
 * selected member and the depth of its dimension.
 */
#include "olap/members.h"

#include <doctest/doctest.h>

using namespace vr;

TEST_CASE("a selection covers the generations that a cross-tab needs, in this order") {
  struct Case {
    OlapMember member;
    // Caps the result: a member at 5 in a dimension that is 3 deep is taken at 3, which gives 3,
    // 2, 1.
    uint16_t deepest;
    // The comparison is sensitive to order, and the unknown code 99 gives an empty list.
    std::vector<uint16_t> generations;
  };
  const Case cases[] = {
      {{"m", olapCode::Member, 3}, 4, {3, 2, 1}},
      {{"m", olapCode::Children, 2}, 3, {3, 2, 1}},
      {{"m", olapCode::Children, 3}, 3, {3, 2, 1}},  // its children would lie deeper than the dimension
      {{"m", olapCode::MemberAndChildren, 2}, 4, {2, 3, 1}},
      {{"m", olapCode::Descendants, 2}, 4, {3, 4, 2, 1}},
      {{"m", olapCode::MemberAndDescendants, 1}, 3, {1, 2, 3}},
      {{"Month", olapCode::Generation, 3}, 3, {3, 2, 1}},
      {{"Leaves", olapCode::Level, 2}, 3, {2, 1}},
      {{"Q-T-D(May)", olapCode::TimeSeries, 1}, 3, {1}},
      {{"m", olapCode::Member, 5}, 3, {3, 2, 1}},  // a dimension that has become flatter
      {{"m", 99, 2}, 3, {}},
  };
  for (const Case& c : cases) {
    CAPTURE(c.member.code);
    CAPTURE(c.member.level);
    CHECK(coveredGenerations(c.member, c.deepest) == c.generations);
  }
}
