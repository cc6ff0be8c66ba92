/*
 * Drives a wizard page inside a stage window that plays the expert, and checks which messages get
 * through to it. The page keeps OK to itself, hands Cancel on and outlives both, since ending the
 * dialog is the expert's affair. The test then asks the page through a message whether it may be
 * left, and destroys its window last, which also deletes the page object.
 */
#include "designer/experts/wizard_page_dialog.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

constexpr uint16_t kPage = 10;

struct Page : VWizardPageDialog {
  // Sets the caller's flag here and clears it in the destructor, so the flag must outlive the
  // page.
  Page(CWnd* expert, bool& lives) : VWizardPageDialog(kPage, expert), lives(lives) { lives = true; }
  ~Page() override { lives = false; }
  bool& lives;
  bool mayLeave = true;
  bool OnMayLeave() override { return mayLeave; }
};

}  // namespace

TEST_CASE("A page leaves its end to the expert") {
  Stage expert("edit 5 200x99", "dialog 10 100x50\n  edit 100");
  // Turns the two messages of interest into words and the others into nothing, so that takeHeard
  // lists just these.
  expert.describe = [](const Msg& m) {
    return m.key() == command(IDCANCEL)       ? "cancel"
           : m.id == EXPERT_MSG_ENABLE_FINISH ? "finish:" + std::to_string(m.wParam)
                                              : "";
  };
  expert.open();
  bool lives = false;
  Page* page = new Page(&expert, lives);
  REQUIRE(page->CreateChild(&expert));
  page->ShowWindow();

  for (const uint16_t button : {IDOK, IDCANCEL}) page->SendMessage(WM_COMMAND, button);
  CHECK(lives);
  CHECK(expert.takeHeard() == "cancel");
  SendWizardCommand(page->GetParent(), true);
  // A null expert is passed over: the two calls leave a single "finish:1".
  SendWizardCommand(nullptr, true);
  CHECK(expert.takeHeard() == "finish:1");

  CHECK(page->SendMessage(EXPERT_MSG_MAY_LEAVE) == 1);
  page->mayLeave = false;
  CHECK(page->SendMessage(EXPERT_MSG_MAY_LEAVE) == 0);
  page->DestroyWindow();
  CHECK_FALSE(lives);
}
