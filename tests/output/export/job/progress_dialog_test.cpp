// The dialog that stands while a report is exported.
#include "output/export/job/progress_dialog.h"

#include "dialogs/export-progress.h"
#include "output/print/output_target.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/saved_report.h"
#include "support/test_pch.h"

using namespace vr;

TEST_CASE("The progress dialog tells how far the export is, and its button cancels it") {
  using enum exportProgressDialog::Id;
  const Kept<FiledReport> report = FiledReport::sample(3);
  OutputTarget target(*report, FiledReport::sourceFor(*report->parameters->Find(*report)),
                      *report->parameters);
  ExportProgressDialog dialog(nullptr, target);
  ExportProgressListener listener(&dialog);
  listener.ShowTotal(1);  // It has no window yet.
  REQUIRE(dialog.Create());
  dialog.ShowWindow();

  dialog.SetStatusText("Exporting records...");
  listener.ShowTotal(1200);
  listener.ShowCurrent(300);
  // The fields must still read 300 and 25 after this call: 300 of 1200 is exactly 25 percent,
  // while 299 would be a little less.
  listener.OnRecordProgress(299, 1200);
  const std::pair<uint16_t, const char*> kTexts[] = {
      {kStatus, "Exporting records..."}, {kTotal, "1200"}, {kCurrent, "300"}, {kPercent, "25"}};
  for (auto [id, text] : kTexts) CHECK(dialog.GetDlgItem(id)->GetWindowText() == text);
  CHECK_FALSE(target.IsCancelled());

  dialog.BeginBusy();
  // The script checks the look first and then presses the button, because the press changes the
  // state of the target.
  DialogScript(kTemplate).step("look", looksRight()).press(IDCANCEL).run(dialog);
  CHECK(DialogScript::failures() == "");
  CHECK(target.IsCancelled());
  // Cancelling only marks the target. The window stays until the export has stopped and closes it.
  CHECK(dialog.IsWindowVisible());
  dialog.EndBusy();
  dialog.DestroyWindow();
}

TEST_CASE("While an export is busy its owner takes no clicks, and afterwards the owner is as it was before") {
  const Kept<FiledReport> report = FiledReport::sample(3);
  OutputTarget target(*report, FiledReport::sourceFor(*report->parameters->Find(*report)),
                      *report->parameters);
  // Tries all four combinations of an owner that was enabled or not, and a busy time that is ended
  // or left to the destructor.
  for (const bool wasEnabled : {true, false})
    for (const bool isEnded : {true, false}) {  // An export that throws leaves the end to the dialog.
      CAPTURE(wasEnabled);
      CAPTURE(isEnded);
      CWnd owner;
      REQUIRE(owner.Create(nullptr, {0, 0, 300, 200}, 0));
      owner.EnableWindow(wasEnabled);
      {
        ExportProgressDialog dialog(&owner, target);
        REQUIRE(dialog.Create());
        dialog.BeginBusy();
        // Holds for both kinds of owner, so this check alone does not show that the old state was
        // remembered.
        CHECK_FALSE(owner.IsWindowEnabled());
        if (isEnded) dialog.EndBusy();
      }
      // Compared only after the dialog is gone. An owner that was disabled before must stay so,
      // which simply enabling it would break.
      CHECK(owner.IsWindowEnabled() == wasEnabled);
    }
}
