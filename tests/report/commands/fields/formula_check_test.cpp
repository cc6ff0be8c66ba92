// Trying another text in the place of a formula's own.
#include "formula/error.h"
#include "report/commands/fields/formula_commands.h"
#include "report/commands/objects/commands_report.h"
#include "report/fields/field_reference.h"

namespace vr {

// Tries several texts on a formula that others rest on, and shows that a trial leaves nothing
// behind. Gross names Net, a summary totals Net and two objects show the formulas, so a change of
// Net's type would reach them all. After each text the saved report, the modified flag, the
// modification date and Net's compiled state must be what they were before the loop.
TEST_CASE("a text is checked in the place of the formula's own, which leaves the report as it was") {
  CommandsReport report;
  RDFormulaFieldDefinition& net =
      report.addFormula("Net", "Global NumberVar factor := 2;\n{Orders.Amount} * factor");
  RDFormulaFieldDefinition& gross = report.addFormula("Gross", "{@Net} + 1");
  report.addField(net);
  report.addField(gross);
  RDSummaryFieldDefinition& total = report.summary(net);
  const FieldReference used(nullptr, &total);
  report.document().SetModified(false);
  REQUIRE(net.Compile().value == 0);
  const std::string before = report.save();
  const DateTime date = report.document().modificationDate;

  const struct {
    std::string text;
    FLSyntax syntax;
    ErrorCode wrong;
    // Counted from 0: in "1 + {@Gross}" the brace stands at 4. Gross names Net, so as Net's text
    // this would close a circle.
    uint32_t position;
  } cases[] = {
      {"{Orders.Amount} * 3", FLSyntax::Vantrel, 0, 0},
      // The formula's type is another one, for the total and the objects too, and so is that of the variable.
      {"Global StringVar factor := \"none\";", FLSyntax::Vantrel, 0, 0},
      {"formula = {Orders.Amount}", FLSyntax::Basic, 0, 0},
      {"", FLSyntax::Vantrel, 0, 0},
      {"1 + {@Gross}", FLSyntax::Vantrel, error::formulaRefersToItself, 4},
  };
  for (auto& c : cases) {
    CAPTURE(c.text);
    CHECK(CheckFormulaText(net, {c.text, c.syntax}).value == c.wrong.value);
    if (c.wrong) {
      const FLFormulaErrorInfo* found = FLFormulaErrorInfo::FindInChain(QMGetCurrentError(), &net);
      REQUIRE(found);
      CHECK(found->position() == c.position);
    }
    CHECK(report.save() == before);
    CHECK(!report.document().IsModified());
    CHECK(report.document().modificationDate == date);
    CHECK(net.IsCompiled());
  }
}

}  // namespace vr
