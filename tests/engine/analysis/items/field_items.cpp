/*
 * Checks how association items follow their fields and how they are stored. The first tests cover
 * changes: a CompiledCopy tells whether a formula still compiles to the same thing, and an item is
 * told when its field is altered or removed. The others compare stored bytes, read shorter forms,
 * and send items through bytesOf and load or through reread.
 */
#include "stored_items.h"

using namespace vr;

TEST_CASE("A formula has changed when it compiles to something else") {
  TestReport report;
  RDFormulaFieldDefinition& formula = report.addFormula("Net", "");
  const FieldReference use(nullptr, &formula);
  // Blanks and comments do not count as a change, whereas the case of a string, the name of a
  // variable and its scope do. Texts that do not compile have only their wording to compare, so "1
  // +" equals itself but not "2 +".
  const struct {
    std::string before, after;
    bool same;
  } cases[] = {
      {"{Orders.Amount} * 2", "{Orders.Amount}*2 // twice", true},
      {"{Orders.Amount} * 2", "{Orders.Amount} * 3", false},
      {"{Orders.Amount} * 2", "{Orders.Discount} * 2", false},
      {"{Orders.Amount} * 2", "", false},
      {"{Orders.Amount} * 2", "{Orders.Amount} *", false},
      {"{Customers.Name} in [\"Ana\", \"Bo\"]", "{Customers.Name} in[\"Ana\",\"Bo\"]", true},
      {"{Customers.Name} in [\"Ana\", \"Bo\"]", "{Customers.Name} in [\"Ana\", \"BO\"]", false},
      {"local numbervar n := 1; n", "local numbervar n := 1;  n", true},
      {"local numbervar n := 1; n", "local numbervar m := 1; m", false},
      {"global numbervar n; n", "shared numbervar n; n", false},
      {"", "", true},
      {"", "1", false},
      {"1 +", "1 +", true},  // faulty texts have no code
      {"1 +", "2 +", false},
      {"1 +", "1 + 1", false},
  };
  for (auto& c : cases) {
    CAPTURE(c.before);
    CAPTURE(c.after);
    formula.SetFormulaText(c.before);
    // The result is ignored because some of the texts are faulty on purpose. The copy is taken
    // only after compiling, so that it can hold the code.
    static_cast<void>(formula.Compile());
    const CompiledCopy copy(&formula);
    formula.SetFormulaText(c.after);
    static_cast<void>(formula.Compile());
    CHECK(copy.Matches(&formula) == c.same);
  }
  // A copy made of nothing matches the absence of a formula, and a copy of a real one does not.
  CHECK(CompiledCopy().Matches(nullptr));
  formula.SetFormulaText("1");
  must(formula.Compile());
  CHECK_FALSE(CompiledCopy(&formula).Matches(nullptr));
}

TEST_CASE("An item hears of its field until that ends") {
  TestReport report;
  RDFormulaFieldDefinition& formula = report.addFormula("Net", "1");
  DSFormulaAssociationItem item(&formula, 4, 1, EvaluationLevel::WhileReading);
  CHECK_FALSE(item.changed);
  formula.SetFormulaText("2");
  // Reads the flag and resets it, so that the next check can only be met by the removal.
  CHECK(std::exchange(item.changed, false));
  report.fields().RemoveField(formula);
  CHECK(item.changed);
  // The item lets go of the removed field but still answers with the evaluation level it was
  // given.
  CHECK_FALSE(item.GetTarget());
  CHECK(item.GetEvaluationLevel() == EvaluationLevel::WhileReading);
}

// ---- Stored forms

TEST_CASE("Items are stored with the place of their value") {
  TestReport report;
  DSDatabaseFieldAssociationItem column(nullptr, 0x102, 3);
  column.valueIndex = 5;
  column.beforeReading = true;
  // Each record has an 8-byte head that ends in its length, and the records are nested. The
  // innermost holds 9 bytes; the next 8 + 9 + 6 = 23, hex 17; the outer one 8 + 23 + 2 = 33, hex
  // 21. Numbers have their high byte first, so 0x102 is 01 02. The closing 10 65 is not counted.
  CHECK(hexOf(bytesOf(report, column)) ==
        "F0 07 07 01 00 00 00 21 "         // 7
        "F0 41 07 01 00 00 00 17 "         // 65
        "F0 40 07 01 00 00 00 09 "         // 64
        "00 00 00 00 00 FF FF 00 05 "      // no field; value index
        "00 03 01 02 00 00 00 01 10 65");  // bit, offset, not from the server; before reading
}

TEST_CASE("Older items end early") {
  TestReport report;
  const std::string target = "F0 40 07 01 00 00 00 09 00 00 00 00 00 FF FF 00 05 ";
  // The length is 8 + 9 + 4 = 21, hex 15: the record stops after the offset, without the two bytes
  // that tell whether the value is from the server. The item must then keep its default.
  const std::string place = "F0 41 07 01 00 00 00 15 " + target + "00 03 01 02 ";
  DSFieldAssociationItem plain;
  CHECK(load(report, bytesOfHex(place), plain) == 0);
  CHECK(plain.valueIndex == 5);
  CHECK(plain.recordOffset == 0x102);
  CHECK_FALSE(plain.fromServer);

  // It adds up nothing, at no pair and in no cross-tab.
  const std::string noField = "00 00 00 00 00 FF FF ";
  DSSummaryAssociationItem summary;
  // 29 bytes of place, 4 for the pair and cross-tab, 7 for the missing field and 2 more make 42,
  // hex 2A. No second index follows, so it stays unset.
  CHECK(load(report, bytesOfHex("F0 14 07 01 00 00 00 2A " + place + "FF FF 00 00 " + noField + "04 00"),
             summary) == 0);
  CHECK(summary.secondIndex == kNoIndex);
}

TEST_CASE("An item refuses a field of another kind") {
  TestReport report;
  DSDatabaseFieldAssociationItem column(&report.field("Orders.Amount"));
  std::string bytes = bytesOf(report, column);
  // Only the outer tag changes, so a formula item is read whose stored field is still a column.
  bytes[1] = 8;  // the tag of a formula
  DSFormulaAssociationItem formula;
  CHECK(load(report, bytes, formula) == error::unsupportedVersion);
}

TEST_CASE("Items come back from their stored form") {
  TestReport report;
  report.addGroup(report.field("Customers.Country"));
  RDFieldDefinition& amount = report.field("Orders.Amount");
  RDSQLExpressionFieldDefinition* expression = nullptr;
  must(report.fields().GetSQLExpressionField("Upper", expression));
  expression->SetExpressionText("UPPER(Name)");
  RDFormulaFieldDefinition& net = report.addFormula("Net", "{Orders.Amount} * 2");
  const FieldReference use(nullptr, &net);

  DSSQLExpressionAssociationItem upper(expression, 8, 2);
  upper.valueIndex = 7;
  // The values set above differ from one another, so a value that is lost or swapped shows up. The
  // expression's text was never set on the item; it comes from the field.
  const auto upperAgain = reread(report, upper);
  CHECK(upperAgain->GetTarget() == expression);
  CHECK(upperAgain->recordOffset == 8);
  CHECK(upperAgain->nullBitIndex == 2);
  CHECK(upperAgain->valueIndex == 7);
  CHECK(upperAgain->expressionText == "UPPER(Name)");

  DSFormulaAssociationItem formula(&net, 8, 2, EvaluationLevel::WhilePrinting);
  const auto formulaAgain = reread(report, formula);
  CHECK(formulaAgain->evaluationLevel == EvaluationLevel::WhilePrinting);  // not the one that the formula has
  CHECK(formulaAgain->compiledCopy.Matches(&net));

  DSSummaryAssociationItem summary(&report.summary(amount, 1, vrSTMaximum));
  summary.fromServer = true;
  summary.secondIndex = 9;
  const auto summaryAgain = reread(report, summary);
  CHECK(summaryAgain->fromServer);
  CHECK(summaryAgain->secondIndex == 9);
  // Compared with its own field nothing has changed, while the same maximum at another group level
  // counts as a change.
  CHECK_FALSE(summaryAgain->IsChanged(*summary.GetField(), kNothingChanged));
  CHECK(summaryAgain->IsChanged(report.summary(amount, 0, vrSTMaximum), kNothingChanged));
}
