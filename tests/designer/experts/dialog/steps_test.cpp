/*
 * Drives the expert dialog by queued scripts and checks which tabs it shows, which step it moves
 * to and when it can be finished. A test fills a ReportExpertInfo as far as its case needs, queues
 * the script and the answers to expected messages, and then calls RunReportExpert, which works
 * through them while the dialog is open. Its result tells whether the expert was finished or
 * cancelled, and DialogScript::failures has to be read after it. The helpers tabsAre and stepIs
 * make checks that a script runs between two presses.
 */
#include "designer/experts/dialog/steps.h"

#include "charts/chart/chart_style.h"
#include "designer/controls/picked_row.h"
#include "designer/experts/dialog/run_expert.h"
#include "dialogs/report-expert.h"
#include "dialogs/report-fields.h"
#include "dialogs/sort-order.h"
#include "framework/app/message.h"
#include "olap/outline/star_report.h"
#include "platform/window/script_steps.h"
#include "platform/window/tab.h"
#include "support/expert_ids.h"
#include "support/format_pages.h"
#include "text_ids.h"

namespace vr {
namespace {

using namespace report_expert;

// The mask asks for the text alone. The result of GetItem is not looked at, so the index must be
// that of an existing tab.
std::string nameOfTab(CTabCtrl& tabs, int tab) {
  TCITEM item{TCIF_TEXT, "", -1, 0};
  tabs.GetItem(tab, item);
  return item.text;
}

// The expected names are copied into the check, because it runs when the script reaches it, after
// this function has returned. Each name is followed by a bar, the last one too, so two tabs read
// "Data|Links|".
auto tabsAre(std::string expected) {
  return [expected](CDialog& dialog) {
    auto& tabs = dynamic_cast<CTabCtrl&>(*dialog.GetDlgItem(reportExpert::kTabs));
    std::string names;
    for (int i = 0; i < tabs.GetItemCount(); ++i) names += nameOfTab(tabs, i) + "|";
    CHECK(names == expected);
    // A mismatch is reported by CHECK, and the script still goes on to its next step and can close
    // the dialog.
    return true;
  };
}

// Compares the name of the selected tab and not its index, since the same step stands at different
// places in different experts.
auto stepIs(std::string expected) {
  return [expected](CDialog& dialog) {
    auto& tabs = dynamic_cast<CTabCtrl&>(*dialog.GetDlgItem(reportExpert::kTabs));
    CHECK(nameOfTab(tabs, tabs.GetCurSel()) == expected);
    return true;
  };
}

}  // namespace

// The tabs are compared as one string, so a step that is missing, superfluous or out of order
// fails the case.
TEST_CASE("Each expert has its own steps") {
  struct {
    ExpertKind kind;
    const char* tabs;
  } const cases[] = {
      {ExpertKind::Standard, "Data|Links|Fields|Group|Total|Top N|Chart|Select|Style|"},
      {ExpertKind::FormLetter, "Data|Links|Fields|Group|Total|Select|Form Letter|"},
      {ExpertKind::Form, "Data|Links|Fields|Group|Total|Select|Form|"},
      {ExpertKind::CrossTab, "Data|Links|Cross-Tab|Style|Customize Style|Chart|Select|"},
      {ExpertKind::ContainSubreport, "Data|Links|Fields|Group|Total|Top N|Chart|Select|Subreport|Style|"},
      {ExpertKind::MailingLabels, "Data|Links|Fields|Label|Select|"},
      {ExpertKind::DrillDown, "Data|Links|Fields|Group|Total|Top N|Drill|Chart|Select|Style|"},
  };
  // Report and settings are made anew for each kind, so no expert sees what another one left.
  // Nothing is changed before the cancel, and no answer to a question is prepared.
  for (const auto& c : cases) {
    TestReport report;
    ReportExpertInfo settings(&report.document());
    DialogScript(reportExpert::kTemplate).expect(tabsAre(c.tabs)).press(IDCANCEL).queue();
    CHECK(!RunReportExpert(nullptr, c.kind, settings));
    CHECK(DialogScript::failures() == "");
  }
}

// Total needs a group, and Top N needs a group and a total. With neither present both lead to
// Group, the first of the missing steps. Back then goes to Fields, which shows that the expert
// really stands at Group and has not merely marked its tab.
TEST_CASE("A step that cannot be taken yet leads to the one that is missing") {
  using enum reportExpert::Id;
  TestReport report;
  ReportExpertInfo settings(&report.document());
  DialogScript::answer("choose Group(s) first", IDOK);
  DialogScript::answer("choose Group(s) and Total(s) first", IDOK);
  DialogScript(kTemplate)
      .select(kTabs, "Total")
      .expect(stepIs("Group"))
      .select(kTabs, "Top N")
      .expect(stepIs("Group"))
      .press(kBack)
      .expect(stepIs("Fields"))
      .press(IDCANCEL)
      .queue();
  CHECK(!RunReportExpert(nullptr, ExpertKind::Standard, settings));
  CHECK(DialogScript::failures() == "");
}

// Next goes from Group straight to Chart, as Total and Top N need groups, and Back skips the same
// two. The later presses lead to Chart, Select and Style. Style is the last step, so the keyboard
// focus that was on Next has to move to OK.
TEST_CASE("Who wants no groups goes on by the keyboard, past what needs them, and finishes") {
  using enum reportExpert::Id;
  TestReport report;
  ReportExpertInfo settings(&report.document());
  settings.AddField(report.field("Orders.Amount"));
  // The focus is put on Next by hand, so that the later check can show it moving away.
  const auto focusesNext = [](CDialog& d) {
    d.GetDlgItem(kNext)->SetFocus();
    return true;
  };
  DialogScript(kTemplate)
      .select(kTabs, "Group")
      .press(kNext)
      .expect(stepIs("Chart"))
      .press(kBack)
      .expect(stepIs("Group"))
      .press(kNext)
      .press(kNext)
      .expect(focusesNext)
      .press(kNext)
      .expect(stepIs("Style"))
      .expect([](CDialog& d) { return CWnd::GetFocus() == d.GetDlgItem(IDOK); })
      .press(IDOK)
      .queue();
  CHECK(RunReportExpert(nullptr, ExpertKind::Standard, settings));
  CHECK(DialogScript::failures() == "");
}

// The first try at Top N brings up a message and leads to Fields. Once Germany has been added
// there as a member, the same tab opens.
TEST_CASE("Of a cube, the best members can be chosen once there are members") {
  using enum reportExpert::Id;
  const Star star;
  StarReport report(star);
  ReportExpertInfo settings(&report.document());
  settings.olapSource = true;
  DialogScript::answer("Select members for your report", IDOK);
  // The added member counts as a change, so the cancel at the end has to be confirmed.
  DialogScript::answer("want to leave this expert?", IDYES);
  DialogScript(kTemplate)
      .select(kTabs, "Fields")
      .select(kTabs, "Top N")
      .expect(stepIs("Fields"))
      .step("members", onPage(DialogScript(expertFieldsPage::kTemplate)
                                  .expand(kFieldTree, "Region")
                                  .select(kFieldTree, "Germany")
                                  .press(expertFieldsPage::kAdd)))
      .select(kTabs, "Top N")
      .expect(stepIs("Top N"))
      .step("look", looksRight("expert-top-members"))
      .press(IDCANCEL)
      .queue();
  CHECK(!RunReportExpert(nullptr, ExpertKind::Standard, settings));
  CHECK(DialogScript::failures() == "");
}

// Opens each step of six kinds in two sizes of the dialog and compares its picture. The standard
// kind is left out because all its steps occur in the drill-down expert as well.
TEST_CASE("Every step works inside the expert") {
  TestReport report;
  ReportExpertInfo settings(&report.document());
  settings.AddField(report.field("Orders.Amount"));
  // With a field, a group and a sum in place, the steps that depend on them open. Otherwise the
  // expert would lead to an earlier step and stepIs would fail.
  auto& group = settings.groups.Add(
      std::make_unique<GroupWizardInfo>(RDGroupOptions(&report.field("Customers.Country"))));
  group.summaries.Add(
      std::make_unique<GroupWizardSortItem>(SummaryOperands{&report.field("Orders.Amount"), vrSTSum}));
  for (const ExpertKind kind :
       {ExpertKind::DrillDown, ExpertKind::ContainSubreport, ExpertKind::MailingLabels,
        ExpertKind::FormLetter, ExpertKind::Form, ExpertKind::CrossTab}) {
    for (const bool isLarge : {false, true}) {
      DialogScript script(reportExpert::kTemplate);
      if (isLarge) script.resize({1150, 850});
      // The script is put together from the same table of steps that the program exports, so a new
      // step is covered without a change here. Kind and step number go into the name of the
      // picture, with "-large" for the second size, so that no two pictures share a name.
      for (const ExpertStep& step : GetExpertSteps())
        if (step.kinds.Has(kind))
          script.select(reportExpert::kTabs, resourceText(step.tab))
              .expect(stepIs(resourceText(step.tab)))
              .step("look at " + resourceText(step.tab),
                    looksRight("expert-" + std::to_string(int(kind)) + "-" + std::to_string(int(step.id)) +
                               (isLarge ? "-large" : "")));
      script.press(IDCANCEL).queue();
      DialogScript::answer("want to leave this expert?", IDYES);  // The tables were linked on the way.
      CHECK(!RunReportExpert(nullptr, kind, settings));
      CHECK(DialogScript::failures() == "");
    }
  }
}

// While the Subreport page is shown without a subreport, OK is disabled. Moving on to Style
// without making one enables it again.
TEST_CASE("A user who makes no subreport can finish without one") {
  TestReport report;
  ReportExpertInfo settings(&report.document());
  settings.AddField(report.field("Orders.Amount"));
  // Returns the comparison itself as the result of the step, where tabsAre and stepIs report
  // through CHECK and return true.
  const auto canFinish = [](bool expected) {
    return [=](CDialog& dialog) {
      return dialog.GetDlgItem(IDOK)->IsWindowEnabled() == expected;
    };
  };
  DialogScript(reportExpert::kTemplate)
      .select(reportExpert::kTabs, "Subreport")
      .expect(canFinish(false))
      .press(reportExpert::kNext)
      .expect(stepIs("Style"))
      .expect(canFinish(true))
      .press(IDOK)
      .queue();
  CHECK(RunReportExpert(nullptr, ExpertKind::ContainSubreport, settings));
  CHECK(DialogScript::failures() == "");
}

// The chart refers to its summary by index. Sorting by the average moves that summary to the
// front, so the index in the chart has to move along with the sum.
TEST_CASE("A chart goes on showing its summary when the groups are sorted by another one") {
  TestReport report;
  ReportExpertInfo settings(&report.document());
  settings.AddField(report.field("Orders.Amount"));
  auto& group = settings.groups.Add(
      std::make_unique<GroupWizardInfo>(RDGroupOptions(&report.field("Customers.Country"))));
  // The order matters: the sum stands at index 0 and the average at index 1 before the expert
  // runs.
  for (const VRSummaryType operation : {vrSTSum, vrSTAverage})
    group.summaries.Add(
        std::make_unique<GroupWizardSortItem>(SummaryOperands{&report.field("Orders.Amount"), operation}));
  settings.chart.style = makeRef<RDChartStyle>(report.definition());
  settings.chart.choice.layout = ValueGridKind::Group;
  DialogScript(reportExpert::kTemplate)
      .select(reportExpert::kTabs, "Top N")
      .step("sort", onPage(DialogScript(groupSortPage::kTemplate)
                               .step("pick", picks(groupSortPage::kSummary, "Avg of Orders.Amount"))))
      .select(reportExpert::kTabs, "Style")
      .press(IDOK)
      .queue();
  CHECK(RunReportExpert(nullptr, ExpertKind::Standard, settings));
  CHECK(DialogScript::failures() == "");
  // Makes sure that the average has really moved to the front. If the order were unchanged, the
  // next check would hold without the chart's index having been adjusted.
  REQUIRE(group.summaries[0]->operation == vrSTAverage);
  CHECK(group.summaries[int32_t(settings.chart.choice.groups.summary)]->operation == vrSTSum);
}

// The settings have no document here, unlike in the other tests. There is no Links tab, the
// attempt to reach Style brings up a message and leaves the expert at Data, and a cancel must not
// leave a document behind.
TEST_CASE("Without a table there is only the first step") {
  ReportExpertInfo settings;
  DialogScript::answer("insert table in step 1 first", IDOK);
  DialogScript(reportExpert::kTemplate)
      .expect(tabsAre("Data|Fields|Group|Total|Top N|Chart|Select|Style|"))
      .select(reportExpert::kTabs, "Style")
      .expect(stepIs("Data"))
      .press(IDCANCEL)
      .queue();
  CHECK(!RunReportExpert(nullptr, ExpertKind::Standard, settings));
  CHECK(DialogScript::failures() == "");
  CHECK(settings.document == nullptr);
}

}  // namespace vr
