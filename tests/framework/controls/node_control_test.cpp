/*
 * Drives a tree whose reactions are written by a derived class, and checks its nodes, its
 * selection and the notices it gives. Members fills itself in InitControl and notes each click,
 * activation and drag with the text of the node concerned. NodeStage opens the dialog first and
 * then attaches the tree to the control. The tests play steps and compare two strings: shown() for
 * the visible order and selection, and heard for the notices.
 */
#include "framework/controls/node_control.h"

#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
// Year (gets Spring and Fall when it is opened), Empty (has no children after all), Total (with a check box)
struct Members : CNodeCtrl {
  bool InitControl() override {
    // The pictures come before the nodes, because add tells by these numbers how a node gets its
    // picture; 0 means none.
    pair = DefinePicturePair(*LoadBitmap("4363"), *LoadBitmap("4364"));
    checkBox = DefinePicture(*LoadBitmap("SELECTFIELDU"), *LoadBitmap("SELECTFIELDD"));
    year = add(0, "Year", pair);
    add(0, "Empty", pair);
    add(0, "Total", checkBox);
    return CNodeCtrl::InitControl();
  }
  // The record is only a form to fill in: inserting makes the node from it, FindRecordNode needs
  // it to find that node, and it is freed at the end.
  HTREEITEM add(HTREEITEM parent, std::string_view text, int picture = 0) {
    NodeRecord record = CreateRecord();
    SetRecordText(record, text);
    SetRecordData(record, uintptr_t(this));
    if (picture)
      CHECK((picture == pair ? SetRecordPicture(record, pair) : SetRecordStatePicture(record, picture)));
    CHECK(InsertRecord(parent, record));
    HTREEITEM node = FindRecordNode(record);
    FreeRecord(record);
    return node;
  }
  void note(std::string what) { addWord(heard, what + GetItemText(GetNotifyNode())); }
  intptr_t OnNodeClick() override {
    // Some clicks come with this flag and count as an activation: they note "activate:" alone,
    // without a word for the click.
    if (GetNotifyFlag163()) return OnNodeActivate();
    note(GetNotifyPicture() == checkBox ? "box:" : GetNotifyFlag171() ? "click:" : "row:");
    return 0;
  }
  intptr_t OnNodeActivate() override {
    note("activate:");
    HTREEITEM node = GetNotifyNode();
    // The children are made at the first opening. The count keeps a later opening from adding them
    // again.
    if (node == year && !GetChildCount(node))
      for (auto* text : {"Spring", "Fall"}) add(node, text);
    // Opens a closed node and closes an open one. If that fails, as for Empty, the node is marked
    // childless, and the Right key then does nothing on it.
    if (!ExpandNode(node, !IsNotifyNodeExpanded())) MarkNodeChildless(node);
    return 0;
  }
  intptr_t OnNodeBeginDrag() override {
    note("drag:");
    return 0;
  }
  std::string shown() {  // Selected nodes have a star.
    std::string words;
    for (int i = 0; i < GetNodeCount(); ++i)
      addWord(words, GetItemText(GetNodeAtIndex(i)) + (IsIndexSelected(i) ? "*" : ""));
    return words;
  }
  int pair = 0, checkBox = 0;
  HTREEITEM year = 0;
  std::string heard;
};

struct NodeStage : Stage {
  NodeStage() : Stage("tree 100 120x140") {
    open();
    // Attaching comes after open(), since the control must exist. The rest is pointless without
    // it, so the test stops here if it fails.
    REQUIRE(nodes.SubclassDlgItem(kTested, *this));
  }
  Members nodes;
};
}  // namespace

TEST_CASE("clicks and keys in a tree of nodes") {
  // With several selected, Down moves without touching the selection and Space adds the node it
  // has reached. Fall stays selected while Year is closed and has its star again afterwards.
  const struct {
    bool multiSelect;
    const char *before, *step, *shown, *heard;
  } cases[] = {
      {false, "Year", "Ctrl+Total", "Year Empty Total*", "click:Total"},
      {false, "", "Check+Total", "Year Empty Total*", "box:Total"},
      {false, "Year", "{Down}", "Year Empty* Total", ""},
      {false, "", "Open+Year", "Year Spring Fall Empty Total", "activate:Year"},
      {false, "Open+Year", "Close+Year", "Year Empty Total", "activate:Year"},
      {false, "", "Twice+Year", "Year* Spring Fall Empty Total", "click:Year activate:Year"},
      {false, "Year", "{Right}", "Year* Spring Fall Empty Total", "activate:Year"},
      {false, "Open+Empty Empty", "{Right}", "Year Empty* Total", ""},
      {true, "Year", "Ctrl+Total", "Year* Empty Total*", "click:Total"},
      {true, "Year Ctrl+Total", "Ctrl+Year", "Year Empty Total*", "click:Year"},
      {true, "Total", "Shift+Year", "Year* Empty* Total*", "click:Year"},
      {true, "Year Ctrl+Total", "Empty", "Year Empty* Total", "click:Empty"},
      {true, "Year", "{Down}{Down}{Space}", "Year* Empty Total*", ""},
      {true, "Open+Year Fall Close+Year", "Open+Year", "Year Spring Fall* Empty Total", "activate:Year"},
  };
  for (auto& c : cases) {
    INFO(std::string(c.before), " then ", std::string(c.step));
    NodeStage stage;
    if (c.multiSelect) stage.nodes.EnableMultiSelect();
    stage.play(userSteps(c.before));
    stage.nodes.heard.clear();
    stage.play(userSteps(c.step));
    CHECK(stage.nodes.shown() == c.shown);
    CHECK(stage.nodes.heard == c.heard);
  }
}

TEST_CASE("nodes by position, level and place") {
  NodeStage stage;
  Members& nodes = stage.nodes;
  stage.play(userSteps("Open+Year"));
  // The open tree begins as Year, Spring, Fall, Empty, Total. Position 2 puts Summer between
  // Year's children, 0 goes before everything, and 99, far past the end, becomes the last node at
  // the top level.
  for (auto [position, text] : {std::pair{2, "Summer"}, {0, "First"}, {99, "Last"}}) {
    NodeRecord record = nodes.CreateRecord();
    nodes.SetRecordText(record, text);
    CHECK(nodes.InsertRecordAtPosition(position, record));
    nodes.FreeRecord(record);
    // A record that has been freed must be refused.
    CHECK_FALSE(nodes.InsertTopLevelRecord(record));
  }
  nodes.SetFocusIndex(6);
  CHECK(nodes.shown() == "First Year Spring Summer Fall Empty Total* Last");
  writeLook(stage, "nodes");
  CHECK(nodes.GetNodeLevel(nodes.GetNodeAtIndex(3)) == 1);
  CHECK(nodes.GetTopLevelCount() == 5);
  CHECK(nodes.GetTopLevelNode(1) == nodes.year);
  CHECK(nodes.GetIndexData(1) == uintptr_t(&nodes));

  Rect text;
  REQUIRE(nodes.GetItemRect(nodes.year, text, true));
  // HitTest keeps the node it found, and GetHitNode reads it afterwards.
  CHECK(nodes.HitTest(middleOf(text)));
  CHECK(nodes.GetHitNode() == nodes.year);
  nodes.heard.clear();
  dragMouse(nodes, {middleOf(text), middleOf(text) + Point{0, 40}});
  CHECK(nodes.heard == "drag:Year");

  nodes.SelectAll(true);
  nodes.DeleteChildNodes(nodes.year);
  nodes.DeleteNode(nodes.GetNodeAtIndex(0));
  CHECK(nodes.shown() == "Year* Empty* Total* Last*");
  // Everything was selected, and the four deleted nodes have to leave the count as well.
  CHECK(nodes.GetSelectedCount() == 4);
}
