/*
 * Checks how a range of values becomes the ticks of an axis, and how numbers become the texts
 * beside them. Both tests are tables: the ticks of each scale are joined into one line and
 * compared with the expected line, and each number is formatted and compared with its text. The
 * step between ticks links the two, as an automatic format takes its decimals from it.
 */
#include "plugins/chart/qztsdk80/scale.h"

#include <charconv>

#include "plugins/chart/qztsdk80/numbers.h"
#include "support/test_pch.h"

using namespace vr;
using namespace vr::chartEngine;

namespace {

// Writes the ticks as floats: 3 times .2 is 0.6000000000000001 as a double, but its shortest text
// as a float is 0.6. These texts are short enough for 32 characters.
std::string textOfTicks(const Scale& scale) {
  std::string text;
  for (double tick : scale.ticks()) {
    char digits[32];
    (text += text.empty() ? "" : " ").append(digits, std::to_chars(digits, digits + 32, float(tick)).ptr);
  }
  return text;
}

}  // namespace

TEST_CASE("ticks stand at 1, 2 or 5 times a power of ten") {
  const Extent none;
  struct Case {
    Extent values;
    ScaleWishes wishes;
    const char* ticks;
  };
  // For 3 to 87 a step of 10 would need nine divisions, so at most five lead to 20, and at most
  // one leads to 100. Equal values, or none, still get a range with some length.
  const Case cases[] = {
      {{3, 87}, {.mostDivisions = 5}, "0 20 40 60 80 100"},
      {{3, 87}, {.mostDivisions = 1}, "0 100"},
      {{-5, 12}, {.mostDivisions = 5}, "-5 0 5 10 15"},
      {{-8, -3}, {.mostDivisions = 5}, "-8 -6 -4 -2 0"},
      {{91, 97}, {.includesZero = false, .mostDivisions = 4}, "90 92 94 96 98"},
      {{2e-9, 9e-9}, {.mostDivisions = 5}, "0 2e-09 4e-09 6e-09 8e-09 1e-08"},
      {{7, 7}, {.mostDivisions = 4}, "0 2 4 6 8"},
      {{7, 7}, {.includesZero = false, .mostDivisions = 4}, "6 6.5 7 7.5 8"},
      {{0, 0}, {.mostDivisions = 5}, "0 0.2 0.4 0.6 0.8 1"},
      {none, {.mostDivisions = 2}, "0 0.5 1"},
      // Manual ranges and divisions are kept; only the ticks within a manual range are round.
      {{3, 87}, {.range = Extent{15, 62}, .mostDivisions = 5}, "20 30 40 50 60"},
      {{3, 87}, {.range = Extent{15, 65}, .divisions = 2}, "15 40 65"},
      {{3, 87}, {.divisions = 3}, "0 50 100 150"},
      {{3, 87}, {.range = Extent{9, 9}, .mostDivisions = 2}, "0 50 100"},  // That is no range.
  };
  for (const Case& c : cases) {
    CAPTURE(c.values.low);
    CAPTURE(c.values.high);
    CHECK(textOfTicks(makeScale(c.values, c.wishes)) == c.ticks);
  }
  // Minor ticks lie between the major ones, here 0 and 10, and leave those out.
  CHECK(makeScale({0, 10}, {.mostDivisions = 1}).minorTicks() == std::vector<double>{2, 4, 6, 8});
}

TEST_CASE("numbers are written as their format has it") {
  auto format = [](ChartNumberKind kind, int32_t decimals, double divisor = 0, const char* suffix = "") {
    ChartNumberFormat f;
    initNumberFormat(f);
    f.kind = kind;
    // Sets both counts of decimals, so one argument serves currencies and the other kinds alike.
    f.decimals = f.currencyDecimals = decimals;
    f.divisor = divisor;
    std::strcpy(f.suffix, suffix);
    return f;
  };
  using enum ChartNumberKind;
  struct Case {
    double value;
    ChartNumberFormat format;
    double step;
    const char* text;
  };
  // Exact halves lose their half here: 2.5 million becomes $2M and 12.5 thousand 12K. With the
  // automatic kind a step of .25 gives .5 two decimals, and a step of 20 gives 100 none.
  const Case cases[] = {
      {1234567.891, format(Number, 2), 0, "1,234,567.89"},
      {-1234.5, format(Number, 0), 0, "-1,234"},
      {-.001, format(Number, 1), 0, "0.0"},  // What rounds to 0 has no sign.
      {.256, format(Percent, 1), 0, "25.6%"},
      {-1234.5, format(Currency, 2), 0, "($1,234.50)"},
      {2500000, format(Currency, 0, 1e6, "M"), 0, "$2M"},
      {12500, format(Number, 0, 1000, "K"), 0, "12K"},
      {.5, format(Automatic, 0), .25, "0.50"},
      {100, format(Automatic, 0), 20, "100"},
      {1.0625, format(Automatic, 0), 0, "1.0625"},
      {2e15, format(Automatic, 0), 1e15, "2E+15"},
      {-1.5e-9, format(Automatic, 0), 0, "-1.5E-09"},
  };
  for (const Case& c : cases) CHECK(formatNumber(c.value, c.format, c.step) == c.text);
}
