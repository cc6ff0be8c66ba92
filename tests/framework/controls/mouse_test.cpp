// What all controls that follow the mouse themselves have to bear.
#include "framework/controls/drag_list_box.h"
#include "framework/controls/tree_control.h"
#include "framework/dialogs/control_object.h"
#include "framework/dialogs/private_messages.h"
#include "platform/window/application.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
constexpr uint16_t kList = 101, kButton = 102, kQuestion = 10;
// Lies on the first row of the tree, on that of the list, and on the button, so one point serves
// for all three.
constexpr Point kFirstRow{35, 8};

// A tree that selects several items, a drag list and a button that takes its own clicks.
struct MouseStage : Stage {
  MouseStage()
      : Stage("tree 100\n  list 101 multiselect\n  button 102 \"IA;COPY\" 40x14",
              "dialog 10 \"Question\"\n  button 1 \"OK\"") {
    open();
    tree.EnableMultiSelect();
    tree.InsertRootItem("Apples and pears");
    list.AddString("Apples and pears");
    // Set only after the controls are filled, so the filling leaves no words behind.
    describe = [](const Msg& m) {
      return m.id == QM_TREE_SEL_CHANGED                ? "tree"
             : m.id == QM_TREE_BEGIN_DRAG               ? "drag"
             : m.key() == command(kList, LBN_SELCHANGE) ? "list"
             : m.key() == command(kButton)              ? "button"
                                                        : "";
    };
  }
  ControlObject<QMTreeCtrl> tree{this, kTested};
  ControlObject<QMDragListBox> list{this, kList};
};
}  // namespace

TEST_CASE("a disabled control hears nothing of the mouse") {
  const std::pair<uint16_t, std::string> cases[] = {{kTested, "tree"}, {kList, "list"}, {kButton, "button"}};
  // The enabled run shows that the press does hit the control; otherwise silence from the disabled
  // one would prove nothing.
  for (auto& [id, heard] : cases)
    for (bool enabled : {true, false}) {
      MouseStage stage;
      stage.GetDlgItem(id)->EnableWindow(enabled);
      dragMouse(*stage.GetDlgItem(id), {kFirstRow});
      CHECK(stage.takeHeard() == (enabled ? heard : ""));
    }
}

TEST_CASE("a dialog that a press opens gets the mouse") {
  MouseStage stage;
  stage.describe = [&](const Msg& m) {
    if (m.key() != command(kList, LBN_SELCHANGE)) return "";
    // Runs while the list is still busy with the press, and returns only when the question is
    // closed.
    QMDialog(kQuestion, &stage).DoModal();
    return "asked";
  };
  // Queued beforehand, since the message below does not return until somebody presses OK. It first
  // checks that no window holds the mouse.
  DialogScript(kQuestion).expect([](CDialog&) { return !CWnd::GetCapture(); }).press(IDOK).queue();
  // The position is packed with x in the low 16 bits and y above: 35 | 8 << 16.
  stage.list.SendMessage(WM_LBUTTONDOWN, MK_LBUTTON, kFirstRow.x | kFirstRow.y << 16);
  CHECK(stage.takeHeard() == "asked");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a press whose release went to another window begins no drag") {
  MouseStage stage;
  // Only the press is sent. The move that follows goes 30 pixels each way, which would pass for a
  // drag if the tree still took the button for pressed.
  stage.tree.SendMessage(WM_LBUTTONDOWN, MK_LBUTTON, kFirstRow.x | kFirstRow.y << 16);
  hoverMouse(stage.tree, kFirstRow + Point{30, 30});
  CHECK(stage.takeHeard() == "tree");
}
