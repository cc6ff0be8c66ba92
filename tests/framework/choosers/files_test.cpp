/*
 * Drives the file, folder and document property dialogs with queued scripts and checks what they
 * show, return and store. A script is queued before the modal call, because that call returns only
 * when the script has closed the dialog; results and gathered failures are read afterwards.
 * Reports come from FiledReport and are saved into temporary folders, where the file dialog or the
 * preview pane reads them back. UsersFolders redirects the desktop's settings to such a folder, so
 * the places and the web folders in the dialog depend on what a test creates there.
 */
#include <sys/stat.h>

#include <filesystem>
#include <set>

#include "dialogs/document-properties.h"
#include "framework/choosers/document_properties.h"
#include "framework/choosers/folder_dialog.h"
#include "framework/choosers/preview_file_dialog.h"
#include "framework/document/summary_info.h"
#include "platform/base/text.h"
#include "platform/draw/dc.h"
#include "platform/draw/metafile.h"
#include "platform/system/program.h"
#include "platform/window/script_steps.h"
#include "platform/window/standard_dialogs.h"
#include "support/dialog_look.h"
#include "support/folder.h"
#include "support/hex.h"
#include "support/saved_report.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

using Files = QMPreviewFileDialog;
using Step = std::function<bool(CDialog&)>;
constexpr uint16_t kProperties = 4359;
// The list of web folders is a control of its own beside Files::kList, so steps in a web folder
// have to address this id.
constexpr uint16_t kWebList = QMWebFolderList::kId;

// A page of 400 x 300 with a blue band across its top.
std::string thumbnail(std::string_view format = "03000000") {
  // The format is a parameter so that a test can build a thumbnail which differs in that field
  // alone: the pane shows the default one, and refuses "08000000" although the picture behind it
  // is the same.
  MetafileRecorder recorder({10583, 7938});
  recorder.dc().FillSolidRect({0, 0, 400, 60}, rgb(0, 70, 140));
  recorder.dc().TextOut({20, 100}, "Orders by country");
  return bytesOfHex("FFFFFFFF" + std::string(format) + "0800 9001 2C01 0000") + recorder.finish().oldFormat();
}

// The preview switch is set along with the picture, since a report whose switch is turned off in
// the properties loses its thumbnail.
void saveReportWith(const std::string& path, const std::string& picture) {
  auto report = FiledReport::empty();
  report->savePreview = true;
  report->GetSummaryInfo()->SetThumbnail(picture);
  must(report->DoSave(path, true));
}

// The user's folders, with "desk" and "papers", and the folder in which the desktop mounts others.
struct UsersFolders : TestFolder {
  // The variable and the settings file have to be in place before a dialog looks for its places,
  // so tests create this object first. The environment belongs to the whole process, and a later
  // UsersFolders overwrites the value. The smb share is there in each test that uses these
  // folders, yet it gives no "Web Folders" button: only a dav mount does.
  UsersFolders() {
    setenv("XDG_RUNTIME_DIR", path.c_str(), 1);
    for (auto* folder : {"desk", "papers", "gvfs/smb-share:server=attic"})
      std::filesystem::create_directories(*this / folder);
    writeFile(settingsFolder() + "/user-dirs.dirs",
              "XDG_DESKTOP_DIR=\"" + *this / "desk" + "\"\nXDG_DOCUMENTS_DIR=\"" + *this / "papers" + "\"\n");
  }
  // The name of the mount carries the address in parts, with %2F for a slash. The dialog has to
  // put them together: ssl=true gives https, the prefix gives /team/shared, and the list reads
  // "example.com (shared)". The files differ in case and type, so that sorting and the type filter
  // both show: "A.rpx b.rpt" for reports, with c.txt added for all files.
  std::string mountWebFolder() const {
    const std::string mount = *this / "gvfs/dav:host=example.com,ssl=true,user=ann,prefix=%2Fteam%2Fshared";
    std::filesystem::create_directories(mount + "/Reports");
    for (auto* file : {"b.rpt", "A.rpx", "c.txt"}) writeFile(mount + "/Reports/" + file, "x");
    return mount;
  }
};

// The result is built directly in the caller's variable, so the dialog need not be copyable. "rpt"
// is the extension that a typed name without one receives: "new" becomes "new.rpt". Passing 0 for
// the places gives a dialog without any.
Files dialogTo(bool open, uint32_t places = Files::kAllPlaces) {
  return Files(open, "rpt", "", OFN_OVERWRITEPROMPT, "Reports|*.rpt;*.rpx|All Files|*.*||", nullptr, places);
}

// "picture", or the text that is seen in the pane.
std::string seenIn(const CWnd& pane) {
  // The first visible child decides. An edit control yields its text, any other window counts as a
  // picture, and if no child is visible the pane's own text is taken.
  for (CWnd* part : pane.children())
    if (part->IsWindowVisible()) return dynamic_cast<CEdit*>(part) ? part->GetWindowText() : "picture";
  return pane.GetWindowText();
}

// The text is captured by value because the step runs later, inside the modal loop, when the
// caller's argument is gone. A mismatch is reported by CHECK with both texts, and the step returns
// true so that the script still goes on to close the dialog.
Step previewShows(std::string seen) {
  return [=](CDialog& dialog) {
    CHECK(seenIn(*dialog.GetDlgItem(Files::kPreviewPane)) == seen);
    return true;
  };
}

Step placesAre(std::string expected) {  // The one that is down stands in brackets.
  return [=](CDialog& dialog) {
    std::string all;
    TBBUTTON button;
    // GetButton returns false past the last button, which ends the loop. The texts are joined by
    // blanks, so "Desktop [My Documents]" means two buttons with the second one down.
    for (int i = 0; dialog.item<CToolBarCtrl>(Files::kPlacesBar)->GetButton(i, button); ++i)
      addWord(all, button.state & TBSTATE_CHECKED ? "[" + button.text + "]" : button.text);
    CHECK(all == expected);
    return true;
  };
}

// Column 0 holds the names and column 1 the addresses. The contents are compared by CHECK, while
// the returned value makes the step fail if the list is hidden, since a hidden list could still
// hold the right rows.
Step webListShows(std::string expected, int column = 0) {
  return [=](CDialog& dialog) {
    const CListCtrl& list = *dialog.item<CListCtrl>(kWebList);
    std::string all;
    for (int row = 0; row < list.GetItemCount(); ++row) addWord(all, list.GetItemText(row, column));
    CHECK(all == expected);
    return list.IsWindowVisible();
  };
}

// Among the web folders the topmost list has nothing above it, so the button must be disabled
// there and not merely do nothing.
bool cannotGoUp(CDialog& dialog) {
  return !(dialog.item<CToolBarCtrl>(Files::kTools)->GetState(Files::kUp) & TBSTATE_ENABLED);
}

}  // namespace

// One report goes the whole way: the property sheet fills in its summary, it is saved, another
// program reads the file, and at last the file dialog shows the same title, author and picture.
TEST_CASE("Properties go into the saved report, and the file dialog shows them") {
  using enum summaryPage::Id;
  UsersFolders folders;
  const std::string path = folders / "papers/orders.rpt";
  auto report = FiledReport::empty();
  // The switch starts off so that ticking the box on the page is a real change.
  report->savePreview = false;
  DialogScript(kProperties)
      .step(
          "summary",
          onPage(
              DialogScript(kTemplate).setText(kTitle, "Orders").setText(kAuthor, "Ann").check(kSavePreview)))
      .step("look", looksRight("properties-summary"))
      .step("statistics", onPage(DialogScript(statisticsPage::kTemplate)))
      .step("look", looksRight("properties-statistics"))
      .press(IDOK)
      .queue();
  CHECK(editDocumentProperties(nullptr, *report));
  report->GetSummaryInfo()->SetThumbnail(thumbnail());
  must(report->DoSave(path, true));
  // The olefile library reads the summary independently of the code under test, so an error made
  // alike in writing and reading would still be noticed. The newline at the end comes from print.
  CHECK(outputOf({"/usr/bin/python3", "-c",
                  "import olefile, sys\n"
                  "summary = olefile.OleFileIO(sys.argv[1]).get_metadata()\n"
                  "print(summary.title.decode(), summary.author.decode())",
                  path}) == "Orders Ann\n");

  Files dialog = dialogTo(true);
  dialog.initialFolder = folders / "papers";
  // The list selection and the pane follow each other through the modes. Saving the report while
  // its preview is shown has to succeed, which means that the pane must not keep the file locked.
  // A typed name that matches no file replaces the picture by a message. The final double click
  // accepts the file by itself, so no press of OK follows.
  DialogScript(kFileDialog)
      .step("look", looksRight("files"))
      .click(Files::kList, "orders.rpt")
      .select(Files::kTools, "Properties")
      .expect(previewShows("-- Title --\r\nOrders\r\n\r\n-- Author --\r\nAnn\r\n\r\n"))
      .step("look", looksRight("files-properties"))
      .select(Files::kTools, "Preview")
      .expect(previewShows("picture"))
      .step("save meanwhile", [&](CDialog&) { return !report->DoSave(path, true); })
      .step("look", looksRight("files-preview"))
      .resize({900, 600})
      .step("look", looksRight("files-preview-large"))
      .setText(Files::kName, "other.rpt")
      .expect(previewShows("Preview not available."))
      .step("look", looksRight("files-no-preview"))
      .select(Files::kTools, "Details")
      .step("look", looksRight("files-large"))
      .doubleClick(Files::kList, "orders.rpt")
      .queue();
  CHECK(dialog.DoModal() == IDOK);
  CHECK(dialog.GetPathName() == path);
  // The steps ran inside DoModal, so those that failed are known only now.
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Each text of the summary has its own field") {
  using enum summaryPage::Id;
  auto report = FiledReport::empty();
  // The reference is kept across the dialog: the sheet has to write into this same object, which
  // the checks below read.
  SummaryInfo& summary = *report->GetSummaryInfo();
  // The line ends are mixed on purpose. The comments field is not touched by the script, so the
  // text must come back byte for byte, although an edit control shows it in between.
  summary.SetComments("One line\r\nanother\nand a third");
  summary.SetThumbnail(thumbnail());
  report->savePreview = true;
  DialogScript page(kTemplate);
  page.setText(kKeywords, "late")
      .setText(kSubject, "Sales")
      .setText(kTemplateName, "Plain")
      .check(kSavePreview, false);
  DialogScript(kProperties).step("summary", onPage(page)).press(IDOK).queue();
  CHECK(editDocumentProperties(nullptr, *report));
  CHECK(summary.GetKeywords() == "late");
  CHECK(summary.GetSubject() == "Sales");
  CHECK(summary.GetTemplate() == "Plain");
  CHECK(summary.GetComments() == "One line\r\nanother\nand a third");
  CHECK(!report->savePreview);
  // Clearing the box does more than set savePreview to false: the thumbnail that was already in
  // the summary is dropped as well.
  CHECK(summary.GetThumbnail() == "");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A long author takes several lines, and the sheet stays as wide") {
  auto report = FiledReport::empty();
  std::string author;
  // 60 times four characters make 240, far more than one line of the page can hold.
  for (int i = 0; i < 60; ++i) author += "Ann ";
  report->GetSummaryInfo()->SetLastAuthor(author);
  int width = 0;
  // The width is taken before the statistics page is first shown and compared after it, so a page
  // that widens the sheet for its long text would be caught. The first step also fails if the
  // width is not positive.
  DialogScript(kProperties)
      .step("first", [&](CDialog& sheet) { return (width = sheet.GetWindowRect().width()) > 0; })
      .step("statistics", onPage(DialogScript(statisticsPage::kTemplate)))
      .step("look", looksRight("properties-long-author"))
      .step("as wide as before", [&](CDialog& sheet) { return sheet.GetWindowRect().width() == width; })
      .press(IDCANCEL)
      .queue();
  CHECK(!editDocumentProperties(nullptr, *report));
  CHECK(DialogScript::failures() == "");
}

// Two sheets are opened on the same report, one cancelled after changes and one read-only. The
// checks at the end cover both, since the title and the switch must still have their first values.
TEST_CASE("Properties that are cancelled or cannot be edited stay as they are") {
  using enum summaryPage::Id;
  auto report = FiledReport::empty();
  report->savePreview = true;
  report->GetSummaryInfo()->SetTitle("Orders");
  DialogScript(kProperties)
      .step("summary", onPage(DialogScript(kTemplate).setText(kTitle, "Other").check(kSavePreview, false)))
      .step("statistics", onPage(DialogScript(statisticsPage::kTemplate)))
      .press(IDCANCEL)
      .queue();
  CHECK(!editDocumentProperties(nullptr, *report));

  // The title stays an enabled but read-only field, whereas a check box has no such style and has
  // to be disabled.
  auto isLocked = [](CDialog& page) {
    return page.GetDlgItem(kTitle)->GetStyle() & ES_READONLY &&
           !page.GetDlgItem(kSavePreview)->IsWindowEnabled();
  };
  auto hasNoEditingTime = [](CDialog& page) {
    return page.GetDlgItem(statisticsPage::kEditingTime)->GetWindowText().empty();
  };
  // Without the time of creation the statistics page has no editing time to show, and the field
  // must be empty instead of showing a wrong span.
  report->GetSummaryInfo()->FindSection(SummaryInfo::kFormatId)->Remove(SummaryInfo::Created);
  DialogScript(kProperties)
      .step("summary", onPage(DialogScript(kTemplate).expect(isLocked)))
      .step("statistics", onPage(DialogScript(statisticsPage::kTemplate).expect(hasNoEditingTime)))
      .press(IDOK)
      .queue();
  // OK on a read-only sheet still returns true, so the result does not tell whether something was
  // changed.
  CHECK(editDocumentProperties(nullptr, *report, PropertiesAccess::ReadOnly));
  CHECK(report->GetSummaryInfo()->GetTitle() == "Orders");
  CHECK(report->savePreview);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("The preview fits a thumbnail in, and says when a file has none") {
  TestFolder folder;
  saveReportWith(folder / "report", thumbnail());
  saveReportWith(folder / "bitmap", thumbnail("08000000"));
  // Twenty bytes keep the start of the thumbnail but cut off its picture.
  saveReportWith(folder / "damaged", thumbnail().substr(0, 20));
  writeFile(folder / "text", "Dear Ann");
  writeFile(folder / "cut", readFile(folder / "report").substr(0, 1000));
  // Opening a pipe for reading blocks until somebody writes to it. Nobody does here, so a pane
  // that simply opened it would hang the test.
  REQUIRE(mkfifo((folder / "pipe").c_str(), 0600) == 0);
  Stage stage("edit 100 300x200");
  stage.open();
  QMFilePreview pane;
  REQUIRE(pane.Create(WS_CHILD | WS_VISIBLE, {0, 0, 202, 202}, &stage, 101));

  pane.SetFile(folder / "report");
  // The cast to a reference and value() both throw if the pane shows something other than a
  // picture, so the size and pixel checks below never run on nothing.
  const Bitmap page = dynamic_cast<QMPreviewPicture&>(*pane.children().back()).GetBitmap().value();
  // The page of 400 x 300 is scaled by one half to fit the width, 200 x 150, and keeps its
  // proportions although the pane is square.
  CHECK(Size{page.width(), page.height()} == Size{200, 150});
  // The band of 60 rows becomes 30, so row 25 lies in it and row 35 below it. Column 195 is near
  // the right edge and away from the text. rgb(0, 70, 140) is 00468C in hexadecimal, with full
  // alpha in front.
  CHECK(page.row(25)[195] == 0xFF00468C);
  CHECK(page.row(35)[195] == 0xFFFFFFFF);
  // The pane still shows a picture when the loop begins, so the message has to replace it. The
  // last two names stand for a file that does not exist and for the folder itself.
  for (auto* name : {"text", "cut", "pipe", "bitmap", "damaged", "missing", "."}) {
    CAPTURE(std::string(name));
    pane.SetFile(folder / name);
    CHECK(seenIn(pane) == "Preview not available.");
  }
  // The pane still has the folder "." as its file, and a change of mode alone must bring up the
  // other message.
  pane.SetMode(QMFilePreview::Mode::Properties);
  CHECK(seenIn(pane) == "Summary not available.");
}

TEST_CASE("The preview bears a report with any byte of its summary damaged") {
  TestFolder folder;
  saveReportWith(folder / "report", thumbnail());
  const std::string sound = readFile(folder / "report");
  // The position of the summary in the file is searched for, not assumed, and REQUIRE stops the
  // test if it is not found, since the loop would otherwise damage nothing of interest.
  const size_t summaryAt = sound.find(bytesOfHex("E0859FF2 F94F 6810"));
  REQUIRE(summaryAt != sound.npos);
  Stage stage("edit 100 300x200");
  stage.open();
  QMFilePreview pane;
  REQUIRE(pane.Create(WS_CHILD | WS_VISIBLE, {0, 0, 42, 42}, &stage, 101));
  // Up to 600 bytes are damaged one at a time, always starting from the sound file. The bound by
  // the size keeps the index valid if the file ends sooner.
  for (size_t at = summaryAt; at < std::min(summaryAt + 600, sound.size()); ++at) {
    CAPTURE(at - summaryAt);
    std::string damaged = sound;
    // Inverting all bits guarantees that the byte differs from the sound one, whatever its value
    // was.
    damaged[at] = char(~sound[at]);
    writeFile(folder / "damaged", damaged);
    pane.SetFile(folder / "damaged");
    // Either result is right, since some bytes do not matter to the picture; what counts is that
    // the pane survives. The inner parentheses are needed because CHECK cannot take apart an
    // expression with ||.
    CHECK((seenIn(pane) == "picture" || seenIn(pane) == "Preview not available."));
  }
}

TEST_CASE("The file dialog on a dark desktop") {
  UsersFolders folders;
  folders.mountWebFolder();
  useDarkPalette(true);
  DialogScript(kFileDialog)
      .select(Files::kPlacesBar, "Desktop")
      .select(Files::kTools, "Preview")
      .step("look", looksRight("files-dark"))
      .press(IDCANCEL)
      .queue();
  CHECK(dialogTo(true).DoModal() == IDCANCEL);
  // The palette is shared by the tests that follow, so it has to be set back. CHECK lets the test
  // go on after a failure; a REQUIRE above this line could skip the reset.
  useDarkPalette(false);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Places have buttons if they have folders, and the one that is shown is down") {
  UsersFolders folders;
  Files dialog = dialogTo(false);
  dialog.initialFolder = folders / "papers";
  // The folder above "papers" is no place, so no button is down there. Choosing "Desktop" twice
  // must leave its button down and not toggle it. The name typed before the change of place
  // survives it, and the result is desk/new.rpt.
  DialogScript(kFileDialog)
      .expect(placesAre("Desktop [My Documents]"))
      .select(Files::kTools, "Up One Level")
      .expect(placesAre("Desktop My Documents"))
      .setText(Files::kName, "new")
      .select(Files::kPlacesBar, "Desktop")
      .expect(placesAre("[Desktop] My Documents"))
      .select(Files::kPlacesBar, "Desktop")
      .expect(placesAre("[Desktop] My Documents"))
      .press(IDOK)
      .queue();
  CHECK(dialog.DoModal() == IDOK);
  CHECK(dialog.GetPathName() == folders / "desk/new.rpt");

  DialogScript(kFileDialog).step("look", looksRight("files-no-places")).press(IDCANCEL).queue();
  CHECK(dialogTo(true, 0).DoModal() == IDCANCEL);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A report is saved into a web folder") {
  UsersFolders folders;
  const std::string mount = folders.mountWebFolder();
  Files dialog = dialogTo(false);
  // The web folder is opened once by double click and once by Enter, with a way back to the
  // topmost list in between. During the dialog the list shows web addresses, but GetPathName
  // already gives the path below the mount, which ordinary file functions can use.
  DialogScript(kFileDialog)
      .select(Files::kPlacesBar, "Web Folders")
      .expect(placesAre("Desktop My Documents [Web Folders]"))
      .expect(webListShows("example.com (shared)"))
      .expect(webListShows("https://example.com/team/shared", 1))
      .expect(cannotGoUp)
      .doubleClick(kWebList, "example.com (shared)")
      .select(Files::kTools, "Up One Level")
      .expect(cannotGoUp)
      .click(kWebList, "example.com (shared)")
      .keys("{Enter}")
      .expect(webListShows("https://example.com/team/shared/Reports", 1))
      .doubleClick(kWebList, "Reports")
      .expect(webListShows("A.rpx b.rpt"))
      .select(Files::kType, "All Files")
      .expect(webListShows("A.rpx b.rpt c.txt"))
      .click(kWebList, "b.rpt")
      .expect([&](CDialog&) { return dialog.GetPathName() == mount + "/Reports/b.rpt"; })
      .step("look", looksRight("files-web"))
      .resize({900, 600})
      .step("look", looksRight("files-web-large"))
      .setText(Files::kName, "orders")
      .press(IDOK)
      .queue();
  // REQUIRE is used because the path from the dialog is written to next.
  REQUIRE(dialog.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
  must(FiledReport::empty()->DoSave(dialog.GetPathName(), true));
  CHECK(StgIsStorageFile(mount + "/Reports/orders.rpt") == S_OK);
}

TEST_CASE("Names that are typed among the web folders") {
  UsersFolders folders;
  // "reports" is written in small letters although the folder is "Reports", so the typed path has
  // to be matched without regard to case, and the result must carry the real spelling.
  const std::string reports = folders.mountWebFolder() + "/Reports/", there = "example.com (shared)/reports/";
  const struct {
    bool open;
    std::string name, question, chosen;  // Without a choice the dialog stays open.
  } cases[] = {
      {true, there + "a.RPX", "", reports + "A.rpx"},
      {true, there + "../Reports/./b", "", reports + "b.rpt"},
      {true, there + "z.rpt", "z.rpt\nFile not found.", ""},
      {false, there + "a: b?", "", reports + "a: b?.rpt"},
      {true, there, "", ""},
      {false, there + "b.rpt", "This file already exists.", ""},
      {false, there + "*.rpt", "", ""},
      {false, there + "none/z.rpt", "none/z.rpt\nPath does not exist.", ""},
      {false, "z.rpt", "z.rpt\nPath does not exist.", ""},  // No file can stand beside the web folders.
      {false, "../../z.rpt", "z.rpt\nPath does not exist.", ""},
      {false, folders / "desk/z", "", folders / "desk/z.rpt"},
  };
  // A case with an empty question must be settled without a message. A folder or a pattern such as
  // "*.rpt" is no file name, so the dialog acts on it and stays open. An absolute path leaves the
  // web folders altogether. Going up by ".." stops at the topmost list, which is why "../../z.rpt"
  // gives the same message as "z.rpt".
  for (auto& c : cases) {
    CAPTURE(c.name);
    Files dialog = dialogTo(c.open);
    if (!c.question.empty()) DialogScript::answer(c.question, IDCANCEL);
    DialogScript script(kFileDialog);
    script.select(Files::kPlacesBar, "Web Folders").setText(Files::kName, c.name).press(IDOK);
    // A dialog that stays open needs a second button to end it, or DoModal would not return.
    if (c.chosen.empty()) script.press(IDCANCEL);
    script.queue();
    CHECK((dialog.DoModal() == IDOK ? dialog.GetPathName() : "") == c.chosen);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("Each file of a web folder opens, whatever its name is") {
  UsersFolders folders;
  const std::string folder = folders.mountWebFolder() + "/";
  // The files are written directly into the mount, beside "Reports". The set keeps full paths,
  // since two of the names can be told apart only by their bytes.
  std::set<std::string> files, chosen;
  // The first two look alike, since they are no proper texts.
  for (const char* name : {"caf\xE8.rpt", "caf\xE9.rpt", "Why?.rpt", "2*3.rpt", "a:b.rpt", "c\\d.rpt"})
    writeFile(*files.insert(folder + name).first, "x");
  // Rows are chosen by number because the names of the first two files look the same in the list.
  // Row 0 is the folder "Reports", so the six files are in rows 1 to 6.
  for (int row = 1; row <= int(files.size()); ++row) {  // A folder has the first one.
    Files dialog = dialogTo(true);
    DialogScript(kFileDialog)
        .select(Files::kPlacesBar, "Web Folders")
        .doubleClick(kWebList, "example.com (shared)")
        .select(kWebList, row)
        .press(IDOK)
        .queue();
    CHECK(dialog.DoModal() == IDOK);
    CHECK(DialogScript::failures() == "");
    chosen.insert(dialog.GetPathName());
  }
  // Equal sets mean that six rows led to six different files, so no name was altered or confused
  // with another.
  CHECK(chosen == files);

  Files dialog = dialogTo(true);
  // A name with a wildcard character must also open by double click, and not be taken for a
  // pattern.
  DialogScript(kFileDialog)
      .select(Files::kPlacesBar, "Web Folders")
      .doubleClick(kWebList, "example.com (shared)")
      .doubleClick(kWebList, "Why?.rpt")
      .queue();
  CHECK(dialog.DoModal() == IDOK);
  CHECK(dialog.GetPathName() == folder + "Why?.rpt");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A web folder that cannot be read stays closed, and a place leads back") {
  UsersFolders folders;
  const std::string mount = folders.mountWebFolder();
  Files dialog = dialogTo(true);
  // The folder vanishes after it was listed. Opening it then fails, and the old list with
  // "Reports" must remain. The step that removes it returns whether something was really deleted.
  // Choosing a place afterwards has to bring back the ordinary list and a working preview.
  DialogScript(kFileDialog)
      .select(Files::kTools, "Preview")
      .select(Files::kPlacesBar, "Web Folders")
      .doubleClick(kWebList, "example.com (shared)")
      .step("lose the folder", [&](CDialog&) { return std::filesystem::remove_all(mount + "/Reports") > 0; })
      .doubleClick(kWebList, "Reports")
      .expect(webListShows("Reports"))
      .select(Files::kPlacesBar, "Desktop")
      .expect(placesAre("[Desktop] My Documents Web Folders"))
      .select(Files::kTools, "Preview")
      .step("look", looksRight("files-after-web"))
      .press(IDCANCEL)
      .queue();
  CHECK(dialog.DoModal() == IDCANCEL);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A folder is chosen, or stays") {
  UsersFolders folders;
  // The same dialog object is run twice. After a cancel it must still give the folder it was
  // created with, despite the click on "desk"; after OK it gives the chosen one, with a slash at
  // its end.
  QMFolderDialog dialog(nullptr, folders.path);
  DialogScript(kFolderDialog).click(Files::kList, "desk").press(IDCANCEL).queue();
  CHECK(dialog.DoModal() == IDCANCEL);
  CHECK(dialog.GetFolder() == folders.path);
  DialogScript(kFolderDialog).click(Files::kList, "desk").step("look", looksRight()).press(IDOK).queue();
  CHECK(dialog.DoModal() == IDOK);
  CHECK(dialog.GetFolder() == folders / "desk/");
  CHECK(DialogScript::failures() == "");
}
