// A person who tries anything in the designer's window.
#include <algorithm>
#include <sstream>

#include "client/Sections.h"
#include "designer/commands.h"
#include "designer_user.h"
#include "examples/designer/surface/random_hand.h"
#include "framework/options/options_store.h"
#include "platform/window/application.h"
#include "platform/window/picture.h"
#include "support/seeds.h"
#include "varied_report.h"

using namespace vr;

namespace {

// All commands but those of the first menu, which opens and saves files, and the one that starts other
// programs.
std::vector<uint16_t> designingCommands() {
  std::vector<uint16_t> ids;
  // A command's number is its place in the sequence of all menus, counted from the first one.
  uint16_t id = kFirstCommand;
  for (const Menu& menu : menus())
    for (const Command& command : menu.commands) {
      // The first menu is recognised by its address. The caption is compared as a string_view,
      // because two plain pointers would be compared by address and not by their letters.
      if (command.run && &menu != &menus()[0] && command.text != std::string_view("&Object..."))
        ids.push_back(id);
      // Left-out commands use up a number too. If the fourth command is skipped, the fifth still
      // has kFirstCommand + 4; otherwise the later numbers would start the wrong commands.
      ++id;
    }
  return ids;
}

class RandomUser : RandomHand {
 public:
  RandomUser(DesignWindow& window, uint32_t seed) : RandomHand(seed), window_(window) {}

  // The handlers are set before the act, since a dialog may open in the middle of it. Waiting
  // messages and the idle work are done afterwards, so that the next act meets a window at rest.
  void act() {
    DialogScript::whenUnexpected([this](CDialog& d) { use(d); });
    // Questions get the first or the second button with equal chance.
    DialogScript::answer("?", DialogScript::buttonAt(below(2) ? 0 : 1));
    actOn(window_.surface());
    PumpMessages();
    window_.SendMessage(WM_KICKIDLE);
    DialogScript::failures();  // Not all that is tried can be done.
  }

 private:
  void actOn(Surface* surface) {
    static constexpr const char* kKeys[] = {"Größe €",  "{Enter}",  "{Delete}", "{Escape}", "{Left}",
                                            "{Ctrl+A}", "{Ctrl+B}", "{Ctrl+X}", "{Ctrl+V}", "{Ctrl+Z}"};
    // Without a surface there is nothing to click or drag on, so this turn only leads back to the
    // report.
    if (!surface) return window_.showMainReport();
    // The draws 0 to 5 are acts with the mouse and the keys, two of them drags. The other four
    // leave the switch and become a menu command.
    switch (below(10)) {
      case 0: return clickMouse(*surface, anywhere(*surface), 0, true);
      case 1: return clickMouse(*surface, anywhere(*surface), below(2) ? MK_SHIFT : 0);
      case 2: return steps().keys(oneOf(kKeys)).run(window_);
      case 3: return dropField(*surface);
      case 4:
      case 5: return drag(*surface);
    }
    const uint16_t id = oneOf(commands_);
    // A command that cannot run now uses up the turn, as a click on a grey entry would.
    if (!canRun(window_, *commandOf(id))) return;
    tell(commandOf(id)->text);
    window_.SendMessage(WM_COMMAND, id);
  }

  // Tries some controls of a dialog, and mostly chooses OK.
  void use(CDialog& dialog) {
    // The handle is kept because trying a control can close the dialog. isOpen() looks the handle
    // up first and touches the dialog only if its window still exists.
    const HWND window = dialog.handle();
    const auto isOpen = [&] {
      return windowFrom(window) && dialog.IsWindowVisible();
    };
    tell(dialog.GetWindowText());
    // A control may open another dialog, which comes back into this method. The count goes up
    // before the tries, so the fifth dialog above the others gets none and can only be closed.
    ++openDialogs_;
    for (int tries = openDialogs_ < kMostDialogs ? below(12) : 0; tries > 0 && isOpen(); --tries) {
      // The list is made anew for each try, because the last one may have shown, hidden or
      // disabled controls.
      std::vector<CWnd*> controls;
      findControls(dialog, controls);
      if (!controls.empty()) dragWithin(*oneOf(controls));
      PumpMessages();
    }
    --openDialogs_;
    // OK is pressed in three cases of four, provided that no try has closed the dialog already.
    if (below(4) && isOpen()) DialogScript(dialog.templateId()).press(IDOK).run(dialog);
  }
  static void findControls(const CWnd& within, std::vector<CWnd*>& found) {
    for (CWnd* child : within.children()) {
      // A hidden or disabled control is passed over with everything inside it.
      if (!child->IsWindowVisible() || !child->IsWindowEnabled()) continue;
      const uint32_t id = child->GetDlgCtrlID();
      // OK and Cancel are left out, since they would end the tries early.
      if (id != IDOK && id != IDCANCEL) found.push_back(child);
      findControls(*child, found);
    }
  }
  void dragWithin(CWnd& control) {
    const Rect area = control.GetClientRect();
    const auto place = [&] {
      // An empty control counts as one pixel wide and high, so that the draw has at least the
      // value 0 to choose from.
      return Point{below(std::max(area.width(), 1)), below(std::max(area.height(), 1))};
    };
    const Point from = place();
    // In two cases of three the path ends where it began, which is a plain click.
    dragMouse(control, {from, below(3) ? from : place()});
  }
  void dropField(Surface& surface) {
    static constexpr const char* kFields[][2] = {
        {"orders", "quantity"}, {"customers", "name"}, {"Special Fields", "Page Number"}};
    const auto& [branch, field] = oneOf(kFields);
    // An earlier act may have hidden the tree of fields.
    if (!window_.item<FieldTree>(DesignWindow::kFields)->IsWindowVisible()) return;
    steps().expand(DesignWindow::kFields, branch).click(DesignWindow::kFields, field).run(window_);
    // The selected entry may have no data to drag, and then nothing is dropped.
    if (const auto data = window_.item<FieldTree>(DesignWindow::kFields)->selectedData())
      dropOn(surface, data, DropCopy, anywhere(surface));
  }

  void tell(const std::string& what) const {
    // Dialogs indent what is done within them: with two of them open, a line begins after six
    // spaces.
    if (areSeedsAsked()) fprintf(stderr, "%*s%s\n", 2 + 2 * openDialogs_, "", what.c_str());
  }

  static constexpr int kMostDialogs = 5;  // above each other
  DesignWindow& window_;
  int openDialogs_ = 0;
  const std::vector<uint16_t> commands_ = designingCommands();
};

// Tables that have lost their link are read with a warning.
void sitWarned(DesignWindow& window, DialogScript steps) {
  steps.queue();
  window.DoModal();
  // The failures come as text with one on each line. Only the warning about file links may be
  // among them, so any other unanswered box or failed step still fails the test.
  std::istringstream asked(DialogScript::failures());
  for (std::string line; std::getline(asked, line);) {
    CAPTURE(line);
    CHECK(line.starts_with("nobody answered \"Error in file links."));
  }
}

void useAtRandom(uint32_t seed) {
  const TestFolder folder;
  // The random user can reach the dialogs that change these options, so they are copied before and
  // put back at the end.
  const DatabaseOptionsGroup before = GetDatabaseOptions();
  DialogScript::whenUnexpected(
      [](CDialog& dialog) { DialogScript(dialog.templateId()).press(IDOK).run(dialog); });
  saveVariedReport(folder.path);
  // The count is needed outside the block, where the saved report is compared with it.
  int32_t sections = 0;
  {
    // The block ends the first window before the second one opens the saved file. What is checked
    // below therefore comes from the file and not from anything still in memory.
    DesignWindow window(folder / "varied.rpt");
    sitWarned(window, steps()
                          .step("use", doing([&] {
                                  RandomUser user(window, seed);
                                  for (int i = 0; i < 100; ++i) user.act();
                                  writeLook(designOf(window), "designer-random");
                                  sections = window.report().Sections().Count();
                                }))
                          .step("save", chooseFile("File|Save As", folder / "random.rpt"))
                          .step("leave", closeWindow));
  }

  DesignWindow again(folder / "random.rpt");
  // The number of sections shows that the file holds the same report. Printing and saving it once
  // more show that it can still be used.
  sitWarned(again, steps()
                       .expect([&](CDialog&) { return again.report().Sections().Count() == sections; })
                       .step("print", printAll(folder / "random.pdf"))
                       .step("save again", chooseInMenu("File|Save"))
                       .step("leave", closeWindow));
  CHECK(!linesOfPdf(folder / "random.pdf").empty());
  GetDatabaseOptions() = before;  // The next user wants no question for the alias of each new table.
}

}  // namespace

TEST_CASE("After anything that a person tries, the report is saved, opened and printed") {
  forEachSeed(seedsUpTo(2), useAtRandom);
}
