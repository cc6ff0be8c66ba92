// Subreport Links: which fields of a report feed its subreports.
#include "dialogs/subreport-links.h"
#include "linked_report.h"
#include "support/stage.h"

using namespace vr;

namespace {

// The order of the members matters: the definition is reached through the object, so the object
// has to be initialized first.
struct EditedReport : LinkedReport {
  RDSubreportObject& object = addSubreport("Orders");
  RDReportDefinition& subreport = *object.GetSubreportDefinition();

  // Answers whether there was something to change.
  bool edit(const DialogScript& script) {
    // The steps have to be waiting before the dialog runs, because the call below returns only
    // once the script has closed it.
    DialogScript(script).queue();
    std::unique_ptr<QMCommand> command = RunSubreportLinksDialog(nullptr, definition(), &object);
    // Steps run inside the dialog and can't stop the test themselves; what they found wrong is
    // gathered and reported here.
    CHECK(DialogScript::failures() == "");
    // Has to be read before the move below, which empties the pointer. Null means that OK found
    // nothing to change or that the dialog was cancelled, and it is submitted all the same.
    const bool changes = bool(command);
    must(document().ConfirmAndSubmitCommand(std::move(command)));
    return changes;
  }
  // Sets the selection directly, without the dialog, to give a test its starting text.
  void select(std::string text) {
    must(subreport.SetSelectionFormula(*subreport.GetRecordSelectionFormula(), std::move(text),
                                       FLSyntax::Vantrel));
  }
};

DialogScript links() {
  return DialogScript(subreportLinksDialog::kTemplate);
}
// Opens the table, and adds its column.
DialogScript& add(DialogScript& script, const char* table, const char* column) {
  // The table has to be open before its column can be picked. The same script is returned, so
  // calls can be nested to add several links.
  return script.expand(subreportLinksDialog::kFields, table)
      .select(subreportLinksDialog::kFields, column)
      .press(subreportLinksDialog::kAdd);
}
DialogScript adds(const char* table, const char* column) {
  // Needs a name because add takes a reference that it changes.
  DialogScript script = links();
  return add(script, table, column);
}

// Laid out as describe writes it: the link, the record selection, an empty group selection and the
// parameter made for the link.
const std::string kLinked =
    "Orders.Id > ?Pm-Orders.Id = Orders.Id | {Orders.Id} = {?Pm-Orders.Id} |  | Pm-Orders.Id";

}  // namespace

TEST_CASE("A new link selects by the field of the same name, and one undo takes all of it back") {
  EditedReport report;
  const std::string before = report.everything();
  // The look is checked before OK, while the dialog is open and shows the new link.
  CHECK(report.edit(adds("Orders", "Id").step("look", looksRight("subreport-links")).press(IDOK)));
  CHECK(report.describe(report.object) == kLinked);
  const std::string linked = report.everything();
  must(report.document().Undo());
  CHECK(report.everything() == before);
  must(report.document().Redo());
  CHECK(report.everything() == linked);

  // OK on an untouched dialog gives no command. Neither does adding a link twice, nor removing it
  // and adding it again, since the links end up as they were.
  CHECK_FALSE(report.edit(links().press(IDOK)));
  CHECK_FALSE(report.edit(adds("Orders", "Id").press(IDOK)));  // it is linked already
  DialogScript again = links().press(subreportLinksDialog::kRemove);
  CHECK_FALSE(report.edit(add(again, "Orders", "Id").press(IDOK)));
  CHECK(report.edit(links().press(subreportLinksDialog::kRemove).press(IDOK)));
  CHECK(report.describe(report.object) == " |  |  |");
  // The three edits without a command left no step behind, so a single undo brings back the link
  // that was just removed.
  must(report.document().Undo());
  CHECK(report.everything() == linked);
}

TEST_CASE("Links that are added, changed and removed together are one step") {
  EditedReport report;
  DialogScript two = adds("Orders", "Id");
  REQUIRE(report.edit(add(two, "Orders", "Amount").press(IDOK)));
  const std::string before = report.everything();
  // Rows count from 0, so row 1 is the link from Amount. Once it is removed, the link from Id is
  // the current one, and Quantity becomes its subreport field.
  DialogScript all = links()
                         .select(subreportLinksDialog::kLinks, 1)
                         .press(subreportLinksDialog::kRemove)
                         .select(subreportLinksDialog::kSubreportField, "Quantity");
  REQUIRE(report.edit(add(all, "Customers", "Country").press(IDOK)));
  // The condition follows the changed field, from {Orders.Id} to {Orders.Quantity}, while the
  // parameter keeps its name. White space counts in this comparison: here the conditions are
  // joined by " and" and one line break.
  CHECK(report.describe(report.object) ==
        "Orders.Id > ?Pm-Orders.Id = Orders.Quantity, Customers.Country > ?Pm-Customers.Country = "
        "Customers.Country | {Orders.Quantity} = {?Pm-Orders.Id} and\r\n{Customers.Country} = "
        "{?Pm-Customers.Country} |  | Pm-Orders.Id Pm-Customers.Country");
  const std::string after = report.everything();
  must(report.document().Undo());
  CHECK(report.everything() == before);
  must(report.document().Redo());
  CHECK(report.everything() == after);
}

TEST_CASE("Cancel leaves no trace") {
  EditedReport report;
  report.edit(adds("Orders", "Id").press(IDOK));
  // Making the link was an edit too; the flag is cleared so that the last check speaks only of the
  // cancelled dialog.
  report.document().SetModified(false);
  const std::string before = report.everything();
  DialogScript script = links().press(subreportLinksDialog::kRemove);
  // The box is cleared and ticked again so that Cancel also has to drop changes to the selection,
  // not just to the list.
  add(script, "Customers", "Country")
      .check(subreportLinksDialog::kSelectData, false)
      .check(subreportLinksDialog::kSelectData);
  CHECK_FALSE(report.edit(script.press(IDCANCEL)));
  CHECK(report.everything() == before);
  CHECK_FALSE(report.document().IsModified());
}

TEST_CASE("The condition of a link narrows any selection, and leaves it as it was") {
  // The columns are the user's selection, what stands before the link's condition once linked, and
  // what remains when the condition is taken out. An "or" gets brackets, so that the link narrows
  // both halves, and keeps them afterwards. A closing semicolon goes, as more text follows it. A
  // selection that is only a comment needs no "and".
  const struct {
    const char *before, *with, *after;
  } kSelections[] = {
      {"{Orders.Id} > 1", "{Orders.Id} > 1\r\nand\r\n", "{Orders.Id} > 1"},
      {"{Orders.Id} = 1 or {Orders.Id} = 2", "({Orders.Id} = 1 or {Orders.Id} = 2)\r\nand\r\n",
       "({Orders.Id} = 1 or {Orders.Id} = 2)"},
      {"// all", "// all\r\n", ""},
      {"{Orders.Id} > 1; // new", "{Orders.Id} > 1 // new\r\nand\r\n", "{Orders.Id} > 1"},
      {"({Orders.Id} = 1 or {Orders.Id} = 2);", "({Orders.Id} = 1 or {Orders.Id} = 2)\r\nand\r\n",
       "({Orders.Id} = 1 or {Orders.Id} = 2)"},
  };
  for (auto& row : kSelections) {
    CAPTURE(row.before);
    EditedReport report;
    report.select(row.before);
    // Reads the formula anew at each call, since every edit and undo changes its text.
    const auto selection = [&] {
      return report.subreport.GetRecordSelectionFormula()->GetFormulaText();
    };
    REQUIRE(report.edit(adds("Orders", "Id").press(IDOK)));
    CHECK(selection() == row.with + std::string("{Orders.Id} = {?Pm-Orders.Id}"));
    // Clearing the box keeps the link but takes its condition out of the selection.
    REQUIRE(report.edit(links().check(subreportLinksDialog::kSelectData, false).press(IDOK)));
    CHECK(selection() == row.after);
    // One undo for each of the two edits, which leads back to the very text that select set, with
    // its comments and semicolon.
    must(report.document().Undo());
    must(report.document().Undo());
    CHECK(selection() == row.before);
  }
}

TEST_CASE("A link can feed a parameter of the user's, by which nothing is selected") {
  using enum subreportLinksDialog::Id;
  EditedReport report;
  RDPromptingVarFieldDefinition* most = nullptr;
  must(report.subreport.GetFieldManager().AddParameterField("Most", FieldType::Number, {}, most));
  // With a parameter of the user's there is no condition to build, so both the box and the choice
  // of field are disabled.
  const auto selectsNothing = [](CDialog& dialog) {
    return !dialog.GetDlgItem(kSelectData)->IsWindowEnabled() &&
           !dialog.GetDlgItem(kSubreportField)->IsWindowEnabled();
  };
  const auto offers = [](const char* field) {
    // Copies the pointer, because the check runs later, when offers has long returned.
    return [=](CDialog& dialog) {
      return dialog.GetDlgItem(kSubreportField)->GetWindowText() == field;
    };
  };
  // Picks a field other than the one of the same name, so that the next steps show what becomes of
  // that choice.
  REQUIRE(
      report.edit(adds("Orders", "Quantity").select(kSubreportField, "Id").expect(offers("Id")).press(IDOK)));
  REQUIRE(report.edit(
      links().select(kParameter, "?Most").expect(selectsNothing).expect(offers("Orders.Id")).press(IDOK)));
  // The link's former parameter and its condition are both gone; only the user's parameter is
  // left.
  CHECK(report.describe(report.object) == "Orders.Quantity > ?Most |  |  | Most");
  // The first check shows that a reopened link starts out disabled. Its own parameter is offered
  // again although the subreport no longer has it, and choosing it brings back the field of the
  // same name, Quantity, not the earlier Id.
  REQUIRE(report.edit(links()
                          .expect(selectsNothing)
                          .select(kParameter, "?Pm-Orders.Quantity")
                          .expect(offers("Quantity"))
                          .check(kSelectData)
                          .select(kSubreportField, "Id")
                          .press(IDOK)));
  // Most stays although no link feeds it any longer, because the user made it.
  CHECK(report.describe(report.object) ==
        "Orders.Quantity > ?Pm-Orders.Quantity = Orders.Id | {Orders.Id} = {?Pm-Orders.Quantity} |  | "
        "Most Pm-Orders.Quantity");
}

TEST_CASE("A parameter that was made for a link goes only when nothing names it") {
  // The parameter is named nowhere else, then in the rest of the selection, then in a formula. The
  // last row spells it in other letter case, which still counts as a use.
  const struct {
    const char *selection, *formula;
    bool stays;
  } kUses[] = {{"", "", false},
               {"{Orders.Quantity} = 1 or {Orders.Quantity} < {?Pm-Orders.Id}", "", true},
               {"", "{?PM-orders.id} + 1", true}};
  for (auto& use : kUses) {
    CAPTURE(use.selection);
    CAPTURE(use.formula);
    EditedReport report;
    REQUIRE(report.edit(adds("Orders", "Id").press(IDOK)));
    // Joins the link's condition to the user's part, in brackets. Removing the link has to cut
    // just the condition, so "{Orders.Id} = {?Pm-Orders.Id} and (x)" becomes "(x)".
    report.select("{Orders.Id} = {?Pm-Orders.Id}" +
                  (*use.selection ? " and (" + std::string(use.selection) + ")" : ""));
    RDFormulaFieldDefinition* formula = nullptr;
    must(report.subreport.GetFieldManager().AddFormulaField("Next", {}, formula));
    formula->SetFormulaTextAndSyntax(use.formula, FLSyntax::Vantrel);
    REQUIRE(report.edit(links().press(subreportLinksDialog::kRemove).press(IDOK)));
    CHECK(report.subreport.GetRecordSelectionFormula()->GetFormulaText() ==
          (*use.selection ? "(" + std::string(use.selection) + ")" : ""));
    CHECK(bool(report.subreport.GetFieldManager().FindParameterFieldByName("Pm-Orders.Id")) == use.stays);
    // What names it gets the value of a new link.
    REQUIRE(report.edit(adds("Orders", "Id").press(IDOK)));
    // Only the start is compared, since the rest of the selection differs by row. A parameter that
    // stayed is taken up again under its old name instead of a numbered one.
    CHECK(report.describe(report.object).starts_with("Orders.Id > ?Pm-Orders.Id = Orders.Id | "));
  }
}

TEST_CASE("Each subreport has links of its own, of any type") {
  using enum subreportLinksDialog::Id;
  EditedReport report;
  RDSubreportObject& second = report.addSubreport("Customers");
  report.addParameter("Since", FieldType::Date, {.prompt = "Since when?", .nullAllowed = false});
  // Switches to the second subreport without closing the dialog; the link just added to the first
  // has to survive that.
  DialogScript script = adds("Orders", "Id").select(kSubreports, "Customers");
  // The second subreport has no link yet, so there is none whose parameter could be shown.
  script.expect([](CDialog& dialog) { return !dialog.GetDlgItem(kParameter)->IsWindowVisible(); });
  add(add(script, "Orders", "Id"), "Orders", "Amount");
  // Clearing the box leaves the link from ?Since with neither a condition nor a parameter of the
  // user's, so OK drops it. Row 0 is the link from Id, which then selects by Quantity.
  script.select(kFields, "?Since")
      .press(kAdd)
      .check(kSelectData, false)
      .select(kLinks, 0)
      .select(kSubreportField, "Quantity");
  REQUIRE(report.edit(script.press(IDOK)));
  CHECK(report.describe(report.object) == kLinked);
  // A parameter of the report feeds only one that the user has, or by which the subreport selects.
  CHECK(
      report.describe(second) ==
      "Orders.Id > ?Pm-Orders.Id = Orders.Quantity, Orders.Amount > ?Pm-Orders.Amount = Orders.Amount | "
      "{Orders.Quantity} = {?Pm-Orders.Id}\r\nand\r\n{Orders.Amount} = {?Pm-Orders.Amount} |  | Pm-Orders.Id "
      "Pm-Orders.Amount");
  // The parameter made for a link takes its type from the field that feeds it.
  const auto typeOf = [&](const char* name) {
    return second.GetSubreportDefinition()->GetFieldManager().FindParameterFieldByName(name)->GetValueType();
  };
  CHECK(typeOf("Pm-Orders.Id") == FieldType::Number);
  CHECK(typeOf("Pm-Orders.Amount") == FieldType::Currency);
}

TEST_CASE("A name that other parameters have gets the next free number") {
  for (const int taken : {1, 99, 100}) {
    CAPTURE(taken);
    EditedReport report;
    const auto nameOf = [](int number) {
      const std::string digits = std::to_string(number);
      return "Pm-Orders.Id" + (number ? (number < 10 ? "??0" : "??") + digits : "");
    };
    for (int number = 0; number < taken; ++number) {
      RDPromptingVarFieldDefinition* parameter = nullptr;
      must(report.subreport.GetFieldManager().AddParameterField(nameOf(number), FieldType::Number, {},
                                                                parameter));
    }
    REQUIRE(report.edit(adds("Orders", "Id").press(IDOK)));
    const std::string name = "?" + nameOf(taken);
    // The numbered name has to appear in the condition as well as in the link.
    CHECK(report.describe(report.object)
              .starts_with("Orders.Id > " + name + " = Orders.Id | {Orders.Id} = {" + name + "} |"));
  }
}

TEST_CASE("A field links whatever signs its name has") {
  EditedReport report;
  // A closing brace would end a field's name early inside a formula, so the parameter gets "_" in
  // its place; the link still names the formula as it is.
  report.addFormula("Least}", "1");
  REQUIRE(report.edit(links()
                          .select(subreportLinksDialog::kFields, "@Least}")
                          .press(subreportLinksDialog::kAdd)
                          .check(subreportLinksDialog::kSelectData, false)
                          .press(IDOK)));
  CHECK(report.describe(report.object) == "@Least} > ?Pm-@Least_ |  |  | Pm-@Least_");
}

TEST_CASE("A link that is added again shows its former parameter, once") {
  EditedReport report;
  REQUIRE(report.edit(adds("Orders", "Id").press(IDOK)));
  DialogScript again = links().press(subreportLinksDialog::kRemove);
  // The parameter still exists in the subreport while the dialog is open, and it is also the name
  // a new link would get. It has to be listed once and be the one chosen, without a number added.
  add(again, "Orders", "Id").expect([](CDialog& dialog) {
    const auto& offered =
        dynamic_cast<const CComboBox&>(*dialog.GetDlgItem(subreportLinksDialog::kParameter));
    int named = 0;
    for (int row = 0; row < offered.GetCount(); ++row) named += offered.GetLBText(row) == "?Pm-Orders.Id";
    return named == 1 && offered.GetWindowText() == "?Pm-Orders.Id";
  });
  CHECK_FALSE(report.edit(again.press(IDOK)));
}

TEST_CASE("A field can be dragged to the links") {
  using enum subreportLinksDialog::Id;
  EditedReport report;
  const auto drags = [](CDialog& dialog) {
    auto& tree = dynamic_cast<CTreeCtrl&>(*dialog.GetDlgItem(kFields));
    Rect row;
    // Gives up when the row isn't visible, as there would be no place to start the drag from.
    if (!tree.GetItemRect(tree.GetSelectedItem(), row, /*textOnly=*/true)) return false;
    // Each point belongs to the window beside it: from the middle of the field's text to a spot
    // inside the list of links.
    dragMouse({{&tree, middleOf(row)}, {dialog.GetDlgItem(kLinks), {20, 20}}});
    return true;
  };
  // The table is opened and the field selected first, because the drag starts at the selected row.
  // Add is never pressed, so the link can come only from the drop.
  REQUIRE(
      report.edit(links().expand(kFields, "Orders").select(kFields, "Id").step("drag", drags).press(IDOK)));
  CHECK(report.describe(report.object) == kLinked);
}
