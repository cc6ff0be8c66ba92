/*
 * Checks how texts and numbers are converted on their way into and out of dialog fields. Quoting
 * and twips are plain calls, while the field tests create a kValues dialog first, because those
 * functions read and write the control kReal or report to the user. A rejected number shows up in
 * two ways here: CheckNumericField returns false and puts in a fallback, the range checks show a
 * message and throw.
 */
#include "framework/dialogs/dialog.h"
#include "framework/dialogs/number_fields.h"
#include "framework/dialogs/quoted_string.h"
#include "framework/dialogs/test_dialogs.h"
#include "support/test_pch.h"

using namespace vr;
using namespace test_dialogs;

TEST_CASE("quoting and back") {
  const QuotedStringCodec codec('\'');
  // A quote inside is doubled and one is added at each end, so two quotes become 2 * 2 + 2 = 6.
  const std::pair<std::string, std::string> cases[] = {
      {"", "''"}, {"a'b", "'a''b'"}, {"''", "''''''"}, {"Größe", "'Größe'"}};
  for (auto& [plain, quoted] : cases) {
    CHECK(codec.QuoteString(plain) == quoted);
    CHECK(codec.UnquoteString(quoted) == plain);
    // A second quoted text follows, so the search must stop at the first closing quote that is not
    // doubled: 6 for 'a''b'.
    CHECK(codec.FindQuotedEnd(quoted + ";'x'") == quoted.size());
  }
  CHECK(codec.CountQuoteChars("'a''") == 3);
  CHECK(codec.UnquoteString("'a'b'") == "a'b");
  // At least an opening and a separate closing quote are required; a single quote cannot serve as
  // both.
  for (auto* text : {"", "'", "'a", "a'"}) CHECK_FALSE(codec.UnquoteString(text));
}

TEST_CASE("a list of assignments is walked up to the first that is none") {
  const QuotedStringCodec codec('\'');
  // Values keep their quotes, and the semicolon may be missing. In the fourth row the last two
  // quotes count as a doubled one, so the value never closes.
  const std::pair<std::string_view, std::string> cases[] = {
      {"a='1';b='x;''y'''", "a '1' b 'x;''y''' "},
      {"a='1'b='';", "a '1' b '' "},
      {"a='1';b=2", "a '1' "},
      {"a='open''", ""},
      {"'no name'", ""},
  };
  for (auto& [list, wanted] : cases) {
    std::string found;
    for (auto one = codec.ParseQuotedAssignment(list); one; one = codec.ParseQuotedAssignment(one->next))
      found += std::string(one->name) + " " + std::string(one->value) + " ";
    CHECK(found == wanted);
  }
}

TEST_CASE("an edit that holds no plain number gets its fallback") {
  use();
  QMDialog d(kValues);
  REQUIRE(d.Create(nullptr));
  // An empty field and a lone point pass; a sign, a second point, a space, a comma or a letter
  // does not.
  const std::pair<std::string, bool> cases[] = {{"", true},       {"12.5", true},       {".", true},
                                                {"-1", false},    {"1.2.", false},      {"1 ", false},
                                                {"1,000", false}, {"123456789x", false}};
  for (auto& [text, numeric] : cases) {
    CAPTURE(text);
    d.GetDlgItem(kReal)->SetWindowText(text);
    CHECK(CheckNumericField(d, kReal, "7") == numeric);
    CHECK(d.GetDlgItem(kReal)->GetWindowText() == (numeric ? text : "7"));
  }
}

TEST_CASE("a float is shown with three decimals or three digits, and loses nothing unless it is typed anew") {
  use();
  QMDialog d(kValues);
  REQUIRE(d.Create(nullptr));
  CDataExchange load{d, false}, save{d, true};
  // Fixed means three decimals. Otherwise 12.345 is cut to 12.3, yet 1234.5 keeps its fraction.
  const std::tuple<float, bool, std::string> cases[] = {
      {2.5f, true, "2.500"},    {2.5f, false, "2.5"},       {0.0004f, false, "0"},
      {12.345f, false, "12.3"}, {1234.5f, false, "1234.5"}, {-20000.f, false, "-20000"}};
  for (auto& [first, fixed, shown] : cases) {
    float value = first;
    DDXFloat(load, kReal, value, fixed);
    CHECK(d.GetDlgItem(kReal)->GetWindowText() == shown);
    DDXFloat(save, kReal, value, fixed);
    // Saving an untouched field must not read back the rounded text: 12.345 is shown as 12.3 and
    // still has to return as 12.345.
    CHECK(value == first);
    d.GetDlgItem(kReal)->SetWindowText("7.25");
    DDXFloat(save, kReal, value, fixed);
    CHECK(value == 7.25f);
  }
}

TEST_CASE("a range names bounds that it accepts") {
  use();
  QMDialog d(kValues);
  REQUIRE(d.Create(nullptr));
  CDataExchange save{d, true};
  // The answer is prepared first, since the check shows its message before it throws. Bounds
  // rounded to 1.12 or 1000 would name values outside the range.
  DialogScript::answer("between 1.125 and 999.5.", IDOK);
  CHECK_THROWS_AS(DDVMinMaxFloat(save, 1000, 1.125f, 999.5f), CUserException);
  DialogScript::answer("between 0.57 and 138.89.", IDOK);
  CHECK_THROWS_AS(DDVMinMaxDouble(save, 0, 0.57, 138.89), CUserException);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("twips in inches and centimetres") {
  CHECK(UnitsToTwips(2.54, 1) == 1440);
  CHECK(UnitsToTwips(1, kUnitInches) == 1440);
  CHECK(UnitsToTwips(-0.25, kUnitInches) == -360);
  // Too large a result is clamped instead of overflowing.
  CHECK(UnitsToTwips(1e30, kUnitInches) == INT32_MAX);
  CHECK(TwipsToUnits(720, kUnitInches) == doctest::Approx(0.5));
  // Units 0 and 1 both act as centimetres. 567 twips each fits both checks: 1134 / 567 = 2, and
  // 2.54 * 567 = 1440.18 gives 1440.
  CHECK(TwipsToUnits(1134, 0) == doctest::Approx(2));
}
