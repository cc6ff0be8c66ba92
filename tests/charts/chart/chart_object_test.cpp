/*
 * Puts charts into a report and checks what copying, storing and opening do to their looks, places
 * and graphs. A look is the PNG of a chart drawn on a bitmap of its own, so equal strings mean
 * equal pictures. Where a file is involved, the report is saved and opened as a second one, whose
 * charts are found by their order.
 */
#include "charts/commands/chart_commands.h"
#include "charts/data/detail_value_grid.h"
#include "charts/interface/chart_interface.h"
#include "framework/draw/draw_context.h"
#include "platform/draw/bitmap.h"
#include "platform/ole/ole.h"
#include "support/charted_report.h"

using namespace vr;

namespace {

// White is laid down first, so what the chart leaves unpainted is the same each time. DrawContent
// has to succeed for a chart without a definition as well.
std::string drawn(RDChartObject& chart) {
  auto bitmap = std::make_shared<Bitmap>(300, 300);
  CDC dc = CDC::onBitmap(bitmap);
  dc.FillSolidRect({0, 0, 300, 300}, rgb(255, 255, 255));
  QMDrawContext context(dc);
  CHECK(chart.DrawContent(context, {}, {}));
  return writePng(*bitmap);
}

// "BC 100 200 300, CA 200 300 400"
std::string sampleOf(const RDChartObject& chart) {
  const DSAnalysisGrid& sample = *chart.GetSampleValues();
  std::string text;
  for (size_t group = 0; group < sample.GetGroupCount(); ++group) {
    text += (group ? ", " : "") + sample.GetGroupName(group);
    // A missing value is written as -1, so that it cannot pass for a sample.
    for (size_t series = 0; series < sample.GetSeriesCount(); ++series)
      text += " " + std::to_string(int(sample.GetValue(group, series).value_or(-1)));
  }
  return text;
}

}  // namespace

TEST_CASE("Charts come back from a report's file, each with its own look") {
  ChartedReport report;
  const Ref<RDChartStyle> bars = report.style(), pie = report.style({ChartType::Pie, ChartSubtype::Pie});
  bars->settings.title(ChartText::Title) = {"Umsätze", false};
  const Ref<RDChartStyle> risers = report.style({ChartType::Riser, ChartSubtype::Risers});
  pie->settings.showLegend = false;
  pie->ApplyToGraph();
  risers->settings.showLegend = true;
  risers->ApplyToGraph();
  report.addChart(report.section(AreaKind::Report), bars).SetNaturalSize({3000, 2000});
  report.addChart(report.section(AreaKind::Group), pie);
  report.addChart(report.section(AreaKind::Group), risers);
  const auto opened = report.reopened();
  const std::vector<RDChartObject*> before = report.charts(), after = opened->charts();
  REQUIRE(after.size() == 3);
  CHECK(after[0]->GetNaturalSize() == Size{3000, 2000});
  // From the corner 100, 200 the natural size of 3000 by 2000 reaches to 3100, 2200.
  CHECK(after[0]->GetContentRect() == Rect{100, 200, 3100, 2200});
  CHECK(after[1]->GetPlacementLevel() == 1);
  for (size_t i = 0; i < 3; ++i) {
    CHECK(opened->record(*after[i]->GetChartStyle()) == report.record(*before[i]->GetChartStyle()));
    CHECK(drawn(*after[i]) == drawn(*before[i]));
  }
  CHECK(drawn(*after[0]) != drawn(*after[1]));
}

TEST_CASE("A copy of a chart has a look of its own") {
  ChartedReport report;
  RDSection& header = report.section(AreaKind::Report);
  RDChartObject& chart = report.addChart(header, report.style());
  const std::string look = drawn(chart);
  COleDataSource copied;
  must(chart.CopyToDataSource(copied, {}));
  std::unique_ptr<RDReportObject> pasted;
  must(RDReportObject::CreateFromDataObject(copied, &header, pasted));
  auto& copy = static_cast<RDChartObject&>(header.AddObject(std::move(pasted)));
  copy.SetPosition(chart.GetPosition());
  CHECK(drawn(copy) == look);
  // A graph is stored under the number of its style, so two charts with one number would get in
  // each other's way in the file.
  CHECK(copy.GetChartStyle()->GetId() != chart.GetChartStyle()->GetId());

  chart.GetChartStyle()->settings.types = {ChartType::Pie, ChartSubtype::Pie};
  chart.GetChartStyle()->LoadTemplateForType();
  // Only the first chart has become a pie. The copy must not follow, neither here nor in the
  // opened report.
  CHECK(drawn(copy) == look);
  const auto opened = report.reopened();
  CHECK(drawn(*opened->charts().at(0)) == drawn(chart));
  CHECK(drawn(*opened->charts().at(1)) == look);
}

TEST_CASE("While there are no data, a chart shows samples as its data are split") {
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  CHECK(sampleOf(chart) == "BC 100 200 300");
  chart.GetDefinition()->SetValueGridDefinition(report.amounts(2));
  // Each group starts 100 higher than the one before: group 3 and series 2, counted from 0, give
  // 100 * (3 + 2 + 1) = 600.
  CHECK(sampleOf(chart) == "BC 100 200 300, CA 200 300 400, NY 300 400 500, WA 400 500 600");
  auto details = std::make_unique<RDDetailValueGridDefinition>(report.definition());
  details->SetForEachRecord(true);
  for (int i = 0; i < 2; ++i) details->AddSummaryField(report.summary(report.field("O.Amount"), 1));
  chart.GetDefinition()->SetValueGridDefinition(std::move(details));
  // For each record there is a single sample group again, and its three values do not depend on
  // the number of summary fields, which is two.
  CHECK(sampleOf(chart) == "BC 100 200 300");
}

TEST_CASE("A chart without a definition draws nothing") {
  ChartedReport report;
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  const std::string look = drawn(chart);
  chart.SetDefinition(nullptr);
  const std::string nothing = drawn(chart);
  CHECK(nothing != look);
  CHECK(nothing == drawn(chart));
}

TEST_CASE("A chart that was stored in a page footer comes to the report's") {
  ChartedReport report;
  RDSection& footer = report.section(AreaKind::Report, false);
  // Lower than the chart, so opening has to make the section grow to the chart's 2000.
  footer.SetHeight(300);
  RDChartObject& chart = report.addChart(report.section(AreaKind::Report), report.style());
  RDSection& pageFooter = report.section(AreaKind::Page, false);
  pageFooter.AddObject(chart.GetSection()->RemoveObject(chart));
  const auto opened = report.reopened();
  const RDChartObject& moved = *opened->charts().at(0);
  CHECK(moved.GetSection() == &opened->section(AreaKind::Report, false));
  CHECK(moved.GetContentRect() == Rect{100, 0, 3100, 2000});
  CHECK(moved.GetSection()->GetHeight() == 2000);
  // The first report still has the chart in its page footer, hence one more object there.
  CHECK(opened->section(AreaKind::Page, false).GetObjects().GetSize() ==
        pageFooter.GetObjects().GetSize() - 1);
}

TEST_CASE("A file keeps only the graphs of the charts that it has") {
  ChartedReport report;
  report.addChart(report.section(AreaKind::Report), report.style());
  const ComPtr<IStorage> storage = report.saveForHost();
  const auto opened = std::make_unique<ChartedReport>(storage);
  RDReportDocument& document = opened->document();
  // Each round gives the chart a new style and saves into the storage it was opened from, so
  // graphs of earlier rounds could pile up there.
  for (int i = 0; i < 3; ++i) {
    must(document.SubmitCommand(
        std::make_unique<EditChartCommand>(document, *opened->charts().at(0), opened->style())));
    must(document.SaveEmbedding(*storage, true));
    // Ends the save before the next edit. Without a new storage the document goes on with the one
    // it has.
    must(document.SaveCompleted(nullptr));
  }
  std::vector<uint32_t> graphs;
  // nextStreamId lies behind the numbers given out so far, so leftovers of earlier rounds would be
  // found too.
  for (uint32_t id = 0; id < document.nextStreamId; ++id)
    if (document.StreamExists(id, "CHART")) graphs.push_back(id);
  CHECK(graphs == std::vector<uint32_t>{opened->charts().at(0)->GetChartStyle()->GetId()});
}
