/*
 * Plays scripted user input into the two ranking experts and checks which options end up on the
 * groups. A script is queued before the call that opens the dialog, and its mismatches gather in
 * DialogScript::failures(), so that is read after the run. One case runs the cross-tab expert as a
 * dialog of its own; the other puts both experts on a stage as child pages, where UpdateData(true)
 * takes the place of OK.
 */
#include "designer/sorting/cross_tab_sort_expert.h"
#include "designer/sorting/group_sort_expert.h"
#include "dialogs/sort-order.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_report.h"

namespace vr {

TEST_CASE("The rows of a cross-tab are ranked by one of its summaries") {
  using enum crossTabSortExpert::Id;
  TestReport report;
  RDFieldDefinition& amount = report.field("Orders.Amount");
  const SummaryOperands summaries[] = {{&amount, vrSTSum}, {&amount, vrSTAverage}};
  QMOwnerArray<RDGroupOptions> groups;
  // Without groups the call returns false, and no script is queued because no dialog is expected.
  CHECK(!RunCrossTabTopNExpert(nullptr, groups, summaries));
  for (const char* field : {"Customers.Country", "Customers.Name"})
    groups.Add(std::make_unique<RDGroupOptions>(&report.field(field)));

  // The type is chosen before the other tab is entered, so this cancel also has to drop what the
  // first tab held.
  DialogScript(kTemplate).select(kType, "Top N").select(kTabs, 1).press(IDCANCEL).queue();
  CHECK(!RunCrossTabTopNExpert(nullptr, groups, summaries));
  CHECK(groups[0]->GetTopOrBottomN() == 0);

  DialogScript(kTemplate)
      .step("look", looksRight("crossTabSortExpert-all"))
      .select(kType, "Top N")
      .select(kSummary, "Avg of Orders.Amount")
      .setText(kNumber, "3")
      .step("look", looksRight("crossTabSortExpert-top"))
      .press(IDOK)
      .queue();
  CHECK(RunCrossTabTopNExpert(nullptr, groups, summaries));
  CHECK(DialogScript::failures() == "");
  CHECK(groups[0]->GetTopOrBottomN() == 3);
  CHECK(groups[0]->GetSortDirection() == vrDescendingOrder);
  // The ranking is stored as an index into summaries: the average is the second entry, hence 1.
  CHECK(groups[0]->rankingSummary == 1);
  CHECK(groups[1]->GetTopOrBottomN() == 0);
}

TEST_CASE("Both experts are pages of another one too, which takes what they hold when it goes on") {
  TestReport report;
  QMOwnerArray<GroupWizardInfo> groups;
  GroupWizardInfo& group =
      groups.Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(&report.field("Customers.Country"))));
  const SummaryOperands sum{&report.field("Orders.Amount"), vrSTSum};
  group.summaries.Add(std::make_unique<GroupWizardSortItem>(sum));
  QMOwnerArray<RDGroupOptions> rows;
  rows.Add(std::make_unique<RDGroupOptions>(&report.field("Customers.Country")));
  Stage stage("list 100 w365 h211");
  GroupSortExpert sorting(&stage, GroupSortExpert::AsPage, groups);
  CrossTabTopNExpert ranking(&stage, CrossTabTopNExpert::AsPage, rows, {&sum, 1});
  stage.open();
  for (TabbedSortExpert* page :
       {static_cast<TabbedSortExpert*>(&sorting), static_cast<TabbedSortExpert*>(&ranking)}) {
    REQUIRE(page->CreateChild(&stage));
    stage.PlaceOver(100, *page);
    page->ShowWindow();
    DialogScript(page->templateId())
        .select(crossTabSortExpert::kType, "Bottom N")
        .step("look", looksRight())
        .run(*page);
    CHECK(page->UpdateData(true));
    page->ShowWindow(SW_HIDE);
  }
  CHECK(DialogScript::failures() == "");
  // The scripts type no number, so 5 is what the pages offer by themselves.
  CHECK(group.options.GetTopOrBottomN() == 5);
  CHECK(group.summaries[0]->sortDirection == vrAscendingOrder);
  CHECK(rows[0]->GetTopOrBottomN() == 5);
}

}  // namespace vr
