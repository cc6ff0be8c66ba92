// The dialogs for alerts, over the orders of a SQLite file.
#include "dialogs/alerts.h"

#include "designer/experts/alerts/alert_list.h"
#include "designer/formula/editor_frame.h"
#include "designer/sorting/orders.h"
#include "platform/window/list_view.h"
#include "report/commands/fields/alert_commands.h"
#include "report/definition/report_alert.h"
#include "report/sources/data_source_base.h"

using namespace vr;

namespace {

// The orders report with what the tests of alerts need: a way to work in the list of alerts, to
// add an alert without a dialog, and to read back the result as text.
struct WatchedOrders : SortedOrders {
  // Opens the list of alerts, in which the user does this, and then in the dialogs that it opens.
  void work(DialogScript inList, const std::vector<DialogScript>& opened = {}) {
    // The list opens first, so its script is queued first, and the scripts for the inner dialogs
    // follow in the order in which they open. The press of OK is added here, so callers leave it
    // out.
    inList.press(IDOK).queue();
    for (DialogScript script : opened) script.queue();
    RunAlertsDialog(nullptr, document());
    CHECK(DialogScript::failures() == "");
  }
  void add(const std::string& name, const std::string& condition = "True") {
    // Goes through a command, as an edit by the user does, and not straight into the definition.
    submit<AddAlertCommand>(AlertDefinition{.name = name, .condition = AlertFormula{{condition}}});
  }
  // Writes each alert as its name, + or - for enabled, its plain message, and then its formulas.
  // An enabled alert Late without a message reads "Late+ Late_ac=True; ".
  std::string alerts() const {
    std::string all;
    for (const Ref<RDReportAlert>& alert : definition().GetReportAlerts()) {
      const RDFormulaFieldDefinition *condition = alert->GetConditionFormula(),
                                     *message = alert->GetMessageFormula();
      all += alert->GetName() + (alert->IsEnabled() ? "+" : "-") + alert->GetDefaultMessage();
      // Either formula may be absent, as the message formula is for alerts made by add(); it is
      // then left out of the text.
      for (const RDFormulaFieldDefinition* formula : {condition, message})
        if (formula) all += " " + formula->GetName() + "=" + formula->GetFormulaText();
      all += "; ";
    }
    return all;
  }
  // All that a cancelled dialog must leave as it was.
  std::string state() const {
    return recordsOf(definition()) + usesOf(definition().GetFieldManager()) +
           (document().IsModified() ? "modified" : "") + (document().HasSavedData(true) ? "data" : "");
  }
};

// The user writes this into the formula editor, and saves or gives up.
DialogScript formula(const std::string& text, const std::string& keys = "{Ctrl+S}") {
  // By default the text is saved. A test that gives up passes Escape instead, and then has to
  // answer the question about saving.
  return DialogScript(FormulaEditorFrame::kFrame).setText(FormulaEditorFrame::kPane, text).keys(keys);
}

bool isEnabled(CDialog& dialog, uint16_t id) {
  return dialog.GetDlgItem(id)->IsWindowEnabled();
}

// One row a line, the selected ones in brackets.
std::string rowsOf(CDialog& dialog) {
  const auto& list = *dialog.item<CListCtrl>(alertList::kAlerts);
  std::string rows;
  for (int row = 0; row < list.GetItemCount(); ++row) {
    const std::string text = list.GetItemText(row) + " " + list.GetItemText(row, 1);
    // A selected row has no space after its bracket and the others end in one, as in "[Late
    // Enabled]Big Enabled ". Expected texts must follow this exactly.
    rows += list.GetItemState(row, LVIS_SELECTED) ? "[" + text + "]" : text + " ";
  }
  return rows;
}
// Copies the rows, since the check runs later. It returns true even on a mismatch, which CHECK has
// then reported with both texts.
std::function<bool(CDialog&)> shows(const std::string& rows) {
  return [rows](CDialog& dialog) {
    CHECK(rowsOf(dialog) == rows);
    return true;
  };
}

}  // namespace

TEST_CASE("The user makes an alert with a condition and a message, and the next run raises it") {
  using enum alertDialog::Id;
  WatchedOrders orders;
  // This run takes place before the alert exists; the one after the dialogs is the first that can
  // raise it.
  orders.printed();
  // The formula editor opens twice while the alert's dialog is still open, for the condition and
  // then for the message, so its two scripts follow that of the dialog. An enabled alert cannot be
  // confirmed without a condition, which is why the box is cleared and checked again to see OK
  // change.
  orders.work(
      DialogScript(alertList::kTemplate)
          .expect(
              [](CDialog& d) { return !isEnabled(d, alertList::kEdit) && !isEnabled(d, alertList::kDelete); })
          .press(alertList::kNew)
          .expect(shows("[Rush Enabled]"))
          .expect(
              [](CDialog& d) { return isEnabled(d, alertList::kEdit) && isEnabled(d, alertList::kDelete); }),
      {DialogScript(kTemplate)
           .expect([](CDialog& d) { return !isEnabled(d, IDOK); })
           .setText(kName, " Rush ")
           .expect([](CDialog& d) { return !isEnabled(d, IDOK); })  // It is enabled, and has no condition.
           .check(kEnabled, false)
           .expect([](CDialog& d) { return isEnabled(d, IDOK); })
           .check(kEnabled)
           .press(kCondition)
           .setText(kMessage, "Many orders")
           .press(kMessageFormula)
           .step("look", looksRight())
           .press(IDOK),
       formula("Count ({Orders.id}) > 10"), formula("\"Many orders: \" + ToText (Count ({Orders.id}), 0)")});
  // The spaces around the typed name are gone, and both formulas are named after the alert, with
  // _ac for the condition and _mf for the message.
  CHECK(orders.alerts() ==
        "Rush+Many orders Rush_ac=Count ({Orders.id}) > 10 "
        "Rush_mf=\"Many orders: \" + ToText (Count ({Orders.id}), 0); ");

  const size_t printed = orders.printed().size();
  const std::string raised = "Many orders: " + std::to_string(printed);
  // The message formula takes precedence over the plain text, so the raised message ends with the
  // number of printed records.
  CHECK(orders.definition().FindReportAlert("Rush")->GetRaisedMessage() == raised);
  const TestFolder folder;
  must(orders.document().SaveToFile(folder / "watched.rpt", false));
  OpenReport reopened(folder / "watched.rpt");
  // The reopened report must be run before its alert has a raised message to compare.
  reopened.printTo(folder / "watched.pdf");
  CHECK(reopened.document().GetReportDefinition()->FindReportAlert("Rush")->GetRaisedMessage() == raised);
  // One step takes back the alert with both its formulas, even after the report was saved.
  must(orders.document().Undo());
  CHECK(orders.alerts() == "");
}

TEST_CASE("Alerts are renamed, edited and deleted, each as a step that can be undone") {
  using enum alertList::Id;
  WatchedOrders orders;
  for (const char* name : {"Late", "Big", "Rush"}) orders.add(name);
  // Holds the alerts as they were before each step that will be undone, beginning with the state
  // before the dialog opens.
  std::vector<std::string> states{orders.alerts()};
  // Runs while the list is still open, so it also shows that each change reaches the report at
  // once and does not wait for OK.
  const auto remember = [&](CDialog&) {
    states.push_back(orders.alerts());
    return true;
  };
  // A new name reaches the formula too: Big_ac becomes Huge_ac. Ctrl adds Rush to the selected
  // Huge, so one press of Delete removes both.
  orders.work(DialogScript(kTemplate)
                  .expect(shows("[Late Enabled]Big Enabled Rush Enabled "))
                  .keys("{F2}LATE{Enter}")
                  .expect(shows("[LATE Enabled]Big Enabled Rush Enabled "))
                  .expect(remember)
                  .doubleClick(kAlerts, "Big")
                  .expect(shows("LATE Enabled [Huge Disabled]Rush Enabled "))
                  .expect(remember)
                  .step("look", looksRight())
                  .click(kAlerts, "Rush", MK_CONTROL)
                  .press(kEdit)  // Of several, none is edited.
                  .press(kDelete)
                  .expect(shows("[LATE Enabled]"))
                  .expect(remember)
                  .press(kDelete)
                  .expect(shows(""))
                  .expect([](CDialog& d) { return !isEnabled(d, kDelete); }),
              {DialogScript(alertDialog::kTemplate)
                   .expect([](CDialog& d) { return d.GetWindowText() == "Edit Alert"; })
                   .setText(alertDialog::kName, "Huge")
                   .check(alertDialog::kEnabled, false)
                   .press(alertDialog::kCondition)
                   .press(IDOK),
               formula("1 > 2")});
  CHECK(states == std::vector<std::string>{"Late+ Late_ac=True; Big+ Big_ac=True; Rush+ Rush_ac=True; ",
                                           "LATE+ LATE_ac=True; Big+ Big_ac=True; Rush+ Rush_ac=True; ",
                                           "LATE+ LATE_ac=True; Huge- Huge_ac=1 > 2; Rush+ Rush_ac=True; ",
                                           "LATE+ LATE_ac=True; "});
  CHECK(orders.alerts() == "");
  // Four undos for four changes: the last deletion, the deletion of two together, the edit and the
  // renaming. The text is empty before the first, and each undo must bring back the last
  // remembered state, down to the original three alerts.
  for (; !states.empty(); states.pop_back()) {
    must(orders.document().Undo());
    CHECK(orders.alerts() == states.back());
  }
}

TEST_CASE("What the user cancels, or confirms without a change, leaves no trace") {
  using enum alertDialog::Id;
  WatchedOrders orders;
  orders.add("Late", "Count ({Orders.id}) > 10000");
  orders.add("Big");
  orders.printed();
  // Adding the alerts had modified the report. The flag is cleared after the run, so that a trace
  // left by the dialogs would set it again.
  orders.document().SetModified(false);
  const std::string before = orders.state();
  // Nothing stands between the bar and "data", so the report starts unmodified and with saved
  // data. Losing either would show in the comparison at the end.
  CHECK(before.ends_with("|data"));
  // Answers the one editor that is left with Escape; the others are saved first, and then their
  // alert dialog is cancelled.
  DialogScript::answer("Do you want to save your changes?", IDNO);
  // Four alert dialogs open in turn. A new alert and an edit are cancelled after both formulas
  // were saved, another edit is confirmed after its formula was given up, and the last is
  // confirmed untouched. None may leave a formula or the use of a field behind.
  orders.work(
      DialogScript(alertList::kTemplate)
          .keys("{F2}Later{Escape}")
          .press(alertList::kNew)
          .press(alertList::kEdit)
          .press(alertList::kEdit)
          .press(alertList::kEdit),
      {DialogScript(kTemplate).setText(kName, "New").press(kCondition).press(kMessageFormula).press(IDCANCEL),
       formula("{Customers.id} > 5"), formula("{Customers.country}"),
       DialogScript(kTemplate).press(kCondition).press(kMessageFormula).press(IDCANCEL),
       formula("{Customers.id} > 5"), formula("{Customers.country}"),
       DialogScript(kTemplate).press(kCondition).press(IDOK), formula("False", "{Escape}"),
       DialogScript(kTemplate).press(IDOK)});
  CHECK(orders.state() == before);
}

TEST_CASE("No two alerts get names that differ only in their case") {
  using enum alertDialog::Id;
  WatchedOrders orders;
  orders.add("Late");
  orders.add("Big");
  const char* const taken = "An alert with this name already exists.";
  // One refusal each for renaming Late to BIG in the list, for making a new LATE, and for editing
  // Late to "big".
  for (int i = 0; i < 3; ++i) DialogScript::answer(taken, IDOK);
  orders.work(
      DialogScript(alertList::kTemplate)
          .keys("{F2}BIG{Enter}")
          .expect(shows("[Late Enabled]Big Enabled "))
          .press(alertList::kNew)
          .press(alertList::kEdit)
          .expect(shows("[late Enabled]Big Enabled ")),
      {DialogScript(kTemplate).setText(kName, "LATE").check(kEnabled, false).press(IDOK).press(IDCANCEL),
       DialogScript(kTemplate).setText(kName, "big").press(IDOK).setText(kName, "late").press(IDOK)});
  // An alert may take its own name in another case, so "late" was accepted where "big" was not.
  CHECK(orders.alerts() == "late+ late_ac=True; Big+ Big_ac=True; ");
}

TEST_CASE("An alert that a client holds stays, with all that are deleted with it") {
  WatchedOrders orders;
  orders.add("Late");
  orders.add("Big");
  // This extra reference to Big is what blocks the deletion, so it has to live until work() has
  // returned.
  const Ref<RDReportAlert> held(orders.definition().FindReportAlert("Big"));
  DialogScript::answer("The deletion was cancelled.", IDOK);
  // Late is selected when the list opens, and the click with Ctrl adds Big. As Big cannot go, Late
  // is kept too: the deletion is done whole or not at all.
  orders.work(DialogScript(alertList::kTemplate)
                  .click(alertList::kAlerts, "Big", MK_CONTROL)
                  .press(alertList::kDelete)
                  .expect(shows("[Late Enabled][Big Enabled]")));
  CHECK(orders.alerts() == "Late+ Late_ac=True; Big+ Big_ac=True; ");
}

TEST_CASE("A message may use only what has one value where the condition is checked") {
  WatchedOrders orders;
  orders.add("Late", "Count ({Orders.id}) > 10");
  // The product differs from order to order, so Ctrl+S is refused with the first two messages.
  // Escape then leaves the editor and brings up the question about saving.
  DialogScript::answer("There is an error in this formula.", IDNO);
  DialogScript::answer("using a group level where this field is not constant", IDOK);
  DialogScript::answer("Do you want to save your changes?", IDNO);
  orders.work(DialogScript(alertList::kTemplate).press(alertList::kEdit),
              {DialogScript(alertDialog::kTemplate).press(alertDialog::kMessageFormula).press(IDCANCEL),
               formula("{Orders.product}", "{Ctrl+S}{Escape}")});
}

TEST_CASE("As many alerts as the list can show at once, and more") {
  // One more alert is made in the dialog, so the list is looked at with 10 to 15 rows.
  for (int count : {9, 10, 11, 12, 13, 14}) {
    CAPTURE(count);
    WatchedOrders orders;
    for (int i = 0; i < count; ++i) orders.add("Alert " + std::to_string(i));
    // The new alert is disabled because it has no condition, without which OK would stay out of
    // reach.
    orders.work(
        DialogScript(alertList::kTemplate).press(alertList::kNew).step("look", looksRight("many-alerts")),
        {DialogScript(alertDialog::kTemplate)
             .setText(alertDialog::kName, "New")
             .check(alertDialog::kEnabled, false)
             .press(IDOK)});
  }
}
