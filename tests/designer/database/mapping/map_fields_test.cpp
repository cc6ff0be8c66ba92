/*
 * Drives the dialog that pairs a report's fields with the columns its table has now. The upper
 * trees hold what is still free and the lower ones the pairs, so mapping moves entries down and
 * unmapping moves them up. Most tests call MapFields with items made by hand, read the trees while
 * the dialog is open, and then check the items. The last one reaches the dialog through a change
 * of server, where a renamed column calls for it. Scripts are queued before the call, which
 * returns after the dialog has closed.
 */
#include "database/definition/handle_services.h"
#include "database/definition/table_list.h"
#include "dialogs/data-explorer.h"
#include "dialogs/database-location.h"
#include "dialogs/map-fields.h"
#include "engine/servers/server_report.h"
#include "framework/controls/tree_control.h"
#include "framework/options/options_store.h"
#include "platform/window/application.h"
#include "platform/window/script.h"
#include "platform/window/scroll.h"
#include "support/dialog_look.h"
#include "support/kept_report.h"

namespace vr {
namespace {

constexpr uint16_t kFields = 17307, kColumns = 17308, kMappedFields = 17309, kMappedColumns = 17306;

// The cast is to a reference, so a control of another class throws instead of giving a null
// pointer.
const QMTreeCtrl& treeOf(CDialog& dialog, uint16_t id) {
  return dynamic_cast<const QMTreeCtrl&>(*dialog.GetDlgItem(id));
}

// The fields in a tree, with ">" before the selected one.
std::string fieldsIn(CDialog& dialog, uint16_t id) {
  const QMTreeCtrl& tree = treeOf(dialog, id);
  std::string text;
  // The fields are two levels down: the root has one table as its child, and the fields hang below
  // that.
  const HTREEITEM table = tree.GetChildItem(tree.GetRootItem());
  for (HTREEITEM item = tree.GetChildItem(table); item; item = tree.GetNextSiblingItem(item))
    text += (text.empty() ? "" : " ") + std::string(tree.IsItemSelected(item) ? ">" : "") +
            tree.GetItemText(item);
  return text;
}

// What the trees list, from left to right: those above, then those below.
auto lists(const std::string& expected) {
  return [=](CDialog& dialog) {
    std::string text;
    // An empty tree leaves nothing between its bars, as in "notes >age |  | id salary | id wage".
    for (uint16_t id : {kFields, kColumns, kMappedFields, kMappedColumns})
      text += (text.empty() ? "" : " | ") + fieldsIn(dialog, id);
    CHECK(text == expected);
    return true;
  };
}

// The trees tell of a selection by posting a message.
bool selectionIsHeard(CDialog&) {
  PumpMessages();
  return true;
}

auto enables(uint16_t button, bool on) {
  return [=](CDialog& dialog) {
    return dialog.GetDlgItem(button)->IsWindowEnabled() == on;
  };
}

// A given mappedTo is an index into the table's fields. Without one the field is free and starts
// in the upper tree.
DBFieldMapItem field(const char* name, FieldType type, std::optional<uint16_t> mappedTo = {}) {
  return {name, "", type, mappedTo};
}

// People, as a file has them now.
DBTableRecord people() {
  DBTableRecord table;
  table.name = "people";
  table.driverName = kXBaseDriver;
  table.SetFullPath("/data/people.dbf");
  // Their order counts, because mappedTo refers to it: id is 0, wage 1, born 2, letter 3 and bonus
  // 4.
  const std::pair<const char*, FieldType> columns[] = {{"id", FieldType::Int32s},
                                                       {"wage", FieldType::Number},
                                                       {"born", FieldType::Date},
                                                       {"letter", FieldType::PersistentMemo},
                                                       {"bonus", FieldType::Number}};
  for (const auto& [name, type] : columns) table.fields.push_back({.name = name, .type = type});
  return table;
}

// The items come in the order of the vector, not of the trees, and a dash stands for a field
// without a column.
std::string mappingOf(const std::vector<DBFieldMapItem>& fields) {
  std::string text;
  for (const DBFieldMapItem& item : fields)
    text +=
        (text.empty() ? "" : " ") + item.name + "=" + (item.mappedTo ? std::to_string(*item.mappedTo) : "-");
  return text;
}

}  // namespace

TEST_CASE("Fields are paired with columns of their kind") {
  using enum mapFieldsDialog::Id;
  std::vector<DBFieldMapItem> fields = {field("salary", FieldType::Number), field("id", FieldType::Int32s, 0),
                                        field("notes", FieldType::PersistentMemo),
                                        field("age", FieldType::Int32s)};
  // The upper right tree offers the free columns that suit the selected field: wage and bonus for
  // the number salary, but none for age, as id is taken. Without kMatchType, age may have born or
  // bonus too, though not the memo letter, and the memo notes is offered letter alone. A new pair
  // goes to the end of the lower trees and is selected there. Unmapping id frees its column, so id
  // is offered again beside born and bonus.
  DialogScript(kTemplate)
      .step("look", looksRight())
      .step("begin", lists(">salary notes age | wage bonus | id | id"))
      .expect(enables(kMap, false))
      .click(kColumns, "wage")
      .expect(enables(kUnmap, false))
      .press(kMap)
      .step("mapped", lists("notes age | bonus | id >salary | id >wage"))
      .expect(enables(kMap, false))
      .click(kFields, "age")
      .step("heard", selectionIsHeard)
      .step("other type", lists("notes >age |  | id salary | id wage"))
      .check(kMatchType, false)
      .step("any plain type", lists("notes >age | born bonus | id salary | id wage"))
      .click(kFields, "notes")
      .step("heard", selectionIsHeard)
      .step("a memo", lists(">notes age | letter | id salary | id wage"))
      .click(kMappedColumns, "id")
      .step("heard", selectionIsHeard)
      .step("a pair", lists("notes age | letter | >id salary | >id wage"))
      .press(kUnmap)
      .step("unmapped", lists("notes age >id | id born bonus | salary | wage"))
      .click(kColumns, "bonus")
      .press(kMap)
      .press(IDOK)
      .queue();
  CHECK(GetDatabaseDialogs().MapFields(fields, people()) == 0);
  CHECK(DialogScript::failures() == "");
  // salary was paired with wage, which is 1, and id with bonus, which is 4, after its first pair
  // was undone. Fields may stay free: notes and age have no column, and OK still returns 0.
  CHECK(mappingOf(fields) == "salary=1 id=4 notes=- age=-");

  // There is no button for it, but Escape closes any dialog.
  DialogScript(kTemplate)
      .click(kMappedFields, "salary")
      .step("heard", selectionIsHeard)
      .press(kUnmap)
      .keys("{Escape}")
      .queue();
  // Escape drops the unmapping of salary, so the items must be just as the first run left them.
  CHECK(GetDatabaseDialogs().MapFields(fields, people()) == error::userCancelled);
  CHECK(DialogScript::failures() == "");
  CHECK(mappingOf(fields) == "salary=1 id=4 notes=- age=-");
}

TEST_CASE("Fields are sorted where the user's options ask for it") {
  // The option outlives this test, so it is set back once the dialog has closed.
  GetDatabaseOptions().SortFieldNames = true;
  std::vector<DBFieldMapItem> fields = {field("salary", FieldType::Number),
                                        field("extra", FieldType::Number)};
  // Both upper trees are sorted, against the order of the items and of the columns, and the
  // selected field is the first of the sorted ones.
  DialogScript(mapFieldsDialog::kTemplate)
      .step("sorted", lists(">extra salary | bonus wage |  | "))
      .press(IDOK)
      .queue();
  CHECK(GetDatabaseDialogs().MapFields(fields, people()) == 0);
  GetDatabaseOptions().SortFieldNames = false;
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Pairs stay side by side") {
  DBTableRecord table = people();
  std::vector<DBFieldMapItem> fields;
  for (uint16_t number = 0; number < 60; ++number) {
    // These columns come after the five of people(), so the first pair points to index 5 and the
    // last to 64.
    table.fields.push_back({.name = "column " + std::to_string(number)});
    fields.push_back(field("field", FieldType::String, uint16_t(table.fields.size() - 1)));
  }
  // Messages are delivered first, so that the other tree has had its chance to follow. Rows are
  // then compared by index until the left tree has no more, and a row in view on one side alone
  // fails the step.
  const auto showSameRows = [](CDialog& dialog) {
    PumpMessages();
    const QMTreeCtrl &left = treeOf(dialog, kMappedFields), &right = treeOf(dialog, kMappedColumns);
    for (int row = 0; HTREEITEM item = left.GetItemAtIndex(row); ++row)
      if (left.IsItemVisible(item) != right.IsItemVisible(right.GetItemAtIndex(row))) return false;
    return true;
  };
  // The step holds only when the root has gone out of view. Otherwise a scroll without effect
  // would leave the trees side by side and prove nothing.
  const auto scrollsDown = [](uint16_t tree) {
    return [=](CDialog& dialog) {
      dialog.GetDlgItem(tree)->SendMessage(WM_VSCROLL, SB_PAGEDOWN);
      return !treeOf(dialog, tree).IsItemVisible(treeOf(dialog, tree).GetRootItem());
    };
  };
  // Either tree must lead the other, so the right one is scrolled first and then the left. After
  // that the table is closed on the left and opened again on the right.
  DialogScript(mapFieldsDialog::kTemplate)
      .step("scrolls", scrollsDown(kMappedColumns))
      .expect(showSameRows)
      .step("scrolls", scrollsDown(kMappedFields))
      .expect(showSameRows)
      .expand(kMappedFields, "people", false)
      .expect(showSameRows)
      .expand(kMappedColumns, "people")
      .expect(showSameRows)
      .press(IDOK)
      .queue();
  CHECK(GetDatabaseDialogs().MapFields(fields, table) == 0);
  CHECK(DialogScript::failures() == "");
}

// Tables go from one kind of server to another, where a column has another name.
TEST_CASE("A report prints the same totals from another server") {
  using enum dataExplorer::Id;
  // Just the name of the amount column differs between the two servers; the rows are the same.
  const auto statements = [](const std::string& amount) {
    return "CREATE TABLE orders(id int, customer int, " + amount +
           " numeric(8, 2));"
           "CREATE TABLE customers(id int, name varchar(20));"
           "INSERT INTO orders VALUES (1, 1, 12.5), (2, 2, 7.25), (3, 1, 30), (4, 2, 0.25), (5, 1, 1);"
           "INSERT INTO customers VALUES (1, 'Abel'), (2, 'Berta')";
  };
  const SampleDatabase before(BackEnd::Sqlite, statements("amount"));
  const SampleDatabase now(BackEnd::Postgres, statements("total"));

  KeptReport report{KeptReport::Bare()};
  LinkedTables tables(report.definition().GetDatabaseDefinition());
  for (const char* table : {"orders", "customers"}) addTable(tables, before, table);
  tables.link({"orders.customer", "customers.id"});
  report.addGroup(report.field("customers.name"));
  report.show("customers.name");
  report.show(*report.definition().GetAreaPairForLevel(1)->GetFooterArea().GetSections()[0],
              report.summary(report.field("orders.amount"), 1));
  const std::string pages = report.pages();
  // Abel's orders add up to 12.5 + 30 + 1 = 43.50 and Berta's to 7.25 + 0.25 = 7.50. Each name is
  // printed once for each order, before its group's total.
  CHECK(pages == "Abel Abel Abel 43.50 Berta Berta 7.50");

  // The server's tables are offered once the user has logged on.
  LinkedTables logOn;
  addTable(logOn, now, "orders");

  // The scripts are queued in the order in which their dialogs open: the location dialog, the
  // explorer that its button brings up, and the dialog that pairs amount with total.
  DialogScript(setLocationDialog::kTemplate).press(setLocationDialog::kAction).press(IDOK).queue();
  DialogScript(kTemplate)
      .expand(kTree, "Current Connections")
      .expand(kTree, now.server())
      .click(kTree, "public.orders")
      .press(kAdd)
      .queue();
  // The explorer gives a new place for orders alone; this yes takes customers along, which is why
  // the loop below can expect the new server for each table.
  DialogScript::answer("Propagate server and database changes", IDYES);
  DialogScript::answer("\"orders\" has changed", IDOK);
  DialogScript(mapFieldsDialog::kTemplate)
      .step("look", looksRight("map-fields-of-server"))
      .click(kColumns, "total")
      .press(mapFieldsDialog::kMap)
      .press(IDOK)
      .queue();
  DialogScript::answer("The database is now up to date.", IDOK);
  CWnd window;
  REQUIRE(window.Create(nullptr, {0, 0, 200, 200}, 0));
  DatabaseLocationRequest request{.owner = &window};
  CHECK(DBDefSetLocationAndVerify(tables.database, request) == 0);
  CHECK(DialogScript::failures() == "");
  for (const auto& table : tables.database.Connection().Tables())
    CHECK(table->logOn->serverName == now.server());
  // The pages must match to the letter, although the totals are now summed from a column of
  // another name.
  CHECK(report.pages() == pages);
}

}  // namespace vr
