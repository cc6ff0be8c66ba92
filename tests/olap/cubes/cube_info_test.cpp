/*
 * Checks by a table of pairs when two connection strings count as the same.
 */
#include "olap/cubes/cube_info.h"

#include <doctest/doctest.h>

using namespace vr;

// Values are compared without regard to letter case. A pair that only one side has makes a
// difference even when empty, except for the user, and for a password in the first string.
TEST_CASE("Connection strings agree whatever their order, user and letter case") {
  const struct {
    const char *own, *other;
    bool same;
  } cases[] = {
      {"A=\"1\";B=\"x\"", "B=\"X\";A=\"1\"", true},
      {"A=\"1\"", "A=\"1\";USR=\"anna\"", true},
      {"A=\"1\"", "A=\"2\"", false},
      {"A=\"1\"", "A=\"1\";B=\"\"", false},
      {"A=\"1\"", "a=\"1\"", false},  // keys are taken as they are
      {"A=\"1\";PassWord=\"s\"", "A=\"1\"", true},
      {"A=\"1\"", "A=\"1\";PASSWORD=\"s\"", false},
      {"A=\"1\";rest", "A=\"1\";other", true},  // no pairs
  };
  for (const auto& [own, other, same] : cases) {
    INFO(own, " and ", other);
    CHECK(RDOlapCubeInfo::SameConnectionString(own, other) == same);
  }
}
