#include "framework/dialogs/dialog.h"

#include "framework/dialogs/modeless_dialog.h"
#include "framework/dialogs/number_fields.h"
#include "framework/dialogs/private_messages.h"
#include "framework/dialogs/test_dialogs.h"
#include "platform/window/application.h"
#include "platform/window/controls.h"
#include "platform/window/property_sheet.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

using namespace vr;
using namespace test_dialogs;

namespace {

enum class Bulk { Small, Large, Huge };
constexpr ChoiceOf<Bulk> kBulkTexts[] = {
    {kTextSmall, Bulk::Small}, {kTextLarge, Bulk::Large}, {kTextHuge, Bulk::Huge}};
constexpr ChoiceOf<Bulk> kBulkButtons[] = {{kSmall, Bulk::Small}, {kLarge, Bulk::Large}};

struct ValuesDialog : QMDialog {
  ValuesDialog() : QMDialog(kValues, nullptr, 77) { use(); }
  std::string name = "Orders";
  bool enabled = false;
  uint16_t count = 3;
  Bulk listed = Bulk::Small, pushed = Bulk::Large;
  double real = 1.23456789;
  int typed = 0;
  bool acceptable = true;
  uintptr_t validatedWith = 0;

  void DoDataExchange(CDataExchange& x) override {
    DDX_Text(x, kName, name, 8);
    DDX_Check(x, kEnabled, enabled);
    DDX_Number(x, kCount, count, 1, 99);
    DDX_Choice(x, kSize, listed, kBulkTexts);
    DDX_Radio(x, pushed, kBulkButtons);
    DDXDouble(x, kReal, real);
    DDVMinMaxDouble(x, real, 0.0001, 500);
  }
  void UpdateControls() override {
    enable(IDOK, !text(kName).empty());
    enable({kCount, kSpin}, isChecked(kEnabled));
    show(kReal, chosen(kSize, kBulkTexts) != Bulk::Huge);
  }
  bool ValidateChanges(uintptr_t context) override {
    validatedWith = context;
    return acceptable;
  }
  intptr_t OnMessage(const Msg& m) override {
    if (m.key() == command(kName, EN_CHANGE)) ++typed;
    return QMDialog::OnMessage(m);
  }
  bool isEnabled(uint16_t id) const { return control(id).IsWindowEnabled(); }
  using QMDialog::isChecked;
  using QMDialog::text;
};

struct ClosingOwner : CWnd {
  ClosingOwner() { Create(nullptr, {0, 0, 100, 100}, 0); }
  std::vector<uintptr_t> closed;
  intptr_t OnMessage(const Msg& m) override {
    if (m.id == QM_MODELESS_CLOSED) closed.push_back(m.wParam);
    return CWnd::OnMessage(m);
  }
};

}  // namespace

TEST_CASE("values travel into the controls and back") {
  ValuesDialog d;
  DialogScript(kValues)
      .step("see the values", look([&] {
              CHECK(d.text(kName) == "Orders");
              CHECK(d.text(kCount) == "3");
              CHECK(d.text(kSize) == "Small");
              CHECK(d.isChecked(kLarge));
              CHECK(d.text(kReal) == "1.234568");
              CHECK(d.typed == 0);  // Filling the edit was no notification.
              CHECK_FALSE(d.isEnabled(ID_HELP));
            }))
      .keys("Late orders")
      .check(kEnabled)
      .select(kSpin, 0)
      .press(kSmall)
      .setText(kReal, "2.5")
      .select(kSize, 0)  // The list is sorted.
      .step("look", looksRight("values"))
      .press(IDOK)
      .queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
  CHECK(d.name == "Late ord");
  CHECK(d.typed > 0);
  CHECK(d.enabled);
  CHECK(d.count == 4);
  CHECK(d.listed == Bulk::Huge);
  CHECK(d.pushed == Bulk::Small);
  CHECK(d.real == 2.5);
  CHECK(d.validatedWith == 77);
}

TEST_CASE("controls are updated after the dialog was filled and after each notification") {
  ValuesDialog d;
  auto enabled = [&](uint16_t id, bool wanted) {
    return [&d, id, wanted](CDialog&) {
      return d.isEnabled(id) == wanted;
    };
  };
  DialogScript(kValues)
      .expect(enabled(kCount, false))
      .check(kEnabled)
      .expect(enabled(kCount, true))
      .setText(kName, "")
      .expect(enabled(IDOK, false))
      .step("fill it again", [](CDialog& dialog) { return dialog.UpdateData(false); })
      .expect(enabled(IDOK, true))
      .select(kSize, 0)
      .expect([](CDialog& dialog) { return !dialog.GetDlgItem(kReal)->IsWindowVisible(); })
      .press(IDCANCEL)
      .queue();
  d.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a value that is refused keeps the dialog open on its field") {
  const struct {
    uint16_t field;
    const char *typed, *message;
  } cases[] = {
      {kCount, "100", "a whole number between 1 and 99."},
      {kCount, "", "a whole number between 1 and 99."},
      {kCount, "2.5", "a whole number between 1 and 99."},
      {kCount, "65539", "a whole number between 1 and 99."},  // not 3
      {kName, "Nine long", "no more than 8 characters."},
      {kReal, "1,5", "Please enter a number."},
      {kReal, "501", "between 0.0001 and 500."},
  };
  for (auto& c : cases) {
    CAPTURE(std::string(c.typed));
    ValuesDialog d;
    DialogScript::answer(c.message, IDOK);
    DialogScript(kValues)
        .check(kEnabled)
        .step("enter it", look([&] { d.GetDlgItem(c.field)->SetWindowText(c.typed); }))
        .press(IDOK)
        .expect([&](CDialog&) { return CWnd::GetFocus() == d.GetDlgItem(c.field); })
        .press(IDCANCEL)
        .queue();
    CHECK(d.DoModal() == IDCANCEL);
    CHECK(DialogScript::failures() == "");
    CHECK(d.count == 3);
  }
}

TEST_CASE("a disabled number refuses nothing") {
  ValuesDialog d;
  DialogScript(kValues).check(kEnabled).setText(kCount, "").check(kEnabled, false).press(IDOK).queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
  CHECK(d.count == 3);
}

TEST_CASE("OK and Apply pass the same check") {
  ValuesDialog d;
  d.acceptable = false;
  DialogScript(kValues)
      .step("modify", look([&] { d.SetModified(true); }))
      .press(IDOK)
      .press(ID_APPLY_NOW)
      .step("accept", look([&] { d.acceptable = true; }))
      .press(ID_APPLY_NOW)
      .expect([&](CDialog&) { return !d.isEnabled(ID_APPLY_NOW) && !d.IsModified(); })
      .press(IDOK)
      .queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("anchored controls take their share of the added room") {
  use();
  const struct {
    QMHorzAnchor across;
    QMVertAnchor down;
    uint16_t alsoAnchored;
    Rect moved;  // when the dialog grows by 15 x 40
  } cases[] = {
      {QMHorzAnchor::Fixed, QMVertAnchor::Fixed, IDOK, {0, 0, 0, 0}},
      {QMHorzAnchor::Move, QMVertAnchor::Stretch, IDOK, {15, 0, 15, 40}},
      {{0.5f, 0.5f}, {0.25f, 0.8f}, IDOK, {7, 10, 7, 32}},
      {QMHorzAnchor::Move, QMVertAnchor::Move, 999, {0, 0, 0, 0}},  // A missing control stops all.
  };
  for (auto& c : cases) {
    QMDialog d(kAnchored);
    d.AddLayoutControl(kList, c.across, c.down);
    d.AddLayoutControl(c.alsoAnchored, QMHorzAnchor::Move, QMVertAnchor::Move);
    REQUIRE(d.Create(nullptr));
    d.ShowWindow();
    CHECK_FALSE(d.GetDlgItem(ID_APPLY_NOW)->IsWindowEnabled());
    const Rect edit = d.GetDlgItem(kName)->GetWindowRectInParent(),
               from = d.GetDlgItem(kList)->GetWindowRectInParent();
    const Size size = d.GetWindowRect().size();

    DialogScript(kAnchored).resize({size.cx + 15, size.cy + 40}).run(d);
    const Rect to = d.GetDlgItem(kList)->GetWindowRectInParent();
    CHECK(Rect{to.left - from.left, to.top - from.top, to.right - from.right, to.bottom - from.bottom} ==
          c.moved);
    CHECK(d.GetDlgItem(kName)->GetWindowRectInParent() == edit);  // The template's rules are off.

    DialogScript(kAnchored).resize({50, 50}).run(d);
    CHECK(d.GetDlgItem(kList)->GetWindowRectInParent() == from);
  }
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a modeless dialog disables its owner until it closes, and tells it") {
  use();
  ClosingOwner owner;
  QMModelessDialog d(kValues, &owner, {.followOwner = true, .disableOwner = true});
  REQUIRE(d.Create());
  d.ShowWindow();
  CHECK_FALSE(owner.IsWindowEnabled());
  CHECK(d.GetDlgItem(IDOK)->IsWindowEnabled());
  d.SendMessage(QM_OWNER_SHOWN, false);
  CHECK(d.IsWindowVisible());

  d.SendMessage(WM_SYSCOMMAND, SC_CLOSE);
  CHECK_FALSE(d);
  CHECK(owner.IsWindowEnabled());
  CHECK(owner.closed == std::vector<uintptr_t>{kValues, kValues});
}

TEST_CASE("a modeless dialog follows its owner, stays open on a refused value, and deletes itself") {
  struct Counting : QMModelessDialog {
    Counting(CWnd* owner, bool& alive)
        : QMModelessDialog(kValues, owner, {.followOwner = true, .autoDelete = true}), alive(alive) {}
    ~Counting() override { alive = false; }
    void DoDataExchange(CDataExchange& x) override { DDX_Number(x, kCount, count, 1, 9); }
    bool& alive;
    int count = 0;
  };
  use();
  ClosingOwner owner;
  bool alive = true;
  auto* d = new Counting(&owner, alive);
  REQUIRE(d->Create());
  d->SendMessage(QM_OWNER_SHOWN, true);
  CHECK(d->IsWindowVisible());

  DialogScript::answer("between 1 and 9", IDOK);
  DialogScript(kValues).press(IDOK).run(*d);
  REQUIRE(alive);
  DialogScript(kValues).setText(kCount, "5").press(IDOK).run(*d);
  CHECK_FALSE(alive);
  CHECK(owner.closed.size() == 1);
  CHECK(DialogScript::failures() == "");
}
