/*
 * Plays scripts in the dialog that defines a named group and compares the condition it writes into
 * the range with the expected formula. A script, and the answer to a message if one is due, must
 * be queued before RunDefineNamedGroup, which returns whether the user confirmed. The cases cover
 * open ranges, lists of values, a condition that does not compile and a value that does not fit
 * the field.
 */
#include "designer/grouping/named_group_dialog.h"
#include "designer/selection/condition_controls.h"
#include "dialogs/groups.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

using Controls = ConditionControls;

}  // namespace

TEST_CASE("a named group has the texts that were added, and its ranges may be open") {
  TestReport report;
  const struct {
    // "added" goes into the list by the Add button, "first" is merely left in the box. With Peru
    // added and Chile left, the condition has Peru alone; with Chile left and nothing added, OK is
    // disabled.
    const char *operation, *added, *first, *second;
    const char* condition;  // null: OK is disabled
  } cases[] = {
      {"is between", "", "A", "M", "{Customers.Country} in \"A\" to \"M\""},
      {"is between", "", "", "M", "{Customers.Country} in \"\" to \"M\""},
      {"is equal to", "", "", "", "{Customers.Country} = \"\""},
      {"is one of", "Peru", "", "", "{Customers.Country} in [\"Peru\"]"},
      {"is one of", "Peru", "Chile", "", "{Customers.Country} in [\"Peru\"]"},
      {"is one of", "", "Chile", "", nullptr},
  };
  for (auto& c : cases) {
    CAPTURE(c.operation);
    CAPTURE(c.first);
    RDValueRange group{"Some", "{Customers.Country} = \"X\""};
    DialogScript define(namedGroupDialog::kTemplate);
    define.select(Controls::kOperator, c.operation);
    if (*c.added) define.setText(Controls::kFirst, c.added).press(Controls::kAdd);
    // Set even when empty, to overwrite the "X" of the group's old condition or the text just
    // added.
    define.setText(Controls::kFirst, c.first);
    if (*c.second) define.setText(Controls::kSecond, c.second);
    define.expect(
        [&](CDialog& dialog) { return dialog.GetDlgItem(IDOK)->IsWindowEnabled() == !!c.condition; });
    // The picture's name comes from the row's index, so a row inserted in the middle shifts the
    // names of those after it.
    define.step("look", looksRight("named-group-" + std::to_string(&c - cases)));
    define.press(c.condition ? IDOK : IDCANCEL).queue();
    CHECK(RunDefineNamedGroup(nullptr, report.definition(), report.field("Customers.Country"), group) ==
          !!c.condition);
    CHECK(DialogScript::failures() == "");
    if (c.condition) CHECK(group.condition == c.condition);
  }
}

TEST_CASE("a value of a named group is changed by taking it from the list") {
  TestReport report;
  RDValueRange group{"Some", "{Customers.Country} in [\"Peru\", \"Chile\"]"};
  // Selecting "Peru" copies it to the box, where Add is disabled because the list has it already.
  // After Remove, "Perugia" can be added, and the result shows it in the old place, before
  // "Chile".
  DialogScript(namedGroupDialog::kTemplate)
      .select(Controls::kList, "Peru")
      .expect([](CDialog& dialog) {
        return dialog.GetDlgItem(Controls::kFirst)->GetWindowText() == "Peru" &&
               !dialog.GetDlgItem(Controls::kAdd)->IsWindowEnabled();
      })
      .press(Controls::kRemove)
      .setText(Controls::kFirst, "Perugia")
      .press(Controls::kAdd)
      .press(IDOK)
      .queue();
  CHECK(RunDefineNamedGroup(nullptr, report.definition(), report.field("Customers.Country"), group));
  CHECK(DialogScript::failures() == "");
  CHECK(group.condition == "{Customers.Country} in [\"Perugia\", \"Chile\"]");
}

TEST_CASE("a named group that does not compile is not opened, and the user hears why") {
  TestReport report;
  const RDValueRange before{"Some", "{Customers.Country} = "};
  RDValueRange group = before;
  // Just the message is answered and no dialog script is queued, as the dialog must not open for
  // the unfinished condition. The range has to come back as it was.
  DialogScript::answer("is expected here", IDOK);
  CHECK(!RunDefineNamedGroup(nullptr, report.definition(), report.field("Customers.Country"), group));
  CHECK(DialogScript::failures() == "");
  CHECK(group == before);
}

TEST_CASE("a value that a named group cannot have is told, and the dialog stays until it is mended") {
  TestReport report;
  RDValueRange group{"Cheap", ""};
  DialogScript::answer("", IDOK);
  // The first OK meets "abc" in a number field, so the dialog stays open and the remaining steps
  // can correct it.
  DialogScript(namedGroupDialog::kTemplate)
      .select(Controls::kOperator, "is less than")
      .setText(Controls::kFirst, "abc")
      .press(IDOK)
      .setText(Controls::kFirst, "20")
      .press(IDOK)
      .queue();
  CHECK(RunDefineNamedGroup(nullptr, report.definition(), report.field("Orders.Amount"), group));
  CHECK(DialogScript::failures() == "");
  // The typed 20 is written as a currency value, as the field's type asks.
  CHECK(group.condition == "{Orders.Amount} < $20.00");
}
