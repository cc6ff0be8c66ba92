/*
 * Works a tree control with mouse and keys and compares its selection and the messages to its
 * owner, including their order. TreeStage builds a small tree, and its tell() turns messages into
 * words such as "to?Pear" and also supplies the children of Nuts when the tree asks for them. Most
 * tables run through checkTree, which plays the preparation, forgets its words, sets what the
 * owner refuses, and then plays and judges one step. The later tests change the tree while it is
 * asking, or check label editing, locking, searching, scrolling, check marks and menus.
 */
#include <map>

#include "framework/controls/tree_control.h"
#include "framework/dialogs/control_object.h"
#include "framework/dialogs/private_messages.h"
#include "platform/window/application.h"
#include "platform/window/command_ui.h"
#include "platform/window/menu.h"
#include "platform/window/picture.h"
#include "platform/window/scroll.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
struct HookedTree : ControlObject<QMTreeCtrl> {
  using ControlObject::ControlObject;
  void OnItemClick(HTREEITEM item, uint32_t part) override {
    // Switches between the two check pictures: 3 - 1 = 2 and 3 - 2 = 1. Clicks on other parts of
    // the item leave the check alone.
    if (part == TVHT_ONITEMSTATEICON) SetItemCheck(item, 3 - GetItemCheck(item));
  }
  void OnLockedInput() override { ++lockedInputs; }
  int lockedInputs = 0;
};

// Fruit (open: Apple, Pear), Nuts (gets Almond and Walnut when it is opened), Bread
struct TreeStage : Stage {
  explicit TreeStage(bool multiSelect, std::string words = "") : Stage("tree 100 120x140 " + words) {
    open();
    if (multiSelect) tree.EnableMultiSelect();
    HTREEITEM fruit = tree.InsertRootItem("Fruit");
    for (auto* text : {"Apple", "Pear"}) tree.InsertChildItem(fruit, text);
    // Has no children yet but is marked as having some, so that it can be opened and the tree asks
    // for them.
    tree.InsertRootItem("Nuts", QMTreeCtrl::kNoCheck, true);
    tree.InsertRootItem("Bread");
    tree.Expand(fruit, true);
    // Forgets what the filling announced. The words are defined only after that, so a test hears
    // nothing but its own steps.
    takeHeard();
    describe = [this](const Msg& m) {
      return tell(m);
    };
  }
  std::string tell(const Msg& m) {
    static const std::map<uint32_t, std::string> kNames = {
        {QM_TREE_EXPANDING, "open?"},       {QM_TREE_COLLAPSING, "close?"},
        {QM_TREE_EXPANDED, "open:"},        {QM_TREE_COLLAPSED, "closed:"},
        {QM_TREE_SEL_CHANGING, "to?"},      {QM_TREE_SEL_CHANGED, "at:"},
        {QM_TREE_RIGHT_CLICK, "right:"},    {QM_TREE_DOUBLE_CLICK, "double:"},
        {QM_TREE_BEGIN_DRAG, "drag:"},      {QM_TREE_BEGIN_LABEL_EDIT, "edit?"},
        {QM_TREE_END_LABEL_EDIT, "edited?"}};
    if (m.key() == notify(kTested, TVN_KEYDOWN)) return "key";
    // Messages without a word, and those from another control, count as nothing.
    if (!kNames.contains(m.id) || m.wParam != kTested) return "";
    auto item = HTREEITEM(m.lParam);
    // Acts like an owner that fills an item on demand. NeedsChildren keeps a second opening from
    // adding the children twice. It happens even when the opening is then refused.
    if (m.id == QM_TREE_EXPANDING && tree.NeedsChildren(item))
      for (auto* text : {"Almond", "  Walnut"}) tree.InsertChildItem(item, text);
    return kNames.at(m.id) + tree.GetItemText(item);
  }
  std::string selection() {  // The caret has a star.
    std::string words;
    for (HTREEITEM item = tree.GetFirstSelectedItem(); item; item = tree.GetNextSelectedItem(item))
      addWord(words, tree.GetItemText(item) + (item == tree.GetSelectedItem() ? "*" : ""));
    return words;
  }
  // Finds an item by the beginning of its text. The search also looks into closed items, so one
  // that gets as far as Nuts can have its children made.
  HTREEITEM item(std::string_view text) { return tree.FindItemByText(text, false); }
  HookedTree tree{this, kTested};
};

// What stands in refused is the word of a question without the item's name, such as "to?"; the
// stage says no to it.
struct TreeCase {
  const char *before, *step, *selected, *heard, *refused = "";
};
void checkTree(bool multiSelect, const TreeCase& c) {
  INFO(std::string(c.before), " then ", std::string(c.step));
  TreeStage stage(multiSelect);
  stage.play(userSteps(c.before));
  stage.takeHeard();
  // Set only now, so that the preparation is not refused as well.
  stage.refused = c.refused;
  stage.play(userSteps(c.step));
  CHECK(stage.selection() == c.selected);
  CHECK(stage.takeHeard() == c.heard);
}
}  // namespace

TEST_CASE("clicks and keys in a tree that selects one item") {
  // A refused question leaves the selection as it was, and the message that would follow does not
  // come. Closing Fruit while Pear is selected moves the selection to Fruit, with its own
  // question, before the closing is reported. A right click does not select here.
  const TreeCase cases[] = {
      {"", "Pear", "Pear*", "to?Pear at:Pear"},
      {"Pear", "Pear", "Pear*", "to?Pear at:Pear"},  // It is announced once more.
      {"Apple", "Ctrl+Pear", "Pear*", "to?Pear at:Pear"},
      {"Apple", "Pear", "Apple*", "to?Pear", "to?"},
      {"Apple", "{Shift+Down}", "Pear*", "key to?Pear at:Pear"},
      {"Apple", "Right+Pear", "Apple*", "right:Pear"},
      {"", "Twice+Bread", "Bread*", "to?Bread double:Bread at:Bread"},
      {"", "Open+Nuts", "", "open?Nuts open:Nuts"},
      {"", "Open+Nuts", "", "open?Nuts", "open?"},
      {"Pear", "Close+Fruit", "Fruit*", "close?Fruit to?Fruit at:Fruit closed:Fruit"},
      {"Pear", "Close+Fruit", "Pear*", "close?Fruit", "close?"},
  };
  for (auto& c : cases) checkTree(false, c);
}

TEST_CASE("clicks and keys in a tree that selects several items") {
  // A missing star means that the caret is on an item that is not selected, as after Ctrl took
  // Pear out. Shift selects from the anchor, so "Pear Shift+Bread" and then Shift+Fruit gives
  // Fruit to Pear. A right click elsewhere leaves two selected items alone but replaces a single
  // one. With Shift the question comes before the key is reported, without it after. Home on a
  // caret that is already at the top still narrows the selection, but announces no change.
  const TreeCase cases[] = {
      {"Apple", "Pear", "Pear*", "to?Pear at:Pear"},
      {"Apple", "Ctrl+Bread", "Apple Bread*", "to?Bread at:Bread"},
      {"Apple Ctrl+Pear Ctrl+Bread", "Ctrl+Pear", "Apple Bread", "to?Pear at:Pear"},
      {"Apple Ctrl+Bread", "Apple", "Apple*", "to?Apple at:Apple"},
      {"Apple", "Shift+Nuts", "Apple Pear Nuts*", "to?Nuts at:Nuts"},
      {"Pear Shift+Bread", "Shift+Fruit", "Fruit* Apple Pear", "to?Fruit at:Fruit"},
      {"", "Shift+Pear", "Pear*", "to?Pear at:Pear"},
      {"Apple Ctrl+Bread", "Pear", "Apple Bread*", "to?Pear", "to?"},
      {"Apple", "{Shift+Down}", "Apple Pear*", "to?Pear key at:Pear"},
      {"Apple Shift+Nuts", "{Shift+Up}", "Apple Pear*", "to?Pear key at:Pear"},
      {"Bread", "{Shift+Down}", "Bread*", "key"},
      {"Fruit Shift+Pear", "{Down}", "Nuts*", "key to?Nuts at:Nuts"},
      {"Fruit Shift+Pear", "{Down}", "Fruit Apple Pear*", "key to?Nuts", "to?"},
      {"Pear Shift+Bread", "{Down}", "Bread*", "key"},
      {"Apple", "Right+Pear", "Pear*", "to?Pear right:Pear at:Pear"},
      {"Apple Ctrl+Pear", "Right+Bread", "Apple Pear*", "right:Bread"},
      {"Apple Ctrl+Pear Ctrl+Pear", "Right+Bread", "Bread*", "to?Bread right:Bread at:Bread"},
      {"Apple Ctrl+Pear Ctrl+Pear", "Right+Bread", "Apple", "to?Bread right:Bread", "to?"},
      {"Apple Ctrl+Bread", "{Home}", "Fruit*", "key to?Fruit at:Fruit"},
      {"Apple Ctrl+Pear", "{Left}", "Fruit*", "key to?Fruit at:Fruit"},
      {"Bread Ctrl+Fruit", "{Home}", "Fruit*", "key"},
      {"", "Twice+Bread", "Bread*", "to?Bread double:Bread at:Bread"},
      {"Apple Shift+Nuts Close+Fruit", "Open+Fruit", "Nuts*", "open?Fruit open:Fruit"},
      // The anchor is hidden, so the range begins at the caret.
      {"Apple Ctrl+Bread Close+Fruit", "Shift+Nuts", "Nuts* Bread", "to?Nuts at:Nuts"},
  };
  for (auto& c : cases) checkTree(true, c);
}

TEST_CASE("the row to which the keys extend a selection is wholly in sight") {
  TreeStage stage(true);
  for (int i = 0; i < 20; ++i) stage.tree.InsertRootItem("Cake");
  stage.play(userSteps("Apple"));
  // Twenty steps lead from Apple over Pear, Nuts and Bread to the seventeenth Cake. The check is
  // made after each step, since a row could be cut at the lower edge at any of them.
  for (int i = 0; i < 20; ++i) {
    stage.play(userSteps("{Shift+Down}"));
    Rect row;
    REQUIRE(stage.tree.GetItemRect(stage.tree.GetSelectedItem(), row, false));
    CHECK(row.bottom <= stage.tree.GetClientRect().bottom);
  }
}

TEST_CASE("what the program deletes or closes is neither anchor nor selected") {
  TreeStage stage(true);
  stage.play(userSteps("Apple Ctrl+Nuts"));
  stage.tree.DeleteItem(stage.item("Apple"));
  // Apple is gone, so the range runs from Nuts up to Pear.
  stage.play(userSteps("Shift+Pear"));
  CHECK(stage.selection() == "Pear* Nuts");
  writeLook(stage, "tree");

  stage.play(userSteps("Ctrl+Bread"));
  // Closing hides Pear and takes it out of the selection, and opening again does not bring it
  // back. While it is hidden, no range can be made with it.
  stage.tree.Expand(stage.item("Fruit"), false);
  CHECK_FALSE(stage.tree.SelectItems(stage.item("Pear"), stage.item("Nuts")));
  stage.tree.Expand(stage.item("Fruit"), true);
  CHECK(stage.selection() == "Nuts Bread*");
  CHECK(stage.tree.GetSelectedCount() == 2);

  stage.takeHeard();
  // Two items are still selected here, but emptying the tree must not ask or announce anything.
  stage.tree.DeleteAllItems();
  CHECK(stage.takeHeard() == "");
}

TEST_CASE("a drag begins beyond the system's distance, with the whole selection") {
  const struct {
    // Pixels beyond SM_CXDRAG. At exactly that distance there is no drag, and the release selects
    // Apple alone; one pixel more drags both items and leaves the selection untouched.
    int beyond;
    const char *selected, *heard;
  } cases[] = {{0, "Apple*", "to?Apple at:Apple"}, {1, "Apple Pear*", "drag:Apple"}};
  for (auto& c : cases) {
    TreeStage stage(true);
    stage.play(userSteps("Apple Ctrl+Pear"));
    stage.takeHeard();
    Rect text;
    REQUIRE(stage.tree.GetItemRect(stage.item("Apple"), text, true));
    dragMouse(stage.tree,
              {middleOf(text), middleOf(text) + Point{GetSystemMetrics(SM_CXDRAG) + c.beyond, 0}});
    CHECK(stage.selection() == c.selected);
    CHECK(stage.takeHeard() == c.heard);
  }
}

TEST_CASE("an owner may change the tree while it is asked") {
  const struct {
    uint32_t question;
    std::function<void(TreeStage&)> act;
    const char *keys, *selected;
    // How often the question comes. Choosing Bread in answer to the question about Pear asks once
    // more, hence 2, and the outer change then still goes through to Pear.
    int asked;
  } cases[] = {
      {QM_TREE_BEGIN_LABEL_EDIT, [](TreeStage& s) { s.tree.DeleteItem(s.item("Apple")); }, "{F2}", "Pear*",
       1},
      {QM_TREE_END_LABEL_EDIT, [](TreeStage& s) { s.tree.DeleteItem(s.item("Apple")); }, "{F2}Plum{Enter}",
       "Pear*", 1},
      {QM_TREE_END_LABEL_EDIT, [](TreeStage& s) { s.tree.SelectItem(s.item("Pear")); }, "{F2}Plum{Escape}",
       "Pear*", 1},
      {QM_TREE_SEL_CHANGING, [](TreeStage& s) { s.tree.SelectItem(s.item("Bread")); }, "{Down}", "Pear*", 2},
      {QM_TREE_SEL_CHANGING, [](TreeStage& s) { s.tree.DeleteItem(s.item("Pear")); }, "{Down}", "Apple*", 1},
      {QM_TREE_SEL_CHANGING, [](TreeStage& s) { s.tree.DeleteItem(s.item("Pear")); }, "{F2}{Escape}p",
       "Apple*", 1},
  };
  for (auto& c : cases) {
    INFO(std::string(c.keys));
    // Each case needs a new tree, because the answers delete items from it.
    TreeStage stage(false, "editlabels");
    stage.play(userSteps("Apple"));
    int asked = 0;
    stage.describe = [&](const Msg& m) {
      // Counts only the question of this case and acts on the first one alone; an answer that
      // selects an item would otherwise call itself up again and again.
      if (m.id == c.question && ++asked == 1) c.act(stage);
      return std::string();
    };
    stage.play(userSteps(c.keys));
    CHECK(stage.selection() == c.selected);
    CHECK(asked == c.asked);
    // Whatever the owner did, no edit field may be left over.
    CHECK_FALSE(stage.tree.GetEditControl());
  }
}

TEST_CASE("the owner decides about the editing of a label") {
  // For the end of editing the answer works the other way round: the new text stays only if
  // "edited?" stands in refused, and without it the old text comes back. Escape keeps the old text
  // in either case, but the owner still hears of the end.
  const struct {
    const char *refused, *keys, *text, *heard;
  } cases[] = {
      {"edited?", "{F2}Plum{Enter}", "Plum", "key edit?Pear edited?Pear"},
      {"", "{F2}Plum{Enter}", "Pear", "key edit?Pear edited?Pear"},
      {"edited?", "{F2}Plum{Escape}", "Pear", "key edit?Pear edited?Pear"},
      {"edit?", "{F2}", "Pear", "key edit?Pear"},
  };
  for (auto& c : cases) {
    INFO(std::string(c.keys));
    TreeStage stage(true, "editlabels");
    stage.play(userSteps("Pear"));
    stage.takeHeard();
    stage.refused = c.refused;
    stage.play(userSteps(c.keys));
    CHECK(stage.tree.GetItemText(stage.tree.GetSelectedItem()) == c.text);
    CHECK(stage.takeHeard() == c.heard);
    // Enter and Escape belong to the edit field and must not close the dialog.
    CHECK(stage.IsWindowVisible());
  }
}

// In such a tree a click on the item with the caret could also be meant for its label. Whatever
// was selected before, the clicked item must end up as the only one, with the caret.
TEST_CASE("a click selects only the item under the mouse, also where labels are edited") {
  const struct {
    std::string before, clicked;
  } cases[] = {
      {"Apple Ctrl+Pear", "Apple"},
      {"Apple Ctrl+Pear", "Pear"},            // the caret is on it
      {"Apple Ctrl+Pear Ctrl+Pear", "Pear"},  // there it stays
      {"Pear Ctrl+Pear", "Pear"},
  };
  for (const auto& [before, clicked] : cases) {
    CAPTURE(before);
    TreeStage stage(true, "editlabels");
    stage.play(userSteps(before));
    stage.play(userSteps(clicked));
    CHECK(stage.selection() == clicked + "*");
  }
}

TEST_CASE("a tree may be locked, silent, or without the focus") {
  TreeStage stage(true);
  // The selection still moves, as the next part shows, but the owner is told nothing.
  stage.tree.notifyOwner = false;
  stage.play(userSteps("Apple"));
  CHECK(stage.takeHeard() == "");
  stage.tree.interactive = false;
  // A click, a key and a right click: three inputs that change nothing and are only counted.
  stage.play(userSteps("Pear {Down} Right+Bread"));
  CHECK(stage.selection() == "Apple*");
  CHECK(stage.tree.lockedInputs == 3);

  // The stage takes the focus first, so that the last check can tell whether the click drew it to
  // the tree.
  stage.SetFocus();
  stage.tree.interactive = true;
  stage.tree.acceptFocus = false;
  stage.play(userSteps("Pear"));
  CHECK(stage.selection() == "Pear*");
  CHECK(CWnd::GetFocus() == &stage);
}

TEST_CASE("items by text and by index") {
  TreeStage stage(false);
  const struct {
    const char* sought;
    bool contains;
    int index;
  } cases[] = {
      {"pE", false, 2}, {"ear", false, -1}, {"EA", true, 2}, {"wal", false, 5}, {"Breads", true, -1}};
  // Closed items count too. At first Bread is number 4, after Fruit, Apple, Pear and Nuts. This
  // has to be asked before the searches, which make Almond and Walnut and push Bread to 6.
  CHECK(stage.tree.GetItemText(stage.tree.GetItemAtIndex(4)) == "Bread");
  for (auto& c : cases) {
    INFO(std::string(c.sought));
    HTREEITEM found = stage.tree.FindItemByText(c.sought, c.contains);
    CHECK(stage.tree.GetItemIndex(found) == c.index);
    // Goes back from number to item. For -1 both sides are 0, as nothing was found.
    CHECK(stage.tree.GetItemAtIndex(c.index) == found);
  }
  // Five searches, but the children of Nuts are asked for only once.
  CHECK(stage.takeHeard() == "open?Nuts");
  CHECK(stage.tree.GetItemText(stage.tree.GetItemAtIndex(4)) == "Almond");
  CHECK(stage.tree.GetItemAtIndex(7) == 0);
  CHECK(stage.tree.GetChildCount(stage.item("Nuts")) == 2);
  CHECK_FALSE(stage.tree.IsItemVisible(stage.item("Almond")));

  // From Pear, the last in Fruit, it goes on to the first child of Nuts. From Walnut and from
  // Bread there is nowhere to go, and nothing stays selected.
  for (auto [from, to] : {std::pair{"Apple", "Pear*"}, {"Pear", "Almond*"}, {"Walnut", ""}, {"Bread", ""}}) {
    stage.tree.SelectNextItem(stage.item(from));
    CHECK(stage.selection() == to);
  }
  stage.tree.InsertChildItem(stage.item("Apple"), "Pip");
  // Pip lies two levels down, so opening Fruit alone would not bring it into sight.
  stage.tree.ExpandBranch(stage.item("Fruit"), {.recursive = true});
  CHECK(stage.tree.IsItemVisible(stage.item("Pip")));
}

TEST_CASE("a wide item far down gets its room when it is scrolled into sight") {
  TreeStage stage(false);
  const std::string wide(80, 'W');
  for (int i = 0; i < 3000; ++i) stage.tree.InsertRootItem("narrow");
  HTREEITEM item = stage.tree.InsertRootItem(wide);
  // Lets the tree settle while the wide item is still far out of sight. Only the scrolling that
  // follows brings it into view, and its text must then get its full width.
  PumpMessages();
  stage.tree.SendMessage(WM_VSCROLL, SB_BOTTOM);
  PumpMessages();
  Rect text;
  REQUIRE(stage.tree.GetItemRect(item, text, true));
  CHECK(text.width() >= textWidthIn(stage.tree, wide));
}

TEST_CASE("check marks are pictures from 1 on") {
  for (bool inImage : {false, true}) {
    TreeStage stage(false);
    // Chosen before the pictures are added, because it decides which of the two image lists they
    // go to.
    stage.tree.checksInImage = inImage;
    const Bitmap empty = *LoadBitmap("SELECTFIELDU"), ticked = *LoadBitmap("SELECTFIELDD");
    CHECK(stage.tree.SetImageListFromBitmap(&empty) == 1);
    CHECK(stage.tree.SetImageListFromBitmap(&ticked) == 2);
    // Two pictures make a list of three: number 0 is kept free, so that a check of 0 can mean
    // none.
    CHECK(stage.tree.GetImageList(inImage ? TVSIL_NORMAL : TVSIL_STATE).GetImageCount() == 3);
    HTREEITEM milk = stage.tree.InsertRootItem("Milk", 1);
    CHECK(stage.tree.GetItemCheck(milk) == 1);
    if (inImage) continue;
    CHECK(stage.tree.GetItemCheck(stage.item("Bread")) == 0);
    stage.play(userSteps("Check+Milk"));
    // The click went through OnItemClick, which turned 1 into 2.
    CHECK(stage.tree.GetItemCheck(milk) == 2);
  }
}

TEST_CASE("the windows around a tree update its menu") {
  TreeStage stage(false);
  stage.refused = "update";
  stage.describe = [](const Msg& m) {
    // Only command 501 gets an answer. Command 502 has to keep its check mark and stay enabled.
    if (m.key() != update(501)) return "";
    commandUi(m).Enable(false);
    return "update";
  };
  CMenu menu;
  menu.AppendMenu(MF_STRING, 501, "Delete");
  menu.AppendMenu(MF_CHECKED, 502, "Sort");
  // Sent to the tree and not to the stage: the question about 501 has to find its way to the
  // surrounding window.
  stage.tree.SendMessage(WM_INITMENUPOPUP, uintptr_t(&menu));
  CHECK(menu.GetMenuState(501, MF_BYCOMMAND) == MF_GRAYED);
  CHECK(menu.GetMenuState(502, MF_BYCOMMAND) == MF_CHECKED);
}
