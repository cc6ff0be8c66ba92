/*
 * Checks that moving a decimal point gives the double nearest to the decimal result.
 */
#include "framework/base/decimal.h"

#include <cmath>

#include "support/test_pch.h"

using namespace vr;

TEST_CASE("The point of a decimal number is moved without rounding") {
  // A plain 0.29 * 100 gives 28.999999999999996, which would be cut to 28; the comparison here is
  // exact, so even the last bit counts.
  const struct {
    double number;
    int places;
    double moved;
  } cases[] = {
      {0.29, 2, 29},
      {-1.15, 2, -115},
      {0.297, 2, 29.7},
      {0.0007, 2, 0.07},
      {123456789.123, 2, 12345678912.3},
      {29, -2, 0.29},
      {1e300, 2, 1e302},
      {1e307, 2, HUGE_VAL},
  };
  for (auto& c : cases) CHECK(movePoint(c.number, c.places) == c.moved);

  for (int cents = 0; cents <= 100000; ++cents)
    if (toHundredths(cents / 100.0) != cents) FAIL(cents);
}
