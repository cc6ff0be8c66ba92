// Dialogs under the keyboard.
#include "platform/base/text.h"
#include "platform/ole/ole.h"
#include "platform/window/controls.h"
#include "platform/window/dialogs.h"
#include "platform/window/script_steps.h"
#include "platform/window/tree.h"
#include "support/test_pch.h"

using namespace vr;

// The order of the controls is the order of Tab. From the first field, 101, Shift+Tab goes round
// to the last button, 57670, and once more to 107.
static const char kForm[] = R"(
dialog 100 "Form" 240x120
  text "&Name:"    edit 101
  text "&Comment:" edit 102 multiline h30
  group "&Order"   radio 103 "&Up"  radio 104 "&Down"
  text "&Kind:"    droplist 105
  check 106 "&Enabled"
  text "&Size:"    combo 108
  right  button 1 "OK" default  button 2 "Cancel"  button 107 "&More"  button 57670 "&Help"
)";

namespace {
struct Form : CDialog {
  Form() : CDialog(100) {}
  std::string log;
  bool wantsEnter = false;
  intptr_t OnMessage(const Msg& m) override {
    // Logs the commands instead of acting on them, so a pressed button leaves a trace and the
    // dialog stays open. F1 arrives as WM_COMMANDHELP, apart from the command of the help button.
    switch (m.key()) {
      case command(107): log += "more "; return 0;
      case command(57670): log += "help button "; return 0;
      case WM_COMMANDHELP: log += "help "; return 1;
    }
    return CDialog::OnMessage(m);
  }
  bool OnInitDialog() override {
    // "Cherries" is also the beginning of the last entry, so typing has to go on past the blank to
    // tell them apart.
    for (auto* t : {"Apples", "Bananas", "Cherries", "Cherries in rum"}) item<CComboBox>(105)->AddString(t);
    for (auto* t : {"10", "12"}) item<CComboBox>(108)->AddString(t);
    return CDialog::OnInitDialog();
  }
};
// Puts all that keys can change into one line: the log, both texts, the numbers of checked
// buttons, the selected kind, the size if there is one, and the control with the focus, 0 if none
// has it. Parts that are unset are left out.
std::string state(Form& f) {
  std::string s = f.log;
  s += "name=" + f.GetDlgItem(101)->GetWindowText() + " comment=" + f.GetDlgItem(102)->GetWindowText();
  for (uint16_t id : {103, 104, 106}) s += f.item<CButton>(id)->GetCheck() ? " " + std::to_string(id) : "";
  if (int row = f.item<CComboBox>(105)->GetCurSel(); row >= 0)
    s += " " + f.item<CComboBox>(105)->GetLBText(row);
  if (auto size = f.GetDlgItem(108)->GetWindowText(); !size.empty()) s += " size=" + size;
  return s + " focus=" + std::to_string(CWnd::GetFocus() ? CWnd::GetFocus()->GetDlgCtrlID() : 0);
}
}  // namespace

TEST_CASE("keys move, type and press as people expect") {
  useDialogs(kForm);
  struct Case {
    std::string keys, state;  // no state: the dialog has ended
    int result;
  };
  // In "abc{Left}{Backspace}{Shift+Home}{Delete}" the caret stands before "c", "b" is removed, "a"
  // is selected and deleted, and "c" remains. Arrows go round within a group: Up from 103 reaches
  // 104 and Right leads back to 103. In the list a blank within "cherries i" belongs to the
  // search, but as the first key it does not: after it one Down reaches "Bananas", where two are
  // needed without it. A size such as "11" stays although the list lacks it.
  for (auto& c : {
           Case{"Ann{Tab}line 1{Enter}line 2", "name=Ann comment=line 1\r\nline 2 focus=102", 0},
           Case{"{Tab}{Tab}{Down}", "name= comment= 104 focus=104", 0},
           Case{"{Shift+Tab}", "name= comment= focus=57670", 0},
           Case{"{Alt+K}{Down}{Down}", "name= comment= Bananas focus=105", 0},
           Case{"{Alt+K}c", "name= comment= Cherries focus=105", 0},
           Case{"{Alt+K}cherries i", "name= comment= Cherries in rum focus=105", 0},
           Case{"{Alt+K}{Space}{Down}{Tab}", "name= comment= Bananas focus=106", 0},
           Case{"{Alt+S}{Alt+Down}{Down}{Down}{Shift+Tab}", "name= comment= size=12 focus=106", 0},
           Case{"{Alt+S}11{Alt+Down}{Shift+Tab}", "name= comment= size=11 focus=106", 0},
           Case{"{Alt+O}{Space}", "name= comment= 103 focus=103", 0},
           Case{"{Alt+E}", "name= comment= 106 focus=106", 0},
           Case{"{Shift+Tab}{Enter}", "help button name= comment= focus=57670", 0},  // not the default button
           Case{"{Tab}{Tab}{Up}{Right}", "name= comment= 103 focus=103", 0},
           Case{"{Alt+M}", "more name= comment= focus=101", 0},
           Case{"{F1}", "help name= comment= focus=101", 0},
           Case{"abc{Left}{Backspace}{Shift+Home}{Delete}", "name=c comment= focus=101", 0},
           Case{"{Enter}", "", IDOK},  // the default button
           Case{"{Escape}", "", IDCANCEL},
       }) {
    CAPTURE(c.keys);
    Form f;
    std::string found;
    DialogScript s(100);
    s.keys(c.keys);
    // With an expected state the dialog is still open, so its controls are read first and IDCANCEL
    // ends it. Without one the keys themselves must end it, and the result is compared.
    if (!c.state.empty())
      s.expect([&](CDialog&) {
         found = state(f);
         return true;
       }).press(IDCANCEL);
    s.queue();
    int result = f.DoModal();
    if (!c.state.empty())
      CHECK(found == c.state);
    else
      CHECK(result == c.result);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("an access key leads to the field that is shown, where several take turns") {
  useDialogs(R"(
dialog 100 "Form" 240x120
  edit 101
  text "&Value:"   combo 102 hidden  edit 103
  group "&Limits"  edit 104 hidden  edit 105
  button 2 "Cancel"
)");
  // The label's next control is hidden in the first case, and so is the group's first one in the
  // second. The focus has to pass over 102 to 103 and over 104 to 105, where the "x" arrives.
  for (auto& [keys, field] : {std::pair{"{Alt+V}x", 103}, {"{Alt+L}x", 105}}) {
    CAPTURE(keys);
    DialogScript(100)
        .keys(keys)
        .expect([&](CDialog& d) { return d.GetDlgItem(uint16_t(field))->GetWindowText() == "x"; })
        .press(IDCANCEL)
        .queue();
    CDialog(100).DoModal();
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("an access key that several have leads to the next of them, and presses none") {
  useDialogs(R"(
dialog 100 "Form" 240x120
  button 2 "Blank &Report"
  edit 101
  button 102 "Add &Row"
  text "&Rate:"  edit 103
)");
  DialogScript script(100);
  script.step("begin", [](CDialog& d) {
    d.GetDlgItem(101)->SetFocus();
    return true;
  });
  // Alt+R belongs to buttons 2 and 102 and to the label of 103. Starting in 101 it goes on to 102,
  // 103, round to 2, and to 102 again. Had it pressed button 2, the dialog would have been
  // cancelled and the later steps would fail.
  for (const uint16_t next : {102, 103, 2, 102})
    script.keys("{Alt+R}").expect([=](CDialog& d) { return CWnd::GetFocus() == d.GetDlgItem(next); });
  script.press(IDCANCEL).queue();
  CDialog(100).DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Shift with F10 asks the control for its context menu, and a scrolled one hears it too") {
  useDialogs(R"(
dialog 100 "Form" 240x120
  tree 101
  edit 102
  button 2 "Cancel"
)");
  std::string heard;
  const auto hear = [&heard](const char* name, const Msg& m) {
    // The point -1, -1 marks a menu that was asked for by key and not by mouse. The result tells
    // the caller to return 0 at once, so no real menu opens and holds up the script.
    if (m.id == WM_CONTEXTMENU && m.point() == Point{-1, -1}) heard += name;
    return m.id == WM_CONTEXTMENU;
  };
  struct Tree : CTreeCtrl {
    std::function<bool(const char*, const Msg&)> hear;
    intptr_t OnMessage(const Msg& m) override { return hear("tree ", m) ? 0 : CTreeCtrl::OnMessage(m); }
  } tree;
  struct Edit : CEdit {
    std::function<bool(const char*, const Msg&)> hear;
    intptr_t OnMessage(const Msg& m) override { return hear("edit ", m) ? 0 : CEdit::OnMessage(m); }
  } edit;
  tree.hear = edit.hear = hear;
  DialogScript(100)
      .step("controls",
            [&](CDialog& d) { return tree.SubclassDlgItem(101, d) && edit.SubclassDlgItem(102, d); })
      .keys("{Shift+F10}{Tab}{Shift+F10}")
      .press(IDCANCEL)
      .queue();
  CDialog(100).DoModal();
  CHECK(heard == "tree edit ");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("who types into a field, looks at its list and leaves it keeps what was typed") {
  useDialogs(R"(
dialog 100 "Form" 240x120
  text "&Kind:"  combo 105
  check 106 "&Enabled"
  button 2 "Cancel"
)");
  struct KindForm : CDialog {
    KindForm() : CDialog(100) {}
    bool OnInitDialog() override {
      for (auto* t : {"Apples", "Bananas", "Cherries"}) item<CComboBox>(105)->AddString(t);
      // The field begins with "Bananas", which Alt+K selects, so typing replaces it and Delete
      // empties it.
      item<CComboBox>(105)->SetCurSel(1);
      return CDialog::OnInitDialog();
    }
  };
  // Opening the list with F4 does not choose anything: "Figs" stays after Tab or Enter, and an
  // emptied field stays empty. Moving in the open list does choose, and leaving with Tab accepts
  // it just as Enter does. From "Bananas" one Down gives "Cherries".
  const struct {
    std::string keys, text;
  } cases[] = {
      {"Figs{F4}{Tab}", "Figs"},
      {"Figs{F4}{Enter}", "Figs"},
      {"Cherries{F4}{Tab}", "Cherries"},
      {"{Delete}{F4}{Tab}", ""},
      {"Figs{F4}{End}{Tab}", "Cherries"},
      {"{F4}{Down}{Enter}", "Cherries"},
      {"Figs{F4}{Down}{Enter}", "Bananas"},
      {"Figs{F4}{Home}{Enter}", "Apples"},
  };
  for (auto& c : cases) {
    CAPTURE(c.keys);
    std::string text;
    DialogScript(100)
        .keys("{Alt+K}" + c.keys)
        .expect([&](CDialog& d) {
          text = d.GetDlgItem(105)->GetWindowText();
          // The list must also have closed; an open one fails the step.
          return !d.item<CComboBox>(105)->SendMessage(CB_GETDROPPEDSTATE);
        })
        .press(IDCANCEL)
        .queue();
    KindForm().DoModal();
    CHECK(text == c.text);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("dead keys and input methods type into windows that draw their text themselves") {
  struct Page : CWnd {
    std::string typed;
    intptr_t OnMessage(const Msg& m) override {
      // A WM_CHAR carries a whole code point here, so "日本語" comes as three messages, and
      // appendCharacter adds each of them to the text.
      if (m.id == WM_CHAR) appendCharacter(typed, char32_t(m.wParam));
      return CWnd::OnMessage(m);
    }
  } page;
  REQUIRE(page.Create(nullptr, {50, 50, 350, 250}, 0));
  page.ShowWindow();
  page.SetFocus();
  // Lets the window take the focus before anything is composed, since composed text goes to
  // whoever has it.
  PumpMessages();
  // The empty text is a composition that was given up and must add nothing.
  for (const char* text : {"é", "", "à ", "日本語"}) composeText(text);
  CHECK(page.typed == "éà 日本語");
}

TEST_CASE("an edit filters and limits what dead keys and input methods compose like all that is typed") {
  // Swallows one character to prove that composed text passes through OnMessage as typed text
  // does.
  struct NoAccents : CEdit {
    intptr_t OnMessage(const Msg& m) override {
      return m.id == WM_CHAR && m.wParam == U'é' ? 0 : CEdit::OnMessage(m);
    }
  };
  // A limit of 0 is none. With 2 there is room for "x" and "à" and nothing of the third text.
  // ES_NUMBER and ES_READONLY let nothing in, and ES_UPPERCASE changes just the letters that have
  // a capital.
  const struct {
    uint32_t style;
    int limit;
    const char* text;
  } cases[] = {
      {0, 0, "xà日本😀"}, {ES_MULTILINE, 0, "xà日本😀"}, {ES_UPPERCASE, 0, "XÀ日本😀"},
      {0, 2, "xà"},      {ES_NUMBER, 0, ""},           {ES_READONLY, 0, ""},
  };
  for (const auto& c : cases) {
    CAPTURE(c.text);
    NoAccents edit;
    REQUIRE(edit.CreateEx(0, edit.windowClass(), "", c.style, {50, 50, 350, 250}, nullptr, 0));
    edit.LimitText(c.limit);
    edit.ShowWindow();
    edit.SetFocus();
    PumpMessages();
    for (const char* text : {"x", "é", "", "à", "日本😀"}) composeText(text);
    CHECK(edit.GetWindowText() == c.text);
    // Fields that refused everything would refuse "à" below as well.
    if (!*c.text) continue;
    // With everything selected, "à" replaces the whole text, which also makes room in the field
    // that had reached its limit of 2.
    edit.SetSel(0, -1);
    for (const char* text : {"é", "à"}) composeText(text);  // What is refused leaves the selection.
    CHECK(edit.GetWindowText() == (c.style & ES_UPPERCASE ? "À" : "à"));
  }
}

TEST_CASE("an input method shows an unfinished text, replaces characters, and types several lines") {
  for (const uint32_t style : {0u, ES_MULTILINE}) {
    CAPTURE(style);
    CEdit edit;
    REQUIRE(edit.CreateEx(0, edit.windowClass(), "", style, {50, 50, 350, 250}, nullptr, 0));
    edit.ShowWindow();
    edit.SetFocus();
    PumpMessages();
    // The second text is the unfinished one shown meanwhile; nothing of "nihon" may be left once
    // "日本" is entered.
    composeText("日本", "nihon");
    composeText("teh");
    // The 3 has the last three characters, "teh", replaced by "the", as a correction by the input
    // method does.
    composeText("the", {}, 3);
    CHECK(edit.GetWindowText() == "日本the");
    // A field with several lines turns the line feed into "\r\n"; one with a single line drops it,
    // so "a" and "b" come together.
    composeText("a\nb");
    CHECK(edit.GetWindowText() == (style ? "日本thea\r\nb" : "日本theab"));
  }
}

TEST_CASE("what is pasted into a line has no line ends that nobody sees") {
  useDialogs(kForm);
  const auto openMenu = [](CDialog& d) {
    clickMouse(*d.GetDlgItem(101), {5, 5}, MK_RBUTTON);
    return true;
  };
  // Line ends at the end are dropped, and one between words becomes a blank: "New\nYork\n\n" gives
  // "New York". In the menu "p" picks the paste command. Undo takes back the whole paste at once
  // and leaves the typed "a".
  const struct {
    std::string copied, keys, name;
    bool byMenu = false;
  } cases[] = {
      {"Boston\n", "{Ctrl+V}", "Boston"},  // a cell of a spreadsheet
      {"Boston\r\n", "in {Shift+Insert}", "in Boston"},
      {"Boston\n", "p", "Boston", true},
      {"Boston", "p", "Boston", true},
      {"New\nYork\n\n", "{Ctrl+V}", "New York"},
      {"New York", "a{Ctrl+V}{Ctrl+Z}", "a"},
  };
  for (auto& c : cases) {
    CAPTURE(c.copied);
    // The clipboard is given the shared pointer itself, so it can hold on to the data for as long
    // as it needs them.
    const auto source = std::make_shared<COleDataSource>();
    source->CacheGlobalData(CF_UNICODETEXT, c.copied);
    source->SetClipboard(source);
    DialogScript script(100);
    if (c.byMenu) script.step("open the menu", openMenu);
    script.keys(c.keys)
        .expect([&](CDialog& d) {
          CHECK(d.GetDlgItem(101)->GetWindowText() == c.name);
          return true;
        })
        .press(IDCANCEL)
        .queue();
    Form().DoModal();
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("who pastes from an empty clipboard goes on typing") {
  useDialogs(kForm);
  // A source without any data, so there is no text on the clipboard to be found.
  const auto nothing = std::make_shared<COleDataSource>();
  nothing->SetClipboard(nothing);
  // Tries the single line as well as the field with several.
  for (const char* field : {"{Alt+N}", "{Alt+C}"}) {
    DialogScript(100)
        .keys(std::string(field) + "a{Ctrl+V}b")
        .expect([](CDialog&) {
          // The cast to a reference throws if the focus has left the edit. Paste is then called
          // directly too, past the keys.
          auto& edit = dynamic_cast<CEdit&>(*CWnd::GetFocus());
          edit.Paste();
          CHECK(edit.GetWindowText() == "ab");
          return true;
        })
        .press(IDCANCEL)
        .queue();
    Form().DoModal();
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("a window has the keyboard again after a dialog that asks something before it ends") {
  struct Asking : Form {
    void OnCancel() override {
      // Runs while the outer dialog is being cancelled: its own script is in progress, so the
      // inner one gets its script here, just before DoModal. The outer dialog then ends, right
      // after the inner one has given up the keyboard.
      DialogScript(100).press(IDOK).queue();
      Form().DoModal();
      Form::OnCancel();
    }
  };
  useDialogs(kForm);
  Form owner;
  // Without DoModal, so the window stays open while the others come and go.
  REQUIRE(owner.Create(nullptr));
  owner.ShowWindow();
  owner.GetDlgItem(102)->SetFocus();
  const auto hasKeyboard = [&] {
    // The focus may come back after several rounds of messages. The limit of 100 makes the test
    // fail and not hang if it does not.
    for (int i = 0; i < 100 && CWnd::GetFocus() != owner.GetDlgItem(102); ++i) PumpMessages();
    return CWnd::GetFocus() == owner.GetDlgItem(102);
  };
  REQUIRE(hasKeyboard());
  DialogScript(100).press(IDCANCEL).queue();
  Asking().DoModal();
  CHECK(hasKeyboard());
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a control's object sees keys first, and says which it wants") {
  useDialogs(kForm);
  struct Filter : CEdit {  // digits only; Tab types a blank
    std::string seen;
    intptr_t OnMessage(const Msg& m) override {
      // Asks the dialog to leave Tab to this control; otherwise Tab would move the focus on.
      if (m.id == WM_GETDLGCODE) return DLGC_WANTTAB | DLGC_WANTCHARS;
      if (m.id == WM_KEYDOWN && m.wParam == VK_TAB) {
        ReplaceSel(" ");
        return 0;
      }
      if (m.id == WM_CHAR) {
        seen += char(m.wParam);
        // Refused characters are noted in seen first, so the test can tell a key that arrived from
        // one that was kept.
        if (m.wParam < '0' || m.wParam > '9') return 0;
      }
      return CEdit::OnMessage(m);
    }
    // True takes the key away before it becomes a character, which is why "q" is not even in seen.
    bool PreTranslateMessage(const Msg& m) override { return m.id == WM_KEYDOWN && m.wParam == 'Q'; }
  };
  Form f;
  Filter filter;
  DialogScript(100)
      .expect([&](CDialog& d) { return filter.SubclassDlgItem(101, d); })
      .keys("1a2{Tab}q3")
      .expect([&](CDialog&) { return filter.GetWindowText() == "12 3" && filter.seen == "1a2\t3"; })
      .press(IDCANCEL)
      .queue();
  f.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a button that is disabled or hidden once it was pressed leaves Enter to the default one") {
  useDialogs(kForm);
  // Shift+Tab twice leads from 101 over the help button to 107, which Space presses. It is then
  // hidden or disabled while it has the focus. Enter has to give IDOK; moving on to the next
  // button would press help and leave the dialog open.
  for (const bool hidden : {false, true}) {
    Form f;
    DialogScript(100)
        .keys("{Shift+Tab}{Shift+Tab}{Space}")
        .expect([&](CDialog& d) {
          if (hidden)
            d.GetDlgItem(107)->ShowWindow(SW_HIDE);
          else
            d.GetDlgItem(107)->EnableWindow(false);
          return f.log == "more ";
        })
        .keys("{Enter}")  // not that for help, which is next
        .queue();
    CHECK(f.DoModal() == IDOK);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("a window that was disabled meanwhile goes on where the keyboard was") {
  useDialogs(kForm);
  Form f;
  DialogScript(100)
      .keys("{Tab}")
      .expect([](CDialog& d) {
        // Disabling takes the keyboard from the window; enabling it must lead back to 102, not to
        // the first field.
        d.EnableWindow(false);
        d.EnableWindow();
        return CWnd::GetFocus() == d.GetDlgItem(102);
      })
      .press(IDCANCEL)
      .queue();
  f.DoModal();
  CHECK(DialogScript::failures() == "");
}

// A page inside a dialog, with an edit that takes the focus. The page has to be created first
// because it is the parent of the edit, and REQUIRE stops the test if either fails.
struct PageWithLine : CWnd {
  void addWithFocus(CDialog& dialog) {
    REQUIRE(Create(&dialog, {0, 60, 200, 100}, 200));
    REQUIRE(line.Create(this, {0, 0, 100, 20}, 201));
    line.SetFocus();
    REQUIRE(CWnd::GetFocus() == &line);
  }
  CEdit line;
};

TEST_CASE("a page that was hidden while its window was disabled does not get the keyboard back") {
  useDialogs(kForm);
  Form f;
  PageWithLine page;
  DialogScript(100)
      .expect([&](CDialog& d) {
        page.addWithFocus(d);
        // The order matters: the page is hidden while the window is disabled, so the control
        // remembered for the focus can no longer be used when the window is enabled again.
        d.EnableWindow(false);
        page.ShowWindow(SW_HIDE);
        d.EnableWindow();
        return CWnd::GetFocus() != &page.line;
      })
      .keys("unseen")
      .expect([&](CDialog&) { return page.line.GetWindowText().empty(); })
      .press(IDCANCEL)
      .queue();
  f.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a page that goes with the keyboard leaves Enter to the default button") {
  useDialogs("dialog 100 \"Steps\" 240x120\n  button 107 \"Drop it all\"  edit 101  button 1 \"OK\" default");
  struct Steps : CDialog {
    Steps() : CDialog(100) {}
    intptr_t OnMessage(const Msg& m) override {
      // Button 107 comes first in the dialog and is the likely wrong target. It ends the dialog
      // with 107, so a mistaken Enter shows in the result.
      if (m.key() == command(107)) EndDialog(107);
      return CDialog::OnMessage(m);
    }
  } steps;
  PageWithLine page;
  DialogScript(100)
      .expect([&](CDialog& d) {
        page.addWithFocus(d);
        // The control with the focus vanishes along with its page, and Enter then has no button of
        // its own to go to.
        return page.DestroyWindow();
      })
      .keys("{Enter}")
      .queue();
  CHECK(steps.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("the default button can change") {
  useDialogs(kForm);
  Form f;
  DialogScript(100)
      .expect([&](CDialog& d) { return d.GetDefID() == IDOK; })
      .expect([&](CDialog& d) {
        // Enter in the first field must now press 107, which logs "more " and leaves the dialog
        // open, so IDCANCEL is needed to end it.
        d.SetDefID(107);
        return d.GetDefID() == 107;
      })
      .keys("{Enter}")
      .expect([&](CDialog&) { return f.log == "more "; })
      .press(IDCANCEL)
      .queue();
  f.DoModal();
  CHECK(DialogScript::failures() == "");
}
