/*
 * Runs a frame window as a modal dialog and checks that keys, tool buttons and menu items lead to
 * the same commands. Frame docks a tool bar and a list around an edit; the edit answers undo and
 * its update, while the frame itself answers the check and the showing of the list. Both keep a
 * log, which the tests read to see where a command arrived. The script's steps run inside DoModal,
 * until Escape or WM_CLOSE ends it.
 */
#include "platform/window/frame.h"

#include "platform/window/command_ui.h"
#include "platform/window/controls.h"
#include "platform/window/dialogs.h"
#include "platform/window/script_steps.h"
#include "platform/window/style.h"
#include "platform/window/tool_bar.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
constexpr uint16_t kFrame = 16628, kTools = 59392, kFields = 16407, kText = 59648, kCheck = 45320,
                   kShowFields = 45324, kUndo = 57643;

struct Text : CEdit {
  std::string log;
  intptr_t OnMessage(const Msg& m) override {
    // Undo is enabled while there is text. Frame has no case for this update, so a disabled button
    // shows that the content was asked.
    if (m.key() == update(kUndo)) {
      commandUi(m).Enable(!GetWindowText().empty());
      return 1;
    }
    if (m.key() == command(kUndo)) {
      log += "undo ";
      return 0;
    }
    return CEdit::OnMessage(m);
  }
};
struct Frame : CFrameWnd {
  CToolBarCtrl tools;
  CListBox fields;
  Text text;
  std::string log, state;
  Frame() : CFrameWnd(kFrame) { accelerators = kFrame; }

 protected:
  bool OnInitDialog() override {
    tools.CreateEx(0, tools.windowClass(), "Tools", WS_CHILD | WS_VISIBLE, {}, this, kTools);
    for (uint16_t c : {kCheck, kShowFields, kUndo})
      tools.AddButton({.command = c, .text = std::to_string(c)});
    fields.CreateEx(0, fields.windowClass(), "Fields", WS_CHILD | WS_VISIBLE, {}, this, kFields);
    text.CreateEx(0, text.windowClass(), "", WS_CHILD | WS_VISIBLE | ES_MULTILINE | ES_WANTRETURN, {}, this,
                  kText);
    DockControlBar(tools, DockSide::Top);
    DockControlBar(fields, DockSide::Left, 150);
    SetClient(text);
    text.SetFocus();
    // False tells the caller that the focus has been set here and is to stay in the text.
    return false;
  }
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kCheck): log += "check "; return 0;
      case command(kShowFields): ShowControlBar(fields, !IsBarVisible(fields)); return 0;
      case update(kShowFields): commandUi(m).SetCheck(IsBarVisible(fields)); return 1;
    }
    return CFrameWnd::OnMessage(m);
  }
};
std::function<bool(CDialog&)> idle() {
  return [](CDialog& d) {
    // Stands in for idle time, in which the frame asks for updates and the buttons take on their
    // states.
    d.SendMessage(WM_KICKIDLE);
    return true;
  };
}
bool closes(CDialog& frame) {
  frame.SendMessage(WM_CLOSE);
  return true;
}
}  // namespace

TEST_CASE("a frame with bars around its content") {
  // The accelerators have the number that Frame's constructor sets, 16628. Command 2 on Escape is
  // IDCANCEL, which ends DoModal at the end of the script.
  useDialogs("accelerators 16628\n  Alt+C 45320\n  Alt+F 45324\n  Ctrl+Z 57643\n  Esc 2\n");
  Frame f;
  auto stateOf = [&](uint16_t command, int wanted) {
    return [&f, command, wanted](CDialog&) {
      return f.tools.GetState(command) == wanted;
    };
  };
  // The first Ctrl+Z finds an empty text and does nothing, so one "undo" is logged for two
  // presses. Enter goes into the text as a line end because the edit has ES_WANTRETURN. The state
  // of the bars is saved while the list is visible, so restoring it after Alt+F brings the list
  // back; a damaged state is refused.
  DialogScript(kFrame)
      .step("update", idle())
      .expect(stateOf(kShowFields, TBSTATE_ENABLED | TBSTATE_CHECKED))
      .expect(stateOf(kUndo, 0))  // its content knows the command
      .expect(stateOf(kCheck, TBSTATE_ENABLED))
      .expect([&](CDialog&) {
        return f.fields.GetClientRect().width() > 140 && f.fields.GetClientRect().width() < 160;
      })
      .expect([&](CDialog&) { return f.text.GetClientRect().width() > 450; })
      .keys("{Ctrl+Z}x{Enter}y{Ctrl+Z}{Alt+C}")  // first there is nothing to undo
      .expect([&](CDialog&) {
        return f.text.GetWindowText() == "x\r\ny" && f.text.log == "undo " && f.log == "check ";
      })
      .select(kTools, std::to_string(kCheck))
      .expect([&](CDialog&) { return f.log == "check check "; })
      .expect([&](CDialog&) {
        f.state = f.GetBarState();
        return true;
      })
      .keys("{Alt+F}")
      .expect([&](CDialog&) { return !f.IsBarVisible(f.fields) && !f.fields.IsWindowVisible(); })
      .step("update", idle())
      .expect(stateOf(kShowFields, TBSTATE_ENABLED))
      .expect([&](CDialog&) {
        return f.SetBarState(f.state) && f.IsBarVisible(f.fields) && !f.SetBarState("damaged");
      })
      .keys("{Escape}")
      .queue();
  CHECK(f.DoModal() == IDCANCEL);
  CHECK(DialogScript::failures() == "");
}

namespace {
struct Program : Frame {
  bool OnInitDialog() override {
    // The first flag stands for Ctrl, as the item "Ctrl+K" below shows. Keys and menu are set
    // before the base class builds the bars and the text.
    keys = {{'K', true, false, false, kCheck}, {VK_F8, false, false, false, kUndo}};
    CMenu menu;
    CMenu& edit = menu.AppendPopup("&Edit");
    edit.AppendMenu(MF_STRING, kUndo, "&Undo\tF8");
    edit.AppendPopup("&More").AppendMenu(MF_STRING, kCheck, "&Check Text\tCtrl+K");
    SetMenu(std::move(menu));
    return Frame::OnInitDialog();
  }
};
}  // namespace

TEST_CASE("a program's own menu and keys run its commands while they are enabled") {
  // No accelerators are given here, so F8 and Ctrl+K can work through the program's own keys
  // alone.
  useDialogs("");
  Program f;
  auto isRefused = [](const char* path) {
    // Turns a menu step round: it succeeds if the path could not be chosen. That covers a disabled
    // item, a submenu that is no command, and an entry that does not exist.
    return [path](CDialog& d) {
      return !chooseInMenu(path)(d);
    };
  };
  // F8 on the empty text does nothing; after "x" it logs one undo, and Ctrl+K logs one check. The
  // menu adds one more of each, which makes two in both logs.
  DialogScript(kFrame)
      .expect(isRefused("Edit|Undo"))  // there is nothing to undo
      .expect(isRefused("Edit|More"))
      .expect(isRefused("Edit|Redo"))
      .keys("{F8}x{F8}{Ctrl+K}")
      .step("undo", chooseInMenu("Edit|Undo"))
      .step("check", chooseInMenu("Edit|More|Check"))
      .expect([&](CDialog&) { return f.text.log == "undo undo " && f.log == "check check "; })
      .expect(closes)
      .queue();
  f.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a menu gives the keyboard back, also when one was left with Escape before it") {
  useDialogs("");
  Program f;
  // The text shows who had the keyboard: "u" goes to the open menu and must not appear, whereas
  // "y" must arrive in the edit.
  DialogScript(kFrame)
      .keys("x{Alt+E}{Escape}{Alt+E}u")
      .keys("y")
      .expect([&](CDialog&) { return f.text.GetWindowText() == "xy"; })
      .keys("{Alt+E}{Escape}{F8}{Alt+E}{Escape}{Ctrl+K}z")  // keys of commands need no second Escape
      .expect([&](CDialog&) {
        return f.text.log == "undo " && f.log == "check " && f.text.GetWindowText() == "xyz";
      })
      .expect(closes)
      .queue();
  f.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a frame's close box is its Cancel command") {
  useDialogs("");
  Frame f;
  DialogScript(kFrame).expect(closes).queue();
  CHECK(f.DoModal() == IDCANCEL);
  CHECK(DialogScript::failures() == "");
}
