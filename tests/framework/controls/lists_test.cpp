/*
 * Plays clicks, keys, drags and typing on list boxes and combo boxes and compares what is
 * selected, shown and announced. The cases for the drag list share DragStage, whose rows are
 * single letters, so that a selection reads as a word such as "cde"; checkList plays the steps
 * that lead up to a case, forgets what they announced, and then judges the step itself. The other
 * tests build their own stage and measure extents, tips and completed text directly. Rows are
 * added after the stage is open, because they go to the live control.
 */
#include "framework/controls/combo_boxes.h"
#include "framework/controls/drag_list_box.h"
#include "framework/dialogs/control_object.h"
#include "framework/dialogs/private_messages.h"
#include "platform/window/application.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
const std::string kLongRow = "A row that is too long " + std::string(90, 'i');

struct DraggedList : ControlObject<QMDragListBox> {
  using ControlObject::ControlObject;
  // Counts and does no more, so a test sees how often a drag was begun.
  void OnBeginDrag() override { ++drags; }
  int drags = 0;
};

// The rows a to h.
struct DragStage : Stage {
  explicit DragStage(std::string_view words) : Stage("list 100 100x120 " + std::string(words)) {
    describe = [](const Msg& m) {
      return m.key() == command(kTested, LBN_SELCHANGE) ? "changed"
             : m.key() == command(kTested, LBN_DBLCLK)  ? "double"
                                                        : "";
    };
    open();
    // By now the list object is attached: members are made before the body of the constructor
    // runs, and open() gives the object its window.
    for (char c = 'a'; c <= 'h'; ++c) list.AddString(std::string(1, c));
  }
  // Goes through the rows from the top, so the letters come in the order of the list and not in
  // that of the clicks.
  std::string selection() {
    std::string rows;
    for (int row = 0; row < list.GetCount(); ++row)
      if (list.GetSel(row)) rows += list.GetText(row);
    return rows;
  }
  DraggedList list{this, kTested};
};

// The word in heard covers the step alone, not what was played before it.
struct ListCase {
  const char *before, *step, *selected, *heard = "changed";
};
void checkList(std::string_view words, const ListCase& c) {
  INFO(std::string(c.before), " then ", std::string(c.step));
  DragStage stage(words);
  stage.play(userSteps(c.before));
  stage.takeHeard();
  stage.play(userSteps(c.step));
  CHECK(stage.selection() == c.selected);
  CHECK(stage.takeHeard() == c.heard);
}
}  // namespace

TEST_CASE("clicks and keys in a drag list that selects several rows") {
  // A page is 5 rows: from b it goes down to g, from c up to a, where the list ends. Without Shift
  // the keys announce a change even at the end of the list, where the row stays the same; with
  // Shift they are silent there. Shift with End drops a row selected apart, "a" in "a Ctrl+f", but
  // Shift with PageDown keeps it.
  const ListCase cases[] = {
      {"", "c", "c"},
      {"c", "Ctrl+e", "ce"},
      {"c Ctrl+e", "Ctrl+c", "e"},
      {"c Ctrl+e", "e", "e"},
      {"c", "Shift+e", "cde"},
      {"c Shift+e", "Shift+a", "abc"},  // The anchor stays.
      {"", "Twice+c", "c", "changed double"},
      {"c Shift+e", "{Down}", "f"},
      {"c", "{Up}", "b"},
      {"a", "{Up}", "a"},
      {"h", "{Down}", "h"},
      {"c", "{End}", "h"},
      {"c", "{Home}", "a"},
      {"b", "{PageDown}", "g"},
      {"c", "{PageUp}", "a"},
      {"c", "{Shift+Down}", "cd"},
      {"c", "{Shift+Left}", "bc"},
      {"c {Shift+Down}{Shift+Right}", "{Shift+Up}", "cd"},
      {"h", "{Shift+Down}", "h", ""},
      {"a Ctrl+f", "{Shift+End}", "fgh"},
      {"c", "{Shift+Home}", "abc"},
      {"a Ctrl+c", "{Shift+PageDown}", "acdefgh"},
      {"g", "{Shift+PageUp}", "bcdefg"},
      {"c", "{F5}", "c", ""},
  };
  for (auto& c : cases) checkList("multiselect", c);
}

// Here Up and Down go round the ends, from a to h and from h to a, while the page keys stop there:
// e and 5 rows more gives h. Ctrl makes no difference to a click.
TEST_CASE("clicks and keys in a drag list that selects one row") {
  const ListCase cases[] = {
      {"c", "Ctrl+e", "e"}, {"c", "{Down}", "d"}, {"a", "{Up}", "h"},       {"h", "{Down}", "a"},
      {"c", "{End}", "h"},  {"c", "{Home}", "a"}, {"e", "{PageDown}", "h"}, {"g", "{PageUp}", "b"},
  };
  for (auto& c : cases) checkList("", c);
}

TEST_CASE("four pixels begin a drag of the whole selection") {
  const struct {
    int pixels, drags;
    const char* selected;
  } cases[] = {{3, 0, "c"}, {4, 1, "bcd"}};
  for (auto& c : cases) {
    DragStage stage("multiselect");
    stage.play(userSteps("b Shift+d"));
    Point row = middleOf(stage.list.GetItemRect(2));
    // The press is on row c, within the selection b to d. The second move goes one pixel down
    // only: after 3 pixels it must still begin no drag, and after 4 it must not begin another.
    dragMouse(stage.list, {row, row + Point{c.pixels, 0}, row + Point{c.pixels, 1}});
    CHECK(stage.list.drags == c.drags);
    // Without a drag the release narrows the selection to the row that was clicked; with one the
    // selection stays whole.
    CHECK(stage.selection() == c.selected);
    CHECK(CWnd::GetCapture() == nullptr);
  }
}

TEST_CASE("a list's extent follows its widest row") {
  Stage stage("list 100");
  ControlObject<QMExtentListBox> list(&stage, kTested);
  stage.open();
  // Asks the control itself by message, so the value is what its scroll bar goes by.
  auto extent = [&] {
    return list.SendMessage(LB_GETHORIZONTALEXTENT);
  };
  list.AddString("middle");
  list.AddString("s");
  list.DeleteString(0);
  CHECK(extent() == list.MeasureText("s"));
  list.AddString(kLongRow);
  // Two rows are now the widest. Deleting one of them must leave the extent alone, and only
  // deleting the other brings it back to that of "s".
  list.InsertString(0, kLongRow);
  list.DeleteString(0);
  CHECK(extent() == list.MeasureText(kLongRow));
  list.DeleteString(1);
  CHECK(extent() == list.MeasureText("s"));
  list.ResetContent();
  CHECK(extent() == 0);
}

TEST_CASE("a row that is cut shows all of its text in a tip over it") {
  Stage stage("list 100");
  ControlObject<QMExtentListBox> list(&stage, kTested);
  stage.open();
  for (auto& text : {std::string("fits"), kLongRow, kLongRow + "!"}) list.AddString(text);
  QMRelayToolTip& tip = list.GetToolTip();
  auto hover = [&](int row) {
    hoverMouse(list, {10, middleOf(list.GetItemRect(row)).y});
  };
  hover(0);
  CHECK(tip.GetLastHit() == -1);
  // With no delay the tip comes as soon as messages are pumped, which is why the checks wait with
  // pumpUntil. Hiding is checked without pumping and has to happen at once.
  tip.SetDelayTime(TTDT_INITIAL, 0);

  for (int row : {1, 2}) {
    hover(row);
    REQUIRE(pumpUntil([&] { return tip.IsWindowVisible(); }));
    CHECK(tip.GetWindowText() == list.GetText(row));
    // The tip begins 1 pixel left of the row and 2 above it.
    CHECK(tip.GetWindowRect().topLeft() ==
          list.ClientToScreen(list.GetItemRect(row).topLeft()) - Point{1, 2});
  }
  hover(0);
  CHECK_FALSE(tip.IsWindowVisible());
  hover(1);
  REQUIRE(pumpUntil([&] { return tip.IsWindowVisible(); }));
  // A key hides the tip although the mouse has not moved.
  stage.play(userSteps("{F5}"));
  CHECK_FALSE(tip.IsWindowVisible());

  hover(2);
  REQUIRE(pumpUntil([&] { return tip.IsWindowVisible(); }));
  list.InsertString(0, "above");
  CHECK_FALSE(tip.IsWindowVisible());  // Another row is under the mouse.
  hover(2);
  REQUIRE(pumpUntil([&] { return tip.IsWindowVisible(); }));
  CHECK(tip.GetWindowText() == list.GetText(2));
  list.DeleteString(0);

  const int screen = GetSystemMetrics(SM_CXFULLSCREEN);
  // Pushes the dialog to the right edge of the screen, where the long row's tip has to end at the
  // edge.
  stage.MoveWindow(stage.GetWindowRect().moved({screen - stage.GetWindowRect().right, 0}));
  CHECK(list.ItemTipScreenRect(1).value().right == screen);
}

TEST_CASE("a combo box's list gets its extent and tips when it drops down") {
  // Pretends that a row takes 20 pixels more than its text, to show whether the extent asks
  // GetItemTextWidth.
  struct Indented : ControlObject<QMComboBox> {
    using ControlObject::ControlObject;
    int GetItemTextWidth(int row) const override { return 20 + QMComboBox::GetItemTextWidth(row); }
  };
  for (bool remeasure : {false, true}) {
    Stage stage("combo 100");
    Indented combo(&stage, kTested);
    combo.SetAutoExtent(true);
    combo.SetRemeasure(remeasure);
    stage.open();
    auto extent = [&] {
      // Only a remeasuring combo box counts the extra 20, so they are taken off before both ways
      // are compared with the plain text.
      return combo.SendMessage(CB_GETHORIZONTALEXTENT) - (remeasure ? 20 : 0);
    };
    combo.AddString("short");
    combo.AddString(kLongRow);
    combo.ShowDropDown();
    PumpMessages();
    CHECK(extent() == combo.MeasureText(kLongRow));
    // Casting to a reference throws if the list is of another class, which fails the test.
    auto& list = dynamic_cast<QMToolTipListBox&>(*combo.dropDownList());
    CHECK(list.GetItemRect(1).bottom <= list.GetClientRect().bottom);  // The scroll bar hides no row.
    hoverMouse(list, {10, middleOf(list.GetItemRect(1)).y});
    CHECK(list.GetToolTip().GetLastHit() == 1);
    combo.ShowDropDown(false);
    // Closing the list must forget the row under the mouse.
    CHECK(list.GetToolTip().GetLastHit() == -1);
    combo.DeleteString(1);
    CHECK(extent() == combo.MeasureText("short"));
  }
}

TEST_CASE("a combo box completes what is typed") {
  // Georgia was added first and wins for "ge". Backspace takes away the completed part and does
  // not complete again, and a text that no row begins with has row -1.
  const struct {
    const char *keys, *shown;  // The selection stands in brackets.
    int row;
    const char* heard = "";
  } cases[] = {
      {"ge", "Ge[orgia]", 0},        {"ger", "Ger[many]", 1},         {"gex", "Gex[]", -1},
      {"ge{Backspace}", "Ge[]", -1}, {"ge{Delete}r", "Ger[many]", 1}, {"ger{Enter}", "Ger[many]", 1, "enter"},
  };
  for (auto& c : cases) {
    INFO(std::string(c.keys));
    Stage stage("combo 100\n  button 1 \"OK\" default");
    ControlObject<QMAutoCompleteComboBox> combo(&stage, kTested);
    stage.describe = [](const Msg& m) {
      return m.id == QM_COMBO_ENTER && m.wParam == kTested ? "enter" : "";
    };
    stage.open();
    for (auto* text : {"Georgia", "Germany"}) combo.AddString(text);
    stage.play(DialogScript(kStage).keys(c.keys));
    int start = 0, end = 0;
    combo.GetEditSel(start, end);
    // The closing bracket goes in first. For "Georgia" with 2 to 7 selected this gives "Georgia]"
    // and then "Ge[orgia]"; the other way round, the opening bracket would shift the end by one.
    CHECK(combo.GetWindowText().insert(size_t(end), "]").insert(size_t(start), "[") == c.shown);
    CHECK(combo.GetCurSel() == c.row);
    CHECK(stage.takeHeard() == c.heard);
    stage.play(userSteps("{Down}"));
    CHECK(combo.GetDroppedState());
  }
}
