/*
 * Runs two file choosers of a database against scripted file dialogs and real files in a test
 * folder. Scripts are queued before the call that opens the dialogs and are used up in that order.
 * The last check collects whatever the scripts could not carry out.
 */
#include <filesystem>

#include "database/access/table_locations.h"
#include "database/access/tables/choose_tables.h"
#include "database/access/tables/index_files.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "support/folder.h"
#include "support/test_pch.h"
#include "support/xbase_tables.h"

using namespace vr;

namespace {

auto isCalled(const std::string& title) {
  return [=](CDialog& dialog) {
    return dialog.GetWindowText() == title;
  };
}

}  // namespace

TEST_CASE("An index is chosen beside its table, and a file in place of another") {
  TestFolder folder;
  std::filesystem::create_directory(folder / "elsewhere");
  writeXBaseTable(folder / "people.dbf", {"ID N(4,0); NAME C(20)", {"1|Ann"}});
  std::string index(512, '\0');
  index[12] = 24;  // the length of a key
  // replace overwrites four bytes in place and returns the string, so it stays at 512 bytes and
  // both files get the same content.
  for (const char* name : {"names.ndx", "elsewhere/names.ndx"})
    writeFile(folder / name, index.replace(24, 4, "NAME"));

  DBOpenedDatabase database;
  REQUIRE(DBChooseTableForAlias(database, {.path = folder / "people.dbf"}) == 0);
  // The index from the other folder is refused with a message, after which the same call asks
  // again and takes the one beside people.dbf.
  DialogScript(kFileDialog)
      .expect(isCalled("Attach New Index"))
      .setText(CFileDialog::kName, folder / "elsewhere/names.ndx")
      .press(IDOK)
      .queue();
  DialogScript::answer("The index must be in the same directory", IDOK);
  DialogScript(kFileDialog).setText(CFileDialog::kName, "names.ndx").press(IDOK).queue();
  DialogScript::answer("Successfully attached the index.", IDOK);
  CHECK(DBAttachIndexWithMessage(nullptr, database, "people") == 0);
  CHECK(database.Connection().Tables()[0]->indexes.back().fileName.ends_with("names.ndx"));

  std::string path = folder / "people.dbf";
  DialogScript(kFileDialog)
      .expect(isCalled("Choose Database File"))
      .setText(CFileDialog::kName, "names.ndx")
      .press(IDOK)
      .queue();
  // path is both input and output: the bare name typed above comes back as a full path in the
  // folder.
  CHECK(DBAskForOtherFile(nullptr, path) == 0);
  CHECK(path == folder / "names.ndx");
  DialogScript(kFileDialog).press(IDCANCEL).queue();
  CHECK(DBAskForOtherFile(nullptr, path) == error::userCancelled);
  CHECK(DialogScript::failures() == "");
}
