// Tables: what a program does to them, and what the user does.
#include "platform/window/list_view.h"

#include "platform/window/application.h"
#include "platform/window/dialogs.h"
#include "platform/window/script.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
// Puts a small table into a dialog and changes it in two ways: by direct calls, which must send no
// notifications, and by scripted mouse and keyboard input, which must. The dialog turns the
// notifications it hears into a text log and writes the state of the rows as another text, so a
// case is a step with the texts expected after it. The cases of one list share a dialog, and each
// starts from what the one before left, so their order matters. The other tests check widths,
// scroll bars and the layout styles.
constexpr uint16_t kList = 101;

struct Alerts : CDialog {
  Alerts() : CDialog(100) {
    // The template has to be known before Create or DoModal asks for dialog 100.
    useDialogs(
        "dialog 100 \"Alerts\" 300x150\n  table 101 multiselect editlabels checkitems\n  button 1 \"OK\"\n");
  }
  // Null until OnInitDialog has run, so rows() can't be called before the dialog is made.
  CListCtrl* list = nullptr;
  std::string heard;

  void tell(std::string what) { heard += (heard.empty() ? "" : " ") + what; }
  intptr_t OnMessage(const Msg& m) override {
    // Both views of lParam are made for every message, but each is read only in the cases for
    // notifications that carry such a structure.
    auto* n = reinterpret_cast<NMLISTVIEW*>(m.lParam);
    auto* label = reinterpret_cast<NMLVDISPINFO*>(m.lParam);
    switch (m.key()) {
      case notify(kList, LVN_ITEMCHANGED): {
        // Keeps just the bits that differ, so a row that only gains the focus isn't logged as
        // selected.
        uint32_t changed = n->newState ^ n->oldState;
        // The sign looks at the whole new state: "+" if any bit is set, "-" if none is.
        std::string item = (n->newState ? "+" : "-") + list->GetItemText(n->item);
        if (changed & LVIS_SELECTED) tell(item);
        if (changed & LVIS_STATEIMAGEMASK) tell("check" + item);
        return 0;
      }
      case notify(kList, NM_DBLCLK):
        tell("double:" + std::to_string(n->item) + "," + std::to_string(n->subItem));
        return 0;
      case notify(kList, LVN_COLUMNCLICK): tell("column:" + std::to_string(n->subItem)); return 0;
      // A true answer refuses the edit, so the label "Late" can't be changed.
      case notify(kList, LVN_BEGINLABELEDIT): return label->item.text == "Late";
      // Here a true answer accepts the text. Escape and an empty label leave the old one in place.
      case notify(kList, LVN_ENDLABELEDIT): return !label->cancelled && !label->item.text.empty();
    }
    return CDialog::OnMessage(m);
  }
  bool OnInitDialog() override {
    list = item<CListCtrl>(kList);
    list->InsertColumn(0, "Name");
    list->InsertColumn(1, "Status", HDF_RIGHT, 60);
    for (auto* t : {"Late", "Big", "Returns"}) {
      // Position 99 lies past the end, so the row is appended; the index that comes back, 0, 1 or
      // 2, is the one to use.
      int at = list->InsertItem(99, t);
      list->SetItemText(at, 1, std::string(t) + "?");
      list->SetItemData(at, uintptr_t(t[0]));
    }
    return CDialog::OnInitDialog();
  }
  // A row reads like "Big/Big?*.": name, status, "*" if it is selected and "." if it has the
  // focus.
  std::string rows() {  // name, status, selected, focused
    std::string all;
    for (int i = 0; i < list->GetItemCount(); ++i)
      all += (i ? " " : "") + list->GetItemText(i) + "/" + list->GetItemText(i, 1) +
             (list->GetItemState(i, LVIS_SELECTED) ? "*" : "") +
             (list->GetItemState(i, LVIS_FOCUSED) ? "." : "");
    return all;
  }
};
constexpr uint32_t kBoth = LVIS_SELECTED | LVIS_FOCUSED;
}  // namespace

// The cases follow on from each other. Selecting row 2 leaves row 1 selected and only moves the
// focus; inserting "New" at 0 shifts Big from 1 to 2, which is where the search from -1 then finds
// it. Row -1 stands for all rows, and the mask without LVIS_FOCUSED leaves the focus where it was.
TEST_CASE("a program's changes to a table are not told") {
  struct {
    const char* what;
    std::function<void(CListCtrl&)> act;
    std::string rows;
  } cases[] = {
      {"select", [](auto& l) { l.SetItemState(1, kBoth, kBoth); }, "Late/Late? Big/Big?*. Returns/Returns?"},
      {"several", [](auto& l) { l.SetItemState(2, kBoth, kBoth); },
       "Late/Late? Big/Big?* Returns/Returns?*."},
      {"the selection follows its rows", [](auto& l) { l.InsertItem(0, "New"); },
       "New/ Late/Late? Big/Big?* Returns/Returns?*."},
      {"delete", [](auto& l) { l.DeleteItem(3); }, "New/ Late/Late? Big/Big?*."},
      {"the next selected one", [](auto& l) { CHECK(l.GetNextItem(-1, LVNI_SELECTED) == 2); },
       "New/ Late/Late? Big/Big?*."},
      {"of all", [](auto& l) { l.SetItemState(-1, 0, LVIS_SELECTED); }, "New/ Late/Late? Big/Big?."},
      {"without the second column", [](auto& l) { l.DeleteColumn(1); }, "New/ Late/ Big/."},
      {"nothing left", [](auto& l) { l.DeleteAllItems(); }, ""},
  };
  Alerts a;
  REQUIRE(a.Create(nullptr));
  for (auto& c : cases) {
    INFO(c.what);
    c.act(*a.list);
    CHECK(a.rows() == c.rows);
    // The log is never emptied here, so one notification would fail this case and all later ones.
    CHECK(a.heard == "");
  }
}

TEST_CASE("columns take the width that their title or texts need") {
  Alerts a;
  REQUIRE(a.Create(nullptr));
  a.list->SetItemText(0, 1, "a status that is much longer than its title");
  // This width has to go by the title and not by the long text, or the texts could not come out
  // more than twice as wide below.
  a.list->SetColumnWidth(1, LVSCW_AUTOSIZE_USEHEADER);
  int title = a.list->GetColumnWidth(1);
  a.list->SetColumnWidth(1, LVSCW_AUTOSIZE);
  int texts = a.list->GetColumnWidth(1);
  CHECK(title > 20);
  CHECK(texts > 2 * title);
  a.list->SetColumnWidth(1, 77);
  HDITEM i;
  // The header must show the width just set, with the title and alignment still as they were when
  // the column was inserted.
  REQUIRE(a.list->GetHeaderCtrl()->GetItem(1, i));
  CHECK(i.width == 77);
  CHECK(i.text == "Status");
  CHECK(i.format == HDF_RIGHT);
}

// A vertical scroll bar takes width, which makes the columns too wide, and the horizontal one then
// takes height. The row counts from 8 to 23 try this with few and with many rows; the press of OK
// shows that the dialog got through its layout.
TEST_CASE("a table opens whose rows and columns fit only as long as it has no scroll bars") {
  struct Filled : Alerts {
    int rows = 0;
    bool OnInitDialog() override {
      // Has to come first, since it sets the list and adds the three rows that the loop counts on
      // from: with 8 wanted, five are added.
      Alerts::OnInitDialog();
      for (int row = list->GetItemCount(); row < rows; ++row) list->InsertItem(row, "More");
      list->SetItemState(0, LVIS_FOCUSED, LVIS_FOCUSED);
      list->EnsureVisible(0);
      // Gives the first column what the second leaves of the window's width, less 2, so there is
      // no room to spare for a scroll bar.
      list->SetColumnWidth(0, list->GetWindowRect().width() - 2 - list->GetColumnWidth(1));
      return true;
    }
  };
  for (int rows = 8; rows < 24; ++rows) {
    CAPTURE(rows);
    Filled filled;
    // Set before DoModal, because OnInitDialog reads it.
    filled.rows = rows;
    DialogScript(100).press(IDOK).queue();
    CHECK(filled.DoModal() == IDOK);
    CHECK(DialogScript::failures() == "");
  }
}

// A plain click replaces the selection, Control adds a row and Shift selects from Late down to the
// clicked Returns. Typing "re" finds Returns whatever the case, and clicking a check box moves
// neither selection nor focus. Renaming logs nothing.
TEST_CASE("the user of a table") {
  struct {
    std::function<void(DialogScript&)> does;
    std::string heard, rows;
  } cases[] = {
      {[](auto& s) { s.select(kList, "Big"); }, "+Big", "Late/Late? Big/Big?*. Returns/Returns?"},
      {[](auto& s) { s.click(kList, "Returns", MK_CONTROL); }, "+Returns",
       "Late/Late? Big/Big?* Returns/Returns?*."},
      {[](auto& s) { s.select(kList, "Late"); }, "-Big -Returns +Late",
       "Late/Late?*. Big/Big? Returns/Returns?"},
      {[](auto& s) { s.click(kList, "Returns", MK_SHIFT); }, "+Big +Returns",
       "Late/Late?* Big/Big?* Returns/Returns?*."},
      {[](auto& s) { s.keys("{Home}"); }, "-Big -Returns", "Late/Late?*. Big/Big? Returns/Returns?"},
      {[](auto& s) { s.keys("{Down}"); }, "-Late +Big", "Late/Late? Big/Big?*. Returns/Returns?"},
      {[](auto& s) { s.keys("re"); }, "-Big +Returns", "Late/Late? Big/Big? Returns/Returns?*."},
      {[](auto& s) { s.doubleClick(kList, "Returns"); }, "double:2,0",
       "Late/Late? Big/Big? Returns/Returns?*."},
      {[](auto& s) { s.clickCheck(kList, "Late"); }, "check+Late", "Late/Late? Big/Big? Returns/Returns?*."},
      {[](auto& s) { s.keys("{F2}Gone{Enter}"); }, "", "Late/Late? Big/Big? Gone/Returns?*."},
      {[](auto& s) { s.keys("{F2}x{Escape}"); }, "", "Late/Late? Big/Big? Gone/Returns?*."},
      {[](auto& s) { s.select(kList, "Late").keys("{F2}"); }, "-Gone +Late",
       "Late/Late?*. Big/Big? Gone/Returns?"},
  };
  Alerts a;
  DialogScript script(100);
  for (auto& c : cases) {
    // This only adds steps to the script; they run later, inside DoModal.
    c.does(script);
    // Reads the case by reference when the step runs, so the cases have to outlive DoModal.
    script.expect([&](CDialog&) {
      // Emptied at each step, so that a case sees only its own notifications.
      CHECK(std::exchange(a.heard, "") == c.heard);
      CHECK(a.rows() == c.rows);
      return true;
    });
  }
  // The last case pressed F2 on "Late", whose edit the dialog refuses, so no edit control may be
  // open.
  script.expect([&](CDialog&) { return !a.list->GetEditControl(); })
      .press(IDOK)
      .queue();  // the program refused
  CHECK(a.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a list without columns flows, and changes into a table") {
  Alerts a;
  REQUIRE(a.Create(nullptr));
  CListCtrl& l = *a.list;
  auto placesOf = [&](int item) {
    Rect r;
    REQUIRE(l.GetItemRect(item, r));
    return r;
  };
  // Clears all the bits of the layout type before it sets the new one; the other styles stay.
  l.ModifyStyle(LVS_TYPEMASK, LVS_LIST);
  // In this style the items stand below each other: the second starts at the left edge, where the
  // first ends.
  CHECK(placesOf(1).topLeft() == Point{0, placesOf(0).bottom});
  CHECK(l.HitTest({5, placesOf(2).top + 3}) == 2);
  l.ModifyStyle(LVS_TYPEMASK, LVS_SMALLICON);
  // With small icons they run from left to right, so the second starts at the first one's right
  // edge.
  CHECK(placesOf(1).topLeft() == Point{placesOf(0).right, 0});
  l.ModifyStyle(LVS_TYPEMASK, LVS_REPORT);
  CHECK(placesOf(1).width() == 160);
}
