/*
 * Runs the expert that sorts or ranks a report's groups by their summaries, and compares the
 * printout with SQL queries on the same orders or looks at the stored sort fields. A queued script
 * plays the user; the call that opens the dialog returns true if the sorting was changed, and
 * false on cancel or when OK changes nothing. Each group has its own tab with its own list of sort
 * keys. The last case works on a wizard's groups instead, where the result is the order and state
 * of their summary items.
 */
#include "designer/controls/picked_row.h"
#include "designer/sorting/group_sort_expert.h"
#include "designer/sorting/orders.h"
#include "dialogs/sort-order.h"
#include "platform/window/script_steps.h"
#include "platform/window/tab.h"
#include "report/commands/fields/sort_records.h"
#include "report/definition/sort_field.h"

namespace vr {
namespace {

// What a country or a customer has spent, in SQL.
std::string spentBy(const std::string& who) {
  // The subquery totals everybody who shares the outer row's value: for "country" it adds up the
  // orders of all customers in that country, not just those of the current one.
  return "(SELECT sum(x.quantity * x.price) FROM orders x JOIN customers y ON y.id = x.customer WHERE y." +
         who + " = c." + who + ")";
}

auto listIs(std::string expected) {
  // The text is captured by copy, since the step runs after listIs has returned. CHECK reports a
  // difference, and true lets the script go on.
  return [expected](CDialog& dialog) {
    auto& list = dynamic_cast<CListBox&>(*dialog.GetDlgItem(groupSortExpert::kSorted));
    std::string rows;
    for (int row = 0; row < list.GetCount(); ++row) rows += list.GetText(row) + "|";
    CHECK(rows == expected);
    return true;
  };
}

}  // namespace

TEST_CASE("Groups are printed in the order of their summaries, until that is undone") {
  using enum groupSortExpert::Id;
  SortedOrders orders;
  // Sorting the records by id first gives the orders of one customer a fixed sequence, which is
  // the last key of the expected query.
  const RDSortField byId(&orders.field("Orders.id"));
  const RDSortField* const sorts[] = {&byId};
  orders.submit<SortRecordsCommand>(sorts);
  const std::vector<std::string> before = orders.printed();
  // On the first tab Count and Sum are picked, Descending is set for the latter, and Count is
  // removed again. The second tab has a list of its own and gets Sum without Descending. So
  // countries come by falling totals, and the customers within them by rising ones.
  DialogScript(kTemplate)
      .step("count", picks(kSummary, "Count of @Amount"))
      .step("sum", picks(kSummary, "Sum of @Amount"))
      .check(kDescending)
      .step("look", looksRight("groupSortExpert-all"))
      .expect(listIs("Count of @Amount|Sum of @Amount|"))
      .select(kSorted, 0)
      .press(kRemove)
      .select(kTabs, 1)
      .expect(listIs(""))
      .step("sum", picks(kSummary, "Sum of @Amount"))
      .select(kTabs, 0)
      .expect(listIs("Sum of @Amount|"))
      .press(IDOK)
      .queue();
  CHECK(RunGroupSortExpert(nullptr, orders.definition()));
  CHECK(DialogScript::failures() == "");
  CHECK(orders.printed() == orders.ordered(spentBy("country") + " DESC, " + spentBy("name") + ", o.id"));
  std::string name;
  CHECK((orders.document().GetUndoName(name) && name == "Sort Groups"));
  DialogScript(kTemplate).press(IDOK).queue();
  CHECK(!RunGroupSortExpert(nullptr, orders.definition()));  // There is nothing new to undo.
  must(orders.document().Undo());
  CHECK(orders.printed() == before);
}

TEST_CASE("Only the groups with the highest summaries are printed, or the others under a name of their own") {
  using enum groupSortExpert::Id;
  struct Others {
    const char *typed, *printed;  // null: the others are left out
  };
  for (const Others& others : {Others{}, {"Elsewhere", "Elsewhere"}, {"", "Others"}}) {
    CAPTURE(others.printed);
    SortedOrders orders;
    DialogScript script(kTemplate);
    script.select(kType, "Top N").select(kSummary, "Sum of @Amount").setText(kNumber, "2");
    if (others.typed)
      script.setText(kOthersName, others.typed);
    else
      script.check(kWithOthers, false);
    if (others.typed && *others.typed) script.step("look", looksRight("groupSortExpert-top"));
    script.press(IDOK).queue();
    CHECK(RunGroupSortExpert(nullptr, orders.definition()));
    CHECK(DialogScript::failures() == "");

    // LIMIT 2 matches the number typed above. Only the first group is ranked, so the customers
    // within a country still go by name.
    std::vector<std::string> expected = orders.ordered(
        spentBy("country") + " DESC, c.name COLLATE report, o.day",
        "c.country IN (SELECT country FROM customers y JOIN orders x ON x.customer = y.id GROUP BY country "
        "ORDER BY sum(x.quantity * x.price) DESC LIMIT 2)");
    std::vector<std::string> printed = orders.printed();
    // With the others printed no record may be missing, so the count must equal that of all
    // orders. The ranked countries come first; cutting the printout to their number of rows keeps
    // the others out of the comparison below.
    if (others.printed) {
      CHECK(printed.size() == orders.ordered("o.id").size());
      CHECK(orders.isPrinted(others.printed));
      printed.resize(expected.size());
    }
    CHECK(printed == expected);
  }
}

TEST_CASE("A tab is left only with a number of groups that can be kept, and cancelling changes nothing") {
  using enum groupSortExpert::Id;
  SortedOrders orders;
  const std::string uses = usesOf(orders.definition().GetFieldManager());
  auto tabIs = [](int tab) {
    return [tab](CDialog& dialog) {
      return dynamic_cast<CTabCtrl&>(*dialog.GetDlgItem(kTabs)).GetCurSel() == tab;
    };
  };
  // Two numbers are refused below, 65537 and 0, and both messages need an answer. Cut to 16 bits,
  // 65537 would turn into an acceptable 1, so the range has to be checked before the number is
  // narrowed.
  for (int refused = 0; refused < 2; ++refused) DialogScript::answer("32767", IDOK);
  DialogScript(kTemplate)
      .select(kType, "Bottom N")
      .setText(kNumber, "65537")
      .select(kTabs, 1)
      .step("stay on the tab", tabIs(0))
      .setText(kNumber, "0")  // It would show all groups.
      .select(kTabs, 1)
      .step("stay on the tab again", tabIs(0))
      .setText(kNumber, "")
      .select(kTabs, 1)
      .step("go on", tabIs(1))
      .select(kTabs, 0)
      .select(kType, "Top N")
      .step("offer 5 groups",
            [](CDialog& dialog) { return dialog.GetDlgItem(kNumber)->GetWindowText() == "5"; })
      .press(IDCANCEL)
      .queue();
  CHECK(!RunGroupSortExpert(nullptr, orders.definition()));
  CHECK(DialogScript::failures() == "");
  CHECK(usesOf(orders.definition().GetFieldManager()) == uses);
  CHECK(orders.definition().GetGroupSortFields().IsEmpty());
  CHECK(orders.definition().GetGroupAreaPair(0)->GetGroupOptions().GetTopOrBottomN() == 0);
}

TEST_CASE("Groups are sorted by the summaries that the user picks, not by those that the arrow keys pass") {
  SortedOrders orders;
  const auto clickSecond = [](CDialog& dialog) {
    auto& summaries = *dialog.item<CComboBox>(groupSortExpert::kSummary);
    const Rect box = summaries.GetClientRect();
    // Five pixels from the right edge lies the arrow that drops the list. A drag with a single
    // point is a plain click.
    dragMouse(summaries, {{box.right - 5, box.height() / 2}});
    CListBox& list = *summaries.dropDownList();
    // Row 1 is the second entry. The step succeeds if the click on it has closed the list.
    const Rect row = list.GetItemRect(1);
    const Point at{row.left + 5, (row.top + row.bottom) / 2};
    hoverMouse(list, at);
    dragMouse(list, {at});
    return !summaries.GetDroppedState();
  };
  // Arrow keys move the selection but add nothing, whether the list is closed or was opened with
  // F4 and left with Escape. Space takes the selected entry, Count, and the click adds Avg after
  // it.
  DialogScript(groupSortExpert::kTemplate)
      .step("go to the summaries",
            [](CDialog& dialog) {
              dialog.GetDlgItem(groupSortExpert::kSummary)->SetFocus();
              return true;
            })
      .keys("{Down}{Down}{Up}{Up}")
      .expect(listIs(""))
      .keys("{F4}{Down}{Escape}")
      .expect(listIs(""))
      .keys("{Space}")
      .expect(listIs("Count of @Amount|"))
      .step("click", clickSecond)
      .expect(listIs("Count of @Amount|Avg of @Amount|"))
      .press(IDCANCEL)
      .queue();
  CHECK(!RunGroupSortExpert(nullptr, orders.definition()));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Who opens the list of types and picks the same one again keeps the order") {
  SortedOrders orders;
  // All is the type already, so choosing it is no change and may not clear the list.
  DialogScript(groupSortExpert::kTemplate)
      .step("sum", picks(groupSortExpert::kSummary, "Sum of @Amount"))
      .select(groupSortExpert::kType, "All")
      .expect(listIs("Sum of @Amount|"))
      .press(IDCANCEL)
      .queue();
  CHECK(!RunGroupSortExpert(nullptr, orders.definition()));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The summary that the user has picked is sorted by at first, on the tab of its group") {
  SortedOrders orders;
  std::vector<RDFieldDefinition*> summaries;
  // Pair 1 is the second group. The script selects no tab, so finding Count in the list shows that
  // the expert opened on the right one.
  orders.definition().GetGroupAreaPair(1)->CollectSummaries(summaries, false);
  DialogScript(groupSortExpert::kTemplate).expect(listIs("Count of @Amount|")).press(IDOK).queue();
  CHECK(RunGroupSortExpert(nullptr, orders.definition(), summaries[0]));
  CHECK(DialogScript::failures() == "");
  const auto& keys = orders.definition().GetGroupSortFields();
  REQUIRE(keys.GetSize() == 1);
  CHECK(keys[0]->GetField() == summaries[0]);
  CHECK(keys[0]->GetDirection() == vrDescendingOrder);
}

TEST_CASE("Ranked groups keep their summary, also when another one is selected") {
  using enum groupSortExpert::Id;
  for (const char* type : {"Top N", "Bottom N"}) {
    CAPTURE(type);
    SortedOrders orders;
    DialogScript(kTemplate).select(kType, type).select(kSummary, "Sum of @Amount").press(IDOK).queue();
    CHECK(RunGroupSortExpert(nullptr, orders.definition()));
    // Every summary of the ranked group is passed in as the preselected one, also those it is not
    // ranked by, and OK must still find nothing to change. A run uses up its script, so the next
    // one needs its own.
    for (const SummaryInOrder& summary :
         CollectSummariesInOrder(orders.definition(), *orders.definition().GetGroupAreaPair(0))) {
      DialogScript(kTemplate).press(IDOK).queue();
      CHECK(!RunGroupSortExpert(nullptr, orders.definition(), summary.field));
    }
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("Groups without summaries cannot be sorted by them") {
  TestReport report;
  report.addGroup(report.field("Customers.Country"));
  DialogScript(groupSortExpert::kTemplate).press(IDOK).queue();
  CHECK(!RunGroupSortExpert(nullptr, report.definition()));
  CHECK(DialogScript::failures() != "");  // It was never opened.
}

TEST_CASE("An expert's groups are sorted by summaries that the report does not have yet") {
  TestReport report;
  RDFieldDefinition &amount = report.field("Orders.Amount"), &id = report.field("Orders.Id");
  QMOwnerArray<GroupWizardInfo> groups;
  CHECK(!RunTopNSortDialog(nullptr, groups));
  GroupWizardInfo& group =
      groups.Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(&report.field("Customers.Country"))));
  // Besides field and operation, a summary may need a second field, as the correlation does, or a
  // number, as Nth largest does with 3.
  for (const SummaryOperands& summary : {SummaryOperands{&amount, vrSTSum},
                                         {&amount, vrSTDCorrelation, &id},
                                         {&amount, vrSTDNthLargest, nullptr, 3}})
    group.summaries.Add(std::make_unique<GroupWizardSortItem>(summary));
  DialogScript(groupSortExpert::kTemplate)
      .step("largest", picks(groupSortExpert::kSummary, "Nth largest (N = 3) of Orders.Amount "))
      .step("correlation", picks(groupSortExpert::kSummary, "Cor of Orders.Amount with Orders.Id"))
      .press(IDOK)
      .queue();
  CHECK(RunTopNSortDialog(nullptr, groups));
  CHECK(DialogScript::failures() == "");
  // Sorted summaries move to the front in the order of picking: Sum, Cor, Nth largest becomes Nth
  // largest, Cor, Sum, and Sum stays unsorted.
  CHECK(group.summaries[0]->operation == vrSTDNthLargest);
  CHECK(group.summaries[1]->operation == vrSTDCorrelation);
  CHECK(!group.summaries[2]->IsSorted());
  // The group's own field is from Customers, so Orders is found through the summaries.
  CHECK(group.UsesTable("Orders"));
  CHECK(!group.UsesTable("Products"));
}

}  // namespace vr
