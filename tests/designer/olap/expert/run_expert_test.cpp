#include "designer/olap/expert/run_expert.h"

#include "designer/olap/expert/expert_page.h"
#include "platform/window/file_dialog.h"
#include "platform/window/script_steps.h"
#include "platform/window/standard_dialogs.h"
#include "support/dialog_look.h"
#include "support/olap_grid.h"
#include "support/test_pch.h"
#include "support/test_report.h"

using namespace vr;

namespace {

constexpr uint16_t kExpert = 16626, kTabs = 17183, kNext = 8001, kCubePage = 16624, kRowsPage = 16623;

}  // namespace

TEST_CASE("A new grid is made from log-on on") {
  const Star star;
  ReportExpertInfo settings;
  DialogScript(kExpert)
      .step("log on", onPage(DialogScript(kCubePage).press(17250)))
      .step("look", looksRight("16624"))
      .press(kNext)
      .step("look", looksRight("16623"))
      .press(IDCANCEL)
      .queue();
  DialogScript(16700).press(IDOK).queue();
  DialogScript(kFileDialog).setText(CFileDialog::kName, star.definition).press(IDOK).queue();
  CHECK_FALSE(RunOLAPGridExpert(nullptr, settings));
  CHECK(DialogScript::failures() == "");
}
