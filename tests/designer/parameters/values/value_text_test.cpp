/*
 * Checks the conversion between parameter values and their texts: which texts count as values of a
 * type, how they are normalized, and how they are read back under different regions. The region
 * tests write a value as text, read that text again and expect the same bytes, then do the same
 * with a form that people type. A UserIn object sets the region and has to exist before a value is
 * written or read. Hints for the user and the trimming of mask placeholders are checked on their
 * own.
 */
#include "designer/parameters/values/value_text.h"

#include "framework/base/date.h"
#include "report/fields/pick_list_order.h"
#include "support/test_pch.h"
#include "support/user_in.h"

using namespace vr;

namespace {

struct SwissUser : UserIn {  // writes 12,50 but 12.50 CHF
  SwissUser() : UserIn("fr_CH") {}
};

}  // namespace

TEST_CASE("Texts that are values of a parameter's type") {
  const struct {
    FieldType type;
    const char* text;
    // The types differ in strictness: "1-2" is no Number but passes as Currency, a trailing minus
    // is taken but a trailing plus is not, and a DateTime may be a date alone.
    bool isValue;
  } cases[] = {
      {FieldType::Number, "1,234.5", true},
      {FieldType::Number, "(12)", true},
      {FieldType::Number, "12-", true},
      {FieldType::Number, "+3", true},
      {FieldType::Number, "3+", false},
      {FieldType::Number, "1.2.3", false},
      {FieldType::Number, "1-2", false},
      {FieldType::Number, "(12", false},
      {FieldType::Number, "12)", false},
      {FieldType::Number, "-", false},
      {FieldType::Number, "", false},
      {FieldType::Number, "$5", false},
      {FieldType::Int16s, "-5", true},
      {FieldType::Currency, "$(1,234.50)", true},
      {FieldType::Currency, "1-2", true},
      {FieldType::Currency, "$(5", false},
      {FieldType::Boolean, "true", true},
      {FieldType::Boolean, "False", true},
      {FieldType::Boolean, "1", false},
      {FieldType::Date, "2/29/2000", true},
      {FieldType::Date, "2/29/2001", false},
      {FieldType::Time, "12:30:00", true},
      {FieldType::Time, "noon", false},
      {FieldType::DateTime, "2/29/2000 12:30:00", true},
      {FieldType::DateTime, "2/29/2000", true},
      {FieldType::DateTime, "2/30/2000", false},
      {FieldType::String, "", true},
      {FieldType::Blob, "x", false},
  };
  for (auto& c : cases) {
    CAPTURE(int(c.type));
    CAPTURE(c.text);
    CHECK(IsValidParameterValueText(c.type, c.text) == c.isValue);
  }
}

TEST_CASE("A value's text is written as values are shown for entry") {
  const struct {
    FieldType type;
    const char *text, *normal;  // null: it is no value, and stays
  } cases[] = {
      {FieldType::Number, " 1234.125 ", "1,234.125"}, {FieldType::Number, "abc", nullptr},
      {FieldType::Currency, "$(5)", "-5.00"},         {FieldType::Boolean, "TRUE", "True"},
      {FieldType::Date, "2/9/2000", "2/9/2000"},      {FieldType::String, "  as it is ", "  as it is "},
  };
  for (auto& c : cases) {
    CAPTURE(c.text);
    // The function rewrites its argument, so each case works on a copy.
    std::string text = c.text;
    CHECK(NormalizeParameterValueText(c.type, text) == (c.normal != nullptr));
    // A refused text must come back unchanged, not half converted.
    CHECK(text == (c.normal ? c.normal : c.text));
  }
}

// As the fixture, SwissUser is built before the body runs, so its region already holds when the
// amount is written.
TEST_CASE_FIXTURE(SwissUser, "A currency amount is read as it is shown, not as money is formatted") {
  // Amounts are held multiplied by kNumberScale, and so the expected bytes need the same factor.
  const ValueBytes amount = ValueBytes::Of(1234.5 * kNumberScale);
  const std::string shown = ParameterValueText(FieldType::Currency, amount);
  // Only the end is compared, which leaves open what separates the thousands in this region.
  CHECK(shown.ends_with("234,50"));
  CHECK(IsValidParameterValueText(FieldType::Currency, shown));
  // The first text has a decimal comma and the second a decimal point with the currency behind it;
  // both must give the same amount.
  for (const std::string& text : {shown, std::string("1234.50 CHF")}) {
    CAPTURE(text);
    // It starts as false, so that the check below proves the reader has set it.
    bool isValue = false;
    CHECK(ReadParameterValueText(FieldType::Currency, text, isValue) == amount);
    CHECK(isValue);
  }
}

TEST_CASE("Values are read in the form that the user's region gives them, and as people type them") {
  const DateTime moment{QMDateToDayNumber(2001, 3, 15), QMTimeToSeconds(14, 5, 30)};
  const ValueBytes amount = ValueBytes::Of(-1234.5 * kNumberScale);
  const struct {
    const char* region;
    FieldType type;
    ValueBytes value;
    const char* typed;
  } cases[] = {
      {"fr_FR", FieldType::Number, amount, "-1 234,5"},  // a narrow blank is shown, which no keyboard has
      {"de_CH", FieldType::Currency, amount, "CHF -1234.5"},
      {"da_DK", FieldType::Currency, amount, "-1234,5 kr."},
      {"hu_HU", FieldType::Date, ValueBytes::Of(moment.day), "2001.3.15"},
      {"hr_HR", FieldType::Date, ValueBytes::Of(moment.day), "15.3.2001"},
      {"hr_HR", FieldType::DateTime, ValueBytes::Of(moment), "15.3.2001 14:05:30"},
      {"bg_BG", FieldType::DateTime, ValueBytes::Of(moment), "15.3.2001 14:05:30"},
  };
  for (const auto& c : cases) {
    // The region changes with each case, and the object must live through the whole inner loop,
    // where values are both written and read.
    const UserIn user(c.region);
    // First the text that the code itself writes, then the typed one; both have to give the same
    // value.
    for (const std::string& text : {ParameterValueText(c.type, c.value), std::string(c.typed)}) {
      CAPTURE(text);
      CHECK(IsValidParameterValueText(c.type, text));
      bool isValue = false;
      CHECK(ReadParameterValueText(c.type, text, isValue) == c.value);
      CHECK(isValue);
    }
  }
}

TEST_CASE("Users are told which form a type expects") {
  CHECK(ExpectedValueText(FieldType::Number) == "Please enter a number.");
  CHECK(ExpectedValueText(FieldType::Boolean) == "Please enter a boolean value, \"True\" or \"False\".");
  CHECK(ExpectedValueText(FieldType::Date) == "Please enter a date value.\nFor example: \"M/D/YYYY\".");
  // A type that takes no typed value has no hint, and the result is empty.
  CHECK(ExpectedValueText(FieldType::Blob) == "");
}

TEST_CASE("Placeholders go from both ends of a text") {
  const std::pair<std::string, const char*> cases[] = {
      {"__12_3__", "12_3"}, {"___", ""}, {"", ""}, {"a", "a"}};
  // The pair is copied, because trimming works in place and the table is const. Underscores
  // between other characters stay: "__12_3__" becomes "12_3".
  for (auto [text, trimmed] : cases) {
    TrimMaskPlaceholders(text);
    CHECK(text == trimmed);
  }
}
