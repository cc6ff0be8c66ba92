/*
 * Runs modal dialogs without a person. DoModal returns only when its dialog has ended, so a
 * DialogScript is queued before it and acts while it is open. What went wrong in a script is read
 * afterwards from DialogScript::failures().
 */
#include "platform/ole/dialogs.h"

#include <filesystem>

#include "dialogs/other-programs.h"
#include "old_bytes.h"
#include "platform/ole/status.h"
#include "platform/window/application.h"
#include "platform/window/script.h"
#include "support/folder.h"

using namespace vr;

namespace {

// Notes the result of each update in the order of the calls and hands it on unchanged, so the
// dialog behaves as it would without the notes.
struct Counting : COleUpdateDialog {
  using COleUpdateDialog::COleUpdateDialog;
  std::vector<HRESULT> seen;
  HRESULT UpdateLink(COleClientItem& item) override {
    return seen.emplace_back(COleUpdateDialog::UpdateLink(item));
  }
};

}  // namespace

TEST_CASE("a person inserts a file, whole or as a link") {
  TestFolder folder;
  writeFile(folder / "a.bmp", writePictureFile({CF_DIB, DVASPECT_CONTENT, {}, smallDib()}));
  COleDocument document;
  for (bool link : {false, true}) {
    DialogScript(insertObjectDialog::kTemplate)
        .expect(
            [](CDialog& d) { return !d.GetDlgItem(IDOK)->IsWindowEnabled(); })  // no program, and no file yet
        .press(insertObjectDialog::kFromFile)
        .setText(insertObjectDialog::kPath, folder / "a.bmp")
        .check(insertObjectDialog::kLink, link)
        .press(IDOK)
        .queue();
    COleInsertDialog dialog;
    REQUIRE(dialog.DoModal() == IDOK);
    auto* item = new COleClientItem(&document);
    REQUIRE(dialog.CreateItem(*item));
    // The check box alone decides the kind: the same file gives an embedded object in the first
    // round and a linked one in the second.
    CHECK(item->GetType() == (link ? OleKind::Linked : OleKind::Embedded));
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("links are updated one after the other; one that is broken does not stop the others") {
  TestFolder folder;
  COleDocument document;
  for (const char* name : {"a", "b", "c"}) {
    writeFile(folder / name, "text");
    REQUIRE((new COleClientItem(&document))->CreateLinkFromFile(folder / name));
  }
  // Removed only now, since the links were made from files that existed. The update of "b" then
  // fails, and S_OK after it shows that "c" still had its turn.
  std::filesystem::remove(folder / "b");
  Counting dialog(document);
  DialogScript(updateLinksDialog::kTemplate)
      .step("waits",
            [&](CDialog&) {
              for (int i = 0; i < 10; ++i) PumpMessages();
              return true;
            })
      .queue();
  CHECK(dialog.DoModal() == IDOK);
  CHECK(dialog.seen == std::vector{S_OK, MK_E_CANTOPENFILE, S_OK});
  DialogScript::failures();  // the dialog may end by itself before the script's turn comes
}
