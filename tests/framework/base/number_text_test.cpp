/*
 * Checks how numbers become text and text becomes numbers, with a fixed point and with the user's
 * separator. Reading comes in two kinds: the strict one refuses a text with anything left over,
 * the lenient one takes the digits it finds first.
 */
#include "framework/base/number_text.h"

#include <cmath>

#include "support/region.h"

using namespace vr;

TEST_CASE("Whole numbers are padded from the left") {
  // The sign counts towards the width and stands before zeros but after spaces. The width is a
  // minimum, so 1234 is not cut to 2.
  struct {
    int64_t value;
    bool zeros;
    int width;
    const char* text;
  } cases[] = {{7, true, 3, "007"},   {7, false, 3, "  7"},   {65535, false, 0, "65535"},
               {-7, true, 4, "-007"}, {-7, false, 4, "  -7"}, {1234, true, 2, "1234"}};
  for (auto& c : cases) CHECK(formatPadded(c.value, c.zeros, c.width) == c.text);
}

TEST_CASE("Fixed decimals keep 15 significant digits") {
  // The text never has a sign; that comes back in negative. Without units the value is in
  // hundredths, so 250 gives 2.5. A value rounded away entirely gives a bare 0, a true 0 keeps its
  // decimals.
  struct {
    double value;
    int decimals;
    bool inUnits;
    const char* text;
  } cases[] = {
      {12.5, 2, true, "12.50"},
      {-2.5, 1, true, "2.5"},
      {250, 1, false, "2.5"},
      {0.05, 1, true, "0.1"},
      {0.006, 2, true, "0.01"},
      {0.004, 2, true, "0"},  // nothing is left
      {0, 2, true, "0.00"},
      {0, 0, true, "0"},
      {0.5, 0, true, "1"},
      {2.5, 0, true, "3"},  // halves go up, not to the even digit
      {99.996, 2, true, "100.00"},
      {0.00125, 6, true, "0.001250"},
      {0.1, 20, true, "0.10000000000000000000"},
      {123456789012345678.0, 0, true, "123456789012346000"},
      {9999999999999998.0, 1, true, "10000000000000000.0"},
      {-INFINITY, 2, true, "inf"},
  };
  for (auto& c : cases) {
    bool negative = false;
    CHECK(QMString::FormatDouble(c.value, negative, c.decimals, c.inUnits) == c.text);
    CHECK(negative == (c.value < 0));
  }
}

TEST_CASE("Numbers are read strictly") {
  struct {
    const char* text;
    std::optional<double> value;
  } cases[] = {{"  -12.5", -12.5}, {"\u00A0.5", 0.5}, {"5.", 5},  {"-.5", -0.5}, {"12.5 ", {}},
               {".", {}},          {"", {}},          {"-", {}},  {"- 1", {}},   {"--1", {}},
               {"1-", {}},         {"1.2.3", {}},     {"+1", {}}, {"1e3", {}},   {"1,5", {}}};
  for (auto& c : cases) {
    CAPTURE(c.text);
    CHECK(QMParseNumber(c.text) == c.value);
  }
  // Too large for a double is no number, while too small is simply 0.
  CHECK_FALSE(QMParseNumber(std::string(400, '9')));
  CHECK(QMParseNumber("-0." + std::string(400, '0') + "1") == 0);
}

TEST_CASE("A text's first digits are its whole number") {
  struct {
    const char* text;
    // Reading stops at the first character that does not fit, one sign is allowed, and a number
    // out of range stops at the limit.
    int32_t value;
  } cases[] = {{" 12ab", 12}, {"+7", 7}, {"-7.9", -7}, {"+-7", 0}, {"", 0}, {"-99999999999", INT32_MIN}};
  for (auto& c : cases) CHECK(QMAtoi(c.text) == c.value);
}

TEST_CASE("The user's decimal separator is written and read") {
  UserRegion german("de_DE");
  CHECK(QMFormatNumber(1.5, 2, true) == "1,50");
  // Without fixed decimals the 2 counts significant digits, so 1234.5 needs an exponent.
  CHECK(QMFormatNumber(1234.5, 2, false) == "1,2e+03");
  CHECK(QMFormatNumber(15, 5, false) == "15");
  // Sign, 309 digits, separator and 200 decimals make 511 characters, so nothing is cut off.
  CHECK(QMFormatNumber(-1e308, 200, true).size() == 511);
  CHECK(formatNumber(1.5, 2, true) == "1.50");
  CHECK(QMParseNumberLocale("1,5") == 1.5);
  CHECK_FALSE(QMParseNumberLocale("1.5"));
}
