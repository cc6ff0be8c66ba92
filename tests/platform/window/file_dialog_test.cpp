/*
 * Drives the file and folder dialogs without a user, against real files in a scratch folder. Files
 * creates that folder's content and installs the resources, so it is constructed first in every
 * test. A DialogScript is queued before DoModal, because that call returns once the dialog has
 * ended and the steps run inside it. Dialog writes down which hooks were called, and failures()
 * tells afterwards whether a step went wrong, which the result of DoModal alone would not show.
 */
#include "platform/window/file_dialog.h"

#include <filesystem>

#include "dialogs/files.h"
#include "platform/res/resource.h"
#include "platform/window/controls.h"
#include "platform/window/list_view.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "platform/window/tool_bar.h"
#include "support/folder.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
using fileDialog::kList, fileDialog::kLookIn, fileDialog::kName, fileDialog::kType;
constexpr uint16_t kSqlTable = 1001;  // in a template of this test

struct Files : TestFolder {
  Files() {
    Resources r;
    r.add("dialog 102 \"SQL\"\n  button 1001 \"&SQL Table...\"\n", "test.res");
    // Dialog 102 is the test's own; everything else, such as the template of the file dialog,
    // comes from the loaded resources behind it.
    r.fallBackTo(loadResources(resourceFolder()).value());
    useResources(std::move(r));
    // The names differ in case, extension and depth. The hidden one is in none of the expected
    // lists below.
    for (auto* f : {"b.rpt", "A.rpt", "c.txt", ".hidden.rpt", "old/d.rpt"}) {
      // For "old/d.rpt" this makes "old"; for the others the parent is the scratch folder itself,
      // and nothing happens if it exists.
      std::filesystem::create_directories(std::filesystem::path(*this / f).parent_path());
      writeFile(*this / f, "x");
    }
  }
};
struct Dialog : CFileDialog {
  std::string log;
  bool refuse = false;
  // The filter holds pairs of label and patterns separated by bars. The first type takes two
  // extensions while the default extension is rpt, so a typed "new.rpx" can be told from a "new"
  // that needs an ending.
  Dialog(const Files& f, bool open, uint32_t flags, std::string_view name = {})
      : CFileDialog(open, "rpt", name, flags, "Reports|*.rpx; *.rpt|All Files|*.*||\n") {
    initialFolder = f.path;
  }
  void OnInitDone() override { log += "init "; }
  void OnFolderChange() override { log += "folder "; }
  void OnFileNameChange() override { log += GetFileName() + " "; }
  void OnTypeChange() override { log += "type" + std::to_string(filterIndex) + " "; }
  // True means that the choice is refused and the dialog stays open.
  bool OnFileNameOK() override {
    log += "ok ";
    return refuse;
  }
  // A blank follows each name, the last one too, so expected lists end in a blank and an empty
  // list gives "".
  std::string rows() {
    std::string all;
    auto* l = item<CListCtrl>(kList);
    for (int i = 0; i < l->GetItemCount(); ++i) all += l->GetItemText(i) + " ";
    return all;
  }
  // Compares with CHECK and then returns true, so a mismatch is reported with the rows themselves
  // and not as a failed step. The text is captured by value because the step runs long after this
  // call; the dialog is captured by pointer and has to outlive the script.
  std::function<bool(CDialog&)> shows(std::string wanted) {
    return [this, wanted](CDialog&) {
      CHECK(rows() == wanted);
      return true;
    };
  }
};
}  // namespace

TEST_CASE("names that are typed") {
  Files files;
  struct Case {
    bool open;
    uint32_t flags;
    const char* name;
    const char* question;  // that comes up
    int answer;
    const char* chosen;  // none: the dialog stays open
  };
  constexpr uint32_t kExisting = OFN_FILEMUSTEXIST | OFN_PATHMUSTEXIST;
  for (auto& c : {
           // A name without an ending gets the default one: "b" becomes "b.rpt", and "z" is
           // reported missing as "z.rpt". A dot alone makes no ending, so "Sales 08.2026" and
           // "Sales by Dr. Smith" get ".rpt" as well, while "new.rpx" and "z.txt" stay as typed.
           Case{true, kExisting, "b.rpt", nullptr, 0, "b.rpt"},
           Case{true, kExisting, "b", nullptr, 0, "b.rpt"},
           Case{true, kExisting, "old/../b", nullptr, 0, "b.rpt"},
           Case{true, kExisting, "z", "z.rpt\nFile not found.", IDOK, nullptr},
           Case{true, kExisting, "none/z.txt", "none/z.txt\nPath does not exist.", IDOK, nullptr},
           Case{true, 0, "z.txt", nullptr, 0, "z.txt"},
           Case{false, OFN_OVERWRITEPROMPT, "new", nullptr, 0, "new.rpt"},
           Case{false, OFN_OVERWRITEPROMPT, "Sales 08.2026", nullptr, 0, "Sales 08.2026.rpt"},
           Case{false, OFN_OVERWRITEPROMPT, "Sales by Dr. Smith", nullptr, 0, "Sales by Dr. Smith.rpt"},
           Case{false, OFN_OVERWRITEPROMPT, "new.rpx", nullptr, 0, "new.rpx"},
           Case{false, OFN_OVERWRITEPROMPT, "b", "b.rpt\nThis file already exists.", IDYES, "b.rpt"},
           Case{false, OFN_OVERWRITEPROMPT, "b", "b.rpt\nThis file already exists.", IDNO, nullptr},
           Case{false, 0, "b.rpt", nullptr, 0, "b.rpt"},
       }) {
    CAPTURE(std::string(c.name));
    Dialog d(files, c.open, c.flags);
    // The question comes up while IDOK is being handled, so its answer has to be prepared before
    // DoModal.
    if (c.question) DialogScript::answer(c.question, c.answer);
    DialogScript script(kFileDialog);
    script.setText(kName, c.name).press(IDOK);
    // A rejected name leaves the dialog open, and DoModal would not return without this second
    // press. The result IDCANCEL then also proves that IDOK did not end it.
    if (!c.chosen) script.press(IDCANCEL);
    script.queue();
    CHECK(d.DoModal() == (c.chosen ? IDOK : IDCANCEL));
    if (c.chosen) CHECK(d.GetPathName() == files / c.chosen);
    CHECK(DialogScript::failures() == "");
  }
}

// A typed pattern takes the place of the type's patterns and survives a change of folder: with
// "*.txt" the folder "old" shows nothing, until "Reports" is selected and "d.rpt" appears. Folders
// are listed whatever the pattern is.
TEST_CASE("what is shown follows folder, type and pattern") {
  Files files;
  Dialog d(files, true, 0);
  DialogScript(kFileDialog)
      .expect(d.shows("old A.rpt b.rpt "))
      .select(kType, "All Files")
      .expect(d.shows("old A.rpt b.rpt c.txt "))
      .setText(kName, "*.txt")
      .press(IDOK)
      .expect(d.shows("old c.txt "))
      .doubleClick(kList, "old")
      .expect(d.shows(""))
      .select(kType, "Reports")
      .expect(d.shows("d.rpt "))
      .select(fileDialog::kTools, 0)
      .expect(d.shows("old A.rpt b.rpt "))
      .select(kLookIn, files.path + "")
      .expect(d.shows("old A.rpt b.rpt "))
      .expect([&](CDialog&) {
        // Drops what opening and moving about have logged, so the last check sees just the click,
        // which changes the name, and IDOK, which asks OnFileNameOK.
        d.log.clear();
        return true;
      })
      .click(kList, "b.rpt")
      .press(IDOK)
      .queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
  CHECK(d.GetFileName() == "b.rpt");
  CHECK(d.log == "b.rpt ok ");
}

TEST_CASE("a dialog begins where the last one ended, also after a path that was typed") {
  Files files;
  // Both are constructed before either runs, and both name the scratch folder as initialFolder.
  // That the second still opens in "old" shows that the folder where the first ended takes
  // precedence, and that it is looked up no earlier than DoModal.
  Dialog first(files, true, OFN_FILEMUSTEXIST), next(files, true, 0);
  DialogScript(kFileDialog).setText(kName, files / "old/d.rpt").press(IDOK).queue();
  CHECK(first.DoModal() == IDOK);
  DialogScript(kFileDialog).expect(next.shows("d.rpt ")).press(IDCANCEL).queue();
  next.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a pattern as the first name") {
  Files files;
  // Two patterns separated by a semicolon; nothing matches the second, so "c.txt" comes from the
  // first. The log has no entry for the pattern itself, just for the file that the double click
  // selects and confirms.
  Dialog d(files, true, 0, "*.txt;*.none");
  DialogScript(kFileDialog).expect(d.shows("old c.txt ")).doubleClick(kList, "c.txt").queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(d.GetPathName() == files / "c.txt");
  CHECK(d.log == "init folder c.txt ok ");
  CHECK(DialogScript::failures() == "");
}

// A question mark is a wildcard in patterns but may be part of a file's name here. An existing
// "Why?.rpt" has to be taken literally, and in a dialog for saving even "Who?", which does not
// exist yet, becomes "Who?.rpt" and does not filter the list.
TEST_CASE("a file is opened, replaced and made though its name looks like a pattern") {
  Files files;
  writeFile(files / "Why?.rpt", "x");
  for (const bool open : {true, false}) {
    // When opening, the name comes from the double click; when saving, it is given in advance as a
    // full path and merely confirmed.
    Dialog d(files, open, 0, open ? "" : files / "Why?.rpt");
    DialogScript script(kFileDialog);
    script.expect(d.shows("old A.rpt b.rpt Why?.rpt "));
    (open ? script.doubleClick(kList, "Why?.rpt") : script.press(IDOK)).queue();
    CHECK(d.DoModal() == IDOK);
    CHECK(d.GetPathName() == files / "Why?.rpt");
    CHECK(DialogScript::failures() == "");
  }
  Dialog saved(files, false, 0);
  DialogScript(kFileDialog).setText(kName, "Who?").press(IDOK).queue();
  CHECK(saved.DoModal() == IDOK);
  CHECK(saved.GetPathName() == files / "Who?.rpt");
}

TEST_CASE("of files that look alike, the selected one is chosen") {
  Files files;
  // The bytes E8 and E9 are not valid UTF-8 on their own, so the two names may look the same in
  // the list. The choice has to follow the row and not its text.
  for (auto* name : {"caf\xE8.rpt", "caf\xE9.rpt", "~"}) writeFile(files / name, "x");
  std::vector<std::string> chosen;
  // With all files shown the rows are old, ~, A.rpt, b.rpt, c.txt and the two "caf" names,
  // numbered from 0. Rows 1, 5 and 6 are therefore the three files made above.
  for (const int row : {1, 5, 6}) {  // after "old", and after "c.txt"
    Dialog d(files, true, 0);
    DialogScript(kFileDialog).select(kType, "All Files").select(kList, row).press(IDOK).queue();
    CHECK(d.DoModal() == IDOK);
    chosen.push_back(d.GetPathName());
  }
  // Which of the two similar names comes first in the list is left open, so the paths are compared
  // in sorted order.
  std::ranges::sort(chosen);
  CHECK(chosen == std::vector{files / "caf\xE8.rpt", files / "caf\xE9.rpt", files / "~"});
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a file that was renamed in the dialog can be opened at once") {
  Files files;
  // Since the file must exist, going on with the old name "b.rpt" would bring up a question
  // instead of ending the dialog.
  Dialog d(files, true, OFN_FILEMUSTEXIST);
  DialogScript(kFileDialog).click(kList, "b.rpt").keys("{F2}new.rpt{Enter}").press(IDOK).queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(d.GetPathName() == files / "new.rpt");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("folders that have gone meanwhile are left") {
  Files files;
  std::filesystem::create_directories(files / "old/1999/May");
  // The path ends in a slash, so it names a folder to begin in and no file.
  Dialog d(files, true, 0, files / "old/1999/May/");
  DialogScript(kFileDialog)
      .step("lose them", [&](CDialog&) { return std::filesystem::remove_all(files / "old/1999") > 0; })
      .select(kLookIn, files / "old/1999")
      .expect([&](CDialog& dialog) {
        // Selecting a parent that is gone changes nothing: the field still shows "May". Going up
        // then passes over the missing "1999" and arrives in "old", the nearest folder that
        // exists.
        return dialog.GetDlgItem(kLookIn)->GetWindowText() == files / "old/1999/May";
      })
      .select(fileDialog::kTools, 0)  // up
      .expect(d.shows("d.rpt "))
      .press(IDCANCEL)
      .queue();
  CHECK(d.DoModal() == IDCANCEL);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a path that begins in the program's folder leads upwards, too") {
  Files files;
  const std::filesystem::path before = std::filesystem::current_path();
  // The relative name "old/d.rpt" is resolved against the current folder, which belongs to the
  // whole process and is therefore put back at the end.
  std::filesystem::current_path(files.path);
  Dialog d(files, false, OFN_PATHMUSTEXIST, "old/d.rpt");
  // One step up from "old" keeps the name "d.rpt", so the result lies directly in the scratch
  // folder.
  DialogScript(kFileDialog).select(fileDialog::kTools, 0).press(IDOK).queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(d.GetPathName() == files / "d.rpt");
  CHECK(DialogScript::failures() == "");
  std::filesystem::current_path(before);
}

// The second tool makes a folder and begins to edit its name, so the keys go there at once.
// Renaming "new" to "old" collides with an existing folder; the message is answered and the name
// "new" stays.
TEST_CASE("a new folder is named at once") {
  Files files;
  Dialog d(files, false, 0);
  DialogScript::answer("This name cannot be used.", IDOK);
  DialogScript(kFileDialog)
      .select(fileDialog::kTools, 1)
      .keys("new{Enter}{F2}old{Enter}")  // which is taken
      .expect(d.shows("new old A.rpt b.rpt "))
      .doubleClick(kList, "new")
      .setText(kName, "x")
      .press(IDOK)
      .queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(d.GetPathName() == files / "new/x.rpt");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("controls of the program's own, and its say in the choice") {
  Files files;
  struct Sql : Dialog {
    using Dialog::Dialog;
    intptr_t OnMessage(const Msg& m) override {
      // The button of the test's own template ends the dialog with its own number, which DoModal
      // then returns in place of IDOK or IDCANCEL.
      if (m.key() != command(kSqlTable)) return Dialog::OnMessage(m);
      EndDialog(1001);
      return 0;
    }
  };
  auto placeOf = [](CDialog& d, uint16_t id) {
    return d.GetDlgItem(id)->GetWindowRect();
  };
  // First case: template 102 goes below the standard controls. As the choice is refused, IDOK
  // leaves the dialog open for the press on the template's button.
  Sql below(files, true, 0);
  below.templateOfOwn = 102;
  below.refuse = true;
  DialogScript(kFileDialog)
      .expect([&](CDialog& d) { return placeOf(d, kSqlTable).top >= placeOf(d, kType).bottom; })
      .setText(kName, "b.rpt")
      .press(IDOK)  // refused
      .press(kSqlTable)
      .queue();
  CHECK(below.DoModal() == 1001);
  Dialog around(files, true, 0);
  // Second case: this template has its bar to the left of the list, so its controls surround the
  // standard ones.
  around.templateOfOwn = filePlaces::kTemplate;
  DialogScript(kFileDialog)
      .expect([&](CDialog& d) { return placeOf(d, filePlaces::kBar).right <= placeOf(d, kList).left; })
      .setText(kName, "b.rpt")
      .press(IDOK)
      .queue();
  CHECK(around.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a folder") {
  Files files;
  // With "" nothing is clicked and IDOK chooses the folder shown; otherwise the clicked folder is
  // chosen, and its path ends in a slash.
  for (auto* chosen : {"", "old"}) {
    CFolderDialog d(files.path);
    DialogScript script(kFolderDialog);
    if (*chosen) script.click(kList, chosen);
    script.press(IDOK).queue();
    CHECK(d.DoModal() == IDOK);
    CHECK(d.GetPathName() == files / chosen + (*chosen ? "/" : ""));
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("several files at once") {
  using Names = std::vector<std::string>;
  Files files;
  writeFile(files / "a \"b\".rpt", "x");
  struct Case {
    Names selected;
    const char* typed;  // over the names of the selected ones
    Names chosen;       // none: the dialog stays open
  };
  // Several typed names are put in quotation marks, with any number of blanks between them. One
  // missing file rejects the whole list: "b.rpt" exists, yet no path is chosen because "none.rpt"
  // does not.
  const Case cases[] = {
      {{"A.rpt", "b.rpt"}, nullptr, {"A.rpt", "b.rpt"}},
      {{"a \"b\".rpt", "b.rpt"}, nullptr, {"a \"b\".rpt", "b.rpt"}},
      {{"b.rpt"}, nullptr, {"b.rpt"}},
      {{}, "\"b.rpt\"  \"c.txt\"", {"b.rpt", "c.txt"}},
      {{"A.rpt"}, "\"b.rpt\" \"none.rpt\"", {}},
  };
  for (const Case& c : cases) {
    Dialog dialog(files, true, OFN_ALLOWMULTISELECT | OFN_FILEMUSTEXIST);
    if (c.chosen.empty()) DialogScript::answer("none.rpt\nFile not found.", IDOK);
    DialogScript script(kFileDialog);
    // MK_CONTROL adds to the selection; plain clicks would leave just the last file selected.
    for (const std::string& name : c.selected) script.click(kList, name, MK_CONTROL);
    if (c.typed) script.setText(kName, c.typed);
    script.press(IDOK);
    if (c.chosen.empty()) script.press(IDCANCEL);
    script.queue();
    CHECK(dialog.DoModal() == (c.chosen.empty() ? IDCANCEL : IDOK));
    CHECK(DialogScript::failures() == "");
    Names chosen = c.chosen;
    for (std::string& name : chosen) name = files / name;
    CHECK(dialog.GetPathNames() == chosen);
  }
}

// Typed names are kept without a folder and joined to the one that is shown, so after the change
// "a.db" means "old/a.db". GetPathName gives the first of them while the dialog is still open.
TEST_CASE("several names that were typed go along into another folder") {
  Files files;
  Dialog dialog(files, true, OFN_ALLOWMULTISELECT);
  DialogScript(kFileDialog)
      .setText(kName, "\"a.db\" \"b.db\"")
      .doubleClick(kList, "old")
      .expect([&](CDialog&) { return dialog.GetPathName() == files / "old/a.db"; })
      .press(IDCANCEL)
      .queue();
  dialog.DoModal();
  CHECK(DialogScript::failures() == "");
}
