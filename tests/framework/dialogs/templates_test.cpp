/*
 * Opens dialogs from templates and measures how they came out. layoutFaults and missingPictures
 * describe what they find as strings, which the tests either report one by one or compare with
 * expected texts. The first two tests install the resource folder, the panel test and the start of
 * the last one install the small test templates through use(). useResources sets what later
 * dialogs are built from, so it comes before the first dialog of a test.
 */
#include <deque>
#include <set>

#include "dialogs/border-format.h"
#include "dialogs/common-format.h"
#include "dialogs/currency-format.h"
#include "dialogs/date-time-format.h"
#include "dialogs/font-format.h"
#include "dialogs/number-format.h"
#include "dialogs/time-format.h"
#include "framework/dialogs/dialog.h"
#include "framework/dialogs/property_sheet.h"
#include "framework/dialogs/test_dialogs.h"
#include "platform/res/resource.h"
#include "platform/window/application.h"
#include "platform/window/controls.h"
#include "support/dialog_look.h"
#include "support/test_pch.h"

using namespace vr;
using namespace test_dialogs;

// Pending messages are handled first, so that sizes are measured after the layout has settled.
// FAIL_CHECK goes on after a failure, so one run lists each fault of the dialog.
static void checkLayout(const CDialog& dialog) {
  PumpMessages();
  for (auto& fault : layoutFaults(dialog)) FAIL_CHECK(fault);
}

TEST_CASE("every template opens with its pictures, without overlaps and cut texts, also enlarged") {
  useResources(*loadResources(resourceFolder()));
  // The 16-bit id wraps from 65535 to 0, which ends the loop; a wider type would run on past the
  // valid ids.
  for (uint16_t id = 1; id != 0; ++id) {
    const DialogTemplate* form = resources().dialog(id);
    if (!form) continue;
    QMDialog dialog(id);
    REQUIRE(dialog.Create(nullptr));
    dialog.ShowWindow();
    checkLayout(dialog);
    for (auto& fault : missingPictures(dialog)) FAIL_CHECK(fault);
    writeLook(dialog);
    if (!form->resizable) continue;
    Rect r = dialog.GetWindowRect();
    // Left and top stay, so the window grows by 150 in width and 100 in height.
    dialog.MoveWindow({r.left, r.top, r.right + 150, r.bottom + 100});
    checkLayout(dialog);
  }
}

TEST_CASE("the pages of the format editor fill their sheet") {
  useResources(*loadResources(resourceFolder()));
  QMPropertySheet sheet("Format Editor");
  // The sheet is given references to the pages. A deque keeps them valid while it grows at the
  // end; a vector could move its elements.
  std::deque<QMPropertyPage> pages;
  constexpr uint16_t kPages[] = {
      dateTimePage::kTemplate, datePage::kTemplate,   timePage::kTemplate,   currencySymbolPage::kTemplate,
      numberPage::kTemplate,   commonPage::kTemplate, borderPage::kTemplate, objectFontPage::kTemplate};
  for (const uint16_t id : kPages) sheet.AddPage(pages.emplace_back(id));
  DialogScript(0)
      .step("turn the pages", look([&] {
              std::set<int> rightEdges;
              for (auto& page : pages) {
                sheet.SetActivePage(page);
                checkLayout(sheet);
                writeLook(sheet, "sheet-" + std::to_string(page.templateId()));
                // Needs a control with the id commonPage::kSample on each page, as the result is
                // used without a test for null.
                rightEdges.insert(page.GetDlgItem(commonPage::kSample)->GetWindowRect().right);
              }
              // The outermost edges may differ by one pixel: 411 and 412 pass, 410 and 412 do not.
              CHECK(*rightEdges.rbegin() - *rightEdges.begin() <= 1);
            }))
      .press(IDCANCEL)
      .queue();
  sheet.DoModal();
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("a panel gets the room that it needs, and follows the place that it was put over") {
  use();
  QMDialog host(kHost), panel(kPanel);
  REQUIRE(host.Create(nullptr));
  REQUIRE(panel.CreateChild(&host));
  // The host's template has no control kCombo, so there is no place to take.
  CHECK_FALSE(host.PlaceOver(kCombo, panel));
  REQUIRE(host.PlaceOver(kList, panel));
  panel.ShowWindow();
  host.ShowWindow();
  checkLayout(host);

  const int before = panel.GetDlgItem(kList)->GetWindowRect().width();
  DialogScript(kHost).resize({host.GetClientRect().width() + 200, 400}).run(host);
  checkLayout(host);
  // The host is asked for 200 more than its client width, and nearly all of that must reach the
  // list: from 150 it has to grow beyond 340.
  CHECK(panel.GetDlgItem(kList)->GetWindowRect().width() > before + 190);
  DialogScript(kHost)
      .step("focus", look([&] { host.GetDlgItem(kName)->SetFocus(); }))
      .keys("{Tab}")
      .run(host);
  // Tab goes from the host's edit to the panel's first control, so the panel takes the tab
  // position of the place it covers, ahead of the host's OK.
  CHECK(CWnd::GetFocus() == panel.GetDlgItem(kEnabled));
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("the look of a dialog tells what is wrong with it") {
  use();
  QMDialog dialog(kValues);
  REQUIRE(dialog.Create(nullptr));
  dialog.ShowWindow();
  CHECK(layoutFaults(dialog).empty());
  dialog.GetDlgItem(IDCANCEL)->SetWindowText("Far too long a text for this button");
  dialog.GetDlgItem(kReal)->MoveWindow(dialog.GetDlgItem(kName)->GetWindowRectInParent());
  // 107 is kReal, moved onto kName, which is 100; 2 is IDCANCEL. The overlap comes first although
  // it was caused last.
  CHECK(layoutFaults(dialog) ==
        std::vector<std::string>{"dialog 1: 107 \"\" overlaps 100 \"\"",
                                 "dialog 1: 2 \"Far too long a text for this button\" is cut"});

  Resources withPicture;
  withPicture.add("dialog 9\n  button 5 \"IZ;NOWHERE\"", "test.res");
  useResources(std::move(withPicture));
  // The dialog is only constructed, so the search for pictures needs no window.
  CHECK(missingPictures(QMDialog(9)) == std::vector<std::string>{"dialog 9: the picture NOWHERE is missing"});
}
