/*
 * Runs the location dialog to remove tables, to give them another alias and to set their location,
 * on reports with SQL tables and with plain file paths. Scripts and message answers are queued
 * first, because the call that opens the dialog returns only after it has closed. The tests then
 * compare the result code with the names, paths and database files in the connection. The request
 * belongs to the fixture and is used again by each run of a test, so a later run starts from what
 * the earlier ones left in it.
 */
#include "database/definition/table_list.h"
#include "designer/database/location/location_command.h"
#include "dialogs/database-location.h"
#include "engine/servers/server_report.h"
#include "platform/window/controls.h"
#include "platform/window/file_dialog.h"
#include "platform/window/standard_dialogs.h"
#include "report/fields/formula_field.h"
#include "support/dialog_look.h"
#include "support/xbase_tables.h"

namespace vr {
namespace {

using Operation = DatabaseLocationRequest::Operation;

// A report of goods, whose commands open the dialog.
struct GoodsPlaces : LinkedReport, LocationCommand {
  DBOpenedDatabase& opened() { return tables.database; }
  // Hides the run of LocationCommand and hands it this report's own database, so a test gives just
  // the operation and the scripts.
  ErrorCode run(Operation operation, const DialogScript& script, std::vector<DialogScript> within = {}) {
    return LocationCommand::run(opened(), operation, script, std::move(within));
  }
  // A space follows each name, the last one too, which is why the expected texts end in a space:
  // "goods unused ".
  std::string names() {
    std::string all;
    for (const auto& table : opened().Connection().Tables()) all += table->name + " ";
    return all;
  }
  std::string paths() {
    std::string all;
    for (const auto& table : opened().Connection().Tables()) all += table->GetFullPath() + " ";
    return all;
  }
};

// The answer is queued at once, while the script that is returned waits until run queues it.
DialogScript answering(uint16_t dialog, std::string partOfText, int button) {
  DialogScript::answer(std::move(partOfText), button);
  return DialogScript(dialog);
}

// Each text is followed by a bar, so an empty control still leaves its mark:
// "File:|/data/plain.dbf|||||||||" has ten bars for ten controls. The comparison is a CHECK in
// here, which prints both texts when they differ, and the step itself then always holds.
auto shows(const std::string& expected) {
  return [=](CDialog& dialog) {
    using enum setLocationDialog::Id;  // The other dialogs have the same.
    std::string texts;
    for (uint16_t id : {kLocationLabel, kLocation, kServerTypeLabel, kServerType, kServerLabel, kServer,
                        kDatabaseLabel, kDatabase, kUserLabel, kUser})
      texts += dialog.GetDlgItem(id)->GetWindowText() + "|";
    CHECK(texts == expected);
    return true;
  };
}

}  // namespace

TEST_CASE("A table is removed with the report's fields, after a question") {
  using enum removeDatabaseDialog::Id;
  GoodsPlaces report;
  addGoods(report.tables, BackEnd::Sqlite);
  addGoods(report.tables, BackEnd::Postgres);
  // The second table gets a name of its own so that it can be told from the first, and the field
  // shown below comes from goods, not from it.
  report.opened().Connection().Tables()[1]->name = "unused";
  report.show("goods.name");
  REQUIRE(report.details().GetObjects().GetSize() == 1);

  const std::string question = "There are fields in the report from this file. Continue?";
  // Cancelling the question keeps the table, and since nothing was removed, OK returns
  // userCancelled.
  CHECK(report.run(Operation::Remove, answering(kTemplate, question, IDCANCEL).press(kAction).press(IDOK)) ==
        error::userCancelled);
  CHECK(report.names() == "goods unused ");
  // Escape does not take back a removal that was confirmed: the run returns 0, the table is gone,
  // and so is the object that showed its field.
  CHECK(
      report.run(
          Operation::Remove,
          answering(kTemplate, question, IDOK).step("look", looksRight()).press(kAction).keys("{Escape}")) ==
      0);
  CHECK(report.names() == "unused ");
  CHECK(report.request.selected == report.opened().Connection().Tables()[0].get());
  CHECK(report.details().GetObjects().GetSize() == 0);

  const auto nothingIsLeft = [](CDialog& dialog) {
    return !dialog.GetDlgItem(kAction)->IsWindowEnabled() &&
           dialog.GetDlgItem(kLocation)->GetWindowText() == "Not found";
  };
  // No answer is queued here, since the report has no field from "unused" and its removal asks
  // nothing. The double click does the work of the button, which is disabled once the list is
  // empty.
  CHECK(report.run(
            Operation::Remove,
            DialogScript(kTemplate).doubleClick(kTables, "unused").expect(nothingIsLeft).press(IDOK)) == 0);
  // This call and the two below are refused, each for another reason, and no script is queued for
  // them: there is no table, then the database is prepared for reading, then the request has no
  // owner window.
  CHECK(DBDefRunLocationDialog(report.opened(), report.request) == error::databaseFileNotFound);

  addGoods(report.tables, BackEnd::Sqlite);
  REQUIRE(DBDefPrepareRead(report.opened()) == 0);
  CHECK(DBDefRunLocationDialog(report.opened(), report.request) == error::databaseAlreadyRead);
  // The read has to end here so that the missing owner is the one obstacle left for the last call.
  DBDefEndRead(report.opened());
  report.request.owner = nullptr;
  CHECK(DBDefRunLocationDialog(report.opened(), report.request) == error::mainWindowNotFound);
}

TEST_CASE("A table that cannot be removed stays selected") {
  GoodsPlaces report;
  addGoods(report.tables, BackEnd::Sqlite);
  addGoods(report.tables, BackEnd::Postgres);
  report.opened().Connection().Tables()[1]->name = "second";
  // A read begun earlier would keep the dialog from opening, with databaseAlreadyRead, so the
  // script begins it while the dialog stands open. DBDefPrepareRead returns 0 when it succeeds,
  // and the negation turns that into the true that expect needs.
  const auto startReading = [&](CDialog&) {
    return !DBDefPrepareRead(report.opened());
  };
  const auto firstIsSelected = [](CDialog& dialog) {
    return static_cast<CListBox*>(dialog.GetDlgItem(setAliasDialog::kTables))->GetCurSel() == 0;
  };
  DialogScript::answer("", IDOK);
  // The removal fails because of the read, so the first row must still be selected, both names
  // stay, and OK has no change to report.
  CHECK(report.run(Operation::Remove, DialogScript(removeDatabaseDialog::kTemplate)
                                          .expect(startReading)
                                          .press(removeDatabaseDialog::kAction)
                                          .expect(firstIsSelected)
                                          .press(IDOK)) == error::userCancelled);
  DBDefEndRead(report.opened());
  CHECK(report.names() == "goods second ");
}

TEST_CASE("Formulas follow a new alias") {
  using enum setAliasDialog::Id;
  GoodsPlaces report;
  addGoods(report.tables, BackEnd::Sqlite);
  auto& formula = report.addFormula("Net", "{goods.price} * 2");
  const FieldReference use(nullptr, &formula);
  report.show("goods.name");

  // The button opens a second dialog for the name, whose script run queues after the outer one.
  // The new alias must reach the formula's text, where {goods.price} becomes {Waren.price}, and
  // the data must still be readable under it.
  CHECK(
      report.run(
          Operation::SetAlias, DialogScript(kTemplate).press(kAction).step("look", looksRight()).press(IDOK),
          {DialogScript(aliasNameDialog::kTemplate).setText(aliasNameDialog::kAlias, "Waren").press(IDOK)}) ==
      0);
  CHECK(report.names() == "Waren ");
  CHECK(formula.GetFormulaText() == "{Waren.price} * 2");
  CHECK(report.read({&report.field("Waren.name")}).starts_with("Anna anna "));

  // When the name dialog is cancelled there is no new alias, so OK in the outer dialog counts as a
  // cancel.
  CHECK(report.run(Operation::SetAlias, DialogScript(kTemplate).press(kAction).press(IDOK),
                   {DialogScript(aliasNameDialog::kTemplate).press(IDCANCEL)}) == error::userCancelled);
}

TEST_CASE("The dialog tells where a table lies") {
  GoodsPlaces report;
  addGoods(report.tables, BackEnd::Postgres);
  DBConnectionRecord& connection = report.opened().Connection();
  DBTableRecord table;
  table.driverName = kXBaseDriver;
  table.name = "plain";
  table.SetFullPath("/data/plain.dbf");
  connection.Append(table);
  // The record keeps the path of "plain" and gains a database file, so the dialog shows the two
  // joined by "!". The file's own name holds a "!" too, and it is shown as it is.
  table.name = "inFile";
  table.databaseFile = {"/data/shop!.mdb", "orders"};
  connection.Append(table);

  const std::string server = goodsOn(BackEnd::Postgres).server();
  DialogScript script(setLocationDialog::kTemplate);
  script.step("look", looksRight())
      .expect(shows("Table:|goods|Server Type:|ODBC - " + server + "|Server Name:|" + server +
                    "|Database:||User ID:|" + kPostgresUser + "|"))
      .select(setLocationDialog::kTables, "plain")
      .expect(shows("File:|/data/plain.dbf|||||||||"))
      .select(setLocationDialog::kTables, "inFile")
      .expect(shows("File:|/data/plain.dbf!/data/shop!.mdb|||||||||"));
  CHECK(report.run(Operation::SetLocation, script.press(IDOK)) == error::userCancelled);
}

TEST_CASE("A location can be typed, and a database file in which the table lies") {
  GoodsPlaces report;
  DBConnectionRecord& connection = report.opened().Connection();
  DBTableRecord table;
  table.driverName = kXBaseDriver;
  for (const char* name : {"a!b", "c", "d"}) {
    table.name = name;
    table.SetFullPath("/data/" + table.name + ".dbf");
    // The record is used again for each table, so "d" has to drop the database file that "c" left
    // in it.
    if (table.name != "d")
      table.databaseFile = {"/data/shop.mdb", name};
    else
      table.databaseFile.reset();
    connection.Append(table);
  }
  // The cases run in order on one connection, so each expects the paths and files that the earlier
  // ones set. Row 2 has no database file, and "/new/e!f.dbf" stays one path. Row 0 has one, and
  // "/data/a!b.dbf!/new/shop.mdb" is split at its last "!" into the path "/data/a!b.dbf" and the
  // file "/new/shop.mdb". Rows 0 and 1 share their database file, so a new one typed for either is
  // taken by both.
  const struct {
    int row;
    std::string typed, paths, files;
  } cases[] = {
      {2, "/new/e.dbf", "/data/a!b.dbf /data/c.dbf /new/e.dbf ", "/data/shop.mdb /data/shop.mdb "},
      {2, "/new/e!f.dbf", "/data/a!b.dbf /data/c.dbf /new/e!f.dbf ", "/data/shop.mdb /data/shop.mdb "},
      {0, "/data/a!b.dbf!/new/shop.mdb", "/data/a!b.dbf /data/c.dbf /new/e!f.dbf ",
       "/new/shop.mdb /new/shop.mdb "},
      {1, "x!/y/shop.mdb", "/data/a!b.dbf x /new/e!f.dbf ", "/y/shop.mdb /y/shop.mdb "},
  };
  for (const auto& c : cases) {
    CAPTURE(c.typed);
    CHECK(report.run(Operation::SetLocation, DialogScript(setLocationDialog::kTemplate)
                                                 .select(setLocationDialog::kTables, c.row)
                                                 .setText(setLocationDialog::kLocation, c.typed)
                                                 .press(IDOK)) == 0);
    CHECK(report.request.changed);
    CHECK(report.paths() == c.paths);
    // Row 2 is left out because its databaseFile is empty and must not be dereferenced.
    CHECK(connection.Tables()[0]->databaseFile->path + " " + connection.Tables()[1]->databaseFile->path +
              " " ==
          c.files);
  }
}

TEST_CASE("Tables that share a folder can move together beside the report") {
  const std::string question = "Propagate location changes across tables with the same original location?";
  // The button cuts "/data/a.dbf" down to "a.dbf". Yes does the same for b and c, which lie in
  // /data as well, but not for d in /other; No moves the first table alone, and Cancel moves none.
  const struct {
    int answer;
    ErrorCode result;
    std::string paths;
  } cases[] = {
      {IDCANCEL, error::userCancelled, "/data/a.dbf /data/b.dbf /data/c.dbf /other/d.dbf "},
      {IDNO, 0, "a.dbf /data/b.dbf /data/c.dbf /other/d.dbf "},
      {IDYES, 0, "a.dbf b.dbf c.dbf /other/d.dbf "},
  };
  for (const auto& c : cases) {
    GoodsPlaces report;
    report.opened().Connection().reportFolder = "/reports/";
    for (const char* path : {"/data/a.dbf", "/data/b.dbf", "/data/c.dbf", "/other/d.dbf"}) {
      DBTableRecord table;
      table.driverName = kXBaseDriver;
      table.name = path;
      table.SetFullPath(path);
      report.opened().Connection().Append(table);
    }
    DBTableList changes;
    report.request.locationChanges = &changes;
    CHECK(report.run(Operation::SetLocation, answering(setLocationDialog::kTemplate, question, c.answer)
                                                 .press(setLocationDialog::kSameAsReport)
                                                 .press(IDOK)) == c.result);
    CHECK(report.paths() == c.paths);
    CHECK(report.request.propagated == (c.answer == IDYES));
    // After a success the list has a node for each of the four tables, moved or not, and the first
    // node still tells the location from before the move. A cancelled run leaves the list empty.
    CHECK(changes.nodes.size() == (c.result ? 0 : 4));
    if (!c.result) CHECK(changes.nodes[0].stored->location == "/data/a.dbf");
  }
}

TEST_CASE("Another file is chosen for a table of the driver that has no other way") {
  GoodsPlaces report;
  TestFolder folder;
  writeFile(folder / "new.dat", "x");
  DBTableRecord table;
  table.driverName = "XQBBTRV.DLL";
  table.name = "old";
  table.SetFullPath(folder / "old.dat");
  report.opened().Connection().Append(table);
  // One press of the button leads to two file dialogs. The first is answered with old.dat, the
  // table's present path, which was never written to the folder; it is not accepted, and the
  // second dialog takes new.dat.
  CHECK(report.run(Operation::SetLocation,
                   DialogScript(setLocationDialog::kTemplate).press(setLocationDialog::kAction).press(IDOK),
                   {DialogScript(kFileDialog).setText(CFileDialog::kName, folder / "old.dat").press(IDOK),
                    DialogScript(kFileDialog).setText(CFileDialog::kName, folder / "new.dat").press(IDOK)}) ==
        0);
  // The space inside the quotes is the one that paths() puts after each path.
  CHECK(report.paths() == folder / "new.dat ");
}

}  // namespace vr
