// A design host's commands on the tables of a report.
#include "client/Area.h"
#include "client/Areas.h"
#include "client/Database.h"
#include "client/DatabaseFieldDefinition.h"
#include "client/DatabaseFieldDefinitions.h"
#include "client/DatabaseTable.h"
#include "client/DatabaseTables.h"
#include "client/ProjectFolder.h"
#include "client/ReportObjects.h"
#include "client/RunningTotalFieldDefinition.h"
#include "client/RunningTotalFieldDefinitions.h"
#include "client/SQLExpressionFieldDefinitions.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportLinks.h"
#include "client/SubreportObject.h"
#include "client/TextObject.h"
#include "client/viewer/page_source.h"
#include "database/definition/link_info.h"
#include "designer/database/import/data_report.h"
#include "designer/formula/editor_frame.h"
#include "designer/grouping/grouped_orders.h"
#include "designer/host/database/hosted_shop.h"
#include "dialogs/convert-database-driver.h"
#include "dialogs/data-environment.h"
#include "dialogs/data-explorer.h"
#include "dialogs/database-location.h"
#include "dialogs/grouping.h"
#include "dialogs/groups.h"
#include "dialogs/link-tables.h"
#include "dialogs/map-fields.h"
#include "dialogs/report-expert.h"
#include "dialogs/visual-linking.h"
#include "framework/base/path.h"
#include "platform/window/file_dialog.h"
#include "platform/window/standard_dialogs.h"
#include "report/commands/fields/formula_commands.h"
#include "report/definition/verification.h"
#include "report/fields/database_field.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"
#include "support/orders_report.h"
#include "support/test_database.h"
#include "support/xbase_tables.h"
#include "text_ids.h"

namespace vr {
namespace {

// Gives the orders another alias, as the user does, or leaves the dialog by another button.
void renameOrders(HostedShop& shop, const char* alias, uint16_t button = IDOK) {
  // The action button opens the second dialog, where the alias is typed and the given button
  // pressed; the outer dialog is then closed with OK. No table is selected, so this counts on the
  // orders being the one that the dialog starts with. A question about undo comes before either
  // dialog, and the caller has to queue its answer.
  DialogScript(setAliasDialog::kTemplate).press(setAliasDialog::kAction).press(IDOK).queue();
  DialogScript(aliasNameDialog::kTemplate).setText(aliasNameDialog::kAlias, alias).press(button).queue();
  shop.design.setAliasName(shop.parent);
  CHECK(DialogScript::failures() == "");
}

// A formula that is in use, and whose text can be undone.
FormulaReference addFormula(HostedShop& shop, const char* name, const char* text) {
  // Creates the formula without a text, takes a reference to it and only then sets the text
  // through a command. Undoing that command therefore leaves an empty formula and does not remove
  // it. The caller must keep the returned reference, as that is what makes the formula count as
  // used.
  RDFormulaFieldDefinition* formula = nullptr;
  must(shop.document->GetReportDefinition()->GetFieldManager().AddFormulaField(name, {}, formula));
  FormulaReference use(nullptr, formula);
  must(shop.document->SubmitCommand(
      std::make_unique<EditFormulaCommand>(*shop.document, *formula, FormulaText{text, FLSyntax::Vantrel})));
  return use;
}

// A report that shows an SQL expression, and whose records the user's own condition chooses.
struct ShopWithOwnSQL : HostedShop {
  // The expression is shown before the query's text is read, so that the condition is appended to
  // a query which already contains it.
  explicit ShopWithOwnSQL(const std::string& condition) : HostedShop(OrdersAndCustomers) {
    showSQL("Twice", "Orders.quantity * 2", 0);
    report.setSQLQueryString(report.SQLQueryString() + " WHERE " + condition);
  }
  // The name is given plain; the percent sign that marks an SQL expression is added for the field
  // alone. Fields need different left positions if their columns are not to overlap.
  void showSQL(const std::string& name, const char* text, int32_t left) {
    report.SQLExpressionFields().Add(name, text);
    report.Sections()["D"].AddFieldObject("{%" + name + "}", left, 0);
  }
};

}  // namespace

TEST_CASE("A host adds tables, and the user links them") {
  HostedShop shop;
  // Opening and closing the explorer without adding anything must not count as a change.
  DialogScript(dataExplorer::kTemplate).press(dataExplorer::kClose).queue();
  shop.design.addDatabase(shop.parent, {});
  CHECK_FALSE(shop.document->IsModified());
  CHECK_FALSE(shop.design.canDoDatabaseVisualLink());

  OrdersShop::queueTables({"orders"});
  shop.design.addDatabase(shop.parent, {});
  CHECK(shop.tables() == "orders ");
  CHECK(shop.document->IsModified());
  // One table is enough to make linking available; a report without tables does not offer it.
  CHECK(shop.design.canDoDatabaseVisualLink());
  // From the second table on, adding also opens the linking expert, so its script is queued behind
  // the explorer's.
  OrdersShop::queueTables({"customers"});
  DialogScript(linkingExpert::kTemplate).press(IDOK).queue();
  shop.design.addDatabase(shop.parent, {});
  CHECK(shop.tables() == "orders customers ");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Tables of several drivers are pointed out when one comes, and not again") {
  HostedShop shop;
  // An xBase file beside the tables of the shop's database gives the report its second driver.
  writeXBaseTable(shop.folder / "staff.dbf", {"ID N(4,0)", {"1"}});
  must(shop.definition().AddTableAtLocation({shop.folder / "staff.dbf"}));
  OrdersShop::queueTables({"orders"});
  // The answers stand in the order of the questions: the expert's OK brings the warning about
  // starting points, because the two tables are not linked, and the one about drivers comes once
  // the expert is done.
  DialogScript::answer("multiple starting points", IDOK);
  DialogScript(linkingExpert::kTemplate).press(IDOK).queue();
  DialogScript::answer("More than one database driver", IDOK);
  shop.design.addDatabase(shop.parent, {});
  CHECK(shop.tables() == "staff orders ");
  // The same visit to the expert without an answer for the drivers. A second warning about them
  // would find nothing queued.
  DialogScript::answer("multiple starting points", IDOK);
  DialogScript(linkingExpert::kTemplate).press(IDOK).queue();
  shop.design.doDatabaseVisualLink(shop.parent);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A host removes tables until there are none") {
  using enum removeDatabaseDialog::Id;
  HostedShop shop(HostedShop::OrdersAndCustomers);
  // OK without removing anything leaves the report untouched.
  DialogScript(kTemplate).press(IDOK).queue();
  shop.design.removeDatabase(shop.parent);
  CHECK_FALSE(shop.document->IsModified());
  DialogScript::answer("fields in the report from this file", IDOK);  // They link the two.
  // The action is pressed once for each table, but a single answer is queued: once the first table
  // has gone, the link has gone too, and no field of the second is in use.
  DialogScript(kTemplate).press(kAction).press(kAction).press(IDOK).queue();
  shop.design.removeDatabase(shop.parent);
  CHECK(shop.tables() == "");
  CHECK(shop.document->IsModified());
  CHECK(failureOf([&] { shop.design.removeDatabase(shop.parent); }) ==
        "There are no more databases to remove.");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A report reads anew when the user removes the table through which others were linked") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  shop.database.execute("CREATE TABLE towns(id integer PRIMARY KEY, town varchar(20))");
  // The new table comes third. The definition counts from 0, so Orders is 0, Customers 1 and towns
  // 2.
  addOrdersTables(shop.definition(), {shop.folder / "orders.db"}, {"towns"});
  // Joins Customers to towns by their first columns. Orders reaches towns through Customers alone,
  // so removing that table changes which records belong together.
  must(shop.definition().AddLink({.fromTable = 1, .toTable = 2, .fromFields = {0}, .toFields = {0}}));
  const auto remove = [&](const char* table) {
    DialogScript::answer("fields in the report from this file", IDOK);
    DialogScript(removeDatabaseDialog::kTemplate)
        .select(removeDatabaseDialog::kTables, table)
        .press(removeDatabaseDialog::kAction)
        .press(IDOK)
        .queue();
    shop.design.removeDatabase(shop.parent);
    CHECK(DialogScript::failures() == "");
  };
  // No column of Customers is shown. The records already read contain all that the fields need,
  // and it is the lost links that make them stale.
  for (const char* column : {"{Orders.product}", "{towns.town}"})
    shop.report.Sections()["D"].AddFieldObject(column, 0, 0);
  shop.report.ReadRecords();
  // Needed for the last check to mean anything: without saved data here, its absence later would
  // prove nothing.
  REQUIRE(shop.report.HasSavedData());
  remove("Customers");
  CHECK_FALSE(shop.report.HasSavedData());
}

TEST_CASE("Running totals go with the table whose column they sum") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  const client::RunningTotalFieldDefinitions totals = shop.report.RunningTotalFields();
  // Two totals sum a column of Orders, one of them shown on the report and one not, as both have
  // to go. The third sums a column of Customers and the fourth has no column at all.
  totals.Add("Hidden").SetSummarizedField("{Orders.quantity}");
  totals.Add("Shown").SetSummarizedField("{Orders.quantity}");
  totals.Add("Other").SetSummarizedField("{Customers.id}");
  totals.Add("New");  // Its field is yet to be set.
  shop.report.Sections()["D"].AddFieldObject("{#Shown}", 0, 0);
  DialogScript::answer("fields in the report from this file", IDOK);
  DialogScript(removeDatabaseDialog::kTemplate)
      .select(removeDatabaseDialog::kTables, "Orders")
      .press(removeDatabaseDialog::kAction)
      .press(IDOK)
      .queue();
  shop.design.removeDatabase(shop.parent);
  CHECK(DialogScript::failures() == "");
  // A requirement and not a check, since the lines below read the totals by index, counted from 1.
  REQUIRE(totals.Count() == 2);
  CHECK(totals[1].RunningTotalFieldName() == "Other");
  CHECK(totals[2].RunningTotalFieldName() == "New");
}

TEST_CASE("A group whose table is removed stays, and waits for another field") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  shop.report.Sections()["D"].AddFieldObject("{Orders.product}", 0, 0);
  // Tables are counted from 1 here, so 1 is Orders and 2 is Customers.
  const auto column = [&](int32_t table, const char* name) {
    return shop.report.Database().Tables()[table].Fields().GetItemByName(name);
  };
  shop.report.AddGroup(0, column(2, "name"), vrGCAnyValue, vrAscendingOrder);
  DialogScript::answer("fields in the report from this file", IDOK);
  DialogScript(removeDatabaseDialog::kTemplate)
      .select(removeDatabaseDialog::kTables, "Customers")
      .press(removeDatabaseDialog::kAction)
      .press(IDOK)
      .queue();
  shop.design.removeDatabase(shop.parent);
  CHECK(DialogScript::failures() == "");
  // Gives the error of a read, or "" when it succeeds. It is called three times below, to follow
  // the group as it loses, gets and loses again its field.
  const auto failureOfRead = [&] {
    return failureOf([&] { shop.report.ReadRecords(); });
  };
  CHECK(failureOfRead() == "A group has no field to group by.");

  // The dialog opens the group's options, and OK there takes the field that is offered. The
  // options' script is queued second because they open from within the first dialog.
  DialogScript(changeGroupDialog::kTemplate).press(changeGroupDialog::kOptions).queue();
  onSheet(textId::changeGroupOptions, DialogScript(groupPage::kTemplate))
      .press(IDOK)
      .queue();  // It offers the field that is shown.
  shop.design.changeGroupExpert(shop.parent);
  CHECK(DialogScript::failures() == "");
  CHECK(failureOfRead() == "");
  // Undoing the change of the group takes its new field away again, so the read has to fail as
  // before.
  shop.design.performUndoEx(1);
  CHECK(failureOfRead() != "");
  // A host can give the group a field too, without a dialog. The read that follows would end the
  // test with an exception if the group still had none.
  shop.report.Areas()["GH1"].setGroupConditionField(column(1, "product"));
  shop.report.ReadRecords();
}

TEST_CASE("The links of the tables change only when the user confirms them") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  // The test needs a link to remove; without one, the count of 0 further down would be true from
  // the start.
  REQUIRE(shop.definition().GetLinkCount() == 1);
  DialogScript(linkingExpert::kTemplate).press(IDOK).queue();
  shop.design.doDatabaseVisualLink(shop.parent);
  CHECK_FALSE(shop.document->IsModified());
  // Two questions with different causes: clearing the links asks for confirmation at once, and OK
  // then warns because two unlinked tables leave the query with two starting points.
  DialogScript::answer("remove all the links", IDYES);
  DialogScript::answer("multiple starting points", IDOK);
  DialogScript(linkingExpert::kTemplate).press(linkingExpert::kClearAllLinks).press(IDOK).queue();
  shop.design.doDatabaseVisualLink(shop.parent);
  CHECK(shop.definition().GetLinkCount() == 0);
  CHECK(shop.document->IsModified());
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("An index that the user attaches is kept with the report, so closing asks about it") {
  using enum chooseLinkTablesDialog::Id;
  HostedShop shop;
  writeXBaseTable(shop.folder / "staff.dbf", {"ID N(4,0); NAME C(9)", {"1|Ann"}});
  writeXBaseIndex(shop.folder / "names.ndx", "NAME");
  must(shop.definition().AddTableAtLocation({shop.folder / "staff.dbf"}));
  // Adding the table has modified the report. The flag is cleared so that the index is all that
  // can set it again.
  shop.document->SetModified(false);
  // Both the expert and the dialog for choosing tables end with Cancel. The index was attached
  // before that and is not taken back, which is why the report must count as modified.
  DialogScript(linkingExpert::kTemplate).press(linkingExpert::kChooseTables).press(IDCANCEL).queue();
  DialogScript(kTemplate).click(kVisible, "staff").press(kAddIndex).press(IDCANCEL).queue();
  // The file dialog opens from the button for adding an index, and the message about success
  // follows it.
  DialogScript(kFileDialog).setText(CFileDialog::kName, shop.folder / "names.ndx").press(IDOK).queue();
  DialogScript::answer("Successfully attached the index.", IDOK);
  shop.design.doDatabaseVisualLink(shop.parent);
  CHECK(DialogScript::failures() == "");
  CHECK(shop.document->IsModified());
}

TEST_CASE("Formulas follow a new alias, and undo does not bring the former one back") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  // Its text was set by a command, so the history has one step that renaming a table will end.
  const FormulaReference twice = addFormula(shop, "Twice", "{Orders.quantity} * 2");

  bool canUndo = false;
  std::string name;
  // No at the question ends the command before its dialog opens, which is why no script is queued
  // for one.
  DialogScript::answer("not possible to undo", IDNO);
  shop.design.setAliasName(shop.parent);
  DialogScript::answer("not possible to undo", IDYES);
  // Yes alone does not cost the history. The name dialog is cancelled, nothing has changed, and
  // undo is still there.
  renameOrders(shop, "Sales", IDCANCEL);
  shop.design.canUndo(canUndo, name);
  CHECK(canUndo);
  DialogScript::answer("not possible to undo", IDYES);
  renameOrders(shop, "Sales");
  shop.design.canUndo(canUndo, name);
  // The former text names an alias that no longer exists, so undoing to it is not offered.
  CHECK_FALSE(canUndo);
  CHECK(twice->GetFormulaText() == "{Sales.quantity} * 2");
  CHECK(shop.tables() == "Sales Customers ");
}

TEST_CASE("What the user has changed in the tables stays when the dialog then fails, and undo ends there") {
  // The dialog to run, the command that opens it, and what the tables and the formula must be
  // afterwards.
  struct Case {
    uint16_t dialog;
    void (client::DReport::*run)(int32_t) const;
    const char *tables, *text;
  };
  // Throws from within the dialog, after its action has already changed the tables.
  const auto fail = [](CDialog&) -> bool {
    throw CResourceException("a full memory");
  };
  // A new alias is carried into the formula, giving "{Sales.quantity} * 2". A removed table has no
  // new name to offer, so the formula keeps the text that names it.
  for (const Case& c : {Case{setAliasDialog::kTemplate, &client::DReport::setAliasName, "Sales Customers ",
                             "{Sales.quantity} * 2"},
                        {removeDatabaseDialog::kTemplate, &client::DReport::removeDatabase, "Customers ",
                         "{Orders.quantity} * 2"}}) {
    CAPTURE(c.tables);
    HostedShop shop(HostedShop::OrdersAndCustomers);
    const FormulaReference twice = addFormula(shop, "Twice", "{Orders.quantity} * 2");
    // addFormula has modified the report; from here on, the flag shows the command's work alone.
    shop.document->SetModified(false);
    DialogScript::answer("not possible to undo", IDYES);
    if (c.dialog == removeDatabaseDialog::kTemplate)
      DialogScript::answer("fields in the report from this file", IDOK);
    // The same button constant serves both dialogs, so their action buttons must have the same id.
    DialogScript(c.dialog).press(setAliasDialog::kAction).step("fail", fail).queue();
    if (c.dialog == setAliasDialog::kTemplate)
      DialogScript(aliasNameDialog::kTemplate).setText(aliasNameDialog::kAlias, "Sales").press(IDOK).queue();
    // The command hands the exception on, and its message is found by a part of it.
    CHECK(failureOf([&] { (shop.design.*c.run)(shop.parent); }).find("System Resources") !=
          std::string::npos);
    // The exception broke off the script before its end. The result is read and dropped, so that
    // it does not count against what follows.
    DialogScript::failures();
    CHECK(shop.tables() == c.tables);
    CHECK(twice->GetFormulaText() == c.text);
    CHECK(shop.document->IsModified());
    // Starts as true, so that a call which left it alone could not pass the check for false.
    bool canUndo = true;
    std::string name;
    shop.design.canUndo(canUndo, name);
    CHECK_FALSE(canUndo);
  }
}

TEST_CASE("Undo ends with a column that has gone, after a question, also when another table fails") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  const FormulaReference who = addFormula(shop, "Who", "{Customers.name}");
  // The first change renames a column that the formula uses, and the second a whole table. The
  // verification can mend the one and must fail at the other.
  shop.database.execute("ALTER TABLE customers RENAME name TO title; ALTER TABLE orders RENAME TO bought");
  // Stands in for the user's answer about renamed columns: nothing below mentions it, and it works
  // by being in scope.
  const MappedColumns mapping = {{"name", "title"}};
  // No comes first because it leaves the report as it was, so that the second round meets the same
  // questions again.
  for (const uint16_t answer : {IDNO, IDYES}) {
    CAPTURE(answer);
    DialogScript::answer("File could not be found: \"Orders\"", IDOK);
    DialogScript::answer("\"Customers\" has changed", IDOK);
    DialogScript::answer("not possible to undo", answer);
    // With No the command ends quietly. With Yes it goes on, changes the formula to
    // "{Customers.title}" and then reports the missing table; the change and the end of undo both
    // stay in spite of that error.
    CHECK(failureOf([&] { shop.design.verifyDatabase(shop.parent, {}); }) ==
          (answer == IDYES ? "The table \"Orders\" does not exist." : ""));
    CHECK(DialogScript::failures() == "");
    CHECK(who->GetFormulaText() == (answer == IDYES ? "{Customers.title}" : "{Customers.name}"));
    bool canUndo = false;
    std::string name;
    shop.design.canUndo(canUndo, name);
    CHECK(canUndo == (answer == IDNO));
  }
}

TEST_CASE("SQL of the user follows a new alias") {
  ShopWithOwnSQL shop("\"Orders\".\"id\" < 9");
  const std::vector<std::string> before = shop.print(*shop.document);
  CHECK(before.size() == 8);
  // The alias is a word of SQL itself. The query can only work if the new name is quoted wherever
  // it is put.
  renameOrders(shop, "Select");
  // The same lines as before the change, so the expression and the user's condition must both have
  // followed.
  CHECK(shop.print(*shop.document) == before);

  // Also where the whole clause behind FROM is the user's.
  std::string replaced = shop.report.SQLQueryString();
  const size_t from = replaced.find("FROM"), where = replaced.find("WHERE");
  // Makes sure that the length given to replace below is not negative.
  REQUIRE(from < where);
  // The table names are now the user's own text, with the aliases behind them in quotes.
  replaced.replace(from, where - from, "FROM orders \"Select\", customers \"Customers\" ");
  shop.report.setSQLQueryString(replaced);
  const std::vector<std::string> own = shop.print(*shop.document);
  renameOrders(shop, "Sales");
  // The alias has changed while the table's name before it stayed, so the user's clause was edited
  // and not written anew.
  CHECK(shop.report.SQLQueryString().find("FROM orders \"Sales\", customers") != std::string::npos);
  CHECK(shop.print(*shop.document) == own);
}

TEST_CASE("SQL of the user follows a column's new name") {
  ShopWithOwnSQL shop("\"Orders\".\"quantity\" < 9");
  // Only the server understands this one, and nothing else shows the column.
  shop.showSQL("Known", "CASE WHEN product = '' THEN 0 ELSE length(Orders.product) END", 3000);
  const std::vector<std::string> before = shop.print(*shop.document);
  CHECK(before.size() > 1);
  // The condition and the first expression use quantity; the other expression has product both
  // with its table's name and without.
  shop.database.execute("ALTER TABLE orders RENAME COLUMN quantity TO pieces");
  shop.database.execute("ALTER TABLE orders RENAME COLUMN product TO article");
  // Must exist before the verification, which takes the new names from it.
  const MappedColumns mapping = {{"quantity", "pieces"}, {"product", "article"}};
  must(VerifyDatabase(*shop.document->GetReportDefinition(), {.silently = true}));
  // Equal lines mean that the condition still chooses the same orders and both expressions still
  // compute the same values.
  CHECK(shop.print(*shop.document) == before);
}

TEST_CASE("Tables move to another file, and those of subreports with them") {
  HostedShop shop;
  for (const char* file : {"old.dbf", "new.dbf"}) writeXBaseTable(shop.folder / file, {"ID N(4,0)", {"1"}});
  shop.report.Sections()["D"].AddSubreportObject("Lines", 0, 0);
  // The tables of the report and of its subreport are separate definitions. Both start at the same
  // file, and the tests below expect them to stay together.
  DBDatabaseDefinition* const all[] = {
      &shop.definition(), &shop.document->GetSubreport(0)->GetReportDefinition()->GetDatabaseDefinition()};
  for (DBDatabaseDefinition* one : all) must(one->AddTableAtLocation({shop.folder / "old.dbf"}));
  shop.document->SetModified(false);
  // Names the file of the first table in each of the two definitions, the report's before the
  // subreport's, so that one text shows whether they moved together.
  const auto places = [&] {
    std::string names;
    for (DBDatabaseDefinition* one : all) {
      DBTableLocation place;
      must(one->GetTableLocation(0, place));
      names += fileNameOf(place.location) + ' ';
    }
    return names;
  };
  // Takes a script that is still open, adds OK and runs the command. The script is passed by
  // value, so a caller can hand over one that it has just built.
  const auto move = [&](DialogScript script) {
    script.press(IDOK).queue();
    shop.design.setDatabaseLocation(shop.parent, {});
    CHECK(DialogScript::failures() == "");
    return places();
  };
  // OK without a new location moves nothing and does not modify the report.
  CHECK(move(DialogScript(setLocationDialog::kTemplate)) == "old.dbf old.dbf ");
  CHECK_FALSE(shop.document->IsModified());
  DialogScript::answer("up to date", IDOK);
  CHECK(move(DialogScript(setLocationDialog::kTemplate)
                 .setText(setLocationDialog::kLocation, shop.folder / "new.dbf")) == "new.dbf new.dbf ");
  CHECK(shop.document->IsModified());

  // Also when the dialog fails, here behind an explorer that was cancelled.
  DialogScript(setLocationDialog::kTemplate)
      .setText(setLocationDialog::kLocation, shop.folder / "old.dbf")
      .press(setLocationDialog::kAction)
      .step("fail", [](CDialog&) -> bool { throw CResourceException("a full memory"); })
      .queue();
  // The location was typed before the dialog failed and counts all the same. The subreport must
  // have moved along, as its place is checked with the report's.
  CHECK(failureOf([&] { shop.design.setDatabaseLocation(shop.parent, {}); }) != "");
  DialogScript::failures();
  CHECK(places() == "old.dbf old.dbf ");
}

TEST_CASE("Tables of subreports fit the place to which they have moved, like those of the report") {
  // One round keeps the column's name and the other changes it. In the first the type alone
  // differs, in the second the name as well.
  for (const std::string column : {"size", "weight"}) {
    CAPTURE(column);
    const MappedColumns mapping = {{"size", column}};
    HostedShop shop;
    // The old column has whole numbers and the new one has two decimals. Had a table kept its
    // former type, 0.25 could not come out unchanged.
    shop.database.execute(
        "CREATE TABLE whole(size int); INSERT INTO whole VALUES (7);"
        "CREATE TABLE parts(" +
        column + " numeric(9,2)); INSERT INTO parts VALUES (0.25)");
    const client::Report inner =
        shop.report.Sections()["RF"].AddSubreportObject("Inner", 0, 0).OpenSubreport();
    // The table is added to both reports separately, and both show the same column, so that the
    // print has one line from each.
    for (const client::Report& report : {shop.report, inner}) {
      report.Database().Tables().Add("whole", {}, {}, {}, "XQSODBC.DLL", shop.folder / "orders.db");
      report.Sections()["D"].AddFieldObject("{whole.size}", 0, 0);
    }
    DialogScript::answer("has changed", IDOK);
    DialogScript::answer("now up to date", IDOK);
    DialogScript(setLocationDialog::kTemplate)
        .setText(setLocationDialog::kLocation, "parts")
        .press(IDOK)
        .queue();
    shop.design.setDatabaseLocation(shop.parent, {});
    CHECK(DialogScript::failures() == "");
    // Two lines with 0.25: one from the report's own details and one from the subreport in its
    // footer.
    CHECK(shop.print(*shop.document) == std::vector<std::string>{"0.25", "0.25"});
  }
}

TEST_CASE("The user may change the tables after a look at the first page") {
  HostedShop shop;
  std::vector<std::string> rows;
  // Enough rows that the first page is finished long before the table has been read to its end.
  for (int id = 0; id < 9000; ++id) rows.push_back(std::to_string(id));
  writeXBaseTable(shop.folder / "many.dbf", {"ID N(8,0)", rows});
  must(shop.definition().AddTableAtLocation({shop.folder / "many.dbf"}));
  shop.report.Sections()["D"].AddFieldObject("{many.ID}", 0, 0);
  // Keeps the progress dialog away, for which no script is queued.
  shop.report.setDisplayProgressDialog(false);
  // Brings the report into the state that the test is about: the first page is there and the read
  // has not ended. It is repeated before each command, since the one before may have ended the
  // read.
  const auto look = [&] {
    shop.report.DiscardSavedData();
    client::PageSource(shop.report.get()).GetPage({}, 1);
    REQUIRE(shop.definition().IsReading());
  };
  look();
  DialogScript(setLocationDialog::kTemplate).press(IDOK).queue();
  shop.design.setDatabaseLocation(shop.parent, {});
  look();
  DialogScript(setAliasDialog::kTemplate).press(IDOK).queue();
  shop.design.setAliasName(shop.parent);
  look();
  // The index is made after the third look, so it is attached while the table is still being read.
  writeXBaseIndex(shop.folder / "ids.ndx", "ID");
  // The queue follows the dialogs: the question before the expert, the expert with its data page,
  // and then the file dialog and the message that the page's button brings up. The expert is
  // cancelled after the index has been attached.
  DialogScript::answer("expert", IDYES);
  DialogScript(reportExpert::kTemplate)
      .step("index", onPage(DialogScript(expertDataPage::kTemplate).press(expertDataPage::kAddIndex)))
      .press(IDCANCEL)
      .queue();
  DialogScript(kFileDialog).setText(CFileDialog::kName, shop.folder / "ids.ndx").press(IDOK).queue();
  DialogScript::answer("Successfully attached the index.", IDOK);
  shop.design.reenterReportExpert(shop.parent, {}, {});
  CHECK(DialogScript::failures() == "");
  // Asking for the last page makes the report read to the end, which shows that the interrupted
  // reads have left it usable.
  CHECK(client::PageSource(shop.report.get()).GetLastPageNumber({}) > 99);
}

TEST_CASE("The user is asked for the column whose values a parameter offers") {
  // The control of the mapping dialog in which the new column is clicked.
  constexpr uint16_t kColumns = 17308;
  for (const bool isMapped : {true, false}) {
    CAPTURE(isMapped);
    HostedShop shop;
    writeXBaseTable(shop.folder / "old.dbf", {"ID N(4,0); TOWN C(9)", {"1|Lima"}});
    // The second column has another name but the same type and width, so the user has to say that
    // it is the same.
    writeXBaseTable(shop.folder / "new.dbf", {"ID N(4,0); PLACE C(9)", {"1|Lima"}});
    must(shop.definition().AddTableAtLocation({shop.folder / "old.dbf"}));
    RDFieldManager& fields = shop.document->GetReportDefinition()->GetFieldManager();
    RDPromptingVarFieldDefinition* town = nullptr;
    // The parameter offers the values of a column and is not itself shown on the report. That link
    // is what has to follow the column.
    must(fields.AddParameterField("Town", FieldType::String, {.linkedFieldName = "old.TOWN"}, town));
    must(fields.SyncDatabaseParameters(true));

    DialogScript(setLocationDialog::kTemplate)
        .setText(setLocationDialog::kLocation, shop.folder / "new.dbf")
        .press(IDOK)
        .queue();
    DialogScript::answer("has changed", IDOK);
    DialogScript mapping(mapFieldsDialog::kTemplate);
    // In the other round the dialog is confirmed without a pair, which leaves the column without a
    // successor.
    if (isMapped) mapping.click(kColumns, "PLACE").press(mapFieldsDialog::kMap);
    mapping.press(IDOK).queue();
    DialogScript::answer("now up to date", IDOK);
    shop.design.setDatabaseLocation(shop.parent, {});
    CHECK(DialogScript::failures() == "");
    // The table keeps its alias "old" although it now lies in new.dbf, so the link becomes
    // "old.PLACE". Unmapped, it is emptied rather than left pointing at a column that has gone.
    CHECK(town->settings().linkedFieldName == (isMapped ? "old.PLACE" : ""));
  }
}

TEST_CASE("The user hears that a parameter offers the values of a table that is to go") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  RDFieldManager& fields = shop.document->GetReportDefinition()->GetFieldManager();
  RDPromptingVarFieldDefinition* who = nullptr;
  // Nothing on the report shows the column; the link of this parameter is what brings the question
  // about fields in use.
  must(fields.AddParameterField("Who", FieldType::String, {.linkedFieldName = "Customers.name"}, who));
  must(fields.SyncDatabaseParameters(true));
  // Cancel goes first, as it keeps the table and the parameter for the round in which both change.
  for (const uint16_t answer : {IDCANCEL, IDOK}) {
    CAPTURE(answer);
    DialogScript::answer("fields in the report from this file", answer);
    DialogScript(removeDatabaseDialog::kTemplate)
        .select(removeDatabaseDialog::kTables, "Customers")
        .press(removeDatabaseDialog::kAction)
        .press(IDOK)
        .queue();
    shop.design.removeDatabase(shop.parent);
    CHECK(DialogScript::failures() == "");
    CHECK(shop.tables() == (answer == IDOK ? "Orders " : "Orders Customers "));
    // The link must share the fate of the table: kept with it, and emptied when it goes.
    CHECK(who->settings().linkedFieldName == (answer == IDOK ? "" : "Customers.name"));
  }
}

TEST_CASE("A verification takes the columns that tables have now, and undo goes on") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  const FormulaReference who = addFormula(shop, "Who", "{Customers.name}");
  // A new column that no formula uses. In contrast to a column that has gone, it gives no reason
  // to end undo, and no question about that is queued.
  shop.database.execute("ALTER TABLE customers ADD COLUMN phone VARCHAR(20)");
  DialogScript::answer("Customers", IDOK);
  DialogScript::answer("is now up to date", IDOK);
  shop.design.verifyDatabase(shop.parent, {});
  CHECK(DialogScript::failures() == "");
  DBFieldHandle phone{};
  // The result 0 means that the field was found, so the report now knows the column that was added
  // behind its back.
  CHECK(shop.definition().FindField("Customers", "phone", phone) == 0);
  // Undo and redo still reach the command from before the verification: the text becomes empty and
  // then comes back.
  shop.design.performUndo();
  CHECK(who->GetFormulaText() == "");
  shop.design.performRedo();
  CHECK(who->GetFormulaText() == "{Customers.name}");
}

TEST_CASE("A letter and a subreport outlive a column that they use, and the selection by it is edited") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  const client::Section details = shop.report.Sections()["D"];
  // Objects are later found by their order: this field is 0, the subreport 1 and the letter 2.
  details.AddFieldObject("{Customers.country}", 0, 0);
  const auto subreport = details.AddSubreportObject("More", 0, 600);
  // The subreport needs a table of its own, because its link names one of that table's columns.
  addOrdersTables(shop.document->GetSubreport(0)->GetReportDefinition()->GetDatabaseDefinition(),
                  {shop.folder / "orders.db"}, {"orders"});
  subreport.Links().Add("{Customers.country}", "{orders.product}");
  details.AddTextObject("Dear friends in ", 0, 300);
  RDReportDefinition& report = *shop.document->GetReportDefinition();
  // Section 2 of the definition is the details, and object 2 in it is the text added last. The
  // indexes count from 0 here and must follow any change to the lines above.
  auto& letter = dynamic_cast<RDTextObject&>(*report.GetSections()[2]->GetObjects()[2]);
  RDDatabaseFieldDefinition* country = nullptr;
  must(report.GetFieldManager().FindDatabaseFieldByName("Customers.country", country));
  // The field is put into the paragraph directly, past the text object. The object's index of its
  // fields is therefore rebuilt right after.
  letter.GetParagraphs()[0]->AddElement(makeRef<RDFieldElement>(*country, nullptr));
  letter.RebuildFieldIndex();
  shop.report.setRecordSelectionFormula("{Customers.country} = 'France'");

  shop.database.execute("ALTER TABLE customers DROP COLUMN country");
  // The order in which the user meets it: the change in the table, the mapping dialog confirmed
  // without a pair, the end of the verification, and then the selection formula that no longer
  // compiles, with its editor.
  DialogScript::answer("Customers", IDOK);
  DialogScript(mapFieldsDialog::kTemplate).press(IDOK).queue();
  DialogScript::answer("is now up to date", IDOK);
  DialogScript::answer("This field name is not known.", IDOK);
  // Empties the formula, saves it and closes the editor, so the report ends up without a
  // selection.
  DialogScript(FormulaEditorFrame::kFrame).keys("{Ctrl+A}{Delete}{Ctrl+S}{Escape}").queue();
  shop.design.verifyDatabase(shop.parent, {});
  CHECK(DialogScript::failures() == "");
  CHECK(shop.report.RecordSelectionFormula() == "");
  // Of the three objects, the field that showed nothing but the lost column has gone. The letter
  // has lost the field within it and keeps its words.
  CHECK(details.ReportObjects().Count() == 2);
  CHECK(letter.GetText() == "Dear friends in ");
}

TEST_CASE(
    "A field outlives a column that a condition of its format names, and all such formulas are edited") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  const client::Section details = shop.report.Sections()["D"];
  details.AddFieldObject("{Customers.country}", 0, 0);
  details.AddFieldObject("{Orders.quantity}", 0, 0);
  RDReportDefinition& report = *shop.document->GetReportDefinition();
  // The second object of the details, which shows a column that stays. It touches the lost column
  // through the condition set below and in no other way.
  RDReportObject& quantity = *report.GetSections()[2]->GetObjects()[1];
  shop.report.setRecordSelectionFormula("{Customers.country} <> 'Spain'");
  {
    RDFormulaFieldDefinition* abroad = nullptr;
    must(report.GetFieldManager().AddFormulaField("Object_Visibility",
                                                  {FLFormulaKind::Format, kFlagAttribute}, abroad));
    abroad->SetFormulaText("{Customers.country} <> 'France'");
    // Works on a copy of the format and then sets it as a whole.
    RDReportObjectFormat format = *quantity.GetObjectFormat();
    format.SetFormula(ObjectAttribute::Suppress, abroad);
    must(quantity.SetObjectFormat(format));
  }

  shop.database.execute("ALTER TABLE customers DROP COLUMN country");
  DialogScript::answer("Customers", IDOK);
  DialogScript(mapFieldsDialog::kTemplate).press(IDOK).queue();
  DialogScript::answer("is now up to date", IDOK);
  // Two formulas name the lost column, the selection and the condition of the format. Each brings
  // its message and its editor, and both get the text "true", so their order does not matter.
  for (int formula = 0; formula < 2; ++formula) {
    DialogScript::answer("This field name is not known.", IDOK);
    DialogScript(FormulaEditorFrame::kFrame).keys("{Ctrl+A}true{Ctrl+S}{Escape}").queue();
  }
  shop.design.verifyDatabase(shop.parent, {});
  CHECK(DialogScript::failures() == "");
  // The field of the lost column has gone and the one with the condition is left.
  CHECK(details.ReportObjects().Count() == 1);
  CHECK(quantity.GetObjectFormat()->GetFormula(ObjectAttribute::Suppress)->GetFormulaText() == "true");
  // Would throw if either formula still named the missing column.
  shop.report.ReadRecords();
}

TEST_CASE("A formula that has lost its table opens in its editor") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  // The reference keeps the formula in use, and the test reads its new text through it at the end.
  const FormulaReference formula = addFormula(shop, "Who", "{Customers.name}");
  // The queue follows the command: the question about undo, the one about fields in use once the
  // table is to go, and after the removal the message and the editor for the formula.
  DialogScript::answer("not possible to undo", IDYES);
  DialogScript::answer("fields in the report from this file", IDOK);
  DialogScript(removeDatabaseDialog::kTemplate)
      .select(removeDatabaseDialog::kTables, "Customers")
      .press(removeDatabaseDialog::kAction)
      .press(IDOK)
      .queue();
  DialogScript::answer("This field name is not known.", IDOK);
  DialogScript(FormulaEditorFrame::kFrame)
      .step("write",
            [](CDialog& editor) {
              auto& text = *editor.item<FormulaEditCtrl>(FormulaEditorFrame::kPane);
              // Selects the whole text, so that what follows replaces it.
              text.SetSel(0, -1);
              text.ReplaceSel("{Orders.product}", true);
              return true;
            })
      .keys("{Ctrl+S}{Escape}")
      .queue();
  shop.design.removeDatabase(shop.parent);
  CHECK(DialogScript::failures() == "");
  CHECK(shop.tables() == "Orders ");
  CHECK(formula->GetFormulaText() == "{Orders.product}");
  // Beyond having the new text, the formula must have been compiled against the table that is
  // left.
  CHECK(formula->IsCompiled());
}

TEST_CASE("A host's project has commands that become tables") {
  using enum dataEnvironmentDialog::Id;
  const DataReportFolder files;
  HostedShop shop;
  const client::Object project = client::ProjectFolder::create().Open(files.folder.path);
  shop.design.addDataEnvironment(project, "Shop.Customers");
  // The alias is made from the name of the command, with an underscore in place of the dot.
  CHECK(shop.tables() == "Shop_Customers ");
  CHECK(shop.document->IsModified());

  // A tree of commands is chosen anew, or gets another beside it.
  const auto choose = [&](int button) {
    // Opens the tree down to the level where Orders appears, as an entry has to be visible before
    // it can be selected.
    DialogScript(kTemplate)
        .expand(kTree, "Shop")
        .expand(kTree, "Archive")
        .expand(kTree, "Customers")
        .select(kTree, "Orders")
        .press(uint16_t(button))
        .queue();
  };
  shop.document->SetModified(false);
  // With the project at hand, both commands show its tree and not the usual dialogs, so the same
  // script serves for adding and for moving. Cancel must leave the report alone in both.
  choose(IDCANCEL);
  shop.design.addDatabase(shop.parent, project);
  choose(IDCANCEL);
  shop.design.setDatabaseLocation(shop.parent, project);
  CHECK_FALSE(shop.document->IsModified());
  choose(IDOK);
  // The second command is not linked to the first, which brings the warning about starting points
  // when the expert is confirmed.
  DialogScript::answer("multiple starting points", IDOK);
  DialogScript(linkingExpert::kTemplate).press(IDOK).queue();
  shop.design.addDatabase(shop.parent, project);
  CHECK(shop.tables() == "Shop_Customers Shop_Orders ");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A tree of commands whose project is elsewhere gets tables and moves as any other table") {
  const DataReportFolder files;
  const TestFolder empty;
  const auto open = [](const std::string& folder) {
    return client::ProjectFolder::create().Open(folder);
  };
  // Two ways of not having the project: a folder without it, and no project object at all. Both
  // must lead to the usual dialogs.
  for (const client::Object& project : {open(empty.path), client::Object()}) {
    HostedShop shop;
    shop.design.addDataEnvironment(open(files.folder.path), "Shop.Customers");
    shop.report.Sections()["D"].AddFieldObject("{Shop_Customers.country}", 0, 0);
    // The plain data explorer is expected here, and not the tree of commands from the case above.
    DialogScript(dataExplorer::kTemplate).press(dataExplorer::kClose).queue();
    shop.design.addDatabase(shop.parent, project);

    // The action button opens the explorer, whose script is queued next; the double click there
    // picks the table that takes the place of the command.
    DialogScript(setLocationDialog::kTemplate).press(setLocationDialog::kAction).press(IDOK).queue();
    ShopSource::explorer().doubleClick(ShopSource::kTree, "customers").queue();
    for (const char* said : {"has changed", "up to date"}) DialogScript::answer(said, IDOK);
    shop.design.setDatabaseLocation(shop.parent, project);
    CHECK(DialogScript::failures() == "");
    // The field was placed while the table came from the project. It must now print what the
    // database itself has in that column.
    CHECK(shop.print(*shop.document) == shop.column("SELECT country FROM customers"));
  }
}

TEST_CASE("Another driver is verified, and what it cannot do is told") {
  HostedShop shop(HostedShop::OrdersAndCustomers);
  DialogScript(convertDriverDialog::kTemplate).press(IDCANCEL).queue();
  shop.design.ConvertDatabaseDriver();
  CHECK_FALSE(shop.document->IsModified());
  // The table disappears behind the report's back, so the verification that follows the conversion
  // has something to find.
  shop.database.execute("DROP TABLE customers");
  DialogScript(convertDriverDialog::kTemplate).check(convertDriverDialog::kConvert).press(IDOK).queue();
  DialogScript::answer("could not be found", IDOK);
  // The user sees the message first, and the host then gets the error that names the table.
  CHECK(failureOf([&] { shop.design.ConvertDatabaseDriver(); }) == "The table \"Customers\" does not exist.");

  DialogScript(convertDriverDialog::kTemplate)
      .check(convertDriverDialog::kConvert)
      .select(convertDriverDialog::kTo, "XQBXBSE.DLL [XBASE]")
      .press(IDOK)
      .queue();
  // Both tables lie in a database that the xBase driver cannot open, so a message comes for one
  // after the other.
  for (const char* table : {"Orders", "Customers"})
    DialogScript::answer("File could not be found: \"" + std::string(table), IDOK);
  // The text is compared by its end, since a path that differs from run to run may stand before
  // it.
  CHECK(failureOf([&] { shop.design.ConvertDatabaseDriver(); }).ends_with("Orders\" cannot be opened."));
  // The report counts as modified although the conversion ended in an error.
  CHECK(shop.document->IsModified());
  CHECK(DialogScript::failures() == "");
}

}  // namespace vr
