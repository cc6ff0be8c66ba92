// The designer's files.
#include <filesystem>

#include "client/Section.h"
#include "client/Sections.h"
#include "designer_user.h"
#include "dialogs/print.h"
#include "report/document/report_document.h"
#include "support/accidents.h"

using namespace vr;

// Asks the window for its report each time the step runs, because opening or making another report
// replaces it. The title is copied, the window is not and has to outlive the script.
static std::function<bool(CDialog&)> isNamed(DesignWindow& window, std::string title) {
  return [&window, title](CDialog&) {
    return window.report().ReportTitle() == title;
  };
}

TEST_CASE("A report is saved under a name, and opens again") {
  const TestFolder folder;
  const std::string path = folder / "orders.rpt";
  DesignWindow window;
  const auto isCalled = [](const char* title) {
    return [title](CDialog& d) {
      // The title bar is brought up to date in idle time, so the dialog is given some before its
      // text is read.
      d.SendMessage(WM_KICKIDLE);
      return d.GetWindowText() == title;
    };
  };
  // The first Save asks for a name, the second must not, and no file dialog is scripted for it.
  // Another report is put into the window before the file is opened, so that "Größe 2" can only
  // have come from the disk.
  sit(window, steps()
                  .expect(isCalled("Untitled - Designer"))
                  .step("look", looksRight("designer-empty"))
                  .step("change", setTitle(window, "Größe"))
                  .expect(isCalled("*Untitled - Designer"))
                  .step("save", chooseFile("File|Save", path))
                  .expect(isCalled("orders.rpt - Designer"))
                  .expect([&](CDialog&) { return !window.file().isChanged(); })
                  .step("change again", setTitle(window, "Größe 2"))
                  .step("save in place", chooseInMenu("File|Save"))
                  .step("another one", doing([&] { window.open(window.newFile()); }))
                  .step("open", chooseFile("File|Open", path))
                  .expect([&](CDialog&) { return window.report().ReportTitle() == "Größe 2"; })
                  .step("close", closeWindow));
}

TEST_CASE(
    "Who prints into a file is asked where, beginning where the last file was, and keeps what is there") {
  const TestFolder folder;
  const std::string path = folder / "monthly.rpt", pdf = folder / "monthly.pdf";
  DesignWindow window;
  // Two dialogs follow one command, first that for printing and then that for the file, and they
  // are queued in this order. The proposed name is accepted as it stands, so the file lands in the
  // folder where the dialog began.
  const auto print = [](const char* proposed) {
    return [=](CDialog& d) {
      DialogScript(printDialog::kTemplate).press(IDOK).queue();
      DialogScript(kFileDialog)
          .expect([=](CDialog& f) { return f.GetDlgItem(CFileDialog::kName)->GetWindowText() == proposed; })
          .press(IDOK)
          .queue();
      return chooseInMenu("File|Print...")(d);
    };
  };
  sit(window, steps()
                  .step("work", doing([&] { window.report().Sections()["RH"].AddTextObject("Work", 0, 0); }))
                  .step("save", chooseFile("File|Save", path))
                  .step("print", print("monthly.pdf"))
                  .expect([&](CDialog&) {
                    // Reading the text back shows that the file holds the report's page and was
                    // not merely created.
                    return linesOfPdf(pdf) == std::vector<std::vector<std::string>>{{"Work"}};
                  })
                  .step("no other file",
                        doing([] { DialogScript::answer("monthly.pdf\nThis file already exists.", IDNO); }))
                  .step("print again",
                        [&](CDialog& d) {
                          DialogScript(printDialog::kTemplate).press(IDOK).queue();
                          DialogScript(kFileDialog).press(IDOK).press(IDCANCEL).queue();
                          return chooseInMenu("File|Print...")(d);
                        })
                  .step("name", setTitle(window, "May 1/2"))
                  .step("print", print("May 1_2.pdf"))
                  .expect([&](CDialog&) { return fileExists(folder / "May 1_2.pdf"); })
                  .step("leave", leave()));
}

TEST_CASE("A new report is saved under its title, as far as a file can have that name") {
  DesignWindow window;
  DialogScript script = steps();
  // Spelling out the first pair gives the list its type, and the others follow it. The last title
  // shows two rules: the slash becomes an underscore while the colon stays, and ".5" is not taken
  // for an extension, so ".rpt" is added after it.
  for (const auto& [title, file] :
       {std::pair("", "Untitled.rpt"), {"Größe", "Größe.rpt"}, {"May 1/2: v1.5", "May 1_2: v1.5.rpt"}})
    script.step("name", setTitle(window, title)).step(file, [file = std::string(file)](CDialog& d) {
      // The dialog is cancelled each time, so the report stays without a file and the next title
      // is proposed afresh.
      DialogScript(kFileDialog)
          .expect([=](CDialog& f) { return f.GetDlgItem(CFileDialog::kName)->GetWindowText() == file; })
          .press(IDCANCEL)
          .queue();
      return chooseInMenu("File|Save")(d);
    });
  sit(window, script.step("leave", leave()));
}

TEST_CASE("Closing a changed report asks") {
  const TestFolder folder;
  const std::string path = folder / "kept.rpt";
  DesignWindow window;
  // Closes the window and gives the question the chosen answer. Cancel has to leave the window
  // open with its report, so the script can go on after it.
  const auto close = [](int answer) {
    return [answer](CDialog& d) {
      DialogScript::answer("Save the changes to Untitled?", answer);
      return closeWindow(d);
    };
  };
  sit(window, steps()
                  .step("change", setTitle(window, "Kept"))
                  .step("stay", close(IDCANCEL))
                  .expect([&](CDialog&) { return window.report().ReportTitle() == "Kept"; })
                  .step("save", [&](CDialog& d) {
                    // Yes on a report without a file leads on to the file dialog, which therefore
                    // needs its script before the window is closed. The window then closes by
                    // itself, so no step for leaving follows.
                    DialogScript(kFileDialog).setText(CFileDialog::kName, path).press(IDOK).queue();
                    return close(IDYES)(d);
                  }));
  // Checked after sit(), when the window is gone: closing must not go ahead without having written
  // the file.
  CHECK(std::filesystem::exists(path));
}

TEST_CASE("What cannot be opened or saved is told, and the work in the window is still there") {
  const TestFolder folder;
  writeFile(folder / "damaged.rpt", "this is no report");
  DesignWindow window;
  sit(window, steps()
                  .step("change", setTitle(window, "Work"))
                  .step("open",
                        [&](CDialog& d) {
                          DialogScript::answer("damaged.rpt cannot be opened. ", IDOK);
                          return chooseFile("File|Open", folder / "damaged.rpt")(d);
                        })
                  .step("save",
                        [&](CDialog& d) {
                          // Has to live until chooseFile has done its work, since the disk is full
                          // only as long as the object exists.
                          const FullDisk full(0);
                          DialogScript::answer("work.rpt cannot be saved. Disk full.", IDOK);
                          return chooseFile("File|Save", folder / "work.rpt")(d);
                        })
                  .expect([&](CDialog&) { return window.report().ReportTitle() == "Work"; })
                  .expect([&](CDialog&) { return window.file().isChanged() && window.file().path().empty(); })
                  .step("leave", leave()));
  CHECK(!std::filesystem::exists(folder / "work.rpt"));
}

TEST_CASE("New asks for the report in the window before it makes another one") {
  const TestFolder folder;
  DesignWindow window;
  // This report has no title, which is how the end of the script tells it from "Work".
  window.newFile()->report().Save(folder / "other.rpt");
  const std::string question = "Save the changes to Untitled?";
  sit(window, steps()
                  .step("change", setTitle(window, "Work"))
                  .step("stay",
                        [&](CDialog& d) {
                          DialogScript::answer(question, IDCANCEL);
                          return chooseInMenu("File|New")(d);
                        })
                  .step("fail to save",
                        [&](CDialog& d) {
                          // Yes asks for a file name first, which chooseFile gives although the
                          // command is New. As the save then fails, New has to be given up too, or
                          // the only copy of the work would be lost.
                          const FullDisk full(0);
                          DialogScript::answer(question, IDYES);
                          DialogScript::answer("work.rpt cannot be saved. Disk full.", IDOK);
                          return chooseFile("File|New", folder / "work.rpt")(d);
                        })
                  .expect(isNamed(window, "Work"))
                  .step("go on",
                        [&](CDialog& d) {
                          // Only No lets the report go unsaved. The empty title expected next
                          // shows that the other report has taken its place.
                          DialogScript::answer(question, IDNO);
                          return startFrom(folder / "other.rpt")(d);
                        })
                  .expect(isNamed(window, ""))
                  .step("leave", leave()));
}

TEST_CASE("The open file opens again, and can be saved; if it is damaged, the window keeps the report") {
  const TestFolder folder;
  const std::string path = folder / "orders.rpt";
  DesignWindow().newFile()->report().Save(path);
  // The extra "./" makes the window's path differ in its letters from the one opened later, though
  // both mean the same file.
  DesignWindow window(folder / "./orders.rpt");
  DialogScript script = steps();
  // Appends steps to the script that open the file, change the title and save in place. No
  // question is answered, so a Save that took the file for one changed by someone else would fail
  // here.
  const auto opensToEdit = [&](const char* title) {
    script.step("open", chooseFile("File|Open", path))
        .step("change", setTitle(window, title))
        .step("save", chooseInMenu("File|Save"))
        .expect([&](CDialog&) { return !window.file().isChanged(); });
  };
  opensToEdit("Under another spelling");
  // From here on the window belongs to copy.rpt, so opening orders.rpt again is a change of file
  // and not a return to the open one.
  script.step("save as", chooseFile("File|Save As", folder / "copy.rpt"));
  opensToEdit("After it was saved as a copy");
  script
      .step("damage",
            [&](CDialog& d) {
              // The damaged file is written under another name and then renamed onto the report's.
              // That puts a different file in its place, rather than changing the bytes of the one
              // the window has opened.
              writeFile(folder / "damaged", "this is no report");
              std::filesystem::rename(folder / "damaged", path);
              DialogScript::answer("orders.rpt cannot be opened. The file is damaged, or no report.", IDOK);
              return chooseFile("File|Open", path)(d);
            })
      .expect(isNamed(window, "After it was saved as a copy"))
      .step("mend",
            [](CDialog& d) {
              // The Save notices that the file is no longer the one that was opened. Yes writes
              // the report from the window over the damaged file, and opening it once more proves
              // it sound.
              DialogScript::answer("orders.rpt has been changed by someone else", IDYES);
              return chooseInMenu("File|Save")(d);
            })
      .step("open", chooseFile("File|Open", path))
      .expect(isNamed(window, "After it was saved as a copy"))
      .step("close", closeWindow);
  sit(window, script);
}

TEST_CASE("Save As begins in the folder of the report, also when that was opened by its name alone") {
  const TestFolder folder, elsewhere;
  // The home folder is set to an empty one. If Save As began there, no file would be in the way
  // and the question about the existing file would not come up.
  const OwnHome home(elsewhere.path);
  const std::string path = folder / "orders.rpt";
  DesignWindow().newFile()->report().Save(path);
  // The current folder belongs to the whole process. It is restored at the end, before the test's
  // folder goes, so that later tests do not start in a removed one.
  const std::filesystem::path before = std::filesystem::current_path();
  std::filesystem::current_path(folder.path);
  DesignWindow window("orders.rpt");
  sit(window, steps()
                  .step("change", setTitle(window, "Changed"))
                  .step("save as",
                        [](CDialog& d) {
                          // This question proves where the dialog began: the name is accepted
                          // unchanged, and orders.rpt exists only in the report's folder.
                          DialogScript::answer("orders.rpt\nThis file already exists.", IDYES);
                          DialogScript(kFileDialog).press(IDOK).queue();
                          return chooseInMenu("File|Save As")(d);
                        })
                  .step("open", chooseFile("File|Open", path))
                  .expect(isNamed(window, "Changed"))
                  .step("close", closeWindow));
  std::filesystem::current_path(before);
}

TEST_CASE("A report stays in the format that was chosen for it") {
  const TestFolder folder;
  const std::string path = folder / "older.rpt";
  DesignWindow window;
  // Picks a row in the dialog's list of types, counted from 0: here 1 gives version 7 and 0 the
  // present one. The name is set after the type.
  const auto saveAs = [](std::string name, int format) {
    return [=](CDialog& d) {
      DialogScript(kFileDialog)
          .select(CFileDialog::kType, format)
          .setText(CFileDialog::kName, name)
          .press(IDOK)
          .queue();
      return chooseInMenu("File|Save As")(d);
    };
  };
  // Opens the stored file in a document of its own, so the version comes from the disk and not
  // from the window. OpenDocumentFile gives zero when it succeeds, hence the negation. A file that
  // cannot be opened fails the expectation.
  const auto isStoredAs = [](std::string name, FileVersion version) {
    return [=](CDialog&) {
      const auto stored = makeKept<RDReportDocument>();
      return !stored->OpenDocumentFile(name, QMDoc::OpenToRead) && stored->fileVersion == version;
    };
  };
  // The format chosen once has to hold for a later Save in place and for a Save As in which the
  // script picks no type. It changes only when another type is picked, and the Save after that has
  // to keep the new one.
  sit(window, steps()
                  .step("version 7", saveAs(path, 1))
                  .step("change", setTitle(window, "Older"))
                  .step("save", chooseInMenu("File|Save"))
                  .expect(isStoredAs(path, kOlderFileVersion))
                  .step("save as", chooseFile("File|Save As", folder / "copy.rpt"))
                  .expect(isStoredAs(folder / "copy.rpt", kOlderFileVersion))
                  .step("present version", saveAs(folder / "present.rpt", 0))
                  .step("save", chooseInMenu("File|Save"))
                  .expect(isStoredAs(folder / "present.rpt", kCurrentFileVersion))
                  .step("close", closeWindow));
}
