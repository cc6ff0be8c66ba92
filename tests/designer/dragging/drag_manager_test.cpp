/*
 * Drags rows by mouse between two list boxes and from a tree into one, and compares the pointer,
 * the rows and the messages that the owner hears. A list box reports a drop but does not insert
 * the item: the owner does that while it handles the message. Removing the dragged row is the work
 * of the source list, which the owner merely notes. The notes gather until they are taken, so a
 * test takes them after each drag it judges.
 */
#include "designer/dragging/drag_manager.h"

#include "designer/fields/field_tree_filler.h"
#include "framework/dialogs/private_messages.h"
#include "platform/window/pointer.h"
#include "support/stage.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

constexpr uint16_t kOther = 101;
// No row has this index; at() turns it into a point near the stage's lower right corner, outside
// both lists.
constexpr int kNowhere = -1;

// Two lists side by side. Their owner does what the messages say, and notes them.
struct Lists : Stage {
  FieldItems leftItems, rightItems;
  DragManagerListBox left{this, kTested, leftItems, {.allowsReorder = true}};
  DragManagerListBox right{this, kOther, rightItems, {}};

  Lists() : Stage("list 100 multiselect ownerdraw 60x80  list 101 ownerdraw 60x80  text \"Nothing\"") {
    // The answer is the note that takeHeard() later returns, but obey() also changes the lists, so
    // the messages have their effect here.
    describe = [this](const Msg& m) {
      return obey(m);
    };
    open();
    for (const char* name : {"Ana", "Bo", "Cem", "Dot"}) left.InsertItem(makeItem(name), -1);
    for (const char* name : {"Xi", "Yu"}) right.InsertItem(makeItem(name), -1);
    // Discards what was noted while the lists were being filled, so that a test hears just its own
    // actions.
    takeHeard();
  }

  static std::unique_ptr<VFieldListItem> makeItem(std::string name) {
    return std::make_unique<VFieldListItem>(VFieldListItem::Kind::ReportField, std::move(name));
  }

  DragManagerListBox& listOf(const Msg& m) { return m.wParam == left.handle() ? left : right; }

  std::string obey(const Msg& m) {
    // Inserts below the list's current row. Dropping Bo on Xi makes row 0 current, so Bo goes in
    // at 1 and gives "Xi Bo Yu". With no current row the index is -1, and -1 + 1 = 0 puts the item
    // at the top.
    const auto insert = [&](const VFieldListItem& item) {
      DragManagerListBox& list = listOf(m);
      const int row = list.GetCurrentIndex() + 1;
      list.InsertItem(makeItem(item.GetText()), row);
      list.SelectEntry(row);
    };
    const auto what = [&](const char* did) {
      return std::string(did) + ":" + droppedItem(m).GetText();
    };
    switch (m.id) {
      case DM_ITEM_DROPPED: insert(droppedItem(m)); return what("dropped");
      case DM_ITEM_MOVED: insert(droppedItem(m)); return what("moved");
      case DM_ITEM_REMOVING: return what("removing");
      case DM_ITEM_REMOVED: return what("removed");
      // Several items are counted, not inserted, so the rows stay as they were after such a drop.
      case DM_ITEMS_DROPPED: return "dropped:" + std::to_string(droppedItems(m).GetSize());
      case DM_DELETE_CONTAINER: return what("container");
    }
    return "";
  }

  static std::string rowsOf(const DragManagerListBox& list) {
    std::string rows;
    for (int row = 0; row < list.GetCount(); ++row) addWord(rows, list.GetText(row));
    return rows;
  }
  std::string rows() const { return rowsOf(left) + " | " + rowsOf(right); }

  // A place outside is answered before GetItemRect is asked, since kNowhere is no row that it
  // could measure.
  MousePlace at(DragManagerListBox& list, int row) {
    return row == kNowhere ? MousePlace{this, {GetClientRect().right - 3, GetClientRect().bottom - 3}}
                           : MousePlace{&list, middleOf(list.GetItemRect(row))};
  }
  // The pointer that was shown before the release.
  std::string drag(DragManagerListBox& from, int row, DragManagerListBox& to, int toRow, uintptr_t keys = 0,
                   const char* typed = "") {
    std::string pointer;
    const MousePlace press = at(from, row);
    // The short middle step, three pixels across, begins the drag while the pointer is still over
    // the pressed row. The callback runs before the button is released, which is the time to read
    // the pointer or to type Escape.
    dragMouse({press, {press.window, press.at + Point{3, 1}}, at(to, toRow)}, keys, [&] {
      pointer = pointerOf(from);
      if (*typed) play(DialogScript(kStage).keys(typed));
    });
    // Whatever way the drag ended, the source must have given back both its pointer and the mouse
    // capture.
    CHECK(pointerOf(from) == "");
    CHECK_FALSE(CWnd::GetCapture());
    return pointer;
  }
};

}  // namespace

TEST_CASE("A field is dragged from list to list, and within a list") {
  enum List { Left, Right };
  // `removesMoved` applies to the left list. A move within a list lands after the row under the
  // pointer when it goes down, and before it when it goes up: Ana onto Cem gives "Bo Cem Ana Dot",
  // Dot onto Bo gives "Ana Dot Bo Cem".
  const struct {
    const char* what;
    List from;
    int row;
    List to;
    int toRow;
    uintptr_t keys;
    bool removesMoved;
    const char *pointer, *rows, *heard;
  } cases[] = {
      {"a copy stays behind", Left, 1, Right, 0, 0, false, "MoveCursor", "Ana Bo Cem Dot | Xi Bo Yu",
       "dropped:Bo"},
      {"unless the list gives its rows away", Left, 1, Right, 1, 0, true, "MoveCursor",
       "Ana Cem Dot | Xi Yu Bo", "dropped:Bo removing:Bo removed:Bo"},
      {"Ctrl copies", Left, 1, Right, 0, MK_CONTROL, true, "DragDropCursor", "Ana Bo Cem Dot | Xi Bo Yu",
       "dropped:Bo"},
      {"down within the list", Left, 0, Left, 2, 0, false, "MoveCursor", "Bo Cem Ana Dot | Xi Yu",
       "removing:Ana moved:Ana"},
      {"up within the list", Left, 3, Left, 1, 0, false, "MoveCursor", "Ana Dot Bo Cem | Xi Yu",
       "removing:Dot moved:Dot"},
      {"up to the top of the list", Left, 3, Left, 0, 0, false, "MoveCursor", "Dot Ana Bo Cem | Xi Yu",
       "removing:Dot moved:Dot"},
      {"a list that is not reordered takes nothing from itself", Right, 0, Right, 1, 0, false, "30982",
       "Ana Bo Cem Dot | Xi Yu", ""},
      {"beside the lists", Left, 0, Left, kNowhere, 0, true, "30982", "Ana Bo Cem Dot | Xi Yu", ""},
  };
  for (const auto& c : cases) {
    CAPTURE(c.what);
    // New lists for each case, because a drag changes the rows that the next case counts from.
    Lists lists;
    DragManagerListBox* const sides[] = {&lists.left, &lists.right};
    lists.left.SetRemovesMovedItems(c.removesMoved);
    CHECK(lists.drag(*sides[c.from], c.row, *sides[c.to], c.toRow, c.keys) == c.pointer);
    CHECK(lists.rows() == c.rows);
    CHECK(lists.takeHeard() == c.heard);
  }
}

TEST_CASE("Escape ends a drag, and the lists are as they were") {
  Lists lists;
  // The drag passes over row 0 of this list, so a current row of 1 shows afterwards whether the
  // old one was put back.
  lists.right.SelectEntry(1);
  lists.drag(lists.left, 1, lists.right, 0, 0, "{Escape}");
  CHECK(lists.rows() == "Ana Bo Cem Dot | Xi Yu");
  CHECK(lists.right.GetCurrentIndex() == 1);
  CHECK(lists.takeHeard() == "");
  // Escape in a dialog normally means cancel; the stage must still be there, since the key was
  // meant for the drag.
  CHECK(lists.IsWindowVisible());
}

TEST_CASE("Several fields are dragged together, and their owner inserts them") {
  Lists lists;
  // The drag below starts on row 2, Cem, which is one of the two selected rows, so both go along
  // and the owner hears "dropped:2".
  lists.play(userSteps("Ana Ctrl+Cem"));
  CHECK(lists.drag(lists.left, 2, lists.right, 0) == "MoveCursor");
  CHECK(lists.rows() == "Ana Bo Cem Dot | Xi Yu");
  CHECK(lists.takeHeard() == "dropped:2");
}

TEST_CASE("A click on one of several selected rows selects only that one") {
  Lists lists;
  lists.play(userSteps("Ana Ctrl+Cem"));
  const MousePlace row = lists.at(lists.left, 2);
  // Two pixels across is too little to start a drag here, so press and release count as a click,
  // and the selection of Ana is given up.
  dragMouse({row, {row.window, row.at + Point{2, 1}}});
  CHECK(lists.left.GetSelItems() == std::vector{2});
}

TEST_CASE("The Delete key removes a row, if that is allowed") {
  Lists lists;
  // False from the filter keeps the row: Ana stays and the owner hears nothing of her, while Cem
  // is announced before and after the removal.
  lists.left.SetDeleteFilter([](VFieldListItem& item) { return item.GetText() != "Ana"; });
  lists.play(userSteps("Ana {Delete} Cem {Delete}"));
  CHECK(lists.rows() == "Ana Bo Dot | Xi Yu");
  // Cem was row 2, and Dot, which moved up into that place, is now current.
  CHECK(lists.left.GetCurrentIndex() == 2);
  CHECK(lists.takeHeard() == "removing:Cem removed:Cem");
}

TEST_CASE("Fields are copied from a tree into a list, which keeps the drag a little beyond its edge") {
  TestReport report;
  VFieldTreeFiller filler{FieldListing::All};
  filler.SetReport(&report.fields());
  Lists lists;
  DragManagerTree tree(filler);
  const int left = lists.GetClientRect().right;
  // Widens the stage to make room for the tree to the right of both lists, so that neither is
  // covered.
  lists.MoveWindow({0, 0, left + 260, 300});
  REQUIRE(tree.Create(WS_CHILD | WS_VISIBLE | TVS_HASBUTTONS, {left, 0, left + 250, 250}, &lists, 300));
  const HTREEITEM amount = tree.FindItemByText("Amount", false);
  Rect text;
  // The row must be scrolled into view first, or there would be no visible rectangle to press on.
  REQUIRE(tree.EnsureVisible(amount));
  REQUIRE(tree.GetItemRect(amount, text, true));

  const MousePlace press{&tree, middleOf(text)};
  const auto drag = [&](Point to) {
    // The path leads over row 1 of the right list before it reaches `to`, so the list has already
    // taken up the drag when the pointer comes near its lower edge.
    dragMouse({press, {&tree, press.at + Point{12, 0}}, lists.at(lists.right, 1), {&lists.right, to}});
    return lists.takeHeard();
  };
  const int bottom = lists.right.GetClientRect().bottom;
  CHECK(drag({20, bottom + 5}) == "");  // It scrolls there, but takes nothing.
  CHECK(lists.right.GetCurrentIndex() == -1);
  // Two pixels inside the edge the drop is accepted, and Amount follows Yu, the last row.
  CHECK(drag({20, bottom - 2}) == "dropped:Amount");
  CHECK(lists.rows() == "Ana Bo Cem Dot | Xi Yu Amount");
}
