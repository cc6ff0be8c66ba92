/*
 * Drives the page that selects records in the report expert as a live child window on a test
 * stage, without a modal dialog. SelectingExpert sets the formula, builds a SelectionEditor over
 * the report and then the page over the editor. Scripts act on the page through play(), and the
 * tests read the resulting formula from the editor. A value that was typed or sent to the page is
 * read only after mayLeave() has asked the page to close, whereas a removed condition is gone from
 * the text at once.
 */
#include "designer/selection/selection_page.h"

#include "dialogs/select-expert.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// An expert whose only page selects the records.
struct SelectingExpert {
  explicit SelectingExpert(const char* records, FLSyntax syntax = FLSyntax::Vantrel) {
    RDReportDefinition& definition = report.definition();
    // The formula is set before the editor and the page are made, so both begin with this
    // selection.
    must(definition.SetSelectionFormula(*definition.GetRecordSelectionFormula(), records, syntax));
    editor.emplace(definition);
    stage.open();
    page = new SelectionFieldsExpertPage(&stage, definition, *editor);
    REQUIRE(page->CreateChild(&stage));
    page->ShowWindow();
  }
  // Members are destroyed after this body, so the page's window goes while the stage, the editor
  // and the report it was given still exist.
  ~SelectingExpert() { page->DestroyWindow(); }

  // Runs the script on the open page at once instead of queuing it for a window to come.
  void play(const DialogScript& script) {
    script.run(*page);
    CHECK(DialogScript::failures() == "");
  }
  int rows() const {
    return dynamic_cast<CListBox&>(*page->GetDlgItem(expertSelectionPage::kConditions)).GetCount();
  }
  // Asks as the report expert would before leaving the page. The page may refuse, as it does for a
  // value that does not fit its field.
  bool mayLeave() { return page->SendMessage(QM_QUERY_CLOSE); }

  TestReport report;
  // Optional because it can be built only in the constructor's body, after the formula has been
  // set.
  std::optional<SelectionEditor> editor;
  Stage stage{"text 5 \"An expert\""};
  SelectionFieldsExpertPage* page = nullptr;
};

}  // namespace

TEST_CASE("A page of the report expert selects records by its fields") {
  using enum expertSelectionPage::Id;
  SelectingExpert expert("{Orders.Id} in [1, 2]");
  expert.play(DialogScript(kTemplate).step("look", looksRight("selection-page")));
  expert.play(DialogScript(kTemplate)
                  .expand(kFields, "Orders")
                  .select(kFields, "Amount")
                  .press(kAdd)
                  .select(ConditionControls::kOperator, "is less than")
                  .setText(ConditionControls::kFirst, "abc"));
  // Answers the message about "abc", which is no amount. It has to be waiting before mayLeave()
  // provokes the message.
  DialogScript::answer("", IDOK);
  CHECK(!expert.mayLeave());
  expert.play(DialogScript(kTemplate)
                  .setText(ConditionControls::kFirst, "20")
                  .step("look", looksRight("selection-page-value")));
  CHECK(expert.mayLeave());
  // The 20 is written as $20.00, since the field is a currency, and the new condition follows the
  // old one.
  CHECK(expert.editor->GetText(SelectionEditor::Records) ==
        "{Orders.Id} in [1, 2] and\r\n{Orders.Amount} < $20.00");
  const std::string chosen = "3";
  expert.play(DialogScript(kTemplate).select(kConditions, "Orders.Id"));
  // The message carries the address of a string. SendMessage returns only after the page has
  // handled it, so a local string lives long enough.
  expert.page->SendMessage(VM_VALUE_CHOSEN, 0, intptr_t(&chosen));
  CHECK(expert.mayLeave());
  // The value sent goes to the front of the list, [1, 2] becoming [3, 1, 2], and the changed
  // condition moves behind the unchanged one.
  CHECK(expert.editor->GetText(SelectionEditor::Records) ==
        "{Orders.Amount} < $20.00 and\r\n{Orders.Id} in [3, 1, 2]");
  expert.play(DialogScript(kTemplate).select(kConditions, "Orders.Id").press(kRemove));
  CHECK(expert.editor->GetText(SelectionEditor::Records) == "{Orders.Amount} < $20.00");
}

TEST_CASE("A selection that has no conditions is shown as it is, and stays until it is removed") {
  using enum expertSelectionPage::Id;
  // Neither text can be split into conditions for the page: the first declares a variable, the
  // second is in the Basic syntax.
  const struct {
    const char* text;
    FLSyntax syntax;
  } cases[] = {{"local numberVar most := 2;\r\n{Orders.Id} < most", FLSyntax::Vantrel},
               {"formula = {Orders.Id} < 2", FLSyntax::Basic}};
  for (auto& c : cases) {
    CAPTURE(c.text);
    SelectingExpert expert(c.text, c.syntax);
    const auto text = [&] {
      return expert.editor->GetText(SelectionEditor::Records);
    };
    // A double click would otherwise add the field. Here it must do nothing, and kAdd is disabled
    // while the whole formula is shown.
    expert.play(DialogScript(kTemplate)
                    .expand(kFields, "Orders")
                    .doubleClick(kFields, "Amount")
                    .expect([](CDialog& dialog) {
                      return dialog.GetDlgItem(kWhole)->IsWindowVisible() &&
                             !dialog.GetDlgItem(kAdd)->IsWindowEnabled();
                    })
                    .step("look", looksRight("selection-page-whole")));
    CHECK(expert.mayLeave());
    CHECK(text() == c.text);
    // The whole formula stands in the list as a single row. Once that is removed, fields can be
    // added again.
    expert.play(DialogScript(kTemplate)
                    .select(kConditions, "Record Selection Formula")
                    .press(kRemove)
                    .select(kFields, "Amount")
                    .press(kAdd)
                    .select(ConditionControls::kOperator, "is less than")
                    .setText(ConditionControls::kFirst, "20"));
    CHECK(expert.mayLeave());
    CHECK(text() == "{Orders.Amount} < $20.00");
  }
}

TEST_CASE("The Delete key removes the condition of the current row") {
  using enum expertSelectionPage::Id;
  // Deleting the first, a middle and the last row shows that the joints between the remaining
  // conditions come out right in each place.
  const struct {
    int row;
    const char* left;
  } cases[] = {
      {0, "{Orders.Amount} = $3.00 and\r\n{Orders.Shipped}"},
      {1, "{Orders.Id} > 1 and\r\n{Orders.Shipped}"},
      {2, "{Orders.Id} > 1 and\r\n{Orders.Amount} = $3.00"},
  };
  for (auto& c : cases) {
    CAPTURE(c.row);
    SelectingExpert expert("{Orders.Id} > 1 and {Orders.Amount} = $3.00 and {Orders.Shipped}");
    expert.play(DialogScript(kTemplate).select(kConditions, c.row).keys("{Delete}"));
    CHECK(expert.rows() == 2);
    CHECK(expert.editor->GetText(SelectionEditor::Records) == c.left);
  }
  // A comparison of two fields behaves differently from the cases above: after Delete on its first
  // row the list counts two rows.
  SelectingExpert composite("{Orders.Id} > {Orders.Amount}");
  composite.play(DialogScript(kTemplate).select(kConditions, 0).keys("{Delete}"));
  CHECK(composite.rows() == 2);
}

TEST_CASE("A value that is refused stays to be mended when the user chooses another row") {
  using enum expertSelectionPage::Id;
  SelectingExpert expert("{Orders.Id} > 1 and {Orders.Amount} = $3.00");
  // Choosing the other row makes the page check the value of the present one, which brings up this
  // message.
  DialogScript::answer("", IDOK);
  // After the refusal the list must return to row 0. Otherwise "abc" would stand beside a row to
  // which it does not belong.
  expert.play(DialogScript(kTemplate)
                  .select(kConditions, 0)
                  .setText(ConditionControls::kFirst, "abc")
                  .select(kConditions, 1)
                  .expect([](CDialog& dialog) {
                    return dialog.GetDlgItem(ConditionControls::kFirst)->GetWindowText() == "abc" &&
                           dynamic_cast<CListBox&>(*dialog.GetDlgItem(kConditions)).GetCurSel() == 0;
                  }));
}

TEST_CASE("Values that the user chooses elsewhere are gathered") {
  SelectingExpert expert("{Customers.Country} = \"US\"");
  expert.play(DialogScript(expertSelectionPage::kTemplate)
                  .select(ConditionControls::kOperator, "is one of")
                  .setText(ConditionControls::kFirst, "us")
                  .press(ConditionControls::kAdd)
                  .step("the focus", [](CDialog& dialog) {
                    // Puts the focus into the value control before the values arrive from outside.
                    dialog.GetDlgItem(ConditionControls::kFirst)->SetFocus();
                    return true;
                  }));
  // Each value is a string of its own that lives until the page has handled the message.
  for (const std::string chosen : {"US", "Peru", "Chile"})
    expert.page->SendMessage(VM_VALUE_CHOSEN, 0, intptr_t(&chosen));
  CHECK(expert.mayLeave());
  // "US" was in the condition already and is sent once more, yet it stands in the list once, while
  // "us" differs in case and is kept beside it. "Chile" was sent after "Peru" and comes before it.
  CHECK(expert.editor->GetText(SelectionEditor::Records) ==
        "{Customers.Country} in [\"US\", \"Chile\", \"Peru\", \"us\"]");
}
