/*
 * Scripts the dialog in which the user picks the record sort keys. Each test queues its script
 * before sortRecords opens the dialog, and compares the outcome with the database's order or with
 * the sort fields of the report. The report starts with two groups, by country and by customer,
 * and one key, the day of the order. The groups are listed above the keys and always sort first.
 */
#include "designer/sorting/orders.h"
#include "designer/sorting/sort_records.h"
#include "dialogs/sort-order.h"

namespace vr {
namespace {

// Step: the list's rows, and the controls that are enabled.
auto rowsAre(std::string expected) {
  return [expected](CDialog& dialog) {
    std::string rows;
    // The cast to a reference throws if the control is not a list box, so a wrong template cannot
    // pass unnoticed.
    auto& list = dynamic_cast<CListBox&>(*dialog.GetDlgItem(sortOrderDialog::kRows));
    // Each row ends in a bar and the selected one starts with an angle bracket, as in ">A -
    // Orders.day|", so one string checks texts, order and selection.
    for (int row = 0; row < list.GetCount(); ++row)
      rows += (row == list.GetCurSel() ? ">" : "") + list.GetText(row) + "|";
    CHECK(rows == expected);
    return true;
  };
}
auto enabledAre(bool add, bool remove) {
  using enum sortOrderDialog::Id;
  return [=](CDialog& dialog) {
    CHECK(dialog.GetDlgItem(kAdd)->IsWindowEnabled() == add);
    // Removing and both directions apply to the selected key, so they are enabled together and one
    // flag covers the three.
    for (uint16_t id : {kRemove, kAscending, kDescending})
      CHECK(dialog.GetDlgItem(id)->IsWindowEnabled() == remove);
    return true;
  };
}

}  // namespace

TEST_CASE("Records are printed in the order that the user chooses") {
  using enum sortOrderDialog::Id;
  SortedOrders orders;
  // The row of a group can be selected but neither removed nor turned round. Added keys become the
  // selection, so the descending direction goes to the product and not to the id added after it.
  // Row 2 is the original day, and after its removal the selection moves to the next key.
  DialogScript(kTemplate)
      .expect(rowsAre("Group #1: Customers.country - A|Group #2: Customers.name - A|>A - Orders.day|"))
      .expect(enabledAre(false, true))
      .select(kRows, 0)
      .expect(enabledAre(false, false))
      .expand(kFields, "Orders")
      .doubleClick(kFields, "product")
      .check(kDescending)
      .select(kFields, "id")
      .press(kAdd)
      .expect(enabledAre(false, true))
      .select(kRows, 2)
      .press(kRemove)
      .step("look", looksRight())
      .expect(rowsAre(
          "Group #1: Customers.country - A|Group #2: Customers.name - A|>D - Orders.product|A - Orders.id|"))
      .press(IDOK)
      .queue();
  CHECK(sortRecords(orders.document()));
  CHECK(DialogScript::failures() == "");
  const std::string groups = "c.country COLLATE report, c.name COLLATE report, ";
  // The keys of the records only decide within a customer, so the order of the groups comes first
  // in SQL too.
  CHECK(orders.printed() == orders.ordered(groups + "o.product COLLATE report DESC, o.id"));
  // One undo has to bring back the whole list, both added keys gone and the removed one restored.
  must(orders.document().Undo());
  CHECK(orders.definition().GetRecordSortFields().GetSize() == 1);
  CHECK(orders.definition().GetRecordSortField(0)->GetField() == &orders.field("Orders.day"));
}

TEST_CASE("A group's field is a sort key of its own only if the group spans several of its values") {
  using enum sortOrderDialog::Id;
  SortedOrders orders;
  // The second group now covers several days, so the day can still order records within it. The
  // country has a single value in each of its groups, where sorting by it would change nothing.
  orders.definition().GetGroupAreaPair(1)->SetGroupCondition(RDGroupOptions(&orders.field("Orders.day"), 4));
  // The original key is removed first, as the day would otherwise be in the list already and could
  // not be offered.
  DialogScript(kTemplate)
      .press(kRemove)
      .expect(enabledAre(false, false))
      .expand(kFields, "Orders")
      .select(kFields, "day")
      .expect(enabledAre(true, false))
      .expand(kFields, "Customers")
      .select(kFields, "country")
      .expect(enabledAre(false, false))
      .press(IDOK)
      .queue();
  CHECK(sortRecords(orders.document()));
  CHECK(DialogScript::failures() == "");
  CHECK(orders.definition().GetRecordSortFields().IsEmpty());
}

TEST_CASE("Records of a named group can be sorted by the field that forms it") {
  using enum sortOrderDialog::Id;
  SortedOrders orders;
  // Customers before L form one named group and all others a second one. The options get the
  // address of this list, so it has to outlive their use.
  const RDValueRangeList named = {{{"A to K", "{Customers.name} < \"L\""}}, OthersMode::Together};
  RDGroupOptions byLetter(&orders.field("Customers.name"), 0, vrSpecifiedOrder);
  byLetter.SetSpecifiedGroups(&named);
  byLetter.SetSpecifiedOthersName("L to Z");
  orders.definition().GetGroupAreaPair(1)->SetGroupCondition(byLetter);
  // The name is descending because it is the selected key when the direction is set; the day is
  // added afterwards and stays ascending.
  DialogScript(kTemplate)
      .press(kRemove)
      .expand(kFields, "Customers")
      .doubleClick(kFields, "name")
      .check(kDescending)
      .doubleClick(kFields, "Orders.day")
      .press(IDOK)
      .queue();
  CHECK(sortRecords(orders.document()));
  CHECK(DialogScript::failures() == "");
  // The comparison gives 0 for names before L and 1 for the rest, which puts "A to K" ahead of "L
  // to Z" although the names within each group run backwards.
  CHECK(orders.printed() == orders.ordered("c.country COLLATE report, c.name COLLATE report >= 'L', "
                                           "c.name COLLATE report DESC, day"));
}

TEST_CASE("A cancelled sort order leaves the keys and the uses of all fields") {
  using enum sortOrderDialog::Id;
  SortedOrders orders;
  const std::string uses = usesOf(orders.definition().GetFieldManager());
  // Changes an existing key and adds a new one, so that cancelling has both to forget.
  DialogScript(kTemplate)
      .check(kDescending)
      .expand(kFields, "Orders")
      .doubleClick(kFields, "quantity")
      .press(IDCANCEL)
      .queue();
  CHECK(!sortRecords(orders.document()));
  CHECK(DialogScript::failures() == "");
  CHECK(usesOf(orders.definition().GetFieldManager()) == uses);
  // The direction was changed only in the dialog's copy of the key.
  CHECK(orders.definition().GetRecordSortField(0)->GetDirection() == vrAscendingOrder);
}

}  // namespace vr
