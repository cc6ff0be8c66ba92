/*
 * Plays scripts against a property sheet and checks when its pages are made, shown, left, applied
 * and reset. Pages and sheet share one log: each page writes a word and its template number into
 * it as it is called, and the script's steps take the text out and compare it. Other tests look at
 * the tabs, the keys, the Apply button and the layout, and at a sheet that lives inside another
 * dialog.
 */
#include "platform/window/property_sheet.h"

#include "platform/window/controls.h"
#include "platform/window/data_exchange.h"
#include "platform/window/dialogs.h"
#include "platform/window/script_steps.h"
#include "platform/window/style.h"
#include "platform/window/tab.h"
#include "support/test_pch.h"

using namespace vr;

// The numbering matters: a page looks for its field at its own number plus one, as 101 on page
// 100. String 10 is the sheet's title and 11 replaces the caption of page 200. Page 300 gives no
// size and has a long text, so that it needs more room than the others.
static const char kPages[] = R"(
strings
  10 "Format Editor"
  11 "Line"
dialog 100 "Common" 150x80
  text "&Name:" edit 101
  check 102 "&More"
dialog 200 "Border" 200x60
  text "&Width:" edit 201
dialog 300 "Others"
  text "A page that needs more room than the others have, because its text is so very long" noprefix
  check 301 "&Together"
dialog 400 "Expert" 250x150
  text "Chart"
  button 1 "&Finish" default
)";

namespace {
struct Log {
  std::string text;
  // Taking the text also empties the log, so each check sees only what has happened since the one
  // before.
  std::string take() { return std::exchange(text, ""); }
};
struct Page : CPropertyPage {
  Log& log;
  uint16_t field;
  std::string value;
  // A test clears these to make the page refuse to be left or to be applied.
  bool mayLeave = true, accepts = true;
  Page(Log& l, uint16_t id, uint16_t caption = 0)
      : CPropertyPage(id, caption), log(l), field(uint16_t(id + 1)) {}
  void DoDataExchange(CDataExchange& x) override {
    // The field of page 300 is a check box, so there is no text to exchange.
    if (templateId() != 300) DDX_Text(x, field, value);
  }
  void say(const char* what) { log.text += what + std::to_string(templateId()) + " "; }
  bool OnInitDialog() override {
    say("init");
    return CPropertyPage::OnInitDialog();
  }
  bool OnSetActive() override {
    say("show");
    return CPropertyPage::OnSetActive();
  }
  bool OnKillActive() override {
    say("leave");
    // The base class is asked first, so its part of leaving is done even when mayLeave then
    // refuses.
    return CPropertyPage::OnKillActive() && mayLeave;
  }
  bool OnApply() override {
    say("apply");
    return accepts;
  }
  void OnReset() override { say("reset"); }
};
struct Sheet : CPropertySheet {
  // The log stands before the pages because they hold a reference to it: it is built before them
  // and destroyed after them.
  Log log;
  Page common{log, 100}, border{log, 200, 11}, others{log, 300};
  // The third page is left out here; tests that need it add it themselves.
  Sheet() : CPropertySheet(10) {
    AddPage(common);
    AddPage(border);
  }
  // The step runs long after this call, so it keeps its own copy of the wanted text. It returns
  // true even on a mismatch, so that the CHECK reports it and the script goes on.
  std::function<bool(CDialog&)> heard(std::string wanted) {
    return [this, wanted](CDialog&) {
      CHECK(log.take() == wanted);
      return true;
    };
  }
};
}  // namespace

TEST_CASE("pages are made when they are shown, left when they agree, and applied together") {
  useDialogs(kPages);
  Sheet s;
  s.common.value = "first";
  // The typed "new" replaces "first" and is not added to it, and it is in value once the page has
  // been left. Page 200 is made only when its tab is chosen.
  DialogScript(10)
      .expect(s.heard("init100 show100 "))
      .keys("new")  // the first field of the page has the focus
      .select(AFX_IDC_TAB_CONTROL, "Line")
      .expect(s.heard("leave100 init200 show200 "))
      .expect([&](CDialog&) {
        CHECK(s.common.value == "new");
        CHECK(!s.common.IsWindowVisible());
        return true;
      })
      .expect([&](CDialog&) {
        // From here on page 200 will not be left. Choosing the other tab logs "leave200 " and no
        // "show100 ", and the tab control must stay at index 1. OK is stopped in the same way,
        // before anything is applied.
        s.border.mayLeave = false;
        return true;
      })
      .select(AFX_IDC_TAB_CONTROL, "Common")
      .expect(s.heard("leave200 "))
      .expect([&](CDialog&) { return s.GetActivePage() == &s.border && s.GetTabControl()->GetCurSel() == 1; })
      .press(IDOK)
      .expect(s.heard("leave200 "))
      .expect([&](CDialog&) { return s.border.mayLeave = true; })
      .expect([&](CDialog&) {
        // Now OK gets past page 200 but fails at page 100, the first to be applied. Page 200 is
        // then not applied at all, and the sheet turns to page 100.
        s.common.accepts = false;
        return true;
      })
      .press(IDOK)
      .expect(s.heard("leave200 apply100 show100 "))  // back to the page that did not accept
      .expect([&](CDialog&) { return s.common.accepts = true; })
      .press(IDOK)
      .queue();
  CHECK(s.DoModal() == IDOK);
  // The last OK starts from page 100, so that is the page that is left, and then both are applied
  // in their order.
  CHECK(s.log.take() == "leave100 apply100 apply200 ");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("cancelling a sheet resets the pages that were seen; it can be opened again") {
  useDialogs(kPages);
  Sheet s;
  // The sheet opens on the second page, so the first is never made and must not be reset either.
  s.SetActivePage(s.border);
  // The second round must log "init200" again: the page is made anew each time the sheet is
  // opened.
  for (int i = 0; i < 2; ++i) {
    DialogScript(10).expect(s.heard("init200 show200 ")).keys("{Escape}").queue();
    CHECK(s.DoModal() == IDCANCEL);
    CHECK(s.log.take() == "reset200 ");
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("pages come and go while the sheet is open") {
  useDialogs(kPages);
  Sheet s;
  // Lists the tabs until GetItem finds no more, with a star after the chosen one.
  auto tabs = [&] {
    std::string all;
    TCITEM t;
    for (int i = 0; s.GetTabControl()->GetItem(i, t); ++i)
      all += t.text + (s.GetTabControl()->GetCurSel() == i ? "* " : " ");
    return all;
  };
  Size before;
  DialogScript(10)
      .expect([&](CDialog&) {
        // The size is taken before the page is added, as the sheet must be wider once the large
        // page has been shown.
        before = s.GetClientRect().size();
        s.AddPage(s.others);
        return tabs() == "Common* Line Others ";
      })
      .step("a page that was not there at first", onPage(DialogScript(300).check(301)))
      .expect(
          [&](CDialog&) { return tabs() == "Common Line Others* " && s.GetClientRect().width() > before.cx; })
      .expect(
          [&](CDialog&) { return s.others.GetWindowRect().right < s.GetTabControl()->GetWindowRect().right; })
      .expect([&](CDialog&) {
        // Removing a page before the active one moves the active one from index 2 to 1, but it
        // must stay chosen.
        s.RemovePage(s.common);
        return tabs() == "Line Others* " && !s.common;
      })
      .expect([&](CDialog&) {
        // This removes the page that is showing, so its neighbour has to take its place and become
        // visible.
        s.RemovePage(s.others);
        return tabs() == "Line* " && s.border.IsWindowVisible();
      })
      .press(IDCANCEL)
      .queue();
  s.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("keys turn the pages") {
  useDialogs(kPages);
  Sheet s;
  s.AddPage(s.others);
  auto at = [&](int page) {
    return [&s, page](CDialog&) {
      return s.GetActiveIndex() == page;
    };
  };
  // With three pages the keys go round in both directions: 0, 1, 2, 0 forwards, then 2 and 1
  // backwards.
  DialogScript(10)
      .keys("{Ctrl+Tab}")
      .expect(at(1))
      .keys("{Ctrl+PageDown}")
      .expect(at(2))
      .keys("{Ctrl+PageDown}")
      .expect(at(0))
      .keys("{Shift+Ctrl+Tab}")
      .expect(at(2))
      .keys("{Ctrl+PageUp}")
      .expect(at(1))
      .keys("{Enter}")
      .queue();
  CHECK(s.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Apply") {
  useDialogs(kPages);
  Sheet s;
  auto enabled = [](bool wanted) {
    return [wanted](CDialog& d) {
      return d.GetDlgItem(ID_APPLY_NOW)->IsWindowEnabled() == wanted;
    };
  };
  // Apply wakes when a page says it was modified and sleeps again once it is pressed. Only page
  // 100 is applied, since page 200 was never shown.
  DialogScript(10)
      .expect(enabled(false))
      .expect([&](CDialog&) {
        s.common.SetModified();
        return true;
      })
      .expect(enabled(true))
      .press(ID_APPLY_NOW)
      .expect(enabled(false))
      .expect(s.heard("init100 show100 leave100 apply100 "))
      .press(IDCANCEL)
      .queue();
  s.DoModal();
  // The same sheet is opened again, now with the flag that takes the Apply button away.
  s.flags = PSH_NOAPPLYNOW;
  DialogScript(10)
      .expect([](CDialog& d) { return !d.GetDlgItem(ID_APPLY_NOW)->IsWindowVisible(); })
      .press(IDOK)
      .queue();
  CHECK(s.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a program makes room beside the pages for controls of its own") {
  useDialogs(kPages);
  struct Sections : Sheet {
    CListBox list;
    bool OnInitDialog() override {
      // The base class goes first, because the tab control has to exist before it can be moved.
      bool focusFree = Sheet::OnInitDialog();
      // Both rectangles are read before anything moves. The window grows by 294 and the tabs go
      // right by 294, which leaves room for the list that ends at 290.
      Rect window = GetWindowRect(), tabs = GetTabControl()->GetWindowRectInParent();
      MoveWindow({window.left, window.top, window.right + 294, window.bottom});
      GetTabControl()->MoveWindow(tabs.moved({294, 0}));
      CHECK(list.CreateEx(0, list.windowClass(), "", WS_CHILD | WS_VISIBLE, {10, 20, 290, 150}, this, 15));
      return focusFree;
    }
  } s;
  // The pages must follow the moved tabs. This is asked of the page shown at first and again of
  // one that is made later.
  auto fits = [&](CDialog&) {
    Rect page = s.GetActivePage()->GetWindowRect(), tabs = s.GetTabControl()->GetWindowRect();
    return page.left > s.list.GetWindowRect().right && page.left >= tabs.left && page.right <= tabs.right &&
           tabs.right <= s.GetWindowRect().right;
  };
  DialogScript(10).expect(fits).select(AFX_IDC_TAB_CONTROL, 1).expect(fits).press(IDOK).queue();
  CHECK(s.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a sheet within another dialog has no buttons of its own") {
  useDialogs(kPages);
  struct Expert : CDialog {
    Expert() : CDialog(400) {}
    Sheet sheet;
    bool OnInitDialog() override {
      CHECK(sheet.CreateChild(this, 50));
      // The sheet keeps its own size and is only placed at 14, 30 within the dialog.
      sheet.MoveWindow({14, 30, 14 + sheet.GetClientRect().right, 30 + sheet.GetClientRect().bottom});
      sheet.ShowWindow();
      return CDialog::OnInitDialog();
    }
  } expert;
  // The scripts are nested as the windows are: the dialog holds sheet 10, which holds page 200,
  // where the text is typed.
  DialogScript(400)
      .expect([&](CDialog&) { return !expert.sheet.GetDlgItem(IDOK)->IsWindowVisible(); })
      .step("the page of the sheet within",
            onPage(
                DialogScript(10).step("border", onPage(DialogScript(200).setText(201, "3"))).keys("{Enter}")))
      .queue();
  CHECK(expert.DoModal() == IDOK);  // Enter is for the dialog around it
  // The log ends with "show200 ": closing the outer dialog neither leaves nor applies the pages of
  // the sheet within.
  CHECK(expert.sheet.log.take() == "init100 show100 leave100 init200 show200 ");
  CHECK(DialogScript::failures() == "");
}
