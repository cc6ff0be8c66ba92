/*
 * Plays scripts of user actions against a modal dialog and a tree control, and checks what they
 * ask of the code that owns them. The dialog counts how often it is asked whether it may close,
 * and the tree gets its rows from an owner that can be told to fail. Scripts and the answers to
 * message boxes are queued before the call that brings the window up, because by the time that
 * call returns the window has come and gone.
 */
#include "designer/controls/dialog_with_help.h"
#include "designer/controls/simple_tree.h"
#include "platform/window/application.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

struct NameDialog : DialogWithHelp {
  NameDialog() : DialogWithHelp(nullptr, kStage) {}
  bool CanClose() override {
    ++asked;
    return !text(kTested).empty();
  }
  int asked = 0;
};

// One flag makes both fill methods fail. FillRoot still inserts its two rows before it returns the
// error, whereas FillChildren then inserts nothing.
struct Orchard : VSimpleTreeOwner {
  ErrorCode FillRoot(VSimpleTree& tree) override {
    for (auto* name : {"Apple", "Pear"}) tree.InsertRootItem(name, QMTreeCtrl::kNoCheck, true);
    return answer();
  }
  ErrorCode FillChildren(VSimpleTree& tree, HTREEITEM item) override {
    if (!failing) tree.InsertChildItem(item, "Fruit");
    return answer();
  }
  ErrorCode answer() const { return failing ? QMSetError(error::notSupported) : ErrorCode(); }
  bool failing = false;
};

}  // namespace

TEST_CASE("A dialog with help opens in the middle, and is asked once whenever it is to close") {
  Stage templates(
      "button 90 \"A\" disabled\n  edit 100\n  button 1 \"OK\"  button 91 \"B\" hidden  button 57670 "
      "\"Help\"");
  NameDialog dialog;
  auto isCentred = [](CDialog& d) {
    const Point middle = middleOf(d.GetWindowRect());
    return std::abs(middle.x - GetSystemMetrics(SM_CXSCREEN) / 2) < 5 &&
           std::abs(middle.y - GetSystemMetrics(SM_CYSCREEN) / 2) < 5;
  };
  DialogScript(kStage)
      .step("be centred", isCentred)
      .step("open unasked", [&](CDialog&) { return dialog.asked == 0; })
      .step("find the first stop",
            [&](CDialog&) { return dialog.GetFirstTabStop()->GetDlgCtrlID() == kTested; })
      .step("find the last stop", [&](CDialog&) { return dialog.GetLastTabStop()->GetDlgCtrlID() == IDOK; })
      .step("refuse to save", [](CDialog& d) { return !d.UpdateData(true); })
      .press(IDOK)
      .setText(kTested, "Ann")
      .press(IDOK)
      .queue();
  CHECK(dialog.DoModal() == IDOK);
  // The three times are the attempt to save with UpdateData, the OK that is refused while the edit
  // is empty, and the OK after "Ann" has been entered.
  CHECK(dialog.asked == 3);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("A simple tree fills each branch once, and shows what its owner cannot do") {
  Stage stage("list 99 100x80");
  stage.open();
  Orchard orchard;
  VSimpleTree tree(orchard);
  auto create = [&] {
    return tree.Create(WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS | TVS_LINESATROOT, {0, 0, 150, 120}, &stage,
                       kTested);
  };
  orchard.failing = true;
  DialogScript::answer("Not supported.", IDOK);
  CHECK(!create());
  orchard.failing = false;
  REQUIRE(create());
  const HTREEITEM apple = tree.GetItemAtIndex(0), pear = tree.GetItemAtIndex(1);
  stage.play(userSteps("Open+Apple Close+Apple Open+Apple"));
  // FillChildren adds one row per call, so a second filling when Apple is opened again would give
  // 2.
  CHECK(tree.GetChildCount(apple) == 1);

  orchard.failing = true;
  DialogScript::answer("Not supported.", IDOK);
  stage.play(userSteps("Open+Pear"));
  CHECK(!tree.IsItemExpanded(pear));
  // A branch whose filling failed stays closed, but it is not given up: it opens as soon as the
  // owner succeeds.
  orchard.failing = false;
  stage.play(userSteps("Open+Pear"));
  CHECK(tree.IsItemExpanded(pear));
}
