/*
 * Checks how tables get into a report: from a named file, through the data explorer, and through a
 * file dialog and a server dialog that alternate. Scripts of the user's steps are queued before
 * the call that opens a modal dialog, because that call returns after the dialog has closed. The
 * tests then compare the report's table names, in order, with what the script chose, and ask
 * whether a scripted step failed. The last test checks where a dialog is placed beside its window.
 */
#include "designer/fields/add_tables.h"

#include "designer/database/choosers/database_file.h"
#include "designer/database/explorer/session.h"
#include "dialogs/sql-servers.h"
#include "framework/options/options_store.h"
#include "platform/window/application.h"
#include "platform/window/standard_dialogs.h"
#include "support/linked_tables.h"
#include "support/sample_database.h"
#include "support/shop_source.h"
#include "support/stage.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// Writes a table of one record and returns its full path.
std::string writeTable(const TestFolder& folder, const std::string& name) {
  writeXBaseTable(folder / name, {"ID N(4,0); NAME C(10)", {"1|Ann"}});
  return folder / name;
}

std::string tablesOf(const LinkedTables& report) {
  std::string names;
  for (const auto& table : report.database.Connection().Tables()) addWord(names, table->name);
  return names;
}

}  // namespace

TEST_CASE("Tables of files come into the report, and their folder is remembered") {
  TestFolder folder;
  LinkedTables report;
  VAddTableController tables(&report.definition);
  int told = 0;
  tables.onTableOpened = [&] {
    ++told;
  };
  CHECK(tables.OpenFile(writeTable(folder, "people.dbf")));
  CHECK(tablesOf(report) == "people");
  // Joining with an empty name gives the folder with its closing separator, the form in which the
  // directory is kept.
  CHECK(GetReportDirectory() == folder / "");

  DialogScript::answer("missing.dbf", IDOK);
  CHECK(!tables.OpenFile(folder / "missing.dbf"));
  CHECK(tablesOf(report) == "people");
  // The count is two although a single table has come in.
  CHECK(told == 2);

  // Without a report definition there is nothing to add to, so both ways of adding report failure
  // and open no dialog.
  VAddTableController nowhere(nullptr);
  CHECK(
      (!nowhere.CanAdd() && !nowhere.OpenFile(folder / "people.dbf") && !nowhere.AddFromFiles(nullptr, {})));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The explorer tells of each table that comes or goes") {
  const SampleDatabase shop(BackEnd::Sqlite, "CREATE TABLE orders(id int); CREATE TABLE people(id int)");
  const ShopSource source(shop.server());
  LinkedTables report;
  VAddTableController tables(&report.definition);
  std::string told;
  // Notes the tables at the moment of the call, which shows that the report has already changed
  // when the listener hears of it.
  tables.onTableOpened = [&] {
    told += "[" + tablesOf(report) + "]";
  };
  Stage stage("text \"Tables\"");
  stage.open();
  // Adds people, then orders, and removes people again. The step in between proves that the stage
  // is disabled while the explorer is open.
  ShopSource::explorer()
      .doubleClick(ShopSource::kTree, "people")
      .doubleClick(ShopSource::kTree, "orders")
      .click(ShopSource::kTree, "people")
      .press(ShopSource::kRemove)
      .expect([&](CDialog&) { return !stage.IsWindowEnabled(); })
      .press(ShopSource::kClose)
      .queue();
  CHECK(tables.AddFromFiles(&stage, {}));
  CHECK(told == "[people][people orders][orders]");
  CHECK(stage.IsWindowEnabled());

  // Closing the explorer without a change gives false.
  ShopSource::explorer().press(ShopSource::kClose).queue();
  CHECK(!tables.AddFromFiles(&stage, {}));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("While the explorer serves another window, two dialogs take turns as the user goes on") {
  using enum serverTablesDialog::Id;
  const TestFolder folder;
  const SampleDatabase shop(BackEnd::Sqlite, "CREATE TABLE orders(id int); CREATE TABLE goods(id int)");
  for (const char* name : {"people.dbf", "stores.dbf", "years.dbf"}) writeTable(folder, name);
  // Lets the scripts below name the files without a folder.
  SetReportDirectory(folder / "people.dbf");
  LinkedTables report;
  report.addServerTable("first", sqliteLogOn(shop.server()), "orders");  // So there is a server.
  // While this scope holds the explorer, AddFromFiles and AddFromServers fall back on the two
  // plain dialogs.
  const DataExplorerScope explorerOfAnotherWindow({});
  VAddTableController tables(&report.definition);
  Stage stage("text \"Tables\"");
  stage.open();
  // Takes a file and then presses a button of the same dialog, which has stayed open because of
  // the repeat option. The button either leads to the server dialog or ends the whole exchange.
  const auto fileThen = [&](const char* name, uint16_t button) {
    return DialogScript(kFileDialog)
        .setText(CFileDialog::kName, name)
        .press(IDOK)
        .expect([&](CDialog&) { return !stage.IsWindowEnabled(); })
        .press(button);
  };
  const auto tableThen = [](const char* name, uint16_t button) {
    return DialogScript(kTemplate).select(kTables, name).press(IDOK).press(button);
  };

  // The three scripts run in turn: file dialog, server dialog, file dialog. Each switch closes one
  // dialog and opens the other within a single call of AddFromFiles.
  fileThen("people.dbf", DBFileOpenDlg::kServerTable).queue();
  tableThen("orders", kDatabaseFile).queue();
  fileThen("stores.dbf", IDCANCEL).queue();
  CHECK(tables.AddFromFiles(&stage, {.repeat = true}));
  CHECK(tablesOf(report) == "first people orders stores");

  tableThen("goods", kDatabaseFile).queue();
  fileThen("years.dbf", IDCANCEL).queue();
  CHECK(tables.AddFromServers(&stage, {.repeat = true}));
  CHECK(tablesOf(report) == "first people orders stores goods years");

  DialogScript::answer("Not supported.", IDOK);  // No server has a log-on for its cubes.
  CHECK(!tables.AddOLAPCubes(&stage, {.repeat = true}));
  CHECK(stage.IsWindowEnabled());
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Dialogs open at a fraction of the window beside which they stand, and within the screen") {
  Stage window("text \"Tables\""), dialog("text \"Choose\"");
  window.open();
  dialog.open();
  const Size screen{GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
  window.MoveWindow({100, 100, 500, 300});
  struct Case {
    float across, down;
    Point place;
  };
  // The window is 400 by 200 at (100, 100) and the dialog 150 by 100. A positive divisor counts
  // from the left or top edge: across 2 gives 100 + 400 / 2 = 300, down 4 gives 100 + 200 / 4 =
  // 150. A negative one places the far edge, and zero leaves the coordinate alone. With 0.1 the
  // offset is 4000, so the dialog is pushed back to the screen's right edge, and with -0.1 to its
  // origin.
  for (const auto& [across, down, place] : {
           Case{0, 0, {10, 20}},
           {2, 0, {300, 20}},
           {2, 4, {300, 150}},
           {-4, 2, {500 - 100 - 150, 200}},  // its right edge lies a quarter left of the window's
           {0.1f, 0, {screen.cx - 150, 20}},
           {-0.1f, -0.1f, {0, 0}},
       }) {
    CAPTURE(across);
    dialog.MoveWindow({10, 20, 160, 120});
    REQUIRE(dialog.GetWindowRect() == Rect{10, 20, 160, 120});
    VPlacedAddTableController(nullptr, window, across, down).OnDialogOpened(dialog);
    CHECK(dialog.GetWindowRect().topLeft() == place);
  }
  VPlacedAddTableController placed(nullptr, window, 2, 2);
  // On closing, the window moves to the saved position and keeps its size of 400 by 200.
  placed.savedPosition = Point{30, 40};
  placed.OnDialogClosing();
  CHECK(window.GetWindowRect() == Rect{30, 40, 430, 240});
}
