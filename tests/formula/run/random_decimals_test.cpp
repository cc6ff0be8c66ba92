// Random arithmetic with decimal numbers. Whole numbers of their last place tell what a person gets.
#include "support/formula_outcome.h"
#include "support/seeds.h"
#include "together/chance.h"

using namespace vr;

// "1.790" for 1790 and 3 places.
static std::string decimalText(int64_t units, size_t places) {
  std::string digits = std::to_string(units);
  // Zeros go in front until there is one digit more than places, so a digit stands before the
  // point: 5 with 3 places becomes "0005" and then "0.005".
  if (digits.size() <= places) digits.insert(0, places + 1 - digits.size(), '0');
  return places ? digits.insert(digits.size() - places, 1, '.') : digits;
}

TEST_CASE("Formulas that compute with decimal numbers find the number that a person gets") {
  forEachSeed(seedsUpTo(2000), [](uint32_t seed) {
    Chance chance(seed);
    const size_t places = chance.below(6);
    // None of them can be 0, so the division below is defined. The largest product, 200000 * 999,
    // is far within 64 bits.
    const int64_t a = 1 + chance.below(200'000), b = 1 + chance.below(200'000), times = 1 + chance.below(999);
    const auto text = [&](int64_t units) {
      return decimalText(units, places);
    };
    const std::string factor = std::to_string(times);
    // A whole factor keeps the number of places, so no expected text needs rounding. With 3
    // places, 1790 and a factor of 3 give "1.790 * 3" and "5.370", and the division leads back.
    const std::pair<std::string, std::string> equal[] = {{text(a) + " + " + text(b), text(a + b)},
                                                         {text(a + b) + " - " + text(b), text(a)},
                                                         {text(a) + " * " + factor, text(a * times)},
                                                         {text(a * times) + " / " + factor, text(a)}};
    for (const auto& [computed, number] : equal) {
      TestHost host;
      const std::string formula = computed + " = " + number + " and not (" + computed + " < " + number + ")";
      CAPTURE(formula);
      CHECK(outcomeOf(host.addFormula(formula)) == "true");
    }
  });
}
