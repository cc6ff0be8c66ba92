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
#include "platform/window/script_steps.h"
#include "report/commands/fields/parameter_commands.h"

namespace vr {

TEST_CASE("A dialog that was changed and cancelled leaves the report, the uses of its fields and its data") {
  SortedOrders orders;
  RDReportDefinition& report = orders.definition();
  RDReportDocument& document = orders.document();
  const RDRunningTotalCondition always;
  orders.submit<NewRunningTotalCommand>(
      "Total", RunningTotalRequest{{&orders.field("Orders.price"), vrSTSum}, always, always});
  const auto write = [](const std::string& formula) {
    return DialogScript(FormulaEditorFrame::kFrame).keys("{Ctrl+A}" + formula + "{Ctrl+S}");
  };
  orders.submit<NewParameterCommand>("Countries", FieldType::String,
                                     ParameterSettings{.defaults = {{ValueBytes::OfText("France"), "home"}},
                                                       .linkedFieldName = "Customers.country",
                                                       .multipleValues = true});
  auto& parameter = *report.GetFieldManager().FindParameterFieldByName("Countries");
  const auto onSheet = [](uint16_t caption, const DialogScript& page) {
    return DialogScript(caption).step("page", onPage(page)).press(IDCANCEL);
  };
  const struct {
    const char* what;
    std::vector<DialogScript> scripts;
    std::function<bool()> run;  // answers whether the user has confirmed
  } dialogs[] = {
      {"a new group",
       {onSheet(17119, DialogScript(16467)
                           .select(16927, "day")
                           .select(16928, "in descending order.")
                           .select(17056, "for each month.")
                           .check(17273)
                           .select(17123, "product"))},
       [&] {
         GroupDesign design;
         return askForGroup(nullptr, report, GroupingUse::InsertGroup, design);
       }},
      {"a group's options, with a named group",
       {DialogScript(16878)
            .step("order", onPage(DialogScript(16467).select(16928, "in specified order.")))
            .step("groups", onPage(DialogScript(16540).setText(17064, "Peru").keys("{Enter}").press(16991)))
            .press(IDCANCEL),
        DialogScript(16643).setText(4480, "Others").select(4402, "is not equal to").press(IDOK)},
       [&] {
         GroupDesign design{report.GetGroupAreaPair(0)->GetGroupOptions()};
         return askForGroup(nullptr, report, GroupingUse::ChangeGroup, design);
       }},
      {"a group's name",
       {onSheet(16878, DialogScript(16467).check(17273).check(17667).press(16711)), write("\"x\"")},
       [&] {
         GroupDesign design{report.GetGroupAreaPair(0)->GetGroupOptions()};
         return askForGroup(nullptr, report, GroupingUse::ChangeGroup, design);
       }},
      {"the rows of a cross-tab",
       {onSheet(18047,
                DialogScript(16723).select(17056, "for each month.").check(17273).check(17667).press(16711)),
        write("\"x\"")},
       [&] {
         GroupDesign design{RDGroupOptions(&orders.field("Orders.day"))};
         return askForGroup(nullptr, report, GroupingUse::CrossTabRow, design);
       }},
      {"a chart's order",
       {onSheet(17298, DialogScript(22003).select(16928, "in descending order."))},
       [&] {
         GroupDesign design{RDGroupOptions(&orders.field("Orders.product"))};
         return askForGroup(nullptr, report, GroupingUse::ChartSort, design);
       }},
      {"a new summary",
       {onSheet(17120, DialogScript(16471)
                           .select(17036, "price")
                           .select(16930, "weighted average")
                           .select(17407, "quantity")
                           .select(16927, "product"))},
       [&] {
         return askForSummary(nullptr, report, GroupingUse::InsertSummary, SummaryDesign()).has_value();
       }},
      {"a summary",
       {onSheet(16963, DialogScript(16473).select(16930, "weighted average").select(17407, "quantity"))},
       [&] {
         std::vector<RDFieldDefinition*> summaries;
         report.GetGroupAreaPair(0)->CollectSummaries(summaries, false);
         return askForSummary(nullptr, report, GroupingUse::ChangeSummary,
                              designOf(dynamic_cast<const RDSummaryFieldDefinition&>(*summaries.at(0))))
             .has_value();
       }},
      {"the order of the records",
       {DialogScript(16646)
            .expand(16407, "Orders")
            .doubleClick(16407, "quantity")
            .check(1660)
            .press(IDCANCEL)},
       [&] {
         return sortRecords(document);
       }},
      {"the order of the groups",
       {DialogScript(16682).select(1710, "Top N").setText(1719, "3").press(IDCANCEL)},
       [&] {
         return RunGroupSortExpert(nullptr, report);
       }},
      {"a hierarchy",
       {DialogScript(16780).check(17669).setText(17670, "1").press(IDCANCEL)},
       [&] {
         must(ChangeReportHierarchicalOptions(nullptr, document));
         return false;
       }},
      {"a new running total",
       {DialogScript(22000)
            .expand(16407, "Orders")
            .select(16407, "quantity")
            .press(22003)
            .check(22018)
            .press(IDCANCEL)},
       [&] {
         return RunningTotalExpert(nullptr, report.GetFieldManager()).DoModal() == IDOK;
       }},
      {"a running total",
       {DialogScript(22000).select(22007, "average").check(22020).press(22021).press(IDCANCEL),
        write("1 = 1")},
       [&] {
         RunningTotalExpert expert(nullptr, *report.GetFieldManager().FindRunningTotalFieldByName("Total"));
         return expert.DoModal() == IDOK;
       }},
      {"a new parameter with default values",
       {DialogScript(16486).setText(16987, "Country").press(17570).press(IDCANCEL),
        DialogScript(16765).setText(17509, "Peru").press(17345).press(IDOK)},
       [&] {
         std::string name;
         std::unique_ptr<QMCommand> command;
         must(RunNewParameterField(nullptr, document, name, command));
         return !!command;
       }},
      {"a parameter that becomes another",
       {DialogScript(16486)
            .setText(16989, "How many?")
            .select(16988, "Number")
            .check(17521)
            .press(17570)
            .press(IDCANCEL),
        DialogScript(16765)
            .select(17150, "-----Orders-----")
            .select(17148, "quantity")
            .press(17346)
            .press(IDOK)},
       [&] {
         std::unique_ptr<QMCommand> command;
         must(RunEditParameterField(nullptr, document, parameter, command));
         return !!command;
       }},
      {"the values of a parameter",
       {DialogScript(22744).setText(17655, "Peru").press(17654).press(IDCANCEL)},
       [&] {
         DSPromptingVarValue value(&parameter);
         const bool isConfirmed = PromptForParameterValues(nullptr, std::vector{&value});
         CHECK(!value.IsGiven());
         return isConfirmed;
       }},
  };

  static_cast<void>(orders.printed());
  document.SetModified(false);
  const std::string records = recordsOf(report), uses = usesOf(report.GetFieldManager());
  REQUIRE(document.HasSavedData(true));
  for (auto& dialog : dialogs) {
    CAPTURE(dialog.what);
    for (DialogScript script : dialog.scripts) script.queue();
    CHECK(!dialog.run());
    CHECK(DialogScript::failures() == "");
    CHECK(recordsOf(report) == records);
    CHECK(usesOf(report.GetFieldManager()) == uses);
    CHECK(document.HasSavedData(true));
    CHECK(!document.IsModified());
  }
}

}  // namespace vr
