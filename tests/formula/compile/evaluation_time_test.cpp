/*
 * Compiles small formulas against a ReportHost and checks two results: the properties that the
 * compiled code carries, and the error with its byte position when a formula uses something at the
 * wrong time. A formula that refers to another takes over what that one needs, which is why helper
 * formulas are added before the one under test. The later tests change the answers of the host, or
 * the text of a formula, between two compilations.
 */
#include "report_host.h"

using namespace vr;
using Kind = FLFormulaKind;
using P = FLProperties;

namespace {

// The table rows refer to these by name. @print yields the plain number 1, so its need for print
// time can come only from its first statement.
void addFormulas(ReportHost& host) {
  host.addNamedFormula("@record", "{n}");
  host.addNamedFormula("@print", "WhilePrintingRecords; 1");
  host.addNamedFormula("@pages", "TotalPageCount");
}

}  // namespace

// The properties are compared as a whole: a flag that a row leaves out must be false in the
// compiled formula.
TEST_CASE("A formula has the properties of what it uses") {
  const struct {
    const char* text;
    P properties;
    Kind kind = Kind::Named;
  } cases[] = {
      {"1 + 1", {}},
      {"{n}", {.UsesRecordData = true}},
      {"Rnd", {.UsesRecordData = true}},
      {"WhileReadingRecords", {.UsesRecordData = true}},
      {"WhilePrintingRecords", {.NeedsPrintTime = true}},
      {"{?p}", {.UsesParameters = true}},
      {"Sum({n})", {.UsesRecordData = true, .UsesSummaries = true}},
      {"{#total}", {.UsesRecordData = true, .UsesRunningTotals = true}},
      {"GroupName({region})", {.NeedsPrintTime = true}},
      {"{@pages}", {.NeedsPrintTime = true, .UsesTotalPageCount = true}},
      {"Next({n})", {.UsesRecordData = true, .NeedsPrintTime = true, .UsesPreviousOrNext = true}},
      {"IsNull({n})", {.UsesRecordData = true}},
      {"IsNull({memo})", {.UsesRecordData = true, .NeedsPrintTime = true}},
      {"Count(Last7Days)", {.UsesCurrentDateTime = true}},
      {"'a' in ['b']", {.ComparesStrings = true}},
      {"InStr('a', 'b')", {.ComparesStrings = true}},
      {"IsAlertTriggered('high')", {.NeedsPrintTime = true, .UsesAlerts = true}},
      {"local numberVar x := 1; global numberVar y", {}},
      {"numberVar x := 1", {.AssignsGlobalOrShared = true}},
      {"global numberVar array x; redim preserve x[2]; 1", {.AssignsGlobalOrShared = true}},
      {"shared numberVar array x; x[1] := 1",
       {.NeedsPrintTime = true, .AssignsGlobalOrShared = true, .AssignsShared = true}},
      {"DefaultAttribute", {.UsesDefaultAttribute = true}, Kind::Format},
      {"'a'", {.UsesRecordData = true}, Kind::AnonymousTyped},
      {"true", {.NeedsPrintTime = true}, Kind::AlertCondition},
  };
  // Rows declare x both as a number and as an array, so each needs its own host: variables are
  // kept by the host, and another formula's type for x would be refused.
  for (const auto& [text, properties, kind] : cases) {
    CAPTURE(std::string(text));
    ReportHost host;
    addFormulas(host);
    TestFormula& formula = host.addFormulaOfKind(kind, text);
    REQUIRE(outcome(formula.Compile()) == "ok");
    CHECK(formula.GetCompiled().properties == properties);
  }
}

// A result is the error and the byte where it is reported. "BeforeReadingRecords; " is 22 bytes
// long, so the error for {@record} after it is "29234 at 22". In "{@print}; WhileReadingRecords"
// the reference is blamed, at 0, and not the later statement.
TEST_CASE("A formula cannot use what is known only after it is evaluated") {
  const struct {
    Kind kind;
    const char *text, *result;
  } cases[] = {
      {Kind::Named, "BeforeReadingRecords; {@record}", "29234 at 22"},
      {Kind::Named, "WhileReadingRecords; Sum({n})", "29236 at 21"},
      {Kind::Named, "WhileReadingRecords; {#total}", "29234 at 21"},
      {Kind::Named, "{@print}; WhileReadingRecords", "29235 at 0"},
      {Kind::Named, "Previous({@print})", "29229 at 9"},
      {Kind::RecordSelection, "WhileReadingRecords; {@record} > 1", "ok"},
      {Kind::RecordSelection, "WhilePrintingRecords; true", "29233 at 0"},
      {Kind::RecordSelection, "1 = PageNumber", "29236 at 4"},
      {Kind::RecordSelection, "IsNull({memo})", "29236 at 0"},
      {Kind::RecordSelection, "IsAlertEnabled('high')", "29236 at 15"},
      {Kind::GroupSelection, "Sum({n}, {region}) > 1", "ok"},
      {Kind::GroupSelection, "1 = {#total}", "29234 at 4"},
      {Kind::GroupSelection, "1 = Previous({n})", "29236 at 4"},
      {Kind::GroupSelection, "1 = {@print}", "29235 at 4"},
      {Kind::AlertCondition, "local numberVar x := Sum({n}); x > 1", "ok"},
      {Kind::AlertCondition, "true; numberVar x; true", "29276 at 6"},
      {Kind::AlertCondition, "OnFirstRecord", "29236 at 0"},
      {Kind::AlertMessage, "AlertMessage('high')", "29236 at 0"},
  };
  for (const auto& [kind, text, result] : cases) {
    CAPTURE(std::string(text));
    ReportHost host;
    addFormulas(host);
    // outcome() reads the current error, so it has to follow its Compile() directly.
    CHECK(outcome(host.addFormulaOfKind(kind, text).Compile()) == result);
  }
}

// The error depends on which answer of the host is false and on whether the text uses a record
// field or a summary. In the first row both answers are false and 29272 comes out, so the question
// about the group goes before the one about the level.
TEST_CASE("The fields of an alert must be constant over its group") {
  const struct {
    bool overGroup, forLevel;
    const char *text, *result;
  } cases[] = {
      {false, false, "{n} > 1", "29272 at 0"},
      {false, true, "Sum({n}) > 1", "29273 at 0"},
      {true, false, "{n} > 1", "29274 at 0"},
      {true, false, "Sum({n}) > 1", "29275 at 0"},
  };
  for (const auto& [overGroup, forLevel, text, result] : cases) {
    ReportHost host;
    host.constantOverGroup = overGroup;
    host.constantForLevel = forLevel;
    CHECK(outcome(host.addFormulaOfKind(Kind::AlertCondition, text).Compile()) == result);
    // The same text passes as an ordinary formula although the host still gives the same answers:
    // the rule holds for alert conditions only.
    CHECK(outcome(host.addFormula(text).Compile()) == "ok");
  }
}

TEST_CASE("Running totals and group names must not rest on the formula") {
  ReportHost host;
  TestFormula &total = host.addFormula("{#total}"), &name = host.addFormula("GroupName({region})");
  // This first compilation makes the field "name of region". Without it the lookup below would
  // find nothing, and the next compilation gets the same field back, with its flag still set.
  REQUIRE(outcome(name.Compile()) == "ok");
  static_cast<MadeField&>(host.field("name of region")).dependsOnAll = true;
  CHECK(outcome(name.Compile()) == "29226 at 0");

  auto& field = static_cast<MadeField&>(host.field("#total"));
  field.summarized = nullptr;
  CHECK(outcome(total.Compile()) == "29214 at 0");
  // The summarized field is still null here, yet the error is now 29277: dependence on the formula
  // is reported ahead of the missing field.
  field.dependsOnAll = true;
  CHECK(outcome(total.Compile()) == "29277 at 0");
}

TEST_CASE("A variable changes its type only when no other formula has it") {
  ReportHost host;
  // Gives the same formula a new text, so that compiling it again also gives up the variables that
  // only its old text declared.
  const auto recompiled = [](TestFormula& formula, const char* text) {
    formula.SetFormulaTextAndSyntax(text, FLSyntax::Vantrel);
    return outcome(formula.Compile());
  };
  const auto find = [&](const char* name) {
    return host.GetVariableManager().FindVariable(name, FLScope::Global, nullptr);
  };
  TestFormula &first = host.addFormula(""), &second = host.addFormula("");

  CHECK(recompiled(first, "numberVar x") == "ok");
  // Names match without regard to case, so X is the number x of the first formula. "dateVar fresh;
  // " takes 15 bytes, hence the position. The failed compilation must not leave fresh behind,
  // though it was declared before the error.
  CHECK(recompiled(second, "dateVar fresh; stringVar X") == "29232 at 15");
  CHECK(!find("fresh"));
  // A local variable has a scope of its own and does not clash with the global x.
  CHECK(recompiled(second, "local stringVar x") == "ok");

  // The second formula now has only a local x, so the first is alone with the global one and may
  // change its type.
  CHECK(recompiled(first, "dateVar x") == "ok");
  CHECK(find("x")->GetValueType() == FLValueType::Date);
  // Once no formula declares x it is gone, and the second formula may then make it a string.
  CHECK(recompiled(first, "1") == "ok");
  CHECK(!find("x"));
  CHECK(recompiled(second, "stringVar X") == "ok");
}
