/*
 * Checks how the parameters of a query become text: inside an SQL statement, where a value must
 * stay one value whatever quotes it has, and inside a filter, where the type of the compared field
 * decides its form. The cases share a catalog filled with parameters whose default values serve as
 * their values. The last case covers a parameter that has none while nobody can be asked.
 */
#include "database/dictionary/query/parameters.h"

#include <doctest/doctest.h>

#include "framework/base/date.h"
#include "framework/base/text.h"
#include "platform/window/application.h"
#include "support/test_catalog.h"
#include "support/without_display.h"

using namespace vr;

namespace {

struct Parameters {
  Parameters() {
    add("Name", FieldType::String, ValueBytes::OfText("x' or '1'='1"));
    // Numbers and currency are held a hundredfold, so 250 is 2.5 and 7000000 is 70000.
    add("Count", FieldType::Number, ValueBytes::Of(250.0));
    add("Debt", FieldType::Currency, ValueBytes::Of(-250.0));
    add("Rest", FieldType::Number, ValueBytes::Of(7000000.0));
    add("Day", FieldType::Date, ValueBytes::Of(QMDateToDayNumber(2001, 3, 5)));
    add("Never", FieldType::Date, ValueBytes::Of(kNoDate));
    add("Paid", FieldType::Boolean, ValueBytes::Of<int16_t>(1));
    std::string letters;
    // 300 letters exceed the 255 at which a formatted value is cut, and ü takes more than one byte
    // in UTF-8, so a count of bytes would show.
    for (int i = 0; i < 300; ++i) letters += "ü";
    add("Long", FieldType::String, ValueBytes::OfText(letters));
  }
  void add(const char* name, FieldType type, ValueBytes value) {
    manager.GetOrCreateParameterField(name, type, {.defaults = {{value, ""}}});
  }
  const std::shared_ptr<DictStoredCatalog> catalog = emptyCatalog();
  // Refers into the catalog, so it must be declared after it; members are initialised in this
  // order.
  DictFieldManager& manager = catalog->GetFieldManager();
};

}  // namespace

TEST_CASE("A parameter is only a value of the statement that names it") {
  Parameters parameters;
  const struct {
    const char *text, *expanded;  // Null: it is refused.
  } cases[] = {
      {"n = '{?Name}'", "n = 'x'' or ''1''=''1'"},
      {"n = {?name}", "n = 'x'' or ''1''=''1'"},
      {"n LIKE'%{?Name}%'", "n LIKE'%x'' or ''1''=''1%'"},
      {"n = 'it''s {?Count}'", "n = 'it''s 2.500000'"},
      {"SELECT \"{?Name}\"", nullptr},
      {"SELECT [{?Name}]", nullptr},
      {"n = ANY (ARRAY[{?Name}])", "n = ANY (ARRAY['x'' or ''1''=''1'])"},
      {"n = E'\\'{?Name}'", nullptr},
      {"n = $a$ ' {?Name}$a$", nullptr},
      {"SELECT \"it's\", {?Name}", "SELECT \"it's\", 'x'' or ''1''=''1'"},
      {"-- {?Nobody}'s\n{?Paid}", "-- {?Nobody}'s\n1"},
      {"/* {?Name} */ $1 {?Day}", "/* {?Name} */ $1 {d '2001-03-05'}"},
      {"{?Never}", "{d '0000-00-00'}"},
      {"{?Count", nullptr},
      {"SELECT 1", "SELECT 1"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.text);
    std::string expanded;
    const ErrorCode result = ExpandSQLText(parameters.manager, c.text, "", expanded);
    // An error code of zero is success, so a null expectation asks for a refusal.
    CHECK(!result == (c.expanded != nullptr));
    if (c.expanded) CHECK(expanded == c.expanded);
  }
}

TEST_CASE("A filter names a parameter's value by the type of its field") {
  Parameters parameters;
  const struct {
    const char* name;
    FieldType field;
    const char* text;
  } cases[] = {
      {"Count", FieldType::Int16s, "2"},
      {"Debt", FieldType::Int16s, "-3"},
      {"Rest", FieldType::Int16s, "70000"},  // It does not fit, and stays as it is.
      {"Count", FieldType::Number, "2.500000"},
      {"Day", FieldType::Date, "Date (2001, 03, 05)"},
      {"Never", FieldType::Date, "Date (0, 0, 0)"},
      {"Name", FieldType::String, "x' or '1'='1"},
  };
  for (const auto& c : cases) {
    DictParameterValue value;
    REQUIRE(FindParameterValue(parameters.manager, c.name, "", value) == 0);
    CHECK(FormatParameterValue(value, c.field) == c.text);
  }
  DictParameterValue value;
  REQUIRE(FindParameterValue(parameters.manager, "Long", "", value) == 0);
  CHECK(QMString::GetLength(FormatParameterValue(value)) == 255);
}

TEST_CASE("Where there is no user, a parameter without a value is an error that names it") {
  if (hasDisplay()) {
    // Runs this same case again without a display; the pattern must match the start of its name.
    // There hasDisplay() is false and the checks below are reached.
    CHECK_NOTHROW(runWithoutDisplay("Where there is no user*"));
    return;
  }
  std::string expanded;
  CHECK_FALSE(QMIsUserCancelled(ExpandSQLText(Parameters().manager, "n = {?Town}", "", expanded)));
  CHECK(QMGetCurrentError()->GetMessage() == "The parameter \"Town\" has no value.");
}
