/*
 * Feeds definition texts to the parser of user functions and checks what comes back: name, result
 * type and parameters for a valid text, nothing for an invalid one. Two tests run over tables of
 * cases; the last one probes the edges of name length and parameter count.
 */
#include "formula/ufl/definition.h"

using namespace vr;
using Type = FLValueType;

TEST_CASE("A definition gives a function its name and types") {
  // The last case shows that type words may be in either case, that white space is free between
  // the parts, and that text behind the closing parenthesis is ignored.
  const struct {
    const char *text, *name;
    Type result;
    std::vector<FLUserParameter> parameters;
  } cases[] = {
      {"number Half(number=>currency)", "Half", Type::Number, {{Type::Currency, true}}},
      {"range(date) Span(string, number)", "Span", Type::DateRange, {{Type::String}, {Type::Number}}},
      {"boolean Is_2", "Is_2", Type::Boolean, {}},
      {"DATETIME Now ( ) ", "Now", Type::DateTime, {}},
      {"\t RangeArray ( time )\tÜber( array (Number => Currency) ) the rest",
       "Über",
       Type::TimeRangeArray,
       {{Type::CurrencyArray, true}}},
  };
  for (auto& c : cases) {
    CAPTURE(c.text);
    const auto function = FLUserFunctionDef::Parse(c.text);
    REQUIRE(function);
    CHECK(function->name == c.name);
    CHECK(function->result == c.result);
    CHECK(function->parameters == c.parameters);
  }
}

TEST_CASE("An invalid definition gives none") {
  for (const char* text :
       {"", "number", "money F", "number F(none)", "number F(number", "number F(number,)", "number F number",
        "range(boolean) F", "number F(rangeArray(boolean))", "array(range(date)) F", "array date F",
        "number=>currency F", "number F(number=>)"}) {
    CAPTURE(text);
    CHECK_FALSE(FLUserFunctionDef::Parse(text));
  }
}

TEST_CASE("Names and parameter lists of definitions have their limits") {
  CHECK(FLUserFunctionDef::Parse("number " + std::string(253, 'f')));
  CHECK_FALSE(FLUserFunctionDef::Parse("number " + std::string(254, 'f')));
  // Fifty parameters are the limit: reading stops behind the fiftieth, so neither the words that
  // follow nor the absent closing parenthesis matters.
  std::string text = "number F(";
  for (int i = 0; i < 50; ++i) text += "date, ";
  CHECK(FLUserFunctionDef::Parse(text + "never read").value().parameters.size() == 50);
}
