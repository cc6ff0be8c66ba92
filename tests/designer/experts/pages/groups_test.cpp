// The steps "Group", "Total" and "Drill".
#include "dialogs/groups.h"

#include "charts/chart/chart_style.h"
#include "designer/experts/pages/shown_page.h"
#include "designer/grouping/group_choices.h"
#include "dialogs/report-expert.h"
#include "support/row_drags.h"

namespace vr {
namespace {

// "Customers.Country 0: Sum of Orders.Amount+": the order, and a mark for each grand total.
std::string textOf(const ReportExpertInfo& settings) {
  std::string text;
  for (auto& group : settings.groups) {
    text += group->options.GetConditionField()->GetFormulaName() + " " +
            std::to_string(group->options.GetSortDirection());
    // Condition 0 is left out, so a plain group reads "Customers.Country 0" and one by month
    // "Orders.Date 1/4".
    if (group->options.GetCondition()) text += "/" + std::to_string(group->options.GetCondition());
    // The exchange yields ": " before the first summary and ", " before later ones. A group
    // without summaries gets neither and reads "Customers.Country 0; ".
    for (const char* between = ": "; auto& summary : group->summaries) {
      text += std::exchange(between, ", ") + DescribeSummary(summary->GetSummary());
      if (summary->uses.grandTotal) text += "+";
      if (summary->uses.isPercentage) text += "%" + std::to_string(summary->uses.percentageBase);
    }
    text += "; ";
  }
  return text;
}

// The tables are expanded first so that later steps can select a field by its short name. The
// script is neither closed nor queued here, as it is handed to ExpertPages::play.
DialogScript grouping() {
  return DialogScript(expertGroupPage::kTemplate)
      .expand(expertGroupPage::kTree, "Customers")
      .expand(expertGroupPage::kTree, "Orders");
}
DialogScript totalling() {
  return DialogScript(expertTotalPage::kTemplate)
      .expand(expertTotalPage::kTree, "Customers")
      .expand(expertTotalPage::kTree, "Orders");
}

}  // namespace

TEST_CASE("Fields become groups in the order of the list") {
  using enum expertGroupPage::Id;
  // Of the two chosen fields only Orders.Amount is a number, so a new group starts with its sum
  // and a grand total, and Customers.Name adds nothing.
  const std::string sums = ": Sum of Orders.Amount+; ";
  const struct {
    const char* name;
    std::function<void(DialogScript&)> steps;
    std::string groups;
  } cases[] = {
      {"nothing", [](auto& s) { s.expect([](auto& d) { return !d.GetDlgItem(kOrder)->IsWindowVisible(); }); },
       ""},
      {"added behind the selected one",
       [](auto& s) {
         // Country and Name are there when row 0 is selected, so the double click puts Date
         // between them: Country, Date, Name.
         s.select(kTree, "Country").press(kAdd).select(kTree, "Name").press(kAdd).select(kGroups, 0);
         s.doubleClick(kTree, "Date");
       },
       "Customers.Country 0" + sums + "Orders.Date 0" + sums + "Customers.Name 0" + sums},
      {"a field heads one group",
       [](auto& s) { s.select(kTree, "Country").press(kAdd).select(kTree, "Country").press(kAdd); },
       "Customers.Country 0" + sums},
      {"moved and removed",
       [](auto& s) {
         // The list starts as Country, Name, Date with Date selected. Up gives Country, Date,
         // Name; moving row 0 down gives Date, Country, Name. Remove then takes Country, because
         // the selection has moved along with it, and Date, Name are left.
         s.select(kTree, "Country")
             .press(kAdd)
             .select(kTree, "Name")
             .press(kAdd)
             .select(kTree, "Date")
             .press(kAdd);
         s.press(kUp).select(kGroups, 0).press(kDown).press(kRemove);
       },
       "Orders.Date 0" + sums + "Customers.Name 0" + sums},
      {"dragged into the list, and within it",
       [](auto& s) {
         s.select(kTree, "Country").press(kAdd).select(kTree, "Name").press(kAdd);
         // Date ends up behind the Country row it was dropped on, while Name, dragged upwards onto
         // the same row, takes the place before it.
         s.step("drag", drag({kTree, "Date"}, {kGroups, "Customers.Country"}));
         s.step("drag", drag({kGroups, "Customers.Name"}, {kGroups, "Customers.Country"}));
       },
       "Customers.Name 0" + sums + "Customers.Country 0" + sums + "Orders.Date 0" + sums},
      {"the Delete key removes one",
       [](auto& s) {
         // Row 0 is Country, so the key leaves Name alone in the list.
         s.select(kTree, "Country")
             .press(kAdd)
             .select(kTree, "Name")
             .press(kAdd)
             .select(kGroups, 0)
             .keys("{Delete}");
       },
       "Customers.Name 0" + sums},
      {"by month, downwards",
       [](auto& s) {
         s.select(kTree, "Date")
             .press(kAdd)
             .select(kCondition, "for each month.")
             .select(kOrder, "in descending order.");
       },
       "Orders.Date 1/4" + sums},
      {"a change of a boolean needs the original order",
       [](auto& s) { s.select(kTree, "Shipped").press(kAdd).select(kCondition, "on change to yes."); },
       "Orders.Shipped 2/1" + sums},
      {"another order ends that change",
       [](auto& s) {
         // The direction goes back to 0 and the condition is dropped with it, so the text has no
         // "/1" any more.
         s.select(kTree, "Shipped").press(kAdd).select(kCondition, "on change to yes.");
         s.select(kOrder, "in ascending order.");
       },
       "Orders.Shipped 0" + sums},
  };
  for (auto& c : cases) {
    CAPTURE(c.name);
    // Each case has its own expert, since the settings outlive a played page and would leak into
    // the next case.
    ExpertPages expert;
    expert.choose({"Orders.Amount", "Customers.Name"});
    DialogScript script = grouping();
    c.steps(script);
    expert.play(makeExpertGroupPage, script);
    CHECK(textOf(expert.settings) == c.groups);
    // This holds for the case "nothing" too, because a report needs no groups.
    CHECK(expert.canFinish);
  }
}

// Share divides by the sum over all records, so its value is not settled while groups are being
// totalled. It is chosen just like Amount, yet the new group sums up Amount alone.
TEST_CASE("A new group sums up no column that is only known once all records are read") {
  using enum expertGroupPage::Id;
  ExpertPages expert;
  must(expert.addFormula("Share", "{Orders.Amount} / Sum ({Orders.Amount})").Compile());
  expert.choose({"Orders.Amount", "@Share"});
  expert.play(makeExpertGroupPage, grouping().select(kTree, "Country").press(kAdd));
  CHECK(textOf(expert.settings) == "Customers.Country 0: Sum of Orders.Amount+; ");
}

TEST_CASE("Periods are offered for fields that have them") {
  using enum expertGroupPage::Id;
  const struct {
    const char* field;
    int periods;
  } cases[] = {{"Amount", 0}, {"Time", 0}, {"Shipped", 7}, {"Date", 8}, {"Stamp", 12}};
  for (auto& c : cases) {
    CAPTURE(c.field);
    ExpertPages expert;
    expert.play(makeExpertGroupPage, grouping().select(kTree, c.field).press(kAdd).expect([&](CDialog& page) {
      auto& list = dynamic_cast<CComboBox&>(*page.GetDlgItem(kCondition));
      // A field without periods must have an empty list that is hidden as well; a count above zero
      // must go with a visible list.
      return list.GetCount() == c.periods && list.IsWindowVisible() == (c.periods > 0);
    }));
  }
}

// One expert is played several times here. Its settings carry over, so every part starts from the
// named groups that the part before it left, and the order of the parts matters.
TEST_CASE("Groups in specified order have names") {
  using enum expertGroupPage::Id;
  ExpertPages expert;
  // The dialog for the others opens while the page's script is still running, on the press of
  // kOthers, so its own script has to be queued before the page is played.
  DialogScript(groupOthersDialog::kTemplate)
      .check(groupOthersDialog::kTogether)
      .setText(groupOthersDialog::kName, "Elsewhere")
      .step("look", looksRight())
      .press(IDOK)
      .queue();
  // Chile, S"1 and Peru are added in turn, and the delete button takes Peru, the last one added.
  // Dragging S"1 onto Chile then puts it first, which leaves S"1, Chile.
  expert.play(makeExpertGroupPage, grouping()
                                       .step("look", looksRight("expert-group-empty"))
                                       .select(kTree, "Country")
                                       .press(kAdd)
                                       .step("look", looksRight("expert-group"))
                                       .select(kOrder, "in specified order.")
                                       .setText(kValue, "Chile")
                                       .press(kAddValue)
                                       .setText(kValue, "S\"1")
                                       .press(kAddValue)
                                       .setText(kValue, "Peru")
                                       .press(kAddValue)
                                       .press(kDeleteNamed)
                                       .step("drag", drag({kNamed, "S\"1"}, {kNamed, "Chile"}))
                                       .press(kOthers)
                                       .step("look", looksRight("expert-group-named")));
  // This reference is read again after the later plays, so it relies on the page keeping the same
  // group object in the settings.
  const RDGroupOptions& options = expert.settings.groups[0]->options;
  // The pointer is null for a group that is not in specified order, so the test must stop here
  // rather than read through it.
  REQUIRE(options.GetSpecifiedGroups());
  // A value is quoted in its formula with double quotes, unless it contains one itself: S"1 is put
  // between apostrophes instead.
  CHECK(options.GetSpecifiedGroups()->ranges ==
        std::vector<RDValueRange>{{"S\"1", "{Customers.Country} = 'S\"1'"},
                                  {"Chile", "{Customers.Country} = \"Chile\""}});
  CHECK(options.GetSpecifiedGroups()->othersMode == OthersMode::Together);
  CHECK(options.GetSpecifiedOthersName() == "Elsewhere");

  const auto names = [&] {
    std::string all;
    for (const RDValueRange& range : options.GetSpecifiedGroups()->ranges) all += range.name + "|";
    return all;
  };
  // Cancelling the dialog must leave the list of names as it was.
  DialogScript(namedGroupDialog::kTemplate).press(IDCANCEL).queue();
  expert.play(makeExpertGroupPage, grouping().press(kNewNamed));
  CHECK(names() == "S\"1|Chile|");
  DialogScript(namedGroupDialog::kTemplate)
      .setText(namedGroupDialog::kName, "North")
      .select(namedGroupDialog::kOperator, "is less than")
      .setText(namedGroupDialog::kFirst, "E")
      .press(IDOK)
      .queue();
  // A group made in the dialog goes behind those already there, although its condition is a range
  // and not a single value.
  expert.play(makeExpertGroupPage, grouping().press(kNewNamed));
  CHECK(names() == "S\"1|Chile|North|");

  // The value still standing in the box is taken over when the page is left.
  expert.play(makeExpertGroupPage, grouping().setText(kValue, "Peru"));  // without "Add"
  CHECK(names() == "S\"1|Chile|North|Peru|");

  // Leaving the specified order discards the names altogether, so the pointer is null again.
  expert.play(makeExpertGroupPage, grouping().select(kOrder, "in ascending order."));
  CHECK(!options.GetSpecifiedGroups());
}

// Country enters the page with no summaries and must not be given the usual sum, while Name, which
// is added on the page, does get it.
TEST_CASE("A group that a report has without a summary stays so") {
  ExpertPages expert;
  expert.choose({"Orders.Amount"});
  expert.settings.snapshot = std::make_unique<ExpertReportSnapshot>();
  expert.group("Customers.Country");
  expert.play(makeExpertGroupPage,
              grouping().select(expertGroupPage::kTree, "Name").press(expertGroupPage::kAdd));
  CHECK(textOf(expert.settings) == "Customers.Country 0; Customers.Name 0: Sum of Orders.Amount+; ");
}

// Two groups start with the same sum of Amount, and the steps work on the first one. The text of
// the second is fixed in the check, so a change that spilled over to it would show.
TEST_CASE("Each group has its own summaries") {
  using enum expertTotalPage::Id;
  const struct {
    const char* name;
    std::function<void(DialogScript&)> steps;
    std::string first;
  } cases[] = {
      {"as it was", [](auto& s) { s.step("look", looksRight("expert-total")); }, ": Sum of Orders.Amount+"},
      {"a field that cannot be summed gets its maximum",
       [](auto& s) { s.select(kTree, "Country").press(kAdd); },
       ": Sum of Orders.Amount+, Max of Customers.Country+"},
      {"another number gets the present operation",
       [](auto& s) { s.select(kOperation, "average").select(kTree, "Quantity").press(kAdd); },
       ": Avg of Orders.Amount+, Avg of Orders.Quantity+"},
      {"with another field",
       [](auto& s) {
         // This operation takes two operands, so the page has to offer a second field, and the
         // summary's description names both.
         s.select(kOperation, "correlation")
             .select(kSecond, "Quantity")
             .step("look", looksRight("expert-total-second"));
       },
       ": Cor of Orders.Amount with Orders.Quantity+"},
      {"with a number",
       [](auto& s) {
         s.select(kOperation, "Pth percentile")
             .step("look", looksRight("expert-total-number"))
             .setText(kNumber, "9");
       },
       ": Pth percentile (P = 9) of Orders.Amount+"},
      {"a number that was typed stays when another field is added",
       [](auto& s) {
         // The typed number has to be stored before the selection moves to the new summary. The
         // new one then takes over both the operation and the 9.
         s.select(kOperation, "Pth percentile").setText(kNumber, "9").select(kTree, "Quantity").press(kAdd);
       },
       ": Pth percentile (P = 9) of Orders.Amount+, Pth percentile (P = 9) of Orders.Quantity+"},
      {"a percentage has no grand total",
       [](auto& s) {
         // The grand total was on at the start. Checking the percentage both disables its box and
         // clears it, so the text ends in "%0" without a "+".
         s.check(kPercentage).expect([](auto& page) {
           return !page.GetDlgItem(kGrandTotal)->IsWindowEnabled();
         });
       },
       ": Sum of Orders.Amount%0"},
      {"a grand total can be had again", [](auto& s) { s.check(kGrandTotal, false).check(kGrandTotal); },
       ": Sum of Orders.Amount+"},
      {"of two summaries of a field the selected one goes",
       [](auto& s) { s.select(kTree, "Amount").press(kAdd).select(kOperation, "count").press(kRemove); },
       ": Sum of Orders.Amount+"},
      {"none is left",
       [](auto& s) {
         // With no summary selected, the operation box must be empty and not go on showing the
         // last operation.
         s.press(kRemove).expect(
             [](auto& page) { return page.GetDlgItem(kOperation)->GetWindowText().empty(); });
       },
       ""},
  };
  for (auto& c : cases) {
    CAPTURE(c.name);
    ExpertPages expert;
    for (const char* name : {"Customers.Country", "Customers.Name"})
      expert.group(name).summaries.Add(std::make_unique<GroupWizardSortItem>(
          SummaryOperands{&expert.field("Orders.Amount")}, SummaryUses{.grandTotal = true}));
    DialogScript script = totalling();
    c.steps(script);
    // The result of play is checked as well, because the page may refuse to be left, as it does
    // for a number out of range.
    CHECK(expert.play(makeExpertTotalPage, script));
    CHECK(textOf(expert.settings) ==
          "Customers.Country 0" + c.first + "; Customers.Name 0: Sum of Orders.Amount+; ");
  }
}

// A percentile of 101 and a rank of 0 both lie just outside what their operations accept. The page
// answers with a message and stays open, so play returns false.
TEST_CASE("A number that the operation does not take stays to be mended") {
  using enum expertTotalPage::Id;
  const struct {
    const char *operation, *number;
  } cases[] = {{"Pth percentile", "101"}, {"Nth largest", "0"}};
  for (auto& c : cases) {
    CAPTURE(c.number);
    ExpertPages expert;
    expert.group("Customers.Country")
        .summaries.Add(
            std::make_unique<GroupWizardSortItem>(SummaryOperands{&expert.field("Orders.Amount")}));
    // The answer to the message has to be waiting before play begins, as the message comes up
    // during it.
    DialogScript::answer("", IDOK);
    CHECK(!expert.play(makeExpertTotalPage,
                       totalling().select(kOperation, c.operation).setText(kNumber, c.number)));
  }
}

// Summaries are made while Net is still a number, and only then does it become a text. A sum of it
// turns into a count, a maximum can stay, and an average weighted by it falls back to the plain
// sum of Amount. Grand totals and percentages are kept.
TEST_CASE("A formula that has become a text is counted, whatever the groups did with its numbers") {
  const SummaryUses total{.grandTotal = true}, percentage{.isPercentage = true};
  const struct {
    VRSummaryType operation;
    SummaryUses uses;
    const char* expected;
  } cases[] = {
      {vrSTSum, total, "Count of @Net+"},
      {vrSTDWeightedAvg, total, "Sum of Orders.Amount+"},  // was weighted by the formula
      {vrSTSum, percentage, "Count of @Net%0"},
      {vrSTMaximum, total, "Max of @Net+"},
  };
  for (const auto& c : cases) {
    CAPTURE(c.expected);
    ExpertPages expert;
    RDFormulaFieldDefinition& net = expert.addFormula("Net", "{Orders.Amount} * 2");
    must(net.Compile());
    // In the weighted average Net is the second operand, so the page has to look beyond the
    // summarized field.
    const SummaryOperands summary = c.operation == vrSTDWeightedAvg
                                        ? SummaryOperands{&expert.field("Orders.Amount"), c.operation, &net}
                                        : SummaryOperands{&net, c.operation};
    expert.group("Customers.Country").summaries.Add(std::make_unique<GroupWizardSortItem>(summary, c.uses));
    net.SetFormulaText("{Customers.Name}");
    must(net.Compile());
    // The script has no steps of its own: showing and leaving the page is enough to mend the
    // summary.
    expert.play(makeExpertTotalPage, totalling());
    CHECK(textOf(expert.settings) == std::string("Customers.Country 0: ") + c.expected + "; ");
  }
}

// The number behind "%" is the place of the group whose total is the base, counted from 1, or 0
// without such a group. It starts as 1 for Country and must change whenever Country gets another
// place.
TEST_CASE("Percentages of a group follow it") {
  using enum expertTotalPage::Id;
  ExpertPages expert;
  expert.settings.snapshot = std::make_unique<ExpertReportSnapshot>();
  for (const char* name : {"Customers.Country", "Customers.Name", "Orders.Date"})
    expert.group(name).existing = true;
  expert.play(makeExpertTotalPage, totalling()
                                       .select(kTabs, "Orders.Date")
                                       .select(kTree, "Amount")
                                       .press(kAdd)
                                       .check(kPercentage)
                                       .select(kPercentageOf, "Group #1: Sum of Orders.Amount")
                                       .step("look", looksRight("expert-total-percentage")));
  // The same expert is played each time, so each check goes on from the groups that the one before
  // it left.
  const auto play = [&](const DialogScript& script) {
    expert.play(makeExpertGroupPage, script);
    return textOf(expert.settings);
  };
  const DialogScript first = DialogScript(expertGroupPage::kTemplate).select(expertGroupPage::kGroups, 0);
  // Country moves from the first place to the second, so the base goes from 1 to 2.
  CHECK(play(DialogScript(first).press(expertGroupPage::kDown)) ==
        "Customers.Name 0; Customers.Country 0; Orders.Date 0: Sum of Orders.Amount%2; ");
  // Row 0 is now Name. Without it Country is first again, and the base goes back to 1.
  CHECK(play(DialogScript(first).press(expertGroupPage::kRemove)) ==
        "Customers.Country 0; Orders.Date 0: Sum of Orders.Amount%1; ");
  // This removes Country, the base itself, and the percentage falls back to 0.
  CHECK(play(DialogScript(first).press(expertGroupPage::kRemove)) ==
        "Orders.Date 0: Sum of Orders.Amount%0; ");
}

// The chart keeps its summary as an index among the numbers of a group. Country has the maximum of
// Country, which is no number, then the sum and the average of Amount, so index 1 means the
// average. Index and group range both have to be adjusted when something before them changes.
TEST_CASE("A chart goes on showing its group and summary while others come, go and move") {
  const auto total = [](auto steps) {
    return [=](ExpertPages& expert) {
      DialogScript script(expertTotalPage::kTemplate);
      steps(script);
      expert.play(makeExpertTotalPage, script);
    };
  };
  const auto group = [](auto steps) {
    return [=](ExpertPages& expert) {
      DialogScript script = grouping();
      steps(script);
      expert.play(makeExpertGroupPage, script);
    };
  };
  const std::string average = "Avg of Orders.Amount";
  const struct {
    const char* name;
    std::function<void(ExpertPages&)> play;
    std::string shown;
  } cases[] = {
      {"a summary before it is removed",
       total([](auto& s) { s.select(expertTotalPage::kSummaries, 1).press(expertTotalPage::kRemove); }),
       "Customers.Country: " + average},
      {"a summary before it becomes a number", total([](auto& s) {
         // The maximum of Country becomes a count, which is a number and stands first, so the
         // average moves from index 1 to 2.
         s.select(expertTotalPage::kSummaries, 0).select(expertTotalPage::kOperation, "count");
       }),
       "Customers.Country: " + average},
      {"its operation changes", total([](auto& s) {
         s.select(expertTotalPage::kSummaries, 2).select(expertTotalPage::kOperation, "minimum");
       }),
       "Customers.Country: Min of Orders.Amount"},
      {"one that only the chart shows, and a total is added",
       [](ExpertPages& expert) {
         // The charted summary is not among the group's own and comes after the two numbers there,
         // hence index 2. The added total of Quantity pushes it on to 3.
         expert.settings.groups[0]->chartedSummary.Set(
             &expert.summary(expert.field("Orders.Amount"), 0, vrSTCount));
         expert.settings.chart.choice.groups.summary = 2;  // behind those of the group
         expert.play(makeExpertTotalPage,
                     totalling().select(expertTotalPage::kTree, "Quantity").press(expertTotalPage::kAdd));
       },
       "Customers.Country: Count of Orders.Amount"},
      {"its group moves down",
       group([](auto& s) { s.select(expertGroupPage::kGroups, 0).press(expertGroupPage::kDown); }),
       "Customers.Name, Customers.Country: " + average},
      {"and up again", group([](auto& s) {
         s.select(expertGroupPage::kGroups, 0).press(expertGroupPage::kDown).press(expertGroupPage::kUp);
       }),
       "Customers.Country: " + average},
      {"another group comes before it", group([](auto& s) {
         // Date is added behind Country and moved up before it. The chart still ends at Country,
         // so its range now begins with Date.
         s.select(expertGroupPage::kTree, "Date").press(expertGroupPage::kAdd).press(expertGroupPage::kUp);
       }),
       "Orders.Date, Customers.Country: " + average},
  };
  for (auto& c : cases) {
    CAPTURE(c.name);
    ExpertPages expert;
    RDFieldDefinition &country = expert.field("Customers.Country"), &amount = expert.field("Orders.Amount");
    auto& summaries = expert.group("Customers.Country").summaries;
    for (const SummaryOperands& summary : {SummaryOperands{&country, vrSTMaximum}, SummaryOperands{&amount},
                                           SummaryOperands{&amount, vrSTAverage}})
      summaries.Add(std::make_unique<GroupWizardSortItem>(summary));
    expert.group("Customers.Name")
        .summaries.Add(std::make_unique<GroupWizardSortItem>(SummaryOperands{&amount}));
    ExpertChartInfo& chart = expert.settings.chart;
    chart.style = makeRef<RDChartStyle>(expert.definition());
    chart.choice.layout = ValueGridKind::Group;
    chart.choice.groups.summary = 1;  // The country's maximum is no number.
    c.play(expert);

    // The source is built from the groups as the page left them, so the stored indexes are
    // resolved against the new lists.
    const ChartSource source(expert.settings.groups);
    const size_t innermost = chart.choice.groups.GetInnermostGroup(chart.choice.place);
    REQUIRE(innermost < source.groups.size());
    std::string shown;
    for (size_t i = chart.choice.place; i <= innermost; ++i)
      shown += (shown.empty() ? "" : ", ") + source.groups[i].name;
    // The use of at makes a summary index that was left too high fail the test instead of reading
    // past the end.
    CHECK(shown + ": " + source.groups[innermost].summaries.at(chart.choice.groups.summary).name == c.shown);
  }
}

// The digits stand for Country, Name and the details. Showing a section shows those outside it:
// "000" with row 2 gives "111". Hiding one hides those inside it: "111" with row 1 gives "100".
TEST_CASE("What lies around a section that is shown is shown too") {
  using enum expertDrillPage::Id;
  const struct {
    const char* shown;  // at first: the groups, and the details
    int chosen;
    const char* result;
  } cases[] = {{"111", 1, "100"}, {"000", 2, "111"}, {"000", 0, "100"}, {"111", 2, "110"}, {"110", 0, "000"}};
  for (auto& c : cases) {
    CAPTURE(c.shown);
    ExpertPages expert;
    expert.group("Customers.Country").existing = true;
    expert.group("Customers.Name").existing = true;
    expert.group("Orders.Date");  // It only sorts.
    auto& groups = expert.settings.groups;
    groups[0]->shown = c.shown[0] == '1', groups[1]->shown = c.shown[1] == '1';
    expert.settings.detailShown = c.shown[2] == '1';
    expert.play(makeExpertDrillPage,
                DialogScript(kTemplate).select(kSections, c.chosen).step("look", looksRight()));
    std::string result;
    for (bool shown : {groups[0]->shown, groups[1]->shown, expert.settings.detailShown})
      result += shown ? '1' : '0';
    CHECK(result == c.result);
    // The sorting group has no row on the page, which is why row 2 means the details, and it must
    // not be hidden along with the others.
    CHECK(groups[2]->shown);
  }
}

}  // namespace vr
