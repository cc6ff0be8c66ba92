#include "formula/compile/compiler.h"

#include "formula/parse/names.h"
#include "formula/run/code.h"
#include "report_host.h"

using namespace vr;
using Kind = FLFormulaKind;

namespace {

std::string repeated(std::string_view text, int times) {
  std::string result;
  while (times--) result += text;
  return result;
}

std::string link(int number) {
  return "@" + std::to_string(number);
}

// As the formulas of a report do, it compiles when it gets its first use.
struct EagerFormula : TestFormula {
  using TestFormula::TestFormula;
  void AddUse() override {
    if (++uses == 1) static_cast<void>(Compile());
  }
};

}  // namespace

TEST_CASE("The kind of a formula says which type its result must have") {
  const struct {
    Kind kind;
    FieldType before;
    const char *text, *result;
    FieldType after;
  } cases[] = {
      {Kind::Named, FieldType::String, "{d}", "ok", FieldType::Date},
      {Kind::Named, FieldType::Time, "// nothing", "ok", FieldType::Time},
      {Kind::Named, FieldType::Time, "1; {memo}", "29228 at 3", FieldType::Time},
      {Kind::Format, FieldType::Number, "DefaultAttribute + 1", "ok", FieldType::Number},
      {Kind::Format, FieldType::Number, " true", "29253 at 0", FieldType::Number},
      {Kind::Format, FieldType::Number, "{c}", "29253 at 0", FieldType::Number},
      {Kind::Format, FieldType::Boolean, "1", "29254 at 0", FieldType::Boolean},
      {Kind::Format, FieldType::String, "1", "29255 at 0", FieldType::String},
      {Kind::Format, FieldType::Date, "1; DefaultAttribute", "29242 at 3", FieldType::Date},
      {Kind::RecordSelection, FieldType::String, "", "ok", FieldType::Boolean},
      {Kind::RecordSelection, FieldType::Boolean, "{n}", "29220 at 0", FieldType::Boolean},
  };
  for (const auto& [kind, before, text, result, after] : cases) {
    CAPTURE(std::string(text));
    ReportHost host;
    TestFormula& formula = host.addFormulaOfKind(kind, text);
    formula.type = before;
    CHECK(outcome(formula.Compile()) == result);
    CHECK(formula.IsCompiled() == (std::string_view(result) == "ok"));
    CHECK(formula.type == after);
  }
}

TEST_CASE("The lists name each thing once, and outlast a failure") {
  ReportHost host;
  TestFormula& formula = host.addFormula(
      "numberVar x := {n} + {n}; IsAlertEnabled('high') or IsAlertTriggered('high'); x * {c}");
  const auto check = [&] {
    const FLCompiled& compiled = formula.GetCompiled();
    CHECK(compiled.fields == std::vector<FLField*>{&host.field("n"), &host.field("c")});
    CHECK(compiled.variables.size() == 1);
    CHECK(compiled.alerts.size() == 1);
  };
  REQUIRE(outcome(formula.Compile()) == "ok");
  check();
  formula.text = "{s} + 1";
  CHECK(outcome(formula.Compile()) == "29189 at 6");
  CHECK(!formula.IsCompiled());
  check();
}

TEST_CASE("A field with an attribute stands in a selection only once") {
  const std::pair<const char*, const char*> cases[] = {
      {"{s} uda 'a' and {region} uda ['b', 'c']", "ok"}, {"{s} = '{s} uda' // {s} uda", "ok"},
      {"{s} uda 'a' or {s} UDA 'b'", "14596 at 0"},      {"{s} <> '' and {s}\tuda 'b'", "14596 at 0"},
      {"{s} uda 'a' and {s} > 1", "29189 at 22"},
  };
  for (const auto& [text, result] : cases) {
    CAPTURE(std::string(text));
    ReportHost host;
    CHECK(outcome(host.addFormulaOfKind(Kind::RecordSelection, text).Compile()) == result);
  }
}

TEST_CASE("Formulas compile those that they name") {
  ReportHost host;
  TestFormula &a = host.addNamedFormula("@a", "1 + {@b}"), &b = host.addNamedFormula("@b", "{@c}");
  TestFormula& c = host.addNamedFormula("@c", "{c}");

  SUBCASE("and take their types") {
    CHECK(outcome(a.Compile()) == "ok");
    CHECK((a.type == FieldType::Currency && b.IsCompiled() && c.IsCompiled()));
  }
  SUBCASE("an error there is the cause") {
    c.text = "(1";
    CHECK(outcome(a.Compile()) == "29227 at 4, 29227, 29131");
    CHECK(FLFormulaErrorInfo::FindInChain(QMGetCurrentError(), &c)->position() == 2);
  }
  SUBCASE("but not themselves") {
    a.text = "1 + {@a}";
    CHECK(outcome(a.Compile()) == "29226 at 4");
  }
  SUBCASE("nor in a circle") {
    c.text = "{@a}";
    CHECK(outcome(a.Compile()) == "29226 at 4");
    CHECK(outcome(b.Compile()) == "29226 at 0");
  }
  SUBCASE("nor in one that is partly compiled") {
    REQUIRE(outcome(a.Compile()) == "ok");
    c.SetFormulaTextAndSyntax("{@a}", FLSyntax::Vantrel);
    CHECK(outcome(c.Compile()) == "29226 at 0");
    a.MarkStale();
    CHECK(outcome(c.Compile()) == "29226 at 0");
  }
  SUBCASE("the holder makes all stale") {
    REQUIRE(outcome(a.Compile()) == "ok");
    FLFormulaHolder(host).Initialize();
    CHECK((!a.IsCompiled() && !c.IsCompiled()));
  }
}

TEST_CASE("Chains of formulas take time by their length, and have a limit") {
  TestHost host;
  const auto chain = [&]<class Formula>(int length, std::string_view last) -> TestFormula& {
    for (int i = 0; i < length; ++i) {
      const std::string next = "{" + link(i + 1) + "}";
      host.add<Formula>(host, link(i), next + " + " + next, FLSyntax::Vantrel, Kind::Named);
    }
    host.addNamedFormula(link(length), std::string(last));
    return host.addFormula("{@0}");
  };
  SUBCASE("each names the next twice") {
    CHECK(chain.operator()<TestFormula>(400, "1").Compile() == 0);
  }
  SUBCASE("they compile on their first use, and the last is faulty") {
    CHECK(chain.operator()<EagerFormula>(100, "(").Compile() == error::errorInReferencedFormula);
    CHECK(QMGetCurrentError()->GetRootCode().value == 29131);
  }
  SUBCASE("too many") {
    CHECK(chain.operator()<TestFormula>(600, "1").Compile() == error::errorInReferencedFormula);
    CHECK(QMGetCurrentError()->GetRootCode() == error::formulaTooComplex);
  }
}

TEST_CASE("Texts of the greatest length compile") {
  const std::pair<std::string, const char*> cases[] = {
      {"{n}" + repeated("+1", 30000), "ok"},
      {repeated("1+", 30000) + "{n}", "ok"},
      {repeated("{s};", 15000), "ok"},
      {repeated("if {n}=1 then 'a' else ", 2500) + "'b'", "ok"},
      {repeated("select {n} case 1:2;", 3000), "ok"},
      {"{n} in [1" + repeated(",1", 999) + "]", "ok"},
      {"{n} in [1" + repeated(",1", 1000) + "]", "29218 at 7"},
      {"Choose({n}" + repeated(",1", 1000) + ")", "29216 at 0"},
  };
  for (const auto& [text, result] : cases) {
    CAPTURE(text.substr(0, 30));
    ReportHost host;
    CHECK(outcome(host.addFormula(text).Compile()) == result);
  }
}

TEST_CASE("Ranges around the print date stay within the years 1 to 9999") {
  const struct {
    CalendarDate today;
    const char *text, *result;
  } cases[] = {
      {{1, 1, 5}, "Count(AllDatesToToday)", "ok"},
      {{1, 1, 5}, "Count(Last7Days)", "29225 at 6"},
      {{1, 6, 1}, "Count(LastYearYTD)", "29225 at 6"},
      {{9999, 12, 31}, "Count(AllDatesFromToday)", "ok"},
      {{9999, 12, 31}, "Count(AllDatesFromTomorrow)", "29225 at 6"},
  };
  for (const auto& [today, text, result] : cases) {
    CAPTURE(std::string(text));
    TestHost host;
    host.SetPrintDateTime(QMDateToDayNumber(today.year, today.month, today.day), 0);
    CHECK(outcome(host.addFormula(text).Compile()) == result);
  }
}

TEST_CASE("A text result has the length that it can reach, and one for its end") {
  const std::pair<std::string, uint32_t> cases[] = {
      {"''", 1},
      {"'größe'", 6},
      {"{s}", 30},  // the length of the field
      {"{s} + '0123456789'", 40},
      {"{s} & {n}", 255},
      {"if {n} = 1 then 'abc' else 'a'", 4},
      {"Switch({n} = 1, 'ab', true, 'abcd')", 5},
      {"['a', {s}][{n}]", 30},
      {"{s}[{n}]", 2},
      {"{s}[3 to 6]", 5},
      {"{s}[6 to 3]", 5},
      {"{s}[-3 to 6]", 30},
      {"stringVar x := 'a'; x", 255},
      {"local stringVar x := 'abcde'; x := 'a'; x", 2},
      {"local stringVar x := 'abcde'; if {n} = 1 then x := 'abcdefgh'; x", 9},
      {"local stringVar x; while {n} = 1 do x := 'abcde'; x", 255},
      {"Previous({s})", 30},
      {"UpperCase({s})", 30},
      {"Left({s}, 3)", 4},
      {"Left({s}, {n})", 255},
      {"Left({s}, 255)", 256},
      {"Right({s}, 256)", 255},
      {"Mid({s}, 4)", 27},
      {"Mid({s}, 4, 2)", 3},
      {"Mid({s}, 31)", 1},
      {"ReplicateString({s}, 2)", 59},
      {"ReplicateString({s}, 2000000000)", 255},
      {"Replace({s}, 'ab', 'xyz')", 44},
      {"Replace({s}, 'ab', 'x')", 30},
      {"Chr({n})", 2},
      {"MonthName({n})", 25},
      {"ToText({n}, 2)", 68},
      {"ToText({c})", 81},
      {"ToText({n}, '#,##0.0', 1, ' ', ',')", 29},
      {"ToText({n}, '0')", 255},
      {"ToText({n} = 1)", 15},
      {"ToText({d})", 61},
      {"ToText({d} + CurrentTime)", 91},
      {"ToText(CurrentTime, 'hh tt', 'am', {s})", 33},
      {"ToText({n}, 1, {s}, {s})", 201},
      {"ToText({n}, {s})", 255},
      {"ToText({d}, {s})", 255},
  };
  for (const auto& [text, length] : cases) {
    CAPTURE(text);
    ReportHost host;
    TestFormula& formula = host.addFormula(text);
    REQUIRE(outcome(formula.Compile()) == "ok");
    CHECK(formula.length == length);
  }
}

TEST_CASE("What is known while compiling leaves no instructions") {
  const auto instructions = [](bool valuesAvailable, const char* text) {
    ReportHost host;
    host.valuesAvailable = valuesAvailable;
    TestFormula& formula = host.addFormula(text);
    REQUIRE(outcome(formula.Compile()) == "ok");
    const FLCode& code = *formula.GetCompiled().code;
    std::vector<FLOpcode> opcodes;
    for (uint32_t at = 0; at < code.size(); at = code.Decode(at).next)
      opcodes.push_back(code.Decode(at).opcode);
    opcodes.pop_back();
    return opcodes;
  };
  using enum FLOpcode;
  const struct {
    bool valuesAvailable;
    const char* text;
    std::vector<FLOpcode> code;
  } cases[] = {
      {false, "1 + 2", {PushNumber}},
      {false, "if Year(CurrentDate) > 2000 then UpperCase('a')", {PushString}},
      {false, "Rnd(1 + 2)", {PushNumber, CallFunction}},
      {false, "{n} in 1 to 2 * 3", {PushFieldValue, PushNumberRange, InNumberRange}},
      {false, "{n} in [1] + 2", {PushFieldValue, PushNumber, PushNumber, MakeArray, InNumberArray}},
      {false, "{?p} + 1", {PushFieldValue, PushNumber, AddNumber}},
      {true, "{?p} + 1", {PushNumber}},
      {true, "IsNull({?p})", {PushBoolean}},
      {true, "{n} + {?p}", {PushFieldValue, PushNumber, AddNumber}},
      // It fails with this value, but may work with the next.
      {true, "(1 + 1) / ({?p} - 3)", {PushNumber, PushFieldValue, PushNumber, SubtractNumber, DivideNumber}},
  };
  for (const auto& [valuesAvailable, text, code] : cases) {
    CAPTURE(std::string(text));
    CHECK(instructions(valuesAvailable, text) == code);
  }
}

TEST_CASE("A parameter that is folded away still counts as used, and one without a value stays") {
  ReportHost host;
  host.valuesAvailable = true;
  TestFormula& formula = host.addFormula("{?p} * 2");
  REQUIRE(outcome(formula.Compile()) == "ok");
  CHECK(formula.GetCompiled().fields == std::vector<FLField*>{&host.field("?p")});

  host.field("?p").set({});
  REQUIRE(outcome(formula.Compile()) == "ok");
  host.field("?p").set(FLRunValue::Number(500));
  REQUIRE(!formula.evaluate());
  CHECK(formula.GetResult().amount() == 10);
}

// The rows of functions, their checks and their estimates are written apart from each other.
TEST_CASE("No call of a built-in function meets an error in the tree") {
  const char* const arguments[] = {"{n}", "{c}", "{s}", "{d}", "{n} = 1", "[{n}]", "[{s}]"};
  ReportHost host;
  TestFormula& formula = host.addFormula("");
  formula.formattedField = &host.field("s");
  for (int id = 0; id < kFLFunctionIds; ++id) {
    const char* name = FLFunctionNameFromId(FLFunctionId(id));
    if (!name) continue;
    // A call that passes, or lacks arguments, is tried again with one more of each type.
    for (std::vector<std::string> lists{""}; !lists.empty();) {
      const std::string list = lists.back();
      lists.pop_back();
      formula.text = std::string(name) + "(" + list + "); ''";
      CAPTURE(formula.text);
      const ErrorCode e = formula.Compile();
      REQUIRE((e != error::badParseTree && e != error::parseTreeNotEncoded));
      if ((!e || e == error::notEnoughArguments) && std::ranges::count(list, ',') < 2)
        for (const char* next : arguments) lists.push_back(list + (list.empty() ? "" : ", ") + next);
    }
  }
}
