/*
 * Opens dialogs from resource text and lets scripts play the user. A DialogScript is queued under
 * a dialog's id before DoModal; when that dialog opens, the steps press, fill in and inspect it
 * from inside until one of them closes it. What goes wrong is gathered until
 * DialogScript::failures() reads and empties it, so an empty string means the script ran through.
 * AlertsDialog opens an AlertDialog over itself, which has two scripts under way at once. The
 * other tests cover layout, scrolling, place on the screen and lifetime.
 */
#include "platform/window/controls.h"
#include "platform/window/dialogs.h"
#include "platform/window/script.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
// Failure texts quote the ids as numbers: 16867 in an expectation further down is kAlert.
constexpr uint16_t kAlerts = 16866, kAlert = 16867, kAlertList = 17716, kNew = 17720, kDelete = 17709,
                   kName = 17706, kCondition = 17710, kEnabled = 17273;

// OK only with a name and, when enabled, a condition.
class AlertDialog : public CDialog {
 public:
  explicit AlertDialog(CWnd* parent = nullptr) : CDialog(kAlert, parent) {}
  std::string name;
  bool condition = false;

 protected:
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kCondition):
        condition = true;
        updateOk();
        return 0;
      case command(kName, EN_CHANGE):
      case command(kEnabled): updateOk(); return 0;
    }
    return CDialog::OnMessage(m);
  }
  bool OnInitDialog() override {
    item<CButton>(kEnabled)->SetCheck(true);
    updateOk();
    return CDialog::OnInitDialog();
  }
  void OnOK() override {
    // Read while the field is there: after DoModal the caller goes by the member.
    name = GetDlgItem(kName)->GetWindowText();
    CDialog::OnOK();
  }
  void updateOk() {
    bool named = !GetDlgItem(kName)->GetWindowText().empty();
    // With the box checked, as at the start, the name "x" alone keeps OK disabled; pressing
    // kCondition or clearing the box enables it.
    GetDlgItem(IDOK)->EnableWindow(named && (condition || !item<CButton>(kEnabled)->GetCheck()));
  }
};

struct CountingList : CListBox {  // a subclass sees what is done through the base
  int added = 0;
  intptr_t OnMessage(const Msg& m) override {
    if (m.id == LB_ADDSTRING) ++added;
    return CListBox::OnMessage(m);
  }
};
class AlertsDialog : public CDialog {
 public:
  AlertsDialog() : CDialog(kAlerts) {}
  CountingList list;
  std::string chosen;

 protected:
  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      // SetCurSel(0) in OnInitDialog is not reported, so "Alt" does not turn up in chosen.
      case command(kAlertList, LBN_SELCHANGE): chosen += list.GetText(list.GetCurSel()) + ";"; return 0;
      case command(kNew): {
        AlertDialog d(this);
        if (d.DoModal() == IDOK) list.AddString(d.name);
        return 0;
      }
      case command(kDelete): throw CResourceException("no rights");
    }
    return CDialog::OnMessage(m);
  }
  bool OnInitDialog() override {
    // Must precede the AddString calls, so that their messages pass through CountingList: two here
    // and one after kNew make the 3 the test expects.
    CHECK(list.SubclassDlgItem(kAlertList, *this));
    for (auto* t : {"Alt", "Zwölf"}) list.AddString(t);
    list.SetCurSel(0);
    return CDialog::OnInitDialog();
  }
};
}  // namespace

TEST_CASE("a dialog from a resource script, with another over it, is driven by scripts") {
  useTestDialogs();
  // Pressing kNew opens the inner dialog, whose own script runs to its OK before the next step
  // here finds three rows.
  DialogScript(kAlerts)
      .select(kAlertList, 1)
      .press(kNew)
      .expect([](CDialog& d) { return d.item<CListBox>(kAlertList)->GetCount() == 3; })
      .select(kAlertList, "Überschreitung")
      .press(IDOK)
      .queue();
  DialogScript(kAlert)
      .expect([](CDialog& d) { return !d.GetDlgItem(IDOK)->IsWindowEnabled(); })
      .setText(kName, "Überschreitung")
      .press(kCondition)
      .press(IDOK)
      .queue();
  AlertsDialog d;
  CHECK(d.DoModal() == IDOK);
  CHECK(d.chosen == "Zwölf;Überschreitung;");
  CHECK(d.list.added == 3);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a dialog grows with its texts and with its window") {
  useDialogs(R"(
dialog 100 "Grow" 150x100 resizable
  text 101 "a"  edit 102
  list 103
  button 1 "OK")");
  struct D : CDialog {
    D() : CDialog(100) {}
    bool OnInitDialog() override {
      GetDlgItem(101)->SetWindowText("A text that is much longer than the one in the script");
      return true;
    }
  } d;
  Rect before;
  auto box = [](CDialog& f, uint16_t id) {
    return f.GetDlgItem(id)->GetWindowRectInParent();
  };
  DialogScript(100)
      .expect([&](CDialog& f) {
        before = f.GetClientRect();
        // OnInitDialog has put in a longer text, so the 150 units of the script, turned into
        // pixels, must no longer be enough.
        CHECK(before.width() > f.MapDialogRect({0, 0, 150, 0}).width());
        CHECK(box(f, 101).right <= box(f, 102).left);
        before = box(f, 103);
        return true;
      })
      .resize({900, 700})
      .expect([&](CDialog& f) {
        CHECK(box(f, 103).width() > before.width());
        CHECK(box(f, 103).height() > before.height());
        CHECK(box(f, 1).bottom <= f.GetClientRect().bottom);
        return true;
      })
      .press(IDOK)
      .queue();
  d.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a dialog that is larger than the screen shows what has room, and scrolls") {
  useDialogs(R"(
dialog 100 "Large"
  edit 101 w100
  list 102 h900
  right button 1 "OK")");
  const auto isSeen = [](CDialog& f, uint16_t id) {
    const Rect place = f.GetDlgItem(id)->GetWindowRectInParent();
    return place.top >= 0 && place.bottom <= f.GetClientRect().height();
  };
  CDialog d(100);
  DialogScript(100)
      .expect([&](CDialog& f) {
        CHECK(f.GetWindowRect().height() <= GetSystemMetrics(SM_CYFULLSCREEN));
        CHECK(isSeen(f, 101));
        CHECK(!isSeen(f, 1));
        // The focus has to scroll both ways: down to the button, up to the field and down again.
        for (uint16_t id : {1, 101, 1}) {
          f.GetDlgItem(id)->SetFocus();
          CHECK(isSeen(f, id));
        }
        return true;
      })
      .press(IDOK)
      .queue();
  CHECK(d.DoModal() == IDOK);
}

TEST_CASE("a dialog that is only too high scrolls only down: its controls leave room for that bar") {
  useDialogs(R"(
dialog 100 "Wide and High" 900x100 resizable
  list 102 h900
  right button 1 "OK")");
  CDialog d(100);
  DialogScript(100)
      .expect([&](CDialog& f) {
        const Size size = f.GetClientRect().size();
        CHECK(size.cx > GetSystemMetrics(SM_CXFULLSCREEN) - 20);
        const int end = f.GetDlgItem(102)->GetWindowRectInParent().right;
        CHECK(end > size.cx - 60);
        // The list comes within 60 of the right edge but stays a bar's thickness away, so the
        // client area is taken to include the bar.
        CHECK(end <= size.cx - GetSystemMetrics(SM_CYHSCROLL));
        return true;
      })
      .press(IDOK)
      .queue();
  d.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a script tells what went wrong, and leaves no dialog open") {
  useTestDialogs();
  struct Case {
    std::function<void()> script;
    int result;
    std::string failures;
  };
  // In order: no script, a script for another dialog, a disabled button, an unknown id, a step
  // after closing, and no step that closes. DoModal still returns, with IDCANCEL in all six.
  for (auto& c : {
           Case{[] {}, IDCANCEL, "dialog 16867 was not expected\n"},
           Case{[] { DialogScript(kAlerts).queue(); }, IDCANCEL,
                "dialog 16867 was not expected\ndialog 16866 never opened\n"},
           Case{[] { DialogScript(kAlert).press(IDOK).queue(); }, IDCANCEL,
                "dialog 16867: cannot press 1\n"},  // without a name it is disabled
           Case{[] { DialogScript(kAlert).press(4711).queue(); }, IDCANCEL,
                "dialog 16867: cannot press 4711\n"},
           Case{[] { DialogScript(kAlert).press(IDCANCEL).press(IDOK).queue(); }, IDCANCEL,
                "dialog 16867: closed before \"press 1\"\n"},
           Case{[] { DialogScript(kAlert).setText(kName, "x").queue(); }, IDCANCEL,
                "dialog 16867 was left open\n"},
       }) {
    c.script();
    CHECK(AlertDialog().DoModal() == c.result);
    // Reading empties the failures, or those of one case would turn up in the next.
    CHECK(DialogScript::failures() == c.failures);
  }
}

TEST_CASE("a dialog that changes its place as it opens stands there, be it the corner of the screen") {
  useTestDialogs();
  struct Placed : AlertDialog {
    Placed(CWnd* parent, bool centred) : AlertDialog(parent), centred_(centred) {}
    bool OnInitDialog() override {
      MoveWindow({0, 0, 200, 150});
      if (centred_) CenterWindow();
      return AlertDialog::OnInitDialog();
    }
    bool centred_;
  };
  AlertDialog parent;
  REQUIRE(parent.Create(nullptr));
  parent.MoveWindow({300, 200, 700, 500});
  parent.ShowWindow();
  for (const bool centred : {false, true}) {
    DialogScript(kAlert)
        .expect([&](CDialog& open) {
          // Uncentred, the corner must be exactly 0, 0 and not pass for a missing place; centred,
          // it lies inside the parent, which is larger than the dialog.
          const Point corner = open.GetWindowRect().topLeft();
          return centred ? corner.x > 300 && corner.y > 200 : corner == Point{};
        })
        .press(IDCANCEL)
        .queue();
    Placed(&parent, centred).DoModal();
  }

  // Centring a height of 150 over 100 would put the top at -25; it is expected at 0.
  parent.MoveWindow({300, 0, 700, 100});  // lower than the dialog
  DialogScript(kAlert)
      .expect([](CDialog& open) { return open.GetWindowRect().top == 0; })
      .press(IDCANCEL)
      .queue();
  Placed(&parent, true).DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("modeless dialogs and pages within a window") {
  useTestDialogs();
  AlertDialog d;
  REQUIRE(d.Create(nullptr));
  d.ShowWindow();
  // run plays the steps on a dialog that is already open, without the queue. Clearing kEnabled
  // lets OK work without kCondition.
  DialogScript(kAlert).setText(kName, "new").check(kEnabled, false).press(IDOK).run(d);
  CHECK(d.name == "new");
  CHECK(!d.IsWindowVisible());  // its owner decides when it is destroyed
  CHECK(d);

  AlertsDialog outer;
  REQUIRE(outer.Create(nullptr));
  AlertDialog page;
  REQUIRE(page.CreateChild(&outer, 5));
  CHECK(outer.GetDlgItem(5) == &page);
  CHECK(page.GetParent() == &outer);
  CHECK(page.GetTopLevelParent() == &outer);
  // Takes the child window along: the page object lives on but tests false, having no window.
  outer.DestroyWindow();
  CHECK(!page);
  CHECK(DialogScript::failures() == "");
}
