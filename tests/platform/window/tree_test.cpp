// Trees: what a program does to them, what the user does, and what is told of it.
#include "platform/window/tree.h"

#include <malloc.h>

#include "platform/window/application.h"
#include "platform/window/dialogs.h"
#include "platform/window/picture.h"
#include "platform/window/script.h"
#include "platform/window/script_steps.h"
#include "platform/window/scroll.h"
#include "platform/window/tool_bar.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
constexpr uint16_t kTree = 101;

// Fruit (Apple, Pear), Nuts (filled when it is opened), Bread
struct Shop : CDialog {
  // The template is put in place here, before either Create or DoModal can look for dialog 100.
  Shop() : CDialog(100) {
    useDialogs("dialog 100 \"Shop\" 200x150\n  tree 101 editlabels\n  button 1 \"OK\"\n");
  }
  // Null until OnInitDialog has run.
  CTreeCtrl* tree = nullptr;
  std::string heard, refused;  // the notification that is answered with 1
  HTREEITEM fruit = 0, apple = 0, pear = 0, nuts = 0, bread = 0;

  // A notice may carry no item, as when nothing was selected before; it is written as a dash.
  std::string name(const TVITEM& i) { return i.item ? tree->GetItemText(i.item) : "-"; }
  intptr_t tell(std::string what) {
    heard += (heard.empty() ? "" : " ") + what;
    // Every text starts with the empty one, so without the first test an empty refused would
    // refuse everything.
    return !refused.empty() && what.starts_with(refused);
  }
  intptr_t OnMessage(const Msg& m) override {
    // Both pointers are made from the same lParam for any message, but each case reads only the
    // one that fits its notice.
    auto* n = reinterpret_cast<NMTREEVIEW*>(m.lParam);
    auto* label = reinterpret_cast<NMTVDISPINFO*>(m.lParam);
    switch (m.key()) {
      case notify(kTree, TVN_SELCHANGING): return tell("leave:" + name(n->oldItem));
      case notify(kTree, TVN_SELCHANGED): return tell("caret:" + name(n->newItem));
      case notify(kTree, TVN_ITEMEXPANDING):
        // The branch is filled only while it has no children, so opening it again does not add the
        // nuts twice. The Expand calls made in here must not send notices of their own: the tests
        // expect one "opening:Nuts" and one "open:Nuts".
        if (n->newItem.item == nuts && !tree->GetChildItem(nuts))
          for (auto* t : {"Almond", "Walnut"}) {
            tree->InsertItem(t, nuts);
            tree->Expand(nuts, TVE_EXPAND);  // as a program may that fills branches piece by piece
          }
        return tell((n->action == TVE_EXPAND ? "opening:" : "closing:") + name(n->newItem));
      case notify(kTree, TVN_ITEMEXPANDED):
        return tell((n->action == TVE_EXPAND ? "open:" : "closed:") + name(n->newItem));
      case notify(kTree, NM_CLICK): return tell("click:" + name(n->newItem));
      case notify(kTree, NM_DBLCLK): return tell("double:" + name(n->newItem));
      case notify(kTree, NM_RCLICK): return tell("right:" + name(n->newItem));
      case notify(kTree, TVN_BEGINDRAG): return tell("drag:" + name(n->newItem));
      case notify(kTree, TVN_BEGINLABELEDIT):
        // The edit control already exists when this notice comes. The limit turns a typed
        // "Brioche" into "Brioc".
        tree->GetEditControl()->LimitText(5);
        return tell("edit:" + label->item.text);
      case notify(kTree, TVN_ENDLABELEDIT):
        tell(label->cancelled ? "kept" : "new:" + label->item.text);
        // For this notice 1 means that the new text is taken, so the answer does not come from
        // tell. Only the text "bad" is turned down.
        return label->item.text != "bad";
    }
    return CDialog::OnMessage(m);
  }
  bool OnInitDialog() override {
    tree = item<CTreeCtrl>(kTree);
    fruit = tree->InsertItem("Fruit");
    bread = tree->InsertItem("Bread");
    // Nuts goes in after Fruit although Bread is already there. It claims to have children while
    // it has none, so that it can be opened and then filled.
    nuts = tree->InsertItem(
        {TVI_ROOT, fruit, {.mask = TVIF_TEXT | TVIF_CHILDREN, .text = "Nuts", .children = 1}});
    pear = tree->InsertItem("Pear", fruit);
    // Sorting puts Apple before Pear, which was inserted first.
    apple = tree->InsertItem("Apple", fruit, TVI_SORT);
    // Building the tree must send none of the notices recorded here.
    CHECK(heard == "");
    return CDialog::OnInitDialog();
  }
  std::string rows() {  // those in open branches, selected ones with a star
    std::string all;
    for (HTREEITEM i = tree->GetRootItem(); i; i = tree->GetNextVisibleItem(i))
      all +=
          (all.empty() ? "" : " ") + tree->GetItemText(i) + (tree->GetItemState(i, TVIS_SELECTED) ? "*" : "");
    return all;
  }
};
}  // namespace

// The cases run in turn on one tree, so each starts from what the one before left. Opening by the
// program is told only the first time: Fruit is announced when Pear is selected in it, and later
// opens in silence. Closing it tells only that the caret moves from Apple, now hidden, to Fruit.
// SetItemState selects Nuts without a word, and moving the caret to Apple does not take that
// selection away.
TEST_CASE("a program's changes to a tree, and what it hears of them") {
  struct {
    const char* what;
    std::function<void(Shop&)> act;
    const char *heard, *rows;
  } cases[] = {
      {"choose", [](Shop& s) { s.tree->SelectItem(s.bread); }, "leave:- caret:Bread", "Fruit Nuts Bread*"},
      {"the same again", [](Shop& s) { s.tree->SelectItem(s.bread); }, "", "Fruit Nuts Bread*"},
      {"within a closed branch", [](Shop& s) { s.tree->SelectItem(s.pear); },
       "leave:Bread opening:Fruit open:Fruit caret:Pear", "Fruit Apple Pear* Nuts Bread"},
      {"refused",
       [](Shop& s) {
         s.refused = "leave";
         s.tree->SelectItem(s.nuts);
         s.refused = "";
       },
       "leave:Pear", "Fruit Apple Pear* Nuts Bread"},
      {"others may be selected besides",
       [](Shop& s) {
         s.tree->SetItemState(s.nuts, TVIS_SELECTED, TVIS_SELECTED);
         s.tree->SelectItem(s.apple);
       },
       "leave:Pear caret:Apple", "Fruit Apple* Pear Nuts* Bread"},
      {"close: the caret stays in sight", [](Shop& s) { s.tree->Expand(s.fruit, TVE_COLLAPSE); },
       "leave:Apple caret:Fruit", "Fruit* Nuts* Bread"},
      {"open for the second time", [](Shop& s) { s.tree->Expand(s.fruit, TVE_TOGGLE); }, "",
       "Fruit* Apple Pear Nuts* Bread"},
      {"open and fill", [](Shop& s) { s.tree->Expand(s.nuts, TVE_EXPAND); }, "opening:Nuts open:Nuts",
       "Fruit* Apple Pear Nuts* Almond Walnut Bread"},
      {"delete another", [](Shop& s) { s.tree->DeleteItem(s.nuts); }, "", "Fruit* Apple Pear Bread"},
      {"delete the caret", [](Shop& s) { s.tree->DeleteItem(s.fruit); }, "leave:Fruit caret:Bread", "Bread*"},
      {"handles do not come again", [](Shop& s) { CHECK(!s.tree->SetItemText(s.fruit, "x")); }, "", "Bread*"},
      {"delete all", [](Shop& s) { s.tree->DeleteAllItems(); }, "leave:Bread caret:-", ""},
  };
  Shop s;
  REQUIRE(s.Create(nullptr));
  for (auto& c : cases) {
    INFO(c.what);
    c.act(s);
    // The text is emptied as it is compared, so each case answers only for its own notices.
    CHECK(std::exchange(s.heard, "") == c.heard);
    CHECK(s.rows() == c.rows);
  }
}

// These cases too build on one another. Unlike the program, the user's closing is told both before
// and after, and a click is told before the caret moves. A right click leaves the caret where it
// is. Refusing "click" keeps the selection from changing, and refusing "closing" keeps the branch
// open.
TEST_CASE("the user of a tree") {
  struct {
    std::function<void(DialogScript&)> does;
    std::string heard, rows, refused;  // the notification that the program refuses
  } cases[] = {
      {[](auto& s) { s.select(kTree, "Nuts"); }, "click:Nuts leave:- caret:Nuts", "Fruit Nuts* Bread"},
      {[](auto& s) { s.select(kTree, "Nuts"); }, "click:Nuts", "Fruit Nuts* Bread"},
      {[](auto& s) { s.expand(kTree, "Nuts"); }, "opening:Nuts open:Nuts", "Fruit Nuts* Almond Walnut Bread"},
      {[](auto& s) { s.expand(kTree, "Nuts", false); }, "closing:Nuts closed:Nuts", "Fruit Nuts* Bread"},
      {[](auto& s) { s.click(kTree, "Bread", MK_RBUTTON); }, "right:Bread", "Fruit Nuts* Bread"},
      {[](auto& s) { s.doubleClick(kTree, "Fruit"); },
       "click:Fruit leave:Nuts caret:Fruit double:Fruit opening:Fruit open:Fruit",
       "Fruit* Apple Pear Nuts Bread"},
      {[](auto& s) { s.keys("{Right}"); }, "leave:Fruit caret:Apple", "Fruit Apple* Pear Nuts Bread"},
      {[](auto& s) { s.keys("{Down}"); }, "leave:Apple caret:Pear", "Fruit Apple Pear* Nuts Bread"},
      {[](auto& s) { s.keys("{Left}"); }, "leave:Pear caret:Fruit", "Fruit* Apple Pear Nuts Bread"},
      {[](auto& s) { s.keys("br"); }, "leave:Fruit caret:Bread", "Fruit Apple Pear Nuts Bread*"},
      {[](auto& s) { s.select(kTree, "Nuts"); }, "click:Nuts", "Fruit Apple Pear Nuts Bread*", "click"},
      {[](auto& s) { s.expand(kTree, "Fruit", false); }, "closing:Fruit", "Fruit Apple Pear Nuts Bread*",
       "closing"},
      {[](auto& s) { s.keys("{F2}"); }, "edit:Bread", "Fruit Apple Pear Nuts Bread*", "edit"},
      {[](auto& s) { s.keys("{F2}Brioche{Enter}"); }, "edit:Bread new:Brioc", "Fruit Apple Pear Nuts Brioc*"},
      {[](auto& s) { s.keys("{F2}x{Escape}"); }, "edit:Brioc kept", "Fruit Apple Pear Nuts Brioc*"},
      {[](auto& s) { s.keys("{F2}bad{Enter}"); }, "edit:Brioc new:bad", "Fruit Apple Pear Nuts Brioc*"},
  };
  Shop shop;
  DialogScript script(100);
  for (auto& c : cases) {
    // The whole script is built before the dialog opens, so the refusal has to be set by a step of
    // its own and not right here. The steps may refer to the case because the array lives until
    // the end of the test.
    script.expect([&](CDialog&) {
      shop.refused = c.refused;
      return true;
    });
    // The user's actions go between the step that sets the refusal and the one that checks, and
    // that order holds for each case.
    c.does(script);
    script.expect([&](CDialog&) {
      CHECK(std::exchange(shop.heard, "") == c.heard);
      CHECK(shop.rows() == c.rows);
      return true;
    });
  }
  script.press(IDOK).queue();
  CHECK(shop.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a tree scrolls by messages, and tells its own object") {
  struct Long : CTreeCtrl {
    int heard = 0;
    intptr_t OnMessage(const Msg& m) override {
      // Counts the message and still passes it on, for it is the base class that scrolls.
      heard += m.id == WM_VSCROLL;
      return CTreeCtrl::OnMessage(m);
    }
  } tree;
  CWnd parent;
  REQUIRE(parent.Create(nullptr, {0, 0, 200, 200}, 0));
  REQUIRE(tree.Create(&parent, {0, 0, 100, 100}, 1));
  // Fifty rows are far more than the 100 pixels of height can show, so there is something to
  // scroll.
  for (int i = 0; i < 50; ++i) tree.InsertItem(std::to_string(i));
  parent.ShowWindow();
  PumpMessages();
  auto first = [&] {
    return tree.GetItemText(tree.GetFirstVisibleItem());
  };
  // The low word of wParam is the scroll code and the high word the position, so 20 << 16 with
  // SB_THUMBTRACK makes row 20 the first one shown.
  for (auto& [code, shown] :
       {std::pair<int, const char*>{SB_LINEDOWN, "1"}, {SB_THUMBTRACK | 20 << 16, "20"}, {SB_TOP, "0"}}) {
    tree.SendMessage(WM_VSCROLL, uintptr_t(code));
    CHECK(first() == shown);
  }
  // All three messages must have come through the derived class, not gone straight to the base
  // class.
  CHECK(tree.heard == 3);
}

TEST_CASE("A double click on a row that is partly in sight means that row") {
  struct Box : CWnd {
    std::string opened;
    intptr_t OnMessage(const Msg& m) override {
      if (m.key() == notify(kTree, NM_DBLCLK)) {
        const CTreeCtrl& tree = *static_cast<CTreeCtrl*>(GetDlgItem(kTree));
        // The name is read from the item in the notice, not from the caret, as it is the notice
        // that has to be right.
        opened = tree.GetItemText(reinterpret_cast<NMTREEVIEW*>(m.lParam)->newItem.item);
      }
      return CWnd::OnMessage(m);
    }
  } parent;
  CTreeCtrl tree;
  REQUIRE(parent.Create(nullptr, {0, 0, 200, 200}, 0));
  REQUIRE(tree.Create(&parent, {0, 0, 100, 100}, kTree));
  for (int i = 0; i < 50; ++i) tree.InsertItem(std::to_string(i));
  parent.ShowWindow();
  PumpMessages();
  const int rowHeight = tree.GetItemHeight();
  // Three and a half rows fit, so row 3 shows only its upper half.
  tree.MoveWindow({0, 0, 100, 3 * rowHeight + rowHeight / 2});
  PumpMessages();
  // The point is two pixels into row 3. If the first press scrolled the tree up by a row to show
  // row 3 whole, the second would land on row 4 at the same point, yet the notice must still name
  // row 3.
  clickMouse(tree, {5, 3 * rowHeight + 2}, 0, true);
  CHECK(parent.opened == "3");
}

TEST_CASE("Nothing is kept of the pictures of rows and buttons that were painted") {
  CWnd parent;
  CTreeCtrl tree;
  CToolBarCtrl bar;
  REQUIRE(parent.Create(nullptr, {0, 0, 400, 400}, 0));
  REQUIRE(tree.Create(&parent, {0, 0, 200, 400}, kTree));
  REQUIRE(bar.Create(&parent, {200, 0, 400, 400}, 1));
  CImageList images(Size{16, 16});
  images.Add(Bitmap(16, 16));
  tree.SetImageList(images, TVSIL_NORMAL);
  bar.SetImageList(images);
  // Each row and each button uses image 0, so painting them has pictures to draw.
  for (int i = 0; i < 20; ++i) {
    tree.InsertItem(std::to_string(i), 0, 0);
    bar.AddButton({.image = 0, .command = uintptr_t(i + 1)});
  }
  parent.ShowWindow();
  for (const CWnd* painted : std::initializer_list<const CWnd*>{&tree, &bar}) {
    // Paints the window so many times and then returns how many bytes of the heap are in use.
    const auto usedAfter = [&](int paintings) {
      while (paintings--) pictureOf(*painted);
      return mallinfo2().uordblks;
    };
    // The first 20 paintings let anything that is set up once settle, so that it is not taken for
    // growth.
    const size_t before = usedAfter(20);
    // The limit comes to 500 bytes for each of the 200 paintings. Keeping just one picture of 16
    // by 16 at four bytes a pixel each time would add 204,800 bytes and fail.
    CHECK(usedAfter(200) < before + 100'000);
  }
}
