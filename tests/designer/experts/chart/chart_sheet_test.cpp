/*
 * Plays the whole chart expert through its dialogs and reads the data that it returns. Scripts for
 * a panel are wrapped into scripts for the data page and the sheet, runExpert queues them together
 * with those for further dialogs, and textOf turns the result into a short text to compare. The
 * tests cover the lists of values and conditions, dragging, the offered formulas, the question
 * about unsuitable data and the proposed groups. The last one places the sheet inside another
 * window, where the host has to call Finish() itself.
 */
#include "designer/experts/chart/chart_sheet.h"

#include "charts/data/detail_value_grid.h"
#include "designer/experts/chart/expert_ids.h"
#include "dialogs/chart-expert.h"
#include "dialogs/grouping.h"
#include "dialogs/sort-order.h"
#include "framework/controls/tree_control.h"
#include "platform/window/script_steps.h"
#include "support/charted_report.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

namespace vr {
namespace {

using namespace chart_expert;

// "Sum of Amount, City by Country D 3, City A": each condition with its order, and its number of a top N.
std::string textOf(const RDValueGridDefinitionBase& data) {
  // The cast throws if the data are not of the standard kind, so this serves groups and records
  // here. A value without summary appears under its bare field name.
  std::string text;
  const auto& grid = dynamic_cast<const RDStandardValueGridDefinition&>(data);
  for (size_t i = 0; i < grid.GetSummaryCount(); ++i)
    text += (i ? ", " : "") + grid.GetSummaryField(i)->GetShortNameFor(!grid.IsSummarized(i));
  for (size_t i = 0; i < grid.GetConditionCount(); ++i) {
    const RDGroupOptions& options = *grid.GetConditionOptions(i);
    // The sort direction is used as an index into the letters, so their order has to follow the
    // values of the enumeration. The tests meet A for ascending and D for descending.
    text += (i ? ", " : " by ") + options.GetConditionField()->GetName() + " " +
            "ADSO"[options.GetSortDirection()];
    if (options.GetTopOrBottomN()) text += " " + std::to_string(options.GetTopOrBottomN());
  }
  return text;
}

// The other dialogs open meanwhile, in their order.
std::optional<ChartExpertResult> runExpert(ChartedReport& report, const DialogScript& expert,
                                           const std::vector<DialogScript>& others = {}) {
  // Copies are queued, which leaves the caller's scripts usable for another run. Everything must
  // be queued before the expert opens, its own script first and then the others in the order in
  // which their dialogs will appear.
  DialogScript(expert).queue();
  for (DialogScript other : others) other.queue();
  auto made = InsertChartWithExpert(nullptr, report.definition());
  CHECK(DialogScript::failures() == "");
  return made;
}

DialogScript onDataPage(const DialogScript& page) {
  return DialogScript(kExpert).step("data", onPage(page)).press(IDOK);
}
// Changes the data page to records before it turns to the panel. The script ends with OK on the
// sheet, so a caller can append only steps for an expert that stays open.
DialogScript onRecordsPanel(const DialogScript& panel) {
  return onDataPage(DialogScript(chartExpertDataPage::kTemplate)
                        .press(chartExpertDataPage::kDetail)
                        .step("records", onPage(panel)));
}

// O.City is still selected after it was added as a condition, so the next button takes it as the
// first value. The result is "Count of City, Sum of Amount by Country A, City A", from which the
// tests below start.
DialogScript twoByTwo() {
  return DialogScript(chartDetailPanel::kTemplate)
      .click(kFields, "O.Country")
      .press(chartDetailPanel::kAddCondition)
      .click(kFields, "O.City")
      .press(chartDetailPanel::kAddCondition)
      .press(chartDetailPanel::kAddValue)
      .click(kFields, "O.Amount")
      .press(chartDetailPanel::kAddValue);
}

TEST_CASE("A chart's values and conditions can be taken away and changed") {
  using enum chartDetailPanel::Id;
  ChartedReport report;
  auto madeBy = [&](const DialogScript& panel, const std::vector<DialogScript>& others = {}) {
    const auto made = runExpert(report, onRecordsPanel(panel), others);
    return made ? textOf(*made->data) : "";
  };
  // Value 0 is the count of O.City. The subcases extend this script, and doctest builds it anew
  // for each of them.
  DialogScript panel = twoByTwo().select(kValues, 0);
  SUBCASE("the selected ones go") {
    panel.press(kRemoveValue).select(kConditions, 0).press(kRemoveCondition);
    CHECK(madeBy(panel) == "Sum of Amount by City A");
  }
  SUBCASE("a value is summarized otherwise, or shown as it is") {
    const auto canShowAsItIs = [](bool can) {
      return [=](CDialog& dialog) {
        return dialog.GetDlgItem(kAsItIs)->IsWindowEnabled() == can;
      };
    };
    // The order matters: the button changes the selected value 0, and its dialog closes before the
    // box is examined. After value 1 is selected the box is enabled, since O.Amount is a number.
    panel.press(kSetOperation)
        .expect(canShowAsItIs(false))  // A chart cannot draw a city.
        .select(kValues, 1)
        .expect(canShowAsItIs(true))
        .check(kAsItIs)
        .select(kConditions, 0)
        .press(kRemoveCondition);
    const DialogScript operation =
        DialogScript(textId::changeSummary)
            .step("operation", onPage(DialogScript(grandTotalPage::kTemplate)
                                          .select(grandTotalPage::kOperation, "distinct count")))
            .step("look", looksRight("chart-summary"))
            .press(IDOK);
    CHECK(madeBy(panel, {operation}) == "DistinctCount of City, Amount by City A");
  }
  // The maximum of O.City would be a text, which a chart cannot draw. The dialog's OK leads to a
  // message, and the value keeps its count.
  SUBCASE("no value becomes a text") {
    const DialogScript operation =
        DialogScript(textId::changeSummary)
            .step(
                "operation",
                onPage(DialogScript(grandTotalPage::kTemplate).select(grandTotalPage::kOperation, "maximum")))
            .press(IDOK);
    // The answer has to be prepared before the expert runs, as the message interrupts the script
    // of the other dialog.
    DialogScript::answer("must be numeric", IDOK);
    CHECK(madeBy(panel.press(kSetOperation).select(kConditions, 0).press(kRemoveCondition), {operation}) ==
          "Count of City, Sum of Amount by City A");
  }
  SUBCASE("nothing is changed in dialogs that are cancelled") {
    panel.press(kSetOperation).select(kConditions, 0).press(kOrder).press(kTopN);
    // This removal is not cancelled, so the expert has a change to return. The text then shows
    // that both conditions kept their ascending order and got no number.
    panel.select(kValues, 0).press(kRemoveValue);
    CHECK(madeBy(panel,
                 {DialogScript(textId::changeSummary)
                      .step("operation", onPage(DialogScript(grandTotalPage::kTemplate)
                                                    .select(grandTotalPage::kOperation, "distinct count")))
                      .press(IDCANCEL),
                  DialogScript(textId::chartSortOrder)
                      .step("order", onPage(DialogScript(chartOrderPage::kTemplate)
                                                .select(chartOrderPage::kOrder, "in descending order.")))
                      .press(IDCANCEL),
                  DialogScript(groupSortExpert::kTemplate)
                      .select(groupSortExpert::kType, "Top N")
                      .press(IDCANCEL)}) == "Sum of Amount by Country A, City A");
  }
  SUBCASE("the groups have an order, and only the first ones may be shown") {
    // The order dialog works on the selected condition, O.City. The script of the top N dialog
    // picks no group, and its 3 goes to the first one, O.Country, which gives "Country A 3, City
    // D".
    panel.press(kRemoveValue).select(kConditions, 1).press(kOrder).press(kTopN);
    panel.step("look", looksRight("chart-sorted"));
    const DialogScript order =
        DialogScript(textId::chartSortOrder)
            .step("order", onPage(DialogScript(chartOrderPage::kTemplate)
                                      .select(chartOrderPage::kOrder, "in descending order.")))
            .step("look", looksRight("chart-order"))
            .press(IDOK);
    const DialogScript top = DialogScript(groupSortExpert::kTemplate)
                                 .select(groupSortExpert::kType, "Top N")
                                 .select(groupSortExpert::kSummary, "Sum of O.Amount")
                                 .setText(groupSortExpert::kNumber, "3")
                                 .step("look", looksRight("chart-top"))
                                 .press(IDOK);
    CHECK(madeBy(panel, {order, top}) == "Sum of Amount by Country A 3, City D");
  }
}

// The middle of the row with that text.
MousePlace rowIn(CDialog& panel, uint16_t control, std::string_view text) {
  // Finds the row in either sort of control: a list is searched from its start, and any other
  // window must be the tree, or the cast throws.
  CWnd* window = panel.GetDlgItem(control);
  if (auto* list = dynamic_cast<CListBox*>(window))
    return {list, middleOf(list->GetItemRect(list->FindString(-1, text)))};
  auto& tree = dynamic_cast<QMTreeCtrl&>(*window);
  const HTREEITEM row = tree.FindItemByText(std::string(text), false);
  Rect place;
  // The row has to be scrolled into view before its rectangle is asked for, as a hidden row has no
  // place to click on.
  REQUIRE(tree.EnsureVisible(row));
  REQUIRE(tree.GetItemRect(row, place, true));
  return {&tree, middleOf(place)};
}

TEST_CASE("Fields are dragged to the lists, and away again") {
  ChartedReport report;
  auto drag = [](MousePlace from, MousePlace to) {
    // The mouse first moves 9 pixels to the side with the button down, so that the press counts as
    // a drag before it goes on to its target.
    dragMouse({from, {from.window, from.at + Point{9, 0}}, to});
  };
  DialogScript panel(chartDetailPanel::kTemplate);
  panel.step("drag", [&](CDialog& dialog) {
    CWnd &conditions = *dialog.GetDlgItem(chartDetailPanel::kConditions),
         &values = *dialog.GetDlgItem(chartDetailPanel::kValues);
    drag(rowIn(dialog, kFields, "O.Amount"), {&values, {20, 20}});
    drag(rowIn(dialog, kFields, "O.Amount"), {&dialog, {5, 5}});  // Nothing takes it there.
    drag(rowIn(dialog, kFields, "O.City"), {&conditions, {20, 40}});
    // O.Country is dropped below O.City, which is already in the list, and so becomes the second
    // condition.
    drag(rowIn(dialog, kFields, "O.Country"), {&conditions, {20, 40}});
    return true;
  });
  // Each call runs a new expert. Nothing inserts the returned data into the report, so one run
  // does not affect the next.
  const auto textAfter = [&](const DialogScript& steps) {
    const auto made = runExpert(report, onRecordsPanel(steps));
    return made ? textOf(*made->data) : "";
  };
  CHECK(textAfter(panel) == "Sum of Amount by City A, Country A");
  // A copy gets the further step, because the original goes on below with a different one after
  // the same first drags.
  DialogScript moved = panel;
  moved.step("change places", [&](CDialog& dialog) {
    // Dropping a condition on another row of its own list puts it before that row. The rows are
    // found by their text, which includes the letter of the order.
    drag(rowIn(dialog, chartDetailPanel::kConditions, "O.Country - A"),
         rowIn(dialog, chartDetailPanel::kConditions, "O.City - A"));
    return true;
  });
  CHECK(textAfter(moved) == "Sum of Amount by Country A, City A");
  panel.step("take away", [&](CDialog& dialog) {
    // Dropping a condition back on the fields removes it from the chart.
    drag(rowIn(dialog, chartDetailPanel::kConditions, "O.City - A"), rowIn(dialog, kFields, "O.City"));
    return true;
  });
  CHECK(textAfter(panel) == "Sum of Amount by Country A");
}

// O.Amount stays selected while Ctrl adds O.Country and O.City, so three fields are dragged at
// once. One condition exists already, and the drop is refused as a whole: not even the first field
// that would fit is taken.
TEST_CASE("No more fields are dropped together than a chart has conditions") {
  ChartedReport report;
  DialogScript panel = DialogScript(chartDetailPanel::kTemplate)
                           .click(kFields, "O.Amount")
                           .press(chartDetailPanel::kAddCondition)
                           .press(chartDetailPanel::kAddValue)
                           .click(kFields, "O.Country", MK_CONTROL)
                           .click(kFields, "O.City", MK_CONTROL);
  panel.step("drag", [](CDialog& dialog) {
    const MousePlace from = rowIn(dialog, kFields, "O.City");
    dragMouse({from,
               {from.window, from.at + Point{9, 0}},
               {dialog.GetDlgItem(chartDetailPanel::kConditions), {20, 40}}});
    return true;
  });
  const auto made = runExpert(report, onRecordsPanel(panel));
  REQUIRE(made);
  CHECK(textOf(*made->data) == "Sum of Amount by Amount A");
}

// "Counting" changes a variable at each evaluation, and "Counted" depends on it, so leaving out
// just the formula with the variable would not be enough. "Early" is evaluated before there are
// records. "Late" also runs while printing but merely passes on a field, and so it remains along
// with "Twice".
TEST_CASE("Formulas that would count the chart's records are not offered") {
  ChartedReport report;
  const std::pair<const char*, const char*> formulas[] = {
      {"Counting", "WhilePrintingRecords; numberVar n := n + 1"},
      {"Counted", "{@Counting} + 1"},
      {"Early", "BeforeReadingRecords; 7"},
      {"Late", "WhilePrintingRecords; {O.Amount}"},
      {"Twice", "{O.Amount} * 2"}};
  for (const auto& [name, text] : formulas) report.addFormula(name, text);
  std::string offered;
  DialogScript panel(chartDetailPanel::kTemplate);
  panel.step("formulas", [&](CDialog& dialog) {
    const auto& tree = dynamic_cast<const QMTreeCtrl&>(*dialog.GetDlgItem(kFields));
    // Walks the first level below the root and keeps the names with "@", which marks formulas. The
    // text is filled while the expert runs and can be checked only after that.
    for (HTREEITEM row = tree.GetChildItem(tree.GetRootItem()); row; row = tree.GetNextSiblingItem(row))
      if (const std::string text = tree.GetItemText(row); text.starts_with("@")) offered += text + " ";
    return true;
  });
  panel.click(kFields, "O.Country")
      .press(chartDetailPanel::kAddCondition)
      .click(kFields, "@Late")
      .press(chartDetailPanel::kAddValue);
  const auto made = runExpert(report, onRecordsPanel(panel));
  CHECK(offered == "@Late @Twice ");
  REQUIRE(made);
  CHECK(textOf(*made->data) == "@Late by Country A");  // as it is
}

// Two conditions together with two values are more than the type shows, so OK opens a question.
// Continuing keeps everything, and the second answer reduces the values to the first one, the
// count of City. Returning to the expert or cancelling the question finishes nothing.
TEST_CASE("Data that the type cannot show lead to a question") {
  ChartedReport report;
  const struct {
    uint16_t answer, end;
    const char* made;
  } cases[] = {{chartDataTypeDialog::kContinue, IDOK, "Count of City, Sum of Amount by Country A, City A"},
               {chartDataTypeDialog::kChoose, IDOK, "Count of City by Country A, City A"},
               {chartDataTypeDialog::kReturn, IDOK, ""},
               {chartDataTypeDialog::kContinue, IDCANCEL, ""}};
  for (const auto& [answer, end, made] : cases) {
    DialogScript expert = onRecordsPanel(twoByTwo());
    // An empty expectation means that the question led back to the expert. Its script then needs
    // one more button after the OK, or the sheet would never close.
    if (!*made) expert.press(IDCANCEL);  // It has stayed open.
    const auto result = runExpert(
        report, expert,
        {DialogScript(chartDataTypeDialog::kTemplate).check(answer).step("look", looksRight()).press(end)});
    CHECK((result ? textOf(*result->data) : "") == std::string(made));
  }
}

// At place 1, within the outer group, O.City is the group left to show. The last argument of
// GetSection is false because the footer was checked, so the chart must land in the footer of the
// first group.
TEST_CASE("The expert proposes the report's groups") {
  ChartedReport report;
  report.showTotal(1);
  report.showTotal(2);
  const auto made = runExpert(report, onDataPage(DialogScript(chartExpertDataPage::kTemplate)
                                                     .select(chartExpertDataPage::kPlace, 1)
                                                     .check(chartExpertDataPage::kFooter)
                                                     .step("look", looksRight("chart-groups"))));
  REQUIRE(made);
  CHECK(textOf(*made->data) == "Sum of Amount by City A");
  CHECK(made->section == report.definition().GetSection(AreaKind::Group, 0, 0, false));
}

// The groups come from a wizard's list and not from the report, which has none of them yet. The
// count of O.City that is set for them here must therefore reach the chart's title.
TEST_CASE("Another expert holds the sheet, and reads what was chosen for groups that it is yet to make") {
  ChartedReport report;
  QMOwnerArray<GroupWizardInfo> groups;
  for (const char* name : {"O.Country", "O.City"})
    groups.Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(&report.field(name))))
        .summaries.Add(
            std::make_unique<GroupWizardSortItem>(SummaryOperands{&report.field("O.City"), vrSTCount}));
  ChartExpertSubject subject(report.definition(), ChartSource(groups));

  struct Page : Stage {
    Page() : Stage("text 100 \"\" 400x260") {}
    int finished = 0;
    // Counts the OK commands that reach the parent window and ends them there, so that the page
    // does not close. All else goes on to Stage.
    intptr_t OnMessage(const Msg& m) override {
      finished += m.key() == command(IDOK);
      return m.key() == command(IDOK) ? 0 : Stage::OnMessage(m);
    }
  } page;
  page.open();
  // The parent window must be open before this, because the sheet is created as its child and has
  // no closing buttons of its own to rely on.
  VChartExpertSheet sheet(&page, subject);
  REQUIRE(sheet.CreateChild(&page));
  sheet.ShowWindow();
  page.play(DialogScript(kStage).step(
      "groups", onPage(DialogScript(kExpert).step(
                    "data", onPage(DialogScript(chartExpertDataPage::kTemplate)
                                       .step("groups", onPage(DialogScript(chartGroupPanel::kTemplate)
                                                                  .select(chartGroupPanel::kOnChangeOf, 1)
                                                                  .keys("{Enter}"))))))));
  // Enter in the innermost panel has to travel through the data page and the sheet to the parent,
  // exactly once, and the sheet must still exist after it.
  CHECK(page.finished == 1);
  CHECK(sheet);
  // The host finishes the sheet itself. The choice and the style are read from the subject after
  // this call, and entry 1 of the panel has become a chart of two groups.
  CHECK(sheet.Finish());
  CHECK(subject.choice.groups.twoGroups);
  CHECK(subject.style->settings.title(ChartText::Title).text == "Count of City / Country & City");
}

}  // namespace
}  // namespace vr
