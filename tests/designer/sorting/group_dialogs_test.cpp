/*
 * Checks the dialogs that reorder and delete groups, first by what they return and then by what
 * the report prints. FillGroups hands a dialog the report's group pairs, DoModal plays the queued
 * script, and GetOrder or GetChosenGroup gives the result. The dialogs leave the report itself
 * alone: the last case passes their results to commands and compares the printed records with an
 * SQL query in the matching order.
 */
#include "designer/sorting/group_dialogs.h"

#include "designer/sorting/orders.h"
#include "dialogs/groups.h"
#include "report/commands/groups/group_commands.h"

namespace vr {
namespace {

constexpr uint16_t kOptions = ChangeGroupDialog::kOptions;

auto enabledIs(std::initializer_list<uint16_t> ids, bool on) {
  // The ids are copied into a vector because the array behind an initializer_list is gone by the
  // time the queued script runs the check.
  return [ids = std::vector(ids), on](CDialog& dialog) {
    for (uint16_t id : ids) CHECK(dialog.GetDlgItem(id)->IsWindowEnabled() == on);
    return true;
  };
}

// The fields of the groups, in the dialog's order.
std::string fieldsOf(const std::vector<RDGroupAreaPair*>& groups) {
  std::string names;
  for (const RDGroupAreaPair* group : groups)
    names += group->GetGroupOptions().GetConditionField()->GetName() + " ";
  return names;
}

}  // namespace

TEST_CASE("The user puts the groups into another order") {
  struct Case {
    std::vector<int> rowAndButton;
    std::string order;
  };
  TestReport report;
  for (const char* field : {"Customers.Country", "Customers.Name", "Orders.Id"})
    report.addGroup(report.field(field));
  // The groups start as Country, Name, Id. Row 1 is Name, so Up puts it before Country, while Down
  // exchanges it with Id.
  const Case cases[] = {
      {{1, changeGroupDialog::kUp}, "Name Country Id "},
      {{1, changeGroupDialog::kDown}, "Country Id Name "},
      {{0, changeGroupDialog::kUp}, "Name Id Country "},    // the first goes to the bottom
      {{2, changeGroupDialog::kDown}, "Id Country Name "},  // and the last to the top
  };
  for (const Case& c : cases) {
    CAPTURE(c.order);
    // The new order lives in the dialog and not in the report, so a fresh dialog starts from
    // Country, Name, Id again.
    ChangeGroupDialog dialog(nullptr);
    dialog.FillGroups(report.definition().GetAreaPairs());
    DialogScript(changeGroupDialog::kTemplate)
        .select(changeGroupDialog::kGroups, c.rowAndButton[0])
        .press(uint16_t(c.rowAndButton[1]))
        .step("look", looksRight())
        .press(IDOK)
        .queue();
    CHECK(dialog.DoModal() == IDOK);
    CHECK(fieldsOf(dialog.GetOrder()) == c.order);
    CHECK(!dialog.GetChosenGroup());
  }
  ChangeGroupDialog dialog(nullptr);
  dialog.FillGroups(report.definition().GetAreaPairs());
  // The script selects no row, so Down acts on the first one, Country. Leaving through the options
  // button gives both the new order and the selected group, whereas OK gives no group.
  DialogScript(changeGroupDialog::kTemplate).press(changeGroupDialog::kDown).press(kOptions).queue();
  CHECK(dialog.DoModal() == kOptions);
  CHECK(fieldsOf(dialog.GetOrder()) == "Name Country Id ");
  CHECK(dialog.GetChosenGroup() == report.definition().GetGroupAreaPair(0));  // The moved row stays selected.
  // The same dialog is opened again, and cancelling must empty the order that it kept from the run
  // before.
  DialogScript(changeGroupDialog::kTemplate).press(changeGroupDialog::kDown).press(IDCANCEL).queue();
  CHECK(dialog.DoModal() == IDCANCEL);
  CHECK(dialog.GetOrder().empty());
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Reports with one group or none have nothing to put in order") {
  TestReport report;
  ChangeGroupDialog change(nullptr);
  DeleteGroupDialog deletion(nullptr);
  // FillGroups has not been called yet, so both dialogs open empty. Reordering can still be
  // confirmed with OK, deleting cannot.
  DialogScript(changeGroupDialog::kTemplate)
      .expect(enabledIs({changeGroupDialog::kUp, changeGroupDialog::kDown, kOptions}, false))
      .press(IDOK)
      .queue();
  CHECK(change.DoModal() == IDOK);
  DialogScript(deleteGroupDialog::kTemplate).expect(enabledIs({IDOK}, false)).press(IDCANCEL).queue();
  CHECK(deletion.DoModal() == IDCANCEL);

  report.addGroup(report.field("Customers.Country"));
  change.FillGroups(report.definition().GetAreaPairs());
  DialogScript(changeGroupDialog::kTemplate)
      .expect(enabledIs({changeGroupDialog::kUp, changeGroupDialog::kDown}, false))
      .expect(enabledIs({kOptions}, true))
      .press(IDOK)
      .queue();
  CHECK(change.DoModal() == IDOK);
  CHECK(fieldsOf(change.GetOrder()) == "Country ");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE(
    "The report prints its records by the new order of its groups, and without the group that was deleted") {
  SortedOrders orders;
  ChangeGroupDialog change(nullptr);
  change.FillGroups(orders.definition().GetAreaPairs());
  DialogScript(changeGroupDialog::kTemplate)
      .select(changeGroupDialog::kGroups, "customers.name - A")
      .press(changeGroupDialog::kUp)
      .press(IDOK)
      .queue();
  REQUIRE(change.DoModal() == IDOK);
  orders.submit<ReorderGroupCommand>(change.GetOrder());
  CHECK(orders.printed() == orders.ordered("c.name COLLATE report, c.country COLLATE report, o.day"));

  DeleteGroupDialog deletion(nullptr);
  deletion.FillGroups(orders.definition().GetAreaPairs());
  // The double click both chooses the group and closes the dialog with IDOK, so no press of OK
  // follows.
  DialogScript(deleteGroupDialog::kTemplate)
      .step("look", looksRight())
      .doubleClick(deleteGroupDialog::kGroups, "customers.name - A")
      .queue();
  REQUIRE(deletion.DoModal() == IDOK);
  orders.submit<DeleteGroupCommand>(*deletion.GetChosenGroup());
  CHECK(DialogScript::failures() == "");
  CHECK(orders.printed() == orders.ordered("c.country COLLATE report, o.day"));
}

}  // namespace vr
