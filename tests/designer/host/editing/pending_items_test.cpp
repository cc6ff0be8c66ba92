// Pictures that a design host lets the user choose, and places afterwards.
#include <fstream>

#include "client/DReport.h"
#include "dialogs/other-programs.h"
#include "platform/draw/bitmap.h"
#include "platform/ole/client_item.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "report/definition/report_definition.h"
#include "support/folder.h"
#include "support/handles.h"
#include "support/test_report.h"

using namespace vr;

// Checks what a design host meets around dialogs and printing: a chosen picture or object is kept
// as a pending item of the report definition, edits are refused during printing, and an open
// dialog holds back message pumping. The dialogs are modal, so their answers are queued as scripts
// before the call that opens them. Afterwards the tests compare the outputs of the call with the
// state of the report.
TEST_CASE("A chosen picture waits with its size until it is placed or given up") {
  const TestFolder folder;
  std::ofstream(folder / "sign.png", std::ios::binary) << writePng(Bitmap(96, 48));
  std::ofstream(folder / "broken.png") << "no picture";
  TestReport report;
  const auto design = handleOf<client::DReport>(report.document());
  int32_t width = -1, height = -1;
  bool cancelled = false;
  // Queues the answer, a file or a cancel for null, and then opens the dialog. Returns the failure
  // as text, which is empty if the call succeeded.
  const auto choose = [&](const char* file) {
    DialogScript script(kFileDialog);
    if (file)
      script.setText(CFileDialog::kName, folder / file).press(IDOK).queue();
    else
      script.press(IDCANCEL).queue();
    return failureOf([&] { design.getPictureSize(0, width, height, cancelled); });
  };

  CHECK(choose("sign.png") == "");
  CHECK_FALSE(cancelled);
  // The picture is 96 by 48 pixels, so its width must be twice its height in whatever unit is
  // returned.
  CHECK(width == 2 * height);
  CHECK(height > 0);
  const COleClientItem* item = report.definition().GetOleItem();
  REQUIRE(item);

  // A cancel is no failure: the call succeeds and reports it through the flag.
  CHECK(choose(nullptr) == "");
  CHECK(cancelled);
  CHECK(choose("broken.png") != "");
  CHECK(report.definition().GetOleItem() == item);  // The earlier one stays.

  design.cancelInsertOleObject();
  CHECK_FALSE(report.definition().GetOleItem());
  CHECK(failureOf([&] { design.getPictureSize(987654, width, height, cancelled); }) == "E_INVALIDARG");
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("An object of a file waits in the same way, and one that cannot be made is a cancel") {
  using enum insertObjectDialog::Id;
  const TestFolder folder;
  std::ofstream(folder / "sign.png", std::ios::binary) << writePng(Bitmap(96, 48));
  TestReport report;
  const auto design = handleOf<client::DReport>(report.document());
  // The order matters: the first pass leaves an item behind, and the second must fail without
  // removing it.
  for (const bool isThere : {true, false}) {
    int32_t width = 0, height = 0;
    bool cancelled = false;
    DialogScript(kTemplate)
        .check(kFromFile)
        .setText(kPath, folder / (isThere ? "sign.png" : "gone.png"))
        .press(IDOK)
        .queue();
    // The message appears inside getOleSize, so its answer has to be queued beforehand as well.
    if (!isThere) DialogScript::answer("could not be created", IDOK);
    design.getOleSize(width, height, cancelled);
    CHECK(DialogScript::failures() == "");
    CHECK(cancelled == !isThere);
    CHECK((width > 0) == isThere);
    // In the second pass this is still the item from the first, since nothing new could be made.
    CHECK(report.definition().GetOleItem());
  }
}

TEST_CASE("Nothing is edited while the report is printed") {
  TestReport report;
  const auto design = handleOf<client::DReport>(report.document());
  // Wrapping the lambdas in std::function gives the pairs one common type, without which the list
  // could not be deduced.
  const auto edits = {std::pair{"start a drag", std::function([&] {
                                  design.startChangingReportObjects(vrMoveReportObject);
                                })},
                      std::pair{"undo", std::function([&] { design.performUndo(); })},
                      std::pair{"delete", std::function([&] { design.deleteReportObjects({}); })}};
  report.document().BeginPrintFormatting();
  for (const auto& [what, edit] : edits) {
    CAPTURE(std::string(what));
    CHECK(failureOf(edit) == "E_ACCESSDENIED");
  }
  // Starts as true, so the check below shows that the call has written its answer.
  bool can = true;
  std::string name;
  design.canUndo(can, name);  // Questions are answered.
  CHECK_FALSE(can);
  report.document().EndPrintFormatting();
  // The history is empty here too, so the refusal above came from the printing and not from a lack
  // of steps.
  CHECK(failureOf([&] { design.performUndo(); }) == "");
}

TEST_CASE("Nobody goes on in a dialog while a run that has begun behind it works") {
  TestReport report;
  RDReportDocument& main = report.document();
  // Starts as true, so the test also fails if the step in the dialog never runs.
  bool served = true;
  DialogScript(kFileDialog)
      .step("run",
            [&](CDialog&) {
              // Runs while the dialog is open and notes whether the document still pumps messages
              // at that moment.
              served = main.IsMessagePumping();
              return true;
            })
      .press(IDCANCEL)
      .queue();
  int32_t width = 0, height = 0;
  bool cancelled = false;
  handleOf<client::DReport>(main).getPictureSize(0, width, height, cancelled);
  CHECK(DialogScript::failures() == "");
  CHECK_FALSE(served);
  // The hold lasts only as long as the dialog; once the call has returned, messages are pumped
  // again.
  CHECK(main.IsMessagePumping());
}
