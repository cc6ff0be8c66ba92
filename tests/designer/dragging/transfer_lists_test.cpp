/*
 * Drags selected tables between two sorted lists that know each other as partners, and checks the
 * pointer, rows, selection and focus. A drop on the partner takes the selected rows out of the
 * source and puts them in their sorted places, still selected. A drop elsewhere changes neither
 * list.
 */
#include "designer/dragging/transfer_lists.h"

#include "platform/window/pointer.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

struct Pair : Stage {
  VMoveListBox from{this, kTested}, to{this, 101};
  Pair() : Stage("list 100 multiselect sorted 60x80  list 101 multiselect sorted 60x80  text \"Nothing\"") {
    describe = [](const Msg& m) {
      // Only a change of selection in the source list is noted; the same notice from the other
      // list is answered with an empty text.
      return m.key() == command(kTested, LBN_SELCHANGE) ? "chosen" : "";
    };
    open();
    // Each list is told of the other, as rows may go both ways.
    from.SetPartner(&to);
    to.SetPartner(&from);
    for (const char* table : {"Orders", "Customers", "Products"}) from.AddString(table);
    for (const char* table : {"Employees", "Regions"}) to.AddString(table);
  }
  // Rows that are selected have a star.
  static std::string rowsOf(const CListBox& list) {
    std::string rows;
    for (int row = 0; row < list.GetCount(); ++row)
      addWord(rows, list.GetText(row) + (list.GetSel(row) ? "*" : ""));
    return rows;
  }
};

}  // namespace

TEST_CASE("Selected tables move to the other list, in its order") {
  const struct {
    const char* selected;
    bool ontoPartner;
    const char *pointer, *from, *to;
  } cases[] = {
      {"Customers", true, "MoveCursor", "Orders Products", "Customers* Employees Regions"},
      {"Customers Ctrl+Orders", true, "MoveCursor", "Products", "Customers* Employees Orders* Regions"},
      {"Customers Ctrl+Orders", false, "30982", "Customers* Orders* Products", "Employees Regions"},
  };
  for (const auto& c : cases) {
    Pair lists;
    lists.play(userSteps(c.selected));
    // Selecting the rows has itself caused notes, which must not count as an effect of the drag.
    lists.takeHeard();
    // Sorting makes Customers row 0, and each case selects it, so the press falls on a selected
    // row.
    const MousePlace row{&lists.from, middleOf(lists.from.GetItemRect(0))};
    const Point corner{lists.GetClientRect().right - 3, lists.GetClientRect().bottom - 3};
    std::string pointer;
    dragMouse({row,
               {row.window, row.at + Point{1, 0}},
               c.ontoPartner ? MousePlace{&lists.to, {5, 5}} : MousePlace{&lists, corner}},
              0, [&] { pointer = pointerOf(lists.from); });
    CHECK(pointer == c.pointer);
    CHECK(Pair::rowsOf(lists.from) == c.from);
    CHECK(Pair::rowsOf(lists.to) == c.to);
    CHECK(lists.takeHeard() == (c.ontoPartner ? "chosen" : ""));
    // The focus follows the rows to the partner, and stays away from it when nothing was moved.
    CHECK((CWnd::GetFocus() == &lists.to) == c.ontoPartner);
  }
}
