#include "platform/window/controls.h"
#include "platform/window/dialogs.h"
#include "platform/window/script.h"
#include "support/test_pch.h"

using namespace vr;

namespace {
constexpr uint16_t kAlerts = 16866, kAlert = 16867, kList = 17716, kNew = 17720, kDelete = 17709,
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
      case command(kEnabled):
        updateOk();
        return 0;
    }
    return CDialog::OnMessage(m);
  }
  bool OnInitDialog() override {
    item<CButton>(kEnabled)->SetCheck(true);
    updateOk();
    return CDialog::OnInitDialog();
  }
  void OnOK() override {
    name = GetDlgItem(kName)->GetWindowText();
    CDialog::OnOK();
  }
  void updateOk() {
    bool named = !GetDlgItem(kName)->GetWindowText().empty();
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
      case command(kList, LBN_SELCHANGE):
        chosen += list.GetText(list.GetCurSel()) + ";";
        return 0;
      case command(kNew): {
        AlertDialog d(this);
        if (d.DoModal() == IDOK) list.AddString(d.name);
        return 0;
      }
      case command(kDelete):
        throw CResourceException("no rights");
    }
    return CDialog::OnMessage(m);
  }
  bool OnInitDialog() override {
    CHECK(list.SubclassDlgItem(kList, *this));
    for (auto* t : {"Alt", "Zwölf"}) list.AddString(t);
    list.SetCurSel(0);
    return CDialog::OnInitDialog();
  }
};
}  // namespace

TEST_CASE("a dialog from a resource script, with another over it, is driven by scripts") {
  useTestDialogs();
  DialogScript(kAlerts)
      .select(kList, 1)
      .press(kNew)
      .expect([](CDialog& d) { return d.item<CListBox>(kList)->GetCount() == 3; })
      .select(kList, "Überschreitung")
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
