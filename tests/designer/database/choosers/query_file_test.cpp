/*
 * Checks which names the query chooser accepts, by typing them into a scripted file dialog. A file
 * passes with the extension QRY or with none at all, and a refused or cancelled choice comes back
 * as an empty optional.
 */
#include "designer/database/choosers/query_file.h"

#include <filesystem>

#include "framework/options/options_store.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "support/folder.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("Only query files can be chosen as queries") {
  const TestFolder parent;
  // The dot in the folder's name must not be taken for the start of an extension when the file is
  // plain sales.
  std::filesystem::create_directory(parent / "reports.old");
  const TestFolder folder(parent / "reports.old");
  for (const char* name : {"sales.QRY", "sales.txt", "sales"}) writeFile(folder / name, "x");
  const std::string before = GetExportDirectory();
  // The setter gets a path that ends in a file name, and the names typed below are found in its
  // folder.
  SetExportDirectory(folder / "x");
  const std::pair<const char*, bool> cases[] = {{"sales.QRY", true}, {"sales.txt", false}, {"sales", true}};
  for (const auto& [name, isQuery] : cases) {
    CAPTURE(name);
    DialogScript(kFileDialog).setText(CFileDialog::kName, name).press(IDOK).queue();
    CHECK(ChooseQueryFile(nullptr) == (isQuery ? std::optional<std::string>(folder / name) : std::nullopt));
  }
  DialogScript(kFileDialog).press(IDCANCEL).queue();
  CHECK(!ChooseQueryFile(nullptr));
  CHECK(DialogScript::failures() == "");
  SetExportDirectory(before.empty() ? before : before + "x");
}
