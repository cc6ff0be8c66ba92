// The dialogs that a design host opens for a whole report.
#include "client/CrossTabObject.h"
#include "client/DParameterFieldDefinition.h"
#include "client/DReport.h"
#include "client/DRunningTotalFieldDefinition.h"
#include "client/FieldObject.h"
#include "client/ParameterFieldDefinition.h"
#include "client/ParameterFieldDefinitions.h"
#include "client/Report.h"
#include "client/ReportObject.h"
#include "client/ReportObjects.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "designer/formula/edited_orders.h"
#include "designer/grouping/grouped_orders.h"
#include "dialogs/alerts.h"
#include "dialogs/chart-expert.h"
#include "dialogs/enter-field-name.h"
#include "dialogs/find.h"
#include "dialogs/grouping.h"
#include "dialogs/groups.h"
#include "dialogs/page-setup.h"
#include "dialogs/parameters.h"
#include "dialogs/print-date.h"
#include "dialogs/print.h"
#include "dialogs/running-total.h"
#include "dialogs/select-expert.h"
#include "dialogs/sort-order.h"
#include "framework/options/options_store.h"
#include "report/objects/field_object.h"
#include "support/handles.h"
#include "support/measured_in.h"
#include "text_ids.h"

using namespace vr;
using client::DReport;

namespace {

// Report with an order table on which the cases below act through three views of one document:
// `design` for the calls that open dialogs, `client::Report` handles for sections and fields, and
// `definition()` for the stored groups. A change made through one view can therefore be checked
// through another. Scripts have to be queued before the call that opens their dialog, because that
// call returns only when the dialog is done.
struct DesignedOrders : GroupedOrders {
  DReport design = handleOf<DReport>(document());

  // By day and product, the inner group.
  void group() {
    // The order of insertion decides the nesting: "day" becomes group 0 with footer GF1, "product"
    // group 1 with footer GF2. Cases that name those footers or pass group indexes rely on this.
    for (const char* field : {"day", "product"})
      insert(onSheet(textId::insertGroupCaption,
                     DialogScript(groupPage::kTemplate).select(groupPage::kField, field))
                 .press(IDOK));
    // Only the flag is reset. Both insertions stay in the history, which is why `undoName()` gives
    // "Insert Group" afterwards.
    document().SetModified(false);
  }
  client::Section section(const char* name) { return handleOf<client::Report>(document()).Sections()[name]; }
  // Client collections count from 1, so this is the first object of the details section. The
  // handle is fetched anew at each call.
  client::FieldObject id() { return section("D").ReportObjects()[1].as<client::FieldObject>(); }
  std::string undoName() {
    bool can = false;
    std::string name;
    // `canUndo` answers through both arguments. Only the name is passed on; it stays empty if the
    // call doesn't fill it.
    design.canUndo(can, name);
    return name;
  }
  // The captions of the groups, from the outermost.
  std::string groups() const {
    // Each name is followed by a space, the last one too, so the expected texts end in one: two
    // groups give "Orders.day Orders.product ".
    std::string all;
    for (uint16_t i = 0; i < definition().GetNumberOfGroups(); ++i)
      all += definition().GetGroupAreaPair(i)->GetGroupOptions().GetConditionField()->GetFormulaName() + ' ';
    return all;
  }
};

}  // namespace

// No script is queued here, so each dialog counts as unexpected, and the failure text that this
// leaves behind tells which one was opened.
TEST_CASE("Each opens its dialog, and whoever cancels that leaves the report as it was") {
  DesignedOrders s;
  s.group();
  // Taken after the grouping, so that only what the dialogs do could make a difference.
  const std::string before = s.stored();
  const client::FieldObject id = s.id();
  // Property sheets are known by the text id of their caption, other dialogs by their template.
  // Both are plain numbers, so one column holds them.
  const struct {
    int dialog;
    std::function<void()> open;
  } kDialogs[] = {
      {textId::sectionExpert,
       [&] {
         s.design.formatSections({});
       }},
      {textId::insertGroupCaption,
       [&] {
         s.design.insertGroup();
       }},
      {textId::insertSummaryCaption,
       [&] {
         s.design.insertSummary(id);
       }},
      {textId::insertSummaryCaption,
       [&] {
         // The same dialog has to come up when no field is given to start from.
         s.design.insertSummary({});
       }},
      {textId::insertSubtotalCaption,
       [&] {
         s.design.insertSubtotal(id);
       }},
      {textId::insertGrandTotalCaption,
       [&] {
         s.design.insertGrandTotal(id);
       }},
      {sortOrderDialog::kTemplate,
       [&] {
         s.design.editReportRecordSortOrder(0);
       }},
      {deleteGroupDialog::kTemplate,
       [&] {
         // With groups present this asks which one to delete; in a report without groups the same
         // call opens nothing.
         s.design.DeleteGroup(0);
       }},
      {changeGroupDialog::kTemplate,
       [&] {
         s.design.changeGroupExpert(0);
       }},
      {hierarchyDialog::kTemplate,
       [&] {
         s.design.changeReportHierarchicalOptions(0);
       }},
      {runningTotalExpert::kTemplate,
       [&] {
         s.design.insertRunningTotal(id);
       }},
      {runningTotalExpert::kTemplate,
       [&] {
         s.design.newRunningTotalField(0);
       }},
      {textId::chartExpert,
       [&] {
         s.design.insertChart(0, {});
       }},
      {FormulaEditorFrame::kFrame,
       [&] {
         s.design.editRecordSelectionFormula(0);
       }},
      {FormulaEditorFrame::kFrame,
       [&] {
         s.design.editGroupSelectionFormula(0);
       }},
      {selectExpert::kTemplate,
       [&] {
         s.design.selectExpert(0, id);
       }},
      {fieldNameDialog::kTemplate,
       [&] {
         s.design.newFormula(0);
       }},
      {fieldNameDialog::kTemplate,
       [&] {
         s.design.newSQLExpressionField(0);
       }},
      {parameterDialog::kTemplate,
       [&] {
         s.design.newParameterField(0);
       }},
      {printDateDialog::kTemplate,
       [&] {
         s.design.setPrintDate();
       }},
      {textId::documentProperties,
       [&] {
         s.design.changeSummaryInfo(0);
       }},
      {pageSetupDialog::kTemplate,
       [&] {
         s.design.changePageSetup(0);
       }},
      {printSetupDialog::kTemplate,
       [&] {
         s.design.PrinterSetup(0);
       }},
      {alertList::kTemplate,
       [&] {
         s.design.setReportAlerts(0);
       }},
      {findDialog::kTemplate,
       [&] {
         s.design.findTextInDesigner({}, 0);
       }},
  };
  for (const auto& [dialog, open] : kDialogs) {
    CAPTURE(dialog);
    CHECK(failureOf(open) == "");
    // The text must match in full, so a second dialog would fail the check as well. It holds one
    // line in each pass, as reading the failures also clears them.
    CHECK(DialogScript::failures() == "dialog " + std::to_string(dialog) + " was not expected\n");
    CHECK(s.stored() == before);
    // The newest step is still the one from `group()`, so a cancelled dialog has added nothing to
    // the history.
    CHECK(s.undoName() == "Insert Group");
  }
}

// A new step in the history would discard what can be redone. So one insertion is undone, each
// dialog is confirmed without a change, and the redo at the end must still work.
TEST_CASE("Whoever confirms a dialog as it opened can still redo") {
  DesignedOrders s;
  const auto report = handleOf<client::Report>(s.document());
  // The running total and the parameter are added before the groups, so that the insertion of
  // "product" is the newest step and the one that `performUndo` takes back.
  const client::RunningTotalFieldDefinition total = report.RunningTotalFields().Add("Large");
  total.SetSummarizedField("{Orders.price}");
  total.setEvaluateConditionFormula("{Orders.quantity} > 5");
  const client::ParameterFieldDefinition least = report.ParameterFields().Add("Least", vrNumberField);
  s.group();
  const std::pair<uint16_t, std::function<void()>> kDialogs[] = {
      {printDateDialog::kTemplate,
       [&] {
         s.design.setPrintDate();
       }},
      {pageSetupDialog::kTemplate,
       [&] {
         s.design.changePageSetup(0);
       }},
      {sortOrderDialog::kTemplate,
       [&] {
         s.design.editReportRecordSortOrder(0);
       }},
      {hierarchyDialog::kTemplate,
       [&] {
         s.design.changeReportHierarchicalOptions(0);
       }},
      {runningTotalExpert::kTemplate,
       [&] {
         total.as<client::DRunningTotalFieldDefinition>().editRunningTotalField(0);
       }},
      {parameterDialog::kTemplate,
       [&] {
         least.as<client::DParameterFieldDefinition>().editParameterField(0);
       }},
  };
  // This removes "product" only. "day" remains, so the hierarchy dialog still has a group to show.
  s.design.performUndo();
  const std::string undone = s.undoName();
  for (const auto& [dialog, open] : kDialogs) {
    CAPTURE(dialog);
    // Nothing is selected or typed before OK, so the dialog hands back just what it was opened
    // with.
    DialogScript(dialog).press(IDOK).queue();
    CHECK(failureOf(open) == "");
    CHECK(DialogScript::failures() == "");
    // The name alone can't tell two steps called "Insert Group" apart; the redo after the loop
    // settles that.
    CHECK(s.undoName() == undone);
  }
  s.design.performRedo();
  CHECK(s.undoName() == "Insert Group");
  // "product" is back as the inner group, so none of the six confirmations has cost the redo.
  CHECK(s.groups() == "Orders.day Orders.product ");
}

TEST_CASE("Margins that would cut off objects are questioned, and can be typed anew") {
  DesignedOrders s;
  // The margins are typed as inches while this object lives, but stored in twips, 1440 to the
  // inch: "1" becomes 1440, "0.5" becomes 720 and "8" becomes 11520.
  const MeasuredIn unit(MeasurementSystem::Inches);
  const auto ofPage = [](const char* left) {
    return DialogScript(pageSetupDialog::kTemplate).setText(pageSetupDialog::kLeft, left).press(IDOK);
  };
  ofPage("1").queue();  // They still have room.
  s.design.changePageSetup(0);
  CHECK(s.definition().GetOwnPageMargins().left == 1440);

  // One call uses up all three entries in this order: the dialog with 8 inches, the question
  // answered with No, and the dialog once more with 0.5. Only the last value is stored.
  ofPage("8").queue();
  DialogScript::answer("would no longer fit on the page", IDNO);
  ofPage("0.5").queue();
  s.design.changePageSetup(0);
  CHECK(s.definition().GetOwnPageMargins().left == 720);

  ofPage("8").queue();
  // Yes keeps the margin although objects no longer fit, so no second dialog script is queued.
  DialogScript::answer("would no longer fit on the page", IDYES);
  s.design.changePageSetup(0);
  CHECK(s.definition().GetOwnPageMargins().left == 11520);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Groups come, change their order and their options, and go") {
  using enum groupPage::Id;
  DesignedOrders s;
  s.design.DeleteGroup(0);  // There is none, and no dialog.
  // The groups are inserted here without `group()`, as the case also needs a report that has none
  // at first.
  for (const char* field : {"day", "product"}) {
    onSheet(textId::insertGroupCaption, DialogScript(kTemplate).select(kField, field)).press(IDOK).queue();
    s.design.insertGroup();
  }
  CHECK(s.groups() == "Orders.day Orders.product ");
  CHECK(s.definition().GetSection(AreaKind::Group)->GetObjects().GetSize() == 1);  // the group's name

  // Group 0, "day", moves below "product" and stays selected, so the options that open next are
  // those of "day".
  DialogScript(changeGroupDialog::kTemplate)
      .select(changeGroupDialog::kGroups, 0)
      .press(changeGroupDialog::kDown)
      .press(changeGroupDialog::kOptions)
      .queue();
  // This dialog opens from within the other one, so its script stands second in the queue.
  onSheet(textId::changeGroupOptions, DialogScript(kTemplate).select(kOrder, "in descending order."))
      .press(IDOK)
      .queue();
  s.design.changeGroupExpert(0);
  CHECK(s.groups() == "Orders.product Orders.day ");
  // "day" now has index 1, and the descending order must have moved along with it.
  CHECK(s.definition().GetGroupAreaPair(1)->GetGroupOptions().GetSortDirection() == vrDescendingOrder);
  // The move and the new options are two steps. Were they one, the second undo would take away the
  // group "product" too.
  s.design.performUndoEx(2);
  CHECK(s.groups() == "Orders.day Orders.product ");

  // The details section belongs to no group, so the call fails before it asks anything.
  CHECK(failureOf([&] { s.design.deleteGroupByGroupSection(s.section("D")); }) == "E_INVALIDARG");
  DialogScript::answer("", IDYES);  // It cannot be undone.
  // GF1 is the footer of the outermost group, "day", so "product" is the one that remains.
  s.design.deleteGroupByGroupSection(s.section("GF1"));
  CHECK(s.groups() == "Orders.product ");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Summaries stand below the object that shows their field") {
  DesignedOrders s;
  s.group();
  const client::FieldObject id = s.id();
  // Compare the same count at the end of the insertions: it becomes 1, not 2, since the grand
  // total in the report footer belongs to no group.
  CHECK(s.design.getNSummaryFieldsInGroup() == 0);
  CHECK(s.design.enableInsertSummary());

  // The group is chosen by its full caption in the list; group #1 puts the summary into GF1.
  onSheet(textId::insertSummaryCaption,
          DialogScript(summaryPageOfGroup::kTemplate)
              .select(summaryPageOfGroup::kGroup, "Group #1: Orders.day () - A"))
      .press(IDOK)
      .queue();
  s.design.insertSummary(id);
  onSheet(textId::insertGrandTotalCaption, DialogScript(grandTotalPage::kTemplate)).press(IDOK).queue();
  s.design.insertGrandTotal(id);
  CHECK(DialogScript::failures() == "");
  for (const char* footer : {"GF1", "RF"}) {
    CAPTURE(std::string(footer));
    // The objects are indexed right after this, so the case has to stop here if the section
    // doesn't hold exactly one.
    REQUIRE(s.section(footer).ReportObjects().Count() == 1);
    const auto total = s.section(footer).ReportObjects()[1].as<client::FieldObject>();
    CHECK(total.Left() == id.Left());
    CHECK(total.Width() > id.Width());  // A count may have more digits.
  }
  CHECK(s.design.getNSummaryFieldsInGroup() == 1);

  onSheet(textId::chartExpert, DialogScript(chartExpertDataPage::kTemplate))
      .press(IDOK)
      .queue();  // It shows the first total.
  s.design.insertChart(0, {});
  CHECK(DialogScript::failures() == "");
  const client::ReportObjects header = s.section("RH").ReportObjects();
  REQUIRE(header.Count() == 1);
  const auto chart = header[1].as<client::ReportObject>();
  // Both rectangles carry width and height in their last two members, not the right and bottom
  // edges. The chart is expected at 60, 40 with a size of 7200 by 4320.
  CHECK(Rect{chart.Left(), chart.Top(), chart.Width(), chart.Height()} == Rect{60, 40, 7200, 4320});
}

TEST_CASE("New totals and charts don't cover what the section has already") {
  using enum summaryPageOfGroup::Id;
  DesignedOrders s;
  s.group();
  const client::FieldObject id = s.id();
  // All entries work on the same report, and their order counts: the second summary in GF1 and the
  // second chart in RH have to find a place beside what the entry before them inserted.
  const std::pair<const char*, std::function<void()>> kInserted[] = {
      {"GF1",
       [&] {
         onSheet(textId::insertSummaryCaption,
                 DialogScript(kTemplate).select(kGroup, "Group #1: Orders.day () - A"))
             .press(IDOK)
             .queue();
         s.design.insertSummary(id);
       }},
      {"GF1",
       [&] {
         onSheet(textId::insertSummaryCaption, DialogScript(kTemplate)
                                                   .select(kGroup, "Group #1: Orders.day () - A")
                                                   .select(kOperation, "average"))
             .press(IDOK)
             .queue();
         s.design.insertSummary(id);
       }},
      {"RF",
       [&] {
         onSheet(textId::insertGrandTotalCaption, DialogScript(grandTotalPage::kTemplate))
             .press(IDOK)
             .queue();
         s.design.insertGrandTotal(id);
       }},
      {"D",
       [&] {
         // Without a reset by group, the running total goes into the details section, next to the
         // columns that are there already.
         DialogScript(runningTotalExpert::kTemplate).press(IDOK).queue();
         s.design.insertRunningTotal(id);
       }},
      {"RH",
       [&] {
         onSheet(textId::chartExpert, DialogScript(chartExpertDataPage::kTemplate)).press(IDOK).queue();
         s.design.insertChart(0, {});
       }},
      {"RH",
       [&] {
         onSheet(textId::chartExpert, DialogScript(chartExpertDataPage::kTemplate)).press(IDOK).queue();
         s.design.insertChart(0, {});
       }},
  };
  for (const auto& [section, insert] : kInserted) {
    CAPTURE(std::string(section));
    // The collection is live: the same handle gives the old count now and the new one after
    // `insert()`.
    const client::ReportObjects objects = s.section(section).ReportObjects();
    const int32_t before = objects.Count();
    insert();
    CHECK(DialogScript::failures() == "");
    REQUIRE(objects.Count() == before + 1);
    std::vector<Rect> places;
    for (int32_t i = 1; i <= objects.Count(); ++i) {
      const auto one = objects[i].as<client::ReportObject>();
      // A rectangle of the object's size at the origin is moved to its position, which yields the
      // right and bottom edges that the intersection needs.
      const Rect place = Rect{0, 0, one.Width(), one.Height()}.moved({one.Left(), one.Top()});
      // Comparing each object with the earlier ones covers every pair once; three objects take
      // three comparisons.
      for (const Rect& other : places) CHECK(place.intersected(other).empty());
      places.push_back(place);
    }
  }
}

TEST_CASE(
    "A running total that begins anew with a group stands in its footer, and is one step of the history") {
  DesignedOrders s;
  s.group();
  const client::FieldObject id = s.id();
  // Done before the report is stored for comparison, because the single undo below must take back
  // the running total but not this move.
  id.setLeft(2000);
  const std::string before = s.stored();
  DialogScript(runningTotalExpert::kTemplate)
      .check(runningTotalExpert::kResetByGroup)
      .select(runningTotalExpert::kResetGroup, 1)
      .press(IDOK)
      .queue();
  s.design.insertRunningTotal(id);
  CHECK(DialogScript::failures() == "");
  REQUIRE(s.section("GF2").ReportObjects().Count() == 1);
  const auto total = s.section("GF2").ReportObjects()[1].as<client::FieldObject>();
  // The right edges agree, not the left ones. A total 300 wider than its column at 2000 would have
  // to start at 1700.
  CHECK(total.Left() + total.Width() == id.Left() + id.Width());
  // One undo must remove both the running total field and the object that shows it, or the stored
  // report would differ.
  s.design.performUndo();
  CHECK(s.stored() == before);
}

TEST_CASE("What cannot be summed up has no totals, and a running total of another field") {
  DesignedOrders s;
  s.group();
  onSheet(textId::insertSubtotalCaption, DialogScript(subtotalPage::kTemplate)).press(IDOK).queue();
  s.design.insertSubtotal(s.id());
  const auto subtotal = s.section("GF1").ReportObjects()[1].as<client::FieldObject>();
  // No script is queued, so a dialog that opened before the refusal would show up in the failures
  // at the end.
  CHECK(failureOf([&] { s.design.insertSubtotal(subtotal); }) == "E_INVALIDARG");
  // For a subtotal the expert does open, since another field can be chosen in it, but the script
  // expects no OK at first and leaves by Cancel.
  DialogScript(runningTotalExpert::kTemplate).expect(hasOk(false)).press(IDCANCEL).queue();
  s.design.insertRunningTotal(subtotal);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The last date and the last name are whole where totals have a larger font than their columns") {
  DesignedOrders s;
  // A copy, not a reference: it gives the size to double and later restores the slot. These
  // options are shared beyond this report, so other cases would otherwise see the larger font.
  const NewObjectFont before = *GetNewObjectOptions().GetFontSlot(int(NewObjectFontSlot::SummaryField));
  GetNewObjectOptions().GetFontSlot(int(NewObjectFontSlot::SummaryField))->TwipSize = 2 * before.TwipSize;
  for (const char* field : {"Orders.day", "Customers.name"}) {
    CAPTURE(field);
    s.show(field);
    const client::ReportObjects columns = s.section("D").ReportObjects();
    // `show` has just added the field, so its column is the last object, at index `Count()`.
    const auto column = columns[columns.Count()].as<client::FieldObject>();
    // The total must come out wider than even this doubled column, which shows that its width
    // follows its own font and isn't merely copied.
    column.setWidth(column.Width() * 2);
    onSheet(textId::insertGrandTotalCaption, DialogScript(grandTotalPage::kTemplate)).press(IDOK).queue();
    s.design.insertGrandTotal(column);
    const client::ReportObjects totals = s.section("RF").ReportObjects();
    // Each pass adds one more total to the report footer, so the newest is again the last.
    const auto total = totals[totals.Count()].as<client::FieldObject>();
    CHECK(total.Left() == column.Left());
    CHECK(total.Width() > column.Width());
  }
  *GetNewObjectOptions().GetFontSlot(int(NewObjectFontSlot::SummaryField)) = before;
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The running total of a long text is as wide as other new fields") {
  DesignedOrders s;
  s.show("Customers.name");
  const auto name = s.section("D").ReportObjects()[2].as<client::FieldObject>();
  CHECK(failureOf([&] { s.design.insertSubtotal(name); }) == "E_INVALIDARG");  // It has no sum.
  std::vector<int32_t> widths;
  // The maximum of a name is a text, its count a number. The two results need different widths, so
  // each has its own limit below.
  for (const char* operation : {"maximum", "count"}) {
    DialogScript(runningTotalExpert::kTemplate)
        .select(runningTotalExpert::kOperation, operation)
        .press(IDOK)
        .queue();
    s.design.insertRunningTotal(name);
    const client::ReportObjects objects = s.section("D").ReportObjects();
    widths.push_back(objects[objects.Count()].as<client::FieldObject>().Width());
  }
  CHECK(DialogScript::failures() == "");
  CHECK(widths[0] < 5000);
  CHECK(widths[1] < 1000);
}

TEST_CASE("A print that begins while a dialog is open finds the report as it was") {
  DesignedOrders s;
  s.group();
  onSheet(textId::insertSubtotalCaption, DialogScript(subtotalPage::kTemplate)).press(IDOK).queue();
  s.design.insertSubtotal(s.id());
  const std::string before = s.stored();
  // Runs as a step of the script, while the dialog is still open. Printing is ended only after the
  // dialog's call has returned, so OK is pressed with the print under way.
  const auto print = [&](CDialog&) {
    s.document().BeginPrintFormatting();
    return true;
  };
  const struct {
    uint16_t dialog;
    std::function<void()> open;
  } kDialogs[] = {
      {sortOrderDialog::kTemplate,
       [&] {
         s.design.editReportRecordSortOrder(0);
       }},
      {groupSortExpert::kTemplate,
       [&] {
         s.design.editGroupSortOrder(0, {});
       }},
      {hierarchyDialog::kTemplate,
       [&] {
         s.design.changeReportHierarchicalOptions(0);
       }},
      {runningTotalExpert::kTemplate,
       [&] {
         s.design.insertRunningTotal(s.id());
       }},
  };
  // Every entry must leave the report as stored, as the next pass compares with the same text.
  for (const auto& [dialog, open] : kDialogs) {
    CAPTURE(dialog);
    DialogScript script(dialog);
    // Else there is nothing to refuse.
    if (dialog == sortOrderDialog::kTemplate)
      script.select(sortOrderDialog::kFields, 1).press(sortOrderDialog::kAdd);
    // The hierarchy is really switched on for "product", as confirming unchanged options would
    // leave nothing to refuse here either.
    if (dialog == hierarchyDialog::kTemplate)
      script.select(hierarchyDialog::kGroups, 1)
          .check(hierarchyDialog::kHierarchical)
          .select(hierarchyDialog::kParentId, "name");
    // The order matters: first the choices, then the start of the print, then OK, which must be
    // refused.
    script.step("print", print).press(IDOK).queue();
    if (dialog == groupSortExpert::kTemplate) DialogScript::answer("", IDOK);
    // The result is kept so that printing can be ended before the checks; the report is then
    // compared in its normal state.
    const bool failed = failureOf(open) != "";
    s.document().EndPrintFormatting();
    // So the sort order, hierarchy and running total calls must fail, while the group sort returns
    // normally after the message that was answered above.
    CHECK(failed == (dialog != groupSortExpert::kTemplate));  // That one has told the user itself.
    CHECK(DialogScript::failures() == "");
    CHECK(s.stored() == before);
  }
}

TEST_CASE("A selection is edited as a text, and undone") {
  DesignedOrders s;
  const client::Report report = handleOf<client::Report>(s.document());
  // Two different formulas, so that a mix-up of record and group selection would be noticed.
  EditorScript().keys("1 > 0{Ctrl+S}").queue();
  s.design.editRecordSelectionFormula(0);
  EditorScript().keys("2 > 0{Ctrl+S}").queue();
  s.design.editGroupSelectionFormula(0);
  CHECK(DialogScript::failures() == "");
  CHECK(report.RecordSelectionFormula() == "1 > 0");
  CHECK(report.GroupSelectionFormula() == "2 > 0");
  s.design.performUndoEx(2);
  // The joined text is empty only if both formulas are, so two steps back have undone both edits.
  CHECK(report.RecordSelectionFormula() + report.GroupSelectionFormula() == "");
}

TEST_CASE("A subreport has neither a date nor properties of its own") {
  DesignedOrders s;
  // The handle stands for the subreport's own document, not for the report that contains it.
  const DReport subreport = handleOf<DReport>(*addSubreport(s.document()).GetDocument());
  CHECK(failureOf([&] { subreport.setPrintDate(); }) == "E_NOTIMPL");
  CHECK(failureOf([&] { subreport.changeSummaryInfo(0); }) == "E_NOTIMPL");
}

TEST_CASE("Find has something to look for once a section has objects") {
  // The groups are left out on purpose of the check: inserting one also places its name in a
  // section, and Find would still have that to look for after the deletion below.
  DesignedOrders s;
  CHECK(s.design.canFindTextInDesigner());
  s.section("D").DeleteObject(s.id());
  CHECK_FALSE(s.design.canFindTextInDesigner());
}
