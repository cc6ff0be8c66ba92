// The sheet that makes and changes groups, over the orders of a SQLite file.
#include "designer/grouping/grouping_sheet.h"

#include "designer/controls/picked_row.h"
#include "designer/formula/editor_frame.h"
#include "designer/grouping/grouped_orders.h"
#include "dialogs/grouping.h"
#include "dialogs/groups.h"
#include "framework/controls/image_button.h"
#include "report/fields/special_fields.h"
#include "support/dialog_look.h"
#include "text_ids.h"

using namespace vr;

namespace {

// Counts the rows of the list of named groups; the expected count is copied into the check, which
// runs later.
auto hasGroups(int count) {
  return [=](CDialog& page) {
    return page.item<CListBox>(specifiedOrderPage::kGroups)->GetCount() == count;
  };
}

// Gives up a new group in specified order after the steps on the page of its named groups.
void tryNamedGroups(const DialogScript& onNamed) {
  // The product field and the specified order are chosen first, as the named groups belong to
  // them. The result of ask() is not looked at, so a test rests on its steps and on ask() finding
  // no script failures.
  GroupedOrders report;
  GroupDesign design;
  report.ask(GroupingUse::InsertGroup, design,
             DialogScript(textId::insertGroupCaption)
                 .step("order", onPage(DialogScript(groupPage::kTemplate)
                                           .select(groupPage::kField, "product")
                                           .select(groupPage::kOrder, "in specified order.")))
                 .step("groups", onPage(onNamed))
                 .press(IDCANCEL));
}

}  // namespace

TEST_CASE("a group by month, descending, prints as the database sorts it") {
  using enum groupPage::Id;
  GroupedOrders report;
  // The stored form is compared after Undo, which shows that one undo step takes back the whole
  // insertion and not just the group's order or condition.
  const std::string before = report.stored();
  report.insert(onSheet(textId::insertGroupCaption, DialogScript(kTemplate)
                                                        .select(kField, "day")
                                                        .select(kOrder, "in descending order.")
                                                        .select(kCondition, "for each month.")
                                                        .check(kKeepTogether)
                                                        .step("look", looksRight("group-by-month")))
                    .press(IDOK));
  CHECK(report.group().keepGroupTogether);
  CHECK(!report.group().repeatGroupHeader);
  must(report.document().Undo());
  CHECK(report.stored() == before);
  must(report.document().Redo());
  // Months descend while the ids within a month ascend, so December's orders come before
  // November's of the same year, each run starting with its lowest id.
  CHECK(report.printed() == report.select("strftime('%Y-%m', day) DESC, id"));
}

TEST_CASE("a sheet that is cancelled leaves the report as it was") {
  using enum groupPage::Id;
  GroupedOrders report;
  report.insert(
      onSheet(textId::insertGroupCaption, DialogScript(kTemplate).select(kField, "product")).press(IDOK));
  // The insertion above has modified the document. Without this reset, the IsModified check below
  // could not tell what the cancelled sheet did.
  report.document().SetModified(false);
  const std::string before = report.stored();
  GroupDesign design = report.design();
  // Changes the field, the order, a flag and the name before cancelling, so that a value written
  // to the report too early would show up in the stored form.
  CHECK(!report.ask(GroupingUse::ChangeGroup, design,
                    onSheet(textId::changeGroupOptions, DialogScript(kTemplate)
                                                            .select(kField, "country")
                                                            .select(kOrder, "in descending order.")
                                                            .check(kRepeatHeader)
                                                            .check(kCustomize)
                                                            .select(kNameField, "name"))
                        .press(IDCANCEL)));
  CHECK(report.stored() == before);
  CHECK(!report.document().IsModified());
  // The caller's design must be untouched as well: it still has the product field, not the country
  // picked in the sheet.
  CHECK(design.options.GetConditionField() == report.group().GetGroupOptions().GetConditionField());
}

TEST_CASE("what clashes, is missing or has not changed keeps OK disabled") {
  using enum groupPage::Id;
  GroupedOrders report;
  // The design is taken by value and the sheet is cancelled each time, so the calls do not
  // influence each other and the report keeps its one group by year.
  const auto change = [&](GroupingUse use, GroupDesign design, const DialogScript& page, bool ok) {
    const uint16_t caption =
        use == GroupingUse::InsertGroup ? textId::insertGroupCaption : textId::changeGroupOptions;
    report.ask(use, design, onSheet(caption, page).step("OK", hasOk(ok)).press(IDCANCEL));
  };
  report.insert(onSheet(textId::insertGroupCaption,
                        DialogScript(kTemplate).select(kField, "day").select(kCondition, "for each year."))
                    .press(IDOK));
  const GroupDesign none, byYear = report.design();
  const DialogScript page(kTemplate);
  // Steps are added to the script they are called on, so each call starts from a fresh copy of the
  // page.
  const auto onDay = [&] {
    return DialogScript(page).select(kField, "day");
  };

  change(GroupingUse::InsertGroup, none, DialogScript(page).select(kField, "product"), true);
  change(GroupingUse::InsertGroup, none, onDay(), true);  // by day, below the years
  // Same field and same period as the group in the report, hence a duplicate; the line above
  // passes because its period differs.
  change(GroupingUse::InsertGroup, none, onDay().select(kCondition, "for each year."), false);
  // A specified order without a single named group is incomplete.
  change(GroupingUse::InsertGroup, none, onDay().select(kOrder, "in specified order."), false);
  change(GroupingUse::ChangeGroup, byYear, page, false);
  change(GroupingUse::ChangeGroup, byYear, DialogScript(page).check(kRepeatHeader), true);
  // Ticking and unticking leads back to the given design. OK follows the difference between the
  // designs, not whether a control was touched.
  change(GroupingUse::ChangeGroup, byYear,
         DialogScript(page).check(kRepeatHeader).check(kRepeatHeader, false), false);
  change(GroupingUse::ChangeGroup, byYear, DialogScript(page).select(kCondition, "for each month."), true);
  // Ticking the box for a custom name is a change by itself, without picking another name field.
  change(GroupingUse::ChangeGroup, byYear, DialogScript(page).check(kCustomize), true);
}

TEST_CASE("named groups print in their order, and all others by the user's rule") {
  using enum specifiedOrderPage::Id;
  const struct {
    const char* rule;
    // Also selects the rule's button and the expected query below, so a new row needs matching
    // branches there.
    std::string others;  // where SQL sorts them; empty: they are left out
  } cases[] = {{"Discard all others.", ""},
               {"Put all others together, with the name:", "9"},
               {"Leave in their own groups.", "9, product"}};
  for (auto& c : cases) {
    CAPTURE(c.rule);
    GroupedOrders report;
    // Puts a value with both kinds of quotes into the data, so that the conditions of the named
    // groups have to quote it properly. This must come before the sheet opens, because the value
    // is picked there.
    report.orders.execute("UPDATE orders SET product = 'O''Neil \"Jr\"' WHERE id % 5 = 0");
    const uint16_t rule = c.others.empty()  ? othersPage::kDiscard
                          : c.others == "9" ? othersPage::kTogether
                                            : othersPage::kOwnGroups;
    // OK stays disabled until a named group exists. "Lock" is entered first and the picked value
    // second; entering "Lock" again adds nothing. Up then moves the picked value to the front, so
    // the list ends as O'Neil "Jr", Lock, which is the order the printout must follow.
    report.insert(
        DialogScript(textId::insertGroupCaption)
            .step("order", onPage(DialogScript(groupPage::kTemplate)
                                      .select(groupPage::kField, "product")
                                      .select(groupPage::kOrder, "in specified order.")))
            .step("not yet", hasOk(false))
            .step("groups", onPage(DialogScript(kTemplate)
                                       .setText(kValue, "Lock")
                                       .keys("{Enter}")
                                       .step("pick a value", picks(kValue, "O'Neil \"Jr\""))
                                       .setText(kValue, "Lock")  // It is there already.
                                       .keys("{Enter}")
                                       .select(kGroups, "O'Neil \"Jr\"")
                                       .press(kUp)
                                       .step("look", looksRight("named-groups"))))
            .step(
                "others",
                onPage(
                    DialogScript(othersPage::kTemplate).check(rule).step("look", looksRight("other-groups"))))
            .press(IDOK));
    // Mirrors the list in SQL: the value moved up ranks 1, "Lock" ranks 2 and the rest share 9,
    // behind both.
    const std::string rank = "CASE product WHEN 'O''Neil \"Jr\"' THEN 1 WHEN 'Lock' THEN 2 ELSE 9 END";
    // Discarding needs a WHERE clause, as the other rows are not printed at all. Put together, the
    // others form one run sorted by id; in their own groups they are sorted by product first and
    // by id within each.
    CHECK(report.printed() == (c.others.empty()
                                   ? report.select(rank + ", id", "product IN ('Lock', 'O''Neil \"Jr\"')")
                                   : report.select(rank + (c.others == "9" ? "" : ", product") + ", id")));
  }
}

TEST_CASE("a value that the arrow keys pass becomes a named group only when Enter adds it") {
  // The pick already adds "Lock", so the count starts at one. Two Down keys move the box to other
  // values without adding them, and Enter adds the one it stands on. That value has to differ from
  // "Lock", since a value that is there already would leave the count at one.
  tryNamedGroups(DialogScript(specifiedOrderPage::kTemplate)
                     .step("pick a value", picks(specifiedOrderPage::kValue, "Lock"))
                     .step("one", hasGroups(1))
                     .keys("{Down}{Down}")
                     .step("still one", hasGroups(1))
                     .keys("{Enter}")
                     .step("two", hasGroups(2)));
}

TEST_CASE("each value that is picked becomes a named group, also right after another") {
  using enum specifiedOrderPage::Id;
  // The box shows "Lock" again when the second pick begins. That text must neither add a third
  // group nor keep "Helmet" from being added, so the count ends at two.
  tryNamedGroups(DialogScript(kTemplate)
                     .step("pick a value", picks(kValue, "Lock"))
                     .setText(kValue, "Lock")  // as the mouse leaves it
                     .step("pick another", picks(kValue, "Helmet"))
                     .step("two", hasGroups(2)));
}

TEST_CASE("a group keeps its field, though no new group could have it") {
  using enum groupPage::Id;
  GroupedOrders report;
  RDFormulaFieldDefinition& label = report.addFormula("Label", "\"all\"");
  const RDGroupOptions byLabel(&label);
  // Submitted directly as a command, because the sheet does not offer such a field for a new
  // group.
  must(report.document().SubmitCommand(
      std::make_unique<InsertGroupCommand>(report.document(), NewGroup{byLabel})));
  // Changes a flag and leaves the field alone. The sheet must hand back the very same field
  // object, though it is not among the fields for new groups; a lost selection would show as
  // another or a null pointer.
  report.change(
      onSheet(textId::changeGroupOptions, DialogScript(kTemplate).check(kKeepTogether)).press(IDOK));
  CHECK(report.group().GetGroupOptions().GetConditionField() == &label);
  // The formula is kept but not forced on the user: picking a field in the sheet replaces it.
  report.change(
      onSheet(textId::changeGroupOptions, DialogScript(kTemplate).select(kField, "product")).press(IDOK));
  CHECK(report.group().GetGroupOptions().GetConditionField() == &report.field("Orders.product"));
}

TEST_CASE("a group is called by another field or by a formula, until the user takes that back") {
  using enum groupPage::Id;
  GroupedOrders report;
  const auto change = [&](const DialogScript& page, const DialogScript* opened = {}) {
    report.change(onSheet(textId::changeGroupOptions, page).press(IDOK), opened);
  };
  // Puts the source of the name and its formula into one text: "1 ..." after picking a field, "2
  // ..." after writing a formula, and "0 " with nothing behind the space when there is no formula.
  const auto name = [&] {
    const RDFormulaFieldDefinition* formula = report.group().GetGroupOptions().GetGroupNameFormula();
    return std::to_string(report.group().GetGroupOptions().groupNameSource) + " " +
           (formula ? formula->GetFormulaText() : "");
  };
  report.insert(onSheet(textId::insertGroupCaption, DialogScript(kTemplate)
                                                        .select(kField, "id")
                                                        .check(kCustomize)
                                                        .select(kNameField, "product")
                                                        .step("look", looksRight("group-name")))
                    .press(IDOK));
  CHECK(name() == "1 ToText ({Orders.product})");
  // The formula text was made by the sheet from the picked field, so it is also compiled to show
  // that it is valid.
  must(report.group().GetGroupOptions().GetGroupNameFormula()->Compile());

  // The text is captured by copy, as the step runs long after the argument is gone.
  const auto writing = [](const std::string& text) {
    return DialogScript(FormulaEditorFrame::kFrame)
        .step("write",
              [text](CDialog& d) {
                // Selects the whole text first, so the new formula replaces what the editor opened
                // with instead of being inserted into it.
                d.item<FormulaEditCtrl>(FormulaEditorFrame::kPane)->SetSel(0, -1);
                d.item<FormulaEditCtrl>(FormulaEditorFrame::kPane)->ReplaceSel(text, true);
                return true;
              })
        .keys("{Ctrl+S}");
  };
  const DialogScript byId = writing("\"No.\" + ToText ({Orders.id}, 0)"), byDay = writing("\"day\"");
  // The source is switched to the formula before the button opens the editor, whose script is
  // handed over separately.
  change(DialogScript(kTemplate).check(kFromFormula).press(kFormula), &byId);
  CHECK(name() == "2 \"No.\" + ToText ({Orders.id}, 0)");

  // What the editor has saved ends with the sheet.
  const auto hasFormula = [](CDialog& page) {
    // The button's image is how the page shows that a formula exists already.
    return page.item<QMImageButton>(kFormula)->GetImageName() == "FFEDITFORMULA";
  };
  GroupDesign design = report.design();
  // The editor saves "day", which makes the design differ and enables OK, but the sheet is then
  // cancelled. The group must go on with its "No." formula.
  CHECK(!report.ask(GroupingUse::ChangeGroup, design,
                    onSheet(textId::changeGroupOptions,
                            DialogScript(kTemplate).step("there is a formula", hasFormula).press(kFormula))
                        .step("OK", hasOk(true))
                        .press(IDCANCEL),
                    &byDay));
  CHECK(name() == "2 \"No.\" + ToText ({Orders.id}, 0)");

  // One Undo returns to the name by product. It would not if the cancelled sheet had left a
  // command of its own to be undone first.
  must(report.document().Undo());
  CHECK(name() == "1 ToText ({Orders.product})");
  // Unticking the custom name drops the formula too, not just the choice of its source.
  change(DialogScript(kTemplate).check(kCustomize, false));
  CHECK(name() == "0 ");
}

TEST_CASE("a named group is defined by conditions, and changed later") {
  using enum namedGroupDialog::Id;
  GroupedOrders report;
  DialogScript define(kTemplate);
  // Defines one named group with two conditions: below 3 on the first tab and, after choosing
  // "<New>", above 7 on a second one. A value belongs to the group when either holds.
  define.setText(kName, "Few or many")
      .select(kOperator, "is less than")
      .setText(kFirst, "3")
      .select(kTabs, "<New>")
      .select(kOperator, "is greater than")
      .setText(kFirst, "7")
      .step("look", looksRight("define-named-group"))
      .press(IDOK);
  report.insert(
      DialogScript(textId::insertGroupCaption)
          .step("order", onPage(DialogScript(groupPage::kTemplate)
                                    .select(groupPage::kField, "quantity")
                                    .select(groupPage::kOrder, "in specified order.")))
          .step("groups", onPage(DialogScript(specifiedOrderPage::kTemplate).press(specifiedOrderPage::kNew)))
          .press(IDOK),
      &define);
  // Returns a copy, so that the list kept in "before" below is a snapshot which a later change of
  // the group cannot alter.
  const auto groups = [&] {
    return *report.group().GetGroupOptions().GetSpecifiedGroups();
  };
  // Both conditions must end up in one range; the check also guards the access to ranges[0].
  REQUIRE(groups().ranges.size() == 1);
  CHECK(groups().ranges[0].name == "Few or many");
  // Quantities such as 2 and 9 both rank 0 and print first, mixed by id. Those from 3 to 7 follow
  // in ascending order, each as its own group, as the rule for the others was left alone.
  const char* const order = "CASE WHEN quantity < 3 OR quantity > 7 THEN 0 ELSE quantity END, id";
  CHECK(report.printed() == report.select(order));

  // What is looked at stays.
  const RDValueRangeList before = groups();
  // Switches to the second condition's tab and cancels, so the dialog has loaded both conditions
  // but must not write them back.
  const DialogScript cancelled = DialogScript(kTemplate).select(kTabs, "OR Orders.quantity").press(IDCANCEL);
  // The inner dialog is cancelled while the sheet is confirmed. Keeping the group together is the
  // one real change, and it is needed: without a change OK would stay disabled and change() would
  // fail.
  report.change(
      DialogScript(textId::changeGroupOptions)
          .step("groups", onPage(DialogScript(specifiedOrderPage::kTemplate)
                                     .select(specifiedOrderPage::kGroups, 0)
                                     .press(specifiedOrderPage::kEdit)))
          .step("common", onPage(DialogScript(groupPage::kTemplate).check(groupPage::kKeepTogether)))
          .press(IDOK),
      &cancelled);
  CHECK(groups() == before);
  CHECK(report.group().keepGroupTogether);
}
