// The library as the explorer uses it: by its name.
#include "designer/database/explorer/installer_api.h"
#include "dialogs/create-data-source.h"
#include "platform/system/library.h"
#include "platform/system/registry.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "support/dialog_look.h"
#include "support/folder.h"

using namespace vr;

namespace {

// Sends the registry to files in a folder of the test's own, so that neither the user's nor the
// machine's real settings are read or changed. The destructor's body runs before the folder is
// removed, so the files are let go first.
struct OwnSettings {
  OwnSettings() { useRegistryFiles(folder / "user.txt", folder / "machine.txt"); }
  ~OwnSettings() { useRegistryFiles("", ""); }

  // Queues the answers first, because the entry shows its dialog and returns only when that is
  // closed. A name also queues an answer to the file dialog, so the script that goes with it has
  // to press kBrowse.
  bool create(const DialogScript& script, const char* name = nullptr) {
    DialogScript(script).queue();
    if (name) DialogScript(kFileDialog).setText(CFileDialog::kName, file).press(IDOK).queue();
    // The entry belongs to the library and may be called only while this object lives.
    const Library installer{kInstallerLibrary};
    auto* const entry = installer.entry<SQLCreateDataSourceEntry>("SQLCreateDataSource");
    if (!entry) throw std::runtime_error("the library has no entry");
    const bool isMade = entry(0, name) != 0;
    // Steps of the script that failed are collected and reported here, after the dialog has
    // closed.
    CHECK(DialogScript::failures() == "");
    return isMade;
  }
  TestFolder folder;
  const std::string file = folder / "shop.db";
};

// Writes all values of a data source as one line, in the order in which the registry lists them,
// so a missing, surplus or misplaced value shows. A value that cannot be read as text appears as
// "-".
std::string sourceText(const std::string& name) {
  const std::string key = "Software\\ODBC\\ODBC.INI\\" + name;
  std::string text;
  for (const std::string& value : registryValues(HKEY_CURRENT_USER, key))
    text += value + "=" + registryText(HKEY_CURRENT_USER, key, value).value_or("-") + ";";
  return text;
}

}  // namespace

TEST_CASE_FIXTURE(OwnSettings, "Data sources are made of a file and of a server") {
  using enum createDataSourceDialog::Id;
  writeFile(file, "");
  CHECK(create(DialogScript(kTemplate).press(kBrowse).step("look", looksRight()).press(IDOK), "Shop"));
  CHECK(sourceText("Shop") == "Driver=SQLite;Database=" + file + ";");

  // No name is passed here, so it is typed in, and its outer spaces must be gone in the key.
  // "prefer" is chosen before anything is selected.
  CHECK(create(
      DialogScript(kTemplate)
          .setText(kName, " Stock [2] ")
          .press(kIsServer)
          .expect([](CDialog& dialog) { return dialog.GetDlgItem(kSslMode)->GetWindowText() == "prefer"; })
          .setText(kHost, "db.example.org")
          .setText(kPort, "5433")
          .setText(kDatabase, "stock")
          .select(kSslMode, "verify-full")
          .step("look", looksRight("create-server-source"))
          .press(IDOK)));
  CHECK(sourceText("Stock [2]") ==
        "Driver=PostgreSQL;Database=stock;Server=db.example.org;Port=5433;SSLMode=verify-full;");
}

TEST_CASE_FIXTURE(OwnSettings, "A name that exists or leads to another key is refused") {
  using enum createDataSourceDialog::Id;
  // The name is taken on the machine's side, while new sources go to the user's. It must be
  // refused all the same, and "shop" must match "Shop".
  setRegistryValue(HKEY_LOCAL_MACHINE, "Software\\ODBC\\ODBC.INI\\Shop", "Driver", std::string("SQLite"));
  const auto isComplete = [](CDialog& dialog) {
    return dialog.GetDlgItem(IDOK)->IsWindowEnabled();
  };
  // Both messages are answered in advance, in the order in which the two attempts below cause
  // them.
  DialogScript::answer("There is already a data source \"shop\".", IDOK);
  DialogScript::answer("must not hold a backslash", IDOK);
  // A file alone is not enough to press OK; a name is needed too. After each refusal the dialog
  // stays open, so the script can try again and must cancel in the end.
  CHECK(!create(DialogScript(kTemplate)
                    .setText(kFile, "/data/shop.db")
                    .expect(std::not_fn(isComplete))
                    .setText(kName, "shop")
                    .expect(isComplete)
                    .press(IDOK)
                    .setText(kName, "a\\b")
                    .press(IDOK)
                    .press(IDCANCEL)));
  CHECK(registryKeys(HKEY_CURRENT_USER, "Software\\ODBC\\ODBC.INI").empty());
}
