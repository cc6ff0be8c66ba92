// The trees and lists of fields, most over the orders of a SQLite file.
#include "database/access/tables/choose_tables.h"
#include "designer/fields/choose_field.h"
#include "designer/fields/field_combo_box.h"
#include "designer/fields/field_list_box.h"
#include "designer/fields/field_tree_filler.h"
#include "designer/fields/member_tree.h"
#include "designer/fields/report_field_item.h"
#include "designer/fields/table_combo_boxes.h"
#include "dialogs/choose-field.h"
#include "platform/window/picture.h"
#include "report/fields/parameter_field.h"
#include "support/dialog_look.h"
#include "support/dictionary_maker.h"
#include "support/field_uses.h"
#include "support/folder.h"
#include "support/kept_report.h"
#include "support/orders_database.h"
#include "support/orders_report.h"
#include "support/stage.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// An opened report over 60 orders in a SQLite file, with a formula, a parameter and an SQL
// expression that were not in the saved file. The order of the members matters: the folder comes
// first, then the database in it, and both exist when the constructor's body saves the report.
// They go in reverse, so the report is closed before its files disappear.
struct Orders {
  Orders() {
    saveOrdersReport({folder / "orders.db"}, folder / "orders.rpt");
    report.emplace(folder / "orders.rpt");
    RDFormulaFieldDefinition* formula = nullptr;
    must(fields().AddFormulaField("Discounted", {}, formula));
    RDPromptingVarFieldDefinition* parameter = nullptr;
    must(fields().AddParameterField("Since", FieldType::Date, {}, parameter));
    RDSQLExpressionFieldDefinition* expression = nullptr;
    must(fields().GetSQLExpressionField("Capitals", expression));
  }
  RDFieldManager& fields() { return report->document().GetReportDefinition()->GetFieldManager(); }

  TestFolder folder;
  // Filled within the initialiser, because the constructor's body needs the tables to be there.
  SqliteDatabase database = [this] {
    SqliteDatabase orders(folder / "orders.db");
    generateOrders(orders, 60);
    return orders;
  }();
  // Optional because the file that it opens has to be written first.
  std::optional<OpenReport> report;
};

// One line a node, with its picture, below its parent.
std::string nodesOf(const QMTreeCtrl& tree, HTREEITEM first, int level = 0) {
  std::string lines;
  // Walks the siblings and calls itself for the children, two blanks deeper. A null node gives an
  // empty text, which ends the recursion at the leaves and also lets a test ask whether a node has
  // children.
  for (HTREEITEM node = first; node; node = tree.GetNextSiblingItem(node))
    lines += std::string(size_t(level) * 2, ' ') + std::to_string(tree.GetItemCheck(node)) + " " +
             tree.GetItemText(node) + "\n" + nodesOf(tree, tree.GetChildItem(node), level + 1);
  return lines;
}

// The start of the expected tree, shared by two tests. The number before each text is that of its
// picture: 12 for the heading, 5 for columns, 7 for formulas.
const std::string kReportFields =
    "12 Report Fields:\n"
    "  5 Customers.country\n"
    "  5 Customers.name\n"
    "  5 Orders.day\n"
    "  5 Orders.id\n"
    "  5 Orders.product\n"
    "  5 Orders.quantity\n"
    "  5 Orders.price\n"
    "  7 @Amount\n"
    "  7 @Discounted\n";

}  // namespace

TEST_CASE("A field tree shows the report's fields and the tables of its database") {
  Orders orders;
  Stage stage("list 99 200x260\n  button 1 \"OK\"");
  stage.open();
  VFieldTreeFiller filler(FieldListing::All, {.groupNames = true, .parameters = true});
  // The filler needs its report before the tree is created, since creating the tree already fills
  // it.
  filler.SetReport(&orders.fields());
  VSimpleTree tree(filler);
  REQUIRE(tree.Create(WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_LINESATROOT | TVS_HASLINES,
                      {8, 8, 390, 480}, &stage, kTested));
  // The heading comes first, followed by the special fields of the report, and then by the
  // database with its tables. Here the columns go by their bare names, as their parent tells the
  // table.
  CHECK(nodesOf(tree, tree.GetRootItem()) == kReportFields +
                                                 "  13 %Capitals\n"
                                                 "  8 Group #1 Name: Customers.country\n"
                                                 "  8 Group #2 Name: Customers.name\n"
                                                 "  10 Report Area:Sum of @Amount\n"
                                                 "  10 Group #1: Customers.country - A:Sum of @Amount\n"
                                                 "  10 Group #2: Customers.name - A:Sum of @Amount\n"
                                                 "  9 ?Since\n"
                                                 "1 " +
                                                 orders.folder.path +
                                                 "/orders.db\n"
                                                 "  3 Orders\n"
                                                 "    5 id\n"
                                                 "    5 customer\n"
                                                 "    5 day\n"
                                                 "    5 product\n"
                                                 "    5 quantity\n"
                                                 "    5 price\n"
                                                 "  3 Customers\n"
                                                 "    5 id\n"
                                                 "    5 name\n"
                                                 "    5 country\n");
  CHECK(tree.GetItemText(tree.GetSelectedItem()) == "id");
  writeLook(stage, "field-tree");

  // Lets through whatever is not a field. Otherwise the tables would be refused too, and their
  // string columns with them.
  filler.SetFilter(
      [](VFieldListItem& item) { return !item.IsFieldItem() || item.GetValueType() == FieldType::String; });
  // This time the nodes are sorted by name: Customers comes before Orders, and country before
  // name. Of the columns just those of string type remain.
  CHECK(filler.FillTree(tree, true) == 0);
  CHECK(nodesOf(tree, tree.GetChildItem(tree.GetSelectedItem())) == "");
  // The database is the second node of the top level, next to the report's fields.
  const HTREEITEM database = tree.GetNextSiblingItem(tree.GetRootItem());
  CHECK(nodesOf(tree, tree.GetChildItem(database)) ==
        "3 Customers\n"
        "  5 country\n"
        "  5 name\n"
        "3 Orders\n"
        "  5 product\n");
}

TEST_CASE("A dictionary's faulty formula is missing alone, and the user hears which it is") {
  ShopDictionary file;
  constexpr size_t kLabel = 1;
  // Leaves the formula with an operator that lacks its right side, so that it cannot be parsed.
  // The umlaut takes the text through the dictionary's character encoding as well.
  file.set(DictFile::Formulas, kLabel, {"FormText", "'Ü-' +"});
  file.write();
  KeptReport report(KeptReport::Bare{});
  must(DBAttachDocumentFile(report.definition().GetDatabaseDefinition().GetOpenedDatabase(), file.path));
  Stage stage("list 99 200x100\n  button 1 \"OK\"");
  stage.open();
  VFieldTreeFiller filler(FieldListing::Tables);
  filler.SetReport(&report.fields());
  VSimpleTree tree(filler);
  // Must be queued before the tree is created, because the message about the formula appears while
  // the tree is being filled. The expected text names the faulty formula by its heading and its
  // name.
  DialogScript::answer("Etikett (@Label): ", IDOK);
  REQUIRE(tree.Create(WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_LINESATROOT, {8, 8, 300, 200}, &stage,
                      kTested));
  CHECK(DialogScript::failures() == "");
  // The other formulas and columns of the dictionary are listed as usual; one fault does not end
  // the filling.
  CHECK(nodesOf(tree, tree.GetRootItem()) ==
        "1 shop\n"
        "  3 Kunden\n"
        "    5 Kürzel\n"
        "    5 Name\n"
        "  3 Bookings\n"
        "    5 Number\n"
        "    5 Total\n"
        "    5 Gross\n");
}

TEST_CASE("Showing fields leaves the report, its data and all uses as they were") {
  Orders orders;
  // Printing reads the records, which gives the document the saved data that showing fields must
  // not throw away.
  orders.report->printTo(orders.folder / "orders.pdf");
  RDReportDocument& document = orders.report->document();
  const bool modified = document.IsModified(), hasData = document.HasSavedData(true);
  // Taken before the first filler exists. The fillers in the loop are gone when it is compared, so
  // a use that they did not give back would show.
  const std::string uses = usesOf(orders.fields());
  // Goes through the listings by number, from zero up to WhileReading, with the four options
  // switched on.
  for (uint32_t listing = 0; listing <= uint32_t(FieldListing::WhileReading); ++listing) {
    VFieldTreeFiller filler(FieldListing{listing}, {true, true, true, true});
    filler.SetReport(&orders.fields());
    CHECK(filler.BuildItems() == 0);
    // A row has a field exactly if it calls itself a field row; headings and tables have none.
    for (const auto& item : filler.GetItems()) CHECK(bool(item->GetField()) == item->IsFieldItem());
  }
  CHECK(usesOf(orders.fields()) == uses);
  CHECK(document.IsModified() == modified);
  // Guards the next check, which would mean little if there had been no data to begin with.
  CHECK(hasData);
  CHECK(document.HasSavedData(true));
}

TEST_CASE("Of five tables and more, each gets its columns when it is opened") {
  TestReport report;
  // Together with Orders and Customers, which the report already has, this makes five tables, the
  // number from which columns are put off.
  for (const char* table : {"A", "B", "C"}) report.database().add(table, "Id", FieldType::Int32s, {});
  Stage stage("list 99 200x100\n  button 1 \"OK\"");
  stage.open();
  VFieldTreeFiller filler(FieldListing::Tables);
  filler.SetReport(&report.fields());
  VSimpleTree tree(filler);
  REQUIRE(tree.Create(WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_LINESATROOT, {8, 8, 300, 200}, &stage,
                      kTested));
  // Five rows are the tables alone: no column has been loaded yet.
  CHECK(filler.GetItems().GetSize() == 5);
  // Opening Customers adds its three columns, 5 + 3 = 8. Closing and opening it again must not add
  // them a second time.
  stage.play(userSteps("Open+Customers Close+Customers Open+Customers"));
  CHECK(filler.GetItems().GetSize() == 8);
}

TEST_CASE("A list opens and closes its tables by a double click, and greys what its filter refuses") {
  Orders orders;
  FieldItems items;
  FieldList list;
  must(FieldListBuilder(orders.fields(), list).BuildFieldListWithDatabase());
  addFieldItems(items, orders.fields(), list);
  Stage stage("list 100 200x200 ownerdraw\n  button 99 \"Group\"\n  button 1 \"OK\"");
  OwnerDrawFieldListBox box(&stage, kTested, items);
  ControlObject<CButton> group(&stage, 99);
  stage.open();
  box.SetActionButton(&group);
  // Decides which rows may be acted upon. Refused rows stay in the list and are drawn grey, so the
  // number of rows does not depend on it.
  box.SetEntryFilter([](RDFieldDefinition& field) { return field.IsNumeric(); });
  box.SetTabStops({8});
  box.SetIndexMarkers(true);
  box.RefillEntries();
  const int rows = box.GetCount();
  // The action button follows the selection: it is disabled as long as no acceptable row is
  // selected.
  CHECK(!group.IsWindowEnabled());
  stage.play(userSteps("Twice+-----Orders-----"));
  // Closing Orders hides its six columns and leaves the heading, so that a second double click can
  // bring them back.
  CHECK(box.GetCount() == rows - 6);
  stage.play(userSteps("Twice+-----Orders-----"));
  CHECK(box.GetCount() == rows);
  box.SelectEntry(2);
  CHECK(group.IsWindowEnabled());
  writeLook(stage, "field-list");
}

TEST_CASE("Of several selected rows none is current, and all count") {
  TestReport report;
  FieldItems items;
  FieldList list;
  must(FieldListBuilder(report.fields(), list).BuildFieldList());
  // Forty copies give enough rows for the count to exceed 255, which the last check confirms.
  for (int copy = 0; copy < 40; ++copy) addFieldItems(items, report.fields(), list);
  Stage stage("list 100 200x100 multiselect\n  button 1 \"OK\"");
  ItemListControl box(&stage, kTested, items);
  stage.open();
  box.RefillEntries();
  box.SelectEntry(1);
  CHECK(box.GetCurrentItem() == items[1]);
  // In a list with multiple selection, -1 stands for all rows at once. With no single row to call
  // current, the index becomes -1 and the item null.
  box.SetSel(-1);
  box.RefreshCurrent();
  CHECK(box.GetCurrentIndex() == -1);
  CHECK(!box.GetCurrentItem());
  QMPtrArray<VFieldListItem> selected;
  // The return value counts the selected rows, headings included, while the array receives the
  // fields alone. The difference is two tables in each of 40 copies, 80 rows.
  CHECK(box.GetSelectedItems(selected, true) == items.GetSize());
  CHECK(selected.GetSize() == items.GetSize() - 80);  // without the tables
  CHECK(selected.GetSize() > 255);
}

TEST_CASE("A field combo box never rests on a table or a heading") {
  Orders orders;
  FieldItems items;
  FieldList list;
  must(FieldListBuilder(orders.fields(), list, {.indent = true}).BuildFieldListWithDatabase());
  addFieldItems(items, orders.fields(), list);
  Stage stage("droplist 100 w150 ownerdraw\n  button 1 \"OK\"");
  FieldComboBox combo(&stage, kTested);
  stage.open();
  std::string moves;
  // Notes the row left and the row reached. Selections made by the program are not reported, so
  // the text holds the user's moves alone.
  combo.onMove = [&](VFieldListItem* now, VFieldListItem* before) {
    moves += before->GetCaption() + ">" + now->GetCaption() + " ";
  };
  combo.FillFields(FieldComboBox::Offer::NumericFields, items);
  std::string rows;
  for (int row = 0; row < combo.GetCount(); ++row) rows += combo.GetLBText(row) + "|";
  // Headings and tables stay as signposts above the numeric fields, though they can't be selected
  // for good.
  CHECK(rows ==
        "Report Fields:|Orders.id|Orders.quantity|Orders.price|@Amount|Report Area: Sum of @Amount|"
        "Group #1: Customers.country - A: Sum of @Amount|Group #2: Customers.name - A: Sum of @Amount|"
        "Orders|id|customer|quantity|price|Customers|id|");
  // Without a field the box takes the first row that has one, and so skips the heading in row 0.
  combo.SelectField(nullptr);
  CHECK(combo.GetSelectedItem()->GetCaption() == "Orders.id");
  // Above Orders.id there is just the heading, so Up stays where it is and reports no move. Down
  // then goes to the next field.
  stage.play(userSteps("{Up} {Down}"));
  CHECK(std::exchange(moves, {}) == "Orders.id>Orders.quantity ");

  // Both tables have a column of this name.
  RDFieldDefinition* customer = nullptr;
  must(orders.fields().FindFieldByName("Customers.id", customer));
  combo.SelectField(customer);
  // The last row is the id of Customers. A search by caption would have stopped at the id of
  // Orders, further up.
  CHECK(combo.GetCurSel() == combo.GetCount() - 1);
  // Up passes over the heading Customers and lands on the last column of Orders.
  stage.play(userSteps("{Up}"));
  CHECK(moves == "id>price ");
  // Picking a table moves on to its first field, here the id of Customers.
  stage.play(DialogScript(kStage).select(kTested, "Customers"));
  CHECK(combo.GetSelectedItem()->StandsFor(*customer));
  // The high word holds the turn of the wheel, and 120 is one notch upwards, which again skips the
  // heading. The second message has a turn of zero and must not move the selection.
  combo.SendMessage(WM_MOUSEWHEEL, uintptr_t{120} << 16);
  combo.SendMessage(WM_MOUSEWHEEL, 0);  // sideways
  CHECK(combo.GetSelectedItem()->GetCaption() == "price");
  // Setting the row directly can leave the box on a heading; NormalizeSelection moves it to a
  // field and returns that field's row.
  combo.SetCurSel(0);
  CHECK(combo.NormalizeSelection(false)->GetCaption() == "Orders.id");

  // Fields that it does not offer get rows of their own.
  for (const char* name : {"Customers.name", "Orders.product"}) {
    RDFieldDefinition* field = nullptr;
    must(orders.fields().FindFieldByName(name, field));
    // Both are string fields, which the offer of numeric fields has left out. Selecting one adds a
    // row for it instead of failing.
    combo.SelectField(field);
    CHECK(combo.GetSelectedItem()->GetField() == field);
  }
  CHECK(combo.GetItem(1)->GetCaption() == "Customers.name");
  writeLook(stage, "field-combo");
  combo.ShowDropDown();
  writeLook(pictureOf(*combo.dropDownList()), "field-combo-list");
  // Down leads from Orders.product to Customers.name in row 1, so the field added later stands
  // above the earlier one.
  stage.play(userSteps("{Down} {Enter}"));  // in the open list
  CHECK(combo.GetSelectedItem()->GetCaption() == "Customers.name");
}

TEST_CASE("A field is picked by its table and its type") {
  Orders orders;
  Stage stage("droplist 99 w150  droplist 100 w150\n  button 1 \"OK\"");
  VTableFieldComboBox fields(&stage, kTested, FieldType::Int32s);
  // The box of tables holds on to the box of fields, since a choice of table decides which fields
  // the latter offers.
  VTableComboBox tables(&stage, 99, fields);
  stage.open();
  must(tables.LoadTables(&orders.fields()));
  tables.Fill();
  fields.Fill();
  // Before a table is chosen there is one row, and it is no column. With Customers the count
  // becomes two, as id is its sole column of the wanted type.
  CHECK(fields.GetCount() == 1);
  CHECK(tables.FindHeading("None") == 0);
  stage.play(DialogScript(kStage).select(99, tables.FindHeading("Customers")).select(kTested, "id"));
  CHECK(fields.GetCount() == 2);
  CHECK(fields.GetSelectedField()->GetFormulaName() == "Customers.id");
  RDFieldDefinition* other = nullptr;
  must(orders.fields().FindFieldByName("Orders.id", other));
  // The field belongs to Orders while Customers is chosen. It is refused, and the previous
  // selection is dropped instead of being kept.
  CHECK(!fields.SelectField(other));
  CHECK(!fields.GetSelectedField());
  stage.play(DialogScript(kStage).select(99, tables.FindHeading("Orders")));
  // The same field is accepted once its own table is chosen.
  CHECK(fields.SelectField(other));
  writeLook(stage, "table-combos");
}

TEST_CASE("The user chooses a field, which counts as used") {
  using enum chooseFieldDialog::Id;
  Orders orders;
  // Makes a step for the script that holds if the given button is enabled or disabled as expected.
  auto enabled = [](uint16_t button, bool on) {
    return [=](CDialog& dialog) {
      return dialog.GetDlgItem(button)->IsWindowEnabled() == on;
    };
  };
  // A table can't be accepted, a sum can be accepted but not browsed, and a column allows both.
  // The double click at the end closes the dialog like OK.
  DialogScript(kTemplate)
      .select(kFields, "Orders")
      .step("refuse a table", enabled(IDOK, false))
      .select(kFields, "Report Area:Sum of @Amount")
      .step("take a sum", enabled(IDOK, true))
      .step("not browse it", enabled(kBrowse, false))
      .select(kFields, "product")
      .step("browse a column", enabled(kBrowse, true))
      .step("look", looksRight())
      .doubleClick(kFields, "product")
      .queue();
  const std::string uses = usesOf(orders.fields());
  {
    // The returned reference keeps the field in use for as long as it lives. The uses differ
    // inside this block and are as before once it has ended.
    const FieldReference chosen = ChooseField(nullptr, orders.fields(), {});
    REQUIRE(chosen);
    CHECK(chosen->GetFormulaName() == "Orders.product");
    CHECK(usesOf(orders.fields()) != uses);
  }
  // Cancelling gives an empty reference and leaves no use behind from the row that had been
  // selected.
  DialogScript(kTemplate).select(kFields, "product").press(IDCANCEL).queue();
  CHECK(!ChooseField(nullptr, orders.fields(), {}));
  CHECK(usesOf(orders.fields()) == uses);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Formulas that stand for a cube's members are listed below their dimension") {
  Orders orders;
  // The part before the first dot becomes the parent and is not repeated for Filter:
  // "Filter.Product.Toys" appears as "Product.Toys" below it, whereas "Region.North" keeps its
  // full name. Formulas without a dot, such as @Amount, stay with the report's fields.
  for (const char* name : {"Region.North", "Region.South", "Others.Rest", "Filter.Product.Toys"}) {
    RDFormulaFieldDefinition* formula = nullptr;
    must(orders.fields().AddFormulaField(name, {}, formula));
  }
  Stage stage("list 99 200x260\n  button 1 \"OK\"");
  stage.open();
  VMemberFieldTreeFiller filler({.parameters = true});
  filler.SetReport(&orders.fields());
  VSimpleTree tree(filler);
  REQUIRE(tree.Create(WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_LINESATROOT | TVS_HASLINES,
                      {8, 8, 390, 480}, &stage, kTested));
  // The second round sees the tree after a node was ticked and the tree was filled anew, and
  // expects the same nodes and the same selection, without a trace of the tick.
  for (int time : {1, 2}) {
    CAPTURE(time);
    CHECK(nodesOf(tree, tree.GetRootItem()) == kReportFields +
                                                   "  3 Filter\n"
                                                   "    5 Product.Toys\n"
                                                   "  3 Others\n"
                                                   "    5 Others.Rest\n"
                                                   "  3 Region\n"
                                                   "    5 Region.North\n"
                                                   "    5 Region.South\n"
                                                   "  13 %Capitals\n"
                                                   "  10 Report Area:Sum of @Amount\n"
                                                   "  10 Group #1: Customers.country - A:Sum of @Amount\n"
                                                   "  10 Group #2: Customers.name - A:Sum of @Amount\n"
                                                   "  9 ?Since\n");
    CHECK(tree.GetItemText(tree.GetSelectedItem()) == "Product.Toys");
    CheckTreeItem(tree, tree.GetRootItem());
    writeLook(stage, "member-tree");
    CHECK(filler.FillTree(tree, false) == 0);
  }
}

TEST_CASE("Items are ticked by what tables have, and what others have") {
  // Region has North, South, Others and Rest; Area has North and East; Empty has nothing.
  // CheckMembersNotListed ticks members that the named table lacks: compared with Region that is
  // East, compared with Area it is South. Others and Rest are missing in Area too, but are passed
  // over. A table that does not exist lacks every member, so the rest is ticked.
  const struct {
    std::function<void(QMTreeCtrl&)> act;
    std::string ticked;
  } cases[] = {
      {[](auto& tree) { CheckTreeItem(tree, tree.GetNextSiblingItem(tree.GetRootItem())); },
       "Region North South Others Rest "},
      {[](auto& tree) { CheckIncompleteItems(tree, {}); }, "Empty "},
      {[](auto& tree) {
         // Region lacks East and Empty lacks both, so they are ticked along with their members.
         // Area has both names and is left alone.
         CheckIncompleteItems(tree, std::vector<std::string>{"North", "East"});
       },
       "Region North South Others Rest Empty "},
      {[](auto& tree) { CheckMembersNotListed(tree, std::vector<std::string>{"Region"}); }, "East "},
      {[](auto& tree) { CheckMembersNotListed(tree, std::vector<std::string>{"Area"}); }, "South "},
      {[](auto& tree) { CheckMembersNotListed(tree, std::vector<std::string>{"None"}); },
       "North South North East "},
  };
  for (const auto& one : cases) {
    Stage stage("button 1 \"OK\"");
    stage.open();
    QMTreeCtrl tree;
    REQUIRE(tree.Create(WS_CHILD | WS_VISIBLE, {8, 8, 390, 480}, &stage, 99));
    FieldItems rows;
    // The tree keeps the address of the row as the node's data, while the list owns the row
    // through a pointer of its own. So the addresses stay valid as more rows are added.
    const auto insert = [&](HTREEITEM parent, const char* text, VFieldListItem::Kind kind, int picture) {
      VFieldListItem& row = rows.Add(std::make_unique<VFieldListItem>(kind, text));
      return tree.InsertItem(text, parent, 0, picture, false, reinterpret_cast<uintptr_t>(&row));
    };
    insert(0, "Report Fields:", VFieldListItem::Kind::ReportFieldsHeading, 12);
    const std::pair<const char*, std::vector<const char*>> tables[] = {
        {"Region", {"North", "South", "Others", "Rest"}}, {"Area", {"North", "East"}}, {"Empty", {}}};
    for (const auto& [name, members] : tables) {
      const HTREEITEM table = insert(0, name, VFieldListItem::Kind::Table, 3);
      for (const char* member : members) insert(table, member, VFieldListItem::Kind::DatabaseField, 5);
    }
    const std::string before = nodesOf(tree, tree.GetRootItem());
    one.act(tree);
    std::string ticked;
    // Tables were inserted with picture 3 and columns with 5; their ticked forms are 4 and 6. The
    // walk goes down before it goes on, which puts members right behind their table in the
    // expected text.
    for (HTREEITEM item = tree.GetRootItem(); item; item = nextItemInDepth(tree, item))
      if (tree.GetItemCheck(item) == 4 || tree.GetItemCheck(item) == 6)
        ticked += tree.GetItemText(item) + " ";
    CHECK(ticked == one.ticked);
    // Taking the ticks away has to restore the pictures as they were, including those of headings.
    UncheckTreeItems(tree);
    CHECK(nodesOf(tree, tree.GetRootItem()) == before);
  }
}

TEST_CASE("Fields have several sources if their columns are of several tables") {
  // Columns of two tables make several sources, and a formula for a member, such as Region.North,
  // does not change that. An ordinary formula directly behind a column does, and so the order of
  // the names counts: in the last case the parameter stands between them.
  const struct {
    std::vector<const char*> fields;
    bool several;
  } cases[] = {
      {{}, false},
      {{"Orders.id", "Orders.day"}, false},
      {{"Orders.id", "Customers.name"}, true},
      {{"Orders.id", "Customers.name", "@Region.North"}, true},
      {{"Orders.id", "Customers.name", "@Amount"}, false},
      {{"Orders.id", "Customers.name", "?Since", "@Amount"}, true},  // It stands behind no column.
  };
  Orders orders;
  RDFormulaFieldDefinition* member = nullptr;
  // The formula has to exist before the loop, which looks up the names of the cases in this
  // report.
  must(orders.fields().AddFormulaField("Region.North", {}, member));
  for (const auto& one : cases) {
    FieldItems rows;
    for (const char* name : one.fields) {
      CAPTURE(name);
      RDFieldDefinition* field = nullptr;
      must(orders.fields().FindFieldByName(name, field));
      rows.Add(std::make_unique<VReportFieldListItem>(name, field));
    }
    CHECK(HasMultipleSources(rows, *orders.fields().GetDatabaseDefinition()) == one.several);
  }
}
