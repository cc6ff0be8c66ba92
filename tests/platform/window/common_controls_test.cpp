// Tabs, numbers in a range, dates, check lists and bars.
#include "platform/draw/dc.h"
#include "platform/window/application.h"
#include "platform/window/check_list.h"
#include "platform/window/date_time.h"
#include "platform/window/dialogs.h"
#include "platform/window/range_controls.h"
#include "platform/window/script_run.h"
#include "platform/window/script_steps.h"
#include "platform/window/status_bar.h"
#include "platform/window/tab.h"
#include "platform/window/tool_bar.h"
#include "platform/window/tool_tips.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
// Fixed widths put the date in the first 10 characters, so callers can cut it off or compare just
// a beginning.
std::string written(const SYSTEMTIME& t) {
  char text[40];
  snprintf(text, sizeof text, "%04d-%02d-%02d %02d:%02d:%02d", t.wYear, t.wMonth, t.wDay, t.wHour, t.wMinute,
           t.wSecond);
  return text;
}

// A dialog with a control of each sort that writes down what it is told. Tests read heard for the
// messages, valueOf for the state afterwards, and set refuse to turn a change down.
struct Controls : CDialog {
  Controls() : CDialog(100) {
    useDialogs(R"(
dialog 100 "Controls" 300x200
  tab 101
  text "Width" slider 102  scroll 103
  edit 104 spin 105  date 106 time 107
  list 108 checkitems
  button 1 "OK")");
  }
  std::string heard;
  bool refuse = false;
  void tell(const std::string& what) { heard += (heard.empty() ? "" : " ") + what; }
  intptr_t OnMessage(const Msg& m) override {
    // Noted as "control:code,position", from the low and the high word. The scroll bar is not
    // moved here, so its own position stays where it was.
    if (m.id == WM_HSCROLL || m.id == WM_VSCROLL) {
      CWnd* from = windowFrom(HWND(m.lParam));
      tell(std::to_string(from->GetDlgCtrlID()) + ":" + std::to_string(uint16_t(m.wParam)) + "," +
           std::to_string(uint16_t(m.wParam >> 16)));
      return 0;
    }
    switch (m.key()) {
      // An answer other than 0 stops the change, and TCN_SELCHANGE does not follow; the spin
      // button asks in the same way.
      case notify(101, TCN_SELCHANGING): return refuse;
      case notify(101, TCN_SELCHANGE): tell("tab"); return 0;
      case notify(105, UDN_DELTAPOS): return refuse;
      case notify(106, DTN_DATETIMECHANGE):
      case notify(107, DTN_DATETIMECHANGE):
        tell(written(reinterpret_cast<NMDATETIMECHANGE*>(m.lParam)->time));
        return 0;
      case command(108, CLBN_CHKCHANGE): tell("check"); return 0;
    }
    return CDialog::OnMessage(m);
  }
  // Finds the control's kind by trying one after another and relies on item giving null for a
  // wrong one. What fits none, such as edits and dates, answers with its text.
  std::string valueOf(uint16_t id) {
    if (auto* tab = item<CTabCtrl>(id)) return std::to_string(tab->GetCurSel());
    if (auto* slider = item<CSliderCtrl>(id)) return std::to_string(slider->GetPos());
    if (auto* bar = item<CScrollBar>(id)) return std::to_string(bar->GetScrollPos());
    if (auto* list = item<CCheckListBox>(id))
      return std::to_string(list->GetCheck(0)) + std::to_string(list->GetCheck(1));
    return GetDlgItem(id)->GetWindowText();
  }
  bool OnInitDialog() override {
    // A place beyond the end appends, so the tabs keep the order written here.
    for (auto* t : {"Data", "Type", "Text"}) item<CTabCtrl>(101)->InsertItem(99, t);
    item<CSliderCtrl>(102)->SetRange(0, 250);
    // From 0 to 19 with a page of 5, standing at 3. The highest position is thus 19 - 5 + 1 = 15,
    // and one page on is 8.
    item<CScrollBar>(103)->SetScrollInfo({0, 19, 5, 3});
    item<CScrollBar>(103)->EnableScrollBar(ESB_DISABLE_LTUP);
    item<CSpinButtonCtrl>(105)->SetRange(1, 9);
    item<CSpinButtonCtrl>(105)->SetPos(8);
    // 29 February 2000, 13:05:07; the third number is the weekday. Typing only a date must keep
    // the time, and typing only a time must keep this day.
    for (uint16_t id : {106, 107}) item<CDateTimeCtrl>(id)->SetTime({2000, 2, 0, 29, 13, 5, 7});
    item<CDateTimeCtrl>(106)->SetFormat("yyyy-MM-dd");
    item<CDateTimeCtrl>(107)->SetFormat("HH:mm");
    for (auto* t : {"one", "two"}) item<CCheckListBox>(108)->AddString(t);
    // What the program sets itself is not told; only the user's doings are.
    CHECK(heard == "");
    return CDialog::OnInitDialog();
  }
};
// Steps of a dialog whose control 101 is a date field.
auto showDate(const char* picture, SYSTEMTIME day) {
  // The step runs later, when the script does, so the picture must outlive this call, as a literal
  // does. SetTime's answer decides whether the step succeeds.
  return [=](CDialog& d) {
    d.item<CDateTimeCtrl>(101)->SetFormat(picture);
    return d.item<CDateTimeCtrl>(101)->SetTime(day);
  };
}
auto dateShows(std::string text) {
  // Keeps a copy of the text, so a temporary may be passed.
  return [=](CDialog& d) {
    return d.GetDlgItem(101)->GetWindowText() == text;
  };
}
// The button at its right end, or the upper one of two.
auto clickDateButton(bool isUpper) {
  return [=](CDialog& d) {
    const Rect field = d.GetDlgItem(101)->GetClientRect();
    // 6 pixels from the right edge hits the button. A quarter of the height lies within the upper
    // of two arrows, half of it in the middle of a single button.
    clickMouse(*d.GetDlgItem(101), {field.right - 6, field.height() / (isUpper ? 4 : 2)});
    return true;
  };
}

}  // namespace

TEST_CASE("what the user does to controls is told") {
  constexpr bool kRefused = true;
  // The rows build on each other: a value left by one is where the next begins, and bare keys go
  // to the control used last. A new row has to fit in where it stands.
  struct {
    std::function<void(DialogScript&)> does;
    std::string heard;
    uint16_t control;
    std::string value;
    bool refused = false;
  } cases[] = {
      {[](auto& s) { s.select(101, "Text"); }, "tab", 101, "2"},
      {[](auto& s) { s.select(101, 0); }, "", 101, "2", kRefused},
      {[](auto& s) { s.select(101, 0); }, "tab", 101, "0"},

      {[](auto& s) { s.select(102, 125); }, "102:5,125 102:4,125 102:8,0", 102, "125"},
      {[](auto& s) { s.keys("{Home}"); }, "102:6,0", 102, "0"},
      {[](auto& s) { s.press(103); }, "103:3,8", 103, "3"},  // a page on; the program would move it
      {[](auto& s) { s.keys("{End}"); }, "103:7,15", 103, "3"},
      {[](auto& s) { s.keys("{Left}"); }, "", 103, "3"},  // that arrow is disabled

      {[](auto& s) { s.select(105, 0); }, "105:4,9", 104, "9"},
      {[](auto& s) { s.select(105, 0); }, "105:4,9", 104, "9"},  // the highest
      {[](auto& s) { s.setText(104, "5").keys("{Down}"); }, "105:4,4", 104, "4"},
      {[](auto& s) { s.keys("{Up}"); }, "", 104, "4", kRefused},

      {[](auto& s) { s.setText(106, "1999-12-31"); }, "1999-12-31 13:05:07", 106, "1999-12-31"},
      {[](auto& s) { s.setText(107, "08:00:00"); }, "2000-02-29 08:00:00", 107, "08:00"},
      {[](auto& s) { s.clickCheck(108, "two"); }, "check", 108, "01"},
  };
  Controls d;
  DialogScript script(100);
  for (auto& c : cases) {
    // The steps run only within DoModal, so refuse has to be set by a step as well; set in this
    // loop directly, it would keep the last row's value for all.
    script.expect([&](CDialog&) {
      d.refuse = c.refused;
      return true;
    });
    c.does(script);
    script.expect([&](CDialog&) {
      INFO(c.control);
      // Takes what was heard and empties it, so the next row sees only its own messages.
      CHECK(std::exchange(d.heard, "") == c.heard);
      CHECK(d.valueOf(c.control) == c.value);
      return true;
    });
  }
  // Queued before DoModal, which does not return until the script has pressed OK.
  script.press(IDOK).queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("no tab is chosen until the user chooses one") {
  Controls d;
  REQUIRE(d.Create(nullptr));
  d.ShowWindow();
  // Answers with the tab chosen before, 0. Without this, choosing tab 0 would be no change and
  // nothing would be told.
  CHECK(d.item<CTabCtrl>(101)->SetCurSel(-1) == 0);
  DialogScript(100).select(101, 0).run(d);
  CHECK(d.heard == "tab");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("End and Home choose the last tab and the first") {
  useDialogs(R"(
dialog 100 "Steps" 300x200
  tab 105
  button 2 "Close")");
  const auto isAt = [](int tab) {
    // Captures the number by value, as the step runs after isAt has returned.
    return [tab](CDialog& d) {
      return d.item<CTabCtrl>(105)->GetCurSel() == tab;
    };
  };
  DialogScript(100)
      .step("fill",
            [](CDialog& d) {
              for (const char* name : {"Data", "Total", "Style"}) d.item<CTabCtrl>(105)->InsertItem(99, name);
              return true;
            })
      .keys("{End}")
      .expect(isAt(2))
      .keys("{Left}")
      .expect(isAt(1))
      .keys("{Home}")
      .expect(isAt(0))
      .press(IDCANCEL)
      .queue();
  CDialog(100).DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a tab shows the & of its text") {
  CWnd parent;
  REQUIRE(parent.Create(nullptr, {0, 0, 400, 100}, 0));
  CTabCtrl tabs;
  REQUIRE(tabs.Create(&parent, {0, 0, 400, 100}, 1));
  tabs.InsertItem(0, "AbbottSons");
  tabs.InsertItem(1, "Abbott&Sons");
  Rect without, with;
  CHECK(tabs.GetItemRect(0, without));
  CHECK(tabs.GetItemRect(1, with));
  // An ampersand usually marks the next letter and is not drawn. Extra width shows that it is
  // drawn here and has room.
  CHECK(with.width() > without.width());
  TCITEM item{TCIF_TEXT, ""};
  CHECK(tabs.GetItem(1, item));
  CHECK(item.text == "Abbott&Sons");
}

TEST_CASE("tabs that do not fit begin with the first, also over pages that are higher than wide") {
  // The tabs are 300 wide, so the second height makes them higher than wide.
  for (const int height : {100, 500}) {
    CWnd parent;
    REQUIRE(parent.Create(nullptr, {0, 0, 600, 600}, 0));
    CTabCtrl tabs;
    REQUIRE(tabs.Create(&parent, {0, 0, 300, height}, 1));
    // Eight such texts need far more than 300 pixels, so the row has to scroll.
    for (int i = 0; i < 8; ++i) tabs.InsertItem(i, "Data Source Defaults");
    // One pixel wider, so that the places of the tabs are worked out anew after all were added.
    tabs.MoveWindow({0, 0, 301, height});
    Rect first;
    REQUIRE(tabs.GetItemRect(0, first));
    CHECK(first.left == 0);
  }
}

TEST_CASE("who scrolls past a control changes nothing in it") {
  useDialogs(R"(
dialog 100 "Choices" 300x200
  edit 101
  droplist 102
  date 103
  slider 104
  tab 105
  button 2 "Close")");
  CDialog dialog(100);
  // One line for all four controls, such as "1 2025-03-14 50 1", so a single comparison shows
  // whether any of them moved.
  const auto values = [](CDialog& d) {
    return std::to_string(d.item<CComboBox>(102)->GetCurSel()) + ' ' +
           written(d.item<CDateTimeCtrl>(103)->GetTime()).substr(0, 10) + ' ' +
           std::to_string(d.item<CSliderCtrl>(104)->GetPos()) + ' ' +
           std::to_string(d.item<CTabCtrl>(105)->GetCurSel());
  };
  const auto turnOverAll = [](CDialog& d) {
    // Turns the wheel over each control in turn, wherever the focus is.
    for (const uint16_t id : {102, 103, 104, 105}) turnWheel(*d.GetDlgItem(id), -1);
    return true;
  };
  DialogScript(100)
      .step("fill",
            [](CDialog& d) {
              for (const char* row : {"one", "two", "three"}) {
                d.item<CComboBox>(102)->AddString(row);
                d.item<CTabCtrl>(105)->InsertItem(0, row);
              }
              // The middle of three rows, so that a turn in either direction would show.
              d.item<CComboBox>(102)->SetCurSel(1);
              d.item<CDateTimeCtrl>(103)->SetTime({2025, 3, 0, 14});
              d.item<CSliderCtrl>(104)->SetPos(50);
              d.item<CTabCtrl>(105)->SetCurSel(1);
              // None of the controls to be scrolled has the focus at first.
              d.GetDlgItem(101)->SetFocus();
              return true;
            })
      .step("scroll", turnOverAll)
      .expect([&](CDialog& d) { return values(d) == "1 2025-03-14 50 1"; })
      .step("choose by the wheel",
            [&](CDialog& d) {
              // Now the drop-down list has the focus and goes from row 1 to 2, while the other
              // three still stay as they were.
              d.GetDlgItem(102)->SetFocus();
              return turnOverAll(d);
            })
      .expect([&](CDialog& d) { return values(d) == "2 2025-03-14 50 1"; })
      .press(IDCANCEL)
      .queue();
  dialog.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a list that opens over its field chooses no row by itself") {
  useDialogs(R"(
dialog 100 "Choices" 300x200
  combo 101
  button 2 "Close")");
  struct : CDialog {
    using CDialog::CDialog;
    int chosen = 0;
    intptr_t OnMessage(const Msg& m) override {
      // Counts the choices that are told, so that one too many shows as well as one missing.
      chosen += m.key() == command(101, CBN_SELCHANGE);
      return CDialog::OnMessage(m);
    }
  } dialog(100);
  DialogScript(100)
      .step("fill",
            [](CDialog& d) {
              auto& box = *d.item<CComboBox>(101);
              for (const char* row : {"one", "two"}) box.AddString(row);
              // The field holds the text of the second row, yet opening the list must not count as
              // choosing it. {Home}{Enter} then makes exactly one choice.
              box.SetWindowText("two");
              box.SetFocus();
              return true;
            })
      .keys("{F4}")
      .expect([&](CDialog& d) { return dialog.chosen == 0 && d.item<CComboBox>(101)->GetDroppedState(); })
      .keys("{Home}{Enter}")
      .expect([&](CDialog&) { return dialog.chosen == 1; })
      .press(IDCANCEL)
      .queue();
  dialog.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a date is typed with its separators, also where a part is full before them") {
  useDialogs("dialog 100 \"Day\" 200x60\n  date 101  button 2 \"Close\"\n");
  // "31.4.2024" ends on 30 April, since April has no 31st. "1/5/2024" is accepted though the
  // format has dots. "12/5/202{Enter}" keeps the year 2023 from before, as 202 is not a complete
  // one. {PageDown} goes back ten days, from 31 to 21 May.
  const struct {
    // What is expected is only a beginning: "2023-02-01 02" checks the hour and leaves the minutes
    // open.
    const char *format, *typed, *day;
    bool isLimited = false;  // to the years 1980 to 2079
  } cases[] = {{"M/d/yyyy", "12/1/2025", "2025-12-01"},
               {"M/d/yyyy", "2/28/2025", "2025-02-28"},
               {"M/d/yyyy", "1/31/2026", "2026-01-31"},
               {"d. M. yyyy", "2. 8. 2025", "2025-08-02"},
               {"d. M. yyyy", "12. 5. 2025", "2025-05-12"},
               {"dd-MMM-yyyy", "01-Mar-2025", "2025-03-01"},
               {"M/d/yyyy", "12/1/2025{End}2026{Home}2", "2026-02-01"},
               {"M/d/yyyy", "{End}{Ctrl+A}10/1/2024", "2024-10-01"},
               {"M/d/yyyy", "2/29/2024", "2024-02-29"},
               {"d.M.yyyy", "31.12.2024", "2024-12-31"},
               {"dd/MM/yyyy", "29/02/2024", "2024-02-29"},
               {"yyyy-MM-dd", "2024-02-29", "2024-02-29"},
               {"d.M.yyyy", "31.4.2024", "2024-04-30"},
               {"d.M.yyyy", "1/5/2024", "2024-05-01"},
               {"M/d/yyyy", "2/29/24{Tab}", "2024-02-29"},
               {"M/d/yyyy", "2/29/24{Tab}", "2024-02-29", true},
               {"M/d/yyyy", "2/29/2024", "2024-02-29", true},
               {"yyyy-MM-dd", "99-12-31", "1999-12-31"},
               {"yyyy-MM-dd", "05-12-31", "2005-12-31"},
               {"d.M.yyyy", "31.12.00{Tab}", "2000-12-31"},
               {"M/d/yyyy", "2/3/05{Backspace}6", "2006-02-03"},
               {"M/d/yyyy", "2/3/0{Backspace}2005", "2005-02-03"},
               {"M/d/yyyy", "2/3/25{Backspace}4", "2024-02-03", true},
               {"yyyy-MM-dd", "24-12-31", "2024-12-31", true},
               {"h:mm:ss tt", "13:05:00", "2023-02-01 13:05:00"},
               {"h:mm tt", "20:15", "2023-02-01 20:15"},
               {"h:mm tt", "20{Backspace}", "2023-02-01 02"},
               {"h:mm tt", "1{Backspace}13{Tab}", "2023-02-01 13:00"},
               {"h:mm tt", "13{Alt}", "2023-02-01 13:00"},
               {"h:mm tt", "21{Tab}", "2023-02-01 21:00"},
               {"h:mm tt", "13{Up}", "2023-02-01 14:00"},
               {"h:mm tt", "1{Tab}5{Tab}", "2023-02-01 01:05"},
               {"h:mm tt", "5:30 p", "2023-02-01 17:30"},
               {"yyyy-MM-dd", "2024-12-3{Alt}", "2024-12-03"},  // then the letter of a button
               {"d.M.yyyy", "31.5.2024{Home}{PageDown}", "2024-05-21"},
               {"dd.MM.yyyy", "3{Backspace}25.12.2024", "2024-12-25"},
               {"dd.MM.yyyy", "31.11{Backspace}{Backspace}{Backspace}{Backspace}0.12.2024", "2024-12-30"},
               {"M/d/yyyy", "12{Tab}25{Right}2024", "2024-12-25"},
               {"M/d/yyyy", "12/25/2100{Tab}", "2023-02-01", true},
               {"M/d/yyyy", "12/25/2100{Enter}", "2023-02-01", true},  // The dialog stays open to show it.
               {"M/d/yyyy", "12/5/202{Enter}", "2023-12-05"},
               {"yyyy-MM-dd", "0000{Tab}{Tab}{Up}", "2023-02-02"},
               {"dddd, MMMM d, yyyy", "May 5, 2025", "2025-05-05"},
               {"dddd, MMMM d, yyyy", "Monday, 5/5/2025", "2025-05-05"},
               {"h:mm tt", "230", "2023-02-01 02:30"},
               {"h:mm tt", "2030", "2023-02-01 20:30"},
               {"h:mm tt", "2{Right}30", "2023-02-01 02:30"},
               {"H:mm", "2{Right}30", "2023-02-01 02:30"}};
  for (const auto& [format, typed, day, isLimited] : cases) {
    CAPTURE(std::string(typed));
    // A dialog of its own for every row, so no half-typed part is carried into the next.
    CDialog dialog(100);
    DialogScript(100)
        .step("format",
              [picture = format, isLimited](CDialog& d) {
                // Every row begins on 1 February 2023, which is why typed times are expected on
                // that day. That February has 28 days, so in "2/29/2024" the 29 must survive until
                // the year is typed.
                d.item<CDateTimeCtrl>(101)->SetTime({2023, 2, 0, 1});
                d.item<CDateTimeCtrl>(101)->SetFormat(picture);
                // With this range "12/25/2100" is refused and the date from before, 2023-02-01,
                // comes back.
                if (isLimited) d.item<CDateTimeCtrl>(101)->SetRange({{{1980, 1, 0, 1}}, {{2079, 12, 0, 31}}});
                return true;
              })
        .keys("{Home}" + std::string(typed))
        .expect([&](CDialog& d) { return written(d.item<CDateTimeCtrl>(101)->GetTime()).starts_with(day); })
        .press(IDCANCEL)
        .queue();
    dialog.DoModal();
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("Enter and OK confirm a dialog once its date field shows the date that counts") {
  useDialogs("dialog 100 \"Day\" 200x60\n  date 101  button 1 \"OK\" default  button 2 \"Close\"\n");
  // Typed over 31 January 2024. "2" alone makes it February, where the 31st becomes the 29th;
  // "12/5/202" keeps the old year 2024. "12/5/23" is already a complete date and stays as it was
  // typed.
  const struct {
    const char *typed, *shown;
    bool isCorrected = false;
  } cases[] = {{"", "1/31/2024"},
               {"{Tab}{Tab}", "1/31/2024"},
               {"12/5/23", "12/5/23"},
               {"12/5/202", "12/5/2024", true},
               {"2/31/2024", "2/29/2024", true},
               {"2", "2/29/2024", true}};
  // Adds either the Enter key or a real click on OK; both have to behave alike.
  const auto confirm = [](DialogScript& script, bool clicks) {
    if (!clicks) return void(script.keys("{Enter}"));
    script.step("click", [](CDialog& d) {
      clickWithFocus(*d.GetDlgItem(IDOK), {5, 5});
      return true;
    });
  };
  for (const bool clicks : {false, true})
    for (const auto& [typed, shown, isCorrected] : cases) {
      CAPTURE(std::string(typed));
      CAPTURE(clicks);
      CDialog dialog(100);
      DialogScript script(100);
      script.step("format", showDate("M/d/yyyy", {2024, 1, 0, 31})).keys("{Home}" + std::string(typed));
      // Where the field shows something else than what counts, the first confirmation only
      // corrects it and the dialog stays open. The one below then closes it.
      if (isCorrected) confirm(script, clicks);
      script.expect(dateShows(shown));
      confirm(script, clicks);
      script.queue();
      // Reached only if the last confirmation closed the dialog, since nothing else in the script
      // does.
      CHECK(dialog.DoModal() == IDOK);
      CHECK(DialogScript::failures() == "");
    }
}

TEST_CASE("a click shows the date that counts before a list leads away from it, but Cancel closes at once") {
  useDialogs("dialog 100 \"Days\" 200x90\n  list 102 h30\n  date 101  button 2 \"Cancel\"\n");
  const auto click = [](uint16_t control) {
    return [=](CDialog& d) {
      // Gives the focus as a user's click does, which makes the date field lose it.
      clickWithFocus(*d.GetDlgItem(control), {5, 5});
      return true;
    };
  };
  // -1 stands for no row: the first click on the list only completes the date, and just the second
  // one chooses row 0.
  const auto hasChosen = [](int row) {
    return [=](CDialog& d) {
      return d.item<CListBox>(102)->GetCurSel() == row;
    };
  };
  CDialog dialog(100);
  DialogScript(100)
      .step("format", showDate("M/d/yyyy", {2024, 1, 0, 31}))
      .step("fill",
            [](CDialog& d) {
              // The list comes first in the dialog, so the date field has to be given the focus
              // before keys are typed.
              d.GetDlgItem(101)->SetFocus();
              // The step succeeds if the row was added as number 0.
              return d.item<CListBox>(102)->AddString("Since") == 0;
            })
      .keys("{Home}12/5/202")
      .step("click", click(102))
      .expect(dateShows("12/5/2024"))
      .expect(hasChosen(-1))
      .step("click again", click(102))
      .expect(hasChosen(0))
      .step("go back",
            [](CDialog& d) {
              // Back to the field to leave it half typed once more, this time for Cancel.
              d.GetDlgItem(101)->SetFocus();
              return true;
            })
      .keys("{Home}12/5/202")
      .step("cancel", click(IDCANCEL))
      .queue();
  // A single click on Cancel was enough, although the year was not complete.
  CHECK(dialog.DoModal() == IDCANCEL);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("the calendar opens with the date that was typed, and typing goes on with its choice") {
  useDialogs("dialog 100 \"Day\" 200x60\n  date 101  button 2 \"Close\"\n");
  const auto press = [](uint16_t key) {
    return [key](CDialog&) {
      // Puts the key in the queue and lets the messages run, so that it reaches the open calendar
      // instead of the field.
      pressKeyLater(key);
      PumpMessages();
      return true;
    };
  };
  // Once by the button and once by Alt+Down; both must open the calendar on 24 December 2024, from
  // the typed "24.12.24". One day to the right is the 25th.
  for (const bool byKey : {false, true}) {
    CAPTURE(byKey);
    CDialog dialog(100);
    DialogScript(100)
        .step("format",
              [](CDialog& d) {
                d.item<CDateTimeCtrl>(101)->SetFormat("dd.MM.yyyy");
                d.item<CDateTimeCtrl>(101)->SetMonthCalColor(MCSC_TITLETEXT, rgb(0, 0, 0));
                // Off and on again: the field must still open its calendar after that.
                for (const bool isOn : {false, true}) d.GetDlgItem(101)->EnableWindow(isOn);
                return true;
              })
        .keys("{Home}24.12.24")
        .step("open",
              [&](CDialog& d) {
                // Makes the step and runs it at once on this dialog.
                if (!byKey) return clickDateButton(false)(d);
                DialogScript(100).keys("{Alt+Down}").run(d);
                return true;
              })
        .step("the next day", press(VK_RIGHT))
        .step("choose it", press(VK_RETURN))
        .expect(dateShows("25.12.2024"))
        .keys("{Home}{Right}11")
        .expect([](CDialog& d) {
          // After the choice the field takes keys again: {Right} leads from the day to the month,
          // and 11 turns 25.12. into 25.11.
          return written(d.item<CDateTimeCtrl>(101)->GetTime()).starts_with("2024-11-25");
        })
        .press(IDCANCEL)
        .queue();
    dialog.DoModal();
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("the arrows count a time that stands in the place of a date") {
  useDialogs("dialog 100 \"Time\" 200x60\n  date 101  button 2 \"Close\"\n");
  CDialog dialog(100);
  // {Home} selects the hour, so the upper arrow turns 10:20 into 11:20 and leaves the minutes
  // alone.
  DialogScript(100)
      .step("format", showDate("HH:mm", {2023, 2, 0, 1, 10, 20}))
      .keys("{Home}")
      .step("up", clickDateButton(true))
      .expect(dateShows("11:20"))
      .press(IDCANCEL)
      .queue();
  dialog.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("the menu puts a copied date in the place of all that is selected") {
  useDialogs("dialog 100 \"Day\" 200x60\n  date 101  button 2 \"Close\"\n");
  struct : CDialog {
    using CDialog::CDialog;
    intptr_t OnMessage(const Msg& m) override {
      // Runs while the menu is open, inside its own message loop, and "p" chooses the entry that
      // pastes.
      if (m.id == WM_USER) DialogScript(100).keys("p").run(*this);  // in the open menu
      return CDialog::OnMessage(m);
    }
  } dialog(100);
  // Copies 12/5/2024, types 1/2/2003 over it and selects all. If the paste replaced only one part,
  // the rest of the second date would remain.
  DialogScript(100)
      .step("format", showDate("M/d/yyyy", {2023, 2, 0, 1}))
      .keys("{Home}12/5/2024{Ctrl+A}{Ctrl+C}{Home}1/2/2003{Ctrl+A}")
      .step("paste",
            [](CDialog& d) {
              // Posted before the click, so that the message is already waiting when the menu
              // opens.
              d.PostMessage(WM_USER);
              clickMouse(*d.GetDlgItem(101), {20, 10}, MK_RBUTTON);
              return true;
            })
      .expect(dateShows("12/5/2024"))
      .press(IDCANCEL)
      .queue();
  dialog.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("date fields refuse what lies outside of their range") {
  CWnd parent;
  REQUIRE(parent.Create(nullptr, {0, 0, 200, 100}, 0));
  CDateTimeCtrl date;
  REQUIRE(date.Create(&parent, {0, 0, 100, 20}, 1));
  // The limits count whole days: noon on the last day is still taken, the day after is not.
  date.SetRange({SYSTEMTIME{1990, 1, 0, 1}, SYSTEMTIME{2010, 1, 0, 1}});
  struct {
    SYSTEMTIME to;
    bool taken;
  } cases[] = {
      {{2000, 2, 0, 29, 23, 59, 59}, true},
      {{1989, 12, 0, 31}, false},
      {{2010, 1, 0, 1, 12}, true},
      {{2010, 1, 0, 2}, false},
      {{2001, 2, 0, 29}, false},  // there is no such day
  };
  std::string now;
  for (auto& c : cases) {
    INFO(written(c.to));
    CHECK(date.SetTime(c.to) == c.taken);
    // A refused time must leave the last accepted one in place, so that is what is compared from
    // here on.
    if (c.taken) now = written(c.to);
    CHECK(written(date.GetTime()) == now);
  }
  // Takes the limits away. The field still holds noon on 1 January 2010, the last time accepted,
  // and the pictures below show just that.
  date.SetRange({});
  for (auto& [picture, text] : {std::pair{"dd'/'MM'/'yyyy", "01/01/2010"},
                                {"d. MMMM yyyy", "1. January 2010"},
                                {"hh:mm tt", "12:00 PM"}}) {
    date.SetFormat(picture);
    CHECK(date.GetWindowText() == text);
  }

  // It shows a time by now, and a day only afterwards.
  date.SetRange({SYSTEMTIME{2001, 1, 0, 1}, SYSTEMTIME{2001, 12, 0, 31}});
  // 2010 lies behind the new range, so the date has moved to its last day.
  date.SetFormat("yyyy-MM-dd");
  CHECK(date.GetWindowText() == "2001-12-31");
  CHECK(written(date.GetTime()).starts_with("2001-12-31"));
}

TEST_CASE("pictures of an image list") {
  Bitmap strip(7, 2);  // two and a half, three pixels each
  // Columns 0, 3 and 6 are magenta, the colour given to Add as the one to see through; the others
  // are blue.
  for (int x = 0; x < 7; ++x) strip.row(0)[x] = strip.row(1)[x] = x % 3 ? 0xFF0000FF : 0xFFFF00FF;
  // The copy shares its pictures with the original: what is added to or removed from l below shows
  // in shared.
  CImageList l(Size{3, 2}), shared = l;
  // Answers with the number of the first new picture. Seven columns give two whole pictures, and
  // the last column is dropped.
  CHECK(l.Add(strip, rgb(255, 0, 255)) == 0);
  CHECK(shared.GetImageCount() == 2);
  REQUIRE(shared.GetImage(1));
  // The see-through colour has become 0, without any opacity.
  CHECK(shared.GetImage(1)->row(0)[0] == 0);
  CHECK(shared.GetImage(1)->row(0)[1] == 0xFF0000FF);
  auto target = std::make_shared<Bitmap>(3, 2);
  CDC dc = CDC::onBitmap(target);
  CHECK(l.Draw(dc, 0, {0, 0}));
  CHECK(target->row(1)[0] == 0xFFFFFFFF);  // shows what was there
  CHECK(target->row(1)[2] == 0xFF0000FF);
  // Only 0 and 1 exist, so drawing or removing number 2 fails and changes nothing.
  CHECK(!l.Draw(dc, 2, {0, 0}));
  CHECK(!l.Remove(2));
  CHECK(l.Remove(0));
  CHECK(shared.GetImageCount() == 1);
}

TEST_CASE("a tool bar's buttons") {
  struct Frame : CWnd {
    std::string heard;
    intptr_t OnMessage(const Msg& m) override {
      if (m.id == WM_COMMAND) heard += std::to_string(m.control()) + " ";
      if (m.id == WM_NOTIFY && m.code() == uint32_t(NM_CUSTOMDRAW)) {
        auto& n = *reinterpret_cast<NMCUSTOMDRAW*>(m.lParam);
        // The first stage covers the whole bar: its ground is filled here, and the answer asks for
        // a further message for each button. Only those messages reach the line that notes the
        // command.
        if (n.drawStage == CDDS_PREPAINT) {
          n.dc->FillSolidRect(n.box, rgb(0, 0, 128));
          return CDRF_NOTIFYITEMDRAW;
        }
        drawn += std::to_string(n.item) + " ";
      }
      return CWnd::OnMessage(m);
    }
    std::string drawn;
  } frame;
  REQUIRE(frame.Create(nullptr, {0, 0, 400, 100}, 0));
  CToolBarCtrl bar;
  REQUIRE(bar.Create(&frame, {0, 0, 300, 30}, 5));
  bar.SetButtonSize({20, 20});
  // a command, one that stays down, a place for a combo box, two of which one is down
  bar.AddButton({.command = 1});
  bar.AddButton({.command = 2, .style = TBSTYLE_CHECK});
  bar.AddButton({.style = TBSTYLE_SEP, .width = 124});
  bar.AddButton({.command = 3, .style = TBSTYLE_CHECKGROUP});
  bar.AddButton({.command = 4, .state = TBSTATE_ENABLED | TBSTATE_CHECKED, .style = TBSTYLE_CHECKGROUP});
  Rect combo;
  REQUIRE(bar.GetItemRect(2, combo));
  // Two buttons of 20 end at 40, and the gap of 124 reaches to 164. Two more buttons make the
  // whole width 204.
  CHECK(combo == Rect{40, 0, 164, 20});
  CHECK(bar.GetMaxSize() == Size{204, 20});

  auto click = [&](int x) {
    // Sends a press and a release at height 10, with x in the low word and y in the high one, then
    // hands over the commands heard and forgets them.
    for (uint32_t m : {WM_LBUTTONDOWN, WM_LBUTTONUP}) bar.SendMessage(m, MK_LBUTTON, x | 10 << 16);
    return std::exchange(frame.heard, "");
  };
  auto down = [&] {
    std::string all;
    // One sign for each of the commands 1 to 4, a star where the button is down: "...*" at the
    // start.
    for (uint16_t i = 1; i <= 4; ++i) all += bar.GetState(i) & TBSTATE_CHECKED ? '*' : '.';
    return all;
  };
  // The rows build on each other. At 170 lies command 3: it goes down and lifts 4, and a second
  // click sends the command again but does not lift it.
  struct {
    const char* what;
    std::function<void()> before;
    int x;
    std::string heard, down;
  } cases[] = {
      {"a command", [] {}, 10, "1 ", "...*"},
      {"down", [] {}, 30, "2 ", ".*.*"},
      {"and up", [] {}, 30, "2 ", "...*"},
      {"a separator", [] {}, 60, "", "...*"},
      {"another of its group", [] {}, 170, "3 ", "..*."},
      {"which stays down", [] {}, 170, "3 ", "..*."},
      {"disabled", [&] { bar.EnableButton(1, false); }, 10, "", "..*."},
  };
  for (auto& c : cases) {
    INFO(c.what);
    c.before();
    CHECK(click(c.x) == c.heard);
    CHECK(down() == c.down);
  }
  frame.ShowWindow();
  while (frame.drawn.empty()) PumpMessages();
  // Painting may happen more than once, so only the first round is compared. The gap is not among
  // the items drawn.
  CHECK(frame.drawn.substr(0, 8) == "1 2 3 4 ");
}

TEST_CASE("a tip asks for its text when the mouse rests on its tool") {
  struct List : CWnd {
    CToolTipCtrl tip;
    bool PreTranslateMessage(const Msg& m) override {
      // The tip learns of the mouse only through what is passed on here; false lets the message go
      // on its usual way.
      tip.RelayEvent(m);
      return false;
    }
    intptr_t OnMessage(const Msg& m) override {
      if (m.key() != notify(7, TTN_NEEDTEXTA)) return CWnd::OnMessage(m);
      reinterpret_cast<NMTTDISPINFO*>(m.lParam)->text = "the whole text";
      // The answer 1 tells the tip to stay where it has been moved to, so it must be found at 50,
      // 60.
      tip.MoveWindow({50, 60, 50, 60});
      return 1;
    }
  } list;
  REQUIRE(list.Create(nullptr, {0, 0, 200, 100}, 0));
  REQUIRE(list.tip.Create(&list));
  // No delay, so a few rounds of messages are enough and the test need not rest.
  list.tip.SetDelayTime(TTDT_INITIAL, 0);
  list.tip.AddTool({.window = list.handle(), .id = 7, .box = {0, 0, 50, 20}});
  auto mouse = [&](int x, uint32_t message = WM_MOUSEMOVE) {
    // Passes the tip a made-up mouse message at height 10. The tool reaches from 0 to 50, so x =
    // 10 lies on it and 100 does not.
    list.tip.RelayEvent({message, 0, x | 10 << 16, nullptr, list.handle()});
    for (int i = 0; i < 5; ++i) PumpMessages();
    return list.tip.IsWindowVisible();
  };
  CHECK(!mouse(100));
  CHECK(mouse(10));
  CHECK(list.tip.GetWindowText() == "the whole text");
  CHECK(list.tip.GetWindowRect().topLeft() == Point{50, 60});
  CHECK(mouse(20));
  // Pressing a button hides the tip, and the next move over the tool brings it back.
  CHECK(!mouse(20, WM_LBUTTONDOWN));
  CHECK(mouse(30));
  CHECK(!mouse(100));
  list.tip.Activate(false);
  CHECK(!mouse(10));
}

TEST_CASE("panes of a status bar, and progress") {
  CWnd frame;
  REQUIRE(frame.Create(nullptr, {0, 0, 300, 100}, 0));
  CStatusBar status;
  REQUIRE(status.Create(&frame, {0, 80, 300, 100}, 1));
  CHECK(status.SetPanes({0, 50}));
  CHECK(status.SetPaneText(0, "Formatting Page 3"));
  // There are two panes, 0 and 1, so number 2 is refused.
  CHECK(!status.SetPaneText(2, "x"));
  CHECK(status.GetPaneText(0) == "Formatting Page 3");
  CProgressCtrl progress;
  REQUIRE(progress.Create(&frame, {0, 0, 100, 20}, 2));
  progress.SetRange32(0, 25);
  CHECK(progress.SetPos(20) == 0);
  // Answers with the position before, 20, and stops the new one at the end of the range: 30
  // becomes 25.
  CHECK(progress.SetPos(30) == 20);
  CHECK(progress.GetPos() == 25);
}
