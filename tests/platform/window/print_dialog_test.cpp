#include "platform/window/print_dialog.h"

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
  useSystemDialogs();
  struct Case {
    const char* from;  // typed; none: nothing is
    const char* to;
    const char* copies;
    bool accepted;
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
    CPrintDialog d(false, 4098);
    d.maxPage = d.toPage = 9;
    DialogScript script(4098);
    script.expect([](CDialog& f) {
      return f.item<CButton>(1056)->GetCheck() && f.GetDlgItem(1088)->GetWindowText() == "PDF";
    });
    if (c.from)
      script.setText(1152, c.from).setText(1153, c.to).expect([](CDialog& f) {
        return f.item<CButton>(1058)->GetCheck() == 1;
      });
    script.setText(1154, c.copies).press(IDOK);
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
  useSystemDialogs();
  CPrintDialog d(true, 4099);
  d.devMode =
      DEVMODE{.fields = DM_PAPERSIZE | DM_ORIENTATION, .orientation = DMORIENT_LANDSCAPE, .paperSize = 8};
  DialogScript(4099)
      .expect([](CDialog& f) {
        return f.GetDlgItem(1137)->GetWindowText() == "A3" && f.item<CButton>(1057)->GetCheck();
      })
      .select(1137, "A5")
      .press(1056)
      .press(1025)
      .press(IDOK)
      .queue();
  DialogScript(kPrinterDialog)
      .expect([](CDialog& f) { return !f.GetDlgItem(1059)->IsWindowEnabled(); })  // a PDF has no sides
      .check(1042, false)
      .press(IDOK)
      .queue();
  CHECK(d.DoModal() == IDOK);
  CHECK(DialogScript::failures() == "");
  REQUIRE(d.devMode);
  CHECK(d.devMode->paperSize == 11);
  CHECK(d.devMode->orientation == DMORIENT_PORTRAIT);
  CHECK(d.devMode->color == DMCOLOR_MONOCHROME);
  CHECK(d.devNames->device == "PDF");
  CHECK(d.devNames->isDefault);
}
