/*
 * Moves rows of a list with buttons, a scroll bar, keys and direct calls, and compares the whole
 * picture after each run. Order builds the list with one letter per row and the same letter as the
 * row's data, so state() can tell whether text and data travel together. The first test also makes
 * sure that no move frees a row.
 */
#include "designer/controls/ordered_list_box.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

constexpr uint16_t kSpin = 101, kMoveUp = 102, kMoveDown = 103, kPosition = 104, kRowCount = 105;

// Each row has its letter as its data.
struct Order : Stage {
  explicit Order(std::string_view letters)
      : Stage(
            "list 100 h50  scroll 101 vertical\n  button 102 \"&Up\"  button 103 \"&Down\"\n"
            "  text 104 w20  text 105 w20") {
    list.CreateSpinBar(kSpin);
    list.CreateUpButton(kMoveUp);
    list.CreateDownButton(kMoveDown);
    list.CreatePositionText(kPosition);
    list.CreateCountText(kRowCount);
    // Windows sends WM_DELETEITEM to the parent when a row with data is deleted. A move must not
    // cause it, or the owner would free data that is still in use.
    describe = [](const Msg& m) {
      return m.id == WM_DELETEITEM ? "freed" : "";
    };
    open();
    for (char letter : letters) list.SetItemData(list.AddString({&letter, 1}), uintptr_t(letter));
  }

  // The rows, "position/count", and the buttons that are enabled.
  std::string state() {
    std::string all;
    for (int row = 0; row < list.GetCount(); ++row) {
      all += list.GetText(row);
      // The last character of the string so far is the text of this row, and must match the data
      // that was set with it.
      CHECK(list.GetItemData(row) == uintptr_t(all.back()));
    }
    // The scroll bar stands at the selected row, counted from 0, and at 0 when nothing is
    // selected.
    CHECK(item<CScrollBar>(kSpin)->GetScrollPos() == std::max(list.GetCurSel(), 0));
    addWord(all, text(kPosition) + "/" + text(kRowCount));
    if (control(kMoveUp).IsWindowEnabled()) addWord(all, "Up");
    if (control(kMoveDown).IsWindowEnabled()) addWord(all, "Down");
    return all;
  }

  VOrderedListBox list{this, kTested};
};

}  // namespace

TEST_CASE("The ordered list: clicks and keys") {
  // Scrolling to 2 takes the selected "a" along to the third place: "bcad". Two of the three Up
  // keys bring it back, and the third finds it at the top and changes nothing. With no row
  // selected, scrolling moves nothing.
  const struct {
    DialogScript steps;
    const char* state;
  } cases[] = {
      {userSteps(""), "abcd /4"},
      {userSteps("a"), "abcd 1/4 Down"},
      {userSteps("a {End}"), "abcd 4/4 Up"},
      {userSteps("c").press(kMoveUp), "acbd 2/4 Up Down"},
      {userSteps("c").press(kMoveDown), "abdc 4/4 Up"},
      {userSteps("a").select(kSpin, 2), "bcad 3/4 Up Down"},
      {userSteps("a").select(kSpin, 2).keys("{Up}{Up}{Up}"), "abcd 1/4 Down"},
      {userSteps("").select(kSpin, 2), "abcd /4"},
  };
  for (auto& c : cases) {
    Order order("abcd");
    order.play(c.steps);
    CHECK(order.state() == c.state);
    CHECK(order.takeHeard() == "");
  }
}

TEST_CASE("The ordered list follows what the program does") {
  Order order("abcdefghijklmnopqrstuvwxy");
  CHECK(order.item<VSpinScrollBar>(kSpin)->pageStep == 3);
  order.list.SetCurSel(0);
  order.list.MoveUp();
  order.list.MoveItem(1, 25);
  order.list.MoveToBottom();
  CHECK(order.state() == "bcdefghijklmnopqrstuvwxya 25/25 Up");
  order.play(DialogScript(kStage).step("look", looksRight("ordered-list")));
  order.list.ResetContent();
  // Moving in an empty list must do no harm: there is no position to show, and the scroll bar is
  // disabled.
  order.list.MoveToTop();
  CHECK(order.state() == "/0");
  CHECK(!order.GetDlgItem(kSpin)->IsWindowEnabled());
}
