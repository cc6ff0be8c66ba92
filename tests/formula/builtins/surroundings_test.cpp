// What the tables of cases cannot show: messages, regions, and functions that ask the host.
#include "formula/builtins/business_calendar.h"
#include "support/formula_outcome.h"
#include "support/region.h"

using namespace vr;

namespace {

using Cases = std::initializer_list<std::pair<const char*, const char*>>;

void check(TestHost& host, Cases cases) {
  for (auto [text, expected] : cases) {
    CAPTURE(text);
    CHECK(outcomeOf(host.addFormula(text)) == expected);
  }
}

int32_t march(int day) {
  return QMDateToDayNumber(2001, 3, day);
}

// Thursday the 15th to Tuesday the 20th, closed at the weekend.
struct BusinessHost : TestHost {
  const RDBusinessCalendar* GetBusinessCalendar() override { return &calendar; }
  ErrorCode CreateSpecialVarField(int32_t kind, FLField*& field) override {
    field = &printDate;
    return kind == 0 ? failure : error::notSupported;
  }
  RDBusinessCalendar calendar{march(15), {true, true, false, false, true, true}};
  TestField& printDate = addField("print date", FLRunValue::Date(march(15)));
  ErrorCode failure;
};

struct GridHost : TestHost {
  std::optional<FieldType> GetObjectValueType(RDReportObject*, std::string_view) override { return type; }
  DSDataValue* FindNamedItem(const FLNamedValues* grid, std::string_view name) override {
    const auto found = std::ranges::find(*grid, name, &FLNamedValue::name);
    return found == grid->end() ? nullptr : found->value;
  }
  TestFormula& addFormat(std::string text) {
    TestFormula& formula = addFormula(std::move(text), FLSyntax::Vantrel, FLFormulaKind::Format);
    formula.type = FieldType::Number;
    formula.formattedField = &shown;
    return formula;
  }
  TestField& shown = addField("shown", FieldType::Currency);
  std::optional<FieldType> type = FieldType::Date;
};

}  // namespace

TEST_CASE("A message names the function, and the first wrong argument in the order of its tests") {
  TestHost host;
  check(host, {
                  {"FV(0.1, 0, 1, 1, 2)", "Argument #5 of 'FV' is out of range."},
                  {"PV(0.1, 0, 1)", "Argument #2 of 'PV' is out of range."},
                  {"IPmt(0.1, 0, 0, 1)", "Argument #2 of 'IPmt' is out of range."},
                  {"PPmt(0.1, 1, 0, 1)", "Argument #3 of 'PPmt' is out of range."},
                  {"PPmt(0.1, 0, 0, 1, 0, 2)", "Argument #6 of 'PPmt' is out of range."},
                  {"NPer(0.1, 1, 1, 0, -1)", "Argument #5 of 'NPer' is out of range."},
                  {"Rate(0, 1, 1)", "Argument #1 of 'Rate' is out of range."},
                  {"DDB(-1, -1, 0, 0)", "Argument #1 of 'DDB' is out of range."},
                  {"DDB(1, -1, 0, 0)", "Argument #2 of 'DDB' is out of range."},
                  {"DDB(1, 2, 1, 2, 0)", "Argument #5 of 'DDB' is out of range."},
                  {"SYD(1, 1, 1, 0)", "Argument #4 of 'SYD' is out of range."},
                  {"SYD(1, 1, 1, 2)", "A combination of the arguments of 'SYD' is out of range."},
                  {"MIRR([0], 1, 1)",
                   "The 'values' array argument of 'MIRR' must have both positive and negative entries."},
                  {"DateAdd('x', 1, Today)", "Argument #1 of 'DateAdd' is out of range."},
                  {"DateDiff('x', Today, Today, 8)", "Argument #4 of 'DateDiff' is out of range."},
                  {"DatePart('x', Today, 8, 1)", "Argument #3 of 'DatePart' is out of range."},
                  {"Weekday(Today, -1)", "Argument #2 of 'Weekday/DayOfWeek' is out of range."},
                  {"WeekdayName(0, true, 8)", "Argument #3 of 'WeekdayName' is out of range."},
                  {"InStrRev('a', 'a', -2)", "Argument #3 of 'InStrRev' is out of range."},
                  {"Replace('a', 'a', 'b', 0, -2)", "Argument #5 of 'Replace' is out of range."},
              });
}

TEST_CASE("Texts of fields may be longer than those that formulas make") {
  TestHost host;
  host.addField("commas", FLRunValue::String(std::string(2000, ','), "x"));
  host.addField("digits", FLRunValue::String(std::string(400, '9')));
  check(host, {
                  {"Right(UpperCase({commas}), 2)", ",X"},
                  {"Replace({commas}, ',', '')", "x"},
                  {"UBound(Split({commas}, ','))", "The formula is too complex. Try simplifying it."},
                  {"Val({digits})", "Numeric overflow."},
              });
}

TEST_CASE("Names and the rules of weeks follow the region") {
  const UserRegion german("de_DE");
  TestHost host;
  check(host, {
                  {"MonthName(3) + ' ' + WeekdayName(1, false, vrUseSystem)", "März Montag"},
                  {"DatePart('ww', Date(2005, 1, 2), vrUseSystem, vrUseSystem)", "53"},
                  {"Month(CDate('1.2.2001'))", "2"},
              });
}

TEST_CASE("A picture names the month as it stands beside a day") {
  const UserRegion polish("pl_PL");
  TestHost host;
  check(host, {
                  {"ToText(Date(2001, 3, 4), 'dd MMMM yyyy')", "04 marca 2001"},
                  {"ToText(Date(2001, 3, 4), 'MMMM yyyy')", "marzec 2001"},
              });
}

TEST_CASE("Arrays of texts are compared as the evaluation says") {
  TestHost host;
  host.caseSensitive = false;
  check(host, {{"DistinctCount(['a', 'A', 'b'])", "2"}, {"Maximum(['b', 'B'])", "b"}});
}

TEST_CASE("Business days are those of the report's calendar") {
  constexpr const char* kOutside = "The date is out of the business calendar's range.";
  BusinessHost host;
  check(host, {
                  {"IsBusinessDay(Date(2001, 3, 16))", "true"},
                  {"IsBusinessDay(Date(2001, 3, 17))", "false"},
                  {"IsBusinessDay(Date(0, 0, 0))", "false"},
                  {"IsBusinessDay(Date(2001, 3, 14))", kOutside},
                  {"IsBusinessDay(Date(2001, 3, 21))", kOutside},
                  {"Day(NextNBusinessDays(1)[1])", "15"},
                  {"Day(NextNBusinessDays(4)[3])", "19"},
                  {"UBound(NextNBusinessDays(5))", kOutside},
                  {"UBound(NextNBusinessDays(0))", "The number of days is out of range."},
              });
  CHECK(host.calendar.GetBusinessDays(march(18), -5) == std::vector{march(16), march(15)});

  host.printDate.set({});  // then today, which is later
  check(host, {{"UBound(NextNBusinessDays(1))", "Business calendar function failed."}});
  host.failure = error::memoryFull;
  check(host, {{"UBound(NextNBusinessDays(1))", "Memory full."}});
}

TEST_CASE("A format's formula gets its default attribute") {
  GridHost host;
  TestFormula& formula = host.addFormat("DefaultAttribute + 1");
  CHECK(outcomeOf(formula, {.defaultAttribute = FLRunValue::Number(200)}) == "3");
  CHECK(formula.compiled.properties.UsesDefaultAttribute);
  CHECK(outcomeOf(formula) == "null");  // and not the value before
  CHECK(outcomeOf(formula, {.defaultAttribute = FLRunValue::String("2")}) == "null");
}

TEST_CASE("A format's formula gets the value of its field") {
  GridHost host;
  TestFormula& formula = host.addFormat("Sgn(CurrentFieldValue)");
  TestValue value(FieldType::Currency, FLRunValue::Currency(-250)), null;
  CHECK(outcomeOf(formula, {.currentFieldValue = &value}) == "-1");
  CHECK(outcomeOf(formula, {.currentFieldValue = &null}) == "null");
  CHECK(outcomeOf(formula) == "null");
  value.failure = error::memoryFull;
  CHECK(outcomeOf(formula, {.currentFieldValue = &value}) == "Memory full.");
}

TEST_CASE("A format's formula gets the values of its grid's rows and columns") {
  GridHost host;
  TestFormula& formula = host.addFormat("Day(GridRowColumnValue('due'))");
  TestValue due(FieldType::Date, FLRunValue::Date(march(20)));
  const FLNamedValues grid{{"due", &due}}, other{{"paid", &due}};
  CHECK(outcomeOf(formula, {.grid = &grid}) == "20");
  CHECK(outcomeOf(formula, {.grid = &other}) == "null");
  CHECK(outcomeOf(formula) == "null");
  host.type.reset();
  CHECK(outcomeOf(formula, {.grid = &grid}) == "null");
}

TEST_CASE("The name of a group of days is where its first day begins") {
  GridHost host;
  host.type = FieldType::DateTime;
  TestValue sent(FieldType::DateTime, FLRunValue::DateTime({march(20), kNoTime}));
  const FLNamedValues grid{{"sent", &sent}};
  for (const auto& [compared, outcome] : {std::pair{"= DateTime(2001, 3, 20, 0, 0, 0)", "1"},
                                          {">= DateTime(2001, 3, 20, 0, 0, 0)", "1"},
                                          {"in Date(2001, 3, 20) to Date(2001, 3, 21)", "1"},
                                          {"< DateTime(2001, 3, 20, 0, 0, 0)", "0"},
                                          {"- Date(2001, 2, 18) = 30", "1"},
                                          {"+ 30 - Date(2001, 3, 20) = 30", "1"},
                                          {"+ 1 = DateTime(2001, 3, 21, 0, 0, 0)", "1"}}) {
    CAPTURE(std::string(compared));
    TestFormula& formula =
        host.addFormat("if GridRowColumnValue('sent') " + std::string(compared) + " then 1 else 0");
    CHECK(outcomeOf(formula, {.grid = &grid}) == outcome);
  }
}
