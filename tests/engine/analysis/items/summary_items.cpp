/*
 * Checks when summaries and running totals count as changed, either because their own settings
 * differ or because a formula somewhere beneath them does. An item is made from a field first;
 * then the field is edited, or a formula is entered in a ChangedFormulas set, and the item is
 * asked again. The last test stores a summary in the form that charts use and looks at what is
 * missing from it after loading.
 */
#include "stored_items.h"

using namespace vr;

TEST_CASE("A summary has changed with its operands, its place and the formulas under it") {
  TestReport report;
  report.addGroup(report.field("Customers.Country"));
  RDFieldDefinition& amount = report.field("Orders.Amount");
  RDFormulaFieldDefinition &net = report.addFormula("Net", "{Orders.Amount} * 2"),
                           &other = report.addFormula("Other", "{@Net} + 1");
  const FieldReference use(nullptr, &other);
  const RDSummaryFieldDefinition& sum = report.summary(other, 1);
  const DSSummaryAssociationItem item(&report.summary(other, 1));
  CHECK_FALSE(item.IsChanged(sum, kNothingChanged));
  // This summary and the next two each differ from the recorded one in one respect: group 0
  // instead of 1, the maximum as operation, and Amount instead of Other as the field.
  CHECK(item.IsChanged(report.summary(other, 0), kNothingChanged));
  CHECK(item.IsChanged(report.summary(other, 1, vrSTMaximum), kNothingChanged));
  CHECK(item.IsChanged(report.summary(amount, 1), kNothingChanged));

  ChangedFormulas changed;
  // Only Net is entered, though the sum is over Other. As Other is {@Net} + 1, the item has to
  // follow the chain down to Net.
  changed.Add(net);
  CHECK(item.IsChanged(sum, changed));
  // Amount is a plain column with no formula beneath it, so the same set must leave this summary
  // unchanged.
  const DSSummaryAssociationItem plain(&report.summary(amount, 1));
  CHECK_FALSE(plain.IsChanged(*plain.GetField(), changed));
}

TEST_CASE("A running total has changed with what its conditions watch") {
  using Edit = void (*)(TestReport&, RDRunningTotalFieldDefinition&);
  const struct {
    const char* what;
    Edit edit;
    // Of the edits below, only the new name is expected to leave the total unchanged.
    bool changes;
  } cases[] = {
      {"nothing", [](auto&, auto&) {}, false},
      {"another name", [](auto&, auto& total) { total.SetName("Sum"); }, false},
      {"another field",
       [](auto& report, auto& total) { total.SetSummarizedField(&report.field("Orders.Id")); }, true},
      {"another operation", [](auto&, auto& total) { total.SetSummaryOperation(vrSTMaximum, true); }, true},
      {"the condition's other field",
       [](auto& report, auto& total) {
         total.GetResetCondition().SetConditionField(&report.field("Orders.Id"));
       },
       true},
      {"the condition's field has gone",
       [](auto& report, auto&) { report.fields().RemoveField(report.field("Customers.Id")); }, true},
      {"another condition",
       [](auto&, auto& total) { total.GetEvaluateCondition().SetConditionKind(vrRTEvalOnFormula); }, true},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.what));
    TestReport report;
    RDRunningTotalFieldDefinition& total = addRunningTotal(report, "So far", report.field("Orders.Amount"));
    // The edit alters the same total that the item was made from. The item must therefore keep the
    // earlier settings itself, or it would compare the total with itself.
    const DSRunningTotalAssociationItem item(&total);
    c.edit(report, total);
    CHECK(item.IsChanged(total, kNothingChanged) == c.changes);
  }
}

TEST_CASE("A running total has changed with the formula that resets it") {
  TestReport report;
  RDFormulaFieldDefinition& isFirst = report.addFormula("First", "{Orders.Id} = 1");
  RDRunningTotalFieldDefinition& total = addRunningTotal(report, "So far", report.field("Orders.Amount"));
  total.GetResetCondition().SetConditionKind(vrRTEvalOnFormula);
  // The condition is complete before the item is made, so from here on only the set of changed
  // formulas can make a difference.
  total.GetResetCondition().SetConditionFormula(&isFirst);
  const DSRunningTotalAssociationItem item(&total);
  ChangedFormulas changed;
  CHECK_FALSE(item.IsChanged(total, changed));
  changed.Add(isFirst);
  CHECK(item.IsChanged(total, changed));

  // So has a summary over that total.
  const DSSummaryAssociationItem summary(&report.summary(total));
  CHECK(summary.IsChanged(*summary.GetField(), changed));
  CHECK_FALSE(summary.IsChanged(*summary.GetField(), kNothingChanged));
}

TEST_CASE("A chart stores its summaries without the field, and a percentage as what it is made from") {
  TestReport report;
  report.addGroup(report.field("Customers.Country"));
  RDFieldDefinition& amount = report.field("Orders.Amount");
  RDSummaryFieldDefinition &part = report.summary(amount, 1), &whole = report.summary(amount), *percentage;
  // The call sets percentage through its last argument; until then the pointer is uninitialised.
  // As must throws on failure, the lines below never use it unset.
  must(
      report.fields().GetGroupSummaryField(part.GetAreaPair(), {&part, vrSTDPercentage, &whole}, percentage));
  DSSummaryAssociationItem item(percentage), stored;
  std::string bytes;
  // Only the saving is special to charts. The result is read back with the ordinary load.
  must(report.write(bytes, [&](QMTSLVStream& stream) { return item.SaveForGrid(stream); }));
  must(load(report, bytes, stored));
  // The field is not among the stored bytes, so whoever loads the item has to set it.
  CHECK_FALSE(stored.GetTarget());
  CHECK_FALSE(item.IsChanged(*percentage, kNothingChanged));

  // Even with the field back in place, the copy does not write the same bytes as the original. It
  // was stored as what the percentage is made from, and setting the field does not undo that.
  stored.SetTarget(percentage);
  CHECK(bytesOf(report, stored) != bytesOf(report, item));
}
