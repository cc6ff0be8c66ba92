/*
 * Runs property sheets and modal frames by scripts and looks at them while they are open. DoModal
 * blocks until the dialog ends, so a DialogScript is queued first; its steps make the checks and
 * then close the window. After that the tests compare the modal result and ask
 * DialogScript::failures(), since a failed step would not show in the result. The sheet tests
 * share TwoPages::run, while the frame tests queue scripts of their own around EditorFrame.
 */
#include "framework/controls/main_window.h"
#include "framework/dialogs/dialog_frame.h"
#include "framework/dialogs/dialog_helpers.h"
#include "framework/dialogs/property_sheet.h"
#include "framework/dialogs/test_dialogs.h"
#include "platform/base/error.h"
#include "platform/window/application.h"
#include "platform/window/controls.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

using namespace vr;
using namespace test_dialogs;

namespace {

struct TwoPages : QMPropertySheet {
  QMPropertyPage first{kFirstPage}, second{kSecondPage};
  TwoPages() : QMPropertySheet("Sheet", nullptr, 1) {
    // The base and both pages are constructed before this installs their templates, so
    // constructing a page must not depend on its template.
    use();
    AddPage(first);
    AddPage(second);
  }
  // May be called repeatedly on one sheet: each call queues a new script and opens the sheet
  // again.
  void run(std::function<void()> checks) {
    DialogScript(0).step("see it", look(checks)).step("look", looksRight("two-pages")).press(IDOK).queue();
    CHECK(DoModal() == IDOK);
    CHECK(DialogScript::failures() == "");
  }
};

struct EditorFrame : QMECDialogFrame {
  static constexpr uint16_t kFrame = 50, kBar = 51, kFail = 52;
  EditorFrame() : QMECDialogFrame(nullptr, kFrame) {}
  // Declared before bar, which takes its address, so it is constructed earlier and destroyed later
  // than the bar.
  CEdit hosted;
  ChildHostBar bar{this, kBar, &hosted};
  bool creatable = true;
  int changes = 0;

  bool OnCreateClient() override {
    // The bar's window has to exist before the edit, which is created as its child.
    bar.Create("Notes");
    // ES_WANTRETURN makes Enter a line break in the edit instead of a press of the default button.
    hosted.CreateEx(0, "EDIT", {}, WS_CHILD | WS_VISIBLE | WS_TABSTOP | ES_MULTILINE | ES_WANTRETURN, {},
                    &bar, kName);
    DockControlBar(bar, DockSide::Left, 200);
    return creatable;
  }
  intptr_t OnMessage(const Msg& m) override {
    // The edit is a child of the bar, not of the frame, so this counts only what the bar passes
    // on.
    if (m.key() == command(kName, EN_CHANGE)) ++changes;
    if (m.key() == command(kFail)) throw CNotSupportedException();
    return QMECDialogFrame::OnMessage(m);
  }
};

}  // namespace

TEST_CASE("a sheet opens on its start page, without Apply unless it is asked for") {
  // Start page 0 leaves the constructor's index 1 in force, and 999, which names no page, falls
  // back to index 0.
  const struct {
    uint16_t startPage;
    int active;
    bool apply;
  } cases[] = {{0, 1, false}, {kFirstPage, 0, true}, {kSecondPage, 1, false}, {999, 0, false}};
  for (auto& c : cases) {
    TwoPages sheet;
    sheet.SetStartPage(c.startPage);
    if (c.apply) sheet.ShowApplyButton(true);
    sheet.run([&] {
      CHECK(sheet.GetActiveIndex() == c.active);
      CHECK(sheet.GetDlgItem(ID_APPLY_NOW)->IsWindowVisible() == c.apply);
      CHECK(sheet.GetDlgItem(IDHELP)->GetWindowText() == "&Help");
      CHECK_FALSE(sheet.GetDlgItem(IDHELP)->IsWindowEnabled());
    });
  }
}

TEST_CASE("a sheet's buttons stand at the left or in the middle") {
  TwoPages sheet;
  auto leftOfOk = [&] {
    return sheet.GetDlgItem(IDOK)->GetWindowRect().left - sheet.second.GetWindowRect().left;
  };
  sheet.SetButtonArrangement(ButtonArrangement::Left);
  // The second page is the active one, so its window can be measured. With a dialog frame 3 pixels
  // wide, OK starts at -3 from the page's left edge.
  sheet.run([&] { CHECK(leftOfOk() == -GetSystemMetrics(SM_CXDLGFRAME)); });
  sheet.SetButtonArrangement(ButtonArrangement::Centred);
  sheet.run([&] {
    int rightOfHelp = sheet.second.GetWindowRect().right - sheet.GetDlgItem(IDHELP)->GetWindowRect().right;
    // An odd remainder cannot be halved: 101 spare pixels give 50 and 51.
    CHECK(std::abs(leftOfOk() - rightOfHelp) <= 1);
  });
}

TEST_CASE("the colour dialog opens on the plain colour") {
  // The top byte 02 is dropped and 102030 stays; the dialog is constructed but not run.
  CHECK(QMColourDialog(Color(0x02102030)).GetColor() == Color(0x102030));
}

TEST_CASE("a modal frame hears the window in its bar, which gets Enter") {
  EditorFrame frame;
  DialogScript(EditorFrame::kFrame)
      .step("focus", look([&] { frame.hosted.SetFocus(); }))
      .keys("a{Enter}b{Ctrl+F4}")
      .step("see it", look([&] {
              CHECK(frame.hosted.GetWindowText() == "a\r\nb");
              // One change each for a, Enter and b. Ctrl+F4 adds no text and does not end the
              // frame, or this step would not run.
              CHECK(frame.changes == 3);
              CHECK(frame.hosted.GetWindowRectInParent() == frame.bar.GetClientRect());
              frame.EndModal(12);
            }))
      .queue();
  CHECK(frame.DoModal() == 12);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("the main window owns a modal frame that is given no owner") {
  QMWnd main;
  REQUIRE(main.Create(nullptr, {0, 0, 100, 100}, 0));
  SetMainWindow(&main);
  // EditorFrame passes nullptr as its parent, so the one found below comes from SetMainWindow.
  EditorFrame frame;
  DialogScript(EditorFrame::kFrame)
      .step("see it", look([&] {
              CHECK(frame.GetParent() == &main);
              frame.EndModal(IDOK);
            }))
      .queue();
  CHECK(frame.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("what a modal frame answers when it is closed or fails") {
  // The last row makes OnMessage throw, and DoModal turns the exception into -1.
  const struct {
    Msg message;
    int result;
  } cases[] = {{{WM_SYSCOMMAND, SC_CLOSE}, IDCANCEL},
               {{WM_COMMAND, IDCANCEL}, IDCANCEL},
               {{WM_COMMAND, EditorFrame::kFail}, -1}};
  for (auto& c : cases) {
    EditorFrame frame;
    DialogScript(EditorFrame::kFrame)
        .step("send it", look([&] { frame.SendMessage(c.message.id, c.message.wParam); }))
        .queue();
    CHECK(frame.DoModal() == c.result);
    CHECK_FALSE(frame);
  }
  EditorFrame frame;
  // No script is needed to end this frame: OnCreateClient refuses, and DoModal returns by itself.
  frame.creatable = false;
  CHECK(frame.DoModal() == -1);
  CHECK(DialogScript::failures() == "");
}
