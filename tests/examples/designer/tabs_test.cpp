// The designer's tabs: the main report, subreports and the preview.
#include "client/Section.h"
#include "client/Sections.h"
#include "client/SubreportObject.h"
#include "client/TextObject.h"
#include "designer_user.h"
#include "dialogs/export.h"
#include "dialogs/layout-options.h"
#include "dialogs/page-setup.h"
#include "dialogs/parameters.h"
#include "dialogs/print.h"
#include "output/print/viewed.h"
#include "report/document/report_document.h"
#include "support/hosted_report.h"
#include "text_ids.h"
#include "varied_report.h"

using namespace vr;

// The words on the page that the preview shows now. Some tests wait for this to be other than "",
// which tells them that a page has been read.
static std::string previewOf(DesignWindow& window) {
  const CWnd* const views = window.GetDlgItem(DesignWindow::kViews);
  return wordsOn(views->item<client::PagePane>(ReportViews::kPages)->GetPage().sections);
}

// The main report and the preview make two tabs; an open subreport adds a third.
static int tabsOf(DesignWindow& window) {
  return window.GetDlgItem(DesignWindow::kViews)->item<CTabCtrl>(TabbedViews::kTabs)->GetItemCount();
}

// A step that checks the page at the moment it runs and does not wait for the words. They are
// copied into it because it runs long after this call has returned; the window is only referred to
// and must outlive the steps.
static std::function<bool(CDialog&)> shows(DesignWindow& window, std::string words) {
  return doing([&window, words] { CHECK(previewOf(window) == words); });
}

TEST_CASE("The preview follows the report") {
  const TestFolder folder;
  DesignWindow window;
  // Set by the first step and changed by later ones, so it lives outside them.
  client::TextObject text;
  // The preview is left and entered twice with another text. "Last" is a plain change. "List" is
  // printed first, so the report has already been read for the printer when the preview is chosen,
  // and the preview must still notice that its own pages are old. There is no surface while pages
  // are shown.
  sit(window,
      steps()
          .step("text", doing([&] { text = window.report().Sections()["RH"].AddTextObject("First", 0, 0); }))
          .step("preview", chooseInMenu("View|Preview"))
          .step("look", looksRight("designer-preview"))
          .step("first", shows(window, "First"))
          .expect([&](CDialog&) { return !window.surface(); })
          .step("back", doing([&] { window.showMainReport(); }))
          .step("change", doing([&] { text.SetText("Last"); }))
          .step("preview", chooseInMenu("View|Preview"))
          .step("last", shows(window, "Last"))
          .step("back", doing([&] { window.showMainReport(); }))
          .step("change", doing([&] { text.SetText("List"); }))
          .step("print", printAll(folder / "last.pdf"))
          .step("preview", chooseInMenu("View|Preview"))
          .step("printed", shows(window, "List"))
          .step("leave", leave()));
}

TEST_CASE("The page is set up where the pages are shown, and they follow") {
  DesignWindow window;
  const auto left = [&window] {
    const CWnd* const views = window.GetDlgItem(DesignWindow::kViews);
    return views->item<client::PagePane>(ReportViews::kPages)->GetPage().leftMargin;
  };
  // Read just before the dialog opens. Afterwards the margin must have grown by more than 1440
  // twips, which is one inch, with the pages still in view.
  int32_t before = 0;
  sit(window, steps()
                  .step("text", doing([&] { window.report().Sections()["RH"].AddTextObject("First", 0, 0); }))
                  .step("preview", chooseInMenu("View|Preview"))
                  .step("set up",
                        [&](CDialog& d) {
                          before = left();
                          // The script is queued before the menu command, since the command does
                          // not return until its dialog is closed.
                          DialogScript(pageSetupDialog::kTemplate)
                              .setText(pageSetupDialog::kLeft, "2")
                              .press(IDOK)
                              .queue();
                          // chooseInMenu only makes a step; calling it with the dialog carries it
                          // out at once, and its result becomes the result of this step.
                          return chooseInMenu("File|Page Setup...")(d);
                        })
                  .expect([&](CDialog&) { return !window.surface() && left() > before + 1440; })
                  .step("leave", leave()));
}

TEST_CASE("No other report takes the place of one while its preview reads") {
  const TestFolder folder;
  saveVariedReport(folder.path);
  DesignWindow window(folder / "varied.rpt");
  sit(window,
      steps()
          .step("preview", doing([&] {
                  // Without saved data the preview has to read the records, and it is during this
                  // reading that the posted command arrives.
                  window.report().DiscardSavedData();
                  // Posted, not sent: a sent command would replace the report before the preview
                  // had begun.
                  window.PostMessage(WM_COMMAND, kFirstCommand);  // File, New
                  window.switchPreview();
                }))
          .expect([&](CDialog&) { return previewOf(window) != "" && window.file().title() == "varied.rpt"; })
          .step("leave", closeWindow));
}

TEST_CASE("While a report prints, no other takes its place, and its preview waits") {
  // The loop below looks the command up by its menu text, passing over numbers that have no
  // command, so the test holds when commands are renumbered.
  uint16_t preview = kFirstCommand;
  while (!commandOf(preview) || commandOf(preview)->text != std::string_view("&Preview")) ++preview;
  const TestFolder folder;
  // The printed file is looked for in this home at the end of the test.
  const OwnHome home(folder.path);
  saveVariedReport(folder.path);
  DesignWindow window(folder / "varied.rpt");
  sit(window, steps()
                  .step("print", doing([&] {
                          // Printing must read the records anew, which leaves time for the two
                          // commands posted below. They wait in the queue until the printing
                          // handles messages.
                          window.report().DiscardSavedData();
                          window.PostMessage(WM_COMMAND, kFirstCommand);  // File, New
                          window.PostMessage(WM_COMMAND, preview);
                          // Answers the message that the posted Preview command brings up, so it
                          // has to be queued before the printing starts.
                          DialogScript::answer("The preview can be shown when the report has been printed",
                                               IDOK);
                          // The printing itself must succeed in spite of both commands. Afterwards
                          // the design is still shown, with the same report.
                          CHECK(window.run([&] { window.report().PrintOut(false); }));
                        }))
                  .expect([&](CDialog&) { return window.surface() && window.file().title() == "varied.rpt"; })
                  .step("leave", closeWindow));
  // Lines in the PDF show that the report was really printed to its end.
  CHECK(!linesOfPdf(home.printed("varied.rpt")).empty());
}

TEST_CASE("Who saves on closing while the preview reads is told to wait, and goes on") {
  const TestFolder folder;
  saveVariedReport(folder.path);
  DesignWindow window(folder / "varied.rpt");
  sit(window, steps()
                  .step("preview", doing([&] {
                          // The new title makes the report a changed one, so that closing asks
                          // whether to save.
                          window.report().setReportTitle("Changed");
                          window.report().DiscardSavedData();
                          // Two messages follow each other: the question, answered with Yes, and
                          // then the notice that saving has to wait. Both answers are queued
                          // before anything can ask.
                          DialogScript::answer("Save the changes", IDYES);
                          DialogScript::answer("varied.rpt can be saved when", IDOK);
                          // The close waits in the queue until the preview reads. In the end the
                          // window is still open, the pages are there and the report still counts
                          // as changed, because nothing was saved.
                          window.PostMessage(WM_CLOSE);
                          window.switchPreview();
                        }))
                  .expect([&](CDialog&) { return previewOf(window) != "" && window.file().isChanged(); })
                  .step("leave", leave()));
}

TEST_CASE("Who cancels the question for a parameter's value is asked again") {
  using enum parameterDialog::Id;
  DesignWindow window;
  // Makes a step that queues its scripts in the order in which the dialogs will come up, and then
  // chooses the command. Everything is captured by value, as the step runs after the arguments are
  // gone.
  const auto choose = [](std::string command, std::vector<DialogScript> dialogs) {
    return [=](CDialog& d) {
      // Copied from the captured list, which is constant within the step.
      for (DialogScript dialog : dialogs) dialog.queue();
      return chooseInMenu(command)(d);
    };
  };
  const TestFolder folder;
  const DialogScript toSheet =
      DialogScript(exportDialog::kTemplate).select(exportDialog::kFormat, "Spreadsheet (XLSX)").press(IDOK);
  const DialogScript toFile =
      DialogScript(kFileDialog).setText(CFileDialog::kName, folder / "pages.xlsx").press(IDOK);
  const DialogScript toPdf =
      DialogScript(kFileDialog).setText(CFileDialog::kName, folder / "pages.pdf").press(IDOK);
  // Cancels the question for the values. It is the last script for the export and the print, as
  // the question comes after the dialogs for format, printer and file.
  const DialogScript cancel = DialogScript(enterValuesDialog::kTemplate).press(IDCANCEL);
  // A cancelled question must not count as answered, whether it came from export, print or
  // preview: each next command asks again, until "Answered" is entered and shown on the page. A
  // second parameter then makes the preview ask once more, and cancelling that twice must bring
  // the question twice. A script that no dialog used up would show that a question was missing.
  sit(window,
      steps()
          .step("parameter",
                choose("Insert|Parameter", {DialogScript(kTemplate).setText(kName, "Title").press(IDOK)}))
          .step("show it", doing([&] { window.report().Sections()["RH"].AddFieldObject("{?Title}", 0, 0); }))
          .step("export", choose("File|Export...", {toSheet, toFile, cancel}))
          .step("print",
                choose("File|Print...", {DialogScript(printDialog::kTemplate).press(IDOK), toPdf, cancel}))
          .step("preview", choose("View|Preview", {cancel}))
          .step("again", choose("View|Preview", {DialogScript(enterValuesDialog::kTemplate)
                                                     .setText(enterValuesDialog::kDiscrete, "Answered")
                                                     .press(IDOK)}))
          .step("pages", shows(window, "Answered"))
          .step("back", doing([&] { window.showMainReport(); }))
          .step("another parameter",
                choose("Insert|Parameter", {DialogScript(kTemplate).setText(kName, "Place").press(IDOK)}))
          .step("show it too",
                doing([&] { window.report().Sections()["RH"].AddFieldObject("{?Place}", 3000, 0); }))
          .step("preview", choose("View|Preview", {cancel}))
          .step("again", choose("View|Preview", {cancel}))
          .step("leave", leave()));
}

// What the report is called stands on the way back from the pages of a group.
TEST_CASE("The pages of a report without a title have a name") {
  DesignWindow window;
  sit(window, steps()
                  .step("text", doing([&] { window.report().Sections()["RH"].AddTextObject("First", 0, 0); }))
                  .step("preview", chooseInMenu("View|Preview"))
                  .expect([](CDialog& d) {
                    // The mask asks for the caption alone. These are the tabs within the preview,
                    // where the first stands for the whole report, and not the window's own tabs.
                    TCITEM tab{TCIF_TEXT};
                    return d.item<CTabCtrl>(ReportViews::kTabs)->GetItem(0, tab) && tab.text == "Untitled";
                  })
                  .step("leave", leave()));
}

TEST_CASE("Fields that the user has closed come back by the menu, and only then") {
  DesignWindow window;
  // Makes an expectation. `shown` is copied, because the argument is gone by the time the step
  // runs.
  const auto areShown = [&](bool shown) {
    return [&, shown](CDialog& d) {
      return window.IsBarVisible(*d.GetDlgItem(DesignWindow::kFields)) == shown;
    };
  };
  // The preview hides the fields in either case, so what matters is the way back. Closed before,
  // they stay closed; opened by the menu, they are hidden with the pages and return with the
  // design.
  sit(window, steps()
                  .step("close them", doing([&] {
                          window.ShowControlBar(*window.GetDlgItem(DesignWindow::kFields), false);
                        }))
                  .step("preview", chooseInMenu("View|Preview"))
                  .step("and back", chooseInMenu("View|Preview"))
                  .expect(areShown(false))
                  .step("open them", chooseInMenu("View|Fields"))
                  .expect(areShown(true))
                  .step("preview", chooseInMenu("View|Preview"))
                  .expect(areShown(false))
                  .step("and back", chooseInMenu("View|Preview"))
                  .expect(areShown(true))
                  .step("leave", closeWindow));
}

TEST_CASE("Fields are shown as the options say, also when the designer is opened again") {
  // Sets the option through the dialog, as a user would. The inner script fills the page, the
  // outer one presses OK, and both are queued before the menu opens the dialog.
  const auto choose = [](bool shown) {
    return [=](CDialog& d) {
      DialogScript(textId::defaultSettings)
          .step(
              "page",
              onPage(
                  DialogScript(layoutOptionsPage::kTemplate).check(layoutOptionsPage::kShowFieldView, shown)))
          .press(IDOK)
          .queue();
      return chooseInMenu("File|Options...")(d);
    };
  };
  for (const bool shown : {false, true}) {
    // The dialog passed to a step is the window itself, so the same expectation serves both
    // windows.
    const auto areShown = [=](CDialog& d) {
      return dynamic_cast<DesignWindow&>(d).showsFields() == shown;
    };
    // Both windows exist before the option is chosen, but `next` is only opened after the first
    // has been left. It must therefore read the option when it opens, not when it is constructed.
    DesignWindow window, next;
    sit(window, steps().step("choose", choose(shown)).expect(areShown).step("leave", leave()));
    sit(next, steps().expect(areShown).step("close", closeWindow));
  }
}

TEST_CASE("A subreport has a tab of its own until it is deleted") {
  DesignWindow window;
  // Kept outside the steps: it is inserted by the first, renamed by a later one and deleted at the
  // end.
  client::SubreportObject subreport;
  sit(window,
      steps()
          .step("insert", doing([&] {
                  subreport = window.report().Sections()["RH"].AddSubreportObject("Best", 0, 0);
                  window.openSubreport(subreport);
                  // Opening it again must go to the tab that is there already: main report,
                  // preview and one subreport make 3.
                  window.openSubreport(subreport);
                }))
          .expect([&](CDialog&) { return tabsOf(window) == 3; })
          .expect([&](CDialog&) { return bool(window.report().Parent()); })
          .expect([](CDialog& d) {  // It can hold no other one.
            // Choosing gives false for a command that cannot be chosen, which is what is wanted of
            // both here.
            return !chooseInMenu("Insert|Subreport")(d) && !chooseInMenu("Insert|Hyperlink")(d);
          })
          .step("rename", doing([&] { subreport.setSubreportName("Better"); }))
          .step("look", looksRight("designer-subreport"))
          .step("preview", chooseInMenu("View|Preview"))
          .expect([&](CDialog&) { return !window.surface(); })
          .keys("{Ctrl+F2}")
          .expect([&](CDialog&) { return bool(window.report().Parent()); })
          .step("delete", doing([&] { window.file().report().Sections()["RH"].DeleteObject(subreport); }))
          .expect([&](CDialog&) { return tabsOf(window) == 2 && !window.report().Parent(); })
          .step("leave", leave()));
}

TEST_CASE("A subreport that is imported again opens as it is now") {
  const TestFolder folder;
  const std::string path = folder / "lines.rpt";
  // The file on disk is the only place with the text "New", so finding it later proves that the
  // file was read.
  const client::Report file = client::Application::create().NewReport();
  file.Sections()["RH"].AddTextObject("New", 0, 0);
  file.Save(path);
  DesignWindow window;
  client::SubreportObject subreport;
  sit(window, steps()
                  .step("insert", doing([&] {
                          subreport = window.report().Sections()["RH"].AddSubreportObject("Lines", 0, 0);
                          // Makes the empty subreport look as if it had been imported from that
                          // file, which is all that reimporting goes by here.
                          documentOf(subreport.OpenSubreport().get()).importInfo.path = path;
                          // Opens a tab with the old contents, then returns to the main report,
                          // where the subreport has to be selected for the menu command.
                          // Reimporting asks whether it may close that tab; after Yes the count
                          // falls from 3 to 2, and opening the subreport again shows the text from
                          // the file.
                          window.openSubreport(subreport);
                          window.showMainReport();
                          window.surface()->selection.set({subreport.as<client::ReportObject>()});
                        }))
                  .expect([&](CDialog&) { return tabsOf(window) == 3; })
                  .step("agree", doing([] { DialogScript::answer("close", IDYES); }))
                  .step("reimport", chooseInMenu("Format|Subreport|Reimport"))
                  .expect([&](CDialog&) { return tabsOf(window) == 2; })
                  .step("open", doing([&] { window.openSubreport(subreport); }))
                  .expect([&](CDialog&) { return window.surface()->find("New") && window.report().Parent(); })
                  .step("leave", leave()));
}
