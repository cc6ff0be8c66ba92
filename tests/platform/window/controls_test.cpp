// Plain controls, by their messages: what a program sets, what it reads back, what it hears of it.
#include "platform/window/controls.h"

#include "platform/draw/dc.h"
#include "platform/window/application.h"
#include "platform/window/dialogs.h"
#include "platform/window/script.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
// Owns the controls under test and records what they send. One Parent serves a whole table of
// cases, so its record runs on until take() empties it.
struct Parent : CWnd {
  Parent() { REQUIRE(Create(nullptr, {0, 0, 300, 300}, 0)); }
  std::string heard;
  // Codes are kept as decimals and a deleted row's data with a minus, in order of arrival: data 77
  // gives "-77 ". The message then goes on to CWnd.
  intptr_t OnMessage(const Msg& m) override {
    if (m.id == WM_COMMAND) heard += std::to_string(m.code()) + " ";
    if (m.id == WM_DELETEITEM)
      heard += "-" + std::to_string(reinterpret_cast<DELETEITEMSTRUCT*>(m.lParam)->data) + " ";
    return CWnd::OnMessage(m);
  }
  std::string take() { return std::exchange(heard, ""); }
};
// Rows as one string with a star behind a selected one: b, d, a with d selected gives "b d* a ",
// final blank included.
template <class List>
std::string rowsOf(const List& l) {
  std::string all;
  for (int i = 0; i < l.GetCount(); ++i) {
    // Several rows of a list box can be selected, so each is asked; a combo box has one current
    // row. The type must be CListBox itself: a derived class would take the other branch.
    if constexpr (std::is_same_v<List, CListBox>)
      all += l.GetText(i) + (l.GetSel(i) ? "* " : " ");
    else
      all += l.GetLBText(i) + (l.GetCurSel() == i ? "* " : " ");
  }
  return all;
}
}  // namespace

TEST_CASE("a list box") {
  Parent parent;
  struct Case {
    uint32_t style;
    std::function<int(CListBox&)> act;
    int answer;
    std::string rows;
  };
  // A case starts with a fresh list of b, d, a, C, or a, b, C, d under LBS_SORT, which ignores
  // case: B2 lands at index 2. InsertString keeps to its index even in a sorted list, and one past
  // the end is refused.
  for (auto& c : {
           Case{0, [](CListBox& l) { return l.AddString("e"); }, 4, "b d a C e "},
           Case{LBS_SORT, [](CListBox& l) { return l.AddString("B2"); }, 2, "a b B2 C d "},
           Case{LBS_SORT, [](CListBox& l) { return l.InsertString(0, "z"); }, 0, "z a b C d "},
           Case{0, [](CListBox& l) { return l.InsertString(9, "z"); }, LB_ERR, "b d a C "},
           Case{0,
                [](CListBox& l) {
                  // Row 2 is "a"; with row 1 gone it stands at index 1, still selected. The answer
                  // 3 is the number of rows left.
                  l.SetCurSel(2);
                  return l.DeleteString(1);
                },
                3, "b a* C "},
           Case{0, [](CListBox& l) { return l.DeleteString(4); }, LB_ERR, "b d a C "},
           Case{0, [](CListBox& l) { return l.SetCurSel(4); }, LB_ERR, "b d a C "},
           Case{0,
                [](CListBox& l) {
                  l.SetCurSel(1);
                  l.SetCurSel(-1);
                  return l.GetCurSel();
                },
                -1, "b d a C "},
           Case{0, [](CListBox& l) { return l.SelectString(-1, "c"); }, 3, "b d a C* "},
           Case{0, [](CListBox& l) { return l.FindString(0, "b"); }, 0, "b d a C "},  // round, to itself
           Case{0, [](CListBox& l) { return l.FindStringExact(-1, "bb"); }, LB_ERR, "b d a C "},
           Case{0, [](CListBox& l) { return l.SetSel(1); }, LB_ERR, "b d a C "},  // one row at a time
           Case{LBS_EXTENDEDSEL,
                [](CListBox& l) {
                  l.SetSel(-1);
                  // -1 has selected rows 0 to 3; without row 1 the last one selected is 3.
                  l.SetSel(1, false);
                  return l.GetSelItems().back();
                },
                3, "b* d a* C* "},
           Case{LBS_EXTENDEDSEL,
                [](CListBox& l) {
                  l.SetSel(-1);
                  // A range given backwards, from 3 to 1, releases rows 1 to 3 instead of
                  // selecting them, which leaves row 0.
                  l.SendMessage(LB_SELITEMRANGEEX, 3, 1);
                  return l.GetSelCount();
                },
                1, "b* d a C "},
           Case{0,
                [](CListBox& l) {
                  l.SetItemData(2, 77);
                  l.AddString("x");
                  return int(l.GetItemData(2));
                },
                77, "b d a C x "},
           Case{0,
                [](CListBox& l) {
                  l.SetItemData(2, 77);
                  l.ResetContent();
                  return l.GetCount();
                },
                0, ""},
       }) {
    CListBox list;
    REQUIRE(list.CreateEx(0, "ListBox", "", WS_CHILD | WS_VISIBLE | c.style, {0, 0, 100, 100}, &parent, 5));
    for (auto* t : {"b", "d", "a", "C"}) list.AddString(t);
    CHECK(c.act(list) == c.answer);
    CHECK(rowsOf(list) == c.rows);
  }
  // One 77 comes from ResetContent, the other from the list destroyed at the end of its case. Rows
  // without data report nothing, and selections made by the program would show up here as codes.
  CHECK(parent.take() == "-77 -77 ");  // data goes with its row; nothing else was the user's doing
}

TEST_CASE("a list with tabs is as wide as its texts") {
  Parent parent;
  CListBox list;
  REQUIRE(list.CreateEx(0, "ListBox", "", WS_CHILD | WS_VISIBLE, {0, 0, 200, 100}, &parent, 5));
  list.SetTabStops({20, 400});
  list.AddString("a\tb");
  CHECK(list.GetItemRect(0).width() <= 200);
  list.AddString("a\tb\tc");
  // Row 0 is asked although the long text is in row 1: the widest row sets the width for the
  // others too.
  CHECK(list.GetItemRect(0).width() > 200);
}

TEST_CASE("a combo box") {
  Parent parent;
  struct Case {
    uint32_t style;
    std::function<int(CComboBox&)> act;
    int answer;
    std::string rows, text;
  };
  for (auto& c : {
           Case{CBS_DROPDOWNLIST, [](CComboBox& b) { return b.GetCurSel(); }, -1, "b d a ", ""},
           Case{CBS_DROPDOWNLIST, [](CComboBox& b) { return b.SetCurSel(1); }, 1, "b d* a ", "d"},
           Case{CBS_DROPDOWNLIST,
                [](CComboBox& b) {
                  b.SetCurSel(1);
                  b.InsertString(0, "z");
                  return b.GetCurSel();
                },
                2, "z b d* a ", "d"},
           Case{CBS_DROPDOWNLIST,
                [](CComboBox& b) {
                  b.SetCurSel(1);
                  // Deleting the selected row passes the selection to no neighbour, and the text
                  // goes with it.
                  b.DeleteString(1);
                  return b.GetCurSel();
                },
                -1, "b a ", ""},
           Case{CBS_DROPDOWN,
                [](CComboBox& b) {
                  b.SetWindowText("new");
                  return b.GetCurSel();
                },
                -1, "b d a ", "new"},
           Case{CBS_DROPDOWN,
                [](CComboBox& b) {
                  b.SetWindowText("new");
                  b.AddString("x");
                  return b.GetCurSel();
                },
                -1, "b d a x ", "new"},
           Case{CBS_DROPDOWN, [](CComboBox& b) { return b.SelectString(-1, "A"); }, 2, "b d a* ", "a"},
           Case{CBS_DROPDOWN,
                [](CComboBox& b) {
                  b.SetWindowText("word");
                  // An end of -1 means the end of the text, so "ord" is selected and "ait" makes
                  // it "wait".
                  b.SetEditSel(1, -1);
                  b.edit()->ReplaceSel("ait");
                  return 0;
                },
                0, "b d a ", "wait"},
           Case{CBS_DROPDOWN | CBS_SORT, [](CComboBox& b) { return b.AddString("c"); }, 2, "a b c d ", ""},
       }) {
    CComboBox box;
    REQUIRE(box.CreateEx(0, "COMBOBOX", "", WS_CHILD | WS_VISIBLE | c.style, {0, 0, 100, 20}, &parent, 5));
    for (auto* t : {"b", "d", "a"}) box.AddString(t);
    CHECK(c.act(box) == c.answer);
    CHECK(rowsOf(box) == c.rows);
    CHECK(box.GetWindowText() == c.text);
  }
  // CBN_EDITUPDATE and CBN_EDITCHANGE, from the one case that writes through edit(). SetWindowText
  // and SetCurSel on the box itself add nothing.
  CHECK(parent.take() == "6 5 ");  // the field's text changed by its own messages
}

TEST_CASE("an edit") {
  Parent parent;
  struct Case {
    uint32_t style;
    std::function<void(CEdit&)> act;
    std::string text, heard;
    int start, end;
  };
  // EN_UPDATE, then EN_CHANGE, for one change of the text.
  const std::string changed = "1024 768 ";
  // Positions count characters, not UTF-8 bytes: "Größe €" has 7, which is where an end of -1
  // arrives. Moving the selection alone tells the parent nothing.
  for (auto& c : {
           Case{0, [](CEdit& e) { e.SetWindowText("new"); }, "new", changed, 3, 3},
           Case{0, [](CEdit& e) { e.SetSel(0, -1); }, "Größe €", "", 0, 7},
           Case{0,
                [](CEdit& e) {
                  e.SetSel(4, 5);
                  e.ReplaceSel("nd");
                },
                "Größnd €", changed, 6, 6},
           Case{0,
                [](CEdit& e) {
                  e.SetSel(2, 4);
                  // A start of -1 drops the selection and leaves the caret at its end, 4.
                  e.SetSel(-1, 0);
                },
                "Größe €", "", 4, 4},
           Case{0,
                [](CEdit& e) {
                  e.SetSel(5, -1);
                  e.Clear();
                },
                "Größe", changed, 5, 5},
           Case{ES_MULTILINE,
                [](CEdit& e) {
                  e.SetWindowText("a\r\nb𝄞c");
                  e.SetSel(4, 5);
                },
                "a\r\nb𝄞c", changed, 4, 5},
           Case{ES_MULTILINE,
                [](CEdit& e) {
                  e.SetWindowText("a\r\nb");
                  e.SetSel(e.LineIndex(1), -1);
                  e.ReplaceSel("1\r\n2");
                },
                "a\r\n1\r\n2", changed + changed, 7, 7},
       }) {
    CEdit edit;
    REQUIRE(
        edit.CreateEx(0, "EDIT", "Größe €", WS_CHILD | WS_VISIBLE | c.style, {0, 0, 100, 20}, &parent, 5));
    // Text given at creation is not reported as a change.
    CHECK(parent.take() == "");
    c.act(edit);
    int start = 0, end = 0;
    edit.GetSel(start, end);
    CHECK(edit.GetWindowText() == c.text);
    CHECK(parent.take() == c.heard);
    CHECK(start == c.start);
    CHECK(end == c.end);
  }
}

TEST_CASE("what the user does is told") {
  useDialogs(R"(
dialog 100 "Controls" 200x150
  edit 101  combo 102  droplist 103
  list 104 multiselect
  check 105 "A" threestate  radio 106 "B"  radio 107 "C"
  edit 108 number
  button 1 "OK")");
  struct D : CDialog {
    D() : CDialog(100) {}
    std::string heard;
    intptr_t OnMessage(const Msg& m) override {
      // Codes overlap between kinds of control: 5 is LBN_KILLFOCUS from a list but CBN_EDITCHANGE
      // from a combo box, which has to be heard. So the focus codes are matched together with the
      // control.
      bool focus = m.code() == EN_SETFOCUS || m.code() == EN_KILLFOCUS ||
                   m.key() == command(104, LBN_SETFOCUS) || m.key() == command(104, LBN_KILLFOCUS) ||
                   (m.control() <= 103 && (m.code() == CBN_SETFOCUS || m.code() == CBN_KILLFOCUS));
      if (m.id == WM_COMMAND && m.control() != IDOK && !focus)
        heard += std::to_string(m.control()) + ":" + std::to_string(m.code()) + " ";
      return CDialog::OnMessage(m);
    }
    bool OnInitDialog() override {
      for (auto* t : {"x", "y", "z"}) {
        item<CComboBox>(102)->AddString(t);
        item<CComboBox>(103)->AddString(t);
        item<CListBox>(104)->AddString(t);
      }
      item<CButton>(106)->SetCheck(1);
      // Set last, so it is the script's press on 106 that has to turn 107 off.
      item<CButton>(107)->SetCheck(1);
      return CDialog::OnInitDialog();
    }
  } d;
  // Makes a step that compares what was heard since the last such step and empties it. wanted is
  // copied because the step runs later, inside DoModal.
  auto heard = [&](std::string wanted) {
    return [&d, wanted](CDialog&) {
      CHECK(std::exchange(d.heard, "") == wanted);
      return true;
    };
  };
  // Queued first, then played once DoModal opens dialog 100. Script steps are reported like a
  // user's acts: 9 and 1 are CBN_SELENDOK and CBN_SELCHANGE. What OnInitDialog does must be
  // silent, or the first expectation fails.
  DialogScript(100)
      .keys("a")
      .expect(heard("101:1024 101:768 "))
      .setText(102, "new")
      .expect(heard("102:6 102:5 "))
      .select(102, "y")
      .expect(heard("102:9 102:1 "))
      .select(103, 2)
      .expect(heard("103:9 103:1 "))
      .select(104, 1)
      .expect(heard("104:1 "))
      .press(105)
      .press(105)
      .expect(heard("105:0 105:0 "))
      .expect([](CDialog& f) { return f.item<CButton>(105)->GetCheck() == BST_CHECKED; })
      .press(106)
      .expect(heard("106:0 "))
      .expect(
          [](CDialog& f) { return f.item<CButton>(106)->GetCheck() && !f.item<CButton>(107)->GetCheck(); })
      .expect([](CDialog& f) {
        f.GetDlgItem(108)->SetFocus();
        return true;
      })
      .keys("1x2")
      .expect([](CDialog& f) { return f.GetDlgItem(108)->GetWindowText() == "12"; })
      .press(IDOK)
      .queue();
  d.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a program draws the rows of its list, and its button") {
  Parent parent;
  struct Drawn : CListBox {
    std::string rows;
    bool DrawItem(DRAWITEMSTRUCT& d) override {
      rows += GetText(d.item) + (d.state & ODS_SELECTED ? "* " : " ");
      CHECK(d.box.height() == 30);
      d.dc->FillSolidRect(d.box, rgb(255, 0, 0));
      return true;
    }
    bool MeasureItem(MEASUREITEMSTRUCT& m) override {
      m.height = 30;
      return true;
    }
  } list;
  REQUIRE(list.CreateEx(0, "LISTBOX", "", WS_CHILD | WS_VISIBLE | LBS_OWNERDRAWFIXED, {0, 0, 100, 100},
                        &parent, 5));
  for (auto* t : {"x", "y"}) list.AddString(t);
  list.SetCurSel(1);
  parent.ShowWindow();
  while (list.rows.empty()) PumpMessages();
  // Forgets the first painting, so the check sees what UpdateWindow causes. No messages are pumped
  // after it: both rows must be drawn when it returns.
  list.rows = "";
  list.UpdateWindow();
  CHECK(list.rows == "x y* ");
}

TEST_CASE("a dialog may act on the keys of its lists") {
  useDialogs("dialog 100 \"List\" 100x80\n  list 101\n  button 1 \"OK\"\n");
  struct D : CDialog {
    D() : CDialog(100) {}
    intptr_t OnMessage(const Msg& m) override {
      // The list asks its dialog before it acts on a key: wParam has the key in its low word and
      // the caret's row in its high word. -2 means the key is dealt with, -1 leaves it to the
      // list.
      if (m.id != WM_VKEYTOITEM) return CDialog::OnMessage(m);
      if (uint16_t(m.wParam) == VK_DELETE) {
        // Typing c put the caret on row 2, so that row goes and the selection is expected on "d",
        // now at index 2.
        item<CListBox>(101)->DeleteString(int(m.wParam >> 16));
        return -2;
      }
      return -1;
    }
    bool OnInitDialog() override {
      for (auto* t : {"a", "b", "c", "d"}) item<CListBox>(101)->AddString(t);
      return true;
    }
  } d;
  auto rows = [](std::string wanted) {
    return [=](CDialog& f) {
      CHECK(rowsOf(*f.item<CListBox>(101)) == wanted);
      return true;
    };
  };
  DialogScript(100)
      .keys("c")
      .expect(rows("a b c* d "))
      .keys("{Delete}")
      .expect(rows("a b d* "))
      .press(IDOK)
      .queue();
  d.DoModal();
  CHECK(DialogScript::failures() == "");
}
