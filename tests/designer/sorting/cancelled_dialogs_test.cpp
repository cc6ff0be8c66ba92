// Each dialog for groups, totals, orders and parameters is changed and then cancelled, over a report that has
// read its records.
#include "designer/formula/editor_frame.h"
#include "designer/grouping/grouping_sheet.h"
#include "designer/parameters/prompt/enter_values_dialog.h"
#include "designer/sorting/group_sort_expert.h"
#include "designer/sorting/hierarchy_dialog.h"
#include "designer/sorting/orders.h"
#include "designer/sorting/running_total_expert.h"
#include "designer/sorting/sort_records.h"
#include "dialogs/grouping.h"
#include "dialogs/groups.h"
#include "dialogs/parameters.h"
#include "dialogs/running-total.h"
#include "dialogs/sort-order.h"
#include "platform/window/script_steps.h"
#include "report/commands/fields/parameter_commands.h"
#include "text_ids.h"

namespace vr {

// Every case pairs the scripts for its windows with a function that opens the first of them. All
// cases share one report, so a change that slips through a Cancel would also be seen by the cases
// after it.
TEST_CASE("A dialog that was changed and cancelled leaves the report, the uses of its fields and its data") {
  using enum groupPage::Id;
  SortedOrders orders;
  RDReportDefinition& report = orders.definition();
  RDReportDocument& document = orders.document();
  // Used for both conditions of the running total, which is needed further down, where a case
  // looks it up by the name "Total".
  const RDRunningTotalCondition always;
  orders.submit<NewRunningTotalCommand>(
      "Total", RunningTotalRequest{{&orders.field("Orders.price"), vrSTSum}, always, always});
  // Plays the formula editor: Ctrl+A selects the old text so that typing replaces it, and Ctrl+S
  // saves. The formula is thus confirmed in the editor, and only the dialog that opened it is
  // cancelled.
  const auto write = [](const std::string& formula) {
    return DialogScript(FormulaEditorFrame::kFrame).keys("{Ctrl+A}" + formula + "{Ctrl+S}");
  };
  // A text parameter with a default value, a linked field and several values, so that the cases
  // below have something to lose when they change its type, defaults and values.
  orders.submit<NewParameterCommand>("Countries", FieldType::String,
                                     ParameterSettings{.defaults = {{ValueBytes::OfText("France"), "home"}},
                                                       .linkedFieldName = "Customers.country",
                                                       .multipleValues = true});
  // The lambdas of two cases use this reference, so the parameter must outlive the loop at the
  // end. No case may replace it.
  auto& parameter = *report.GetFieldManager().FindParameterFieldByName("Countries");
  // Wraps the script of one page in a script for the sheet that has this caption. Cancel is
  // pressed on the sheet after the page has been changed.
  const auto onSheet = [](uint16_t caption, const DialogScript& page) {
    return DialogScript(caption).step("page", onPage(page)).press(IDCANCEL);
  };
  const struct {
    const char* what;
    // One script for each window, the outer one first, followed by those for the windows that it
    // opens.
    std::vector<DialogScript> scripts;
    std::function<bool()> run;  // answers whether the user has confirmed
  } dialogs[] = {
      {"a new group",
       {onSheet(textId::insertGroupCaption, DialogScript(kTemplate)
                                                .select(kField, "day")
                                                .select(kOrder, "in descending order.")
                                                .select(kCondition, "for each month.")
                                                .check(kCustomize)
                                                .select(kNameField, "product"))},
       [&] {
         // The dialog works on this local design. The case asks whether anything reached the
         // report before the design was confirmed.
         GroupDesign design;
         return askForGroup(nullptr, report, GroupingUse::InsertGroup, design);
       }},
      {"a group's options, with a named group",
       {DialogScript(textId::changeGroupOptions)
            .step("order", onPage(DialogScript(kTemplate).select(kOrder, "in specified order.")))
            .step("groups", onPage(DialogScript(specifiedOrderPage::kTemplate)
                                       .setText(specifiedOrderPage::kValue, "Peru")
                                       .keys("{Enter}")
                                       .press(specifiedOrderPage::kEdit)))
            .press(IDCANCEL),
        DialogScript(namedGroupDialog::kTemplate)
            .setText(namedGroupDialog::kName, "Others")
            .select(namedGroupDialog::kOperator, "is not equal to")
            .press(IDOK)},
       [&] {
         // The dialog for the named group is confirmed with OK and only the sheet above it is
         // cancelled, so the confirmed group must be dropped together with the sheet.
         GroupDesign design{report.GetGroupAreaPair(0)->GetGroupOptions()};
         return askForGroup(nullptr, report, GroupingUse::ChangeGroup, design);
       }},
      {"a group's name",
       {onSheet(textId::changeGroupOptions,
                DialogScript(kTemplate).check(kCustomize).check(kFromFormula).press(kFormula)),
        write("\"x\"")},
       [&] {
         // The formula for the name is saved in the editor before the sheet is cancelled, so it
         // must not stay in the report or count as a use of a field.
         GroupDesign design{report.GetGroupAreaPair(0)->GetGroupOptions()};
         return askForGroup(nullptr, report, GroupingUse::ChangeGroup, design);
       }},
      {"the rows of a cross-tab",
       {onSheet(textId::crossTabGroupOptions, DialogScript(crossTabGroupPage::kTemplate)
                                                  .select(crossTabGroupPage::kCondition, "for each month.")
                                                  .check(crossTabGroupPage::kCustomize)
                                                  .check(crossTabGroupPage::kFromFormula)
                                                  .press(crossTabGroupPage::kFormula)),
        write("\"x\"")},
       [&] {
         // The options are made here from a field alone, so the case needs no cross-tab in the
         // report. The same is done for the chart below.
         GroupDesign design{RDGroupOptions(&orders.field("Orders.day"))};
         return askForGroup(nullptr, report, GroupingUse::CrossTabRow, design);
       }},
      {"a chart's order",
       {onSheet(
           textId::chartSortOrder,
           DialogScript(chartOrderPage::kTemplate).select(chartOrderPage::kOrder, "in descending order."))},
       [&] {
         GroupDesign design{RDGroupOptions(&orders.field("Orders.product"))};
         return askForGroup(nullptr, report, GroupingUse::ChartSort, design);
       }},
      {"a new summary",
       {onSheet(textId::insertSummaryCaption, DialogScript(summaryPageOfGroup::kTemplate)
                                                  .select(summaryPageOfGroup::kField, "price")
                                                  .select(summaryPageOfGroup::kOperation, "weighted average")
                                                  .select(summaryPageOfGroup::kSecond, "quantity")
                                                  .select(summaryPageOfGroup::kGroup, "product"))},
       [&] {
         // The answer is an optional: it holds a design only when the user has confirmed.
         return askForSummary(nullptr, report, GroupingUse::InsertSummary, SummaryDesign()).has_value();
       }},
      {"a summary",
       {onSheet(textId::changeSummary, DialogScript(grandTotalPage::kTemplate)
                                           .select(grandTotalPage::kOperation, "weighted average")
                                           .select(grandTotalPage::kSecond, "quantity"))},
       [&] {
         // Takes the first summary of the first group. If there were none, at(0) would throw and
         // the test would fail here instead of opening a dialog without a summary.
         std::vector<RDFieldDefinition*> summaries;
         report.GetGroupAreaPair(0)->CollectSummaries(summaries, false);
         return askForSummary(nullptr, report, GroupingUse::ChangeSummary,
                              designOf(dynamic_cast<const RDSummaryFieldDefinition&>(*summaries.at(0))))
             .has_value();
       }},
      {"the order of the records",
       {DialogScript(sortOrderDialog::kTemplate)
            .expand(sortOrderDialog::kFields, "Orders")
            .doubleClick(sortOrderDialog::kFields, "quantity")
            .check(sortOrderDialog::kDescending)
            .press(IDCANCEL)},
       [&] {
         return sortRecords(document);
       }},
      {"the order of the groups",
       {DialogScript(groupSortExpert::kTemplate)
            .select(groupSortExpert::kType, "Top N")
            .setText(groupSortExpert::kNumber, "3")
            .press(IDCANCEL)},
       [&] {
         return RunGroupSortExpert(nullptr, report);
       }},
      {"a hierarchy",
       {DialogScript(hierarchyDialog::kTemplate)
            .check(hierarchyDialog::kHierarchical)
            .setText(hierarchyDialog::kIndent, "1")
            .press(IDCANCEL)},
       [&] {
         // The result goes to must() and does not tell whether the user confirmed. The case
         // therefore answers false itself and relies on the comparisons in the loop.
         must(ChangeReportHierarchicalOptions(nullptr, document));
         return false;
       }},
      {"a new running total",
       {DialogScript(runningTotalExpert::kTemplate)
            .expand(runningTotalExpert::kFields, "Orders")
            .select(runningTotalExpert::kFields, "quantity")
            .press(runningTotalExpert::kTakeSummarized)
            .check(runningTotalExpert::kResetByGroup)
            .press(IDCANCEL)},
       [&] {
         return RunningTotalExpert(nullptr, report.GetFieldManager()).DoModal() == IDOK;
       }},
      {"a running total",
       {DialogScript(runningTotalExpert::kTemplate)
            .select(runningTotalExpert::kOperation, "average")
            .check(runningTotalExpert::kResetByFormula)
            .press(runningTotalExpert::kResetFormula)
            .press(IDCANCEL),
        write("1 = 1")},
       [&] {
         // Opens on the running total submitted at the top, unlike the case before, which makes a
         // new one from the field manager. Its reset formula is saved in the editor before the
         // expert is cancelled.
         RunningTotalExpert expert(nullptr, *report.GetFieldManager().FindRunningTotalFieldByName("Total"));
         return expert.DoModal() == IDOK;
       }},
      {"a new parameter with default values",
       {DialogScript(parameterDialog::kTemplate)
            .setText(parameterDialog::kName, "Country")
            .press(parameterDialog::kSetDefaults)
            .press(IDCANCEL),
        DialogScript(defaultValuesDialog::kTemplate)
            .setText(defaultValuesDialog::kValue, "Peru")
            .press(defaultValuesDialog::kAdd)
            .press(IDOK)},
       [&] {
         std::string name;
         // The new parameter comes back as a command that the caller would have to submit. A null
         // pointer afterwards means that the user did not confirm, even though the default values
         // were confirmed with OK in their own dialog.
         std::unique_ptr<QMCommand> command;
         must(RunNewParameterField(nullptr, document, name, command));
         return !!command;
       }},
      {"a parameter that becomes another",
       {DialogScript(parameterDialog::kTemplate)
            .setText(parameterDialog::kPrompt, "How many?")
            .select(parameterDialog::kType, "Number")
            .check(parameterDialog::kMultiple)
            .press(parameterDialog::kSetDefaults)
            .press(IDCANCEL),
        DialogScript(defaultValuesDialog::kTemplate)
            .select(defaultValuesDialog::kBrowseTable, "-----Orders-----")
            .select(defaultValuesDialog::kBrowseField, "quantity")
            .press(defaultValuesDialog::kAddAll)
            .press(IDOK)},
       [&] {
         // The type turns from text to number and the defaults are read from Orders.quantity, all
         // in dialogs over the existing parameter. None of it may reach the parameter, which the
         // next case uses again with the text "Peru".
         std::unique_ptr<QMCommand> command;
         must(RunEditParameterField(nullptr, document, parameter, command));
         return !!command;
       }},
      {"the values of a parameter",
       {DialogScript(enterValuesDialog::kTemplate)
            .setText(enterValuesDialog::kDiscrete, "Peru")
            .press(enterValuesDialog::kAddDiscrete)
            .press(IDCANCEL)},
       [&] {
         DSPromptingVarValue value(&parameter);
         const bool isConfirmed = PromptForParameterValues(nullptr, std::vector{&value});
         // The value object belongs to this case and not to the report, so the loop cannot see a
         // change in it. It is checked here: the "Peru" that was added must be gone after Cancel.
         CHECK(!value.IsGiven());
         return isConfirmed;
       }},
  };

  // Called for its effect, since printing makes the report read its records. It comes before the
  // flag is cleared and before the state is noted down, so that neither includes the preparation.
  static_cast<void>(orders.printed());
  document.SetModified(false);
  // The state that each case must leave behind: the records as text, and the uses of the fields as
  // text.
  const std::string records = recordsOf(report), uses = usesOf(report.GetFieldManager());
  // Stops the test if no data was read, because the check for saved data in the loop would then
  // say nothing about the dialogs.
  REQUIRE(document.HasSavedData(true));
  for (auto& dialog : dialogs) {
    CAPTURE(dialog.what);
    // The table is const, so each script is copied and the copy is queued. All of them must be
    // waiting before run() opens the first window.
    for (DialogScript script : dialog.scripts) script.queue();
    CHECK(!dialog.run());
    // Checked in every round, so that a script that went wrong is reported with the name of its
    // own case.
    CHECK(DialogScript::failures() == "");
    CHECK(recordsOf(report) == records);
    // Dialogs may use fields for a while, for example in a formula that is then given up. Such
    // uses must be released again by the time the dialog is closed.
    CHECK(usesOf(report.GetFieldManager()) == uses);
    // A change that was made and taken back could leave the texts equal and still cost the report
    // its data, so this is checked apart from them.
    CHECK(document.HasSavedData(true));
    CHECK(!document.IsModified());
  }
}

}  // namespace vr
