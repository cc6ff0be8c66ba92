// What becomes of a style when a dialog of the chart engine changes its graph.
#include "charts/interface/chart_report.h"
#include "charts/interface/dialogs_puppet.h"
#include "charts/interface/graph_look.h"
#include "support/library_folders.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

// The dialogs are those of the module for as long as it lives.
struct PuppetDialogs {
  // The members are made in this order and destroyed in reverse, so the folders exist before the
  // module is installed in them and are still there when it goes.
  TestLibraryFolders folders;
  Library module = folders.install("chart_dialogs", "qztdlg.so");
  DialogsPuppet& puppet = *module.entry<DialogsPuppet>("puppet");

  // Both values have to be in the registry before anything loads the dialogs. The unload at the
  // end drops a library that an earlier test may have left loaded, so that the next load starts
  // afresh with these paths.
  PuppetDialogs() {
    setRegistryValue(HKEY_LOCAL_MACHINE, "SOFTWARE\\Brenlow Software\\Pelmet Settings", "DLLPath",
                     folders.first.path);
    setRegistryValue(HKEY_LOCAL_MACHINE, "SOFTWARE\\Brenlow Software\\Pelmet Settings", "SupportPath",
                     std::string("support"));
    chartBridge::UnloadChartDialogs();
  }
  // This body runs before the members are destroyed, so the bridge lets go of the library while
  // the module still exists.
  ~PuppetDialogs() { chartBridge::UnloadChartDialogs(); }
  // Empties the log as it hands it over, so each check sees just the calls since the one before.
  std::string takeCalls() { return std::exchange(puppet.calls, {}); }
};

}  // namespace

// The second load adds nothing to the log. After the unload the first start fails, and a second
// one is tried with a single backslash as the path.
TEST_CASE("the dialogs are started once, if need be with another path") {
  PuppetDialogs dialogs;
  CHECK(chartBridge::LoadChartDialogs());
  CHECK(chartBridge::LoadChartDialogs());
  CHECK(dialogs.takeCalls() == "Init(support) SetRedrawMode ");
  chartBridge::UnloadChartDialogs();
  dialogs.puppet.needsOtherSupportPath = true;
  CHECK(chartBridge::LoadChartDialogs());
  CHECK(dialogs.takeCalls() == "Init(support) Init(\\) ");
}

TEST_CASE("each dialog changes a copy of the graph") {
  PuppetDialogs dialogs;
  REQUIRE(chartBridge::LoadChartDialogs());
  static_cast<void>(dialogs.takeCalls());
  // The index is the number of the dialog; 1 and 2 share an entry. The space at the end belongs to
  // the name as the puppet logs it.
  constexpr const char* kEntries[] = {
      "PromptDataAnalyzerDialog ", "PromptChartTypesDialog ",        "PromptChartTypesDialog ",
      "PromptChartOptionsDialog ", "PromptFormattingDialog ",        "PromptSeriesOptionsDialog ",
      "PromptGridScaleDialog ",    "Prompt3DViewAnglePresetDialog ", "PromptTitleDialog "};
  ChartReport report;
  ChartGraph* const own = report.style.GetGraph();
  const std::string before = report.stored();
  auto run = [&](int32_t dialog) {
    return report.engine.ShowOptionsDialog(ChartDialog(dialog), nullptr, report.style);
  };
  auto isUntouched = [&] {
    return report.style.GetGraph() == own && report.engine.GetGraph() == own && report.stored() == before;
  };

  for (int32_t dialog = 0; dialog < 9; ++dialog) {
    CAPTURE(dialog);
    // The change is made before the user cancels, so it must vanish together with the graph that
    // the dialog was given.
    dialogs.puppet.answer = [&](ChartGraph*& graph) {
      CHECK(graph == report.style.GetGraph());  // It is what the report shows meanwhile.
      GraphLook(graph).set(chartAttribute::IsVertical, 0);
      return false;
    };
    CHECK_FALSE(run(dialog));
    CHECK(isUntouched());

    // A dialog may free the graph it got and put another in its place. The engine therefore has to
    // go on with the pointer as it is after the call, not with the one it passed.
    dialogs.puppet.answer = [&](ChartGraph*& graph) {
      ChartGraph* other = chartBridge::Clone_TIFFGraph(graph);
      chartBridge::FreeGraphPtr(graph);
      GraphLook(other).set(chartAttribute::IsVertical, 0);
      graph = other;
      return true;
    };
    const Ref<RDChartStyle> changed = run(dialog);
    REQUIRE(changed);
    CHECK(changed->settings.direction == vrHorizontalGraph);
    CHECK(report.style.settings.direction == vrVerticalGraph);
    CHECK(isUntouched());
    // The name is there twice: once from the cancelled run and once from the accepted one.
    CHECK(dialogs.takeCalls() == std::string(kEntries[dialog]) + kEntries[dialog]);
  }
  // The dialogs are numbered 0 to 8; a number on either side of that gives no style and leaves the
  // graph alone.
  CHECK_FALSE(run(9));
  CHECK_FALSE(run(-1));
  CHECK(isUntouched());
}
