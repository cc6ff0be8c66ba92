/*
 * Plays scripts against the print dialog and the printer setup dialog and checks what they leave
 * in the fields of CPrintDialog. Each test loads the real dialog templates, fills in the starting
 * values, queues its scripts and then calls DoModal, which plays them. The first test goes through
 * page ranges and copies that are accepted or refused, the second through paper, orientation and
 * colour.
 */
#include "platform/window/print_dialog.h"

#include "dialogs/print.h"
#include "platform/res/resource.h"
#include "platform/system/locale.h"
#include "platform/window/controls.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "support/test_pch.h"

using namespace vr;

static void useSystemDialogs() {
  useResources(loadResources(resourceFolder()).value());
}

TEST_CASE("which pages are printed") {
  using enum printDialog::Id;
  useSystemDialogs();
  struct Case {
    const char* from;  // typed; none: nothing is
    const char* to;
    const char* copies;
    bool accepted;
    // These are the values after the dialog has closed. A refused entry ends in Cancel and must
    // leave what was there before: pages 1 to 9 and one copy.
    int fromPage, toPage, number;
    bool range;
  };
  for (auto& c : {
           Case{nullptr, nullptr, "3", true, 1, 9, 3, false},
           Case{"2", "4", "1", true, 2, 4, 1, true},
           Case{" 5 ", "5", "1", true, 5, 5, 1, true},
           Case{"5", "", "1", true, 5, 9, 1, true},      // to the end
           Case{"5", "4", "1", false, 1, 9, 1, false},   // backwards
           Case{"1", "10", "1", false, 1, 9, 1, false},  // there are nine
           Case{"1.5", "3", "1", false, 1, 9, 1, false},
           Case{"", "3", "1", false, 1, 9, 1, false},
           Case{nullptr, nullptr, "0", false, 1, 9, 1, false},
       }) {
    CPrintDialog d(false, kTemplate);
    d.maxPage = d.toPage = 9;
    DialogScript script(kTemplate);
    script.expect([](CDialog& f) {
      return f.item<CButton>(kAll)->GetCheck() && f.GetDlgItem(kPrinter)->GetWindowText() == "PDF";
    });
    // Typing a page number must by itself move the choice from all pages to a range.
    if (c.from)
      script.setText(kFrom, c.from).setText(kTo, c.to).expect([](CDialog& f) {
        return f.item<CButton>(kPages)->GetCheck() == 1;
      });
    script.setText(kCopies, c.copies).press(IDOK);
    // A refusal shows a message, which is answered with OK, and leaves the dialog open. It
    // therefore takes a Cancel to end it, and DoModal returns IDCANCEL.
    if (!c.accepted) {
      DialogScript::answer("Please enter a number between", IDOK);
      script.press(IDCANCEL);
    }
    script.queue();
    CHECK(d.DoModal() == (c.accepted ? IDOK : IDCANCEL));
    CHECK(DialogScript::failures() == "");
    CHECK(d.fromPage == c.fromPage);
    CHECK(d.toPage == c.toPage);
    CHECK(d.copies == c.number);
    CHECK(d.PrintRange() == c.range);
  }
}

TEST_CASE("a printer, its paper and how it lies") {
  using enum printSetupDialog::Id;
  useSystemDialogs();
  CPrintDialog d(true, kTemplate);
  // The fields member says which of the other members count. Paper 8 must show as A3, and choosing
  // A5 must come back as paper 11.
  d.devMode =
      DEVMODE{.fields = DM_PAPERSIZE | DM_ORIENTATION, .orientation = DMORIENT_LANDSCAPE, .paperSize = 8};
  DialogScript(kTemplate)
      .expect([](CDialog& f) {
        return f.GetDlgItem(kPaperSize)->GetWindowText() == "A3" && f.item<CButton>(kLandscape)->GetCheck();
      })
      .select(kPaperSize, "A5")
      .press(kPortrait)
      .press(kProperties)
      .press(IDOK)
      .queue();
  // Pressing the properties button opens a second dialog inside the first, so its script has to be
  // queued before DoModal as well.
  DialogScript(printerProperties::kTemplate)
      .expect([](CDialog& f) {
        return !f.GetDlgItem(printerProperties::kOneSide)->IsWindowEnabled();
      })  // a PDF has no sides
      .check(printerProperties::kInColour, false)
      .press(IDOK)
      .queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
  // The lines below read through devMode, so the test stops here if there is none.
  REQUIRE(d.devMode);
  CHECK(d.devMode->paperSize == 11);
  CHECK(d.devMode->orientation == DMORIENT_PORTRAIT);
  // Colour was not among the fields given at the start; it comes from the box cleared in the
  // properties dialog.
  CHECK(d.devMode->color == DMCOLOR_MONOCHROME);
  CHECK(d.devNames->device == "PDF");
  CHECK(d.devNames->isDefault);
}
