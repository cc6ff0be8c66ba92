// Drags whose owner or target says what a drop does.
#include "designer/dragging/detail_field_list.h"
#include "designer/dragging/drag_drop_tree.h"
#include "designer/dragging/field_drag_list_box.h"
#include "designer/dragging/item_drag_lists.h"
#include "designer/dragging/node_tree.h"
#include "designer/fields/field_tree_filler.h"
#include "framework/dialogs/control_object.h"
#include "framework/dialogs/private_messages.h"
#include "platform/window/application.h"
#include "platform/window/pointer.h"
#include "support/stage.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

// A window that takes drops, and notes what it gets.
struct Target : CWnd {
  std::string got;
  // `takes` is the answer to a query for a drop. `movesPoint` makes the query also change the
  // point that came with it.
  bool takes = true, movesPoint = false;

  intptr_t OnMessage(const Msg& m) override {
    if (m.id == QM_QUERY_DROP) {
      // lParam points to the sender's own point, so the change is visible to the sender when the
      // query returns.
      if (movesPoint) ++reinterpret_cast<Point*>(m.lParam)->x;
      return takes;
    }
    if (m.id != QM_DROP) return CWnd::OnMessage(m);
    // A drop may come without a list of items; it is noted as "something", so that it differs from
    // no drop at all.
    if (!m.lParam)
      addWord(got, "something");
    else
      for (const VFieldListItem* item : *reinterpret_cast<QMPtrArray<VFieldListItem>*>(m.lParam))
        addWord(got, item->GetText());
    return 0;
  }
};

// The stage of a control, with a target over its second one.
struct DropStage : Stage {
  // Control 101 is a placeholder whose rectangle the target takes over, so the layout of the stage
  // decides where the target lies.
  explicit DropStage(const std::string& rows) : Stage(rows + "  text 101 \"\" 60x60  space 9x9") {}
  Target target;
  // Must run before a drag: the target can be created only when the stage has a window and its
  // controls have their places.
  void openWithTarget() {
    open();
    REQUIRE(target.Create(this, GetDlgItem(101)->GetWindowRectInParent(), 200));
    target.ShowWindow();
    // The target shares its rectangle with control 101 and has to lie above it to be the window
    // found under the pointer.
    target.BringWindowToTop();
  }
  // Moves nine pixels within the source to begin the drag, then goes to `to`. The pointer is read
  // before the release; an empty result means that no drag pointer was shown.
  std::string drag(CWnd& from, Point row, const MousePlace& to, const char* typed = "") {
    std::string pointer;
    dragMouse({{&from, row}, {&from, row + Point{9, 0}}, to}, 0, [&] {
      pointer = pointerOf(from);
      if (*typed) play(DialogScript(kStage).keys(typed));
    });
    return pointer;
  }
  MousePlace onTarget() { return {&target, {20, 20}}; }
};

}  // namespace

TEST_CASE("The owner of a list says what a drop at each place would do") {
  // Answers the list's questions with a fixed number and notes where a drop ended. Anything else
  // goes on to the stage.
  struct Owner : DropStage {
    ControlObject<VFieldDragListBox> list{this, kTested};
    intptr_t answer = 0;
    std::string heard;
    Owner() : DropStage("list 100 multiselect 60x60") { openWithTarget(); }
    intptr_t OnMessage(const Msg& m) override {
      if (m.id == VM_FIELD_DRAG) return answer;
      if (m.id != VM_FIELD_DROP) return DropStage::OnMessage(m);
      const VFieldDrag& drag = dragIn(m);
      CHECK(drag.source == &list);
      // The point of the drag is looked up on the screen, which shows that the list passes the
      // place of the release and not that of the press.
      addWord(heard, windowFromPoint(drag.current) == &target ? "on-target" : "elsewhere");
      return 0;
    }
  };
  // The answer picks the pointer: 0 shows the one for copying, with another shape for several
  // rows, 1 the one for moving, and 2 refuses. Even after a refusal the owner is told of the drop;
  // after Escape it hears nothing.
  const struct {
    const char* selected;
    intptr_t answer;
    const char *typed, *pointer, *heard;
  } cases[] = {{"Ana", 0, "", "DragDropCursor", "on-target"},
               {"Ana Ctrl+Bo", 0, "", "DragMultiObjCur", "on-target"},
               {"Ana", 1, "", "MoveCursor", "on-target"},
               {"Ana", 2, "", "30982", "on-target"},
               {"Ana", 0, "{Escape}", "DragDropCursor", ""}};
  for (const auto& c : cases) {
    Owner owner;
    owner.answer = c.answer;
    for (const char* name : {"Ana", "Bo"}) owner.list.AddString(name);
    owner.play(userSteps(c.selected));
    CHECK(owner.drag(owner.list, middleOf(owner.list.GetItemRect(0)), owner.onTarget(), c.typed) ==
          c.pointer);
    CHECK(owner.heard == c.heard);
  }

  Owner owner;
  owner.list.AddString("Ana");
  const Rect row = owner.list.GetItemRect(0);
  owner.list.DrawDropMark(owner.list.ClientToScreen(middleOf(row)));
  // A point 20 pixels below the last row still marks that row.
  owner.list.DrawDropMark(owner.list.ClientToScreen({5, row.bottom + 20}));
  CHECK(dropMarkOf(owner.list) == row);
  // An empty point takes the mark away.
  owner.list.DrawDropMark({});
  CHECK_FALSE(dropMarkOf(owner.list));
  // With `canDrag` off the same movement of the mouse shows no drag pointer.
  owner.list.canDrag = false;
  CHECK(owner.drag(owner.list, middleOf(row), owner.onTarget()) == "");
}

TEST_CASE("Fields are dragged from a tree onto any window that takes them") {
  TestReport report;
  VFieldTreeFiller filler{FieldListing::All};
  filler.SetReport(&report.fields());
  DropStage stage("tree 100 120x140");
  stage.openWithTarget();
  VDragDropTree tree(filler);
  REQUIRE(tree.Create(WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS, {0, 0, 200, 200}, &stage, 300,
                      /*multiSelect=*/true));
  tree.BringWindowToTop();
  // The tree covers the left part of the stage, where the target was first placed, so the target
  // moves to its right.
  stage.target.MoveWindow({210, 0, 300, 100});

  const HTREEITEM amount = tree.FindItemByText("Amount", false), date = tree.FindItemByText("Date", false);
  const HTREEITEM table = tree.GetParentItem(amount);
  REQUIRE(amount);
  REQUIRE(date);
  REQUIRE(tree.SelectItems(amount, amount));
  // Adds to the selection that SelectItems began. The table node is selected too, but the target
  // gets just "Amount Date", because the table is no field.
  for (const HTREEITEM node : {date, table}) tree.SetItemState(node, TVIS_SELECTED, TVIS_SELECTED);
  // Scrolls before it measures. The place holds only until the tree scrolls again, so it is asked
  // for anew before each drag.
  const auto placeOf = [&](HTREEITEM node) {
    Rect text;
    REQUIRE(tree.EnsureVisible(node));
    REQUIRE(tree.GetItemRect(node, text, true));
    return middleOf(text);
  };

  // A target that declines the query gets the refusing pointer and no drop, which is why `got` is
  // still empty after this drag and the next, ended by Escape.
  stage.target.takes = false;
  CHECK(stage.drag(tree, placeOf(amount), stage.onTarget()) == "30982");
  stage.target.takes = true;
  CHECK(stage.drag(tree, placeOf(amount), stage.onTarget(), "{Escape}") == "DragDropCursor");
  CHECK(stage.target.got == "");
  CHECK(stage.drag(tree, placeOf(amount), stage.onTarget()) == "DragDropCursor");
  CHECK(stage.target.got == "Amount Date");
  // Pressing on the table itself starts no drag, although it is selected.
  CHECK(stage.drag(tree, placeOf(table), stage.onTarget()) == "");
}

TEST_CASE("A list of fields drags onto any window, or only onto its siblings") {
  TestReport report;
  // Works for any stage with a `list` and a target. An empty `got` means that the target should
  // receive the text of the dragged row.
  const auto check = [&](auto& stage, const char* got) {
    VFieldItemDragList& list = stage.list;
    REQUIRE(list.FillFromReport(report.fields(), {}) == 0);
    // Rows without a field are passed over; the first one that has a field is dragged.
    int row = 0;
    while (row < list.GetCount() && !list.GetItems()[row]->GetField()) ++row;
    REQUIRE(row < list.GetCount());
    // Scrolls the row to the top, so that its rectangle lies inside the list and can be pressed.
    list.SetTopIndex(row);
    CHECK(stage.drag(list, middleOf(list.GetItemRect(row)), stage.onTarget()) == "DragDropCursor");
    CHECK(stage.target.got == (*got ? got : list.GetItems()[row]->GetText()));
  };
  struct Plain : DropStage {
    ControlObject<VFieldItemDragList> list{this, kTested};
    Plain() : DropStage("list 100 90x90") { openWithTarget(); }
  } plain;
  // This list sends its drop without items, which the target notes as "something".
  check(plain, "something");

  struct Sibling : DropStage {
    ControlObject<VSiblingFieldItemDragList> list{this, kTested};
    Sibling() : DropStage("list 100 multiselect 90x90") { openWithTarget(); }
  } sibling;
  // The list has not been filled yet, so there is no row at this point to drag.
  CHECK(sibling.drag(sibling.list, {5, 5}, sibling.onTarget()) == "");
  // From here the target also changes the point sent with the query, and the drag must still
  // succeed.
  sibling.target.movesPoint = true;
  check(sibling, "");
}

TEST_CASE("A list of details hands drops on to its page") {
  struct Page : Stage {
    ControlObject<VDetailFieldDragListBox> list{this, kTested};
    Page() : Stage("list 100 60x60") {
      // The page notes both messages by name, which shows that the list passes them on and in
      // which order.
      describe = [](const Msg& m) {
        return m.id == QM_DROP ? "drop" : m.id == QM_QUERY_DROP ? "query" : "";
      };
      open();
    }
  } page;
  CHECK_FALSE(page.list.changedByDrag);
  // The messages are sent straight to the list, without a mouse, and it must record the change as
  // well as hand them on.
  page.list.SendMessage(QM_QUERY_DROP);
  page.list.SendMessage(QM_DROP);
  CHECK(page.list.changedByDrag);
  CHECK(page.takeHeard() == "query drop");
}

TEST_CASE("The nodes of a tree load, open and drag as their class says") {
  // Nodes that decide by their text: "Year" gets two leaves when it is loaded and refuses to be
  // dragged, and the others load nothing and may be dragged.
  struct Member : VTreeNode {
    using VTreeNode::VTreeNode;
    bool LoadChildren() override {
      // Loading again must not add the seasons twice, so a node that has children is left alone.
      if (GetText() != "Year" || !GetChildren().empty()) return true;
      for (const char* season : {"Spring", "Fall"}) {
        auto child = std::make_unique<Member>(season);
        child->isBranch = false;
        AddChild(std::move(child));
      }
      return true;
    }
    bool CanDrag() const override { return GetText() != "Year"; }
  };
  struct Owner : DropStage {
    VTreeControl tree;
    intptr_t allows = 1, answer = 0;
    std::string heard;
    Owner() : DropStage("tree 100 90x90") {
      openWithTarget();
      // Attaches to the control that the stage has already created, so the stage must be open
      // before this.
      REQUIRE(tree.SubclassDlgItem(kTested, *this));
      for (const char* name : {"Year", "Total"}) REQUIRE(tree.AddNode(std::make_unique<Member>(name)));
    }
    intptr_t OnMessage(const Msg& m) override {
      switch (m.id) {
        case VM_TREE_CLICK: addWord(heard, m.wParam == TREE_CLICK ? "click" : "twice"); return 0;
        // Zero forbids the drag before it begins, whatever the node says. The answer to
        // VM_TREE_DRAG merely chooses the pointer while the drag is under way.
        case VM_TREE_BEGIN_DRAG: return allows;
        case VM_TREE_DRAG: return answer;
        case VM_TREE_DROP: addWord(heard, "drop:" + treeDragIn(m).node->GetText()); return 0;
      }
      return DropStage::OnMessage(m);
    }
    Point placeOf(const VTreeNode& node) {
      Rect text;
      REQUIRE(tree.GetItemRect(node.GetHandle(), text, true));
      return middleOf(text);
    }
  } owner;

  // A single click on Year is enough to load its children and open it; the owner hears of it once.
  owner.play(userSteps("Year"));
  VTreeNode& year = *owner.tree.GetNodes()[0];
  CHECK(year.IsExpanded());
  // Taking the notes also empties them, so that the next check sees only what came later.
  CHECK(std::exchange(owner.heard, "") == "click");
  std::string all;
  VTreeNodeIterator nodes(owner.tree);
  while (const VTreeNode* node = nodes.Next()) addWord(all, node->GetText());
  // The nodes come level by level: both roots first, then the children of Year.
  CHECK(all == "Year Total Spring Fall");

  const VTreeNode& fall = *year.GetChildren()[1];
  CHECK(owner.drag(owner.tree, owner.placeOf(fall), owner.onTarget()) == "DragDropCursor");
  owner.answer = 2;
  CHECK(owner.drag(owner.tree, owner.placeOf(fall), owner.onTarget()) == "30982");
  // Lets pending messages arrive before the notes are read. Two drops are heard, the second in
  // spite of the refusing pointer.
  PumpMessages();
  CHECK(std::exchange(owner.heard, "") == "drop:Fall drop:Fall");
  owner.allows = 0;
  CHECK(owner.drag(owner.tree, owner.placeOf(fall), owner.onTarget()) == "");
  CHECK(owner.drag(owner.tree, owner.placeOf(year), owner.onTarget()) == "");

  // SetDropTargetAt takes a point on the screen, whereas placeOf() gives one in the tree.
  owner.tree.SetDropTargetAt(owner.tree.ClientToScreen(owner.placeOf(fall)));
  CHECK(owner.tree.GetDropTarget() == &fall);
  // Removing the node must also clear the tree's drop target, which would otherwise point to a
  // node that is gone. `fall` refers to the same node and must not be used after this.
  year.GetChildren()[1]->Remove();
  CHECK_FALSE(owner.tree.GetDropTarget());
  CHECK(year.GetChildren().size() == 1);
}
