// Menus, keys that stand for commands, and message boxes.
#include "platform/window/menu.h"

#include "platform/window/accelerators.h"
#include "platform/window/command_ui.h"
#include "platform/window/dialogs.h"
#include "platform/window/message_box.h"
#include "platform/window/script_steps.h"
#include "support/test_pch.h"

using namespace vr;

// Loads a menu, a key table and a dialog from one text and checks that a choice in the menu and a
// key both reach the dialog as the same command. Before a command can be chosen, the dialog is
// asked for its state, which may disable, check or rename it; the command itself is then written
// to a log. The text has to be registered before a menu is loaded or the dialog opens. The last
// tests put up message boxes and check their answers when somebody chooses, nobody does, or the
// owner goes.
static const char kMenus[] = R"(
menu 10
  20 "&Add\tCtrl+A"
  21 "&Remove"
  -
  "&More"
    22 "Rena&me"
    23 "&Delete"
accelerators 11
  Ctrl+A 20
  Ctrl+Shift+A 22
  Alt+R  21
  F5     23
dialog 100 "Commands" 100x50
  edit 101
  button 1 "OK" default
)";

namespace {
struct Commands : CDialog {
  Commands() : CDialog(100) {}
  CMenu menu{};
  std::string log;
  bool canRemove = false;

 protected:
  // Keys are tried against table 11 before the dialog handles them; those that match nothing go on
  // as usual input.
  bool PreTranslateMessage(const Msg& m) override { return TranslateAccelerator(*this, 11, m); }
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case WM_CONTEXTMENU: menu.TrackPopupMenu(m.point(), *this); return 0;
      case WM_INITMENUPOPUP: {
        auto& popup = *reinterpret_cast<CMenu*>(m.wParam);
        // Logs the popup's position: "open0" for the menu itself, "open3" for the one under
        // "More", which comes after two commands and a separator.
        log += "open" + std::to_string(m.lParam) + " ";
        // Sends the dialog an update for the commands in this popup, which the cases below answer,
        // so the items are right before they show.
        popup.UpdateCommands(*this);
        return 0;
      }
      // Keys obey this too: while canRemove is false, Alt+R does nothing.
      case update(21): commandUi(m).Enable(canRemove); return 1;
      case update(23):
        commandUi(m).SetCheck();
        // Replaces the "Delete" of the loaded text, so a script has to look for "Destroy".
        commandUi(m).SetText("&Destroy");
        return 1;
      case command(20):
      case command(21):
      case command(22):
      case command(23): log += std::to_string(m.control()) + " "; return 0;
    }
    return CDialog::OnMessage(m);
  }
};
}  // namespace

TEST_CASE("a menu as a program changes it") {
  useDialogs(kMenus);
  // Writes each item as its command, with "g" for grayed and "c" for checked. A popup has the
  // command 0, so the loaded menu reads "20 21 - 0 ".
  auto shown = [](const CMenu& m) {
    std::string all;
    for (auto& i : m.items())
      all += (i.state & MF_SEPARATOR ? "-" : std::to_string(i.command)) + (i.state & MF_GRAYED ? "g" : "") +
             (i.state & MF_CHECKED ? "c" : "") + " ";
    return all;
  };
  struct Case {
    std::function<bool(CMenu&)> act;
    bool answer;
    std::string items, popup;
  };
  for (auto& c : {
           // Each case gets a freshly loaded menu. A command is also found inside the popup:
           // inserting 5 before 23 gives "22 5 23 " there and leaves the outer menu alone. A
           // position counts only the menu's own items, 0 to 3, so 4 fails, as does the unknown
           // command 99.
           Case{[](CMenu& m) { return m.EnableMenuItem(21, MF_GRAYED); }, true, "20 21g - 0 ", "22 23 "},
           Case{[](CMenu& m) { return m.EnableMenuItem(0, MF_BYPOSITION | MF_GRAYED); }, true, "20g 21 - 0 ",
                "22 23 "},
           Case{[](CMenu& m) { return m.EnableMenuItem(23, MF_GRAYED) && m.EnableMenuItem(23, 0); }, true,
                "20 21 - 0 ", "22 23 "},
           Case{[](CMenu& m) { return m.EnableMenuItem(99, MF_GRAYED); }, false, "20 21 - 0 ", "22 23 "},
           Case{[](CMenu& m) { return m.EnableMenuItem(4, MF_BYPOSITION | MF_GRAYED); }, false, "20 21 - 0 ",
                "22 23 "},
           Case{[](CMenu& m) { return m.InsertMenu(23, MF_BYCOMMAND, 5, "x"); }, true, "20 21 - 0 ",
                "22 5 23 "},
           Case{[](CMenu& m) {
                  m.AppendMenu(MF_SEPARATOR);
                  m.AppendMenu(MF_GRAYED, 5, "x");
                  return true;
                },
                true, "20 21 - 0 - 5g ", "22 23 "},
       }) {
    CMenu menu;
    REQUIRE(menu.LoadMenu(10));
    CHECK(c.act(menu) == c.answer);
    CHECK(shown(menu) == c.items);
    if (CMenu* popup = menu.GetSubMenu(3)) CHECK(shown(*popup) == c.popup);
  }
  CMenu menu;
  // A load that fails leaves the menu empty, and the state of a command that isn't there is -1.
  CHECK(!menu.LoadMenu(99));
  CHECK(menu.GetMenuItemCount() == 0);
  CHECK(menu.GetMenuState(20, MF_BYCOMMAND) == -1);
}

TEST_CASE("the window that a menu belongs to says what can be chosen, and hears what was") {
  useDialogs(kMenus);
  Commands d;
  d.menu.LoadMenu(10);
  // Makes a step that compares the log and empties it, so each step sees only what came after the
  // last one. The wanted text is copied, because the step runs after this call has returned.
  auto heard = [&](std::string wanted) {
    return [&d, wanted](CDialog&) {
      CHECK(std::exchange(d.log, "") == wanted);
      return true;
    };
  };
  DialogScript::answer("Add", 20);
  DialogScript::answer("Destroy", 23);  // as the window named it, in the popup
  DialogScript(100)
      .step("add", contextMenu())
      .expect(heard("open0 open3 20 "))
      .step("destroy", contextMenu())
      .expect(heard("open0 open3 23 "))
      .expect([&](CDialog&) { return (d.menu.GetMenuState(23, MF_BYCOMMAND) & MF_CHECKED) != 0; })
      .press(IDOK)
      .queue();
  // Both popups open for each choice, even for 20, which is in the outer menu, so the log starts
  // with "open0 open3 " both times.
  d.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("keys run commands that are enabled") {
  useDialogs(kMenus);
  Commands d;
  // Ctrl+A, F5 and Shift+Ctrl+A run 20, 23 and 22. The first Alt+R finds 21 disabled, and a plain
  // "a" and Shift+F5 match no key. The next step enables 21, so the second Alt+R runs it and the
  // log ends with 21; Enter then presses the default button.
  DialogScript(100)
      .keys("{Ctrl+A}{F5}{Alt+R}{Shift+Ctrl+A}a{Shift+F5}")
      .expect([&](CDialog&) { return d.canRemove = true; })
      .keys("{Alt+R}{Enter}")
      .queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(d.log == "20 23 22 21 ");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("message boxes") {
  struct Case {
    uint32_t style;
    int chosen, answer;  // chosen: 0, nobody is there
  };
  for (auto& c : {
           // Closing a box or leaving it unanswered gives the choice that agrees to nothing, or
           // IDOK where that is the only button. A position past the last button has the same
           // result as closing: 2 gives IDCANCEL in a box with two buttons.
           Case{MB_OK | MB_ICONSTOP, IDOK, IDOK},
           Case{MB_OK, IDCANCEL, IDOK},  // closed
           Case{MB_OK, 0, IDOK},
           Case{MB_OKCANCEL, IDCANCEL, IDCANCEL},
           Case{MB_OKCANCEL, 0, IDCANCEL},
           Case{MB_YESNO | MB_ICONQUESTION, IDYES, IDYES},
           Case{MB_YESNO | MB_DEFBUTTON2, 0, IDNO},  // nothing happens that nobody agreed to
           Case{MB_YESNOCANCEL, IDNO, IDNO},
           Case{MB_YESNOCANCEL, 0, IDCANCEL},
           Case{MB_OK, DialogScript::buttonAt(1), IDOK},
           Case{MB_OKCANCEL, DialogScript::buttonAt(0), IDOK},
           Case{MB_OKCANCEL, DialogScript::buttonAt(2), IDCANCEL},
           Case{MB_YESNOCANCEL, DialogScript::buttonAt(1), IDNO},
       }) {
    if (c.chosen) DialogScript::answer("changes", c.chosen);
    CHECK(MessageBox(nullptr, "Do you want to save your changes?", "Reports", c.style) == c.answer);
    // An unanswered box still returns, but is reported as a failure, and reading the failures
    // clears them for the next case.
    CHECK(DialogScript::failures() ==
          (c.chosen ? "" : "nobody answered \"Do you want to save your changes?\"\n"));
  }
  DialogScript::answer("changes", IDYES);
  // This box has no Yes button, so the prepared answer is a mistake in the script and throws
  // instead of becoming a result.
  CHECK_THROWS(MessageBox(nullptr, "Do you want to save your changes?", "Reports", MB_OKCANCEL));
}

TEST_CASE("a question that goes with its owner's window is not agreed to") {
  constexpr struct {
    uint32_t style;
    int answer;
  } cases[] = {{MB_OK, IDOK}, {MB_OKCANCEL, IDCANCEL}, {MB_YESNO, IDNO}, {MB_YESNOCANCEL, IDCANCEL}};
  for (const auto& c : cases) {
    CAPTURE(c.style);
    CWnd owner;
    REQUIRE(owner.Create(nullptr, {0, 0, 90, 90}, 0));
    // The step runs while the box is open and destroys its owner, so the box goes without a button
    // being pressed.
    DialogScript(0).step("closes the window", [&](CDialog&) { return owner.DestroyWindow(); }).queue();
    CHECK(MessageBox(&owner, "Remove all links?", "Reports", c.style) == c.answer);
    CHECK(DialogScript::failures() == "");
  }
}
