#include "designer/fields/add_tables.h"

#include "framework/options/options_store.h"
#include "platform/window/application.h"
#include "support/folder.h"
#include "support/stage.h"
#include "support/test_report.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

// Plays the dialogs: notes which one was opened, and picks the next of `files` in it.
struct PlayedDialogs : TableDialogs {
  std::string opened;
  std::vector<std::string> files;
  bool explorerIsTaken = true;

  bool IsExplorerTaken() override { return explorerIsTaken; }
  ErrorCode RunChooseSQLTableDialog(CWnd* parent, VAddTableController& tables, bool& goOn) override {
    return play("SQL", parent, tables, goOn);
  }
  ErrorCode ChooseDatabaseFile(CWnd* parent, VAddTableController& tables, bool& goOn) override {
    return play("file", parent, tables, goOn);
  }
  ErrorCode RunOLAPLogOnDialog(CWnd* parent, VAddTableController& tables, bool& goOn) override {
    return play("OLAP", parent, tables, goOn);
  }
  ErrorCode play(const char* name, CWnd* parent, VAddTableController& tables, bool& goOn) {
    addWord(opened, name);
    CHECK(!parent->IsWindowEnabled());
    if (!files.empty()) {
      tables.OpenFile(files.front());
      files.erase(files.begin());
    }
    goOn = !files.empty();
    return 0;
  }
};

struct Controller : VAddTableController {
  using VAddTableController::VAddTableController;
  TableDialogs& GetDialogs() override { return dialogs; }
  PlayedDialogs dialogs;
};

std::string writeTable(const TestFolder& folder, const std::string& name) {
  writeXBaseTable(folder / name, {"ID N(4,0); NAME C(10)", {"1|Ann"}});
  return folder / name;
}

}  // namespace

TEST_CASE("Tables of files come into the report, and their folder is remembered") {
  TestFolder folder;
  TestReport report;
  Controller tables(&report.definition().GetDatabaseDefinition());
  const auto count = [&] {
    return report.definition().GetDatabaseDefinition().GetTableCount();
  };
  const uint16_t before = count();
  CHECK(tables.OpenFile(writeTable(folder, "people.dbf")));
  CHECK(count() == before + 1);
  CHECK(GetReportDirectory() == folder / "");

  DialogScript::answer("missing.dbf", IDOK);
  CHECK(!tables.OpenFile(folder / "missing.dbf"));
  CHECK(count() == before + 1);
  CHECK(DialogScript::failures() == "");

  Controller nowhere(nullptr);
  CHECK(
      (!nowhere.CanAdd() && !nowhere.OpenFile(folder / "people.dbf") && !nowhere.AddFromFiles(nullptr, {})));
  CHECK(nowhere.dialogs.opened == "");
}

TEST_CASE("The dialogs take turns while the user goes on") {
  TestFolder folder;
  const std::vector<std::string> files = {writeTable(folder, "one.dbf"), writeTable(folder, "two.dbf"),
                                          writeTable(folder, "three.dbf")};
  Stage stage("text \"Tables\"");
  stage.open();
  struct Case {
    bool (VAddTableController::*add)(CWnd*, TableAdding);
    int picks;
    bool repeat;
    const char* opened;
  };
  for (const auto& [add, picks, repeat, opened] : {
           Case{&VAddTableController::AddFromFiles, 3, true, "file SQL file"},
           {&VAddTableController::AddFromServers, 2, true, "SQL file"},
           {&VAddTableController::AddFromFiles, 3, false, "file"},
           {&VAddTableController::AddOLAPCubes, 2, true, "OLAP OLAP"},
           {&VAddTableController::AddFromFiles, 0, true, "file"},
       }) {
    CAPTURE(opened);
    TestReport report;
    Controller tables(&report.definition().GetDatabaseDefinition());
    tables.dialogs.files.assign(files.begin(), files.begin() + picks);
    CHECK((tables.*add)(&stage, {.repeat = repeat}) == (picks > 0));
    CHECK(tables.dialogs.opened == opened);
    CHECK(stage.IsWindowEnabled());
  }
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
  placed.savedPosition = Point{30, 40};
  placed.OnDialogClosing();
  CHECK(window.GetWindowRect() == Rect{30, 40, 430, 240});
}
