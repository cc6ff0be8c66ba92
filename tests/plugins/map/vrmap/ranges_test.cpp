/*
 * Checks that values are divided into ranges by each method, that the bounds come out round, and
 * that each value lies within the range rangeOf gives it. Ranges adjoin, so n ranges are compared
 * as n + 1 bounds.
 */
#include "plugins/map/vrmap/ranges.h"

#include "support/test_pch.h"

namespace vr::maps {

using enum mapControl::RangeMethod;

// With StandardDeviation, the values 0, 0, 0, 8 have the mean 2, which becomes the inner bound.
TEST_CASE("Values are divided into ranges with short bounds") {
  struct {
    mapControl::RangeMethod method;
    size_t count;
    std::vector<double> values, bounds;
  } const cases[] = {
      {EqualWidth, 4, {0, 13, 47, 100}, {0, 25, 50, 75, 100}},
      {EqualWidth, 2, {12.34, 19.87}, {12.3, 16, 20}},
      {EqualWidth, 3, {-10, 0, 20}, {-10, 0, 10, 20}},
      {AnyMethod, 2, {0, 10}, {0, 5, 10}},
      {EqualCount, 3, {1, 2, 3, 4, 100, 1000}, {0, 3, 100, 1000}},
      {EqualCount, 5, {7, 8}, {7, 7, 7, 8, 8, 8}},  // more ranges than values: some are empty
      {NaturalBreaks, 3, {1, 2, 3, 50, 51, 52, 97, 98, 99}, {0, 50, 97, 100}},
      {NaturalBreaks, 5, {3, 3, 9}, {3, 9, 9}},  // no more ranges than different values
      {StandardDeviation, 2, {0, 0, 0, 8}, {0, 2, 8}},
      {EqualWidth, 5, {42, 42, 42}, {42, 42}},  // all in one range
      {EqualWidth, 5, {}, {0, 0}},
      {EqualWidth, 2, {1e15, 3e15}, {1e15, 2e15, 3e15}},
      {EqualWidth, 2, {1e-9, 3e-9}, {1e-9, 2e-9, 3e-9}},
  };
  for (const auto& c : cases) {
    const RangeBounds ranges(c.values, c.method, c.count);
    CAPTURE(c.method);
    CAPTURE(c.values);
    std::vector<double> bounds = {ranges.low(0)};
    for (size_t i = 0; i < ranges.count(); ++i) bounds.push_back(ranges.high(i));
    REQUIRE(bounds.size() == c.bounds.size());
    for (size_t i = 0; i < bounds.size(); ++i) CHECK(bounds[i] == doctest::Approx(c.bounds[i]));
    // Holds for values that lie on a bound between two ranges, whichever of the two they are put
    // in.
    for (double v : c.values) {
      const size_t range = ranges.rangeOf(v);
      CHECK(ranges.low(range) <= v);
      CHECK(ranges.high(range) >= v);
    }
  }
}

TEST_CASE("Empty ranges can be left out") {
  RangeBounds ranges({0, 1, 99, 100}, EqualWidth, 10);
  CHECK(ranges.count() == 10);
  // Ten ranges of width 10 hold values only in the first and the last. Dropping the other eight
  // renumbers the rest, so 99 moves from range 9 to range 1.
  ranges.dropEmpty();
  REQUIRE(ranges.count() == 2);
  CHECK(ranges.valuesIn(0) == 2);
  CHECK(ranges.valuesIn(1) == 2);
  CHECK(ranges.rangeOf(1) == 0);
  CHECK(ranges.rangeOf(99) == 1);
}

}  // namespace vr::maps
