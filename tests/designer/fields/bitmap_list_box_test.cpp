/*
 * Exercises three list boxes of field rows: one grouped by table and filtered by type, one whose
 * rows have an order and are unique, and one that accepts repeats. The rows come from a test
 * report, and the lists live on a stage that also hears what they send to their parent. The
 * expected texts are the rows joined by blanks, from top to bottom.
 */
#include "designer/fields/bitmap_list_box.h"

#include "framework/dialogs/control_object.h"
#include "framework/dialogs/private_messages.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_report.h"

using namespace vr;

namespace {

std::string rowsOf(const CListBox& list) {
  std::string rows;
  for (int i = 0; i < list.GetCount(); ++i) addWord(rows, list.GetText(i));
  return rows;
}

struct ListOfFields {
  TestReport report;
  // Has the regular builder make the rows for a list of one field, and takes the resulting row
  // out, so the caller owns it.
  std::unique_ptr<VFieldListItem> item(std::string_view name) {
    FieldList list;
    list.push_back({FieldListItem::Field, std::string(name), &report.field(name)});
    FieldItems items;
    addFieldItems(items, report.fields(), list);
    return items.RemoveAt(0);
  }
  Stage stage{"list 100 200x200 ownerdraw\n  button 1 \"OK\""};
};

}  // namespace

TEST_CASE_FIXTURE(ListOfFields, "A list shows the fields of a type, and tables that have some") {
  ControlObject<VBitmapListBox> list(&stage, kTested);
  stage.open();
  // Loading gives zero on success and does not show rows yet; Fill does that.
  REQUIRE(!list.LoadFromFieldManager(report.fields(), {.noReportFields = true}));
  list.Fill();
  const std::string all = rowsOf(list);
  CHECK(
      all.ends_with("Orders Id Amount Discount Quantity Date Time Stamp Shipped Customers Id Name Country"));
  writeLook(stage, "bitmap-list");
  // Orders vanishes with its columns, since none of them passes the filter and its heading would
  // stand alone.
  list.Fill(FieldType::String);
  CHECK(rowsOf(list).ends_with("Customers Name Country"));
  CHECK(rowsOf(list).find("Orders") == std::string::npos);

  stage.play(userSteps("Twice+Customers"));
  CHECK(rowsOf(list).ends_with("Customers"));
  CHECK(list.GetItemOfRow(list.GetCurSel())->IsTable());
  list.Fill(FieldType::Blob);  // A closed table stays.
  CHECK(rowsOf(list).ends_with("Customers"));
  // Opening the table under this filter shows that it has no such column, so its heading goes as
  // well.
  stage.play(userSteps("Twice+Customers"));
  CHECK(rowsOf(list).find("Customers") == std::string::npos);
  list.Fill();
  CHECK(rowsOf(list) == all);
}

TEST_CASE_FIXTURE(ListOfFields, "A list with an order has each field once, and moves its rows") {
  ControlObject<VOrderListBox> list(&stage, kTested);
  stage.describe = [](const Msg& m) {
    return m.id == QM_DROP ? "drop:" + std::to_string(m.wParam) : "";
  };
  stage.open();
  for (const char* name : {"Orders.Id", "Orders.Amount", "Orders.Date", "Orders.Time", "Orders.Stamp"})
    list.AddItem(item(name));
  // The field is already in row 1, so the list stays at five rows and selects that one.
  list.AddItem(item("Orders.Amount"));
  CHECK((list.GetCount() == 5 && list.GetCurSel() == 1));
  // The target counts rows before the move: row 0 goes in front of row 3 and thus ends in row 2,
  // where the selection follows it.
  CHECK(list.MoveItem(0, 3));
  CHECK(list.GetCurSel() == 2);
  CHECK(!list.MoveItem(2, 2));
  list.InsertItem(0, item("Orders.Notes"));
  CHECK(rowsOf(list) == "Orders.Notes Orders.Amount Orders.Date Orders.Id Orders.Time Orders.Stamp");
  // The removed row is handed back to the caller. As it was the last one, the selection falls on
  // the new last row, 4.
  CHECK(list.RemoveItem(5)->GetCaption() == "Orders.Stamp");
  CHECK(list.GetCurSel() == 4);
  for (int i = 0; i < list.GetCount(); ++i) CHECK(list.GetItem(i) == list.GetItems()[i]);

  // Asking whether a drop is welcome changes nothing. The drop itself marks the list as modified
  // and is passed on to the parent with its parameter.
  CHECK(list.SendMessage(QM_QUERY_DROP));
  CHECK(!list.modified);
  list.SendMessage(QM_DROP, 7);
  CHECK(list.modified);
  CHECK(stage.takeHeard() == "drop:7");
}

TEST_CASE_FIXTURE(ListOfFields, "A list of names takes a field several times") {
  ControlObject<VNamedOrderListBox> list(&stage, kTested);
  stage.open();
  for (const char* name : {"Orders.Id", "Orders.Amount", "Orders.Id"}) list.AddItem(item(name));
  CHECK(rowsOf(list) == "Orders.Id Orders.Amount Orders.Id");
  // The repeated field gets a row of its own at the end, and that row is selected, not the earlier
  // one.
  CHECK(list.GetCurSel() == 2);
}
