// The sheet that makes and changes summaries, over the orders of a SQLite file.
#include "designer/grouping/summarized_orders.h"
#include "dialogs/grouping.h"
#include "report/commands/groups/change_summary.h"
#include "report/fields/summary_field.h"
#include "support/dialog_look.h"
#include "text_ids.h"

using namespace vr;

namespace {

// Picks a group that is there already, by the text of its entry in the list. The report must
// therefore have been grouped by product in ascending order before.
DialogScript inGroup(uint16_t page) {
  return DialogScript(page).select(summaryPageOfGroup::kGroup, "Group #1: Orders.product - A");
}

}  // namespace

// The first summary brings the group by product with it, and the second finds that group in the
// list and joins it, so the report must end up with a single group.
TEST_CASE("a weighted average and a percentage of the grand total print as the database computes them") {
  using enum summaryPageOfGroup::Id;
  SummarizedOrders report;
  report.insertSummary(GroupingUse::InsertSummary, onSheet(textId::insertSummaryCaption,
                                                           DialogScript(kTemplate)
                                                               .select(kField, "price")
                                                               .select(kOperation, "weighted average")
                                                               .select(kSecond, "quantity")
                                                               .select(kGroup, "product")
                                                               .step("look", looksRight("weighted-average")))
                                                       .press(IDOK));
  report.insertSummary(GroupingUse::InsertSummary,
                       onSheet(textId::insertSummaryCaption, inGroup(kTemplate)
                                                                 .select(kField, "quantity")
                                                                 .select(kOperation, "sum")
                                                                 .check(kPercentage)
                                                                 .step("look", looksRight("percentage")))
                           .press(IDOK));
  REQUIRE(report.definition().GetNumberOfGroups() == 1);
  // One row for each product: the ids of its orders, the weighted average, then the percentage.
  // The figures have single spaces between them, so the formats must put exactly one before each
  // value and before the percent sign.
  CHECK(report.figures() ==
        report.line("SELECT group_concat(printf('%.2f', id), ' ') || printf(' %.2f', sum(price * quantity) / "
                    "sum(quantity)) || printf(' %.2f %%', 100.0 * sum(quantity) / (SELECT sum(quantity) FROM "
                    "orders)) FROM (SELECT * FROM orders ORDER BY id) GROUP BY product ORDER BY product"));
}

// Group 1 is by product and group 2 by quantity within it. The subtotal goes to both and, with the
// grand total checked, to level 0, the report itself.
TEST_CASE("a summary for all groups and the report is changed, and undo brings the old one back") {
  using enum grandTotalPage::Id;
  SummarizedOrders report;
  report.insert(onSheet(textId::insertGroupCaption,
                        DialogScript(groupPage::kTemplate).select(groupPage::kField, "product"))
                    .press(IDOK));
  report.insert(onSheet(textId::insertGroupCaption,
                        DialogScript(groupPage::kTemplate).select(groupPage::kField, "quantity"))
                    .press(IDOK));
  report.insertSummary(GroupingUse::InsertSubtotal,
                       onSheet(textId::insertSubtotalCaption, inGroup(subtotalPage::kTemplate)
                                                                  .select(kField, "quantity")
                                                                  .check(groupPage::kCustomize)
                                                                  .check(summaryPageOfGroup::kGrandTotal)
                                                                  .step("look", looksRight("subtotal")))
                           .press(IDOK));
  // Looks the object up at each call, so the result holds after a change or an undo too. Requiring
  // exactly one object also shows that a change replaces the summary and does not add another.
  const auto shown = [&](uint16_t level) -> const RDFieldObject* {
    const auto& objects =
        report.definition().GetAreaPairForLevel(level)->GetFooterArea().GetSections()[0]->GetObjects();
    REQUIRE(objects.GetSize() == 1);
    return dynamic_cast<const RDFieldObject*>(objects[0]);
  };
  const auto summary = [&](uint16_t level) -> const RDSummaryFieldDefinition& {
    return dynamic_cast<const RDSummaryFieldDefinition&>(*shown(level)->GetFieldDefinition());
  };
  for (uint16_t level : {0, 1, 2})
    CHECK(summary(level).GetFormulaName().starts_with("Sum of Orders.quantity"));

  const std::string before = report.stored(), printed = report.figures();
  // Opens the sheet on the design of the innermost summary and submits a command only if the sheet
  // returns a choice. Calls with IDCANCEL can thus look at the sheet without adding an undo step.
  const auto change = [&](const DialogScript& page, uint16_t button) {
    const auto made = report.askFor(GroupingUse::ChangeSummary,
                                    onSheet(textId::changeSummary, page).press(button), designOf(summary(2)));
    if (made) must(report.submit<ChangeSummaryCommand>(*shown(2), made->choice));
  };
  // The base is the count of group 1, one level above the summary that is changed, so the stored
  // base group must be 1 after OK.
  const DialogScript percentage = DialogScript(kTemplate)
                                      .select(kOperation, "count")
                                      .check(kPercentage)
                                      .select(kPercentageOf, "Group #1:Count of Orders.quantity")
                                      .step("look", looksRight("change-summary"));
  change(percentage, IDCANCEL);
  CHECK(report.stored() == before);

  change(percentage, IDOK);
  CHECK(summary(2).GetPercentageBaseGroup() == 1);
  // Opens the sheet once more to see that it starts from what was accepted: the count, and the
  // first entry of the bases, which is the one for group 1.
  change(DialogScript(kTemplate).step("percentage",
                                      [](CDialog& page) {
                                        return page.item<CComboBox>(kPercentageOf)->GetCurSel() == 0 &&
                                               page.item<CComboBox>(kOperation)->GetWindowText() == "count";
                                      }),
         IDCANCEL);
  change(DialogScript(kTemplate).select(kOperation, "Nth largest").setText(kNumber, "2"), IDOK);
  CHECK(summary(2).GetOperands().parameter == 2);
  change(DialogScript(kTemplate).select(kOperation, "correlation").step("look", looksRight("changed-label")),
         IDCANCEL);
  // Of the five calls of change(), two ended with OK, the count and the 2nd largest, so two undos
  // lead back to the sum.
  must(report.document().Undo());
  must(report.document().Undo());
  // The summary of group 1 was not changed, so it serves as the pattern for what group 2 must show
  // again.
  CHECK(summary(2).GetOperands() == summary(1).GetOperands());
  CHECK(report.figures() == printed);
}

// The grand total as a percentage of itself is 100 whatever the orders hold, so the test is about
// the decimals: 100.00, though quantity has whole numbers.
TEST_CASE("a sum of whole numbers has decimals once it is shown as a percentage") {
  using enum grandTotalPage::Id;
  SummarizedOrders report;
  report.insertSummary(GroupingUse::InsertGrandTotal,
                       onSheet(textId::insertGrandTotalCaption,
                               DialogScript(kTemplate).select(kField, "quantity").select(kOperation, "sum"))
                           .press(IDOK));
  const auto& objects =
      report.definition().GetReportAreaPair()->GetFooterArea().GetSections()[0]->GetObjects();
  const auto& total = dynamic_cast<const RDFieldObject&>(*objects[0]);
  const auto change =
      report.askFor(GroupingUse::ChangeSummary,
                    onSheet(textId::changeSummary, DialogScript(kTemplate).check(kPercentage)).press(IDOK),
                    designOf(dynamic_cast<const RDSummaryFieldDefinition&>(*total.GetFieldDefinition())));
  REQUIRE(change);
  must(report.submit<ChangeSummaryCommand>(total, change->choice));
  CHECK(report.figures().ends_with(" 100.00 % "));
}

// The 100th percentile is the largest value, which lets SQL compute it as max(quantity). The space
// at the front of the format keeps a part of a number from matching: with a maximum of 50.00, a
// printed 150.00 would fail.
TEST_CASE("a grand total prints at the report's end") {
  using enum grandTotalPage::Id;
  SummarizedOrders report;
  report.insertSummary(GroupingUse::InsertGrandTotal,
                       onSheet(textId::insertGrandTotalCaption, DialogScript(kTemplate)
                                                                    .select(kField, "quantity")
                                                                    .select(kOperation, "Pth percentile")
                                                                    .setText(kNumber, "100")
                                                                    .step("look", looksRight("grand-total")))
                           .press(IDOK));
  CHECK(report.figures().ends_with(report.line("SELECT printf(' %.2f', max(quantity)) FROM orders")));
}

// The report gets one sum of quantity by product. Each case then varies the page that made it and
// tells whether OK may be pressed.
TEST_CASE("OK waits for a complete summary that the report does not show yet") {
  using enum summaryPageOfGroup::Id;
  SummarizedOrders report;
  report.insert(onSheet(textId::insertGroupCaption,
                        DialogScript(groupPage::kTemplate).select(groupPage::kField, "product"))
                    .press(IDOK));
  const DialogScript sum = inGroup(kTemplate).select(grandTotalPage::kField, "quantity");
  report.insertSummary(GroupingUse::InsertSummary, onSheet(textId::insertSummaryCaption, sum).press(IDOK));
  const auto with = [&](uint16_t operation, const char* number) {
    return DialogScript(sum).select(kOperation, int(operation)).setText(kNumber, number);
  };
  // In the list that offeredSummaries() gives for quantity, places and operation numbers agree
  // from 7 on, so 14 and 15 are right as either.
  constexpr uint16_t kPercentile = 14, kNthLargest = 15;
  // OK is off for what the report shows already, and choosing the field product leads to the
  // existing group, so it counts as the same. Nth largest refuses 0, 101 and an empty number but
  // takes 100, while a percentile may be 0.
  const struct {
    const char* what;
    DialogScript page;
    bool ok;
  } cases[] = {
      {"the same", sum, false},
      {"with a grand total", DialogScript(sum).check(kGrandTotal), true},
      {"as a percentage", DialogScript(sum).check(kPercentage), true},
      {"of a new group", DialogScript(sum).select(kGroup, "day"), true},
      {"of the group's own field", DialogScript(sum).select(kGroup, "product"), false},
      {"another operation", DialogScript(sum).select(kOperation, "average"), true},
      {"the 0th", with(kNthLargest, "0"), false},
      {"the 100th", with(kNthLargest, "100"), true},
      {"the 101st", with(kNthLargest, "101"), false},
      {"no number", with(kNthLargest, ""), false},
      {"the 0th percentile", with(kPercentile, "0"), true},
  };
  const std::string before = report.stored();
  // Each sheet is closed with Cancel, so askFor() must return nothing, and no case can alter what
  // the next one finds.
  for (auto& c : cases) {
    CAPTURE(c.what);
    CHECK(!report.askFor(
        GroupingUse::InsertSummary,
        onSheet(textId::insertSummaryCaption, c.page).step("OK", hasOk(c.ok)).press(IDCANCEL)));
  }
  CHECK(report.stored() == before);
}

TEST_CASE("a summary by a field that groups the report already goes to that group, whatever its order") {
  using enum summaryPageOfGroup::Id;
  SummarizedOrders report;
  report.insert(onSheet(textId::insertGroupCaption, DialogScript(groupPage::kTemplate)
                                                        .select(groupPage::kField, "product")
                                                        .select(groupPage::kOrder, "in descending order."))
                    .press(IDOK));
  // The group has an order already, so the sheet must turn the choice of order off once product is
  // selected.
  report.insertSummary(
      GroupingUse::InsertSummary,
      onSheet(textId::insertSummaryCaption,
              DialogScript(kTemplate)
                  .select(kField, "quantity")
                  .select(kGroup, "product")
                  .expect([](CDialog& page) { return !page.GetDlgItem(kOrder)->IsWindowEnabled(); }))
          .press(IDOK));
  CHECK(report.definition().GetNumberOfGroups() == 1);
  // The direction is still that of the first dialog, so the summary has not written one of its own
  // over it.
  CHECK(report.group().GetGroupOptions().GetSortDirection() == vrDescendingOrder);
}

// With day chosen, the sheet starts at the existing group, whose order is fixed. Another
// condition, each month, means a group yet to be made, so the order can be chosen and names can be
// given.
TEST_CASE("a summary by named groups of a date gets a group of its own beside that for each day") {
  using enum summaryPageOfGroup::Id;
  SummarizedOrders report;
  report.insert(
      onSheet(textId::insertGroupCaption, DialogScript(groupPage::kTemplate).select(groupPage::kField, "day"))
          .press(IDOK));
  // Makes a check for a step. The inner lambda copies the flag, since it runs only when the sheet
  // is open, after this call has returned.
  const auto hasOrder = [](bool enabled) {
    return [=](CDialog& page) {
      return page.GetDlgItem(groupPage::kOrder)->IsWindowEnabled() == enabled;
    };
  };
  // Used twice: first with OK, and then, once the group exists, with Cancel. Each use appends to a
  // copy.
  const DialogScript named = onSheet(textId::insertSummaryCaption, DialogScript(kTemplate)
                                                                       .select(kField, "quantity")
                                                                       .select(kGroup, "day")
                                                                       .expect(hasOrder(false))
                                                                       .select(kCondition, "for each month.")
                                                                       .expect(hasOrder(true))
                                                                       .select(kOrder, "in specified order."))
                                 .step("name", onPage(DialogScript(specifiedOrderPage::kTemplate)
                                                          .setText(specifiedOrderPage::kValue, "2/28/2001")
                                                          .keys("{Enter}")));
  report.insertSummary(GroupingUse::InsertSummary, DialogScript(named).press(IDOK));
  REQUIRE(report.definition().GetNumberOfGroups() == 2);
  const RDGroupOptions& options = report.definition().GetGroupAreaPair(1)->GetGroupOptions();
  REQUIRE(options.GetSpecifiedGroups());
  CHECK(options.GetSpecifiedGroups()->ranges.size() == 1);

  // Another such summary would lose its names to that group. The order can be left again.
  CHECK(!report.askFor(GroupingUse::InsertSummary,
                       DialogScript(named)
                           .step("OK", hasOk(false))
                           .step("leave it", onPage(DialogScript(kTemplate).expect(hasOrder(true))))
                           .press(IDCANCEL)));
}

TEST_CASE("only a hierarchy can be summed up across, and it has no percentages") {
  using enum summaryPageOfGroup::Id;
  SummarizedOrders report;
  report.insert(
      onSheet(textId::insertGroupCaption, DialogScript(groupPage::kTemplate).select(groupPage::kField, "id"))
          .press(IDOK));
  const auto isEnabled = [](uint16_t control, bool enabled) {
    return [=](CDialog& page) {
      return page.GetDlgItem(control)->IsWindowEnabled() == enabled;
    };
  };
  // The same group is first plain and then a hierarchy. askFor() only returns the design and
  // inserts nothing, so the second round starts without a summary from the first.
  for (bool hierarchical : {false, true}) {
    CAPTURE(hierarchical);
    // Sets the options on the group directly and not by a command. The hierarchy gets two fields,
    // one that identifies an instance and one that names its parent; both are cleared for the
    // plain group.
    GroupDesign design = report.design();
    design.options.hierarchical = hierarchical;
    design.options.SetInstanceIdField(hierarchical ? &report.field("Orders.id") : nullptr);
    design.options.SetParentIdField(hierarchical ? &report.field("Orders.quantity") : nullptr);
    report.group().SetGroupCondition(design.options);
    DialogScript page(kTemplate);
    page.select(kGroup, "Group #1: Orders.id - A")
        .select(kField, "price")
        .step("hierarchy", isEnabled(kAcrossHierarchy, hierarchical))
        .step("percentage", isEnabled(kPercentage, !hierarchical));
    if (hierarchical) page.check(kAcrossHierarchy);
    const auto sum =
        report.askFor(GroupingUse::InsertSummary, onSheet(textId::insertSummaryCaption, page).press(IDOK));
    REQUIRE(sum);
    CHECK(sum->choice.acrossHierarchy == hierarchical);

    // Another operation begins anew.
    page.select(kOperation, "average");
    // The script still checks the box for the hierarchy before it selects the average, so a result
    // without it shows that a new operation clears the choice.
    const auto average =
        report.askFor(GroupingUse::InsertSummary, onSheet(textId::insertSummaryCaption, page).press(IDOK));
    REQUIRE(average);
    CHECK(!average->choice.acrossHierarchy);
  }
}

// The numbers are compared in the order in which they are offered, which for quantity is not
// ascending: 4, 5 and 6 come before 2 and 3. The number field is offered all of 0 to 18, the text
// field only eight of them.
TEST_CASE("a field is offered the operations that suit its type") {
  SummarizedOrders report;
  const auto offered = [&](const char* field) {
    std::string numbers;
    for (VRSummaryType operation : offeredSummaries(report.field(field)))
      numbers += std::to_string(operation) + " ";
    return numbers;
  };
  CHECK(offered("Orders.quantity") == "0 1 4 5 6 2 3 7 8 9 10 11 12 13 14 15 16 17 18 ");
  CHECK(offered("Orders.product") == "4 5 6 9 15 16 17 18 ");
}
