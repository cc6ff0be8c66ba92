/*
 * Runs the rename visitors over all fields of a host and checks the texts they leave, the state of
 * compilation and the outcome of compiling again. Only a string that is the whole argument of a
 * fitting call may change; comments, other strings and longer names stay as they are.
 */
#include "formula/rename.h"

#include "report_host.h"

using namespace vr;

namespace {

// Takes an rvalue so that a visitor can be made in the call itself. All formulas are added before
// Run().
void runOverAll(FLFormulaTextVisitor&& visitor, TestHost& host) {
  for (const auto& field : host.fields) visitor.AddFormula(field->AsFormula());
  visitor.Run();
}

}  // namespace

TEST_CASE("Renaming an alert changes only its name in every formula") {
  const struct {
    FLSyntax syntax;
    // A row with a single text expects that text to stay unchanged.
    const char *before, *after = before;
  } cases[] = {
      {FLSyntax::Vantrel, "IsAlertEnabled('high')", R"(IsAlertEnabled("größer ""5"""))"},
      {FLSyntax::Vantrel,
       "// 'high' é\r\nif isalerttriggered ( \"HIGH\" )\r\n then 'high' + AlertMessage('High')",
       "// 'high' é\r\nif isalerttriggered ( \"größer \"\"5\"\"\" )\r\n then 'high' + "
       "AlertMessage(\"größer \"\"5\"\"\")"},
      {FLSyntax::Vantrel, "IsAlertEnabled(( // it's\n'high' ))",
       "IsAlertEnabled(( // it's\n\"größer \"\"5\"\"\" ))"},
      {FLSyntax::Basic, "' high\nformula = AlertMessage( _\n\"high\") & \"high\"",
       "' high\nformula = AlertMessage( _\n\"größer \"\"5\"\"\") & \"high\""},
      {FLSyntax::Vantrel, "IsAlertEnabled('higher')"},
      {FLSyntax::Vantrel, "IsAlertEnabled('hi' + 'gh') or IsAlertEnabled"},
      {FLSyntax::Vantrel, "GridRowColumnValue('high')"},
      {FLSyntax::Vantrel, "IsAlertEnabled('high') and ("},
      {FLSyntax::Vantrel, ""},
  };
  // The first round drops the compiled code and marks the formulas stale, the second leaves them
  // compiled. The texts must come out alike.
  for (const bool inUse : {false, true}) {
    ReportHost host;
    TestAlert& alert = *host.alerts[0];
    host.addAlert("higher");
    std::vector<TestFormula*> formulas;
    std::vector<ErrorCode> outcomes;
    for (const auto& row : cases) {
      formulas.push_back(&host.addFormula(row.before, row.syntax));
      // Some rows do not compile, such as the one that ends in an open parenthesis. Their outcome
      // is kept, to be compared after the renaming.
      outcomes.push_back(formulas.back()->Compile());
      if (!inUse) {
        formulas.back()->compiled = {};
        formulas.back()->MarkStale();
      }
    }

    // Failed rows above leave a current error, which would hide whether the visitor sets one.
    QMClearError();
    runOverAll(FLAlertRenameVisitor("größer \"5\"", alert, host), host);
    CHECK(!QMGetCurrentError());
    // The visitor has changed the texts only. The alert needs its new name before the formulas are
    // compiled again, or they would not find it.
    alert.name = "größer \"5\"";

    for (size_t i = 0; i < formulas.size(); ++i) {
      CHECK(formulas[i]->text == cases[i].after);
      CHECK(formulas[i]->syntax == cases[i].syntax);
      CHECK(formulas[i]->Compile() == outcomes[i]);
    }
  }
}

// The name matches in either kind of quotes and in any letter case: 'it''s' and "IT'S" both become
// "year". The plain string 'it''s' outside a call stays.
TEST_CASE("Renaming a row of a grid compiles the formulas that were compiled, whatever they name") {
  ReportHost host;
  TestFormula& inner = host.addNamedFormula("@inner", "GridRowColumnValue('it''s') + 'it''s'");
  TestFormula& outer = host.addFormula("{@inner} + GridRowColumnValue(\"IT'S\")");
  TestFormula& unused = host.addFormula("GridRowColumnValue('it''s')");
  inner.formattedField = outer.formattedField = unused.formattedField = &host.field("n");
  // Compiling the outer formula compiles the inner one as well, while the unused one stays
  // uncompiled. The renaming must keep that difference.
  REQUIRE(outcome(outer.Compile()) == "ok");

  runOverAll(FLRenameVisitor("year", "it's", host), host);
  CHECK(inner.text == "GridRowColumnValue(\"year\") + 'it''s'");
  CHECK(outer.text == "{@inner} + GridRowColumnValue(\"year\")");
  CHECK(unused.text == "GridRowColumnValue(\"year\")");
  // The second pair of parentheses is needed because doctest cannot take apart an expression with
  // && in it.
  CHECK((inner.IsCompiled() && outer.IsCompiled() && !unused.IsCompiled()));
  CHECK(inner.holds + outer.holds + unused.holds == 1);  // the code of the outer one holds the inner one
}
