/*
 * Plays a user's work in the dialogs that edit a report's record and group selection formulas, and
 * compares the formula texts afterwards. Scripts and answers to messages are queued before
 * EditSelectionFormula is called, and the windows that open during the call are driven by them, so
 * a nested dialog or editor needs a script of its own. SelectedOrders supplies a report with both
 * formulas and runs that sequence through edit(). The last test works on a saved report over an
 * SQLite database and compares the printed orders with the result of an SQL query.
 */
#include <regex>
#include <set>

#include "designer/formula/editor_frame.h"
#include "designer/selection/edit_selection.h"
#include "dialogs/choose-field.h"
#include "dialogs/select-expert.h"
#include "dialogs/selection-formula.h"
#include "framework/dialogs/dialog_base.h"
#include "platform/window/script_steps.h"
#include "platform/window/tab.h"
#include "report/fields/formula_field.h"
#include "support/dialog_look.h"
#include "support/folder.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/page_words.h"
#include "support/stage.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// clang-format off
// clang-format on

struct SelectedOrders : TestReport {
  explicit SelectedOrders(const char* records = "", const char* groups = "") {
    RDReportDefinition& report = definition();
    must(report.SetSelectionFormula(*report.GetRecordSelectionFormula(), records, FLSyntax::Vantrel));
    must(report.SetSelectionFormula(*report.GetGroupSelectionFormula(), groups, FLSyntax::Vantrel));
    // Cleared after both formulas are set, so that a later IsModified() speaks only of what
    // happened after the constructor.
    document().SetModified(false);
  }

  // Plays the user in the expert.
  bool edit(const DialogScript& script, RDFieldDefinition* field = nullptr) {
    // The script is const, so a copy is queued. This must come before the call below, which
    // returns only when the user has confirmed or cancelled.
    DialogScript(script).queue();
    // A null field stands for none: the expert then starts from the present conditions. A summary
    // field leads to the group formula instead of the record formula.
    const bool accepted = EditSelectionFormula(nullptr, definition(), {.field = field});
    CHECK(DialogScript::failures() == "");
    return accepted;
  }
  const std::string& records() const { return definition().GetRecordSelectionFormula()->GetFormulaText(); }
  const std::string& groups() const { return definition().GetGroupSelectionFormula()->GetFormulaText(); }
};

}  // namespace

TEST_CASE("A condition for each field, each with the controls that it needs") {
  // These are eight conditions, one for each of the tabs 0 to 7 visited below. The two comparisons
  // of Orders.Id in brackets share one tab.
  SelectedOrders report(
      "{Customers.Country} in [\"Chile\", \"Peru\"] and {Orders.Amount} in 1.2345 to 20 and {Orders.Shipped} "
      "and {Orders.Date} in LastFullMonth and {Customers.Name} like \"A*\" "
      "and ({Orders.Id} = 1 or {Orders.Id} > 5) and {Orders.Quantity} > 3 "
      "and {Orders.Discount} < {Customers.Id}");
  const std::string before = report.records();
  DialogScript script(selectExpert::kTemplate);
  for (int tab = 0; tab < 8; ++tab)
    script.select(selectExpert::kTabs, tab).step("look", looksRight("select-" + std::to_string(tab)));
  script.press(selectExpert::kShowFormula).step("look", looksRight("select-formula")).press(IDOK);
  CHECK(report.edit(script));
  // Looking at the tabs and the whole formula and then pressing OK must not write the text anew,
  // or the line breaks that the expert puts between conditions would show here.
  CHECK(report.records() == before);
  CHECK(!report.document().IsModified());
}

// Only queues the script for the choose-field dialog. It has to be called before the step that
// opens this dialog.
static void chooseCountry() {
  using enum chooseFieldDialog::Id;
  DialogScript(kTemplate)
      .select(kFields, "Customers")
      .expand(kFields, "Customers")
      .select(kFields, "Country")
      .press(IDOK)
      .queue();
}

TEST_CASE("The user selects by new fields") {
  using enum selectExpert::Id;
  SelectedOrders report;
  report.addGroup(report.field("Customers.Country"));
  const FieldReference sum(nullptr, &report.summary(report.field("Orders.Amount"), 1));
  // Without conditions and without a given field the choose-field dialog opens before the expert,
  // so its script is queued first.
  chooseCountry();
  DialogScript expert(kTemplate);
  // "USA" is typed but not added with kAdd. OK takes it all the same and puts it before "US",
  // which gives ["USA", "US"].
  expert.select(kOperator, "is one of").setText(kFirst, "US").press(kAdd).setText(kFirst, "USA");
  expert.press(IDOK);
  CHECK(report.edit(expert));
  CHECK(report.records() == "{Customers.Country} in [\"USA\", \"US\"]");

  // The field passed is a sum over the first group, so the condition goes to the group formula and
  // the record formula keeps its text. The 100 that was typed is written as a currency value,
  // $100.00.
  CHECK(report.edit(
      DialogScript(kTemplate).select(kOperator, "is greater than").setText(kFirst, "100").press(IDOK),
      sum.get()));
  CHECK(report.groups() == "Sum ({Orders.Amount}, {Customers.Country}) > $100.00");
  CHECK(report.records() == "{Customers.Country} in [\"USA\", \"US\"]");
  CHECK(report.document().IsModified());
}

TEST_CASE("Who has chosen a new field goes on with its operator, also by the keys") {
  SelectedOrders report("{Orders.Quantity} > 3");
  // The step queues the script for the nested dialog just before kNew opens it, while the expert's
  // own script is already being played.
  DialogScript(selectExpert::kTemplate)
      .step("field",
            [](CDialog&) {
              chooseCountry();
              return true;
            })
      .press(selectExpert::kNew)
      .expect([](CDialog& d) {
        // The focus may arrive only with messages that are still waiting, so they are pumped until
        // the operator has it.
        return pumpUntil([&] { return CWnd::GetFocus() == d.GetDlgItem(selectExpert::kOperator); });
      })
      .press(IDCANCEL)
      .queue();
  CHECK_FALSE(EditSelectionFormula(nullptr, report.definition(), {}));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("What does not compile keeps the expert open, and Cancel changes nothing") {
  using enum selectExpert::Id;
  SelectedOrders report("{Orders.Id} > 1 // old\r\n");
  // Answers the message that the refused "abc" brings up. One answer is enough, since the "3"
  // typed later compiles.
  DialogScript::answer("", IDOK);
  const auto staysOpen = [](CDialog& dialog) {
    return dialog.GetDlgItem(kFirst)->GetWindowText() == "abc";
  };
  CHECK(!report.edit(DialogScript(kTemplate)
                         .setText(kFirst, "abc")
                         .press(IDOK)
                         .expect(staysOpen)
                         .setText(kFirst, "3")
                         .press(kShowFormula)
                         .press(IDCANCEL)));
  // The whole text is compared, with its comment and line end, so even a rewriting that keeps the
  // meaning would be noticed.
  CHECK(report.records() == "{Orders.Id} > 1 // old\r\n");
  CHECK(!report.document().IsModified());
}

TEST_CASE("The whole formula is edited as text") {
  using enum selectExpert::Id;
  SelectedOrders report("{Orders.Id} > 1", "1 = 1");
  DialogScript expert(kTemplate);
  expert.press(kShowFormula).press(kGroups);
  // The group formula has to replace the record formula in the same text control, with the
  // controls for a condition hidden.
  expert.expect([](CDialog& dialog) {
    return dialog.GetDlgItem(kFormula)->GetWindowText() == "1 = 1" &&
           !dialog.GetDlgItem(kOperator)->IsWindowVisible();
  });
  // Hiding the formula turns the typed text back into conditions, so the tab for Orders.Shipped
  // exists only from here on.
  expert.press(kRecords).setText(kFormula, "{Orders.Id} > 1 and {Orders.Shipped}").press(kHideFormula);
  expert.select(kTabs, "Orders.Shipped").select(kOperator, "is False.").press(IDOK);
  CHECK(report.edit(expert));
  // A changed condition makes the expert compose the text again: the " and " typed on one line
  // becomes " and" with a line break, and "is False." becomes "not".
  CHECK(report.records() == "{Orders.Id} > 1 and\r\nnot {Orders.Shipped}");
  CHECK(report.groups() == "1 = 1");
}

TEST_CASE("Another selection is shown after the present one was saved") {
  using enum selectExpert::Id;
  SelectedOrders report("{Orders.Id} > 1", "1 = 1");
  // The inner lambda copies its arguments, because it runs only while the script is played, after
  // shows() has returned.
  const auto shows = [](uint16_t control, const char* text, uint16_t chosen) {
    return [=](CDialog& dialog) {
      return dialog.GetDlgItem(control)->GetWindowText() == text &&
             dialog_base::isChecked(*dialog.GetDlgItem(chosen));
    };
  };
  // Two attempts to leave the record selection are refused below, first for "abc" and then for the
  // unfinished "{Orders.Id} >". Each brings up a message that needs its own answer.
  DialogScript::answer("", IDOK);
  DialogScript::answer("", IDOK);
  DialogScript expert(kTemplate);
  // When the switch to the groups is refused, the choice goes back to kRecords and the wrong value
  // stays to be mended.
  expert.press(kShowFormula).setText(kFirst, "abc").press(kGroups).expect(shows(kFirst, "abc", kRecords));
  // Pressing kRecords again saves the condition too, so the whole formula now shows the 2.
  expert.setText(kFirst, "2").press(kRecords).expect(shows(kFormula, "{Orders.Id} > 2", kRecords));
  expert.setText(kFormula, "{Orders.Id} >").press(kGroups);
  expert.expect(shows(kFormula, "{Orders.Id} >", kRecords));
  // Only text that compiles lets the switch happen. The 3 is saved at that moment and must still
  // be there after OK, which is pressed while the groups are shown.
  expert.setText(kFormula, "{Orders.Id} > 3").press(kGroups).expect(shows(kFormula, "1 = 1", kGroups));
  CHECK(report.edit(expert.press(IDOK)));
  CHECK(report.records() == "{Orders.Id} > 3");
}

TEST_CASE("An operator that is not offered stays when it was not changed") {
  SelectedOrders report("{Customers.Country} uda \"Coast\"");
  // Selecting the tab brings up its controls although their list lacks this operator. OK must then
  // leave the condition alone instead of replacing it with an operator from the list.
  CHECK(report.edit(
      DialogScript(selectExpert::kTemplate).select(selectExpert::kTabs, "Customers.Country").press(IDOK)));
  CHECK(report.records() == "{Customers.Country} uda \"Coast\"");
}

TEST_CASE("A condition that is confirmed as a formula stays, and later shows its operator") {
  using enum selectExpert::Id;
  const auto shows = [](const char* shown) {
    return [=](CDialog& dialog) {
      return dialog.GetDlgItem(kOperator)->GetWindowText() == shown;
    };
  };
  SelectedOrders report("{Orders.Id} <> 5");
  // Choosing "formula:" changes how the condition is edited but not its text.
  CHECK(report.edit(DialogScript(kTemplate).select(kOperator, "formula:").press(IDOK)));
  CHECK(report.records() == "{Orders.Id} <> 5");
  // The earlier choice is not remembered: the second expert takes the operator from the text,
  // where <> gives "is not equal to".
  CHECK(report.edit(DialogScript(kTemplate).expect(shows("is not equal to")).press(IDOK)));
}

TEST_CASE("A range from the empty text can be confirmed, but not be begun") {
  const auto canConfirm = [](bool can) {
    return [=](CDialog& dialog) {
      return dialog.GetDlgItem(IDOK)->IsWindowEnabled() == can;
    };
  };
  const std::string range = "{Customers.Country} in \"\" to \"Peru\"";
  SelectedOrders report(range.c_str());
  // OK is enabled for the range as it was found and disabled once the second value is "Q". Putting
  // "Peru" back restores the first state, so the range can be confirmed.
  CHECK(report.edit(DialogScript(selectExpert::kTemplate)
                        .expect(canConfirm(true))
                        .setText(selectExpert::kSecond, "Q")
                        .expect(canConfirm(false))
                        .setText(selectExpert::kSecond, "Peru")
                        .press(IDOK)));
  CHECK(report.records() == range);
}

TEST_CASE("A condition goes with its tab") {
  using enum selectExpert::Id;
  SelectedOrders report("{Orders.Id} > 1 and {Orders.Shipped} and {Orders.Amount} = 3");
  DialogScript expert(kTemplate);
  // Two conditions remain, yet three tabs are expected: the control holds one tab more than there
  // are conditions.
  expert.select(kTabs, "Orders.Shipped").press(kDelete).expect([](CDialog& dialog) {
    return dynamic_cast<CTabCtrl&>(*dialog.GetDlgItem(kTabs)).GetItemCount() == 3;
  });
  CHECK(report.edit(expert.press(IDOK)));
  // The remaining conditions keep their own text, such as the plain 3, and only the joint between
  // them is written anew.
  CHECK(report.records() == "{Orders.Id} > 1 and\r\n{Orders.Amount} = 3");
  // One undo brings back the text exactly as it was before the expert, so the whole edit counts as
  // a single step.
  REQUIRE(report.document().Undo() == 0);
  CHECK(report.records() == "{Orders.Id} > 1 and {Orders.Shipped} and {Orders.Amount} = 3");
}

TEST_CASE("The formula editor opens on the expert's own text") {
  using enum selectExpert::Id;
  SelectedOrders report("{Orders.Id} > 1");
  // Yes lets the editor hand back "1 >" in spite of its error. The second answer is for a further
  // message in the same run.
  DialogScript::answer("There is an error in this formula.", IDYES);
  DialogScript::answer("", IDOK);
  // This script goes on after the editor has closed: the unfinished text must have arrived in the
  // expert's formula control, where it is replaced by one that compiles.
  DialogScript(kTemplate)
      .press(kShowFormula)
      .press(kFormulaEditor)
      .expect([](CDialog& dialog) { return dialog.GetDlgItem(kFormula)->GetWindowText() == "1 >"; })
      .setText(kFormula, "{Orders.Id} > 2")
      .press(IDOK)
      .queue();
  DialogScript(FormulaEditorFrame::kFrame).keys("{Ctrl+A}1 >{Ctrl+S}").queue();
  CHECK(EditSelectionFormula(nullptr, report.definition()));
  CHECK(DialogScript::failures() == "");
  CHECK(report.records() == "{Orders.Id} > 2");
}

TEST_CASE("A selection in the Basic syntax is for the formula editor") {
  SelectedOrders report("", "{Orders.Id} > 1");
  RDFormulaFieldDefinition& records = *report.definition().GetRecordSelectionFormula();
  // The constructor writes in the Vantrel syntax only, so the Basic text is set here.
  must(report.definition().SetSelectionFormula(records, "formula = {Orders.Id} > 1", FLSyntax::Basic));
  DialogScript(selectionFormulaDialog::kTemplate).step("look", looksRight()).press(IDCANCEL).queue();
  // Here the result is true although the dialog was cancelled, unlike the expert's Cancel, which
  // gives false. Whether anything changed has to be read from the text.
  CHECK(EditSelectionFormula(nullptr, report.definition()));
  CHECK(DialogScript::failures() == "");
  CHECK(report.records() == "formula = {Orders.Id} > 1");

  // OK in this dialog leads on to the formula editor, so a second script is queued for the
  // editor's frame.
  DialogScript(selectionFormulaDialog::kTemplate).press(IDOK).queue();
  DialogScript(FormulaEditorFrame::kFrame).keys("{Ctrl+A}formula = True{Ctrl+S}").queue();
  CHECK(EditSelectionFormula(nullptr, report.definition()));
  CHECK(DialogScript::failures() == "");
  CHECK(report.records() == "formula = True");
  // Saving from the editor must keep the syntax, or the new text would be read by the wrong rules.
  CHECK(records.GetSyntax() == FLSyntax::Basic);
  must(report.document().Undo());
  CHECK(report.records() == "formula = {Orders.Id} > 1");

  records.SetFormulaText("formula = {Orders.");  // The user can mend it.
  DialogScript(selectionFormulaDialog::kTemplate).press(IDCANCEL).queue();
  CHECK(EditSelectionFormula(nullptr, report.definition()));
  CHECK(DialogScript::failures() == "");

  // A blank Basic text counts as no selection, so the expert's way is taken and begins with
  // choosing a field. Cancel there gives false.
  must(report.definition().SetSelectionFormula(records, " ", FLSyntax::Basic));
  CHECK(
      !report.edit(DialogScript(chooseFieldDialog::kTemplate).press(IDCANCEL)));  // It has no conditions yet.

  RDFormulaFieldDefinition& groups = *report.definition().GetGroupSelectionFormula();
  // Now the records have a Vantrel condition and only the group formula is Basic, but blank. That
  // must not keep the expert from opening.
  must(report.definition().SetSelectionFormula(records, "{Orders.Id} > 1", FLSyntax::Vantrel));
  must(report.definition().SetSelectionFormula(groups, " ", FLSyntax::Basic));
  // The formulas set above are changes of their own, so the flag is cleared to test the expert
  // alone.
  report.document().SetModified(false);
  CHECK(report.edit(DialogScript(selectExpert::kTemplate).press(IDOK)));
  CHECK(!report.document().IsModified());
}

TEST_CASE("The report prints the records that its database finds with the same conditions") {
  using enum selectExpert::Id;
  // Declared first and so destroyed last, after the database and the report that use the files in
  // it.
  const TestFolder folder;
  SqliteDatabase database(folder / "orders.db");
  generateOrders(database, 1500);
  saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
  const OpenReport report(folder / "orders.rpt");
  RDReportDefinition& definition = *report.document().GetReportDefinition();

  // Opens first, as the report has no selection yet. The second script for this dialog, queued
  // last, serves the kNew in the middle of the expert's script.
  DialogScript(chooseFieldDialog::kTemplate)
      .expand(chooseFieldDialog::kFields, "Customers")
      .select(chooseFieldDialog::kFields, "country")
      .press(IDOK)
      .queue();
  // "Canada" is still only typed when kNew is pressed, and it is taken in nevertheless, before
  // "México".
  DialogScript(kTemplate)
      .select(kOperator, "is one of")
      .setText(kFirst, "México")
      .press(kAdd)
      .setText(kFirst, "Canada")
      .press(kNew)
      .select(kOperator, "is between")
      .setText(kFirst, "8/1/2023")
      .setText(kSecond, "4/30/2024")
      .press(IDOK)
      .queue();
  DialogScript(chooseFieldDialog::kTemplate).select(chooseFieldDialog::kFields, "day").press(IDOK).queue();
  CHECK(EditSelectionFormula(nullptr, definition));

  // The summary is found by its reference in formulas. Without a match sum stays null, which is
  // the same as passing no field.
  RDFieldDefinition* sum = nullptr;
  for (RDFieldDefinition* field : definition.GetFieldManager().GetFields(FieldKind::Summary))
    if (field->GetFormulaReference() == "Sum ({@Amount}, {Customers.name})") sum = field;
  DialogScript(kTemplate).select(kOperator, "is greater than").setText(kFirst, "10000").press(IDOK).queue();
  CHECK(EditSelectionFormula(nullptr, definition, {.field = sum}));
  CHECK(DialogScript::failures() == "");
  CHECK(definition.GetRecordSelectionFormula()->GetFormulaText() ==
        "{Customers.country} in [\"Canada\", \"México\"] and\r\n"
        "{Orders.day} in Date (2023, 08, 01) to Date (2024, 04, 30)");
  CHECK(definition.GetGroupSelectionFormula()->GetFormulaText() ==
        "Sum ({@Amount}, {Customers.name}) > $10000.00");

  // The same record conditions in SQL. BETWEEN includes both ends, as the range in the formula
  // does, and dates written as year, month and day compare correctly as text.
  database.execute(
      "CREATE TEMP VIEW chosen AS SELECT orders.id AS id, customer, quantity * price AS amount FROM orders "
      "JOIN customers ON customer = customers.id WHERE country IN ('México', 'Canada') "
      "AND day BETWEEN '2023-08-01' AND '2024-04-30'");
  const auto all = database.query("SELECT id FROM chosen");
  std::set<std::string> expected, printed;
  for (auto& row :
       database.query("SELECT id FROM chosen WHERE customer IN "
                      "(SELECT customer FROM chosen GROUP BY customer HAVING sum(amount) > 10000)"))
    expected.insert(row[0]);
  // The two checks make sure that the group condition matters: some customers pass the sum of
  // 10000 and some orders that meet the record conditions fall out.
  CHECK(!expected.empty());
  CHECK(expected.size() < all.size());

  const std::string words = PageWords().ofReport(report.document());
  // An order is recognized by its number followed by a date of 2023 or 2024: "1234 8/15/2023"
  // gives "1234".
  const std::regex order("(\\d+) \\d+/\\d+/202[34]");
  for (std::sregex_iterator found(words.begin(), words.end(), order), end; found != end; ++found)
    printed.insert((*found)[1]);
  // Equal sets mean that no expected order is missing and no other one was found in print.
  CHECK(printed == expected);
}
