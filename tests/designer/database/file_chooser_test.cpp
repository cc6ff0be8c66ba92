/*
 * Checks how a typed file name gets a default extension and which path the file dialog gives back.
 * Each script must be queued before ChooseFileToOpen opens the dialog that it plays in.
 */
#include "designer/database/file_chooser.h"

#include "platform/window/file_dialog.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "support/dialog_look.h"
#include "support/folder.h"
#include "support/test_pch.h"

using namespace vr;

// A known extension stays, but not each is known for each default: new.dct stays with dc5, while
// new.dc5 becomes new.dc5.dct. An unknown one such as .v1 counts as part of the name.
TEST_CASE("A new file gets the extension that it lacks") {
  const struct {
    const char *typed, *extension, *path;
  } cases[] = {
      {"new", "dc5", "new.dc5"},         {"new.DC5", "dc5", "new.DC5"},   {"new.dct", "dc5", "new.dct"},
      {"new.dc5", "dct", "new.dc5.dct"}, {"new.v1", "dbf", "new.v1.dbf"}, {"new", "", "new"},
  };
  for (const auto& c : cases) CHECK(withDefaultExtension(c.typed, c.extension) == c.path);
}

TEST_CASE("The chosen path keeps its letters") {
  TestFolder folder;
  writeFile(folder / "Sales", "x");
  FileChoice choice{.title = "File Open",
                    .folder = folder.path,
                    .defaultExtension = "dc5",
                    .filters = {{"All Files", "*"}}};
  // Sales exists without an extension and is taken as typed; New does not exist and becomes
  // New.dc5.
  for (const auto& [typed, path] : {std::pair{"Sales", "/Sales"}, {"New", "/New.dc5"}}) {
    DialogScript(kFileDialog)
        .setText(CFileDialog::kName, typed)
        .step("look", looksRight("file-chooser"))
        .press(IDOK)
        .queue();
    CHECK(ChooseFileToOpen(choice) == folder.path + path);
  }
  DialogScript(kFileDialog).press(IDCANCEL).queue();
  CHECK(!ChooseFileToOpen(choice));
  CHECK(DialogScript::failures() == "");
}
