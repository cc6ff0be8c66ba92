/*
 * Confirms the page of data source defaults twice through a scripted sheet: untouched, which must
 * leave the options equal to a copy taken before, and then with a browsed folder and two file
 * patterns.
 */
#include "designer/database/options/defaults_page.h"

#include <filesystem>

#include "designer/database/options/edited_page.h"
#include "dialogs/data-source-options.h"
#include "platform/window/file_dialog.h"
#include "platform/window/standard_dialogs.h"
#include "support/folder.h"

using namespace vr;

TEST_CASE("The user says where database files are looked for, and which") {
  using enum dataSourceDefaultsPage::Id;
  DatabaseOptionsGroup& options = GetDatabaseOptions();
  const DatabaseOptionsGroup before = options;
  CHECK(editPage<VDataSourceDefaultsPage>(DialogScript(kTemplate).step("look", looksRight()), IDOK));
  CHECK(options == before);

  const TestFolder folder;
  std::filesystem::create_directory(folder / "data");
  // The two folder scripts answer the two presses of kBrowse in turn. The first is cancelled, the
  // second picks "data" below the folder typed before, and the stored path ends in a slash.
  CHECK(editPage<VDataSourceDefaultsPage>(
      DialogScript(kTemplate)
          .setText(kDataDirectory, folder / "")
          .press(kBrowse)
          .press(kBrowse)
          .setText(kDatabaseSelector, "*.dbf")
          .setText(kIndexSelector, "*.ndx"),
      IDOK,
      {DialogScript(kFolderDialog).press(IDCANCEL),
       DialogScript(kFolderDialog).select(CFileDialog::kList, "data").press(IDOK)}));
  CHECK(options.DataDirectory == folder / "data/");
  CHECK(options.DatabaseSelector == "*.dbf");
  CHECK(options.IndexSelector == "*.ndx");
}
