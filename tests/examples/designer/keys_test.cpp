// Keys mean what has the keyboard: the report, the tree of fields, or a box.
#include "client/FormulaFieldDefinition.h"
#include "client/FormulaFieldDefinitions.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"
#include "client/TextObject.h"
#include "designer/looks.h"
#include "designer_user.h"
#include "framework/options/options_store.h"
#include "platform/com/font.h"
#include "platform/window/standard_dialogs.h"

using namespace vr;

namespace {

// A report with a selected text, and a formula that nothing uses.
struct SelectedText {
  // The window stands before the text, so the text's reference is released first when the struct
  // is destroyed.
  DesignWindow window;
  client::TextObject text;

  // Nothing happens to the report here: the step runs only when the script does. Until then the
  // text is empty, so tests have to read it inside their steps. The step also holds this, so the
  // struct has to stay where it is until the script has ended.
  DialogScript begin() {
    return steps().step("begin", doing([this] {
                          const client::Report report = window.report();
                          report.FormulaFields().Add("Next", "1 + 1");
                          text = report.Sections()["RH"].AddTextObject("Title", 0, 0);
                          window.surface()->selection.set({text.as<client::ReportObject>()});
                          window.SendMessage(WM_KICKIDLE);
                        }));
  }
  // The count is taken from the window's file rather than from the surface, which lets the same
  // check serve while the preview is shown.
  int32_t objectsIn(const char* section) {
    return window.file().report().Sections()[section].ReportObjects().Count();
  }
  // The title is the only object that begin() puts into RH, so a count of one means that it has
  // survived the keys.
  std::function<bool(CDialog&)> hasText() {
    return [this](CDialog&) {
      return objectsIn("RH") == 1;
    };
  }
};

}  // namespace

// The same key is tried with the keyboard in two places. In the tree, Ctrl+X leaves the formula
// and Delete removes it, while the text on the report stays; Ctrl+Z brings the formula back. Once
// the surface has the focus, Delete takes the text.
TEST_CASE("Del in the tree deletes the chosen field, not what is selected on the report") {
  SelectedText report;
  // The count is captured by value, since the check runs long after this call has returned.
  const auto formulas = [&](int32_t count) {
    return [&report, count](CDialog&) {
      return report.window.report().FormulaFields().Count() == count;
    };
  };
  sit(report.window, report.begin()
                         .step("choose", doing([&] {
                                 auto& tree = *report.window.item<FieldTree>(DesignWindow::kFields);
                                 // The formulas are the second branch at the root. Their branch
                                 // holds just the one formula from begin(), so its first child is
                                 // the one to delete.
                                 const HTREEITEM kind = tree.GetNextSiblingItem(tree.GetRootItem());
                                 tree.Expand(kind, TVE_EXPAND);
                                 tree.SelectItem(tree.GetChildItem(kind));
                                 Surface& surface = *report.window.surface();
                                 // The text is opened for editing before the tree takes the focus.
                                 // The order matters: it sets up the case in which a key could
                                 // still go to the text on the report, and a later check wants
                                 // that editing to have ended.
                                 surface.editText(report.text.as<client::ReportObject>(), {});
                                 tree.SetFocus();
                               }))
                         .keys("{Ctrl+X}")
                         .expect(formulas(1))
                         .keys("{Delete}")
                         .expect(formulas(0))
                         .expect([&](CDialog&) { return !report.window.surface()->text; })
                         .expect(report.hasText())
                         .keys("{Ctrl+Z}")
                         .expect(formulas(1))
                         .step("to the report", doing([&] { report.window.surface()->SetFocus(); }))
                         .keys("{Delete}")
                         .expect([&](CDialog&) { return report.objectsIn("RH") == 0; })
                         .step("leave", leave()));
}

// Typing 135 and one Backspace leaves 13, which Enter applies. Then 14 replaces it, and undo
// returns to 13. The 0 at the end is no size: the box has to show 13 again and the font has to
// keep it.
TEST_CASE("A font size is typed, and Enter takes it") {
  SelectedText report;
  // The box is looked up at each use, because the controls of the bar can be reached only while
  // the window is open, and the script is put together before that.
  const auto sizes = [&] {
    return report.window.GetDlgItem(DesignBar::kBar)->item<CComboBox>(DesignBar::kFontSize);
  };
  // The focus goes to the edit field within the combo box, which is where the typed characters
  // have to arrive.
  const auto type = doing([&] { sizes()->edit()->SetFocus(); });
  const auto isSize = [&](int points) {
    return [&, points](CDialog& d) {
      // The bar takes over the state of the selection when the window is idle, so an idle message
      // goes ahead of the comparison.
      d.SendMessage(WM_KICKIDLE);
      CHECK(sizes()->GetWindowText() == std::to_string(points));
      // Both sides are -1 when the list lacks the size, so this holds for a typed size as well as
      // for one of the list: an entry may be chosen only if it is exactly the size shown.
      CHECK(sizes()->GetCurSel() == sizes()->FindStringExact(-1, std::to_string(points)));
      // OLE keeps the size as a currency value in units of 1/10000, so 13 points are 130000.
      CHECK(describe(*report.text.Font().as<IFont>()).size.value == points * 10000);
      return true;
    };
  };
  sit(report.window, report.begin()
                         .step("size", type)
                         .keys("{Ctrl+A}{Delete}135{Backspace}{Enter}")
                         .expect(isSize(13))
                         .step("one of the list", type)
                         .keys("{Ctrl+A}14{Enter}")
                         .expect(isSize(14))
                         .keys("{Ctrl+Z}")
                         .expect(isSize(13))
                         .step("no size", type)
                         .keys("{Ctrl+A}0{Enter}")
                         .expect(isSize(13))
                         .expect(report.hasText())
                         .step("leave", leave()));
}

// The font is set through the report's object and not through the boxes, so what they show can
// come only from the selected text. Neither the name nor the size needs an entry in their lists.
TEST_CASE("The boxes also show a font that this machine lacks, and a size that their list lacks") {
  SelectedText report;
  const auto shown = [&](uint16_t box) {
    return report.window.GetDlgItem(DesignBar::kBar)->item<CComboBox>(box)->GetWindowText();
  };
  sit(report.window,
      report.begin()
          .step("font", doing([&] {
                  // In units of 1/10000 point, 135000 is 13.5 points, which the size box has to
                  // show with its fraction.
                  report.text.setFont(
                      OleCreateFontIndirect({.name = "Elsewhere", .size = {135000}}).as<IFontDisp>());
                  report.window.SendMessage(WM_KICKIDLE);
                }))
          .expect([&](CDialog&) { return shown(DesignBar::kFontName) == "Elsewhere"; })
          .expect([&](CDialog&) { return shown(DesignBar::kFontSize) == "13.5"; })
          .step("leave", leave()));
}

TEST_CASE("The font dialog changes only what is chosen in it, and each object keeps the rest") {
  SelectedText report;
  client::TextObject bold;
  // Sizes are divided by 1000 and so stand in tenths of a point. Two texts of 10 points, the
  // second one bold, give "100 100 bold ". A weight of 700 is where bold begins.
  const auto looks = [&] {
    std::string all;
    for (const client::TextObject& text : {report.text, bold}) {
      const FONTDESC font = describe(*text.Font().as<IFont>());
      all += std::to_string(font.size.value / 1000) + (font.weight >= 700 ? " bold " : " ");
    }
    return all;
  };
  // The keys for the font dialog are queued before the menu command, which returns only when that
  // dialog has closed.
  const auto choose = [](const char* keys) {
    return [keys](CDialog& d) {
      DialogScript(kFontDialog).keys(keys).queue();
      return chooseInMenu("Format|Font...")(d);
    };
  };
  sit(report.window, report.begin()
                         .step("a bold one", doing([&] {
                                 // The bold style is set while the new text alone is selected.
                                 // Only then are both selected, so that the dialog opens on two
                                 // fonts of the same size but of different weight.
                                 bold = report.window.report().Sections()["RH"].AddTextObject("Bold", 0, 300);
                                 Surface& surface = *report.window.surface();
                                 surface.selection.set({bold.as<client::ReportObject>()});
                                 setFontStyle(report.window, vrCFSBold, true);
                                 surface.selection.set({report.text.as<client::ReportObject>(),
                                                        bold.as<client::ReportObject>()});
                               }))
                         .step("nothing", choose("{Enter}"))
                         .expect([&](CDialog&) {
                           // Enter alone must not give one weight to both, although the dialog has
                           // only one field for it.
                           CHECK(looks() == "100 100 bold ");
                           return true;
                         })
                         .step("the next size", choose("{Tab}{Tab}{Down}{Enter}"))
                         .expect([&](CDialog&) {
                           // Two Tabs reach the size and Down takes the next one, from 10 to 11
                           // points. Both texts get it, and still only the second is bold.
                           CHECK(looks() == "110 110 bold ");
                           return true;
                         })
                         .step("leave", leave()));
}

TEST_CASE("The preview's search box has the keys of texts") {
  SelectedText report;
  // The box is found inside a step, when the preview has been opened. The later checks hold this
  // variable by reference and so see the window that the step has stored.
  CWnd* search = nullptr;
  sit(report.window,
      report.begin()
          .step("preview", chooseInMenu("View|Preview"))
          .step("search", doing([&] {
                  // The search box sits in the toolbar of the preview, hence the two lookups. With
                  // the focus there, cut, paste and delete have to work on the typed word, and the
                  // object on the report with the same text has to stay.
                  search = report.window.GetDlgItem(ReportViews::kTools)->GetDlgItem(ReportViews::kSearch);
                  search->SetFocus();
                }))
          .keys("Title{Ctrl+A}{Ctrl+X}")
          .expect([&](CDialog&) { return search->GetWindowText().empty(); })
          .keys("{Ctrl+V}")
          .expect([&](CDialog&) { return search->GetWindowText() == "Title"; })
          .keys("{Ctrl+A}{Delete}")
          .expect([&](CDialog&) { return search->GetWindowText().empty(); })
          .expect(report.hasText())
          .step("leave", leave()));
}

TEST_CASE("Select All leaves out the sections that are not shown") {
  // The options are shared by the whole program, so they are copied here and put back at the end
  // for the tests that follow.
  const NewReportOptions before = GetNewReportOptions();
  GetNewReportOptions().ShowHiddenSectionInEditWin = false;
  SelectedText report;
  sit(report.window, report.begin()
                         .step("hide", doing([&] {
                                 // This section gets an object before it is suppressed. Select All
                                 // and Delete then have to empty RH and leave this one object in
                                 // PH.
                                 const client::Section hidden = report.window.report().Sections()["PH"];
                                 hidden.AddTextObject("Hidden", 0, 0);
                                 hidden.setSuppress(true);
                               }))
                         .step("all", chooseInMenu("Edit|Select All"))
                         .step("delete", chooseInMenu("Edit|Delete"))
                         .expect([&](CDialog&) { return report.objectsIn("RH") == 0; })
                         .expect([&](CDialog&) { return report.objectsIn("PH") == 1; })
                         .step("leave", leave()));
  GetNewReportOptions() = before;
}

TEST_CASE("Tab chooses the next object of the report, and Shift with an arrow key resizes it") {
  SelectedText report;
  // An empty name stands for no chosen text. The name is captured by value, while the report is
  // asked anew at each check.
  const auto isChosen = [&](const char* name) {
    return [&, name](CDialog&) {
      const auto chosen = report.window.surface()->selection.only().as<client::TextObject>();
      return chosen ? chosen.Text() == name : !*name;
    };
  };
  client::TextObject second;
  // The width is known only after the step has made the text. The checks refer to this variable,
  // so they compare with the value stored then.
  int32_t width = 0;
  sit(report.window, report.begin()
                         .step("objects", doing([&] {
                                 // The third text is added before the second, but stands further
                                 // right, at 3000 against 100. From the title, two Tabs therefore
                                 // reach "Third" only if they follow the places on the page and
                                 // not the order of creation.
                                 const client::Sections sections = report.window.report().Sections();
                                 sections["RH"].setHeight(727);  // The next one begins within a pixel.
                                 const client::Section header = sections["PH"];
                                 header.AddTextObject("Third", 3000, 0);
                                 second = header.AddTextObject("Second", 100, 0);
                                 width = second.Width();
                                 report.window.surface()->SetFocus();
                               }))
                         .keys("{Tab}{Tab}")
                         .expect(isChosen("Third"))
                         .keys("{Shift+Tab}")
                         .expect(isChosen("Second"))
                         .keys("{Shift+Right}")
                         .expect([&](CDialog&) { return second.Width() > width && second.Left() == 100; })
                         .keys("{Ctrl+Z}")
                         .expect([&](CDialog&) { return second.Width() == width; })
                         .step("box", chooseInMenu("Insert|Box"))
                         .keys("{Enter}")
                         .expect([&](CDialog&) { return report.objectsIn("PH") == 3; })
                         .step("text", chooseInMenu("Insert|Text Object"))
                         .keys("{Enter}New{Escape}")
                         .expect(isChosen("New"))
                         .step("leave", leave()));
}

TEST_CASE("The menu leads the keys into the tree of fields, and back to the report") {
  SelectedText report;
  // The window is given as a function and not as a pointer, because the surface and the tree do
  // not exist yet when the script is put together. Each check asks for them at its own time.
  const auto hasKeys = [&](const CWnd* (*window)(DesignWindow&)) {
    return [&report, window](CDialog&) {
      return CWnd::GetFocus() == window(report.window);
    };
  };
  sit(report.window,
      report.begin()
          .step("hide the fields", chooseInMenu("View|Fields"))
          .expect(hasKeys([](DesignWindow& w) -> const CWnd* { return w.surface(); }))
          .step("show the fields", chooseInMenu("View|Fields"))
          .expect(hasKeys([](DesignWindow& w) -> const CWnd* { return w.GetDlgItem(DesignWindow::kFields); }))
          .step("leave", leave()));
}

// Nothing is selected and RH is suppressed, so neither can tell where the text belongs. It has to
// land in PH, the next section that is printed.
TEST_CASE("Before the first click, Enter places a new object where it is printed") {
  SelectedText report;
  sit(report.window, report.begin()
                         .step("suppressed", doing([&] {
                                 report.window.surface()->selection.set({});
                                 report.window.report().Sections()["RH"].setSuppress(true);
                                 report.window.surface()->SetFocus();
                               }))
                         .step("text", chooseInMenu("Insert|Text Object"))
                         .keys("{Enter}New{Escape}")
                         .expect([&](CDialog&) { return report.objectsIn("PH") == 1; })
                         .step("leave", leave()));
}
