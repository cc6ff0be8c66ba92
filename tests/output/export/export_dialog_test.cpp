/*
 * Drives the Export dialog with scripts and checks which format and destination it returns. The
 * fixture installs puppet libraries and has the manager scan them, then each call queues a script,
 * shows the dialog and reduces the outcome to one line of text. The dialog remembers the last
 * choice from one call to the next, so the order of the checks within a test matters.
 */
#include "output/export/export_dialog.h"

#include "dialogs/export.h"
#include "output/export/installed.h"
#include "platform/window/controls.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"

using namespace vr;

namespace {

struct ExportChoice : InstalledExports {
  ExportChoice() {
    installFormat("k7mvr.so").formats = {{.name = "Vantrel Report"}};
    installFormat("k7modbc.so").formats = {{.name = "Database Table"}};
    installFormat("k7msample.so").formats = {
        {.name = "Sample Text", .formatId = 1}, {.formatId = 2}, {.name = "A Sample Sheet", .formatId = 3}};
    installDestination("k7tdisk.so").destinations = {{.name = "Disk file"}};
    installDestination("k7tsample.so").destinations = {{.name = "A Drawer", .destinationId = 5}};
    // The scan follows once the puppets have their lists, since the dialog offers what the manager
    // has found.
    must(ExportDllManager::ScanExportDlls());
  }

  // The engine's own libraries have names of their own.
  std::string nameOf(std::string_view library) const {
    // The first format stands for its library; at(0) throws if the library has none.
    for (const auto& format : ExportDllManager::GetFormatLibraries())
      if (format->GetBaseName() == library) return ExportDllManager::GetFormats(format).at(0).GetName();
    for (const auto& destination : ExportDllManager::GetDestinationLibraries())
      if (destination->GetBaseName() == library)
        return ExportDllManager::GetDestinations(destination).at(0).GetName();
    return "";
  }

  // "FORMAT > DESTINATION", or nothing after Cancel.
  std::string choose(DialogScript script, ExportRequest request = {},
                     ExportedPart part = ExportedPart::Report) {
    // The script is queued before the dialog is shown, as the call returns only when the dialog
    // has closed. The request is a copy, so a caller's own stays as it was.
    script.queue();
    const bool chosen = ShowExportDialog(nullptr, part, request);
    CHECK(DialogScript::failures() == "");
    return chosen ? request.format.GetName() + " > " + request.destination.GetName() : "";
  }
};

}  // namespace

TEST_CASE_FIXTURE(ExportChoice, "The Export dialog opens on what was chosen last") {
  using enum exportDialog::Id;
  auto script = [] {
    return DialogScript(kTemplate);
  };
  const std::string disk = nameOf("k7tdisk"), table = nameOf("k7modbc");
  // A table has no destination to choose.
  auto isDiskOnly = [&](CDialog& dialog) {
    const CWnd& destination = *dialog.GetDlgItem(kDestination);
    return !destination.IsWindowEnabled() && destination.GetWindowText() == disk;
  };
  auto sampleText = [&] {
    return script().select(kFormat, "Sample Text").select(kDestination, "A Drawer");
  };
  // Nothing has been chosen yet, so the dialog opens on its own first choice, which is neither the
  // first format installed nor the drawer.
  CHECK(choose(script().step("look", looksRight()).press(IDOK)) == "A Sample Sheet > " + disk);
  CHECK(choose(sampleText().press(IDOK)) == "Sample Text > A Drawer");
  CHECK(choose(script().press(IDOK)) == "Sample Text > A Drawer");
  // Cancel gives nothing, even after another format has been selected.
  CHECK(choose(script().select(kFormat, "A Sample Sheet").press(IDCANCEL)) == "");
  CHECK(choose(script().select(kFormat, table).expect(isDiskOnly).press(IDOK)) == table + " > " + disk);
  CHECK(choose(script().expect(isDiskOnly).press(IDOK)) == table + " > " + disk);
  // After the table, a format with a choice of destination has to make that list usable again.
  CHECK(choose(sampleText().press(IDOK)) == "Sample Text > A Drawer");

  // The last choice was Sample Text with the drawer. A request that names a format and a
  // destination goes before it.
  ExportRequest preselected;
  must(ExportDllManager::FindFormatAndDestination({"k7msample", 3}, {"k7tdisk", 0}, preselected));
  CHECK(choose(script().press(IDOK), preselected) == "A Sample Sheet > " + disk);
}

TEST_CASE_FIXTURE(ExportChoice, "A subreport cannot be exported as a report") {
  using enum exportDialog::Id;
  const std::string report = nameOf("k7mvr"), disk = nameOf("k7tdisk");
  auto script = [&](bool offersReport) {
    return DialogScript(kTemplate).expect([=](CDialog& dialog) {
      // The search starts from the top with -1 and gives a negative index if the name is not
      // there.
      return (dialog.item<CComboBox>(kFormat)->FindStringExact(-1, report) >= 0) == offersReport;
    });
  };
  const auto chooseForSubreport = [&](DialogScript answers) {
    return choose(std::move(answers), {}, ExportedPart::Subreport);
  };
  // This makes the report format the last choice, so the next dialog would open on a format that
  // it may not offer.
  CHECK(choose(script(true).select(kFormat, report).press(IDOK)) == report + " > " + disk);
  CHECK(chooseForSubreport(script(false).press(IDCANCEL)) == "");
  CHECK(chooseForSubreport(script(false).select(kFormat, "Sample Text").press(IDOK)) ==
        "Sample Text > " + disk);
  // What was chosen for the subreport is remembered for the whole report too.
  CHECK(choose(script(true).press(IDOK)) == "Sample Text > " + disk);
}
