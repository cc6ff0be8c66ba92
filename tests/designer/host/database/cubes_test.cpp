// A design host's commands on the cubes of a report.
#include "client/DReport.h"
#include "dialogs/data-explorer.h"
#include "dialogs/database-location.h"
#include "dialogs/list-choice.h"
#include "dialogs/olap-cube.h"
#include "dialogs/top-n.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/outline/star_report.h"
#include "platform/window/controls.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "report/commands/fields/report_settings.h"
#include "support/dialog_look.h"
#include "support/handles.h"
#include "support/olap_grid.h"

namespace vr {
namespace {

// Moves reports and their OLAP grids from one cube to another through the commands of a design
// host, and checks the other commands that treat cubes in their own way. Each Star has a
// definition file of its own, so a move shows as one path replaced by another, in the logon of a
// table or the cube info of a grid. The helpers queue scripts in the order the dialogs will open:
// the choice of what moves, the location dialog, the file dialog, the messages, then the cube
// dialogs. The whole queue must stand before setDatabaseLocation is called, as that call returns
// only when the dialogs are done.
void chooseFile(const Star& star) {
  DialogScript(kFileDialog).setText(CFileDialog::kName, star.definition).press(IDOK).queue();
}

// Pressing the logon button in the first dialog opens the cube type dialog and then the file
// dialog, so their scripts are queued behind it. The first dialog's own OK is pressed when those
// two have closed.
void chooseCube(const Star& star) {
  DialogScript(changeCubeDialog::kTemplate).press(changeCubeDialog::kLogOn).press(IDOK).queue();
  DialogScript(cubeTypeDialog::kTemplate).press(IDOK).queue();
  chooseFile(star);
}

// The cube of a star whose regions have another name, so that grids lose them.
void renameRegion(const Star& star) {
  std::string cubes = readFile(star.definition);
  // 16 is the length of "dimension Region": nine letters, a space and six letters. Only the first
  // match is renamed. If the text were missing, find would give npos and replace would throw.
  cubes.replace(cubes.find("dimension Region"), 16, "dimension Place");
  writeFile(star.definition, cubes);
}

// Looks at the first OLAP grid only, so the report needs at least one. The database name in the
// cube info is the path of the definition file, which lets callers compare it with
// Star::definition.
std::string cubeOf(const RDReportDefinition& report) {
  const auto& grid = static_cast<const RDOlapGridObject&>(*report.GetOlapGrids().at(0));
  return grid.GetDefinition().GetCubeInfo()->GetTexts().databaseName;
}

// The command takes its parent as a window handle in an int32_t, so the cases need a window that
// exists. A failed creation ends the case in the constructor, before any dialog opens.
struct ParentWindow : CWnd {
  ParentWindow() { REQUIRE(Create(nullptr, {0, 0, 200, 200}, 0)); }
};

}  // namespace

TEST_CASE("OLAP grids follow a table of their cube, if the user wants it") {
  const Star star, other;
  // Each answer gets a report of its own, as the first round has already moved the table and the
  // grid.
  for (const int answer : {IDYES, IDNO}) {
    StarReport report(star);
    addOlapGrid(report.details(), star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
    const ParentWindow window;
    DialogScript(setLocationDialog::kTemplate).press(setLocationDialog::kAction).press(IDOK).queue();
    chooseFile(other);
    DialogScript::answer("up to date", IDOK);
    DialogScript::answer("Propagate the new location", answer);
    // Only a Yes opens the cube dialogs. The definition is then chosen twice, once for the table
    // and once for the grid.
    if (answer == IDYES) chooseCube(other);
    handleOf<client::DReport>(report.document()).setDatabaseLocation(int32_t(window.handle()), {});
    CHECK(DialogScript::failures() == "");
    // The table moves whatever the answer is; the answer decides only about the grid.
    CHECK(report.tables.table("Sales").logOn->serverName == other.definition);
    CHECK(cubeOf(report.definition()) == (answer == IDYES ? other : star).definition);
  }
}

TEST_CASE("The tables of a cube's dimensions move to another cube together, and the grids with them") {
  const Star star, other;
  // Two tables, one for each dimension, share the same logon. That is what makes the command ask
  // about tables with the same original information.
  LinkedReport report;
  for (const char* dimension : {"Date", "Region"})
    report.tables.addServerTable(dimension, {{.serverName = star.definition, .database = "Sales"}}, dimension,
                                 "XQSOLAP.DLL");
  addOlapGrid(report.details(), star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
  const ParentWindow window;
  DialogScript(setLocationDialog::kTemplate).press(setLocationDialog::kAction).press(IDOK).queue();
  // Only "Date" is chosen in the tree. "Region" moves because the question about the other tables
  // is answered with Yes.
  DialogScript(dataExplorer::kTemplate)
      .expand(dataExplorer::kTree, "More Data Sources")
      .expand(dataExplorer::kTree, "Star schema")
      .doubleClick(dataExplorer::kTree, "Date")
      .queue();
  chooseFile(other);
  DialogScript::answer("across tables with the same original information", IDYES);
  DialogScript::answer("up to date", IDOK);
  DialogScript::answer("Propagate the new location", IDYES);
  chooseCube(other);
  handleOf<client::DReport>(report.document()).setDatabaseLocation(int32_t(window.handle()), {});
  CHECK(DialogScript::failures() == "");
  for (const char* dimension : {"Date", "Region"})
    CHECK(report.tables.table(dimension).logOn->serverName == other.definition);
  CHECK(cubeOf(report.definition()) == other.definition);
}

TEST_CASE("The location of a report that has only OLAP grids is that of their cube") {
  const Star star, other;
  LinkedReport report;
  addOlapGrid(report.details(), star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
  const ParentWindow window;
  const auto design = handleOf<client::DReport>(report.document());
  // Adding the grid may have marked the report as modified. The flag is cleared so that it tells
  // whether the cancelled dialog changed anything.
  report.document().SetModified(false);
  // No script for the location dialog is queued: without tables the command goes straight to the
  // cube dialog.
  DialogScript(changeCubeDialog::kTemplate).press(IDCANCEL).queue();
  design.setDatabaseLocation(int32_t(window.handle()), {});
  CHECK_FALSE(report.document().IsModified());
  chooseCube(other);
  design.setDatabaseLocation(int32_t(window.handle()), {});
  CHECK(DialogScript::failures() == "");
  CHECK(report.document().IsModified());
  CHECK(cubeOf(report.definition()) == other.definition);
}

TEST_CASE("A grid that loses a dimension in its new cube has moved, and the user hears of it once") {
  const Star star, other, changed;
  renameRegion(changed);
  const ParentWindow window;
  // Queues its scripts behind those the caller has queued, so a caller whose report also has
  // tables must queue the location dialog first. The lost dimension is answered once, which leaves
  // no answer for a second message.
  const auto move = [&](LinkedReport& report) {
    addOlapGrid(report.details(), star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
    chooseCube(changed);
    DialogScript::answer("Dimension(s) used in OLAP grid", IDOK);
    handleOf<client::DReport>(report.document()).setDatabaseLocation(int32_t(window.handle()), {});
    CHECK(DialogScript::failures() == "");
    CHECK(cubeOf(report.definition()) == changed.definition);
  };
  LinkedReport onlyGrid;
  move(onlyGrid);

  // The table goes to one cube and the grid to another: the location dialog picks other, then the
  // cube dialogs inside move pick changed. The grid must end at changed although that cube has no
  // Region.
  StarReport withTable(star);
  DialogScript(setLocationDialog::kTemplate).press(setLocationDialog::kAction).press(IDOK).queue();
  chooseFile(other);
  DialogScript::answer("up to date", IDOK);
  DialogScript::answer("Propagate the new location", IDYES);
  move(withTable);
}

TEST_CASE("The user hears once of a new cube that a grid cannot read") {
  const Star star;
  Star broken;
  // The definition file stays intact and can be chosen as usual; the failure comes from the
  // missing table behind it.
  broken.database.execute("DROP TABLE city");
  LinkedReport report;
  addOlapGrid(report.details(), star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
  const ParentWindow window;
  chooseCube(broken);
  // Three messages are expected, in this order, with one answer for each.
  for (const char* message : {"", "Failed to open cube", "does not exist"})
    DialogScript::answer(message, IDOK);
  handleOf<client::DReport>(report.document()).setDatabaseLocation(int32_t(window.handle()), {});
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("When a report reads a cube, its subreports are a cube's too") {
  const Star star;
  StarReport report(star);
  report.document().SetOlapFlag(true);
  // The subreport is added after the flag was set, so it must take the flag over from the report.
  // Further down it must also follow when the flag is cleared on the main report alone.
  const RDReportDefinition& subreport = addSubreport(report.document());
  CHECK(handleOf<client::DReport>(report.document()).isOLAPReport());
  CHECK(handleOf<client::DReport>(*subreport.GetDocument()).isOLAPReport());
  report.document().SetOlapFlag(false);
  CHECK_FALSE(handleOf<client::DReport>(*subreport.GetDocument()).isOLAPReport());
}

TEST_CASE("Of several cubes the user chooses the one that moves") {
  using enum listChoice::Id;
  const Star first, second, other;
  LinkedReport report;
  // Three grids on two cubes: the second cube is used twice, so the list must have two rows, not
  // three.
  for (const Star* star : {&first, &second, &second})
    addOlapGrid(report.details(), *star, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
  const auto cubes = [&] {
    std::vector<std::string> names;
    for (const RDReportObject* grid : report.definition().GetOlapGrids())
      names.push_back(
          static_cast<const RDOlapGridObject&>(*grid).GetDefinition().GetCubeInfo()->GetTexts().databaseName);
    return names;
  };
  const ParentWindow window;
  const auto setLocation = [&] {
    handleOf<client::DReport>(report.document()).setDatabaseLocation(int32_t(window.handle()), {});
    CHECK(DialogScript::failures() == "");
  };
  DialogScript(kTemplate).press(IDCANCEL).queue();
  setLocation();
  // Cancelling the choice leaves all three grids where they were.
  CHECK(cubes() == std::vector{first.definition, second.definition, second.definition});
  DialogScript(kTemplate)
      .expect([](CDialog& dialog) { return dialog.item<CListBox>(kList)->GetCount() == 2; })
      .select(kList, 1)
      .step("look", looksRight("choose-cube"))
      .press(IDOK)
      .queue();
  chooseCube(other);
  // The chosen cube has two grids. Yes takes both along, while the grid on the first cube stays.
  DialogScript::answer("the other OLAP grids", IDYES);
  setLocation();
  CHECK(cubes() == std::vector{first.definition, other.definition, other.definition});
}

TEST_CASE("Without groups, the first members of a cube's dimension are chosen") {
  using enum topMembersDialog::Id;
  const Star star;
  StarReport report(star);
  report.show("Region", {{"Gen2,Region", olapCode::Generation, 2}});
  report.values();
  const ParentWindow window;
  DialogScript(kTemplate)
      .select(kDimension, "Sales.Region")
      .check(kHasTop)
      .setText(kTop, "1")
      .press(IDOK)
      .queue();
  const auto design = handleOf<client::DReport>(report.document());
  // Asks the database for the options of the Region column. A limit of 0 means that no top members
  // are chosen, which is the state undo must return to.
  const auto best = [&] {
    OLAPDatabase::TopN counts;
    must(OLAPDatabase::GetOptions(report.tables.database, report.column("Region").GetFieldHandle(), counts));
    return counts.top;
  };
  // Puts a step of another kind into the history before the dialog's, so that undoing two steps at
  // once has to cross from one kind to the other.
  must(report.document().SubmitCommand(
      std::make_unique<SetPageMarginsCommand>(report.document(), PageMargins{1, 2, 3, 4})));
  design.editGroupSortOrder(int32_t(window.handle()), {});
  CHECK(DialogScript::failures() == "");
  CHECK(best() == 1);
  design.performUndo();
  CHECK(best() == 0);
  design.performRedo();
  CHECK(best() == 1);
  // After the redo the history holds the margins and the top members. Taking back two steps
  // removes both, and the margins are the default again.
  design.performUndoEx(2);
  CHECK(report.definition().GetOwnPageMargins() == PageMargins());
}

TEST_CASE("Beside tables, the user chooses whether these move or the cube of a grid") {
  using enum listChoice::Id;
  // The table reads one cube and the grid shows another, so it can be told apart which of them has
  // moved.
  const Star read, shown, other;
  StarReport report(read);
  addOlapGrid(report.details(), shown, {.rows = {{"Region", 1, 2}}, .columns = {{"Date", 1, 2}}});
  const ParentWindow window;
  const auto choose = [](int row) {
    DialogScript(kTemplate).select(kList, row).press(IDOK).queue();
  };
  const auto setLocation = [&] {
    handleOf<client::DReport>(report.document()).setDatabaseLocation(int32_t(window.handle()), {});
    CHECK(DialogScript::failures() == "");
  };
  // Row 0 stands for the tables and opens the location dialog, here closed without a change. Row 1
  // stands for the grid's cube and opens the cube dialogs.
  choose(0);
  DialogScript(setLocationDialog::kTemplate).press(IDOK).queue();
  setLocation();
  CHECK(cubeOf(report.definition()) == shown.definition);
  choose(1);
  chooseCube(other);
  setLocation();
  CHECK(cubeOf(report.definition()) == other.definition);
  // Moving the grid's cube must leave the table at its own.
  CHECK(report.tables.table("Sales").logOn->serverName == read.definition);
}

}  // namespace vr
