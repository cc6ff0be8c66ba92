/*
 * Chooses database files through the file dialog, for a single table as well as for several in a
 * row, and follows the button that leads on to servers. The fixture fills a folder with three
 * tables and a text file and makes it the place where the dialogs begin. Where one dialog leads to
 * another, their scripts are queued in the order in which the dialogs open.
 */
#include "designer/database/choosers/database_file.h"

#include "database/access/registry/opened_list.h"
#include "database/access/tables/choose_tables.h"
#include "designer/database/explorer/session.h"
#include "designer/fields/add_tables.h"
#include "dialogs/data-explorer.h"
#include "dialogs/sql-servers.h"
#include "framework/options/options_store.h"
#include "platform/window/list_view.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "support/dialog_look.h"
#include "support/folder.h"
#include "support/linked_tables.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

struct DataFiles {
  DataFiles() {
    for (const char* name : {"people.dbf", "ORDERS.DBF", "bills.dbf"})
      writeXBaseTable(folder / name, {"ID N(4,0)", {"1"}});
    writeFile(folder / "notes.txt", "no table");
    // Gets the path of a file in the folder, not of the folder itself.
    SetReportDirectory(folder / "people.dbf");
  }
  // Runs at the end of each test, before the folder is removed, and reports the script steps that
  // failed.
  ~DataFiles() { CHECK(DialogScript::failures() == ""); }
  TestFolder folder;
};

// Gives a script step that compares all rows in order. It returns true even for a wrong list, as
// CHECK has reported that by then. Names are sorted without regard to case, so ORDERS.DBF stands
// between notes.txt and people.dbf.
auto lists(std::vector<std::string> expected) {
  return [=](CDialog& dialog) {
    const auto& list = dynamic_cast<const CListCtrl&>(*dialog.GetDlgItem(CFileDialog::kList));
    std::vector<std::string> names;
    for (int row = 0; row < list.GetItemCount(); ++row) names.push_back(list.GetItemText(row, 0));
    CHECK(names == expected);
    return true;
  };
}

}  // namespace

TEST_CASE_FIXTURE(DataFiles, "A database is chosen by the user's own pattern, or by that of its kind") {
  // A reference to the option itself, which outlives this test. The old pattern is therefore kept
  // and put back below.
  std::string& ownPattern = GetDatabaseOptions().DatabaseSelector;
  const std::string before = std::exchange(ownPattern, "p*.dbf");
  DBOpenedDatabase database;
  DialogScript(kFileDialog)
      .step("own", lists({"people.dbf"}))
      .select(CFileDialog::kType, "All Files")
      .step("all", lists({"bills.dbf", "notes.txt", "ORDERS.DBF", "people.dbf"}))
      .select(CFileDialog::kType, "xBase Files (*.dbf)")
      .step("xBase", lists({"bills.dbf", "ORDERS.DBF", "people.dbf"}))
      .select(CFileDialog::kList, "ORDERS.DBF")
      .step("look", looksRight("database-file"))
      .press(IDOK)
      .queue();
  CHECK(DBChooseTableForAlias(database, {}) == 0);
  // The path must be that of the file selected in the list, not of the one that matched the user's
  // own pattern.
  CHECK(database.Connection().Tables()[0]->GetFullPath() == folder / "ORDERS.DBF");
  ownPattern = before;

  // In place of a file the user opens the explorer, and chooses nothing there.
  DialogScript(kFileDialog).press(DBFileOpenDlg::kServerTable).queue();
  DialogScript(dataExplorer::kTemplate).press(dataExplorer::kClose).queue();
  CHECK(DBChooseTableForAlias(database, {}) == error::userCancelled);
}

TEST_CASE_FIXTURE(DataFiles, "Tables of several files are added, and then one of a server is wanted") {
  const DataExplorerScope explorerOfAnotherWindow({});
  REQUIRE(DBReleaseThreadSessions({.kept = true}) == 0);
  LinkedTables report;
  VAddTableController tables(&report.definition);
  // The button is an int because IDOK and IDCANCEL are plain numbers, and is narrowed for
  // GetDlgItem.
  const auto isCalled = [](int button, const char* text) {
    return [=](CDialog& dialog) {
      return dialog.GetDlgItem(uint16_t(button))->GetWindowText() == text;
    };
  };

  // Answers the message about the missing file. The dialog stays open after it, so the script can
  // go on to ORDERS.DBF.
  DialogScript::answer("missing.dbf", IDOK);
  DialogScript(kFileDialog)
      .expect(isCalled(IDOK, "Add"))
      .expect(isCalled(IDCANCEL, "Done"))
      .expect(
          [](CDialog& dialog) { return !dialog.GetDlgItem(DBFileOpenDlg::kServerTable)->IsWindowEnabled(); })
      .setText(CFileDialog::kName, "people.dbf")
      .press(IDOK)
      .setText(CFileDialog::kName, "missing.dbf")
      .press(IDOK)
      .setText(CFileDialog::kName, "ORDERS.DBF")
      .press(IDOK)
      .press(IDCANCEL)
      .queue();
  // The dialog is left with its Cancel button, here called "Done", yet the result is true because
  // tables have been added.
  CHECK(tables.AddFromFiles(nullptr, {}));
  CHECK(report.definition.GetTableCount() == 2);

  // One file closes the dialog. Its other button leads to the servers.
  DialogScript(kFileDialog).setText(CFileDialog::kName, "bills.dbf").press(IDOK).queue();
  CHECK(tables.AddFromFiles(nullptr, {.single = true, .repeat = true}));
  DialogScript(kFileDialog).press(DBFileOpenDlg::kServerTable).queue();
  DialogScript(logOnServerDialog::kTemplate).press(IDCANCEL).queue();
  // Cancelling the log-on adds nothing and gives false, so the count stays at three: people,
  // ORDERS and bills.
  CHECK(!tables.AddFromFiles(nullptr, {.repeat = true}));
  CHECK(report.definition.GetTableCount() == 3);
}
