#include "output/export/export_dialog.h"

#include "output/export/installed.h"
#include "platform/window/controls.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/test_report.h"

using namespace vr;

namespace {

struct ExportChoice : InstalledExports {
  TestReport report;

  ExportChoice() {
    installFormat("k7mvr.so").formats = {{.name = "Vantrel Report"}};
    installFormat("k7modbc.so").formats = {{.name = "Database Table"}};
    installFormat("k7msample.so").formats = {
        {.name = "Sample Text", .formatId = 1}, {.formatId = 2}, {.name = "A Sample Sheet", .formatId = 3}};
    installDestination("k7tdisk.so").destinations = {{.name = "Disk file"}};
    installDestination("k7tsample.so").destinations = {{.name = "A Drawer", .destinationId = 5}};
    must(ExportDllManager::ScanExportDlls());
  }

  // "FORMAT > DESTINATION", or nothing after Cancel.
  std::string choose(const RDReportDocument& document, DialogScript script, ExportRequest request = {}) {
    script.queue();
    const bool chosen = ShowExportDialog(nullptr, document, request);
    CHECK(DialogScript::failures() == "");
    return chosen ? request.format.GetName() + " > " + request.destination.GetName() : "";
  }
  std::string choose(DialogScript script) { return choose(report.document(), std::move(script)); }
};

bool offers(const CDialog& dialog, uint16_t box, std::string_view name) {
  return dialog.item<CComboBox>(box)->FindStringExact(-1, name) >= 0;
}

// A table has no destination to choose.
bool isDiskOnly(CDialog& dialog) {
  const CWnd& destination = *dialog.GetDlgItem(kDestination);
  return !destination.IsWindowEnabled() && destination.GetWindowText() == "Disk file";
}

}  // namespace

TEST_CASE_FIXTURE(ExportChoice, "The Export dialog opens on what was chosen last") {
  auto script = [] {
    return DialogScript(kExport);
  };
  CHECK(choose(script().step("look", looksRight()).press(IDOK)) == "A Sample Sheet > Disk file");
  CHECK(choose(script().select(kFormat, "Sample Text").select(kDestination, "A Drawer").press(IDOK)) ==
        "Sample Text > A Drawer");
  CHECK(choose(script().press(IDOK)) == "Sample Text > A Drawer");
  CHECK(choose(script().select(kFormat, "A Sample Sheet").press(IDCANCEL)) == "");
  CHECK(choose(script().select(kFormat, "Database Table").expect(isDiskOnly).press(IDOK)) ==
        "Database Table > Disk file");
  CHECK(choose(script()
                   .expect(isDiskOnly)
                   .select(kFormat, "Sample Text")
                   .select(kDestination, "A Drawer")
                   .press(IDOK)) == "Sample Text > A Drawer");

  ExportRequest preselected;
  must(ExportDllManager::FindFormatAndDestination({"k7msample", 3}, {"k7tdisk", 0}, preselected));
  CHECK(choose(report.document(), script().press(IDOK), preselected) == "A Sample Sheet > Disk file");
}

TEST_CASE_FIXTURE(ExportChoice, "A subreport cannot be exported as a report") {
  auto has = [](bool wanted) {
    return [=](CDialog& dialog) {
      return offers(dialog, kFormat, "Vantrel Report") == wanted;
    };
  };
  auto script = [&](bool wanted) {
    return DialogScript(kExport).expect(has(wanted));
  };
  const RDReportDocument& subreport = *addSubreport(report.document()).GetDocument();
  CHECK(choose(script(true).select(kFormat, "Vantrel Report").press(IDOK)) == "Vantrel Report > Disk file");
  CHECK(choose(subreport, script(false).press(IDCANCEL)) == "");
  CHECK(choose(subreport, script(false).select(kFormat, "Sample Text").press(IDOK)) ==
        "Sample Text > Disk file");
  CHECK(choose(script(true).press(IDOK)) == "Sample Text > Disk file");
}
