// The engine's library, from its first use to the end.
#include "charts/interface/chart_report.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"
#include "support/charted_report.h"
#include "support/folder.h"
#include "support/library_folders.h"
#include "support/test_pch.h"

using namespace vr;

namespace {

constexpr char kSavedReport[] = "VR_TEST_REPORT";  // tells a process without the engine what to open

void runWithoutEngine(const std::string& testCase) {
  // The named case runs in a process that cannot find the engine. A name that matches no case also
  // fails, since nothing is then counted as passed.
  const std::string output = outputWithout("qztsdk80.so", testCase);
  CAPTURE(output);
  CHECK(output.find("1 passed") != std::string::npos);
}

// The look is the written graph of the first chart, so two looks are equal only if their bytes
// are.
std::string lookOfChart(const ChartedReport& report) {
  std::string bytes;
  must(report.charts().at(0)->GetChartStyle()->SelectGraph()->WriteGraph(bytes));
  return bytes;
}

}  // namespace

TEST_CASE("the engine stays while somebody keeps graphs") {
  // The engine is shared by the whole process, so the test starts by dropping what earlier cases
  // loaded. Calls then return null or an error code.
  chartBridge::UnloadChartEngine();
  CHECK(chartBridge::AllocGraphPtr() == nullptr);
  CHECK(chartBridge::DrawBegin(nullptr) == kChartEntryMissing);
  {
    ChartReport report;
    const std::string before = report.picture();
    // The report still holds a graph, so this request must leave the engine in place and the
    // picture unchanged.
    chartBridge::UnloadChartEngine();
    CHECK(report.picture() == before);
    CHECK(chartBridge::Remove(1, 2, 3) == 0);  // It has no such entry.
  }
  // The report ended with the block above, so now the engine really goes. It is loaded again at
  // the end.
  chartBridge::UnloadChartEngine();
  CHECK(chartBridge::AllocGraphPtr() == nullptr);
  CHECK(chartBridge::LoadChartEngine());
}

TEST_CASE("an engine that could not be loaded is there for the next report") {
  chartBridge::UnloadChartEngine();
  {
    // The libraries are away until the end of this block. The load after it must succeed, so a
    // failure may not be remembered.
    const WithoutOwnLibraries away;
    CHECK_FALSE(chartBridge::LoadChartEngine());
  }
  CHECK(chartBridge::LoadChartEngine());
}

// Skipped in a usual run, because it needs a process without the engine; the next case starts it
// by its name.
TEST_CASE("a report without the engine" * doctest::skip()) {
  // The answer has to be ready before the report is made, since its engine member asks for the
  // chart interface at once and that brings up the message.
  DialogScript::answer("\"QZTSDK80.DLL\" cannot be found", IDOK);
  ChartReport report;
  CHECK(DialogScript::failures() == "");
  CHECK(report.style.GetGraph() == nullptr);
  // Setting data counts as success without an engine, while writing and storing a graph report
  // that they are not supported.
  CHECK(report.engine.SetDataFromChartObject(*report.chart) == 0);
  static_cast<void>(report.picture());
  std::string bytes;
  CHECK(report.engine.WriteGraph(bytes) == error::notSupported);
  CHECK(report.engine.SaveStoredGraph(report.document(), 1, false) == error::notSupported);
  CHECK_FALSE(report.engine.ShowOptionsDialog(ChartDialog::Titles, nullptr, report.style));
  const TestReport other;  // Each report says it once.
  // One answer for two requests: a second message from the same document would find none.
  DialogScript::answer("cannot be found", IDOK);
  static_cast<void>(other.document().GetChartInterface());
  static_cast<void>(other.document().GetChartInterface());
  CHECK(DialogScript::failures() == "");
}

TEST_CASE("without the engine's library a message tells it, and charts are empty") {
  runWithoutEngine("a report without the engine");
}

TEST_CASE("a saved report without the engine" * doctest::skip()) {
  // The next case sets this variable before it starts the process.
  const std::string path = getenv(kSavedReport);
  DialogScript::answer("cannot be found", IDOK);
  ChartedReport report(path);
  // Saved under a new name and then over the file it came from, as both ways have to keep graphs
  // that cannot be loaded here.
  must(report.document().SaveToFile(path + ".copy", false));
  must(report.document().SaveToFile(path, false));
}

TEST_CASE("without the engine's library a report is saved with the looks of its charts") {
  ChartedReport report;
  const Ref<RDChartStyle> style = report.style();
  style->settings.font(ChartText::Title).height = -40;  // Only the graph tells it.
  style->ApplyToGraph();
  report.addChart(report.section(AreaKind::Report), style);
  const std::string path = report.folder / "charts.rpt";
  must(report.document().SaveToFile(path, false));
  // Taken while the engine is at hand and before the other process writes over the file.
  const std::string look = lookOfChart(ChartedReport(path));
  setenv(kSavedReport, path.c_str(), true);
  runWithoutEngine("a saved report without the engine");
  for (const std::string& saved : {path, path + ".copy"}) CHECK(lookOfChart(ChartedReport(saved)) == look);
}
