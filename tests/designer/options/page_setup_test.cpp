/*
 * Drives the Page Setup dialog with scripted input and compares the margins it gives back. A
 * script has to be queued before askForPageMargins runs, because that call returns only when the
 * dialog has closed; ask does this and adds the final OK. DialogScript::failures() is read after a
 * run, since a step that goes wrong inside the dialog is reported there and not in the returned
 * margins.
 */
#include "designer/options/page_setup.h"

#include "dialogs/page-setup.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/measured_in.h"
#include "support/test_pch.h"

namespace vr::page_setup_test {
namespace {

// clang-format off
// clang-format on
constexpr Size kLetter{12240, 15840};
constexpr int32_t kNotSet = PageMargins::kNotSet;
// In the order left, right, top, bottom, in 1440ths of an inch.
constexpr PageMargins kDefaults{250, 250, 360, 360};

DialogScript page() {
  return DialogScript(pageSetupDialog::kTemplate);
}

std::optional<PageMargins> ask(const PageMargins& margins, DialogScript steps) {
  steps.press(IDOK).queue();
  return askForPageMargins(nullptr, margins, kDefaults, kLetter);
}

}  // namespace

TEST_CASE("page margins are those that were typed, and the others stay") {
  using enum pageSetupDialog::Id;
  using enum MeasurementSystem;
  // 361 is 0.2507 inch, so reading it back from a text of 0.25 would give 360. A margin that
  // nobody typed must therefore keep its old number.
  const PageMargins odd{361, 1441, kNotSet, 20000}, none;
  // When no margin was set, typing one makes the others explicit too: 1.155 inch on the left is
  // 1.155 * 1440 = 1663, and the rest become 250, 360 and 360 from kDefaults.
  const struct {
    std::string what;
    PageMargins before;
    MeasurementSystem unit;
    DialogScript steps;
    PageMargins after;
  } cases[] = {
      {"nothing is touched", odd, Inches, page(), odd},
      {"nothing is touched", odd, Centimetres, page(), odd},
      {"the defaults are in use", none, Centimetres, page(), none},
      {"one is typed",
       {361, 1441, kNotSet, 722},
       Centimetres,
       page().setText(kLeft, "2.54"),
       {1440, 1441, kNotSet, 722}},
      {"typing ends the defaults", none, Inches, page().setText(kLeft, "1.155"), {1663, 250, 360, 360}},
      {"back to the defaults", odd, Inches, page().check(kUseDefaults), none},
      {"and from there", odd, Inches, page().check(kUseDefaults).setText(kTop, "1"), {250, 250, 1440, 360}},
      {"the defaults hold again", none, Inches, page().setText(kLeft, "99").check(kUseDefaults), none},
  };
  for (const auto& one : cases) {
    INFO(one.what);
    const MeasuredIn unit(one.unit);
    CHECK(ask(one.before, one.steps) == one.after);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("margins leave an eighth of an inch of the page") {
  using enum pageSetupDialog::Id;
  // Left and top may take the page less 0.125 inch, whatever lies opposite: 8.5 - 0.125 = 8.38.
  // Right and bottom also give way to the opposite margin of 1 inch: 8.5 - 1 - 0.125 = 7.38.
  const struct {
    uint16_t edit;
    std::string typed, message;
  } cases[] = {
      {kLeft, "8.4", "between 0 and 8.38"},  {kRight, "7.4", "between 0 and 7.38"},
      {kTop, "10.9", "between 0 and 10.88"}, {kBottom, "9.89", "between 0 and 9.88"},
      {kRight, "-1", "between 0 and 7.38"},  {kTop, "wide", "enter a number"},
  };
  for (const auto& one : cases) {
    INFO(one.typed);
    DialogScript::answer(one.message, IDOK);
    const auto margins =
        ask({1440, 1440, 1440, 1440},
            page()
                .setText(one.edit, one.typed)
                .press(IDOK)
                .expect([&](CDialog&) { return CWnd::GetFocus()->GetDlgCtrlID() == one.edit; })
                .setText(one.edit, "0.5"));
    CHECK(DialogScript::failures() == "");
    CHECK(margins.has_value());
  }
}

TEST_CASE("Cancel gives no margins, whatever was typed") {
  // This cannot go through ask, which would press OK after the Cancel.
  page()
      .setText(pageSetupDialog::kLeft, "1")
      .check(pageSetupDialog::kUseDefaults)
      .setText(pageSetupDialog::kTop, "2")
      .press(IDCANCEL)
      .queue();
  CHECK_FALSE(askForPageMargins(nullptr, {361, 1441, 720, 722}, kDefaults, kLetter));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("Page Setup looks right") {
  CHECK(ask({}, page().step("look", looksRight())) == PageMargins());
  CHECK(DialogScript::failures() == "");
}

}  // namespace vr::page_setup_test
