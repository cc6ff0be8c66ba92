#include "framework/dialogs/control_dialog.h"

#include "framework/dialogs/dialog_helpers.h"
#include "framework/dialogs/dialog_items.h"
#include "framework/dialogs/private_messages.h"
#include "framework/dialogs/test_dialogs.h"
#include "platform/window/application.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

using namespace vr;
using namespace test_dialogs;

namespace {

struct TakingButton : TDialogButton {
  using TDialogButton::TDialogButton;
  bool takes = false;
  bool OnClicked() override { return takes; }
};

struct ItemsDialog : TDialog {
  ItemsDialog() : TDialog(nullptr, kItems) { use(); }
  TDialogComboBoxItem name{this, kName, 5};
  TDialogComboBox combo{this, kCombo, 4};
  TDialogListBox list{this, kList};
  TDialogTextItem missing{this, 999};
  TakingButton button{this, kButton};
  TDialogScrollBar scroll{this, kScroll};
  bool mayClose = true, accepts = true, wasSetUp = false;
  int clicks = 0;

  void SetupDialog() override { wasSetUp = name && scroll; }
  bool CanClose() override { return mayClose; }
  bool TransferData(bool save) override { return accepts; }
  intptr_t OnMessage(const Msg& m) override {
    if (m.key() == command(kButton)) ++clicks;
    return TDialog::OnMessage(m);
  }
  void open() {
    REQUIRE(Create(nullptr));
    ShowWindow();
  }
};

}  // namespace

TEST_CASE("control objects take their controls over when their dialog opens") {
  ItemsDialog d;
  d.SetCaption("Other title");
  d.open();
  CHECK(d.wasSetUp);
  CHECK(d.GetWindowText() == "Other title");
  CHECK(d.GetDlgItem(kList) == &d.list);
  CHECK_FALSE(d.missing);
  CHECK(d.name.SendMessage(EM_GETLIMITTEXT) == 4);
  CHECK(d.combo.edit()->SendMessage(EM_GETLIMITTEXT) == 3);

  DialogScript(kItems).press(kButton).run(d);
  d.button.takes = true;
  DialogScript(kItems).press(kButton).step("look", looksRight("items")).run(d);
  CHECK(d.clicks == 1);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a control object of another kind of dialog is set up by whoever made it") {
  use();
  QMDialog d(kItems);
  TDialogComboBoxItem name(&d, kName, 0);
  REQUIRE(d.Create(nullptr));
  CHECK_FALSE(name);
  CHECK(name.Setup());
  CHECK(name.SendMessage(EM_GETLIMITTEXT) == 0);

  TDialogComboBoxItem made(&d, 500, 41);
  CHECK(made.Create(&d, {0, 0, 50, 20}, 500));
  CHECK(made.SendMessage(EM_GETLIMITTEXT) == 40);
}

TEST_CASE("ways of closing a dialog of control objects") {
  enum Way { Ok, Cancel, CloseBox, Close7 };
  enum Obstacle { None, Veto, BadValue, DisabledCancel };
  constexpr int kStays = 99, kGone = 0;
  const struct {
    Way way;
    Obstacle obstacle;
    int modal, modeless;
  } cases[] = {
      {Ok, None, IDOK, kGone},
      {Ok, Veto, kStays, kStays},
      {Ok, BadValue, kStays, kGone},  // A modeless one takes no values when it closes.
      {Cancel, None, IDCANCEL, kGone},
      {Cancel, Veto, IDCANCEL, kStays},
      {Cancel, DisabledCancel, IDCANCEL, kStays},
      {CloseBox, Veto, IDCANCEL, kStays},
      {CloseBox, DisabledCancel, IDCANCEL, kGone},
      {Close7, None, 7, kGone},
      {Close7, Veto, kStays, kStays},
      {Close7, BadValue, kStays, kGone},
  };
  for (auto& c : cases) {
    CAPTURE(c.way);
    CAPTURE(c.obstacle);
    ItemsDialog d;
    auto close = [&] {
      d.mayClose = c.obstacle != Veto;
      d.accepts = c.obstacle != BadValue;
      d.GetDlgItem(IDCANCEL)->EnableWindow(c.obstacle != DisabledCancel);
      CHECK(d.SendMessage(QM_QUERY_CLOSE) == d.mayClose);
      CHECK(d.SendMessage(WM_QUERYENDSESSION) == d.mayClose);
      if (c.way == Close7) d.CloseDialog(7);
      if (c.way == CloseBox) d.SendMessage(WM_SYSCOMMAND, SC_CLOSE);
      if (c.way <= Cancel) d.SendMessage(WM_COMMAND, c.way == Ok ? IDOK : IDCANCEL);
    };
    DialogScript(kItems)
        .step("close it", look([&] {
                close();
                d.EndDialog(kStays);
              }))
        .queue();
    CHECK(d.DoModal() == c.modal);

    d.open();
    close();
    CHECK((d ? kStays : kGone) == c.modeless);
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a scroll bar takes its steps within its range") {
  ItemsDialog d;
  d.open();
  d.scroll.SetScrollRange(2, 20);
  d.scroll.pageStep = 8;
  const struct {
    const char* key;
    int position;
  } steps[] = {{"{End}", 20},    {"{Right}", 20}, {"{Left}", 19},
               {"{PageUp}", 11}, {"{Home}", 2},   {"{PageDown}", 10}};
  d.scroll.SetFocus();
  PumpMessages();
  for (auto& step : steps) {
    CAPTURE(std::string(step.key));
    DialogScript(kItems).keys(step.key).run(d);
    CHECK(d.scroll.GetScrollPos() == step.position);
  }
  DialogScript(kItems).select(kScroll, 15).run(d);
  CHECK(d.scroll.GetScrollPos() == 15);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("operations on lists and combo boxes") {
  ItemsDialog d;
  d.open();
  for (auto* row : {"a", "b", "c"}) d.list.AddString(row);
  CHECK(ListBoxSelectItems(d.list, std::vector{0, 7, 2}, true) == 1);
  CHECK(ListBoxGetSelCount(d.list) == 1);
  ListBoxSelectAllItems(d.list, true);
  CHECK(ListBoxGetSelCount(d.list) == 3);

  CHECK(d.combo.ComboBoxAddStringWidened("A wide text") == 0);
  const intptr_t extent = d.combo.SendMessage(CB_GETHORIZONTALEXTENT);
  CHECK(extent > 30);
  CHECK(d.combo.ComboBoxInsertStringWidened(0, "i") == 0);
  CHECK(d.combo.SendMessage(CB_GETHORIZONTALEXTENT) == extent);
  CHECK_FALSE(ComboBoxGetSelText(d.combo));
  d.combo.SetCurSel(1);
  CHECK(ComboBoxGetSelText(d.combo) == "A wide text");

  ComboBoxSetText(d.combo, "abc");
  int start, end;
  d.combo.GetEditSel(start, end);
  CHECK(std::pair(start, end) == std::pair(0, 3));

  CHECK(FillComboFromStrings(d, kCombo, kTextSmall, 2));
  CHECK(d.combo.GetLBText(1) == "Large");
  CHECK_FALSE(FillComboFromStrings(d, kCombo, kTextHuge, 2));
  CHECK(d.combo.GetCount() == 1);
  CHECK_FALSE(FillComboFromStrings(d, 999, kTextSmall, 2));
}

TEST_CASE("the first and the last control that the Tab key reaches") {
  ItemsDialog d;
  d.open();
  CHECK(ControlFinder::FindFirst(d) == &d.name);  // behind the frame
  CHECK(ControlFinder::FindLast(d) == d.GetDlgItem(IDCANCEL));
  for (CWnd* c : d.children()) c->EnableWindow(c == &d.list);
  CHECK(ControlFinder::FindFirst(d) == &d.list);
  CHECK(ControlFinder::FindLast(d) == &d.list);
  d.list.ShowWindow(SW_HIDE);
  CHECK(ControlFinder::FindLast(d) == nullptr);
}
