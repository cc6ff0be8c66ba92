/*
 * Drives the Find dialog by script and checks which searches it starts and what it remembers
 * afterwards. NotedSearch stands in for the designer and writes each request into one string. The
 * script is queued before each run, since the dialog is modal. The second run builds on the texts
 * and choices that the first one left in the shared options.
 */
#include "designer/search/find_dialog.h"

#include "dialogs/find.h"
#include "framework/options/options_store.h"
#include "platform/window/controls.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// Notes a search down as ">", a search up as "<" and Mark All as "*", each followed by the text
// and a blank.
struct NotedSearch : DesignerSearch {
  std::string noted;
  void FindNext(CWnd&, const std::string& text, bool down) override {
    noted += (down ? ">" : "<") + text + " ";
  }
  void MarkAll(CWnd&, const std::string& text) override { noted += "*" + text + " "; }
};

}  // namespace

TEST_CASE("The Find dialog keeps the newest texts first, and what it was told") {
  using enum findDialog::Id;
  FreeOptions();
  NotedSearch search;
  DialogScript(kTemplate)
      .step("want a text", [](CDialog& dialog) { return !dialog.GetDlgItem(kFindNext)->IsWindowEnabled(); })
      .setText(kText, "Total")
      .press(kFindNext)
      .check(kUp)
      .check(kMatchCase)
      .setText(kText, "total")
      .press(kMarkAll)
      .press(kFindNext)
      .step("look", looksRight())
      .press(kClose)
      .queue();
  runFindDialog(nullptr, search);
  CHECK(search.noted == ">Total *total <total ");
  CHECK(GetRecentStringList().matchCase);
  CHECK(!GetRecentStringList().searchDown);

  // These are fourteen texts; with "Total" and "total" the list holds sixteen. Adding "17" then
  // pushes out "Total", and "total" becomes the last.
  for (int i = 3; i <= 16; ++i) GetRecentStringList().Add(std::to_string(i));
  DialogScript(kTemplate)
      .step("begin with the newest",
            [](CDialog& dialog) { return dialog.GetDlgItem(kText)->GetWindowText() == "16"; })
      .setText(kText, "17")
      .press(kFindNext)
      .step("drop the oldest",
            [](CDialog& dialog) {
              auto& texts = static_cast<CComboBox&>(*dialog.GetDlgItem(kText));
              return texts.GetCount() == 16 && texts.GetLBText(0) == "17" && texts.GetLBText(15) == "total";
            })
      .press(kClose)
      .queue();
  runFindDialog(nullptr, search);
  CHECK(DialogScript::failures() == "");
  CHECK(GetRecentStringList().strings.GetSize() == 16);
  FreeOptions();
}
